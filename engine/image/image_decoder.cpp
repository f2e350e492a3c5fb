/*
 * Decodes the image objects of a PDF into a Picture of colour samples and, where there is a mask,
 * an alpha raster, and rewrites inline images as such objects. The colour comes first: its header
 * and colour space are read, the codec delivers the samples, and the rows are converted and shrunk
 * towards the wanted size. Then a soft mask or explicit mask goes through the same path in a
 * second decoder and becomes the alpha. A matte can be removed only after both, as it needs the
 * final colour space and both rasters.
 */
#include "engine/image/image_decoder.h"

#include <algorithm>
#include <optional>

#include "engine/image/color/color_space.h"
#include "engine/image/image_samples.h"
#include "engine/image/raster_reducer.h"
#include "engine/image/row_converter.h"
#include "platform/base/jpeg.h"

namespace tavro {
namespace {

// Sides up to 2^24 fit 32 bits, and their product fits 64.
constexpr int64_t kMaxSide = 1 << 24;

struct Size {
    uint32_t width = 0, height = 0;
};

// How many times smaller each way a picture may come; the size is rounded up then.
uint32_t Reduction(Size picture, const PictureOptions& options) {
    const auto of = [](uint32_t own, uint32_t wanted) {
        // Dividing the gaps between samples makes the rounded-up size no smaller than wanted: 1000
        // for 300 gives 999 / 299 = 3, and ReducedSize keeps 999 / 3 + 1 = 334. A wanted size of 0
        // sets no limit, and one above the picture's own gives 0, which is raised to 1 below.
        return wanted == 0 || own == 0 ? 1 : wanted == 1 ? own : (own - 1) / (wanted - 1);
    };
    // The smaller of the two factors, so that neither side falls below what is wanted.
    return std::max(1u, std::min(of(picture.width, options.wantedWidth), of(picture.height, options.wantedHeight)));
}

// The size to keep: within the limit for pictures even where the file's own is not.
Size ReducedSize(Size picture, uint64_t reduction) {
    Size size;
    do {
        // Needs sides of at least 1, as 0 - 1 would wrap around, and ReadColor refuses empty
        // samples before. The division rounds up, so each side keeps at least one pixel and the
        // loop ends.
        size = {static_cast<uint32_t>((picture.width - 1) / reduction + 1),
                static_cast<uint32_t>((picture.height - 1) / reduction + 1)};
        ++reduction;
    } while (uint64_t{size.width} * size.height > base::kMaxPicturePixels);
    return size;
}

// Masks should be grey, but some come as colour pictures.
Raster ToGrey(Raster raster) {
    if (raster.channels == 1) return raster;
    Raster grey{raster.width, raster.height, 1, std::vector<uint8_t>(raster.samples.size() / 3)};
    const uint8_t* color = raster.samples.data();
    for (uint8_t& level : grey.samples) {
        // The weights add up to 256 and 128 rounds, so white stays (255 * 256 + 128) >> 8 = 255.
        level = static_cast<uint8_t>((77 * color[0] + 151 * color[1] + 28 * color[2] + 128) >> 8);
        color += 3;
    }
    return grey;
}

// /Mask as an array: pixels whose samples all lie within its ranges are left out.
class ColorKey {
  public:
    ColorKey(const std::vector<double>& ranges, const ImageSamples& samples) {
        const size_t count = 2 * static_cast<size_t>(samples.components);
        // Too few ranges for the components leave the limits empty, which turns the key off.
        if (ranges.size() < count) return;
        // A 16-bit limit of 65535 becomes 255.99 and is cut to 255, the scale of the unpacked
        // bytes.
        const double scale = samples.bits == 16 ? 1.0 / 256 : 1;  // only the high byte is unpacked
        for (size_t i = 0; i < count; ++i)
            limits_.push_back(static_cast<int>(std::clamp(ranges[i], 0.0, 65535.0) * scale));
        // One-bit samples that arrive inverted need their limits inverted too. The ends change
        // places so that the lower stays first: 0 to 0 becomes 1 to 1.
        if (samples.isInverted) limits_ = {1 - limits_[1], 1 - limits_[0]};
    }
    explicit operator bool() const { return !limits_.empty(); }
    // Expects one byte per component, before any decoding or colour conversion, because the ranges
    // refer to raw samples. Both ends belong to a range.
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
    // A lower and an upper limit for each component in turn.
    std::vector<int> limits_;
};

// Serves one image. It keeps references to the source and the resources, which must outlive it,
// and the colour space that ReadColor settles on.
class PictureDecoder {
  public:
    PictureDecoder(const ObjectSource& source, const IPtr<IPdfDict>& resources, const PictureOptions& options)
        : source_(source), resources_(resources), options_(options) {}

