/*
 * Turns a PNG file into samples of 8 bits, with a separate alpha plane where the file has
 * transparency. One walk over the chunks gathers the header, palette, transparency and resolution,
 * and views of the compressed pieces; a description ends there. Decoding then makes room, inflates
 * the rows and stores them, an interlaced picture in seven passes and any other as a single pass
 * through the same code. The views point into the caller's data, also those left in `packedRows`,
 * so the data has to outlive them.
 */
#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

#include "engine/image/files/image_formats.h"
#include "engine/image/inflated_rows.h"
#include "engine/image/unpack_samples.h"
#include "platform/base/byte_order.h"

namespace tavro {
namespace {

// `channels` counts what the file stores: one for a palette, although its pixels come out with
// three components, and two for grey with alpha.
struct Header {
    uint32_t width = 0, height = 0;
    int bits = 0;
    int channels = 0;
    bool isPalette = false, hasAlpha = false, isInterlaced = false;
};

class PngDecoder {
  public:
    explicit PngDecoder(ImageData& image) : image_(image) {}

    bool Decode(std::string_view data) { return ReadChunks(data) && DecodeRows(); }

    bool Describe(std::string_view data) {
        if (!ReadChunks(data)) return false;
        // Sizes beyond 31 bits are cut to the largest that fits instead of turning negative. The
        // width was tested by ReadChunks(), the height is tested here.
        image_.width = static_cast<int32_t>(std::min<uint32_t>(header_.width, INT32_MAX));
        image_.height = static_cast<int32_t>(std::min<uint32_t>(header_.height, INT32_MAX));
        image_.components = Components();
        image_.bitsPerComponent = 8;
        return image_.height > 0;
    }

  private:
    bool ReadChunks(std::string_view data) {
        if (!data.starts_with("\x89PNG\r\n\x1A\n")) return false;
        image_.dpiX = image_.dpiY = 72;
        base::BigEndianReader reader(data, 8);
        while (reader.Left() >= 8) {
            const uint32_t length = reader.U32();
            const std::string_view type = reader.Bytes(4);
            const std::string_view content = reader.Bytes(std::min<uint64_t>(length, reader.Left()));
            reader.Skip(4);  // the checksum
            if (type == "IEND") break;
            if (type == "IHDR" && !ReadHeader(base::BigEndianReader(content))) return false;
            if (type == "PLTE") palette_ = content.substr(0, 3 * 256);
            if (type == "tRNS") transparency_ = content;
            if (type == "pHYs") ReadResolution(base::BigEndianReader(content));
            if (type == "eXIf") ReadOrientation(content);
            // The pieces are one deflated stream, cut at arbitrary places, so their order must be
            // kept.
            if (type == "IDAT") chunks_.push_back(content);
        }
        // A palette needs one whole entry, because PreparePalette() puts the first in place of
        // missing ones.
        return header_.width > 0 && !chunks_.empty() && (!header_.isPalette || palette_.size() >= 3);
    }

    int32_t Components() const { return header_.channels >= 3 || header_.isPalette ? 3 : 1; }

    bool ReadHeader(base::BigEndianReader reader) {
        // By colour type. Types 1 and 5 do not exist: their 0 makes the last line refuse them.
        // Types above 6 must be refused before the table is read.
        constexpr int kChannels[] = {1, 0, 3, 1, 2, 0, 4};
        header_.width = reader.U32();
        header_.height = reader.U32();
        header_.bits = reader.U8();
        const int type = reader.U8();
        reader.Skip(2);
        const int interlace = reader.U8();
        header_.isInterlaced = interlace == 1;
        if (reader.Short() || type > 6 || interlace > 1) return false;
        header_.channels = kChannels[type];
        header_.isPalette = type == 3;
        header_.hasAlpha = type >= 4;
        const bool isSmall = header_.bits == 1 || header_.bits == 2 || header_.bits == 4;
        const bool isDeep = header_.bits == 16 && !header_.isPalette;
        return header_.channels > 0 && (header_.bits == 8 || isDeep || (isSmall && header_.channels == 1));
    }

