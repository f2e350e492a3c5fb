/*
 * Weighs whether rows of text that stand in cells are a table or only look like one.
 * FindOtherLines looks at the plain lines and tells which belong to no table and which are running
 * text. IsTable then gathers signs from the rows, each worked out apart from the others: how well
 * the cells align, how far they stand apart, and what their texts look like. One sign against a
 * table outweighs all proofs, and without a proof rows are no table either. The only state kept
 * between calls is the watcher, which sees the signs of each weighing.
 */
#include "engine/blocks/tables/table_proof.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "engine/blocks/tables/cell_lines.h"
#include "engine/content/reading/amounts.h"
#include "engine/content/reading/characters.h"
#include "engine/fonts/font_family.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Whether a line is full of text that goes on in the next one. Several blanks behind a sentence make no cells, nor do
// the blanks of a justified line with few words. A gap as wide as between cells does.
bool RunsOn(const PageSheet& sheet, const SheetLine& line, const SheetLine& next, const Span& column) {
    // The gaps at tabs are taken off the width before it is compared: in a column 400 wide, a line
    // of 380 with two such gaps of 15 covers 350, which is more than 340, so it is full.
    constexpr double kFull = 0.85, kFarthest = 2.5, kCellGap = 1.2;  // of the column, and of the letters
    double covered = line.Width();
    for (const size_t tab : line.tabs) covered -= GapBefore(sheet, line, tab);
    const char16_t last = LastWord(sheet, line).back();
    const auto isBetweenCells = [&](const Span& gap) { return gap.Width() > kCellGap * line.size; };
    // One gap wider than 1.2 letter sizes, so 12 at size 10, is enough to make cells of the whole
    // line, however full it is.
    if (std::ranges::any_of(GapsIn(sheet, line), isBetweenCells)) return false;
    // A justified line with wide blanks may cover too little, so reaching the right side of the
    // column counts as well.
    const bool isFull = covered > kFull * (column.right - column.left) || AreAtOnePlace(line.right, column.right);
    // On the sheet y grows down the page, so the next line has the greater one. In the rows of
    // AreTextsBeside it is the other way round.
    return isFull && next.y - line.y < kFarthest * line.size && base::IsLowerCase(FirstWord(sheet, next)[0]) &&
           (base::IsLetter(last) || last == u',');
}

// Whether a line is of a program or of settings: all its letters are as wide. But a paper that is typed as a whole has
// tables, too, unless blanks keep their columns: as text they look the same.
bool IsCode(const PageSheet& sheet, const SheetLine& line) {
    const auto isTyped = [&](size_t tab) { return AreBlanksTyped(sheet, line.words[tab]); };
    // Without other fonts the equal widths prove nothing: the line then needs at least one tab,
    // and typed blanks at each of them.
    if (!sheet.habits->haveOtherFonts && (line.tabs.empty() || !std::ranges::all_of(line.tabs, isTyped))) return false;
    return std::ranges::all_of(line.words, [&](uint32_t word) { return IsFixedWidth(LookOfWord(sheet, word).font); });
}

// How many of the cells begin, end or have their middle where others of their column do. The words of a justified text
// stand anywhere, but for its sides.
double AlignedShare(const TableLines& rows, const std::vector<Span>& columns, const Span& sides) {
    // Places less than one unit apart are the same. Of left sides at 50, 50.4, 50.8 and 90, three
    // agree, which makes 3 of 4 cells.
    constexpr double kSame = 1;
    size_t aligned = 0, all = 0, alignedWithin = 0, allWithin = 0;
    for (size_t column = 0; column < columns.size(); ++column) {
        std::vector<Span> cells;
        for (const PageTextRow* row : rows) {
            for (const PageTextCell& cell : row->cells) {
                // A row with a single cell says nothing about columns, and would only add a line
                // of plain text to the count.
                if (static_cast<size_t>(cell.column) == column && row->cells.size() > 1)
                    cells.push_back({cell.left, cell.right});
            }
        }
        // The largest group of cells that share a place. Those at `side` start no group, as any
        // text lines up with its own margin. An infinite side is near no cell and so leaves none
        // out.
        const auto most = [&](auto place, double side) {
            size_t count = 0;
            for (const Span& one : cells) {
                if (std::abs(place(one) - side) < kSame) continue;
                count = std::max(count, static_cast<size_t>(std::ranges::count_if(cells, [&](const Span& other) {
                                     return std::abs(place(one) - place(other)) < kSame;
                                 })));
            }
            return count;
        };
        const double width = sides.right - sides.left;
        // Cells that all take less than 0.3 of the width are too short for lines of text, so
        // standing at the margin counts for them.
        const bool isNarrow =
            std::ranges::all_of(cells, [&](const Span& cell) { return cell.right - cell.left < 0.3 * width; });
        const size_t lefts = most([](const Span& cell) { return cell.left; }, isNarrow ? HUGE_VAL : sides.left);
        const size_t rights = most([](const Span& cell) { return cell.right; }, isNarrow ? HUGE_VAL : sides.right);
        const size_t middles = most([](const Span& cell) { return cell.Middle(); }, HUGE_VAL);
        const size_t best = std::max({lefts, rights, middles});
        // A group of one is a cell that agrees only with itself, which is no alignment.
        aligned += best > 1 ? best : 0;
        all += cells.size();
        const bool isWithin = column > 0 && column + 1 < columns.size();
        alignedWithin += isWithin && best > 1 ? best : 0;
        allWithin += isWithin ? cells.size() : 0;
    }
    // Without any row of several cells this is 0/0. The result is no number and compares as false
    // with the least share, so it is the sign about rows with several cells that rejects such
    // rows.
    const double share = static_cast<double>(aligned) / static_cast<double>(all);
    // Columns in between can only lower the result, since the outer ones line up even in justified
    // text. With 10, 4 and 10 of 10 cells aligned, 24/30 is 0.8, but the middle one gives 0.4, and
    // that counts.
    return allWithin < 2 ? share : std::min(share, static_cast<double>(alignedWithin) / static_cast<double>(allWithin));
}

