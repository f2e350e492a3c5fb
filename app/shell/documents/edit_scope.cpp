/*
 * Brackets a change of the active document. The first scope to open parks the page store, and the
 * last to close binds the document again, so nesting is counted in the application state. Each
 * scope gathers pages of its own and adds them to the shared set when it closes, unless it was
 * cancelled.
 */
#include "app/shell/documents/edit_scope.h"

#include <algorithm>
#include <utility>

#include "app/shell/documents/binding.h"
#include "app/shell/documents/parked_stores.h"
#include "app/shell/reading/find.h"
#include "app/shell/reading/selection.h"
#include "app/shell/state.h"

namespace rireriredor {
namespace {

// Keeps the list ascending and without duplicates, which the binary search in Has needs: 3 added
// to 1, 5 gives 1, 3, 5.
void Add(EditedPages& edited, int32_t page) {
    const auto place = std::ranges::lower_bound(edited.pages, page);
    if (page > 0 && (place == edited.pages.end() || *place != page)) edited.pages.insert(place, page);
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
    if (app.openEditScopes++) return;
    const tavro::Handle document = app.document.working.document;
    ParkActiveStore();
    JoinParkedStores(document);
    FlushPendingPages(document);  // so that the change meets every annotation
}

EditScope::~EditScope() {
    if (!open_) return;
    ApplicationState& app = App();
    if (!cancelled_) {
        // Another count means that pages came or went, so single page numbers no longer tell what
        // changed and all are marked.
        const int32_t pages = tavro::pdfPageCount(app.document.working.document);
        if (pages > 0 && pages != app.document.working.pageCount) {
            app.document.working.pageCount = pages;
            edited_.all = true;
        }
        app.document.dirty |= !keepsClean_;
        // They may stand where no text is any more.
        ForgetMatches();
        if (edited_.all) ClearSelection();
        if (!app.edited) app.edited.emplace();
        app.edited->all |= edited_.all;
        for (const int32_t page : edited_.pages) Add(*app.edited, page);
    }
    // Cancelled scopes come here too, since the store was parked whatever became of the change.
    if (--app.openEditScopes == 0) BindActive();
}

void EditScope::AddPage(int32_t page) {
    Add(edited_, page);
}

bool IsPictureCurrent(int32_t) {
    return App().hasDocument && !App().openEditScopes;
}

}  // namespace rireriredor
