/*
 * Provides what the sidebar panels share: a list with optional buttons above it, a place in the
 * sidebar, and filling on demand. MarkStale() only sets a flag; RefillIfStale() calls the derived
 * Fill() once the panel is active. Fill() in turn hands its result to ShowRows() or
 * ShowSentence().
 */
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
constexpr int kAroundSentence = 16;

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
        // The rows are not filled here but by the next RefillIfStale().
        MarkStale();
    }
    Relayout();
    InvalidateWindow();
}

void NavigationPanel::RefillIfStale() {
    // The order matters: a hidden panel keeps its flag for later. The flag is cleared before
    // Fill(), so a mark set during the filling is not lost.
    if (IsActive() && std::exchange(stale_, false)) Fill();
}

Font NavigationPanel::RowFont() {
    return ChromeFont(kTextSize, WindowDpi());
}

std::vector<std::u16string> NavigationPanel::Wrapped(std::u16string_view text, int room, size_t indent) {
    const Font font = RowFont();
    std::vector<std::u16string> lines;
    while (!text.empty()) {
        // Each word but the first carries the blank before it, so "No document is" gives "No", "
        // document" and " is".
        const std::u16string_view word = text.substr(0, text.find(u' ', 1));
        // A line of blanks alone is still waiting for its first word, which keeps the indentation
        // of "    Signer" with its word. A word wider than the room gets a line of its own and is
        // not broken.
        const bool isFirst = lines.empty() || lines.back().find_first_not_of(u' ') == std::u16string::npos;
        if (lines.empty()) {
            lines.emplace_back(word);
        } else if (isFirst || TextWidth(lines.back() + std::u16string(word), font) <= room) {
            lines.back() += word;
        } else {
            lines.push_back(std::u16string(indent, u' ') + std::u16string(word.substr(1)));
        }
        text.remove_prefix(word.size());
    }
    return lines;
}

void NavigationPanel::ShowRows(std::vector<PanelRow> rows) {
    if (rows != list_.Rows()) list_.SetRows(std::move(rows));
}

void NavigationPanel::ShowSentence(std::u16string_view text) {
    std::vector<PanelRow> rows;
    for (std::u16string& line : Wrapped(text, ClientRect().right - Scaled(kAroundSentence)))
        rows.push_back({std::move(line)});
    ShowRows(std::move(rows));
    // In a list with ticks the sentence would otherwise look like something to switch.
    for (size_t row = 0; row < list_.Rows().size(); ++row) list_.RemoveTickBox(static_cast<int>(row));
}

void NavigationPanel::AddButton(const std::u16string& text, std::function<void()> run) {
    // A deque leaves the buttons already made where they are when it grows.
    buttons_.emplace_back(*this, text, std::move(run));
}

void NavigationPanel::EnableButtons(bool enabled) const {
    for (const PushButton& button : buttons_) button.Enable(enabled);
}

void NavigationPanel::Layout() {
    const Font font = RowFont();
    // At 96 dpi a row of buttons takes 24 + 2 * 6 = 36 pixels; without buttons the list starts at
    // the top.
    const int gap = Scaled(kGap), top = buttons_.empty() ? 0 : Scaled(kButtonHeight) + 2 * gap;
    int x = gap;
    for (const PushButton& button : buttons_) {
        const int width = std::max(Scaled(kLeastButtonWidth), TextWidth(button.Text(), font) + Scaled(kButtonPadding));
        button.SetFont(font);
        button.Place({x, gap, x + width, gap + Scaled(kButtonHeight)});
        x += width + gap;
    }
    const RECT client = ClientRect();
    // Colours are set here because a change of theme reaches the panels through Layout().
    list_.SetColours(CurrentChromeColours().text, CurrentChromeColours().window);
    list_.Place({0, top, client.right, client.bottom}, kTextSize);
}

void NavigationPanel::Paint(const Painter& painter) {
    painter.Fill(ClientRect(), CurrentChromeColours().window);
}

}  // namespace rireriredor::panels
