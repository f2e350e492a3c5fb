/*
 * Writes measured times to standard error and tells whether diagnostics are wanted. Each switch is
 * an environment variable that is read once, at the first question, so setting it later has no
 * effect. A PhaseTimer measures from its own creation or last lap, while the startup lines measure
 * from the moment this file's statics were initialized.
 */
#include "app/shell/diagnostics.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "app/chrome/icon_cache.h"
#include "platform/base/system.h"

namespace rireriredor {
namespace {

bool IsTimingEnabled() {
    static const bool set = std::getenv("TR_OPEN_TIMING") != nullptr;
    return set;
}

const uint64_t programStart = base::MonotonicMilliseconds();

// `format` has to take a string and then an unsigned number, in this order, because nothing else
// is passed to it.
void Print(const char* format, const char* name, uint64_t since) {
    if (!IsTimingEnabled()) return;
    std::fprintf(stderr, format, name, static_cast<unsigned>(base::MonotonicMilliseconds() - since));
}

// The name is padded to `width` on the right. With their indent of 2 and width of 30, phases put
// their times at column 32 after the tag, and steps at 24, so the two form separate columns.
void PrintStart(const char* indent, int width, const char* name) {
    if (!IsTimingEnabled()) return;
    int icons = 0;
    double iconTime = 0;
    GetIconCacheStats(&icons, &iconTime);
    std::fprintf(stderr, "[start] %s%-*s %5u ms   (icons built %d, %ld ms)\n", indent, width, name,
                 static_cast<unsigned>(base::MonotonicMilliseconds() - programStart), icons, std::lround(iconTime));
}

}  // namespace

bool IsDiagEnabled() {
    static const bool set = std::getenv("TR_DIAG") != nullptr;
    return set;
}

// The lap starts together with the whole, so the first Lap gives the same time as Phase would.
PhaseTimer::PhaseTimer(const char* format) : format_(format), begin_(base::MonotonicMilliseconds()), lap_(begin_) {}

void PhaseTimer::Phase(const char* name) const {
    Print(format_, name, begin_);
}

void PhaseTimer::Lap(const char* name) {
    Print(format_, name, lap_);
    // The clock is read again after the line is written, so the time for writing it does not count
    // in the next lap.
    lap_ = base::MonotonicMilliseconds();
}

void StartupStep(const char* name) {
    PrintStart("", 24, name);
}

void StartupPhase(const char* name) {
    PrintStart("  ", 30, name);
}

}  // namespace rireriredor
