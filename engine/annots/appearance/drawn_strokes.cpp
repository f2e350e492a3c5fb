/*
 * Finds and edits pen strokes in the content of a form. The content is parsed, the operators to
 * replace are collected as spans with their new text, and a copy of the form is written from them,
 * so the form that came in stays as it was. StrokeTaker follows the transformation and gathers
 * each path in page space until an operator paints it, then matches it with the known strokes.
 * IsDrawnAt uses the same walk only to measure distances. WithPen and WithoutStroke also adapt the
 * rectangle and the BBox, which must change together.
 */
#include "engine/annots/appearance/drawn_strokes.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/annots/annotation_entries.h"
#include "engine/content/operators/cached_values.h"
#include "engine/content/operators/content_serializer.h"
#include "engine/content/operators/text_state.h"
#include "engine/cos/number_format.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

constexpr size_t kNone = SIZE_MAX;

// The distance to the nearest segment of a line. An empty line is infinitely far away, and a line
// of one point is measured to that point.
double Distance(Point p, std::span<const Point> line) {
    double nearest = line.empty() ? HUGE_VAL : std::hypot(p.x - line[0].x, p.y - line[0].y);
    for (size_t i = 1; i < line.size(); ++i) {
        const Point a = line[i - 1], way{line[i].x - a.x, line[i].y - a.y};
        const double square = way.x * way.x + way.y * way.y;
        // How far along the segment the nearest point lies, kept between its ends. From (13, 4) to
        // the segment from (0, 0) to (10, 0) it is 1.3, limited to 1, so the distance is taken
        // from (10, 0) and is 5. A segment without length gives 0.
        const double share =
            square > 0 ? std::clamp(((p.x - a.x) * way.x + (p.y - a.y) * way.y) / square, 0.0, 1.0) : 0;
        nearest = std::min(nearest, std::hypot(p.x - a.x - share * way.x, p.y - a.y - share * way.y));
    }
    return nearest;
}

// Part of a path that is drawn without lifting the pen.
struct Subpath {
    // These point into the parsed content and are good only as long as it lives.
    std::vector<const PsrOp*> ops;
    std::vector<Point> points;    // on it
    std::vector<Point> controls;  // around it
};

// Walks a form and the forms in it once. The lines, matched strokes and bounds add up over all
// nested calls of Take, so the answers below hold only after the outermost call has returned, and
// each walk needs a new taker.
class StrokeTaker {
  public:
    // `reach` is how far from its points a stroke may be drawn.
    StrokeTaker(ObjectCache& cache, const ObjectSource& source, std::span<const std::vector<Point>> strokes,
                size_t taken, double reach)
        : cache_(cache), source_(source), strokes_(strokes), taken_(taken), reach_(reach) {
        for (const std::vector<Point>& stroke : strokes) boxes_.push_back(BoxAround(stroke));
    }

