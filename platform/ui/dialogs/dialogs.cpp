// Windows as dialogs: their keys, and the loop of one that is modal.

#include "platform/ui/dialogs.h"

#include <QKeyEvent>
#include <algorithm>

#include "platform/ui/controls.h"
#include "platform/ui/windows/input.h"
#include "platform/ui/windows/message_loop.h"
#include "platform/ui/windows/modal.h"

namespace desktop {
namespace {

// Walks the window tree depth first, so a control comes before the controls inside it and siblings
// keep their order in children. A hidden or disabled child is passed over with everything inside
// it. A container without WS_TABSTOP is not a stop itself but is still searched.
std::vector<Window*> TabStops(Window* parent) {
    std::vector<Window*> stops;
    for (Window* child : parent->children) {
        if (child->IsTopLevel() || !child->visible || !child->enabled) continue;
        if (child->style & WS_TABSTOP) stops.push_back(child);
        const std::vector<Window*> inner = TabStops(child);
        stops.insert(stops.end(), inner.begin(), inner.end());
    }
    return stops;
}

// A text is chosen as a whole, so that typing replaces it.
void FocusControl(Window* control, Qt::FocusReason reason) {
    control->widget->setFocus(reason);
    // The range 0 to -1 means the whole text. Fields of several lines are left out, since one
    // keystroke would wipe them.
    if (control->type->name == u"EDIT" && !(control->style & ES_MULTILINE)) Send(control, EM_SETSEL, 0, -1);
}

// The low four bits of the style hold the kind of button. BS_PUSHBUTTON is 0 and BS_DEFPUSHBUTTON
// is 1, so the comparison lets these two through and keeps check boxes and radio buttons out.
bool IsPushButton(const Window* window) {
    return window->type->name == u"BUTTON" && (window->style & 0x0F) <= BS_DEFPUSHBUTTON;
}

Window* NextStop(Window* root, const Window* from, bool back) {
    const std::vector<Window*> stops = TabStops(root);
    if (stops.empty()) return nullptr;
    const auto here = std::find(stops.begin(), stops.end(), from);
    const size_t count = stops.size();
    // If from is no stop, or null, the index is set so that the step below lands on an end: the
    // first stop going forward, the last going back. With three stops, forward from none gives (2
    // + 1) % 3 = 0 and back from none (0 + 2) % 3 = 2. Going back adds count - 1 because an
    // unsigned index must not fall below zero.
    const size_t index = here == stops.end() ? (back ? 0 : count - 1) : static_cast<size_t>(here - stops.begin());
    return stops[(index + (back ? count - 1 : 1)) % count];
}

void MoveFocus(Window* root, const Window* from, bool back) {
    if (Window* next = NextStop(root, from, back))
        FocusControl(next, back ? Qt::BacktabFocusReason : Qt::TabFocusReason);
}

// A focused push button takes Enter for itself, whichever button is the default. Otherwise the
// first default button among the root's direct children decides.
void PressEnter(Window* root, Window* focused) {
    if (IsPushButton(focused)) {
        Send(focused, BM_CLICK);
        return;
    }
    for (Window* child : root->children) {
        if (!IsPushButton(child) || (child->style & 0x0F) != BS_DEFPUSHBUTTON) continue;
        // The return stands outside the condition: a disabled default button swallows Enter
        // instead of letting it fall through to IDOK.
        if (child->enabled) Send(child, BM_CLICK);
        return;
    }
    Send(root, WM_COMMAND, MAKEWPARAM(IDOK, BN_CLICKED), reinterpret_cast<LPARAM>(GetDlgItem(root->handle, IDOK)));
}

}  // namespace

// True means that the key is used up, even where nothing came of it; false leaves it to the
// control.
bool DialogKey(Window* focused, const QKeyEvent& event) {
    Window* root = focused->Root();
    if (!root->dialogKeys || event.type() != QEvent::KeyPress) return false;
    const int key = VirtualKey(event);
    if (key != VK_TAB && key != VK_RETURN && key != VK_ESCAPE) return false;
    // The focused control is asked first, so that one which needs Tab or Enter for its own text
    // can keep it.
    const LRESULT wanted = Send(focused, WM_GETDLGCODE, static_cast<WPARAM>(key));
    if ((wanted & DLGC_WANTALLKEYS) || (key == VK_TAB && (wanted & DLGC_WANTTAB))) return false;
    if (key == VK_TAB) {
        if (event.modifiers() & Qt::ControlModifier) return false;
        MoveFocus(root, focused, event.modifiers() & Qt::ShiftModifier);
    } else if (key == VK_RETURN) {
        PressEnter(root, focused);
    } else {
        const HWND cancel = GetDlgItem(root->handle, IDCANCEL);
        // Without a cancel control the command is still sent, with a null handle, so Escape
        // reaches such dialogs too. A disabled cancel button blocks it.
        if (!cancel || IsWindowEnabled(cancel)) {
            Send(root, WM_COMMAND, MAKEWPARAM(IDCANCEL, BN_CLICKED), reinterpret_cast<LPARAM>(cancel));
        }
    }
    return true;
}

// The search starts at the label and runs to the end of its siblings without wrapping. The stops
// also hold nested controls, but those are never among the siblings and so cannot match.
void FocusControlBehind(Window* label) {
    if (!label->Root()->enabled) return;
    const std::vector<Window*>& siblings = label->parent->children;
    const std::vector<Window*> stops = TabStops(label->parent);
    const auto next =
        std::find_first_of(std::ranges::find(siblings, label), siblings.end(), stops.begin(), stops.end());
    if (next != siblings.end()) FocusControl(*next, Qt::ShortcutFocusReason);
}

int RunDesktopDialog(QDialog& dialog) {
    bool isOver = false;
    const auto end = QObject::connect(&dialog, &QDialog::finished, [&] { isOver = true; });
    dialog.setWindowModality(Qt::WindowModal);
    dialog.show();
    MessageLoop::Current()->RunUntil(isOver);
    // The slot writes to a local variable by reference, so it must be gone before this function
    // returns; the dialog belongs to the caller and may finish again later.
    QObject::disconnect(end);
    return isOver ? dialog.result() : int{QDialog::Rejected};
}

}  // namespace desktop

