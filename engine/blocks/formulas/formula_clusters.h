#pragma once

#include <string_view>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/blocks/formulas/fractions_in_lines.h"

namespace tavro {

// A word of a sheet, as it may be a part of a formula.
struct FormulaWord {
    Rect box;         // as it is drawn
    double size = 0;  // of its letters, as they are drawn
    std::u16string_view text = {};
    bool hasFont = false;  // of formulas
    bool isSign = false;   // it may belong to one that stands beside it: a number, a letter, an operator
};
// Where nothing says where a formula begins, its signs and letters stand close to each other, and what it is made of
// holds them together: bars, large signs and high brackets. Formulas without any of these are text.
std::vector<WordIndices> FindFormulaClusters(const std::vector<FormulaWord>& words, const std::vector<Rect>& rules,
                                             const std::vector<Fraction>& fractions);

}  // namespace tavro
