#pragma once

#include <string>
#include <string_view>

namespace tavro {

// Text to a PDF text string, UTF-16 behind its mark; empty for empty text.
std::string Utf16ToPdfTextString(std::u16string_view text);
// Text to the shortest PDF text string that holds it: single bytes where that is enough.
std::string EncodePdfText(std::u16string_view text);
// A PDF text string of any kind to text.
std::u16string PdfTextToWide(std::string_view bytes);
// A character for each byte, with no encoding between.
std::u16string BytesToWide(std::string_view bytes);
// A UTF-16 string as single bytes where those mean the same; any other string as it is.
std::string NarrowPdfText(const std::string& bytes);
// Bytes as they stand between the brackets of a string in content.
std::string EscapePdfLiteral(std::string_view bytes);

}  // namespace tavro
