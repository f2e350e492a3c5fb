/*
 * Turns a Windows bitmap in memory into rows of 8-bit red, green and blue, the top row first.
 * Decode reads the header into members, checks the sizes, makes room in the image and then hands
 * over to the routine for the pixel depth. Those routines take no sizes of their own: they rely on
 * the offset, depth and compression set before, so Decode has to finish its checks first. Rows are
 * found through FileRow and OutputRow, which hide padding and row direction, while run-length data
 * is read as one stream.
 */
#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "engine/image/files/image_formats.h"
#include "engine/image/unpack_samples.h"
#include "platform/base/jpeg.h"

namespace tavro {
namespace {

constexpr int kRle8 = 1, kRle4 = 2, kBitFields = 3, kAlphaBitFields = 6;
constexpr uint64_t kFileHeader = 14;

// Little-endian numbers; 0 past the end.
class Fields {
  public:
    explicit Fields(std::string_view data) : data_(data) {}
    uint32_t U8(uint64_t at) const { return at < data_.size() ? static_cast<uint8_t>(data_[at]) : 0; }
    uint32_t U16(uint64_t at) const { return U8(at) | U8(at + 1) << 8; }
    uint32_t U32(uint64_t at) const { return U16(at) | U16(at + 2) << 16; }

  private:
    std::string_view data_;
};

// The bits under a mask as 8 bits.
uint8_t ScaleMaskedChannel(uint32_t word, uint32_t mask) {
    // Has to come first: a zero mask has 32 trailing zeros, and shifting a 32-bit number by 32 is
    // undefined.
    if (mask == 0) return 0;
    // The span from the lowest to the highest set bit, so 0x03E0 gives 10 - 5 = 5 bits.
    const int bits = static_cast<int>(std::bit_width(mask)) - std::countr_zero(mask);
    const uint32_t value = (word & mask) >> std::countr_zero(mask);
    if (bits >= 8) return static_cast<uint8_t>(value >> (bits - 8));
    // The high bits are repeated below so that the largest value becomes 255: with 5 bits, 31
    // gives 31 << 3 | 31 >> 2 = 248 | 7.
    return static_cast<uint8_t>(bits >= 4 ? value << (8 - bits) | value >> (2 * bits - 8) : value << (8 - bits));
}

class BmpDecoder {
  public:
    BmpDecoder(std::string_view data, ImageData& image) : data_(data), fields_(data), image_(image) {}

    bool Decode() {
        const uint32_t headerSize = fields_.U32(14);
        const int32_t height = static_cast<int32_t>(fields_.U32(22));
        // The oldest headers, of 12 bytes, have other fields.
        if (data_.size() < 54 || headerSize < 40) return false;
        // A negative height means that the file's first row is the top one; otherwise rows are
        // stored from the bottom up.
        isTopDown_ = height < 0;
        start_ = fields_.U32(10);
        bits_ = static_cast<int>(fields_.U16(28));
        compression_ = static_cast<int>(fields_.U32(30));
        isPacked_ = (bits_ == 8 && compression_ == kRle8) || (bits_ == 4 && compression_ == kRle4);
        // Widened to 64 bits before abs, as the lowest 32-bit number has no positive counterpart.
        const int64_t width = static_cast<int32_t>(fields_.U32(18)), rows = std::abs(int64_t{height});
        // Before room is made: the rows have to be there, as far as they have a size of their own.
        const int64_t left = static_cast<int64_t>(data_.size()) - static_cast<int64_t>(start_);
        // File rows are padded to 4 bytes: 5 pixels of 24 bits need (120 + 31) / 32 * 4 = 16.
        // Dividing what is left by the rows avoids a large product, and the tests before it keep
        // the divisor above 0. Packed rows have no fixed size, so DecodeRuns checks its bounds as
        // it goes.
        if (width < 1 || rows < 1 || (!isPacked_ && (width * bits_ + 31) / 32 * 4 > left / rows)) return false;
        if (bits_ != 1 && bits_ != 4 && bits_ != 8 && bits_ != 16 && bits_ != 24 && bits_ != 32) return false;
        if (width * rows > static_cast<int64_t>(base::kMaxPicturePixels) || !PrepareImage(image_, width, rows, 3))
            return false;
        image_.dpiX = DpiFromMetre(fields_.U32(38));
        image_.dpiY = DpiFromMetre(fields_.U32(42));
        // The colour table follows the header, whose size varies, so its place is computed and not
        // fixed at 54.
        if (bits_ <= 8) return DecodeIndexed(kFileHeader + headerSize);
        if (bits_ == 24) {
            DecodeTrueColor();
        } else {
            // The usual layouts, 5 bits per colour or 8 bits per colour, which DecodeMasked
            // replaces when the file brings masks.
            bits_ == 16 ? DecodeMasked({0x7C00, 0x03E0, 0x001F}) : DecodeMasked({0xFF0000, 0xFF00, 0xFF});
        }
        return true;
    }

