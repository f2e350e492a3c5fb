/*
 * Owns the one format panel and fits it into the band at the right of the pages. Whether it is
 * wanted stands in the flags of the controller, and PlaceFormatPanel reads these together with the
 * room there is, so a change of the flags shows only once the panel is placed again. The panel is
 * created by the first ShowFormatPanel that changes the shown flag; until then placing, refreshing
 * and repainting do nothing.
 */
#include "app/tools/format/panel_window.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/format/format_commands.h"
#include "app/tools/format/panel/format_panel.h"

namespace rireriredor::tools {
namespace {

constexpr char kPanelBand[] = "format";

std::unique_ptr<FormatPanel> formatPanel;

// Whether there is room for the panel: the pages beside it have to stay readable, and in a narrow window it comes only
// when it is asked for.
bool HasRoom() {
    constexpr int kLeastOfPages = 290;
    const RECT pages = DocumentAreaWithScrollBars(), band = BandRect(kPanelBand);
    // Pages and band are added up, so the answer is the same whether the band is reserved or not.
    // With the pages alone, showing the panel could take away the very room it was granted.
    const int width = pages.right - pages.left + band.right - band.left;
    return width >= Scaled(FormatPanel::kWidth + kLeastOfPages);
}

void CreateFormatPanel() {
    formatPanel = std::make_unique<FormatPanel>();
    formatPanel->onChange = OnFormatCommand;
}

}  // namespace

void ShowFormatPanel(bool show) {
    ToolController& tools = Controller();
    show = show && !tools.panelClosedByUser;
    if (!show) tools.panelAskedFor = false;
    if (std::exchange(tools.panelShown, show) == show) return;
    if (!formatPanel) CreateFormatPanel();
    if (show) return PlaceFormatPanel();
    // The flag is read again when this runs, as the panel may have been shown anew in the
    // meantime.
    AfterClick([] {
        if (!Controller().panelShown) PlaceFormatPanel();
    });
}

void RefreshFormatPanel() {
    if (!formatPanel) return;
    FormatPanelState state;
    FillFormatPanelState(state);
    formatPanel->SetState(state);
}

void PlaceFormatPanel() {
    if (!formatPanel) return;
    const ToolController& tools = Controller();
    const bool shown = tools.panelShown, hasRoom = HasRoom();
    // Reserved before the rectangle is read below, which depends on it. A width of 0 gives the
    // room back to the pages.
    ReserveBand(kPanelBand, Side::Right, shown && hasRoom ? Scaled(FormatPanel::kWidth) : 0);
    formatPanel->SetDpi(WindowDpi());
    RECT band = BandRect(kPanelBand);
    if (shown && !hasRoom && tools.panelAskedFor) {  // over the pages, which stay where they are
        band = DocumentArea();
        band.left = std::max(band.left, band.right - Scaled(FormatPanel::kWidth));
    }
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
    // Both flags come first: ShowFormatPanel would refuse while the first is set. It also returns
    // early when the panel already counts as shown, so the placing is repeated here to let a
    // narrow window show it over the pages.
    Controller().panelClosedByUser = false;
    Controller().panelAskedFor = true;
    ShowFormatPanel(true);
    PlaceFormatPanel();
    RefreshFormatPanel();
}

const FormatPanel* FormatPanelWindow() {
    return formatPanel.get();
}

}  // namespace rireriredor::tools
