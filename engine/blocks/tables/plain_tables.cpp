/*
 * Finds tables by where words stand on the page, and cuts or rejects what does not hold together.
 * Words enter the text layout with their y negated, so y falls from row to row down the page while
 * words, rules and edges of the sheet have y growing downwards; whatever compares the two must
 * negate one side. The search is recursive: a candidate that seems to hold two tables is cut, and
 * the words of each half are laid out afresh. A candidate that stands is parted at foreign lines
 * and turned into cells. The functions at the end share this search and differ in how they sift
 * its results.
 */
#include "engine/blocks/tables/plain_tables.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

#include "engine/blocks/sheet/table_rules.h"
#include "engine/blocks/tables/plain_cells.h"
#include "engine/blocks/tables/table_proof.h"
#include "platform/base/median.h"

namespace tavro {
namespace {

PageTextLayout LayoutOf(const PageSheet& sheet, const WordIndices& words) {
    PageTextItems items;
    for (const uint32_t i : words) {
        const SheetWord& word = sheet.words[i];
        PageTextItem item{.left = word.left,
                          .right = word.right,
                          .y = -word.y,
                          .height = word.size,
                          .text = std::u16string(TextOfWord(sheet, i))};
        item.followsBlank = word.followsBlank;
        // The index into the sheet's words goes along, since the layout sorts by place.
        item.order = static_cast<int32_t>(i);
        item.blanks = word.blanks;
        item.blankWidth = word.blankWidth;
        item.isMirrored = sheet.isMirrored;
        item.cell = word.cell;
        items.words.push_back(std::move(item));
    }
    for (const Rect& rule : sheet.rules) {
        // Negating y swaps the ends: an upright rule from 100 to 140 spans -140 to -100 here.
        if (!IsLevel(rule)) items.rules.push_back({MiddleOf(rule).x, -rule.y1, -rule.y0});
    }
    for (const GroundRow& row : RowsOfGrounds(sheet.areas)) {
        // Only inner borders of a row of grounds part columns: xs of 50, 120, 200 and 300 give
        // rules at 120 and 200. Writing i + 1 on the left keeps an empty xs from wrapping around.
        for (size_t i = 1; i + 1 < row.xs.size(); ++i) items.rules.push_back({row.xs[i], -row.bottom, -row.top});
    }
    return ArrangeTextItems(std::move(items));
}

// Lines are given in the sheet's y, so callers negate the y of a row first. The reach grows with
// each word's own size: a word of size 10 goes if it is less than 4 away from a line.
WordIndices WithoutLines(const PageSheet& sheet, const WordIndices& words, const std::vector<double>& lines) {
    WordIndices others = words;
    std::erase_if(others, [&](uint32_t i) {
        return std::ranges::any_of(
            lines, [&](double y) { return std::abs(sheet.words[i].y - y) < 0.4 * sheet.words[i].size; });
    });
    return others;
}

// The parts of a table between which other text stands. Texts of the first column that have their rows for themselves
// belong to it: what follows is summed up under them, or they take several lines. So does a short heading.
std::vector<TableLines> PartBetweenRows(const TableLines& rows, const std::vector<Span>& columns,
                                        const std::vector<double>& otherLines) {
    // Needs at least one row and two columns, as labels are measured against the second column.
    constexpr double kFarthest = 3.5;  // text heights
    constexpr double kShort = 0.6;     // of the table's width
    const double left = columns.front().left, right = columns.back().right;
    const auto isLabel = [&](const PageTextRow& row) {
        return row.table < 0 && row.cells.size() == 1 && row.cells[0].right < columns[1].left;
    };
    // With a table from 100 to 500, a heading has to end before 340 and start within half a text
    // height of 100.
    const auto isHeading = [&](const PageTextRow& row) {
        return row.table < 0 && row.cells.size() == 1 && std::abs(row.cells[0].left - left) < row.height / 2 &&
               row.cells[0].right < left + kShort * (right - left);
    };
    std::vector<TableLines> parts(1);
    TableLines between;
    bool areLabels = true;
    // Rows point into the layout's one array, so stepping from the first to the last also visits
    // the rows in between that belong to no table or to another one.
    for (const PageTextRow* row = rows.front(); row <= rows.back(); ++row) {
        // A wide gap counts only if there is text in between; two neighbouring rows of the table
        // stay together however far apart they are, as the test below also asks for a non-empty
        // between.
        areLabels &= row == rows.front() || (row - 1)->y - row->y < kFarthest * row->height;
        if (row->table != rows.front()->table) {
            // A heading is accepted only as the first text after a row of the table; labels may
            // follow it.
            areLabels &= isLabel(*row) || (between.empty() && isHeading(*row));
            between.push_back(row);
            continue;
        }
        // The first row never gets to look at the last part, which is still empty then.
        const bool isParted = row != rows.front() && std::ranges::any_of(otherLines, [&](double y) {
                                  return y > -parts.back().back()->y && y < -row->y;
                              });
        // The texts in between are dropped when a new part starts, and joined to the current part
        // otherwise.
        if (isParted || (!areLabels && !between.empty())) {
            parts.emplace_back();
        } else {
            parts.back().insert(parts.back().end(), between.begin(), between.end());
        }
        parts.back().push_back(row);
        between.clear();
        areLabels = true;
    }
    // The second line of the last label
    if (areLabels) parts.back().insert(parts.back().end(), between.begin(), between.end());
    return parts;
}

// Holds the state of one search. The words already used and the tables found are shared by all
// levels of the recursion.
class PlainTableFinder {
  public:
    PlainTableFinder(const PageSheet& sheet, const Span& column, OtherLines otherLines)
        : sheet_(sheet), column_(column), otherLines_(std::move(otherLines)) {}

