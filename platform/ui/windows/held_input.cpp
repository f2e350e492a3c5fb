#include "platform/ui/windows/held_input.h"

#include <QtTest/qtestspontaneevent.h>
#include <QApplication>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QTimer>
#include <QWheelEvent>
#include <QWindow>
#include <algorithm>
#include <utility>

#include "platform/ui/dialogs.h"
#include "platform/ui/program.h"
#include "platform/ui/windows/input.h"
#include "platform/ui/windows/message_loop.h"
#include "platform/ui/windows/modal.h"
#include "platform/ui/windows/open_popup.h"
#include "platform/ui/windows/window_object.h"

// Asks the window whether it has a use for the key, and gives it to a button's "&" otherwise, as Qt does with each key
// that comes from the desktop. True: that was it.
extern Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject* receiver, ulong timestamp, int key,
                                                      Qt::KeyboardModifiers modifiers, const QString& text,
                                                      bool autorepeat, ushort count);

namespace desktop {
namespace {

constexpr uint64_t kNoneYet = UINT64_MAX;
constexpr DWORD kUnseen = 400;     // milliseconds in which nobody can mean what has just come
constexpr DWORD kPatience = 2000;  // milliseconds, with a desktop that gives a window no keyboard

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

// Its own lists and menus are not behind a dialog.
bool IsBehind(const QWidget& dialog, const QObject* receiver) {
    const auto* frame = qobject_cast<const QWindow*>(receiver);
    while (frame && frame != dialog.windowHandle() && frame->type() != Qt::Popup) frame = frame->transientParent();
    return !frame;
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
        const bool mustWait = workers_.empty() ? MustWait(frame, *event) : window && !window->enabled;
        if (std::exchange(isAskedAgain_, false) || !mustWait) return false;
        event->accept();
        return true;
    }
    if (event == handedOn_ || !IsOfUser(*event)) return false;
    if (event->type() == QEvent::Close && !ShownIn(frame)) return false;  // a dialog of Qt's closes itself with that
    ++events_;
    if (Window* worker = workers_.empty() ? nullptr : Find(workers_.back()))
        return TakesDuringWork(*worker, frame, event);
    const QWidget* unseen = nullptr;
    if (IsPress(*event)) {
        unseen = NumbersOfDoubleClick(*event);
        if (unseen && event->type() == QEvent::MouseButtonPress) return true;  // the double click itself follows it
        if (!unseen) unseen = UnseenPopup();
    }
    QObject* const landing = unseen ? LandingBelowPopup(*unseen) : LandingBesidePopup(frame);
    if (landing == frame && !unseen && !MustWait(frame, *event)) {
        if (IsPress(*event) || event->type() == QEvent::KeyPress) hasWaited_ = false;
        return false;
    }
    Add(landing, *event);
    event->setAccepted(event->type() != QEvent::Close);
    if (!isTurnAwaited_) GoOn();
    return true;
}

// Behind another that waits for the same window, or for a dialog that does not have the keyboard yet.
bool InputQueue::MustWait(const QObject* frame, const QEvent& event) const {
    const auto isBefore = [&](const Held& each) { return each.frame == frame || ReceiverOf(each) == frame; };
    const auto isComing = [&](const Newcomer& each) {
        return each.firstEvent == kNoneYet && each.window && each.window->isVisible() && IsDialog(*each.window) &&
               each.window->windowHandle() != frame && GetTickCount() - each.came < kPatience;
    };
    return isTurnAwaited_ || std::ranges::any_of(held_, isBefore) ||
           (!HasPlace(event) && std::ranges::any_of(newcomers_, isComing));
}

// Its close button gives the work up as well, but who closes by a key means the window that he works in.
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

void InputQueue::Add(QObject* frame, const QEvent& event) {
    const QPointF place = HasPlace(event) ? static_cast<const QSinglePointEvent&>(event).globalPosition() : QPointF();
    held_.push_back({frame, std::unique_ptr<QEvent>(event.clone()), place, events_, GetTickCount()});
}

void InputQueue::PutFirst(QObject* frame, const QEvent& event) {
    Add(frame, event);
    std::rotate(held_.begin(), held_.end() - 1, held_.end());
    GoOn();
}

void InputQueue::WindowComes(QWidget* window) {
    std::erase_if(newcomers_, [&](const Newcomer& each) {
        return !each.window || !each.window->isVisible() || each.window == window ||
               (held_.empty() && each.firstEvent != kNoneYet);
    });
    if (isTurnAwaited_) AwaitTurn();  // the event that it comes for may not be over before it has gone
    newcomers_.push_back({window, IsDialog(*window) || hasWaited_ ? kNoneYet : events_ + 1, GetTickCount()});
}

// A list or menu that a click has opened that had waited.
const QWidget* InputQueue::UnseenPopup() {
    for (Newcomer& each : newcomers_) {
        if (!each.window || each.window->windowType() != Qt::Popup || each.firstEvent != kNoneYet) continue;
        if (GetTickCount() - each.came < kUnseen && each.window->isVisible()) return each.window;
        each.firstEvent = events_;
    }
    return nullptr;
}

// The menu that its first press has opened.
const QWidget* InputQueue::NumbersOfDoubleClick(const QEvent& press) {
    const auto& mouse = static_cast<const QMouseEvent&>(press);
    const auto interval = static_cast<DWORD>(QApplication::doubleClickInterval());
    if (press.type() == QEvent::MouseButtonPress) {
        const QPointF way = mouse.globalPosition() - lastPress_.place;
        const bool isNear = way.manhattanLength() < QApplication::startDragDistance();
        lastPress_ = {mouse.globalPosition(), mouse.timestamp(),
                      isNear && mouse.timestamp() - lastPress_.time < interval};
    }
    const QWidget* const open = QApplication::activePopupWidget();
    const auto menu = std::ranges::find(newcomers_, open, &Newcomer::window);
    if (!lastPress_.isSecond || !open || !open->property(kTakesDigits).toBool() || menu == newcomers_.end())
        return nullptr;
    if (GetTickCount() - menu->came >= interval) return nullptr;
    menu->firstEvent = events_ + 1;
    return open;
}

void InputQueue::KeyboardIsIn(const QWindow* frame) {
    withoutKeyboard_ = nullptr;
    for (Newcomer& each : newcomers_) {
        if (each.firstEvent == kNoneYet && each.window && each.window->windowHandle() == frame)
            each.firstEvent = events_ + 1;
    }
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

// Only the last turn counts.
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
        QObject* const receiver = ReceiverOf(*next);
        if (std::ranges::count(waiting, next->frame) || !CanReceive(*next, receiver)) {
            waiting.push_back(next->frame);
            continue;
        }
        if (IsPress(*next->event)) CloseWhatHasOpenedSince(next->number);
        if (MenuLoop::IsEnding()) return;
        Held held = std::move(*next);
        held_.erase(next);
        return HandOn(std::move(held), receiver);
    }
}

