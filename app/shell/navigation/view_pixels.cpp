/*
 * Takes pictures of the pages as composed, without overlays, and puts them on the clipboard.
 * ViewPixels composes a frame of the active view and PixelsOf cuts the wanted rectangle out,
 * copying it so that the image does not depend on the frame. Frames and clipboard bitmaps hold
 * blue first, PixelImage holds red first, so the bytes are swapped on the way in and again on the
 * way out.
 */
#include "app/shell/navigation/view_pixels.h"

#include <algorithm>
#include <cstring>

#include "app/rendering/document_view.h"
#include "app/shell/documents/tabs/active.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/window/bands.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/gdi.h"

namespace rireriredor {
namespace {

constexpr int kLeastSide = 2;
constexpr ptrdiff_t kPixelBytes = 3;

uint32_t picturesCopied = 0;

void CopySwappingRedAndBlue(const uint8_t* from, uint8_t* to, int32_t pixels) {
    // Reversing three bytes swaps the outer two, so the same function serves both directions.
    // reverse_copy returns the end of what it wrote, which moves `to` along.
    for (; pixels > 0; --pixels, from += kPixelBytes) to = std::reverse_copy(from, from + kPixelBytes, to);
}

// An image as the clipboard takes it: its rows run from the bottom, each filled up to a multiple of four bytes.
HGLOBAL PackedBitmapOf(const PixelImage& image) {
    BITMAPINFOHEADER header{.biWidth = image.width, .biHeight = image.height, .biBitCount = 24};
    // Rounded up to a multiple of four: 5 pixels use 15 bytes and get a row of 16. GMEM_ZEROINIT
    // leaves the filling at zero.
    const ptrdiff_t used = kPixelBytes * image.width, rowSize = (used + 3) / 4 * 4;
    header.biSizeImage = static_cast<DWORD>(rowSize * image.height);
    const HGLOBAL memory = GlobalAlloc(GMEM_MOVEABLE | GMEM_ZEROINIT, sizeof header + header.biSizeImage);
    if (!memory) return nullptr;
    auto* target = static_cast<uint8_t*>(GlobalLock(memory));
    std::memcpy(target, &header, sizeof header);
    target += sizeof header;
    // A positive height means that the bottom row comes first, so the image is read from its last
    // row up.
    for (int32_t y = image.height - 1; y >= 0; --y, target += rowSize)
        CopySwappingRedAndBlue(image.pixels.data() + y * used, target, image.width);
    GlobalUnlock(memory);
    return memory;
}

}  // namespace

std::optional<PixelImage> ViewPixels(RECT rect) {
    SettleRender();  // so that no page is still a placeholder
    ComposedFrame frame;
    if (!HasDocument() || !View().Compose(ScrollY(), ViewZoom(), ViewRotation(), &frame) || !frame.pixels)
        return std::nullopt;
    return PixelsOf(frame, DocumentArea(), rect);
}

std::optional<PixelImage> PixelsOf(const ComposedFrame& frame, const RECT& area, RECT rect) {
    // The frame and the area may differ in size; only what both cover can be cut out.
    const RECT shown{0, 0, std::min(frame.width, area.right - area.left),
                     std::min(frame.height, area.bottom - area.top)};
    OffsetRect(&rect, -area.left, -area.top);
    // Without any overlap IntersectRect empties the rectangle, and the check of the sides below
    // then returns nothing.
    IntersectRect(&rect, &rect, &shown);
    PixelImage image{rect.right - rect.left, rect.bottom - rect.top, {}};
    if (image.width < kLeastSide || image.height < kLeastSide) return std::nullopt;
    image.pixels.resize(static_cast<size_t>(kPixelBytes * image.width * image.height));
    for (ptrdiff_t y = 0; y < image.height; ++y) {
        // Rows in the frame are `stride` bytes apart, while those of the image follow each other
        // without a gap.
        CopySwappingRedAndBlue(frame.pixels + (rect.top + y) * frame.stride + kPixelBytes * rect.left,
                               image.pixels.data() + y * kPixelBytes * image.width, image.width);
    }
    return image;
}

bool CopyPixelsToClipboard(const PixelImage& image) {
    const HGLOBAL bitmap = PackedBitmapOf(image);
    bool taken = false;
    if (bitmap && OpenClipboard(MainWindow())) {
        EmptyClipboard();
        taken = SetClipboardData(CF_DIB, bitmap) != nullptr;
        CloseClipboard();
    }
    if (taken) ++picturesCopied;
    // Once SetClipboardData has taken the bitmap, the system owns it, and freeing it here would
    // destroy what was copied. Otherwise it is still ours.
    if (!taken) GlobalFree(bitmap);
    return taken;
}

uint32_t PicturesCopied() {
    return picturesCopied;
}

}  // namespace rireriredor
