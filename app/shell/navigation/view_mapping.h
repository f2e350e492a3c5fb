#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "app/rendering/page_mapping.h"
#include "app/rendering/page_text.h"
#include "engine/api/geometry.h"

// Leads between the pages of the active document and the window. Places on a page are in its default user space,
// whatever its crop box, its /Rotate and the rotation of the view. Nothing, false or 0 without a document and for a
// page that is not laid out.
namespace rireriredor {

// Places in client coordinates of the main window, which the mouse and the overlay hooks have.
std::optional<PageMapping> ClientMapping(int32_t page);
std::optional<RECT> PageRectInClient(int32_t page);
std::optional<PagePoint> PagePointAt(int x, int y);  // nothing beside the pages
void InvalidatePage(int32_t page);

std::vector<int32_t> VisiblePages();

// Places in pixels from the top left corner of the document area.
bool PageRectInView(int32_t page, RECT& rect);
bool PageToClientRect(int32_t page, const tavro::Rect& area, RECT& rect);  // at least one pixel
bool ViewToPage(int32_t page, int x, int y, PagePoint& point);
int32_t PageAtPoint(int x, int y);  // 0 beside the pages
int32_t PageNear(int x, int y);     // the page at a point or else the nearest one to be seen

}  // namespace rireriredor
