#include "engine/image/image_decoder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <optional>

#include "engine/image/color_space.h"
#include "engine/image/image_samples.h"
#include "engine/image/raster_reducer.h"
#include "engine/image/unpack_samples.h"
#include "platform/base/jpeg.h"

namespace tavro {
namespace {

using Table = std::array<uint8_t, 256>;

constexpr int kMaxBits = 8;  // of a sample after unpacking; deeper ones keep their high byte

struct Size {
    uint32_t width = 0, height = 0;
};

// How many times smaller each way a picture may come.
uint32_t Reduction(Size picture, const PictureOptions& options) {
    const uint32_t across = options.wantedWidth ? picture.width / options.wantedWidth : 1;
    const uint32_t down = options.wantedHeight ? picture.height / options.wantedHeight : 1;
    return std::max(1u, std::min(across, down));
}

// The size to keep: within the limit for pictures even where the file's own is not.
Size ReducedSize(Size picture, uint32_t reduction) {
    Size size;
    do {
        size = {std::max(1u, picture.width / reduction), std::max(1u, picture.height / reduction)};
        ++reduction;
    } while (uint64_t{size.width} * size.height > base::kMaxPicturePixels);
    return size;
}

// What /Decode makes of the values of one component, spread over 0 to 255 as colour spaces take them.
Table DecodeTable(const std::vector<double>& decode, size_t component, int depth, const ColorSpace& space) {
    const double highest = (1 << std::min(depth, kMaxBits)) - 1;
    const bool isIndexed = space.GetKind() == ColorSpace::Kind::Indexed;
    const ColorSpace::Limits limits = space.ComponentLimits(static_cast<int>(component));
    double first = isIndexed ? 0 : limits.low;
    double last = isIndexed ? highest : limits.high;
    if (decode.size() > 2 * component + 1) {
        first = decode[2 * component];
        last = decode[2 * component + 1];
    }
    Table table{};
    for (int value = 0; value <= static_cast<int>(highest); ++value) {
        double place = first + (last - first) * value / highest;
        if (!isIndexed && limits.high > limits.low) place = 255 * (place - limits.low) / (limits.high - limits.low);
        table[static_cast<size_t>(value)] = static_cast<uint8_t>(std::lrint(place > 0 ? std::min(place, 255.0) : 0));
    }
    return table;
}

// Turns rows of samples into grey or RGB.
class RowConverter {
  public:
    RowConverter(const ColorSpace& space, const std::vector<double>& decode, int depth, uint64_t pixels)
        : space_(space), isSmall_(pixels <= kFewPixels) {
        const size_t components = static_cast<size_t>(space.ColorSpaceComponents());
        for (size_t i = 0; i < components; ++i) tables_.push_back(DecodeTable(decode, i, depth, space));
        isPlain_ = std::ranges::all_of(tables_, [](const Table& table) {
            for (size_t i = 0; i < table.size(); ++i) {
                if (table[i] != i) return false;
            }
            return true;
        });
        if (components == 1) PrepareColors();
    }
    int Channels() const { return isGrey_ ? 1 : 3; }

    // May change the samples.
    void Convert(uint8_t* samples, size_t count, uint8_t* out) const {
        if (isGrey_) {
            for (size_t i = 0; i < count; ++i) out[i] = colors_[3 * size_t{samples[i]}];
        } else if (!colors_.empty()) {
            for (size_t i = 0; i < count; ++i) std::memcpy(out + 3 * i, &colors_[3 * size_t{samples[i]}], 3);
        } else {
            if (!isPlain_) Decode(samples, count);
            isSmall_ ? space_.FewToRgb(samples, count, out) : space_.RowToRgb(samples, count, out);
        }
    }

  private:
    static constexpr uint64_t kFewPixels = 1 << 16;

    // With one component there are at most 256 colours.
    void PrepareColors() {
        colors_.resize(3 * 256);
        space_.RowToRgb(tables_[0].data(), 256, colors_.data());
        isGrey_ = true;
        for (size_t i = 0; i < colors_.size(); i += 3) {
            isGrey_ = isGrey_ && colors_[i] == colors_[i + 1] && colors_[i] == colors_[i + 2];
        }
    }
    void Decode(uint8_t* samples, size_t count) const {
        for (size_t i = 0; i < count; ++i) {
            for (const Table& table : tables_) {
                *samples = table[*samples];
                ++samples;
            }
        }
    }

