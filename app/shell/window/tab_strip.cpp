/*
 * Lays out, paints and hit-tests a row of equal tabs in the main window. The layout isn't stored:
 * LayOutStrip works it out afresh from the client width and the tab count, and TabRect turns a tab
 * number into a place, which painting, hit tests and tips share. App().tabs holds the scroll
 * position, the hovered tab and the active one. A stripHeight of 0 means there is no strip, and
 * TabRect then fails for every tab.
 */
#include "app/shell/window/tab_strip.h"

#include <algorithm>
#include <utility>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/paths.h"
#include "app/shell/shown_names.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/mouse.h"
#include "app/shell/window/wheel.h"
#include "platform/ui/controls.h"
#include "platform/ui/program.h"

namespace rireriredor {
namespace {

constexpr int kNarrowestTab = 120, kWidestTab = 220, kListButton = 32;
constexpr int kCloseSize = 14, kCloseFromRight = 6, kCloseInset = 4;
// At 96 dpi the close button takes 14 pixels and ends 6 from the right edge, so a right margin of
// 24 leaves a gap of 4 after the text.
constexpr int kTextLeft = 8, kTextRight = 24, kTextHeight = 12;

RECT CloseRect(const RECT& tab) {
    const int size = Scaled(kCloseSize), right = tab.right - Scaled(kCloseFromRight);
    const int top = (tab.top + tab.bottom - size) / 2;
    return {right - size, top, right, top + size};
}

void Fill(HDC dc, const RECT& rect, COLORREF colour) {
    SetDCBrushColor(dc, colour);
    FillRect(dc, &rect, static_cast<HBRUSH>(GetStockObject(DC_BRUSH)));
}

// LineTo leaves out its end point, so each line aims one pixel past the last one it colours; with
// bottom - 1 and top - 1 both diagonals have the same length.
void DrawCross(HDC dc, RECT rect, COLORREF colour) {
    InflateRect(&rect, -Scaled(kCloseInset), -Scaled(kCloseInset));
    SelectObject(dc, GetStockObject(DC_PEN));
    SetDCPenColor(dc, colour);
    MoveToEx(dc, rect.left, rect.top, nullptr);
    LineTo(dc, rect.right, rect.bottom);
    MoveToEx(dc, rect.left, rect.bottom - 1, nullptr);
    LineTo(dc, rect.right, rect.top - 1);
}

std::u16string CaptionOf(const TabRecord& document) {
    return (document.dirty ? u"*" : u"") + ShownName(document.path);
}

// A tab neither active nor hovered isn't filled and shows the face colour that PaintTabStrip has
// laid down before. Active wins over hovered.
void PaintTab(HDC dc, int32_t tab, const RECT& rect) {
    const desktop::Colours& colours = desktop::CurrentColours();
    const TabsState& tabs = App().tabs;
    const TabRecord& document = TabAt(tab);
    const bool active = tab == tabs.active;
    if (active) {
        Fill(dc, rect, colours.field);
        Fill(dc, {rect.left, rect.top, rect.right, rect.top + Scaled(2)}, colours.accent);
    } else if (tab == tabs.hovered) {
        Fill(dc, rect, colours.hover);
    }
    Fill(dc, {rect.right - 1, rect.top + (active ? 0 : Scaled(5)), rect.right, rect.bottom - (active ? 0 : Scaled(5))},
         colours.border);

    const COLORREF ink = active ? colours.text : CurrentChromeColours().secondaryText;
    const std::u16string caption = CaptionOf(document);
    RECT text{rect.left + Scaled(kTextLeft), rect.top, rect.right - Scaled(kTextRight), rect.bottom};
    SetTextColor(dc, ink);
    DrawTextW(dc, caption.c_str(), -1, &text, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
    DrawCross(dc, CloseRect(rect), ink);
}

struct Strip {
    RECT rect;  // of the tabs
    RECT list;  // the button behind them; empty while all fit
    int tabWidth;
    int32_t shown;  // how many tabs fit
};

// Tabs share the width up to 220 pixels each. At 96 dpi and a client 1000 wide, 5 tabs get 200
// each and all fit. 10 would get 100, less than 120, so the list button takes 32 and the remaining
// 968 hold 8 tabs of 121. The count is at least 1, which keeps the divisions defined when there
// are no tabs.
Strip LayOutStrip() {
    RECT client;
    GetClientRect(App().window.main, &client);
    const int bottom = App().window.belowTabs.top, top = bottom - App().tabs.stripHeight;
    const int32_t count = std::max(TabCount(), 1);
    Strip strip{{0, top, client.right, bottom}, {}, 0, count};
    strip.tabWidth = std::min(client.right / count, Scaled(kWidestTab));
    if (strip.tabWidth >= Scaled(kNarrowestTab)) return strip;
    strip.rect.right = std::max(client.right - Scaled(kListButton), Scaled(kNarrowestTab));
    strip.list = {strip.rect.right, top, client.right, bottom};
    strip.shown = std::clamp(strip.rect.right / Scaled(kNarrowestTab), 1, count);
    strip.tabWidth = strip.rect.right / strip.shown;
    return strip;
}

// The stored first may be out of range after tabs are closed or the window grows, so read it
// through here. 10 tabs of which 8 fit give 0 to 2.
int32_t FirstShown(const Strip& strip) {
    return std::clamp(App().tabs.first, 0, std::max(TabCount() - strip.shown, 0));
}

// Tells screen readers of all tabs, also of those that don't fit in.
void TellTabs() {
    // All names are stored before the second loop takes their c_str(), because a growing vector
    // moves its strings and could leave those pointers dangling.
    std::vector<std::u16string> names;
    for (int32_t tab = 0; App().tabs.stripHeight && tab < TabCount(); ++tab) names.push_back(CaptionOf(TabAt(tab)));
    std::vector<PAINTEDCONTROL> tabs;
    for (const std::u16string& name : names) {
        const auto tab = static_cast<int32_t>(tabs.size());
        PAINTEDCONTROL told{tab, name.c_str(), PaintedRole::Tab, tab == App().tabs.active, {}};
        // TabRect fills in a rectangle even for a tab scrolled out of sight, hence the reset.
        if (!TabRect(tab, told.rect)) told.rect = {};
        tabs.push_back(told);
    }
    SetPaintedTabs(MainWindow(), tabs);
}

void InvalidateStrip() {
    InvalidatePart({0, LayOutStrip().rect.top, WindowArea().right, LayOutStrip().rect.bottom});
}

void ListTabs(const RECT& button) {
    PopupMenu menu;
    const std::vector<TabInfo> tabs = Tabs();
    for (size_t tab = 0; tab < tabs.size(); ++tab) {
        const auto index = static_cast<int32_t>(tab);
        menu.Add(
            ShownName(tabs[tab].path) + (tabs[tab].dirty ? u"*" : u""), [index] { ActivateTab(index); }, true,
            index == App().tabs.active);
    }
    menu.Show(MainWindow(), {button.left, button.bottom});
}

}  // namespace

bool TabRect(int32_t tab, RECT& rect) {
    if (!App().tabs.stripHeight || tab < 0 || tab >= TabCount()) return false;
    const Strip strip = LayOutStrip();
    const int32_t place = tab - FirstShown(strip);
    rect = {place * strip.tabWidth, strip.rect.top, (place + 1) * strip.tabWidth, strip.rect.bottom};
    return place >= 0 && place < strip.shown;
}

void HoverTab(int32_t tab) {
    TabsState& tabs = App().tabs;
    if (std::exchange(tabs.hovered, tab) == tab) return;
    InvalidateStrip();
    RECT rect{};
    tabs.tip.Set(rect, {});
    if (TabRect(tab, rect)) tabs.tip.Set(rect, TabAt(tab).path);
}

void BringActiveTabIntoStrip() {
    TabsState& tabs = App().tabs;
    if (tabs.active < 0 || !tabs.stripHeight) return;
    const Strip strip = LayOutStrip();
    const int32_t first = FirstShown(strip);
    // With 8 shown, tab 9 active and first at 0, the range is 2 to 9 and first becomes 2; a first
    // already in range stays.
    tabs.first = std::clamp(first, std::max(tabs.active - strip.shown + 1, 0), tabs.active);
}

bool ClickTabStrip(int x, int y) {
    const Strip strip = LayOutStrip();
    if (App().tabs.stripHeight && PtInRect(&strip.list, {x, y})) {
        ListTabs(strip.list);
        return true;
    }
    bool onClose = false;
    const int32_t tab = TabHitTest(x, y, onClose);
    if (tab < 0) return false;
    if (onClose) {
        CloseTab(tab);
    } else {
        ActivateTab(tab);
    }
    return true;
}

bool TurnWheelOverTabs(int x, int y, int delta) {
    const Strip strip = LayOutStrip();
    if (!App().tabs.stripHeight || y < strip.rect.top || y >= strip.rect.bottom) return false;
    static Wheel wheel;
    // Counting starts from the clamped value and the sum is clamped again, so turning on past an
    // end stores up nothing to be turned back.
    App().tabs.first = FirstShown(strip) + wheel.Notches(delta);
    App().tabs.first = FirstShown(strip);
    bool onClose = false;
    // Another tab may now lie under a pointer that hasn't moved.
    HoverTab(TabHitTest(x, y, onClose));
    InvalidateStrip();
    return true;
}

int32_t TabHitTest(int x, int y, bool& onClose) {
    RECT rect;
    for (int32_t tab = 0; tab < TabCount(); ++tab) {
        if (!TabRect(tab, rect) || !PtInRect(&rect, {x, y})) continue;
        const RECT close = CloseRect(rect);
        onClose = PtInRect(&close, {x, y});
        return tab;
    }
    onClose = false;
    return -1;
}

void PaintTabStrip(HDC dc) {
    // Comes before the return so that screen readers get an empty list once the strip is gone.
    TellTabs();
    if (!App().tabs.stripHeight) return;
    RECT rect = LayOutStrip().rect, client;
    GetClientRect(App().window.main, &client);
    const desktop::Colours& colours = desktop::CurrentColours();
    Fill(dc, {0, rect.top, client.right, rect.bottom}, colours.face);
    // Drawn before the tabs, so the active tab's fill covers the line beneath it.
    Fill(dc, {0, rect.bottom - 1, client.right, rect.bottom}, colours.border);

    const HFONT font =
        CreateFontW(-Scaled(kTextHeight), 0, 0, 0, FW_NORMAL, FALSE, FALSE, FALSE, DEFAULT_CHARSET, OUT_DEFAULT_PRECIS,
                    CLIP_DEFAULT_PRECIS, CLEARTYPE_QUALITY, DEFAULT_PITCH, u"Segoe UI");
    const HGDIOBJ before = SelectObject(dc, font);
    SetBkMode(dc, TRANSPARENT);
    for (int32_t tab = 0; tab < TabCount(); ++tab) {
        if (TabRect(tab, rect)) PaintTab(dc, tab, rect);
    }
    if (const RECT list = LayOutStrip().list; !IsRectEmpty(&list)) {
        Painter(dc, App().window.dpi).Chevron(list, Arrow::Down, colours.text);
    }
    // A font must not be deleted while it is selected into a device context.
    SelectObject(dc, before);
    DeleteObject(font);
}

}  // namespace rireriredor
