#include "platform/base/disk_answer.h"

#include <mntent.h>
#include <sys/statvfs.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <future>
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
    std::string reached;     // how much of the path was being asked for last
    std::string silentPath;  // once nobody waits any more
};

// What owes an answer: folders in which a disk begins that hangs, or that are links to one.
struct SilentPaths {
    std::mutex lock;
    std::multiset<std::string> paths;
};
SilentPaths& Silent() {
    static auto* silent = new SilentPaths;  // the threads that wait there may outlive the program's end
    return *silent;
}

bool IsSilent(std::string_view path) {
    SilentPaths& silent = Silent();
    const std::lock_guard guard(silent.lock);
    return std::ranges::any_of(silent.paths, [path](const std::string& folder) {
        return path.starts_with(folder) &&
               (path.size() == folder.size() || folder.ends_with('/') || path[folder.size()] == '/');
    });
}

void HearAnswer(const std::string& path) {
    SilentPaths& silent = Silent();
    const std::lock_guard guard(silent.lock);
    silent.paths.erase(silent.paths.find(path));
}

// The state of a disk, unlike that of a file, is never taken from memory. So the first folder of the path that hangs
// is the one where another disk begins, however it got there.
void AskEachFolder(const std::string& path, Call& call) {
    struct statvfs disk {};
    for (size_t end = path.find('/'); end != path.npos; end = path.find('/', end + 1)) {
        const std::string folder = path.substr(0, std::max<size_t>(end, 1));
        {
            const std::lock_guard guard(call.lock);
            call.reached = folder;
        }
        statvfs(folder.c_str(), &disk);
    }
    {
        const std::lock_guard guard(call.lock);
        call.reached = path;
    }
    statvfs(path.c_str(), &disk);
}

}  // namespace

bool AskDisk(const std::string& path, std::function<void()> question) {
    if (IsSilent(path)) return false;
    const auto call = std::make_shared<Call>();
    call->reached = path;
    RunLoose([call, path, ask = std::move(question)]() mutable {
        AskEachFolder(path, *call);
        ask();
        ask = {};
        const std::lock_guard guard(call->lock);
        call->isOver = true;
        call->answered.notify_one();
        if (!call->silentPath.empty()) HearAnswer(call->silentPath);
    });
    std::unique_lock guard(call->lock);
    if (call->answered.wait_for(guard, kPatience, [&] { return call->isOver; })) return true;
    call->silentPath = call->reached;
    const std::lock_guard all(Silent().lock);
    Silent().paths.insert(call->silentPath);
    return false;
}

DiskAnswer AskDisk(const std::string& path) {
    const auto answer = std::make_shared<DiskAnswer>();
    const auto ask = [answer, path] {
        if (stat(path.c_str(), &answer->status) != 0) answer->error = errno;
    };
    return AskDisk(path, ask) ? *answer : DiskAnswer{.error = ETIMEDOUT};
}

std::vector<std::string> SilentDisks() {
    std::vector<std::pair<std::string, std::future<bool>>> answers;  // all are asked at once
    FILE* const mounts = setmntent("/proc/self/mounts", "re");
    if (!mounts) return {};
    mntent entry;
    char room[4096];
    while (getmntent_r(mounts, &entry, room, sizeof room)) {
        const std::string folder = entry.mnt_dir;
        const std::string_view device = entry.mnt_fsname, type = entry.mnt_type;
        // What is mounted only when it is used ("autofs") is not to be mounted for a question.
        const bool isElsewhere =
            type.starts_with("fuse") || device.starts_with("//") || device.find(':') != device.npos;
        if (!isElsewhere || type == "autofs") continue;
        answers.emplace_back(folder, std::async(std::launch::async, [folder] { return AskDisk(folder, [] {}); }));
    }
    endmntent(mounts);
    std::vector<std::string> silent;
    for (auto& [folder, isAnswered] : answers) {
        if (!isAnswered.get()) silent.push_back(folder);
    }
    return silent;
}

}  // namespace base
