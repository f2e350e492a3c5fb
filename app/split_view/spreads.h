#pragma once

#include "app/rendering/document_view.h"

namespace rireriredor::split_view {

inline bool ShowsOneSpread(const DocumentView& view) {
    return view.Mode() == LayoutMode::Facing || view.Mode() == LayoutMode::FacingCover;
}

// The scroll position after a step. Where one spread is shown at a time, a step goes as far as the spread's edge, and
// only the next one turns it.
int32_t StepScroll(const DocumentView& view, int32_t position, int32_t delta);

// How far the wheel's message asks to scroll down, by the desktop's setting.
int32_t WheelStep(WPARAM wParam, int32_t viewHeight);
// The same for a key; 0 for one that does not scroll up or down by a step.
int32_t KeyStep(int key, int32_t viewHeight);
constexpr int32_t kArrowStep = 60;

}  // namespace rireriredor::split_view
