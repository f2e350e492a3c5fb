#include "platform/base/disk_answer.h"

#include <mntent.h>

#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <memory>
#include <mutex>
#include <set>
#include <string_view>
#include <utility>

#include "platform/base/loose_threads.h"

namespace base {
namespace {

constexpr std::chrono::seconds kPatience{1};

struct Call {
    std::mutex lock;
    std::condition_variable answered;
    bool isOver = false;
    std::string silentDisk;  // once nobody waits any more
};

// Where disks hang that owe an answer. Only that takes a look at the list of all mounts, which no disk is asked for.
struct SilentDisks {
    std::mutex lock;
    std::multiset<std::string> folders;
};
SilentDisks& Silent() {
    static auto* disks = new SilentDisks;  // the threads that wait there may outlive the program's end
    return *disks;
}

std::string DiskOf(std::string_view path) {
    std::string found = "/";
    FILE* const mounts = setmntent("/proc/self/mounts", "re");
    if (!mounts) return found;
    mntent entry;
    char room[4096];
    while (getmntent_r(mounts, &entry, room, sizeof room)) {
        const std::string_view folder = entry.mnt_dir;
        const bool isAbove = path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
        if (isAbove && folder.size() >= found.size()) found = folder;
    }
    endmntent(mounts);
    return found;
}

bool IsSilent(const std::string& path) {
    SilentDisks& silent = Silent();
    const std::lock_guard guard(silent.lock);
    return !silent.folders.empty() && silent.folders.contains(DiskOf(path));
}

void HearAnswer(const std::string& disk) {
    SilentDisks& silent = Silent();
    const std::lock_guard guard(silent.lock);
    silent.folders.erase(silent.folders.find(disk));
}

}  // namespace

bool AskDisk(const std::string& path, std::function<void()> question) {
    if (IsSilent(path)) return false;
    const auto call = std::make_shared<Call>();
    RunLoose([call, ask = std::move(question)]() mutable {
        ask();
        ask = {};
        const std::lock_guard guard(call->lock);
        call->isOver = true;
        call->answered.notify_one();
        if (!call->silentDisk.empty()) HearAnswer(call->silentDisk);
    });
    std::unique_lock guard(call->lock);
    if (call->answered.wait_for(guard, kPatience, [&] { return call->isOver; })) return true;
    call->silentDisk = DiskOf(path);
    const std::lock_guard all(Silent().lock);
    Silent().folders.insert(call->silentDisk);
    return false;
}

DiskAnswer AskDisk(const std::string& path) {
    const auto answer = std::make_shared<DiskAnswer>();
    const auto ask = [answer, path] {
        if (stat(path.c_str(), &answer->status) != 0) answer->error = errno;
    };
    return AskDisk(path, ask) ? *answer : DiskAnswer{.error = ETIMEDOUT};
}

}  // namespace base
