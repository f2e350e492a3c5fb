/*
 * Builds dialogs from a list of described controls that are bound to the caller's variables. Calls
 * such as Text or Check only add a DialogItem, and DialogControl refines it; the windows are made
 * when Run or Open calls State::Create. From then on a user's change passes through OnCommand,
 * which reads the control into its variable, calls the callback and refreshes the rest. Finish
 * checks the fields before an answer is given. The variables are held by reference, so they must
 * live as long as the dialog.
 */
#include "app/shell/dialogs/dialog.h"

#include <algorithm>
#include <utility>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/shell/dialogs/dialog_layout.h"
#include "app/shell/dialogs/dialog_scroller.h"
#include "app/shell/dialogs/list_view.h"
#include "app/shell/paths.h"
#include "app/shell/state.h"
#include "app/shell/window/window_input.h"
#include "platform/base/digits.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/gdi.h"

namespace rireriredor {
namespace {

using Shape = DialogItem::Shape;

// Items without an id of their own get kFirstOwnId plus their index, so the third item becomes
// 0x6002. Labels and group boxes share kLabelId, since no command is looked up for them.
constexpr char16_t kDialogClass[] = u"RirerIredorDialog", kCanvasClass[] = u"RirerIredorDialogCanvas";
constexpr int kFirstOwnId = 0x6000, kLabelId = -1, kNumberWidth = 80, kTitleBarHeight = 40;
// OnCommand and Finish compare and return these numbers as they arrive from the window layer, so
// both sets must agree.
static_assert(kAnswerOk == IDOK && kAnswerCancel == IDCANCEL && kAnswerYes == IDYES);
constexpr DWORD kFieldStyle = WS_TABSTOP | WS_BORDER;

// Create adds a dialog that was started with Run, and WM_DESTROY takes it out. DialogOwner uses
// the last one, so a dialog opened from within another belongs to it.
std::vector<HWND> openDialogs;  // the modal ones, the innermost last

// The capture keeps a drag going when the pointer leaves the canvas, and `pressed` is true as long
// as it is held. It is released after the callback, so the callback sees the release itself as
// still pressed.
void OnCanvasMouse(const DialogItem& item, MouseInput mouse) {
    if (mouse.action == MouseAction::Press) SetCapture(item.window);
    mouse.pressed = GetCapture() == item.window;
    RECT canvas;
    GetClientRect(item.window, &canvas);
    item.onMouse(mouse, canvas);
    if (mouse.pressed) InvalidateRect(item.window, nullptr, TRUE);
    if (mouse.action == MouseAction::Release && mouse.pressed) ReleaseCapture();
}

LRESULT CanvasProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    // Null until CreateItem has stored the item, so messages that arrive while the window is being
    // made get the default treatment.
    const auto* item = reinterpret_cast<const DialogItem*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    if (item && message == WM_PAINT) {
        PAINTSTRUCT paint;
        RECT canvas;
        GetClientRect(window, &canvas);
        item->paint(Painter(BeginPaint(window, &paint), static_cast<int>(GetDpiForWindow(window))), canvas);
        EndPaint(window, &paint);
        return 0;
    }
    if (item && item->onMouse) {
        const std::optional<MouseInput> mouse = MouseInputOf(window, message, wParam, lParam);
        // The wheel is left to the default procedure and does not reach the callback.
        if (mouse && mouse->action != MouseAction::Wheel) return OnCanvasMouse(*item, *mouse), 0;
        if (message == WM_SETCURSOR) return ShowCursor(Cursor::Cross), TRUE;
    }
    return DefWindowProcW(window, message, wParam, lParam);
}

void RegisterCanvasClass() {
    WNDCLASSEXW type;
    type.style = CS_HREDRAW | CS_VREDRAW;
    type.lpfnWndProc = CanvasProcedure;
    type.hCursor = LoadCursorW(nullptr, IDC_ARROW);
    type.hbrBackground = GetSysColorBrush(COLOR_BTNFACE);
    type.lpszClassName = kCanvasClass;
    RegisterClassExW(&type);
}

// `get` gives nothing where the control does not say what the value is. The control is written only when the variable
// was changed by someone else, so that what is being typed stays as it is.
template <class T, class Get, class Put>
void Bind(DialogItem& item, T& value, Get get, Put put) {
    const auto shown = std::make_shared<std::optional<T>>();
    const auto read = [&item, &value, shown, get] {
        if (const std::optional<T> now = get(item.window)) *shown = value = *now;
    };
    const auto show = [&item, &value, shown, put] {
        if (*shown != value) put(item.window, shown->emplace(value));
    };
    item.bindings.push_back({read, show, [&value, before = value] { value = before; }});
}

// A label without the mark of its key and the colon, as it is read out.
std::u16string SpokenLabel(std::u16string label) {
    std::erase(label, u'&');
    while (label.ends_with(u':') || label.ends_with(u' ')) label.pop_back();
    return label;
}

void PutText(HWND window, const std::u16string& text) {
    SetWindowTextW(window, text.c_str());
}

// Of a path that is too long for its field, the end with the file's name is seen.
void PutPath(HWND window, const std::u16string& path) {
    PutText(window, path);
    SendMessageW(window, EM_SETSEL, path.size(), static_cast<LPARAM>(path.size()));
}

// Text that is no number in the range gives no value, and the variable keeps its last good one.
// With a range of 1 to 10, typing "12" passes "1", which is stored, and then "12", which is not:
// the variable stays 1. That is why Finish asks for `complaint` before it accepts.
template <class T>
void BindNumber(DialogItem& item, T& value, T least, T most) {
    const auto get = [=](HWND window) -> std::optional<T> {
        const std::optional<double> number = base::ParseTypedNumber(WindowText(window));
        // The range is tested before the cast, because converting a double that does not fit an
        // int is undefined. Written as a negated "inside", the test also fails for NaN. The last
        // comparison rejects 3.5 for an int.
        if (!number || !(*number >= least && *number <= most) || static_cast<T>(*number) != *number) return {};
        return static_cast<T>(*number);
    };
    const auto text = [](T number) { return base::DecodeUtf8(base::FormatShortest(number)); };
    Bind(item, value, get, [=](HWND window, T number) { PutText(window, text(number)); });
    item.complaint = [=, &item] {
        if (get(item.window)) return std::u16string();
        return std::u16string(std::is_integral_v<T> ? u"Enter a whole number from " : u"Enter a number from ") +
               text(least) + u" to " + text(most) + u".";
    };
    item.width = kNumberWidth;
    item.fills = false;
}

// Without a selection the control reports -1, and putting -1 clears the selection, so `chosen` may
// be -1 in both directions.
void BindIndex(DialogItem& item, int& chosen, UINT getMessage, UINT setMessage) {
    Bind(
        item, chosen, [=](HWND window) { return static_cast<int>(SendMessageW(window, getMessage, 0, 0)); },
        [=](HWND window, int index) { SendMessageW(window, setMessage, static_cast<WPARAM>(index), 0); });
}

void AddRows(HWND window, UINT message, const Dialog::Texts& rows) {
    for (const std::u16string& row : rows) SendMessageW(window, message, 0, reinterpret_cast<LPARAM>(row.c_str()));
}

// Binds rows that change; the choice stays, as far as there are so many.
void BindRows(DialogItem& item, Dialog::Texts& rows, int& chosen, UINT empty, UINT add, UINT choose) {
    // Runs only when the rows differ from those last shown. Emptying the control loses its
    // selection, so it is set again here: the index's own binding would see no change and write
    // nothing. With `chosen` at 4 and three rows left it becomes 2, and with no rows -1.
    const auto fill = [=, &chosen](HWND window, const Dialog::Texts& texts) {
        SendMessageW(window, empty, 0, 0);
        AddRows(window, add, texts);
        chosen = std::min(chosen, static_cast<int>(texts.size()) - 1);
        SendMessageW(window, choose, static_cast<WPARAM>(chosen), 0);
    };
    // The getter gives nothing, so rows go from the variable to the control and never back.
    Bind(
        item, rows, [](HWND) { return std::optional<Dialog::Texts>(); }, fill);
}

// Sorts the user's changes from the other notifications a control sends, such as those about
// focus. Classes that are not named count as buttons, where a click is the change.
bool IsChange(const DialogItem& item, int notification) {
    if (item.className == u"EDIT") return notification == EN_CHANGE;
    if (item.className == u"COMBOBOX") return notification == CBN_SELCHANGE || notification == CBN_EDITCHANGE;
    return item.className == u"LISTBOX" ? notification == LBN_SELCHANGE : notification == BN_CLICKED;
}

// Selects the text of a field, so that typing replaces it.
void ChooseText(const DialogItem& item) {
    if (item.className == u"EDIT" && !(item.style & ES_READONLY)) SendMessageW(item.window, EM_SETSEL, 0, -1);
}

void FocusItem(const DialogItem& item) {
    SetFocus(item.window);
    ChooseText(item);
}

}  // namespace

