/*
 * Follows the operators of a page in the order of painting and sorts the ink they leave into
 * rules, dots, areas, shapes, frames, boxes to tick and images. Operation gathers a path point by
 * point. A painting operator then cuts rings and holes out of it, hands it to Paint, narrows the
 * clip by it and drops it. Areas, shapes and images also go on a pile, covers_, from which ColorAt
 * tells what color lies at a point, so that ink in the color of its ground can be left out. Clip,
 * marks and pile carry over from one call to the next, so calls must come in painting order, with
 * BeginForm and EndForm in pairs.
 */
#include "engine/content/reading/page_ink.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <ranges>
#include <tuple>
#include <utility>

#include "engine/image/color/color_space.h"

namespace tavro {
namespace {

constexpr double kThickestRule = 3, kShortestRule = 4, kLevel = 0.4;
constexpr double kThickestLong = 8, kLong = 30;  // of a line over the page, which is so many times as long
constexpr double kThickestBar = 5.5;             // likewise of a filled one: text may stand on what is thicker
constexpr double kThickestFrame = 0.05;          // of what it is around
constexpr double kLeaning = 0.004;               // of the length of a line that is drawn by hand
// The turn of a part follows the control points of a curve, not the curve. With these at the usual
// 0.55 of the radius, a corner as round as the whole height loses 0.45 * 0.45 / 2, about 0.1 of
// the squared height, and still passes.
constexpr double kMostCut = 0.11;                // off one by round corners, of the square of its height
constexpr size_t kMostMarks = 200'000;
constexpr uint32_t kWhite = 0xFFFFFF;

// Up to 3 thick, any length will do. Beyond that the length decides: with a limit of 5.5, a bar 5
// thick must be longer than 150.
bool IsRule(double thickness, double length, double thickest) {
    return thickness <= kThickestRule || (thickness <= thickest && length > kLong * thickness);
}

bool IsPattern(const TextGState& state) {
    return state.fillSpace && state.fillSpace->GetKind() == ColorSpace::Kind::Pattern;
}

Rect Grown(const Rect& box, double by) {
    return {box.x0 - by, box.y0 - by, box.x1 + by, box.y1 + by};
}

Point MiddleOf(const Rect& box) {
    return {(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2};
}

}  // namespace

// May be flatter than it is narrow: 12 wide and 7 high passes, as 7 is more than half of 12, but 7
// wide and 12 high fails, as 7 is less than 0.7 of 12.
bool IsBoxToTick(const Rect& box) {
    constexpr double kSmallest = 5, kLargest = 18, kFlattest = 0.5, kNarrowest = 0.7;
    const auto [least, most] = std::minmax({box.Width(), box.Height()});
    return least > kSmallest && most < kLargest && box.Height() > kFlattest * box.Width() &&
           box.Width() > kNarrowest * box.Height();
}

void PageInk::AddPart(Point start) {
    path_.push_back({.box = {start.x, start.y, start.x, start.y}, .points = 1});
    start_ = at_ = start;
}

// Takes a step from at_ to the point and notes what Paint asks later: how far the part reaches,
// whether it is bent, its longest steps and its corners. Without a part to add to, the point
// begins one.
void PageInk::AddPoint(Point point, bool isOfCurve) {
    if (path_.empty()) return AddPart(point);
    Part& part = path_.back();
    // Back at its first corner, a polygon is closed once more.
    constexpr int32_t kCorners = 4;
    // For a rectangle with all four sides drawn, the step back to the start makes 5 points. The
    // closing that follows then goes from the start to itself and ends up here, without another
    // corner.
    if (part.points > kCorners && point.x == at_.x && point.y == at_.y) {
        part.isPolygon = true;
        return;
    }
    // Steps along a slope, or back and forth between corners that no rectangle has.
    const double x = std::abs(point.x - at_.x), y = std::abs(point.y - at_.y);
    // The slope allowed grows with the length: a step 500 long may lean by 2, while one of 100 or
    // less may lean by 0.4.
    if (std::min(x, y) > std::max(kLevel, kLeaning * std::max(x, y))) part.isBent = true;
    if (!isOfCurve && x < kLevel) part.upright = std::max(part.upright, y);
    if (!isOfCurve && std::min(x, y) >= kLevel) part.slanted = std::max(part.slanted, y);
    part.box = part.box.United({point.x, point.y, point.x, point.y});
    // Sums the cross products seen from the start, which gives twice the area with a sign for the
    // direction. A 10 by 4 rectangle drawn from a corner adds 0, 40, 40 and 0, and 80 / 2 is its
    // area.
    part.turn += (at_.x - start_.x) * (point.y - start_.y) - (at_.y - start_.y) * (point.x - start_.x);
    // Only where it turns there is a corner. Some programs begin a rectangle in the middle of a side.
    const bool isLevel = x > y, isBack = part.points > kCorners && point.x == start_.x && point.y == start_.y;
    if (part.points == 1) part.beganLevel = isLevel;
    // Begun in the middle of a side, a rectangle has its start and four corners, 5 points. The
    // last step returns along the side of the first one, so it adds none, and the part stays
    // within what Paint takes for a rectangle.
    if (!isBack || isLevel != part.beganLevel) ++part.points;
    at_ = point;
}

// Keeps only what the clip shows, and adds it to the ink of the current mark unless it is a rule.
void PageInk::AddBox(std::vector<Rect>& to, const Rect& box) {
    const Rect seen = box.Intersected(clip_);
    // A box without width or height stays, as a line may have none. Put as a negation, the test
    // also drops a box with NaN in it, for which no comparison holds.
    if (!(seen.x1 >= seen.x0 && seen.y1 >= seen.y0) || to.size() >= kMostMarks) return;
    to.push_back(seen);
    const int32_t mark = marks_.empty() ? -1 : marks_.back();
    if (mark < 0 || &to == &rules) return;
    // Boxes that follow each other under the same mark share one entry that grows around them.
    // After ink of another mark, a new entry begins.
    if (inkMarks.empty() || inkMarks.back().second != mark) {
        inkMarks.emplace_back(seen, mark);
    } else {
        inkMarks.back().first = inkMarks.back().first.United(seen);
    }
}

// Cut to the page and not to clip_, which belongs to the contents. The list covers is not the pile
// covers_, so annotations change nothing in what ColorAt tells.
void PageInk::AddAnnotations(const std::vector<Rect>& shown, const std::vector<Rect>& filled,
                             const std::vector<Rect>& strokes, const std::vector<Rect>& frames) {
    const auto add = [&](const std::vector<Rect>& marks, std::vector<Rect>& to) {
        for (const Rect& box : marks) {
            const Rect seen = box.Intersected(page_);
            if (seen.x1 >= seen.x0 && seen.y1 >= seen.y0) to.push_back(seen);
        }
    };
    add(shown, drawings);
    add(filled, covers);
    add(strokes, handwriting);
    add(frames, fields);
}

// A rule does not go on the pile: ColorAt goes on telling the ground it is drawn on, and ReadTexts
// looks through the rules by itself.
void PageInk::AddRule(const Rect& box, uint32_t ink, double opacity) {
    constexpr uint32_t kNearlyBlack = 0x30;
    AddBox(rules, box);
    const uint32_t color = Blended(box, ink, opacity);
    // The brightest channel decides: 0x2F2F2F is black enough, 0x300000 is a color.
    const bool isBlack = std::max({color >> 16 & 0xFF, color >> 8 & 0xFF, color & 0xFF}) < kNearlyBlack;
    if (!isBlack && coloredRules.size() < kMostMarks) coloredRules.push_back({box.Intersected(clip_), color});
}

// For what has no single color, such as a picture: on the pile it stands as -1, unknown.
void PageInk::AddCover(std::vector<Rect>& to, const Rect& box) {
    AddBox(to, box);
    LayOver(box.Intersected(clip_), -1);
}

void PageInk::AddArea(const Rect& box, uint32_t ink, double opacity, bool isPattern) {
    const Rect seen = box.Intersected(clip_);
    if (seen.IsEmpty() || areas.size() >= kMostMarks) return;
    constexpr double kSheer = 0.5;
    // Must be blended before it is laid over, or the area would be mixed with itself.
    const uint32_t color = Blended(seen, ink, opacity);
    areas.push_back({seen, color, opacity < kSheer, isPattern});
    // If the area lets the ground through, its color holds throughout only where the ground has
    // one color. Otherwise it is unknown.
    LayOver(seen, opacity >= 1 || LiesOnOneColor(seen) ? static_cast<int64_t>(color) : -1);
}

void PageInk::LayOver(const Rect& box, int64_t color) {
    if (covers_.size() < kMostMarks) covers_.push_back({box, color});
}

// The last clip noted at or before the run. With clips at 10 and 40, a run at 25 gets the first,
// one at 40 the second, and one at 5 none. The search needs textClips_ in rising order. The
// pointer holds only until another clip is added.
const PageInk::TextClip* PageInk::ClipAt(const TextRun& run) const {
    const auto next = std::ranges::upper_bound(textClips_, run.OpSeq, {}, &TextClip::place);
    return next == textClips_.begin() || run.annotation > 0 ? nullptr : &*std::prev(next);
}

const Rect& PageInk::ClipOf(const TextRun& run) const {
    const TextClip* const clip = ClipAt(run);
    return clip ? clip->box : page_;
}

double PageInk::OpacityOf(const TextRun& run) const {
    const TextClip* const clip = ClipAt(run);
    return clip ? clip->opacity : 1;
}

// As what machines are to find. Hollow letters have outlines, thick lines are no areas, and a sign may hold a number.
void PageInk::ReadTexts(std::span<const TextRun> runs) {
    // Texts are unseen only if every run with glyphs is white, has no outline, and lies on white
    // with no rule or earlier letters behind its middle. The runs must not be empty, as the first
    // one gives the place.
    constexpr double kHigh = 0.7;
    constexpr size_t kMostLetters = 2000;  // the last ones tell
    bool isSeen = false;
    for (const TextRun& run : runs) {
        if (run.glyphs.empty()) continue;
        const Rect box = run.toPage.Apply(Rect{0, 0, run.glyphs.back().end, kHigh * run.fontSize});
        const auto isBelow = [&](const Rect& ink) { return ink.Contains(MiddleOf(box)); };
        // Letters of earlier runs in the same call count as a ground too, since each run is added
        // to letters_ before the next is looked at.
        isSeen |= run.color != kWhite || run.isOutlined || IsSeen(box, kWhite) || std::ranges::any_of(rules, isBelow) ||
                  std::ranges::any_of(letters_ | std::views::reverse | std::views::take(kMostLetters), isBelow);
        if (run.color != kWhite && !run.isInvisible) letters_.push_back(box);
    }
    if (!isSeen) unseenTexts.push_back(runs[0].OpSeq);
}

void PageInk::FollowMarks(const PsrOp& op, std::span<const TextRun> runs) {
    const int32_t mark = marks_.empty() ? -1 : marks_.back();
    if (op.op == PsrOperator::BeginMarked || op.op == PsrOperator::BeginMarkedProperties) {
        // Those of a form count by themselves.
        marks_.push_back(op.mcid >= 0 && forms_.empty() ? op.mcid : mark);
    } else if (op.op == PsrOperator::EndMarked && !marks_.empty()) {
        marks_.pop_back();
    }
    if (mark >= 0 && !runs.empty()) textMarks.push_back({runs[0].OpSeq, mark});
}

// Looks from the top of the pile down. Bare paper is white, while -1 means unknown: either the
// topmost cover has no single color, or 2000 covers were passed and more remain.
int64_t PageInk::ColorAt(Point point) const {
    constexpr size_t kMostCovers = 2000;  // the last ones tell, but on maps
    size_t left = kMostCovers;
    for (auto cover = covers_.rbegin(); cover != covers_.rend(); ++cover) {
        if (left-- == 0) return -1;
        if (cover->box.Contains(point)) return cover->color;
    }
    return kWhite;
}

// Mixes each channel with the ground under the middle of the box, taking an unknown ground for
// white. Black at 0.5 on white gives 127.5 in each channel, rounded to 0x80.
uint32_t PageInk::Blended(const Rect& box, uint32_t ink, double opacity) const {
    if (opacity >= 1) return ink;
    const int64_t known = ColorAt(MiddleOf(box));
    const uint32_t below = known < 0 ? kWhite : static_cast<uint32_t>(known);
    uint32_t color = 0;
    for (const int shift : {0, 8, 16}) {
        const double own = ink >> shift & 0xFF, other = below >> shift & 0xFF;
        color |= static_cast<uint32_t>(std::lround(other + opacity * (own - other))) << shift;
    }
    return color;
}

bool PageInk::LiesOnOneColor(const Rect& box) const {
    const int64_t below = ColorAt(MiddleOf(box));
    return below >= 0 && !IsSeen(box, static_cast<uint32_t>(below));
}

// Tries the middle of the box and of its four sides. An unknown ground counts as different: the
// color widens to 64 bits in the comparison, so none equals -1.
bool PageInk::IsSeen(const Rect& box, uint32_t color) const {
    const auto [x, y] = MiddleOf(box);
    const Point places[] = {{x, y}, {box.x0, y}, {box.x1, y}, {x, box.y0}, {x, box.y1}};
    return std::ranges::any_of(places, [&](Point place) { return ColorAt(place) != color; });
}

// Replaces two rectangles, one inside the other, by the four sides of the ring between them, so
// that Paint can find rules in a frame that is filled. Without the even-odd rule, only opposite
// directions leave the inside empty.
void PageInk::CutRings(bool isEvenOdd) {
    std::vector<Part> cut;
    for (const Part& part : path_) {
        const Part other = cut.empty() ? Part{} : cut.back();
        const Rect outer = other.box.United(part.box), inner = other.box.Intersected(part.box);
        // Some programs write the inner one first. The sides of a ring have no turn, and are in no other ring.
        const bool isRing = part.IsPlain() && other.IsPlain() &&
                            (outer == other.box || (outer == part.box && other.turn != 0)) &&
                            (isEvenOdd || (other.turn > 0) != (part.turn > 0));
        if (!isRing) {
            cut.push_back(part);
            continue;
        }
        // Of 0 to 10 with 1 to 9 inside, four bars remain, each 1 thick and 10 long, which overlap
        // at the corners. Where the inner one touches the outer, that side is empty and falls
        // away.
        cut.pop_back();
        for (const Rect& side :
             {Rect{outer.x0, outer.y0, outer.x1, inner.y0}, Rect{outer.x0, inner.y1, outer.x1, outer.y1},
              Rect{outer.x0, outer.y0, inner.x0, outer.y1}, Rect{inner.x1, outer.y0, outer.x1, outer.y1}}) {
            if (!side.IsEmpty()) cut.push_back({.box = side, .isRectangle = true, .points = 4});
        }
    }
    path_ = std::move(cut);
}

// Takes from a single filled part what the hole in the clip hides. Several parts are left as they
// are.
void PageInk::CutHole(bool isSoft) {
    if (path_.size() != 1) return;
    const Rect &whole = path_[0].box, hidden = whole.Intersected(clipHole_);
    // Browsers leave a hole in an underline around the tail of a "g".
    if (hidden.IsEmpty() || std::min(whole.Width(), whole.Height()) < kThickestRule) return;
    if (isSoft || hidden == whole) {
        path_.clear();
    } else if (path_[0].IsPlain()) {
        // The hole is added as an inner rectangle. It has no turn to compare, so the even-odd rule
        // is asked for.
        path_.push_back({.box = hidden, .isRectangle = true, .points = 4});
        CutRings(true);
    }
}

// Ink that nobody sees is none.
void PageInk::Paint(const TextGState& state, bool fills, bool strokes) {
    // Each part ends up as a rule or dot, as a shape, as the area of a thick stroke, or as a frame
    // and a filling, tried in this order. The tests for shapes rely on thin straight parts being
    // gone by then.
    if (isHidden_) return;
    // A line of width 0 is still drawn, as thin as can be, so it counts as 0.1.
    const double width = strokes ? std::max(state.lineWidth * state.ctm.MeanScale(), 0.1) : 0;
    for (const Part& part : path_) {
        constexpr int32_t kMostCorners = 5;
        const Rect seen = part.box.Intersected(clip_);
        const bool isFilled = fills && state.fillOpacity > 0 && (IsPattern(state) || IsSeen(seen, state.fillColor));
        // An outline in the color of the ground still shows against a filling of another color.
        const bool isStroked = strokes && state.strokeOpacity > 0 &&
                               (IsSeen(seen, state.strokeColor) || (isFilled && state.strokeColor != state.fillColor));
        if (!isFilled && !isStroked) continue;
        const double thickness = std::min(part.box.Width(), part.box.Height());
        const double length = std::max(part.box.Width(), part.box.Height());
        // A small "E" has but straight sides. Lines of tables may have slanted ends.
        constexpr int32_t kMostCornersOfLine = 6;
        constexpr double kThickestLine = 0.25;
        const bool isLetter =
            isFilled && !isStroked && part.points > kMostCornersOfLine && thickness > kThickestLine * length;
        // What the corners lack of the full box. For a bar of thickness t with two points half as
        // high, each end lacks t * t / 4, together 0.5 of the square, just under the 0.55 allowed
        // below.
        const double cut = part.box.Width() * part.box.Height() - std::abs(part.turn) / 2;
        // Some programs let a line end in points, which are half as high as it is thick.
        constexpr double kMostPoints = 0.55;
        const bool isPointed = part.points >= kMostCornersOfLine && part.points <= kMostCornersOfLine + 1 &&
                               thickness < kThickestLine * length && cut < kMostPoints * thickness * thickness;
        if ((!part.isBent || isPointed) && !isLetter && IsRule(thickness, length, kThickestBar) &&
            IsRule(width, length, kThickestLong) && part.points > 1) {
            // A short filled mark, such as a square of 1 by 1, is a dot. A short stroke without a
            // filling remains a rule.
            if (length >= kShortestRule || !isFilled)
                AddRule(Grown(part.box, width / 2), isStroked ? state.strokeColor : state.fillColor,
                        isStroked ? state.strokeOpacity : state.fillOpacity);
            else if (const Rect dot = Grown(part.box, width / 2).Intersected(clip_);
                     !dot.IsEmpty() && dots.size() < kMostMarks)
                dots.push_back(dot);
            continue;
        }
        // The first and the last cell of a heading row may have two round corners.
        const bool isHeading = part.isBent && !isStroked && state.fillOpacity == 1 && path_.size() == 1 &&
                               part.upright > part.box.Height() - kLevel && thickness > kThickestBar &&
                               cut < kMostCut * thickness * thickness;
        if (!isHeading && (part.isBent || part.points > kMostCorners)) {
            // A sheer filling without an outline is kept apart with its color. The others go to
            // AddShape, where one with an outline of another color counts as hollow.
            if (!isStroked && state.fillOpacity < 1 && sheerShapes.size() < kMostMarks) {
                sheerShapes.push_back({seen, state.fillColor});
            } else {
                AddShape(part, width, isFilled && !(isStroked && state.strokeColor != state.fillColor));
            }
            LayOver(seen, -1);
            continue;
        }
        // A line that is so thick is an area. A point by itself is none, and some typesetters draw the upright lines of
        // a table as strokes across them.
        if (isStroked && width > thickness && part.points > 1) {
            constexpr double kHair = 1;
            if (length < kHair) continue;
            // Grows only across the stroke, not at its ends: a level stroke 2 long and 40 wide
            // becomes an area 2 wide and 40 high.
            const bool isLevel = part.box.Width() > part.box.Height();
            const double x = isLevel ? 0 : width / 2, y = isLevel ? width / 2 : 0;
            AddArea({part.box.x0 - x, part.box.y0 - y, part.box.x1 + x, part.box.y1 + y}, state.strokeColor,
                    state.strokeOpacity);
            continue;
        }
        if (isHeading)
            AddBox(roundEnds, part.box);
        else if (part.isPolygon)
            AddBox(boxes, Grown(part.box, width / 2));
        const bool isOpen = !part.isRectangle && part.points < 4;  // a corner of two lines
        // Around a text, a cell or a page lines may be thicker.
        const bool isThin = width <= std::max(isFilled ? kThickestRule : kThickestBar, kThickestFrame * thickness);
        // Two sides enclose nothing, so such a corner is a shape and gets neither frame nor
        // filling.
        if (isStroked && isOpen && isThin) {
            AddShape(part, width, isFilled);
            continue;
        }
        // A filled part with a thick outline gets no frame, only its filling.
        if (isStroked && !isOpen && (isThin || !isFilled)) AddFrame(part.box, width, isThin, state);
        if (isFilled) AddFilling(part.box, state);
    }
}

void PageInk::AddShape(const Part& part, double width, bool isFilled) {
    constexpr double kLargest = 20, kUpright = 0.6, kRound = 0.7;  // the last two of its box
    const Rect box = Grown(part.box, width / 2);
    AddBox(shapes, box);
    if (std::max(box.Width(), box.Height()) > kLargest) return;
    // The share of its box that the path goes around. A circle of four curves has about 0.9, well
    // above kRound, while the strokes of a tick enclose little. A filled one counts as 0.
    const double around = isFilled ? 0 : std::abs(part.turn) / 2 / (part.box.Width() * part.box.Height());
    // A tick may begin upright, but then it goes up through the middle.
    const double side = kUpright * part.box.Height();
    const bool hasSides = part.upright > side && part.slanted < side;
    // A square with round corners is hollow but no ring, as its sides are upright. A circle is
    // both.
    if (around > kRound || hasSides) AddBox(hollow, box);
    if (around > kRound && !hasSides) AddBox(rings, box);
}

void PageInk::AddFrame(const Rect& box, double width, bool isThin, const TextGState& state) {
    if (isThin && IsBoxToTick(box)) AddBox(squares, Grown(box, width / 2));
    // Each side has no thickness until it is grown: at a width of 2, one from 0 to 100 reaches
    // from -1 to 101 and is 2 thick, so that the sides meet at the corners.
    for (const Rect& side : {Rect{box.x0, box.y0, box.x1, box.y0}, Rect{box.x0, box.y1, box.x1, box.y1},
                             Rect{box.x0, box.y0, box.x0, box.y1}, Rect{box.x1, box.y0, box.x1, box.y1}}) {
        const Rect line = Grown(side, width / 2);
        isThin ? AddRule(line, state.strokeColor, state.strokeOpacity)
               : AddArea(line, state.strokeColor, state.strokeOpacity);
    }
}

// A white square on a slightly larger dark one is a box to tick, too.
void PageInk::AddSquareAround(const Rect& box, uint32_t color) {
    constexpr double kWidestFrame = 3;  // of both sides
    constexpr uint32_t kDark = 0x80;
    // Only the area painted last can be the dark one, so this must run before the white square
    // becomes an area itself.
    if (color != kWhite || areas.empty() || !IsBoxToTick(areas.back().box)) return;
    const auto& [frame, ink, isSheer, isPattern] = areas.back();
    const bool isDark = std::max({ink >> 16 & 0xFF, ink >> 8 & 0xFF, ink & 0xFF}) < kDark;
    if (isDark && frame.Intersected(box) == box && frame.Width() - box.Width() < kWidestFrame) AddBox(squares, frame);
}

void PageInk::AddFilling(const Rect& box, const TextGState& state) {
    const Rect seen = box.Intersected(clip_);
    AddSquareAround(box, state.fillColor);
    // A pattern is as good as a picture, unless it is a mere line, or the ground of the page.
    const bool isPicture = IsPattern(state) && std::min(seen.Width(), seen.Height()) > kThickestBar &&
                           2 * seen.Width() * seen.Height() < page_.Width() * page_.Height();
    isPicture ? AddCover(shapes, seen) : AddArea(box, state.fillColor, state.fillOpacity, IsPattern(state));
}

void PageInk::Operation(const PsrOp& op, const TextGState& state, const Matrix&, std::span<const TextRun> runs) {
    using enum PsrOperator;
    FollowMarks(op, runs);
    // A new entry is made only when clip or opacity differs from the last, and it holds for the
    // texts that follow until the next. ClipAt relies on the places rising.
    if (!runs.empty() &&
        (textClips_.empty() || !(textClips_.back().box == clip_) || textClips_.back().opacity != state.fillOpacity))
        textClips_.push_back({runs[0].OpSeq, clip_, state.fillOpacity});
    if (!runs.empty()) lastText_ = runs[0].OpSeq;
    if (!runs.empty()) ReadTexts(runs);
    // Kept for Image and BeginForm, which are given no state.
    isSheer_ = state.fillOpacity < 1 || state.isBlended || state.isMasked || ClipsToText(state.renderMode);
    ctm_ = state.ctm;
    const auto point = [&](int index) {
        return state.ctm.Apply(Point{OperandNumberOr(op, index, 0), OperandNumberOr(op, index + 1, 0)});
    };
    switch (op.op) {
        case Save:
            saved_.emplace_back(clip_, clipHole_, isClipBox_);
            break;
        case Restore:
            // Inside a form, a restore without its save must not take the entry that BeginForm
            // pushed, or those of the page below it.
            if (saved_.size() > (forms_.empty() ? 0 : forms_.back())) {
                std::tie(clip_, clipHole_, isClipBox_) = saved_.back();
                saved_.pop_back();
            }
            break;
        case MoveTo:
            AddPart(point(0));
            break;
        case LineTo:
            AddPoint(point(0));
            break;
        case CurveTo:
        case CurveToV:
        case CurveToY:
            // The control points count as steps, so the box may reach beyond the curve itself.
            for (int i = 0; i < (op.op == CurveTo ? 6 : 4); i += 2) AddPoint(point(i), true);
            if (!path_.empty()) path_.back().isBent = true;
            break;
        case ClosePath:
            if (!path_.empty()) AddPoint(start_);
            break;
        case Rectangle: {
            const double x = OperandNumberOr(op, 0, 0), y = OperandNumberOr(op, 1, 0);
            // Width and height may be negative.
            const Rect box = Rect{x, y, x + OperandNumberOr(op, 2, 0), y + OperandNumberOr(op, 3, 0)}.Normalised();
            // Level also after a quarter turn, when a is 0 and b is not.
            const bool isLevel = std::min(std::abs(state.ctm.a), std::abs(state.ctm.b)) <
                                 1e-3 * std::max(std::abs(state.ctm.a), std::abs(state.ctm.b));
            path_.push_back({.box = state.ctm.Apply(box),
                             .isRectangle = true,
                             .isBent = !isLevel,
                             .points = 4,
                             .turn = OperandNumberOr(op, 2, 0) * OperandNumberOr(op, 3, 0) * state.ctm.Determinant()});
            start_ = at_ = point(0);
            break;
        }
        case Clip:
        case ClipEvenOdd:
            // Takes effect only after the painting operator that ends the path, which is itself
            // still painted under the old clip.
            clips_ = true;
            clipsEvenOdd_ = op.op == ClipEvenOdd;
            break;
        case Shading:
            if (!isHidden_) AddCover(shapes, clip_);
            break;
        case InlineImage: {
            // Straight lines that some programs draw as images of one pixel
            const Rect box = state.ctm.Apply(Rect{0, 0, 1, 1});
            const bool isRule = std::min(box.Width(), box.Height()) <= kThickestRule &&
                                std::max(box.Width(), box.Height()) >= kShortestRule;
            if (!isHidden_) isRule ? AddBox(rules, box) : AddCover(images, box);
            break;
        }
        default:
            // Relies on the painting operators standing together in the enum, from Stroke to
            // EndPath. Anything else leaves the path alone.
            if (op.op < Stroke || op.op > EndPath) break;
            const bool strokes = op.op == Stroke || op.op == CloseStroke || op.op >= FillStroke;
            const bool fills = op.op != Stroke && op.op != CloseStroke && op.op != EndPath;
            // The sides of a box to tick may have outlines, too.
            if (fills && !path_.empty() && (!strokes || IsBoxToTick(path_[0].box)))
                CutRings(op.op == FillEvenOdd || op.op == FillStrokeEvenOdd || op.op == CloseFillStrokeEvenOdd);
            if (fills && !strokes) CutHole(state.isMasked);
            // EndPath comes after FillStroke in the enum and so counts among the strokes above. It
            // paints nothing and must be taken out here.
            Paint(state, fills, strokes && op.op != EndPath);
            if (clips_ && !path_.empty()) {
                Rect box = path_[0].box;
                for (const Part& part : path_) box = box.United(part.box);
                // The clip is kept as one box around the path. With two parts under the even-odd
                // rule, what they share is shut out, and CutHole needs to know it.
                if (clipsEvenOdd_ && path_.size() == 2) clipHole_ = path_[0].box.Intersected(path_[1].box);
                clip_ = clip_.Intersected(box);
                isClipBox_ &= path_.size() == 1 && path_[0].IsPlain();
            }
            clips_ = false;
            path_.clear();
    }
}

void PageInk::Image(const Matrix& ctm, bool isOpaque) {
    if (isHidden_) return;
    const Rect box = ctm.Apply(Rect{0, 0, 1, 1});
    AddCover(images, box);
    // Noted with the last text before it, as only that and earlier ones can lie beneath. The box
    // must be what is really covered, so the image has to be opaque and the clip a plain
    // rectangle.
    if (isOpaque && !isSheer_ && isClipBox_ && lastText_ > 0)
        imageCovers.push_back({lastText_, box.Intersected(clip_)});
}

void PageInk::BeginForm(const Matrix& matrix, const std::optional<Rect>& bbox) {
    saved_.emplace_back(clip_, clipHole_, isClipBox_);
    // The size is taken after the push, so the entry to return to is the last one within it,
    // whatever the form saves on top.
    forms_.push_back(saved_.size());
    if (bbox) clip_ = clip_.Intersected((matrix * ctm_).Apply(*bbox));
}

void PageInk::EndForm() {
    if (forms_.empty()) return;
    // A path that the form has begun ends with it.
    path_.clear();
    clips_ = false;
    // Drops saves that the form left open. If it began at 4 entries and ends at 6, the stack goes
    // back to 4, and the fourth gives the clip from before the form.
    saved_.resize(forms_.back());
    forms_.pop_back();
    std::tie(clip_, clipHole_, isClipBox_) = saved_.back();
    saved_.pop_back();
}

}  // namespace tavro
