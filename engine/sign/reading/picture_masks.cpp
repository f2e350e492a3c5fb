/*
 * Turns pictures into masks with one byte per pixel, 0 or 1. EdgesOf marks where neighbouring
 * pixels differ, and WithoutRules takes long thin lines out of such a mask, while DifferenceOf and
 * InkOf hold two pictures against each other. These two read both pictures at the same index, so
 * both need the same size. Distance is the measure for shades, and it has to be above the limit,
 * not at it, to count as seen.
 */
#include "engine/sign/reading/picture_masks.h"

#include <array>
#include <cmath>
#include <cstdlib>
#include <optional>

namespace tavro {

int Pixels(double points) {
    return static_cast<int>(std::lround(points * kPixelsPerPoint));
}

// The greatest difference in one of the three lower bytes, from 0 to 255, not their sum: 0x000000
// and 0x102030 are 48 apart. The fourth byte plays no part.
int Distance(Pixel a, Pixel b) {
    int most = 0;
    for (int shift = 0; shift < 24; shift += 8)
        most = std::max(most, std::abs(static_cast<int>(a >> shift & 0xFF) - static_cast<int>(b >> shift & 0xFF)));
    return most;
}

// Cuts the box to the mask, with x1 and y1 outside of it, so a box beyond the picture counts zero.
// It adds the bytes up, which needs them to be 0 or 1.
size_t PixelMask::CountIn(const IntRect& box) const {
    size_t count = 0;
    for (int y = std::max(box.y0, 0); y < std::min(box.y1, height); ++y) {
        for (int x = std::max(box.x0, 0); x < std::min(box.x1, width); ++x) count += At(x, y);
    }
    return count;
}

PixelMask PixelMask::Turned() const {
    PixelMask result(height, width);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) result.At(y, x) = At(x, y);
    }
    return result;
}

PixelMask PixelMask::Without(const PixelMask& other) const {
    PixelMask result = *this;
    for (size_t i = 0; i < bits.size(); ++i) result.bits[i] &= static_cast<uint8_t>(!other.bits[i]);
    return result;
}

PixelMask EdgesOf(const Bitmap& picture) {
    const int width = picture.box.Width(), height = picture.box.Height();
    PixelMask edges(width, height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const Pixel* pixel = picture.At(picture.box.x0 + x, picture.box.y0 + y);
            // Marks both sides of a jump: a dark pixel at x = 5 on white marks 4, 5 and 6 of its
            // row.
            if (x + 1 < width && Distance(pixel[0], pixel[1]) > kSeen) edges.At(x, y) = edges.At(x + 1, y) = 1;
            if (y + 1 < height && Distance(pixel[0], pixel[width]) > kSeen) edges.At(x, y) = edges.At(x, y + 1) = 1;
        }
    }
    return edges;
}

namespace {

// Long and thin, whole, dashed or dotted.
PixelMask HorizontalRules(const PixelMask& edges) {
    // In pixels these are 18, 108 and 10.
    const int widestGap = Pixels(6), shortest = Pixels(36), thickest = Pixels(kRule);
    PixelMask joined(edges.width, edges.height);
    for (int y = 0; y < edges.height; ++y) {
        for (int x = 0, start = -1, last = -1; x <= edges.width; ++x) {
            const bool isEdge = x < edges.width && edges.At(x, y);
            // Edges at 10 and 28 belong to one run, at 10 and 29 to two. Closing comes before
            // starting, so the edge that ends a gap can begin the next run.
            if (start >= 0 && (x == edges.width || x - last > widestGap)) {
                if (last - start >= shortest) std::fill(&joined.At(start, y), &joined.At(last, y) + 1, uint8_t{1});
                start = -1;
            }
            if (isEdge && start < 0) start = x;
            if (isEdge) last = x;
        }
    }
    PixelMask rules(edges.width, edges.height);
    for (int x = 0; x < edges.width; ++x) {
        for (int y = 0, start = 0; y <= edges.height; ++y) {
            if (y < edges.height && joined.At(x, y)) continue;
            // In a column, up to 10 rows on end are a rule; 11 are left alone as a whole, which
            // keeps lines of text whose letters were joined above.
            for (int row = start; row < y && y - start <= thickest; ++row) rules.At(x, row) = 1;
            start = y + 1;
        }
    }
    return rules;
}

// The shade that most of the pixels have. Between black letters on white, the middle one is a grey of their edges.
Pixel GroundOf(std::vector<Pixel>& pixels) {
    constexpr int kSteps = 16;
    // Sums of 0 to 765 give steps 0 to 15. The counts have a seventeenth place, which stays zero,
    // so that step 15 has a neighbour to be read.
    const auto step = [](Pixel pixel) { return ((pixel & 0xFF) + (pixel >> 8 & 0xFF) + (pixel >> 16 & 0xFF)) / 48; };
    std::array<int, kSteps + 1> counts{};
    for (const Pixel pixel : pixels) ++counts[step(pixel)];
    Pixel most = 0;
    for (Pixel i = 1; i < kSteps; ++i) {
        // Two steps are counted together, as a ground with sums of 47 and 48 would otherwise be
        // split. On a tie the higher pair wins.
        if (counts[i] + counts[i + 1] >= counts[most] + counts[most + 1]) most = i;
    }
    // Shortens the caller's list. Some pixel is left whenever there was one, and there has to be
    // one, since the middle is read below.
    std::erase_if(pixels, [&](Pixel pixel) { return step(pixel) != most && step(pixel) != most + 1; });
    const auto middle = pixels.begin() + std::ssize(pixels) / 2;
    Pixel result = 0;
    for (int shift = 0; shift < 24; shift += 8) {
        std::ranges::nth_element(pixels, middle, {}, [&](Pixel pixel) { return pixel >> shift & 0xFF; });
        result |= *middle & (0xFFU << shift);
    }
    return result;
}

}  // namespace

