#include "engine/blocks/pages/hung_drawings.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/blocks/drawings/touching_shapes.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/tables/cell_tables.h"
#include "platform/base/text_direction.h"

namespace tavro {
namespace {

// Such a text turns the places of pictures around that hang on it.
bool MayRunLeft(const ParagraphBlock& text) {
    return std::ranges::any_of(text.pieces,
                               [](const BlockPiece& piece) { return base::MayRunRightToLeft(piece.text); });
}

// Hangs what begins in a table on the first text of its cell, or of the nearest one beside that: word processors let no
// picture begin above its cell. Nothing hangs on turned text.
bool HangInTable(const PageSheet& sheet, const Rect& box, PlacedTable& table, BlockGround& hung) {
    const CellGrid& grid = *table.grid;
    const auto distanceOf = [&](const CellGrid::Cell& cell) {
        const Rect own = grid.BoxOf(cell);
        const bool isText =
            !cell.words.empty() && cell.inner.empty() && sheet.words[cell.words[0]].turn == TextTurn::None;
        return isText && box.y0 >= own.y0 && box.y0 < own.y1 ? std::max({own.x0 - box.x0, box.x0 - own.x1, 0.0})
                                                             : HUGE_VAL;
    };
    const CellGrid::Cell& nearest = *std::ranges::min_element(grid.cells, {}, distanceOf);
    if (distanceOf(nearest) == HUGE_VAL) return false;
    // What lies in front of a text makes its row higher, unless it ends there, as the marks of a striped list do.
    const bool isMark = sheet.grounds[static_cast<size_t>(hung.ground)].isArea && box.y1 <= grid.BoxOf(nearest).y1;
    if (hung.isInFront && !isMark) return false;

    std::vector<TableRowBlock>& rows = table.block.rows;
    const size_t row = nearest.row + rows.size() + 1 - grid.ys.size();  // behind a title
    TableCellBlock& cell =
        *std::ranges::find(rows[row].cells, static_cast<int32_t>(nearest.column), &TableCellBlock::column);
    ParagraphBlock& text = cell.paragraphs[0];
    if (MayRunLeft(text)) return false;
    const SheetLine line = LinesOfWords(sheet, nearest.words)[0];
    const double top = line.y + kLineDescent * line.size - std::max(text.pitch, line.y - line.pictureTop);
    hung.start -= (nearest.column == 0 ? table.box.x0 : grid.xs[nearest.column]) + table.block.sidePadding;
    hung.offset -= top;
    // Beside such a picture some programs set all text at the top of its cell.
    if (cell.place != TableCellBlock::Place::Top) {
        cell.place = TableCellBlock::Place::Top;
        text.before += std::max(top - grid.ys[nearest.row] - table.block.padding, 0.0);
    }
    hung.isOnPaper = false;
    text.grounds.push_back(std::move(hung));
    return true;
}

// What stands in a margin belongs to the column beside it.
FlowColumn& NearestColumn(FlowBand& band, double x) {
    return *std::ranges::min_element(band.columns, {}, [&](const FlowColumn& column) {
        return std::max({column.sides.left - x, x - column.sides.right, 0.0});
    });
}

// Whether a drawing belongs to a picture, and not to words beside that.
bool PointsInto(const PageSheet& sheet, const PictureBlock& picture, const Rect& drawing) {
    const Rect& shown = PictureOf(sheet, picture)->box;
    return Overlap(shown, drawing) && (shown.Contains(MiddleOf(drawing)) || !HasWords(sheet, drawing));
}

}  // namespace

bool IsOfCells(const PageSheet& sheet, const Rect& box, std::vector<FlowBand>& bands) {
    const auto isOfCell = [&](const SheetArea& area) {
        bool isShown = false;
        ForEachBlock(bands, [&](const FlowBlock& block) {
            const PlacedTable* const table = block.Table();
            const auto isIt = [&](const CellGrid::Cell& cell) {
                const Rect own = table->grid->BoxOf(cell);
                // Some programs paint a cell in pieces.
                return own.Contains(MiddleOf(area.box)) &&
                       (FillsCell(own, area.box) || ColorOfCell(sheet, own) == static_cast<int64_t>(area.color));
            };
            isShown |= table && 2 * AreaOf(area.box.Intersected(table->box)) > AreaOf(area.box) &&
                       std::ranges::any_of(table->grid->cells, isIt);
        });
        return isShown;
    };
    size_t areas = 0;
    for (const SheetArea& area : sheet.areas) {
        if (area.color == kWhite || !IsWithin(area.box, box)) continue;
        if (!isOfCell(area)) return false;
        ++areas;
    }
    return areas > 0;
}

bool HangOnWords(const PageSheet& sheet, const Rect& box, std::vector<FlowBand>& bands, BlockGround& hung) {
    constexpr double kFoot = 0.9;  // of the page: it doesn't move
    constexpr double kLow = 0.7;   // of what is drawn: a signature stands higher than the line that it is on
    const Point middle = MiddleOf(box);
    const double low = box.y0 + kLow * box.Height();
    // A scan stays where it is, and so does what is marked there.
    if (std::ranges::any_of(sheet.grounds, &SheetGround::isPage) && !HasWords(sheet, box)) return false;
    FlowColumn* column = nullptr;
    FlowBlock* holder = nullptr;
    bool isInFoot = middle.y > kFoot * sheet.height;
    double pictureEnd = 0;  // of the one that the drawing reaches into
    for (FlowBand& band : bands) {
        FlowColumn& own = NearestColumn(band, middle.x);
        // From under a picture on the paper some programs move the notes to the next page.
        const auto reachesAsLow = [&](const FlowBlock& block) { return block.IsOwnText() && block.bottom > middle.y; };
        isInFoot &= own.notes.empty() && std::ranges::none_of(own.blocks, reachesAsLow);
        bool mayGoOn = sheet.page > 1 || &own != &bands[0].columns[0];  // from the page or the column before
        for (FlowBlock& block : own.blocks) {
            // What stands above all of a column may belong to the head.
            if (holder ? block.top > low : &block == &own.blocks[0] && block.top > box.y1) break;
            if (block.Table() && HangInTable(sheet, box, *block.Table(), hung)) return true;
            // What stands beside a picture comes below it in a word processor, and would take an arrow along.
            if (block.top < pictureEnd) continue;
            if (block.Picture() && !block.IsHung() && PointsInto(sheet, *block.Picture(), box))
                pictureEnd = block.bottom;
            if (block.isPage || block.IsHung() || (block.Picture() && holder)) continue;
            const bool isOpen = mayGoOn && block.IsOwnText();
            mayGoOn &= !isOpen;
            if (isOpen && column == &own) continue;  // a figure above it is on this page
            column = &own;
            holder = isOpen ? nullptr : &block;
        }
    }
    if (!holder || isInFoot || (holder->Text() && MayRunLeft(holder->Text()->block))) return false;
    hung.isOnPaper = false;
    hung.start -= column->sides.left;
    hung.offset -= holder->top;
    holder->Base().grounds.push_back(std::move(hung));
    return true;
}

}  // namespace tavro
