#pragma once

#include <cstdint>
#include <map>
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

    SeparatorProof ByClearNumbers() const { return Of(clear_); }    // for the column itself
    SeparatorProof ForOtherColumns() const { return Of(others_); }  // "1.1" may be a section, and "10.30" a time
    // ",299" and "4,2990" among many numbers such as "4,291"
    bool IsMisprint(const NumberCell& cell) const {
        return cell.MayBeMisprint() && AreMisprints(cell.point ? u'.' : u',');
    }
    SeparatorProof ByWholeNumbers() const;  // "950" below "12.400"
    SeparatorProof ByCurrency() const;      // "148.000 €"
    // ".998" below "1.034", where nothing else tells that it is no misprint
    const SeparatorProof& ByDoubtfulNumbers() const { return clear_[1]; }

  private:
    void AddUnclear(const NumberCell& cell, char16_t separator);
    // What may be a misprint is one where few are, and many numbers with the same sign leave open what that means.
    bool AreMisprints(char16_t separator) const;
    using Proofs = SeparatorProof[2];  // the second by what may be a misprint
    SeparatorProof Of(const Proofs& proofs) const;

    Proofs clear_, others_;
    std::map<char16_t, int> unclear_, doubtful_;  // how many, by their sign
    SeparatorProof before_;                       // by whole numbers of other parts
    int mostWhole_ = 0;                           // below 1000

    // What unclear numbers prove when they are read as thousands: those of the part, and all of them.
    SeparatorProof thousands_, all_;
    int64_t most_ = 0;          // read so
    bool areAsUsual_ = true;    // written the way in which most countries with their currency write thousands
    bool mayBePrices_ = false;  // written the way in which these write decimals
};

}  // namespace rireriredor::exports
