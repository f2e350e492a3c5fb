#pragma once

#include <memory>
#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Tells the sheets of a document how all its texts are written.
std::shared_ptr<const TextHabits> FindTextHabits(std::vector<PageSheet>& sheets);

// How much of all text, from 0 to 1, has a look of some kind.
double ShareOfText(const std::vector<PageSheet>& sheets, bool (*isOfKind)(const BlockLook&));

// Tells how far letters stand apart beyond what the font does by whose name word processors set them: in the place of
// one that only the file has, or spaced on purpose. So lines stay as long as they are.
void MeasureLetterSpacing(std::vector<PageSheet>& sheets);

// Whether most letters are spaced. Then their font is another one for word processors, and a text may take more lines.
bool AreLettersSpaced(const std::vector<PageSheet>& sheets);

// Whether letters that fit into each other stand closer, as in "To": word processors do it where they are told to.
bool AreLettersKerned(const std::vector<PageSheet>& sheets);

}  // namespace tavro
