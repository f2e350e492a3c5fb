/*
 * Tells whether a file still holds what was read or written before. The stamp is compared first;
 * only when it differs do size and digest decide, and IsStillThere reads the file for that only if
 * the size is unchanged.
 */
#include "platform/base/file_version.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <functional>

namespace base {
namespace {

constexpr size_t kPiece = 1 << 20;

// The standard promises equal values of std::hash only within one run of a program. The
// multiplication makes the order of the pieces count.
uint64_t WithPiece(uint64_t digest, std::string_view piece) {
    constexpr uint64_t kFnvPrime = 0x100000001b3;
    return (digest ^ std::hash<std::string_view>()(piece)) * kFnvPrime;
}

}  // namespace

void ContentDigest::Add(std::string_view bytes) {
    while (!bytes.empty()) {
        const size_t taken = std::min(bytes.size(), kPiece - piece_.size());
        // A full piece is hashed where it lies; this happens only while `piece_` is empty. So the
        // pieces end at the same places however the bytes are portioned.
        if (taken == kPiece) {
            digest_ = WithPiece(digest_, bytes.substr(0, taken));
        } else {
            piece_ += bytes.substr(0, taken);
            if (piece_.size() == kPiece) {
                digest_ = WithPiece(digest_, piece_);
                piece_.clear();
            }
        }
        bytes.remove_prefix(taken);
    }
}

uint64_t ContentDigest::Value() const {
    return piece_.empty() ? digest_ : WithPiece(digest_, piece_);
}

std::optional<uint64_t> DigestOfFile(const std::string& path) {
    // O_NONBLOCK keeps the opening of a pipe without a writer from waiting.
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (file < 0) return std::nullopt;
    ContentDigest digest;
    std::string piece(kPiece, '\0');
    ssize_t count;
    while ((count = read(file, piece.data(), piece.size())) > 0 || (count < 0 && errno == EINTR)) {
        if (count > 0) digest.Add({piece.data(), static_cast<size_t>(count)});
    }
    close(file);
    return count == 0 ? std::optional(digest.Value()) : std::nullopt;
}

FileVersion VersionOfFile(const std::string& path) {
    return {.stamp = StampOfFile(path), .disk = DiskOf(path)};
}

bool HasLostItsDisk(const std::string& path, const FileVersion& version) {
    return version.disk && !FileExists(path) && DiskOf(path) != version.disk;
}

bool IsSameVersion(const FileVersion& a, const FileVersion& b) {
    return a.stamp == b.stamp || (a.digest && a.stamp.size == b.stamp.size && a.digest == b.digest);
}

bool IsStillThere(const std::string& path, FileVersion& version) {
    const FileVersion now = VersionOfFile(path);
    const bool isThere = now.stamp == version.stamp || (version.digest && now.stamp.size == version.stamp.size &&
                                                        DigestOfFile(path) == version.digest);
    // `now` has no digest, so the known one is kept.
    if (isThere) version = {now.stamp, version.digest, now.disk};
    return isThere;
}

}  // namespace base
