/*
 * Widens a table by what stands to its left or right: lines of text, or a second table with
 * matching rows. For text, a TextBeside for each side first picks its lines and decides whether
 * they belong to single rows or form one block. The edges of the grid are then extended, its cells
 * renumbered among the new edges, and the text added as cells of the new outer columns. Both entry
 * points work on copies and return nothing where there is no match.
 */
#include "engine/blocks/tables/texts_beside_tables.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/blocks/tables/cell_lines.h"

namespace tavro {
namespace {

// Gives the cells of a grid their places among more edges.
void MoveCells(CellGrid& grid, std::vector<double> xs, std::vector<double> ys) {
    // The far edges are looked up first, since the spans depend on the old column and row, which
    // are overwritten next. With xs 100, 200, 300 becoming 40, 100, 200, 300, a cell in column 0
    // gets right = 2 and column = 1, so it still spans one column. An edge added inside a cell
    // makes it span one more.
    for (CellGrid::Cell& cell : grid.cells) {
        const size_t right = NearestEdge(xs, grid.xs[cell.column + cell.columns]);
        const size_t bottom = NearestEdge(ys, grid.ys[cell.row + cell.rows]);
        cell.column = NearestEdge(xs, grid.xs[cell.column]);
        cell.row = NearestEdge(ys, grid.ys[cell.row]);
        cell.columns = right - cell.column;
        cell.rows = bottom - cell.row;
    }
    grid.xs = std::move(xs);
    grid.ys = std::move(ys);
}

// The text on one side of a table. The constructor settles everything; if it finds nothing
// suitable, no lines are kept, and only IsThere() may then be asked. It refers to the table it was
// given, which must outlive it.
class TextBeside {
  public:
    TextBeside(const PageSheet& sheet, const std::vector<SheetLine>& lines, bool isBefore, const CellGrid& table)
        : isBefore_(isBefore), table_(table) {
        Find(sheet, LinesOnSide(sheet, lines));
    }

    bool IsThere() const { return !lines_.empty(); }
    double Top() const { return lines_.front().y - kLineAscent * lines_.front().size; }
    double Bottom() const { return lines_.back().y + kLineDescent * lines_.back().size; }
    double Edge() const {
        constexpr double kPadding = 4;
        double edge = isBefore_ ? HUGE_VAL : -HUGE_VAL;
        for (const SheetLine& line : lines_)
            edge = isBefore_ ? std::min(edge, line.left - kPadding) : std::max(edge, line.right + kPadding);
        return edge;
    }

    // Each line is a cell of the row at whose height it stands. A text whose lines are closer to each other than rows,
    // as those of an address, is one beside all of them.
    void AddTo(CellGrid& grid, size_t column) const {
        for (const SheetLine& line : lines_) {
            const size_t row = areRows_ ? RowOf(grid, line) : 0;
            // Lines that follow each other in the same row share a cell. The first line opens a
            // new one whatever cell the grid ended with. A text that isn't in rows gets a single
            // cell from row 0 down through all rows.
            if (grid.cells.back().column != column || grid.cells.back().row != row || &line == &lines_.front())
                grid.cells.push_back({row, column, areRows_ ? 1 : grid.ys.size() - 1, 1});
            WordIndices& words = grid.cells.back().words;
            words.insert(words.end(), line.words.begin(), line.words.end());
        }
    }

  private:
    template <typename Text>  // a line or a word
    bool IsOnSide(const Text& text) const {
        return isBefore_ ? text.right < table_.xs.front() + kTouch : text.left > table_.xs.back() - kTouch;
    }
    bool IsWithin(const SheetLine& line) const {
        const double middle = MiddleHeightOf(line);
        return middle > table_.ys.front() && middle < table_.ys.back();
    }

