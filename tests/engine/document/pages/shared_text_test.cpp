/*
 * Checks that a text built from an earlier one reuses the parts that did not change and still
 * reads back exactly.
 */
#include "engine/document/pages/shared_text.h"

#include <gtest/gtest.h>

#include <set>

namespace tavro {
namespace {

TEST(SharedText, KeepsOnceWhatIsEqual) {
    std::string plan;
    for (int i = 0; i < 100'000; ++i) plan += std::to_string(i * 7919 % 1000) + " 5 m 9 9 l S\n";
    std::string moved = plan;
    // One character becomes nine, so all that follows shifts by eight; parts cut at fixed places
    // would no longer match.
    moved.replace(plan.size() / 2, 1, "12345.678");
    const SharedText before(plan, {}), after(moved, before);
    EXPECT_TRUE(before.Text() == plan && after.Text() == moved);

    const std::set<SharedText::Part> known(before.Parts().begin(), before.Parts().end());
    size_t bytes = 0;
    for (const SharedText::Part& part : after.Parts()) bytes += known.count(part) ? 0 : part->size();
    EXPECT_GT(bytes, 0u);
    EXPECT_LT(bytes, plan.size() / 4);

    // A million characters without a line end, so no line break can serve as a place to cut.
    const std::string oneLine(1'000'000, '0');
    EXPECT_EQ(SharedText(oneLine, after).Text(), oneLine);
    EXPECT_EQ(SharedText("", after).Text(), "");
}

}  // namespace
}  // namespace tavro
