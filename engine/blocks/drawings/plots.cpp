#include "engine/blocks/drawings/plots.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <iterator>

#include "engine/blocks/drawings/drawing_groups.h"
#include "engine/blocks/drawings/touching_shapes.h"
#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/table_rules.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr size_t kLeastTicks = 3;

// What is drawn and written on a page.
struct Marks {
    std::vector<Rect> rules, areas, labels;
};

// Cells have words in them, and bars have none, or numbers.
bool HasLetters(const PageSheet& sheet, const Rect& area) {
    return std::ranges::any_of(WordsIn(sheet, area), [&](const SheetWord& word) {
        return std::ranges::any_of(TextOfWord(sheet, word), base::IsLetter);
    });
}

// Some programs draw the minus of a number.
void TakeMinusSigns(const std::vector<Rect>& rules, std::vector<Rect>& labels) {
    for (const Rect& rule : rules) {
        for (Rect& label : labels) {
            if (AreAtOnePlace(rule.x1, label.x0) && rule.y0 > label.y0 && rule.y1 < label.y1)
                label.x0 = std::min(label.x0, rule.x0);
        }
    }
}

// Areas that stand on one line, those that touch each other as one, from the left.
std::vector<Rect> BarsOf(std::vector<Rect> areas) {
    std::ranges::sort(areas, {}, &Rect::x0);
    std::vector<Rect> bars;
    for (const Rect& area : areas) {
        const auto touches = [&](const Rect& one) {
            return AreAtOnePlace(one.y1, area.y1) && area.x0 < one.x1 + kAtOnePlace;
        };
        Rect& bar = AlikeOrNew(bars, touches, area);
        bar = bar.United(area);
    }
    return bars;
}

// A level line with ticks on it, or bars, and the labels below these.
struct Axis {
    Rect line, whole = line;
    size_t ticks = 0, namedTicks = 0, names = 0;
};

class AxisFinder {
  public:
    explicit AxisFinder(const Marks& marks) : marks_(marks), bars_(BarsOf(marks.areas)) {
        constexpr double kShortest = 1.5, kLongest = 10;
        std::ranges::copy_if(marks.rules, std::back_inserter(ticks_), [=](const Rect& rule) {
            return rule.Height() > std::max(kShortest, 2 * rule.Width()) && rule.Height() < kLongest;
        });
    }

    std::vector<Axis> Find() const {
        constexpr double kLeastSide = 40, kWidestGap = 0.8;  // the last one of a bar: others stand in another chart
        std::vector<Rect> lines;
        for (const Rect& bar : bars_) {
            const auto isBelow = [&](const Rect& one) {
                return AreAtOnePlace(one.y1, bar.y1) && bar.x0 - one.x1 < kWidestGap * bar.Width();
            };
            Rect& line = AlikeOrNew(lines, isBelow, {bar.x0, bar.y1, bar.x1, bar.y1});
            line.x1 = std::max(line.x1, bar.x1);
        }
        lines.insert(lines.end(), marks_.rules.begin(), marks_.rules.end());
        std::vector<Axis> axes;
        for (const Rect& line : lines) {
            if (!IsLevel(line) || line.Width() < kLeastSide) continue;
            const Axis axis = AxisAt(line);
            if (std::max(axis.names, axis.ticks) >= kLeastTicks) axes.push_back(axis);
        }
        return axes;
    }

  private:
    Axis AxisAt(const Rect& line) const {
        Axis axis{line};
        std::vector<double> places, named;
        const auto take = [&](const Rect& mark) {
            const double x = MiddleOf(mark).x;
            if (x < line.x0 - kAtOnePlace || x > line.x1 + kAtOnePlace) return;
            AddPlace(x, places);
            const auto label =
                std::ranges::find_if(marks_.labels, [&](const Rect& one) { return IsBelow(one, mark, line); });
            if (label == marks_.labels.end()) return;
            AddPlace(x, named);
            axis.whole = axis.whole.United(mark).United(*label);
        };
        const double y = MiddleOf(line).y;
        for (const Rect& tick : ticks_) {
            if (AreAtOnePlace(tick.y0, y) || AreAtOnePlace(tick.y1, y)) take(tick);
        }
        axis.ticks = places.size();
        axis.namedTicks = named.size();
        for (const Rect& bar : bars_) {
            if (AreAtOnePlace(bar.y1, y)) take(bar);
        }
        axis.names = named.size();
        return axis;
    }
    static void AddPlace(double x, std::vector<double>& places) {
        if (CountAt(places, x) == 0) places.push_back(x);
    }
    static bool IsBelow(const Rect& label, const Rect& mark, const Rect& line) {
        constexpr double kAside = 3, kFarthest = 26, kHighest = 120;  // lines of a text beside it are longer
        return std::abs(MiddleOf(label).x - MiddleOf(mark).x) < kAside && label.y0 > mark.y1 - kAtOnePlace &&
               label.y0 < line.y1 + kFarthest && label.Height() < kHighest;
    }

    const Marks& marks_;
    const std::vector<Rect> bars_;
    std::vector<Rect> ticks_;
};

// Where the labels of an axis stand. The page is turned to the left by as many quarters, so that they are below it.
enum class Side { Below, Left, Above, Right };

