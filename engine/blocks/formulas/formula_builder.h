#pragma once

#include <optional>
#include <vector>

#include "engine/api/formula.h"
#include "engine/api/geometry.h"

namespace tavro {

// A letter or sign as it is drawn, y down.
struct FormulaLetter {
    Rect ink;
    double y = 0, size = 0;  // of its baseline, and of the font
    std::u16string text = {};
    FormulaLook look = {};
    bool isBeforeBlank = false;  // which is drawn there
    uint32_t place = 0;          // by which whoever asks knows it
};
struct FoundFormula {
    FormulaRow row = {};
    Rect box = {};
    double y = 0, size = 0;             // of its line
    std::vector<uint32_t> places = {};  // of its letters
    std::vector<Rect> rules = {};       // that it explains
    bool isPlain = true;                // it can be written as a line of text, with raised and lowered letters
};
// How letters and level lines make up formulas: those that stand below one another or far apart are several. Each
// letter is in one of them, once, and so is each line; nothing where a place can't be explained.
std::optional<std::vector<FoundFormula>> FindFormulaTrees(const std::vector<FormulaLetter>& letters,
                                                          const std::vector<Rect>& rules);

}  // namespace tavro
