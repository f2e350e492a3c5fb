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

}  // namespace tavro
