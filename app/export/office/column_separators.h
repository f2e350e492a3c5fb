#pragma once

#include <cstdint>
#include <string>

#include "app/export/office/number_cells.h"

// What a point, a comma or an apostrophe before three digits means: "12.400" may be thousands or decimals.
namespace rireriredor::exports {

// What is proven of the signs within numbers.
struct SeparatorProof {
    bool point = false, comma = false;  // stands before decimals
    bool apostrophe = false;            // parts thousands

    enum class Meaning { Open, Thousands, Decimals, Contradictory };
    Meaning Of(char16_t separator) const;
    void Add(const SeparatorProof& other);
    void AddClear(const NumberCell& number);
    void AddThousands(char16_t separator);
};

// What the numbers of a column prove.
class ColumnSeparators {
  public:
    // Several tables may share their columns, and nothing else.
    void BeginPart();
    // Only inside of tables numbers below each other have something in common.
    void Add(const NumberCell& cell, bool isInside);

    const SeparatorProof& ByClearNumbers() const { return clear_; }    // for the column itself
    const SeparatorProof& ForOtherColumns() const { return others_; }  // "1.1" may be a section, and "10.30" a time
    SeparatorProof ByWholeNumbers() const;                             // "950" below "12.400"
    SeparatorProof ByCurrency() const;                                 // "148.000 €"

  private:
    void AddUnclear(const NumberCell& cell, char16_t separator);

    SeparatorProof clear_, others_, before_;  // the last by whole numbers of other parts
    int mostWhole_ = 0;                       // below 1000

    // What unclear numbers prove when they are read as thousands: those of the part, and all of them.
    SeparatorProof thousands_, all_;
    int64_t most_ = 0;          // read so
    bool areAsUsual_ = true;    // written the way in which most countries with their currency write thousands
    bool mayBePrices_ = false;  // written the way in which these write decimals
};

}  // namespace rireriredor::exports
