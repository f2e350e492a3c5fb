/*
 * Lays out and paints text. ExecuteText brings the text state up to date, then LayOutText turns
 * the operands into two parallel lists, codes_ and origins_, which the later steps read. ShowText
 * sends small, plainly filled glyphs through the glyph cache and draws the others one by one as
 * outlines. Type 3 glyphs are content streams, run by a nested renderer either on the page or into
 * a bitmap. Outlines that clip gather in textClip_ until the text object ends.
 */
#include "engine/content/operators/cached_values.h"
#include "engine/content/reading/text_layout.h"
#include "engine/render/content/content_renderer.h"

namespace tavro {

namespace {

// Larger glyphs are rare and would fill the cache.
constexpr double kMaxCachedSize = 100;
// Font sizes in pixels from which glyphs are placed less finely.
constexpr double kWholeLinesFrom = 8, kHalfStepsFrom = 24;

struct ModeRow {
    bool fill, stroke, clip;
};
// Indexed by the text render mode, which must be 0 to 7. Modes 4 to 7 repeat 0 to 3 with clipping
// added.
constexpr ModeRow kRenderModes[8] = {{true, false, false},  {false, true, false}, {true, true, false},
                                     {false, false, false}, {true, false, true},  {false, true, true},
                                     {true, true, true},    {false, false, true}};

// The longer of the two transformed unit vectors, so stretched text counts by its larger side:
// scales of 10 and 20 give 20.
double PixelSize(const Matrix& m) {
    return std::sqrt(std::max(m.a * m.a + m.b * m.b, m.c * m.c + m.d * m.d));
}

Matrix MovedTo(Matrix m, Point origin) {
    m.e = origin.x;
    m.f = origin.y;
    return m;
}

// A coordinate as a whole pixel and one of the glyph cache's steps within it.
struct PixelPlace {
    int pixel, step;

