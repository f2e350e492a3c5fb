/*
 * Writes a PNG row by row without holding the compressed file in memory. EncodePng first lets
 * GreyRows read ahead for as long as the rows are grey, because the header, with its colour type,
 * comes before any pixel. Then each row goes through RowFilter, which picks the differences that
 * look cheapest, into PixelData, which deflates them and hands full pieces to the sink as IDAT
 * chunks. Rows must pass in order from the top, since the filter and the stream both depend on
 * what came before. FilterRows uses the same filter alone.
 */
#include "platform/base/png.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "platform/base/byte_order.h"

namespace base {
namespace {

constexpr size_t kRgb = 3, kGrey = 1;  // bytes of a pixel

bool WritePngChunk(const PngSink& write, const char* type, const std::string& data) {
    std::string chunk;
    chunk.reserve(data.size() + 12);
    AppendBigEndian(chunk, static_cast<uint32_t>(data.size()), 4);
    chunk.append(type, 4).append(data);
    // The checksum covers the type and the data but not the length in front, hence the 4.
    const uLong sum = crc32(0, reinterpret_cast<const Bytef*>(chunk.data() + 4), static_cast<uInt>(data.size() + 4));
    AppendBigEndian(chunk, static_cast<uint32_t>(sum), 4);
    return write(chunk.data(), chunk.size());
}

// The rows as one compressed stream, in chunks.
class PixelData {
  public:
    explicit PixelData(const PngSink& write) : write_(write), piece_(kPiece, '\0') {
        isOpen_ = deflateInit(&stream_, Z_DEFAULT_COMPRESSION) == Z_OK;
        Rewind();
    }
    ~PixelData() {
        if (isOpen_) deflateEnd(&stream_);
    }
    // zlib's state points back to its z_stream, so a copy could not be used.
    PixelData(const PixelData&) = delete;
    PixelData& operator=(const PixelData&) = delete;

    bool Append(const std::vector<uint8_t>& row) {
        stream_.next_in = const_cast<Bytef*>(row.data());
        stream_.avail_in = static_cast<uInt>(row.size());
        // A row may stay wholly inside zlib and the piece. A chunk goes out only when the piece is
        // full, so the next call always finds room.
        while (isOpen_ && stream_.avail_in > 0) {
            if (deflate(&stream_, Z_NO_FLUSH) != Z_OK || (stream_.avail_out == 0 && !Flush())) return false;
        }
        return isOpen_;
    }
    bool Finish() {
        for (int result = Z_OK; isOpen_ && result != Z_STREAM_END;) {
            // Z_OK means that the piece filled up with more to come, so this repeats until
            // Z_STREAM_END; the last chunk may be shorter.
            result = deflate(&stream_, Z_FINISH);
            if ((result != Z_OK && result != Z_STREAM_END) || !Flush()) return false;
        }
        return isOpen_;
    }

  private:
    static constexpr size_t kPiece = 1 << 18;

    void Rewind() {
        stream_.next_out = reinterpret_cast<Bytef*>(piece_.data());
        stream_.avail_out = kPiece;
    }
    bool Flush() {
        // Readers join the data of all IDAT chunks, so the stream may be cut anywhere.
        const bool written = WritePngChunk(write_, "IDAT", piece_.substr(0, kPiece - stream_.avail_out));
        Rewind();
        return written;
    }

    const PngSink& write_;
    std::string piece_;
    z_stream stream_{};
    bool isOpen_ = false;
};

// Takes the neighbour nearest to left + above - corner, with ties in the order left, above,
// corner, which a decoder repeats. For 10, 20 and 10 the estimate is 20, the distances are 10, 0
// and 10, and above wins.
uint8_t Paeth(int left, int above, int corner) {
    const int toLeft = std::abs(above - corner), toAbove = std::abs(left - corner);
    const int toCorner = std::abs(left + above - 2 * corner);
    if (toLeft <= toAbove && toLeft <= toCorner) return static_cast<uint8_t>(left);
    return static_cast<uint8_t>(toAbove <= toCorner ? above : corner);
}

// A row is written as its differences from what stands left, above, or from the likelier of both: whichever makes the
// smallest numbers, which compress best.
class RowFilter {
  public:
    RowFilter(size_t rowSize, size_t pixel) : pixel_(pixel), above_(pixel + rowSize), row_(pixel + rowSize) {
        for (std::vector<uint8_t>& filtered : filtered_) filtered.resize(1 + rowSize);
    }

    const std::vector<uint8_t>& Apply(const uint8_t* row) {
        // The last row becomes the one above; for the first row that is all zeros. The empty pixel
        // in front of both is never overwritten.
        std::swap(above_, row_);
        std::copy_n(row, row_.size() - pixel_, row_.begin() + static_cast<ptrdiff_t>(pixel_));
        Fill(2, [](int, int above, int) { return above; });
        if (row_ == above_) return filtered_[2];  // as most rows of a page are
        Fill(0, [](int, int, int) { return 0; });
        Fill(1, [](int left, int, int) { return left; });
        Fill(4, Paeth);
        std::array<uint64_t, 4> weights;
        std::ranges::transform(filtered_, weights.begin(), Weight);
        return filtered_[static_cast<size_t>(std::ranges::min_element(weights) - weights.begin())];
    }

