/*
 * Finds how content can get out of the clips, soft masks and pattern colours that an object stands
 * in. StateReader follows the operations up to a given one and keeps a stack of the open states,
 * noting which of them shape the object. FindWayOut then either names a saved state that holds
 * nothing but the object, or writes the operators that leave the shaping states and enter them
 * again. Leaving the page's own state takes a `q` in front of everything, such as SaveStateOfPage
 * adds.
 */
#include "engine/content/editing/way_out.h"

#include <algorithm>
#include <cmath>

#include "engine/content/editing/graphics_settings.h"
#include "engine/content/editing/object_edits.h"
#include "engine/content/operators/text_state.h"

namespace tavro {
namespace {

using enum PsrOperator;

// The path of a clip, as far as it is a rectangle that stands upright on the page.
class ClipPath {
  public:
    void Add(const PsrOp& op, const Matrix& toPage) {
        const auto number = [&](int operand) { return OperandNumberOr(op, operand, 0); };
        const double x = number(0), y = number(1);
        if (op.op == Rectangle) {
            const double right = x + number(2), top = y + number(3);
            for (const Point corner : {Point{x, y}, {right, y}, {right, top}, {x, top}}) {
                points_.push_back(toPage.Apply(corner));
            }
        } else if (op.op == MoveTo || op.op == LineTo) {
            points_.push_back(toPage.Apply(Point{x, y}));
        }
        subpaths_ += op.op == MoveTo || op.op == Rectangle;
        isCurved_ |= op.op == CurveTo || op.op == CurveToV || op.op == CurveToY;
    }
    std::optional<Rect> Box() const {
        constexpr double kSame = 0.01;  // points
        // Four points come from a rectangle, or from lines that leave the closing to the operator;
        // a fifth is the way back to the start.
        if (isCurved_ || subpaths_ != 1 || points_.size() < 4 || points_.size() > 5) return {};
        Rect box{points_[0].x, points_[0].y, points_[0].x, points_[0].y};
        for (const Point& point : points_) box = box.United({point.x, point.y, point.x, point.y});
        // A point has to lie on an upright and on a level side at once. In a box from 0 to 100,
        // (100, 0) passes, but (50, 0) is 50 away from both uprights and fails, as the corners of
        // a tilted square do.
        const auto isCorner = [&](const Point& point) {
            return std::min(point.x - box.x0, box.x1 - point.x) < kSame &&
                   std::min(point.y - box.y0, box.y1 - point.y) < kSame;
        };
        return std::ranges::all_of(points_, isCorner) ? std::optional(box) : std::nullopt;
    }

  private:
    std::vector<Point> points_;
    int subpaths_ = 0;
    bool isCurved_ = false;
};

struct SavedState {
    int32_t save = -1;          // its `q`; none for the page's own
    Matrix outside;             // in force there
    GraphicsSettings settings;  // since then
    bool shapes = false;        // the object, by a clip or a soft mask
    // Its colours, wherever they were set
    bool fillsPattern = false, strokesPattern = false;
};

// Has to be given every operation from the first one on, in order. The last of `states` is the one
// in force.
class StateReader {
  public:
    StateReader(const PsrContent& content, const MovedObject& object) : content_(content), object_(object) {}

    void Follow(int32_t index) {
        const PsrOp& op = content_.ops[static_cast<size_t>(index)];
        const Matrix matrix = tracker_.state.ctm;
        tracker_.Follow(op);
        if (op.op == Save) {
            const SavedState& outer = states.back();
            // Colours are inherited, but `shapes` starts anew, so that it marks the very state in
            // which a clip or mask was set.
            states.push_back({index, matrix, outer.settings.Within(), false, outer.fillsPattern, outer.strokesPattern});
        } else if (op.op == Restore && states.size() > 1) {
            states.pop_back();
        } else if (IsPartOfPath(op)) {
            FollowPath(op);
        }
        // Looked up after the stack has changed, so that what follows a `Q` counts for the state
        // it returns to.
        SavedState& state = states.back();
        state.settings.Follow(content_, op);
        // Which `gs` set the mask isn't looked up, so for a masked object each one counts.
        if (op.op == ExtGState && object_.isMasked) state.shapes = true;
        if (op.op == BeginText) clipsToText_ = false;
        if (ShowsText(op.op) && ClipsToText(tracker_.state.renderMode)) {
            clipsToText_ = true;
            // Indices come in rising order, which the binary search in EndOfOwnState needs.
            if (tracker_.state.renderMode == kClippingText) unpainted.push_back(index);
        }
        // Letters become part of the clip only when their text object ends.
        if (op.op == EndText && clipsToText_) state.shapes = true;
        if (op.op >= StrokeColorSpace && op.op <= FillCmyk) FollowColor(op);
    }
    const Matrix& MatrixNow() const { return tracker_.state.ctm; }

    std::vector<SavedState> states = std::vector<SavedState>(1);  // the page's own, and those within each other
    std::vector<int32_t> unpainted;                               // texts that only clip

