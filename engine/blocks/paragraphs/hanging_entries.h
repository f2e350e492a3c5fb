#pragma once

#include <vector>

#include "engine/blocks/paragraphs/paragraph_ends.h"
#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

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
