#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/render/content/graphics_state.h"
#include "engine/render/content/render_session.h"
#include "engine/render/raster/canvas.h"

namespace tavro {

// Draws one content stream onto a canvas: a page, a form, a pattern's cell, a glyph. Streams inside it get a renderer
// of their own, so that nothing they leave open reaches this one.
class ContentRenderer {
  public:
    ContentRenderer(RenderSession& session, Canvas& canvas, std::shared_ptr<const ResourceScope> scope,
                    const RenderGraphicsState& state);

    void Run(const PsrContent& content);
    // A form with its matrix, box and group, at the current matrix.
    void DrawForm(const IPtr<IPdfStreamObj>& form);

  private:
    // How a transparency group comes onto the canvas; the soft mask is the current one.
    struct Group {
        ClipRegion clip;
        bool isIsolated = false, isKnockout = false;
        TBlendMode blendMode = TBlendMode::Normal;
        uint8_t alpha = 255;
    };

    void Execute(const PsrOp& op);
    void ExecuteState(const PsrOp& op);
    void ExecutePath(const PsrOp& op);
    void ExecuteColor(const PsrOp& op);
    void ExecuteText(const PsrOp& op);
    void ExecuteMarked(const PsrOp& op);

    // Graphics state
    void Save();
    void Restore();
    void ApplyExtGState(const IPtr<IPdfDict>& dict);
    void SetDashes(std::span<const double> dashes, double phase);

    // Colour
    void SetColorSpace(Paint& paint, std::string_view name);
    void SetColor(Paint& paint, const std::shared_ptr<const ColorSpace>& space, const PsrOp& op);
    void SetColorOrPattern(Paint& paint, const PsrOp& op);

    // Paths
    void PaintPath(bool fill, bool stroke, FillRule rule);
    void PaintOutline(const Path& path, bool fill, bool stroke, FillRule rule, bool isGlyph);
    void EndPath();
    void Clip(RenderGraphicsState& state, const Path& path, FillRule rule);
    void PaintShape(const PolygonList& shape, FillRule rule, const Paint& paint);
    // Give the canvas an ink that is good within the area, for the next marks. False when it would leave none.
    bool UseInk(const Paint& paint, const IntRect& area);
    void UseInk(std::shared_ptr<const PaintSource> source, uint8_t alpha, const IntRect& area);

    // Text
    void ShowText(const PsrOp& op);  // a string, or an array of strings and shifts
    void LayOutText(std::span<const PsrOperand> items);
    bool IsTextShown(const Matrix& glyphToPixels) const;
    bool TakeLettersLeftOut();
    void DrawCachedGlyphs(const Matrix& glyphToPixels);
    void DrawGlyph(const TextCode& code, const Matrix& toPixels);
    GlyphBitmap MakeType3Glyph(const PageFont::Type3& font, const TextCode& code, const Matrix& toPixels);
    void RunGlyphProcedure(const PageFont::Type3& font, const IPtr<IPdfStreamObj>& procedure, Canvas& canvas,
                           RenderGraphicsState state);
    void DrawType3Glyph(const PageFont::Type3& font, const TextCode& code, const Matrix& toPixels);
    void EndText();

    // XObjects
    void DrawXObject(std::string_view name);
    void DrawGroupForm(const IPtr<IPdfStreamObj>& form, const IPtr<IPdfDict>& dict, const PsrContent& content,
                       RenderGraphicsState inside);
    void PaintGroup(const Group& group, const std::function<void(Canvas&)>& draw);
    std::shared_ptr<const Mask> BuildSoftMask(const IntRect& needed);  // the current one; null without
    std::shared_ptr<const Mask> DrawSoftMask(const SoftMask& soft, IntRect area);
    void DrawImageXObject(const IPtr<IPdfStreamObj>& image, bool isInline);

    // Patterns and shadings
    std::shared_ptr<const PaintSource> MakePatternSampler(const Paint& paint, const IntRect& needed);
    void RasterizeShading(const IPtr<IPdfObj>& shading);

    bool IsHidden() const { return hiddenDepth_ > 0; }

    RenderSession& session_;
    Canvas& canvas_;
    const std::shared_ptr<const ResourceScope> scope_;
    const Matrix base_;  // the matrix at the start, which pattern matrices lead to
    RenderGraphicsState state_;
    std::vector<RenderGraphicsState> saved_;

    Path path_;  // in pixels
    Point current_, subpathStart_;
    bool hasPendingClip_ = false;
    FillRule pendingClipRule_ = FillRule::NonZero;
    PolygonList shape_, strokeShape_;  // reused

    TextMatrices textMatrices_;
    Path textClip_;
    bool clipsText_ = false;
    std::vector<TextCode> codes_;
    std::vector<Point> origins_;  // of those, in pixels

    std::vector<bool> markedHides_;  // for each open marked sequence, whether it hides what is in it
    int hiddenDepth_ = 0;
};

}  // namespace tavro
