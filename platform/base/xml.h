#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// XML as data files use it. Nothing is validated and nothing is fetched; a document type declaration is skipped, so the
// entities that it declares stay as they are written. Names lose their namespace prefix. A document may be in any
// encoding that the C library knows; all text that is read from it is UTF-8.
namespace base {

struct XmlElement {
    std::string name;
    std::vector<std::pair<std::string, std::string>> attributes;  // in document order
    std::string text;  // all character data directly inside the element, blanks included
    std::vector<XmlElement> children;
    size_t offset = 0;  // how much of its parent's text stands before it
};

// The root element. Nothing when the document is malformed; `error` then says why in a few words, or is empty when the
// document does not begin with an element.
std::optional<XmlElement> ParseXml(std::string_view source, std::u16string* error = nullptr);

// Parses data that somebody brings in, which may take the place of others: nothing also when not all letters can be
// read.
std::optional<XmlElement> ParseImportedXml(std::string_view source, std::u16string* error = nullptr);

// The element as text; blanks, names without prefixes and the places of its children are as ParseXml has read them.
std::string WriteXml(const XmlElement& element);

// The first of that name, or null.
const std::string* FindXmlAttribute(const XmlElement& element, std::string_view name);
const XmlElement* FindXmlChild(const XmlElement& element, std::string_view name);

std::string_view XmlLocalName(std::string_view name);

// Replaces the five predefined entities and character references; any other "&" stays.
std::string XmlDecodeEntities(std::string_view text);

// Escapes character data and attribute values. What XML cannot hold (XML 1.0, 2.2) does not get through: control
// characters are dropped, a surrogate without its partner becomes U+FFFD.
std::string XmlEscape(std::u16string_view text);

}  // namespace base
