#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/svg/svg_elements.h"

namespace tavro {

using SvgColor = std::array<double, 3>;  // red, green, blue; 0 to 1 where the file keeps to the rules

enum class SvgPaintKind : uint8_t { NotGiven, None, Color, Server };

struct SvgPaint {
    SvgPaintKind kind = SvgPaintKind::NotGiven;
    SvgColor color{0, 0, 0};
    const SvgNode* server = nullptr;  // a gradient or pattern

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
    bool visible = true;
    const SvgNode *markerStart = nullptr, *markerMid = nullptr, *markerEnd = nullptr;

    // The style with which a drawing, a marker, a mask or a pattern's tile begins.
    static SvgStyle In(const Matrix& space) {
        SvgStyle style;
        style.transform = space;
        return style;
    }
    double StrokeScale() const { return nonScalingStroke ? 1 : transform.MeanScale(); }
};

// What reading a style needs to know of the drawing.
struct SvgStyleContext {
    const SvgTree& tree;
    double diagonal;  // what percentages that have no direction count of
    SvgColor currentColor;
};

// Turns the parent's style into the element's: its transform and attributes, then the declarations of its style
// attribute.
void ApplyPresentationAttributes(const SvgStyleContext& context, const SvgNode& node, SvgStyle& style);

// A property that is not inherited: its last declaration in the style attribute, else the attribute of its name.
std::optional<std::string_view> ReadSvgProperty(const SvgNode& node, std::string_view name);
// The id that a property such as "clip-path" names by "url(#id)", or nothing. Here a usable attribute comes first.
std::string_view ReadUrlReference(const SvgNode& node, std::string_view name);

// An empty value is "none"; nothing for what is no colour.
std::optional<SvgPaint> ParseSvgColor(std::string_view value, const SvgColor& currentColor = {0, 0, 0});

}  // namespace tavro
