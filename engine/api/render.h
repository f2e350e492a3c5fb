#pragma once

#include <atomic>
#include <cstdint>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// Pages as pictures. Pages count from 1. Their sizes are those of the page as it is shown: its crop box, turned by its
// own /Rotate.
namespace tavro {

// How a page is shown: leads from user space, in which content, text and annotations stand, to the page as one sees it.
int32_t GetPageGeometry(Handle document, int32_t page, PageGeometry* geometry);

// Gives back the memory of what was prepared for drawing and searching the document; it is made again when it is
// needed.
int32_t pdfReleaseCaches(Handle document);

// ---- Page caches: how the pages of a document are laid out in a view, and the bitmap into which they are drawn.
// One thread at a time uses a page cache; any number of them render one document at once.

enum TPixelFormat : int32_t {
    kPixelsRgb = 2,
    kPixelsBgr = 3,
    kPixelsRgba = 4,
    kPixelsBgra = 5,
    kPixelsArgb = 6,
    kPixelsAbgr = 7
};

// Margins in pixels: left and right of the pages, and above, between and below them. Null for an unknown document.
Handle CreatePageCache(Handle document, int32_t pixelFormat, int32_t marginX, int32_t marginY, uint32_t background);
int32_t DeletePageCache(Handle* cache);  // and sets it to null
Handle PageCacheDocument(Handle cache);  // null once the document is gone

int32_t PageCacheSetViewSize(Handle cache, int32_t width, int32_t height);  // the current page
// 0 the widest page fits the width, 1 the current page the height, 2 the current page both, 3 the zoom stays, 4 each
// page fits the width with a zoom of its own. The zoom follows with the next PageCacheSetViewSize.
void PageCacheSetFitMode(Handle cache, int32_t mode);
void PageCacheSetMarginY(Handle cache, int32_t marginY);  // above, between and below the pages
// Pixels a point; 0 or less goes back to fitting the width. The outputs may be null.
int32_t PageCacheSetZoom(Handle cache, float zoom, int32_t* scrollX = nullptr, int32_t* scrollY = nullptr);
void PageCacheSetRotation(Handle cache, int32_t degrees);  // clockwise, on top of the pages' own
void PageCacheSetContinuous(Handle cache, int32_t flag);   // else only the current page is laid out
int32_t PageCacheSetPage(Handle cache, int32_t page);      // the page count
int32_t PageCacheGetPage(Handle cache);
float PageCacheGetZoom(Handle cache);
int32_t PageCacheGetRotation(Handle cache);
// Hides a layer, or shows it again when `remove` is not 0.
int32_t PageCacheSetLayer(Handle cache, int32_t layer, int32_t remove);

struct TPageInfo {
    int32_t structSize;  // 88
    int32_t reserved[4];
    float exactHeight, exactWidth;
    int32_t reserved2[4];
    int32_t height, width;  // in pixels at the cache's zoom, before the cache's rotation
    int32_t reserved3[4];
    int32_t heightAgain;
    int32_t reserved4[2];
    int32_t widthAgain;
    int32_t zoomPercent;
};
static_assert(sizeof(TPageInfo) == 88);
int32_t PageCacheGetPageInfo(Handle cache, int32_t page, TPageInfo* info);

// The layout, in pixels, with the cache's rotation.
int32_t PageCacheGetExtent(Handle cache, int32_t vertical, int32_t* extent, int32_t* line, int32_t* page);
// The top of a page; the layout's end for a number above the last. Below 1: the scroll position.
int32_t PageCacheGetPageOffset(Handle cache, int32_t vertical, int32_t page);
int32_t PageCacheGetPageRect(Handle cache, int32_t page, int32_t* x, int32_t* y);  // the corner within the view
enum TScrollAction : int32_t {
    kScrollLineBack = 0,
    kScrollLineOn = 1,
    kScrollPageBack = 2,
    kScrollPageOn = 3,
    kScrollTo = 5,  // the given position, cut to the layout
    kScrollToStart = 6,
    kScrollToEnd = 7
};
int32_t PageCacheScroll(Handle cache, int32_t vertical, int32_t action, int32_t* x, int32_t* y);

// The caller's bitmap, filled with white; null pixels detach it. A negative stride means rows from the bottom.
int32_t PageCacheSetTarget(Handle cache, void* pixels, int32_t width, int32_t height, int32_t stride,
                           int32_t pixelFormat);
// While the cache is locked, nothing is written into the target by another thread.
void PageCacheLock(Handle cache);
void PageCacheUnlock(Handle cache);

constexpr uint32_t kRenderWithoutNotes = 0x04000000;        // Text annotations: the application draws their icons
constexpr uint32_t kRenderThinLines = 0x08000000;           // every stroke one pixel wide
constexpr uint32_t kRenderWithoutAnnotations = 0x10000000;  // the page's content alone
constexpr uint32_t kRenderWithoutTemplates = 0x40000000;    // annotations made here, and those that show a template

struct TPageRenderInfo {
    int32_t structSize;  // 88
    float destX, destY;  // where in the target the area begins
    int32_t reserved[2];
    uint32_t flags;
    // When the zoom is 0, one cell of a grid over the whole page is stretched over the area. Row 0 is at the top.
    uint32_t tileColumn;
    int32_t tileRow;
    int32_t pageWidth;      // out: in points
    float zoom;             // pixels a point
    float left, bottom;     // of the area, in points from the bottom left corner of the page as `rotation` turns it
    int32_t height, width;  // in pixels; 0: up to the edge of the target. Out: as used
    int32_t rotation;       // turns the page clockwise by a multiple of 90; the cache's own rotation does not count
    int32_t reserved2;
    const std::atomic<bool>* cancel;  // or null. Once it is true the render fails soon
    int32_t reserved3[4];
};
static_assert(sizeof(TPageRenderInfo) == 88);
// Draws a page, or a part of one, with its annotations as they stand in the document. `rows` and `columns` are those of
// the grid.
int32_t pdfRenderCachedPage(Handle cache, int32_t page, int32_t width, int32_t height, int32_t rows, int32_t columns,
                            TPageRenderInfo* info);

}  // namespace tavro
