#include "app/export/office/number_columns.h"

#include <algorithm>
#include <cstdlib>

#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

using base::DigitsReading, base::WrittenNumber;
using Sign = WrittenNumber::Sign;

constexpr std::u16string_view kDashes = u"-\u2010\u2011\u2012\u2013\u2014\u2212", kSeparators = u".,'’";

bool IsOneOf(std::u16string_view set, char16_t unit) {
    return set.find(unit) != std::u16string_view::npos;
}

std::u16string_view Trimmed(std::u16string_view text) {
    while (!text.empty() && base::IsNumberBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && base::IsNumberBlank(text.back())) text.remove_suffix(1);
    return text;
}

bool IsDebit(std::u16string_view side) {
    return side == u"S" || side.starts_with(u'D');
}

// "–.90" and "-,49 €": the dash stands where whole francs and euros would, or is a minus.
bool HasDashForWhole(const WrittenNumber& number) {
    return IsOneOf(u".,", number.digits[0]) && !number.before.empty() && IsOneOf(kDashes, number.before.back());
}

// "28.–" and "12,- €"
bool HasDashForCents(const WrittenNumber& number) {
    return number.behind.size() > 1 && IsOneOf(u".,", number.behind[0]);
}

// "192.168.178.1", "118 76", "31.12.2024", "1."
bool IsCode(std::u16string_view text) {
    text = Trimmed(text);
    if (text.starts_with(u'+')) text.remove_prefix(1);
    const auto isPart = [](char16_t unit) {
        return base::IsDigit(unit) || IsOneOf(kSeparators, unit) || base::IsNumberBlank(unit);
    };
    return std::ranges::any_of(text, base::IsDigit) && std::ranges::all_of(text, isPart) &&
           !std::ranges::all_of(text, base::IsDigit);
}

// "00123"
bool HasZeroInFront(std::u16string_view text) {
    return text.size() > 1 && text[0] == u'0' && std::ranges::all_of(text, base::IsDigit);
}

// "18-64"
bool IsRange(std::u16string_view text) {
    const size_t dash = text.find_first_of(kDashes, text.find_first_of(u"0123456789"));
    return dash != text.npos && text.find_first_of(u"0123456789", dash) != text.npos &&
           std::ranges::none_of(text, base::IsLetter);
}

// "Do 19.12", where "Fr 20.12" is a day, too
bool HasWordBefore(std::u16string_view text) {
    const size_t blank = text.find(u' ');
    return blank != text.npos && std::ranges::all_of(text.substr(0, blank), base::IsLetter) &&
           base::ParseWrittenNumber(text.substr(blank));
}

// Receipts have a letter for the tax behind each price, such as "1.19 A". How long the price is; 0 for other texts.
size_t LengthOfTaxedPrice(std::u16string_view text) {
    constexpr size_t kCents = 3;
    if (text.empty() || text.back() < u'A' || text.back() > u'Z') return 0;
    const size_t length = Trimmed(text.substr(0, text.size() - 1)).size();
    const bool hasCents = length > kCents && IsOneOf(u".,", text[length - kCents]) &&
                          std::ranges::all_of(text.substr(length - kCents + 1, kCents - 1), base::IsDigit);
    return hasCents ? length : 0;
}

// What parts thousands in the countries that have this currency, if it has cents; 0 where they differ.
char16_t ThousandsOfCurrency(std::u16string_view currency) {
    constexpr std::u16string_view kWithPoint[] = {u"€", u"EUR", u"Euro", u"R$", u"BRL", u"DM", u"DKK", u"₺", u"TRY"};
    constexpr std::u16string_view kWithComma[] = {u"$", u"US$", u"USD", u"£", u"GBP", u"₹", u"INR", u"A$", u"AUD"};
    if (std::ranges::count(kWithPoint, currency)) return u'.';
    if (std::ranges::count(kWithComma, currency)) return u',';
    return currency == u"CHF" ? u'\'' : u'\0';
}

}  // namespace

// ---- A number by itself

std::optional<NumberCell> ParseNumberCell(std::u16string_view text) {
    text = Trimmed(text);
    NumberCell cell;
    std::optional<WrittenNumber> number = base::ParseWrittenNumber(text);
    if (const size_t length = number ? 0 : LengthOfTaxedPrice(text)) {
        number = base::ParseWrittenNumber(text.substr(0, length));
        cell.letter = text.back();
        cell.isLetterClose = length + 1 == text.size();
        if (number) number->behind += text.substr(length);
    }
    if (!number) return {};
    cell.point = base::ReadDigits(number->digits, u'.');
    cell.comma = base::ReadDigits(number->digits, u',');
    if (!cell.point && !cell.comma) return {};
    cell.written = std::move(*number);
    return cell;
}

char16_t NumberCell::UnclearSeparator() const {
    if (point && comma && point->decimals != comma->decimals) return point->decimals.empty() ? u',' : u'.';
    return Any().groups == 1 && Any().decimals.empty() && IsOneOf(u" '", Any().separator) ? Any().separator : u'\0';
}

