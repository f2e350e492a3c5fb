/*
 * Wraps from_chars and to_chars, which ignore the locale, into strict parsing and into formatting
 * without exponents. Both parsers drop one leading plus and refuse a text that is empty or not
 * used up. The formatters of doubles take an infinity or NaN as zero and strip the sign from a
 * zero.
 */
#include "platform/base/numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace base {
namespace {

// from_chars takes no plus sign.
std::string_view WithoutPlus(std::string_view text) {
    // Left with its plus, "+-5" fails in from_chars instead of passing as -5.
    const bool signedTwice = text.size() > 1 && text[1] == '-';
    return text.starts_with('+') && !signedTwice ? text.substr(1) : text;
}

// The longest finite value has 309 digits before the point, the smallest 1074 behind it.
constexpr int kMaxDecimals = 1080;
// A sign, 309 digits, a point and 1080 decimals make 1391 characters, so to_chars cannot run out
// of room.
constexpr size_t kBufferSize = 1400;

// Looks at the text, not the value, because rounding makes zeros too: -0.001 with two decimals is
// "-0.00" and becomes "0.00".
std::string WithoutNegativeZero(const char* begin, const char* end) {
    const bool isZero = std::all_of(begin, end, [](char c) { return c == '-' || c == '0' || c == '.'; });
    return std::string(isZero && *begin == '-' ? begin + 1 : begin, end);
}

}  // namespace

std::optional<double> ParseReal(std::string_view text) {
    text = WithoutPlus(text);
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // from_chars also reads "inf" and "nan", and stops without an error in the middle of "12pt".
    if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(value)) return std::nullopt;
    return value;
}

std::optional<int64_t> ParseInteger(std::string_view text) {
    text = WithoutPlus(text);
    int64_t value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return value;
}

std::string FormatInt(int64_t value) {
    return std::to_string(value);
}

std::string FormatFixed(double value, int decimals) {
    if (!std::isfinite(value)) value = 0;
    char buffer[kBufferSize];
    const int precision = std::clamp(decimals, 0, kMaxDecimals);
    const auto result = std::to_chars(buffer, buffer + kBufferSize, value, std::chars_format::fixed, precision);
    return WithoutNegativeZero(buffer, result.ptr);
}

std::u16string FixedToWide(double value, int decimals) {
    const std::string digits = FormatFixed(value, decimals);
    return {digits.begin(), digits.end()};
}

std::string FormatShortest(double value) {
    if (!std::isfinite(value)) value = 0;
    char buffer[kBufferSize];
    const auto result = std::to_chars(buffer, buffer + kBufferSize, value, std::chars_format::fixed);
    return WithoutNegativeZero(buffer, result.ptr);
}

char ToLowerAscii(char c) {
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
}

std::string ToLowerAscii(std::string_view text) {
    std::string result(text);
    for (char& c : result) c = ToLowerAscii(c);
    return result;
}

bool EqualsNoCaseAsciiCStr(std::string_view a, std::string_view b) {
    // With both ends given, std::equal also finds texts of different lengths unequal.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char x, char y) { return ToLowerAscii(x) == ToLowerAscii(y); });
}

}  // namespace base
