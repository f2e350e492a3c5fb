/*
 * Reads a page of a TIFF file into 8-bit samples, and also serves for Exif data and for the list
 * of pages. Directory looks up numbers by tag in the bytes themselves. TiffDecoder takes the
 * layout from it, finds the strips or tiles, and then either keeps a JPEG in one piece as it is or
 * decompresses each chunk, puts its bytes and samples in order and stores its rows. Conversion to
 * RGB and division by alpha wait until all chunks are stored. The steps in Decode() rely on fields
 * that earlier ones set, so their order matters.
 */
#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "engine/cos/filters.h"
#include "engine/image/coding/ccitt_fax.h"
#include "engine/image/color/color_space_kinds.h"
#include "engine/image/files/image_formats.h"
#include "engine/image/unpack_samples.h"
#include "platform/base/jpeg.h"

namespace tavro {
namespace {

enum Tag : uint32_t {
    kSubfileType = 254,
    kWidth = 256,
    kHeight = 257,
    kBitsPerSample = 258,
    kCompression = 259,
    kPhotometric = 262,
    kFillOrder = 266,
    kStripOffsets = 273,
    kOrientation = 274,
    kSamplesPerPixel = 277,
    kRowsPerStrip = 278,
    kStripByteCounts = 279,
    kXResolution = 282,
    kYResolution = 283,
    kPlanarConfiguration = 284,
    kT4Options = 292,
    kResolutionUnit = 296,
    kPredictor = 317,
    kColorMap = 320,
    kTileWidth = 322,
    kTileLength = 323,
    kTileOffsets = 324,
    kTileByteCounts = 325,
    kExtraSamples = 338,
    kSampleFormat = 339,
    kJpegTables = 347,
    kColorSubsampling = 530
};

constexpr uint64_t kMostPixels = uint64_t{1} << 36;  // of all pages together

enum Compression : uint32_t {
    kNone = 1,
    kHuffmanRows = 2,
    kGroup3 = 3,
    kGroup4 = 4,
    kLzw = 5,
    kJpeg = 7,
    kDeflate = 8,
    kOldDeflate = 32946,
    kPackBits = 32773
};

enum Photometric : uint32_t {
    kWhiteIsZero = 0,
    kBlackIsZero = 1,
    kRgb = 2,
    kPalette = 3,
    kCmyk = 5,
    kYCbCr = 6,
    kCieLab = 8,
    kIccLab = 9,
    kItuLab = 10
};

// The numbers of one image file directory, read where they are asked for.
class Directory {
  public:
    // `II` means low byte first; any other beginning is read as high byte first.
    explicit Directory(std::string_view data) : data_(data), isLittle_(data.starts_with("II")) {}

    // Follows the chain to the wanted directory and notes where each entry lies. If a tag comes
    // twice, the first one counts, since emplace() keeps what is there. To be called once, as the
    // entries are never cleared.
    bool Find(int32_t frame) {
        uint64_t at = U32(4);
        // A chain of directories cannot be longer than the file.
        if (frame > 0 && static_cast<uint64_t>(frame) > data_.size() / 6) return false;
        // The link to the next directory lies behind the entries: for 13 entries at offset 8 it is
        // at 166. An offset of 0 ends the chain.
        for (; frame > 0 && at != 0; --frame) at = U32(at + 2 + 12 * uint64_t{U16(at)});
        const uint64_t count = U16(at);
        if (at == 0 || count == 0 || at + 2 + 12 * count > data_.size()) return false;
        for (uint64_t i = 0; i < count; ++i) entries_.emplace(U16(at + 2 + 12 * i), at + 2 + 12 * i);
        return true;
    }

