#include "engine/blocks/tables/ruled_tables.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numeric>
#include <optional>
#include <ranges>
#include <span>
#include <utility>

#include "engine/blocks/paragraphs/column_lines.h"
#include "engine/blocks/paragraphs/line_starts.h"
#include "engine/blocks/sheet/table_rules.h"
#include "engine/blocks/tables/cell_lines.h"
#include "engine/blocks/tables/cell_tables.h"
#include "engine/blocks/tables/plain_tables.h"
#include "engine/content/reading/amounts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr double kSameLine = 4;  // points
constexpr size_t kManyRows = 3;

// Cells of a row between two lines, from the top of each.
struct CellLines {
    Rect box;
    std::vector<SheetLine> lines;
};

// The baselines of texts with several short lines, each in a cell of one row.
struct ShortTexts {
    std::vector<std::vector<double>> all, numbers, words, apart;  // the last ones had room on one line
    bool arePlain = true;                                         // amounts alone, or names
};

ShortTexts ShortTextsOf(const PageSheet& sheet, const std::vector<CellLines>& cells) {
    constexpr double kShort = 0.8;  // of a cell's width
    ShortTexts texts;
    for (const auto& [box, lines] : cells) {
        const auto isShort = [&, width = box.Width()](const SheetLine& line) { return line.Width() < kShort * width; };
        // A date that had no room is one text.
        const auto isBroken = [&](const SheetLine& line, const SheetLine& next) {
            return IsDateWith(LastWord(sheet, line), FirstWord(sheet, next));
        };
        if (lines.size() < 2 || !std::ranges::all_of(lines, isShort) ||
            std::ranges::adjacent_find(lines, isBroken) != lines.end())
            continue;
        std::vector<double>& column = texts.all.emplace_back();
        for (const SheetLine& line : lines) column.push_back(line.y);
        // "kg" and "CHF" may stand below their number.
        const auto isWord = [&](const SheetLine& line) {
            return std::ranges::count_if(TextOfLine(sheet, line), base::IsLetter) > 3;
        };
        const auto isNumber = [&](const SheetLine& line) {
            return std::ranges::any_of(TextOfLine(sheet, line), base::IsDigit) && !isWord(line);
        };
        if (std::ranges::any_of(lines, isWord)) texts.words.push_back(column);
        // A date may have its time below it, an address its town, and a number another one in brackets.
        const auto isAmount = [&](const SheetLine& line) {
            const std::u16string text = TextOfLine(sheet, line);
            return IsAmount(text) && !text.starts_with(u'(');
        };
        const auto isName = [&](const SheetLine& line) { return base::IsLetter(TextOfLine(sheet, line)[0]); };
        texts.arePlain &= std::ranges::all_of(lines, isAmount) || std::ranges::all_of(lines, isName);
        // The first one may be a heading.
        const ptrdiff_t heading = lines.size() > kManyRows;
        if (std::all_of(lines.begin() + heading, lines.end(), isNumber)) {
            texts.numbers.push_back(column);
            double width = 0;
            for (const SheetLine& line : lines) width += line.Width();
            if (width < box.Width()) texts.apart.push_back(column);
        }
    }
    return texts;
}

// Where rows begin that no line parts, by the first baselines of their texts: as on many invoices, where a column of
// numbers and others of short texts tell them. Empty where there is one row.
std::vector<double> RowsWithoutLines(const PageSheet& sheet, const std::vector<CellLines>& cells) {
    constexpr size_t kManyColumns = 3;
    const auto [columns, numbers, words, apart, arePlain] = ShortTextsOf(sheet, cells);
    const auto isSame = [&](const std::vector<double>& one, const std::vector<double>& other) {
        return std::ranges::equal(one, other, [&](double a, double b) { return std::abs(a - b) < kSameLine; });
    };
    for (const std::vector<double>& column : columns) {
        const auto isAlike = [&](const std::vector<double>& other) { return isSame(column, other); };
        const auto same = static_cast<size_t>(std::ranges::count_if(columns, isAlike));
        // Where only numbers have two lines, these may have had no room for one.
        const bool areRows = column.size() >= kManyRows ||
                             (same >= kManyColumns && std::ranges::any_of(words, isAlike)) ||
                             (arePlain && same == cells.size() && std::ranges::any_of(apart, isAlike));
        if (!numbers.empty() && same > 1 && areRows) return column;
    }
    // Some columns have no text in all rows. Then one with numbers has lines wherever the others have any.
    for (const std::vector<double>& column : numbers) {
        const bool hasAll = std::ranges::all_of(columns, [&](const std::vector<double>& other) {
            return std::ranges::all_of(other, [&](double y) { return CountAt(column, y, kSameLine) > 0; });
        });
        if (hasAll && column.size() >= kManyRows && columns.size() >= kManyColumns) return column;
    }
    return {};
}

