#include "engine/image/jpx/jpx_block.h"

#include <algorithm>
#include <array>
#include <bit>

#include "engine/image/coding/mq_decoder.h"

namespace tavro {
namespace {

// A block is coded in stripes of four rows, column by column. One word holds all that a column of a stripe needs to
// know, with three bits to a row. A sample's "place" is three times its row.
//   from bit 0   which samples are significant in the column and both its neighbours, in the stripe's rows and the one
//                above and below: the nine around a sample start at its place
//   from bit 18  their signs, in the same order
//   bit 36 + place  the sample had its bit in this plane's first pass
//   bit 37 + place  it has been refined before
constexpr int kSignBits = 18, kVisitedBits = 36, kRefinedBits = 37;
constexpr uint64_t kAllPlaces = 0b001'001'001'001;

constexpr int kSelf = 4;  // the middle of the nine
constexpr uint64_t kOthers = 0x1FF & ~(1 << kSelf);
constexpr uint64_t kStraight = 0b010'101'010;

constexpr size_t kFirstSignContext = 9, kFirstRefineContext = 14, kRunContext = 17, kUniformContext = 18;
constexpr size_t kContexts = 19;

using ZeroContexts = std::array<uint8_t, 512>;

// The context in which a sample becomes significant, by its neighbours.
constexpr ZeroContexts MakeZeroContexts(JpxOrientation orientation) {
    ZeroContexts contexts{};
    for (uint32_t around = 0; around < contexts.size(); ++around) {
        const auto is = [around](int bit) { return static_cast<int>(around >> bit & 1); };
        int across = is(3) + is(5), down = is(1) + is(7);
        const int diagonal = is(0) + is(2) + is(6) + is(8);
        if (orientation == JpxOrientation::HighLow) std::swap(across, down);
        int context = 0;
        if (orientation == JpxOrientation::HighHigh) {
            const int straight = std::min(across + down, 2);
            context = diagonal >= 3 ? 8 : diagonal == 2 ? 6 + std::min(straight, 1) : 3 * diagonal + straight;
        } else if (across > 0) {
            context = across == 2 ? 8 : down > 0 ? 7 : diagonal > 0 ? 6 : 5;
        } else {
            context = down > 0 ? 2 + down : std::min(diagonal, 2);
        }
        contexts[around] = static_cast<uint8_t>(context);
    }
    return contexts;
}

constexpr ZeroContexts kZeroContexts[] = {
    MakeZeroContexts(JpxOrientation::LowLow), MakeZeroContexts(JpxOrientation::HighLow),
    MakeZeroContexts(JpxOrientation::LowHigh), MakeZeroContexts(JpxOrientation::HighHigh)};

// The context of a sign and, in bit 7, whether it is coded the other way round. The index has two bits for each of the
// neighbours above, left, right and below: its sign, then its significance.
constexpr auto kSignContexts = [] {
    std::array<uint8_t, 256> contexts{};
    for (uint32_t index = 0; index < contexts.size(); ++index) {
        const auto side = [index](int bit) { return index >> 2 * bit & 2 ? (index >> 2 * bit & 1 ? -1 : 1) : 0; };
        const int down = std::clamp(side(0) + side(3), -1, 1);
        const int across = std::clamp(side(1) + side(2), -1, 1);
        const int sum = 3 * across + down;
        contexts[index] =
            static_cast<uint8_t>((sum < 0 ? 128 : 0) + kFirstSignContext +
                                 static_cast<size_t>(across == 0 ? (down != 0 ? 1 : 0) : 3 + across * down));
    }
    return contexts;
}();

void ResetContexts(MqContext* contexts) {
    std::fill_n(contexts, kContexts, 0);
    contexts[0] = MakeMqContext(4);
    contexts[kRunContext] = MakeMqContext(3);
    contexts[kUniformContext] = MakeMqContext(46);
}

struct CodedBits {
    [[gnu::always_inline]] uint32_t Read(size_t context) { return decoder.DecodeUncertain(contexts[context]); }
    [[gnu::always_inline]] uint32_t ReadLikely(size_t context) { return decoder.Decode(contexts[context]); }
    [[gnu::always_inline]] uint32_t ReadSign(uint8_t context) { return Read(context & 127) ^ context >> 7; }

