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

class TaggedTable {
  public:
    TaggedTable(const PageSheet& sheet, const WordIndices& words)
        : sheet_(sheet), columns_(static_cast<size_t>(sheet.words[words[0]].tag->cell.allColumns)) {
        for (const uint32_t i : words) {
            const TaggedCell& cell = sheet.words[i].tag->cell;
            Cell& own = cells_[{cell.row, cell.column}];
            own.tag = &cell;
            own.words.push_back(i);
            own.top = std::min<double>(own.top, sheet.words[i].y);
            own.bottom = std::max<double>(own.bottom, sheet.words[i].y);
            own.left = std::min<double>(own.left, sheet.words[i].left);
            own.right = std::max<double>(own.right, sheet.words[i].right);
            if (rows_.empty() || !std::ranges::count(rows_, cell.row)) rows_.push_back(cell.row);
        }
        std::ranges::sort(rows_);
        for (const auto& [place, cell] : cells_) {
            if (cell.tag->columns > 1) continue;
            Span& column = columns_[static_cast<size_t>(place.second)];
            column = column.right > column.left
                         ? Span{std::min(column.left, cell.left), std::max(column.right, cell.right)}
                         : Span{cell.left, cell.right};
        }
    }

    // Rows stand below each other, columns side by side. Cells that hold a page's text only lay it out.
    bool IsSound() const {
        constexpr double kTouch = 2;
        constexpr size_t kLongest = 400;  // words of a cell
        double right = -HUGE_VAL;
        size_t known = 0;
        for (const Span& column : columns_) {
            if (column.right <= column.left) continue;
            if (column.left < right - kTouch) return false;
            right = column.right;
            ++known;
        }
        if (known < 2) return false;
        std::map<int32_t, std::pair<double, double>> heights;
        for (const auto& [place, cell] : cells_) {
            if (cell.words.size() > kLongest) return false;
            auto& [top, bottom] = heights.try_emplace(place.first, HUGE_VAL, -HUGE_VAL).first->second;
            top = std::min(top, cell.top);
            if (cell.tag->rows == 1) bottom = std::max(bottom, cell.bottom);
        }
        double last = -HUGE_VAL;
        for (const auto& [row, height] : heights) {
            if (height.first <= last) return false;
            last = std::max({last, height.first, height.second});
        }
        return true;
    }

    KnownTable Make() {
        KnownTable table;
        SetTags(table);
        CellGrid& grid = table.cells;
        FillColumns();
        grid.xs = EdgesOf(columns_);
        for (size_t i = 1; i < grid.xs.size(); ++i) grid.xs[i] = std::max(grid.xs[i], grid.xs[i - 1] + 1);
        grid.ys = RowEdges();
        grid.texts = columns_;
        std::vector<bool> taken(rows_.size() * columns_.size());
        const auto take = [&](const CellGrid::Cell& cell) {
            for (size_t row = cell.row; row < cell.row + cell.rows; ++row) {
                for (size_t column = cell.column; column < cell.column + cell.columns; ++column)
                    taken[row * columns_.size() + column] = true;
            }
        };
        for (auto& [place, cell] : cells_) {
            CellGrid::Cell& made = grid.cells.emplace_back();
            made.row = RowFrom(place.first);
            made.column = static_cast<size_t>(place.second);
            made.rows = std::max<size_t>(RowFrom(place.first + cell.tag->rows) - made.row, 1);
            made.columns = static_cast<size_t>(cell.tag->columns);
            made.words = std::move(cell.words);
            take(made);
        }
        for (size_t row = 0; row < rows_.size(); ++row) {
            for (size_t column = 0; column < columns_.size(); ++column) {
                if (!taken[row * columns_.size() + column]) grid.cells.push_back({row, column});
            }
        }
        SetHeadings(table);
        return table;
    }

    // Of a table that was found by its lines.
    void SetHeadings(KnownTable& table) const {
        const int32_t count = HeadingRows();
        if (count + 1 < std::ssize(table.cells.ys)) table.headingRows = count;
    }
    size_t CountCells() const { return cells_.size(); }

  private:
    struct Cell {
        const TaggedCell* tag = nullptr;
        WordIndices words = {};
        double top = HUGE_VAL, bottom = -HUGE_VAL, left = HUGE_VAL, right = -HUGE_VAL;
    };

