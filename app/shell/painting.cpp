/*
 * Paints the main window from the outside in: chrome and tab strip unless it is full screen, the
 * corner between the scroll bars, then the document area. There the view composes a frame,
 * highlights are tinted into its pixels, and the frame is copied to the window. Overlays of the
 * features come last and so lie over the pages. Without a document a hint takes the place of all
 * that.
 */
#include "app/shell/painting.h"

#include <algorithm>

#include "app/shell/feature_hooks.h"
#include "app/shell/state.h"
#include "app/shell/tab_strip.h"
#include "app/shell/view_mapping.h"
#include "app/shell/window_chrome.h"
#include "platform/ui/program.h"

namespace rireriredor {
namespace {

struct Tint {
    uint8_t red, green, blue;
};
constexpr Tint kSelected{168, 205, 255}, kMatch{255, 248, 170}, kCurrentMatch{255, 230, 0};

// Recolours the stock brush of the device context, so that no brush has to be made or deleted.
void FillColour(HDC dc, const RECT& rect, COLORREF colour) {
    SetDCBrushColor(dc, colour);
    FillRect(dc, &rect, static_cast<HBRUSH>(GetStockObject(DC_BRUSH)));
}

// Tints the frame and not the window, so it has to run after Compose and before the frame is
// copied. An area that has no place in the view is skipped; `grow` is in pixels.
void Mark(const PageSpaceRect& area, Tint tint, int grow) {
    RECT rect;
    if (!PageToClientRect(area, rect)) return;
    InflateRect(&rect, grow, grow);
    App().view.TintRect(rect, tint.red, tint.green, tint.blue);
}

void MarkSelectionAndMatches() {
    ApplicationState& app = App();
    if (app.selection.shown) {
        for (const PageSpaceRect& line : app.selection.lines) Mark(line, kSelected, 0);
    }
    // Matches come after the selection and so tint over it where they meet. The current one
    // reaches out 2 pixels, the others 1.
    for (size_t i = 0; i < app.find.matches.size(); ++i) {
        const bool current = static_cast<int32_t>(i) == app.find.current;
        for (const PageSpaceRect& line : app.find.matches[i]) {
            Mark(line, current ? kCurrentMatch : kMatch, current ? 2 : 1);
        }
    }
}

void PaintHint(HDC dc, RECT area) {
    const desktop::Colours& colours = desktop::CurrentColours();
    FillColour(dc, area, colours.dark ? RGB(0x18, 0x18, 0x1B) : RGB(0xD9, 0xD9, 0xDE));
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, colours.secondaryText);
    DrawTextW(dc, u"Ctrl+O to open a PDF, or drop one here", -1, &area, DT_SINGLELINE | DT_CENTER | DT_VCENTER);
}

void PaintPages(HDC dc, const RECT& area, const RECT& update) {
    ApplicationState& app = App();
    const TabRecord& document = app.document;
    // Highlights are painted into the frame, so that it has to be made anew below them.
    const bool marked = app.selection.shown || !app.find.matches.empty();
    RECT part;
    IntersectRect(&part, &area, &update);
    // From client to frame coordinates: with the area's top at 80, an update from 100 to 150
    // becomes 20 to 70.
    OffsetRect(&part, -area.left, -area.top);
    ComposedFrame& frame = app.diagnostics.lastFrame;
    // With highlights the null pointer asks for the whole frame instead of the changed part.
    const bool composed =
        app.view.Compose(document.scroll, document.zoom, document.rotation, &frame, marked ? nullptr : &part);
    ++app.diagnostics.compositions;
    if (!composed) return FillColour(dc, area, desktop::CurrentColours().face);
    if (marked) MarkSelectionAndMatches();

    BITMAPINFO info;
    info.bmiHeader.biWidth = frame.width;
    // A negative height tells GDI that the rows run from the top.
    info.bmiHeader.biHeight = -frame.height;
    info.bmiHeader.biBitCount = 24;
    SetDIBitsToDevice(dc, area.left, area.top, static_cast<DWORD>(frame.width), static_cast<DWORD>(frame.height), 0, 0,
                      0, static_cast<UINT>(frame.height), frame.pixels, &info, DIB_RGB_COLORS);
}

// The window keeps its own pixels and shows them when the paint is over, so that overlays never flicker.
void PaintDocumentArea(HDC dc, const RECT& update) {
    const ApplicationState& app = App();
    const RECT& area = app.window.documentArea;
    if (IsRectEmpty(&area)) return;
    if (!app.hasDocument) return PaintHint(dc, area);
    RECT withRulers = area, part;
    withRulers.left -= app.window.leftInset;
    withRulers.top -= app.window.topInset;
    withRulers.right += app.window.rightInset;
    // Tested with the insets included, so that a change in them alone still reaches the overlays.
    if (!IntersectRect(&part, &withRulers, &update)) return;
    PaintPages(dc, area, update);
    // Overlays may paint on the insets but not beyond. RestoreDC lifts the clip again and undoes
    // what the features selected into the context.
    const int saved = SaveDC(dc);
    IntersectClipRect(dc, withRulers.left, withRulers.top, withRulers.right, withRulers.bottom);
    features::PaintOverlay(dc);
    RestoreDC(dc, saved);
}

void PaintScrollBarCorner(HDC dc) {
    const WindowState& window = App().window;
    // The corner below the vertical bar is only there while the horizontal bar takes up its strip.
    if (!window.horizontalBarShown) return;
    const RECT& area = window.documentArea;
    FillColour(dc,
               {area.right, area.bottom, area.right + GetSystemMetrics(SM_CXVSCROLL),
                area.bottom + GetSystemMetrics(SM_CYHSCROLL)},
               desktop::CurrentColours().face);
}

}  // namespace

void PaintMainWindow(HDC dc, const RECT& update) {
    if (!App().window.fullScreen) {
        chrome::Paint(dc, update);
        PaintTabStrip(dc);
    }
    PaintScrollBarCorner(dc);
    PaintDocumentArea(dc, update);
}

}  // namespace rireriredor
