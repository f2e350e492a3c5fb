#include "engine/content/reading/table_cells.h"

#include <utility>

#include "engine/content/reading/placed_words.h"

namespace tavro {

std::vector<TextCell> TableCellsOf(const PageText& page, std::span<const Rect> rules) {
    const TextFlow flow = JoinTextRuns(page, ReadableRuns(page));
    std::vector<TextStretch> words;
    ForEachWord(page, flow, [&](const PageWord& word) {
        words.push_back({word.place, word.place + word.text.size()});
    });
    PageTextItems items = PlaceWords(page, flow, rules);
    const Matrix toPage = items.turn.Inverted();
    const PageTextLayout layout = ArrangeTextItems(std::move(items));
    std::vector<TextCell> cells;
    for (const PageTextRow& row : layout.rows) {
        for (const PageTextCell& cell : row.cells) {
            PageTextColumn column{cell.left, cell.right};
            if (row.table >= 0) {
                const std::vector<PageTextColumn>& columns = layout.tables[static_cast<size_t>(row.table)];
                if (static_cast<size_t>(cell.column) < columns.size())
                    column = columns[static_cast<size_t>(cell.column)];
            }
            TextCell& result = cells.emplace_back(TextCell{.parts = {},
                                                           .table = row.table,
                                                           .column = cell.column,
                                                           .columnStart = toPage.Apply(Point{column.left, row.y}),
                                                           .columnEnd = toPage.Apply(Point{column.right, row.y})});
            for (size_t i = 0, end = 0; i < cell.words.size(); i = end) {
                for (end = i + 1; end < cell.words.size() && cell.words[end] == cell.words[end - 1] + 1; ++end) {
                }
                const size_t from = words[static_cast<size_t>(cell.words[i])].start;
                const size_t to = words[static_cast<size_t>(cell.words[end - 1])].end;
                const std::vector<RunPart> parts = PartsOf(std::span(flow.places).subspan(from, to - from));
                result.parts.insert(result.parts.end(), parts.begin(), parts.end());
            }
        }
    }
    return cells;
}

}  // namespace tavro
