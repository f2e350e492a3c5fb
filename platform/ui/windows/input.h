#pragma once

// Qt's input events as messages. Private to the window layer.

#include <QEvent>

#include "platform/ui/windows/window_object.h"

class QInputEvent;
class QSinglePointEvent;

namespace desktop {

int VirtualKey(const QKeyEvent& event);
// The Qt key for a virtual key; the character it types goes to `text`.
int QtKey(int virtualKey, bool shift, QString* text);
void RememberInput(const QInputEvent& event);  // for GetKeyState, GetMessageTime and GetLastInputInfo
quint64 TimeOfLastPress();                     // of a key or button, as its event has it
// Whether a key's event is the repeat of one that is being held since before the frame or a menu came to the front. It
// answers nothing there. Has to be asked for every such event that arrives at a frame.
bool IsHeldFromBefore(const QKeyEvent& event, QObject* frame);

// Keys and buttons sent to one window as messages. What the procedure leaves over comes back to its Default.
void SendKey(Window* window, const QKeyEvent& event);
bool TypesCharacters(const QKeyEvent& event);  // WM_CHAR follows
void SendWheel(Window* window, const QWheelEvent& event);
// The mouse over a window of the program's own: finds the window it is meant for, and its part.
void SendMouse(Window* window, const QMouseEvent& event);
// Controls may reach the edge of a window that draws its own frame. There the window comes first, as with a frame of
// the desktop's. To be asked for the mouse over a frame; true when that was for the edge.
bool TakeAtEdge(Window* window, const QMouseEvent& event);
UINT MouseMessage(const QMouseEvent& event, bool doubleClicks);
WPARAM MouseKeys(Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers);
void PointerIsOver(Window* window);                                 // the others hear that it left
void ForgetPointer(Window* window);                                 // it is being destroyed
void DefaultFrameButton(Window* window, UINT message, WPARAM hit);  // WM_NCLBUTTONDOWN, WM_NCLBUTTONDBLCLK
Window* CapturingWindow();

// The keys of a dialog. True when it took the key.
bool DialogKey(Window* focused, const QKeyEvent& event);
void FocusControlBehind(Window* label);  // Alt and the label's letter were pressed

}  // namespace desktop
