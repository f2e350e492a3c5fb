/*
 * Carries out the commands for skin, night mode, the quick access row, touch mode and the status
 * bar. A table ties each command to its action and, where there is a state to show, to a test of
 * it. The actions for skin, night mode, quick access and touch write the choice to the settings,
 * then hand it to the chrome or have the window painted anew. A new skin or night mode ends in
 * ShowNewTheme.
 */
#include "app/shell/window/appearance.h"

#include "app/chrome/command_names.h"
#include "app/chrome/ribbon_tables.h"
#include "app/chrome/theme.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/services/reading_aids.h"
#include "app/shell/settings/settings.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/window_chrome.h"

namespace rireriredor {
namespace {

// Flips the stored setting first, because ApplyHiddenQuickAccessItems reads the whole row back
// from the settings. A number outside the row is ignored.
void ToggleQuickAccessItem(int32_t item) {
    if (item < 0 || item >= kQatItemCount) return;
    WriteQatItemHidden(item, !ReadQatItemHidden(item));
    ApplyHiddenQuickAccessItems();
    Relayout();
    InvalidateWindow();
}

void ShowNewTheme() {
    features::OnThemeChanged();
    Relayout();
    // The child windows paint themselves, so they are told to redraw as well.
    RedrawWindow(App().window.main, nullptr, nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_ALLCHILDREN);
}

void ChooseSkin(int32_t skin) {
    if (skin < 0 || skin >= kSkinCount) return;
    if (skin == kCustomSkin) {
        const std::optional<COLORREF> colour = ChooseColour(static_cast<COLORREF>(ReadThemeCustomRawColor()));
        // Leaving the picker without a colour ends here, before anything is written, so the
        // present skin stays.
        if (!colour) return;
        WriteThemeCustomRawColor(static_cast<int32_t>(*colour));
        SetCustomSkinColor(*colour);
        // Read back only after SetCustomSkinColor, so that the stored colour is the one derived
        // from the new choice.
        WriteThemeCustomColor(static_cast<int32_t>(SkinColor(kCustomSkin)));
    }
    WriteThemeIndex(skin);
    chrome::SetSkin(skin);
    ShowNewTheme();
}

void SetTouchMode(bool touch) {
    WriteMouseMode(touch);
    InvalidateWindow();
}

void ShowStatusBarForGood() {
    reading_aids::StopHidingStatusBar();
    chrome::ShowStatusBar(true);
}

void ShowPlainDay() {
    // The day command counts as chosen only with neither darkness nor a tint, so both are taken
    // away.
    reading_aids::TakeTintOff();
    SetNightMode(false);
}

}  // namespace

const std::vector<PackageCommand>& AppearanceCommands() {
    static const std::vector<PackageCommand> commands = {
        {cmd::kNightMode, [] { SetNightMode(true); }, Always, chrome::IsDark},
        {cmd::kDayMode, ShowPlainDay, Always, [] { return !chrome::IsDark() && !reading_aids::HasTint(); }},
        {cmd::kSkin, ChooseSkin, Always},
        {cmd::kQatCustomize, ToggleQuickAccessItem, Always},
        {cmd::kMouseMode, [] { SetTouchMode(false); }, Always, [] { return !IsTouchMode(); }},
        {cmd::kTouchMode, [] { SetTouchMode(true); }, Always, IsTouchMode},
        {cmd::kStatusBarShow, ShowStatusBarForGood, Always, chrome::IsStatusBarShown},
        {cmd::kStatusBarHide, [] { chrome::ShowStatusBar(false); }, Always, [] { return !chrome::IsStatusBarShown(); }},
    };
    return commands;
}

void ApplyHiddenQuickAccessItems() {
    for (int32_t item = 0; item < kQatItemCount; ++item) {
        chrome::SetQatItemHidden(QatItemId(item), ReadQatItemHidden(item));
    }
}

void SetNightMode(bool dark) {
    WriteSettingBool(u"dark", dark);
    chrome::SetDark(dark);
    ShowNewTheme();
}

}  // namespace rireriredor
