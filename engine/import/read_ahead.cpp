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
    void Read(const IPtr<WatchedFile>& file, bool keepsCopy) {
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

    std::stop_source stop;
    std::mutex lock;
    std::condition_variable ended;
    PdfParserContext* reader = nullptr;  // null when it is gone
    bool hasEnded = false;
};

ReadAhead::ReadAhead(IPtr<WatchedFile> file, PdfParserContext& reader, bool keepsCopy)
    : shared_(std::make_shared<Shared>()) {
    shared_->reader = &reader;
    base::RunLoose([shared = shared_, file = std::move(file), keepsCopy] {
        shared->Read(file, keepsCopy);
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

void ReadAhead::Finish() {
    if (!shared_) return;
    std::unique_lock guard(shared_->lock);
    shared_->ended.wait(guard, [this] { return shared_->hasEnded; });
}

}  // namespace tavro
