#include "app/shell/documents/tabs/session.h"

#include <algorithm>
#include <utility>

#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/paths.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/remembered.h"
#include "app/shell/settings/settings.h"
#include "app/shell/state.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

constexpr char16_t kSessionTabs[] = u"SessionTabs", kActiveTab[] = u"SessionActiveTab";

SessionState CurrentSession() {
    const ApplicationState& app = App();
    SessionState now;
    for (const TabInfo& tab : Tabs()) {
        if (tab.path.empty()) continue;
        if (tab.serial == TabSerial()) now.active = static_cast<int32_t>(now.tabs.size());
        now.tabs.push_back(PathForSettings(tab.path));
    }
    if (HasDocument()) now.place = CurrentPlace();
    WINDOWPLACEMENT placement = app.window.placementBefore;
    if (app.window.fullScreen || GetWindowPlacement(app.window.main, &placement)) {
        now.window = placement.rcNormalPosition;
        now.isMaximized = placement.showCmd == SW_SHOWMAXIMIZED;
    }
    return now;
}

void Write(SessionState now) {
    SessionState& written = App().writtenSession;
    if (IsNoState() || now == written) return;
    WriteSettingStringList(kSessionTabs, now.tabs);
    WriteSettingDword(kActiveTab, now.active);
    if (now.place) WriteDocState(ActivePath(), *now.place);
    if (!IsRectEmpty(&now.window)) SaveWindowPlacement(now.window, now.isMaximized);
    written = std::move(now);
}

}  // namespace

void RestoreSession() {
    if (ReadSettingDword(kRestoreSessionSetting, 0) == 0 || TabCount() > 0 || IsNoState()) return;
    const int32_t active = ReadSettingDword(kActiveTab, 0);
    uint64_t front = 0;
    int32_t number = 0;
    for (const std::u16string& kept : ReadSettingStringList(kSessionTabs)) {
        const std::u16string path = PathFromSettings(kept);
        const bool isOpen = base::FileExists(base::EncodeUtf8(path)) && OpenDocument(path);
        if (isOpen && (number == active || !front)) front = TabSerial();
        ++number;
    }
    const std::vector<TabInfo> tabs = Tabs();
    const auto shown = std::ranges::find(tabs, front, &TabInfo::serial);
    if (shown != tabs.end()) ActivateTab(static_cast<int32_t>(shown - tabs.begin()));
}

void RememberSession() {
    SessionState now = CurrentSession();
    if (std::exchange(App().seenSession, now) == now) Write(std::move(now));
}

void SaveSession() {
    Write(CurrentSession());
}

}  // namespace rireriredor