    // `steps` of them are used: 1, 2 or all.
    PixelPlace(double at, int steps) {
        constexpr int kLift = 1 << 30;  // above 0, cutting off the fraction rounds down
        // With 2 steps, -0.3 becomes -0.6, which rounds to -1 half step: pixel -1 and the middle
        // step, or -0.5. With 1 step, 7.6 becomes pixel 8, step 0. The masking below needs kSteps
        // to be a power of two, and then works for negative places too.
        const int place = (static_cast<int>(at * steps + (kLift + 0.5)) - kLift) * (GlyphCache::kSteps / steps);
        step = place & (GlyphCache::kSteps - 1);
        pixel = (place - step) / GlyphCache::kSteps;
    }
};

// Whether a glyph has ink, and none of it on the border of the box.
bool KeepsInside(const Bitmap& bitmap, const IntRect& box) {
    bool hasInk = false;
    for (int y = bitmap.box.y0; y < bitmap.box.y1; ++y) {
        const bool isBorderRow = y == box.y0 || y == box.y1 - 1;
        for (int x = bitmap.box.x0; x < bitmap.box.x1; ++x) {
            if (*bitmap.At(x, y) == 0) continue;
            // Ink at the border may go on beyond it and have been cut off, so MakeType3Glyph does
            // not let such a bitmap stand for the glyph.
            if (isBorderRow || x == box.x0 || x == box.x1 - 1) return false;
            hasInk = true;
        }
    }
    return hasInk;
}

}  // namespace

void ContentRenderer::ExecuteText(const PsrOp& op) {
    // This has to come first, because ShowText reads the text state and matrices that it updates.
    FollowTextOperator(op, state_.text, textMatrices_);
    if (op.op == PsrOperator::Font) state_.text.font = scope_->Font(OperandText(op, 0));
    if (op.op == PsrOperator::EndText) EndText();
    if (ShowsText(op.op)) ShowText(op);
}

// Finds the codes and their places, and moves the text matrix behind them.
void ContentRenderer::LayOutText(std::span<const PsrOperand> items) {
    const TextState& text = state_.text;
    const bool isVertical = text.font->IsVertical();
    // Taken before the text matrix moves: all origins are measured from where the line began, with
    // the pen added.
    const Matrix textToPixels = textMatrices_.tm * state_.ctm;
    codes_.clear();
    origins_.clear();
    double pen = 0;  // along the line, before horizontal scaling
    for (const PsrOperand& item : items) {
        // Numbers are thousandths of the font size and move the pen backwards: 250 at size 12
        // takes off 3.
        pen -= item.Number() / 1000 * text.fontSize;
        if (item.kind != PsrOperandKind::String) continue;
        text.font->DecodeGlyphs(item.Text(), codes_);
        // Decoding appends to codes_, so the codes that have no origin yet are those of this
        // string. The range is fixed before the loop adds origins.
        for (const TextCode& code : std::span(codes_).subspan(origins_.size())) {
            const Point at =
                isVertical ? Point{-code.originX * text.fontSize, pen - code.originY * text.fontSize} : Point{pen, 0};
            origins_.push_back(textToPixels.Apply(Point{at.x * text.horizScale, at.y + text.rise}));
            // Spacing is added before the horizontal scaling, which therefore shrinks it as well:
            // a width of 0.5 at size 12 with a character spacing of 1 moves the pen by 7, and at
            // half scale the next glyph stands 3.5 further on. In vertical text the pen runs along
            // y and is not scaled.
            pen += (isVertical ? code.verticalAdvance : code.width) * text.fontSize + text.charSpacing +
                   (code.isSpace ? text.wordSpacing : 0);
        }
    }
    textMatrices_.tm =
        (isVertical ? Matrix::Translate(0, pen) : Matrix::Translate(pen * text.horizScale, 0)) * textMatrices_.tm;
}

void ContentRenderer::ShowText(const PsrOp& op) {
    const TextState& text = state_.text;
    if (!text.font) state_.text.font = scope_->Font(IPtr<IPdfObj>());
    // Runs before any of the returns below, since text that is not painted must still move the
    // matrix for the text after it.
    LayOutText(ShownItems(op));
    constexpr size_t kGlyphCost = 5;
    session_.work.Spend(codes_.size() * kGlyphCost);

    const PageFont::Type3* type3 = text.font->AsType3();
    // Type 3 glyphs are neither stroked nor used for clipping; modes 3 and 7 hide them.
    const ModeRow mode = type3 ? ModeRow{text.renderMode % 4 != 3, false, false} : kRenderModes[text.renderMode];
    // The text matrix has already moved on, but only its translation changed, and MovedTo replaces
    // that with each glyph's origin.
    const Matrix glyphToPixels =
        Matrix::Scale(text.fontSize * text.horizScale, text.fontSize) * textMatrices_.tm * state_.ctm;
    const double size = PixelSize(glyphToPixels);
    // Text that clips goes on even if it is not to be seen, because DrawGlyph still has to note
    // the clip.
    if (!mode.clip && !IsTextShown(glyphToPixels)) return;
    // Even if no letter is left, EndText then clips, so what was to show through the missing
    // letters is not painted over the whole area.
    if (TakeLettersLeftOut()) clipsText_ |= mode.clip;
    if (codes_.empty() || IsHidden() || !(mode.fill || mode.stroke || mode.clip) || !std::isfinite(size)) return;
    if (!mode.stroke && !mode.clip && size <= kMaxCachedSize) return DrawCachedGlyphs(glyphToPixels);
    for (size_t i = 0; i < codes_.size() && !session_.IsStopped(); ++i)
        DrawGlyph(codes_[i], MovedTo(glyphToPixels, origins_[i]));
}

bool ContentRenderer::IsTextShown(const Matrix& glyphToPixels) const {
    const Point along = state_.text.font->IsVertical() ? Point{0, -1} : Point{1, 0};
    return session_.ink == ShownInk::All ||
           (session_.ink == ShownInk::WithoutLevelText && !IsLevelText(glyphToPixels.ApplyVector(along)));
}

// Whether there are any.
bool ContentRenderer::TakeLettersLeftOut() {
    if (session_.withoutText.empty()) return false;
    // Both lists are closed up in step and in order, so that a code and its origin keep the same
    // index. Of 5 letters with 2 in the boxes, 3 move to the front and the rest is cut off.
    size_t kept = 0;
    for (size_t i = 0; i < codes_.size(); ++i) {
        const auto beginsIn = [&](const Rect& box) { return box.Contains(origins_[i]); };
        if (std::ranges::any_of(session_.withoutText, beginsIn)) continue;
        codes_[kept] = codes_[i];
        origins_[kept++] = origins_[i];
    }
    const bool areAny = kept < codes_.size();
    codes_.resize(kept);
    origins_.resize(kept);
    return areAny;
}

void ContentRenderer::DrawCachedGlyphs(const Matrix& glyphToPixels) {
    if (!UseInk(state_.fill, state_.clip.box)) return;
    const std::shared_ptr<const PageFont>& font = state_.text.font;
    const PageFont::Type3* type3 = font->AsType3();
    GlyphCache& glyphs = session_.scratch.glyphs;
    const std::shared_ptr<GlyphCache::Face> face = glyphs.Select(font, glyphToPixels);
    const std::shared_ptr<const void> owner = face;

    // Lines along the axes stand on whole pixels, so that all of them are equally sharp. Along the line, the larger the
    // glyphs, the less a fraction of a pixel shows.
    const double size = PixelSize(glyphToPixels);
    const int steps = size < kHalfStepsFrom ? GlyphCache::kSteps : 2;
    const bool snaps = !state_.exactEdges && !font->IsVertical() && size >= kWholeLinesFrom;
    // When `a` is 0 the line runs up or down the page and x is the coordinate across it; when `b`
    // is 0 that is y. Level text of 12 pixels thus gets whole pixels in y and all steps in x, and
    // at 30 pixels half steps in x. Below 8 pixels both keep all steps.
    const int stepsX = snaps && std::abs(glyphToPixels.a) < 1e-6 ? 1 : steps;
    const int stepsY = snaps && std::abs(glyphToPixels.b) < 1e-6 ? 1 : steps;
    for (size_t i = 0; i < codes_.size(); ++i) {
        const TextCode& code = codes_[i];
        const Point origin = origins_[i];
        // PixelPlace multiplies the coordinate and adds 1 << 30 in an int, so it must stay far
        // below that type's range. Written with a negation so that NaN is skipped too.
        if (!(std::abs(origin.x) < 1e8 && std::abs(origin.y) < 1e8)) continue;
        const PixelPlace x(origin.x, stepsX), y(origin.y, stepsY);
        // The bitmap depends only on the face, the code and the two steps, so equal letters at
        // equal fractions of a pixel share one; the callback makes it when it is needed.
        const GlyphBitmap& glyph = face->Get(code.code, x.step, y.step, [&](const Matrix& placed) {
            return type3 ? MakeType3Glyph(*type3, code, placed)
                         : glyphs.Draw(glyphs.Outline(font, code), placed, session_.scratch.rasterizer);
        });
        if (glyph.isDrawnEachTime) {
            DrawGlyph(code, MovedTo(glyphToPixels, origin));
            // Drawing the glyph may have put other ink on the canvas, and the next stamp needs the
            // text's own again.
            UseInk(state_.fill, state_.clip.box);
        } else {
            canvas_.Stamp(glyph, x.pixel, y.pixel, owner);
        }
    }
}

void ContentRenderer::DrawGlyph(const TextCode& code, const Matrix& toPixels) {
    if (const PageFont::Type3* type3 = state_.text.font->AsType3()) return DrawType3Glyph(*type3, code, toPixels);
    const ModeRow mode = kRenderModes[state_.text.renderMode];
    Path path;
    path.Append(session_.scratch.glyphs.Outline(state_.text.font, code), toPixels);
    if (path.IsEmpty()) return;
    const bool isShown = IsTextShown(toPixels);
    if (isShown && (mode.fill || mode.stroke)) PaintOutline(path, mode.fill, mode.stroke, FillRule::NonZero, true);
    // What is painted through letters is left out with them.
    if (isShown && mode.clip) textClip_.Append(path, {});
    // Set for a letter that is not shown as well, so that EndText clips to the outlines gathered,
    // even if there are none.
    clipsText_ |= mode.clip;
}

void ContentRenderer::RunGlyphProcedure(const PageFont::Type3& font, const IPtr<IPdfStreamObj>& procedure,
                                        Canvas& canvas, RenderGraphicsState state) {
    // Stops a glyph whose procedure shows text in its own font from running into itself without
    // end.
    const StreamGuard guard(session_, scope_->Source(), procedure);
    if (!guard) return;
    // The procedure starts without the font and settings of the text that shows it, but keeps the
    // rest of the state that it was given.
    state.text = {};
    const auto scope =
        font.resources ? std::make_shared<const ResourceScope>(scope_->Source(), font.resources, session_.cache, scope_)
                       : scope_;
    ContentRenderer(session_, canvas, scope, state).Run(guard.Content());
}

void ContentRenderer::DrawType3Glyph(const PageFont::Type3& font, const TextCode& code, const Matrix& toPixels) {
    if (code.code >= font.glyphProcedures.size() || !font.glyphProcedures[code.code]) return;
    RenderGraphicsState inside = state_;
    // Row vectors: the font matrix first takes glyph space to text space, then the glyph's place
    // takes it to pixels.
    inside.ctm = font.fontMatrix * toPixels;
    RunGlyphProcedure(font, font.glyphProcedures[code.code], canvas_, inside);
}

// A glyph that only gives its shape is drawn several times larger and then averaged, which places the small pictures of
// bitmap fonts to a fraction of a pixel.
GlyphBitmap ContentRenderer::MakeType3Glyph(const PageFont::Type3& font, const TextCode& code, const Matrix& toPixels) {
    constexpr int kFiner = 4;
    GlyphBitmap glyph;
    if (code.code >= font.glyphProcedures.size() || !font.glyphProcedures[code.code]) return glyph;
    // IsStopped heeds the budget only inside repeated streams. IsSpent is asked as well, because a
    // glyph cut short would otherwise be kept as if it were whole.
    const auto hasToEnd = [&] { return session_.IsStopped() || session_.work.IsSpent(); };
    if (hasToEnd()) {
        glyph.isDrawnEachTime = glyph.isUnfinished = true;
        return glyph;
    }
    const std::shared_ptr<const PsrContent> content =
        StreamContent(session_.cache.Values(), scope_->Source(), font.glyphProcedures[code.code]);
    const Matrix toFine = font.fontMatrix * toPixels * Matrix::Scale(kFiner, kFiner);
    Rect marks;
    // Operands 2 to 5 are the corners of the stated box. Without this operator the glyph may set
    // its own colours, so `marks` stays empty and the glyph is drawn each time.
    if (!content->ops.empty() && content->ops[0].op == PsrOperator::Type3WidthBox) {
        const auto number = [&](int index) { return OperandNumberOr(content->ops[0], index, 0); };
        marks = toFine.Apply(Rect{number(2), number(3), number(4), number(5)}.Normalised());
    }
    const double size = std::max(marks.Width(), marks.Height());
    const bool isNear = std::abs(marks.x0) < 1e6 && std::abs(marks.y0) < 1e6;
    // The limit is 3 * 4 * 100 = 1200 fine pixels, or 300 on the page. A box with NaN in it fails
    // these tests and is drawn each time too.
    glyph.isDrawnEachTime = marks.IsEmpty() || !isNear || !(size < 3 * kFiner * kMaxCachedSize);
    if (glyph.isDrawnEachTime) return glyph;

    // Some fonts state their boxes a little too small.
    const double margin = size / 4 + kFiner;
    // Rounding outward to whole pixels and multiplying back keeps the edges on multiples of 4, so
    // each page pixel has its full 4 by 4 block: -6 gives pixel -2 and fine edge -8.
    const auto low = [](double v) { return static_cast<int>(std::floor(v / kFiner)); };
    const auto high = [](double v) { return static_cast<int>(std::ceil(v / kFiner)); };
    const auto inFinePixels = [](const IntRect& box) {
        return IntRect{box.x0 * kFiner, box.y0 * kFiner, box.x1 * kFiner, box.y1 * kFiner};
    };
    // A fresh state, since the bitmap is used again under other colours and clips; only its alpha
    // is read.
    RenderGraphicsState state;
    state.ctm = toFine;
    state.clip.box = inFinePixels(
        {low(marks.x0 - margin), low(marks.y0 - margin), high(marks.x1 + margin), high(marks.y1 + margin)});
    Canvas canvas(state.clip.box, 0, session_.scratch);
    RunGlyphProcedure(font, font.glyphProcedures[code.code], canvas, state);

    // Others state one huge box for all glyphs, and each marks a corner of it.
    const IntRect marked = canvas.Marked();
    glyph = GlyphBitmap({low(marked.x0), low(marked.y0), high(marked.x1), high(marked.y1)});
    Bitmap fine;
    canvas.Finish(fine, inFinePixels(glyph.box));
    // Asked again, because the work may have run out halfway through the procedure.
    glyph.isUnfinished = hasToEnd();
    glyph.isDrawnEachTime = glyph.isUnfinished || !KeepsInside(fine, state.clip.box);
    for (int y = glyph.box.y0; y < glyph.box.y1; ++y) {
        for (int x = glyph.box.x0; x < glyph.box.x1; ++x) {
            // Averages the 16 fine alphas, with 8 added to round: 6 of them at 255 make 1530, and
            // 1538 / 16 gives 96.
            uint32_t sum = 0;
            for (int i = 0; i < kFiner * kFiner; ++i) {
                sum += Alpha(*fine.At(x * kFiner + i % kFiner, y * kFiner + i / kFiner));
            }
            *glyph.At(x, y) = static_cast<uint8_t>((sum + kFiner * kFiner / 2) / (kFiner * kFiner));
        }
    }
    return glyph;
}

void ContentRenderer::EndText() {
    // The flag decides and not the path, as an empty path can be a clip that lets nothing through.
    // Clipping waits until here so that letters of one text object do not clip each other.
    if (!clipsText_) return;
    Clip(state_, textClip_, FillRule::NonZero);
    textClip_.Clear();
    clipsText_ = false;
}

}  // namespace tavro
