#include "engine/image/jbig2/jbig2_regions.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace tavro::jbig2 {
namespace {

// Adaptive pixels reach this far.
constexpr int kMargin = 256;

struct TemplatePixel {
    int dx, dy;
    int adaptive = -1;  // which of the adaptive pixels takes this place
};

// The pixels that make up a context, lowest bit first: those left in the same row, then the row above from right to
// left, then the one above that.
struct Shape {
    std::vector<TemplatePixel> pixels;
    int leftPixels;
    size_t typicalContext;  // decides whether a row is like the one above
};

const Shape& GenericShape(int shape) {
    // clang-format off
    static const Shape shapes[] = {
        {{{-1, 0}, {-2, 0}, {-3, 0}, {-4, 0},
          {3, -1, 0}, {2, -1}, {1, -1}, {0, -1}, {-1, -1}, {-2, -1}, {-3, -1, 1},
          {2, -2, 2}, {1, -2}, {0, -2}, {-1, -2}, {-2, -2, 3}}, 4, 0x9B25},
        {{{-1, 0}, {-2, 0}, {-3, 0},
          {3, -1, 0}, {2, -1}, {1, -1}, {0, -1}, {-1, -1}, {-2, -1},
          {2, -2}, {1, -2}, {0, -2}, {-1, -2}}, 3, 0x0795},
        {{{-1, 0}, {-2, 0},
          {2, -1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-2, -1},
          {1, -2}, {0, -2}, {-1, -2}}, 2, 0x00E5},
        {{{-1, 0}, {-2, 0}, {-3, 0}, {-4, 0},
          {2, -1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-2, -1}, {-3, -1}}, 4, 0x0195},
        {{{-1, 0}, {-2, 0, 0}, {-3, 0, 6}, {-4, 0, 7},
          {3, -1, 9}, {2, -1, 5}, {1, -1}, {0, -1}, {-1, -1}, {-2, -1, 2}, {-3, -1, 11},
          {2, -2, 8}, {1, -2, 4}, {0, -2, 1}, {-1, -2, 3}, {-2, -2, 10}}, 1, 0x9B25}};
    // clang-format on
    return shapes[shape];
}

// Refinement looks at the pixels before in the picture and at those around the place in its reference.
struct RefinementShape {
    std::vector<TemplatePixel> own, reference;
    size_t typicalContext;
};

const RefinementShape& RefinementShapeOf(int shape) {
    static const RefinementShape shapes[2] = {
        {{{-1, 0}, {1, -1}, {0, -1}, {-1, -1, 0}},
         {{1, 1}, {0, 1}, {-1, 1}, {1, 0}, {0, 0}, {-1, 0}, {1, -1}, {0, -1}, {-1, -1, 1}},
         0x100},
        {{{-1, 0}, {1, -1}, {0, -1}, {-1, -1}}, {{1, 1}, {0, 1}, {1, 0}, {0, 0}, {-1, 0}, {0, -1}}, 0x80}};
    return shapes[shape];
}

// The last rows of a picture, one pixel to a byte, with white around them.
class PixelRows {
  public:
    static constexpr size_t kMaxBytes = 64 << 20;

    PixelRows(uint32_t width, int count, Budget& budget)
        : stride_(size_t{width} + 2 * kMargin),
          mask_(static_cast<int64_t>(std::bit_ceil(static_cast<unsigned>(count))) - 1) {
        // Far adaptive pixels need many rows, which a file can ask for with every tiny symbol.
        const size_t size = stride_ * static_cast<size_t>(mask_ + 1);
        if (size > kMaxBytes) throw Damage();
        budget.Spend(size / 8);
        pixels_.resize(size);
    }
    uint8_t* Row(int64_t y) { return pixels_.data() + static_cast<size_t>(y & mask_) * stride_ + kMargin; }

  private:
    size_t stride_;
    int64_t mask_;
    std::vector<uint8_t> pixels_;
};

// All that a row's contexts take from finished rows is put together before the row is decoded, many pixels at a time.
class ContextRow {
  public:
    explicit ContextRow(uint32_t width) : contexts_(width) {}
    void Clear() { std::fill(contexts_.begin(), contexts_.end(), uint16_t{0}); }
    void Add(const uint8_t* pixels, int bit) {
        uint16_t* contexts = contexts_.data();
        const uint16_t weight = static_cast<uint16_t>(1 << bit);
        for (size_t x = 0; x < contexts_.size(); ++x) {
            contexts[x] = static_cast<uint16_t>(contexts[x] | pixels[x] * weight);
        }
    }
    const uint16_t* Data() const { return contexts_.data(); }

