/*
 * Writes the page tree, then each page with its annotations and the objects it brings along. A
 * page whose content is still pending takes its entries from its source file, any other from the
 * text and resources held in memory. One dictionary passes through all the steps, and several of
 * them leave a key alone that is already there, so their order decides which value stays. The
 * functions for boxes, content and transparency group also serve the printed document.
 */
#include <algorithm>

#include "engine/annots/annotation_entries.h"
#include "engine/cos/object_parser.h"
#include "engine/document/annotations.h"
#include "engine/document/fields.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/resource_records.h"
#include "engine/document/resources.h"
#include "engine/document/source/import_source.h"
#include "engine/document/structure.h"
#include "engine/generate/content_builder.h"
#include "engine/writer/used_resources.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

// Resources that are already set stay, which keeps those that DrawLostSignatures has put together.
// Otherwise they are reduced to what the content uses, if the save asks for that, and then carried
// over.
void SetResources(SaveContext& save, const TTavroPdfPage& page, const ObjectSource& from, IPtr<IPdfObj> resources,
                  const IPtr<IPdfDict>& dict) {
    if (dict->Has("Resources")) return;
    // Handed over as a function, so the content is joined only if it is called for. It gives
    // nothing when the content cannot be read.
    const auto content = [&]() -> std::optional<std::string> {
        std::string text;
        return ContentText(page, text) ? std::optional(std::move(text)) : std::nullopt;
    };
    if (save.carried.dropsUnusedResources) resources = UsedResources(from, resources, content);
    resources = save.carried.Carry(from, resources);
    // A null object turns into an empty dictionary, so the page has its own entry in any case.
    dict->Set("Resources", resources->Type() == kPdfNull ? IPtr<IPdfObj>(NewPdfDict()) : resources);
}

// A page that nobody has touched goes from its file into the new one; nothing is decoded.
void SetUntouchedContent(SaveContext& save, const TTavroPdfPage& page, const IPtr<IPdfDict>& dict) {
    const ObjectSource file = page.source->Objects();
    const IPtr<IPdfDict> original = file.File()->GetPageDict(page.sourcePage.index);
    for (uint32_t i = 0; original && i < original->Count(); ++i) {
        const std::string key = original->KeyAt(i);
        const bool isModelled = std::count(kModelledPageEntries.begin(), kModelledPageEntries.end(), key) > 0;
        // What the dictionary holds already takes precedence. Modelled entries are passed over,
        // except the content, which for such a page exists only in its file.
        if (dict->Has(key) || (isModelled && key != "Contents")) continue;
        const IPtr<IPdfObj> value = save.carried.Carry(file, original->ValueAt(i));
        if (value->Type() != kPdfNull) dict->Set(key, value);
    }
    SetResources(save, page, file, original ? original->Get("Resources") : nullptr, dict);
}

void SetUntouchedAnnotations(SaveContext& save, const TTavroPdfPage& page, const IPtr<IPdfDict>& dict) {
    const ObjectSource file = page.source->Objects();
    const IPtr<IPdfDict> original = file.File()->GetPageDict(page.sourcePage.index);
    const IPtr<IPdfArray> listed = file.ResolveKeyArray(original, "Annots"), annots = NewPdfArray();
    if (!listed || !listed->Size()) return;
    // An array that is an indirect object may belong to any number of pages, and is written once.
    if (RefObjNum(original->Get("Annots")))
        return dict->Set("Annots", save.carried.Carry(file, original->Get("Annots")));
    // In a direct array each annotation is carried by itself. One written in place gets an object
    // of its own, a reference stays a reference, and anything else drops out.
    for (uint32_t i = 0; i < listed->Size(); ++i) {
        const IPtr<IPdfObj> annot = save.carried.Carry(file, listed->Get(i));
        if (annot->Type() == kPdfRef) annots->Append(annot);
        if (annot->Type() == kPdfDict) annots->Append(Reference(save.file.Add(annot)));
    }
    if (annots->Size()) dict->Set("Annots", annots);
}

void SetOwnContent(SaveContext& save, const TTavroPdfPage& page, const IPtr<IPdfDict>& dict) {
    SetContent(save, page, dict);
    SetEntries(dict, save.CarryEntries(page.otherEntries));
}

