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

class TTavroPdfDoc;

// A run from one colour to another.
struct Gradient {
    bool radial = false;
    std::vector<double> coords;                      // x0 y0 x1 y1, or x0 y0 r0 x1 y1 r1 when radial
    std::array<double, 3> startColor{}, endColor{};  // red, green and blue from 0 to 1
    bool extendStart = true, extendEnd = true;
};

// The colours are written in the device space of a colour mode (color_spaces.h).
IPtr<IPdfDict> NewShadingPattern(const Gradient& gradient, const Matrix& matrix, int32_t colorMode);

struct Tiling {
    // The cell of an uncoloured pattern is a stencil. It sets no colours, and takes the one that it is used with.
    enum PaintType { Colored = 1, Uncolored } paintType = Colored;
    enum TilingType { ConstantSpacing = 1, NoDistortion, Fast } tilingType = ConstantSpacing;
};

// A pattern whose cells lie side by side.
IPtr<IPdfStreamObj> NewTilingPattern(const std::string& cell, double width, double height, const Matrix& matrix,
                                     const IPtr<IPdfObj>& resources, const Tiling& tiling = {},
                                     int32_t compression = 0);

struct Hatch {
    enum Style { Horizontal, Vertical, Rising, Falling, Cross, DiagonalCross } style = Horizontal;
    double cellSize = 8, lineWidth = 1;
    int32_t color = 0, background = -1;  // 0x00BBGGRR; -1 for none
};
IPtr<IPdfStreamObj> NewHatchPattern(const Hatch& hatch);

// Patterns of a document, to draw with. Handles count from 1.
int32_t AddPattern(TTavroPdfDoc& doc, const IPtr<IPdfDict>& pattern);
// Adds a pattern with a finished template as its cell; 0 when there is none.
int32_t AddTilingPattern(TTavroPdfDoc& doc, int32_t cellTemplate, const Tiling& tiling = {});
// Makes a pattern what the open page or template is filled or stroked with. An uncoloured one gets `color`, as
// SetFillColor takes it under a device's colour mode.
bool SetPattern(TTavroPdfDoc& doc, int32_t handle, bool fill, int32_t color = 0);

// The /Group of a form that is an isolated transparency group.
IPtr<IPdfDict> NewIsolatedGroup();
// The /SMask of a graphics state: the luminosity of a transparency group, over black.
IPtr<IPdfDict> NewLuminosityMask(const IPtr<IPdfObj>& group);

}  // namespace tavro
