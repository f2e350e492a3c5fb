#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "app/shell/settings/preferences.h"

namespace rireriredor::reading_aids {

using RulerUnit = Unit;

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
