#pragma once

#include "app/annotwriters/records/format_change.h"
#include "app/tools/format/panel_state.h"

// What becomes of a change in the format panel, whose state has the new values.
namespace rireriredor::tools {

// Applies the change to the style of the next shape, and in one undo step to the selected shape.
void OnFormatCommand(FormatChange change, int32_t value, const FormatPanelState& state);

// The kind of tool says which of the style's colours, widths and endings is meant.
void ApplyFormatChange(FormatChange change, ToolKind kind, const FormatPanelState& state, int32_t value,
                       ToolStyle& style);

}  // namespace rireriredor::tools
