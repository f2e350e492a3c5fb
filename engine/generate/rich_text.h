#pragma once

#include <cstdint>
#include <string_view>

#include "engine/document/document.h"

namespace tavro {

enum class TextAlignment : int32_t { Left, Centre, Right, Justified };

// Breaks text with the mark-up of pdfWriteRichText into lines between x and x + width, the first one below y, and draws
// them. Lines that don't fit above the end of the box, or of the page for a height of 0 or less, go on new pages; a
// template takes them all. Font and colour are as before afterwards. Returns how many lines were drawn.
int32_t DrawRichText(TTavroPdfDoc& doc, double x, double y, double width, double height, TextAlignment alignment,
                     std::u16string_view text);

// A decimal integer between blanks, within the range of its type; 0 for anything else.
int32_t ParseTrimmedInt(std::string_view text);

}  // namespace tavro