    // A directory that is met again ends the chain. One that is cut off counts, so that its page is missed. Thousands
    // of huge pages can share their few bytes: of those there are none. A thousand scans with 600 dots per inch are
    // half as many.
    std::vector<int32_t> Pages() const {
        std::vector<int32_t> pages;
        std::set<uint64_t> seen;
        int32_t frame = 0;
        uint64_t pixels = 0;
        for (uint64_t at = U32(4); at != 0 && seen.insert(at).second; ++frame) {
            const uint64_t count = U16(at);
            bool isReduced = false;
            uint64_t width = 0, height = 0;
            for (uint64_t i = 0; i < count; ++i) {
                const uint64_t entry = at + 2 + 12 * i;
                // A short number fills only the first two bytes of the field. With the high byte
                // first, reading four would make 65536 of 1.
                const uint32_t tag = U16(entry), value = U16(entry + 2) == 3 ? U16(entry + 8) : U32(entry + 8);
                isReduced |= tag == kSubfileType && (value & 1);
                if (tag == kWidth) width = value;
                if (tag == kHeight) height = value;
            }
            if (width * height > kMostPixels - pixels) return {};
            pixels += width * height;
            // `frame` counts reduced pictures as well, so that the numbers agree with Find().
            if (!isReduced) pages.push_back(frame);
            at = U32(at + 2 + 12 * count);
        }
        return pages;
    }

    // All numbers of a tag, or none when the tag is missing or its numbers reach past the end of
    // the file. A ratio gives two, numerator and denominator.
    std::vector<uint32_t> ReadTiffTagArray(Tag tag) const {
        std::vector<uint32_t> values;
        const auto entry = entries_.find(tag);
        if (entry == entries_.end()) return values;
        const uint32_t type = U16(entry->second + 2);
        const uint64_t count = U32(entry->second + 4);
        const uint64_t size = type == 3 ? 2 : type == 4 ? 4 : type == 5 ? 8 : 1;
        uint64_t at = entry->second + 8;
        // Up to four bytes stand in the entry itself, more at the offset it holds: two short
        // numbers are in place, three are elsewhere.
        if (count * size > 4) at = U32(at);
        if (at + count * size > data_.size()) return values;
        for (uint64_t i = 0; i < count; ++i, at += size) {
            values.push_back(size == 2 ? U16(at) : size == 1 ? U8(at) : U32(at));
            if (size == 8) values.push_back(U32(at + 4));
        }
        return values;
    }

    uint32_t ReadTiffTagValue(Tag tag, uint32_t fallback) const {
        const std::vector<uint32_t> values = ReadTiffTagArray(tag);
        return values.empty() ? fallback : values[0];
    }

    // Dots per inch.
    float Resolution(Tag tag) const {
        const std::vector<uint32_t> ratio = ReadTiffTagArray(tag);
        if (ratio.size() < 2 || ratio[1] == 0) return 0;
        // Unit 3 is the centimetre: 11811 / 100 times 2.54 rounds to 300.
        const double perCentimetre = ReadTiffTagValue(kResolutionUnit, 2) == 3 ? 2.54 : 1;
        return static_cast<float>(std::nearbyint(static_cast<double>(ratio[0]) / ratio[1] * perCentimetre));
    }

    int32_t Orientation() const {
        const uint32_t value = ReadTiffTagValue(kOrientation, 1);
        return value >= 1 && value <= 8 ? static_cast<int32_t>(value) : 1;
    }

    bool IsLittle() const { return isLittle_; }

  private:
    // Past the end everything reads as 0. So the callers may follow any offset, and a chain that
    // leaves the file ends.
    uint32_t U8(uint64_t at) const { return at < data_.size() ? static_cast<uint8_t>(data_[at]) : 0; }
    uint32_t U16(uint64_t at) const { return isLittle_ ? U8(at) | U8(at + 1) << 8 : U8(at) << 8 | U8(at + 1); }
    uint32_t U32(uint64_t at) const { return isLittle_ ? U16(at) | U16(at + 2) << 16 : U16(at) << 16 | U16(at + 2); }

    const std::string_view data_;
    const bool isLittle_;
    std::map<uint32_t, uint64_t> entries_;
};

// Unlike the run lengths of PDF, 128 is no end but stands for nothing.
std::string DecodePackBits(std::string_view data, size_t wanted) {
    std::string out;
    for (size_t at = 0; at + 1 < data.size() && out.size() < wanted;) {
        // Below 128, code + 1 bytes follow as they are; above, the next byte is repeated 257 -
        // code times: 2 copies three bytes, 254 repeats one three times. The loop condition leaves
        // at least one byte behind the code, and substr() shortens a run that is cut off.
        const size_t code = static_cast<uint8_t>(data[at++]);
        if (code < 128) out += data.substr(std::exchange(at, at + code + 1), code + 1);
        if (code > 128) out.append(257 - code, data[at++]);
    }
    return out;
}

// Strips are tiles as wide as the picture. They are decoded one by one, right into it.
class TiffDecoder {
  public:
    TiffDecoder(std::string_view data, ImageData& image) : data_(data), directory_(data), image_(image) {}

