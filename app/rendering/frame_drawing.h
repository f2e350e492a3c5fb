#pragma once

#include <cstdint>

#include "platform/base/geometry.h"

namespace rireriredor {

// Pictures of three bytes a pixel, put into a frame. Nothing outside `clip`, which lies within the frame, is touched.
struct FrameTarget {
    uint8_t* pixels;
    int32_t stride;
    RECT clip;
};

struct FramePlace {
    int32_t x, y, width, height;
};

// Draws a bitmap pixel by pixel when the sizes are the same, else by the nearest one.
void DrawBitmapNearest(const uint8_t* source, int32_t width, int32_t height, const FrameTarget& target,
                       const FramePlace& place);
void DrawBitmapBilinear(const uint8_t* source, int32_t width, int32_t height, const FrameTarget& target,
                        const FramePlace& place);
// A page of which there is no picture yet.
void DrawBlankPage(const FrameTarget& target, const FramePlace& place);
// Darkens what lies around a page.
void DrawShadow(const FrameTarget& target, const FramePlace& place);
void FillFrame(const FrameTarget& target, uint32_t color);  // its lowest byte comes first

RECT Intersection(const RECT& a, const RECT& b);
inline bool IsEmptyRect(const RECT& r) {
    return r.right <= r.left || r.bottom <= r.top;
}

}  // namespace rireriredor
