#include "engine/document/object_cache.h"

#include <algorithm>
#include <vector>

namespace tavro {

namespace {

constexpr size_t kEntryCost = 200;

}  // namespace

std::shared_ptr<ObjectCache::Entry> ObjectCache::Find(const Key& key, const IPtr<IPdfObj>& object) {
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

void ObjectCache::Account(Entry& entry, size_t bytes) {
    std::vector<std::shared_ptr<Entry>> dropped;  // freed without the lock
    const std::lock_guard lock(mutex_);
    if (!entry.listed) return;
    // The entry keeps its object in memory, and a scan's data is much more than its thumbnail. One huge stream must not
    // push out everything else, though.
    const IPtr<IPdfStreamObj> stream = AsStream(entry.object);
    entry.bytes = bytes + kEntryCost + (stream ? std::min<size_t>(stream->DataSize(), budget_ / 8) : 0);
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

void ObjectCache::Clear() {
    std::unordered_map<Key, std::shared_ptr<Entry>, KeyHash> dropped;
    const std::lock_guard lock(mutex_);
    for (const auto& [key, entry] : entries_) entry->listed = false;
    dropped.swap(entries_);
    order_.clear();
    used_ = 0;
}

}  // namespace tavro
