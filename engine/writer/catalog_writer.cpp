/*
 * Builds the catalogue of the new file and writes it under a number that the caller has chosen.
 * WriteCatalog begins with the entries carried over from the old catalogue and lays over them what
 * the records of the document hold, so the order of its steps decides which value wins.
 * SaveContext turns old references into ones that hold in the new file and tells when a page or
 * object is not in it; what depends on such a target is left out.
 */
#include <algorithm>
#include <map>

#include "engine/document/values/pdf_text.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

// In these tables the position of a name is the code in the records, so their order must not
// change: layout 2 is TwoColumnLeft.
constexpr const char* kLayouts[] = {"SinglePage",     "OneColumn",   "TwoColumnLeft",
                                    "TwoColumnRight", "TwoPageLeft", "TwoPageRight"};
constexpr const char* kModes[] = {"UseNone", "UseOutlines", "UseThumbs", "FullScreen", "UseOC", "UseAttachments"};
constexpr const char* kLabelStyles[] = {"D", "R", "r", "A", "a"};
constexpr const char* kViewerFlags[] = {"HideToolbar", "HideMenubar",  "HideWindowUI",
                                        "FitWindow",   "CenterWindow", "DisplayDocTitle"};
// The empty name only fills place 0, so that code 1 is Simplex; SetView asks for codes above 0
// alone.
constexpr const char* kDuplex[] = {"", "Simplex", "DuplexFlipShortEdge", "DuplexFlipLongEdge"};

// The size comes from the table itself. A code outside of it, such as -1, leaves the dictionary as
// it is.
template <size_t count>
void SetNamed(const IPtr<IPdfDict>& dict, const char* key, const char* const (&names)[count], int32_t code) {
    if (code >= 0 && static_cast<size_t>(code) < count) dict->Set(key, NewPdfName(names[code]));
}

// What belongs to a file as a whole. Pages that were taken out of it go without.
constexpr const char* kEntriesOfWholeFile[] = {"AF",       "Collection", "DPartRoot",     "DSS",
                                               "MarkInfo", "Metadata",   "NeedsRendering"};

// Readers find a name by bisection, so a name tree has to be in order and to hold each name once.
class NameTree {
  public:
    // The first value under a name stays; a later one with the same name is dropped.
    void Add(const std::string& name, const IPtr<IPdfObj>& value) { pairs_.try_emplace(name, value); }
    // For what must not get lost when its name is taken.
    void AddUnderFreeName(const std::string& name, const IPtr<IPdfObj>& value) {
        // If "a" is taken in a tree of three names, "a_3" is tried, then "a_4". Each try starts
        // from the given name, so suffixes do not pile up. The suffix is joined to the decoded
        // text, because bytes added to a name in UTF-16 would spoil it.
        std::string free = name;
        for (size_t n = pairs_.size(); pairs_.count(free); ++n) {
            free = EncodePdfText(PdfTextToWide(name) + BytesToWide("_" + std::to_string(n)));
        }
        Add(free, value);
    }
    void SetInto(const IPtr<IPdfDict>& names, const char* key) const {
        if (pairs_.empty()) return;
        const IPtr<IPdfArray> array = NewPdfArray();
        // The map hands out its names in byte order, which is the order that readers search by.
        // The tree is a single node in which names and values alternate.
        for (const auto& [name, value] : pairs_) {
            array->Append(NewPdfLitStr(name));
            array->Append(value);
        }
        const IPtr<IPdfDict> tree = NewPdfDict();
        tree->Set("Names", array);
        names->Set(key, tree);
    }

  private:
    std::map<std::string, IPtr<IPdfObj>> pairs_;
};

IPtr<IPdfObj> ScriptAction(SaveContext& save, const DocumentScript& script) {
    // An imported action is carried as a whole, which keeps entries that the record does not know.
    if (script.importedAction) return save.Carry(script.importedAction);
    const IPtr<IPdfDict> action = NewPdfDict();
    action->Set("S", NewPdfName("JavaScript"));
    action->Set("JS", NewPdfLitStr(script.script));
    return action;
}

