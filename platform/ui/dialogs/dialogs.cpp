// Dialogs from templates, and what their procedures call.

#include "platform/ui/dialogs.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScreen>
#include <charconv>
#include <cstring>

#include "platform/ui/controls.h"
#include "platform/ui/program.h"
#include "platform/ui/windows/input.h"
#include "platform/ui/windows/message_loop.h"
#include "platform/ui/windows/modal.h"

namespace desktop {
namespace {

constexpr char16_t kDialogClass[] = u"#dialog";
constexpr int kProcedure = 8, kState = 24;  // extra values, beside DWLP_MSGRESULT and DWLP_USER

struct ModalState {
    bool ended = false;
    INT_PTR result = -1;

    void End() {
        ended = true;
        PostMessageW(nullptr, WM_NULL, 0, 0);  // the dialog's loop may be waiting
    }
};

DLGPROC ProcedureOf(HWND dialog) {
    return reinterpret_cast<DLGPROC>(GetWindowLongPtrW(dialog, kProcedure));
}
ModalState* StateOf(HWND dialog) {
    return reinterpret_cast<ModalState*>(GetWindowLongPtrW(dialog, kState));
}

LRESULT DialogProcedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    const DLGPROC procedure = ProcedureOf(dialog);
    SetWindowLongPtrW(dialog, DWLP_MSGRESULT, 0);
    const INT_PTR answer = procedure ? procedure(dialog, message, wParam, lParam) : 0;
    if (message >= WM_CTLCOLOREDIT && message <= WM_CTLCOLORSTATIC) return answer;
    if (answer && message != WM_NCDESTROY) return GetWindowLongPtrW(dialog, DWLP_MSGRESULT);
    switch (message) {
        case WM_ERASEBKGND: {
            RECT client;
            GetClientRect(dialog, &client);
            auto brush = reinterpret_cast<HBRUSH>(
                SendMessageW(dialog, WM_CTLCOLORDLG, wParam, reinterpret_cast<LPARAM>(dialog)));
            FillRect(reinterpret_cast<HDC>(wParam), &client, brush ? brush : GetSysColorBrush(COLOR_BTNFACE));
            return TRUE;
        }
        case WM_CLOSE:
            SendMessageW(dialog, WM_COMMAND, MAKEWPARAM(IDCANCEL, BN_CLICKED), 0);
            return 0;
        case WM_NCDESTROY:
            if (ModalState* state = StateOf(dialog)) state->End();
            DeleteObject(reinterpret_cast<HFONT>(SendMessageW(dialog, WM_GETFONT, 0, 0)));
            return 0;
    }
    return DefWindowProcW(dialog, message, wParam, lParam);
}

// ---- Reading templates

class TemplateReader {
  public:
    explicit TemplateReader(const DLGTEMPLATE* words) : start_(words), next_(words) {}
    WORD Word() { return *next_++; }
    int Short() { return static_cast<int16_t>(Word()); }
    DWORD Double() {
        const DWORD low = Word();
        return low | static_cast<DWORD>(Word()) << 16;
    }
    // A text, or 0xFFFF and a number.
    std::u16string Text(WORD* number = nullptr) {
        if (*next_ == 0xFFFF) {
            ++next_;
            const WORD given = Word();
            if (number) *number = given;
            return {};
        }
        std::u16string text(reinterpret_cast<const char16_t*>(next_));
        next_ += text.size() + 1;
        return text;
    }
    void Align() { next_ += (next_ - start_) & 1; }
    void Skip(WORD bytes) { next_ += (bytes + 1) / 2; }

