#include "engine/api/page_tables.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <set>
#include <span>
#include <utility>

#include "engine/content/reading/amounts.h"
#include "engine/content/reading/broken_numbers.h"
#include "engine/content/reading/characters.h"
#include "engine/content/reading/line_joints.h"
#include "engine/content/reading/placed_words.h"
#include "engine/content/reading/table_columns.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr double kIndentUnit = 0.5;  // text heights
constexpr double kMostIndent = 40;

// ---- Tables

// Words that surely stand in one cell.
struct Chunk {
    size_t first, end;  // items of the line
    double left, right;
    std::u16string text;
    bool isNumber, isApart;
    Span room;  // see PageTextCell
    bool IsSum() const { return isNumber && HasCents(text); }
};

struct Row {
    ItemLine line;
    std::vector<Joint> joints;
    std::vector<double> edges;  // upright lines beside its words
    std::vector<Chunk> chunks = {};
    std::vector<int32_t> columns = {};  // of the chunks
    int32_t table = -1;
    int32_t known = 0;  // the table that it belongs to as a whole, by its known cells
    bool beginsPart = false;

    double Y() const { return line[0].y; }
    double Height() const { return line[0].height; }
    bool HasCells() const {
        return std::any_of(chunks.begin() + 1, chunks.end(), [](const Chunk& chunk) { return chunk.isApart; });
    }
};

void FindChunks(Row& row) {
    const ItemLine line = row.line;
    for (size_t first = 0, end = 0; first < line.size(); first = end) {
        double right = line[first].right;
        for (end = first + 1; end < line.size() && row.joints[end] < Joint::Unclear; ++end) {
            right = std::max(right, line[end].right);
        }
        std::u16string text =
            TextOf(line.subspan(first, end - first), std::span(row.joints).subspan(first, end - first));
        const bool isNumber = IsAmount(text);
        row.chunks.push_back({first,
                              end,
                              line[first].left,
                              right,
                              std::move(text),
                              isNumber,
                              row.joints[first] == Joint::Cell,
                              {line[first].left, right}});
    }
}

// The upright lines on both sides of a text, which may run across some; infinite where there is none.
Span LinesBeside(const Row& row, const Chunk& chunk) {
    constexpr double kOverhang = 1;  // points
    const auto right = std::ranges::lower_bound(row.edges, chunk.right - kOverhang);
    const auto left = std::ranges::upper_bound(row.edges, chunk.left + kOverhang);
    return {left == row.edges.begin() ? -HUGE_VAL : *std::prev(left), right == row.edges.end() ? HUGE_VAL : *right};
}

// Lines around a cell tell better than its text where it stands. Only some surround several cells, or a whole table.
void FindRooms(std::vector<Row>& rows) {
    constexpr double kLine = 0.3;  // points
    constexpr int kFew = 5;
    std::map<std::pair<int64_t, int64_t>, int> cells;  // between the same lines; negative where these hold several
    const auto placeOf = [](const Span& lines) {
        const auto rounded = [](double x) {
            return std::isfinite(x) ? static_cast<int64_t>(std::llround(x)) : INT64_MAX;
        };
        return std::pair(rounded(lines.left), rounded(lines.right));
    };
    for (const Row& row : rows) {
        std::pair<int64_t, int64_t> last;
        for (size_t i = 0; i < row.chunks.size(); ++i) {
            const auto place = placeOf(LinesBeside(row, row.chunks[i]));
            const bool isShared = i > 0 && row.chunks[i].isApart && place == last;
            cells[last = place] += isShared ? -kFew : 1;
        }
    }
    for (Row& row : rows) {
        for (Chunk& chunk : row.chunks) {
            const Span lines = LinesBeside(row, chunk);
            if (cells[placeOf(lines)] <= 0) continue;
            if (std::isfinite(lines.left)) chunk.room.left = lines.left + kLine;
            if (std::isfinite(lines.right)) chunk.room.right = std::max(lines.right - kLine, chunk.room.left);
        }
    }
}

