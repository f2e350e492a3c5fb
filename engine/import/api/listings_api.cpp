/*
 * Answers a caller's questions about layers, attachments, fonts and article threads; apart from
 * the layer switch, which runs in ChangeDocument, each call reads through ReadDocument. Layers and
 * pinned files come from the document's own records. Import attachments and articles are read
 * afresh from the primary source at each call, and nothing of them is kept between calls. An
 * attachment is therefore named by its place in the list, so listing and reading have to filter
 * the entries in the same way.
 */
#include "engine/api/listings.h"

#include "engine/annots/annotation_info.h"
#include "engine/content/operators/optional_content.h"
#include "engine/document/annotations.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/catalog.h"
#include "engine/document/layers.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/layer_records.h"
#include "engine/document/values/pdf_text.h"
#include "engine/import/catalog_import.h"
#include "engine/import/source_fonts.h"

namespace tavro {
namespace {

// A list declares one budget before its loop and hands the same variable to each size call, so the
// limit of 16 << 20 = 16777216 bytes is meant for the list as a whole, not for one file.
constexpr uint64_t kMostCounted = uint64_t{16} << 20;  // bytes, for the sizes of one list

}  // namespace

std::vector<TLayerListing> pdfListLayers(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) {
        // Visibility is worked out twice, for the screen and for print, since a group of an
        // imported file may differ between the two.
        const OptionalContent shown = DocumentLayers(doc), printed = DocumentLayers(doc, {}, true);
        std::vector<TLayerListing> layers;
        for (const LayerRecord& layer : doc.layers->layers) {
            const auto isVisible = [&](const OptionalContent& where) {
                // A layer without an imported object has just one state, so both columns get the
                // same value: the switch if it was set, otherwise the state it started with.
                return layer.importedObject ? where.IsGroupVisible(ObjectSource(&doc.objects), layer.importedObject)
                                            : layer.shown.value_or(layer.state);
            };
            // No layer is skipped here, so a listing has the same index as its record. The
            // trimming below counts on that when it looks up the source of the last listing.
            layers.push_back({PdfTextToWide(layer.name), isVisible(shown), isVisible(printed), layer.locked});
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
            // A row that leads to no layer record is a heading and shows its own text.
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
        // A layer counts as soon as it has a switch, even if the switch repeats the state that the
        // layer had before.
        return std::ranges::any_of(doc.layers->layers,
                                   [](const LayerRecord& layer) { return layer.shown.has_value(); });
    });
}

std::optional<std::vector<TAttachmentListing>> pdfListImportAttachments(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) -> std::optional<std::vector<TAttachmentListing>> {
        // No source gives nullopt, while a source without attachments gives an empty list; callers
        // can tell the two apart.
        const OpenedSource* source = PrimarySource(doc);
        if (!source) return std::nullopt;
        std::vector<TAttachmentListing> attachments;
        uint64_t budget = kMostCounted;
        for (const ListedFile& file : ReadListedFiles(*source)) {
            // The same entries are dropped in pdfReadImportAttachment. A filter changed in one
            // place only would shift the indexes.
            if (!file.stream) continue;
            attachments.push_back({PdfTextToWide(file.name), EmbeddedFileSize(source->Objects(), file.stream, budget)});
        }
        return attachments;
    });
}

std::optional<std::string> pdfReadImportAttachment(Handle document, size_t index) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) -> std::optional<std::string> {
        const OpenedSource* source = PrimarySource(doc);
        if (!source) return std::nullopt;
        std::vector<ListedFile> files = ReadListedFiles(*source);
        // The index counts from 0 over entries with a stream: if the second of three files lies
        // outside the document, index 1 reads the third.
        std::erase_if(files, [](const ListedFile& file) { return !file.stream; });
        if (index >= files.size()) return std::nullopt;
        const ObjectSource objects = source->Objects();
        std::optional<std::string> bytes = objects.GetWholeStream(files[index].stream);
        // Nothing out of something that says it has a size: the data is damaged, or locked by a key that we lack.
        uint64_t budget = kMostCounted;
        // A file that really has 0 bytes passes this test and comes back as an empty string.
        if (bytes && bytes->empty() && EmbeddedFileSize(objects, files[index].stream, budget) != 0) return std::nullopt;
        return bytes;
    });
}

std::vector<TPinnedFile> pdfListPinnedFiles(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) {
        std::vector<TPinnedFile> pinned;
        uint64_t budget = kMostCounted;
        const ObjectSource objects(&doc.objects);
        for (const AnnotRecord& annot : *doc.annots) {
            // Annotations that are on no page have a negative index and are left out.
            if (annot.PageIndex() < 0 || AnnotType(doc, annot) != kTypeFileAttachment) continue;
            const IPtr<IPdfStreamObj> file = AnnotFileStream(doc, annot);
            const std::optional<uint64_t> size = file ? EmbeddedFileSize(objects, file, budget) : 0;
            // An empty optional also differs from 0, so a file whose size is unknown is listed,
            // while one without a stream or with 0 bytes is not.
            if (size != 0) pinned.push_back({{AnnotFileName(doc, annot), size}, annot.handle});
        }
        return pinned;
    });
}

std::vector<std::string> pdfListImportFonts(Handle document, int32_t limit, const std::atomic<bool>* cancel) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) { return SourceFontNames(doc, limit, cancel); });
}

std::vector<TArticleListing> pdfListImportArticles(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) {
        std::vector<TArticleListing> articles;
        OpenedSource* source = PrimarySource(doc);
        if (!source) return articles;
        for (const ListedThread& thread : ReadListedThreads(*source)) {
            TArticleListing& article = articles.emplace_back();
            article.title = PdfTextToWide(thread.title);
            // A bead holds its page as an index in the source. PageOfSource turns that into an
            // index in the document, and 1 is added for the caller: index 4 is listed as page 5.
            for (const ListedThread::Bead& bead : thread.beads)
                article.beads.push_back({doc.PageOfSource(bead.page) + 1, bead.box.Normalised()});
        }
        return articles;
    });
}

}  // namespace tavro
