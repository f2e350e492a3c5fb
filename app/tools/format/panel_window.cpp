#include "app/tools/format/panel_window.h"

#include <memory>
#include <utility>

#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/format/format_commands.h"
#include "app/tools/format/panel/format_panel.h"
#include "app/tools/gestures/text_shapes.h"

namespace rireriredor::tools {
namespace {

constexpr char kPanelBand[] = "format";

std::unique_ptr<FormatPanel> formatPanel;

void CreateFormatPanel() {
    formatPanel = std::make_unique<FormatPanel>();
    formatPanel->onChange = OnFormatCommand;
    formatPanel->onPress = CommitAndSelectText;  // a change is meant for the text that is being typed
}

}  // namespace

void ShowFormatPanel(bool show) {
    ToolController& tools = Controller();
    show = show && !tools.panelClosedByUser;
    if (std::exchange(tools.panelShown, show) == show) return;
    if (!formatPanel) CreateFormatPanel();
    PlaceFormatPanel();
}

void RefreshFormatPanel() {
    if (!formatPanel) return;
    FormatPanelState state;
    FillFormatPanelState(state);
    formatPanel->SetState(state);
}

void PlaceFormatPanel() {
    if (!formatPanel) return;
    const bool shown = Controller().panelShown;
    ReserveBand(kPanelBand, Side::Right, shown ? Scaled(FormatPanel::kWidth) : 0);
    formatPanel->SetDpi(WindowDpi());
    const RECT band = BandRect(kPanelBand);
    if (!shown || IsRectEmpty(&band)) return formatPanel->Hide();
    formatPanel->Place(band, ChildWindow::Order::Bottom);  // the File view covers it
}

void RepaintFormatPanel() {
    if (formatPanel) formatPanel->Repaint();
}

void DestroyFormatPanel() {
    formatPanel.reset();
}

void ShowProperties() {
    Controller().panelClosedByUser = false;
    ShowFormatPanel(true);
    RefreshFormatPanel();
}

const FormatPanel* FormatPanelWindow() {
    return formatPanel.get();
}

}  // namespace rireriredor::tools
