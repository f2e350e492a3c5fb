#pragma once

#include <string_view>

// Which words of a table are its numbers.
namespace tavro {

// "£28,865.00", "4,30 %", "EUR 12", "(117)", and what IsNil.
bool IsAmount(std::u16string_view text);

// "-", "$ -": nothing, among numbers.
bool IsNil(std::u16string_view text);

// "946,10", "£7.50".
bool HasCents(std::u16string_view text);

}  // namespace tavro
