#pragma once

#include <cstdint>
#include <optional>

#include "app/annotwriters/document/annot_page.h"
#include "app/annotwriters/records/shape.h"
#include "app/shell/navigation/page_ids.h"
#include "engine/api/geometry.h"
#include "platform/base/geometry.h"

// Leads between the page space of the active document's pages and the client area of the main window.
namespace rireriredor::tools {

AnnotPage ActivePage(int32_t page);
// How much larger than on a sheet of paper all is drawn on a plan, or on a scan that does not know its resolution,
// where one could not read it otherwise. The sizes of the tools are those on paper. 1 up to the size of A3.
double UsualScaleOn(int32_t page);
double LengthOn(int32_t page, double usual);  // to a hundredth
// A shape in the current style. Its line grows with the page, too.
Created NewShapeOn(ToolKind kind, int32_t page);

struct PageView {
    int32_t page;
    tavro::Matrix toView;

    double Zoom() const { return toView.MeanScale(); }  // pixels a point
    PdfPt ToPage(int x, int y) const;
    PdfPt OnPage(int x, int y) const;        // at its edge, where the point lies beyond
    RECT ToView(const PdfRect& rect) const;  // whole pixels around it
};

// The page of what is begun on it, wherever that page goes. Once it is turned, points on it mean others.
class PageInUse {
  public:
    PageInUse() = default;
    explicit PageInUse(int32_t page);
    int32_t Number() const;  // 0 when it has gone, or was turned

  private:
    PageId id_ = 0;
    int32_t rotation_ = 0;
};

std::optional<PageView> ViewOfPage(int32_t page);   // nothing when it is not laid out
std::optional<PageView> ViewAtPoint(int x, int y);  // nothing beside the pages

// The colour of what shows a selection. At night the pages are inverted with all that is painted over them.
COLORREF HandleColour();

}  // namespace rireriredor::tools
