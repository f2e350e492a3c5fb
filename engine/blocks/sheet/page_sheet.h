#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "engine/api/page_blocks.h"
#include "engine/blocks/sheet/line_pitches.h"

namespace tavro {

using WordIndices = std::vector<uint32_t>;

// Words of a sheet that stand on one line of a column.
struct SheetLine {
    double left = 0, right = 0, y = 0, size = 0;
    double pictureTop = 1e9;      // of the highest picture among its words
    std::vector<uint32_t> words;  // in the order in which they are read
    std::vector<size_t> tabs;     // which of those, by their place in `words`, stand behind a wide gap
    double limit = 1e9;           // where a picture or a text beside it ends its room
    bool isBesideText = false;    // that is a text, around which no line runs
    double shift = 0;             // how much further from the start its words stand, behind a picture or such a text

    double Width() const { return right - left; }
};

// How the texts of a document are written, which only all its pages together tell.
struct TextHabits {
    // Lines have a blank where they were wrapped, if they have room for one: those without were ended by their writer.
    bool areEndedWithoutBlank = false;
    bool areWrappedWithBlank = false;  // and hardly any other line has one
    bool haveOtherFonts = false;       // than those of fixed width: what is in one of these is a program
    LinePitches pitches = {};
    std::set<std::u16string, std::less<>> wordsWithinSentences = {};  // no sentence ends with them, such as "the"
};

// A page while its document is arranged: what has been read from it, and what its document tells of it.
struct PageSheet : Sheet {
    PageSheet() = default;
    explicit PageSheet(Sheet sheet);  // with its lines

    // All lines of its text, from the top. What turns out to be none of it leaves them: numbers of lines and running
    // heads, which leave the sheet as well, notes and side texts.
    std::vector<SheetLine> lines = {};
    WordIndices notes = {};                    // words in its margins
    std::vector<WordIndices> sideTexts = {};   // texts that stand beside others, as the sender of a letter does
    std::vector<const ContentTag*> tags = {};  // of the words, null for some; empty without tags that fit
    std::shared_ptr<const TextHabits> habits = std::make_shared<const TextHabits>();
};

const ContentTag* TagOf(const PageSheet& sheet, uint32_t word);  // null for none
int32_t BlockOf(const PageSheet& sheet, uint32_t word);          // the tagged block that it is in, or 0
int32_t TableOf(const PageSheet& sheet, uint32_t word);          // the tagged table, or 0

// The lines without some words.
std::vector<SheetLine> LinesWithout(const PageSheet& sheet, const std::vector<bool>& areGone);
// Takes words out of a sheet.
void TakeWords(PageSheet& sheet, const std::vector<bool>& areGone);
// The words of lines, in the order of reading.
WordIndices WordsOf(std::span<const SheetLine> lines);
inline WordIndices WordsOfText(const PageSheet& sheet) {
    return WordsOf(sheet.lines);
}
// A picture of the sheet as a block that stands where it does on the paper.
PictureBlock PictureAt(const PageSheet& sheet, size_t index);

}  // namespace tavro
