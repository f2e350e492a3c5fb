#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/document/document.h"
#include "engine/document/records/resource_records.h"

namespace tavro {

IPtr<IPdfStreamObj> NewFormXObject(const std::string& content, const Rect& box, const IPtr<IPdfObj>& resources,
                                   int32_t compression = 1);

// A template is a Form XObject: drawn once, shown wherever it is placed. Handles count from 1.

const TemplateRecord* FindTemplate(const TTavroPdfDoc& doc, int32_t handle);  // null for an unknown one

// Opens a new template for drawing until EndTemplate; what was being drawn into goes on then. 0 when the document is
// not open or the template has no size.
int32_t BeginTemplate(TTavroPdfDoc& doc, double width, double height, const TemplateOptions& options = {});
bool EndTemplate(TTavroPdfDoc& doc);

// Draws the template into a box of the open page or template; a size of 0 or less is the template's own. One that was
// made from a page of an opened file brings that page's annotations and fields along.
bool PlaceTemplate(TTavroPdfDoc& doc, int32_t handle, double x, double y, double width, double height);

// Places a PostScript XObject in the open page or template. Only PostScript printers use it.
bool PlacePostScript(TTavroPdfDoc& doc, std::string_view program);

// Watermarks are known by their templates: marks a finished one. The text stays with it in a saved file.
bool MarkWatermarkTemplate(TTavroPdfDoc& doc, int32_t handle, const std::string& mark);
// The marks of the watermarks that a page (from 1) draws, in their order.
std::vector<std::string> WatermarksOf(const TTavroPdfDoc& doc, int32_t page);
// Removes the watermarks with this mark, or all that have one, from a page (from 1), or from every page with -1.
// Returns how many there were; -1 for no such page.
int32_t RemoveWatermarks(TTavroPdfDoc& doc, int32_t page, const std::optional<std::string>& mark);

}  // namespace tavro
