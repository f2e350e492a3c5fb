#include "app/export/office/column_separators.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

// What parts thousands in the countries that have this currency, if it has cents; 0 where they differ.
char16_t ThousandsOfCurrency(std::u16string_view currency) {
    constexpr std::u16string_view kWithPoint[] = {u"€", u"EUR", u"Euro", u"R$", u"BRL", u"DM", u"DKK", u"₺", u"TRY"};
    constexpr std::u16string_view kWithComma[] = {u"$", u"US$", u"USD", u"£", u"GBP", u"₹", u"INR", u"A$", u"AUD"};
    if (std::ranges::count(kWithPoint, currency)) return u'.';
    if (std::ranges::count(kWithComma, currency)) return u',';
    return currency == u"CHF" ? u'\'' : u'\0';
}

}  // namespace

SeparatorProof::Meaning SeparatorProof::Of(char16_t separator) const {
    if (separator == u' ') return blank ? Meaning::Thousands : Meaning::Open;
    if (separator == u'\'') return apostrophe ? Meaning::Thousands : Meaning::Open;
    if (point && comma) return Meaning::Contradictory;
    if (!point && !comma && !pair) return Meaning::Open;
    return point == (separator == u'.') ? Meaning::Decimals : Meaning::Thousands;
}

void SeparatorProof::Add(const SeparatorProof& other) {
    point |= other.point;
    comma |= other.comma;
    pair |= other.pair;
    blank |= other.blank;
    apostrophe |= other.apostrophe;
}

void SeparatorProof::AddThousands(char16_t separator) {
    (separator == u'.' ? comma : separator == u',' ? point : separator == u' ' ? blank : apostrophe) = true;
}

void SeparatorProof::AddClear(const NumberCell& number) {
    if (number.Any().groups > 0) AddThousands(number.Any().separator);
    if (!number.Any().decimals.empty()) (number.point ? point : number.IsPair() ? pair : comma) = true;
}

void ColumnSeparators::Add(const NumberCell& cell, bool isInTable) {
    constexpr size_t kHundreds = 3;
    if (const char16_t separator = cell.UnclearSeparator()) {
        AddUnclear(cell, separator);
    } else if (cell.HasSeparators()) {
        clear_.AddClear(cell);
        // Where numbers have decimals, two of them don't share a cell.
        if (!cell.Any().decimals.empty()) clear_.blank = clear_.apostrophe = true;
        if (cell.IsClear()) others_.AddClear(cell);
    } else if (isInTable && !cell.written.isPercent && cell.Any().whole.size() <= kHundreds) {
        mostWhole_ = std::max(mostWhole_, std::atoi(cell.Any().whole.c_str()));
    }
}

void ColumnSeparators::AddUnclear(const NumberCell& cell, char16_t separator) {
    const std::u16string& currency = cell.written.currency;
    if (currency_.empty()) currency_ = currency;
    areSums_ = areSums_ && currency == currency_ && separator == ThousandsOfCurrency(currency);
    thousands_.AddThousands(separator);
    const int64_t sum = std::atoll((separator == u'.' ? cell.comma : cell.point)->whole.c_str());
    hasTotal_ |= sum == total_ && most_ < total_;
    total_ += sum;
    least_ = most_ == 0 ? sum : std::min(least_, sum);
    most_ = std::max(most_, sum);
}

SeparatorProof ColumnSeparators::ByWholeNumbers() const {
    // "$8" for washing the car says nothing about "$3.459" for its petrol.
    constexpr int64_t kTenThousand = 10'000, kHundred = 100;
    const bool arePetrol = !areSums_ && ThousandsOfCurrency(currency_) && most_ < kTenThousand && mostWhole_ < kHundred;
    return mostWhole_ > 0 && !arePetrol ? thousands_ : SeparatorProof();
}

// Prices have three decimals where one pays for many pieces, or where they change all the time. These are small, or
// close to each other, and nobody adds them up.
SeparatorProof ColumnSeparators::BySums() const {
    constexpr int64_t kTenThousand = 10'000;
    const bool areSums = areSums_ && most_ >= kTenThousand && (hasTotal_ || most_ >= 10 * least_);
    return areSums ? thousands_ : SeparatorProof();
}

}  // namespace rireriredor::exports
