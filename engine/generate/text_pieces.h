#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/document/document.h"

namespace tavro {

// Text that one font draws, from left to right.
struct TextPiece {
    int32_t font = 0;  // index in the records
    struct Glyph {
        uint16_t code = 0;       // a byte, or the CID of a glyph of the font's program
        double advance = 0;      // for a size of 1
        std::u16string text;     // what it shows
        std::string cmapCode{};  // in a CMap font its bytes stand for `code`
        // Of composed text: how far from its place it is drawn, and the width that the font itself gives it.
        double x = 0, y = 0, width = 0;
    };
    std::vector<Glyph> glyphs;
    std::u16string composed{};  // the text, when its glyphs do not show it one after the other

    double Width(double size) const;
};

// Cuts a line of text into pieces, in the order in which they stand on the line. Characters that the font lacks are
// drawn with another one; Arabic letters are joined, and text that runs from right to left is turned.
std::vector<TextPiece> CutIntoPieces(TTavroPdfDoc& doc, std::u16string_view text, int32_t font);
// The operations that show a composed piece in the font that is set.
std::string ShowComposed(const TextPiece& piece, double size, double wordSpacing);
double WidthOf(const std::vector<TextPiece>& pieces, double size);

bool HasRightToLeft(std::u16string_view text);
// Whether its letters join, run from right to left, or change their order, which takes a whole font program.
bool NeedsFontRules(std::u16string_view text);
bool RunsRightToLeft(std::u16string_view text);  // as its first letter does
// The characters from left to right, for a font whose letters cannot be joined.
std::u16string InVisualOrder(std::u16string_view line);

}  // namespace tavro
