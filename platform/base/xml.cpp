/*
 * Turns XML into a tree of XmlElement and back. Recoded first brings the bytes to UTF-8; XmlCursor
 * then eats the text from the front in one pass, with ParseXmlElement and ParseContent calling
 * each other for each level. A failure leaves its phrase in error_ and goes up as false through
 * all levels. WriteXml puts the children back among the text by their offsets, and
 * ParseImportedXml checks that the letters can be read before it parses.
 */
#include "platform/base/xml.h"

#include <algorithm>
#include <charconv>

#include "platform/base/encodings.h"
#include "platform/base/text.h"

namespace base {
namespace {

// Each level is a recursive call, so this also bounds the use of the stack.
constexpr int kDeepestElement = 64;  // levels below the root
// Enough for "#x10FFFF", which has 8. A ";" farther off is not looked for, so a bare "&" stays
// one.
constexpr size_t kLongestEntityName = 9;
constexpr char32_t kReplacement = 0xFFFD;

constexpr struct {
    std::string_view name;
    char character;
} kEntities[] = {{"amp", '&'}, {"lt", '<'}, {"gt", '>'}, {"quot", '"'}, {"apos", '\''}};

// The colon counts as part of a name here; XmlLocalName cuts the prefix off afterwards.
bool IsNameCharacter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '.' ||
           c == ':' || c == '_';
}

// What stands between "&" and ";", as text; nothing for a name that is not known.
std::optional<std::string> EntityText(std::string_view name) {
    for (const auto& entity : kEntities) {
        if (entity.name == name) return std::string(1, entity.character);
    }
    if (!name.starts_with('#')) return std::nullopt;
    // "#x41" and "#65" are both "A".
    const bool isHex = name.starts_with("#x") || name.starts_with("#X");
    uint32_t code = 0;
    std::from_chars(name.data() + (isHex ? 2 : 1), name.data() + name.size(), code, isHex ? 16 : 10);
    std::u16string text;
    // Numbers above 0x10FFFF are no code points and become U+FFFD.
    AppendCodePoint(text, code > 0x10FFFF ? kReplacement : code);
    return EncodeUtf8(text);
}

// The encoding that the XML declaration names, in lower case.
std::string DeclaredEncoding(std::string_view source) {
    const std::string_view declaration = source.starts_with("<?xml") ? source.substr(0, source.find("?>")) : "";
    const size_t name = declaration.find("encoding");
    // With no quote found, npos + 1 wraps to 0, which the next line takes as a sign that nothing
    // is declared.
    const size_t begin = declaration.find_first_of("\"'", name) + 1;
    if (name == declaration.npos || begin == 0) return {};
    std::string encoding(declaration.substr(begin, declaration.find_first_of("\"'", begin) - begin));
    for (char& c : encoding) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
    return encoding;
}

std::string Utf16ToUtf8(std::string_view bytes, bool isBigEndian) {
    std::u16string text;
    // Goes by pairs; a single byte left at the end is dropped. 3C 00 is "<" in little endian.
    for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
        const auto first = static_cast<uint8_t>(bytes[i]), second = static_cast<uint8_t>(bytes[i + 1]);
        text += static_cast<char16_t>(isBigEndian ? first << 8 | second : second << 8 | first);
    }
    return EncodeUtf8(text);
}

// The document as UTF-8 when it is in another encoding (XML 1.0, appendix F); nothing when it is UTF-8 already, or
// can't be read as what it says.
std::optional<std::string> Recoded(std::string_view source) {
    using namespace std::string_view_literals;
    if (source.starts_with("\xFE\xFF")) return Utf16ToUtf8(source.substr(2), true);
    if (source.starts_with("\xFF\xFE")) return Utf16ToUtf8(source.substr(2), false);
    // Without a byte order mark the zero byte beside the first "<" tells the order. The literals
    // need their "sv": as plain C strings they would end at the zero, and "\0<" would be empty and
    // fit every source.
    if (source.starts_with("\0<"sv)) return Utf16ToUtf8(source, true);
    if (source.starts_with("<\0"sv)) return Utf16ToUtf8(source, false);
    const std::string encoding = DeclaredEncoding(source);
    // Real UTF-16 has been dealt with above, so a name with "utf" leaves the bytes to be read as
    // UTF-8.
    if (encoding.empty() || encoding.starts_with("utf")) return std::nullopt;
    const std::optional<std::u16string> text = DecodeNamedText(source, encoding);
    // What was UTF-16 or "unicode" while a program had it in memory still says so in its file.
    return text && text->starts_with(u"<?xml") ? std::optional(EncodeUtf8(*text)) : std::nullopt;
}

