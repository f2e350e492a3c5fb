/*
 * Reads short pieces of PDF content with ParseContentOps and compares what comes out with expected
 * results. The first test prints whole contents through the two Describe functions: one walks the
 * operations, the other prints a single operand and calls itself for the items of arrays and
 * dictionaries. The other tests look directly at the bytes of inline images, the source text of
 * operations, and input that is too long or too deep.
 */
#include "engine/content/operators/content_ops.h"

#include <gtest/gtest.h>

namespace tavro {
namespace {

// An operation in a short form: "cm 1 0 0 1 50 50", "TJ [(a) -120 (b)]", with its MCID behind a "#".
void Describe(const PsrOperand& operand, std::string& out) {
    switch (operand.kind) {
        case PsrOperandKind::Number: {
            // std::to_string writes six decimals, so 0.5 comes as 0.500000 and is cut to 0.5. For
            // 50.000000 the zeros go as far as the point, which protects the zero of 50 itself,
            // and then the point goes too.
            std::string number = std::to_string(operand.Number());
            number.erase(number.find_last_not_of('0') + 1);
            if (number.back() == '.') number.pop_back();
            out += number;
            break;
        }
        case PsrOperandKind::String:
            out.append("(").append(operand.Text()).append(")");
            break;
        case PsrOperandKind::Name:
            out.append("/").append(operand.Text());
            break;
        case PsrOperandKind::Boolean:
            out += operand.Bool() ? "true" : "false";
            break;
        case PsrOperandKind::Null:
            out += "null";
            break;
        case PsrOperandKind::Array:
        case PsrOperandKind::Dictionary: {
            // The items of a dictionary are one flat row of keys and values in turn, so the same
            // loop serves both kinds.
            out += operand.kind == PsrOperandKind::Array ? '[' : '{';
            for (const PsrOperand& item : operand.Items()) {
                if (&item != operand.Items().data()) out += ' ';
                Describe(item, out);
            }
            out += operand.kind == PsrOperandKind::Array ? ']' : '}';
        }
    }
}

std::string Describe(const PsrContent& content) {
    std::string out;
    for (const PsrOp& op : content.ops) {
        if (!out.empty()) out += " | ";
        out += content.Keyword(op);
        for (const PsrOperand& operand : op.operands) {
            out += ' ';
            Describe(operand, out);
        }
        // A negative mcid means that the operation has none, while 0 is a valid MCID.
        if (op.mcid >= 0) out += " #" + std::to_string(op.mcid);
    }
    return out;
}

TEST(ContentOps, ReadsOperationsAsWritten) {
    // Only a whole number right in the property dictionary counts as MCID, neither 3.0 nor one
    // nested deeper. Operands with no operator behind them and a string that never closes give no
    // operation; an unknown keyword such as x keeps its operands.
    const struct {
        const char* text;
        const char* expected;
    } cases[] = {
        {"", ""},
        {"1 0 0 1 50 50 cm", "cm 1 0 0 1 50 50"},
        {"[(a) -120 (b)]TJ", "TJ [(a) -120 (b)]"},
        {"/Span <</MCID 3 /Lang (en)>> BDC EMC", "BDC /Span {/MCID 3 /Lang (en)} #3 | EMC"},
        {"/Span <</MCID 3.0>> BDC", "BDC /Span {/MCID 3}"},
        {"/Span <</A <</MCID 5>>>> BDC", "BDC /Span {/A {/MCID 5}}"},
        {"10 20 m > 30 40 l", "m 10 20 | l 30 40"},  // a stray byte does not cost the rest of the page
        {"1 2 3", ""},
        {"<48656C6C 6F>Tj (a\\(\\101\\\nb\\)(c))'", "Tj (Hello) | ' (a(Ab)(c))"},
        {"0.5w .5 -.25 --3 5-3 1.2.3 1e-2 +7 x", "w 0.5 | x 0.5 -0.25 -3 5 1.2 0.01 7"},
        {"/A#20B gs % a comment (with brackets\n0 g", "gs /A B | g 0"},
        {"q/Fm0 Do Q ] >> f* F", "q | Do /Fm0 | Q | f* | F"},
        {"(open", ""},
    };
    for (const auto& c : cases) EXPECT_EQ(Describe(*ParseContentOps(c.text)), c.expected) << c.text;
}

TEST(ContentOps, FindsTheEndOfInlineImages) {
    // Holds an EI between blanks, so ending at the first such EI would leave just two bytes of
    // data.
    const std::string jpeg = "\xFF\xD8 EI \x01\x02";
    const struct {
        std::string text, data;
    } cases[] = {
        {"BI /W 2 /H 1 /BPC 8 /CS /G ID ab EI Q", "ab"},
        {"BI /W 4 /H 1 /BPC 8 /CS /G ID  EI  EI Q", " EI "},  // the size is known
        {"BI /W 2 /H 1 /BPC 8 /CS /G ID abEI Q", "ab"},       // no blank before EI
        {"BI /W 2 /H 1 /F /DCT ID " + jpeg + " EI Q", jpeg},  // EI by chance, more data behind it
        {"BI /W 2 /H 1 /F [/A85 /Fl] ID abEI\nEI x~>EI Q", "abEI\nEI x~>"},
        {"BI /W 2 /H 1 /F /Fl ID xEIx yEI\nQ", "xEIx y"},
    };
    for (const auto& c : cases) {
        const auto content = ParseContentOps(c.text);
        // One operation for the image and one for Q. The checks below index both, hence the
        // assertion.
        ASSERT_EQ(content->ops.size(), 2u) << c.text;
        EXPECT_EQ(content->ops[0].operands[1].Text(), c.data) << c.text;
        EXPECT_EQ(content->ops[1].op, PsrOperator::Restore) << c.text;
    }
}

TEST(ContentOps, InlineImageBecomesAnImageObject) {
    const auto content =
        ParseContentOps("BI /W 2/H 1/BPC 8/CS[/I/RGB 1 <000000FFFFFF>]/F[/A85]/DP[null]/IM false ID !!~> EI");
    ASSERT_EQ(content->ops.size(), 1u);
    const auto image = InlineImageObject(content->ops[0]);
    EXPECT_EQ(GetIntOr(image->Get("Width"), 0), 2);
    const auto space = AsArray(image->Get("ColorSpace"));
    ASSERT_TRUE(space);
    EXPECT_EQ(GetNameStr(space->Get(0)), "Indexed");
    EXPECT_EQ(GetNameStr(space->Get(1)), "DeviceRGB");
    EXPECT_EQ(GetNameStr(AsArray(image->Get("Filter"))->Get(0)), "ASCII85Decode");
    // The names are written out in full, but the data stays encoded as it stood between ID and EI.
    EXPECT_EQ(StreamBytes(image).View(), "!!~>");
}

// Page editing puts unchanged operations back as they were.
TEST(ContentOps, SourceSpansCoverWholeOperations) {
    const std::string text =
        "q 1  0 0 1 5 5 cm\n% note\n/P <</MCID 0>>BDC [(a\\051) 3]TJ BI /W 1/H 1/BPC 8/CS/G ID x EI Q";
    const auto content = ParseContentOps(text);
    const char* expected[] = {
        "q", "1  0 0 1 5 5 cm", "/P <</MCID 0>>BDC", "[(a\\051) 3]TJ", "BI /W 1/H 1/BPC 8/CS/G ID x EI", "Q"};
    ASSERT_EQ(content->ops.size(), std::size(expected));
    // A span runs from the first operand to the end of the operator and leaves out the blanks and
    // the comment between operations.
    for (size_t i = 0; i < std::size(expected); ++i) EXPECT_EQ(content->Source(content->ops[i]), expected[i]);
    EXPECT_EQ(content->Source(content->ops[3].operands[0].Items()[0]), "(a\\051)");
}

TEST(ContentOps, EndlessOperandsEndTheText) {
    std::string text = "1 g ";
    // These are more operands than one operation may gather. Reading stops there, so x never
    // becomes an operation and just the 1 g is left.
    for (int i = 0; i < 3'000'000; ++i) text += "1 ";
    EXPECT_EQ(ParseContentOps(text + "x")->ops.size(), 1u);
}

TEST(ContentOps, DeepNestingIsCut) {
    const auto content = ParseContentOps(std::string(1'000'000, '[') + "1" + std::string(1'000'000, ']') + " x 1 g");
    // Both x and 1 g behind the brackets are still found: the cut costs nested operands, not the
    // rest of the text.
    ASSERT_EQ(content->ops.size(), 2u);
    EXPECT_EQ(content->ops[1].op, PsrOperator::FillGray);
}

}  // namespace
}  // namespace tavro
