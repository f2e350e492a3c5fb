#include "engine/content/finding/dragged_text.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <utility>

#include "engine/content/finding/text_selection.h"
#include "engine/content/reading/characters.h"
#include "platform/base/characters.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace tavro {

namespace {

constexpr double kFarthest = std::numeric_limits<double>::max();

double WidthBetween(const Rect& line, double x) {
    return std::max({0.0, line.x0 - x, x - line.x1});
}
// How far a height is from a line, below zero on it. In the middle between two lines it is the same for both, however
// close they stand.
double HeightBetween(const Rect& line, double y) {
    return std::max(line.y0 - y, y - line.y1);
}
bool StandAboveEachOther(const Rect& one, const Rect& other) {
    return std::min(one.x1, other.x1) > std::max(one.x0, other.x0);
}

}  // namespace

bool TextBodies::Line::IsBeside(const Line& other) const {
    constexpr double kSameRow = 0.5;  // heights
    return std::abs(Middle() - other.Middle()) <= kSameRow * std::min(box.Height(), other.box.Height());
}

Point TextBodies::Body::Place(Point point) const {
    return {direction.x * point.x + direction.y * point.y, up * (direction.x * point.y - direction.y * point.x)};
}

Rect TextBodies::Body::Place(const TextRun& run, const Rect& box) const {
    const Point p[] = {Place(run.At(box.x0, box.y0)), Place(run.At(box.x1, box.y0)), Place(run.At(box.x0, box.y1)),
                       Place(run.At(box.x1, box.y1))};
    Rect place{p[0].x, p[0].y, p[0].x, p[0].y};
    for (const Point& corner : p) place = place.United({corner.x, corner.y, corner.x, corner.y});
    return place;
}

int32_t TextBodies::BodyOf(const TextRun& run) {
    constexpr double kLeastCosine = 0.9;
    const Point direction = run.scale > 0 ? Point{run.toPage.a / run.scale, run.toPage.b / run.scale} : Point{1, 0};
    const auto known = std::ranges::find_if(bodies_, [&](const Body& body) {
        return body.annotation == run.annotation && body.isWatermark == run.isWatermark &&
               body.direction.x * direction.x + body.direction.y * direction.y >= kLeastCosine;
    });
    if (known == bodies_.end()) {
        // Letters drawn as pictures may stand upside down in their font, and a mirroring matrix sets them upright.
        const bool isMirrored = run.toPage.Determinant() < 0 && !run.font->face->AsType3();
        bodies_.push_back({run.annotation, run.isWatermark, direction, isMirrored ? -1.0 : 1.0, 0, {}});
        return static_cast<int32_t>(bodies_.size()) - 1;
    }
    return static_cast<int32_t>(known - bodies_.begin());
}

TextBodies::TextBodies(const PageText& page, const TextFlow& flow, const TextStretch* within)
    : page_(page), flow_(flow), bodyOfPlace_(flow.places.size(), -1) {
    const TextStretch all = within ? *within : TextStretch{0, flow.places.size()};
    const TextRun* run = nullptr;
    int32_t body = -1;
    size_t start = all.start;
    for (size_t i = all.start; i < all.end; ++i) {
        const TextPlace& place = flow.places[i];
        if (place.run >= 0 && run != &page.Run(place.run)) {
            const TextRun* const before = std::exchange(run, &page.Run(place.run));
            const int32_t next = within && body >= 0 ? body : BodyOf(*run);
            // A large first letter stands beside several lines.
            if (before && (next != body || !ShareBaseline(*before, *run))) {
                AddLine(body, start, i);
                start = i;
            }
            body = next;
        }
        if (place.run >= 0) bodyOfPlace_[i] = body;
        if (flow.text[i] != u'\n' && !place.endsColumn) continue;
        if (body >= 0) AddLine(body, start, i);
        start = i + 1;
    }
    if (body >= 0) AddLine(body, start, all.end);
    for (size_t i = 0; i < bodies_.size(); ++i) {
        const auto weight = [&](const Body& each) {
            return each.annotation || each.isWatermark ? size_t{0} : each.letters;
        };
        if (weight(bodies_[i]) > weight(bodies_[main_])) main_ = i;
    }
    if (within && !bodies_.empty()) {
        bodies_[0].annotation = 0;
        bodies_[0].isWatermark = false;
    } else if (!bodies_.empty()) {
        PartWatermarks();
    }
}

