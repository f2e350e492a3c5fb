#include "app/shell/documents/tabs/held_work.h"

#include <algorithm>
#include <utility>

#include "app/chrome/control_input.h"
#include "app/rendering/page_text.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/page_ids.h"
#include "app/shell/navigation/selection.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/services/service.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"

namespace rireriredor {
namespace {

std::vector<HoldHook> hooks;
uint64_t heldText = 0;  // its tab

// Finds again what was found on the page that is shown, or else on one beside it, and the match from which Find Next
// goes on.
void FindAgain(int32_t page, int32_t current) {
    FindState& find = App().find;
    std::vector<int32_t> pages = VisiblePages();
    pages.insert(pages.begin(), page);
    for (const int32_t each : pages) {
        if (each > App().document.working.pageCount) continue;
        find.matches = PageText(App().document.working.document, each).FindAll(find.lastText, find.lastMatchCase);
        if (find.matches.empty()) continue;
        find.page = each;
        find.current = std::min(current, static_cast<int32_t>(find.matches.size()) - 1);
        return;
    }
}

// Whether a page has the number that it had when this was called.
std::function<bool()> StaysInPlace(int32_t page) {
    return [page, id = IdOfPage(page)] { return PageWithId(id) == page; };
}

// The selected text, and the matches of the search, unless their pages have gone or moved. In a file that another
// program has written they are what has the same words there.
std::function<void()> HoldSelectedText() {
    const ApplicationState& app = App();
    return [serial = DocumentSerial(), selection = app.selection, words = ExtractSelection(), page = app.find.page,
            current = app.find.current, matches = app.find.matches, text = app.find.lastText,
            startStays = StaysInPlace(app.selection.start.page), endStays = StaysInPlace(app.selection.end.page),
            matchesStay = StaysInPlace(app.find.page)] {
        ApplicationState& now = App();
        const bool isSame = serial == DocumentSerial();
        if (selection.shown && !now.selection.shown && startStays() && endStays()) {
            now.selection = selection;
            if (!isSame && ExtractSelection() != words) ClearSelection();
        }
        if (page < 0 || !matchesStay() || now.find.page >= 0 || now.find.lastText != text) return;
        if (!isSame) return FindAgain(page, current);
        now.find.page = page;
        now.find.current = current;
        now.find.matches = matches;
    };
}

}  // namespace

void HoldWith(HoldHook hold) {
    if (hooks.empty()) WhenPackagesEnd([] { hooks.clear(); });
    hooks.push_back(std::move(hold));
}

HeldWork::HeldWork(Text text)
    : tab_(TabSerial()), textAround_(std::exchange(heldText, text == Text::Ends ? 0 : TabOfText())) {
    if (!HasDocument()) return;
    std::vector<std::function<void()>> work;
    for (const HoldHook& hold : hooks) {
        if (std::function<void()> putBack = hold()) work.push_back(std::move(putBack));
    }
    work.push_back(HoldSelectedText());
    // A panel that comes back with the work finds the pages where they stood beside it.
    putBack_ = [work = std::move(work), showPages = HoldPagesBesidePanels()] {
        const RECT area = DocumentArea();
        for (const auto& putBack : work) putBack();
        const RECT now = DocumentArea();
        if (!EqualRect(&area, &now)) showPages();
    };
}

HeldWork::~HeldWork() {
    heldText = textAround_;
    if (App().closing || !tab_ || !putBack_) return;
    for (int32_t index = 0; index < TabCount(); ++index) {
        TabRecord& tab = TabAt(index);
        if (tab.serial == tab_) tab.heldWork.push_back(std::move(putBack_));
    }
    if (TabSerial() == tab_) PutBackHeldWork();
}

uint64_t TabOfText() {
    return KeyboardHolder() || IsTyping() ? TabSerial() : heldText;
}

void KeepHalfTyped() {
    App().document.isHalfTyped = true;
}

void PutBackHeldWork() {
    App().document.isHalfTyped = false;
    for (const auto& putBack : std::exchange(App().document.heldWork, {})) putBack();
}

}  // namespace rireriredor
