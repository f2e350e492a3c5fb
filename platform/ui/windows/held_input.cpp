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

constexpr DWORD kPause = 1000;     // milliseconds without a key, after which nobody is writing any more
constexpr DWORD kUnseen = 400;     // milliseconds in which nobody can mean what has come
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

bool IsEscape(const QEvent& event) {
    return event.isInputEvent() && static_cast<const QKeyEvent&>(event).key() == Qt::Key_Escape;
}

// Whether a key answers a message, unless it goes on with what is being typed.
bool IsAnswer(const QEvent& event) {
    if (!event.isInputEvent()) return false;
    const auto& key = static_cast<const QKeyEvent&>(event);
    return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter || key.modifiers() & Qt::AltModifier;
}

bool IsWriting(const QEvent& event) {
    return event.type() == QEvent::InputMethod ||
           (event.type() == QEvent::KeyPress && !static_cast<const QKeyEvent&>(event).text().isEmpty());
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

// All windows but the dialog and those that belong to it.
bool IsBehind(const QWidget& dialog, const QObject* frame) {
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto shown = std::ranges::find(windows, frame, &QWidget::windowHandle);
    if (!frame || shown == windows.end() || (*shown)->windowType() == Qt::Popup) return false;
    const QWidget* window = *shown;
    while (window && window != &dialog) window = OwnerOf(*window);
    return !window;
}

// Which text is being written there.
WrittenText TextIn(QObject* frame) {
    Window* const window = ShownIn(frame);
    return window ? WrittenText{frame, Send(window, WM_GETWRITTENTEXT)} : WrittenText();
}

// Whether a list or menu has come up over the place of a press that was made in the frame before. While menus are
// open, the first one is told of all presses, also of those in its inner ones.
bool IsUnder(const QWidget* popup, const QObject* frame, const QEvent& press) {
    return popup && static_cast<const QWindow*>(frame)->type() != Qt::Popup &&
           popup->geometry().contains(static_cast<const QMouseEvent&>(press).globalPosition().toPoint());
}

bool IsOpenModal(const QWidget* window) {
    return window && window->isVisible() && window->isModal();
}

// Null while another program is in front, and when it was a dialog that has just closed.
QWindow* WindowWithKeyboard() {
    QWindow* const focused = QGuiApplication::focusWindow();
    return focused && focused->isVisible() ? focused : nullptr;
}

// By the display's time.
DWORD TimeOf(const QEvent& event) {
    const auto stamp = event.isInputEvent() ? static_cast<const QInputEvent&>(event).timestamp() : 0;
    return stamp && ServerOfQt() ? static_cast<DWORD>(stamp) : DisplayTime();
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
        const bool mustWait = workers_.empty() ? !IsFree(frame, *event) : window && !window->enabled;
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
        lastPress_ = {press.globalPosition(), press.timestamp(), isNear && isSoon};
    }
    if (Window* worker = workers_.empty() ? nullptr : Find(workers_.back()))
        return TakesDuringWork(*worker, frame, event);
    const QWidget* const popup = IsPress(*event) ? QApplication::activePopupWidget() : nullptr;
    const bool isOnNumbers = popup && lastPress_.isSecond && popup->property(kTakesDigits).toBool();
    if (isOnNumbers && event->type() == QEvent::MouseButtonPress) return true;  // the double click itself follows it
    if (IsPress(*event) && static_cast<const QWindow*>(frame)->isVisible()) ForgetLanding();
    if (isOnNumbers) {
        frame = OwnerOf(*popup) ? OwnerOf(*popup)->windowHandle() : nullptr;
    } else if (!IsUnder(popup, frame, *event) && IsFree(frame, *event)) {
        if (IsPress(*event)) {
            keyboardGoesTo_ = nullptr;
            if (Dialog* const dialog = DialogOver(frame)) dialog->isTextLeft = true;
        }
        NoteWhereWorkIs(frame, *event);
        return false;
    }
    event->setAccepted(event->type() != QEvent::Close);
    Add(IsTyped(*event) ? frame : LandingBesidePopup(frame), *event);
    if (!isTurnAwaited_) GoOn();
    return true;
}

// Whether nothing has to come before an event, and it goes to where it has arrived.
bool InputQueue::IsFree(QObject* frame, const QEvent& event) {
    if (isTurnAwaited_ || !held_.empty() || ReceiverOf(frame, event) != frame) return false;
    const Dialog* const dialog = DialogOver(frame);
    if (!dialog) return true;
    return IsTyped(event) ? TakerOf(*dialog, event, TimeOf(event)) == Taker::Window
                          : dialog->window->windowHandle() == frame;
}

// The one that counts, when the frame is that or behind it.
InputQueue::Dialog* InputQueue::DialogOver(const QObject* frame) {
    const QWidget* const open = ModalDialog();
    const auto dialog = std::ranges::find(dialogs_, open, &Dialog::window);
    const bool isOver = open && (open->windowHandle() == frame || IsBehind(*open, frame));
    return isOver ? &*dialog : nullptr;
}

