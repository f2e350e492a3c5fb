/*
 * Sorts a reversed list of paths with ComesBefore and expects the listed order back, so that list
 * is the specification.
 */
#include "platform/base/natural_order.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

namespace base {
namespace {

TEST(NaturalOrder, IsThatOfPeople) {
    // Digit runs compare by value: 2 comes before 010 and 010 before 11, though as plain text 010
    // would lead.
    const std::vector<std::u16string> ordered = {u"/in/Doc.pdf",     u"/in/doc (1).pdf",  u"/in/Report 1.5.pdf",
                                                 u"/in/Scan",        u"/in/Scan.JPG",     u"/in/Scan.pdf",
                                                 u"/in/scan 2.pdf",  u"/in/Scan 010.pdf", u"/in/Scan 10 b.pdf",
                                                 u"/in/Scan 11.pdf", u"/out.d/a"};
    std::vector<std::u16string> names(ordered.rbegin(), ordered.rend());
    std::ranges::sort(names, ComesBefore);
    EXPECT_EQ(names, ordered);
}

}  // namespace
}  // namespace base
