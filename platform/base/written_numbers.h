#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace base {

// A number as people write it, with what stands around it: "CHF 4'835.50", "- 99,00 €", "(7 %)", "600,00 S", "12,-".
// What that means may depend on other numbers: "3+" is a mark at school, and "(7 %)" may be last year's.
struct WrittenNumber {
    enum class Sign { None, Plus, Minus };

    std::u16string digits;          // with what separates them; see ReadDigits
    std::u16string before, behind;  // as they stand there: signs, currencies, marks of footnotes, blanks
    Sign sign = Sign::None;
    bool isSignBehind = false;
    bool isPercent = false;
    bool isInBrackets = false;
    bool isCurrencyInBrackets = false;
    std::u16string currency = {};
    std::u16string side = {};  // "DR", "S": of an account
    std::u16string note = {};  // "*", "¹": what leads to a footnote, or an exponent
};
// Reads a number; nothing unless the text is one and nothing else.
std::optional<WrittenNumber> ParseWrittenNumber(std::u16string_view text);
// The text around a number with the other sign, in front (`isBefore`) or behind it; for one without a sign what it is.
std::u16string WithOtherSign(std::u16string_view around, bool isBefore);

// Digits with one meaning of their separators.
struct DigitsReading {
    std::string whole, decimals;
    size_t groups = 0;       // behind the first: of three digits, or the Indian way of two and at last three
    char16_t separator = 0;  // between them: ".", ",", "'" or " "
};
// Reads digits with this decimal point. Nothing when they can't mean that, and for what only looks like a number:
// "007", or more digits than one keeps.
std::optional<DigitsReading> ReadDigits(std::u16string_view digits, char16_t decimalPoint);

// Whether a unit is a blank of any width that may stand between thousands.
bool IsNumberBlank(char16_t unit);
// A text without such blanks at both ends.
std::u16string_view TrimmedNumber(std::u16string_view text);
// "CHF", "€", "Rs.": a currency and nothing else.
bool IsCurrency(std::u16string_view text);

}  // namespace base
