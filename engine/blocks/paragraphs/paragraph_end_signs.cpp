#include "engine/blocks/paragraphs/paragraph_steps.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "engine/blocks/paragraphs/contents_entries.h"
#include "engine/blocks/paragraphs/line_aligns.h"

namespace tavro {
namespace {

// Statements of programs, settings and commands mostly end or begin with signs.
bool EndsStatement(std::u16string_view word) {
    constexpr std::u16string_view kEnds = u";{}>)";
    return kEnds.find(word.back()) != kEnds.npos;
}

bool Has(const PageSheet& sheet, const SheetLine& line, bool BlockLook::*look) {
    return std::ranges::any_of(line.words,
                               [&](uint32_t word) { return LookAt(sheet, sheet.words[word].end - 1).*look; });
}

bool HasWordOfSize(const PageSheet& sheet, const SheetLine& line, double size) {
    return std::ranges::any_of(line.words,
                               [&](uint32_t word) { return std::abs(sheet.words[word].size - size) < 0.05 * size; });
}

bool BeginAlike(const PageSheet& sheet, const SheetLine& one, const SheetLine& other) {
    constexpr size_t kLeast = 3;
    const std::u16string a = TextOfLine(sheet, one), b = TextOfLine(sheet, other);
    return a.size() >= kLeast && a.substr(0, kLeast) == b.substr(0, kLeast);
}

// Whether a line ends with a word such as "the", with a dash, or in brackets that it has opened: what it says has to go
// on.
bool IsSentenceOpen(const PageSheet& sheet, const SheetLine& line) {
    constexpr std::u16string_view kDashes = u"-\u2013\u2014/", kOpening = u"([", kClosing = u")]";
    const std::u16string_view last = LastWord(sheet, line);
    if (sheet.habits->wordsWithinSentences.contains(last) || (last.size() == 1 && kDashes.find(last[0]) != last.npos))
        return true;
    size_t open = 0;
    for (const uint32_t word : line.words) {
        for (const char16_t unit : TextOfWord(sheet, word)) {
            if (kOpening.find(unit) != kOpening.npos) ++open;
            if (kClosing.find(unit) != kClosing.npos && open > 0) --open;
        }
    }
    return open > 0;
}

// How far the closest of the lines around are apart: those of the same size that belong to one paragraph, if any
// do.
double PitchAround(const ColumnLines& column, size_t i) {
    constexpr double kFarthest = 3;  // of the size of letters
    double least = HUGE_VAL;
    const auto isAlike = [&](size_t k) { return AreAsLarge(column.lines[k].size, column.lines[i].size); };
    constexpr size_t kNear = 3;
    for (size_t k = i > kNear ? i - kNear : 1; k < std::min(i + kNear + 1, column.lines.size()); ++k) {
        const double pitch = column.lines[k].y - column.lines[k - 1].y;
        if (isAlike(k) && isAlike(k - 1)) least = std::min(least, pitch);
    }
    return least < kFarthest * column.lines[i].size ? least : 0;
}

// Whether nothing but short lines at its end is in a cell, as the labels of totals are. It may keep them off its side.
bool AreLabelsAtEnd(const ColumnLines& column) {
    constexpr double kLeastRoom = 0.4, kPadding = 0.1;  // of the width of the cell
    const auto goesOn = [](const LineStart& start) { return start.isSmallLetter; };
    return column.isCell && std::ranges::none_of(column.starts, goesOn) &&
           std::ranges::all_of(column.lines, [&](const SheetLine& line) {
               return IsEvenWith(line.right, column.lines[0].right) &&
                      line.left - column.sides.left > kLeastRoom * column.sides.Width() &&
                      column.sides.right - line.right < kPadding * column.sides.Width();
           });
}

}  // namespace

LineEnd EndOfLine(const ColumnLines& column, size_t i) {
    const SheetLine& line = column.lines[i];
    const TextEnd& text = column.ends.Of(i);
    LineEnd end;
    end.size = line.size;
    end.isBold = column.starts[i].isBold;
    const std::u16string_view last = LastWord(column.sheet, line);
    end.isSentenceEnd = EndsSentence(last) && !column.BreakBehind(i);
    end.isFilled = IsFilled(last) || HasLeader(column.sheet, line) || EndsApart(column, i) ||
                   !LinesToWriteOn(column, line, line.words.size() - 1).empty();
    if (IsWordDivided(column.sheet, line, i + 1 < column.lines.size() ? &column.lines[i + 1] : nullptr)) return end;
    end.room = IsInQuotation(column, i) ? 0 : text.right - line.right;
    end.roomAmongLines = text.farthest - line.right;
    end.isOfProgram = column.starts[i].isOfProgram;
    end.isStatement = end.isOfProgram && EndsStatement(last);
    end.isOpen = !end.isOfProgram && IsSentenceOpen(column.sheet, line);
    end.isWrapped = column.blanks.IsWrapped(i);
    // Where the look changes, the blank may be the first of the next line's.
    const bool isSameLook = i + 1 == column.lines.size() || LookOfWord(column.sheet, line.words.back()) ==
                                                                LookOfWord(column.sheet, column.lines[i + 1].words[0]);
    end.isEnded = isSameLook && !IsInMiddle(column, line) && !column.BreakBehind(i) &&
                  column.blanks.IsEnded(i, end.room, column.isCell);
    end.isShort = text.isEven && end.roomAmongLines > 1;
    end.isAmongShort = text.areShort;
    if (i + 1 == column.lines.size()) return end;
    // Lines that don't begin at the side have their room there, too.
    const SheetLine& next = column.lines[i + 1];
    end.isAboveAddress = next.words.size() == 1 && IsWebAddress(FirstWord(column.sheet, next)) && !end.isWrapped;
    const bool isAtEnd =
        (IsAtEnd(column, line) || AreLabelsAtEnd(column)) && std::abs(line.left - next.left) > kAtOnePlace;
    if (isAtEnd || AreCentered(column, i, i + 1)) {
        end.room = column.sides.Width() - line.Width();
        end.roomAmongLines = std::max(next.Width() - line.Width(), 0.0);
        end.isShort = end.isEnded = false;
    }
    return end;
}

LinePlace PlaceOfLine(const ColumnLines& column, size_t first, size_t i) {
    const SheetLine &line = column.lines[i], &before = column.lines[i - 1];
    const double larger = std::max(line.size, before.size), pitch = line.y - before.y;
    LinePlace place;
    const int32_t tag = BlockOf(column.sheet, line.words[0]);
    place.isTaggedAsOne = tag && tag == BlockOf(column.sheet, before.words.back());
    // Raised and lowered letters make room for themselves, and so do those of higher fonts, and pictures.
    constexpr double kUsual = 0.1, kShifted = 0.17;  // of the size of letters
    const bool isShifted =
        Has(column.sheet, before, &BlockLook::isLowered) || Has(column.sheet, line, &BlockLook::isRaised);
    const double spare = (isShifted ? kShifted : kUsual) * larger;
    const double asked =
        BoxOfLine(column.sheet, before).below + std::max(BoxOfLine(column.sheet, line).above, line.y - line.pictureTop);
    const double usual =
        std::max({column.Pitches().Of(before.size), PitchAround(column, i), asked}) + std::max(spare, 0.7);
    place.isFarther = pitch > usual;
    place.isApart = pitch > 2 * usual;
    const auto ends = [&](size_t k, char16_t sign) { return LastWord(column.sheet, column.lines[k]).ends_with(sign); };
    place.isInEnumeration = first > 0 && ends(i - 1, u';') && (ends(first - 1, u';') || ends(first - 1, u':'));
    place.areLabelled = column.starts[i - 1].isLabelled && column.starts[i].isLabelled;
    place.beginsAlike =
        (column.starts[i].isOfProgram || column.starts[i].isSmallLetter) && BeginAlike(column.sheet, before, line);
    const size_t count = i - first;
    if (count > 1) {
        constexpr double kSame = 0.3;
        const double own = (before.y - column.lines[first].y) / static_cast<double>(count - 1);
        place.isAsFar = std::abs(pitch - own) < kSame;
    }
    const bool goesOn = column.ends.Of(i - 1).right - before.right < column.starts[i].need &&
                        !EndsSentence(LastWord(column.sheet, before));
    place.isAtFirstIndent =
        column.firstIndent.Has(line) && !column.areInItem[i] && !(column.firstIndent.Has(before) && goesOn);
    place.isBelowIndented = column.firstIndent.IsSide(line);
    place.hasBothSizes =
        HasWordOfSize(column.sheet, before, line.size) || HasWordOfSize(column.sheet, line, before.size);
    place.haveBothTabs = !line.tabs.empty() && !before.tabs.empty();
    place.hasRoomInColumn = column.sides.right - before.right > kMuchRoom * before.size;
    if (AreCentered(column, i, i - 1) || (IsAtEnd(column, line) && IsAtEnd(column, before))) return place;
    // The text of an item, or behind a tab, may go on below its beginning or below the number.
    const auto startsAtTab = [&](size_t tab) {
        return AreAtOnePlace(column.WordAt(before, tab).left - before.shift, line.left);
    };
    const bool isBelowMark = column.marks[first].isThere && AreAtOnePlace(line.left, before.left);
    if (count == 1 && (isBelowMark || std::ranges::any_of(before.tabs, startsAtTab))) return place;
    const double base = count > 1                     ? column.lines[first + 1].left
                        : column.marks[first].isThere ? column.marks[first].textLeft
                                                      : before.left;
    const double indent = line.left - base, least = kLeastIndent * larger;
    // The first line may begin before all others of its paragraph, so that the next ones stay where this one is.
    const bool goesBack = i + 1 < column.lines.size() && column.lines[i + 1].left < line.left - least;
    place.isHanging = indent > least && indent < kMostIndent * larger && count == 1 && !goesBack;
    place.isIndented = indent > least && !place.isHanging;
    place.isBehindIndent =
        indent < -least && count == 1 && !column.marks[first].isThere && indent > -kMostIndent * larger;
    place.isOutdented = indent < -least && !place.isBehindIndent;
    return place;
}

}  // namespace tavro
