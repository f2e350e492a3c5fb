#include "engine/render/content_renderer_paint.h"
#include "engine/render/stream_guard.h"

namespace tavro {

namespace {

// Larger glyphs are rare and would fill the cache.
constexpr double kMaxCachedSize = 100;

struct ModeRow {
    bool fill, stroke, clip;
};
constexpr ModeRow kRenderModes[8] = {{true, false, false},  {false, true, false}, {true, true, false},
                                     {false, false, false}, {true, false, true},  {false, true, true},
                                     {true, true, true},    {false, false, true}};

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
            MoveTextBy(value, OperandNumberOr(op, 1, 0));
            break;
        case PsrOperator::MoveTextSetLeading:
            text.leading = -OperandNumberOr(op, 1, 0);
            MoveTextBy(value, OperandNumberOr(op, 1, 0));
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
            MoveTextBy(0, -text.leading);
            break;
        case PsrOperator::ShowText:
            ShowString(OperandText(op, 0));
            break;
        case PsrOperator::ShowTextArray:
            if (!op.operands.empty()) ShowArray(op.operands[0]);
            break;
        case PsrOperator::NextLineShow:
            MoveTextBy(0, -text.leading);
            ShowString(OperandText(op, 0));
            break;
        case PsrOperator::NextLineShowSpaced:
            text.wordSpacing = value;
            text.charSpacing = OperandNumberOr(op, 1, 0);
            MoveTextBy(0, -text.leading);
            ShowString(OperandText(op, 2));
            break;
        default:
            break;
    }
}

void ContentRenderer::MoveTextBy(double x, double y) {
    textMatrix_ = lineMatrix_ = Matrix::Translate(x, y) * lineMatrix_;
}

void ContentRenderer::AdvanceText(double x, double y) {
    textMatrix_ = Matrix::Translate(x, y) * textMatrix_;
}

void ContentRenderer::ShowArray(const PsrOperand& array) {
    if (array.kind == PsrOperandKind::String) return ShowString(array.Text());
    for (const PsrOperand& item : array.Items()) {
        if (item.kind == PsrOperandKind::String) {
            ShowString(item.Text());
        } else {
            const double shift = -item.Number() / 1000 * state_.text.size;
            if (state_.text.font && state_.text.font->IsVertical()) {
                AdvanceText(0, shift);
            } else {
                AdvanceText(shift * state_.text.horizontalScale, 0);
            }
        }
    }
}

