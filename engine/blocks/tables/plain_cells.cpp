#include "engine/blocks/tables/plain_cells.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/tables/cell_lines.h"
#include "platform/base/characters.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// When does a printed line begin a row? RowStarts knows three ways:
// - StartsByDistances: the lines of a cell are closer to each other than rows are. Where all are equally far apart, a
//   row begins where the first column has something. It counts if each cell is one text then, or all are labels.
// - eachLine: otherwise each line is a row, as in a list of people. So nothing stands beside what isn't its own.
// - JoinBetweenRules: between two drawn lines there is one row, whatever those say, if each of its cells is one text.
class PlainTable {
  public:
    PlainTable(const PageSheet& sheet, const TableLines& rows, const std::vector<Span>& columns)
        : sheet_(sheet), lines_(rows), columns_(columns) {
        const double top = -rows.front()->y - kToNextLine * rows.front()->height;
        const double bottom = -rows.back()->y + kToNextLine * rows.back()->height;
        for (const Rect& rule : sheet.rules) {
            if (rule.Width() > rule.Height() && rule.x0 < columns.back().right && rule.x1 > columns.front().left &&
                rule.y0 > top && rule.y1 < bottom)
                rules_.push_back(rule);
        }
        std::ranges::sort(rules_, {}, &Rect::y0);
    }

    CellGrid Cells() {
        FindRooms();
        const std::vector<bool> starts = RowStarts();
        NarrowBelowHeadings();
        CellGrid grid{.xs = Edges(), .texts = columns_, .rooms = rooms_};
        std::vector<Text> texts(columns_.size());  // of a row
        size_t row = 0;
        for (size_t i = 0; i < lines_.size(); ++i) {
            if (i > 0 && starts[i]) AddCells(grid, row++, std::exchange(texts, std::vector<Text>(columns_.size())));
            for (const PageTextCell& cell : lines_[i]->cells)
                texts[ColumnOf(cell)].Add({{cell.words.begin(), cell.words.end()}, {cell.left, cell.right}});
        }
        AddCells(grid, row, std::move(texts));
        grid.ys = EdgesOfRows(sheet_, grid.cells);
        FillGaps(grid);
        return grid;
    }

  private:
    struct Text {
        WordIndices words = {};
        Span sides = kNowhere;

        void Add(const Text& other) {
            words.insert(words.end(), other.words.begin(), other.words.end());
            sides = sides.United(other.sides);
        }
    };

    // How far each column begins behind the one before, where all do alike, as those of labels; or 0.
    double StepOfColumns() const {
        if (columns_.size() < 3) return 0;
        const double step = columns_[1].left - columns_[0].left;
        for (size_t i = 2; i < columns_.size(); ++i) {
            if (!AreAtOnePlace(columns_[i].left - columns_[i - 1].left, step)) return 0;
        }
        return columns_.back().left + step < sheet_.width ? step : 0;
    }

    // Short texts have room up to the next column, if it is plain where that begins: its texts have one side. The last
    // column may be as wide as the others. Running text tells itself how far it goes.
    void FindRooms() {
        constexpr double kPadding = 1;  // text heights
        const double step = StepOfColumns();
        for (size_t column = 0; column < columns_.size(); ++column) {
            size_t texts = 0, small = 0, next = 0, aside = 0;
            for (const PageTextRow* row : lines_) {
                for (const PageTextCell& cell : row->cells) {
                    const auto place = static_cast<size_t>(cell.column);
                    if (place == column) ++texts, small += base::IsLowerCase(cell.text[0]);
                    if (place == column + 1 && place < columns_.size())
                        ++next, aside += cell.left > columns_[place].left + kAtOnePlace;
                }
            }
            const bool isLast = column + 1 == columns_.size();
            const bool isPlain = (isLast ? step > 0 : next > 1 && aside == 0) && 4 * small < texts;
            const double end = isLast ? columns_[column].left + step : columns_[column + 1].left;
            const double right = columns_[column].right;
            rooms_.push_back(isPlain ? std::max(right, end - kPadding * lines_[0]->height) : right);
        }
    }

