/*
 * Builds tables from the content tags of words and merges them with the tables that were already
 * found on the page. AddTaggedTables sorts the words by the table of their tags and makes a
 * TaggedTable of each group, which collects cells, rows and column sides. Only a group whose words
 * really stand in rows and columns is used. It then becomes a new grid, replaces a found one, or
 * merely tells it how many headings it has.
 */
#include "engine/blocks/tables/tagged_tables.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <utility>

#include "engine/blocks/sheet/sheet_tags.h"
#include "engine/blocks/tables/cell_tables.h"

namespace tavro {
namespace {

// The constructor gathers, IsSound judges, and Make comes last and once, as it moves the words out
// of the cells. SetHeadings and CountCells need no Make. The sheet and its tags must outlive the
// object.
class TaggedTable {
  public:
    // There must be at least one word, and each must have a tag: the first one tells the number of
    // columns for all.
    TaggedTable(const PageSheet& sheet, const WordIndices& words)
        : sheet_(sheet), columns_(static_cast<size_t>(TagOf(sheet, words[0])->cell.allColumns), kNowhere) {
        for (const uint32_t i : words) {
            const TaggedCell& cell = TagOf(sheet, i)->cell;
            Cell& own = cells_[{cell.row, cell.column}];
            own.tag = &cell;
            own.words.push_back(i);
            own.top = std::min<double>(own.top, sheet.words[i].y);
            own.bottom = std::max<double>(own.bottom, sheet.words[i].y);
            own.sides = own.sides.United({sheet.words[i].left, sheet.words[i].right});
            if (rows_.empty() || !std::ranges::count(rows_, cell.row)) rows_.push_back(cell.row);
        }
        std::ranges::sort(rows_);
        for (const auto& [place, cell] : cells_) {
            Span& column = columns_[static_cast<size_t>(place.second)];
            // Only cells of a single column show where it stands. A heading from 50 to 300 over
            // two columns would stretch the first of them across the second, and IsSound would see
            // them overlap.
            if (cell.tag->columns == 1) column = column.United(cell.sides);
        }
    }

    // Rows stand below each other, columns side by side. Cells that hold a page's text only lay it out.
    bool IsSound() const {
        constexpr size_t kLongest = 400;  // words of a cell
        double right = -HUGE_VAL;
        size_t known = 0;
        for (const Span& column : columns_) {
            if (column.right <= column.left) continue;
            if (column.left < right - kTouch) return false;
            right = column.right;
            ++known;
        }
        // Columns without own texts were passed over above; fewer than two others are no table.
        // FillColumns relies on this, too.
        if (known < 2) return false;
        std::map<int32_t, std::pair<double, double>> heights;
        for (const auto& [place, cell] : cells_) {
            if (cell.words.size() > kLongest) return false;
            auto& [top, bottom] = heights.try_emplace(place.first, HUGE_VAL, -HUGE_VAL).first->second;
            top = std::min(top, cell.top);
            // A cell over several rows reaches down beside the rows below, so its bottom would
            // make them seem to overlap. Its top still counts.
            if (cell.tag->rows == 1) bottom = std::max(bottom, cell.bottom);
        }
        double last = -HUGE_VAL;
        for (const auto& [row, height] : heights) {
            // y grows down the page. After a row from 100 to 112 the next must start below 112;
            // one that starts at 112 makes the table unsound.
            if (height.first <= last) return false;
            last = std::max({last, height.first, height.second});
        }
        return true;
    }

    CellGrid Make() {
        CellGrid grid;
        // The order matters: SetTags reads the words that are moved away below, the edges need
        // columns without holes, and SetHeadings looks at the number of row edges.
        SetTags(grid);
        FillColumns();
        grid.xs = EdgesOfColumns(columns_);
        grid.texts = columns_;
        for (auto& [place, cell] : cells_) {
            CellGrid::Cell& made = grid.cells.emplace_back();
            made.row = RowFrom(place.first);
            made.column = static_cast<size_t>(place.second);
            // Rows without words on this page take no place in the grid. With words in rows 2, 3
            // and 6, a cell that spans 3 to 5 goes from place 1 to 2 and so has one row.
            made.rows = std::max<size_t>(RowFrom(place.first + cell.tag->rows) - made.row, 1);
            made.columns = static_cast<size_t>(cell.tag->columns);
            made.words = std::move(cell.words);
        }
        grid.ys = EdgesOfRows(sheet_, grid.cells);
        FillGaps(grid);
        SetHeadings(grid);
        return grid;
    }

    // The tags tell the headings of a table that was found by its lines, too.
    void SetHeadings(CellGrid& table) const {
        const int32_t count = HeadingRows();
        // There is one edge more than there are rows, so a table never becomes all headings: with
        // 4 edges, 2 are accepted and 3 are not.
        if (count + 1 < std::ssize(table.ys)) table.headingRows = count;
    }
    size_t CountCells() const { return cells_.size(); }

  private:
    struct Cell {
        const TaggedCell* tag = nullptr;
        WordIndices words = {};
        double top = HUGE_VAL, bottom = -HUGE_VAL;
        Span sides = kNowhere;
    };

