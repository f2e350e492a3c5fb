/*
 * Implements drawing on a GDI device context: plain GDI calls for sharp shapes and text, vector
 * paths for smooth ones. Fonts are made on first use and kept for the whole run, so that measuring
 * and drawing share them. Pixel changes and translucent painting go through Copy, a memory bitmap
 * that starts with what the target shows and is then copied or blended back. LinePen and Clipping
 * save the context's state and restore it when they end.
 */
#include "app/chrome/painter.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "app/chrome/theme.h"
#include "platform/ui/gdi.h"

namespace rireriredor {
namespace {

// A device context for measuring, kept for the whole run.
HDC MeasuringContext() {
    static const HDC dc = CreateCompatibleDC(nullptr);
    return dc;
}

HFONT MakeFont(const Font& font, int tenthsOfDegrees = 0) {
    // A negative height asks for the size of the characters themselves, without the leading above
    // them. The angle is given twice, for the line and for its characters.
    return CreateFontW(-font.pixels, 0, tenthsOfDegrees, tenthsOfDegrees, font.weight, font.italic, font.underline,
                       font.strikeout, DEFAULT_CHARSET, OUT_DEFAULT_PRECIS, CLIP_DEFAULT_PRECIS, CLEARTYPE_QUALITY,
                       DEFAULT_PITCH, font.face.c_str());
}

SIZE Measure(const std::u16string& text, HFONT font) {
    SIZE size;
    // The font stays selected in the shared context afterwards, so it must not be deleted by the
    // caller.
    SelectObject(MeasuringContext(), font);
    GetTextExtentPoint32W(MeasuringContext(), text.data(), static_cast<int>(text.size()), &size);
    return size;
}

// A memory bitmap with what a part of the target shows.
class Copy {
  public:
    Copy(HDC dc, const RECT& part) : target_(dc), part_(part), dc_(CreateCompatibleDC(dc)) {
        BITMAPINFO format;
        format.bmiHeader.biWidth = Width();
        // A negative height puts the top row first, so that pixel (x, y) of the part is at y *
        // width + x.
        format.bmiHeader.biHeight = -Height();
        void* pixels = nullptr;
        bitmap_ = CreateDIBSection(nullptr, &format, DIB_RGB_COLORS, &pixels, nullptr, 0);
        pixels_ = static_cast<uint32_t*>(pixels);
        if (!bitmap_) return;
        SelectObject(dc_, bitmap_);
        BitBlt(dc_, 0, 0, Width(), Height(), dc, part.left, part.top, SRCCOPY);
    }
    ~Copy() {
        // The context goes first, since a bitmap cannot be deleted while it is selected into one.
        DeleteDC(dc_);
        DeleteObject(bitmap_);
    }
    Copy(const Copy&) = delete;
    Copy& operator=(const Copy&) = delete;

    HDC Dc() const { return dc_; }
    uint32_t* Pixels() const { return pixels_; }  // null when there is no memory for it
    void PutBack() const { BitBlt(target_, part_.left, part_.top, Width(), Height(), dc_, 0, 0, SRCCOPY); }
    void Blend(double opacity) const {
        BLENDFUNCTION blend;
        // An opacity of 0.5 gives 127.5, rounded to 128. Only negative values are caught here;
        // WithOpacity keeps those near 1 and above away.
        blend.SourceConstantAlpha = static_cast<BYTE>(std::lround(std::max(opacity, 0.0) * 255));
        AlphaBlend(target_, part_.left, part_.top, Width(), Height(), dc_, 0, 0, Width(), Height(), blend);
    }

  private:
    int Width() const { return part_.right - part_.left; }
    int Height() const { return part_.bottom - part_.top; }

    const HDC target_;
    const RECT part_;
    const HDC dc_;
    HBITMAP bitmap_ = nullptr;
    uint32_t* pixels_ = nullptr;
};

// A pen of the device context, which is as before in the end.
class LinePen {
  public:
    // The state is saved before anything is selected, so that the destructor brings back the
    // former pen and brush.
    LinePen(HDC dc, COLORREF colour, int width, LineKind kind) : dc_(dc), saved_(SaveDC(dc)) {
        // In the order of LineKind, whose value is the index. GDI draws dashes and dots only with
        // a width of 1; wider pens come out solid.
        constexpr int kStyles[] = {PS_SOLID, PS_DASH, PS_DOT};
        const HPEN pen = CreatePen(kStyles[static_cast<int>(kind)], width, colour);
        SelectObject(dc, pen);
        // Rectangle would otherwise fill the inside with the current brush.
        SelectObject(dc, GetStockObject(HOLLOW_BRUSH));
        DeleteObject(pen);
    }
    ~LinePen() { RestoreDC(dc_, saved_); }
    LinePen(const LinePen&) = delete;
    LinePen& operator=(const LinePen&) = delete;

