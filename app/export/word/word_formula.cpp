/*
 * Turns a formula, given as a tree of parts, into the XML of an Office Math equation. FormulaXml
 * makes a FormulaWriter for one letter size and one highlight, and the writer descends by mutual
 * recursion: Row joins the parts of a row, Part picks the method for the kind of a part, and that
 * method wraps the inner rows through Element, which calls Row again. The leaves end in Text,
 * which splits a string into runs. The methods are const and return strings, so the two numbers
 * set at construction are all the state they share.
 */
#include "app/export/word/word_formula.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/export/word/word_text.h"
#include "platform/base/package_parts.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace rireriredor::exports {
namespace {

using tavro::FormulaLook;
using tavro::FormulaPart;
using tavro::FormulaRow;
using Kind = FormulaPart::Kind;

class FormulaWriter {
  public:
    // w:sz counts half points, so a size of 10.5 gives 21. The lower bound of 2 keeps a size near
    // 0 from being written as 0.
    FormulaWriter(double size, int64_t highlight)
        : halfPoints_(std::max<int64_t>(std::llround(2 * size), 2)), highlight_(highlight) {}

    // Where a relation begins or ends a row, some programs miss what it should join.
    std::string Row(const FormulaRow& row) const {
        constexpr std::u16string_view kRelations =
            u"=<>"
            u"\u2264\u2265\u2260\u2248\u2261\u223C\u2243\u2208\u2209\u2282\u2286\u2192\u21D2\u21D4\u00D7\u00B7\u22C5*/";
        constexpr std::u16string_view kSigns = u"+-\u2212\u00B1\u2213";  // which may begin one
        const auto isAmong = [](std::u16string_view signs, char16_t sign) { return signs.find(sign) != signs.npos; };
        const auto isText = [](const FormulaPart& part) { return part.kind == Kind::Text && !part.text.empty(); };
        // front() and back() below need at least one part. An empty row gives no runs, and Element
        // then writes an element without content.
        if (row.empty()) return {};
        std::string xml;
        if (isText(row.front()) && isAmong(kRelations, row.front().text.front())) xml = kNothing;
        for (const FormulaPart& part : row) xml += Part(part);
        // The zero stands for a last part that is not text; neither list of signs holds it.
        const char16_t last = isText(row.back()) ? row.back().text.back() : u'\0';
        // A plus or minus counts at the end alone, as in front it may belong to a number: "+x"
        // stays as it is, "x+" gets an empty run behind it, and "=x" gets one before it.
        return xml + (isAmong(kRelations, last) || isAmong(kSigns, last) ? kNothing : "");
    }

  private:
    // A run of normal text without letters: it shows nothing, but gives a relation a neighbour and
    // a matrix cell some content.
    static constexpr char kNothing[] = "<m:r><m:rPr><m:nor/></m:rPr><m:t></m:t></m:r>";

    // FillXml receives finished XML here, so text that comes from a formula has to be escaped
    // before it gets this far, as Text and Sign do.
    std::string Element(const char* name, const FormulaRow& row) const {
        return FillXml("<m:{0}>{1}</m:{0}>", {name, Row(row)});
    }

    // Letters have the font of equations: others lack their signs.
    std::string Look(const FormulaLook& look) const {
        // The schema of w:rPr fixes the order of its elements, so a new property has to go to its
        // own place in this sequence and not simply to the end.
        std::string xml = R"(<w:rPr><w:rFonts w:ascii="Cambria Math" w:hAnsi="Cambria Math"/>)";
        if (look.isBold) xml += "<w:b/>";
        if (look.isItalic) xml += "<w:i/>";
        if (look.color != 0) xml += FillXml(R"(<w:color w:val="{0}"/>)", {ColorXml(look.color)});
        xml += FillXml(R"(<w:sz w:val="{0}"/><w:szCs w:val="{0}"/>)", {halfPoints_});
        // 0 is a colour too, which is why the test is for a negative value, the mark of no
        // highlight.
        if (highlight_ >= 0)
            xml += FillXml(R"(<w:shd w:val="clear" w:color="auto" w:fill="{0}"/>)", {ColorXml(highlight_)});
        return xml + "</w:rPr>";
    }
    // What the properties of a construct end with.
    std::string Control(const FormulaLook& look) const { return "<m:ctrlPr>" + Look(look) + "</m:ctrlPr>"; }

