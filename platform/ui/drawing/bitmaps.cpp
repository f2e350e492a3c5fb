// Bitmaps and copying pixels between device contexts.

#include <algorithm>
#include <cstring>

#include "platform/ui/drawing/drawing_objects.h"

using namespace desktop;

namespace {

// The alpha byte at its full value, for pixels that come without one.
constexpr uint32_t kOpaque = 0xFF000000;

// With clear false the bitmap may show an earlier picture's pixels, as PixelBuffer can reuse
// memory. A size it refuses leaves it without memory, which ends as a null handle here.
HBITMAP NewBitmap(int width, int height, bool clear) {
    auto pixels = std::make_shared<PixelBuffer>(width, height, clear);
    return pixels->Valid() ? new BitmapObject(std::move(pixels)) : nullptr;
}

// Rows of a packed picture in memory, counted from the top.
struct PackedPicture {
    const uint8_t* bits = nullptr;
    int width = 0, height = 0, bytes = 0;
    ptrdiff_t pitch = 0;

    // Takes only uncompressed pictures of 24 or 32 bits and brings both row orders into one form,
    // so that row y is found at bits + pitch * y. INT32_MIN is refused because it has no positive
    // counterpart for std::abs.
    static bool Read(const void* bits, const BITMAPINFO* info, PackedPicture& picture) {
        const BITMAPINFOHEADER& header = info->bmiHeader;
        if (!bits || (header.biBitCount != 24 && header.biBitCount != 32) || header.biCompression != BI_RGB)
            return false;
        if (header.biWidth <= 0 || header.biHeight == 0 || header.biHeight == INT32_MIN) return false;
        picture.width = header.biWidth;
        picture.height = std::abs(header.biHeight);
        picture.bytes = header.biBitCount / 8;
        // Rows are padded to a multiple of four bytes: five pixels of 24 bits take 15 bytes, and
        // (15 + 3) & ~3 gives 16.
        picture.pitch = (static_cast<ptrdiff_t>(picture.width) * picture.bytes + 3) & ~ptrdiff_t{3};
        picture.bits = static_cast<const uint8_t*>(bits);
        if (header.biHeight > 0) {  // the last row comes first
            // The start moves to the last row in memory and the pitch turns negative. With 3 rows
            // of 16 bytes, row 0 is at offset 32 and row 2 at 0.
            picture.bits += picture.pitch * (picture.height - 1);
            picture.pitch = -picture.pitch;
        }
        return true;
    }

    // The range is not checked: callers cut x, y and count to the picture first. Pixels of 32 bits
    // are copied as they are, their fourth byte included; those of 24 bits are made opaque.
    void CopyRow(int x, int y, int count, uint32_t* target) const {
        const uint8_t* source = bits + pitch * y + static_cast<ptrdiff_t>(x) * bytes;
        if (bytes == 4) {
            std::memcpy(target, source, static_cast<size_t>(count) * 4);
            return;
        }
        // Reading four bytes and dropping one is fastest; behind the last pixel there may be nothing to read.
        for (int i = 0; i + 1 < count; ++i, source += 3) {
            uint32_t value;
            std::memcpy(&value, source, 4);
            // The fourth byte read is the next pixel's first. It lands in the alpha byte, where
            // kOpaque covers it with 0xFF.
            target[i] = value | kOpaque;
        }
        // The last pixel is put together from its three bytes, so nothing behind the picture is
        // read.
        if (count > 0) {
            target[count - 1] =
                kOpaque | static_cast<uint32_t>(source[2]) << 16 | static_cast<uint32_t>(source[1]) << 8 | source[0];
        }
    }

    QImage Image() const {  // good as long as the bits are
        // Only this form matches QImage's own layout and can be used in place. A picture stored
        // from the bottom up or with 24 bits is copied row by row.
        if (bytes == 4 && pitch > 0) return QImage(bits, width, height, pitch, QImage::Format_RGB32);
        QImage image(width, height, QImage::Format_RGB32);
        for (int y = 0; y < image.height(); ++y) CopyRow(0, y, width, reinterpret_cast<uint32_t*>(image.scanLine(y)));
        return image;
    }
};

// The way through the painter, for scaling, blending and targets without pixels of their own.
// Target is in device coordinates, with the origin already added.
BOOL DrawScaled(HDC dc, const QRect& target, const QImage& image, const QRect& source, double opacity = 1) {
    QPainter* painter = dc->Painter();
    if (!painter || target.isEmpty()) return FALSE;
    dc->Touched(target);
    // A source of a single pixel is a plain fill, with nothing to smooth between.
    painter->setRenderHint(QPainter::SmoothPixmapTransform, source.width() > 1 || source.height() > 1);
    painter->setOpacity(opacity);
    painter->drawImage(target, image, source);
    // The context keeps its painter between calls, so an opacity left behind would fade whatever
    // is drawn next.
    painter->setOpacity(1);
    return TRUE;
}

}  // namespace

HBITMAP CreateCompatibleBitmap(HDC, int width, int height) {
    return NewBitmap(width, height, false);
}

