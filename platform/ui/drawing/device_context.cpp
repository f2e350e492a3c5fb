// Device contexts: what they draw on, their clipping and what is selected into them.

#include <QApplication>
#include <QPainterPath>
#include <QScreen>
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "platform/ui/drawing/drawing_objects.h"
#include "platform/ui/program.h"
#include "platform/ui/windows/window_object.h"

namespace desktop {
namespace {

// A window that is painted through a memory bitmap makes and frees one of the same size with every frame. Keeping the
// last one saves the system from handing out and clearing megabytes each time.
constexpr size_t kWorthKeeping = 256 * 256;
// 2^28 pixels of four bytes make 1 GiB. The product is formed in 64 bits, since two large sides
// would overflow an int.
constexpr int64_t kMostPixels = int64_t{1} << 28;
PixelMemory spare;
// Tells the size of the spare in pixels, and 0 that there is none. The two have to change
// together.
size_t spareSize = 0;

// Owns the brushes that GetSysColorBrush hands out, one for each index asked for.
std::map<int, std::unique_ptr<BrushObject>> systemBrushes;

// Fresh memory is always zeroed, so a caller's wish for a clear buffer matters only when the spare
// is reused. A failed allocation is passed on as null.
PixelMemory Allocate(size_t pixels) {
    PixelMemory memory(static_cast<uint32_t*>(base::AllocateBlock(pixels * sizeof(uint32_t))));
    if (memory) std::fill_n(memory.get(), pixels, 0u);
    return memory;
}

}  // namespace

PixelBuffer::PixelBuffer(int width, int height, bool clear) : width_(width), height_(height) {
    // A refused size leaves bits_ null, which callers have to check before they touch a row.
    if (width <= 0 || height <= 0 || int64_t{width} * height > kMostPixels) return;
    const size_t size = static_cast<size_t>(width) * static_cast<size_t>(height);
    // Only an exact match is reused. An accepted size is at least 1, so it never equals the 0 of a
    // missing spare.
    if (spareSize != size) {
        bits_ = Allocate(size);
        return;
    }
    spareSize = 0;
    bits_ = std::move(spare);
    // Without this the former picture would still be there; callers that paint over everything
    // save the time.
    if (clear) std::fill_n(bits_.get(), size, 0u);
}

PixelBuffer::~PixelBuffer() {
    const size_t size = static_cast<size_t>(width_) * static_cast<size_t>(height_);
    // A buffer without memory must not get further, for it would replace a good spare with
    // nothing. Small ones are left out so that they do not push out a large one.
    if (!bits_ || size < kWorthKeeping) return;
    spare = std::move(bits_);
    spareSize = size;
}

// The image borrows the buffer's memory without copying, so it must not outlive the buffer, and
// drawing on it changes the bitmap.
QImage PixelBuffer::Image(QImage::Format format) const {
    return {reinterpret_cast<uchar*>(bits_.get()), width_, height_, width_ * qsizetype{sizeof(uint32_t)}, format};
}

void UpdateSystemBrushes() {
    // The brushes are recoloured in place, so handles given out earlier stay good and show the new
    // colours.
    for (auto& [index, brush] : systemBrushes) brush->color = ToColor(GetSysColor(index));
}

QColor ToColor(COLORREF colour) {
    return {GetRValue(colour), GetGValue(colour), GetBValue(colour)};
}

COLORREF ToColorRef(const QColor& colour) {
    return RGB(colour.red(), colour.green(), colour.blue());
}

// The size includes the closing zero, the result does not: eight characters into a buffer of 5
// give 4 and a zero. The text is cut by UTF-16 units.
int CopyText(const QString& text, LPWSTR buffer, int size) {
    if (!buffer || size <= 0) return 0;
    const int length = static_cast<int>(std::min<qsizetype>(text.size(), size - 1));
    std::copy_n(reinterpret_cast<const char16_t*>(text.utf16()), length, buffer);
    buffer[length] = 0;
    return length;
}

QPixmap PictureOf(HBITMAP bitmap) {
    // The copy frees the picture from the bitmap's memory, which may be drawn on or released
    // later.
    return QPixmap::fromImage(bitmap->pixels->Image(QImage::Format_ARGB32_Premultiplied).copy());
}

}  // namespace desktop

using namespace desktop;

DeviceContext::DeviceContext() {
    now.brush = ObjectRef(static_cast<BrushObject*>(GetStockObject(WHITE_BRUSH)));
    now.pen = ObjectRef(static_cast<PenObject*>(GetStockObject(BLACK_PEN)));
    now.font = ObjectRef(static_cast<FontObject*>(GetStockObject(DEFAULT_GUI_FONT)));
}

