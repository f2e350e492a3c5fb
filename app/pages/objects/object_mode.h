#pragma once

#include "app/shell/package.h"

// The mode in which mouse and keys pick, move and delete the objects of a page's content.
namespace rireriredor::pages {

// Which objects can be picked: 0 all, 1 text, 2 images, 3 shapes, 4 shadings.
constexpr int32_t kTextObjects = 1;
void ToggleObjectEditMode(int32_t kind);
void EndObjectEditMode();
bool IsObjectEditModeOn();
// A move by arrow keys that the page does not show yet, and putting it there.
bool HasUnfinishedObjectMove();
void FinishObjectMove();
bool IsEditKindChecked(int32_t kind);

void OnObjectsDocChanged();
void OnObjectsEdited(const EditedPages& edited);
bool OnObjectsKey(int key, bool control, bool shift);
bool OnObjectsMouse(UINT message, int x, int y, WPARAM);
bool OnObjectsCursor(int x, int y);
void OnObjectsCaptureLost();
void PaintObjectFrames(HDC dc);

}  // namespace rireriredor::pages
