/*
 * Parses PDF functions of the sampled, exponential, stitching and PostScript types and compares
 * their results with values worked out by hand. Most tests build an object from text, pass it
 * through ParsePdfFunction and Evaluate, and end in ExpectNear; the PostScript ones mostly call
 * NewPostScript directly. Two failures are kept apart: a description that is refused gives a null
 * function, while one that is accepted but can't be computed gives no values.
 */
#include "engine/image/functions/pdf_function.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "pdf_objects.h"

namespace tavro {
namespace {

using Values = std::vector<double>;

Values Evaluate(const std::shared_ptr<const PdfFunction>& function, const Values& in) {
    // The mark -999 keeps a refused function distinct from one that returns no values, which some
    // cases expect.
    if (!function) return {-999};
    double out[PdfFunction::kMaxOutputs];
    const int count = function->Evaluate(in, out);
    return Values(out, out + count);
}

void ExpectNear(const Values& actual, const Values& expected, const std::string& what) {
    // The assertion leaves this helper before the loop could read past the shorter list, but the
    // test that called it goes on.
    ASSERT_EQ(actual.size(), expected.size()) << what;
    for (size_t i = 0; i < actual.size(); ++i) EXPECT_NEAR(actual[i], expected[i], 1e-6) << what << " value " << i;
}

TEST(PdfFunctionTest, EvaluatesDescriptions) {
    struct Case {
        const char* dictionary;
        std::string data;  // empty: no stream
        Values in, out;
    };
    const std::string ramp("\x00\x80\xFF", 3);
    // The first input varies fastest, so in this table of two by two the value equals the first
    // input and the second has no effect.
    const std::string square("\x00\xFF\x00\xFF", 4);
    // Some cases traced: input 7 without a Domain still gives 2, so it was held to 1 first. In the
    // stitching case 0.25 is halfway through the first part and becomes 0.5. In the ramp of three
    // samples 0.25 lies halfway between 0 and 128, hence 64 / 255. Four-bit samples 0F F0 are the
    // pairs (0, 1) and (1, 0), a quarter of the way between which is (0.25, 0.75). A stitching
    // part that is no function spoils its own range and not the others.
    const Case cases[] = {
        {"<</FunctionType 2/Domain[0 1]/C0[0 0 0]/C1[1]/N 1>>", "", {0.25}, {0.25, 0, 0}},
        {"<</FunctionType 2/Domain[0 1]/N 2>>", "", {0.5}, {0.25}},
        {"<</FunctionType 2/Domain[0 1]/Range[0 0.5]/N 1>>", "", {1}, {0.5}},
        {"<</FunctionType 2/N 1/C1[2]>>", "", {7}, {2}},
        // A value on a bound belongs to the part on its right.
        {"<</FunctionType 3/Domain[0 1]/Bounds[0.5]/Encode[0 1 1 0]/Functions[<</FunctionType 2/N 1>>"
         "<</FunctionType 2/N 1/C1[10]>>]>>",
         "",
         {0.5},
         {10}},
        {"<</FunctionType 3/Domain[0 1]/Bounds[0.5]/Encode[0 1 1 0]/Functions[<</FunctionType 2/N 1>>"
         "<</FunctionType 9>>]>>",
         "",
         {0.25},
         {0.5}},
        {"<</FunctionType 3/Domain[0 1]/Bounds[0.5]/Encode[0 1 1 0]/Functions[<</FunctionType 2/N 1>>"
         "<</FunctionType 9>>]>>",
         "",
         {0.75},
         {}},
        {"<</FunctionType 0/Domain[0 1]/Range[0 1]/Size[3]/BitsPerSample 8>>", ramp, {0.5}, {128 / 255.0}},
        {"<</FunctionType 0/Domain[0 1]/Range[0 1]/Size[3]/BitsPerSample 8>>", ramp, {0.25}, {64 / 255.0}},
        {"<</FunctionType 0/Domain[0 1]/Range[0 1]/Decode[1 0]/Size[3]/BitsPerSample 8>>", ramp, {2}, {0}},
        {"<</FunctionType 0/Domain[0 1 0 1]/Range[0 1]/Size[2 2]/BitsPerSample 8>>", square, {0.25, 0.7}, {0.25}},
        {"<</FunctionType 0/Domain[0 1]/Range[0 1 0 1]/Size[2]/BitsPerSample 4>>", "\x0F\xF0", {0.25}, {0.25, 0.75}},
        {"<</FunctionType 4/Domain[0 1]/Range[0 1 0 1]>>", "{dup 1 exch sub}", {0.25}, {0.25, 0.75}},
    };
    for (const Case& c : cases) {
        // Sampled and PostScript functions carry their data in a stream, and the other types are
        // bare dictionaries.
        const IPtr<IPdfObj> object =
            c.data.empty() ? test::Parse(c.dictionary) : IPtr<IPdfObj>(test::Stream(c.dictionary, c.data));
        ExpectNear(Evaluate(ParsePdfFunction(ObjectSource(), object), c.in), c.out, c.dictionary);
    }
}

// As press colours of many inks have it: the first ink alone makes the value.
TEST(PdfFunctionTest, TakesAnyNumberOfSampledInputs) {
    constexpr size_t kInputs = 12;
    std::string domain, size, samples;
    for (size_t i = 0; i < kInputs; ++i) domain += "0 1 ", size += "2 ";
    // Two samples for each of 12 inputs make 4096 bytes. Bit 0 of the index belongs to the first
    // input, so the samples alternate between 0 and 255.
    for (size_t i = 0; i < size_t{1} << kInputs; ++i) samples += i & 1 ? '\xFF' : '\0';
    const auto function = ParsePdfFunction(
        ObjectSource(),
        test::Stream("<</FunctionType 0/Range[0 1]/BitsPerSample 8/Domain[" + domain + "]/Size[" + size + "]>>",
                     samples));
    for (const double tint : {0.0, 0.25, 1.0}) {
        Values inks(kInputs, 1);
        inks[0] = tint;
        ExpectNear(Evaluate(function, inks), {tint}, "whole tints beside it");
        // Now the other eleven inputs lie between samples too. Neighbours along their axes are
        // equal, so the weights must still add up to the plain tint.
        std::fill(inks.begin() + 1, inks.end(), 0.4);
        ExpectNear(Evaluate(function, inks), {tint}, "tints between the samples");
    }
}

TEST(PdfFunctionTest, FollowsReferencesToSingleNumbers) {
    ObjectTable table;
    // Objects are numbered from 1 in the order they are appended. The number 2 serves as type,
    // exponent and end value at once: 2 * 0.5 * 0.5 is 0.5.
    table.Append(NewPdfInt(2));
    table.Append(test::Parse("<</FunctionType 1 0 R/N 1 0 R/C1[1 0 R]>>"));
    ExpectNear(Evaluate(ParsePdfFunction(ObjectSource(&table), NewPdfRef(2, 0)), {0.5}), {0.5}, "indirect");
}

TEST(PdfFunctionTest, RefusesWhatIsNoFunction) {
    const ObjectSource source;
    EXPECT_FALSE(ParsePdfFunction(source, nullptr));
    // The samples would stand in a stream, and this is a bare dictionary.
    EXPECT_FALSE(ParsePdfFunction(source, test::Parse("<</FunctionType 0/Size[2]/BitsPerSample 8>>")));
    for (const char* broken : {"<</FunctionType 0/Domain[0 1]/Size[0]/BitsPerSample 8>>",
                               "<</FunctionType 0/Domain[0 1]/Size[2 2]/BitsPerSample 8>>",
                               "<</FunctionType 0/Domain[0 1]/Size[2]/BitsPerSample 63>>"}) {
        EXPECT_FALSE(ParsePdfFunction(source, test::Stream(broken, "ab"))) << broken;
    }
}

// A stitching function that names itself many times over must not grow into a tree of all its paths.
TEST(PdfFunctionTest, EndsOnSelfReference) {
    ObjectTable table;
    std::string parts;
    // Following each path would mean 50 calls at the first level and over 300 million at the
    // fifth.
    for (int i = 0; i < 50; ++i) parts += "1 0 R ";
    table.Append(test::Parse("<</FunctionType 3/Domain[0 1]/Bounds[]/Encode[0 1]/Functions[" + parts + "]>>"));
    // The empty result, not -999, says that the function is accepted and then yields nothing.
    EXPECT_EQ(Evaluate(ParsePdfFunction(ObjectSource(&table), NewPdfRef(1, 0)), {0.5}), Values());
}

TEST(PdfFunctionTest, RunsPostScript) {
    // The less obvious rules held here: operator names may be in capitals, unknown words are
    // skipped, and dividing by zero gives 0. A half rounds to the even neighbour, idiv cuts
    // towards zero, and mod takes the sign of the dividend. Angles run from 0 to 360, so -1 over 0
    // is 270. The program is the first braced block outside a comment. In the last case the
    // quotient would not fit 64 bits, and it must still come out positive.
    const struct {
        const char* program;
        Values in, out;
    } cases[] = {
        {"{ pop 2 3 add }", {0}, {5}},
        {"{ pop 1 2 ADD }", {0}, {3}},
        {"{ 0 div }", {1}, {0}},
        {"{ sqrt }", {-1}, {0}},
        {"{ round }", {2.5}, {2}},
        {"{ round }", {3.5}, {4}},
        {"{ -2 idiv }", {7}, {-3}},
        {"{ 2 mod }", {-7}, {-1}},
        {"{ 0 atan }", {-1}, {270}},
        {"{ not }", {4}, {0}},
        {"{ 2 3 3 1 roll }", {1}, {3, 1, 2}},
        {"{ 2 3 3 -1 roll }", {1}, {2, 3, 1}},
        {"{ 2 3 2 copy }", {1}, {1, 2, 3, 2, 3}},
        {"{ 2 3 1 index }", {1}, {1, 2, 3, 2}},
        {"{ 0.5 gt { 5 } if }", {0.6}, {5}},
        {"{ 0.5 gt { 5 } { 6 } ifelse }", {0.4}, {6}},
        {"{ dup 0 gt { dup 1 gt { pop 3 } { pop 2 } ifelse } { pop 1 } ifelse 7 }", {0.5}, {2, 7}},
        {"% a comment { 9 }\nxyz { pop 1 } { 2 }", {0}, {1}},
        {"{ unknown -8 bitshift }", {256}, {1}},
        {"}", {0.25, 0.75}, {0.25, 0.75}},
        {"{ 9e99 cvi pop }", {1}, {1}},
        {"{ -9223372036854775808 -1 idiv exch pop 0 gt }", {1}, {1}},
    };
    for (const auto& c : cases) {
        const Values domain = {-1000, 1000, -1000, 1000};
        // Each input takes one pair from the domain, so a case can have two inputs at most. The
        // empty range leaves the number of outputs to what remains on the stack.
        ExpectNear(Evaluate(PdfFunction::NewPostScript(
                                {domain.begin(), domain.begin() + 2 * static_cast<int>(c.in.size())}, {}, c.program),
                            c.in),
                   c.out, c.program);
    }
}

TEST(PdfFunctionTest, PostScriptKeepsWithinItsStack) {
    std::string doubling = "{ ";
    // Each copy doubles the stack: 1, 2, 4 and so on, which would reach 2097152 values after 21
    // steps. The program has to give up with no output instead.
    for (int i = 1; i <= 1 << 20; i *= 2) doubling += std::to_string(i) + " copy ";
    double out[4];
    EXPECT_EQ(PdfFunction::NewPostScript({0, 1}, {0, 1}, doubling + "}")->Evaluate(Values{1}, out), 0);
    // Blocks nested this deep would exhaust the call stack of a parser that calls itself without a
    // limit.
    EXPECT_EQ(PdfFunction::NewPostScript({0, 1}, {0, 1}, std::string(100000, '{'))->Evaluate(Values{1}, out), 0);
}

TEST(PdfFunctionTest, LongDescriptionsAreWhole) {
    ObjectTable table;
    table.Append(test::Parse("<</FunctionType 2/N 1/C0[0.25]/C1[0.75]>>"));
    std::string parts, bounds, program = "{";
    for (int i = 1; i <= 3000; ++i) {
        parts += "1 0 R ";
        // Parts outnumber bounds by one, so 3000 parts take the bounds 1 to 2999.
        if (i < 3000) bounds += std::to_string(i) + " ";
        program += "1 add ";
    }
    const auto stripes =
        test::Parse("<</FunctionType 3/Domain[0 3000]/Bounds[" + bounds + "]/Functions[" + parts + "]>>");
    // 2999.5 is the middle of the last part, and 0.25 + 0.5 * 0.5 is 0.5. If the lists were cut
    // short, that part would be missing.
    ExpectNear(Evaluate(ParsePdfFunction(ObjectSource(&table), stripes), {2999.5}), {0.5}, "stripes");
    // Each of the 3000 additions counts in the sum, so a program cut short would show in the
    // result.
    ExpectNear(Evaluate(PdfFunction::NewPostScript({0, 1}, {}, program + "}"), {0}), {3000}, "program");
}

}  // namespace
}  // namespace tavro
