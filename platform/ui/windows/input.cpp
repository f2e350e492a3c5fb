/*
 * Turns Qt's key, wheel and mouse events into Windows messages, and answers the Win32 calls for
 * focus, capture, keys and cursors from Qt. RememberInput stores the state of an event, which
 * GetKeyState, GetMessageTime and SetCapture read later, so it has to run before the handlers do;
 * SendWheel calls it itself. SendMouse picks the receiver, asks it which part was hit and sends
 * the matching message, while capture, caption and pointer carry state from one event to the next.
 * A handler may destroy its window, so SendKey, SendWheel and SendMouse keep the handle and look
 * it up again.
 */
#include "platform/ui/windows/input.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QMenu>
#include <QMouseEvent>
#include <QPointer>
#include <QWheelEvent>
#include <QWindow>
#include <algorithm>
#include <array>
#include <memory>

#include "platform/ui/mouse.h"
#include "platform/ui/windows/held_input.h"
#include "platform/ui/windows/message_loop.h"
#include "platform/ui/windows/open_popup.h"

namespace desktop {
namespace {

struct KeyPair {
    int qt, virtualKey;
};
// Searched in both directions, and the first match counts. VK_RETURN becomes Key_Return and VK_TAB
// becomes Key_Tab because these stand before Key_Enter and Key_Backtab.
constexpr KeyPair kKeys[] = {
    {Qt::Key_Backspace, VK_BACK},   {Qt::Key_Tab, VK_TAB},       {Qt::Key_Backtab, VK_TAB},
    {Qt::Key_Return, VK_RETURN},    {Qt::Key_Enter, VK_RETURN},  {Qt::Key_Shift, VK_SHIFT},
    {Qt::Key_Control, VK_CONTROL},  {Qt::Key_Alt, VK_MENU},      {Qt::Key_Pause, VK_PAUSE},
    {Qt::Key_CapsLock, VK_CAPITAL}, {Qt::Key_Escape, VK_ESCAPE}, {Qt::Key_Space, VK_SPACE},
    {Qt::Key_PageUp, VK_PRIOR},     {Qt::Key_PageDown, VK_NEXT}, {Qt::Key_End, VK_END},
    {Qt::Key_Home, VK_HOME},        {Qt::Key_Left, VK_LEFT},     {Qt::Key_Up, VK_UP},
    {Qt::Key_Right, VK_RIGHT},      {Qt::Key_Down, VK_DOWN},     {Qt::Key_Insert, VK_INSERT},
    {Qt::Key_Delete, VK_DELETE},    {Qt::Key_Menu, VK_APPS},
};
// The characters of the keys that are neither digits nor letters, plain and shifted.
struct SignKey {
    char plain, shifted;
    int virtualKey;
};
constexpr SignKey kSigns[] = {{'=', '+', VK_OEM_PLUS},   {'-', '_', VK_OEM_MINUS}, {',', '<', VK_OEM_COMMA},
                              {'.', '>', VK_OEM_PERIOD}, {';', ':', VK_OEM_1},     {'/', '?', VK_OEM_2},
                              {'`', '~', VK_OEM_3},      {'[', '{', VK_OEM_4},     {'\\', '|', VK_OEM_5},
                              {']', '}', VK_OEM_6},      {'\'', '"', VK_OEM_7}};
// The index is the digit: '!' stands at 1 and '*' at 8, while ')' belongs to 0.
constexpr char kShiftedDigits[] = ")!@#$%^&*(";

// Where the keys lie, for layouts whose letters are not Latin and whose digits are shifted.
int KeyByPlace(quint32 scanCode) {
    // Each row has the scan code of its first key, and the others follow without a gap: 26 lies in
    // the row from 24, and 26 - 24 = 2 gives 'E'. Codes between the rows find nothing, nor does 0.
    static constexpr std::pair<quint32, std::string_view> kRows[] = {
        {10, "1234567890"}, {24, "QWERTYUIOP"}, {38, "ASDFGHJKL"}, {52, "ZXCVBNM"}};
    for (auto [first, keys] : kRows) {
        if (scanCode >= first && scanCode - first < keys.size()) return keys[scanCode - first];
    }
    return 0;
}

// Returns 0 for keys that mean the same off the keypad, such as Enter and the arrows, so that
// VirtualKey goes on to kKeys.
int KeypadKey(int key) {
    if (key >= Qt::Key_0 && key <= Qt::Key_9) return VK_NUMPAD0 + key - Qt::Key_0;
    switch (key) {
        case Qt::Key_Asterisk:
            return VK_MULTIPLY;
        case Qt::Key_Plus:
            return VK_ADD;
        case Qt::Key_Minus:
            return VK_SUBTRACT;
        case Qt::Key_Period:
        case Qt::Key_Comma:
            return VK_DECIMAL;
        case Qt::Key_Slash:
            return VK_DIVIDE;
    }
    return 0;
}

// As of the last event that went through RememberInput, not of this moment.
Qt::KeyboardModifiers modifiersNow;
Qt::MouseButtons buttonsNow;
DWORD lastInput = 0;
quint64 messageTime = 0, pressTime = 0;  // as the events have it
// A copy, because Qt's event does not outlive its handling and LetPressThrough needs the press
// afterwards.
std::unique_ptr<const QMouseEvent> lastPress;
bool isRepeated = false;  // the last press of a key was no press: it is being held

HWND capture = nullptr;
// True only while SetCapture holds the mouse through grabMouse. A capture begun with a button down
// goes without, and then ReleaseCapture has no grab to end.
bool grabbed = false;
HWND pressed = nullptr;  // where the last press went
struct {
    HWND window = nullptr;
    bool frame = false;  // over the part that is no client area
} pointer;

// During a capture nothing changes here, so no leave message goes out before it ends. The new
// place is stored before the message is sent, so a handler that leads back here is compared with
// the new place. WM_MOUSELEAVE has to be requested through TrackMouseEvent each time, since
// sending it clears tracksLeave; WM_NCMOUSELEAVE comes unasked.
void MovePointer(Window* window, bool frame) {
    const HWND handle = window ? window->handle : nullptr;
    if (capture || (pointer.window == handle && pointer.frame == frame)) return;
    Window* left = Find(pointer.window);
    const bool leftFrame = pointer.frame;
    pointer = {handle, frame};
    if (!left) return;
    if (leftFrame) {
        Send(left, WM_NCMOUSELEAVE);
    } else if (std::exchange(left->tracksLeave, false)) {
        Send(left, WM_MOUSELEAVE);
    }
}

}  // namespace

// The order of the lookups matters: the keypad comes first, because its digits have the same Qt
// codes as those above the letters, then the named keys, the place and last the character. 0 means
// that no virtual key was found; SendKey then sends only the characters.
int VirtualKey(const QKeyEvent& event) {
    const int key = event.key();
    if (event.modifiers() & Qt::KeypadModifier) {
        if (const int found = KeypadKey(key)) return found;
    }
    for (const KeyPair& pair : kKeys) {
        if (pair.qt == key) return pair.virtualKey;
    }
    if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return VK_F1 + key - Qt::Key_F1;
    // On a digit's place the place wins over the character: on a French keyboard scan code 10
    // types '&' and still gives '1'. On a letter's place it counts only if the key is not ASCII,
    // as with Cyrillic letters; a French 'A', which lies where 'Q' is in the table, stays 'A'.
    if (const int place = KeyByPlace(event.nativeScanCode()); place && (place <= '9' || key > 0x7F)) return place;
    if ((key >= Qt::Key_0 && key <= Qt::Key_9) || (key >= Qt::Key_A && key <= Qt::Key_Z)) return key;
    for (const SignKey& sign : kSigns) {
        if (key == sign.plain || key == sign.shifted) return sign.virtualKey;
    }
    // Beside the digits, "*" stands above "+", as on many European keyboards.
    if (key == Qt::Key_Asterisk && event.nativeScanCode()) return VK_OEM_PLUS;
    // Serves shifted digits whose event has no scan code: '*' is found at 8 and gives '8'.
    for (int digit = 0; digit < 10; ++digit) {
        if (key == kShiftedDigits[digit]) return '0' + digit;
    }
    return 0;
}

// The reverse of VirtualKey. For printable signs Qt's code is the character itself, so typed both
// fills in the text and supplies the result. The text may be null, and is left as it was for keys
// that type nothing.
int QtKey(int virtualKey, bool shift, QString* text) {
    auto typed = [text](int character) {
        if (text) *text = QString(QChar(character));
        return character;
    };
    if (virtualKey >= 'A' && virtualKey <= 'Z') {
        // Qt's code for a letter is the capital with or without Shift, and only the text differs:
        // 'A' is 65, and 65 + 32 = 97 is 'a'.
        typed(shift ? virtualKey : virtualKey + 32);
        return virtualKey;
    }
    if (virtualKey >= '0' && virtualKey <= '9') return typed(shift ? kShiftedDigits[virtualKey - '0'] : virtualKey);
    if (virtualKey >= VK_F1 && virtualKey <= VK_F24) return Qt::Key_F1 + virtualKey - VK_F1;
    for (const SignKey& sign : kSigns) {
        if (sign.virtualKey == virtualKey) return typed(shift ? sign.shifted : sign.plain);
    }
    constexpr std::pair<int, char> kKeypad[] = {
        {VK_ADD, '+'}, {VK_SUBTRACT, '-'}, {VK_MULTIPLY, '*'}, {VK_DIVIDE, '/'}};
    for (auto [key, character] : kKeypad) {
        if (key == virtualKey) return typed(character);
    }
    constexpr std::pair<int, char> kControls[] = {
        {VK_RETURN, '\r'}, {VK_BACK, '\b'}, {VK_TAB, '\t'}, {VK_ESCAPE, '\x1B'}, {VK_SPACE, ' '}};
    // Only the text is set here. Key_Return, for one, is a different number from '\r', so the
    // result comes from the lookups below.
    for (auto [key, character] : kControls) {
        if (key == virtualKey) typed(character);
    }
    if (virtualKey == VK_TAB && shift) return Qt::Key_Backtab;
    for (const KeyPair& pair : kKeys) {
        if (pair.virtualKey == virtualKey) return pair.qt;
    }
    return Qt::Key_unknown;
}

namespace {
// Where "+" is typed with Shift, Shift is no part of a shortcut: Ctrl and "+" mean the same on every keyboard. Only
// above
// "=", which means "+" with Ctrl as well, it is.
bool IsShiftedPlus(const QInputEvent& event) {
    if (event.type() != QEvent::KeyPress && event.type() != QEvent::KeyRelease) return false;
    const auto& key = static_cast<const QKeyEvent&>(event);
    constexpr quint32 kPlaceOfEqualSign = 21;  // as the keys are counted that stand in the X server's events
    return key.key() == Qt::Key_Plus && !(key.modifiers() & Qt::KeypadModifier) &&
           key.nativeScanCode() != kPlaceOfEqualSign;
}
}  // namespace

void RememberInput(const QInputEvent& event) {
    if (IsPress(event)) lastPress.reset(static_cast<const QMouseEvent&>(event).clone());
    // Ticks of this process's clock call, while the two times below are time stamps of events; the
    // two kinds are not to be subtracted from each other.
    lastInput = GetTickCount();
    messageTime = event.timestamp();
    if (IsPress(event) || event.type() == QEvent::KeyPress) pressTime = messageTime;
    modifiersNow = event.modifiers();
    if (IsShiftedPlus(event)) modifiersNow &= ~Qt::ShiftModifier;
    // A wheel event is a pointer event too, but no QMouseEvent, so it must not reach the cast.
    if (event.isPointerEvent() && event.type() != QEvent::Wheel) {
        buttonsNow = static_cast<const QMouseEvent&>(event).buttons();
    }
}

quint64 TimeOfLastPress() {
    return pressTime;
}

// True for the repeat of a key that went down while another frame had the keys. It needs the
// releases as well as the presses, because a repeat is recognized by the release before it: A
// released at 5000 and pressed at 5000 is held, pressed at 5030 it is a new press. It has to run
// before SendKey, which reads isRepeated.
bool IsHeldFromBefore(const QKeyEvent& event, QObject* frame) {
    static QPointer<QObject> pressedIn;
    static std::pair<int, quint64> released;  // and when
    if (event.type() == QEvent::KeyRelease) {
        released = {event.key(), event.timestamp()};
        return false;
    }
    // The desktop reports each repeat as a release and a press at the same time. Qt marks only those that it finds
    // together.
    isRepeated = event.isAutoRepeat() || released == std::pair(event.key(), quint64{event.timestamp()});
    if (auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget())) frame = menu;
    // If the frame of the press has been destroyed, pressedIn is null and differs from the present
    // one, so the repeat still counts as held from before.
    if (isRepeated) return pressedIn != frame;
    // Modifiers leave pressedIn alone. Otherwise Shift, pressed in a new window, would make the
    // repeats of an older key seem to belong there.
    constexpr Qt::Key kModifiers[] = {Qt::Key_Shift, Qt::Key_Control, Qt::Key_Alt, Qt::Key_AltGr, Qt::Key_Meta};
    if (std::ranges::find(kModifiers, event.key()) == std::end(kModifiers)) pressedIn = frame;
    return false;
}

