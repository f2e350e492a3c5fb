#include "engine/blocks/drawings/drawing_groups.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <iterator>
#include <set>
#include <utility>

#include "engine/blocks/drawings/charts.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/sheet/table_rules.h"

namespace tavro {
namespace {

constexpr double kJoint = 2;         // points: ends of lines and shapes that are no further apart are joined
constexpr size_t kMostGroups = 300;  // each is compared with all lines of the text, again and again

std::pair<Point, Point> EndsOf(const Rect& rule) {
    const Point middle = MiddleOf(rule);
    if (IsLevel(rule)) return {{rule.x0, middle.y}, {rule.x1, middle.y}};
    return {{middle.x, rule.y0}, {middle.x, rule.y1}};
}

struct Arrow {
    Rect head, line;
};
// Each head touches the end of one straight line. The rounded corners of a table join two.
std::vector<Arrow> ArrowsOf(const PageSheet& sheet, const std::vector<Rect>& shapes) {
    constexpr double kLargest = 14;
    std::vector<Arrow> arrows;
    if (shapes.size() > kMostCompared || IsOfLines(sheet)) return arrows;
    for (const Rect& shape : shapes) {
        if (std::max(shape.Width(), shape.Height()) > kLargest || std::min(shape.Width(), shape.Height()) < 1) continue;
        const Rect reach = Around(shape, kJoint);
        const auto ends = [&](const Rect& rule) {
            const auto [start, end] = EndsOf(rule);
            return reach.Contains(start) != reach.Contains(end) && std::max(rule.Width(), rule.Height()) > kLargest / 2;
        };
        const auto line = std::ranges::find_if(sheet.rules, ends);
        if (line != sheet.rules.end() && std::none_of(line + 1, sheet.rules.end(), ends))
            arrows.push_back({shape, *line});
    }
    return arrows;
}

// Arrows that run aslant from one box to another.
std::vector<Arrow> SlantedArrowsOf(const PageSheet& sheet, const std::vector<Rect>& shapes,
                                   const std::vector<Rect>& boxes) {
    std::vector<Arrow> arrows;
    if (boxes.empty() || boxes.size() > kMostGroups || shapes.size() > kMostGroups) return arrows;
    for (const DrawnGroup& group : GroupsOf(sheet, {}, shapes)) {
        if (group.shapes < 2) continue;  // a line and its head
        std::vector<Rect> ends;
        std::ranges::copy_if(boxes, std::back_inserter(ends), [&](const Rect& box) {
            return Overlap(box, group.box, kJoint) && !box.Contains(MiddleOf(group.box));
        });
        const auto isApart = [&](const Rect& box) { return !Overlap(box, ends[0], kJoint); };
        if (std::ranges::any_of(ends, isApart)) arrows.push_back({group.box, group.box});
    }
    return arrows;
}

// Upright lines of a signal: each leads from the end of a level one to the start of another. One that falls is followed
// by one that rises as high, unlike the steps at the side of a table.
std::vector<Arrow> StepsOf(const PageSheet& sheet) {
    constexpr double kLeast = 4;
    if (IsOfLines(sheet)) return {};
    // -1 where level lines lead only to the left, 1 where only to the right.
    const auto sideAt = [&](const Rect& upright, double y) {
        const double x = MiddleOf(upright).x;
        bool isLeft = false, isRight = false;
        for (const Rect& rule : sheet.rules) {
            if (&rule == &upright || !Overlap(rule, {x, y, x, y}, kJoint)) continue;
            if (!IsLevel(rule)) return 0;
            isLeft |= rule.x0 < x - kLeast;
            isRight |= rule.x1 > x + kLeast;
        }
        return isRight - isLeft;
    };
    std::vector<Arrow> falling, rising;
    for (const Rect& rule : sheet.rules) {
        if (rule.Height() < std::max(kLeast, rule.Width())) continue;
        const int above = sideAt(rule, rule.y0);
        if (above != 0 && sideAt(rule, rule.y1) == -above) (above < 0 ? falling : rising).push_back({rule, rule});
    }
    const bool isSignal = std::ranges::any_of(falling, [&](const Arrow& fall) {
        return std::ranges::any_of(rising, [&](const Arrow& rise) {
            return std::abs(rise.line.y0 - fall.line.y0) < kJoint && std::abs(rise.line.y1 - fall.line.y1) < kJoint;
        });
    });
    if (!isSignal) return {};
    std::ranges::move(rising, std::back_inserter(falling));
    return falling;
}

// An arrow that leads to a table from outside shows that it is a box of a diagram, whatever lines are in it.
bool LeadsTo(const Arrow& arrow, const Rect& table) {
    return Overlap(table, arrow.head.United(arrow.line), kJoint) && !table.Contains(MiddleOf(arrow.line)) &&
           !table.Contains(MiddleOf(arrow.head));
}

// Straight lines from one shape to another, as between the knots of a tree.
std::vector<Rect> ConnectorsOf(const PageSheet& sheet, const std::vector<Rect>& shapes) {
    constexpr double kLeast = 12;  // corners of frames may be round
    std::vector<Rect> connectors;
    if (shapes.size() > kMostCompared || IsOfLines(sheet)) return connectors;
    const auto shapeAt = [&](Point end, const Rect& line) {
        const auto shape = std::ranges::find_if(shapes, [&](const Rect& one) {
            const Rect reach = Around(one, kJoint);
            return std::min(one.Width(), one.Height()) > kLeast && reach.Contains(end) &&
                   !reach.Contains(MiddleOf(line));
        });
        return shape == shapes.end() ? nullptr : &*shape;
    };
    for (const Rect& rule : sheet.rules) {
        const auto [start, end] = EndsOf(rule);
        if (shapeAt(start, rule) && shapeAt(end, rule)) connectors.push_back(rule);
    }
    // Or several that meet, with no words between them.
    for (const DrawnGroup& group : GroupsOf(sheet, {}, sheet.rules)) {
        if (group.shapes < 2 || HasWords(sheet, group.box)) continue;
        std::set<const Rect*> reached;
        for (const Rect& rule : sheet.rules) {
            if (!IsWithin(rule, group.box)) continue;
            const auto [start, end] = EndsOf(rule);
            reached.insert({shapeAt(start, rule), shapeAt(end, rule)});
        }
        reached.erase(nullptr);
        if (reached.size() > 1) connectors.push_back(group.box);
    }
    return connectors;
}

// Whether words stand in many cells that touch. The boxes of a diagram are further apart.
bool HasRowsOfWords(const PageSheet& sheet, const TableGrid& grid) {
    constexpr std::ptrdiff_t kLeast = 40;
    const auto placeOf = [](const std::vector<double>& edges, double place) {
        return std::ranges::upper_bound(edges, place) - edges.begin();
    };
    std::set<std::pair<std::ptrdiff_t, std::ptrdiff_t>> cells;
    for (const SheetWord& word : WordsIn(sheet, grid.Box())) {
        const Point middle = MiddleOfWord(word);
        cells.emplace(placeOf(grid.ys, middle.y), placeOf(grid.xs, middle.x));
    }
    return std::ranges::count_if(cells, [&](const auto& cell) {
               return cells.contains({cell.first, cell.second + 1});
           }) >= kLeast;
}

// Tables with lines all around them, or with many words: a chart may touch these.
std::vector<Rect> TablesOf(const PageSheet& sheet) {
    std::vector<Rect> tables;
    for (const TableGrid& grid : FindGrids(sheet)) {
        if (IsClosed(grid) || HasRowsOfWords(sheet, grid)) tables.push_back(Around(grid.Box(), 1));
    }
    return tables;
}

// Short texts that lines lead to from above, and from which others go on below, are the knots of a tree.
std::vector<DrawnGroup> TreesOf(const PageSheet& sheet, const std::vector<Rect>& shapes,
                                const std::vector<Rect>& lines) {
    constexpr double kNear = 7, kLongest = 150, kLeast = 6, kHighest = 80;
    std::vector<Rect> strokes, tables;
    std::ranges::copy_if(shapes, std::back_inserter(strokes),
                         [](const Rect& one) { return one.Height() > kLeast && one.Height() < kHighest; });
    if (strokes.size() > kMostCompared || IsOfLines(sheet)) return {};
    const auto isAbove = [](const Rect& one, const Rect& other) {
        return std::abs(other.y0 - one.y1) < kNear && one.x0 < other.x1 && one.x1 > other.x0;
    };
    std::vector<DrawnGroup> trees;
    for (const Rect& knot : lines) {
        if (knot.Width() > kLongest) continue;
        DrawnGroup above, below;
        for (const Rect& stroke : strokes) {
            if (isAbove(stroke, knot)) above.Add({stroke, 0, 1});
            if (isAbove(knot, stroke)) below.Add({stroke, 0, 1});
        }
        if (above.shapes == 0 || below.shapes == 0 || IsInRunningText(lines, knot)) continue;
        if (tables.empty()) tables = TablesOf(sheet);
        if (IsInOneOf(tables, MiddleOf(knot))) continue;
        DrawnGroup tree{knot, 0, 0, true};
        tree.Add(above);
        tree.Add(below);
        for (const Rect& text : lines) {
            if (text.Width() < kLongest && (isAbove(text, above.box) || isAbove(below.box, text)))
                tree.box = tree.box.United(text);
        }
        trees.push_back(tree);
    }
    return trees;
}

// The frame around a text with a diagram in it is no part of that.
void TakeFramesOfPapers(const PageSheet& sheet, std::vector<Rect>& strokes) {
    for (const Rect& frame : FindClosedBoxes(sheet)) {
        std::vector<Rect> inside, drawings;
        std::ranges::copy_if(strokes, std::back_inserter(inside), [&](const Rect& stroke) {
            return frame.Contains(MiddleOf(stroke)) && !IsSideOf(frame, stroke);
        });
        for (const DrawnGroup& group : GroupsOf(sheet, {}, inside)) drawings.push_back(group.box);
        if (drawings.empty() || drawings.size() > kMostGroups || !HasTextApart(sheet, frame, drawings)) continue;
        std::erase_if(strokes, [&](const Rect& stroke) { return IsSideOf(frame, stroke); });
    }
}

// Diagrams are boxes that arrows join: their straight lines are no table.
std::vector<DrawnGroup> DiagramsOf(const PageSheet& sheet, const std::vector<Rect>& shapes,
                                   const std::vector<Rect>& boxes) {
    constexpr double kLargest = 0.7;  // of the page
    std::vector<Arrow> arrows = ArrowsOf(sheet, shapes);
    std::ranges::move(SlantedArrowsOf(sheet, shapes, boxes), std::back_inserter(arrows));
    std::ranges::move(StepsOf(sheet), std::back_inserter(arrows));
    if (arrows.empty()) return {};
    // Cells may have arrows in them, and roots.
    std::vector<Rect> tables = TablesOf(sheet);
    std::erase_if(tables, [&](const Rect& table) {
        return std::ranges::any_of(arrows, [&](const Arrow& arrow) { return LeadsTo(arrow, table); });
    });
    const auto isInTable = [&](const Rect& mark) { return IsInOneOf(tables, MiddleOf(mark)); };
    std::erase_if(arrows, [&](const Arrow& arrow) { return isInTable(arrow.head); });
    std::vector<Rect> strokes = shapes;
    strokes.insert(strokes.end(), sheet.rules.begin(), sheet.rules.end());
    std::erase_if(strokes, isInTable);
    TakeFramesOfPapers(sheet, strokes);
    std::vector<DrawnGroup> groups = GroupsOf(sheet, {}, strokes);
    MergeOverlapping(groups);
    std::erase_if(groups, [&](const DrawnGroup& group) {
        const double area = AreaOf(group.box);
        return area > kLargest * sheet.width * sheet.height || IsFramedText(TextIn(sheet, group.box), area) ||
               std::ranges::none_of(arrows,
                                    [&](const Arrow& arrow) { return group.box.Contains(MiddleOf(arrow.head)); });
    });
    for (DrawnGroup& group : groups) group.isDiagram = true;
    return groups;
}

// Short texts that reach out of a drawing are its own, and those that touch a diagram at its sides.
void TakeLabels(const std::vector<Rect>& lines, std::vector<DrawnGroup>& groups) {
    constexpr double kNear = 10, kLongest = 180;
    if (groups.size() > kMostGroups) return;
    for (DrawnGroup& group : groups) {
        if (group.shapes == 0) continue;
        for (const Rect& line : lines) {
            const Point middle = MiddleOf(line);
            const double gap = std::max(line.x0 - group.box.x1, group.box.x0 - line.x1);
            if (middle.y < group.box.y0 || middle.y > group.box.y1 ||
                (line.x0 >= group.box.x0 && line.x1 <= group.box.x1))
                continue;
            const bool reachesOut = gap < 0 && !IsInRunningText(lines, line, kLongest);
            const bool isBeside = group.isDiagram && group.images == 0 && gap < kNear && !IsInRunningText(lines, line);
            if (reachesOut || isBeside) group.box = group.box.United(line);
        }
    }
}

// Single letters and numbers that touch a drawing belong to it, as at the corners of a triangle.
void TakeLetters(const PageSheet& sheet, const std::vector<Rect>& lines, std::vector<DrawnGroup>& groups) {
    constexpr double kLongest = 20, kLeastSide = 6;
    if (groups.size() > kMostGroups) return;
    const std::vector<Rect> tables = TablesOf(sheet);
    for (DrawnGroup& group : groups) {
        const bool isDrawing = group.images == 0 && std::min(group.box.Width(), group.box.Height()) > kLeastSide &&
                               (group.isDiagram || TextIn(sheet, group.box).words == 0);
        if (!isDrawing) continue;
        for (const Rect& line : lines) {
            if (line.Width() > kLongest || !Overlap(line, group.box, kJoint) || IsInRunningText(lines, line) ||
                IsInOneOf(tables, MiddleOf(line)))
                continue;
            group.box = group.box.United(line);
            group.isDiagram = true;
        }
    }
}

// The ends of a diagram, such as the files that it leads to, may stand below or above it.
bool IsEndOf(const DrawnGroup& diagram, const DrawnGroup& part) {
    constexpr double kFarthest = 20, kHighest = 30;
    const Rect &box = diagram.box, &end = part.box;
    const double gap = std::max(end.y0 - box.y1, box.y0 - end.y1);
    return diagram.isDiagram && part.shapes > 1 && part.images + diagram.images == 0 && end.x0 > box.x0 &&
           end.x1 < box.x1 && gap >= 0 && gap < kFarthest && end.Height() < kHighest;
}

// Words may stand between the shapes of a diagram. These are one drawing, then.
void JoinDiagrams(const std::vector<Rect>& lines, std::vector<DrawnGroup>& groups) {
    constexpr size_t kMost = 80;
    constexpr double kFarthest = 60, kSameRow = 0.6;
    if (groups.size() > kMost || std::ranges::none_of(groups, &DrawnGroup::isDiagram)) return;
    const auto areParts = [&](const DrawnGroup& one, const DrawnGroup& other) {
        if (IsEndOf(one, other) || IsEndOf(other, one)) return true;
        if (!(one.isDiagram || other.isDiagram) || one.images + other.images > 0) return false;
        const auto [left, right] =
            std::minmax(one.box, other.box, [](const Rect& a, const Rect& b) { return a.x0 < b.x0; });
        const Rect between{left.x1, std::max(left.y0, right.y0), right.x0, std::min(left.y1, right.y1)};
        if (between.Width() < 0 || between.Width() > kFarthest ||
            between.Height() < kSameRow * std::min(left.Height(), right.Height()))
            return false;
        const auto isBetween = [&](const Rect& line) { return between.Contains(MiddleOf(line)); };
        return std::ranges::any_of(lines, isBetween);
    };
    JoinGroups(groups, areParts);
}

// A box that a drawing reaches into from outside is one of its parts, such as a legend.
void TakeCrossedBoxes(const PageSheet& sheet, const std::vector<Rect>& boxes, std::vector<DrawnGroup>& groups) {
    constexpr double kLargest = 0.5;  // of the page
    if (groups.size() > kMostGroups || boxes.size() > kMostGroups || boxes.empty()) return;
    const std::vector<Rect> tables = TablesOf(sheet);
    for (const Rect& box : boxes) {
        if (AreaOf(box) > kLargest * sheet.width * sheet.height || IsInOneOf(tables, MiddleOf(box))) continue;
        for (DrawnGroup& group : groups) {
            if (group.images == 0 && Overlap(group.box, box, -kJoint) && !IsWithin(box, Around(group.box, kJoint)))
                group.box = group.box.United(box);
        }
    }
    MergeOverlapping(groups);
}

}  // namespace

std::vector<Rect> LinesOfText(const PageSheet& sheet, std::vector<size_t>* lineOfWords, double widestGap) {
    std::vector<Rect> lines;
    for (size_t i = 0; i < sheet.words.size(); ++i) {
        const SheetWord& word = sheet.words[i];
        const bool goesOn = i > 0 && AreOnOneLine(word, sheet.words[i - 1]) &&
                            std::abs(word.left - sheet.words[i - 1].right) < widestGap * word.size;
        if (!goesOn) lines.push_back(BoxOfWord(word));
        lines.back() = lines.back().United(BoxOfWord(word));
        if (lineOfWords) lineOfWords->push_back(lines.size() - 1);
    }
    return lines;
}

bool IsInRunningText(const std::vector<Rect>& lines, const Rect& box, double least) {
    constexpr double kReach = 0.7;  // of the height of a line
    return std::ranges::any_of(lines, [&](const Rect& line) {
        const double reach = kReach * line.Height();
        return line.Width() > least && Overlap(line, {box.x0, box.y0 - reach, box.x1, box.y1 + reach});
    });
}

bool HasTextApart(const PageSheet& sheet, const Rect& paper, const std::vector<Rect>& drawings) {
    constexpr double kNear = 20;
    size_t apart = 0, letters = 0;
    for (const SheetWord& word : WordsIn(sheet, paper)) {
        letters += word.end - word.start;
        const auto isNear = [&](const Rect& drawing) { return Around(drawing, kNear).Contains(MiddleOfWord(word)); };
        if (std::ranges::none_of(drawings, isNear)) apart += word.end - word.start;
    }
    return 2 * apart > letters;
}

bool IsSideOf(const Rect& frame, const Rect& rule) {
    constexpr double kLine = 1;
    const Point middle = MiddleOf(rule);
    const double aside = IsLevel(rule) ? std::min(std::abs(middle.y - frame.y0), std::abs(middle.y - frame.y1))
                                       : std::min(std::abs(middle.x - frame.x0), std::abs(middle.x - frame.x1));
    return aside <= kLine && Around(frame, kLine).Contains(middle);
}

std::vector<DrawnGroup> FindDrawnGroups(const PageSheet& sheet, const std::vector<Rect>& photos,
                                        const std::vector<Rect>& shapes, const std::vector<Rect>& boxes,
                                        const std::vector<Rect>& lines) {
    const std::vector<Rect> connectors = ConnectorsOf(sheet, shapes);
    std::vector<Rect> strokes = shapes;
    strokes.insert(strokes.end(), connectors.begin(), connectors.end());
    std::vector<DrawnGroup> groups = GroupsOf(sheet, photos, strokes);
    for (DrawnGroup& group : groups) {
        group.isDiagram = std::ranges::any_of(
            connectors, [&](const Rect& connector) { return group.box.Contains(MiddleOf(connector)); });
    }
    const std::vector<DrawnGroup> diagrams = DiagramsOf(sheet, strokes, boxes);
    groups.insert(groups.end(), diagrams.begin(), diagrams.end());
    std::ranges::move(TreesOf(sheet, shapes, lines), std::back_inserter(groups));
    MergeOverlapping(groups);
    TakeLabelsOfCharts(sheet, lines, groups);
    MergeOverlapping(groups);
    JoinDiagrams(lines, groups);
    TakeLabels(lines, groups);
    TakeLetters(sheet, lines, groups);
    MergeOverlapping(groups);
    TakeCrossedBoxes(sheet, boxes, groups);
    return groups;
}

}  // namespace tavro
