/*
 * Turns the Qt events of a control's widget into window messages and hands back to the widget what
 * the window procedure leaves over. The event filter stops an event before the widget sees it,
 * Input sends it as a message, and if that message arrives in Default, PassOn sends the same event
 * to the widget again. The event in progress is kept in members that nested input saves and
 * restores, while passedOn, shared by the controls, tells the filter what to let through. In the
 * other direction, Command and Notify report to the parent, and TakeColours asks it for colours
 * before a paint.
 */
#include "platform/ui/controls.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QWheelEvent>

#include "platform/ui/controls/control.h"
#include "platform/ui/controls/tooltips.h"
#include "platform/ui/desktop/clipboard_owner.h"
#include "platform/ui/desktop/drop_files.h"
#include "platform/ui/windows/input.h"

namespace desktop {

QEvent* passedOn = nullptr;

void RegisterButtons();
void RegisterEdit();
void RegisterLists();
void RegisterScrollBar();
void RegisterTrackbar();
void RegisterTree();
void RegisterListView();
void RegisterTooltips();

void RegisterControls() {
    for (auto* add : {RegisterButtons, RegisterEdit, RegisterLists, RegisterScrollBar, RegisterTrackbar, RegisterTree,
                      RegisterListView, RegisterTooltips}) {
        add();
    }
}

}  // namespace desktop

void SetAccessibleName(HWND control, LPCWSTR name) {
    const desktop::Window* window = desktop::Find(control);
    if (window) window->widget->setAccessibleName(desktop::ToQString(name));
}

namespace desktop {

void Control::Adopt(QWidget* made, QWidget* inner) {
    widget = made;
    made->installEventFilter(this);
    if (inner) inner->installEventFilter(this);
}

bool Control::eventFilter(QObject* object, QEvent* event) {
    // An event that is being given back has to get through here, or it would become a message
    // again without end.
    if (event == passedOn || destroying || !handle) return false;
    switch (event->type()) {
        case QEvent::DragEnter:
        case QEvent::DragMove:
            // A text field would take the name of a file for text. The window around it may open it.
            if (LocalFiles(*static_cast<QDropEvent*>(event)->mimeData()).isEmpty()) return false;
            event->ignore();
            return true;
        case QEvent::ContextMenu:  // whose "Paste" knows whether there is anything
            return !IsClipboardAnswering();
        case QEvent::KeyPress:
            if (static_cast<QKeyEvent*>(event)->matches(QKeySequence::Paste) && !IsClipboardAnswering()) return true;
            return Input(object, event);
        case QEvent::KeyRelease:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
        case QEvent::Wheel:
            return Input(object, event);
        case QEvent::FocusIn:
        case QEvent::FocusOut: {
            // The window procedure may destroy the control during Send, so the handle is copied
            // first and looked up again before the object is used.
            const HWND self = handle;
            const bool in = event->type() == QEvent::FocusIn;
            Send(this, in ? WM_SETFOCUS : WM_KILLFOCUS);
            if (Find(self)) FocusChanged(in);
            return false;
        }
        case QEvent::Enter:
            PointerIsOver(this);
            return false;
        case QEvent::Resize:
            // The filter also sees the inner part's resizes, which are not the control's size.
            if (object == widget) SizeChanged();
            return false;
        case QEvent::Paint:
            TakeColours();  // also for the inner part: a widget that it covers is never painted
            return false;
        case QEvent::ToolTip:
            return ShowTooltip(this, static_cast<QHelpEvent*>(event)->pos());
        default:
            return false;
    }
}

// The message goes to the window procedure first; what that leaves over arrives in Default, which gives the event back.
bool Control::Input(QObject* object, QEvent* event) {
    const HWND self = handle;
    QEvent* const outerEvent = std::exchange(event_, event);
    QObject* const outerReceiver = std::exchange(receiver_, object);
    const bool outerKey = std::exchange(keyLeftOver_, false);
    // Accepted from the start, so that Qt does not offer an event to the parent widget when the
    // window procedure has dealt with it.
    event->accept();
    if (event->type() == QEvent::Wheel) {
        SendWheel(this, static_cast<QWheelEvent&>(*event));
    } else if (event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease) {
        auto& key = static_cast<QKeyEvent&>(*event);
        // Default gives a typed key back at WM_CHAR only if this flag is set, normally by the
        // key's WM_KEYDOWN. Without that message the flag must be set beforehand.
        keyLeftOver_ = VirtualKey(key) == 0;  // a sign without a key of its own comes as WM_CHAR only
        if (!DialogKey(this, key)) SendKey(this, key);
    } else {
        const auto& mouse = static_cast<QMouseEvent&>(*event);
        // The event may come from the inner part, but messages count from the control's corner.
        // With an inner part at (20, 0), a click at (5, 5) in it is sent as (25, 5).
        const QPoint point = widget->mapFromGlobal(mouse.globalPosition().toPoint());
        const UINT message = MouseMessage(mouse, true);
        if (message == WM_NULL) {
            PassOn();
        } else {
            Send(this, message, MouseKeys(mouse.buttons(), mouse.modifiers()), MAKELPARAM(point.x(), point.y()));
        }
    }
    // If a handler destroyed the control, its members are gone and must not be written.
    if (Find(self)) {
        event_ = outerEvent;
        receiver_ = outerReceiver;
        keyLeftOver_ = outerKey;
    }
    // The widget has already had the event if it was left over; false would deliver it a second
    // time.
    return true;
}

// Does nothing when no event is in progress. After sendEvent only a global and a local are used,
// because the widget's reaction may destroy the control.
void Control::PassOn() {
    if (!event_ || !widget) return;
    QEvent* const outer = std::exchange(passedOn, event_);
    QCoreApplication::sendEvent(receiver_, event_);
    passedOn = outer;
}

LRESULT Control::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    const bool ownKey = event_ && (event_->type() == QEvent::KeyPress || event_->type() == QEvent::KeyRelease);
    switch (message) {
        case WM_KEYDOWN:
        case WM_SYSKEYDOWN:
        case WM_KEYUP:
        case WM_SYSKEYUP:
            // Alt+F4 is not for the widget; it goes on to Window::Default.
            if (message == WM_SYSKEYDOWN && wParam == VK_F4) break;
            if (!ownKey) {  // sent by the program
                if (message != WM_KEYDOWN) return 0;
                // This event carries no text, so it types nothing; characters sent by the program
                // come through WM_CHAR.
                QKeyEvent key(QEvent::KeyPress, QtKey(static_cast<int>(wParam), false, nullptr), Qt::NoModifier);
                QEvent* const outer = std::exchange(passedOn, &key);
                QCoreApplication::sendEvent(widget, &key);
                passedOn = outer;
            } else if (TypesCharacters(static_cast<QKeyEvent&>(*event_))) {
                // For a typed "a", WM_KEYDOWN only sets the flag and WM_CHAR then passes the event
                // on, once. If the window procedure keeps either message, nothing is typed.
                keyLeftOver_ = true;  // both the key and its character have to be left over
            } else if (const QString sign = static_cast<QKeyEvent&>(*event_).text();
                       message != WM_SYSKEYDOWN || sign.isEmpty() || !sign[0].isPrint()) {  // Alt types nothing
                PassOn();
            }
            return 0;
        case WM_CHAR:
            if (!ownKey) {
                QKeyEvent key(QEvent::KeyPress, 0, Qt::NoModifier, QString(QChar(static_cast<char16_t>(wParam))));
                QEvent* const outer = std::exchange(passedOn, &key);
                QCoreApplication::sendEvent(widget, &key);
                passedOn = outer;
            } else if (std::exchange(keyLeftOver_, false)) {
                PassOn();
            }
            return 0;
        case WM_MOUSEMOVE:
        case WM_LBUTTONDOWN:
        case WM_LBUTTONUP:
        case WM_LBUTTONDBLCLK:
        case WM_RBUTTONDOWN:
        case WM_RBUTTONUP:
        case WM_RBUTTONDBLCLK:
        case WM_MBUTTONDOWN:
        case WM_MBUTTONUP:
        case WM_MBUTTONDBLCLK:
        case WM_MOUSEWHEEL:
        case WM_MOUSEHWHEEL:
            // During a key event, event_ is that key, which a mouse message must not pass on.
            if (event_ && !ownKey) {
                PassOn();
            } else if (message == WM_MOUSEWHEEL) {  // sent on by the program
                const QPoint screen(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam));
                // Qt's scroll areas take the wheel through their viewport, so the event goes to
                // the child in the middle if there is one.
                QWidget* target = widget->childAt(widget->rect().center());
                if (!target) target = widget;
                QWheelEvent wheel(target->mapFromGlobal(screen), screen, {}, {0, GET_WHEEL_DELTA_WPARAM(wParam)},
                                  Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
                QEvent* const outer = std::exchange(passedOn, &wheel);
                QCoreApplication::sendEvent(target, &wheel);
                passedOn = outer;
            }
            return 0;
        case WM_GETDLGCODE:
            return DialogCode(static_cast<int>(wParam));
    }
    return Window::Default(message, wParam, lParam);
}