    std::shared_ptr<const Picture> Decode(const IPtr<IPdfStreamObj>& image) {
        auto picture = std::make_shared<Picture>();
        const IPtr<IPdfStreamObj> softMask = AsStream(source_.ResolveKey(image, "SMask"));
        const std::vector<double> matte = softMask ? source_.Numbers(softMask->Get("Matte")) : std::vector<double>();
        // Clearing the options before either image is read asks for both in full size.
        if (!matte.empty()) options_ = {};  // colour and mask have to match pixel by pixel
        if (!ReadColor(image, *picture)) return nullptr;
        // A stencil is coverage itself and takes no further mask.
        if (picture->isStencil) return picture;
        if (softMask) {
            // Replaces any alpha that came with the samples. If the mask cannot be read, the
            // picture stays as it is.
            ReadMask(softMask, *picture);
            // The matte is given in the picture's own colour space, so this relies on the space
            // that ReadColor has left.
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
            // Clipped before it is narrowed to int, so that a huge number in the file cannot turn
            // into another one.
            header.bits = static_cast<int>(std::clamp<int64_t>(source_.IntKey(image, "BitsPerComponent", 0), 0, 99));
            if (image->Has("ColorSpace")) space_ = ColorSpace::Load(source_, image->Get("ColorSpace"), resources_);
        }
        // The samples of a mask are no colours, whatever profile it names or the page has for greys.
        if (isMask_ && space_ && space_->ColorSpaceComponents() == 1 &&
            space_->GetKind() != ColorSpace::Kind::Indexed) {
            space_ = ColorSpace::Device(1);
        }
        if (space_) {
            header.components = space_->ColorSpaceComponents();
            header.isIndexed = space_->GetKind() == ColorSpace::Kind::Indexed;
        }

        const std::vector<double> keyRanges = source_.Numbers(image->Get("Mask"));
        // With a colour key no reduction is asked of the codec: averaged samples could fall in or
        // out of the ranges where the file's own do not.
        if (keyRanges.empty()) header.reduce = Reduction({header.width, header.height}, options_);
        ImageSamples samples;
        if (!ReadImageSamples(source_, image, header, samples) || samples.width == 0 || samples.height == 0)
            return false;
        std::vector<double> decode = DecodeArray(image, picture.isStencil);
        // Also the case when the image names no colour space, as the samples may bring their own.
        if (!space_ || space_->ColorSpaceComponents() != samples.components) {
            // The codec knows better. What was to hold for a grey holds for all colours.
            const size_t numbers = 2 * static_cast<size_t>(samples.components);
            // The range of an indexed image maps to places in a palette and means nothing for real
            // colours. Otherwise the last pair is repeated: 1 0 becomes 1 0 1 0 1 0 for three
            // components.
            if (header.isIndexed) decode.clear();
            while (decode.size() >= 2 && decode.size() < numbers) decode.push_back(decode[decode.size() - 2]);
            space_ = samples.ownColors ? samples.ownColors : ColorSpace::Device(samples.components);
            if (space_->ColorSpaceComponents() != samples.components) return false;
        }
        // The picture reports its full size even when its rasters are smaller.
        picture.width = samples.fullWidth;
        picture.height = samples.fullHeight;
        const uint32_t left =
            static_cast<uint32_t>(std::max<uint64_t>(1, uint64_t{header.reduce} * samples.width / samples.fullWidth));
        if (!ConvertRows(samples, decode, keyRanges, left, picture)) return false;
        if (picture.isStencil) picture.color = ToGrey(std::move(picture.color));
        const int64_t ownAlpha = source_.IntKey(image, "SMaskInData", 0);
        if (ownAlpha > 0 && !samples.alpha.empty()) {
            // Samples that carry their own alpha have it used only when the image asks for it; the
            // value 2 says that the colours are premultiplied.
            picture.alpha = {samples.width, samples.height, 1, std::move(samples.alpha)};
            if (samples.isPremultiplied || ownAlpha == 2) RemoveMatte(Rgb(), picture);
        }
        return true;
    }

