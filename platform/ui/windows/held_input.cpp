#include "platform/ui/windows/held_input.h"

#include <QtTest/qtestspontaneevent.h>
#include <QApplication>
#include <QLineEdit>
#include <QMessageBox>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QTimer>
#include <QWheelEvent>
#include <QWindow>
#include <algorithm>
#include <utility>

#include "platform/ui/desktop/x_server.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/program.h"
#include "platform/ui/windows/input.h"
#include "platform/ui/windows/message_loop.h"
#include "platform/ui/windows/open_popup.h"
#include "platform/ui/windows/window_object.h"

// Asks the window whether it has a use for the key, and gives it to a button's "&" otherwise, as Qt does with each key
// that comes from the desktop. True: that was it.
extern Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject* receiver, ulong timestamp, int key,
                                                      Qt::KeyboardModifiers modifiers, const QString& text,
                                                      bool autorepeat, ushort count);

namespace desktop {
namespace {

constexpr DWORD kUnseen = 400;     // milliseconds in which nobody can mean what has come unexpectedly
constexpr DWORD kPatience = 2000;  // milliseconds, with a desktop that shows a window late or gives it no keyboard

bool IsBefore(DWORD time, DWORD other) {
    return static_cast<int32_t>(time - other) < 0;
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

bool IsOfButton(const QEvent& event) {
    return IsPress(event) || event.type() == QEvent::MouseButtonRelease || event.type() == QEvent::MouseMove;
}

bool HasPlace(const QEvent& event) {
    return IsOfButton(event) || event.type() == QEvent::Wheel;
}

Window* ShownIn(const QObject* frame) {
    for (Window* window : TopLevelWindows()) {
        if (window->widget && window->widget->windowHandle() == frame) return window;
    }
    return nullptr;
}

bool IsDialog(const QWidget& window) {
    return window.windowType() == Qt::Dialog && !(window.windowFlags() & Qt::WindowDoesNotAcceptFocus);
}

bool IsQuestion(const QWidget& dialog) {
    const auto texts = dialog.findChildren<QPlainTextEdit*>();
    return !dialog.findChild<QLineEdit*>() && std::ranges::all_of(texts, &QPlainTextEdit::isReadOnly);
}

bool IsTyped(const QEvent& event) {
    return !HasPlace(event) && event.type() != QEvent::Close;
}

// Whether a key answers a question as soon as that is there. What else is typed may go on with a text behind it.
bool IsAnswer(const QEvent& event) {
    if (!event.isInputEvent()) return false;
    const auto& key = static_cast<const QKeyEvent&>(event);
    return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter || key.key() == Qt::Key_Escape ||
           key.modifiers() & Qt::AltModifier;
}

// An event of the pointer is made anew: Qt writes the place of the next one into it.
std::unique_ptr<QEvent> MadeFor(const QObject* receiver, std::unique_ptr<QEvent> kept, QPointF place) {
    const auto* frame = qobject_cast<const QWindow*>(receiver);
    const QPointF local = frame ? frame->mapFromGlobal(place) : place;
    std::unique_ptr<QInputEvent> event;
    if (IsOfButton(*kept)) {
        const auto& mouse = static_cast<const QMouseEvent&>(*kept);
        event = std::make_unique<QMouseEvent>(mouse.type(), local, place, mouse.button(), mouse.buttons(),
                                              mouse.modifiers());
    } else if (kept->type() == QEvent::Wheel) {
        const auto& wheel = static_cast<const QWheelEvent&>(*kept);
        event = std::make_unique<QWheelEvent>(local, place, wheel.pixelDelta(), wheel.angleDelta(), wheel.buttons(),
                                              wheel.modifiers(), wheel.phase(), wheel.inverted());
    } else {
        return kept;
    }
    event->setTimestamp(static_cast<const QInputEvent&>(*kept).timestamp());
    return event;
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

QWidget* OwnerOf(const QWidget& window) {
    return window.parentWidget() ? window.parentWidget()->window() : nullptr;
}

bool IsBehind(const QWidget& dialog, const QObject* frame) {
    const QWidget* owner = OwnerOf(dialog);
    while (owner && owner->windowHandle() != frame) owner = OwnerOf(*owner);
    return owner;
}

bool IsOpenModal(const QWidget* window) {
    return window && window->isVisible() && window->isModal();
}

bool IsPointerOnFrameOf(const Window& window) {
    const QPoint pointer = QCursor::pos();
    return window.widget->frameGeometry().contains(pointer) && !window.widget->geometry().contains(pointer);
}

}  // namespace

bool IsPress(const QEvent& event) {
    return event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
}

InputQueue& Input() {
    static InputQueue queue;
    return queue;
}

// ---- What comes

bool InputQueue::Takes(QObject* frame, QEvent* event) {
    if (event->type() == QEvent::ShortcutOverride) {  // comes before each key, and again when that is handed on
        const Window* window = ShownIn(frame);
        const bool mustWait = workers_.empty() ? MustWait(frame, *event, TimeOf(*event)) : window && !window->enabled;
        if (std::exchange(isAskedAgain_, false) || !mustWait) return false;
        event->accept();
        return true;
    }
    if (event == handedOn_ || !IsOfUser(*event)) return false;
    if (event->type() == QEvent::Close && !ShownIn(frame)) return false;  // a dialog of Qt's closes itself with that
    if (event->type() == QEvent::MouseButtonPress) {
        const auto& press = static_cast<const QMouseEvent&>(*event);
        const bool isNear =
            (press.globalPosition() - lastPress_.place).manhattanLength() < QApplication::startDragDistance();
        const bool isSoon =
            press.timestamp() - lastPress_.stamp < static_cast<uint64_t>(QApplication::doubleClickInterval());
        lastPress_ = {press.globalPosition(), press.timestamp(), TimeOf(press), isNear && isSoon};
    }
    if (Window* worker = workers_.empty() ? nullptr : Find(workers_.back()))
        return TakesDuringWork(*worker, frame, event);
    const DWORD time = TimeOf(*event);
    const QWidget* unseen = nullptr;
    if (IsPress(*event)) {
        unseen = NumbersOfDoubleClick(time);
        if (unseen && event->type() == QEvent::MouseButtonPress) return true;  // the double click itself follows it
        if (!unseen) unseen = UnseenPopup(time);
    }
    if (IsPress(*event) && static_cast<const QWindow*>(frame)->isVisible()) ForgetLanding();
    QObject* const landing = unseen ? LandingBelowPopup(*unseen) : LandingBesidePopup(frame);
    TypesOn(*event, time);
    if (landing == frame && !unseen && !MustWait(frame, *event, time)) {
        if (IsPress(*event) || event->type() == QEvent::KeyPress) hasWaited_ = false;
        return false;
    }
    event->setAccepted(event->type() != QEvent::Close);
    QObject* const receiver = ReceiverOf(landing, *event, time);
    const bool isTypedAhead = std::ranges::any_of(newcomers_, [&](const Newcomer& each) {
        return each.window && each.window->windowHandle() == receiver && IsBefore(time, each.shown);
    });
    const bool isBeside = !Add(receiver && !isTypedAhead ? receiver : landing, *event);
    // None takes input while the end of a message above it is still being dealt with.
    if (QWidget* dialog = isBeside && IsPress(*event) ? ModalDialog() : nullptr) BringToFront(dialog);
    if (!isBeside && !isTurnAwaited_) GoOn();
    return true;
}

// A button is let go, and moved with, at the time of its press: what is done with it belongs together.
DWORD InputQueue::TimeOf(const QEvent& event) const {
    const bool isOfPress =
        event.type() == QEvent::MouseButtonRelease ||
        (event.type() == QEvent::MouseMove && static_cast<const QMouseEvent&>(event).buttons() != Qt::NoButton);
    if (isOfPress) return lastPress_.time;
    const auto stamp = event.isInputEvent() ? static_cast<const QInputEvent&>(event).timestamp() : 0;
    return stamp && ServerOfQt() ? static_cast<DWORD>(stamp) : DisplayTime();
}

// Whether an event has to wait: behind another that waits for the same window, for a dialog that does not have the
// keyboard yet, or behind a dialog.
bool InputQueue::MustWait(QObject* frame, const QEvent& event, DWORD time) const {
    const QObject* const receiver = ReceiverOf(frame, event, time);
    const auto isBefore = [&](const Held& each) {
        return each.frame == frame || ReceiverOf(each.frame, *each.event, each.time) == frame;
    };
    return isTurnAwaited_ || receiver != frame || IsBehindDialog(receiver) || std::ranges::any_of(held_, isBefore);
}

bool InputQueue::IsBehindDialog(const QObject* frame, std::optional<DWORD> seenBy) const {
    return std::ranges::any_of(newcomers_, [&](const Newcomer& each) {
        const bool isUnseen = seenBy && IsBefore(*seenBy, each.seen);
        return !isUnseen && IsOpenModal(each.window) && IsBehind(*each.window, frame);
    });
}

// Who types a text looks up when he pauses.
void InputQueue::TypesOn(const QEvent& event, DWORD time) {
    if (event.type() != QEvent::KeyPress || static_cast<const QKeyEvent&>(event).text().trimmed().isEmpty()) return;
    for (Newcomer& each : newcomers_) {
        const bool isMessage = each.isSurprise && each.isPainted && each.window && IsDialog(*each.window);
        if (isMessage && IsBefore(time, each.seen)) each.seen = time + kUnseen;
    }
}

// Takes what arrives while a window shows some work, but for what is meant for that. Its close button gives the work up
// as well, but who closes by a key means the window that he works in.
bool InputQueue::TakesDuringWork(Window& worker, QObject* frame, QEvent* event) {
    const Window* window = ShownIn(frame);
    const bool isOwn = window == &worker;
    if (!window || (!isOwn && window->enabled) || !worker.enabled || ModalDialog()) return false;
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    const bool isSeen = GetTickCount() - workerCame_ >= kUnseen;
    if (isSeen && isKey && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) {
        if (event->type() == QEvent::KeyPress) PostMessageW(worker.handle, WM_CLOSE, 0, 0);
        return true;
    }
    if (IsPress(*event)) isPressBelow_ = !isOwn || !isSeen;
    const bool isBelow = isPressBelow_ && IsOfButton(*event);
    if (isOwn && !isKey && !isBelow && (event->type() != QEvent::Close || IsPointerOnFrameOf(worker))) return false;
    if (event->type() == QEvent::MouseMove && static_cast<QMouseEvent*>(event)->buttons() == Qt::NoButton) return false;
    Add(isOwn && worker.parent ? worker.parent->Root()->widget->windowHandle() : frame, *event);
    event->setAccepted(event->type() != QEvent::Close);
    return true;
}

bool InputQueue::Add(QObject* frame, const QEvent& event) {
    const DWORD time = TimeOf(event);
    if (!IsTyped(event) && IsBehindDialog(frame, time)) return false;
    const QPointF place = HasPlace(event) ? static_cast<const QSinglePointEvent&>(event).globalPosition() : QPointF();
    held_.push_back({frame, std::unique_ptr<QEvent>(event.clone()), place, time});
    return true;
}

void InputQueue::PutFirst(QObject* frame, const QEvent& event) {
    if (!Add(frame, event)) return;
    std::rotate(held_.begin(), held_.end() - 1, held_.end());
    GoOn();
}

void InputQueue::WindowComes(QWidget* window) {
    std::erase_if(newcomers_, [&](const Newcomer& each) {
        return !each.window || !each.window->isVisible() || each.window == window;
    });
    if (isTurnAwaited_) AwaitTurn();  // the event that it comes for may not be over before it has gone
    const DWORD latest = DisplayTime() + kPatience;
    const bool isMessage = qobject_cast<const QMessageBox*>(window);
    newcomers_.push_back({window, latest, latest, IsDialog(*window) ? isMessage : hasWaited_});
    if (!window->isModal() || window->testAttribute(Qt::WA_DontShowOnScreen)) return;
    // Qt drops what is typed for the windows behind a modal one, and so do desktops, until that one is there.
    window->windowHandle()->setModality(Qt::NonModal);
}

void InputQueue::WindowIsPainted(const QObject* frame) {
    const auto newcomer = std::ranges::find_if(newcomers_, [&](const Newcomer& each) {
        return each.window && each.window->windowHandle() == frame && each.window->windowHandle()->isExposed();
    });
    if (newcomer == newcomers_.end() || std::exchange(newcomer->isPainted, true)) return;
    newcomer->shown = DisplayTime() + 1;
    newcomer->seen = newcomer->shown + (newcomer->isSurprise ? kUnseen : 0);
    if (newcomer->window->isModal()) newcomer->window->activateWindow();  // no window manager may run
}

void InputQueue::LookAtAll() {
    for (Newcomer& each : newcomers_) {
        each.isPainted = true;
        each.shown = each.seen = DisplayTime();
    }
}

QWidget* InputQueue::ModalDialog() const {
    for (auto each = newcomers_.rbegin(); each != newcomers_.rend(); ++each) {
        const Window* window = IsOpenModal(each->window) ? ShownIn(each->window->windowHandle()) : nullptr;
        if (IsOpenModal(each->window) && (!window || window->enabled)) return each->window;
    }
    return nullptr;
}

// A list or menu that has opened for a click that had waited.
const QWidget* InputQueue::UnseenPopup(DWORD time) const {
    const QWidget* const open = QApplication::activePopupWidget();
    const auto popup = std::ranges::find(newcomers_, open, &Newcomer::window);
    return open && popup != newcomers_.end() && IsBefore(time, popup->seen) ? open : nullptr;
}

// The menu that its first press has opened.
const QWidget* InputQueue::NumbersOfDoubleClick(DWORD time) {
    const QWidget* const open = QApplication::activePopupWidget();
    const auto menu = std::ranges::find(newcomers_, open, &Newcomer::window);
    if (!lastPress_.isSecond || !open || !open->property(kTakesDigits).toBool() || menu == newcomers_.end())
        return nullptr;
    const auto interval = static_cast<DWORD>(QApplication::doubleClickInterval());
    if (!IsBefore(time, menu->shown + interval)) return nullptr;
    menu->seen = time + 1;
    return open;
}

// Window managers and clicks without one give it to a window behind a dialog, too.
void InputQueue::KeyboardIsIn(const QWindow* frame) {
    withoutKeyboard_ = nullptr;
    QWidget* const dialog = ModalDialog();
    if (dialog && IsBehind(*dialog, frame)) dialog->activateWindow();
}

void InputQueue::BeginWork(HWND window) {
    workers_.push_back(window);
    workerCame_ = GetTickCount();
}

void InputQueue::EndWork(HWND window) {
    std::erase(workers_, window);
    GoOn();
}

// ---- What is handed on

void InputQueue::GoOn() {
    if (!held_.empty()) AwaitTurn();
}

// Waits for a turn of the message loop. Only the last one counts.
void InputQueue::AwaitTurn() {
    if (!MessageLoop::Current()) return;
    isTurnAwaited_ = true;
    const TIMERPROC arrive = [](HWND, UINT, UINT_PTR turn, DWORD) {
        InputQueue& queue = Input();
        if (turn != queue.turn_) return;
        queue.isTurnAwaited_ = false;
        queue.HandOnNext();
    };
    MessageLoop::Current()->Post({nullptr, WM_TIMER, ++turn_, reinterpret_cast<LPARAM>(arrive), 0, {}});
}

void InputQueue::Pause() {
    isTurnAwaited_ = true;
    ++turn_;
}

void InputQueue::HandOnNext() {
    if (!workers_.empty() || MenuLoop::IsEnding()) return;
    std::vector<const QObject*> waiting;  // what was typed and clicked there keeps its order
    for (auto next = held_.begin(); next != held_.end(); ++next) {
        QObject* const receiver = ReceiverOf(next->frame, *next->event, next->time);
        if (std::ranges::count(waiting, next->frame) || !CanReceive(*next, receiver)) {
            waiting.push_back(next->frame);
            continue;
        }
        if (IsPress(*next->event)) CloseWhatHasOpenedSince(next->time);
        if (MenuLoop::IsEnding()) return;
        Held held = std::move(*next);
        held_.erase(next);
        return HandOn(std::move(held), receiver);
    }
}

// Null when there is nobody any more, and for the desktop's own dialogs, which are no windows of this program.
QObject* InputQueue::ReceiverOf(QObject* frame, const QEvent& event, DWORD time) const {
    if (!IsTyped(event)) return LandingBesidePopup(frame);
    for (auto each = newcomers_.rbegin(); each != newcomers_.rend(); ++each) {
        const QWidget* dialog = each->window;
        if (!dialog || !dialog->isVisible() || !IsDialog(*dialog)) continue;
        if (!IsBefore(time, IsAnswer(event) ? each->shown : each->seen)) {
            if (dialog->isModal() && IsBehind(*dialog, frame)) return dialog->windowHandle();
            continue;
        }
        if (dialog->testAttribute(Qt::WA_DontShowOnScreen)) return nullptr;
        if (!IsQuestion(*dialog)) return dialog->windowHandle();
        if (dialog->windowHandle() == frame && OwnerOf(*dialog)) frame = OwnerOf(*dialog)->windowHandle();
    }
    return frame;
}

bool InputQueue::CanReceive(Held& held, const QObject* receiver) {
    const Window* window = ShownIn(receiver);
    if (!receiver) return true;
    if (window && !window->enabled) return false;  // EnableWindow goes on
    if (!IsBehindDialog(receiver)) {
        // Without any window that has it, as while another program is in front, a key goes where it was typed.
        const QWindow* focused = QGuiApplication::focusWindow();
        const bool hasKeyboard =
            focused == receiver || (!focused && receiver == held.frame) || QApplication::activePopupWidget();
        if (hasKeyboard || HasPlace(*held.event) || receiver == withoutKeyboard_) return true;
        if (!held.awaitsKeyboardSince) held.awaitsKeyboardSince = GetTickCount();
        if (GetTickCount() - held.awaitsKeyboardSince > kPatience) withoutKeyboard_ = receiver;
    }
    constexpr int kMilliseconds = 10;
    if (!std::exchange(isRetryPlanned_, true)) {
        QTimer::singleShot(kMilliseconds, qApp, [this] {
            isRetryPlanned_ = false;
            GoOn();
        });
    }
    return false;
}

bool InputQueue::IsForButton(QObject* receiver, const QEvent& event) {
    if (event.type() != QEvent::KeyPress) return false;
    const auto& key = static_cast<const QKeyEvent&>(event);
    isAskedAgain_ = true;
    return qt_sendShortcutOverrideEvent(receiver, static_cast<ulong>(key.timestamp()), key.key(), key.modifiers(),
                                        key.text(), key.isAutoRepeat(), static_cast<ushort>(key.count()));
}

void InputQueue::HandOn(Held held, QObject* receiver) {
    const std::unique_ptr<QEvent> event = MadeFor(receiver, std::move(held.event), held.place);
    if (IsPress(*event)) TurnTo(receiver, held.time);
    if (IsPress(*event) || event->type() == QEvent::KeyPress) hasWaited_ = DisplayTime() - held.time >= kUnseen;
    const QEvent* const outer = std::exchange(handedOn_, event.get());
    // An input method talks to whatever has the focus by then.
    const QPointer<QObject> target = event->type() == QEvent::InputMethod ? QGuiApplication::focusObject() : receiver;
    if (target && !IsForButton(target, *event) && target) {  // the button may have closed it
        Courier courier(target, event.get());
        QEvent errand(QEvent::User);
        QCoreApplication::sendEvent(&courier, &errand);
    }
    handedOn_ = outer;
    AwaitTurn();
}

// The desktop gives the keyboard to the window that is clicked, and what is typed next is for that.
void InputQueue::TurnTo(const QObject* frame, DWORD press) {
    for (Newcomer& each : newcomers_) {
        if (each.window && each.window->windowHandle() != frame && IsBefore(press, each.seen)) each.seen = press;
    }
    const Window* window = ShownIn(frame);
    const QWindow* focused = QGuiApplication::focusWindow();
    if (window && focused && focused != frame && !(window->exStyle & WS_EX_NOACTIVATE))
        window->widget->activateWindow();
}

void InputQueue::CloseWhatHasOpenedSince(DWORD press) const {
    for (const Newcomer& each : std::vector(newcomers_)) {
        if (!each.window || !each.window->isVisible() || IsDialog(*each.window) || !IsBefore(press, each.seen))
            continue;
        const Window* capturing = CapturingWindow();
        if (each.window->windowType() == Qt::Popup) {
            ClosePopup(each.window);
        } else if (capturing && capturing->widget == each.window) {
            ReleaseCapture();  // a palette closes with that
        }
    }
}

InputTurn::InputTurn(const QEvent& event) : isPress_(IsPress(event) || event.type() == QEvent::KeyPress) {
    if (isPress_) Input().Pause();
}

InputTurn::~InputTurn() {
    if (isPress_) Input().AwaitTurn();
}

namespace {
QPointer<QWidget> composesNow;  // has no use for accents that are put together of two keys, but who types on has
}

WaitingInput::WaitingInput(HWND window) : window_(window) {
    Input().BeginWork(window);
    QWidget* focused = QApplication::focusWidget();
    if (!focused || focused->testAttribute(Qt::WA_InputMethodEnabled)) return;
    composesNow = focused;
    focused->setAttribute(Qt::WA_InputMethodEnabled);
}

WaitingInput::~WaitingInput() {
    Input().EndWork(window_);
    if (Input().IsWorking()) return;
    if (composesNow) composesNow->setAttribute(Qt::WA_InputMethodEnabled, false);
    composesNow = nullptr;
}

}  // namespace desktop
