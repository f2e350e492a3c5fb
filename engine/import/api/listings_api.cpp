#include "engine/api/listings.h"

#include "engine/content/operators/optional_content.h"
#include "engine/cos/filters.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/layers.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/layer_records.h"
#include "engine/document/values/pdf_text.h"
#include "engine/import/catalog_import.h"

namespace tavro {
namespace {

// The size that the file states saves decoding the whole of it.
uint64_t SizeOf(const ObjectSource& file, const IPtr<IPdfObj>& stream) {
    const int64_t stated = file.IntKey(file.ResolveKeyDict(AsDict(stream), "Params"), "Size", -1);
    return stated >= 0 ? static_cast<uint64_t>(stated) : file.GetDecodedStream(stream).size();
}

}  // namespace

std::vector<TLayerListing> pdfListLayers(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) {
        const OptionalContent shown = DocumentLayers(doc);
        std::vector<TLayerListing> layers;
        for (const LayerRecord& layer : doc.layers->layers) {
            const bool visible = layer.importedObject
                                     ? shown.IsGroupVisible(ObjectSource(&doc.objects), layer.importedObject)
                                     : layer.shown.value_or(layer.state);
            layers.push_back({PdfTextToWide(layer.name), visible, layer.locked});
        }
        // Those that came last went with the insertion that brought them. The others keep their places.
        while (!layers.empty() && HasLostItsPages(doc, doc.layers->layers[layers.size() - 1].source)) layers.pop_back();
        return layers;
    });
}

std::vector<TLayerRow> pdfListLayerRows(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) {
        std::vector<TLayerRow> rows;
        for (const LayerRow& row : ListLayerRows(doc)) {
            const LayerRecord* layer = LayerAt(doc, row.layer);
            rows.push_back({PdfTextToWide(layer ? layer->name : row.heading), row.layer, row.depth});
        }
        return rows;
    });
}

int32_t pdfShowLayer(Handle document, int32_t layer, int32_t on) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return ShowLayer(doc, layer, on != 0); });
}

int32_t pdfHasSwitchedLayers(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) {
        return std::ranges::any_of(doc.layers->layers,
                                   [](const LayerRecord& layer) { return layer.shown.has_value(); });
    });
}

std::optional<std::vector<TAttachmentListing>> pdfListImportAttachments(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) -> std::optional<std::vector<TAttachmentListing>> {
        const OpenedSource* source = PrimarySource(doc);
        if (!source) return std::nullopt;
        std::vector<TAttachmentListing> attachments;
        for (const ListedFile& file : ReadListedFiles(*source)) {
            if (file.stream) attachments.push_back({PdfTextToWide(file.name), SizeOf(source->Objects(), file.stream)});
        }
        return attachments;
    });
}

std::optional<std::string> pdfReadImportAttachment(Handle document, size_t index) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) -> std::optional<std::string> {
        const OpenedSource* source = PrimarySource(doc);
        if (!source) return std::nullopt;
        std::vector<ListedFile> files = ReadListedFiles(*source);
        std::erase_if(files, [](const ListedFile& file) { return !file.stream; });
        if (index >= files.size()) return std::nullopt;
        const ObjectSource objects = source->Objects();
        std::optional<std::string> bytes = objects.GetWholeStream(files[index].stream);
        // Nothing out of something that says it has a size: the data is damaged, or locked by a key that we lack.
        if (bytes && bytes->empty() && SizeOf(objects, files[index].stream) > 0) return std::nullopt;
        return bytes;
    });
}

std::vector<TArticleListing> pdfListImportArticles(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) {
        std::vector<TArticleListing> articles;
        OpenedSource* source = PrimarySource(doc);
        if (!source) return articles;
        for (const ListedThread& thread : ReadListedThreads(*source)) {
            TArticleListing& article = articles.emplace_back();
            article.title = PdfTextToWide(thread.title);
            for (const ListedThread::Bead& bead : thread.beads)
                article.beads.push_back({doc.PageOfSource(bead.page) + 1, bead.box.Normalised()});
        }
        return articles;
    });
}

}  // namespace tavro
