/*
 * Turns the lines drawn on a page into grids and picks tables, frames and boxes to fill in from
 * them. Lines drawn in pieces are joined first, then those that touch become one TableGrid with
 * ascending edges xs and ys; GridsOf adds edges from backgrounds and words, and grids from
 * pictures. Tables and text frames are sought among all of these, closed and empty boxes among the
 * drawn lines alone. An edge may have no line behind it, so HasUpright and HasLevel tell what is
 * drawn, and Cells and IsClosed build on them.
 */
#include "engine/blocks/sheet/table_rules.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <numeric>
#include <optional>

#include "engine/blocks/sheet/sheet_places.h"
#include "engine/content/reading/page_ink.h"

namespace tavro {
namespace {

constexpr double kLeastCell = 4.5;  // double lines stand closer
// Grouping compares each upright with each level line, so the rules of a page that has more than
// this are left aside altogether.
constexpr size_t kMostRules = 6000;

// The level or upright lines of a page: many are drawn in pieces, one for each cell.
std::vector<Rect> Joined(std::vector<Rect> rules, bool areLevel) {
    std::erase_if(rules, [&](const Rect& rule) { return IsLevel(rule) != areLevel; });
    const auto place = [&](const Rect& rule) { return areLevel ? MiddleOf(rule).y : MiddleOf(rule).x; };
    const auto start = [&](const Rect& rule) { return areLevel ? rule.x0 : rule.y0; };
    const auto end = [&](const Rect& rule) { return areLevel ? rule.x1 : rule.y1; };
    // Rounding keeps the pieces of a line together in spite of small shifts: places 10.1 and 10.3
    // both count as 10 and are ordered by their start. By exact place, a far piece could come
    // before the one that links it to the line.
    std::ranges::sort(rules, [&](const Rect& a, const Rect& b) {
        const double pa = std::round(place(a)), pb = std::round(place(b));
        return pa != pb ? pa < pb : start(a) < start(b);
    });
    std::vector<Rect> joined;
    for (const Rect& rule : rules) {
        bool isNew = true;
        for (size_t i = joined.size(); i-- > 0 && place(rule) - place(joined[i]) < kAtOnePlace;) {
            if (start(rule) > end(joined[i]) + kTouch || end(rule) < start(joined[i]) - kTouch) continue;
            if (std::abs(place(rule) - place(joined[i])) > 1.2) continue;
            joined[i] = joined[i].United(rule);
            isNew = false;
            break;
        }
        if (isNew) joined.push_back(rule);
    }
    return joined;
}

std::vector<double> Places(std::vector<double> values) {
    std::ranges::sort(values);
    std::vector<double> places;
    for (const double value : values) {
        // Measured from the last place kept, not from the last value: 10, 14 and 18 give 10 and
        // 18.
        if (places.empty() || value - places.back() > kLeastCell) places.push_back(value);
    }
    return places;
}

bool Touch(const Rect& one, const Rect& other) {
    return one.x0 < other.x1 + kTouch && one.x1 > other.x0 - kTouch && one.y0 < other.y1 + kTouch &&
           one.y1 > other.y0 - kTouch;
}

// Grids of lines that touch each other.
std::vector<TableGrid> GroupRules(const PageSheet& sheet) {
    if (sheet.rules.size() > kMostRules) return {};
    const std::vector<Rect> levels = Joined(sheet.rules, true), uprights = Joined(sheet.rules, false);
    if (uprights.empty() || levels.empty()) return {};

    // A union-find over both kinds of lines: uprights come first, so an index from uprights.size()
    // on is a level one. Lines that don't touch can still share a group through others.
    std::vector<size_t> group(uprights.size() + levels.size());
    std::iota(group.begin(), group.end(), size_t{0});
    const auto rootOf = [&](size_t i) {
        while (group[i] != i) i = group[i] = group[group[i]];
        return i;
    };
    for (size_t u = 0; u < uprights.size(); ++u) {
        for (size_t l = 0; l < levels.size(); ++l) {
            if (Touch(uprights[u], levels[l])) group[rootOf(uprights.size() + l)] = rootOf(u);
        }
    }
    std::vector<TableGrid> grids;
    for (size_t root = 0; root < group.size(); ++root) {
        if (rootOf(root) != root) continue;
        TableGrid grid;
        std::vector<double> xs, ys;
        Rect box{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
        for (size_t i = 0; i < group.size(); ++i) {
            if (rootOf(i) != root) continue;
            const bool isUpright = i < uprights.size();
            const Rect& rule = isUpright ? uprights[i] : levels[i - uprights.size()];
            box = box.United(rule);
            (isUpright ? grid.uprights : grid.levels).push_back(rule);
            isUpright ? xs.push_back(MiddleOf(rule).x) : ys.push_back(MiddleOf(rule).y);
        }
        // A line that touches none of the other kind makes no grid. This also keeps xs and ys from
        // being empty below.
        if (grid.uprights.empty() || grid.levels.empty()) continue;
        // Many tables are open at their sides.
        if (*std::ranges::min_element(xs) - box.x0 > 8) xs.push_back(box.x0);
        // Uprights at 100 and 200 with levels from 50 to 250 give the edges 50, 100, 200 and 250.
        // The outer two have no rule behind them, so HasUpright finds none and these sides count
        // as open.
        if (box.x1 - *std::ranges::max_element(xs) > 8) xs.push_back(box.x1);
        if (*std::ranges::min_element(ys) - box.y0 > 8) ys.push_back(box.y0);
        if (box.y1 - *std::ranges::max_element(ys) > 8) ys.push_back(box.y1);
        grid.xs = Places(std::move(xs));
        grid.ys = Places(std::move(ys));
        grids.push_back(std::move(grid));
    }
    return grids;
}

// See RowsOfGrounds.
void AddEdgesOfBackgrounds(const PageSheet& sheet, TableGrid& grid) {
    constexpr double kReach = 4;
    const Rect box = grid.Box();
    std::vector<SheetArea> areas;
    for (const SheetArea& area : sheet.areas) {
        const Rect& one = area.box;
        if (one.x0 > box.x0 - kReach && one.x1 < box.x1 + kReach && one.y0 > box.y0 - kReach &&
            one.y1 < box.y1 + kReach && one.Height() > kLeastCell)
            areas.push_back(area);
    }
    // Takes a known edge within kLeastCell, so that a background ending beside a line adds no
    // sliver of a row or column. Otherwise it inserts the place where the order stays ascending.
    const auto edgeAt = [](std::vector<double>& edges, double place) {
        const auto near =
            std::ranges::find_if(edges, [&](double edge) { return std::abs(edge - place) <= kLeastCell; });
        if (near != edges.end()) return *near;
        edges.insert(std::ranges::upper_bound(edges, place), place);
        return place;
    };
    for (const GroundRow& row : RowsOfGrounds(std::move(areas))) {
        const double left = row.xs.front(), right = row.xs.back();
        // Only backgrounds that together reach across the grid make a row. A single shaded cell
        // would otherwise add an edge that cuts the rows beside it.
        if (left > box.x0 + kReach || right < box.x1 - kReach) continue;
        for (const double y : {row.top, row.bottom}) {
            const double edge = edgeAt(grid.ys, y);
            grid.levels.push_back({left, edge, right, edge});
        }
        // The outermost borders are left out, as the grid ends there already. Growth of xs shows
        // that an edge is new, thus known from backgrounds alone, and only then does it go to
        // undrawn.
        for (size_t i = 1; i + 1 < row.xs.size(); ++i) {
            const size_t known = grid.xs.size();
            const double edge = edgeAt(grid.xs, row.xs[i]);
            if (grid.xs.size() > known) grid.undrawn.push_back(edge);
            grid.uprights.push_back({edge, row.top, edge, row.bottom});
        }
    }
}

// A text above the beginning of an upright line, or below its end, has a row of its own if that line would cut one of
// its words: as the title above two cells that only the line between them parts.
void AddEdgesBesideWords(const PageSheet& sheet, TableGrid& grid) {
    constexpr double kLeast = 8;
    constexpr size_t kMostEnds = 200;
    std::vector<std::pair<double, double>> ends;  // of such lines, within a row: x and y
    for (const Rect& upright : grid.uprights) {
        for (const double y : {upright.y0, upright.y1}) {
            if (CountAt(grid.ys, y, kLeast) == 0) ends.emplace_back(MiddleOf(upright).x, y);
        }
    }
    if (ends.size() > kMostEnds) return;
    for (const auto& [x, y] : ends) {
        const auto below = std::ranges::upper_bound(grid.ys, y);
        // An end outside the grid has no row to split. Edges inserted in earlier turns count here
        // too, so an end less than 8 below one of them adds no second edge.
        if (below == grid.ys.begin() || below == grid.ys.end() || y - *std::prev(below) < kLeast) continue;
        const bool cutsWord = std::ranges::any_of(
            sheet.words, [&, left = x, top = *std::prev(below), bottom = *below](const SheetWord& word) {
                return word.left < left && word.right > left && word.y > top && word.y < bottom;
            });
        if (!cutsWord) continue;
        Rect edge = grid.Box();
        edge.y0 = edge.y1 = y;
        // The new edge runs only between the nearest uprights that pass this height by at least 8
        // both ways: with those at 100 and 300 and an end at 200, it goes from 100 to 300 and
        // leaves cells beyond them whole.
        for (const Rect& upright : grid.uprights) {
            if (upright.y0 > y - kLeast || upright.y1 < y + kLeast) continue;
            const double side = MiddleOf(upright).x;
            (side < x ? edge.x0 : edge.x1) = side < x ? std::max(edge.x0, side) : std::min(edge.x1, side);
        }
        grid.ys.insert(below, y);
        grid.levels.push_back(edge);
    }
}

// Only grids from rules get further edges. Those from pictures bring their own, and each is drawn
// at full length, so none of their cells merge.
std::vector<TableGrid> GridsOf(const PageSheet& sheet) {
    std::vector<TableGrid> grids = GroupRules(sheet);
    for (TableGrid& grid : grids) {
        AddEdgesOfBackgrounds(sheet, grid);
        AddEdgesBesideWords(sheet, grid);
    }
    for (const SheetCells& cells : sheet.pictureRows) {
        TableGrid& grid = grids.emplace_back();
        grid.xs = cells.xs;
        grid.ys = cells.ys;
        const Rect box = grid.Box();
        for (const double x : cells.xs) grid.uprights.push_back({x, box.y0, x, box.y1});
        for (const double y : cells.ys) grid.levels.push_back({box.x0, y, box.x1, y});
    }
    return grids;
}

// Lines that stand close to each other share an edge, at the place of the first one.
bool IsAt(double edge, double place) {
    // Uneven because Places keeps the lowest of a cluster, and its other lines follow by up to
    // 4.5. An edge at 100 takes a line at 104 but not one at 105.
    return place >= edge - kAtOnePlace && place <= edge + kLeastCell;
}

// Short lines that stand on a level one, from its start to its end and equally far apart, leave places for letters. The
// room behind their label belongs to them, with the places before them: a date has three parts.
std::optional<Rect> PlacesForLetters(const PageSheet& sheet, const TableGrid& grid) {
    constexpr double kNarrowest = 8, kWidest = 30, kSame = 1.5;  // points
    constexpr size_t kFewest = 3;
    if (grid.levels.size() != 1 || grid.xs.size() < kFewest) return {};
    const Rect& level = grid.levels[0];
    const double width = level.Width() / static_cast<double>(grid.xs.size() - 1);
    if (width < kNarrowest || width > kWidest) return {};
    for (size_t i = 0; i < grid.xs.size(); ++i) {
        if (std::abs(grid.xs[i] - level.x0 - width * static_cast<double>(i)) > kSame) return {};
    }
    const bool areOnLine = std::ranges::all_of(
        grid.uprights, [&](const Rect& line) { return line.Height() < width && std::abs(line.y1 - level.y1) < kSame; });
    if (!areOnLine) return {};
    constexpr double kFarthest = 100, kBlank = 3;
    Rect places{level.x0, level.y1 - width, level.x1, level.y1};
    double label = 0;
    for (const SheetWord& word : sheet.words) {
        const double y = MiddleHeightOf(word), gap = level.x0 - word.right;
        // Only words level with the places that end 3 to 100 before the line can be the label, and
        // the rightmost sets the start. A label ending at 80 before a line from 100 makes the
        // result begin at 83; without a label there is none.
        if (y > places.y0 && y < places.y1 && gap > kBlank && gap < kFarthest)
            label = std::max<double>(label, word.right);
    }
    if (label == 0) return {};
    places.x0 = label + kBlank;
    return places;
}

}  // namespace

std::vector<GroundRow> RowsOfGrounds(std::vector<SheetArea> areas) {
    constexpr size_t kMost = 10'000;
    if (areas.size() > kMost) return {};
    // From left to right, so that an area can go on where a row ends so far: areas from 0 to 50
    // and from 50 to 120 of one height give the edges 0, 50 and 120. Colour plays no part, so
    // neighbours of different colours join too.
    std::ranges::sort(areas, {}, [](const SheetArea& area) { return area.box.x0; });
    std::vector<GroundRow> rows;
    for (const auto& [area, color, isSheer] : areas) {
        const auto goesOn = [&](const GroundRow& one) {
            return AreAtOnePlace(area.x0, one.xs.back()) && AreAtOnePlace(area.y0, one.top) &&
                   AreAtOnePlace(area.y1, one.bottom);
        };
        AlikeOrNew(rows, goesOn, {{area.x0}, area.y0, area.y1}).xs.push_back(area.x1);
    }
    std::ranges::stable_sort(rows, {}, &GroundRow::top);
    return rows;
}

// Adds up the parts of each side that have no line and lets none exceed mostOpen of its length:
// with 0.16, a side of 100 may lack 16. Both xs and ys need an entry, or the counts below would
// wrap around.
bool IsClosed(const TableGrid& grid, double mostOpen) {
    const size_t rows = grid.ys.size() - 1, columns = grid.xs.size() - 1;
    const Rect box = grid.Box();
    double start = 0, end = 0, top = 0, bottom = 0;  // that have no line
    for (size_t row = 0; row < rows; ++row) {
        const double height = grid.ys[row + 1] - grid.ys[row];
        if (!grid.HasUpright(0, row)) start += height;
        if (!grid.HasUpright(columns, row)) end += height;
    }
    for (size_t column = 0; column < columns; ++column) {
        const double width = grid.xs[column + 1] - grid.xs[column];
        if (!grid.HasLevel(0, column)) top += width;
        if (!grid.HasLevel(rows, column)) bottom += width;
    }
    return std::max(start, end) <= mostOpen * box.Height() && std::max(top, bottom) <= mostOpen * box.Width();
}

// x counts edges, the last one included, but row counts the spaces between them and has to stay
// below ys.size() - 1. Pieces of a line add up: in a row from 100 to 120, 13 points suffice and 12
// don't.
bool TableGrid::HasUpright(size_t x, size_t row) const {
    double covered = 0;
    for (const Rect& rule : uprights) {
        if (IsAt(xs[x], MiddleOf(rule).x))
            covered += std::max(0.0, std::min(rule.y1, ys[row + 1]) - std::max(rule.y0, ys[row]));
    }
    return covered > 0.6 * (ys[row + 1] - ys[row]);
}

bool TableGrid::HasLevel(size_t y, size_t column) const {
    double covered = 0;
    for (const Rect& rule : levels) {
        if (IsAt(ys[y], MiddleOf(rule).y))
            covered += std::max(0.0, std::min(rule.x1, xs[column + 1]) - std::max(rule.x0, xs[column]));
    }
    return covered > 0.6 * (xs[column + 1] - xs[column]);
}

// Merges from the top left: a cell first widens up to a drawn upright, then deepens while its full
// width is open below, so an L-shaped opening splits into rectangles. Two rows of two columns that
// lack only the upright in the top row give one wide cell and two below it. Both xs and ys need an
// entry here too.
std::vector<TableGrid::Cell> TableGrid::Cells() const {
    const size_t rows = ys.size() - 1, columns = xs.size() - 1;
    std::vector<bool> taken(rows * columns);
    std::vector<Cell> cells;
    for (size_t row = 0; row < rows; ++row) {
        for (size_t column = 0; column < columns; ++column) {
            if (taken[row * columns + column]) continue;
            Cell cell{row, column};
            while (column + cell.columns < columns && !taken[row * columns + column + cell.columns] &&
                   !HasUpright(column + cell.columns, row))
                ++cell.columns;
            const auto isOpenBelow = [&] {
                const size_t next = row + cell.rows;
                if (next >= rows) return false;
                for (size_t i = column; i < column + cell.columns; ++i) {
                    if (taken[next * columns + i] || HasLevel(next, i)) return false;
                }
                return true;
            };
            while (isOpenBelow()) ++cell.rows;
            for (size_t r = row; r < row + cell.rows; ++r) {
                for (size_t c = column; c < column + cell.columns; ++c) taken[r * columns + c] = true;
            }
            cells.push_back(cell);
        }
    }
    return cells;
}

std::vector<TableGrid> FindGrids(const PageSheet& sheet) {
    constexpr double kHighest = 0.6;  // of the page
    std::vector<TableGrid> grids = GridsOf(sheet);
    // A frame around a form is a cell that has it inside.
    const auto isAroundForm = [&](const TableGrid& grid) {
        const Rect box = grid.Box();
        return grid.xs.size() == 2 && IsClosed(grid) && box.Height() < kHighest * sheet.height &&
               std::ranges::any_of(sheet.pictureRows, [&](const SheetCells& cells) {
                   return box.Contains({cells.xs[0], cells.ys[0]}) && box.Contains({cells.xs.back(), cells.ys.back()});
               });
    };
    std::erase_if(grids, [&](const TableGrid& grid) {
        // A table needs two columns, thus three edges; a single column stays only as a frame
        // around a form. The test of ys comes first, so that IsClosed gets at least one row.
        return grid.ys.size() < 2 || (grid.xs.size() < 3 && !isAroundForm(grid));
    });
    return grids;
}

std::vector<bool> FindWordsInGrids(const PageSheet& sheet) {
    const std::vector<TableGrid> grids = FindGrids(sheet);
    std::vector<bool> areInGrids;
    for (const SheetWord& word : sheet.words) {
        areInGrids.push_back(
            std::ranges::any_of(grids, [&](const TableGrid& grid) { return grid.Box().Contains(MiddleOfWord(word)); }));
    }
    return areInGrids;
}

std::vector<TableGrid> FindFrames(const PageSheet& sheet) {
    constexpr double kHighest = 0.6, kHighestForm = 0.8;  // of the page
    constexpr double kFilled = 0.3;                       // of the rows of a form, in which something is to be written
    constexpr double kCorner = 0.16;                      // of a side, where something else may be drawn
    std::vector<TableGrid> grids = GridsOf(sheet), frames;
    for (TableGrid& grid : grids) {
        if (grid.xs.size() != 2 || grid.ys.size() < 2 || !IsClosed(grid, kCorner)) continue;
        const Rect box = grid.Box();
        const bool isAround = std::ranges::any_of(grids, [&](const TableGrid& other) {
            // Told apart by address, so grid has to stay a reference into grids; a copy would be
            // compared with its own twin.
            return &other != &grid && !other.xs.empty() && box.Contains({other.xs[0], other.ys[0]}) &&
                   box.Contains({other.xs.back(), other.ys.back()});
        });
        double words = 0;
        for (const SheetWord& word : sheet.words) {
            if (box.Contains(MiddleOfWord(word))) words += std::max<double>(word.right - word.left, 0.1) * word.size;
        }
        // Several rows with little text make a form: a box of 400 by 300 is one if its words cover
        // less than 36,000. On a page 800 high a form has to stay below 640, another frame below
        // 480.
        const bool isForm = grid.ys.size() > 2 && words < kFilled * box.Width() * box.Height();
        if (words > 0 && !isAround && box.Height() < (isForm ? kHighestForm : kHighest) * sheet.height)
            frames.push_back(grid);
    }
    return frames;
}

std::vector<Rect> FindClosedBoxes(const PageSheet& sheet, size_t mostInside) {
    std::vector<Rect> boxes;
    for (const TableGrid& grid : GroupRules(sheet)) {
        // The braces matter: with a list, minmax returns values, while with two arguments it would
        // return references to temporaries that are gone by the next line.
        const auto [fewer, more] = std::minmax({grid.xs.size(), grid.ys.size()});
        // With mostInside at 0 only a single cell passes, at 1 also a box of two cells.
        if (fewer > 1 && more <= 2 + mostInside && grid.Cells().size() <= 1 + mostInside && IsClosed(grid))
            boxes.push_back(grid.Box());
    }
    return boxes;
}

std::vector<Rect> FindPageFrames(const PageSheet& sheet) {
    constexpr double kLeast = 0.7;  // of the page's sides
    std::vector<Rect> frames = FindClosedBoxes(sheet);
    std::erase_if(frames, [&](const Rect& box) {
        return box.Width() <= kLeast * sheet.width || box.Height() <= kLeast * sheet.height;
    });
    return frames;
}

std::vector<Rect> FindLevelLines(const PageSheet& sheet) {
    if (sheet.rules.size() > kMostRules) return {};
    std::vector<Rect> levels = Joined(sheet.rules, true);
    // Joined orders by rounded places, and by start within these. FindLevelFrames needs the lines
    // strictly downwards, as each one it takes becomes the lower end of its frame.
    std::ranges::sort(levels, {}, &Rect::y0);
    return levels;
}

bool IsLevelLine(const Rect& rule) {
    constexpr double kThickest = 8.1;  // PageInk has no thicker ones
    return rule.Height() <= kThickest && rule.Width() > 5 * rule.Height();
}

DrawnLine LineAt(const PageSheet& sheet, const Rect& line, double distance) {
    return {std::max(distance, 0.0), line.Height(), ColorOfLines(sheet, line)};
}

int64_t ColorOfLines(const PageSheet& sheet, const Rect& box) {
    // The longer side is the length, so one measure serves level and upright rules. A rule that
    // misses the box gives 0, while one without thickness still counts.
    return ColorOfLines(sheet, [&](const Rect& rule) {
        const Rect inside = rule.Intersected(box);
        return inside.x1 < inside.x0 || inside.y1 < inside.y0 ? 0 : std::max(inside.Width(), inside.Height());
    });
}

int64_t ColorOfLines(const PageSheet& sheet, const std::function<double(const Rect&)>& lengthOf) {
    if (sheet.coloredRules.empty()) return -1;
    double all = 0;
    for (const Rect& rule : sheet.rules) all += lengthOf(rule);
    std::map<uint32_t, double> lengths;
    for (const SheetArea& rule : sheet.coloredRules) lengths[rule.color] += lengthOf(rule.box);
    for (const auto& [color, length] : lengths) {
        // A colour needs more than half the length of all rules, coloured or not: of 300, 160
        // suffice and 150 don't. The wider return type leaves room for -1, which no unsigned
        // 32-bit colour can equal.
        if (2 * length > all) return color;
    }
    return -1;
}

std::vector<Rect> FindLevelFrames(const PageSheet& sheet) {
    constexpr size_t kLeastRules = 3;
    const std::vector<Rect> levels = FindLevelLines(sheet);
    std::vector<Rect> frames;
    std::vector<bool> taken(levels.size());
    for (size_t i = 0; i < levels.size(); ++i) {
        if (taken[i]) continue;
        Rect frame = levels[i];
        size_t count = 0;
        for (size_t k = i; k < levels.size(); ++k) {
            // The frame keeps the sides of its first line and only grows down. Being taken stops a
            // line from starting a frame, yet it may still count in a later one.
            if (!AreInOneColumn(levels[k], frame)) continue;
            taken[k] = true;
            frame.y1 = levels[k].y1;
            ++count;
        }
        if (count >= kLeastRules) frames.push_back(frame);
    }
    return frames;
}

std::vector<Rect> FindEmptyBoxes(const PageSheet& sheet, const std::vector<Rect>& fields) {
    constexpr double kLeastWidth = 16, kLeastHeight = 8, kHighest = 0.4;  // points, and of the page
    std::vector<Rect> boxes, tables, papers;                              // with squares to write or draw on
    for (const TableGrid& grid : GroupRules(sheet)) {
        if (const std::optional<Rect> places = PlacesForLetters(sheet, grid)) {
            std::erase_if(boxes, [&](const Rect& one) { return IsWithin(one, Around(*places, 1)); });
            boxes.push_back(*places);
        }
        if (grid.xs.size() < 2 || grid.ys.size() < 2) continue;
        const bool isOne = grid.ys.size() == 2;
        // A closed single row is a box for now, even with words, which the filter below looks for.
        // With more rows, only an empty closed grid is paper; all else is a table, which hides the
        // fields inside it.
        if (IsClosed(grid) && (isOne || !HasWords(sheet, grid.Box()))) {
            (isOne ? boxes : papers).push_back(grid.Box());
        } else {
            tables.push_back(grid.Box());
        }
    }
    for (const Rect& field : fields) {
        const Point middle = MiddleOf(field);
        // Inside a table only a box to tick counts. As boxes grows in this loop, a field whose
        // middle lies in one added before is skipped.
        const bool isFree = IsBoxToTick(field) || !IsInOneOf(tables, middle);
        if (isFree && !IsInOneOf(boxes, middle)) boxes.push_back(field);
    }
    std::erase_if(boxes, [&](const Rect& box) {
        return (box.Width() < kLeastWidth && !IsBoxToTick(box)) || (box.Height() < kLeastHeight && !IsBoxToTick(box)) ||
               box.Height() > kHighest * sheet.height || HasWords(sheet, box);
    });
    // Added after the filter, so that squared paper may be higher than 0.4 of the page; it was
    // checked for words above.
    boxes.insert(boxes.end(), papers.begin(), papers.end());
    return boxes;
}

std::vector<double> FindHighLines(const PageSheet& sheet, double least) {
    if (sheet.rules.size() > kMostRules) return {};
    std::vector<double> found;
    // Joined first, so that a line in three touching pieces of 40 is measured against least as
    // 120.
    for (const Rect& rule : Joined(sheet.rules, false)) {
        if (rule.Height() >= least) found.push_back(MiddleOf(rule).x);
    }
    return found;
}

}  // namespace tavro
