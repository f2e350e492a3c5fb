#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "platform/base/geometry.h"

// Keys and the mouse, as packages get them.
namespace rireriredor {

// Letters and digits are their characters.
enum Key : int {
    kKeyBackspace = 0x08,
    kKeyTab = 0x09,
    kKeyEnter = 0x0D,
    kKeyEscape = 0x1B,
    kKeySpace = 0x20,
    kKeyPageUp = 0x21,
    kKeyPageDown = 0x22,
    kKeyEnd = 0x23,
    kKeyHome = 0x24,
    kKeyLeft = 0x25,
    kKeyUp = 0x26,
    kKeyRight = 0x27,
    kKeyDown = 0x28,
    kKeyInsert = 0x2D,
    kKeyDelete = 0x2E,
    kKeypad0 = 0x60,  // the others follow
    kKeypadPlus = 0x6B,
    kKeypadMinus = 0x6D,
    kKeyF1 = 0x70,  // the others follow
    kKeyF2 = 0x71,
    kKeyF11 = 0x7A,
    kKeyF24 = 0x87,
    kKeyPlus = 0xBB,
    kKeyMinus = 0xBD,
};

struct KeyPress {
    int key = 0;
    bool control = false, shift = false;  // AltGr is not Ctrl
};

bool IsWritingKey(int key);  // alone or with Shift; Enter, too
bool IsDigitKey(int key);

// Press and Release are those of the left button.
enum class MouseAction : uint8_t { Move, Press, DoubleClick, Release, RightClick, Wheel };

constexpr int kWheelNotch = 120;

struct MouseInput {
    MouseAction action = MouseAction::Move;
    POINT at;  // in the client area of the window that hears it
    bool control = false, shift = false;
    bool pressed = false;  // the left button is down
    int wheel = 0;         // away from the user; often a part of a notch
};

// The mouse over the main window. Who holds it hears of moves and of the release from beyond the window too, until the
// button is up, the hook onCaptureLost is called, or it is let go.
void HoldMouse();
// Makes a change that moves the pages: while a press is answered it waits for the release, so that the click counts
// where it was.
void AfterClick(std::function<void()> change);
void LetMouseGo();
bool IsMouseHeld();

// Keys go to the pages, or to what is being typed there. LeaveTyping: to the pages in any case, since something else is
// begun on them.
void FocusPages();
void LeaveTyping();
// To be called for a press on the pages: what it means when it becomes no drag, and no link lies there.
void WhenClicked(std::function<void()> answer);
// What was pressed has been dragged there: a panel that comes for it leaves that place in view.
void DragPressedPlace(POINT to);
// The check box or radio button of a page that has the focus, as a screen reader tells it; `rect` in the main window.
struct BoxOnPage {
    int32_t number = 0;
    std::u16string name;
    bool isRadioButton = false, isChecked = false;
    RECT rect = {};
};
void TellFocusedBox(const std::optional<BoxOnPage>& box);  // after any change
uint32_t DoubleClickMilliseconds();

// How far pages move, in pixels: for an arrow key, and for a notch of the wheel, as the user has set it.
int ArrowStep();
int NotchPixels(int pageLength);

}  // namespace rireriredor
