#include "engine/blocks/pages/hung_blocks.h"

#include <cmath>
#include <utility>

#include "engine/blocks/pages/hung_drawings.h"
#include "engine/blocks/pages/picture_places.h"
#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {
namespace {

using Columns = std::vector<FlowColumn*>;

Columns ColumnsOf(std::vector<FlowBand>& bands) {
    Columns columns;
    for (FlowBand& band : bands) {
        for (FlowColumn& column : band.columns) columns.push_back(&column);
    }
    return columns;
}

// Things are put in front of the block on which they hang.
struct HungPlace {
    FlowColumn* column = nullptr;
    size_t index = 0;
    Rect box = {};  // of that block

    PlacedParagraph* Text() const {
        return index < column->blocks.size() && column->blocks[index].IsOwnText() ? column->blocks[index].Text()
                                                                                  : nullptr;
    }
    // The room above a block is its own.
    double Top() const {
        const std::vector<FlowBlock>& blocks = column->blocks;
        return index > 0 ? blocks[index - 1].bottom : blocks.empty() ? 0 : blocks[0].top;
    }

    // What comes before the hung blocks ends at `top`.
    void Insert(std::vector<FlowBlock> hung, double top) const {
        for (FlowBlock& block : hung) {
            PlacedParagraph* const note = block.Text();
            if (note && note->block.margin && !note->block.margin->isOnPaper)
                note->block.margin->offset = block.top - top;
            block.top = block.bottom = top;
        }
        column->blocks.insert(column->blocks.begin() + static_cast<ptrdiff_t>(index),
                              std::make_move_iterator(hung.begin()), std::make_move_iterator(hung.end()));
    }
};

bool IsText(const FlowBlock& block) {
    return block.IsOwnText();
}
bool IsTextOrPicture(const FlowBlock& block) {
    return !block.Table() && !block.IsHung();
}

// Whether the same frame is around this text and the one before: what comes between them would make it two.
bool IsWithinFrame(const std::vector<FlowBlock>& blocks, size_t i) {
    const auto frameOf = [](const FlowBlock& block) { return block.Text() ? block.Text()->block.frame : 0; };
    return i > 0 && frameOf(blocks[i]) > 0 && frameOf(blocks[i]) == frameOf(blocks[i - 1]);
}

// The place of what stands at a point of the page, on a text or what else `holds` it. The first one of a column may go
// on from the one before: nothing comes between as long as there is another, unless it `mayBeFirst`.
HungPlace FindPlace(const Columns& columns, Point point, bool mayBeFirst = false,
                    bool (*holds)(const FlowBlock&) = IsText) {
    std::vector<HungPlace> texts;
    for (FlowColumn* column : columns) {
        for (size_t i = 0; i < column->blocks.size(); ++i) {
            const FlowBlock& block = column->blocks[i];
            if (!holds(block)) continue;
            if (IsWithinFrame(column->blocks, i) && !texts.empty())
                texts.back().box.y1 = block.bottom;
            else
                texts.push_back({column, i, {column->sides.left, block.top, column->sides.right, block.bottom}});
        }
    }
    // The first of several tables may have begun on the page before, and the last one may end on the next.
    if (texts.empty()) return {columns.back(), columns.back()->blocks.size() > 1 ? size_t{1} : 0};
    const auto isFirst = [](const HungPlace& text) { return text.index == 0; };
    if (!mayBeFirst && !std::ranges::all_of(texts, isFirst)) std::erase_if(texts, isFirst);
    return *FindBeside(texts.begin(), texts.end(), point, [](const HungPlace& text) { return text.box; });
}

}  // namespace