    bool Decode(int32_t frame) {
        if (!directory_.Find(frame)) return false;
        image_.dpiX = directory_.Resolution(kXResolution);
        image_.dpiY = directory_.Resolution(kYResolution);
        image_.orientation = directory_.Orientation();
        ReadLayout();
        if (!ReadChunks()) return false;
        if (compression_ == kJpeg && offsets_.size() == 1 && KeepJpeg()) return true;
        if (!ChooseColors() || !DecodeChunks()) return false;
        if (colors_ == 3) ConvertToRgb();
        // An extra sample of kind 1 is alpha that the colours have already been multiplied with.
        if (image_.hasAlpha && directory_.ReadTiffTagValue(kExtraSamples, 0) == 1) DivideByAlpha();
        return true;
    }

  private:
    bool IsFax() const { return compression_ >= kHuffmanRows && compression_ <= kGroup4; }
    size_t Planes() const { return isPlanar_ ? samples_ : 1; }
    size_t RowSamples() const { return size_t{chunkWidth_} * (isPlanar_ ? 1 : samples_); }
    // Rows end on whole bytes: five pixels of three 4-bit samples are 60 bits and take 8 bytes.
    size_t RowBytes() const { return (RowSamples() * static_cast<size_t>(bits_) + 7) / 8; }

    void ReadLayout() {
        width_ = directory_.ReadTiffTagValue(kWidth, 0);
        height_ = directory_.ReadTiffTagValue(kHeight, 0);
        // Must be known first, because IsFax() asks for it in the lines below: fax rows have one
        // bit and take 0 as white by default.
        compression_ = directory_.ReadTiffTagValue(kCompression, kNone);
        photometric_ = directory_.ReadTiffTagValue(kPhotometric, IsFax() ? kWhiteIsZero : kBlackIsZero);
        bits_ = IsFax() ? 1 : static_cast<int>(directory_.ReadTiffTagValue(kBitsPerSample, 1));
        samples_ = directory_.ReadTiffTagValue(kSamplesPerPixel, 1);
        isPlanar_ = directory_.ReadTiffTagValue(kPlanarConfiguration, 1) == 2;
        predictor_ = directory_.ReadTiffTagValue(kPredictor, 1);
        isMixedFax_ = directory_.ReadTiffTagValue(kT4Options, 0) & 1;
        hasTurnedBits_ = directory_.ReadTiffTagValue(kFillOrder, 1) == 2;
        const std::vector<uint32_t> tables = directory_.ReadTiffTagArray(kJpegTables);
        // Without the markers around them. All the tables that a picture can have are far less.
        if (tables.size() > 4 && tables.size() < 1 << 16) jpegTables_.assign(tables.begin() + 2, tables.end() - 2);
    }

    bool ReadChunks() {
        const uint32_t tileWidth = directory_.ReadTiffTagValue(kTileWidth, 0);
        const bool isTiled = tileWidth > 0;
        chunkWidth_ = isTiled ? tileWidth : width_;
        // Zero rows a strip means that the file does not say, and MeasureStrip() finds out later;
        // a tile has to give its height. Files with one strip may give a number far above the
        // height, hence the limit.
        chunkHeight_ = isTiled ? directory_.ReadTiffTagValue(kTileLength, 0)
                               : std::min(directory_.ReadTiffTagValue(kRowsPerStrip, 0), height_);
        offsets_ = directory_.ReadTiffTagArray(isTiled ? kTileOffsets : kStripOffsets);
        lengths_ = directory_.ReadTiffTagArray(isTiled ? kTileByteCounts : kStripByteCounts);
        // Some writers leave out the length of a picture in one piece.
        if (lengths_.empty() && offsets_.size() == 1) lengths_.push_back(UINT32_MAX);
        return width_ > 0 && height_ > 0 &&
               uint64_t{std::max(width_, chunkWidth_)} * height_ <= base::kMaxPictureBytes &&
               (chunkHeight_ > 0 || !isTiled) && !offsets_.empty() && offsets_.size() <= lengths_.size();
    }

