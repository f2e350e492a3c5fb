/*
 * Decides whether a text is exactly one number, and what its way of writing leaves open.
 * ParseNumberCell keeps up to two readings of the same digits, one with a point before the
 * decimals and one with a comma, and returns nothing unless at least one of them holds. The other
 * methods count on that: Any() falls back to the comma reading without a check, so a cell with
 * neither must not be asked.
 */
#include "app/export/office/number_cells.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

using base::WrittenNumber;

bool IsOneOf(std::u16string_view set, char16_t unit) {
    return set.find(unit) != std::u16string_view::npos;
}

// Receipts have a letter for the tax behind each price, such as "1.19 A". How long the price is; 0 for other texts.
size_t LengthOfTaxedPrice(std::u16string_view text) {
    constexpr size_t kCents = 3;
    if (text.empty() || text.back() < u'A' || text.back() > u'Z') return 0;
    // The length is used as an index into text, so the front must be trimmed already, as
    // ParseNumberCell sees to. For "1.19 A" it is 4: text[1] is the point, and "19" are the cents.
    const size_t length = base::TrimmedNumber(text.substr(0, text.size() - 1)).size();
    const bool hasCents = length > kCents && IsOneOf(u".,", text[length - kCents]) &&
                          std::ranges::all_of(text.substr(length - kCents + 1, kCents - 1), base::IsDigit);
    return hasCents ? length : 0;
}

}  // namespace

std::optional<NumberCell> ParseNumberCell(std::u16string_view text) {
    text = base::TrimmedNumber(text);
    NumberCell cell;
    std::optional<WrittenNumber> number = base::ParseWrittenNumber(text);
    // The letter is only tried where the whole text is no number by itself.
    if (const size_t length = number ? 0 : LengthOfTaxedPrice(text)) {
        number = base::ParseWrittenNumber(text.substr(0, length));
        cell.letter = text.back();
        // "1.19A" has 5 units and a price of 4, so the letter is close; "1.19 A" has 6.
        cell.isLetterClose = length + 1 == text.size();
        if (number) number->behind += text.substr(length);
    }
    if (!number) return {};
    cell.point = base::ReadDigits(number->digits, u'.');
    cell.comma = base::ReadDigits(number->digits, u',');
    if (!cell.point && !cell.comma) return {};
    cell.written = std::move(*number);
    // The mark before the dash parts the decimals, so the reading by the other mark falls away:
    // "1.250,-" keeps only the comma reading. If that one had failed, no number is left.
    if (cell.HasDashForCents()) {
        (cell.written.behind[0] == u',' ? cell.point : cell.comma).reset();
        if (!cell.point && !cell.comma) return {};
    }
    return cell;
}

// Takes the text apart from the front. "31.12.2024" has a year; "31.12." has two parts and ends in
// a point; "1.2.34" has three parts with more than one digit in the last. "12.5" and "1.2.3" meet
// none of these, nor does an empty text.
bool IsDate(std::u16string_view text) {
    constexpr size_t kMostParts = 3;
    const bool isCutOff = text.ends_with(u'.');
    size_t parts = 0, years = 0, last = 0;
    while (!text.empty()) {
        const size_t length = std::min(text.find_first_not_of(u"0123456789"), text.size());
        const bool isYear = length == 4 && (text.starts_with(u"19") || text.starts_with(u"20"));
        const bool isPart = isYear || length == 1 || length == 2;
        if (!isPart || (length < text.size() && !std::ranges::count(u"./-", text[length]))) return false;
        ++parts;
        last = length;
        years += isYear;
        text.remove_prefix(std::min(length + 1, text.size()));
    }
    return parts <= kMostParts && (years > 0 || (parts == kMostParts && last > 1) || (parts > 1 && isCutOff));
}

char16_t NumberCell::UnclearSeparator() const {
    // For "1,250" the point reading has no decimals and the comma reading has "250", so the comma
    // is unclear. "1250" reads alike both ways.
    if (point && comma && point->decimals != comma->decimals) return point->decimals.empty() ? u',' : u'.';
    const bool isUnclear = Any().groups == 1 && Any().separator == u'\'' && Any().decimals.empty();
    return isUnclear && !HasDashForCents() ? u'\'' : u'\0';
}

bool NumberCell::IsSmall() const {
    constexpr size_t kHundreds = 3;
    return Any().decimals.empty() && Any().whole.size() <= kHundreds;
}

bool NumberCell::IsZero() const {
    return Any().whole.find_first_not_of('0') == std::string::npos &&
           Any().decimals.find_first_not_of('0') == std::string::npos;
}

bool NumberCell::IsClear() const {
    constexpr size_t kHundreds = 3;
    if (UnclearSeparator()) return false;
    // A whole number needs groups to be clear: "1,250,000" is, "12" is not. With decimals, "12.5"
    // stays open, but "120.5" and "3,5" do not.
    if (Any().decimals.empty()) return Any().groups > 0;
    const bool startsWithZero = Any().whole.empty() || Any().whole == "0";
    return !point || Any().groups > 0 || startsWithZero || Any().whole.size() >= kHundreds || written.isPercent ||
           written.sign != WrittenNumber::Sign::None || !written.currency.empty();
}

bool NumberCell::IsPair() const {
    constexpr int kNear = 5;
    // Without a point reading there must be a comma reading, so comma can be used from here on.
    // "5,6" is 1 apart and a pair, "5,12" is 7 apart and none.
    if (point || !written.before.empty() || !written.behind.empty() || comma->decimals[0] == '0') return false;
    const int distance = std::atoi(comma->decimals.c_str()) - std::atoi(comma->whole.c_str());
    return comma->whole != "0" && distance > 0 && distance <= kNear;
}

bool NumberCell::MayBeMisprint() const {
    constexpr size_t kThousand = 3;
    // Digits before the separator raise the limit from 3 decimals to 4: ",299" and "4,2990" reach
    // it, "4,299" does not.
    return Any().groups == 0 && Any().whole != "0" && Any().decimals.size() >= kThousand + !Any().whole.empty();
}

bool NumberCell::HasDashForWhole() const {
    constexpr std::u16string_view kDashes = u"-\u2010\u2011\u2012\u2013\u2014\u2212";
    // In "-0.90" the digits start with "0", so its dash remains a minus.
    return IsOneOf(u".,", written.digits[0]) && !written.before.empty() && IsOneOf(kDashes, written.before.back());
}

bool NumberCell::HasDashForCents() const {
    return written.behind.size() > 1 && IsOneOf(u".,", written.behind[0]);
}

bool NumberCell::IsDebit() const {
    return written.side == u"S" || written.side.starts_with(u'D');
}

}  // namespace rireriredor::exports
