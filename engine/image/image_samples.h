#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/cos/object_source.h"
#include "engine/image/color/color_space.h"
#include "engine/image/inflated_rows.h"
#include "platform/base/jpeg.h"

namespace tavro {

// The samples of an image as its codec gives them, before /Decode and colour space.
struct ImageSamples {
    uint32_t width = 0, height = 0;
    uint32_t fullWidth = 0, fullHeight = 0;  // what they would be if the codec had not left out work
    int components = 0;
    int bits = 0;             // 1, 2, 4, 8 or 16; rows start on whole bytes, 16 bits come with the high byte first
    int depth = 0;            // how many of them count
    uint64_t rowBytes = 0;    // 0: no more than a row needs
    bool isInverted = false;  // single bits that stand the other way round than a PDF has them

    // What the picture says of its colours itself; used when the image dictionary names none.
    std::shared_ptr<const ColorSpace> ownColors;
    // 8 bits a pixel, when the picture brings its own.
    std::vector<uint8_t> alpha;
    bool isPremultiplied = false;

    uint64_t RowBytes() const {
        return rowBytes ? rowBytes : (uint64_t{width} * static_cast<uint64_t>(components * bits) + 7) / 8;
    }
    // The rows from the top, each good until the next call; null where the data has ended. One that is cut short is
    // filled with 0.
    const uint8_t* NextRow();

    // The samples stand in one of the first two, or come out of one of the others. `jpeg` reads `text`.
    std::string text;
    std::vector<uint8_t> bytes;
    std::unique_ptr<base::JpegReader> jpeg;
    std::unique_ptr<InflatedRows> inflated;  // reads `packed`
    StreamBytes packed;

  private:
    uint64_t position_ = 0;
    std::vector<uint8_t> row_;
};

// What an image dictionary says of its samples, and what is wanted of them.
struct ImageHeader {
    uint32_t width = 0, height = 0;
    int bits = 0;        // 0 when it says nothing
    int components = 0;  // of the colour space; 0 without one
    bool isIndexed = false;
    // How many times smaller each way the picture may come. Codecs that can leave out work do so.
    uint32_t reduce = 1;
};

// Runs the filters and the image codec of a stream. False when there is nothing to show.
bool ReadImageSamples(const ObjectSource& source, const IPtr<IPdfStreamObj>& image, const ImageHeader& header,
                      ImageSamples& samples);

}  // namespace tavro
