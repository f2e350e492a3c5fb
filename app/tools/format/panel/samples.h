#pragma once

#include "app/chrome/painter.h"
#include "app/tools/format/panel_state.h"

// The small pictures of the format panel. Widths are pixels.
namespace rireriredor::tools {

void PaintLineStylePreview(const Painter& painter, const RECT& rect, int32_t lineStyle, int32_t colour, double width);
void PaintLineEndingGlyph(const Painter& painter, const RECT& rect, int32_t ending, bool isStart, int32_t colour);
void PaintWavyStroke(const Painter& painter, const RECT& rect, int32_t colour, double opacity, double width);

// What the next shape, or the selected one, looks like; within the card, which is painted already.
void PaintStylePreview(const Painter& painter, const RECT& card, const FormatPanelState& state);

}  // namespace rireriredor::tools