    static size_t RowOf(const CellGrid& grid, const SheetLine& line) {
        // With edges at 0, 20 and 40, a middle of 25 gives the third edge, hence row 1. Clamping
        // puts a line above or below the table into its first or last row.
        const auto below = std::ranges::upper_bound(grid.ys, MiddleHeightOf(line));
        return static_cast<size_t>(std::clamp<ptrdiff_t>(below - grid.ys.begin() - 1, 0, std::ssize(grid.ys) - 2));
    }
    bool AreInRows(const PageSheet& sheet) const {
        const auto isLevelWithCell = [&](const SheetLine& line) {
            return std::ranges::any_of(table_.cells, [&](const CellGrid::Cell& cell) {
                return std::ranges::any_of(cell.words, [&](uint32_t i) { return AreLevel(sheet.words[i], line); });
            });
        };
        if (std::ranges::all_of(lines_, isLevelWithCell)) return true;
        // Lines in different rows that are closer than the lowest row have a spacing of their own:
        // with rows 20 and 30 high, a step of 12 from one row to the next tells a block.
        double lowest = HUGE_VAL;
        for (size_t i = 1; i < table_.ys.size(); ++i) lowest = std::min(lowest, table_.ys[i] - table_.ys[i - 1]);
        for (size_t i = 1; i < lines_.size(); ++i) {
            if (RowOf(table_, lines_[i - 1]) != RowOf(table_, lines_[i]) &&
                lines_[i].y - lines_[i - 1].y < lowest - kAtOnePlace)
                return false;
        }
        return !RunsOn(sheet);
    }
    // Whether most lines go on in those of other rows.
    bool RunsOn(const PageSheet& sheet) const {
        constexpr size_t kFewWords = 2;
        const auto mayGoOn = [&](const SheetLine& line, const SheetLine& next) {
            return RowOf(table_, line) != RowOf(table_, next) && line.words.size() > kFewWords;
        };
        // More than half is needed: among four lines, two that go on aren't enough, three are.
        return 2 * CountGoingOn(sheet, lines_, mayGoOn) > lines_.size();
    }

    // The lines on one side of the table: the same line may have words on both.
    std::vector<SheetLine> LinesOnSide(const PageSheet& sheet, const std::vector<SheetLine>& lines) const {
        std::vector<SheetLine> found;
        for (const SheetLine& line : lines) {
            WordIndices words = line.words;
            // Only lines at the height of the table lose their words elsewhere. Those above and
            // below stay whole, so that Find() can tell whether a text goes on there across the
            // table.
            if (IsWithin(line)) std::erase_if(words, [&](uint32_t word) { return !IsOnSide(sheet.words[word]); });
            if (words.size() == line.words.size())
                found.push_back(line);
            else if (!words.empty())
                found.push_back(LineOfWords(sheet, std::move(words)));
        }
        return found;
    }

