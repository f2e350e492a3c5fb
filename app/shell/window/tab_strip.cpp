#include "app/shell/window/tab_strip.h"

#include <algorithm>

#include "app/shell/documents/tabs.h"
#include "app/shell/paths.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "platform/ui/program.h"

namespace rireriredor {
namespace {

constexpr int kNarrowestTab = 90, kWidestTab = 220;
constexpr int kCloseSize = 14, kCloseFromRight = 6, kCloseInset = 4;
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

void DrawCross(HDC dc, RECT rect, COLORREF colour) {
    InflateRect(&rect, -Scaled(kCloseInset), -Scaled(kCloseInset));
    SelectObject(dc, GetStockObject(DC_PEN));
    SetDCPenColor(dc, colour);
    MoveToEx(dc, rect.left, rect.top, nullptr);
    LineTo(dc, rect.right, rect.bottom);
    MoveToEx(dc, rect.left, rect.bottom - 1, nullptr);
    LineTo(dc, rect.right, rect.top - 1);
}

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

    const COLORREF ink = active ? colours.text : colours.secondaryText;
    const std::u16string caption = (document.dirty ? u"*" : u"") + FileNameOfPath(document.path);
    RECT text{rect.left + Scaled(kTextLeft), rect.top, rect.right - Scaled(kTextRight), rect.bottom};
    SetTextColor(dc, ink);
    DrawTextW(dc, caption.c_str(), -1, &text, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
    DrawCross(dc, CloseRect(rect), ink);
}

}  // namespace

bool TabRect(int32_t tab, RECT& rect) {
    const int32_t height = App().tabs.stripHeight;
    if (!height || tab < 0 || tab >= TabCount()) return false;
    RECT client;
    GetClientRect(App().window.main, &client);
    const int width = std::max(Scaled(kNarrowestTab), std::min(client.right / TabCount(), Scaled(kWidestTab)));
    const int bottom = App().window.belowTabs.top;
    // Of more tabs than there is room for, the active one is always to be seen.
    const int32_t first = std::max(App().tabs.active + 1 - std::max(client.right / width, 1), 0);
    rect = {(tab - first) * width, bottom - height, (tab - first + 1) * width, bottom};
    return tab >= first && rect.left < client.right;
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
    RECT rect;
    if (!TabRect(App().tabs.active, rect)) return;
    RECT client;
    GetClientRect(App().window.main, &client);
    const desktop::Colours& colours = desktop::CurrentColours();
    Fill(dc, {0, rect.top, client.right, rect.bottom}, colours.face);
    Fill(dc, {0, rect.bottom - 1, client.right, rect.bottom}, colours.border);

    const HFONT font =
        CreateFontW(-Scaled(kTextHeight), 0, 0, 0, FW_NORMAL, FALSE, FALSE, FALSE, DEFAULT_CHARSET, OUT_DEFAULT_PRECIS,
                    CLIP_DEFAULT_PRECIS, CLEARTYPE_QUALITY, DEFAULT_PITCH, u"Segoe UI");
    const HGDIOBJ before = SelectObject(dc, font);
    SetBkMode(dc, TRANSPARENT);
    for (int32_t tab = 0; tab < TabCount(); ++tab) {
        if (TabRect(tab, rect)) PaintTab(dc, tab, rect);
    }
    SelectObject(dc, before);
    DeleteObject(font);
}

}  // namespace rireriredor
