#include "engine/import/watched_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <functional>
#include <thread>
#include <utility>

#include "platform/base/file_version.h"

namespace tavro {
namespace {

constexpr int64_t kPiece = 256 << 10, kEnd = 64 << 10;
constexpr int kMostTries = 3;
constexpr size_t kMostReads = 1 << 17;

int64_t Nanoseconds(const timespec& time) {
    return static_cast<int64_t>(static_cast<uint64_t>(time.tv_sec) * 1'000'000'000 +
                                static_cast<uint64_t>(time.tv_nsec));
}

}  // namespace

WatchedFile::WatchedFile(const std::string& path)
    : descriptor_(open(path.c_str(), O_RDONLY | O_CLOEXEC)), opened_(ReadStamp()), end_(ReadEnd()), compared_(opened_) {
    if (descriptor_ < 0) throw StreamError("Cannot open " + path);
}

WatchedFile::~WatchedFile() {
    if (descriptor_ >= 0) close(descriptor_);
}

uint64_t WatchedFile::Read(void* target, uint64_t count) {
    if (!target || position_ < 0 || position_ >= Size()) return 0;
    count = std::min(count, static_cast<uint64_t>(Size() - position_));
    isReading_ = true;
    const uint64_t done = ReadAt(position_, target, count);
    lastRead_ = Clock::now();
    isReading_ = false;
    if (done < count) hasReadFailed_ = true;
    Remember(position_, {static_cast<const char*>(target), static_cast<size_t>(done)});
    position_ += static_cast<int64_t>(done);
    return done;
}

int64_t WatchedFile::Seek(int64_t offset, int origin) {
    return position_ = offset + (origin == 0 ? 0 : origin == 1 ? position_ : Size());
}

bool WatchedFile::TakeDigest(const std::stop_token& stop, std::string* copy) {
    // Virus scanners and programs that sync touch a file just when it is opened. Then it is read once more.
    Stamp before = ReadStamp(), after;
    std::optional<uint64_t> digest;
    for (int tries = 0; tries < kMostTries; ++tries) {
        if (copy) copy->clear();
        digest = ReadDigest(stop, copy, Pace::WhenQuiet);
        if (!digest) return false;
        after = ReadStamp();
        if (std::exchange(before, after) == after) break;
    }
    if (!SeemsUnchanged(after) && !HoldsWhatWasRead()) hasChanged_ = true;
    const std::lock_guard guard(lock_);
    digest_ = digest;
    const std::lock_guard reads(readsLock_);
    remembersReads_ = false;
    reads_.clear();
    return true;
}

bool WatchedFile::IsIntact() {
    const std::lock_guard guard(lock_);
    return !hasReadFailed_ && !hasChanged_ && (descriptor_ < 0 || Compare());
}

std::optional<uint64_t> WatchedFile::Digest() const {
    const std::lock_guard guard(lock_);
    return hasChanged_ ? std::nullopt : digest_;
}

bool WatchedFile::IsOpen() const {
    const std::lock_guard guard(lock_);
    return descriptor_ >= 0;
}

void WatchedFile::AskDisk() const {
    int file;
    {
        const std::lock_guard guard(lock_);
        file = descriptor_ < 0 ? -1 : fcntl(descriptor_, F_DUPFD_CLOEXEC, 0);
    }
    if (file < 0) return;
    constexpr off_t kPage = 4096;
    posix_fadvise(file, 0, kPage, POSIX_FADV_DONTNEED);  // what the system remembers says nothing of the disk
    char first;
    [[maybe_unused]] const ssize_t got = pread(file, &first, 1, 0);
    close(file);
}

void WatchedFile::Close() {
    const std::lock_guard guard(lock_);
    if (descriptor_ < 0) return;
    if (!Compare()) hasChanged_ = true;
    close(std::exchange(descriptor_, -1));
}

// Reads the file only when the file system says that something has happened to it.
bool WatchedFile::Compare() {
    const Stamp now = ReadStamp();
    if (now == compared_) return true;
    // A save has put another file in its place. Nobody can open this one any more.
    const bool isOnlyReplaced = !now.hasName && now.size == compared_.size && now.written == compared_.written;
    if (isOnlyReplaced) {
        compared_ = now;
        return true;
    }
    if (!digest_) return SeemsUnchanged(now) || HoldsWhatWasRead();
    const std::optional<uint64_t> digest = ReadDigest({}, nullptr, Pace::Steady);
    if (!digest) return false;  // the disk may come back
    // Putting the old bytes back would not mend what was read meanwhile.
    if (digest != digest_) hasChanged_ = true;
    compared_ = now;
    return !hasChanged_;
}

// Whether the file is unchanged, as far as that can be told without a digest.
bool WatchedFile::SeemsUnchanged(const Stamp& now) const {
    if (now.size == opened_.size) return now.written == opened_.written;
    return now.size > opened_.size && ReadEnd() == end_;
}

void WatchedFile::Remember(int64_t offset, std::string_view bytes) {
    const std::lock_guard guard(readsLock_);
    if (!remembersReads_) return;
    const size_t digest = std::hash<std::string_view>()(bytes);
    if (reads_.emplace(std::pair(offset, bytes.size()), digest).first->second != digest) hasChanged_ = true;
    if (reads_.size() < kMostReads) return;
    remembersReads_ = false;
    reads_.clear();
}

// Whether all that was read still stands in the file. Then a new date means nothing: all that will be read is of the
// same one.
bool WatchedFile::HoldsWhatWasRead() const {
    const std::lock_guard guard(readsLock_);
    if (!remembersReads_ || ReadStamp().size < opened_.size) return false;
    std::string bytes;
    return std::ranges::all_of(reads_, [&](const auto& read) {
        const auto& [offset, count] = read.first;
        bytes.resize(count);
        return ReadAt(offset, bytes.data(), count) == count && std::hash<std::string_view>()(bytes) == read.second;
    });
}

WatchedFile::Stamp WatchedFile::ReadStamp() const {
    struct stat status {};
    if (fstat(descriptor_, &status) != 0) return {};
    return {status.st_size, Nanoseconds(status.st_mtim), Nanoseconds(status.st_ctim), status.st_nlink > 0};
}

uint64_t WatchedFile::ReadAt(int64_t offset, void* target, uint64_t count) const {
    uint64_t done = 0;
    while (done < count) {
        const ssize_t got =
            pread(descriptor_, static_cast<char*>(target) + done, count - done, offset + static_cast<int64_t>(done));
        if (got > 0) done += static_cast<uint64_t>(got);
        if (got == 0 || (got < 0 && errno != EINTR)) break;
    }
    return done;
}

std::string WatchedFile::ReadEnd() const {
    std::string end(static_cast<size_t>(std::clamp<int64_t>(opened_.size, 0, kEnd)), '\0');
    end.resize(ReadAt(opened_.size - std::ssize(end), end.data(), end.size()));
    return end;
}

std::optional<uint64_t> WatchedFile::ReadDigest(const std::stop_token& stop, std::string* copy, Pace pace) const {
    base::ContentDigest digest;
    std::string piece;
    for (int64_t offset = 0; offset < opened_.size; offset += kPiece) {
        piece.resize(static_cast<size_t>(std::min(kPiece, opened_.size - offset)));
        if (pace == Pace::WhenQuiet) WaitForQuiet(stop);
        if (stop.stop_requested() || ReadAt(offset, piece.data(), piece.size()) < piece.size()) return std::nullopt;
        digest.Add(piece);
        if (copy) *copy += piece;
    }
    return digest.Value();
}

// A slow disk serves one after the other, and whoever reads a page now has somebody waiting for it.
void WatchedFile::WaitForQuiet(const std::stop_token& stop) const {
    using std::chrono::milliseconds;
    constexpr milliseconds kQuiet(300), kBetweenLooks(10);
    while (!isAwaited_ && !stop.stop_requested() && (isReading_ || Clock::now() - lastRead_.load() < kQuiet))
        std::this_thread::sleep_for(kBetweenLooks);
}

}  // namespace tavro
