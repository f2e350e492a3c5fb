/*
 * Keeps one open sum of letters for each page: the constructor adds up what was read, each Book
 * takes away what was placed, and joined pages are in order when their sums add up to 0. Sums are
 * unsigned and wrap around, so a text booked twice leaves a rest just as a forgotten one does.
 * Booking and joining must be done before FindFaults is asked.
 */
#include "engine/blocks/sheet/word_ledger.h"

#include <algorithm>

#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/content/reading/characters.h"
#include "platform/base/text.h"
#include "platform/base/text_direction.h"

namespace tavro {

uint64_t SumOfLetters(std::u16string_view text) {
    constexpr char32_t kLastUsual = 0x2000, kLastUnit = 0xFFFF;
    uint64_t sum = 0;
    for (size_t i = 0; i < text.size();) {
        char32_t letter = base::NextCodePoint(text, i);
        // Formulas have plain letters in their places, and write marks and accents in their own way.
        if (letter > kLastUsual) {
            if (const auto plain = ReadLetterOfMathematics(letter)) letter = plain->letter;
        }
        const auto unit = static_cast<char16_t>(letter);
        // Blanks, signs and accents don't count, so one that is added or dropped on the way makes
        // no fault.
        if (letter <= kLastUnit && (!base::IsLetterOrDigit(unit) || base::IsMark(unit))) continue;
        // Without mixing, "ad" and "bc" would have the same sum: 97 + 100 = 98 + 99.
        uint64_t mixed = (letter + 1) * 0x9E3779B97F4A7C15;
        mixed = (mixed ^ (mixed >> 29)) * 0xBF58476D1CE4E5B9;
        sum += mixed ^ (mixed >> 32);
    }
    return sum;
}

WordLedger::WordLedger(const std::vector<PageSheet>& sheets) : goOn_(sheets.size()) {
    for (const PageSheet& sheet : sheets) {
        uint64_t& open = open_.emplace_back();
        open = sheet.lostLetters;
        for (uint32_t i = 0; i < sheet.words.size(); ++i) open += SumOfLetters(TextOfWord(sheet, i));
        for (const SheetGround& ground : sheet.grounds) open += SumOfLetters(ground.watermark.text);
        for (size_t i = 0; i < sheet.pictures.size(); ++i) {
            uint64_t& letters = pictures_[{sheet.page, static_cast<int32_t>(i)}];
            letters = SumOfLetters(sheet.pictures[i].words);
            open += letters;
        }
        // These words leave the picture's sum but not the page's: booking the picture keeps them
        // open until they are booked as text.
        for (const SheetWord& word : sheet.drawnWords) {
            if (!PictureOf(sheet, word)->hasTextsBelow) continue;
            pictures_[{sheet.page, word.picture}] -= SumOfLetters(TextOfWord(sheet, word));
        }
    }
}

void WordLedger::Book(size_t page, std::u16string_view text) {
    open_[page] -= SumOfLetters(text);
}

void WordLedger::Book(size_t page, const std::vector<BlockPiece>& pieces) {
    for (const BlockPiece& piece : pieces) {
        Book(page, piece.text);
        if (piece.picture.page > 0) Book(page, piece.picture);
    }
}

void WordLedger::Book(size_t page, const ParagraphBlock& text) {
    Book(page, text.mark);
    Book(page, text.pieces);
    for (const BlockGround& ground : text.grounds) Book(page, ground.watermark.text);
}

void WordLedger::Book(size_t page, const ShownPicture& picture) {
    open_[page] -= pictures_[{picture.page, picture.picture}];
}

// Join(2, 4) marks 2 and 3, which puts 2, 3 and 4 in one group. `next` mustn't lie before `page`.
void WordLedger::Join(size_t page, size_t next) {
    std::fill(goOn_.begin() + static_cast<ptrdiff_t>(page), goOn_.begin() + static_cast<ptrdiff_t>(next), true);
}

std::vector<WordLedger::Pages> WordLedger::FindFaults() const {
    std::vector<Pages> faults;
    for (size_t first = 0, end = 0; first < open_.size(); first = end) {
        uint64_t open = open_[first];
        // Within a group, letters missing on one page make up for those booked too often on
        // another.
        for (end = first + 1; end < open_.size() && goOn_[end - 1]; ++end) open += open_[end];
        if (open != 0) faults.push_back({first, end});
    }
    return faults;
}

}  // namespace tavro
