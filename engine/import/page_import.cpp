#include "engine/import/page_import.h"

#include <utility>

#include "engine/document/catalog.h"
#include "engine/document/pages.h"
#include "engine/import/layer_import.h"
#include "engine/import/opened_source.h"
#include "engine/import/outline_import.h"
#include "engine/import/source_facts.h"

namespace tavro {
namespace {

std::optional<Rect> BoxOf(const ObjectSource& source, const IPtr<IPdfDict>& page, const char* key) {
    const std::vector<double> box = source.Numbers(page->Get(key));
    if (box.size() != 4) return std::nullopt;
    return Rect{box[0], box[1], box[2], box[3]}.Normalised();
}

std::unique_ptr<TTavroPdfPage> ReadPage(const ObjectSource& source, const IPtr<IPdfDict>& dict, bool withStructure) {
    const Rect media = BoxOf(source, dict, "MediaBox").value_or(Rect{0, 0, 612, 792});
    auto page = std::make_unique<TTavroPdfPage>(media.Width() > 0 ? media.Width() : 595,
                                                media.Height() > 0 ? media.Height() : 842);
    if (!media.IsEmpty()) page->mediaBox = media;
    page->cropBox = BoxOf(source, dict, "CropBox");
    page->bleedBox = BoxOf(source, dict, "BleedBox");
    page->trimBox = BoxOf(source, dict, "TrimBox");
    page->artBox = BoxOf(source, dict, "ArtBox");
    page->rotation = static_cast<int32_t>(source.IntKey(dict, "Rotate", 0) % 360);
    page->rotation = page->NormalisedRotation();
    page->userUnit = source.RealKey(dict, "UserUnit", 1);
    if (withStructure) {
        page->structParents = static_cast<int32_t>(source.IntKey(dict, "StructParents", -1));
        page->tabs = source.NameKey(dict, "Tabs");
    }
    return page;
}

int32_t ImportAsPage(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceIndex) {
    const IPtr<IPdfDict> dict = source.parser->GetPageDict(sourceIndex);
    if (!dict) return 0;
    auto page = ReadPage(ObjectSource(source.parser.get()), dict, doc.import.flags & kImportStructure);
    page->sourcePage = {source.id, sourceIndex};
    page->source = doc.import.current;
    page->contentPending = true;
    page->annotationsPending = doc.import.flags & kImportAnnotations;
    TTavroPdfPage& added = doc.AppendPage(std::move(page));
    doc.openPage = added.Index();
    if (added.annotationsPending) {
        doc.import.pendingPages.push_back(added.Index());
        ++doc.pendingPageCount;
    }
    ImportLayers(doc, source);
    if (!(doc.flags & kDocLazyContent)) EnsurePageContent(added);
    if (!(doc.flags & kDocLazyAnnotations)) ProcessPendingPages(doc);
    return doc.PageCount();
}

int32_t ImportAsTemplate(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceIndex) {
    std::vector<double> box;
    const uint32_t form = source.importer->PageToFormXObject(sourceIndex, box);
    if (!form) return 0;
    TemplateRecord record;
    record.object = static_cast<int32_t>(form);
    record.sourcePage = {source.id, sourceIndex};
    record.bbox = {box[0], box[1], box[2], box[3]};
    doc.resources.templates.push_back(record);
    ImportLayers(doc, source);
    return static_cast<int32_t>(doc.resources.templates.size());
}

}  // namespace

int32_t ImportPage(TTavroPdfDoc& doc, int32_t page) {
    OpenedSource* source = CurrentSource(doc);
    if (!source || page < 1 || page > source->parser->GetPageCount()) return 0;
    if (!source->importFlags) source->importFlags = doc.import.flags;
    if (!doc.PageCount()) doc.import.primary = doc.import.current;
    return doc.import.flags & kImportAsPages ? ImportAsPage(doc, *source, page - 1)
                                             : ImportAsTemplate(doc, *source, page - 1);
}

int32_t ImportPDFFile(TTavroPdfDoc& doc) {
    const OpenedSource* source = CurrentSource(doc);
    if (!source) return 0;
    doc.isOpen = true;
    const uint32_t flags = std::exchange(doc.import.flags, doc.import.flags | kImportAsPages);
    // What is not to wait is done once at the end and not after each page.
    const uint32_t docFlags = std::exchange(doc.flags, doc.flags | kDocLazyContent | kDocLazyAnnotations);
    int32_t imported = 0;
    for (int32_t page = 1; page <= source->parser->GetPageCount(); ++page) imported += ImportPage(doc, page) > 0;
    CloseOpenPage(doc);
    doc.flags = docFlags;
    if (!(docFlags & kDocLazyAnnotations)) ProcessPendingPages(doc);
    if (!(docFlags & kDocLazyContent)) LoadAllImportedContent(doc);
    if (flags & kImportOutline) ImportBookmarks(doc);
    if (flags & kImportDocInfo) ImportDocInfo(doc, true);
    doc.import.flags = flags;
    return imported;
}

}  // namespace tavro