  private:
    std::vector<uint16_t> contexts_;
};

// A pixel that has to be looked up while its row is being decoded.
struct RowPixel {
    int dx, bit;
};

// A template with the file's adaptive pixels in their places.
template <size_t kCount>
std::vector<TemplatePixel> Place(std::vector<TemplatePixel> pixels, const std::array<AdaptivePixel, kCount>& adaptive) {
    for (TemplatePixel& pixel : pixels) {
        if (pixel.adaptive < 0) continue;
        const AdaptivePixel& place = adaptive[static_cast<size_t>(pixel.adaptive)];
        pixel.dx = place.dx;
        pixel.dy = place.dy;
    }
    return pixels;
}

// Pixels of the picture itself have to be decoded before they are looked at.
void CheckOrder(const std::vector<TemplatePixel>& pixels) {
    for (const TemplatePixel& pixel : pixels) {
        if (pixel.dy > 0 || (pixel.dy == 0 && pixel.dx >= 0)) throw Damage();
    }
}

int HighestRow(const std::vector<TemplatePixel>& pixels) {
    int highest = 0;
    for (const TemplatePixel& pixel : pixels) highest = std::min(highest, pixel.dy);
    return highest;
}

int RowsNeeded(const std::vector<TemplatePixel>& pixels, const Bitmap& target) {
    return static_cast<int>(std::clamp<int64_t>(target.Height(), 1, 1 - HighestRow(pixels)));
}

struct RowDecoder {
    MqDecoder& decoder;
    MqContext* contexts;
    uint32_t width;

    // `known`: where it says so, the pixel is not coded but already in place.
    template <bool kHasKnown, bool kHasRowPixels>
    void Decode(const uint16_t* fromAbove, uint32_t leftMask, const uint8_t* known,
                const std::vector<RowPixel>& rowPixels, uint8_t* row) const {
        MqDecoder local = decoder;  // copies stay in registers
        MqContext* const states = contexts;
        uint32_t left = 0;
        for (uint32_t x = 0, end = width; x < end; ++x) {
            if (!kHasKnown || !known[x]) {
                uint32_t context = fromAbove[x] | left;
                if constexpr (kHasRowPixels) {
                    for (const RowPixel& pixel : rowPixels) {
                        context |= static_cast<uint32_t>(row[static_cast<int64_t>(x) + pixel.dx]) << pixel.bit;
                    }
                }
                row[x] = static_cast<uint8_t>(local.Decode(states[context]));
            }
            left = (left << 1 | row[x]) & leftMask;
        }
        decoder = local;
    }