    static bool HasFirst(const PageTextRow& line) { return line.cells.front().column == 0; }

    // Whether a line of the page runs between two of text: across the table, or above a cell such as a sum. So may the
    // edge of a cell's background.
    bool ArePartedByRule(const PageTextRow& before, const PageTextRow& line) const {
        constexpr double kWide = 0.5, kCovered = 0.8;  // of the table, and of a cell's text
        const auto covers = [](const Rect& rule, double left, double right, double share) {
            return std::min(right, rule.x1) - std::max(left, rule.x0) > share * (right - left);
        };
        const auto isGroundBetween = [&](const PageTextCell& cell) {
            const SheetArea* const ground = GroundOfCell(sheet_, static_cast<uint32_t>(cell.words[0]));
            return ground && (ground->box.y0 > -before.y || ground->box.y1 < -line.y);
        };
        return std::ranges::any_of(line.cells, isGroundBetween) || std::ranges::any_of(before.cells, isGroundBetween) ||
               std::ranges::any_of(rules_, [&](const Rect& rule) {
                   const double y = MiddleOf(rule).y;
                   if (y < -before.y || y > -line.y) return false;
                   return covers(rule, columns_.front().left, columns_.back().right, kWide) ||
                          std::ranges::any_of(line.cells, [&](const PageTextCell& cell) {
                              return covers(rule, cell.left, cell.right, kCovered);
                          });
               });
    }

    std::vector<bool> RowStarts() const {
        std::vector<bool> ruled{true};
        for (size_t i = 1; i < lines_.size(); ++i) ruled.push_back(ArePartedByRule(*lines_[i - 1], *lines_[i]));
        std::vector<bool> starts = StartsByDistances(ruled);
        const std::vector<bool> eachLine(lines_.size(), true);
        if ((!AreCellsWhole(starts, 0, lines_.size()) || AreGroups(starts)) && !AreLabels(starts)) starts = eachLine;
        JoinBetweenRules(ruled, starts);
        return starts;
    }

    void JoinBetweenRules(const std::vector<bool>& ruled, std::vector<bool>& starts) const {
        constexpr ptrdiff_t kLeastRuled = 3;
        if (std::ranges::count(ruled, true) < kLeastRuled) return;
        for (size_t first = 0, end = 0; first < lines_.size(); first = end) {
            for (end = first + 1; end < lines_.size() && !ruled[end];) ++end;
            if (AreCellsWhole(ruled, first, end))
                std::fill(starts.begin() + static_cast<ptrdiff_t>(first) + 1,
                          starts.begin() + static_cast<ptrdiff_t>(end), false);
        }
    }

    // The lines of a cell are closer to each other than rows are, wherever in their rows the cells stand. In tables
    // whose lines are all equally far apart a row begins where the first column has something.
    std::vector<bool> StartsByDistances(const std::vector<bool>& ruled) const {
        constexpr double kSame = 1.125;  // times
        struct Neighbours {
            size_t above, below;
            double distance;
        };
        std::vector<Neighbours> neighbours;  // within a column
        std::vector<size_t> last(columns_.size(), SIZE_MAX);
        double least = HUGE_VAL;
        for (size_t i = 0; i < lines_.size(); ++i) {
            if (ruled[i]) last.assign(columns_.size(), SIZE_MAX);
            for (const PageTextCell& cell : lines_[i]->cells) {
                size_t& above = last[ColumnOf(cell)];
                if (above < i) {
                    neighbours.push_back({above, i, lines_[above]->y - lines_[i]->y});
                    least = std::min(least, neighbours.back().distance);
                }
                above = i;
            }
        }
        std::vector<bool> starts(lines_.size(), true);
        bool areEven = true;
        for (size_t i = 1; i < lines_.size(); ++i) {
            const double distance = lines_[i - 1]->y - lines_[i]->y;
            areEven &= ruled[i] || (distance <= kSame * least && kSame * distance >= least);
            starts[i] = ruled[i] || HasFirst(*lines_[i]);
        }
        if (areEven) {
            BeginSums(starts);
            return starts;
        }
        starts.assign(lines_.size(), true);
        for (const auto& [above, below, distance] : neighbours) {
            for (size_t i = above + 1; i <= below && distance <= kSame * least; ++i) starts[i] = false;
        }
        return starts;
    }

