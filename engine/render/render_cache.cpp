#include "engine/render/render_cache.h"

#include "engine/render/render_scratch.h"

namespace tavro {

namespace {

constexpr size_t kEntryCost = 200;
constexpr size_t kMaxScratches = 8;

}  // namespace

RenderCache::RenderCache(size_t budget) : budget_(budget) {}
RenderCache::~RenderCache() = default;

std::shared_ptr<RenderCache::Entry> RenderCache::Find(const Key& key, const IPtr<IPdfObj>& object) {
    const std::lock_guard lock(mutex_);
    std::shared_ptr<Entry>& entry = entries_[key];
    if (entry) {
        order_.splice(order_.begin(), order_, entry->place);
    } else {
        entry = std::make_shared<Entry>();
        entry->object = object;
        order_.push_front(key);
        entry->place = order_.begin();
    }
    return entry;
}

void RenderCache::Account(Entry& entry, size_t bytes) {
    std::vector<std::shared_ptr<Entry>> dropped;  // freed without the lock
    const std::lock_guard lock(mutex_);
    if (!entry.listed) return;
    entry.bytes = bytes + kEntryCost;
    used_ += entry.bytes;
    while (used_ > budget_ && order_.size() > 1) {
        const auto oldest = entries_.find(order_.back());
        if (oldest->second.get() == &entry) break;
        used_ -= oldest->second->bytes;
        oldest->second->listed = false;
        dropped.push_back(std::move(oldest->second));
        entries_.erase(oldest);
        order_.pop_back();
    }
}

std::unique_ptr<RenderScratch> RenderCache::TakeScratch() {
    {
        const std::lock_guard lock(mutex_);
        if (!scratches_.empty()) {
            auto scratch = std::move(scratches_.back());
            scratches_.pop_back();
            return scratch;
        }
    }
    return std::make_unique<RenderScratch>();
}

void RenderCache::ReturnScratch(std::unique_ptr<RenderScratch> scratch) {
    const std::lock_guard lock(mutex_);
    if (scratches_.size() < kMaxScratches) scratches_.push_back(std::move(scratch));
}

}  // namespace tavro
