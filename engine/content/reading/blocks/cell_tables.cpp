/*
 * Turns a grid of cells with known words into a table block: texts, row heights, padding, drawn
 * lines, colors and alignment. TableOfCells fills the cells one by one, and what FillCell measures
 * of each text is kept in a list of CellText. FitRows, BetweenRows and SetLines then work on the
 * table as a whole, and the alignment of columns comes last. A CellText names its cell by position
 * in the row, so the cells of a row may be sorted only once these measures have been used.
 */
#include "engine/content/reading/blocks/cell_tables.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace tavro {
namespace {

using Align = ParagraphBlock::Align;

constexpr double kAscent = 0.75, kDescent = 0.22;  // of the size of letters

// How much of each cell's side between two edges is drawn, along one of the ways in which lines run.
class DrawnSides {
  public:
    // `edges` lie across the lines, `cells` along them.
    DrawnSides(const std::vector<TextColumn>& edges, const std::vector<TextColumn>& cells)
        : edges_(edges), count_(cells.size() - 1), covered_(edges.size() * count_) {
        // The middle of each range stands for the edge itself, so n ranges give n - 1 stretches
        // between them, and `covered_` has one row of stretches for each edge.
        for (const TextColumn& cell : cells) starts_.push_back((cell.left + cell.right) / 2);
    }

    // Credits a rule to each edge whose range holds `place`, split over the stretches it crosses.
    // With starts at 0, 100 and 200, a rule from 50 to 150 adds 50 to the first stretch and 50 to
    // the second.
    void Add(double place, double from, double to) {
        for (size_t edge = 0; edge < edges_.size(); ++edge) {
            if (place < edges_[edge].left || place > edges_[edge].right) continue;
            // The stretch that holds `from` is the one before the first start beyond it. A rule
            // that begins before the table gives -1 here, which is raised to 0.
            const auto first = std::ranges::upper_bound(starts_, from) - starts_.begin();
            for (auto i = static_cast<size_t>(std::max<ptrdiff_t>(first - 1, 0)); i < count_ && starts_[i] < to; ++i)
                covered_[edge * count_ + i] += std::min(to, starts_[i + 1]) - std::max(from, starts_[i]);
        }
    }

    // The stretches from `from` up to but without `to` count together, so a merged cell is judged
    // by its whole side. Over two columns of 100 and 40 the limit is 84, and a rule under the
    // first alone is enough.
    bool IsDrawn(size_t edge, size_t from, size_t to) const {
        constexpr double kLeast = 0.6;
        double covered = 0;
        for (size_t i = from; i < to; ++i) covered += covered_[edge * count_ + i];
        return covered > kLeast * (starts_[to] - starts_[from]);
    }

  private:
    // Held by reference, so the ranges must outlive this object.
    const std::vector<TextColumn>& edges_;
    const size_t count_;
    std::vector<double> starts_, covered_;
};

// What surrounds edges of which nothing but the place is known.
std::vector<TextColumn> Around(const std::vector<double>& edges) {
    constexpr double kReach = 2.5;
    std::vector<TextColumn> around;
    for (const double edge : edges) around.push_back({edge - kReach, edge + kReach});
    return around;
}

// What stands above a table may be a little higher in another font. Where it ends low on its page, empty room in its
// rows makes up for that, or the last one would go over.
void LeaveRoomBelow(TableBlock& table, const PageSheet& sheet, const std::vector<double>& ys,
                    const std::vector<CellText>& texts) {
    constexpr double kLow = 0.8, kShare = 0.1, kMost = 30;  // of the page, of the empty room, and points
    // Rows shrink only where the table ends in the lowest fifth of the page.
    if (ys.back() < kLow * sheet.height) return;
    std::vector<double> filled(table.rows.size());
    for (const CellText& text : texts) {
        // A text that runs over several rows doesn't tell how full one of them is.
        if (table.rows[text.row].cells[text.cell].rows > 1) continue;
        filled[text.row] = std::max(filled[text.row], text.bottom - text.top + 2 * table.padding);
    }
    double left = kMost;
    for (size_t row = 0; row < table.rows.size(); ++row) {
        // A row of 40 whose text and padding take 20 gives up 2. One that is already too full
        // gives nothing, and `left` keeps the sum for the table within `kMost`.
        const double less = std::clamp(kShare * (table.rows[row].height - filled[row]), 0.0, left);
        table.rows[row].height -= less;
        left -= less;
    }
}

}  // namespace

