#include <array>

#include "engine/image/pdf_function.h"
#include "engine/render/blending_scan.h"
#include "engine/render/content_renderer_paint.h"
#include "engine/render/image_source.h"

namespace tavro {

namespace {

// A finished group as paint for the surface below.
class GroupSource : public PaintSource {
  public:
    explicit GroupSource(const Surface& group) : group_(group) {}
    void Row(int x, int y, int count, Pixel* pixels) const override {
        std::copy_n(group_.bitmap.At(x, y), count, pixels);
    }
    bool Shape(int x, int y, int count, uint8_t* shares) const override {
        if (group_.shape.empty()) return false;
        std::copy_n(group_.shape.data() + (group_.bitmap.At(x, y) - group_.bitmap.pixels.data()), count, shares);
        return true;
    }

  private:
    const Surface& group_;
};

uint32_t Luminosity(Pixel p) {
    return (77 * Channel(p, 0) + 151 * Channel(p, 1) + 28 * Channel(p, 2)) >> 8;
}

std::array<uint8_t, 256> ReadTransfer(const ObjectSource& source, const IPtr<IPdfDict>& mask) {
    const std::shared_ptr<const PdfFunction> function = ParsePdfFunction(source, source.ResolveKey(mask, "TR"));
    std::array<uint8_t, 256> table;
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
    if ((box && box->IsEmpty()) || area.IsEmpty()) return;
    const StreamGuard guard(session_, source, form);
    if (!guard) return;
    if (box) {
        Path outline;
        outline.AddRect(*box, inside.ctm);
        inside.KeepClip();
        Clip(inside, outline, FillRule::NonZero);
        if (inside.clip.box.IsEmpty()) return;
    }

    const IPtr<IPdfDict> group = source.ResolveKeyDict(form, "Group");
    if (group && source.NameKey(group, "S") == "Transparency") {
        DrawGroupForm(form, group, guard.Content(), std::move(inside));
    } else {
        ContentRenderer(session_, surface_, InnerScope(scope_, form), inside).Run(guard.Content());
    }
}

void ContentRenderer::DrawGroupForm(const IPtr<IPdfStreamObj>& form, const IPtr<IPdfDict>& dict,
                                    const PsrContent& content, RenderGraphicsState inside) {
    const ObjectSource& source = scope_->Source();
    Group group{inside.clip, GetBoolOr(source.ResolveKey(dict, "I"), false),
                GetBoolOr(source.ResolveKey(dict, "K"), false), state_.blendMode, state_.fill.alpha};
    inside.fill.alpha = inside.stroke.alpha = 255;
    inside.blendMode = TBlendMode::Normal;
    inside.softMask = nullptr;
    const auto draw = [&](Surface& surface) {
        ContentRenderer(session_, surface, InnerScope(scope_, form), inside).Run(content);
    };

    // Most groups come out the same without a surface of their own.
    const bool isPlainObject =
        group.alpha == 255 && group.blendMode == TBlendMode::Normal && !state_.softMask && !surface_.isKnockout;
    if (isPlainObject && !group.isKnockout &&
        (!group.isIsolated || ScanFormBlending(session_, scope_, form) == Blending::None)) {
        return draw(surface_);
    }
    inside.clip.mask = nullptr;  // applied when the group is painted
    PaintGroup(group, draw);
}

void ContentRenderer::PaintGroup(const Group& group, const std::function<void(Surface&)>& draw) {
    const IntRect& area = group.clip.box;
    if (area.IsEmpty()) return;
    session_.work.Spend(area, WorkBudget::kComposited);
    const std::shared_ptr<const Mask> softMask = BuildSoftMask(area);
    Surface surface;
    surface.bitmap = Bitmap(area, 0);
    // In a knockout group every object stands on what that group started from.
    if (!group.isIsolated) surface.backdrop = surface_.isKnockout ? surface_.backdrop : &surface_;
    surface.isKnockout = group.isKnockout;
    if (surface_.isKnockout || !surface_.shape.empty()) surface.KeepShape();
    draw(surface);

    const GroupSource result(surface);
    Painter painter(surface_, group.clip, {softMask.get(), group.blendMode, group.alpha}, result);
    FillArea(area, group.clip, painter);
}

std::shared_ptr<const Mask> ContentRenderer::BuildSoftMask(const IntRect& needed) {
    if (!state_.softMask) return nullptr;
    const SoftMask& soft = *state_.softMask;
    return session_.softMasks.Get({soft.dict.get(), soft.ctm}, needed, surface_.bitmap.box, [&](const IntRect& area) {
        std::shared_ptr<const Mask> mask = DrawSoftMask(soft, area);
        return PreparedPaints<Mask>::Prepared{mask, area, mask->shares.size()};
    });
}

std::shared_ptr<const Mask> ContentRenderer::DrawSoftMask(const SoftMask& soft, IntRect area) {
    const ObjectSource& source = soft.scope->Source();
    if (const std::optional<Rect> box = ReadBBox(source, soft.form)) {
        area = area.Intersected(IntRect::Around((ReadMatrix(source, soft.form) * soft.ctm).Apply(*box)));
    }
    const bool isLuminosity = source.NameKey(soft.dict, "S") == "Luminosity";
    const std::array<uint8_t, 256> transfer = ReadTransfer(source, soft.dict);
    const Pixel ground = isLuminosity ? ReadBackdrop(soft) : 0;
    const auto mask = std::make_shared<Mask>(area.IsEmpty() ? IntRect() : area);
    mask->outside = transfer[Luminosity(ground)];
    if (area.IsEmpty()) return mask;

    session_.work.Spend(area, WorkBudget::kComposited);
    RenderGraphicsState state;
    state.ctm = soft.ctm;
    state.clip.box = area;
    state.exactEdges = state_.exactEdges;
    Surface surface;
    surface.bitmap = Bitmap(area, ground);
    ContentRenderer(session_, surface, soft.scope, state).DrawForm(soft.form);
    std::ranges::transform(surface.bitmap.pixels, mask->shares.begin(),
                           [&](Pixel p) { return transfer[isLuminosity ? Luminosity(p) : Alpha(p)]; });
    return mask;
}

void ContentRenderer::DrawImageXObject(const IPtr<IPdfStreamObj>& image, bool isInline) {
    const ImagePlacement placement(state_.ctm);
    const IntRect area = placement.Area().Intersected(state_.clip.box);
    if (area.IsEmpty() || !state_.ctm.IsInvertible()) return;
    const std::shared_ptr<const Picture> picture = LoadPicture(*scope_, image, placement, isInline);
    if (!picture) return;
    constexpr size_t kBytesPerUnit = 200;
    session_.work.Spend(picture->ByteSize() / kBytesPerUnit);

    const auto fill = [&](Painter& painter) {
        if (placement.IsAligned()) return FillArea(area, state_.clip, painter);
        Fill(session_.scratch.rasterizer, placement.Outline(), FillRule::NonZero, state_.clip, painter);
    };
    const Paint& paint = state_.fill;
    if (!picture->isStencil) {
        // An image's own soft mask takes the place of the graphics state's.
        const std::shared_ptr<const SoftMask> softMask = state_.softMask;
        if (softMask && AsStream(scope_->Source().ResolveKey(image, "SMask"))) state_.softMask = nullptr;
        WithPainter(*MakeImageSource(*picture, placement, area), paint.alpha, area, fill);
        state_.softMask = softMask;
    } else if (!paint.paintsNothing) {
        const std::shared_ptr<const PaintSource> pattern = paint.pattern ? MakePatternSampler(paint, area) : nullptr;
        if (paint.pattern && !pattern) return;
        WithPainter(*MakeStencilSource(*picture, placement, area, paint.color, pattern.get()), paint.alpha, area, fill);
    }
}

}  // namespace tavro
