#pragma once

#include <concepts>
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

// FormatInt and FormatFixed for texts in UTF-16.
std::u16string IntToWide(std::integral auto value) {
    const std::string digits = FormatInt(static_cast<int64_t>(value));
    return {digits.begin(), digits.end()};
}
std::u16string FixedToWide(double value, int decimals);

char ToLowerAscii(char c);
std::string ToLowerAscii(std::string_view text);
bool EqualsNoCaseAsciiCStr(std::string_view a, std::string_view b);

}  // namespace base