// What a dialog needs while it is described and while it is open. The window finds it through its
// user data, from the end of CreateWindowExW until WM_DESTROY.
struct Dialog::State {
    explicit State(Dialog& self) : dialog(self) {}

    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    static LRESULT RadioProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR, DWORD_PTR data);
    void Create();
    void CreateItem(DialogItem& item);
    void NameItem(const DialogItem& item);
    void Show();
    void LayOut(bool anew);
    void Paint(HDC dc) const;
    void OnCommand(int id, int notification, HWND control);
    void Finish(int id, bool checked);
    void StepRadio(HWND from, int step);
    std::u16string Notes() const;

    Dialog& dialog;
    std::u16string title, accept = u"OK", cancel = u"Cancel";
    HWND owner = nullptr, window = nullptr;
    std::deque<DialogItem> items;  // controls and bindings keep their addresses
    std::vector<DialogGroup> groups;
    // The index in `groups` that new items get, or -1 outside a group.
    int group = -1;
    DialogMeasures measures;
    DialogScroller scroller;
    std::u16string lastLabel;  // while the controls are being made
    bool showing = false;      // what the controls report meanwhile is not the user's doing
    // Set by Open and empty for Run. It decides how Finish ends and whether the dialog counts as
    // modal.
    std::function<void(int)> onAnswer;
    bool takesKeyboard = true;
};

