#include "app/export/hooks.h"

#include <utility>

#include "app/chrome/ribbon_tables.h"
#include "app/chrome/theme.h"
#include "app/export/commands/email_tabs.h"
#include "app/export/commands/export_commands.h"
#include "app/export/misc/session.h"
#include "app/export/misc/snapshot.h"
#include "app/export/targets/outside_targets.h"
#include "app/shell/package.h"
#include "app/shell/shell_commands.h"
#include "app/shell/window/window_chrome.h"
#include "platform/mail/mail.h"

namespace rireriredor::misc {
namespace {

bool isFirstTick = true;

void ToggleBookmark() {
    ToggleReadingBookmark(ActivePath(), CurrentPage());
    InvalidateWindow();
}

bool IsBookmarked() {
    return HasDocument() && HasReadingBookmark(ActivePath(), CurrentPage());
}

void ApplyQatHidden() {
    for (int32_t item = 0; item < kQatItemCount; ++item) {
        chrome::SetQatItemHidden(QatItemId(item), ReadQatItemHidden(item));
    }
}

void ToggleQatItem(int32_t item) {
    if (item < 0 || item >= kQatItemCount) return;
    WriteQatItemHidden(item, !ReadQatItemHidden(item));
    ApplyQatHidden();
    Relayout();
    InvalidateWindow();
}

void ChooseSkin(int32_t skin) {
    if (skin < 0 || skin >= kSkinCount) return;
    WriteThemeIndex(skin);
    if (skin == kCustomSkin) WriteThemeCustomColor(static_cast<int32_t>(SkinColor(kCustomSkin)));
    chrome::SetSkin(skin);
    ShowNewTheme();
}

void SetTouchMode(bool touch) {
    WriteMouseMode(touch);
    InvalidateWindow();
}

bool CanEmail() {
    static const bool hasMail = mail::IsMapiAvailable();
    return HasDocument() && hasMail;
}

bool CanSendToEvernote() {
    return HasDocument() && !office::ProbeOfficeTargets().enScriptPath.empty();
}

bool CanSendToOneNote() {
    if (!HasDocument()) return false;
    const office::OfficeTargetAvailability& targets = office::ProbeOfficeTargets();
    return targets.oneNoteApplication || !targets.oneNotePrinter.empty();
}

void Export(int32_t target) {
    ExportToOffice(static_cast<OfficeTarget>(target));
}

std::vector<PackageCommand> Commands() {
    return {
        {cmd::kSnapshot, ToggleSnapshot, HasDocument, IsSnapshotOn},
        {cmd::kReadingBookmark, ToggleBookmark, HasDocument, IsBookmarked},
        {cmd::kQatCustomize, ToggleQatItem, Always},
        {cmd::kSkin, ChooseSkin, Always},
        {cmd::kMouseMode, [] { SetTouchMode(false); }, Always, [] { return !IsTouchMode(); }},
        {cmd::kTouchMode, [] { SetTouchMode(true); }, Always, IsTouchMode},
        {cmd::kEmailAllTabs, EmailAllOpenTabs, CanEmail},
        {cmd::kExportOffice, [] {}},  // the button of the menu with the four below
        {cmd::kExportWord, Export, [] { return HasDocument() && office::ProbeOfficeTargets().word; }},
        {cmd::kExportExcel, Export},
        {cmd::kExportPowerpoint, Export},
        {cmd::kExportXps, Export, [] { return HasDocument() && office::ProbeOfficeTargets().xpsPrinter; }},
        {cmd::kShareEvernote, EvernoteCommand, CanSendToEvernote},
        {cmd::kShareOneNote, OneNoteCommand, CanSendToOneNote},
    };
}

void Init(HWND) {
    ApplyQatHidden();
    isFirstTick = true;
}

void OnDocChanged() {
    static DocumentWatch document;
    if (document.Changed()) CancelSnapshot();
}

void OnTimer() {
    if (const std::u16string failure = mail::TakeLateFailure(); !failure.empty()) Warn(failure);
    if (!std::exchange(isFirstTick, false)) return;
    mail::RemoveOldAttachments();
    RestoreSession();
}

void OnDestroy() {
    CancelSnapshot();
    SaveSession();
}

// The shortcuts of these commands hold with Shift too.
bool OnKey(int key, bool control, bool) {
    if (key == VK_ESCAPE && IsSnapshotOn()) {
        CancelSnapshot();
        return true;
    }
    if (!control) return key == VK_F1 && RunCommand(cmd::kHelpUserManual);
    return (key == 'B' && RunCommand(cmd::kReadingBookmark)) || (key == 'K' && RunCommand(cmd::kPreferences));
}

}  // namespace

FeatureHooks Hooks() {
    return {.name = "misc",
            .commands = Commands(),
            .init = Init,
            .onDocChanged = OnDocChanged,
            .onTimer = OnTimer,
            .paintOverlay = PaintSnapshotBand,
            .onDestroy = OnDestroy,
            .onKey = OnKey,
            .onMouse = OnSnapshotMouse,
            .onSetCursor = OnSnapshotCursor,
            .onCaptureLost = OnSnapshotCaptureLost,
            .isToolActive = IsSnapshotOn,
            .deselectAll = CancelSnapshot};
}

}  // namespace rireriredor::misc
