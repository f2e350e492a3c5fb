/*
 * Turns digits and signs of many scripts into ASCII, one UTF-16 unit for one, so the text keeps
 * its length. Typed numbers then lose their blanks and go to ParseReal.
 */
#include "platform/base/digits.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace base {
namespace {

// Dashes of printed texts, and what keyboards of other scripts have in place of ASCII's signs.
char16_t PlainSign(char16_t unit) {
    // The two strings run in parallel: U+066B stands at index 5 of the first, and index 5 of the
    // second is the point.
    constexpr std::u16string_view kTyped = u"\u060C\u3001\uFF0C\u061B\uFF1B\u066B\u2212\uFF0D";
    constexpr std::u16string_view kMeant = u",,,;;.--";
    if (unit >= u'\u2010' && unit <= u'\u2015') return u'-';
    const size_t at = kTyped.find(unit);
    return at == kTyped.npos ? unit : kMeant[at];
}

}  // namespace

std::u16string PlainDigits(std::u16string text) {
    // Where the digits of each script begin (Unicode, general category Nd).
    constexpr char16_t kZeros[] = {0x0660, 0x06F0, 0x07C0, 0x0966, 0x09E6, 0x0A66, 0x0AE6, 0x0B66, 0x0BE6,
                                   0x0C66, 0x0CE6, 0x0D66, 0x0DE6, 0x0E50, 0x0ED0, 0x0F20, 0x1040, 0x1090,
                                   0x17E0, 0x1810, 0x1946, 0x19D0, 0x1A80, 0x1A90, 0x1B50, 0x1BB0, 0x1C40,
                                   0x1C50, 0xA620, 0xA8D0, 0xA900, 0xA9D0, 0xA9F0, 0xAA50, 0xABF0, 0xFF10};
    for (char16_t& unit : text) {
        // Finds the last zero that is not above the unit, so the table must stay sorted. U+0663
        // lies 3 behind 0x0660 and becomes '3'; ASCII lies before the whole table and goes to
        // PlainSign.
        const auto* behind = std::ranges::upper_bound(kZeros, unit);
        if (behind != std::begin(kZeros) && unit - behind[-1] < 10) {
            unit = static_cast<char16_t>(u'0' + unit - behind[-1]);
        } else {
            unit = PlainSign(unit);
        }
    }
    return text;
}

std::optional<double> ParseTypedNumber(std::u16string text) {
    std::string number = EncodeUtf8(PlainDigits(std::move(text)));
    std::erase(number, ' ');
    std::ranges::replace(number, ',', '.');
    return ParseReal(number);
}

}  // namespace base