// ---- The open dialog

LRESULT Dialog::State::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    auto* state = reinterpret_cast<State*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    if (!state) return DefWindowProcW(window, message, wParam, lParam);
    switch (message) {
        case WM_COMMAND:
            state->OnCommand(LOWORD(wParam), HIWORD(wParam), reinterpret_cast<HWND>(lParam));
            return 0;
        case WM_CLOSE:
            // The close button takes the same way as Cancel, so there is one path for giving up.
            state->OnCommand(kAnswerCancel, BN_CLICKED, nullptr);
            return 0;
        case WM_ACTIVATE:
            // Who comes back to a dialog that stays open types the next text over the last.
            if (state->onAnswer && wParam != WA_INACTIVE) std::ranges::for_each(state->items, ChooseText);
            break;
        case WM_ERASEBKGND:
            state->Paint(reinterpret_cast<HDC>(wParam));
            return TRUE;
        case WM_DPICHANGED:
            state->LayOut(true);
            return 0;
        case WM_DESTROY:
            std::erase(openDialogs, window);
            // Later messages then find no state, which may be gone by the time they arrive.
            SetWindowLongPtrW(window, GWLP_USERDATA, 0);
            return 0;
        default:
            if (state->scroller.OnMessage(message, wParam)) return 0;
    }
    return DefWindowProcW(window, message, wParam, lParam);
}

