/*
 * Picks and makes the folders for settings, caches and temporary files, and falls back to other
 * places when one can't be written. Room is tested by really reserving it in a file. Each
 * temporary folder stays locked through an open descriptor while its object lives;
 * RemoveAbandonedFolders takes an old folder that it can lock itself as left behind. The
 * descriptors are kept in one table guarded by a mutex.
 */
#include "platform/base/user_folders.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <map>
#include <mutex>

#include "platform/base/files.h"
#include "platform/base/folder_entries.h"
#include "platform/base/numbers.h"

namespace base {
namespace {

constexpr char kSharedFolder[] = "/tmp";
constexpr char kTemporaryName[] = "RirerIredor-work-";
constexpr uint64_t kLeastRoom = 1 << 20;

std::string HomeFolder() {
    if (const char* home = getenv("HOME"); home && *home) return home;
    const passwd* user = getpwuid(getuid());
    return user ? user->pw_dir : kSharedFolder;
}

std::string UserFolder(const char* variable, const char* usual) {
    const char* value = getenv(variable);
    // A relative path in the variable is ignored, as if it were not set.
    const std::string parent = value && *value == '/' ? std::string(value) : JoinPath(HomeFolder(), usual);
    std::string folder = JoinPath(parent, "RirerIredor");
    std::error_code ignored;
    std::filesystem::create_directories(parent, ignored);
    // Failures are not reported: the path is returned even if nothing could be made. A folder that
    // exists keeps its rights.
    mkdir(folder.c_str(), 0700);
    return folder;
}

// Whether a folder has room, by trying: what a quota leaves, or the rights on a file server, can't be asked for.
bool HasRoom(const std::string& folder, uint64_t bytes = 0) {
    std::string path = JoinPath(folder, ".room-XXXXXX");
    const int file = mkostemp(path.data(), O_CLOEXEC);
    if (file < 0) return false;
    unlink(path.c_str());
    // This reserves real blocks, at least 1 MiB even when 0 bytes are asked for, and returns an
    // error number instead of setting errno. The name is gone already, so closing the file gives
    // the room back.
    const bool hasRoom = posix_fallocate(file, 0, static_cast<off_t>(std::max(bytes, kLeastRoom))) == 0;
    close(file);
    return hasRoom;
}

bool IsPrivateFolder(const std::string& path) {
    struct stat status;
    // lstat does not follow links, so a link to a folder is refused, whoever owns the target.
    return lstat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid();
}

std::string UsualCacheFolder() {
    return UserFolder("XDG_CACHE_HOME", ".cache");
}

std::vector<std::string> TemporaryPlaces() {
    return {SystemTemporaryFolder(), kSharedFolder, UsualCacheFolder()};
}

std::vector<std::string> SpareCacheFolders() {
    // The user's number keeps the folders of several users apart in a shared place.
    const std::string name = "RirerIredor-cache-" + FormatInt(geteuid());
    return {JoinPath(SystemTemporaryFolder(), name), JoinPath(kSharedFolder, name)};
}

// Locks tell other processes which temporary folders are in use.
struct HeldFolders {
    std::mutex lock;
    std::map<std::string, int> handles;  // by their paths
};
HeldFolders& Held() {
    static auto* held = new HeldFolders;  // static objects may have such folders
    return *held;
}

void Hold(const std::string& path) {
    const int folder = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0) return;
    // The lock belongs to this open descriptor and ends when it is closed, also by the death of
    // the process. O_CLOEXEC keeps started programs from holding it on.
    flock(folder, LOCK_EX | LOCK_NB);
    const std::lock_guard guard(Held().lock);
    Held().handles[path] = folder;
}

void LetGo(const std::string& path) {
    const std::lock_guard guard(Held().lock);
    const auto held = Held().handles.find(path);
    if (held == Held().handles.end()) return;
    close(held->second);
    Held().handles.erase(held);
}

}  // namespace

std::string SystemTemporaryFolder() {
    const char* folder = getenv("TMPDIR");
    return folder && *folder == '/' ? folder : kSharedFolder;
}

TemporaryFolder::TemporaryFolder() {
    const std::vector<std::string> places = TemporaryPlaces();
    const auto place = std::ranges::find_if(places, [](const std::string& each) { return HasRoom(each); });
    // When no place has room the first is tried all the same. If that fails too, `path_` stays
    // empty and the destructor has nothing to do.
    std::string pattern = JoinPath(place == places.end() ? places[0] : *place, std::string(kTemporaryName) + "XXXXXX");
    if (!mkdtemp(pattern.data())) return;
    path_ = pattern;
    Hold(path_);
}

TemporaryFolder::~TemporaryFolder() {
    std::error_code ignored;
    if (path_.empty()) return;
    // The lock is let go only after the removal, so that no other process takes the folder for
    // abandoned while it is being emptied.
    std::filesystem::remove_all(path_, ignored);
    LetGo(path_);
}

void RemoveAbandonedFolders() {
    constexpr time_t kSecondsToLock = 60;  // one may have been made just now
    std::error_code ignored;
    for (const std::string& place : TemporaryPlaces()) {
        for (const std::string& path : EntriesOf(place)) {
            struct stat status;
            if (!FileName(path).starts_with(kTemporaryName) || !IsPrivateFolder(path)) continue;
            const int folder = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
            // A new folder is unlocked for a moment between mkdtemp and Hold, hence the age. One
            // changed at 1000 is left alone at 1050, as 1000 is not below 990; at 1061 the lock is
            // tried. That fails for folders in use, even those of this process, because each open
            // has a lock of its own.
            const bool isAbandoned = folder >= 0 && fstat(folder, &status) == 0 &&
                                     status.st_mtime < time(nullptr) - kSecondsToLock &&
                                     flock(folder, LOCK_EX | LOCK_NB) == 0;
            if (isAbandoned) std::filesystem::remove_all(path, ignored);
            // Closing after the removal keeps the folder locked until it is gone.
            if (folder >= 0) close(folder);
        }
    }
}

std::string ConfigFolder() {
    return UserFolder("XDG_CONFIG_HOME", ".config");
}

std::string CacheFolder() {
    return CacheFolderFor(0);
}

std::string CacheFolderFor(uint64_t bytes) {
    std::string usual = UsualCacheFolder();
    // Spare folders are made only when this test fails. If they have no room either, the usual one
    // is returned and the caller meets the error when writing.
    if (HasRoom(usual, bytes)) return usual;
    for (const std::string& spare : SpareCacheFolders()) {
        if (MakePrivateFolder(spare) && HasRoom(spare, bytes)) return spare;
    }
    return usual;
}

std::vector<std::string> CacheFolders() {
    std::vector<std::string> folders{UsualCacheFolder()};
    for (const std::string& spare : SpareCacheFolders()) {
        // Nothing is created here: a spare folder is listed only if it exists and belongs to the
        // user.
        if (IsPrivateFolder(spare)) folders.push_back(spare);
    }
    return folders;
}

bool MakePrivateFolder(const std::string& path) {
    // The result is ignored because the folder may exist already. The checks below decide, and
    // chmod takes away rights that an older folder gave to others.
    mkdir(path.c_str(), 0700);
    return IsPrivateFolder(path) && chmod(path.c_str(), 0700) == 0;
}

}  // namespace base
