#include "app/chrome/painter.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

#include "app/chrome/theme.h"
#include "platform/ui/gdiplus.h"

namespace rireriredor {
namespace {

ARGB Opaque(COLORREF colour) {
    return 0xFF000000u | static_cast<ARGB>(GetRValue(colour)) << 16 | static_cast<ARGB>(GetGValue(colour)) << 8 |
           GetBValue(colour);
}

// One antialiased shape at a time: made, drawn, gone.
class Shape {
  public:
    explicit Shape(HDC dc) {
        GdipCreateFromHDC(dc, &graphics_);
        GdipSetSmoothingMode(graphics_, SmoothingModeAntiAlias);
        GdipCreatePath(FillModeWinding, &path_);
    }
    ~Shape() {
        GdipDeletePath(path_);
        GdipDeleteGraphics(graphics_);
    }
    Shape(const Shape&) = delete;
    Shape& operator=(const Shape&) = delete;

    GpPath* Path() { return path_; }

    void AddRounded(float x, float y, float width, float height, float radius) {
        const float d = std::min({2 * radius, width, height});
        if (d <= 0) {
            GdipAddPathRectangle(path_, x, y, width, height);
            return;
        }
        GdipAddPathArc(path_, x, y, d, d, 180, 90);
        GdipAddPathArc(path_, x + width - d, y, d, d, 270, 90);
        GdipAddPathArc(path_, x + width - d, y + height - d, d, d, 0, 90);
        GdipAddPathArc(path_, x, y + height - d, d, d, 90, 90);
        GdipClosePathFigure(path_);
    }

    void Fill(COLORREF colour) {
        GpBrush* brush = nullptr;
        GdipCreateSolidFill(Opaque(colour), &brush);
        GdipFillPath(graphics_, brush, path_);
        GdipDeleteBrush(brush);
    }

    void Stroke(COLORREF colour, float width) {
        GpPen* pen = nullptr;
        GdipCreatePen1(Opaque(colour), width, UnitPixel, &pen);
        GdipSetPenStartCap(pen, LineCapRound);
        GdipSetPenLineJoin(pen, LineJoinRound);
        GdipDrawPath(graphics_, pen, path_);
        GdipDeletePen(pen);
    }

