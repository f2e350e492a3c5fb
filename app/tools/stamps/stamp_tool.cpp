#include "app/tools/stamps/stamp_tool.h"

#include "app/tools/controller/controller.h"
#include "app/tools/editing/shape_edits.h"

namespace rireriredor::tools {

void SelectImageStamp(const std::u16string&, int32_t) {}

void PaintStampPreview(HDC, const PageView&, const PdfRect&) {}

void PlaceStamp(int32_t page, const PdfRect& box) {
    const ToolController& tools = Controller();
    Created shape = NewShape(tools.toolKind, page, CurrentToolStyle());
    shape.rects = {box};
    shape.stamp = tools.stamp;
    shape.stamp.opacity = static_cast<float>(shape.style.opacity);
    shape.stampIndex = tools.stampIndex;
    CreateShape(shape.stamp.style == StampStyle::Image ? u"Image stamp" : u"Stamp", shape);
    EndOfUse();
}

}  // namespace rireriredor::tools
