#pragma once

#include <optional>

#include "app/annotwriters/records/format_change.h"
#include "app/tools/format/panel/panel_controls.h"
#include "app/tools/format/panel_state.h"
#include "platform/ui/types.h"

namespace rireriredor::tools {

// Does to the state what a click on a control means, asking with a menu or a dialog where the control has one. Nothing
// when the user gave up, or typed what cannot be.
std::optional<FormatChange> UseControl(HWND panel, const PanelHit& hit, FormatPanelState& state);

}  // namespace rireriredor::tools
