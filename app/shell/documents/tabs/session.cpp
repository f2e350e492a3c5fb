/*
 * Writes the open tabs, the place in the active document and the window's placement to the
 * settings, and opens the tabs again at the next start. CurrentSession gathers the state, and
 * Write stores it if it differs from `writtenSession`. RestoreSession also tries files that
 * earlier starts found away, and keeps those still away in a list with the day of the first miss.
 */
#include "app/shell/documents/tabs/session.h"

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <memory>
#include <optional>
#include <utility>

#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/paths.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/remembered.h"
#include "app/shell/settings/settings.h"
#include "app/shell/state.h"
#include "platform/base/disk_answer.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

constexpr char16_t kSessionTabs[] = u"SessionTabs", kActiveTab[] = u"SessionActiveTab";
// Files of earlier sessions on drives that were not there: each with the day when it was missed first.
constexpr char16_t kFilesAway[] = u"SessionFilesAway";

struct FileAway {
    int64_t day;
    std::u16string path;
};

int64_t Today() {
    return std::time(nullptr) / (24 * 60 * 60);
}

std::vector<FileAway> ReadFilesAway() {
    std::vector<FileAway> files;
    for (const std::u16string& kept : ReadSettingStringList(kFilesAway)) {
        // A string is cut at its first slash into day and path: "20000/home/a.pdf" is day 20000
        // and "/home/a.pdf". Without a slash the path is empty, and a day that is no number
        // becomes today.
        const size_t path = std::min(kept.find(u'/'), kept.size());
        const std::optional<int64_t> day = base::ParseInteger(base::EncodeUtf8(kept.substr(0, path)));
        files.push_back({day.value_or(Today()), PathFromSettings(kept.substr(path))});
    }
    return files;
}

void WriteFilesAway(const std::vector<FileAway>& files) {
    std::vector<std::u16string> kept;
    for (const auto& [day, path] : files) kept.push_back(base::IntToWide(day) + PathForSettings(path));
    WriteSettingStringList(kFilesAway, kept);
}

// Folders of mail programs and of our own go for good.
bool IsOfTemporaryFolder(const std::string& folder) {
    std::error_code unknown;
    // Climbs to the nearest folder that exists, so that a deleted /tmp/mail/1 leads to /tmp.
    std::string above = folder;
    while (!std::filesystem::exists(above, unknown) && above.size() > 1) above = base::Directory(above);
    return above == base::SystemTemporaryFolder() || IsMadeByProgram(base::DecodePath(folder));
}

// Whether a file is away, and not deleted: its folder is missing as well, or is empty as where nothing is mounted, or
// its disk does not answer.
bool IsAway(const std::string& path) {
    const auto isAway = std::make_shared<bool>(false);
    // Holds copies and shares the result, so that a look still stuck after AskDisk has given up
    // writes to memory that exists.
    const auto look = [isAway, path] {
        const std::string folder = base::Directory(path);
        std::error_code missing;
        *isAway = !base::FileExists(path) && (std::filesystem::is_empty(folder, missing) || missing) &&
                  !IsOfTemporaryFolder(folder);
    };
    return !base::AskDisk(path, look) || *isAway;
}

SessionState CurrentSession() {
    const ApplicationState& app = App();
    SessionState now;
    for (const TabInfo& tab : Tabs()) {
        if (tab.path.empty()) continue;
        // An index among the tabs that have a path, since the others are not written.
        if (tab.serial == TabSerial()) now.active = static_cast<int32_t>(now.tabs.size());
        now.tabs.push_back(PathForSettings(tab.path));
    }
    if (HasDocument()) now.place = CurrentPlace();
    // In full screen the placement from before it is kept, as GetWindowPlacement is then not
    // called.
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
    constexpr int64_t kDaysToComeBack = 90;
    if (ReadSettingDword(kRestoreSessionSetting, 0) == 0 || TabCount() > 0 || IsNoState()) return;
    const int32_t active = ReadSettingDword(kActiveTab, 0);
    uint64_t front = 0;
    int32_t number = 0;
    std::vector<FileAway> files, away;
    for (const std::u16string& tab : ReadSettingStringList(kSessionTabs))
        files.push_back({Today(), PathFromSettings(tab)});
    for (FileAway& file : ReadFilesAway()) files.push_back(std::move(file));
    for (const FileAway& file : files) {
        const bool isAway = IsAway(base::EncodeUtf8(file.path));
        // A file first missed on day 20000 is kept up to day 20090 and dropped on day 20091.
        if (isAway && Today() - file.day <= kDaysToComeBack) away.push_back(file);
        const bool isOpen = !isAway && FileExists(file.path) && OpenDocument(file.path);
        // The first tab that opens is in front until the one at `active` does. `number` counts
        // files that fail too, so that it still matches the saved index.
        if (isOpen && (number == active || !front)) front = TabSerial();
        ++number;
    }
    WriteFilesAway(away);
    const std::vector<TabInfo> tabs = Tabs();
    const auto shown = std::ranges::find(tabs, front, &TabInfo::serial);
    if (shown != tabs.end()) ActivateTab(static_cast<int32_t>(shown - tabs.begin()));
}

void RememberSession() {
    SessionState now = CurrentSession();
    // The state has to be the same in two calls in a row, so that a view or window in motion is
    // not written at each tick.
    if (std::exchange(App().seenSession, now) == now) Write(std::move(now));
}

void SaveSession() {
    Write(CurrentSession());
}

}  // namespace rireriredor