// Tables with known cells have their own columns, unless something stands beside them.
class KnownTables {
  public:
    explicit KnownTables(std::vector<Row>& rows) : rows_(rows) {
        std::set<int32_t> besideOthers;
        for (Row& row : rows) {
            row.known = row.line[0].known.table;
            const auto isOther = [&](const PageTextItem& item) { return item.known.table != row.known; };
            if (std::ranges::none_of(row.line, isOther)) continue;
            for (const PageTextItem& item : row.line) besideOthers.insert(item.known.table);
        }
        for (Row& row : rows) {
            if (besideOthers.contains(row.known)) row.known = 0;
            if (row.known) AddRow(row);
        }
        for (size_t i = 1; i < rows.size(); ++i) GoOn(rows[i - 1], rows[i]);
        for (size_t i = rows.size(); i-- > 1;) GoOn(rows[i], rows[i - 1]);
    }

    void AddTo(PageTextLayout& layout) const {
        layout.knownTables = tables_.size();
        std::map<int32_t, int32_t> numbers;
        for (const auto& [known, columns] : tables_) {
            numbers[known] = static_cast<int32_t>(layout.tables.size());
            layout.tables.push_back(columns);
        }
        for (Row& row : rows_) {
            if (row.known) row.table = numbers[row.known];
        }
    }

  private:
    void AddRow(Row& row) {
        std::vector<Span>& columns = tables_[row.known];
        columns.resize(static_cast<size_t>(row.line[0].known.allColumns), {HUGE_VAL, -HUGE_VAL});
        for (const Chunk& chunk : row.chunks) {
            const KnownCell& cell = row.line[chunk.first].known;
            row.columns.push_back(cell.column);
            if (cell.columns == 1) columns[static_cast<size_t>(cell.column)] = {cell.left, cell.right};
        }
    }

    // Sums often stand below the lines of their table. A row next to it goes on with it when it fits its columns.
    void GoOn(const Row& before, Row& row) const {
        constexpr double kFar = 3.5;  // text heights
        if (!before.known || row.known || std::abs(before.Y() - row.Y()) > kFar * row.Height()) return;
        const std::vector<Span>& columns = tables_.at(before.known);
        std::vector<int32_t> found;
        for (size_t i = 0; i < row.chunks.size(); ++i) {
            const int32_t last = found.empty() ? -1 : found.back();
            const int32_t column = ColumnOf(columns, row.chunks[i], i + 1 < row.chunks.size());
            if (column < 0 || column < last || (column == last && row.chunks[i].isApart)) return;
            found.push_back(column);
        }
        if (found.back() == 0 || (found.size() == 1 && !row.chunks[0].isNumber)) return;
        row.known = before.known;
        row.columns = std::move(found);
    }

    // -1 for what fits none. The text before a sum may be longer than its column is wide.
    static int32_t ColumnOf(const std::vector<Span>& columns, const Chunk& chunk, bool mayReachOver) {
        constexpr double kOverhang = 1.5;  // points
        for (size_t i = 0; i < columns.size(); ++i) {
            if (chunk.left > columns[i].right - kOverhang || chunk.left < columns[i].left - kOverhang) continue;
            const bool fits = chunk.right < columns[i].right + kOverhang;
            return fits || (mayReachOver && !chunk.isNumber) ? static_cast<int32_t>(i) : -1;
        }
        return -1;
    }

    std::vector<Row>& rows_;
    std::map<int32_t, std::vector<Span>> tables_;
};

class Table {
  public:
    explicit Table(std::vector<size_t> rows, std::vector<Row>& all) : all_(&all), rows_(std::move(rows)) { Arrange(); }

    void Arrange() {
        std::vector<CellSpan> spans;
        std::set<std::pair<double, double>> textRooms;
        for (const size_t row : rows_) {
            const bool isHeading = row == rows_.front() && !HasAmounts((*all_)[row].chunks);
            for (const Chunk& chunk : (*all_)[row].chunks) {
                // Between the lines of a box a number stands where its heading does.
                const std::pair room(chunk.room.left, chunk.room.right);
                const bool isNumber = chunk.isNumber && !isHeading && !textRooms.contains(room);
                if (!isNumber) textRooms.insert(room);
                spans.push_back({room.first, room.second, row, isNumber, chunk.IsSum(), chunk.isApart});
            }
        }
        AssignColumns(spans);
        columns_.clear();
        size_t next = 0;
        for (const size_t row : rows_) {
            std::vector<int32_t>& columns = (*all_)[row].columns;
            columns.clear();
            for (const Chunk& chunk : (*all_)[row].chunks) {
                const int32_t column = spans[next++].column;
                columns.push_back(column);
                if (static_cast<size_t>(column) >= columns_.size())
                    columns_.resize(static_cast<size_t>(column) + 1, {HUGE_VAL, -HUGE_VAL});
                Span& extent = columns_[static_cast<size_t>(column)];
                extent = {std::min(extent.left, chunk.left), std::max(extent.right, chunk.right)};
            }
        }
    }

