/*
 * Judges words by their writing alone: amounts, dashes that mean nothing, signs around digits,
 * years and numbers with cents.
 */
#include "engine/content/reading/amounts.h"

#include <optional>

#include "platform/base/text.h"
#include "platform/base/written_numbers.h"

namespace tavro {

using base::IsDigit;

bool IsAmount(std::u16string_view text) {
    if (const std::optional<base::WrittenNumber> number = base::ParseWrittenNumber(text)) {
        // Either sign may be the decimal one, so the digits need to make sense in just one of the
        // two readings.
        return base::ReadDigits(number->digits, u'.') || base::ReadDigits(number->digits, u',');
    }
    return IsNil(text);
}

bool IsNil(std::u16string_view text) {
    const size_t dash = text.find_first_of(u"-\u2010\u2011\u2012\u2013\u2014\u2212");
    if (dash == text.npos || text.find_first_not_of(u" \u00A0", dash + 1) != text.npos) return false;
    const size_t last = text.substr(0, dash).find_last_not_of(u" \u00A0");
    // In "$ -" the text before the dash is "$", a currency; in "5 -" it is "5", which is none.
    return last == text.npos || base::IsCurrency(text.substr(0, last + 1));
}

bool AreSignsOfNumber(std::u16string_view text) {
    constexpr std::u16string_view kBrackets = u"()", kMinuses = u"-\u2010\u2011\u2012\u2013\u2212";
    // The first and last minus are the same when there is one, and both npos when there is none.
    if (text.find_first_of(kMinuses) != text.find_last_of(kMinuses)) return false;
    std::u16string currency;
    for (const char16_t unit : text) {
        if (kBrackets.find(unit) == kBrackets.npos && kMinuses.find(unit) == kMinuses.npos &&
            !base::IsNumberBlank(unit))
            currency += unit;
    }
    return !base::TrimmedNumber(text).empty() && (currency.empty() || base::IsCurrency(currency));
}

bool IsYear(std::u16string_view text) {
    return text.size() == 4 && (text.starts_with(u"19") || text.starts_with(u"20")) &&
           std::ranges::all_of(text, IsDigit);
}

bool HasCents(std::u16string_view text) {
    const size_t length = text.find_last_of(u"0123456789") + 1;
    // Without digits `length` is 0, as npos + 1 wraps around. "£7.50" gives 5: digits at 3 and 1,
    // the point at 2. One more unit may follow, as in "7.50%".
    return length > 3 && length + 1 >= text.size() && IsDigit(text[length - 2]) && IsDigit(text[length - 4]) &&
           (text[length - 3] == u'.' || text[length - 3] == u',');
}

}  // namespace tavro
