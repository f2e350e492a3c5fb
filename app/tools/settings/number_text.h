#pragma once

#include <string>
#include <string_view>

// Numbers as the user types them and as the settings hold them, with a decimal point whatever the locale.
namespace rireriredor::tools {

double LeadingNumber(std::u16string_view text);            // 0 for a text that does not begin with one
std::u16string SignificantText(double value, int digits);  // without zeros at its end

}  // namespace rireriredor::tools
