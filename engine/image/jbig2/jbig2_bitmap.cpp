/*
 * Keeps packed black-and-white bitmaps and draws one onto another at any pixel offset, a byte at a
 * time. Combine cuts out the overlap, works out edge masks and one shift for the whole drawing,
 * and hands each row to the CombineRow made for its operator. New bitmaps start white and are paid
 * for from the budget before they take memory.
 */
#include "engine/image/jbig2/jbig2_bitmap.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <span>

#include "engine/image/coding/ccitt_fax.h"

namespace tavro::jbig2 {
namespace {

template <CombineOp kOp>
uint8_t Apply(uint8_t target, uint8_t source) {
    if (kOp == CombineOp::Or) return target | source;
    if (kOp == CombineOp::And) return target & source;
    if (kOp == CombineOp::Xor) return target ^ source;
    return kOp == CombineOp::Xnor ? static_cast<uint8_t>(~(target ^ source)) : source;
}

// Draws `count` bytes of the target, the first and the last as far as their masks go. The source's pixels for them
// start `shift` bits into its byte `start`; only the outer two bytes can reach beyond its row.
template <CombineOp kOp>
void CombineRow(uint8_t* __restrict target, int64_t count, uint8_t firstMask, uint8_t lastMask,
                std::span<const uint8_t> source, int64_t start, int shift) {
    // With shift 3 this takes the low five bits of `left`, then the high three of `right`.
    const auto joined = [shift](unsigned left, unsigned right) {
        return static_cast<uint8_t>((left << 8 | right) >> (8 - shift));
    };
    const auto drawEdge = [&](int64_t i, uint8_t mask) {
        const auto at = [&](int64_t byte) {
            return byte >= 0 && byte < std::ssize(source) ? source[static_cast<size_t>(byte)] : 0u;
        };
        const uint8_t drawn = Apply<kOp>(target[i], joined(at(start + i), at(start + i + 1)));
        target[i] = static_cast<uint8_t>((target[i] & ~mask) | (drawn & mask));
    };
    // Both ends lie in one byte: pixels 2 to 4 give 0x3F & 0xF8 = 0x38. Drawing it twice would
    // flip Xor pixels back.
    if (count == 1) return drawEdge(0, firstMask & lastMask);
    drawEdge(0, firstMask);
    const uint8_t* bytes = source.data();
    for (int64_t i = 1; i < count - 1; ++i)
        target[i] = Apply<kOp>(target[i], joined(bytes[start + i], bytes[start + i + 1]));
    drawEdge(count - 1, lastMask);
}

}  // namespace

Bitmap::Bitmap(uint32_t width, uint32_t height, Budget& budget)
    : width_(width), height_(height), rowBytes_((size_t{width} + 7) / 8) {
    // An empty side counts as 1, so a bitmap without pixels passes the check.
    if (!IsBilevelSizePossible(std::max(width, 1u), std::max(height, 1u))) throw Damage();
    constexpr uint64_t kCostOfRow = 16;  // of a bitmap of a few columns it is more than that of its pixels
    budget.Spend((rowBytes_ * 8 + kCostOfRow) * std::max<uint64_t>(height, 1));
    data_.resize(rowBytes_ * height);
}

void Bitmap::Fill(bool black) {
    std::fill(data_.begin(), data_.end(), black ? 0xFF : 0);
    if (!black || width_ % 8 == 0) return;
    // Width 10 leaves two pixels in the last byte: 0xFF00 >> 2, cut to a byte, is 0xC0.
    for (uint32_t y = 0; y < height_; ++y) Row(y)[rowBytes_ - 1] = static_cast<uint8_t>(0xFF00 >> (width_ % 8));
}

void Bitmap::Combine(const Bitmap& source, int64_t x, int64_t y, CombineOp op) {
    const int64_t left = std::max<int64_t>(x, 0), right = std::min<int64_t>(x + source.width_, width_);
    const int64_t top = std::max<int64_t>(y, 0), bottom = std::min<int64_t>(y + source.height_, height_);
    if (left >= right || top >= bottom) return;

    const int64_t firstByte = left / 8, lastByte = (right - 1) / 8;
    // Left 3 gives 0x1F and right 13 gives a lastMask of 0xF8, so pixels 3 to 12 change.
    const uint8_t firstMask = static_cast<uint8_t>(0xFF >> (left % 8));
    const uint8_t lastMask = static_cast<uint8_t>(0xFF00 >> ((right - 1) % 8 + 1));
    // Where the byte of the target begins within the source's row, rounded down to a byte.
    const int64_t offset = firstByte * 8 - x;
    // Plain division would round a negative offset towards zero. For x = 3 the offset is -3, which
    // gives byte -1 and shift 5; byte -1 reads as white.
    const int64_t sourceByte = offset >= 0 ? offset / 8 : -((7 - offset) / 8);
    using enum CombineOp;
    // Indexed by the operator's value, so the order has to match CombineOp.
    constexpr std::array kByOp = {CombineRow<Or>, CombineRow<And>, CombineRow<Xor>, CombineRow<Xnor>,
                                  CombineRow<Replace>};
    for (int64_t row = top; row < bottom; ++row) {
        kByOp[static_cast<size_t>(op)](Row(static_cast<uint32_t>(row)) + firstByte, lastByte - firstByte + 1, firstMask,
                                       lastMask, {source.Row(static_cast<uint32_t>(row - y)), source.rowBytes_},
                                       sourceByte, static_cast<int>(offset - sourceByte * 8));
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
        // On a little-endian machine pixel k sits at bit 8k, and the factor lifts it to bit 63 -
        // k: the first pixel becomes the highest bit.
        row[x / 8] = static_cast<uint8_t>((eight & 0x0101010101010101) * 0x8040201008040201 >> 56);
    }
    // The remaining pixels are ORed in, so the byte has to start at 0. They must be 0 or 1, as
    // nothing masks them here.
    if (x < width_) row[x / 8] = 0;
    for (; x < width_; ++x) row[x / 8] = static_cast<uint8_t>(row[x / 8] | pixels[x] << (7 - x % 8));
}

}  // namespace tavro::jbig2
