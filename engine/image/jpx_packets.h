#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/image/jpx_parameters.h"

namespace tavro {

// Numbers of a grid of leaves, sent as far as they are asked for: nodes above hold the minimum of those below.
class TagTree {
  public:
    TagTree(uint32_t width, uint32_t height);
    // True when the leaf's value is below the limit. Reads no more bits than that takes.
    template <class Bits>
    bool IsBelow(Bits& bits, uint32_t x, uint32_t y, int limit);
    // The leaf's value once IsBelow() was true.
    int Value(uint32_t x, uint32_t y) const { return nodes_[y * levels_[0].width + x].low; }

  private:
    struct Level {
        uint32_t start, width;
    };
    struct Node {
        int low = 0;
        bool isKnown = false;
    };
    std::vector<Level> levels_;  // the leaves first
    std::vector<Node> nodes_;
};

// What the packets of all layers bring for one code-block.
struct JpxCodeBlock {
    struct Chunk {
        size_t start = 0;  // within the tile's data
        uint32_t length = 0;
        uint16_t passes = 0;
        bool startsSegment = false;
    };
    JpxArea area;  // in coordinates of the band
    int16_t missingPlanes = 0;
    uint16_t passes = 0;
    uint8_t lengthBits = 3;
    bool isIncluded = false;
    std::vector<Chunk> chunks;
};

// The code-blocks of one band that share packets.
struct JpxPrecinctBand {
    JpxPrecinctBand(uint32_t across, uint32_t down)
        : blocksAcross(across), inclusion(across, down), planes(across, down) {}

    uint32_t blocksAcross;
    TagTree inclusion, planes;
    std::vector<JpxCodeBlock> blocks;
};

struct JpxPrecinct {
    int nextLayer = 0;
    std::vector<JpxPrecinctBand> bands;  // made by the first packet
};

struct JpxTileComponent {
    JpxArea area;
    std::vector<JpxResolution> resolutions;
    std::vector<std::vector<JpxPrecinct>> precincts;  // by resolution
};

// One tile while its packets are read.
struct JpxTile {
    JpxArea area;
    std::vector<JpxTileComponent> components;
};

// Reads the packets of a tile in the order that its parameters give. What the data does not reach stays as it is.
void ReadJpxPackets(std::string_view data, const JpxSize& size, const JpxParameters& parameters, JpxTile& tile);

}  // namespace tavro
