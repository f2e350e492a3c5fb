#pragma once

#include <cstdint>
#include <string>

#include "app/export/office/number_cells.h"

// What a point, a comma, a blank or an apostrophe before three digits means: "12.400" may be thousands or decimals.
namespace rireriredor::exports {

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

// What the numbers of a column prove.
class ColumnSeparators {
  public:
    // Outside of tables numbers below each other have nothing in common.
    void Add(const NumberCell& cell, bool isInTable);

    const SeparatorProof& ByClearNumbers() const { return clear_; }    // for the column itself
    const SeparatorProof& ForOtherColumns() const { return others_; }  // "1.1" may be a section, and "10.30" a time
    SeparatorProof ByWholeNumbers() const;                             // "950" below "12.400"
    SeparatorProof BySums() const;  // "148.000 €": nobody pays tenths of a cent of that

  private:
    void AddUnclear(const NumberCell& cell, char16_t separator);

    SeparatorProof clear_, others_;
    int mostWhole_ = 0;  // below 1000

    // What unclear numbers prove when they are read as thousands.
    SeparatorProof thousands_;
    std::u16string currency_;
    bool areSums_ = true;  // of that currency, written as its countries write thousands
    int64_t least_ = 0, most_ = 0, total_ = 0;
    bool hasTotal_ = false;
};

}  // namespace rireriredor::exports