  private:
    GpGraphics* graphics_ = nullptr;
    GpPath* path_ = nullptr;
};

// A device context for measuring, kept for the whole run.
HDC MeasuringContext() {
    static const HDC dc = CreateCompatibleDC(nullptr);
    return dc;
}

}  // namespace

HFONT ChromeFont(int size, int dpi, int weight) {
    static auto& fonts = *new std::map<std::pair<int, int>, HFONT>;  // never freed, like the fonts in it
    HFONT& font = fonts[{ScaleToDpi(size, dpi), weight}];
    if (!font) {
        font = CreateFontW(-ScaleToDpi(size, dpi), 0, 0, 0, weight, FALSE, FALSE, FALSE, DEFAULT_CHARSET,
                           OUT_DEFAULT_PRECIS, CLIP_DEFAULT_PRECIS, CLEARTYPE_QUALITY, DEFAULT_PITCH, u"Segoe UI");
    }
    return font;
}

int TextWidth(const std::u16string& text, HFONT font) {
    SIZE size;
    SelectObject(MeasuringContext(), font);
    GetTextExtentPoint32W(MeasuringContext(), text.data(), static_cast<int>(text.size()), &size);
    return size.cx;
}

int Painter::Px(int length) const {
    return ScaleToDpi(length, dpi_);
}

void Painter::Fill(const RECT& rect, COLORREF colour) const {
    SetDCBrushColor(dc_, colour);
    FillRect(dc_, &rect, static_cast<HBRUSH>(GetStockObject(DC_BRUSH)));
}

void Painter::Rounded(const RECT& rect, int radius, COLORREF fill) const {
    Shape shape(dc_);
    shape.AddRounded(static_cast<float>(rect.left), static_cast<float>(rect.top),
                     static_cast<float>(rect.right - rect.left), static_cast<float>(rect.bottom - rect.top),
                     static_cast<float>(Px(radius)));
    shape.Fill(fill);
}

// The fill ends under the middle of the line, so that no light fringe shows outside of it.
void Painter::Rounded(const RECT& rect, int radius, COLORREF fill, COLORREF line) const {
    Rounded(rect, radius, line);
    RECT inner = rect;
    InflateRect(&inner, -1, -1);
    Shape shape(dc_);
    shape.AddRounded(static_cast<float>(inner.left), static_cast<float>(inner.top),
                     static_cast<float>(inner.right - inner.left), static_cast<float>(inner.bottom - inner.top),
                     static_cast<float>(Px(radius) - 1));
    shape.Fill(fill);
}

void Painter::Frame(const RECT& rect, int radius, COLORREF line, int width) const {
    // Lines run through the middles of pixels; an even width needs its middle on an edge.
    const float half = static_cast<float>(width - 1) / 2;
    Shape shape(dc_);
    shape.AddRounded(static_cast<float>(rect.left) + half, static_cast<float>(rect.top) + half,
                     static_cast<float>(rect.right - rect.left - width),
                     static_cast<float>(rect.bottom - rect.top - width), static_cast<float>(Px(radius)));
    shape.Stroke(line, static_cast<float>(width));
}

void Painter::Circle(int centreX, int centreY, int radius, COLORREF fill) const {
    Shape shape(dc_);
    GdipAddPathEllipse(shape.Path(), static_cast<float>(centreX - radius), static_cast<float>(centreY - radius),
                       static_cast<float>(2 * radius), static_cast<float>(2 * radius));
    shape.Fill(fill);
}

void Painter::Text(const std::u16string& text, const RECT& rect, HFONT font, COLORREF colour, TextAlign align) const {
    constexpr UINT kAligns[] = {DT_LEFT, DT_CENTER, DT_RIGHT};
    SelectObject(dc_, font);
    SetBkMode(dc_, TRANSPARENT);
    SetTextColor(dc_, colour);
    RECT area = rect;
    DrawTextW(dc_, text.data(), static_cast<int>(text.size()), &area,
              DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS | kAligns[static_cast<int>(align)]);
}

void Painter::Icon(HBITMAP icon, const RECT& within, int size) const {
    DrawIconBitmap(dc_, icon, (within.left + within.right - size) / 2, (within.top + within.bottom - size) / 2, size);
}

void Painter::Chevron(const RECT& within, Arrow direction, COLORREF colour) const {
    const float x = static_cast<float>(within.left + within.right - 1) / 2;
    const float y = static_cast<float>(within.top + within.bottom - 1) / 2;
    const float reach = static_cast<float>(Px(3)), rise = reach / 2;
    Shape shape(dc_);
    if (direction == Arrow::Right) {
        GdipAddPathLine(shape.Path(), x - rise, y - reach, x + rise, y);
        GdipAddPathLine(shape.Path(), x + rise, y, x - rise, y + reach);
    } else {
        const float tip = direction == Arrow::Down ? rise : -rise;
        GdipAddPathLine(shape.Path(), x - reach, y - tip, x, y + tip);
        GdipAddPathLine(shape.Path(), x, y + tip, x + reach, y - tip);
    }
    shape.Stroke(colour, static_cast<float>(Px(5)) / 4);
}

void Painter::Line(float x1, float y1, float x2, float y2, COLORREF colour, float width) const {
    Shape shape(dc_);
    GdipAddPathLine(shape.Path(), x1, y1, x2, y2);
    shape.Stroke(colour, width);
}

void PaintWithOpacity(HDC dc, const RECT& rect, double opacity, const std::function<void(HDC)>& paint) {
    if (!paint) return;
    const int width = rect.right - rect.left, height = rect.bottom - rect.top;
    if (width <= 0 || height <= 0 || opacity >= 0.999) return paint(dc);
    const HDC memory = CreateCompatibleDC(dc);
    const HBITMAP bitmap = CreateCompatibleBitmap(dc, width, height);
    if (!memory || !bitmap) {
        DeleteObject(bitmap);
        DeleteDC(memory);
        return paint(dc);
    }
    SelectObject(memory, bitmap);
    BitBlt(memory, 0, 0, width, height, dc, rect.left, rect.top, SRCCOPY);
    SetBkMode(memory, GetBkMode(dc));
    SetBkColor(memory, GetBkColor(dc));
    SetTextColor(memory, GetTextColor(dc));
    SetTextAlign(memory, GetTextAlign(dc));
    SetViewportOrgEx(memory, -rect.left, -rect.top, nullptr);
    paint(memory);
    SetViewportOrgEx(memory, 0, 0, nullptr);
    BLENDFUNCTION blend;
    blend.SourceConstantAlpha = static_cast<BYTE>(std::lround(std::max(opacity, 0.0) * 255));
    AlphaBlend(dc, rect.left, rect.top, width, height, memory, 0, 0, width, height, blend);
    DeleteDC(memory);
    DeleteObject(bitmap);
}

}  // namespace rireriredor
