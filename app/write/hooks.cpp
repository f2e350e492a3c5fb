#include "app/write/hooks.h"

#include <utility>

#include "app/shell/documents/saving.h"

namespace rireriredor::write {
namespace {

bool HasChanges() {
    return IsDocumentDirty() || IsTyping();
}

// These keys are the document's, whatever tool is chosen and whether or not there is anything to do.
bool OnKey(int key, bool control, bool shift) {
    const int32_t command = key == 'S'   ? (shift ? cmd::kSaveAs : cmd::kSave)
                            : key == 'Z' ? (shift ? cmd::kRedo : cmd::kUndo)
                            : key == 'Y' ? cmd::kRedo
                                         : 0;
    if (!control || !command) return false;
    RunCommand(command);
    return true;
}

bool IsUserIdle() {
    constexpr DWORD kMilliseconds = 1000;
    LASTINPUTINFO input;
    return GetLastInputInfo(&input) && GetTickCount() - input.dwTime > kMilliseconds;
}

// Reads the annotations that opening has left in the file, so that the first edit need not. It waits for a page that is
// being drawn only while nobody would notice.
void OnTimer() {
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

}  // namespace

FeatureHooks Hooks() {
    return {.name = "write",
            .commands = {{cmd::kSave, SaveDocument, HasChanges},
                         {cmd::kRevert, RevertDocument, HasChanges},
                         {cmd::kUndo, Undo, [] { return CanUndo() || IsTyping(); }},
                         {cmd::kRedo, Redo, CanRedo}},
            .onTimer = OnTimer,
            .onKey = OnKey};
}

}  // namespace rireriredor::write
