#pragma once

#include <cstdint>
#include <string_view>

namespace tavro {

// The signs that formulas are made of.
inline constexpr std::u16string_view kOpeningBrackets = u"([{\u2308\u230A\u27E8\u2329";
inline constexpr std::u16string_view kClosingBrackets = u")]}\u2309\u230B\u27E9\u232A";
inline constexpr std::u16string_view kUprightBrackets = u"|\u2016\u2223\u2225";  // of both sides
// Sums, integrals and what else has limits above and below it.
inline constexpr std::u16string_view kOperators =
    u"\u2211\u220F\u2210\u222B\u222C\u222D\u222E\u222F\u2230\u22C0\u22C1\u22C2\u22C3\u2A00\u2A01\u2A02\u2A04\u2A06";
inline constexpr std::u16string_view kNamesWithLimits[] = {u"lim", u"max", u"min", u"sup", u"inf"};
inline constexpr std::u16string_view kFormulaAccents =
    u"^~`\u00B4\u00A8\u00AF\u02C6\u02C7\u02D8\u02D9\u02DA\u02DC\u0300\u0301\u0302\u0303\u0304\u0306\u0307\u0308\u030A"
    u"\u030C\u20D6\u20D7\u20DB\u2190\u2192\u2194\u2322\u23DE\u23DC\u203E";
inline constexpr char16_t kRoot = 0x221A, kBraceAbove = 0x23DE, kBraceBelow = 0x23DF;

// Whether a sign is among others. 0 stands for no sign.
constexpr bool IsAmong(std::u16string_view signs, char16_t sign) {
    return sign != 0 && signs.find(sign) != signs.npos;
}
constexpr bool MayOpen(char16_t sign) {
    return IsAmong(kOpeningBrackets, sign) || IsAmong(kUprightBrackets, sign);
}
constexpr bool MayClose(char16_t sign) {
    return IsAmong(kClosingBrackets, sign) || IsAmong(kUprightBrackets, sign);
}
constexpr bool IsBracket(char16_t sign) {
    return MayOpen(sign) || MayClose(sign);
}
// The bracket that a sign is a part of, as some fonts build high ones; a blank for what all braces have, and 0 for
// other signs.
char16_t WholeBracketOf(char16_t part);

// What a word is written with: fonts that have nothing but signs of mathematics, or the large ones, which are sums,
// roots and brackets over several lines. In any font these tell themselves.
enum class FormulaFont : uint8_t { None, Signs, LargeSigns };
FormulaFont FormulaFontOf(std::string_view baseName);
bool HasLargeSign(std::u16string_view text);

}  // namespace tavro
