/*
 * Writes lengths in a chosen unit and lays out the ticks for a stretch of a ruler. Both take their
 * numbers from one constant table with a row for each unit, and nothing is kept between calls.
 */
#include "app/reading_aids/measuring/ruler_ticks.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::reading_aids {
namespace {

struct Step {
    double length;
    int subdivisions;
};
// Each list of steps must ascend, because the first one that is long enough is taken.
constexpr Step kPointSteps[] = {{1, 1},   {2, 2},   {5, 5},   {10, 5},  {20, 4},   {25, 5},   {50, 5},
                                {100, 5}, {200, 4}, {250, 5}, {500, 5}, {1000, 5}, {2000, 4}, {5000, 5}};
constexpr Step kMillimetreSteps[] = {{1, 1},   {2, 2},   {5, 5},   {10, 5},   {20, 4},   {50, 5},
                                     {100, 5}, {200, 4}, {500, 5}, {1000, 5}, {2000, 4}, {5000, 5}};
constexpr Step kCentimetreSteps[] = {{0.5, 5}, {1, 10}, {2, 4}, {5, 5}, {10, 5}, {20, 4}, {50, 5}, {100, 5}, {500, 5}};
constexpr Step kInchSteps[] = {{0.0625, 1}, {0.125, 2}, {0.25, 2}, {0.5, 2}, {1, 4},
                               {2, 4},      {5, 5},     {10, 5},   {20, 4},  {50, 5}};

// RowOf uses the unit's number as an index, so the rows must keep the order of the enum's values.
// `points` is the length of one unit, with 72 points to an inch.
constexpr struct {
    const char16_t* name;
    double points;
    int decimals;
    std::span<const Step> steps;
} kUnits[] = {{u"pt", 1, 1, kPointSteps},
              {u"mm", 72 / 25.4, 1, kMillimetreSteps},
              {u"in", 72, 2, kInchSteps},
              {u"cm", 72 / 2.54, 2, kCentimetreSteps}};

const auto& RowOf(RulerUnit unit) {
    return kUnits[static_cast<size_t>(unit)];
}

}  // namespace

const char16_t* UnitName(RulerUnit unit) {
    return RowOf(unit).name;
}

std::u16string FormatLength(RulerUnit unit, double points) {
    return base::FixedToWide(points / RowOf(unit).points, RowOf(unit).decimals) + u" " + UnitName(unit);
}

std::vector<RulerTick> RulerTicks(RulerUnit unit, double zoom, int32_t origin, int32_t from, int32_t to,
                                  int32_t leastDistance) {
    const double pixels = RowOf(unit).points * zoom;
    const std::span<const Step> steps = RowOf(unit).steps;
    // Leaving out the last step from the search makes it the fallback, so there is always one to
    // read. For points at zoom 1 and a least distance of 50, the step of 50 is taken, with ticks
    // every 10 pixels.
    const Step step = *std::find_if(steps.begin(), steps.end() - 1,
                                    [&](const Step& s) { return pixels * s.length >= leastDistance; });
    const double spacing = pixels * step.length / step.subdivisions;
    std::vector<RulerTick> ticks;
    // Written as a negation to turn away NaN as well; a spacing of zero would keep the loop below
    // from ending.
    if (!(spacing >= 0.5)) return ticks;
    // Each position comes from its number j, so rounding errors don't add up. The first tick may
    // fall before `from` and is dropped below.
    for (double j = std::floor((from - origin) / spacing); j * spacing < to - origin; ++j) {
        const auto position = static_cast<int32_t>(origin + std::lround(j * spacing));
        // j is negative before the page's edge, hence the absolute value. Of 4 subdivisions the
        // second is medium; with 5 there is no middle tick.
        const double part = std::abs(std::fmod(j, step.subdivisions));
        const RulerTick::Kind kind = part == 0                       ? RulerTick::Major
                                     : 2 * part == step.subdivisions ? RulerTick::Medium
                                                                     : RulerTick::Minor;
        if (position >= from && position < to) ticks.push_back({position, kind, j * step.length / step.subdivisions});
    }
    return ticks;
}

}  // namespace rireriredor::reading_aids