// The numbers that tell the rows between two lines of accounts, by their baselines.
struct RowsOfNumbers {
    std::vector<double> ys = {};
    double pitch = HUGE_VAL;  // how close they are at least, anywhere in the table
};

// A text of several lines may begin above the others of its row. One beside which there is none, as the name of a
// group, is a row by itself: it would have had room in the line above, or is as far from it as rows of numbers are.
std::vector<double> TopsOfRows(const PageSheet& sheet, const std::vector<CellLines>& cells,
                               const std::vector<double>& rows, double pitch) {
    constexpr double kCloser = 0.95;
    const size_t known = rows.size();
    std::vector<double> tops = rows;
    for (const auto& [box, lines] : cells) {
        const std::vector<LineStart> starts = StartsOfLines(sheet, lines);
        const auto goesOn = [&, right = box.x1](size_t i) {
            return right - lines[i - 1].right < starts[i].need + lines[i].size &&
                   (lines[i].y - lines[i - 1].y < kCloser * pitch || starts[i].isSmallLetter);
        };
        const auto isKnown = [&](size_t i) { return CountAt(rows, lines[i].y, kSameLine) > 0; };
        // What stands between two rows begins the lower one if that goes on with it.
        const auto beginsRow = [&](size_t i) {
            while (!isKnown(i) && i + 1 < lines.size() && goesOn(i + 1)) ++i;
            return isKnown(i);
        };
        for (size_t first = 0, end = 0; first < lines.size(); first = end) {
            bool hasRow = isKnown(first);
            for (end = first + 1; end < lines.size() && goesOn(end) && !(hasRow && beginsRow(end)); ++end)
                hasRow |= isKnown(end);
            const double top = lines[first].y, bottom = lines[end - 1].y;
            size_t row = 0;
            while (row < known && (rows[row] < top - kSameLine || rows[row] > bottom + kSameLine)) ++row;
            if (row < known)
                tops[row] = std::min(tops[row], top);
            else
                tops.push_back(top);
        }
    }
    SortPlaces(tops, kSameLine);
    return tops;
}

// The edges of rows that no line parts. `numbers` tell them, if there are any.
std::vector<double> EdgesWithoutLines(const PageSheet& sheet, const std::vector<CellLines>& cells,
                                      const RowsOfNumbers& numbers) {
    const std::vector<double> known = numbers.ys.empty() ? RowsWithoutLines(sheet, cells) : numbers.ys;
    if (known.empty()) return {};
    const std::vector<double> rows = TopsOfRows(sheet, cells, known, numbers.pitch);
    std::vector<double> edges;
    for (size_t i = 1; i < rows.size(); ++i) {
        double above = rows[i - 1];
        for (const auto& [box, lines] : cells) {
            for (const SheetLine& line : lines) {
                if (line.y < rows[i] - kSameLine) above = std::max(above, line.y);
            }
        }
        edges.push_back(rows[i] - 0.9 * (rows[i] - above));
    }
    return edges;
}

