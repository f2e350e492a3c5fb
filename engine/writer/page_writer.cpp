/*
 * Writes the page tree and the pages. The root comes first, with all kids in the chosen order,
 * then page after page in the same order; a progress callback that declines ends the work with
 * ProgressCanceled. The content of a page is either carried from its source file or built from the
 * records, and both ways join again for viewports, annotations and beads. Pages and annotations
 * refer to each other by number, so their numbers have to be given out before.
 */
#include <algorithm>

#include "engine/document/structure.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

void SetBoxes(const TTavroPdfPage& page, const IPtr<IPdfDict>& dict) {
    const Rect media = page.mediaBox.value_or(Rect{0, 0, page.width, page.height});
    dict->Set("MediaBox", MakeRectArray(media));
    if (page.cropBox) {
        const Rect crop = page.cropBox->Intersected(media);
        // A crop box that lies wholly outside the media box would become empty, so it is written
        // as it was given.
        dict->Set("CropBox", MakeRectArray(crop.IsEmpty() ? *page.cropBox : crop));
    }
    if (page.bleedBox) dict->Set("BleedBox", MakeRectArray(*page.bleedBox));
    if (page.trimBox) dict->Set("TrimBox", MakeRectArray(*page.trimBox));
    if (page.artBox) dict->Set("ArtBox", MakeRectArray(*page.artBox));
    // 1 is the default of PDF, and zero or less makes no scale, so neither is written.
    if (page.userUnit > 0 && page.userUnit != 1) dict->Set("UserUnit", NewPdfReal(page.userUnit));
    if (page.NormalisedRotation()) dict->Set("Rotate", NewPdfInt(page.NormalisedRotation()));
}

// A page that nobody has touched goes from its file into the new one; nothing is decoded.
void SetUntouchedContent(SaveContext& save, const TTavroPdfPage& page, const IPtr<IPdfDict>& dict) {
    const ObjectSource file(page.source->parser.get());
    const IPtr<IPdfDict> original = file.File()->GetPageDict(page.sourcePage.index);
    for (uint32_t i = 0; original && i < original->Count(); ++i) {
        const std::string key = original->KeyAt(i);
        const bool isContent = key == "Resources" || key == "Contents";
        // WritePage sets the modelled entries from the records, and the values of the source must
        // not overwrite them. Resources and Contents are excepted, as nothing else sets them for
        // an untouched page.
        if (!isContent && std::count(kModelledPageEntries.begin(), kModelledPageEntries.end(), key)) continue;
        const IPtr<IPdfObj> value = save.carried.Carry(file, original->ValueAt(i));
        // In PDF an entry that is null equals a missing one, so it is left out.
        if (value->Type() != kPdfNull) dict->Set(key, value);
    }
    if (!dict->Has("Resources")) dict->Set("Resources", NewPdfDict());
}

void SetOwnContent(SaveContext& save, const TTavroPdfPage& page, const IPtr<IPdfDict>& dict) {
    const uint32_t resources = page.resourcesObject ? save.NumberOf(page.resourcesObject) : 0;
    dict->Set("Resources", resources ? Reference(resources) : IPtr<IPdfObj>(NewPdfDict()));
    // Without a writer there is no Contents entry, which PDF takes as an empty page.
    if (page.writer) dict->Set("Contents", Reference(save.file.Add(DataStream(save.doc, page.writer->text))));
    SetEntries(dict, save.CarryEntries(page.otherEntries));
}

void WritePage(SaveContext& save, int32_t index, uint32_t pageTree) {
    const TTavroPdfPage& page = *save.doc.PageAt(index);
    const IPtr<IPdfDict> dict = NewPdfDict();
    dict->Set("Type", NewPdfName("Page"));
    dict->Set("Parent", Reference(pageTree));
    SetBoxes(page, dict);
    if (!page.tabs.empty()) dict->Set("Tabs", NewPdfName(page.tabs));
    if (page.structParents >= 0 && IsInStructure(save.doc, page)) {
        dict->Set("StructParents", NewPdfInt(page.structParents));
    }
    page.contentPending ? SetUntouchedContent(save, page, dict) : SetOwnContent(save, page, dict);
    SetViewports(save, page, dict);

    const std::vector<AnnotRecord*>& annotations = save.pageAnnots[static_cast<size_t>(index)];
    const IPtr<IPdfArray> annots = NewPdfArray();
    // NumberAnnotations fills the list of the page and the numbers together, so each annotation
    // found here has its number.
    for (const AnnotRecord* annot : annotations) annots->Append(Reference(save.annotNumbers[annot->handle]));
    if (annots->Size()) dict->Set("Annots", annots);
    if (const auto beads = save.pageBeads.find(index); beads != save.pageBeads.end()) dict->Set("B", beads->second);
    save.file.Write(save.pages[static_cast<size_t>(index)], dict);
    // The annotations follow their page at once. The page could refer to them already, since only
    // their numbers were needed.
    for (AnnotRecord* annot : annotations) WriteAnnotation(save, *annot);
    save.carried.WriteWaiting();  // so that a page's objects lie together
}

}  // namespace

void WritePages(SaveContext& save, uint32_t pageTree) {
    const IPtr<IPdfDict> root = NewPdfDict();
    const IPtr<IPdfArray> kids = NewPdfArray();
    const std::vector<int32_t>& order = save.choice.Order();
    const auto count = static_cast<int32_t>(order.size());
    // The tree is flat: every page is a direct kid of the root, so Count equals the number of
    // kids.
    for (const int32_t page : order) kids->Append(save.PageReference(page));
    root->Set("Type", NewPdfName("Pages"));
    root->Set("Kids", kids);
    root->Set("Count", NewPdfInt(count));
    save.file.Write(pageTree, root);
    if (!InvokeProgress(save.doc.progress, 1, count)) throw ProgressCanceled();
    int32_t done = 0;
    for (const int32_t page : order) {
        if (!InvokeProgressStep(save.doc.progress, ++done)) throw ProgressCanceled();
        WritePage(save, page, pageTree);
    }
}

}  // namespace tavro
