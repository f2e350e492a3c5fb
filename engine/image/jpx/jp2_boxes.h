#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace tavro {

// What a JP2 file says around its codestream.
struct Jp2Boxes {
    enum class Colors { Unknown, Gray, Srgb, Sycc, Cmyk, Lab, Icc };

    // One channel of the picture: a component, or what the palette makes of it.
    struct Channel {
        size_t component = 0;
        int paletteColumn = -1;
    };
    struct Definition {
        size_t channel = 0;
        int type = 0;   // 0 colour, 1 opacity, 2 opacity that the colours are multiplied with
        int color = 0;  // which colour it is, from 1 on; 0 belongs to the picture as a whole
    };
    struct Palette {
        size_t columns = 0;
        std::vector<int> depths;        // by column
        std::vector<uint16_t> entries;  // row by row
    };

    std::string_view codestream;  // empty when there is none
    Colors colors = Colors::Unknown;
    std::string_view profile;
    Palette palette;
    std::vector<Channel> channels;  // empty: the components as they are
    std::vector<Definition> definitions;
};

// Takes a JP2 file or a bare codestream.
Jp2Boxes ReadJp2Boxes(std::string_view data);

}  // namespace tavro