  private:
    void FollowPath(const PsrOp& op) {
        path_.Add(op, MatrixNow());
        clips_ |= op.op == Clip || op.op == ClipEvenOdd;
        if (op.op < Stroke || op.op > EndPath) return;
        // A clip operator takes effect when its path ends, so the whole path is known here.
        if (clips_) states.back().shapes |= Shapes(path_.Box());
        path_ = {};
        clips_ = false;
    }

    bool Shapes(const std::optional<Rect>& clip) const {
        constexpr double kTolerance = 1;  // points
        // For an object from 100 to 200, a clip from 100.5 to 199.5 shapes it if it is bounded, as
        // the clip would have to reach a point beyond it on each side. Otherwise the clip may cut
        // in by up to a point and still count as showing it all.
        const double margin = object_.isBounded ? -kTolerance : kTolerance;
        const auto shows = [&](const Rect& box) {
            return clip->x0 <= box.x0 + margin && clip->y0 <= box.y0 + margin && clip->x1 >= box.x1 - margin &&
                   clip->y1 >= box.y1 - margin;
        };
        return !clip || !shows(object_.before) || !shows(object_.after);
    }

    // Keywords for stroking are in capitals and those for filling in small letters. Any colour
    // operator that doesn't name a pattern clears the mark.
    void FollowColor(const PsrOp& op) {
        SavedState& state = states.back();
        (OperatorKeyword(op.op).front() < 'a' ? state.strokesPattern : state.fillsPattern) =
            !op.operands.empty() && op.operands.back().kind == PsrOperandKind::Name &&
            (op.op == StrokeColorN || op.op == FillColorN);
    }

    const PsrContent& content_;
    const MovedObject& object_;
    TextStateTracker tracker_;
    ClipPath path_;
    bool clips_ = false, clipsToText_ = false;
};

// The end of a saved state that is whole and in which nothing but the object is painted; -1 for others.
int32_t EndOfOwnState(const PsrContent& content, std::span<const int32_t> ops, const std::vector<int32_t>& unpainted,
                      int32_t save) {
    int depth = 0, marks = 0, texts = 0;
    for (int32_t i = save; i < std::ssize(content.ops); ++i) {
        const PsrOperator op = content.ops[static_cast<size_t>(i)].op;
        depth += (op == Save) - (op == Restore);
        marks += (op == BeginMarked || op == BeginMarkedProperties) - (op == EndMarked);
        texts += (op == BeginText) - (op == EndText);
        // Both lists have to be sorted.
        if (Paints(op) && !std::ranges::binary_search(ops, i) && !std::ranges::binary_search(unpainted, i)) return -1;
        // The state closes marked content or text that was opened outside it, so it can't be taken
        // as a whole.
        if (marks < 0 || texts < 0) return -1;
        if (depth == 0) return marks == 0 && texts == 0 && i > ops.back() ? i : -1;
    }
    return -1;
}

}  // namespace

std::vector<ContentChange> SaveStateOfPage(const PsrContent& content) {
    const auto end = static_cast<uint32_t>(content.text.size());
    std::vector<ContentChange> changes{{0, 0, "q\n"}, {end, end, "\nQ\n"}};
    int depth = 0;
    for (const PsrOp& op : content.ops) {
        // A `Q` without its `q` would now close the one added in front, so it is removed. In `Q q
        // Q` only the first goes.
        if (op.op == Restore && depth == 0) {
            changes.push_back({op.start, op.end, {}});
        } else {
            depth += (op.op == Save) - (op.op == Restore);
        }
    }
    return changes;
}

std::optional<WayOut> FindWayOut(const PsrContent& content, const MovedObject& object, int32_t op) {
    StateReader reader(content, object);
    for (int32_t i = 0; i < op; ++i) reader.Follow(i);
    const std::vector<SavedState>& states = reader.states;
    const auto outermost = std::ranges::find(states, true, &SavedState::shapes);
    const bool hasPattern = states.back().fillsPattern || states.back().strokesPattern;
    if (outermost == states.end() && !hasPattern) return {};
    WayOut way;
    // Starts behind the page's own state, which has no `q`, and goes no further in than the
    // outermost one that shapes: leaving a state inside that would keep its clip in force.
    for (auto state = states.begin() + 1; state != states.end() && state <= outermost; ++state) {
        // This state opens after the object has begun, and so do those within it.
        if (state->save > object.ops.front()) break;
        const int32_t end = EndOfOwnState(content, object.ops, reader.unpainted, state->save);
        if (end < 0) continue;
        way.own = {state->save, end};
        way.matrix = state->outside;
        return way;
    }
    // With only a pattern there is no state to leave: the matrix is the present one and the loop
    // below adds nothing.
    way.matrix = outermost == states.end() ? reader.MatrixNow() : outermost->outside;
    way.endsPage = outermost == states.begin();
    // If the page holds A, A holds B and the clip is in A, `leave` is two `Q` and `enter` is a `q`
    // with the settings of A, then one with those of B.
    for (auto state = outermost; state != states.end(); ++state) {
        way.leave += "Q\n";
        way.enter += "q\n" + state->settings.Text();
    }
    return way;
}

}  // namespace tavro
