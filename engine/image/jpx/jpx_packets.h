#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/image/jpx/jpx_parameters.h"

namespace tavro {

class PacketBitReader;

// Numbers of a grid of leaves, sent as far as they are asked for: nodes above hold the minimum of those below.
class TagTree {
  public:
    TagTree(uint32_t width, uint32_t height);
    // The leaf's value, or `threshold` when it is not below that. Reads no more bits than that takes.
    int Decode(PacketBitReader& bits, uint32_t x, uint32_t y, int threshold);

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
    std::vector<JpxResolution> resolutions;
    std::vector<std::vector<JpxPrecinct>> precincts;  // by resolution
};

struct JpxTile {
    JpxArea area;
    std::string_view packets;
    std::optional<std::string_view> packetHeaders;  // when they are kept apart from their packets
    std::vector<JpxTileComponent> components;
};

// What all tiles of a picture may still cost. A few bytes can claim any number of precincts, code-blocks and layers;
// real pictures have many only when they have the data.
struct JpxBudget {
    explicit JpxBudget(int64_t dataSize) : records((1 << 18) + 4 * dataSize), steps((1 << 22) + 64 * dataSize) {}
    int64_t records, steps;
};

// Fills in the components of a tile from its packets, in the order that its parameters give. What the data does not
// reach stays empty. Layers from `layerLimit` on are passed over. False when the tile is beyond the budget.
bool ReadJpxPackets(const JpxSize& size, const JpxParameters& parameters, int layerLimit, JpxBudget& budget,
                    JpxTile& tile);

}  // namespace tavro
