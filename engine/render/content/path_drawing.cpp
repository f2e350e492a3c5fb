/*
 * Turns path operators into marks and clips. ExecutePath collects points, already in pixels, in
 * path_; a painting operator sends them through PaintPath to PaintOutline, which makes polygons
 * for fill and stroke, and PaintShape sets the canvas's ink and fills them. Only then does EndPath
 * apply a waiting clip and empty the path, so a path is painted under the clip that held before
 * it. Clip reuses shape_ as working memory and must not run while a fill in there is still to be
 * painted.
 */
#include <span>

#include "engine/render/content/content_renderer.h"

namespace tavro {

namespace {

bool AreSame(double a, double b) {
    return std::abs(a - b) < 1e-3;
}

// Sides have to alternate between level and upright, and either may come first: (0,0) (10,0)
// (10,5) (0,5) passes the first test, (0,0) (0,5) (10,5) (10,0) the second. A rectangle without
// width passes too, and AlignRectangles can make it a line one pixel wide.
bool IsUprightRectangle(std::span<const Point> p) {
    if (p.size() != 4 && !(p.size() == 5 && p[4] == p[0])) return false;
    const auto turns = [&](double Point::*first, double Point::*second) {
        return AreSame(p[0].*first, p[1].*first) && AreSame(p[1].*second, p[2].*second) &&
               AreSame(p[2].*first, p[3].*first) && AreSame(p[3].*second, p[0].*second);
    };
    return turns(&Point::y, &Point::x) || turns(&Point::x, &Point::y);
}

Rect BoxOf(std::span<const Point> corners) {
    return Rect{corners[0].x, corners[0].y, corners[2].x, corners[2].y}.Normalised();
}

std::span<Point> ContourPoints(PolygonList& shape, size_t index) {
    const uint32_t first = index ? shape.contours[index - 1].end : 0;
    return {shape.points.data() + first, shape.contours[index].end - first};
}

// False for frames, whose thin sides would vanish between their two rectangles, and for letters and other figures of
// which only a part could be moved.
bool IsSeparateRectangles(PolygonList& shape) {
    const auto holds = [](const Rect& a, const Rect& b) { return a != b && a.United(b) == a; };
    std::optional<Rect> before;
    for (size_t i = 0; i < shape.contours.size(); ++i) {
        const std::span<const Point> points = ContourPoints(shape, i);
        if (points.size() == 1) continue;
        if (!IsUprightRectangle(points)) return false;
        const Rect box = BoxOf(points);
        if (before && (holds(*before, box) || holds(box, *before))) return false;
        before = box;
    }
    return true;
}

// Rectangles are edged at whole pixels and never vanish: rules stay sharp, and cells that touch leave no seam.
void AlignRectangles(PolygonList& shape) {
    if (!IsSeparateRectangles(shape)) return;
    for (size_t i = 0; i < shape.contours.size(); ++i) {
        const std::span<Point> p = ContourPoints(shape, i);
        if (p.size() == 1) continue;
        Rect box = BoxOf(p);
        if (box.Width() < 1 && box.Height() < 1) continue;  // specks make up tones, not lines
        const auto align = [&](double Point::*axis, double low, double high) {
            // Each edge rounds by itself, so cells that meet at 10.5 both get 11. A rule from 10.2
            // to 10.4 would round to 10 twice and vanish; it becomes 10 to 11 instead.
            double first = std::round(low), opposite = std::round(high);
            if (first == opposite) {
                first = std::floor((low + high) / 2);
                opposite = first + 1;
            }
            // Corner 0 may lie on the high side; the swap lets each corner keep its side.
            if (p[0].*axis > p[2].*axis) std::swap(first, opposite);
            return std::pair(first, opposite);
        };
        const auto [x0, x2] = align(&Point::x, box.x0, box.x1);
        const auto [y0, y2] = align(&Point::y, box.y0, box.y1);
        // The direction around it stays, for the winding rule.
        const bool startsFlat = AreSame(p[0].y, p[1].y) && AreSame(p[1].x, p[2].x);
        // With four points back() is p[3], which gets its real value only below, so p[3] has to be
        // set after this line; with five it is the closing point.
        p[0] = p.back() = {x0, y0};
        p[1] = startsFlat ? Point{x2, y0} : Point{x0, y2};
        p[2] = {x2, y2};
        p[3] = startsFlat ? Point{x0, y2} : Point{x2, y0};
    }
}

// Most of a drawing lies outside the part that is looked at closely.
bool MayShow(const Path& path, bool isStroked, const RenderGraphicsState& state) {
    constexpr double kFitting = 4;  // pixels by which thin lines and rectangles may move and grow
    const Matrix& m = state.ctm;
    // The sum of the entries is never less than the matrix's stretch: width 3 at scale 2 gives 12
    // pixels where the line has 6. With a miter limit of 10 the reach is then 4 + 13 * 10 / 2 =
    // 69, well beyond miter tips 30 pixels out.
    const double pen =
        isStroked ? state.line.width * (std::abs(m.a) + std::abs(m.b) + std::abs(m.c) + std::abs(m.d)) : 0;
    const double reach = kFitting + (pen + 1) * std::max(state.line.miterLimit, 2.0) / 2;
    const Rect box = BoundsOf(path.points), clip = state.clip.box.ToRect();
    return !(box.x1 + reach < clip.x0 || box.x0 - reach > clip.x1 || box.y1 + reach < clip.y0 ||
             box.y0 - reach > clip.y1);
}

}  // namespace

void ContentRenderer::ExecutePath(const PsrOp& op) {
    const auto number = [&](int index) { return OperandNumberOr(op, index, 0); };
    // Points are transformed as they arrive, so a later change of the matrix leaves those already
    // in the path where they are.
    const auto point = [&](int index) { return state_.ctm.Apply(Point{number(index), number(index + 1)}); };
    const auto close = [&] {
        if (!path_.IsEmpty() && path_.verbs.back() != Path::Verb::Close) path_.Close();
        current_ = subpathStart_;
    };
    switch (op.op) {
        case PsrOperator::MoveTo:
            return path_.MoveTo(current_ = subpathStart_ = point(0));
        case PsrOperator::LineTo:
            current_ = point(0);
            // A line without a starting point begins a subpath at its own end; a curve in that
            // position is dropped.
            return path_.IsEmpty() ? path_.MoveTo(subpathStart_ = current_) : path_.LineTo(current_);
        case PsrOperator::CurveTo:
        case PsrOperator::CurveToV:
        case PsrOperator::CurveToY: {
            if (path_.IsEmpty()) return;
            // The V form takes the current point as its first control point and finds the other
            // two points at operands 0 and 2; the Y form uses operand 2 as second control point
            // and as end. current_ must be read here, before it moves to the end.
            const Point from = op.op == PsrOperator::CurveToV ? current_ : point(0);
            const Point to = point(op.op == PsrOperator::CurveToV ? 0 : 2);
            current_ = op.op == PsrOperator::CurveTo ? point(4) : point(2);
            return path_.CurveTo(from, to, current_);
        }
        case PsrOperator::ClosePath:
            return close();
        case PsrOperator::Rectangle:
            current_ = subpathStart_ = point(0);
            return path_.AddRect({number(0), number(1), number(0) + number(2), number(1) + number(3)}, state_.ctm);

        case PsrOperator::Stroke:
            return PaintPath(false, true, FillRule::NonZero);
        case PsrOperator::CloseStroke:
            close();
            return PaintPath(false, true, FillRule::NonZero);
        case PsrOperator::Fill:
            return PaintPath(true, false, FillRule::NonZero);
        case PsrOperator::FillEvenOdd:
            return PaintPath(true, false, FillRule::EvenOdd);
        case PsrOperator::FillStroke:
            return PaintPath(true, true, FillRule::NonZero);
        case PsrOperator::FillStrokeEvenOdd:
            return PaintPath(true, true, FillRule::EvenOdd);
        case PsrOperator::CloseFillStroke:
            close();
            return PaintPath(true, true, FillRule::NonZero);
        case PsrOperator::CloseFillStrokeEvenOdd:
            close();
            return PaintPath(true, true, FillRule::EvenOdd);
        case PsrOperator::EndPath:
            return EndPath();
        case PsrOperator::Clip:
        case PsrOperator::ClipEvenOdd:
            hasPendingClip_ = true;
            pendingClipRule_ = op.op == PsrOperator::Clip ? FillRule::NonZero : FillRule::EvenOdd;
            return;
        default:
            return;
    }
}

void ContentRenderer::PaintPath(bool fill, bool stroke, FillRule rule) {
    const bool isSheer = state_.isInSheerGroup || (fill && state_.fill.alpha < 255);
    const bool isShown =
        !IsHidden() && session_.ink != ShownInk::ImagesAlone && (isSheer || session_.ink != ShownInk::SheerShapesAlone);
    if (!path_.IsEmpty() && isShown && !state_.clip.box.IsEmpty()) PaintOutline(path_, fill, stroke, rule, false);
    // Runs for hidden paths too: their clip still holds for what follows, and the next path must
    // start empty.
    EndPath();
}

void ContentRenderer::PaintOutline(const Path& path, bool fill, bool stroke, FillRule rule, bool isGlyph) {
    if (!MayShow(path, stroke, state_)) return;
    shape_.Clear();
    strokeShape_.Clear();
    if (fill) Flatten(path, {}, state_.clip.box.ToRect(), shape_);
    if (fill && !isGlyph && !state_.exactEdges) AlignRectangles(shape_);
    if (!stroke) return PaintShape(shape_, rule, state_.fill);

    // Drawing programs outline a shape in its own colour; that must not make it fatter than it is.
    const bool isOutline =
        fill && !state_.fill.pattern && !state_.stroke.pattern && state_.fill.color == state_.stroke.color;
    const LineFit fit = isGlyph || isOutline ? LineFit::Exact : state_.exactEdges ? LineFit::Visible : LineFit::Crisp;
    const double width = state_.line.width;
    // StrokePath reads the width from the state, so it is replaced for this one call; the test for
    // a group below still goes by the real width.
    if (session_.thinLines) state_.line.width = 0;
    StrokePath(path, state_.line, state_.ctm, state_.clip.box, strokeShape_, fit);
    state_.line.width = width;

    const auto paintBoth = [&](ContentRenderer& renderer) {
        renderer.PaintShape(shape_, rule, state_.fill);
        renderer.PaintShape(strokeShape_, FillRule::NonZero, state_.stroke);
    };
    const bool showsFill = state_.stroke.alpha < 255 || state_.blendMode != TBlendMode::Normal || state_.softMask;
    // The group is skipped where it would hardly be seen: at scale 2 a width of 0.5 is 1 pixel and
    // is painted directly, while a width of 2 is 4 pixels and gets the group if the stroke is
    // translucent.
    if (!fill || !showsFill || state_.stroke.alpha == 0 || width * state_.ctm.MeanScale() <= 1) return paintBoth(*this);

    // Fill and stroke are one object: the fill must not shine through a translucent stroke.
    Group group{.clip = state_.clip, .isKnockout = true};
    group.clip.box = group.clip.box.Intersected(IntRect::Around(shape_.Bounds().United(strokeShape_.Bounds())));
    RenderGraphicsState inside = state_;
    // The clip's mask and the soft mask belong to the group as a whole; applied to the marks
    // inside as well, they would count twice and thin soft edges. Alphas and blend mode stay with
    // the marks, since this group is itself opaque and Normal.
    inside.clip = {group.clip.box, nullptr};
    inside.softMask = nullptr;
    PaintGroup(group, [&](Canvas& canvas) {
        ContentRenderer renderer(session_, canvas, scope_, inside);
        paintBoth(renderer);
    });
}

void ContentRenderer::EndPath() {
    if (hasPendingClip_ && !path_.IsEmpty()) Clip(state_, path_, pendingClipRule_);
    hasPendingClip_ = false;
    path_.Clear();
}

void ContentRenderer::Clip(RenderGraphicsState& state, const Path& path, FillRule rule) {
    Rect rect;
    if (path.IsRect(rect)) {
        // A rectangle adds no mask, only whole pixels: 10.3 to 20.6 clips to 10 to 21. One without
        // area must hide everything, so it gets an empty box and not the pixels around it.
        state.clip.box = rect.IsEmpty() ? IntRect() : state.clip.box.Intersected(IntRect::Around(rect));
        return;
    }
    shape_.Clear();
    Flatten(path, {}, state.clip.box.ToRect(), shape_);
    state.clip.box = state.clip.box.Intersected(IntRect::Around(shape_.Bounds()));
    session_.work.Spend(shape_.points.size());
    session_.work.Spend(state.clip.box, WorkBudget::kFilled);
    // No page nests hundreds of intricate clips on purpose. Beyond this size only their boxes count.
    constexpr size_t kMaxKeptBytes = 24 << 20;
    // Past 25,165,824 bytes of kept masks the clip is only as narrow as the box set above, so
    // marks may show between the path's edge and that box.
    if (state.keptClipBytes < kMaxKeptBytes) state.clip.Intersect(shape_, rule, session_.scratch.rasterizer);
}

void ContentRenderer::PaintShape(const PolygonList& shape, FillRule rule, const Paint& paint) {
    if (shape.contours.empty()) return;
    const IntRect area = IntRect::Around(shape.Bounds()).Intersected(state_.clip.box);
    const bool isPlain = !state_.softMask && state_.blendMode == TBlendMode::Normal;
    session_.work.SpendOnEdges(shape, area);
    session_.work.Spend(area, isPlain ? WorkBudget::kFilled : WorkBudget::kComposited);
    if (UseInk(paint, area)) canvas_.Fill(shape, rule);
}

bool ContentRenderer::UseInk(const Paint& paint, const IntRect& area) {
    if (paint.paintsNothing || paint.alpha == 0 || area.IsEmpty()) return false;
    if (!paint.pattern) {
        // The soft mask is built for this area alone, so each shape needs its ink set before it is
        // filled.
        canvas_.Use(
            {state_.clip, {BuildSoftMask(area), state_.blendMode, paint.alpha, state_.alphaIsShape}, paint.color});
        return true;
    }
    const std::shared_ptr<const PaintSource> source = MakePatternSampler(paint, area);
    // Without a source the canvas keeps its former ink, so a caller must heed the false and not
    // fill.
    if (source) UseInk(source, paint.alpha, area);
    return source != nullptr;
}

void ContentRenderer::UseInk(std::shared_ptr<const PaintSource> source, uint8_t alpha, const IntRect& area) {
    // RasterizeShading comes here directly, so its area is charged at this point; a pattern fill
    // pays this on top of what PaintShape has spent.
    session_.work.Spend(area, WorkBudget::kComposited);
    canvas_.Use(
        {state_.clip, {BuildSoftMask(area), state_.blendMode, alpha, state_.alphaIsShape}, 0, std::move(source)});
}

}  // namespace tavro
