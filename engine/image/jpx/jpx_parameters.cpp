/*
 * Turns the header segments of a JPEG 2000 stream into settings for each component, and derives
 * the tile grid and subbands from them. JpxSize::Read has to succeed before the other JpxSize
 * methods are used, as it checks the numbers that they subtract and divide by. JpxParameters::Read
 * takes the main header's segments and, after StartTile, a tile's own; isOwn and changesAreOwn_
 * decide what a later segment may replace. BuildSubbands combines the result into areas,
 * bit-planes and steps for decoding.
 */
#include "engine/image/jpx/jpx_parameters.h"

#include <algorithm>
#include <cmath>

namespace tavro {
namespace {

constexpr uint16_t kCod = 0xFF52, kCoc = 0xFF53, kQcd = 0xFF5C, kQcc = 0xFF5D, kRgn = 0xFF5E, kPoc = 0xFF5F;

constexpr size_t kMaxProgressions = 128;  // each walks over all precincts

uint32_t DivideUp(uint64_t value, uint64_t by) {
    return static_cast<uint32_t>((value + by - 1) / by);
}
uint32_t ShiftUp(uint64_t value, int bits) {
    return DivideUp(value, uint64_t{1} << bits);
}

// A band's samples are every 2^level-th one, from the first on or from the middle on.
uint32_t BandEdge(uint32_t edge, int level, bool isHigh) {
    const uint64_t offset = isHigh ? uint64_t{1} << (level - 1) : 0;
    // An edge at or before the offset has no sample ahead of it, and subtracting would wrap. At
    // level 1, edge 5 gives 3 low and 2 high samples, together the 5 of the row.
    return edge > offset ? ShiftUp(edge - offset, level) : 0;
}

}  // namespace

JpxArea JpxArea::Thinned(uint64_t dx, uint64_t dy) const {
    // Both edges round up, so neighbouring areas still meet without gap or overlap: 0 to 5 and 5
    // to 10 thinned by 2 become 0 to 3 and 3 to 5.
    return {DivideUp(x0, dx), DivideUp(y0, dy), DivideUp(x1, dx), DivideUp(y1, dy)};
}

bool JpxSize::Read(base::BigEndianReader segment) {
    segment.Skip(2);
    image.x1 = segment.U32();
    image.y1 = segment.U32();
    image.x0 = segment.U32();
    image.y0 = segment.U32();
    tileWidth = segment.U32();
    tileHeight = segment.U32();
    tileX = segment.U32();
    tileY = segment.U32();
    const size_t count = segment.U16();
    if (count == 0 || segment.Left() < 3 * count) return false;
    for (size_t i = 0; i < count; ++i) {
        // The low seven bits hold the depth less one; the top bit, which marks signed samples, is
        // dropped.
        const int depth = (segment.U8() & 127) + 1;
        const uint32_t dx = segment.U8();
        const uint32_t dy = segment.U8();
        if (depth > 16 || dx == 0 || dy == 0) return false;
        components.push_back({depth, dx, dy});
    }
    // A size of zero becomes the far edge of the image. One tile then spans it, since the grid may
    // not start after the image.
    if (tileWidth == 0) tileWidth = image.x1;
    if (tileHeight == 0) tileHeight = image.y1;
    const uint32_t limit = INT32_MAX;  // also leaves room for sums
    // The first tile has to contain the image's top left corner. This keeps the subtractions in
    // TilesAcross and TileCount from wrapping, and gives Tile at least one column to divide by.
    return !image.IsEmpty() && image.x1 <= limit && image.y1 <= limit && tileX <= image.x0 && tileY <= image.y0 &&
           uint64_t{tileX} + tileWidth > image.x0 && uint64_t{tileY} + tileHeight > image.y0;
}

uint32_t JpxSize::TilesAcross() const {
    return DivideUp(image.x1 - tileX, tileWidth);
}

uint32_t JpxSize::TileCount() const {
    const uint64_t count = uint64_t{TilesAcross()} * DivideUp(image.y1 - tileY, tileHeight);
    return static_cast<uint32_t>(std::min<uint64_t>(count, 65535));
}

JpxArea JpxSize::Tile(uint32_t index) const {
    // A tile's far edge can exceed 32 bits before it is clipped. With tiles of 256 from 0 and an
    // image 600 wide, index 2 covers columns 512 to 600.
    const uint64_t x = tileX + uint64_t{index % TilesAcross()} * tileWidth;
    const uint64_t y = tileY + uint64_t{index / TilesAcross()} * tileHeight;
    const auto clip = [](uint64_t value, uint32_t low, uint32_t high) {
        return static_cast<uint32_t>(std::clamp<uint64_t>(value, low, high));
    };
    return {clip(x, image.x0, image.x1), clip(y, image.y0, image.y1), clip(x + tileWidth, image.x0, image.x1),
            clip(y + tileHeight, image.y0, image.y1)};
}

JpxQuantization::Step JpxQuantization::StepOf(int band) const {
    if (steps.empty()) return {};
    // Bands past the end of the list take its last step.
    if (!isDerived) return steps[std::min(static_cast<size_t>(band), steps.size() - 1)];
    // The two lowest resolutions share the first exponent, and each further one lowers it by one:
    // from 10, bands 0 to 3 get 10 and bands 4 to 6 get 9.
    const int halvings = band == 0 ? 0 : (band - 1) / 3;
    return {std::max(0, steps[0].exponent - halvings), steps[0].mantissa};
}

void JpxParameters::StartTile() {
    // Only the marks go; the values stay as defaults. A tile's COD can then replace even what a
    // COC of the main header set, while the tile's own COC wins over its COD in either order.
    for (JpxCoding& entry : coding) entry.isOwn = false;
    for (JpxQuantization& entry : quantization) entry.isOwn = false;
    changesAreOwn_ = false;
}

// Reads the number of a component. It takes one byte as long as there are few.
size_t JpxParameters::ReadComponent(base::BigEndianReader& segment) const {
    return segment.Uint(coding.size() < 257 ? 1 : 2);
}

bool JpxParameters::Read(uint16_t marker, base::BigEndianReader segment) {
    if (marker == kCod) {
        const int style = segment.U8();
        order = segment.U8();
        layers = segment.U16();
        mixesComponents = segment.U8() != 0;
        JpxCoding usual;
        if (!ReadCoding(segment, style & 1, usual) || layers == 0 || order > JpxProgression::CPRL) return false;
        for (JpxCoding& entry : coding) {
            if (!entry.isOwn) entry = usual;
        }
    } else if (marker == kCoc) {
        const size_t component = ReadComponent(segment);
        const int style = segment.U8();
        JpxCoding own;
        own.isOwn = true;
        if (!ReadCoding(segment, style & 1, own)) return false;
        if (component < coding.size()) coding[component] = own;
    } else if (marker == kQcd) {
        JpxQuantization usual;
        if (!ReadQuantization(segment, usual)) return false;
        for (JpxQuantization& entry : quantization) {
            if (!entry.isOwn) entry = usual;
        }
    } else if (marker == kQcc) {
        const size_t component = ReadComponent(segment);
        JpxQuantization own;
        own.isOwn = true;
        if (!ReadQuantization(segment, own)) return false;
        if (component < quantization.size()) quantization[component] = own;
    } else if (marker == kRgn) {
        const size_t component = ReadComponent(segment);
        const bool isKnown = segment.U8() == 0;
        const uint8_t shift = segment.U8();
        if (component < roiShift.size() && isKnown) roiShift[component] = shift;
    } else if (marker == kPoc) {
        return ReadProgressions(segment);
    }
    return true;
}

bool JpxParameters::ReadCoding(base::BigEndianReader& segment, bool hasPrecincts, JpxCoding& result) const {
    result.levels = segment.U8();
    result.blockWidthBits = segment.U8() + 2;
    result.blockHeightBits = segment.U8() + 2;
    result.blockStyle = segment.U8();
    const int transform = segment.U8();
    result.isReversible = transform == 1;
    result.precincts.fill(0xFF);
    // The level count is a raw byte that is checked only at the end, so the loop also has to stop
    // at the size of the array.
    for (int i = 0; hasPrecincts && i <= result.levels && i <= JpxCoding::kMaxLevels; ++i) {
        const uint8_t size = segment.U8();
        result.precincts[static_cast<size_t>(i)] = size;
        // Above the lowest resolution a precinct is halved between its bands.
        if (i > 0 && (size < 0x10 || (size & 15) == 0)) return false;
    }
    // Code-blocks of the later parts of the standard would come out as noise.
    return !segment.Short() && result.blockStyle < 64 && result.levels <= JpxCoding::kMaxLevels && transform <= 1 &&
           result.blockWidthBits <= 10 && result.blockHeightBits <= 10 &&
           result.blockWidthBits + result.blockHeightBits <= 12;
}

bool JpxParameters::ReadQuantization(base::BigEndianReader& segment, JpxQuantization& result) const {
    const int style = segment.U8();
    result.guardBits = style >> 5;
    result.isDerived = (style & 31) == 1;
    if ((style & 31) > 2) return false;
    while (!segment.AtEnd()) {
        // Style 0 has one byte per band, with the exponent in the top five bits. The others have
        // two bytes, five bits of exponent and eleven of mantissa: 0x4A12 gives 9 and 530.
        if ((style & 31) == 0) {
            result.steps.push_back({segment.U8() >> 3, 0});
        } else {
            const int step = segment.U16();
            result.steps.push_back({step >> 11, step & 0x7FF});
        }
    }
    return !result.steps.empty();
}

bool JpxParameters::ReadProgressions(base::BigEndianReader& segment) {
    const unsigned bytes = coding.size() < 257 ? 1 : 2;
    // The first POC segment of a header replaces the inherited list; further ones in the same
    // header add to it.
    if (!changesAreOwn_) changes.clear();
    changesAreOwn_ = true;
    while (segment.Left() >= 5 + 2 * bytes && changes.size() < kMaxProgressions) {
        JpxProgression change;
        change.firstResolution = segment.U8();
        change.firstComponent = static_cast<int>(segment.Uint(bytes));
        change.endLayer = segment.U16();
        change.endResolution = segment.U8();
        change.endComponent = static_cast<int>(segment.Uint(bytes));
        // Zero stands for the end of the whole range, 256 or 65536, which does not fit the field.
        if (change.endComponent == 0) change.endComponent = 1 << (8 * bytes);
        change.order = segment.U8();
        if (change.order > JpxProgression::CPRL) return false;
        changes.push_back(change);
    }
    return true;
}

std::vector<JpxResolution> BuildSubbands(const JpxArea& component, int depth, const JpxCoding& coding,
                                         const JpxQuantization& quantization) {
    std::vector<JpxResolution> resolutions;
    for (int r = 0; r <= coding.levels; ++r) {
        const int up = coding.levels - r;
        JpxResolution resolution;
        resolution.area = component.Thinned(uint64_t{1} << up, uint64_t{1} << up);
        resolution.precinctWidthBits = coding.precincts[static_cast<size_t>(r)] & 15;
        resolution.precinctHeightBits = coding.precincts[static_cast<size_t>(r)] >> 4;
        const JpxArea& area = resolution.area;
        if (!area.IsEmpty()) {
            const int w = resolution.precinctWidthBits, h = resolution.precinctHeightBits;
            // Precincts lie on a grid that starts at 0, not at the area's corner. With 7 bits,
            // columns 100 to 300 touch 3 precincts: 300 / 128 rounded up, less 100 / 128 rounded
            // down.
            resolution.precinctsAcross = ShiftUp(area.x1, w) - (area.x0 >> w);
            resolution.precinctsDown = ShiftUp(area.y1, h) - (area.y0 >> h);
        }
        for (int i = 0; i < (r == 0 ? 1 : 3); ++i) {
            JpxBand band;
            band.orientation = static_cast<JpxOrientation>(r == 0 ? 0 : i + 1);
            const bool isHighAcross =
                band.orientation == JpxOrientation::HighLow || band.orientation == JpxOrientation::HighHigh;
            const bool isHighDown = band.orientation >= JpxOrientation::LowHigh;
            // The lowest band and the three of resolution 1 come from the same, deepest split:
            // with 5 levels, r = 0 and r = 1 both use level 5, and r = 5 uses level 1.
            const int level = r == 0 ? up : up + 1;
            band.area = {BandEdge(component.x0, level, isHighAcross), BandEdge(component.y0, level, isHighDown),
                         BandEdge(component.x1, level, isHighAcross), BandEdge(component.y1, level, isHighDown)};

            const JpxQuantization::Step step = quantization.StepOf(r == 0 ? 0 : 3 * r - 2 + i);
            band.bitPlanes = quantization.guardBits + step.exponent - 1;
            if (!coding.isReversible) {
                const int gain = isHighAcross + isHighDown;
                // The 0.5 that is already in the step stays as a factor. Depth 8, gain 2, exponent
                // 10 and mantissa 1024 give 1.5 here and a step of 0.75.
                band.step *= static_cast<float>(std::ldexp(1 + step.mantissa / 2048.0, depth + gain - step.exponent));
            }
            resolution.bands.push_back(band);
        }
        resolutions.push_back(std::move(resolution));
    }
    return resolutions;
}

}  // namespace tavro