    bool ChooseColors() {
        const bool hasBits = bits_ == 1 || bits_ == 2 || bits_ == 4 || bits_ == 8 || bits_ == 16;
        const bool hasIntegers = directory_.ReadTiffTagValue(kSampleFormat, 1) != 3;
        if (!hasBits || !hasIntegers || samples_ < 1 || samples_ > 16 || predictor_ > 2 ||
            (predictor_ == 2 && bits_ < 8))
            return false;
        // Samples beyond the colours are extra ones: two samples are grey and alpha, four are RGB
        // and alpha unless the picture is CMYK.
        colors_ = samples_ >= 4 && photometric_ == kCmyk ? 4 : samples_ >= 3 ? 3 : 1;
        if (photometric_ == kPalette && colors_ == 1) colorMap_ = directory_.ReadTiffTagArray(kColorMap);
        if (photometric_ == kYCbCr && compression_ != kJpeg && !ChooseBlocks()) return false;
        if (photometric_ == kItuLab) return false;
        return colorMap_.empty() || (colorMap_.size() >= 3 && bits_ <= 8);
    }

    // The pixels that share their colour differences; two by two, unless the file says otherwise.
    bool ChooseBlocks() {
        const std::vector<uint32_t> given = directory_.ReadTiffTagArray(kColorSubsampling);
        blockWidth_ = given.size() > 1 ? given[0] : 2;
        blockHeight_ = given.size() > 1 ? given[1] : 2;
        // Blocks of one pixel need no spreading, so they allow any layout. Larger ones need what
        // SpreadBlocks() builds on: three samples of 8 bits that stand together, without
        // differences.
        if (blockWidth_ == 1 && blockHeight_ == 1) return true;
        const auto isPossible = [](uint32_t size) { return size == 1 || size == 2 || size == 4; };
        return isPossible(blockWidth_) && isPossible(blockHeight_) && !isPlanar_ && samples_ == 3 && bits_ == 8 &&
               predictor_ == 1;
    }

    // A block has the brightness of all its pixels, and then one pair of colour differences.
    bool SpreadBlocks(uint32_t rows, std::string& data) const {
        if (blockWidth_ * blockHeight_ == 1) return true;
        // For 2 by 2 a block has 6 bytes, four of brightness and the pair. Blocks at the right and
        // lower edge are whole: 5 pixels across take 3 blocks, 3 rows take 2, together 36 bytes.
        const size_t perBlock = size_t{blockWidth_} * blockHeight_, across = (chunkWidth_ - 1) / blockWidth_ + 1;
        if (data.size() < across * ((rows - 1) / blockHeight_ + 1) * (perBlock + 2)) return false;
        std::string pixels;
        pixels.reserve(RowBytes() * rows);
        for (uint32_t y = 0; y < rows; ++y) {
            for (uint32_t x = 0; x < chunkWidth_; ++x) {
                // Pixel 3 of row 1 lies in block 1, from byte 6, and has the fourth brightness
                // there, 1 * 2 + 1 = 3.
                const char* block = &data[(y / blockHeight_ * across + x / blockWidth_) * (perBlock + 2)];
                pixels += block[y % blockHeight_ * blockWidth_ + x % blockWidth_];
                pixels.append(block + perBlock, 2);
            }
        }
        data = std::move(pixels);
        return true;
    }

    void ConvertToRgb() {
        std::vector<uint8_t>& pixels = image_.pixels;
        if (photometric_ == kYCbCr && compression_ != kJpeg) {
            // Differences are centred on 128: with both at 128 the three colours equal the
            // brightness. The half added rounds, as the cast cuts off.
            for (size_t i = 0; i + 2 < pixels.size(); i += 3) {
                const double y = pixels[i], blue = pixels[i + 1] - 128.0, red = pixels[i + 2] - 128.0;
                const auto byte = [](double v) { return static_cast<uint8_t>(std::clamp(v + 0.5, 0.0, 255.0)); };
                pixels[i] = byte(y + 1.402 * red);
                pixels[i + 1] = byte(y - 0.344136 * blue - 0.714136 * red);
                pixels[i + 2] = byte(y + 1.772 * blue);
            }
        }
        if (photometric_ != kCieLab && photometric_ != kIccLab) return;
        // The one has a* and b* as signed bytes, the other from 0 for -128.
        for (size_t i = 0; photometric_ == kCieLab && i < pixels.size(); ++i) {
            // Flipping the top bit shifts the signed range to 0 to 255: -128 becomes 0 and 0
            // becomes 128, the same form as the other kind. The first of three bytes, the
            // lightness, has no sign and stays.
            if (i % 3) pixels[i] ^= uint8_t{0x80};
        }
        std::vector<uint8_t> rgb(pixels.size());
        NewLabSpace(kD50, {-128, 127, -128, 127})->RowToRgb(pixels.data(), pixels.size() / 3, rgb.data());
        pixels = std::move(rgb);
    }

