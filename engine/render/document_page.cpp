#include "engine/render/document_page.h"

#include <algorithm>
#include <mutex>
#include <optional>
#include <unordered_map>

#include "engine/document/annotations.h"
#include "engine/render/annotation_appearances.h"

namespace tavro {

namespace {

struct FileLayers {
    ObjectSource source;
    OptionalContent initial;  // as the file has them
};

// Every layer of the document, under its number in the file that it came from and in the document's table.
OptionalContent DocumentLayers(const TTavroPdfDoc& doc, const std::vector<int32_t>& hidden) {
    OptionalContent result;
    if (doc.layers.layers.empty()) return result;
    std::unordered_map<uint32_t, FileLayers> files;
    for (const auto& opened : doc.import.sources) {
        const ObjectSource source(opened->parser.get());
        files[opened->id] = {source, {source, source.ResolveKeyDict(opened->parser->GetCatalog(), "OCProperties")}};
    }
    const ObjectSource table(&doc.objects);
    int32_t number = 0;
    for (const LayerRecord& layer : doc.layers.layers) {
        const bool isHidden = std::find(hidden.begin(), hidden.end(), ++number) != hidden.end();
        const auto file = files.find(layer.source);
        bool visible = layer.state;
        if (file != files.end()) {
            // Until someone switches it, a layer may look different on the screen than its state says.
            if (layer.state == layer.initialState) {
                visible = file->second.initial.IsGroupVisible(file->second.source, layer.sourceObjectNumber);
            }
            result.SetVisible(file->second.source, layer.sourceObjectNumber, visible && !isHidden);
        }
        if (layer.importedObject) result.SetVisible(table, layer.importedObject, visible && !isHidden);
    }
    return result;
}

IPtr<IPdfArray> ColorArray(bool hasColor, int32_t color) {
    IPtr<IPdfArray> array = NewPdfArray();
    if (!hasColor) return array;
    for (int shift : {0, 8, 16}) array->Append(NewPdfReal((color >> shift & 0xFF) / 255.0));
    return array;
}

// An imported annotation's dictionary with what was changed since it came.
IPtr<IPdfDict> CurrentDict(const AnnotRecord& annot) {
    if (annot.changeKeys.empty() && annot.extraEntries.empty()) return annot.importedDict;
    const IPtr<IPdfDict> dict = NewPdfDict();
    for (uint32_t i = 0; i < annot.importedDict->Count(); ++i) {
        dict->Set(annot.importedDict->KeyAt(i), annot.importedDict->ValueAt(i));
    }
    for (int32_t key : annot.changeKeys) {
        if (key == 0) dict->Set("IC", ColorArray(annot.hasInteriorColor, annot.interiorColor));
        if (key == 1) dict->Set("C", ColorArray(annot.hasColor, annot.color));
        if (key == 2) {
            const IPtr<IPdfDict> border = NewPdfDict();
            border->Set("W", NewPdfReal(annot.borderWidth));
            dict->Set("BS", border);
        }
    }
    for (const PdfDictEntry& entry : annot.extraEntries) dict->Set(entry.key, entry.value);
    return dict;
}

IPtr<IPdfStreamObj> TemplateForm(const TTavroPdfDoc& doc, int32_t handle) {
    const std::vector<TemplateRecord>& templates = doc.resources.templates;
    const auto found = std::find_if(templates.begin(), templates.end(), [&](const TemplateRecord& candidate) {
        return candidate.handle == handle && !candidate.deleted;
    });
    return found == templates.end() ? nullptr : AsStream(doc.objects.Get(static_cast<uint32_t>(found->importedObject)));
}

std::vector<ExtraForm> RecordedAnnotationForms(const TTavroPdfDoc& doc, int32_t pageIndex, const PageParts& parts,
                                               const OptionalContent& layers) {
    std::vector<ExtraForm> forms;
    const ObjectSource table(&doc.objects);
    for (const AnnotRecord* annot : PageAnnotations(doc, pageIndex)) {
        std::optional<ExtraForm> form;
        if (annot->templateHandle >= 0) {
            const IPtr<IPdfStreamObj> shown = TemplateForm(doc, annot->templateHandle);
            if (shown && !parts.withoutTemplates) form = FormInRect(table, shown, annot->rect);
        } else if (annot->importedDict) {
            AppearanceOptions options;
            options.rect = annot->rect;
            options.withoutNotes = parts.withoutNotes;
            if (annot->hasFlags) options.flags = annot->annotFlags;
            const IPtr<IPdfDict> dict = CurrentDict(*annot);
            if (!dict->Has("OC") || layers.IsVisible(table, dict->Get("OC"))) {
                form = AnnotationForm(table, dict, options);
            }
        }
        if (form) forms.push_back(std::move(*form));
    }
    return forms;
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
    const OptionalContent layers = DocumentLayers(doc, parts.hiddenLayers);
    std::vector<ExtraForm> annotations;
    if (doc.PageAt(pageIndex)->annotationsPending) {
        AppearanceOptions options;
        options.withoutNotes = parts.withoutNotes;
        annotations = PageAnnotationForms(page, &layers, options);
    } else {
        annotations = RecordedAnnotationForms(doc, pageIndex, parts, layers);
    }
    const std::shared_ptr<RenderCache> cache = RenderCacheOf(doc);
    // What comes from opened files can be drawn without the lock, and an edit does not wait for it.
    const bool needsTable = std::any_of(annotations.begin(), annotations.end(),
                                        [](const ExtraForm& form) { return form.source.IsDocumentTable(); });
    if (page.source.File() && !needsTable) lock.reset();

    RenderOptions options = place(page.geometry);
    options.layers = &layers;
    options.above = std::move(annotations);
    return RenderPageContent(page, options, *cache, target);
}

}  // namespace tavro