WPARAM MouseKeys(Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers) {
    return (buttons & Qt::LeftButton ? MK_LBUTTON : 0) | (buttons & Qt::RightButton ? MK_RBUTTON : 0) |
           (buttons & Qt::MiddleButton ? MK_MBUTTON : 0) | (modifiers & Qt::ShiftModifier ? MK_SHIFT : 0) |
           (modifiers & Qt::ControlModifier ? MK_CONTROL : 0);
}

namespace {
// As in Windows, Alt alone makes a system key, while Ctrl and Alt together make an ordinary one
// that may type a character.
bool IsSystemKey(const QKeyEvent& event) {
    return (event.modifiers() & Qt::AltModifier) && !(event.modifiers() & Qt::ControlModifier);
}
}  // namespace

// Delete is excluded because Qt gives it the text 0x7F, for which Windows sends no WM_CHAR.
bool TypesCharacters(const QKeyEvent& event) {
    return event.type() == QEvent::KeyPress && !IsSystemKey(event) && event.key() != Qt::Key_Delete &&
           !event.text().isEmpty();
}

void SendKey(Window* window, const QKeyEvent& event) {
    const HWND handle = window->handle;
    const bool down = event.type() == QEvent::KeyPress, system = IsSystemKey(event);
    if (const int key = VirtualKey(event)) {
        const UINT message = system ? (down ? WM_SYSKEYDOWN : WM_SYSKEYUP) : (down ? WM_KEYDOWN : WM_KEYUP);
        // Bit 30 says that the key was down before, bit 31 that it goes up, and the low 1 is the
        // repeat count. A first press sends 1, a repeat 0x40000001 and a release 0xC0000001.
        const LPARAM before = isRepeated || !down ? 0x40000000 : 0;
        Send(window, message, static_cast<WPARAM>(key), 1 | before | (down ? 0 : LPARAM{0x80000000}));
    }
    if (!TypesCharacters(event)) return;
    // The key message or an earlier character may have closed the window, so it is looked up for
    // each one. A character beyond 16 bits goes out as two messages, one for each half of its
    // surrogate pair.
    for (const QChar character : event.text()) {
        window = Find(handle);
        if (!window) return;
        Send(window, WM_CHAR, character.unicode(), 1);
    }
}

