#include "app/shell/documents/tabs/newer_file.h"

#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/state.h"
#include "platform/base/files.h"
#include "platform/ui/menu.h"

namespace rireriredor {
namespace {

constexpr DWORD kMilliseconds = 1000;  // between two looks at the file, and until it counts as left alone

// What the last look found.
struct Seen {
    uint64_t document = 0;  // see DocumentSerial
    base::FileStamp stamp;
    bool isRefused = false;  // it could not be read, or was not whole
    DWORD time = 0;
};
Seen seen;

// Nothing that is open or being drawn loses its document.
bool IsAtRest() {
    const ApplicationState& app = App();
    return IsWindowEnabled(app.window.main) && !GetCapture() && !IsMenuOpen() && !app.openEditScopes && !IsTyping();
}

}  // namespace

bool IsActiveFileNewer() {
    const WorkingDocument& working = App().document.working;
    return HasDocument() && !IsActiveFileUnchanged() && base::FileExists(working.pathUtf8);
}

void ReadNewerFile() {
    if (!HasDocument() || IsDocumentDirty() || CanUndo() || CanRedo() || GetTickCount() - seen.time < kMilliseconds) {
        return;
    }
    const Seen before = seen;
    seen = {DocumentSerial(), base::StampOfFile(App().document.working.pathUtf8), false, GetTickCount()};
    if (!IsActiveFileNewer() || before.document != seen.document || before.stamp != seen.stamp) return;
    seen.isRefused = before.isRefused;
    if (seen.isRefused || !IsAtRest()) return;
    seen.isRefused = !ReopenActive(ActivePath(), FindDocumentFacts(ActiveDocument())->password, Accept::OnlyWhole);
}

}  // namespace rireriredor