  private:
    const HDC dc_;
    const int saved_;
};

void SetText(HDC dc, HFONT font, COLORREF colour) {
    SelectObject(dc, font);
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, colour);
}

void DrawIn(HDC dc, const std::u16string& text, RECT rect, HFONT font, COLORREF colour, UINT format) {
    SetText(dc, font, colour);
    // Without DT_NOPREFIX an ampersand in the text would vanish and underline the next character.
    DrawTextW(dc, text.data(), static_cast<int>(text.size()), &rect, format | DT_NOPREFIX);
}

VectorPath RoundedPath(const RECT& rect, double radius) {
    VectorPath path;
    path.AddRectangle(rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, radius);
    return path;
}

}  // namespace

Font::operator FontObject*() const {
    static auto& fonts = *new std::map<Font, HFONT>;  // never freed, like the fonts in it
    // All fields of the font together are the key. A font that could not be made leaves null here
    // and is tried again at the next use.
    HFONT& font = fonts[*this];
    if (!font) font = MakeFont(*this);
    return font;
}

Font ChromeFont(int size, int dpi, int weight) {
    return {ScaleToDpi(size, dpi), weight};
}

int TextWidth(const std::u16string& text, const Font& font) {
    return Measure(text, font).cx;
}

int LineHeight(const Font& font) {
    return Measure(u"", font).cy;
}

int Painter::Px(int length) const {
    return ScaleToDpi(length, dpi_);
}

void Painter::Fill(const RECT& rect, COLORREF colour) const {
    // The stock brush takes its colour from the context, so no brush has to be created and deleted
    // for each call.
    SetDCBrushColor(dc_, colour);
    FillRect(dc_, &rect, static_cast<HBRUSH>(GetStockObject(DC_BRUSH)));
}

void Painter::Outline(const RECT& rect, COLORREF line, int width, LineKind kind) const {
    const LinePen pen(dc_, line, width, kind);
    Rectangle(dc_, rect.left, rect.top, rect.right, rect.bottom);
}

void Painter::Line(POINT from, POINT to, COLORREF colour, LineKind kind) const {
    const LinePen pen(dc_, colour, 1, kind);
    MoveToEx(dc_, from.x, from.y, nullptr);
    LineTo(dc_, to.x, to.y);
}

void Painter::InvertedDots(const RECT& rect) const {
    DrawFocusRect(dc_, &rect);
}

void Painter::Fill(const VectorPath& path, COLORREF colour, double opacity) const {
    FillPath(dc_, path, colour, opacity);
}

void Painter::Stroke(const VectorPath& path, const Pen& pen) const {
    StrokePath(dc_, path, pen);
}

void Painter::Rounded(const RECT& rect, int radius, COLORREF fill) const {
    Fill(RoundedPath(rect, Px(radius)), fill);
}

// The fill ends under the middle of the line, so that no light fringe shows outside of it.
void Painter::Rounded(const RECT& rect, int radius, COLORREF fill, COLORREF line) const {
    Rounded(rect, radius, line);
    RECT inner = rect;
    InflateRect(&inner, -1, -1);
    // The inner corner has a radius smaller by the one pixel of the inset, which keeps both arcs
    // concentric: 5 outside, 4 inside.
    Fill(RoundedPath(inner, Px(radius) - 1), fill);
}

void Painter::Frame(const RECT& rect, int radius, COLORREF line, int width) const {
    const double half = width / 2.0;
    VectorPath path;
    // A stroke lies half on either side of its path. With a width of 1, a rectangle from 0 to 100
    // gets a path from 0.5 to 99.5, and the line stays inside.
    path.AddRectangle(rect.left + half, rect.top + half, rect.right - rect.left - width, rect.bottom - rect.top - width,
                      Px(radius));
    Stroke(path, {.colour = line, .width = static_cast<double>(width), .round = true});
}

void Painter::Circle(int centreX, int centreY, int radius, COLORREF fill) const {
    VectorPath path;
    path.AddEllipse(centreX - radius, centreY - radius, 2 * radius, 2 * radius);
    Fill(path, fill);
}

void Painter::Chevron(const RECT& within, Arrow direction, COLORREF colour) const {
    const double x = (within.left + within.right) / 2.0, y = (within.top + within.bottom) / 2.0;
    // The tip is as far below the middle as the ends are above it; for Up the sign is turned. With
    // a reach of 3 the ends are at y - 1.5 and the tip is at y + 1.5 when pointing down.
    const double reach = Px(3), rise = reach / 2, tip = direction == Arrow::Up ? -rise : rise;
    VectorPath path;
    if (direction == Arrow::Right) {
        path.MoveTo(x - rise, y - reach);
        path.LineTo(x + rise, y);
        path.LineTo(x - rise, y + reach);
    } else {
        path.MoveTo(x - reach, y - tip);
        path.LineTo(x, y + tip);
        path.LineTo(x + reach, y - tip);
    }
    Stroke(path, {.colour = colour, .width = Px(5) / 4.0, .round = true});
}

void Painter::Line(float x1, float y1, float x2, float y2, COLORREF colour, float width) const {
    VectorPath path;
    // Whole numbers lie on the edges of pixels, so half a pixel leads to their middles.
    path.MoveTo(x1 + 0.5, y1 + 0.5);
    path.LineTo(x2 + 0.5, y2 + 0.5);
    Stroke(path, {.colour = colour, .width = width, .round = true});
}

