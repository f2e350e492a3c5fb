/*
 * Tallies by letter size how many pages open with it and how many lines elsewhere have it; Sizes,
 * asked once the pages are added, keeps those that open at least two and occur nowhere else.
 */
#include "engine/blocks/measures/chapter_titles.h"

#include <algorithm>
#include <cmath>

namespace tavro {

void ChapterTitles::Add(const std::vector<SheetLine>& linesOfPage) {
    constexpr size_t kFewLines = 12;  // of a cover, which has the same large letters anywhere
    size_t i = 0;
    while (i < linesOfPage.size() && std::abs(linesOfPage[i].size - linesOfPage[0].size) < kSameTitle) ++i;
    // A title of several lines counts once.
    if (i > 0) ++Of(linesOfPage[0].size).atTop;
    // The opening size counts here too if it returns further down, which rules it out.
    for (; i < linesOfPage.size() && linesOfPage.size() >= kFewLines; ++i) ++Of(linesOfPage[i].size).elsewhere;
}

std::vector<double> ChapterTitles::Sizes(double least) const {
    std::vector<double> sizes;
    for (const Places& one : places_) {
        if (one.size > least && one.atTop > 1 && one.elsewhere == 0) sizes.push_back(one.size);
    }
    return sizes;
}

ChapterTitles::Places& ChapterTitles::Of(double size) {
    // The first size met stands for its group: after 18.0, 18.2 joins it, but 18.4 starts another.
    const auto known =
        std::ranges::find_if(places_, [&](const Places& one) { return std::abs(one.size - size) < kSameTitle; });
    // The reference holds only until the next new size, which may move places_.
    return known == places_.end() ? places_.emplace_back(Places{size}) : *known;
}

}  // namespace tavro
