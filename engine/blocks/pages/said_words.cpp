/*
 * Checks that the finished blocks say what the words of the sheet say, by comparing two sums of
 * letters and digits. Order, spaces and punctuation don't matter, so text may move between blocks,
 * but a letter lost or said twice makes the sums differ.
 */
#include "engine/blocks/pages/said_words.h"

#include <cstdint>
#include <string_view>

#include "platform/base/text.h"

namespace tavro {
namespace {

// The same for all texts with the same letters and digits, in whatever order.
class LetterSum {
  public:
    void Add(std::u16string_view text) {
        for (const char16_t unit : text) {
            if (!base::IsLetterOrDigit(unit)) continue;
            // Mixed before adding, as plain codes would make "ad" and "bc" equal: 97 + 100 is 98 +
            // 99. Overflow just wraps, on both sides alike.
            uint64_t mixed = (unit + 1) * 0x9E3779B97F4A7C15;
            mixed = (mixed ^ (mixed >> 29)) * 0xBF58476D1CE4E5B9;
            sum_ += mixed ^ (mixed >> 32);
        }
    }
    void Add(const std::vector<BlockPiece>& pieces) {
        for (const BlockPiece& piece : pieces) Add(piece.text);
    }
    void Add(const ParagraphBlock& text) {
        Add(text.mark);
        Add(text.pieces);
    }
    friend bool operator==(const LetterSum&, const LetterSum&) = default;

  private:
    uint64_t sum_ = 0;
};

}  // namespace

bool SaysAll(const std::vector<FlowBand>& bands, const PageSheet& sheet) {
    LetterSum sum, own;
    for (uint32_t i = 0; i < sheet.words.size(); ++i) own.Add(TextOfWord(sheet, i));
    for (const FlowBand& band : bands) {
        for (const FlowColumn& column : band.columns) {
            for (const FoundNote& note : column.notes) {
                sum.Add(note.mark);
                sum.Add(note.pieces);
            }
            for (const FlowBlock& block : column.blocks) {
                // Text and table are both added without asking which one the block is, so anything
                // left in the other would count too.
                sum.Add(block.text.block);
                ForEachParagraphOf(block.table.block, [&](const ParagraphBlock& text) { sum.Add(text); });
            }
        }
    }
    return sum == own;
}

}  // namespace tavro
