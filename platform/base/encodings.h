#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace base {

// Text in one of the encodings that the C library knows by name, such as "CP932". Nothing for a name that it does not
// know and for bytes that are no such text.
std::optional<std::u16string> DecodeText(std::string_view bytes, const char* encoding);

}  // namespace base
