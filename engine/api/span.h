#pragma once

namespace tavro {

// A stretch from the left side of a text, a column or a gap to its right one.
struct Span {
    double left = 0, right = 0;

    double Width() const { return right - left; }
    double Middle() const { return (left + right) / 2; }
};

}  // namespace tavro
