/*
 * Draws bitmaps, blank pages, shadows and plain colour into a frame of three bytes a pixel. The
 * functions keep nothing between calls: each cuts its area down to the target's clip and reaches
 * the bytes through PixelAt. Smooth scaling goes in two passes, with Samples choosing the source
 * neighbours, StretchRow widening source rows to 16 bits and MixRows blending two of them into a
 * row of the frame.
 */
#include "app/rendering/frame_drawing.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace rireriredor {

namespace {

// Written by memset to all three channels alike, so both are shades of grey.
constexpr uint8_t kPaper = 255, kPaperEdge = 176;

// Empty also when the place has no width or height, which is why callers test the result before
// they divide by the size of the place.
RECT Covered(const FrameTarget& target, const FramePlace& place) {
    return Intersection(target.clip, {place.x, place.y, place.x + place.width, place.y + place.height});
}

// Widened to 64 bits before multiplying, so large frames do not overflow. `x` may be one past the
// last pixel, as an end pointer.
uint8_t* PixelAt(const FrameTarget& target, int32_t x, int32_t y) {
    return target.pixels + int64_t{y} * target.stride + int64_t{x} * 3;
}

// A place between two neighbours of a source: the first one, and how much of the second, in 256 parts.
struct Sample {
    int32_t index, weight;
};

// Sources of the pixels from `first` to `last` when `size` pixels are stretched over `length`.
std::vector<Sample> Samples(int32_t size, int32_t length, int32_t first, int32_t last) {
    // Needs a `size` of at least 2, so that each sample has a second neighbour inside the source.
    std::vector<Sample> samples;
    samples.reserve(static_cast<size_t>(last - first));
    const int64_t step = (int64_t{size} << 16) / length;
    for (int32_t i = first; i < last; ++i) {
        // Works in 65536ths of a source pixel and lines up pixel centres; 32768 is half a pixel.
        // Stretching 100 to 200 gives a step of 32768: pixel 0 falls at -16384 and is held at 0,
        // pixel 3 at 81920, which is index 1 with weight 64.
        const int64_t position = std::max<int64_t>(step * i + step / 2 - 32768, 0);
        const auto index = static_cast<int32_t>(position >> 16);
        // The last source pixel has no right neighbour, so it is taken as the second of the final
        // pair, with the greatest weight there is.
        samples.push_back(index > size - 2 ? Sample{size - 2, 255}
                                           : Sample{index, static_cast<int32_t>(position >> 8 & 255)});
    }
    return samples;
}

// Stretches a row to values in 256 parts of a byte.
void StretchRow(const uint8_t* source, const std::vector<Sample>& columns, uint16_t* to) {
    // The two weights add up to 256, so the largest result is 255 * 256 = 65280 and fits into 16
    // bits.
    for (const Sample column : columns) {
        const uint8_t* from = source + int64_t{column.index} * 3;
        for (int i = 0; i < 3; ++i)
            *to++ = static_cast<uint16_t>(from[i] * (256 - column.weight) + from[i + 3] * column.weight);
    }
}

// Mixes two rows in blocks of a fixed length, which compilers turn into vector instructions.
void MixRows(const uint16_t* __restrict above, const uint16_t* __restrict below, int32_t weight, size_t count,
             uint8_t* __restrict to) {
    constexpr size_t kBlock = 16;
    const auto upper = static_cast<uint16_t>(256 - weight), lower = static_cast<uint16_t>(weight);
    const auto mix = [&](size_t i) {
        // Both passes scale by 256, which the shift by 16 takes out again: 65280 * 256 >> 16 is
        // 255.
        to[i] = static_cast<uint8_t>((uint32_t{above[i]} * upper + uint32_t{below[i]} * lower) >> 16);
    };
    size_t at = 0;
    for (; at + kBlock <= count; at += kBlock) {
        for (size_t i = 0; i < kBlock; ++i) mix(at + i);
    }
    // The rest that fills no block: of 50 values, 48 go in three blocks and 2 here.
    for (; at < count; ++at) mix(at);
}

}  // namespace

