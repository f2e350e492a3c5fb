#pragma once

#include "engine/image/image_decoder.h"
#include "engine/render/bitmap.h"

namespace tavro {

// A picture with its alpha as pixels of a given size, each the average of what it covers. Only `part` of the scaled
// picture is made. A stencil becomes white with its coverage as alpha.
Bitmap ScalePicture(const Picture& picture, int width, int height, const IntRect& part);

}  // namespace tavro
