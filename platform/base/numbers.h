#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace base {

// Text to number and back, whatever the locale. The whole text has to be the number.
std::optional<double> ParseReal(std::string_view text);
std::optional<int64_t> ParseInteger(std::string_view text);
std::string FormatInt(int64_t value);
// Rounded to the given number of decimals; "-0" is "0".
std::string FormatFixed(double value, int decimals);
// The shortest text that reads back as the same value; never an exponent.
std::string FormatShortest(double value);

char ToLowerAscii(char c);
std::string ToLowerAscii(std::string_view text);
bool EqualsNoCaseAsciiCStr(std::string_view a, std::string_view b);

}  // namespace base
