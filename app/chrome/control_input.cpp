/*
 * Decides which window gets a key: the control with the focus, the main window, or what the user
 * types into on the pages. PassOnShortcuts sets ShortcutProcedure before a control's own
 * procedure; it leaves editing keys there and sends the reader's shortcuts to the main window.
 * HoldKeyboard remembers where typing belongs, and PassKeyboardOn returns the focus there once the
 * main window has it. The holder, the clicked rows and the borrowers are globals without a lock,
 * so calls belong on the thread of the windows. Moving the focus round a ring and working out
 * scroll positions stand apart from this state.
 */
#include "app/chrome/control_input.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "platform/ui/controls.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/window_class.h"

namespace rireriredor {
namespace {

// Kept even when the window is hidden or destroyed; KeyboardHolder checks that on each call.
HWND holder = nullptr;
HWND clickedRows = nullptr;  // has the keyboard because of a click there, and no key has since
std::vector<HWND> borrowers;

constexpr UINT_PTR kShortcutSubclass = 0x4B4559;
constexpr int kRibbonKey = VK_F1 + 9;

// Keys that with Ctrl belong to the text or the rows of a control.
constexpr int kEditingKeys[] = {'A',     'C',      'V',   'X',     'Y',    'Z',     VK_BACK,   VK_DELETE, VK_INSERT,
                                VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_END, VK_HOME, VK_RETURN, VK_SPACE};

bool IsOfType(HWND control, std::u16string_view wanted) {
    char16_t type[32]{};
    GetClassNameW(control, type, static_cast<int>(std::size(type)));
    return type == wanted;
}

bool HasRows(HWND control) {
    return IsOfType(control, u"SysTreeView32") || IsOfType(control, u"SysListView32");
}

// Whether a key takes back steps of the document. Only what is typed into has steps of its own, which come before
// these.
bool IsUndoKey(HWND control, int key) {
    // GetKeyState is negative while a key is down, so this asks for Ctrl without Alt. Y and Z are
    // among the editing keys, which IsShortcut refuses, hence this test of their own.
    if (GetKeyState(VK_CONTROL) >= 0 || GetKeyState(VK_MENU) < 0 || (key != 'Y' && key != 'Z')) return false;
    // A field being typed into on the pages gives up plain Ctrl+Z only when it has nothing left to
    // undo. Ctrl+Y and Ctrl+Shift+Z stay with it, while rows give up all of these.
    const bool isUntouched = key == 'Z' && GetKeyState(VK_SHIFT) >= 0 && HoldsKeyboard(control) &&
                             (IsOfType(control, u"EDIT") || IsOfType(control, u"COMBOBOX")) &&
                             !SendMessageW(control, EM_CANUNDO, 0, 0);
    return isUntouched || HasRows(control);
}

// Whether a key goes to the pages: who has clicked on a bookmark reads on, and the rows keep all other keys.
bool IsReadingKey(HWND control, int key) {
    if (control != clickedRows || GetKeyState(VK_CONTROL) < 0 || GetKeyState(VK_MENU) < 0) return false;
    const bool isDigit = (key >= '0' && key <= '9') || (key >= VK_NUMPAD0 && key <= VK_NUMPAD0 + 9);
    // Digits count only without Shift, which makes other characters of them on many keyboards.
    return key == VK_PRIOR || key == VK_NEXT || (isDigit && GetKeyState(VK_SHIFT) >= 0);
}

// The order of the tests matters: Tab and Shift+F10 are settled first, then a disabled main window
// ends the matter, and only then may keys leave the control.
LRESULT ShortcutProcedure(HWND control, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR, DWORD_PTR data) {
    const HWND main = reinterpret_cast<HWND>(data), panel = GetParent(control);
    const int key = static_cast<int>(wParam);
    const bool isStop = GetWindowLongPtrW(control, GWL_STYLE) & WS_TABSTOP;
    if (message == WM_KEYDOWN && key == VK_TAB && GetKeyState(VK_CONTROL) >= 0 && isStop && panel != main) {
        SetFocus(GetNextDlgTabItem(panel, control, GetKeyState(VK_SHIFT) < 0));
        return 0;
    }
    // The other name of the menu key.
    if (message == WM_KEYDOWN && key == kRibbonKey && GetKeyState(VK_SHIFT) < 0 && HasRows(control)) {
        return DefSubclassProc(control, message, VK_APPS, lParam);
    }
    // While the main window is disabled, as under a modal dialog, it must get no keys, so the
    // control keeps them.
    if (!IsWindowEnabled(main)) return DefSubclassProc(control, message, wParam, lParam);
    if (message == WM_KEYDOWN && IsReadingKey(control, key)) {
        // The focus moves first, so the next keys arrive there by themselves. The control's
        // WM_KILLFOCUS comes back through this procedure and clears clickedRows.
        SetFocus(main);
        return SendMessageW(main, WM_KEYDOWN, wParam, lParam);
    }
    // The character was already queued when its key was handed over. Without this the rows would
    // take a digit as the start of a search.
    if (message == WM_CHAR && HasRows(control) && GetFocus() != control) return 0;  // of that key
    const bool isClicked = message == WM_LBUTTONDOWN || (message == WM_SETFOCUS && GetKeyState(VK_LBUTTON) < 0);
    if (isClicked && HasRows(control)) clickedRows = control;  // also on its scroll bar
    // After an arrow key, say, the user is moving among the rows, and Page Down belongs to them
    // again until the next click.
    if ((message == WM_KEYDOWN || message == WM_KILLFOCUS) && control == clickedRows) clickedRows = nullptr;
    if (message != WM_KEYDOWN || !(key == VK_ESCAPE || IsShortcut(key) || IsUndoKey(control, key))) {
        return DefSubclassProc(control, message, wParam, lParam);
    }
    if (key != VK_ESCAPE) return PassKeyOn(main, wParam, lParam);
    // Esc itself is not sent on; it only gives up the focus.
    SetFocus(main);
    return 0;
}

}  // namespace

void HoldKeyboard(HWND control) {
    holder = control;
}

HWND KeyboardHolder() {
    // A hidden holder is not forgotten: it counts again as soon as it is visible.
    return IsWindow(holder) && IsWindowVisible(holder) ? holder : nullptr;
}

bool HoldsKeyboard(HWND control) {
    return control == holder;
}

void PassKeyboardOn(HWND main) {
    const HWND typedInto = KeyboardHolder();
    // Does nothing unless the main window itself has the focus, so a box in use does not lose it.
    if (typedInto && GetFocus() == main) SetFocus(typedInto);
}

void LendKeyboardTo(HWND control) {
    // Handles of destroyed windows are dropped here, which keeps the list from growing. A control
    // may stand in it twice without harm, since only its presence is asked for.
    std::erase_if(borrowers, [](HWND each) { return !IsWindow(each); });
    borrowers.push_back(control);
}

bool IsKeyboardLentTo(HWND control) {
    return std::ranges::count(borrowers, control) > 0;
}

bool IsShortcut(int key) {
    if (key >= VK_F1 && key <= VK_F24) return true;
    // Ctrl with Alt types characters on many keyboards.
    return GetKeyState(VK_CONTROL) < 0 && GetKeyState(VK_MENU) >= 0 && key != VK_CONTROL && key != VK_SHIFT &&
           std::ranges::find(kEditingKeys, key) == std::end(kEditingKeys);
}

LRESULT PassKeyOn(HWND main, WPARAM key, LPARAM detail) {
    // From another top-level window the main one has to come forward before it handles F10. The
    // focus follows after the message; other keys leave it where it was.
    if (key == kRibbonKey && GetActiveWindow() != main) SetForegroundWindow(main);
    const LRESULT answer = SendMessageW(main, WM_KEYDOWN, key, detail);
    if (key == kRibbonKey) SetFocus(main);
    return answer;
}

void PassOnShortcuts(HWND control, HWND main) {
    // A second call for the same control replaces the window passed along, as procedure and id are
    // the same, and does not stack.
    SetWindowSubclass(control, ShortcutProcedure, kShortcutSubclass, reinterpret_cast<DWORD_PTR>(main));
}

void FocusNext(std::span<const HWND> ring, int step) {
    const auto count = static_cast<int>(ring.size());
    int at = 0;
    for (int i = 0; i < count; ++i) {
        const HWND window = ring[static_cast<size_t>(i)];
        if (window && (window == GetFocus() || IsChild(window, GetFocus())))
            at = i;  // a later one may lie in the first
    }
    for (int tried = 0; tried < count; ++tried) {
        // Adding count keeps the index from going negative: in a ring of 4, step -1 from 0 gives
        // (0 - 1 + 4) % 4 = 3. The last try is the starting place itself, and an empty ring never
        // gets here.
        at = (at + step + count) % count;
        const HWND window = ring[static_cast<size_t>(at)];
        if (!window || !IsWindowVisible(window) || !IsWindowEnabled(window)) continue;
        SetFocus(window);
        // Selects the whole text of a field, so that typing replaces it.
        SendMessageW(window, EM_SETSEL, 0, -1);
        return;
    }
}

std::optional<int> WantedScrollPosition(HWND bar, int code, int line, bool across) {
    SCROLLINFO info;
    info.fMask = SIF_RANGE | SIF_PAGE | SIF_POS | SIF_TRACKPOS;
    const bool isPartOfWindow = GetWindowLongPtrW(bar, GWL_STYLE) & WS_VSCROLL;
    // A window with WS_VSCROLL has the bar as a part of itself; otherwise the handle is taken for
    // a scroll bar control.
    if (!GetScrollInfo(bar, across ? SB_HORZ : isPartOfWindow ? SB_VERT : SB_CTL, &info)) return std::nullopt;
    // The last position leaves a full page in view: a range of 0 to 99 with a page of 20 ends at
    // 80, so a page down from 75 stops there. A page larger than the range gives nMin, which keeps
    // the clamp's bounds in order. 64 bits keep the sums from overflowing.
    const int64_t page = info.nPage, now = info.nPos, last = std::max<int64_t>(info.nMax - page + 1, info.nMin);
    const std::pair<int, int64_t> targets[] = {{SB_LINEUP, now - line},
                                               {SB_LINEDOWN, now + line},
                                               {SB_PAGEUP, now - page},
                                               {SB_PAGEDOWN, now + page},
                                               {SB_TOP, info.nMin},
                                               {SB_BOTTOM, last},
                                               {SB_THUMBTRACK, info.nTrackPos},
                                               {SB_THUMBPOSITION, info.nTrackPos}};
    for (const auto& [known, target] : targets) {
        if (known == code) return static_cast<int>(std::clamp<int64_t>(target, info.nMin, last));
    }
    return std::nullopt;
}

}  // namespace rireriredor
