#pragma once

#include <algorithm>
#include <array>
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
    uint64_t lessLikely;  // the part of the interval that the less likely bit takes, in the top 16 bits
    MqContext next[3];    // after the likely bit, after the other one, and the state itself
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
                uint64_t{kRows[row].lessLikely} << 48,
                {MakeMqContext(kRows[row].afterLikely, bit),
                 MakeMqContext(kRows[row].afterUnlikely, kRows[row].swaps ? 1 - bit : bit), MakeMqContext(row, bit)}};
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
        Fill();
    }

    // Decodes bits that mostly are what their context expects.
    [[gnu::always_inline]] uint32_t Decode(MqContext& context) {
        const uint64_t lessLikely = mq::kStates[context].lessLikely;
        if (code_ < lessLikely || interval_ - lessLikely < kHalf) return DecodeUncertain(context);
        interval_ -= lessLikely;
        code_ -= lessLikely;
        return context & 1;
    }

    // Decodes without a branch bits that a processor would guess wrong half of the time.
    [[gnu::always_inline]] uint32_t DecodeUncertain(MqContext& context) {
        const uint32_t likely = context & 1;
        const mq::State& state = mq::kStates[context];
        const uint64_t upper = interval_ - state.lessLikely;
        const uint64_t isLower = code_ < state.lessLikely;
        // The parts change places when the likely one has become the smaller.
        const uint64_t isUnlikely = isLower ^ (upper < state.lessLikely);
        code_ -= state.lessLikely & (isLower - 1);
        interval_ = upper ^ ((upper ^ state.lessLikely) & (0 - isLower));
        // A context learns only when the interval has to grow again.
        context = state.next[isUnlikely + 2 * (interval_ >> 63)];
        const int shift = __builtin_clzll(interval_);
        interval_ <<= shift;
        code_ <<= shift;
        ahead_ -= shift;
        if (ahead_ < 16) [[unlikely]]
            Fill();
        return likely ^ static_cast<uint32_t>(isUnlikely);
    }

    // Takes up to `most` likely bits of one context at once, as long as the context learns nothing by them. Returns how
    // many they were.
    uint32_t SkipLikely(MqContext context, uint32_t most) {
        const auto lessLikely = static_cast<uint32_t>(mq::kStates[context].lessLikely >> 48);
        const auto room = static_cast<uint32_t>(std::min(code_, interval_ - kHalf) >> 48);
        const uint32_t count = std::min(most, room / lessLikely);
        const uint64_t taken = uint64_t{count * lessLikely} << 48;
        interval_ -= taken;
        code_ -= taken;
        return count;
    }

  private:
    static constexpr uint64_t kHalf = uint64_t{1} << 63;

    // A byte of 0xFF is followed by seven bits and a carry; more than 0x8F behind it is a marker, where the data ends.
    [[gnu::always_inline]] void Fill() {
        do {
            uint64_t byte = next_ < end_ ? *next_ : 0xFF;
            const bool isMarker = isAfterFull_ && byte > 0x8F;
            if (isMarker) byte = 0xFF;
            if (next_ < end_ && !isMarker) ++next_;
            ahead_ += isAfterFull_ && !isMarker ? 7 : 8;
            code_ += byte << (48 - ahead_);
            isAfterFull_ = byte == 0xFF;
        } while (ahead_ <= 40);
    }

    const uint8_t* next_ = nullptr;
    const uint8_t* end_ = nullptr;
    uint64_t code_ = 0;  // its top 16 bits lie within the interval
    uint64_t interval_ = kHalf;
    int ahead_ = -15;  // bits that are read beyond those 16
    bool isAfterFull_ = false;
};

}  // namespace tavro
