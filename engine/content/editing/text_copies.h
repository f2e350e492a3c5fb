#pragma once

#include <vector>

#include "engine/content/finding/text_selection.h"
#include "engine/content/reading/text_layout.h"

namespace tavro {

// What shows a stretch of the page's text over again in the same place, in whatever font and however its strings are
// cut: a shadow, a glow, a copy that is only there to be found. Each copy has a place for every unit of the stretch,
// without a run where it shows nothing. Text of forms is left out.
using TextCopy = std::vector<TextPlace>;
std::vector<TextCopy> CopiesOf(const PageText& page, const TextFlow& flow, TextStretch stretch);

// The operations of the page that show nothing but such copies, and parts of the strings of others.
struct CopyingStrings {
    std::vector<int32_t> ops;
    std::vector<RunPart> parts;
};
CopyingStrings StringsThatCopy(const PageText& page, const TextFlow& flow, TextStretch stretch);

}  // namespace tavro
