#include "app/shell/feature_hooks.h"

#include <algorithm>
#include <utility>

#include "app/shell/diagnostics.h"
#include "app/shell/state.h"

namespace rireriredor {

bool DocumentWatch::Changed() {
    const ApplicationState& app = App();
    const tavro::Handle document = app.hasDocument ? app.document.working.document : nullptr;
    const std::u16string path = app.hasDocument ? app.document.path : std::u16string();
    // A handle is an address: a later document may get the same one.
    const bool changed = document != document_ || path != path_;
    document_ = document;
    path_ = path;
    return changed;
}

namespace features {
namespace {

std::vector<FeatureHooks> packages;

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

template <typename Hook>
bool AnyHas(Hook FeatureHooks::*hook) {
    return std::ranges::any_of(packages, [&](const FeatureHooks& p) { return p.*hook != nullptr; });
}

template <typename Hook, typename... Arguments>
void TellAllTimed(const char* heading, Hook FeatureHooks::*hook, Arguments&&... arguments) {
    PhaseTimer timer(heading);
    for (const FeatureHooks& package : packages) {
        if (package.*hook) (package.*hook)(arguments...);
        timer.Lap(package.name);
    }
}

}  // namespace

void SetPackages(std::vector<FeatureHooks> table) {
    packages = std::move(table);
}

bool IsEnabled(int32_t command, bool& enabled) {
    return AskFirst(&FeatureHooks::isEnabled, command, enabled);
}
bool IsChecked(int32_t command, bool& checked) {
    return AskFirst(&FeatureHooks::isChecked, command, checked);
}
bool IsCheckedFor(int32_t command, int32_t value, bool& checked) {
    return AskFirst(&FeatureHooks::isCheckedFor, command, value, checked);
}
bool Execute(int32_t command, int32_t argument) {
    return AskFirst(&FeatureHooks::execute, command, argument);
}
void InitAll(HWND main) {
    TellAllTimed("[init]      %-18s %5u ms\n", &FeatureHooks::init, main);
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
void PaintOverlay(HDC dc) {
    TellAll(&FeatureHooks::paintOverlay, dc);
}
void OnDestroy() {
    TellAll(&FeatureHooks::onDestroy);
    packages.clear();  // the tabs are closed after this
}
bool OnCommand(int id, int notification, HWND control) {
    return AskFirst(&FeatureHooks::onCommand, id, notification, control);
}
bool OnKey(int key, bool control, bool shift) {
    return AskFirst(&FeatureHooks::onKey, key, control, shift);
}
bool OnMouse(UINT message, int x, int y, WPARAM wParam) {
    return AskFirst(&FeatureHooks::onMouse, message, x, y, wParam);
}
bool OnSetCursor(int x, int y) {
    return AskFirst(&FeatureHooks::onSetCursor, x, y);
}
bool IsToolActive() {
    return AskFirst(&FeatureHooks::isToolActive);
}
void DeselectAll() {
    TellAll(&FeatureHooks::deselectAll);
}
void CloseSplit() {
    TellAll(&FeatureHooks::closeSplit);
}
bool CanMarkText() {
    return AnyHas(&FeatureHooks::markupTextSelection);
}
bool MarkupTextSelection(int32_t kind, std::span<const SelectionRect> lines) {
    return AskFirst(&FeatureHooks::markupTextSelection, kind, lines);
}
bool CanMakeSearchable() {
    return AnyHas(&FeatureHooks::makeSearchable) && !AskFirst(&FeatureHooks::hasSearchableText);
}
bool MakeSearchable() {
    return AskFirst(&FeatureHooks::makeSearchable);
}

}  // namespace features
}  // namespace rireriredor