    // Whether the lines of each row are rows themselves, as those of people in a group: they have something in the same
    // columns, and none of these goes on with small letters below rows that begin with capitals.
    bool AreGroups(const std::vector<bool>& starts) const {
        constexpr size_t kMostOthers = 8;  // for one that goes on
        std::vector<size_t> below(columns_.size()), small(columns_.size()), firstSmall(columns_.size());
        const PageTextRow* first = lines_[0];
        bool haveRows = false;
        for (size_t i = 0; i < lines_.size(); ++i) {
            const PageTextRow& line = *lines_[i];
            if (starts[i]) first = &line;
            if (!std::ranges::equal(line.cells, first->cells, {}, &PageTextCell::column, &PageTextCell::column))
                return false;
            haveRows |= !starts[i] && HasFirst(line) && line.cells.size() > 1;
            for (const PageTextCell& cell : line.cells) {
                const bool isSmall = base::IsLowerCase(TextOfWord(sheet_, static_cast<uint32_t>(cell.words[0]))[0]);
                below[ColumnOf(cell)] += !starts[i];
                (starts[i] ? firstSmall : small)[ColumnOf(cell)] += isSmall;
            }
        }
        for (size_t i = 0; i < columns_.size(); ++i) {
            if (firstSmall[i] == 0 && kMostOthers * small[i] > below[i]) return false;
        }
        return haveRows;
    }

    // Sums have nothing in the first column: numbers below others begin rows, too.
    void BeginSums(std::vector<bool>& starts) const {
        std::vector<bool> haveNumber(columns_.size());  // in this row
        for (size_t i = 0; i < lines_.size(); ++i) {
            starts[i] = starts[i] || std::ranges::any_of(lines_[i]->cells, [&](const PageTextCell& cell) {
                            return haveNumber[ColumnOf(cell)] && IsNumberIn(cell);
                        });
            if (starts[i]) haveNumber.assign(columns_.size(), false);
            for (const PageTextCell& cell : lines_[i]->cells)
                haveNumber[ColumnOf(cell)] = haveNumber[ColumnOf(cell)] || IsNumberIn(cell);
        }
    }

    bool IsNumberIn(const PageTextCell& cell) const { return IsNumber(sheet_, {cell.words.begin(), cell.words.end()}); }

    size_t ColumnOf(const PageTextCell& cell) const {
        return std::min(static_cast<size_t>(cell.column), columns_.size() - 1);
    }