    // Words are normal text, which keeps its blanks and is no product of letters; so are signs that some programs would
    // take for operators, or miss their other half.
    static size_t LengthOfWords(std::u16string_view text, bool isItalic) {
        constexpr std::u16string_view kSigns = u"()[]{}|";
        // A bracket or bar makes a run of its own, one sign long. The text must not be empty,
        // since its first unit is read unchecked.
        if (kSigns.find(text[0]) != kSigns.npos) return 1;
        const auto isInWords = [](char16_t unit) { return base::IsLetter(unit) || unit == u' '; };
        const size_t length = static_cast<size_t>(std::ranges::find_if_not(text, isInWords) - text.begin());
        // The result is 0 where mathematics begins instead of words. Upright "sin x" gives 5, a
        // single "x" gives 0 and stays a variable, italic "ab" gives 0 as a product of two
        // letters, and blanks alone count as words in both styles.
        const bool isBlank = text.substr(0, length).find_first_not_of(u' ') == text.npos;
        return length > 0 && (isBlank || (length > 1 && !isItalic)) ? length : 0;
    }

    std::string Text(const FormulaPart& part) const {
        // Bold adds 1 and italic 2 to the index, so upright letters take "p" and bold italic ones
        // "bi".
        constexpr const char* kStyles[] = {"p", "b", "i", "bi"};
        const std::string style =
            FillXml(R"(<m:sty m:val="{0}"/>)", {kStyles[part.look.isBold + 2 * part.look.isItalic]});
        std::string xml;
        for (std::u16string_view rest = part.text; !rest.empty();) {
            size_t length = LengthOfWords(rest, part.look.isItalic);
            const bool isWords = length > 0;
            // A mathematical run grows until words begin or the text ends: upright "2x+sin"
            // becomes "2x+" in the style and "sin" as normal text. The increment comes before the
            // tests, so the run has at least one unit and the outer loop moves on.
            while (!isWords && ++length < rest.size() && LengthOfWords(rest.substr(length), part.look.isItalic) == 0) {
            }
            xml += FillXml(R"(<m:r><m:rPr>{0}</m:rPr>{1}<m:t xml:space="preserve">{2}</m:t></m:r>)",
                           {isWords ? "<m:nor/>" : style, Look(part.look), base::XmlEscape(rest.substr(0, length))});
            rest.remove_prefix(length);
        }
        return xml;
    }

    // A blank stands for no sign and is written as an empty value. Leaving out begChr or endChr
    // instead would bring in their defaults, the round brackets.
    std::string Sign(const char* name, std::u16string_view sign) const {
        return FillXml(R"(<m:{0} m:val="{1}"/>)", {name, sign == u" " ? "" : base::XmlEscape(sign)});
    }

    // The rows are the base, what stands below it and what stands above it, in this order.
    std::string Marked(const FormulaPart& part) const {
        const std::string base = Element("e", part.rows[0]);
        if (part.rows[2].empty()) return "<m:sSub>" + base + Element("sub", part.rows[1]) + "</m:sSub>";
        if (part.rows[1].empty()) return "<m:sSup>" + base + Element("sup", part.rows[2]) + "</m:sSup>";
        return "<m:sSubSup>" + base + Element("sub", part.rows[1]) + Element("sup", part.rows[2]) + "</m:sSubSup>";
    }

    // Row 0 is the name, such as "lim", row 1 stands under it, and row 2 is what the function
    // applies to.
    std::string Limits(const FormulaPart& part) const {
        return "<m:func><m:fName><m:limLow>" + Element("e", part.rows[0]) + Element("lim", part.rows[1]) +
               "</m:limLow></m:fName>" + Element("e", part.rows[2]) + "</m:func>";
    }

