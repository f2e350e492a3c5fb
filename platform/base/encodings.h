#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace base {

// Text in one of the encodings that the C library knows by name, such as "CP932". Nothing for a name that it does not
// know and for bytes that are no such text.
std::optional<std::u16string> DecodeText(std::string_view bytes, const char* encoding);
// Decodes text by the names that files have for encodings, such as "ISO-8859-1", "Shift_JIS" or "BigFive".
std::optional<std::u16string> DecodeNamedText(std::string_view bytes, std::string_view name);
// Encodes text by such names as DecodeText takes. Nothing also where the encoding lacks a letter.
std::optional<std::string> EncodeText(std::u16string_view text, const char* encoding);

// In which programs of the desktop's language write text with a byte for each letter, such as "CP1250" in Poland. Null
// when the desktop names no language.
const char* CodePageOfDesktop();

}  // namespace base