std::vector<Axis> FindAxes(Marks marks, Side side) {
    const int turns = static_cast<int>(side);
    const auto turn = [](Rect& box, int times) {
        for (int i = 0; i < times; ++i) box = {box.y0, -box.x1, box.y1, -box.x0};
    };
    for (std::vector<Rect>* boxes : {&marks.rules, &marks.areas, &marks.labels}) {
        for (Rect& box : *boxes) turn(box, turns);
    }
    std::vector<Axis> axes = AxisFinder(marks).Find();
    for (Axis& axis : axes) {
        turn(axis.line, 4 - turns);
        turn(axis.whole, 4 - turns);
    }
    return axes;
}

// Whether two axes begin at one place, or a little aside. One of them has ticks that lead to something.
bool AreOfPlot(const Axis& level, const Axis& upright) {
    constexpr double kFarthest = 0.34;  // of their length
    const double aside = level.line.x0 - upright.line.x0, below = level.line.y0 - upright.line.y1;
    return std::max(level.namedTicks, upright.namedTicks) >= kLeastTicks && aside > -kTouch &&
           aside < kFarthest * level.line.Width() && below > -kTouch && below < kFarthest * upright.line.Height();
}

// The highest bar may reach beyond the last number.
Rect WithBars(Rect plot, const std::vector<Rect>& bars) {
    for (const Rect& bar : bars) {
        if (bar.x0 > plot.x0 && bar.y1 < plot.y1 && Overlap(plot, bar, -kTouch)) plot = plot.United(bar);
    }
    return plot;
}

// The title of an axis has one middle with that. The caption of a figure has it with all of the chart.
Rect WithTitle(Rect plot, const Rect& axis, const std::vector<Rect>& labels) {
    constexpr double kFarthest = 20;
    const double middle = MiddleOf(axis).x;
    if (AreAtOnePlace(middle, MiddleOf(plot).x)) return plot;
    const auto title = std::ranges::find_if(labels, [&](const Rect& label) {
        return AreAtOnePlace(MiddleOf(label).x, middle) && label.Width() < axis.Width() &&
               label.y0 > plot.y1 - kAtOnePlace && label.y0 < plot.y1 + kFarthest;
    });
    return title == labels.end() ? plot : plot.United(*title);
}

// Framed legends that stand beside a plot: they have the marks of its lines and bars in them.
void TakeLegends(const std::vector<Rect>& frames, const Marks& marks, std::vector<DrawnGroup>& plots) {
    constexpr double kNear = 16, kWidestMark = 30;
    for (const Rect& frame : frames) {
        const auto isInside = [&](const Rect& mark) {
            return mark.Width() < kWidestMark && IsWithin(mark, Around(frame, -1));
        };
        if (std::ranges::none_of(marks.rules, isInside) && std::ranges::none_of(marks.areas, isInside)) continue;
        for (DrawnGroup& plot : plots) {
            if (frame.Width() < plot.box.Width() && 2 * frame.Height() < plot.box.Height() &&
                Overlap(frame, plot.box, kNear))
                plot.box = plot.box.United(frame);
        }
    }
}

Marks MarksOf(const PageSheet& sheet, const std::vector<Rect>& dots, const std::vector<Rect>& turned,
              const std::vector<Rect>& frames) {
    constexpr double kWidestGap = 0.6, kNoWidth = 0.1;  // of the size of letters, and points
    Marks marks{sheet.rules, {}, LinesOfText(sheet, nullptr, kWidestGap)};
    for (Rect& label : marks.labels) {
        if (label.Width() < kNoWidth) label.x0 -= label.Height();  // a digit by itself that runs up
    }
    TakeMinusSigns(sheet.rules, marks.labels);
    marks.rules.insert(marks.rules.end(), dots.begin(), dots.end());
    marks.labels.insert(marks.labels.end(), turned.begin(), turned.end());
    for (const SheetArea& area : sheet.areas) {
        if (area.color != kWhite && !HasLetters(sheet, area.box)) marks.areas.push_back(area.box);
    }
    // Of a white bar there is but the frame.
    std::ranges::copy_if(frames, std::back_inserter(marks.areas),
                         [&](const Rect& frame) { return !HasWords(sheet, frame); });
    return marks;
}

}  // namespace

std::vector<Rect> FindPlots(const PageSheet& sheet, const std::vector<Rect>& dots, const std::vector<Rect>& turned) {
    if (sheet.rules.size() + dots.size() + sheet.areas.size() > kMostCompared) return {};
    const std::vector<Rect> frames = FindClosedBoxes(sheet);
    const Marks marks = MarksOf(sheet, dots, turned, frames);
    const std::vector<Axis> levels = FindAxes(marks, Side::Below);
    if (levels.empty()) return {};
    std::vector<DrawnGroup> plots;
    for (const Axis& upright : FindAxes(marks, Side::Left)) {
        for (const Axis& level : levels) {
            if (!AreOfPlot(level, upright)) continue;
            const Rect plot = WithTitle(level.whole.United(upright.whole), level.line, marks.labels);
            plots.push_back({Around(WithBars(plot, marks.areas), kAtOnePlace), 0, 1});
        }
    }
    if (plots.empty()) return {};
    for (const Side side : {Side::Above, Side::Right}) {
        for (const Axis& axis : FindAxes(marks, side)) {
            for (DrawnGroup& plot : plots) {
                if (axis.namedTicks >= kLeastTicks && Overlap(plot.box, axis.line))
                    plot.box = plot.box.United(axis.whole);
            }
        }
    }
    TakeLegends(frames, marks, plots);
    MergeOverlapping(plots);
    std::vector<Rect> boxes;
    std::ranges::transform(plots, std::back_inserter(boxes), &DrawnGroup::box);
    return boxes;
}

}  // namespace tavro
