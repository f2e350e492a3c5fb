/*
 * Keeps the selected text of the active document as two page points, from which UpdateLines makes
 * the rectangles to paint and ExtractSelection the text. BeginSelection sets both points and
 * MoveSelection moves the second. They stay in the order of the drag, so both readers swap them
 * when it went to an earlier page.
 */
#include "app/shell/selection.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "app/shell/layout.h"
#include "app/shell/page_text.h"
#include "app/shell/state.h"
#include "app/shell/view_mapping.h"
#include "app/view/page_selection.h"
#include "platform/ui/clipboard.h"

namespace rireriredor {
namespace {

// Beyond every page: before the beginning of its text, and behind its end.
constexpr float kFar = std::numeric_limits<float>::max();

void UpdateLines() {
    SelectionState& selection = App().selection;
    PagePoint first = selection.start, last = selection.end;
    if (first.page > last.page) std::swap(first, last);
    std::vector<SelectionRect> rects;
    // After the swap a page of 0 in either point stands here. No rectangles are made then, and the
    // old lines go.
    if (first.page) {
        SelectionRects(App().document.working.document, first.page, first.x, first.y, last.page, last.x, last.y,
                       &rects);
    }
    selection.lines.clear();
    for (const SelectionRect& r : rects) selection.lines.push_back({r.page, r.minX, r.minY, r.maxX, r.maxY});
    InvalidateDocumentArea();
}

PagePoint PointAt(int x, int y) {
    const RECT& area = App().window.documentArea;
    PagePoint point;
    // Client coordinates become those of the document area: with its corner at (20, 50), a press
    // at (120, 90) is looked up at (100, 40).
    ViewToPage(PageNear(x - area.left, y - area.top), x - area.left, y - area.top, point);
    return point;
}

}  // namespace

void BeginSelection(int x, int y) {
    ClearSelection();
    SelectionState& selection = App().selection;
    selection.selecting = true;
    selection.pressed = {x, y};
    // No lines are made yet, so a press without a move selects nothing.
    selection.start = selection.end = PointAt(x, y);
}

void MoveSelection(int x, int y) {
    App().selection.end = PointAt(x, y);
    App().selection.shown = true;
    UpdateLines();
}

void ClearSelection() {
    // Has to come before the reset, which forgets that something was shown.
    if (App().selection.shown) InvalidateDocumentArea();
    App().selection = {};
}

void SelectAll() {
    ClearSelection();
    const int32_t page = App().CurrentPage();
    // From beyond the top left to beyond the bottom right, as y grows upwards on a page.
    // ExtractSelection knows a whole page by these exact values.
    App().selection.start = {page, -kFar, kFar};
    App().selection.end = {page, kFar, -kFar};
    App().selection.shown = true;
    UpdateLines();
}

std::u16string ExtractSelection() {
    const SelectionState& selection = App().selection;
    std::u16string text;
    if (!App().hasDocument || selection.lines.empty()) return text;
    PagePoint first = selection.start, last = selection.end;
    if (first.page > last.page) std::swap(first, last);
    const float from[] = {first.x, first.y}, to[] = {last.x, last.y};
    for (int32_t page = first.page; page <= last.page; ++page) {
        // A null bound means the page's own beginning or end. From page 2 to 4, page 2 runs from
        // the point to its end, page 3 is taken whole, and page 4 runs up to the point.
        const bool fromStart = page > first.page || first.x == -kFar, toEnd = page < last.page || last.x == kFar;
        const TextPiece piece =
            PageText(App().document.working.document, page).Between(fromStart ? nullptr : from, toEnd ? nullptr : to);
        // Pages without text add no empty line.
        if (!text.empty() && !piece.text.empty()) text += u'\n';
        text += piece.text;
    }
    return text;
}

void CopySelection() {
    const std::u16string text = ExtractSelection();
    // Without text the clipboard keeps what it has.
    if (text.empty() || !OpenClipboard(App().window.main)) return;
    // CF_UNICODETEXT ends with a zero character, so three characters take 8 bytes.
    const size_t size = (text.size() + 1) * sizeof(char16_t);
    EmptyClipboard();
    if (const HGLOBAL memory = GlobalAlloc(GMEM_MOVEABLE, size)) {
        std::memcpy(GlobalLock(memory), text.c_str(), size);
        GlobalUnlock(memory);
        SetClipboardData(CF_UNICODETEXT, memory);
    }
    CloseClipboard();
}

}  // namespace rireriredor