  private:
    const DLGTEMPLATE* start_;
    const DLGTEMPLATE* next_;
};

// Dialog units: a quarter of the average width of a character and an eighth of its height.
struct Units {
    int lettersWidth, height;  // of all letters, so that nothing is lost by rounding
    RECT ToPixels(int x, int y, int cx, int cy) const {
        constexpr int kLetters = 52;
        return {MulDiv(x, lettersWidth, 4 * kLetters), MulDiv(y, height, 8), MulDiv(cx, lettersWidth, 4 * kLetters),
                MulDiv(cy, height, 8)};
    }
};

Units UnitsOf(HFONT font) {
    static constexpr char16_t kLetters[] = u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    return {font->metrics.horizontalAdvance(ToQString(kLetters)), font->metrics.height()};
}

std::u16string ClassOf(WORD atom) {
    switch (atom) {
        case BUTTON_ATOM:
            return u"BUTTON";
        case EDIT_ATOM:
            return u"EDIT";
        case STATIC_ATOM:
            return u"STATIC";
        case LISTBOX_ATOM:
            return u"LISTBOX";
        case COMBOBOX_ATOM:
            return u"COMBOBOX";
    }
    return {};
}

void Centre(HWND dialog, HWND owner) {
    RECT own, around;
    GetWindowRect(dialog, &own);
    MONITORINFO monitor;
    GetMonitorInfoW(MonitorFromWindow(owner ? owner : dialog, MONITOR_DEFAULTTONEAREST), &monitor);
    if (!owner || !GetWindowRect(GetAncestor(owner, GA_ROOT), &around)) around = monitor.rcWork;
    const int width = own.right - own.left, height = own.bottom - own.top;
    const RECT& work = monitor.rcWork;
    const int x =
        std::max(work.left, std::min(around.left + (around.right - around.left - width) / 2, work.right - width));
    const int y =
        std::max(work.top, std::min(around.top + (around.bottom - around.top - height) / 2, work.bottom - height));
    SetWindowPos(dialog, nullptr, x, y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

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
    if (control->type->name == u"EDIT" && !(control->style & ES_MULTILINE)) Send(control, EM_SETSEL, 0, -1);
}

HWND Create(const DLGTEMPLATE* dialogTemplate, HWND owner, DLGPROC procedure, LPARAM parameter, ModalState* state) {
    TemplateReader reader(dialogTemplate);
    if (reader.Word() != 1 || reader.Word() != 0xFFFF) return nullptr;
    reader.Double();  // help id
    const DWORD exStyle = reader.Double(), style = reader.Double();
    const int count = reader.Word();
    const int x = reader.Short(), y = reader.Short(), width = reader.Short(), height = reader.Short();
    reader.Text();  // menu
    reader.Text();  // class
    const std::u16string title = reader.Text();

    LOGFONTW look;
    int points = 9;
    if (style & DS_SETFONT) {
        points = reader.Short();
        look.lfWeight = reader.Word();
        look.lfItalic = static_cast<BYTE>(reader.Word());
        CopyText(ToQString(reader.Text().c_str()), look.lfFaceName, std::size(look.lfFaceName));
    }
    look.lfHeight = -MulDiv(points, static_cast<int>(GetDpiForWindow(owner)), 72);
    HFONT font = CreateFontIndirectW(&look);
    const Units units = UnitsOf(font);

    const RECT place = units.ToPixels(x, y, width, height);
    HWND dialog = CreateWindowExW(exStyle, kDialogClass, title.c_str(), style & ~WS_VISIBLE, place.left, place.top,
                                  place.right, place.bottom, owner, nullptr, nullptr, nullptr);
    Window* window = Find(dialog);
    if (!window) {
        DeleteObject(font);
        return nullptr;
    }
    window->font = font;
    window->dialogKeys = true;
    for (int i = 0; i < count; ++i) {
        reader.Align();
        reader.Double();
        const DWORD itemEx = reader.Double(), itemStyle = reader.Double();
        const int left = reader.Short(), top = reader.Short(), itemWidth = reader.Short(), itemHeight = reader.Short();
        const int id = static_cast<int>(reader.Double());
        WORD atom = 0;
        std::u16string itemClass = reader.Text(&atom);
        if (itemClass.empty()) itemClass = ClassOf(atom);
        const std::u16string text = reader.Text();
        reader.Skip(reader.Word());
        const RECT box = units.ToPixels(left, top, itemWidth, itemHeight);
        HWND item = CreateWindowExW(itemEx, itemClass.c_str(), text.c_str(), itemStyle | WS_CHILD, box.left, box.top,
                                    box.right, box.bottom, dialog, MenuId(id), nullptr, nullptr);
        if (!item) {
            DestroyWindow(dialog);
            return nullptr;
        }
        SendMessageW(item, WM_SETFONT, reinterpret_cast<WPARAM>(font), FALSE);
    }

    Centre(dialog, owner);
    SetWindowLongPtrW(dialog, kState, reinterpret_cast<LONG_PTR>(state));
    SetWindowLongPtrW(dialog, kProcedure, reinterpret_cast<LONG_PTR>(procedure));
    const std::vector<Window*> stops = TabStops(window);
    const HWND first = stops.empty() ? dialog : stops.front()->handle;
    const bool useFirst = procedure(dialog, WM_INITDIALOG, reinterpret_cast<WPARAM>(first), parameter);
    if (useFirst && Find(first)) FocusControl(Find(first), Qt::OtherFocusReason);
    return IsWindow(dialog) ? dialog : nullptr;
}

// ---- Keys

bool IsPushButton(const Window* window) {
    return window->type->name == u"BUTTON" && (window->style & 0x0F) <= BS_DEFPUSHBUTTON;
}

void MoveFocus(Window* root, Window* from, bool back) {
    const std::vector<Window*> stops = TabStops(root);
    if (stops.empty()) return;
    const auto here = std::find(stops.begin(), stops.end(), from);
    const size_t count = stops.size();
    const size_t index = here == stops.end() ? (back ? 0 : count - 1) : static_cast<size_t>(here - stops.begin());
    Window* next = stops[(index + (back ? count - 1 : 1)) % count];
    FocusControl(next, back ? Qt::BacktabFocusReason : Qt::TabFocusReason);
}

void PressEnter(Window* root, Window* focused) {
    if (IsPushButton(focused)) {
        Send(focused, BM_CLICK);
        return;
    }
    for (Window* child : root->children) {
        if (!IsPushButton(child) || (child->style & 0x0F) != BS_DEFPUSHBUTTON) continue;
        if (child->enabled) Send(child, BM_CLICK);
        return;
    }
    Send(root, WM_COMMAND, MAKEWPARAM(IDOK, BN_CLICKED), reinterpret_cast<LPARAM>(GetDlgItem(root->handle, IDOK)));
}

}  // namespace

bool DialogKey(Window* focused, const QKeyEvent& event) {
    Window* root = focused->Root();
    if (!root->dialogKeys || event.type() != QEvent::KeyPress) return false;
    const int key = VirtualKey(event);
    if (key != VK_TAB && key != VK_RETURN && key != VK_ESCAPE) return false;
    const LRESULT wanted = Send(focused, WM_GETDLGCODE, static_cast<WPARAM>(key));
    if ((wanted & DLGC_WANTALLKEYS) || (key == VK_TAB && (wanted & DLGC_WANTTAB))) return false;
    if (key == VK_TAB) {
        if (event.modifiers() & Qt::ControlModifier) return false;
        MoveFocus(root, focused, event.modifiers() & Qt::ShiftModifier);
    } else if (key == VK_RETURN) {
        PressEnter(root, focused);
    } else {
        const HWND cancel = GetDlgItem(root->handle, IDCANCEL);
        if (!cancel || IsWindowEnabled(cancel)) {
            Send(root, WM_COMMAND, MAKEWPARAM(IDCANCEL, BN_CLICKED), reinterpret_cast<LPARAM>(cancel));
        }
    }
    return true;
}

void FocusControlBehind(Window* label) {
    if (!label->Root()->enabled) return;
    const std::vector<Window*>& siblings = label->parent->children;
    const std::vector<Window*> stops = TabStops(label->parent);
    const auto next =
        std::find_first_of(std::ranges::find(siblings, label), siblings.end(), stops.begin(), stops.end());
    if (next != siblings.end()) FocusControl(*next, Qt::ShortcutFocusReason);
}

void RegisterDialogClass() {
    WNDCLASSEXW type;
    type.lpfnWndProc = DialogProcedure;
    type.lpszClassName = kDialogClass;
    type.style = CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW;
    RegisterClassExW(&type);
}

}  // namespace desktop

