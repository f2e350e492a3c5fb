/*
 * Turns window messages for keys and the mouse into the plain structures that the rest of the
 * shell works with, and decides which window has the mouse and the keyboard. MouseInputOf and
 * KeyPressOf only translate and keep nothing. The functions for capture and focus ask the system
 * for the present holder before they change it, so calling them twice does no harm.
 */
#include "app/shell/window/input.h"

#include <utility>

#include "app/chrome/control_input.h"
#include "app/shell/state.h"
#include "app/shell/window/mouse.h"
#include "app/shell/window/window_chrome.h"
#include "app/shell/window/window_input.h"
#include "platform/ui/controls.h"
#include "platform/ui/mouse.h"

namespace rireriredor {

// Key numbers are cast straight from WPARAM, with no table between, so the named keys have to
// equal the system's virtual key codes.
static_assert(kKeyBackspace == VK_BACK && kKeyTab == VK_TAB && kKeyEnter == VK_RETURN && kKeyEscape == VK_ESCAPE &&
              kKeySpace == VK_SPACE && kKeyPageUp == VK_PRIOR && kKeyPageDown == VK_NEXT && kKeyEnd == VK_END &&
              kKeyHome == VK_HOME && kKeyLeft == VK_LEFT && kKeyUp == VK_UP && kKeyRight == VK_RIGHT &&
              kKeyDown == VK_DOWN && kKeyInsert == VK_INSERT && kKeyDelete == VK_DELETE && kKeypadPlus == VK_ADD &&
              kKeypadMinus == VK_SUBTRACT && kKeyF1 == VK_F1 && kKeyF11 == VK_F11 && kKeyF24 == VK_F24 &&
              kKeyPlus == VK_OEM_PLUS && kKeyMinus == VK_OEM_MINUS);

KeyPress KeyPressOf(WPARAM key) {
    // AltGr reaches the program as Ctrl and Alt together, so Ctrl counts only while Alt is up. A
    // negative state means that the key is down.
    return {static_cast<int>(key), GetKeyState(VK_CONTROL) < 0 && GetKeyState(VK_MENU) >= 0, GetKeyState(VK_SHIFT) < 0};
}

bool IsWritingKey(int key) {
    return key == kKeySpace || key == kKeyEnter || (key >= '0' && key < kKeyF1) || key > kKeyF24;
}

bool IsDigitKey(int key) {
    return (key >= '0' && key <= '9') || (key >= kKeypad0 && key <= kKeypad0 + 9);
}

std::optional<MouseInput> MouseInputOf(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    constexpr std::pair<UINT, MouseAction> kActions[] = {{WM_MOUSEMOVE, MouseAction::Move},
                                                         {WM_LBUTTONDOWN, MouseAction::Press},
                                                         {WM_LBUTTONDBLCLK, MouseAction::DoubleClick},
                                                         {WM_LBUTTONUP, MouseAction::Release},
                                                         {WM_RBUTTONUP, MouseAction::RightClick},
                                                         {WM_MOUSEWHEEL, MouseAction::Wheel}};
    for (const auto& [known, action] : kActions) {
        if (known != message) continue;
        MouseInput mouse{.action = action,
                         .at = {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)},
                         .control = (wParam & MK_CONTROL) != 0,
                         .shift = (wParam & MK_SHIFT) != 0,
                         .pressed = (wParam & MK_LBUTTON) != 0};
        // The wheel reports its position in screen coordinates, the other messages in those of the
        // client area; without this step a wheel turn would seem to happen elsewhere.
        if (action == MouseAction::Wheel) {
            mouse.wheel = GET_WHEEL_DELTA_WPARAM(wParam);
            ScreenToClient(window, &mouse.at);
        }
        return mouse;
    }
    return std::nullopt;
}

void HoldMouse() {
    SetCapture(MainWindow());
}

void LetMouseGo() {
    // Capture that belongs to another window, such as a control being dragged, is left alone.
    if (IsMouseHeld()) ReleaseCapture();
}

bool IsMouseHeld() {
    return GetCapture() == MainWindow();
}

void FocusPages() {
    const HWND focus = GetFocus();
    // A text being typed on the pages keeps its focus here; LeaveTyping is the one that takes it
    // away.
    if (!focus || (focus != MainWindow() && focus != KeyboardHolder())) SetFocus(MainWindow());
}

void LeaveTyping() {
    // The holder is cleared before the focus moves, because the main window runs PassKeyboardOn as
    // soon as the focus reaches it.
    HoldKeyboard(nullptr);
    if (GetFocus() != MainWindow()) SetFocus(MainWindow());
}

void TellFocusedBox(const std::optional<BoxOnPage>& box) {
    if (chrome::HasRibbonKeys()) return;  // which tells of its own buttons
    if (!box) return SetPaintedFocus(MainWindow(), nullptr);
    const PaintedRole role = box->isRadioButton ? PaintedRole::RadioButton : PaintedRole::CheckBox;
    const PAINTEDCONTROL painted{box->number, box->name.c_str(), role, box->isChecked, box->rect};
    SetPaintedFocus(MainWindow(), &painted);
}

uint32_t DoubleClickMilliseconds() {
    return GetDoubleClickTime();
}

}  // namespace rireriredor
