#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace tavro {

// What the decoder has learnt about one context: a row of the probability table and the more likely bit.
using MqContext = uint8_t;
constexpr MqContext MakeMqContext(int row, int likelyBit = 0) {
    return static_cast<MqContext>(row * 2 + likelyBit);
}

namespace mq {

struct State {
    uint32_t lessLikely;  // the part of the interval that the less likely bit takes, in the upper half
    MqContext afterLikely, afterUnlikely;
};

// The standard's rows, each for both values of the more likely bit.
constexpr std::array<State, 94> MakeStates() {
    constexpr struct {
        uint16_t lessLikely;
        uint8_t afterLikely, afterUnlikely;
        bool swaps;
    } kRows[47] = {{0x5601, 1, 1, true},    {0x3401, 2, 6, false},   {0x1801, 3, 9, false},   {0x0AC1, 4, 12, false},
                   {0x0521, 5, 29, false},  {0x0221, 38, 33, false}, {0x5601, 7, 6, true},    {0x5401, 8, 14, false},
                   {0x4801, 9, 14, false},  {0x3801, 10, 14, false}, {0x3001, 11, 17, false}, {0x2401, 12, 18, false},
                   {0x1C01, 13, 20, false}, {0x1601, 29, 21, false}, {0x5601, 15, 14, true},  {0x5401, 16, 14, false},
                   {0x5101, 17, 15, false}, {0x4801, 18, 16, false}, {0x3801, 19, 17, false}, {0x3401, 20, 18, false},
                   {0x3001, 21, 19, false}, {0x2801, 22, 19, false}, {0x2401, 23, 20, false}, {0x2201, 24, 21, false},
                   {0x1C01, 25, 22, false}, {0x1801, 26, 23, false}, {0x1601, 27, 24, false}, {0x1401, 28, 25, false},
                   {0x1201, 29, 26, false}, {0x1101, 30, 27, false}, {0x0AC1, 31, 28, false}, {0x09C1, 32, 29, false},
                   {0x08A1, 33, 30, false}, {0x0521, 34, 31, false}, {0x0441, 35, 32, false}, {0x02A1, 36, 33, false},
                   {0x0221, 37, 34, false}, {0x0141, 38, 35, false}, {0x0111, 39, 36, false}, {0x0085, 40, 37, false},
                   {0x0049, 41, 38, false}, {0x0025, 42, 39, false}, {0x0015, 43, 40, false}, {0x0009, 44, 41, false},
                   {0x0005, 45, 42, false}, {0x0001, 45, 43, false}, {0x5601, 46, 46, false}};
    std::array<State, 94> states{};
    for (int row = 0; row < 47; ++row) {
        for (int bit = 0; bit < 2; ++bit) {
            states[static_cast<size_t>(row * 2 + bit)] = {
                uint32_t{kRows[row].lessLikely} << 16, MakeMqContext(kRows[row].afterLikely, bit),
                MakeMqContext(kRows[row].afterUnlikely, kRows[row].swaps ? 1 - bit : bit)};
        }
    }
    return states;
}

inline constexpr std::array<State, 94> kStates = MakeStates();

}  // namespace mq

// The arithmetic decoder that JBIG2 and JPEG 2000 share. Behind the data it goes on reading set bits for as long as it
// is asked: encoders may cut off a tail of them, and much of a picture can lie in it. Cheap to copy: a tight loop keeps
// one in registers.
class MqDecoder {
  public:
    MqDecoder() = default;
    explicit MqDecoder(std::string_view data)
        : next_(reinterpret_cast<const uint8_t*>(data.data())), end_(next_ + data.size()) {
        code_ = uint32_t{Byte(0)} << 16;
        ReadByte();
        code_ <<= 7;
        bits_ -= 7;
    }

    int Decode(MqContext& context) {
        const mq::State& state = mq::kStates[context];
        int bit = context & 1;
        interval_ -= state.lessLikely;
        if (code_ >= state.lessLikely) {
            code_ -= state.lessLikely;
            if (interval_ & 0x80000000) return bit;
            // The parts change places when the likely one has become the smaller.
            if (interval_ < state.lessLikely) {
                bit ^= 1;
                context = state.afterUnlikely;
            } else {
                context = state.afterLikely;
            }
        } else {
            if (interval_ < state.lessLikely) {
                context = state.afterLikely;
            } else {
                bit ^= 1;
                context = state.afterUnlikely;
            }
            interval_ = state.lessLikely;
        }
        Renormalise();
        return bit;
    }

  private:
    uint8_t Byte(std::ptrdiff_t ahead) const { return ahead < end_ - next_ ? next_[ahead] : 0xFF; }

    // A byte of 0xFF is followed by seven bits only; more than 0x8F behind it is a marker, where the data ends.
    void ReadByte() {
        const bool isShort = Byte(0) == 0xFF;
        const uint8_t byte = Byte(1);
        if (isShort && byte > 0x8F) {
            code_ += 0xFF00;
            bits_ = 8;
            return;
        }
        ++next_;
        bits_ = isShort ? 7 : 8;
        code_ += uint32_t{byte} << (16 - bits_);
    }

    void Renormalise() {
        int shift = std::countl_zero(interval_);
        while (shift > 0) {
            if (bits_ == 0) ReadByte();
            const int step = std::min(shift, bits_);
            interval_ <<= step;
            code_ <<= step;
            bits_ -= step;
            shift -= step;
        }
    }

    const uint8_t* next_ = nullptr;
    const uint8_t* end_ = nullptr;
    uint32_t code_ = 0;
    uint32_t interval_ = 0x80000000;
    int bits_ = 0;
};

}  // namespace tavro