    std::string Operator(const FormulaPart& part) const {
        // Other operators are signs with something below and above them to some programs, or nothing at all.
        constexpr std::u16string_view kKnown = u"\u2211\u220F\u2210\u222B\u222C\u222D\u222E\u222F\u2230";
        // Rows 0 and 1 are the lower and upper limits and row 2 the operand. A sign outside this
        // list is written as text: limits are wrapped round it, the upper one outermost, and the
        // operand simply follows in the same row.
        if (part.text.find_first_of(kKnown) == part.text.npos) {
            std::string sign = Text({.text = part.text, .look = part.look});
            if (!part.rows[0].empty())
                sign = "<m:limLow><m:e>" + sign + "</m:e>" + Element("lim", part.rows[0]) + "</m:limLow>";
            if (!part.rows[1].empty())
                sign = "<m:limUpp><m:e>" + sign + "</m:e>" + Element("lim", part.rows[1]) + "</m:limUpp>";
            return sign + Row(part.rows[2]);
        }
        std::string xml = "<m:nary><m:naryPr>" + Sign("chr", part.text);
        xml += FillXml(R"(<m:limLoc m:val="{0}"/>)", {part.areLimitsBeside ? "subSup" : "undOvr"});
        // m:nary must have its m:sub and m:sup even when they are empty, so they are written below
        // in any case and these flags hide them.
        if (part.rows[0].empty()) xml += R"(<m:subHide m:val="1"/>)";
        if (part.rows[1].empty()) xml += R"(<m:supHide m:val="1"/>)";
        return xml + Control(part.look) + "</m:naryPr>" + Element("sub", part.rows[0]) + Element("sup", part.rows[1]) +
               Element("e", part.rows[2]) + "</m:nary>";
    }

    std::string Root(const FormulaPart& part) const {
        // m:deg is required as well: a square root has it empty, with degHide to keep the empty
        // place from showing.
        const bool hasDegree = !part.rows[0].empty();
        return std::string("<m:rad><m:radPr>") + (hasDegree ? "" : R"(<m:degHide m:val="1"/>)") + Control(part.look) +
               "</m:radPr>" + Element("deg", part.rows[0]) + Element("e", part.rows[1]) + "</m:rad>";
    }

    // Some programs lose a formula with a bracket that is turned round, as open intervals have them. That one is text.
    std::string Brackets(const FormulaPart& part) const {
        std::u16string signs = part.text;
        // Replaces a turned bracket with a blank in `signs` and gives it back as text; otherwise
        // it gives an empty string and changes nothing. The blank later makes Sign write no
        // bracket on that side.
        const auto takeTurned = [&](size_t i, std::u16string_view others) {
            if (i >= signs.size() || others.find(signs[i]) == others.npos) return std::string();
            return Text({.text = std::u16string(1, std::exchange(signs[i], u' ')), .look = part.look});
        };
        const std::string before = takeTurned(0, u")]}"), behind = takeTurned(1, u"([{");
        // With "][" both signs are taken out and no m:d is needed. With "[[" the first stays as
        // begChr, endChr is empty and the second follows as text. An empty text also returns here,
        // so substr(1) below cannot be out of range.
        if (signs.find_first_not_of(u' ') == signs.npos) return before + Row(part.rows[0]) + behind;
        return before + "<m:d><m:dPr>" + Sign("begChr", std::u16string_view(signs).substr(0, 1)) +
               Sign("endChr", std::u16string_view(signs).substr(1)) + Control(part.look) + "</m:dPr>" +
               Element("e", part.rows[0]) + "</m:d>" + behind;
    }

    std::string Table(const FormulaPart& part) const {
        std::string xml;
        // One column becomes an array of equations, one m:e for each row.
        if (part.columns == 1) {
            for (const FormulaRow& row : part.rows) xml += Element("e", row);
            return "<m:eqArr>" + xml + "</m:eqArr>";
        }
        xml = FillXml(R"(<m:m><m:mPr><m:mcs><m:mc><m:mcPr><m:count m:val="{0}"/><m:mcJc m:val="{1}"/></m:mcPr></m:mc>)"
                      R"(</m:mcs></m:mPr>)",
                      {part.columns, part.areCellsCentred ? "center" : "left"});
        // The cells come row by row: with 2 columns, cells 0 and 1 fill the first m:mr and cells 2
        // and 3 the second. Their number has to be a multiple of the columns, because the last
        // column is what closes an m:mr.
        for (size_t i = 0; i < part.rows.size(); ++i) {
            const size_t column = i % static_cast<size_t>(part.columns);
            const bool isEmpty = part.rows[i].empty();  // which not all programs understand
            xml += (column == 0 ? "<m:mr>" : "") +
                   (isEmpty ? FillXml("<m:e>{0}</m:e>", {kNothing}) : Element("e", part.rows[i]));
            if (column + 1 == static_cast<size_t>(part.columns)) xml += "</m:mr>";
        }
        return xml + "</m:m>";
    }

