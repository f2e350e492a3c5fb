/*
 * Answers questions about coloured bands and about typical edges on a sheet. The band tests share
 * one search through the sheet's grounds and differ only in which size of band they accept.
 */
#include "engine/blocks/sheet/sheet_places.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/base/median.h"

namespace tavro {
namespace {

bool IsOnBand(const PageSheet& sheet, const Rect& box, const auto& isMeant) {
    return std::ranges::any_of(sheet.grounds, [&](const SheetGround& ground) {
        return ground.isArea && IsBand(sheet, ground.box) && isMeant(ground.box) && IsWithin(box, ground.box);
    });
}

}  // namespace

// Each place is tried as the centre: 0, 1 and 2 with 1.5 apart give 3, counted around 1.
size_t MostAtOnePlace(const std::vector<double>& places, double apart) {
    size_t most = 0;
    for (const double one : places) most = std::max(most, CountAt(places, one, apart));
    return most;
}

// Left and right medians are taken separately, so the result may equal none of the given spans.
Span MiddleSides(const std::vector<Span>& all) {
    std::vector<double> lefts, rights;
    for (const Span& one : all) {
        lefts.push_back(one.left);
        rights.push_back(one.right);
    }
    return {base::MedianOf(std::move(lefts)), base::MedianOf(std::move(rights))};
}

// Landscape and square pages have no bands.
bool IsBand(const PageSheet& sheet, const Rect& area) {
    constexpr double kEdge = 1, kHigh = 0.9;  // and of the page, which may have been printed with margins
    return sheet.width < sheet.height &&
           (area.y0 < kEdge || area.y1 > sheet.height - kEdge || area.Height() > kHigh * sheet.height);
}

bool IsShownByBand(const PageSheet& sheet, const Rect& box) {
    constexpr double kHighest = 0.25;  // of the page
    return IsOnBand(sheet, box, [&](const Rect& band) { return band.Height() < kHighest * sheet.height; });
}

bool IsOnBandOrSideColumn(const PageSheet& sheet, const Rect& box) {
    // The second test limits width alone, so a column of full height passes: under 300 on a page
    // 600 wide.
    return IsShownByBand(sheet, box) ||
           IsOnBand(sheet, box, [&](const Rect& band) { return 2 * band.Width() < sheet.width; });
}

}  // namespace tavro
