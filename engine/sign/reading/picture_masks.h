#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "engine/render/raster/bitmap.h"

// Pictures of pages, looked at pixel by pixel: where something is drawn, and what of that is only a rule.
namespace tavro {

constexpr double kPixelsPerPoint = 3;
constexpr double kRule = 3.4;      // points; the small letters of any legible text are higher
constexpr int kSeen = 32;          // how far two shades are apart that an eye tells from each other
constexpr size_t kFewPixels = 12;  // that nobody misses

int Pixels(double points);
int Distance(Pixel a, Pixel b);

// A yes or no for each pixel of a picture.
struct PixelMask {
    int width = 0, height = 0;
    std::vector<uint8_t> bits;

    PixelMask(int w, int h) : width(w), height(h), bits(static_cast<size_t>(w) * static_cast<size_t>(h)) {}
    uint8_t& At(int x, int y) {
        return bits[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)];
    }
    uint8_t At(int x, int y) const { return const_cast<PixelMask*>(this)->At(x, y); }
    size_t Count() const { return static_cast<size_t>(std::ranges::count(bits, 1)); }
    size_t CountIn(const IntRect& box) const;  // which may reach beyond the picture

    PixelMask Turned() const;
    PixelMask Without(const PixelMask& other) const;
};

PixelMask EdgesOf(const Bitmap& picture);
// Where two pictures of the same area differ, so that one sees it.
PixelMask DifferenceOf(const Bitmap& a, const Bitmap& b, int seen = kSeen);
// What is left without long and thin lines, upright or level, whole, dashed or dotted.
PixelMask WithoutRules(const PixelMask& edges);

// What stands out from the ground around it, be that dark on light or light on dark.
struct SeenInk {
    PixelMask shown;  // where the pictures differ
    PixelMask lost;   // what of this does not stand out any more
};
SeenInk InkOf(const Bitmap& before, const Bitmap& now);

}  // namespace tavro
