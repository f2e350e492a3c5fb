#pragma once

#include <vector>

#include "engine/blocks/paragraphs/paragraph_ends.h"
#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

// Many lines begin there, so that it may be further in than a single one would tell.
constexpr double kFarthestIndent = 6;  // of the size of letters

// Where the first lines of a column's paragraphs begin, if that is further in than all others do.
class FirstIndent {
  public:
    FirstIndent(const std::vector<SheetLine>& lines, const std::vector<LineStart>& starts, double columnLeft,
                double columnRight);
    bool Has(const SheetLine& line) const;
    double Side() const { return side_; }  // where the other lines begin
    bool IsSide(const SheetLine& line) const;

  private:
    double left_ = 0, side_ = 0;
    bool isThere_ = false;
};

// In a list of references the first lines of the entries begin farther out than all others. There a full stop at the
// end of a line, or an address in the next one, doesn't tell that an entry has ended.
class HangingEntries {
  public:
    HangingEntries(const std::vector<SheetLine>& lines, const std::vector<LineStart>& starts, double columnRight);
    bool Has(size_t line) const { return places_[line] != Place::Elsewhere; }
    bool BeginsAt(size_t line) const { return places_[line] == Place::First; }

  private:
    enum class Place : uint8_t { Elsewhere, First, Other };
    std::vector<Place> places_;  // of the lines
};

}  // namespace tavro
