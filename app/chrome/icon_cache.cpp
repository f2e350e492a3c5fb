/*
 * Draws SVG pictures into bitmaps on first use and keeps them by name, size and colour. GetIcon
 * looks in the map first, then takes the built-in picture or a loose file, and stores the result
 * even when it is null. The map owns the bitmaps; the drawing statistics are shared by all caches.
 */
#include "app/chrome/icon_cache.h"

#include <chrono>
#include <optional>

#include "app/chrome/pictures.h"
#include "app/chrome/theme.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

constexpr int kLargestIcon = 512;

struct {
    int count = 0;
    double milliseconds = 0;
} stats;

HBITMAP DrawCounted(std::string_view svg, int size, COLORREF colour) {
    const auto start = std::chrono::steady_clock::now();
    const HBITMAP icon = DrawPicture(svg, size, colour);
    stats.milliseconds += std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    // Failed drawings add to the time but not to the count.
    stats.count += icon != nullptr;
    return icon;
}

}  // namespace

IconCache::~IconCache() {
    Clear();
}

void IconCache::Init(const std::u16string& folder) {
    folder_ = base::EncodeUtf8(folder);
    // Names that failed before may exist in the new folder, so the stored nulls must go too.
    Clear();
}

HBITMAP IconCache::GetIcon(const char* name, int size) {
    return GetIcon(name, size, CurrentChromeColours().picture);
}

HBITMAP IconCache::GetIcon(const char* name, int size, COLORREF colour) {
    if (!name || !*name || size <= 0 || size > kLargestIcon) return nullptr;
    const auto [entry, isNew] = icons_.try_emplace({name, size, colour}, nullptr);
    // A stored null is returned as well, which spares another search on the disk for a missing
    // picture.
    if (!isNew) return entry->second;
    std::optional<std::string> loose;
    const std::string_view builtIn = BuiltInPicture(name);
    if (builtIn.empty() && !folder_.empty()) loose = base::ReadWholeFile(folder_ + "/" + name + ".svg");
    return entry->second = DrawCounted(loose ? *loose : builtIn, size, colour);
}

void IconCache::Clear() {
    // Bitmaps handed out earlier are invalid after this, so callers must ask for them again.
    for (const auto& [key, bitmap] : icons_) {
        if (bitmap) DeleteObject(bitmap);
    }
    icons_.clear();
}

int32_t IconCache::BitmapCount() const {
    int32_t count = 0;
    for (const auto& [key, bitmap] : icons_) count += bitmap != nullptr;
    return count;
}

void GetIconCacheStats(int* count, double* milliseconds) {
    *count = stats.count;
    *milliseconds = stats.milliseconds;
}

}  // namespace rireriredor
