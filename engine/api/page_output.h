#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "engine/api/handles.h"

// Pages on paper and in image files. Pages count from 1. They look as on the screen, upright and cut to their crop box;
// on paper with the layers and annotations that are to be printed.
namespace tavro {

// ---- Paper

// Whether a page lies on paper of its own size, which is known to the millimetre. All in points.
inline bool HasSizeOfPaper(double pageWidth, double pageHeight, double paperWidth, double paperHeight) {
    return std::max(std::abs(pageWidth - paperWidth), std::abs(pageHeight - paperHeight)) < 2;
}

// From here on all sizes are in dots of the device.
struct TPrintPlace {
    int32_t left, top, width, height;  // the printable area; without a size the picture's own counts
    int32_t marginX, marginY;          // kept free on both sides; one that leaves no room is ignored
    int32_t dpi;                       // of the picture, 0 for 150; never finer than the device
};
// The page comes in strips from the top. Each covers the end of the one before, so that no gap shows between them.
struct TPrintStrip {
    int32_t left, top, width, height;  // where it goes
    int32_t columns, rows;             // of the picture
    const void* pixels;                // 32 bits each: blue, green, red, 255; good during the call
};
using PrintStripCallback = int32_t (*)(void* userData, const TPrintStrip* strip);  // 0 ends the page as failed

// Fits the page into the area, in its middle. Page 0 is the open one.
int32_t pdfPrintPage(Handle document, int32_t page, const TPrintPlace* place, PrintStripCallback callback,
                     void* userData);

// ---- Image files.

enum TImageType : int32_t { kImageTiff = 0, kImageJpeg = 1, kImagePng = 2, kImageBmp = 4 };  // 6: TIFF too, others BMP
constexpr int32_t kTiffUncompressed = 9;

// The size in pixels; one that is 0 follows from the other, and both from the resolution (0 for 150 dpi). Neither can
// be more than 20000. Refused while a page is open.
int32_t RenderPageToImage(Handle document, int32_t page, const char16_t* path, int32_t dpi, int32_t width,
                          int32_t height, int32_t, int32_t, int32_t tiffOption, int32_t imageType);

// Writes a page as a PNG file that comes piece by piece. Any number of threads may ask at once.
using BytesCallback = int32_t (*)(void* userData, const void* data, uint64_t size);  // 0 ends the work as failed
int32_t pdfWritePagePng(Handle document, int32_t page, int32_t width, int32_t height, BytesCallback callback,
                        void* userData);

}  // namespace tavro