    // The sample 0 of a stencil is the one that paints.
    std::vector<double> DecodeArray(const IPtr<IPdfDict>& image, bool isStencil) const {
        std::vector<double> decode = source_.Numbers(image->Get("Decode"));
        if (!isStencil) return decode;
        // The result has two possible forms, whatever numbers the file gives, so that a stencil's
        // converted samples are plain coverage.
        const bool isReversed = decode.size() >= 2 && decode[0] > decode[1];
        return isReversed ? std::vector<double>{0, 1} : std::vector<double>{1, 0};
    }

    bool ConvertRows(ImageSamples& samples, const std::vector<double>& decode, const std::vector<double>& keyRanges,
                     uint32_t reduction, Picture& picture) const {
        RowConverter converter(*space_, decode, samples);
        const ColorKey key(keyRanges, samples);
        const Size size = ReducedSize({samples.width, samples.height}, reduction);
        const bool keepsSize = size.width == samples.width && size.height == samples.height;
        // The bytes can be taken over whole if nothing has to be scaled, converted or keyed. A key
        // rules this out, as its alpha is made row by row below.
        if (keepsSize && converter.ChangesNothing() && !key && !samples.bytes.empty()) {
            picture.color = {size.width, size.height, converter.Channels(), std::move(samples.bytes)};
            return true;
        }
        RasterReducer color(samples.width, samples.height, converter.Channels(), size.width, size.height);
        std::optional<RasterReducer> alpha;
        if (key) alpha.emplace(samples.width, samples.height, 1, size.width, size.height);
        std::vector<uint8_t> keyed(key ? samples.width : 0);
        for (uint32_t y = 0; y < samples.height; ++y) {
            const uint8_t* packed = samples.NextRow();
            // No first row means no picture, but data that ends later still gives the rows it has.
            if (!packed && y == 0) return false;
            if (!packed) break;
            if (key) {
                // The key tests the unpacked samples, while the colours are converted apart from
                // the same packed row.
                key.Apply(converter.Unpack(packed), samples.width, keyed.data());
                alpha->AddRow(keyed.data());
            }
            color.AddRow(converter.Convert(packed));
        }
        // Missing samples count as 0, but a stencil must not paint what the file does not have.
        const std::vector<uint8_t> zeros(samples.RowBytes() + 3);
        // By default sample 0 of a stencil converts to full coverage, so its zeros are passed as
        // they are, not through the converter.
        picture.color = color.Finish(picture.isStencil ? zeros.data() : converter.Convert(zeros.data()));
        if (alpha) picture.alpha = alpha->Finish(zeros.data());
        return true;
    }

    // A soft mask's grey, or the coverage of a stencil.
    void ReadMask(const IPtr<IPdfStreamObj>& image, Picture& picture) const {
        Picture mask;
        // A decoder of its own keeps the picture's colour space from being overwritten. Calling
        // ReadColor alone means that masks of the mask are ignored.
        PictureDecoder decoder(source_, resources_, options_);
        decoder.isMask_ = true;
        // The mask is reduced from its own size, so its raster need not match that of the colours.
        if (decoder.ReadColor(image, mask)) picture.alpha = ToGrey(std::move(mask.color));
    }

