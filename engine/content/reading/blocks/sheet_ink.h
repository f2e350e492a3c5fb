#pragma once

#include <vector>

#include "engine/content/reading/blocks/fractions.h"
#include "engine/content/reading/blocks/sheet_draft.h"

namespace tavro {

// What is drawn beside the words: pictures, signs, and what underlines or marks them.
void ReadInk(SheetDraft& draft, const std::vector<Fraction>& fractions);

}  // namespace tavro
