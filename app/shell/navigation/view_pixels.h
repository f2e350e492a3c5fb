#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "platform/base/geometry.h"

namespace rireriredor {

struct ComposedFrame;

struct PixelImage {
    int32_t width = 0, height = 0;
    std::vector<uint8_t> pixels;  // red, green, blue; rows from the top without padding
};

// The pages as they are seen in a rectangle of the client area, without what is painted over them. Nothing when less
// than two by two pixels of it lie in the document area.
std::optional<PixelImage> ViewPixels(RECT rect);
// The pixels of another view, whose frame fills `area`.
std::optional<PixelImage> PixelsOf(const ComposedFrame& frame, const RECT& area, RECT rect);

bool CopyPixelsToClipboard(const PixelImage& image);
uint32_t PicturesCopied();  // by that, since the program runs: who keeps the number knows whether there is a newer one

}  // namespace rireriredor
