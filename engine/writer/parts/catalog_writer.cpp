/*
 * Assembles the catalogue, the root object of a PDF file. WriteCatalog begins with the entries
 * carried from the imported catalogue and lays those of the model over them step by step, so a
 * later step replaces what an earlier one set under the same key. Outline, form, name trees and
 * layers are written on the way, and the catalogue itself comes last, under a number given out
 * before. An excerpt goes without attachments and page labels.
 */
#include <algorithm>
#include <string_view>

#include "engine/document/pages/pages.h"
#include "engine/document/records/action_records.h"
#include "engine/document/records/resource_records.h"
#include "engine/document/values/name_tree.h"
#include "engine/document/values/named_codes.h"
#include "engine/document/values/pdf_date.h"
#include "engine/writer/writer_parts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Indexes into kPageModes, which SetView turns into names.
constexpr int32_t kUseOutlines = 1, kUseAttachments = 5;
// These entries have a structure of their own or are set by the writer. A custom string under such
// a key would make the file unreadable or lose its parts, so SetPrivateEntries skips them.
constexpr std::string_view kReservedKeys[] = {"Type",     "Pages",    "Root",           "URI",     "Names",
                                              "AcroForm", "Outlines", "StructTreeRoot", "Metadata"};

// Catalogue entries that describe a file as a whole. A file of pages that were extracted from it does not get them.
constexpr const char* kEntriesOfWholeFile[] = {"AF", "Collection", "DPartRoot", "DSS", "MarkInfo", "NeedsRendering"};

IPtr<IPdfObj> ScriptAction(SaveContext& save, const DocumentScript& script) {
    // An imported action is carried whole, so entries beside the script are kept.
    if (script.importedAction) return save.Carry(script.importedAction);
    const IPtr<IPdfDict> action = NewPdfDict();
    action->Set("S", NewPdfName("JavaScript"));
    action->Set("JS", NewPdfLitStr(script.script));
    return action;
}

// Attachments with an /AFRelationship, such as the data of an invoice, are listed in the catalogue's /AF too.
void SetAttachments(SaveContext& save, const IPtr<IPdfDict>& catalog, NameTree& tree) {
    const CatalogRecords& records = *save.doc.catalog;
    const std::vector<uint32_t> numbers = WriteEmbeddedFiles(save);
    // Given no catalogue, the call yields an empty array, and new attachments are appended to that
    // instead of to the old list.
    const IPtr<IPdfArray> associated = save.CarryArray(save.IsWholeFile() ? records.catalog : nullptr, "AF");
    for (size_t i = 0; i < numbers.size(); ++i) {
        const EmbeddedFileRecord& file = records.embeddedFiles[i];
        // The numbers match the records index by index. An attachment with number 0 has no object
        // to refer to.
        if (!numbers[i] || file.name.empty()) continue;
        // Two attachments may have the same name. Add would drop the second one without notice,
        // and here it gets a name with a number.
        tree.AddUnderFreeName(file.treeKey.empty() ? file.name : file.treeKey, Reference(numbers[i]));
        // Only new attachments are appended. An imported one could stand in the carried list
        // already and would then be listed twice.
        if (!file.importedSpec && !file.relationship.empty()) associated->Append(Reference(numbers[i]));
    }
    for (const PdfDictEntry& file : records.externalFiles) tree.AddUnderFreeName(file.key, save.Carry(file.value));
    if (associated->Size()) catalog->Set("AF", associated);
}

IPtr<IPdfObj> NamedTarget(SaveContext& save, const NamedDest& dest) {
    const IPtr<IPdfObj> array =
        DestinationArray(save.PageReference(dest.page - 1), dest.fit, dest.values, dest.destTail);
    if (!dest.other) return array;
    // Further entries of an imported destination are kept, but its D is replaced, as the page has
    // another number in the new file.
    const IPtr<IPdfDict> dict = save.CarryEntries(dest.other);
    dict->Set("D", array);
    return dict;
}

