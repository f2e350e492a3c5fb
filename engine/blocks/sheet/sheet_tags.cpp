/*
 * Gives each word of the pages the tag that belongs to its mark, and decides whether the tags are
 * good enough to keep. ApplyTags fills sheet.tags, indexed like sheet.words, and then either
 * clears them or mends the tables in them. Gaps inside tables are filled first, then heading rows
 * repeated on later pages, which works from the filled tables. The tags are pointers into the
 * caller's vector, which has to be sorted by page and mark.
 */
#include "engine/blocks/sheet/sheet_tags.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>
#include <utility>

#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {
namespace {

// Whether most lines that go on below each other at full length are tagged as different paragraphs.
bool AreLinesTaggedApart(const std::vector<PageSheet>& sheets) {
    constexpr double kFarthest = 1.6;
    size_t lines = 0, apart = 0;
    for (const PageSheet& sheet : sheets) {
        for (size_t i = 1; i < sheet.lines.size(); ++i) {
            const SheetLine &above = sheet.lines[i - 1], &line = sheet.lines[i];
            if (line.y - above.y > kFarthest * line.size || !AreAtOnePlace(line.left, above.left) ||
                !AreAtOnePlace(line.right, above.right))
                continue;
            ++lines;
            // A line of two columns ends in another paragraph than it begins.
            const int32_t block = BlockOf(sheet, line.words[0]);
            apart += BlockOf(sheet, above.words.back()) != block && BlockOf(sheet, above.words[0]) != block;
        }
    }
    // Of 10 such lines, 6 apart reject the tags and 5 don't; without such lines the tags pass.
    return 2 * apart > lines;
}

// Some of the words in a cell may have no tags, as an address behind a link that is there for paper alone.
void FillCells(PageSheet& sheet) {
    std::map<int32_t, Rect> boxes;
    for (uint32_t i = 0; i < sheet.words.size(); ++i) {
        const SheetWord& word = sheet.words[i];
        if (const int32_t table = TableOf(sheet, i)) {
            const Rect box{word.left, word.y - word.size, word.right, word.y + word.size / 2};
            const auto [place, isNew] = boxes.try_emplace(table, box);
            if (!isNew) place->second = place->second.United(box);
        }
    }
    // Goes forward, so that a word just filled hands its tag on and a whole run takes that of the
    // last tagged word before it. A tag from a table has a box here, so the lookup adds none.
    for (uint32_t i = 1; i < sheet.words.size(); ++i) {
        const SheetWord& word = sheet.words[i];
        const int32_t before = TableOf(sheet, i - 1);
        if (!sheet.tags[i] && before && boxes[before].Contains({(word.left + word.right) / 2, word.y}))
            sheet.tags[i] = sheet.tags[i - 1];
    }
}

// Programs repeat the first rows of a table on each page without tags. Gives them those that they have where it begins.
void TagRepeatedRows(const PageSheet& first, int32_t table, double top, PageSheet& sheet) {
    constexpr int32_t kMostRows = 4;
    // A row has to be found whole before any of it is tagged, by text and left edge, above the
    // tagged part of the table. The first row that fails or has no words ends the search; rows
    // before it keep their tags.
    for (int32_t row = 0; row < kMostRows; ++row) {
        std::vector<std::pair<uint32_t, const ContentTag*>> found;
        size_t count = 0;
        for (uint32_t k = 0; k < first.words.size(); ++k) {
            if (TableOf(first, k) != table || first.tags[k]->cell.row != row) continue;
            ++count;
            for (uint32_t i = 0; i < sheet.words.size(); ++i) {
                if (sheet.tags[i] || sheet.words[i].y >= top ||
                    !AreAtOnePlace(sheet.words[i].left, first.words[k].left) ||
                    TextOfWord(sheet, i) != TextOfWord(first, k))
                    continue;
                found.emplace_back(i, first.tags[k]);
                break;
            }
        }
        if (count == 0 || found.size() < count) return;
        for (const auto& [word, tag] : found) sheet.tags[word] = tag;
    }
}

void TagHeadingRows(std::vector<PageSheet>& sheets) {
    struct Part {
        double top = HUGE_VAL;
        int32_t firstRow = INT32_MAX;
    };
    std::map<int32_t, const PageSheet*> begun;  // on which tables begin
    for (PageSheet& sheet : sheets) {
        std::map<int32_t, Part> parts;
        for (uint32_t i = 0; i < sheet.words.size(); ++i) {
            if (!TableOf(sheet, i)) continue;
            Part& part = parts[TableOf(sheet, i)];
            part.top = std::min<double>(part.top, sheet.words[i].y);
            part.firstRow = std::min(part.firstRow, sheet.tags[i]->cell.row);
        }
        for (const auto& [table, part] : parts) {
            // The pointer holds because the vector of sheets isn't resized here. If a table goes
            // on with row 21 on the next page, firstRow is 21 and the rows from 0 on are looked
            // for above it.
            const PageSheet* first = begun.try_emplace(table, &sheet).first->second;
            if (part.firstRow > 0 && first != &sheet) TagRepeatedRows(*first, table, part.top, sheet);
        }
    }
}

}  // namespace

// A binary search, which would miss tags that are out of order. Null stands for no tag, as for a
// negative mark.
const ContentTag* FindTag(const std::vector<ContentTag>& tags, int32_t page, int32_t mark) {
    if (mark < 0) return nullptr;
    const auto key = [](const ContentTag& tag) { return std::tuple(tag.page, tag.mark); };
    const auto tag = std::ranges::lower_bound(tags, std::tuple(page, mark), {}, key);
    return tag != tags.end() && key(*tag) == std::tuple(page, mark) ? &*tag : nullptr;
}

void ApplyTags(std::vector<PageSheet>& sheets, const std::vector<ContentTag>& tags) {
    if (tags.empty()) return;
    size_t words = 0, tagged = 0;
    for (PageSheet& sheet : sheets) {
        for (const SheetWord& word : sheet.words) {
            ++words;
            tagged += sheet.tags.emplace_back(FindTag(tags, sheet.page, word.mark)) != nullptr;
        }
    }
    // Half is not enough: 50 tagged words of 100 drop the tags, 51 may keep them. After that
    // sheet.tags is empty, not full of nulls.
    if (2 * tagged <= words || AreLinesTaggedApart(sheets)) {
        for (PageSheet& sheet : sheets) sheet.tags.clear();
        return;
    }
    for (PageSheet& sheet : sheets) FillCells(sheet);
    TagHeadingRows(sheets);
}

}  // namespace tavro
