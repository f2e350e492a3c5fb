#include "app/shell/diagnostics.h"

#include <cstdio>
#include <cstdlib>

#include "platform/base/system.h"

namespace rireriredor {
namespace {

bool IsTimingEnabled() {
    static const bool set = std::getenv("TR_OPEN_TIMING") != nullptr;
    return set;
}

const uint64_t programStart = base::MonotonicMilliseconds();

void Print(const char* format, const char* name, uint64_t since) {
    if (!IsTimingEnabled()) return;
    std::fprintf(stderr, format, name, static_cast<unsigned>(base::MonotonicMilliseconds() - since));
}

}  // namespace

bool IsDiagEnabled() {
    static const bool set = std::getenv("TR_DIAG") != nullptr;
    return set;
}

PhaseTimer::PhaseTimer(const char* format) : format_(format), begin_(base::MonotonicMilliseconds()), lap_(begin_) {}

void PhaseTimer::Phase(const char* name) const {
    Print(format_, name, begin_);
}

void PhaseTimer::Lap(const char* name) {
    Print(format_, name, lap_);
    lap_ = base::MonotonicMilliseconds();
}

void StartupPhase(const char* name) {
    Print("[start]   %-30s %5u ms\n", name, programStart);
}

}  // namespace rireriredor
