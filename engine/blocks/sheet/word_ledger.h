#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// A sum that all texts with the same letters and digits have, in whatever order. The halves of rare letters count, too.
uint64_t SumOfLetters(std::u16string_view text);

// Proves that no word gets lost on its way into a document. Tables, columns, notes and heads are guesses, and words
// used to vanish between two of them without anybody seeing it. So each word that was read on a page is booked where it
// ends up: in a text, a cell, a note or a running head, in a picture that shows it, or as a number that word processors
// count by themselves.
//
// What must always hold: whoever takes a word there books it, and books it once; and FindFaults is asked behind all
// that moves words. A page with a fault is made again, plainer.
class WordLedger {
  public:
    // Pages count from 0.
    explicit WordLedger(const std::vector<PageSheet>& sheets);

    void Book(size_t page, std::u16string_view text);
    void Book(size_t page, const std::vector<BlockPiece>& pieces);
    void Book(size_t page, const ParagraphBlock& text);
    void Book(size_t page, const ShownPicture& picture);  // with what stands in it
    // The second page goes on with a text or a table of the first: the words of both are counted together.
    void Join(size_t page, size_t next);

    struct Pages {
        size_t first = 0, end = 0;
    };
    std::vector<Pages> FindFaults() const;  // whose words aren't all booked once

  private:
    std::vector<uint64_t> open_;  // the letters of each page that aren't booked yet: see SumOfLetters
    std::vector<bool> goOn_;      // to the next page
    std::map<std::pair<int32_t, int32_t>, uint64_t> pictures_;  // the letters of pictures, by page and place
};

}  // namespace tavro
