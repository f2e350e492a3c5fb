#pragma once

#include "platform/ui/gdi.h"
#include "platform/ui/window.h"

// The tool that copies a rectangle of the pages, as they are shown, to the clipboard. It is put away after each use.
namespace rireriredor::snapshot {

void ToggleSnapshot();
bool IsSnapshotOn();
void CancelSnapshot();

bool OnSnapshotMouse(UINT message, int x, int y, WPARAM keys);
bool OnSnapshotCursor(int x, int y);
void OnSnapshotCaptureLost();
void PaintSnapshotBand(HDC dc);

}  // namespace rireriredor::snapshot