    // Moves the result out, so a finder serves for one call.
    std::vector<PlacedTable> Find(const WordIndices& words) {
        FindAmong(WithoutLines(sheet_, words, otherLines_.apart));
        return std::move(tables_);
    }

  private:
    // The order of the steps matters: cuts that show by lines or by a lone title come first, then
    // the rows and columns are trimmed and widened, and only then is the candidate judged. Rows
    // are pointers into this call's layout and must not outlive it.
    void FindAmong(const WordIndices& words) {
        if (words.empty()) return;
        const PageTextLayout layout = LayoutOf(sheet_, words);
        for (size_t t = 0; t < layout.tables.size(); ++t) {
            TableLines rows;
            for (const PageTextRow& row : layout.rows) {
                if (row.table == static_cast<int32_t>(t)) rows.push_back(&row);
            }
            std::vector<Span> columns = layout.tables[t];
            if (const std::optional<double> edge = EdgeAboveLines(rows, columns)) {
                // The candidate is given up as a whole here, whatever the halves yield.
                FindInHalves(rows, words, *edge);
                continue;
            }
            if (HasColumnAlone(rows, columns.size())) {
                // All words but those on the title's line are laid out again, so other tables of
                // this layout may be met twice; Take keeps them from being added twice.
                FindAmong(WithoutLines(sheet_, words, {-rows.front()->y}));
                continue;
            }
            RemoveTitles(rows);
            AddLastLabel(rows, columns, layout);
            Widen(columns, rows);
            if (rows.size() < 2 || columns.size() < 2) continue;
            const bool runsOn = IsRunningText(rows) && !AreTextsBeside(sheet_, rows, columns);
            const bool isTable = IsTable(sheet_, rows, columns, column_, runsOn);
            // A candidate that already passes as a table is cut only at a gap of 2.5 times the
            // usual distance, a doubtful one at 1.5 times. Once it is cut, the whole is not added,
            // even if the halves give nothing.
            if (runsOn || FindInParts(rows, words, isTable ? 2.5 : 1.5)) continue;
            if (isTable) Add(rows, columns);
        }
    }

    bool IsRunningText(const TableLines& rows) const {
        const auto running = std::ranges::count_if(rows, [&](const PageTextRow* row) {
            return std::ranges::any_of(otherLines_.running,
                                       [&](double y) { return std::abs(y + row->y) < 0.4 * row->height; });
        });
        // More than a third of the rows must be running text: 4 of 9 are enough, 3 of 9 are not.
        return 3 * running > std::ssize(rows);
    }

    // Rows that level lines part have their headings right above the first of those. What stands further up is no part
    // of the table.
    std::optional<double> EdgeAboveLines(const TableLines& rows, const std::vector<Span>& columns) const {
        constexpr double kWide = 0.8;  // of the table
        const double left = columns.front().left, right = columns.back().right;
        for (const Rect& frame : levelFrames_) {
            const bool isWithin = frame.y0 > -rows.front()->y && frame.y0 < -rows.back()->y;
            if (!isWithin || std::min(frame.x1, right) - std::max(frame.x0, left) < kWide * (right - left)) continue;
            // Climbs from the last row to the nearest one above the frame, then on through rows
            // that follow each other closely, which takes in headings of several lines. The frame
            // lies below the first row, so the first climb ends there at the latest.
            const PageTextRow* heading = rows.back();
            while (-heading->y > frame.y0) --heading;
            while (heading > rows.front() && heading[-1].y - heading->y < kToNextLine * heading->height) --heading;
            // Halfway between the heading and the row above it, in the sheet's y: rows at -160 and
            // -200 give 180. If the heading reaches the first row, there is nothing to cut off and
            // the next frame is tried.
            if (heading > rows.front()) return -(heading->y + heading[-1].y) / 2;
        }
        return {};
    }

