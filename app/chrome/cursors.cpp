#include "app/chrome/cursors.h"

#include "app/chrome/painter.h"

namespace rireriredor {
namespace {

struct Stroke {
    float x1, y1, x2, y2, width;
};

// On a square of 24. The palm is three broad strokes beside each other.
constexpr Stroke kOpenHand[] = {{8.5f, 12, 8.5f, 6.5f, 2.2f},  {11.2f, 12, 11.2f, 4.6f, 2.2f},
                                {13.9f, 12, 13.9f, 5, 2.2f},   {16.6f, 12, 16.6f, 7, 2.2f},
                                {8.2f, 17, 4.9f, 12.7f, 2.4f}, {10, 13.5f, 10.8f, 18, 5},
                                {15, 13.5f, 14.4f, 18, 5},     {12.5f, 13.5f, 12.5f, 18, 5}};
constexpr Stroke kClosedHand[] = {{8.5f, 13, 8.5f, 10.3f, 2.2f},  {11.2f, 13, 11.2f, 9.5f, 2.2f},
                                  {13.9f, 13, 13.9f, 9.6f, 2.2f}, {16.6f, 13, 16.6f, 10.6f, 2.2f},
                                  {8, 17, 6.6f, 13.4f, 2.4f},     {10, 14.5f, 10.8f, 18, 5},
                                  {15, 14.5f, 14.4f, 18, 5},      {12.5f, 14.5f, 12.5f, 18, 5}};

// White with a dark edge, so that it shows on every page. Null where the desktop wants cursors too small for it.
HCURSOR DrawHand(const Stroke (&strokes)[8]) {
    const int size = GetSystemMetrics(SM_CXCURSOR);
    if (size < 16 || size > 256) return nullptr;
    BITMAPINFO info;
    info.bmiHeader.biWidth = size;
    info.bmiHeader.biHeight = -size;
    void* bits = nullptr;
    const HBITMAP picture = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, &bits, nullptr, 0);
    const HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, picture);
    const float unit = static_cast<float>(size) / 24;
    const auto draw = [&](COLORREF colour, float edge) {
        for (const Stroke& s : strokes) {
            Painter(dc, 96).Line(s.x1 * unit, s.y1 * unit, s.x2 * unit, s.y2 * unit, colour, (s.width + edge) * unit);
        }
    };
    draw(RGB(0x1A, 0x1A, 0x1C), 1.8f);
    draw(RGB(255, 255, 255), 0);
    DeleteDC(dc);
    ICONINFO cursor;
    cursor.fIcon = FALSE;
    cursor.xHotspot = cursor.yHotspot = static_cast<DWORD>(size / 2);
    cursor.hbmColor = picture;
    const HCURSOR result = CreateIconIndirect(&cursor);
    DeleteObject(picture);
    return result;
}

}  // namespace

HCURSOR LoadAppCursorOr(int id, int systemCursor) {
    static const HCURSOR openHand = DrawHand(kOpenHand);
    const HCURSOR own = id == kHandCursor ? openHand : id == kGrabCursor ? GrabbingHandCursor() : nullptr;
    return own ? own : LoadCursorW(nullptr, systemCursor);
}

HCURSOR GrabbingHandCursor() {
    static const HCURSOR closedHand = DrawHand(kClosedHand);
    return closedHand;
}

}  // namespace rireriredor
