/*
 * Turns a JPEG 2000 file into interleaved samples and, where a channel is opacity, a separate
 * alpha plane. DecodeJpx lets ReadJp2Boxes find the codestream and Codestream read the main header
 * and gather the parts of each tile; then DecodeJpxTile decodes one tile after the other into
 * planes, which PictureBuilder places in the picture. ReadTiles relies on where ReadHeader
 * stopped, and AddTile on the sizes and tables that Prepare made. Positions in the picture are on
 * the grid that is left once the discarded resolutions are gone.
 */
#include "engine/image/jpx_decoder.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <map>

#include "engine/image/jp2_boxes.h"
#include "engine/image/jpx_tile.h"
#include "platform/base/jpeg.h"

namespace tavro {
namespace {

constexpr uint16_t kSoc = 0xFF4F, kSot = 0xFF90, kSod = 0xFF93, kEoc = 0xFFD9, kSiz = 0xFF51;

// Far beyond what pictures have.
constexpr size_t kMaxComponents = 32;
// Large pictures with next to no data are not worth their memory.
constexpr uint64_t kUsualPixels = 1 << 23, kPixelsPerByte = 1 << 15;

// Divides by 2 to the power of bits and rounds up: 5 with 1 bit gives 3. The sum is made in 64
// bits so that large values do not wrap.
uint32_t ShiftUp(uint32_t value, int bits) {
    return static_cast<uint32_t>((uint64_t{value} + (1u << bits) - 1) >> bits);
}

struct Segment {
    uint16_t marker;
    base::BigEndianReader content;
};

// The parts of a tile may stand anywhere in the codestream.
struct TileParts {
    std::vector<Segment> header;
    std::vector<std::string_view> packets;
};

class Codestream {
  public:
    explicit Codestream(std::string_view data) : reader_(data) {}

    bool ReadHeader() {
        if (reader_.U16() != kSoc) return false;
        while (reader_.Left() >= 4) {
            const uint16_t marker = reader_.U16();
            // The first tile part ends the main header. By then the size, the layers and the
            // quantization of every component have to be known.
            if (marker == kSot) return !size.components.empty() && parameters.layers > 0 && IsQuantized();
            if (marker == kEoc) return false;
            const base::BigEndianReader content = ReadContent();
            if (marker == kSiz) {
                if (!size.components.empty() || !size.Read(content) || size.components.size() > kMaxComponents)
                    return false;
                parameters = JpxParameters(size.components.size());
            } else if (!parameters.Read(marker, content)) {
                return false;
            }
        }
        return false;
    }

    // Right behind ReadHeader(): the reader stands behind the first SOT marker.
    std::map<uint32_t, TileParts> ReadTiles() {
        // Keyed by index, so parts with other tiles between them still end up together, in the
        // order they come.
        std::map<uint32_t, TileParts> tiles;
        do {
            // The length of a part counts from its SOT marker, which has been read already. A
            // length of 100 with 14 bytes up to the end of SOD leaves 86 for packets.
            const uint64_t start = reader_.Position() - 2;
            reader_.Skip(2);
            const uint32_t index = reader_.U16();
            const uint64_t length = reader_.U32();
            reader_.Skip(2);
            TileParts& tile = tiles[index];
            uint16_t marker = 0;
            while (reader_.Left() >= 2 && (marker = reader_.U16()) != kSod)
                tile.header.push_back({marker, ReadContent()});
            const uint64_t header = reader_.Position() - start;
            // Without a length it is the last part.
            const uint64_t packets = length > header ? length - header : length == 0 ? reader_.Left() : 0;
            // Cut to what is left, so a truncated file still gives its last part. The 12 bytes
            // asked for below are a whole SOT segment with its marker.
            tile.packets.push_back(reader_.Bytes(std::min(packets, reader_.Left())));
        } while (reader_.Left() >= 12 && reader_.U16() == kSot);
        return tiles;
    }

    JpxSize size;
    JpxParameters parameters;

  private:
    base::BigEndianReader ReadContent() {
        // The length counts its own two bytes. A smaller one is taken as 2, which gives empty
        // content instead of wrapping below zero.
        const uint64_t length = reader_.U16();
        return base::BigEndianReader(reader_.Bytes(std::min(std::max<uint64_t>(length, 2) - 2, reader_.Left())));
    }
    bool IsQuantized() const {
        return std::ranges::none_of(parameters.quantization, [](const auto& entry) { return entry.steps.empty(); });
    }