    // A text between two columns that no row with other cells has: of a column whose texts all stand on lines of their
    // own.
    bool IsBetweenColumns(const Chunk& chunk) const {
        const auto next = std::ranges::find_if(columns_, [&](const Span& column) { return column.right > chunk.left; });
        return next != columns_.begin() && next != columns_.end() && next->left > chunk.right;
    }

    void Append(std::span<const size_t> rows) {
        rows_.insert(rows_.end(), rows.begin(), rows.end());
        std::ranges::sort(rows_);
        Arrange();
    }

    // The column of a text that stands alone in its row.
    int32_t ColumnOf(const Chunk& chunk) const {
        constexpr double kSameEdge = 1;
        std::vector<size_t> under;
        size_t before = 0;
        for (size_t i = 0; i < columns_.size(); ++i) {
            const bool isBelow = std::abs(columns_[i].right - chunk.right) < kSameEdge;
            if (chunk.isNumber && isBelow && chunk.left > columns_[0].left + kSameEdge) return static_cast<int32_t>(i);
            if (columns_[i].left < chunk.left + kSameEdge) before = i;
            if (columns_[i].left < chunk.right && columns_[i].right > chunk.left) under.push_back(i);
        }
        return static_cast<int32_t>(under.size() == 1 ? under[0] : before);
    }

    const std::vector<size_t>& Rows() const { return rows_; }
    const std::vector<Span>& Columns() const { return columns_; }

  private:
    std::vector<Row>* all_;
    std::vector<size_t> rows_;
    std::vector<Span> columns_;
};

// Whether each column stands over one of the others, and no two over the same.
bool FitInto(std::span<const Span> columns, std::span<const Span> others) {
    size_t next = 0;
    return std::ranges::all_of(columns, [&](const Span& column) {
        while (next < others.size() && others[next].right <= column.left) ++next;
        if (next == others.size() || others[next].left >= column.right) return false;
        return ++next == others.size() || others[next].left >= column.right;
    });
}

// Whether a row of texts heads the numbers right below it, each its own one.
bool AreHeadings(std::span<const Row> rows) {
    if (rows.size() < 2 || rows[0].chunks.size() < 3 || rows[0].chunks.size() != rows[1].chunks.size()) return false;
    for (size_t i = 0; i < rows[0].chunks.size(); ++i) {
        const Chunk &heading = rows[0].chunks[i], &cell = rows[1].chunks[i];
        if (heading.isNumber || cell.isNumber != (i > 0) || heading.left > cell.right || heading.right < cell.left)
            return false;
    }
    return true;
}