void SendWheel(Window* window, const QWheelEvent& event) {
    RememberInput(event);
    // A capture takes the wheel as well, wherever the pointer is. The place stays in screen
    // coordinates, unlike that of the client mouse messages.
    if (Window* capturing = Find(capture)) window = capturing;
    const HWND handle = window->handle;
    const QPoint screen = event.globalPosition().toPoint(), delta = event.angleDelta();
    const int keys = static_cast<int>(MouseKeys(event.buttons(), event.modifiers()));
    const LPARAM place = MAKELPARAM(screen.x(), screen.y());
    if (delta.y()) Send(window, WM_MOUSEWHEEL, MAKEWPARAM(keys, delta.y()), place);
    // Qt counts to the left.
    if (delta.x() && Find(handle)) Send(window, WM_MOUSEHWHEEL, MAKEWPARAM(keys, -delta.x()), place);
}

// Relies on the numbering of the messages, where down, up and double click follow each other:
// WM_LBUTTONDOWN is 0x201, its release 0x202 and its double click 0x203. Without doubleClicks the
// second press is sent as a plain one. Other buttons give WM_NULL, which SendMouse drops.
UINT MouseMessage(const QMouseEvent& event, bool doubleClicks) {
    if (event.type() == QEvent::MouseMove) return WM_MOUSEMOVE;
    UINT message;
    switch (event.button()) {
        case Qt::LeftButton:
            message = WM_LBUTTONDOWN;
            break;
        case Qt::RightButton:
            message = WM_RBUTTONDOWN;
            break;
        case Qt::MiddleButton:
            message = WM_MBUTTONDOWN;
            break;
        default:
            return WM_NULL;
    }
    if (event.type() == QEvent::MouseButtonRelease) return message + 1;
    return event.type() == QEvent::MouseButtonDblClick && doubleClicks ? message + 2 : message;
}