    void Find(const PageSheet& sheet, const std::vector<SheetLine>& lines) {
        // Takes the first unbroken run of lines at the height of the table, which relies on the
        // lines being in order from top to bottom.
        size_t first = 0;
        while (first < lines.size() && !IsWithin(lines[first])) ++first;
        size_t end = first;
        while (end < lines.size() && IsWithin(lines[end])) ++end;
        if (first == end) return;
        const auto take = [&] {
            lines_.assign(lines.begin() + static_cast<ptrdiff_t>(first), lines.begin() + static_cast<ptrdiff_t>(end));
        };
        // AreInRows() and RunsOn() read the lines kept here, so they must be set before the rows
        // are decided.
        take();
        double pitch = 0;
        for (size_t i = first + 1; i < end; ++i) pitch = std::max(pitch, lines[i].y - lines[i - 1].y);
        const auto goesOn = [&](const SheetLine& line, const SheetLine& next) {
            return next.y - line.y < std::max(kToNextLine * line.size, pitch + kAtOnePlace) &&
                   AreAsLarge(next.size, line.size) && line.left < next.right && next.left < line.right;
        };
        // Being alone matters only where every line is level with a cell, as AreInRows() then
        // answers without asking whether the text runs on.
        const bool isAlone = (first == 0 || !goesOn(lines[first - 1], lines[first])) &&
                             (end == lines.size() || !goesOn(lines[end - 1], lines[end]));
        // Labels of rows may have a text close above or below them.
        areRows_ = AreInRows(sheet) && (isAlone || !RunsOn(sheet));
        if (areRows_) return;
        // From here on, each early return means that there is no text beside the table.
        lines_.clear();
        while (first > 0 && goesOn(lines[first - 1], lines[first]) && IsOnSide(lines[first - 1])) --first;
        while (end < lines.size() && goesOn(lines[end - 1], lines[end]) && IsOnSide(lines[end])) ++end;
        // The text still goes on, but in a line that isn't wholly on this side, so it can't become
        // a cell.
        if (first > 0 && goesOn(lines[first - 1], lines[first])) return;
        if (end < lines.size() && goesOn(lines[end - 1], lines[end])) return;
        take();
        // What reaches far beyond the table, or stands beside other text there, is a column of its own.
        const double height = table_.ys.back() - table_.ys.front();
        // For a table from 100 to 200 and a text from 60 to 270, this is 40 + 70 = 110, more than
        // the height of 100.
        const double beyond = std::max(table_.ys.front() - Top(), 0.0) + std::max(Bottom() - table_.ys.back(), 0.0);
        const auto isBesideOther = [&](size_t i) {
            return (i < first || i >= end) && lines[i].y > Top() && lines[i].y - kLineAscent * lines[i].size < Bottom();
        };
        bool isColumn = beyond > height;
        for (size_t i = 0; i < lines.size(); ++i) isColumn |= isBesideOther(i);
        if (isColumn) lines_.clear();
    }

    const bool isBefore_;
    const CellGrid& table_;
    std::vector<SheetLine> lines_;
    bool areRows_ = false;  // each of its lines is one, or a part of one
};

}  // namespace

std::optional<CellGrid> WithTextBeside(const PageSheet& sheet, const CellGrid& table,
                                       const std::vector<SheetLine>& lines) {
    const TextBeside before(sheet, lines, true, table), behind(sheet, lines, false, table);
    if (!before.IsThere() && !behind.IsThere()) return {};
    CellGrid grid = table;
    std::vector<double> xs = grid.xs;
    if (before.IsThere()) xs.insert(xs.begin(), before.Edge());
    if (behind.IsThere()) xs.push_back(behind.Edge());
    // Must precede AddTo(), which counts columns and rows in the widened grid.
    MoveCells(grid, std::move(xs), grid.ys);
    if (before.IsThere()) before.AddTo(grid, 0);
    if (behind.IsThere()) behind.AddTo(grid, grid.xs.size() - 2);
    FillGaps(grid);
    return grid;
}

std::optional<CellGrid> JoinedBeside(const CellGrid& one, const CellGrid& other) {
    const CellGrid &left = one.xs.front() < other.xs.front() ? one : other, &right = &left == &one ? other : one;
    if (right.xs.front() < left.xs.back() - kTouch) return {};
    // The rows of the shorter one are some of the other's.
    const CellGrid &longer = left.ys.size() >= right.ys.size() ? left : right,
                   &shorter = &longer == &left ? right : left;
    // Rows at 0, 40, 60 fit among 0, 20, 40, 60; the cell from 0 to 40 then spans two rows.
    if (!std::ranges::all_of(shorter.ys, [&](double y) { return CountAt(longer.ys, y, kTouch) > 0; })) return {};
    CellGrid joined = left, more = right;
    std::vector<double> xs = left.xs;
    // A shared edge is taken once, or a column without width would arise. Tables that stand apart
    // keep both edges, and the space between them becomes a column.
    xs.insert(xs.end(), right.xs.begin() + (right.xs.front() < left.xs.back() + kTouch ? 1 : 0), right.xs.end());
    const std::vector<double> ys = longer.ys;
    MoveCells(joined, xs, ys);
    MoveCells(more, xs, ys);
    joined.cells.insert(joined.cells.end(), more.cells.begin(), more.cells.end());
    FillGaps(joined);
    return joined;
}

}  // namespace tavro