void TextBodies::AddLine(int32_t index, size_t start, size_t end) {
    constexpr double kGoesBack = 0.8;  // of the height of a line
    Body& body = bodies_[static_cast<size_t>(index)];
    const std::vector<RunPart> parts = RunPartsOf(std::span(flow_.places).subspan(start, end - start));
    const bool isBlank = std::all_of(flow_.text.begin() + static_cast<ptrdiff_t>(start),
                                     flow_.text.begin() + static_cast<ptrdiff_t>(end), IsBlank);
    if (parts.empty() || isBlank) return;
    Line line{start, end, {}, 0, 0};
    for (size_t i = start; i < end; ++i) {
        line.leftward += IsRightToLeft(flow_.text[i]) ? 1 : base::IsLetter(flow_.text[i]) ? -1 : 0;
    }
    for (const RunPart& part : parts) {
        const TextRun& run = page_.Run(part.run);
        const Rect box = body.Place(run, BoxOf(run, part));
        line.box = &part == &parts[0] ? box : line.box.United(box);
    }
    if (!body.lines.empty()) {
        const Line& last = body.lines.back();
        const double height = std::max(line.box.Height(), last.box.Height());
        line.column = last.column + (line.Middle() > last.Middle() + kGoesBack * height);
    }
    body.letters += end - start;
    body.lines.push_back(line);
}

// Large letters that lie over or below several lines of the running text.
void TextBodies::PartWatermarks() {
    constexpr double kLarger = 2.5;
    constexpr ptrdiff_t kLeastLines = 2;
    std::vector<Line>& lines = bodies_[main_].lines;
    const auto isUnder = [&](const Line& mark) {
        return std::ranges::count_if(lines, [&](const Line& line) {
                   return kLarger * line.box.Height() < mark.box.Height() &&
                          HeightBetween(mark.box, line.Middle()) < 0 && StandAboveEachOther(mark.box, line.box);
               }) >= kLeastLines;
    };
    std::vector<base::WeightedValue> heights;
    for (const Line& line : lines) heights.push_back({line.box.Height(), static_cast<double>(line.end - line.start)});
    const double usual = base::MedianOf(std::move(heights));
    std::vector<Line> marks;
    for (const Line& line : lines) {
        if (line.box.Height() > kLarger * usual && isUnder(line)) marks.push_back(line);
    }
    for (const Line& mark : marks) {
        std::erase_if(lines, [&](const Line& line) { return line.start == mark.start; });
        Body body{0, true, bodies_[main_].direction, bodies_[main_].up, mark.end - mark.start, {mark}};
        for (size_t i = mark.start; i < mark.end; ++i) {
            if (bodyOfPlace_[i] >= 0) bodyOfPlace_[i] = static_cast<int32_t>(bodies_.size());
        }
        bodies_.push_back(std::move(body));
    }
}

// The body of text that a pointer means. Text that isn't running text is taken where a pointer stays on it.
const TextBodies::Body* TextBodies::BodyUnder(const Point* from, const Point* to) const {
    if (bodies_.empty()) return nullptr;
    const Body& main = bodies_[main_];
    const Point* const known = from ? from : to;
    const auto isOn = [](const Body& body, const Point& one, const Point& other) {
        const Point a = body.Place(one), b = body.Place(other);
        const Rect way = Rect{a.x, a.y, b.x, b.y}.Normalised();
        return std::ranges::any_of(body.lines, [&](const Line& line) {
            const Rect common = line.box.Intersected(way);
            return common.Width() >= 0 && common.Height() >= 0;
        });
    };
    const bool isRunningText = !main.annotation && !main.isWatermark && !main.lines.empty();
    if (known && !(isRunningText && isOn(main, *known, to ? *to : *known))) {
        for (size_t i = bodies_.size(); i-- > 0;) {  // the last one lies on top
            if ((i != main_ || !isRunningText) && isOn(bodies_[i], *known, *known)) return &bodies_[i];
        }
    }
    return isRunningText ? &main : nullptr;
}

