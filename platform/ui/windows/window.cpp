/*
 * Keeps windows with a Win32 interface on top of Qt widgets: their classes, handles, life and
 * messages. CreateWindowExW makes the object, gives it a handle and sends the creation messages.
 * Send passes a message to Window::Call, which starts with the newest subclass; DefSubclassProc
 * goes one level down, and DefWindowProcW ends in Window::Default. Destroy takes a window out of
 * the tables and puts the object among the graves until ClearGraves, because calls further up the
 * stack may still use it. The tables have no locks; SendMessageW asserts that it runs on the
 * application's thread.
 */
#include "platform/ui/window.h"

#include <QApplication>
#include <QScreen>
#include <QThread>
#include <QWindow>
#include <algorithm>
#include <cassert>
#include <utility>

#include "platform/base/text.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/window_class.h"
#include "platform/ui/windows/input.h"
#include "platform/ui/windows/message_loop.h"
#include "platform/ui/windows/window_object.h"

namespace desktop {
namespace {

// A handle is the number of a slot and how often the slot was used before, so that an old one finds nothing.
struct Slot {
    Window* window = nullptr;
    uintptr_t uses = 0;
};
// The low 20 bits hold the slot plus 16, the bits above them its uses. Slot 3, used twice before,
// gives 2 << 20 | 19 = 0x200013. The 16 keeps the handle of the first slot from being null.
constexpr uintptr_t kSlotBits = 20, kFirstSlot = 16;
std::vector<Slot> table;
std::vector<uintptr_t> freeSlots;

// A map leaves its entries in place when others are added, which matters because each window keeps
// a pointer to its class.
std::map<std::u16string, WindowClass> classes;
std::vector<Window*> topLevels;
std::vector<std::unique_ptr<Window>> graves;
int runningProcedures = 0;

HWND NewHandle(Window* window) {
    if (freeSlots.empty()) {
        freeSlots.push_back(table.size());
        table.emplace_back();
    }
    const uintptr_t slot = freeSlots.back();
    freeSlots.pop_back();
    table[slot].window = window;
    return reinterpret_cast<HWND>(table[slot].uses << kSlotBits | (slot + kFirstSlot));
}

void FreeHandle(HWND handle) {
    const uintptr_t slot = (reinterpret_cast<uintptr_t>(handle) & ((uintptr_t{1} << kSlotBits) - 1)) - kFirstSlot;
    table[slot].window = nullptr;
    // From here on the old handle carries a count that no longer matches, even when the slot is
    // given out again.
    ++table[slot].uses;
    freeSlots.push_back(slot);
}

std::u16string ClassKey(std::u16string_view name) {
    // Class names are matched without regard to case: "Edit" and "EDIT" share a key.
    return ToText(QStringView(name).toString().toLower());
}

void Destroy(Window* window) {
    // A procedure may destroy the window again while it handles WM_DESTROY; the flag stops the
    // second round.
    if (window->destroying) return;
    window->destroying = true;
    const HWND handle = window->handle;
    // Both are asked before the window is hidden, as hiding takes focus and activation away.
    const bool hadFocus = window->widget && HasKeyboard(window->widget);
    const bool wasActive = window->IsTopLevel() && window->widget->isActiveWindow();
    if (CapturingWindow() == window) ReleaseCapture();
    if (window->IsTopLevel()) window->widget->hide();
    Send(window, WM_DESTROY);
    while (!window->children.empty()) {
        Window* child = window->children.back();
        // A child that is already being destroyed further up the stack is just taken off the list,
        // or the loop would not end. Otherwise Destroy removes the child from this list itself.
        child->destroying ? window->children.pop_back() : Destroy(child);
    }
    Send(window, WM_NCDESTROY);
    EndDialog(handle, -1);

    ForgetPointer(window);
    if (MessageLoop* loop = MessageLoop::Current()) loop->Forget(handle);
    if (window->parent) std::erase(window->parent->children, window);
    std::erase(topLevels, window);
    if (window->widget) {
        window->widget->hide();
        window->widget->removeEventFilter(dynamic_cast<QObject*>(window));
    }
    // After this Find returns null for the handle, so the messages above have to be sent before
    // it.
    FreeHandle(handle);
    if (window->parent && !window->parent->destroying) {
        // An owned window hands activation to its owner's root; a child that had the keyboard
        // hands it to the root's window.
        if (wasActive) window->parent->Root()->widget->activateWindow();
        if (hadFocus && !window->IsTopLevel()) SetFocus(window->parent->Root()->handle);
    }
    // Takes back the ownership that CreateWindowExW released into the raw pointer.
    Bury(std::unique_ptr<Window>(window));
}

}  // namespace

void Bury(std::unique_ptr<Window> window) {
    graves.push_back(std::move(window));
}
void ClearGraves() {
    // The list is swapped out first: a window buried while these are being deleted lands in the
    // fresh list.
    std::exchange(graves, {}).clear();
}
bool InWindowProcedure() {
    return runningProcedures > 0;
}

Window* Find(HWND handle) {
    const uintptr_t value = reinterpret_cast<uintptr_t>(handle);
    // Low bits below 16 wrap around to a huge number and fail the size check, so null and small
    // integers find nothing.
    const uintptr_t slot = (value & ((uintptr_t{1} << kSlotBits) - 1)) - kFirstSlot;
    if (slot >= table.size() || table[slot].uses != value >> kSlotBits) return nullptr;
    return table[slot].window;
}

bool HasKeyboard(const QWidget* widget) {
    // Qt knows a window's focus widget even while the window is inactive, so this tells where its
    // keys would go.
    const QWidget* focused = widget->window()->focusWidget();
    return focused && (focused == widget || widget->isAncestorOf(focused));
}

Window* WindowOf(QWidget* widget) {
    for (; widget; widget = widget->parentWidget()) {
        const QVariant handle = widget->property("window");
        if (handle.isValid()) return Find(reinterpret_cast<HWND>(handle.toULongLong()));
    }
    return nullptr;
}

const std::vector<Window*>& TopLevelWindows() {
    return topLevels;
}

void Register(WindowClass windowClass) {
    // The key is made in a step of its own, before the class and its name are moved away. emplace
    // keeps the class that was registered first under a name.
    std::u16string key = ClassKey(windowClass.name);
    classes.emplace(std::move(key), std::move(windowClass));
}

LRESULT Send(Window* window, UINT message, WPARAM wParam, LPARAM lParam) {
    LRESULT result = 0;
    ++runningProcedures;
    Outlive([&] { result = window->Call(window->subclasses.size(), message, wParam, lParam); });
    --runningProcedures;
    return result;
}

Window::Window(const CreateRequest& request)
    : parent(request.parent), style(request.style), exStyle(request.exStyle), id(request.id) {}

Window::~Window() {
    if (widget) widget->deleteLater();
}

// Level 0 is the window's own procedure, and level n is subclass n - 1. With two subclasses, Send
// calls level 2, which runs subclasses[1] and notes 1; DefSubclassProc takes that 1 and runs
// subclasses[0], which notes 0, and the next call reaches the procedure.
LRESULT Window::Call(size_t level, UINT message, WPARAM wParam, LPARAM lParam) {
    if (level == 0) return procedure(handle, message, wParam, lParam);
    // A copy, since the procedure may remove itself or add others while it runs, which moves or
    // frees the entries.
    const Subclass subclass = subclasses[level - 1];
    struct Running {
        explicit Running(std::vector<size_t>& levels, size_t below) : levels_(levels) { levels_.push_back(below); }
        ~Running() { levels_.pop_back(); }
        std::vector<size_t>& levels_;
    } const running(runningSubclass, level - 1);
    return subclass.procedure(handle, message, wParam, lParam, subclass.id, subclass.data);
}

Window* Window::Root() {
    Window* window = this;
    while (!window->IsTopLevel()) window = window->parent;
    return window;
}

void Window::Invalidate(const QRegion&, bool) {
    widget->update();
}

void Window::SetFont(HFONT newFont, bool) {
    font = newFont;
}

void Window::SetEnabled(bool enable) {
    // The controls of a disabled dialog keep their look: only its input stops.
    if (!IsTopLevel()) widget->setEnabled(enable);
}

LRESULT Window::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        // A 0 for WM_NCCREATE would make CreateWindowExW give up.
        case WM_NCCREATE:
        case WM_NCACTIVATE:
        case WM_QUERYENDSESSION:
            return TRUE;
        case WM_NCHITTEST:
            return HTCLIENT;
        case WM_NCCALCSIZE:
            if (wParam && lParam) InflateRect(&reinterpret_cast<NCCALCSIZE_PARAMS*>(lParam)->rgrc[0], -1, -1);
            return 0;
        case WM_CLOSE:
            DestroyWindow(handle);
            return 0;
        case WM_SETTEXT:
            SetText(ToQString(reinterpret_cast<LPCWSTR>(lParam)));
            return TRUE;
        case WM_GETTEXT:
            return CopyText(Text(), reinterpret_cast<LPWSTR>(lParam), static_cast<int>(wParam));
        case WM_GETTEXTLENGTH:
            return Text().size();
        case WM_SETFONT:
            SetFont(reinterpret_cast<HFONT>(wParam), lParam != 0);
            return 0;
        case WM_GETFONT:
            return reinterpret_cast<LRESULT>(font);
        case WM_SETREDRAW:
            widget->setUpdatesEnabled(wParam != 0);
            return 0;
        case WM_MOUSEWHEEL:
        case WM_MOUSEHWHEEL:
            // The wheel climbs from parent to parent until a procedure handles it or the top is
            // reached.
            return IsTopLevel() ? 0 : Send(parent, message, wParam, lParam);
        case WM_NCLBUTTONDOWN:
        case WM_NCLBUTTONDBLCLK:
            DefaultFrameButton(this, message, wParam);
            return 0;
        case WM_SYSKEYDOWN:
            if (wParam == VK_F4) PostMessageW(Root()->handle, WM_CLOSE, 0, 0);  // where no window manager takes the key
            return 0;
        case WM_SYSCOMMAND:
            // The system keeps the low four bits for itself: 0xF063 still means SC_CLOSE, 0xF060.
            switch (wParam & 0xFFF0) {
                case SC_CLOSE:
                    Send(this, WM_CLOSE);
                    break;
                case SC_MINIMIZE:
                    ShowWindow(handle, SW_MINIMIZE);
                    break;
                case SC_MAXIMIZE:
                    ShowWindow(handle, SW_MAXIMIZE);
                    break;
                case SC_RESTORE:
                    ShowWindow(handle, SW_RESTORE);
                    break;
            }
            return 0;
    }
    return 0;
}

}  // namespace desktop