using namespace desktop;

INT_PTR RunDialog(HWND dialog) {
    Window* window = Find(dialog);
    if (!window) return -1;
    // The state lives on this stack frame. EndDialog reaches it through window->modal, fills in
    // the result and sets ended, which lets the loop below return.
    ModalState state;
    window->modal = &state;
    window->widget->setWindowModality(Qt::WindowModal);
    ModalScope modal(GetParent(dialog));
    ShowWindow(dialog, SW_SHOW);
    MessageLoop::Current()->RunUntil(state.ended);
    modal.End();
    DestroyWindow(dialog);
    return state.result;
}

// Only marks the dialog as ended; RunDialog destroys the window once its loop has returned. The
// pointer is taken out in the same step, so a second call returns FALSE and the first result
// stands.
BOOL EndDialog(HWND dialog, INT_PTR result) {
    Window* window = Find(dialog);
    if (!window || !window->modal) return FALSE;
    *std::exchange(window->modal, nullptr) = {true, result};
    return TRUE;
}

HWND GetDlgItem(HWND dialog, int id) {
    Window* window = Find(dialog);
    if (!window) return nullptr;
    // Only direct children are compared, and of several with the same id the first wins.
    for (Window* child : window->children) {
        if (child->id == id && !child->IsTopLevel()) return child->handle;
    }
    return nullptr;
}

HWND GetNextDlgTabItem(HWND dialog, HWND control, BOOL previous) {
    Window* root = Find(dialog);
    // Follows the same order as the Tab key, wrapping at the ends. A control that is the only stop
    // gets itself back.
    const Window* next = root ? NextStop(root, Find(control), previous) : nullptr;
    return next ? next->handle : nullptr;
}

int GetDlgCtrlID(HWND control) {
    return static_cast<int>(GetWindowLongPtrW(control, GWLP_ID));
}