// Many tables have upright lines or backgrounds in every other row, or above all in their headings. In the rows
// between, texts that stand apart on both sides of such an edge are in cells of their own. Where other edges are drawn
// in the row, the lack of one says that cells are joined.
class CellsOfGrid {
  public:
    CellsOfGrid(const PageSheet& sheet, const TableGrid& grid, const WordIndices& words)
        : sheet_(sheet), grid_(grid), columns_(grid.xs.size() - 1), words_((grid.ys.size() - 1) * columns_) {
        for (const uint32_t i : words) {
            const Point middle = MiddleOfWord(sheet.words[i]);
            const size_t row = IndexOf(grid.ys, middle.y), column = IndexOf(grid.xs, middle.x);
            if (row < grid.ys.size() - 1 && column < columns_) words_[row * columns_ + column].push_back(i);
        }
        const std::vector<TableGrid::Cell> drawn = PartedByNumbers(grid.Cells());
        for (const TableGrid::Cell& cell : drawn) {
            if (WordsOf(cell).empty()) {
                AddEmpty(cell);
                continue;
            }
            const size_t end = cell.column + cell.columns;
            const bool isOpen = (cell.columns == columns_ || IsAboveColumns(cell, drawn)) && HasTextInEach(cell) &&
                                !(HasGapsInOne(cell) && ListIn(cell));
            TableGrid::Cell next = cell;
            for (size_t column = cell.column + 1; column < end; ++column) {
                next.columns = column - next.column;
                if (!isOpen && !(std::ranges::count(grid.undrawn, grid.xs[column]) && ArePartedAt(column, cell)))
                    continue;
                Add(next);
                next.column = column;
            }
            next.columns = end - next.column;
            Add(next);
        }
    }

    const std::vector<TableGrid::Cell>& Cells() const { return cells_; }
    RowsOfNumbers NumbersIn(size_t row, size_t rows = 1) const {
        RowsOfNumbers found;
        for (size_t i = 0; i < numbers_.size(); ++i) {
            const double y = numbers_[i], distance = i > 0 ? y - numbers_[i - 1] : HUGE_VAL;
            found.pitch = std::min(found.pitch, distance);
            if (y > grid_.ys[row] && y < grid_.ys[row + rows]) found.ys.push_back(y);
        }
        return found;
    }
    WordIndices WordsOf(const TableGrid::Cell& cell) const {
        WordIndices words;
        for (size_t row = cell.row; row < cell.row + cell.rows; ++row) {
            for (size_t column = cell.column; column < cell.column + cell.columns; ++column) {
                const WordIndices& own = words_[row * columns_ + column];
                words.insert(words.end(), own.begin(), own.end());
            }
        }
        std::ranges::sort(words);
        return words;
    }

    // The list that fills a cell below or above several others, with columns of its own.
    std::optional<PlacedTable> ListIn(const TableGrid::Cell& cell) const {
        const WordIndices words = WordsOf(cell);
        if (cell.columns < 2 || cell.columns < columns_ || cell.rows > 1 || !HaveGaps(words)) return {};
        return FindFramedTable(sheet_, words, grid_.BoxOf(cell));
    }

    static size_t IndexOf(const std::vector<double>& edges, double place) {
        return static_cast<size_t>(std::ranges::upper_bound(edges, place) - edges.begin()) - 1;
    }

  private:
    // Accounts have lines at their totals alone, and all their labels look like one cell. Several numbers between two
    // lines, each beside a label, tell that each is in a row of its own, and so is all that stands there.
    std::vector<TableGrid::Cell> PartedByNumbers(const std::vector<TableGrid::Cell>& drawn) {
        for (const TableGrid::Cell& cell : drawn) FindNumbersBeside(cell);
        SortPlaces(numbers_, kSameLine);
        std::vector<TableGrid::Cell> parted;
        for (const TableGrid::Cell& cell : drawn) {
            const WordIndices words = WordsOf(cell);
            const bool isTurned = !words.empty() && sheet_.words[words[0]].turn != TextTurn::None;
            const bool isWhole = isTurned || NumbersIn(cell.row, cell.rows).ys.empty();
            const size_t rows = isWhole ? cell.rows : 1;
            for (size_t row = 0; row < cell.rows; row += rows)
                parted.push_back({cell.row + row, cell.column, rows, cell.columns});
        }
        return parted;
    }

