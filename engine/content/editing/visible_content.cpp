/*
 * Records what each painting operation of a page is clipped by and what is painted over it, and
 * answers from that whether a point of it can be seen. The reader follows the graphics state and
 * the current path in page space; when a path ends it becomes a paint, a cover, a clip or several
 * of these, all stamped with the index of the page's operation. Paints and covers are appended in
 * that order, which the lookups rely on. Take moves the result out, so it belongs after the last
 * operation.
 */
#include "engine/content/editing/visible_content.h"

#include <algorithm>
#include <cmath>

namespace tavro {
namespace {

using enum PsrOperator;

constexpr Rect kEverywhere{-1e9, -1e9, 1e9, 1e9};
constexpr Rect kUnitSquare{0, 0, 1, 1};
constexpr double kLeastCover = 1;  // points; what is smaller hides nothing that could be clicked
constexpr size_t kMostSaved = 100'000;

bool IsWithin(const Rect& inner, const Rect& outer) {
    return inner.Intersected(outer) == inner;
}

}  // namespace

// A binary search, which works because opIndex_ never falls while paints are added. It may land on
// a later operation, hence the second comparison.
const VisibleContent::Paint* VisibleContent::PaintOf(int32_t op) const {
    const auto found = std::ranges::lower_bound(paints_, op, {}, &Paint::op);
    return found != paints_.end() && found->op == op ? &*found : nullptr;
}

// Counts the edges that a ray to the right of the point crosses, up as 1 and down as -1. In a
// counterclockwise square from 0 to 2, the point (1, 1) meets only the right side, at x = 2, so
// the winding is 1 and it is inside.
bool VisibleContent::Contains(const Area& area, Point point) const {
    if (!area.box.Contains(point)) return false;
    if (area.edgeCount == 0) return true;
    int winding = 0;
    for (uint32_t i = area.firstEdge; i < area.firstEdge + area.edgeCount; ++i) {
        const Edge& edge = edges_[i];
        // One end counts as below and the other as above, so a corner shared by two edges isn't
        // counted twice. Level edges are skipped, which keeps the division below from having a
        // zero divisor.
        if ((edge.y0 <= point.y) == (edge.y1 <= point.y)) continue;
        const double x = edge.x0 + (point.y - edge.y0) / (edge.y1 - edge.y0) * (edge.x1 - edge.x0);
        if (x > point.x) winding += edge.y1 > edge.y0 ? 1 : -1;
    }
    return area.isEvenOdd ? winding % 2 != 0 : winding != 0;
}

bool VisibleContent::IsInClip(int32_t clip, Point point) const {
    for (; clip >= 0; clip = clips_[static_cast<size_t>(clip)].outer) {
        const Clip& one = clips_[static_cast<size_t>(clip)];
        if (!one.box.Contains(point) || !Contains(one.area, point)) return false;
    }
    return true;
}

// Goes down from the topmost cover and stops at the operation itself, which therefore never covers
// itself. An image is only a provisional answer, as a shape further down may still replace it.
VisibleContent::Cover VisibleContent::CoverOf(int32_t op, Point point) const {
    Cover found = Cover::None;
    for (auto cover = covers_.rbegin(); cover != covers_.rend() && cover->op > op; ++cover) {
        if (cover->kind <= found || !cover->area.box.Contains(point)) continue;
        if (Contains(cover->area, point) && IsInClip(cover->clip, point)) found = cover->kind;
        if (found == Cover::Shape) break;
    }
    return found;
}

Point PointOnCurve(Point from, Point one, Point other, Point to, double part) {
    const double t = part, s = 1 - part;
    const double a = s * s * s, b = 3 * s * s * t, c = 3 * s * t * t, d = t * t * t;
    return {a * from.x + b * one.x + c * other.x + d * to.x, a * from.y + b * one.y + c * other.y + d * to.y};
}

VisibleContentReader::VisibleContentReader(std::set<std::string, std::less<>> shadings)
    : shadings_(std::move(shadings)) {
    // Clip 0 has no outer one and lets everything through. A new Pen refers to it, so pen_.clip is
    // a valid index from the start.
    found_.clips_.push_back({kEverywhere, {kEverywhere}});
}

void VisibleContentReader::Operation(const PsrOp& op, const TextGState& state, const Matrix& tm,
                                     std::span<const TextRun> runs) {
    xobjects_.Operation(op, state, tm, runs);
    // Operations inside a form keep the index of the page's last operation, so covers within the
    // form count as painted by that one.
    if (forms_.empty()) ++opIndex_;
    // Image and BeginForm are called without a whole state and use this one.
    state_ = state;
    FollowState(op, state);
    if (op.op >= MoveTo && op.op <= ClipEvenOdd) {
        FollowPath(op, state.ctm);
        if (op.op >= Stroke && op.op <= PsrOperator::EndPath) EndPath(op, state);
    }
    if (ShowsText(op.op)) AddPaint(state, false);  // text without paint is known as such
    if (op.op == XObject || op.op == Shading) AddPaint(state, state.fillOpacity == 0, op.op == Shading);
    if (op.op == InlineImage) {
        AddPaint(state, state.fillOpacity == 0);
        // The key of an inline image may be short or written out. A mask paints only some of its
        // points, so it covers nothing.
        const PsrOperand* mask = op.operands.empty() ? nullptr : op.operands[0].Value("IM");
        if (!mask && !op.operands.empty()) mask = op.operands[0].Value("ImageMask");
        if (!mask || !mask->Bool()) AddImageCover();
    }
}

void VisibleContentReader::FollowState(const PsrOp& op, const TextGState& state) {
    // A form can't restore a state that was saved outside it; what lies below this count is left
    // alone.
    const size_t base = forms_.empty() ? 0 : forms_.back();
    if (op.op == Save && saved_.size() < kMostSaved) saved_.push_back(pen_);
    if (op.op == Restore && saved_.size() > base) {
        pen_ = saved_.back();
        saved_.pop_back();
    }
    if (op.op == LineWidth) pen_.lineWidth = static_cast<float>(OperandNumberOr(op, 0, 0));
    if (op.op == FillColorN) {
        pen_.hasPattern = !op.operands.empty() && op.operands.back().kind == PsrOperandKind::Name;
        // The names in shadings_ are the page's, and the same name may mean another pattern inside
        // a form.
        pen_.hasShading = pen_.hasPattern && forms_.empty() && shadings_.contains(op.operands.back().Text());
    } else if (op.op == FillColorSpace || op.op == FillColor || op.op == FillGray || op.op == FillRgb ||
               op.op == FillCmyk) {
        pen_.hasPattern = pen_.hasShading = false;
    }
    if (ShowsText(op.op) && ClipsToText(state.renderMode)) pen_.clipsToText = true;
}

void VisibleContentReader::LineTo(Point to) {
    const auto f = [](double value) { return static_cast<float>(value); };
    // Closing a path that is already back at its start adds no edge, so a rectangle keeps four
    // edges however it was closed.
    if (to != at_) path_.push_back({f(at_.x), f(at_.y), f(to.x), f(to.y)});
    at_ = to;
}

void VisibleContentReader::CurveTo(Point one, Point other, Point to) {
    constexpr int kPieces = 8;
    // Copied, since LineTo moves at_ with each piece. The last piece has part 1 and ends exactly
    // at `to`.
    const Point from = at_;
    for (int i = 1; i <= kPieces; ++i) LineTo(PointOnCurve(from, one, other, to, static_cast<double>(i) / kPieces));
}

void VisibleContentReader::CloseSubpath() {
    LineTo(start_);
}

void VisibleContentReader::FollowPath(const PsrOp& op, const Matrix& ctm) {
    const auto point = [&](int index) {
        return ctm.Apply(Point{OperandNumberOr(op, index, 0), OperandNumberOr(op, index + 1, 0)});
    };
    switch (op.op) {
        case MoveTo:
            // Filling and clipping treat an open subpath as closed, so its closing edge is added
            // before the next one begins.
            CloseSubpath();
            start_ = at_ = point(0);
            ++subpaths_;
            break;
        case PsrOperator::LineTo:
            LineTo(point(0));
            break;
        case PsrOperator::CurveTo:
            CurveTo(point(0), point(2), point(4));
            break;
        case CurveToV:
            CurveTo(at_, point(0), point(2));
            break;
        case CurveToY:
            CurveTo(point(0), point(2), point(2));
            break;
        case ClosePath:
            CloseSubpath();
            break;
        case Rectangle: {
            const double x = OperandNumberOr(op, 0, 0), y = OperandNumberOr(op, 1, 0);
            AddRectangle({x, y, x + OperandNumberOr(op, 2, 0), y + OperandNumberOr(op, 3, 0)}, ctm);
            break;
        }
        case PsrOperator::Clip:
            clipping_ = Clipping::Nonzero;
            break;
        case ClipEvenOdd:
            clipping_ = Clipping::EvenOdd;
            break;
        default:
            break;
    }
}

// Appends the outline to edges_ unless the box alone describes it. The path must be closed
// already, as the box is built from the ends of edges only.
VisibleContent::Area VisibleContentReader::TakeArea(bool isEvenOdd) {
    constexpr double kNearlyAll = 0.9999;
    VisibleContent::Area area{
        {start_.x, start_.y, start_.x, start_.y}, static_cast<uint32_t>(found_.edges_.size()), 0, isEvenOdd};
    if (path_.empty()) return area;
    const Point origin{path_[0].x0, path_[0].y0};
    Rect& box = area.box = {origin.x, origin.y, origin.x, origin.y};
    double enclosed = 0;
    for (const VisibleContent::Edge& edge : path_) {
        box = box.United({edge.x1, edge.y1, edge.x1, edge.y1});
        enclosed += ((edge.x0 - origin.x) * (edge.y1 - origin.y) - (edge.x1 - origin.x) * (edge.y0 - origin.y)) / 2;
    }
    // Compares the enclosed area with that of the box. An upright rectangle of 200 by 50 encloses
    // 10000 of 10000 and needs no edges; a triangle in the same box encloses 5000 and keeps its
    // outline. The sign only tells the direction, hence the absolute value.
    if (subpaths_ == 1 && path_.size() <= 5 && std::abs(enclosed) >= kNearlyAll * box.Width() * box.Height()) {
        return area;  // a rectangle
    }
    area.edgeCount = static_cast<uint32_t>(path_.size());
    found_.edges_.insert(found_.edges_.end(), path_.begin(), path_.end());
    return area;
}

void VisibleContentReader::EndPath(const PsrOp& op, const TextGState& state) {
    const bool paints = op.op != PsrOperator::EndPath, fills = paints && op.op != Stroke && op.op != CloseStroke;
    const bool strokes = paints && op.op != Fill && op.op != FillEvenOdd;
    const bool isEvenOdd = op.op == FillEvenOdd || op.op == FillStrokeEvenOdd || op.op == CloseFillStrokeEvenOdd;
    CloseSubpath();
    if (paints) {
        // Transparent only if every part it paints is: a path that is filled with opacity 0 but
        // stroked with 1 still shows.
        AddPaint(state, (!fills || state.fillOpacity == 0) && (!strokes || state.strokeOpacity == 0),
                 fills && pen_.hasShading);
    }
    if (fills && !pen_.hasPattern) AddCover(state, VisibleContent::Cover::Shape, isEvenOdd);
    // The new clip comes after the paint and the cover, because a path is itself painted under the
    // clip that was in force before.
    if (clipping_ != Clipping::None && subpaths_ > 0) AddClip(TakeArea(clipping_ == Clipping::EvenOdd));
    clipping_ = Clipping::None;
    ForgetPath();
}

void VisibleContentReader::ForgetPath() {
    path_.clear();
    subpaths_ = 0;
    start_ = at_ = {};
}

void VisibleContentReader::AddPaint(const TextGState& state, bool isTransparent, bool isShading) {
    if (!forms_.empty()) return;
    // Paints in a row with the same matrix share one entry. The list starts with one, so back() is
    // valid.
    if (found_.matrices_.back() != state.ctm) found_.matrices_.push_back(state.ctm);
    found_.paints_.push_back({opIndex_, pen_.clip, static_cast<int32_t>(found_.matrices_.size()) - 1,
                              static_cast<float>(pen_.lineWidth * state.ctm.MeanScale()), isHidden_ || isTransparent,
                              state.isMasked, isShading, ClipsToText(state.renderMode),
                              state.renderMode == kClippingText});
}

void VisibleContentReader::AddCover(const TextGState& state, VisibleContent::Cover kind, bool isEvenOdd) {
    const bool isOpaque = state.fillOpacity == 1 && !state.isBlended && !state.isMasked && !pen_.clipsToText;
    if (isHidden_ || !isOpaque || path_.empty()) return;
    const VisibleContent::Area area = TakeArea(isEvenOdd);
    const Rect seen = area.box.Intersected(found_.clips_[static_cast<size_t>(pen_.clip)].box);
    // The outline was appended last, so cutting edges_ back to its first edge removes just that. A
    // bar of 200 by 0.5 points ends here.
    if (std::min(seen.Width(), seen.Height()) < kLeastCover) return found_.edges_.resize(area.firstEdge);
    found_.covers_.push_back({opIndex_, pen_.clip, area, kind});
}

// Adds a clip within the present one. Entries are never changed afterwards, since paints, covers
// and saved pens hold their indices.
void VisibleContentReader::AddClip(const VisibleContent::Area& area) {
    const VisibleContent::Clip& outer = found_.clips_[static_cast<size_t>(pen_.clip)];
    const bool isRectangle = area.edgeCount == 0;
    if (isRectangle && IsWithin(outer.box, area.box)) return;
    VisibleContent::Clip clip{outer.box.Intersected(area.box), area, pen_.clip};
    // Rectangles within each other are one.
    if (isRectangle && outer.area.edgeCount == 0 && outer.outer < 0) clip = {clip.box, {clip.box}, -1};
    // `outer` may dangle from here on, as the vector can move its elements.
    found_.clips_.push_back(clip);
    pen_.clip = static_cast<int32_t>(found_.clips_.size()) - 1;
}

void VisibleContentReader::Image(const Matrix& ctm, bool isOpaque) {
    xobjects_.Image(ctm, isOpaque);
    if (isOpaque) AddImageCover();
}

void VisibleContentReader::AddImageCover() {
    AddRectangle(kUnitSquare, state_.ctm);
    AddCover(state_, VisibleContent::Cover::Image, false);
    ForgetPath();
}

void VisibleContentReader::AddRectangle(const Rect& rect, const Matrix& toPage) {
    CloseSubpath();
    ++subpaths_;
    start_ = at_ = toPage.Apply(Point{rect.x0, rect.y0});
    // Each corner is mapped by itself, so a turned rectangle keeps its true outline instead of
    // growing to its box.
    for (const Point corner : {Point{rect.x1, rect.y0}, {rect.x1, rect.y1}, {rect.x0, rect.y1}}) {
        LineTo(toPage.Apply(corner));
    }
    CloseSubpath();
}

void VisibleContentReader::BeginForm(const Matrix& matrix, const std::optional<Rect>& bbox) {
    xobjects_.BeginForm(matrix, bbox);
    saved_.push_back(pen_);
    // Counted after the form's own pen is saved, so that a restore inside the form can't take that
    // pen away.
    forms_.push_back(saved_.size());
    if (!bbox) return;
    ForgetPath();
    AddRectangle(*bbox, matrix * state_.ctm);
    AddClip(TakeArea(false));
    ForgetPath();
}

void VisibleContentReader::EndForm() {
    xobjects_.EndForm();
    // Drops what the form saved and never restored. The last one left is then the pen from
    // BeginForm.
    saved_.resize(forms_.back());
    forms_.pop_back();
    pen_ = saved_.back();
    saved_.pop_back();
}

}  // namespace tavro
