#include "app/annotwriters/writers/annot_style.h"

#include <algorithm>
#include <cmath>

#include "app/annotwriters/geometry/measuring.h"
#include "app/annotwriters/geometry/plane.h"

namespace rireriredor::tools {
namespace {

constexpr double kDotRim = 0.5, kMarkStrokeShare = 0.125;

// The colour that fills a shape. That of a line fills its endings, which a new one has in its own colour.
int32_t FillOf(const Created& shape) {
    if (IsKindIn(shape.kind, ToolKind::Rectangle, ToolKind::Cloud)) return shape.style.fillColor;
    if (!tavro::IsLineType(shape.type)) return kNoColor;
    if (!shape.handles.empty()) return shape.style.fillColor;
    return HasEndsToFill(shape.kind, shape.style) ? shape.Color() : kNoColor;
}

// Calls `pair` with the fields that the two records have in common.
template <class Style, class Text, class Pair>
void ForEachTextField(Style& style, Text& text, const Pair& pair) {
    pair(style.fontName, text.font);
    pair(style.fontSize, text.size);
    pair(style.textColor, text.color);
    pair(style.bold, text.bold);
    pair(style.italic, text.italic);
    pair(style.underline, text.underline);
    pair(style.strikeout, text.strikeOut);
    pair(style.script, text.script);
    pair(style.align, text.alignment);
    pair(style.indent, text.indent);
    pair(style.listType, text.list);
    pair(style.lineSpacing, text.lineSpacing);
    pair(style.spaceBefore, text.spaceBefore);
    pair(style.spaceAfter, text.spaceAfter);
    pair(style.charSpacing, text.charSpacing);
    pair(style.wordSpacing, text.wordSpacing);
    pair(style.rise, text.rise);
    pair(style.horizontalScale, text.horizontalScale);
    pair(style.boxFillColor, text.fillColor);
    pair(style.boxBorderColor, text.borderColor);
    pair(style.boxLineWidth, text.borderWidth);
    pair(style.rotation, text.rotation);
}

}  // namespace

bool SetDashes(tavro::Handle document, int32_t handle, const std::vector<float>& dashes) {
    return tavro::pdfSetAnnotDashPattern(document, handle, dashes.data(), static_cast<int32_t>(dashes.size())) &&
           tavro::pdfSetAnnotBorderStyle(document, handle, dashes.empty() ? tavro::kBorderSolid : tavro::kBorderDashed);
}

AnnotStyle AnnotStyleOf(const Created& shape) {
    const ToolStyle& style = shape.style;
    AnnotStyle look;
    look.color = shape.Color();
    look.opacity = std::clamp(style.opacity, 0.0, 1.0);
    look.width = style.*WidthFieldOf(shape.kind);
    look.endings = EndingsOf(shape.kind, style);
    look.fillColor = FillOf(shape);
    if (IsOutlineKind(shape.kind)) {
        look.lineStyle = style.lineStyle;
        look.dashes = DashPattern(style.lineStyle, look.width);
        for (size_t i = 0; i < style.otherDashes.size(); ++i) {
            look.dashes.resize(style.otherDashes.size());
            look.dashes[i] = style.otherDashes[i] * static_cast<float>(look.width);
        }
    }
    switch (shape.kind) {
        case ToolKind::FsCheck:
        case ToolKind::FsCross:
            look.width = std::max(std::min(shape.Box().Width(), shape.Box().Height()) * kMarkStrokeShare, 1.0);
            break;
        case ToolKind::FsDot:
            look.fillColor = look.color;
            look.width = kDotRim;
            break;
        case ToolKind::Note:
            look.icon = std::clamp<int32_t>(style.noteIcon, tavro::kNoteComment, tavro::kNoteParagraph);
            break;
        case ToolKind::FileAttachment:
            look.icon = std::clamp<int32_t>(style.attachIcon, tavro::kAttachGraph, tavro::kAttachTag);
            break;
        default:
            break;
    }
    return look;
}

void ReadAnnotStyle(const tavro::TAnnotationInfo& info, ToolKind kind, ToolStyle& style) {
    style.author = info.author;
    style.opacity = info.opacity >= 0 && info.opacity <= 1 ? info.opacity : 1;
    style.*ColorFieldOf(kind) = info.color;
    style.*WidthFieldOf(kind) = std::max(info.borderWidth, 0.0F);  // 0: a box without a line
    const double width = info.borderWidth > 0 ? info.borderWidth : 1;
    style.fillColor = info.interiorColor;
    if (info.borderStyle == tavro::kBorderDashed) {
        style.lineStyle = std::max<int32_t>(LineStyleOfDashes(info.dashes, width), kLineDashed);
        const auto alike = [](float a, float b) { return std::abs(a - b) < 0.02f; };
        if (!std::ranges::equal(info.dashes, DashPattern(style.lineStyle, width), alike)) {
            for (const float length : info.dashes) style.otherDashes.push_back(length / static_cast<float>(width));
        }
    }
    (IsMeasureKind(kind) ? style.measureStartEnding : style.lineStartEnding) = info.startEnding;
    (IsMeasureKind(kind) ? style.measureEndEnding : style.lineEndEnding) = info.endEnding;
    if (kind == ToolKind::Note) style.noteIcon = info.icon;
    if (kind == ToolKind::FileAttachment) style.attachIcon = info.icon;
}

bool RestyleAnnot(tavro::Handle document, int32_t handle, const AnnotStyle& before, const AnnotStyle& after) {
    using namespace tavro;
    return (after.color == before.color || pdfSetAnnotColor(document, handle, kAnnotBorderColor, 0, after.color)) &&
           (after.fillColor == before.fillColor ||
            pdfSetAnnotColor(document, handle, kAnnotInteriorColor, 0, after.fillColor)) &&
           (after.opacity == before.opacity || pdfSetAnnotOpacity(document, handle, after.opacity)) &&
           (after.width == before.width || pdfSetAnnotBorderWidth(document, handle, after.width)) &&
           (after.dashes == before.dashes || SetDashes(document, handle, after.dashes)) &&
           (after.endings == before.endings ||
            pdfSetAnnotLineEndings(document, handle, after.endings.start, after.endings.end)) &&
           (after.icon == before.icon || pdfSetAnnotIcon(document, handle, after.icon));
}

tavro::TFreeTextStyle FreeTextStyleOf(ToolKind kind, const ToolStyle& style) {
    tavro::TFreeTextStyle text;
    ForEachTextField(style, text, []<class To>(const auto& from, To& to) { to = static_cast<To>(from); });
    text.dashes = DashPattern(style.boxLineStyle, style.boxLineWidth);
    text.cloudIntensity = CloudIntensity(style.boxLineStyle);
    if (!IsTextKind(kind)) text.borderColor = text.fillColor = kNoColor;
    return text;
}

void ReadFreeTextStyle(const tavro::TFreeTextStyle& text, ToolStyle& style) {
    ForEachTextField(style, text, [](auto& to, const auto& from) { to = from; });
    if (style.rotation < 0) style.rotation += 360;
    style.boxLineStyle = text.cloudIntensity > 1    ? kLineCloudier
                         : text.cloudIntensity == 1 ? kLineCloudy
                                                    : LineStyleOfDashes(text.dashes, text.borderWidth);
    // A border that is given a colour later has to show.
    if (text.borderWidth <= 0) {
        style.boxBorderColor = kNoColor;
        style.boxLineWidth = 1;
    }
}

tavro::TAnnotMeasurement MeasurementOf(ToolKind kind, const ToolStyle& style) {
    return {.viewportName = u"RirerIredorMeasure",
            .factor = style.measureFactor,
            .unit = style.measureUnit,
            .areaUnit = AreaUnit(style),
            .labelSize = style.showMeasureLabel ? style.measureLabelSize : 0,
            .tickLength = kind == ToolKind::Distance ? style.leaderLength : 0,
            .labelTurns = QuarterTurns(style.rotation)};
}

void ReadMeasurement(const tavro::TAnnotMeasurement& measurement, ToolStyle& style) {
    SetMeasureUnit(style, measurement.unit, measurement.factor * 72 / style.userUnit);
    style.rotation = 90 * measurement.labelTurns;
    style.showMeasureLabel = measurement.labelSize > 0;
    if (style.showMeasureLabel) style.measureLabelSize = measurement.labelSize;
    if (measurement.tickLength > 0) style.leaderLength = measurement.tickLength;
}

}  // namespace rireriredor::tools
