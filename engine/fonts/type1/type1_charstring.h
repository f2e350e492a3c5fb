#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/fonts/charstring_pen.h"

namespace tavro {

struct Type1Subroutines {
    std::span<const std::string> subrs;    // decrypted
    std::span<const double> weightVector;  // of a multiple master font: how much each master counts
};

// Runs a decrypted charstring from the pen's position; hints are skipped. A damaged one gives what it drew before the
// damage.
CharstringGlyph RunType1Charstring(std::string_view charstring, const Type1Subroutines& subroutines,
                                   CharstringPen& pen);

}  // namespace tavro
