/*
 * Checks the Office Math XML that FormulaXml writes for a tree of FormulaPart. One test compares
 * the elements of each kind of part and their order, the other the runs that stand for gaps, words
 * and single brackets. Both strip what they don't check first: Outline drops looks, tags of italic
 * runs and prefixes, while the second test keeps the properties of runs, which tell words from
 * mathematics.
 */
#include "app/export/word/word_formula.h"

#include <gtest/gtest.h>

#include <regex>

using rireriredor::exports::FormulaXml;
using tavro::FormulaPart;
using tavro::FormulaRow;
using Kind = FormulaPart::Kind;

namespace {

// Has to be italic: Outline strips the tags of runs with the style "i" alone, and others would
// stay in the result.
FormulaRow Text(std::u16string text) {
    return {{.text = std::move(text), .look = {.isItalic = true}}};
}

// Without looks and namespaces.
std::string Outline(const FormulaPart& part) {
    std::string xml = FormulaXml({part}, 12);
    // The order counts. The w:rPr go first, because an empty ctrlPr and a run whose m:rPr stands
    // right before its text are there only afterwards.
    for (const char* look :
         {"<w:rPr>.*?</w:rPr>", "<m:ctrlPr></m:ctrlPr>", R"(<m:r><m:rPr><m:sty m:val="i"/></m:rPr><m:t[^>]*>)",
          "</m:t></m:r>", "^<m:oMath>", "</m:oMath>$"})
        xml = std::regex_replace(xml, std::regex(look), "");
    // Comes last, since the patterns above still look for the prefix.
    return std::regex_replace(xml, std::regex("m:"), "");
}

}  // namespace

// Word opens no document in which they stand in another order.
TEST(WordFormula, HasItsElementsInTheirOrder) {
    // Rows are told apart by their place, so a gap needs an empty row. Marked takes the base, what
    // is below and what is above: {a, b, none} gives sSub and {a, none, c} gives sSup.
    const FormulaRow a = Text(u"a"), b = Text(u"b"), c = Text(u"c"), none;
    const struct {
        FormulaPart part;
        const char* xml;
    } cases[] = {
        {{.kind = Kind::Fraction, .rows = {a, b}}, "<f><num>a</num><den>b</den></f>"},
        {{.kind = Kind::Marked, .rows = {a, b, none}}, "<sSub><e>a</e><sub>b</sub></sSub>"},
        {{.kind = Kind::Marked, .rows = {a, none, c}}, "<sSup><e>a</e><sup>c</sup></sSup>"},
        {{.kind = Kind::Marked, .rows = {a, b, c}}, "<sSubSup><e>a</e><sub>b</sub><sup>c</sup></sSubSup>"},
        {{.kind = Kind::Limits, .rows = {a, b, c}},
         "<func><fName><limLow><e>a</e><lim>b</lim></limLow></fName><e>c</e></func>"},
        {{.kind = Kind::Operator, .text = u"\u2211", .rows = {a, none, c}},
         "<nary><naryPr><chr val=\"\u2211\"/><limLoc val=\"undOvr\"/><supHide val=\"1\"/></naryPr>"
         "<sub>a</sub><sup></sup><e>c</e></nary>"},
        {{.kind = Kind::Root, .rows = {none, b}}, R"(<rad><radPr><degHide val="1"/></radPr><deg></deg><e>b</e></rad>)"},
        {{.kind = Kind::Brackets, .text = u"{ ", .rows = {a}},
         R"(<d><dPr><begChr val="{"/><endChr val=""/></dPr><e>a</e></d>)"},
        {{.kind = Kind::Table, .rows = {a, b, c, a}, .columns = 2},
         R"(<m><mPr><mcs><mc><mcPr><count val="2"/><mcJc val="center"/></mcPr></mc></mcs></mPr>)"
         "<mr><e>a</e><e>b</e></mr><mr><e>c</e><e>a</e></mr></m>"},
        {{.kind = Kind::Table, .rows = {a, b}}, "<eqArr><e>a</e><e>b</e></eqArr>"},
        {{.kind = Kind::Accent, .text = u"^", .rows = {a}}, "<acc><accPr><chr val=\"\u0302\"/></accPr><e>a</e></acc>"},
        {{.kind = Kind::Brace, .text = u"\u23DF", .rows = {a, b}},
         "<limLow><e><groupChr><groupChrPr><chr val=\"\u23DF\"/><pos val=\"bot\"/><vertJc val=\"top\"/></groupChrPr>"
         "<e>a</e></groupChr></e><lim>b</lim></limLow>"},
        {{.kind = Kind::LineAbove, .rows = {a}}, R"(<bar><barPr><pos val="top"/></barPr><e>a</e></bar>)"},
    };
    for (const auto& one : cases) EXPECT_EQ(Outline(one.part), one.xml);
}

// Other programs show a question mark in place of what they miss, take letters for a product, and "sup" for a command.
TEST(WordFormula, CanBeReadByOtherPrograms) {
    const std::string nothing = "<r><rPr><nor/></rPr><t></t></r>";
    const auto run = [](const std::string& text, bool isWords) {
        return "<r><rPr>" + std::string(isWords ? "<nor/>" : R"(<sty val="p"/>)") +
               R"(</rPr><t xml:space="preserve">)" + text + "</t></r>";
    };
    const auto row = [](std::u16string text) {
        return FormulaPart{.kind = Kind::LineBelow, .rows = {{{.text = text}}}};
    };
    const auto xml = [](const std::string& text) {
        return R"(<bar><barPr><pos val="bot"/></barPr><e>)" + text + "</e></bar>";
    };
    const auto outline = [](const FormulaPart& part) {
        // One pattern is enough, as the leftmost match wins: an oMath tag is taken whole from its
        // "<" before the "m:" in it can match.
        return std::regex_replace(FormulaXml({part}, 12), std::regex("<w:rPr>.*?</w:rPr>|m:|</?m:oMath>"), "");
    };
    const auto inBrackets = [&](std::u16string signs) {
        return outline({.kind = Kind::Brackets, .text = std::move(signs), .rows = {{{.text = u"1"}}}});
    };
    // The second "[" closes nothing, so endChr is empty and the sign follows as a run of words.
    EXPECT_EQ(inBrackets(u"[["), R"(<d><dPr><begChr val="["/><endChr val=""/><ctrlPr></ctrlPr></dPr><e>)" +
                                     run("1", false) + "</e></d>" + run("[", true));
    EXPECT_EQ(inBrackets(u"]["), run("]", true) + run("1", false) + run("[", true));
    const std::string table = outline({.kind = Kind::Table, .rows = {{{.text = u"1"}}, {}}, .columns = 2});
    EXPECT_NE(table.find("<e>" + nothing + "</e>"), table.npos);
    EXPECT_EQ(outline(row(u"=1")), xml(nothing + run("=1", false)));
    EXPECT_EQ(outline(row(u"2+")), xml(run("2+", false) + nothing));
    EXPECT_EQ(outline(row(u"\u22642 if 3")),
              xml(nothing + run("\u22642", false) + run(" if ", true) + run("3", false)));
    EXPECT_EQ(outline(row(u"sup(1")), xml(run("sup", true) + run("(", true) + run("1", false)));
}
