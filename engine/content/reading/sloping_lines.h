#pragma once

#include "engine/content/reading/page_text.h"

namespace tavro {

// The recognised words of a scan that lies askew stand level in most files, each a little higher or lower than the one
// before. Lets their runs slope as the lines do that are seen.
void SlopeRecognisedWords(PageText& page);

}  // namespace tavro