    // A copy of the form without the stroke. `toPage` is for what stands outside of the form.
    IPtr<IPdfStreamObj> Take(const IPtr<IPdfStreamObj>& form, const Matrix& toPage) {
        const std::shared_ptr<const PsrContent> content = StreamContent(cache_, source_, form);
        TextGState state;
        // The form's own matrix applies first, then the way to the page. The strokes are given in
        // page space, so the points of the path must get there too.
        state.ctm = ReadMatrix(source_, form) * toPage;
        TextStateTracker tracker(state);
        std::vector<ContentChange> changes;
        const IPtr<IPdfDict> resources = source_.ResolveKeyDict(form, "Resources");
        const IPtr<IPdfDict> forms = source_.ResolveKeyDict(resources, "XObject");
        const IPtr<IPdfDict> newForms = forms ? CopyOfDict(forms) : nullptr;
        path_.clear();
        bool clips = false;
        // The line width with which PDF begins.
        double width = 1;
        for (const PsrOp& op : content->ops) {
            tracker.Follow(op);
            const Matrix& ctm = tracker.state.ctm;
            if (op.op == PsrOperator::LineWidth) width = OperandNumberOr(op, 0, 1);
            // This test and the one for painting compare ranges, so they depend on the order of
            // the values in PsrOperator.
            if (op.op >= PsrOperator::MoveTo && op.op <= PsrOperator::Rectangle) {
                Extend(op, ctm);
            } else if (op.op == PsrOperator::Clip || op.op == PsrOperator::ClipEvenOdd) {
                clips = true;
            } else if (op.op >= PsrOperator::Stroke && op.op <= PsrOperator::EndPath) {
                // A path that clips limits what is drawn later, and EndPath paints nothing. Both
                // are kept whole and count neither as lines nor for the bounds. The width is
                // scaled to the page: 2 under a doubling matrix is 4.
                if (!clips && op.op != PsrOperator::EndPath) Paint(op, width * ctm.MeanScale(), changes);
                path_.clear();
                clips = false;
            } else if (op.op == PsrOperator::XObject && newForms) {
                const std::string name(OperandText(op, 0));
                const IPtr<IPdfStreamObj> inner = AsStream(source_.Resolve(forms->Get(name)));
                // The count rises only for forms, and over all levels together, which ends forms
                // that show each other. From the 200th on they are kept unchanged and treated as
                // something other than lines.
                const bool isForm = inner && source_.NameKey(inner, "Subtype") == "Form" && ++forms_ < kMostForms;
                if (isForm) newForms->Set(name, Take(inner, ctm));
                showsMore_ |= !isForm;
            } else if (ShowsText(op.op) || op.op == PsrOperator::Shading || op.op == PsrOperator::InlineImage) {
                showsMore_ = true;
            }
        }
        SortChanges(changes);
        const std::string text = SerializeContentOps(*content, changes);
        const IPtr<IPdfStreamObj> result = NewPdfStreamObj();
        SetEntries(result, CopyOfDict(form));
        // The new data is neither compressed nor as long as the old, so entries that describe the
        // old encoding and length must go.
        for (const char* key : {"Filter", "DecodeParms", "Length", "DL"}) result->Remove(key);
        result->SetData(text.data(), text.size());
        if (newForms) {
            // The resources may be shared with other forms, so the changed XObject entry goes into
            // a copy.
            const IPtr<IPdfDict> newResources = CopyOfDict(resources);
            newResources->Set("XObject", newForms);
            result->Set("Resources", newResources);
        }
        return result;
    }

    // From a point to the nearest line that was drawn, or to its edge.
    double DistanceFrom(Point point) const {
        double nearest = HUGE_VAL;
        for (const auto& [points, width] : lines_) nearest = std::min(nearest, Distance(point, points) - width / 2);
        return nearest;
    }
    // Whether each stroke had a drawing of its own.
    bool ToldThemApart() const { return drawn_.size() == strokes_.size(); }
    // Around what is left; nothing when that is more than lines.
    std::optional<Rect> Bounds() const { return showsMore_ ? std::nullopt : bounds_; }

  private:
    static constexpr int kMostForms = 200;  // they may show each other

