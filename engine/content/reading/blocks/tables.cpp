/*
 * Finds tables on a sheet, either in grids of drawn lines or by the places of words alone, and
 * joins a table with its continuation. Words without a grid are arranged into rows and columns,
 * which must then prove to be no list, outline or running text; what passes is cut into parts, and
 * PlainTable turns each into rows and cells. Baselines on a sheet grow downwards but those of the
 * arranged rows grow upwards, so the sign changes wherever the two meet. Cells of arranged rows
 * name their words by index into the sheet, which ties both views together.
 */
#include "engine/content/reading/blocks/tables.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <set>
#include <utility>

#include "engine/api/page_tables.h"
#include "engine/content/reading/blocks/cell_tables.h"
#include "engine/content/reading/blocks/table_rules.h"
#include "engine/content/reading/characters.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

using Align = ParagraphBlock::Align;

// The y of a word is its baseline, so the middle lies above it: at size 10 and baseline 100 it is
// 97. A word that stands right on a line thus falls into the cell over that line.
Point MiddleOf(const SheetWord& word) {
    return {(word.left + word.right) / 2, word.y - 0.3 * word.size};
}

// ---- Tables with cells between lines

// Where rows begin that no line parts, by the first baselines of their texts: as on many invoices, where a column of
// numbers and another one of short texts tell them. Empty where there is one row.
std::vector<double> RowsWithoutLines(const PageSheet& sheet,
                                     const std::vector<std::pair<Rect, const WordIndices*>>& cells) {
    constexpr double kSameLine = 2, kShort = 0.8;  // points, and of a cell's width
    constexpr size_t kLeastRows = 3;
    std::vector<std::vector<double>> columns;
    bool hasNumbers = false;
    for (const auto& [box, words] : cells) {
        if (words->empty()) continue;
        const std::vector<SheetLine> lines = LinesOfWords(sheet, *words);
        const auto isShort = [&, width = box.Width()](const SheetLine& line) { return line.Width() < kShort * width; };
        // A column has a say only if it has three lines or more and each is shorter than 0.8 of
        // the cell's width. Wrapped text fills its cell and drops out here, as its lines are no
        // rows.
        if (lines.size() < kLeastRows || !std::ranges::all_of(lines, isShort)) continue;
        std::vector<double>& column = columns.emplace_back();
        for (const SheetLine& line : lines) column.push_back(line.y);
        hasNumbers |= std::ranges::all_of(lines, [&](const SheetLine& line) {
            const std::u16string text = TextOfLine(sheet, line);
            // A line of a number may carry a unit or currency: "12.50 EUR" has three letters and
            // passes, "Page 12" has four and does not.
            return std::ranges::any_of(text, base::IsDigit) && std::ranges::count_if(text, base::IsLetter) < 4;
        });
    }
    // Columns of different length are never the same, since the comparison fails on unequal sizes
    // before any tolerance matters.
    const auto isSame = [&](const std::vector<double>& one, const std::vector<double>& other) {
        return std::ranges::equal(one, other, [&](double a, double b) { return std::abs(a - b) < kSameLine; });
    };
    // Without a column of numbers nothing is compared, and the drawn row stays whole. Otherwise
    // the first two columns that agree line by line give the baselines.
    for (size_t i = 0; hasNumbers && i < columns.size(); ++i) {
        for (size_t k = i + 1; k < columns.size(); ++k) {
            if (isSame(columns[i], columns[k])) return columns[i];
        }
    }
    return {};
}

// Gives each word to the cell that holds its middle, then parts drawn rows further where
// RowsWithoutLines finds several in one, and leaves the cells' contents to TableOfCells. Cells
// that span rows or columns are resolved through a map of places, so a word needs only its row and
// column in the grid.
PlacedTable TableOfGrid(const PageSheet& sheet, const TableGrid& grid, const WordIndices& words,
                        const LinePitches& pitches) {
    const std::vector<TableGrid::Cell> cells = grid.Cells();
    const size_t rows = grid.ys.size() - 1, columns = grid.xs.size() - 1;
    // Places are numbered row by row. With 3 columns, a cell at row 1 and column 1 that is 2
    // columns wide owns the places 4 and 5.
    std::vector<size_t> owners(rows * columns);  // the cell at each place
    std::vector<std::vector<size_t>> cellsOf(rows);
    std::vector<bool> areJoined(rows);  // with others, by cells that reach over them
    for (size_t i = 0; i < cells.size(); ++i) {
        cellsOf[cells[i].row].push_back(i);
        for (size_t row = cells[i].row; row < cells[i].row + cells[i].rows; ++row) {
            if (cells[i].rows > 1) areJoined[row] = true;
            std::fill_n(owners.begin() + static_cast<ptrdiff_t>(row * columns + cells[i].column), cells[i].columns, i);
        }
    }
    const auto indexOf = [](const std::vector<double>& edges, double place) {
        // An edge belongs to the cell behind it: with edges 0, 20 and 50, the place 20 gives 1. A
        // place before the first edge wraps around to the greatest size_t and one past the last
        // edge gives the number of cells, so a single comparison with that number rules out both.
        return static_cast<size_t>(std::ranges::upper_bound(edges, place) - edges.begin()) - 1;
    };
    std::vector<WordIndices> inside(cells.size());
    for (const uint32_t i : words) {
        const Point middle = MiddleOf(sheet.words[i]);
        const size_t row = indexOf(grid.ys, middle.y), column = indexOf(grid.xs, middle.x);
        if (row < rows && column < columns) inside[owners[row * columns + column]].push_back(i);
    }
    const auto boxOf = [&](const TableGrid::Cell& cell) {
        return Rect{grid.xs[cell.column], grid.ys[cell.row], grid.xs[cell.column + cell.columns],
                    grid.ys[cell.row + cell.rows]};
    };

    CellGrid made{grid.xs, {}, {}, {}};
    // Maps a drawn row to the first of the rows made from it. One more entry for the end lets the
    // rows of a cell be read as the range from firsts[row] to firsts[row + rows].
    std::vector<size_t> firsts;  // of the rows between lines, among all
    bool areLinesMissing = false;
    for (size_t row = 0; row < rows; ++row) {
        firsts.push_back(made.ys.size());
        made.ys.push_back(grid.ys[row]);
        std::vector<std::pair<Rect, const WordIndices*>> own;
        for (const size_t i : cellsOf[row]) own.emplace_back(boxOf(cells[i]), &inside[i]);
        // A row that a taller cell reaches over is not parted, as that cell has one text for
        // several drawn rows and gives no baselines for this one alone.
        const std::vector<double> lines = areJoined[row] ? std::vector<double>() : RowsWithoutLines(sheet, own);
        // The new edge lies just below the baseline above: for baselines 100 and 120 it is 102.
        // The whole height of the lower text then belongs to the lower row. The loop starts at 1
        // because the drawn line already begins the first row.
        for (size_t i = 1; i < lines.size(); ++i) made.ys.push_back(lines[i] - 0.9 * (lines[i] - lines[i - 1]));
        areLinesMissing |= !lines.empty();
    }
    firsts.push_back(made.ys.size());
    made.ys.push_back(grid.ys.back());
    for (size_t i = 0; i < cells.size(); ++i) {
        const TableGrid::Cell& cell = cells[i];
        const size_t first = firsts[cell.row], end = firsts[cell.row + cell.rows];
        if (cell.rows > 1) {
            // Such a cell stays one cell, and its height is counted in the made rows, not in the
            // drawn ones.
            made.cells.push_back({first, cell.column, end - first, cell.columns, std::move(inside[i])});
            continue;
        }
        // The cells made for one drawn cell follow each other without a gap, so the cell of a row
        // is found at next + row - first. Nothing else may be added between them.
        const size_t next = made.cells.size();
        for (size_t row = first; row < end; ++row) made.cells.push_back({row, cell.column, 1, cell.columns, {}});
        for (const uint32_t word : inside[i]) {
            // The same middle as before decides, now among the finer edges. The clamp keeps a word
            // within the rows made from its own cell.
            const size_t row =
                std::clamp(indexOf(made.ys, sheet.words[word].y - 0.3 * sheet.words[word].size), first, end - 1);
            made.cells[next + row - first].words.push_back(word);
        }
    }
    PlacedTable table = TableOfCells(sheet, made, pitches);
    table.block.hasOuterLines = table.block.hasUprightLines = true;
    // One parted row is enough to deny level lines for the whole table, since the block has a
    // single flag for all its rows.
    table.block.hasLevelLines = !areLinesMissing;
    return table;
}

