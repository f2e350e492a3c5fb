#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine/api/geometry.h"
#include "platform/base/memory.h"

namespace tavro {

// Whole pixels, x1 and y1 not included.
struct IntRect {
    int x0 = 0, y0 = 0, x1 = 0, y1 = 0;

    int Width() const { return x1 - x0; }
    int Height() const { return y1 - y0; }
    bool IsEmpty() const { return x1 <= x0 || y1 <= y0; }
    int64_t Area() const { return IsEmpty() ? 0 : int64_t{Width()} * Height(); }
    size_t PixelCount() const { return static_cast<size_t>(Area()); }
    Rect ToRect() const { return {double(x0), double(y0), double(x1), double(y1)}; }
    IntRect Intersected(const IntRect& o) const {
        return {std::max(x0, o.x0), std::max(y0, o.y0), std::min(x1, o.x1), std::min(y1, o.y1)};
    }
    // The box around both; an empty one does not count.
    IntRect United(const IntRect& o) const {
        if (IsEmpty() || o.IsEmpty()) return IsEmpty() ? o : *this;
        return {std::min(x0, o.x0), std::min(y0, o.y0), std::max(x1, o.x1), std::max(y1, o.y1)};
    }
    bool Contains(const IntRect& o) const { return o.x0 >= x0 && o.y0 >= y0 && o.x1 <= x1 && o.y1 <= y1; }
    friend bool operator==(const IntRect&, const IntRect&) = default;

    // Every pixel that the rectangle touches by more than a trace, cut to what an int can hold.
    static IntRect Around(const Rect& r) {
        constexpr double kTrace = 1.0 / 256;
        const auto limit = [](double v) { return static_cast<int>(std::clamp(std::isfinite(v) ? v : 0.0, -1e9, 1e9)); };
        return {limit(std::floor(r.x0 + kTrace)), limit(std::floor(r.y0 + kTrace)), limit(std::ceil(r.x1 - kTrace)),
                limit(std::ceil(r.y1 - kTrace))};
    }
};

// Large areas are worked through from the top in strips whose pixels stay in the processor's cache.
inline IntRect FirstStrip(const IntRect& area) {
    constexpr int kPixels = 96 * 1024, kFewestRows = 16;
    const int rows = std::max(kPixels / std::max(area.Width(), 1), kFewestRows);
    return {area.x0, area.y0, area.x1, area.y0 + std::min(rows, area.Height())};
}
// Empty after the last one.
inline IntRect NextStrip(const IntRect& strip, const IntRect& area) {
    return FirstStrip({area.x0, strip.y1, area.x1, area.y1});
}

// Red, green, blue and alpha in the order of the bytes in memory, colours multiplied by alpha.
using Pixel = uint32_t;

// Rows from the top without padding. The box tells which part of the page's pixels it is.
struct Bitmap {
    IntRect box;
    base::BlockVector<Pixel> pixels;

    Bitmap() = default;
    Bitmap(const IntRect& area, Pixel fill) { Reset(area, fill); }

    // Gives the bitmap another box on the same memory.
    void Reset(const IntRect& area, Pixel fill);
    Pixel* At(int x, int y) {
        return pixels.data() + static_cast<size_t>(y - box.y0) * static_cast<size_t>(box.Width()) + (x - box.x0);
    }
    const Pixel* At(int x, int y) const { return const_cast<Bitmap*>(this)->At(x, y); }
};

}  // namespace tavro
