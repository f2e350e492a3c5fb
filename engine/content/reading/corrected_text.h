#pragma once

#include <span>

#include "engine/content/reading/text_layout.h"

namespace tavro {

// Joins runs as JoinTextRuns does, but leaves out what was corrected: who lays a white box over words and writes others
// there wants nobody to read the old ones.
TextFlow JoinCorrectedRuns(const PageText& page, std::span<const int32_t> runs);

}  // namespace tavro