HBITMAP CreateDIBSection(HDC, const BITMAPINFO* info, UINT, void** bits, void*, DWORD) {
    const BITMAPINFOHEADER& header = info->bmiHeader;
    if (bits) *bits = nullptr;
    // Only 32 bits with the top row first are taken, because the caller gets a pointer straight
    // into the pixel buffer, which is laid out that way. The negative height says top row first;
    // INT32_MIN cannot be negated.
    if (header.biBitCount != 32 || header.biHeight >= 0 || header.biHeight == INT32_MIN) return nullptr;
    HBITMAP bitmap = NewBitmap(header.biWidth, -header.biHeight, true);
    // The pointer leads into the bitmap's own memory and is good only as long as that lives.
    if (bitmap && bits) *bits = bitmap->pixels->Row(0);
    return bitmap;
}

BOOL BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, DWORD operation) {
    if (operation != SRCCOPY || !source->pixels) return FALSE;
    const QPoint from = QPoint(sourceX, sourceY) + source->now.origin;
    const QPoint to = QPoint(x, y) + target->now.origin;
    const PixelBuffer& pixels = *source->pixels;
    // The source is cut to its picture before the shift is applied, so the cut shows up at the
    // target too. Copying 100 pixels from x = -10 to x = 0 reads from 0 on and writes from 10 on.
    const QRect there = QRect(from, QSize(width, height)) & QRect(0, 0, pixels.Width(), pixels.Height());
    const QPoint shift = to - from;
    // A target without a pixel buffer, such as a printer, is reached through its painter.
    if (!target->pixels) return DrawScaled(target, there.translated(shift), pixels.Image(), there);

    const QRect area = there.translated(shift);
    target->Touched(area);
    // Within one picture the rows are taken in the order that reads each before it is written over.
    const bool upwards = source->pixels == target->pixels && shift.y() > 0;
    // The visible region lies within the target's buffer, so the raw copying below needs no
    // further check of the target rows.
    const QRegion parts = target->Visible() & area;
    for (int i = 0; i < parts.rectCount(); ++i) {
        // A region lists its rectangles from top to bottom; moving a picture down within itself
        // takes them from the last.
        const QRect part = *(parts.begin() + (upwards ? parts.rectCount() - 1 - i : i));
        const size_t bytes = static_cast<size_t>(part.width()) * 4;
        for (int row = 0; row < part.height(); ++row) {
            // When rows 0 to 4 move down by 2, row 6 is written first, from row 4. Starting at the
            // top would overwrite row 2 before it had been read.
            const int targetY = upwards ? part.bottom() - row : part.top() + row;
            // The two ranges can overlap in one row if the shift is only sideways, which memmove
            // allows and memcpy does not.
            std::memmove(target->pixels->Row(targetY) + part.left(),
                         pixels.Row(targetY - shift.y()) + part.left() - shift.x(), bytes);
        }
    }
    return TRUE;
}

int SetDIBitsToDevice(HDC dc, int x, int y, DWORD width, DWORD height, int sourceX, int sourceY, UINT, UINT,
                      const void* bits, const BITMAPINFO* info, UINT) {
    PackedPicture picture;
    if (!PackedPicture::Read(bits, info, picture)) return 0;
    const QRect there = QRect(sourceX, sourceY, static_cast<int>(width), static_cast<int>(height)) &
                        QRect(0, 0, picture.width, picture.height);
    // The shift leads from picture to target and is subtracted to go back. With sourceX 4, x 10
    // and no origin it is 6, so target column 10 reads picture column 4.
    const QPoint shift = QPoint(x - sourceX, y - sourceY) + dc->now.origin;
    const QRect area = there.translated(shift);
    if (!dc->pixels) return DrawScaled(dc, area, picture.Image(), there) ? there.height() : 0;
    dc->Touched(area);
    for (const QRect& part : dc->Visible() & area) {
        for (int row = part.top(); row <= part.bottom(); ++row) {
            picture.CopyRow(part.left() - shift.x(), row - shift.y(), part.width(), dc->pixels->Row(row) + part.left());
        }
    }
    // Counts the rows taken from the picture, including those that clipping kept from being drawn.
    return there.height();
}

int StretchDIBits(HDC dc, int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                  int sourceHeight, const void* bits, const BITMAPINFO* info, UINT, DWORD operation) {
    PackedPicture picture;
    if (operation != SRCCOPY || !PackedPicture::Read(bits, info, picture)) return 0;
    const QRect target(QPoint(x, y) + dc->now.origin, QSize(width, height));
    const QRect there(sourceX, sourceY, sourceWidth, sourceHeight);
    // The image may point straight at the caller's bits, which is enough because it is used up
    // within this call.
    return DrawScaled(dc, target, picture.Image(), there) ? sourceHeight : 0;
}

BOOL AlphaBlend(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, int sourceWidth,
                int sourceHeight, BLENDFUNCTION blend) {
    if (!source->pixels) return FALSE;
    // With AC_SRC_ALPHA the colours are taken as already multiplied by their alpha; without it the
    // alpha byte is ignored.
    const auto format = blend.AlphaFormat & AC_SRC_ALPHA ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32;
    const QRect there(QPoint(sourceX, sourceY) + source->now.origin, QSize(sourceWidth, sourceHeight));
    // The constant alpha applies on top of that of the pixels: 255 leaves them as they are, 128
    // gives an opacity of about 0.5.
    return DrawScaled(target, {QPoint(x, y) + target->now.origin, QSize(width, height)}, source->pixels->Image(format),
                      there, blend.SourceConstantAlpha / 255.0);
}
