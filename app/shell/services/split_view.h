#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "app/shell/navigation/view_pixels.h"
#include "app/shell/services/service.h"
#include "platform/base/geometry.h"

namespace rireriredor::split_view {

inline Service<void()> CloseSplit;  // before the shell changes the layout of the pages
inline Service<void(std::span<const int32_t> pages)> OnPagesRendered;  // the page store has new pictures of them

// A further view of the pages, beside the main one. Points and rectangles are in the main window's client area.
class Pane {
  public:
    virtual RECT PagesArea() const = 0;
    virtual int32_t PageAt(POINT point) = 0;  // 0 for none
    virtual std::optional<RECT> PageRect(int32_t page) = 0;
    virtual void ScrollBy(POINT pixels) = 0;
    virtual void RepaintPages() const = 0;
    virtual std::optional<PixelImage> Pixels(RECT part) = 0;  // see ViewPixels

  protected:
    ~Pane() = default;
};
inline Service<Pane*(POINT at)> PaneAt;  // null where there is none

}  // namespace rireriredor::split_view
