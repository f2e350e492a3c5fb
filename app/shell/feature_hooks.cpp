/*
 * Passes the shell's events and commands on to the feature packages, through the table of hooks
 * that SetPackages stores. Questions go from package to package until one answers true; notices
 * reach every package that has the hook. RunCommand looks a command up in the packages first and
 * then in the shell's own tables. Input that may edit is held back while the disk of the document
 * does not answer. OnDestroy empties the table, after which the calls here find no package.
 */
#include "app/shell/feature_hooks.h"

#include <algorithm>
#include <utility>

#include "app/chrome/commands.h"
#include "app/shell/diagnostics.h"
#include "app/shell/documents/tabs/disk_of_tab.h"
#include "app/shell/failures.h"
#include "app/shell/services/service.h"
#include "app/shell/shell_commands.h"
#include "app/shell/state.h"
#include "app/shell/window/appearance.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/input.h"
#include "app/shell/window/window_chrome.h"

namespace rireriredor {

namespace features {
namespace {

std::vector<FeatureHooks> packages;
std::vector<std::function<void()>> withdrawals;

// Stops at the first package that answers true, so those behind it never see the event; the order
// of the table decides who wins. The arguments are passed on without forwarding, so that no
// package can move them away from the next.
template <typename Hook, typename... Arguments>
bool AskFirst(Hook FeatureHooks::*hook, Arguments&&... arguments) {
    return std::ranges::any_of(packages, [&](const FeatureHooks& p) { return p.*hook && (p.*hook)(arguments...); });
}

template <typename Hook, typename... Arguments>
void TellAll(Hook FeatureHooks::*hook, Arguments&&... arguments) {
    for (const FeatureHooks& package : packages) {
        if (package.*hook) (package.*hook)(arguments...);
    }
}

// Takes a lap after each package, also one without the hook, so that a slow package shows up under
// its own name.
template <typename Hook, typename... Arguments>
void TellAllTimed(const char* heading, Hook FeatureHooks::*hook, Arguments&&... arguments) {
    PhaseTimer timer(heading);
    for (const FeatureHooks& package : packages) {
        if (package.*hook) (package.*hook)(arguments...);
        timer.Lap(package.name);
    }
}

// The result points into the table itself and is valid only as long as that table is left alone.
const PackageCommand* RowOf(const std::vector<PackageCommand>& table, int32_t command) {
    const auto row = std::ranges::find(table, command, &PackageCommand::command);
    return row == table.end() ? nullptr : &*row;
}

const PackageCommand* FindPackageCommand(int32_t command) {
    for (const FeatureHooks& package : packages) {
        if (const PackageCommand* row = RowOf(package.commands, command)) return row;
    }
    return nullptr;
}

}  // namespace

void SetPackages(std::vector<FeatureHooks> table) {
    packages = std::move(table);
}

// A package's row hides a shell row with the same number.
const PackageCommand* FindCommand(int32_t command) {
    if (const PackageCommand* row = FindPackageCommand(command)) return row;
    const PackageCommand* row = RowOf(ShellCommands(), command);
    return row ? row : RowOf(AppearanceCommands(), command);
}

void InitAll() {
    TellAllTimed("[init]      %-18s %5u ms\n", &FeatureHooks::init);
}
void CreatePanels() {
    TellAll(&FeatureHooks::createPanels);
}
void OnDocChanged() {
    TellAllTimed("[pkg]      %-18s %5u ms\n", &FeatureHooks::onDocChanged);
}
void OnLayout() {
    TellAll(&FeatureHooks::onLayout);
}
void OnTimer() {
    TellAll(&FeatureHooks::onTimer);
}
void PaintOverlay(const Painter& painter) {
    TellAll(&FeatureHooks::paintOverlay, painter);
}
void OnDestroy() {
    // From here on no hook is called: not by a package that gives its bands back, nor when the tabs are closed.
    for (const FeatureHooks& package : std::exchange(packages, {})) {
        if (package.onDestroy) package.onDestroy();
    }
    // Runs after every package has had its last call. The list is taken out first, so it cannot
    // change while it is walked.
    for (const auto& withdraw : std::exchange(withdrawals, {})) withdraw();
}
// True without asking a package means that the key is swallowed. Keys with control, and those up
// to kKeyHome apart from the four named, go to the packages without a look at the disk.
bool OnKey(const KeyPress& key) {
    // Scrolling waits for no disk, nor does the way to another tab.
    const bool mayEdit = !key.control && (key.key > kKeyHome || key.key == kKeySpace || key.key == kKeyEnter ||
                                          key.key == kKeyTab || key.key == kKeyBackspace);
    return (mayEdit && !DoesDiskAnswer(App().document.working)) || AskFirst(&FeatureHooks::onKey, key);
}
bool OnCharacter(char16_t unit) {
    return AskFirst(&FeatureHooks::onCharacter, unit);
}
// Only presses over the document wait for the disk. Moves and releases always reach the packages,
// so a drag that has begun can end.
bool OnMouse(const MouseInput& mouse) {
    const bool isPress = mouse.action == MouseAction::Press || mouse.action == MouseAction::DoubleClick ||
                         mouse.action == MouseAction::RightClick;
    return (isPress && IsInDocumentArea(mouse.at.x, mouse.at.y) && !DoesDiskAnswer(App().document.working)) ||
           AskFirst(&FeatureHooks::onMouse, mouse);
}
std::optional<Cursor> CursorAt(POINT at) {
    for (const FeatureHooks& package : packages) {
        if (const std::optional<Cursor> cursor = package.cursorAt ? package.cursorAt(at) : std::nullopt) return cursor;
    }
    return std::nullopt;
}
bool ShowSelectionMenu() {
    return AskFirst(&FeatureHooks::showSelectionMenu);
}
bool IsToolActive() {
    return AskFirst(&FeatureHooks::isToolActive);
}
void DeselectAll() {
    TellAll(&FeatureHooks::deselectAll);
}
void DropSelection() {
    TellAll(&FeatureHooks::dropSelection);
}
void OnEdited(const EditedPages& edited) {
    TellAll(&FeatureHooks::onEdited, edited);
}
void OnThemeChanged() {
    TellAll(&FeatureHooks::onThemeChanged);
}
void OnCaptureLost() {
    TellAll(&FeatureHooks::onCaptureLost);
}

}  // namespace features

// For what a package has registered elsewhere: the function runs once, in OnDestroy, in the order
// of registration.
void WhenPackagesEnd(std::function<void()> withdraw) {
    features::withdrawals.push_back(std::move(withdraw));
}

// False means that nobody has the command or that it is greyed. True means only that it was taken:
// also when the disk does not answer and nothing has run, or when the command has failed and the
// user was told.
bool RunCommand(int32_t command, int32_t argument) {
    const PackageCommand* row = features::FindCommand(command);
    if (!row || !row->enabled()) return false;
    // Saving, closing and other tabs are the shell's own, and wait for no disk.
    if (features::FindPackageCommand(command) && !DoesDiskAnswer(App().document.working)) return true;
    // After the call `row` may dangle, so nothing below uses it.
    const CommandAction run = row->run;  // the tables go when the window does, which may be meanwhile
    try {
        run(argument);
    } catch (...) {
        TellOfFailure(std::current_exception(), CommandLabel(command));
    }
    // A command may have changed what is enabled or checked, but there is nothing to refresh
    // before the window is ready or while it closes.
    if (App().window.uiReady && !App().closing) chrome::ShowCommandStates();
    return true;
}

// Stops at the first refusal: packages earlier in the table have then committed already, later
// ones have not been asked. No document, or a package without the hook, counts as success.
bool CommitTyping() {
    const auto commits = [](const FeatureHooks& package) { return !package.commitTyping || package.commitTyping(); };
    return !HasDocument() || std::ranges::all_of(features::packages, commits);
}

// Unlike CommitTyping this goes through all packages and ignores the answer of commitTyping, which
// is called only where setTypingAside is missing.
void SetTypingAside() {
    if (!HasDocument()) return;
    for (const FeatureHooks& package : features::packages) {
        if (package.setTypingAside) {
            package.setTypingAside();
        } else if (package.commitTyping) {
            package.commitTyping();
        }
    }
}

bool IsTyping() {
    return features::AskFirst(&FeatureHooks::isTyping);
}

}  // namespace rireriredor
