/*
 * Sends pages out as pixels: to a printer in strips, to image files, or as PNG bytes to a
 * callback. Each way works out a size in pixels, then draws through PageStrips so that a large
 * page needn't be in memory at once. PrintPage pushes strips to its callback, while WithPageRows
 * lets an encoder pull single rows. Widgets that are held back are left out in both.
 */
#include "engine/api/page_output.h"

#include <algorithm>
#include <cmath>

#include "engine/api/render.h"
#include "engine/cos/number_format.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/held_back_fields.h"
#include "engine/image/files/image_writer.h"
#include "engine/render/page_strips.h"
#include "engine/render/raster/target_bitmap.h"
#include "platform/base/png.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Used when the caller gives no resolution.
constexpr uint32_t kUsualDpi = 150;

struct Size {
    int32_t width = 0, height = 0;
};

// Halves away from zero.
int32_t Rounded(double value) {
    // The limits keep absurd page sizes within int32_t. A negative size becomes 0, which the
    // callers refuse.
    return static_cast<int32_t>(std::clamp<int64_t>(TruncToInt(std::round(value)), 0, 1'000'000));
}

Size SizeAt(const PageGeometry& page, uint32_t dpi) {
    // A page of 595 by 842 points at 150 dpi is 1239.6 by 1754.2, so 1240 by 1754 pixels.
    const double zoom = dpi / 72.0;
    return {Rounded(page.Width() * zoom), Rounded(page.Height() * zoom)};
}

// ---- Paper

// One direction of the printable area, without its margins unless they leave no room.
struct Extent {
    int32_t start, length;

    Extent(int32_t areaStart, int32_t areaLength, int32_t margin, int32_t pictureLength)
        : start(areaStart), length(areaLength < 1 ? pictureLength : areaLength) {
        // Computed in 64 bits, since twice a large margin may not fit in 32. An area of 1000 with
        // margins of 50 leaves 900 from 50 on; with margins of 500 nothing is left, and the full
        // area is used.
        const int64_t rest = length - 2 * int64_t{margin};
        if (rest <= 0 || rest > INT32_MAX) return;
        start += margin;
        length = static_cast<int32_t>(rest);
    }
    // A picture longer than the area would begin before it by half the excess.
    int32_t Middle(int32_t shownLength) const { return start + (length - shownLength) / 2; }
};

// A negative index means the open page.
bool PrintPage(const TTavroPdfDoc& doc, int32_t pageIndex, const TPrintPlace& place, PrintStripCallback callback,
               void* userData) {
    Size picture;
    PageParts parts;
    parts.annotations.printing = parts.annotations.printsWhatIsFilledIn = true;
    {
        // Held just while the document is looked at. It must be released before the strips go to
        // the callback.
        const ReadLock lock(doc.lock);
        parts.annotations.skipHandles = HeldBackWidgets(doc);
        if (pageIndex < 0) pageIndex = doc.openPage;
        const TTavroPdfPage* page = doc.PageAt(pageIndex);
        if (page) picture = SizeAt(page->Geometry(), place.dpi > 0 ? static_cast<uint32_t>(place.dpi) : kUsualDpi);
    }
    // A page that doesn't exist leaves the size at zero and ends here as well.
    if (picture.width < 1 || picture.height < 1) return false;

    const Extent across(place.left, place.width, place.marginX, picture.width);
    const Extent down(place.top, place.height, place.marginY, picture.height);
    // The smaller ratio wins, so the whole page fits and keeps its proportions.
    const double scale = std::min(1.0 * down.length / picture.height, 1.0 * across.length / picture.width);
    const Size shown = {std::max(1, Rounded(picture.width * scale)), std::max(1, Rounded(picture.height * scale))};
    const int32_t left = across.Middle(shown.width), top = down.Middle(shown.height);
    // Shrinking is done by drawing fewer pixels, enlarging by the receiver. A picture of 1240 by
    // 1754 on an area of 4960 by 7016 keeps its pixels and is shown four times as large.
    if (scale < 1) picture = shown;

    PageStrips strips(doc, pageIndex, picture.width, picture.height, parts);
    // Places are computed from the top of the picture, not added up strip by strip, so rounding
    // errors don't grow down the page.
    const auto rowOnPaper = [&](int32_t row) { return top + Rounded(1.0 * row * shown.height / picture.height); };
    for (int32_t row = 0; row < picture.height; row += strips.Rows()) {
        constexpr int32_t kOverlap = 2;
        // Neighbouring strips share two rows, so that rounding on paper leaves no gap between
        // them. If a strip has 500 rows, the first covers 0 to 501 and the next begins at 500.
        const int32_t end = std::min(row + strips.Rows() + kOverlap, picture.height);
        Bitmap* const drawn = strips.Draw(row, end);
        if (!drawn) return false;
        // Each pixel changes the order of its colours in its place.
        TargetBitmap pixels{reinterpret_cast<uint8_t*>(drawn->pixels.data()), picture.width, end - row,
                            picture.width * 4, kPixelsBgra};
        pixels.Put(*drawn, 0, 0);
        const int32_t y = rowOnPaper(row);
        const TPrintStrip strip{left, y, shown.width, rowOnPaper(end) - y, picture.width, end - row, pixels.pixels};
        if (!callback(userData, &strip)) return false;
    }
    return true;
}

