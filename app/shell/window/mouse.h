#pragma once

#include "platform/ui/types.h"

// The mouse over the main window. The window chrome and the feature packages get their share first; what is left moves
// the pages, selects text and follows links. Points are in client coordinates.
namespace rireriredor {

void OnMouseMove(int x, int y, WPARAM keys);
void OnLeftDown(int x, int y, WPARAM keys);
// What a press on the pages starts when no package takes it: panning with the hand, otherwise selecting text.
void BeginPageDrag(int x, int y);
void OnDoubleClick(int x, int y, WPARAM keys);  // one that no package takes is a press
void OnLeftUp(int x, int y, WPARAM keys);
bool OnRightUp(int x, int y, WPARAM keys);
void OnCaptureLost();
void OnMouseLeave();
void OnWheel(int x, int y, int delta, WPARAM keys);
void OnHorizontalWheel(int delta);
void OnScrollBar(UINT message, int code, HWND bar);
bool OnSetCursor();

// Whole pixels out of wheel movements, which may come in fractions of a notch; the rest waits for the next one.
int WheelPixels(int delta, int& remainder, int notch);

}  // namespace rireriredor
