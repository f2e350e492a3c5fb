/*
 * Pins the decimal text that doubles get in a general, a pattern and a fixed form, and how they
 * round to integers. The tables pair a value with its exact text, and a mismatch prints the value.
 * In all three text forms an infinity becomes a plain zero.
 */
#include "engine/cos/number_format.h"

#include <gtest/gtest.h>

#include <limits>

namespace tavro {
namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

TEST(NumberFormat, GeneralFormNeverWritesAnExponent) {
    const struct {
        double value;
        const char* text;
    } cases[] = {
        {0.1, "0.1"},
        {1234.5, "1234.5"},
        {-0.0, "0"},
        {612.0, "612"},
        {1.0 / 3, "0.333333333333333"},
        {2.0 / 3, "0.666666666666667"},
        {123456789012345.6, "123456789012346"},
        {0.0001, "0.0001"},
        {999999999999999.9, "1000000000000000"},
        {0.00001, "0.00001"},
        {-2.5e-7, "-0.00000025"},
        {6.123233995736766e-17, "0"},  // the cosine of 90 degrees
        {1e15, "1000000000000000"},
        {1.5e20, "150000000000000000000"},
        {kInfinity, "0"},
        {-kInfinity, "0"},
        {std::nan(""), "0"},
    };
    for (const auto& c : cases) EXPECT_EQ(FormatReal(c.value), c.text) << c.value;
}

// Each # is a decimal that may be left out, so 612.25 gets no zeros behind it. 0.125 is exact in
// binary and thus a true tie, which goes away from zero.
TEST(NumberFormat, PatternLimitsTheDecimals) {
    const struct {
        const char* pattern;
        double value;
        const char* text;
    } cases[] = {
        {"0.######", 0.5, "0.5"},
        {"0.######", 2.675, "2.675"},
        {"0.######", 1.0 / 3, "0.333333"},
        {"0.######", 612.25, "612.25"},
        {"0.######", 1e-9, "0"},
        {"0.######", 0.0000006, "0.000001"},
        {"0.######", -0.0000006, "-0.000001"},
        {"0.######", 0.9999999, "1"},
        {"0.######", 1e15, "1000000000000000"},
        {"0.######", 1e17, "100000000000000000"},
        {"0.######", 1e-20, "0"},
        {"0.######", -kInfinity, "0"},
        {"0.##", 1.005, "1"},  // the value lies just below
        {"0.##", 0.125, "0.13"},
    };
    for (const auto& c : cases) EXPECT_EQ(FormatRealPattern(c.pattern, c.value), c.text) << c.value;
}

// Here the decimals are always written. A minus sign stays only if a digit other than zero is
// left: -0.0004 loses it, -0.0006 keeps it.
TEST(NumberFormat, FixedDecimals) {
    const struct {
        double value;
        const char* text;
    } cases[] = {
        {2.5, "2.500"},
        {0, "0.000"},
        {1.0005, "1.000"},
        {-0.0004, "0.000"},
        {-0.0006, "-0.001"},
        {99.9996, "100.000"},
        {1e20, "100000000000000000000.000"},
        {kInfinity, "0.000"},
    };
    for (const auto& c : cases) EXPECT_EQ(FormatRealDecimals(c.value, 3), c.text) << c.value;
    EXPECT_EQ(FormatRealDecimals(7.5, 0), "8");
}

// Ties go to the even neighbour. Values beyond int64_t are clamped and NaN gives 0, since a plain
// cast of either is undefined.
TEST(NumberFormat, RoundingSaturates) {
    EXPECT_EQ(RoundToInt(0.5), 0);
    EXPECT_EQ(RoundToInt(1.5), 2);
    EXPECT_EQ(RoundToInt(-2.5), -2);
    EXPECT_EQ(TruncToInt(-1.7), -1);
    EXPECT_EQ(RoundToInt(1e30), std::numeric_limits<int64_t>::max());
    EXPECT_EQ(TruncToInt(-kInfinity), std::numeric_limits<int64_t>::min());
    EXPECT_EQ(RoundToInt(std::nan("")), 0);
}

}  // namespace
}  // namespace tavro
