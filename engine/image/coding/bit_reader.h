#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace tavro {

// Most significant bit first; zeros follow the data.
class BitReader {
  public:
    explicit BitReader(std::string_view data) : data_(data) {}

    // The next bits, up to 32, which stay.
    uint32_t Peek(int count) {
        if (filled_ < 32) Fill();
        return static_cast<uint32_t>(window_ >> (64 - count));
    }
    void Skip(int count) {
        window_ <<= count;
        filled_ -= count;
    }
    uint32_t Read(int count) {
        if (count == 0) return 0;
        const uint32_t bits = Peek(count);
        Skip(count);
        return bits;
    }
    void Align() { Skip(static_cast<int>(-Position() & 7)); }
    bool AtEnd() const { return Position() >= static_cast<int64_t>(data_.size()) * 8; }
    int64_t Position() const { return static_cast<int64_t>(next_) * 8 - filled_; }

  private:
    void Fill() {
        if (next_ + 8 <= data_.size()) {
            // Bits that do not fit are read again by the next call, which then finds the same ones in place.
            uint64_t bytes;
            std::memcpy(&bytes, data_.data() + next_, 8);
            window_ |= __builtin_bswap64(bytes) >> filled_;
            next_ += static_cast<size_t>(63 - filled_) / 8;
            filled_ |= 56;
            return;
        }
        for (; filled_ <= 56; filled_ += 8, ++next_) {
            const uint64_t byte = next_ < data_.size() ? static_cast<uint8_t>(data_[next_]) : 0;
            window_ |= byte << (56 - filled_);
        }
    }

    std::string_view data_;
    size_t next_ = 0;
    uint64_t window_ = 0;
    int filled_ = 0;
};

}  // namespace tavro
