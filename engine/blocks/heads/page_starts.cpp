/*
 * Tells for each page after the first why it begins where it does, by comparing it with the page
 * before and with what is usual in the document. Sizes of titles and the usual top and bottom are
 * gathered from all pages first, as no page can be judged without them. Then each page takes the
 * first reason that fits. Both lists are read by the same index, so they must describe the same
 * pages in the same order.
 */
#include "engine/blocks/heads/page_starts.h"

#include <algorithm>
#include <cmath>

#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {
namespace {

// How large the titles of chapters are, which have more than `least`: they stand at the tops of several pages, and no
// other line is as large.
std::vector<double> SizesOfTitles(const std::vector<PossibleHeads>& pages, double least) {
    constexpr size_t kFewLines = 12;  // of a cover, which has the same large letters anywhere
    struct Places {
        double size;
        size_t atTop = 0, elsewhere = 0;
    };
    std::vector<Places> all;
    const auto of = [&](double size) -> Places& {
        return AlikeOrNew(all, [&](const Places& one) { return AreAsLarge(one.size, size); }, {size});
    };
    for (const PossibleHeads& page : pages) {
        size_t i = 0;
        while (i < page.sizes.size() && AreAsLarge(page.sizes[i], page.sizes[0])) ++i;
        // A title that runs over several lines counts once for its page, and none of these lines
        // count as elsewhere.
        if (i > 0) ++of(page.sizes[0]).atTop;
        for (; i < page.sizes.size() && page.sizes.size() >= kFewLines; ++i) ++of(page.sizes[i]).elsewhere;
    }
    std::vector<double> sizes;
    for (const Places& one : all) {
        if (one.size > least && one.atTop > 1 && one.elsewhere == 0) sizes.push_back(one.size);
    }
    return sizes;
}

// Where the pages begin, and how far down they go when they are full.
struct UsualPage {
    double top = 0, bottom = 0;
};
UsualPage FindUsualPage(const std::vector<PossibleHeads>& pages) {
    constexpr size_t kFew = 3;
    constexpr double kUnsure = 30;  // points
    std::vector<double> tops, bottoms;
    for (const PossibleHeads& page : pages) {
        if (page.sizes.empty()) continue;
        tops.push_back(page.top);
        bottoms.push_back(page.bottom);
    }
    if (tops.empty()) return {};
    std::ranges::sort(tops);
    std::ranges::sort(bottoms);
    const double middle = tops[tops.size() / 2];
    // Tops of 72, 72, 72 and 200 give 72, as three of four agree. With 72, 90 and 200 there are
    // too few pages, so the highest top plus 30 is taken, 102.
    const bool isUsual = tops.size() > kFew && 2 * CountAt(tops, middle) > tops.size();
    // Leaves out the few pages that reach furthest down: of 40 the second lowest bottom counts,
    // but up to 20 pages it is the very lowest.
    return {isUsual ? middle : tops[0] + kUnsure, bottoms[bottoms.size() * 95 / 100]};
}

}  // namespace

double InkTopOf(const PageSheet& sheet, double top) {
    constexpr double kReach = 5;
    double first = HUGE_VAL;
    const auto add = [&](const Rect& box) {
        // A frame that begins further above is left out even if it reaches down into the text.
        if (box.y0 > top - kReach) first = std::min(first, box.y0);
    };
    for (const Rect& rule : sheet.rules) add(rule);
    for (const SheetArea& area : sheet.areas) {
        if (area.color != kWhite) add(area.box);
    }
    // Stays infinite if nothing was found, so that the caller's minimum falls back to the top of
    // the words.
    return first;
}

std::vector<PageStart> FindPageStarts(const std::vector<PageSheet>& sheets, const std::vector<PossibleHeads>& possible,
                                      double letters) {
    constexpr double kLowered = 30, kRoom = 60, kTitle = 1.15;  // the last one of the size of letters
    const double largest = kTitle * letters;                    // of those that are no title
    const std::vector<double> titles = SizesOfTitles(possible, largest);
    const UsualPage usual = FindUsualPage(possible);
    std::vector<PageStart> starts(possible.size(), PageStart::Other);
    for (size_t i = 1; i < possible.size(); ++i) {
        const PossibleHeads &before = possible[i - 1], &page = possible[i];
        const bool isText = sheets[i].look == PageSheet::Look::Text && sheets[i - 1].look == PageSheet::Look::Text;
        if (!IsSamePaper(before, page) || !isText || !before.hasContent) continue;
        const auto isFirst = [&](double size) { return !page.sizes.empty() && AreAsLarge(page.sizes[0], size); };
        // The order decides: a lowered title is still a Title. With a usual top of 72, words at
        // 110 are Lowered, but not if a rule stands at 80.
        starts[i] = std::ranges::any_of(titles, isFirst)                                        ? PageStart::Title
                    : std::min(page.top, InkTopOf(sheets[i], usual.top)) > usual.top + kLowered ? PageStart::Lowered
                    : usual.bottom - before.bottom > kRoom                                      ? PageStart::Room
                    : !page.sizes.empty() && page.sizes[0] > largest                            ? PageStart::Heading
                                                                                                : PageStart::GoesOn;
    }
    return starts;
}

}  // namespace tavro
