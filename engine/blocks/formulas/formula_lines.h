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
// Parts a line of a formula at its wide gaps. The number behind a formula may be closer.
std::vector<FormulaPieces> PartAtGaps(FormulaPieces line);
// The row that letters on one line make, some raised or lowered; nothing where they stand otherwise.
std::optional<FormulaRow> RowOf(FormulaPieces pieces);

}  // namespace tavro