void SetNames(SaveContext& save, const IPtr<IPdfDict>& catalog) {
    const CatalogRecords& records = save.doc.catalog;
    NameTree scripts, files, destinations;
    const IPtr<IPdfDict> oldDestinations = NewPdfDict();
    for (const DocumentScript& script : records.scripts) scripts.Add(script.name, ScriptAction(save, script));
    for (const EmbeddedFileRecord& file : records.embeddedFiles) {
        // A file keeps the key it had in its old tree; one without a key goes under its own name.
        // Two files of one name are both kept, the second with a suffix.
        files.AddUnderFreeName(file.treeKey.empty() ? file.name : file.treeKey,
                               Reference(static_cast<uint32_t>(file.filespecObjectNumber)));
    }
    for (const PdfDictEntry& file : records.externalFiles) files.AddUnderFreeName(file.key, save.Carry(file.value));
    for (const NamedDest& dest : records.namedDests) {
        // Destinations count pages from one, PageReference from zero. A destination whose page is
        // not in the new file is dropped.
        const IPtr<IPdfObj> page = save.PageReference(dest.page - 1);
        if (!page) continue;
        IPtr<IPdfObj> target = DestinationArray(page, dest.fit, dest.values, dest.destTail);
        // A destination can be a dictionary with more than its target: the other entries are
        // carried, and D gets the new array.
        if (dest.other) {
            const IPtr<IPdfDict> dict = save.CarryEntries(dest.other);
            dict->Set("D", target);
            target = dict;
        }
        // PDF knows two places for named destinations, a dictionary in the catalogue and a name
        // tree. Each goes back to the kind of place it came from.
        dest.isInDictionary ? oldDestinations->Set(dest.name, target) : destinations.Add(dest.name, target);
    }
    // Name trees of other kinds come along here; the three below are then set over them.
    const IPtr<IPdfDict> names = save.CarryEntries(records.names);
    scripts.SetInto(names, "JavaScript");
    files.SetInto(names, "EmbeddedFiles");
    destinations.SetInto(names, "Dests");
    if (names->Count()) catalog->Set("Names", names);
    if (oldDestinations->Count()) catalog->Set("Dests", oldDestinations);
}

void SetPageLabels(SaveContext& save, const IPtr<IPdfDict>& catalog) {
    const std::vector<PageLabelRecord>& labels = save.doc.catalog.pageLabels;
    if (labels.empty()) return;
    const IPtr<IPdfArray> ranges = NewPdfArray();
    for (const PageLabelRecord& label : labels) {
        // A range that would start behind the last page has nothing to label.
        if (label.firstPage >= save.doc.PageCount()) continue;
        const IPtr<IPdfDict> dict = NewPdfDict();
        SetNamed(dict, "S", kLabelStyles, label.style);
        if (!label.prefix.empty()) dict->Set("P", NewPdfLitStr(label.prefix));
        // Numbering starts at 1 by default, so St is written only for another start. Style 1,
        // prefix "A-" and first number 5 from page index 2 give the pair 2 and a dictionary with S
        // R, P "A-" and St 5.
        if (label.firstNumber != 1) dict->Set("St", NewPdfInt(label.firstNumber));
        ranges->Append(NewPdfInt(label.firstPage));
        ranges->Append(dict);
    }
    const IPtr<IPdfDict> tree = NewPdfDict();
    tree->Set("Nums", ranges);
    catalog->Set("PageLabels", tree);
}

// Files that belong to the document as a whole, such as the data of an invoice.
void SetAssociatedFiles(SaveContext& save, const IPtr<IPdfDict>& catalog) {
    // The old list counts only when the whole file is saved; otherwise the list starts empty.
    const IPtr<IPdfArray> files = save.CarryArray(save.IsWholeFile() ? save.doc.catalog.catalog : nullptr, "AF");
    for (const EmbeddedFileRecord& file : save.doc.catalog.embeddedFiles) {
        // Imported specifications are left to the old list; added here are new files that state a
        // relationship.
        if (file.importedSpec || file.relationship.empty()) continue;
        files->Append(Reference(static_cast<uint32_t>(file.filespecObjectNumber)));
    }
    if (files->Size()) catalog->Set("AF", files);
}

void SetView(SaveContext& save, const IPtr<IPdfDict>& catalog, bool hasOutline) {
    const CatalogRecords& records = save.doc.catalog;
    SetNamed(catalog, "PageLayout", kLayouts, records.pageLayout);
    // A new document shows its bookmarks; an opened one goes on as its author wanted it.
    const TTavroPdfPage* first = save.doc.PageAt(0);
    const bool isNew = !first || !first->sourcePage;
    // With an outline, mode 0 becomes 1, UseOutlines, but only if the document has no pages or its
    // first page came from no source. Mode 0 itself is not written, since UseNone is what readers
    // assume anyway.
    const int32_t mode = records.pageMode == 0 && hasOutline && isNew ? 1 : records.pageMode;
    if (mode > 0) SetNamed(catalog, "PageMode", kModes, mode);

    const ViewerPreferences& viewer = records.viewer;
    const IPtr<IPdfDict> preferences = save.CarryEntries(viewer.other);
    for (size_t i = 0; i < std::size(kViewerFlags); ++i) {
        // Bit i belongs to name i: flags of 9, bits 0 and 3, set HideToolbar and FitWindow.
        if (viewer.flags >> i & 1) preferences->Set(kViewerFlags[i], NewPdfBool(true));
    }
    if (viewer.duplex > 0) SetNamed(preferences, "Duplex", kDuplex, viewer.duplex);
    if (viewer.copies >= 2) preferences->Set("NumCopies", NewPdfInt(viewer.copies));
    if (viewer.pickTrayByPdfSize) preferences->Set("PickTrayByPDFSize", NewPdfBool(true));
    if (viewer.noPrintScaling) preferences->Set("PrintScaling", NewPdfName("None"));
    const IPtr<IPdfArray> ranges = NewPdfArray();
    // Ranges are pairs of first and last page. Rounding down to an even count drops a number
    // without a partner: of five numbers four are written.
    for (size_t i = 0; i < viewer.printPageRanges.size() / 2 * 2; ++i) {
        ranges->Append(NewPdfInt(viewer.printPageRanges[i]));
    }
    if (!save.IsWholeFile()) preferences->Remove("PrintPageRange");  // it counts the pages of the whole file
    if (ranges->Size()) preferences->Set("PrintPageRange", ranges);
    if (preferences->Count()) catalog->Set("ViewerPreferences", preferences);
}

