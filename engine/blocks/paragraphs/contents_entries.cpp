#include "engine/blocks/paragraphs/contents_entries.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "engine/blocks/sheet/table_rules.h"
#include "engine/content/reading/amounts.h"
#include "engine/fonts/font_family.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

bool EndsAsEntries(const ColumnLines& column, size_t i) {
    for (const size_t k : PlacesAround(i, column.lines.size(), kLinesAround)) {
        if (AreAtOnePlace(column.lines[k].right, column.lines[i].right) && HasLeader(column.sheet, column.lines[k]))
            return true;
    }
    return false;
}

// "Anchors, 12" among others that end so: an index has no dots.
bool EndsAsIndex(const ColumnLines& column, size_t i) {
    constexpr ptrdiff_t kLeast = 4;
    const auto hasPage = [&](const SheetLine& line) {
        return line.words.size() > 1 && TextOfWord(column.sheet, line.words[line.words.size() - 2]).ends_with(u',') &&
               std::ranges::all_of(LastWord(column.sheet, line), base::IsDigit);
    };
    if (!hasPage(column.lines[i])) return false;
    const auto around = PlacesAround(i, column.lines.size(), kLinesAround);
    const auto entries = std::ranges::count_if(around, [&](size_t k) { return hasPage(column.lines[k]); });
    return entries >= kLeast && 3 * entries >= std::ssize(around);
}

// Whether a line is an entry of a list of contents. A title that leaves no room for dots has its number where its
// neighbours have theirs. A year at the side of a text near them has none beside it.
bool IsContentsEntry(const ColumnLines& column, size_t i) {
    const SheetLine& line = column.lines[i];
    const auto hasNumber = [&](size_t k) {
        return k < column.lines.size() && AreAtOnePlace(column.lines[k].right, line.right) &&
               base::IsDigit(LastWord(column.sheet, column.lines[k]).back());
    };
    const bool isNumber = line.words.size() == 1 && base::IsDigit(FirstWord(column.sheet, line)[0]);
    return HasLeader(column.sheet, line) || EndsAsIndex(column, i) ||
           (!isNumber && hasNumber(i) && (hasNumber(i - 1) || hasNumber(i + 1)) && EndsAsEntries(column, i));
}

// An entry of an index that has many pages, or a long name, goes on in the next line.
bool HasMoreNumbers(const ColumnLines& column, size_t i) {
    const auto isNumber = [&](uint32_t word) { return base::IsDigit(TextOfWord(column.sheet, word)[0]); };
    const char16_t last = LastWord(column.sheet, column.lines[i]).back();
    return (last == u',' || last == u'.') && i + 1 < column.lines.size() &&
           std::ranges::all_of(column.lines[i + 1].words, isNumber) && EndsAsEntries(column, i);
}

// Whether an entry is so long that its dots and its number stand in the next line.
bool IsLongEntry(const ColumnLines& column, size_t i) {
    constexpr double kMargin = 8;  // of the size of letters: most leave room above the numbers
    const LineStart& next = column.starts[i + 1];
    if (IsFilled(LastWord(column.sheet, column.lines[i]))) return false;
    return column.sides.right - column.lines[i].right < next.need + kMargin * next.size &&
           column.starts[i].isBold == next.isBold &&  // on a menu small letters tell what the entry above is made of
           AreAsLarge(column.starts[i].size, next.size);
}

// Whether a line ends with two columns of numbers. Typed output has its own blanks.
bool EndsWithNumbers(const PageSheet& sheet, const SheetLine& line) {
    if (line.tabs.size() < 2 || IsFixedWidth(LookOfWord(sheet, line.words.back()).font)) return false;
    const std::u16string text = TextOfLine(sheet, line);
    const size_t last = text.rfind(u'\t'), before = text.rfind(u'\t', last - 1);
    return IsAmount(std::u16string_view(text).substr(last + 1)) &&
           IsAmount(std::u16string_view(text).substr(before + 1, last - before - 1));
}

}  // namespace

bool IsFilled(std::u16string_view word) {
    constexpr std::u16string_view kFillers = u"_.\u2026", kBoxes = u"\u2610\u2612";
    constexpr size_t kLeast = 4;
    if (word.size() == 1 && kBoxes.find(word[0]) != kBoxes.npos) return true;
    const size_t last = word.find_last_of(kFillers);
    return last != word.npos && last + 2 >= word.size() && last + 1 >= kLeast &&
           std::ranges::all_of(word.substr(last + 1 - kLeast, kLeast),
                               [&](char16_t unit) { return kFillers.find(unit) != kFillers.npos; });
}

bool HasLeader(const PageSheet& sheet, const SheetLine& line) {
    return !LeaderOf(sheet, line).IsEmpty();
}

bool EndsAsContents(const ColumnLines& column, const SheetLine& line) {
    return std::ranges::any_of(column.lines, [&](const SheetLine& other) {
        return AreAtOnePlace(other.right, line.right) && HasLeader(column.sheet, other);
    });
}

