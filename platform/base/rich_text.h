#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/base/xml.h"

namespace base {

// What a rich text, the XHTML of comments and fields (ISO 32000-2, 12.7.3.4), says as plain text: a line for each
// paragraph and behind each <br/>, without the blanks of its layout.
std::string PlainTextOf(const XmlElement& richText);
// The plain text with the innermost element that each byte stands in; null for a line end.
struct OwnedText {
    std::string text;
    std::vector<const XmlElement*> owners;
};
OwnedText TextWithOwners(const XmlElement& richText);
std::u16string PlainTextOfRichText(std::u16string_view source);  // empty when it is malformed

}  // namespace base
