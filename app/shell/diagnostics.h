#pragma once

#include <cstdint>

namespace rireriredor {

bool IsDiagEnabled();  // TR_DIAG: counters in the window title

// Lines about how long things took, on standard error while TR_OPEN_TIMING is set.
class PhaseTimer {
  public:
    // printf's format of a line: the name of the phase and the milliseconds.
    explicit PhaseTimer(const char* format);
    void Phase(const char* name) const;  // since the beginning
    void Lap(const char* name);          // since the last lap

  private:
    const char* format_;
    uint64_t begin_, lap_;
};

// Tells the time since the program began: of a step of the start, and of a phase within one.
void StartupStep(const char* name);
void StartupPhase(const char* name);

}  // namespace rireriredor
