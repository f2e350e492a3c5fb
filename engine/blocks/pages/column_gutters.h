#pragma once

#include <cstdint>
#include <vector>

#include "engine/api/geometry.h"

namespace tavro {

// Words that follow each other on a line, or an obstacle.
struct Strip {
    Rect box;
    double size = 0;
    size_t weight = 0;  // letters; ideographs count more
    uint32_t first = 0, end = 0;
    char16_t initial = 0;  // in its folded form
    bool beginsSmall = false;
    bool endsWithNumber = false;
    size_t obstacle = SIZE_MAX;

    bool IsText() const { return obstacle == SIZE_MAX; }
};
using Strips = std::vector<Strip>;

constexpr double kCloseAbove = 12, kSameEdge = 1.5, kSameMiddle = 3;  // points

// A place where a gutter lets two columns stand side by side, from one height to another.
struct Split {
    double x = 0, top = 0, bottom = 0, gap = 0;
    size_t weight = 0;
    bool isList = false;  // whose lines may be short
};

// The best interval for a gutter that ends at x; there are columns without any room between them. `isKnown`: columns of
// other pages begin there. `gap` is one between tables. With `areCentered` it parts only columns whose lines have their
// middles at one place.
Split SplitAt(const Strips& byTop, double x, bool isKnown, const Rect* gap, bool areCentered);

}  // namespace tavro
