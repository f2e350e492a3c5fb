/*
 * Spreads packed samples into bytes, by a table for single bits, by copying for whole bytes and by
 * shifts for 2 and 4 bits. Below 8 bits it writes all samples of a source byte at once, so the
 * last group may run past the count.
 */
#include "engine/image/unpack_samples.h"

#include <array>
#include <cstring>

namespace tavro {
namespace {

// Highest bit first: 0x05 becomes 0 0 0 0 0 1 0 1.
constexpr auto kBitsOfByte = [] {
    std::array<std::array<uint8_t, 8>, 256> bits{};
    for (size_t i = 0; i < 256; ++i) {
        for (size_t j = 0; j < 8; ++j) bits[i][j] = i >> (7 - j) & 1;
    }
    return bits;
}();

}  // namespace

void UnpackSamples(const uint8_t* packed, int bits, size_t count, uint8_t* samples) {
    if (bits == 1) {
        for (size_t i = 0; i < count; i += 8) std::memcpy(samples + i, kBitsOfByte[*packed++].data(), 8);
    } else if (bits == 8) {
        std::memcpy(samples, packed, count);
    } else if (bits == 16) {
        for (size_t i = 0; i < count; ++i) samples[i] = packed[2 * i];
    } else {
        const size_t perByte = static_cast<size_t>(8 / bits);
        const int mask = (1 << bits) - 1;
        for (size_t i = 0; i < count; i += perByte, ++packed) {
            for (size_t j = 0; j < perByte; ++j) {
                // With 4 bits, 0xA7 gives 10 by a shift of 4, then 7 by a shift of 0.
                samples[i + j] = static_cast<uint8_t>(*packed >> (8 - bits * static_cast<int>(j + 1)) & mask);
            }
        }
    }
}

}  // namespace tavro