    void FindNumbersBeside(const TableGrid::Cell& cell) {
        if (cell.rows == 1) return;
        // Their headings may stand there, too. Lessons of a timetable have the numbers of their rooms.
        const auto areNumbers = [&](const std::vector<SheetLine>& lines) {
            return AreMostly(lines, [&](const SheetLine& line) { return IsNumber(sheet_, line.words); });
        };
        const std::vector<SheetLine> labels = LinesOfWords(sheet_, WordsOf(cell));
        if (areNumbers(labels)) return;
        std::vector<double> found;
        size_t beside = 0;
        bool areMany = false;  // between two lines
        for (size_t column = 0; column < columns_; ++column) {
            const std::vector<SheetLine> numbers = LinesOfWords(sheet_, WordsOf({cell.row, column, cell.rows}));
            const bool isBeside = column < cell.column || column >= cell.column + cell.columns;
            if (!isBeside || !areNumbers(numbers)) continue;
            beside += numbers.size();
            for (size_t row = cell.row, many = 0; const SheetLine& number : numbers) {
                const auto isLevel = [&](const SheetLine& label) { return AreLevel(label, number); };
                if (std::ranges::none_of(labels, isLevel)) continue;
                for (; row + 1 < cell.row + cell.rows && grid_.ys[row + 1] < number.y; ++row) {
                    if (grid_.HasLevel(row + 1, column)) many = 0;
                }
                areMany |= ++many == kManyRows;
                found.push_back(number.y);
            }
        }
        // A text over several rows, as a lesson of two hours, is level with the numbers of the first one alone.
        const bool isWholeTable = cell.rows == grid_.ys.size() - 1;
        if (!isWholeTable && 2 * found.size() <= beside) return;
        const auto hasNumber = [&](const SheetLine& label) { return CountAt(found, label.y, kSameLine) > 0; };
        // All that a page has may be the last two totals. Elsewhere two lines are a text beside two rows.
        const bool mayBeLabels = isWholeTable || labels.size() >= kManyRows;
        if (areMany || (mayBeLabels && std::ranges::all_of(labels, hasNumber) && HadRoom(cell, labels)))
            numbers_.insert(numbers_.end(), found.begin(), found.end());
    }

    // Labels beside the lines of a table look like one cell over all its rows.
    void Add(const TableGrid::Cell& cell) {
        const size_t rows = HasTextInEachRow(cell) ? 1 : cell.rows;
        for (size_t row = 0; row < cell.rows; row += rows)
            cells_.push_back({cell.row + row, cell.column, rows, cell.columns});
    }

    // Whether most lines of a cell had room for what stands below.
    bool HadRoom(const TableGrid::Cell& cell, const std::vector<SheetLine>& lines) const {
        const Rect box = grid_.BoxOf(cell);
        const double room = box.Width() - 2 * (SidesAround(lines).left - box.x0);
        size_t apart = 0;
        for (size_t i = 1; i < lines.size(); ++i)
            apart += !GoesOnBelow(sheet_, lines[i - 1].words, lines[i].words, room);
        return 2 * apart >= lines.size();
    }

    // Whether a cell over many rows has one line in each, at the same height, and most of these had room for what
    // stands below. The lines of a text are closer to each other than rows are.
    bool HasTextInEachRow(const TableGrid::Cell& cell) const {
        if (cell.rows < kManyRows) return false;
        const std::vector<SheetLine> lines = LinesOfWords(sheet_, WordsOf(cell));
        if (lines.size() != cell.rows) return false;
        // `part` is 0 for the upper sides of the rows and 1 for the lower ones.
        const auto areLevel = [&](double part) {
            const auto heightOf = [&](size_t i) {
                return std::lerp(grid_.ys[cell.row + i], grid_.ys[cell.row + i + 1], part) - lines[i].y;
            };
            return std::ranges::all_of(std::views::iota(size_t{0}, lines.size()),
                                       [&](size_t i) { return AreAtOnePlace(heightOf(i), heightOf(0)); });
        };
        return (areLevel(0) || areLevel(0.5) || areLevel(1)) && HadRoom(cell, lines);
    }

