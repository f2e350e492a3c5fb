/*
 * Appends printf-style lines to a file named by an environment variable, and does nothing when
 * that is unset or empty.
 */
#include "app/shell/trace_log.h"

#include <cstdarg>
#include <cstdlib>

namespace rireriredor {

TraceLog::TraceLog(const char* variable) {
    // Mode "a" keeps what earlier runs wrote.
    if (const char* path = std::getenv(variable); path && *path) file_ = std::fopen(path, "ae");
}

void TraceLog::operator()(const char* format, ...) const {
    if (!file_) return;
    va_list arguments;
    va_start(arguments, format);
    std::vfprintf(file_, format, arguments);
    va_end(arguments);
    std::fputc('\n', file_);
    // Flushed after each line, so that it survives a crash right after.
    std::fflush(file_);
}

}  // namespace rireriredor
