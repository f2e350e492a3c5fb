#include "platform/ui/windows/held_input.h"

#include <QtTest/qtestspontaneevent.h>
#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPointer>
#include <QTimer>
#include <QWheelEvent>
#include <QWindow>
#include <algorithm>
#include <deque>
#include <memory>
#include <utility>
#include <vector>

#include "platform/ui/menu.h"
#include "platform/ui/program.h"
#include "platform/ui/windows/message_loop.h"
#include "platform/ui/windows/modal.h"
#include "platform/ui/windows/window_object.h"

namespace desktop {
namespace {

struct Held {
    QPointer<QObject> frame;
    std::unique_ptr<QEvent> event;
    QPointF place;  // of the pointer, on the screen
    // A key that was pressed while a dialog was coming: it is for that, or for `frame` once it is closed.
    bool isForDialog = false;
    QPointer<QWidget> dialog = nullptr;
};
std::deque<Held> held;
const QEvent* arriving = nullptr;  // one of them, which is on its way
bool isNextPosted = false;
int runningMenus = 0;
std::vector<HWND> workers;  // the windows of WaitingInput, the innermost last
DWORD lastWorkerCame = 0;

uint64_t presses = 0;  // of buttons and keys
struct {
    uint64_t press = 0;
    QPoint place;
} closedPopup;
QPointer<QWindow> pressedBelow;  // by the press that has closed the last pop-up
QPointer<QWidget> composesNow;   // has no use for accents that are put together of two keys, but who types on has

QPointer<QWidget> comingDialog;  // has not had the keyboard yet
QPointer<QObject> belowDialog;
int dialogsOpened = 0;             // when it came
constexpr DWORD kPatience = 2000;  // milliseconds, with a desktop that gives no window the keyboard
DWORD awaitedSince = 0;            // the keyboard

bool IsPress(const QEvent& event) {
    return event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
}

bool IsOfUser(const QEvent& event) {
    switch (event.type()) {
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
        case QEvent::Wheel:
        case QEvent::Close:
        case QEvent::InputMethod:
            return true;
        default:
            return false;
    }
}

Window* ShownIn(const QObject* frame) {
    for (Window* window : TopLevelWindows()) {
        if (window->widget && window->widget->windowHandle() == frame) return window;
    }
    return nullptr;
}

QWindow* FrameOf(Window* window) {
    return window && window->Root()->widget ? window->Root()->widget->windowHandle() : nullptr;
}

bool IsOfButton(const QEvent& event) {
    return IsPress(event) || event.type() == QEvent::MouseButtonRelease || event.type() == QEvent::MouseMove;
}

void Keep(QObject* frame, const QEvent& event) {
    const bool hasPlace = IsOfButton(event) || event.type() == QEvent::Wheel;
    const QPointF place = hasPlace ? static_cast<const QSinglePointEvent&>(event).globalPosition() : QPointF();
    held.push_back({frame, std::unique_ptr<QEvent>(event.clone()), place});
}

bool IsKey(const QEvent& event) {
    return event.type() == QEvent::KeyPress || event.type() == QEvent::KeyRelease;
}

bool IsDialogComing() {
    if (!comingDialog) return false;
    const bool hasCome = comingDialog->isActiveWindow() || ModalScope::opened != dialogsOpened;
    if (hasCome || GetTickCount() - awaitedSince > kPatience) comingDialog = nullptr;
    return comingDialog;
}

bool KeepForDialog(QObject* frame, const QEvent& event) {
    if (!IsKey(event)) return false;
    QPointer<QWidget> dialog = IsDialogComing() ? comingDialog : nullptr;
    for (const Held& each : held) {  // what is typed behind such a key
        if (!dialog && each.dialog && each.dialog->windowHandle() == frame) dialog = each.dialog;
    }
    if (!dialog) return false;
    Keep(dialog->windowHandle() == frame ? belowDialog.data() : frame, event);
    held.back().isForDialog = true;
    held.back().dialog = dialog;
    return true;
}

// Whether the keyboard is still on its way to the window that gets the next key.
bool IsTooEarly(Held& next) {
    if (!next.isForDialog) return false;
    if (IsDialogComing() && next.dialog == comingDialog) return true;
    if (next.dialog && next.dialog->isVisible()) next.frame = next.dialog->windowHandle();
    static QPointer<QObject> awaited;
    if (std::exchange(awaited, next.frame) != next.frame) awaitedSince = GetTickCount();
    return QGuiApplication::focusWindow() != next.frame && GetTickCount() - awaitedSince <= kPatience;
}

// As the frame would have got it. An event of the pointer is made anew: Qt writes the place of the next one into it.
std::unique_ptr<QEvent> TakeEvent(Held& kept) {
    const auto* frame = qobject_cast<QWindow*>(kept.frame);
    const QPointF local = frame ? frame->mapFromGlobal(kept.place) : kept.place;
    std::unique_ptr<QInputEvent> event;
    if (IsOfButton(*kept.event)) {
        const auto& mouse = static_cast<const QMouseEvent&>(*kept.event);
        event = std::make_unique<QMouseEvent>(mouse.type(), local, kept.place, mouse.button(), mouse.buttons(),
                                              mouse.modifiers());
    } else if (kept.event->type() == QEvent::Wheel) {
        const auto& wheel = static_cast<const QWheelEvent&>(*kept.event);
        event = std::make_unique<QWheelEvent>(local, kept.place, wheel.pixelDelta(), wheel.angleDelta(),
                                              wheel.buttons(), wheel.modifiers(), wheel.phase(), wheel.inverted());
    } else {
        return std::move(kept.event);
    }
    event->setTimestamp(static_cast<const QInputEvent&>(*kept.event).timestamp());
    return event;
}

bool IsPointerOnFrameOf(const Window& window) {
    const QPoint pointer = QCursor::pos();
    return window.widget->frameGeometry().contains(pointer) && !window.widget->geometry().contains(pointer);
}

// The window of the work takes the mouse and Esc. Its close button gives the work up as well, but who closes by a key
// means the window that he works in.
bool HoldDuringWork(Window& worker, QObject* frame, QEvent* event) {
    const Window* window = ShownIn(frame);
    const bool isOwn = window == &worker;
    if (!window || (!isOwn && window->enabled) || !worker.enabled || QApplication::activeModalWidget()) return false;
    const bool isKey = IsKey(*event);
    constexpr DWORD kUnseen = 400;  // milliseconds in which nobody can mean it yet
    const bool isSeen = GetTickCount() - lastWorkerCame >= kUnseen;
    if (isSeen && isKey && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) {
        if (event->type() == QEvent::KeyPress) PostMessageW(worker.handle, WM_CLOSE, 0, 0);
        return true;
    }
    static bool isPressBelow = false;  // with what follows of it
    if (IsPress(*event)) isPressBelow = !isOwn || !isSeen;
    const bool isBelow = isPressBelow && IsOfButton(*event);
    if (isOwn && !isKey && !isBelow && (event->type() != QEvent::Close || IsPointerOnFrameOf(worker))) return false;
    if (event->type() == QEvent::MouseMove && static_cast<QMouseEvent*>(event)->buttons() == Qt::NoButton) return false;
    Keep(isOwn ? FrameOf(worker.parent) : frame, *event);
    event->setAccepted(event->type() != QEvent::Close);
    return true;
}

// Hands an event over as if the desktop had sent it now: Qt gives the focus to a control for no other press.
class Courier final : public QObject {
  public:
    Courier(QObject* receiver, QEvent* carried) : receiver_(receiver), carried_(carried) {}