    base::BigEndianReader reader_;
};

// Where the samples of one channel go, and what becomes of them.
struct Target {
    size_t component = 0;
    std::vector<uint16_t> levels;  // what each sample value becomes
    size_t place = 0;              // among the colours
    bool isAlpha = false;
};

// Keeps references to the size, boxes, options and picture, which have to outlive it.
class PictureBuilder {
  public:
    PictureBuilder(const JpxSize& size, const Jp2Boxes& boxes, const JpxOptions& options, int discard,
                   JpxPicture& picture)
        : size_(size), boxes_(boxes), options_(options), discard_(discard), picture_(picture) {}

    bool Prepare() {
        const JpxArea& image = size_.image;
        x0_ = ShiftUp(image.x0, discard_);
        y0_ = ShiftUp(image.y0, discard_);
        picture_.fullWidth = image.Width();
        picture_.fullHeight = image.Height();
        // The edges are rounded, not the width, so that tiles rounded the same way meet without
        // gaps. From 1 to 4 with one resolution left out becomes 1 to 2, a width of 1, though half
        // of 3 rounds up to 2.
        picture_.width = ShiftUp(image.x1, discard_) - x0_;
        picture_.height = ShiftUp(image.y1, discard_) - y0_;
        if (picture_.width == 0 || picture_.height == 0 || !ChooseTargets()) return false;
        const size_t pixels = size_t{picture_.width} * picture_.height;
        if (pixels > base::kMaxPicturePixels) return false;
        picture_.samples.resize(pixels * static_cast<size_t>(picture_.components * picture_.bits / 8));
        if (std::ranges::any_of(targets_, &Target::isAlpha)) picture_.alpha.resize(pixels);
        return true;
    }

    void AddTile(uint32_t index, const std::vector<JpxPlane>& planes) {
        const JpxArea tile = size_.Tile(index);
        const JpxArea area = {ShiftUp(tile.x0, discard_), ShiftUp(tile.y0, discard_), ShiftUp(tile.x1, discard_),
                              ShiftUp(tile.y1, discard_)};
        for (const Target& target : targets_) {
            const JpxPlane& plane = planes[target.component];
            const JpxSize::Component& grid = size_.components[target.component];
            // An empty plane has no row to clamp to; its samples in the picture stay zero.
            if (plane.area.IsEmpty()) continue;
            samples_.resize(plane.area.Width());
            uint32_t readRow = UINT32_MAX;
            for (uint32_t y = area.y0; y < area.y1; ++y) {
                // The division rounds down and can end before the plane's first row. With dy 2 and
                // a plane that starts at row 1, y 1 gives 0, is raised to 1 and so reads the first
                // stored row.
                const uint32_t row = std::clamp(y / grid.dy, plane.area.y0, plane.area.y1 - 1) - plane.area.y0;
                if (row != readRow) ReadRow(plane, row, grid.depth);
                readRow = row;
                const size_t at = size_t{y - y0_} * picture_.width + (area.x0 - x0_);
                if (grid.dx == 1) {
                    WriteRow(target, samples_.data(), area.Width(), at);
                } else {
                    spread_.resize(area.Width());
                    for (uint32_t x = area.x0; x < area.x1; ++x) {
                        const uint32_t column = std::clamp(x / grid.dx, plane.area.x0, plane.area.x1 - 1);
                        spread_[x - area.x0] = samples_[column - plane.area.x0];
                    }
                    WriteRow(target, spread_.data(), area.Width(), at);
                }
            }
        }
    }

    // Brightness and colour differences, as photographs may be stored.
    void SeparateSycc() {
        // Changes the finished samples in place, so it must run just once, after the last tile.
        // The differences lie around 128: 100, 128, 228 becomes 240, 29, 100.
        if (boxes_.colors != Jp2Boxes::Colors::Sycc || picture_.components != 3 || picture_.bits != 8) return;
        for (size_t i = 0; i < picture_.samples.size(); i += 3) {
            uint8_t* color = &picture_.samples[i];
            const float y = color[0], u = static_cast<float>(color[1]) - 128, v = static_cast<float>(color[2]) - 128;
            const float rgb[3] = {y + 1.402f * v, y - 0.344136f * u - 0.714136f * v, y + 1.772f * u};
            for (int j = 0; j < 3; ++j) color[j] = static_cast<uint8_t>(std::clamp(rgb[j] + 0.5f, 0.0f, 255.0f));
        }
    }