// Makes the windows in an order that matters. The user data is set before any control exists, and
// `showing` goes on before the first control, since filling one sends notifications that would
// look like input. Show comes before LayOut so that the texts are in place when they are measured.
// The focus is chosen last, when it is known which controls are enabled.
void Dialog::State::Create() {
    WNDCLASSEXW type;
    type.style = CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW;
    type.lpfnWndProc = Procedure;
    type.lpszClassName = kDialogClass;
    RegisterClassExW(&type);
    window = CreateWindowExW(WS_EX_DLGMODALFRAME | (takesKeyboard ? 0 : WS_EX_NOACTIVATE), kDialogClass, title.c_str(),
                             WS_POPUP | WS_CAPTION | WS_SYSMENU, 0, 0, 0, 0, owner, nullptr, nullptr, nullptr);
    SetWindowLongPtrW(window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
    if (!onAnswer) openDialogs.push_back(window);
    // The answer buttons are added only now, behind the caller's items. An empty text leaves its
    // button out.
    if (!accept.empty()) dialog.Answer(kAnswerOk, accept);
    if (!cancel.empty()) dialog.Answer(kAnswerCancel, cancel);
    showing = true;
    for (DialogGroup& box : groups) {
        box.window = CreateWindowExW(0, u"BUTTON", ControlText(box.title).c_str(), WS_CHILD | WS_VISIBLE | BS_GROUPBOX,
                                     0, 0, 0, 0, window, MenuId(kLabelId), nullptr, nullptr);
    }
    // The first pass makes the body and the second the footer, whatever the order in which the
    // caller named them. Ids follow the index in `items`, not this order.
    for (const bool footer : {false, true}) {  // the order in which Tab goes through them
        for (size_t i = 0; i < items.size(); ++i) {
            if (!items[i].id) items[i].id = kFirstOwnId + static_cast<int>(i);
            if (items[i].inFooter != footer) continue;
            CreateItem(items[i]);
            NameItem(items[i]);
        }
    }
    Show();
    LayOut(true);
    // Ranks the candidates for the first focus: one marked by the caller, then fields that can be
    // edited, then OK, then the rest. Disabled controls and those without a tab stop rank 0. Among
    // equals max_element gives the first, so the topmost field wins.
    const auto rank = [](const DialogItem& item) {
        if (!IsWindowEnabled(item.window) || !(GetWindowLongPtrW(item.window, GWL_STYLE) & WS_TABSTOP)) return 0;
        const bool readOnly = item.className == u"EDIT" && (item.style & ES_READONLY);
        if (item.focused) return 4;
        return item.shape != Shape::Button && !readOnly ? 3 : item.id == kAnswerOk ? 2 : 1;
    };
    if (!items.empty() && takesKeyboard) {
        const DialogItem& first = *std::ranges::max_element(items, {}, rank);
        FocusItem(first);
        if (const auto& part = first.chosen) {
            SendMessageW(first.window, EM_SETSEL, part->first, static_cast<LPARAM>(part->second));
        }
    }
    if (dialog.onOpen) dialog.onOpen();
    // Shows what `onOpen` may have changed in the variables.
    dialog.Refresh();
}

void Dialog::State::CreateItem(DialogItem& item) {
    const auto create = [this](const std::u16string& className, const std::u16string& text, DWORD style, int id) {
        return CreateWindowExW(0, className.c_str(), ControlText(text).c_str(), WS_CHILD | WS_VISIBLE | style, 0, 0, 0,
                               0, window, MenuId(id), nullptr, nullptr);
    };
    // The label is made just before its control, because the window layer hands a label's key to
    // the next control that can take it.
    if (!item.label.empty()) item.labelWindow = create(u"STATIC", item.label, SS_LEFT, kLabelId);
    // A table makes its own window and has no bindings. Its events go the same ways as those of
    // other controls: Enter counts as OK, anything else refreshes the dialog.
    if (item.table) {
        item.table->Create(window, item.id, true);
        item.table->afterEvent = [this](bool enter) {
            enter ? OnCommand(kAnswerOk, BN_CLICKED, nullptr) : dialog.Refresh();
        };
        item.window = item.table->Window();
        return;
    }
    item.window = create(item.className, item.text, item.style, item.id);
    // Set again as it is, since `create` doubles a free-standing "&" and SS_NOPREFIX would show
    // both.
    if (item.shape == Shape::Note) PutText(item.window, item.text);
    if (item.limit) SendMessageW(item.window, EM_LIMITTEXT, item.limit, 0);
    if (item.paint) SetWindowLongPtrW(item.window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(&item));
    if (item.radioGroup) SetWindowSubclass(item.window, RadioProcedure, 0, reinterpret_cast<DWORD_PTR>(this));
    AddRows(item.window, CB_ADDSTRING, item.choices);
}

// Names a control for screen readers. A field without a label of its own belongs to what stands before it.
void Dialog::State::NameItem(const DialogItem& item) {
    if (const std::u16string& own = item.label.empty() ? item.text : item.label; !own.empty()) lastLabel = own;
    const bool saysItsText = item.className == u"BUTTON" || item.className == u"STATIC";
    // For example an unlabelled field after a check box "Limit to" is read out as "Limit to". This
    // depends on NameItem being called in the order in which the controls are made.
    if (!saysItsText) SetAccessibleName(item.window, SpokenLabel(lastLabel).c_str());
}

// Writes the variables to the controls and then asks each condition whether its control is
// enabled. While `showing` is true OnCommand drops notifications, so the writes do not come back
// as input, and Refresh does nothing when it is called from within.
void Dialog::State::Show() {
    showing = true;
    for (DialogItem& item : items) {
        for (const DialogItem::Binding& binding : item.bindings) binding.show();
        if (item.paint) InvalidateRect(item.window, nullptr, TRUE);
        if (!item.enabledIf) continue;
        const bool enabled = item.enabledIf();
        if (!enabled && GetFocus() == item.window) SetFocus(window);  // Esc and Tab need a window to arrive at
        for (HWND part : {item.window, item.labelWindow, item.browse ? item.browse->window : nullptr}) {
            EnableWindow(part, enabled);
        }
    }
    showing = false;
}

// The texts are joined with a zero behind each, so that words moving from one note to the next
// still make a difference.
std::u16string Dialog::State::Notes() const {
    std::u16string notes;
    for (const DialogItem& item : items) {
        if (item.shape == Shape::Note) notes += WindowText(item.window) + u'\0';
    }
    return notes;
}

// Once the dialog is visible, it stays where it is and gets no narrower.
void Dialog::State::LayOut(bool anew) {
    MONITORINFO monitor;
    GetMonitorInfoW(MonitorFromWindow(owner ? owner : window, MONITOR_DEFAULTTONEAREST), &monitor);
    const RECT& work = monitor.rcWork;
    const int dpi = static_cast<int>(GetDpiForWindow(window));
    // A new layout starts with no least width, and a repeated one passes the present width, so the
    // window does not shrink while the user looks at it.
    measures = LayOutDialog(items, groups, title, dpi, anew ? 0 : measures.client.cx,
                            work.bottom - work.top - ScaleToDpi(kTitleBarHeight, dpi));
    scroller.Fit(window, items, groups, measures);
    RECT frame, client, around = work;
    GetWindowRect(window, &frame);
    GetClientRect(window, &client);
    if (owner) GetWindowRect(GetAncestor(owner, GA_ROOT), &around);
    // LayOutDialog measures the client area alone. Frame minus client is what border and title
    // add: with a frame of 416 and a client of 400, 16 are added to the width.
    const int width = measures.client.cx + frame.right - frame.left - client.right;
    const int height = measures.client.cy + frame.bottom - frame.top - client.bottom;
    // Centres the window over its owner and then pushes it into the work area. For an owner from
    // 100 to 900 and a width of 300 this gives (1000 - 300) / 2 = 350. The outer max wins when the
    // window is larger than the area, so its left and upper edges stay in view.
    const int x = std::max(work.left, std::min((around.left + around.right - width) / 2, work.right - width));
    const int y = std::max(work.top, std::min((around.top + around.bottom - height) / 2, work.bottom - height));
    SetWindowPos(window, nullptr, x, y, width, height, SWP_NOZORDER | SWP_NOACTIVATE | (anew ? 0 : SWP_NOMOVE));
    InvalidateRect(window, nullptr, TRUE);
}

void Dialog::State::Paint(HDC dc) const {
    const Painter painter(dc, static_cast<int>(GetDpiForWindow(window)));
    const auto [width, height] = measures.client;
    painter.Fill({0, 0, width, measures.footerTop}, GetSysColor(COLOR_BTNFACE));
    PaintDialogFooter(dc, window, {0, measures.footerTop, width, height});
}

// Turns a command into a reading, a callback or the end of the dialog. Variables are read before
// `onChange`, so the callback sees the new values, and Refresh follows, so that what it changed is
// shown.
void Dialog::State::OnCommand(int id, int notification, HWND control) {
    if (showing) return;
    if (id == kAnswerCancel) return Finish(0, false);
    // Commands made by the code itself, such as that of Enter in a table, carry no window and are
    // looked up by their id.
    const auto item = std::ranges::find_if(
        items, [&](const DialogItem& one) { return control ? one.window == control : one.id == id; });
    if (item == items.end() || !IsChange(*item, notification)) return;
    // A footer button without a callback is an answer, while one with a callback runs it and
    // leaves the dialog open.
    if (item->inFooter && !item->onChange) return Finish(id, !item->unchecked);
    for (const DialogItem::Binding& binding : item->bindings) binding.read();
    if (item->onChange) item->onChange();
    dialog.Refresh();
}

// Answers in three stages: the complaints of the fields in their order, the caller's `check`, then
// the end. The first complaint stops it and moves the focus to its field. Disabled fields are
// passed over, as the user could not correct them. With `checked` false, as for Cancel, the first
// two stages are left out.
void Dialog::State::Finish(int id, bool checked) {
    for (const DialogItem& item : items) {
        const bool counts = checked && item.complaint && IsWindowEnabled(item.window);
        if (const std::u16string complaint = counts ? item.complaint() : u""; !complaint.empty()) {
            dialog.Refuse(complaint);
            return FocusItem(item);
        }
    }
    // The check may have changed variables even though it refused, so they are shown again.
    if (checked && dialog.check && !dialog.check()) return dialog.Refresh();
    if (onAnswer) return std::function(onAnswer)(id);  // a copy: it may end the dialog's life
    // Reached only by dialogs from Run. One from Open stays on the screen until its owner closes
    // it.
    EndDialog(window, id);
}

LRESULT Dialog::State::RadioProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR,
                                      DWORD_PTR data) {
    // The codes of the arrow keys follow each other as left, up, right, down, so two comparisons
    // cover all four.
    if (message != WM_KEYDOWN || wParam < VK_LEFT || wParam > VK_DOWN) {
        return DefSubclassProc(window, message, wParam, lParam);
    }
    reinterpret_cast<State*>(data)->StepRadio(window, wParam == VK_LEFT || wParam == VK_UP ? -1 : 1);
    return 0;
}

