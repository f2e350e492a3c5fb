#pragma once

#include <string_view>
#include <vector>

#include "app/pages/ocr/recogniser.h"

namespace rireriredor::pages {

struct OcrLine {
    std::vector<OcrWord> words = {};  // at least one
    std::string_view block = {};      // as the recogniser names it
    tavro::Rect box = {};             // around the words
    double size = 0;                  // from the top of its tallest letters to the bottom of its lowest
};

// The box with its middle moved by the matrix, and as level and as large as it was.
tavro::Rect MovedBy(const tavro::Rect& box, const tavro::Matrix& matrix);

// The words of all lines in the order of reading, as programs that read the text back expect them: those of a line on
// one baseline, and lines of one size in one size.
std::vector<OcrWord> ArrangeLines(std::vector<OcrLine> lines);

}  // namespace rireriredor::pages
