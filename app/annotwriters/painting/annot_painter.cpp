#include "app/annotwriters/painting/annot_painter.h"

#include "engine/api/loose_annotations.h"

namespace rireriredor::tools {

void DrawAnnotToDc(HDC dc, RECT area, tavro::Handle document, int32_t handle, const tavro::Matrix& userToPixels) {
    RECT clip;
    GetClipBox(dc, &clip);
    if (!IntersectRect(&area, &area, &clip)) return;
    const int width = area.right - area.left, height = area.bottom - area.top;
    BITMAPINFO format;
    format.bmiHeader.biWidth = width;
    format.bmiHeader.biHeight = -height;
    void* pixels = nullptr;
    const HBITMAP bitmap = CreateDIBSection(nullptr, &format, DIB_RGB_COLORS, &pixels, nullptr, 0);
    if (!bitmap) return;
    const HDC memory = CreateCompatibleDC(dc);
    SelectObject(memory, bitmap);
    BitBlt(memory, 0, 0, width, height, dc, area.left, area.top, SRCCOPY);
    const tavro::Matrix toPixels = userToPixels * tavro::Matrix::Translate(-area.left, -area.top);
    if (tavro::pdfDrawAnnot(document, handle, toPixels, pixels, width, height))
        BitBlt(dc, area.left, area.top, width, height, memory, 0, 0, SRCCOPY);
    DeleteDC(memory);
    DeleteObject(bitmap);
}

}  // namespace rireriredor::tools
