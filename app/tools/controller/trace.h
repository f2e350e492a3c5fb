#pragma once

namespace rireriredor::tools {

// A line for the file that TR_TOOLS_LOG names; nothing without one.
[[gnu::format(printf, 1, 2)]] void ToolsLog(const char* format, ...);

}  // namespace rireriredor::tools
