#pragma once

// Input and pixels for tests and for scripted runs of the whole program. Input takes the same way as the user's.

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ui/types.h"

namespace desktop::testing {

enum Modifier : unsigned { kNone = 0, kShift = 1, kControl = 2, kAlt = 4 };
enum class Button { Left, Right, Middle };

// Points are in the client area of `window`; the window that lies there gets the message.
void MoveMouse(HWND window, int x, int y, unsigned modifiers = kNone);
void PressMouse(HWND window, int x, int y, Button button = Button::Left, unsigned modifiers = kNone);
void ReleaseMouse(HWND window, int x, int y, Button button = Button::Left, unsigned modifiers = kNone);
void Click(HWND window, int x, int y, Button button = Button::Left, unsigned modifiers = kNone);
void DoubleClick(HWND window, int x, int y);
void Wheel(HWND window, int x, int y, int delta, unsigned modifiers = kNone, bool horizontal = false);

// Keys go to whatever has the focus, an open menu and a message box included.
void Key(int virtualKey, unsigned modifiers = kNone);
void RepeatKey(int virtualKey, unsigned modifiers = kNone);  // the key is still held
void Type(std::u16string_view text);
void TypeAhead(std::u16string_view text);  // all of it waits when the program gets to the first key

// Runs the message loop until nothing is waiting, or until the condition holds; false when the time is over.
void Pump();
bool PumpUntil(const std::function<bool()>& condition, int milliseconds = 5000);
// Does something that waits for its user: `action` runs in the loop of the dialog, menu or message box that the test
// opens next. When none comes, the test program fails.
void InNextDialog(std::function<void()> action);
void After(int milliseconds, std::function<void()> action);
// GetTickCount goes on by this, and from then on by nothing else. Timers keep the real time.
void PassTicks(int milliseconds);

struct Pixels {
    int width = 0, height = 0;
    std::vector<COLORREF> colours;  // 0x00BBGGRR
    COLORREF At(int x, int y) const {
        return colours[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)];
    }
};
// A window with its children as it shows now, invalid parts painted first.
Pixels Screenshot(HWND window);
bool SaveScreenshot(HWND window, const std::string& pngPath);  // null: the active window, a dialog or menu included

std::u16string SpokenName(HWND window);  // what a screen reader says when it gets the focus
// The row of a list or tree that the keys have reached, with its state.
std::u16string SpokenRow(HWND window);
// The tabs that a window paints, as a screen reader finds them; the one that is shown is in brackets.
std::vector<std::u16string> SpokenTabs(HWND window);
// Has the program believe that a screen reader has been started or ended.
void RunScreenReader(bool isOn);
// The lines that it reads of the page which a window paints, and what is selected there.
std::vector<std::u16string> SpokenLines(HWND window);
std::u16string SpokenSelection(HWND window);
void ReadAloud(HWND window, size_t line);  // up to there

// Has the program believe that the desktop's resolution has changed: every top-level window gets WM_DPICHANGED.
void SetDpi(int dpi);

// Brings a window to the front; null: another program's.
void Activate(HWND window);

// Files dragged in from a file manager.
void Drop(HWND window, int x, int y, const std::vector<std::string>& files);
std::u16string VisibleTooltip();  // empty when there is none

}  // namespace desktop::testing
