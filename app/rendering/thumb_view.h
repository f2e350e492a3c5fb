#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/api/handles.h"

namespace rireriredor {

enum class ThumbPixels : int32_t { Rgb = 0, Bgr = 1, Rgba = 2, Bgra = 3 };  // alpha is always 255

struct ThumbFrame {
    const uint8_t* pixels = nullptr;  // rows from the top
    int32_t width = 0, height = 0, stride = 0;
    ThumbPixels format = ThumbPixels::Bgr;
};

// The strip of page thumbnails: whole pages as wide as the pane, one below the other, with room for the page's number
// under each. It draws on the thread of the pane's worker, through a page cache of its own:
//   CreatePageCache(document, 2, kThumbMarginX, kThumbMarginY, 0x808080), ThumbSetViewSize, SetFrameSize, Paint.
constexpr int32_t kThumbMarginX = 6, kThumbMarginY = 24;

class ThumbView {
  public:
    static std::unique_ptr<ThumbView> Create(tavro::Handle pageCache, ThumbPixels format, uint32_t background);

    bool SetFrameSize(int32_t width, int32_t height);
    void Forget(int32_t page);  // the page has changed
    // Draws the pages that are missing and puts the frame together. The scroll position comes back cut to the layout;
    // the pixels hold until the next call. Once `cancel` is true the rest of the pages stays away.
    bool Paint(int32_t* scrollX, int32_t* scrollY, ThumbFrame* frame, const std::atomic<bool>* cancel = nullptr);

  private:
    struct ThumbEntry {
        int32_t page, width, height;
        uint64_t stamp;  // of its last use
        std::vector<uint8_t> pixels;
    };
    struct ThumbPlacement {
        int32_t page, x, y, width, height;
    };

    ThumbView(tavro::Handle pageCache, ThumbPixels format, uint32_t background);
    std::vector<ThumbPlacement> PlacePages(int32_t scrollX, int32_t scrollY) const;
    ThumbEntry* FindEntry(int32_t page);
    ThumbEntry* RenderEntry(const ThumbPlacement& placement, const std::atomic<bool>* cancel);
    void Evict();
    void ClearFrame();
    void Copy(const ThumbEntry& entry, int32_t x, int32_t y);

    const tavro::Handle cache_;
    const ThumbPixels format_;
    const uint32_t background_;
    int32_t width_ = 0, height_ = 0, stride_ = 0;
    std::vector<uint8_t> frame_;
    std::vector<ThumbEntry> entries_;
    uint64_t uses_ = 0;
    float zoom_ = 0;  // the zoom of the cached entries
    int32_t rotation_ = 0;
};

// ---- Geometry of page caches, for the thread of the window. A null handle gives zeros.

// `gap` is the room under each page.
void ThumbSetViewSize(tavro::Handle pageCache, int32_t width, int32_t height, int32_t gap = kThumbMarginY);

struct ThumbScrollRange {
    int32_t minimum = 0, maximum = 0, page = 0, line = 0, position = 0;
};
ThumbScrollRange ThumbScrollInfo(tavro::Handle pageCache, int32_t position);

// The page at a height of the strip, the room for its number included.
int32_t ThumbPageAtY(tavro::Handle pageCache, int32_t pageCount, int32_t y);

// Where a page's number goes, in pixels of the pane.
struct ThumbLabel {
    int32_t page = 0;
    bool visible = false;
    int32_t left = 0, top = 0, right = 0, bottom = 0;
};
std::vector<ThumbLabel> ThumbLabelRects(tavro::Handle pageCache, int32_t pageCount, int32_t scrollY, int32_t width,
                                        int32_t height, int32_t gap = kThumbMarginY);

// Gives a page cache a new view size; what stands at the top of the view stays there.
void ResizeKeepingPosition(tavro::Handle pageCache, int32_t width, int32_t height, int32_t scrollX, int32_t* scrollY);

}  // namespace rireriredor
