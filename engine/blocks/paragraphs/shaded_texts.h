#pragma once

#include <optional>
#include <vector>

#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

// Texts that stand on a coloured area or in a frame keep that. `texts` are those of the lines, in their order.
void ShadeTexts(const PageSheet& sheet, const std::vector<Rect>& frames, const std::vector<SheetLine>& lines,
                const Span& column, std::vector<PlacedParagraph>& texts);

// Whether an area is as long and high as the words of a line that stand on it: then they are marked with its colour.
bool HugsWords(const SheetArea& area, double left, double right, double size);

// From where to where the colour reaches that a line stands on.
std::optional<Span> ColorBehind(const PageSheet& sheet, const SheetLine& line);

}  // namespace tavro
