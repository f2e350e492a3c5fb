#pragma once

#include <string>
#include <string_view>

namespace tavro {

constexpr std::string_view kBasicXmpUri = "http://ns.adobe.com/xap/1.0/";  // of the dates

// The prefix under which an XMP packet declares a schema first: only the address tells which one it is. Empty when it
// does not.
std::string DeclaredXmpPrefix(std::string_view packet, std::string_view uri);

}  // namespace tavro
