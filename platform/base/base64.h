#pragma once

#include <string>
#include <string_view>

// RFC 4648, section 4
namespace base {

std::string EncodeBase64(std::string_view bytes);  // one line, padded
// Decodes up to the first "="; characters outside the alphabet are skipped.
std::string DecodeBase64(std::string_view text);

}  // namespace base