// The line at the height of a place. Another column is meant only where the place is in it: above or below what stands
// there. `other` is where the pointer began.
const TextBodies::Line* TextBodies::LineAt(const Body& body, Point place, const Line* other) const {
    constexpr double kReach = 2;  // in heights of a line: how far beside its text a column still goes on
    constexpr double kFar = 4;    // and how far the lines of one tell how wide it is
    constexpr double kElsewhere = 1e6, kInitial = 2;
    const auto height = [&](const Line& line) { return HeightBetween(line.box, place.y); };
    double least = kFarthest;
    for (const Line& line : body.lines) least = std::min(least, height(line));

    // Beside all columns the nearest one counts; on the way from that of the other end to the next it is still the
    // former.
    const auto isOnWayTo = [&](const Line& line) {
        return other && line.column != other->column &&
               ((place.x > other->box.x1 && place.x < line.box.x0) ||
                (place.x < other->box.x0 && place.x > line.box.x1));
    };
    double x = place.x, aside = kFarthest;
    for (const Line& line : body.lines) {
        if (height(line) > std::max(least, 0.0) + kFar * line.box.Height()) continue;
        const double distance = (isOnWayTo(line) ? kElsewhere : 1) * WidthBetween(line.box, place.x);
        if (distance >= aside) continue;
        aside = distance;
        x = std::clamp(place.x, line.box.x0, line.box.x1);
    }
    const Line *above = nullptr, *below = nullptr;
    for (const Line& line : body.lines) {
        if (WidthBetween(line.box, x) > 0) continue;
        const Line*& nearest = line.Middle() > place.y ? above : below;
        if (!nearest || height(line) < height(*nearest)) nearest = &line;
    }
    const Line* const covering = !above || (below && height(*below) < height(*above)) ? below : above;
    if (!covering) return covering;

    const auto isInOtherColumn = [&](const Line& line) {
        return std::ranges::any_of(std::initializer_list<const Line*>{above, below}, [&](const Line* each) {
            if (!each || each->column == line.column || StandAboveEachOther(each->box, line.box)) return false;
            return height(*each) < kReach * each->box.Height() ||
                   (other && other->column == each->column && other->column != line.column);
        });
    };
    // Lines that are set tight overlap: where the mouse is on one, another may be meant that ends just beside it.
    std::vector<const Line*> candidates{covering};
    for (const Line& line : body.lines) {
        const double distance = WidthBetween(line.box, x);
        const double farthest = height(*covering) < 0 ? line.box.Height() : kFarthest;
        if (distance > 0 && distance < farthest && height(line) < height(*covering) && !isInOtherColumn(line))
            candidates.push_back(&line);
    }
    // A large first letter stands beside several lines, and is none of them.
    double lowest = kFarthest;
    for (const Line* line : candidates) {
        if (height(*line) < 0) lowest = std::min(lowest, line->box.Height());
    }
    std::erase_if(candidates, [&](const Line* line) { return line->box.Height() > kInitial * lowest; });
    const Line* const nearest =
        *std::ranges::min_element(candidates, {}, [&](const Line* line) { return height(*line); });
    std::erase_if(candidates, [&](const Line* line) { return !line->IsBeside(*nearest); });
    const auto apart = [&](const Line* line) { return WidthBetween(line->box, place.x); };
    return AnswerOn(body, **std::ranges::min_element(candidates, {}, apart), place.x);
}

// What was typed into a gap of a line or onto its dots is meant there, and just beside it.
const TextBodies::Line* TextBodies::AnswerOn(const Body& body, const Line& line, double x) const {
    constexpr double kWordSpace = 0.2;  // of the height of a line, from its middle
    const auto isDot = [&](size_t i) {
        const char16_t unit = flow_.text[i];
        const auto isRepeated = [&](size_t next) { return next < flow_.text.size() && flow_.text[next] == unit; };
        return (IsDot(unit) || unit == u'_') && (isRepeated(i - 1) || isRepeated(i + 1));
    };
    const auto distance = [&](const Line& each) {
        double least = kFarthest;
        for (size_t i = each.start; i < each.end; ++i) {
            if (flow_.places[i].run >= 0 && !IsBlank(flow_.text[i]) && !isDot(i))
                least = std::min(least, WidthBetween(ExtentOf(body, i), x));
        }
        return least;
    };
    const double height = line.box.Height();
    if (WidthBetween(line.box, x) > 0 || distance(line) <= kWordSpace * height) return &line;
    const Line* answer = &line;
    double nearest = height;
    for (const Line& other : body.lines) {
        if (&other == &line || !StandAboveEachOther(other.box, line.box) || !other.IsBeside(line)) continue;
        const double width = distance(other);
        if (width > nearest) continue;
        nearest = width;
        answer = &other;
    }
    return answer;
}