    void ReadResolution(base::BigEndianReader reader) {
        const uint32_t x = reader.U32(), y = reader.U32();
        if (reader.U8() != 1) return;  // in dots per metre
        if (x > 0) image_.dpiX = DpiFromMetre(x);
        if (y > 0) image_.dpiY = DpiFromMetre(y);
    }

    void ReadOrientation(std::string_view content) {
        // ReadExif() sets the resolution too, so it gets a record of its own and only the
        // orientation is taken over.
        ImageData exif;
        ReadExif(content, exif);
        image_.orientation = exif.orientation;
    }

    bool DecodeRows() {
        // Deflated data grows by a factor of 1032 at most: no room is made for rows that cannot come.
        uint64_t compressed = 0;
        for (std::string_view chunk : chunks_) compressed += chunk.size();
        const auto pixelBits = static_cast<uint64_t>(header_.channels * header_.bits);
        // With 1000 compressed bytes and 24 bits a pixel, 344000 pixels are the most that pass.
        if (uint64_t{header_.width} * header_.height > compressed * 1032 * 8 / pixelBits) return false;
        if (!PrepareImage(image_, header_.width, header_.height, Components())) return false;
        image_.hasAlpha = header_.hasAlpha || !transparency_.empty();
        // Opaque from the start, since MaskColor() only clears the pixels that match.
        if (image_.hasAlpha) image_.alpha.assign(size_t{header_.width} * header_.height, 255);
        PreparePalette();
        // The compressed rows are kept only where they hold just the samples of the result. They
        // must be copied before `chunks_` is moved away.
        const bool isPlain = header_.bits == 8 && !header_.isPalette && !image_.hasAlpha && !header_.isInterlaced;
        if (isPlain) image_.packedRows = chunks_;

        InflatedRows rows(std::move(chunks_));
        return header_.isInterlaced ? DeinterlaceAdam7(rows) : DecodePass(rows, 0, 0, 1, 1);
    }

    bool DeinterlaceAdam7(InflatedRows& rows) {
        // First column, first row, and the steps across and down. The passes share one stream, so
        // their order is fixed.
        constexpr uint32_t kPasses[7][4] = {{0, 0, 8, 8}, {4, 0, 8, 8}, {0, 4, 4, 8}, {2, 0, 4, 4},
                                            {0, 2, 2, 4}, {1, 0, 2, 2}, {0, 1, 1, 2}};
        return std::ranges::all_of(
            kPasses, [&](const auto& pass) { return DecodePass(rows, pass[0], pass[1], pass[2], pass[3]); });
    }

    // Every `stepX`-th pixel of every `stepY`-th row.
    bool DecodePass(InflatedRows& rows, uint32_t startX, uint32_t startY, uint32_t stepX, uint32_t stepY) {
        // A pass without pixels has no bytes in the stream: a picture four pixels wide has no
        // second pass.
        if (startX >= header_.width || startY >= header_.height) return true;
        // Rounded up: 13 columns from column 4 in steps of 8 give 2, columns 4 and 12.
        const size_t columns = (header_.width - startX + stepX - 1) / stepX;
        const size_t count = columns * static_cast<size_t>(header_.channels);
        rows.Start({15, static_cast<int>(columns), header_.channels, header_.bits,
                    (header_.height - startY + stepY - 1) / stepY});
        std::vector<uint8_t> samples(count + kUnpackSlack);
        for (uint32_t y = startY; y < header_.height; y += stepY) {
            const uint8_t* row = rows.Next();
            if (!row || rows.IsDamaged()) return false;
            if (header_.bits != 8) UnpackSamples(row, header_.bits, count, samples.data());
            StoreRow(header_.bits == 8 ? row : samples.data(), row, columns, size_t{y} * header_.width + startX, stepX);
        }
        return true;
    }