// ---- Tables told by the places of their words

PageTextLayout LayoutOf(const PageSheet& sheet, const WordIndices& words) {
    PageTextItems items;
    for (const uint32_t i : words) {
        const SheetWord& word = sheet.words[i];
        // The layout counts upwards, hence the negative baseline. Everything that comes back from
        // it has to be negated again before it is compared with the sheet.
        PageTextItem item{.left = word.left,
                          .right = word.right,
                          .y = -word.y,
                          .height = word.size,
                          .text = std::u16string(TextOfWord(sheet, i))};
        item.followsBlank = word.followsBlank;
        // The index into the sheet goes along, not the position among these items: the words may
        // be a selection, and later steps use the words of a cell as indices into sheet.words.
        item.order = static_cast<int32_t>(i);
        item.blanks = word.blanks;
        item.blankWidth = word.blankWidth;
        item.isMirrored = sheet.isMirrored;
        item.cell = word.cell;
        items.words.push_back(std::move(item));
    }
    for (const Rect& rule : sheet.rules) {
        // Only upright lines are passed on. As the sign turns the order around, y1 comes first so
        // that the lower end stays the first one.
        if (rule.Height() > rule.Width()) items.rules.push_back({(rule.x0 + rule.x1) / 2, -rule.y1, -rule.y0});
    }
    return ArrangeTextItems(std::move(items));
}

// Whether a line is full of text that goes on in the next one. Several blanks behind a sentence make no cells, nor do
// the blanks of a justified line with few words.
bool RunsOn(const PageSheet& sheet, const SheetLine& line, const SheetLine& next, const TextColumn& column) {
    constexpr double kFull = 0.85, kFarthest = 2.5, kSameEdge = 1.5;  // the first two of the column and of the letters
    // Wide blanks count as uncovered: in a column of 400, a line of 400 with a gap of 100 covers
    // 300, which is less than the 340 needed. It may still count as full by ending at the column's
    // right edge, as justified lines do.
    double covered = line.Width();
    for (const size_t tab : line.tabs)
        covered -= sheet.words[line.words[tab]].left - sheet.words[line.words[tab - 1]].right;
    // Expects both lines to have words and these words to have text, since their first and last
    // characters are read directly.
    const char16_t last = TextOfWord(sheet, line.words.back()).back();
    const bool isFull =
        covered > kFull * (column.right - column.left) || std::abs(line.right - column.right) < kSameEdge;
    // A full line goes on only if it ends in a letter or comma and the next begins in lower case.
    // A full stop, a digit or a capital letter therefore speaks for cells.
    return isFull && next.y - line.y < kFarthest * line.size &&
           base::IsLowerCase(TextOfWord(sheet, next.words[0])[0]) && (base::IsLetter(last) || last == u',');
}

// Where lines stand that belong to no table: in those of a list of contents dots lead to a number, and those of titles
// are much larger than others. Running text may only look like one.
struct OtherLines {
    std::vector<double> apart, running;
};
OtherLines FindOtherLines(const PageSheet& sheet, const WordIndices& words, const TextColumn& column) {
    constexpr double kLarge = 1.6;
    OtherLines found;
    if (words.empty()) return {};
    const std::vector<SheetLine> lines = LinesOfWords(sheet, words);
    std::vector<base::WeightedValue> sizes;
    for (const SheetLine& line : lines) sizes.push_back({line.size, line.Width()});
    // Sizes are weighted by the width of their lines, so a few short titles don't shift what
    // counts as usual. With a usual size of 10, a line must be larger than 16 to be set apart.
    const double usual = base::MedianOf(std::move(sizes));
    for (size_t i = 0; i < lines.size(); ++i) {
        if (lines[i].size > kLarge * usual || !LeaderOf(sheet, lines[i]).IsEmpty()) found.apart.push_back(lines[i].y);
        // Both lines of a pair are noted, the one that goes on and the one that takes it up.
        // Otherwise the last line of a paragraph would pass for a row.
        if ((i + 1 < lines.size() && RunsOn(sheet, lines[i], lines[i + 1], column)) ||
            (i > 0 && RunsOn(sheet, lines[i - 1], lines[i], column)))
            found.running.push_back(lines[i].y);
    }
    return found;
}

