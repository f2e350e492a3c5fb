/*
 * Gives the parts of a table that goes on over several pages one list number and common columns,
 * then moves rows of totals into the columns of the table above them. ShareColumns builds chains
 * of parts page by page and shares the columns of a chain once it can't grow. Totals and column
 * counts come last, since both need the final column numbers. Rows are changed in place, and each
 * needs at least one cell.
 */
#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <utility>

#include "engine/api/page_tables.h"
#include "engine/content/reading/amounts.h"
#include "engine/content/reading/broken_numbers.h"
#include "engine/content/reading/table_columns.h"

namespace tavro {

// One pair of tables that go on is enough. A page without tables gives false.
bool HasTableOverBreak(const PageTextLayout& page, const PageTextLayout& next) {
    return std::ranges::any_of(next.tables, [&](const std::vector<Span>& table) {
        return std::ranges::any_of(page.tables, [&](const auto& before) { return GoOn(before, table); });
    });
}

namespace {

// A table on one of several pages.
struct TablePart {
    PageTextLayout* page;
    int32_t table;
    // Orders parts by the address of their page, then by table. That serves to look them up in a
    // set, and says nothing of the order of pages.
    auto operator<=>(const TablePart&) const = default;
};

// Whether lines or tags tell its columns.
bool IsKnown(const TablePart& part) {
    // The known tables are the last ones of a page: of 5 with 2 known, those are 3 and 4.
    return static_cast<size_t>(part.table) >= part.page->tables.size() - part.page->knownTables;
}

void SetList(std::span<const TablePart> parts, int32_t list) {
    for (const TablePart& part : parts) {
        for (PageTextRow& row : part.page->rows) {
            if (row.table == part.table) row.list = list;
        }
    }
}

// Lays the rows of all parts over each other and assigns their columns anew. A chain has one table
// per page, so a page and an old column are enough to name a column here.
void ShareColumnsOf(std::span<const TablePart> parts) {
    struct TableRow {
        const PageTextLayout* page;
        PageTextRow* row;
        bool isAlone = false;  // in its row, but not in its column
    };
    // Headings come again on each page. They count as above the numbers of all.
    std::vector<TableRow> rows, others;
    std::set<std::pair<const PageTextLayout*, int32_t>> shared;  // columns that rows have among others
    for (const TablePart& part : parts) {
        bool isHeading = true;
        for (PageTextRow& row : part.page->rows) {
            if (row.table != part.table) continue;
            // The first row with amounts ends the heading of this part for good: later rows
            // without any go to the others too.
            isHeading &= !HasAmounts(row.cells);
            (isHeading ? rows : others).push_back({part.page, &row});
            for (const PageTextCell& cell : row.cells) {
                if (row.cells.size() > 1) shared.emplace(part.page, cell.column);
            }
        }
    }
    // Without a row of amounts there is nothing to stand above, so no row is treated as a heading.
    // Otherwise an amount in a heading row is passed on as text.
    const size_t headings = others.empty() ? 0 : rows.size();
    rows.insert(rows.end(), others.begin(), others.end());
    std::vector<CellSpan> spans;
    for (size_t i = 0; i < rows.size(); ++i) {
        const std::vector<PageTextCell>& cells = rows[i].row->cells;
        // A lone cell in a column that fuller rows have gives no span, so its width has no say in
        // the columns. It follows its column further down. A lone cell in a column of its own does
        // take part.
        rows[i].isAlone = cells.size() == 1 && shared.contains({rows[i].page, cells[0].column});
        if (rows[i].isAlone) continue;
        for (const PageTextCell& cell : cells) {
            const bool isNumber = i >= headings && IsAmount(cell.text);
            spans.push_back({cell.room.left, cell.room.right, i, isNumber, isNumber && HasCents(cell.text)});
        }
    }
    if (spans.empty()) return;
    AssignColumns(spans);
    std::map<std::pair<const PageTextLayout*, int32_t>, int32_t> renamed;
    size_t next = 0;
    for (const TableRow& each : rows) {
        int32_t before = -1;
        for (PageTextCell& cell : each.row->cells) {
            if (each.isAlone) continue;
            // The spans are read back by position, so this loop has to skip the same rows as the
            // one that filled them. Columns must rise within a row: if two cells both get 2, the
            // second moves to 3.
            const int32_t column = std::max(spans[next++].column, before + 1);
            // The old number is the key, so this comes before the cell is overwritten. Where rows
            // of a page disagree, the last one decides for the lone cells.
            renamed[{each.page, cell.column}] = column;
            cell.column = before = column;
        }
    }
    for (const TableRow& each : rows) {
        if (!each.isAlone) continue;
        const auto found = renamed.find({each.page, each.row->cells[0].column});
        if (found != renamed.end()) each.row->cells[0].column = found->second;
    }
}

using RowSpan = std::span<PageTextRow>;

// The column of a table whose numbers end where this one does, or stand between the same lines; -1 for none. The
// numbers of formulas, "(3.1)", are none.
int32_t ColumnAbove(RowSpan table, const PageTextCell& sum) {
    // The first match from the top wins. Right ends at 300 and 302 are at one place, those at 300
    // and 302.5 are not.
    constexpr double kSameEdge = 2.5;  // points
    const auto areAtOnePlace = [](double one, double other) { return std::abs(one - other) < kSameEdge; };
    for (const PageTextRow& row : table) {
        for (const PageTextCell& cell : row.cells) {
            const bool isInSameRoom =
                areAtOnePlace(cell.room.left, sum.room.left) && areAtOnePlace(cell.room.right, sum.room.right);
            if (IsAmount(cell.text) && !cell.text.starts_with(u'(') &&
                (areAtOnePlace(cell.right, sum.right) || isInSameRoom))
                return cell.column;
        }
    }
    return -1;
}

// The totals of an invoice may stand far below its table, or in a box of their own. They go below what they sum up.
void PutSumsBelowNumbers(RowSpan table, RowSpan sums) {
    const int32_t column = ColumnAbove(table, sums[0].cells.back());
    const auto isSum = [&](const PageTextRow& row) {
        return row.cells.size() == 2 && !IsAmount(row.cells[0].text) && IsAmount(row.cells[1].text) &&
               ColumnAbove(table, row.cells[1]) == column;
    };
    // The entries of an index have pages.
    constexpr size_t kLongestPage = 3;
    const auto mayBePage = [](const PageTextRow& row) { return row.cells.back().text.size() <= kLongestPage; };
    // All rows must be a label and an amount that belong to the same column, or none is moved. The
    // test for 2 also covers -1, where no number above fits.
    if (column < 2 || std::ranges::all_of(sums, mayBePage) || !std::ranges::all_of(sums, isSum)) return;
    for (PageTextRow& sum : sums) {
        int32_t label = 0;
        for (const PageTextRow& row : table) {
            for (const PageTextCell& cell : row.cells) {
                // The label goes behind the last column that ends before it begins, but stays left
                // of the amount. If the amount has column 4, columns 0 and 1 end at 100 and 200,
                // and the label begins at 250, it gets column 2.
                if (cell.column < column - 1 && cell.right < sum.cells[0].left)
                    label = std::max(label, cell.column + 1);
            }
        }
        sum.cells[0].column = label;
        // A label in the first column keeps its leading blanks.
        if (label > 0) sum.cells[0].text.erase(0, sum.cells[0].text.find_first_not_of(u' '));
        sum.cells[1].column = column;
    }
}

// Whether a table of several columns stands above this one on its page.
bool IsBelowOther(const TablePart& part) {
    // Rows after the first one of this table don't count, nor do those outside of tables.
    for (const PageTextRow& row : part.page->rows) {
        if (row.table == part.table) break;
        if (row.table >= 0 && row.cells.size() > 2) return true;
    }
    return false;
}

// `longOnes` go on over several pages, and keep their columns.
void PutSumsBelowNumbers(PageTextLayout& page, const std::set<TablePart>& longOnes) {
    RowSpan table;
    // Takes the rows in runs of the same table; a negative number means none. `table` is the last
    // run that had a row of more than two cells, so several boxes of totals in a row are all
    // compared with the same one.
    for (auto first = page.rows.begin(), end = first; first != page.rows.end(); first = end) {
        end = std::find_if(first, page.rows.end(), [&](const PageTextRow& row) { return row.table != first->table; });
        if (first->table < 0) continue;
        // The last line of a page may end with its number.
        const bool isFoot = end - first == 1 && end == page.rows.end() && !HasCents(first->cells.back().text);
        if (!table.empty() && !isFoot && !longOnes.contains({&page, first->table}))
            PutSumsBelowNumbers(table, {first, end});
        if (std::ranges::any_of(first, end, [](const PageTextRow& row) { return row.cells.size() > 2; }))
            table = {first, end};
    }
}

}  // namespace

void ShareColumns(std::span<PageTextLayout* const> pages) {
    for (size_t i = 1; i < pages.size(); ++i) FindNumbersOverBreak(pages[i - 1]->rows, pages[i]->rows);
    std::vector<std::vector<TablePart>> chains;
    std::set<TablePart> longOnes;
    int32_t lists = 0;
    const auto share = [&] {
        for (const std::vector<TablePart>& chain : chains) {
            // A table on a single page keeps its columns and gets no list. Known tables get a
            // list, but keep their columns as well. The first part speaks for all, since a chain
            // never mixes both kinds.
            if (chain.size() < 2) continue;
            SetList(chain, lists++);
            if (IsKnown(chain[0])) continue;
            ShareColumnsOf(chain);
            // If each part stands below a wider table of its page, the chain may be totals that
            // come again, and its rows may still be moved.
            if (!std::ranges::all_of(chain, IsBelowOther)) longOnes.insert(chain.begin(), chain.end());
        }
    };
    for (PageTextLayout* page : pages) {
        std::vector<std::vector<TablePart>> next;
        for (size_t table = 0; table < page->tables.size(); ++table) {
            const TablePart own{page, static_cast<int32_t>(table)};
            const auto goesOn = [&](const std::vector<TablePart>& chain) {
                const TablePart& last = chain.back();
                return last.page != page && IsKnown(last) == IsKnown(own) &&
                       GoOn(last.page->tables[static_cast<size_t>(last.table)], page->tables[table]);
            };
            const auto chain = std::ranges::find_if(chains, goesOn);
            std::vector<TablePart> parts;
            // Leaves a single part of this page in place of the chain that was taken. No other
            // table of the page can then go on from it, and share() passes over it as too short.
            if (chain != chains.end()) parts = std::exchange(*chain, {{page, 0}});
            parts.push_back(own);
            next.push_back(std::move(parts));
        }
        // What is left in `chains` found no table on this page and is complete. The last page has
        // no successor, so its chains are shared after the loop.
        share();
        chains = std::move(next);
    }
    share();
    for (PageTextLayout* page : pages) {
        PutSumsBelowNumbers(*page, longOnes);
        for (const PageTextRow& row : page->rows) {
            // Columns rise within a row, so its last cell has the highest. The count only grows
            // here.
            page->columnCount = std::max(page->columnCount, row.cells.back().column + 1);
        }
    }
}

}  // namespace tavro
