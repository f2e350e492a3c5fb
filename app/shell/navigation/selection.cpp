/*
 * Turns a drag or a select-all into two page points, has the engine find the lines between them,
 * and copies their text to the clipboard. App().selection holds the state: BeginSelection sets
 * both ends to one point, MoveSelection shifts the second, and UpdateLines then works out the
 * rectangles anew. Whether anything is selected depends on those rectangles, not on the ends. The
 * text is not kept but taken from the document whenever it is needed.
 */
#include "app/shell/navigation/selection.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "app/shell/navigation/view_mapping.h"
#include "app/shell/services/export.h"
#include "app/shell/state.h"
#include "app/shell/trace_log.h"
#include "app/shell/window/bands.h"
#include "engine/api/geometry.h"
#include "platform/base/numbers.h"
#include "platform/ui/clipboard.h"

namespace rireriredor {
namespace {

// Orders the ends by page only: within one page the engine orders them.
std::pair<PagePoint, PagePoint> OrderedEnds() {
    const SelectionState& selection = App().selection;
    return selection.start.page > selection.end.page ? std::pair(selection.end, selection.start)
                                                     : std::pair(selection.start, selection.end);
}

// The engine takes the text that is nearest, however far away that is. A drag over an empty place is not meant for it.
bool IsBesideText(const PagePoint& from, const PagePoint& to, const std::vector<SelectionRect>& lines) {
    constexpr double kFarthest = 2;  // in heights of a line
    // A drag across pages is accepted without a look at distances, since its points do not share
    // one page's coordinates.
    if (from.page != to.page) return true;
    const tavro::Rect dragged = tavro::Rect{from.x, from.y, to.x, to.y}.Normalised();
    return std::ranges::any_of(lines, [&](const SelectionRect& line) {
        const tavro::Rect box = line.Box();
        // The shorter side is taken as the line's height, so that text running up the page works
        // too. A line of 200 by 12 is reached from less than 24 units away.
        const double reach = kFarthest * std::min(box.Width(), box.Height());
        return box.x0 - reach < dragged.x1 && dragged.x0 < box.x1 + reach && box.y0 - reach < dragged.y1 &&
               dragged.y0 < box.y1 + reach;
    });
}

void UpdateLines() {
    SelectionState& selection = App().selection;
    const auto [first, last] = OrderedEnds();
    // Set even if no line is found, so that ClearSelection has the area painted again.
    selection.shown = true;
    selection.lines.clear();
    SelectionRects(App().document.working.document, first, last, &selection.lines);
    if (!IsBesideText(first, last, selection.lines)) selection.lines.clear();
    InvalidateDocumentArea();
}

// TR_TIA_DUMP: where a line that is copied stands, and its text in ASCII. The engine gives each line as one run.
void TraceRun(const SelectionRect& line, std::u16string_view text) {
    // Places y this far above the lower edge: a box from 100 to 110 gives 102.2.
    constexpr double kDescent = 0.22;  // of the line's height
    if (!std::getenv("TR_TIA_DUMP")) return;
    std::string ascii;
    // One '?' for each UTF-16 unit, so a surrogate pair gives two.
    for (const char16_t unit : text) ascii += unit < 0x80 ? static_cast<char>(unit) : '?';
    const auto number = [](double value) { return base::FormatFixed(value, 1); };
    const tavro::Rect box = line.Box();
    std::fprintf(stderr, "TIA run x=%s y=%s fs=%s adv=%s recs=1 [%s|w=1.000000] -> piece [%s]\n",
                 number(box.x0).c_str(), number(box.y0 + kDescent * box.Height()).c_str(), number(box.Height()).c_str(),
                 number(box.Width()).c_str(), ascii.c_str(), ascii.c_str());
}

// Pairs rectangles and text lines by their order alone: the first rectangle gets the text up to
// the first CR LF, and so on.
void TraceCopy(const std::vector<SelectionRect>& lines, std::u16string_view text) {
    static const TraceLog log("TR_TOOLS_LOG");
    log("ExtractFlow quads=%zu", lines.size());
    const auto number = [](float value) { return base::FormatFixed(value, 1); };
    for (const SelectionRect& line : lines) {
        // Without a further CR LF, find gives npos and the rest of the text is the line. Below,
        // the same limit keeps remove_prefix from going past the end.
        const size_t length = std::min(text.find(u"\r\n"), text.size());
        log("  flow p%d quad=(%s,%s,%s,%s) len=%zu", line.page, number(line.minX).c_str(), number(line.minY).c_str(),
            number(line.maxX).c_str(), number(line.maxY).c_str(), length);
        TraceRun(line, text.substr(0, length));
        text.remove_prefix(std::min(length + 2, text.size()));
    }
}

// A point beside the pages is taken to the nearest one, so that a drag may leave the page and
// still select. Takes client coordinates.
PagePoint PointAt(int x, int y) {
    const RECT& area = App().window.documentArea;
    PagePoint point;
    ViewToPage(PageNear(x - area.left, y - area.top), x - area.left, y - area.top, point);
    return point;
}

// The clipboard must be open and emptied already. SetClipboardData wants moveable memory and owns
// it once it has taken it.
void SetClipboardBytes(UINT format, const void* data, size_t size) {
    const HGLOBAL memory = GlobalAlloc(GMEM_MOVEABLE, size);
    if (!memory) return;
    std::memcpy(GlobalLock(memory), data, size);
    GlobalUnlock(memory);
    SetClipboardData(format, memory);
}

bool CopyTextAndHtml(const std::u16string& text, const std::string& html) {
    // An empty text is turned away before EmptyClipboard, so that what the clipboard holds is not
    // lost for nothing.
    if (text.empty() || !OpenClipboard(App().window.main)) return false;
    EmptyClipboard();
    // CF_UNICODETEXT ends with a null character, hence one more than the size.
    SetClipboardBytes(CF_UNICODETEXT, text.c_str(), (text.size() + 1) * sizeof(char16_t));
    if (!html.empty()) SetClipboardBytes(CF_HTML, html.data(), html.size());
    CloseClipboard();
    return true;
}

}  // namespace

bool IsHandMode() {
    return App().pointer.handMode;
}

void SetHandMode(bool hand) {
    App().pointer.handMode = hand;
    if (hand) ClearSelection();
    InvalidateWindow();
}

// Asks for lines rather than `shown`, which is also set when a drag met no text.
bool HasTextSelection() {
    return App().hasDocument && !App().selection.lines.empty();
}

void BeginSelection(int x, int y) {
    // Has to come first, because it resets the whole state, `selecting` and `pressed` included.
    ClearSelection();
    SelectionState& selection = App().selection;
    selection.selecting = true;
    selection.pressed = {x, y};
    selection.start = selection.end = PointAt(x, y);
}

void MoveSelection(int x, int y) {
    App().selection.end = PointAt(x, y);
    UpdateLines();
}

void ClearSelection() {
    // `shown` must be read before the reset, or the old highlights would stay on the screen.
    if (App().selection.shown) InvalidateDocumentArea();
    App().selection = {};
}

void SelectAll() {
    ApplicationState& app = App();
    const int32_t page = app.CurrentPage();
    tavro::PageGeometry geometry;
    if (!app.hasDocument || !app.view.Geometry(page, &geometry)) return;
    ClearSelection();
    // From beyond the top left corner to beyond the bottom right one; y grows upwards in page
    // space.
    app.selection.start = {page, -kBeyondPage, kBeyondPage};
    app.selection.end = {page, kBeyondPage, -kBeyondPage};
    UpdateLines();
    if (!app.selection.lines.empty()) return;
    const tavro::Rect& box = geometry.VisibleBox();
    const auto f = [](double value) { return static_cast<float>(value); };
    // A page without text gets its whole visible box as the one line, so that it is seen as
    // selected and HasTextSelection holds.
    app.selection.lines.push_back({page, f(box.x0), f(box.y0), f(box.x1), f(box.y1)});
}

std::vector<SelectionRect> SelectionTextRects() {
    return App().selection.lines;
}

std::u16string ExtractSelection(std::vector<SelectionRect>* boxes) {
    if (!App().hasDocument || App().selection.lines.empty()) return {};
    const auto [first, last] = OrderedEnds();
    const std::u16string text = TextBetween(App().document.working.document, first, last, boxes);
    TraceCopy(App().selection.lines, text);
    return text;
}

TextPiece SelectionOnPage(int32_t page) {
    TextPiece piece;
    std::ranges::copy_if(App().selection.lines, std::back_inserter(piece.lines),
                         [&](const SelectionRect& line) { return line.page == page; });
    // Also keeps pages outside the selection from the steps below, which would put the two ends on
    // different pages in the wrong order.
    if (piece.lines.empty()) return piece;
    auto [first, last] = OrderedEnds();
    // Cuts the selection down to this page. If it runs from page 2 to 5, page 2 keeps its first
    // end and gets a new last one, while page 3 gets both from beyond its corners.
    if (first.page < page) first = {page, -kBeyondPage, kBeyondPage};
    if (last.page > page) last = {page, kBeyondPage, -kBeyondPage};
    piece.text = TextBetween(App().document.working.document, first, last);
    return piece;
}

void CopySelection() {
    std::vector<SelectionRect> lines;
    const std::u16string text = ExtractSelection(&lines);
    const exports::TextWithTables arranged = exports::ArrangeTables(text, lines);
    // An empty arranged text means that there was nothing to arrange, and the plain text is
    // copied.
    arranged.text.empty() ? CopyText(text) : CopyTextAndHtml(arranged.text, arranged.html);
}

bool CopyText(const std::u16string& text) {
    return CopyTextAndHtml(text, {});
}

}  // namespace rireriredor