    // The first of the page's rows that is this one of the tags or comes behind it.
    size_t RowFrom(int32_t row) const {
        // With rows 2, 3 and 6, row 3 gives 1, row 4 gives 2, and row 7 gives 3, the end.
        return static_cast<size_t>(std::ranges::lower_bound(rows_, row) - rows_.begin());
    }

    // Columns that are empty on this page share the room between others.
    void FillColumns() {
        constexpr double kWidth = 30;  // behind the last one
        const auto isKnown = [](const Span& column) { return column.right > column.left; };
        for (size_t i = 0; i < columns_.size(); ++i) {
            if (isKnown(columns_[i])) continue;
            const auto next = std::find_if(columns_.begin() + static_cast<ptrdiff_t>(i), columns_.end(), isKnown);
            const auto count = static_cast<double>(next - columns_.begin()) - static_cast<double>(i);
            // At the front there is nothing to the left, so the room is measured back from the
            // next known column. IsSound has made sure that there is one.
            const double left = i > 0 ? columns_[i - 1].right : next->left - kWidth * count;
            const double right = next != columns_.end() ? next->left : left + kWidth * count;
            // Each turn takes one share and leaves the rest to the next. Between 100 and 160 two
            // empty columns become 100 to 130, then 130 to 160. Neighbours that overlap slightly
            // leave no room, not a negative one.
            columns_[i] = {left, left + std::max(right - left, 0.0) / count};
        }
    }

    int32_t HeadingRows() const {
        int32_t count = 0;
        for (const int32_t row : rows_) {
            const auto isOther = [&](const auto& entry) {
                return entry.first.first == row && !entry.second.tag->isHeading;
            };
            // Headings must be rows 0, 1 and so on without a hole. On a page where the table only
            // goes on, say from row 5, the count stays 0.
            if (row != count || std::ranges::any_of(cells_, isOther)) break;
            ++count;
        }
        return count;
    }

    void SetTags(CellGrid& table) const {
        table.tag = cells_.begin()->second.tag->table;
        for (const int32_t row : rows_)
            table.tagRows.push_back(
                {row, std::vector<int32_t>(columns_.size()), std::vector<int32_t>(columns_.size())});
        for (const auto& [place, cell] : cells_) {
            const auto column = static_cast<size_t>(place.second);
            TaggedRow& row = table.tagRows[RowFrom(place.first)];
            // The lowest and highest block of each cell. JoinTaggedTables compares the last ones
            // here with the first ones of the next page: where they are equal, one text goes on.
            // Columns without words keep 0.
            const auto [first, last] =
                std::ranges::minmax(cell.words, {}, [&](uint32_t i) { return TagOf(sheet_, i)->block; });
            row.first[column] = TagOf(sheet_, first)->block;
            row.last[column] = TagOf(sheet_, last)->block;
        }
    }

    const PageSheet& sheet_;
    std::map<std::pair<int32_t, int32_t>, Cell> cells_;  // by row and column
    std::vector<int32_t> rows_;                          // that have words on this page
    std::vector<Span> columns_;                          // where the texts of one column stand
};

// Looks only at words that the cells hold themselves, not at those of tables inside them.
bool HasWord(const CellGrid& table, const std::function<bool(uint32_t)>& isIt) {
    return std::ranges::any_of(table.cells,
                               [&](const CellGrid::Cell& cell) { return std::ranges::any_of(cell.words, isIt); });
}
// Whether a table that stands in a cell of this one has such a word.
bool HasInnerWord(const CellGrid& table, const std::function<bool(uint32_t)>& isIt) {
    return std::ranges::any_of(table.cells, [&](const CellGrid::Cell& cell) {
        return std::ranges::any_of(
            cell.inner, [&](const CellGrid& inner) { return HasWord(inner, isIt) || HasInnerWord(inner, isIt); });
    });
}

}  // namespace

void AddTaggedTables(const PageSheet& sheet, const WordIndices& words, std::vector<CellGrid>& tables) {
    std::map<int32_t, WordIndices> tagged;
    for (const uint32_t i : words) {
        const ContentTag* tag = TagOf(sheet, i);
        // Zero stands for no table. Each group keeps the order of `words`, which must ascend,
        // because isInside searches it by halves.
        if (tag && tag->cell.table) tagged[tag->cell.table].push_back(i);
    }
    for (const auto& [id, own] : tagged) {
        TaggedTable table(sheet, own);
        if (!table.IsSound()) continue;
        const auto isInside = [&](uint32_t word) { return std::ranges::binary_search(own, word); };
        const auto isInner = [&](const CellGrid& one) { return HasInnerWord(one, isInside); };
        // These words already belong to a table within a cell; another grid would show them twice.
        if (std::ranges::any_of(tables, isInner)) continue;
        const auto ruled = std::ranges::find_if(tables, [&](const CellGrid& one) { return HasWord(one, isInside); });
        if (ruled == tables.end()) {
            tables.push_back(table.Make());
        } else if (ruled->CountTexts() == table.CountCells()) {
            table.SetHeadings(*ruled);
        } else if (!HasWord(*ruled, std::not_fn(isInside)) && !HasInnerWord(*ruled, std::not_fn(isInside))) {
            *ruled = table.Make();
        }
    }
}

}  // namespace tavro
