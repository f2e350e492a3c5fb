/*
 * Draws the forms and images that a page names, along with transparency groups and soft masks. A
 * form runs in a nested ContentRenderer, straight on the current canvas where that gives the same
 * result. Otherwise PaintGroup draws it on a canvas of its own and places that with the group's
 * alpha, blend mode and soft mask. A soft mask is itself a form, drawn on a separate canvas
 * through DrawForm and reduced to one byte per pixel.
 */
#include <array>

#include "engine/image/functions/pdf_function.h"
#include "engine/render/content/blending_scan.h"
#include "engine/render/content/content_renderer.h"
#include "engine/render/paints/image_source.h"
#include "engine/render/raster/wide_vectors.h"

namespace tavro {

namespace {

uint32_t Luminosity(Pixel p) {
    // The weights add up to 256, so white stays 255 after the shift.
    return (77 * Channel(p, 0) + 151 * Channel(p, 1) + 28 * Channel(p, 2)) >> 8;
}

std::array<uint8_t, 256> ReadTransfer(const ObjectSource& source, const IPtr<IPdfDict>& mask) {
    const std::shared_ptr<const PdfFunction> function = ParsePdfFunction(source, source.ResolveKey(mask, "TR"));
    std::array<uint8_t, 256> table;
    // Works the function out once for each of the 256 byte values, so that masking a pixel is a
    // single lookup. A function 1 - x turns 51, or 0.2, into 0.8, the byte 204; without a function
    // the value stays as it is.
    for (size_t i = 0; i < table.size(); ++i) {
        double value = static_cast<double>(i) / 255;
        if (function) function->Evaluate({&value, 1}, {&value, 1});
        table[i] = ClampToByte(value);
    }
    return table;
}

// What the group of a luminosity mask is drawn on.
Pixel ReadBackdrop(const SoftMask& mask) {
    const ObjectSource& source = mask.scope->Source();
    const std::vector<double> color = source.Numbers(source.ResolveKey(mask.dict, "BC"));
    if (color.empty()) return OpaquePixel(0, 0, 0);
    const auto space = mask.scope->Space(source.ResolveKey(source.ResolveKeyDict(mask.form, "Group"), "CS"));
    // If the group names no usable space, the number of components picks a device space: four
    // numbers are read as CMYK.
    const Rgb rgb = (space ? space : ColorSpace::Device(static_cast<int>(color.size())))->ColorToRgb(color);
    return OpaquePixel(rgb.r, rgb.g, rgb.b);
}

}  // namespace

void ContentRenderer::DrawXObject(std::string_view name) {
    if (IsHidden()) return;
    const IPtr<IPdfStreamObj> object = AsStream(scope_->Find("XObject", name));
    if (!object) return;
    const ObjectSource& source = scope_->Source();
    if (const IPtr<IPdfObj> layer = object->Get("OC")) {
        if (!session_.layers.IsVisible(source, layer)) return;
    }
    // A stream with a BBox is drawn as a form even if its Subtype is missing or unknown.
    const std::string kind = source.NameKey(object, "Subtype");
    if (kind == "Image") {
        DrawImageXObject(object, false);
    } else if (kind == "Form" || object->Has("BBox")) {
        DrawForm(object);
    }
}

void ContentRenderer::DrawForm(const IPtr<IPdfStreamObj>& form) {
    const ObjectSource& source = scope_->Source();
    RenderGraphicsState inside = state_;
    inside.ctm = ReadMatrix(source, form) * state_.ctm;
    const std::optional<Rect> box = ReadBBox(source, form);
    const IntRect area = box ? IntRect::Around(inside.ctm.Apply(*box)).Intersected(state_.clip.box) : state_.clip.box;
    // Leaves before the guard is made, so a form out of sight costs no work and does not count as
    // drawn before.
    if ((box && box->IsEmpty()) || area.IsEmpty()) return;
    const StreamGuard guard(session_, source, form);
    if (!guard) return;
    if (box) {
        Path outline;
        // The box is clipped as an outline under the form's matrix, since a turned box covers less
        // than the upright area around it.
        outline.AddRect(*box, inside.ctm);
        inside.KeepClip();
        Clip(inside, outline, FillRule::NonZero);
        if (inside.clip.box.IsEmpty()) return;
    }

    const IPtr<IPdfDict> group = source.ResolveKeyDict(form, "Group");
    if (group && source.NameKey(group, "S") == "Transparency") {
        DrawGroupForm(form, group, guard.Content(), std::move(inside));
    } else {
        ContentRenderer(session_, canvas_, InnerScope(scope_, form), inside).Run(guard.Content());
    }
}

void ContentRenderer::DrawGroupForm(const IPtr<IPdfStreamObj>& form, const IPtr<IPdfDict>& dict,
                                    const PsrContent& content, RenderGraphicsState inside) {
    const ObjectSource& source = scope_->Source();
    // Alpha and blend mode go to the group as a whole and are reset for its content. Applied to
    // both, an alpha of one half would come out as a quarter.
    Group group{inside.clip, GetBoolOr(source.ResolveKey(dict, "I"), false),
                GetBoolOr(source.ResolveKey(dict, "K"), false), state_.blendMode, state_.fill.alpha};
    // Has to be read before the next line makes the alpha full.
    inside.isInSheerGroup |= inside.fill.alpha < 255;
    inside.fill.alpha = inside.stroke.alpha = 255;
    inside.blendMode = TBlendMode::Normal;
    inside.softMask = nullptr;
    const auto draw = [&](Canvas& canvas) {
        ContentRenderer(session_, canvas, InnerScope(scope_, form), inside).Run(content);
    };

    // Most groups come out the same without a canvas of their own.
    const bool isPlainObject =
        group.alpha == 255 && group.blendMode == TBlendMode::Normal && !state_.softMask && !canvas_.IsKnockout();
    // Isolation only matters if something inside blends with what lies below it, so an isolated
    // group without such blending can go straight on the canvas. The scan comes last because it is
    // needed only for isolated groups.
    if (isPlainObject && !group.isKnockout &&
        (!group.isIsolated || ScanFormBlending(session_, scope_, form) == Blending::None)) {
        return draw(canvas_);
    }
    // `draw` holds `inside` by reference and so sees this change. The direct path above returns
    // first and keeps the mask, as nothing would apply it later.
    inside.clip.mask = nullptr;  // applied when the group is painted
    PaintGroup(group, draw);
}

void ContentRenderer::PaintGroup(const Group& group, const std::function<void(Canvas&)>& draw) {
    const IntRect& area = group.clip.box;
    if (area.IsEmpty()) return;
    auto canvas = std::make_unique<Canvas>(canvas_, area, Canvas::Group{group.isIsolated, group.isKnockout});
    {
        // Counts the canvas only while its content is drawn, which is what StreamGuard limits.
        const OpenCanvas open(session_);
        draw(*canvas);
    }
    // Only what was marked is paid for, masked and composited; a group that painted nothing needs
    // no soft mask at all.
    const IntRect marked = canvas->Marked();
    if (marked.IsEmpty()) return;
    session_.work.Spend(marked, WorkBudget::kComposited);
    canvas_.Use({group.clip, {BuildSoftMask(marked), group.blendMode, group.alpha, state_.alphaIsShape}});
    canvas_.Place(std::move(canvas));
}

std::shared_ptr<const Mask> ContentRenderer::BuildSoftMask(const IntRect& needed) {
    if (!state_.softMask) return nullptr;
    const SoftMask& soft = *state_.softMask;
    // The matrix is part of the key, because one mask dictionary set under two matrices gives two
    // different masks.
    return session_.softMasks.Get({soft.dict.get(), soft.ctm}, needed, canvas_.Box(), [&](const IntRect& area) {
        std::shared_ptr<const Mask> mask = DrawSoftMask(soft, area);
        return PreparedPaints<Mask>::Prepared{mask, area, mask->shares.size()};
    });
}

std::shared_ptr<const Mask> ContentRenderer::DrawSoftMask(const SoftMask& soft, IntRect area) {
    const ObjectSource& source = soft.scope->Source();
    if (const std::optional<Rect> box = ReadBBox(source, soft.form)) {
        // Beyond the form's box nothing is painted, so the mask need not store those pixels:
        // `outside` answers for them.
        area = area.Intersected(IntRect::Around((ReadMatrix(source, soft.form) * soft.ctm).Apply(*box)));
    }
    const bool isLuminosity = source.NameKey(soft.dict, "S") == "Luminosity";
    const std::array<uint8_t, 256> transfer = ReadTransfer(source, soft.dict);
    bool hasTransfer = false;
    for (size_t i = 0; i < transfer.size(); ++i) hasTransfer |= transfer[i] != i;
    const Pixel ground = isLuminosity ? ReadBackdrop(soft) : 0;
    const auto mask = std::make_shared<Mask>(area.IsEmpty() ? IntRect() : area);
    // What an unpainted pixel comes to: with a black ground and a transfer function of 1 - x this
    // is 255, so everything outside the form shows. For an alpha mask the ground is transparent
    // and the entry is the one for 0.
    mask->outside = transfer[Luminosity(ground)];
    if (area.IsEmpty()) return mask;

    session_.work.Spend(area, WorkBudget::kComposited);
    // The mask is drawn with the matrix and scope stored in it and otherwise a fresh state, so the
    // current colour, alpha and clip do not get into it.
    RenderGraphicsState state;
    state.ctm = soft.ctm;
    state.clip.box = area;
    state.exactEdges = state_.exactEdges;
    const OpenCanvas open(session_);
    Canvas canvas(area, ground, session_.scratch, session_.cancel);
    ContentRenderer(session_, canvas, soft.scope, state).DrawForm(soft.form);
    canvas.Finish([&](const Bitmap& strip) {
        // Strips are written straight into the mask's rows, one byte for each pixel, which needs
        // both to have the same width.
        const std::span shares(mask->At(area.x0, strip.box.y0), strip.pixels.size());
        Vectorised([=, pixels = strip.pixels.data()] {
            for (size_t i = 0; i < shares.size(); ++i)
                shares[i] = static_cast<uint8_t>(isLuminosity ? Luminosity(pixels[i]) : Alpha(pixels[i]));
        });
        // The transfer is a pass of its own, so the loop above stays free of table lookups and can
        // be vectorised.
        if (!hasTransfer) return;
        for (uint8_t& share : shares) share = transfer[share];
    });
    return mask;
}

void ContentRenderer::DrawImageXObject(const IPtr<IPdfStreamObj>& image, bool isInline) {
    if (session_.ink == ShownInk::SheerShapesAlone) return;
    const ImagePlacement placement(state_.ctm);
    const IntRect area = placement.Area().Intersected(state_.clip.box);
    // A matrix without an inverse flattens the image to a line or point.
    if (area.IsEmpty() || !state_.ctm.IsInvertible()) return;
    const std::shared_ptr<const Picture> picture = LoadPicture(*scope_, image, placement, isInline);
    if (!picture) return;

    const Paint& paint = state_.fill;
    const auto fill = [&](std::shared_ptr<const PaintSource> source) {
        UseInk(std::move(source), paint.alpha, area);
        placement.IsAligned() ? canvas_.FillArea(area) : canvas_.Fill(placement.Outline(), FillRule::NonZero);
    };
    if (!picture->isStencil) {
        // An image's own soft mask takes the place of the graphics state's.
        const std::shared_ptr<const SoftMask> softMask = state_.softMask;
        // Taken out of the state only while `fill` runs, and put back for whatever is drawn next.
        if (softMask && AsStream(scope_->Source().ResolveKey(image, "SMask"))) state_.softMask = nullptr;
        fill(MakeImageSource(picture, placement, area));
        state_.softMask = softMask;
    } else if (!paint.paintsNothing) {
        const std::shared_ptr<const PaintSource> pattern = paint.pattern ? MakePatternSampler(paint, area) : nullptr;
        // A pattern that cannot be made leaves the stencil unpainted; the plain colour does not
        // stand in for it.
        if (paint.pattern && !pattern) return;
        fill(MakeStencilSource(picture, placement, area, paint.color, pattern));
    }
}

}  // namespace tavro
