#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/image/coding/bit_reader.h"
#include "engine/image/coding/mq_decoder.h"

namespace tavro::jbig2 {

// A run of values that begin with one prefix code.
struct HuffmanLine {
    enum Kind : uint8_t { Up, Down, OutOfBand };  // which way the values run from `first`
    uint8_t prefixLength;
    uint8_t rangeLength;
    int32_t first;
    Kind kind = Up;
};

class HuffmanTable {
  public:
    HuffmanTable() = default;
    // Lines of prefix length 0 have no code.
    explicit HuffmanTable(const std::vector<HuffmanLine>& lines);
    // A table that a file brings along.
    static HuffmanTable FromSegment(std::string_view data);
    // The standard's tables B.1 to B.15.
    static const HuffmanTable& Standard(int number);

    // Decodes a value; nothing for the out-of-band one.
    std::optional<int32_t> Decode(BitReader& bits) const;

  private:
    static constexpr int kMaxLength = 32;
    std::array<uint32_t, kMaxLength + 1> counts_{};  // codes of each length
    std::vector<HuffmanLine> lines_;                 // by code
};

struct IntegerContexts {
    std::array<MqContext, 512> contexts{};
};

// The numbers of one segment, which are coded in one of two ways throughout.
class ValueReader {
  public:
    ValueReader(std::string_view data, bool huffman);

    bool IsHuffman() const { return isHuffman_; }
    // Uses the table or the contexts. Nothing: the out-of-band value.
    std::optional<int32_t> Read(const HuffmanTable* table, IntegerContexts& contexts);
    // Reads a value where there can be no out-of-band one.
    int32_t ReadNumber(const HuffmanTable* table, IntegerContexts& contexts);
    // A fixed number of bits, by Huffman's way as they are.
    uint32_t ReadBits(int count, std::vector<MqContext>& contexts);

    BitReader& Bits() { return bits_; }
    MqDecoder& Arithmetic() { return arithmetic_; }
    // The next bytes of Huffman data, from a whole byte on; goes on behind them.
    std::string_view TakeBytes(uint32_t size);
    std::string_view Rest();

  private:
    std::string_view data_;
    bool isHuffman_;
    BitReader bits_;
    MqDecoder arithmetic_;
};

}  // namespace tavro::jbig2
