#pragma once

#include <vector>

#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

// A bar within a line, and what stands above and below it.
struct Fraction {
    Rect box, bar;
    WordIndices above = {}, below = {};  // those of the sheet's words
};
// Bars of fractions and roots are so long and so thin.
inline bool MayBeBar(const Rect& rule) {
    constexpr double kShortest = 3, kLongest = 350, kThickest = 1.5;  // points
    return rule.Width() >= kShortest && rule.Width() <= kLongest && rule.Height() <= kThickest;
}
std::vector<Fraction> FindFractions(const PageSheet& sheet);

}  // namespace tavro
