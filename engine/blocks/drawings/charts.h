#pragma once

#include <vector>

#include "engine/blocks/drawings/touching_shapes.h"

namespace tavro {

// The numbers beside a plot and what stands below it say nothing without that, nor do its legend and the titles of its
// axes: they become parts of its drawing. `lines` are those of the text.
void TakeLabelsOfCharts(const PageSheet& sheet, const std::vector<Rect>& lines, std::vector<DrawnGroup>& groups);

// Whether numbers among these words count on by equal steps at equal distances, and nothing else stands in their rows
// or above them: so they do along the axis of a chart, and in no list or calendar. Nor has each a frame of its own
// there, as tickets and steps have that are counted.
bool HasAxis(const PageSheet& sheet, const std::vector<const SheetWord*>& words, const std::vector<Rect>& frames);

}  // namespace tavro
