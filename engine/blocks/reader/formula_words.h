#pragma once

#include <map>
#include <vector>

#include "engine/blocks/formulas/fractions_in_lines.h"
#include "engine/blocks/reader/sheet_draft.h"

namespace tavro {

struct FormulaWords {
    std::map<uint32_t, SheetPicture> formulas = {};  // by where their words begin in the text
    std::vector<Rect> braced = {};  // what level braces hold together, which can only be shown as it is drawn
};
// Finds the formulas among the words of a sheet that are more than a line of text, and makes each a word of its own.
// `shapes` are the boxes of drawings, which no formula has in it.
FormulaWords ReadFormulas(SheetDraft& draft, const std::vector<Fraction>& fractions, const std::vector<Rect>& shapes);

}  // namespace tavro
