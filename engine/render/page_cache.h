#pragma once

#include <cstdint>
#include <mutex>
#include <vector>

#include "engine/document/document.h"
#include "engine/render/raster/target_bitmap.h"

namespace tavro {

// How the pages of a document lie in a view, and the bitmap that they are drawn into. Pages count from 1, lengths are
// pixels. The document is looked up each time, so that one that is gone makes everything fail cleanly.
class TavroPageCache : public LObject {
  public:
    TavroPageCache(Handle documentHandle, int32_t horizontalMargin, int32_t verticalMargin);

    TTavroPdfDoc* Document() const { return DocFromHandle(document); }
    int32_t PageCount() const;
    double Zoom() const { return zoom > 0 ? zoom : 1; }
    double ZoomOf(const PageGeometry& page) const;
    bool LayoutPageSize(int32_t page, int32_t& width, int32_t& height);  // as it is laid out

    void FitZoom();  // after a new view size
    void PageCacheInvalidate() { layoutValid_ = false; }
    int32_t LayoutTotalWidth();
    int32_t LayoutTotalHeight();
    int32_t PageTopOffset(int32_t page);  // the layout's end for pages above the last
    // Keeps a position within the layout.
    int32_t ClampScroll(bool vertical, int64_t position);

    const Handle document;
    int32_t marginX, marginY;
    int32_t viewWidth = 0, viewHeight = 0;
    float zoom = 1;  // 0: not known yet
    int32_t scrollX = 0, scrollY = 0;
    int32_t rotation = 0;
    bool singlePage = false;
    int32_t fitMode = 0;
    int32_t currentPage = 1;
    std::vector<int32_t> hiddenLayers;

    std::recursive_mutex targetMutex;
    int32_t lockCount = 0;
    TargetBitmap target;

  private:
    struct LayoutKey {
        uint64_t pageChanges;
        int32_t pageCount, rotation;
        double zoom;
        friend bool operator==(const LayoutKey&, const LayoutKey&) = default;
    };
    bool ComputeContinuousLayout();

    bool layoutValid_ = false;
    LayoutKey layoutKey_{};
    std::vector<int32_t> pageTops_;  // and the end of the last
    int32_t maxPageWidth_ = 0;
};

}  // namespace tavro
