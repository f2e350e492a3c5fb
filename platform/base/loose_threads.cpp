/*
 * Runs work on detached threads and counts those still busy, so that a caller can ask whether any
 * is left.
 */
#include "platform/base/loose_threads.h"

#include <atomic>
#include <thread>
#include <utility>

namespace base {
namespace {

std::atomic<int> running = 0;

}  // namespace

void RunLoose(std::function<void()> work) {
    ++running;
    std::thread([work = std::move(work)]() mutable {
        work();
        // Destroys what the work holds before the count falls, so its destructors are done when
        // IsAnyLoose() turns false.
        work = {};
        --running;
    }).detach();
}

bool IsAnyLoose() {
    return running > 0;
}

}  // namespace base
