#pragma once

#include "engine/content/editing/changed_codes.h"
#include "engine/content/editing/line_shift.h"

namespace tavro {

// Fits new codes into their line: they keep what made the gaps between words there, and the place over a picture. Gives
// what they move on that line; nothing when the old text stood on several.
std::optional<ReplacedPart> FitIntoLine(const EditedText& edited, const TextChange& change,
                                        std::vector<StringEdit>& edits);

// The same for a column of characters each of which is placed by itself; nothing for any other text.
std::optional<std::vector<StringEdit>> EditsForColumn(const EditedText& edited, const TextChange& change);

}  // namespace tavro