void HangGround(const PageSheet& sheet, int32_t index, std::vector<FlowBand>& bands) {
    const SheetGround& ground = sheet.grounds[static_cast<size_t>(index)];
    if (bands.empty() && (ground.isPage || ground.IsLaid())) bands.emplace_back().columns.emplace_back();
    if (bands.empty()) return;
    const Rect& box = ground.box;
    // The band of a letterhead shows its logo, too.
    if (ground.isArea && !IsShownByBand(sheet, box) && IsOfCells(sheet, box, bands)) return;
    BlockGround hung{
        sheet.page,      index,       ground.watermark,
        ground.frame,    box.Width(), box.Height(),
        box.x0,          box.y0,      ground.isPage || ground.isDrawnMark || ground.IsLaid() || !ground.IsPicture(),
        ground.isInFront};
    const bool isOfPaper =
        sheet.isMirrored || (ground.isArea && (IsBand(sheet, box) || IsOnBandOrSideColumn(sheet, box)));
    if (ground.IsLaid() && !isOfPaper && HangOnWords(sheet, box, bands, hung)) return;
    const HungPlace place =
        FindPlace(ColumnsOf(bands), hung.isOnPaper ? Point{0, 0} : Point{box.x0, box.y0}, !hung.isOnPaper);
    // The first text may have begun on the page before. One that runs to the left would turn the places of comments
    // around.
    const bool isOpen = ground.IsLaid() && place.index == 0 && (sheet.page > 1 || sheet.isMirrored);
    PlacedParagraph* const text = isOpen ? nullptr : place.Text();
    const bool runsLeft = ground.IsLaid() && sheet.isMirrored && text && !text->block.pieces.empty();
    if (!hung.isOnPaper) {
        hung.start -= place.column->sides.left;
        hung.offset -= place.box.y0;
    } else if (sheet.isMirrored) {
        hung.start = sheet.width - box.x1;
        hung.watermark.angle = 180 - hung.watermark.angle;
    }
    std::vector<FlowBlock>& blocks = place.column->blocks;
    // Behind a table the picture of a page would part it from its rest.
    const bool isScan = ground.isPage && std::ranges::none_of(blocks, [](const auto& block) { return block.Table(); });
    if (text && !runsLeft) {
        text->block.grounds.push_back(std::move(hung));
    } else if (!hung.watermark.text.empty() || ground.IsLaid() || isScan) {
        // In front of such a text, or below tables and pictures, a line that nobody sees holds it.
        const size_t next = runsLeft ? place.index : blocks.size();
        const double bottom = next == 0 ? 0 : blocks[next - 1].bottom;
        PlacedParagraph line;
        line.block.pitch = 1;
        line.block.isPitchExact = true;
        line.block.grounds.push_back(std::move(hung));
        blocks.insert(blocks.begin() + static_cast<ptrdiff_t>(next), {std::move(line), bottom, bottom, blocks.empty()});
    }
}

void HangBeside(FlowBlock block, FlowColumn& column, double pageTop) {
    PictureBlock& picture = *block.Picture();
    const HungPlace place = FindPlace({&column}, {0, block.top}, !picture.isOnPaper, IsTextOrPicture);
    // Above the first text it may reach into the margin.
    const bool isFirst = place.index == 0;
    const double top = isFirst ? std::max(std::min(place.Top(), block.top), pageTop) : place.Top();
    if (!picture.isOnPaper) {
        picture.start -= column.sides.left;
        picture.offset = isFirst ? block.top - top : std::max(block.top - top, 0.0);
    }
    place.Insert({std::move(block)}, top);
}

void HangOnPage(std::vector<FlowBlock> hung, std::vector<FlowBand>& bands) {
    if (bands.empty()) bands.emplace_back().columns.emplace_back();
    const double y = hung[0].top;
    const HungPlace place = FindPlace(ColumnsOf(bands), {0, y});
    place.Insert(std::move(hung), place.Top());
}

void HangAcross(const PageSheet& sheet, const DocumentMeasures& measures, std::vector<FlowBand>& bands) {
    if (bands.size() < 2) return;
    for (const bool isAtFoot : {true, false}) {
        const auto band = isAtFoot ? std::prev(bands.end()) : bands.begin();
        const auto beside = isAtFoot ? std::prev(band) : std::next(band);
        const auto isEmpty = [](const FlowColumn& column) { return column.blocks.empty(); };
        if (beside->columns.size() < 2 || std::ranges::any_of(beside->columns, isEmpty) || band->columns.size() != 1 ||
            !band->columns[0].notes.empty() || band->columns[0].blocks.size() != 1)
            continue;
        FlowBlock& figure = band->columns[0].blocks[0];
        if (!figure.Picture() || figure.IsHung()) continue;
        const HungPlace place = FindPlace({&beside->columns[0]}, {0, figure.top});
        if (!place.Text() || place.index == 0) continue;
        PictureBlock& picture = *figure.Picture();
        PutOnPaper(sheet, picture);
        picture.isAcross = true;
        picture.align = ParagraphBlock::Align::Start;
        if (isAtFoot) {
            // Notes come below it.
            const double notes = std::ranges::max(beside->columns, {}, &FlowColumn::notesHeight).notesHeight;
            picture.offset = std::min(picture.offset, measures.bottom - notes - picture.height);
            for (FlowColumn& column : beside->columns)
                column.notesHeight += std::max(figure.bottom - column.blocks.back().bottom - notes, 0.0);
        }
        place.Insert({std::move(figure)}, place.Top());
        bands.erase(band);
        return;
    }
}

}  // namespace tavro
