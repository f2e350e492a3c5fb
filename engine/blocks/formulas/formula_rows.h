#pragma once

#include <string_view>

#include "engine/api/formula.h"

namespace tavro {

inline constexpr std::u16string_view kOpeningBrackets = u"([{\u2308\u230A\u27E8\u2329";
inline constexpr std::u16string_view kClosingBrackets = u")]}\u2309\u230B\u27E9\u232A";
inline constexpr std::u16string_view kUprightBrackets = u"|\u2016\u2223\u2225";  // of both sides

// Whether a sign is among others. 0 stands for no sign.
constexpr bool IsAmong(std::u16string_view signs, char16_t sign) {
    return sign != 0 && signs.find(sign) != signs.npos;
}

constexpr bool IsBracket(char16_t sign) {
    return IsAmong(kOpeningBrackets, sign) || IsAmong(kClosingBrackets, sign) || IsAmong(kUprightBrackets, sign);
}

// Adds a part to a row. Texts that look alike become one.
void AppendPart(FormulaRow& row, FormulaPart part);
// What stands between two brackets belongs together, and a mark behind them to all of it.
void PairBrackets(FormulaRow& row);
// Takes off what a raised or lowered mark behind it belongs to: a letter, a number, or a word such as "sin".
FormulaRow TakeBase(FormulaRow& row);
// What stands behind an operator up to the next relation is what it is about.
void FoldOperands(FormulaRow& row);

}  // namespace tavro