    // Makes room for the picture, only when its first rows have turned out to be there.
    bool MakeRoom() {
        if (!PrepareImage(image_, width_, height_, colorMap_.empty() ? static_cast<int32_t>(colors_) : 3)) return false;
        // The first sample behind the colours is taken as alpha by StoreRow(); more are dropped.
        image_.hasAlpha = samples_ > colors_;
        if (image_.hasAlpha) image_.alpha.resize(size_t{width_} * height_);
        return true;
    }

    void DivideByAlpha() {
        const size_t components = static_cast<size_t>(image_.components);
        for (size_t i = 0; i < image_.pixels.size(); ++i) {
            const int alpha = image_.alpha[i / components];
            // With alpha 128 a stored 64 becomes (64 * 255 + 64) / 128 = 128. Pixels with alpha 0
            // stay as they are, to avoid the division, and a colour greater than its alpha ends at
            // 255.
            if (alpha > 0)
                image_.pixels[i] = static_cast<uint8_t>(std::min(255, (image_.pixels[i] * 255 + alpha / 2) / alpha));
        }
    }

    std::string_view SliceFileBytes(size_t index) const {
        // substr() throws for a start past the end, so such an offset gives an empty chunk. A
        // length that is too long is cut.
        return offsets_[index] < data_.size() ? data_.substr(offsets_[index], lengths_[index]) : std::string_view();
    }

    // The picture as a file of its own: the tables that are kept apart go back in behind the first marker. By itself a
    // picture of three components counts as brightness and colour differences, unless an Adobe marker says otherwise.
    std::string WholeJpeg(std::string_view chunk) const {
        constexpr std::string_view kPlainRgb(
            "\xFF\xEE\0\x0E"
            "Adobe\0\x64\0\0\0\0\0",
            16);
        std::string jpeg(chunk.substr(0, 2));
        if (photometric_ == kRgb) jpeg += kPlainRgb;
        jpeg += jpegTables_;
        return jpeg.append(chunk.substr(std::min<size_t>(2, chunk.size())));
    }

    // Keeps a JPEG file as it is, but no tile that is larger than the picture.
    bool KeepJpeg() {
        // Tried on a copy, so that after a failure `image_` is untouched and decoding can go on.
        ImageData kept = image_;
        if (!ParseJpegHeader(WholeJpeg(SliceFileBytes(0)), kept)) return false;
        if (static_cast<uint32_t>(kept.width) > width_ || static_cast<uint32_t>(kept.height) > height_) return false;
        image_ = std::move(kept);
        return true;
    }

    // How high a strip is, where the file doesn't say it: as high as the first one turns out to be.
    uint32_t MeasureStrip() const {
        std::string data;
        // As many strips as planes means one strip for the whole height. Otherwise the first is
        // unpacked for measuring: 6400 bytes with rows of 100 make 64 rows.
        if (offsets_.size() == Planes() || !DecompressTiffChunk(SliceFileBytes(0), height_, data)) return height_;
        return static_cast<uint32_t>(std::clamp<size_t>(data.size() / RowBytes(), 1, height_));
    }

    bool DecodeChunks() {
        if (chunkHeight_ == 0) chunkHeight_ = MeasureStrip();
        // Rounded up without overflow: 1000 pixels in tiles of 256 give 999 / 256 + 1 = 4.
        const uint32_t across = (width_ - 1) / chunkWidth_ + 1, down = (height_ - 1) / chunkHeight_ + 1;
        const size_t perPlane = size_t{across} * down;
        if (offsets_.size() < perPlane * Planes()) return false;
        for (size_t i = 0; i < perPlane * Planes(); ++i) {
            // Separate planes follow each other whole. With 12 chunks in a plane, 4 across, chunk
            // 17 is place 5 of plane 1: second column, second row.
            const size_t place = i % perPlane;
            const uint32_t x = static_cast<uint32_t>(place % across) * chunkWidth_;
            const uint32_t y = static_cast<uint32_t>(place / across) * chunkHeight_;
            if (!DecodeChunk(i, x, y, i / perPlane)) return false;
        }
        return true;
    }