    // A cell has a line along a whole side or none. Where lines run along a part of an empty one, as around the boxes
    // of a chart, it is several.
    void AddEmpty(const TableGrid::Cell& cell) {
        const size_t endRow = cell.row + cell.rows, endColumn = cell.column + cell.columns;
        const auto isSameColumn = [&](size_t column) {
            return std::ranges::all_of(std::array{cell.row, endRow}, [&](size_t y) {
                return grid_.HasLevel(y, column) == grid_.HasLevel(y, column - 1);
            });
        };
        const auto isSameRow = [&](size_t row) {
            return std::ranges::all_of(std::array{cell.column, endColumn}, [&](size_t x) {
                return grid_.HasUpright(x, row) == grid_.HasUpright(x, row - 1);
            });
        };
        for (size_t row = cell.row, nextRow = row; row < endRow; row = nextRow) {
            for (++nextRow; nextRow < endRow && isSameRow(nextRow);) ++nextRow;
            for (size_t column = cell.column, next = column; column < endColumn; column = next) {
                for (++next; next < endColumn && isSameColumn(next);) ++next;
                cells_.push_back({row, column, nextRow - row, next - column});
            }
        }
    }

    // Whether an edge parts the words of a cell that it runs through. Where nothing stands before it, what begins right
    // behind it is in its own cell as well.
    bool ArePartedAt(size_t column, const TableGrid::Cell& cell) const {
        constexpr double kApart = 1, kMargin = 8;  // of the size of letters, and points
        const double edge = grid_.xs[column];
        const WordIndices words = WordsOf(cell);
        double left = -HUGE_VAL, right = HUGE_VAL, size = 0;
        for (const uint32_t i : words) {
            const SheetWord& word = sheet_.words[i];
            if (word.left < edge && word.right > edge) return false;
            size = std::max<double>(size, word.size);
            if (word.right <= edge)
                left = std::max<double>(left, word.right);
            else
                right = std::min<double>(right, word.left);
        }
        return std::isfinite(left) ? std::isfinite(right) && right - left > kApart * size : right - edge < kMargin;
    }

    // Whether a cell has one below it for each of its columns, as headings have that no line parts.
    static bool IsAboveColumns(const TableGrid::Cell& cell, const std::vector<TableGrid::Cell>& cells) {
        const auto below = std::ranges::count_if(cells, [&](const TableGrid::Cell& other) {
            return other.row == cell.row + 1 && other.columns == 1 && other.column >= cell.column &&
                   other.column < cell.column + cell.columns;
        });
        return below == static_cast<std::ptrdiff_t>(cell.columns);
    }

    // Whether a cell has a text for each of its columns.
    bool HasTextInEach(const TableGrid::Cell& cell) const {
        if (cell.columns < 2) return false;
        for (size_t column = cell.column; column < cell.column + cell.columns; ++column) {
            if (words_[cell.row * columns_ + column].empty() || (column > cell.column && !ArePartedAt(column, cell)))
                return false;
        }
        return true;
    }

    // Whether several lines have wide gaps.
    bool HaveGaps(const WordIndices& words) const {
        const auto hasGap = [](const SheetLine& line) { return !line.tabs.empty(); };
        return std::ranges::count_if(LinesOfWords(sheet_, words), hasGap) > 1;
    }
    bool HasGapsInOne(const TableGrid::Cell& cell) const {
        const auto columns = std::span(words_).subspan(cell.row * columns_ + cell.column, cell.columns);
        return std::ranges::any_of(columns, [&](const WordIndices& words) { return HaveGaps(words); });
    }

    const PageSheet& sheet_;
    const TableGrid& grid_;
    const size_t columns_;
    std::vector<WordIndices> words_;  // at each place of the grid
    std::vector<double> numbers_;     // that tell rows
    std::vector<TableGrid::Cell> cells_;
};

