/*
 * Paints the main window: first the tab strip, the chrome and the gaps between the bars, then the
 * pages. ComposeView draws the pages into a frame in memory, selection and search matches are
 * tinted into that frame, and ShowFrame copies it to the window. Messages on pages, the packages'
 * overlays and the search progress are painted on the window afterwards, since the copy would
 * cover them. The frame is kept in the application state between paints, so a paint without
 * highlights can renew just the part that changed.
 */
#include "app/shell/window/painting.h"

#include <algorithm>
#include <array>
#include <utility>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/shell/diagnostics.h"
#include "app/shell/documents/tabs/active.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/find.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/tab_strip.h"
#include "app/shell/window/window_chrome.h"
#include "engine/api/pages.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

struct Tint {
    uint8_t red, green, blue;
};
constexpr Tint kSelected{168, 205, 255}, kMatch{255, 248, 170}, kCurrentMatch{255, 230, 0};

Painter PainterOn(HDC dc) {
    return {dc, App().window.dpi};
}

// Tints the lines that lie on visible pages and skips the rest. An upright line is a rectangle
// widened by `grow` on each side; a leaning one is tinted by its four corners and not widened. A
// line that leans must have its quad.
void Mark(const std::vector<SelectionRect>& lines, const std::vector<int32_t>& visiblePages, Tint tint, int grow) {
    for (const SelectionRect& line : lines) {
        RECT rect;
        if (!std::ranges::count(visiblePages, line.page) || !PageToClientRect(line.page, line.Box(), rect)) continue;
        if (line.Leans()) {
            std::array<POINT, 4> corners;
            for (size_t i = 0; i < corners.size(); ++i) {
                const double x = line.quad->points[2 * i], y = line.quad->points[2 * i + 1];
                // A rectangle without width or height carries a single point through the mapping;
                // its left and top are the corner.
                PageToClientRect(line.page, {x, y, x, y}, rect);
                corners[i] = {rect.left, rect.top};
            }
            App().view.TintQuad(corners, tint.red, tint.green, tint.blue);
            continue;
        }
        InflateRect(&rect, grow, grow);
        App().view.TintRect(rect, tint.red, tint.green, tint.blue);
    }
}

// A drag that has selected no text is shown as a rectangle.
void MarkDrag(const PagePoint& from, const PagePoint& to) {
    RECT a, b;
    if (!PageToClientRect(from.page, {from.x, from.y, from.x, from.y}, a)) return;
    if (!PageToClientRect(to.page, {to.x, to.y, to.x, to.y}, b)) return;
    UnionRect(&a, &a, &b);
    App().view.InvertRect(a);
}

// Matches come after the selection and so are tinted on top of it. The current match stands out by
// its stronger colour and by growing 2 pixels instead of 1.
void MarkSelectionAndMatches() {
    const ApplicationState& app = App();
    std::vector<int32_t> visible;
    app.view.VisiblePages(app.document.scroll, &visible);
    Mark(app.selection.lines, visible, kSelected, 0);
    if (app.selection.shown && app.selection.lines.empty()) MarkDrag(app.selection.start, app.selection.end);
    for (size_t i = 0; i < app.find.matches.size(); ++i) {
        const bool current = static_cast<int32_t>(i) == app.find.current;
        Mark(app.find.matches[i].lines, visible, current ? kCurrentMatch : kMatch, current ? 2 : 1);
    }
}

void PaintHint(HDC dc, const RECT& area) {
    const Painter painter = PainterOn(dc);
    painter.Fill(area, BehindPages());
    painter.Text(u"Ctrl+O to open a PDF, or drop one here", area, ChromeFont(15, App().window.dpi),
                 CurrentChromeColours().text, TextAlign::Centre);
}