bool NumberCell::HasSeparators() const {
    return Any().groups > 0 || !Any().decimals.empty();
}

bool NumberCell::IsZero() const {
    return Any().whole.find_first_not_of('0') == std::string::npos &&
           Any().decimals.find_first_not_of('0') == std::string::npos;
}

bool NumberCell::IsClear() const {
    constexpr size_t kHundreds = 3;
    if (UnclearSeparator()) return false;
    if (Any().decimals.empty()) return Any().groups > 0;
    const bool startsWithZero = Any().whole.empty() || Any().whole == "0";
    return !point || Any().groups > 0 || startsWithZero || Any().whole.size() >= kHundreds || written.isPercent ||
           written.sign != Sign::None || !written.currency.empty();
}

bool NumberCell::IsPair() const {
    constexpr int kNear = 5;
    if (point || !written.before.empty() || !written.behind.empty() || comma->decimals[0] == '0') return false;
    const int distance = std::atoi(comma->decimals.c_str()) - std::atoi(comma->whole.c_str());
    return comma->whole != "0" && distance > 0 && distance <= kNear;
}

// ---- Points and commas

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

// ---- A column

void NumberColumn::Add(std::u16string_view text, bool isInTable) {
    if (const std::optional<NumberCell> cell = ParseNumberCell(text)) return AddNumber(*cell, isInTable);
    hasCodes_ |= IsCode(text);
    zerosInFront_ += HasZeroInFront(Trimmed(text));
    hasRanges_ |= IsRange(text);
    hasWordsBefore_ |= HasWordBefore(Trimmed(text));
}

void NumberColumn::AddNumber(const NumberCell& cell, bool isInTable) {
    constexpr size_t kHundreds = 3;
    const WrittenNumber& written = cell.written;
    const DigitsReading& reading = cell.Any();
    const bool isMinus = written.sign == Sign::Minus && !HasDashForWhole(written);
    ++numbers_;
    amounts_ += !cell.IsZero();
    notes_ += !written.note.empty();
    inBrackets_ += written.isInBrackets;
    if (reading.groups > 0 && !reading.decimals.empty())
        (written.isInBrackets ? hasSumsInBrackets_ : hasPlainSums_) = true;
    minuses_ += isMinus || (!written.side.empty() && IsDebit(written.side));
    if (written.isSignBehind) {
        ++signsBehind_;
        hasSumWithMinusBehind_ |= isMinus && (cell.HasSeparators() || reading.whole.size() >= kHundreds);
    }
    if (!written.side.empty() && !cell.IsZero()) {
        ++sides_;
        debits_ += IsDebit(written.side);
    }
    if (cell.letter) {
        closeLetters_ += cell.isLetterClose;
        letters_ |= 1U << (cell.letter - u'A');
    }
    hasCurrency_ |= !written.currency.empty();
    hasDashForCents_ |= HasDashForCents(written);
    hasBareDecimals_ |= reading.whole.empty() && !HasDashForWhole(written);
    AddToNames(cell);

    if (const char16_t separator = cell.UnclearSeparator()) {
        unclear_.AddThousands(separator);
        AddToSums(cell, separator);
    } else if (cell.HasSeparators()) {
        clear_.AddClear(cell);
        // Where numbers have decimals, two of them don't share a cell.
        if (!reading.decimals.empty()) clear_.blank = clear_.apostrophe = true;
        if (cell.IsClear()) forOthers_.AddClear(cell);
    } else if (isInTable && !cell.IsZero() && !written.isPercent) {
        const int whole = reading.whole.size() <= kHundreds ? std::atoi(reading.whole.c_str()) : 0;
        mostWhole_ = std::max(mostWhole_, whole);
    }
}

void NumberColumn::AddToNames(const NumberCell& cell) {
    const WrittenNumber& written = cell.written;
    const bool areGrouped = cell.Any().groups > 1 && cell.Any().decimals.empty() && cell.Any().separator != u',';
    if (!areGrouped || !written.currency.empty()) return;
    hasPhones_ |= written.sign == Sign::Plus;
    if (written.sign != Sign::None || written.isInBrackets) return;
    const size_t digits = cell.Any().whole.size();
    if (inGroups_++ == 0) digits_ = digits;
    if (digits_ != digits) digits_ = 0;
}

void NumberColumn::AddToSums(const NumberCell& cell, char16_t separator) {
    const std::u16string& currency = cell.written.currency;
    if (currency_.empty()) currency_ = currency;
    areSums_ = areSums_ && currency == currency_ && separator == ThousandsOfCurrency(currency);
    const DigitsReading& thousands = separator == u'.' ? *cell.comma : *cell.point;
    const int64_t sum = std::atoll(thousands.whole.c_str());
    hasTotal_ |= sum == total_ && most_ < total_;
    total_ += sum;
    least_ = most_ == 0 ? sum : std::min(least_, sum);
    most_ = std::max(most_, sum);
}