// Moves among the enabled buttons that share a variable, round the ends. Adding the size before
// the remainder avoids a negative index: from the first of three with step -1 it is (0 - 1 + 3) %
// 3 = 2. The click then goes through OnCommand like one of the mouse, which sets the variable and
// refreshes the others.
void Dialog::State::StepRadio(HWND from, int step) {
    const int* variable = std::ranges::find(items, from, &DialogItem::window)->radioGroup;
    std::vector<HWND> ring;
    for (const DialogItem& item : items) {
        if (item.radioGroup == variable && IsWindowEnabled(item.window)) ring.push_back(item.window);
    }
    const ptrdiff_t next = (std::ranges::find(ring, from) - ring.begin() + step + std::ssize(ring)) % std::ssize(ring);
    SetFocus(ring[static_cast<size_t>(next)]);
    SendMessageW(ring[static_cast<size_t>(next)], BM_CLICK, 0, 0);
}

Dialog::Dialog(std::u16string title) : state_(std::make_unique<State>(*this)) {
    state_->title = std::move(title);
    state_->owner = DialogOwner();
}

// The window must go before the State, to which its user data points.
Dialog::~Dialog() {
    Close();
}

// Gives the id of the answer, or 0 after Cancel. In that case the variables get back the values
// they had when their controls were added, so the caller needs no copies.
int Dialog::Run() {
    state_->Create();
    const INT_PTR answer = RunDialog(state_->window);
    if (answer > 0) return static_cast<int>(answer);
    for (const DialogItem& item : state_->items) {
        for (const DialogItem::Binding& binding : item.bindings) binding.restore();
    }
    return 0;
}

// Returns at once, and the answer arrives through the callback, with 0 for Cancel. The variables
// are not restored then: that happens in Run alone.
void Dialog::Open(std::function<void(int answer)> onAnswer, Keyboard keyboard) {
    state_->onAnswer = std::move(onAnswer);
    state_->takesKeyboard = keyboard == Keyboard::Taken;
    state_->Create();
    ShowWindow(state_->window, SW_SHOW);
}

