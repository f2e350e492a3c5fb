#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <utility>

#include "engine/cos/stream.h"

namespace tavro {

// A file that is read from its disk piece by piece for as long as it is open, and knows whether all that it gave and
// will give is what it held at the start. A reader cannot tell: to it, missing or strange bytes are a damaged file.
//
// It ends where the file ended when it was opened. An update behind that, a new date or another file under its name
// make no difference.
class WatchedFile final : public IPdfStream {
  public:
    explicit WatchedFile(const std::string& path);  // throws StreamError when the file cannot be opened
    ~WatchedFile() override;

    uint64_t Read(void* target, uint64_t count) override;
    uint64_t Write(const void*, uint64_t) override { return 0; }
    int64_t Seek(int64_t offset, int origin) override;
    int64_t Tell() override { return position_; }
    int64_t Size() override { return opened_.size; }
    bool HasReadFailed() const override { return hasReadFailed_; }

    // Reads the whole file once for the digest that IsIntact compares, while nobody else reads it. The bytes are
    // appended to `copy` unless that is null. False when it was stopped or could not read everything.
    bool TakeDigest(const std::stop_token& stop, std::string* copy);
    void Hurry() { isAwaited_ = true; }  // somebody waits for that, and it no longer waits for others
    // False when a read has failed, or the bytes on the disk have changed. Before there is a digest, those count that
    // were read.
    bool IsIntact();
    std::optional<uint64_t> Digest() const;  // base::ContentDigest's, once it was taken, of a file that is intact
    bool IsOpen() const;                     // see Close
    // Returns once the disk has answered, which may be never.
    void AskDisk() const;
    // Whoever read the file has gone on with a copy of it: the file is closed, and what becomes of it does not count.
    void Close();

  private:
    // What the file system tells of a file. Times are in nanoseconds.
    struct Stamp {
        int64_t size = -1, written = 0, statusChanged = 0;
        bool hasName = true;
        bool operator==(const Stamp&) const = default;
    };
    Stamp ReadStamp() const;
    uint64_t ReadAt(int64_t offset, void* target, uint64_t count) const;
    std::string ReadEnd() const;
    enum class Pace { Steady, WhenQuiet };
    std::optional<uint64_t> ReadDigest(const std::stop_token& stop, std::string* copy, Pace pace) const;
    void WaitForQuiet(const std::stop_token& stop) const;
    bool SeemsUnchanged(const Stamp& now) const;
    void Remember(int64_t offset, std::string_view bytes);
    bool HoldsWhatWasRead() const;
    bool Compare();

    int descriptor_;
    const Stamp opened_;
    const std::string end_;  // where the trailer stands
    int64_t position_ = 0;
    std::atomic<bool> hasReadFailed_{false}, hasChanged_{false};

    using Clock = std::chrono::steady_clock;
    std::atomic<bool> isReading_{false}, isAwaited_{false};
    std::atomic<Clock::time_point> lastRead_{Clock::now()};

    mutable std::mutex lock_;  // for what follows
    std::optional<uint64_t> digest_;
    Stamp compared_;  // with this one the file was last found intact

    // What was read, by its place and length, until there is a digest.
    mutable std::mutex readsLock_;
    std::map<std::pair<int64_t, size_t>, size_t> reads_;
    bool remembersReads_ = true;
};

}  // namespace tavro
