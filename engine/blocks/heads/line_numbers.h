#pragma once

#include <vector>

#include "engine/blocks/sheet/page_sheet.h"
#include "engine/blocks/sheet/word_ledger.h"

namespace tavro {

// Where numbers stand in the margin of a page, and where they count lines that nobody sees.
struct NumberedLines {
    std::vector<double> numbers, empty;
};
// Takes the numbers out of the sheets that count lines beside the text, as in bills and manuscripts, and says how word
// processors count them. One for each page.
std::vector<NumberedLines> TakeLineNumbers(std::vector<PageSheet>& sheets, DocumentBlocks& document,
                                           WordLedger& ledger);

}  // namespace tavro
