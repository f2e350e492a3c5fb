#pragma once

#include <cstdint>

#include "app/annotwriters/records/shape.h"
#include "engine/api/annotations.h"
#include "engine/api/free_text.h"

// A tool's style as the entries of an annotation, and back.
namespace rireriredor::tools {

// The look of everything but text boxes and stamps.
struct AnnotStyle {
    int32_t color = kNoColor, fillColor = kNoColor;
    double opacity = 1, width = 1;
    int32_t lineStyle = kLineSolid;
    std::vector<float> dashes;  // of that style, or others
    LineEndings endings;
    int32_t icon = 0;
};

AnnotStyle AnnotStyleOf(const Created& shape);
// Fills the fields of the style that count for the kind.
void ReadAnnotStyle(const tavro::TAnnotationInfo& info, ToolKind kind, ToolStyle& style);
// Sets only what differs, so that whatever else the annotation says stays as it is.
bool RestyleAnnot(tavro::Handle document, int32_t handle, const AnnotStyle& before, const AnnotStyle& after);

bool SetDashes(tavro::Handle document, int32_t handle, const std::vector<float>& dashes);  // none: a solid line

tavro::TFreeTextStyle FreeTextStyleOf(ToolKind kind, const ToolStyle& style);
void ReadFreeTextStyle(const tavro::TFreeTextStyle& text, ToolStyle& style);

tavro::TAnnotMeasurement MeasurementOf(ToolKind kind, const ToolStyle& style);
void ReadMeasurement(const tavro::TAnnotMeasurement& measurement, ToolStyle& style);

}  // namespace rireriredor::tools