CellGrid CellsOf(const PageSheet& sheet, const TableGrid& grid, const WordIndices& words) {
    const CellsOfGrid found(sheet, grid, words);
    const std::vector<TableGrid::Cell>& cells = found.Cells();
    const size_t rows = grid.ys.size() - 1;
    std::vector<bool> areJoined(rows);  // with others, by cells that reach over them
    std::vector<WordIndices> inside;
    for (size_t i = 0; i < cells.size(); ++i) {
        inside.push_back(found.WordsOf(cells[i]));
        for (size_t row = 0; cells[i].rows > 1 && row < cells[i].rows; ++row) areJoined[cells[i].row + row] = true;
    }

    CellGrid made{.xs = grid.xs};
    std::vector<size_t> firsts;  // of the rows between lines, among all
    for (size_t row = 0; row < rows; ++row) {
        firsts.push_back(made.ys.size());
        made.ys.push_back(grid.ys[row]);
        const RowsOfNumbers numbers = found.NumbersIn(row);
        if (areJoined[row] && numbers.ys.empty()) continue;
        std::vector<CellLines> own;
        for (size_t i = 0; i < cells.size(); ++i) {
            if (cells[i].row == row && cells[i].rows == 1 && !inside[i].empty())
                own.push_back({grid.BoxOf(cells[i]), LinesOfWords(sheet, inside[i])});
        }
        for (const double edge : EdgesWithoutLines(sheet, own, numbers)) made.ys.push_back(edge);
    }
    firsts.push_back(made.ys.size());
    made.ys.push_back(grid.ys.back());
    for (size_t i = 0; i < cells.size(); ++i) {
        const TableGrid::Cell& cell = cells[i];
        const size_t first = firsts[cell.row], end = firsts[cell.row + cell.rows];
        if (cell.rows > 1) {
            made.cells.push_back({first, cell.column, end - first, cell.columns, std::move(inside[i])});
            continue;
        }
        if (const std::optional<PlacedTable> list = end - first == 1 ? found.ListIn(cell) : std::nullopt) {
            made.cells.push_back({first, cell.column, 1, cell.columns, {}, {*list->grid}});
            continue;
        }
        const size_t next = made.cells.size();
        for (size_t row = first; row < end; ++row) made.cells.push_back({row, cell.column, 1, cell.columns, {}});
        for (const uint32_t word : inside[i]) {
            const size_t row =
                std::clamp(CellsOfGrid::IndexOf(made.ys, MiddleHeightOf(sheet.words[word])), first, end - 1);
            made.cells[next + row - first].words.push_back(word);
        }
    }
    return made;
}

// ---- Tables in cells of others

// Takes the tables that stand in a single cell of another one, from the top.
std::vector<CellGrid> TakeInner(const TableGrid& table, std::vector<CellGrid>& found) {
    std::vector<Rect> cells;
    for (const TableGrid::Cell& cell : table.Cells()) cells.push_back(table.BoxOf(cell));
    std::vector<CellGrid> inner;
    for (CellGrid& one : found) {
        if (!one.cells.empty() && IsWithinOneOf(cells, one.Box(), kTouch)) inner.push_back(std::exchange(one, {}));
    }
    std::ranges::stable_sort(inner, {}, [](const CellGrid& one) { return one.ys.front(); });
    return inner;
}

// Each word stands in one cell alone, also where lines of a drawing make tables that overlap.
void TakeOut(const CellGrid& table, WordIndices& words) {
    WordIndices taken;
    for (const CellGrid::Cell& cell : table.cells) {
        for (const CellGrid& inner : cell.inner) TakeOut(inner, words);
        taken.insert(taken.end(), cell.words.begin(), cell.words.end());
    }
    std::ranges::sort(taken);
    std::erase_if(words, [&](uint32_t word) { return std::ranges::binary_search(taken, word); });
}

void PutInCell(CellGrid& table, CellGrid inner) {
    const Point middle = MiddleOf(inner.Box());
    const auto cell =
        std::ranges::find_if(table.cells, [&](const CellGrid::Cell& one) { return table.BoxOf(one).Contains(middle); });
    if (cell != table.cells.end()) cell->inner.push_back(std::move(inner));
}

// ---- Frames

