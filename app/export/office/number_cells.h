#pragma once

#include <optional>
#include <string_view>

#include "platform/base/written_numbers.h"

namespace rireriredor::exports {

// A text that is one number and nothing else, as it is written. What it means its column may have to say.
struct NumberCell {
    base::WrittenNumber written;
    std::optional<base::DigitsReading> point, comma;  // by what would stand before its decimals
    char16_t letter = 0;                              // behind a price: "1.19 A"
    bool isLetterClose = false;

    const base::DigitsReading& Any() const { return point ? *point : *comma; }
    // What may part thousands or decimals: in "12.400", "1,250" and "1'459". 0 for others.
    char16_t UnclearSeparator() const;
    bool HasSeparators() const { return Any().groups > 0 || !Any().decimals.empty(); }
    bool IsZero() const;
    bool IsSmall() const;                                                       // whole, and below 1000
    bool IsSum() const { return Any().groups > 0 && !Any().decimals.empty(); }  // "1,250.75"
    // Nobody takes "1.250,00", "$3.50" or "-0.4" for a section, a day or a time.
    bool IsClear() const;
    bool IsPair() const;           // "5,6" may be two notes
    bool MayBeMisprint() const;    // ",299" and "4,2990" of "4,299", or decimals
    bool HasDashForWhole() const;  // "–.90": no francs, or a minus
    bool HasDashForCents() const;  // "28.–", "12,- €"
    bool IsMinus() const { return written.sign == base::WrittenNumber::Sign::Minus && !HasDashForWhole(); }
    bool IsDebit() const;  // by its side of the account
};
std::optional<NumberCell> ParseNumberCell(std::u16string_view text);

// "2024", "31.12.2024", "31.12.", "2023/24", "12/2024"
bool IsDate(std::u16string_view text);

}  // namespace rireriredor::exports
