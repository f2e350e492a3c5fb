#pragma once

#include <cstddef>
#include <cstdint>

namespace tavro {

// Bytes behind a row that UnpackSamples() may overwrite.
constexpr size_t kUnpackSlack = 8;

// Packed samples of 1, 2, 4, 8 or 16 bits into one byte each, their values as they stand; 16-bit samples lose their low
// byte.
void UnpackSamples(const uint8_t* packed, int bits, size_t count, uint8_t* samples);

}  // namespace tavro
