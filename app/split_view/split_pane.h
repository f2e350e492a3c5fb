#pragma once

#include <functional>
#include <optional>
#include <span>

#include "app/rendering/document_view.h"
#include "app/shell/window/child_window.h"

namespace rireriredor::split_view {

// A scroll position, which panes of one row or column have in common.
struct ScrollLink {
    std::function<int32_t()> get;
    std::function<void(int32_t)> set;
};

// A further view of the active document, as the main view shows it but scrolled elsewhere. Its pictures come from the
// same page store.
class SplitPane final : public ChildWindow {
  public:
    // Without a horizontal link it stays at the left edge.
    SplitPane(ScrollLink vertical, std::optional<ScrollLink> horizontal);
    ~SplitPane() override;

    void ReadPages();       // the main view has other pages now
    void FollowMainView();  // paints anew when it would show something else
    void OnPagesRendered(std::span<const int32_t> pages) const;
    bool IsUnderPointer() const;
    bool OnKey(int key);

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
    void LayOut();
    void ScrollTo(int32_t y);
    void ScrollSidewaysTo(int32_t x);
    void Paint(HDC dc) override;
    std::optional<LRESULT> OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    const ScrollLink vertical_;
    const std::optional<ScrollLink> horizontal_;
    DocumentView view_;
    std::optional<Sight> shown_;
    std::optional<Drag> drag_;
};

// The bar between panes. While it is dragged it tells where the pointer is in the main window.
class Divider final : public ChildWindow {
  public:
    Divider(bool upright, std::function<void(POINT)> onDrag);

  private:
    void Paint(HDC dc) override;
    std::optional<LRESULT> OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    const bool upright_;
    const std::function<void(POINT)> onDrag_;
};

}  // namespace rireriredor::split_view