using namespace desktop;

// ---- Life

ATOM RegisterClassExW(const WNDCLASSEXW* windowClass) {
    WindowClass type;
    type.name = windowClass->lpszClassName;
    type.style = windowClass->style;
    type.procedure = windowClass->lpfnWndProc;
    type.background = windowClass->hbrBackground;
    type.cursor = windowClass->hCursor;
    for (HICON icon : {windowClass->hIcon, windowClass->hIconSm}) {
        if (icon) type.icon.addPixmap(QPixmap::fromImage(icon->picture));
    }
    std::u16string key = ClassKey(type.name);
    const bool added = classes.emplace(std::move(key), std::move(type)).second;
    // The count after adding makes the number, so the third class gets 0xC003. A 0 says that the
    // name is taken.
    return added ? static_cast<ATOM>(0xC000 + classes.size()) : ATOM{0};
}

HWND CreateWindowExW(DWORD exStyle, LPCWSTR className, LPCWSTR text, DWORD style, int x, int y, int width, int height,
                     HWND parentHandle, HMENU menu, HINSTANCE instance, void* parameter) {
    const auto found = classes.find(ClassKey(className));
    Window* parent = Find(parentHandle);
    const bool child = style & WS_CHILD;
    if (found == classes.end() || (child && !parent)) return nullptr;
    if (parent && !child) parent = parent->Root();
    const WindowClass& type = found->second;

    const int id = child ? static_cast<int>(reinterpret_cast<INT_PTR>(menu)) : 0;
    const CreateRequest request{exStyle, style, parent, id};
    Window* window = (type.make ? type.make(request) : std::make_unique<OwnWindow>(request)).release();
    window->type = &type;
    window->procedure = type.procedure;
    window->enabled = !(style & WS_DISABLED);
    window->acceptsFiles = exStyle & WS_EX_ACCEPTFILES;
    window->dialogKeys = exStyle & WS_EX_DLGMODALFRAME;
    const HWND handle = window->handle = NewHandle(window);
    QWidget* widget = window->widget;
    widget->setProperty("window", QVariant::fromValue(static_cast<qulonglong>(reinterpret_cast<uintptr_t>(handle))));
    // Owned top-level windows are listed here, too, so they are destroyed along with their owner.
    if (parent) parent->children.push_back(window);
    if (child) {
        widget->hide();  // until it is shown by itself, not with its parent
        if (!window->enabled) widget->setEnabled(false);
    } else {
        topLevels.push_back(window);
        widget->setWindowFlags(FrameFlags(*window));
        if (!type.icon.isNull()) widget->setWindowIcon(type.icon);
    }
    window->SetText(ToQString(text));

    const bool anywhere = x == CW_USEDEFAULT, anySize = width == CW_USEDEFAULT;
    if (anySize) {
        const QSize room = widget->screen()->availableSize();
        width = room.width() * 3 / 4;
        height = room.height() * 3 / 4;
    }
    // y does not count then either, and SWP_NOMOVE below keeps the zeros from being used as a
    // place.
    if (anywhere) x = y = 0;
    SetWindowPos(handle, nullptr, x, y, width, height, SWP_NOZORDER | SWP_NOACTIVATE | (anywhere ? SWP_NOMOVE : 0u));

    CREATESTRUCTW create{parameter, instance,  menu,   parentHandle, height, width, y, x, static_cast<LONG>(style),
                         text,      className, exStyle};
    const LPARAM details = reinterpret_cast<LPARAM>(&create);
    // Either message may destroy the window, so the handle is checked after each. A 0 from
    // WM_NCCREATE or a -1 from WM_CREATE refuses the window; DestroyWindow then does nothing if it
    // is gone already.
    if (!Send(window, WM_NCCREATE, 0, details) || !IsWindow(handle) || Send(window, WM_CREATE, 0, details) == -1) {
        DestroyWindow(handle);
        return nullptr;
    }
    if (!IsWindow(handle)) return nullptr;
    window->sentSize = {0, -1};
    window->SizeChanged();
    if (IsWindow(handle) && (style & WS_VISIBLE)) {
        ShowWindow(handle, style & WS_MAXIMIZE ? SW_SHOWMAXIMIZED : child ? SW_SHOWNA : SW_SHOW);
    }
    return IsWindow(handle) ? handle : nullptr;
}

