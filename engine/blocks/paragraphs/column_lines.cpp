#include "engine/blocks/paragraphs/column_lines.h"

#include <algorithm>
#include <cmath>

#include "engine/blocks/paragraphs/line_starts.h"

namespace tavro {
namespace {

// Whether paragraphs near a line begin with small letters, as entries of an index and names of options do: those that
// stand behind lines with much room. Addresses begin so wherever they stand.
bool IsSmallUsual(const ColumnLines& column, size_t i) {
    constexpr size_t kNear = 12, kLeast = 2;
    size_t begin = 0, small = 0;
    for (size_t k = i > kNear ? i - kNear : 1; k < std::min(i + kNear + 1, column.lines.size()); ++k) {
        const TextEnd& text = column.ends.Of(k - 1);
        const double room = std::min(text.right, text.farthest) - column.lines[k - 1].right;
        const std::u16string_view first = FirstWord(column.sheet, column.lines[k]);
        if (k == i || column.starts[k].isIdeograph || room - column.starts[k].need < kMuchRoom * column.lines[k].size ||
            IsWebAddress(first) || first.find(u'@') != first.npos)
            continue;
        ++begin;
        small += column.starts[k].isSmallLetter;
    }
    return small >= kLeast && 5 * small >= 2 * begin;
}

// A passage in bold letters would hardly begin and end with a line that it doesn't fill. The last words of a
// sentence may.
bool IsBoldAlone(const ColumnLines& column, size_t i) {
    const SheetLine& line = column.lines[i];
    if (!column.starts[i].isBold || LookOfWord(column.sheet, column.lines[i - 1].words.back()).isBold) return false;
    const std::u16string_view last = LastWord(column.sheet, line);
    if ((EndsSentence(last) && !last.ends_with(u':')) || IsWebAddress(last)) return false;
    const double need = i + 1 < column.lines.size() ? column.starts[i + 1].need : 0;
    return column.ends.Of(i).right - line.right > need + line.size;
}

}  // namespace

ColumnLines::ColumnLines(const PageSheet& sheetOfLines, const std::vector<SheetLine>& linesFromTop,
                         const Span& sidesOfLines, bool areInCell)
    : sheet(sheetOfLines),
      lines(linesFromTop),
      sides(sidesOfLines),
      isCell(areInCell),
      starts(StartsOfLines(sheet, lines)),
      firstIndent(lines, starts, sides.left, sides.right),
      entries(lines, starts, sides.right),
      ends(lines, starts, sides.right, firstIndent),
      blanks(sheet, lines, starts),
      marks(FindItemMarks(*this)) {
    for (size_t i = 0; i < lines.size(); ++i) {
        const std::u16string_view first = FirstWord(sheet, lines[i]);
        starts[i].isMark = marks[i].isThere || IsLabel(first) || MarkLengthOf(first) > 0;
        starts[i].isSureMark = marks[i].isThere && marks[i].isSure;
        if (!isCell && HasKey(sheet, lines[i])) starts[i].isMark = starts[i].isSureMark = starts[i].isLabelled = true;
        if (starts[i].isMark) starts[i].isSmallLetter = starts[i].isIdeograph = false;
    }
    for (size_t i = 1; i < lines.size(); ++i) {
        starts[i].isSmallUsual = IsSmallUsual(*this, i);
        starts[i].isBoldAlone = IsBoldAlone(*this, i);
    }
    double itemLeft = HUGE_VAL;
    for (size_t i = 0; i < lines.size(); ++i) {
        if (marks[i].isThere)
            itemLeft = marks[i].textLeft;
        else if (std::abs(lines[i].left - itemLeft) > kAtOnePlace)
            itemLeft = HUGE_VAL;
        areInItem.push_back(itemLeft < HUGE_VAL);
    }
}

}  // namespace tavro