    void operator()(const uint16_t* fromAbove, uint32_t leftMask, const uint8_t* known,
                    const std::vector<RowPixel>& rowPixels, uint8_t* row) const {
        if (known) {
            Decode<true, true>(fromAbove, leftMask, known, rowPixels, row);
        } else if (!rowPixels.empty()) {
            Decode<false, true>(fromAbove, leftMask, known, rowPixels, row);
        } else {
            Decode<false, false>(fromAbove, leftMask, known, rowPixels, row);
        }
    }
};

// Decodes pixels while they are white, all in one context that expects white. Returns where it ended: at `end`, or at a
// pixel that is black.
[[gnu::always_inline]] inline uint32_t DecodeWhiteRun(MqDecoder& decoder, MqContext& context, uint32_t x,
                                                      uint32_t end) {
    while ((x += decoder.SkipLikely(context, end - x)) < end && !decoder.DecodeUncertain(context)) ++x;
    return x;
}

// With the adaptive pixels where they usually are, a context is three stretches of pixels that can be cut out of the
// packed rows: so many left of the pixel, and in each row above so many that end so far right of it. Most of a scan is
// blank paper, which takes no work pixel by pixel.
template <int kLeft, int kReach1, int kCount1, int kReach2, int kCount2>
void DecodeUsual(const GenericRegion& region, MqDecoder& sharedDecoder, MqContext* contexts, Bitmap& target) {
    MqDecoder decoder = sharedDecoder;
    const uint32_t width = target.Width();
    const size_t rowBytes = target.RowBytes();
    // Copies of the two rows above, with a white byte at both ends.
    std::vector<uint8_t> copies(2 * (rowBytes + 2));
    uint8_t *above1 = &copies[1], *above2 = &copies[rowBytes + 3];
    bool isLikeAbove = false;
    for (uint32_t y = 0; y < target.Height(); ++y) {
        uint8_t* row = target.Row(y);
        if (region.typicalPrediction && decoder.Decode(contexts[GenericShape(region.shape).typicalContext])) {
            isLikeAbove = !isLikeAbove;
        }
        if (isLikeAbove) std::copy_n(above1, rowBytes, row);
        uint32_t left = 0;
        for (uint32_t x = 0; x < width && !isLikeAbove;) {
            const size_t at = x / 8;
            const auto around = [at](const uint8_t* line) {
                return static_cast<uint32_t>((line - 1)[at] << 16 | line[at] << 8 | line[at + 1]);
            };
            const uint32_t line1 = around(above1), line2 = around(above2);
            if ((line1 | line2 | left | (contexts[0] & 1)) == 0) {
                size_t end = at + 1;
                // Not too far ahead: a black pixel may come before.
                while (end < std::min(rowBytes, at + 64) && (above1[end + 1] | above2[end + 1]) == 0) ++end;
                const uint32_t last = std::min(static_cast<uint32_t>(8 * end), width);
                x = DecodeWhiteRun(decoder, contexts[0], x, last);
                if (x == last) continue;
                row[x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
                left = 1;
                ++x;
                continue;
            }
            uint32_t byte = row[at];
            for (const uint32_t end = std::min((x | 7) + 1, width); x < end; ++x) {
                const uint32_t context = left | (line1 >> (15 - kReach1 - x % 8) & ((1 << kCount1) - 1)) << kLeft |
                                         (line2 >> (15 - kReach2 - x % 8) & ((1 << kCount2) - 1)) << (kLeft + kCount1);
                const uint32_t bit = decoder.Decode(contexts[context]);
                left = (left << 1 | bit) & ((1 << kLeft) - 1);
                byte |= bit << (7 - x % 8);
            }
            row[at] = static_cast<uint8_t>(byte);
        }
        std::swap(above1, above2);
        std::copy_n(row, rowBytes, above1);
    }
    sharedDecoder = decoder;
}

// A reference's rows as they lie under the target.
class ReferenceRows {
  public:
    ReferenceRows(const Bitmap& reference, int64_t dx, int64_t dy, uint32_t width, int first, int last, Budget& budget)
        : reference_(reference),
          dx_(dx),
          dy_(dy),
          width_(width),
          next_(first),
          rows_(width, last - first + 1, budget),
          whole_(reference.Width()) {}

    // Rows are asked for from the top down.
    void LoadUpTo(int64_t y) {
        for (; next_ <= y; ++next_) Load(next_);
    }
    const uint8_t* Row(int64_t y) { return rows_.Row(y); }

  private:
    void Load(int64_t y) {
        uint8_t* row = rows_.Row(y) - kMargin;
        const int64_t rowWidth = int64_t{width_} + 2 * kMargin;
        std::memset(row, 0, static_cast<size_t>(rowWidth));
        const int64_t sourceY = y - dy_;
        if (sourceY < 0 || sourceY >= reference_.Height()) return;
        reference_.UnpackRow(static_cast<uint32_t>(sourceY), whole_.data());
        const int64_t start = dx_ + kMargin;
        const int64_t from = std::max<int64_t>(start, 0);
        const int64_t to = std::min(start + reference_.Width(), rowWidth);
        if (from < to) std::memcpy(row + from, whole_.data() + (from - start), static_cast<size_t>(to - from));
    }

    const Bitmap& reference_;
    const int64_t dx_, dy_;
    const uint32_t width_;
    int64_t next_;
    PixelRows rows_;
    std::vector<uint8_t> whole_;
};

}  // namespace

size_t AdaptivePixelCount(int genericShape) {
    return genericShape == kExtendedShape ? 12 : genericShape == 0 ? 4 : 1;
}

AdaptivePixels UsualAdaptivePixels(int genericShape) {
    AdaptivePixels result{};
    for (const TemplatePixel& pixel : GenericShape(genericShape).pixels) {
        if (pixel.adaptive < 0) continue;
        result[static_cast<size_t>(pixel.adaptive)] = {static_cast<int16_t>(pixel.dx), static_cast<int16_t>(pixel.dy)};
    }
    return result;
}

Contexts NewGenericContexts() {
    return Contexts(size_t{1} << 16);
}
Contexts NewRefinementContexts() {
    return Contexts(size_t{1} << 13);
}

void DecodeGeneric(const GenericRegion& region, MqDecoder& decoder, Contexts& contexts, Budget& budget,
                   Bitmap& target) {
    if (!region.skip && region.shape != kExtendedShape && region.adaptive == UsualAdaptivePixels(region.shape)) {
        constexpr std::array kByShape = {DecodeUsual<4, 3, 7, 2, 5>, DecodeUsual<3, 3, 6, 2, 4>,
                                         DecodeUsual<2, 2, 5, 1, 3>, DecodeUsual<4, 2, 6, 0, 0>};
        return kByShape[static_cast<size_t>(region.shape)](region, decoder, contexts.data(), target);
    }
    const Shape& shape = GenericShape(region.shape);
    const std::vector<TemplatePixel> pixels = Place(shape.pixels, region.adaptive);
    CheckOrder(pixels);
    std::vector<RowPixel> rowPixels;
    for (size_t bit = static_cast<size_t>(shape.leftPixels); bit < pixels.size(); ++bit) {
        if (pixels[bit].dy == 0) rowPixels.push_back({pixels[bit].dx, static_cast<int>(bit)});
    }

    const uint32_t width = target.Width();
    PixelRows rows(width, RowsNeeded(pixels, target), budget);
    ContextRow fromAbove(width);
    std::vector<uint8_t> skipped(region.skip ? width : 0);
    const RowDecoder decodeRow{decoder, contexts.data(), width};
    bool isLikeAbove = false;
    for (uint32_t y = 0; y < target.Height(); ++y) {
        uint8_t* row = rows.Row(y);
        if (region.typicalPrediction && decoder.Decode(contexts[shape.typicalContext])) isLikeAbove = !isLikeAbove;
        if (isLikeAbove) {
            if (y > 0) std::memcpy(row, rows.Row(int64_t{y} - 1), width);
        } else {
            fromAbove.Clear();
            for (size_t bit = 0; bit < pixels.size(); ++bit) {
                if (pixels[bit].dy < 0 && int64_t{y} + pixels[bit].dy >= 0) {
                    fromAbove.Add(rows.Row(int64_t{y} + pixels[bit].dy) + pixels[bit].dx, static_cast<int>(bit));
                }
            }
            if (region.skip) {
                region.skip->UnpackRow(y, skipped.data());
                std::memset(row, 0, width);
            }
            decodeRow(fromAbove.Data(), (1u << shape.leftPixels) - 1, region.skip ? skipped.data() : nullptr, rowPixels,
                      row);
        }
        target.PackRow(y, row);
    }
}

void DecodeRefinement(const RefinementRegion& region, const Bitmap& reference, int64_t dx, int64_t dy,
                      MqDecoder& decoder, Contexts& contexts, Budget& budget, Bitmap& target) {
    const RefinementShape& shape = RefinementShapeOf(region.shape);
    const std::vector<TemplatePixel> own = Place(shape.own, region.adaptive);
    const std::vector<TemplatePixel> under = Place(shape.reference, region.adaptive);
    CheckOrder(own);
    std::vector<RowPixel> rowPixels;
    for (size_t bit = 1; bit < own.size(); ++bit) {
        if (own[bit].dy == 0) rowPixels.push_back({own[bit].dx, static_cast<int>(bit)});
    }
    int lowest = 1;
    for (const TemplatePixel& pixel : under) lowest = std::max(lowest, pixel.dy);

    const uint32_t width = target.Width();
    PixelRows rows(width, RowsNeeded(own, target), budget);
    ReferenceRows referenceRows(reference, dx, dy, width, std::min(HighestRow(under), -1), lowest, budget);
    ContextRow finished(width);
    std::vector<uint8_t> known(region.typicalPrediction ? width : 0);
    const RowDecoder decodeRow{decoder, contexts.data(), width};
    bool isTypical = false;
    for (uint32_t y = 0; y < target.Height(); ++y) {
        uint8_t* row = rows.Row(y);
        referenceRows.LoadUpTo(int64_t{y} + lowest);
        if (region.typicalPrediction && decoder.Decode(contexts[shape.typicalContext])) isTypical = !isTypical;

        finished.Clear();
        for (size_t bit = 0; bit < own.size(); ++bit) {
            if (own[bit].dy < 0 && int64_t{y} + own[bit].dy >= 0)
                finished.Add(rows.Row(int64_t{y} + own[bit].dy) + own[bit].dx, static_cast<int>(bit));
        }
        for (size_t i = 0; i < under.size(); ++i) {
            finished.Add(referenceRows.Row(int64_t{y} + under[i].dy) + under[i].dx, static_cast<int>(own.size() + i));
        }
        if (isTypical) {
            // Inside areas of one colour the reference is right.
            const uint8_t* around[3] = {referenceRows.Row(int64_t{y} - 1), referenceRows.Row(y),
                                        referenceRows.Row(int64_t{y} + 1)};
            for (int64_t x = 0; x < width; ++x) {
                int black = 0;
                for (const uint8_t* line : around) black += line[x - 1] + line[x] + line[x + 1];
                known[static_cast<size_t>(x)] = black == 0 || black == 9;
                row[x] = around[1][x];
            }
        }
        decodeRow(finished.Data(), 1, isTypical ? known.data() : nullptr, rowPixels, row);
        target.PackRow(y, row);
    }
}

}  // namespace tavro::jbig2