std::vector<Table> FindTables(std::vector<Row>& rows) {
    constexpr double kFar = 3.5, kFarther = 8, kWider = 1.5;  // text heights, and of the usual distance
    constexpr double kMoreWhite = 1.25;                       // than between the lines of a table
    std::vector<Table> tables;
    std::vector<size_t> block;
    double usual = 0;  // how far the rows of a block are apart
    double white = 0;  // the widest between its lines
    bool hasAmounts = false;
    bool isClose = false;  // to the block before: its headings part it
    bool isOther = false;  // it has headings as that one has, and may begin a column where that one does by chance
    const auto end = [&] {
        const bool mayFit = std::exchange(isClose, false), hasToFit = std::exchange(isOther, false);
        white = 0;
        hasAmounts = false;
        if (block.empty()) return;
        rows[block.front()].beginsPart = true;
        Table next(std::exchange(block, {}), rows);
        for (auto table = tables.rbegin(); table != tables.rend(); ++table) {
            const bool fits = (mayFit || hasToFit) && FitInto(next.Columns(), table->Columns());
            if (!fits && (hasToFit || !GoOn(table->Columns(), next.Columns()))) continue;
            table->Append(next.Rows());
            return;
        }
        tables.push_back(std::move(next));
    };
    const auto belongs = [&](size_t i) {
        const auto isNear = [&](size_t other) {
            return other < rows.size() && rows[other].chunks.size() > 1 && !rows[other].known &&
                   std::abs(rows[other].Y() - rows[i].Y()) < kFar * rows[i].Height();
        };
        return rows[i].HasCells() ||
               (rows[i].chunks.size() > 1 && (isNear(i - 2) || isNear(i - 1) || isNear(i + 1) || isNear(i + 2)));
    };
    for (size_t i = 0; i < rows.size(); ++i) {
        if (rows[i].known) end();
        if (rows[i].known || !belongs(i)) continue;
        if (!block.empty()) {
            const Row &before = rows[block.back()], &row = rows[i];
            const double distance = before.Y() - row.Y(), height = std::max(before.Height(), row.Height());
            double above = 0;
            for (size_t line = block.back() + 1; line <= i; ++line) {
                above = std::max(above, rows[line - 1].Y() - rows[line].Y());
            }
            bool endsTable = above > (block.size() > 1 ? std::max(kFar * height, kWider * usual) : kFarther * height);
            const bool areHeadings =  // of another table
                block.size() > 1 && hasAmounts && !HasAmounts(row.chunks) && above > kMoreWhite * white;
            usual = block.size() > 1 ? std::max(usual, distance) : distance;
            white = std::max(white, above);
            // A text between them that runs over several cells, and is no label of several lines
            for (size_t between = block.back() + 1; between < i; ++between) {
                const Chunk& text = rows[between].chunks[0];
                const auto isCovered = [&](const Row& one) {
                    return std::ranges::count_if(one.chunks, [&](const Chunk& chunk) {
                               return chunk.left < text.right && chunk.right > text.left;
                           }) > 1;
                };
                endsTable |= isCovered(before) || isCovered(row);
            }
            if (endsTable || areHeadings) {
                const bool areAlike =
                    AreHeadings(std::span(rows).subspan(block.front())) && AreHeadings(std::span(rows).subspan(i));
                end();
                isClose = !endsTable;
                isOther = areAlike;
            }
        }
        block.push_back(i);
        hasAmounts |= HasAmounts(rows[i].chunks);
    }
    end();
    return tables;
}

// A text that stands alone may go on in a cell, or be a sum.
void AddLooseRows(std::vector<Row>& rows, std::vector<Table>& tables) {
    constexpr double kNear = 2.5;  // text heights
    constexpr size_t kLeastTexts = 2;
    for (size_t t = 0; t < tables.size(); ++t) {
        for (const size_t row : tables[t].Rows()) rows[row].table = static_cast<int32_t>(t);
    }
    std::vector<int32_t> near(rows.size(), -1);
    const auto spread = [&](size_t from, size_t to) {
        if (rows[to].known) return;
        if (rows[to].table >= 0)
            near[to] = rows[to].table;
        else if (near[from] >= 0 && near[to] < 0 &&
                 std::abs(rows[from].Y() - rows[to].Y()) < kNear * std::max(rows[from].Height(), rows[to].Height()))
            near[to] = near[from];
    };
    if (!rows.empty()) near[0] = rows[0].table;
    for (size_t i = 1; i < rows.size(); ++i) spread(i - 1, i);
    for (size_t i = rows.size(); i-- > 1;) spread(i, i - 1);
    for (size_t t = 0; t < tables.size(); ++t) {
        std::vector<size_t> between;
        for (size_t i = 0; i < rows.size(); ++i) {
            const bool isLoose = rows[i].table < 0 && near[i] == static_cast<int32_t>(t) && rows[i].chunks.size() == 1;
            if (isLoose && tables[t].IsBetweenColumns(rows[i].chunks[0])) between.push_back(i);
        }
        if (between.size() < kLeastTexts) continue;
        tables[t].Append(between);
        for (const size_t row : between) rows[row].table = static_cast<int32_t>(t);
    }
    for (size_t i = 0; i < rows.size(); ++i) {
        if (rows[i].table >= 0 || rows[i].known) continue;
        rows[i].columns.assign(rows[i].chunks.size(), 0);
        if (near[i] < 0) continue;
        const int32_t column = tables[static_cast<size_t>(near[i])].ColumnOf(rows[i].chunks[0]);
        rows[i].columns.assign(rows[i].chunks.size(), column);
        if (column > 0) rows[i].table = near[i];
    }
}

