/*
 * Runs a Windows message queue with its timers on top of Qt's event loop. Posted messages wait in
 * a queue under a lock, and one Qt event wakes the loop for them; Next hands them out before
 * timers, and WM_QUIT once the queue is empty. While a menu or dialog runs a loop of Qt's, Next
 * gets no turn, so the wake and timer events dispatch what waits themselves. The Windows functions
 * at the end forward to the current MessageLoop and fail or do nothing without one.
 */
#include "platform/ui/windows/message_loop.h"

#include <QApplication>
#include <QThread>
#include <QTimerEvent>
#include <atomic>
#include <chrono>

#include "platform/ui/windows/held_input.h"
#include "platform/ui/windows/window_object.h"

namespace desktop {
namespace {

std::atomic<MessageLoop*> current{nullptr};
std::mutex currentLock;  // so that a worker's last message does not meet the end of the session
const QEvent::Type kWake = static_cast<QEvent::Type>(QEvent::registerEventType());

}  // namespace

// While this is not 0, GetTickCount returns it instead of the clock.
std::atomic<DWORD> ticksByHand = 0;

MessageLoop* MessageLoop::Current() {
    return current;
}

MessageLoop::MessageLoop() {
    current = this;
}

// PostMessageW holds the same lock from looking up the loop until its message is queued. So a
// worker either finishes with a live loop or finds none and gets FALSE.
MessageLoop::~MessageLoop() {
    std::lock_guard guard(currentLock);
    current = nullptr;
}

void MessageLoop::Post(const MSG& message) {
    std::lock_guard guard(lock_);
    posted_.push_back(message);
    WakeUp();
}

void MessageLoop::PutBack(const MSG& message) {
    std::lock_guard guard(lock_);
    // Goes to the front, so that the next call takes the same message again.
    posted_.push_front(message);
}

// Wakes the loop up. Called with lock_ held.
void MessageLoop::WakeUp() {
    // One wake event stands for any number of messages: ten posts before the loop runs add one
    // event to Qt's queue.
    if (wakePosted_) return;
    wakePosted_ = true;
    QCoreApplication::postEvent(this, new QEvent(kWake));
}

void MessageLoop::Quit(int exitCode) {
    std::lock_guard guard(lock_);
    // A flag and not a queued message, so that what is already posted is handled first.
    quit_ = true;
    exitCode_ = exitCode;
    WakeUp();
}

bool MessageLoop::TakePosted(MSG& message) {
    std::lock_guard guard(lock_);
    if (posted_.empty()) {
        if (!quit_) return false;
        // Cleared so that WM_QUIT is handed out once for each Quit. Loops that are not the
        // outermost call Quit again to pass it on.
        quit_ = false;
        message = {};
        message.message = WM_QUIT;
        message.wParam = static_cast<WPARAM>(exitCode_);
        return true;
    }
    message = posted_.front();
    posted_.pop_front();
    // The handler of this message may open a menu or a dialog with a loop of Qt's, which has to hear of the other
    // messages.
    if (!posted_.empty() || quit_) WakeUp();
    return true;
}

// Takes the timer that waits longest: on a slow machine the first of them can be due again at each call.
bool MessageLoop::TakeTimer(MSG& message) {
    Timer* next = nullptr;
    for (auto& [key, timer] : timers_) {
        // dueSince is a running number, not a time, and 0 means not due. Of two timers with 7 and
        // 5, the one with 5 goes first.
        if (timer.dueSince && (!next || timer.dueSince < next->dueSince)) next = &timer;
    }
    if (!next) return false;
    next->dueSince = 0;
    message = {};
    message.hwnd = next->window;
    message.message = WM_TIMER;
    message.wParam = next->id;
    message.lParam = reinterpret_cast<LPARAM>(next->procedure);
    message.time = GetTickCount();
    return true;
}

bool MessageLoop::Next(MSG& message, bool wait, const bool& done) {
    const int outerLevel = ownLevel_;
    ++depth_;
    bool found = false;
    for (;;) {
        if ((found = TakePosted(message))) break;
        // A window procedure further up the stack may still use what would be deleted here, so
        // this waits until none is running.
        if (!InWindowProcedure()) {
            ClearGraves();
            // processEvents alone leaves objects given to deleteLater waiting, so they are deleted
            // here, and only by the outermost Next.
            if (depth_ == 1) QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
        // Remembers at which level this loop pumps, for InForeignLoop. Set anew each round, since
        // the end of a round restores the outer value.
        ownLevel_ = QThread::currentThread()->loopLevel();
        QCoreApplication::processEvents(QEventLoop::AllEvents);
        if (done || (found = TakePosted(message)) || (found = TakeTimer(message)) || !wait) break;
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        ownLevel_ = outerLevel;
        // An event handled during the wait may have set done. Another round would first take a
        // posted message that the caller no longer wants.
        if (done) break;
    }
    ownLevel_ = outerLevel;
    --depth_;
    return found;
}

void MessageLoop::RunUntil(const bool& done) {
    MSG message;
    while (!done && Next(message, true, done)) {
        if (message.message == WM_QUIT) {
            // The loop outside this one has to end too, so the quit is raised again for it.
            Quit(static_cast<int>(message.wParam));
            return;
        }
        DispatchMessageW(&message);
    }
}

bool MessageLoop::InForeignLoop() const {
    // Each exec of Qt's adds one level. If Next pumps at level 0 and a handler opens a menu with
    // exec, the level is 1 and the loop is foreign.
    return QThread::currentThread()->loopLevel() != ownLevel_;
}

bool MessageLoop::event(QEvent* event) {
    if (event->type() != kWake) return QObject::event(event);
    {
        std::lock_guard guard(lock_);
        // Cleared before dispatching, so that a message posted by a handler wakes the loop again.
        wakePosted_ = false;
    }
    if (InForeignLoop()) DispatchWaiting();
    return true;
}

void MessageLoop::DispatchWaiting() {
    size_t count;
    {
        std::lock_guard guard(lock_);
        // Only what is waiting now is dispatched in this pass; messages that handlers post
        // meanwhile can't keep it going forever.
        count = posted_.size();
        // A program that quits takes its open menus and dialogs along.
        if (count == 0 && quit_) {
            QWidget* open = QApplication::activePopupWidget();
            if (!open) open = Input().ModalDialog();
            // Queued, so that the close runs after lock_ is released; its handlers may post
            // messages. quit_ stays set, and Next delivers WM_QUIT when it has its turn again.
            if (open)
                QMetaObject::invokeMethod(
                    open, [open] { open->close(); }, Qt::QueuedConnection);
            return;
        }
    }
    DispatchPosted(count);
    MSG message;
    while (TakeTimer(message)) DispatchMessageW(&message);
}

void MessageLoop::DispatchPosted(size_t count) {
    MSG message;
    for (; count > 0 && TakePosted(message); --count) {
        // An inner loop in a handler may have emptied the queue before the count is used up, and
        // then WM_QUIT can turn up here. It is kept for the program's own loop.
        if (message.message == WM_QUIT) return Quit(static_cast<int>(message.wParam));
        DispatchMessageW(&message);
    }
}

void MessageLoop::timerEvent(QTimerEvent* event) {
    auto found = timers_.find(event->timerId());
    if (found == timers_.end()) return;
    // A timer that fires again before its message is taken keeps its number: it yields one
    // WM_TIMER and doesn't lose its place.
    if (!found->second.dueSince) found->second.dueSince = ++timersFallenDue_;
    if (InForeignLoop()) DispatchWaiting();
}

UINT_PTR MessageLoop::StartTimer(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC procedure) {
    // For a window, the same id replaces the running timer. Without one the given id is ignored,
    // and the caller needs the returned id to stop the timer.
    if (window) {
        StopTimer(window, id);
    } else {
        id = nextTimer_++;
    }
    // 0 becomes 10 ms, and the upper limit keeps the value positive as an int.
    const int interval = static_cast<int>(std::clamp<UINT>(milliseconds, 10, 0x7FFFFFFF));
    // Steps of an animation have to come evenly; a coarse timer may be 5 % off.
    const int key = startTimer(interval, interval < 100 ? Qt::PreciseTimer : Qt::CoarseTimer);
    timers_[key] = {window, id, procedure};
    return id;
}

bool MessageLoop::StopTimer(HWND window, UINT_PTR id) {
    for (auto timer = timers_.begin(); timer != timers_.end(); ++timer) {
        if (timer->second.window != window || timer->second.id != id) continue;
        killTimer(timer->first);
        // Whether the timer is due is kept in its entry, so a tick not yet taken vanishes with it.
        timers_.erase(timer);
        return true;
    }
    return false;
}

// Stops every timer of the window. Messages already posted to it stay in the queue.
void MessageLoop::Forget(HWND window) {
    for (auto timer = timers_.begin(); timer != timers_.end();) {
        if (timer->second.window == window) {
            killTimer(timer->first);
            timer = timers_.erase(timer);
        } else {
            ++timer;
        }
    }
}

}  // namespace desktop

using desktop::MessageLoop;

DWORD GetTickCount() {
    using namespace std::chrono;
    if (desktop::ticksByHand) return desktop::ticksByHand;
    // Cut to 32 bits, the count wraps after about 49.7 days. Compare times by unsigned
    // subtraction.
    return static_cast<DWORD>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

BOOL PostMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    std::lock_guard guard(desktop::currentLock);
    MessageLoop* loop = MessageLoop::Current();
    if (!loop) return FALSE;
    loop->Post({window, message, wParam, lParam, GetTickCount(), {}});
    return TRUE;
}

void PostQuitMessage(int exitCode) {
    if (MessageLoop* loop = MessageLoop::Current()) loop->Quit(exitCode);
}

int GetMessageW(MSG* message, HWND, UINT, UINT) {
    MessageLoop* loop = MessageLoop::Current();
    if (!loop) return -1;
    loop->Next(*message, true);
    // 0 for WM_QUIT ends the usual while loop. The window and the message range are ignored, so
    // messages for all windows come out.
    return message->message != WM_QUIT;
}

BOOL PeekMessageW(MSG* message, HWND, UINT, UINT, UINT remove) {
    MessageLoop* loop = MessageLoop::Current();
    if (!loop || !loop->Next(*message, false)) return FALSE;
    if (!(remove & PM_REMOVE)) loop->PutBack(*message);
    return TRUE;
}

BOOL TranslateMessage(const MSG*) {
    // No WM_CHAR is made here; programs can keep the usual call in their loops.
    return FALSE;
}

LRESULT DispatchMessageW(const MSG* message) {
    // A timer with a procedure calls it directly, and the window gets no WM_TIMER.
    if (message->message == WM_TIMER && message->lParam) {
        auto procedure = reinterpret_cast<TIMERPROC>(message->lParam);
        desktop::Outlive([&] { procedure(message->hwnd, WM_TIMER, message->wParam, message->time); });
        return 0;
    }
    return SendMessageW(message->hwnd, message->message, message->wParam, message->lParam);
}

UINT_PTR SetTimer(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC procedure) {
    MessageLoop* loop = MessageLoop::Current();
    return loop ? loop->StartTimer(window, id, milliseconds, procedure) : 0;
}

BOOL KillTimer(HWND window, UINT_PTR id) {
    MessageLoop* loop = MessageLoop::Current();
    return loop && loop->StopTimer(window, id);
}
