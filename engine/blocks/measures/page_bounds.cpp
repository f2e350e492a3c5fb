#include "engine/blocks/measures/page_bounds.h"

#include <algorithm>
#include <cstddef>

#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {
namespace {

struct End {
    double lowest = 0;       // of the pages that end above it
    double next = HUGE_VAL;  // where one of them would take another line
    bool isFull = false;     // there is no room below it
};

// The place at which the fewest pages would end with another line than they do.
End EndOf(const std::vector<TextOnPage>& pages, double pitch) {
    constexpr double kHair = 0.5;
    constexpr size_t kWorse = 2;  // one that flows over is as bad as so many that take a line more
    std::vector<double> bottoms, nexts;
    for (const TextOnPage& page : pages) {
        bottoms.push_back(page.bottom);
        if (page.next != HUGE_VAL) nexts.push_back(page.next);
    }
    std::ranges::sort(bottoms);
    std::ranges::sort(nexts);
    End end;
    size_t least = SIZE_MAX;
    for (size_t i = bottoms.size(); i-- > 0;) {
        const auto next = std::ranges::upper_bound(nexts, bottoms[i] + kHair);
        const auto over = bottoms.end() - std::ranges::upper_bound(bottoms, bottoms[i] + kHair);
        const size_t wrong = kWorse * static_cast<size_t>(over) + static_cast<size_t>(next - nexts.begin());
        if (wrong >= least) continue;
        least = wrong;
        end = {bottoms[i], next == nexts.end() ? HUGE_VAL : *next};
    }
    const auto isLow = [&](const TextOnPage& page) { return page.bottom > end.lowest - pitch; };
    end.isFull = std::ranges::count_if(pages, isLow) > 1 ||
                 std::ranges::any_of(pages, [&](const TextOnPage& page) { return page.goesOn && isLow(page); });
    return end;
}

// Where a good part of them begin. Some have a table or wide lines there.
double TopOf(const std::vector<TextOnPage>& pages) {
    constexpr std::ptrdiff_t kPart = 4, kMany = 10;
    std::vector<double> tops;
    for (const TextOnPage& page : pages) tops.push_back(page.top);
    std::ranges::sort(tops);
    for (auto top = tops.begin(); top != tops.end(); ++top) {
        if (kPart * (std::upper_bound(top, tops.end(), *top + kAtOnePlace) - top) >= std::ssize(tops)) return *top;
    }
    return tops[static_cast<size_t>(std::ssize(tops) > kMany ? std::ssize(tops) / kMany : 0)];
}

}  // namespace

void SetBounds(const std::array<std::vector<TextOnPage>, 4>& pages, DocumentMeasures& measures) {
    const double pitch = measures.pitches.Of(measures.bodySize);
    // Facing pages end at one place, though by chance those of one side may all be shorter.
    std::array<std::vector<TextOnPage>, 4> all = pages;
    std::vector<TextOnPage>& usual = all[static_cast<size_t>(PageKind::Usual)];
    std::vector<TextOnPage>& even = all[static_cast<size_t>(PageKind::Even)];
    usual.insert(usual.end(), even.begin(), even.end());
    even = usual;
    std::array<End, 4> ends;
    bool isAnyFull = false;
    measures.top = measures.height;
    measures.bottom = 0;
    double next = HUGE_VAL;
    for (size_t kind = 0; kind < all.size(); ++kind) {
        if (pages[kind].empty()) continue;
        ends[kind] = EndOf(all[kind], pitch);
        isAnyFull |= ends[kind].isFull;
        measures.bounds[kind].top = TopOf(pages[kind]);
        measures.top = std::min(measures.top, measures.bounds[kind].top);
        if (ends[kind].lowest <= measures.bottom) continue;
        measures.bottom = ends[kind].lowest;
        next = ends[kind].next;
    }
    // No page must flow over for a hair, and none take a line of the next one. When hardly one is full, there is more
    // room.
    constexpr double kRoom = 12, kHair = 0.35;  // of a line
    const double more = isAnyFull ? kHair * pitch : kRoom;
    const auto below = [&](double lowest, double other) { return lowest + std::min(more, (other - lowest) / 2); };
    measures.bottom = below(measures.bottom, next);
    for (size_t kind = 0; kind < all.size(); ++kind) {
        PageBounds& room = measures.bounds[kind];
        if (pages[kind].empty()) room.top = measures.top;
        room.bottom = ends[kind].isFull ? below(ends[kind].lowest, ends[kind].next) : measures.bottom;
    }
    // The text of a first page may begin lower by itself. Many of those have no foot.
    for (const PageKind kind : {PageKind::First, PageKind::Footless})
        measures.bounds[static_cast<size_t>(kind)].top = measures.top;
}

}  // namespace tavro
