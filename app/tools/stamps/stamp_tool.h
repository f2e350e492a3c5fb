#pragma once

#include <string>

#include "app/tools/controller/page_view.h"
#include "platform/ui/gdi.h"

// The stamp that the controller holds, on its way to a page.
namespace rireriredor::tools {

void SelectImageStamp(const std::u16string& path, int32_t command);
void PaintStampPreview(HDC dc, const PageView& view, const PdfRect& box);
void PlaceStamp(int32_t page, const PdfRect& box);  // with the end of the tool's use

}  // namespace rireriredor::tools