// May be called only while a search runs, as it reads find.search without a check. The box is as
// wide as its text plus 32 at 96 dpi: with 268 of text in an area from 0 to 1000 it goes from 350
// to 650.
void PaintSearchProgress(HDC dc, const RECT& area) {
    const ApplicationState& app = App();
    const std::u16string text =
        base::DecodeUtf8("Searching page " + base::FormatInt(app.find.search->PageReached()) + " of " +
                         base::FormatInt(app.document.working.pageCount) + "\u2026  (Esc stops)");
    const Font font = ChromeFont(13, app.window.dpi);
    const int width = TextWidth(text, font) + Scaled(32), left = (area.left + area.right - width) / 2;
    RECT box{left, area.top + Scaled(12), left + width, area.top + Scaled(44)};
    if (RECT dialog, hidden; app.find.dialog && GetWindowRect(app.find.dialog, &dialog)) {
        // The dialog's rectangle is in screen coordinates. One corner is converted and the whole
        // moved by the difference, which keeps its size.
        POINT corner{dialog.left, dialog.top};
        ScreenToClient(app.window.main, &corner);
        OffsetRect(&dialog, corner.x - dialog.left, corner.y - dialog.top);
        // When the find dialog covers the box, the box goes to the bottom with the same margin. At
        // 96 dpi in an area from 100 to 900 it moves from 112-144 by 744 to 856-888.
        if (IntersectRect(&hidden, &box, &dialog)) OffsetRect(&box, 0, area.bottom - Scaled(12) - box.bottom);
    }
    const ChromeColours& colours = CurrentChromeColours();
    PainterOn(dc).Rounded(box, Scaled(6), colours.window, colours.accent);
    PainterOn(dc).Text(text, box, font, colours.text, TextAlign::Centre);
}

void TellOfPagesGivenUp(const Painter& painter, const RECT& area) {
    const ApplicationState& app = App();
    for (const int32_t page : VisiblePages()) {
        RECT rect;
        // Giving up is asked for at the present zoom, so the message belongs to that zoom and not
        // to the page for good.
        if (!app.store->IsGivenUp(page, app.document.zoom) || !PageRectInView(page, rect)) continue;
        OffsetRect(&rect, area.left, area.top);
        // Cut to the area so that the text is centred in the part of the page that can be seen.
        IntersectRect(&rect, &rect, &area);
        painter.Text(u"This page could not be drawn. It may need more memory than is free.", rect,
                     ChromeFont(13, app.window.dpi), RGB(0x60, 0x60, 0x66), TextAlign::Centre);
    }
}

// Tells on incomplete pages that they are so: they might pass for empty ones.
void TellOfLosses(const Painter& painter, const RECT& area) {
    const DocumentFacts* facts = FindDocumentFacts(ActiveDocument());
    if (!facts || facts->pagesWithLosses.empty()) return;
    for (const int32_t page : VisiblePages()) {
        RECT rect;
        // Losses are listed by page handle, not by number, so the number has to be turned into a
        // handle before it is looked up.
        const tavro::Handle handle = tavro::GetPageHandle(ActiveDocument(), page);
        if (!std::ranges::count(facts->pagesWithLosses, handle) || !PageRectInView(page, rect)) continue;
        OffsetRect(&rect, area.left, area.top);
        if (!IntersectRect(&rect, &rect, &area)) continue;
        // A strip along the top of the visible part, so it stays in sight when the top of the page
        // is scrolled away. A part lower than the strip limits it.
        rect.bottom = std::min(rect.bottom, rect.top + Scaled(28));
        painter.Fill(rect, RGB(0xFF, 0xF3, 0xC4));
        painter.Text(u"This page is incomplete: the file has lost a part of it.", rect,
                     ChromeFont(13, App().window.dpi), RGB(0x50, 0x40, 0x10), TextAlign::Centre);
    }
}

void PaintPages(HDC dc, const RECT& area, const RECT& update) {
    ApplicationState& app = App();
    // Highlights are painted into the frame, so that it has to be made anew below them.
    const bool marked = app.selection.shown || !app.find.matches.empty();
    RECT part;
    IntersectRect(&part, &area, &update);
    // The view counts from its own corner: with the area at (40, 100), an update from (40, 300) to
    // (200, 350) becomes (0, 200) to (160, 250).
    OffsetRect(&part, -area.left, -area.top);
    ComposedFrame& frame = app.diagnostics.lastFrame;
    const bool composed = ComposeView(app.view, app.document.scroll, frame, marked ? nullptr : &part);
    ++app.diagnostics.compositions;
    if (!composed) return PainterOn(dc).Fill(area, BehindPages());
    // Has to stand between composing and showing: earlier the tints would be drawn over, later
    // they would miss the window.
    if (marked) MarkSelectionAndMatches();
    static bool isFirst = true;
    // Noted once per run, at the first frame with at least one exact page. Frames before that
    // leave isFirst true because the exchange is not reached.
    if (frame.pagesExact > 0 && std::exchange(isFirst, false)) StartupStep("first page");
    ShowFrame(PainterOn(dc), {area.left, area.top}, frame);
    TellOfPagesGivenUp(PainterOn(dc), area);
    TellOfLosses(PainterOn(dc), area);
}

