#pragma once

#include <algorithm>
#include <string_view>

// Which words of a table are its numbers.
namespace tavro {

// "£28,865.00", "4,30 %", "EUR 12", "(117)", and what IsNil.
bool IsAmount(std::u16string_view text);

// "-", "$ -": nothing, among numbers.
bool IsNil(std::u16string_view text);
// "₹", "−", "(₪": what may stand around digits, and none of these.
bool AreSignsOfNumber(std::u16string_view text);
// The point of a number by itself: some programs draw it last, between digits.
inline bool IsDecimalPoint(std::u16string_view text) {
    return text == u"," || text == u".";
}

// "2025" by itself.
bool IsYear(std::u16string_view text);

// Whether a row is more than headings: "2025" and "2024" stand above numbers.
template <class Cells>
bool HasAmounts(const Cells& cells) {
    return std::ranges::any_of(cells, [](const auto& cell) { return IsAmount(cell.text) && !IsYear(cell.text); });
}

// "946,10", "£7.50".
bool HasCents(std::u16string_view text);

}  // namespace tavro
