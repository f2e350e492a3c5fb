#include "app/shell/documents/tabs/held_work.h"

#include <utility>

#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/services/service.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"

namespace rireriredor {
namespace {

std::vector<HoldHook> hooks;

// The selected text, and the match from which Find Next goes on.
std::function<void()> HoldSelectedText() {
    ApplicationState& app = App();
    return [selection = app.selection, page = app.find.page, current = app.find.current, matches = app.find.matches,
            text = app.find.lastText] {
        ApplicationState& now = App();
        if (selection.shown && !now.selection.shown) now.selection = selection;
        if (now.find.page >= 0 || now.find.lastText != text) return;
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

HeldWork::HeldWork() : tab_(TabSerial()) {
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
    if (App().closing || !tab_ || !putBack_) return;
    for (int32_t index = 0; index < TabCount(); ++index) {
        TabRecord& tab = TabAt(index);
        if (tab.serial == tab_) tab.heldWork.push_back(std::move(putBack_));
    }
    if (TabSerial() == tab_) PutBackHeldWork();
}

void KeepHalfTyped() {
    App().document.isHalfTyped = true;
}

void PutBackHeldWork() {
    App().document.isHalfTyped = false;
    for (const auto& putBack : std::exchange(App().document.heldWork, {})) putBack();
}

}  // namespace rireriredor
