#pragma once

#include <cmath>
#include <cstdint>
#include <string>

namespace tavro {

// Numbers as PDF text: never an exponent, which PDF does not know, and "0" for what is not finite.

// A number with up to 15 significant digits, without trailing zeros.
std::string FormatReal(double value);
// A number with at most as many decimals as the pattern has characters behind its point, without trailing zeros:
// "0.######", "0.##".
std::string FormatRealPattern(const char* pattern, double value);
// A number with exactly that many decimals.
std::string FormatRealDecimals(double value, int decimals);

// Hexadecimal digits, as strings and CMaps have them.
inline void AppendHex(std::string& text, uint32_t value, int digits) {
    for (int shift = 4 * (digits - 1); shift >= 0; shift -= 4) text += "0123456789ABCDEF"[value >> shift & 0xF];
}

// -1 for any other character.
constexpr int HexDigitValue(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    return -1;
}

// Saturate past the range of 64 bits; 0 for what is not a number.
inline int64_t TruncToInt(double value) {
    constexpr double kLimit = 9223372036854775808.0;
    if (std::isnan(value)) return 0;
    return value >= kLimit ? INT64_MAX : value < -kLimit ? INT64_MIN : static_cast<int64_t>(value);
}
// Rounds to the nearest integer; halves go to the even neighbour.
inline int64_t RoundToInt(double value) {
    return TruncToInt(std::nearbyint(value));
}

}  // namespace tavro
