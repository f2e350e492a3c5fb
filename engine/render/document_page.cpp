#include "engine/render/document_page.h"

#include <algorithm>
#include <mutex>
#include <optional>

namespace tavro {

namespace {

std::shared_ptr<RenderCache> RenderCacheOf(const TTavroPdfDoc& doc) {
    static std::mutex making;
    const std::lock_guard lock(making);
    if (!doc.drawn) doc.drawn = std::make_shared<RenderCache>(doc.cache);
    return std::static_pointer_cast<RenderCache>(doc.drawn);
}

}  // namespace

bool DrawDocumentPage(const TTavroPdfDoc& doc, int32_t pageIndex, const PageParts& parts,
                      const std::function<RenderOptions(const PageGeometry&)>& place, Bitmap& target) {
    std::optional<ReadLock> lock(doc.lock);
    PageContent page;
    if (!PageContentOf(doc, pageIndex, page)) return false;
    const OptionalContent layers = DocumentLayers(doc, parts.hiddenLayers, parts.annotations.printing);
    std::vector<ExtraForm> annotations = PrepareAnnotAppearances(doc, pageIndex, &layers, parts.annotations);
    const std::shared_ptr<RenderCache> cache = RenderCacheOf(doc);
    // What comes from opened files can be drawn without the lock, and an edit does not wait for it.
    const bool needsTable = std::any_of(annotations.begin(), annotations.end(),
                                        [](const ExtraForm& form) { return form.source.IsDocumentTable(); });
    if (page.source.File() && !needsTable) lock.reset();

    RenderOptions options = place(page.geometry);
    options.layers = &layers;
    options.above = std::move(annotations);
    if (options.stripDone) {
        // By then all content has been read, and whoever takes the strips may have locks of their own.
        options.stripDone = [&lock, taker = std::move(options.stripDone)](const Bitmap& strip) {
            lock.reset();
            taker(strip);
        };
    }
    return RenderContentToRgb(page, options, *cache, target);
}

}  // namespace tavro
