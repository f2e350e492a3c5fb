/*
 * Pins down parsing and formatting of numbers: text is refused unless all of it is a number in
 * range, and what is formatted has no exponent and no negative zero.
 */
#include "platform/base/numbers.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

using namespace base;

TEST(Numbers, TheWholeTextHasToBeTheNumber) {
    EXPECT_EQ(ParseReal("-12.50"), -12.5);
    EXPECT_EQ(ParseReal("+.5"), 0.5);
    EXPECT_EQ(ParseReal("7."), 7.0);
    // The last one is well formed but overflows a double, so it is refused instead of becoming
    // infinity.
    for (const char* bad : {"", "+", "+-1", "1 ", " 1", "1,5", "0x10", "nan", "inf", "1e999"}) {
        EXPECT_FALSE(ParseReal(bad)) << bad;
    }
    EXPECT_EQ(ParseInteger("+42"), 42);
    EXPECT_EQ(ParseInteger("-9223372036854775808"), std::numeric_limits<int64_t>::min());
    for (const char* bad : {"", "4.0", "9223372036854775808", "+-1"}) EXPECT_FALSE(ParseInteger(bad)) << bad;
}

TEST(Numbers, FormatsWithoutExponentOrNegativeZero) {
    EXPECT_EQ(FormatFixed(1.005, 2), "1.00");  // the value lies just below
    EXPECT_EQ(FormatFixed(-0.001, 2), "0.00");
    // A tie goes to the even neighbour, here -2 and not -3.
    EXPECT_EQ(FormatFixed(-2.5, 0), "-2");
    // 301 digits, the point and one decimal make 303 characters.
    EXPECT_EQ(FormatFixed(1e300, 1).size(), 303u);
    EXPECT_EQ(FormatShortest(0.1), "0.1");
    EXPECT_EQ(FormatShortest(-0.0), "0");
    EXPECT_EQ(FormatShortest(1e-7), "0.0000001");
    EXPECT_EQ(FormatShortest(1e21), "1000000000000000000000");
    for (double value : {std::numeric_limits<double>::denorm_min(), std::numeric_limits<double>::max(), 1.0 / 3}) {
        EXPECT_EQ(ParseReal(FormatShortest(value)), value);
    }
    EXPECT_EQ(FormatShortest(std::numeric_limits<double>::infinity()), "0");
}

}  // namespace
