#pragma once

#include <sys/stat.h>

#include <functional>
#include <string>
#include <vector>

namespace base {

// What the system says about a path.
struct DiskAnswer {
    int error = 0;  // as errno has it; ETIMEDOUT when the disk did not answer
    struct stat status {};

    bool IsFile() const { return !error && !S_ISDIR(status.st_mode); }
    bool IsFolder() const { return !error && S_ISDIR(status.st_mode); }
    // Whether two answers are about one file on disk; false when one of them is not known.
    bool IsSameAs(const DiskAnswer& other) const {
        return !error && !other.error && status.st_dev == other.status.st_dev && status.st_ino == other.status.st_ino;
    }
};

// Asks about a path without a long wait. The disk of a share that is gone may never answer: then a second is over, and
// until it has come back nothing more is asked there. Links to it count as that disk, and not as the one on which they
// lie.
DiskAnswer AskDisk(const std::string& path);
// Asks a longer question about a path. It owns all that it touches. False when no answer came.
bool AskDisk(const std::string& path, std::function<void()> question);

// The folders of all network disks that don't answer, after a second at most.
std::vector<std::string> SilentDisks();

}  // namespace base
