/*
 * Finds which images and shapes on a page belong together and judges the text that stands in or
 * beside a box. GroupsOf marks the boxes on a grid, lets the grid number the connected cells, and
 * then adds each box to the group of the cell under its corner. Those groups can still have
 * overlapping boxes, as a frame has with what stands loose inside it, and MergeOverlapping joins
 * these. The text functions go through the words of the sheet on their own and share no state with
 * the grid.
 */
#include "engine/blocks/drawings/touching_shapes.h"

#include <algorithm>
#include <cstdint>
#include <utility>

namespace tavro {
namespace {

constexpr double kCell = 3;  // points; what is no further apart belongs together

// Which marks touch each other is found on a grid, so that a map of a hundred thousand strokes takes no longer than a
// photo.
class Grid {
  public:
    // A width of 600 gives 200 + 2 columns with steps of 3. From 6000 on the columns stay at 2002
    // and the steps grow instead. The cells have one more column and row, as Mark writes one
    // behind the last.
    Grid(double width, double height)
        : columns_(static_cast<int32_t>(std::clamp(width / kCell, 1.0, 2000.0)) + 2),
          rows_(static_cast<int32_t>(std::clamp(height / kCell, 1.0, 2000.0)) + 2),
          stepX_(std::max(width, 1.0) / (columns_ - 2)),
          stepY_(std::max(height, 1.0) / (rows_ - 2)),
          cells_(static_cast<size_t>(columns_ + 1) * static_cast<size_t>(rows_ + 1)) {}

    // Changes only four corners, whatever the size of the box. The sums in Connect turn them into
    // counts.
    void Mark(const Rect& box) {
        const int32_t x0 = Column(box.x0), x1 = Column(box.x1) + 1, y0 = Row(box.y0), y1 = Row(box.y1) + 1;
        ++At(x0, y0);
        --At(x1, y0);
        --At(x0, y1);
        ++At(x1, y1);
    }

    // The number of the group of each cell.
    void Connect() {
        for (int32_t y = 0; y <= rows_; ++y) {
            for (int32_t x = 1; x <= columns_; ++x) At(x, y) += At(x - 1, y);
        }
        for (int32_t y = 1; y <= rows_; ++y) {
            for (int32_t x = 0; x <= columns_; ++x) At(x, y) += At(x, y - 1);
        }
        std::vector<std::pair<int32_t, int32_t>> open;
        for (int32_t y = 0; y < rows_; ++y) {
            for (int32_t x = 0; x < columns_; ++x) {
                if (At(x, y) <= 0) continue;
                // Groups are negative, so a cell above 0 is one that is marked and not yet
                // reached.
                const int32_t group = -++groups_;
                At(x, y) = group;
                open.assign({{x, y}});
                while (!open.empty()) {
                    const auto [cx, cy] = open.back();
                    open.pop_back();
                    // Diagonal neighbours count too. With steps of 3, an end at 2.9 and a start at
                    // 5.9 are joined, but not an end at 2.9 and a start at 6.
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
    // Needs Connect first and a box that was marked: cells of group -1 give 0.
    size_t GroupOf(const Rect& box) { return static_cast<size_t>(-At(Column(box.x0), Row(box.y0)) - 1); }

  private:
    int32_t Column(double x) const { return static_cast<int32_t>(std::fmin(std::fmax(x / stepX_, 0), columns_ - 1)); }
    int32_t Row(double y) const { return static_cast<int32_t>(std::fmin(std::fmax(y / stepY_, 0), rows_ - 1)); }
    int32_t& At(int32_t x, int32_t y) {
        return cells_[static_cast<size_t>(y) * static_cast<size_t>(columns_ + 1) + static_cast<size_t>(x)];
    }

    const int32_t columns_, rows_;
    const double stepX_, stepY_;
    int32_t groups_ = 0;
    std::vector<int32_t> cells_;  // at first how many marks lie on each, as differences to those before
};

}  // namespace

void DrawnGroup::Add(const DrawnGroup& other) {
    box = box.United(other.box);
    isDiagram |= other.isDiagram;
    images += other.images;
    shapes += other.shapes;
}

bool Overlap(const Rect& one, const Rect& other, double by) {
    return one.x0 < other.x1 + by && one.x1 > other.x0 - by && one.y0 < other.y1 + by && one.y1 > other.y0 - by;
}

std::vector<DrawnGroup> GroupsOf(const PageSheet& sheet, const std::vector<Rect>& images,
                                 const std::vector<Rect>& shapes) {
    if (images.empty() && shapes.empty()) return {};
    Grid grid(sheet.width, sheet.height);
    for (const Rect& box : images) grid.Mark(box);
    for (const Rect& box : shapes) grid.Mark(box);
    grid.Connect();
    std::vector<DrawnGroup> groups(grid.GroupCount());
    for (const Rect& box : images) groups[grid.GroupOf(box)].Add({box, 1, 0});
    for (const Rect& box : shapes) groups[grid.GroupOf(box)].Add({box, 0, 1});
    return groups;
}

void MergeOverlapping(std::vector<DrawnGroup>& groups) {
    // Comparing all pairs would take too long here, so everything becomes one group.
    if (groups.size() > kMostCompared) {
        DrawnGroup all;
        for (const DrawnGroup& group : groups) all.Add(group);
        groups = {all};
        return;
    }
    JoinGroups(groups, [](const DrawnGroup& one, const DrawnGroup& other) { return Overlap(one.box, other.box); });
}

TextInside TextIn(const PageSheet& sheet, const Rect& box) {
    constexpr double kLongLine = 0.45;
    TextInside found;
    double y = -1, start = -1;
    Span sides;
    const auto end = [&] {
        if (y < 0) return;
        ++found.lines;
        // Compares the start of this line with that of the line before, and keeps it for the next.
        found.listed += AreAtOnePlace(sides.left, std::exchange(start, sides.left));
        found.longLines += sides.Width() > kLongLine * box.Width();
    };
    for (const SheetWord& word : sheet.words) {
        const Rect own = BoxOfWord(word);
        if (!box.Contains(MiddleOf(own))) continue;
        ++found.words;
        found.letters += word.end - word.start;
        found.area += AreaOf(own);
        // Words are taken in the order of the sheet, so a line ends as soon as a word stands at
        // another height.
        if (y >= 0 && std::abs(word.y - y) < word.size / 2) {
            sides = sides.United({word.left, word.right});
            continue;
        }
        end();
        y = word.y;
        sides = {word.left, word.right};
    }
    end();
    return found;
}

bool IsFramedText(const TextInside& text, double area) {
    return text.lines > 2 && 2 * text.longLines >= text.lines && text.area > 0.12 * area;
}

bool HasOtherTextBeside(const PageSheet& sheet, const Rect& box) {
    constexpr double kNear = 1.5;  // of the size of letters
    bool isThere = false;
    for (const SheetWord& word : sheet.words) {
        const Point middle = MiddleOfWord(word);
        if (middle.y < box.y0 || middle.y > box.y1 || box.Contains(middle)) continue;
        isThere = true;
        // The larger of both distances is the one on the side where the word stands. At size 10, a
        // single word 12 points away is enough for false, as 15 are needed.
        if (std::max(word.left - box.x1, box.x0 - word.right) < kNear * word.size) return false;
    }
    return isThere;
}

}  // namespace tavro