// Where a letter stands in its line.
Rect TextBodies::ExtentOf(const Body& body, size_t place) const {
    const TextRun& run = page_.Run(flow_.places[place].run);
    const CharExtent extent = CharOffsetInRun(run, static_cast<size_t>(flow_.places[place].unit));
    const auto [left, right] =
        std::minmax({body.Place(run.At(extent.start, 0)).x, body.Place(run.At(extent.end, 0)).x});
    return {left, 0, right, 0};
}

size_t TextBodies::PositionOn(const Body& body, const Line& line, Point place) const {
    double nearest = kFarthest;
    size_t position = line.start;
    for (size_t i = line.start; i < line.end; ++i) {
        if (flow_.places[i].run < 0) continue;
        const Rect letter = ExtentOf(body, i);
        const double distance = WidthBetween(letter, place.x);
        if (distance >= nearest) continue;
        nearest = distance;
        position = (place.x > (letter.x0 + letter.x1) / 2) != flow_.places[i].readsLeft ? i + 1 : i;
    }
    while (position > 0 && position < flow_.text.size() && base::BelongsToLast(flow_.text[position])) ++position;
    return position;
}

size_t TextBodies::PositionAt(Point point) const {
    const Body* const body = BodyUnder(&point, nullptr);
    if (!body) return 0;
    const Point place = body->Place(point);
    return PositionOn(*body, *LineAt(*body, place, nullptr), place);
}

// Whether a line is none of text, but dots or such to write an answer on.
bool TextBodies::IsToWriteOn(const Line& line) const {
    const std::u16string_view text = std::u16string_view(flow_.text).substr(line.start, line.end - line.start);
    return std::ranges::all_of(text, [](char16_t sign) { return IsDot(sign) || sign == u'_' || IsBlank(sign); });
}

// Whether lines fill their columns, or go on with small letters.
bool TextBodies::AreRunningText(std::span<const Line> lines) const {
    constexpr double kFull = 0.7;        // of the longest line
    constexpr double kLong = 10;         // heights; half of that without capitals
    constexpr ptrdiff_t kFew = 3;        // one of so many
    constexpr char16_t kHebrew = 0x590;  // it and the scripts after it have no capitals
    const auto width = [](const Line& line) { return line.box.Width(); };
    const double full = kFull * width(*std::ranges::max_element(lines, {}, width));
    const auto goesOn = [&](const Line& line) {
        const char16_t letter = flow_.text[line.start];
        const bool hasCapitals = letter < kHebrew;
        const double least = (hasCapitals ? kLong : kLong / 2) * line.box.Height();
        return (hasCapitals && base::IsLowerCase(letter)) ||
               (width(line) > std::max(full, least) && !IsToWriteOn(line));
    };
    return kFew * std::ranges::count_if(lines, goesOn) >= std::ssize(lines);
}

// Whether the text doesn't lead from one line to the other, since what was written later is read first: it stands above
// or, in a row, before the other. The next column of a text begins higher, too, but goes on beside the one before.
bool TextBodies::LeadsAway(const Body& body, const Line& one, const Line& other) {
    const auto [first, last] = std::minmax({&one, &other});
    const bool isRow = one.IsBeside(other);
    if (!isRow && last->Middle() < first->Middle()) return false;
    const bool readsLeft = ReadsLeft(body, one, other);
    const auto isBefore = [&](const Line& line, const Line& next) {
        return readsLeft ? line.box.x0 + line.box.x1 > next.box.x0 + next.box.x1
                         : line.box.x0 + line.box.x1 < next.box.x0 + next.box.x1;
    };
    if (isRow) return isBefore(*last, *first);
    double top = -kFarthest, bottom = kFarthest;
    for (const Line& line : body.lines) {
        if (line.column == first->column) top = std::max(top, line.Middle());
        if (line.column == last->column) bottom = std::min(bottom, line.Middle());
    }
    return !isBefore(*first, *last) || StandAboveEachOther(first->box, last->box) || bottom > top;
}