WordIndices WithoutLines(const PageSheet& sheet, const WordIndices& words, const std::vector<double>& lines) {
    WordIndices others = words;
    // Words are matched by baseline alone, within 0.4 of their size. All words at that height go,
    // whichever line they were counted to.
    std::erase_if(others, [&](uint32_t i) {
        return std::ranges::any_of(
            lines, [&](double y) { return std::abs(sheet.words[i].y - y) < 0.4 * sheet.words[i].size; });
    });
    return others;
}

using Rows = std::vector<const PageTextRow*>;

// How many of the cells begin, end or have their middle where others of their column do. The words of a justified text
// stand anywhere, but for its sides.
double AlignedShare(const Rows& rows, const std::vector<TextColumn>& columns, const TextColumn& sides) {
    constexpr double kSame = 1;
    size_t aligned = 0, all = 0, alignedWithin = 0, allWithin = 0;
    for (size_t column = 0; column < columns.size(); ++column) {
        std::vector<TextColumn> cells;
        for (const PageTextRow* row : rows) {
            for (const PageTextCell& cell : row->cells) {
                // Rows with a single cell are left out: a title or a note lines up with nothing
                // and would only lower the share.
                if (static_cast<size_t>(cell.column) == column && row->cells.size() > 1)
                    cells.push_back({cell.left, cell.right});
            }
        }
        const auto most = [&](auto place, double side) {
            size_t count = 0;
            for (const TextColumn& one : cells) {
                // Places at the side of the text don't count, because lines of running text begin
                // and end there anyway. With HUGE_VAL as the side the difference is infinite, and
                // no place is passed over.
                if (std::abs(place(one) - side) < kSame) continue;
                count = std::max(count, static_cast<size_t>(std::ranges::count_if(cells, [&](const TextColumn& other) {
                                     return std::abs(place(one) - place(other)) < kSame;
                                 })));
            }
            return count;
        };
        const double width = sides.right - sides.left;
        // Where each cell is narrower than 0.3 of the text, they can't be full lines, so lining up
        // at the sides is good evidence and is allowed to count.
        const bool isNarrow =
            std::ranges::all_of(cells, [&](const TextColumn& cell) { return cell.right - cell.left < 0.3 * width; });
        const size_t lefts = most([](const TextColumn& cell) { return cell.left; }, isNarrow ? HUGE_VAL : sides.left);
        const size_t rights =
            most([](const TextColumn& cell) { return cell.right; }, isNarrow ? HUGE_VAL : sides.right);
        const size_t middles = most([](const TextColumn& cell) { return (cell.left + cell.right) / 2; }, HUGE_VAL);
        const size_t best = std::max({lefts, rights, middles});
        // A best of 1 means a cell that agrees only with itself, which is no alignment.
        aligned += best > 1 ? best : 0;
        all += cells.size();
        const bool isWithin = column > 0 && column + 1 < columns.size();
        alignedWithin += isWithin && best > 1 ? best : 0;
        allWithin += isWithin ? cells.size() : 0;
    }
    if (all == 0) return 0;
    const double share = static_cast<double>(aligned) / static_cast<double>(all);
    // Outer columns line up easily, so the inner ones must also do so by themselves. With ten rows
    // of three cells, 20 aligned outer cells and 3 of 10 inner ones give 23 / 30, yet the result
    // is 0.3. Fewer than two inner cells are too few to judge by.
    return allWithin < 2 ? share : std::min(share, static_cast<double>(alignedWithin) / static_cast<double>(allWithin));
}

// Whether the cells stand further apart than words do, or are drawn apart.
bool AreApart(const PageSheet& sheet, const Rows& rows) {
    constexpr double kWordGap = 0.7;  // text heights
    size_t wide = 0, all = 0;
    for (const PageTextRow* row : rows) {
        for (size_t i = 1; i < row->cells.size(); ++i) {
            const auto cellOf = [&](int32_t word) { return sheet.words[static_cast<size_t>(word)].cell; };
            // Neighbours that were drawn in different cells count as apart however small the gap
            // is. The last word of the left cell is compared with the first word of the right one.
            wide += row->cells[i].left - row->cells[i - 1].right > kWordGap * row->height ||
                    cellOf(row->cells[i].words.front()) != cellOf(row->cells[i - 1].words.back());
            ++all;
        }
    }
    // More than half of the gaps must be wide. Rows without any second cell give false.
    return 2 * wide > all;
}

// Lists, outlines with numbers and texts beside a heading are no tables.
bool IsTable(const PageSheet& sheet, const Rows& rows, const std::vector<TextColumn>& columns,
             const TextColumn& sides) {
    size_t shared = 0, labels = 0, longTexts = 0, rowsOfThree = 0;
    for (const PageTextRow* row : rows) {
        shared += row->cells.size() > 1;
        rowsOfThree += row->cells.size() > 2;
        if (row->cells.size() < 2) continue;
        std::u16string_view first = row->cells[0].text;
        // A text of blanks only has no first other character; the minimum then removes all of it
        // instead of reaching past the end.
        first.remove_prefix(std::min(first.find_first_not_of(u' '), first.size()));
        labels += IsLabel(first);
        const double width = row->cells.back().right - row->cells.back().left;
        longTexts += row->cells.size() == 2 && width > 0.5 * (sides.right - sides.left);
    }
    // These tests hold for all tables: two rows with several cells, labels in no more than half of
    // such rows, clear gaps, and six of ten cells aligned.
    if (shared < 2 || 2 * labels > shared || !AreApart(sheet, rows) || AlignedShare(rows, columns, sides) < 0.6)
        return false;
    // A row with three cells is rare in lists and outlines, so one of them settles the matter if
    // there are three columns.
    if (columns.size() > 2 && rowsOfThree > 0) return true;
    // Two columns are more easily mistaken for a label and its text. They need three shared rows
    // and less than a third with a long second cell: of 6 rows, one may be long, two may not.
    return shared > 2 && 3 * longTexts < shared;
}

// Builds one table from rows that were already accepted. It keeps references to the rows, columns,
// rules and pitches, which must outlive it, and it is meant for one call of Make. Within that call
// the order matters: FindPitches sets what BeginsRow decides by, and SetWidths sets the edges that
// AddCells needs.
class PlainTable {
  public:
    PlainTable(const PageSheet& sheet, const Rows& rows, const std::vector<TextColumn>& columns,
               const std::vector<double>& levelRules, const LinePitches& pitches)
        : sheet_(sheet), lines_(rows), columns_(columns), rules_(levelRules), pitches_(pitches) {}