void SetNames(SaveContext& save, const IPtr<IPdfDict>& catalog) {
    const CatalogRecords& records = *save.doc.catalog;
    // The makers added below refer to the records and run only inside SetInto, so the records must
    // not change before the trees have been written.
    NameTree scripts, files, destinations;
    const IPtr<IPdfDict> oldDestinations = NewPdfDict();
    for (const DocumentScript& script : records.scripts) {
        if (!script.name.empty() && !HasLostItsPages(save.doc, script.source))
            scripts.Add(script.name, [&] { return ScriptAction(save, script); });
    }
    if (!save.choice.IsExcerpt()) SetAttachments(save, catalog, files);
    for (const NamedDest& dest : records.namedDests) {
        // Destinations count pages from 1. One whose page is left out would have nothing to point
        // to.
        if (!save.choice.Has(dest.page - 1)) continue;
        const auto target = [&] { return NamedTarget(save, dest); };
        // A destination from the older Dests dictionary of the catalogue goes back there and is
        // made at once. The others wait in the name tree until it is written.
        dest.isInDictionary ? oldDestinations->Set(dest.name, target()) : destinations.Add(dest.name, target);
    }
    // Other name trees of the document stay, except in an excerpt. The three trees below replace a
    // carried one under the same key only if they have entries.
    const IPtr<IPdfDict> names = save.CarryEntries(save.choice.IsExcerpt() ? nullptr : records.names);
    scripts.SetInto(save.file, names, "JavaScript");
    files.SetInto(save.file, names, "EmbeddedFiles");
    destinations.SetInto(save.file, names, "Dests");
    if (names->Count()) catalog->Set("Names", names);
    if (oldDestinations->Count()) catalog->Set("Dests", oldDestinations);
}

void SetPageLabels(SaveContext& save, const IPtr<IPdfDict>& catalog) {
    std::vector<PageLabelRecord> labels = save.doc.catalog->pageLabels;
    if (labels.empty()) return;
    // A number tree has to be in ascending order. The records were copied for this, so the
    // document keeps its own order.
    std::ranges::stable_sort(labels, {}, &PageLabelRecord::firstPage);
    const IPtr<IPdfArray> ranges = NewPdfArray();
    for (const PageLabelRecord& label : labels) {
        if (label.firstPage >= save.doc.PageCount()) continue;
        const IPtr<IPdfDict> dict = NewPdfDict();
        SetNamed(dict, "S", kPageLabelStyles, label.style);
        SetIfGiven(dict, "P", label.prefix);
        // PDF starts counting at 1 when St is missing.
        if (label.firstNumber != 1) dict->Set("St", NewPdfInt(label.firstNumber));
        ranges->Append(NewPdfInt(label.firstPage));
        ranges->Append(dict);
    }
    const IPtr<IPdfDict> tree = NewPdfDict();
    tree->Set("Nums", ranges);
    catalog->Set("PageLabels", tree);
}

// The first and the last page of each stretch.
IPtr<IPdfArray> PageRanges(std::vector<int32_t> pages) {
    std::erase_if(pages, [](int32_t page) { return page <= 0; });  // those that are deleted
    std::ranges::sort(pages);
    const IPtr<IPdfArray> ranges = NewPdfArray();
    // The inner loop moves next behind the end of a stretch, where the following one starts. Pages
    // 7, 2, 1 and 3 are sorted to 1, 2, 3, 7 and give 1 3 7 7.
    for (size_t first = 0, next = 0; first < pages.size(); first = next) {
        for (next = first + 1; next < pages.size() && pages[next] == pages[next - 1] + 1;) ++next;
        ranges->Append(NewPdfInt(pages[first]));
        ranges->Append(NewPdfInt(pages[next - 1]));
    }
    return ranges;
}

