/*
 * Keeps the paths of the open tabs in the settings, and at the next start opens them again in the
 * stored order, if the setting asks for it and no tab is open yet.
 */
#include "app/shell/documents/session.h"

#include "app/shell/documents/tabs.h"
#include "app/shell/paths.h"
#include "app/shell/settings/remembered.h"
#include "app/shell/settings/settings.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

constexpr char16_t kSessionTabs[] = u"SessionTabs";

}  // namespace

void RestoreSession() {
    if (ReadSettingDword(u"RestoreSession", 0) == 0 || TabCount() > 0 || IsNoState()) return;
    for (const std::u16string& kept : ReadSettingStringList(kSessionTabs)) {
        const std::u16string path = PathFromSettings(kept);
        // A file that has gone since is passed over without a message.
        if (base::FileExists(base::EncodeUtf8(path))) OpenDocument(path);
    }
    if (TabCount() > 1) ActivateTab(0);
}

void SaveSession() {
    std::vector<std::u16string> paths;
    for (const TabInfo& tab : Tabs()) {
        // A tab without a path has nothing that could be reopened.
        if (!tab.path.empty()) paths.push_back(PathForSettings(tab.path));
    }
    WriteSettingStringList(kSessionTabs, paths);
}

}  // namespace rireriredor