void Dialog::Close() {
    DestroyWindow(state_->window);
}

// May be called at any time: without a window, or while values are being shown, it does nothing.
// The layout is made again only when the text of a note has changed, as it may now need more or
// fewer lines.
void Dialog::Refresh() {
    if (!IsWindow(state_->window) || state_->showing) return;
    const std::u16string notes = state_->Notes();
    state_->Show();
    if (state_->Notes() != notes) state_->LayOut(false);
}

// Gives false so that a `check` can show its message and refuse in one return statement.
bool Dialog::Refuse(const std::u16string& text) const {
    MessageBoxW(state_->window, text.c_str(), state_->title.c_str(), MB_OK | MB_ICONWARNING);
    return false;
}

HWND Dialog::Window() const {
    return state_->window;
}

// ---- Naming the controls

DialogItem& Dialog::Add(std::u16string label, const char16_t* className, DWORD style) {
    DialogItem& item = state_->items.emplace_back();
    item.label = std::move(label);
    item.className = className;
    item.style = style;
    item.group = state_->group;
    return item;
}

DialogControl Dialog::Note(std::u16string text) {
    DialogItem& item = Add({}, u"STATIC", SS_NOPREFIX);
    item.shape = Shape::Note;
    item.text = std::move(text);
    return DialogControl(item);
}

// `text` is kept by reference and written at each refresh, so it has to be a variable that
// outlives the dialog, not a temporary. Cancel does not restore it.
DialogControl Dialog::Status(const std::u16string& text) {
    const DialogControl control = Note(text);
    DialogItem& item = state_->items.back();
    item.bindings.push_back({[] {}, [&item, &text] { PutText(item.window, text); }, [] {}});
    return control;
}

DialogControl Dialog::Text(std::u16string label, std::u16string& value) {
    DialogItem& item = Add(std::move(label), u"EDIT", kFieldStyle | ES_AUTOHSCROLL);
    Bind(item, value, WindowText, PutText);
    return DialogControl(item);
}

// The list shows one text and the variable holds another: with "Small" shown for the value "s",
// choosing or typing "Small" stores "s". Text that matches no proposal is stored as typed, and a
// value without a proposal is shown as it is.
DialogControl Dialog::Text(std::u16string label, std::vector<Proposal> proposals, std::u16string& value) {
    DialogItem& item = Add(std::move(label), u"COMBOBOX", WS_TABSTOP | CBS_DROPDOWN);
    for (const Proposal& proposal : proposals) item.choices.push_back(proposal.shown);
    const auto get = [proposals](HWND window) {
        const std::u16string text = WindowText(window);
        const auto proposal = std::ranges::find(proposals, text, &Proposal::shown);
        return std::optional(proposal == proposals.end() ? text : proposal->value);
    };
    Bind(item, value, get, [proposals](HWND window, const std::u16string& text) {
        const auto proposal = std::ranges::find(proposals, text, &Proposal::value);
        PutText(window, proposal == proposals.end() ? text : proposal->shown);
    });
    return DialogControl(item);
}

DialogControl Dialog::Password(std::u16string label, std::u16string& value) {
    const DialogControl control = Text(std::move(label), value);
    // The style can still be changed here because the window is made later, in Create. The same
    // holds for what DialogControl sets.
    state_->items.back().style |= ES_PASSWORD;
    return control;
}

DialogControl Dialog::TextArea(std::u16string label, std::u16string& value, int lines) {
    DialogItem& item = Add(std::move(label), u"EDIT", kFieldStyle | WS_VSCROLL | ES_MULTILINE | ES_WANTRETURN);
    item.shape = Shape::Area;
    item.lines = lines;
    Bind(item, value, WindowText, PutText);
    return DialogControl(item);
}

DialogControl Dialog::Number(std::u16string label, int& value, int least, int most) {
    DialogItem& item = Add(std::move(label), u"EDIT", kFieldStyle | ES_AUTOHSCROLL);
    BindNumber(item, value, least, most);
    return DialogControl(item);
}

DialogControl Dialog::Number(std::u16string label, double& value, double least, double most) {
    DialogItem& item = Add(std::move(label), u"EDIT", kFieldStyle | ES_AUTOHSCROLL);
    BindNumber(item, value, least, most);
    return DialogControl(item);
}