    const ColorSpace& space_;
    std::vector<Table> tables_;
    std::vector<uint8_t> colors_;  // of each sample value, for a single component
    const bool isSmall_;
    bool isPlain_ = false;
    bool isGrey_ = false;
};

// /Mask as an array: pixels whose samples all lie within its ranges are left out.
class ColorKey {
  public:
    ColorKey(const std::vector<double>& ranges, int components, int bits) {
        if (ranges.size() < 2 * static_cast<size_t>(components)) return;
        const double scale = bits > kMaxBits ? 1.0 / 256 : 1;
        for (size_t i = 0; i < 2 * static_cast<size_t>(components); ++i) {
            limits_.push_back(static_cast<int>(std::clamp(ranges[i], 0.0, 65535.0) * scale));
        }
    }
    explicit operator bool() const { return !limits_.empty(); }
    void Apply(const uint8_t* samples, size_t count, uint8_t* alpha) const {
        const size_t components = limits_.size() / 2;
        for (size_t i = 0; i < count; ++i, samples += components) {
            bool isMasked = true;
            for (size_t j = 0; j < components; ++j) {
                isMasked = isMasked && samples[j] >= limits_[2 * j] && samples[j] <= limits_[2 * j + 1];
            }
            alpha[i] = isMasked ? 0 : 255;
        }
    }

  private:
    std::vector<int> limits_;
};

class PictureDecoder {
  public:
    PictureDecoder(const ObjectSource& source, const IPtr<IPdfDict>& resources, const PictureOptions& options)
        : source_(source), resources_(resources), options_(options) {}

    std::shared_ptr<const Picture> Decode(const IPtr<IPdfStreamObj>& image) {
        auto picture = std::make_shared<Picture>();
        const IPtr<IPdfStreamObj> softMask = AsStream(source_.ResolveKey(image, "SMask"));
        const std::vector<double> matte = softMask ? source_.Numbers(softMask->Get("Matte")) : std::vector<double>();
        if (!matte.empty()) options_ = {};  // colour and mask have to match pixel by pixel
        if (!ReadColor(image, *picture)) return nullptr;
        if (picture->isStencil) return picture;
        if (softMask) {
            ReadMask(softMask, *picture);
            if (!matte.empty()) RemoveMatte(space_->ColorToRgb(matte), *picture);
        } else if (const auto mask = AsStream(source_.ResolveKey(image, "Mask"))) {
            ReadMask(mask, *picture);
        }
        return picture;
    }

  private:
    bool ReadColor(const IPtr<IPdfStreamObj>& image, Picture& picture) {
        picture.isStencil = GetBoolOr(source_.ResolveKey(image, "ImageMask"), false);
        picture.interpolate = GetBoolOr(source_.ResolveKey(image, "Interpolate"), false);
        ImageHeader header;
        header.width = Length(image, "Width");
        header.height = Length(image, "Height");
        header.bits = 1;
        if (picture.isStencil) {
            space_ = ColorSpace::Device(1);
        } else {
            header.bits = static_cast<int>(std::clamp<int64_t>(source_.IntKey(image, "BitsPerComponent", 0), 0, 99));
            if (image->Has("ColorSpace")) space_ = ColorSpace::Load(source_, image->Get("ColorSpace"), resources_);
        }
        if (space_) {
            header.components = space_->ColorSpaceComponents();
            header.isIndexed = space_->GetKind() == ColorSpace::Kind::Indexed;
        }

        const std::vector<double> keyRanges = source_.Numbers(image->Get("Mask"));
        if (keyRanges.empty()) header.reduce = Reduction({header.width, header.height}, options_);
        ImageSamples samples;
        if (!ReadImageSamples(source_, image, header, samples) || samples.width == 0 || samples.height == 0)
            return false;
        if (!space_ || space_->ColorSpaceComponents() != samples.components) {
            space_ = samples.ownColors ? samples.ownColors : ColorSpace::Device(samples.components);
            if (space_->ColorSpaceComponents() != samples.components) return false;
        }
        picture.width = samples.fullWidth;
        picture.height = samples.fullHeight;
        const uint32_t left =
            static_cast<uint32_t>(std::max<uint64_t>(1, uint64_t{header.reduce} * samples.width / samples.fullWidth));
        if (!ConvertRows(samples, DecodeArray(image, picture.isStencil), keyRanges, left, picture)) return false;
        if (source_.IntKey(image, "SMaskInData", 0) > 0) TakeOwnAlpha(samples, picture);
        return true;
    }

    void TakeOwnAlpha(ImageSamples& samples, Picture& picture) const {
        picture.alpha = {samples.width, samples.height, samples.alpha.empty() ? 0 : 1, std::move(samples.alpha)};
        if (samples.isPremultiplied) RemoveMatte(Rgb(), picture);
    }

    // The sample 0 of a stencil is the one that paints.
    std::vector<double> DecodeArray(const IPtr<IPdfDict>& image, bool isStencil) const {
        std::vector<double> decode = source_.Numbers(image->Get("Decode"));
        if (!isStencil) return decode;
        const bool isReversed = decode.size() >= 2 && decode[0] > decode[1];
        return isReversed ? std::vector<double>{0, 1} : std::vector<double>{1, 0};
    }