DeviceContext::~DeviceContext() = default;

void DeviceContext::Target(std::shared_ptr<PixelBuffer> buffer) {
    // The order matters: the painter draws on the image, and the image borrows the memory of the
    // pixels, so each goes before what it rests on.
    painter.reset();
    image = {};
    pixels = std::move(buffer);
    ClipChanged();
}

// The area that may be drawn on, in device coordinates, worked out again only after something has
// changed it. It starts from the whole surface, is narrowed to the update region while painting,
// and then to the clip. A context with neither pixels nor a printer has an empty one.
const QRegion& DeviceContext::Visible() {
    if (!visibleKnown) {
        visible = QRegion();
        if (pixels) visible = QRegion(0, 0, pixels->Width(), pixels->Height());
        if (printer) visible = QRegion(0, 0, printer->Caps(HORZRES), printer->Caps(VERTRES));
        if (painting) visible &= updateRegion;
        if (now.clipped) visible &= now.clip;
        visibleKnown = true;
        // The painter still holds the old region and has to be given this one before it next
        // draws.
        painterClipKnown = false;
    }
    return visible;
}

// Gives a painter whose clip is up to date, or null if there is nothing to draw on. Ask for it
// anew before each drawing, as Target discards the one before.
QPainter* DeviceContext::Painter() {
    if (printer) {
        QPainter* page = printer->Painter();
        // The printer's painter is not kept by this context, so its clip is set at each call.
        if (page && now.clipped) page->setClipRegion(now.clip);
        if (page && !now.clipped) page->setClipping(false);
        return page;
    }
    if (!pixels) return nullptr;
    // Called for what it does on the side: it brings the region up to date and marks the painter's
    // clip as old if it had to.
    Visible();
    if (!painter) {
        image = pixels->Image();
        painter = std::make_unique<QPainter>(&image);
        painterClipKnown = false;
    }
    if (!painterClipKnown) {
        painter->setClipRegion(visible);
        painterClipKnown = true;
    }
    return painter.get();
}

void DeviceContext::Touched(const QRect& area) {
    if (printer) return;
    // Drawing on a window outside of painting is collected here, and ReleaseDC asks for the
    // repaint that brings it to the screen.
    if (window && !painting) dirty |= area;
}

QPen DeviceContext::CurrentPen() const {
    QPen pen = now.pen->pen;
    // The colour is looked up at the time of drawing, so SetDCPenColor works on a pen that is
    // already selected, and the shared stock pen is never altered. CurrentBrush does the same.
    if (now.pen->ofContext) pen.setColor(ToColor(now.penColour));
    return pen;
}

QColor DeviceContext::CurrentBrush() const {
    return now.brush->ofContext ? ToColor(now.brushColour) : now.brush->color;
}

// ---- Contexts

HDC GetDC(HWND handle) {
    auto dc = std::make_unique<DeviceContext>();
    Window* window = Find(handle);
    // Only an OwnWindow has pixels to draw on. Another window, or none, gives a context that knows
    // its dpi, while its Painter returns null.
    if (auto* own = dynamic_cast<OwnWindow*>(window)) {
        dc->Target(own->Pixels());
        dc->window = handle;
    }
    dc->dpi = static_cast<int>(GetDpiForWindow(handle));
    return dc.release();
}

int ReleaseDC(HWND, HDC dc) {
    if (!dc) return 0;
    Window* window = Find(dc->window);
    // The dirty region counts from the client area's corner, the widget from its own, hence the
    // shift. update only schedules the repaint, so several releases can be shown at once.
    if (window && !dc->dirty.isEmpty()) window->widget->update(dc->dirty.translated(window->Client().topLeft()));
    delete dc;
    return 1;
}

HDC CreateCompatibleDC(HDC dc) {
    auto memory = std::make_unique<DeviceContext>();
    // A null context is allowed and leaves the default dpi.
    if (dc) memory->dpi = dc->dpi;
    return memory.release();
}

BOOL DeleteDC(HDC dc) {
    delete dc;
    return dc != nullptr;
}

int SaveDC(HDC dc) {
    // Saves the origin, clip, colours, brush, pen and font held in now. The selected bitmap is
    // kept outside of it and is not brought back by RestoreDC.
    dc->saved.push_back(dc->now);
    return static_cast<int>(dc->saved.size());
}

