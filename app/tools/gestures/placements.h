#pragma once

#include <span>
#include <vector>

#include "app/annotwriters/geometry/shape_frames.h"
#include "app/shell/services/tools.h"

// What a finished gesture puts on the page, in the current style, or takes from it.
namespace rireriredor::tools {

// Each of these functions ends the tool's use.
void PlaceNote(int32_t page, PdfPt point);
void PlaceAttachment(int32_t page, PdfPt point);  // asks for the file
void PlaceFsMark(ToolKind kind, int32_t page, PdfPt point);
void PlaceSavedSignature(int32_t page, PdfPt point);

void FinishInk(ToolKind kind, int32_t page, std::vector<PdfPt> points);
// Lines of text, on as many pages as they stand on. What replaces them has to be typed yet.
bool MarkLines(ToolKind kind, std::span<const SelectionRect> lines);
bool MarkSelectedText(Markup markup, std::span<const SelectionRect> lines);

}  // namespace rireriredor::tools
