/*
 * Lets one running window take the files of later starts. A later start sends its startup id and
 * files as one message; the socket's callback puts that into the Inbox, and OpenHandedOverFiles
 * empties it when the window is free to show documents. FilesThatCameTooLate returns what is still
 * there at the end. OpenForUser chooses between a tab and a further process for each file.
 */
#include "app/shell/running_reader.h"

#include <algorithm>
#include <chrono>
#include <mutex>
#include <optional>
#include <utility>

#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/paths.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/remembered.h"
#include "app/shell/state.h"
#include "app/shell/window/window_chrome.h"
#include "platform/base/process.h"
#include "platform/base/single_instance.h"
#include "platform/base/text.h"
#include "platform/ui/menu.h"
#include "platform/ui/program.h"

namespace rireriredor {
namespace {

constexpr char kDoor[] = "rirer-iredor";

// The socket's callback fills this and the window's functions empty it, so each access to the
// fields holds the lock.
struct HandedOver {
    std::mutex lock;
    std::vector<std::string> messages;
    bool isSeen = true;     // the window has come to the front for them
    std::string startupId;  // of the last
};
HandedOver& Inbox() {
    static HandedOver inbox;
    return inbox;
}

// A message is the startup id of the desktop and then the files, each with a zero behind it.
std::string StartupIdIn(const std::string& message) {
    return message.substr(0, message.find('\0'));
}

std::vector<std::u16string> FilesIn(const std::string& message) {
    std::vector<std::u16string> files;
    // With | for the zero byte, "ab|/x|" gives begin 3 and end 5, so the file is "/x". Then begin
    // is 6, the size of the message, and the loop ends. A message without a zero has no files.
    for (size_t begin = StartupIdIn(message).size() + 1; begin < message.size();) {
        const size_t end = std::min(message.find('\0', begin), message.size());
        files.push_back(base::DecodePath(std::string_view(message).substr(begin, end - begin)));
        begin = end + 1;
    }
    return files;
}

std::string& ProgramOfFurtherWindows() {
    static std::string program;
    return program;
}

}  // namespace

bool HandOverToRunningReader(const std::vector<std::u16string>& files) {
    if (IsNoState() || ReadPreference("multiInstance")) return false;
    std::string message = desktop::StartupId() + '\0';
    for (const std::u16string& file : files) {
        // Made absolute on this side, because the running reader can have another working
        // directory. Without files the message still carries the startup id, which brings the
        // window forward.
        if (!file.empty()) message += base::EncodeUtf8(AbsolutePath(file)) + '\0';
    }
    return base::SendToRunningInstance(kDoor, message);
}

void SetProgramOfFurtherWindows(const std::string& program) {
    ProgramOfFurtherWindows() = program;
}

bool OpenForUser(const std::u16string& path) {
    const std::vector<TabInfo> tabs = Tabs();
    const bool isOpen = std::ranges::any_of(tabs, [&](const TabInfo& tab) { return SameFile(tab.path, path); });
    const std::string& program = ProgramOfFurtherWindows();
    // A window without tabs takes the document itself, as does one that already has it.
    if (tabs.empty() || isOpen || program.empty() || IsNoState() || !ReadPreference("multiInstance"))
        return OpenDocument(path);
    constexpr std::chrono::milliseconds kFailsWithin(200);
    const auto started = base::LaunchProgram(program, {base::EncodeUtf8(AbsolutePath(path))}, kFailsWithin);
    // A program that is still running counts as started. One that has ended without success leaves
    // the document to this window.
    if (started.end != base::ProgramResult::End::Running && !started.Succeeded()) return OpenDocument(path);
    chrome::ShowBackstage(false);
    return true;
}

bool OpenForUser(const std::vector<std::u16string>& paths) {
    std::optional<uint64_t> first;
    for (const std::u16string& path : paths) {
        // The serial is kept, not the position, which can change while further files open.
        if (!path.empty() && OpenForUser(path) && !first) first = TabSerial();
    }
    const std::vector<TabInfo> tabs = Tabs();
    // An empty `first` equals no serial, so the search then ends at the end and no tab is
    // activated.
    const auto tab = std::ranges::find(tabs, first, &TabInfo::serial);
    if (tab != tabs.end()) ActivateTab(static_cast<int32_t>(tab - tabs.begin()));
    return first.has_value();
}

std::unique_ptr<base::InstanceSocket> TakeFilesOfLaterStarts() {
    if (IsNoState()) return nullptr;
    return std::make_unique<base::InstanceSocket>(kDoor, [](std::string message) {
        const std::lock_guard guard(Inbox().lock);
        Inbox().startupId = StartupIdIn(message);
        Inbox().messages.push_back(std::move(message));
        Inbox().isSeen = false;
    });
}

void OpenHandedOverFiles() {
    // What is chosen or drawn there is meant for the document that is shown.
    if (IsMenuOpen() || GetCapture()) return;
    const HWND main = App().window.main;
    std::vector<std::string> messages;
    std::string startupId;
    bool isSeen = true;
    {
        const std::lock_guard guard(Inbox().lock);
        // Taken even when the window is disabled: it comes forward once for all messages so far,
        // while their files wait for a later call.
        isSeen = std::exchange(Inbox().isSeen, true);
        startupId = std::exchange(Inbox().startupId, {});
        // They come after the question that is open.
        if (IsWindowEnabled(main)) messages.swap(Inbox().messages);
    }
    if (!isSeen) desktop::ComeForwardFor(main, startupId);
    // The lock is free again here, so new messages can arrive while documents open.
    for (const std::string& message : messages) OpenForUser(FilesIn(message));
}

std::vector<std::u16string> FilesThatCameTooLate() {
    const std::lock_guard guard(Inbox().lock);
    std::vector<std::u16string> files;
    for (const std::string& message : std::exchange(Inbox().messages, {})) {
        for (std::u16string& file : FilesIn(message)) files.push_back(std::move(file));
    }
    return files;
}

}  // namespace rireriredor