// The free room between the texts of a row, from top to bottom.
std::vector<Span> RoomsOfRow(std::vector<Span> texts, double least) {
    std::ranges::sort(texts, {}, &Span::left);
    std::vector<Span> rooms;
    Span before = texts.empty() ? Span() : texts[0];
    for (const Span& text : texts) {
        if (text.left - before.right > least) rooms.push_back({before.right, text.left});
        before = before.United(text);
    }
    return rooms;
}

// Where lines part the rows of a frame alone, columns are told by the room between the texts that most rows have at the
// same places.
void AddEdgesBetweenTexts(const PageSheet& sheet, const WordIndices& words, TableGrid& frame) {
    constexpr double kLeastRoom = 0.9;  // of the size of letters: more than a blank
    std::vector<std::vector<Span>> rows(frame.ys.size() - 1);
    double size = 0;
    for (const uint32_t i : words) {
        const SheetWord& word = sheet.words[i];
        const Point middle = MiddleOfWord(word);
        if (!frame.Box().Contains(middle)) continue;
        rows[std::min(CellsOfGrid::IndexOf(frame.ys, middle.y), rows.size() - 1)].push_back({word.left, word.right});
        size = std::max<double>(size, word.size);
    }
    std::vector<Span> rooms;
    for (const std::vector<Span>& row : rows) {
        const std::vector<Span> own = RoomsOfRow(row, kLeastRoom * size);
        rooms.insert(rooms.end(), own.begin(), own.end());
    }
    std::ranges::sort(rooms, {}, &Span::left);
    std::vector<double> edges;
    for (size_t i = 0; i < rooms.size(); ++i) {
        // As far right as all can have it that have begun: behind that there is text.
        double edge = HUGE_VAL;
        std::ptrdiff_t free = 0;
        for (size_t k = 0; k <= i; ++k) {
            if (rooms[k].right <= rooms[i].left) continue;
            edge = std::min(edge, rooms[k].right);
            ++free;
        }
        if (free < 2 || (i + 1 < rooms.size() && rooms[i + 1].left < edge)) continue;
        const auto crossing = std::ranges::count_if(rows, [&](const std::vector<Span>& row) {
            return std::ranges::any_of(row, [&](const Span& text) { return text.left < edge && text.right > edge; });
        });
        if (2 * crossing <= free) edges.push_back(edge - 1);
    }
    frame.xs.insert(frame.xs.begin() + 1, edges.begin(), edges.end());
    frame.undrawn = std::move(edges);
}

// Word processors draw one border around paragraphs only if these have the same sides. Else a cell keeps them together.
bool HaveSameSides(const std::vector<ParagraphBlock>& paragraphs) {
    const auto left = [](const ParagraphBlock& one) { return one.start + std::min(one.indent, 0.0); };
    return std::ranges::all_of(paragraphs, [&](const ParagraphBlock& one) {
        return AreAtOnePlace(left(one), left(paragraphs[0])) && AreAtOnePlace(one.end, paragraphs[0].end);
    });
}

// A few rows with wide gaps would be a table of their own, and part the frame.
bool HasSomeRows(const std::vector<ParagraphBlock>& paragraphs) {
    const auto rows = std::ranges::count_if(paragraphs, [](const ParagraphBlock& one) {
        return std::ranges::any_of(one.pieces,
                                   [](const BlockPiece& piece) { return piece.text.find(u'\t') != piece.text.npos; });
    });
    return rows > 0 && 2 * rows <= std::ssize(paragraphs);
}

// Two lines that cross each other part four texts, as for and against. With one side empty they adorn a title page.
bool IsOrnament(const PageSheet& sheet, const WordIndices& words, const TableGrid& grid) {
    if (grid.levels.size() != 1 || grid.uprights.size() != 1 || grid.xs.size() != 3 || grid.ys.size() != 3)
        return false;
    const double x = grid.xs[1];
    const Rect box = grid.Box();
    return WordsWithin(sheet, words, {box.x0, box.y0, x, box.y1}).empty() ||
           WordsWithin(sheet, words, {x, box.y0, box.x1, box.y1}).empty();
}