// Null when there is nobody any more, and for the desktop's own dialogs, which are no windows of this program.
QObject* InputQueue::ReceiverOf(const Held& held) const {
    if (HasPlace(*held.event)) return LandingBesidePopup(held.frame);
    for (auto each = newcomers_.rbegin(); each != newcomers_.rend(); ++each) {
        const QWidget* dialog = each->window;
        if (!dialog || !dialog->isVisible() || !IsDialog(*dialog) || held.number >= each->firstEvent) continue;
        if (dialog->testAttribute(Qt::WA_DontShowOnScreen)) return nullptr;
        if (!IsQuestion(*dialog)) return dialog->windowHandle();
    }
    return held.frame;
}

bool InputQueue::CanReceive(Held& held, const QObject* receiver) {
    const Window* window = ShownIn(receiver);
    if (!receiver) return true;
    if (window && !window->enabled) return false;  // EnableWindow goes on
    const QWidget* modal = QApplication::activeModalWidget();
    if (!modal || !IsBehind(*modal, receiver)) {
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
    if (IsPress(*event)) TurnTo(receiver, held.number);
    if (IsPress(*event) || event->type() == QEvent::KeyPress) hasWaited_ = GetTickCount() - held.came >= kUnseen;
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
void InputQueue::TurnTo(const QObject* frame, uint64_t press) {
    for (Newcomer& each : newcomers_) {
        if (each.window && each.window->windowHandle() != frame) each.firstEvent = std::min(each.firstEvent, press);
    }
    const Window* window = ShownIn(frame);
    const QWindow* focused = QGuiApplication::focusWindow();
    if (window && focused && focused != frame && !(window->exStyle & WS_EX_NOACTIVATE))
        window->widget->activateWindow();
}

void InputQueue::CloseWhatHasOpenedSince(uint64_t press) const {
    for (const Newcomer& each : std::vector(newcomers_)) {
        if (!each.window || !each.window->isVisible() || IsDialog(*each.window) || press >= each.firstEvent) continue;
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
