#pragma once

#include <deque>
#include <optional>

#include "app/shell/trace_log.h"
#include "app/split_view/split_pane.h"

namespace rireriredor::split_view {

enum class Split { None, SideBySide, Stacked, Quadrants };

// Where the dividers stand, as parts of the width and the height that all panes share.
struct SplitRatios {
    float x = 0.5f, y = 0.5f;
};

// The panes beside and below the main view, in bands of the window: the main view stays the document area, so that
// every tool works in it as ever. Of quadrants, rows scroll up and down together, and columns sideways.
class SplitView {
  public:
    SplitView(Split mode, SplitRatios& ratios);
    ~SplitView();

    void LayOut();
    void FollowMainView();
    std::deque<SplitPane>& Panes() { return panes_; }

    // Where the panes stand that don't follow the main view.
    struct Place {
        std::optional<SplitPane::RowPlace> row;
        int32_t scrollX;
        float zoom;
    };
    Place PlaceNow() { return {panes_.back().PlaceNow(), ownScrollX_, zoom_}; }
    void GoTo(const Place& place);

  private:
    RECT SharedArea() const;
    ScrollLink OwnScroll(int32_t& position);
    void FollowZoom();

    const Split mode_;
    SplitRatios& ratios_;
    std::deque<SplitPane> panes_;  // right, or lower; of quadrants: upper right, lower left, lower right
    std::optional<Divider> upright_, level_;
    int32_t ownScroll_, ownScrollX_;
    float zoom_;  // the zoom that the scroll positions were taken at
};

inline const TraceLog LayoutLog("TR_LAYOUT_LOG");

}  // namespace rireriredor::split_view
