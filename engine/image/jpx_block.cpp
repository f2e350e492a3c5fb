/*
 * Turns the coded bits of one JPEG 2000 code-block into coefficients, bit plane by bit plane from
 * the top. Decode clears the state and walks the segments, running the cleanup, significance and
 * refinement passes in turn over stripes of four rows. The passes work together through the column
 * words: BecomeSignificant records a new sample there for its neighbours, and those bits choose
 * the context of what is read next, so a wrong mark or another scan order garbles all that
 * follows. CodedBits and RawBits offer the same calls, so that the pass templates fit both.
 */
#include "engine/image/jpx_block.h"

#include <algorithm>
#include <array>

#include "engine/image/mq_decoder.h"

namespace tavro {
namespace {

// A block is coded in stripes of four rows, column by column. One word holds all that a column of a stripe needs to
// know:
//   bits 0 to 17   which samples are significant in the column and both its neighbours, from the row above the stripe
//   to
//                  the row below it: bit 3 * row + side
//   bits 18 to 23  the signs of the column's own samples in the same six rows
//   bits 24 to 27  which of the four samples had their bit in this plane's first pass
//   bits 28 to 31  which of them have been refined before
constexpr int kSignBits = 18, kVisitedBits = 24, kRefinedBits = 28;
constexpr uint32_t kVisitedMask = 15u << kVisitedBits;

constexpr uint32_t kSelf = 1 << 4;  // the middle of the nine samples around one
constexpr uint32_t kOthers = 0x1FF & ~kSelf;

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
        // HighLow follows the same rules with the directions exchanged: two neighbours above and
        // below give 8 there, where LowLow needs them left and right.
        if (orientation == JpxOrientation::HighLow) std::swap(across, down);
        int context = 0;
        if (orientation == JpxOrientation::HighHigh) {
            // One diagonal and two straight neighbours give 3 * 1 + 2 = 5; two diagonals give 6,
            // or 7 with a straight one.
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

// The context of a sign and, in bit 7, whether it is coded the other way round. The index has the significance of the
// neighbours above, left, right and below in its low four bits and their signs in the next four.
constexpr auto kSignContexts = [] {
    std::array<uint8_t, 256> contexts{};
    for (uint32_t index = 0; index < contexts.size(); ++index) {
        const auto side = [index](int bit) { return index >> bit & 1 ? (index >> (bit + 4) & 1 ? -1 : 1) : 0; };
        const int down = std::clamp(side(0) + side(3), -1, 1);
        const int across = std::clamp(side(1) + side(2), -1, 1);
        const int sum = 3 * across + down;
        // Opposite patterns share a context and differ in the flip. A negative sample on the left
        // and a positive one above give across -1, down 1 and sum -2, so the entry is 128 + 9 + 3
        // - 1 = 139: context 11, flipped.
        contexts[index] = static_cast<uint8_t>((sum < 0 ? 128 : 0) + kFirstSignContext +
                                               (across == 0 ? (down != 0 ? 1 : 0) : 3 + across * down));
    }
    return contexts;
}();

// Bits from the arithmetic coder. Start takes a new codeword but leaves the contexts alone, so
// what they have learnt carries on from segment to segment until Reset.
class CodedBits {
  public:
    CodedBits() { Reset(); }
    void Reset() {
        contexts_.fill(0);
        contexts_[0] = MakeMqContext(4);
        contexts_[kRunContext] = MakeMqContext(3);
        contexts_[kUniformContext] = MakeMqContext(46);
    }
    void Start(std::string_view data) { decoder_ = MqDecoder(data); }
    uint32_t Read(size_t context) { return static_cast<uint32_t>(decoder_.Decode(contexts_[context])); }
    uint32_t ReadSign(uint8_t context) { return Read(context & 127) ^ context >> 7; }

  private:
    MqDecoder decoder_;
    std::array<MqContext, kContexts> contexts_;
};

// Passes that bypass the arithmetic coder: plain bits, with a 0 stuffed in behind each FF.
class RawBits {
  public:
    explicit RawBits(std::string_view data) : data_(data) {}
    uint32_t Read(size_t) {
        if (left_ == 0) {
            // Behind FF the top bit of the next byte is the stuffed one, so only seven are taken.
            // Past the end FF is put in, which yields ones without end.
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

// Nine bits around a sample, three for each row: above, its own, below. Row 0 of the stripe is the
// second of the six rows in the word, so a shift by 3 * row brings the row above the sample down
// to bit 0.
uint32_t Around(uint32_t column, int row) {
    return column >> (3 * row) & 0x1FF;
}

uint8_t SignContext(const uint32_t* column, int row) {
    const uint32_t around = Around(*column, row);
    const uint32_t signs = *column >> (kSignBits + row);
    const uint32_t index = (around >> 1 & 1) | (around >> 2 & 2) | (around >> 3 & 4) | (around >> 4 & 8) |
                           (signs & 1) << 4 | (column[-1] >> (kSignBits + row + 1) & 1) << 5 |
                           (column[1] >> (kSignBits + row + 1) & 1) << 6 | (signs >> 2 & 1) << 7;
    return kSignContexts[index];
}

}  // namespace

template <class Bits>
void JpxBlockDecoder::BecomeSignificant(Bits& bits, uint32_t* column, int row, int32_t* value, int plane) {
    const uint32_t sign = bits.ReadSign(SignContext(column, row));
    // In halves, the bit of this plane is 2 << plane, and the middle of what is still open adds 1
    // << plane. Plane 2 gives 12, which stands for 4 + 2.
    const int32_t magnitude = 3 << plane;
    *value = sign ? -magnitude : magnitude;

    // Three words know of each sample: it is the right neighbour for the column before, the middle
    // for its own and the left neighbour for the next. The sign goes only into its own word, where
    // SignContext looks it up.
    const auto mark = [sign](uint32_t* middle, int place) {
        middle[-1] |= 4u << (3 * place);
        middle[0] |= 2u << (3 * place) | sign << (kSignBits + place);
        middle[1] |= 1u << (3 * place);
    };
    mark(column, row + 1);
    // The stripe above sees this sample in the row below it, place 5, and the stripe below sees
    // row 3 in the row above it, place 0. A causal block must not look into the next stripe, so
    // the first of these marks is left out.
    if (row == 0 && !isCausal_) mark(column - stride_, 5);
    if (row == 3) mark(column + stride_, 0);
}

template <class Bits>
void JpxBlockDecoder::SignificancePass(Bits& sharedBits, int plane) {
    Bits bits = sharedBits;  // a copy of one's own stays in registers
    for (uint32_t y = 0; y < height_; y += 4) {
        const int rows = static_cast<int>(std::min(4u, height_ - y));
        uint32_t* column = &columns_[(y / 4 + 1) * stride_ + 1];
        int32_t* value = &values_[size_t{y} * width_];
        for (uint32_t x = 0; x < width_; ++x, ++column, ++value) {
            if (*column == 0) continue;
            for (int row = 0; row < rows; ++row) {
                const uint32_t around = Around(*column, row);
                if (around & kSelf || !(around & kOthers)) continue;
                // Either outcome sets the visited bit: it keeps the cleanup pass from coding the
                // sample again, and the refinement pass from refining one that is new in this
                // plane.
                if (bits.Read(zeroContexts_[around])) {
                    BecomeSignificant(bits, column, row, value + static_cast<size_t>(row) * width_, plane);
                }
                *column |= 1u << (kVisitedBits + row);
            }
        }
    }
    // Hands the position and the contexts back, since the next pass may go on in the same
    // codeword.
    sharedBits = bits;
}

template <class Bits>
void JpxBlockDecoder::RefinementPass(Bits& sharedBits, int plane) {
    Bits bits = sharedBits;
    const int32_t half = 1 << plane;
    for (uint32_t y = 0; y < height_; y += 4) {
        const int rows = static_cast<int>(std::min(4u, height_ - y));
        uint32_t* column = &columns_[(y / 4 + 1) * stride_ + 1];
        int32_t* value = &values_[size_t{y} * width_];
        for (uint32_t x = 0; x < width_; ++x, ++column, ++value) {
            if (*column == 0) continue;
            for (int row = 0; row < rows; ++row) {
                const uint32_t around = Around(*column, row);
                if (!(around & kSelf) || *column >> (kVisitedBits + row) & 1) continue;
                const size_t context = kFirstRefineContext + (*column >> (kRefinedBits + row) & 1 ? 2
                                                              : around & kOthers                  ? 1
                                                                                                  : 0);
                int32_t& sample = value[static_cast<size_t>(row) * width_];
                const bool grows = bits.Read(context) != 0;
                // Moves to the middle of the upper or lower half of what was open; a 1 leads away
                // from zero whatever the sign. A sample of 5 goes 12, 10, 11: plane 1 reads 0 and
                // takes 2 off, plane 0 reads 1 and adds 1.
                sample += grows == (sample > 0) ? half : -half;
                *column |= 1u << (kRefinedBits + row);
            }
        }
    }
    sharedBits = bits;
}

template <class Bits>
void JpxBlockDecoder::CleanupPass(Bits& sharedBits, int plane) {
    Bits bits = sharedBits;
    for (uint32_t y = 0; y < height_; y += 4) {
        const int rows = static_cast<int>(std::min(4u, height_ - y));
        uint32_t* column = &columns_[(y / 4 + 1) * stride_ + 1];
        int32_t* value = &values_[size_t{y} * width_];
        for (uint32_t x = 0; x < width_; ++x, ++column, ++value) {
            int row = 0;
            // A full column with nothing significant in or around it is coded as a run, where a
            // single 0 leaves all four samples at zero. A shorter stripe at the bottom never is.
            if (*column == 0 && rows == 4) {
                if (!bits.Read(kRunContext)) continue;
                // Two bits, the upper first, name the first sample to become significant. 1 and 0
                // mean row 2: rows 0 and 1 stay zero, and the loop below goes on with row 3.
                row = static_cast<int>(bits.Read(kUniformContext) << 1);
                row |= static_cast<int>(bits.Read(kUniformContext));
                BecomeSignificant(bits, column, row, value + static_cast<size_t>(row) * width_, plane);
                ++row;
            }
            for (; row < rows; ++row) {
                const uint32_t around = Around(*column, row);
                if (around & kSelf || *column >> (kVisitedBits + row) & 1) continue;
                if (bits.Read(zeroContexts_[around])) {
                    BecomeSignificant(bits, column, row, value + static_cast<size_t>(row) * width_, plane);
                }
            }
            *column &= ~kVisitedMask;
        }
    }
    sharedBits = bits;
}

// The result points into values_ and holds until the next call. A number of bit planes out of
// range gives a block of zeros.
const int32_t* JpxBlockDecoder::Decode(std::string_view data, const std::vector<JpxSegment>& segments, uint32_t width,
                                       uint32_t height, JpxOrientation orientation, int bitPlanes, uint8_t style) {
    width_ = width;
    height_ = height;
    stride_ = width + 2;
    isCausal_ = style & JpxBlockStyle::kCausal;
    zeroContexts_ = kZeroContexts[static_cast<size_t>(orientation)].data();
    // A spare stripe above and below and a spare column on either side let BecomeSignificant mark
    // neighbours without testing for edges. A block of 6 rows has 2 stripes and gets 4.
    columns_.assign(size_t{stride_} * ((height + 3) / 4 + 2), 0);
    values_.assign(size_t{width} * height, 0);
    if (bitPlanes < 1 || bitPlanes > kMaxBitPlanes) return values_.data();

    CodedBits coded;
    int pass = 2;  // 0 significance, 1 refinement, 2 cleanup: the top plane has only that
    int plane = bitPlanes - 1;
    for (const JpxSegment& segment : segments) {
        // The four top planes are never plain.
        const bool isRaw = style & JpxBlockStyle::kBypass && pass < 2 && plane < bitPlanes - 4;
        const std::string_view bytes = data.substr(segment.start, segment.length);
        RawBits raw(bytes);
        if (!isRaw) coded.Start(bytes);
        // Passes beyond plane 0 are ignored: three planes take at most 1 + 3 + 3 = 7.
        for (int i = 0; i < segment.passes && plane >= 0; ++i) {
            if (pass == 2) {
                CleanupPass(coded, plane);
                if (style & JpxBlockStyle::kSegmentSymbols) {
                    // Read only to get past them, so that later passes in the same codeword stay
                    // in step.
                    for (int bit = 0; bit < 4; ++bit) coded.Read(kUniformContext);
                }
            } else if (isRaw) {
                pass == 0 ? SignificancePass(raw, plane) : RefinementPass(raw, plane);
            } else {
                pass == 0 ? SignificancePass(coded, plane) : RefinementPass(coded, plane);
            }
            if (style & JpxBlockStyle::kReset) coded.Reset();
            if (++pass == 3) {
                pass = 0;
                --plane;
            }
        }
    }
    return values_.data();
}

}  // namespace tavro