    bool ConvertRows(const ImageSamples& samples, const std::vector<double>& decode,
                     const std::vector<double>& keyRanges, uint32_t reduction, Picture& picture) const {
        const std::string_view data = samples.Data();
        const uint64_t rowBytes = samples.RowBytes();
        if (data.size() < rowBytes / 2 || data.empty()) return false;

        const RowConverter converter(*space_, decode, samples.depth, uint64_t{samples.width} * samples.height);
        const ColorKey key(keyRanges, samples.components, samples.bits);
        const Size size = ReducedSize({samples.width, samples.height}, reduction);
        RasterReducer color(samples.width, samples.height, converter.Channels(), size.width, size.height);
        std::optional<RasterReducer> alpha;
        if (key) alpha.emplace(samples.width, samples.height, 1, size.width, size.height);

        const size_t rowSamples = size_t{samples.width} * static_cast<size_t>(samples.components);
        std::vector<uint8_t> row(rowSamples + kUnpackSlack);
        std::string cutRow;
        for (uint32_t y = 0; y < samples.height && y * rowBytes < data.size(); ++y) {
            std::string_view packed = data.substr(y * rowBytes, rowBytes);
            if (packed.size() < rowBytes) {
                cutRow = packed;
                cutRow.resize(rowBytes);
                packed = cutRow;
            }
            UnpackSamples(reinterpret_cast<const uint8_t*>(packed.data()), samples.bits, rowSamples, row.data());
            if (alpha) {
                key.Apply(row.data(), samples.width, alpha->NextRow());
                alpha->AddRow();
            }
            converter.Convert(row.data(), samples.width, color.NextRow());
            color.AddRow();
        }
        // Missing samples count as 0, but a stencil must not paint what the file does not have.
        std::fill(row.begin(), row.end(), 0);
        uint8_t missing[3] = {};
        if (!picture.isStencil) converter.Convert(row.data(), 1, missing);
        color.FillRest(missing);
        picture.color = color.Take();
        if (alpha) picture.alpha = alpha->Take();
        return true;
    }

    // A soft mask's grey, or the coverage of a stencil.
    void ReadMask(const IPtr<IPdfStreamObj>& image, Picture& picture) const {
        Picture mask;
        PictureDecoder decoder(source_, resources_, options_);
        if (decoder.ReadColor(image, mask) && mask.color.channels == 1) picture.alpha = std::move(mask.color);
    }

    // The colours were mixed with the matte by the mask; without it they are c = m + (c' - m) / a.
    static void RemoveMatte(Rgb matte, Picture& picture) {
        const Raster& alpha = picture.alpha;
        Raster& color = picture.color;
        if (alpha.width != color.width || alpha.height != color.height) return;
        const int base[3] = {matte.r, matte.g, matte.b};
        const size_t channels = static_cast<size_t>(color.channels);
        for (size_t i = 0; i < alpha.samples.size(); ++i) {
            const int coverage = alpha.samples[i];
            if (coverage == 0 || coverage == 255) continue;
            for (size_t j = 0; j < channels; ++j) {
                uint8_t& level = color.samples[i * channels + j];
                level = static_cast<uint8_t>(std::clamp(base[j] + (level - base[j]) * 255 / coverage, 0, 255));
            }
        }
    }

    uint32_t Length(const IPtr<IPdfDict>& image, const char* key) const {
        return static_cast<uint32_t>(std::clamp<int64_t>(source_.IntKey(image, key, 0), 0, INT32_MAX));
    }

    const ObjectSource& source_;
    const IPtr<IPdfDict>& resources_;
    PictureOptions options_;
    std::shared_ptr<const ColorSpace> space_;
};

constexpr struct {
    std::string_view shortName, name;
} kInlineKeys[] = {
    {"BPC", "BitsPerComponent"}, {"CS", "ColorSpace"}, {"D", "Decode"},
    {"DP", "DecodeParms"},       {"F", "Filter"},      {"H", "Height"},
    {"IM", "ImageMask"},         {"I", "Interpolate"}, {"W", "Width"},
};

}  // namespace

std::shared_ptr<const Picture> DecodeImageXObject(const ObjectSource& source, const IPtr<IPdfStreamObj>& image,
                                                  const IPtr<IPdfDict>& resources, const PictureOptions& options) {
    return image ? PictureDecoder(source, resources, options).Decode(image) : nullptr;
}

IPtr<IPdfStreamObj> InlineImageToXObject(const IPtr<IPdfDict>& dict, std::string_view data) {
    const IPtr<IPdfStreamObj> image = NewPdfStreamObj();
    for (uint32_t i = 0; dict && i < dict->Count(); ++i) {
        const std::string key = dict->KeyAt(i);
        const auto* row = std::ranges::find_if(kInlineKeys, [&](const auto& entry) { return entry.shortName == key; });
        image->Set(row == std::end(kInlineKeys) ? key : std::string(row->name), dict->ValueAt(i));
    }
    image->SetData(data.data(), data.size());
    return image;
}

}  // namespace tavro
