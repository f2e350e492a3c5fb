/*
 * Wraps a native edit control whose border is drawn by the main window. Create makes the control
 * and subclasses it, Place stores the frame that Paint draws and fits the control inside it.
 * Procedure sees the control's messages first: it repaints the frame when the focus changes, hands
 * Enter to onEnter and lets the click that brings the focus select the text.
 */
#include "app/chrome/edit_box.h"

#include <utility>

#include "app/chrome/control_input.h"
#include "app/chrome/theme.h"
#include "platform/ui/program.h"

namespace rireriredor {
namespace {

constexpr int kCorner = 5, kEdge = 3, kTextSize = 12;

}  // namespace

void EditBox::Create(HWND main, int id, DWORD style, const char16_t* hint) {
    main_ = main;
    window_ = CreateWindowExW(0, u"EDIT", u"", WS_CHILD | WS_VISIBLE | WS_TABSTOP | ES_AUTOHSCROLL | style, 0, 0, 10,
                              10, main, MenuId(id), nullptr, nullptr);
    SendMessageW(window_, EM_SETCUEBANNER, TRUE, reinterpret_cast<LPARAM>(hint));
    // The subclass keeps this pointer for each message, so the box must stay at its address as
    // long as the window lives.
    SetWindowSubclass(window_, Procedure, 1, reinterpret_cast<DWORD_PTR>(this));
    PassOnShortcuts(window_, main);
    LendKeyboardTo(window_);
}

void EditBox::Place(const RECT& frame, int leftInset, int rightInset, int dpi) {
    frame_ = frame;
    const HFONT font = ChromeFont(kTextSize, dpi);
    SendMessageW(window_, WM_SETFONT, reinterpret_cast<WPARAM>(font), FALSE);
    const int edge = ScaleToDpi(kEdge, dpi), left = frame.left + leftInset;
    // A frame from 100 to 300 with insets of 24 and 8 puts the control at 124 with a width of 300
    // - 8 - 124 = 168.
    SetWindowPos(window_, nullptr, left, frame.top + edge, frame.right - rightInset - left,
                 frame.bottom - frame.top - 2 * edge, SWP_NOZORDER | SWP_NOACTIVATE);
}

void EditBox::Show(bool show) const {
    ShowWindow(window_, show ? SW_SHOWNOACTIVATE : SW_HIDE);
}

void EditBox::Paint(const Painter& painter) const {
    const ChromeColours& colours = CurrentChromeColours();
    painter.Rounded(frame_, kCorner, desktop::CurrentColours().field,
                    GetFocus() == window_ ? colours.accent : colours.separator);
}

std::u16string EditBox::Text() const {
    std::u16string text(static_cast<size_t>(GetWindowTextLengthW(window_)) + 1, u'\0');
    // The buffer has room for the terminating null; the count that was really copied then cuts it
    // off.
    text.resize(static_cast<size_t>(GetWindowTextW(window_, text.data(), static_cast<int>(text.size()))));
    return text;
}

void EditBox::SetText(const std::u16string& text) const {
    // Setting the same text again would throw away the caret position and the selection.
    if (Text() != text) SetWindowTextW(window_, text.c_str());
}

void EditBox::FocusAndSelect() const {
    SetFocus(window_);
    SendMessageW(window_, EM_SETSEL, 0, -1);
}

LRESULT EditBox::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR, DWORD_PTR data) {
    EditBox& box = *reinterpret_cast<EditBox*>(data);
    // Paint chooses the line colour by the focus, and the frame belongs to the main window, so
    // that window has to repaint it.
    if (message == WM_SETFOCUS || message == WM_KILLFOCUS) InvalidateRect(box.main_, &box.frame_, FALSE);
    if (message == WM_KEYDOWN && wParam == VK_RETURN) {
        if (box.onEnter) box.onEnter(box.Text(), GetKeyState(VK_SHIFT) < 0);
        return 0;
    }
    if (message == WM_SETFOCUS) box.isClicked_ = GetKeyState(VK_LBUTTON) < 0;
    // The control handles the button's release first, so that the selection read below is final. A
    // drag from 2 to 5 stays; a plain click leaves both ends equal and selects everything.
    const LRESULT answer = DefSubclassProc(window, message, wParam, lParam);
    // The first click selects what stands there, unless it has already selected a part of it.
    if (message == WM_LBUTTONUP && std::exchange(box.isClicked_, false)) {
        const LRESULT selected = SendMessageW(window, EM_GETSEL, 0, 0);
        if (LOWORD(selected) == HIWORD(selected)) SendMessageW(window, EM_SETSEL, 0, -1);
    }
    return answer;
}

}  // namespace rireriredor
