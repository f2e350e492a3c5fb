#pragma once

#include "app/rendering/document_view.h"

namespace rireriredor::split_view {

// The scroll position after a step. Where one spread is shown at a time, a step goes as far as the spread's edge, and
// only the next one turns it.
int32_t StepScroll(const DocumentView& view, int32_t position, int32_t delta);

// How far a key asks to scroll down; 0 for one that does not scroll up or down by a step.
int32_t KeyStep(int key, const DocumentView& view, int32_t position);

}  // namespace rireriredor::split_view
