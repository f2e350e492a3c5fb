#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

namespace tavro {

struct TPlacedImage {
    std::string name;             // among the page's resources; an inline image has none
    Matrix toUser;                // from the unit square
    uint32_t start = 0, end = 0;  // of what draws it, in the page's content
};
struct TPageImages {
    std::vector<TPlacedImage> images;  // in the order in which they are drawn
    int32_t forms = 0;                 // that the page draws; what is in them is not looked at
};
// Where the content of a page, from 1, puts images. None of them is decoded.
TPageImages pdfGetPageImages(Handle document, int32_t page);

struct TPicture {
    int32_t width = 0, height = 0;
    std::vector<uint8_t> pixels;  // red, green and blue of each; rows from the top without padding
};

}  // namespace tavro
