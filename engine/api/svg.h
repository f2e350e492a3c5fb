#pragma once

#include <cstdint>

#include "engine/api/handles.h"

namespace tavro {

// SVG drawings in the open template, else on the open page. A size of 0 or less follows from the drawing's own.
int32_t pdfDrawSvgFile(Handle document, double x, double y, double width, double height, const char* path);
int32_t pdfDrawSvgBuffer(Handle document, double x, double y, double width, double height, const void* bytes,
                         uint32_t length);

}  // namespace tavro