    std::string Accent(const FormulaPart& part) const {
        // Word has accents as marks that stand on a letter.
        constexpr std::pair<char16_t, char16_t> kMarks[] = {
            {u'^', 0x302},  {0x2C6, 0x302}, {u'~', 0x303},    {0x2DC, 0x303},   {0xAF, 0x305},   {0x304, 0x305},
            {0x2C9, 0x305}, {0x2D9, 0x307}, {0xA8, 0x308},    {0x2D8, 0x306},   {0x2C7, 0x30C},  {0xB4, 0x301},
            {u'`', 0x300},  {0x2DA, 0x30A}, {0x2192, 0x20D7}, {0x2190, 0x20D6}, {0x2194, 0x20E1}};
        std::u16string sign = part.text;
        // A sign that is not in the table is kept. None of the marks is itself a drawn sign of the
        // table, so going on after a match cannot replace it twice.
        for (const auto& [drawn, mark] : kMarks) {
            if (sign[0] == drawn) sign = mark;
        }
        return "<m:acc><m:accPr>" + Sign("chr", sign) + Control(part.look) + "</m:accPr>" + Element("e", part.rows[0]) +
               "</m:acc>";
    }

    std::string Brace(const FormulaPart& part) const {
        constexpr char16_t kAbove = 0x23DE;
        // Any sign but this one is taken to stand below.
        const bool isAbove = part.text[0] == kAbove;
        const std::string xml = "<m:groupChr><m:groupChrPr>" + Sign("chr", part.text) +
                                FillXml(R"(<m:pos m:val="{0}"/><m:vertJc m:val="{1}"/>)",
                                        {isAbove ? "top" : "bot", isAbove ? "bot" : "top"}) +
                                Control(part.look) + "</m:groupChrPr>" + Element("e", part.rows[0]) + "</m:groupChr>";
        // A label goes to the side of the brace, outside it: limUpp for one above, limLow for one
        // below.
        if (part.rows[1].empty()) return xml;
        return FillXml("<m:{0}><m:e>{1}</m:e>{2}</m:{0}>",
                       {isAbove ? "limUpp" : "limLow", xml, Element("lim", part.rows[1])});
    }

    // The methods read rows by fixed index, without checking their number: a part needs all rows
    // of its kind, with the absent ones empty. Marked, Limits and Operator need three, Fraction,
    // Root and Brace two.
    std::string Part(const FormulaPart& part) const {
        switch (part.kind) {
            case Kind::Fraction:
                return "<m:f>" + Element("num", part.rows[0]) + Element("den", part.rows[1]) + "</m:f>";
            case Kind::Marked:
                return Marked(part);
            case Kind::Limits:
                return Limits(part);
            case Kind::Operator:
                return Operator(part);
            case Kind::Root:
                return Root(part);
            case Kind::Brackets:
                return Brackets(part);
            case Kind::Table:
                return Table(part);
            case Kind::Accent:
                return Accent(part);
            case Kind::Brace:
                return Brace(part);
            case Kind::LineAbove:
            case Kind::LineBelow:
                return FillXml(R"(<m:bar><m:barPr><m:pos m:val="{0}"/></m:barPr>{1}</m:bar>)",
                               {part.kind == Kind::LineAbove ? "top" : "bot", Element("e", part.rows[0])});
            default:
                return Text(part);
        }
    }

    const int64_t halfPoints_, highlight_;
};

}  // namespace

// An empty formula gives an empty m:oMath.
std::string FormulaXml(const FormulaRow& formula, double size, int64_t highlight) {
    return "<m:oMath>" + FormulaWriter(size, highlight).Row(formula) + "</m:oMath>";
}

}  // namespace rireriredor::exports