// Whether two lines are cells of one row that isn't written as one: many programs write the labels of a form first, or
// column after column. What is no higher than a cell of several lines is read as a whole, and so is running text.
bool TextBodies::AreInRow(const Body& body, const Line& one, const Line& other) const {
    constexpr double kHighestCell = 4;  // heights
    const auto [first, last] = std::minmax({&one, &other});
    const std::span lines(first, last + 1);
    if (first == last || !one.IsBeside(other) || AreRunningText(lines)) return false;

    // Where a row has two labels, what was written later stands between them.
    const Rect row = first->box.United(last->box);
    const Line* before = nullptr;
    for (const Line& line : body.lines) {
        const bool isBetween = line.box.x0 >= row.x0 && line.box.x1 <= row.x1;
        if (!line.IsBeside(*first) || !(isBetween || (&line > first && &line < last))) continue;
        if (before && LeadsAway(body, *before, line) &&
            (IsToWriteOn(*before) || !StandAboveEachOther(line.box, before->box)))
            return true;
        before = &line;
    }

    // The text goes on above or below it, not with the next cell of the row.
    const auto isInColumn = [&](const Line* line) {
        const auto place = static_cast<size_t>(line - body.lines.data());
        bool hasOthers = false;
        for (const size_t next : {place - 1, place + 1}) {
            if (next >= body.lines.size()) continue;
            if (body.lines[next].IsBeside(*line)) return false;
            hasOthers |= StandAboveEachOther(body.lines[next].box, line->box);
        }
        return hasOthers;
    };
    const auto [lowest, highest] = std::ranges::minmax_element(lines, {}, &Line::Middle);
    return highest->Middle() - lowest->Middle() >= kHighestCell * one.box.Height() && isInColumn(first) &&
           isInColumn(last);
}

// Whether the lines at the heights of these two and between them are read from right to left.
bool TextBodies::ReadsLeft(const Body& body, const Line& one, const Line& other) {
    const auto [low, high] = std::minmax({one.Middle(), other.Middle()});
    int64_t there = 0, all = 0;
    for (const Line& line : body.lines) {
        all += line.leftward;
        if (line.Middle() >= low && line.Middle() <= high) there += line.leftward;
    }
    return (there ? there : all) > 0;  // rows of numbers go as the page does
}

// Some programs write the head and the foot of a page one after the other, and the headings and totals of a table last.
std::optional<TextBodies::Order> TextBodies::LeavesOut(const Body& body, const Line& one, Point from, const Line& other,
                                                       Point to) const {
    const auto [first, last] = std::minmax({&one, &other});
    if (first->Middle() - last->Middle() < first->box.Height()) return {};
    const auto [left, right] = std::minmax({from.x, to.x});
    const double start = first == &one ? from.x : to.x, end = first == &one ? to.x : from.x;
    const bool readsLeft = ReadsLeft(body, one, other);
    const auto standsBetween = [&](const Line& line) {
        if (line.IsBeside(*first)) return readsLeft ? line.box.x0 <= start : line.box.x1 >= start;
        if (line.IsBeside(*last)) return readsLeft ? line.box.x1 >= end : line.box.x0 <= end;
        return line.Middle() < first->Middle() && line.Middle() > last->Middle();
    };
    std::vector<Line> between;
    size_t read = 0, leftOut = 0;
    for (const Line& line : body.lines) {
        const bool isRead = &line >= first && &line <= last, isBetween = standsBetween(line);
        if (isRead && !isBetween) return {};  // it would be lost
        if (!isBetween || line.box.x1 < left || line.box.x0 > right) continue;
        between.push_back(line);
        (isRead ? read : leftOut) += line.end - line.start;
    }
    const bool isTable = !AreRunningText(between);
    if (leftOut > read || (leftOut > 0 && isTable && !StandAboveEachOther(one.box, other.box)))
        return isTable ? Order::InRows : Order::AsRead;
    return {};
}

