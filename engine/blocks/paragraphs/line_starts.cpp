/*
 * Describes what each line begins with, for the decision whether a new paragraph starts there.
 * StartsOfLines fills one LineStart per line, in the same order, and leaves out what takes a look
 * at other lines. The central value is `need`, the width that the beginning of a line would have
 * taken at the end of the line before: if there was more room than that, the break was likely
 * meant. The other functions also serve callers elsewhere, as HasKey does when lines stand beside
 * a picture.
 */
#include "engine/blocks/paragraphs/line_starts.h"

#include <algorithm>

#include "engine/content/reading/characters.h"
#include "engine/fonts/font_family.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr std::u16string_view kOpening = u"\"'([\u201C\u201E\u2018\u00AB";
// Opening quotes and brackets are passed over, so "(the" begins small. A word of nothing but such
// signs doesn't.
bool BeginsSmall(std::u16string_view word) {
    const size_t first = word.find_first_not_of(kOpening);
    return first != word.npos && base::IsLowerCase(word[first]) && !IsIdeographic(word[first]);
}

bool BeginsStatement(std::u16string_view word) {
    constexpr std::u16string_view kStarts = u"<#$-/[{}.";
    return kStarts.find(word.front()) != kStarts.npos;
}

// Takes the first gap of exactly one blank as the measure. The bounds keep stretched or squeezed
// lines from distorting it: at size 10 a blank of 7 counts as 4.
double BlankOf(const PageSheet& sheet, const SheetLine& line) {
    for (size_t i = 1; i < line.words.size(); ++i) {
        const SheetWord& word = WordAt(sheet, line, i);
        if (word.blanks == 1) return std::clamp<double>(word.blankWidth, 0.2 * line.size, 0.4 * line.size);
    }
    return kUsualBlank * line.size;
}

// Whether a line has one word or two in front of a colon.
bool IsLabelled(const PageSheet& sheet, const SheetLine& line) {
    // The colon counts among the three characters, so "To:" is a label and "A:" is not.
    constexpr size_t kMostWords = 2, kShortest = 3;
    const char16_t first = FirstWord(sheet, line)[0];
    if (kOpening.find(first) != kOpening.npos || base::IsLowerCase(first) || IsIdeographic(first)) return false;
    for (size_t i = 0; i < std::min(line.words.size(), kMostWords); ++i) {
        const std::u16string_view word = TextOfWord(sheet, line.words[i]);
        if (word.size() >= kShortest && word.back() == u':') return true;
    }
    return false;
}

// How much room a line needs for what the next one begins with.
double NeedOf(const PageSheet& sheet, const SheetLine& next) {
    const SheetWord& word = WordAt(sheet, next, 0);
    const std::u16string_view text = FirstWord(sheet, next);
    // Ideographs may be divided between lines almost anywhere, so room for about two is enough,
    // not for the whole run. Looking at two characters allows for an opening sign in front.
    if (std::ranges::any_of(text.substr(0, 2), IsIdeographic)) return 2.2 * next.size;
    // Between numbers and ideographs there is a gap, but no blank.
    const bool isAmongIdeographs = next.words.size() > 1 && IsIdeographic(TextOfWord(sheet, next.words[1])[0]);
    if (isAmongIdeographs) return word.right - word.left + 2.2 * next.size;
    // A line may end behind a hyphen, but not within an address or a path.
    const size_t hyphen = text.find(u'/') == text.npos ? text.find(u'-') : text.npos;
    // Letters are asked for on both sides, so that "-5" and "2020-21" stay whole. The checks of
    // the position come first, as they keep the indices within the text.
    const bool isCompound = hyphen != text.npos && hyphen > 0 && hyphen + 1 < text.size() &&
                            base::IsLetter(text[hyphen - 1]) && base::IsLetter(text[hyphen + 1]);
    if (isCompound) {
        // The width is shared out by characters: "well-known" needs 5 of its 10, so half of its
        // width.
        const double part = static_cast<double>(hyphen + 1) / static_cast<double>(text.size());
        return part * (word.right - word.left) + BlankOf(sheet, next);
    }
    double right = word.right;
    // Words that touch are one, but for the dots of a list of contents.
    const Leader leader = LeaderOf(sheet, next);
    const size_t end = leader.IsEmpty() ? next.words.size() : leader.first;
    for (size_t i = 1; i < end && !WordAt(sheet, next, i).followsBlank; ++i) {
        // A tab divides words even where no blank is found between them.
        if (std::ranges::count(next.tabs, i)) break;
        right = WordAt(sheet, next, i).right;
    }
    // Words keep their places on the sheet while `left` may have been moved, so the shift is taken
    // off as well.
    return right - next.shift - next.left + BlankOf(sheet, next);
}

}  // namespace

