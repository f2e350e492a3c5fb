#pragma once

#include <functional>
#include <vector>

#include "engine/blocks/pages/footnotes.h"
#include "engine/blocks/paragraphs/paragraphs.h"
#include "engine/blocks/tables/tables.h"

namespace tavro {

// A block and where it stands on its page.
struct FlowBlock {
    enum class Kind : uint8_t { Text, Table, Picture } kind = Kind::Text;
    PlacedParagraph text = {};
    PlacedTable table = {};
    PictureBlock picture = {};
    int32_t pictureMark = -1;
    double top = 0, bottom = 0;  // of its letters or box
    size_t page = 0;             // on which it begins, from 0: BlockJoiner knows
    bool isPage = false;         // nothing else stands on the page
};
// Of its column, which notes in the margin aren't.
inline bool IsText(const FlowBlock& block) {
    return block.kind == FlowBlock::Kind::Text && !block.text.block.margin;
}
// Whether the same frame is around this text and the one before: what comes between them would make it two.
bool IsWithinFrame(const std::vector<FlowBlock>& blocks, size_t i);
Rect BoxOf(const FlowBlock& block);
FlowBlock TextBlockOf(PlacedParagraph paragraph);
struct FlowColumn {
    Span sides;
    std::vector<FlowBlock> blocks;
    std::vector<FoundNote> notes;
    double notesHeight = 0;
};
struct FlowBand {
    std::vector<FlowColumn> columns;
    double gap = 0;
    size_t beside = 1;         // how many columns there are; the last ones may be empty
    bool isParted = false;     // by a line or a colour: nothing goes on from one column to the other
    bool isWholePage = false;  // of a page that is a picture: it has the measures of its own sheet
};

// Where something may be put in front of a block.
struct FlowPlace {
    std::vector<FlowBlock>* blocks = nullptr;
    size_t index = 0;

    double Top() const;
};
// Before the nearest block, but not between those in one frame; without `blocks` when there is none. `distance` gets a
// column, which of its blocks, and whether that may go on from the page before; it is HUGE_VAL where nothing shall be
// put.
FlowPlace NearestPlace(std::vector<FlowBand>& bands,
                       const std::function<double(const FlowColumn&, size_t, bool)>& distance);

}  // namespace tavro
