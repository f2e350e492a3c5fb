#pragma once

#include <string_view>
#include <vector>

#include "engine/blocks/paragraphs/paragraph_ends.h"
#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

// What lines begin with, as far as each tells it alone.
std::vector<LineStart> StartsOfLines(const PageSheet& sheet, const std::vector<SheetLine>& lines);

// A number or the like may have a tab behind it: where the text begins then, or 0.
double TextBehindLabel(const PageSheet& sheet, const SheetLine& line);
// Whether a small colour stands in front of a line, as the entries of a legend have it.
bool HasKey(const PageSheet& sheet, const SheetLine& line);
bool IsOfFixedWidth(const PageSheet& sheet, const SheetLine& line);
bool HasTypedGap(const PageSheet& sheet, const SheetLine& line);

}  // namespace tavro