void SetView(SaveContext& save, const IPtr<IPdfDict>& catalog, bool hasOutline) {
    const CatalogRecords& records = *save.doc.catalog;
    SetNamed(catalog, "PageLayout", kPageLayouts, records.pageLayout);
    // A new document opens with its outline shown; an opened one keeps its author's /PageMode.
    const TTavroPdfPage* first = save.doc.PageAt(0);
    // A first page that comes from no source file marks a new document, and so does a document
    // without pages.
    const bool isNew = !first || !first->sourcePage;
    // Applies only when the document sets no mode. The outline of a new document goes before the
    // attachments, and 0 means that no mode is written.
    const int32_t usual = hasOutline && isNew ? kUseOutlines : records.showsAttachments ? kUseAttachments : 0;
    const int32_t mode = records.pageMode ? records.pageMode : usual;
    // A negative pageMode counts as set, so it turns off the usual mode without writing an entry.
    if (mode > 0) SetNamed(catalog, "PageMode", kPageModes, mode);

    const ViewerPreferences& viewer = records.viewer;
    const IPtr<IPdfDict> preferences = save.CarryEntries(viewer.other);
    if (save.authored.showsTitle) preferences->Set("DisplayDocTitle", NewPdfBool(true));
    for (size_t i = 0; i < std::size(kViewerFlags); ++i) {
        // Bit i belongs to kViewerFlags[i], so flags of 5 set the first and the third. A flag that
        // is not set writes nothing and leaves a carried value alone.
        if (viewer.flags >> i & 1) preferences->Set(kViewerFlags[i], NewPdfBool(true));
    }
    if (viewer.duplex > 0) SetNamed(preferences, "Duplex", kDuplexModes, viewer.duplex);
    if (viewer.copies >= 2) preferences->Set("NumCopies", NewPdfInt(viewer.copies));
    if (viewer.pickTrayByPdfSize) preferences->Set("PickTrayByPDFSize", NewPdfBool(true));
    if (viewer.noPrintScaling) preferences->Set("PrintScaling", NewPdfName("None"));
    // The carried ranges have to go in any case, or they would remain when the file is not whole
    // or no ranges are given.
    preferences->Remove("PrintPageRange");
    // It counts the pages of the whole file.
    if (const IPtr<IPdfArray> ranges = PageRanges(viewer.printedPages); save.IsWholeFile() && ranges->Size()) {
        preferences->Set("PrintPageRange", ranges);
    }
    if (preferences->Count()) catalog->Set("ViewerPreferences", preferences);
}

void SetMetadata(SaveContext& save, const IPtr<IPdfDict>& catalog) {
    const std::optional<std::string>& packet = save.authored.metadata;
    // Without a packet nothing is set here, and the imported metadata has already been dropped by
    // OtherCatalogEntries.
    if (!packet) return;
    const IPtr<IPdfStreamObj> metadata = NewPdfStreamObj();
    metadata->Set("Type", NewPdfName("Metadata"));
    metadata->Set("Subtype", NewPdfName("XML"));
    metadata->SetData(packet->data(), packet->size());  // plain, for programs that know nothing of PDF
    catalog->Set("Metadata", Reference(save.file.Add(metadata)));
}

void SetPrivateEntries(SaveContext& save, const IPtr<IPdfDict>& catalog) {
    const CatalogRecords& records = *save.doc.catalog;
    const IPtr<IPdfArray> programs = NewPdfArray();
    for (const int32_t object : save.doc.resources->postScriptObjects)
        programs->Append(Reference(save.NumberOf(object)));
    if (programs->Size()) catalog->Set("TavroPSXObjects", programs);
    if (!records.headerFooterData.empty()) {
        const IPtr<IPdfDict> piece = NewPdfDict();
        piece->Set("LastModified", NewPdfLitStr(FormatPdfDateNow()));
        piece->Set("Private", NewPdfLitStr(base::EncodeUtf8(records.headerFooterData)));
        // PieceInfo is shared between programs, each under its own key. The old entries are
        // carried along, so that the pieces of other programs are not lost.
        const IPtr<IPdfDict> pieces =
            save.CarryEntries(ObjectSource(&save.doc.objects).ResolveKeyDict(records.catalog, "PieceInfo"));
        pieces->Set("TavroHeaderFooter", piece);
        catalog->Set("PieceInfo", pieces);
    }
    for (const auto& [key, value] : records.customEntries) {
        if (!std::ranges::count(kReservedKeys, key)) catalog->Set(key, NewPdfLitStr(value));
    }
}