  private:
    uint64_t Width() const { return static_cast<uint64_t>(image_.width); }
    uint64_t Height() const { return static_cast<uint64_t>(image_.height); }
    uint64_t RowBytes() const { return (Width() * static_cast<uint64_t>(bits_) + 31) / 32 * 4; }
    // Does no check of its own: the row has to lie in the file, which Decode has made sure of for
    // data that is not packed.
    const uint8_t* FileRow(uint64_t row) const {
        return reinterpret_cast<const uint8_t*>(data_.data()) + start_ + row * RowBytes();
    }
    // In a picture of 10 rows stored from the bottom up, file row 0 goes to output row 9.
    uint8_t* OutputRow(uint64_t fileRow) const {
        return image_.pixels.data() + 3 * Width() * (isTopDown_ ? fileRow : Height() - 1 - fileRow);
    }

    bool DecodeIndexed(uint64_t tableStart) {
        const uint64_t most = uint64_t{1} << bits_;
        uint64_t colors = fields_.U32(46);
        // Without a stated count, the gap before the pixels tells it: pixels at 1078 and a table
        // at 54 give 1024 / 4 = 256 colours.
        if (colors == 0 && start_ > tableStart) colors = (start_ - tableStart) / 4;
        if (colors == 0 || colors > most) colors = most;
        // Entries cut off by the end of the file do not count; with none left there is nothing to
        // show.
        colors = std::min(colors, data_.size() > tableStart ? (data_.size() - tableStart) / 4 : 0);
        if (colors == 0) return false;

        // An index that the table does not have looks like the first one.
        for (uint64_t i = 0; i < 256; ++i) {
            const uint64_t entry = tableStart + 4 * (i < colors ? i : 0);
            // An entry holds blue, green, red and a fourth byte that is skipped; reading backwards
            // from entry + 2 gives red first.
            for (uint64_t j = 0; j < 3; ++j) colors_[i][j] = static_cast<uint8_t>(fields_.U8(entry + 2 - j));
        }
        isPacked_ ? DecodeRuns() : DecodeIndices();
        return true;
    }

    void DecodeIndices() const {
        std::vector<uint8_t> indices(Width() + kUnpackSlack);
        for (uint64_t row = 0; row < Height(); ++row) {
            UnpackSamples(FileRow(row), bits_, Width(), indices.data());
            uint8_t* out = OutputRow(row);
            for (uint64_t x = 0; x < Width(); ++x) std::memcpy(out + 3 * x, colors_[indices[x]].data(), 3);
        }
    }

