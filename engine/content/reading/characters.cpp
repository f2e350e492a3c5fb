/*
 * Turns the characters a page uses into the ones that people type or that text is made of. Each
 * function takes one code and keeps no state: mathematical letters become a plain letter and its
 * look, by arithmetic on their code blocks; presentation forms are spelled out through
 * Decomposition; accents that stand by themselves are looked up in a table.
 */
#include "engine/content/reading/characters.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace tavro {

namespace {

constexpr std::pair<char16_t, char16_t> kAccents[] = {
    {u'^', 0x302},  {u'`', 0x300},  {u'~', 0x303},  {0x0A8, 0x308}, {0x0AF, 0x304}, {0x0B4, 0x301},
    {0x0B8, 0x327}, {0x2C6, 0x302}, {0x2C7, 0x30C}, {0x2C9, 0x304}, {0x2CA, 0x301}, {0x2CB, 0x300},
    {0x2D8, 0x306}, {0x2D9, 0x307}, {0x2DA, 0x30A}, {0x2DB, 0x328}, {0x2DC, 0x303}, {0x2DD, 0x30B},
};

}  // namespace

std::optional<LetterOfMathematics> ReadLetterOfMathematics(char32_t code) {
    constexpr char32_t kPlanck = 0x210E, kFirst = 0x1D400, kFirstGreek = 0x1D6A8, kFirstDigit = 0x1D7CE;
    constexpr std::u16string_view kLatin = u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz",
                                  kGreek =
                                      u"\u0391\u0392\u0393\u0394\u0395\u0396\u0397\u0398\u0399\u039A\u039B\u039C"
                                      u"\u039D\u039E\u039F\u03A0\u03A1\u03F4\u03A3\u03A4\u03A5\u03A6\u03A7\u03A8"
                                      u"\u03A9\u2207\u03B1\u03B2\u03B3\u03B4\u03B5\u03B6\u03B7\u03B8\u03B9\u03BA"
                                      u"\u03BB\u03BC\u03BD\u03BE\u03BF\u03C0\u03C1\u03C2\u03C3\u03C4\u03C5\u03C6"
                                      u"\u03C7\u03C8\u03C9\u2202\u03F5\u03D1\u03F0\u03D5\u03F1\u03D6",
                                  kDigits = u"0123456789";
    // Unicode has the slanted "h" here and leaves its place in the slanted alphabet empty, so the
    // arithmetic below would miss it.
    if (code == kPlanck) return LetterOfMathematics{u'h', false, true};
    for (const auto& [first, letters] :
         {std::pair{kFirst, kLatin}, std::pair{kFirstGreek, kGreek}, std::pair{kFirstDigit, kDigits}}) {
        // Bold, slanted, and both. Others look like no other letters.
        const size_t looks = letters == kDigits ? 1 : 3;
        if (code < first || code >= first + looks * letters.size()) continue;
        // The blocks hold one whole alphabet for each look, so the strings above must keep the
        // order and number of the code points. 0x1D434 is 52 behind kFirst: look 1, letter 0, a
        // slanted "A". Digits have look 0 only, which is bold.
        const size_t look = (code - first) / letters.size();
        return LetterOfMathematics{letters[(code - first) % letters.size()], look != 1, look > 0};
    }
    return {};
}

void AppendPlain(std::u16string& text, char16_t unit) {
    const bool isForm = (unit >= 0xFB00 && unit < 0xFE00) || (unit >= 0xFE70 && unit < 0xFEFF);
    const std::u16string letters = isForm ? Decomposition(unit) : std::u16string();
    if (letters.empty()) {
        text += unit;
        return;
    }
    // The condition serves as the start position, 0 or 1: a blank in front of a mark is skipped, a
    // blank alone stays.
    text.append(letters, letters.size() > 1 && letters[0] == u' ');  // a mark that stands by itself
}

char16_t CombiningAccent(char16_t unit) {
    constexpr char16_t kVector = 0x20D7;  // TeX draws it as it does accents
    if (unit == kVector) return unit;
    // Spares ordinary characters the search. A new row of kAccents outside these bounds would not
    // be found unless they are widened too.
    if (unit > 0x2DD || (unit < 0xA8 && unit != u'^' && unit != u'`' && unit != u'~')) return 0;
    const auto found = std::ranges::find(kAccents, unit, [](const auto& row) { return row.first; });
    return found == std::end(kAccents) ? u'\0' : found->second;
}

}  // namespace tavro
