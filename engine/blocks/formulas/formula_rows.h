#pragma once

#include "engine/api/formula.h"

namespace tavro {

// Adds a part to a row. Texts that look alike become one.
void AppendPart(FormulaRow& row, FormulaPart part);
// What stands between two brackets belongs together, and a mark behind them to all of it.
void PairBrackets(FormulaRow& row);
// Takes off what a raised or lowered mark behind it belongs to: a letter, a number, or a word such as "sin".
FormulaRow TakeBase(FormulaRow& row);
// What stands behind an operator up to the next relation is what it is about.
void FoldOperands(FormulaRow& row);

}  // namespace tavro
