/*
 * Tells whether a line breaks off within a word or within text that has no blanks, and gives the
 * sign for the kind of break, or 0. BreakBehind compares the end of a line with the start of the
 * next: it first asks BreakBehindSign about signs, then weighs whether one long word has filled
 * the line. Cells are measured by the next letter, other columns by the size of letters. In a cell
 * a number or a date that goes on makes a full line a broken word.
 */
#include "engine/blocks/paragraphs/column_lines.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "engine/blocks/sheet/line_break_marks.h"
#include "engine/content/reading/characters.h"
#include "platform/base/text.h"

namespace tavro {

bool IsDateWith(std::u16string_view word, std::u16string_view rest) {
    constexpr std::u16string_view kBetween = u"./-";
    constexpr size_t kYear = 4;
    const std::u16string whole = std::u16string(word) + std::u16string(rest);
    std::u16string_view left = whole;
    for (int part = 0; part < 2; ++part) {  // the day and the month
        // Without a separator this is npos, which is above 2 and so refused as well.
        const size_t digits = left.find_first_of(kBetween);
        if (digits == 0 || digits > 2 || !std::ranges::all_of(left.substr(0, digits), base::IsDigit)) return false;
        left.remove_prefix(digits + 1);
    }
    // The rest must be shorter than the year, so that the break falls inside it: "16.09.201" and
    // "8" pass, "16.09." and "2018" don't.
    return left.size() == kYear && rest.size() < kYear && std::ranges::all_of(left, base::IsDigit);
}

namespace {

bool IsInsideWord(char16_t unit) {
    return unit == u'_' || (base::IsLetterOrDigit(unit) && !IsIdeographic(unit));
}

constexpr std::u16string_view kHyphens = u"-\u2010\u2011";

// What stands at the end of a line and has no blank.
std::u16string LastTextOf(const PageSheet& sheet, const SheetLine& line) {
    std::u16string text;
    // Words are put in front from the last one back, up to and including the first that has a
    // blank or a tab before it.
    for (size_t i = line.words.size(); i-- > 0;) {
        text.insert(0, TextOfWord(sheet, line.words[i]));
        if (sheet.words[line.words[i]].followsBlank || std::ranges::count(line.tabs, i)) break;
    }
    return text;
}

// Lines end behind signs, too, in addresses, paths and what else is written without blanks.
char16_t BreakBehindSign(std::u16string_view before, std::u16string_view behind) {
    constexpr std::u16string_view kOfAddress = u"?&=#%", kOpening = u"([{";
    const char16_t last = before.back(), next = behind[0];
    const bool isAddress = IsWebAddress(before);
    const auto isEscaped = [&] { return next == u'%' && behind.size() > 2 && base::IsDigit(behind[1]); };
    if (isAddress && (kOfAddress.find(last) != kOfAddress.npos || isEscaped())) return kBrokenSigns;
    if (last == u'$' && kOpening.find(next) != kOpening.npos) return kBrokenSigns;
    if (!base::IsLetterOrDigit(next)) return u'\0';
    if (last == u'\\' && before.size() > 1) return kBrokenSigns;
    if (kHyphens.find(last) == kHyphens.npos) return u'\0';
    // A dash has a blank before it. The hyphens of an option begin it, and look the same.
    const size_t end = before.find_last_not_of(kHyphens);
    // Here the text is nothing but hyphens: one or two before a letter may begin an option, three
    // are too many.
    if (end == before.npos) return before.size() <= 2 && base::IsLetter(next) ? kBrokenOption : u'\0';
    // Just one hyphen may end the text, with a sign before it: "/-" passes, while "well-" gives 0
    // here and then fails IsInsideWord in BreakBehind.
    return end + 2 >= before.size() && !base::IsLetterOrDigit(before[end]) ? kBrokenSigns : u'\0';
}

}  // namespace

char16_t ColumnLines::BreakBehind(size_t i) const {
    if (i + 1 >= lines.size()) return u'\0';
    const SheetLine &line = lines[i], &next = lines[i + 1];
    const SheetWord &last = sheet.words[line.words.back()], &rest = sheet.words[next.words[0]];
    const char16_t before = sheet.text[last.end - 1], behind = sheet.text[rest.start];
    if (last.endsWithBlank) return u'\0';
    if (!base::IsLetterOrDigit(before) || behind == u'%') {
        const char16_t sign = BreakBehindSign(LastTextOf(sheet, line), FirstWord(sheet, next));
        if (sign) return sign == kBrokenOption && sheet.habits->areWrappedWithBlank ? kBrokenSigns : sign;
    }
    const std::u16string_view whole = LastWord(sheet, line);
    // In a cell "1,234," above "567" is one number. This must be known before the next test, which
    // a point or comma would fail.
    const bool isInNumber = isCell && (before == u'.' || before == u',') && whole.size() > 1 &&
                            base::IsDigit(whole[whole.size() - 2]) &&
                            std::ranges::all_of(FirstWord(sheet, next), base::IsDigit);
    if (!isInNumber && (!IsInsideWord(before) || !IsInsideWord(behind))) return u'\0';
    if (base::IsLowerCase(before) && base::IsLetter(behind) && !base::IsLowerCase(behind)) return u'\0';
    // A blank before the first word isn't within the line, so the search starts at the second.
    const bool isOneWord =
        line.tabs.empty() && std::none_of(line.words.begin() + 1, line.words.end(),
                                          [&](uint32_t word) { return sheet.words[word].followsBlank; });
    if (!isOneWord) return u'\0';
    const std::u16string_view text = FirstWord(sheet, next);
    if (!isCell) {
        // No whole word is so long. Only addresses are, which may stand below each other.
        constexpr double kLongest = 15, kLetter = 0.8;  // of the size of letters
        const bool isBroken = line.Width() > kLongest * line.size && sides.right - line.right < kLetter * line.size &&
                              text.find(u"://") == text.npos;
        return isBroken ? kBrokenWord : u'\0';
    }
    constexpr double kWider = 1.15, kHair = 0.3;  // than letters are in the mean
    const double room = sides.Width() - line.Width();
    // A next word 30 wide with 6 letters gives 1.15 * 30 / 6 = 5.75. With 7 of room, more than
    // 5.75 + 0.3, another letter would have fitted, so the word wasn't broken.
    const double letter = kWider * (rest.right - rest.left) / static_cast<double>(text.size());
    if (room > letter + kHair) return u'\0';
    const bool hasRoomForBlank = sheet.habits->areEndedWithoutBlank && room > kUsualBlank * line.size;
    return hasRoomForBlank || isInNumber || IsDateWith(whole, text) ? kBrokenWord : kFullLine;
}

}  // namespace tavro
