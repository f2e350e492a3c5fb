#pragma once

#include <span>
#include <string>

#include "app/annotwriters/records/shape.h"

namespace rireriredor::tools {

struct MeasureUnit {
    const char16_t* name;
    double points;
    bool isMetric = false;
};
std::span<const MeasureUnit> MeasureUnits();
bool IsKnownUnit(const std::u16string& unit);   // other programs have more of them
bool IsMetricUnit(const std::u16string& unit);  // its scale is told for a centimetre on the page, not an inch

// Sets the unit and the scale of measurements. Without a positive `unitsPerInch` the page is measured at its true size.
void SetMeasureUnit(ToolStyle& style, std::u16string unit, double unitsPerInch);
// Unit and scale, each without the other: the same lengths in another unit, if both are known, and another scale, which
// is told in `unit`.
void ChangeMeasureUnit(ToolStyle& style, const std::u16string& unit);
void ChangeMeasureScale(ToolStyle& style, const std::u16string& unit, double unitsPerInch);

double ToMeasureLength(double points, const ToolStyle& style);
double ToMeasureArea(double squarePoints, const ToolStyle& style);
std::u16string AreaUnit(const ToolStyle& style);
std::u16string FormatMeasureLabel(double value, const std::u16string& unit);
std::u16string LengthLabel(double points, const ToolStyle& style);
std::u16string AreaLabel(double squarePoints, const ToolStyle& style);
// What a shape of this kind and geometry measures; empty for the kinds that measure nothing.
std::u16string MeasureLabelOf(ToolKind kind, std::span<const PdfPt> points, const PdfRect& box, const ToolStyle& style);

}  // namespace rireriredor::tools
