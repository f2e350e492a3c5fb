#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <tuple>

#include "platform/base/geometry.h"

struct BitmapObject;

namespace rireriredor {

using IconBitmap = BitmapObject*;

// The program's pictures by name, drawn once for each size and colour. Drawing one takes a fraction of a millisecond.
class IconCache {
  public:
    IconCache() = default;
    ~IconCache();
    IconCache(const IconCache&) = delete;
    IconCache& operator=(const IconCache&) = delete;

    // A folder of loose SVG files, for names that no picture is built in for.
    void Init(const std::u16string& folder);
    // A square bitmap, 32 bits, premultiplied, in the picture colour of the theme or in the given one. It stays the
    // cache's. Null when there is no such picture.
    IconBitmap GetIcon(const char* name, int size);
    IconBitmap GetIcon(const char* name, int size, COLORREF colour);
    void Clear();
    int32_t BitmapCount() const;

  private:
    using Key = std::tuple<std::string, int, COLORREF>;
    std::map<Key, IconBitmap> icons_;  // null: tried in vain
    std::string folder_;
};

// How many icons were drawn so far, and the time that took.
void GetIconCacheStats(int* count, double* milliseconds);

}  // namespace rireriredor