// Rectangles that do not meet give a right below the left or a bottom above the top, not zeros;
// test with IsEmptyRect before using the sides.
RECT Intersection(const RECT& a, const RECT& b) {
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

void DrawBitmapNearest(const uint8_t* source, int32_t width, int32_t height, const FrameTarget& target,
                       const FramePlace& place) {
    const RECT area = Covered(target, place);
    if (width < 1 || height < 1 || IsEmptyRect(area)) return;
    const int64_t stepX = (int64_t{width} << 16) / place.width, stepY = (int64_t{height} << 16) / place.height;
    for (int32_t y = area.top; y < area.bottom; ++y) {
        // Fixed point with 16 bits of fraction: 100 rows shown on 200 give a step of 32768, so row
        // 5 of the place reads source row 2.
        const int64_t row = std::min<int64_t>((y - place.y) * stepY >> 16, height - 1);
        const uint8_t* from = source + row * width * 3;
        uint8_t* to = PixelAt(target, area.left, y);
        // With equal widths a row is copied whole, even if the heights differ.
        if (width == place.width) {
            std::memcpy(to, from + int64_t{area.left - place.x} * 3, static_cast<size_t>(area.right - area.left) * 3);
            continue;
        }
        for (int32_t x = area.left; x < area.right; ++x, to += 3) {
            const int64_t column = std::min<int64_t>((x - place.x) * stepX >> 16, width - 1);
            std::copy_n(from + column * 3, 3, to);
        }
    }
}

void DrawBitmapBilinear(const uint8_t* source, int32_t width, int32_t height, const FrameTarget& target,
                        const FramePlace& place) {
    if (width < 2 || height < 2) return DrawBitmapNearest(source, width, height, target, place);
    const RECT area = Covered(target, place);
    if (IsEmptyRect(area)) return;
    const std::vector<Sample> columns = Samples(width, place.width, area.left - place.x, area.right - place.x);
    const std::vector<Sample> rows = Samples(height, place.height, area.top - place.y, area.bottom - place.y);
    // A row of the source serves several of the frame, so it is stretched once.
    std::vector<uint16_t> above(columns.size() * 3), below(above.size());
    const auto stretch = [&](int32_t row, std::vector<uint16_t>& to) {
        StretchRow(source + int64_t{row} * width * 3, columns, to.data());
    };
    // With -2 the first row, whose index is at least 0, matches neither `held` nor `held + 1`, so
    // both buffers get filled before they are mixed.
    int32_t y = area.top, held = -2;
    for (const Sample& row : rows) {
        if (row.index != held) {
            if (row.index == held + 1) {
                // Moving from source row 4 to 5, the buffer below already holds row 5; only row 6
                // has to be stretched.
                above.swap(below);
            } else {
                stretch(row.index, above);
            }
            stretch(row.index + 1, below);
            held = row.index;
        }
        MixRows(above.data(), below.data(), row.weight, above.size(), PixelAt(target, area.left, y++));
    }
}

void DrawBlankPage(const FrameTarget& target, const FramePlace& place) {
    const RECT area = Covered(target, place);
    if (IsEmptyRect(area)) return;
    const int32_t lastX = place.x + place.width - 1, lastY = place.y + place.height - 1;
    for (int32_t y = area.top; y < area.bottom; ++y) {
        const bool isEdge = y == place.y || y == lastY;
        std::memset(PixelAt(target, area.left, y), isEdge ? kPaperEdge : kPaper,
                    static_cast<size_t>(area.right - area.left) * 3);
        // A side line is drawn only where the clip reaches the page's own edge, so a partial
        // repaint leaves no line at its border.
        if (area.left == place.x) std::memset(PixelAt(target, place.x, y), kPaperEdge, 3);
        if (area.right == lastX + 1) std::memset(PixelAt(target, lastX, y), kPaperEdge, 3);
    }
}

void DrawShadow(const FrameTarget& target, const FramePlace& place) {
    constexpr int32_t kShades[] = {34, 18, 9, 3};  // of 256, from the edge of the page outwards
    const auto darken = [&](const RECT& rect, int32_t shade) {
        const RECT area = Intersection(target.clip, rect);
        for (int32_t y = area.top; y < area.bottom && area.left < area.right; ++y) {
            for (uint8_t *byte = PixelAt(target, area.left, y), *end = PixelAt(target, area.right, y); byte < end;
                 ++byte) {
                *byte = static_cast<uint8_t>(*byte * (256 - shade) >> 8);
            }
        }
    };
    RECT ring{place.x, place.y, place.x + place.width, place.y + place.height};
    for (const int32_t shade : kShades) {
        // Half as strong above and half as much again below, as if lit from above: 17, 34 and 51
        // for the innermost ring.
        darken({ring.left, ring.top - 1, ring.right, ring.top}, shade / 2);
        darken({ring.left, ring.bottom, ring.right, ring.bottom + 1}, shade * 3 / 2);
        darken({ring.left - 1, ring.top, ring.left, ring.bottom}, shade);
        darken({ring.right, ring.top, ring.right + 1, ring.bottom}, shade);
        // The next strips lie outside the ones just darkened, so no pixel is darkened twice. The
        // pixels diagonal to the corners stay untouched, which rounds the shadow.
        InflateRect(&ring, 1, 1);
    }
}

void FillFrame(const FrameTarget& target, uint32_t color) {
    const RECT& area = target.clip;
    if (IsEmptyRect(area)) return;
    uint8_t* first = PixelAt(target, area.left, area.top);
    // The shift is i % 3 times 8, so 0x102030 is stored as 0x30, 0x20, 0x10. Only this first row
    // is built by bytes; the others copy it.
    for (int32_t i = 0; i < (area.right - area.left) * 3; ++i) first[i] = static_cast<uint8_t>(color >> i % 3 * 8);
    for (int32_t y = area.top + 1; y < area.bottom; ++y) {
        std::memcpy(PixelAt(target, area.left, y), first, static_cast<size_t>(area.right - area.left) * 3);
    }
}

}  // namespace rireriredor