    PlacedTable Make() {
        PlacedTable table;
        table.columns = columns_;
        table.block.readsLeft = sheet_.isMirrored;
        FindPitches();
        std::vector<std::vector<TextColumn>> texts(columns_.size());
        std::vector<std::vector<std::vector<SheetLine>>> cells;  // of rows and columns
        table.box = {columns_.front().left, HUGE_VAL, columns_.back().right, -HUGE_VAL};
        std::vector<double> tops, ends;
        for (size_t i = 0; i < lines_.size(); ++i) {
            const PageTextRow& line = *lines_[i];
            // The first line opens a row without asking, since BeginsRow looks at the line before.
            if (i == 0 || BeginsRow(i)) {
                cells.emplace_back(columns_.size());
                tops.push_back(-line.y);
                ends.push_back(-line.y);
            }
            ends.back() = -line.y;
            table.box.y0 = std::min(table.box.y0, -line.y - line.height);
            table.box.y1 = std::max(table.box.y1, -line.y + 0.25 * line.height);
            for (const PageTextCell& cell : line.cells) {
                // A column number beyond the last one is put into the last column, so that no text
                // is lost.
                const size_t column = std::min(static_cast<size_t>(cell.column), columns_.size() - 1);
                WordIndices words(cell.words.begin(), cell.words.end());
                table.words.insert(table.words.end(), words.begin(), words.end());
                cells.back()[column].push_back(LineOfWords(sheet_, std::move(words)));
                // The first line often holds headings that are aligned differently from what is
                // below, so it has no say in the alignment. With fewer than three lines there is
                // too little else, and it counts.
                if (i > 0 || lines_.size() < 3) texts[column].push_back({cell.left, cell.right});
            }
        }
        SetWidths(table.block);
        for (size_t row = 0; row < cells.size(); ++row) {
            TableRowBlock& made = table.block.rows.emplace_back();
            // Heights run from the first baseline of a row to that of the next. The last row has
            // none to measure to and gets 0.
            made.height = row + 1 < tops.size() ? tops[row + 1] - tops[row] : 0;
            AddCells(std::move(cells[row]), made);
        }
        for (size_t column = 0; column < columns_.size(); ++column)
            SetAlign(table.block, column, AlignOfColumn(texts[column]));
        // Lines are taken for the whole table if there are at least three and more than half as
        // many as rows: ten rows need six.
        table.block.hasLevelLines = rules_.size() > 2 && 2 * rules_.size() > cells.size();
        table.block.padding = std::clamp((rowPitch_ - linePitch_) / 2, 0.0, 20.0);
        return table;
    }

  private:
    // Tells the distance of lines within a cell from that of rows. The guesses are made in steps,
    // and AreRowsClose and AreRowsDense both read the line distance, so they have to come after it
    // is settled.
    void FindPitches() {
        std::vector<double> distances;
        for (size_t i = 1; i < lines_.size(); ++i) distances.push_back(lines_[i - 1]->y - lines_[i]->y);
        linePitch_ = pitches_.Of(lines_[0]->height);
        if (distances.empty()) return;
        std::ranges::sort(distances);
        const double usual = distances[distances.size() / 2], least = distances.front();
        rowPitch_ = usual;
        // Lines of a cell are closer than rows.
        linePitch_ = std::min(linePitch_, std::max(least, 0.9 * lines_[0]->height));
        // Two distinct distances, or one that is wider than lines of text, mean that rows can be
        // told from lines by distance alone.
        hasPadding_ = distances.back() > least + 1.5 || usual > linePitch_ + 1.5;
        // If the smallest distance is that of lines in a cell, the next clearly greater one is
        // that of the rows. For 12, 12, 12 and 20 the usual distance is 12, but the rows are 20
        // apart.
        if (least < linePitch_ + 1 && hasPadding_) {
            const auto next = std::ranges::find_if(distances, [&](double each) { return each > least + 1.5; });
            if (next != distances.end()) rowPitch_ = *next;
        }
        // Close lines may turn out to be rows themselves. Then the greater distances are mere
        // exceptions, and the usual one is that of the rows.
        if (hasPadding_ && AreRowsClose()) {
            hasPadding_ = false;
            rowPitch_ = usual;
        }
        areRowsDense_ = AreRowsDense();
    }

    static bool HasFirst(const PageTextRow& line) { return line.cells.front().column == 0; }

    // Whether rows of several lines follow each other like the lines of a text. Then the first column has texts below
    // lines without one.
    bool AreRowsDense() const {
        size_t begun = 0;
        for (size_t i = 1; i < lines_.size(); ++i) {
            const bool isClose = lines_[i - 1]->y - lines_[i]->y < linePitch_ + 1.2;
            // After a wide gap a row must begin in the first column. One that doesn't contradicts
            // the pattern, and the whole answer is no.
            if (!isClose && !HasFirst(*lines_[i])) return false;
            // Counts where the first column sets in again right below a line without it. Once may
            // be chance, so two are asked for.
            begun += isClose && HasFirst(*lines_[i]) && !HasFirst(*lines_[i - 1]);
        }
        return begun > 1;
    }

    // Whether lines that are no further apart than those of a text are rows all the same: then what the next one begins
    // with would mostly have fitted in, or the same columns have numbers.
    bool AreRowsClose() const {
        constexpr size_t kLeastPairs = 3;
        size_t pairs = 0, fitting = 0, alike = 0, sure = 0;
        for (size_t i = 1; i < lines_.size(); ++i) {
            const PageTextRow &before = *lines_[i - 1], &line = *lines_[i];
            if (before.y - line.y >= linePitch_ + 1.2) continue;
            size_t shared = 0, numbers = 0;
            bool fits = false;
            for (const PageTextCell& cell : line.cells) {
                const auto above = std::ranges::find(before.cells, cell.column, &PageTextCell::column);
                if (above == before.cells.end() || cell.words.empty()) continue;
                fits |= WouldFit(cell, *above, line.height);
                // The first column is left out, as numbers there may just count the rows.
                numbers += cell.column > 0 && IsNumber(cell.text) && IsNumber(above->text);
                ++shared;
            }
            pairs += shared > 1;
            fitting += shared > 1 && fits;
            // Only lines that fill exactly the same columns count as alike. One with fewer cells
            // may be the rest of a wrapped text.
            if (shared < 2 || shared != before.cells.size() || shared != line.cells.size()) continue;
            alike += numbers > 0;
            sure += numbers > 1;
        }
        // Two columns of numbers are strong evidence and suffice even for a single pair, if they
        // occur in more than two thirds: 3 of 3 pass, 2 of 3 don't. The weaker signs need the same
        // share and at least three pairs.
        return 3 * sure > 2 * pairs || (pairs >= kLeastPairs && 3 * std::max(fitting, alike) > 2 * pairs);
    }

