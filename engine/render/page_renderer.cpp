/*
 * Turns a page's content into pixels. RenderContentToRgb obtains the parsed operations, looks
 * ahead for blending, draws onto the canvas directly or through a group, adds the extra forms on
 * top and hands over the result. ParsedPage keeps the operations of larger pages in the cache, and
 * ScratchLoan lends working memory for one run. The two functions at the end prepare options from
 * a resolution or from a size in pixels.
 */
#include "engine/render/page_renderer.h"

#include "engine/render/content/blending_scan.h"
#include "engine/render/content/content_renderer.h"
#include "engine/render/raster/pixel_ops.h"

namespace tavro {

namespace {

// The page's operations, parsed anew only when its text has changed.
std::shared_ptr<const PsrContent> ParsedPage(PageContent& page, RenderCache& cache) {
    // Leaves the text in place, since it is compared with the cached one below.
    const auto parse = [&] { return ParseContentOps(page.content); };
    // An ordinary page is parsed in a millisecond; those of a whole book would take tens of megabytes. Nor is there
    // room for another copy of an enormous one.
    constexpr size_t kWorthKeeping = 128 << 10, kMostKept = 32 << 20;
    // The text is moved out on this path, so the caller must not read page.content afterwards.
    // Without a page object there is no key to cache under.
    if (!page.page || page.content.size() < kWorthKeeping || page.content.size() > kMostKept)
        return ParseContentOps(std::move(page.content));
    auto parsed = cache.Get<PsrContent>(RenderCache::Kind::Content, page.page, 0, parse,
                                        [](const PsrContent& content) { return content.Bytes(); });
    // The key is the page object, which stays the same when its text is edited. On a mismatch the
    // fresh result is used for this run only and is not cached.
    return parsed->text == page.content ? parsed : parse();
}

// Takes the cache's working memory and gives it back at the end of the scope.
class ScratchLoan {
  public:
    explicit ScratchLoan(RenderCache& cache) : cache_(cache), scratch_(cache.TakeScratch()) {}
    // Memory that an exception has interrupted may be left in disorder, and isn't used again.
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

bool RenderContentToRgb(PageContent page, const RenderOptions& options, RenderCache& cache, Bitmap& target) {
    static const OptionalContent kAllLayers;
    // Declared before the session and the canvas, so it is destroyed after them and the memory
    // goes back only when they are done with it.
    ScratchLoan scratch(cache);
    RenderSession session{cache,          *scratch,           options.layers ? *options.layers : kAllLayers,
                          options.cancel, options.thinLines,  WorkBudget(options.area),
                          options.ink,    options.withoutText};
    const auto scope = std::make_shared<const ResourceScope>(page.source, page.resources, cache);
    const std::shared_ptr<const PsrContent> content = ParsedPage(page, cache);
    session.work.Earn(*content);

    // A page blends within itself and comes onto the paper as a whole.
    const Blending unnoticed = options.background == 0xFFFFFFFF ? Blending::Darkens : Blending::None;
    // On opaque white, blending that only darkens looks the same with or without a group, so the
    // cost of one is saved. On any other background, every kind above None needs it. The
    // comparison relies on the order of the enumerators.
    const bool isGroup = ScanBlending(session, scope, *content) > unnoticed;
    Canvas canvas(options.area, options.background, *scratch, options.cancel);

    RenderGraphicsState state;
    state.ctm = page.geometry.UserToShown() * options.shownToPixels;
    state.exactEdges = options.exactEdges;
    Path visible;
    visible.AddRect(page.geometry.VisibleBox(), state.ctm);
    // The box must be set first, as Intersect narrows the clip that is already there.
    state.clip.box = canvas.Box();
    state.clip.Intersect(visible, FillRule::NonZero, session.scratch.rasterizer);
    auto group = isGroup ? std::make_unique<Canvas>(canvas, canvas.Box(), Canvas::Group{.isIsolated = true}) : nullptr;
    // If nothing of the page is visible its content is skipped, but the background and the forms
    // above are still handled.
    if (!state.clip.box.IsEmpty()) ContentRenderer(session, group ? *group : canvas, scope, state).Run(*content);
    if (group) {
        // The content was clipped while it was drawn into the group, so the group is placed with
        // the whole canvas open.
        canvas.Use({ClipRegion{canvas.Box(), nullptr}});
        canvas.Place(std::move(group));
    }
    const bool hidesText = options.ink == ShownInk::WithoutText || options.ink == ShownInk::WithoutLevelText;
    for (const ExtraForm& extra : options.above) {
        // Hiding text is meant for the page's own; a drawing on top, such as a stamp with words,
        // stays complete.
        session.ink = hidesText && extra.isDrawing ? ShownInk::All : options.ink;
        // Forms from another source need their own scope, or their references would be looked up
        // in the wrong objects.
        const auto around =
            extra.source == page.source ? scope : std::make_shared<const ResourceScope>(extra.source, nullptr, cache);
        // Each form starts from a copy of the page's first state, so it keeps the page's clip but
        // nothing from the form before it.
        RenderGraphicsState placed = state;
        placed.ctm = extra.toUser * state.ctm;
        ContentRenderer(session, canvas, around, placed).DrawForm(extra.form);
    }
    // With a strip callback, target is not passed on and the caller gets its pixels only through
    // the callback.
    options.stripDone ? canvas.Finish(options.stripDone) : canvas.Finish(target);
    // False once cancelling has been requested; the pixels may then be incomplete.
    return !(options.cancel && options.cancel->load());
}

RenderOptions OptionsForDpi(const PageGeometry& geometry, double dpi) {
    RenderOptions options;
    options.shownToPixels = Matrix::Scale(dpi / 72, dpi / 72);
    const auto pixels = [&](double points) {
        // Part pixels round up, so 1240.17 gives 1241. The small deduction keeps an exact 1275
        // from becoming 1276 through rounding noise. The result lies between 1 and 100000.
        return static_cast<int>(std::clamp(std::ceil(points * dpi / 72 - 1e-6), 1.0, 1e5));
    };
    options.area = {0, 0, pixels(geometry.Width()), pixels(geometry.Height())};
    return options;
}

// Each axis has its own scale, so the page fills the size even if that distorts it: 612 by 792
// points into 306 by 792 pixels scales by 0.5 and 1. The page's width and height must not be zero.
RenderOptions OptionsForSize(const PageGeometry& geometry, int32_t width, int32_t height) {
    RenderOptions options;
    options.shownToPixels = Matrix::Scale(width / geometry.Width(), height / geometry.Height());
    options.area = {0, 0, width, height};
    return options;
}

}  // namespace tavro
