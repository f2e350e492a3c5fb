/*
 * Groups the words of a page into lines and keeps both in step when words are taken out. Lines
 * refer to words by index, and tags, if there are any, run parallel to the words. Whatever removes
 * a word must therefore move the tags and renumber the lines as well, as TakeWords does.
 */
#include "engine/blocks/sheet/page_sheet.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

PageSheet::PageSheet(Sheet sheet) : Sheet(std::move(sheet)) {
    WordIndices all(words.size());
    std::iota(all.begin(), all.end(), 0u);
    // The words are already in the base by now, and LinesOfWords reads them through this sheet.
    lines = LinesOfWords(*this, std::move(all));
}

const ContentTag* TagOf(const PageSheet& sheet, uint32_t word) {
    return sheet.tags.empty() ? nullptr : sheet.tags[word];
}

int32_t BlockOf(const PageSheet& sheet, uint32_t word) {
    const ContentTag* tag = TagOf(sheet, word);
    return tag ? tag->block : 0;
}

int32_t TableOf(const PageSheet& sheet, uint32_t word) {
    const ContentTag* tag = TagOf(sheet, word);
    return tag ? tag->cell.table : 0;
}

// Needs a flag for each word of the sheet. Untouched lines are copied with all they know; the
// others are measured anew from the words left. A line left empty is dropped, since LineOfWords
// reads its first word.
std::vector<SheetLine> LinesWithout(const PageSheet& sheet, const std::vector<bool>& areGone) {
    const auto isGone = [&](uint32_t word) { return areGone[word]; };
    std::vector<SheetLine> lines;
    for (const SheetLine& line : sheet.lines) {
        if (std::ranges::none_of(line.words, isGone)) {
            lines.push_back(line);
            continue;
        }
        WordIndices words = line.words;
        std::erase_if(words, isGone);
        if (!words.empty()) lines.push_back(LineOfWords(sheet, std::move(words)));
    }
    return lines;
}

void TakeWords(PageSheet& sheet, const std::vector<bool>& areGone) {
    // This comes first, as it still needs the old indices and word positions.
    sheet.lines = LinesWithout(sheet, areGone);
    std::vector<uint32_t> places;  // of the words that stay
    uint32_t next = 0;
    for (size_t i = 0; i < areGone.size(); ++i) {
        // With the middle one of three words gone the places are 0, 1, 1, so word 2 becomes word
        // 1. The entry of a gone word is not used, as no line holds it any more.
        places.push_back(next);
        if (areGone[i]) continue;
        sheet.words[next] = sheet.words[i];
        if (!sheet.tags.empty()) sheet.tags[next] = sheet.tags[i];
        ++next;
    }
    sheet.words.resize(next);
    if (!sheet.tags.empty()) sheet.tags.resize(next);
    for (SheetLine& line : sheet.lines) {
        for (uint32_t& word : line.words) word = places[word];
    }
}

WordIndices WordsOf(std::span<const SheetLine> lines) {
    WordIndices words;
    for (const SheetLine& line : lines) words.insert(words.end(), line.words.begin(), line.words.end());
    // Lines are ordered by height, so their words have to be sorted back by index.
    std::ranges::sort(words);
    return words;
}

PictureBlock PictureAt(const PageSheet& sheet, size_t index) {
    const SheetPicture& picture = sheet.pictures[index];
    const Rect& box = picture.box;
    PictureBlock block;
    // Fills just the base part of the block; the index stays the picture's number on its page.
    static_cast<ShownPicture&>(block) = {sheet.page, static_cast<int32_t>(index), box.Width(), box.Height(),
                                         picture.mark};
    block.start = box.x0;
    block.offset = box.y0;
    return block;
}

}  // namespace tavro