  private:
    template <class Predict>
    void Fill(uint8_t type, Predict predict) {
        // Type 3, the average, is not tried, so type 4 takes its slot.
        std::vector<uint8_t>& filtered = filtered_[std::min<size_t>(type, 3)];
        filtered[0] = type;
        const uint8_t *row = row_.data(), *above = above_.data();
        uint8_t* const target = filtered.data() + 1;
        const size_t pixel = pixel_;
        for (size_t i = pixel, end = row_.size(); i < end; ++i) {
            const int guess = predict(row[i - pixel], above[i], above[i - pixel]);
            // The cast wraps modulo 256, and a decoder's addition wraps back: 3 - 5 is stored as
            // 254.
            target[i - pixel] = static_cast<uint8_t>(row[i] - guess);
        }
    }
    static uint64_t Weight(const std::vector<uint8_t>& filtered) {
        uint64_t sum = 0;
        // Counts a byte as a signed distance from zero, so 255 weighs as little as 1; the filter
        // byte in front is left out.
        for (size_t i = 1; i < filtered.size(); ++i) sum += std::min<unsigned>(filtered[i], 256u - filtered[i]);
        return sum;
    }

    const size_t pixel_;  // bytes
    // With an empty pixel in front.
    std::vector<uint8_t> above_, row_;
    std::array<std::vector<uint8_t>, 4> filtered_;
};

using RowSource = std::function<const uint8_t*(int32_t row)>;

// Keeps rows in a byte for each pixel for as long as they have no colour, since the file's header has to say.
class GreyRows {
  public:
    GreyRows(const PngFormat& format, const RowSource& row)
        : source_(row), width_(static_cast<size_t>(format.width)), height_(format.height) {}

    // False when a row could not be made.
    bool Read() {
        constexpr size_t kMostKept = 64 << 20;
        // Past 64 MiB of grey the reading stops, and if rows are left the picture is written as
        // RGB even when no colour ever comes.
        for (; count_ < height_ && grey_.size() < kMostKept; ++count_) {
            next_ = source_(count_);
            if (!next_) return false;
            uint8_t differences = 0;
            // Stays zero only when the three bytes of every pixel are equal.
            for (size_t i = 0; i < width_ * kRgb; i += kRgb)
                differences |= (next_[i] ^ next_[i + 1]) | (next_[i] ^ next_[i + 2]);
            if (differences) break;
            const size_t start = grey_.size();
            grey_.resize(start + width_);
            for (size_t i = 0; i < width_; ++i) grey_[start + i] = next_[i * kRgb];
            next_ = nullptr;
        }
        return true;
    }
    bool AreAll() const { return count_ == height_; }

    const uint8_t* Grey(int32_t y) const { return &grey_[static_cast<size_t>(y) * width_]; }
    // A row in colour. Rows are asked for in their order.
    const uint8_t* Rgb(int32_t y) {
        // Each row is taken from the source once: earlier ones are rebuilt from grey, and the one
        // at count_ is the pointer that Read kept, with no call of the source in between.
        if (y > count_ || (y == count_ && !next_)) return source_(y);
        if (y == count_) return next_;
        rgb_.resize(width_ * kRgb);
        for (size_t i = 0; i < rgb_.size(); ++i) rgb_[i] = Grey(y)[i / kRgb];
        return rgb_.data();
    }

  private:
    const RowSource& source_;
    const size_t width_;
    const int32_t height_;
    int32_t count_ = 0;
    const uint8_t* next_ = nullptr;  // the first row with a colour
    std::vector<uint8_t> grey_, rgb_;
};

}  // namespace

std::string FilterRows(std::string_view samples, size_t rowSize, size_t bytesOfPixel) {
    RowFilter filter(rowSize, bytesOfPixel);
    std::string rows;
    rows.reserve(samples.size() + samples.size() / rowSize);
    for (size_t at = 0; at + rowSize <= samples.size(); at += rowSize) {
        const std::vector<uint8_t>& row = filter.Apply(reinterpret_cast<const uint8_t*>(samples.data()) + at);
        rows.append(reinterpret_cast<const char*>(row.data()), row.size());
    }
    return rows;
}

bool EncodePng(const PngFormat& format, const RowSource& row, const PngSink& write) {
    if (format.width <= 0 || format.height <= 0 || format.width > INT32_MAX / 4) return false;
    GreyRows rows(format, row);
    // With alpha nothing is read ahead: count_ stays 0, so AreAll is false and Rgb passes on the
    // source's rows of four bytes a pixel.
    if (!format.hasAlpha && !rows.Read()) return false;
    const bool isGrey = rows.AreAll();
    std::string header;
    AppendBigEndian(header, static_cast<uint32_t>(format.width), 4);
    AppendBigEndian(header, static_cast<uint32_t>(format.height), 4);
    const char colours = format.hasAlpha ? 6 : isGrey ? 0 : 2;
    header.append({8, colours, 0, 0, 0});  // bits, grey or RGB, the only compression and filters, not interlaced
    bool written = write("\x89PNG\r\n\x1A\n", 8) && WritePngChunk(write, "IHDR", header);
    if (format.dpiX > 0 && format.dpiY > 0) {
        std::string density;
        for (const double dpi : {format.dpiX, format.dpiY}) {
            // Pixels per metre: 72 dpi gives 2835. The cap keeps the number within 32 bits.
            AppendBigEndian(density, static_cast<uint32_t>(std::lround(std::min(dpi, 1e6) / 0.0254)), 4);
        }
        written = written && WritePngChunk(write, "pHYs", density + '\1');  // a metre
    }

    PixelData pixels(write);
    const size_t pixel = format.hasAlpha ? kRgb + 1 : isGrey ? kGrey : kRgb;
    RowFilter filter(static_cast<size_t>(format.width) * pixel, pixel);
    for (int32_t y = 0; y < format.height && written; ++y) {
        const uint8_t* samples = isGrey ? rows.Grey(y) : rows.Rgb(y);
        if (!samples) return false;
        written = pixels.Append(filter.Apply(samples));
    }
    return written && pixels.Finish() && WritePngChunk(write, "IEND", "");
}

}  // namespace base
