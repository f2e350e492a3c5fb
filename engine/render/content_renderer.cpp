/*
 * Interprets one content stream operator by operator: Run hands each one to Execute, which deals
 * with state saving, paths and images itself and passes the rest on by ranges of the operator
 * enum. Path operators collect points in path_, already in pixels. A painting operator flattens
 * them into shape_ and paints through the current clip, then EndPath applies a pending clip and
 * empties the path. Colours, patterns and soft masks are only noted in state_ and take effect when
 * a painter is made for a shape. The operation budget, the cancel flag and the scratch rasterizer
 * belong to the session and are shared with other streams.
 */
#include "engine/render/content_renderer.h"

#include "engine/render/content_renderer_paint.h"

namespace tavro {

namespace {

constexpr size_t kMaxSavedStates = 50'000;
// Each state may keep a clip of the size of the page. No page nests that deep on purpose.
constexpr size_t kMaxSavedClips = 300;

// Rounds to the nearest step after clamping: 0.5 gives 127.5 and so 128, and 1.7 gives 255.
uint8_t ClampToByte(double value) {
    return static_cast<uint8_t>(std::lround(std::clamp(value, 0.0, 1.0) * 255));
}

Pixel ToPixel(Rgb color) {
    return OpaquePixel(color.r, color.g, color.b);
}

// Rectangles are edged at whole pixels and never vanish: rules stay sharp, and cells that touch leave no seam.
void AlignRectangles(PolygonList& shape) {
    // All contours share one point list, and contour.end is the index just past a contour's last
    // point, so each contour starts where the one before it ended.
    uint32_t first = 0;
    for (const PolygonList::Contour& contour : shape.contours) {
        Point* p = shape.points.data() + first;
        const uint32_t count = contour.end - first;
        // Moved on before the checks below, so that a contour they skip does not shift the start
        // of the next one.
        first = contour.end;
        // Only four points, or five with the last repeating the first, can be a rectangle here.
        if (count != 4 && !(count == 5 && p[4] == p[0])) continue;
        const auto same = [](double a, double b) { return std::abs(a - b) < 1e-3; };
        // A rectangle may begin with a horizontal or a vertical edge, so both orders are tried.
        // One that is turned by an odd angle fits neither and keeps its exact points.
        const bool flatFirst =
            same(p[0].y, p[1].y) && same(p[1].x, p[2].x) && same(p[2].y, p[3].y) && same(p[3].x, p[0].x);
        const bool steepFirst =
            same(p[0].x, p[1].x) && same(p[1].y, p[2].y) && same(p[2].x, p[3].x) && same(p[3].y, p[0].y);
        if (!flatFirst && !steepFirst) continue;
        const auto align = [&](double Point::*axis) {
            // Points 0 and 2 are opposite corners in either order, so together they give both
            // extremes.
            const double low = std::min(p[0].*axis, p[2].*axis), high = std::max(p[0].*axis, p[2].*axis);
            double newLow = std::round(low), newHigh = std::round(high);
            // Both edges rounded to the same line, so the pixel under the middle is taken. An
            // extent from 10.6 to 11.3 rounds to 11 and 11; its middle is 10.95, which gives 10 to
            // 11.
            if (newLow == newHigh) {
                newLow = std::floor((low + high) / 2);
                newHigh = newLow + 1;
            }
            for (uint32_t i = 0; i < count; ++i) p[i].*axis = same(p[i].*axis, low) ? newLow : newHigh;
        };
        align(&Point::x);
        align(&Point::y);
    }
}

}  // namespace

ContentRenderer::ContentRenderer(RenderSession& session, Surface& surface, std::shared_ptr<const ResourceScope> scope,
                                 const RenderGraphicsState& state)
    : session_(session), surface_(surface), scope_(std::move(scope)), base_(state.ctm), state_(state) {}

void ContentRenderer::Run(const PsrContent& content) {
    for (size_t i = 0; i < content.ops.size(); ++i) {
        // The count is shared by the session, so operators in nested streams use up the same
        // budget.
        --session_.operationsLeft;
        // The test runs at the first operator and then at every 64th. A stream started after a
        // stop therefore does nothing, while one already running may execute up to 63 more
        // operators.
        if (i % 64 == 0 && session_.IsStopped()) return;
        Execute(content.ops[i]);
    }
}

void ContentRenderer::Execute(const PsrOp& op) {
    // A missing operand counts as 0, so a short operator still executes instead of reading past
    // its operands.
    const auto number = [&](int index) { return OperandNumberOr(op, index, 0); };
    // Points are transformed as they arrive, so a later Concat does not move the part of the path
    // that is already built.
    const auto point = [&](int index) { return state_.ctm.Apply(Point{number(index), number(index + 1)}); };
    switch (op.op) {
        case PsrOperator::Save:
            if (saved_.size() < kMaxSavedStates) {
                saved_.push_back(state_);
            } else {
                // Counting the saves that were not stored keeps later Restores paired with the
                // right Saves.
                ++unsaved_;
            }
            return;
        case PsrOperator::Restore:
            return Restore();
        case PsrOperator::Concat:
            // The new matrix stands on the left because it applies to points first. With a current
            // scale of 2, a shift by 10 moves the origin by 20 pixels.
            state_.ctm = Matrix{number(0), number(1), number(2), number(3), number(4), number(5)} * state_.ctm;
            return;

        case PsrOperator::MoveTo:
            return path_.MoveTo(current_ = point(0));
        case PsrOperator::LineTo:
            current_ = point(0);
            // A line without a starting point begins the path at its own end instead of being
            // lost.
            return path_.IsEmpty() ? path_.MoveTo(current_) : path_.LineTo(current_);
        case PsrOperator::CurveTo:
        case PsrOperator::CurveToV:
        case PsrOperator::CurveToY: {
            // A curve without a starting point begins at its first operand pair.
            if (path_.IsEmpty()) path_.MoveTo(current_ = point(0));
            // CurveTo has three pairs: two control points and the end. CurveToV leaves out the
            // first control point and uses the current point, so this must be read before current_
            // changes. CurveToY uses its second pair both as control point and as end.
            const Point from = op.op == PsrOperator::CurveToV ? current_ : point(0);
            const Point to = point(op.op == PsrOperator::CurveToV ? 0 : 2);
            current_ = op.op == PsrOperator::CurveTo ? point(4) : point(2);
            return path_.CurveTo(from, to, current_);
        }
        case PsrOperator::ClosePath:
            // Closing twice in a row adds nothing, and the test for an empty path must come first
            // because back() needs an element.
            if (!path_.IsEmpty() && path_.verbs.back() != Path::Verb::Close) path_.Close();
            return;
        case PsrOperator::Rectangle:
            current_ = point(0);
            // The corner opposite the origin is origin plus size: 10 20 30 40 spans (10, 20) to
            // (40, 60). The corners are in user space, so the matrix goes along to bring them into
            // the pixel path.
            return path_.AddRect({number(0), number(1), number(0) + number(2), number(1) + number(3)}, state_.ctm);

        case PsrOperator::Stroke:
            return PaintPath(false, true, FillRule::NonZero);
        case PsrOperator::CloseStroke:
            path_.Close();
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
            path_.Close();
            return PaintPath(true, true, FillRule::NonZero);
        case PsrOperator::CloseFillStrokeEvenOdd:
            path_.Close();
            return PaintPath(true, true, FillRule::EvenOdd);
        case PsrOperator::EndPath:
            return EndPath();
        case PsrOperator::Clip:
        case PsrOperator::ClipEvenOdd:
            // The clip is only noted here. EndPath applies it after the path has been painted, so
            // the painting operator that follows still works under the old clip.
            hasPendingClip_ = true;
            pendingClipRule_ = op.op == PsrOperator::Clip ? FillRule::NonZero : FillRule::EvenOdd;
            return;

        case PsrOperator::XObject:
            return DrawXObject(OperandText(op, 0));
        case PsrOperator::InlineImage:
            if (!IsHidden()) DrawImageXObject(InlineImageObject(op), true);
            return;
        case PsrOperator::Shading:
            if (!IsHidden()) RasterizeShading(scope_->Find("Shading", OperandText(op, 0)));
            return;
        // With this operator a glyph procedure declares that it gives only a shape, so its own
        // colours are ignored from here on.
        case PsrOperator::Type3WidthBox:
            return IgnoreColors();
        default:
            break;
    }
    // These tests depend on the order in which PsrOperator declares its values. A new operator
    // must be placed inside the range of the method that handles it, and one outside all ranges is
    // silently ignored.
    if (op.op >= PsrOperator::LineWidth && op.op <= PsrOperator::ExtGState) return ExecuteState(op);
    if (op.op >= PsrOperator::StrokeColorSpace && op.op <= PsrOperator::FillCmyk) return ExecuteColor(op);
    if (op.op >= PsrOperator::BeginText && op.op <= PsrOperator::NextLineShowSpaced) return ExecuteText(op);
    if (op.op >= PsrOperator::BeginMarked && op.op <= PsrOperator::EndMarked) return ExecuteMarked(op);
}

// Saves that were only counted are the innermost ones, so they are used up before a stored state
// is taken back. A Restore without a Save is ignored. The path under construction and the open
// marked sequences are not part of the state and stay as they are.
void ContentRenderer::Restore() {
    if (unsaved_ > 0) {
        --unsaved_;
        return;
    }
    if (saved_.empty()) return;
    state_ = std::move(saved_.back());
    saved_.pop_back();
}

void ContentRenderer::ExecuteState(const PsrOp& op) {
    const double value = OperandNumberOr(op, 0, 0);
    switch (op.op) {
        case PsrOperator::LineWidth:
            state_.line.width = std::abs(value);
            break;
        case PsrOperator::LineCap:
            // Styles out of range go to the nearest valid one, so 7 becomes 2.
            state_.line.cap = static_cast<LineCap>(std::clamp(static_cast<int>(value), 0, 2));
            break;
        case PsrOperator::LineJoin:
            state_.line.join = static_cast<LineJoin>(std::clamp(static_cast<int>(value), 0, 2));
            break;
        case PsrOperator::MiterLimit:
            // The limit compares the length of a miter with the line width, a ratio that is never
            // below 1.
            state_.line.miterLimit = std::max(1.0, value);
            break;
        case PsrOperator::Dash: {
            std::vector<double> dashes;
            if (!op.operands.empty()) {
                for (const PsrOperand& item : op.operands[0].Items()) dashes.push_back(item.Number());
            }
            SetDashes(dashes, OperandNumberOr(op, 1, 0));
            break;
        }
        case PsrOperator::ExtGState:
            ApplyExtGState(AsDict(scope_->Find("ExtGState", OperandText(op, 0))));
            break;
        default:  // rendering intent and flatness
            break;
    }
}

// A pattern without a positive length could never advance along the line, so it is dropped and the
// line becomes solid: [0 0] is cleared, [0 3] stays.
void ContentRenderer::SetDashes(std::span<const double> dashes, double phase) {
    state_.line.dashes.assign(dashes.begin(), dashes.end());
    state_.line.dashPhase = phase;
    const bool drawsGaps = std::any_of(dashes.begin(), dashes.end(), [](double d) { return d > 0; });
    if (!drawsGaps) state_.line.dashes.clear();
}

// Only the keys present change the state; the others keep their values. Each key sets fields of
// its own, so their order in the dictionary does not matter. A null dictionary skips the loop.
void ContentRenderer::ApplyExtGState(const IPtr<IPdfDict>& dict) {
    const ObjectSource& source = scope_->Source();
    for (uint32_t i = 0; dict && i < dict->Count(); ++i) {
        const std::string key = dict->KeyAt(i);
        const IPtr<IPdfObj> value = source.Resolve(dict->ValueAt(i));
        const double number = GetRealOr(value, 0);
        if (key == "LW") {
            state_.line.width = std::abs(number);
        } else if (key == "LC") {
            state_.line.cap = static_cast<LineCap>(std::clamp(static_cast<int>(number), 0, 2));
        } else if (key == "LJ") {
            state_.line.join = static_cast<LineJoin>(std::clamp(static_cast<int>(number), 0, 2));
        } else if (key == "ML") {
            state_.line.miterLimit = std::max(1.0, number);
        } else if (key == "D") {
            if (const IPtr<IPdfArray> dash = AsArray(value)) {
                // The entry is a pair: the array of lengths, then the phase.
                SetDashes(source.Numbers(dash->Get(0)), GetRealOr(source.Resolve(dash->Get(1)), 0));
            }
        } else if (key == "Font") {
            if (const IPtr<IPdfArray> font = AsArray(value)) {
                state_.text.font = scope_->Font(source.Resolve(font->Get(0)));
                state_.text.size = GetRealOr(source.Resolve(font->Get(1)), 0);
            }
        } else if (key == "ca") {
            // Lower case is the alpha for fills, upper case the one for strokes.
            state_.fill.alpha = ClampToByte(number);
        } else if (key == "CA") {
            state_.stroke.alpha = ClampToByte(number);
        } else if (key == "BM") {
            const IPtr<IPdfArray> choices = AsArray(value);  // the first one that is known
            state_.blendMode = BlendModeFromName(GetNameStr(choices ? source.Resolve(choices->Get(0)) : value));
        } else if (key == "SMask") {
            // Whatever the value is, it ends the previous mask; only a dictionary starts a new
            // one. The matrix and the clip box are recorded now because the mask is built later,
            // at painting, when both may have changed.
            state_.softMask = nullptr;
            if (const IPtr<IPdfDict> mask = AsDict(value)) {
                state_.softMask = std::make_shared<SoftMask>();
                state_.softMask->dict = mask;
                state_.softMask->scope = scope_;
                state_.softMask->ctm = state_.ctm;
                state_.softMask->area = state_.clip.box;
            }
        }
    }
}

void ContentRenderer::ExecuteColor(const PsrOp& op) {
    if (ignoresColors_) return;
    switch (op.op) {
        case PsrOperator::StrokeColorSpace:
            return SetColorSpace(state_.stroke, OperandText(op, 0));
        case PsrOperator::FillColorSpace:
            return SetColorSpace(state_.fill, OperandText(op, 0));
        case PsrOperator::StrokeColor:
        case PsrOperator::StrokeColorN:
            return SetColorOrPattern(state_.stroke, op);
        case PsrOperator::FillColor:
        case PsrOperator::FillColorN:
            return SetColorOrPattern(state_.fill, op);
        case PsrOperator::StrokeGray:
            // DeviceSpace is chosen by its number of components: 1 for gray, 3 for RGB, 4 for
            // CMYK.
            return SetColor(state_.stroke, scope_->DeviceSpace(1), op);
        case PsrOperator::FillGray:
            return SetColor(state_.fill, scope_->DeviceSpace(1), op);
        case PsrOperator::StrokeRgb:
            return SetColor(state_.stroke, scope_->DeviceSpace(3), op);
        case PsrOperator::FillRgb:
            return SetColor(state_.fill, scope_->DeviceSpace(3), op);
        case PsrOperator::StrokeCmyk:
            return SetColor(state_.stroke, scope_->DeviceSpace(4), op);
        case PsrOperator::FillCmyk:
            return SetColor(state_.fill, scope_->DeviceSpace(4), op);
        default:
            return;
    }
}

// Choosing a space also resets the colour to that space's initial one and drops any pattern. For
// an unknown space or a Pattern space the old colour stays until a colour operator follows.
void ContentRenderer::SetColorSpace(Paint& paint, std::string_view name) {
    paint.space = scope_->Space(name);
    paint.pattern = nullptr;
    paint.paintsNothing = false;
    if (!paint.space || paint.space->GetKind() == ColorSpace::Kind::Pattern) return;
    double components[ColorSpace::kMaxComponents] = {};
    // The clamp keeps the span inside the array, whatever count the space reports.
    const auto count =
        static_cast<size_t>(std::clamp(paint.space->ColorSpaceComponents(), 0, ColorSpace::kMaxComponents));
    paint.space->InitialColor({components, count});
    paint.color = ToPixel(paint.space->ColorToRgb({components, count}));
    paint.paintsNothing = paint.space->PaintsNothing();
}

// Takes only the numbers, in order, so a pattern name at the end is passed over, and numbers
// beyond the array are dropped. The space must not be null.
void ContentRenderer::SetColor(Paint& paint, const std::shared_ptr<const ColorSpace>& space, const PsrOp& op) {
    double components[ColorSpace::kMaxComponents];
    size_t count = 0;
    for (const PsrOperand& operand : op.operands) {
        if (operand.kind == PsrOperandKind::Number && count < std::size(components))
            components[count++] = operand.Number();
    }
    paint.space = space;
    paint.pattern = nullptr;
    paint.paintsNothing = space->PaintsNothing();
    paint.color = ToPixel(space->ColorToRgb({components, count}));
}

void ContentRenderer::SetColorOrPattern(Paint& paint, const PsrOp& op) {
    const bool hasName = !op.operands.empty() && op.operands.back().kind == PsrOperandKind::Name;
    if (!hasName) {
        if (paint.space && paint.space->GetKind() != ColorSpace::Kind::Pattern) return SetColor(paint, paint.space, op);
        // Without a usable space the count of the numbers tells one.
        const size_t count = op.operands.size();
        if (count == 1 || count == 3 || count == 4) SetColor(paint, scope_->DeviceSpace(static_cast<int>(count)), op);
        return;
    }
    // A copy is needed because SetColor replaces paint.space with the base space. The Pattern
    // space is put back afterwards, so that the next pattern operator finds its base again.
    const std::shared_ptr<const ColorSpace> space = paint.space;
    // Numbers before the name are the colour for an uncoloured pattern, given in the base space: 1
    // 0 0 and a name mean that pattern in red if the base is RGB.
    if (space && space->Base() && op.operands.size() > 1) SetColor(paint, space->Base(), op);
    paint.space = space;
    auto pattern = std::make_shared<PatternPaint>();
    pattern->pattern = scope_->Find("Pattern", op.operands.back().Text());
    pattern->scope = scope_;
    pattern->base = base_;
    pattern->color = paint.color;
    // A pattern that is not found leaves no mark, rather than falling back to the last plain
    // colour.
    paint.paintsNothing = !pattern->pattern;
    paint.pattern = std::move(pattern);
}

void ContentRenderer::PaintPath(bool fill, bool stroke, FillRule rule) {
    if (!path_.IsEmpty() && !IsHidden() && !state_.clip.box.IsEmpty()) {
        if (fill) {
            shape_.Clear();
            Flatten(path_, {}, shape_);
            if (!session_.exactEdges) AlignRectangles(shape_);
            PaintShape(shape_, rule, state_.fill);
        }
        // The stroke comes after the fill, which would otherwise cover its inner half.
        if (stroke) {
            // Drawing programs outline a shape in its own colour; that must not make it fatter than it is.
            const bool isOutline =
                fill && !state_.fill.pattern && !state_.stroke.pattern && state_.fill.color == state_.stroke.color;
            StrokeOutline(path_, isOutline || session_.exactEdges ? LineFit::Exact : LineFit::Crisp);
        }
    }
    // Runs even if nothing was drawn: a clip set inside hidden content still holds for what
    // follows, and the next path must start empty.
    EndPath();
}

void ContentRenderer::EndPath() {
    if (hasPendingClip_) {
        // Cleared at once, so that one clip operator affects one path only.
        hasPendingClip_ = false;
        // An empty path as clip hides everything.
        if (saved_.size() < kMaxSavedClips) {
            state_.clip.Intersect(path_, pendingClipRule_, session_.scratch.rasterizer);
        } else {
            // With this many saved states, the clip is narrowed only to the box around the path.
            // That needs no coverage of its own, but lets through what lies in the box outside the
            // shape.
            shape_.Clear();
            Flatten(path_, {}, shape_);
            state_.clip.box = state_.clip.box.Intersected(IntRect::Around(shape_.Bounds()));
        }
    }
    path_.Clear();
}

void ContentRenderer::StrokeOutline(const Path& path, LineFit fit) {
    StrokeStyle thin;
    if (session_.thinLines) {
        // A copy, so that cap, join and dashes are kept and the width in state_ is untouched.
        thin = state_.line;
        thin.width = 0;
    }
    shape_.Clear();
    // The path is already in pixels, but width and dashes are still in user units, which is why
    // the matrix is passed.
    StrokePath(path, session_.thinLines ? thin : state_.line, state_.ctm, shape_, fit);
    // Parts of a stroke may overlap, as where a line crosses itself; EvenOdd would leave holes
    // there.
    PaintShape(shape_, FillRule::NonZero, state_.stroke);
}

void ContentRenderer::PaintShape(const PolygonList& shape, FillRule rule, Paint& paint) {
    // Leaves before WithPainter, which may have to build a soft mask or a pattern.
    if (shape.contours.empty()) return;
    WithPainter(paint, [&](Painter& painter) { Fill(session_.scratch.rasterizer, shape, rule, state_.clip, painter); });
}

// Reads the mask and blend mode when painting starts, so changes made after the colour was set
// still count.
Compositing ContentRenderer::CompositingFor(uint8_t alpha) {
    return {BuildSoftMask(), state_.blendMode, alpha};
}

void ContentRenderer::ExecuteMarked(const PsrOp& op) {
    if (op.op == PsrOperator::EndMarked) {
        // An end without a beginning is ignored.
        if (markedHides_.empty()) return;
        hiddenDepth_ -= markedHides_.back();
        markedHides_.pop_back();
        return;
    }
    bool hides = false;
    if (op.op == PsrOperator::BeginMarkedProperties && OperandText(op, 0) == "OC") {
        const ObjectSource& source = scope_->Source();
        const IPtr<IPdfDict> properties = source.ResolveKeyDict(scope_->Resources(), "Properties");
        const IPtr<IPdfObj> layer = properties ? properties->Get(std::string(OperandText(op, 1))) : IPtr<IPdfObj>();
        hides = layer && !session_.layers.IsVisible(source, layer);
    }
    // Every sequence pushes an entry, even one that hides nothing, so that each end removes its
    // own. In a hidden layer, ending a plain inner sequence subtracts 0 and the depth stays 1;
    // ending the layer brings it back to 0.
    markedHides_.push_back(hides);
    hiddenDepth_ += hides;
}

}  // namespace tavro
