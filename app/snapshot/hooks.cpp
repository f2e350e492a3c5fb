#include "app/snapshot/hooks.h"

#include "app/snapshot/snapshot.h"

namespace rireriredor::snapshot {
namespace {

void OnDocChanged() {
    static DocumentWatch document;
    if (document.Changed()) CancelSnapshot();
}

bool OnKey(int key, bool, bool) {
    if (key != VK_ESCAPE || !IsSnapshotOn()) return false;
    CancelSnapshot();
    return true;
}

}  // namespace

FeatureHooks Hooks() {
    return {.name = "snapshot",
            .commands = {{cmd::kSnapshot, ToggleSnapshot, HasDocument, IsSnapshotOn}},
            .onDocChanged = OnDocChanged,
            .paintOverlay = PaintSnapshotBand,
            .onDestroy = CancelSnapshot,
            .onKey = OnKey,
            .onMouse = OnSnapshotMouse,
            .onSetCursor = OnSnapshotCursor,
            .onCaptureLost = OnSnapshotCaptureLost,
            .isToolActive = IsSnapshotOn,
            .deselectAll = CancelSnapshot};
}

}  // namespace rireriredor::snapshot