void ContentRenderer::ShowString(std::string_view bytes) {
    const TextState& text = state_.text;
    if (!text.font || bytes.empty()) return;
    codes_.clear();
    text.font->Decode(bytes, codes_);
    const bool vertical = text.font->IsVertical();
    const Matrix glyphToText{text.size * text.horizontalScale, 0, 0, text.size, 0, text.rise};
    const Matrix directions = glyphToText * textMatrix_ * state_.ctm;
    const PageFont::Type3* type3 = text.font->AsType3();
    const ModeRow mode = type3 ? ModeRow{text.renderMode != 3, false, false} : kRenderModes[text.renderMode];
    const bool visible = !IsHidden() && std::isfinite(PixelSize(directions));

    const auto place = [&](const TextCode& code) {  // the glyph's matrix to pixels
        Matrix m = directions;
        const Point offset = vertical ? Point{-code.originX, -code.originY} : Point();
        const Point origin = state_.ctm.Apply(textMatrix_.Apply(glyphToText.Apply(offset)));
        m.e = origin.x;
        m.f = origin.y;
        return m;
    };
    const auto advance = [&](const TextCode& code) {
        const double spacing = text.charSpacing + (code.isSpace ? text.wordSpacing : 0);
        if (vertical) return AdvanceText(0, code.verticalAdvance * text.size + spacing);
        AdvanceText((code.width * text.size + spacing) * text.horizontalScale, 0);
    };

    if (visible && mode.fill && !mode.stroke && !mode.clip && !type3 && PixelSize(directions) <= kMaxCachedSize) {
        Rasterizer& rasterizer = session_.scratch.rasterizer;
        const auto drawAll = [&](Painter* painter) {
            GlyphCache::Face& face = session_.scratch.glyphs.Select(text.font, directions);
            const IntRect& clip = state_.clip.box;
            for (const TextCode& code : codes_) {
                const Matrix m = place(code);
                advance(code);
                if (!painter || !(std::abs(m.e) < 1e8 && std::abs(m.f) < 1e8)) continue;
                const auto x = static_cast<int>(std::lround(m.e * GlyphCache::kSteps));
                const auto y = static_cast<int>(std::lround(m.f * GlyphCache::kSteps));
                const int column = x >> 2, row = y >> 2;
                const GlyphBitmap& glyph = face.Get(code, x & 3, y & 3, rasterizer);
                const int x0 = std::max(clip.x0, column + glyph.box.x0), x1 = std::min(clip.x1, column + glyph.box.x1);
                if (x0 >= x1) continue;
                const int y1 = std::min(clip.y1, row + glyph.box.y1);
                for (int at = std::max(clip.y0, row + glyph.box.y0); at < y1; ++at) {
                    const auto offset =
                        static_cast<size_t>(at - row - glyph.box.y0) * static_cast<size_t>(glyph.box.Width());
                    painter->Row(at, x0, x1, glyph.coverage.data() + offset + (x0 - column - glyph.box.x0));
                }
            }
        };
        bool drawn = false;
        WithPainter(state_.fill, [&](Painter& painter) {
            drawAll(&painter);
            drawn = true;
        });
        if (!drawn) drawAll(nullptr);
        return;
    }
    // Glyphs may show text themselves, with this renderer's buffers.
    const std::vector<TextCode> codes = std::move(codes_);
    for (const TextCode& code : codes) {
        if (session_.IsStopped()) return;
        if (visible && type3 && mode.fill) {
            DrawType3Glyph(*type3, code, place(code));
        } else if (visible && !type3 && (mode.fill || mode.stroke || mode.clip)) {
            DrawGlyph(code, place(code));
        }
        advance(code);
    }
}

void ContentRenderer::DrawGlyph(const TextCode& code, const Matrix& toPixels) {
    const ModeRow mode = kRenderModes[state_.text.renderMode];
    Path path;
    path.Append(session_.scratch.glyphs.Outline(state_.text.font, code), toPixels);
    if (path.IsEmpty()) return;
    if (mode.fill) {
        shape_.Clear();
        Flatten(path, {}, shape_);
        PaintShape(shape_, FillRule::NonZero, state_.fill);
    }
    if (mode.stroke) StrokeOutline(path, LineFit::Exact);
    if (mode.clip) {
        clipsText_ = true;
        textClip_.Append(path, {});
    }
}

void ContentRenderer::DrawType3Glyph(const PageFont::Type3& font, const TextCode& code, const Matrix& toPixels) {
    if (code.code >= font.procedures.size() || !font.procedures[code.code]) return;
    const IPtr<IPdfStreamObj> procedure = font.procedures[code.code];
    const StreamGuard guard(session_, procedure.get());
    if (!guard) return;
    GraphicsState inside = state_;
    inside.ctm = font.matrix * toPixels;
    inside.text = {};
    inside.stroke = inside.fill;  // what a glyph strokes has its text's colour
    const auto scope = font.resources
                           ? std::make_shared<const ResourceScope>(scope_->Source(), font.resources, session_.cache)
                           : scope_;
    ContentRenderer glyph(session_, surface_, scope, inside);
    glyph.Run(*StreamContent(session_, scope_->Source(), procedure));
}

void ContentRenderer::EndText() {
    if (!clipsText_) return;
    Polygons shape;
    Flatten(textClip_, {}, shape);
    state_.clip.Intersect(shape, FillRule::NonZero, session_.scratch.rasterizer);
    textClip_.Clear();
    clipsText_ = false;
}

}  // namespace tavro
