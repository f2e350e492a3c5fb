/*
 * Gathers what the numbers of a column tell about their signs, so that one like "12.400" can be
 * read. Add sorts the cells: unclear numbers are noted as if their sign parted thousands, clear
 * and doubtful ones set proofs of their own, and small whole numbers inside a table serve for
 * comparison. Other methods turn this state into a SeparatorProof, which gives the meaning of a
 * sign. BeginPart has to come between two tables, before the cells of the second.
 */
#include "app/export/office/column_separators.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

constexpr int64_t kTenThousand = 10'000;

// What parts thousands in most countries that have this currency; 0 for others.
char16_t ThousandsOfCurrency(std::u16string_view currency) {
    if (currency == u"$" || currency == u"£") return u',';
    return currency == u"€" ? u'.' : currency == u"CHF" ? u'\'' : u'\0';
}

}  // namespace

SeparatorProof::Meaning SeparatorProof::Of(char16_t separator) const {
    if (separator == u'\'') return apostrophe ? Meaning::Thousands : Meaning::Open;
    if (point && comma) return Meaning::Contradictory;
    if (!point && !comma) return Meaning::Open;
    // With only a comma proven before decimals, a point compares false with true and means
    // thousands; a comma compares false with false and means decimals.
    return point == (separator == u'.') ? Meaning::Decimals : Meaning::Thousands;
}

void SeparatorProof::Add(const SeparatorProof& other) {
    point |= other.point;
    comma |= other.comma;
    apostrophe |= other.apostrophe;
}

void SeparatorProof::AddThousands(char16_t separator) {
    // A sign that parts thousands leaves the other one for decimals: the comma of "1,234" sets
    // point. A blank sets nothing, since either may follow it.
    if (separator != u' ') (separator == u'.' ? comma : separator == u',' ? point : apostrophe) = true;
}

void SeparatorProof::AddClear(const NumberCell& number) {
    if (number.Any().groups > 0) AddThousands(number.Any().separator);
    if (!number.Any().decimals.empty() && !number.IsPair()) (number.point ? point : comma) = true;
}

void ColumnSeparators::BeginPart() {
    // Has to come first: it reads the two values that are reset below, and carries the proof of
    // earlier parts along.
    before_ = ByWholeNumbers();
    mostWhole_ = 0;
    thousands_ = {};
}

void ColumnSeparators::Add(const NumberCell& cell, bool isInside) {
    if (const char16_t separator = cell.UnclearSeparator()) {
        AddUnclear(cell, separator);
    } else if (cell.HasSeparators()) {
        const bool isDoubtful = cell.MayBeMisprint();
        if (isDoubtful) ++doubtful_[cell.point ? u'.' : u','];
        clear_[isDoubtful].AddClear(cell);
        // Where numbers have decimals, an apostrophe is no point.
        if (!cell.Any().decimals.empty()) clear_[isDoubtful].apostrophe = true;
        if (cell.IsClear()) others_[isDoubtful].AddClear(cell);
    } else if (isInside && !cell.written.isPercent && cell.IsSmall()) {
        mostWhole_ = std::max(mostWhole_, std::atoi(cell.Any().whole.c_str()));
    }
}

void ColumnSeparators::AddUnclear(const NumberCell& cell, char16_t separator) {
    ++unclear_[separator];
    const std::u16string& currency = cell.written.currency;
    const char16_t usual = ThousandsOfCurrency(currency);
    const std::u16string& side = currency == u"€" ? cell.written.behind : cell.written.before;
    const bool isAtSide = side.find(currency) != side.npos;
    areAsUsual_ = areAsUsual_ && separator == usual && isAtSide;
    mayBePrices_ |= usual && separator == (usual == u'.' ? u',' : u'.') && isAtSide;
    if (!cell.written.isPercent) thousands_.AddThousands(separator);  // "5.125%" above "950" is a rate beside a fee
    all_.AddThousands(separator);
    most_ = std::max<int64_t>(most_, std::atoll((separator == u'.' ? cell.comma : cell.point)->whole.c_str()));
}

bool ColumnSeparators::AreMisprints(char16_t separator) const {
    constexpr int kFew = 10;  // one in so many
    const auto unclear = unclear_.find(separator), doubtful = doubtful_.find(separator);
    // One doubtful number passes for a misprint only beside eleven or more unclear ones with its
    // sign, as 10 * 1 < 10 fails.
    return unclear != unclear_.end() && doubtful != doubtful_.end() && kFew * doubtful->second < unclear->second;
}

SeparatorProof ColumnSeparators::Of(const Proofs& proofs) const {
    SeparatorProof proof = proofs[0];
    proof.apostrophe |= proofs[1].apostrophe;
    proof.point |= proofs[1].point && !AreMisprints(u'.');
    proof.comma |= proofs[1].comma && !AreMisprints(u',');
    return proof;
}

SeparatorProof ColumnSeparators::ByWholeNumbers() const {
    // "$120" for new tyres says nothing about "$3.459" for petrol.
    const bool arePrices = mayBePrices_ && most_ < kTenThousand;
    SeparatorProof proof = before_;
    // With "$3.459" and "$120" most_ is 3459, and only the proof of earlier parts is left. A
    // "$12.400" lifts it to 12400, and thousands_ counts.
    if (mostWhole_ > 0 && !arePrices) proof.Add(thousands_);
    return proof;
}

// Prices have three decimals where one pays for many pieces, or where they change all the time. These are small.
SeparatorProof ColumnSeparators::ByCurrency() const {
    // Without unclear numbers areAsUsual_ is still true, but most_ is 0 and nothing is proven.
    return areAsUsual_ && most_ >= kTenThousand ? all_ : SeparatorProof();
}

}  // namespace rireriredor::exports