class XmlCursor {
  public:
    // Keeps only a view; the source has to outlive the cursor.
    explicit XmlCursor(std::string_view source) : rest_(source) {}

    bool ParseDocument(XmlElement& root) {
        Take("\xEF\xBB\xBF");
        // Ends because each item moves the cursor on, at worst to the end of the text.
        while (SkipXmlPrologItem()) {
        }
        // When there is no "<" the error stays empty, which tells callers that no element was
        // found. What follows the root is not read.
        return Take("<") && ParseXmlElement(root, 0);
    }

    const std::string& Error() const { return error_; }

  private:
    // Gives false, so that callers can return it directly or put it behind "||".
    bool Fail(std::string phrase) {
        error_ = std::move(phrase);
        return false;
    }

    bool Take(std::string_view mark) {
        if (!rest_.starts_with(mark)) return false;
        rest_.remove_prefix(mark.size());
        return true;
    }

    std::string_view TakeBytes(size_t count) {
        const std::string_view taken = rest_.substr(0, count);
        // Not by `count`, which is npos when a search found nothing; substr has then cut it to
        // what is left.
        rest_.remove_prefix(taken.size());
        return taken;
    }

    // Takes what stands before a mark; the cursor is behind that then. Without the mark it is at the end.
    std::optional<std::string_view> TakeThrough(std::string_view mark) {
        const std::string_view before = TakeBytes(rest_.find(mark));
        return Take(mark) ? std::optional(before) : std::nullopt;
    }

    std::string_view TakeName() {
        return TakeBytes(static_cast<size_t>(std::ranges::find_if_not(rest_, IsNameCharacter) - rest_.begin()));
    }

    void SkipXmlSpace() { TakeBytes(rest_.find_first_not_of(" \t\r\n")); }

    bool SkipCommentOrInstruction() {
        const char* end = Take("<!--") ? "-->" : Take("<?") ? "?>" : nullptr;
        // A comment without its end swallows the rest, and the caller then finds the text at its
        // end.
        if (end) TakeThrough(end);
        return end != nullptr;
    }

    bool SkipXmlPrologItem() {
        SkipXmlSpace();
        if (!Take("<!DOCTYPE")) return SkipCommentOrInstruction();
        // Stops at whichever comes first, and leaves it there for the two lines below to take.
        TakeBytes(rest_.find_first_of("[>"));
        if (Take("[")) TakeThrough("]");  // the internal subset has declarations with a ">" of their own
        TakeThrough(">");
        return true;
    }

    // The cursor is behind the "<".
    bool ParseXmlElement(XmlElement& element, int depth) {
        // The root has depth 0, so 64 is still read and 65 fails.
        if (depth > kDeepestElement) return Fail("XML nested too deep");
        const std::string_view name = TakeName();
        if (name.empty()) return Fail("bad tag");
        element.name = XmlLocalName(name);
        while (true) {
            SkipXmlSpace();
            if (rest_.empty()) return Fail("unterminated tag");
            // "<a/>" is complete here and has neither text nor children.
            if (Take("/")) return Take(">") || Fail("bad self-close");
            if (Take(">")) return ParseContent(element, depth);
            if (!ParseAttribute(element)) return false;
        }
    }

    bool ParseAttribute(XmlElement& element) {
        const std::string_view name = TakeName();
        if (name.empty()) return Fail("bad attribute");
        SkipXmlSpace();
        if (!Take("=")) return Fail("attribute without value");
        SkipXmlSpace();
        const char* quote = Take("\"") ? "\"" : Take("'") ? "'" : nullptr;
        if (!quote) return Fail("unquoted attribute");
        const std::optional<std::string_view> value = TakeThrough(quote);
        if (!value) return Fail("unterminated attribute");
        // A repeated attribute is kept as well; FindXmlAttribute finds the first.
        element.attributes.emplace_back(XmlLocalName(name), XmlDecodeEntities(*value));
        return true;
    }

    bool ParseContent(XmlElement& element, int depth) {
        while (!rest_.empty()) {
            // The order matters: end tags, comments and CDATA all begin with "<" and would be
            // taken for a child further down. The name in the end tag is not compared.
            if (Take("</")) return TakeThrough(">") || Fail("bad end tag");
            if (SkipCommentOrInstruction()) continue;
            if (Take("<![CDATA[")) {
                const std::optional<std::string_view> data = TakeThrough("]]>");
                if (!data) return Fail("bad CDATA");
                // CDATA is taken as it stands, so "&amp;" in it stays five characters.
                element.text += *data;
            } else if (Take("<")) {
                // The reference stays valid, since parsing the child adds only to the child's own
                // list. In "<p>ab<i/>cd</p>" the child has offset 2 and the text becomes "abcd".
                XmlElement& child = element.children.emplace_back();
                child.offset = element.text.size();
                if (!ParseXmlElement(child, depth + 1)) return false;
            } else {
                // Decoded before it is added, so that offsets count bytes of the decoded text.
                element.text += XmlDecodeEntities(TakeBytes(rest_.find('<')));
            }
        }
        return Fail("unterminated element " + element.name);
    }