    bool DecodeChunk(size_t index, uint32_t x, uint32_t y, size_t plane) {
        const uint32_t rows = std::min(chunkHeight_, height_ - y);
        const size_t rowSamples = RowSamples(), rowBytes = RowBytes(), samples = rowSamples / chunkWidth_;
        std::string data;
        if (!DecompressTiffChunk(SliceFileBytes(index), rows, data) || !SpreadBlocks(rows, data)) return false;
        if (data.size() < rowBytes * rows) return false;
        surplus_ += data.size() - rowBytes * rows;
        // Summed over all chunks, to bound the work for bytes that are not used. Room is made with
        // the first chunk, which has by then proved long enough.
        if (surplus_ > 2 * base::kMaxPicturePixels || (index == 0 && !MakeRoom())) return false;

        // The high byte has to come first before the differences are undone, because their sums
        // carry from the low byte into the high one.
        if (bits_ == 16 && directory_.IsLittle()) {
            for (size_t i = 0; i < rowBytes * rows; i += 2) std::swap(data[i], data[i + 1]);
        }
        if (predictor_ == 2)
            data = ApplyPredictor(std::move(data), 2, static_cast<int>(chunkWidth_), static_cast<int>(samples), bits_);
        std::vector<uint8_t> unpacked(rowSamples + kUnpackSlack);
        for (uint32_t row = 0; row < rows; ++row) {
            UnpackSamples(reinterpret_cast<const uint8_t*>(data.data()) + row * rowBytes, bits_, rowSamples,
                          unpacked.data());
            StoreRow(unpacked.data(), samples, plane, x, y + row);
        }
        return true;
    }

    bool DecompressTiffChunk(std::string_view chunk, uint32_t rows, std::string& data) const {
        // No compression takes twice the room. Reading no further keeps a small picture cheap whatever its data holds.
        const size_t size = RowBytes() * rows;
        if (!IsFax() && compression_ != kJpeg) chunk = chunk.substr(0, 2 * size + 1024);
        // Declared out here because `chunk` goes on pointing into it.
        std::string turned;
        if (hasTurnedBits_ && compression_ != kJpeg) {
            for (char byte : chunk) {
                uint32_t bits = static_cast<uint8_t>(byte), reversed = 0;
                // Turns the order of the bits round: 0x01 becomes 0x80.
                for (int i = 0; i < 8; ++i, bits >>= 1) reversed = reversed << 1 | (bits & 1);
                turned += static_cast<char>(reversed);
            }
            chunk = turned;
        }
        // What comes out may be shorter than wanted: DecodeChunk() measures it.
        switch (compression_) {
            case kNone:
                data = chunk;
                return true;
            case kLzw:
                data = LzwDecode(chunk, 1);
                return true;
            case kDeflate:
            case kOldDeflate:
                data = InflateBuffer(chunk);
                return true;
            case kPackBits:
                data = DecodePackBits(chunk, size);
                return true;
            case kHuffmanRows:
            case kGroup3:
            case kGroup4:
                return DecompressFax(chunk, rows, data);
            case kJpeg:
                return DecompressJpeg(chunk, data);
            default:
                return false;
        }
    }

    bool DecompressFax(std::string_view chunk, uint32_t rows, std::string& data) const {
        CcittFaxParameters fax;
        // Below 0 all rows refer to the one above, 0 codes each by itself, and 1 mixes both.
        fax.k = compression_ == kGroup4 ? -1 : compression_ == kGroup3 ? static_cast<int>(isMixedFax_) : 0;
        fax.columns = chunkWidth_;
        fax.rows = rows;
        fax.encodedByteAlign = compression_ == kHuffmanRows;
        std::vector<uint8_t> bits;
        if (!DecodeCcittFax(chunk, fax, bits)) return false;
        data.assign(bits.begin(), bits.end());
        return true;
    }