namespace {

// A press on the caption moves the window only when the pointer moves too: the desktop takes the pointer over then, and
// a double click would never be seen.
struct {
    HWND window = nullptr;
    QPoint start;
} caption;

// True means that the event is used up. DefaultFrameButton notes the press; moves with the left
// button down are then swallowed until the way is long enough, and any other event ends the
// waiting and is handled as usual. If SM_CXDRAG is 4, a way of (2, 1) counts 3 and waits, while
// (3, 1) counts 4 and starts the move.
bool StartMoving(const QMouseEvent& event) {
    Window* window = Find(caption.window);
    if (!window) return false;
    if (event.type() != QEvent::MouseMove || !(event.buttons() & Qt::LeftButton)) {
        caption.window = nullptr;
        return false;
    }
    const QPoint way = event.globalPosition().toPoint() - caption.start;
    if (way.manhattanLength() < GetSystemMetrics(SM_CXDRAG)) return true;
    caption.window = nullptr;
    if (QWindow* frame = window->widget->windowHandle()) frame->startSystemMove();
    return true;
}

}  // namespace

void SendMouse(Window* window, const QMouseEvent& event) {
    if (StartMoving(event)) return;
    const QPoint screen = event.globalPosition().toPoint();
    const bool press = event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
    // The release went elsewhere, as when the workspace was changed by a key.
    if (capture && !grabbed && event.type() == QEvent::MouseMove && event.buttons() == Qt::NoButton) ReleaseCapture();
    Window* capturing = Find(capture);
    if (capturing) {
        window = capturing;
    } else if (!press && (event.buttons() != Qt::NoButton || event.type() == QEvent::MouseButtonRelease)) {
        // Qt keeps on sending to the widget that was pressed; without a capture it is the one under the pointer.
        window = dynamic_cast<OwnWindow*>(WindowOf(QApplication::widgetAt(screen)));
        // Over a foreign place or a disabled window the drag or release reaches nobody, but the
        // window that the pointer was in still learns that it has left.
        if (!window || !window->Root()->enabled) return MovePointer(nullptr, false);
    }
    const HWND handle = window->handle;
    if (press) {
        // The first press of a double click may have closed its window. What came up below means nothing to the second.
        const bool hasGone = pressed != handle && !IsWindowVisible(pressed);
        if (event.type() == QEvent::MouseButtonDblClick && hasGone) return;
        pressed = handle;
    }
    const LPARAM screenPlace = MAKELPARAM(screen.x(), screen.y());
    // With a capture everything counts as client area, so the window gets points outside its own
    // bounds, negative ones included.
    const LRESULT hit = capturing ? HTCLIENT : Send(window, WM_NCHITTEST, 0, screenPlace);
    if (!Find(handle)) return;
    MovePointer(window, hit != HTCLIENT);
    // Over the frame a double click is reported for each class of window; in the client area only
    // CS_DBLCLKS asks for it.
    const UINT message = MouseMessage(event, window->type->style & CS_DBLCLKS || hit != HTCLIENT);
    // MovePointer may have sent a leave message to another window, whose handler can have
    // destroyed this one.
    if (message == WM_NULL || !Find(handle)) return;
    // As in Windows, WM_SETCURSOR is not sent during a capture, so the capturing window keeps the
    // cursor that it has set.
    if (!capturing) {
        Send(window, WM_SETCURSOR, reinterpret_cast<WPARAM>(handle),
             MAKELPARAM(static_cast<int>(hit), static_cast<int>(message)));
        if (!Find(handle)) return;
    }
    if (hit == HTCLIENT) {
        // Both are read before the message, whose handler may destroy the window.
        const QPoint point = window->FromScreen(screen), corner = window->widget->pos();
        const bool isBeside = capturing && press && !window->widget->rect().contains(point);
        Send(window, message, MouseKeys(event.buttons(), event.modifiers()), MAKELPARAM(point.x(), point.y()));
        if (isBeside && capture != handle) LandBesidePopup(event, corner);  // it was a pop-up, and has closed
    } else if (message <= WM_LBUTTONDBLCLK) {
        // Only moves and the left button get here. Both ranges of messages run in parallel: for
        // WM_LBUTTONDOWN, 0x201 - 0x200 + 0xA0 gives 0xA1, which is WM_NCLBUTTONDOWN.
        Send(window, message - WM_MOUSEMOVE + WM_NCMOUSEMOVE, static_cast<WPARAM>(hit), screenPlace);
    }
}