    // Whether all cells have as many lines, and none is a number, as those of addresses side by side. Groups of people
    // and lists of words may have as many lines, too. But addresses begin in equal steps and have a number in each
    // column, and texts begin with several words and go on with small letters.
    bool AreLabels(const std::vector<bool>& starts) const {
        constexpr size_t kLeastWords = 3, kMostOthers = 3;  // in a line, and for one that goes on
        struct Column {
            size_t words = 0, small = 0;  // of the lines that begin rows, and of those below
            bool hasNumber = false;
        };
        std::vector<Column> columns(columns_.size());
        std::vector<std::vector<WordIndices>> cells;         // their lines
        std::vector<size_t> own(columns_.size(), SIZE_MAX);  // of the row
        for (size_t i = 0; i < lines_.size(); ++i) {
            if (starts[i]) own.assign(columns_.size(), SIZE_MAX);
            for (const PageTextCell& cell : lines_[i]->cells) {
                size_t& place = own[ColumnOf(cell)];
                if (place == SIZE_MAX) {
                    place = cells.size();
                    cells.emplace_back();
                }
                cells[place].emplace_back(cell.words.begin(), cell.words.end());
                Column& column = columns[ColumnOf(cell)];
                column.hasNumber |= std::ranges::any_of(cell.text, base::IsDecimalDigit);
                if (starts[i]) column.words += cell.words.size();
                if (!starts[i]) column.small += base::IsLowerCase(cell.text[0]);
            }
        }
        const auto rows = static_cast<size_t>(std::ranges::count(starts, true));
        const auto isText = [&](const Column& column) {
            return column.words >= kLeastWords * rows && kMostOthers * column.small >= lines_.size() - rows;
        };
        const bool areAddresses = StepOfColumns() > 0 && std::ranges::all_of(columns, &Column::hasNumber);
        return (areAddresses || std::ranges::count_if(columns, isText) > 1) && rows > 2 &&
               AreLinesOfLabels(sheet_, cells);
    }

    // Whether each cell has one text in the rows of these lines.
    bool AreCellsWhole(const std::vector<bool>& starts, size_t first, size_t end) const {
        std::vector<double> widest;
        for (size_t i = 0; i < columns_.size(); ++i) widest.push_back(rooms_[i] - columns_[i].left);
        for (const PageTextRow* line : lines_) {
            for (const PageTextCell& cell : line->cells)
                widest[ColumnOf(cell)] = std::max(widest[ColumnOf(cell)], cell.right - cell.left);
        }
        std::vector<const PageTextCell*> above(columns_.size());  // in this row
        for (size_t i = first; i < end; ++i) {
            if (starts[i]) above.assign(columns_.size(), nullptr);
            for (const PageTextCell& cell : lines_[i]->cells) {
                const size_t column = ColumnOf(cell);
                const WordIndices words(cell.words.begin(), cell.words.end());
                if (above[column]) {
                    const WordIndices before(above[column]->words.begin(), above[column]->words.end());
                    if (!GoesOnBelow(sheet_, before, words, widest[column])) return false;
                }
                above[column] = &cell;
            }
        }
        return true;
    }

    // A heading may stand above several columns of numbers. It makes the first one no wider than up to the middle
    // between the texts that do stand beside others.
    void NarrowBelowHeadings() {
        std::vector<Span> gaps(columns_.size(), {-HUGE_VAL, HUGE_VAL});  // in front of each column
        std::vector<ptrdiff_t> more(columns_.size());                    // numbers than other texts
        for (const PageTextRow* line : lines_) {
            const PageTextCell* before = nullptr;
            for (const PageTextCell& cell : line->cells) {
                const size_t i = ColumnOf(cell);
                more[i] += IsNumberIn(cell) ? 1 : -1;
                if (before && ColumnOf(*before) + 1 == i)
                    gaps[i] = {std::max(gaps[i].left, before->right), std::min(gaps[i].right, cell.left)};
                before = &cell;
            }
        }
        numberEdges_.assign(columns_.size(), HUGE_VAL);
        for (size_t i = 1; i < columns_.size(); ++i) {
            Span &before = columns_[i - 1], &own = columns_[i];
            if (more[i] <= 0) continue;
            if (more[i - 1] <= 0) {  // labels, which have room to give
                numberEdges_[i] = std::max((before.right + own.left) / 2, own.left - own.Width());
            } else if (std::isfinite(gaps[i].left) && gaps[i].left < gaps[i].right) {
                numberEdges_[i] = (gaps[i].left + gaps[i].right) / 2;
                before.right = rooms_[i - 1] = std::min(before.right, numberEdges_[i]);
                own.left = std::max(own.left, numberEdges_[i]);
            }
        }
    }

