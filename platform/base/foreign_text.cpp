#include "platform/base/foreign_text.h"

#include <algorithm>

namespace base {
namespace {

bool BeginsLine(char16_t unit) {
    return unit < u' ' || (unit >= 0x7F && unit <= 0x9F) || unit == 0x2028 || unit == 0x2029;
}

// A run of them would push what follows out of sight.
bool IsBlank(char16_t unit) {
    return std::u16string_view(u"\u00A0\u115F\u1160\u1680\u202F\u205F\u2800\u3000\u3164\uFFA0").find(unit) !=
               std::u16string_view::npos ||
           (unit >= 0x2000 && unit <= 0x200A);
}

// Marks of direction, and signs of no width, which can part or hide a word. Persian, Indian scripts and emoji need the
// joiners, U+200C and U+200D.
bool IsInvisible(char16_t unit) {
    return unit == 0x00AD || unit == 0x061C || unit == 0x180E || unit == 0x200B || unit == 0x200E || unit == 0x200F ||
           (unit >= 0x202A && unit <= 0x202E) || (unit >= 0x2060 && unit <= 0x206F) || unit == 0xFEFF ||
           (unit >= 0xFFF9 && unit <= 0xFFFB);
}

// Where a text can be cut at or before `at`: not between the halves of a character.
size_t CutBefore(std::u16string_view text, size_t at) {
    const bool isWithin = at > 0 && at < text.size() && text[at] >= 0xDC00 && text[at] <= 0xDFFF &&
                          text[at - 1] >= 0xD800 && text[at - 1] <= 0xDBFF;
    return at - isWithin;
}

}  // namespace

std::u16string OneLine(std::u16string_view foreign, size_t longest) {
    constexpr std::u16string_view kLeftOut = u"...";
    std::u16string line;
    for (const char16_t unit : foreign) {
        if (IsInvisible(unit)) continue;
        const char16_t shown = BeginsLine(unit) || IsBlank(unit) ? u' ' : unit;
        if (shown != u' ' || !line.ends_with(u' ')) line += shown;
    }
    if (line.ends_with(u' ')) line.pop_back();
    if (line.starts_with(u' ')) line.erase(0, 1);
    if (line.size() <= longest) return line;
    const size_t kept = longest - kLeftOut.size(), front = CutBefore(line, kept - kept / 3);
    size_t back = line.size() - kept / 3;
    if (CutBefore(line, back) != back) ++back;
    return line.substr(0, front).append(kLeftOut).append(line, back);
}

std::u16string WithOwnLinesOnly(std::u16string_view message) {
    std::u16string text(message);
    std::erase_if(text, IsInvisible);
    std::ranges::replace_if(
        text, [](char16_t unit) { return BeginsLine(unit) && unit != u'\n' && unit != u'\t'; }, u' ');
    return text;
}

}  // namespace base