BOOL RestoreDC(HDC dc, int saved) {
    const int count = static_cast<int>(dc->saved.size());
    // A negative number counts back from the latest, a positive one is what SaveDC returned. With
    // three saved, -1 gives index 2 and 1 gives index 0. Zero always ends below zero or past the
    // end and is refused.
    const int wanted = saved < 0 ? count + saved : saved - 1;
    if (wanted < 0 || wanted >= count) return FALSE;
    dc->now = std::move(dc->saved[static_cast<size_t>(wanted)]);
    // The restored state and all saved after it are dropped, so each can be restored only once.
    dc->saved.resize(static_cast<size_t>(wanted));
    dc->ClipChanged();
    return TRUE;
}

int GetDeviceCaps(HDC dc, int index) {
    if (dc->printer) return dc->printer->Caps(index);
    // The size is that of the primary screen, whatever the context draws on.
    const QSize screen = QApplication::primaryScreen()->size();
    switch (index) {
        case LOGPIXELSX:
        case LOGPIXELSY:
            return dc->dpi;
        case BITSPIXEL:
            return 32;
        case HORZRES:
            return screen.width();
        case VERTRES:
            return screen.height();
    }
    return 0;
}

BOOL SetViewportOrgEx(HDC dc, int x, int y, POINT* before) {
    if (before) *before = {dc->now.origin.x(), dc->now.origin.y()};
    // The clip is held in device coordinates, so moving the origin leaves it where it is and
    // nothing has to be worked out again.
    dc->now.origin = {x, y};
    return TRUE;
}

// ---- Clipping

namespace {

int Complexity(const QRegion& region) {
    return region.isEmpty() ? NULLREGION : region.rectCount() == 1 ? SIMPLEREGION : COMPLEXREGION;
}

// Replaces the clip, and ClipChanged makes Visible work out the region anew. The answer describes
// the clip alone, not what is left of it on the surface.
int Clip(HDC dc, const QRegion& region) {
    dc->now.clip = region;
    dc->now.clipped = true;
    dc->ClipChanged();
    return Complexity(region);
}

QRegion ClipOf(HDC dc) {
    // Stands for no clip at all, so that intersecting needs no special case. The sides of 2^25
    // leave ample room before an int overflows.
    constexpr int kFar = 1 << 24;
    return dc->now.clipped ? dc->now.clip : QRegion(-kFar, -kFar, 2 * kFar, 2 * kFar);
}

}  // namespace

int IntersectClipRect(HDC dc, int left, int top, int right, int bottom) {
    // Each call can only narrow the clip; a wider one comes back through RestoreDC.
    return Clip(dc, ClipOf(dc) & dc->Placed({left, top, right, bottom}));
}

int GetClipBox(HDC dc, RECT* rect) {
    // The region is in device coordinates, so the origin is taken off again to give the caller its
    // own.
    const QRegion& visible = dc->Visible();
    *rect = visible.isEmpty() ? RECT{} : ToRect(visible.boundingRect().translated(-dc->now.origin));
    return Complexity(visible);
}

BOOL RectVisible(HDC dc, const RECT* rect) {
    return dc->Visible().intersects(dc->Placed(*rect));
}

// ---- Objects

HGDIOBJ SelectObject(HDC dc, HGDIOBJ handle) {
    auto* object = static_cast<GdiObject*>(handle);
    // The former object is handed back for the caller to select again later, as is the custom with
    // these calls.
    auto swap = [](auto& slot, auto* chosen) -> HGDIOBJ {
        auto* before = slot.get();
        slot = ObjectRef(chosen);
        return before;
    };
    // The kind of object decides which slot it goes to. A null handle fails each cast and ends in
    // the null result further down.
    if (auto* brush = dynamic_cast<BrushObject*>(object)) return swap(dc->now.brush, brush);
    if (auto* pen = dynamic_cast<PenObject*>(object)) return swap(dc->now.pen, pen);
    if (auto* font = dynamic_cast<FontObject*>(object)) return swap(dc->now.font, font);
    auto* bitmap = dynamic_cast<BitmapObject*>(object);
    // A bitmap can be selected only into a memory context; a window or a printer brings its own
    // surface.
    if (!bitmap || dc->window || dc->printer) return nullptr;
    // A context without a bitmap has one dot that nobody sees; it stands for "none before".
    static BitmapObject* const dot = new BitmapObject(std::make_shared<PixelBuffer>(1, 1));
    HGDIOBJ before = dc->bitmap ? dc->bitmap.get() : dot;
    dc->bitmap = ObjectRef(bitmap);
    // Target also drops the painter, which would otherwise go on drawing into the former bitmap.
    dc->Target(bitmap->pixels);
    return before;
}

