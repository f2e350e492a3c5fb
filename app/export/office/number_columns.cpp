/*
 * Gathers what all cells of a column show, and judges single numbers by it. NumberColumn::Add
 * parses each text: numbers go to the marks, signs, names and separators, other texts only to the
 * signs and names. The answers compare a cell with counts and flags of the whole column, so they
 * are complete only after the last Add. Codes that are sure on one page can be joined in a
 * ListCodes and handed to a column with SetCodes, where they count for ColumnNames::Has.
 */
#include "app/export/office/number_columns.h"

#include <algorithm>
#include <string>

#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

using base::WrittenNumber;

constexpr std::u16string_view kDashes = u"-\u2010\u2011\u2012\u2013\u2014\u2212", kSeparators = u".,'’";

bool IsOneOf(std::u16string_view set, char16_t unit) {
    return set.find(unit) != std::u16string_view::npos;
}

// "192.168.178.1", "118 76", "31.12.2024", "1."
bool IsCode(std::u16string_view text) {
    if (text.starts_with(u'+')) text.remove_prefix(1);
    const auto isPart = [](char16_t unit) {
        return base::IsDigit(unit) || IsOneOf(kSeparators, unit) || base::IsNumberBlank(unit);
    };
    // Digits alone are no code, nor is a text without any digit. Dates pass, and AddText sorts
    // them out where it counts codes.
    return std::ranges::any_of(text, base::IsDigit) && std::ranges::all_of(text, isPart) &&
           !std::ranges::all_of(text, base::IsDigit);
}

// "00123"
bool HasZeroInFront(std::u16string_view text) {
    return text.size() > 1 && text[0] == u'0' && std::ranges::all_of(text, base::IsDigit);
}

// "18-64"
bool IsRange(std::u16string_view text) {
    // The search for a dash starts at the first digit, so the minus of "-5" doesn't count. Without
    // a digit the start is npos, and nothing is found.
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

// "2.10" beside "2.9": sections or versions, which count on
bool IsTenthBeside(const base::DigitsReading& number, const base::DigitsReading& other) {
    // "2.10" beside "2.9" fits, but not beside "2.0" or "3.9".
    return number.decimals == "10" && other.decimals.size() == 1 && other.decimals != "0" &&
           number.whole == other.whole;
}

}  // namespace

// ---- What stands behind the digits

void ColumnMarks::Add(const NumberCell& cell) {
    // Zeros are left out of amounts_ and sides_ alike, so a "0.00" without a side doesn't upset
    // their comparison in IsSide.
    ++numbers_;
    amounts_ += !cell.IsZero();
    notes_ += !cell.written.note.empty();
    if (cell.letter) {
        closeLetters_ += cell.isLetterClose;
        // ParseNumberCell only sets letters from "A" to "Z", so the shift is at most 25 and fits
        // into the 32 bits.
        letters_ |= 1U << (cell.letter - u'A');
    }
    if (!cell.written.side.empty() && !cell.IsZero()) {
        ++sides_;
        debits_ += cell.IsDebit();
    }
}

// Whether raised figures are notes. Where all numbers have some, they are cents or exponents. Stars are neither, but
// "4*" is a hotel's class.
bool ColumnMarks::IsNote(const NumberCell& cell) const {
    constexpr size_t kCents = 2;
    const std::u16string& note = cell.written.note;
    const bool areStars = note.find_first_not_of(u'*') == note.npos;
    // True means that the note leaves no doubt, which holds for no note at all. Stars behind "12"
    // or "1.50" are sure, too, while "4*" has to pass the test of the whole column below.
    if (note.empty() || (areStars && (cell.HasSeparators() || cell.Any().whole.size() > 1))) return true;
    // A raised "50" behind "12" may be cents. Behind "12.30" it can't be, as that has its
    // decimals.
    const bool mayBeCents = note.size() >= kCents && note[0] != u'*' && !note.ends_with(u')') && !cell.HasSeparators();
    return 2 * notes_ < numbers_ && !mayBeCents && cell.written.digits != u"10";
}

// "10.25A" above "10.25B" are names, and "1.50 K" are thousands. In Italian "A" and "D" tell credit from debit.
bool ColumnMarks::IsTax(const NumberCell& cell) const {
    constexpr uint32_t kA = 1, kAAndD = 0b1001, kBeyondE = ~0b11111U;
    // "A" with "B" gives 0b11 and passes. "A" with "K" has a bit beyond "E", "B" alone lacks "A",
    // and "A" with "D" alone may be credit and debit.
    const bool areTaxes = (letters_ & kA) && !(letters_ & kBeyondE) && letters_ != kAAndD;
    return !cell.letter || (areTaxes && closeLetters_ < numbers_);
}

