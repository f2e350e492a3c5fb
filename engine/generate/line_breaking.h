#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace tavro {

struct TextLine {
    std::u16string text;  // without blanks at its end
    bool endsParagraph = false;
    std::u16string_view source{};   // the same characters where they stand in the text that was broken
    bool rightToLeft = false;       // its paragraph
    std::vector<uint8_t> levels{};  // within the paragraph (base::DirectionLevels); none when all runs from the left
};

// Measures parts of the text that is being broken; each part is a view into that text.
using MeasureText = std::function<double(std::u16string_view)>;

// Paragraphs end at CR, LF or both. Lines end where those of an editor would (base::TextBreaks); a word that is wider
// than the line is cut.
std::vector<TextLine> BreakIntoLines(std::u16string_view text, double width, const MeasureText& measure,
                                     size_t mostLines = SIZE_MAX);

// Where the character at `start` ends, with its accents and both halves of a surrogate pair.
size_t EndOfCharacter(std::u16string_view text, size_t start);

}  // namespace tavro
