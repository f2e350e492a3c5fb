/*
 * Reads the active document out of the application state. The getters ask hasDocument first, since
 * unbinding only clears that flag and leaves path, serials and handle in App().document.
 */
#include "app/shell/documents/tabs/active.h"

#include <utility>

#include "app/shell/paths.h"
#include "app/shell/state.h"

namespace rireriredor {

bool HasDocument() {
    return App().hasDocument;
}

tavro::Handle ActiveDocument() {
    return HasDocument() ? App().document.working.document : nullptr;
}

std::u16string ActivePath() {
    return HasDocument() ? App().document.path : std::u16string();
}

std::u16string ActiveFileName() {
    return FileNameOfPath(ActivePath());
}

std::u16string ActiveFileStem() {
    return StemForCopies(ActiveFileName());
}

int32_t PageCount() {
    return HasDocument() ? App().document.working.pageCount : 0;
}

bool IsDocumentDirty() {
    return HasDocument() && App().document.dirty;
}

bool IsDocumentEdited() {
    return HasDocument() && App().document.edited;
}

uint64_t DocumentSerial() {
    return HasDocument() ? App().document.working.serial : 0;
}

uint64_t TabSerial() {
    return HasDocument() ? App().document.serial : 0;
}

// The exchange stores the present serial and yields the former one, so a change is reported once:
// from 0 to document 7 gives true, the next call false.
bool DocumentWatch::Changed() {
    return std::exchange(serial_, DocumentSerial()) != DocumentSerial();
}

}  // namespace rireriredor