bool IsOfFixedWidth(const PageSheet& sheet, const SheetLine& line) {
    return std::ranges::all_of(line.words, [&](uint32_t word) { return IsFixedWidth(LookOfWord(sheet, word).font); });
}

bool HasTypedGap(const PageSheet& sheet, const SheetLine& line) {
    return std::ranges::any_of(line.tabs, [&](size_t tab) { return AreBlanksTyped(sheet, line.words[tab]); });
}

// The label is what stands before the only tab, one word or two, and two are judged as one text
// with a blank between them. The place is given without the shift, so that it compares with
// `left`.
double TextBehindLabel(const PageSheet& sheet, const SheetLine& line) {
    if (line.tabs.size() != 1 || line.tabs[0] > 2) return 0;
    std::u16string label(FirstWord(sheet, line));
    if (line.tabs[0] == 2) label.append(u" ").append(TextOfWord(sheet, line.words[1]));
    return IsLabel(label) ? WordAt(sheet, line, line.tabs[0]).left - line.shift : 0;
}

// Looks for a small coloured area just before the first word, at the height of its middle. For
// letters of size 10 it is between 3 and 15 high, less than 40 wide, and ends less than 20 before
// the word.
bool HasKey(const PageSheet& sheet, const SheetLine& line) {
    constexpr double kLowest = 0.3, kHighest = 1.5, kWidest = 4, kFarthest = 2;  // of the size of letters
    constexpr double kHair = 1;
    const SheetWord& first = WordAt(sheet, line, 0);
    const double middle = MiddleOfWord(first).y;
    // A border is drawn piece by piece. The colours of a map's legend may touch, too.
    const auto goesOn = [&](const SheetArea& area) {
        // Only areas that don't reach the middle of the word are asked, so an area is never taken
        // for its own continuation.
        return std::ranges::any_of(sheet.areas, [&](const SheetArea& other) {
            return other.color == area.color && (other.box.y0 > middle || other.box.y1 < middle) &&
                   !other.box.Intersected(Around(area.box, kHair)).IsEmpty();
        });
    };
    return std::ranges::any_of(sheet.areas, [&](const SheetArea& area) {
        const Rect& box = area.box;
        const double gap = first.left - box.x1;
        return area.color != kWhite && gap > 0 && gap < kFarthest * line.size && box.y0 < middle && box.y1 > middle &&
               box.Height() > kLowest * line.size && box.Height() < kHighest * line.size &&
               box.Width() < kWidest * line.size && !goesOn(area);
    });
}

std::vector<LineStart> StartsOfLines(const PageSheet& sheet, const std::vector<SheetLine>& lines) {
    std::vector<LineStart> starts;
    for (const SheetLine& line : lines) {
        const double behindLabel = TextBehindLabel(sheet, line);
        // What is typed as a whole may be a letter.
        const bool isOfProgram =
            (sheet.habits->haveOtherFonts || HasTypedGap(sheet, line)) && IsOfFixedWidth(sheet, line);
        // Behind a label the text counts, not the number, so that it compares with the lines that
        // go on below it.
        starts.push_back({.left = behindLabel > 0 ? behindLabel : line.left,
                          .need = NeedOf(sheet, line),
                          .isSmallLetter = BeginsSmall(FirstWord(sheet, line)) && !IsWebAddress(FirstWord(sheet, line)),
                          .isIdeograph = IsIdeographic(FirstWord(sheet, line)[0]),
                          .isBold = IsWholeBold(sheet, line),
                          .isOfProgram = isOfProgram,
                          .isStatement = isOfProgram && BeginsStatement(FirstWord(sheet, line)),
                          .isLabelled = !isOfProgram && IsLabelled(sheet, line),
                          .size = line.size});
    }
    return starts;
}

}  // namespace tavro
