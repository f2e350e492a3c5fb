/*
 * Puts a small bar near the foot of the document area in full screen and turns clicks on it into
 * page and zoom steps. The table kItems drives it: ItemRect() lays the entries out from left to
 * right, and hit testing, clicks and painting use the same indexes. No flag holds the mode:
 * leaving it and following the window both ask IsShown().
 */
#include "app/reading_aids/reading/read_mode.h"

#include "app/chrome/icon_cache.h"
#include "app/chrome/theme.h"
#include "app/reading_aids/view_font.h"
#include "app/shell/package.h"
#include "platform/base/text.h"

namespace rireriredor::reading_aids {
namespace {

constexpr int kHeight = 40, kPadding = 6, kGap = 2, kAboveBottom = 24, kIcon = 20;

// What stands in the bar: each item is an icon that can be clicked, or a text.
constexpr struct {
    int width;
    const char* icon;
    void (*click)(ReadBar&);
    std::string (*text)();
} kItems[] = {
    {32, "back", [](ReadBar&) { GoToPage(CurrentPage() - 1); }, nullptr},
    {92, nullptr, nullptr, [] { return std::to_string(CurrentPage()) + " / " + std::to_string(PageCount()); }},
    {32, "next-result", [](ReadBar&) { GoToPage(CurrentPage() + 1); }, nullptr},
    {32, "zoom-out", [](ReadBar&) { StepZoom(-1); }, nullptr},
    {60, nullptr, nullptr, [] { return std::to_string(ShownZoomPercent()) + "%"; }},
    {32, "zoom-in", [](ReadBar&) { StepZoom(1); }, nullptr},
    {32, "close", [](ReadBar& bar) { bar.LeaveReadMode(); }, nullptr},
};
constexpr int kItemCount = std::size(kItems);

// Sums are scaled, not the single widths, so rounding does not add up along the bar. Item 1 starts
// at 6 + 32 + 2 = 40 and ends at 132 before scaling.
RECT ItemRect(int item) {
    int left = kPadding;
    for (int i = 0; i < item; ++i) left += kItems[i].width + kGap;
    return {Scaled(left), Scaled(4), Scaled(left + kItems[item].width), Scaled(kHeight - 4)};
}

}  // namespace

void ReadBar::EnterReadMode() {
    if (!IsFullScreen()) ToggleFullScreen();
    PlaceReadBar();
}

bool ReadBar::LeaveReadMode() {
    if (!IsShown()) return false;
    // Hidden before the switch, so that a FollowWindow() during it finds the mode already off.
    Hide();
    if (IsFullScreen()) ToggleFullScreen();
    return true;
}

void ReadBar::FollowWindow() {
    if (IsShown()) IsFullScreen() ? PlaceReadBar() : Hide();
}

void ReadBar::PlaceReadBar() const {
    const RECT area = DocumentArea();
    const int width = ItemRect(kItemCount - 1).right + Scaled(kPadding), left = (area.left + area.right - width) / 2;
    Place({left, area.bottom - Scaled(kAboveBottom + kHeight), left + width, area.bottom - Scaled(kAboveBottom)});
}

int ReadBar::ItemAt(POINT point) const {
    for (int item = 0; item < kItemCount; ++item) {
        // A text has no click function, and OnClick() calls the pointer unchecked, so texts must
        // not be returned here.
        if (const RECT box = ItemRect(item); kItems[item].icon && PtInRect(&box, point)) return item;
    }
    return -1;
}

void ReadBar::OnClick(int item) {
    if (item >= 0) kItems[item].click(*this);
    // Page number and zoom are read while painting, so a click that changes them needs a new
    // painting.
    Repaint();
    FocusPages();
}

void ReadBar::Paint(const Painter& painter) {
    const Palette& colours = BasePalette();
    painter.Fill(ClientRect(), colours.background);
    painter.Frame(ClientRect(), 0, colours.separator);
    for (int i = 0; i < kItemCount; ++i) {
        if (i == HoveredItem()) painter.Fill(ItemRect(i), colours.hoverFill);
        if (kItems[i].icon) {
            painter.Icon(AppIcons().GetIcon(kItems[i].icon, Scaled(kIcon)), ItemRect(i), Scaled(kIcon));
        } else {
            painter.Text(base::DecodeUtf8(kItems[i].text()), ItemRect(i), ViewFont(kLabelPoints + 1), colours.text,
                         TextAlign::Centre);
        }
    }
}

}  // namespace rireriredor::reading_aids
