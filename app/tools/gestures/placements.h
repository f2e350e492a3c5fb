#pragma once

#include <span>
#include <vector>

#include "app/annotwriters/geometry/shape_frames.h"
#include "app/shell/services/tools.h"

// What a finished gesture puts on the page, in the current style, or takes from it.
namespace rireriredor::tools {

// Each of these ends the tool's use.
void PlaceNote(int32_t page, PdfPt point);
void PlaceAttachment(int32_t page, PdfPt point);  // asks for the file
void PlaceFsMark(ToolKind kind, int32_t page, PdfPt point);
void PlaceSavedSignature(int32_t page, PdfPt point);

void FinishInk(ToolKind kind, int32_t page, const std::vector<PdfPt>& points);
bool MarkupFromLines(ToolKind kind, int32_t page, std::span<const TextQuad> lines);
bool MarkSelectedText(Markup markup, std::span<const SelectionRect> lines);

}  // namespace rireriredor::tools
