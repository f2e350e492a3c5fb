/*
 * Writes doubles as plain decimals without an exponent. std::to_chars supplies the digits, which
 * are taken apart into DecimalDigits, rounded as decimal text and laid out by FormatFixedDigits.
 * Zero, infinities and NaN end up as no digits at all or an early return, and so print as zero.
 */
#include "engine/cos/number_format.h"

#include <algorithm>
#include <charconv>
#include <cstring>

namespace tavro {
namespace {

// The value is d.ddd times ten to the exponent; no digits mean zero.
struct DecimalDigits {
    bool negative = false;
    std::string digits;
    int exponent = 0;
};

constexpr int kReliableDigits = 15;  // what a double holds of any decimal number
constexpr int kExactDigits = 17;     // what tells all doubles apart
constexpr int kMostDecimals = 15;    // below, a small number is the dust of a calculation

// Takes apart what std::to_chars writes: "-1.25e-07".
DecimalDigits ParseScientific(const char* text, const char* end) {
    DecimalDigits result;
    if (*text == '-') {
        result.negative = true;
        ++text;
    }
    const char* mark = std::find(text, end, 'e');
    for (const char* c = text; c < mark; ++c) {
        if (*c != '.') result.digits += *c;
    }
    // from_chars does not accept a plus sign, so it is stepped over. "-1.25e-07" gives the digits
    // "125" and the exponent -7.
    std::from_chars(mark + (mark[1] == '+' ? 2 : 1), end, result.exponent);
    return result;
}

void DropTrailingZeros(DecimalDigits& number) {
    // With nothing but zeros the search gives npos, and adding 1 wraps to 0. The reset then clears
    // the sign too, so no "-0" is printed.
    number.digits.resize(number.digits.find_last_not_of('0') + 1);
    if (number.digits.empty()) number = DecimalDigits();
}

DecimalDigits ExactDigits(double value) {
    if (value == 0 || !std::isfinite(value)) return {};
    char text[40];
    const auto written =
        std::to_chars(text, text + sizeof text, value, std::chars_format::scientific, kExactDigits - 1);
    return ParseScientific(text, written.ptr);
}

// Keeps the first `count` digits. Halves go up, or to the even neighbour.
void RoundDigits(DecimalDigits& number, int count, bool tiesToEven = false) {
    // `count` must not be negative. Returning here leaves trailing zeros in place, since only a
    // real cut trims them.
    if (count >= static_cast<int>(number.digits.size())) return;
    const std::string tail = number.digits.substr(static_cast<size_t>(count));
    number.digits.resize(static_cast<size_t>(count));
    const bool tie = tail[0] == '5' && tail.find_first_not_of('0', 1) == std::string::npos;
    const bool odd = count > 0 && (number.digits.back() - '0') % 2 == 1;
    if (tail[0] > '5' || (tail[0] == '5' && (!tiesToEven || !tie || odd))) {
        size_t at = number.digits.size();
        while (at > 0 && number.digits[at - 1] == '9') number.digits[--at] = '0';
        if (at > 0) {
            ++number.digits[at - 1];
        } else {
            // The carry ran through all digits, or `count` was 0: 9.99 cut to two digits becomes
            // "1" with the exponent 1, which is 10.
            number.digits.insert(0, 1, '1');
            ++number.exponent;
        }
    }
    DropTrailingZeros(number);
}

std::string FormatFixedDigits(const DecimalDigits& number) {
    if (number.digits.empty()) return "0";
    std::string text = number.negative ? "-" : "";
    if (number.exponent < 0) {
        text += "0.";
        text.append(static_cast<size_t>(-number.exponent - 1), '0');
        return text + number.digits;
    }
    // Digits before the point: "125" gives "12.5" for the exponent 1 and "12500" for 4. Below
    // zero, the exponent -3 gives "0.00125".
    const size_t whole = static_cast<size_t>(number.exponent) + 1;
    text += number.digits.substr(0, whole);
    if (number.digits.size() < whole) text.append(whole - number.digits.size(), '0');
    if (number.digits.size() > whole) text += '.' + number.digits.substr(whole);
    return text;
}

// The number rounded to so many decimals. `vanished`: its first digit stands just behind the last decimal and rounds
// down.
DecimalDigits RoundToDecimals(double value, int decimals, bool* vanished = nullptr) {
    DecimalDigits number = ExactDigits(value);
    if (number.digits.empty()) return number;
    // When no digit would be kept, noise in the last places could decide the outcome, so it is
    // rounded away first. This can carry, turning 9.99... at exponent -3 into 1 at -2, so `count`
    // is worked out only afterwards.
    if (number.exponent + 1 + decimals <= 0) RoundDigits(number, kReliableDigits, true);
    const int count = number.exponent + 1 + decimals;
    if (count > 0) {
        RoundDigits(number, count);
        return number;
    }
    if (count < 0) return {};
    // The first digit stands just behind the last decimal: with two decimals 0.007 becomes one
    // unit there, 0.01, and 0.004 vanishes.
    if (number.digits[0] >= '5') return {number.negative, "1", -decimals};
    if (vanished) *vanished = true;
    return {};
}

}  // namespace

std::string FormatReal(double value) {
    if (value == 0 || !std::isfinite(value)) return "0";
    char text[40];
    const auto written = std::to_chars(text, text + sizeof text, value, std::chars_format::scientific);
    DecimalDigits number = ParseScientific(text, written.ptr);
    // The shortest form of 0.1 + 0.2 has 17 digits, 0.30000000000000004; rounding to 15 gives 0.3.
    // The digits are fetched anew so that a shortened form is not rounded a second time.
    if (number.digits.size() > kReliableDigits) {
        number = ExactDigits(value);
        RoundDigits(number, kReliableDigits);
    }
    // Only values so small that their digits stand far behind the point lose some of them.
    if (number.exponent < -4) {
        // Digits that fit into 15 decimals: the exponent -10 leaves 6. At 0 the first digit alone
        // decides between 0.000000000000001 and "0".
        const int count = number.exponent + 1 + kMostDecimals;
        if (count < 0) return "0";
        RoundDigits(number, count);
    }
    return FormatFixedDigits(number);
}

std::string FormatRealPattern(const char* pattern, double value) {
    const char* point = std::strchr(pattern, '.');
    // Only the number of characters behind the point matters, not which they are.
    const int decimals = point ? static_cast<int>(std::strlen(point + 1)) : 0;
    if (std::abs(value) >= 1e17) return FormatReal(value);
    bool vanished = false;
    DecimalDigits number = RoundToDecimals(value, decimals, &vanished);
    // With two decimals 0.004 and -0.004 both give "0.00", while 0.0004 lies further down and
    // gives "0".
    if (vanished && decimals > 0) return "0." + std::string(static_cast<size_t>(decimals), '0');
    // Needed when more decimals are asked for than there are digits, as RoundDigits then trims
    // nothing: 0.5 with 17 decimals would keep its zeros.
    DropTrailingZeros(number);
    return FormatFixedDigits(number);
}

std::string FormatRealDecimals(double value, int decimals) {
    std::string text = FormatFixedDigits(RoundToDecimals(value, decimals));
    if (decimals <= 0) return text;
    size_t point = text.find('.');
    if (point == std::string::npos) {
        point = text.size();
        text += '.';
    }
    // Pads only and never shortens: with three decimals "2.5" becomes "2.500" and "3" becomes
    // "3.000".
    text.resize(std::max(text.size(), point + 1 + static_cast<size_t>(decimals)), '0');
    return text;
}

}  // namespace tavro
