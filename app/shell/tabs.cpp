/*
 * Opens documents in tabs, switches between them and closes them, with only one bound to a page
 * store and the view at a time. The active tab's record is moved out into
 * ApplicationState::document, leaving an empty one in the list, and ParkActive moves it back
 * before another takes its place. Binding starts the store, sets up the view and then tells the
 * window and the features. Unbinding saves the reading place and hands the store on to be parked,
 * so a document must be unbound before its record moves or its file is closed.
 */
#include "app/shell/tabs.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "app/shell/diagnostics.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/find.h"
#include "app/shell/layout.h"
#include "app/shell/messages.h"
#include "app/shell/navigation.h"
#include "app/shell/parked_stores.h"
#include "app/shell/paths.h"
#include "app/shell/preferences.h"
#include "app/shell/remembered.h"
#include "app/shell/rendered_pages.h"
#include "app/shell/selection.h"
#include "app/shell/state.h"
#include "app/shell/view_mapping.h"
#include "app/shell/window_chrome.h"
#include "app/view/page_selection.h"
#include "platform/base/numbers.h"
#include "platform/base/system.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/program.h"

namespace rireriredor {
namespace {

constexpr size_t kLongestPath = 32768;
constexpr int32_t kSaveCommand = 41;

// The default also covers Cancelled, but OpenDocument filters that out before it asks for a
// reason.
std::u16string WhyNot(OpenResult result) {
    switch (result) {
        case OpenResult::Missing:
            return u"There is no such file, or you are not allowed to read it.";
        case OpenResult::NoPages:
            return u"The file has no pages that can be read.";
        case OpenResult::PasswordRefused:
            return u"The password was not accepted.";
        default:
            return u"It is not a PDF file, or it is damaged beyond repair.";
    }
}

DocumentPlace CurrentPlace() {
    const ApplicationState& app = App();
    DocumentPlace place{app.view.PageAt(app.document.scroll), app.document.zoom, app.document.rotation, 0};
    RECT rect;
    if (PageRectInView(place.page, rect) && rect.top < 0) {
        // Kept as a share of the page's height so that it holds at other zooms: a page 1000 high
        // whose top is at -250 gives 0.25. It stays 0 when the page begins at or below the view's
        // top.
        place.intoPage = static_cast<float>(-rect.top) / static_cast<float>(rect.bottom - rect.top);
    }
    return place;
}

void GoToPlace(const DocumentPlace& place) {
    ApplicationState& app = App();
    // The file may have fewer pages than when the place was remembered; the view then stays where
    // it is.
    if (place.page > app.document.working.pageCount) return;
    GoToPage(place.page);
    app.document.chosenPage = 0;  // it was only the one at the top
    RECT rect;
    if (place.intoPage <= 0 || !PageRectInView(place.page, rect)) return;
    const auto height = static_cast<float>(rect.bottom - rect.top);
    // The scroll position plus the page's top is where the page begins in the layout. A share of
    // 0.25 on a page now 1200 high adds 300 to that.
    ScrollToY(app.document.scroll + rect.top + static_cast<int32_t>(std::lround(place.intoPage * height)));
}

// Links, selection and matches belong to the document being unbound and would be wrong for the
// next one.
void ForgetPointers() {
    App().links = {};
    ClearSelection();
    ForgetMatches();
}

void TellDocumentChanged() {
    // A document can be bound before the window chrome is up; the features are told in either
    // case.
    if (App().window.uiReady) chrome::OnDocumentChanged();
    features::OnDocChanged();
}

// The first page takes nine tenths of the width, or all of it when the user prefers that.
void FitFirstPage() {
    ApplicationState& app = App();
    RECT page;
    if (!PageRectInView(1, page)) return;
    const float room = static_cast<float>(std::max(app.ViewWidth() - 32, 50)) * (ReadPreference("fitWidth") ? 1 : 0.9f);
    // The page was measured at the present zoom, so the new one is scaled from it: in a view 1032
    // wide, the room is 1000 * 0.9 = 900, and a page 600 wide at zoom 1 gets 1.5.
    const float zoom = FloorZoom(app.document.zoom * room / static_cast<float>(page.right - page.left));
    app.document.zoom = std::clamp(zoom, 0.1f, 8.0f);
    app.view.Relayout(app.document.rotation, app.document.zoom);
}

PageStoreConfig StoreConfig() {
    PageStoreConfig config;
    if (const char* delay = std::getenv("TR_SETTLE_MS")) {
        // Text that is not a number counts as 0.
        config.idleDelay = static_cast<int32_t>(base::ParseInteger(delay).value_or(0));
    }
    return config;
}

// ShowNewDocument adds to this and FinishOpening empties it, which keeps the work on the recent
// files out of the opening itself.
std::vector<std::u16string>& FilesToRemember() {
    static std::vector<std::u16string> files;
    return files;
}

// The pages that bookmarks lead to, as many as can be looked up without anybody noticing.
std::vector<int32_t> PagesOfBookmarks(tavro::Handle document) {
    constexpr uint64_t kMilliseconds = 10;
    const uint64_t end = base::MonotonicMilliseconds() + kMilliseconds;
    std::vector<int32_t> pages;
    const int32_t count = tavro::pdfBookmarkCount(document);
    // Items count from 1. The time is checked between lookups, so a single slow one can still
    // overrun the limit.
    for (int32_t item = 1; item <= count && base::MonotonicMilliseconds() < end; ++item) {
        // A page of 0 means that the bookmark leads to no page, and it is left out.
        if (const int32_t page = tavro::pdfBookmarkPage(document, item)) pages.push_back(page);
    }
    return pages;
}

// The active document goes back into its tab.
void ParkActive() {
    ApplicationState& app = App();
    if (app.tabs.active < 0) return;
    // Must come before the record is moved: unbinding still reads the path, the scroll position
    // and the document handle from app.document.
    UnbindActive();
    app.document.scrollX = app.view.ScrollX();
    app.tabs.records[static_cast<size_t>(app.tabs.active)] = std::exchange(app.document, {});
    app.tabs.active = -1;
}

bool BindOrComplain() {
    if (BindActive()) return true;
    Warn(u"Could not start the page store.");
    return false;
}

void ShowNoDocument() {
    Relayout();
    UpdateScrollBars();
    UpdateTitle();
    InvalidateWindow();
}

bool ShowNewDocument(WorkingDocument working, const std::u16string& path, const PhaseTimer& timer) {
    ApplicationState& app = App();
    ParkActive();
    // An empty record keeps the place in the list, as the active tab's data lives in app.document.
    app.tabs.records.emplace_back();
    app.tabs.active = TabCount() - 1;
    app.document.working = std::move(working);
    app.document.path = path;
    const std::optional<DocumentPlace> place =
        ReadPreference("restoreView") ? LoadDocState(path) : std::optional<DocumentPlace>();
    if (place) {
        app.document.zoom = std::clamp(place->zoom, 0.1f, 8.0f);
        app.document.rotation = place->rotation;
    }
    // BindActive uses this up, fitting the first page only when no remembered zoom was set above.
    app.fitPending = !place;
    // On failure the new tab stays in the list as the active one, and OpenDocument closes it.
    if (!BindOrComplain()) return false;
    timer.Phase("BindActive");
    // Needs the bound view, since the position is worked out from where the pages lie.
    if (place) GoToPlace(*place);
    timer.Phase("Restore state");
    FilesToRemember().push_back(path);
    return true;
}

}  // namespace

void FinishOpening() {
    ApplicationState& app = App();
    // The flag is cleared even if no document is bound any more, so bookmarks are looked up at
    // most once for each binding.
    if (std::exchange(app.bookmarksPending, false) && app.hasDocument) {
        app.store->SetPriorityPages(PagesOfBookmarks(app.document.working.document));
    }
    if (FilesToRemember().empty()) return;
    for (const std::u16string& path : std::exchange(FilesToRemember(), {})) AddRecentFile(path);
    PruneDocStates(ReadRecentFiles());
}

int32_t TabCount() {
    return static_cast<int32_t>(App().tabs.records.size());
}

// Reads the active tab from app.document, as its record in the list is empty. The index is not
// checked here.
const TabRecord& TabAt(int32_t index) {
    const ApplicationState& app = App();
    return index == app.tabs.active ? app.document : app.tabs.records[static_cast<size_t>(index)];
}

bool OpenDocument(const std::u16string& givenPath) {
    const std::u16string path = AbsolutePath(givenPath);
    for (int32_t tab = 0; tab < TabCount(); ++tab) {
        // A file that is open already is shown in its tab and not opened a second time.
        if (SameFile(TabAt(tab).path, path)) return ActivateTab(tab);
    }
    const PhaseTimer timer("[open] %-22s %5u ms\n");
    WorkingDocument working;
    const OpenResult result = OpenWorking(path, false, working);
    timer.Phase("OpenWorking");
    if (result != OpenResult::Opened) {
        if (result != OpenResult::Cancelled) Warn(u"Could not open\n" + path + u"\n\n" + WhyNot(result));
        return false;
    }
    if (ShowNewDocument(std::move(working), path, timer)) return true;
    // Takes away the tab that could not be bound, closes its document and turns to a neighbour.
    CloseTab(App().tabs.active);
    return false;
}

bool PromptOpenDocument(const std::u16string& folder) {
    // The vector is filled with zeros, so the dialog starts with an empty file name.
    std::vector<char16_t> path(kLongestPath);
    OPENFILENAMEW dialog;
    dialog.hwndOwner = App().window.main;
    dialog.lpstrFilter = u"PDF documents\0*.pdf\0All files\0*.*\0";
    dialog.lpstrFile = path.data();
    dialog.nMaxFile = static_cast<DWORD>(path.size());
    if (!folder.empty()) dialog.lpstrInitialDir = folder.c_str();
    dialog.Flags = OFN_FILEMUSTEXIST | OFN_PATHMUSTEXIST;
    return GetOpenFileNameW(&dialog) && OpenDocument(path.data());
}

bool ActivateTab(int32_t index) {
    ApplicationState& app = App();
    if (index < 0 || index >= TabCount()) return false;
    // An active tab whose binding failed is not bound, so it passes this test and gets another
    // try.
    if (index == app.tabs.active && app.hasDocument) return true;
    ParkActive();
    app.document = std::exchange(app.tabs.records[static_cast<size_t>(index)], {});
    app.tabs.active = index;
    // Read before binding lays out the view, and applied once that is done.
    const int32_t scrollX = app.document.scrollX;
    if (!BindOrComplain()) return false;
    ScrollToX(scrollX);
    return true;
}

void ActivateNextTab(int32_t step) {
    // Adding the count keeps a step back from going negative: from tab 0 of 3, a step of -1 gives
    // (0 - 1 + 3) % 3 = 2.
    if (TabCount() > 1) ActivateTab((App().tabs.active + step + TabCount()) % TabCount());
}

bool AskSaveTab(int32_t index) {
    if (index < 0 || index >= TabCount() || !TabAt(index).dirty) return true;
    // The save command works on the active document, so the tab is brought forward first, which
    // also shows the user what the question is about.
    if (!ActivateTab(index)) return false;
    switch (AskOrCancel(u"Save changes to " + FileNameOfPath(App().document.path) + u"?")) {
        case Answer::No:
            return true;
        case Answer::Cancel:
            return false;
        default:
            features::Execute(kSaveCommand, 0);
            // Still dirty means that the saving failed or was called off, and the caller must not
            // go on to close the tab.
            return !App().document.dirty;
    }
}

void CloseTab(int32_t index) {
    ApplicationState& app = App();
    if (index < 0 || index >= TabCount() || (!app.closing && !AskSaveTab(index))) return;
    // Read only after the question, because AskSaveTab may have made another tab the active one.
    const int32_t shown = app.tabs.active;
    // Puts the record back into the list, where the next lines expect the document that is to be
    // closed.
    if (index == shown) ParkActive();
    WorkingDocument& working = app.tabs.records[static_cast<size_t>(index)].working;
    // Parked stores were started on this document handle, so they have to be done with before it
    // is closed.
    JoinParkedStores(working.document);
    CloseWorking(working);
    app.tabs.records.erase(app.tabs.records.begin() + index);
    // While the program ends, no neighbour is bound just to be closed next.
    if (app.closing) return;
    if (index != shown) {
        // Closing tab 1 while tab 3 is shown makes the latter tab 2; a tab closed to its right
        // changes nothing.
        app.tabs.active -= index < shown;
        Relayout();
        InvalidateWindow();
    } else if (!ActivateTab(std::max(index - 1, 0))) {
        // Reached when no tab is left, or when the neighbour could not be bound.
        ShowNoDocument();
    }
}

bool InitView() {
    ApplicationState& app = App();
    const WorkingDocument& working = app.document.working;
    // A view without any room, as in a window not yet laid out, still gets a size of at least 1 by
    // 1.
    const int32_t width = std::max(app.ViewWidth(), 1), height = std::max(app.ViewHeight(), 1);
    const uint32_t behindPages = desktop::CurrentColours().dark ? 0x18181B : 0xD9D9DE;
    return app.view.Init(working.viewCache, app.store.get(), working.pageCount, width, height, behindPages);
}

bool BindActive() {
    ApplicationState& app = App();
    const PhaseTimer timer("[bind]   %-20s %5u ms\n");
    const WorkingDocument& working = app.document.working;
    app.store->SetNotify(QueueRenderedPage);
    if (!app.store->Start(working.document, working.pageCount, StoreConfig())) return false;
    timer.Phase("Store.Start");
    if (!InitView()) {
        // The store is running by now, so it is parked and replaced, leaving a fresh one for the
        // next try.
        ParkActiveStore();
        return false;
    }
    // Set before the layout and the notices below, since CurrentPage() returns 0 as long as
    // hasDocument is false.
    app.hasDocument = app.bookmarksPending = true;
    ForgetPageText();
    app.view.Relayout(app.document.rotation, app.document.zoom);
    timer.Phase("view.Init");
    if (std::exchange(app.fitPending, false)) {
        Relayout();  // the first document brings the sidebar with it
        FitFirstPage();
    }
    timer.Phase("fit-width");
    // Runs again after a fit, which has changed the zoom and with it the size of the pages.
    Relayout();
    app.store->RequestView(app.CurrentPage(), app.document.zoom, app.document.rotation);
    timer.Phase("layout+scrollbar");
    TellDocumentChanged();
    timer.Phase("sidebar+packages");
    SettleRender();
    timer.Phase("visible pages");
    UpdateTitle();
    InvalidateWindow();
    return true;
}

void UnbindActive() {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    ScrollToY(app.document.scroll);  // no further, if it was still on its way
    // The place is read from the view and the scroll position, so this must come before anything
    // is torn down.
    WriteDocState(app.document.path, CurrentPlace());
    ForgetPointers();
    chrome::StopThumbnails();
    // Cleared before the notice, so that whoever is told finds no document, and before the store
    // goes.
    app.hasDocument = false;
    TellDocumentChanged();
    ParkActiveStore();
}

void ParkActiveStore() {
    ApplicationState& app = App();
    // A new store takes the old one's place at once, so app.store is not left null between two
    // bindings.
    ParkPageStore(std::exchange(app.store, std::make_unique<PageStore>()), app.document.working.document,
                  app.window.main);
}

}  // namespace rireriredor
