#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/base/files.h"

namespace base {

// Sums up what a file holds, in pieces of any length. It protects nothing.
class ContentDigest {
  public:
    void Add(std::string_view bytes);
    uint64_t Value() const;

  private:
    std::string piece_;
    uint64_t digest_ = 0;
};

// Reads the whole file; nothing when that fails.
std::optional<uint64_t> DigestOfFile(const std::string& path);

// What was read or written under a name. Without a digest the stamp alone tells.
struct FileVersion {
    FileStamp stamp{};
    std::optional<uint64_t> digest{};
    uint64_t disk = 0;  // as DiskOf tells it; 0 when nobody has looked
};

FileVersion VersionOfFile(const std::string& path);  // without a digest
// The file is missing because its disk is. Whoever wrote there now would write below the place of that disk.
bool HasLostItsDisk(const std::string& path, const FileVersion& version);

bool IsSameVersion(const FileVersion& a, const FileVersion& b);

// Whether a version is still there. Programs that sync and back up give files new dates, and a stick that was pulled
// out new numbers. The content is the same then; it is read to see that, and the version gets the new stamp.
bool IsStillThere(const std::string& path, FileVersion& version);

}  // namespace base
