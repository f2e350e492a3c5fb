#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

#include "app/rendering/page_bitmap.h"

namespace rireriredor {

// What the view shows.
struct ViewFocus {
    int32_t currentPage = 1;
    int32_t firstShown = 0, lastShown = 0, zoomPercent = 0, rotation = 0;

    bool Shows(int32_t page, const PageBitmap& b) const {
        return page >= firstShown && page <= lastShown && b.zoomPercent == zoomPercent && b.rotation == rotation;
    }
};

// The rendered pages of a document, by page. Its owner does the locking.
class BitmapCache {
  public:
    using Bitmap = std::shared_ptr<const PageBitmap>;

    // False when the same picture is there already. A page has one preview for each rotation: the last one.
    bool Insert(Bitmap bitmap);
    // Drops what is far away, large and unused for long until at most `target` bytes are left; then previews, and
    // only then what is in view. The last picture stays. Returns how many went.
    uint64_t Evict(uint64_t target, const ViewFocus& focus);
    uint64_t EvictPreviews(uint64_t target, const ViewFocus& focus);  // until they alone take at most `target`
    void DropPage(int32_t page);
    // A stale picture is shown for want of a better one, and does not count as cached. It goes when its successor, or
    // any picture of the whole page, comes.
    void MarkStale(int32_t page);
    void MarkAllStale();
    bool IsStale(int32_t page, const PageBitmap* bitmap) const;
    bool HasStale(int32_t page) const;
    void Renumber(const std::vector<int32_t>& formerNumbers);  // see PageChanges
    // The dropped bitmaps, to be freed where nobody waits for it: giving back many megabytes takes a while.
    std::vector<Bitmap> TakeDropped() { return std::exchange(dropped_, {}); }

    // The whole page at this zoom, else the nearest zoom, else the preview, else null.
    Bitmap Lookup(int32_t page, int32_t zoomPercent, int32_t rotation);
    std::vector<Bitmap> Tiles(int32_t page, int32_t zoomPercent, int32_t rotation);
    bool IsCached(int32_t page, int32_t zoomPercent, int32_t rotation, bool wholePage, int32_t column,
                  int32_t row) const;
    bool HasCurrentBitmap(int32_t page, int32_t zoomPercent, int32_t rotation) const;  // a preview counts

    uint64_t Bytes() const { return bytes_; }
    uint64_t PreviewBytes() const { return previewBytes_; }
    uint64_t BytesWithoutPreviews() const { return bytes_ - previewBytes_; }
    uint64_t Count() const { return count_; }
    size_t PageCount() const { return pages_.size(); }

  private:
    struct Entry {
        Bitmap bitmap;
        mutable uint64_t lastUse;
        bool stale = false;
    };
    using Entries = std::vector<Entry>;

    const Entries& EntriesOf(int32_t page) const;
    enum class Rank { Spare, Preview, Shown };
    bool EvictOne(Rank rank, const ViewFocus& focus);
    void Drop(const Bitmap& bitmap);

    std::unordered_map<int32_t, Entries> pages_;
    std::vector<Bitmap> dropped_;
    uint64_t uses_ = 0, bytes_ = 0, previewBytes_ = 0, count_ = 0;
};

}  // namespace rireriredor