    MqDecoder decoder;
    MqContext* contexts;
};

// Passes that bypass the arithmetic coder: plain bits, with a 0 stuffed in behind each FF.
class RawBits {
  public:
    explicit RawBits(std::string_view data) : data_(data) {}
    uint32_t Read(size_t) {
        if (left_ == 0) {
            left_ = byte_ == 0xFF ? 7 : 8;
            byte_ = next_ < data_.size() ? static_cast<uint8_t>(data_[next_++]) : 0xFF;
        }
        return byte_ >> --left_ & 1;
    }
    uint32_t ReadSign(uint8_t) { return Read(0); }

  private:
    std::string_view data_;
    size_t next_ = 0;
    uint32_t byte_ = 0;
    int left_ = 0;
};

// The samples that a pass has to code in a column are found all at once, as a set of places: asking row by row costs
// more in wrongly guessed branches than the decoding itself. The passes take everything by value, so that it stays in
// registers.
struct Passes {
    uint64_t* columns;  // of the first stripe; there is a spare one on every side
    int32_t* values;
    uint32_t width, height;
    size_t placeStride;  // a third of the way from one row of values to the next
    const uint8_t* zeroContexts;
    bool isCausal;

    size_t Stride() const { return size_t{width} + 2; }
    uint64_t* Columns(uint32_t y) const { return columns + y / 4 * Stride(); }
    int32_t* Values(uint32_t y) const { return values + 3 * placeStride * y; }
    uint64_t Places(uint32_t y) const { return kAllPlaces >> 3 * (4 - std::min(4u, height - y)); }
    uint8_t ZeroContext(uint64_t word, int place) const { return zeroContexts[word >> place & 0x1FF]; }

