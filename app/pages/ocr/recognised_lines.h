#pragma once

#include <vector>

#include "app/pages/ocr/recogniser.h"

namespace rireriredor::pages {

struct OcrLine {
    std::vector<OcrWord> words = {};  // at least one
    tavro::Rect box = {};             // around the words
    double size = 0;                  // from the top of its tallest letters to the bottom of its lowest
};

// How a page lies, in quarter turns clockwise: as most of its words do, each by its own box. Which end is up tells the
// order of words and lines.
int32_t TurnOfPage(const std::vector<ReadLine>& lines);

// The words of all lines in the order of reading, as programs that read the text back expect them: those of a line on
// one baseline, and lines of one size in one size. Single words lie as the page does.
std::vector<OcrWord> ArrangeLines(std::vector<OcrLine> lines, int32_t turnOfPage);

}  // namespace rireriredor::pages
