#pragma once

#include <optional>

#include "app/shell/window/input.h"

struct WindowHandle;

// The mouse over the main window. The window chrome and the feature packages get their share first; what is left moves
// the pages, selects text and follows links. Points are in client coordinates.
namespace rireriredor {

void OnMouseMove(const MouseInput& mouse);
void OnLeftDown(const MouseInput& mouse);
// What a press on the pages starts when no package takes it: panning with the hand, otherwise selecting text.
void BeginPageDrag(int x, int y);
void BeginTextDrag(int x, int y);             // selects text, also in hand mode
void OnDoubleClick(const MouseInput& mouse);  // one that no package takes is a press
uint32_t InputMilliseconds();                 // when the user did what is being handled, however long that has waited
void OnLeftUp(const MouseInput& mouse);
bool OnRightClick(const MouseInput& mouse);
void OnCaptureLost();
void OnMouseLeave();
void OnWheel(const MouseInput& mouse);
void OnHorizontalWheel(int delta);
void OnScrollBar(int code, WindowHandle* bar);
bool OnSetCursor();

// Where the pages were pressed, in the view, while that is answered: what a panel that opens for it leaves in place.
std::optional<POINT> PressedInView();
void RevealPressedPlace(int covered);  // when one has come that covers so much of the right of the view

}  // namespace rireriredor
