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

constexpr int kListId = 1, kFirstButtonId = 2;
constexpr int kTextSize = 11, kGap = 6, kButtonHeight = 24, kLeastButtonWidth = 72, kButtonPadding = 20;

}  // namespace

NavigationPanel::NavigationPanel(std::vector<ListView::Column> columns, ListView::Options options)
    : ChildWindow(u"RirerIredorPanelWnd"), list_(std::move(columns), options) {
    list_.Create(Window(), kListId);
    PassOnShortcuts(list_.Window(), MainWindow());
}

void NavigationPanel::AddToSidebar(const char* icon, const std::u16string& title, int width) {
    sidebarIndex_ = AppSidebar().AddPanel(icon, title, Window());
    AppSidebar().SetPanelWidth(sidebarIndex_, width);
}

void NavigationPanel::TakeSidebarSlot(int32_t index, int width) {
    AppSidebar().SetPanelWindow(sidebarIndex_ = index, Window());
    AppSidebar().SetPanelWidth(index, width);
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

void NavigationPanel::AddButton(const std::u16string& text, std::function<void()> run) {
    const HWND button =
        CreateWindowExW(0, u"BUTTON", text.c_str(), WS_CHILD | WS_VISIBLE | WS_TABSTOP, 0, 0, 0, 0, Window(),
                        MenuId(kFirstButtonId + static_cast<int>(buttons_.size())), nullptr, nullptr);
    PassOnShortcuts(button, MainWindow());
    buttons_.push_back({button, text, std::move(run)});
}

void NavigationPanel::EnableButtons(bool enabled) const {
    for (const Button& button : buttons_) EnableWindow(button.window, enabled);
}

void NavigationPanel::Layout() {
    const HFONT font = ChromeFont(kTextSize, WindowDpi());
    const auto place = [font](HWND control, int x, int y, int width, int height) {
        SendMessageW(control, WM_SETFONT, reinterpret_cast<WPARAM>(font), 1);
        MoveWindow(control, x, y, std::max(width, 1), std::max(height, 1), 1);
    };
    const int gap = Scaled(kGap), top = buttons_.empty() ? 0 : Scaled(kButtonHeight) + 2 * gap;
    int x = gap;
    for (const Button& button : buttons_) {
        const int width = std::max(Scaled(kLeastButtonWidth), TextWidth(button.text, font) + Scaled(kButtonPadding));
        place(button.window, x, gap, width, Scaled(kButtonHeight));
        x += width + gap;
    }
    const RECT client = ClientRect();
    place(list_.Window(), 0, top, client.right, client.bottom - top);
}

void NavigationPanel::Paint(HDC dc) {
    Painter(dc, WindowDpi()).Fill(ClientRect(), BasePalette().background);
}

std::optional<LRESULT> NavigationPanel::OnMessage(UINT message, WPARAM, LPARAM lParam) {
    if (message == WM_SIZE) Layout();
    if (message == WM_SETFOCUS) SetFocus(list_.Window());
    for (const Button& button : buttons_) {
        if (message == WM_COMMAND && button.window == reinterpret_cast<HWND>(lParam)) button.run();
    }
    return std::nullopt;
}

}  // namespace rireriredor::panels
