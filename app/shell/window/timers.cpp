/*
 * Gives each timer a number and finds its function by it when the message arrives, and keeps a
 * locked queue for work handed over from other threads. The timer map has no lock and belongs to
 * the window thread. While busyDocuments is set, ticks are dropped but queued work is kept.
 */
#include "app/shell/window/timers.h"

#include <deque>
#include <map>
#include <mutex>
#include <utility>

#include "app/chrome/window_numbers.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

struct RunningTimer {
    uintptr_t* number;  // the timer's own
    std::function<void()> tick;
};
// The running timers by number. Static ones stop when the process ends, which is after static maps are gone.
std::map<uintptr_t, RunningTimer>& timers = *new std::map<uintptr_t, RunningTimer>;
std::mutex laterLock;
std::deque<std::function<void()>> later;

}  // namespace

void Timer::Start(uint32_t milliseconds, std::function<void()> tick) {
    static uintptr_t lastNumber = 0;
    // A running timer keeps its number, so SetTimer replaces it. After Stop a new number is drawn,
    // and a message still queued for the old one finds nothing.
    if (!number_) number_ = ++lastNumber;
    timers[number_] = {&number_, std::move(tick)};
    SetTimer(MainWindow(), number_, milliseconds, nullptr);
}

void Timer::Stop() {
    if (!number_) return;
    KillTimer(MainWindow(), number_);
    timers.erase(std::exchange(number_, 0));
}

void OnTimerMessage(uintptr_t number) {
    const auto timer = timers.find(number);
    if (timer == timers.end() || App().busyDocuments) return;
    const std::function<void()> tick = timer->second.tick;  // it may stop its timer
    tick();
}

void RunLater(std::function<void()> work) {
    const std::lock_guard guard(laterLock);
    later.push_back(std::move(work));
    PostMessageW(MainWindow(), kRunLaterMessage, 0, 0);
}

void OnRunLaterMessage() {
    std::unique_lock guard(laterLock);
    if (later.empty() || App().busyDocuments) return;
    const std::function<void()> work = std::move(later.front());
    later.pop_front();
    // The mutex isn't recursive, and work may call RunLater.
    guard.unlock();
    work();
}

void RunWhatWaited() {
    const std::lock_guard guard(laterLock);
    // Messages that came while busy are used up, so each waiting item needs a new one; surplus
    // ones find the queue empty.
    for (size_t i = 0; i < later.size(); ++i) PostMessageW(MainWindow(), kRunLaterMessage, 0, 0);
}

void StopAllTimers() {
    // Zeroing the owner's number makes a later Stop return early.
    for (const auto& [number, timer] : std::exchange(timers, {})) {
        KillTimer(MainWindow(), number);
        *timer.number = 0;
    }
    const std::lock_guard guard(laterLock);
    later.clear();
}

}  // namespace rireriredor
