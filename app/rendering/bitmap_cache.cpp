#include "app/rendering/bitmap_cache.h"

#include <algorithm>
#include <cstdlib>

#include "platform/base/memory.h"

namespace rireriredor {

namespace {

bool IsPicture(const PageBitmap& b, int32_t zoomPercent, int32_t rotation, bool wholePage, int32_t column,
               int32_t row) {
    return !b.preview && b.zoomPercent == zoomPercent && b.rotation == rotation && b.wholePage == wholePage &&
           b.tileColumn == column && b.tileRow == row;
}

}  // namespace

const BitmapCache::Entries& BitmapCache::EntriesOf(int32_t page) const {
    static const Entries kNone;
    const auto found = pages_.find(page);
    return found == pages_.end() ? kNone : found->second;
}

void BitmapCache::Drop(const Bitmap& bitmap) {
    const uint64_t bytes = base::BlockBytes(bitmap->pixels.size());
    bytes_ -= bytes;
    if (bitmap->preview) previewBytes_ -= bytes;
    --count_;
    dropped_.push_back(bitmap);
}

bool BitmapCache::Insert(Bitmap bitmap) {
    const PageBitmap& b = *bitmap;
    Entries& entries = pages_[b.page];
    std::erase_if(entries, [&](const Entry& entry) {
        const bool isReplaced = entry.stale && (b.wholePage || IsPicture(*entry.bitmap, b.zoomPercent, b.rotation,
                                                                         false, b.tileColumn, b.tileRow));
        if (isReplaced) Drop(entry.bitmap);
        return isReplaced;
    });
    const auto same = std::find_if(entries.begin(), entries.end(), [&](const Entry& entry) {
        const PageBitmap& other = *entry.bitmap;
        return b.preview ? other.preview && other.rotation == b.rotation
                         : IsPicture(other, b.zoomPercent, b.rotation, b.wholePage, b.tileColumn, b.tileRow);
    });
    if (same != entries.end()) {
        if (!b.preview) return false;
        Drop(same->bitmap);
        entries.erase(same);
    }
    const uint64_t bytes = base::BlockBytes(b.pixels.size());
    bytes_ += bytes;
    if (b.preview) previewBytes_ += bytes;
    ++count_;
    entries.push_back({std::move(bitmap), ++uses_});
    return true;
}

uint64_t BitmapCache::Evict(uint64_t target, const ViewFocus& focus) {
    const uint64_t before = count_;
    for (const Rank rank : {Rank::Spare, Rank::Preview, Rank::Shown}) {
        while (bytes_ > target && count_ > 1 && EvictOne(rank, focus)) continue;
    }
    return before - count_;
}

uint64_t BitmapCache::EvictPreviews(uint64_t target, const ViewFocus& focus) {
    const uint64_t before = count_;
    while (previewBytes_ > target && EvictOne(Rank::Preview, focus)) continue;
    return before - count_;
}

bool BitmapCache::EvictOne(Rank rank, const ViewFocus& focus) {
    double highest = 0;
    int32_t page = 0;
    size_t index = 0;
    for (const auto& [number, entries] : pages_) {
        const double distance = std::abs(number - focus.currentPage) + 1;
        for (size_t i = 0; i < entries.size(); ++i) {
            const Entry& entry = entries[i];
            if (rank != (entry.bitmap->preview                ? Rank::Preview
                         : focus.Shows(number, *entry.bitmap) ? Rank::Shown
                                                              : Rank::Spare))
                continue;
            const double age = static_cast<double>(uses_ - entry.lastUse + 1);
            const double cost = distance * age * static_cast<double>(entry.bitmap->pixels.size());
            if (cost <= highest) continue;
            highest = cost;
            page = number;
            index = i;
        }
    }
    if (highest <= 0) return false;
    Entries& entries = pages_[page];
    Drop(entries[index].bitmap);
    entries.erase(entries.begin() + static_cast<std::ptrdiff_t>(index));
    if (entries.empty()) pages_.erase(page);
    return true;
}

void BitmapCache::DropPage(int32_t page) {
    for (const Entry& entry : EntriesOf(page)) Drop(entry.bitmap);
    pages_.erase(page);
}

void BitmapCache::MarkStale(int32_t page) {
    const auto found = pages_.find(page);
    if (found == pages_.end()) return;
    for (Entry& entry : found->second) entry.stale = true;
}

void BitmapCache::MarkAllStale() {
    for (const auto& [page, entries] : pages_) MarkStale(page);
}

bool BitmapCache::IsStale(int32_t page, const PageBitmap* bitmap) const {
    return std::ranges::any_of(EntriesOf(page), [&](const Entry& e) { return e.stale && e.bitmap.get() == bitmap; });
}

bool BitmapCache::HasStale(int32_t page) const {
    return std::ranges::any_of(EntriesOf(page), &Entry::stale);
}

void BitmapCache::Renumber(const std::vector<int32_t>& formerNumbers) {
    std::unordered_map<int32_t, Entries> renumbered;
    int32_t page = 0;
    for (const int32_t former : formerNumbers) {
        ++page;
        if (auto node = pages_.extract(former)) renumbered[page] = std::move(node.mapped());
    }
    while (!pages_.empty()) DropPage(pages_.begin()->first);
    pages_ = std::move(renumbered);
}

BitmapCache::Bitmap BitmapCache::Lookup(int32_t page, int32_t zoomPercent, int32_t rotation) {
    Bitmap nearest, preview;
    for (const Entry& entry : EntriesOf(page)) {
        const PageBitmap& b = *entry.bitmap;
        if (!b.wholePage || b.rotation != rotation) continue;
        if (b.preview || b.zoomPercent == zoomPercent) entry.lastUse = ++uses_;
        if (b.preview) {
            preview = entry.bitmap;
        } else if (b.zoomPercent == zoomPercent) {
            return entry.bitmap;
        } else if (!nearest || std::abs(b.zoomPercent - zoomPercent) < std::abs(nearest->zoomPercent - zoomPercent)) {
            nearest = entry.bitmap;
        }
    }
    return nearest ? nearest : preview;
}

std::vector<BitmapCache::Bitmap> BitmapCache::Tiles(int32_t page, int32_t zoomPercent, int32_t rotation) {
    std::vector<Bitmap> tiles;
    for (const Entry& entry : EntriesOf(page)) {
        const PageBitmap& b = *entry.bitmap;
        if (b.wholePage || b.rotation != rotation || b.zoomPercent != zoomPercent) continue;
        entry.lastUse = ++uses_;
        tiles.push_back(entry.bitmap);
    }
    return tiles;
}

bool BitmapCache::IsCached(int32_t page, int32_t zoomPercent, int32_t rotation, bool wholePage, int32_t column,
                           int32_t row) const {
    const Entries& entries = EntriesOf(page);
    return std::any_of(entries.begin(), entries.end(), [&](const Entry& entry) {
        return !entry.stale && IsPicture(*entry.bitmap, zoomPercent, rotation, wholePage, column, row);
    });
}

bool BitmapCache::HasCurrentBitmap(int32_t page, int32_t zoomPercent, int32_t rotation) const {
    const Entries& entries = EntriesOf(page);
    return std::any_of(entries.begin(), entries.end(), [&](const Entry& entry) {
        return !entry.stale && entry.bitmap->rotation == rotation &&
               (entry.bitmap->preview || entry.bitmap->zoomPercent == zoomPercent);
    });
}

}  // namespace rireriredor
