/*
 * Draws the XObjects that a content stream names: images, plain forms, transparency groups and the
 * forms behind soft masks. DrawXObject looks up the name and its layer, then sends images to
 * DrawImageXObject and forms to DrawForm, which sets matrix and clip. A form's content runs in a
 * nested renderer, either on the current surface or, for a group that needs it, on one of its own
 * that is then painted as a whole. Soft masks are built on first use by drawing their form through
 * the same DrawForm.
 */
#include "engine/content/cached_values.h"
#include "engine/image/image_decoder.h"
#include "engine/image/pdf_function.h"
#include "engine/render/content_renderer_paint.h"
#include "engine/render/image_source.h"
#include "engine/render/stream_guard.h"

namespace tavro {

namespace {

// The corners may come in any order: 100 50 0 0 becomes 0 0 100 50. Fewer than four numbers give
// an empty box, and DrawForm then draws nothing.
Rect ReadBox(const ObjectSource& source, const IPtr<IPdfDict>& dict) {
    const std::vector<double> box = source.Numbers(source.ResolveKey(dict, "BBox"));
    return box.size() < 4 ? Rect() : Rect{box[0], box[1], box[2], box[3]}.Normalised();
}

// The identity when the matrix is lacking or has fewer than six numbers.
Matrix ReadMatrix(const ObjectSource& source, const IPtr<IPdfDict>& dict) {
    const std::vector<double> m = source.Numbers(source.ResolveKey(dict, "Matrix"));
    return m.size() < 6 ? Matrix() : Matrix{m[0], m[1], m[2], m[3], m[4], m[5]};
}

// A finished group as paint for the surface below.
class GroupSource : public PaintSource {
  public:
    // Keeps a reference, so the surface must outlive this source and any painter that uses it.
    explicit GroupSource(const Surface& group) : group_(group) {}
    // Copies without checking bounds: the run must lie within the group's bitmap. DrawGroupForm
    // keeps to this by filling just the box that it made the bitmap for.
    void Row(int x, int y, int count, Pixel* pixels) const override {
        std::copy_n(group_.bitmap.At(x, y), count, pixels);
    }
    bool Shape(int x, int y, int count, uint8_t* shares) const override {
        if (group_.shape.empty()) return false;
        // The shape has one entry for each pixel in the same order, so the pixel's offset in the
        // bitmap is its index.
        std::copy_n(group_.shape.data() + (group_.bitmap.At(x, y) - group_.bitmap.pixels.data()), count, shares);
        return true;
    }

