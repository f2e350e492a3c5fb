/*
 * Checks conversions between bytes and UTF-16. DecodeUtf8 puts U+FFFD for broken bytes, while
 * DecodePath keeps them in a form from which EncodeUtf8 restores the exact file name.
 */
#include "platform/base/text.h"

#include <gtest/gtest.h>

namespace {

using namespace base;
using namespace std::string_literals;

TEST(Text, ConvertsWithoutLosingBrokenText) {
    // Each row must hold in both directions. The lone surrogate D800 becomes ED A0 80, which
    // strict UTF-8 forbids but which loses nothing.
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
    EXPECT_EQ(DecodeUtf8("caf\xE9.pdf"), u"caf\uFFFD.pdf");
    EXPECT_EQ(DecodeUtf8("\xC0\x80"), u"\0"s);
    EXPECT_EQ(Utf16ToUtf8(nullptr, 5), "");
    EXPECT_EQ(Utf8CStringToWide(nullptr), u"");
}

TEST(Text, GivesBackEveryFileName) {
    // A byte that is not UTF-8 becomes the lone surrogate 0xDC00 plus the byte, so E9 gives DCE9.
    EXPECT_EQ(DecodePath("/tmp/caf\xE9.pdf"), u"/tmp/caf\xDCE9.pdf"s);
    EXPECT_EQ(DecodePath("/tmp/caf\xC3\xA9 \xF0\x9F\x98\x80.pdf"), u"/tmp/café \U0001F600.pdf");
    // Latin-1 and Shift-JIS; what is cut short, too long, half a pair or beyond Unicode.
    for (const std::string name : {"\xE9t\xE9", "\x83\x65\x83\x58\x83\x67", "\xE2\x82", "\xF0\x9F\x98", "\xC0\xAF",
                                   "\xE0\x80\xAF", "\xED\xA0\xBD\xED\xB8\x80", "\xED\xA0\xBD\xB8", "\xED\xB2\x80",
                                   "\xF4\x90\x80\x80", "\xF7\xBF\xBF\xBF", "\xFF\xFE"}) {
        EXPECT_EQ(EncodeUtf8(DecodePath(name)), name);
        // With valid text around it, a broken sequence must not swallow the bytes that follow.
        EXPECT_EQ(EncodeUtf8(DecodePath('a' + name + "b\xC3\xA9" + name)), 'a' + name + "b\xC3\xA9" + name);
    }
}

TEST(Text, DecodesPdfTextUpToItsEnd) {
    // After the mark FE FF come big-endian pairs: 00 41, 20 AC, and then 00 00, which ends the
    // text before the B.
    EXPECT_EQ(DecodePdfTextBytes("\xFE\xFF\0A\x20\xAC\0\0\0B"s), u"A\u20AC");
    EXPECT_EQ(DecodePdfTextBytes("A\xE9\0B"s), u"A\u00E9");
    // The odd byte at the end is dropped.
    EXPECT_EQ(DecodePdfTextBytes("\xFE\xFF\0A\x20"s), u"A");
    EXPECT_EQ(DecodePdfTextBytes(""), u"");
}

}  // namespace