bool NumberColumn::IsOnlyNumber(const NumberCell& cell) const {
    const std::u16string& currency = cell.written.currency;
    const bool mayBeFriday = hasWordsBefore_ && currency == u"Fr";
    return currency != u"¢" && !mayBeFriday && IsNote(cell) && IsTax(cell) && IsSide(cell);
}

// Where all numbers have raised figures, these are cents or exponents.
bool NumberColumn::IsNote(const NumberCell& cell) const {
    constexpr size_t kCents = 2;
    const std::u16string& note = cell.written.note;
    if (note.empty()) return true;
    const bool mayBeCents = note.size() >= kCents && note[0] != u'*' && !note.ends_with(u')') && !cell.HasSeparators();
    return 2 * notes_ < numbers_ && !mayBeCents && cell.written.digits != u"10";
}

// "10.25A" above "10.25B" are names, and "1.50 K" are thousands. In Italian "A" and "D" tell credit from debit.
bool NumberColumn::IsTax(const NumberCell& cell) const {
    constexpr uint32_t kA = 1, kAAndD = 0b1001, kBeyondE = ~0b11111U;
    const bool areTaxes = (letters_ & kA) && !(letters_ & kBeyondE) && letters_ != kAAndD;
    return !cell.letter || (areTaxes && closeLetters_ < numbers_);
}

// On the bill of a credit card only some have "CR", which says the opposite of the others there. All may have it, and
// be ten millions of rupees each.
bool NumberColumn::IsSide(const NumberCell& cell) const {
    const std::u16string& side = cell.written.side;
    if (side.empty()) return true;
    if (side == u"OD" || cell.written.sign != Sign::None || sides_ < amounts_) return false;
    if (side == u"S") return debits_ < sides_;
    return side == u"H" || debits_ > 0 || (hasPlainSums_ && !hasCurrency_);
}

bool NumberColumn::IsName(const NumberCell& cell) const {
    if (inGroups_ == numbers_ && digits_ > 0) return true;
    const WrittenNumber& written = cell.written;
    const bool isAmount = written.isPercent || !written.currency.empty() || written.sign == Sign::Minus ||
                          written.isInBrackets || (cell.Any().groups > 0 && !cell.Any().decimals.empty());
    return !isAmount && (cell.HasSeparators() ? hasCodes_ || (hasPhones_ && minuses_ == 0) : zerosInFront_ > 1);
}

std::optional<Sign> NumberColumn::SignOf(const NumberCell& cell) const {
    const WrittenNumber& written = cell.written;
    if (!written.side.empty()) return IsDebit(written.side) ? Sign::Minus : Sign::Plus;
    if (HasDashForWhole(written)) return SignOfDashedWhole(cell);
    if (!written.isSignBehind) return written.sign;
    // "2-" is a mark at school, "18-" an age, and "500+" may be that and more.
    const bool isSure = written.sign == Sign::Minus
                            ? hasSumWithMinusBehind_
                            : (hasSumWithMinusBehind_ || hasPlainSums_) && signsBehind_ >= amounts_;
    return isSure && !hasRanges_ ? std::optional(written.sign) : std::nullopt;
}

// "-.25" is a minus where others are written as ".40", and no price.
std::optional<Sign> NumberColumn::SignOfDashedWhole(const NumberCell& cell) const {
    constexpr size_t kCents = 2;
    if (hasBareDecimals_) return Sign::Minus;
    const std::u16string& currency = cell.written.currency;
    const bool isPrice = hasDashForCents_ || (!currency.empty() && currency.back() != u'$' && currency != u"£");
    return isPrice && minuses_ == 0 && cell.Any().decimals.size() == kCents ? std::optional(Sign::None) : std::nullopt;
}

SeparatorProof NumberColumn::ByClearNumbers() const {
    return ProvesSeparators() ? clear_ : SeparatorProof();
}

SeparatorProof NumberColumn::ForOtherColumns() const {
    return ProvesSeparators() ? forOthers_ : SeparatorProof();
}

SeparatorProof NumberColumn::ByWholeNumbers() const {
    // "$8" for washing the car says nothing about "$3.459" for its petrol.
    constexpr int64_t kTenThousand = 10'000, kHundred = 100;
    const char16_t thousands = ThousandsOfCurrency(currency_);
    const bool arePetrol = most_ < kTenThousand && mostWhole_ < kHundred && thousands && !areSums_;
    return ProvesSeparators() && mostWhole_ > 0 && !arePetrol ? unclear_ : SeparatorProof();
}

// Prices have three decimals where one pays for many pieces, or where they change all the time. These are small, or
// close to each other, and nobody adds them up.
SeparatorProof NumberColumn::BySums() const {
    constexpr int64_t kTenThousand = 10'000;
    const bool areSums = areSums_ && most_ >= kTenThousand && (hasTotal_ || most_ >= 10 * least_);
    return ProvesSeparators() && areSums ? unclear_ : SeparatorProof();
}

}  // namespace rireriredor::exports