    // `word` stands for *column while that is being worked on.
    template <class Bits>
    [[gnu::always_inline]] void BecomeSignificant(Bits& bits, uint64_t& word, uint64_t* column, int32_t* value,
                                                  int place, int plane) const {
        const uint64_t around = word >> place;
        const uint32_t sign =
            bits.ReadSign(kSignContexts[(around & kStraight) | (around >> kSignBits & kStraight) >> 1]);
        value[static_cast<size_t>(place) * placeStride] = (3 << plane) * (1 - 2 * static_cast<int32_t>(sign));

        const uint64_t mark = 1 | uint64_t{sign} << kSignBits;
        column[-1] |= mark << (place + kSelf + 1);
        word |= mark << (place + kSelf);
        column[1] |= mark << (place + kSelf - 1);
        // The stripe above sees the first row as its last, and the one below sees the last row as its first.
        static constexpr uint64_t kSeenAs[2][10] = {{1 << 15, 0, 0, 0, 0, 0, 0, 0, 0, 1},
                                                    {0, 0, 0, 0, 0, 0, 0, 0, 0, 1}};
        const uint64_t seen = mark * kSeenAs[isCausal][place];
        uint64_t* other = column - Stride() + 2 * Stride() * static_cast<size_t>(place >> 3);
        other[-1] |= seen << 2;
        other[0] |= seen << 1;
        other[1] |= seen;
    }
};

template <class Bits>
[[gnu::noinline]] Bits SignificancePass(const Passes block, const Bits start, int plane) {
    Bits bits = start;
    for (uint32_t y = 0; y < block.height; y += 4) {
        const uint64_t places = block.Places(y);
        int32_t* value = block.Values(y);
        for (uint64_t *column = block.Columns(y), *end = column + block.width; column < end; ++column, ++value) {
            uint64_t word = *column;
            const uint64_t inRow = word | word >> 1 | word >> 2;
            const uint64_t open = places & ~(word >> kSelf);
            uint64_t left = open & (inRow | inRow >> 3 | inRow >> 6);
            if (left == 0) continue;
            do {
                const int place = std::countr_zero(left);
                left &= left - 1;
                word |= uint64_t{1} << (kVisitedBits + place);
                if (!bits.Read(block.ZeroContext(word, place))) continue;
                block.BecomeSignificant(bits, word, column, value, place, plane);
                left |= open & uint64_t{8} << place;
            } while (left != 0);
            *column = word;
        }
    }
    return bits;
}

template <class Bits>
[[gnu::noinline]] Bits RefinementPass(const Passes block, const Bits start, int plane) {
    Bits bits = start;
    const int32_t half = 1 << plane;
    for (uint32_t y = 0; y < block.height; y += 4) {
        int32_t* value = block.Values(y);
        for (uint64_t *column = block.Columns(y), *end = column + block.width; column < end; ++column, ++value) {
            const uint64_t word = *column;
            uint64_t left = kAllPlaces & word >> kSelf & ~(word >> kVisitedBits);
            if (left == 0) continue;
            *column = word | left << kRefinedBits;
            do {
                const int place = std::countr_zero(left);
                left &= left - 1;
                const uint64_t around = word >> place;
                const uint64_t wasRefined = around >> kRefinedBits & 1;
                const uint64_t context = kFirstRefineContext + wasRefined + (wasRefined | ((around & kOthers) != 0));
                const uint64_t rises = bits.Read(context) ^ (around >> (kSignBits + kSelf) & 1);
                value[static_cast<size_t>(place) * block.placeStride] += (2 * static_cast<int32_t>(rises) - 1) * half;
            } while (left != 0);
        }
    }
    return bits;
}

[[gnu::noinline]] CodedBits CleanupPass(const Passes block, const CodedBits start, int plane) {
    CodedBits bits = start;
    for (uint32_t y = 0; y < block.height; y += 4) {
        const uint64_t places = block.Places(y);
        int32_t* value = block.Values(y);
        for (uint64_t *column = block.Columns(y), *end = column + block.width; column < end; ++column, ++value) {
            uint64_t word = *column;
            uint64_t left = places & ~(word >> kSelf | word >> kVisitedBits);
            if (word == 0 && places == kAllPlaces) {
                if (!bits.ReadLikely(kRunContext)) continue;
                const uint32_t high = bits.Read(kUniformContext);
                const int place = 3 * static_cast<int>(high << 1 | bits.Read(kUniformContext));
                block.BecomeSignificant(bits, word, column, value, place, plane);
                left &= kAllPlaces << (place + 3);
            }
            for (; left != 0; left &= left - 1) {
                const int place = std::countr_zero(left);
                if (bits.ReadLikely(block.ZeroContext(word, place))) {
                    block.BecomeSignificant(bits, word, column, value, place, plane);
                }
            }
            *column = word & ~(kAllPlaces << kVisitedBits);
        }
    }
    return bits;
}

}  // namespace

void JpxBlockDecoder::DecodeCodeBlock(std::string_view data, const std::vector<JpxSegment>& segments,
                                      const JpxBlockCoding& block) {
    const size_t stride = size_t{block.width} + 2;
    valueStride_ = stride / 3 * 3;
    columns_.assign(stride * ((block.height + 3) / 4 + 2), 0);
    values_.assign(valueStride_ * block.height, 0);
    if (block.bitPlanes < 1 || block.bitPlanes > kMaxBitPlanes) return;
    const Passes passes{&columns_[stride + 1],
                        values_.data(),
                        block.width,
                        block.height,
                        valueStride_ / 3,
                        kZeroContexts[static_cast<size_t>(block.orientation)].data(),
                        (block.style & JpxBlockStyle::kCausal) != 0};

    MqContext contexts[kContexts];
    ResetContexts(contexts);
    int pass = 2;  // 0 significance, 1 refinement, 2 cleanup: the top plane has only that
    int plane = block.bitPlanes - 1;
    for (const JpxSegment& segment : segments) {
        // The four top planes are never plain.
        const bool isRaw = block.style & JpxBlockStyle::kBypass && pass < 2 && plane < block.bitPlanes - 4;
        const std::string_view bytes = data.substr(segment.start, segment.length);
        RawBits raw(bytes);
        CodedBits coded{MqDecoder(bytes), contexts};
        for (int i = 0; i < segment.passes && plane >= 0; ++i) {
            if (pass == 2) {
                coded = CleanupPass(passes, coded, plane);
                if (block.style & JpxBlockStyle::kSegmentSymbols) {
                    for (int bit = 0; bit < 4; ++bit) coded.Read(kUniformContext);
                }
            } else if (isRaw) {
                raw = pass == 0 ? SignificancePass(passes, raw, plane) : RefinementPass(passes, raw, plane);
            } else {
                coded = pass == 0 ? SignificancePass(passes, coded, plane) : RefinementPass(passes, coded, plane);
            }
            if (block.style & JpxBlockStyle::kReset) ResetContexts(contexts);
            if (++pass == 3) {
                pass = 0;
                --plane;
            }
        }
    }
}

}  // namespace tavro
