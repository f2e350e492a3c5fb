/*
 * Turns image rows into grey or RGB mostly by lookup, with tables built once for an image. The
 * constructor carries the sample values through /Decode and, for one component, on to their
 * colours, then sets the flags by which Convert() picks its way: eight greys for a byte, the
 * samples as they are, a lookup, or the colour space. Unpack() and Decode() write to one buffer,
 * Convert() to another. A result may also be the caller's own row, which then has to live as long
 * as the result is used.
 */
#include "engine/image/row_converter.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/image/unpack_samples.h"

namespace tavro {
namespace {

// Up to so many pixels it is quicker to convert each than to prepare a table.
constexpr uint64_t kFewPixels = 1 << 16;

// What /Decode makes of the values of one component, spread over 0 to 255 as colour spaces take them.
std::array<uint8_t, 256> DecodeTable(const std::vector<double>& decode, size_t component, int depth,
                                     const ColorSpace& space) {
    // A depth of 16 counts as 8, since unpacking leaves only the high byte of a sample.
    const double highest = (1 << std::min(depth, 8)) - 1;
    const bool isIndexed = space.GetKind() == ColorSpace::Kind::Indexed;
    const ColorSpace::Limits limits = space.ComponentLimits(static_cast<int>(component));
    double first = isIndexed ? 0 : limits.low;
    double last = isIndexed ? highest : limits.high;
    if (decode.size() > 2 * component + 1) {
        first = decode[2 * component];
        last = decode[2 * component + 1];
    }
    std::array<uint8_t, 256> table{};
    for (int value = 0; value <= static_cast<int>(highest); ++value) {
        double place = first + (last - first) * value / highest;
        // With limits 0 to 1 and /Decode [1 0], value 1 of a 2-bit sample lands at 2/3 and becomes
        // 170. An index stays unscaled, and equal limits would divide by zero.
        if (!isIndexed && limits.high > limits.low) place = 255 * (place - limits.low) / (limits.high - limits.low);
        table[static_cast<size_t>(value)] = static_cast<uint8_t>(std::lrint(place > 0 ? std::min(place, 255.0) : 0));
    }
    return table;
}

// Entries above the highest sample value are 0, so a table for fewer than 8 bits never passes.
bool IsIdentity(const std::array<uint8_t, 256>& table) {
    for (size_t i = 0; i < table.size(); ++i) {
        if (table[i] != i) return false;
    }
    return true;
}

}  // namespace

RowConverter::RowConverter(const ColorSpace& space, const std::vector<double>& decode, const ImageSamples& samples)
    : space_(space),
      width_(samples.width),
      bits_(samples.bits),
      isSmall_(uint64_t{samples.width} * samples.height <= kFewPixels) {
    const size_t components = static_cast<size_t>(space.ColorSpaceComponents());
    for (size_t i = 0; i < components; ++i) tables_.push_back(DecodeTable(decode, i, samples.depth, space));
    if (samples.isInverted) std::swap(tables_[0][0], tables_[0][1]);
    isPlain_ = std::ranges::all_of(tables_, IsIdentity);
    keepsSamples_ = isPlain_ && space.IsSrgb();
    // The order matters: the colours need the finished tables, the bits need the colours, and
    // Channels() below needs isGrey_.
    if (components == 1) PrepareColors();
    if (isGrey_ && bits_ == 1) PrepareBits();
    unpacked_.resize(width_ * components + kUnpackSlack);
    converted_.resize(width_ * static_cast<size_t>(Channels()) + kUnpackSlack);
}

void RowConverter::PrepareColors() {
    uint8_t rgb[3 * 256];
    space_.FewToRgb(tables_[0].data(), 256, rgb);
    isGrey_ = keepsSamples_ = true;
    // Only values that the bits can hold are looked at, 16 of them for 4 bits, so that a colour no
    // sample can reach does not make the picture RGB.
    for (size_t i = 0; i < size_t{1} << std::min(bits_, 8); ++i) {
        const uint8_t* color = rgb + 3 * i;
        colors_.push_back({color[0], color[1], color[2], 0});
        isGrey_ = isGrey_ && color[0] == color[1] && color[0] == color[2];
        keepsSamples_ = keepsSamples_ && isGrey_ && color[0] == i;
    }
}

void RowConverter::PrepareBits() {
    greysOfByte_.resize(256);
    for (size_t byte = 0; byte < 256; ++byte) {
        // The highest bit is the leftmost pixel: 0xA0 gives colour 1 to pixels 0 and 2 and colour
        // 0 to the rest.
        for (size_t i = 0; i < 8; ++i) greysOfByte_[byte][i] = colors_[byte >> (7 - i) & 1][0];
    }
}

const uint8_t* RowConverter::Unpack(const uint8_t* packed) {
    if (bits_ == 8) return packed;
    UnpackSamples(packed, bits_, width_ * tables_.size(), unpacked_.data());
    return unpacked_.data();
}

const uint8_t* RowConverter::Decode(const uint8_t* samples) {
    if (isPlain_) return samples;
    const size_t components = tables_.size(), count = width_ * components;
    // The samples may already lie in this buffer; each byte is read before it is overwritten, so
    // working in place does no harm.
    uint8_t* out = unpacked_.data();
    // Nearly always it is the inks of a JPEG picture that are turned round.
    const auto isReversed = [](const Table& table) {
        return table[0] == 255 && table[255] == 0 && table[1] == 254 && table[128] == 127;
    };
    if (std::ranges::all_of(tables_, isReversed)) {
        std::transform(samples, samples + count, out, [](uint8_t sample) { return static_cast<uint8_t>(~sample); });
        return out;
    }
    for (size_t component = 0; component < components; ++component) {
        const uint8_t* table = tables_[component].data();
        for (size_t i = component; i < count; i += components) out[i] = table[samples[i]];
    }
    return out;
}

const uint8_t* RowConverter::Convert(const uint8_t* packed) {
    uint8_t* const out = converted_.data();
    const size_t count = width_;
    if (!greysOfByte_.empty()) {
        const auto* greys = greysOfByte_.data();
        // Ten pixels take two bytes and write 16 greys; the six too many fall into the slack.
        for (size_t i = 0; i < (count + 7) / 8; ++i) std::memcpy(out + 8 * i, &greys[packed[i]], 8);
        return out;
    }
    const uint8_t* samples = Unpack(packed);
    if (keepsSamples_) return samples;
    const auto* colors = colors_.data();
    if (isGrey_) {
        for (size_t i = 0; i < count; ++i) out[i] = colors[samples[i]][0];
    } else if (!colors_.empty()) {
        // Copies four bytes for three: the next pixel overwrites the fourth, and the last one's
        // goes into the slack.
        for (size_t i = 0; i < count; ++i) std::memcpy(out + 3 * i, &colors[samples[i]], 4);
    } else {
        isSmall_ ? space_.FewToRgb(Decode(samples), count, out) : space_.RowToRgb(Decode(samples), count, out);
    }
    return out;
}

}  // namespace tavro
