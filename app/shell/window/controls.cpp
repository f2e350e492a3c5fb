/*
 * Wraps the system's button, trackbar and edit controls as children of a ChildWindow. Control
 * stores itself in the user data of its window; when a command, scroll or colour message reaches
 * the parent, that looks the object up through Control::Of and calls OnNotification. TextArea also
 * puts a procedure of its own before that of the edit control, to see keys, characters and changes
 * of focus first.
 */
#include "app/shell/window/controls.h"

#include <algorithm>
#include <utility>

#include "app/chrome/control_input.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/timers.h"
#include "app/shell/window/window_input.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/gdi.h"

namespace rireriredor {
namespace {

int FreeId(HWND parent) {
    // Finds the lowest number not in use among the children: with 1 and 2 taken it gives 3. The
    // number of a destroyed control is free again.
    int id = 1;
    while (GetDlgItem(parent, id)) ++id;
    return id;
}

}  // namespace

Control::Control(const ChildWindow& parent, const char16_t* className, const std::u16string& text, uint32_t style)
    : window_(CreateWindowExW(0, className, text.c_str(), WS_CHILD | WS_VISIBLE | style, 0, 0, 10, 10, parent.Window(),
                              MenuId(FreeId(parent.Window())), nullptr, nullptr)) {
    // Notices sent during the creation come before this, find no object and are left to the
    // default.
    SetWindowLongPtrW(window_, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
}

Control::~Control() {
    // Cleared before the window is destroyed, so that a last notice does not reach an object whose
    // derived part is gone.
    SetWindowLongPtrW(window_, GWLP_USERDATA, 0);
    DestroyWindow(window_);
}

Control* Control::Of(WindowHandle* window) {
    // Takes the user data as it is, so the handle must belong to a Control or to a window that
    // leaves it zero. A ChildWindow keeps a pointer of another type there.
    return reinterpret_cast<Control*>(GetWindowLongPtrW(window, GWLP_USERDATA));
}

void Control::Place(const RECT& place) const {
    MoveWindow(window_, place.left, place.top, std::max(place.right - place.left, 1),
               std::max(place.bottom - place.top, 1), TRUE);
}

void Control::Enable(bool enabled) const {
    EnableWindow(window_, enabled);
}

void Control::SetSpokenName(const std::u16string& name) const {
    SetAccessibleName(window_, name.c_str());
}

bool Control::HasFocus() const {
    return GetFocus() == window_;
}

void Control::TakeFocus() const {
    SetFocus(window_);
}

void Control::SetFont(const Font& font) const {
    // The control uses the font without owning it, so the font must live as long as the control
    // shows it.
    SendMessageW(window_, WM_SETFONT, reinterpret_cast<WPARAM>(static_cast<HFONT>(font)), TRUE);
}

PushButton::PushButton(const ChildWindow& parent, const std::u16string& text, std::function<void()> onPress)
    : Control(parent, u"BUTTON", text, WS_TABSTOP), text_(text), onPress_(std::move(onPress)) {
    PassOnShortcuts(window_, MainWindow());
}

intptr_t PushButton::OnNotification(uint32_t message, uintptr_t) {
    if (message == WM_COMMAND) onPress_();
    return 0;
}

Slider::Slider(const ChildWindow& parent, const Range& range, OnMove onMove)
    : Control(parent, u"msctls_trackbar32", u"", TBS_BOTH | TBS_NOTICKS),
      least_(range.least),
      onMove_(std::move(onMove)) {
    // The trackbar counts from 0 and the values are shifted by the least one. A range of 10 to 400
    // becomes 0 to 390, and the value 100 stands at 90.
    SendMessageW(window_, TBM_SETRANGEMAX, 0, range.most - range.least);
    SendMessageW(window_, TBM_SETPAGESIZE, 0, range.page);
}

void Slider::SetValue(int value) const {
    SendMessageW(window_, TBM_SETPOS, 1, value - least_);
}

intptr_t Slider::OnNotification(uint32_t message, uintptr_t detail) {
    if (message != WM_HSCROLL) return 0;
    // The position is asked of the trackbar, because only the thumb codes carry it in the message.
    // The flag given to onMove_ is true once the thumb is let go or the movement ends, and false
    // on the way.
    const int code = LOWORD(detail);
    onMove_(least_ + static_cast<int>(SendMessageW(window_, TBM_GETPOS, 0, 0)),
            code == SB_THUMBPOSITION || code == SB_ENDSCROLL);
    return 0;
}

// For reading, the selection stays visible without the focus; for typing, Enter begins a new line.
TextArea::TextArea(const ChildWindow& parent, Use use)
    : Control(parent, u"EDIT", u"",
              WS_VSCROLL | ES_MULTILINE | ES_AUTOVSCROLL |
                  (use == Use::Reading ? ES_NOHIDESEL | ES_READONLY : ES_WANTRETURN)) {
    isTyping_ = use == Use::Typing;
    if (isTyping_) PassOnShortcuts(window_, MainWindow());
    SetWindowSubclass(window_, Procedure, 1, reinterpret_cast<DWORD_PTR>(this));
}

TextArea::~TextArea() {
    // Taken off here, before the base destructor destroys the window, so that Procedure is not
    // called with an area that is half gone.
    RemoveWindowSubclass(window_, Procedure, 1);
    if (brush_) DeleteObject(brush_);
}

std::u16string TextArea::Text() const {
    return WindowText(window_);
}

void TextArea::SetText(const std::u16string& text) const {
    SetWindowTextW(window_, text.c_str());
}

void TextArea::SetMargins(int margin) const {
    SendMessageW(window_, EM_SETMARGINS, EC_LEFTMARGIN | EC_RIGHTMARGIN, MAKELPARAM(margin, margin));
}

void TextArea::SetReadOnly(bool readOnly) const {
    SendMessageW(window_, EM_SETREADONLY, readOnly, 0);
}

void TextArea::SetColours(COLORREF text, COLORREF ground) {
    text_ = text;
    ground_ = ground;
    // The new brush is in place before the old one is deleted, so the area does not hold a deleted
    // one in between.
    if (const HBRUSH before = std::exchange(brush_, CreateSolidBrush(ground))) DeleteObject(before);
    InvalidateRect(window_, nullptr, TRUE);
}

void TextArea::PutCaretAtEnd() const {
    const int end = GetWindowTextLengthW(window_);
    SendMessageW(window_, EM_SETSEL, static_cast<WPARAM>(end), end);
}

std::pair<int, int> TextArea::Selected() const {
    DWORD from = 0, to = 0;
    // Asked through pointers, since the return value has just 16 bits for each end and fails
    // beyond 65535.
    SendMessageW(window_, EM_GETSEL, reinterpret_cast<WPARAM>(&from), reinterpret_cast<LPARAM>(&to));
    return {static_cast<int>(from), static_cast<int>(to)};
}

void TextArea::Select(std::pair<int, int> selection) const {
    SendMessageW(window_, EM_SETSEL, static_cast<WPARAM>(selection.first), selection.second);
}

void TextArea::ShowFrom(size_t position) const {
    // The edit control scrolls no further than the caret needs. Going to the end first means that
    // the position is reached from below and comes to stand near the upper edge, not the lower.
    PutCaretAtEnd();
    SendMessageW(window_, EM_SCROLLCARET, 0, 0);
    SendMessageW(window_, EM_SETSEL, position, static_cast<LPARAM>(position));
    SendMessageW(window_, EM_SCROLLCARET, 0, 0);
}

bool TextArea::HoldsKeyboard() const {
    return rireriredor::HoldsKeyboard(window_);
}

void TextArea::HoldKeyboard() const {
    rireriredor::HoldKeyboard(window_);
}

void TextArea::GoOnTyping() const {
    // Does nothing unless this area holds the keyboard, so it cannot take it from another holder.
    if (HoldsKeyboard()) PassKeyboardOn(MainWindow());
}

void TextArea::Type(char16_t unit) const {
    // Passes through Procedure like a typed character, so it is swallowed too if a key taken by
    // onKey is still waiting for its character.
    SendMessageW(window_, WM_CHAR, unit, 1);
}

intptr_t TextArea::OnNotification(uint32_t message, uintptr_t detail) {
    // An edit control asks with WM_CTLCOLORSTATIC when it is read-only or disabled. The brush in
    // the answer still belongs to this object.
    if ((message != WM_CTLCOLOREDIT && message != WM_CTLCOLORSTATIC) || !brush_) return 0;
    SetTextColor(reinterpret_cast<HDC>(detail), text_);
    SetBkColor(reinterpret_cast<HDC>(detail), ground_);
    return reinterpret_cast<intptr_t>(brush_);
}

intptr_t TextArea::Procedure(WindowHandle* window, uint32_t message, uintptr_t wParam, intptr_t lParam, uintptr_t,
                             uintptr_t data) {
    auto& area = *reinterpret_cast<TextArea*>(data);
    if (message == WM_KEYDOWN) {
        // The character of a key comes as a separate WM_CHAR, which has to be dropped as well when
        // onKey has taken the key. Each key press sets the flag anew, so a taken arrow key, which
        // has no character, does not cost the next letter.
        area.swallowsCharacter_ = area.onKey && area.onKey(KeyPressOf(wParam));
        if (area.swallowsCharacter_) return 0;
    }
    if (message == WM_CHAR && std::exchange(area.swallowsCharacter_, false)) return 0;
    if (message == WM_SETFOCUS && area.isTyping_) area.HoldKeyboard();
    // The control is still at work, and its owner may want to end it.
    if (message == WM_KILLFOCUS && area.onFocusLost) {
        // By the time this runs the area may be destroyed. Its destructor destroys the window, so
        // the handle is tested before the area is touched.
        RunLater([window, &area] {
            if (IsWindow(window)) area.onFocusLost();
        });
    }
    return DefSubclassProc(window, message, wParam, lParam);
}

}  // namespace rireriredor
