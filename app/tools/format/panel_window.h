#pragma once

// The format panel in its band at the right of the pages.
namespace rireriredor::tools {

class FormatPanel;

void ShowFormatPanel(bool show);  // not when the user has closed it
void RefreshFormatPanel();        // after a change of the tool, its style or the selection
void PlaceFormatPanel();          // when the window was laid out
void RepaintFormatPanel();
void DestroyFormatPanel();
void ShowProperties();                   // also after the user has closed the panel
const FormatPanel* FormatPanelWindow();  // null until it was shown

}  // namespace rireriredor::tools
