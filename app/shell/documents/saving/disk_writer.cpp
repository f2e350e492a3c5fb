/*
 * Passes the bytes of a save through a bounded queue to a thread that writes them and replaces the
 * target. Both sides hold the same Shared by shared_ptr, and one mutex guards its queue, flags and
 * error text. Write gathers pieces into blocks, Commit hands over the rest, marks the data whole
 * and waits for the outcome. Each wait on the caller's side ends early once the cancel flag is
 * set. The thread may therefore outlive the DiskWriter that started it.
 */
#include "app/shell/documents/saving/disk_writer.h"

#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <utility>

#include "app/shell/documents/saving/agreed_replacement.h"
#include "app/shell/paths.h"
#include "platform/base/files.h"
#include "platform/base/loose_threads.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

// A block is handed over at 1,048,576 bytes or more, so a full queue holds at least 32 MiB.
constexpr size_t kBlock = size_t{1} << 20, kMostWaiting = 32;  // blocks
constexpr std::chrono::seconds kTimeToEnd(1);                  // after the user has given up

}  // namespace

struct DiskWriter::Shared {
    void Run(const std::u16string& target) {
        base::SafeFileWriter file(base::EncodeUtf8(target));
        if (file.ErrorNumber() == ENOENT) {
            return Fail(u"The folder is not there:\n" + FolderOf(target) +
                        u"\nIt may have been moved or renamed, or its disk was taken out.");
        }
        if (file.ErrorNumber()) {
            // The writer has no temporary file when it has refused the target itself.
            return Fail(file, file.TemporaryPath().empty() ? u"The document could not be replaced:"
                                                           : u"Could not create a file next to the document:");
        }
        Set(isOpen);
        base::ContentDigest digest;
        for (std::string block; Take(block);) {
            digest.Add(block);
            if (!file.Write(block.data(), block.size())) return Fail(file, u"The file could not be written:");
        }
        // Take also answers false when the save was given up, so the end of the loop alone doesn't
        // prove that all bytes came.
        if (!IsWhole()) return;
        // BeginToReplace comes last: once it has set isReplacing, Commit no longer gives up.
        const auto mayReplace = [&] { return MayReplace(target) && BeginToReplace(); };
        if (!file.Commit(mayReplace)) return Fail(file, u"The document could not be replaced:");
        // The digest comes from the blocks that were written, so the new file needn't be read
        // again for it.
        base::FileVersion written = base::VersionOfFile(base::EncodeUtf8(target));
        written.digest = digest.Value();
        TellReplaced(target, written);
        Set(isReplaced);
    }

    void Set(bool& flag) {
        const std::lock_guard guard(lock);
        flag = true;
        changed.notify_all();
    }
    void Fail(const base::SafeFileWriter& file, const char16_t* step) {
        std::u16string text = step + (u"\n" + base::DecodeUtf8(base::SystemErrorText(file.ErrorNumber())));
        if (!file.RescuedPath().empty()) {
            text += u"\n\nThe file is damaged now. What was to be saved is whole in\n" +
                    base::DecodePath(file.RescuedPath());
        }
        Fail(std::move(text));
    }
    void Fail(std::u16string text) {
        const std::lock_guard guard(lock);
        error = std::move(text);
    }
    bool IsWhole() {
        const std::lock_guard guard(lock);
        return isWhole && !isGivenUp;
    }
    // Tests and sets under one lock, so that giving up and replacing can't both win.
    bool BeginToReplace() {
        const std::lock_guard guard(lock);
        return isReplacing = !isGivenUp;
    }
    // False when all blocks were taken, or are no longer wanted.
    bool Take(std::string& block) {
        std::unique_lock guard(lock);
        changed.wait(guard, [this] { return !blocks.empty() || isWhole || isGivenUp; });
        // Blocks still queued after isWhole is set are handed out first; giving up drops them.
        if (blocks.empty() || isGivenUp) return false;
        block = std::move(blocks.front());
        blocks.pop_front();
        changed.notify_all();
        return true;
    }

    std::mutex lock;
    std::condition_variable changed;
    std::deque<std::string> blocks;
    bool isOpen = false, isWhole = false, isGivenUp = false, isReplacing = false, isReplaced = false, isOver = false;
    std::u16string error;
};

DiskWriter::DiskWriter(const std::u16string& target, const std::atomic<bool>* cancelled)
    : shared_(std::make_shared<Shared>()), cancelled_(cancelled) {
    // Captures the shared state and a copy of the target, never `this`, which may be gone before
    // the thread ends. isOver is set after Run returns, so whoever sees it also finds the final
    // error.
    base::RunLoose([shared = shared_, target] {
        shared->Run(target);
        shared->Set(shared->isOver);
    });
    // Unless cancelled, Error() can tell right after construction whether the file could be
    // opened.
    WaitFor([this] { return shared_->isOpen || shared_->isOver; });
}

DiskWriter::~DiskWriter() {
    std::unique_lock guard(shared_->lock);
    shared_->isGivenUp = true;
    shared_->changed.notify_all();
    const auto isOver = [this] { return shared_->isOver; };
    // Allows a second for the thread to end. After that only a cancelled save leaves it behind;
    // otherwise the wait has no limit.
    if (!shared_->changed.wait_for(guard, kTimeToEnd, isOver) && !(cancelled_ && *cancelled_)) {
        shared_->changed.wait(guard, isOver);
    }
}

// Waits until a condition is met, or until the user gives up.
template <class Condition>
void DiskWriter::WaitFor(Condition isMet) {
    // Setting the cancel flag wakes nobody, so it is looked at every 50 ms. The return doesn't
    // tell which of the two happened; callers check again.
    constexpr std::chrono::milliseconds kBetweenLooks(50);
    std::unique_lock guard(shared_->lock);
    while (!(cancelled_ && *cancelled_) && !shared_->changed.wait_for(guard, kBetweenLooks, isMet)) {
    }
}

bool DiskWriter::Hand(std::string block) {
    WaitFor([this] { return shared_->isOver || shared_->blocks.size() < kMostWaiting; });
    if (cancelled_ && *cancelled_) return false;
    const std::lock_guard guard(shared_->lock);
    shared_->blocks.push_back(std::move(block));
    shared_->changed.notify_all();
    return !shared_->isOver;
}

bool DiskWriter::Write(std::string_view bytes) {
    block_ += bytes;
    // With 1,048,000 bytes gathered, a piece of 1,000 makes 1,049,000, and all of it goes out as
    // one block. The exchange leaves block_ empty for the next piece.
    return block_.size() < kBlock || Hand(std::exchange(block_, {}));
}

bool DiskWriter::Commit() {
    if (!Hand(std::exchange(block_, {}))) return false;
    // Must follow the last block, or the thread could find the queue empty and commit without it.
    shared_->Set(shared_->isWhole);
    WaitFor([this] { return shared_->isOver; });
    // The user may come too late. Then the new file is there.
    std::unique_lock guard(shared_->lock);
    // If replacing hasn't begun, this stops it for good. If it has, the thread gets one more
    // second to report how it went.
    shared_->isGivenUp = !shared_->isReplacing;
    if (shared_->isReplacing) shared_->changed.wait_for(guard, kTimeToEnd, [this] { return shared_->isOver; });
    return shared_->isReplaced;
}

std::u16string DiskWriter::Error() const {
    const std::lock_guard guard(shared_->lock);
    return shared_->error;
}

}  // namespace rireriredor
