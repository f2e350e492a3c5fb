/*
 * Marks text blocks that hold none of the numbered heights as not counted, then puts a one-line
 * paragraph at each empty height that falls between blocks of a single-column band or below the
 * last of them.
 */
#include "engine/blocks/pages/counted_lines.h"

#include <algorithm>
#include <utility>

namespace tavro {
namespace {

// Adds an empty line between two blocks, or below them where there is room.
void AddEmptyLine(double y, const DocumentMeasures& measures, std::vector<FlowBand>& bands) {
    PlacedParagraph line;
    line.size = measures.bodySize;
    line.lines = 1;
    line.block.pitch = measures.pitches.Of(line.size);
    for (FlowBand& band : bands) {
        if (band.columns.size() > 1) continue;
        std::vector<FlowBlock>& blocks = band.columns[0].blocks;
        const auto next = std::ranges::find_if(blocks, [&](const FlowBlock& block) { return block.bottom > y; });
        // The first block ending below y either spans it, so nothing is added, or begins at or
        // below it and gets the line before it.
        if (next != blocks.end() && next->top < y) return;
        const bool isLast = &band == &bands.back() && y + 2 * line.block.pitch < measures.bottom;
        if (next == blocks.end() && !isLast) continue;
        // With size 10 and y 700 the block reaches from 692 to 702. The line is moved only once,
        // since the loop ends here.
        blocks.insert(next, {std::move(line), y - 0.8 * line.size, y + 0.2 * line.size});
        return;
    }
}

}  // namespace

void CountLines(const NumberedLines& lines, bool isEachNumbered, const DocumentMeasures& measures,
                std::vector<FlowBand>& bands) {
    ForEachBlock(bands, [&](FlowBlock& block) {
        const auto isOwn = [&](double y) { return y > block.top && y < block.bottom; };
        if (isEachNumbered && block.Text())
            block.Text()->block.isNotCounted = std::ranges::none_of(lines.numbers, isOwn);
    });
    // Added after the marking, so these lines never get isNotCounted from it.
    for (const double y : lines.empty) AddEmptyLine(y, measures, bands);
}

}  // namespace tavro