    // The colours were mixed with the matte by the mask; without it they are c = m + (c' - m) / a.
    static void RemoveMatte(Rgb matte, Picture& picture) {
        const Raster& alpha = picture.alpha;
        Raster& color = picture.color;
        // The formula needs one coverage for each pixel, so rasters of different sizes are left
        // unchanged.
        if (alpha.width != color.width || alpha.height != color.height) return;
        const int base[3] = {matte.r, matte.g, matte.b};
        const size_t channels = static_cast<size_t>(color.channels);
        for (size_t i = 0; i < alpha.samples.size(); ++i) {
            const int coverage = alpha.samples[i];
            // Coverage 0 would divide by zero, and at 255 the colour is already the true one.
            if (coverage == 0 || coverage == 255) continue;
            for (size_t j = 0; j < channels; ++j) {
                uint8_t& level = color.samples[i * channels + j];
                // With a matte of 0, a level of 60 under coverage 128 becomes 60 * 255 / 128 =
                // 119. Rounded samples can lead outside the range of a byte, hence the clamp.
                level = static_cast<uint8_t>(std::clamp(base[j] + (level - base[j]) * 255 / coverage, 0, 255));
            }
        }
    }

    uint32_t Length(const IPtr<IPdfDict>& image, const char* key) const {
        return static_cast<uint32_t>(std::clamp<int64_t>(source_.IntKey(image, key, 0), 0, kMaxSide));
    }

    const ObjectSource& source_;
    const IPtr<IPdfDict>& resources_;
    // A copy, because Decode clears it when there is a matte.
    PictureOptions options_;
    // Set by ReadMask before it calls ReadColor, which then reads a single component as plain grey
    // unless it is indexed.
    bool isMask_ = false;
    // Null until ReadColor finds a space, and replaced there when the samples have another number
    // of components.
    std::shared_ptr<const ColorSpace> space_;
};

// The short forms that PDF allows for the keys of inline images. Only keys are mapped, and values
// pass through as they stand.
constexpr struct {
    std::string_view shortName, name;
} kInlineKeys[] = {
    {"BPC", "BitsPerComponent"}, {"CS", "ColorSpace"}, {"D", "Decode"},
    {"DP", "DecodeParms"},       {"F", "Filter"},      {"H", "Height"},
    {"IM", "ImageMask"},         {"I", "Interpolate"}, {"W", "Width"},
};

}  // namespace

// Each call gets a fresh decoder, as decoding changes its options and colour space. A null image
// gives null.
std::shared_ptr<const Picture> DecodeImageXObject(const ObjectSource& source, const IPtr<IPdfStreamObj>& image,
                                                  const IPtr<IPdfDict>& resources, const PictureOptions& options) {
    return image ? PictureDecoder(source, resources, options).Decode(image) : nullptr;
}

IPtr<IPdfStreamObj> InlineImageToXObject(const IPtr<IPdfDict>& dict, std::string_view data) {
    const IPtr<IPdfStreamObj> image = NewPdfStreamObj();
    // A null dictionary gives a stream that has data but no keys.
    for (uint32_t i = 0; dict && i < dict->Count(); ++i) {
        const std::string key = dict->KeyAt(i);
        const auto* row = std::ranges::find_if(kInlineKeys, [&](const auto& entry) { return entry.shortName == key; });
        // Where a key stands in both forms, the short one holds.
        if (row != std::end(kInlineKeys)) {
            // Set replaces a long form that came earlier, and the test below skips one that comes
            // later, so the order of the keys does not matter.
            image->Set(std::string(row->name), dict->ValueAt(i));
        } else if (!image->Has(key)) {
            image->Set(key, dict->ValueAt(i));
        }
    }
    image->SetData(data.data(), data.size());
    return image;
}

}  // namespace tavro
