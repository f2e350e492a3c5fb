/*
 * Builds ICC profiles as byte strings in memory, so that a test needs no profile files. Numbers go
 * through two big-endian writers, one function joins header, tag table and tag data, and the two
 * profiles built on it supply signatures and tags.
 */
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

// Small ICC profiles made on the spot.
namespace tavro::test {

inline std::string Be(uint64_t value, int bytes) {
    std::string text;
    while (bytes-- > 0) text += static_cast<char>(value >> (8 * bytes));
    return text;
}

// Signed 16.16 numbers: 0.5 becomes 32768, the bytes 00 00 80 00. The step through int32_t is
// needed since casting a negative double straight to an unsigned type is undefined.
inline std::string Fixed(double value) {
    return Be(static_cast<uint32_t>(static_cast<int32_t>(value * 65536)), 4);
}

inline std::string Profile(const std::string& device, const std::string& connection,
                           const std::vector<std::pair<std::string, std::string>>& tags) {
    std::string table = Be(tags.size(), 4);
    std::string data;
    // Offsets count from the profile's first byte: header, tag count, then 12 bytes a tag. One tag
    // puts the data at 144.
    const size_t start = 128 + 4 + 12 * tags.size();
    for (const auto& [name, content] : tags) {
        table += name + Be(start + data.size(), 4) + Be(content.size(), 4);
        data += content;
    }
    // 16 + 4 + 4 + 104 fills the 128 bytes of header, so both signatures must be four characters
    // long.
    return std::string(16, '\0') + device + connection + std::string(104, '\0') + table + data;
}

// The colours of sRGB, seen under D50, in linear light.
inline std::string MatrixProfile() {
    const auto xyz = [](double x, double y, double z) { return "XYZ " + Be(0, 4) + Fixed(x) + Fixed(y) + Fixed(z); };
    // Four reserved bytes and a count of 0, which stands for the identity.
    const std::string linear = "curv" + Be(0, 8);
    return Profile("RGB ", "XYZ ",
                   {{"rXYZ", xyz(0.43607, 0.22249, 0.01392)},
                    {"gXYZ", xyz(0.38515, 0.71687, 0.09708)},
                    {"bXYZ", xyz(0.14307, 0.06061, 0.71410)},
                    {"rTRC", linear},
                    {"gTRC", linear},
                    {"bTRC", linear}});
}

// Black takes away lightness and the other inks do nothing. Values of one or of two bytes.
inline std::string CmykLabProfile(int bytes) {
    const uint64_t top = bytes == 1 ? 0xFF : 0xFFFF, white = bytes == 1 ? 0xFF : 0xFF00,
                   neutral = bytes == 1 ? 0x80 : 0x8000;
    std::string tag = (bytes == 1 ? "mft1" : "mft2") + Be(0, 4) + std::string("\4\3\2\0", 4) + std::string(36, '\0');
    std::string curve = Be(0, 2) + Be(top, 2);
    if (bytes == 1) {
        curve.clear();
        for (int i = 0; i < 256; ++i) curve += static_cast<char>(i);
    } else {
        tag += Be(2, 2) + Be(2, 2);
    }
    for (int i = 0; i < 4; ++i) tag += curve;
    // The last ink varies fastest, so the odd corners are those with full black, and their
    // lightness is 0.
    for (int corner = 0; corner < 16; ++corner) {
        tag += Be(corner % 2 == 0 ? white : 0, bytes) + Be(neutral, bytes) + Be(neutral, bytes);
    }
    for (int i = 0; i < 3; ++i) tag += curve;
    return Profile("CMYK", "Lab ", {{"A2B0", tag}});
}

}  // namespace tavro::test
