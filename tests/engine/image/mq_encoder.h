#pragma once

#include <cstdint>
#include <string>

#include "engine/image/coding/mq_decoder.h"

namespace tavro {

// The counterpart of MqDecoder, after the standard's flow charts.
class MqEncoder {
  public:
    void Encode(MqContext& context, int bit) {
        const mq::State& state = mq::kStates[context];
        const uint32_t lessLikely = static_cast<uint32_t>(state.lessLikely >> 48);
        const bool isLikely = bit == (context & 1);
        interval_ -= lessLikely;
        // The likely bit lies in the upper part, unless that has become the smaller one.
        if (isLikely == (interval_ >= lessLikely)) {
            code_ += lessLikely;
        } else {
            interval_ = lessLikely;
        }
        if (isLikely && interval_ & 0x8000) return;
        context = state.next[isLikely ? 0 : 1];
        do {
            interval_ <<= 1;
            code_ <<= 1;
            if (--free_ == 0) WriteByte();
        } while (!(interval_ & 0x8000));
    }

    // Ends the data with the marker that the standard asks for.
    std::string Finish() {
        const uint32_t limit = code_ + interval_;
        code_ |= 0xFFFF;
        if (code_ >= limit) code_ -= 0x8000;
        for (int i = 0; i < 2; ++i) {
            code_ <<= free_;
            WriteByte();
        }
        if (bytes_.back() != '\xFF') bytes_ += '\xFF';
        return bytes_.substr(1) + '\xAC';
    }

  private:
    void WriteByte() {
        const bool hasCarry = bytes_.back() != '\xFF' && code_ >= 0x8000000;
        if (hasCarry) {
            ++bytes_.back();
            code_ &= 0x7FFFFFF;
        }
        // Behind 0xFF a byte has seven bits, so that no marker can arise.
        const int shift = bytes_.back() == '\xFF' ? 20 : 19;
        bytes_ += static_cast<char>(code_ >> shift);
        code_ &= (1u << shift) - 1;
        free_ = 27 - shift;
    }

    std::string bytes_ = std::string(1, '\0');  // a place for the first carry
    uint32_t code_ = 0, interval_ = 0x8000;
    int free_ = 12;
};

}  // namespace tavro
