#include "app/shell/window/timers.h"

#include <deque>
#include <map>
#include <mutex>

#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

std::map<UINT_PTR, std::function<void()>> timers;
std::mutex laterLock;
std::deque<std::function<void()>> later;

}  // namespace

void StartTimer(TimerId id, UINT milliseconds, std::function<void()> tick) {
    timers[id] = std::move(tick);
    SetTimer(MainWindow(), id, milliseconds, nullptr);
}

void StopTimer(TimerId id) {
    if (timers.erase(id)) KillTimer(MainWindow(), id);
}

void OnTimerMessage(UINT_PTR id) {
    const auto timer = timers.find(id);
    if (timer == timers.end() || App().busyDocuments) return;
    const std::function<void()> tick = timer->second;  // it may stop its timer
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
    guard.unlock();
    work();
}

void RunWhatWaited() {
    const std::lock_guard guard(laterLock);
    for (size_t i = 0; i < later.size(); ++i) PostMessageW(MainWindow(), kRunLaterMessage, 0, 0);
}

void StopAllTimers() {
    while (!timers.empty()) StopTimer(static_cast<TimerId>(timers.begin()->first));
    const std::lock_guard guard(laterLock);
    later.clear();
}

}  // namespace rireriredor