  private:
    const Surface& group_;
};

bool HasPlainStates(const ObjectSource& source, const IPtr<IPdfDict>& resources, int depth) {
    constexpr int kMaxDepth = 6;
    // False is the careful answer, since it only costs a surface. It also ends the search in forms
    // that contain themselves.
    if (depth > kMaxDepth) return false;
    const IPtr<IPdfDict> states = source.ResolveKeyDict(resources, "ExtGState");
    for (uint32_t i = 0; states && i < states->Count(); ++i) {
        const IPtr<IPdfDict> state = source.ResolveDict(states->ValueAt(i));
        if (!state) continue;
        const std::string mode = source.NameKey(state, "BM");
        // A blend mode given as an array counts as blending, whatever it lists.
        if (source.ResolveKeyArray(state, "BM") || (!mode.empty() && mode != "Normal" && mode != "Compatible"))
            return false;
        if (source.RealKey(state, "ca", 1) < 1 || source.RealKey(state, "CA", 1) < 1) return false;
        // Only a dictionary is a mask; the name None, which turns masking off, passes.
        if (source.ResolveKeyDict(state, "SMask")) return false;
    }
    const IPtr<IPdfDict> objects = source.ResolveKeyDict(resources, "XObject");
    for (uint32_t i = 0; objects && i < objects->Count(); ++i) {
        const IPtr<IPdfDict> object = source.ResolveDict(objects->ValueAt(i));
        if (!object || source.NameKey(object, "Subtype") != "Form") continue;
        if (!HasPlainStates(source, source.ResolveKeyDict(object, "Resources"), depth + 1)) return false;
    }
    return true;
}

}  // namespace

bool HasPlainStates(RenderCache& cache, const ObjectSource& source, const IPtr<IPdfDict>& owner,
                    const IPtr<IPdfDict>& resources) {
    // The answer is kept under the owner, not the resources, so an owner must always be passed
    // with its own.
    return *cache.Get<bool>(
        RenderCache::Kind::PlainStates, owner, 0,
        [&] { return std::make_shared<const bool>(HasPlainStates(source, resources, 0)); },
        [](bool) { return size_t{0}; });
}

std::shared_ptr<const PsrContent> StreamContent(RenderSession& session, const ObjectSource& source,
                                                const IPtr<IPdfStreamObj>& stream) {
    return StreamContent(session.cache.Values(), source, stream);
}

void ContentRenderer::DrawXObject(std::string_view name) {
    if (IsHidden()) return;
    const IPtr<IPdfStreamObj> object = AsStream(scope_->Find("XObject", name));
    if (!object) return;
    const ObjectSource& source = scope_->Source();
    // The layer is asked before the kind, so nothing hidden is decoded or run.
    if (const IPtr<IPdfObj> layer = object->Get("OC")) {
        if (!session_.layers.IsVisible(source, layer)) return;
    }
    const std::string kind = source.NameKey(object, "Subtype");
    if (kind == "Image") {
        // A stream with a bounding box is drawn as a form even when its subtype does not say so.
        DrawImageXObject(object, false);
    } else if (kind == "Form" || object->Has("BBox")) {
        DrawForm(object);
    }
}

void ContentRenderer::DrawForm(const IPtr<IPdfStreamObj>& form) {
    // Stays in force until the form is drawn, which keeps a form from drawing itself without end.
    const StreamGuard guard(session_, form.get());
    if (!guard) return;
    const ObjectSource& source = scope_->Source();
    // The form works on a copy, so nothing that it sets reaches the stream that drew it.
    RenderGraphicsState inside = state_;
    inside.ctm = ReadMatrix(source, form) * state_.ctm;
    const Rect box = ReadBox(source, form);
    if (box.IsEmpty()) return;
    Path outline;
    outline.AddRect(box, inside.ctm);
    // The box is turned by the form's matrix before it clips, so a rotated form is cut along its
    // slanted edges.
    inside.clip.Intersect(outline, FillRule::NonZero, session_.scratch.rasterizer);
    if (inside.clip.box.IsEmpty()) return;

    const IPtr<IPdfDict> group = source.ResolveKeyDict(form, "Group");
    if (group && source.NameKey(group, "S") == "Transparency") {
        DrawGroupForm(form, group, inside);
    } else {
        DrawContent(form, surface_, inside);
    }
}

// Enters no StreamGuard itself; DrawForm holds one around it.
void ContentRenderer::DrawContent(const IPtr<IPdfStreamObj>& stream, Surface& surface,
                                  const RenderGraphicsState& state) {
    const ObjectSource& source = scope_->Source();
    const IPtr<IPdfDict> resources = source.ResolveKeyDict(stream, "Resources");
    // Old files leave a form's resources to the page.
    const auto scope = resources ? std::make_shared<const ResourceScope>(source, resources, session_.cache) : scope_;
    ContentRenderer renderer(session_, surface, scope, state);
    // A nested renderer starts with its own flag, so without this a form could set colours where
    // the outer stream may not.
    renderer.ignoresColors_ = ignoresColors_;
    renderer.Run(*StreamContent(session_, source, stream));
}

void ContentRenderer::DrawGroupForm(const IPtr<IPdfStreamObj>& form, const IPtr<IPdfDict>& group,
                                    const RenderGraphicsState& inside) {
    const ObjectSource& source = scope_->Source();
    const bool isIsolated = GetBoolOr(source.ResolveKey(group, "I"), false);
    const bool isKnockout = GetBoolOr(source.ResolveKey(group, "K"), false);
    // The group is painted at full strength with nothing to blend, mask or knock out. Then it can
    // go straight to the surface below if it is neither isolated nor a knockout, or if its own
    // states are plain too.
    const bool isPlainObject =
        state_.fill.alpha == 255 && state_.blendMode == TBlendMode::Normal && !state_.softMask && !surface_.isKnockout;
    if (isPlainObject && ((!isIsolated && !isKnockout) ||
                          HasPlainStates(session_.cache, source, form, source.ResolveKeyDict(form, "Resources")))) {
        return DrawContent(form, surface_, inside);
    }

    Surface surface;
    surface.bitmap = Bitmap(inside.clip.box, 0);
    // A group that is not isolated sees what lies below it; an isolated one starts from nothing.
    surface.backdrop = isIsolated ? nullptr : &surface_;
    surface.isKnockout = isKnockout;
    // The surface below needs to know where the group drew, if it is a knockout or keeps its own
    // shape.
    if (surface_.isKnockout || !surface_.shape.empty()) surface.KeepShape();
    RenderGraphicsState state = inside;
    state.clip.mask = nullptr;  // applied when the group is painted
    // Opacity, blending and mask belong to the group as a whole. At half opacity, two overlapping
    // shapes would otherwise show through each other and then be faded a second time.
    state.fill.alpha = state.stroke.alpha = 255;
    state.blendMode = TBlendMode::Normal;
    state.softMask = nullptr;
    DrawContent(form, surface, state);

    const GroupSource result(surface);
    // Takes the opacity from state_, because the state of the group was reset to opaque above.
    Painter painter(surface_, inside.clip, CompositingFor(state_.fill.alpha), result);
    FillArea(inside.clip.box, inside.clip, painter);
}

const Mask* ContentRenderer::BuildSoftMask() {
    if (!state_.softMask) return nullptr;
    SoftMask& soft = *state_.softMask;
    // Built once and kept in the SoftMask, so later calls return the same mask.
    if (soft.mask) return soft.mask.get();

    const ObjectSource& source = soft.scope->Source();
    const bool isLuminosity = source.NameKey(soft.dict, "S") == "Luminosity";
    const IPtr<IPdfStreamObj> form = AsStream(source.ResolveKey(soft.dict, "G"));
    const std::shared_ptr<const PdfFunction> transfer = ParsePdfFunction(source, source.ResolveKey(soft.dict, "TR"));
    uint8_t transferred[256];
    // Works out the transfer function for all 256 levels, so that pixels need only a lookup.
    // Without a function the table is the identity; one that inverts takes 128 to 127.
    for (int i = 0; i < 256; ++i) {
        double value = i / 255.0;
        if (transfer) transfer->Evaluate({&value, 1}, {&value, 1});
        transferred[i] = static_cast<uint8_t>(std::lround(std::clamp(value, 0.0, 1.0) * 255));
    }
    const auto luminosity = [](Pixel p) {
        // The weights add up to 256, so white gives 255 * 256 >> 8 = 255.
        return (77 * Channel(p, 0) + 151 * Channel(p, 1) + 28 * Channel(p, 2)) >> 8;
    };

    Pixel ground = 0;
    if (isLuminosity) {
        // A luminosity mask stands on black unless a colour is given. An alpha mask stays on a
        // transparent ground, since only coverage counts there.
        ground = OpaquePixel(0, 0, 0);
        const IPtr<IPdfDict> group = source.ResolveKeyDict(form, "Group");
        const std::vector<double> color = source.Numbers(source.ResolveKey(soft.dict, "BC"));
        const std::shared_ptr<const ColorSpace> space = soft.scope->Space(source.ResolveKey(group, "CS"));
        if (!color.empty()) {
            // Without a colour space, the count of numbers decides: three are read as a device
            // colour of three components.
            const Rgb rgb = (space ? space : ColorSpace::Device(static_cast<int>(color.size())))->ColorToRgb(color);
            ground = OpaquePixel(rgb.r, rgb.g, rgb.b);
        }
    }
    // Entered for the mask's dictionary, because a form may use the very mask that it defines.
    // DrawForm enters the form itself.
    const StreamGuard guard(session_, soft.dict.get());
    RenderGraphicsState state;
    state.ctm = soft.ctm;
    state.clip.box = soft.area;
    IntRect area;
    if (form && guard) {
        area =
            IntRect::Around((ReadMatrix(source, form) * soft.ctm).Apply(ReadBox(source, form))).Intersected(soft.area);
        if (area.IsEmpty()) area = {};
    }
    auto mask = std::make_unique<Mask>(area);
    // The value beyond the form's area is that of the bare ground. Black without a transfer
    // function gives 0, so nothing shows there.
    mask->outside = transferred[luminosity(ground)];
    if (!area.IsEmpty()) {
        Surface surface;
        surface.bitmap = Bitmap(area, ground);
        state.clip.box = area;
        ContentRenderer renderer(session_, surface, soft.scope, state);
        renderer.DrawForm(form);
        const std::vector<Pixel>& pixels = surface.bitmap.pixels;
        for (size_t i = 0; i < pixels.size(); ++i) {
            // Pixels and shares cover the same area in the same order, so one index serves both.
            mask->shares[i] = transferred[isLuminosity ? luminosity(pixels[i]) : Alpha(pixels[i])];
        }
    }
    soft.mask = std::move(mask);
    return soft.mask.get();
}

void ContentRenderer::DrawImageXObject(const IPtr<IPdfStreamObj>& image, bool isInline) {
    const ImagePlacement placement(state_.ctm);
    // Cut to the clip before loading, so an image that lies outside it is never decoded.
    const IntRect area = placement.Area().Intersected(state_.clip.box);
    if (area.IsEmpty()) return;
    const std::shared_ptr<const Picture> picture = LoadPicture(*scope_, image, placement, isInline);
    if (!picture) return;

    const auto paintWith = [&](const PaintSource& source) {
        Painter painter(surface_, state_.clip, CompositingFor(state_.fill.alpha), source);
        // An aligned image fills whole pixels; a turned or slanted one needs its outline
        // rasterized for the edges.
        if (placement.IsAligned()) {
            FillArea(area, state_.clip, painter);
        } else {
            Fill(session_.scratch.rasterizer, placement.Outline(), FillRule::NonZero, state_.clip, painter);
        }
    };
    if (!picture->isStencil) return paintWith(*MakeImageSource(*picture, placement, area));
    if (state_.fill.paintsNothing) return;
    // A stencil has no colours and takes those of the fill. If its pattern cannot be made, nothing
    // is painted, rather than the plain fill colour.
    const PaintSource* pattern = state_.fill.pattern ? MakePatternSampler(*state_.fill.pattern) : nullptr;
    if (state_.fill.pattern && !pattern) return;
    paintWith(*MakeStencilSource(*picture, placement, area, state_.fill.color, pattern));
}

}  // namespace tavro
