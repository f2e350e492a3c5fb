/*
 * Turns a JP2 file or codestream into interleaved samples and a separate alpha plane. DecodeJpx
 * reads the boxes and the codestream, settles how many resolutions to leave out, and lets
 * PictureBuilder choose the channels and allocate the picture. Then it takes one tile after the
 * other: its packets are read, and the rows that come out of the reconstruction go through AddRow,
 * which maps them by tables of levels and writes them. All tiles share one budget, and tiles that
 * cannot be read leave their place blank. Brightness and colour differences are converted last,
 * when all components of a pixel are there.
 */
#include "engine/image/jpx/jpx_decoder.h"

#include <algorithm>
#include <bit>

#include "engine/image/jpx/jp2_boxes.h"
#include "engine/image/jpx/jpx_codestream.h"
#include "engine/image/jpx/jpx_tile.h"
#include "platform/base/jpeg.h"
#include "platform/base/memory.h"

namespace tavro {
namespace {

// Large pictures with next to no data are not worth their memory, unless the document confirms the size.
constexpr uint64_t kUsualSamples = 1 << 23, kSamplesPerByte = 1 << 11;
// How many samples a row of all components together may have: some hundred rows are kept while a tile is decoded.
constexpr uint64_t kMaxRowSamples = 1 << 19;
// A palette gives a channel for each of its columns, so channels can outnumber components and need
// a limit of their own.
constexpr size_t kMaxChannels = 32;

// Where the samples of one channel go, and what becomes of them.
struct Target {
    size_t component = 0;
    std::vector<uint16_t> levels;  // what each sample value becomes
    // Meanings puts colours before opacity, so the index among all targets is also the place among
    // the colours.
    size_t place = 0;              // among the colours
    bool isAlpha = false;
};

// How many colours the boxes speak of; 0 when they do not.
int ColorCount(const Jp2Boxes& boxes) {
    using Colors = Jp2Boxes::Colors;
    if (boxes.colors != Colors::Icc) {
        return boxes.colors == Colors::Unknown ? 0
               : boxes.colors == Colors::Gray  ? 1
               : boxes.colors == Colors::Cmyk  ? 4
                                               : 3;
    }
    // An ICC profile names its colour space in four letters at byte 16. Spaces other than these
    // three count as unknown.
    const std::string_view device = base::BigEndianReader(boxes.profile, 16).Bytes(4);
    return device == "GRAY" ? 1 : device == "RGB " ? 3 : device == "CMYK" ? 4 : 0;
}

// Writes the rows of all tiles into one picture. Prepare has to succeed before the first AddRow,
// because it sizes the buffers and fills the targets; SeparateSycc comes once, after the last row.
// The objects given to the constructor are held by reference and have to outlive the builder.
class PictureBuilder {
  public:
    PictureBuilder(const JpxSize& size, const Jp2Boxes& boxes, const JpxOptions& options, int discard,
                   JpxPicture& picture)
        : size_(size),
          boxes_(boxes),
          options_(options),
          step_(uint64_t{1} << discard),
          image_(size.image.Thinned(step_, step_)),
          picture_(picture) {}

    bool Prepare() {
        picture_.fullWidth = size_.image.Width();
        picture_.fullHeight = size_.image.Height();
        picture_.width = image_.Width();
        picture_.height = image_.Height();
        const uint64_t pixels = uint64_t{picture_.width} * picture_.height;
        const bool isTooLarge = options_.pixels > 0 && pixels > base::kMaxPicturePixels;  // for a page
        // ChooseTargets has to run before the bytes are counted below, as it settles the
        // components and bits of the picture.
        if (pixels == 0 || isTooLarge || !ChooseTargets()) return false;
        if (picture_.width * size_.components.size() > kMaxRowSamples) return false;
        const uint64_t bytes = pixels * static_cast<uint64_t>(picture_.components * picture_.bits / 8);
        if (bytes > base::kMaxPictureBytes) return false;
        base::ReserveBlock(picture_.samples, bytes);
        // The new bytes are 0 and stay so where no tile is decoded. 250 by 100 pixels with three
        // components of 16 bits take 150000 bytes.
        picture_.samples.resize(bytes);
        if (std::ranges::any_of(targets_, &Target::isAlpha)) picture_.alpha.resize(pixels);
        picture_.profile = boxes_.profile;
        picture_.isLab = boxes_.colors == Jp2Boxes::Colors::Lab;
        return true;
    }

