/*
 * Turns image samples into the data of PDF image streams, and JPEG images into smaller ones.
 * EncodeImageStreamData first replaces a choice that does not suit the image, then tries JPEG,
 * reduces to one bit for each pixel, or hands the samples on to StoreSamples. Deflated samples get
 * PNG row filters only if a trial on part of the image shows a gain. DownsampleJpegImage works on
 * a finished stream instead and returns a new one only if its data is shorter.
 */
#include "engine/generate/image_encoding.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "engine/cos/filters.h"
#include "engine/document/values/values.h"
#include "engine/image/files/gdiplus_image.h"
#include "engine/image/raster_reducer.h"
#include "platform/base/jpeg.h"
#include "platform/base/png.h"

namespace tavro {
namespace {

// The image as a JPEG file; empty when it cannot be encoded.
std::string JpegOf(const uint8_t* samples, uint32_t width, uint32_t height, int components, int32_t quality) {
    base::JpegFormat format{width, height, components};
    // A quality below 1 keeps the encoder's own default.
    if (quality >= 1) format.quality = quality;
    std::string file;
    // Rows must follow each other without padding, a byte for each component. Widening y first
    // keeps the product from overflowing 32 bits in large images.
    const auto row = [&](uint32_t y) { return samples + size_t{y} * width * static_cast<size_t>(components); };
    const auto write = [&](const void* data, size_t size) {
        file.append(static_cast<const char*>(data), size);
        return true;
    };
    // What was written before a failure is dropped, so callers need only test for an empty string.
    return base::EncodeJpeg(format, row, write) ? file : std::string();
}

// JPEG and the bilevel forms need 8 bits and gray or RGB; LZW also takes four components. JPEG for
// a four-component image thus becomes Flate, as does any choice but uncompressed at 16 bits.
int32_t SuitableChoice(const ImageData& image, int32_t choice) {
    const bool isGrayOrRgb = image.components == 1 || image.components == 3;
    if (choice == kImageUncompressed) return choice;
    if (image.bitsPerComponent != 8) return kImageFlate;
    return isGrayOrRgb || (image.components == 4 && choice == kImageLzw) ? choice : kImageFlate;
}

// A bit for each pixel, set for white; rows end at bytes.
ImageData InBlackAndWhite(const ImageData& image, bool dither) {
    const auto width = static_cast<size_t>(image.width), components = static_cast<size_t>(image.components);
    const std::vector<uint8_t> isBlack = ToBilevel(image.pixels, components, width, dither);
    const size_t rowSize = (width + 7) / 8;
    ImageData bits;
    bits.width = image.width;
    bits.height = image.height;
    bits.components = bits.bitsPerComponent = 1;
    bits.pixels.resize(rowSize * (isBlack.size() / width));
    for (size_t i = 0; i < isBlack.size(); ++i) {
        // With a width of 10 a row takes 2 bytes. Pixel 13 is column 3 of row 1, so it lies in
        // byte 2 under the mask 0x10. The bytes start as zero, which is black, so only white
        // pixels are written.
        uint8_t& byte = bits.pixels[i / width * rowSize + i % width / 8];
        if (!isBlack[i]) byte = static_cast<uint8_t>(byte | 0x80 >> i % width % 8);
    }
    return bits;
}

// Photographs take much less room with filtered rows, and drawings with flat colours more.
bool GainsFromFilters(std::string_view samples, size_t rowSize, size_t bytesOfPixel) {
    // Tries at most 16 rows from each of 8 evenly spaced bands, so the cost hardly grows with the
    // image. Of 1000 rows, the bands start at 0, 125, 250 and so on; up to 128 rows, all of them
    // are tried. A tie counts as no gain.
    constexpr size_t kBands = 8, kRows = 16;
    const size_t rows = samples.size() / rowSize;
    std::string band;
    for (size_t i = 0; i < kBands; ++i) {
        const size_t first = rows * i / kBands, count = std::min(kRows, rows * (i + 1) / kBands - first);
        band += samples.substr(first * rowSize, count * rowSize);
    }
    return DeflateBuffer(base::FilterRows(band, rowSize, bytesOfPixel), 1).size() < DeflateBuffer(band, 1).size();
}

// Readers undo the filters with these values, so they must match the layout with which the rows
// were filtered. A predictor of 15 means that each row names its own PNG filter.
void SetRowFilters(const IPtr<IPdfStreamObj>& stream, const ImageData& image) {
    constexpr int kPngFilters = 15;
    const IPtr<IPdfDict> parameters = NewPdfDict();
    parameters->Set("Predictor", NewPdfInt(kPngFilters));
    parameters->Set("Colors", NewPdfInt(image.components));
    parameters->Set("BitsPerComponent", NewPdfInt(image.bitsPerComponent));
    parameters->Set("Columns", NewPdfInt(image.width));
    stream->Set("DecodeParms", parameters);
}

void SetEncoded(const IPtr<IPdfStreamObj>& stream, const char* filter, std::string_view data) {
    // Without a filter name the data is stored as it is.
    if (filter) stream->Set("Filter", NewPdfName(filter));
    stream->SetData(data.data(), data.size());
}

void StoreSamples(const ImageData& image, int32_t choice, int32_t compression, const IPtr<IPdfStreamObj>& stream) {
    const std::string_view samples(reinterpret_cast<const char*>(image.pixels.data()), image.pixels.size());
    if (choice == kImageLzw) return SetEncoded(stream, "LZWDecode", LzwEncode(samples, 1));
    // This comes after LZW, which ignores the compression level, and before the packed rows, which
    // a level of 0 or less leaves unused.
    if (choice == kImageUncompressed || compression <= 0) return SetEncoded(stream, nullptr, samples);
    // These parts are already filtered and deflated; joined in order they form the whole data, so
    // they are not compressed again.
    if (!image.packedRows.empty()) {
        std::string packed;
        for (const std::string_view part : image.packedRows) packed += part;
        SetRowFilters(stream, image);
        return SetEncoded(stream, "FlateDecode", packed);
    }
    // One-bit gray gives 0 here, so it is deflated without a trial of the filters.
    const auto bytesOfPixel = static_cast<size_t>(image.components * image.bitsPerComponent / 8);
    const size_t rowSize = bytesOfPixel * static_cast<size_t>(image.width);
    if (bytesOfPixel == 0 || !GainsFromFilters(samples, rowSize, bytesOfPixel)) {
        return SetEncoded(stream, "FlateDecode", DeflateBuffer(samples, compression));
    }
    SetRowFilters(stream, image);
    SetEncoded(stream, "FlateDecode", DeflateBuffer(base::FilterRows(samples, rowSize, bytesOfPixel), compression));
}

}  // namespace

std::vector<uint8_t> ToBilevel(std::span<const uint8_t> pixels, size_t bytesPerPixel, size_t width, bool dither) {
    std::vector<uint8_t> isBlack(pixels.size() / bytesPerPixel);
    // Floyd and Steinberg: what is handed on to this row and to the next one, with a spare place at either end.
    std::vector<double> here(width + 2), below(width + 2);
    for (size_t i = 0; i < isBlack.size(); ++i) {
        const size_t x = i % width + 1;
        // At the start of each row, what was gathered for it moves up and the next row starts from
        // zeros. Columns count from 1, so shares handed past either edge land in the spare places,
        // which are not read.
        if (x == 1) here = std::exchange(below, std::vector<double>(width + 2));
        const uint8_t* p = &pixels[i * bytesPerPixel];
        // The weights add up to 256, so the shift by 8 brings the sum back to 0 to 255: (200, 100,
        // 50) gives 124, which is black.
        const double gray = (bytesPerPixel == 1 ? p[0] : (77 * p[0] + 150 * p[1] + 29 * p[2]) >> 8) + here[x];
        isBlack[i] = gray < 128;
        if (!dither) continue;
        // The error is the distance from the value chosen, 0 or 255. A gray of 100 turns black and
        // hands on 43.75 to the right, and 18.75, 31.25 and 6.25 to the row below.
        const double sixteenth = (isBlack[i] ? gray : gray - 255) / 16;
        here[x + 1] += 7 * sixteenth;
        below[x - 1] += 3 * sixteenth;
        below[x] += 5 * sixteenth;
        below[x + 1] += sixteenth;
    }
    return isBlack;
}

void EncodeImageStreamData(const ImageData& image, int32_t given, int32_t compression, int32_t jpegQuality,
                           const IPtr<IPdfStreamObj>& stream) {
    // Strips the dither flag, so 0x1006 becomes 6. The flag is read from the given value further
    // down.
    const int32_t choice = SuitableChoice(image, given & (kImageDithered - 1));
    if (choice == kImageAsJpeg) {
        const std::string file = JpegOf(image.pixels.data(), static_cast<uint32_t>(image.width),
                                        static_cast<uint32_t>(image.height), image.components, jpegQuality);
        // When encoding fails, the JPEG choice goes on to StoreSamples, which treats it like
        // Flate.
        if (!file.empty()) return SetEncoded(stream, "DCTDecode", file);
    }
    if (choice == kImageBilevelLzw || choice == kImageBilevelFlate) {
        // The samples no longer have the image's own colours and depth, so both entries are set
        // anew.
        stream->Set("ColorSpace", NewPdfName("DeviceGray"));
        stream->Set("BitsPerComponent", NewPdfInt(1));
        // A level of at least 1 keeps StoreSamples from leaving bilevel Flate data uncompressed.
        return StoreSamples(InBlackAndWhite(image, given & kImageDithered),
                            choice == kImageBilevelLzw ? kImageLzw : kImageFlate, std::max(compression, 1), stream);
    }
    StoreSamples(image, choice, compression, stream);
}

IPtr<IPdfStreamObj> DownsampleJpegImage(const IPtr<IPdfStreamObj>& image, double width, double height,
                                        int32_t quality) {
    const bool isPlain = GetNameStr(image->Get("Filter")) == "DCTDecode" &&
                         GetNameStr(image->Get("ColorSpace")) == "DeviceRGB" && !image->Has("SMask") &&
                         !image->Has("Mask") && !image->Has("Decode");
    const double oldWidth = GetRealOr(image->Get("Width"), 0), oldHeight = GetRealOr(image->Get("Height"), 0);
    width = std::max(std::round(width), 1.0);
    height = std::max(std::round(height), 1.0);
    // Both sides must shrink by more than a twentieth: an image 1000 pixels wide is left alone
    // unless fewer than 950 are wanted.
    if (!isPlain || !(width * 20 < oldWidth * 19 && height * 20 < oldHeight * 19)) return nullptr;

    int columns = 0, rows = 0;
    std::vector<uint8_t> pixels;
    const StreamBytes bytes(image);
    const std::string_view file = bytes.View();
    // The decoded size must agree with the dictionary, since the test above relied on its entries.
    if (!DecodeImageWithGdiplus(file, columns, rows, pixels) || columns != oldWidth || rows != oldHeight)
        return nullptr;
    RasterReducer reducer(static_cast<uint32_t>(columns), static_cast<uint32_t>(rows), 3, static_cast<uint32_t>(width),
                          static_cast<uint32_t>(height));
    for (size_t at = 0; at < pixels.size(); at += 3 * static_cast<size_t>(columns)) reducer.AddRow(&pixels[at]);
    const Raster small = reducer.Finish(pixels.data());
    const std::string data = JpegOf(small.samples.data(), small.width, small.height, 3, quality);
    // A new file that is not shorter would only cost quality.
    if (data.empty() || data.size() >= file.size()) return nullptr;

    const IPtr<IPdfStreamObj> reduced = NewPdfStreamObj();
    // The entries are taken over first, so that the new size replaces the old one. Filter and
    // colour space still hold, as the data is again a JPEG in RGB.
    SetEntries(reduced, image);
    reduced->Set("Width", NewPdfInt(small.width));
    reduced->Set("Height", NewPdfInt(small.height));
    reduced->SetData(data.data(), data.size());
    return reduced;
}

}  // namespace tavro
