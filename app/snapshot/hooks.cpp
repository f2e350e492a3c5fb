/*
 * Ties the snapshot tool to the shell: its command, keys, mouse, painting and cursor, in the main
 * view as well as over the panes of a split.
 */
#include "app/snapshot/hooks.h"

#include "app/chrome/command_names.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/services/snapshot.h"
#include "app/snapshot/snapshot.h"

namespace rireriredor::snapshot {
namespace {

void OnDocChanged() {
    static DocumentWatch document;
    if (document.Changed()) CancelSnapshot();
}

void Init() {
    // A null pointer becomes an empty std::function, so a tool that is off leaves nothing to go on
    // with.
    HoldWith([]() -> std::function<void()> { return IsSnapshotOn() ? GoOnWithSnapshot : nullptr; });
    OnPaneMouse.Offer(OnSnapshotMouse);
    PaintOverPane.Offer(PaintSnapshotOverPane);
    CursorOverPane.Offer([] { return SnapshotCursor({}); });
}

bool OnKey(const KeyPress& press) {
    // Escape is taken only while the tool is on, so that others still get it otherwise.
    if (press.key != kKeyEscape || !IsSnapshotOn()) return false;
    CancelSnapshot();
    return true;
}

}  // namespace

FeatureHooks Hooks() {
    return {.name = "snapshot",
            .commands = {{cmd::kSnapshot, ToggleSnapshot, HasDocument, IsSnapshotOn}},
            .init = Init,
            .onDocChanged = OnDocChanged,
            .paintOverlay = PaintSnapshotBand,
            .onDestroy = CancelSnapshot,
            .onKey = OnKey,
            .onMouse = OnSnapshotMouse,
            .cursorAt = SnapshotCursor,
            .onCaptureLost = OnSnapshotCaptureLost,
            .isToolActive = IsSnapshotOn,
            .deselectAll = CancelSnapshot};
}

}  // namespace rireriredor::snapshot
