#pragma once

#include "app/tools/format/panel_state.h"
#include "platform/ui/gdi.h"

// The small pictures of the format panel. Widths are pixels.
namespace rireriredor::tools {

void PaintLineStylePreview(HDC dc, const RECT& rect, int32_t lineStyle, int32_t colour, double width);
void PaintLineEndingGlyph(HDC dc, const RECT& rect, int32_t ending, bool isStart, int32_t colour);
void PaintWavyStroke(HDC dc, const RECT& rect, int32_t colour, double opacity, double width);

// What the next shape, or the selected one, looks like; within the card, which is painted already.
void PaintStylePreview(HDC dc, const RECT& card, int dpi, const FormatPanelState& state);

}  // namespace rireriredor::tools
