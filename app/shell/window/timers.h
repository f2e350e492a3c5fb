#pragma once

#include <cstdint>
#include <functional>

#include "app/chrome/window_numbers.h"

namespace rireriredor {

// Calls `tick` again and again on the thread of the windows, until StopTimer or the end of the main window. Starting a
// timer that runs begins it anew.
void StartTimer(TimerId id, uint32_t milliseconds, std::function<void()> tick);
void StopTimer(TimerId id);

// From any thread: `work` runs on the thread of the windows when the present message is done with. What still waits at
// the end of the main window is dropped.
void RunLater(std::function<void()> work);

// For the main window.
void OnTimerMessage(uintptr_t id);
void OnRunLaterMessage();
void RunWhatWaited();  // for DocumentIsBusy
void StopAllTimers();

}  // namespace rireriredor
