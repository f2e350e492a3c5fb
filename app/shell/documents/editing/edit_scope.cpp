/*
 * Lets the active document be changed while its page store and thumbnails are paused, and then has
 * the changed pages drawn anew. The outermost EditScope pauses both, and scopes that were not
 * cancelled merge their pages into one set in the application state. When the last one closes, the
 * page handles from before and after are compared to see whether pages moved. That decides how
 * much is forgotten, whether the view is laid out again, and what the store and thumbnails are
 * told when they resume.
 */
#include "app/shell/documents/editing/edit_scope.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "app/shell/documents/tabs/parked_stores.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/navigation/find.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/page_ids.h"
#include "app/shell/navigation/reading_bookmarks.h"
#include "app/shell/navigation/screen_reader.h"
#include "app/shell/navigation/selection.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/state.h"
#include "app/shell/window/title.h"
#include "app/shell/window/window_chrome.h"
#include "engine/api/annotations.h"
#include "engine/api/pages.h"
#include "engine/api/render.h"

namespace rireriredor {
namespace {

// How long the next paint waits for the new pictures. With the old ones at hand it only keeps them from flashing up.
constexpr int32_t kWaitForChangedPage = 60;

void Add(EditedPages& edited, int32_t page) {
    const auto place = std::ranges::lower_bound(edited.pages, page);
    if (page > 0 && (place == edited.pages.end() || *place != page)) edited.pages.insert(place, page);
}

// In page order: index 0 holds page 1. A negative count from the engine gives an empty list.
std::vector<tavro::Handle> PageHandles(tavro::Handle document) {
    std::vector<tavro::Handle> handles(static_cast<size_t>(std::max(tavro::pdfPageCount(document), 0)));
    int32_t page = 0;
    for (tavro::Handle& handle : handles) handle = tavro::GetPageHandle(document, ++page);
    return handles;
}

// Gives for each present page the number that it had before, and 0 for a new one, since the map's
// operator[] adds an unknown handle with 0. Handles 7, 8, 9 that became 9, 7, 4 give 3, 1, 0.
// Empty when the order is unchanged.
std::vector<int32_t> FormerNumbers(const std::vector<tavro::Handle>& before, const std::vector<tavro::Handle>& now) {
    std::vector<int32_t> numbers;
    if (before == now) return numbers;
    std::unordered_map<tavro::Handle, int32_t> numberOf;
    int32_t page = 0;
    for (const tavro::Handle handle : before) numberOf[handle] = ++page;
    for (const tavro::Handle handle : now) numbers.push_back(numberOf[handle]);
    return numbers;
}

// Compares what the view still holds with what the engine says now, so it has to be asked before
// ReadPages refreshes the view. A page that either of them cannot give counts as unchanged.
bool HasOtherGeometry(int32_t page) {
    tavro::PageGeometry shown, now;
    if (!App().view.Geometry(page, &shown) || !tavro::GetPageGeometry(ActiveDocument(), page, &now)) return false;
    return shown.UserToShown() != now.UserToShown() || shown.VisibleBox() != now.VisibleBox();
}

bool ChangesLayout(const PageChanges& changes) {
    if (!changes.formerNumbers.empty()) return true;
    for (int32_t page = 1; changes.all && page <= PageCount(); ++page) {
        if (HasOtherGeometry(page)) return true;
    }
    return std::ranges::any_of(changes.pages, HasOtherGeometry);
}

// The view stays with the page that it showed, or goes to the one that has taken its place.
void LayOutAnew(const std::vector<int32_t>& formerNumbers) {
    ApplicationState& app = App();
    DocumentPlace place = CurrentPlace();
    if (!formerNumbers.empty()) {
        // The place still has its old number. With former numbers 1, 3, 4, a view on page 3 goes
        // on at page 2. Had it shown the deleted page 2, the first page with a higher former
        // number takes over, which is page 2 as well.
        auto shown = std::ranges::find(formerNumbers, place.page);
        if (shown == formerNumbers.end()) {
            shown = std::ranges::find_if(formerNumbers, [&](int32_t former) { return former > place.page; });
            place.intoPage = 0;
        }
        // Without a later page the search ends past the list, one above the page count, and the
        // minimum leads back to the last page.
        place.page = std::min(static_cast<int32_t>(shown - formerNumbers.begin()) + 1, PageCount());
    }
    app.view.ReadPages(ActiveDocument(), PageCount());
    ShowPlace(place);
}

void BeginEdit() {
    ApplicationState& app = App();
    WorkingDocument& working = app.document.working;
    StopSearch();
    app.store->Pause();
    app.chrome.sidebar.thumbnails.Pause();
    JoinParkedStores(working.document);
    // Read here only for the first edit: ShowEdit leaves the new handles behind for the next one
    // to compare with.
    if (working.pageHandles.empty()) working.pageHandles = PageHandles(working.document);
    KeepPageMarks(working.pageHandles);
}

void ShowEdit(EditedPages edited) {
    ApplicationState& app = App();
    WorkingDocument& working = app.document.working;
    const std::vector<tavro::Handle> before = std::exchange(working.pageHandles, PageHandles(working.document));
    PageChanges changes{edited.all, edited.pages, FormerNumbers(before, working.pageHandles)};
    const bool isReordered = !changes.formerNumbers.empty(), isLaidOutAnew = ChangesLayout(changes);
    // After a reordering the gathered numbers no longer name the right pages, so the store, the
    // thumbnails and the hooks are all told that every page changed.
    changes.all = edited.all |= isReordered;
    if (isReordered) FollowPageIds(before, working.pageHandles);

    // Links and matches that were found before the edit may be out of date.
    app.links = {};
    isReordered ? ForgetMatches() : SetMatchesAside();
    ForgetPageText();
    ReadPageToThemAnew();
    if (edited.all) ClearSelection();

    app.store->Resume(changes);
    if (isLaidOutAnew) LayOutAnew(changes.formerNumbers);
    app.chrome.sidebar.thumbnails.Resume(changes);
    if (isReordered) chrome::OnDocumentChanged();
    app.bookmarksPending |= isReordered;
    // The maximum keeps a longer wait that was already asked for.
    app.waitAtNextPaint = std::max(app.waitAtNextPaint, isLaidOutAnew ? kSettleMilliseconds : kWaitForChangedPage);
    UpdateTitle();
    InvalidateWindow();
    features::OnEdited(edited);
    features::OnDocChanged();
}

void EndEdit() {
    ApplicationState& app = App();
    // The set is taken out before anything is shown, so the next edit begins without one and
    // IsPictureCurrent goes by the store again. There is none when every scope was cancelled, and
    // then both only resume.
    if (std::optional<EditedPages> edited = std::exchange(app.edited, {})) return ShowEdit(std::move(*edited));
    app.store->Resume();
    app.chrome.sidebar.thumbnails.Resume({});
}

}  // namespace

bool EditedPages::Has(int32_t page) const {
    return all || std::ranges::binary_search(pages, page);
}

EditScope::EditScope(std::u16string label, int32_t page) : label_(std::move(label)), edited_{page <= 0, {}} {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    AddPage(page);
    open_ = true;
    if (!app.openEditScopes++) BeginEdit();
    // The annotations of other pages wait until the engine is asked for them: a whole manual's take a second to import.
    if (page > 0) tavro::pdfGetPageAnnots(ActiveDocument(), page);
}

EditScope::~EditScope() {
    if (!open_) return;
    ApplicationState& app = App();
    // Asked again, since the document may have gone while the scope was open.
    if (!cancelled_ && app.hasDocument) {
        app.document.working.pageCount = std::max(tavro::pdfPageCount(app.document.working.document), 1);
        app.document.dirty |= !keepsClean_;
        app.document.unclaimed.isScopeChange |= !keepsClean_;
        app.document.edited |= !keepsClean_;
        if (!app.edited) app.edited.emplace();
        app.edited->all |= edited_.all;
        for (const int32_t page : edited_.pages) Add(*app.edited, page);
    }
    // An inner scope leaves its pages in the shared set, so they are drawn even if the outermost
    // one is cancelled.
    if (--app.openEditScopes || !app.hasDocument) return;
    app.document.unclaimed.EndScope();
    EndEdit();
}

void EditScope::AddPage(int32_t page) {
    Add(edited_, page);
}

bool IsPictureCurrent(int32_t page) {
    const ApplicationState& app = App();
    RECT rect;
    // A page out of view shows no old picture, so an open document is enough.
    if (!PageRectInView(page, rect)) return app.hasDocument;
    // Pages of an edit that is still open count as old. For others the store is asked about the
    // visible stretch only: with the page's top at -200 in a view 600 high, that is from 200 to
    // 800.
    return !(app.edited && app.edited->Has(page)) &&
           app.store->IsCurrent(page, ViewZoom(), ViewRotation(), -rect.top, std::max(app.ViewHeight() - rect.top, 0));
}

}  // namespace rireriredor
