#pragma once

#include <cstdint>
#include <span>

#include "app/shell/services/service.h"
#include "app/view/page_text.h"

namespace rireriredor::tools {

enum class Markup : int32_t { Highlight, Underline, Strikethrough, Squiggly };
// Marks the lines of text that are selected; whether it did.
inline Service<bool(Markup kind, std::span<const SelectionRect> lines)> MarkupTextSelection;

}  // namespace rireriredor::tools
