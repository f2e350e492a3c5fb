/*
 * Checks how text from elsewhere is made fit to be shown. OneLine brings it into a single line of
 * limited length, while WithOwnLinesOnly leaves the line feeds and tabs of a message and flattens
 * other breaks.
 */
#include "platform/base/foreign_text.h"

#include <gtest/gtest.h>

#include "platform/base/text.h"

namespace {

using namespace base;

TEST(ForeignText, StaysInItsLineAndHidesNothing) {
    // Runs of white space and breaks shrink to one space, and U+202E, which would show "fdp.exe"
    // backwards, goes. U+200C and U+200D stay, as Persian words and joined emoji need them.
    const std::pair<std::u16string, std::u16string> cases[] = {
        {u"Ann\n\nSHA-256 fingerprint:\r\n1111", u"Ann SHA-256 fingerprint: 1111"},
        {u"a.pdf\u2028Saved.\u2029\u0085\vOK", u"a.pdf Saved. OK"},
        {u"invoice\u202Efdp.exe", u"invoicefdp.exe"},
        {u"offer.pdf" + std::u16string(300, u'\u2003') + u".exe", u"offer.pdf .exe"},
        {u"\u0645\u06CC\u200C\u062E\u0648\u0627\u0647\u0645 \U0001F469\u200D\U0001F4BB",
         u"\u0645\u06CC\u200C\u062E\u0648\u0627\u0647\u0645 \U0001F469\u200D\U0001F4BB"},
        {u" \t\u200B\n", u""}};
    for (const auto& [text, line] : cases) EXPECT_EQ(OneLine(text), line) << EncodeUtf8(text);
}

TEST(ForeignText, KeepsTheEndOfALongName) {
    // The second letter takes two UTF-16 units, so a cut could fall inside it.
    for (const std::u16string letter : {u"a", u"\U0001F600"}) {
        std::u16string name;
        while (name.size() < 5000) name += letter;
        const std::u16string line = OneLine(name + u".exe");
        EXPECT_LE(line.size(), kLongestInLine);
        EXPECT_TRUE(line.starts_with(letter) && line.ends_with(letter + u".exe"));
        // Half a surrogate pair would not survive the way through UTF-8.
        EXPECT_EQ(DecodeUtf8(EncodeUtf8(line)), line) << "a character is cut";
    }
}

TEST(ForeignText, MessagesKeepTheirOwnLines) {
    EXPECT_EQ(WithOwnLinesOnly(u"Save a\u2028b\u202E?\n\nYes\tor\rno"), u"Save a b?\n\nYes\tor no");
}

}  // namespace
