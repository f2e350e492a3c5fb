#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/image/jpx/jpx_block.h"
#include "platform/base/byte_order.h"

namespace tavro {

struct JpxArea {
    uint32_t x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    uint32_t Width() const { return x1 - x0; }
    uint32_t Height() const { return y1 - y0; }
    bool IsEmpty() const { return x1 <= x0 || y1 <= y0; }
    // The area on a grid that has only every `dx`-th column and every `dy`-th row.
    JpxArea Thinned(uint64_t dx, uint64_t dy) const;
    friend bool operator==(const JpxArea&, const JpxArea&) = default;
};

// The SIZ segment: the image on its reference grid.
struct JpxSize {
    struct Component {
        int depth = 8;
        uint32_t dx = 1, dy = 1;  // one sample for so many grid points
    };
    bool Read(base::BigEndianReader segment);
    uint32_t TilesAcross() const;
    uint32_t TileCount() const;
    JpxArea Tile(uint32_t index) const;

    JpxArea image;
    uint32_t tileX = 0, tileY = 0, tileWidth = 0, tileHeight = 0;
    std::vector<Component> components;
};

// How one component is coded (COD, COC).
struct JpxCoding {
    static constexpr int kMaxLevels = 32;

    bool isOwn = false;  // given for this component alone
    int levels = 0;
    int blockWidthBits = 6, blockHeightBits = 6;
    uint8_t blockStyle = 0;
    bool isReversible = true;
    std::array<uint8_t, kMaxLevels + 1> precincts{};  // by resolution: bits of the height, then of the width
};

// How the coefficients of a component are quantised (QCD, QCC).
struct JpxQuantization {
    struct Step {
        int exponent = 0, mantissa = 0;
    };
    // `band` counts from the lowest resolution, three for each further one.
    Step StepOf(int band) const;

    bool isOwn = false;
    bool isDerived = false;  // only the first step is given
    int guardBits = 0;
    std::vector<Step> steps;
};

// A part of the packets in one order; a POC segment has several.
struct JpxProgression {
    enum Order : uint8_t { LRCP, RLCP, RPCL, PCRL, CPRL };

    int order = LRCP;
    int firstResolution = 0, endResolution = JpxCoding::kMaxLevels + 1;
    int firstComponent = 0, endComponent = 16384;
    int endLayer = 65535;
};

// What marker segments say of how a tile is coded. Those of the main header hold for all tiles, those of a tile come on
// top.
struct JpxParameters {
    explicit JpxParameters(size_t components = 0)
        : coding(components), quantization(components), roiShift(components) {}

    // False when the segment asks for something that does not exist; segments that do not matter are true.
    bool Read(uint16_t marker, base::BigEndianReader segment);
    // Has to be called between the main header and a tile's own.
    void StartTile();

    int layers = 0;
    int order = 0;
    bool mixesComponents = false;
    std::vector<JpxCoding> coding;
    std::vector<JpxQuantization> quantization;
    std::vector<uint8_t> roiShift;
    std::vector<JpxProgression> changes;

  private:
    size_t ReadComponent(base::BigEndianReader& segment) const;
    bool ReadCoding(base::BigEndianReader& segment, bool hasPrecincts, JpxCoding& coding) const;
    bool ReadQuantization(base::BigEndianReader& segment, JpxQuantization& quantization) const;
    bool ReadProgressions(base::BigEndianReader& segment);

    bool changesAreOwn_ = false;
};

// One subband of a tile's component.
struct JpxBand {
    JpxArea area;  // in coordinates of the band
    JpxOrientation orientation = JpxOrientation::LowLow;
    int bitPlanes = 0;
    float step = 0.5f;  // from the halves of the block decoder to coefficients
};

// One resolution of a tile's component with the bands that it adds.
struct JpxResolution {
    JpxArea area;
    int precinctWidthBits = 0, precinctHeightBits = 0;
    uint32_t precinctsAcross = 0, precinctsDown = 0;
    std::vector<JpxBand> bands;
};

// The resolutions of one component, the smallest first.
std::vector<JpxResolution> BuildSubbands(const JpxArea& component, int depth, const JpxCoding& coding,
                                         const JpxQuantization& quantization);

}  // namespace tavro
