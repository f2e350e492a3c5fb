/*
 * Carries out parsed content operators one by one against a current graphics state. Run feeds
 * Execute, which handles some operators itself and passes the others on by group: paths, state,
 * colour, text and marked content. State and colour operators only change `state_`, which Save and
 * Restore keep on a stack, and painting uses what is in force at that moment. Marked content has a
 * separate stack, which decides whether a hidden layer suppresses painting.
 */
#include "engine/render/content/content_renderer.h"

#include "engine/render/content/blending_scan.h"

namespace tavro {

namespace {

// Choices such as the line cap are written as numbers from 0.
template <class Choice>
Choice ToChoice(double number, Choice last) {
    // Clamping comes before the cast, so content cannot produce a value outside the enum. With a
    // last choice of 2, the number 7 gives 2, -3 gives 0 and 1.6 rounds to 2.
    return static_cast<Choice>(std::lround(std::clamp(number, 0.0, static_cast<double>(last))));
}

Pixel ToPixel(Rgb color) {
    return OpaquePixel(color.r, color.g, color.b);
}

}  // namespace

// `base_` keeps the matrix from before any operator ran. Patterns are placed by it, so a later
// Concat does not move them.
ContentRenderer::ContentRenderer(RenderSession& session, Canvas& canvas, std::shared_ptr<const ResourceScope> scope,
                                 const RenderGraphicsState& state)
    : session_(session), canvas_(canvas), scope_(std::move(scope)), base_(state.ctm), state_(state) {}

void ContentRenderer::Run(const PsrContent& content) {
    for (const PsrOp& op : content.ops) {
        // Each operator is paid for before it runs, and the check after it lets long content end
        // between two operators.
        session_.work.Spend(1);
        if (session_.IsStopped()) return;
        Execute(op);
    }
}

void ContentRenderer::Execute(const PsrOp& op) {
    // Missing operands read as 0, so the cases below need no check of the operand count.
    const auto number = [&](int index) { return OperandNumberOr(op, index, 0); };
    switch (op.op) {
        case PsrOperator::Save:
            return Save();
        case PsrOperator::Restore:
            return Restore();
        case PsrOperator::Concat:
            // The new matrix stands on the left, so it acts on points first and the old one after
            // it. After a scale by 2, a shift by 10 moves the origin to 20 in the outer
            // coordinates.
            state_.ctm = Matrix{number(0), number(1), number(2), number(3), number(4), number(5)} * state_.ctm;
            return;

        case PsrOperator::XObject:
            return DrawXObject(OperandText(op, 0));
        case PsrOperator::InlineImage:
            // Hiding suppresses the painting only. Operators such as Concat, Save and Restore run
            // regardless, so visible content that follows starts from the right state.
            if (!IsHidden()) DrawImageXObject(InlineImageObject(op), true);
            return;
        case PsrOperator::Shading:
            if (!IsHidden()) RasterizeShading(scope_->Find("Shading", OperandText(op, 0)));
            return;
        case PsrOperator::Type3WidthBox:
            // ExecuteColor returns at once while this flag is set. Being part of the graphics
            // state, the flag is saved and restored along with it.
            state_.ignoresColors = true;
            state_.stroke = state_.fill;  // what such a glyph strokes has its text's colour
            return;
        default:
            break;
    }
    // These tests rely on the declaration order of PsrOperator: a new enumerator placed inside a
    // range is sent to that range's handler. Operators outside all the ranges are ignored.
    if (op.op >= PsrOperator::MoveTo && op.op <= PsrOperator::ClipEvenOdd) return ExecutePath(op);
    if (op.op >= PsrOperator::LineWidth && op.op <= PsrOperator::ExtGState) return ExecuteState(op);
    if (op.op >= PsrOperator::StrokeColorSpace && op.op <= PsrOperator::FillCmyk) return ExecuteColor(op);
    if (op.op >= PsrOperator::BeginText && op.op <= PsrOperator::NextLineShowSpaced) return ExecuteText(op);
    if (op.op >= PsrOperator::BeginMarked && op.op <= PsrOperator::EndMarked) return ExecuteMarked(op);
}

void ContentRenderer::Save() {
    // Content that saves this often has forgotten to restore, and will not come back to its oldest states.
    constexpr ptrdiff_t kMaxSaved = 4096;
    // Drops entries 1 to 2047 of 4096, which leaves 2049 before the push. Entry 0 stays, so the
    // outermost saved state survives, and erasing many at once keeps the cost per Save low.
    if (std::ssize(saved_) == kMaxSaved) saved_.erase(saved_.begin() + 1, saved_.begin() + kMaxSaved / 2);
    saved_.push_back(state_);
    state_.KeepClip();
}

void ContentRenderer::Restore() {
    // A Restore without a matching Save leaves the current state untouched.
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
            state_.line.cap = ToChoice(value, LineCap::Square);
            break;
        case PsrOperator::LineJoin:
            state_.line.join = ToChoice(value, LineJoin::Bevel);
            break;
        case PsrOperator::MiterLimit:
            // A miter limit is a ratio that cannot be below 1, so the 0 of a missing operand
            // becomes 1.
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

void ContentRenderer::SetDashes(std::span<const double> dashes, double phase) {
    constexpr size_t kMaxDashes = 32;  // each saved state has a copy
    dashes = dashes.first(std::min(dashes.size(), kMaxDashes));
    state_.line.dashes.assign(dashes.begin(), dashes.end());
    state_.line.dashPhase = phase;
    // A pattern needs a length above 0 to advance along the line. Thus [0 0] is cleared and
    // treated like an empty pattern, which means a solid line, while [3 0] is kept.
    const bool drawsGaps = std::any_of(dashes.begin(), dashes.end(), [](double d) { return d > 0; });
    if (!drawsGaps) state_.line.dashes.clear();
}

void ContentRenderer::ApplyExtGState(const IPtr<IPdfDict>& dict) {
    const ObjectSource& source = scope_->Source();
    // Only the keys that are present change the state, and the rest keeps its values. A null
    // dictionary, as from an unknown name, changes nothing.
    for (uint32_t i = 0; dict && i < dict->Count(); ++i) {
        const std::string key = dict->KeyAt(i);
        const IPtr<IPdfObj> value = source.Resolve(dict->ValueAt(i));
        const double number = GetRealOr(value, 0);
        if (key == "LW") {
            state_.line.width = std::abs(number);
        } else if (key == "LC") {
            state_.line.cap = ToChoice(number, LineCap::Square);
        } else if (key == "LJ") {
            state_.line.join = ToChoice(number, LineJoin::Bevel);
        } else if (key == "ML") {
            state_.line.miterLimit = std::max(1.0, number);
        } else if (key == "D") {
            if (const IPtr<IPdfArray> dash = AsArray(value)) {
                SetDashes(source.Numbers(dash->Get(0)), GetRealOr(source.Resolve(dash->Get(1)), 0));
            }
        } else if (key == "Font") {
            if (const IPtr<IPdfArray> font = AsArray(value)) {
                state_.text.font = scope_->Font(source.Resolve(font->Get(0)));
                state_.text.fontSize = GetRealOr(source.Resolve(font->Get(1)), 0);
            }
        } else if (key == "ca") {
            // Reads the value again with a default of 1, because `number` would turn an unusable
            // entry into 0 and make the paint fully transparent.
            state_.fill.alpha = ClampToByte(GetRealOr(value, 1));
        } else if (key == "CA") {
            state_.stroke.alpha = ClampToByte(GetRealOr(value, 1));
        } else if (key == "AIS") {
            state_.alphaIsShape = GetBoolOr(value, false);
        } else if (key == "BM") {
            state_.blendMode = ReadBlendMode(source, value);
        } else if (key == "SMask") {
            const IPtr<IPdfStreamObj> form = AsStream(source.ResolveKey(AsDict(value), "G"));
            // The old mask goes in any case, so a value without a form, such as the name None,
            // switches masking off. A new mask records the scope and matrix of this moment, since
            // it stays where it was set even if the matrix changes before something is painted.
            state_.softMask = nullptr;
            if (form) state_.softMask = std::make_shared<SoftMask>(SoftMask{AsDict(value), form, scope_, state_.ctm});
        }
    }
}

void ContentRenderer::ExecuteColor(const PsrOp& op) {
    if (state_.ignoresColors) return;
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
            // DeviceSpace takes the number of components: 1 for grey, 3 for RGB, 4 for CMYK.
            // SetColor stores the space in the paint too, so a later FillColor or StrokeColor
            // reads its numbers in that space.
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

void ContentRenderer::SetColorSpace(Paint& paint, std::string_view name) {
    paint.space = scope_->Space(name);
    paint.pattern = nullptr;
    // A Pattern space has no colour of its own, so nothing is painted until SetColorOrPattern
    // supplies a pattern. If the space is not found, the paint keeps its previous colour.
    paint.paintsNothing = paint.space && paint.space->GetKind() == ColorSpace::Kind::Pattern;
    if (!paint.space || paint.paintsNothing) return;
    double components[ColorSpace::kMaxComponents] = {};
    const auto count =
        static_cast<size_t>(std::clamp(paint.space->ColorSpaceComponents(), 0, ColorSpace::kMaxComponents));
    // Selecting a space also resets the colour to that space's initial one. The count is clamped
    // because the span must fit the fixed array.
    paint.space->InitialColor({components, count});
    paint.color = ToPixel(paint.space->ColorToRgb({components, count}));
    paint.paintsNothing = paint.space->PaintsNothing();
}

void ContentRenderer::SetColor(Paint& paint, const std::shared_ptr<const ColorSpace>& space, const PsrOp& op) {
    double components[ColorSpace::kMaxComponents];
    size_t count = 0;
    for (const PsrOperand& operand : op.operands) {
        // Skips operands that are not numbers, so the pattern name after the components of an
        // uncoloured pattern does no harm. Numbers beyond the array's size are dropped.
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
        // Three numbers are taken as RGB, for instance, while two or five leave the paint as it
        // was.
        if (count == 1 || count == 3 || count == 4) SetColor(paint, scope_->DeviceSpace(static_cast<int>(count)), op);
        return;
    }
    // SetColor overwrites `paint.space` with the base space, so this copy is needed to put the
    // Pattern space back. Otherwise the next uncoloured pattern would find no base for its colour.
    const std::shared_ptr<const ColorSpace> space = paint.space;
    // Numbers before the name are the colour of an uncoloured pattern: with an RGB base, "1 0 0
    // /P" stores red and then selects P.
    if (space && space->Base() && op.operands.size() > 1) SetColor(paint, space->Base(), op);
    paint.space = space;
    const IPtr<IPdfDict> pattern = AsDict(scope_->Find("Pattern", op.operands.back().Text()));
    // Comes after SetColor, which sets the same flag from the base space. A pattern that cannot be
    // found paints nothing instead of falling back to a plain colour.
    paint.paintsNothing = !pattern;
    paint.pattern = pattern ? std::make_shared<PatternPaint>(PatternPaint{pattern, scope_, base_}) : nullptr;
}

void ContentRenderer::ExecuteMarked(const PsrOp& op) {
    if (op.op == PsrOperator::EndMarked) {
        if (markedHides_.empty()) return;
        // `hiddenDepth_` equals the number of true entries in `markedHides_`. If a hidden layer
        // contains an ordinary marked section, the inner end subtracts 0 and content stays hidden
        // until the outer end subtracts 1.
        hiddenDepth_ -= markedHides_.back();
        markedHides_.pop_back();
        return;
    }
    bool hides = false;
    if (op.op == PsrOperator::BeginMarkedProperties && OperandText(op, 0) == "OC") {
        const IPtr<IPdfObj> layer = scope_->Entry("Properties", OperandText(op, 1));
        // A layer missing from the resources counts as visible.
        hides = layer && !session_.layers.IsVisible(scope_->Source(), layer);
    }
    // Sections that hide nothing are pushed too, so that each end pops the entry of its own
    // beginning.
    markedHides_.push_back(hides);
    hiddenDepth_ += hides;
}

}  // namespace tavro
