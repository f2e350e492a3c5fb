#include "app/shell/navigation/page_printing.h"

#include "engine/api/geometry.h"
#include "engine/api/page_output.h"
#include "engine/api/render.h"
#include "platform/ui/printing.h"

namespace rireriredor {
namespace {

int32_t DrawStrip(void* dc, const tavro::TPrintStrip* strip) {
    BITMAPINFO info;
    info.bmiHeader.biWidth = strip->columns;
    info.bmiHeader.biHeight = -strip->rows;
    return StretchDIBits(static_cast<HDC>(dc), strip->left, strip->top, strip->width, strip->height, 0, 0,
                         strip->columns, strip->rows, strip->pixels, &info, DIB_RGB_COLORS, SRCCOPY) > 0;
}

}  // namespace

bool StartSheet(tavro::Handle document, int32_t page, HDC printer) {
    tavro::PageGeometry geometry;
    const bool isWide = tavro::GetPageGeometry(document, page, &geometry) && geometry.Width() > geometry.Height();
    return StartPage(printer, isWide && GetDeviceCaps(printer, HORZRES) < GetDeviceCaps(printer, VERTRES)) > 0;
}

bool PrintPage(tavro::Handle document, int32_t page, HDC dc, POINT margins, int32_t dpi) {
    if (!dc) return false;
    RECT area{};
    GetClipBox(dc, &area);
    if (area.left >= area.right || area.top >= area.bottom) {
        area = {0, 0, GetDeviceCaps(dc, HORZRES), GetDeviceCaps(dc, VERTRES)};
    }
    const tavro::TPrintPlace place{area.left, area.top, area.right - area.left, area.bottom - area.top, margins.x,
                                   margins.y, dpi};
    return tavro::pdfPrintPage(document, page, &place, DrawStrip, dc) != 0;
}

}  // namespace rireriredor
