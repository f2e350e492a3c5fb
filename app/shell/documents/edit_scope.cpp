#include "app/shell/documents/edit_scope.h"

#include "app/shell/documents/binding.h"
#include "app/shell/documents/parked_stores.h"
#include "app/shell/reading/find.h"
#include "app/shell/reading/selection.h"
#include "app/shell/state.h"

namespace rireriredor {

EditScope::EditScope(std::u16string label, int32_t page) : label_(std::move(label)), wholeDocument_(page <= 0) {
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
        const int32_t pages = tavro::pdfPageCount(app.document.working.document);
        if (pages > 0 && pages != app.document.working.pageCount) {
            app.document.working.pageCount = pages;
            wholeDocument_ = true;
        }
        app.document.dirty = true;
        // They may stand where no text is any more.
        ForgetMatches();
        if (wholeDocument_) ClearSelection();
    }
    if (--app.openEditScopes == 0) BindActive();
}

void EditScope::AddPage(int32_t page) {
    if (page > 0) pages_.push_back(page);
}

}  // namespace rireriredor
