#pragma once

#include <cstdint>
#include <functional>

namespace rireriredor {

// Calls a function again and again on the thread of the windows, until it is stopped, its owner goes or the main window
// ends.
class Timer {
  public:
    Timer() = default;
    ~Timer() { Stop(); }
    Timer(const Timer&) = delete;
    Timer& operator=(const Timer&) = delete;

    void Start(uint32_t milliseconds, std::function<void()> tick);  // anew when it runs
    void Stop();

  private:
    uintptr_t number_ = 0;  // while it runs
};

// Runs `work` on the thread of the windows when the present message is done with. Any thread may call it. What still
// waits at the end of the main window is dropped.
void RunLater(std::function<void()> work);

// The main window calls the following functions.
void OnTimerMessage(uintptr_t number);
void OnRunLaterMessage();
void RunWhatWaited();  // for DocumentIsBusy
void StopAllTimers();

}  // namespace rireriredor
