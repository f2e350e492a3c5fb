#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string_view>

#include "app/export/office/column_separators.h"
#include "app/export/office/page_layout.h"

// What the numbers of a column say about each other. One alone often leaves open what it means: "2-", "(3.5)", "12 S".
namespace rireriredor::exports {

// What stands behind the digits: notes, taxes, debit and credit.
class ColumnMarks {
  public:
    void Add(const NumberCell& cell);
    // Whether it is sure what a cell's marks say about the value.
    bool IsSure(const NumberCell& cell) const { return IsNote(cell) && IsTax(cell) && IsSide(cell); }

  private:
    bool IsNote(const NumberCell& cell) const;
    bool IsTax(const NumberCell& cell) const;
    bool IsSide(const NumberCell& cell) const;

    int numbers_ = 0, amounts_ = 0;  // the latter without zeros
    int notes_ = 0, closeLetters_ = 0, sides_ = 0, debits_ = 0;
    uint32_t letters_ = 0;  // from "A"
};

class ColumnSigns {
  public:
    using Sign = base::WrittenNumber::Sign;

    void Add(const NumberCell& cell);
    void AddText(std::u16string_view text);
    // The sign of a number; nothing where it isn't sure. Brackets are a question to the whole document.
    std::optional<Sign> Of(const NumberCell& cell) const;
    bool HasMinus() const { return hasMinus_; }

  private:
    std::optional<Sign> OfDashedWhole(const NumberCell& cell) const;

    int amounts_ = 0, behind_ = 0;
    bool hasMinus_ = false, hasSums_ = false, hasMinusBehindSum_ = false;
    bool hasRanges_ = false, hasDashForCents_ = false, hasBareDecimals_ = false;
};

// The codes in a column of a list over several pages: what is one on a page is one on all of them.
struct ListCodes {
    bool haveSeparators = false;  // "4.10", "118 76"
    size_t leastDigits = 0;       // of "0960" and those without a zero in front; 0 for none

    void Add(const ListCodes& other);
};

// Phone numbers, articles, addresses, days, sections.
class ColumnNames {
  public:
    void Add(const NumberCell& cell);
    void AddText(std::u16string_view text, bool isInFirstColumn);
    bool Has(const NumberCell& cell) const;
    bool HasAny() const { return HasCodes() || AreAll(); }
    ListCodes SureCodes(bool isFirstColumn) const;
    void SetCodes(const ListCodes& codes) { ofList_ = codes; }

  private:
    bool AreAll() const { return inGroups_ == numbers_ && digits_ > 0; }
    // In the first column "1.1" above "1.1.1" is a section. Elsewhere a single code may stand among sums.
    bool HasCodes() const { return areSections_ || (codes_ > 0 && 2 * codes_ >= numbers_ + texts_); }

    int numbers_ = 0, texts_ = 0, codes_ = 0, zerosInFront_ = 0;
    bool areSections_ = false, countOn_ = false, hasPhones_ = false, hasMinus_ = false, hasDays_ = false;
    base::DigitsReading last_;
    std::map<size_t, int> lengths_;  // of whole numbers, and of those with a zero in front
    size_t leastWithZero_ = 0;       // digits
    ListCodes ofList_;
    int inGroups_ = 0;   // of three digits, with six digits or more
    size_t digits_ = 0;  // that each of these has; 0 where they differ
};

class NumberColumn {
  public:
    // For both see ColumnSeparators.
    void BeginPart() { separators_.BeginPart(); }
    void Add(const PageTextCell& cell, bool isInside);

    // Whether the cell is one number and nothing else, but for what its separators and its sign mean.
    bool IsNumber(const NumberCell& cell) const { return marks_.IsSure(cell) && !names_.Has(cell); }
    ColumnNames& Names() { return names_; }
    const ColumnSigns& Signs() const { return signs_; }
    // What the column's separators prove; nothing for names, which are not written like numbers.
    const ColumnSeparators& Separators() const;

    bool HasPlainNumbers() const { return inBrackets_ < numbers_; }
    bool HasPlainSums() const { return hasPlainSums_; }
    bool HasSumsInBrackets() const { return hasSumsInBrackets_; }

  private:
    ColumnMarks marks_;
    ColumnSigns signs_;
    ColumnNames names_;
    ColumnSeparators separators_;
    int numbers_ = 0, inBrackets_ = 0;
    bool hasPlainSums_ = false, hasSumsInBrackets_ = false;
};

}  // namespace rireriredor::exports