// Children can cover the edge of a frameless window, where it is to be resized, so the window
// itself is asked before they get the event. True means that SendMouse has dealt with it and the
// child is not to have it. Drags, releases and captured events are left alone, since they belong
// to a press made earlier.
bool TakeAtEdge(Window* window, const QMouseEvent& event) {
    static HWND atEdge = nullptr;
    const bool isDrag = event.type() == QEvent::MouseMove && event.buttons() != Qt::NoButton;
    if (!window->frameless || capture || isDrag || event.type() == QEvent::MouseButtonRelease) return false;
    const int width = GetSystemMetrics(SM_CXSIZEFRAME);
    const QPoint place = event.position().toPoint(), screen = event.globalPosition().toPoint();
    // With a width of 4, a window 300 wide has its inner part from 4 to 295, so x = 3 is near and
    // x = 4 is not. The hit test is sent only within this strip.
    const bool isNear = !window->widget->rect().adjusted(width, width, -width, -width).contains(place);
    const LRESULT hit = isNear && window->widget->childAt(place)
                            ? Send(window, WM_NCHITTEST, 0, MAKELPARAM(screen.x(), screen.y()))
                            : HTCLIENT;
    if (hit >= HTLEFT && hit <= HTBOTTOMRIGHT) {
        atEdge = window->handle;
        SendMouse(window, event);
        return true;
    }
    // Only the first event away from the edge brings the arrow back; after that the cursor is left
    // to whatever lies there.
    if (std::exchange(atEdge, nullptr)) SetCursor(LoadCursorW(nullptr, IDC_ARROW));
    return false;
}