// ---- Image files

Size ImageSize(const PageGeometry& page, uint32_t dpi, int32_t width, int32_t height) {
    if (width > 0 && height > 0) return {width, height};
    // A single given side sets the other by the page's proportions: width 1000 on a page of 600 by
    // 900 gives height 1500.
    if (width > 0) return {width, Rounded(width * page.Height() / page.Width())};
    if (height > 0) return {Rounded(height * page.Width() / page.Height()), height};
    return SizeAt(page, dpi);
}

bool WithPageRows(const TTavroPdfDoc& doc, int32_t page, int32_t dpi, int32_t width, int32_t height,
                  const std::function<bool(const PictureRows&)>& write) {
    constexpr int32_t kLargestSide = 20000;
    if (!doc.PageAt(page - 1)) return false;
    const PageGeometry geometry = doc.PageAt(page - 1)->Geometry();
    const uint32_t resolution = dpi ? static_cast<uint32_t>(dpi) : kUsualDpi;
    const Size size = ImageSize(geometry, resolution, width, height);
    // Checked before any buffer is made, as width and height may come straight from the caller.
    if (std::min(size.width, size.height) < 1 || std::max(size.width, size.height) > kLargestSide) return false;

    PageParts parts;
    parts.annotations.skipHandles = HeldBackWidgets(doc);
    PageStrips strips(doc, page - 1, size.width, size.height, parts);
    const Bitmap* strip = nullptr;
    // The one row that all calls share. A row that the encoder gets is valid until it asks for the
    // next.
    std::vector<uint8_t> rgb(static_cast<size_t>(size.width) * 3);
    TargetBitmap row{rgb.data(), size.width, 1, size.width * 3, kPixelsRgb};
    PictureRows picture{size.width, size.height, 1.0 * resolution, 1.0 * resolution, nullptr};
    // The resolution follows from the size here, not from dpi: 1224 pixels across 612 points are
    // 144 dpi.
    if (width > 0 || height > 0) {
        picture.dpiX = size.width * 72 / geometry.Width();
        picture.dpiY = size.height * 72 / geometry.Height();
    }
    // This refers to locals of the function, so the writer must be done with the picture when it
    // returns.
    picture.row = [&](int32_t y) -> const uint8_t* {
        if (!strip || y < strip->box.y0 || y >= strip->box.y1) {
            // Strips start at multiples of their height, so rows may be asked for in any order.
            // With 512 rows to a strip, row 1300 draws the one from 1024. Going on within it costs
            // no further drawing.
            const int32_t top = y / strips.Rows() * strips.Rows();
            strip = strips.Draw(top, top + strips.Rows());
            if (!strip) return nullptr;
        }
        row.Put(*strip, 0, strip->box.y0 - y);
        return row.pixels;
    };
    return write(picture);
}

bool WriteImage(const std::string& path, const PictureRows& picture, int32_t tiffOption, int32_t imageType) {
    switch (imageType) {
        case kImageTiff:
        case 6:
            return WriteTiffFile(path, picture, tiffOption != kTiffUncompressed);
        case kImageJpeg:
            return WriteJpegFile(path, picture);
        case kImagePng:
            return WritePngFile(path, picture);
        default:
            // Any type not named above is written as BMP.
            return WriteBmpFile(path, picture);
    }
}

}  // namespace

int32_t pdfPrintPage(Handle document, int32_t page, const TPrintPlace* place, PrintStripCallback callback,
                     void* userData) try {
    // The callback may let messages through: no lock is held while it runs.
    const auto* doc = DocFromHandle(document);
    if (!doc || !place || !callback) return 0;
    // Page 0 and negative numbers become -1, the open page. Page 1 becomes index 0.
    return PlainResult(PrintPage(*doc, std::max(page, 0) - 1, *place, callback, userData));
} catch (...) {
    ReportException(document);
    return 0;
}

int32_t RenderPageToImage(Handle document, int32_t page, const char16_t* path, int32_t dpi, int32_t width,
                          int32_t height, int32_t, int32_t, int32_t tiffOption, int32_t imageType) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        // The checks run from left to right, so nothing is drawn without a path or when the open
        // page is refused.
        return path && !RefuseOpenPage(doc, "RenderPageToImage") &&
               WithPageRows(doc, page, dpi, width, height, [&](const PictureRows& picture) {
                   return WriteImage(base::EncodeUtf8(path), picture, tiffOption, imageType);
               });
    });
}

int32_t pdfWritePagePng(Handle document, int32_t page, int32_t width, int32_t height, BytesCallback callback,
                        void* userData) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        // The 0 stands for the usual resolution, which sets the size when neither width nor height
        // is given.
        return callback && WithPageRows(doc, page, 0, width, height, [&](const PictureRows& picture) {
                   // A callback that returns 0 reports failure to the encoder.
                   return base::EncodePng(
                       {picture.width, picture.height, picture.dpiX, picture.dpiY}, picture.row,
                       [&](const void* data, size_t size) { return callback(userData, data, size) != 0; });
               });
    });
}

}  // namespace tavro