    // Whether what a cell begins with has room in the line above.
    bool WouldFit(const PageTextCell& cell, const PageTextCell& above, double height) const {
        constexpr double kBlank = 0.3;  // text heights
        const SheetWord& word = sheet_.words[static_cast<size_t>(cell.words[0])];
        const size_t column = std::min(static_cast<size_t>(cell.column), columns_.size() - 1);
        // Text wraps only when the next word has no room. If the column ends at 200, the text
        // above at 150, and the word is 30 wide at height 10, then 50 is more than 33: the word
        // would have fitted, so the break begins something new.
        return columns_[column].right - above.right > word.right - word.left + kBlank * height;
    }
    bool WouldAnyFit(const PageTextRow& line, const PageTextRow& before) const {
        return std::ranges::any_of(line.cells, [&](const PageTextCell& cell) {
            const auto above = std::ranges::find(before.cells, cell.column, &PageTextCell::column);
            return above != before.cells.end() && !cell.words.empty() && WouldFit(cell, *above, line.height);
        });
    }

    // Signs and brackets before the number are skipped, so "-5" and "(12" count. Only the first
    // letter or digit decides, and a text with neither is no number.
    static bool IsNumber(std::u16string_view text) {
        while (!text.empty() && !base::IsLetterOrDigit(text.front())) text.remove_prefix(1);
        return !text.empty() && text.front() >= u'0' && text.front() <= u'9';
    }

    // The tests go from strong to weak and the first that applies wins: a drawn line in between,
    // then the pattern of dense rows, then distance, and last the cells. Without any other sign, a
    // line goes on with the row above only if it has a single cell outside the first column. Needs
    // a line before, so i is at least 1.
    bool BeginsRow(size_t i) const {
        const PageTextRow &before = *lines_[i - 1], &line = *lines_[i];
        const double distance = before.y - line.y;
        for (const double rule : rules_) {
            if (rule > -before.y && rule < -line.y) return true;
        }
        if (areRowsDense_ && distance < linePitch_ + 1.2)
            return HasFirst(line) && (!HasFirst(before) || WouldAnyFit(line, before));
        if (hasPadding_ && distance < linePitch_ + 1.2) return false;
        if (hasPadding_ || distance > 1.3 * linePitch_) return true;
        return line.cells.size() > 1 || line.cells[0].column == 0;
    }

    static TextColumn ExtentOf(const std::vector<SheetLine>& lines) {
        TextColumn extent{HUGE_VAL, -HUGE_VAL};
        for (const SheetLine& line : lines)
            extent = {std::min(extent.left, line.left), std::max(extent.right, line.right)};
        return extent;
    }

    // A heading above several columns, or above a sum and its currency, takes the empty cells that it reaches into. Its
    // lines may begin in several of them.
    void AddCells(std::vector<std::vector<SheetLine>> texts, TableRowBlock& row) const {
        constexpr double kReach = 1, kSameText = 0.5;  // the last of the shorter one's width
        // The first column that has no cell yet. Each call of add covers the columns from there to
        // its end, so the cells of a row follow each other without gap or overlap.
        size_t next = 0;                               // column
        const auto add = [&](size_t end) -> TableCellBlock& {
            TableCellBlock& cell = row.cells.emplace_back();
            cell.column = static_cast<int32_t>(next);
            cell.columns = static_cast<int32_t>(end - next);
            next = end;
            return cell;
        };
        for (size_t column = 0; column < texts.size(); ++column) {
            std::vector<SheetLine>& lines = texts[column];
            if (lines.empty()) continue;
            TextColumn extent = ExtentOf(lines);
            size_t first = column, end = column + 1;
            for (; end < texts.size(); ++end) {
                if (texts[end].empty()) {
                    // An empty column is taken only if the text reaches more than a point into it;
                    // the first that it doesn't reach ends the cell.
                    if (extent.right <= edges_[end] + kReach) break;
                    continue;
                }
                const TextColumn other = ExtentOf(texts[end]);
                const double shared = std::min(extent.right, other.right) - std::max(extent.left, other.left);
                // Texts that lie largely above each other are one heading. Extents 100 to 200 and
                // 150 to 230 share 50, more than half of the narrower 80, and are joined; the
                // extent then grows and may reach further columns.
                if (shared < kSameText * std::min(extent.right - extent.left, other.right - other.left)) break;
                std::ranges::move(texts[end], std::back_inserter(lines));
                // Moving leaves the old lines in place as empty shells. Clearing them makes the
                // outer loop pass over this column, whose text now belongs to the cell before.
                texts[end].clear();
                extent = ExtentOf(lines);
            }
            // Lines from several columns were appended one column after the other and have to be
            // put back in order from top to bottom.
            std::ranges::stable_sort(lines, {}, &SheetLine::y);
            while (first > next && extent.left < edges_[first] - kReach) --first;
            while (next < first) add(next + 1);
            TableCellBlock& cell = add(end);
            const TextColumn sides{std::min(extent.left, columns_[first].left),
                                   std::max(extent.right, columns_[end - 1].right)};
            FillCell(cell, sheet_, WholeLines(std::move(lines)), sides, pitches_);
            // Room on both sides tells the alignment of a joined cell. With 30 before and 40
            // behind it is centered, with 90 and 10 it is set to the end, and with little room
            // before it keeps what it has.
            const double before = extent.left - edges_[first], behind = edges_[end] - extent.right;
            if (cell.columns > 1 && column > 0 && before > behind / 2) {
                for (ParagraphBlock& text : cell.paragraphs)
                    text.align = behind > before / 2 ? Align::Center : Align::End;
            }
        }
        while (next < texts.size()) add(next + 1);
    }

    // What stands in several columns may be one line.
    std::vector<SheetLine> WholeLines(std::vector<SheetLine> parts) const {
        // Parts are taken down to their words and made into lines again, so that pieces side by
        // side on one baseline read as one line.
        WordIndices words;
        for (const SheetLine& part : parts) words.insert(words.end(), part.words.begin(), part.words.end());
        return LinesOfWords(sheet_, std::move(words));
    }

