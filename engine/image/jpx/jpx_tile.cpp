/*
 * Turns the code-blocks of a tile into rows of 16-bit samples and hands them to a sink. For each
 * component TileDecoder builds a chain of row sources: a BandRows for each band, joined by one
 * inverse wavelet per resolution. Its Decode loop pulls rows from the end of that chain, and
 * BandRows decodes one strip of code-blocks at a time as they are needed. All of them share one
 * BlockReader, whose buffers are reused for each block.
 */
#include "engine/image/jpx/jpx_tile.h"

#include <algorithm>
#include <string>

#include "engine/image/jpx/jpx_wavelet.h"

namespace tavro {
namespace {

// Decodes the code-blocks of all bands of a tile.
class BlockReader {
  public:
    explicit BlockReader(std::string_view packets) : packets_(packets) {}

    // The result is the shared decoder itself, so its rows hold only until the next call.
    JpxBlockDecoder& Decode(const JpxCodeBlock& block, const JpxBand& band, uint8_t style, int roiShift) {
        data_.clear();
        segments_.clear();
        for (const JpxCodeBlock::Chunk& chunk : block.chunks) {
            // A chunk continues the open segment unless it is marked, and the first opens one in
            // any case. Chunks of 10, 5 and 20 bytes with the last one marked give segments of 15
            // and 20 bytes.
            if (chunk.startsSegment || segments_.empty()) segments_.push_back({data_.size(), 0, 0});
            data_ += packets_.substr(chunk.start, chunk.length);
            segments_.back().length += chunk.length;
            segments_.back().passes += chunk.passes;
        }
        const uint32_t width = block.area.Width(), height = block.area.Height();
        decoder_.DecodeCodeBlock(
            data_, segments_,
            {width, height, band.orientation, band.bitPlanes + roiShift - block.missingPlanes, style});
        // The region of interest was shifted above all the rest.
        for (uint32_t y = 0; roiShift > 0 && roiShift < 30 && y < height; ++y) {
            for (int32_t& value : std::span(decoder_.Row(y), width)) {
                // Values are in halves, hence 2 and not 1 in the limit. With a shift of 4 the
                // limit is 32, so 160 becomes 10 and 20 stays. Shifts from 30 on are left out, as
                // the limit would overflow.
                if (std::abs(value) >= 2 << roiShift) value /= 1 << roiShift;
            }
        }
        return decoder_;
    }

  private:
    const std::string_view packets_;
    JpxBlockDecoder decoder_;
    std::string data_;
    std::vector<JpxSegment> segments_;
};

// The coefficients of one band. Code-blocks are decoded when their first row is asked for.
template <class T>
class BandRows final : public JpxRows<T> {
  public:
    BandRows(BlockReader& reader, const JpxBand& band, std::vector<const JpxCodeBlock*> blocks, uint8_t style,
             int roiShift)
        : reader_(reader),
          band_(band),
          blocks_(std::move(blocks)),
          style_(style),
          roiShift_(roiShift),
          width_(band.area.Width()),
          y_(band.area.y0),
          zeros_(width_) {
        // Blocks arrive precinct by precinct. Sorted by first row, those of one strip follow each
        // other, as Next and DecodeStrip need.
        std::ranges::stable_sort(blocks_, {}, [](const JpxCodeBlock* block) { return block->area.y0; });
    }

    const T* Next() override {
        // The row returned is valid until the next call, which may refill the strip. Rows that no
        // block with data reaches come from zeros_.
        if (nextBlock_ < blocks_.size() && blocks_[nextBlock_]->area.y0 == y_) DecodeStrip();
        const uint32_t y = y_++;
        return y < stripEnd_ ? strip_.data() + (y - stripStart_) * width_ : zeros_.data();
    }

