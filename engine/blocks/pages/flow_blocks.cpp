#include "engine/blocks/pages/flow_blocks.h"

#include <cmath>
#include <utility>

namespace tavro {

Rect BoxOf(const FlowBlock& block) {
    if (block.kind == FlowBlock::Kind::Table) return block.table.box;
    return {block.picture.start, block.top, block.picture.start + block.picture.width, block.bottom};
}

FlowBlock TextBlockOf(PlacedParagraph paragraph) {
    FlowBlock block;
    block.top = paragraph.top - paragraph.first.above;
    block.bottom = paragraph.bottom + paragraph.last.below;
    block.text = std::move(paragraph);
    return block;
}

double FlowPlace::Top() const {
    if (index > 0) return (*blocks)[index - 1].bottom;
    return blocks->empty() ? 0 : (*blocks)[0].top;
}

FlowPlace NearestPlace(std::vector<FlowBand>& bands,
                       const std::function<double(const FlowColumn&, size_t, bool)>& distance) {
    FlowPlace place;
    double nearest = HUGE_VAL;
    for (FlowBand& band : bands) {
        for (FlowColumn& column : band.columns) {
            for (size_t i = 0; i < column.blocks.size(); ++i) {
                if (IsWithinFrame(column.blocks, i)) continue;
                const double own = distance(column, i, &band == &bands[0] && i == 0);
                if (own >= nearest) continue;
                nearest = own;
                place = {&column.blocks, i};
            }
        }
    }
    return place;
}

bool IsWithinFrame(const std::vector<FlowBlock>& blocks, size_t i) {
    const int32_t frame = blocks[i].text.block.frame;
    return i > 0 && frame > 0 && blocks[i - 1].text.block.frame == frame;
}

}  // namespace tavro