// What would stand beyond a spreadsheet's last column goes into that one.
void FoldLastColumns(std::vector<PageTextCell>& cells) {
    const auto last =
        std::ranges::find_if(cells, [](const PageTextCell& cell) { return cell.column >= kMostColumns - 1; });
    if (last == cells.end()) return;
    last->column = kMostColumns - 1;
    for (auto cell = last + 1; cell != cells.end(); ++cell) last->text += u' ' + cell->text;
    cells.erase(last + 1, cells.end());
}

// Whether a number stands behind its label between the same two lines, as in "Discount   10%". In a column of its own
// it would move the numbers that follow.
bool IsInCellOfLabel(const Row& row, size_t i) {
    if (row.columns[i] != row.columns[i - 1] || i + 1 == row.chunks.size()) return false;
    const Chunk &label = row.chunks[i - 1], &number = row.chunks[i];
    const Span lines = LinesBeside(row, number), others = LinesBeside(row, label);
    return !label.isNumber && number.isNumber && row.chunks[i + 1].isNumber &&
           row.columns[i + 1] == row.columns[i] + 1 && std::isfinite(lines.left) && std::isfinite(lines.right) &&
           lines.left == others.left && lines.right == others.right;
}

PageTextRow RowOf(const Row& row) {
    PageTextRow result{.y = row.Y(), .height = 0, .cells = {}, .table = row.table, .beginsPart = row.beginsPart};
    for (const PageTextItem& item : row.line) result.height = std::max(result.height, item.height);
    for (size_t i = 0; i < row.chunks.size(); ++i) {
        const Chunk& chunk = row.chunks[i];
        std::vector<int32_t> words;
        for (const PageTextItem& word : row.line.subspan(chunk.first, chunk.end - chunk.first)) {
            words.push_back(word.order);
        }
        if (i > 0 && ((!chunk.isApart && row.columns[i] == row.columns[i - 1]) || IsInCellOfLabel(row, i))) {
            PageTextCell& cell = result.cells.back();
            const bool readsLeft =
                HasRightToLeft(row.line) && row.line[chunk.end - 1].order < row.line[chunk.first - 1].order;
            cell.text = readsLeft ? chunk.text + u' ' + cell.text : cell.text + u' ' + chunk.text;
            cell.right = std::max(cell.right, chunk.right);
            cell.room.right = std::max(cell.room.right, chunk.room.right);
            cell.words.insert(cell.words.end(), words.begin(), words.end());
            continue;
        }
        const int32_t column = i > 0 ? std::max(row.columns[i], result.cells.back().column + 1) : row.columns[i];
        result.cells.push_back(
            {chunk.text, chunk.left, chunk.right, column, std::move(words), chunk.room, row.line[chunk.first].known});
    }
    return result;
}

// Tells the outlines of a first column from texts that are centred there or set to the right, which begin elsewhere,
// too.
class FirstColumn {
  public:
    explicit FirstColumn(double first) : first_(first) {}  // where the first row of the table begins

    void Add(const PageTextCell& cell) {
        constexpr size_t kEnough = 1000;
        if (cells_.size() < kEnough && texts_.insert(cell.text).second) cells_.push_back(&cell);
    }

    bool IsAligned(const PageTextCell& cell) const {
        const auto left = [](const PageTextCell& one) { return one.left; };
        const auto right = [](const PageTextCell& one) { return one.right; };
        const auto middle = [](const PageTextCell& one) { return (one.left + one.right) / 2; };
        return std::max(CountAt(cell, middle, left), CountAt(cell, right, left)) > CountAt(cell, left, right);
    }

    // It is centred: some text below begins further left, and none where it does.
    bool IsHeading(const PageTextCell& cell) const {
        const auto beginsThere = [&](const PageTextCell* other) { return std::abs(other->left - cell.left) < kSame; };
        const auto beginsBefore = [&](const PageTextCell* other) { return other->left < cell.left; };
        return std::abs(first_ - cell.left) < kSame && std::ranges::count_if(cells_, beginsThere) == 1 &&
               std::ranges::any_of(cells_, beginsBefore);
    }

  private:
    // How many edges the texts have that share a place with a cell; 0 if there are few, as for lines that fill the
    // column.
    template <class Place, class Edge>
    size_t CountAt(const PageTextCell& cell, Place placeOf, Edge edgeOf) const {
        size_t texts = 0;
        std::set<int64_t> edges;
        for (const PageTextCell* other : cells_) {
            if (std::abs(placeOf(*other) - placeOf(cell)) >= kSame) continue;
            ++texts;
            edges.insert(std::lround(edgeOf(*other)));
        }
        return 2 * edges.size() > texts ? edges.size() : 0;
    }