    // The first of the page's rows that is this one of the tags or comes behind it.
    size_t RowFrom(int32_t row) const {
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
            const double left = i > 0 ? columns_[i - 1].right : next->left - kWidth * count;
            const double right = next != columns_.end() ? next->left : left + kWidth * count;
            columns_[i] = {left, left + std::max(right - left, 0.0) / count};
        }
    }

    std::vector<double> RowEdges() const {
        constexpr double kAscent = 0.8, kDescent = 0.25;  // of the size of letters
        std::vector<std::pair<double, double>> heights(rows_.size(), {HUGE_VAL, -HUGE_VAL});
        for (const auto& [place, cell] : cells_) {
            const double size = sheet_.words[cell.words[0]].size;
            auto& [top, bottom] = heights[RowFrom(place.first)];
            top = std::min(top, cell.top - kAscent * size);
            for (const uint32_t word : cell.words) {
                const int32_t picture = sheet_.words[word].picture;
                if (picture >= 0) top = std::min(top, sheet_.pictures[static_cast<size_t>(picture)].box.y0);
            }
            bottom = std::max(bottom, (cell.tag->rows == 1 ? cell.bottom : cell.top) + kDescent * size);
        }
        std::vector<double> edges{heights.front().first};
        for (size_t i = 1; i < heights.size(); ++i)
            edges.push_back(std::max((heights[i - 1].second + heights[i].first) / 2, edges.back() + 1));
        edges.push_back(std::max(heights.back().second, edges.back() + 1));
        return edges;
    }

    int32_t HeadingRows() const {
        int32_t count = 0;
        for (const int32_t row : rows_) {
            const bool isHeading = row == count && std::ranges::all_of(cells_, [&](const auto& entry) {
                                       return entry.first.first != row || entry.second.tag->isHeading;
                                   });
            if (!isHeading) break;
            ++count;
        }
        return count;
    }

    void SetTags(KnownTable& table) const {
        table.tag = cells_.begin()->second.tag->table;
        for (const int32_t row : rows_)
            table.tagRows.push_back(
                {row, std::vector<int32_t>(columns_.size()), std::vector<int32_t>(columns_.size())});
        for (const auto& [place, cell] : cells_) {
            const auto column = static_cast<size_t>(place.second);
            TaggedRow& row = table.tagRows[RowFrom(place.first)];
            const auto [first, last] =
                std::ranges::minmax(cell.words, {}, [&](uint32_t i) { return sheet_.words[i].tag->block; });
            row.first[column] = sheet_.words[first].tag->block;
            row.last[column] = sheet_.words[last].tag->block;
        }
    }

    const PageSheet& sheet_;
    std::map<std::pair<int32_t, int32_t>, Cell> cells_;  // by row and column
    std::vector<int32_t> rows_;                          // that have words on this page
    std::vector<Span> columns_;                          // where the texts of one column stand
};

bool HasWord(const CellGrid& table, const std::function<bool(uint32_t)>& isIt) {
    return std::ranges::any_of(table.cells,
                               [&](const CellGrid::Cell& cell) { return std::ranges::any_of(cell.words, isIt); });
}
// In the tables that stand in its cells
bool HasInnerWord(const CellGrid& table, const std::function<bool(uint32_t)>& isIt) {
    return std::ranges::any_of(table.cells, [&](const CellGrid::Cell& cell) {
        return std::ranges::any_of(
            cell.inner, [&](const CellGrid& inner) { return HasWord(inner, isIt) || HasInnerWord(inner, isIt); });
    });
}

}  // namespace

void AddTaggedTables(const PageSheet& sheet, const WordIndices& words, std::vector<KnownTable>& tables) {
    std::map<int32_t, WordIndices> tagged;
    for (const uint32_t i : words) {
        const ContentTag* tag = sheet.words[i].tag;
        if (tag && tag->cell.table) tagged[tag->cell.table].push_back(i);
    }
    for (const auto& [id, own] : tagged) {
        TaggedTable table(sheet, own);
        if (!table.IsSound()) continue;
        const auto isInside = [&](uint32_t word) { return std::ranges::binary_search(own, word); };
        const auto isInner = [&](const KnownTable& one) { return HasInnerWord(one.cells, isInside); };
        if (std::ranges::any_of(tables, isInner)) continue;
        const auto ruled =
            std::ranges::find_if(tables, [&](const KnownTable& one) { return HasWord(one.cells, isInside); });
        if (ruled == tables.end()) {
            tables.push_back(table.Make());
        } else if (ruled->cells.CountTexts() == table.CountCells()) {
            table.SetHeadings(*ruled);
        } else if (!HasWord(ruled->cells, std::not_fn(isInside)) &&
                   !HasInnerWord(ruled->cells, std::not_fn(isInside))) {
            *ruled = table.Make();
        }
    }
}

}  // namespace tavro