// What stands between two places.
std::vector<TextStretch> TextBodies::StandingBetween(const Body& body, const Line* first, Point from, const Line* last,
                                                     Point to, Order order) const {
    const bool readsLeft = ReadsLeft(body, *first, *last), isOneRow = first->IsBeside(*last);
    if (isOneRow ? (from.x > to.x) != readsLeft : first->Middle() < last->Middle()) {
        std::swap(first, last);
        std::swap(from, to);
    }
    std::vector<Line> cells;
    for (const Line& line : body.lines) {
        const bool isInFirst = line.IsBeside(*first), isInLast = line.IsBeside(*last);
        const bool isBetween = line.Middle() < first->Middle() && line.Middle() > last->Middle();
        double left = -kFarthest, right = kFarthest;
        if (isInFirst) (readsLeft ? right : left) = from.x;
        if (isInLast) (readsLeft ? left : right) = to.x;
        if (isInFirst || isInLast || isBetween) AddParts(body, line, left, right, cells);
    }
    std::ranges::stable_sort(cells, std::greater(), &Line::Middle);
    for (auto row = cells.begin(), end = row; row != cells.end(); row = end) {
        end = std::find_if(row + 1, cells.end(), [&](const Line& cell) { return !isOneRow && !cell.IsBeside(*row); });
        std::stable_sort(row, end, [&](const Line& cell, const Line& next) {
            return readsLeft ? cell.box.x1 > next.box.x1 : cell.box.x0 < next.box.x0;
        });
    }
    if (order == Order::AsRead) {
        const auto isOf = [](const Line& line, const Line& cell) {
            return cell.start >= line.start && cell.start < line.end;
        };
        std::ranges::sort(cells, {}, [&](const Line& cell) {
            return std::pair(isOf(*last, cell) - isOf(*first, cell), cell.start);  // between both ends
        });
    }
    std::vector<TextStretch> found;
    for (const Line& cell : cells) found.push_back({cell.start, cell.end});
    return found;
}

std::vector<TextStretch> TextBodies::Between(const Point* from, const Point* to) const {
    const Body* const body = BodyUnder(from, to);
    if (!body) return {};
    const auto index = static_cast<int32_t>(body - bodies_.data());
    size_t start = body->lines.front().start, end = body->lines.back().end;
    // An end that lies on a line says which column is meant where the other one is in the white.
    const auto lineOn = [&](const Point* point) -> const Line* {
        const Point place = point ? body->Place(*point) : Point();
        const auto on = std::ranges::find_if(body->lines, [&](const Line& line) { return line.box.Contains(place); });
        return point && on != body->lines.end() ? LineAt(*body, place, nullptr) : nullptr;
    };
    const Line *first = lineOn(from), *last = lineOn(to);
    if (from) {
        const Point place = body->Place(*from);
        if (!first) first = LineAt(*body, place, last);
        start = PositionOn(*body, *first, place);
    }
    if (to) {
        const Point place = body->Place(*to);
        if (!last) last = LineAt(*body, place, first);
        end = PositionOn(*body, *last, place);
    }
    // Some programs write upright text letter by letter.
    constexpr double kWidestLetter = 1.5;  // heights
    const auto isUpright = [&](const Line& line) {
        return IsIdeographic(flow_.text[line.start]) && line.box.Width() < kWidestLetter * line.box.Height();
    };
    if (from && to && !(isUpright(*first) && isUpright(*last))) {
        const Point one = body->Place(*from), other = body->Place(*to);
        const std::optional<Order> order = LeadsAway(*body, *first, *last) || AreInRow(*body, *first, *last)
                                               ? Order::InRows
                                               : LeavesOut(*body, *first, one, *last, other);
        if (order) return StandingBetween(*body, first, one, last, other, *order);
    }
    if (start > end) std::swap(start, end);

    // A blank goes with the text before it.
    std::vector<TextStretch> pieces;
    bool isOther = true;
    for (size_t i = start; i < end; ++i) {
        if (flow_.places[i].run >= 0) {
            const bool wasOther = std::exchange(isOther, bodyOfPlace_[i] != index);
            if (wasOther && !isOther) pieces.push_back({i, i});
        }
        if (!isOther) pieces.back().end = i + 1;
    }
    const auto isAddedBlank = [&](size_t i) { return flow_.places[i].run < 0; };
    while (isOther && !pieces.empty() && isAddedBlank(pieces.back().end - 1)) --pieces.back().end;
    return pieces;
}