    // What the runs do not reach has the first colour.
    void DecodeRuns() const {
        for (size_t i = 0; i < image_.pixels.size(); i += 3) std::memcpy(&image_.pixels[i], colors_[0].data(), 3);
        uint64_t x = 0, y = 0;
        // Moves x on even when nothing is drawn, so a run that is too long is cut at the right
        // edge and does not wrap into the next row.
        const auto put = [&](uint32_t index) {
            if (x < Width() && y < Height()) std::memcpy(OutputRow(y) + 3 * x, colors_[index].data(), 3);
            ++x;
        };
        for (uint64_t at = start_; at + 1 < data_.size() && y < Height();) {
            const uint32_t count = fields_.U8(at), value = fields_.U8(at + 1);
            at += 2;
            if (count > 0) {
                // In 4-bit data the two halves of the byte take turns: count 3 with value 0x12
                // draws 1, 2, 1.
                for (uint32_t i = 0; i < count; ++i) put(Index(value, i));
            } else if (value == 0) {
                // A count of 0 is an escape: 0 ends the row, 1 ends the picture, 2 moves the
                // position right and on by rows, and a larger value announces that many literal
                // indices.
                x = 0;
                ++y;
            } else if (value == 1) {
                return;
            } else if (value == 2) {
                x += fields_.U8(at);
                y += fields_.U8(at + 1);
                at += 2;
            } else {
                const uint32_t perByte = compression_ == kRle4 ? 2 : 1;
                // Checked once for the whole literal run; one that is cut off is not drawn at all.
                if (at + (value + perByte - 1) / perByte > data_.size()) return;
                for (uint32_t i = 0; i < value; ++i) put(Index(fields_.U8(at + i / perByte), i));
                // Literal runs are padded to an even number of bytes: 5 indices of 4 bits take 3
                // bytes, and 4 are skipped.
                at += ((value + perByte - 1) / perByte + 1) / 2 * 2;
            }
        }
    }
    uint32_t Index(uint32_t value, uint32_t place) const {
        // The high half of a byte is the left pixel.
        return compression_ == kRle4 ? (place % 2 == 0 ? value >> 4 : value & 15) : value;
    }

    // Pixels of 16 and 32 bits, whose red, green and blue may lie anywhere in them.
    void DecodeMasked(std::array<uint32_t, 3> masks) const {
        // The masks stand right after the first 40 bytes of the header, at 14 + 40 = 54.
        const std::array<uint32_t, 3> own = {fields_.U32(54), fields_.U32(58), fields_.U32(62)};
        const bool hasOwn = compression_ == kBitFields || compression_ == kAlphaBitFields;
        // Masks that are all 0 would make the picture black, so the usual ones stay.
        if (hasOwn && (own[0] | own[1] | own[2])) masks = own;
        const uint64_t step = static_cast<uint64_t>(bits_ / 8);
        for (uint64_t row = 0; row < Height(); ++row) {
            const uint8_t* in = FileRow(row);
            uint8_t* out = OutputRow(row);
            for (uint64_t x = 0; x < Width(); ++x, in += step) {
                uint32_t word = 0;
                // Put together byte by byte, lowest first, which needs neither alignment nor a
                // certain byte order of the machine.
                for (uint64_t i = 0; i < step; ++i) word |= static_cast<uint32_t>(in[i]) << 8 * i;
                for (const uint32_t mask : masks) *out++ = ScaleMaskedChannel(word, mask);
            }
        }
    }

    void DecodeTrueColor() const {
        for (uint64_t row = 0; row < Height(); ++row) {
            const uint8_t* in = FileRow(row);
            uint8_t* out = OutputRow(row);
            for (uint64_t x = 0; x < Width(); ++x, in += 3, out += 3) {
                out[0] = in[2];
                out[1] = in[1];
                out[2] = in[0];
            }
        }
    }

    // Only a view: the bytes have to outlive the decoder.
    const std::string_view data_;
    const Fields fields_;
    ImageData& image_;
    bool isTopDown_ = false;
    uint64_t start_ = 0;
    int bits_ = 0;
    int compression_ = 0;
    bool isPacked_ = false;  // in runs
    std::array<std::array<uint8_t, 3>, 256> colors_{};
};

}  // namespace

bool DecodeBmp(std::string_view data, ImageData& image) {
    return BmpDecoder(data, image).Decode();
}

}  // namespace tavro