bool EndsApart(const ColumnLines& column, size_t i) {
    const SheetLine& line = column.lines[i];
    constexpr double kFar = 2.5, kNear = 0.5, kWider = 3;  // of the size of letters; of the other gaps
    if (line.tabs.empty()) return false;
    if (EndsWithNumbers(column.sheet, line)) return true;
    const auto gapBefore = [&](size_t word) { return GapBefore(column.sheet, line, word); };
    const size_t last = line.words.size() - 1, tab = line.tabs.back();
    // A scale has a gap in front of each word, which may be narrow.
    const bool isScale = line.tabs.size() == last && last > 3;
    if (isScale && (i + 1 == column.lines.size() || !column.starts[i + 1].isSmallLetter)) return true;
    if (gapBefore(tab) <= kFar * line.size) return false;
    // Rows have their parts below one another.
    const auto isBelow = [&](size_t word) {
        return AreAtOnePlace(column.WordAt(column.lines[i + 1], word).left, column.WordAt(line, tab).left);
    };
    const bool isFull = std::abs(column.ends.Of(i).right - line.right) < kNear * line.size;
    const bool isLong = 2 * (line.right - column.WordAt(line, tab).left) > column.sides.Width();
    if (i + 1 < column.lines.size() && std::ranges::any_of(column.lines[i + 1].tabs, isBelow))
        return !isFull || !isLong || !column.starts[i + 1].isSmallLetter;
    const std::u16string_view end = TextOfWord(column.sheet, line.words[last]);
    if (tab == last && std::ranges::all_of(end, base::IsDigit)) return true;
    for (size_t word = 1; word <= last; ++word) {
        if (word != tab && kWider * gapBefore(word) > gapBefore(tab)) return false;
    }
    // Few words may fill a justified line, and its sentence goes on.
    const bool isNumber = tab == last && end.size() > 2 && base::IsDigit(end[1]) &&
                          !base::IsLetterOrDigit(end.front()) && !base::IsLetterOrDigit(end.back());
    const bool goesOn =
        i + 1 < column.lines.size() && (column.starts[i + 1].isSmallLetter ||
                                        !base::IsLetterOrDigit(FirstWord(column.sheet, column.lines[i + 1]).front()));
    if (goesOn && !isNumber) return false;
    return std::abs(column.ends.Of(i).right - line.right) < kNear * line.size &&
           2 * (line.right - column.WordAt(line, tab).left) < column.sides.Width();
}

std::optional<bool> EndsEntry(const ColumnLines& column, size_t i) {
    if (HasMoreNumbers(column, i - 1)) return false;
    if (IsContentsEntry(column, i - 1) || EndsApart(column, i - 1) || (i > 1 && HasMoreNumbers(column, i - 2)))
        return true;
    const Leader leader = LeaderOf(column.sheet, column.lines[i]);
    if (leader.IsEmpty()) return std::nullopt;
    return leader.first > 0 && (i < 2 || !IsContentsEntry(column, i - 2) || !IsLongEntry(column, i - 1));
}

std::vector<Span> LinesToWriteOn(const ColumnLines& column, const SheetLine& line, size_t word) {
    constexpr double kLeast = 12, kHighest = -0.2, kLowest = 0.35, kAbove = 0.1,
                     kFar = 20;  // but the first of the size
    const bool isLast = word + 1 == line.words.size();
    const double side = column.sides.right + line.shift;
    const double end = (isLast ? side : std::min<double>(column.WordAt(line, word + 1).left, side)) + kTouch;
    double from = isLast ? line.right : column.WordAt(line, word).right;
    if (end - from < kLeast || IsOfLines(column.sheet)) return {};
    const std::vector<Rect>& rules = column.sheet.rules;
    const auto isCorner = [&](const Rect& rule) {
        return std::ranges::any_of(rules, [&](const Rect& other) {
            return !IsLevel(other) && other.y0 < rule.y1 + 1 && other.y1 > rule.y0 - 1 &&
                   (AreAtOnePlace(other.x0, rule.x0) || AreAtOnePlace(other.x1, rule.x1));
        });
    };
    // Far from any word, or above its foot, a line may be a strip of a drawing or belong to a formula.
    const std::u16string_view label = TextOfWord(column.sheet, line.words[word]);
    const auto isForLabel = [&](const Rect& rule) {
        const auto isOther = [&](const Rect& other) { return !AreAtOnePlace(other.y0, rule.y0); };
        const auto touches = [&](const Rect& other) {
            return isOther(other) && !Around(rule, 1).Intersected(Around(other, 1)).IsEmpty();
        };
        const auto isAlike = [&](const Rect& other) {
            return isOther(other) && IsLevelLine(other) && AreAtOnePlace(other.x0, rule.x0);
        };
        return std::ranges::none_of(rules, touches) &&
               (label.ends_with(u':') || (base::IsLetterOrDigit(label.front()) && std::ranges::any_of(rules, isAlike)));
    };
    std::vector<Rect> pieces, drawn;
    std::ranges::copy_if(rules, std::back_inserter(pieces), [&](const Rect& piece) {
        const double below = MiddleOf(piece).y - line.y;
        return piece.Height() <= 2 && below >= kHighest * line.size && below <= kLowest * line.size &&
               piece.x0 >= line.left + line.size;
    });
    std::ranges::sort(pieces, {}, &Rect::x0);
    // Below blanks and tabs it is drawn in pieces.
    for (const Rect& piece : pieces) {
        const auto goesOn = [&](const Rect& rule) {
            return AreAtOnePlace(rule.y0, piece.y0) && piece.x0 <= rule.x1 + kAtOnePlace;
        };
        Rect& whole = AlikeOrNew(drawn, goesOn, piece);
        whole.x1 = std::max(whole.x1, piece.x1);
    }
    std::erase_if(drawn, [&](const Rect& rule) { return rule.Width() < kLeast || rule.x1 > end || isCorner(rule); });
    std::vector<Span> found;
    for (const Rect& rule : drawn) {
        if (rule.x1 < from + kLeast) continue;
        const double gap = rule.x0 - from, above = line.y - MiddleOf(rule).y;
        const bool isBeside = gap < kBesideLabel * line.size && above < kAbove * line.size;
        if (gap > kFar * line.size || !(isBeside || isForLabel(rule))) break;
        found.push_back({std::max(rule.x0, from), std::min(rule.x1, side)});
        from = rule.x1;
    }
    return found;
}

}  // namespace tavro
