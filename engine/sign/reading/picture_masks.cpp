#include "engine/sign/reading/picture_masks.h"

#include <cmath>
#include <cstdlib>

namespace tavro {

int Pixels(double points) {
    return static_cast<int>(std::lround(points * kPixelsPerPoint));
}

int Distance(Pixel a, Pixel b) {
    int most = 0;
    for (int shift = 0; shift < 24; shift += 8)
        most = std::max(most, std::abs(static_cast<int>(a >> shift & 0xFF) - static_cast<int>(b >> shift & 0xFF)));
    return most;
}

size_t Mask::CountIn(const IntRect& box) const {
    size_t count = 0;
    for (int y = std::max(box.y0, 0); y < std::min(box.y1, height); ++y) {
        for (int x = std::max(box.x0, 0); x < std::min(box.x1, width); ++x) count += At(x, y);
    }
    return count;
}

Mask Mask::Turned() const {
    Mask result(height, width);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) result.At(y, x) = At(x, y);
    }
    return result;
}

Mask Mask::Grown(int by) const {
    Mask result = *this;
    for (int pass = 0; pass < 2; ++pass) {
        Mask wider = result;
        for (int y = 0; y < result.height; ++y) {
            for (int x = 0, last = -by - 1; x < result.width + by; ++x) {
                if (x < result.width && result.At(x, y)) last = x;
                if (x >= by && x - last <= 2 * by) wider.At(x - by, y) = 1;
            }
        }
        result = wider.Turned();
    }
    return result;
}

Mask Mask::Without(const Mask& other) const {
    Mask result = *this;
    for (size_t i = 0; i < bits.size(); ++i) result.bits[i] &= static_cast<uint8_t>(!other.bits[i]);
    return result;
}

Mask EdgesOf(const Bitmap& picture) {
    const int width = picture.box.Width(), height = picture.box.Height();
    Mask edges(width, height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const Pixel* pixel = picture.At(picture.box.x0 + x, picture.box.y0 + y);
            if (x + 1 < width && Distance(pixel[0], pixel[1]) > kSeen) edges.At(x, y) = edges.At(x + 1, y) = 1;
            if (y + 1 < height && Distance(pixel[0], pixel[width]) > kSeen) edges.At(x, y) = edges.At(x, y + 1) = 1;
        }
    }
    return edges;
}

namespace {

// Long and thin, whole, dashed or dotted.
Mask HorizontalRules(const Mask& edges) {
    const int widestGap = Pixels(6), shortest = Pixels(36), thickest = Pixels(kRule);
    Mask joined(edges.width, edges.height);
    for (int y = 0; y < edges.height; ++y) {
        for (int x = 0, start = -1, last = -1; x <= edges.width; ++x) {
            const bool isEdge = x < edges.width && edges.At(x, y);
            if (start >= 0 && (x == edges.width || x - last > widestGap)) {
                if (last - start >= shortest) std::fill(&joined.At(start, y), &joined.At(last, y) + 1, uint8_t{1});
                start = -1;
            }
            if (isEdge && start < 0) start = x;
            if (isEdge) last = x;
        }
    }
    Mask rules(edges.width, edges.height);
    for (int x = 0; x < edges.width; ++x) {
        for (int y = 0, start = 0; y <= edges.height; ++y) {
            if (y < edges.height && joined.At(x, y)) continue;
            for (int row = start; row < y && y - start <= thickest; ++row) rules.At(x, row) = 1;
            start = y + 1;
        }
    }
    return rules;
}

}  // namespace

Mask DifferenceOf(const Bitmap& a, const Bitmap& b) {
    Mask result(a.box.Width(), a.box.Height());
    for (size_t i = 0; i < result.bits.size(); ++i) result.bits[i] = Distance(a.pixels[i], b.pixels[i]) > kSeen;
    return result;
}

Mask WithoutRules(const Mask& edges) {
    return edges.Without(HorizontalRules(edges)).Without(HorizontalRules(edges.Turned()).Turned());
}

std::vector<Stroke> StrokesOf(const Mask& drawn) {
    std::vector<Stroke> strokes;
    Mask left = drawn;
    std::vector<std::pair<int, int>> open;
    for (int y = 0; y < left.height; ++y) {
        for (int x = 0; x < left.width; ++x) {
            if (!left.At(x, y)) continue;
            Stroke stroke{{x, y, x + 1, y + 1}};
            left.At(x, y) = 0;
            open.emplace_back(x, y);
            while (!open.empty()) {
                const auto [atX, atY] = open.back();
                open.pop_back();
                ++stroke.size;
                stroke.box = stroke.box.United({atX, atY, atX + 1, atY + 1});
                for (int nextY = std::max(atY - 1, 0); nextY < std::min(atY + 2, left.height); ++nextY) {
                    for (int nextX = std::max(atX - 1, 0); nextX < std::min(atX + 2, left.width); ++nextX) {
                        if (!left.At(nextX, nextY)) continue;
                        left.At(nextX, nextY) = 0;
                        open.emplace_back(nextX, nextY);
                    }
                }
            }
            strokes.push_back(stroke);
        }
    }
    return strokes;
}

}  // namespace tavro
