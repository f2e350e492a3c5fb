#include <algorithm>

#include "engine/cos/number_format.h"
#include "engine/svg/svg_converter.h"

namespace tavro {
namespace {

constexpr SvgPaint kBlack{SvgPaintKind::Color, {0, 0, 0}, {}};

std::string ColorOperator(const SvgColor& color, const char* keyword) {
    std::string text;
    for (const double part : color) text += FormatRealDecimals(std::clamp(part, 0.0, 1.0), 3) + ' ';
    return text + keyword;
}

// Outlines are for stroking: they are filled only with a paint that was given, and one without any paint is still seen.
void AdaptToOutline(SvgPaint& fill, SvgPaint& stroke, bool canFill) {
    const bool isFilled = canFill && fill.IsOn();
    if (stroke.kind == SvgPaintKind::NotGiven && !isFilled) stroke = kBlack;
    if (!isFilled) fill.kind = SvgPaintKind::None;
}

}  // namespace

void SvgConverter::PaintShape(const SvgNode& node, const SvgStyle& style, const SvgPathWriter& path) {
    if (path.Text().empty()) return;
    SvgPaint fill = style.fill, stroke = style.stroke;
    if (node.name == "line" || node.name == "polyline") AdaptToOutline(fill, stroke, node.name == "polyline");
    if (fill.kind == SvgPaintKind::NotGiven) fill = kBlack;
    const bool fills = fill.kind == SvgPaintKind::Color, strokes = stroke.kind == SvgPaintKind::Color;
    if (!fills && !strokes) return;

    const double opacity = style.opacity * style.outerOpacity;
    content_ += "q\n";
    WriteOpacity(style.fillOpacity * opacity, style.strokeOpacity * opacity, style.blendMode);
    if (fills) content_ += ColorOperator(fill.color, "rg\n");
    if (strokes) WriteStroke(style, stroke);
    content_ += path.Text();
    content_ += fills ? (strokes ? "B" : "f") : "S";
    content_ += fills && style.evenOdd ? "*\nQ\n" : "\nQ\n";

    const double reach =
        strokes ? style.strokeWidth * (style.nonScalingStroke ? 1 : style.transform.MeanScale()) / 2 : 0;
    const Rect& box = path.Bounds();
    bounds_ = bounds_.United({box.x0 - reach, box.y0 - reach, box.x1 + reach, box.y1 + reach});
}

void SvgConverter::WriteOpacity(double fillOpacity, double strokeOpacity, int32_t blendMode) {
    if (!host_.MakeExtGState || (fillOpacity >= 1 && strokeOpacity >= 1 && blendMode == 0)) return;
    const std::string name = host_.MakeExtGState(fillOpacity, strokeOpacity, blendMode);
    if (!name.empty()) content_ += '/' + name + " gs\n";
}

void SvgConverter::WriteStroke(const SvgStyle& style, const SvgPaint& paint) {
    const double scale = style.nonScalingStroke ? 1 : style.transform.MeanScale();
    content_ += ColorOperator(paint.color, "RG\n") + FormatRealDecimals(scale * style.strokeWidth, 3) + " w\n";
    if (style.lineCap >= 0) content_ += std::to_string(style.lineCap) + " J\n";
    if (style.lineJoin >= 0) content_ += std::to_string(style.lineJoin) + " j\n";
    const auto isDash = [](double length) { return length != 0; };
    if (std::none_of(style.dashArray.begin(), style.dashArray.end(), isDash)) return;
    const auto dashNumber = [scale](double length) { return FormatRealPattern("0.######", scale * length); };
    std::string dashes;
    for (const double length : style.dashArray) dashes += (dashes.empty() ? "" : " ") + dashNumber(length);
    content_ += '[' + dashes + "] " + dashNumber(style.dashOffset) + " d\n";
}

}  // namespace tavro