// Whether the cells stand further apart than words do, or are drawn apart.
bool AreApart(const PageSheet& sheet, const TableLines& rows) {
    constexpr double kWordGap = 0.7;  // text heights
    size_t wide = 0, all = 0;
    for (const PageTextRow* row : rows) {
        for (size_t i = 1; i < row->cells.size(); ++i) {
            const auto cellOf = [&](int32_t word) { return sheet.words[static_cast<size_t>(word)].cell; };
            // Words that have different cells on the sheet count as apart, however small the gap
            // between them is.
            wide += row->cells[i].left - row->cells[i - 1].right > kWordGap * row->height ||
                    cellOf(row->cells[i].words.front()) != cellOf(row->cells[i - 1].words.back());
            ++all;
        }
    }
    // More than half of the gaps must be wide: 3 of 6 are too few, and rows without a gap are not
    // apart.
    return 2 * wide > all;
}

}  // namespace

OtherLines FindOtherLines(const PageSheet& sheet, const WordIndices& words, const Span& column) {
    constexpr double kLarge = 1.6;
    OtherLines found;
    if (words.empty()) return {};
    const std::vector<SheetLine> lines = LinesOfWords(sheet, words);
    std::vector<base::WeightedValue> sizes;
    // Each size weighs as much as its line is wide, so that many short titles or notes do not
    // shift what is usual.
    for (const SheetLine& line : lines) sizes.push_back({line.size, line.Width()});
    const double usual = base::MedianOf(std::move(sizes));
    std::vector<bool> areCode;
    for (const SheetLine& line : lines) areCode.push_back(IsCode(sheet, line));
    for (size_t i = 0; i < lines.size(); ++i) {
        // One line alone may be the end of a cell's text.
        const bool isCode = areCode[i] && ((i > 0 && areCode[i - 1]) || (i + 1 < lines.size() && areCode[i + 1]));
        if (isCode || lines[i].size > kLarge * usual || !LeaderOf(sheet, lines[i]).IsEmpty() ||
            IsTypedRule(sheet, lines[i]))
            found.apart.push_back(lines[i].y);
        // A pair that runs on marks both of its lines. So the short last line of a paragraph is
        // running text as well, though nothing follows it. A line may stand in both lists.
        if ((i + 1 < lines.size() && RunsOn(sheet, lines[i], lines[i + 1], column)) ||
            (i > 0 && RunsOn(sheet, lines[i - 1], lines[i], column)))
            found.running.push_back(lines[i].y);
    }
    return found;
}

bool AreTextsBeside(const PageSheet& sheet, const TableLines& rows, const std::vector<Span>& columns) {
    constexpr double kLeastGap = 0.9, kNextLine = 1.6;  // text heights
    constexpr size_t kLeast = 2;
    if (columns.size() != 2) return false;
    // Whether the first word of the next line had no room behind this cell. If it had fitted, the
    // line was ended on purpose, as in a list. A cell that ends at 190 in a column up to 215 has
    // no room for a word 30 wide.
    const auto goesOn = [&](const PageTextCell& cell, const PageTextCell& next, double right, double height) {
        const SheetWord& word = sheet.words[static_cast<size_t>(next.words.front())];
        return cell.right + kUsualBlank * height + word.right - word.left > right;
    };
    size_t found = 0;
    bool areSentences = false;
    for (size_t i = 0; i < rows.size(); ++i) {
        const PageTextRow& row = *rows[i];
        if (row.cells.size() < 2) continue;
        // A single row whose second cell starts elsewhere, or comes too close to the first,
        // refutes the whole. Rows with one cell are merely passed over.
        if (!AreAtOnePlace(row.cells[1].left, columns[1].left) ||
            row.cells[1].left - row.cells[0].right < kLeastGap * row.height)
            return false;
        if (i + 1 == rows.size() || rows[i + 1]->cells.size() < 2) continue;
        const PageTextRow& next = *rows[i + 1];
        // Both sides must go on at once; a pair of rows that fails here is not counted but does
        // not refute the others.
        if (row.y - next.y > kNextLine * row.height ||
            !goesOn(row.cells[0], next.cells[0], columns[0].right, row.height) ||
            !goesOn(row.cells[1], next.cells[1], columns[1].right, row.height))
            continue;
        ++found;
        areSentences |= base::IsLowerCase(next.cells[1].text.front());
    }
    // Three lines in a row make the two pairs that are needed. One of the right texts must go on
    // with a small letter, which names or items one below the other seldom do.
    return found >= kLeast && areSentences;
}

