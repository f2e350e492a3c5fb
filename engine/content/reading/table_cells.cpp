/*
 * Turns the words of a page into cells that know their row, table and column, and collects the
 * straight rules that a content stream draws. TableCellsOf lists the words with their stretch of
 * the flow and their quarter turn, lays out the words of each turn on their own, and AddCells
 * numbers the outcome on from the turns before. The layout names words by their index in that
 * list, so its order must stay that in which ForEachWord reports them.
 */
#include "engine/content/reading/table_cells.h"

#include <algorithm>
#include <utility>

#include "engine/content/operators/text_state.h"
#include "engine/content/reading/placed_words.h"

namespace tavro {

namespace {

struct WordPlace {
    TextStretch stretch;
    int32_t quarterTurn;
};

// `rows` and `tables` count those of the text that was turned otherwise.
void AddCells(PageTextItems items, std::span<const WordPlace> words, int32_t& rows, int32_t& tables,
              std::vector<TextCell>& cells) {
    // Has to be taken before the items are moved away; it leads from the turned space back to the
    // page.
    const Matrix toPage = items.turn.Inverted();
    const PageTextLayout layout = ArrangeTextItems(std::move(items));
    for (const PageTextRow& row : layout.rows) {
        for (const PageTextCell& cell : row.cells) {
            Span column{cell.left, cell.right};
            if (row.table >= 0) {
                const std::vector<Span>& columns = layout.tables[static_cast<size_t>(row.table)];
                // A column number that the table does not have leaves the cell its own edges.
                if (static_cast<size_t>(cell.column) < columns.size())
                    column = columns[static_cast<size_t>(cell.column)];
            }
            TextCell& result = cells.emplace_back(TextCell{.words = {},
                                                           .row = rows,
                                                           .table = row.table < 0 ? -1 : tables + row.table,
                                                           .column = cell.column,
                                                           .columnStart = toPage.Apply(Point{column.left, row.y}),
                                                           .columnEnd = toPage.Apply(Point{column.right, row.y})});
            for (size_t i = 0, end = 0; i < cell.words.size(); i = end) {
                // Words 4, 5, 6 and 9 give two stretches: from the start of 4 to the end of 6, and
                // 9 alone.
                for (end = i + 1; end < cell.words.size() && cell.words[end] == cell.words[end - 1] + 1; ++end) {
                }
                result.words.push_back({words[static_cast<size_t>(cell.words[i])].stretch.start,
                                        words[static_cast<size_t>(cell.words[end - 1])].stretch.end});
            }
        }
        ++rows;
    }
    tables += static_cast<int32_t>(layout.tables.size());
}

}  // namespace

std::vector<TextCell> TableCellsOf(const PageText& page, const TextFlow& flow, std::span<const Rect> rules) {
    std::vector<WordPlace> words;
    const TextObjects objects(page, flow);
    const auto add = [&](const PageWord& word) {
        words.push_back({{word.place, word.place + word.text.size()}, QuarterTurnOf(word.start, word.end)});
    };
    ForEachWord(page, flow, add, &objects);
    std::vector<TextCell> cells;
    int32_t rows = 0, tables = 0;
    for (int32_t turn = 0; turn < kQuarterTurns; ++turn) {
        if (!std::ranges::count(words, turn, &WordPlace::quarterTurn)) continue;
        PageTextItems items = PlaceWords(page, flow, rules, turn);
        // Words of other turns go, so that a word is laid out for its own turn alone.
        std::erase_if(items.words, [&](const PageTextItem& item) {
            return words[static_cast<size_t>(item.order)].quarterTurn != turn;
        });
        AddCells(std::move(items), words, rows, tables, cells);
    }
    return cells;
}

std::vector<Rect> RulesOf(const PsrContent& content) {
    GraphicsFinder finder;
    TextStateTracker tracker;
    for (const PsrOp& op : content.ops) {
        // Comes first, since the finder is given the state as the operation leaves it.
        tracker.Follow(op);
        finder.Operation(op, tracker.state, {}, {});
    }
    return finder.Rules();
}

}  // namespace tavro
