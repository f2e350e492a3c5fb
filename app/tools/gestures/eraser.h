#pragma once

#include <cstdint>

#include "app/annotwriters/records/shape.h"

// The eraser takes the pen strokes that it touches, be they a whole annotation or a part of one.
namespace rireriredor::tools {

void BeginErasing(int32_t page, PdfPt point);
void EraseAlong(PdfPt from, PdfPt to);  // one undo step with all that goes from BeginErasing on

}  // namespace rireriredor::tools
