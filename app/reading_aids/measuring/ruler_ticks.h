#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace rireriredor::reading_aids {

enum class RulerUnit : int32_t { Points, Millimetres, Inches, Centimetres };
constexpr int32_t kRulerUnits = 3;  // that the rulers offer themselves; the last one comes from the preferences

const char16_t* UnitName(RulerUnit unit);
std::u16string FormatLength(RulerUnit unit, double points);

struct RulerTick {
    enum Kind { Major, Medium, Minor };
    int32_t position;
    Kind kind;
    double value;  // in the unit
};
// The ticks from one pixel up to another, counted from the page's edge at `origin`. The zoom is pixels a point.
std::vector<RulerTick> RulerTicks(RulerUnit unit, double zoom, int32_t origin, int32_t from, int32_t to,
                                  int32_t leastDistance);

}  // namespace rireriredor::reading_aids
