#pragma once

#include <vector>

#include "engine/content/reading/text_layout.h"

namespace tavro {

// What a page draws in one go: text that goes on right where the one before it has ended, whatever operators show it.
//
// Spreadsheets and programs that print reports draw each cell so, however close the next one stands, and whatever
// stands between a currency and its number. Other programs place each word or syllable by itself, or draw whole rows at
// once. Which kind a page is of is decided here, for all of its text together, since single cells look like single
// words: the objects of a table stand below others that begin or end where they do.
class TextObjects {
  public:
    TextObjects(const PageText& page, const TextFlow& flow);

    // The cell that a run is drawn in, from 1. 0 where objects are not cells, or what the run shows is not known.
    int32_t CellOf(int32_t run) const { return areCells_ ? objectOf_[static_cast<size_t>(run)] : 0; }

  private:
    std::vector<int32_t> objectOf_;  // of all runs
    bool areCells_ = false;
};

}  // namespace tavro
