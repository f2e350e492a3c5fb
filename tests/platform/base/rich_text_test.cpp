/*
 * Compares rich text with what a reader would see: white space collapses, blocks and breaks become
 * newlines, and markup that is cut off gives an empty string.
 */
#include "platform/base/rich_text.h"

#include <gtest/gtest.h>

namespace base {
namespace {

TEST(RichText, ReadsAsItIsSeen) {
    // A paragraph with only a break counts as an empty line, which puts two newlines between b and
    // c.
    const std::pair<std::u16string, std::u16string> cases[] = {
        {u"<p>Do <b>not</b> delete this line.</p><p>Ask first.</p>", u"Do not delete this line.\nAsk first."},
        {u"\n  <p>\n    one\n    <i>two</i> </p>\n  <p>three</p>\n", u"one two\nthree"},
        {u"a<br/>b<br/><br/>c", u"a\nb\n\nc"},
        {u"<p>a<br/></p><p/><div><p>b</p></div><p><br/></p>c", u"a\n\nb\n\nc"},
        {u"a<p>b</p>c", u"a\nb\nc"},
        {u"<span>a</span><span> </span><span>b</span>", u"a b"},
        {u" &lt;&amp; ", u"<&"},
        {u"<p>cut", u""}};
    for (const auto& [source, text] : cases) EXPECT_EQ(PlainTextOfRichText(u"<body>" + source + u"</body>"), text);
}

}  // namespace
}  // namespace base