    // A component with fewer samples than pixels repeats them; the first ones also fill up to the tile's edge.
    void AddRow(const JpxArea& fullTile, size_t component, uint32_t x0, uint32_t y, std::span<const uint16_t> samples) {
        const JpxSize::Component& grid = size_.components[component];
        const JpxArea tile = fullTile.Thinned(step_, step_);
        if (grid.dx > 1) {
            spread_.resize(tile.Width());
            for (uint32_t x = tile.x0; x < tile.x1; ++x) {
                // With dx 2, a tile from pixel 5 and x0 3, pixel 5 falls on column 2, which is
                // raised to 3, the first sample. Pixels 6 and 7 take that sample too, and pixel 8
                // the second. The limit at the other end repeats the last sample.
                spread_[x - tile.x0] = samples[std::min<size_t>(std::max(x / grid.dx, x0) - x0, samples.size() - 1)];
            }
            samples = spread_;
        }
        const uint64_t top = uint64_t{y} * grid.dy, bottom = std::min<uint64_t>(top + grid.dy, tile.y1);
        // With dy 2 and a tile from row 5, sample row 3 covers pixel rows 6 and 7. Its top is less
        // than dy below the tile's edge, so it starts at 5 instead and fills three rows.
        for (uint64_t row = top < uint64_t{tile.y0} + grid.dy ? tile.y0 : top; row < bottom; ++row) {
            for (const Target& target : targets_) {
                // One component can feed several targets, as with the columns of a palette.
                if (target.component != component) continue;
                WriteRow(target, samples, (row - image_.y0) * picture_.width + (tile.x0 - image_.x0));
            }
        }
    }

    // Brightness and colour differences, as photographs may be stored.
    void SeparateSycc() {
        if (!IsSycc()) return;
        const size_t bytes = static_cast<size_t>(picture_.bits / 8);
        const float middle = bytes == 1 ? 128 : 32768, top = 2 * middle - 1;
        for (size_t i = 0; i < picture_.samples.size(); i += 3 * bytes) {
            uint8_t* color = &picture_.samples[i];
            const auto at = [&](size_t j) {
                return static_cast<float>(bytes == 1 ? color[j] : color[2 * j] << 8 | color[2 * j + 1]);
            };
            const float y = at(0), u = at(1) - middle, v = at(2) - middle;
            // With 8 bits, 100, 128 and 228 give a difference of 0 for u and 100 for v, and so
            // 240, 29 and 100 after rounding. The three values are complete before the first is
            // written back over its source.
            const float rgb[3] = {y + 1.402f * v, y - 0.344136f * u - 0.714136f * v, y + 1.772f * u};
            for (size_t j = 0; j < 3; ++j) {
                const int level = static_cast<int>(std::clamp(rgb[j] + 0.5f, 0.0f, top));
                // With one byte to a sample both lines write the same place, so the low byte has
                // to come second.
                color[bytes * j] = static_cast<uint8_t>(level >> 8);
                color[bytes * j + bytes - 1] = static_cast<uint8_t>(level);
            }
        }
    }

  private:
    // Whether the colours are sYCC. Without a box that says so, two components of less resolution than the first can be
    // nothing else.
    bool IsSycc() const {
        if (picture_.components != 3) return false;
        // Comparing dx is enough for the usual layouts, since both 4:2:0 and 4:2:2 halve the
        // colour differences across.
        const auto isThinned = [this](size_t i) { return size_.components[i].dx > size_.components[0].dx; };
        return boxes_.colors == Jp2Boxes::Colors::Sycc ||
               (boxes_.colors == Jp2Boxes::Colors::Unknown && size_.components.size() >= 3 && isThinned(1) &&
                isThinned(2));
    }

    std::vector<Jp2Boxes::Channel> Channels() const {
        if (options_.keepsIndices) return {{0, -1}};
        if (boxes_.palette.columns > 0 && !boxes_.channels.empty()) return boxes_.channels;
        std::vector<Jp2Boxes::Channel> channels;
        for (size_t i = 0; i < boxes_.palette.columns; ++i) channels.push_back({0, static_cast<int>(i)});
        // Component 0 is used up by the palette when there is one. Three columns and two
        // components give four channels: three from the palette and then component 1 as it is.
        for (size_t i = channels.empty() ? 0 : 1; i < size_.components.size(); ++i) channels.push_back({i, -1});
        return channels;
    }

