#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "engine/fonts/cff/cff_index.h"
#include "engine/fonts/charstring_pen.h"

namespace tavro {

struct Type2Result {
    std::optional<double> width;  // beyond nominalWidthX; absent: the default width
    std::optional<AccentedGlyph> accented;
};

// Marks the subroutines that glyphs call, by their places in the two indexes.
struct CalledSubrs {
    std::vector<bool>&global, &local;
};

// Runs a glyph's charstring; hints are skipped. A damaged one gives what it drew before the damage.
Type2Result RunType2Charstring(std::string_view charstring, const CffIndex& globalSubrs, const CffIndex& localSubrs,
                               CharstringPen& pen, const CalledSubrs* called = nullptr);

}  // namespace tavro
