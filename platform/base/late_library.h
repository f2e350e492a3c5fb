#pragma once

#include <atomic>

// Libraries that most documents never need, and that take longer to load than a page takes to draw. They are loaded
// when one of their functions is first called.

// Declares NAME in the current namespace, where it hides the library's own declaration and is called like it.
#define LATE_FUNCTION(LIBRARY, NAME)                        \
    constinit ::base::LateFunction<decltype(::NAME)> NAME { \
        LIBRARY, #NAME                                      \
    }

namespace base {

// Throws std::runtime_error when the library or the function is missing.
void* FindInLibrary(const char* library, const char* function);

template <class Function>
class LateFunction {
  public:
    constexpr LateFunction(const char* library, const char* name) : library_(library), name_(name) {}

    operator Function*() {
        if (!found_.load()) found_ = reinterpret_cast<Function*>(FindInLibrary(library_, name_));
        return found_;
    }

  private:
    const char *const library_, *const name_;
    std::atomic<Function*> found_ = nullptr;
};

}  // namespace base
