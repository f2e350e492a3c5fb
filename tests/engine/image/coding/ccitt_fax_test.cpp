/*
 * Decodes fax data of each coding and compares the rows with a known picture, where a set bit is
 * black. The fixtures hold one picture in several codings, and Decode runs them with its width;
 * the other tests use random bytes, impossible sizes or codes spelled out as bits. In
 * DecodeCcittFax a negative k means Group 4, 0 means rows coded by themselves, and a positive k
 * means a mixture of both.
 */
#include "engine/image/coding/ccitt_fax.h"

#include <gtest/gtest.h>

#include "engine/cos/filters.h"
#include "platform/base/files.h"

namespace tavro {
namespace {

// One picture with runs of every code length in both colours, as other encoders write it.
constexpr uint32_t kColumns = 2700, kRows = 136;
// Rows are padded to whole bytes: 2700 pixels take 338 bytes, and the last 4 bits are left over.
constexpr size_t kRowBytes = (kColumns + 7) / 8;

// A file that can't be read marks the test as failed and gives empty data, because ASSERT_TRUE
// can't be used in a function that returns a value.
std::string Fixture(const std::string& name) {
    const std::optional<std::string> data = base::ReadWholeFile(std::string(TEST_DATA) + "/" + name);
    EXPECT_TRUE(data) << name;
    return data.value_or("");
}

std::string ExpectedPicture() {
    return InflateBuffer(Fixture("fax.bits.zz"));
}

std::string Decode(std::string_view data, int k, bool align, uint32_t rows = kRows) {
    std::vector<uint8_t> bits;
    EXPECT_TRUE(DecodeCcittFax(data, {k, kColumns, rows, align}, bits));
    return std::string(bits.begin(), bits.end());
}

TEST(CcittFax, EveryCodingGivesTheSamePicture) {
    const struct {
        const char* name;
        int k;
        bool align;
    } cases[] = {{"group4.fax", -1, false},
                 {"group4-aligned.fax", -1, true},
                 {"rows-with-eol.fax", 0, false},
                 {"rows-aligned.fax", 0, true},
                 {"mixed-eol-aligned.fax", 4, true}};
    const std::string expected = ExpectedPicture();
    ASSERT_EQ(expected.size(), kRowBytes * kRows);
    for (const auto& c : cases) {
        const std::string data = Fixture(c.name);
        // Comparing inside EXPECT_TRUE keeps a failure from printing two pictures of 45968 bytes
        // each.
        EXPECT_TRUE(Decode(data, c.k, c.align) == expected) << c.name;
        // More rows than there are: white.
        EXPECT_TRUE(Decode(data, c.k, c.align, kRows + 2) == expected + std::string(2 * kRowBytes, '\0')) << c.name;
    }
}

TEST(CcittFax, FindsTheNextRowBehindDamage) {
    const std::string expected = ExpectedPicture();
    std::string data = Fixture("rows-with-eol.fax");
    // Overwrites two bytes in the middle. The end-of-line codes let the decoder pick up the rows
    // again, so at most three may differ; at least one has to, or the damage would have tested
    // nothing.
    data.replace(data.size() / 2, 2, "\xFF\xFF");
    const std::string decoded = Decode(data, 0, false);
    size_t same = 0;
    for (size_t row = 0; row < kRows; ++row) {
        same += decoded.compare(row * kRowBytes, kRowBytes, expected, row * kRowBytes, kRowBytes) == 0;
    }
    EXPECT_GE(same, kRows - 3);
    EXPECT_LT(same, kRows);
    EXPECT_EQ(decoded.substr(0, 10 * kRowBytes), expected.substr(0, 10 * kRowBytes));
}

TEST(CcittFax, AnyBytesGiveAPicture) {
    // A constant start makes each run try the same bytes, so a failure can be repeated.
    uint32_t state = 7;
    for (int round = 0; round < 300; ++round) {
        std::string data(200, '\0');
        for (char& c : data) {
            state = state * 1664525 + 1013904223;
            // Few set bits make long codes and end-of-line codes.
            c = static_cast<char>(round % 2 ? state >> 24 : (state >> 24) & (state >> 16) & (state >> 8));
        }
        for (const int k : {-1, 0, 4}) {
            for (const uint32_t columns : {1u, 7u, 64u, 3000u}) {
                std::vector<uint8_t> bits;
                EXPECT_TRUE(DecodeCcittFax(data, {k, columns, 50, round % 3 == 0}, bits));
            }
        }
    }
}

TEST(CcittFax, RefusesImpossibleSizes) {
    std::vector<uint8_t> bits;
    EXPECT_FALSE(DecodeCcittFax("abc", {0, 0, 10, false}, bits));
    EXPECT_FALSE(DecodeCcittFax("abc", {0, 10, 0, false}, bits));
    // So many pixels would need about 2 to the power of 61 bytes, which must be refused before
    // memory is asked for.
    EXPECT_FALSE(DecodeCcittFax("abc", {-1, UINT32_MAX, UINT32_MAX, false}, bits));
    EXPECT_TRUE(bits.empty());
}

TEST(CcittFax, Group4TellsWhereItEnds) {
    const std::string data = Fixture("group4.fax");
    // DecodeCcittFax2D writes into the caller's memory, so the buffer needs its full size
    // beforehand. It returns the number of bytes it used, which must not include what follows the
    // picture.
    std::vector<uint8_t> bits(kRowBytes * kRows);
    EXPECT_EQ(DecodeCcittFax2D(data + "next", kColumns, kRows, bits.data(), kRowBytes), data.size());
    EXPECT_TRUE(std::string(bits.begin(), bits.end()) == ExpectedPicture());
}

TEST(CcittFax, ShortRowsAndStrayEndsOfLine) {
    const std::string eol = "000000000001", black = "010 1";  // a row of one pixel: changes at 0 and at the end
    // In the second case, white 0, black 1, white 1, black 1 gives 101, or A0, and white 1, black
    // 2 gives 011, or 60. In the last case two ends of line in a row finish the picture, so the
    // black row behind them is not read and the third row stays white.
    const struct {
        int k;
        uint32_t columns;
        std::string code;
        std::vector<uint8_t> rows;
    } cases[] = {
        {-1, 1, black + "1 1" + "011", {0x80, 0x80, 0}},
        {0,
         3,
         "00110101 010 000111 010"
         "000111 11"
         "1000",
         {0xA0, 0x60, 0}},  // no ends of line, no filling
        {-1, 1, eol + black + eol + "1 1" + eol + eol + black, {0x80, 0x80, 0}},
    };
    for (const auto& c : cases) {
        std::string data;
        int count = 0;
        for (const char bit : c.code) {
            if (bit == ' ') continue;
            if (count % 8 == 0) data += '\0';
            // Packs the digits from the highest bit down, so "010 1" becomes the byte 50 in
            // hexadecimal. A new zero byte is begun at every eighth digit, and spaces don't count.
            data.back() = static_cast<char>(data.back() | (bit - '0') << (7 - count++ % 8));
        }
        std::vector<uint8_t> bits;
        ASSERT_TRUE(DecodeCcittFax(data, {c.k, c.columns, 3, false}, bits));
        EXPECT_EQ(bits, c.rows) << c.code;
    }
}

}  // namespace
}  // namespace tavro
