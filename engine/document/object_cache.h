#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <utility>

#include "engine/cos/object.h"

namespace tavro {

// What is made out of a document's objects and does not change while it is looked at: loaded fonts, parsed content,
// colour spaces, decoded images. Any number of threads use it at once; what has not been used for longest goes when the
// budget is spent.
class ObjectCache {
  public:
    enum class Kind : uint32_t { Font, ColorSpace, Picture, Content, Function, Shading, SearchText };

    explicit ObjectCache(size_t budget = size_t{64} << 20) : budget_(budget) {}
    ObjectCache(const ObjectCache&) = delete;
    ObjectCache& operator=(const ObjectCache&) = delete;

    // The value that belongs to an object, made on first use: make() returns a shared_ptr<const T>, size(value) its
    // bytes. Threads that want the same value wait for the one that makes it. `variant` tells apart several values of
    // one kind.
    template <class T, class Make, class Size>
    std::shared_ptr<const T> Get(Kind kind, const IPtr<IPdfObj>& object, uint32_t variant, Make&& make, Size&& size) {
        const std::shared_ptr<Entry> entry = Find({object.get(), static_cast<uint64_t>(kind) << 32 | variant}, object);
        const std::lock_guard lock(entry->making);
        if (!entry->made) {
            std::shared_ptr<const T> value = make();
            const size_t bytes = value ? size(*value) : 0;
            entry->value = std::move(value);
            entry->made = true;
            Account(*entry, bytes);
        }
        return std::static_pointer_cast<const T>(entry->value);
    }

    void Clear();

  private:
    struct Key {
        const void* object;
        uint64_t kind;  // with the variant
        friend bool operator==(const Key&, const Key&) = default;
    };
    struct KeyHash {
        size_t operator()(const Key& key) const { return std::hash<const void*>()(key.object) * 31 + key.kind; }
    };
    struct Entry {
        std::mutex making;
        bool made = false;
        std::shared_ptr<const void> value;
        IPtr<IPdfObj> object;  // keeps its address from being used again
        size_t bytes = 0;
        bool listed = true;  // not yet dropped for the budget
        std::list<Key>::iterator place;
    };

    std::shared_ptr<Entry> Find(const Key& key, const IPtr<IPdfObj>& object);
    void Account(Entry& entry, size_t bytes);

    std::mutex mutex_;
    const size_t budget_;
    size_t used_ = 0;
    std::unordered_map<Key, std::shared_ptr<Entry>, KeyHash> entries_;
    std::list<Key> order_;  // the last used in front
};

}  // namespace tavro
