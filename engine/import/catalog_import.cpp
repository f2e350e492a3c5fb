/*
 * Carries over what a file's catalogue says about the document as a whole, beyond the content of
 * its pages. ImportCatalog runs once for a source and fills the document's records in a fixed
 * order, with annotations ahead of the structure tree that refers to them. ImportCatalogSettings
 * copies the entries that have no record. ReadListedFiles and ReadListedThreads only read, so the
 * import and the listing calls share them. Page numbers of the file are translated to those of the
 * document on the way, and 0 stands for a page that the document lacks.
 */
#include "engine/import/catalog_import.h"

#include <algorithm>
#include <set>
#include <unordered_set>
#include <utility>

#include "engine/cos/doc_importer.h"
#include "engine/document/catalog.h"
#include "engine/document/objects.h"
#include "engine/document/pages/pages.h"
#include "engine/document/values/name_tree.h"
#include "engine/document/values/named_codes.h"
#include "engine/import/field_import.h"
#include "engine/import/label_import.h"
#include "engine/import/outline_import.h"
#include "engine/import/page_import.h"
#include "engine/import/script_import.h"
#include "engine/import/targets.h"

namespace tavro {
namespace {

// The pages may have moved since the file was opened.
std::vector<int32_t> PrintedPages(const TTavroPdfDoc& doc, const OpenedSource& source, const IPtr<IPdfArray>& ranges) {
    const ObjectSource file = source.Objects();
    // A set sorts the pages and drops repeats: the ranges 5 to 6 and 2 to 5 give 2, 3, 4, 5, 6.
    std::set<int64_t> pages;
    // Two numbers make a range. A single number left at the end is ignored.
    for (uint32_t i = 0; ranges && i + 1 < ranges->Size(); i += 2) {
        const int64_t first = GetIntOr(file.Resolve(ranges->Get(i)), 0),
                      last = GetIntOr(file.Resolve(ranges->Get(i + 1)), 0);
        // Cut to the page count, so that a huge last number does not make a huge loop.
        const int64_t end = std::min<int64_t>(last, source.parser->GetPageCount());
        for (int64_t page = std::max<int64_t>(first, 1); page <= end; ++page) pages.insert(page);
        // Once all pages are in, further ranges can add nothing.
        if (std::ssize(pages) == source.parser->GetPageCount()) break;
    }
    std::vector<int32_t> numbers;
    for (const int64_t page : pages) {
        // File pages count from 1 and SourcePage from 0. A page that is not in the document gives
        // 0 and is dropped; the rest stay in the order of the file.
        if (const int32_t number = doc.PageNumberOfSource({source.id, static_cast<int32_t>(page) - 1}))
            numbers.push_back(number);
    }
    return numbers;
}

void ImportView(TTavroPdfDoc& doc, const OpenedSource& source, const IPtr<IPdfDict>& catalog) {
    const ObjectSource file = source.Objects();
    // A file without /PageLayout leaves the document's layout alone, whereas the page mode is set
    // in either case.
    if (catalog->Has("PageLayout")) SetPageLayout(doc, CodeOfName(kPageLayouts, file.NameKey(catalog, "PageLayout")));
    SetPageMode(doc, CodeOfName(kPageModes, file.NameKey(catalog, "PageMode")));

    ViewerPreferences& viewer = doc.catalog->viewer;
    const IPtr<IPdfDict> preferences = file.ResolveKeyDict(catalog, "ViewerPreferences");
    if (!preferences) return;
    for (size_t i = 0; i < std::size(kViewerFlags); ++i) {
        // The place in kViewerFlags is the number of the bit, so the third entry adds 4. The order
        // of that table must match the bits.
        if (GetBoolOr(file.ResolveKey(preferences, kViewerFlags[i]), false)) AddViewerPreferences(doc, 1 << i);
    }
    const int32_t duplex = CodeOfName(kDuplexModes, file.NameKey(preferences, "Duplex"));
    // Code 0 and codes beyond the table leave the document's setting as it is.
    if (duplex > 0 && static_cast<size_t>(duplex) < std::size(kDuplexModes)) viewer.duplex = duplex;
    const int64_t copies = file.IntKey(preferences, "NumCopies", 1);
    // One copy is the default and is not recorded. Larger numbers are cut to what an int32_t
    // holds.
    if (copies > 1) viewer.copies = static_cast<int32_t>(std::min<int64_t>(copies, INT32_MAX));
    // Or-ed in, so a flag that the document has set already stays set.
    viewer.pickTrayByPdfSize |= GetBoolOr(file.ResolveKey(preferences, "PickTrayByPDFSize"), false);
    viewer.noPrintScaling |= file.NameKey(preferences, "PrintScaling") == "None";
    // Pages that the document has chosen already win over the range in the file.
    if (viewer.printedPages.empty())
        viewer.printedPages = PrintedPages(doc, source, file.ResolveKeyArray(preferences, "PrintPageRange"));
}

// The number in the object table of a value's copy, whether or not it is an object of its own in the file.
int32_t CopyAsObject(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfObj>& value) {
    // A reference gets its number from the importer. A direct value has no number, so its copy is
    // appended to the object table to get one.
    const auto number = static_cast<uint32_t>(RefObjNum(value));
    return static_cast<int32_t>(number ? source.importer->MapObjectNumber(number)
                                       : doc.objects.Append(source.importer->DeepCopyObject(value)));
}

void ImportNamedDests(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& catalog) {
    // The old dictionary and the name tree are two lists: links by a name look into one, those by a string into the
    // other.
    std::unordered_set<std::string> known[2];
    // Index 0 is the name tree and 1 the old dictionary. The document's own names go in first, so
    // they win over equal names of the file in the same list.
    for (const NamedDest& dest : doc.catalog->namedDests) known[dest.isInDictionary].insert(dest.name);
    const auto add = [&](const std::string& name, IPtr<IPdfObj> value, bool isInDictionary) {
        if (name.empty() || known[isInDictionary].contains(name)) return;
        if (RefObjNum(value)) value = source.parser->GetObjectInPassing(RefObjNum(value));
        const Destination target = source.destinations.Read(value);
        NamedDest dest;
        dest.page = doc.PageNumberOfSource({source.id, target.page - 1});
        // Leaves before the name is marked as known, so a later entry of the same name that does
        // lead to a page can still be taken.
        if (!dest.page) return;
        dest.name = name;
        dest.fit = target.fit;
        std::copy(std::begin(target.values), std::end(target.values), dest.values);
        dest.isInDictionary = isInDictionary;
        // The four values can't tell null from 0; the tail keeps that difference.
        dest.destTail = source.destinations.Tail(target);
        dest.other = CopyOtherEntries(*source.importer, source.Objects().ResolveDict(value), {"D"});
        AddNamedDest(doc, dest);
        known[isInDictionary].insert(name);
    };
    // Each list has its own set of names, so a name that stands in both yields two records.
    const IPtr<IPdfDict> old = source.Objects().ResolveKeyDict(catalog, "Dests");
    for (uint32_t i = 0; old && i < old->Count(); ++i) add(old->KeyAt(i), old->ValueAt(i), true);
    WalkTree(source.Objects(), NameTreeRoot(source.Objects(), "Dests"), "Names",
             [&](const IPtr<IPdfObj>& key, const IPtr<IPdfObj>& value) { add(GetStringBytes(key), value, false); });
}

ListedThread::Bead ReadBead(OpenedSource& source, const IPtr<IPdfObj>& object, const IPtr<IPdfDict>& bead) {
    std::vector<double> r = source.Objects().Numbers(bead->Get("R"));
    // A box with fewer than four numbers becomes an empty one at the origin, but the bead stays in
    // its thread.
    if (r.size() < 4) r.assign(4, 0);
    // An unknown page is 0 here and thus index -1 in the bead.
    const int32_t page = source.destinations.ResolveDestinationPageRef(bead->Get("P"));
    return {object, {source.id, page - 1}, {r[0], r[1], r[2], r[3]}};
}

void ImportThreads(TTavroPdfDoc& doc, OpenedSource& source) {
    for (const ListedThread& thread : ReadListedThreads(source)) {
        ArticleThread record;
        record.title = thread.title;
        // The title has a field of its own in the record, so it is left out of the copied entries.
        record.info = CopyOtherEntries(*source.importer, thread.info, {"Title"});
        record.importedObject = CopyAsObject(doc, source, thread.object);
        for (const auto& [object, page, box] : thread.beads) {
            // A bead whose page did not come into the document gets page -1. The corners of its
            // box become an origin with width and height.
            record.beads.push_back({doc.PageNumberOfSource(page) - 1, box.x0, box.y0, box.Width(), box.Height(),
                                    CopyAsObject(doc, source, object)});
        }
        doc.catalog->threads.push_back(std::move(record));
    }
}

void ImportEmbeddedFiles(TTavroPdfDoc& doc, OpenedSource& source) {
    const ObjectSource file = source.Objects();
    for (const ListedFile& listed : ReadListedFiles(source)) {
        // A file outside the document has no bytes to list. Its key and specification are kept so
        // that the entry is not lost.
        if (!listed.stream) {
            doc.catalog->externalFiles.push_back({listed.key, source.importer->DeepCopyObject(listed.specification)});
            continue;
        }
        const IPtr<IPdfDict> specification = file.ResolveDict(listed.specification);
        // No bytes are passed: importedSpec, set below, leads to the copied specification. The
        // record just added is the last one, which is why back() finds it.
        AddEmbeddedFile(doc, listed.name, GetStringBytes(file.ResolveKey(specification, "Desc")), {});
        EmbeddedFileRecord& record = doc.catalog->embeddedFiles.back();
        if (record.name.empty()) record.name = "attachment";  // its path ended with a separator
        // The key may differ from the name, which is taken from the specification first.
        record.treeKey = listed.key;
        record.relationship = file.NameKey(specification, "AFRelationship");
        record.importedSpec = CopyAsObject(doc, source, listed.specification);
    }
}

// Pages, annotations and fields that the tree refers to are known by then, so that it leads to those of the document.
void ImportStructTreeRoot(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& catalog) {
    // Get keeps a reference as it is, and CopyAsObject needs its number; a resolved value would be
    // copied as a new object.
    const IPtr<IPdfObj> root = catalog->Get("StructTreeRoot");
    // The marked content of a page that became a template is no longer where the tree looks for it.
    if (!source.Objects().ResolveDict(root) || source.cameAsTemplates) return;
    doc.catalog->structTreeRoot = CopyAsObject(doc, source, root);
    doc.catalog->structureSource = source.id;
}

}  // namespace

bool RefersToAnnotations(const OpenedSource& source) {
    // A file without a catalogue counts as one that refers to its annotations.
    const IPtr<IPdfDict> catalog = source.parser->GetCatalog();
    return !catalog || catalog->Has("AcroForm") || catalog->Has("StructTreeRoot");
}

std::vector<ListedFile> ReadListedFiles(const OpenedSource& source) {
    const ObjectSource file = source.Objects();
    std::vector<ListedFile> listed;
    WalkTree(file, NameTreeRoot(file, "EmbeddedFiles"), "Names",
             [&](const IPtr<IPdfObj>& key, const IPtr<IPdfObj>& value) {
                 if (!file.Resolve(value)) return;
                 const IPtr<IPdfDict> specification = file.ResolveDict(value),
                                      streams = file.ResolveKeyDict(specification, "EF");
                 // The specification is stored unresolved, so that CopyAsObject can still see
                 // whether it is a reference.
                 ListedFile& entry = listed.emplace_back(ListedFile{GetStringBytes(key), {}, value, {}});
                 // /F is tried first for the stream but /UF first for the name. The first hit
                 // stays: an empty /UF beside the /F "a.txt" gives the name "a.txt", and the key
                 // is used only when both are empty.
                 for (const char* name : {"F", "UF"}) {
                     if (!entry.stream && AsStream(file.ResolveKey(streams, name)))
                         entry.stream = file.ResolveKey(streams, name);
                 }
                 for (const std::string& name :
                      {GetStringBytes(file.ResolveKey(specification, "UF")),
                       GetStringBytes(file.ResolveKey(specification, "F")), entry.key, std::string("attachment")}) {
                     if (entry.name.empty()) entry.name = name;
                 }
             });
    return listed;
}

std::vector<ListedThread> ReadListedThreads(OpenedSource& source) {
    const ObjectSource file = source.Objects();
    const IPtr<IPdfArray> threads = file.ResolveKeyArray(source.parser->GetCatalog(), "Threads");
    std::vector<ListedThread> listed;
    std::unordered_set<int32_t> seen;  // beads form a ring, and each belongs to one thread
    for (uint32_t i = 0; threads && i < threads->Size(); ++i) {
        const IPtr<IPdfDict> thread = file.ResolveDict(threads->Get(i)), info = file.ResolveKeyDict(thread, "I");
        if (!thread) continue;
        listed.push_back({threads->Get(i), info, GetStringBytes(file.ResolveKey(info, "Title")), {}});
        IPtr<IPdfObj> next = thread->Get("F");
        while (const IPtr<IPdfDict> bead = file.ResolveDict(next)) {
            // For a ring 7, 8, 9, 7 the beads 7, 8 and 9 are kept and the second 7 ends the loop.
            // The set is shared by all threads, so a thread that starts at a bead of an earlier
            // one stays without beads.
            if (RefObjNum(next) && !seen.insert(RefObjNum(next)).second) break;
            listed.back().beads.push_back(ReadBead(source, next, bead));
            // Only a reference is followed. A direct bead has no number to be recognised by, and a
            // ring could then not be stopped.
            next = RefObjNum(bead->Get("N")) ? bead->Get("N") : nullptr;
        }
    }
    return listed;
}

bool ImportCatalog(TTavroPdfDoc& doc) {
    OpenedSource* source = PrimarySource(doc);
    const IPtr<IPdfDict> catalog = source ? source->parser->GetCatalog() : IPtr<IPdfDict>();
    if (!catalog) return false;
    // Marked before the work starts, so a second call returns true without adding attachments or
    // threads twice.
    if (std::exchange(source->catalogImported, true)) return true;
    doc.catalog->isImported = true;
    if (RefersToAnnotations(*source)) ImportAllAnnotations(doc);

    // The flags may have been set for pages of another file since.
    const uint32_t flags = doc.import->flags | source->importFlags;
    CatalogRecords& records = *doc.catalog;
    if (flags & kImportEmbeddedFiles) ImportEmbeddedFiles(doc, *source);
    ImportView(doc, *source, catalog);
    ImportNamedDests(doc, *source, catalog);
    // Labels, threads and the structure tree are taken only if the document has none yet.
    // Attachments and scripts have no such test here.
    if (flags & kImportPageLabels && records.pageLabels.empty()) ImportPageLabels(doc, *source);
    if (flags & kImportScripts) ImportScripts(doc, *source);
    if (flags & kImportThreads && records.threads.empty()) ImportThreads(doc, *source);
    if (flags & kImportStructure && !records.structTreeRoot) ImportStructTreeRoot(doc, *source, catalog);
    // Looks at the flags of this source alone, unlike the steps above, which also accept those
    // that the document holds at the moment.
    if (source->importFlags & kImportAnnotations) ImportFieldsWithoutPage(doc, *source);
    FinishBookmarks(doc, *source);
    return true;
}

// Replaces the stored catalogue, names and other viewer entries as a whole, so whatever these held
// before is gone.
void ImportCatalogSettings(TTavroPdfDoc& doc, OpenedSource& source) {
    const IPtr<IPdfDict> catalog = source.parser->GetCatalog();
    // /Perms belongs to a signature that does not outlive the file.
    doc.catalog->catalog = CopyOtherEntries(
        *source.importer, catalog,
        {"Type", "Pages", "Version", "Outlines", "Threads", "AcroForm", "StructTreeRoot", "OCProperties", "Names",
         "Dests", "PageLabels", "PageLayout", "PageMode", "ViewerPreferences", "Perms", "OpenAction"});
    // Copied on its own because it takes two forms: a dictionary is an action, anything else a
    // destination, whose page has to be converted to one of the document.
    if (const IPtr<IPdfObj> start = source.Objects().ResolveKey(catalog, "OpenAction")) {
        // The copy above can be null, for example when no other entries were left, and the start
        // action needs a dictionary to go into.
        if (!doc.catalog->catalog) doc.catalog->catalog = NewPdfDict();
        doc.catalog->catalog->Set("OpenAction",
                                  AsDict(start) ? CopyAction(source, start) : ConvertImportDestination(source, start));
    }
    // Leaves out three trees that are imported separately or rebuilt from records; other name
    // trees are copied.
    doc.catalog->names = CopyOtherEntries(*source.importer, source.Objects().ResolveKeyDict(catalog, "Names"),
                                          {"Dests", "JavaScript", "EmbeddedFiles"});
    // All of them: a record can't tell "false" from "left to the reader".
    doc.catalog->viewer.other =
        CopyOtherEntries(*source.importer, source.Objects().ResolveKeyDict(catalog, "ViewerPreferences"), {});
}

}  // namespace tavro