    void Extend(const PsrOp& op, const Matrix& ctm) {
        const auto at = [&](int index) {
            return ctm.Apply(Point{OperandNumberOr(op, index, 0), OperandNumberOr(op, index + 1, 0)});
        };
        // A rectangle is a subpath of its own. A path that begins without MoveTo gets one as well,
        // so that back() below has something to return.
        if (op.op == PsrOperator::MoveTo || op.op == PsrOperator::Rectangle || path_.empty()) path_.emplace_back();
        Subpath& subpath = path_.back();
        // Kept also for an operator that adds no point, so that taking the subpath out removes all
        // of its operators.
        subpath.ops.push_back(&op);
        const auto add = [&](Point point) {
            subpath.points.push_back(point);
            subpath.controls.push_back(point);
        };
        const auto curve = [&](Point b, Point c, Point d) {
            const Point a = subpath.points.empty() ? b : subpath.points.back();
            // Three points on the curve stand for its course when distances are measured. At 0.5
            // the weights are 1/8, 3/8, 3/8 and 1/8. The control points lie off the curve and go
            // only into `controls`, which gives the bounds.
            for (const double t : {0.25, 0.5, 0.75}) {
                const double s = 1 - t, u = s * s * s, v = 3 * s * s * t, w = 3 * s * t * t, z = t * t * t;
                subpath.points.push_back(
                    {u * a.x + v * b.x + w * c.x + z * d.x, u * a.y + v * b.y + w * c.y + z * d.y});
            }
            subpath.controls.insert(subpath.controls.end(), {b, c});
            add(d);
        };
        // The current point, in page space already, so it does not go through `at` again. CurveToV
        // uses it as its first control point.
        const Point last = subpath.points.empty() ? Point{} : subpath.points.back();
        if (op.op == PsrOperator::MoveTo || op.op == PsrOperator::LineTo) add(at(0));
        if (op.op == PsrOperator::CurveTo) curve(at(0), at(2), at(4));
        if (op.op == PsrOperator::CurveToV) curve(last, at(0), at(2));
        if (op.op == PsrOperator::CurveToY) curve(at(0), at(2), at(2));
        if (op.op != PsrOperator::Rectangle) return;
        const double x = OperandNumberOr(op, 0, 0), y = OperandNumberOr(op, 1, 0);
        const double right = x + OperandNumberOr(op, 2, 0), top = y + OperandNumberOr(op, 3, 0);
        // Each corner is transformed by itself, so a rectangle under a turned or skewed matrix
        // keeps its true shape.
        for (const Point corner : {Point{x, y}, Point{right, y}, Point{right, top}, Point{x, top}})
            add(ctm.Apply(corner));
    }

    // The stroke along which a subpath runs; kNone when it keeps away from all of them.
    size_t StrokeOf(const Subpath& subpath) const {
        const Rect box = BoxAround(subpath.points);
        // Begins with the reach, so a stroke whose mean distance is not below that is never
        // chosen, and then falls with each better match.
        double least = reach_;
        size_t nearest = kNone;
        for (size_t i = 0; i < strokes_.size(); ++i) {
            // A quick test that saves the sum below: both corners of the subpath's box must lie
            // within the stroke's box, grown by the best distance so far.
            const Rect reach = Grown(boxes_[i], least);
            if (!reach.Contains({box.x0, box.y0}) || !reach.Contains({box.x1, box.y1})) continue;
            double sum = 0;
            for (const Point& point : subpath.points) sum += Distance(point, strokes_[i]);
            // The caller passes no subpath without points, so this does not divide by zero.
            // Distances of 1, 2 and 3 give 2. On a tie the earlier stroke wins, so of two equal
            // strokes the second is never matched and ToldThemApart says no.
            const double mean = sum / static_cast<double>(subpath.points.size());
            if (mean < least) nearest = i;
            least = std::min(least, mean);
        }
        return nearest;
    }

    // One operator may paint several subpaths, and each is matched by itself. A replacement with
    // empty text removes an operator.
    void Paint(const PsrOp& paint, double width, std::vector<ContentChange>& changes) {
        size_t left = path_.size();
        for (const Subpath& subpath : path_) {
            lines_.emplace_back(subpath.points, width);
            const size_t stroke = subpath.points.empty() ? kNone : StrokeOf(subpath);
            if (stroke != kNone) drawn_.insert(stroke);
            if (stroke == taken_) {
                --left;
                for (const PsrOp* op : subpath.ops) changes.push_back({op->start, op->end, ""});
            } else if (!subpath.points.empty()) {
                // The box of end and control points holds the whole curve, and half the width is
                // added for the line's thickness.
                const Rect box = Grown(BoxAround(subpath.controls), width / 2);
                bounds_ = bounds_ ? bounds_->United(box) : box;
            }
        }
        // The painting operator goes only when no subpath is left for it. With three subpaths of
        // which one is taken, `left` is 2 and it stays.
        if (!left) changes.push_back({paint.start, paint.end, ""});
    }

