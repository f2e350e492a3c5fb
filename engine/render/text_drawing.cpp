/*
 * Carries out the text operators of a content stream: keeps the text state and two matrices,
 * decodes strings to glyph codes and draws the glyphs. ExecuteText sorts the operators, and
 * strings to be shown end up in ShowString, which draws in one of two ways, if at all. Text that
 * is only filled and not too large goes through the session's glyph cache as bitmaps; other text
 * is drawn glyph by glyph, from outlines or by running a Type 3 procedure in a nested renderer.
 * Outlines of clipping modes gather during the text object and reach the clip at EndText.
 */
#include "engine/render/content_renderer_paint.h"
#include "engine/render/stream_guard.h"

namespace tavro {

namespace {

// Larger glyphs are rare and would fill the cache.
constexpr double kMaxCachedSize = 100;

struct ModeRow {
    bool fill, stroke, clip;
};
// Indexed by the render mode, so ExecuteText must keep that within 0 to 7. Row 3 does nothing, and
// row 7 only clips.
constexpr ModeRow kRenderModes[8] = {{true, false, false},  {false, true, false}, {true, true, false},
                                     {false, false, false}, {true, false, true},  {false, true, true},
                                     {true, true, true},    {false, false, true}};

// The longer of the two transformed unit vectors, so text that is stretched one way counts by its
// larger side.
double PixelSize(const Matrix& m) {
    return std::max(std::hypot(m.a, m.b), std::hypot(m.c, m.d));
}

}  // namespace

void ContentRenderer::ExecuteText(const PsrOp& op) {
    TextState& text = state_.text;
    const double value = OperandNumberOr(op, 0, 0);
    switch (op.op) {
        case PsrOperator::BeginText:
            textMatrix_ = lineMatrix_ = Matrix();
            break;
        case PsrOperator::EndText:
            EndText();
            break;
        case PsrOperator::CharSpacing:
            text.charSpacing = value;
            break;
        case PsrOperator::WordSpacing:
            text.wordSpacing = value;
            break;
        case PsrOperator::HorizontalScaling:
            // The operand is a percentage: 50 is kept as 0.5.
            text.horizontalScale = value / 100;
            break;
        case PsrOperator::Leading:
            text.leading = value;
            break;
        case PsrOperator::Font:
            text.font = scope_->Font(OperandText(op, 0));
            text.size = OperandNumberOr(op, 1, 0);
            break;
        case PsrOperator::TextRenderMode:
            text.renderMode = std::clamp(static_cast<int>(value), 0, 7);
            break;
        case PsrOperator::TextRise:
            text.rise = value;
            break;
        case PsrOperator::MoveText:
            MoveTextLine(value, OperandNumberOr(op, 1, 0));
            break;
        case PsrOperator::MoveTextSetLeading:
            // The leading is the move with its sign turned. A move by (0, -14) sets it to 14, so a
            // later NextLine goes down by 14 again.
            text.leading = -OperandNumberOr(op, 1, 0);
            MoveTextLine(value, OperandNumberOr(op, 1, 0));
            break;
        case PsrOperator::TextMatrix:
            textMatrix_ = lineMatrix_ = {value,
                                         OperandNumberOr(op, 1, 0),
                                         OperandNumberOr(op, 2, 0),
                                         OperandNumberOr(op, 3, 0),
                                         OperandNumberOr(op, 4, 0),
                                         OperandNumberOr(op, 5, 0)};
            break;
        case PsrOperator::NextLine:
            MoveTextLine(0, -text.leading);
            break;
        case PsrOperator::ShowText:
            ShowString(OperandText(op, 0));
            break;
        case PsrOperator::ShowTextArray:
            if (!op.operands.empty()) ShowArray(op.operands[0]);
            break;
        case PsrOperator::NextLineShow:
            MoveTextLine(0, -text.leading);
            ShowString(OperandText(op, 0));
            break;
        case PsrOperator::NextLineShowSpaced:
            text.wordSpacing = value;
            text.charSpacing = OperandNumberOr(op, 1, 0);
            MoveTextLine(0, -text.leading);
            ShowString(OperandText(op, 2));
            break;
        default:
            break;
    }
}

// Moves from the start of the line, not from where the last glyph ended, and sets both matrices
// there. The translation stands on the left, so the text matrix scales it: -14 under a scale of 2
// moves by -28.
void ContentRenderer::MoveTextLine(double x, double y) {
    textMatrix_ = lineMatrix_ = Matrix::Translate(x, y) * lineMatrix_;
}

// Leaves lineMatrix_ alone, because the next MoveTextLine has to start from the beginning of the
// line.
void ContentRenderer::AdvanceText(double x, double y) {
    textMatrix_ = Matrix::Translate(x, y) * textMatrix_;
}

void ContentRenderer::ShowArray(const PsrOperand& array) {
    if (array.kind == PsrOperandKind::String) return ShowString(array.Text());
    for (const PsrOperand& item : array.Items()) {
        if (item.kind == PsrOperandKind::String) {
            ShowString(item.Text());
        } else {
            // Numbers are thousandths of the text size and are taken away: -250 at size 12 moves
            // ahead by 3. Only horizontal text has the horizontal scale applied.
            const double shift = -item.Number() / 1000 * state_.text.size;
            if (state_.text.font && state_.text.font->IsVertical()) {
                AdvanceText(0, shift);
            } else {
                AdvanceText(shift * state_.text.horizontalScale, 0);
            }
        }
    }
}

// Goes from glyph to text space, then through the text matrix and the page's matrix to pixels.
// Vertical fonts first move the glyph by its own origin. The font must not be null, which
// ShowString has checked.
Matrix ContentRenderer::GlyphToPixels(const TextCode& code) const {
    const TextState& text = state_.text;
    const Matrix glyphToText{text.size * text.horizontalScale, 0, 0, text.size, 0, text.rise};
    const Matrix m = glyphToText * textMatrix_ * state_.ctm;
    return text.font->IsVertical() ? Matrix::Translate(-code.originX, -code.originY) * m : m;
}

void ContentRenderer::AdvanceOver(const TextCode& code) {
    const TextState& text = state_.text;
    // Both spacings are added after the width was scaled by the text size, so they do not grow
    // with it. With width 0.5, size 12, spacing 1 and horizontal scale 0.5 the step is (6 + 1) *
    // 0.5 = 3.5.
    const double spacing = text.charSpacing + (code.isSpace ? text.wordSpacing : 0);
    if (text.font->IsVertical()) return AdvanceText(0, code.verticalAdvance * text.size + spacing);
    AdvanceText((code.width * text.size + spacing) * text.horizontalScale, 0);
}

void ContentRenderer::ShowString(std::string_view bytes) {
    const TextState& text = state_.text;
    if (!text.font || bytes.empty()) return;
    codes_.clear();
    text.font->Decode(bytes, codes_);
    const PageFont::Type3* type3 = text.font->AsType3();
    // Type 3 glyphs are drawn by their procedures, so stroking and clipping modes do not apply to
    // them. Any mode but 3 shows them.
    const ModeRow mode = type3 ? ModeRow{text.renderMode != 3, false, false} : kRenderModes[text.renderMode];
    const double size = PixelSize(GlyphToPixels({}));
    const bool isVisible = !IsHidden() && (mode.fill || mode.stroke || mode.clip) && std::isfinite(size);
    // The cache holds plain coverage, which serves filling only; strokes and clips need the
    // outline.
    if (isVisible && mode.fill && !mode.stroke && !mode.clip && size <= kMaxCachedSize) {
        // DrawCachedGlyphs moves the text matrix as it goes. It is put back here, as after the
        // loop below, and the last loop alone does the lasting advance. So the next string starts
        // at the same place whether this one was drawn or hidden.
        const Matrix textMatrix = textMatrix_;
        WithPainter(state_.fill, [&](Painter& painter) { DrawCachedGlyphs(painter); });
        textMatrix_ = textMatrix;
    } else if (isVisible) {
        const Matrix textMatrix = textMatrix_;
        for (const TextCode& code : codes_) {
            if (session_.IsStopped()) return;
            type3 ? DrawType3Glyph(*type3, code, GlyphToPixels(code)) : DrawGlyph(code, GlyphToPixels(code));
            AdvanceOver(code);
        }
        textMatrix_ = textMatrix;
    }
    for (const TextCode& code : codes_) AdvanceOver(code);
}

void ContentRenderer::DrawCachedGlyphs(Painter& painter) {
    const std::shared_ptr<const PageFont> font = state_.text.font;
    const PageFont::Type3* type3 = font->AsType3();
    // The face is chosen by the matrix without a glyph's origin. The shared pointer holds on to
    // it, because a Type 3 procedure run from within Get may show text itself and select another
    // face in the same cache.
    const std::shared_ptr<GlyphCache::Face> face = session_.scratch.glyphs.Select(font, GlyphToPixels({}));
    const IntRect clip = state_.clip.box;
    for (const TextCode& code : codes_) {
        const Matrix m = GlyphToPixels(code);
        // Advances before the first `continue`, so that a skipped glyph still takes up its width.
        AdvanceOver(code);
        // Bounds the position before it is multiplied and cast to int. Written as a negation, the
        // test turns away NaN as well.
        if (!(std::abs(m.e) < 1e8 && std::abs(m.f) < 1e8)) continue;
        constexpr int kSteps = GlyphCache::kSteps;
        const auto x = static_cast<int>(std::lround(m.e * kSteps)), y = static_cast<int>(std::lround(m.f * kSteps));
        // Splits the position into a whole pixel and a step within it. If kSteps were 4, 10.3
        // would round to 41, which is column 10 and step 1; -0.3 would round to -1, which is
        // column -1 and step 3. The mask gives such remainders, never negative, only while kSteps
        // is a power of two.
        const int stepX = x & (kSteps - 1), stepY = y & (kSteps - 1);
        const int column = (x - stepX) / kSteps, row = (y - stepY) / kSteps;
        const GlyphBitmap& glyph = face->Get(code.code, stepX, stepY, [&](const Matrix& placed) {
            return type3 ? MakeType3Glyph(*type3, code, placed)
                         : DrawGlyphOutline(session_.scratch.glyphs.Outline(font, code), placed,
                                            session_.scratch.rasterizer);
        });
        // A glyph with its own colours has no coverage to paint with, so its procedure runs again
        // for each showing, at the exact position.
        if (glyph.hasColors) {
            DrawType3Glyph(*type3, code, m);
            continue;
        }
        // The glyph's box is relative to its whole pixel, and is cut to the clip box here.
        const int x0 = std::max(clip.x0, column + glyph.box.x0), x1 = std::min(clip.x1, column + glyph.box.x1);
        const int y0 = std::max(clip.y0, row + glyph.box.y0), y1 = std::min(clip.y1, row + glyph.box.y1);
        if (x0 >= x1 || y0 >= y1) continue;
        const int width = glyph.box.Width();
        // Skips the rows and columns that the clip cut off. With row 20, a box from -8 and a clip
        // from 15, the first three rows are left out.
        const uint8_t* coverage =
            glyph.coverage.data() + (y0 - row - glyph.box.y0) * width + (x0 - column - glyph.box.x0);
        for (int at = y0; at < y1; ++at, coverage += width) painter.Row(at, x0, x1, coverage);
    }
}

void ContentRenderer::DrawGlyph(const TextCode& code, const Matrix& toPixels) {
    const ModeRow mode = kRenderModes[state_.text.renderMode];
    Path path;
    // The outline is in pixels from here on, which is why the steps below pass an identity matrix.
    path.Append(session_.scratch.glyphs.Outline(state_.text.font, code), toPixels);
    if (path.IsEmpty()) return;
    if (mode.fill) {
        shape_.Clear();
        Flatten(path, {}, shape_);
        PaintShape(shape_, FillRule::NonZero, state_.fill);
    }
    // Comes after the fill, so that the line lies on top of it.
    if (mode.stroke) StrokeOutline(path, LineFit::Exact);
    // Only gathers the outline. Clipping at once would cut off the glyphs that follow.
    if (mode.clip) {
        clipsText_ = true;
        textClip_.Append(path, {});
    }
}

// The state comes by value, since it is changed for the glyph alone. A procedure that is already
// running, or nested too deep, draws nothing.
void ContentRenderer::RunGlyphProcedure(const PageFont::Type3& font, const IPtr<IPdfStreamObj>& procedure,
                                        Surface& surface, RenderGraphicsState state) {
    const StreamGuard guard(session_, procedure.get());
    if (!guard) return;
    // The glyph must not inherit the font and spacing of the text that shows it.
    state.text = {};
    state.stroke = state.fill;  // what a glyph strokes has its text's colour
    const ObjectSource& source = scope_->Source();
    // A font without resources uses those of the stream that shows it.
    const auto scope =
        font.resources ? std::make_shared<const ResourceScope>(source, font.resources, session_.cache) : scope_;
    ContentRenderer(session_, surface, scope, state).Run(*StreamContent(session_, source, procedure));
}

void ContentRenderer::DrawType3Glyph(const PageFont::Type3& font, const TextCode& code, const Matrix& toPixels) {
    // A code without a procedure draws nothing; ShowString still advances over it.
    if (code.code >= font.procedures.size() || !font.procedures[code.code]) return;
    RenderGraphicsState inside = state_;
    inside.ctm = font.matrix * toPixels;
    RunGlyphProcedure(font, font.procedures[code.code], surface_, inside);
}

// A glyph that only gives its shape is drawn several times larger and then averaged, which places the small pictures of
// bitmap fonts to a fraction of a pixel.
GlyphBitmap ContentRenderer::MakeType3Glyph(const PageFont::Type3& font, const TextCode& code, const Matrix& toPixels) {
    constexpr int kFiner = 4;
    GlyphBitmap glyph;
    if (code.code >= font.procedures.size() || !font.procedures[code.code]) return glyph;
    const std::shared_ptr<const PsrContent> content =
        StreamContent(session_, scope_->Source(), font.procedures[code.code]);
    const Matrix toFine = font.matrix * toPixels * Matrix::Scale(kFiner, kFiner);
    Rect marks;
    // Only a procedure that begins with this operator counts as giving just a shape. For others
    // `marks` stays empty, which sets hasColors below.
    if (!content->ops.empty() && content->ops[0].op == PsrOperator::Type3WidthBox) {
        const auto number = [&](int index) { return OperandNumberOr(content->ops[0], index, 0); };
        marks = toFine.Apply(Rect{number(2), number(3), number(4), number(5)}.Normalised());
    }
    const double size = std::max(marks.Width(), marks.Height());
    // The size is in fine pixels, so the limit of 3 * 4 * 100 = 1200 means 300 pixels on the page.
    // The negated comparison also sends a NaN size to direct drawing.
    glyph.hasColors = marks.IsEmpty() || !(size < 3 * kFiner * kMaxCachedSize);
    if (glyph.hasColors) return glyph;

    // Some fonts state their boxes a little too small.
    const double margin = size / 4 + kFiner;
    // Turns fine pixels into whole ones, rounding outwards. For marks from 100 to 180 the margin
    // is 80 / 4 + 4 = 24, which gives pixels 19 to 51.
    const auto low = [&](double v) { return static_cast<int>(std::floor((v - margin) / kFiner)); };
    const auto high = [&](double v) { return static_cast<int>(std::ceil((v + margin) / kFiner)); };
    glyph.box = {low(marks.x0), low(marks.y0), high(marks.x1), high(marks.y1)};
    // Starts from a default state and not from that of the text, because the bitmap is kept for
    // later showings in other colours.
    RenderGraphicsState state;
    state.ctm = toFine;
    // Whole multiples of kFiner, so that each pixel of the box has its full block of samples in
    // the surface.
    state.clip.box = {glyph.box.x0 * kFiner, glyph.box.y0 * kFiner, glyph.box.x1 * kFiner, glyph.box.y1 * kFiner};
    Surface surface;
    surface.bitmap = Bitmap(state.clip.box, 0);
    RunGlyphProcedure(font, font.procedures[code.code], surface, state);
    glyph.coverage.reserve(static_cast<size_t>(glyph.box.Width()) * static_cast<size_t>(glyph.box.Height()));
    for (int y = glyph.box.y0; y < glyph.box.y1; ++y) {
        for (int x = glyph.box.x0; x < glyph.box.x1; ++x) {
            uint32_t sum = 0;
            for (int i = 0; i < kFiner * kFiner; ++i) {
                // Visits the 4 by 4 block of one pixel. Adding half the divisor rounds the mean:
                // six samples of 255 make 1530, and (1530 + 8) / 16 is 96.
                sum += Alpha(*surface.bitmap.At(x * kFiner + i % kFiner, y * kFiner + i / kFiner));
            }
            glyph.coverage.push_back(static_cast<uint8_t>((sum + kFiner * kFiner / 2) / (kFiner * kFiner)));
        }
    }
    return glyph;
}

void ContentRenderer::EndText() {
    if (!clipsText_) return;
    PolygonList shape;
    Flatten(textClip_, {}, shape);
    // All glyphs of the text object clip as one shape. Intersecting them one at a time would leave
    // only what they have in common.
    state_.clip.Intersect(shape, FillRule::NonZero, session_.scratch.rasterizer);
    textClip_.Clear();
    clipsText_ = false;
}

}  // namespace tavro