    void SetWidths(TableBlock& table) {
        std::vector<double> edges = EdgesOf(columns_);
        table.start = edges.front();
        // Widths are at least 5, but the edges kept for AddCells stay as measured, since they are
        // compared with the places of texts.
        for (size_t i = 1; i < edges.size(); ++i) table.widths.push_back(std::max(edges[i] - edges[i - 1], 5.0));
        for (size_t i = 1; i < columns_.size(); ++i) {
            const double between = std::max(columns_[i].left - columns_[i - 1].right, 0.0);
            // The narrowest gap decides, as the padding holds for all columns. Overlapping columns
            // count as no gap and bring it down to 0.
            table.sidePadding = std::min(table.sidePadding, between / 2);
        }
        edges_ = std::move(edges);
    }

    const PageSheet& sheet_;
    const Rows& lines_;
    const std::vector<TextColumn>& columns_;
    const std::vector<double>& rules_;
    const LinePitches& pitches_;
    std::vector<double> edges_;  // of the columns, and the last one's end
    double linePitch_ = 0, rowPitch_ = 0;
    bool hasPadding_ = false, areRowsDense_ = false;
};

std::vector<double> LevelRulesWithin(const PageSheet& sheet, double left, double right) {
    std::vector<double> found;
    for (const Rect& rule : sheet.rules) {
        const double shared = std::min(right, rule.x1) - std::max(left, rule.x0);
        // A line counts if it covers more than half of the table's width. Shorter ones may only
        // underline a word or a sum.
        if (rule.Width() > rule.Height() && shared > 0.5 * (right - left)) found.push_back((rule.y0 + rule.y1) / 2);
    }
    std::ranges::sort(found);
    // Lines less than 2 apart become one, such as both strokes of a double line. The difference is
    // taken without its sign, so the sorting has to come first.
    found.erase(std::unique(found.begin(), found.end(), [](double a, double b) { return b - a < 2; }), found.end());
    return found;
}

// The parts of a table between which other text stands. Texts of the first column that have their rows for themselves
// belong to it: what follows is summed up under them, or they take several lines. So does a short heading.
std::vector<Rows> PartsOf(const Rows& rows, const std::vector<TextColumn>& columns,
                          const std::vector<double>& otherLines) {
    constexpr double kFarthest = 3.5;  // text heights
    constexpr double kShort = 0.6;     // of the table's width
    const double left = columns.front().left, right = columns.back().right;
    const auto isLabel = [&](const PageTextRow& row) {
        // Relies on a second column: the caller has made sure that there are two.
        return row.table < 0 && row.cells.size() == 1 && row.cells[0].right < columns[1].left;
    };
    const auto isHeading = [&](const PageTextRow& row) {
        return row.table < 0 && row.cells.size() == 1 && std::abs(row.cells[0].left - left) < row.height / 2 &&
               row.cells[0].right < left + kShort * (right - left);
    };
    std::vector<Rows> parts(1);
    Rows between;
    bool areLabels = true;
    // Walks through the layout's rows in memory, not through the given pointers, so as to meet the
    // rows of no table or of another one in between. All pointers must therefore lead into the
    // same vector, in rising order.
    for (const PageTextRow* row = rows.front(); row <= rows.back(); ++row) {
        areLabels &= row == rows.front() || (row - 1)->y - row->y < kFarthest * row->height;
        if (row->table != rows.front()->table) {
            // A single row that is neither label nor heading spoils all rows between. A heading is
            // accepted only directly below the table's rows, before any other row has come in.
            areLabels &= isLabel(*row) || (between.empty() && isHeading(*row));
            between.push_back(row);
            continue;
        }
        const bool isParted = row != rows.front() && std::ranges::any_of(otherLines, [&](double y) {
                                  return y > -parts.back().back()->y && y < -row->y;
                              });
        // Begins a new part and drops the rows between. Otherwise these rows are put in first, so
        // the rows of a part stay in order.
        if (isParted || (!areLabels && !between.empty())) {
            parts.emplace_back();
        } else {
            parts.back().insert(parts.back().end(), between.begin(), between.end());
        }
        parts.back().push_back(row);
        between.clear();
        areLabels = true;
    }
    return parts;
}

// Looks for tables among words, parting the words where a wide gap suggests two tables and
// searching each half again. Tables and the words they took are collected across these rounds.
// Find moves the result out, so a finder serves for one search.
class PlainTableFinder {
  public:
    PlainTableFinder(const PageSheet& sheet, const TextColumn& column, const LinePitches& pitches,
                     OtherLines otherLines)
        : sheet_(sheet), column_(column), pitches_(pitches), otherLines_(std::move(otherLines)) {}

    std::vector<PlacedTable> Find(const WordIndices& words) {
        // Lines of contents and titles go before the words are arranged, as they would blur the
        // columns. Running lines stay and are weighed later by IsRunningText.
        FindAmong(WithoutLines(sheet_, words, otherLines_.apart));
        return std::move(tables_);
    }

  private:
    void FindAmong(const WordIndices& words) {
        if (words.empty()) return;
        const PageTextLayout layout = LayoutOf(sheet_, words);
        for (size_t t = 0; t < layout.tables.size(); ++t) {
            Rows rows;
            for (const PageTextRow& row : layout.rows) {
                if (row.table == static_cast<int32_t>(t)) rows.push_back(&row);
            }
            std::vector<TextColumn> columns;
            for (const PageTextColumn& one : layout.tables[t]) columns.push_back({one.left, one.right});
            // A stray column has to go before the others are widened and counted, since a table of
            // three columns may be left with two.
            RemoveStray(rows, columns);
            Widen(columns, rows);
            if (rows.size() < 2 || columns.size() < 2 || IsRunningText(rows)) continue;
            const bool isTable = IsTable(sheet_, rows, columns, column_);
            // Parts are tried first, and if the words were parted the whole is not added. What
            // already looks like a table needs a gap of 2.5 usual distances for that; what doesn't
            // is parted from 1.5 on.
            if (!FindInParts(rows, words, isTable ? 2.5 : 1.5) && isTable) Add(rows, columns);
        }
    }

    bool IsRunningText(const Rows& rows) const {
        const auto running = std::ranges::count_if(rows, [&](const PageTextRow* row) {
            return std::ranges::any_of(otherLines_.running,
                                       [&](double y) { return std::abs(y + row->y) < 0.4 * row->height; });
        });
        // More than a third of the rows must be running text; of 9 rows, 3 are still accepted.
        return 3 * running > std::ssize(rows);
    }

