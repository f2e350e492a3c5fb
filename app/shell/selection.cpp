#include "app/shell/selection.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <memory>

#include "app/shell/layout.h"
#include "app/shell/page_text.h"
#include "app/shell/state.h"
#include "app/shell/view_mapping.h"
#include "platform/ui/clipboard.h"

namespace rireriredor {
namespace {

// The pages under the selection, read once for as long as the mouse is down.
std::map<int32_t, std::unique_ptr<PageText>>& PagesBeingSelected() {
    static std::map<int32_t, std::unique_ptr<PageText>> pages;
    return pages;
}

const PageText& TextOf(int32_t page) {
    std::unique_ptr<PageText>& text = PagesBeingSelected()[page];
    if (!text) text = std::make_unique<PageText>(App().document.working.document, page);
    return *text;
}

// Calls `take` for the selected piece of every page, in the order of the pages.
template <class Take>
void ForEachPiece(const Take& take) {
    const SelectionState& selection = App().selection;
    PagePoint first = selection.start, last = selection.end;
    if (first.page > last.page) std::swap(first, last);
    const float from[] = {first.x, first.y}, to[] = {last.x, last.y};
    for (int32_t page = first.page; page && page <= last.page; ++page) {
        const bool whole = selection.wholePages;
        take(TextOf(page).Between(page == first.page && !whole ? from : nullptr,
                                  page == last.page && !whole ? to : nullptr));
    }
}

void UpdateLines() {
    SelectionState& selection = App().selection;
    selection.lines.clear();
    ForEachPiece([&](const TextPiece& piece) {
        selection.lines.insert(selection.lines.end(), piece.lines.begin(), piece.lines.end());
    });
    InvalidateDocumentArea();
}

PagePoint PointAt(int x, int y) {
    const RECT& area = App().window.documentArea;
    PagePoint point;
    ViewToPage(PageNear(x - area.left, y - area.top), x - area.left, y - area.top, point);
    return point;
}

}  // namespace

void BeginSelection(int x, int y) {
    ClearSelection();
    SelectionState& selection = App().selection;
    selection.selecting = true;
    selection.pressed = {x, y};
    selection.start = selection.end = PointAt(x, y);
}

void MoveSelection(int x, int y) {
    SelectionState& selection = App().selection;
    selection.end = PointAt(x, y);
    selection.shown = true;
    UpdateLines();
}

void EndSelection() {
    App().selection.selecting = false;
    PagesBeingSelected().clear();
}

void ClearSelection() {
    PagesBeingSelected().clear();
    if (App().selection.shown) InvalidateDocumentArea();
    App().selection = {};
}

void SelectAll() {
    ClearSelection();
    SelectionState& selection = App().selection;
    selection.start.page = selection.end.page = App().CurrentPage();
    selection.wholePages = selection.shown = true;
    UpdateLines();
    EndSelection();
}

std::u16string SelectedText() {
    std::u16string text;
    if (!App().hasDocument || !App().selection.shown) return text;
    ForEachPiece([&](const TextPiece& piece) {
        if (!text.empty() && !piece.text.empty()) text += u'\n';
        text += piece.text;
    });
    if (!App().selection.selecting) PagesBeingSelected().clear();
    return text;
}

void CopySelection() {
    const std::u16string text = SelectedText();
    if (text.empty() || !OpenClipboard(App().window.main)) return;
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
