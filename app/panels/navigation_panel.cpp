#include "app/panels/navigation_panel.h"

#include <algorithm>
#include <utility>

#include "app/chrome/control_input.h"
#include "app/chrome/painter.h"
#include "app/chrome/sidebar.h"
#include "app/chrome/theme.h"
#include "app/shell/window/bands.h"
#include "platform/base/text.h"

namespace rireriredor::panels {
namespace {

constexpr int kListId = 1;
constexpr int kTextSize = 11, kGap = 6, kButtonHeight = 24, kLeastButtonWidth = 72, kButtonPadding = 20;

}  // namespace

NavigationPanel::NavigationPanel(std::vector<ListView::Column> columns, ListView::Options options)
    : ChildWindow(u"RirerIredorPanelWnd"), list_(std::move(columns), options) {
    list_.Create(Window(), kListId);
    PassOnShortcuts(list_.Window(), MainWindow());
}

void NavigationPanel::AddToSidebar(const char* icon, const std::u16string& title) {
    sidebarIndex_ = AppSidebar().AddPanel(icon, title, Window());
}

void NavigationPanel::TakeSidebarSlot(int32_t index) {
    AppSidebar().SetPanelWindow(sidebarIndex_ = index, Window());
}

bool NavigationPanel::IsActive() const {
    return AppSidebar().IsPanelActive(sidebarIndex_);
}

void NavigationPanel::Toggle() {
    if (IsActive()) {
        AppSidebar().ClosePanel(sidebarIndex_);
    } else {
        AppSidebar().ShowPanel(sidebarIndex_);
        MarkStale();
    }
    Relayout();
    InvalidateWindow();
}

void NavigationPanel::RefillIfStale() {
    if (IsActive() && std::exchange(stale_, false)) Fill();
}

void NavigationPanel::ShowRows(std::vector<PanelRow> rows) {
    if (rows != list_.Rows()) list_.SetRows(std::move(rows));
}

void NavigationPanel::AddButton(const std::u16string& text, std::function<void()> run) {
    buttons_.emplace_back(*this, text, std::move(run));
}

void NavigationPanel::EnableButtons(bool enabled) const {
    for (const PushButton& button : buttons_) button.Enable(enabled);
}

void NavigationPanel::Layout() {
    const Font font = ChromeFont(kTextSize, WindowDpi());
    const int gap = Scaled(kGap), top = buttons_.empty() ? 0 : Scaled(kButtonHeight) + 2 * gap;
    int x = gap;
    for (const PushButton& button : buttons_) {
        const int width = std::max(Scaled(kLeastButtonWidth), TextWidth(button.Text(), font) + Scaled(kButtonPadding));
        button.SetFont(font);
        button.Place({x, gap, x + width, gap + Scaled(kButtonHeight)});
        x += width + gap;
    }
    const RECT client = ClientRect();
    list_.SetColours(CurrentChromeColours().text, CurrentChromeColours().window);
    list_.Place({0, top, client.right, client.bottom}, kTextSize);
}

void NavigationPanel::Paint(const Painter& painter) {
    painter.Fill(ClientRect(), CurrentChromeColours().window);
}

}  // namespace rireriredor::panels