    // `raw` holds the same row before its samples were cut to 8 bits.
    void StoreRow(const uint8_t* samples, const uint8_t* raw, size_t columns, size_t at, size_t step) {
        const size_t components = static_cast<size_t>(image_.components);
        uint8_t* const out = image_.pixels.data() + at * components;
        uint8_t* const alpha = image_.hasAlpha ? image_.alpha.data() + at : nullptr;
        if (header_.isPalette) {
            const auto* colors = colors_.data();
            for (size_t x = 0; x < columns; ++x) std::memcpy(out + 3 * x * step, &colors[samples[x]], 3);
            for (size_t x = 0; alpha && x < columns; ++x) alpha[x * step] = colors[samples[x]][3];
        } else if (header_.bits < 8) {
            // The highest sample becomes 255: the factor is 255, 85 or 17 for 1, 2 or 4 bits.
            const int scale = 255 / ((1 << header_.bits) - 1);
            for (size_t x = 0; x < columns; ++x) out[x * step] = static_cast<uint8_t>(samples[x] * scale);
        } else if (!header_.hasAlpha && step == 1) {
            std::memcpy(out, samples, columns * components);
        } else {
            // Pixels stand `channels` samples apart in the row, but `components` apart in the
            // picture. Alpha comes right behind the colours, second of two or fourth of four.
            const size_t channels = static_cast<size_t>(header_.channels);
            for (size_t x = 0; components == 1 && x < columns; ++x) out[x * step] = samples[x * channels];
            for (size_t x = 0; components == 3 && x < columns; ++x)
                std::memcpy(out + 3 * x * step, samples + x * channels, 3);
            for (size_t x = 0; header_.hasAlpha && x < columns; ++x)
                alpha[x * step] = samples[x * channels + components];
        }
        // The palette has its transparency in `colors_` already, and an alpha channel takes
        // precedence.
        if (!header_.isPalette && !header_.hasAlpha && !transparency_.empty()) {
            MaskColor(samples, raw, columns, at, step);
        }
    }

    // One colour stands for transparent. Its samples are written with 16 bits whatever the depth.
    void MaskColor(const uint8_t* samples, const uint8_t* raw, size_t columns, size_t at, size_t step) {
        const size_t channels = static_cast<size_t>(header_.channels);
        if (transparency_.size() < 2 * channels) return;
        for (size_t x = 0; x < columns; ++x) {
            bool isMasked = true;
            for (size_t i = 0; i < channels; ++i) {
                const size_t sample = x * channels + i;
                const int high = static_cast<uint8_t>(transparency_[2 * i]),
                          low = static_cast<uint8_t>(transparency_[2 * i + 1]);
                // With 16 bits the whole sample counts, as two colours may differ only in the low
                // byte that was cut off. Smaller samples are compared unscaled: a value of 5
                // matches the 4-bit sample 5, which is stored as 85.
                isMasked = isMasked && (header_.bits == 16 ? raw[2 * sample] == high && raw[2 * sample + 1] == low
                                                           : samples[sample] == low);
            }
            if (isMasked) image_.alpha[at + x * step] = 0;
        }
    }

    // Entries that the palette does not have look like the first one.
    void PreparePalette() {
        for (size_t i = 0; header_.isPalette && i < colors_.size(); ++i) {
            // With 6 bytes, entries 0 and 1 are real; from 2 on each gets the colour and alpha of
            // entry 0.
            const size_t entry = 3 * i + 2 < palette_.size() ? i : 0;
            for (size_t j = 0; j < 3; ++j) colors_[i][j] = static_cast<uint8_t>(palette_[3 * entry + j]);
            colors_[i][3] = entry < transparency_.size() ? static_cast<uint8_t>(transparency_[entry]) : 255;
        }
    }

    ImageData& image_;
    Header header_;
    std::string_view palette_, transparency_;
    std::vector<std::string_view> chunks_;
    std::array<std::array<uint8_t, 4>, 256> colors_{};
};

}  // namespace

bool DecodePng(std::string_view data, ImageData& image) {
    return PngDecoder(image).Decode(data);
}

bool DescribePng(std::string_view data, ImageData& image) {
    return PngDecoder(image).Describe(data);
}

}  // namespace tavro