DialogControl Dialog::Path(std::u16string label, std::u16string& value, PathKind kind, FileRequest request) {
    DialogItem& item = Add(std::move(label), u"EDIT", kFieldStyle | ES_AUTOHSCROLL);
    // A file that is named without a folder goes into the one that was offered, not where the program was started.
    const auto folder = std::make_shared<std::u16string>();
    if (kind == PathKind::Save) *folder = value.empty() ? FolderForCopies() : FolderOf(value);
    // Completes the typed name for the variable alone. The binding remembers the completed path as
    // shown, so the field keeps the short name that the user typed. For kinds other than Save
    // `folder` is empty and the path is taken as it stands.
    const auto typed = [folder](HWND window) {
        const std::u16string path = WindowText(window);
        return folder->empty() || path.empty() || path.starts_with(u'/') ? path : InFolder(*folder, path);
    };
    Bind(item, value, typed, PutPath);
    // Changes the variable, and the refresh after the callback puts it into the field. That
    // writing is not reported as input, so the field's own `onChange` is called here. It is looked
    // up at the click, so one that is set after Path still counts.
    Button(u"Browse...", [&item, &value, kind, request, folder]() mutable {
        if (!value.empty()) request.path = value;
        const std::optional<std::u16string> chosen = ChoosePath(kind, request);
        if (chosen) value = *chosen;
        if (chosen && kind == PathKind::Save) *folder = FolderOf(*chosen);
        if (chosen && item.onChange) item.onChange();
    }).Beside();
    item.browse = &state_->items.back();
    return DialogControl(item);
}

DialogControl Dialog::Check(std::u16string text, bool& value) {
    DialogItem& item = Add({}, u"BUTTON", WS_TABSTOP | BS_AUTOCHECKBOX);
    item.shape = Shape::Tick;
    item.text = std::move(text);
    Bind(
        item, value, [](HWND window) { return SendMessageW(window, BM_GETCHECK, 0, 0) != 0; },
        [](HWND window, bool on) { SendMessageW(window, BM_SETCHECK, on ? BST_CHECKED : BST_UNCHECKED, 0); });
    return DialogControl(item);
}

DialogControl Dialog::Radio(std::u16string text, int& chosen, int value) {
    // For the window layer each is a group by itself: the variable switches the others off.
    DialogItem& item = Add({}, u"BUTTON", WS_GROUP | BS_AUTORADIOBUTTON);
    item.shape = Shape::Tick;
    item.text = std::move(text);
    item.radioGroup = &chosen;
    const auto show = [&item, &chosen, value] {
        SendMessageW(item.window, BM_SETCHECK, chosen == value ? BST_CHECKED : BST_UNCHECKED, 0);
        SetWindowLongPtrW(item.window, GWL_STYLE, WS_CHILD | item.style | (chosen == value ? WS_TABSTOP : 0));
    };
    // Reading happens on a click, so it stores this button's value without asking the control.
    // Showing writes each time, since the window layer does not switch off the other buttons.
    item.bindings.push_back(
        {[&chosen, value] { chosen = value; }, show, [&chosen, before = chosen] { chosen = before; }});
    return DialogControl(item);
}

DialogControl Dialog::Choice(std::u16string label, Texts items, int& chosen) {
    DialogItem& item = Add(std::move(label), u"COMBOBOX", WS_TABSTOP | CBS_DROPDOWNLIST);
    item.choices = std::move(items);
    BindIndex(item, chosen, CB_GETCURSEL, CB_SETCURSEL);
    return DialogControl(item);
}

DialogControl Dialog::Choice(std::u16string label, Texts* items, int& chosen) {
    DialogItem& item = Add(std::move(label), u"COMBOBOX", WS_TABSTOP | CBS_DROPDOWNLIST);
    item.choices = *items;
    // The rows are bound before the index, so that at a refresh the list is filled before an entry
    // is selected in it.
    BindRows(item, *items, chosen, CB_RESETCONTENT, CB_ADDSTRING, CB_SETCURSEL);
    BindIndex(item, chosen, CB_GETCURSEL, CB_SETCURSEL);
    return DialogControl(item);
}

DialogControl Dialog::List(std::u16string label, Texts& rows, int& chosen, int lines) {
    DialogItem& item = Add(std::move(label), u"LISTBOX", kFieldStyle | WS_VSCROLL | LBS_NOTIFY);
    item.shape = Shape::Area;
    item.lines = lines;
    BindRows(item, rows, chosen, LB_RESETCONTENT, LB_ADDSTRING, LB_SETCURSEL);
    BindIndex(item, chosen, LB_GETCURSEL, LB_SETCURSEL);
    return DialogControl(item);
}

DialogControl Dialog::Table(std::u16string label, ListView& list, int lines) {
    DialogItem& item = Add(std::move(label), u"SysListView32", kFieldStyle);
    item.shape = Shape::Area;
    item.lines = lines;
    // Kept as a pointer and not bound: the list looks after its own rows and must outlive the
    // dialog.
    item.table = &list;
    return DialogControl(item);
}

DialogControl Dialog::Button(std::u16string text, std::function<void()> callback) {
    DialogItem& item = Add({}, u"BUTTON", WS_TABSTOP | BS_PUSHBUTTON);
    item.shape = Shape::Button;
    item.text = std::move(text);
    item.onChange = std::move(callback);
    return DialogControl(item);
}

DialogControl Dialog::Canvas(std::u16string label, int width, int height, CanvasPainter paint, CanvasMouse onMouse) {
    // Repeated for each canvas. Registering the name again fails and leaves the class as it was.
    RegisterCanvasClass();
    DialogItem& item = Add(std::move(label), kCanvasClass, 0);
    item.shape = Shape::Fixed;
    item.width = width;
    item.height = height;
    item.paint = std::move(paint);
    item.onMouse = std::move(onMouse);
    return DialogControl(item);
}

