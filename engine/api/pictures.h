#pragma once

#include <cstddef>
#include <cstdint>

// Small drawings of the application itself, such as its icons.
namespace tavro {

// Draws SVG text into a bitmap, centred and as large as it fits: `height` rows from the top, BGRA, colours multiplied
// by alpha, on nothing. "currentColor" in the text becomes `color`, 0x00BBGGRR. Any number of threads may draw at once.
// 0 when there is no drawing in the text; then the bitmap stays as it was.
int32_t RenderSvgPicture(const char* svg, size_t length, uint32_t color, int32_t width, int32_t height,
                         uint32_t* pixels);

}  // namespace tavro
