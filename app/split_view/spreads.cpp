/*
 * Works out where a scroll step leads, without scrolling itself: KeyStep turns a key into a
 * distance, and StepScroll turns a position and a distance into a new position.
 */
#include "app/split_view/spreads.h"

#include <algorithm>

#include "app/rendering/document_view.h"
#include "app/shell/window/input.h"

namespace rireriredor::split_view {

int32_t StepScroll(const DocumentView& view, int32_t position, int32_t delta) {
    const int32_t index = view.RowAt(position);
    LayoutRow row;
    if (!ShowsOneSpread(view.Mode()) || !view.GetRow(index, &row))
        return std::clamp(position + delta, 0, view.ScrollMax());
    // Reads row anew at each call, so in the last line it is the slack of the neighbouring row.
    // With a row at 1000, an extent of 900 and a frame of 600, a step of 100 from 1250 stops at
    // 1300.
    const auto slack = [&] { return std::max(0, row.extent - view.FrameHeight()); };
    const int32_t offset = std::clamp(position - row.scrollTop, 0, slack());
    if (delta > 0 ? offset < slack() : offset > 0) return row.scrollTop + std::clamp(offset + delta, 0, slack());
    if (delta == 0 || !view.GetRow(delta > 0 ? index + 1 : index - 1, &row)) return position;
    return std::min(row.scrollTop + (delta > 0 ? 0 : slack()), view.ScrollMax());
}

int32_t KeyStep(int key, const DocumentView& view, int32_t position) {
    if (key == kKeyPageUp || key == kKeyPageDown) return view.ScreenStep(position, key == kKeyPageDown);
    return key == kKeyUp ? -ArrowStep() : key == kKeyDown ? ArrowStep() : 0;
}

}  // namespace rireriredor::split_view
