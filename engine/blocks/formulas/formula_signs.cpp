/*
 * Tells formula signs and fonts by tables. WholeBracketOf maps parts of high brackets to whole
 * ones, and HasLargeSign builds on it; FormulaFontOf goes by the font's name alone.
 */
#include "engine/blocks/formulas/formula_signs.h"

#include <algorithm>
#include <string>

#include "platform/base/numbers.h"

namespace tavro {

char16_t WholeBracketOf(char16_t part) {
    constexpr char16_t kFirst = 0x239B, kFirstOfOld = 0xF8EB;
    // A sign's distance from the first of its block is its index here, so the order and the blanks
    // matter: 0x239E is 3 behind 0x239B and gives ")".
    constexpr std::u16string_view kWhole = u"((()))[[[]]]{{{ }}}", kWholeOfOld = u"((([[[{{{  )))]]]}}}";
    if (part >= kFirst && part < kFirst + kWhole.size()) return kWhole[part - kFirst];
    if (part >= kFirstOfOld && part < kFirstOfOld + kWholeOfOld.size()) return kWholeOfOld[part - kFirstOfOld];
    // High upright lines are stacked from the whole sign, so it is its own part.
    return IsAmong(kUprightBrackets, part) ? part : u'\0';
}

FormulaFont FormulaFontOf(std::string_view baseName) {
    constexpr std::string_view kLarge[] = {"cmex",  "txex", "pxex", "ntxex", "newtxex", "mtex", "lmmathextension",
                                           "esint", "euex"};
    constexpr std::string_view kPlain[] = {"cmmi", "cmsy", "cmbsy", "msam", "msbm", "txsy", "txmi",   "newtx", "pxsy",
                                           "pxmi", "mtsy", "stixm", "xits", "rsfs", "eufm", "stmary", "ntxmi", "ntxsy"};
    const std::string name = base::ToLowerAscii(baseName);
    const auto begins = [&](std::string_view start) { return name.starts_with(start); };
    // Large ones go first: "newtxex" also begins with "newtx" from the other list.
    if (std::ranges::any_of(kLarge, begins)) return FormulaFont::LargeSigns;
    const bool isPlain = std::ranges::any_of(kPlain, begins) || name.find("math") != std::string::npos;
    return isPlain ? FormulaFont::Signs : FormulaFont::None;
}

bool HasLargeSign(std::u16string_view text) {
    return std::ranges::any_of(text, [](char16_t unit) {
        // WholeBracketOf returns upright lines as they are, and an ordinary "|" isn't large, so
        // whole brackets are left out.
        return unit == kRoot || IsAmong(kOperators, unit) || (WholeBracketOf(unit) && !IsBracket(unit));
    });
}

}  // namespace tavro
