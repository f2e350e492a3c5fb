#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "engine/cos/object.h"
#include "engine/render/raster/painter.h"

namespace tavro {

// The patterns or soft masks that a render has used last, as pixels. Maps select one hatching thousands of times, and
// most masks and patterns are asked for only a small part of the page.
template <class Value>
class PreparedPaints {
  public:
    struct Key {
        const IPdfObj* object;
        Matrix toPixels;
        Pixel color = 0;
        friend bool operator==(const Key&, const Key&) = default;
    };
    struct Prepared {
        std::shared_ptr<const Value> value;  // may be null
        IntRect area;                        // where it is good
        size_t bytes = 0;
    };

    // make(area) gives a Prepared for at least that area: `needed` at first, and `everywhere` for what turns out to be
    // used in several places.
    template <class Make>
    std::shared_ptr<const Value> Get(const Key& key, const IntRect& needed, const IntRect& everywhere, Make&& make) {
        const auto found = std::ranges::find(entries_, key, &Entry::key);
        const bool isKnown = found != entries_.end();
        if (isKnown && found->prepared.area.Contains(needed)) {
            std::rotate(entries_.begin(), found, found + 1);
            return entries_.front().prepared.value;
        }
        if (isKnown) entries_.erase(found);
        Prepared prepared = make(isKnown ? everywhere : needed);
        entries_.insert(entries_.begin(), {key, std::move(prepared)});
        DropOldest();
        return entries_.front().prepared.value;
    }

  private:
    struct Entry {
        Key key;
        Prepared prepared;
    };

    void DropOldest() {
        constexpr size_t kMaxEntries = 64, kMaxBytes = 12 << 20;
        size_t kept = 1, bytes = entries_.front().prepared.bytes;
        while (kept < std::min(entries_.size(), kMaxEntries) && (bytes += entries_[kept].prepared.bytes) <= kMaxBytes) {
            ++kept;
        }
        entries_.resize(kept);
    }

    std::vector<Entry> entries_;  // the last used in front
};

}  // namespace tavro
