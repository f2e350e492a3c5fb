#pragma once

#include <cstdint>

namespace tavro {

// The character of a byte in PDFDocEncoding, in which text strings and the passwords of older files are written.
char16_t DocEncodingUnit(uint8_t code);

}  // namespace tavro