// Draws what the signatures show that the page loses with its file. It has its content and its resources then.
void DrawLostSignatures(SaveContext& save, const TTavroPdfPage& page, const IPtr<IPdfDict>& dict) {
    // Has to run before the page's content is set. When it draws something it fills in the content
    // and the resources itself, and the later steps find both present and leave them. Without
    // pictures, or when the content cannot be read, it changes nothing and the page takes its
    // usual way.
    const ObjectSource table(&save.doc.objects);
    std::vector<SignaturePicture> pictures;
    for (const int32_t handle : page.annotations) {
        const AnnotRecord& annot = *save.doc.annots->Find(handle);
        if (annot.PageIndex() < 0 || !IsLeftAsPicture(save.doc, annot, save.choice)) continue;
        // The rotation of the page is passed along with the annotation, and one that yields no
        // picture is skipped.
        const auto picture = PictureOfSignature(table, annot.dict, page.Geometry().Rotate());
        if (picture) pictures.push_back(*picture);
    }
    ContentStreamWriter content;
    if (pictures.empty() || !ContentText(page, content.text)) return;
    const ObjectSource from = page.contentPending ? page.source->Objects() : table;
    IPtr<IPdfObj> known = page.contentPending ? from.File()->GetPageDict(page.sourcePage.index)->Get("Resources")
                                              : NewPdfRef(page.resourcesObject, 0);
    if (save.carried.dropsUnusedResources) {
        known = UsedResources(from, known, [&] { return std::optional(content.text); });
    }
    // The named objects are split off and carried separately from the other resources, so that the
    // new forms can join them in one dictionary, which goes back in after the loop.
    const IPtr<IPdfDict> resources = CopyOfDict(from.ResolveDict(known)),
                         objects = CopyOfDict(from.ResolveKeyDict(resources, "XObject"));
    resources->Remove("XObject");
    const IPtr<IPdfDict> ownResources = CopyOfDict(AsDict(save.carried.Carry(from, resources))),
                         ownObjects = CopyOfDict(AsDict(save.carried.Carry(from, objects)));
    SetApart(content);
    for (const auto& [shown, layer, m] : pictures) {
        // The look gets a new stream with the same entries and shared data, so setting its layer
        // below does not change the stream it came from.
        const IPtr<IPdfStreamObj> look = AsStream(AsForm(save.Carry(table.Resolve(shown)))), form = NewPdfStreamObj();
        SetEntries(form, look);  // which may be the open document's own
        form->ShareDataOf(*look);
        if (layer) form->Set("OC", save.Carry(layer));
        // Looks for the first free name. With Signature1 and Signature2 taken it uses Signature3,
        // and the next picture then finds that one taken as well.
        int number = 1;
        while (ownObjects->Has("Signature" + std::to_string(number))) ++number;
        const std::string name = "Signature" + std::to_string(number);
        ownObjects->Set(name, Reference(save.file.Add(form)));
        // Saving and restoring the graphics state keeps each picture's matrix from adding to that
        // of the next.
        content({}, "q")({m.a, m.b, m.c, m.d, m.e, m.f}, "cm")(name, "Do")({}, "Q");
    }
    ownResources->Set("XObject", ownObjects);
    dict->Set("Resources", ownResources);
    dict->Set("Contents", Reference(save.file.Add(save.DataStream(content.text))));
}

// The image is declared as RGB with 8 bits for each component, so the pixels must hold three bytes
// each: 100 by 80 needs 24000 bytes. Without pixels the page gets no thumbnail.
void SetThumbnail(SaveContext& save, const TTavroPdfPage::Thumbnail& thumbnail, const IPtr<IPdfDict>& dict) {
    if (thumbnail.pixels.empty()) return;
    const IPtr<IPdfStreamObj> image = save.DataStream(thumbnail.pixels);
    image->Set("Subtype", NewPdfName("Image"));
    image->Set("Width", NewPdfInt(thumbnail.width));
    image->Set("Height", NewPdfInt(thumbnail.height));
    image->Set("ColorSpace", NewPdfName("DeviceRGB"));
    image->Set("BitsPerComponent", NewPdfInt(8));
    dict->Set("Thumb", Reference(save.file.Add(image)));
}

