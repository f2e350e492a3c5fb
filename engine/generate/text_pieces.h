#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/document/document.h"

namespace tavro {

struct FontRecord;

// Text that one font draws, from left to right.
struct TextPiece {
    int32_t font = 0;   // index in the records
    uint8_t level = 0;  // of its run: odd from right to left
    struct Glyph {
        uint16_t code = 0;         // a byte, or the CID of a glyph of the font's program
        double advance = 0;        // for a size of 1
        std::u16string text{};     // what it shows wherever it stands
        std::u16string meaning{};  // what it stands for here, if that is something else
        std::string cmapCode{};    // in a CMap font its bytes stand for `code`
        // How far from its place it is drawn, and the width that the font itself gives it.
        double x = 0, y = 0, width = 0;

        const std::u16string& Meaning() const { return meaning.empty() ? text : meaning; }
        bool belongsToLast = false;  // and shows the text of the glyph before it

        bool IsBlank() const { return text == u" " && advance > 0; }
    };
    std::vector<Glyph> glyphs{};
    std::u16string composed{};  // the text, when its glyphs do not show it one after the other

    double Width(double size) const;
};

// Cuts a line of text into pieces, in the order in which they stand on the line. Characters that the font lacks are
// drawn with another one. The levels are those of the line within its paragraph (base::DirectionLevels); without them
// the line is a paragraph by itself.
std::vector<TextPiece> CutIntoPieces(TTavroPdfDoc& doc, std::u16string_view text, int32_t font,
                                     std::span<const uint8_t> levels = {});
// The operations that show a piece in its font, which is set, with its glyphs marked as used. They say what the text is
// where the glyphs alone do not. The spacing is added at blanks.
std::string ShownGlyphs(const FontRecord& font, const TextPiece& piece, double size, double wordSpacing);
// Begins marked content around the pieces of a line that has both directions, and says in which of them it is read;
// empty for any other line.
std::string_view BeginMixedLine(std::span<const TextPiece> line);
double WidthOf(const std::vector<TextPiece>& pieces, double size);

// Whether the letters of a text join, carry marks, run from right to left, or change their order, which takes a whole
// font program.
bool NeedsFontRules(std::u16string_view text);

}  // namespace tavro
