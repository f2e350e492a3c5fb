#include "app/tools/controller/trace.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>

namespace rireriredor::tools {

void ToolsLog(const char* format, ...) {
    static const char* const path = std::getenv("TR_TOOLS_LOG");
    static FILE* const file = path && *path ? std::fopen(path, "ae") : nullptr;
    if (!file) return;
    va_list arguments;
    va_start(arguments, format);
    std::vfprintf(file, format, arguments);
    va_end(arguments);
    std::fputc('\n', file);
    std::fflush(file);
}

}  // namespace rireriredor::tools