BOOL DestroyWindow(HWND handle) {
    Window* window = Find(handle);
    if (!window || window->destroying) return FALSE;
    Destroy(window);
    return TRUE;
}

BOOL IsWindow(HWND handle) {
    // A window that is being destroyed still counts until its handle is freed, so a procedure can
    // use it in WM_DESTROY.
    return Find(handle) != nullptr;
}

int GetClassNameW(HWND handle, LPWSTR buffer, int size) {
    const Window* window = Find(handle);
    if (!window || size < 1) return 0;
    // One place is kept for the ending zero: a size of 5 gets "Butt" from "Button" and returns 4.
    const size_t length = window->type->name.copy(buffer, static_cast<size_t>(size) - 1);
    buffer[length] = 0;
    return static_cast<int>(length);
}

// ---- Relatives

HWND GetParent(HWND handle) {
    Window* window = Find(handle);
    return window && window->parent ? window->parent->handle : nullptr;
}

HWND GetAncestor(HWND handle, UINT which) {
    Window* window = Find(handle);
    if (!window) return nullptr;
    if (which == GA_ROOT) return window->Root()->handle;
    // Whatever else is asked for is treated as GA_PARENT; unlike GetParent, this does not name the
    // owner of a top-level window.
    return window->IsTopLevel() ? nullptr : window->parent->handle;
}

