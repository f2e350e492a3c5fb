#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/base/written_numbers.h"

// What the numbers of a column say about each other. One alone often leaves open what it means: "12.400", "(3.5)",
// "2-".
namespace rireriredor::exports {

// A text that is one number and nothing else, as it is written.
struct NumberCell {
    base::WrittenNumber written;
    std::optional<base::DigitsReading> point, comma;  // by what would stand before its decimals
    char16_t letter = 0;                              // behind a price: "1.19 A"
    bool isLetterClose = false;

    const base::DigitsReading& Any() const { return point ? *point : *comma; }
    // What may part thousands, or decimals, or two numbers: in "12.400", "1,250", "1'459" and "1 250".
    char16_t UnclearSeparator() const;
    bool HasSeparators() const;
    bool IsZero() const;
    // Nobody takes "1.250,00", "$3.50" or "-0.4" for a section, a day or a time.
    bool IsClear() const;
    bool IsPair() const;  // "5,6" may be two notes
};
std::optional<NumberCell> ParseNumberCell(std::u16string_view text);

// What is proven of the signs within numbers.
struct SeparatorProof {
    bool point = false, comma = false;       // stands before decimals
    bool pair = false;                       // "," does, unless "." does: see NumberCell::IsPair
    bool blank = false, apostrophe = false;  // parts thousands

    enum class Meaning { Open, Thousands, Decimals, Contradictory };
    Meaning Of(char16_t separator) const;
    void Add(const SeparatorProof& other);
    void AddClear(const NumberCell& number);
    void AddThousands(char16_t separator);
};

class NumberColumn {
  public:
    // Outside of tables numbers below each other have nothing in common.
    void Add(std::u16string_view text, bool isInTable);

    // Whether what stands behind the digits leaves their value as it is.
    bool IsOnlyNumber(const NumberCell& cell) const;
    // Phone numbers, articles, addresses.
    bool IsName(const NumberCell& cell) const;
    // Nothing where it isn't sure. Brackets are a question to the whole document.
    std::optional<base::WrittenNumber::Sign> SignOf(const NumberCell& cell) const;

    SeparatorProof ByClearNumbers() const;   // for the column itself
    SeparatorProof ForOtherColumns() const;  // where "1.1" may be a section and "10.30" a time
    SeparatorProof ByWholeNumbers() const;   // "950" below "12.400"
    SeparatorProof BySums() const;           // "148.000 €": nobody pays tenths of a cent of that

    bool HasMinus() const { return minuses_ > 0; }
    bool HasPlainNumbers() const { return inBrackets_ < numbers_; }
    bool HasPlainSums() const { return hasPlainSums_; }
    bool HasSumsInBrackets() const { return hasSumsInBrackets_; }

  private:
    void AddNumber(const NumberCell& cell, bool isInTable);
    void AddToNames(const NumberCell& cell);
    void AddToSums(const NumberCell& cell, char16_t separator);
    bool IsNote(const NumberCell& cell) const;
    bool IsTax(const NumberCell& cell) const;
    bool IsSide(const NumberCell& cell) const;
    std::optional<base::WrittenNumber::Sign> SignOfDashedWhole(const NumberCell& cell) const;
    // Names are not written like numbers.
    bool ProvesSeparators() const { return !hasCodes_ && !(inGroups_ == numbers_ && digits_ > 0); }

    int numbers_ = 0, amounts_ = 0;  // the latter without zeros
    int minuses_ = 0, inBrackets_ = 0, notes_ = 0;
    bool hasPlainSums_ = false, hasSumsInBrackets_ = false;

    int signsBehind_ = 0;
    bool hasSumWithMinusBehind_ = false, hasRanges_ = false;

    int sides_ = 0, debits_ = 0;
    bool hasCurrency_ = false;
    bool hasWordsBefore_ = false;
    bool hasDashForCents_ = false, hasBareDecimals_ = false;

    int closeLetters_ = 0;
    uint32_t letters_ = 0;  // from "A"

    bool hasCodes_ = false, hasPhones_ = false;
    int zerosInFront_ = 0;
    int inGroups_ = 0;   // of three digits, two or more
    size_t digits_ = 0;  // that each of these has; 0 where they differ

    SeparatorProof clear_, forOthers_;
    SeparatorProof unclear_;  // what the numbers that are unclear would prove as thousands
    int mostWhole_ = 0;       // below 1000

    // Unclear numbers, as thousands
    std::u16string currency_;
    bool areSums_ = true;  // of that currency, written as its countries write thousands
    int64_t least_ = 0, most_ = 0, total_ = 0;
    bool hasTotal_ = false;
};

}  // namespace rireriredor::exports