using namespace desktop;

INT_PTR DialogBoxIndirectParamW(HINSTANCE, const DLGTEMPLATE* dialogTemplate, HWND owner, DLGPROC procedure,
                                LPARAM parameter) {
    ModalState state;
    ModalScope modal(owner);
    const HWND dialog = Create(dialogTemplate, owner, procedure, parameter, &state);
    if (!dialog) return state.result;
    if (!state.ended) {
        ShowWindow(dialog, SW_SHOW);
        MessageLoop::Current()->RunUntil(state.ended);
    }
    modal.End();
    SetWindowLongPtrW(dialog, kState, 0);
    DestroyWindow(dialog);
    return state.result;
}

HWND CreateDialogIndirectParamW(HINSTANCE, const DLGTEMPLATE* dialogTemplate, HWND owner, DLGPROC procedure,
                                LPARAM parameter) {
    const HWND dialog = Create(dialogTemplate, owner, procedure, parameter, nullptr);
    if (dialog && (dialogTemplate[7] & (WS_VISIBLE >> 16))) ShowWindow(dialog, SW_SHOW);
    return dialog;
}

BOOL EndDialog(HWND dialog, INT_PTR result) {
    ModalState* state = StateOf(dialog);
    if (!state) return FALSE;
    state->result = result;
    state->End();
    return TRUE;
}

BOOL IsDialogMessageW(HWND dialog, MSG*) {
    if (Window* window = Find(dialog)) window->dialogKeys = true;
    return FALSE;
}

HWND GetDlgItem(HWND dialog, int id) {
    Window* window = Find(dialog);
    if (!window) return nullptr;
    for (Window* child : window->children) {
        if (child->id == id && !child->IsTopLevel()) return child->handle;
    }
    return nullptr;
}

int GetDlgCtrlID(HWND control) {
    return static_cast<int>(GetWindowLongPtrW(control, GWLP_ID));
}

BOOL SetDlgItemTextW(HWND dialog, int id, LPCWSTR text) {
    return SetWindowTextW(GetDlgItem(dialog, id), text);
}

UINT GetDlgItemTextW(HWND dialog, int id, LPWSTR buffer, int size) {
    return static_cast<UINT>(GetWindowTextW(GetDlgItem(dialog, id), buffer, size));
}

LRESULT SendDlgItemMessageW(HWND dialog, int id, UINT message, WPARAM wParam, LPARAM lParam) {
    return SendMessageW(GetDlgItem(dialog, id), message, wParam, lParam);
}

BOOL CheckDlgButton(HWND dialog, int id, UINT state) {
    SendDlgItemMessageW(dialog, id, BM_SETCHECK, state, 0);
    return TRUE;
}

UINT IsDlgButtonChecked(HWND dialog, int id) {
    return static_cast<UINT>(SendDlgItemMessageW(dialog, id, BM_GETCHECK, 0, 0));
}

BOOL CheckRadioButton(HWND dialog, int first, int last, int chosen) {
    for (int id = first; id <= last; ++id) CheckDlgButton(dialog, id, id == chosen);
    return TRUE;
}