    static constexpr double kSame = 0.5;  // points

    double first_;
    std::set<std::u16string> texts_;
    std::vector<const PageTextCell*> cells_;
};

// An outline is told by its indents. In other columns texts are centred or set to the right.
void Indent(PageTextLayout& layout) {
    std::map<size_t, double> lefts;  // of known tables, and of all else
    const auto leftOf = [&](const PageTextRow& row) -> double& {
        const size_t others = layout.tables.size() - layout.knownTables;
        const size_t table = row.table < 0 ? 0 : static_cast<size_t>(row.table);
        return lefts.try_emplace(std::max(table + 1, others) - others, HUGE_VAL).first->second;
    };
    std::map<int32_t, FirstColumn> columns;  // of tables
    for (const PageTextRow& row : layout.rows) {
        FirstColumn& column = columns.try_emplace(row.table, row.cells[0].left).first->second;
        if (row.cells[0].column > 0) continue;
        leftOf(row) = std::min(leftOf(row), row.cells[0].left);
        if (row.table >= 0) column.Add(row.cells[0]);
    }
    for (PageTextRow& row : layout.rows) {
        PageTextCell& cell = row.cells[0];
        // A date would not be one with blanks in front.
        const bool isDate =
            std::ranges::any_of(cell.text, base::IsDigit) && std::ranges::none_of(cell.text, base::IsLetter);
        if (cell.column > 0 || isDate) continue;
        const FirstColumn& column = columns.at(row.table);
        const bool isHeading = column.IsHeading(cell) && !HasAmounts(row.cells);
        if (row.table >= 0 && (isHeading || column.IsAligned(cell))) continue;
        const double unit = kIndentUnit * (row.height > 1 ? row.height : 10);
        cell.text.insert(
            0, static_cast<size_t>(std::clamp(std::floor((cell.left - leftOf(row)) / unit + 0.5), 0.0, kMostIndent)),
            u' ');
    }
}

// "3 001" is read from left to right among Arabic letters, too.
void JoinThousands(std::vector<PageTextItem>& words) {
    constexpr double kWidestBlank = 0.5;  // text heights
    size_t last = 0;
    for (size_t i = 1; i < words.size(); ++i) {
        const PageTextItem& next = words[i];
        PageTextItem& word = words[last];
        const double gap = next.left - word.right;
        if (next.followsBlank && next.y == word.y && gap >= 0 && gap < kWidestBlank * word.height &&
            base::IsDigit(word.text.back()) && base::IsDigit(next.text[0]) && IsAmount(word.text + u' ' + next.text)) {
            word.text += u' ' + next.text;
            word.right = next.right;
        } else if (++last != i) {
            words[last] = std::move(words[i]);
        }
    }
    words.resize(std::min(last + 1, words.size()));
}

}  // namespace

bool MirrorForReading(PageTextItems& items) {
    if (!AreMostlyRightToLeft(items.words)) return false;
    JoinThousands(items.words);
    for (PageTextItem& item : items.words) {
        item.left = -std::exchange(item.right, -item.left);
        item.isMirrored = true;
        KnownCell& known = item.known;
        known.column = known.allColumns - known.column - known.columns;
        known.left = -std::exchange(known.right, -known.left);
    }
    for (UprightRule& rule : items.rules) rule.x = -rule.x;
    return true;
}

PageTextLayout ArrangeTextItems(PageTextItems items) {
    PageTextLayout layout;
    std::vector<Row> rows;
    for (JoinedLine& line : JoinIntoLines(items.words, std::move(items.rules))) {
        rows.push_back({line.items, std::move(line.joints), std::move(line.edges)});
        FindChunks(rows.back());
    }
    FindRooms(rows);
    const KnownTables known(rows);
    std::vector<Table> tables = FindTables(rows);
    AddLooseRows(rows, tables);
    for (const Table& table : tables) layout.tables.push_back(table.Columns());
    known.AddTo(layout);
    for (const Row& row : rows) layout.rows.push_back(RowOf(row));
    JoinBrokenNumbers(layout.rows);
    Indent(layout);
    for (PageTextRow& row : layout.rows) {
        FoldLastColumns(row.cells);
        layout.columnCount = std::max(layout.columnCount, row.cells.back().column + 1);
    }
    return layout;
}
}  // namespace tavro
