/*
 * Judges how lines sit between the sides of their column, mostly by comparing the gaps at their
 * left and right. Even gaps also arise by chance, so several tests ask the lines around for
 * support or contradiction. The functions keep no state and only read the column, whose sides,
 * first indent, item flags and line starts must be set before the tests that use them.
 */
#include "engine/blocks/paragraphs/line_aligns.h"

#include <algorithm>
#include <cmath>

#include "engine/blocks/paragraphs/contents_entries.h"
#include "engine/blocks/paragraphs/line_starts.h"

namespace tavro {
bool EndAllAt(const ColumnLines& column, double right) {
    constexpr size_t kLeast = 5;
    return column.lines.size() >= kLeast && std::ranges::all_of(column.lines, [&](const SheetLine& line) {
               return IsEvenWith(line.right, right) && line.tabs.empty() && !HasLeader(column.sheet, line);
           });
}

bool IsCentered(const ColumnLines& column, size_t i) {
    const SheetLine& line = column.lines[i];
    const double left = line.left - column.sides.left, right = column.sides.right - line.right;
    // In a column from 0 to 400, a line of size 10 from 100 to 302 has gaps of 100 and 98 and
    // passes; with a left gap below 15 it would not.
    if (left < 1.5 * line.size || std::abs(left - right) > 3 || column.firstIndent.Has(line)) return false;
    // Of several lines that begin at one place, one may end where it would if it were centred.
    for (const size_t k : PlacesAround(i, column.lines.size(), kLinesAround)) {
        if (std::abs(column.lines[k].left - line.left) < 0.3 &&
            std::abs(column.lines[k].right - line.right) > kAtOnePlace)
            return false;
    }
    return true;
}

bool IsAsWideAsAmongCentered(const ColumnLines& column, size_t i) {
    constexpr double kSame = 3;
    const SheetLine& line = column.lines[i];
    // IsCentered refuses so small a left gap, so the centred lines next to this one have to vouch
    // for it. The last line of a column never passes, as it has none below.
    return std::abs(line.left - column.sides.left) < 1.5 * line.size &&
           std::abs(line.left - column.sides.left - column.sides.right + line.right) < kSame && line.tabs.empty() &&
           (i == 0 || IsCentered(column, i - 1)) && i + 1 < column.lines.size() && IsCentered(column, i + 1);
}

bool AreCentered(const ColumnLines& column, size_t i, size_t k) {
    const SheetLine &one = column.lines[i], &other = column.lines[k];
    if (column.areInItem[i] || column.areInItem[k] || column.firstIndent.Has(one) || column.firstIndent.Has(other))
        return false;
    // Twice the middle, as it isn't halved: the 1.6 below allows the middles to differ by 0.8.
    const double middle = one.left + one.right;
    // An indented line may be short by as much at its end. Then the text goes on at the column's side.
    const size_t end = std::min(std::max(i, k) + 4, column.lines.size());
    // Looks at up to three lines below the later one, as long as they follow closely and begin at
    // the same place. One with another middle shows a plain paragraph.
    for (size_t next = std::max(i, k) + 1; next < end; ++next) {
        const SheetLine &last = column.lines[next - 1], &line = column.lines[next];
        const bool goesOn =
            line.y - last.y < 1.3 * column.Pitches().Of(last.size) && AreAtOnePlace(line.left, last.left);
        if (!goesOn) break;
        if (std::abs(line.left + line.right - middle) > 1.6) return false;
    }
    // Lines from 100 to 300 and from 120 to 280 both add up to 400, and their starts differ by 20,
    // enough at size 10.
    return std::abs(middle - other.left - other.right) < 1.6 && std::abs(one.left - other.left) > 0.4 * one.size &&
           std::abs(middle - column.sides.left - column.sides.right) < 0.1 * column.sides.Width();
}

bool IsInMiddle(const ColumnLines& column, const SheetLine& line) {
    const double left = line.left - column.sides.left, right = column.sides.right - line.right;
    // Laxer than IsCentered: a small gap is enough, and no other lines are asked.
    return left > 0.3 * line.size && std::abs(left - right) < 3;
}

bool IsAtEnd(const ColumnLines& column, const SheetLine& line) {
    constexpr double kNear = 2;  // the widest line of a column may reach out of it
    return line.left - column.sides.left > 0.4 * column.sides.Width() &&
           std::abs(column.sides.right - line.right) < kNear && !HasKey(column.sheet, line);
}

bool AreTwoAtEnd(const ColumnLines& column, size_t first, size_t end) {
    if (end - first != 2) return false;
    const SheetLine &line = column.lines[first], &next = column.lines[first + 1];
    if (!IsEvenWith(line.right, next.right)) return false;
    // A second line that begins further in can't follow a first-line indent, but needs the whole
    // column to end there.
    if (next.left > line.left + kAtOnePlace && EndAllAt(column, line.right)) return true;
    const double far = 0.2 * column.sides.Width();
    // With a width of 400, starts at 200 and 100 differ by more than 80 and pass, while a usual
    // indent of 20 fails.
    return AreAtOnePlace(column.sides.right, line.right) && std::abs(line.left - next.left) > far &&
           std::max(line.left - column.sides.left, next.left - line.left) > far;
}

bool IsInQuotation(const ColumnLines& column, size_t i) {
    const SheetLine& line = column.lines[i];
    const double left = line.left - column.sides.left, right = column.sides.right - line.right;
    // The next line must begin with a small letter, which shows that the sentence goes on at the
    // same indent.
    return left > line.size && AreAtOnePlace(left, right) && !column.firstIndent.Has(line) &&
           i + 1 < column.lines.size() && std::abs(column.lines[i + 1].left - line.left) < 0.3 &&
           column.lines[i + 1].right < line.right + 0.3 && column.starts[i + 1].isSmallLetter;
}

}  // namespace tavro
