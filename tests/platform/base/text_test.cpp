#include "platform/base/text.h"

#include <gtest/gtest.h>

namespace {

using namespace base;
using namespace std::string_literals;

TEST(Text, ConvertsWithoutLosingBrokenText) {
    const struct {
        std::u16string wide;
        std::string bytes;
    } rows[] = {
        {u"Aé€", "A\xC3\xA9\xE2\x82\xAC"},
        {u"\U0001F600", "\xF0\x9F\x98\x80"},
        {std::u16string(1, 0xD800) + u"x", "\xED\xA0\x80x"},
        {u"a\0b"s, "a\0b"s},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(EncodeUtf8(row.wide), row.bytes);
        EXPECT_EQ(DecodeUtf8(row.bytes), row.wide);
    }
    EXPECT_EQ(DecodeUtf8("A\xC3"), u"A\uFFFD");
    EXPECT_EQ(DecodeUtf8("\x80"
                         "A\xFF"),
              u"\uFFFDA\uFFFD");
    EXPECT_EQ(DecodeUtf8("\xC0\x80"), u"\0"s);
    EXPECT_EQ(Utf16ToUtf8(nullptr, 5), "");
    EXPECT_EQ(Utf8CStringToWide(nullptr), u"");
}

TEST(Text, DecodesPdfTextUpToItsEnd) {
    EXPECT_EQ(DecodePdfTextBytes("\xFE\xFF\0A\x20\xAC\0\0\0B"s), u"A\u20AC");
    EXPECT_EQ(DecodePdfTextBytes("A\xE9\0B"s), u"A\u00E9");
    EXPECT_EQ(DecodePdfTextBytes("\xFE\xFF\0A\x20"s), u"A");
    EXPECT_EQ(DecodePdfTextBytes(""), u"");
}

}  // namespace