BOOL IsChild(HWND parent, HWND handle) {
    // Stops at the top-level window, so its owner does not count as a parent.
    for (Window* window = Find(handle); window && !window->IsTopLevel(); window = window->parent) {
        if (window->parent->handle == parent) return TRUE;
    }
    return FALSE;
}

HWND WindowFromPoint(POINT point) {
    Window* window = WindowOf(QApplication::widgetAt(point.x, point.y));
    return window ? window->handle : nullptr;
}

// ---- Texts and values

BOOL SetWindowTextW(HWND window, LPCWSTR text) {
    return IsWindow(window) && SendMessageW(window, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(text));
}

int GetWindowTextLengthW(HWND window) {
    return static_cast<int>(SendMessageW(window, WM_GETTEXTLENGTH, 0, 0));
}

int GetWindowTextW(HWND window, LPWSTR buffer, int size) {
    // Leaves an empty string when the handle finds no window or the procedure writes nothing.
    if (size > 0) buffer[0] = 0;
    return static_cast<int>(
        SendMessageW(window, WM_GETTEXT, static_cast<WPARAM>(size), reinterpret_cast<LPARAM>(buffer)));
}

LONG_PTR GetWindowLongPtrW(HWND handle, int index) {
    Window* window = Find(handle);
    if (!window) return 0;
    switch (index) {
        case GWLP_USERDATA:
            return window->userData;
        case GWLP_ID:
            return window->id;
        case GWLP_WNDPROC:
            return reinterpret_cast<LONG_PTR>(window->procedure);
        case GWL_EXSTYLE:
            return window->exStyle;
        case GWL_STYLE:
            // Visible, disabled and maximized are told from the window's present state; the other
            // bits are as stored.
            return (window->style & ~(WS_VISIBLE | WS_DISABLED | WS_MAXIMIZE)) | (window->visible ? WS_VISIBLE : 0) |
                   (window->enabled ? 0 : WS_DISABLED) | (window->IsTopLevel() && IsZoomed(handle) ? WS_MAXIMIZE : 0);
    }
    return 0;
}

