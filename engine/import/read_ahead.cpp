#include "engine/import/read_ahead.h"

#include <condition_variable>
#include <mutex>
#include <new>
#include <string>
#include <utility>

#include "platform/base/loose_threads.h"
#include "platform/base/memory.h"

namespace tavro {

struct ReadAhead::Shared {
    explicit Shared(IPtr<WatchedFile> read) : file(std::move(read)) {}

    void Read(bool keepsCopy) {
        try {
            std::string copy;
            if (keepsCopy) base::ReserveBlock(copy, static_cast<size_t>(file->Size()));
            if (!file->TakeDigest(stop.get_token(), keepsCopy ? &copy : nullptr) || !keepsCopy) return;
            const std::lock_guard guard(lock);
            if (!reader) return;
            reader->GoOnWithCopy(NewMemoryPdfStreamFromString(std::move(copy)));
            file->Close();
        } catch (const std::bad_alloc&) {
            // Without room for a copy the file itself has to do.
        }
    }

    const IPtr<WatchedFile> file;
    std::stop_source stop;
    std::mutex lock;
    std::condition_variable ended;
    PdfParserContext* reader = nullptr;  // null when it is gone
    bool hasEnded = false;
};

ReadAhead::ReadAhead(IPtr<WatchedFile> file, PdfParserContext& reader, bool keepsCopy)
    : shared_(std::make_shared<Shared>(std::move(file))) {
    shared_->reader = &reader;
    base::RunLoose([shared = shared_, keepsCopy] {
        shared->Read(keepsCopy);
        const std::lock_guard guard(shared->lock);
        shared->hasEnded = true;
        shared->ended.notify_all();
    });
}

ReadAhead::~ReadAhead() {
    if (!shared_) return;
    shared_->stop.request_stop();
    const std::lock_guard guard(shared_->lock);
    shared_->reader = nullptr;
}

bool ReadAhead::HasEnded() const {
    if (!shared_) return true;
    const std::lock_guard guard(shared_->lock);
    return shared_->hasEnded;
}

std::function<void()> ReadAhead::Finisher() const {
    return [shared = shared_] {
        if (!shared) return;
        shared->file->Hurry();
        std::unique_lock guard(shared->lock);
        shared->ended.wait(guard, [&] { return shared->hasEnded; });
    };
}

}  // namespace tavro
