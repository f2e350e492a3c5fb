#pragma once

#include <optional>
#include <string>

namespace base {

// The decimal digits of every script as 0 to 9, and the commas, points and dashes that stand between them as ASCII has
// them.
std::u16string PlainDigits(std::u16string text);
// A number as people type it: with blanks, and with a point or a comma. The whole text has to be the number.
std::optional<double> ParseTypedNumber(std::u16string text);

}  // namespace base
