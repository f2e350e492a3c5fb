/*
 * Keeps data in a file that loses its name as soon as it is made and is then reached through its
 * descriptor alone. The cache folder is chosen by the size announced to the constructor. A failed
 * creation shows only later, when Write and CopyFrom return false.
 */
#include "platform/base/unnamed_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>

#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/user_folders.h"

namespace base {
namespace {

int Create(uint64_t bytes) {
    std::string name = JoinPath(CacheFolderFor(bytes), "copy-XXXXXX");
    const int descriptor = mkostemp(name.data(), O_CLOEXEC);  // for the user alone
    if (descriptor >= 0) unlink(name.c_str());
    return descriptor;
}

}  // namespace

UnnamedFile::UnnamedFile(uint64_t bytes) : descriptor_(Create(bytes)) {}

UnnamedFile::~UnnamedFile() {
    if (descriptor_ >= 0) close(descriptor_);
}

bool UnnamedFile::Write(std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t written = write(descriptor_, bytes.data(), bytes.size());
        // An interrupted call is tried again, and a short write goes on with the rest.
        if (written < 0 && errno != EINTR) return false;
        if (written > 0) bytes.remove_prefix(static_cast<size_t>(written));
    }
    return descriptor_ >= 0;
}

bool UnnamedFile::CopyFrom(const std::string& path, const std::function<bool(int64_t done, int64_t total)>& goesOn) {
    constexpr size_t kPiece = 4 << 20;
    const int source = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (source < 0) return false;
    // A source that can't seek gives -1, which skips the loop and returns false.
    const int64_t total = lseek(source, 0, SEEK_END);
    lseek(source, 0, SEEK_SET);
    std::string piece(kPiece, '\0');
    int64_t done = 0;
    // `goesOn` is asked before each read, so never at the end, and not at all for an empty source,
    // which succeeds. A source that shrinks meanwhile reads 0 bytes and fails the last comparison.
    while (done < total && goesOn(done, total)) {
        const ssize_t got = read(source, piece.data(), piece.size());
        if (got < 0 && errno == EINTR) continue;
        if (got <= 0 || !Write({piece.data(), static_cast<size_t>(got)})) break;
        done += got;
    }
    close(source);
    return done == total;
}

std::string UnnamedFile::Path() const {
    return "/proc/self/fd/" + FormatInt(descriptor_);
}

}  // namespace base
