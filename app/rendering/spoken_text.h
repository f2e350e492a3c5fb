#pragma once

#include <string>
#include <vector>

#include "app/rendering/page_text.h"

namespace rireriredor {

// The text of a page for reading aloud: divided words are whole again, and a paragraph is one line.
struct SpokenText {
    struct Line {
        size_t begin = 0;  // in the text
        tavro::Rect box;   // on the page
    };
    std::u16string text;
    std::vector<Line> lines;  // as they are seen on the page; none when the engine can't tell where they stand
};
SpokenText SpokenTextOf(const PageText& page);

}  // namespace rireriredor
