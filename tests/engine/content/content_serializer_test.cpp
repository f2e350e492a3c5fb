/*
 * Writes parsed operands and whole contents back to text and compares the result, first for single
 * operands, then for content in which one operation is replaced.
 */
#include "engine/content/operators/content_serializer.h"

#include <gtest/gtest.h>

namespace tavro {
namespace {

TEST(ContentSerializer, WritesOperandsSoThatTheyReadBack) {
    const struct {
        const char *source, *written;
    } cases[] = {
        {"+12.0", "12"},
        {"-0", "0"},
        {"1.5e-7", "0.00000015"},
        {"<615C28620D>", "(a\\\\\\(b\\r)"},
        {"/A#20b#23#E4#2F", "/A#20b#23#E4#2F"},
        {"[(a)-120[]true null]", "[(a) -120 [] true null]"},
        {"<</K[/a/b]/L<</M false>>>>", "<</K [/a /b] /L <</M false>>>>"},
    };
    const auto written = [](const std::string& source) {
        return SerializeOperand(ParseContentOps(source + " op")->ops.at(0).operands[0]);
    };
    for (const auto& c : cases) {
        EXPECT_EQ(written(c.source), c.written);
        // Written text must read back to itself, or content would change a little with each round.
        EXPECT_EQ(written(c.written), c.written);
    }
}

TEST(ContentSerializer, WritesWhatIsUnchangedFromItsSource) {
    const std::string text = "%a\r\n1.50 w(x)Tj/P<</A(\\101)>>BDC BI/W 1/H 1/IM true ID \x80 EI 5 odd ] [";
    const auto content = ParseContentOps(text);
    EXPECT_EQ(SerializeContentOps(*content, {}), text);

    // Its neighbours must not run into what takes an operation's place.
    const PsrOp& shown = content->ops[1];
    // The replaced (x)Tj is 5 characters long and directly follows a w, so a blank goes ahead of
    // the new text; the slash behind it needs none.
    const ContentChange change{shown.start, shown.end, SerializeOperation({1, -0.5}, PsrOperator::MoveText)};
    EXPECT_EQ(SerializeContentOps(*content, {&change, 1}), std::string(text).replace(shown.start, 5, " 1 -0.5 Td"));
}

}  // namespace
}  // namespace tavro