PixelMask DifferenceOf(const Bitmap& a, const Bitmap& b, int seen) {
    PixelMask result(a.box.Width(), a.box.Height());
    for (size_t i = 0; i < result.bits.size(); ++i) result.bits[i] = Distance(a.pixels[i], b.pixels[i]) > seen;
    return result;
}

// Both searches get the full edges, so that a level line taken out first cannot break an upright
// one it crosses. Upright lines are found as level ones in the turned mask.
PixelMask WithoutRules(const PixelMask& edges) {
    return edges.Without(HorizontalRules(edges)).Without(HorizontalRules(edges.Turned()).Turned());
}

SeenInk InkOf(const Bitmap& before, const Bitmap& now) {
    // Works in cells of 4 by 4 pixels and looks 12 pixels beyond each, at every second one: at
    // most 14 by 14 samples.
    constexpr int kCell = 4, kAround = 12, kStep = 2;
    const int width = before.box.Width(), height = before.box.Height();
    const auto at = [&](const Bitmap& picture, int x, int y) {
        return picture.pixels[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)];
    };
    SeenInk ink{PixelMask(width, height), PixelMask(width, height)};
    std::vector<std::pair<Pixel, Pixel>> around;
    std::vector<Pixel> grounds;
    for (int top = 0; top < height; top += kCell) {
        for (int left = 0; left < width; left += kCell) {
            const int right = std::min(left + kCell, width), bottom = std::min(top + kCell, height);
            std::optional<Pixel> changed;
            bool isPlain = true;  // all that is changed had one shade
            for (int y = top; y < bottom; ++y) {
                for (int x = left; x < right; ++x) {
                    const Pixel old = at(before, x, y);
                    if (Distance(old, at(now, x, y)) <= kSeen) continue;
                    isPlain &= !changed || *changed == old;
                    changed = old;
                }
            }
            // Without a visible change nothing of the cell is marked, not even as shown.
            if (!changed) continue;
            around.clear();
            for (int y = std::max(top - kAround, 0); y < std::min(bottom + kAround, height); y += kStep) {
                for (int x = std::max(left - kAround, 0); x < std::min(right + kAround, width); x += kStep)
                    around.emplace_back(at(before, x, y), at(now, x, y));
            }
            // Most that is drawn on is the ground itself.
            if (isPlain &&
                2 * std::ranges::count(around, *changed, &std::pair<Pixel, Pixel>::first) > std::ssize(around))
                continue;
            // The ground of today is what is seen now where the ground was: all of it can have another colour.
            grounds.clear();
            for (const auto& pair : around) grounds.push_back(pair.first);
            const Pixel ground = GroundOf(grounds);
            grounds.clear();
            for (const auto& [old, today] : around) {
                if (Distance(old, ground) <= kSeen) grounds.push_back(today);
            }
            // The ground is put together colour by colour, so it may be near none of the samples;
            // then the old one stands in.
            const Pixel groundNow = grounds.empty() ? ground : GroundOf(grounds);
            for (int y = top; y < bottom; ++y) {
                for (int x = left; x < right; ++x) {
                    const Pixel old = at(before, x, y), today = at(now, x, y);
                    if (Distance(old, ground) <= kSeen) continue;
                    ink.shown.At(x, y) = 1;
                    // Ink that changed its colour but still stands out is shown and not lost.
                    ink.lost.At(x, y) = Distance(old, today) > kSeen && Distance(today, groundNow) <= kSeen;
                }
            }
        }
    }
    return ink;
}

}  // namespace tavro