// Whether half of the rows have several numbers side by side in one cell. No text has these: the lines of such a table
// part but some of its columns, and the places of its texts tell the others.
bool HasOpenColumns(const PageSheet& sheet, const CellGrid& grid) {
    constexpr double kApart = 0.7;  // of the size of letters
    constexpr std::ptrdiff_t kLeast = 2;
    std::map<long, bool> rows;  // by their height, whether they are such
    for (const CellGrid::Cell& cell : grid.cells) {
        if (cell.words.empty()) continue;
        for (const SheetLine& line : LinesOfWords(sheet, cell.words)) {
            bool& isOpen = rows[std::lround(line.y)];
            for (size_t i = 1; i < line.words.size(); ++i) {
                isOpen |= GapBefore(sheet, line, i) > kApart * line.size &&
                          IsAmount(TextOfWord(sheet, line.words[i - 1])) && IsAmount(TextOfWord(sheet, line.words[i]));
            }
        }
    }
    const auto open = std::ranges::count(rows, true, &std::pair<const long, bool>::second);
    return open >= kLeast && 2 * open >= std::ssize(rows);
}

// Whether lines begin or end outside of a frame, as those of a program do that have numbers.
bool IsBesideText(const PageSheet& sheet, const WordIndices& words, const Rect& frame) {
    const Rect level{-HUGE_VAL, frame.y0, HUGE_VAL, frame.y1};
    return WordsWithin(sheet, words, level).size() > WordsWithin(sheet, words, frame).size();
}

}  // namespace

std::vector<CellGrid> FindRuledCells(const PageSheet& sheet, const WordIndices& words) {
    const std::vector<TableGrid> grids = FindGrids(sheet);
    std::vector<size_t> bySize(grids.size());
    std::iota(bySize.begin(), bySize.end(), size_t{0});
    std::ranges::stable_sort(bySize, {}, [&](size_t i) { return AreaOf(grids[i].Box()); });
    std::vector<CellGrid> found(grids.size());
    WordIndices free = words;
    for (const size_t i : bySize) {
        if (IsOrnament(sheet, words, grids[i])) continue;
        std::vector<CellGrid> inner = TakeInner(grids[i], found);
        found[i] = CellsOf(sheet, grids[i], free);
        if (inner.empty() && (found[i].CountTexts() == 0 || HasOpenColumns(sheet, found[i]))) found[i] = {};
        TakeOut(found[i], free);
        for (CellGrid& one : inner) PutInCell(found[i], std::move(one));
    }
    std::erase_if(found, [](const CellGrid& grid) { return grid.cells.empty(); });
    return found;
}

std::vector<PlacedTable> FindFramedTables(const PageSheet& sheet, const WordIndices& words) {
    std::vector<PlacedTable> tables;
    for (TableGrid& frame : FindFrames(sheet)) {
        if (frame.ys.size() == 2) {
            if (IsBesideText(sheet, words, frame.Box())) continue;
            const CellGrid cell = CellsOf(sheet, frame, words);
            PlacedTable table = TableOfCells(sheet, cell);
            const std::vector<ParagraphBlock>& paragraphs = table.block.rows[0].cells[0].paragraphs;
            if (HaveSameSides(paragraphs) && !HasSomeRows(paragraphs)) continue;
            // Close headings have no columns, but their numbers tell these.
            std::optional<PlacedTable> plain;
            if (HasOpenColumns(sheet, cell)) plain = FindFramedTable(sheet, words, frame.Box());
            if (plain) PutInFrame(*plain, frame.Box());
            tables.push_back(plain ? std::move(*plain) : std::move(table));
            continue;
        }
        std::optional<PlacedTable> plain = FindFramedTable(sheet, words, frame.Box());
        if (!plain) AddEdgesBetweenTexts(sheet, words, frame);
        PlacedTable table = plain ? std::move(*plain) : TableOfCells(sheet, CellsOf(sheet, frame, words));
        if (!table.words.empty()) tables.push_back(std::move(table));
    }
    return tables;
}

}  // namespace tavro
