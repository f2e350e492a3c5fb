#pragma once

// What stands behind the drawing handles. Private to the window layer.

#include <QColor>
#include <QFont>
#include <QFontMetrics>
#include <QIcon>
#include <QImage>
#include <QPainter>
#include <QPen>
#include <QRegion>
#include <cstdlib>
#include <memory>
#include <vector>

#include "platform/base/memory.h"
#include "platform/ui/gdi.h"

struct GdiObject {
    explicit GdiObject(bool isStock = false) : stock(isStock) {}
    virtual ~GdiObject() = default;
    GdiObject(const GdiObject&) = delete;
    GdiObject& operator=(const GdiObject&) = delete;
    void Release() {
        if (--references == 0) delete this;
    }
    int references = 1;
    bool stock;  // also the system's brushes: DeleteObject leaves them alone
};

namespace desktop {

// A share in a drawing object, so that it outlives its DeleteObject while something still draws with it.
template <typename T>
class ObjectRef {
  public:
    ObjectRef() = default;
    explicit ObjectRef(T* object) : object_(object) {
        if (object_) ++object_->references;
    }
    ObjectRef(const ObjectRef& other) : ObjectRef(other.object_) {}
    ObjectRef(ObjectRef&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    ObjectRef& operator=(ObjectRef other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~ObjectRef() {
        if (object_) object_->Release();
    }
    T* get() const { return object_; }
    T* operator->() const { return object_; }
    explicit operator bool() const { return object_ != nullptr; }

  private:
    T* object_ = nullptr;
};

using PixelMemory = std::unique_ptr<uint32_t[], base::FreeBlock>;

// 32-bit pixels that a window or a bitmap and the contexts that draw on it share.
class PixelBuffer {
  public:
    PixelBuffer(int width, int height, bool clear = false);
    ~PixelBuffer();
    PixelBuffer(const PixelBuffer&) = delete;
    PixelBuffer& operator=(const PixelBuffer&) = delete;
    bool Valid() const { return bits_ != nullptr; }
    int Width() const { return width_; }
    int Height() const { return height_; }
    uint32_t* Row(int y) const { return bits_.get() + static_cast<size_t>(y) * static_cast<size_t>(width_); }
    // A picture over these pixels, without a copy; several can be drawn on at a time.
    QImage Image(QImage::Format format = QImage::Format_RGB32) const;

  private:
    int width_, height_;
    PixelMemory bits_;
};

QColor ToColor(COLORREF colour);
void UpdateSystemBrushes();  // after a change of the colours
COLORREF ToColorRef(const QColor& colour);
inline QRect ToQRect(const RECT& rect) {
    return {rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top};
}
inline RECT ToRect(const QRect& rect) {
    return {rect.left(), rect.top(), rect.right() + 1, rect.bottom() + 1};
}
inline QString ToQString(LPCWSTR text) {
    return text ? QString(reinterpret_cast<const QChar*>(text)) : QString();
}
inline std::u16string ToText(const QString& text) {
    return {reinterpret_cast<const char16_t*>(text.utf16()), static_cast<size_t>(text.size())};
}
// A label as it is shown: without the "&" before its access key, and with "&&" as one.
inline QString WithoutMarks(QString text) {
    return text.replace("&&", QString(QChar(1))).remove('&').replace(QChar(1), '&');
}
// Copies as much of a text as fits, ended by a zero. Returns the number of characters without it.
int CopyText(const QString& text, LPWSTR buffer, int size);

QFont InterfaceFont(int dpi);  // 9 points
// The bitmap as a picture with its own transparency.
QPixmap PictureOf(HBITMAP bitmap);

}  // namespace desktop

struct BrushObject : GdiObject {
    explicit BrushObject(const QColor& brushColor, bool isStock = false) : GdiObject(isStock), color(brushColor) {}
    QColor color;            // invalid: the hollow brush
    bool ofContext = false;  // DC_BRUSH
};
struct PenObject : GdiObject {
    explicit PenObject(const QPen& qtPen, bool isStock = false) : GdiObject(isStock), pen(qtPen) {}
    QPen pen;
    bool ofContext = false;  // DC_PEN
};
struct FontObject : GdiObject {
    explicit FontObject(const QFont& qtFont, bool isStock = false)
        : GdiObject(isStock), font(qtFont), metrics(qtFont) {}
    QFont font;
    QFontMetrics metrics;
    int escapement = 0;
};
struct BitmapObject : GdiObject {
    explicit BitmapObject(std::shared_ptr<desktop::PixelBuffer> buffer) : pixels(std::move(buffer)) {}
    std::shared_ptr<desktop::PixelBuffer> pixels;
};
struct IconObject {
    QImage picture;
    QPoint hotSpot;
    Qt::CursorShape shape = Qt::ArrowCursor;  // of a system cursor, which has no picture
};

struct DeviceContext {
    struct State {
        QPoint origin;
        QRegion clip;  // in pixels of the target, where `clipped`
        bool clipped = false;
        desktop::ObjectRef<BrushObject> brush;
        desktop::ObjectRef<PenObject> pen;
        desktop::ObjectRef<FontObject> font;
        COLORREF textColour = 0, backColour = RGB(255, 255, 255), brushColour = RGB(255, 255, 255), penColour = 0;
        int backMode = OPAQUE;
        QPoint position;
    };

    DeviceContext();
    ~DeviceContext();
    DeviceContext(const DeviceContext&) = delete;
    DeviceContext& operator=(const DeviceContext&) = delete;

    void Target(std::shared_ptr<desktop::PixelBuffer> buffer);  // ends drawing on the one before
    // What can be drawn on: the target without what is clipped away.
    const QRegion& Visible();
    // The painter for everything that is not done on the pixels themselves. Null without a target. Coordinates are the
    // target's own, so callers add `origin`.
    QPainter* Painter();
    void ClipChanged() { visibleKnown = false; }
    QRect Placed(const RECT& rect) const { return desktop::ToQRect(rect).normalized().translated(now.origin); }
    void Touched(const QRect& area);  // in pixels of the target
    QPen CurrentPen() const;
    QColor CurrentBrush() const;

    State now;
    std::vector<State> saved;
    QRegion updateRegion;  // of BeginPaint, where `painting`
    bool painting = false;
    std::shared_ptr<desktop::PixelBuffer> pixels;  // null on a printer and for measuring only
    desktop::ObjectRef<BitmapObject> bitmap;
    HWND window = nullptr;
    QRect dirty;  // drawn since GetDC
    int dpi = 96;

    struct Printer {
        virtual ~Printer() = default;
        virtual QPainter* Painter() = 0;  // null between pages
        virtual int Caps(int index) const = 0;
    };
    std::unique_ptr<Printer> printer;

  private:
    QRegion visible;
    bool visibleKnown = false, painterClipKnown = false;
    QImage image;
    std::unique_ptr<QPainter> painter;
};