const SheetArea* GroundOfCell(const PageSheet& sheet, uint32_t word) {
    const Point middle = MiddleOfWord(sheet.words[word]);
    const auto isOwn = [&](const SheetArea& area) {
        // An area alone in its row may be the ground of a whole paragraph or box. Only one that
        // touches a neighbour at its left or right side looks like a cell. The first such area in
        // the sheet's order is taken.
        return area.box.Contains(middle) && std::ranges::any_of(sheet.areas, [&](const SheetArea& other) {
                   return AreInOneRow(other.box, area.box) &&
                          (AreAtOnePlace(other.box.x0, area.box.x1) || AreAtOnePlace(other.box.x1, area.box.x0));
               });
    };
    const auto own = std::ranges::find_if(sheet.areas, isOwn);
    return own == sheet.areas.end() ? nullptr : &*own;
}

namespace {

std::function<void(const WeighedTable&)> watcher;

// An item or a title has a page's number behind it, if anything: no sum, as bookings have behind their days, and no
// name, as the points of an agenda have.
bool IsEntry(const PageTextRow& row) {
    std::u16string_view first = row.cells[0].text;
    // A text of blanks alone has no first other character; the smaller of the two numbers then
    // empties it instead of cutting past its end.
    first.remove_prefix(std::min(first.find_first_not_of(u' '), first.size()));
    const std::u16string& last = row.cells.back().text;
    // The last of three cells passes as a page with "12", but not with "12.50" or "3 May". Rows of
    // four or more cells are never entries.
    const bool hasPage =
        row.cells.size() == 3 && std::ranges::any_of(last, base::IsDigit) && last.find_first_of(u" .,") == last.npos;
    return IsLabel(first) && (row.cells.size() < 3 || hasPage);
}

TableSigns SignsOfTable(const PageSheet& sheet, const TableLines& rows, const std::vector<Span>& columns,
                        const Span& sides, bool runsOn) {
    constexpr double kLeastAligned = 0.6, kLong = 0.5;  // of the cells, and of the text's width
    TableLines shared;                                  // by several cells
    std::ranges::copy_if(rows, std::back_inserter(shared),
                         [](const PageTextRow* row) { return row->cells.size() > 1; });
    const auto count = [&](auto has) {
        return static_cast<size_t>(std::ranges::count_if(shared, [&](const PageTextRow* row) { return has(*row); }));
    };
    const size_t entries = count(IsEntry);
    const size_t ofThree = count([](const PageTextRow& row) { return row.cells.size() > 2; });
    // A label with a long text beside it is how lists and notes look. Such rows must stay under a
    // third: one of six is few, two are not.
    const size_t longTexts = count([&](const PageTextRow& row) {
        const PageTextCell& last = row.cells.back();
        return row.cells.size() == 2 && last.right - last.left > kLong * (sides.right - sides.left);
    });
    const size_t onGrounds = count([&](const PageTextRow& row) {
        return GroundOfCell(sheet, static_cast<uint32_t>(row.cells[0].words[0])) != nullptr;
    });
    // With two rows, chance may give any of these shares, so only a third cell can prove a table
    // that small.
    const bool areSeveral = shared.size() > 2;
    return {.against = {{{"its lines run on", runsOn},
                         {"hardly a row has several cells", shared.size() < 2},
                         {"most rows are entries of a list", 2 * entries > shared.size()},
                         {"the gaps are no wider than blanks", !AreApart(sheet, rows)},
                         {"the cells stand anywhere", AlignedShare(rows, columns, sides) < kLeastAligned}}},
            .proofs = {{{"rows have three cells", columns.size() > 2 && ofThree > 0},
                        {"few texts are long", areSeveral && 3 * longTexts < shared.size()},
                        {"cells have their own grounds", areSeveral && 3 * onGrounds > shared.size()},
                        {"texts go on side by side", areSeveral && AreTextsBeside(sheet, rows, columns)}}}};
}

}  // namespace

bool TableSigns::AreOfTable() const {
    return std::ranges::none_of(against, &TableSign::isThere) && std::ranges::any_of(proofs, &TableSign::isThere);
}

bool IsTable(const PageSheet& sheet, const TableLines& rows, const std::vector<Span>& columns, const Span& sides,
             bool runsOn) {
    const TableSigns signs = SignsOfTable(sheet, rows, columns, sides, runsOn);
    // The watcher is called before the verdict is returned, and gets references to the caller's
    // sheet and rows, so it must copy what it wants to keep.
    if (watcher) watcher({sheet, rows, signs});
    return signs.AreOfTable();
}

void WatchWeighedTables(std::function<void(const WeighedTable&)> newWatcher) {
    // Takes the place of the former watcher; an empty function ends the watching.
    watcher = std::move(newWatcher);
}

}  // namespace tavro