  protected:
    bool event(QEvent*) override {
        QSpontaneKeyEvent::setSpontaneous(carried_);
        return qApp->notify(receiver_, carried_);
    }

  private:
    QObject* const receiver_;
    QEvent* const carried_;
};

void Arrive(HWND, UINT, UINT_PTR, DWORD) {
    isNextPosted = false;
    if (held.empty() || !workers.empty() || runningMenus) return;
    if (IsTooEarly(held.front())) return QTimer::singleShot(10, qApp, GoOnWithInput);
    const Window* window = ShownIn(held.front().frame);
    if (window && !window->enabled) return;  // a question came in between
    Held next = std::move(held.front());
    held.pop_front();
    const std::unique_ptr<QEvent> event = TakeEvent(next);
    const QEvent* const outer = std::exchange(arriving, event.get());
    // An input method talks to whatever has the focus by then.
    QObject* receiver = event->type() == QEvent::InputMethod ? QGuiApplication::focusObject() : next.frame.data();
    if (receiver) {
        Courier courier(receiver, event.get());
        QEvent errand(QEvent::User);
        QCoreApplication::sendEvent(&courier, &errand);
    }
    arriving = outer;
    GoOnWithInput();
}

}  // namespace

void GoOnWithInput() {
    if (held.empty() || isNextPosted || !MessageLoop::Current()) return;
    isNextPosted = true;
    // Behind the messages that the one before it has led to.
    MessageLoop::Current()->Post({nullptr, WM_TIMER, 0, reinterpret_cast<LPARAM>(&Arrive), 0, {}});
}

bool HoldInput(QObject* frame, QEvent* event) {
    if (event == arriving || !IsOfUser(*event)) return false;
    if (IsPress(*event) || event->type() == QEvent::KeyPress) ++presses;
    if (Window* worker = workers.empty() ? nullptr : Find(workers.back())) return HoldDuringWork(*worker, frame, event);
    if (KeepForDialog(frame, *event)) {
        GoOnWithInput();
        return true;
    }
    // What follows such a press was still sent to the pop-up.
    const auto* shown = qobject_cast<const QWindow*>(frame);
    const bool isLate = shown && !shown->isVisible() && pressedBelow;
    if (isLate) frame = pressedBelow;
    const bool isFollowing = isLate || std::ranges::any_of(held, [=](const Held& each) { return each.frame == frame; });
    const Window* window = ShownIn(frame);
    if (!isFollowing || (window && !window->enabled)) return false;
    Keep(frame, *event);
    event->setAccepted(event->type() != QEvent::Close);
    GoOnWithInput();
    return true;
}

void PassPressOn(const QMouseEvent& press, QPoint place) {
    closedPopup = {presses, place};
    const QWidget* below = QApplication::topLevelAt(press.globalPosition().toPoint());
    QWindow* frame = below ? below->windowHandle() : nullptr;
    if (!frame) return;
    pressedBelow = frame;
    const QMouseEvent single(QEvent::MouseButtonPress, {}, press.globalPosition(), press.button(), press.buttons(),
                             press.modifiers());
    Keep(frame, single);
    static_cast<QInputEvent&>(*held.back().event).setTimestamp(press.timestamp());
    GoOnWithInput();
}

void LeadKeysTo(QWidget* dialog) {
    comingDialog = dialog;
    belowDialog = QGuiApplication::focusWindow();
    dialogsOpened = ModalScope::opened;
    awaitedSince = GetTickCount();
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, dialog, IsDialogComing);
}

MenuLoop::MenuLoop(QPoint place) : place_(place) {
    ++runningMenus;
}

MenuLoop::~MenuLoop() {
    --runningMenus;
    closedPopup.place = place_;
    GoOnWithInput();
}

WaitingInput::WaitingInput(HWND window) : window_(window) {
    workers.push_back(window);
    lastWorkerCame = GetTickCount();
    QWidget* focused = QApplication::focusWidget();
    if (!focused || focused->testAttribute(Qt::WA_InputMethodEnabled)) return;
    composesNow = focused;
    focused->setAttribute(Qt::WA_InputMethodEnabled);
}

WaitingInput::~WaitingInput() {
    std::erase(workers, window_);
    if (!workers.empty()) return;
    if (composesNow) composesNow->setAttribute(Qt::WA_InputMethodEnabled, false);
    composesNow = nullptr;
    GoOnWithInput();
}

}  // namespace desktop

using namespace desktop;

bool MayOpenPopup(int x, int y) {
    return !presses || closedPopup.press != presses || closedPopup.place != QPoint(x, y);
}