    // What the channels mean: as the file defines them if that makes sense, else the colours first, then opacity.
    std::vector<Jp2Boxes::Definition> Meanings(size_t channels) const {
        std::vector<Jp2Boxes::Definition> colors, meanings;
        for (const Jp2Boxes::Definition& definition : boxes_.definitions) {
            if (definition.channel >= channels || definition.type > 2) continue;
            if (definition.type == 0) {
                colors.push_back(definition);
            } else if (meanings.empty()) {
                // The first opacity counts and further ones are dropped, as the picture has one
                // alpha plane.
                meanings.push_back(definition);
            }
        }
        // More colours than channels means that the file defines a channel twice; fewer than the
        // document asks for would leave it short. Both lead to the guess below.
        const bool fits =
            !colors.empty() && colors.size() <= channels && static_cast<int>(colors.size()) >= options_.colors;
        if (fits && !options_.keepsIndices) {
            // A file that stores blue, green and red in this order still comes out as red, green
            // and blue.
            std::ranges::stable_sort(colors, {}, &Jp2Boxes::Definition::color);
            meanings.insert(meanings.begin(), colors.begin(), colors.end());
            return meanings;
        }
        size_t count = static_cast<size_t>(std::max(options_.colors, ColorCount(boxes_)));
        if (count == 0 && channels == 2 && options_.pixels > 0) count = 1;
        // Up to four channels, more than one left over makes the count doubtful, and all become
        // colours: 1 of 3 turns into 3, while 3 of 4 leaves one for opacity. With 3 of 6 the
        // fourth is opacity and the last two are dropped.
        if (count == 0 || count > channels || (count + 1 < channels && channels <= 4)) count = channels;
        meanings.clear();
        for (size_t i = 0; i < std::min(channels, count + 1); ++i) meanings.push_back({i, i < count ? 0 : 1, 0});
        return meanings;
    }

    // Goes over the meanings twice, because one deep colour makes the whole picture 16 bits and
    // the tables of levels need the final number.
    bool ChooseTargets() {
        const std::vector<Jp2Boxes::Channel> channels = Channels();
        if (channels.size() > kMaxChannels) return false;
        const std::vector<Jp2Boxes::Definition> meanings = Meanings(channels.size());
        picture_.fileBits = size_.components[0].depth;
        picture_.bits = 8;
        for (const Jp2Boxes::Definition& meaning : meanings) {
            const Jp2Boxes::Channel& channel = channels[meaning.channel];
            // The component is checked first, since Depth uses it as an index. A depth of at most
            // 16 keeps the levels within their type.
            if (channel.component >= size_.components.size() || Depth(channel) > 16) return false;
            if (Depth(channel) > 8 && meaning.type == 0 && !options_.keepsIndices) picture_.bits = 16;
        }
        for (const Jp2Boxes::Definition& meaning : meanings) {
            const Jp2Boxes::Channel& channel = channels[meaning.channel];
            const bool isAlpha = meaning.type != 0;
            targets_.push_back(
                {channel.component, Levels(channel, isAlpha ? 8 : picture_.bits), targets_.size(), isAlpha});
            if (!isAlpha) ++picture_.components;
            if (meaning.type == 2) picture_.isPremultiplied = true;
        }
        return true;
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
        // Indexed by the sample as it is stored, so the component sets the size, even when the
        // palette behind it is deeper or shallower.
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
                    // Of 4 bits, 9 becomes 9 * 255 / 15 = 153 and the highest value, 15, becomes
                    // 255.
                    level = level * ((1u << bits) - 1) / highest;
                } else {
                    // Of 10 bits, 1023 becomes 65472 in 16 bits, or 255 for opacity, which stays
                    // at 8.
                    level = bits == 16 ? level << (16 - depth) : level >> (depth - 8);
                }
            }
            levels[value] = static_cast<uint16_t>(options_.keepsIndices ? std::min(level, 255u) : level);
        }
        return levels;
    }

    // `at` counts pixels from the start of the picture. Each sample is an index into the levels,
    // so it has to lie below the power of two that the component's depth gives.
    void WriteRow(const Target& target, std::span<const uint16_t> row, size_t at) {
        const uint16_t *levels = target.levels.data(), *samples = row.data();
        const size_t count = row.size();
        if (target.isAlpha) {
            uint8_t* out = picture_.alpha.data() + at;
            for (size_t i = 0; i < count; ++i) out[i] = static_cast<uint8_t>(levels[samples[i]]);
            return;
        }
        const size_t step = static_cast<size_t>(picture_.components);
        if (picture_.bits == 8) {
            // The green of pixel 10 in an RGB picture is at byte 10 * 3 + 1 = 31; with 16 bits it
            // takes bytes 62 and 63.
            uint8_t* out = picture_.samples.data() + at * step + target.place;
            for (size_t i = 0; i < count; ++i) out[i * step] = static_cast<uint8_t>(levels[samples[i]]);
        } else {
            uint8_t* out = picture_.samples.data() + 2 * (at * step + target.place);
            for (size_t i = 0; i < count; ++i) {
                out[2 * i * step] = static_cast<uint8_t>(levels[samples[i]] >> 8);
                out[2 * i * step + 1] = static_cast<uint8_t>(levels[samples[i]]);
            }
        }
    }

    const JpxSize& size_;
    const Jp2Boxes& boxes_;
    const JpxOptions& options_;
    const uint64_t step_;  // points of the reference grid to a pixel
    // Initialised from `step_`, which therefore has to be declared before it.
    const JpxArea image_;
    JpxPicture& picture_;
    std::vector<Target> targets_;
    std::vector<uint16_t> spread_;
};

