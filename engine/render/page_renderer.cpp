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
    ScratchLoan scratch(cache);
    Canvas canvas(options.area, options.background, *scratch, options.cancel);
    const Matrix userToPixels = page.geometry.UserToShown() * options.shownToPixels;

    RenderGraphicsState state;
    state.ctm = userToPixels;
    Path visible;
    visible.AddRect(page.geometry.VisibleBox(), userToPixels);
    state.clip.box = canvas.Box();
    state.clip.Intersect(visible, FillRule::NonZero, (*scratch).rasterizer);

    RenderSession session{cache,          *scratch,          options.layers ? *options.layers : kAllLayers,
                          options.cancel, options.thinLines, options.exactEdges};
    if (!state.clip.box.IsEmpty()) {
        const auto scope = std::make_shared<const ResourceScope>(page.source, page.resources, cache);
        // A page that is a transparency group blends within itself and comes onto the paper as a whole.
        const bool isGroup = page.page && page.source.ResolveKeyDict(page.page, "Group") &&
                             !HasPlainStates(cache, page.source, page.page, page.resources);
        auto group =
            isGroup ? std::make_unique<Canvas>(canvas, canvas.Box(), Canvas::Group{.isIsolated = true}) : nullptr;
        ContentRenderer(session, group ? *group : canvas, scope, state).Run(*ParsedPage(page, cache));
        if (group) {
            canvas.Use({ClipRegion{canvas.Box(), nullptr}});
            canvas.Place(std::move(group));
        }
        for (const ExtraForm& extra : options.above) {
            const auto formScope = std::make_shared<const ResourceScope>(extra.source, nullptr, cache);
            RenderGraphicsState formState = state;
            formState.ctm = extra.toUser * userToPixels;
            ContentRenderer(session, canvas, formScope, formState).DrawForm(extra.form);
        }
    }
    options.stripDone ? canvas.Finish(options.stripDone) : canvas.Finish(target);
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