// Only a separation that leads to a color space with a spot name is written. That name becomes the
// colorant, and the color space is referred to by its new number.
void SetSeparation(SaveContext& save, const TTavroPdfPage& page, const IPtr<IPdfDict>& dict) {
    const int32_t index = FindColorSpace(save.doc, page.separation);
    const ColorSpaceRecord* space = index < 0 ? nullptr : &save.doc.resources->colorSpaces[static_cast<size_t>(index)];
    if (!space || space->spotName.empty()) return;
    const IPtr<IPdfDict> info = NewPdfDict();
    const IPtr<IPdfArray> pages = NewPdfArray();
    pages->Append(save.PageReference(page.Index()));
    info->Set("Pages", pages);
    info->Set("DeviceColorant", NewPdfName(space->spotName));
    info->Set("ColorSpace", Reference(save.NumberOf(space->object)));
    dict->Set("SeparationInfo", info);
}

// Each text is parsed back into an object. Texts that yield none are skipped, and without any
// object the key is left out.
void SetPrivateObjects(const TTavroPdfPage& page, const IPtr<IPdfDict>& dict) {
    if (page.privateObjects.empty()) return;
    const IPtr<IPdfArray> objects = NewPdfArray();
    for (const std::string& text : page.privateObjects) {
        CosLexer lexer(NewMemoryPdfStreamFromString(text));
        if (const IPtr<IPdfObj> object = ParseCosObject(lexer)) objects->Append(object);
    }
    if (objects->Size()) dict->Set("TavroPageObjects", objects);
}

void WritePage(SaveContext& save, int32_t index, uint32_t pageTree) {
    const TTavroPdfPage& page = *save.doc.PageAt(index);
    const IPtr<IPdfDict> dict = NewPdfDict();
    dict->Set("Type", NewPdfName("Page"));
    dict->Set("Parent", Reference(pageTree));
    SetBoxes(save, page, dict);
    // A tab order set for the whole document overrides that of the page.
    const std::string& tabs = save.doc.catalog->tabOrder.empty() ? page.tabs : save.doc.catalog->tabOrder;
    if (!tabs.empty()) dict->Set("Tabs", NewPdfName(tabs));
    if (page.structParents >= 0 && IsInStructure(save.doc, page)) {
        dict->Set("StructParents", NewPdfInt(page.structParents));
    }
    // Comes first of the content steps, because the next one respects what it has set.
    DrawLostSignatures(save, page, dict);
    page.contentPending ? SetUntouchedContent(save, page, dict) : SetOwnContent(save, page, dict);
    SetViewports(save, page, dict);
    // Waits until the content is set, since that step can bring a group along from the file or
    // from the page's other entries.
    if (save.carried.dropsGroups) dict->Remove("Group");
    SetThumbnail(save, page.thumbnail, dict);
    SetSeparation(save, page, dict);
    SetPrivateObjects(page, dict);

    const std::vector<AnnotRecord*>& annotations = save.pageAnnots[static_cast<size_t>(index)];
    const IPtr<IPdfArray> annots = NewPdfArray();
    // Only references are needed here, so the page can be written before its annotations. An
    // annotation listed on several pages has the same number on each.
    for (const AnnotRecord* annot : annotations) annots->Append(Reference(save.annotNumbers[annot->handle]));
    if (annots->Size()) dict->Set("Annots", annots);
    if (page.annotationsPending) SetUntouchedAnnotations(save, page, dict);
    // WriteThreads collects these beads, so it has to run before the pages are written.
    if (const auto beads = save.pageBeads.find(index); beads != save.pageBeads.end()) dict->Set("B", beads->second);
    save.file.Write(save.pages[static_cast<size_t>(index)], dict);
    for (AnnotRecord* annot : annotations) {
        if (annot->page == &page) WriteAnnotation(save, *annot);  // further pages only refer to it
    }
    save.carried.WriteWaiting();  // so that a page's objects lie together
}

}  // namespace

