#pragma once

#include <cstdint>
#include <stdexcept>

namespace tavro {

// Told how far an import or a save has come. A negative answer stops it.
struct ProgressCallbacks {
    void* userData = nullptr;
    int32_t (*onStart)(void* userData, int32_t current, int32_t total) = nullptr;
    int32_t (*onStep)(void* userData, int32_t page) = nullptr;
};

// False when the work is to stop.
inline bool InvokeProgress(const ProgressCallbacks& progress, int32_t current, int32_t total) {
    return !progress.onStart || progress.onStart(progress.userData, current, total) >= 0;
}
inline bool InvokeProgressStep(const ProgressCallbacks& progress, int32_t page) {
    return !progress.onStep || progress.onStep(progress.userData, page) >= 0;
}

class ProgressCanceled : public std::runtime_error {
  public:
    ProgressCanceled() : std::runtime_error("write canceled by progress callback") {}
};

}  // namespace tavro
