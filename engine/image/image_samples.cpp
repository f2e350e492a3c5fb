#include "engine/image/image_samples.h"

#include <bit>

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
    samples.Keep(std::move(data));
    return true;
}

bool ReadJpegSamples(const std::string& data, const IPtr<IPdfDict>& parameters, const ObjectSource& source,
                     uint32_t reduce, ImageSamples& samples) {
    base::JpegInfo info;
    base::JpegPicture picture;
    if (!base::ReadJpegInfo(data, info)) return false;
    const int transform = static_cast<int>(source.IntKey(parameters, "ColorTransform", -1));
    const int scale = reduce >= 8 ? 8 : reduce >= 4 ? 4 : reduce >= 2 ? 2 : 1;
    if (!base::DecodeJpeg(data, base::JpegColours::Native, picture, transform, scale)) return false;
    samples.fullWidth = info.width;
    samples.fullHeight = info.height;
    samples.width = picture.width;
    samples.height = picture.height;
    samples.components = picture.components;
    samples.bits = 8;
    samples.Keep(std::move(picture.samples));
    return true;
}

}  // namespace

bool ReadImageSamples(const ObjectSource& source, const IPtr<IPdfStreamObj>& image, const ImageHeader& header,
                      uint32_t reduce, ImageSamples& samples) {
    ImageCodec codec;
    std::string data = source.GetDecodedStream(image, codec);
    if (codec.name.empty()) return ReadPlainSamples(std::move(data), header, samples);
    if (codec.name == "DCTDecode") return ReadJpegSamples(data, codec.parameters, source, reduce, samples);
    return false;
}

}  // namespace tavro