    // The cache, the source and the strokes are not copied, so they must outlive the taker.
    ObjectCache& cache_;
    const ObjectSource& source_;
    const std::span<const std::vector<Point>> strokes_;
    const size_t taken_;
    const double reach_;
    std::vector<Rect> boxes_;
    std::vector<Subpath> path_;
    std::vector<std::pair<std::vector<Point>, double>> lines_;  // that were drawn, and their widths
    std::set<size_t> drawn_;
    std::optional<Rect> bounds_;
    bool showsMore_ = false;
    int forms_ = 0;
};

// Copies a form with each width multiplied by `scale` and each colour replaced by `color`, and
// does the same for the forms it shows. Only the outermost copy begins with the colour and a
// width, since the forms inside take over the graphics state of the content that shows them.
IPtr<IPdfStreamObj> FormWithPen(ObjectCache& cache, const ObjectSource& source, const IPtr<IPdfStreamObj>& form,
                                const std::string& color, double scale, int depth = 0) {
    constexpr int kDeepest = 4;
    const std::shared_ptr<const PsrContent> content = StreamContent(cache, source, form);
    std::vector<ContentChange> changes;
    for (const PsrOp& op : content->ops) {
        // From a pen of 2 to one of 3 the scale is 1.5, so "4 w" becomes "6 w". Lines of different
        // widths keep their proportions.
        if (op.op == PsrOperator::LineWidth)
            changes.push_back({op.start, op.end, FormatReal(scale * OperandNumberOr(op, 0, 1)) + " w"});
        // `color` sets both the stroking and the filling colour, so it can stand in for an
        // operator of either kind. The range depends on the order of PsrOperator.
        if (op.op >= PsrOperator::StrokeColor && op.op <= PsrOperator::FillCmyk)
            changes.push_back({op.start, op.end, color});
    }
    SortChanges(changes);
    std::string text = SerializeContentOps(*content, changes);
    // What no operation sets is as the page begins with it.
    if (depth == 0) text = color + FormatReal(scale) + " w\n" + text;
    const IPtr<IPdfStreamObj> result = NewPdfStreamObj();
    SetEntries(result, CopyOfDict(form));
    for (const char* key : {"Filter", "DecodeParms", "Length", "DL"}) result->Remove(key);
    result->SetData(text.data(), text.size());
    const IPtr<IPdfDict> resources = source.ResolveKeyDict(form, "Resources");
    const IPtr<IPdfDict> forms = source.ResolveKeyDict(resources, "XObject");
    // Ends forms that show themselves. A form at depth 5 still gets the new pen, but the forms in
    // it stay as they are.
    if (!forms || depth > kDeepest) return result;
    const IPtr<IPdfDict> newForms = CopyOfDict(forms), newResources = CopyOfDict(resources);
    for (uint32_t i = 0; i < forms->Count(); ++i) {
        const IPtr<IPdfStreamObj> inner = AsStream(source.Resolve(forms->ValueAt(i)));
        if (inner && source.NameKey(inner, "Subtype") == "Form")
            newForms->Set(forms->KeyAt(i), FormWithPen(cache, source, inner, color, scale, depth + 1));
    }
    newResources->Set("XObject", newForms);
    result->Set("Resources", newResources);
    return result;
}

// Maps the BBox, after the form's matrix, onto the annotation's rectangle, as PDF places an
// appearance. The matrix itself is not part of the result; Take applies it.
Matrix FitOf(const ObjectSource& source, const DrawnStrokes& drawn, const Rect& box) {
    return Mapping(ReadMatrix(source, drawn.form).Apply(box), drawn.rect);
}

}  // namespace

