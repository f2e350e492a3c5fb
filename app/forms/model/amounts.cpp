/*
 * Reads the number format out of a field's script and turns amounts into plain numbers with a
 * point, and back into what people read. NumberFormatIn takes the format from the text of the call
 * and doesn't run it. PlainAmount and UnmistakableAmount use it to find numbers whose point could
 * also stand between thousands, and give these a fourth decimal, which WithDecimalSign takes off
 * again. Nothing is kept between calls.
 */
#include "app/forms/model/amounts.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <vector>

#include "app/forms/model/json.h"
#include "engine/api/written_amounts.h"
#include "platform/base/text.h"

namespace rireriredor::forms {
namespace {

constexpr std::u16string_view kDigits = u"0123456789";

// What stands between the brackets of a call, each with its quotes.
std::vector<std::string> ArgumentsOf(std::string_view script, size_t bracket) {
    // One empty argument is there from the start, so a call without arguments gives a list of one.
    // A comma or bracket within quotes belongs to its argument.
    std::vector<std::string> arguments(1);
    char quote = 0;
    for (size_t i = bracket + 1; i < script.size(); ++i) {
        const char c = script[i];
        if (quote) {
            if (c == quote) quote = 0;
            // Adds the backslash here and the character after it below, unseen by the test for the
            // closing quote.
            if (c == '\\' && i + 1 < script.size()) arguments.back() += script[i++];
        } else if (c == '"' || c == '\'') {
            quote = c;
        } else if (c == ')') {
            break;
        } else if (c == ',') {
            arguments.emplace_back();
            continue;
        } else if (c <= ' ') {
            continue;
        }
        arguments.back() += script[i];
    }
    return arguments;
}

std::optional<int32_t> NumberOf(const std::vector<std::string>& arguments, size_t index) {
    int32_t number = 0;
    if (index >= arguments.size()) return {};
    const std::string& text = arguments[index];
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // The whole argument has to be a number: "2" gives 2, while "2.5" and "2x" give none.
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

std::u16string TextOf(std::string literal) {
    if (literal.size() < 2 || (literal.front() != '"' && literal.front() != '\'')) return {};
    // The JSON reader wants double quotes; it then resolves the escapes of the literal.
    literal.front() = literal.back() = '"';
    const std::optional<JsonRows> rows = ParseJsonRows(base::DecodeUtf8("[[" + literal + "]]"));
    return rows && !rows->front().empty() ? rows->front().front() : u"";
}

// The parts are views into the parsed text, which has to outlive them. A minus is left out.
struct PlainNumber {
    std::u16string_view whole, decimals;
    bool hasPoint = false;
};
std::optional<PlainNumber> ParsePlainNumber(std::u16string_view text) {
    if (text.starts_with(u'-')) text.remove_prefix(1);
    const size_t point = text.find(u'.');
    const PlainNumber number{text.substr(0, point), point == text.npos ? u"" : text.substr(point + 1),
                             point != text.npos};
    const bool areDigits =
        number.whole.find_first_not_of(kDigits) == text.npos && number.decimals.find_first_not_of(kDigits) == text.npos;
    // At least one digit is needed: "." has one character, no more than its point, and fails,
    // while "12." and ".5" pass.
    return areDigits && text.size() > number.hasPoint ? std::optional(number) : std::nullopt;
}

// Whether the point of a plain number may as well stand between thousands.
bool LooksGrouped(std::u16string_view text) {
    const std::optional<PlainNumber> number = ParsePlainNumber(text);
    // "12.500" passes; "0.500", "1234.500" and "12.50" don't.
    return number && number->decimals.size() == 3 && !number->whole.empty() && number->whole.size() <= 3 &&
           number->whole.front() != u'0';
}

bool IsMistakable(const NumberFormat& format, std::u16string_view plain) {
    return format.HasDecimalComma() && format.decimals < 3 && LooksGrouped(plain);
}

// Gives 0 for a text that doesn't start with a number.
double ValueOf(const std::u16string& plain) {
    const std::string text = base::EncodeUtf8(plain);
    double value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

}  // namespace

std::optional<NumberFormat> NumberFormatIn(const std::string& script) {
    constexpr int32_t kMostDecimals = 20, kLastStyle = 4;
    constexpr size_t kCurrency = 4;
    for (const std::string_view function : {"AFNumber_", "AFPercent_"}) {
        const size_t call = script.find(function), bracket = call == script.npos ? call : script.find('(', call);
        if (bracket == script.npos) continue;
        const bool isPercent = function == "AFPercent_";
        const std::vector<std::string> arguments = ArgumentsOf(script, bracket);
        const std::optional<int32_t> style = NumberOf(arguments, 1);
        // Without a usable style the other function gets its turn.
        if (!style || *style < 0 || *style > kLastStyle) continue;
        NumberFormat format;
        format.style = *style;
        format.decimals = std::clamp(NumberOf(arguments, 0).value_or(format.decimals), 0, kMostDecimals);
        // A value of 0.1234 shows as 12.34 per cent, so AFPercent_Format(1, 3) keeps 3 decimals.
        if (isPercent) format.decimals += 2;
        if (!isPercent && arguments.size() > kCurrency) format.currency = TextOf(arguments[kCurrency]);
        return format;
    }
    return {};
}

std::u16string PlainAmount(const NumberFormat& format, const std::u16string& value,
                           const std::function<std::u16string()>& shows) {
    const auto read = [&](const std::u16string& text) {
        return tavro::pdfReadAmount(text.c_str(), format.style, format.currency.c_str());
    };
    // From here on a value is either no plain number or a mistakable one; `shows` is asked for the
    // latter alone.
    if (value.empty() || (ParsePlainNumber(value) && !IsMistakable(format, value))) return value;
    std::u16string plain = read(value);
    if (plain.empty() || !IsMistakable(format, value)) {
        return plain.empty() ? value : UnmistakableAmount(format, plain);
    }
    const std::u16string shown = read(shows());
    // Slightly over half a unit of the last decimal, to leave room for inexact doubles. With two
    // decimals it is 0.0051: 12.500 shown as 12,50 differs by 0 and becomes 12.5000, but shown as
    // 12.500 it reads as 12500 and is taken as that.
    const double roundedAtMost = 0.51 * std::pow(10, -format.decimals);
    // Red digits are negative without a minus.
    const double difference = std::abs(ValueOf(shown)) - std::abs(ValueOf(value));
    const bool isPlain = !shown.empty() && std::abs(difference) <= roundedAtMost;
    return isPlain ? UnmistakableAmount(format, value) : plain;
}

// A fourth decimal says that the point stands between no thousands.
std::u16string UnmistakableAmount(const NumberFormat& format, const std::u16string& plain) {
    return IsMistakable(format, plain) ? plain + u'0' : plain;
}

std::u16string WithDecimalSign(const std::u16string& plain, char16_t sign) {
    std::u16string text = plain;
    if (!ParsePlainNumber(text)) return text;
    // Takes the marking zero off before the point is replaced, as LooksGrouped knows no other
    // sign: 12.5000 becomes 12,500, while 12.50 keeps its zero.
    if (text.ends_with(u'0') && LooksGrouped(std::u16string_view(text).substr(0, text.size() - 1))) text.pop_back();
    std::ranges::replace(text, u'.', sign);
    return text;
}

}  // namespace rireriredor::forms