// Starts from a copy of the main header's parameters, so what one tile changes does not reach the
// next.
std::optional<JpxParameters> ParametersOf(const JpxCodestream& codestream, const JpxCodestream::Tile& tile) {
    JpxParameters parameters = codestream.parameters;
    for (const JpxCodestream::Segment& segment : tile.header) {
        if (!parameters.Read(segment.marker, base::BigEndianReader(segment.content))) return std::nullopt;
    }
    return parameters;
}

// The resolutions that a smaller picture does without, each of which halves it.
int DiscardedResolutions(const JpxCodestream& codestream, const JpxOptions& options, uint64_t pixels) {
    if (options.keepsIndices) return 0;  // between two indices there is no colour
    // Rounds down to a power of two: 5 has a bit width of 3, so two resolutions go and the picture
    // is a quarter as wide. For a document, more are left out while the pixels, quartered each
    // time, are still too many.
    int discard = static_cast<int>(std::bit_width(std::max(options.reduce, 1u))) - 1;
    while (options.pixels > 0 && discard < 16 && pixels >> 2 * discard > base::kMaxPicturePixels) ++discard;
    const auto limitBy = [&discard](const JpxParameters& parameters) {
        // All tiles and components land in one picture with one step, so the one with the fewest
        // levels decides.
        for (const JpxCoding& coding : parameters.coding) discard = std::min(discard, coding.levels);
    };
    limitBy(codestream.parameters);
    for (const auto& [index, tile] : codestream.tiles) {
        if (discard == 0 || tile.header.empty()) continue;
        if (const auto parameters = ParametersOf(codestream, tile)) limitBy(*parameters);
    }
    return discard;
}

}  // namespace

bool DecodeJpx(std::string_view data, const JpxOptions& options, JpxPicture& picture) {
    const Jp2Boxes boxes = ReadJp2Boxes(data);
    JpxCodestream codestream;
    if (!codestream.Read(boxes.codestream)) return false;
    const JpxSize& size = codestream.size;
    const uint64_t pixels = uint64_t{size.image.Width()} * size.image.Height();
    // 1000 bytes with three components allow (8388608 + 2048000) / 3 = 3478869 pixels, unless the
    // document names at least as many as the picture has.
    if (pixels > options.pixels && pixels > (kUsualSamples + kSamplesPerByte * data.size()) / size.components.size())
        return false;

    const int discard = DiscardedResolutions(codestream, options, pixels);
    picture = {};
    PictureBuilder builder(size, boxes, options, discard, picture);
    if (!builder.Prepare()) return false;

    JpxBudget budget(static_cast<int64_t>(data.size()));
    for (const auto& [index, parts] : codestream.tiles) {
        const std::optional<JpxParameters> parameters = ParametersOf(codestream, parts);
        if (index >= size.TileCount() || parts.packets.empty() || !parameters) continue;
        // The tile looks into this string when there are several parts, so it has to live as long
        // as the tile. A single part is used in place without a copy.
        std::string joined;
        if (parts.packets.size() > 1) {
            for (std::string_view part : parts.packets) joined += part;
        }
        JpxTile tile{size.Tile(index), joined.empty() ? parts.packets[0] : joined, parts.packetHeaders, {}};
        // False means that the budget is spent. The tiles before this one stay in the picture, and
        // the call still succeeds.
        if (!ReadJpxPackets(size, *parameters, options.layerLimit > 0 ? options.layerLimit : INT32_MAX, budget, tile))
            break;
        ReconstructJpxTile(tile, size, *parameters, discard,
                           [&](size_t component, uint32_t x, uint32_t y, auto samples) {
                               builder.AddRow(tile.area, component, x, y, samples);
                           });
    }
    builder.SeparateSycc();
    return true;
}

}  // namespace tavro
