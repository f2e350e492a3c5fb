#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/svg/svg_elements.h"

namespace tavro {

using SvgColor = std::array<double, 3>;  // red, green, blue; 0 to 1 where the file keeps to the rules

enum class SvgPaintKind : uint8_t { NotGiven, None, Color, Server };

struct SvgPaint {
    SvgPaintKind kind = SvgPaintKind::NotGiven;
    SvgColor color{0, 0, 0};
    std::string_view serverId;  // of a gradient or pattern

    bool IsOn() const { return kind >= SvgPaintKind::Color; }
};

// How an element is drawn. Children start with a copy of their parent's.
struct SvgStyle {
    Matrix transform;  // from the element's user space to the content
    SvgPaint fill, stroke;
    double strokeWidth = 1;
    int32_t lineCap = -1, lineJoin = -1;  // as in page content; -1 not given
    std::vector<double> dashArray;
    double dashOffset = 0;
    bool nonScalingStroke = false;
    bool evenOdd = false;
    int32_t blendMode = 0;
    double fillOpacity = 1, strokeOpacity = 1;
    double opacity = 1;       // of the element itself
    double outerOpacity = 1;  // of what it stands in, as far as that is not drawn as a group
};

// What reading a style needs to know of the drawing.
struct SvgStyleContext {
    const std::vector<SvgNode>& nodes;
    const std::unordered_map<std::string_view, int32_t>& idIndex;
    double diagonal;  // what percentages that have no direction count of
    SvgColor currentColor;
};

// Turns the parent's style into the element's: its transform and attributes, then the declarations of its style
// attribute.
void ApplyPresentationAttributes(const SvgStyleContext& context, const SvgNode& node, SvgStyle& style);

// An empty value is "none"; nothing for what is no colour.
std::optional<SvgPaint> ParseSvgColor(std::string_view value, const SvgColor& currentColor = {0, 0, 0});

}  // namespace tavro
