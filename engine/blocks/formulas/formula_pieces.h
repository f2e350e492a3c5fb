#pragma once

#include <cstdint>
#include <vector>

#include "engine/blocks/formulas/formula_builder.h"

namespace tavro {

// Where bars of fractions, operators and high brackets are centred, above the baseline, as a part of the size of
// letters.
inline constexpr double kFormulaAxis = 0.25;
// How much signs other than letters say about where their line is: those that stand on it, those that are centred, and
// those that are only about as high as what stands beside them.
inline constexpr double kWeightOfParts = 1e-2, kWeightOfCentred = 1e-3, kWeightOfSigns = 1e-4;

// A letter, or what has been made of several.
struct FormulaPiece {
    Rect box;
    double y = 0, size = 0;
    double axis = 0;         // the height on which it is centred
    bool isCentred = false;  // on that of its line: where its baseline is tells nothing
    double weight = 1;       // how much it says about where its line is
    char16_t sign = 0;       // of one that is a letter
    bool isItalic = false, isBeforeBlank = false;
    bool isInWord = false;  // behind another letter
    FormulaRow row = {};
    std::vector<uint32_t> places = {};

    double MiddleX() const { return (box.x0 + box.x1) / 2; }
    double MiddleY() const { return (box.y0 + box.y1) / 2; }
};
using FormulaPieces = std::vector<FormulaPiece>;

Rect BoxOf(const FormulaPieces& pieces);
double SizeOf(const FormulaPieces& pieces);  // of the largest letters
bool Overlap(double from, double to, double otherFrom, double otherTo);

// A piece for each sign, of however many parts it is drawn. `usual` is the size of letters on the formula's line.
FormulaPieces PiecesOf(const std::vector<FormulaLetter>& letters, double& usual);

}  // namespace tavro