    bool DecompressJpeg(std::string_view chunk, std::string& data) const {
        base::JpegPicture picture;
        if (bits_ != 8 || !base::DecodeJpeg(WholeJpeg(chunk), base::JpegColours::Native, picture)) return false;
        // The width and the samples have to match, as rows are cut from the data by RowBytes();
        // the number of rows is tested by size in DecodeChunk().
        if (picture.width != chunkWidth_ || static_cast<uint32_t>(picture.components) != samples_ || isPlanar_)
            return false;
        data.assign(picture.samples.begin(), picture.samples.end());
        return true;
    }

    // `plane` is the first sample that the row holds of each pixel.
    void StoreRow(const uint8_t* row, size_t samples, size_t plane, uint32_t x, uint32_t y) {
        // Tiles at the right edge reach past the picture: at x 768 of 1000 only 232 of 256 pixels
        // are stored.
        const size_t count = std::min(chunkWidth_, width_ - x);
        const size_t at = size_t{y} * width_ + x;
        const size_t components = static_cast<size_t>(image_.components);
        // Stretches the highest sample to 255, by 85 for 2 bits. Indices into the colour map are
        // left unscaled.
        const int scale = bits_ < 8 ? 255 / ((1 << bits_) - 1) : 1;
        // Exclusive or with 255 is 255 minus the sample, so a 0 that means white becomes 255.
        const uint8_t invert = photometric_ == kWhiteIsZero && colors_ == 1 ? 255 : 0;
        for (size_t s = 0; s < samples; ++s) {
            const size_t sample = plane + s;
            const uint8_t* in = row + s;
            if (sample < colors_ && !colorMap_.empty()) {
                for (size_t i = 0; i < count; ++i) StoreIndex(in[i * samples], &image_.pixels[3 * (at + i)]);
            } else if (sample < colors_) {
                uint8_t* out = &image_.pixels[at * components + sample];
                for (size_t i = 0; i < count; ++i) {
                    out[i * components] = static_cast<uint8_t>(in[i * samples] * scale ^ invert);
                }
            } else if (sample == colors_) {
                for (size_t i = 0; i < count; ++i) image_.alpha[at + i] = static_cast<uint8_t>(in[i * samples] * scale);
            }
        }
    }

    void StoreIndex(size_t index, uint8_t* out) const {
        // The map has all reds, then all greens, then all blues, in 16 bits of which the high byte
        // is kept. With 256 entries index 5 takes numbers 5, 261 and 517.
        const size_t entries = colorMap_.size() / 3;
        if (index >= entries) index = 0;
        for (size_t i = 0; i < 3; ++i) out[i] = static_cast<uint8_t>(colorMap_[i * entries + index] >> 8);
    }

    const std::string_view data_;
    Directory directory_;
    ImageData& image_;
    uint32_t compression_ = 0, photometric_ = 0, predictor_ = 1;
    int bits_ = 0;
    // `samples_` counts what a pixel has in the file, `colors_` how many of them are colours.
    uint32_t samples_ = 0, colors_ = 0;
    uint32_t blockWidth_ = 1, blockHeight_ = 1;  // of pixels that share colour differences
    bool isPlanar_ = false, isMixedFax_ = false, hasTurnedBits_ = false;
    std::string jpegTables_;
    uint64_t surplus_ = 0;  // bytes that were unpacked for nothing
    uint32_t width_ = 0, height_ = 0, chunkWidth_ = 0, chunkHeight_ = 0;
    std::vector<uint32_t> offsets_, lengths_, colorMap_;
};

}  // namespace

// Without a readable directory the record keeps what it has. Otherwise a resolution that is not
// given becomes 0.
void ReadExif(std::string_view data, ImageData& image) {
    Directory directory(data);
    if (!directory.Find(0)) return;
    image.orientation = directory.Orientation();
    image.dpiX = directory.Resolution(kXResolution);
    image.dpiY = directory.Resolution(kYResolution);
}

std::vector<int32_t> PagesOfTiff(std::string_view data) {
    return Directory(data).Pages();
}

bool DecodeTiff(std::string_view data, ImageData& image, int32_t frame) {
    return TiffDecoder(data, image).Decode(frame);
}

}  // namespace tavro
