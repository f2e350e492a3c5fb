#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/cos/object_source.h"

namespace tavro {

// Rows of 8-bit samples from the top, without padding.
struct Raster {
    uint32_t width = 0, height = 0;
    int channels = 0;  // 1 or 3
    std::vector<uint8_t> samples;

    bool IsEmpty() const { return samples.empty(); }
    const uint8_t* Row(uint32_t y) const {
        return samples.data() + static_cast<size_t>(y) * width * static_cast<size_t>(channels);
    }
};

// An image of a document, ready to draw.
struct Picture {
    // 1 channel: grey, or the coverage of a stencil. 3 channels: sRGB.
    Raster color;
    // 255 where the picture shows. Empty: everywhere. It has its own size and covers the same square.
    Raster alpha;
    // The current fill colour is painted where `color` says so, 255 for fully.
    bool isStencil = false;
    bool interpolate = false;
    // The size as the file has it; `color` is smaller when a smaller picture was asked for.
    uint32_t width = 0, height = 0;

    size_t ByteSize() const { return color.samples.capacity() + alpha.samples.capacity(); }
};

struct PictureOptions {
    // How large the picture will be drawn, in pixels; 0 means in full. What comes back is at least this large where the
    // file has as much, and at most a few times larger: reading a large picture for a small place is then quick.
    uint32_t wantedWidth = 0, wantedHeight = 0;
};

// Decodes an image XObject with its masks. `resources` are those of the content that shows it, for named colour spaces.
// Null when the picture cannot be read at all; a damaged one shows what there is. Any number of threads at once.
std::shared_ptr<const Picture> DecodeImageXObject(const ObjectSource& source, const IPtr<IPdfStreamObj>& image,
                                                  const IPtr<IPdfDict>& resources, const PictureOptions& options = {});

// An inline image as an image XObject: full names for the short ones, the bytes as its data.
IPtr<IPdfStreamObj> InlineImageToXObject(const IPtr<IPdfDict>& dict, std::string_view data);

}  // namespace tavro
