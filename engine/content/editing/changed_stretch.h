#pragma once

#include <string_view>
#include <vector>

#include "engine/content/editing/placed_text.h"

namespace tavro {

// What changes where a text gives way to another: as little as can be, but whole characters, and whole words where
// letters depend on one another. Where there are several ways, the first that can be shown is the best.
std::vector<TextChange> ChangesFor(const PageText& page, const TextFlow& flow, TextStretch text,
                                   std::u16string_view newText);

}  // namespace tavro
