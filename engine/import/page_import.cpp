#include "engine/import/page_import.h"

#include <algorithm>
#include <utility>

#include "engine/api/documents.h"
#include "engine/cos/doc_importer.h"
#include "engine/document/objects.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/conformance_records.h"
#include "engine/document/values/values.h"
#include "engine/generate/templates.h"
#include "engine/import/layer_import.h"
#include "engine/import/opened_source.h"
#include "engine/import/outline_import.h"
#include "engine/import/source_facts.h"

namespace tavro {
namespace {

std::optional<Rect> BoxOf(const ObjectSource& source, const IPtr<IPdfDict>& page, const char* key) {
    const std::vector<double> box = source.Numbers(page->Get(key));
    if (box.size() < 4) return std::nullopt;
    return Rect{box[0], box[1], box[2], box[3]}.Normalised();
}

// Notes the version of a file: what its pages use may be unknown to older ones, so a saved file must not claim one of
// those.
void NoteVersion(TTavroPdfDoc& doc, PdfParserContext& file) {
    const std::string updated = ObjectSource(&file).NameKey(file.GetCatalog(), "Version");
    const bool isFirstSeries = updated.size() == 3 && updated >= "1.0" && updated <= "1.7";
    const int32_t code = updated.starts_with("2.") ? 8 : isFirstSeries ? updated[2] - '0' : -1;
    doc.import->versionCode = std::max({doc.import->versionCode, file.headerVersion, code});
}

void BeginImport(TTavroPdfDoc& doc, OpenedSource& source, bool bringsPages) {
    if (bringsPages && !doc.PageCount()) doc.import->primary = doc.import->current;
    if (source.importFlags) return;
    source.importFlags = doc.import->flags;
    NoteVersion(doc, *source.parser);
}

// The page's content and annotations stay in the file for now.
bool ImportAsPage(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceIndex) {
    std::unique_ptr<TTavroPdfPage> page = ReadPage(source, sourceIndex);
    if (!page) return false;
    page->source = doc.import->current;
    page->contentPending = true;
    doc.conformance->HasImportedContent = true;
    doc.conformance->ImportedContentVerified = false;
    page->annotationsPending = doc.import->flags & kImportAnnotations;
    const TTavroPdfPage& added = doc.AppendPage(std::move(page));
    doc.openPage = added.Index();
    if (added.annotationsPending) {
        doc.import->pendingPages.push_back(added.Index());
        ++doc.pendingPageCount;
    }
    ImportPageLayers(doc, source, sourceIndex);
    return true;
}

void LoadWhatMayNotWait(TTavroPdfDoc& doc, int32_t firstPageIndex) {
    if (!(doc.flags & kDocLazyAnnotations)) ImportAllAnnotations(doc);
    if (!(doc.flags & kDocLazyContent)) LoadAllImportedContent(doc, firstPageIndex);
}

int32_t ImportAsTemplate(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceIndex) {
    const std::unique_ptr<TTavroPdfPage> page = ReadPage(source, sourceIndex);
    std::vector<double> box;
    const uint32_t object = page ? source.importer->PageToFormXObject(sourceIndex, box) : 0;
    if (!object) return 0;
    TemplateRecord record;
    record.object = static_cast<int32_t>(object);
    record.sourcePage = page->sourcePage;
    record.bbox = page->mediaBox.value_or(Rect{0, 0, page->width, page->height});
    AsDict(doc.objects.Get(object))->Set("BBox", MakeRectArray(record.bbox));
    doc.resources->templates.push_back(record);
    ImportPageLayers(doc, source, sourceIndex);
    return static_cast<int32_t>(doc.resources->templates.size());
}

// A new page that shows the template. It is turned, cropped and blended as the page that this was made from.
bool ImportOntoNewPage(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceIndex) {
    const int32_t handle = ImportAsTemplate(doc, source, sourceIndex);
    if (!handle) return false;
    source.cameAsTemplates = true;
    TTavroPdfPage& page = doc.AppendPage(ReadPage(source, sourceIndex));
    page.otherEntries =
        CopyOtherEntries(*source.importer, source.parser->GetPageDict(sourceIndex), kModelledPageEntries);
    doc.openPage = page.Index();
    return PlaceTemplate(doc, handle, 0, 0, 0, 0);
}

}  // namespace

std::unique_ptr<TTavroPdfPage> ReadPage(const ImportSource& opened, int32_t sourceIndex) {
    const ObjectSource source = opened.Objects();
    const IPtr<IPdfDict> dict = opened.parser->GetPageDict(sourceIndex);
    if (!dict) return nullptr;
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
    page->structParents = static_cast<int32_t>(source.IntKey(dict, "StructParents", -1));
    const IPtr<IPdfObj> tabs = source.ResolveKey(dict, "Tabs");
    page->tabs = GetNameStr(tabs) + GetStringBytes(tabs);  // some producers write a string
    page->sourcePage = {opened.id, sourceIndex};
    return page;
}

int32_t ImportPage(TTavroPdfDoc& doc, int32_t page) {
    OpenedSource* source = CurrentSource(doc);
    if (!source || page < 1 || page > source->parser->GetPageCount()) return 0;
    const bool asPage = doc.import->flags & kImportAsPages;
    BeginImport(doc, *source, asPage);
    if (!asPage) return ImportAsTemplate(doc, *source, page - 1);
    if (!ImportAsPage(doc, *source, page - 1)) return 0;
    LoadWhatMayNotWait(doc, doc.PageCount() - 1);
    return doc.PageCount();
}

int32_t ImportPDFFile(TTavroPdfDoc& doc) {
    if (!doc.isOpen) CreateNewPDFKeepingSource(doc);
    OpenedSource* source = CurrentSource(doc);
    const int32_t count = source ? source->parser->GetPageCount() : 0;
    if (count <= 0 || !InvokeProgress(doc.progress, 0, count)) return 0;
    BeginImport(doc, *source, true);
    const uint32_t flags = doc.import->flags;
    const int32_t firstPageIndex = doc.PageCount();
    int32_t imported = 0;
    // The count is corrected when the page tree turns out to be wrong about it.
    for (int32_t i = 0; i < source->parser->GetPageCount() && InvokeProgressStep(doc.progress, i + 1); ++i) {
        imported += flags & kImportAsPages ? ImportAsPage(doc, *source, i) : ImportOntoNewPage(doc, *source, i);
    }
    CloseOpenPage(doc);
    source->cameWhole = true;
    LoadWhatMayNotWait(doc, firstPageIndex);
    if (flags & kImportOutline) ImportBookmarks(doc);
    if (flags & kImportDocInfo) ImportDocInfo(doc, true);
    return imported;
}

}  // namespace tavro
