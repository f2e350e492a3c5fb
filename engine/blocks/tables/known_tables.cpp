#include "engine/blocks/tables/known_tables.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/blocks/sheet/table_rules.h"
#include "engine/blocks/tables/ruled_tables.h"
#include "engine/blocks/tables/tagged_tables.h"

namespace tavro {

namespace {

// Frames side by side, each around a text: word processors have a row of cells for them. What is between them is an
// empty one.
void AddRowsOfFrames(const PageSheet& sheet, const WordIndices& words, std::vector<CellGrid>& tables) {
    constexpr double kSame = 2;
    std::vector<Rect> frames;
    for (const TableGrid& frame : FindFrames(sheet)) {
        const Rect box = frame.Box();
        const bool isInTable =
            std::ranges::any_of(tables, [&](const CellGrid& table) { return !table.Box().Intersected(box).IsEmpty(); });
        if (frame.ys.size() == 2 && !isInTable) frames.push_back(box);
    }
    std::ranges::sort(frames, {}, &Rect::x0);
    while (!frames.empty()) {
        const Rect first = frames[0];
        CellGrid grid;
        grid.ys = {first.y0, first.y1};
        std::erase_if(frames, [&](const Rect& frame) {
            if (std::abs(frame.y0 - first.y0) > kSame || std::abs(frame.y1 - first.y1) > kSame) return false;
            if (!grid.xs.empty() && frame.x0 < grid.xs.back() + kSame) return false;
            if (!grid.xs.empty()) grid.cells.push_back({0, grid.xs.size() - 1});
            CellGrid::Cell& cell = grid.cells.emplace_back(CellGrid::Cell{0, grid.xs.size()});
            for (const uint32_t i : words) {
                if (frame.Contains(MiddleOfWord(sheet.words[i]))) cell.words.push_back(i);
            }
            grid.xs.insert(grid.xs.end(), {frame.x0, frame.x1});
            return true;
        });
        // Keys and buttons stand in a sentence.
        constexpr double kNear = 20;
        const Rect around{grid.xs.front() - kNear, first.y0, grid.xs.back() + kNear, first.y1};
        const auto isInFrame = [&](uint32_t word) {
            return std::ranges::any_of(
                grid.cells, [&](const CellGrid::Cell& cell) { return std::ranges::binary_search(cell.words, word); });
        };
        const bool isInText = std::ranges::any_of(
            words, [&](uint32_t word) { return around.Contains(MiddleOfWord(sheet.words[word])) && !isInFrame(word); });
        if (grid.CountTexts() > 1 && !isInText) tables.push_back(std::move(grid));
    }
}

}  // namespace

std::vector<CellGrid> FindKnownTables(const PageSheet& sheet, const WordIndices& words) {
    std::vector<CellGrid> tables = FindRuledCells(sheet, words);
    AddTaggedTables(sheet, words, tables);
    AddRowsOfFrames(sheet, words, tables);
    return tables;
}

}  // namespace tavro
