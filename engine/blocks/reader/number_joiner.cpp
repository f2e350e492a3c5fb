#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>

#include "engine/blocks/reader/sheet_draft.h"
#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/content/reading/broken_numbers.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Makes one word of a number and its rest, which is left over.
void Join(PageSheet& sheet, std::vector<uint32_t>& looks, uint32_t first, uint32_t second) {
    std::vector<SheetWord>& words = sheet.words;
    const SheetWord number = words[first], rest = words[second];
    SheetWord& word = words[first];
    word.start = static_cast<uint32_t>(sheet.text.size());
    for (const SheetWord& part : {number, rest}) {
        for (uint32_t unit = part.start; unit < part.end; ++unit) {
            sheet.text += char16_t{sheet.text[unit]};
            looks.push_back(uint32_t{looks[unit]});
        }
    }
    word.end = static_cast<uint32_t>(sheet.text.size());
    const bool isAtEnd = AreAtOnePlace(rest.right, number.right);
    word.left = number.left - (isAtEnd ? rest.right - rest.left : 0);
    word.right = number.right + (isAtEnd ? 0 : rest.right - rest.left);
    // What stands beside them has changed.
    for (const size_t i : {first, first + 1, second, second + 1}) {
        if (i < words.size()) words[i].followsBlank = true;
    }
}

}  // namespace

void MendBrokenNumbers(SheetDraft& draft) {
    PageSheet& sheet = draft.sheet;
    std::vector<LineText> parts;
    WordIndices words;  // that these are
    for (uint32_t i = 0; i < sheet.words.size(); ++i) {
        const SheetWord& word = sheet.words[i];
        if (word.turn != TextTurn::None) continue;
        parts.push_back({TextOfWord(sheet, i), word.left, word.right, word.y, word.size});
        words.push_back(i);
    }
    WordIndices idle;
    std::optional<size_t> last;  // number that was joined
    for (const BrokenNumber& one : FindBrokenNumbers(parts)) {
        // A paragraph that goes on has the blank itself, and the lines of a number that has more than two.
        if (one.hasBlank || !one.isSure || one.rest == last) continue;
        last = one.first;
        Join(sheet, draft.looks, words[one.first], words[one.rest]);
        idle.push_back(words[one.rest]);
    }
    std::ranges::sort(idle, std::greater());
    for (const uint32_t i : idle) sheet.words.erase(sheet.words.begin() + i);
}

}  // namespace tavro
