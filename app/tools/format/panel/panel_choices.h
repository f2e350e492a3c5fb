#pragma once

#include <optional>

#include "app/annotwriters/records/format_change.h"
#include "app/tools/format/panel/panel_controls.h"
#include "app/tools/format/panel_state.h"

namespace rireriredor::tools {

// Does to the state what a click on a control means, asking with a menu or a dialog where the control has one. Nothing
// when the user gave up, or typed what cannot be. The menu's place is in the main window.
// After a double click a number is typed, where the control takes one.
std::optional<FormatChange> UseControl(const PanelHit& hit, POINT menuAt, bool isDoubleClick, FormatPanelState& state);

// How many units a centimetre or an inch on the page stands for.
std::u16string ScaleText(const FormatPanelState& state);

}  // namespace rireriredor::tools
