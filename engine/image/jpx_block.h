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

// Decodes the coefficients of one code-block after the other; keeps its memory in between.
class JpxBlockDecoder {
  public:
    // A magnitude has to fit 31 bits with one more for the half that is added to it.
    static constexpr int kMaxBitPlanes = 29;

    // Row by row, in halves: what the missing bits leave open is taken in the middle, so 5 with no bit missing is 11.
    const int32_t* Decode(std::string_view data, const std::vector<JpxSegment>& segments, uint32_t width,
                          uint32_t height, JpxOrientation orientation, int bitPlanes, uint8_t style);

  private:
    template <class Bits>
    void SignificancePass(Bits& bits, int plane);
    template <class Bits>
    void RefinementPass(Bits& bits, int plane);
    template <class Bits>
    void CleanupPass(Bits& bits, int plane);
    template <class Bits>
    void BecomeSignificant(Bits& bits, uint32_t* column, int row, int32_t* value, int plane);

    uint32_t width_ = 0, height_ = 0;
    uint32_t stride_ = 0;  // from one stripe of columns to the next
    bool isCausal_ = false;
    const uint8_t* zeroContexts_ = nullptr;
    std::vector<uint32_t> columns_;
    std::vector<int32_t> values_;
};

}  // namespace tavro
