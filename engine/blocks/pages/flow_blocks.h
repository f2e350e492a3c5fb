#pragma once

#include <algorithm>
#include <variant>
#include <vector>

#include "engine/blocks/pages/footnotes.h"
#include "engine/blocks/paragraphs/paragraphs.h"
#include "engine/blocks/tables/placed_table.h"

namespace tavro {

// A block and where it stands on its page.
struct FlowBlock {
    std::variant<PlacedParagraph, PlacedTable, PictureBlock> content = {};
    double top = 0, bottom = 0;  // of its letters or box
    bool isPage = false;         // nothing else stands on the page, or lines alone

    // Null for a block of another kind.
    PlacedParagraph* Text() { return std::get_if<PlacedParagraph>(&content); }
    const PlacedParagraph* Text() const { return std::get_if<PlacedParagraph>(&content); }
    PlacedTable* Table() { return std::get_if<PlacedTable>(&content); }
    const PlacedTable* Table() const { return std::get_if<PlacedTable>(&content); }
    PictureBlock* Picture() { return std::get_if<PictureBlock>(&content); }
    const PictureBlock* Picture() const { return std::get_if<PictureBlock>(&content); }

    BlockBase& Base();
    // Whether the block is a text of its column, which notes in the margin aren't.
    bool IsOwnText() const { return Text() && !Text()->block.margin; }
    // Whether the block hangs on the next text, and takes no room from its column.
    bool IsHung() const { return Text() ? Text()->block.margin.has_value() : Picture() && Picture()->isBeside; }
    // Whether it has its own place on the page, whatever the text does.
    bool IsOnPaper() const {
        return Text() ? Text()->block.margin && Text()->block.margin->isOnPaper : Picture() && Picture()->isOnPaper;
    }
};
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
    bool isParted = false;     // nothing goes on from one column to the other, as beside a line or a colour
    bool isCentered = false;   // as PageBand has it
    bool isWholePage = false;  // of a page that is a picture: it has the measures of its own sheet
};
Span HeightsOf(const FlowBand& band);  // where its first block begins and its last one ends
template <class Bands, class Do>
void ForEachBlock(Bands& bands, const Do& act) {
    for (auto& band : bands) {
        for (auto& column : band.columns) std::ranges::for_each(column.blocks, act);
    }
}

}  // namespace tavro
