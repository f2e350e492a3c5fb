#include "app/shell/running_reader.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/paths.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/remembered.h"
#include "app/shell/state.h"
#include "platform/base/single_instance.h"
#include "platform/base/text.h"
#include "platform/ui/menu.h"

namespace rireriredor {
namespace {

constexpr char kDoor[] = "rirer-iredor";

struct HandedOver {
    std::mutex lock;
    std::vector<std::string> messages;
    bool isSeen = true;  // the window has come to the front for them
};
HandedOver& Inbox() {
    static HandedOver inbox;
    return inbox;
}

std::vector<std::u16string> FilesIn(const std::string& message) {
    std::vector<std::u16string> files;
    for (size_t begin = 1; begin < message.size();) {
        const size_t end = std::min(message.find('\0', begin), message.size());
        files.push_back(base::DecodePath(std::string_view(message).substr(begin, end - begin)));
        begin = end + 1;
    }
    return files;
}

}  // namespace

bool HandOverToRunningReader(const std::vector<std::u16string>& files) {
    if (IsNoState() || ReadPreference("multiInstance")) return false;
    std::string message(1, '\0');  // each file has a zero before it
    for (const std::u16string& file : files) {
        if (!file.empty()) message += base::EncodeUtf8(AbsolutePath(file)) + '\0';
    }
    return base::SendToRunningInstance(kDoor, message);
}

std::unique_ptr<base::InstanceSocket> TakeFilesOfLaterStarts() {
    if (IsNoState()) return nullptr;
    return std::make_unique<base::InstanceSocket>(kDoor, [](std::string message) {
        const std::lock_guard guard(Inbox().lock);
        Inbox().messages.push_back(std::move(message));
        Inbox().isSeen = false;
    });
}

void OpenHandedOverFiles() {
    if (IsMenuOpen()) return;  // what is chosen there is meant for the document that is shown
    const HWND main = App().window.main;
    std::vector<std::string> messages;
    bool isSeen = true;
    {
        const std::lock_guard guard(Inbox().lock);
        isSeen = std::exchange(Inbox().isSeen, true);
        // They come after the question that is open.
        if (IsWindowEnabled(main)) messages.swap(Inbox().messages);
    }
    if (!isSeen) SetForegroundWindow(main);
    for (const std::string& message : messages) {
        for (const std::u16string& file : FilesIn(message)) OpenDocument(file);
    }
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
