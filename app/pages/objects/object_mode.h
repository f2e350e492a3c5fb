#pragma once

#include "app/chrome/painter.h"
#include "app/shell/package.h"

// The mode in which mouse and keys pick, move and delete the objects of a page's content.
namespace rireriredor::pages {

// Which objects can be picked: 0 all, 1 text, 2 images, 3 shapes, 4 shadings.
constexpr int32_t kTextObjects = 1;
void ToggleObjectEditMode(int32_t kind);
void EndObjectEditMode();
void DropObjectSelection();
std::function<void()> HoldObject();  // the mode and what is selected, for HoldWith
bool IsObjectEditModeOn();
// A move by arrow keys that the page does not show yet, and putting it there.
bool HasUnfinishedObjectMove();
void FinishObjectMove();
bool IsEditKindChecked(int32_t kind);

void OnObjectsDocChanged();
void OnObjectsEdited(const EditedPages& edited);
bool OnObjectsKey(const KeyPress& press);
bool OnObjectsMouse(const MouseInput& mouse);
std::optional<Cursor> ObjectsCursor(POINT at);
void OnObjectsCaptureLost();
void PaintObjectFrames(const Painter& painter);

}  // namespace rireriredor::pages
