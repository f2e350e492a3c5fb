#include "engine/content/reading/blocks/cell_tables.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace tavro {
namespace {

using Align = ParagraphBlock::Align;

}  // namespace

void FillCell(TableCellBlock& cell, const PageSheet& sheet, const std::vector<SheetLine>& lines,
              const TextColumn& sides, const LinePitches& pitches) {
    for (const SheetLine& line : lines) {
        double start = 0;
        for (size_t i = 0; i < line.words.size(); ++i) {
            const SheetWord& word = sheet.words[line.words[i]];
            if (i == 0 || word.followsBlank || line.words[i] != line.words[i - 1] + 1) start = word.left;
            cell.widestWord = std::max(cell.widestWord, word.right - start);
        }
    }
    std::vector<ParagraphBlock>& texts = cell.paragraphs;
    double bottom = 0;
    for (PlacedParagraph& one : ParagraphsOf(sheet, lines, sides, pitches)) {
        // Cells have their own distances.
        one.block.before = texts.empty() ? 0 : std::max(0.0, one.top - bottom - one.block.pitch);
        bottom = one.bottom;
        texts.push_back(std::move(one.block));
    }
}

// Where the texts of a column end at one place and begin at several, they are set to its end.
Align AlignOfColumn(const std::vector<TextColumn>& texts) {
    constexpr double kSame = 1;
    const auto countAt = [&](auto place) {
        size_t most = 0;
        for (const TextColumn& one : texts) {
            most = std::max(most, static_cast<size_t>(std::ranges::count_if(texts, [&](const TextColumn& other) {
                                return std::abs(place(one) - place(other)) < kSame;
                            })));
        }
        return most;
    };
    const size_t lefts = countAt([](const TextColumn& text) { return text.left; });
    const size_t rights = countAt([](const TextColumn& text) { return text.right; });
    const size_t middles = countAt([](const TextColumn& text) { return (text.left + text.right) / 2; });
    if (texts.size() < 2 || lefts >= std::max(rights, middles)) return Align::Start;
    return rights >= middles ? Align::End : Align::Center;
}

void SetAlign(TableBlock& table, size_t column, Align align) {
    for (TableRowBlock& row : table.rows) {
        for (TableCellBlock& cell : row.cells) {
            if (static_cast<size_t>(cell.column) != column || cell.columns > 1) continue;
            for (ParagraphBlock& paragraph : cell.paragraphs) {
                if (paragraph.kind == ParagraphBlock::Kind::Item) continue;
                paragraph.align = align;
                paragraph.start = paragraph.indent = paragraph.end = 0;
            }
        }
    }
}

std::vector<double> EdgesOf(const std::vector<TextColumn>& columns) {
    constexpr double kMargin = 5.4;  // on each side of a cell's text
    std::vector<double> edges{columns.front().left - kMargin};
    for (size_t i = 1; i < columns.size(); ++i) {
        const double between = columns[i].left - columns[i - 1].right;
        // Texts that end at one place need the room in front of them.
        edges.push_back(between > 2 * kMargin ? std::max(columns[i - 1].right + kMargin, columns[i].left - kMargin)
                                              : columns[i].left - std::max(between, 0.0) / 2);
    }
    edges.push_back(columns.back().right + kMargin);
    return edges;
}

PlacedTable TableOfCells(const PageSheet& sheet, const CellGrid& grid, const LinePitches& pitches) {
    PlacedTable table;
    table.box = {grid.xs.front(), grid.ys.front(), grid.xs.back(), grid.ys.back()};
    table.block.start = grid.xs.front();
    table.block.readsLeft = sheet.isMirrored;
    for (size_t i = 1; i < grid.xs.size(); ++i) {
        table.block.widths.push_back(grid.xs[i] - grid.xs[i - 1]);
        table.columns.push_back({grid.xs[i - 1], grid.xs[i]});
    }
    table.block.rows.resize(grid.ys.size() - 1);
    // The fullest cell of a row tells how much room there is above and below its text.
    std::vector<double> rooms(grid.ys.size() - 1, HUGE_VAL);
    std::vector<std::vector<TextColumn>> texts(grid.xs.size() - 1);
    for (const CellGrid::Cell& cell : grid.cells) {
        TableCellBlock made{static_cast<int32_t>(cell.column), static_cast<int32_t>(cell.columns),
                            static_cast<int32_t>(cell.rows)};
        const size_t end = cell.column + cell.columns;
        const Rect box{grid.xs[cell.column], grid.ys[cell.row], grid.xs[end], grid.ys[cell.row + cell.rows]};
        table.words.insert(table.words.end(), cell.words.begin(), cell.words.end());
        for (const SheetArea& area : sheet.areas) {
            if (area.color != 0xFFFFFF && area.box.Contains({(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2}))
                made.color = area.color;
        }
        if (!cell.words.empty()) {
            const std::vector<SheetLine> lines = LinesOfWords(sheet, cell.words);
            double left = HUGE_VAL, right = -HUGE_VAL;
            for (const SheetLine& line : lines) {
                left = std::min(left, line.left);
                right = std::max(right, line.right);
                if (cell.columns == 1) texts[cell.column].push_back({line.left, line.right});
            }
            const double pad = std::clamp(left - box.x0, 0.0, 6.0);
            TextColumn sides{box.x0 + pad, std::max(box.x1 - pad, right)};
            if (grid.texts.empty())
                table.block.sidePadding =
                    std::clamp(std::min(left - box.x0, box.x1 - right), 0.0, table.block.sidePadding);
            else
                sides = {std::min(grid.texts[cell.column].left, left), std::max(grid.texts[end - 1].right, right)};
            FillCell(made, sheet, lines, sides, pitches);
            const double first = std::max(pitches.Of(lines[0].size), lines[0].y - lines[0].pictureTop);
            const double height = first + lines.back().y - lines[0].y;
            if (cell.rows == 1) rooms[cell.row] = std::min(rooms[cell.row], std::max(0.0, box.Height() - height) / 2);
        }
        table.block.rows[cell.row].cells.push_back(std::move(made));
    }
    for (size_t row = 0; row + 1 < grid.ys.size(); ++row) {
        table.block.rows[row].height = grid.ys[row + 1] - grid.ys[row];
        std::ranges::sort(table.block.rows[row].cells, {}, &TableCellBlock::column);
    }
    for (size_t column = 0; column < texts.size(); ++column)
        SetAlign(table.block, column, AlignOfColumn(texts[column]));
    std::erase(rooms, HUGE_VAL);
    std::ranges::sort(rooms);
    if (!rooms.empty()) table.block.padding = rooms[rooms.size() / 4];
    return table;
}

}  // namespace tavro
