/*
 * Turns the packets of one tile into a plane of samples for each component. DecodeJpxTile() lays
 * out the resolutions and precincts, has the packets read into them, and then hands one component
 * after another to a single TileDecoder. That one joins the chunks of a code-block, decodes it,
 * writes the coefficients at the place of their band and runs the inverse wavelet over the plane
 * in place. Colours are separated last, because that needs three finished planes.
 */
#include "engine/image/jpx_tile.h"

#include <algorithm>
#include <string>

#include "engine/image/jpx_packets.h"
#include "engine/image/jpx_wavelet.h"

namespace tavro {
namespace {

// Rounds up: 5 by 2 gives 3. `by` must not be 0.
uint32_t DivideUp(uint32_t value, uint32_t by) {
    return (value + by - 1) / by;
}

class TileDecoder {
  public:
    TileDecoder(std::string_view packets, const JpxParameters& parameters)
        : packets_(packets), parameters_(parameters) {}

    // `resolutions` counts from the lowest one and must be at least 1. The plane gets the size of
    // the highest one kept, since the wavelet widens the picture within it.
    JpxPlane Decode(const JpxTileComponent& component, size_t index, size_t resolutions) {
        const JpxCoding& coding = parameters_.coding[index];
        JpxPlane plane{component.resolutions[resolutions - 1].area, {}, {}};
        const size_t width = plane.area.Width();
        const size_t size = width * plane.area.Height();
        // Which vector is filled also tells Store() what kind of numbers to write. Its zeros stand
        // for code-blocks that brought no passes.
        coding.isReversible ? plane.integers.resize(size) : plane.reals.resize(size);
        for (size_t r = 0; r < resolutions; ++r) {
            for (const JpxPrecinct& precinct : component.precincts[r]) {
                for (size_t b = 0; b < precinct.bands.size(); ++b) {
                    for (const JpxCodeBlock& block : precinct.bands[b].blocks) {
                        if (block.passes > 0) AddBlock(block, component.resolutions[r].bands[b], index, plane);
                    }
                }
            }
        }
        if (coding.isReversible) {
            InverseDwt53(plane.integers.data(), width, component.resolutions, resolutions);
        } else {
            InverseDwt97(plane.reals.data(), width, component.resolutions, resolutions);
        }
        return plane;
    }

  private:
    void AddBlock(const JpxCodeBlock& block, const JpxBand& band, size_t component, JpxPlane& plane) {
        data_.clear();
        segments_.clear();
        for (const JpxCodeBlock::Chunk& chunk : block.chunks) {
            // A segment may go on over several chunks, so these are joined. Chunks of 10, 5 and 7
            // bytes, where the first and the third start a segment, give one of 15 bytes at 0 and
            // one of 7 at 15.
            if (chunk.startsSegment || segments_.empty()) segments_.push_back({data_.size(), 0, 0});
            data_ += packets_.substr(chunk.start, chunk.length);
            segments_.back().length += chunk.length;
            segments_.back().passes += chunk.passes;
        }
        const int roiShift = parameters_.roiShift[component];
        const uint32_t width = block.area.Width(), height = block.area.Height();
        const int32_t* value =
            blocks_.Decode(data_, segments_, width, height, band.orientation,
                           band.bitPlanes + roiShift - block.missingPlanes, parameters_.coding[component].blockStyle);
        const size_t stride = plane.area.Width();
        // Block coordinates count as the band's area does, so its origin is taken off and the
        // band's place in the plane added. With left 64, a band from 60 and a block from 96, the
        // first column is 100.
        const size_t start =
            (band.top + block.area.y0 - band.area.y0) * stride + band.left + block.area.x0 - band.area.x0;
        for (uint32_t y = 0; y < height; ++y, value += width) {
            if (roiShift > 0) {
                Rescale(value, width, roiShift);
                Store(rescaled_.data(), width, band.step, start + y * stride, plane);
            } else {
                Store(value, width, band.step, start + y * stride, plane);
            }
        }
    }

    // The region of interest was shifted above all the rest.
    void Rescale(const int32_t* values, size_t count, int shift) {
        rescaled_.assign(values, values + count);
        for (int32_t& value : rescaled_) {
            // The values are doubled, hence a limit of 2 << shift. With a shift of 5 it is 64: 320
            // becomes 10, while 50 is left as it is. From 30 on the limit would not fit in an int.
            if (shift < 30 && std::abs(value) >= 2 << shift) value /= 1 << shift;
        }
    }