  private:
    bool ChooseTargets() {
        const bool usesPalette = !options_.keepsIndices && boxes_.palette.columns > 0 && !boxes_.channels.empty();
        std::vector<Jp2Boxes::Channel> channels = usesPalette ? boxes_.channels : std::vector<Jp2Boxes::Channel>();
        // Without a palette in use each component is a channel of its own, which column -1 tells
        // Depth and Levels.
        for (size_t i = 0; !usesPalette && i < size_.components.size(); ++i) channels.push_back({i, -1});
        if (options_.keepsIndices) channels.resize(1);

        picture_.fileBits = size_.components[0].depth;
        picture_.bits = 8;
        for (const Jp2Boxes::Channel& channel : channels) {
            // Has to come before Depth, which may use the component as an index.
            if (channel.component >= size_.components.size()) return false;
            if (Depth(channel) > 8) picture_.bits = 16;
        }
        for (size_t i = 0; i < channels.size(); ++i) {
            Target target{channels[i].component, {}, targets_.size(), false};
            const auto definition = std::ranges::find(boxes_.definitions, i, &Jp2Boxes::Definition::channel);
            if (definition != boxes_.definitions.end() && !options_.keepsIndices) {
                target.isAlpha = definition->type == 1 || definition->type == 2;
                picture_.isPremultiplied = picture_.isPremultiplied || definition->type == 2;
                // Colours count from 1. Channels stored as blue, green, red carry 3, 2, 1 and get
                // the places 2, 1, 0.
                if (definition->type == 0 && definition->color > 0)
                    target.place = static_cast<size_t>(definition->color - 1);
            }
            target.levels = Levels(channels[i], target.isAlpha ? 8 : picture_.bits);
            if (!target.isAlpha) ++picture_.components;
            targets_.push_back(std::move(target));
        }
        // Only now is the number of colours known. With a place at or beyond it, WriteRow would
        // write into the next pixel or past the end.
        return std::ranges::all_of(targets_,
                                   [this](const Target& target) {
                                       return target.isAlpha || target.place < static_cast<size_t>(picture_.components);
                                   }) &&
               picture_.components > 0;
    }

    int Depth(const Jp2Boxes::Channel& channel) const {
        const size_t column = static_cast<size_t>(channel.paletteColumn);
        return channel.paletteColumn >= 0 && column < boxes_.palette.columns
                   ? boxes_.palette.depths[column]
                   : size_.components[channel.component].depth;
    }

    // Samples of more than 8 bits keep their value in the upper bits of 16; others are spread over the whole range.
    std::vector<uint16_t> Levels(const Jp2Boxes::Channel& channel, int bits) const {
        const int depth = Depth(channel);
        const uint32_t highest = (1u << depth) - 1;
        // One entry for each value that the component can have. The depth above is that of the
        // palette column, if there is one, and may differ.
        std::vector<uint16_t> levels(size_t{1} << size_.components[channel.component].depth);
        for (size_t value = 0; value < levels.size(); ++value) {
            uint32_t level = static_cast<uint32_t>(value);
            if (channel.paletteColumn >= 0) {
                const Jp2Boxes::Palette& palette = boxes_.palette;
                const size_t entry = value * palette.columns + static_cast<size_t>(channel.paletteColumn);
                level = entry < palette.entries.size() ? palette.entries[entry] : 0;
            }
            if (!options_.keepsIndices) {
                if (depth <= 8) {
                    // From 4 bits to 8, 9 becomes 9 * 255 / 15 = 153 and the highest, 15, becomes
                    // 255.
                    level = level * ((1u << bits) - 1) / highest;
                } else {
                    // From 12 bits to 16, 4095 becomes 65520. Only alpha is cut to 8 bits here, as
                    // a channel this deep makes the picture itself 16 bits.
                    level = bits == 16 ? level << (16 - depth) : level >> (depth - 8);
                }
            }
            levels[value] = static_cast<uint16_t>(level);
        }
        return levels;
    }

    // The values of one row, moved up from around 0 and clipped.
    void ReadRow(const JpxPlane& plane, uint32_t row, int depth) {
        const size_t start = size_t{row} * plane.area.Width();
        // With 8 bits, -128 to 127 becomes 0 to 255, and 200 is clipped to 255. The clipping also
        // keeps WriteRow within the levels, which end at highest.
        const int32_t highest = (1 << depth) - 1, middle = 1 << (depth - 1);
        if (plane.reals.empty()) {
            const int32_t* value = plane.integers.data() + start;
            for (uint16_t& sample : samples_) sample = static_cast<uint16_t>(std::clamp(*value++ + middle, 0, highest));
        } else {
            const float* value = plane.reals.data() + start;
            // The added half makes the cut to whole numbers round to the nearest. Clamping comes
            // before the cast, since a float out of range has no defined conversion.
            const float top = static_cast<float>(highest), offset = static_cast<float>(middle) + 0.5f;
            for (uint16_t& sample : samples_) sample = static_cast<uint16_t>(std::clamp(*value++ + offset, 0.0f, top));
        }
    }

