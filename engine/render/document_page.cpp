#include "engine/render/document_page.h"

#include <algorithm>
#include <mutex>
#include <optional>
#include <unordered_map>

namespace tavro {

namespace {

struct FileLayers {
    ObjectSource source;
    OptionalContent initial;  // as the file has them
};

// Every layer of the document, under its number in the file that it came from and in the document's table.
OptionalContent DocumentLayers(const TTavroPdfDoc& doc, const std::vector<int32_t>& hidden, bool printing) {
    OptionalContent result;
    if (doc.layers.layers.empty()) return result;
    std::unordered_map<uint32_t, FileLayers> files;
    for (const auto& opened : doc.import.sources) {
        const ObjectSource source(opened->parser.get());
        files[opened->id] = {source,
                             {source, source.ResolveKeyDict(opened->parser->GetCatalog(), "OCProperties"), printing}};
    }
    const ObjectSource table(&doc.objects);
    int32_t number = 0;
    for (const LayerRecord& layer : doc.layers.layers) {
        const bool isHidden = std::find(hidden.begin(), hidden.end(), ++number) != hidden.end();
        const auto file = files.find(layer.source);
        bool visible = layer.state;
        if (file != files.end()) {
            // Until someone switches it, a layer may look different on the screen or on paper than its state says.
            if (layer.state == layer.initialState) {
                visible = file->second.initial.IsGroupVisible(file->second.source, layer.sourceObjectNumber);
            }
            result.SetVisible(file->second.source, layer.sourceObjectNumber, visible && !isHidden);
        }
        if (layer.importedObject) result.SetVisible(table, layer.importedObject, visible && !isHidden);
    }
    return result;
}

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
    return RenderContentToRgb(page, options, *cache, target);
}

}  // namespace tavro
