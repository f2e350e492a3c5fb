#pragma once

#include <string>
#include <utility>
#include <vector>

#include "app/rendering/page_text.h"

namespace rireriredor {

// The text of a page for reading aloud: divided words are whole again, and a paragraph is one line.
struct SpokenText {
    struct Line {
        size_t begin = 0;  // in the text
        int32_t page = 0;
        tavro::Rect box;  // on the page
    };
    std::u16string text;
    std::vector<Line> lines;  // as they are seen; all of a page is one when the engine can't tell where they stand
};
SpokenText SpokenTextOf(const PageText& text, int32_t page);
// Where something that is selected or was found stands in the text: from and to. Both are 0 when it is not there.
std::pair<size_t, size_t> PlaceIn(const SpokenText& spoken, const TextPiece& piece);
std::u16string LinesAt(const SpokenText& spoken, std::pair<size_t, size_t> place);

}  // namespace rireriredor