// Without a media box of its own, the page gets one from its width and height, starting at the
// origin.
void SetBoxes(const SaveContext& save, const TTavroPdfPage& page, const IPtr<IPdfDict>& dict) {
    const Rect media = page.mediaBox.value_or(Rect{0, 0, page.width, page.height});
    dict->Set("MediaBox", MakeRectArray(media));
    if (page.cropBox) {
        // The crop box is cut to the media box: -10 -10 610 700 on a medium of 0 0 600 800 gives 0
        // 0 600 700. If the two do not overlap, the crop box stays as it was rather than becoming
        // empty.
        const Rect crop = page.cropBox->Intersected(media);
        dict->Set("CropBox", MakeRectArray(crop.IsEmpty() ? *page.cropBox : crop));
    }
    if (page.bleedBox) dict->Set("BleedBox", MakeRectArray(*page.bleedBox));
    if (page.trimBox) dict->Set("TrimBox", MakeRectArray(*page.trimBox));
    if (page.artBox) dict->Set("ArtBox", MakeRectArray(*page.artBox));
    // A unit of 1 on the page means that the document's applies. With 1 on the page and 2 in the
    // catalog, 2 is written; a result of 1 is the default and is left out.
    const double unit = page.userUnit != 1 ? page.userUnit : save.doc.catalog->userUnit;
    if (unit > 0 && unit != 1) dict->Set("UserUnit", NewPdfReal(unit));
    if (page.NormalisedRotation()) dict->Set("Rotate", NewPdfInt(page.NormalisedRotation()));
}

// Replaces whatever the text held. A page in memory always succeeds, with empty text if it has no
// writer; for a pending page the result tells whether its streams could be joined.
bool ContentText(const TTavroPdfPage& page, std::string& text) {
    text = page.writer && !page.contentPending ? page.writer->text : "";
    if (!page.contentPending) return true;
    const ObjectSource file = page.source->Objects();
    return file.JoinStreams(file.ResolveKey(file.File()->GetPageDict(page.sourcePage.index), "Contents"), text);
}

// Returns its argument when it is no stream or already a form. Otherwise it makes a new stream
// that shares the data and adds the two type entries, leaving the given one as it was.
IPtr<IPdfObj> AsForm(const IPtr<IPdfObj>& appearance) {
    const IPtr<IPdfStreamObj> stream = AsStream(appearance);
    if (!stream || GetNameStr(stream->Get("Subtype")) == "Form") return appearance;
    const IPtr<IPdfStreamObj> form = NewPdfStreamObj();
    SetEntries(form, stream);
    form->Set("Type", NewPdfName("XObject"));
    form->Set("Subtype", NewPdfName("Form"));
    form->ShareDataOf(*stream);
    return form;
}

void SetContent(SaveContext& save, const TTavroPdfPage& page, const IPtr<IPdfDict>& dict) {
    if (!page.contentPending) {
        SetResources(save, page, ObjectSource(&save.doc.objects), NewPdfRef(page.resourcesObject, 0), dict);
        // A page without a writer gets no content entry, and content that DrawLostSignatures has
        // set stays.
        if (page.writer && !dict->Has("Contents"))
            dict->Set("Contents", Reference(save.file.Add(save.DataStream(page.writer->text))));
        return;
    }
    const ObjectSource file = page.source->Objects();
    const IPtr<IPdfDict> original = file.File()->GetPageDict(page.sourcePage.index);
    // The entry is carried as it stands in the file, be it one stream or an array of them.
    const IPtr<IPdfObj> content = original ? save.carried.Carry(file, original->Get("Contents")) : nullptr;
    if (content && content->Type() != kPdfNull) dict->Set("Contents", content);
    SetResources(save, page, file, original ? original->Get("Resources") : nullptr, dict);
}

// The result may be a null pointer or a null object, so callers have to check for both.
IPtr<IPdfObj> TransparencyGroup(SaveContext& save, const TTavroPdfPage& page) {
    if (!page.contentPending) return save.CarryEntries(page.otherEntries)->Get("Group");
    const ObjectSource file = page.source->Objects();
    const IPtr<IPdfDict> original = file.File()->GetPageDict(page.sourcePage.index);
    return original ? save.carried.Carry(file, original->Get("Group")) : nullptr;
}

// The tree is flat, with each page directly below the root. All page numbers must be known by now,
// because the root goes out before the pages. Cancelling throws from here, which leaves the new
// file without its remaining pages.
void WritePages(SaveContext& save, uint32_t pageTree) {
    const IPtr<IPdfDict> root = NewPdfDict();
    const IPtr<IPdfArray> kids = NewPdfArray();
    const std::vector<int32_t>& order = save.choice.Order();
    const auto count = static_cast<int32_t>(order.size());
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
