#pragma once

#include "engine/fonts/page_font.h"

namespace tavro {

// Whether the stems of a font's letters end in serifs. The letters tell, where the file brings them along; many
// producers leave the flag of the descriptor out.
bool HasSerifs(const PageFont& font);

}  // namespace tavro
