// Takes the bytes for an SVG drawing: converts it with all its resources, and draws it as a small picture.

#include "engine/api/pictures.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    constexpr int32_t kSide = 32;
    uint32_t pixels[kSide * kSide];
    tavro::RenderSvgPicture(reinterpret_cast<const char*>(data), size, 0, kSide, kSide, pixels);
    return 0;
}
