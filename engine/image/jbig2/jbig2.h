#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace tavro {

// Decodes the JBIG2 data of a PDF stream into packed rows of the given size, each beginning with a byte, 1 = black.
// `globals` are the segments that several streams share, or empty. Damaged segments leave out what they would have
// drawn. False when there is no page in the data at all, or when the size is impossible.
bool DecodeJbig2(std::string_view data, std::string_view globals, uint32_t width, uint32_t height,
                 std::vector<uint8_t>& bits);

}  // namespace tavro
