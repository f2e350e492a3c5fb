#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "engine/document/document.h"

namespace tavro {

// Text in the font and size that SetFont has selected and the fill colour of the open page or template. Characters that
// the font lacks come from another one.

double TextWidth(TTavroPdfDoc& doc, std::u16string_view text);  // 0 without a font
// False without a font, a text or a place to draw. The point is the left end of the baseline.
bool WriteText(TTavroPdfDoc& doc, double x, double y, std::u16string_view text);
bool WriteTextMatrix(TTavroPdfDoc& doc, const Matrix& matrix, std::u16string_view text);
// A part of a paragraph, with its levels there (base::DirectionLevels).
bool WritePartOfText(TTavroPdfDoc& doc, double x, double y, std::u16string_view text, std::span<const uint8_t> levels);

bool SetTextRenderMode(TTavroPdfDoc& doc, int32_t mode);  // 0 to 7
bool SetWordSpacing(TTavroPdfDoc& doc, double spacing);

}  // namespace tavro
