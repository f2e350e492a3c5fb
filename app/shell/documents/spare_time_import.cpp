#include "app/shell/documents/spare_time_import.h"

#include <utility>

#include "app/shell/documents/active.h"
#include "engine/api/handles.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

bool IsUserIdle() {
    constexpr DWORD kMilliseconds = 1000;
    LASTINPUTINFO input;
    return GetLastInputInfo(&input) && GetTickCount() - input.dwTime > kMilliseconds;
}

}  // namespace

// It waits for a page that is being drawn only while nobody would notice.
void ImportAnnotationsInSpareTime() {
    constexpr int32_t kPagesAtATime = 4;  // a page of an index has hundreds of links
    constexpr DWORD kMilliseconds = 30;
    const tavro::Handle document = ActiveDocument();
    if (GetCapture() || !HasPendingPages(document)) return;  // a stroke of the pencil must not stutter
    const auto drain = IsUserIdle() ? DrainPendingPages : TryDrainPendingPages;
    const DWORD begin = GetTickCount();
    for (int32_t before = 0, left = -1; left != 0 && left != before && GetTickCount() - begin < kMilliseconds;) {
        before = std::exchange(left, drain(document, kPagesAtATime));
    }
}

}  // namespace rireriredor
