/*
 * Sorts what is drawn on a page into pictures, grounds behind text, and marks to be left alone.
 * FindPictures leads: it first asks whether the whole page must become one picture. If not, images
 * and shapes that nearly touch are collected on a grid, diagrams joined by arrows are added,
 * overlapping groups are merged, and the text inside each decides what it becomes. Empty boxes and
 * formulas follow, and then the words, rules and areas within pictures leave the page. HollowBoxes
 * and BoxesOfCharts stand apart: they pick boxes from lists and leave the sheet as it is.
 */
#include "engine/content/reading/blocks/drawings.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <numeric>
#include <set>
#include <utility>

#include "engine/content/reading/blocks/sheet_lines.h"
#include "engine/content/reading/blocks/table_rules.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr double kCell = 3;  // points; what is no further apart belongs together

// Begins with its sides inside out, so that the first box added sets them all.
struct Group {
    Rect box{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
    size_t images = 0, shapes = 0;

    void Add(const Group& other) {
        box = box.United(other.box);
        images += other.images;
        shapes += other.shapes;
    }
};

// Boxes that merely touch don't overlap. A negative margin asks for more: with -1, boxes from 0 to
// 10 and from 9 to 19 don't overlap, but from 8 to 18 they do.
bool Overlap(const Rect& one, const Rect& other, double by = 0) {
    return one.x0 < other.x1 + by && one.x1 > other.x0 - by && one.y0 < other.y1 + by && one.y1 > other.y0 - by;
}

// Estimated from the baseline: letters of size 10 at y 100 reach from 92.5 to 102.
Rect BoxOfWord(const SheetWord& word) {
    return {word.left, word.y - 0.75 * word.size, word.right, word.y + 0.2 * word.size};
}
Point MiddleOf(const Rect& box) {
    return {(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2};
}

// Which marks touch each other is found on a grid, so that a map of a hundred thousand strokes takes no longer than a
// photo.
class Grid {
  public:
    // Cells are 3 points wide, or wider on huge pages, so that there are never more than some four
    // million. A width of 612 gives 206 columns, and 6600 gives 2002 with a step of 3.3. The
    // further column and row in cells_ take the differences behind the last ones.
    Grid(double width, double height)
        : columns_(static_cast<int32_t>(std::clamp(width / kCell, 1.0, 2000.0)) + 2),
          rows_(static_cast<int32_t>(std::clamp(height / kCell, 1.0, 2000.0)) + 2),
          stepX_(std::max(width, 1.0) / (columns_ - 2)),
          stepY_(std::max(height, 1.0) / (rows_ - 2)),
          cells_(static_cast<size_t>(columns_ + 1) * static_cast<size_t>(rows_ + 1)) {}

    // Writes four corners however large the box is. One over columns 2 to 4 of row 1 adds 1 at (2,
    // 1) and (5, 2) and takes 1 at (5, 1) and (2, 2); the sums in Connect then give 1 in just
    // these three cells.
    void Mark(const Rect& box) {
        const int32_t x0 = Column(box.x0), x1 = Column(box.x1) + 1, y0 = Row(box.y0), y1 = Row(box.y1) + 1;
        ++At(x0, y0);
        --At(x1, y0);
        --At(x0, y1);
        ++At(x1, y1);
    }

    // The number of the group of each cell.
    void Connect() {
        // Sums along the rows and then down the columns turn the differences into the number of
        // marks on each cell.
        for (int32_t y = 0; y <= rows_; ++y) {
            for (int32_t x = 1; x <= columns_; ++x) At(x, y) += At(x - 1, y);
        }
        for (int32_t y = 1; y <= rows_; ++y) {
            for (int32_t x = 0; x <= columns_; ++x) At(x, y) += At(x, y - 1);
        }
        // A list instead of recursion, since one group may cover the whole page and would exhaust
        // the stack.
        std::vector<std::pair<int32_t, int32_t>> open;
        for (int32_t y = 0; y < rows_; ++y) {
            for (int32_t x = 0; x < columns_; ++x) {
                if (At(x, y) <= 0) continue;
                // Groups are written as negative numbers, so a cell above zero is covered and not
                // yet visited, and zero is empty. No second grid is needed.
                const int32_t group = -++groups_;
                At(x, y) = group;
                open.assign({{x, y}});
                while (!open.empty()) {
                    const auto [cx, cy] = open.back();
                    open.pop_back();
                    // Diagonal neighbours count too. A gap of up to one cell therefore joins in
                    // any case, and one just below two cells may, depending on where the borders
                    // fall.
                    for (int32_t ny = std::max(cy - 1, 0); ny <= std::min(cy + 1, rows_ - 1); ++ny) {
                        for (int32_t nx = std::max(cx - 1, 0); nx <= std::min(cx + 1, columns_ - 1); ++nx) {
                            if (At(nx, ny) <= 0) continue;
                            At(nx, ny) = group;
                            open.emplace_back(nx, ny);
                        }
                    }
                }
            }
        }
    }
    size_t GroupCount() const { return static_cast<size_t>(groups_); }
    // Any cell of the box would do, as they are all connected; the first is taken. Valid after
    // Connect, and for boxes that were marked before it: an empty cell has no group.
    size_t GroupOf(const Rect& box) { return static_cast<size_t>(-At(Column(box.x0), Row(box.y0)) - 1); }

  private:
    // What lies outside the page falls into the cells at its edge. A coordinate that is not a
    // number becomes 0, because fmax then gives its other argument.
    int32_t Column(double x) const { return static_cast<int32_t>(std::fmin(std::fmax(x / stepX_, 0), columns_ - 1)); }
    int32_t Row(double y) const { return static_cast<int32_t>(std::fmin(std::fmax(y / stepY_, 0), rows_ - 1)); }
    int32_t& At(int32_t x, int32_t y) {
        return cells_[static_cast<size_t>(y) * static_cast<size_t>(columns_ + 1) + static_cast<size_t>(x)];
    }

    // The steps and the cells are computed from these two, which must stay declared first.
    const int32_t columns_, rows_;
    const double stepX_, stepY_;
    int32_t groups_ = 0;
    std::vector<int32_t> cells_;  // at first how many marks lie on each, as differences to those before
};

// All boxes must be marked before Connect, and only then can each be asked for its group.
std::vector<Group> GroupsOf(const PageSheet& sheet, const std::vector<Rect>& images, const std::vector<Rect>& shapes) {
    Grid grid(sheet.width, sheet.height);
    for (const Rect& box : images) grid.Mark(box);
    for (const Rect& box : shapes) grid.Mark(box);
    grid.Connect();
    std::vector<Group> groups(grid.GroupCount());
    for (const Rect& box : images) groups[grid.GroupOf(box)].Add({box, 1, 0});
    for (const Rect& box : shapes) groups[grid.GroupOf(box)].Add({box, 0, 1});
    return groups;
}

// Those whose boxes overlap become one.
void MergeOverlapping(std::vector<Group>& groups) {
    constexpr size_t kMost = 3000;
    // Pairs are compared again and again below, which takes too long for so many; they become one
    // group.
    if (groups.size() > kMost) {
        Group all;
        for (const Group& group : groups) all.Add(group);
        groups = {all};
        return;
    }
    // A grown box may reach one that was already passed. With 0 to 10, 8 to 22 and 20 to 30 at the
    // same height, the third is compared with the first before the second joins it, so it needs
    // another round.
    for (bool changes = true; changes;) {
        changes = false;
        for (size_t i = 0; i < groups.size(); ++i) {
            // Backwards, so that erasing one doesn't shift those still to be compared.
            for (size_t k = groups.size(); k-- > i + 1;) {
                if (!Overlap(groups[i].box, groups[k].box)) continue;
                groups[i].Add(groups[k]);
                groups.erase(groups.begin() + static_cast<ptrdiff_t>(k));
                changes = true;
            }
        }
    }
}

// How much of the width of a box its lines of text fill, and how many lines there are.
struct TextInside {
    size_t words = 0, letters = 0, longLines = 0, lines = 0;
    double area = 0;
};
// Relies on the words of a line following each other: a word whose baseline is less than half its
// size away continues the line, and any other begins a new one. Words belong to the box that
// contains their middle.
TextInside TextIn(const PageSheet& sheet, const Rect& box) {
    constexpr double kLongLine = 0.45;
    TextInside found;
    double y = -1, left = 0, right = 0;
    // Counts the line that has just ended. It is called once more behind the loop for the last
    // one, and does nothing while y is still -1.
    const auto end = [&] {
        if (y < 0) return;
        ++found.lines;
        found.longLines += right - left > kLongLine * box.Width();
    };
    for (const SheetWord& word : sheet.words) {
        const Rect own = BoxOfWord(word);
        if (!box.Contains(MiddleOf(own))) continue;
        ++found.words;
        found.letters += word.end - word.start;
        found.area += own.Width() * own.Height();
        if (y >= 0 && std::abs(word.y - y) < word.size / 2) {
            left = std::min<double>(left, word.left);
            right = std::max<double>(right, word.right);
            continue;
        }
        end();
        y = word.y;
        left = word.left;
        right = word.right;
    }
    end();
    return found;
}

// Whether most of the page is coloured, as a poster or the plan of a festival is: its words say little without that.
bool IsTangled(const PageSheet& sheet) {
    // Tests 576 points spread evenly over the page, which is tangled if more than half of them are
    // dark.
    constexpr int32_t kSamples = 24;
    constexpr uint32_t kLightest = 500;  // of the three colours together
    int32_t dark = 0;
    for (int32_t i = 0; i < kSamples * kSamples; ++i) {
        const Point point{sheet.width * (i % kSamples + 0.5) / kSamples,
                          sheet.height * (i / kSamples + 0.5) / kSamples};
        // Searched from the back, because the area painted last covers the others.
        const auto top = std::find_if(sheet.areas.rbegin(), sheet.areas.rend(),
                                      [&](const SheetArea& area) { return area.box.Contains(point); });
        if (top == sheet.areas.rend()) continue;
        // White adds up to 765. Pure yellow has 510 and is still light, pure red with 255 is dark.
        // The order of the colours makes no difference.
        dark += (top->color & 0xFF) + (top->color >> 8 & 0xFF) + (top->color >> 16 & 0xFF) < kLightest;
    }
    return 2 * dark > kSamples * kSamples;
}

// Three lines at least, half of them long: with three, two must be. The letters must also fill
// more than an eighth or so of the box, which scattered labels don't.
bool IsFramedText(const TextInside& text, double area) {
    return text.lines > 2 && 2 * text.longLines >= text.lines && text.area > 0.12 * area;
}

// Text that stands on a picture, such as a title on a banner or a name on a signature. Labels of a figure are short.
bool IsOnPicture(const TextInside& text, const Group& group) {
    // The letters are an average: two lines need 12 together, and one may be shorter than 6.
    constexpr size_t kMostLines = 5, kMostShapes = 3, kLeastLetters = 6;
    return group.images > 0 && group.shapes <= kMostShapes && text.words > 0 && text.lines <= kMostLines &&
           text.letters >= kLeastLetters * text.lines;
}

// Looks across the whole width of the page, at the height of the box.
bool HasWordsBeside(const PageSheet& sheet, const Rect& box) {
    return std::ranges::any_of(sheet.words, [&](const SheetWord& word) {
        const Point middle = MiddleOf(BoxOfWord(word));
        return middle.y > box.y0 && middle.y < box.y1 && !box.Contains(middle);
    });
}

// Arrow heads: each touches the end of one straight line. The rounded corners of a table join two.
std::vector<Rect> ArrowHeadsOf(const PageSheet& sheet, const std::vector<Rect>& shapes) {
    constexpr double kLargest = 14, kTouch = 2;
    constexpr size_t kMost = 3000;
    std::vector<Rect> heads;
    // Each shape is compared with each rule, so pages with very many are given up without a
    // result.
    if (shapes.size() > kMost || sheet.rules.size() > kMost) return heads;
    for (const Rect& shape : shapes) {
        if (std::max(shape.Width(), shape.Height()) > kLargest || std::min(shape.Width(), shape.Height()) < 1) continue;
        const Rect reach{shape.x0 - kTouch, shape.y0 - kTouch, shape.x1 + kTouch, shape.y1 + kTouch};
        const auto ends = std::ranges::count_if(sheet.rules, [&](const Rect& rule) {
            const bool isLevel = rule.Width() > rule.Height();
            const Point middle = MiddleOf(rule);
            const bool hasStart = reach.Contains(isLevel ? Point{rule.x0, middle.y} : Point{middle.x, rule.y0});
            const bool hasEnd = reach.Contains(isLevel ? Point{rule.x1, middle.y} : Point{middle.x, rule.y1});
            // Just one end may lie in reach: a line with both ends there is part of the shape
            // itself. Lines of 7 points or less don't count either.
            return hasStart != hasEnd && std::max(rule.Width(), rule.Height()) > kLargest / 2;
        });
        if (ends == 1) heads.push_back(shape);
    }
    return heads;
}

// Straight lines from one shape to another, as between the knots of a tree.
std::vector<Rect> ConnectorsOf(const PageSheet& sheet, const std::vector<Rect>& shapes) {
    constexpr double kLeast = 12, kTouch = 2;  // corners of frames may be round
    constexpr size_t kMost = 3000;
    std::vector<Rect> connectors;
    if (shapes.size() > kMost || sheet.rules.size() > kMost) return connectors;
    // The middle of the line must lie outside the shape. Otherwise each line that crosses a frame
    // from side to side would join that frame to itself.
    const auto isAt = [&](Point end, const Rect& line) {
        return std::ranges::any_of(shapes, [&](const Rect& shape) {
            const Rect reach{shape.x0 - kTouch, shape.y0 - kTouch, shape.x1 + kTouch, shape.y1 + kTouch};
            return std::min(shape.Width(), shape.Height()) > kLeast && reach.Contains(end) &&
                   !reach.Contains(MiddleOf(line));
        });
    };
    for (const Rect& rule : sheet.rules) {
        const Point middle = MiddleOf(rule);
        const bool isLevel = rule.Width() > rule.Height();
        if (isAt(isLevel ? Point{rule.x0, middle.y} : Point{middle.x, rule.y0}, rule) &&
            isAt(isLevel ? Point{rule.x1, middle.y} : Point{middle.x, rule.y1}, rule))
            connectors.push_back(rule);
    }
    return connectors;
}

// Tables with lines all around them. The boxes of a diagram are further apart.
std::vector<Rect> ClosedTablesOf(const PageSheet& sheet) {
    std::vector<Rect> tables;
    for (const TableGrid& grid : FindGrids(sheet)) {
        const Rect box = grid.Box();
        // One point wider, so that marks on the outer lines count as inside.
        if (IsClosed(grid)) tables.push_back({box.x0 - 1, box.y0 - 1, box.x1 + 1, box.y1 + 1});
    }
    return tables;
}

// Boxes that arrows join: their straight lines are no table.
std::vector<Group> DiagramsOf(const PageSheet& sheet, const std::vector<Rect>& shapes) {
    constexpr double kLargest = 0.7;  // of the page
    std::vector<Rect> heads = ArrowHeadsOf(sheet, shapes);
    // Asked first, as most of the work below is for pages with arrows.
    if (heads.empty()) return {};
    // Cells may have arrows in them, and roots.
    const std::vector<Rect> tables = ClosedTablesOf(sheet);
    const auto isInTable = [&](const Rect& mark) {
        return std::ranges::any_of(tables, [&](const Rect& table) { return table.Contains(MiddleOf(mark)); });
    };
    std::erase_if(heads, isInTable);
    if (heads.empty()) return {};
    std::vector<Rect> strokes = shapes;
    // Here all straight lines count as strokes, because they hold the boxes of a diagram together.
    // Elsewhere that would turn the lines of tables into pictures.
    strokes.insert(strokes.end(), sheet.rules.begin(), sheet.rules.end());
    std::erase_if(strokes, isInTable);
    std::vector<Group> groups = GroupsOf(sheet, {}, strokes);
    MergeOverlapping(groups);
    // What remains has an arrow head in it, isn't text in a frame, and leaves at least 30 percent
    // of the page to others.
    std::erase_if(groups, [&](const Group& group) {
        const double area = group.box.Width() * group.box.Height();
        return area > kLargest * sheet.width * sheet.height || IsFramedText(TextIn(sheet, group.box), area) ||
               std::ranges::none_of(heads, [&](const Rect& head) { return group.box.Contains(MiddleOf(head)); });
    });
    return groups;
}

// Pictures in a row, with neither text nor the line of a table between them, stay one beside the other.
void JoinRows(PageSheet& sheet) {
    constexpr double kSameRow = 0.6, kFarthest = 0.2;  // of the lower one's height, and of the page
    std::vector<SheetPicture>& pictures = sheet.pictures;
    const auto areRow = [&](const Rect& one, const Rect& other) {
        const double shared = std::min(one.y1, other.y1) - std::max(one.y0, other.y0);
        // Below zero when the two overlap from side to side.
        const double gap = std::max(one.x0, other.x0) - std::min(one.x1, other.x1);
        const Rect both = one.United(other);
        // Two boxes 100 high and shifted by 30 share 70, which is above 60, and are 130 high
        // together, which is below 150: a row. Shifted by 50 they share too little.
        return shared > kSameRow * std::min(one.Height(), other.Height()) && gap < kFarthest * sheet.width &&
               both.Height() < 1.5 * std::max(one.Height(), other.Height()) &&
               std::ranges::none_of(sheet.rules,
                                    [&](const Rect& rule) {
                                        const double x = (rule.x0 + rule.x1) / 2;
                                        return rule.Height() > rule.Width() && x > std::min(one.x1, other.x1) - 1 &&
                                               x < std::max(one.x0, other.x0) + 1 && rule.y0 < both.y1 &&
                                               rule.y1 > both.y0;
                                    }) &&
               std::ranges::none_of(sheet.words, [&](const SheetWord& word) {
                   const Point middle = MiddleOf(BoxOfWord(word));
                   return both.Contains(middle) && !one.Contains(middle) && !other.Contains(middle);
               });
    };
    for (size_t i = 0; i < pictures.size(); ++i) {
        for (size_t k = i + 1; k < pictures.size(); ++k) {
            if (!areRow(pictures[i].box, pictures[k].box)) continue;
            pictures[i].box = pictures[i].box.United(pictures[k].box);
            pictures[i].isPhoto &= pictures[k].isPhoto;
            pictures[i].isBox &= pictures[k].isBox;
            pictures.erase(pictures.begin() + static_cast<ptrdiff_t>(k));
            // Begins again with the next picture, as the wider box may now be near one that was
            // too far away before.
            k = i;
        }
    }
}

}  // namespace

// Tells the boxes of a drawing from the cells of a table. Boxes without letters are kept unless
// they look like empty cells, and those with a short label if they lie over one of these. A list
// that is too long is returned as it is.
std::vector<Rect> HollowBoxes(const PageSheet& sheet, const std::vector<Rect>& boxes) {
    constexpr size_t kMost = 3000, kLongestLabel = 12;
    if (boxes.size() > kMost) return boxes;
    std::set<std::pair<int64_t, int64_t>> columns, rows;  // the sides of those with words
    // Rounded to whole points, so that 100.2 to 150.4 and 99.8 to 149.9 are the same column.
    const auto sides = [](double from, double to) { return std::pair(std::llround(from), std::llround(to)); };
    std::vector<Rect> hollow, labelled;
    for (const Rect& box : boxes) {
        size_t letters = 0;
        for (const SheetWord& word : sheet.words)
            letters += box.Contains(MiddleOf(BoxOfWord(word))) ? word.end - word.start : 0;
        if (letters == 0) {
            hollow.push_back(box);
            continue;
        }
        if (letters <= kLongestLabel) labelled.push_back(box);
        columns.insert(sides(box.x0, box.x1));
        rows.insert(sides(box.y0, box.y1));
    }
    // An empty box with the same left and right, or the same top and bottom, as one with words is
    // an empty cell of that column or row.
    std::erase_if(hollow, [&](const Rect& box) {
        return columns.contains(sides(box.x0, box.x1)) || rows.contains(sides(box.y0, box.y1));
    });
    // The parts of a drawing lie over each other, as cells never do.
    const auto isOver = [&](const Rect& box) {
        return std::ranges::any_of(hollow, [&](const Rect& other) { return Overlap(box, other, -1); });
    };
    // Must come before the labelled ones are added to hollow, or each of them would lie over
    // itself.
    std::erase_if(labelled, [&](const Rect& box) { return !isOver(box); });
    hollow.insert(hollow.end(), labelled.begin(), labelled.end());
    return hollow;
}

// A chart is a large box with at least three shapes, spread over a fifth of its width and height,
// and with numbers among its few words. Besides the given boxes, frames made of single lines are
// tried.
std::vector<Rect> BoxesOfCharts(const PageSheet& sheet, const std::vector<Rect>& boxes,
                                const std::vector<Rect>& shapes) {
    constexpr double kLeastSide = 60, kLargest = 0.8, kPlot = 0.2, kMostText = 0.2;  // of the page, and of the box
    constexpr size_t kLeastShapes = 3, kLeastNumbers = 4, kMost = 3000;
    std::vector<Rect> charts, frames = boxes;
    for (const TableGrid& frame : FindFrames(sheet)) frames.push_back(frame.Box());
    if (frames.size() > kMost) return charts;
    for (const Rect& box : frames) {
        const double area = box.Width() * box.Height();
        if (std::min(box.Width(), box.Height()) < kLeastSide || area > kLargest * sheet.width * sheet.height) continue;
        Group plot;
        for (const Rect& shape : shapes) {
            // Two opposite corners suffice to know that the whole shape is inside.
            if (box.Contains({shape.x0, shape.y0}) && box.Contains({shape.x1, shape.y1})) plot.Add({shape, 0, 1});
        }
        if (plot.shapes < kLeastShapes || plot.box.Width() < kPlot * box.Width() ||
            plot.box.Height() < kPlot * box.Height())
            continue;
        size_t numbers = 0;
        for (uint32_t i = 0; i < sheet.words.size(); ++i) {
            numbers += box.Contains(MiddleOf(BoxOfWord(sheet.words[i]))) &&
                       std::ranges::any_of(TextOfWord(sheet, i), base::IsDigit);
        }
        const TextInside text = TextIn(sheet, box);
        // More than a third of the words must have a digit: 4 are enough among 11 words, but not
        // among 12.
        if (numbers >= kLeastNumbers && 3 * numbers > text.words && text.area < kMostText * area) charts.push_back(box);
    }
    return charts;
}

void AddWordsTo(SheetPicture& picture, std::u16string_view words) {
    constexpr size_t kMost = 8000;  // letters; whoever hears a map described wants an end
    // A word that doesn't fit is left out whole, while a shorter one may still follow.
    if (picture.words.size() + words.size() > kMost) return;
    if (!picture.words.empty()) picture.words += u' ';
    std::ranges::remove_copy(words, std::back_inserter(picture.words), kNoLetter);
}

// Fills the pictures and grounds of the sheet and may change its look. Words within pictures move
// to drawnWords, so whatever needs all words of the page has to run before.
void FindPictures(PageSheet& sheet, const std::vector<Rect>& images, const std::vector<Rect>& shapes,
                  const std::vector<Rect>& formulas, const std::vector<Rect>& fields) {
    constexpr double kLeastSide = 4, kWholePage = 0.8;
    const double pageArea = sheet.width * sheet.height;
    std::vector<Rect> photos, strokes = shapes;
    bool hasBackground = false;
    for (const Rect& image : images) {
        if (std::max(image.Width(), image.Height()) < kLeastSide) continue;
        // An image over 80 percent of the page is its background and no picture in the text.
        if (image.Width() * image.Height() >= kWholePage * pageArea) {
            hasBackground = true;
        } else {
            photos.push_back(image);
        }
    }
    // A background with no words, or with mostly invisible ones, makes a scan; visible words on it
    // leave the page a text for now.
    const auto invisible = std::ranges::count_if(sheet.words, &SheetWord::isInvisible);
    // Words over a scan may be what was recognised on it, or stand on it as on any other paper.
    if (hasBackground && (2 * invisible > std::ssize(sheet.words) || sheet.words.empty()))
        sheet.look = PageSheet::Look::Scan;
    const bool isSlide = hasBackground && sheet.width > sheet.height;  // its texts stand on what is drawn for them
    if (sheet.look == PageSheet::Look::Text && (isSlide || IsTangled(sheet))) sheet.look = PageSheet::Look::Tangled;
    const Rect page{0, 0, sheet.width, sheet.height};
    // The whole page becomes one picture here. Its words stay in the sheet, unlike those taken
    // into pictures below.
    if (sheet.look != PageSheet::Look::Text) {
        sheet.pictures = {{page, sheet.look == PageSheet::Look::Scan}};
        return;
    }
    if (hasBackground) {
        sheet.grounds.push_back({page, true});
        photos.clear();  // they are on it
    }
    // Backgrounds of the whole page, and frames around it.
    std::erase_if(strokes, [&](const Rect& shape) { return shape.Width() * shape.Height() >= kWholePage * pageArea; });

    // Without these lines the boxes of a tree would be groups of their own, and so many small
    // pictures.
    const std::vector<Rect> connectors = ConnectorsOf(sheet, strokes);
    strokes.insert(strokes.end(), connectors.begin(), connectors.end());
    std::vector<Group> groups = GroupsOf(sheet, photos, strokes);
    // Their shapes are in the plain groups as well. The merging that follows makes one of both,
    // since their boxes overlap.
    const std::vector<Group> diagrams = DiagramsOf(sheet, strokes);
    groups.insert(groups.end(), diagrams.begin(), diagrams.end());
    MergeOverlapping(groups);
    // Plans and posters may have their letters drawn, each by itself.
    constexpr size_t kMostPictures = 12, kPicturesOfWord = 4;
    // With 40 groups, 9 words are too few (36 < 40) and 10 are enough. Up to 12 groups are
    // accepted whatever the words are.
    if (groups.size() > kMostPictures && kPicturesOfWord * sheet.words.size() < groups.size()) {
        sheet.look = PageSheet::Look::Tangled;
        sheet.pictures = {{page}};
        return;
    }
    constexpr size_t kMostLines = 12;  // of a text that needn't be one of the page's column
    for (Group& group : groups) {
        const TextInside text = TextIn(sheet, group.box);
        const double area = group.box.Width() * group.box.Height();
        // Specks below 8 points become neither picture nor ground, unless an image is among them.
        if (std::max(group.box.Width(), group.box.Height()) < 2 * kLeastSide && !group.images) continue;
        const bool isFrame = !group.images && group.shapes <= 3 && text.words > 0 && text.area > 0.08 * area;
        // Text in a frame or on a picture stays text, and its box is noted as a ground. But a
        // short one with words beside it would disturb the lines of the column, and so becomes a
        // picture along with its words.
        if ((IsFramedText(text, area) || isFrame || IsOnPicture(text, group)) &&
            !(text.lines <= kMostLines && HasWordsBeside(sheet, group.box))) {
            constexpr double kLine = 1;  // that surrounds it
            const Rect& box = group.box;
            // Wider by the line around it, but not beyond the page.
            sheet.grounds.push_back(
                {Rect{box.x0 - kLine, box.y0 - kLine, box.x1 + kLine, box.y1 + kLine}.Intersected(page)});
            continue;
        }
        // A stroke by itself, such as a curved line below a heading.
        if (!group.images && std::min(group.box.Width(), group.box.Height()) < kLeastSide) continue;
        sheet.pictures.push_back({group.box.Intersected(page), group.shapes == 0});
    }
    // Comes after the groups, so that an empty box that a picture already covers isn't added
    // twice.
    for (const Rect& box : FindEmptyBoxes(sheet, fields)) {
        constexpr double kLine = 1;
        if (std::ranges::none_of(sheet.pictures, [&](const SheetPicture& one) { return Overlap(one.box, box); }))
            sheet.pictures.push_back(
                {{box.x0 - kLine, box.y0 - kLine, box.x1 + kLine, box.y1 + kLine}, false, -1, true});
    }
    JoinRows(sheet);
    std::vector<SheetPicture> written;
    // A copy, since the box grows with each part that is taken in, and the next picture is
    // compared with the grown one.
    for (Rect formula : formulas) {
        // What is drawn of it, such as its brackets, but no picture beside it.
        bool isBeside = false;
        std::erase_if(sheet.pictures, [&](const SheetPicture& picture) {
            if (!Overlap(picture.box, formula)) return false;
            // One much higher than the formula isn't part of it. The assignment notes that and
            // yields false, so the picture stays and the formula gets none of its own.
            if (picture.box.Height() > 1.5 * formula.Height()) return !(isBeside = true);
            formula = formula.United(picture.box);
            return true;
        });
        // Collected apart, so that a later formula can't swallow the picture of an earlier one.
        if (!isBeside) written.push_back({formula});
    }
    std::ranges::move(written, std::back_inserter(sheet.pictures));
    // Must be done before the words are handed out, because these keep the index of their picture.
    std::ranges::stable_sort(sheet.pictures, {}, [](const SheetPicture& picture) { return picture.box.y0; });
    const auto isInPicture = [&](Point point) {
        return std::ranges::any_of(sheet.pictures, [&](const SheetPicture& one) { return one.box.Contains(point); });
    };
    std::erase_if(sheet.words, [&](const SheetWord& word) {
        const Point middle = MiddleOf(BoxOfWord(word));
        // Where pictures overlap, the word goes to the first, which is the one that begins higher
        // up.
        const auto picture =
            std::ranges::find_if(sheet.pictures, [&](const SheetPicture& one) { return one.box.Contains(middle); });
        if (picture == sheet.pictures.end()) return false;
        // The words reach the picture in the order they have on the sheet, so its description
        // reads as the page does.
        AddWordsTo(*picture, std::u16string_view(sheet.text).substr(word.start, word.end - word.start));
        sheet.drawnWords.push_back(word);
        sheet.drawnWords.back().picture = static_cast<int32_t>(picture - sheet.pictures.begin());
        return true;
    });
    // The line of a cell runs past what stands in that.
    std::erase_if(sheet.rules, [&](const Rect& rule) {
        constexpr double kFrame = 3;
        return std::ranges::any_of(sheet.pictures, [&](const SheetPicture& one) {
            return rule.x0 > one.box.x0 - kFrame && rule.x1 < one.box.x1 + kFrame && rule.y0 > one.box.y0 - kFrame &&
                   rule.y1 < one.box.y1 + kFrame;
        });
    });
    // Judged by the middle, so a large area that a picture merely touches at its edge stays.
    std::erase_if(sheet.areas, [&](const SheetArea& area) { return isInPicture(MiddleOf(area.box)); });
}

}  // namespace tavro
