#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "app/annotwriters/records/tool_kinds.h"

// The name (/NM) of an annotation says which tool drew it, so that a checkmark is still a checkmark, and the two
// strokes of a cross still belong together, when the file is opened again: "FsCross-1f3a9c02-7" and "...-7+".
namespace rireriredor::tools {

std::u16string NewShapeName(ToolKind kind);
std::u16string SecondPartName(const std::u16string& name);

// The tool whose shapes have this name. Nothing for the names of other programs, and for a second part.
std::optional<ToolKind> KindOfName(std::u16string_view name);

}  // namespace rireriredor::tools