    // A title with a gap behind its number may seem to have a column that no row below it has, but for its second line.
    static bool HasColumnAlone(const TableLines& rows, size_t columns) {
        const std::vector<PageTextCell>& title = rows.front()->cells;
        const ptrdiff_t lines = rows.size() > 2 && rows[1]->cells.size() == 1 ? 2 : 1;
        return rows.size() > 2 && columns > 3 && title.size() == 2 &&
               std::none_of(rows.begin() + lines, rows.end(), [&](const PageTextRow* row) {
                   return std::ranges::count(row->cells, title[1].column, &PageTextCell::column) > 0;
               });
    }

    // Lines in the middle of the page, above the first row with several cells.
    void RemoveTitles(TableLines& rows) const {
        const auto isTitle = [&](const PageTextRow* row) {
            const PageTextCell& cell = row->cells[0];
            return row->cells.size() == 1 && cell.column > 0 &&
                   AreAtOnePlace((cell.left + cell.right) / 2, column_.Middle());
        };
        // This may leave no rows at all, so the steps that follow have to cope with an empty list.
        rows.erase(rows.begin(), std::ranges::find_if_not(rows, isTitle));
    }

    // Where the texts of the first column have a second line, the last one has it, too.
    static void AddLastLabel(TableLines& rows, const std::vector<Span>& columns, const PageTextLayout& layout) {
        constexpr size_t kLeast = 2;
        // The last check also keeps the step to the next row within the layout.
        if (rows.size() < 2 * kLeast || columns.size() < 2 || rows.back() == &layout.rows.back()) return;
        const PageTextRow& next = rows.back()[1];
        const double distance = rows.back()->y - next.y;
        const auto isLabel = [&](const PageTextRow& row) {
            return row.cells.size() == 1 && AreAtOnePlace(row.cells[0].left, columns[0].left) &&
                   row.cells[0].right < columns[1].left;
        };
        if (next.table >= 0 || !isLabel(next)) return;
        // Counts the second lines right below rows with several cells, at the same distance as the
        // candidate's; two of them make a pattern.
        size_t same = 0;
        for (const PageTextRow* row = rows.front() + 1; row <= rows.back(); ++row)
            same += isLabel(*row) && row[-1].cells.size() > 1 && AreAtOnePlace(row[-1].y - row->y, distance);
        if (same >= kLeast) rows.push_back(&next);
    }

    // Texts that stand on lines of their own make their columns wider.
    static void Widen(std::vector<Span>& columns, const TableLines& rows) {
        for (const PageTextRow* row : rows) {
            for (const PageTextCell& cell : row->cells) {
                const auto column = static_cast<size_t>(cell.column);
                // A text that reaches into the next column does not widen its own: with columns 0
                // to 50 and 80 to 120, a text ending at 70 widens the first to 70, one ending at
                // 90 leaves it.
                if (column < columns.size() && (column + 1 == columns.size() || cell.right < columns[column + 1].left))
                    columns[column].right = std::max(columns[column].right, cell.right);
            }
        }
    }

    // What was taken for one table may be two with other columns, such as the addresses and the sums of a bill. Between
    // them there is so many times the distance of most rows.
    bool FindInParts(const TableLines& rows, const WordIndices& words, double wider) {
        constexpr double kLeast = 0.8;  // of the size of letters: what is closer stands beside each other
        if (rows.size() < 4) return false;
        std::vector<base::WeightedValue> distances;
        double greatest = 0, edge = 0;
        for (const PageTextRow* row = rows.front() + 1; row <= rows.back(); ++row) {
            const double distance = (row - 1)->y - row->y;
            if (distance < kLeast * row->height) continue;
            distances.push_back({distance, 1});
            if (distance <= greatest) continue;
            greatest = distance;
            edge = -row->y - distance / 2;
        }
        // Distances of 12, 12, 12 and 30 have the median 12, so a factor of 2.5 just cuts at 30.
        // Of equal greatest gaps the uppermost is used.
        if (distances.empty() || greatest < wider * base::MedianOf(std::move(distances))) return false;
        return FindInHalves(rows, words, edge);
    }
    bool FindInHalves(const TableLines& rows, const WordIndices& words, double edge) {
        const double top = -rows.front()->y - rows.front()->height, bottom = -rows.back()->y + rows.back()->height;
        WordIndices upper, lower;
        for (const uint32_t word : words) {
            const double y = sheet_.words[word].y;
            if (y > top && y < bottom) (y < edge ? upper : lower).push_back(word);
        }
        // Both halves must have words. Each is then smaller than what was given, which lets the
        // recursion end.
        if (upper.empty() || lower.empty()) return false;
        FindAmong(upper);
        FindAmong(lower);
        return true;
    }