  private:
    void DecodeStrip() {
        const float step = band_.step;
        stripStart_ = y_;
        // The first block sets the height of the strip, so none that starts on the same row may
        // reach further down.
        stripEnd_ = blocks_[nextBlock_]->area.y1;
        strip_.assign(width_ * (stripEnd_ - stripStart_), 0);
        for (; nextBlock_ < blocks_.size() && blocks_[nextBlock_]->area.y0 == y_; ++nextBlock_) {
            const JpxArea& area = blocks_[nextBlock_]->area;
            JpxBlockDecoder& decoded = reader_.Decode(*blocks_[nextBlock_], band_, style_, roiShift_);
            for (uint32_t y = 0; y < area.Height(); ++y) {
                T* row = strip_.data() + y * width_ + (area.x0 - band_.area.x0);
                std::transform(decoded.Row(y), decoded.Row(y) + area.Width(), row, [&](int32_t halves) {
                    // Integers drop the half towards zero, so -5 becomes -2. For floats the band's
                    // step already contains the factor of one half.
                    if constexpr (std::is_integral_v<T>) {
                        return halves / 2;
                    } else {
                        return static_cast<float>(halves) * step;
                    }
                });
            }
        }
    }

    BlockReader& reader_;
    const JpxBand& band_;
    std::vector<const JpxCodeBlock*> blocks_;  // those that have data
    const uint8_t style_;
    const int roiShift_;
    // Has to be declared ahead of zeros_, which is sized from it during construction.
    const size_t width_;
    size_t nextBlock_ = 0;
    uint32_t y_, stripStart_ = 0, stripEnd_ = 0;
    std::vector<T> zeros_, strip_;
};

// Brightness and two colour differences back into red, green and blue.
void SeparateColors(const int32_t* const* in, size_t count, int32_t* __restrict red, int32_t* __restrict green,
                    int32_t* __restrict blue) {
    const int32_t *y = in[0], *u = in[1], *v = in[2];
    // Damaged data can bring extreme values, so sums wrap in unsigned arithmetic; signed overflow
    // would be undefined.
    const auto add = [](int32_t a, int32_t b) {
        return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
    };
    for (size_t i = 0; i < count; ++i) {
        // Green comes first, as the others build on it: 100, 10 and -6 give green 99, red 93 and
        // blue 109.
        green[i] = add(y[i], -(add(u[i], v[i]) >> 2));
        red[i] = add(v[i], green[i]);
        blue[i] = add(u[i], green[i]);
    }
}

void SeparateColors(const float* const* in, size_t count, float* __restrict red, float* __restrict green,
                    float* __restrict blue) {
    const float *y = in[0], *u = in[1], *v = in[2];
    for (size_t i = 0; i < count; ++i) {
        red[i] = y[i] + 1.402f * v[i];
        green[i] = y[i] - 0.344136f * u[i] - 0.714136f * v[i];
        blue[i] = y[i] + 1.772f * u[i];
    }
}

// Moved up from around 0, rounded and clipped.
void ToSamples(const int32_t* values, int depth, std::span<uint16_t> samples) {
    const int32_t middle = 1 << (depth - 1);
    for (uint16_t& sample : samples)
        sample = static_cast<uint16_t>(std::clamp(*values++, -middle, middle - 1) + middle);
}

void ToSamples(const float* values, int depth, std::span<uint16_t> samples) {
    // The extra 0.5 makes the truncating cast below round: at depth 8, 3.7 becomes 132.2 and then
    // 132.
    const float top = static_cast<float>((1 << depth) - 1), offset = static_cast<float>(1 << (depth - 1)) + 0.5f;
    for (uint16_t& sample : samples) {
        const float level = *values++ + offset;
        // A NaN fails this comparison and becomes 0; casting it to an integer would be undefined.
        const float positive = level > 0 ? level : 0;
        sample = static_cast<uint16_t>(static_cast<int32_t>(positive < top ? positive : top));
    }
}

class TileDecoder {
  public:
    TileDecoder(const JpxTile& tile, const JpxSize& size, const JpxParameters& parameters, int discard,
                const JpxRowSink& sink)
        : tile_(tile),
          size_(size),
          parameters_(parameters),
          discard_(static_cast<size_t>(discard)),
          sink_(sink),
          blocks_(tile.packets) {}

    void Decode() {
        for (size_t first = 0; first < tile_.components.size();) {
            const size_t count = first == 0 && AreMixed() ? 3 : 1;
            // The first component's transform picks the number type for the whole group, which
            // AreMixed has found to be alike.
            parameters_.coding[first].isReversible ? Decode<int32_t>(first, count) : Decode<float>(first, count);
            first += count;
        }
    }