    // A heading above several columns, or above a sum and its currency, takes the empty cells that it reaches into. Its
    // lines may begin in several of them.
    void AddCells(CellGrid& grid, size_t row, std::vector<Text> texts) const {
        constexpr double kReach = 1, kSameText = 0.5;  // the last of the shorter one's width
        // Columns may be wider than their texts ask for: then those behind them begin too late.
        const auto startOf = [&](size_t column) { return std::min(grid.xs[column], columns_[column].left); };
        for (size_t column = 0, next = 0; column < texts.size(); ++column) {
            Text text = std::move(texts[column]);
            if (text.words.empty()) continue;
            size_t first = column, end = column + 1;
            for (; end < texts.size(); ++end) {
                if (texts[end].words.empty()) {
                    if (text.sides.right <= startOf(end) + kReach) break;
                    continue;
                }
                const Span& other = texts[end].sides;
                const double shared = std::min(text.sides.right, other.right) - std::max(text.sides.left, other.left);
                if (shared < kSameText * std::min(text.sides.Width(), other.Width())) break;
                text.Add(std::exchange(texts[end], {}));
            }
            while (first > next && text.sides.left < startOf(first) - kReach) --first;
            grid.cells.push_back({row, first, 1, end - first, std::move(text.words)});
            next = end;
        }
    }

    // The table is as wide as the lines across it, on which something may be to be written, and as the colours behind
    // its rows.
    void ReachToLines(std::vector<double>& edges) const {
        constexpr double kFarthest = 12, kHighest = 4;  // before the text, and text heights
        Span reach{edges.front(), edges.back()};
        const auto add = [&](const Rect& box) {
            const bool isAcross = box.x0 < columns_.front().right && box.x1 > columns_.back().left;
            if (!isAcross || box.x0 < edges.front() - kFarthest) return;
            reach = {std::min(reach.left, box.x0), std::max(reach.right, box.x1)};
        };
        for (const Rect& rule : rules_) add(rule);
        const double top = -lines_.front()->y - lines_.front()->height, bottom = -lines_.back()->y;
        for (const SheetArea& area : sheet_.areas) {
            if (area.box.Height() < kHighest * lines_[0]->height && area.box.y1 > top && area.box.y0 < bottom)
                add(area.box);
        }
        edges.front() = reach.left;
        edges.back() = reach.right;
    }

    // Whether the texts of a column end at one place, and begin at several.
    bool AreAtEnd(size_t column) const {
        size_t aside = 0;
        for (const PageTextRow* row : lines_) {
            const auto cell = std::ranges::find(row->cells, static_cast<int32_t>(column), &PageTextCell::column);
            if (cell == row->cells.end()) continue;
            if (!AreAtOnePlace(cell->right, columns_[column].right)) return false;
            aside += cell->left > columns_[column].left + kAtOnePlace;
        }
        return aside > 0;
    }

    std::vector<double> Edges() const {
        std::vector<double> edges = EdgesOfColumns(columns_);
        for (size_t i = 1; i < columns_.size(); ++i) {
            // In another font numbers need room in front of them.
            edges[i] = std::min(edges[i], numberEdges_[i]);
            // Those that end at one place do so at the side of their column, however wide the next ones are.
            if (AreAtEnd(i - 1) && AreAtEnd(i)) edges[i] = std::min(edges[i], columns_[i - 1].right + kCellMargin);
        }
        ReachToLines(edges);
        return edges;
    }

    const PageSheet& sheet_;
    const TableLines& lines_;
    std::vector<Span> columns_;
    std::vector<Rect> rules_;          // level ones, from the top
    std::vector<double> rooms_;        // where the texts of each column have to end
    std::vector<double> numberEdges_;  // how far before its numbers a column has to begin; infinite for other texts
};

}  // namespace

CellGrid CellsOfPlainTable(const PageSheet& sheet, const TableLines& lines, const std::vector<Span>& columns) {
    return PlainTable(sheet, lines, columns).Cells();
}

}  // namespace tavro
