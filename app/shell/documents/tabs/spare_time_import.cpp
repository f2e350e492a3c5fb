#include "app/shell/documents/tabs/spare_time_import.h"

#include <utility>

#include "app/shell/documents/tabs/active.h"
#include "app/shell/documents/tabs/working_document.h"
#include "engine/api/handles.h"
#include "platform/ui/window.h"

namespace rireriredor {

// A page that is being drawn has the document, perhaps for seconds. The next tick tries again.
void ImportAnnotationsInSpareTime() {
    constexpr int32_t kPagesAtATime = 4;  // a page of an index has hundreds of links
    constexpr DWORD kMilliseconds = 30;
    const tavro::Handle document = ActiveDocument();
    if (GetCapture() || !HasPendingPages(document)) return;  // a stroke of the pencil must not stutter
    const DWORD begin = GetTickCount();
    for (int32_t before = 0, left = -1; left != 0 && left != before && GetTickCount() - begin < kMilliseconds;) {
        before = std::exchange(left, TryDrainPendingPages(document, kPagesAtATime));
    }
}

}  // namespace rireriredor
