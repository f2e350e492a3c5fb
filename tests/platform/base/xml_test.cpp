/*
 * Checks the XML reader and writer on small documents: structure, entities, encodings, error texts
 * and escaping. ParseXml reads what it can make sense of, while ParseImportedXml refuses a
 * document whose letters it could not be sure of. Both can report a message through an optional
 * argument.
 */
#include "platform/base/xml.h"

#include <gtest/gtest.h>

namespace base {
namespace {

TEST(Xml, ReadsElementsAttributesAndText) {
    // Packs many oddities into one document: a byte order mark, a comment with a bracket in it,
    // prefixes that are dropped from names, spaces around an equals sign and attributes with no
    // space between them.
    const auto root = ParseXml(
        "\xEF\xBB\xBF<?xml version='1.0'?><!-- a > b --><x:annots xml:space = 'a&quot;'b=\"'\">"
        "1<x:text>2</x:text>3<![CDATA[<&>]]><!-- <no/> --><empty/></x:annots>");
    ASSERT_TRUE(root);
    EXPECT_EQ(root->name, "annots");
    EXPECT_EQ(*FindXmlAttribute(*root, "space"), "a\"");
    EXPECT_EQ(*FindXmlAttribute(*root, "b"), "'");
    // An element's text joins its own pieces, 1, 3 and the CDATA section; the 2 belongs to the
    // child.
    EXPECT_EQ(root->text, "13<&>");
    EXPECT_EQ(root->children.size(), 2u);
    EXPECT_EQ(FindXmlChild(*root, "text")->text, "2");
    EXPECT_EQ(FindXmlChild(*root, "no"), nullptr);
}

TEST(Xml, IsWrittenAsItWasRead) {
    const std::string source = "<body style=\"a:&quot;b&quot;\">1 <p>&lt;2</p> 3 <b></b>4</body>";
    // Text between children returns to its place and the empty b keeps both its tags; only the
    // declaration is gone.
    EXPECT_EQ(WriteXml(*ParseXml("<?xml version='1.0'?>" + source)), source);
}

TEST(Xml, ExpandsNoEntityOfTheDocument) {
    const auto root = ParseXml("<!DOCTYPE a [<!ENTITY e SYSTEM 'file:///etc/passwd'><!ENTITY f 'ff'>]><a>&e;&f;</a>");
    ASSERT_TRUE(root);
    // Declared entities stay as literal references, so neither the file nor the replacement text
    // gets in.
    EXPECT_EQ(root->text, "&e;&f;");
    // Numbers 65 and hexadecimal 42 give A and B, and a number beyond Unicode gives U+FFFD.
    // Unknown names, the long zero-padded number and a lone ampersand stay as they are.
    EXPECT_EQ(XmlDecodeEntities("&lt;&#65;&#x42;&foo;&#x1F600;&#x110000;&#00000000065;&"),
              "<AB&foo;\U0001F600\uFFFD&#00000000065;&");
}

TEST(Xml, ReadsTheEncodingsOfOtherProducers) {
    // Widens each byte to a two-byte unit with a zero, which is right for Latin-1 as well: FC
    // becomes U+00FC.
    const auto utf16 = [](const std::string& ascii, bool isBigEndian) {
        std::string bytes;
        for (const char c : ascii) bytes += isBigEndian ? std::string{'\0', c} : std::string{c, '\0'};
        return bytes;
    };
    // The same text in five encodings. The third has no byte order mark, so it has to be
    // recognised from its content.
    const std::string sources[] = {"\xFE\xFF" + utf16("<a>Z\xFC</a>", true), "\xFF\xFE" + utf16("<a>Z\xFC</a>", false),
                                   utf16("<?xml version='1.0'?><a>Z\xFC</a>", false),
                                   "<?xml version='1.0' encoding = 'ISO-8859-1'?><a>Z\xFC</a>",
                                   "<?xml version=\"1.0\" encoding=\"utf-8\"?><a>Z\xC3\xBC</a>"};
    for (const std::string& source : sources) {
        const std::optional<XmlElement> root = ParseXml(source);
        ASSERT_TRUE(root) << source;
        EXPECT_EQ(root->text, "Z\xC3\xBC") << source;
    }
    EXPECT_EQ(ParseXml("<?xml encoding='windows-1252'?><a>\x80\x97</a>")->text, "\u20AC\u2014");
    // A4 is the euro sign here but the currency sign in ISO-8859-1, so the two must not be treated
    // as one.
    EXPECT_EQ(ParseXml("<?xml encoding='ISO-8859-15'?><a>5 \xA4</a>")->text, "5 \u20AC");
    EXPECT_EQ(ParseXml("<?xml encoding='ks_c_5601-1987'?><a>\xB1\xE8</a>")->text, "\uAE40");
    EXPECT_EQ(ParseXml("<?xml encoding='iso-8859-2'?><a>\xA3\xF3</a>")->text, "\u0141\u00F3");
}

TEST(Xml, OfOthersComesInWithAllItsLettersOrNotAtAll) {
    // FC is not valid UTF-8, and an unknown encoding gives no way to read it, so the import fails
    // instead of replacing the letter.
    for (const char* source : {"<a>J\xFCrgen</a>", "<?xml encoding='utf-8'?><a>J\xFCrgen</a>",
                               "<?xml encoding='Klingon'?><a>J\xFCrgen</a>"}) {
        std::u16string error;
        EXPECT_FALSE(ParseImportedXml(source, &error));
        EXPECT_FALSE(error.empty());
    }
    // Plain ASCII is accepted even when the declared encoding is unknown or does not fit the
    // bytes.
    for (const char* source : {"<?xml encoding='Klingon'?><a>Ann</a>", "<?xml encoding='utf-16'?><a>Ann</a>",
                               "<?xml encoding='unicode'?><a>Ann</a>"})
        EXPECT_EQ(ParseImportedXml(source)->text, "Ann") << source;
}

TEST(Xml, SaysWhatIsMalformed) {
    const auto nested = [](int levels) {
        std::string text;
        for (int i = 0; i < levels; ++i) text = "<a>" + text + "</a>";
        return text;
    };
    // Exactly at the limit: 65 levels are read, and the 66 in the first row below are not.
    EXPECT_TRUE(ParseXml(nested(65)));
    const struct {
        std::string source;
        std::u16string error;
    } rows[] = {
        {nested(66), u"XML nested too deep"},
        {"< a/>", u"bad tag"},
        {"<a b='1'", u"unterminated tag"},
        {"<a/ >", u"bad self-close"},
        {"<a ?>", u"bad attribute"},
        {"<a b>", u"attribute without value"},
        {"<a b=1>", u"unquoted attribute"},
        {"<a b='1>", u"unterminated attribute"},
        {"<a></a", u"bad end tag"},
        {"<a><![CDATA[x]]</a>", u"bad CDATA"},
        {"<x:a><!-- </x:a>", u"unterminated element a"},
        {"text", u""},
    };
    for (const auto& row : rows) {
        // Text without any element fails with an empty message, and this start value proves that
        // the message was really overwritten.
        std::u16string error = u"unset";
        EXPECT_FALSE(ParseXml(row.source, &error)) << row.source;
        EXPECT_EQ(error, row.error) << row.source;
    }
}

TEST(Xml, EscapesToWellFormedText) {
    // The bell character, which XML 1.0 forbids, is dropped, while the tab and the surrogate pair
    // stay.
    EXPECT_EQ(XmlEscape(u"\a\t<&>\"'\U0001F600"), "\t&lt;&amp;&gt;&quot;&apos;\U0001F600");
    // A lone surrogate and U+FFFF cannot stand in XML, so each becomes U+FFFD.
    EXPECT_EQ(XmlEscape(std::u16string{u'a', 0xD800, u'b', 0xFFFF}), "a\uFFFDb\uFFFD");
}

}  // namespace
}  // namespace base