void PointerIsOver(Window* window) {
    MovePointer(window, false);
}

// Unlike MovePointer it sends no leave message; the window is simply no longer known as the one
// under the pointer.
void ForgetPointer(Window* window) {
    if (pointer.window == window->handle) pointer = {};
}

void DefaultFrameButton(Window* window, UINT message, WPARAM hit) {
    QWindow* frame = window->Root()->widget->windowHandle();
    if (!frame) return;
    const bool sizable = (window->style & WS_THICKFRAME) && !IsZoomed(window->handle);
    if (hit == HTCAPTION && message == WM_NCLBUTTONDBLCLK) {
        if (window->style & WS_MAXIMIZEBOX)
            ShowWindow(window->handle, IsZoomed(window->handle) ? SW_RESTORE : SW_MAXIMIZE);
    } else if (hit == HTCAPTION) {
        caption = {window->Root()->handle, QCursor::pos()};
    } else if (hit >= HTLEFT && hit <= HTBOTTOMRIGHT && sizable) {
        // In the order of the hit codes from HTLEFT = 10 on: HTTOPLEFT is 13, and 13 - 10 = 3
        // picks the top and left edges.
        static constexpr std::array<int, 8> kEdges = {Qt::LeftEdge,
                                                      Qt::RightEdge,
                                                      Qt::TopEdge,
                                                      Qt::TopEdge | Qt::LeftEdge,
                                                      Qt::TopEdge | Qt::RightEdge,
                                                      Qt::BottomEdge,
                                                      Qt::BottomEdge | Qt::LeftEdge,
                                                      Qt::BottomEdge | Qt::RightEdge};
        frame->startSystemResize(Qt::Edges(kEdges[hit - HTLEFT]));
    }
}

// Null as well when capture holds a handle that Find does not know, whereas GetCapture returns the
// bare handle.
Window* CapturingWindow() {
    return Find(capture);
}

}  // namespace desktop

using namespace desktop;

namespace {
// Message boxes and the desktop's dialogs have no handle, and are no part of the window that owns them.
HWND OwnHandle(QWidget* widget) {
    const Window* window = widget && !qobject_cast<QDialog*>(widget->window()) ? WindowOf(widget) : nullptr;
    return window ? window->handle : nullptr;
}
}  // namespace

// Null, or a handle that Find does not know, takes the focus away from the widget that has it. The
// former focus is read first, because it is gone afterwards.
HWND SetFocus(HWND handle) {
    const HWND before = GetFocus();
    Window* window = Find(handle);
    if (window) {
        window->widget->setFocus(Qt::OtherFocusReason);
    } else if (QWidget* focused = QApplication::focusWidget()) {
        focused->clearFocus();
    }
    return before;
}

