#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

// Amounts of fields that have a number format. Scripts, exports and other programs share them as plain numbers, with a
// point; people, and viewers that run no scripts, write them as the field does.
namespace rireriredor::forms {

// What AFNumber_Format(2, 3, 0, 0, " €", false) or AFPercent_Format(1, 3) asks for.
struct NumberFormat {
    int32_t decimals = 2;  // of the value; per cent show two less
    int32_t style = 0;     // as scripts number them
    std::u16string currency;

    bool HasDecimalComma() const { return style == 2 || style == 3; }
};
std::optional<NumberFormat> NumberFormatIn(const std::string& script);

// What stands in a field with such a format as a plain number that can be read in one way only. A text that is no
// number stays as it is. "12.500" is 12500 where decimals have a comma, unless the page `shows` 12,50: other programs
// keep more decimals than they show.
std::u16string PlainAmount(const NumberFormat& format, const std::u16string& value,
                           const std::function<std::u16string()>& shows);
// What a script has put into such a field, whose numbers are plain, as one that can be read in one way only.
std::u16string UnmistakableAmount(const NumberFormat& format, const std::u16string& plain);

// A plain number as people read it. Any other text stays as it is.
std::u16string WithDecimalSign(const std::u16string& plain, char16_t sign);

}  // namespace rireriredor::forms
