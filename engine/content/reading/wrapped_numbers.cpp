/*
 * Joins numbers in table cells that are broken over two rows: a dash, or text whose bracket is
 * still open, with the rest below it in the same column. Distances and widths are measured first,
 * on the rows as they came, since joining moves cells about. They tell a minus from a dash that is
 * a cell of its own. The rows are then changed in place, and have to come from top to bottom,
 * their cells sorted by column.
 */
#include "engine/content/reading/wrapped_numbers.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <string_view>
#include <utility>

#include "platform/base/written_numbers.h"

namespace tavro {
namespace {

using Column = std::pair<int32_t, int32_t>;  // with its table

// Text of blanks alone gives npos, which is cut down to the size so that substr returns nothing
// instead of throwing. The view points into the cell, which has to outlive it.
std::u16string_view Shown(const PageTextCell& cell) {
    return std::u16string_view(cell.text).substr(std::min(cell.text.find_first_not_of(u' '), cell.text.size()));
}

// It may also stand for nothing.
bool IsDash(const PageTextCell& cell) {
    return Shown(cell) == u"-" || Shown(cell) == u"\u2212" || Shown(cell) == u"\u2013";
}

bool HasLabel(const PageTextRow& row) {
    return !row.cells.empty() && row.cells[0].column == 0;
}

// Where the column is missing, this is the place to insert it, which may be the end.
auto CellAt(PageTextRow& row, int32_t column) {
    return std::ranges::lower_bound(row.cells, column, {}, &PageTextCell::column);
}

bool HasCellAt(PageTextRow& row, int32_t column) {
    const auto cell = CellAt(row, column);
    return cell != row.cells.end() && cell->column == column;
}

class Joiner {
  public:
    explicit Joiner(std::vector<PageTextRow>& rows) : rows_(rows) {
        FindDistances();
        FindNarrowColumns();
    }

    void Join() {
        for (size_t i = 0; i < rows_.size(); ++i) {
            // Backwards, since taking a cell out leaves the indices before it as they are.
            for (size_t cell = rows_[i].cells.size(); cell-- > 0;) JoinWithNext(i, cell);
        }
        // Emptied rows stay until now, as the loop and the joining go by row indices.
        std::erase_if(rows_, [](const PageTextRow& row) { return row.cells.empty(); });
    }

  private:
    static constexpr double kNearer = 0.5;  // points

    double Distance(size_t row, size_t next) const { return rows_[row].y - rows_[next].y; }

    // The row that has the next cell of a column, if that may be the next line of one cell. Otherwise `row`.
    size_t NextLine(size_t row, int32_t column) const {
        constexpr double kLine = 1.6;  // text heights
        // Text 10 high reaches rows less than 16 below. Rows between that lack the column, such as
        // a label alone, are passed over.
        for (size_t next = row + 1; next < rows_.size() && Distance(row, next) < kLine * rows_[row].height; ++next) {
            if (rows_[next].table == rows_[row].table && HasCellAt(rows_[next], column)) return next;
        }
        return row;
    }

    // Of the rows that have a label.
    void FindDistances() {
        std::map<int32_t, double> last;
        for (const PageTextRow& row : rows_) {
            if (row.table < 0 || !HasLabel(row)) continue;
            const auto [before, isFirst] = last.try_emplace(row.table, row.y);
            if (isFirst) continue;
            double& least = distances_.try_emplace(row.table, HUGE_VAL).first->second;
            least = std::min(least, std::exchange(before->second, row.y) - row.y);
        }
    }

    // Columns in which each dash stands above a number that leaves no room for it, nearer to that than to other rows.
    void FindNarrowColumns() {
        std::map<Column, double> widths;
        for (const PageTextRow& row : rows_) {
            for (const PageTextCell& cell : row.cells) {
                double& width = widths[{row.table, cell.column}];
                if (base::ParseWrittenNumber(cell.text)) width = std::max(width, cell.right - cell.left);
            }
        }
        for (size_t i = 0; i < rows_.size(); ++i) {
            for (const PageTextCell& cell : rows_[i].cells) {
                if (rows_[i].table < 0 || !IsDash(cell)) continue;
                const Column column{rows_[i].table, cell.column};
                const size_t next = NextLine(i, cell.column);
                const double distance = Distance(i, next) + kNearer;
                const bool isApart = next != i && (i == 0 || Distance(i - 1, i) > distance) &&
                                     (next + 1 == rows_.size() || Distance(next, next + 1) > distance);
                // Without a next line this is the dash itself, and `isApart` is false already.
                const auto number = CellAt(rows_[next], cell.column);
                const double width = cell.right - cell.left + number->right - number->left;
                int& count = wrapped_.try_emplace(column, 0).first->second;
                // A dash 4 wide above a number 38 wide counts if the widest number of the column
                // has 38, as 42 > 38.5, but not if it has 45. One dash that fails sets -1, which
                // later ones can't undo.
                count = count >= 0 && isApart && width > widths[column] + kNearer ? count + 1 : -1;
            }
        }
    }

    bool MayBeMinus(size_t row, size_t next, int32_t column) const {
        constexpr int kFew = 1;  // may stand so by chance
        const auto wrapped = wrapped_.find({rows_[row].table, column});
        if (wrapped != wrapped_.end() && wrapped->second > kFew) return true;
        const auto distance = distances_.find(rows_[row].table);
        // Labels at 700, 688 and 664 have a least distance of 12, so a row less than 11.5 below is
        // taken for a second line.
        return distance != distances_.end() && Distance(row, next) < distance->second - kNearer;
    }

    void JoinWithNext(size_t i, size_t index) {
        // A copy, as its column is still needed once the cell is erased.
        const PageTextCell first = rows_[i].cells[index];
        const bool isDash = IsDash(first);
        if (rows_[i].table < 0 || !(isDash || (Shown(first).starts_with(u'(') && !Shown(first).ends_with(u')'))))
            return;
        const size_t next = NextLine(i, first.column);
        if (next == i || (isDash && !MayBeMinus(i, next, first.column))) return;
        const auto second = CellAt(rows_[next], first.column);
        PageTextCell joined{std::u16string(Shown(first)) + second->text,
                            std::min(first.left, second->left),
                            std::max(first.right, second->right),
                            first.column,
                            first.words,
                            first.room};
        const auto number = base::ParseWrittenNumber(joined.text), digits = base::ParseWrittenNumber(second->text);
        // Digits with a sign or brackets of their own are complete, so the dash above them stays a
        // cell.
        if (!number || (digits && (digits->sign != base::WrittenNumber::Sign::None || digits->isInBrackets))) return;
        joined.words.insert(joined.words.end(), second->words.begin(), second->words.end());
        rows_[next].cells.erase(second);
        rows_[i].cells.erase(rows_[i].cells.begin() + static_cast<ptrdiff_t>(index));
        // Both cells are gone by now. The number goes to the first row from `i` on that has a
        // label and this column free, else to `next`.
        size_t row = i;
        while (row < next && !(HasLabel(rows_[row]) && !HasCellAt(rows_[row], first.column))) ++row;
        rows_[row].table = rows_[i].table;  // a label alone belongs to none yet
        rows_[row].cells.insert(CellAt(rows_[row], first.column), std::move(joined));
    }

    std::vector<PageTextRow>& rows_;
    std::map<int32_t, double> distances_;  // the least of each table
    std::map<Column, int> wrapped_;        // how many numbers; -1 where a dash is none of them
};

}  // namespace

void JoinWrappedNumbers(std::vector<PageTextRow>& rows) {
    Joiner(rows).Join();
}

}  // namespace tavro