InputQueue::Taker InputQueue::TakerOf(const Dialog& dialog, const QEvent& event, DWORD time) {
    if (!dialog.isQuestion) return Taker::Window;
    const bool isSeen = !IsBefore(time, dialog.seen);
    if (!dialog.isOverText) return isSeen ? Taker::Window : Taker::Nobody;
    const bool isAnswer =
        IsEscape(event) || (IsAnswer(event) && !dialog.isTypedOn) || !IsBefore(time, dialog.typedUntil);
    return isSeen && isAnswer ? Taker::Window : dialog.isTextLeft ? Taker::Nobody : Taker::Text;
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

void InputQueue::Add(QObject* frame, const QEvent& event) {
    const QPointF place = HasPlace(event) ? static_cast<const QSinglePointEvent&>(event).globalPosition() : QPointF();
    held_.push_back({frame, std::unique_ptr<QEvent>(event.clone()), place, TimeOf(event)});
}

void InputQueue::PutFirst(QObject* frame, const QEvent& event) {
    Add(frame, event);
    std::rotate(held_.begin(), held_.end() - 1, held_.end());
    GoOn();
}

void InputQueue::WindowComes(QWidget* window) {
    std::erase_if(dialogs_, [&](const Dialog& each) {
        return !each.window || !each.window->isVisible() || each.window == window;
    });
    if (isTurnAwaited_) AwaitTurn();  // the event that it comes for may not be over before it has gone
    if (!IsDialog(*window)) return;
    if (!window->isModal()) return void(keyboardGoesTo_ = window->windowHandle());
    const DWORD latest = DisplayTime() + kPatience;
    Dialog dialog{window, latest, latest + kPause, kPause, IsQuestion(*window)};
    if (dialog.isQuestion) {
        const QWidget* const owner = OwnerOf(*window);
        QWindow* const below = owner ? owner->windowHandle() : nullptr;
        const bool isUsed = lastUsed_ == below;
        // Who works in another window, such as that of the search, writes nothing here. Who has just closed one may.
        const bool isElsewhere = !isUsed && lastUsed_ && lastUsed_->isVisible();
        const WrittenText text = isElsewhere ? WrittenText() : TextIn(below);
        if (!isUsed) dialog.pause = kUnseen;
        dialog.isOverText = text.number != 0;
        if (afterMessage_.empty()) text_ = text;
        for (Held& held : isWorkJustOver_ ? std::exchange(held_, {}) : std::deque<Held>()) {
            dialog.isTypedOn |= IsWriting(*held.event) && IsBefore(DisplayTime(), held.time + kPause);
            afterMessage_.push_back(std::move(held));
        }
    }
    dialogs_.push_back(dialog);
    // Qt drops what is typed for the windows behind a modal one, and so do desktops, until that one is there.
    if (!window->testAttribute(Qt::WA_DontShowOnScreen)) window->windowHandle()->setModality(Qt::NonModal);
}

void InputQueue::WindowIsPainted(const QObject* frame) {
    const auto dialog = std::ranges::find_if(dialogs_, [&](const Dialog& each) {
        return each.window && each.window->windowHandle() == frame && each.window->windowHandle()->isExposed();
    });
    if (dialog == dialogs_.end() || std::exchange(dialog->isPainted, true)) return;
    dialog->seen = DisplayTime() + 1;
    dialog->typedUntil = dialog->seen + dialog->pause;
    dialog->window->activateWindow();  // no window manager may run
}

void InputQueue::LookAtAll() {
    for (Dialog& each : dialogs_) {
        each.isPainted = true;
        each.seen = each.typedUntil = DisplayTime();
    }
}

QWidget* InputQueue::ModalDialog() const {
    for (auto each = dialogs_.rbegin(); each != dialogs_.rend(); ++each) {
        const Window* window = IsOpenModal(each->window) ? ShownIn(each->window->windowHandle()) : nullptr;
        if (IsOpenModal(each->window) && (!window || window->enabled)) return each->window;
    }
    return nullptr;
}

// Window managers and clicks without one give it to a window behind a dialog, too.
void InputQueue::KeyboardIsIn(const QWindow* frame) {
    withoutKeyboard_ = nullptr;
    if (frame == keyboardGoesTo_) keyboardGoesTo_ = nullptr;
    QWidget* const dialog = ModalDialog();
    if (dialog && IsBehind(*dialog, frame)) dialog->activateWindow();
}

void InputQueue::BeginWork(HWND window) {
    workers_.push_back(window);
    workerCame_ = GetTickCount();
}

void InputQueue::EndWork(HWND window) {
    std::erase(workers_, window);
    isWorkJustOver_ = workers_.empty() && !held_.empty();
    GoOn();
}

// ---- What is handed on

void InputQueue::GoOn() {
    if (!IsEmpty()) AwaitTurn();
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
    TakeUpAgain();
    while (!held_.empty() && IsKeptFromWindow(held_.front())) held_.pop_front();
    if (held_.empty()) return;
    Held& next = held_.front();
    QObject* const receiver = ReceiverOf(next.frame, *next.event);
    if (!CanReceive(next, receiver)) return;
    if (IsPress(*next.event)) ClosePopupsBeside(receiver);
    if (MenuLoop::IsEnding()) return;
    Held held = std::move(next);
    held_.pop_front();
    HandOn(std::move(held), receiver);
}

// The message has closed.
void InputQueue::TakeUpAgain() {
    if (afterMessage_.empty() || ModalDialog()) return;
    std::deque<Held> waited = std::exchange(afterMessage_, {});
    Window* const window = ShownIn(text_.frame);
    if (text_.number && !(window && Send(window, WM_GETWRITTENTEXT, static_cast<WPARAM>(text_.number)))) return;
    std::ranges::move(held_, std::back_inserter(waited));
    held_ = std::move(waited);
}

// Whether a dialog keeps an event from the window, for a text below it or for good.
bool InputQueue::IsKeptFromWindow(Held& held) {
    Dialog* const dialog = DialogOver(held.frame);
    if (!dialog) return false;
    const bool isTyped = IsTyped(*held.event), isPress = IsPress(*held.event);
    const Taker taker = isTyped                                        ? TakerOf(*dialog, *held.event, held.time)
                        : dialog->window->windowHandle() == held.frame ? Taker::Window
                                                                       : Taker::Nobody;
    dialog->isTextLeft |= isPress;
    if (taker == Taker::Window) return false;
    if (isPress) BringToFront(dialog->window);
    if (isPress || IsWriting(*held.event)) {
        dialog->isTypedOn |= !isPress;
        if (IsBefore(dialog->typedUntil, held.time + kPause)) dialog->typedUntil = held.time + kPause;
    }
    if (taker == Taker::Text) {
        held.frame = text_.frame;
        afterMessage_.push_back(std::move(held));
    }
    return true;
}

// Null when there is nobody any more, and for the desktop's own dialogs, which are no windows of this program.
QObject* InputQueue::ReceiverOf(QObject* frame, const QEvent& event) {
    if (!IsTyped(event)) return LandingBesidePopup(frame);
    if (const Dialog* dialog = DialogOver(frame))
        return dialog->window->testAttribute(Qt::WA_DontShowOnScreen) ? nullptr : dialog->window->windowHandle();
    if (keyboardGoesTo_ && keyboardGoesTo_->isVisible()) return keyboardGoesTo_;
    QWindow* const focused = WindowWithKeyboard();
    return frame && focused && !QApplication::activePopupWidget() ? focused : frame;
}

bool InputQueue::CanReceive(Held& held, const QObject* receiver) {
    const Window* window = ShownIn(receiver);
    if (!receiver) return true;
    if (window && !window->enabled) return false;  // EnableWindow goes on
    // Without any window that has it, a key goes where it was typed.
    const QWindow* focused = WindowWithKeyboard();
    const bool hasKeyboard =
        focused == receiver || (!focused && receiver == held.frame) || QApplication::activePopupWidget();
    if (hasKeyboard || HasPlace(*held.event) || receiver == withoutKeyboard_) return true;
    if (!held.awaitsKeyboardSince) held.awaitsKeyboardSince = GetTickCount();
    if (GetTickCount() - held.awaitsKeyboardSince > kPatience) withoutKeyboard_ = receiver;
    constexpr int kMilliseconds = 10;
    if (!std::exchange(isRetryPlanned_, true)) {
        QTimer::singleShot(kMilliseconds, qApp, [this] {
            isRetryPlanned_ = false;
            GoOn();
        });
    }
    return false;
}

// Lists, menus and messages belong to the window below them.
void InputQueue::NoteWhereWorkIs(QObject* frame, const QEvent& event) {
    auto* const window = qobject_cast<QWindow*>(frame);
    const bool isUse = IsPress(event) || event.type() == QEvent::KeyPress || event.type() == QEvent::InputMethod;
    const bool isMessage = std::ranges::any_of(dialogs_, [&](const Dialog& each) {
        return each.isQuestion && each.window && each.window->windowHandle() == frame;
    });
    if (isUse && !isMessage && window && window->type() != Qt::Popup) lastUsed_ = window;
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
    isWorkJustOver_ = false;
    NoteWhereWorkIs(receiver, *event);
    if (IsPress(*event)) TurnTo(receiver);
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
void InputQueue::TurnTo(QObject* frame) {
    const Window* window = ShownIn(frame);
    const QWindow* focused = QGuiApplication::focusWindow();
    const bool getsKeyboard = window && focused && focused != frame && !(window->exStyle & WS_EX_NOACTIVATE);
    keyboardGoesTo_ = getsKeyboard ? window->widget->windowHandle() : nullptr;
    if (getsKeyboard) window->widget->activateWindow();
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
