#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// The pictures that the recogniser reads.
namespace rireriredor::pages {

struct GreyPicture {
    int32_t width = 0, height = 0;
    std::vector<uint8_t> pixels = {};  // in rows from the top; 0 is black

    bool IsEmpty() const { return pixels.empty(); }
    size_t Row(int32_t y) const { return static_cast<size_t>(y) * static_cast<size_t>(width); }
};

// The page as it is shown, `zoom` pixels a point, without its comments and fields. It is grey because the recogniser
// looks at each colour by itself, and what is marked in yellow is black to it in blue. Empty on failure.
GreyPicture PictureForOcr(tavro::Handle document, int32_t page, float zoom, const std::atomic<bool>& cancel);

// How much the lines of a scan sink on their way to the right, or to the left of what lies on its side, as an angle. 0
// for pictures without lines.
double SkewOf(const GreyPicture& picture);

// A picture that is turned back by that angle around its middle, and as large as it needs to be. `toOriginal` leads
// from its pixels to those of the picture.
GreyPicture Straightened(const GreyPicture& picture, double skew, tavro::Matrix& toOriginal);

// A picture that is turned by quarters. `toOriginal` is as above.
GreyPicture TurnedBack(const GreyPicture& picture, const tavro::Matrix& turn, tavro::Matrix& toOriginal);

bool WritePgm(const GreyPicture& picture, const std::string& path);

// Doubles the contrast: the grain of the paper goes, and grey ink becomes darker.
void RaiseContrast(GreyPicture& picture);

// A picture that is enlarged smoothly, by a factor from 1.
GreyPicture Enlarged(const GreyPicture& picture, double factor);

}  // namespace rireriredor::pages
