/*
 * Gives the blocks of a page a common base, box and height, whichever of the three kinds they
 * hold.
 */
#include "engine/blocks/pages/flow_blocks.h"

#include <cmath>
#include <utility>

namespace tavro {

BlockBase& FlowBlock::Base() {
    if (PlacedParagraph* text = Text()) return text->block;
    if (PlacedTable* table = Table()) return table->block;
    return *Picture();
}

Rect BoxOf(const FlowBlock& block) {
    // A text has no box here and gets an empty one.
    if (const PlacedTable* table = block.Table()) return table->box;
    const PictureBlock* picture = block.Picture();
    return picture ? Rect{picture->start, block.top, picture->start + picture->width, block.bottom} : Rect{};
}

FlowBlock TextBlockOf(PlacedParagraph paragraph) {
    FlowBlock block;
    block.top = paragraph.top - paragraph.first.above;
    block.bottom = paragraph.bottom + paragraph.last.below;
    block.content = std::move(paragraph);
    return block;
}

Span HeightsOf(const FlowBand& band) {
    // Any block on the page replaces these values. A band without blocks keeps them, with its top
    // below its bottom, which callers can test.
    Span heights{HUGE_VAL, -1};
    for (const FlowColumn& column : band.columns) {
        for (const FlowBlock& block : column.blocks)
            heights = {std::min(heights.left, block.top), std::max(heights.right, block.bottom)};
    }
    return heights;
}

}  // namespace tavro
