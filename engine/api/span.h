#pragma once

#include <algorithm>
#include <cmath>

namespace tavro {

// A stretch from the left side of a text, a column or a gap to its right one.
struct Span {
    double left = 0, right = 0;

    double Width() const { return right - left; }
    double Middle() const { return (left + right) / 2; }
    Span United(const Span& other) const { return {std::min(left, other.left), std::max(right, other.right)}; }
};
// United with others it is what they are.
constexpr Span kNowhere{HUGE_VAL, -HUGE_VAL};

}  // namespace tavro
