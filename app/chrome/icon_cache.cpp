#include "app/chrome/icon_cache.h"

#include <cstring>
#include <optional>

#include "app/chrome/theme.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

constexpr int kLargestIcon = 512;

// The pixels as they are kept between runs: rows from the top, BGRA, premultiplied.
std::string FileOfIcon(const std::string& name, int size, COLORREF colour) {
    return base::CacheFolder() + "/icons/" + name + "-" + base::FormatInteger(size) + "-" +
           base::FormatInteger(static_cast<int64_t>(colour)) + ".bgra";
}

std::optional<std::string> ReadKeptIcon(const std::string& name, int size, COLORREF colour) {
    std::optional<std::string> pixels = base::ReadWholeFile(FileOfIcon(name, size, colour));
    const size_t expected = static_cast<size_t>(size) * static_cast<size_t>(size) * 4;
    if (pixels && pixels->size() != expected) pixels.reset();
    return pixels;
}

HBITMAP BitmapOf(const std::string& pixels, int size) {
    BITMAPINFO info;
    info.bmiHeader.biWidth = size;
    info.bmiHeader.biHeight = -size;
    void* bits = nullptr;
    const HBITMAP bitmap = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, &bits, nullptr, 0);
    if (bitmap) std::memcpy(bits, pixels.data(), pixels.size());
    return bitmap;
}

}  // namespace

IconCache::~IconCache() {
    Clear();
}

void IconCache::Init(const std::u16string& folder) {
    folder_ = base::EncodeUtf8(folder);
    Clear();
}

HBITMAP IconCache::GetIcon(const char* name, int size) {
    return GetIcon(name, size, CurrentChromeColours().picture);
}

HBITMAP IconCache::GetIcon(const char* name, int size, COLORREF colour) {
    if (!name || !*name || size <= 0 || size > kLargestIcon) return nullptr;
    const auto [entry, isNew] = icons_.try_emplace({name, size, colour}, nullptr);
    if (!isNew) return entry->second;
    if (const std::optional<std::string> kept = ReadKeptIcon(name, size, colour)) entry->second = BitmapOf(*kept, size);
    return entry->second;
}

void IconCache::Clear() {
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

void DrawIconBitmap(HDC dc, HBITMAP icon, int x, int y, int size) {
    if (!icon) return;
    const HDC source = CreateCompatibleDC(dc);
    SelectObject(source, icon);
    BLENDFUNCTION blend;
    blend.AlphaFormat = AC_SRC_ALPHA;
    AlphaBlend(dc, x, y, size, size, source, 0, 0, size, size, blend);
    DeleteDC(source);
}

void GetIconCacheStats(int* count, double* milliseconds) {
    *count = 0;
    *milliseconds = 0;
}

}  // namespace rireriredor
