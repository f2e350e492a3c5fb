#pragma once

#include <string_view>

#include "engine/document/document.h"

namespace tavro {

// Draws SVG text into a box of the open page or template. A width or height that is not positive follows from the
// drawing's own size. False when there is nothing to draw, or no place for it.
bool DrawSvgContent(TTavroPdfDoc& doc, std::string_view svg, double x, double y, double width, double height);

}  // namespace tavro
