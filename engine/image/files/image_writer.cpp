/*
 * Writes pictures whose RGB rows come one at a time from a callback, as BMP, PNG, JPEG or TIFF.
 * The BMP and TIFF headers are laid out here by hand, low byte first, while PNG and JPEG rows go
 * to the platform's encoders together with a function that takes their output. Each writer sends
 * its bytes through a SafeFileWriter and calls Commit() last, when all before it has succeeded. A
 * row is only good until the next one is asked for, so it is copied or written before that.
 */
#include "engine/image/files/image_writer.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/cos/filters.h"
#include "platform/base/byte_order.h"
#include "platform/base/files.h"
#include "platform/base/jpeg.h"
#include "platform/base/png.h"

namespace tavro {
namespace {

using base::AppendLittleEndian;

size_t RowSize(const PictureRows& picture) {
    return static_cast<size_t>(picture.width) * 3;
}

// Both formats count their bytes in 32 bits.
bool FitsOffsets(const PictureRows& picture) {
    // The 3 is the most padding that a BMP row can need. Both sizes are tested first, since
    // RowSize() would turn a negative width into a huge number. 30000 by 30000 pixels pass with
    // about 2.7 billion bytes, 40000 by 40000 do not with 4.8 billion.
    constexpr uint64_t kMost = 0xFFFF0000;
    return picture.width > 0 && picture.height > 0 &&
           (RowSize(picture) + 3) * static_cast<uint64_t>(picture.height) <= kMost;
}

bool Write(base::SafeFileWriter& file, const std::string& data) {
    return file.Write(data.data(), data.size());
}

// An inch is 0.0254 metres: 72 becomes 2835, and 0 stays 0 for a picture without a resolution. The
// upper limit keeps the result within 32 bits.
uint32_t DotsPerMetre(double dpi) {
    return static_cast<uint32_t>(std::lround(std::clamp(dpi, 0.0, 1e6) / 0.0254));
}

// Takes 12 bytes in the file: two numbers of 16 bits, then two of 32. `value` is the number itself
// if it fits into four bytes, or else the offset where the numbers lie.
struct TiffEntry {
    uint32_t tag, type, count, value;
};
constexpr uint32_t kShort = 3, kLong = 4, kRatio = 5;

// A file with one picture: header, directory, what does not fit into the directory, strips.
std::string TiffHead(const PictureRows& picture, bool compress, uint32_t stripRows,
                     const std::vector<uint32_t>& stripSizes) {
    // These offsets must follow the order in which the parts are appended below: kExtra is 170,
    // kRatios 176 and kLists 192.
    constexpr uint32_t kStart = 8, kEntries = 13, kExtra = kStart + 2 + 12 * kEntries + 4;
    constexpr uint32_t kRatios = kExtra + 6, kLists = kRatios + 16;
    const auto strips = static_cast<uint32_t>(stripSizes.size());
    // One strip needs no lists, as its offset and size fit into their entries. Five strips take 40
    // bytes, so that the pixels begin at 232.
    const uint32_t data = kLists + (strips > 1 ? 8 * strips : 0);
    const bool hasDpi = picture.dpiX > 0 && picture.dpiY > 0;
    const TiffEntry entries[kEntries] = {
        {256, kLong, 1, static_cast<uint32_t>(picture.width)},
        {257, kLong, 1, static_cast<uint32_t>(picture.height)},
        {258, kShort, 3, kExtra},                                                // bits of each sample
        {259, kShort, 1, compress ? 8u : 1u},                                    // compression
        {262, kShort, 1, 2},                                                     // RGB
        {273, kLong, strips, strips > 1 ? kLists : data},                        // where the strips are
        {277, kShort, 1, 3},                                                     // samples a pixel
        {278, kLong, 1, stripRows},                                              // rows in each
        {279, kLong, strips, strips > 1 ? kLists + 4 * strips : stripSizes[0]},  // and their sizes
        {282, kRatio, 1, kRatios},                                               // resolution across
        {283, kRatio, 1, kRatios + 8},                                           // and down
        {284, kShort, 1, 1},                 // the samples of a pixel stand together
        {296, kShort, 1, hasDpi ? 2u : 1u},  // per inch, or only a proportion
    };
    std::string head = "II*";
    head += '\0';
    AppendLittleEndian(head, kStart, 4);
    AppendLittleEndian(head, kEntries, 2);
    for (const TiffEntry& entry : entries) {
        AppendLittleEndian(head, entry.tag, 2);
        AppendLittleEndian(head, entry.type, 2);
        AppendLittleEndian(head, entry.count, 4);
        AppendLittleEndian(head, entry.value, 4);
    }
    AppendLittleEndian(head, 0, 4);  // no further picture
    for (int i = 0; i < 3; ++i) AppendLittleEndian(head, 8, 2);
    for (const double dpi : {picture.dpiX, picture.dpiY}) {
        constexpr uint32_t kParts = 1000;
        // In thousandths: 72.5 is written as 72500 / 1000. The limit of a million keeps the
        // numerator within 32 bits.
        AppendLittleEndian(head, hasDpi ? static_cast<uint32_t>(std::lround(std::min(dpi, 1e6) * kParts)) : 1, 4);
        AppendLittleEndian(head, hasDpi ? kParts : 1, 4);
    }
    if (strips > 1) {
        // Offsets first, then sizes, as entries 273 and 279 expect. Two strips of 100 and 50 bytes
        // begin at 208 and 308.
        uint32_t offset = data;
        for (const uint32_t size : stripSizes) {
            AppendLittleEndian(head, offset, 4);
            offset += size;
        }
        for (const uint32_t size : stripSizes) AppendLittleEndian(head, size, 4);
    }
    return head;
}

}  // namespace

bool WriteBmpFile(const std::string& path, const PictureRows& picture) {
    constexpr uint32_t kHead = 54;
    if (!FitsOffsets(picture)) return false;
    // Rows are filled up to a multiple of four bytes: five pixels take 15, so the row has 16. The
    // loop below does not touch the filling, which stays zero.
    std::string row((RowSize(picture) + 3) / 4 * 4, '\0');
    const auto size = static_cast<uint32_t>(row.size() * static_cast<size_t>(picture.height));

    std::string head = "BM";
    for (const uint32_t value :
         {kHead + size, 0u, kHead, 40u, static_cast<uint32_t>(picture.width), static_cast<uint32_t>(picture.height),
          1u | 24u << 16, 0u, size, DotsPerMetre(picture.dpiX), DotsPerMetre(picture.dpiY), 0u, 0u}) {
        AppendLittleEndian(head, value, 4);
    }
    base::SafeFileWriter file(path);
    bool written = Write(file, head);
    // Not every program reads a file whose first row is the top one.
    for (int32_t y = picture.height - 1; y >= 0 && written; --y) {
        const uint8_t* from = picture.row(y);
        if (!from) return false;
        for (size_t i = 0; i < RowSize(picture); i += 3) {
            row[i] = static_cast<char>(from[i + 2]);
            row[i + 1] = static_cast<char>(from[i + 1]);
            row[i + 2] = static_cast<char>(from[i]);
        }
        written = Write(file, row);
    }
    return written && file.Commit();
}

bool WritePngFile(const std::string& path, const PictureRows& picture) {
    base::SafeFileWriter file(path);
    return base::EncodePng({picture.width, picture.height, picture.dpiX, picture.dpiY}, picture.row,
                           [&](const void* data, size_t size) { return file.Write(data, size); }) &&
           file.Commit();
}

bool WriteJpegFile(const std::string& path, const PictureRows& picture, int32_t quality) {
    if (picture.width <= 0 || picture.height <= 0) return false;
    base::JpegFormat format;
    format.width = static_cast<uint32_t>(picture.width);
    format.height = static_cast<uint32_t>(picture.height);
    format.quality = quality;
    format.dpiX = static_cast<int>(std::lround(std::clamp(picture.dpiX, 0.0, 1e6)));
    format.dpiY = static_cast<int>(std::lround(std::clamp(picture.dpiY, 0.0, 1e6)));
    base::SafeFileWriter file(path);
    return base::EncodeJpeg(
               format, [&](uint32_t y) { return picture.row(static_cast<int32_t>(y)); },
               [&](const void* data, size_t size) { return file.Write(data, size); }) &&
           file.Commit();
}

bool WriteTiffFile(const std::string& path, const PictureRows& picture, bool compress) {
    constexpr size_t kStripSize = 1 << 18;
    if (!FitsOffsets(picture)) return false;
    // As many rows as fit into 256 KiB, but at least one: at 1000 pixels a row has 3000 bytes and
    // a strip 87 rows, so that 200 rows make strips of 87, 87 and 26.
    const auto stripRows =
        static_cast<int32_t>(std::clamp<size_t>(kStripSize / RowSize(picture), 1, static_cast<size_t>(picture.height)));
    const auto strip = [&](int32_t top) {
        std::string pixels;
        for (int32_t y = top; y < std::min(top + stripRows, picture.height); ++y) {
            const uint8_t* row = picture.row(y);
            // An empty result stands for a row that could not be made; otherwise there is at least
            // one row in it.
            if (!row) return std::string();
            pixels.append(reinterpret_cast<const char*>(row), RowSize(picture));
        }
        return pixels;
    };

    // The directory tells the sizes of the strips: they are known before only when nothing is compressed.
    std::vector<std::string> packed;
    std::vector<uint32_t> sizes;
    for (int32_t y = 0; y < picture.height; y += stripRows) {
        if (compress) {
            packed.push_back(DeflateBuffer(strip(y), 6));
            if (packed.back().empty()) return false;
        }
        const size_t rows = static_cast<size_t>(std::min(stripRows, picture.height - y));
        sizes.push_back(static_cast<uint32_t>(compress ? packed.back().size() : rows * RowSize(picture)));
    }
    base::SafeFileWriter file(path);
    bool written = Write(file, TiffHead(picture, compress, static_cast<uint32_t>(stripRows), sizes));
    for (size_t i = 0; i < sizes.size() && written; ++i) {
        // Without compression the rows are asked for only now, and must come to the sizes already
        // announced in the directory.
        const std::string data = compress ? std::move(packed[i]) : strip(static_cast<int32_t>(i) * stripRows);
        written = !data.empty() && Write(file, data);
    }
    return written && file.Commit();
}

}  // namespace tavro