// The window keeps its own pixels and shows them when the paint is over, so that overlays never flicker.
void PaintDocumentArea(HDC dc, const RECT& update) {
    const ApplicationState& app = App();
    const RECT& area = app.window.documentArea;
    if (IsRectEmpty(&area)) return;
    const RECT& withRulers = app.window.pagesAndRulers;
    RECT part;
    if (!app.hasDocument) return PaintHint(dc, withRulers);
    if (!IntersectRect(&part, &withRulers, &update)) return;
    PaintPages(dc, area, update);
    // Overlays are clipped to the pages and rulers, so a package can't paint over the chrome.
    // RestoreDC lifts the clip again for whoever uses the dc next.
    const int saved = SaveDC(dc);
    IntersectClipRect(dc, withRulers.left, withRulers.top, withRulers.right, withRulers.bottom);
    features::PaintOverlay(PainterOn(dc));
    if (IsSearching()) PaintSearchProgress(dc, area);
    RestoreDC(dc, saved);
}

void PaintChrome(HDC dc, const RECT& update) {
    const WindowState& window = App().window;
    if (!window.fullScreen) {
        chrome::Paint(dc, update);
        PaintTabStrip(dc);
    }
    // What the scroll bars leave open: the corner between them, and beside a ruler.
    const RECT& area = window.documentArea;
    // Without a horizontal bar `bottom` equals area.bottom, so the first and third rectangles
    // below are empty. The second is empty when no ruler pushes the area down.
    const int right = area.right + GetSystemMetrics(SM_CXVSCROLL);
    const int bottom = area.bottom + (window.horizontalBarShown ? GetSystemMetrics(SM_CYHSCROLL) : 0);
    for (const RECT& corner :
         {RECT{area.right, area.bottom, right, bottom}, RECT{area.right, window.pagesAndRulers.top, right, area.top},
          RECT{window.pagesAndRulers.left, area.bottom, area.left, bottom}}) {
        PainterOn(dc).Fill(corner, BasePalette().background);
    }
    for (const ReservedBand& band : window.bands) PainterOn(dc).Fill(band.rect, BasePalette().background);
}

}  // namespace

COLORREF BehindPages() {
    return IsDarkMode() ? RGB(0x18, 0x18, 0x1B) : RGB(0xD9, 0xD9, 0xDE);
}

// Zoom and rotation come from the application's current document, even when another view is
// passed. On false PaintPages doesn't show the frame and fills the area with the plain background.
bool ComposeView(DocumentView& view, int32_t scroll, ComposedFrame& frame, const RECT* dirty) {
    const COLORREF behind = BehindPages();
    // Red and blue change places: the light RGB(0xD9, 0xD9, 0xDE) goes in as RGB(0xDE, 0xD9,
    // 0xD9).
    view.SetBackground(RGB(GetBValue(behind), GetGValue(behind), GetRValue(behind)));  // the frame has blue first
    return view.Compose(scroll, App().document.zoom, App().document.rotation, &frame, dirty);
}

void ShowFrame(const Painter& painter, POINT corner, const ComposedFrame& frame) {
    BITMAPINFO info;
    info.bmiHeader.biWidth = frame.width;
    // A negative height says that the first row is the top one; a positive one would show the
    // pages upside down. GDI takes 24-bit rows as padded to four bytes, so a width of 101 needs
    // 304 bytes a row, not 303.
    info.bmiHeader.biHeight = -frame.height;
    info.bmiHeader.biBitCount = 24;
    SetDIBitsToDevice(painter.Dc(), corner.x, corner.y, static_cast<DWORD>(frame.width),
                      static_cast<DWORD>(frame.height), 0, 0, 0, static_cast<UINT>(frame.height), frame.pixels, &info,
                      DIB_RGB_COLORS);
}

void PaintMainWindow(HDC dc, const RECT& update) {
    PaintChrome(dc, update);
    PaintDocumentArea(dc, update);
}

}  // namespace rireriredor