bool IsDrawnAt(ObjectCache& cache, const ObjectSource& source, const DrawnStrokes& drawn, Point point, double reach) {
    const std::optional<Rect> box = ReadBBox(source, drawn.form);
    // The rectangle is tested first, so that the content is walked only for points near it.
    if (!box || !Grown(drawn.rect, reach).Contains(point)) return false;
    // Without strokes nothing can be matched, and the copy that Take makes is dropped. Only the
    // lines it noted on the way are needed.
    StrokeTaker taker(cache, source, {}, kNone, 0);
    taker.Take(drawn.form, FitOf(source, drawn, *box));
    return taker.DistanceFrom(point) <= reach;
}

std::optional<DrawnStrokes> WithPen(ObjectCache& cache, const ObjectSource& source, const DrawnStrokes& drawn,
                                    const StrokePen& pen) {
    const std::optional<Rect> box = ReadBBox(source, drawn.form);
    const Matrix matrix = ReadMatrix(source, drawn.form);
    const Matrix toPage = box ? matrix * Mapping(matrix.Apply(*box), drawn.rect) : Matrix{};
    // The old width is a divisor, and the inverse of `toPage` is needed below for the BBox.
    // Written with "not greater", the tests also turn away widths that are not a number.
    if (!box || !toPage.IsInvertible() || !(pen.oldWidth > 0) || !(pen.width > 0)) return {};
    const std::string color =
        ColorOperation(ColorComponents(pen.color), true) + ColorOperation(ColorComponents(pen.color), false);
    DrawnStrokes result{FormWithPen(cache, source, drawn.form, color, pen.width / pen.oldWidth), drawn.rect};
    // A thicker line reaches further by half the difference: from 2 to 6 the rectangle grows by 2
    // on each side. The BBox is derived from the rounded rectangle through the old mapping, since
    // a larger rectangle alone would stretch the drawing. For a thinner pen both stay.
    if (pen.width > pen.oldWidth) {
        result.rect = Rounded(Grown(drawn.rect, (pen.width - pen.oldWidth) / 2));
        result.form->Set("BBox", MakeRectArray(toPage.Inverted().Apply(result.rect)));
    }
    return result;
}

std::optional<DrawnStrokes> WithoutStroke(ObjectCache& cache, const ObjectSource& source, const DrawnStrokes& drawn,
                                          std::span<const std::vector<Point>> strokes, size_t stroke) {
    // The reach is 30, or a twentieth of the longer side when that is more: 30 for a drawing 400
    // wide, 50 for one 1000 wide.
    constexpr double kReach = 30, kReachOfSize = 0.05;
    const std::optional<Rect> box = ReadBBox(source, drawn.form);
    if (!box) return {};
    const Matrix matrix = ReadMatrix(source, drawn.form), fit = FitOf(source, drawn, *box);
    const double size = std::max(drawn.rect.Width(), drawn.rect.Height());
    StrokeTaker taker(cache, source, strokes, stroke, std::max(kReach, kReachOfSize * size));
    DrawnStrokes result{taker.Take(drawn.form, fit), drawn.rect};
    // Known only after the walk. If a stroke found no drawing of its own, a wrong one might have
    // been removed, so the copy is given up.
    if (!taker.ToldThemApart()) return {};
    const Matrix toPage = matrix * fit;
    // The rectangle shrinks to what is left only when that is lines alone and the matrix neither
    // turns nor skews. Otherwise, or when no line is left, rectangle and BBox stay, and the
    // remaining strokes keep their places.
    if (const std::optional<Rect> bounds = taker.Bounds(); bounds && toPage.b == 0 && toPage.c == 0) {
        // What lay outside the old rectangle was not visible, so the new one does not reach beyond
        // it before rounding.
        result.rect = Rounded(bounds->Intersected(drawn.rect));
        result.form->Set("BBox", MakeRectArray(toPage.Inverted().Apply(result.rect)));
    }
    return result;
}

}  // namespace tavro
