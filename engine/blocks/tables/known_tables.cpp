/*
 * Collects the grids of cells that drawn lines, tags and rows of frames tell, and marks the words
 * of a page with them. FindKnownCells turns the page into a sheet, applies the tags, has
 * FindKnownTables gather the grids and passes each to SetCells. Sheet and items have their words
 * in the same order, so one index serves both.
 */
#include "engine/blocks/tables/known_tables.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "engine/blocks/sheet/sheet_tags.h"
#include "engine/blocks/sheet/table_rules.h"
#include "engine/blocks/tables/ruled_tables.h"
#include "engine/blocks/tables/tagged_tables.h"

namespace tavro {
namespace {

// Frames side by side, each around a text: word processors have a row of cells for them. What is between them is an
// empty one.
void AddRowsOfFrames(const PageSheet& sheet, const WordIndices& words, std::vector<CellGrid>& tables) {
    std::vector<Rect> frames;
    for (const TableGrid& frame : FindFrames(sheet)) {
        const Rect box = frame.Box();
        const bool isInTable =
            std::ranges::any_of(tables, [&](const CellGrid& table) { return !table.Box().Intersected(box).IsEmpty(); });
        // Counts frames of a single row where no table is yet, so ruled and tagged tables have to
        // be in `tables` before.
        if (frame.ys.size() == 2 && !isInTable) frames.push_back(box);
    }
    std::ranges::sort(frames, {}, &Rect::x0);
    while (!frames.empty()) {
        // A copy, as erase_if moves the elements of `frames` while the row is gathered.
        const Rect first = frames[0];
        CellGrid grid;
        grid.ys = {first.y0, first.y1};
        size_t inFrames = 0;  // words
        // Frames from 10 to 50 and from 70 to 110 give the edges 10, 50, 70 and 110: columns 0 and
        // 2 hold their words, column 1 is the empty one between. A frame that overlaps the last
        // one taken stays for a later round.
        std::erase_if(frames, [&](const Rect& frame) {
            if (!AreInOneRow(frame, first)) return false;
            if (!grid.xs.empty() && frame.x0 < grid.xs.back() + kAtOnePlace) return false;
            if (!grid.xs.empty()) grid.cells.push_back({0, grid.xs.size() - 1});
            grid.cells.push_back({0, grid.xs.size(), 1, 1, WordsWithin(sheet, words, frame)});
            inFrames += grid.cells.back().words.size();
            grid.xs.insert(grid.xs.end(), {frame.x0, frame.x1});
            return true;
        });
        // Keys and buttons stand in a sentence.
        constexpr double kNear = 20;
        // Words beside or between the frames make the count in this wider strip larger than
        // `inFrames`. The frames have left the list either way and aren't tried again.
        const Rect around{grid.xs.front() - kNear, first.y0, grid.xs.back() + kNear, first.y1};
        const bool isInText = WordsWithin(sheet, words, around).size() > inFrames;
        if (grid.CountTexts() > 1 && !isInText) tables.push_back(std::move(grid));
    }
}

// Tells words their cells. Tables in cells count as tables of their own. A list there that only its texts tell may
// leave out the columns that have none: its places tell more, below the headings in boxes.
void SetCells(PageTextItems& items, const CellGrid& table, int32_t& number) {
    // Kept apart, as the calls for inner tables raise `number`. They run after the cell's own
    // words are marked, so a word listed in both ends up in the inner table.
    const int32_t own = ++number;
    for (const CellGrid::Cell& cell : table.cells) {
        const KnownCell known{.table = own,
                              .row = static_cast<int32_t>(cell.row),
                              .column = static_cast<int32_t>(cell.column),
                              .columns = static_cast<int32_t>(cell.columns),
                              .allColumns = static_cast<int32_t>(table.xs.size()) - 1,
                              .left = table.xs[cell.column],
                              .right = table.xs[cell.column + cell.columns]};
        for (const uint32_t word : cell.words) items.words[word].known = known;
        for (const CellGrid& inner : cell.inner) {
            if (inner.texts.empty()) SetCells(items, inner, number);
        }
    }
}

}  // namespace

std::vector<CellGrid> FindKnownTables(const PageSheet& sheet, const WordIndices& words) {
    std::vector<CellGrid> tables = FindRuledCells(sheet, words);
    AddTaggedTables(sheet, words, tables);
    AddRowsOfFrames(sheet, words, tables);
    return tables;
}

PageSheet SheetOf(const PageTextItems& items, const PageInk& ink, int32_t page) {
    PageSheet sheet;
    sheet.page = page;
    sheet.looks.emplace_back();
    sheet.lookStarts.push_back({0, 0});
    for (const PageTextItem& item : items.words) {
        SheetWord& word = sheet.words.emplace_back();
        word.left = static_cast<float>(item.left);
        word.right = static_cast<float>(item.right);
        // Items count y upwards, the sheet downwards: 700 becomes -700, and 690, which is lower on
        // the page, the larger -690.
        word.y = static_cast<float>(-item.y);
        word.size = static_cast<float>(item.height);
        word.start = static_cast<uint32_t>(sheet.text.size());
        sheet.text += item.text;
        word.end = static_cast<uint32_t>(sheet.text.size());
        word.blanks = item.blanks;
        word.followsBlank = item.followsBlank;
        word.cell = item.cell;
        // Needs the marks sorted by place. The search may stop at the mark of a later place, hence
        // the second comparison.
        const auto mark = std::ranges::lower_bound(ink.textMarks, item.source, {}, &PageInk::Mark::place);
        if (mark != ink.textMarks.end() && mark->place == item.source) word.mark = mark->mark;
    }
    // Brings rules and areas to the directions of the words: the turn of the text, and the same
    // change of sign in y.
    const Matrix toSheet = items.turn * Matrix{1, 0, 0, -1, 0, 0};
    for (const Rect& rule : ink.rules) sheet.rules.push_back(toSheet.Apply(rule));
    for (const PageInk::Area& area : ink.areas) sheet.areas.push_back({toSheet.Apply(area.box), area.color});
    return sheet;
}

void FindKnownCells(PageTextItems& items, const PageInk& ink, int32_t page, const std::vector<ContentTag>& tags) {
    if (items.words.empty() || (ink.rules.empty() && tags.empty())) return;
    std::vector<PageSheet> sheets{SheetOf(items, ink, page)};
    ApplyTags(sheets, tags);
    WordIndices words(items.words.size());
    std::iota(words.begin(), words.end(), 0u);
    int32_t number = 0;
    // The number runs on through all tables of the page, inner ones included, and the first gets
    // 1.
    for (const CellGrid& table : FindKnownTables(sheets[0], words)) SetCells(items, table, number);
}

}  // namespace tavro
