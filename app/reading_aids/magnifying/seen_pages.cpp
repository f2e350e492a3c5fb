/*
 * Finds the view and the page under a point of the window, trying the main document area before
 * the panes of a split. Both cases fill the same structure, in window coordinates.
 */
#include "app/reading_aids/magnifying/seen_pages.h"

#include "app/shell/package.h"

namespace rireriredor::reading_aids {

std::optional<SeenPages> PagesSeenAt(POINT point) {
    if (!HasDocument()) return std::nullopt;
    SeenPages seen;
    if (IsInDocumentArea(point.x, point.y)) {
        seen.area = DocumentArea();
        seen.page = PageAtPoint(point.x - seen.area.left, point.y - seen.area.top);
        // A page without a rectangle leaves shownAt empty; the result itself still counts as
        // found.
        seen.shownAt = PageRectInClient(seen.page).value_or(RECT());
        return seen;
    }
    seen.pane = split_view::PaneAt(point);
    if (!seen.pane) return std::nullopt;
    seen.area = seen.pane->PagesArea();
    seen.page = seen.pane->PageAt(point);
    seen.shownAt = seen.pane->PageRect(seen.page).value_or(RECT());
    return seen;
}

void RepaintPagesAt(POINT point) {
    if (const split_view::Pane* pane = split_view::PaneAt(point)) return pane->RepaintPages();
    InvalidateDocumentArea();
}

}  // namespace rireriredor::reading_aids
