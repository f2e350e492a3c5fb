#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/document/document.h"

namespace tavro {

// The number of an image, from 1, out of a file of any format that LoadImageMemory reads; 0 for any other. JPEG files
// go into the document as they are. The same file twice is one image.
int32_t AddImage(TTavroPdfDoc& doc, std::string_view file);
// Draws it into a box of the open page or template.
bool PlaceImage(TTavroPdfDoc& doc, int32_t image, double x, double y, double width, double height);

}  // namespace tavro
