/*
 * Settles where pictures go among the blocks of a page. Pictures side by side become one paragraph
 * that holds them as pieces, with tabs for the gaps, and their own blocks are erased. The tests
 * for tables, paper edges and margins compare boxes only and change nothing. Texts read below a
 * picture are inserted behind its block, so the order of blocks in a column is the order of
 * reading.
 */
#include "engine/blocks/pages/picture_places.h"

#include <algorithm>
#include <utility>

#include "engine/blocks/drawings/editable_picture_texts.h"

namespace tavro {
namespace {

// Expects `row` sorted by start, since each gap is measured from the end of the picture before it.
// The space above and below the text adds up to the height of the row: with letters of 12, a top
// of 100 and a bottom of 200, the text lies at 197, with 97 above and 3 below.
FlowBlock LineOfPictures(const PageSheet& sheet, const DocumentMeasures& measures, const std::vector<FlowBlock>& blocks,
                         const std::vector<size_t>& row, double top, double bottom, const Span& sides) {
    constexpr double kBelow = 0.25, kGap = 1.5;  // the first one of the size of letters
    PlacedParagraph text;
    text.size = measures.bodySize;
    text.top = text.bottom = bottom - kBelow * text.size;
    text.first.above = text.top - top;
    text.last.below = bottom - text.bottom;
    text.block.pitch = measures.pitch;
    text.block.readsLeft = sheet.isMirrored;
    BlockLook look;
    look.size = text.size;
    double end = sides.left;
    for (const size_t i : row) {
        const PictureBlock& picture = *blocks[i].Picture();
        if (i == row.front()) {
            text.block.start = picture.start - sides.left;
        } else if (picture.start - end > kGap) {
            // Tabs count from the left side of the column, not from the picture before. Smaller
            // gaps get no tab, and the pictures follow each other directly.
            text.block.tabs.push_back({picture.start - sides.left});
            text.block.pieces.push_back({u"\t", look});
        }
        text.block.pieces.push_back({.text = std::u16string(1, kPictureSign),
                                     .look = look,
                                     .picture = {picture, blocks[i].bottom - text.bottom}});
        end = picture.start + picture.width;
    }
    // Negative only where the row runs past the right side: a side at 500 and an end at 510 give
    // -10, while room left over gives 0.
    text.block.end = std::min(sides.right - end, 0.0);
    return {std::move(text), top, bottom};
}

}  // namespace

void JoinPicturesBeside(const PageSheet& sheet, const DocumentMeasures& measures, std::vector<FlowBlock>& blocks,
                        const std::vector<SheetLine>& lines, const Span& sides) {
    const auto isPicture = [&](const FlowBlock& block) {
        return block.Picture() && !IsBesideTable(block, blocks) && !PictureOf(sheet, *block.Picture())->isBox;
    };
    const auto isBeside = [&](const FlowBlock& a, const FlowBlock& b) {
        // More than half of the lower one's height has to be shared: for heights of 40 and 100,
        // more than 20.
        const double shared = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
        return 2 * shared > std::min(a.bottom - a.top, b.bottom - b.top) &&
               (BoxOf(a).x1 < BoxOf(b).x0 + kTouch || BoxOf(b).x1 < BoxOf(a).x0 + kTouch);
    };
    for (size_t first = 0; first < blocks.size(); ++first) {
        if (!isPicture(blocks[first])) continue;
        std::vector<size_t> row{first};
        double top = blocks[first].top, bottom = blocks[first].bottom;
        // A picture joins only if it is beside all those in the row so far, so one that stands
        // below any of them stays out.
        for (size_t i = first + 1; i < blocks.size(); ++i) {
            if (!isPicture(blocks[i]) ||
                !std::ranges::all_of(row, [&](size_t one) { return isBeside(blocks[one], blocks[i]); }))
                continue;
            row.push_back(i);
            top = std::min(top, blocks[i].top);
            bottom = std::max(bottom, blocks[i].bottom);
        }
        // Lines count at any place across the page, even far beside the pictures. A row refused
        // here is tried again without its first picture when the outer loop moves on.
        if (row.size() < 2 || std::ranges::any_of(lines, [&](const SheetLine& line) {
                return line.y > top && line.y - line.size / 2 < bottom;
            }))
            continue;
        std::ranges::sort(row, {}, [&](size_t one) { return blocks[one].Picture()->start; });
        blocks[first] = LineOfPictures(sheet, measures, blocks, row, top, bottom, sides);
        // Back in order of index, so that erasing from the end leaves the smaller indices valid.
        // The loop stops before row[0], which is `first` and now holds the joined line.
        std::ranges::sort(row);
        for (size_t i = row.size(); i-- > 1;) blocks.erase(blocks.begin() + static_cast<ptrdiff_t>(row[i]));
    }
}

bool IsBesideTable(const FlowBlock& picture, const std::vector<FlowBlock>& blocks) {
    if (!picture.Picture()) return false;
    const Rect box = BoxOf(picture);
    return std::ranges::any_of(blocks, [&](const FlowBlock& block) {
        // Only heights are compared: a picture 40 high needs more than 20 in common with a table,
        // wherever the two stand across the page.
        const double shared = std::min(block.bottom, box.y1) - std::max(block.top, box.y0);
        return block.Table() && 2 * shared > box.Height();
    });
}

bool IsOutside(const PageSheet& sheet, const DocumentMeasures& measures, const FlowBlock& picture, bool hasText,
               const Span& sides) {
    // With text, a picture is outside once it begins more than 12 above the top of the text, or
    // ends less than 12 from the lower edge of the paper.
    constexpr double kAbove = 12, kEdge = 12;
    const Rect box = BoxOf(picture);
    return picture.Picture() && (box.x0 > sides.right - kTouch || box.x1 < sides.left + kTouch ||
                                 (hasText && (box.y0 < measures.top - kAbove || box.y1 > sheet.height - kEdge)));
}

bool IsInMargin(const FlowBlock& picture, const std::vector<SheetLine>& lines, const Span& sides) {
    const Rect box = BoxOf(picture);
    // The middle decides, so a picture that only reaches into the margin doesn't count. Neither
    // does one with a line of text above or below it at any height.
    const double middle = MiddleOf(box).x;
    return picture.Picture() && (middle > sides.right || middle < sides.left) &&
           std::ranges::none_of(lines,
                                [&](const SheetLine& line) { return line.right > box.x0 && line.left < box.x1; });
}

void PutOnPaper(const PageSheet& sheet, PictureBlock& picture) {
    picture.isBeside = picture.isOnPaper = true;
    const Rect& box = PictureOf(sheet, picture)->box;
    // Measured from the edge where reading begins: on a mirrored sheet 600 wide, a box that ends
    // at 500 starts at 100.
    picture.start = sheet.isMirrored ? sheet.width - box.x1 : box.x0;
    picture.offset = box.y0;
}

void AddTextsBelowPictures(const PageSheet& sheet, const DocumentMeasures& measures, std::vector<FlowBand>& bands) {
    for (size_t i = 0; i < sheet.pictures.size(); ++i) {
        if (!sheet.pictures[i].hasTextsBelow) continue;
        if (bands.empty()) bands.emplace_back().columns.emplace_back().sides = measures.sides;
        // Taken after a missing band was added, as growing `bands` would leave the pointer
        // dangling. It stays the last column unless the search finds the picture's block.
        FlowColumn* column = &bands.back().columns.back();
        size_t next = column->blocks.size();  // below pictures that stand in a text or in a head
        for (FlowBand& band : bands) {
            for (FlowColumn& one : band.columns) {
                const auto isIt = [&](FlowBlock& block) {
                    return block.Picture() && block.Picture()->picture == static_cast<int32_t>(i);
                };
                const auto place = std::ranges::find_if(one.blocks, isIt);
                if (place == one.blocks.end()) continue;
                column = &one;
                next = static_cast<size_t>(place - one.blocks.begin()) + 1;
            }
        }
        // Read once before inserting, so all texts of one picture get the same height, and `next`
        // moves on to keep their order.
        const double bottom = next > 0 ? column->blocks[next - 1].bottom : measures.top;
        for (PlacedParagraph& text : TextsBelow(sheet, i)) {
            text.block.start = text.block.end = text.block.indent = 0;
            text.block.tabs.clear();
            FlowBlock block = TextBlockOf(std::move(text));
            block.top = block.bottom = bottom;
            column->blocks.insert(column->blocks.begin() + static_cast<ptrdiff_t>(next++), std::move(block));
        }
    }
}

}  // namespace tavro