BOOL DeleteObject(HGDIOBJ handle) {
    auto* object = static_cast<GdiObject*>(handle);
    if (!object) return FALSE;
    // Stock objects are shared, so deleting one does nothing but still reports success.
    if (!object->stock) object->Release();
    return TRUE;
}

HBRUSH CreateSolidBrush(COLORREF colour) {
    return new BrushObject(ToColor(colour));
}

HPEN CreatePen(int style, int width, COLORREF colour) {
    // The list is indexed by the style, from PS_SOLID = 0 to PS_NULL = 5, so its order must not
    // change.
    static constexpr Qt::PenStyle kStyles[] = {Qt::SolidLine,   Qt::DashLine,       Qt::DotLine,
                                               Qt::DashDotLine, Qt::DashDotDotLine, Qt::NoPen};
    if (style < 0 || style > PS_NULL) return nullptr;
    // A width of 0 asks for the thinnest line and becomes 1.
    return new PenObject(QPen(ToColor(colour), std::max(width, 1), kStyles[style], Qt::RoundCap, Qt::RoundJoin));
}

HGDIOBJ GetStockObject(int index) {
    // Built once, at the first call, and kept to the end. Indexes that are not filled in below
    // stay null and are returned as null.
    static const std::array<GdiObject*, DC_PEN + 1> objects = [] {
        std::array<GdiObject*, DC_PEN + 1> made{};
        auto pen = [](QRgb colour) { return new PenObject(QPen(QColor(colour), 1), true); };
        made[WHITE_BRUSH] = new BrushObject(Qt::white, true);
        made[LTGRAY_BRUSH] = new BrushObject(QColor(192, 192, 192), true);
        made[GRAY_BRUSH] = new BrushObject(QColor(128, 128, 128), true);
        made[BLACK_BRUSH] = new BrushObject(Qt::black, true);
        // An invalid QColor stands for no colour and differs from black.
        made[NULL_BRUSH] = new BrushObject(QColor(), true);
        made[WHITE_PEN] = pen(0xFFFFFF);
        made[BLACK_PEN] = pen(0);
        made[NULL_PEN] = new PenObject(QPen(Qt::NoPen), true);
        auto* brush = new BrushObject(Qt::white, true);
        brush->ofContext = true;
        made[DC_BRUSH] = brush;
        auto* contextPen = pen(0);
        contextPen->ofContext = true;
        made[DC_PEN] = contextPen;
        return made;
    }();
    if (index == DEFAULT_GUI_FONT) {
        static std::map<int, std::unique_ptr<FontObject>> fonts;  // it follows the screen
        const int dpi = static_cast<int>(GetDpiForWindow(nullptr));
        // One font is kept for each dpi, so a handle given out before the scale changed stays
        // good.
        std::unique_ptr<FontObject>& font = fonts[dpi];
        if (!font) font = std::make_unique<FontObject>(InterfaceFont(dpi), true);
        return font.get();
    }
    return index >= 0 && index <= DC_PEN ? objects[static_cast<size_t>(index)] : nullptr;
}

COLORREF GetSysColor(int index) {
    const Colours& colours = CurrentColours();
    switch (index) {
        case COLOR_WINDOW:
            return colours.field;
        case COLOR_WINDOWTEXT:
        case COLOR_BTNTEXT:
            return colours.text;
        case COLOR_HIGHLIGHT:
            return colours.accent;
        case COLOR_HIGHLIGHTTEXT:
            return RGB(255, 255, 255);
        case COLOR_GRAYTEXT:
            return colours.secondaryText;
    }
    // Any index not listed gets the colour of the face, so there is no failure to check for.
    return colours.face;
}

HBRUSH GetSysColorBrush(int index) {
    std::unique_ptr<BrushObject>& brush = systemBrushes[index];
    // Marked as stock, so that DeleteObject leaves alone what the map owns.
    if (!brush) brush = std::make_unique<BrushObject>(ToColor(GetSysColor(index)), true);
    return brush.get();
}

COLORREF SetDCBrushColor(HDC dc, COLORREF colour) {
    // The new colour shows only while DC_BRUSH is selected; the former one is returned so that the
    // caller can put it back.
    return std::exchange(dc->now.brushColour, colour);
}
COLORREF SetDCPenColor(HDC dc, COLORREF colour) {
    return std::exchange(dc->now.penColour, colour);
}