HWND GetFocus() {
    return OwnHandle(QApplication::focusWidget());
}

HWND GetActiveWindow() {
    return OwnHandle(QApplication::activeWindow());
}

HWND GetForegroundWindow() {
    return GetActiveWindow();
}

// A window that waits for the answer to a question comes with its dialog, which gets the keys.
BOOL SetForegroundWindow(HWND handle) {
    Window* window = Find(handle);
    if (!window) return FALSE;
    Window* root = window->Root();
    QWidget* frame = root->widget;
    if (frame->isMinimized()) frame->setWindowState(frame->windowState() & ~Qt::WindowMinimized);
    BringToFront(frame);
    if (root->enabled) return TRUE;
    QWidget* dialog = Input().ModalDialog();
    // Without a modal dialog the first visible and enabled window that has a parent is taken,
    // whichever window that parent is. It is raised after the frame, so that it ends up in front.
    for (Window* each : TopLevelWindows()) {
        if (!dialog && each->parent && each->visible && each->enabled) dialog = each->widget;
    }
    if (dialog) BringToFront(dialog);
    return TRUE;
}

HWND SetCapture(HWND handle) {
    const HWND before = capture;
    Window* window = Find(handle);
    // An unknown handle leaves the present capture as it is, and asking twice for the same window
    // sends no WM_CAPTURECHANGED.
    if (!window || before == handle) return before;
    ReleaseCapture();
    capture = handle;
    // While a button is down, the desktop sends all moves anyway.
    if (buttonsNow == Qt::NoButton && window->widget->isVisible()) {
        window->widget->grabMouse();
        grabbed = true;
    }
    return before;
}

// Both flags are cleared before WM_CAPTURECHANGED goes out: a handler that releases again finds
// nothing to do, and one that asks GetCapture sees that the capture is over.
BOOL ReleaseCapture() {
    Window* window = Find(std::exchange(capture, nullptr));
    if (std::exchange(grabbed, false)) {
        if (QWidget* grabber = QWidget::mouseGrabber()) grabber->releaseMouse();
    }
    if (window) Send(window, WM_CAPTURECHANGED);
    return TRUE;
}

// Makes the window invisible to the mouse and queues its last press again, so that it can land on
// what lies below. It goes before all that waits, since those events came after it. The new event
// is a plain press even if the old one was the second of a double click, and it keeps the old time
// stamp, which would otherwise be 0.
void LetPressThrough(HWND handle) {
    const Window* window = Find(handle);
    if (!window || !lastPress) return;
    window->widget->setAttribute(Qt::WA_TransparentForMouseEvents);
    QMouseEvent press(QEvent::MouseButtonPress, {}, lastPress->globalPosition(), lastPress->button(),
                      lastPress->buttons(), lastPress->modifiers());
    press.setTimestamp(lastPress->timestamp());
    Input().PutFirst(window->widget->window()->windowHandle(), press);
}

HWND GetCapture() {
    return capture;
}

// Holds for one leave only, as MovePointer clears the request. Flags other than TME_LEAVE are
// accepted without effect.
BOOL TrackMouseEvent(TRACKMOUSEEVENT* track) {
    Window* window = Find(track->hwndTrack);
    if (!window) return FALSE;
    if (track->dwFlags & TME_LEAVE) window->tracksLeave = true;
    return TRUE;
}

BOOL GetCursorPos(POINT* point) {
    const QPoint position = QCursor::pos();
    *point = {position.x(), position.y()};
    return TRUE;
}

// In ticks, so that callers can subtract it from GetTickCount to learn how long the user has been
// idle.
BOOL GetLastInputInfo(LASTINPUTINFO* info) {
    info->dwTime = lastInput;
    return TRUE;
}

// The cast keeps the low 32 bits, so the time starts again at 0 after 2^32 milliseconds, about
// 49.7 days; differences have to be taken unsigned.
DWORD GetMessageTime() {
    return static_cast<DWORD>(messageTime);
}

