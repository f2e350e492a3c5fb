#include "engine/blocks/pages/flow_blocks.h"

#include <utility>

namespace tavro {

BlockBase& FlowBlock::Base() {
    if (PlacedParagraph* text = Text()) return text->block;
    if (PlacedTable* table = Table()) return table->block;
    return *Picture();
}

Rect BoxOf(const FlowBlock& block) {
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

bool IsWithinFrame(const std::vector<FlowBlock>& blocks, size_t i) {
    const auto frameOf = [](const FlowBlock& block) { return block.Text() ? block.Text()->block.frame : 0; };
    return i > 0 && frameOf(blocks[i]) > 0 && frameOf(blocks[i]) == frameOf(blocks[i - 1]);
}

}  // namespace tavro
