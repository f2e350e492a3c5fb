#include "engine/blocks/tables/line_tables.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/blocks/tables/cell_lines.h"
#include "engine/blocks/tables/plain_cells.h"

namespace tavro {
namespace {

constexpr double kHair = 0.5;

// The lines of a table that is found, and the gaps between their texts.
class LineTable {
  public:
    explicit LineTable(const PageSheet& sheet) : sheet_(sheet) {}

    // Takes a line that has gaps, or lies between them.
    bool Take(const SheetLine& line) {
        constexpr double kFarthest = 3.5;  // of the size of letters
        if (!lines_.empty() && line.y - lines_.back()->y > kFarthest * line.size) return false;
        const std::vector<double> edges = Edges();
        const auto isAcross = [&](std::span<const uint32_t> part) {
            const Span sides = SidesOf(part);
            return std::ranges::any_of(
                edges, [&](double edge) { return sides.left < edge - kHair && sides.right > edge + kHair; });
        };
        if (line.tabs.empty() && std::ranges::any_of(CellsOf(line, edges), isAcross)) return false;
        lines_.push_back(&line);
        const std::vector<std::span<const uint32_t>> parts = PartsOfLine(line);
        std::vector<Span> sides;
        for (const std::span<const uint32_t> part : parts) {
            sides.push_back(SidesOf(part));
            // The years in a heading may stand anywhere above theirs.
            if (lines_.size() > 1 && IsNumber(sheet_, {part.begin(), part.end()})) numbers_.push_back(sides.back());
        }
        std::ranges::sort(sides, {}, &Span::left);
        for (size_t i = 1; i < sides.size(); ++i) gaps_.push_back({sides[i - 1].right, sides[i].left});
        // Where nearly all gaps are wide, as between headings, some don't stand out. Words that run the other way stand
        // in the order of the text.
        constexpr double kWide = 2;  // of the size of letters
        WordIndices words = line.words;
        std::ranges::sort(words, {}, [&](uint32_t i) { return sheet_.words[i].left; });
        for (size_t i = 1; i < words.size() && !line.tabs.empty(); ++i) {
            const SheetWord &before = sheet_.words[words[i - 1]], &word = sheet_.words[words[i]];
            const Span gap{before.right, word.left};
            if (gap.Width() > kWide * std::max(before.size, word.size)) gaps_.push_back(gap);
        }
        return true;
    }

    // What follows the last line with gaps may be a text of its own, unless it stands in another column or goes on with
    // the first one.
    size_t Count() {
        const std::vector<double> edges = Edges();
        size_t count = 0;
        for (size_t i = 0; i < lines_.size(); ++i) {
            if (!lines_[i]->tabs.empty() || lines_[i]->left > edges[0] - kHair || (count == i && GoesOn(i, edges)))
                count = i + 1;
        }
        lines_.resize(count);
        return count;
    }

    PlacedTable Make() const {
        const std::vector<double> edges = Edges();
        std::vector<Span> columns(edges.size() + 1, kNowhere);
        std::vector<PageTextRow> rows;
        for (const SheetLine* line : lines_) {
            PageTextRow& row = rows.emplace_back(PageTextRow{-line->y, line->size});
            for (const std::span<const uint32_t> part : CellsOf(*line, edges)) {
                const Span sides = SidesOf(part);
                const auto column =
                    static_cast<size_t>(std::ranges::upper_bound(edges, sides.left + kHair) - edges.begin());
                PageTextCell& cell = row.cells.emplace_back();
                cell.left = sides.left;
                cell.right = sides.right;
                cell.column = static_cast<int32_t>(column);
                for (const uint32_t word : part) {
                    if (!cell.text.empty()) cell.text += u' ';
                    cell.text += TextOfWord(sheet_, word);
                    cell.words.push_back(static_cast<int32_t>(word));
                }
                if (column == edges.size() || sides.right < edges[column] + kHair)
                    columns[column] = columns[column].United(sides);
            }
            std::ranges::sort(row.cells, {}, &PageTextCell::column);
        }
        for (size_t i = 0; i < columns.size(); ++i) {
            if (columns[i].left > columns[i].right) columns[i] = {edges[i - (i > 0)], edges[i - (i > 0)]};
        }
        TableLines all;
        for (const PageTextRow& row : rows) all.push_back(&row);
        CellGrid grid = CellsOfPlainTable(sheet_, all, columns);
        if (grid.ys.size() == rows.size() + 1 && AreTextsBeside(rows, columns)) grid = OneRow(rows, columns);
        return TableOfCells(sheet_, grid);
    }

  private:
    // Whether a line goes on with the last text above it in the first column, no farther below than others there.
    bool GoesOn(size_t line, const std::vector<double>& edges) const {
        constexpr double kSame = 1.125;  // times
        std::span<const uint32_t> above;
        double widest = 0, y = -HUGE_VAL, pitch = kToNextLine * lines_[line]->size;
        for (size_t i = 0; i < lines_.size(); ++i) {
            const std::span<const uint32_t> first = CellsOf(*lines_[i], edges).front();
            const Span sides = SidesOf(first);
            if (sides.right > edges[0] + kHair) continue;
            widest = std::max(widest, sides.Width());
            if (i >= line) continue;
            pitch = std::min(pitch, kSame * (lines_[i]->y - y));
            above = first;
            y = lines_[i]->y;
        }
        return !above.empty() && lines_[line]->y - y < pitch &&
               GoesOnBelow(sheet_, {above.begin(), above.end()}, lines_[line]->words, widest);
    }