LONG_PTR SetWindowLongPtrW(HWND handle, int index, LONG_PTR value) {
    Window* window = Find(handle);
    if (!window) return 0;
    const LONG_PTR before = GetWindowLongPtrW(handle, index);
    switch (index) {
        case GWLP_USERDATA:
            window->userData = value;
            break;
        case GWLP_ID:
            window->id = static_cast<int>(value);
            break;
        case GWLP_WNDPROC:
            window->procedure = reinterpret_cast<WNDPROC>(value);
            break;
        case GWL_EXSTYLE:
            window->exStyle = static_cast<DWORD>(value);
            break;
        case GWL_STYLE:  // the frame follows with SWP_FRAMECHANGED
            window->style = static_cast<DWORD>(value);
            break;
    }
    return before;
}

// ---- Procedures

LRESULT SendMessageW(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    assert(QThread::currentThread() == qApp->thread());
    Window* window = Find(handle);
    return window ? Send(window, message, wParam, lParam) : 0;
}

LRESULT DefWindowProcW(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    Window* window = Find(handle);
    return window ? window->Default(message, wParam, lParam) : 0;
}

BOOL SetWindowSubclass(HWND handle, SUBCLASSPROC procedure, UINT_PTR id, DWORD_PTR data) {
    Window* window = Find(handle);
    if (!window) return FALSE;
    for (Window::Subclass& subclass : window->subclasses) {
        if (subclass.procedure == procedure && subclass.id == id) {
            subclass.data = data;
            return TRUE;
        }
    }
    window->subclasses.push_back({procedure, id, data});
    return TRUE;
}

BOOL RemoveWindowSubclass(HWND handle, SUBCLASSPROC procedure, UINT_PTR id) {
    Window* window = Find(handle);
    if (!window) return FALSE;
    for (size_t i = 0; i < window->subclasses.size(); ++i) {
        if (window->subclasses[i].procedure != procedure || window->subclasses[i].id != id) continue;
        window->subclasses.erase(window->subclasses.begin() + static_cast<ptrdiff_t>(i));
        // A running subclass notes how many lie below it, and removing one of those moves the rest
        // down. With three, the top one notes 2; when the first is removed this becomes 1, and the
        // middle one, now at index 0, is still next. One that removes itself keeps its number.
        for (size_t& below : window->runningSubclass) below -= below > i;
        return TRUE;
    }
    return FALSE;
}

LRESULT DefSubclassProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    Window* window = Find(handle);
    // Outside a subclass procedure, or once the window is gone, there is nothing to pass the
    // message on to.
    if (!window || window->runningSubclass.empty()) return 0;
    return window->Call(window->runningSubclass.back(), message, wParam, lParam);
}
