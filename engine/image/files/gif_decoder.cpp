/*
 * Decodes one chosen frame of a GIF into RGB, with an alpha plane when a transparent index is set.
 * GifDecoder walks through the blocks with a single position, passes over images until the wanted
 * one, and joins that image's sub-blocks into one string of codes. GifLzw expands them to colour
 * indices, which are then looked up in the local or global table and put into row order. The
 * result is the frame's own rectangle: its position on the screen is skipped, and earlier frames
 * are not drawn beneath it.
 */
#include <algorithm>
#include <array>
#include <vector>

#include "engine/image/files/image_formats.h"
#include "platform/base/jpeg.h"

namespace tavro {
namespace {

// Codes have at most 12 bits. As no code reaches 4096, the number also stands for "no previous
// code".
constexpr size_t kMaxCodes = 4096;

// Codes of growing width, the lowest bit first, each standing for a string of indices.
class GifLzw {
  public:
    GifLzw(std::string_view data, int rootBits) : data_(data), rootBits_(rootBits) {
        // Codes below the clear code stand for themselves; entries from clear + 2 on are
        // overwritten before they are used.
        for (size_t i = 0; i < kMaxCodes; ++i) strings_[i] = {0, static_cast<uint8_t>(i), static_cast<uint8_t>(i), 1};
    }

    // False when the data ends before all indices are there.
    bool DecodeGifLzw(std::vector<uint8_t>& indices) {
        const uint32_t clear = 1u << rootBits_, end = clear + 1;
        // With 8 root bits, clear is 256, end is 257, the first new string gets 258 and codes
        // start with 9 bits.
        uint32_t next = end + 1, previous = kMaxCodes;
        int width = rootBits_ + 1;
        // Stops as soon as the picture is full, so an end code after the last index is not needed.
        for (size_t at = 0; at < indices.size();) {
            uint32_t code = 0;
            if (!ReadCode(width, code) || code == end) return false;
            if (code == clear) {
                next = end + 1;
                width = rootBits_ + 1;
                previous = kMaxCodes;
                continue;
            }
            // After a clear there is no string to extend, so the first code has to be a plain
            // index.
            if (previous == kMaxCodes && code > clear) return false;
            // A full table stays as it is, with codes of 12 bits, until a clear code comes.
            if (previous != kMaxCodes && next < kMaxCodes) {
                // The string before, with the first index of this one, or its own first when this one is just being
                // made.
                const uint8_t last = strings_[code < next ? code : previous].first;
                strings_[next] = {static_cast<uint16_t>(previous), strings_[previous].first, last,
                                  static_cast<uint16_t>(strings_[previous].length + 1)};
                // A code beyond the one just made is taken for that one.
                code = std::min(code, next);
                ++next;
                // Once 511 is assigned, next is 512 and the following code has 10 bits. The width
                // has to change at exactly this point, or the codes after it are read out of step.
                if (next == 1u << width && width < 12) ++width;
            }
            if (code >= next) return false;
            at += Write(code, indices, at);
            previous = code;
        }
        return true;
    }

  private:
    // A string is its prefix's string plus one last index. The first index is kept too, so that a
    // new entry need not walk the chain to find it.
    struct String {
        uint16_t prefix;
        uint8_t first, last;
        uint16_t length;
    };

    bool ReadCode(int width, uint32_t& code) {
        // At most 11 bits are held when a byte is added, so 32 bits are ample.
        for (; held_ < width; held_ += 8) {
            if (at_ == data_.size()) return false;
            bits_ |= static_cast<uint32_t>(static_cast<uint8_t>(data_[at_++])) << held_;
        }
        code = bits_ & ((1u << width) - 1);
        bits_ >>= width;
        held_ -= width;
        return true;
    }

    // Writes a string from its end, as the strings are chained; what goes past the picture is dropped.
    size_t Write(uint32_t code, std::vector<uint8_t>& indices, size_t at) const {
        const size_t length = strings_[code].length;
        for (size_t place = at + length; place-- > at; code = strings_[code].prefix) {
            if (place < indices.size()) indices[place] = strings_[code].last;
        }
        return length;
    }

    const std::string_view data_;
    const int rootBits_;
    size_t at_ = 0;
    uint32_t bits_ = 0;
    int held_ = 0;
    std::array<String, kMaxCodes> strings_;
};

class GifDecoder {
  public:
    GifDecoder(std::string_view data, ImageData& image) : data_(data), image_(image) {}

