/*
 * Converts between numbers and their text without regard to the locale.
 */
#include "app/tools/settings/number_text.h"

#include <charconv>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::tools {

double LeadingNumber(std::u16string_view text) {
    std::string number = base::EncodeUtf8(text);
    // std::from_chars accepts neither blanks nor a plus in front. Where it fails, value stays 0.
    number.erase(0, number.find_first_not_of(" \t\r\n+"));
    double value = 0;
    std::from_chars(number.data(), number.data() + number.size(), value);
    // Texts such as "inf" and "nan" do parse.
    return std::isfinite(value) ? value : 0;
}

std::u16string SignificantText(double value, int digits) {
    char text[32];
    const char* end = std::to_chars(text, text + sizeof text, value, std::chars_format::general, digits).ptr;
    return base::DecodeUtf8({text, static_cast<size_t>(end - text)});
}

}  // namespace rireriredor::tools
