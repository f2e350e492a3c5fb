#include "engine/content/reading/table_cells.h"

#include <utility>

#include "engine/content/operators/text_state.h"
#include "engine/content/reading/placed_words.h"

namespace tavro {

std::vector<TextCell> TableCellsOf(const PageText& page, const TextFlow& flow, std::span<const Rect> rules) {
    std::vector<TextStretch> words;
    ForEachWord(page, flow, [&](const PageWord& word) {
        words.push_back({word.place, word.place + word.text.size()});
    });
    PageTextItems items = PlaceWords(page, flow, rules);
    const Matrix toPage = items.turn.Inverted();
    const PageTextLayout layout = ArrangeTextItems(std::move(items));
    std::vector<TextCell> cells;
    int32_t index = 0;
    for (const PageTextRow& row : layout.rows) {
        for (const PageTextCell& cell : row.cells) {
            PageTextColumn column{cell.left, cell.right};
            if (row.table >= 0) {
                const std::vector<PageTextColumn>& columns = layout.tables[static_cast<size_t>(row.table)];
                if (static_cast<size_t>(cell.column) < columns.size())
                    column = columns[static_cast<size_t>(cell.column)];
            }
            TextCell& result = cells.emplace_back(TextCell{.words = {},
                                                           .row = index,
                                                           .table = row.table,
                                                           .column = cell.column,
                                                           .columnStart = toPage.Apply(Point{column.left, row.y}),
                                                           .columnEnd = toPage.Apply(Point{column.right, row.y})});
            for (size_t i = 0, end = 0; i < cell.words.size(); i = end) {
                for (end = i + 1; end < cell.words.size() && cell.words[end] == cell.words[end - 1] + 1; ++end) {
                }
                result.words.push_back({words[static_cast<size_t>(cell.words[i])].start,
                                        words[static_cast<size_t>(cell.words[end - 1])].end});
            }
        }
        ++index;
    }
    return cells;
}

std::vector<Rect> RulesOf(const PsrContent& content) {
    GraphicsFinder finder;
    TextStateTracker tracker;
    for (const PsrOp& op : content.ops) {
        tracker.Follow(op);
        finder.Operation(op, tracker.state, {}, {});
    }
    return finder.Rules();
}

}  // namespace tavro
