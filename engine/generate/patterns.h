#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/cos/object.h"

// The objects of patterns and soft masks (ISO 32000-2, 8.7 and 11.6.5). A pattern's matrix leads from its own space to
// that of the content stream that uses it.
namespace tavro {

// A run from one colour to another.
struct Gradient {
    bool radial = false;
    std::vector<double> coords;                      // x0 y0 x1 y1, or x0 y0 r0 x1 y1 r1 when radial
    std::array<double, 3> startColor{}, endColor{};  // red, green and blue from 0 to 1
    bool extendStart = true, extendEnd = true;
};

// The colours are written in the device space of a colour mode (color_spaces.h).
IPtr<IPdfDict> NewShadingPattern(const Gradient& gradient, const Matrix& matrix, int32_t colorMode);

// A coloured pattern whose cells lie side by side.
IPtr<IPdfStreamObj> NewTilingPattern(const std::string& cell, double width, double height, const Matrix& matrix,
                                     const IPtr<IPdfObj>& resources);

struct Hatch {
    enum Style { Horizontal, Vertical, Rising, Falling, Cross, DiagonalCross } style = Horizontal;
    double cellSize = 8, lineWidth = 1;
    int32_t color = 0, background = -1;  // 0x00BBGGRR; -1 for none
};
IPtr<IPdfStreamObj> NewHatchPattern(const Hatch& hatch);

// The /Group of a form that is an isolated transparency group.
IPtr<IPdfDict> NewIsolatedGroup();
// The /SMask of a graphics state: the luminosity of a transparency group, over black.
IPtr<IPdfDict> NewLuminosityMask(const IPtr<IPdfObj>& group);

}  // namespace tavro
