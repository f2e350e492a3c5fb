/*
 * Finds the link under the pointer. LinkAt turns a window point into a place on a page and
 * compares it with that page's links, which LoadLinks keeps in App().links for one page at a time;
 * LinkTargetAt reduces the answer to a page number.
 */
#include "app/shell/navigation/links.h"

#include <algorithm>
#include <vector>

#include "app/shell/navigation/view_mapping.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "engine/api/geometry.h"
#include "engine/api/imports.h"

namespace rireriredor {
namespace {

void LoadLinks(int32_t page) {
    LinkState& links = App().links;
    const tavro::Handle document = App().document.working.document;
    links.page = page;
    links.spots.clear();
    std::vector<tavro::TPageLink> found(static_cast<size_t>(std::max(0, tavro::pdfImportLinkCount(document, page))));
    // The list is sized by the count and then cut to the number actually filled in.
    found.resize(static_cast<size_t>(
        tavro::pdfGetImportLinks(document, page, found.data(), static_cast<int32_t>(found.size()))));
    for (const tavro::TPageLink& link : found) {
        // Only links to a page are kept, so a target of 0 can stand for no link.
        if (link.destinationPage <= 0) continue;
        links.spots.push_back({link.x1, link.y1, link.x2, link.y2, link.destinationPage, link.destinationTop});
    }
}

}  // namespace

const LinkSpot* LinkAt(int x, int y) {
    ApplicationState& app = App();
    if (!app.hasDocument || !IsInDocumentArea(x, y)) return nullptr;
    x -= app.window.documentArea.left;
    y -= app.window.documentArea.top;
    const int32_t page = PageAtPoint(x, y);
    PagePoint point;
    if (!page || !ViewToPage(page, x, y, point)) return nullptr;
    if (page != app.links.page) LoadLinks(page);
    for (const LinkSpot& link : app.links.spots) {
        // Corners may come in either order, hence the normalising before the test.
        const tavro::Rect area = tavro::Rect{link.x0, link.y0, link.x1, link.y1}.Normalised();
        if (area.Contains({point.x, point.y})) return &link;
    }
    return nullptr;
}

int32_t LinkTargetAt(int x, int y) {
    const LinkSpot* link = LinkAt(x, y);
    return link ? link->target : 0;
}

}  // namespace rireriredor
