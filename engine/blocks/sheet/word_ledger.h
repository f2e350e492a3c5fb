#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Each word of a sheet is booked where it goes: into a text, a cell, a note or a running head, or as a number that word
// processors count by themselves. Whoever takes it there books it. Tables, columns, notes and heads are guesses: behind
// all that moves words, a page that has lost or doubled some shows that one of them was wrong.
class WordLedger {
  public:
    // Pages count from 0.
    explicit WordLedger(const std::vector<PageSheet>& sheets);

    void Book(size_t page, std::u16string_view text);
    void Book(size_t page, const std::vector<BlockPiece>& pieces);
    void Book(size_t page, const ParagraphBlock& text);
    // The second page goes on with a text or a table of the first: the words of both are counted together.
    void Join(size_t page, size_t next);

    struct Pages {
        size_t first = 0, end = 0;
    };
    std::vector<Pages> FindFaults() const;  // whose words aren't all booked once

  private:
    std::vector<uint64_t> open_;  // the letters of each page that aren't booked yet: see SumOf
    std::vector<bool> goOn_;      // to the next page
};

}  // namespace tavro
