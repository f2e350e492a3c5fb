#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

namespace tavro {

enum class JpxOrientation : uint8_t { LowLow, HighLow, LowHigh, HighHigh };  // across first, then down

// Ways of coding that a codestream can choose for its code-blocks.
struct JpxBlockStyle {
    static constexpr uint8_t kBypass = 1, kReset = 2, kTerminateAll = 4, kCausal = 8, kSegmentSymbols = 32;
};

// Some coding passes that share one codeword.
struct JpxSegment {
    size_t start = 0, length = 0;  // within the data of the block
    int passes = 0;
};

// What there is to know of one code-block.
struct JpxBlockCoding {
    uint32_t width = 0, height = 0;
    JpxOrientation orientation = JpxOrientation::LowLow;
    int bitPlanes = 0;
    uint8_t style = 0;
};

// Decodes the coefficients of one code-block after the other; keeps its memory in between.
class JpxBlockDecoder {
  public:
    // A magnitude has to fit 31 bits with one more for the half that is added to it. Blocks that claim more are 0.
    static constexpr int kMaxBitPlanes = 29;

    void DecodeCodeBlock(std::string_view data, const std::vector<JpxSegment>& segments, const JpxBlockCoding& block);
    // A row of coefficients in halves: what the missing bits leave open is taken in the middle, so 5 with no bit
    // missing is 11.
    int32_t* Row(uint32_t y) { return values_.data() + y * valueStride_; }

  private:
    std::vector<uint64_t> columns_;
    std::vector<int32_t> values_;
    size_t valueStride_ = 0;
};

}  // namespace tavro