    std::string_view rest_;
    std::string error_;
};

}  // namespace

std::optional<XmlElement> ParseXml(std::string_view source, std::u16string* error) {
    // Has to live as long as the cursor, which may look into it.
    const std::optional<std::string> recoded = Recoded(source);
    XmlCursor cursor(recoded ? *recoded : source);
    XmlElement root;
    if (cursor.ParseDocument(root)) return root;
    if (error) *error = DecodeUtf8(cursor.Error());
    return std::nullopt;
}

std::optional<XmlElement> ParseImportedXml(std::string_view source, std::u16string* error) {
    constexpr char16_t kUnread = u'\uFFFD';
    // Bytes that are not UTF-8 turn up as U+FFFD after decoding. That proves nothing when the
    // source has this character itself, so such a source is let through.
    const bool isRead = Recoded(source) || DecodeUtf8(source).find(kUnread) == std::u16string::npos ||
                        source.find("\xEF\xBF\xBD") != source.npos;  // it stands there already
    if (isRead) return ParseXml(source, error);
    if (error) *error = u"its letters are in no encoding that is known here";
    return std::nullopt;
}

std::string WriteXml(const XmlElement& element) {
    std::string text = "<" + element.name;
    for (const auto& [name, value] : element.attributes)
        text.append(" ").append(name).append("=\"").append(XmlEscape(DecodeUtf8(value))).append("\"");
    text += ">";
    size_t written = 0;
    // Offsets must not fall from one child to the next or go past the text, or `end - written`
    // wraps and text is written twice. Whoever builds or changes a tree by hand has to keep to
    // this.
    const auto writeUpTo = [&](size_t end) {
        text += XmlEscape(DecodeUtf8(std::string_view(element.text).substr(written, end - written)));
        written = end;
    };
    for (const XmlElement& child : element.children) {
        writeUpTo(child.offset);
        text += WriteXml(child);
    }
    writeUpTo(element.text.size());
    return text + "</" + element.name + ">";
}

const std::string* FindXmlAttribute(const XmlElement& element, std::string_view name) {
    // The pointer leads into the element and is good only while its attributes stay unchanged.
    for (const auto& [key, value] : element.attributes) {
        if (key == name) return &value;
    }
    return nullptr;
}

const XmlElement* FindXmlChild(const XmlElement& element, std::string_view name) {
    const auto found = std::ranges::find(element.children, name, &XmlElement::name);
    return found == element.children.end() ? nullptr : &*found;
}

std::string_view XmlLocalName(std::string_view name) {
    const size_t colon = name.find(':');
    return colon == std::string_view::npos ? name : name.substr(colon + 1);
}

std::string XmlDecodeEntities(std::string_view text) {
    std::string decoded;
    for (size_t at; (at = text.find('&')) != std::string_view::npos;) {
        decoded += text.substr(0, at);
        text.remove_prefix(at + 1);
        // One more than the name, for the ";" itself.
        const size_t end = text.substr(0, kLongestEntityName + 1).find(';');
        const auto replacement = end == std::string_view::npos ? std::nullopt : EntityText(text.substr(0, end));
        // An unknown name gets its "&" back and the search goes on behind it. Replacements are not
        // searched again, so "&amp;lt;" becomes "&lt;" and no "<".
        decoded += replacement.value_or("&");
        if (replacement) text.remove_prefix(end + 1);
    }
    return decoded += text;
}

std::string XmlEscape(std::u16string_view text) {
    std::u16string escaped;
    for (size_t position = 0; position < text.size();) {
        const char32_t c = NextCodePoint(text, position);
        const auto* entity = std::ranges::find_if(kEntities, [c](const auto& e) { return char32_t(e.character) == c; });
        if (entity != std::end(kEntities)) {
            escaped += u'&' + DecodeUtf8(entity->name) + u';';
        } else if ((c >= 0xD800 && c <= 0xDFFF) || c == 0xFFFE || c == 0xFFFF) {
            // U+FFFE and U+FFFF are replaced too, although they are no surrogates.
            AppendCodePoint(escaped, kReplacement);
        } else if (c >= ' ' || c == '\t' || c == '\n' || c == '\r') {
            AppendCodePoint(escaped, c);
        }
    }
    return EncodeUtf8(escaped);
}

}  // namespace base
