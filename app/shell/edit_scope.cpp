/*
 * Brackets a change of the active document: the constructor gathers its pending and parked state
 * first, the destructor records the outcome and binds the document again. Without a document the
 * scope stays closed and its end does nothing.
 */
#include "app/shell/edit_scope.h"

#include "app/shell/layout.h"
#include "app/shell/parked_stores.h"
#include "app/shell/state.h"
#include "app/shell/tabs.h"
#include "app/shell/window_chrome.h"

namespace rireriredor {

EditScope::EditScope(std::u16string label, int32_t page) : label_(std::move(label)), wholeDocument_(page <= 0) {
    ApplicationState& app = App();
    if (!app.hasDocument) return;
    AddPage(page);
    const tavro::Handle document = app.document.working.document;
    FlushPendingPages(document);  // so that the change meets every annotation
    ParkActiveStore();
    JoinParkedStores(document);
    chrome::StopThumbnails();
    open_ = true;
}

EditScope::~EditScope() {
    if (!open_) return;
    ApplicationState& app = App();
    if (!cancelled_) {
        // A new page count, 6 after 5 say, turns a change of one page into one of the whole
        // document.
        const int32_t pages = tavro::pdfPageCount(app.document.working.document);
        if (pages > 0 && pages != app.document.working.pageCount) {
            app.document.working.pageCount = pages;
            wholeDocument_ = true;
        }
        app.document.dirty = true;
    }
    // Runs after a cancelled change too, since the constructor parked the store in either case.
    BindActive();
}

void EditScope::AddPage(int32_t page) {
    if (page > 0) pages_.push_back(page);
}

}  // namespace rireriredor