    static void Store(const int32_t* halves, size_t count, float step, size_t at, JpxPlane& plane) {
        if (plane.reals.empty()) {
            // Halving drops the fraction towards zero: 7 gives 3 and -7 gives -3.
            for (size_t i = 0; i < count; ++i) plane.integers[at + i] = halves[i] / 2;
        } else {
            for (size_t i = 0; i < count; ++i) plane.reals[at + i] = static_cast<float>(halves[i]) * step;
        }
    }

    const std::string_view packets_;
    const JpxParameters& parameters_;
    JpxBlockDecoder blocks_;
    // These three are kept between blocks so that their memory is used again.
    std::string data_;
    std::vector<JpxSegment> segments_;
    std::vector<int32_t> rescaled_;
};

// Brightness and two colour differences back into red, green and blue.
void SeparateColors(JpxPlane& first, JpxPlane& second, JpxPlane& third) {
    // Planes that differ in size or in kind are left as they are. Of the two parts below, the one
    // whose vectors are empty does nothing.
    const size_t count = first.integers.size();
    if (second.integers.size() == count && third.integers.size() == count) {
        int32_t *y = first.integers.data(), *u = second.integers.data(), *v = third.integers.data();
        for (size_t i = 0; i < count; ++i) {
            // The shift rounds down for negative sums too, which the exact way back needs. 100, 8
            // and -4 give green 100 - 1 = 99, red 95 and blue 107.
            const int32_t green = y[i] - ((u[i] + v[i]) >> 2);
            const int32_t red = v[i] + green, blue = u[i] + green;
            y[i] = red;
            u[i] = green;
            v[i] = blue;
        }
    }
    const size_t realCount = first.reals.size();
    if (second.reals.size() == realCount && third.reals.size() == realCount) {
        float *y = first.reals.data(), *u = second.reals.data(), *v = third.reals.data();
        for (size_t i = 0; i < realCount; ++i) {
            const float red = y[i] + 1.402f * v[i];
            const float green = y[i] - 0.344136f * u[i] - 0.714136f * v[i];
            const float blue = y[i] + 1.772f * u[i];
            y[i] = red;
            u[i] = green;
            v[i] = blue;
        }
    }
}

}  // namespace

// On false, `planes` still holds what the caller had in it.
bool DecodeJpxTile(std::string_view packets, const JpxSize& size, const JpxParameters& parameters, uint32_t number,
                   int discard, std::vector<JpxPlane>& planes) {
    JpxTile tile;
    tile.area = size.Tile(number);
    tile.components.resize(size.components.size());
    for (size_t i = 0; i < tile.components.size(); ++i) {
        JpxTileComponent& component = tile.components[i];
        const JpxSize::Component& grid = size.components[i];
        // Neighbouring tiles round their common edge alike, so they meet without gap or overlap.
        // Pixels 5 to 10 with a dx of 2 give columns 3 to 5, the end not included.
        component.area = {DivideUp(tile.area.x0, grid.dx), DivideUp(tile.area.y0, grid.dy),
                          DivideUp(tile.area.x1, grid.dx), DivideUp(tile.area.y1, grid.dy)};
        if (parameters.coding[i].levels < discard) return false;
        component.resolutions =
            BuildSubbands(component.area, grid.depth, parameters.coding[i], parameters.quantization[i]);
        for (const JpxResolution& resolution : component.resolutions) {
            // Each precinct takes a byte or more of every layer, so more of them than bytes are none.
            const uint64_t count = uint64_t{resolution.precinctsAcross} * resolution.precinctsDown;
            if (count > packets.size()) return false;
            // Discarded resolutions get precincts too, since the packets are read for the whole
            // tile. A precinct without a packet has no bands and so adds nothing in Decode().
            component.precincts.emplace_back(count);
        }
    }
    ReadJpxPackets(packets, size, parameters, tile);

    TileDecoder decoder(packets, parameters);
    planes.clear();
    for (size_t i = 0; i < tile.components.size(); ++i) {
        const size_t resolutions = tile.components[i].resolutions.size() - static_cast<size_t>(discard);
        planes.push_back(decoder.Decode(tile.components[i], i, resolutions));
        // Frees the code-blocks before the next plane is made, which keeps the peak of memory
        // lower.
        tile.components[i] = {};
    }
    if (parameters.mixesComponents && planes.size() >= 3) SeparateColors(planes[0], planes[1], planes[2]);
    return true;
}

}  // namespace tavro