    void WriteRow(const Target& target, const uint16_t* samples, uint32_t count, size_t at) {
        const uint16_t* levels = target.levels.data();
        if (target.isAlpha) {
            for (uint32_t i = 0; i < count; ++i) picture_.alpha[at + i] = static_cast<uint8_t>(levels[samples[i]]);
            return;
        }
        const size_t step = static_cast<size_t>(picture_.components);
        if (picture_.bits == 8) {
            uint8_t* out = picture_.samples.data() + at * step + target.place;
            for (uint32_t i = 0; i < count; ++i) out[i * step] = static_cast<uint8_t>(levels[samples[i]]);
        } else {
            uint8_t* out = picture_.samples.data() + 2 * (at * step + target.place);
            for (uint32_t i = 0; i < count; ++i) {
                // Samples of 16 bits are stored with the high byte first.
                out[2 * i * step] = static_cast<uint8_t>(levels[samples[i]] >> 8);
                out[2 * i * step + 1] = static_cast<uint8_t>(levels[samples[i]]);
            }
        }
    }

    const JpxSize& size_;
    const Jp2Boxes& boxes_;
    const JpxOptions& options_;
    const int discard_;
    JpxPicture& picture_;
    uint32_t x0_ = 0, y0_ = 0;
    std::vector<Target> targets_;
    std::vector<uint16_t> samples_, spread_;
};

JpxPicture::Colors ColorsOf(const Jp2Boxes& boxes) {
    switch (boxes.colors) {
        case Jp2Boxes::Colors::Gray:
            return JpxPicture::Colors::Gray;
        case Jp2Boxes::Colors::Srgb:
        case Jp2Boxes::Colors::Sycc:
            return JpxPicture::Colors::Rgb;
        case Jp2Boxes::Colors::Cmyk:
            return JpxPicture::Colors::Cmyk;
        case Jp2Boxes::Colors::Icc:
            return JpxPicture::Colors::Icc;
        default:
            return JpxPicture::Colors::Unknown;
    }
}

// The resolutions that a smaller picture does without, each of which halves it.
int DiscardedResolutions(const JpxParameters& parameters, uint32_t reduce) {
    // The binary logarithm rounded down: 5 gives 2, and 0 counts as 1. The loop then lowers it to
    // the fewest levels of any coding, so that the lowest resolution is always left.
    int discard = std::bit_width(std::max(reduce, 1u)) - 1;
    for (const JpxCoding& coding : parameters.coding) discard = std::min(discard, coding.levels);
    return discard;
}

}  // namespace

bool DecodeJpx(std::string_view data, const JpxOptions& options, JpxPicture& picture) {
    const Jp2Boxes boxes = ReadJp2Boxes(data);
    Codestream codestream(boxes.codestream);
    if (!codestream.ReadHeader()) return false;
    const JpxSize& size = codestream.size;
    const uint64_t pixels = uint64_t{size.image.Width()} * size.image.Height();
    // A picture of 65536 by 65536 needs a file of at least 131072 bytes; up to 8388608 pixels the
    // size of the file does not matter.
    if (pixels > kUsualPixels && pixels / kPixelsPerByte > data.size()) return false;

    const int discard = DiscardedResolutions(codestream.parameters, options.reduce);
    // Prepare counts the components up from what the picture holds, so an old result has to go
    // first.
    picture = {};
    PictureBuilder builder(size, boxes, options, discard, picture);
    if (!builder.Prepare()) return false;
    picture.colors = ColorsOf(boxes);
    picture.profile = boxes.profile;

    codestream.parameters.StartTile();
    std::vector<JpxPlane> planes;
    for (const auto& [index, tile] : codestream.ReadTiles()) {
        if (index >= size.TileCount()) continue;
        // The tile's own header changes only this copy, so the next tile starts from the main
        // header again.
        JpxParameters parameters = codestream.parameters;
        const bool isKnown = std::ranges::all_of(
            tile.header, [&](const Segment& segment) { return parameters.Read(segment.marker, segment.content); });
        std::string joined;
        if (tile.packets.size() > 1) {
            for (std::string_view part : tile.packets) joined += part;
        }
        // A single part is used where it lies; only several are copied together. There is at least
        // one, since ReadTiles adds packets for each part it enters.
        const std::string_view packets = joined.empty() ? tile.packets[0] : joined;
        if (isKnown && DecodeJpxTile(packets, size, parameters, index, discard, planes)) builder.AddTile(index, planes);
    }
    builder.SeparateSycc();
    // Tiles that are absent, skipped or fail to decode do not fail the picture; AddTile is just
    // not called for them.
    return true;
}

}  // namespace tavro
