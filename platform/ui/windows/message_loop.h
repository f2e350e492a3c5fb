#pragma once

// The queue of posted messages and timers on top of Qt's event loop. Private to the window layer.

#include <QObject>
#include <atomic>
#include <deque>
#include <map>
#include <mutex>

#include "platform/ui/window.h"

namespace desktop {

extern std::atomic<DWORD> ticksByHand;  // for tests, in place of the clock; 0: it runs

// Our own loops take one message after another (Next). While a loop of Qt's runs instead, for a menu or one of the
// desktop's dialogs, the messages are dispatched from its events.
class MessageLoop final : public QObject {
  public:
    static MessageLoop* Current();  // null without a session
    MessageLoop();
    ~MessageLoop() override;

    void Post(const MSG& message);  // from any thread
    void Quit(int exitCode);
    // The next message; without one it handles Qt's events, and waits for more when asked to. False when there was
    // none, or when what it handled has led to `done`.
    bool Next(MSG& message, bool wait, const bool& done = kNever);
    void PutBack(const MSG& message);
    // Runs until `done` or until the program quits, which the loop around this one will hear of too.
    void RunUntil(const bool& done);

    UINT_PTR StartTimer(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC procedure);
    bool StopTimer(HWND window, UINT_PTR id);
    void Forget(HWND window);  // its timers

  protected:
    bool event(QEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

  private:
    static constexpr bool kNever = false;
    struct Timer {
        HWND window;
        UINT_PTR id;
        TIMERPROC procedure;
        uint64_t dueSince = 0;  // the order in which they fell due; 0 for not yet
    };
    bool TakePosted(MSG& message);
    bool TakeTimer(MSG& message);
    void WakeUp();
    bool InForeignLoop() const;
    void DispatchWaiting();
    void DispatchPosted(size_t count);

    std::mutex lock_;
    std::deque<MSG> posted_;
    bool wakePosted_ = false;
    bool quit_ = false;
    int exitCode_ = 0;
    std::map<int, Timer> timers_;  // by Qt's id
    UINT_PTR nextTimer_ = 0x10000;
    uint64_t timersFallenDue_ = 0;
    int ownLevel_ = -1;  // Qt's loop level while one of our loops handles its events
    int depth_ = 0;
};

// Deletes something when no window procedure is running any more.
void Bury(std::unique_ptr<class Window> window);
void ClearGraves();
bool InWindowProcedure();

}  // namespace desktop