// Tells the state at the last remembered event, so a handler sees the keys as they were when its
// event was made. -32768 is 0x8000, the high bit, which callers test directly or as a negative
// number. Keys not listed count as up.
int16_t GetKeyState(int key) {
    bool down = false;
    switch (key) {
        case VK_SHIFT:
            down = modifiersNow & Qt::ShiftModifier;
            break;
        case VK_CONTROL:
            down = modifiersNow & Qt::ControlModifier;
            break;
        case VK_MENU:
            down = modifiersNow & Qt::AltModifier;
            break;
        case VK_LBUTTON:
            down = buttonsNow & Qt::LeftButton;
            break;
        case VK_RBUTTON:
            down = buttonsNow & Qt::RightButton;
            break;
        case VK_MBUTTON:
            down = buttonsNow & Qt::MiddleButton;
            break;
    }
    return down ? int16_t{-32768} : int16_t{0};
}

// ---- Cursors

namespace {

HCURSOR currentCursor = nullptr;

// Null hides the pointer, and a cursor without a picture is one of the system's shapes.
QCursor ToQCursor(HCURSOR cursor) {
    if (!cursor) return QCursor(Qt::BlankCursor);
    if (cursor->picture.isNull()) return QCursor(cursor->shape);
    return QCursor(QPixmap::fromImage(cursor->picture), cursor->hotSpot.x(), cursor->hotSpot.y());
}

}  // namespace

HCURSOR LoadCursorW(HINSTANCE, int systemCursor) {
    static constexpr std::pair<int, Qt::CursorShape> kShapes[] = {
        {IDC_ARROW, Qt::ArrowCursor},    {IDC_IBEAM, Qt::IBeamCursor},        {IDC_WAIT, Qt::WaitCursor},
        {IDC_CROSS, Qt::CrossCursor},    {IDC_SIZENWSE, Qt::SizeFDiagCursor}, {IDC_SIZENESW, Qt::SizeBDiagCursor},
        {IDC_SIZEWE, Qt::SizeHorCursor}, {IDC_SIZENS, Qt::SizeVerCursor},     {IDC_SIZEALL, Qt::SizeAllCursor},
        {IDC_NO, Qt::ForbiddenCursor},   {IDC_HAND, Qt::PointingHandCursor}};
    // Static, so the same system cursor has the same address each time. SetCursor depends on this
    // when it recognizes the hourglass by comparing handles, and callers must not delete what they
    // get.
    static std::array<IconObject, std::size(kShapes)> cursors;
    for (size_t i = 0; i < cursors.size(); ++i) {
        if (kShapes[i].first != systemCursor) continue;
        cursors[i].shape = kShapes[i].second;
        return &cursors[i];
    }
    return nullptr;
}

HCURSOR SetCursor(HCURSOR cursor) {
    const HCURSOR before = currentCursor ? currentCursor : LoadCursorW(nullptr, IDC_ARROW);
    currentCursor = cursor;
    // The hourglass is for all windows: work often begins in a dialog that has gone from under the pointer.
    const bool waits = cursor == LoadCursorW(nullptr, IDC_WAIT), waited = QGuiApplication::overrideCursor();
    // Qt stacks override cursors. Pushing only when there is none means that a single restore is
    // enough, however often the hourglass was set.
    if (waits && !waited) QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    if (waited && !waits) QGuiApplication::restoreOverrideCursor();
    Window* window = Find(capture ? capture : pointer.window);
    // While the hourglass shows, and on the call that ends it, the cursor of the widget stays as
    // it is.
    if (waits || waited || !window || !window->widget) return before;
    const QCursor wanted = ToQCursor(cursor);
    const QCursor now = window->widget->cursor();
    // Setting the same shape again is spared, but all cursors with a picture share BitmapCursor,
    // so equal shapes do not prove equal pictures.
    if (now.shape() != wanted.shape() || wanted.shape() == Qt::BitmapCursor) window->widget->setCursor(wanted);
    return before;
}

// The icon gets its own copy of the pixels, so it does not depend on the bitmap afterwards. It
// belongs to the caller, unlike the cursors from LoadCursorW. Without a colour bitmap there is no
// icon.
HICON CreateIconIndirect(const ICONINFO* info) {
    if (!info->hbmColor) return nullptr;
    auto icon = std::make_unique<IconObject>();
    icon->picture = info->hbmColor->pixels->Image(QImage::Format_ARGB32_Premultiplied).copy();
    icon->hotSpot = {static_cast<int>(info->xHotspot), static_cast<int>(info->yHotspot)};
    return icon.release();
}