void Painter::Text(const std::u16string& text, const RECT& rect, const Font& font, COLORREF colour, TextAlign align,
                   TextCut cut) const {
    // Both tables follow the order of their enums. The last cut has no flag, as DrawTextW clips to
    // the rectangle by itself.
    constexpr UINT kAligns[] = {DT_LEFT, DT_CENTER, DT_RIGHT}, kCuts[] = {DT_END_ELLIPSIS, DT_PATH_ELLIPSIS, 0};
    DrawIn(dc_, text, rect, font, colour,
           DT_SINGLELINE | DT_VCENTER | kAligns[static_cast<int>(align)] | kCuts[static_cast<int>(cut)]);
}

void Painter::Paragraph(const std::u16string& text, const RECT& rect, const Font& font, COLORREF colour) const {
    DrawIn(dc_, text, rect, font, colour, DT_WORDBREAK);
}

void Painter::TurnedText(const std::u16string& text, POINT corner, double degrees, const Font& font,
                         COLORREF colour) const {
    // GDI counts in tenths of a degree, so 12.34 degrees become 123. The font is made for this
    // call alone, since the kept fonts have no angle in their key.
    const HFONT turned = MakeFont(font, static_cast<int>(std::lround(degrees * 10)));
    SetText(dc_, turned, colour);
    TextOutW(dc_, corner.x, corner.y, text.c_str(), static_cast<int>(text.size()));
    DeleteObject(turned);
}

void Painter::Icon(IconBitmap icon, const RECT& within, int size) const {
    if (!icon) return;
    const HDC source = CreateCompatibleDC(dc_);
    SelectObject(source, icon);
    BLENDFUNCTION blend;
    blend.AlphaFormat = AC_SRC_ALPHA;
    // Source and target have the same size, so nothing is scaled: `size` must be the one the icon
    // was drawn for. An icon of 16 between 10 and 40 starts at (50 - 16) / 2 = 17.
    AlphaBlend(dc_, (within.left + within.right - size) / 2, (within.top + within.bottom - size) / 2, size, size,
               source, 0, 0, size, size, blend);
    DeleteDC(source);
}

void Painter::Picture(const RECT& place, const uint32_t* pixels) const {
    const int width = place.right - place.left, height = place.bottom - place.top;
    BITMAPINFO format;
    format.bmiHeader.biWidth = width;
    format.bmiHeader.biHeight = -height;
    SetDIBitsToDevice(dc_, place.left, place.top, static_cast<DWORD>(width), static_cast<DWORD>(height), 0, 0, 0,
                      static_cast<UINT>(height), pixels, &format, DIB_RGB_COLORS);
}

RECT Painter::VisiblePart(const RECT& rect) const {
    RECT part;
    // This is the box around the clipping region, so with an irregular region the part may hold
    // pixels that are covered. RectVisible below tests the region itself.
    GetClipBox(dc_, &part);
    IntersectRect(&part, &part, &rect);
    return part;
}

bool Painter::IsVisible(const RECT& rect) const {
    return RectVisible(dc_, &rect);
}

void Painter::ChangePixels(const RECT& rect, const PixelChange& change) const {
    const RECT part = VisiblePart(rect);
    if (IsRectEmpty(&part)) return;
    const Copy copy(dc_, part);
    // The rows are as wide as the part, not as the rectangle asked for. If only 40 to 100 of it is
    // visible, x = 45 is column 5 of a row of 60. Covered pixels stay as they are, since copying
    // back is clipped too.
    if (copy.Pixels() && change(part, copy.Pixels())) copy.PutBack();
}

void Painter::WithOpacity(const RECT& rect, double opacity, const std::function<void(const Painter&)>& paint) const {
    // Nearly opaque painting needs no copy. Here and when memory is short, `paint` draws straight
    // onto the target at full strength.
    if (IsRectEmpty(&rect) || opacity >= 0.999) return paint(*this);
    const Copy copy(dc_, rect);
    if (!copy.Pixels()) return paint(*this);
    // The shifted origin lets `paint` use the same coordinates as on the target: the rectangle's
    // corner lands on pixel (0, 0) of the copy.
    SetViewportOrgEx(copy.Dc(), -rect.left, -rect.top, nullptr);
    paint(Painter(copy.Dc(), dpi_));
    // Blend reads the copy from (0, 0), which would be shifted too without this. Pixels that
    // `paint` left alone equal the target's, so blending does not change them.
    SetViewportOrgEx(copy.Dc(), 0, 0, nullptr);
    copy.Blend(opacity);
}

// The new rectangle can only narrow the clipping in force, so clippings can be nested.
Clipping::Clipping(const Painter& painter, const RECT& rect) : dc_(painter.Dc()), saved_(SaveDC(dc_)) {
    IntersectClipRect(dc_, rect.left, rect.top, rect.right, rect.bottom);
}

Clipping::~Clipping() {
    // This also undoes fonts, colours and other settings changed since the constructor. Nested
    // clippings must end in reverse order, because restoring an outer state discards those saved
    // after it.
    RestoreDC(dc_, saved_);
}

}  // namespace rireriredor
