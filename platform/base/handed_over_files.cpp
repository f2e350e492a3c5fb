/*
 * Keeps files made for other programs in private cache folders until they are a day old.
 * RememberAsMade stores a hash of a file's content in a hidden file beside it, and IsAsMade
 * compares the two later. RemoveOldHandOvers deletes only what still matches, so a file without
 * such a mark stays.
 */
#include "platform/base/handed_over_files.h"

#include <sys/stat.h>
#include <sys/xattr.h>

#include <chrono>
#include <filesystem>

#include "platform/base/files.h"
#include "platform/base/hash.h"
#include "platform/base/user_folders.h"

namespace base {
namespace {

constexpr std::string_view kMark = ".made-";

// A hidden file beside another one, with what that held.
std::string MarkOf(const std::string& path) {
    // The name is hashed so that the mark's name has 22 characters whatever the file is called.
    return JoinPath(Directory(path), std::string(kMark) + HashText(FileName(path)));
}

bool IsMark(const std::string& path) {
    return FileName(path).starts_with(kMark);
}

}  // namespace

std::string HandOverFolder(std::string_view name, uint64_t bytes) {
    const std::string folder = JoinPath(CacheFolderFor(bytes), name);
    mkdir(folder.c_str(), 0700);
    return folder;
}

void RemoveOldHandOvers(std::string_view name) {
    namespace fs = std::filesystem;
    const auto yesterday = fs::file_time_type::clock::now() - std::chrono::hours(24);
    std::error_code error, ignored;
    for (const std::string& cache : CacheFolders()) {
        for (fs::directory_iterator entry(JoinPath(cache, name), error), end; !error && entry != end;
             entry.increment(error)) {
            const std::string path = entry->path();
            // A failed last_write_time returns the earliest time and so counts as old; the hash
            // then decides. Marks are passed over here and go with their file.
            if (entry->last_write_time(ignored) >= yesterday || IsMark(path) || !IsAsMade(path)) continue;
            fs::remove_all(path, ignored);
            fs::remove(MarkOf(path), ignored);
        }
    }
}

void RememberAsMade(const std::string& path) {
    // Call it after the last write, since later changes make the file count as the user's.
    if (const std::optional<std::string> bytes = ReadWholeFile(path)) WriteFileSafely(MarkOf(path), HashText(*bytes));
}

bool IsAsMade(const std::string& path) {
    if (!FileExists(path)) return true;
    const std::optional<std::string> made = ReadWholeFile(MarkOf(path)), bytes = ReadWholeFile(path);
    return made && bytes && *made == HashText(*bytes);
}

bool WritePrivateFile(const std::string& path, std::string_view data) {
    return WriteFileSafely(path, data) && chmod(path.c_str(), 0600) == 0;
}

void WriteZoneIdentifier(const std::string& path) {
    constexpr std::string_view kMark = "[ZoneTransfer]\r\nZoneId=3\r\n";
    // The flag 0 creates the attribute or replaces an existing one.
    setxattr(path.c_str(), "user.Zone.Identifier", kMark.data(), kMark.size(), 0);
}

}  // namespace base
