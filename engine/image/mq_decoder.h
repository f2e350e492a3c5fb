#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace tavro {

// What an adaptive binary context has learnt: the number of its probability state times 2, plus the more probable bit.
using MqContext = uint8_t;

// The arithmetic decoder that JPEG 2000 and JBIG2 share. Past the end of the data it reads ones.
class MqDecoder {
  public:
    MqDecoder() = default;
    MqDecoder(const uint8_t* data, size_t size) : next_(data), end_(data + size) {
        last_ = next_ < end_ ? *next_++ : 0xFF;
        code_ = last_ << 16;
        ReadByte();
        code_ <<= 7;
        bitsLeft_ -= 7;
        range_ = 0x8000;
    }

    uint32_t Decode(MqContext& context) {
        const State& state = kStates[context];
        range_ -= state.lessProbable;
        if (code_ >> 16 >= state.lessProbable) {
            code_ -= state.lessProbable << 16;
            if (range_ & 0x8000) return context & 1;
            return Finish(context, state, range_ < state.lessProbable);
        }
        const bool isLess = range_ >= state.lessProbable;
        range_ = state.lessProbable;
        return Finish(context, state, isLess);
    }

  private:
    struct State {
        uint32_t lessProbable;  // the part of the range that the less probable bit has
        uint8_t afterMore, afterLess;
    };
    static constexpr std::array<State, 94> MakeStates();
    static const std::array<State, 94> kStates;

    uint32_t Finish(MqContext& context, const State& state, bool isLess) {
        const uint32_t bit = (context & 1) ^ (isLess ? 1 : 0);
        context = isLess ? state.afterLess : state.afterMore;
        do {
            if (bitsLeft_ == 0) ReadByte();
            range_ <<= 1;
            code_ <<= 1;
            --bitsLeft_;
        } while (!(range_ & 0x8000));
        return bit;
    }

    // A byte behind FF has 7 bits; one above 8F is a marker and ends the data.
    void ReadByte() {
        const uint32_t byte = next_ < end_ ? *next_ : 0xFF;
        if (last_ != 0xFF) {
            code_ += byte << 8;
            bitsLeft_ = 8;
        } else if (byte > 0x8F) {
            code_ += 0xFF00;
            bitsLeft_ = 8;
            return;
        } else {
            code_ += byte << 9;
            bitsLeft_ = 7;
        }
        last_ = byte;
        if (next_ < end_) ++next_;
    }

    uint32_t code_ = 0;
    uint32_t range_ = 0;
    uint32_t bitsLeft_ = 0;
    uint32_t last_ = 0;
    const uint8_t* next_ = nullptr;
    const uint8_t* end_ = nullptr;
};

constexpr std::array<MqDecoder::State, 94> MqDecoder::MakeStates() {
    constexpr struct {
        uint16_t lessProbable;
        uint8_t afterMore, afterLess;
        bool swaps;  // the less probable bit becomes the more probable one
    } kTable[47] = {
        {0x5601, 1, 1, true},    {0x3401, 2, 6, false},   {0x1801, 3, 9, false},   {0x0AC1, 4, 12, false},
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
        {0x0005, 45, 42, false}, {0x0001, 45, 43, false}, {0x5601, 46, 46, false},
    };
    std::array<State, 94> states{};
    for (size_t i = 0; i < 47; ++i) {
        for (size_t bit = 0; bit < 2; ++bit) {
            const size_t afterLess = 2u * kTable[i].afterLess + (kTable[i].swaps ? 1 - bit : bit);
            states[2 * i + bit] = {kTable[i].lessProbable, static_cast<uint8_t>(2 * kTable[i].afterMore + bit),
                                   static_cast<uint8_t>(afterLess)};
        }
    }
    return states;
}

inline constexpr std::array<MqDecoder::State, 94> MqDecoder::kStates = MqDecoder::MakeStates();

}  // namespace tavro
