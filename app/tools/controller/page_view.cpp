#include "app/tools/controller/page_view.h"

#include <algorithm>
#include <cmath>

#include "app/rendering/document_view.h"
#include "app/shell/package.h"
#include "app/shell/services/reading_aids.h"

namespace rireriredor::tools {

AnnotPage ActivePage(int32_t page) {
    return {ActiveDocument(), page};
}

double UsualScaleOn(int32_t page) {
    constexpr double kLongestPaper = 1300, kSheet = 842;
    const PdfRect bounds = ActivePage(page).bounds;
    const double longer = std::max(bounds.Width(), bounds.Height());
    return longer > kLongestPaper ? longer / kSheet : 1;
}

double LengthOn(int32_t page, double usual) {
    const double scale = UsualScaleOn(page);
    return scale == 1 ? usual : std::round(100 * scale * usual) / 100;
}

Created NewShapeOn(ToolKind kind, int32_t page) {
    Created shape = NewShape(kind, page, CurrentToolStyle());
    double& width = shape.style.*WidthFieldOf(kind);
    width = LengthOn(page, width);
    return shape;
}

PageInUse::PageInUse(int32_t page) : id_(IdOfPage(page)), rotation_(ActivePage(page).rotation) {}

int32_t PageInUse::Number() const {
    const int32_t page = PageWithId(id_);
    return page && page <= PageCount() && ActivePage(page).rotation == rotation_ ? page : 0;
}

COLORREF HandleColour() {
    return reading_aids::ColourOnPage(0xE96329);
}

PdfPt PageView::ToPage(int x, int y) const {
    return toView.Inverted().Apply(PdfPt{static_cast<double>(x), static_cast<double>(y)});
}

PdfPt PageView::OnPage(int x, int y) const {
    const PdfRect bounds = ActivePage(page).bounds;
    const PdfPt point = ToPage(x, y);
    return {std::clamp(point.x, bounds.x0, bounds.x1), std::clamp(point.y, bounds.y0, bounds.y1)};
}

RECT PageView::ToView(const PdfRect& rect) const {
    const auto pixel = [](double value) { return static_cast<int32_t>(std::clamp(value, -1e8, 1e8)); };
    const PdfRect seen = toView.Apply(rect);
    return {pixel(std::floor(seen.x0)), pixel(std::floor(seen.y0)), pixel(std::ceil(seen.x1)),
            pixel(std::ceil(seen.y1))};
}

std::optional<PageView> ViewOfPage(int32_t page) {
    const std::optional<PageMapping> mapping = ClientMapping(page);
    tavro::PageGeometry geometry;
    if (!mapping || !View().Geometry(page, &geometry)) return std::nullopt;
    return PageView{page, UserToPageSpace(geometry).Inverted() * mapping->UserToView()};
}

std::optional<PageView> ViewAtPoint(int x, int y) {
    const std::optional<PagePoint> point = IsInDocumentArea(x, y) ? PagePointAt(x, y) : std::nullopt;
    return point ? ViewOfPage(point->page) : std::nullopt;
}

}  // namespace rireriredor::tools
