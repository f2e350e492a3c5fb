#include "engine/blocks/tables/table_joiner.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <ranges>
#include <utility>

#include "engine/content/reading/amounts.h"

namespace tavro {
namespace {

std::u16string TextOfCell(const TableCellBlock& cell) {
    std::u16string text;
    const auto add = [&](const ParagraphBlock& paragraph) {
        for (const BlockPiece& piece : paragraph.pieces) text += piece.text;
    };
    ForEachInCell(cell, add, [&](const TableBlock& inner) { ForEachParagraphOf(inner, add); });
    return text;
}
std::u16string TextOfRow(const TableRowBlock& row) {
    std::u16string text;
    for (const TableCellBlock& cell : row.cells) text += TextOfCell(cell) + u'\t';
    return text;
}

const TableCellBlock* CellAt(const TableRowBlock& row, int32_t column) {
    const auto cell = std::ranges::find(row.cells, column, &TableCellBlock::column);
    return cell == row.cells.end() || cell->paragraphs.empty() ? nullptr : &*cell;
}

bool HaveSameColumns(const TableBlock& one, const TableBlock& other) {
    return std::ranges::equal(one.widths, other.widths, AreAtOnePlace);
}

bool EndsWithTable(const TableCellBlock& cell) {
    return !cell.tables.empty() && cell.tables.back().next == cell.paragraphs.size();
}
bool BeginsWithTable(const TableCellBlock& cell) {
    return !cell.tables.empty() && cell.tables[0].next == 0;
}
// Whether a table in the first cell goes on in the second.
bool IsTableParted(const TableCellBlock& cell, const TableCellBlock& next) {
    return cell.column == next.column && EndsWithTable(cell) && BeginsWithTable(next) &&
           HaveSameColumns(*cell.tables.back().block, *next.tables[0].block);
}

// How the text of a column ends in the last row of a table; null if it has none there.
const CellEnds* EndOfLastRow(const PlacedTable& table, int32_t column) {
    const auto own = std::ranges::find_if(
        table.ends, [&](const CellEnds& one) { return one.row == table.ends.back().row && one.column == column; });
    return own == table.ends.end() ? nullptr : &*own;
}

// Whether a row goes on on the next page: its first cell is empty there, as that of no other row is. Sums have such
// rows, too. What its texts say tells nothing.
bool IsRowParted(const TableBlock& table, const TableBlock& next, size_t nextRow) {
    const TableRowBlock& row = next.rows[nextRow];
    for (const TableCellBlock& cell : row.cells) {
        if (std::ranges::any_of(table.rows.back().cells, [&](const auto& own) { return IsTableParted(own, cell); }))
            return true;
    }
    const auto hasFirst = [&](const TableRowBlock& one) { return &one == &row || CellAt(one, 0); };
    const auto isAmount = [](const TableCellBlock& cell) { return IsAmount(TextOfCell(cell)); };
    return !CellAt(row, 0) && std::ranges::none_of(row.cells, isAmount) && std::ranges::all_of(table.rows, hasFirst) &&
           std::ranges::all_of(next.rows, hasFirst);
}

// Puts what a cell has on the next page behind what it has on this one. A text or a table may be parted there; what
// hangs on a text keeps its own.
void Append(TableCellBlock& cell, TableCellBlock next, bool isOneText) {
    isOneText &= !EndsWithTable(cell) && !BeginsWithTable(next) &&
                 (next.paragraphs.empty() || next.paragraphs[0].grounds.empty());
    if (IsTableParted(cell, next)) {
        std::ranges::move(next.tables[0].block->rows, std::back_inserter(cell.tables.back().block->rows));
        next.tables.erase(next.tables.begin());
    }
    auto from = next.paragraphs.begin();
    if (isOneText && !cell.paragraphs.empty() && !next.paragraphs.empty()) {
        ParagraphBlock& text = cell.paragraphs.back();
        text.widestWord = std::max(text.widestWord, from->widestWord);
        JoinPieces(text.pieces, std::move((from++)->pieces));
    }
    const size_t before = cell.paragraphs.size() - static_cast<size_t>(from - next.paragraphs.begin());
    for (InnerTable& inner : next.tables) cell.tables.push_back({before + inner.next, std::move(inner.block)});
    std::move(from, next.paragraphs.end(), std::back_inserter(cell.paragraphs));
}

// The cell of a table's last row that has this column. It may have begun in a row above, or in another column.
TableCellBlock* CellAtEnd(TableBlock& table, int32_t column) {
    int32_t rows = 0;
    for (TableRowBlock& row : std::views::reverse(table.rows)) {
        ++rows;
        for (TableCellBlock& cell : row.cells) {
            if (cell.rows >= rows && column >= cell.column && column < cell.column + cell.columns) return &cell;
        }
    }
    return nullptr;
}

// Whether the last row of a table has a cell for all that stands in the next one.
bool HasRoomAtEnd(TableBlock& table, const TableRowBlock& next) {
    return std::ranges::all_of(next.cells, [&](const auto& cell) { return CellAtEnd(table, cell.column); });
}

void AppendRow(PlacedTable& table, PlacedTable& next, size_t nextRow) {
    table.block.rows.back().isOverPages = true;
    for (TableCellBlock& cell : next.block.rows[nextRow].cells) {
        TableCellBlock& own = *CellAtEnd(table.block, cell.column);
        const CellEnds* end = EndOfLastRow(table, cell.column);
        const auto start = std::ranges::find_if(
            next.ends, [&](const CellEnds& one) { return one.row == nextRow && one.column == cell.column; });
        const bool goesOn = !end || start == next.ends.end() || !EndsParagraph(end->end, start->start);
        Append(own, std::move(cell), goesOn && own.column == cell.column);
    }
}

// How many rows at the top of two tables say the same.
size_t CountEqualRows(const TableBlock& table, const TableBlock& next, size_t most) {
    size_t equal = 0;
    while (equal < std::min({next.rows.size(), table.rows.size(), most}) &&
           TextOfRow(table.rows[equal]) == TextOfRow(next.rows[equal]))
        ++equal;
    return equal;
}
// Whether all texts of a row are bold, and the ground that it has.
std::pair<bool, int64_t> LookOf(const TableRowBlock& row) {
    std::pair<bool, int64_t> look{true, -1};
    for (const TableCellBlock& cell : row.cells) {
        look.second = std::max(look.second, cell.color);
        for (const ParagraphBlock& text : cell.paragraphs)
            look.first &= std::ranges::all_of(text.pieces, [](const BlockPiece& piece) { return piece.look.isBold; });
    }
    return look;
}
// How many of the first rows are headings: these look unlike most others. What only says the same may be another row.
size_t CountHeadings(const TableBlock& table, size_t most) {
    for (size_t i = 0; i < most; ++i) {
        const auto isAlike = [&](const TableRowBlock& row) { return LookOf(row) == LookOf(table.rows[i]); };
        const auto others = table.rows.begin() + static_cast<ptrdiff_t>(most);
        if (2 * std::count_if(others, table.rows.end(), isAlike) >= table.rows.end() - others) return i;
    }
    return most;
}
TableBlock FirstRowsOf(const TableBlock& table, size_t count) {
    TableBlock first;
    first.rows.assign(table.rows.begin(), table.rows.begin() + static_cast<ptrdiff_t>(count));
    return first;
}

// Joins what is the same table by its tags. Returns the headings that have come again.
TableBlock JoinTaggedTables(PlacedTable& table, PlacedTable& next) {
    size_t row = 0;
    const TaggedRow last = table.tagRows.back();
    // Its headings come again.
    while (row < next.tagRows.size() && next.tagRows[row].row < last.row) ++row;
    if (table.tagRows.size() == 1 && row < next.tagRows.size() &&
        TextOfRow(table.block.rows.back()) == TextOfRow(next.block.rows[row]))
        ++row;
    TableBlock repeated = FirstRowsOf(next.block, CountEqualRows(table.block, next.block, row));
    table.block.headingRows = std::max(table.block.headingRows, static_cast<int32_t>(row));
    if (row < next.tagRows.size() && next.tagRows[row].row == last.row &&
        HasRoomAtEnd(table.block, next.block.rows[row])) {
        table.block.rows.back().isOverPages = true;
        for (TableCellBlock& cell : next.block.rows[row].cells) {
            TableCellBlock& own = *CellAtEnd(table.block, cell.column);
            const auto column = static_cast<size_t>(cell.column);
            Append(own, std::move(cell), last.last[column] == next.tagRows[row].first[column]);
        }
        ++row;
    }
    const auto from = static_cast<ptrdiff_t>(row);
    std::move(next.block.rows.begin() + from, next.block.rows.end(), std::back_inserter(table.block.rows));
    std::move(next.tagRows.begin() + from, next.tagRows.end(), std::back_inserter(table.tagRows));
    return repeated;
}

// A form that is filled in again, or a list that counts anew: its rows begin as those of the first table do.
bool BeginsAnew(const TableBlock& table, const TableBlock& next, size_t headings) {
    constexpr size_t kLeast = 2;
    std::vector<std::u16string> same;  // what they begin with
    for (size_t i = headings; i < std::min(table.rows.size(), next.rows.size()); ++i) {
        const TableCellBlock *own = CellAt(table.rows[i], 0), *other = CellAt(next.rows[i], 0);
        if (!own || !other || TextOfCell(*own) != TextOfCell(*other)) break;
        if (std::ranges::count(same, TextOfCell(*own)) == 0) same.push_back(TextOfCell(*own));
    }
    return same.size() >= kLeast;
}

// Where the cells of a table with lines begin and end; nothing for one that its texts tell.
std::vector<double> EdgesOf(const PlacedTable& table) {
    std::vector<double> edges{table.columns.front().left};
    for (const Span& column : table.columns) {
        if (column.left != edges.back()) return {};
        edges.push_back(column.right);
    }
    return edges;
}

// Parts the columns of a table at these edges as well: its cells reach over several then.
void DivideColumns(PlacedTable& table, const std::vector<double>& edges) {
    const std::vector<double> own = EdgesOf(table);
    const auto placeOf = [&](int32_t edge) {
        return static_cast<int32_t>(NearestEdge(edges, own[static_cast<size_t>(edge)]));
    };
    for (TableRowBlock& row : table.block.rows) {
        for (TableCellBlock& cell : row.cells) {
            const int32_t end = placeOf(cell.column + cell.columns);
            cell.column = placeOf(cell.column);
            cell.columns = end - cell.column;
        }
    }
    for (CellEnds& text : table.ends) text.column = placeOf(text.column);
    table.columns.clear();
    table.block.widths.clear();
    for (size_t i = 1; i < edges.size(); ++i) {
        table.columns.push_back({edges[i - 1], edges[i]});
        table.block.widths.push_back(edges[i] - edges[i - 1]);
    }
}

// Whether most columns begin or end at the same places.
bool HaveAlikeColumns(const PlacedTable& table, const PlacedTable& next) {
    if (table.columns.size() != next.columns.size()) return false;
    size_t same = 0;
    for (size_t i = 0; i < table.columns.size(); ++i) {
        same += AreAtOnePlace(table.columns[i].left, next.columns[i].left) ||
                AreAtOnePlace(table.columns[i].right, next.columns[i].right);
    }
    return same + (same > 2 ? 1 : 0) >= table.columns.size();
}

constexpr double kSameEdge = 3;  // points: other lines may end there, too

// Whether the row at the end of a page has its cells where the first one of the next page has them. A single cell is as
// wide as the text in any table.
bool HaveSameCells(const PlacedTable& table, const PlacedTable& next) {
    const auto edgesOf = [](const PlacedTable& one, const TableRowBlock& row) {
        std::vector<double> edges;
        for (const TableCellBlock& cell : row.cells) {
            edges.push_back(one.columns[static_cast<size_t>(cell.column)].left);
            edges.push_back(one.columns[static_cast<size_t>(cell.column + cell.columns - 1)].right);
        }
        return edges;
    };
    return table.block.rows.back().cells.size() > 1 && !EdgesOf(table).empty() && !EdgesOf(next).empty() &&
           std::ranges::equal(edgesOf(table, table.block.rows.back()), edgesOf(next, next.block.rows.front()),
                              [](double one, double other) { return std::abs(one - other) < kSameEdge; });
}

// Rows of one table may have their cells in different places: both parts get the edges of all.
void UniteColumns(PlacedTable& table, PlacedTable& next) {
    std::vector<double> edges = EdgesOf(table);
    const std::vector<double> others = EdgesOf(next);
    if (edges.empty() || others.empty()) return;
    for (const double edge : others) {
        if (std::abs(edges[NearestEdge(edges, edge)] - edge) > kSameEdge) edges.push_back(edge);
    }
    std::ranges::sort(edges);
    DivideColumns(table, edges);
    DivideColumns(next, edges);
}

}  // namespace

std::optional<TableBlock> JoinTables(PlacedTable& table, PlacedTable& next, bool beginsAnew) {
    constexpr size_t kMostHeadings = 4;
    const size_t equal = CountEqualRows(table.block, next.block, kMostHeadings);
    // Headings that come again would be left out with what hangs on them.
    const TableBlock first = FirstRowsOf(next.block, equal);
    bool isMarked = !next.block.grounds.empty();
    ForEachParagraphOf(first, [&](const ParagraphBlock& text) { isMarked |= !text.grounds.empty(); });
    if (isMarked) return {};
    if (table.tag && table.tag == next.tag) return JoinTaggedTables(table, next);
    if (beginsAnew || table.block.rows.empty() || next.block.rows.empty() || (table.tag && next.tag) ||
        !(HaveAlikeColumns(table, next) || HaveSameCells(table, next)))
        return {};
    // Headings come again on each page.
    size_t headings = CountHeadings(next.block, equal);
    if (headings == next.block.rows.size()) headings = 0;
    if (BeginsAnew(table.block, next.block, headings)) return {};
    UniteColumns(table, next);
    TableBlock repeated = FirstRowsOf(next.block, headings);
    table.block.headingRows = std::max(table.block.headingRows, static_cast<int32_t>(headings));
    if (headings < next.block.rows.size() && IsRowParted(table.block, next.block, headings) &&
        HasRoomAtEnd(table.block, next.block.rows[headings]))
        AppendRow(table, next, headings++);
    std::move(next.block.rows.begin() + static_cast<ptrdiff_t>(headings), next.block.rows.end(),
              std::back_inserter(table.block.rows));
    table.ends = std::move(next.ends);
    return repeated;
}

}  // namespace tavro
