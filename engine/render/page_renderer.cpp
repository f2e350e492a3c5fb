#include "engine/render/page_renderer.h"

#include "engine/render/content_renderer.h"
#include "engine/render/pixel_ops.h"
#include "engine/render/stream_guard.h"

namespace tavro {

namespace {

// The page's operations, parsed anew only when its text has changed.
std::shared_ptr<const PsrContent> ParsedPage(const PageContent& page, RenderCache& cache) {
    const auto parse = [&] { return ParseContentOps(page.content); };
    if (!page.page) return parse();
    auto parsed = cache.Get<PsrContent>(RenderCache::Kind::Content, page.page, 0, parse,
                                        [](const PsrContent& content) { return content.Bytes(); });
    return parsed->text == page.content ? parsed : parse();
}

class ScratchLoan {
  public:
    explicit ScratchLoan(RenderCache& cache) : cache_(cache), scratch_(cache.TakeScratch()) {}
    // What an exception has interrupted may be left in disorder.
    ~ScratchLoan() {
        if (std::uncaught_exceptions() == 0) cache_.ReturnScratch(std::move(scratch_));
    }
    ScratchLoan(const ScratchLoan&) = delete;
    ScratchLoan& operator=(const ScratchLoan&) = delete;
    RenderScratch& operator*() { return *scratch_; }

  private:
    RenderCache& cache_;
    std::unique_ptr<RenderScratch> scratch_;
};

}  // namespace

bool RenderContentToRgb(const PageContent& page, const RenderOptions& options, RenderCache& cache, Bitmap& target) {
    static const OptionalContent kAllLayers;
    Surface surface;
    // A page that is a transparency group blends within itself and comes onto the paper as a whole.
    const bool isGroup = page.page && page.source.ResolveKeyDict(page.page, "Group") &&
                         !HasPlainStates(cache, page.source, page.page, page.resources);
    surface.bitmap = std::move(target);
    surface.bitmap.Reset(options.area.IsEmpty() ? IntRect() : options.area, isGroup ? 0 : options.background);
    const Matrix userToPixels = page.geometry.UserToShown() * options.shownToPixels;

    RenderGraphicsState state;
    state.ctm = userToPixels;
    Path visible;
    visible.AddRect(page.geometry.VisibleBox(), userToPixels);
    ScratchLoan scratch(cache);
    state.clip.box = surface.bitmap.box;
    state.clip.Intersect(visible, FillRule::NonZero, (*scratch).rasterizer);

    RenderSession session{cache,          *scratch,          options.layers ? *options.layers : kAllLayers,
                          options.cancel, options.thinLines, options.exactEdges};
    if (!state.clip.box.IsEmpty()) {
        const auto scope = std::make_shared<const ResourceScope>(page.source, page.resources, cache);
        ContentRenderer(session, surface, scope, state).Run(*ParsedPage(page, cache));
        if (isGroup) {
            for (Pixel& pixel : surface.bitmap.pixels) pixel = Over(pixel, options.background);
        }
        for (const ExtraForm& extra : options.above) {
            const auto formScope = std::make_shared<const ResourceScope>(extra.source, nullptr, cache);
            RenderGraphicsState formState = state;
            formState.ctm = extra.toUser * userToPixels;
            ContentRenderer(session, surface, formScope, formState).DrawForm(extra.form);
        }
    }
    target = std::move(surface.bitmap);
    return !(options.cancel && options.cancel->load());
}

RenderOptions OptionsForDpi(const PageGeometry& geometry, double dpi) {
    RenderOptions options;
    options.shownToPixels = Matrix::Scale(dpi / 72, dpi / 72);
    const auto pixels = [&](double points) {
        return static_cast<int>(std::clamp(std::ceil(points * dpi / 72 - 1e-6), 1.0, 1e5));
    };
    options.area = {0, 0, pixels(geometry.Width()), pixels(geometry.Height())};
    return options;
}

RenderOptions OptionsForSize(const PageGeometry& geometry, int32_t width, int32_t height) {
    RenderOptions options;
    options.shownToPixels = Matrix::Scale(width / geometry.Width(), height / geometry.Height());
    options.area = {0, 0, width, height};
    return options;
}

}  // namespace tavro
