#pragma once

#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Fonts that have nothing but signs of mathematics, or the large ones: sums, roots and brackets over several lines.
enum class FormulaFont : uint8_t { None, Signs, LargeSigns };
FormulaFont FormulaFontOf(std::string_view baseName);

// Where formulas stand by themselves that are more than a line of letters. `fonts` are those of the sheet's words.
std::vector<Rect> FindFormulas(const PageSheet& sheet, const std::vector<FormulaFont>& fonts);

}  // namespace tavro
