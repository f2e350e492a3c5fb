/*
 * Finds how much of the page each drawn XObject covers, by following its content and uniting the
 * boxes of what it paints within the clip. While clips_ is empty the page's own operations are
 * counted, and a Do opens an entry and fixes the space to measure in, so it must come before its
 * Image or BeginForm. Inside a form, Operation passes paths, images, shadings and text on to Mark,
 * and EndForm stores the result once the outermost form is closed.
 */
#include "engine/content/reading/xobject_extents.h"

#include "engine/content/finding/text_selection.h"

namespace tavro {

namespace {

using enum PsrOperator;

constexpr Rect kUnitSquare{0, 0, 1, 1};
constexpr Rect kNoClip{-32767, -32767, 32767, 32767};

void Extend(std::optional<Rect>& box, const Rect& more) {
    box = box.value_or(more).United(more);
}

}  // namespace

void XObjectMeasurer::Operation(const PsrOp& op, const TextGState& state, const Matrix&,
                                std::span<const TextRun> runs) {
    if (clips_.empty()) {
        ++opIndex_;
        if (op.op != XObject) return;
        extents_[opIndex_] = {};
        fromPage_ = state.ctm.Inverted();
        ctm_ = {};
        marks_.reset();
        return;
    }
    ctm_ = state.ctm * fromPage_;
    std::vector<Rect>& clips = clips_.back();
    if (op.op == Save) clips.push_back(clips.back());
    // The first box is the form's own clip. A Q without a q leaves it, so clips.back() stays
    // valid.
    if (op.op == Restore && clips.size() > 1) clips.pop_back();
    if (op.op == InlineImage) Image(state.ctm, false);
    if (op.op == Shading) Mark(clips.back());
    if (op.op >= MoveTo && op.op <= ClipEvenOdd) FollowPath(op);
    for (const TextRun& run : runs) Mark((run.toPage * fromPage_).Apply(LineBoxOf(run)));
}

void XObjectMeasurer::FollowPath(const PsrOp& op) {
    const auto number = [&](int index) { return OperandNumberOr(op, index, 0); };
    if (op.op == Rectangle) {
        Extend(path_, ctm_.Apply(Rect{number(0), number(1), number(0) + number(2), number(1) + number(3)}));
    } else if (op.op <= ClosePath) {
        for (int i = 0; i + 1 < std::ssize(op.operands); i += 2) {
            // Control points count too: a curve stays within them, so the box may be too large but
            // not too small.
            Extend(path_, ctm_.Apply(Rect{number(i), number(i + 1), number(i), number(i + 1)}));
        }
    } else if (op.op >= Clip) {
        pathClips_ = true;
    } else {
        if (path_ && op.op != EndPath) Mark(*path_);
        // A new clip takes effect only after its path is painted, so Mark above still uses the old
        // one.
        if (path_ && pathClips_) clips_.back().back() = clips_.back().back().Intersected(*path_);
        path_.reset();
        pathClips_ = false;
    }
}

void XObjectMeasurer::Image(const Matrix& ctm, bool) {
    if (clips_.empty()) {
        extents_[opIndex_] = kUnitSquare;
    } else {
        Mark((ctm * fromPage_).Apply(kUnitSquare));
    }
}

void XObjectMeasurer::BeginForm(const Matrix& matrix, const std::optional<Rect>& bbox) {
    const Rect outer = clips_.empty() ? kNoClip : clips_.back().back();
    clips_.push_back({bbox ? outer.Intersected((matrix * ctm_).Apply(*bbox)) : outer});
}

void XObjectMeasurer::EndForm() {
    clips_.pop_back();
    path_.reset();
    if (clips_.empty() && marks_) extents_[opIndex_] = *marks_;
}

void XObjectMeasurer::Mark(const Rect& box) {
    const Rect seen = box.Intersected(clips_.back().back());
    if (seen.Width() >= 0 && seen.Height() >= 0) Extend(marks_, seen);  // a level line has no height
}

}  // namespace tavro
