#include "engine/blocks/document/linked_places.h"

#include <algorithm>
#include <cmath>

#include "engine/blocks/document/all_paragraphs.h"
#include "engine/blocks/pages/hung_blocks.h"

namespace tavro {

void LinkedPlaces::Add(const PageSheet& sheet, const Rect& box, BlockIndex block) {
    Rect shown = box;
    if (sheet.isMirrored) shown = {sheet.width - box.x1, box.y0, sheet.width - box.x0, box.y1};
    // Links to a page that is read sideways lead to its beginning.
    if (sheet.quarterTurn) shown = {0, 0, HUGE_VAL, HUGE_VAL};
    places_.push_back({sheet.page, shown, block});
}

const LinkedPlaces::Place* LinkedPlaces::Find(int32_t page, Point point) const {
    // A page without blocks of its own has its text where the next one begins.
    const auto first = std::ranges::lower_bound(places_, page, {}, &Place::page);
    if (first == places_.end()) return nullptr;
    const auto end = std::ranges::upper_bound(first, places_.end(), first->page, {}, &Place::page);
    if (first->page != page) return &*first;
    return &*FindBeside(first, end, point, [](const Place& place) { return place.box; });
}

void LinkedPlaces::Link(DocumentBlocks& document) const {
    int32_t count = 0;
    ForEachParagraph(document, [&](ParagraphBlock& paragraph) {
        for (BlockPiece& piece : paragraph.pieces) {
            if (piece.look.linkedPage < 1) continue;
            const Place* place = Find(piece.look.linkedPage, piece.look.linkedPoint);
            if (!place) continue;
            BlockBase& target = BaseOf(document.sections[place->block.section].blocks[place->block.block]);
            if (target.place == 0) target.place = ++count;
            piece.look.linkedPlace = target.place;
        }
    });
}

void LinkedPlaces::Hang(DocumentBlocks& document, int32_t page, SheetComment comment) const {
    BlockIndex index{0, 0};
    if (const Place* place = Find(page, comment.place)) {
        index = place->block;
    } else if (!places_.empty()) {
        index = places_.back().block;
    } else {
        // There is nothing on the pages but comments.
        if (document.sections.empty()) document.sections.push_back({.width = 612, .height = 792});
        if (document.sections[0].blocks.empty()) document.sections[0].blocks.emplace_back(ParagraphBlock{});
    }
    BaseOf(document.sections[index.section].blocks[index.block])
        .comments.push_back(static_cast<int32_t>(document.comments.size()));
    document.comments.push_back(std::move(comment.comment));
}

}  // namespace tavro
