/*
 * Leads between page space and window pixels by asking App().view with the scroll position of the
 * active document. There are two origins: the functions for client coordinates add or take off the
 * corner of DocumentArea, and the rest count from that corner. Mixing them shifts a place by the
 * bands around the pages.
 */
#include "app/shell/navigation/view_mapping.h"

#include <algorithm>
#include <cstdlib>

#include "app/shell/state.h"

namespace rireriredor {
namespace {

// The gap across plus the gap down, 0 inside the rectangle. A point 10 pixels left of it and 5
// above is 15 away.
int32_t DistanceTo(const RECT& rect, int x, int y) {
    return std::max({rect.left - x, x - rect.right, 0}) + std::max({rect.top - y, y - rect.bottom, 0});
}

}  // namespace

std::optional<PageMapping> ClientMapping(int32_t page) {
    const std::optional<RECT> rect = PageRectInClient(page);
    tavro::PageGeometry geometry;
    if (!rect || !App().view.Geometry(page, &geometry)) return {};
    return PageMapping(geometry, App().document.rotation, *rect);
}

std::optional<RECT> PageRectInClient(int32_t page) {
    RECT rect;
    if (!PageRectInView(page, rect)) return {};
    OffsetRect(&rect, DocumentArea().left, DocumentArea().top);
    return rect;
}

std::optional<PagePoint> PagePointAt(int x, int y) {
    if (!IsInDocumentArea(x, y)) return {};
    x -= DocumentArea().left;
    y -= DocumentArea().top;
    PagePoint point;
    // Beside the pages PageAtPoint gives 0, which is no page that is laid out, so the result is
    // nothing.
    if (!ViewToPage(PageAtPoint(x, y), x, y, point)) return {};
    return point;
}

void InvalidatePage(int32_t page) {
    const std::optional<RECT> rect = PageRectInClient(page);
    const RECT area = DocumentArea();
    // Cut to the document area, so a page scrolled partly out of it does not repaint the bands,
    // and one wholly out of it repaints nothing.
    if (RECT part; rect && IntersectRect(&part, &*rect, &area)) InvalidateRect(MainWindow(), &part, FALSE);
}

std::vector<int32_t> VisiblePages() {
    std::vector<int32_t> pages;
    if (App().hasDocument) App().view.VisiblePages(App().document.scroll, &pages);
    return pages;
}

bool PageRectInView(int32_t page, RECT& rect) {
    return App().hasDocument && App().view.PageRect(page, App().document.scroll, &rect);
}

bool PageToClientRect(int32_t page, const tavro::Rect& area, RECT& rect) {
    return App().hasDocument && App().view.PageToView(page, area, App().document.scroll, &rect);
}

bool ViewToPage(int32_t page, int x, int y, PagePoint& point) {
    if (!App().hasDocument || !App().view.ViewToPage(page, x, y, App().document.scroll, &point.x, &point.y))
        return false;
    point.page = page;
    return true;
}

int32_t PageAtPoint(int x, int y) {
    return App().hasDocument ? App().view.PageAtPoint(x, y, App().document.scroll) : 0;
}

int32_t PageNear(int x, int y) {
    if (const int32_t page = PageAtPoint(x, y)) return page;
    const std::vector<int32_t> pages = VisiblePages();
    const auto distance = [&](int32_t page) {
        RECT rect;
        // A page without a rectangle counts as farthest, so that it loses to one that has a place.
        return PageRectInView(page, rect) ? DistanceTo(rect, x, y) : INT32_MAX;
    };
    const auto nearest = std::ranges::min_element(pages, {}, distance);
    // With no visible page there is no nearest one, and the current page stands in. Of two equally
    // near, the first is taken.
    return nearest == pages.end() ? App().CurrentPage() : *nearest;
}

}  // namespace rireriredor