// Items added from here on belong to the group until EndGroup. Groups do not nest: a second call
// simply starts the next one.
void Dialog::BeginGroup(std::u16string title) {
    state_->group = static_cast<int>(state_->groups.size());
    state_->groups.push_back({std::move(title)});
}

void Dialog::EndGroup() {
    state_->group = -1;
}

void Dialog::Buttons(std::u16string accept, std::u16string cancel) {
    state_->accept = std::move(accept);
    state_->cancel = std::move(cancel);
}

DialogControl Dialog::Answer(int id, std::u16string text) {
    // Without a callback the button ends the dialog with its id. Giving it one later through
    // OnChange would turn it into an action.
    const DialogControl control = Action(std::move(text), nullptr).Id(id);
    if (id == kAnswerOk) state_->items.back().style |= BS_DEFPUSHBUTTON;
    return control;
}

DialogControl Dialog::Action(std::u16string text, std::function<void()> callback) {
    const DialogControl control = Button(std::move(text), std::move(callback));
    state_->items.back().inFooter = true;
    return control;
}

DialogControl DialogControl::Id(int id) {
    item_->id = id;
    // The browse button of a path gets the next number, 101 for a field with 100, so that number
    // must be free. One that was set with BrowseId before stays.
    if (item_->browse && !item_->browse->id) item_->browse->id = id + 1;
    return *this;
}

DialogControl DialogControl::BrowseId(int id) {
    // Meant for the result of Path, as other controls have no browse button and `browse` is null.
    item_->browse->id = id;
    return *this;
}

DialogControl DialogControl::Beside() {
    item_->beside = true;
    return *this;
}

DialogControl DialogControl::Indent() {
    item_->indented = true;
    return *this;
}

DialogControl DialogControl::LabelAbove() {
    item_->labelAbove = true;
    return *this;
}

DialogControl DialogControl::Width(int width) {
    item_->width = width;
    item_->fills = false;
    return *this;
}

DialogControl DialogControl::ReadOnly() {
    // Without ES_WANTRETURN, Enter in a text area is no longer taken as a new line and can reach
    // the default button.
    item_->style = (item_->style | ES_READONLY) & ~ES_WANTRETURN;
    return *this;
}

DialogControl DialogControl::Monospace() {
    item_->monospace = true;
    item_->style |= ES_AUTOHSCROLL;
    return *this;
}

DialogControl DialogControl::Digits() {
    item_->style |= ES_NUMBER;
    return *this;
}

DialogControl DialogControl::Focused() {
    item_->focused = true;
    return *this;
}

DialogControl DialogControl::Choose(size_t from, size_t to) {
    // Takes effect only if this control gets the first focus, and then replaces the selection of
    // the whole text.
    item_->chosen = {from, to};
    return *this;
}

DialogControl DialogControl::Limit(size_t characters) {
    item_->limit = characters;
    return *this;
}

DialogControl DialogControl::Unchecked() {
    // For answers that need no valid fields: Finish then skips the complaints and `check`, but
    // still returns the button's id.
    item_->unchecked = true;
    return *this;
}

DialogControl DialogControl::EnabledIf(std::function<bool()> condition) {
    // Asked at each refresh, so it should be quick and depend on variables that are up to date by
    // then.
    item_->enabledIf = std::move(condition);
    return *this;
}

DialogControl DialogControl::OnChange(std::function<void()> callback) {
    item_->onChange = std::move(callback);
    return *this;
}

HWND DialogControl::Window() const {
    return item_->window;
}

std::u16string ControlText(std::u16string text) {
    // A "&" between blanks is doubled so that it is shown and not taken as the mark of a key,
    // while "&Save" keeps its mark. The step of 3 lands on the blank behind the pair, which may
    // begin the next match, as in "a & & b".
    for (size_t at = 0; (at = text.find(u" & ", at)) != std::u16string::npos; at += 3) text.insert(at + 1, u"&");
    return text;
}

HWND DialogOwner() {
    return openDialogs.empty() ? App().window.main : openDialogs.back();
}

std::u16string WindowText(HWND window) {
    std::u16string text(static_cast<size_t>(GetWindowTextLengthW(window)), 0);
    // The length asked for first may be larger than the text, so the string is cut to what was
    // really copied. The extra one in the call is for the terminator.
    text.resize(static_cast<size_t>(GetWindowTextW(window, text.data(), static_cast<int>(text.size()) + 1)));
    std::erase(text, u'\r');
    return text;
}

bool PromptForText(const std::u16string& title, const std::u16string& label, std::u16string& text, bool multiline) {
    Dialog dialog(title);
    (multiline ? dialog.TextArea(label, text) : dialog.Text(label, text)).LabelAbove().Id(kPromptAnswerId);
    // A cancelled prompt gives false and leaves `text` as it was, because Run restores it.
    return dialog.Run();
}

}  // namespace rireriredor
