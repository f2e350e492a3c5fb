#pragma once

#include <vector>

#include "app/pages/ocr/recogniser.h"

namespace rireriredor::pages {

struct OcrLine {
    std::vector<OcrWord> words = {};  // at least one
    tavro::Rect box = {};             // around the words
    double size = 0;                  // from the top of its tallest letters to the bottom of its lowest
};

// The words of all lines in the order of reading, as programs that read the text back expect them: those of a line on
// one baseline, and lines of one size in one size.
std::vector<OcrWord> ArrangeLines(std::vector<OcrLine> lines);

}  // namespace rireriredor::pages
