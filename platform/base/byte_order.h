#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace base {

// Reads big-endian numbers out of foreign data. No read leaves the data: past the end everything is 0 and Short() is
// set, so a parser checks once at the end of a structure and not at every field.
class BigEndianReader {
  public:
    explicit BigEndianReader(std::string_view data, uint64_t position = 0) : data_(data), position_(position) {}

    uint8_t U8() { return static_cast<uint8_t>(Take(1)); }
    uint16_t U16() { return static_cast<uint16_t>(Take(2)); }
    uint32_t U32() { return static_cast<uint32_t>(Take(4)); }
    int8_t S8() { return static_cast<int8_t>(U8()); }
    int16_t S16() { return static_cast<int16_t>(U16()); }
    int32_t S32() { return static_cast<int32_t>(U32()); }
    uint32_t Uint(unsigned bytes) { return static_cast<uint32_t>(Take(bytes)); }  // 0 to 4 bytes

    // The next bytes; empty, with Short() set, when there are fewer.
    std::string_view Bytes(uint64_t count) {
        if (count == 0) return {};  // also where a seek has led past the end
        if (count > Left()) {
            short_ = true;
            position_ = data_.size();
            return {};
        }
        std::string_view result = data_.substr(static_cast<size_t>(position_), static_cast<size_t>(count));
        position_ += count;
        return result;
    }

    void Seek(uint64_t position) { position_ = position; }
    void Skip(uint64_t count) { position_ = count > UINT64_MAX - position_ ? UINT64_MAX : position_ + count; }
    uint64_t Position() const { return position_; }
    uint64_t Left() const { return position_ < data_.size() ? data_.size() - position_ : 0; }
    uint64_t Size() const { return data_.size(); }
    bool AtEnd() const { return Left() == 0; }
    bool Short() const { return short_; }
    std::string_view Data() const { return data_; }

  private:
    uint64_t Take(unsigned count) {
        if (count > Left()) {
            short_ = true;
            position_ = data_.size();
            return 0;
        }
        uint64_t value = 0;
        for (unsigned i = 0; i < count; ++i) {
            value = value << 8 | static_cast<uint8_t>(data_[static_cast<size_t>(position_ + i)]);
        }
        position_ += count;
        return value;
    }

    std::string_view data_;
    uint64_t position_;
    bool short_ = false;
};

// A tag of four characters as U32() reads it: that of a font's table or feature, of a box, of an ICC profile.
constexpr uint32_t FourCharacterTag(const char (&text)[5]) {
    uint32_t tag = 0;
    for (int i = 0; i < 4; ++i) tag = tag << 8 | static_cast<uint8_t>(text[i]);
    return tag;
}

// Writes the low 1 to 4 bytes of a number over what stands at `position`.
inline void StoreBigEndian(std::string& target, size_t position, uint32_t value, unsigned bytes) {
    for (unsigned i = bytes; i-- > 0; value >>= 8) target[position + i] = static_cast<char>(value & 0xFF);
}
inline void AppendBigEndian(std::string& target, uint32_t value, unsigned bytes) {
    target.resize(target.size() + bytes);
    StoreBigEndian(target, target.size() - bytes, value, bytes);
}
inline void AppendLittleEndian(std::string& target, uint32_t value, unsigned bytes) {
    for (; bytes > 0; --bytes, value >>= 8) target += static_cast<char>(value & 0xFF);
}

}  // namespace base