    bool Decode(int32_t frame) {
        if (data_.size() < 13 || !(data_.starts_with("GIF87a") || data_.starts_with("GIF89a"))) return false;
        at_ = 6;
        if (U16() == 0 || U16() == 0) return false;
        const int packed = U8();
        // Passes over the background colour and the aspect ratio, to the end of the 13-byte
        // header.
        at_ = 13;
        const std::string_view global = ReadColors(packed);
        int transparent = -1;
        while (at_ < data_.size()) {
            const int kind = U8();
            if (kind == 0x21) {
                if (U8() == 0xF9) transparent = ReadControl(transparent);
                // Takes the rest of the extension, whatever its kind, so that the position stands
                // at the next block.
                ReadGifSubBlocks();
            } else if (kind == 0x2C) {
                // Frame 2 passes over two images and decodes the third; 0 or less gives the first.
                if (frame-- <= 0) return DecodeImage(global, transparent);
                SkipImage();
                // A transparent index holds for one image, so it must not reach the next.
                transparent = -1;
            } else {
                // The trailer ends up here as well, so asking for a frame past the last one fails.
                return false;
            }
        }
        return false;
    }

  private:
    // The 0 past the end also ends a list of sub-blocks, so cut-off data cannot keep
    // ReadGifSubBlocks going.
    int U8() { return at_ < data_.size() ? static_cast<uint8_t>(data_[at_++]) : 0; }
    int U16() {
        // Read in a statement of its own, as the operands of | have no fixed order.
        const int low = U8();
        return low | U8() << 8;
    }
    std::string_view Take(size_t count) {
        const std::string_view taken = data_.substr(std::min(at_, data_.size()), count);
        at_ += taken.size();
        return taken;
    }
    // The low three bits give the size: 7 means 2 << 7 = 256 colours, or 768 bytes.
    std::string_view ReadColors(int packed) { return packed & 0x80 ? Take(3 * (size_t{2} << (packed & 7))) : ""; }

    // Leaves the block's terminator, which reads like an empty list of sub-blocks.
    int ReadControl(int transparent) {
        const std::string_view block = Take(static_cast<size_t>(U8()));
        return block.size() >= 4 && block[0] & 1 ? static_cast<uint8_t>(block[3]) : transparent;
    }

    std::string ReadGifSubBlocks() {
        // Codes run across the borders of sub-blocks, so the pieces are joined before decoding.
        std::string blocks;
        while (const int size = U8()) blocks += Take(static_cast<size_t>(size));
        return blocks;
    }

    void SkipImage() {
        Take(8);
        ReadColors(U8());
        U8();
        ReadGifSubBlocks();
    }

    bool DecodeImage(std::string_view global, int transparent) {
        // The position on the screen, which is not used.
        Take(4);
        const int width = U16(), height = U16(), packed = U8();
        const std::string_view local = ReadColors(packed);
        const std::string_view colors = local.empty() ? global : local;
        const int rootBits = U8();
        const std::string codes = ReadGifSubBlocks();
        // No code stands for more indices than there are codes.
        const bool canSuffice =
            static_cast<uint64_t>(width) * static_cast<uint64_t>(height) <= codes.size() * kMaxCodes;
        if (colors.empty() || rootBits < 2 || rootBits > 8 || !canSuffice) return false;

        const size_t columns = static_cast<size_t>(width), rows = static_cast<size_t>(height);
        if (columns * rows > base::kMaxPictureBytes / 3) return false;
        std::vector<uint8_t> indices(columns * rows);
        // The codes are expanded before the image is touched, so broken data leaves it as it was.
        if (!GifLzw(codes, rootBits).DecodeGifLzw(indices) || !PrepareImage(image_, width, height, 3)) return false;
        image_.hasAlpha = transparent >= 0;
        if (image_.hasAlpha) image_.alpha.resize(indices.size());

        const uint8_t* index = indices.data();
        // Indices come in the order of the file; only the output row jumps when the image is
        // interlaced.
        for (const size_t y : RowOrder(rows, packed & 0x40)) {
            uint8_t* out = &image_.pixels[3 * y * columns];
            for (size_t x = 0; x < columns; ++x, ++index, out += 3) {
                const size_t entry = 3 * size_t{*index};
                // An index beyond the table writes nothing, and the pixel keeps its value from
                // PrepareImage.
                for (size_t i = 0; i < 3 && entry + 2 < colors.size(); ++i)
                    out[i] = static_cast<uint8_t>(colors[entry + i]);
                if (image_.hasAlpha) image_.alpha[y * columns + x] = *index == transparent ? 0 : 255;
            }
        }
        return true;
    }

    static std::vector<size_t> RowOrder(size_t rows, bool isInterlaced) {
        // First row and step of each pass: 10 rows come as 0, 8, 4, 2, 6, 1, 3, 5, 7, 9.
        constexpr size_t kPasses[4][2] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
        std::vector<size_t> order;
        for (const auto& [start, step] : kPasses) {
            if (!isInterlaced) break;
            for (size_t y = start; y < rows; y += step) order.push_back(y);
        }
        for (size_t y = 0; !isInterlaced && y < rows; ++y) order.push_back(y);
        return order;
    }

    const std::string_view data_;
    size_t at_ = 0;
    ImageData& image_;
};

}  // namespace

bool DecodeGif(std::string_view data, ImageData& image, int32_t frame) {
    return GifDecoder(data, image).Decode(frame);
}

}  // namespace tavro
