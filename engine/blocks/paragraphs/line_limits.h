#pragma once

#include <vector>

#include "engine/blocks/paragraphs/paragraphs.h"
#include "engine/blocks/sheet/sheet_lines.h"

// Where lines have to end because something stands beside them.
namespace tavro {

// Lines beside a picture or a table end where it begins, or begin where it ends. Returns whether there are at least so
// many.
bool EndLinesBeside(const PageSheet& sheet, const Rect& box, std::vector<SheetLine>& lines, const Span& sides,
                    size_t least);

// A logo at a side of the text may have a single line beside it: a name or a title.
bool IsBesideTitle(const Rect& box, const std::vector<SheetLine>& lines, const Span& sides);

// No line runs around a text in the margin: what is beside that has to end there by itself.
void EndLinesBesideText(const PageSheet& sheet, const WordIndices& text, std::vector<SheetLine>& lines);

// Text in a frame or on a ground of its own ends as far before its side as it begins behind the other one.
void EndLinesInFrames(const PageSheet& sheet, std::vector<SheetLine>& lines);

}  // namespace tavro
