#pragma once

#include <algorithm>
#include <functional>
#include <optional>
#include <span>

#include "app/rendering/document_view.h"
#include "app/shell/services/snapshot.h"
#include "app/shell/services/split_view.h"
#include "app/shell/window/child_window.h"
#include "app/shell/window/wheel.h"

namespace rireriredor::split_view {

// A scroll position, which panes of one row or column have in common.
struct ScrollLink {
    std::function<int32_t()> get;
    std::function<void(int32_t)> set;
    bool keepsPlace = false;  // the pane sets it anew when the rows lie elsewhere
};

// A further view of the active document, as the main view shows it but scrolled elsewhere. Its pictures come from the
// same page store.
class SplitPane final : public ChildWindow, public Pane {
  public:
    SplitPane(ScrollLink vertical, ScrollLink horizontal);
    ~SplitPane() override;

    void ReadPages();       // the main view has other pages now
    void FollowMainView();  // paints anew when it would show something else
    void OnPagesRendered(std::span<const int32_t> pages) const;
    bool IsUnderPointer() const;
    bool ScrollByKey(int key);

    struct RowPlace {
        int32_t page, top, extent;  // those of its row
        int32_t above;              // how much of the row is above the upper edge
    };
    std::optional<RowPlace> PlaceNow();
    void GoTo(const RowPlace& place);

    RECT PagesArea() const override;
    int32_t PageAt(POINT point) override;
    std::optional<RECT> PageRect(int32_t page) override;
    void ScrollBy(POINT pixels) override;
    void RepaintPages() const override { Repaint(); }
    std::optional<PixelImage> Pixels(RECT part) override;

  private:
    struct Sight {
        int32_t scroll, scrollX, rotation, page;
        float zoom;
        friend bool operator==(const Sight&, const Sight&) = default;
    };
    struct Drag {
        POINT start, scroll;
    };
    Sight Wanted() const;
    void RememberPlace(const DocumentView& view);
    void ReturnToPlace();
    void LayOut();
    int32_t Scroll() const { return std::min(vertical_.get(), view_.ScrollMax()); }  // the document may be shorter now
    void ScrollTo(int32_t y);
    void ScrollAcrossTo(int32_t x);
    bool ScrollWithinSpread(int32_t pixels);
    void Paint(const Painter& painter) override;
    void OnPainted() override;
    void OnResize() override { Repaint(); }
    void OnScroll(int position) override { ScrollTo(position); }
    void OnScrollAcross(int position) override { ScrollAcrossTo(position); }
    bool OnMouse(const MouseInput& mouse) override;
    void OnMouseLost() override { drag_.reset(); }
    std::optional<Cursor> CursorAt(POINT) override { return snapshot::CursorOverPane(); }

    const ScrollLink vertical_, horizontal_;
    DocumentView view_;
    Wheel wheel_;
    std::optional<Sight> shown_;
    std::optional<Drag> drag_;
    std::optional<RowPlace> place_;  // while the view has no rows
};

// The bar between panes. While it is dragged it tells where the pointer is in the main window.
class Divider final : public ChildWindow {
  public:
    Divider(bool upright, std::function<void(POINT)> onDrag);

  private:
    void Paint(const Painter& painter) override;
    bool OnMouse(const MouseInput& mouse) override;
    void OnMouseLost() override { isDragged_ = false; }
    std::optional<Cursor> CursorAt(POINT) override { return upright_ ? Cursor::WestEast : Cursor::NorthSouth; }

    const bool upright_;
    const std::function<void(POINT)> onDrag_;
    bool isDragged_ = false;
};

}  // namespace rireriredor::split_view
