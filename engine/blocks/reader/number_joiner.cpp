#include "engine/blocks/reader/number_joiner.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/content/reading/broken_numbers.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

class NumberMender {
  public:
    NumberMender(PageSheet& sheet, std::vector<uint32_t>& looks) : sheet_(sheet), looks_(looks) {}

    void Mend() {
        std::vector<LineText> parts;
        std::vector<uint32_t> words;
        for (uint32_t i = 0; i < words_.size(); ++i) {
            const SheetWord& word = words_[i];
            if (word.turn != TextTurn::None) continue;
            parts.push_back({TextOfWord(sheet_, i), word.left, word.right, word.y, word.size});
            words.push_back(i);
        }
        std::vector<Broken> broken;
        for (const BrokenNumber& one : FindBrokenNumbers(parts)) {
            // A paragraph that goes on has the blank itself, and the lines of a number that has more than two.
            const bool isRest = !broken.empty() && broken.back().number == words[one.rest];
            if (!one.hasBlank && one.isSure && !isRest)
                broken.push_back({words[one.first], words[one.rest], one.isBelow});
        }
        std::vector<uint32_t> idle;
        for (const Broken& one : broken) idle.push_back(Join(one));
        std::ranges::sort(idle, std::greater());
        for (const uint32_t i : idle) words_.erase(words_.begin() + i);
    }

  private:
    struct Broken {
        uint32_t number, rest;  // words
        bool isBelow;           // the row begins on the second line
    };

    // The number stands on the line that begins the row, as one of its words. Says which of the two is left over.
    uint32_t Join(const Broken& broken) {
        const SheetWord number = words_[broken.number], rest = words_[broken.rest];
        SheetWord& word = words_[broken.isBelow ? broken.rest : broken.number];
        word.start = static_cast<uint32_t>(sheet_.text.size());
        for (const SheetWord& part : {number, rest}) {
            for (uint32_t unit = part.start; unit < part.end; ++unit) {
                sheet_.text += char16_t{sheet_.text[unit]};
                looks_.push_back(uint32_t{looks_[unit]});
            }
        }
        word.end = static_cast<uint32_t>(sheet_.text.size());
        const bool isAtEnd = AreAtOnePlace(rest.right, number.right);
        word.left = number.left - (isAtEnd ? rest.right - rest.left : 0);
        word.right = number.right + (isAtEnd ? 0 : rest.right - rest.left);
        // What stands beside them has changed.
        for (const size_t i : {broken.number, broken.number + 1, broken.rest, broken.rest + 1}) {
            if (i < words_.size()) words_[i].followsBlank = true;
        }
        return broken.isBelow ? broken.number : broken.rest;
    }

    PageSheet& sheet_;
    std::vector<uint32_t>& looks_;
    std::vector<SheetWord>& words_ = sheet_.words;
};

}  // namespace

void MendBrokenNumbers(PageSheet& sheet, std::vector<uint32_t>& looks) {
    NumberMender(sheet, looks).Mend();
}

}  // namespace tavro