    // A heading next to a table may be taken for its last column.
    static void RemoveStray(Rows& rows, std::vector<TextColumn>& columns) {
        const auto last = static_cast<int32_t>(columns.size()) - 1;
        const auto isInLast = [&](const PageTextRow* row) { return row->cells.back().column == last; };
        if (rows.size() < 3 || columns.size() < 3 || std::ranges::count_if(rows, isInLast) != 1) return;
        const auto stray = std::ranges::find_if(rows, isInLast);
        // Only a row that has nothing else and stands at the top or bottom is taken for a stray
        // one. In the middle it may be a rare entry of a real column.
        if ((*stray)->cells.size() > 1 || (stray != rows.begin() && stray + 1 != rows.end())) return;
        rows.erase(stray);
        columns.pop_back();
    }

    // By texts that stand on lines of their own.
    static void Widen(std::vector<TextColumn>& columns, const Rows& rows) {
        for (const PageTextRow* row : rows) {
            for (const PageTextCell& cell : row->cells) {
                const auto column = static_cast<size_t>(cell.column);
                // A column grows only by cells that end before the next column begins. A heading
                // across several columns would otherwise make them overlap.
                if (column < columns.size() && (column + 1 == columns.size() || cell.right < columns[column + 1].left))
                    columns[column].right = std::max(columns[column].right, cell.right);
            }
        }
    }

    // What was taken for one table may be two with other columns, such as the addresses and the sums of a bill. Between
    // them there is so many times the distance of most rows.
    bool FindInParts(const Rows& rows, const WordIndices& words, double wider) {
        if (rows.size() < 4) return false;
        std::vector<base::WeightedValue> distances;
        double greatest = 0, edge = 0;
        for (const PageTextRow* row = rows.front() + 1; row <= rows.back(); ++row) {
            const double distance = (row - 1)->y - row->y;
            distances.push_back({distance, 1});
            if (distance <= greatest) continue;
            greatest = distance;
            // The middle of the widest gap, in coordinates of the sheet. Of equal gaps the first
            // one counts.
            edge = -row->y - distance / 2;
        }
        // With most rows 14 apart and a factor of 2.5, a gap has to be at least 35.
        if (greatest < wider * base::MedianOf(std::move(distances))) return false;
        const double top = -rows.front()->y - rows.front()->height, bottom = -rows.back()->y + rows.back()->height;
        WordIndices upper, lower;
        for (const uint32_t word : words) {
            const double y = sheet_.words[word].y;
            // Words far above or below the rows are left out. They were arranged along with them,
            // but belong to neither half.
            if (y > top && y < bottom) (y < edge ? upper : lower).push_back(word);
        }
        // Both halves must have words. Each is then smaller than the whole, which is why the
        // search comes to an end.
        if (upper.empty() || lower.empty()) return false;
        FindAmong(upper);
        FindAmong(lower);
        return true;
    }

    void Add(const Rows& rows, const std::vector<TextColumn>& columns) {
        const std::vector<double> rules = LevelRulesWithin(sheet_, columns.front().left, columns.back().right);
        // Pictures part a table just like titles do, by the height of their middle. Those up to 12
        // high may be signs within a row and are passed over.
        std::vector<double> between = otherLines_.apart;
        for (const SheetPicture& picture : sheet_.pictures) {
            constexpr double kLeastHeight = 12;
            if (picture.box.Height() > kLeastHeight && picture.box.x0 < columns.back().right &&
                picture.box.x1 > columns.front().left)
                between.push_back((picture.box.y0 + picture.box.y1) / 2);
        }
        const std::vector<Rows> parts = PartsOf(rows, columns, between);
        for (const Rows& part : parts) {
            // Columns were found for all rows together, so after a cut each part has to prove
            // itself again. A single part was already tested by the caller.
            if (parts.size() > 1 && (part.size() < 2 || !IsTable(sheet_, part, columns, column_))) continue;
            if (!Take(part)) continue;
            std::vector<double> own;
            for (const double rule : rules) {
                constexpr double kNear = 2;  // text heights
                // Lines just above the first row and just below the last one still belong to the
                // part, since they often frame it. Those further away belong to another part.
                if (rule > -part.front()->y - kNear * part.front()->height &&
                    rule < -part.back()->y + kNear * part.back()->height)
                    own.push_back(rule);
            }
            tables_.push_back(PlainTable(sheet_, part, columns, own, pitches_).Make());
        }
    }

    // A table that stands among the rows of another one is met with the parts of that one, too.
    bool Take(const Rows& rows) {
        std::vector<int32_t> words;
        for (const PageTextRow* row : rows) {
            for (const PageTextCell& cell : row->cells) words.insert(words.end(), cell.words.begin(), cell.words.end());
        }
        // Whichever table comes first keeps its words. One shared word is enough to refuse the
        // later one, and nothing is marked then.
        if (std::ranges::any_of(words, [&](int32_t word) { return taken_.contains(word); })) return false;
        taken_.insert(words.begin(), words.end());
        return true;
    }

    const PageSheet& sheet_;
    const TextColumn column_;
    const LinePitches& pitches_;
    const OtherLines otherLines_;
    std::vector<PlacedTable> tables_;
    std::set<int32_t> taken_;  // words
};

}  // namespace

std::vector<PlacedTable> FindRuledTables(const PageSheet& sheet, const WordIndices& words, const LinePitches& pitches) {
    std::vector<PlacedTable> tables;
    for (const TableGrid& grid : FindGrids(sheet)) {
        PlacedTable table = TableOfGrid(sheet, grid, words, pitches);
        // Grids without a word in them, as in drawings, give no table.
        if (!table.words.empty()) tables.push_back(std::move(table));
    }
    return tables;
}

std::vector<PlacedTable> FindPlainTables(const PageSheet& sheet, const WordIndices& words, const TextColumn& column,
                                         const LinePitches& pitches) {
    return PlainTableFinder(sheet, column, pitches, FindOtherLines(sheet, words, column)).Find(words);
}

std::optional<PlacedTable> FindFramedTable(const PageSheet& sheet, const WordIndices& words, const Rect& box,
                                           const LinePitches& pitches) {
    WordIndices inside;
    for (const uint32_t i : words) {
        if (box.Contains(MiddleOf(sheet.words[i]))) inside.push_back(i);
    }
    if (inside.empty()) return {};
    std::vector<PlacedTable> tables = FindPlainTables(sheet, inside, {box.x0, box.x1}, pitches);
    // The frame counts as one table only if a single one was found and it took every word inside.
    // A title within the frame is set apart before the search, so it is missing from the table and
    // the answer is none.
    if (tables.size() != 1 || tables[0].words.size() < inside.size()) return {};
    return std::move(tables[0]);
}