void SetStructure(SaveContext& save, const IPtr<IPdfDict>& catalog) {
    const int32_t imported = save.doc.catalog->structTreeRoot;
    // A structure root that is already in the catalogue goes first. Otherwise the imported one is
    // used, provided that it has a number in the new file.
    if (const uint32_t root = imported && !catalog->Has("StructTreeRoot") ? save.NumberOf(imported) : 0) {
        catalog->Set("StructTreeRoot", Reference(root));
    }
    // MarkInfo tells readers that the document is tagged, so it is added wherever there is a
    // structure. One that was carried or authored stays as it is.
    if (!catalog->Has("StructTreeRoot") || catalog->Has("MarkInfo")) return;
    const IPtr<IPdfDict> marks = NewPdfDict();
    marks->Set("Marked", NewPdfBool(true));
    catalog->Set("MarkInfo", marks);
}

IPtr<IPdfDict> OtherCatalogEntries(SaveContext& save) {
    const CatalogRecords& records = *save.doc.catalog;
    const IPtr<IPdfDict> entries = CopyOfDict(records.catalog);
    if (save.IsLostTarget(entries->Get("OpenAction"))) entries->Remove("OpenAction");
    for (const char* key : kEntriesOfWholeFile) {
        if (!save.IsWholeFile()) entries->Remove(key);
    }
    // What was carried over and then replaced would stay in the file unseen.
    entries->Remove("Metadata");
    const IPtr<IPdfDict>& authored = save.authored.catalog;
    // Keys that are authored anew are taken out before carrying and set afterwards, which leaves
    // no old objects behind for them.
    for (uint32_t i = 0; i < authored->Count(); ++i) entries->Remove(authored->KeyAt(i));
    const IPtr<IPdfDict> carried = save.CarryEntries(entries);
    SetEntries(carried, authored);
    return carried;
}

}  // namespace

void WriteCatalog(SaveContext& save, uint32_t number, uint32_t pageTree) {
    const IPtr<IPdfDict> catalog = NewPdfDict();
    catalog->Set("Type", NewPdfName("Catalog"));
    catalog->Set("Pages", Reference(pageTree));
    // Comes before all other steps, because some of them, such as SetStructure, look at what is
    // already in the catalogue.
    SetEntries(catalog, OtherCatalogEntries(save));
    SetPrivateEntries(save, catalog);

    // The outline is written this early because SetView needs to know whether there is one. Either
    // number is 0 when there is nothing to refer to.
    const uint32_t outline = WriteOutline(save), form = WriteForm(save);
    if (outline) catalog->Set("Outlines", Reference(outline));
    if (save.threads) catalog->Set("Threads", save.threads);
    if (form) catalog->Set("AcroForm", Reference(form));
    if (!KeepsXfa(save)) catalog->Remove("NeedsRendering");  // went with the form's XFA
    SetMetadata(save, catalog);
    // An action of the document's own replaces the carried OpenAction. When there is none, the
    // result is null and the carried entry stays.
    if (const IPtr<IPdfDict> start = WriteActionDict(save, save.doc.actions->openAction))
        catalog->Set("OpenAction", start);
    SetStructure(save, catalog);
    if (const IPtr<IPdfDict> layers = WriteLayers(save)) catalog->Set("OCProperties", layers);
    SetNames(save, catalog);
    if (!save.choice.IsExcerpt()) SetPageLabels(save, catalog);
    SetIfGiven(catalog, "Lang", save.doc.catalog->language);
    SetView(save, catalog, outline != 0);
    save.file.Write(number, catalog);
}

}  // namespace tavro
