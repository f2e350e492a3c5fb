#include "engine/blocks/document/whole_text.h"

#include <algorithm>
#include <cmath>

#include "engine/blocks/document/all_paragraphs.h"
#include "engine/blocks/pages/hung_blocks.h"

namespace tavro {
namespace {

struct Place {
    int32_t page;
    Rect box;  // on the page as it is shown
    BlockBase* block;
};

// In the order of the pages and of reading.
std::vector<Place> PlacesOf(DocumentBlocks& document) {
    std::vector<Place> places;
    for (DocumentSection& section : document.sections) {
        for (DocumentBlock& block : section.blocks) {
            BlockBase& base = BaseOf(block);
            for (const BlockPart& part : base.parts) {
                const PageRoom& page = document.pages[part.page];
                Rect shown = part.box;
                if (section.isMirrored)
                    shown = {section.width - shown.x1, shown.y0, section.width - shown.x0, shown.y1};
                // Links to a page that is read sideways lead to its beginning.
                if (page.isTurned) shown = {0, 0, HUGE_VAL, HUGE_VAL};
                places.push_back({page.number, shown, &base});
            }
        }
    }
    std::ranges::stable_sort(places, {}, &Place::page);
    // A figure that parts a text is written behind that.
    const auto isAbove = [](const Place& one, const Place& other) {
        return one.page == other.page && one.box.x0 == other.box.x0 && one.box.y0 < other.box.y0;
    };
    for (size_t i = 1; i < places.size(); ++i) {
        for (size_t k = i; k > 0 && isAbove(places[k], places[k - 1]); --k) std::swap(places[k], places[k - 1]);
    }
    return places;
}

BlockBase* FindBlock(const std::vector<Place>& places, int32_t page, Point point) {
    // A page without blocks of its own has its text where the next one begins.
    const auto first = std::ranges::lower_bound(places, page, {}, &Place::page);
    if (first == places.end()) return nullptr;
    const auto end = std::ranges::upper_bound(first, places.end(), first->page, {}, &Place::page);
    if (first->page != page) return first->block;
    return FindBeside(first, end, point, [](const Place& place) { return place.box; })->block;
}

}  // namespace

void LinkPlaces(DocumentBlocks& document, std::vector<std::pair<int32_t, SheetComment>> comments) {
    // There may be nothing on the pages but comments.
    if (!comments.empty() && document.sections.empty()) document.sections.push_back({.width = 612, .height = 792});
    if (!comments.empty() && document.sections[0].blocks.empty())
        document.sections[0].blocks.emplace_back(ParagraphBlock{});
    const std::vector<Place> places = PlacesOf(document);
    int32_t count = 0;
    ForEachParagraph(document, [&](ParagraphBlock& paragraph) {
        for (BlockPiece& piece : paragraph.pieces) {
            if (piece.look.linkedPage < 1) continue;
            BlockBase* const target = FindBlock(places, piece.look.linkedPage, piece.look.linkedPoint);
            if (!target) continue;
            if (target->place == 0) target->place = ++count;
            piece.look.linkedPlace = target->place;
        }
    });
    for (auto& [page, comment] : comments) {
        BlockBase* block = FindBlock(places, page, comment.place);
        if (!block) block = places.empty() ? &BaseOf(document.sections[0].blocks[0]) : places.back().block;
        block->comments.push_back(static_cast<int32_t>(document.comments.size()));
        document.comments.push_back(std::move(comment.comment));
    }
}

}  // namespace tavro
