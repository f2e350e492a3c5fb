#pragma once

#include "engine/content/reading/page_text.h"

namespace tavro {

// TeX's fonts let high brackets, sums and roots hang from their baseline, which lies above the line that they belong
// to; quotation marks that it lowers stand below that line. Tells their runs how far.
void FindHangingSigns(PageText& page);

}  // namespace tavro
