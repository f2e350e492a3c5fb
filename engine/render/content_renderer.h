#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "engine/content/content_ops.h"
#include "engine/content/optional_content.h"
#include "engine/image/image_decoder.h"
#include "engine/render/graphics_state.h"
#include "engine/render/render_scratch.h"

namespace tavro {

// What all content streams of one render share.
struct RenderSession {
    RenderCache& cache;
    RenderScratch& scratch;
    const OptionalContent& layers;
    const std::atomic<bool>* cancel = nullptr;
    bool thinLines = false;
    bool exactEdges = false;

    // A form may be shown a million times by forms that show each other; the page has to end all the same.
    int64_t operationsLeft = 50'000'000;
    std::vector<const void*> activeStreams{};  // none draws itself

    bool IsStopped() const { return operationsLeft <= 0 || (cancel && cancel->load(std::memory_order_relaxed)); }
};

// Draws one content stream onto a surface: a page, a form, a pattern's cell, a glyph. Streams inside it get a renderer
// of their own, so that nothing they leave open reaches this one.
class ContentRenderer {
  public:
    ContentRenderer(RenderSession& session, Surface& surface, std::shared_ptr<const ResourceScope> scope,
                    const RenderGraphicsState& state);

    void Run(const PsrContent& content);
    // A form with its matrix, box and group, at the current matrix.
    void DrawForm(const IPtr<IPdfStreamObj>& form);
    // Colour operators have no effect: for uncoloured patterns and glyphs.
    void IgnoreColors() { ignoresColors_ = true; }

  private:
    void Execute(const PsrOp& op);
    void ExecuteState(const PsrOp& op);
    void ExecutePath(const PsrOp& op);
    void ExecuteColor(const PsrOp& op);
    void ExecuteText(const PsrOp& op);
    void ExecuteMarked(const PsrOp& op);

    // Graphics state
    void Restore();
    void ApplyExtGState(const IPtr<IPdfDict>& dict);
    void SetDashes(std::span<const double> dashes, double phase);

    // Colour
    void SetColorSpace(Paint& paint, std::string_view name);
    void SetColor(Paint& paint, const std::shared_ptr<const ColorSpace>& space, const PsrOp& op);
    void SetColorOrPattern(Paint& paint, const PsrOp& op);

    // Paths
    void PaintPath(bool fill, bool stroke, FillRule rule);
    void EndPath();
    void StrokeOutline(const Path& path, LineFit fit);
    void PaintShape(const PolygonList& shape, FillRule rule, Paint& paint);
    // Calls draw(painter) with a painter for the paint, or not at all when it leaves no mark.
    template <class Draw>
    void WithPainter(Paint& paint, Draw&& draw);
    Compositing CompositingFor(uint8_t alpha);

    // Text
    void ShowString(std::string_view bytes);
    void ShowArray(const PsrOperand& array);
    void MoveTextLine(double x, double y);
    void AdvanceText(double x, double y);
    Matrix GlyphToPixels(const TextCode& code) const;
    void AdvanceOver(const TextCode& code);
    void DrawCachedGlyphs(Painter& painter);
    void DrawGlyph(const TextCode& code, const Matrix& toPixels);
    GlyphBitmap MakeType3Glyph(const PageFont::Type3& font, const TextCode& code, const Matrix& toPixels);
    void RunGlyphProcedure(const PageFont::Type3& font, const IPtr<IPdfStreamObj>& procedure, Surface& surface,
                           RenderGraphicsState state);
    void DrawType3Glyph(const PageFont::Type3& font, const TextCode& code, const Matrix& toPixels);
    void EndText();

    // XObjects
    void DrawXObject(std::string_view name);
    void DrawGroupForm(const IPtr<IPdfStreamObj>& form, const IPtr<IPdfDict>& group, const RenderGraphicsState& inside);
    void DrawContent(const IPtr<IPdfStreamObj>& stream, Surface& surface, const RenderGraphicsState& state);
    const Mask* BuildSoftMask();
    void DrawImageXObject(const IPtr<IPdfStreamObj>& image, bool isInline);

    // Patterns and shadings
    const PaintSource* MakePatternSampler(PatternPaint& paint);
    void PrepareTiling(PatternPaint& paint, const IPtr<IPdfStreamObj>& pattern, const Matrix& toPixels);
    void RasterizeShading(const IPtr<IPdfObj>& shading);

    bool IsHidden() const { return hiddenDepth_ > 0; }

    RenderSession& session_;
    Surface& surface_;
    const std::shared_ptr<const ResourceScope> scope_;
    const Matrix base_;  // the matrix at the start, which pattern matrices lead to
    RenderGraphicsState state_;
    std::vector<RenderGraphicsState> saved_;
    size_t unsaved_ = 0;  // beyond the limit, only counted
    bool ignoresColors_ = false;

    Path path_;  // in pixels
    Point current_;
    bool hasPendingClip_ = false;
    FillRule pendingClipRule_ = FillRule::NonZero;
    PolygonList shape_;  // reused

    Matrix textMatrix_, lineMatrix_;
    Path textClip_;
    bool clipsText_ = false;
    std::vector<TextCode> codes_;

    std::vector<bool> markedHides_;  // for each open marked sequence, whether it hides what is in it
    int hiddenDepth_ = 0;
};

}  // namespace tavro