namespace {

std::u16string TextOfRow(const TableRowBlock& row) {
    std::u16string text;
    for (const TableCellBlock& cell : row.cells) {
        for (const ParagraphBlock& paragraph : cell.paragraphs) {
            for (const BlockPiece& piece : paragraph.pieces) text += piece.text;
        }
        // The tab keeps rows apart whose texts are equal but divided differently: "ab" and "c" is
        // not the same row as "a" and "bc".
        text += u'\t';
    }
    return text;
}

// Gives nothing both for a column where no cell begins and for a cell without text, so callers
// need not tell the two apart.
const TableCellBlock* CellAt(const TableRowBlock& row, int32_t column) {
    const auto cell = std::ranges::find(row.cells, column, &TableCellBlock::column);
    return cell == row.cells.end() || cell->paragraphs.empty() ? nullptr : &*cell;
}

// A row may be parted by the end of a page: then its first column has nothing more, and a word may be divided.
bool GoesOn(const TableRowBlock& row, const TableRowBlock& next) {
    // Each text of the next row needs a text above it to go on from. Text in a column that was
    // empty before speaks for a new row.
    if (CellAt(next, 0) || !CellAt(row, 0)) return false;
    return std::ranges::all_of(
        next.cells, [&](const TableCellBlock& cell) { return cell.paragraphs.empty() || CellAt(row, cell.column); });
}

void Append(TableRowBlock& row, TableRowBlock next) {
    for (TableCellBlock& cell : next.cells) {
        const auto own = std::ranges::find(row.cells, cell.column, &TableCellBlock::column);
        if (own == row.cells.end() || cell.paragraphs.empty()) continue;
        if (own->paragraphs.empty()) {
            own->paragraphs = std::move(cell.paragraphs);
        } else {
            JoinPieces(own->paragraphs.back().pieces, std::move(cell.paragraphs[0].pieces));
        }
    }
}

// The same table, by its tags.
void JoinTaggedTables(PlacedTable& table, PlacedTable& next) {
    // Rows with text and rows with tags run side by side and share one index, so whatever is
    // skipped or moved in one must be in the other.
    size_t row = 0;
    const TaggedRow last = table.tagRows.back();
    // Its headings come again.
    while (row < next.tagRows.size() && next.tagRows[row].row < last.row) ++row;
    // With one row so far, its number can't tell a repeated heading from a divided row, so equal
    // text decides and the row is skipped. If rows 0 to 5 came before and 0, 5 and 6 follow, the
    // loop above has already passed 0.
    if (table.tagRows.size() == 1 && row < next.tagRows.size() &&
        TextOfRow(table.block.rows.back()) == TextOfRow(next.block.rows[row]))
        ++row;
    table.block.headingRows = std::max(table.block.headingRows, static_cast<int32_t>(row));
    // The same row number on both sides means that a page's end divided this row. Its cells are
    // merged into the last row instead of becoming another one.
    if (row < next.tagRows.size() && next.tagRows[row].row == last.row) {
        for (TableCellBlock& cell : next.block.rows[row].cells) {
            const auto own = std::ranges::find(table.block.rows.back().cells, cell.column, &TableCellBlock::column);
            if (own == table.block.rows.back().cells.end() || cell.paragraphs.empty()) continue;
            const auto column = static_cast<size_t>(cell.column);
            auto from = cell.paragraphs.begin();
            // Pieces are joined only if the last text above and the first one here have the same
            // tag. Otherwise the paragraph stays one of its own and is added like those behind it.
            if (!own->paragraphs.empty() && last.last[column] == next.tagRows[row].first[column])
                JoinPieces(own->paragraphs.back().pieces, std::move((from++)->pieces));
            std::move(from, cell.paragraphs.end(), std::back_inserter(own->paragraphs));
        }
        ++row;
    }
    const auto from = static_cast<ptrdiff_t>(row);
    std::move(next.block.rows.begin() + from, next.block.rows.end(), std::back_inserter(table.block.rows));
    // The tags move along with the rows, so that the next table to be joined is compared with the
    // new last row.
    std::move(next.tagRows.begin() + from, next.tagRows.end(), std::back_inserter(table.tagRows));
}

}  // namespace

// Appends the rows of the next table and returns true if it continues this one; its contents are
// then moved out. On false both are left as they were. Equal tags settle it at once, otherwise
// columns and texts are compared.
bool JoinTables(PlacedTable& table, PlacedTable& next) {
    if (table.tag && table.tag == next.tag) {
        JoinTaggedTables(table, next);
        return true;
    }
    constexpr double kSameEdge = 2;
    if (table.columns.size() != next.columns.size() || table.block.rows.empty() || next.block.rows.empty())
        return false;
    size_t same = 0;
    for (size_t i = 0; i < table.columns.size(); ++i) {
        // One edge within 2 points is enough, since the other shifts with the texts of each page.
        same += std::min(std::abs(table.columns[i].left - next.columns[i].left),
                         std::abs(table.columns[i].right - next.columns[i].right)) < kSameEdge;
    }
    // From three matching columns on, one may differ: of 4 columns 3 suffice, but of 3 columns all
    // must match.
    if (same + (same > 2 ? 1 : 0) < table.columns.size()) return false;
    // Headings come again on each page.
    size_t headings = 0;
    while (headings < std::min(next.block.rows.size(), table.block.rows.size()) && headings < 4 &&
           TextOfRow(table.block.rows[headings]) == TextOfRow(next.block.rows[headings]))
        ++headings;
    // If every row of the next table repeats the beginning, there would be nothing left below the
    // headings. They are then kept as ordinary rows.
    if (headings == next.block.rows.size()) headings = 0;
    table.block.headingRows = std::max(table.block.headingRows, static_cast<int32_t>(headings));
    if (headings < next.block.rows.size() && GoesOn(table.block.rows.back(), next.block.rows[headings])) {
        // The step past this row keeps it from being added a second time by the move below.
        Append(table.block.rows.back(), std::move(next.block.rows[headings++]));
        table.block.areRowsDivided = true;
    }
    std::move(next.block.rows.begin() + static_cast<ptrdiff_t>(headings), next.block.rows.end(),
              std::back_inserter(table.block.rows));
    return true;
}

}  // namespace tavro
