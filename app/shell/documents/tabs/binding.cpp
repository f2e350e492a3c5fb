/*
 * Connects the active document to what shows it, and releases it again. BindActive starts the page
 * store, gives it to the view, lays out the window, returns to the kept place and then tells
 * chrome and features. UnbindActive writes place and view modes back into App().document for the
 * next binding, parks the store and tells them again. Both go by hasDocument in the shared state:
 * BindActive sets it once store and view have started, and UnbindActive clears it before anybody
 * is told.
 */
#include "app/shell/documents/tabs/binding.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "app/shell/diagnostics.h"
#include "app/shell/dialogs/messages.h"
#include "app/shell/documents/printing/rendered_pages.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/documents/tabs/parked_stores.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/find.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/selection.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/remembered.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/title.h"
#include "app/shell/window/window_chrome.h"
#include "engine/api/geometry.h"
#include "engine/api/outline.h"
#include "platform/base/numbers.h"
#include "platform/base/system.h"

namespace rireriredor {
namespace {

constexpr uint32_t kBehindPages = 0x808080;  // until the first paint, which knows the theme

// True only while UnbindActive tells the others, so the answer has a meaning only inside their
// handlers.
bool isAnotherDocumentComing = false;

void TellDocumentChanged() {
    if (App().window.uiReady) chrome::OnDocumentChanged();
    features::OnDocChanged();
}

PageStoreConfig StoreConfig() {
    PageStoreConfig config;
    if (const char* delay = std::getenv("TR_SETTLE_MS")) {
        // Text that is no number counts as 0; without the variable the store's own default stays.
        config.idleDelay = static_cast<int32_t>(base::ParseInteger(delay).value_or(0));
    }
    return config;
}

// The pages that bookmarks lead to, as many as can be looked up without anybody noticing.
std::vector<int32_t> PagesOfBookmarks(tavro::Handle document) {
    constexpr uint64_t kMilliseconds = 10;
    const uint64_t end = base::MonotonicMilliseconds() + kMilliseconds;
    std::vector<int32_t> pages;
    const int32_t count = tavro::pdfBookmarkCount(document);
    // Bookmarks count from 1. The clock is read before each lookup, so a long outline gives only
    // the pages found until then.
    for (int32_t item = 1; item <= count && base::MonotonicMilliseconds() < end; ++item) {
        // A result of 0 is no page and is left out.
        if (const int32_t page = tavro::pdfBookmarkPage(document, item)) pages.push_back(page);
    }
    return pages;
}

void ParkActiveStore() {
    ApplicationState& app = App();
    // An empty store takes the old one's place at once, so app.store is not null while the old one
    // is parked.
    std::unique_ptr<PageStore> old = std::exchange(app.store, std::make_unique<PageStore>());
    app.view.SetStore(app.store.get());  // the window may be painted before the document is bound again
    const tavro::Handle document = app.document.working.document;
    ParkPageStore(std::move(old), document, app.window.main);
    StopSearch();
    if (auto wait = chrome::StopThumbnails()) ParkReader(document, std::move(wait), app.window.main);
}

// The first page takes the width of the view, unless the user prefers a zoom.
void FitFirstPage() {
    ApplicationState& app = App();
    app.document.zoom = ZoomThatFits(1, Fit::Width);
    // A preferred percentage replaces the fitted zoom; 0 means that there is no preference.
    if (const int32_t percent = PreferredZoomPercent()) app.document.zoom = LimitedZoom(ZoomOfShownPercent(percent));
    DocumentPlace top = CurrentPlace();
    top.page = 1;
    top.intoPage = -1000;  // as far up as it goes
    top.acrossPage = {};
    if (!PreferredZoomPercent()) top.fit = Fit::Width;
    // Only left here: BindActive shows this place right after the call.
    app.document.place = top;
    if (!IsDiagEnabled()) return;
    tavro::PageGeometry page;
    app.view.Geometry(1, &page);
    app.diagnostics.fit = "fit@bind: viewW " + base::FormatInt(app.ViewWidth()) + " availW " +
                          base::FormatInt(std::max(app.ViewWidth() - 32, 50)) + " page1 " +
                          base::FormatFixed(page.Width(), 0) + "x" + base::FormatFixed(page.Height(), 0) + " -> zoom " +
                          base::FormatFixed(app.document.zoom, 2);
}

}  // namespace

bool BindActive() {
    ApplicationState& app = App();
    const PhaseTimer timer("[bind]   %-20s %5u ms\n");
    const WorkingDocument& working = app.document.working;
    // Set before the start, so that no finished page goes unreported.
    app.store->SetNotify(QueueRenderedPage);
    if (!app.store->Start(working.document, working.pageCount, StoreConfig())) return false;
    timer.Phase("Store.Start");
    // A window without any area still gives the view at least 1 by 1.
    if (!app.view.Init(working.viewCache, app.store.get(), working.pageCount, std::max(app.ViewWidth(), 1),
                       std::max(app.ViewHeight(), 1), kBehindPages)) {
        ParkActiveStore();
        JoinParkedStores(working.document);
        app.hasDocument = false;
        return false;
    }
    timer.Phase("view.Init");
    app.hasDocument = app.bookmarksPending = true;
    app.links = {};
    ForgetPageText();
    app.view.SetLayoutMode(app.document.layout);
    app.view.SetReverse(app.document.reverse);
    Relayout();  // the first document brings the sidebar with it
    timer.Phase("sidebar+Relayout");
    // Has to come before the place is shown, because it replaces that place. The exchange clears
    // the request, so a later binding keeps the zoom.
    if (std::exchange(app.fitPending, false)) FitFirstPage();
    timer.Phase("fit-width");
    // Taken out as it is used; UnbindActive puts in a new one.
    if (const std::optional<DocumentPlace> place = std::exchange(app.document.place, {})) ShowPlace(*place);
    // Asked for only now, when page and zoom are final; earlier it would render pages that the
    // jump leaves behind.
    app.store->RequestView(app.CurrentPage(), app.document.zoom, app.document.rotation);
    timer.Phase("layout+scrollbar");
    TellDocumentChanged();
    timer.Phase("features.OnDocChanged");
    SettleRender();
    timer.Phase("SettleRender");
    PutBackHeldWork();
    UpdateTitle();
    InvalidateWindow();
    return true;
}

bool BindOrComplain() {
    if (BindActive()) return true;
    Warn(u"The pages of this document cannot be shown. Close other documents, and open it again.");
    return false;
}

void UnbindActive(Next next) {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    // Scroll position, place and modes are read while the view still has its store and hasDocument
    // is true; SaveActiveDocState would write nothing after that.
    ScrollToY(app.document.scroll);  // no further, if it was still on its way
    SaveActiveDocState();
    app.document.place = CurrentPlace();
    app.document.layout = app.view.Mode();
    app.document.reverse = app.view.Reverse();
    ParkActiveStore();
    app.hasDocument = app.pointer.panning = false;
    app.pointer.typedPage = 0;
    app.links = {};
    ClearSelection();
    ForgetMatches();
    ForgetPageText();
    isAnotherDocumentComing = next == Next::AnotherDocument;
    TellDocumentChanged();
    isAnotherDocumentComing = false;
}

bool IsAnotherDocumentComing() {
    return isAnotherDocumentComing;
}

void KeepLayersShown(const std::vector<tavro::TLayerListing>& before, tavro::Handle document) {
    const std::vector<tavro::TLayerListing> now = tavro::pdfListLayers(document);
    std::map<std::u16string, size_t> seen;  // several may have one name
    std::vector<std::optional<bool>> wanted;
    for (const tavro::TLayerListing& layer : now) {
        // Layers of one name are paired in their order, each search going on behind the last
        // match. With A on, B off, A off before and A, A, B now, the first A is wanted on, the
        // second off, and B off.
        size_t& first = seen[layer.name];
        while (first < before.size() && before[first].name != layer.name) ++first;
        // A layer without a partner gets no wish and stays as the file has it.
        wanted.push_back(first < before.size() ? std::optional(before[first++].visible) : std::nullopt);
    }
    for (const bool visible : {true, false}) {  // showing one may hide others
        for (size_t i = 0; i < now.size(); ++i) {
            // An empty wish equals neither true nor false, so it is skipped in both passes. The
            // engine counts layers from 1.
            if (wanted[i] == visible && now[i].visible != visible)
                tavro::pdfShowLayer(document, static_cast<int32_t>(i) + 1, visible);
        }
    }
}

void SaveActiveDocState() {
    if (App().hasDocument) WriteDocState(App().document.path, CurrentPlace());
}

void RenderBookmarkedPages() {
    ApplicationState& app = App();
    // Works once for each binding, as BindActive sets the flag again. Without a document the flag
    // is cleared all the same.
    if (!std::exchange(app.bookmarksPending, false) || !app.hasDocument) return;
    app.store->SetPriorityPages(PagesOfBookmarks(app.document.working.document));
}

}  // namespace rireriredor
