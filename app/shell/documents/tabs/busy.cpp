#include "app/shell/documents/tabs/busy.h"

#include "app/shell/state.h"
#include "app/shell/window/timers.h"

namespace rireriredor {

DocumentIsBusy::DocumentIsBusy() {
    ++App().busyDocuments;
}

DocumentIsBusy::~DocumentIsBusy() {
    if (--App().busyDocuments || App().closing) return;
    RunWhatWaited();
    Relayout();  // the desktop may have resized the window meanwhile
    InvalidateWindow();
}

}  // namespace rireriredor
