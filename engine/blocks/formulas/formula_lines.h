#pragma once

#include <optional>
#include <vector>

#include "engine/blocks/formulas/formula_pieces.h"

namespace tavro {

struct FormulaLine {
    double y = 0, size = 0;  // of its letters
};
FormulaLine LineOf(const FormulaPieces& pieces);
// The lines of a formula, from the top. Small letters are marks of the others.
std::vector<FormulaPieces> LinesOf(FormulaPieces pieces);
// What stands far apart on a line. Its number may be closer.
std::vector<FormulaPieces> PartAtGaps(FormulaPieces line);
// Nothing where they aren't letters of one line, some raised or lowered.
std::optional<FormulaRow> RowOf(FormulaPieces pieces);

}  // namespace tavro