    Span SidesOf(std::span<const uint32_t> words) const {
        Span sides = kNowhere;
        for (const uint32_t i : words) sides = sides.United({sheet_.words[i].left, sheet_.words[i].right});
        return sides;
    }

    // Where a line has little but gaps, only those of other lines tell which of them are wide.
    std::vector<std::span<const uint32_t>> CellsOf(const SheetLine& line, const std::vector<double>& edges) const {
        constexpr double kLeast = 0.5;  // of the size of letters
        std::vector<std::span<const uint32_t>> cells;
        for (const std::span<const uint32_t> part : PartsOfLine(line)) {
            size_t first = 0;
            for (size_t i = 1; i < part.size(); ++i) {
                const Span gap{sheet_.words[part[i - 1]].right, sheet_.words[part[i]].left};
                const auto isWithin = [&](double edge) { return edge > gap.left + kHair && edge < gap.right + kHair; };
                if (gap.Width() < kLeast * line.size || std::ranges::none_of(edges, isWithin)) continue;
                cells.push_back(part.subspan(first, i - first));
                first = i;
            }
            cells.push_back(part.subspan(first));
        }
        return cells;
    }

    // The fewest edges that part all texts on both sides of a gap, and numbers that don't stand below one another, as
    // those of debit and credit.
    std::vector<double> Edges() const {
        std::vector<Span> gaps = gaps_, numbers = numbers_;
        std::ranges::sort(numbers, {}, &Span::left);
        double reach = HUGE_VAL;
        for (const Span& number : numbers) {
            if (number.left > reach + kHair) gaps.push_back({reach, number.left});
            reach = reach < HUGE_VAL ? std::max(reach, number.right) : number.right;
        }
        std::ranges::sort(gaps, {}, &Span::right);
        std::vector<double> edges;
        for (const Span& gap : gaps) {
            if (edges.empty() || edges.back() < gap.left + kHair) edges.push_back(gap.right);
        }
        return edges;
    }

    // Whether each column has running text: hardly a line has room for the next word, or so few words as those of
    // lists.
    bool AreTextsBeside(const std::vector<PageTextRow>& rows, const std::vector<Span>& columns) const {
        constexpr size_t kLeastLines = 3, kFewWords = 3;
        for (size_t column = 0; column < columns.size(); ++column) {
            const PageTextCell* above = nullptr;
            size_t pairs = 0, goOn = 0;
            for (const PageTextRow& row : rows) {
                const auto cell = std::ranges::find(row.cells, static_cast<int32_t>(column), &PageTextCell::column);
                if (cell == row.cells.end()) continue;
                if (above) {
                    ++pairs;
                    goOn += above->words.size() > kFewWords &&
                            GoesOnBelow(sheet_, {above->words.begin(), above->words.end()},
                                        {cell->words.begin(), cell->words.end()}, columns[column].Width());
                }
                above = &*cell;
            }
            if (pairs + 1 < kLeastLines || 4 * goOn < 3 * pairs) return false;
        }
        return true;
    }

    CellGrid OneRow(const std::vector<PageTextRow>& rows, const std::vector<Span>& columns) const {
        CellGrid grid{.xs = EdgesOfColumns(columns), .texts = columns};
        for (size_t column = 0; column < columns.size(); ++column) grid.cells.push_back({0, column});
        for (const PageTextRow& row : rows) {
            for (const PageTextCell& cell : row.cells) {
                WordIndices& words = grid.cells[static_cast<size_t>(cell.column)].words;
                words.insert(words.end(), cell.words.begin(), cell.words.end());
            }
        }
        grid.ys = EdgesOfRows(sheet_, grid.cells);
        return grid;
    }

    const PageSheet& sheet_;
    std::vector<const SheetLine*> lines_;
    std::vector<Span> gaps_, numbers_;
};

}  // namespace

std::vector<PlacedTable> FindTablesOfLines(const PageSheet& sheet, const WordIndices& words) {
    std::vector<PlacedTable> tables;
    const std::vector<SheetLine> lines = LinesOfWords(sheet, words);
    size_t taken = 0;
    for (size_t i = 0; i < lines.size();) {
        if (GapsBetweenTexts(sheet, lines[i]).empty() || !LeaderOf(sheet, lines[i]).IsEmpty()) {
            ++i;
            continue;
        }
        // Cells in the middle of their rows, or at the foot, have others beside them that begin higher.
        const double second = WordAt(sheet, lines[i], lines[i].tabs[0]).left;
        while (i > taken && lines[i - 1].tabs.empty() && LeaderOf(sheet, lines[i - 1]).IsEmpty() &&
               lines[i - 1].left > second - kAtOnePlace && lines[i].y - lines[i - 1].y < kToNextLine * lines[i].size)
            --i;
        LineTable table(sheet);
        for (size_t next = i; next < lines.size() && LeaderOf(sheet, lines[next]).IsEmpty() && table.Take(lines[next]);)
            ++next;
        i += table.Count();
        taken = i;
        tables.push_back(table.Make());
    }
    return tables;
}

}  // namespace tavro
