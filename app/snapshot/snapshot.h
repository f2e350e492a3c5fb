#pragma once

#include <optional>

#include "app/chrome/cursors.h"
#include "app/chrome/painter.h"
#include "app/shell/window/input.h"

// The tool that copies a rectangle of the pages, as they are shown, to the clipboard. It is put away after each use.
namespace rireriredor::snapshot {

void ToggleSnapshot();
void GoOnWithSnapshot();  // beside what is typed and selected, for HoldWith
bool IsSnapshotOn();
void CancelSnapshot();

bool OnSnapshotMouse(const MouseInput& mouse);
std::optional<Cursor> SnapshotCursor(POINT at);
void OnSnapshotCaptureLost();
void PaintSnapshotBand(const Painter& painter);
void PaintSnapshotOverPane(const Painter& painter, POINT corner);  // see services/snapshot.h

}  // namespace rireriredor::snapshot
