#pragma once

#include "app/shell/trace_log.h"

namespace rireriredor::tools {

inline const TraceLog ToolsLog("TR_TOOLS_LOG");

}  // namespace rireriredor::tools
