#include "engine/image/image_samples.h"

#include <algorithm>
#include <bit>

#include "engine/image/ccitt_fax.h"
#include "engine/image/color_space_kinds.h"
#include "engine/image/jbig2.h"
#include "engine/image/jpx_decoder.h"
#include "platform/base/jpeg.h"

namespace tavro {
namespace {

bool ReadPlainSamples(std::string data, const ImageHeader& header, ImageSamples& samples) {
    samples.bits = header.bits ? header.bits : 8;
    if (!std::has_single_bit(static_cast<unsigned>(samples.bits)) || samples.bits > 16) return false;
    samples.components = header.components;
    if (samples.components == 0) {
        // Without a colour space the amount of data tells.
        const uint64_t plane = (uint64_t{header.width} * static_cast<uint64_t>(samples.bits) + 7) / 8 * header.height;
        samples.components = data.size() >= 4 * plane ? 4 : data.size() >= 3 * plane ? 3 : 1;
    }
    samples.width = samples.fullWidth = header.width;
    samples.height = samples.fullHeight = header.height;
    samples.depth = samples.bits;
    samples.Keep(std::move(data));
    return true;
}

bool ReadJpegSamples(const std::string& data, const IPtr<IPdfDict>& parameters, const ObjectSource& source,
                     const ImageHeader& header, ImageSamples& samples) {
    base::JpegInfo info;
    base::JpegPicture picture;
    if (!base::ReadJpegInfo(data, info)) return false;
    const int transform = static_cast<int>(source.IntKey(parameters, "ColorTransform", -1));
    const int scale = static_cast<int>(std::bit_floor(std::clamp(header.reduce, 1u, 8u)));
    if (!base::DecodeJpeg(data, base::JpegColours::Native, picture, transform, scale)) return false;
    samples.fullWidth = info.width;
    samples.fullHeight = info.height;
    samples.width = picture.width;
    samples.height = picture.height;
    samples.components = picture.components;
    samples.bits = samples.depth = 8;
    samples.Keep(std::move(picture.samples));
    return true;
}

std::shared_ptr<const ColorSpace> OwnColors(const JpxPicture& picture) {
    const std::shared_ptr<const ColorSpace> profile =
        picture.colors == JpxPicture::Colors::Icc ? NewIccSpace(picture.profile) : nullptr;
    return profile && profile->ColorSpaceComponents() == picture.components ? profile
                                                                            : ColorSpace::Device(picture.components);
}

bool ReadJpxSamples(const std::string& data, const ImageHeader& header, ImageSamples& samples) {
    JpxPicture picture;
    if (!DecodeJpx(data, {header.isIndexed ? 1 : header.reduce, header.isIndexed}, picture)) return false;
    samples.fullWidth = picture.fullWidth;
    samples.fullHeight = picture.fullHeight;
    samples.width = picture.width;
    samples.height = picture.height;
    samples.components = picture.components;
    samples.bits = picture.bits;
    samples.depth = header.isIndexed ? picture.fileBits : picture.bits;
    samples.ownColors = OwnColors(picture);
    samples.alpha = std::move(picture.alpha);
    samples.isPremultiplied = picture.isPremultiplied;
    samples.Keep(std::move(picture.samples));
    return true;
}

// Both codecs for black and white give 1 for black, where a PDF expects 0.
void KeepBits(std::vector<uint8_t> bits, bool blackIs1, const ImageHeader& header, uint32_t columns,
              ImageSamples& samples) {
    if (!blackIs1) {
        for (uint8_t& byte : bits) byte = static_cast<uint8_t>(~byte);
    }
    samples.width = samples.fullWidth = std::min(header.width, columns);
    samples.height = samples.fullHeight = header.height;
    samples.rowBytes = (uint64_t{columns} + 7) / 8;
    samples.components = samples.bits = samples.depth = 1;
    samples.Keep(std::move(bits));
}

bool ReadFaxSamples(const std::string& data, const IPtr<IPdfDict>& parameters, const ObjectSource& source,
                    const ImageHeader& header, ImageSamples& samples) {
    CcittFaxParameters fax;
    fax.k = static_cast<int>(std::clamp<int64_t>(source.IntKey(parameters, "K", 0), -1, 1));
    const int64_t columns = source.IntKey(parameters, "Columns", 1728);
    fax.columns = columns > 0 && columns <= INT32_MAX ? static_cast<uint32_t>(columns) : header.width;
    fax.rows = header.height;
    fax.encodedByteAlign = GetBoolOr(source.ResolveKey(parameters, "EncodedByteAlign"), false);
    std::vector<uint8_t> bits;
    if (!DecodeCcittFax(data, fax, bits)) return false;
    const bool blackIs1 = GetBoolOr(source.ResolveKey(parameters, "BlackIs1"), false);
    KeepBits(std::move(bits), blackIs1, header, fax.columns, samples);
    return true;
}

bool ReadJbig2Samples(const std::string& data, const IPtr<IPdfDict>& parameters, const ObjectSource& source,
                      const ImageHeader& header, ImageSamples& samples) {
    const IPtr<IPdfObj> shared = source.ResolveKey(parameters, "JBIG2Globals");
    std::vector<uint8_t> bits;
    if (!DecodeJbig2(data, shared ? source.GetDecodedStream(shared) : "", header.width, header.height, bits))
        return false;
    KeepBits(std::move(bits), false, header, header.width, samples);
    return true;
}

}  // namespace

bool ReadImageSamples(const ObjectSource& source, const IPtr<IPdfStreamObj>& image, const ImageHeader& header,
                      ImageSamples& samples) {
    ImageCodec codec;
    std::string data = source.GetDecodedStream(image, codec);
    if (codec.name.empty()) return ReadPlainSamples(std::move(data), header, samples);
    if (codec.name == "DCTDecode") return ReadJpegSamples(data, codec.parameters, source, header, samples);
    if (codec.name == "JPXDecode") return ReadJpxSamples(data, header, samples);
    if (codec.name == "CCITTFaxDecode") return ReadFaxSamples(data, codec.parameters, source, header, samples);
    if (codec.name == "JBIG2Decode") return ReadJbig2Samples(data, codec.parameters, source, header, samples);
    return false;
}

}  // namespace tavro
