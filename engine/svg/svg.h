#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "engine/api/geometry.h"
#include "engine/generate/patterns.h"

namespace tavro {

// What a converted drawing needs besides its content. Each call makes a resource that the content may name from then on
// and gives its name; an empty answer, or no function at all, draws without it.
struct SvgHost {
    std::function<std::string()> DefaultFontName;  // Helvetica, with the codes of Latin-1
    std::function<std::string(double fillOpacity, double strokeOpacity, int32_t blendMode)> MakeExtGState;
    std::function<std::string(std::string_view file)> MakeImage;
    // Content as a transparency group; the answer is content that shows it.
    std::function<std::string(const std::string& content, const Rect& box, double opacity, int32_t blendMode)>
        MakeGroup;
    // The matrices lead from the pattern's space to the content.
    std::function<std::string(const Gradient& gradient, const Matrix& matrix)> MakeShadingPattern;
    std::function<std::string(const std::string& cell, double width, double height, const Matrix& matrix)>
        MakeTilingPattern;
    // A graphics state whose soft mask is the luminosity of the content.
    std::function<std::string(const std::string& content, const Rect& box)> MakeSoftMask;
    std::array<double, 3> currentColor{0, 0, 0};  // what "currentColor" means, 0 to 1
};

// Turns SVG text into page content that draws it into a box, y up. A width or height that is not positive follows from
// the drawing's own size. False when there is no drawing in the text.
bool ConvertSvgToContent(std::string_view svg, double x, double y, double width, double height, const SvgHost& host,
                         std::string& content);

// The size that a drawing has by itself; small ones are scaled up to 72.
bool GetSvgInfo(std::string_view svg, double& width, double& height);

}  // namespace tavro
