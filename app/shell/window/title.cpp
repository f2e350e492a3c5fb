/*
 * Builds the main window's title as one UTF-8 string and converts it to UTF-16 at the end.
 * DocumentTitle gives the name, place and zoom; DiagTitleSuffix adds bracketed state while
 * diagnostics are on. The parts read App() afresh and keep nothing, so a change shows only after
 * UpdateTitle is called again. Text joins their values of mixed types.
 */
#include "app/shell/window/title.h"

#include <string>
#include <type_traits>

#include "app/shell/diagnostics.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/paths.h"
#include "app/shell/shown_names.h"
#include "app/shell/state.h"
#include "engine/api/geometry.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

// Floating-point values get one decimal, 12.34 becoming 12.3. Booleans and single characters are
// integral too, so true shows as 1 and 'A' as 65. The last branch needs a type that converts to
// std::string by itself, such as a literal.
template <class Value>
std::string AsText(const Value& value) {
    if constexpr (std::is_floating_point_v<Value>) {
        return base::FormatFixed(value, 1);
    } else if constexpr (std::is_integral_v<Value>) {
        return base::FormatInt(static_cast<int64_t>(value));
    } else {
        return value;
    }
}

// Needs at least one value: a fold over + has no result for none.
template <class... Values>
std::string Text(const Values&... values) {
    return (AsText(values) + ...);
}

std::string WindowDiagnostics() {
    const ApplicationState& app = App();
    const RECT& area = app.window.documentArea;
    const ComposedFrame& frame = app.diagnostics.lastFrame;
    RECT client;
    GetClientRect(app.window.main, &client);
    return Text("  [client ", client.right, "x", client.bottom, " doc ", area.top, "..", area.bottom, " view ",
                app.ViewWidth(), "x", app.ViewHeight(), " frame ", frame.width, "x", frame.height, " tb ",
                app.chrome.ribbon.Height(), " sb ", app.chrome.statusBar.Height(), " dpi ", app.window.dpi, " icons ",
                app.chrome.icons.BitmapCount(), " ovf ", app.chrome.ribbon.collapsed, " maxsx ",
                app.hasDocument ? app.view.ScrollXMax() : -1, " hbar ", app.window.horizontalBarShown, "]");
}

// Goes from best to worst: a bitmap Lookup calls exact, then tiles for the zoom and rotation, then
// whatever else Lookup found. WRONGBUCKET means a bitmap that is neither exact nor a preview.
std::string PictureOfCurrentPage() {
    const ApplicationState& app = App();
    const PageBitmapLookup found = app.store->Lookup(app.CurrentPage(), app.document.zoom, app.document.rotation);
    if (found.exact) return "EXACT";
    std::vector<PageBitmapLookup> tiles;
    app.store->CollectTiles(app.CurrentPage(), app.document.zoom, app.document.rotation, &tiles);
    if (!tiles.empty()) return Text("TILES(", tiles.size(), ")");
    return !found.bitmap ? "NOTHING" : found.bitmap->preview ? "PREVIEW" : "WRONGBUCKET";
}

std::string StoreDiagnostics() {
    const ApplicationState& app = App();
    const PageStoreStats stats = app.store->GetStats();
    const ComposedFrame& frame = app.diagnostics.lastFrame;
    return Text(" [store cur ", app.CurrentPage(), " -> ", PictureOfCurrentPage(), " | zoom ",
                base::FormatFixed(app.document.zoom, 2), " bucket ", ZoomPercent(app.document.zoom), " | rendered ",
                stats.bitmapsInserted, " topups ", stats.idleTopUps, " | lastframe exact ", frame.pagesExact, " ph ",
                frame.pagesPlaceholder, " miss ", frame.pagesMissing, "]");
}

// Gives the current match's first line and its page in both page and view coordinates, so the two
// can be compared: ToUser maps the page's rectangle back, ToView maps the line's box forward.
// Empty without a match, lines, a mapping or a page rectangle.
std::string MatchDiagnostics() {
    const ApplicationState& app = App();
    if (app.find.current < 0) return {};
    const std::vector<SelectionRect>& lines = app.find.matches[static_cast<size_t>(app.find.current)].lines;
    const std::optional<PageMapping> mapping = app.view.Mapping(app.find.page, app.document.scroll);
    RECT page;
    if (lines.empty() || !mapping || !PageRectInView(app.find.page, page)) return {};
    const tavro::Rect hit = lines.front().Box(), box = mapping->ToUser(page);
    const RECT shown = mapping->ToView(hit);
    return Text(" [hitX ", hit.x0, "..", hit.x1, " hitY ", hit.y0, "..", hit.y1, " | pageDevX ", page.left, "..",
                page.right, " pageDevY ", page.top, "..", page.bottom, " | pagePdfX ", box.x0, "..", box.x1,
                " pagePdfY ", box.y0, "..", box.y1, " | devX ", shown.left, "..", shown.right, " devY ", shown.top,
                "..", shown.bottom, "]");
}

// Nothing is built before uiReady; StoreDiagnostics dereferences the store without a check.
std::string DiagTitleSuffix() {
    const ApplicationState& app = App();
    if (!IsDiagEnabled() || !app.window.uiReady) return {};
    const DiagnosticsState& counts = app.diagnostics;
    return Text(WindowDiagnostics(), StoreDiagnostics(), counts.fit.empty() ? "" : " [" + counts.fit + "]",
                " [paints ribbon ", counts.ribbonPaints, " doc ", counts.compositions, " cap ",
                GetCapture() == app.window.main, "] [layout ", static_cast<int32_t>(app.view.Mode()), " cur ",
                app.view.CurrentPage(), " maxScroll ", app.hasDocument ? app.view.ScrollMax() : -1, " scrollY ",
                app.document.scroll, "]", MatchDiagnostics());
}

// A page number being typed takes the place of both the position and the unsaved mark: 12 shows as
// "go to page 12…". Otherwise a changed document has "*" right after its name, then "page 3 of
// 10".
std::string DocumentTitle() {
    const ApplicationState& app = App();
    // Must be compiled to UTF-8 bytes, since UpdateTitle decodes the whole title as UTF-8.
    constexpr char kDash[] = "  \u2014  ";
    const std::string where = app.pointer.typedPage > 0
                                  ? Text(kDash, "go to page ", app.pointer.typedPage, "\u2026")
                                  : Text(app.document.dirty ? "*" : "", kDash, "page ", app.CurrentPage(), " of ",
                                         app.document.working.pageCount);
    return Text(base::EncodeUtf8(ShownName(app.document.path)), where, kDash, ShownZoomPercent(), "%");
}

}  // namespace

void UpdateTitle() {
    const std::string title = (App().hasDocument ? DocumentTitle() : "RirerIredor") + DiagTitleSuffix();
    SetWindowTextW(App().window.main, base::DecodeUtf8(title).c_str());
}

}  // namespace rireriredor