void SetMetadata(SaveContext& save, const IPtr<IPdfDict>& catalog) {
    const std::string& packet = save.doc.output.XmpMetadata;
    if (packet.empty()) return;
    const IPtr<IPdfStreamObj> metadata = NewPdfStreamObj();
    metadata->Set("Type", NewPdfName("Metadata"));
    metadata->Set("Subtype", NewPdfName("XML"));
    metadata->SetData(packet.data(), packet.size());  // plain, for programs that know nothing of PDF
    // A metadata stream has to be an object of its own, so the catalogue holds a reference. It
    // takes the place of the old entry, which OtherCatalogEntries removed.
    catalog->Set("Metadata", Reference(save.file.Add(metadata)));
}

void SetStructure(SaveContext& save, const IPtr<IPdfDict>& catalog) {
    // The number is 0 both without a structure tree and when its root leads to nothing in the new
    // file; then neither entry is set.
    const uint32_t root = save.doc.catalog.structTreeRoot ? save.NumberOf(save.doc.catalog.structTreeRoot) : 0;
    if (!root) return;
    catalog->Set("StructTreeRoot", Reference(root));
    // A MarkInfo that came with the old entries is kept as it is, since it can say more than
    // Marked.
    if (catalog->Has("MarkInfo")) return;
    const IPtr<IPdfDict> marks = NewPdfDict();
    marks->Set("Marked", NewPdfBool(true));
    catalog->Set("MarkInfo", marks);
}

IPtr<IPdfDict> OtherCatalogEntries(SaveContext& save) {
    const CatalogRecords& records = save.doc.catalog;
    // Entries are taken out of a copy and before anything is carried: the records stay whole, and
    // objects that only a removed entry refers to are not drawn into the new file.
    const IPtr<IPdfDict> entries = CopyOfDict(records.catalog);
    if (save.IsLostTarget(entries->Get("OpenAction"))) entries->Remove("OpenAction");
    for (const char* key : kEntriesOfWholeFile) {
        if (!save.IsWholeFile()) entries->Remove(key);
    }
    if (!save.doc.output.XmpMetadata.empty()) entries->Remove("Metadata");  // or the old one stays in the file unseen
    return save.CarryEntries(entries);
}

}  // namespace

void WriteCatalog(SaveContext& save, uint32_t number, uint32_t pageTree) {
    const IPtr<IPdfDict> catalog = NewPdfDict();
    catalog->Set("Type", NewPdfName("Catalog"));
    catalog->Set("Pages", Reference(pageTree));
    // The old entries go in before the steps below, which may replace them; SetStructure also has
    // to see whether MarkInfo came along.
    SetEntries(catalog, OtherCatalogEntries(save));

    const uint32_t outline = WriteOutline(save), form = WriteForm(save);
    if (outline) catalog->Set("Outlines", Reference(outline));
    if (save.threads) catalog->Set("Threads", save.threads);
    if (form) catalog->Set("AcroForm", Reference(form));
    SetMetadata(save, catalog);
    SetStructure(save, catalog);
    if (const IPtr<IPdfDict> layers = WriteLayers(save)) catalog->Set("OCProperties", layers);
    // This goes before SetNames and SetAssociatedFiles, which refer to the files by the object
    // numbers in their records.
    WriteEmbeddedFiles(save);
    SetNames(save, catalog);
    SetPageLabels(save, catalog);
    SetAssociatedFiles(save, catalog);
    SetView(save, catalog, outline != 0);
    // The dictionary is complete only now. Its number was known from the start, so objects written
    // earlier could already refer to it.
    save.file.Write(number, catalog);
}

}  // namespace tavro
