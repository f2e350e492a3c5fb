/*
 * Describes a connected patch of dark pixels by its bounds and its number of pixels, as ShapesOf
 * returns it.
 */
#pragma once

#include <cstdint>
#include <vector>

#include "app/pages/ocr/page_picture.h"
#include "engine/api/geometry.h"

namespace rireriredor::pages {

constexpr uint8_t kInk = 128;  // and darker

struct Shape {  // what touches each other
    // In pixels, with right and bottom one past the last: a single pixel at x 4, y 7 has the
    // bounds 4, 7, 5, 8 and ink 1.
    int32_t left, top, right, bottom, ink;
    int32_t Width() const { return right - left; }
    int32_t Height() const { return bottom - top; }
    tavro::Point Middle() const { return {(left + right) / 2.0, (top + bottom) / 2.0}; }
    tavro::Rect Box() const {
        return {static_cast<double>(left), static_cast<double>(top), static_cast<double>(right),
                static_cast<double>(bottom)};
    }
};

// What is darker than `ink`.
std::vector<Shape> ShapesOf(const GreyPicture& picture, uint8_t ink = kInk);

}  // namespace rireriredor::pages
