#pragma once

#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

// The room that word processors give a line above and below its baseline. What makes it higher stands above.
struct LineBox {
    double above = 0, below = 0;

    double Height() const { return above + below; }
    void SetHeight(double height) { above = height - below; }
    void Include(const LineBox& other);
};

// The room that a font itself asks for, for letters of size 1.
const LineBox& BoxOfFamily(const std::u16string& family);
// The room that the letters of a line ask for. Those that are raised or lowered ask for nothing.
LineBox BoxOfLine(const PageSheet& sheet, const SheetLine& line);
LineBox BoxOfPieces(const std::vector<BlockPiece>& pieces);

constexpr double kClosestLines = 0.7;  // of the size of letters: others overlap

// Lines that are set closer than their letters ask for have a fifth of their height below the baseline.
LineBox BoxOfTightLine(double pitch);
LineBox BoxOfTightLineAbove(double above);

}  // namespace tavro
