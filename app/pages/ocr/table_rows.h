#pragma once

#include <vector>

#include "app/pages/ocr/recognised_lines.h"

namespace rireriredor::pages {

// The recogniser often takes the columns of a table for columns of text. This puts figures, and their headings, behind
// what stands at their left, each row into one line. The page is upright and level, y down.
std::vector<OcrLine> JoinTableRows(std::vector<OcrLine> lines);

}  // namespace rireriredor::pages