// Whether the letters behind a number tell debit or credit: where each has some, and the column has both. On the bill
// of a credit card only some have "CR", or a whole page, and "₹ 1.20 Cr" are ten millions.
bool ColumnMarks::IsSide(const NumberCell& cell) const {
    const std::u16string& side = cell.written.side;
    if (side.empty()) return true;
    // Three amounts with "S", "H" and "S" give 2 debits, 3 sides and 3 amounts, which is sure. A
    // further amount without a side makes it 3 of 4, and then no side in the column is.
    const bool hasBoth = debits_ > 0 && debits_ < sides_ && sides_ == amounts_;
    return hasBoth && side != u"OD" && cell.written.sign == WrittenNumber::Sign::None;
}

// ---- Signs

void ColumnSigns::Add(const NumberCell& cell) {
    constexpr size_t kHundreds = 3;
    const bool isMinus = cell.IsMinus();
    amounts_ += !cell.IsZero();
    hasMinus_ |= isMinus || cell.IsDebit();
    hasSums_ |= cell.IsSum();
    if (cell.written.isSignBehind) {
        ++behind_;
        // "250-" and "2.50-" prove that the column writes its minus behind; "18-" proves nothing.
        hasMinusBehindSum_ |= isMinus && (cell.HasSeparators() || cell.Any().whole.size() >= kHundreds);
    }
    hasDashForCents_ |= cell.HasDashForCents();
    // "–.90" has no whole part either, but its dash may stand for that, so it is no proof of bare
    // decimals.
    hasBareDecimals_ |= cell.Any().whole.empty() && !cell.HasDashForWhole();
}

void ColumnSigns::AddText(std::u16string_view text) {
    hasRanges_ |= IsRange(text);
}

std::optional<WrittenNumber::Sign> ColumnSigns::Of(const NumberCell& cell) const {
    const WrittenNumber& written = cell.written;
    // The order matters: a side outweighs any sign, and a dash that may stand for the whole part
    // must be looked at before written.sign is believed.
    if (!written.side.empty()) return cell.IsDebit() ? Sign::Minus : Sign::Plus;
    if (cell.HasDashForWhole()) return OfDashedWhole(cell);
    if (!written.isSignBehind) return written.sign;
    // "2-" is a mark at school, "18-" an age, and "500+" may be that and more.
    const bool isSure = hasMinusBehindSum_ || (written.sign == Sign::Plus && hasSums_);
    // With "250+" on 3 of 10 amounts the plus sets those apart from the others, so their sign is
    // left open.
    const bool isCredit = written.sign == Sign::Plus && behind_ < amounts_;  // on the bill of a card
    return isSure && !isCredit && !hasRanges_ ? std::optional(written.sign) : std::nullopt;
}

// "-.25" is a minus where others are written as ".40", and no price.
std::optional<WrittenNumber::Sign> ColumnSigns::OfDashedWhole(const NumberCell& cell) const {
    constexpr size_t kCents = 2;
    if (hasBareDecimals_) return Sign::Minus;
    const std::u16string& currency = cell.written.currency;
    const bool isPrice = hasDashForCents_ || (!currency.empty() && currency.back() != u'$' && currency != u"£");
    // Two decimals and a price make the dash a missing whole part, unless the column has a minus
    // or debit elsewhere. The cell itself doesn't set hasMinus_, as IsMinus leaves such dashes
    // out.
    return isPrice && !hasMinus_ && cell.Any().decimals.size() == kCents ? std::optional(Sign::None) : std::nullopt;
}

// ---- Names

