#pragma once

#include <vector>

#include "engine/blocks/formulas/fractions_in_lines.h"
#include "engine/blocks/reader/sheet_draft.h"

namespace tavro {

// What is drawn beside the words: pictures, signs, and what underlines or marks them.
void ReadInk(SheetDraft& draft, const std::vector<Fraction>& fractions);

}  // namespace tavro