void Control::SetFont(HFONT newFont, bool) {
    font = newFont;
    widget->setFont(newFont ? newFont->font : QApplication::font());
}

// The parent answers with a brush for the background and sets the text colour in the device
// context, which is lent for this purpose only. Without a brush the control returns to its own
// colours.
void Control::TakeColours() {
    const UINT message = ColourMessage();
    if (!message || IsTopLevel()) return;
    DeviceContext dc;
    const auto brush = reinterpret_cast<HBRUSH>(
        Send(parent, message, reinterpret_cast<WPARAM>(&dc), reinterpret_cast<LPARAM>(handle)));
    const auto wanted = brush ? std::pair(dc.now.textColour, ToColorRef(brush->color)) : kOwnColours;
    // Setting a palette causes another paint, which leads here again; this comparison ends the
    // circle.
    if (wanted == colours_) return;
    colours_ = wanted;
    QPalette palette;
    if (brush) {
        for (auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText}) {
            // The disabled group is left out, so a disabled control keeps its usual text colour.
            for (auto group : {QPalette::Active, QPalette::Inactive})
                palette.setColor(group, role, ToColor(wanted.first));
        }
        for (auto role : {QPalette::Window, QPalette::Base}) palette.setColor(role, ToColor(wanted.second));
    }
    widget->setPalette(palette);
}

void Control::Command(int code) {
    // The code is in the high word and the id in the low one: EN_CHANGE (0x0300) from id 5 is
    // 0x03000005.
    Send(parent, WM_COMMAND, MAKEWPARAM(id, code), reinterpret_cast<LPARAM>(handle));
}

LRESULT Control::Notify(NMHDR& header, UINT code) {
    // The header may be the first member of a larger structure such as NMLISTVIEW, which the
    // parent reaches through the same pointer. Only the header is filled in here; the caller sets
    // the rest beforehand.
    header = {handle, static_cast<UINT_PTR>(id), code};
    return Send(parent, WM_NOTIFY, static_cast<WPARAM>(id), reinterpret_cast<LPARAM>(&header));
}

LRESULT Control::Notify(UINT code) {
    NMHDR header;
    return Notify(header, code);
}

}  // namespace desktop
