#include "platform/base/handed_over_files.h"

#include <sys/stat.h>
#include <sys/xattr.h>

#include <chrono>
#include <filesystem>

#include "platform/base/files.h"

namespace base {

std::string HandOverFolder(std::string_view name) {
    const std::string folder = JoinPath(CacheFolder(), name);
    mkdir(folder.c_str(), 0700);
    return folder;
}

void RemoveOldHandOvers(std::string_view name) {
    namespace fs = std::filesystem;
    const auto yesterday = fs::file_time_type::clock::now() - std::chrono::hours(24);
    std::error_code error, ignored;
    for (fs::directory_iterator entry(JoinPath(CacheFolder(), name), error), end; !error && entry != end;
         entry.increment(error)) {
        if (entry->last_write_time(ignored) < yesterday) fs::remove_all(entry->path(), ignored);
    }
}

bool WritePrivateFile(const std::string& path, std::string_view data) {
    return WriteFileSafely(path, data) && chmod(path.c_str(), 0600) == 0;
}

void WriteZoneIdentifier(const std::string& path) {
    constexpr std::string_view kMark = "[ZoneTransfer]\r\nZoneId=3\r\n";
    setxattr(path.c_str(), "user.Zone.Identifier", kMark.data(), kMark.size(), 0);
}

}  // namespace base