// Needs at least one line, and paragraphs that come of it. The caller has to set `row` and `cell`
// of the result, which only it knows.
CellText FillCell(TableCellBlock& cell, const PageSheet& sheet, const std::vector<SheetLine>& lines,
                  const TextColumn& sides, const LinePitches& pitches) {
    for (const SheetLine& line : lines) {
        double start = 0;
        for (size_t i = 0; i < line.words.size(); ++i) {
            const SheetWord& word = sheet.words[line.words[i]];
            // Words that follow each other without a blank can't be parted, so they are measured
            // as one. Two that run from 10 to 30 and from 30 to 45 make a width of 35.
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
    const SheetLine &first = lines.front(), &last = lines.back();
    // A picture in the first line may rise above the usual distance of lines. Without one, a
    // single line at y 100 with size 10 and pitch 12 gives top 90.2, bottom 102.2 and letters
    // 92.5, so its height is just the pitch.
    const double height = std::max(texts.front().pitch, first.y - first.pictureTop);
    return {.top = first.y + kDescent * first.size - height,
            .bottom = last.y + kDescent * last.size,
            .letters = first.y - kAscent * first.size};
}

// Takes the heights from the edges, then one padding for the whole table, the smallest room found
// above or below any text. What a cell has beyond that becomes its place or a distance before its
// first paragraph.
void FitRows(TableBlock& table, const PageSheet& sheet, const std::vector<double>& ys,
             const std::vector<CellText>& texts) {
    constexpr double kSame = 2, kClosest = 1.05;  // points, and of the size of letters
    struct Room {
        TableCellBlock* cell;
        double above, below;
    };
    std::vector<Room> rooms;
    for (size_t row = 0; row < table.rows.size(); ++row) table.rows[row].height = ys[row + 1] - ys[row];
    // Starts at infinity so that the first text sets it. Without texts that would remain, hence 0.
    table.padding = texts.empty() ? 0 : HUGE_VAL;
    for (const CellText& text : texts) {
        TableCellBlock& cell = table.rows[text.row].cells[text.cell];
        const size_t end = std::min(text.row + static_cast<size_t>(cell.rows), table.rows.size());
        const double height = ys[end] - ys[text.row];
        Room room{&cell, text.top - ys[text.row], ys[end] - text.bottom};
        ParagraphBlock& first = cell.paragraphs.front();
        // The usual distance of lines may be wider than a row that has one line.
        if (const double missing = text.bottom - text.top - height; missing > 0 && !first.pieces.empty()) {
            // With pitch 14, size 10 and a row of 12, 2 are missing and the pitch becomes 12. It
            // never goes below 1.05 of the size, here 10.5, and the next lines keep it from
            // growing.
            const double pitch = std::max(first.pitch - missing, kClosest * first.pieces.front().look.size);
            room.above += std::max(first.pitch - pitch, 0.0);
            first.pitch = std::min(first.pitch, pitch);
        }
        table.padding = std::min({table.padding, std::max(room.above, 0.0), std::max(room.below, 0.0)});
        rooms.push_back(room);
    }
    // Needs the final padding. The rooms measured above still refer to the original edges, not to
    // the rows made lower here.
    LeaveRoomBelow(table, sheet, ys, texts);
    // A second pass, since the padding is known only after all texts. The rooms point into the
    // rows, so no cell may be added or moved until it is done.
    for (const Room& room : rooms) {
        const double above = room.above - table.padding, below = room.below - table.padding;
        if (above < kSame || above + below < 2 * kSame) continue;
        // Room of 10 above and 8.5 below counts as the middle. With 20 above and 5 below the text
        // stays at the top, and the 20 go before its first paragraph.
        if (std::abs(above - below) < std::max(kSame, 0.2 * above)) {
            room.cell->place = TableCellBlock::Place::Middle;
        } else if (below < kSame) {
            room.cell->place = TableCellBlock::Place::Bottom;
        } else {
            room.cell->paragraphs.front().before += above;
        }
    }
}

// Gives one range more than there are columns: the gaps between texts, and a strip of 12 on each
// outer side. A line drawn anywhere in a gap then belongs to that edge.
std::vector<TextColumn> BetweenColumns(const std::vector<TextColumn>& columns) {
    constexpr double kOutside = 12;
    std::vector<TextColumn> between{{columns.front().left - kOutside, columns.front().left}};
    for (size_t i = 1; i < columns.size(); ++i) between.push_back({columns[i - 1].right, columns[i].left});
    between.push_back({columns.back().right, columns.back().right + kOutside});
    return between;
}

// Each range reaches from the lowest text that ends at an edge to the highest letters that begin
// there, and at least 2.5 to both sides. With an edge at 100, text ending at 94 and letters from
// 108, a rule between 94 and 108 belongs to it.
std::vector<TextColumn> BetweenRows(const TableBlock& table, const std::vector<double>& ys,
                                    const std::vector<CellText>& texts) {
    constexpr double kOutside = 6;
    std::vector<TextColumn> between = Around(ys);
    std::vector<double> letters(ys.size(), HUGE_VAL), ends(ys.size(), -HUGE_VAL);
    for (const CellText& text : texts) {
        const auto rows = static_cast<size_t>(table.rows[text.row].cells[text.cell].rows);
        letters[text.row] = std::min(letters[text.row], text.letters);
        // A text over several rows bounds the edge at which it ends, not those it crosses.
        const size_t end = std::min(text.row + rows, ys.size() - 1);
        ends[end] = std::max(ends[end], text.bottom);
    }
    for (size_t i = 0; i < ys.size(); ++i) {
        TextColumn& edge = between[i];
        // Where no text ends, the range isn't widened upwards, except above the first row.
        edge.left = std::min(edge.left, std::isfinite(ends[i]) ? ends[i] : ys[i] - (i == 0 ? kOutside : 0));
        edge.right = std::max(edge.right, std::isfinite(letters[i]) ? letters[i] : ys[i] + kOutside);
    }
    return between;
}

void SetLines(TableBlock& table, const PageSheet& sheet, const std::vector<TextColumn>& xs,
              const std::vector<TextColumn>& ys) {
    DrawnSides levels(ys, xs), uprights(xs, ys);
    for (const Rect& rule : sheet.rules) {
        // Rules are thin boxes: the longer side tells the way they run, and their middle tells the
        // place.
        if (rule.Width() >= rule.Height())
            levels.Add((rule.y0 + rule.y1) / 2, rule.x0, rule.x1);
        else
            uprights.Add((rule.x0 + rule.x1) / 2, rule.y0, rule.y1);
    }
    for (size_t row = 0; row < table.rows.size(); ++row) {
        for (TableCellBlock& cell : table.rows[row].cells) {
            const auto left = static_cast<size_t>(cell.column);
            // A span that would reach past the grid ends at its last edge, so the look-up stays
            // within the ranges.
            const size_t right = std::min(left + static_cast<size_t>(cell.columns), xs.size() - 1);
            const size_t bottom = std::min(row + static_cast<size_t>(cell.rows), ys.size() - 1);
            cell.lines = {.above = levels.IsDrawn(row, left, right),
                          .below = levels.IsDrawn(bottom, left, right),
                          .before = uprights.IsDrawn(left, row, bottom),
                          .behind = uprights.IsDrawn(right, row, bottom)};
        }
    }
}

// Where the texts of a column end at one place and begin at several, they are set to its end.
Align AlignOfColumn(const std::vector<TextColumn>& texts) {
    constexpr double kSame = 1;
    // Finds the largest number of texts that share a place, to within a point of one of them.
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
    // Ties go to the start, then to the end. Texts that begin at 150, 160 and 170 and all end at
    // 200 count 1 for lefts and middles but 3 for rights, which gives the end. A single text tells
    // nothing and stays at the start.
    if (texts.size() < 2 || lefts >= std::max(rights, middles)) return Align::Start;
    return rights >= middles ? Align::End : Align::Center;
}

void SetAlign(TableBlock& table, size_t column, Align align) {
    for (TableRowBlock& row : table.rows) {
        for (TableCellBlock& cell : row.cells) {
            if (static_cast<size_t>(cell.column) != column || cell.columns > 1) continue;
            for (ParagraphBlock& paragraph : cell.paragraphs) {
                // List items keep their own alignment and indents.
                if (paragraph.kind == ParagraphBlock::Kind::Item) continue;
                paragraph.align = align;
                paragraph.start = paragraph.indent = paragraph.end = 0;
            }
        }
    }
}

// Gives one edge more than there are columns, which must not be empty.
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
    std::vector<CellText> placed;
    std::vector<std::vector<TextColumn>> texts(grid.xs.size() - 1);
    for (const CellGrid::Cell& cell : grid.cells) {
        TableCellBlock made{static_cast<int32_t>(cell.column), static_cast<int32_t>(cell.columns),
                            static_cast<int32_t>(cell.rows)};
        const size_t end = cell.column + cell.columns;
        const Rect box{grid.xs[cell.column], grid.ys[cell.row], grid.xs[end], grid.ys[cell.row + cell.rows]};
        table.words.insert(table.words.end(), cell.words.begin(), cell.words.end());
        for (const SheetArea& area : sheet.areas) {
            // The middle of the cell decides, and the last fitting area wins. White ones are
            // passed over, so they don't replace a color found before.
            if (area.color != 0xFFFFFF && area.box.Contains({(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2}))
                made.color = area.color;
        }
        if (!cell.words.empty()) {
            const std::vector<SheetLine> lines = LinesOfWords(sheet, cell.words);
            double left = HUGE_VAL, right = -HUGE_VAL;
            for (const SheetLine& line : lines) {
                left = std::min(left, line.left);
                right = std::max(right, line.right);
                // Only cells of one column tell how its texts are aligned, and each line counts by
                // itself.
                if (cell.columns == 1) texts[cell.column].push_back({line.left, line.right});
            }
            const double pad = std::clamp(left - box.x0, 0.0, 6.0);
            TextColumn sides{box.x0 + pad, std::max(box.x1 - pad, right)};
            // Where lines tell the edges, the side padding shrinks to the smallest room found
            // beside any text. Otherwise the column's texts bound the cell, widened where a line
            // goes beyond them.
            if (grid.texts.empty())
                table.block.sidePadding =
                    std::clamp(std::min(left - box.x0, box.x1 - right), 0.0, table.block.sidePadding);
            else
                sides = {std::min(grid.texts[cell.column].left, left), std::max(grid.texts[end - 1].right, right)};
            CellText& text = placed.emplace_back(FillCell(made, sheet, lines, sides, pitches));
            text.row = cell.row;
            // The cell isn't in its row yet, so the present size is the position it will get.
            text.cell = table.block.rows[cell.row].cells.size();
        }
        table.block.rows[cell.row].cells.push_back(std::move(made));
    }
    FitRows(table.block, sheet, grid.ys, placed);
    if (grid.texts.empty())
        SetLines(table.block, sheet, Around(grid.xs), Around(grid.ys));
    else
        SetLines(table.block, sheet, BetweenColumns(grid.texts), BetweenRows(table.block, grid.ys, placed));
    // From here on the positions in `placed` no longer hold.
    for (TableRowBlock& row : table.block.rows) std::ranges::sort(row.cells, {}, &TableCellBlock::column);
    for (size_t column = 0; column < texts.size(); ++column)
        SetAlign(table.block, column, AlignOfColumn(texts[column]));
    return table;
}

}  // namespace tavro
