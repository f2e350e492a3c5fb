/*
 * Draws black-and-white pictures held as rows of whole bytes, eight pixels to a byte, with the
 * leftmost in the highest bit and a set bit for black. Combine clips one bitmap against another
 * and merges them byte by byte; Part is a Combine into a new bitmap. UnpackRow and PackRow go
 * between a row and one byte per pixel. Fill and PackRow clear the spare bits behind the last
 * column, and Combine leaves them alone.
 */
#include "engine/image/jbig2_bitmap.h"

#include <algorithm>
#include <cstring>

namespace tavro::jbig2 {
namespace {

// Works on eight pixels at once, even those that Combine must not change; its mask drops these
// afterwards.
uint8_t Apply(CombineOp op, uint8_t target, uint8_t source) {
    switch (op) {
        case CombineOp::Or:
            return target | source;
        case CombineOp::And:
            return target & source;
        case CombineOp::Xor:
            return target ^ source;
        case CombineOp::Xnor:
            return static_cast<uint8_t>(~(target ^ source));
        case CombineOp::Replace:
            break;
    }
    return source;
}

// The pixels of one row that lie under the bytes of another, `shift` bits further right there.
struct ShiftedRow {
    const uint8_t* row;
    int64_t rowBytes;
    int64_t firstByte;
    int shift;

    uint8_t At(int64_t index) const {
        const int64_t at = index + firstByte;
        const unsigned left = at >= 0 && at < rowBytes ? row[at] : 0;
        if (shift == 0) return static_cast<uint8_t>(left);
        const unsigned right = at + 1 >= 0 && at + 1 < rowBytes ? row[at + 1] : 0;
        return static_cast<uint8_t>((left << 8 | right) >> (8 - shift));
    }
};

}  // namespace

Bitmap::Bitmap(uint32_t width, uint32_t height, Budget& budget)
    : width_(width), height_(height), rowBytes_((size_t{width} + 7) / 8) {
    constexpr uint64_t kCostOfRow = 16;  // of a bitmap of a few columns it is more than that of its pixels
    // Paid before the memory is taken. 10 columns and 3 rows cost (16 + 16) * 3 = 96, and a bitmap
    // without rows pays for one.
    budget.Spend((rowBytes_ * 8 + kCostOfRow) * std::max<uint64_t>(height, 1));
    data_.resize(rowBytes_ * height);
}

void Bitmap::Fill(bool black) {
    std::fill(data_.begin(), data_.end(), black ? 0xFF : 0);
    if (!black || width_ % 8 == 0) return;
    // With 10 columns, 0xFF00 >> 2 ends in 0xC0: two black pixels and six clear spare bits.
    for (uint32_t y = 0; y < height_; ++y) Row(y)[rowBytes_ - 1] = static_cast<uint8_t>(0xFF00 >> (width_ % 8));
}

void Bitmap::Combine(const Bitmap& source, int64_t x, int64_t y, CombineOp op) {
    const int64_t left = std::max<int64_t>(x, 0), right = std::min<int64_t>(x + source.width_, width_);
    const int64_t top = std::max<int64_t>(y, 0), bottom = std::min<int64_t>(y + source.height_, height_);
    if (left >= right || top >= bottom) return;

    const int64_t firstByte = left / 8, lastByte = (right - 1) / 8;
    const uint8_t firstMask = static_cast<uint8_t>(0xFF >> (left % 8));
    const uint8_t lastMask = static_cast<uint8_t>(0xFF00 >> ((right - 1) % 8 + 1));
    // Where the byte of the target begins within the source's row, rounded down to a byte.
    const int64_t offset = firstByte * 8 - x;
    // Division rounds towards zero, so negative offsets are rounded down by hand: x = 3 gives
    // offset -3, byte -1 and shift 5.
    const int64_t sourceByte = offset >= 0 ? offset / 8 : -((7 - offset) / 8);
    for (int64_t row = top; row < bottom; ++row) {
        const ShiftedRow from{source.Row(static_cast<uint32_t>(row - y)), static_cast<int64_t>(source.rowBytes_),
                              sourceByte - firstByte, static_cast<int>(offset - sourceByte * 8)};
        uint8_t* target = Row(static_cast<uint32_t>(row));
        for (int64_t i = firstByte; i <= lastByte; ++i) {
            uint8_t mask = 0xFF;
            // One byte can hold both ends. For columns 3 to 5 the masks 0x1F and 0xFC leave 0x1C.
            if (i == firstByte) mask &= firstMask;
            if (i == lastByte) mask &= lastMask;
            target[i] = static_cast<uint8_t>((target[i] & ~mask) | (Apply(op, target[i], from.At(i)) & mask));
        }
    }
}

Bitmap Bitmap::Part(int64_t x, int64_t y, uint32_t width, uint32_t height, Budget& budget) const {
    Bitmap part(width, height, budget);
    part.Combine(*this, -x, -y, CombineOp::Replace);
    return part;
}

void Bitmap::UnpackRow(uint32_t y, uint8_t* pixels) const {
    const uint8_t* row = Row(y);
    for (uint32_t x = 0; x < width_; ++x) pixels[x] = row[x / 8] >> (7 - x % 8) & 1;
}

void Bitmap::PackRow(uint32_t y, const uint8_t* pixels) {
    uint8_t* row = Row(y);
    uint32_t x = 0;
    for (; x + 8 <= width_; x += 8) {
        // Gathers the lowest bit of eight bytes.
        uint64_t eight;
        std::memcpy(&eight, pixels + x, 8);
        // With the first pixel in the lowest byte, as on little-endian machines, the product moves
        // pixel i from bit 8i to bit 63 - i. No two partial products meet in a bit, so nothing
        // carries into the top byte.
        row[x / 8] = static_cast<uint8_t>((eight & 0x0101010101010101) * 0x8040201008040201 >> 56);
    }
    // The last byte is put together with OR, so old bits have to go first. Here the pixels must be
    // 0 or 1, as higher bits are not masked off.
    if (x < width_) row[x / 8] = 0;
    for (; x < width_; ++x) row[x / 8] = static_cast<uint8_t>(row[x / 8] | pixels[x] << (7 - x % 8));
}

}  // namespace tavro::jbig2
