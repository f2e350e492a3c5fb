#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace tavro {

// How the letters of a formula look; their size is that of the formula.
struct FormulaLook {
    uint32_t color = 0;  // 0x00BBGGRR
    bool isBold = false, isItalic = false;
    friend bool operator==(const FormulaLook&, const FormulaLook&) = default;
};

struct FormulaPart;
using FormulaRow = std::vector<FormulaPart>;  // in the order of reading

// What a formula is made of, as word processors have it in their equations.
struct FormulaPart {
    enum class Kind : uint8_t {
        Text,       // letters and signs
        Fraction,   // rows: what stands above the bar, and below it
        Marked,     // rows: the base, what is lowered behind it, what is raised; one of these may be empty
        Limits,     // rows: a name, what stands below it, and what it is about
        Operator,   // a sum or an integral, `text` is its sign. Rows: lower and upper limit, and what it is about
        Root,       // rows: its degree, which may be empty, and what stands in it
        Brackets,   // rows: what stands in them; `text` is the opening and the closing one, a blank for none
        Table,      // rows: its cells, line by line
        Accent,     // rows: what it stands on; `text` is the sign
        Brace,      // rows: what it embraces, and what stands at its tip; `text` tells whether it is above or below
        LineAbove,  // rows: what it covers
        LineBelow,
    } kind = Kind::Text;
    std::u16string text = {};
    FormulaLook look = {};
    std::vector<FormulaRow> rows = {};
    int32_t columns = 1;           // of a table
    bool areCellsCentred = true;   // of a table
    bool areLimitsBeside = false;  // of an operator, and not below and above
};

// All letters in the order of reading, as a line of plain text has them: "x=(a+b)/2".
std::u16string TextOfFormula(const FormulaRow& formula);

}  // namespace tavro
