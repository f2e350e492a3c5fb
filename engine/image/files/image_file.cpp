/*
 * Recognises an image by its first bytes and passes it to the decoder for that format. Most
 * formats end as samples in ImageData, but a JPEG has just its header read here, and its whole
 * file is kept in place of pixels. The loaders reset the image first, so nothing of an earlier
 * picture remains. PrepareImage is the common place where decoders check the size and make room.
 */
#include "engine/image/files/image_file.h"

#include <cmath>
#include <tuple>

#include "engine/image/files/image_formats.h"
#include "engine/image/jpx/jpx_decoder.h"
#include "platform/base/byte_order.h"
#include "platform/base/files.h"
#include "platform/base/jpeg.h"

namespace tavro {
namespace {

bool IsTiff(std::string_view data) {
    // The lengths are given because the marks contain zero bytes, at which a plain literal would
    // end.
    return data.starts_with(std::string_view("II*\0", 4)) || data.starts_with(std::string_view("MM\0*", 4));
}

void ReadJfifResolution(base::BigEndianReader& reader, ImageData& image) {
    reader.U16();  // the version
    const int unit = reader.U8();
    // Dots per centimetre become dots per inch: 118 * 2.54 = 299.72, rounded to 300.
    const double toInch = unit == 1 ? 1 : unit == 2 ? 2.54 : 0;  // else it tells the shape of a dot
    // A resolution that was found earlier, such as one from Exif, stays.
    if (image.dpiX > 0 && image.dpiY > 0) return;
    image.dpiX = static_cast<float>(std::nearbyint(reader.U16() * toInch));
    image.dpiY = static_cast<float>(std::nearbyint(reader.U16() * toInch));
}

}  // namespace

void ResetImageData(ImageData& image) {
    image = ImageData();
}

bool PrepareImage(ImageData& image, int64_t width, int64_t height, int32_t components) {
    constexpr int64_t kLimit = static_cast<int64_t>(base::kMaxPictureBytes);
    // Both sides are limited first, so their product fits 64 bits; dividing the limit keeps the
    // components out of that product. The components must not be 0. On failure the image is
    // unchanged.
    if (width < 1 || height < 1 || width > INT32_MAX || height > INT32_MAX || width * height > kLimit / components)
        return false;
    image.width = static_cast<int32_t>(width);
    image.height = static_cast<int32_t>(height);
    image.components = components;
    image.bitsPerComponent = 8;
    image.pixels.resize(static_cast<size_t>(width * height * components));
    return true;
}

float DpiFromMetre(uint32_t dotsPerMetre) {
    // 2835 dots per metre are 72.009 per inch and give 72.
    return static_cast<float>(std::nearbyint(dotsPerMetre * 0.0254));
}

bool ParseJpegHeader(std::string_view data, ImageData& image) {
    base::BigEndianReader reader(data);
    if (reader.U16() != 0xFFD8) return false;
    bool hasAdobeMarker = false;
    while (reader.Left() >= 4) {
        if (reader.U8() != 0xFF) return false;
        const int marker = reader.U8();
        if (marker == 0xFF) {  // any number of them may stand before a marker
            // Steps back so that this byte can be the start of the next marker.
            reader.Seek(reader.Position() - 1);
            continue;
        }
        // Restart, start and end markers have no length after them.
        if (marker >= 0xD0 && marker <= 0xD9) continue;
        const uint64_t length = reader.U16();
        if (length < 2) return false;
        // The length counts its own two bytes. The end is noted now, as the branches below read
        // differing amounts of the segment.
        const uint64_t next = reader.Position() + length - 2;
        if (marker == 0xEE && reader.Bytes(5) == "Adobe") hasAdobeMarker = true;
        if (marker == 0xE0 && reader.Bytes(5) == std::string_view("JFIF\0", 5)) ReadJfifResolution(reader, image);
        if (marker == 0xE1 && reader.Bytes(6) == std::string_view("Exif\0\0", 6)) {
            // Read into an image of its own, so that only the orientation and, where none is known
            // yet, the resolution are taken over.
            ImageData exif;
            ReadExif(reader.Bytes(length - 8), exif);
            image.orientation = exif.orientation;
            if (image.dpiX <= 0 || image.dpiY <= 0) std::tie(image.dpiX, image.dpiY) = std::tie(exif.dpiX, exif.dpiY);
        }
        // Of C0 to CF, three are no frame headers: C4 holds Huffman tables, C8 is reserved and CC
        // sets up arithmetic coding.
        const bool isFrame = marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
        if (isFrame) {
            image.bitsPerComponent = reader.U8();
            image.height = reader.U16();
            image.width = reader.U16();
            image.components = reader.U8();
            // Counts an Adobe marker only when it stands before the frame header, where the search
            // ends.
            image.invertedCmyk = hasAdobeMarker && image.components == 4;
            image.kind = 1;
            image.pixels.assign(data.begin(), data.end());
            return !reader.Short() && image.width > 0 && image.height > 0 && image.components > 0;
        }
        reader.Seek(next);
    }
    return false;
}

bool DecodeJpxImage(std::string_view data, ImageData& image) {
    JpxPicture picture;
    if (!DecodeJpx(data, {}, picture) ||
        (picture.components != 1 && picture.components != 3 && picture.components != 4)) {
        return false;
    }
    image.width = static_cast<int32_t>(picture.width);
    image.height = static_cast<int32_t>(picture.height);
    image.components = picture.components;
    image.bitsPerComponent = picture.bits;
    image.pixels = std::move(picture.samples);
    // Has to be asked before the next line moves the alpha away.
    image.hasAlpha = !picture.alpha.empty();
    image.alpha = std::move(picture.alpha);
    return true;
}

std::vector<int32_t> PagesOfImageFile(std::string_view data) {
    // A GIF also counts as one page here, even with several frames.
    return IsTiff(data) ? PagesOfTiff(data) : std::vector<int32_t>{0};
}

bool LoadImageMemory(std::string_view data, ImageData& image, int32_t frame) {
    ResetImageData(image);
    // The frame number matters to GIF and TIFF alone.
    if (data.starts_with("\xFF\xD8")) return ParseJpegHeader(data, image);
    if (data.starts_with("BM")) return DecodeBmp(data, image);
    if (data.starts_with("\x89PNG")) return DecodePng(data, image);
    if (data.starts_with("GIF8")) return DecodeGif(data, image, frame);
    if (IsTiff(data)) return DecodeTiff(data, image, frame);
    // Either a bare code stream or the first box of a JP2 file, which begins with zero bytes and
    // so needs its length.
    const bool isJpx = data.starts_with("\xFF\x4F") || data.starts_with(std::string_view("\0\0\0\x0CjP  ", 8));
    return isJpx && DecodeJpxImage(data, image);
}

bool DescribeImageMemory(std::string_view data, ImageData& image) {
    ResetImageData(image);
    // PNG has a describing function of its own; other formats are loaded in full.
    return data.starts_with("\x89PNG") ? DescribePng(data, image) : LoadImageMemory(data, image);
}

bool LoadImageFile(const std::string& path, ImageData& image, int32_t frame) {
    // Done here too, so that a file that cannot be read leaves an empty image.
    ResetImageData(image);
    const std::optional<std::string> data = base::ReadWholeFile(path);
    return data && LoadImageMemory(*data, image, frame);
}

}  // namespace tavro
