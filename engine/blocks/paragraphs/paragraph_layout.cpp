#include "engine/blocks/paragraphs/paragraph_steps.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

#include "engine/blocks/paragraphs/contents_entries.h"
#include "engine/blocks/paragraphs/line_aligns.h"
#include "engine/blocks/paragraphs/line_starts.h"
#include "platform/base/median.h"

namespace tavro {
namespace {

using Align = ParagraphBlock::Align;

std::span<const SheetLine> LinesOf(const ColumnLines& column, size_t first, size_t end) {
    return std::span(column.lines).subspan(first, end - first);
}

// Ideographs go over one by one, and marks behind them may stand in the margin.
double LeastNeedOf(const ColumnLines& column, size_t i) {
    return column.starts[i].isIdeograph ? column.lines[i].size : column.starts[i].need;
}

// How much narrower than the column a paragraph has to be for its lines to end where they do: one that has room for
// the next word takes it in a word processor.
double EndOfWrapping(const ColumnLines& column, size_t first, size_t end, double right) {
    double fitted = HUGE_VAL;
    for (size_t i = first; i + 1 < end; ++i) {
        const bool mayEnd = !column.lines[i + 1].tabs.empty() || column.lines[i].limit < column.sides.right ||
                            column.BreakBehind(i) || column.starts[i].isOfProgram ||
                            IsWordDivided(column.sheet, column.lines[i], &column.lines[i + 1]);
        if (!mayEnd) fitted = std::min(fitted, column.lines[i].right + LeastNeedOf(column, i + 1));
    }
    const double side = (right + fitted) / 2;
    const bool isNarrower = fitted > right && fitted < column.sides.right;
    return isNarrower && column.sides.right - side < kMuchRoom * column.lines[first].size ? column.sides.right - side
                                                                                          : 0;
}

// Whether lines end at one place because their blanks are as wide as that takes, or because the text around them
// does so. Lines of a program may be equally long, too.
bool AreStretched(const ColumnLines& column, size_t first, size_t end, double right) {
    constexpr double kLeast = 0.02;  // of the size of letters
    constexpr std::ptrdiff_t kLeastLines = 4;
    // Single words happen to be equally long.
    const auto isWord = [&](const SheetLine& line) {
        return line.words.size() == 1 && !column.starts[static_cast<size_t>(&line - column.lines.data())].isIdeograph;
    };
    if (std::ranges::all_of(LinesOf(column, first, end), isWord)) return false;
    std::vector<double> blanks;
    for (size_t i = first; i < end; ++i) {
        std::vector<double> gaps;
        for (size_t k = 1; k < column.lines[i].words.size(); ++k) {
            if (column.WordAt(column.lines[i], k).followsBlank && !std::ranges::count(column.lines[i].tabs, k))
                gaps.push_back(GapBefore(column.sheet, column.lines[i], k));
        }
        if (gaps.size() > 1) blanks.push_back(base::MedianOf(std::move(gaps)));
    }
    const auto same =
        std::ranges::count_if(column.lines, [&](const SheetLine& line) { return IsEvenWith(line.right, right); });
    // The longer one of two lines always ends where both do.
    if (end - first == 2 && same == 1 && column.sides.right - right > kEvenPlace) return false;
    if (blanks.size() < 2) return true;
    const auto [least, most] = std::ranges::minmax(blanks);
    if (most - least > kLeast * column.lines[first].size) return true;
    return same >= kLeastLines && !IsOfFixedWidth(column.sheet, column.lines[first]);
}

// Whether lines stand closer than their letters ask for, and all as close.
bool AreTight(const ColumnLines& column, size_t first, size_t end) {
    constexpr double kHair = 0.25, kSame = 0.06;  // of the distance
    double least = HUGE_VAL, most = 0, missing = 0, below = BoxOfLine(column.sheet, column.lines[first]).below;
    for (size_t i = first + 1; i < end; ++i) {
        const double pitch = column.lines[i].y - column.lines[i - 1].y;
        const LineBox box = BoxOfLine(column.sheet, column.lines[i]);
        least = std::min(least, pitch);
        most = std::max(most, pitch);
        missing = std::max(missing, below + box.above - pitch);
        below = box.below;
    }
    return missing > kHair && most - least < kSame * most && least > kClosestLines * column.lines[first].size;
}

// How far the lines of a paragraph are apart. One that is higher than the others, as with a large letter or a picture,
// is so by itself.
double PitchWithin(const ColumnLines& column, size_t first, size_t end) {
    constexpr double kSame = 0.5;
    std::vector<double> pitches;
    for (size_t i = first + 1; i < end; ++i) {
        const bool isPicture = column.lines[i].pictureTop < column.lines[i].y - 1.2 * column.lines[i].size;
        if (!isPicture) pitches.push_back(column.lines[i].y - column.lines[i - 1].y);
    }
    if (pitches.empty()) return column.Pitches().Of(column.lines[first].size);
    std::ranges::sort(pitches);
    const double usual = pitches[(pitches.size() - 1) / 2];
    std::erase_if(pitches, [&](double pitch) { return std::abs(pitch - usual) > kSame; });
    return std::accumulate(pitches.begin(), pitches.end(), 0.0) / static_cast<double>(pitches.size());
}

// Whether the lines of a paragraph have one middle with the column.
bool IsTextCentered(const ColumnLines& column, size_t first, size_t end) {
    for (size_t i = first; i < end; ++i) {
        const bool isOne = IsCentered(column, i) || (i > first && AreCentered(column, i, i - 1)) ||
                           (i + 1 < end && AreCentered(column, i, i + 1));
        if (!isOne) return end - first == 1 && IsAsWideAsAmongCentered(column, first);
    }
    return true;
}

bool IsTextAtEnd(const ColumnLines& column, size_t first, size_t end) {
    const SheetLine& line = column.lines[first];
    if (!line.tabs.empty()) return false;
    if (AreTwoAtEnd(column, first, end)) return true;
    if (end - first == 1)
        return IsAtEnd(column, line) || (line.left > column.sides.left + kAtOnePlace && EndAllAt(column, line.right));
    const std::span<const SheetLine> lines = LinesOf(column, first, end);
    const double body = std::ranges::min(lines.subspan(1), {}, &SheetLine::left).left;
    const double right = std::ranges::max(lines, {}, &SheetLine::right).right;
    return IsAtEnd(column, line) &&
           std::ranges::all_of(lines, [&](const SheetLine& one) { return IsEvenWith(one.right, right); }) &&
           std::ranges::any_of(lines.subspan(1),
                               [&](const SheetLine& one) { return std::abs(one.left - body) >= kAtOnePlace; });
}

void SetStart(const ColumnLines& column, size_t first, size_t end, PlacedParagraph& made) {
    ParagraphBlock& block = made.block;
    const SheetLine& line = column.lines[first];
    const ItemMark& mark = column.marks[first];
    const bool isOne = end - first == 1;
    const double body = isOne ? HUGE_VAL : std::ranges::min(LinesOf(column, first + 1, end), {}, &SheetLine::left).left;
    double base = body;
    if (mark.isThere) {
        // Some people type the number, and the text goes on below it.
        const bool goesOnBelowMark = body < std::max(line.left, mark.textLeft - 0.7 * line.size);
        if (goesOnBelowMark) block.tabs.push_back({mark.textLeft - column.sides.left});
        base = goesOnBelowMark ? body : mark.textLeft;
    } else if (const double text = isOne ? TextBehindLabel(column.sheet, line) : 0; text > 0) {
        base = text;  // as it is among its neighbours, which have more lines
    } else {
        if (isOne) base = column.firstIndent.Has(line) ? column.firstIndent.Side() : line.left;
        made.isIndented = line.left - base > 0.5 * line.size || (isOne && base - column.sides.left > 0.5 * line.size);
    }
    block.start = base - column.sides.left;
    block.indent = line.left - base;
    if (std::abs(block.start) < kAtOnePlace) block.start = 0;
    if (std::abs(block.indent) < kAtOnePlace) block.indent = 0;
}

void SetEnd(const ColumnLines& column, size_t first, size_t end, ParagraphBlock& block) {
    const std::span<const SheetLine> lines = LinesOf(column, first, end);
    const SheetLine& line = lines.front();
    const double side = column.sides.right, right = std::ranges::max(lines, {}, &SheetLine::right).right;
    const size_t count = lines.size();
    const auto even = static_cast<size_t>(
        std::ranges::count_if(lines, [&](const SheetLine& one) { return IsEvenWith(one.right, right); }));
    // The last line of a justified paragraph ends where it likes.
    const bool isEven = count > 1 && even + 1 >= count &&
                        std::ranges::none_of(lines, [&](const SheetLine& one) { return HasLeader(column.sheet, one); });
    if (const double textEnd = column.ends.Of(first).right; isEven && AreStretched(column, first, end, right)) {
        block.align = Align::Justify;
        if (side - right > 1.2 * line.size && count > 2) block.end = side - right;
    } else if ((count > 2 || (count > 1 && line.isBesideText)) && textEnd < side - kMuchRoom * line.size &&
               right < textEnd + kAtOnePlace) {
        block.end = side - textEnd;
    } else {
        block.end = EndOfWrapping(column, first, end, right);
    }
    // What stands at tab stops may reach out of the column, as the foot of a letter does.
    const bool hasTabs = std::ranges::any_of(lines, [](const SheetLine& one) { return !one.tabs.empty(); });
    if (hasTabs && right > side + kAtOnePlace) block.end = side - right - line.size;
}

}  // namespace

void SetLayout(const ColumnLines& column, size_t first, size_t end, PlacedParagraph& made) {
    ParagraphBlock& block = made.block;
    const bool isItem = column.marks[first].isThere;
    if (!isItem && IsTextCentered(column, first, end)) {
        block.align = Align::Center;
    } else if (!isItem && IsTextAtEnd(column, first, end)) {
        const double room =
            column.sides.right - std::ranges::max(LinesOf(column, first, end), {}, &SheetLine::right).right;
        block.align = Align::End;
        if (room > 2) block.end = room;
    } else {
        SetStart(column, first, end, made);
        SetEnd(column, first, end, block);
    }
}

void SetPitch(const ColumnLines& column, size_t first, size_t end, PlacedParagraph& made) {
    ParagraphBlock& block = made.block;
    made.first = BoxOfLine(column.sheet, column.lines[first]);
    made.last = BoxOfLine(column.sheet, column.lines[end - 1]);
    made.tightest = std::min(made.first.Height(), made.last.Height());
    block.pitch = end - first > 1 ? PitchWithin(column, first, end)
                                  : column.Pitches().OfLine(column.lines[first].size, made.first.Height());
    const bool hasPictures = std::ranges::any_of(LinesOf(column, first, end),
                                                 [](const SheetLine& line) { return line.pictureTop < line.y; });
    block.isPitchExact = !hasPictures && AreTight(column, first, end);
    if (block.isPitchExact) {
        made.first = made.last = BoxOfTightLine(block.pitch);
        return;
    }
    made.first.SetHeight(std::max(made.first.Height(), block.pitch));
    made.first.above = std::max(made.first.above, column.lines[first].y - column.lines[first].pictureTop);
    for (const uint32_t word : column.lines[end - 1].words) {
        if (const SheetPicture* picture = PictureOf(column.sheet, column.sheet.words[word]))
            made.last.below = std::max(made.last.below, picture->box.y1 - column.lines[end - 1].y);
    }
}

}  // namespace tavro
