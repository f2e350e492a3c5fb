#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/blocks/heads/possible_page_numbers.h"
#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

// A text or a picture that stands above or below all that the page has to say. Wide gaps part the texts of a row.
struct PossibleHead {
    bool isAtTop = false;
    size_t row = 0;        // from the edge of the paper
    double gap = 0;        // to the next row, away from the edge
    bool isApart = false;  // from that row: farther than lines are, or on a colour of its own
    WordIndices words = {};
    std::u16string text = {}, key = {};  // the second one has "#" for each number
    std::u16string rowText = {};
    size_t wordsApart = 0;  // tells the words of a long text that stands apart, and has this row
    std::vector<PageNumber> numbers = {};
    int32_t picture = 0;  // of the sheet's, from 1; 0 for a text
    uint64_t look = 0;    // of a picture, or of those in a text
    Rect box = {};
    double size = 0;              // of letters
    bool isKnown = false;         // pages near by have it as well
    bool isElsewhere = false;     // likewise, but there it stands in another place
    bool isAtUsualPlace = false;  // of heads
    bool isCounting = false;      // it has the number of its page, as it has on others near by
};
struct PossibleHeads {
    std::vector<PossibleHead> things = {};
    std::vector<Rect> lines = {};  // that part heads and feet from the text: they stand there on other pages, too
    double width = 0, height = 0;
    bool hasContent = false;
    // Where the rest of the page begins and ends, and how large the letters of its lines are.
    double top = 0, bottom = 0;
    std::vector<double> sizes = {};
};

// Two pages have the same thing when it says the same on both, or but for one number that counts on with the pages.
// Returns which number does, or kNoNumber.
constexpr int32_t kNoNumber = -1;
std::optional<int32_t> FindSame(const PossibleHead& thing, const std::vector<PossibleHead>& others,
                                int64_t pagesBetween);
// Which of its numbers says that it stands on page `number`, or kNoNumber.
int32_t FindNumber(const PossibleHead& thing, int64_t number);

// A logo that other pages have at the same place is no word of the text that touches it on this one.
void FreeMarginPictures(std::vector<PageSheet>& sheets);

std::vector<PossibleHeads> FindPossibleHeads(const std::vector<PageSheet>& sheets);

}  // namespace tavro
