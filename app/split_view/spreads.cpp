#include "app/split_view/spreads.h"

#include <algorithm>

#include "app/shell/window/bands.h"
#include "platform/ui/window.h"

namespace rireriredor::split_view {

int32_t StepScroll(const DocumentView& view, int32_t position, int32_t delta) {
    const int32_t index = view.RowAt(position);
    LayoutRow row;
    if (!ShowsOneSpread(view) || !view.GetRow(index, &row)) return std::clamp(position + delta, 0, view.ScrollMax());
    const auto slack = [&] { return std::max(0, row.extent - view.FrameHeight()); };
    const int32_t offset = std::clamp(position - row.scrollTop, 0, slack());
    if (delta > 0 ? offset < slack() : offset > 0) return row.scrollTop + std::clamp(offset + delta, 0, slack());
    if (delta == 0 || !view.GetRow(delta > 0 ? index + 1 : index - 1, &row)) return position;
    return std::min(row.scrollTop + (delta > 0 ? 0 : slack()), view.ScrollMax());
}

int32_t WheelStep(WPARAM wParam, int32_t viewHeight) {
    constexpr int kLine = 16;
    int lines = 3;  // -1: a screen at a time
    SystemParametersInfoW(SPI_GETWHEELSCROLLLINES, 0, &lines, 0);
    return -GET_WHEEL_DELTA_WPARAM(wParam) * (lines < 0 ? viewHeight : Scaled(kLine) * lines) / WHEEL_DELTA;
}

int32_t KeyStep(int key, int32_t viewHeight) {
    return key == VK_PRIOR  ? -viewHeight
           : key == VK_NEXT ? viewHeight
           : key == VK_UP   ? -kArrowStep
           : key == VK_DOWN ? kArrowStep
                            : 0;
}

}  // namespace rireriredor::split_view
