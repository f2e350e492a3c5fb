#include "engine/blocks/sheet/word_ledger.h"

#include <algorithm>

#include "engine/blocks/sheet/sheet_lines.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// A sum that is the same for all texts with the same letters and digits, in whatever order. The halves of rare letters
// count, too.
uint64_t SumOf(std::u16string_view text) {
    uint64_t sum = 0;
    for (const char16_t unit : text) {
        const bool isHalf = (unit & 0xF800) == 0xD800;
        if (!isHalf && !base::IsLetterOrDigit(unit)) continue;
        uint64_t mixed = (unit + 1) * 0x9E3779B97F4A7C15;
        mixed = (mixed ^ (mixed >> 29)) * 0xBF58476D1CE4E5B9;
        sum += mixed ^ (mixed >> 32);
    }
    return sum;
}

}  // namespace

WordLedger::WordLedger(const std::vector<PageSheet>& sheets) : goOn_(sheets.size()) {
    for (const PageSheet& sheet : sheets) {
        uint64_t& open = open_.emplace_back();
        for (uint32_t i = 0; i < sheet.words.size(); ++i) open += SumOf(TextOfWord(sheet, i));
    }
}

void WordLedger::Book(size_t page, std::u16string_view text) {
    open_[page] -= SumOf(text);
}

void WordLedger::Book(size_t page, const std::vector<BlockPiece>& pieces) {
    for (const BlockPiece& piece : pieces) Book(page, piece.text);
}

void WordLedger::Book(size_t page, const ParagraphBlock& text) {
    Book(page, text.mark);
    Book(page, text.pieces);
}

void WordLedger::Join(size_t page, size_t next) {
    std::fill(goOn_.begin() + static_cast<ptrdiff_t>(page), goOn_.begin() + static_cast<ptrdiff_t>(next), true);
}

std::vector<WordLedger::Pages> WordLedger::FindFaults() const {
    std::vector<Pages> faults;
    for (size_t first = 0, end = 0; first < open_.size(); first = end) {
        uint64_t open = open_[first];
        for (end = first + 1; end < open_.size() && goOn_[end - 1]; ++end) open += open_[end];
        if (open != 0) faults.push_back({first, end});
    }
    return faults;
}

}  // namespace tavro
