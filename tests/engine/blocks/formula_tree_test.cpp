/*
 * Places the signs of formulas by hand and checks the tree that FindFormulaTrees makes of them and
 * of the lines drawn between them. LettersOf turns each run of signs into letters with ink,
 * baseline and size; Found hands these over and writes the trees as one text through the two
 * Described functions, which call each other down to the innermost row. A case is thus a picture
 * in numbers and the text expected of it, and y grows downwards, so a raised sign has the smaller
 * y.
 */
#include "engine/blocks/formulas/formula_builder.h"

#include <gtest/gtest.h>

#include "platform/base/text.h"

namespace tavro {
namespace {

// Signs of a line, each as wide as half its size, y down. Brackets and the like may be stretched.
struct Signs {
    double x, y;
    std::u16string text;
    double size = 10;
    // Both are needed together. A top of 0 means the usual ink, so no stretched sign can begin at
    // the upper edge.
    double top = 0, bottom = 0;  // of their ink, where that isn't as high as usual
};
using Lines = std::vector<Rect>;

std::vector<FormulaLetter> LettersOf(const std::vector<Signs>& signs) {
    std::vector<FormulaLetter> letters;
    for (const Signs& line : signs) {
        double x = line.x;
        for (const char16_t sign : line.text) {
            const double width = line.size / 2;
            // A blank makes no letter but takes its width: in " c" from 12 on, the c stands at 17,
            // in the middle below its fraction line.
            if (sign != u' ') {
                // Ink is 0.7 of the size high and a little narrower than the sign, so that
                // neighbours don't touch: a letter of size 10 on baseline 50 reaches from 43 to
                // 50.
                Rect ink{x + 0.1, line.y - 0.7 * line.size, x + width - 0.1, line.y};
                if (line.top > 0) ink.y0 = line.top, ink.y1 = line.bottom;
                // The place is the letter's index among those made so far, blanks not counted.
                letters.push_back({.ink = ink,
                                   .y = line.y,
                                   .size = line.size,
                                   .text = std::u16string(1, sign),
                                   .look = {.isItalic = base::IsLetter(sign)},
                                   .place = static_cast<uint32_t>(letters.size())});
            }
            x += width;
        }
    }
    return letters;
}

// Declared ahead because a part describes its rows and a row its parts.
std::string Described(const FormulaRow& row);
std::string Described(const FormulaPart& part) {
    // Indexed by the kind of the part, so the order has to be that of the enumeration. Kinds with
    // an empty name are told by their text and rows alone, as "(){a+b}" is.
    constexpr const char* kNames[] = {"", "over",  "marks",  "limits", "",      "root",
                                      "", "table", "accent", "brace",  "above", "below"};
    std::string text = kNames[static_cast<size_t>(part.kind)] + base::EncodeUtf8(part.text);
    // Empty rows are written too, since their place has a meaning: marks{x}{}{2} has nothing below
    // and a 2 above, marks{x}{i}{2} has both.
    for (const FormulaRow& one : part.rows) text += '{' + Described(one) + '}';
    return text;
}
std::string Described(const FormulaRow& row) {
    std::string text;
    for (const FormulaPart& part : row) text += Described(part);
    return text;
}

// Gives "nothing" where no tree could be made for the letters and lines as a whole, otherwise the
// formulas in the order found, with those marked that are plain enough to be text.
std::string Found(const std::vector<Signs>& signs, const Lines& lines) {
    const auto formulas = FindFormulaTrees(LettersOf(signs), lines);
    if (!formulas) return "nothing";
    std::string text;
    for (const FoundFormula& formula : *formulas)
        text += (text.empty() ? "" : "; ") + Described(formula.row) + (formula.isPlain ? " (plain)" : "");
    return text;
}

TEST(FormulaTree, IsFoundFromPlacesAndLines) {
    // Widths decide what belongs together: "(a+b)" has five signs of width 5, so its mark begins
    // at 25, and the brace of size 30 is 15 wide, just as "a+b" is. In "f={ " the blank stands for
    // the closing bracket that the cases of a function don't have. A table is written without its
    // number of columns, one row after the other.
    const struct {
        const char* what;
        std::vector<Signs> signs;
        Lines lines;
        const char* tree;
    } cases[] = {
        {"text with a mark stays text",
         {{0, 50, u"ax"}, {10, 46, u"2", 7}, {14, 50, u"+b"}},
         {},
         "amarks{x}{}{2}+b (plain)"},
        {"marks below one another", {{0, 50, u"x"}, {5, 46, u"2", 7}, {5, 52, u"i", 7}}, {}, "marks{x}{i}{2}"},
        {"a fraction in a fraction, among its line",
         {{0, 50, u"y="}, {14, 41, u"1"}, {12, 58, u"a+b"}, {12, 70, u" c"}, {30, 50, u"."}},
         {{10, 47, 29, 47.5}, {11, 59.5, 28, 60}},
         "y=over{1}{over{a+b}{c}}."},
        {"a root with a degree",
         {{0, 46, u"3", 6}, {3, 50, u"\u221A", 10, 40, 51}, {8, 50, u"x+1"}},
         {{8, 40, 23, 40.4}},
         "root{3}{x+1}"},
        {"a sum with its limits, and what it is about",
         {{3, 38, u"n", 7},
          {2, 50, u"\u2211", 14, 40, 54},
          {0, 61, u"i=1", 7},
          {12, 50, u"a"},
          {17, 52, u"i", 7},
          {21, 50, u"=b"}},
         {},
         "\u2211{i=1}{n}{marks{a}{i}{}}=b"},
        {"what stands below a name, in two lines",
         {{0, 50, u"lim"}, {2, 57, u"x=0", 6}, {2, 63, u"y=0", 6}, {17, 50, u"x"}},
         {},
         "limits{lim}{table{x=0}{y=0}}{x}"},
        {"a mark behind brackets belongs to all that is in them",
         {{0, 50, u"(a+b)"}, {25, 46, u"2", 7}, {30, 50, u"/"}, {40, 43, u"1"}, {40, 57, u"2"}},
         {{39, 47, 46, 47.5}},
         "marks{(){a+b}}{}{2}/over{1}{2}"},
        {"a matrix",
         {{0, 50, u"(", 10, 32, 62},
          {6, 42, u"a"},
          {20, 42, u"b"},
          {6, 58, u"c"},
          {20, 58, u"d"},
          {26, 50, u")", 10, 32, 62}},
         {},
         "(){table{a}{b}{c}{d}}"},
        {"the cases of a function",
         {{0, 50, u"f="}, {11, 50, u"{", 10, 32, 62}, {18, 42, u"0"}, {18, 58, u"1"}},
         {},
         "f={ {table{0}{1}}"},
        {"an arrow above letters",
         {{1, 42, u"\u2192", 10, 38, 40}, {0, 50, u"a"}, {5, 50, u"+b"}},
         {},
         "accent\u2192{a}+b"},
        {"a brace, and what stands at its tip",
         {{0, 50, u"a+b"}, {0, 50, u"\u23DF", 30, 51, 53}, {5, 60, u"c", 7}},
         {},
         "brace\u23DF{a+b}{c}"},
        {"formulas far apart, and below one another, are several",
         {{0, 50, u"a=b"}, {60, 50, u"(1)"}, {0, 66, u"c=d"}},
         {},
         "a=b (plain); (){1} (plain); c=d (plain)"},
        {"letters over each other can't be read", {{0, 50, u"ab"}, {1, 50, u"cd"}}, {}, "nothing"},
        {"nor can a line that has nothing to do with them", {{0, 50, u"ab"}}, {{0, 80, 40, 80.5}}, "nothing"},
        {"nor a mark that has no letter", {{0, 44, u"2", 7}, {5, 50, u"x"}}, {}, "nothing"},
    };
    for (const auto& one : cases) EXPECT_EQ(Found(one.signs, one.lines), one.tree) << one.what;
}

// The sign is the italic x of the mathematical alphabets, which takes two units in UTF-16. It
// becomes the x of the keyboard, and the slant that was part of the sign moves to the look, which
// the letter itself leaves unset.
TEST(FormulaTree, HasTheLettersThatPeopleType) {
    const FormulaLetter letter{.ink = {0, 43, 5, 50}, .y = 50, .size = 10, .text = u"\U0001D465"};
    const auto formulas = FindFormulaTrees({letter}, {});
    ASSERT_TRUE(formulas && formulas->size() == 1);
    const FormulaPart& part = (*formulas)[0].row.at(0);
    EXPECT_EQ(part.text, u"x");
    EXPECT_TRUE(part.look.isItalic && !part.look.isBold);
}

}  // namespace
}  // namespace tavro