  private:
    // The number discarded has to be below the resolution count of each component, or this wraps.
    // With 6 resolutions and 2 discarded, the fourth is the output.
    size_t ResolutionCount(size_t component) const { return tile_.components[component].resolutions.size() - discard_; }
    const JpxArea& Area(size_t component) const {
        return tile_.components[component].resolutions[ResolutionCount(component) - 1].area;
    }

    // Colours are mixed sample by sample in one number type, so the three need the same area and
    // transform. Otherwise each is decoded alone, without the colour step.
    bool AreMixed() const {
        const auto isLikeFirst = [this](size_t i) {
            return Area(i) == Area(0) && parameters_.coding[i].isReversible == parameters_.coding[0].isReversible;
        };
        return parameters_.mixesComponents && tile_.components.size() >= 3 && isLikeFirst(1) && isLikeFirst(2);
    }

    // One component, or the three that are mixed.
    template <class T>
    void Decode(size_t first, size_t count) {
        const JpxArea& area = Area(first);
        if (area.IsEmpty()) return;
        std::unique_ptr<JpxRows<T>> components[3];
        for (size_t i = 0; i < count; ++i) components[i] = Component<T>(first + i);
        const size_t width = area.Width();
        // The sources' rows are read-only, so colours get a buffer of their own, which also keeps
        // the __restrict outputs apart from the inputs.
        std::vector<T> colors(count == 3 ? 3 * width : 0);
        std::vector<uint16_t> samples(width);
        for (uint32_t y = area.y0; y < area.y1; ++y) {
            const T* rows[3];
            for (size_t i = 0; i < count; ++i) rows[i] = components[i]->Next();
            if (count == 3) SeparateColors(rows, width, &colors[0], &colors[width], &colors[2 * width]);
            for (size_t i = 0; i < count; ++i) {
                ToSamples(count == 3 ? &colors[i * width] : rows[i], size_.components[first + i].depth, samples);
                sink_(first + i, area.x0, y, samples);
            }
        }
    }

    template <class T>
    std::unique_ptr<JpxRows<T>> Component(size_t index) {
        std::unique_ptr<JpxRows<T>> rows = Band<T>(index, 0, 0);
        // Each round takes the rows so far as the low band of the next resolution. Discarded
        // resolutions are not reached, so their code-blocks are never decoded.
        for (size_t r = 1; r < ResolutionCount(index); ++r) {
            const JpxArea& area = tile_.components[index].resolutions[r].area;
            JpxBandRows<T> bands = {std::move(rows), Band<T>(index, r, 0), Band<T>(index, r, 1), Band<T>(index, r, 2)};
            if constexpr (std::is_integral_v<T>) {
                rows = InverseDwt53(area, std::move(bands));
            } else {
                rows = InverseDwt97(area, std::move(bands));
            }
        }
        return rows;
    }

    template <class T>
    std::unique_ptr<JpxRows<T>> Band(size_t index, size_t resolution, size_t band) {
        const JpxTileComponent& component = tile_.components[index];
        std::vector<const JpxCodeBlock*> blocks;
        for (const JpxPrecinct& precinct : component.precincts[resolution]) {
            if (precinct.bands.empty()) continue;
            for (const JpxCodeBlock& block : precinct.bands[band].blocks) {
                if (block.passes > 0) blocks.push_back(&block);
            }
        }
        // Sharing one reader among the bands works because DecodeStrip copies each block out
        // before it asks for another.
        return std::make_unique<BandRows<T>>(blocks_, component.resolutions[resolution].bands[band], std::move(blocks),
                                             parameters_.coding[index].blockStyle, parameters_.roiShift[index]);
    }

    const JpxTile& tile_;
    const JpxSize& size_;
    const JpxParameters& parameters_;
    const size_t discard_;
    const JpxRowSink& sink_;
    BlockReader blocks_;
};

}  // namespace

void ReconstructJpxTile(const JpxTile& tile, const JpxSize& size, const JpxParameters& parameters, int discard,
                        const JpxRowSink& sink) {
    TileDecoder(tile, size, parameters, discard, sink).Decode();
}

}  // namespace tavro