    void Add(const TableLines& rows, const std::vector<Span>& columns) {
        // Tall pictures that overlap the table's width part it at their middle, just as foreign
        // lines do.
        std::vector<double> between = otherLines_.apart;
        for (const SheetPicture& picture : sheet_.pictures) {
            constexpr double kLeastHeight = 12;
            if (picture.box.Height() > kLeastHeight && picture.box.x0 < columns.back().right &&
                picture.box.x1 > columns.front().left)
                between.push_back((picture.box.y0 + picture.box.y1) / 2);
        }
        const std::vector<TableLines> parts = PartBetweenRows(rows, columns, between);
        for (const TableLines& part : parts) {
            // An undivided table was judged before; the pieces of a divided one have to pass on
            // their own.
            if (parts.size() > 1 && (part.size() < 2 || !IsTable(sheet_, part, columns, column_))) continue;
            if (!Take(part)) continue;
            tables_.push_back(TableOfCells(sheet_, CellsOfPlainTable(sheet_, part, WithLines(part, columns))));
        }
    }

    // The last column has the lines to write on behind its labels, too.
    std::vector<Span> WithLines(const TableLines& rows, std::vector<Span> columns) const {
        constexpr double kFar = 20, kHighest = -0.2, kLowest = 0.35;  // of the size of letters
        for (const PageTextRow* row : rows) {
            const PageTextCell& label = row->cells.back();
            if (!label.text.ends_with(u':')) continue;
            for (const Rect& rule : sheet_.rules) {
                const double below = MiddleOf(rule).y + row->y, gap = rule.x0 - label.right;
                if (IsLevelLine(rule) && below > kHighest * row->height && below < kLowest * row->height &&
                    gap > -kTouch && gap < kFar * row->height && rule.x1 < column_.right + kTouch)
                    columns.back().right = std::max(columns.back().right, rule.x1);
            }
        }
        return columns;
    }

    // A table that stands among the rows of another one is met with the parts of that one, too.
    bool Take(const TableLines& rows) {
        std::vector<int32_t> words;
        for (const PageTextRow* row : rows) {
            for (const PageTextCell& cell : row->cells) words.insert(words.end(), cell.words.begin(), cell.words.end());
        }
        if (std::ranges::any_of(words, [&](int32_t word) { return taken_.contains(word); })) return false;
        taken_.insert(words.begin(), words.end());
        return true;
    }

    const PageSheet& sheet_;
    const Span column_;
    const OtherLines otherLines_;
    // Built from sheet_, which must therefore stay declared above it.
    const std::vector<Rect> levelFrames_ = FindLevelFrames(sheet_);
    std::vector<PlacedTable> tables_;
    std::set<int32_t> taken_;  // words
};

}  // namespace

std::vector<PlacedTable> FindPlainTables(const PageSheet& sheet, const WordIndices& words, const Span& column) {
    return PlainTableFinder(sheet, column, FindOtherLines(sheet, words, column)).Find(words);
}

// Gives a table only if it is the sole one and has every word inside the box: with 40 words
// inside, a table of 39 is refused.
std::optional<PlacedTable> FindFramedTable(const PageSheet& sheet, const WordIndices& words, const Rect& box) {
    const WordIndices inside = WordsWithin(sheet, words, box);
    std::vector<PlacedTable> tables = FindPlainTables(sheet, inside, {box.x0, box.x1});
    if (tables.size() != 1 || tables[0].words.size() < inside.size()) return {};
    return std::move(tables[0]);
}

std::vector<PlacedTable> FindTablesBetweenLines(const PageSheet& sheet, const WordIndices& words, const Rect& box) {
    const WordIndices inside = WordsWithin(sheet, words, box);
    std::vector<PlacedTable> tables = FindPlainTables(sheet, inside, {box.x0, box.x1});
    std::erase_if(tables, [&](const PlacedTable& table) {
        // Words have y growing downwards, so the smallest is the top. Finding both needs a table
        // with at least one word.
        const auto heightOf = [&](uint32_t word) { return sheet.words[word].y; };
        const double top = heightOf(std::ranges::min(table.words, {}, heightOf)),
                     bottom = heightOf(std::ranges::max(table.words, {}, heightOf));
        const auto beside = std::ranges::count_if(
            inside, [&](uint32_t word) { return heightOf(word) >= top && heightOf(word) <= bottom; });
        // The count includes the table's own words, so one foreign word at its height is enough to
        // drop it: 13 words in the band of a table of 12.
        return beside > std::ssize(table.words);
    });
    return tables;
}

}  // namespace tavro
