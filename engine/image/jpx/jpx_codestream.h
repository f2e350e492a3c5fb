#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/image/jpx/jpx_parameters.h"

namespace tavro {

// A JPEG 2000 codestream cut into its main header and its tiles. It points into the data that it was read from.
struct JpxCodestream {
    struct Segment {
        uint16_t marker;
        std::string_view content;
    };
    // The parts of a tile may stand anywhere in the codestream.
    struct Tile {
        std::vector<Segment> header;
        std::vector<std::string_view> packets;
        std::optional<std::string> packetHeaders;  // when they are kept apart from their packets
    };

    // False when the main header is damaged or asks for something that does not exist.
    bool Read(std::string_view data);

    JpxSize size;
    JpxParameters parameters;
    std::map<uint32_t, Tile> tiles;
};

}  // namespace tavro
