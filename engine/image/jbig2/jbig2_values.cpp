/*
 * Reads the numbers of which symbol and text segments consist, from either Huffman or arithmetic
 * data. The value reader hides the difference: callers pass both a table and contexts, and the
 * mode set at construction decides which of them is used. Tables come from the standard set or
 * from a segment and keep just their lines sorted by length, from which decoding works out the
 * codes as it goes. An empty result is the out-of-band value, which ends a list; broken data
 * throws instead.
 */
#include "engine/image/jbig2/jbig2_values.h"

#include <algorithm>

#include "engine/image/jbig2/jbig2_bitmap.h"
#include "platform/base/byte_order.h"

namespace tavro::jbig2 {
namespace {

using Lines = std::vector<HuffmanLine>;
// Marks a line whose offset is subtracted, so that it reaches down from its first value. The other
// kind carries no number.
constexpr auto kDown = HuffmanLine::Down;
constexpr auto kOutOfBand = HuffmanLine::OutOfBand;

// clang-format off
const Lines kStandardLines[15] = {
    {{1, 4, 0}, {2, 8, 16}, {3, 16, 272}, {3, 32, 65808}},
    {{1, 0, 0}, {2, 0, 1}, {3, 0, 2}, {4, 3, 3}, {5, 6, 11}, {6, 32, 75}, {6, 0, 0, kOutOfBand}},
    {{8, 8, -256}, {1, 0, 0}, {2, 0, 1}, {3, 0, 2}, {4, 3, 3}, {5, 6, 11}, {8, 32, -257, kDown}, {7, 32, 75},
     {6, 0, 0, kOutOfBand}},
    {{1, 0, 1}, {2, 0, 2}, {3, 0, 3}, {4, 3, 4}, {5, 6, 12}, {5, 32, 76}},
    {{7, 8, -255}, {1, 0, 1}, {2, 0, 2}, {3, 0, 3}, {4, 3, 4}, {5, 6, 12}, {7, 32, -256, kDown}, {6, 32, 76}},
    {{5, 10, -2048}, {4, 9, -1024}, {4, 8, -512}, {4, 7, -256}, {5, 6, -128}, {5, 5, -64}, {4, 5, -32}, {2, 7, 0},
     {3, 7, 128}, {3, 8, 256}, {4, 9, 512}, {4, 10, 1024}, {6, 32, -2049, kDown}, {6, 32, 2048}},
    {{4, 9, -1024}, {3, 8, -512}, {4, 7, -256}, {5, 6, -128}, {5, 5, -64}, {4, 5, -32}, {4, 5, 0}, {5, 5, 32},
     {5, 6, 64}, {4, 7, 128}, {3, 8, 256}, {3, 9, 512}, {3, 10, 1024}, {5, 32, -1025, kDown}, {5, 32, 2048}},
    {{8, 3, -15}, {9, 1, -7}, {8, 1, -5}, {9, 0, -3}, {7, 0, -2}, {4, 0, -1}, {2, 1, 0}, {5, 0, 2}, {6, 0, 3},
     {3, 4, 4}, {6, 1, 20}, {4, 4, 22}, {4, 5, 38}, {5, 6, 70}, {5, 7, 134}, {6, 7, 262}, {7, 8, 390}, {6, 10, 646},
     {9, 32, -16, kDown}, {9, 32, 1670}, {2, 0, 0, kOutOfBand}},
    {{8, 4, -31}, {9, 2, -15}, {8, 2, -11}, {9, 1, -7}, {7, 1, -5}, {4, 1, -3}, {3, 1, -1}, {3, 1, 1}, {5, 1, 3},
     {6, 1, 5}, {3, 5, 7}, {6, 2, 39}, {4, 5, 43}, {4, 6, 75}, {5, 7, 139}, {5, 8, 267}, {6, 8, 523}, {7, 9, 779},
     {6, 11, 1291}, {9, 32, -32, kDown}, {9, 32, 3339}, {2, 0, 0, kOutOfBand}},
    {{7, 4, -21}, {8, 0, -5}, {7, 0, -4}, {5, 0, -3}, {2, 2, -2}, {5, 0, 2}, {6, 0, 3}, {7, 0, 4}, {8, 0, 5},
     {2, 6, 6}, {5, 5, 70}, {6, 5, 102}, {6, 6, 134}, {6, 7, 198}, {6, 8, 326}, {6, 9, 582}, {6, 10, 1094},
     {7, 11, 2118}, {8, 32, -22, kDown}, {8, 32, 4166}, {2, 0, 0, kOutOfBand}},
    {{1, 0, 1}, {2, 1, 2}, {4, 0, 4}, {4, 1, 5}, {5, 1, 7}, {5, 2, 9}, {6, 2, 13}, {7, 2, 17}, {7, 3, 21},
     {7, 4, 29}, {7, 5, 45}, {7, 6, 77}, {7, 32, 141}},
    {{1, 0, 1}, {2, 0, 2}, {3, 1, 3}, {5, 0, 5}, {5, 1, 6}, {6, 1, 8}, {7, 0, 10}, {7, 1, 11}, {7, 2, 13},
     {7, 3, 17}, {7, 4, 25}, {8, 5, 41}, {8, 32, 73}},
    {{1, 0, 1}, {3, 0, 2}, {4, 0, 3}, {5, 0, 4}, {4, 1, 5}, {3, 3, 7}, {6, 1, 15}, {6, 2, 17}, {6, 3, 21},
     {6, 4, 29}, {6, 5, 45}, {7, 6, 77}, {7, 32, 141}},
    {{3, 0, -2}, {3, 0, -1}, {1, 0, 0}, {3, 0, 1}, {3, 0, 2}},
    {{7, 4, -24}, {6, 2, -8}, {5, 1, -4}, {4, 0, -2}, {3, 0, -1}, {1, 0, 0}, {3, 0, 1}, {4, 0, 2}, {5, 1, 3},
     {6, 2, 5}, {7, 4, 9}, {7, 32, -25, kDown}, {7, 32, 25}}};
// clang-format on

std::optional<int32_t> ReadArithmetic(MqDecoder& decoder, IntegerContexts& integer) {
    // The ranges join without gaps: 0 to 3, 4 to 19, 20 to 83, 84 to 339, 340 to 4435, and the
    // rest. Up to five bits that are set choose the range, and a zero bit ends the choice early.
    constexpr struct {
        int bits;
        uint32_t first;
    } kRanges[] = {{2, 0}, {4, 4}, {6, 20}, {8, 84}, {12, 340}, {32, 4436}};
    size_t previous = 1;  // the bits so far choose the context
    const auto readBit = [&] {
        const unsigned bit = decoder.Decode(integer.contexts[previous]);
        // Up to eight bits the index holds all the bits read behind a leading one. From then on it
        // keeps the last eight with 256 added, so it stays between 1 and 511.
        previous = previous < 256 ? previous << 1 | bit : ((previous << 1 | bit) & 511) | 256;
        return bit;
    };
    const bool isNegative = readBit();
    size_t range = 0;
    while (range < 5 && readBit()) ++range;
    uint32_t value = 0;
    // In the second range, the four bits 0110 give 6, and its first value makes that 10.
    for (int i = 0; i < kRanges[range].bits; ++i) value = value << 1 | readBit();
    value += kRanges[range].first;
    if (!isNegative) return static_cast<int32_t>(value);
    // Minus zero has no use as a number, so it serves as the out-of-band value. Negating without a
    // sign avoids overflow.
    return value ? std::optional(static_cast<int32_t>(0 - value)) : std::nullopt;
}

}  // namespace

HuffmanTable::HuffmanTable(const std::vector<HuffmanLine>& lines) {
    for (const HuffmanLine& line : lines) {
        if (line.prefixLength > kMaxLength) throw Damage();
        // A length of zero means that the line has no code.
        if (line.prefixLength == 0) continue;
        ++counts_[line.prefixLength];
        lines_.push_back(line);
    }
    // Lines of one length must keep their order, since their codes are given out in that order.
    std::stable_sort(lines_.begin(), lines_.end(),
                     [](const HuffmanLine& a, const HuffmanLine& b) { return a.prefixLength < b.prefixLength; });
}

// Builds a table from the file: a flag byte, the lowest and the highest value, then lines of a
// prefix length and a range length each. Only the first value of a line is implied, as each begins
// where the one before it ends.
HuffmanTable HuffmanTable::FromSegment(std::string_view data) {
    base::BigEndianReader header(data);
    const uint8_t flags = header.U8();
    const int64_t lowest = header.S32(), highest = header.S32();
    if (header.Short() || lowest > highest) throw Damage();
    // Both field widths are stored less one, so they run from 1 to 8 bits.
    const int prefixBits = (flags >> 1 & 7) + 1, rangeBits = (flags >> 4 & 7) + 1;

    BitReader bits(data.substr(static_cast<size_t>(header.Position())));
    Lines lines;
    const auto readPrefix = [&] { return static_cast<uint8_t>(bits.Read(prefixBits)); };
    // From 0 to 20, range lengths of 3 and 4 give lines that start at 0 and 8; the next start
    // would be 24, so the loop ends.
    for (int64_t first = lowest; first < highest;) {
        const uint8_t prefix = readPrefix();
        const uint8_t range = static_cast<uint8_t>(bits.Read(rangeBits));
        // A range above 32 bits does not fit the values, and the two open-ended lines must still
        // follow.
        if (range > 32 || bits.AtEnd()) throw Damage();
        lines.push_back({prefix, range, static_cast<int32_t>(first)});
        first += int64_t{1} << range;
    }
    // These lines store just a prefix length. They take the values below the lowest and from the
    // highest on, each with an offset of 32 bits.
    lines.push_back({readPrefix(), 32, static_cast<int32_t>(lowest - 1), kDown});
    lines.push_back({readPrefix(), 32, static_cast<int32_t>(highest)});
    if (flags & 1) lines.push_back({readPrefix(), 0, 0, kOutOfBand});
    return HuffmanTable(lines);
}

// Takes 1 to 15. The tables are built at the first call and live until the program ends, so
// pointers to them can be kept.
const HuffmanTable& HuffmanTable::Standard(int number) {
    static const std::array<HuffmanTable, 15> tables = [] {
        std::array<HuffmanTable, 15> made;
        for (size_t i = 0; i < made.size(); ++i) made[i] = HuffmanTable(kStandardLines[i]);
        return made;
    }();
    return tables[static_cast<size_t>(number) - 1];
}

// With the first standard table, the bit 1 is no code of length one, which has only 0. The next
// bit, 0, makes 10, the first code of length two, whose line starts at 16 with eight range bits;
// if these hold 5, the result is 21.
std::optional<int32_t> HuffmanTable::Decode(BitReader& bits) const {
    // Codes of one length follow each other, and the next length goes on where they end.
    uint64_t code = 0, firstOfLength = 0;
    size_t line = 0;
    for (size_t length = 1; length <= kMaxLength; ++length) {
        code = code << 1 | bits.Read(1);
        firstOfLength <<= 1;
        // A code that fails this test is at least as large as the first of the next length once
        // both are doubled, so the difference below cannot be negative.
        if (code < firstOfLength + counts_[length]) {
            const HuffmanLine& found = lines_[line + static_cast<size_t>(code - firstOfLength)];
            if (found.kind == kOutOfBand) return std::nullopt;
            const uint32_t offset = bits.Read(found.rangeLength);
            // Added without a sign, so that an offset of 32 bits wraps instead of overflowing.
            const uint32_t first = static_cast<uint32_t>(found.first);
            return static_cast<int32_t>(found.kind == kDown ? first - offset : first + offset);
        }
        firstOfLength += counts_[length];
        line += counts_[length];
    }
    throw Damage();
}

ValueReader::ValueReader(std::string_view data, bool huffman)
    : data_(data), isHuffman_(huffman), bits_(data), arithmetic_(huffman ? std::string_view() : data) {}

// The table may be null in arithmetic data but is needed in Huffman data, where the contexts stay
// untouched.
std::optional<int32_t> ValueReader::Read(const HuffmanTable* table, IntegerContexts& contexts) {
    if (!isHuffman_) return ReadArithmetic(arithmetic_, contexts);
    // Behind the data there are only zeros, which could go on as numbers for ever.
    if (bits_.AtEnd()) throw Damage();
    return table->Decode(bits_);
}

// For places where a list cannot end, so the out-of-band value counts as damage.
int32_t ValueReader::ReadNumber(const HuffmanTable* table, IntegerContexts& contexts) {
    const std::optional<int32_t> value = Read(table, contexts);
    if (!value) throw Damage();
    return *value;
}

uint32_t ValueReader::ReadBits(int count, std::vector<MqContext>& contexts) {
    if (isHuffman_) return bits_.Read(count);
    size_t previous = 1;
    // The bits 101 move the index from 1 to 3, 6 and 13, and taking off 8 leaves 5. The contexts
    // used are 1, 3 and 6, so two to the power of the count is enough. A count of zero reads
    // nothing and gives 0.
    for (int i = 0; i < count; ++i) {
        previous = previous << 1 | arithmetic_.Decode(contexts[previous]);
    }
    return static_cast<uint32_t>(previous - (size_t{1} << count));
}

// Hands out whole bytes from the middle of Huffman data and goes on behind them. The result is a
// view into the data given at construction. The arithmetic decoder does not move.
std::string_view ValueReader::TakeBytes(uint32_t size) {
    bits_.Align();
    const std::string_view rest = Rest();
    if (size > rest.size()) throw Damage();
    // The bit reader counts from its own start, so the data must be cut at the same place or later
    // positions would point to the wrong bytes.
    bits_ = BitReader(rest.substr(size));
    data_ = rest.substr(size);
    return rest.substr(0, size);
}

std::string_view ValueReader::Rest() {
    // Rounds up to whole bytes: after 13 bits the rest starts at byte 2. The limit keeps a
    // position beyond the end from making the cut throw.
    const size_t position = std::min(static_cast<size_t>(bits_.Position() + 7) / 8, data_.size());
    return data_.substr(position);
}

}  // namespace tavro::jbig2