void ColumnNames::Add(const NumberCell& cell) {
    const WrittenNumber& written = cell.written;
    ++numbers_;
    hasMinus_ |= cell.IsMinus();
    const base::DigitsReading number = cell.point.value_or(base::DigitsReading());
    // Compared both ways, so that a list may count up or down. Only the number added just before
    // is looked at, and once found, countOn_ stays set.
    countOn_ |= IsTenthBeside(number, last_) || IsTenthBeside(last_, number);
    areSections_ |= countOn_;
    last_ = number;
    if (!cell.HasSeparators()) ++lengths_[cell.Any().whole.size()];
    constexpr size_t kLeastDigits = 6;
    const base::DigitsReading& any = cell.Any();
    // One group parted by a blank needs six digits: "118 760" counts, "12 345" does not. Commas
    // never count here.
    const bool areGrouped = any.decimals.empty() && any.separator != u',' &&
                            (any.groups > 1 || (any.separator == u' ' && any.whole.size() >= kLeastDigits));
    if (!areGrouped || !written.currency.empty()) return;
    hasPhones_ |= written.sign == WrittenNumber::Sign::Plus;
    if (written.sign != WrittenNumber::Sign::None || written.isInBrackets) return;
    const size_t digits = cell.Any().whole.size();
    // The first number sets the length, and one that differs sets it to 0 for good, since
    // inGroups_ is no longer 0 then. AreAll thus needs every number to be grouped and equally
    // long, like "123 456 789" above "987 654 321".
    if (inGroups_++ == 0) digits_ = digits;
    if (digits_ != digits) digits_ = 0;
}

void ColumnNames::AddText(std::u16string_view text, bool isInFirstColumn) {
    ++texts_;
    codes_ += IsCode(text) && !IsDate(text);
    areSections_ |= isInFirstColumn && IsCode(text);
    if (HasZeroInFront(text)) {
        // The first such text sets the minimum; compared with the initial 0 it would stay 0.
        // "00123" and then "0960" give 5, then 4.
        leastWithZero_ = zerosInFront_++ ? std::min(leastWithZero_, text.size()) : text.size();
        ++lengths_[text.size()];
    }
    hasDays_ |= HasWordBefore(text);
}

bool ColumnNames::Has(const NumberCell& cell) const {
    const WrittenNumber& written = cell.written;
    // What holds for the whole column comes first, then what marks this cell as an amount. Only a
    // cell without such marks is measured against the codes. "Fr" is a currency to the parser, but
    // a day where the column has days.
    if (AreAll() || (hasDays_ && written.currency == u"Fr") || written.currency == u"¢") return true;
    const bool isAmount =
        written.isPercent || !written.currency.empty() || cell.IsMinus() || written.isInBrackets || cell.IsSum();
    if (isAmount) return false;
    if (cell.HasSeparators()) return HasCodes() || ofList_.haveSeparators || (hasPhones_ && !hasMinus_);
    return zerosInFront_ > 1 || (ofList_.leastDigits > 0 && cell.Any().whole.size() >= ofList_.leastDigits);
}

// A heading "001" says nothing about the amounts on other pages, nor does a single code among them.
ListCodes ColumnNames::SureCodes(bool isFirstColumn) const {
    ListCodes codes{.haveSeparators = HasCodes() && (codes_ > 1 || (countOn_ && isFirstColumn))};
    const auto alike = lengths_.find(leastWithZero_);
    // The iterator is only valid if a text had a zero in front, so the count must be tested first.
    // With 3 texts like "0960" and 5 numbers, 4 of them with four digits, 2 * 7 is more than 8,
    // and four digits are the least.
    if (zerosInFront_ > 1 && 2 * alike->second > numbers_ + zerosInFront_) codes.leastDigits = leastWithZero_;
    return codes;
}

void ListCodes::Add(const ListCodes& other) {
    haveSeparators |= other.haveSeparators;
    // 0 stands for none and must not win as the smaller one.
    if (other.leastDigits > 0 && (leastDigits == 0 || other.leastDigits < leastDigits)) leastDigits = other.leastDigits;
}

// ---- All of them

void NumberColumn::Add(const PageTextCell& text, bool isInside) {
    const std::optional<NumberCell> cell = ParseNumberCell(text.text);
    if (!cell) {
        signs_.AddText(base::TrimmedNumber(text.text));
        names_.AddText(base::TrimmedNumber(text.text), text.column == 0);
        return;
    }
    marks_.Add(*cell);
    signs_.Add(*cell);
    names_.Add(*cell);
    separators_.Add(*cell, isInside);
    ++numbers_;
    inBrackets_ += cell->written.isInBrackets;
    // Chooses which of the two flags is set.
    if (cell->IsSum()) (cell->written.isInBrackets ? hasSumsInBrackets_ : hasPlainSums_) = true;
}

const ColumnSeparators& NumberColumn::Separators() const {
    // Static, since a reference to it is returned. Later cells can change which of the two objects
    // is the answer, so ask again after an Add.
    static const ColumnSeparators kNone;
    return names_.HasAny() ? kNone : separators_;
}

}  // namespace rireriredor::exports