// Adds the parts of a line whose letters stand between two places.
void TextBodies::AddParts(const Body& body, const Line& line, double left, double right,
                          std::vector<Line>& parts) const {
    bool isPart = false, goesOn = false;
    for (size_t i = line.start; i < line.end; ++i) {
        if (flow_.places[i].run < 0) continue;
        const auto [run, unit, readsLeft, endsColumn] = flow_.places[i];
        const Rect letter = body.Place(page_.Run(run), BoxOf(page_.Run(run), {run, unit, unit + 1}));
        const double middle = (letter.x0 + letter.x1) / 2;
        if (!base::BelongsToLast(flow_.text[i])) isPart = middle >= left && middle <= right;
        if (isPart && !IsBlank(flow_.text[i])) {
            if (!goesOn) parts.push_back({i, i, letter, line.column, 0});
            parts.back().end = i + 1;
            parts.back().box = parts.back().box.United(letter);
        }
        goesOn = isPart && (goesOn || !IsBlank(flow_.text[i]));
    }
}

// A sign that rises high above its line makes the mark as high, and the lines around it aren't meant.
std::vector<TextStretch> TextBodies::PiecesUnder(const Body& body, const Rect& mark) const {
    constexpr double kMostOfMark = 0.6;
    std::vector<Line> pieces;
    for (const Line& line : body.lines) {
        if (std::min(line.box.y1, mark.y1) > std::max(line.box.y0, mark.y0))
            AddParts(body, line, mark.x0, mark.x1, pieces);
    }
    const auto runOf = [&](const Line& piece) -> const TextRun& { return page_.Run(flow_.places[piece.start].run); };
    const auto middleIsIn = [&](const Line& piece) { return piece.Middle() >= mark.y0 && piece.Middle() <= mark.y1; };
    // What only touches it is another line.
    std::erase_if(pieces, [&](const Line& piece) {
        const double middle = (mark.y0 + mark.y1) / 2;
        return !middleIsIn(piece) && (middle < piece.box.y0 || middle > piece.box.y1);
    });
    // The cells of a row may be written in any order.
    const auto isOfRow = [&](const Line& piece) {
        return piece.IsBeside(pieces[0]) && !flow_.places[piece.start].readsLeft;
    };
    if (std::ranges::all_of(pieces, isOfRow))
        std::ranges::stable_sort(pieces, {}, [](const Line& piece) { return piece.box.x0; });
    const auto likeness = [&](const Line& piece) {
        return piece.box.Intersected(mark).Height() / piece.box.United(mark).Height();
    };
    const auto own = std::ranges::max_element(pieces, {}, likeness);
    if (own == pieces.end()) return {};
    const TextRun& run = runOf(*own);
    std::vector<TextStretch> found;
    if (own->box.Height() < kMostOfMark * mark.Height()) {
        for (const Line& piece : pieces) {
            if (middleIsIn(piece)) found.push_back({piece.start, piece.end});
        }
        return found;
    }
    // With the exponents and fractions that stand among its letters.
    TextStretch all{own->start, own->end};
    for (const Line& piece : pieces) {
        if (ShareBaseline(run, runOf(piece))) all = {std::min(all.start, piece.start), std::max(all.end, piece.end)};
    }
    for (const Line& piece : pieces) {
        const bool isAmong = piece.start >= all.start && piece.end <= all.end;
        if (isAmong && (ShareBaseline(run, runOf(piece)) || middleIsIn(piece)))
            found.push_back({piece.start, piece.end});
    }
    return found;
}

std::vector<TextStretch> TextBodies::Under(std::span<const Point> corners) const {
    const auto piecesOf = [&](const Body& body) {
        const Point first = body.Place(corners.front());
        Rect mark{first.x, first.y, first.x, first.y};
        for (const Point& corner : corners) {
            const Point place = body.Place(corner);
            mark = mark.United({place.x, place.y, place.x, place.y});
        }
        return PiecesUnder(body, mark);
    };
    if (bodies_.empty() || corners.empty()) return {};
    std::vector<TextStretch> pieces = piecesOf(bodies_[main_]);
    for (size_t i = bodies_.size(); pieces.empty() && i-- > 0;) pieces = piecesOf(bodies_[i]);
    return pieces;
}

}  // namespace tavro
