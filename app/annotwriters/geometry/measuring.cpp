/*
 * Turns lengths and areas on a page into labels in a chosen unit and scale. SetMeasureUnit writes
 * scaleRatio, measureFactor and measureUnit together so that they agree, and the two Change
 * functions go through it. style.userUnit has to be right before that call: it goes into the
 * factor, which does not follow a later change.
 */
#include "app/annotwriters/geometry/measuring.h"

#include <algorithm>

#include "app/annotwriters/geometry/plane.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

constexpr double kInch = 72, kMillimetre = kInch / 25.4;
// The numbers are points in one unit, so a foot has 12 * 72 = 864. MeasureUnits hands out this
// table alone; kOtherNames only helps to recognise a name.
constexpr MeasureUnit kUnits[] = {{u"pt", 1},
                                  {u"inch", kInch},
                                  {u"mm", kMillimetre, true},
                                  {u"cm", 10 * kMillimetre, true},
                                  {u"ft", 12 * kInch},
                                  {u"m", 1e3 * kMillimetre, true},
                                  {u"yd", 36 * kInch},
                                  {u"km", 1e6 * kMillimetre, true},
                                  {u"mi", 63360 * kInch}};
// Units as other programs write them.
constexpr MeasureUnit kOtherNames[] = {
    {u"in", kInch},        {u"\"", kInch},         {u"'", 12 * kInch},        {u"feet", 12 * kInch},
    {u"foot", 12 * kInch}, {u"yards", 36 * kInch}, {u"miles", 63360 * kInch}, {u"pi", kInch / 6}};
// The label is cut at its end, so a long unit name loses letters before the number does.
constexpr size_t kLongestLabel = 63;

// 0 for an unknown one.
double PointsOf(const std::u16string& name) {
    for (const std::span<const MeasureUnit> units :
         std::initializer_list<std::span<const MeasureUnit>>{kUnits, kOtherNames}) {
        const auto unit = std::ranges::find(units, name, &MeasureUnit::name);
        if (unit != units.end()) return unit->points;
    }
    return 0;
}

double TrueUnitsPerInch(const std::u16string& name) {
    const double points = PointsOf(name);
    // This gives 25.4 for mm. An unknown unit counts as one to the inch.
    return points > 0 ? kInch / points : 1;
}

// How many of `to` one of `from` has; 0 when nobody knows.
double UnitsIn(const std::u16string& from, const std::u16string& to) {
    // Equal names need no table, so even an unknown unit can be given a new scale.
    if (from == to) return 1;
    return PointsOf(to) > 0 ? PointsOf(from) / PointsOf(to) : 0;
}

}  // namespace

std::span<const MeasureUnit> MeasureUnits() {
    return kUnits;
}

bool IsKnownUnit(const std::u16string& unit) {
    return PointsOf(unit) > 0;
}

bool IsMetricUnit(const std::u16string& unit) {
    return std::ranges::any_of(kUnits, [&](const MeasureUnit& row) { return row.isMetric && unit == row.name; });
}

void SetMeasureUnit(ToolStyle& style, std::u16string unit, double unitsPerInch) {
    style.scaleRatio = unitsPerInch > 0 ? unitsPerInch : TrueUnitsPerInch(unit);
    // At 25.4 mm to the inch and a userUnit of 1 the factor is about 0.353, so a length of 72
    // comes to 25.4 mm.
    style.measureFactor = style.scaleRatio / kInch * style.userUnit;
    style.measureUnit = std::move(unit);
}

void ChangeMeasureUnit(ToolStyle& style, const std::u16string& unit) {
    // From mm to cm the ratio is 0.1, and 25.4 to the inch becomes 2.54. If the units cannot be
    // converted, the style stays as it is.
    if (const double units = UnitsIn(style.measureUnit, unit); units > 0)
        SetMeasureUnit(style, unit, style.scaleRatio * units);
}

void ChangeMeasureScale(ToolStyle& style, const std::u16string& unit, double unitsPerInch) {
    const double units = UnitsIn(unit, style.measureUnit);
    // For a style in m, a scale of 10 ft to the inch becomes 3.048 m to the inch. If the units
    // cannot be converted, the style takes over `unit` together with its scale.
    SetMeasureUnit(style, units > 0 ? style.measureUnit : unit, units > 0 ? units * unitsPerInch : unitsPerInch);
}

double ToMeasureLength(double points, const ToolStyle& style) {
    return points * style.measureFactor;
}

double ToMeasureArea(double squarePoints, const ToolStyle& style) {
    // The factor counts once for each direction: at 1 / 72, an area of 5184 is 1 square inch.
    return squarePoints * style.measureFactor * style.measureFactor;
}

std::u16string AreaUnit(const ToolStyle& style) {
    return style.measureUnit + u'\u00B2';
}

std::u16string FormatMeasureLabel(double value, const std::u16string& unit) {
    return (base::FixedToWide(value, 2) + u' ' + unit).substr(0, kLongestLabel);
}

std::u16string LengthLabel(double points, const ToolStyle& style) {
    return FormatMeasureLabel(ToMeasureLength(points, style), style.measureUnit);
}

std::u16string AreaLabel(double squarePoints, const ToolStyle& style) {
    return FormatMeasureLabel(ToMeasureArea(squarePoints, style), AreaUnit(style));
}

std::u16string MeasureLabelOf(ToolKind kind, std::span<const PdfPt> points, const PdfRect& box,
                              const ToolStyle& style) {
    switch (kind) {
        case ToolKind::Distance:
        case ToolKind::Perimeter:
            // The line is left open, so a perimeter has no segment back to its start.
            return LengthLabel(PolylineLength(points, false), style);
        case ToolKind::AreaPolygon:
            return AreaLabel(PolygonArea(points), style);
        case ToolKind::AreaCircle:
            return AreaLabel(EllipseArea(box), style);
        default:
            return {};
    }
}

}  // namespace rireriredor::tools
