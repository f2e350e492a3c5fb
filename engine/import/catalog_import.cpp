#include "engine/import/catalog_import.h"

#include <algorithm>
#include <map>
#include <span>
#include <unordered_set>

#include "engine/document/catalog.h"
#include "engine/document/objects.h"
#include "engine/document/pages.h"
#include "engine/import/name_tree.h"
#include "engine/import/other_entries.h"
#include "engine/import/page_import.h"

namespace tavro {
namespace {

using Names = std::span<const std::string_view>;

constexpr std::string_view kLayouts[] = {"SinglePage",     "OneColumn",   "TwoColumnLeft",
                                         "TwoColumnRight", "TwoPageLeft", "TwoPageRight"};
constexpr std::string_view kModes[] = {"UseNone", "UseOutlines", "UseThumbs", "FullScreen", "UseOC", "UseAttachments"};
constexpr std::string_view kDuplex[] = {"", "Simplex", "DuplexFlipShortEdge", "DuplexFlipLongEdge"};
constexpr std::string_view kLabelStyles[] = {"D", "R", "r", "A", "a"};
constexpr const char* kViewerFlags[] = {"HideToolbar", "HideMenubar",  "HideWindowUI",
                                        "FitWindow",   "CenterWindow", "DisplayDocTitle"};

// The position of a name; the number of names when it is none of them.
int32_t CodeOf(Names names, const std::string& name) {
    return static_cast<int32_t>(std::find(names.begin(), names.end(), name) - names.begin());
}

void ImportView(TTavroPdfDoc& doc, const ObjectSource& file, const IPtr<IPdfDict>& catalog) {
    if (catalog->Has("PageLayout")) SetPageLayout(doc, CodeOf(kLayouts, file.NameKey(catalog, "PageLayout")));
    SetPageMode(doc, CodeOf(kModes, file.NameKey(catalog, "PageMode")));

    ViewerPreferences& viewer = doc.catalog.viewer;
    const IPtr<IPdfDict> preferences = file.ResolveKeyDict(catalog, "ViewerPreferences");
    if (!preferences) return;
    for (size_t i = 0; i < std::size(kViewerFlags); ++i) {
        if (GetBoolOr(file.ResolveKey(preferences, kViewerFlags[i]), false)) viewer.flags |= 1 << i;
    }
    viewer.duplex = CodeOf(kDuplex, file.NameKey(preferences, "Duplex")) % static_cast<int32_t>(std::size(kDuplex));
    viewer.copies = static_cast<int32_t>(std::clamp<int64_t>(file.IntKey(preferences, "NumCopies", 1), 1, 9999));
    viewer.pickTrayByPdfSize = GetBoolOr(file.ResolveKey(preferences, "PickTrayByPDFSize"), false);
    viewer.noPrintScaling = file.NameKey(preferences, "PrintScaling") == "None";
    const std::vector<double> ranges = file.Numbers(preferences->Get("PrintPageRange"));
    viewer.printPageRanges.assign(ranges.begin(), ranges.end() - static_cast<ptrdiff_t>(ranges.size() % 2));
}

void ImportNamedDests(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& catalog) {
    std::unordered_set<std::string> known;
    for (const NamedDest& dest : doc.catalog.namedDests) known.insert(dest.name);
    const auto add = [&](const std::string& name, const IPtr<IPdfObj>& value, bool isInDictionary) {
        if (name.empty() || known.count(name)) return;
        const Destination target = source.destinations.Read(value);
        NamedDest dest{name, doc.PageOfSource({source.id, target.page - 1}) + 1, target.fit, {}, isInDictionary};
        std::copy(std::begin(target.values), std::end(target.values), dest.values);
        if (dest.page > 0 && AddNamedDest(doc, dest)) known.insert(name);
    };
    const IPtr<IPdfDict> old = source.parser->ResolveKeyDict(catalog, "Dests");
    for (uint32_t i = 0; old && i < old->Count(); ++i) add(old->KeyAt(i), old->ValueAt(i), true);
    WalkTree(*source.parser, NameTreeRoot(*source.parser, "Dests"), "Names",
             [&](const IPtr<IPdfObj>& key, const IPtr<IPdfObj>& value) { add(GetStringBytes(key), value, false); });
}

// A range of labels begins at the first of its pages that the document still has.
void ImportPageLabels(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& catalog) {
    const ObjectSource file(source.parser.get());
    std::map<int64_t, IPtr<IPdfDict>> ranges;
    WalkTree(*source.parser, file.ResolveKeyDict(catalog, "PageLabels"), "Nums",
             [&](const IPtr<IPdfObj>& key, const IPtr<IPdfObj>& value) {
                 const int64_t first = GetIntOr(key, -1);
                 const IPtr<IPdfDict> label = file.ResolveDict(value);
                 if (first >= 0 && label) ranges.try_emplace(first, label);
             });
    for (auto range = ranges.begin(); range != ranges.end(); ++range) {
        const auto next = std::next(range);
        const int64_t end =
            std::min<int64_t>(source.parser->GetPageCount(), next == ranges.end() ? INT64_MAX : next->first);
        PageLabelRecord label;
        label.firstPage = -1;
        for (int64_t page = range->first; page < end && label.firstPage < 0; ++page) {
            label.firstPage = doc.PageOfSource({source.id, static_cast<int32_t>(page)});
        }
        if (label.firstPage < 0) continue;
        label.style = CodeOf(kLabelStyles, file.NameKey(range->second, "S"));
        label.firstNumber = static_cast<int32_t>(file.IntKey(range->second, "St", 1));
        label.prefix = GetStringBytes(file.ResolveKey(range->second, "P"));
        AddPageLabel(doc, label);
    }
    std::sort(doc.catalog.pageLabels.begin(), doc.catalog.pageLabels.end(),
              [](const PageLabelRecord& a, const PageLabelRecord& b) { return a.firstPage < b.firstPage; });
    if (!doc.catalog.pageLabels.empty()) doc.catalog.pageLabels.front().firstPage = 0;  // every page is in some range
}

void ImportScripts(TTavroPdfDoc& doc, PdfParserContext& reader) {
    const ObjectSource file(&reader);
    WalkTree(reader, NameTreeRoot(reader, "JavaScript"), "Names",
             [&](const IPtr<IPdfObj>& key, const IPtr<IPdfObj>& value) {
                 const std::string name = GetStringBytes(key);
                 const bool isKnown = std::any_of(doc.catalog.scripts.begin(), doc.catalog.scripts.end(),
                                                  [&](const DocumentScript& script) { return script.name == name; });
                 const IPtr<IPdfDict> action = file.ResolveDict(value);
                 if (name.empty() || isKnown || file.NameKey(action, "S") != "JavaScript") return;
                 const IPtr<IPdfObj> text = file.ResolveKey(action, "JS");
                 const std::string script = AsStream(text) ? file.GetDecodedStream(text) : GetStringBytes(text);
                 if (!script.empty()) AddDocumentScript(doc, {name, script, 0});
             });
}

void ImportThreads(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& catalog) {
    const ObjectSource file(source.parser.get());
    const IPtr<IPdfArray> threads = file.ResolveKeyArray(catalog, "Threads");
    for (uint32_t i = 0; threads && i < threads->Size(); ++i) {
        const IPtr<IPdfDict> thread = file.ResolveDict(threads->Get(i));
        if (!thread) continue;
        ArticleThread record;
        record.title = GetStringBytes(file.ResolveKey(file.ResolveKeyDict(thread, "I"), "Title"));
        std::unordered_set<int32_t> seen;  // the beads form a ring
        IPtr<IPdfObj> next = thread->Get("F");
        while (RefObjNum(next) && seen.insert(RefObjNum(next)).second) {
            const IPtr<IPdfDict> bead = file.ResolveDict(next);
            if (!bead) break;
            const std::vector<double> r = file.Numbers(bead->Get("R"));
            const int32_t page = source.destinations.PageNumber(bead->Get("P"));
            const int32_t pageIndex = doc.PageOfSource({source.id, page - 1});
            if (r.size() >= 4) {
                record.beads.push_back({pageIndex, r[0], r[1], r[2] - r[0], r[3] - r[1]});
            } else {
                record.beads.push_back({pageIndex, 0, 0, 0, 0});
            }
            next = bead->Get("N");
        }
        doc.catalog.threads.push_back(std::move(record));
    }
}

void ImportEmbeddedFiles(TTavroPdfDoc& doc, OpenedSource& source) {
    const ObjectSource file(source.parser.get());
    WalkTree(*source.parser, NameTreeRoot(*source.parser, "EmbeddedFiles"), "Names",
             [&](const IPtr<IPdfObj>& key, const IPtr<IPdfObj>& value) {
                 const IPtr<IPdfDict> specification = file.ResolveDict(value);
                 const IPtr<IPdfDict> files = file.ResolveKeyDict(specification, "EF");
                 if (!AsStream(file.ResolveKey(files, "F")) && !AsStream(file.ResolveKey(files, "UF"))) return;
                 std::string name = GetStringBytes(file.ResolveKey(specification, "UF"));
                 if (name.empty()) name = GetStringBytes(file.ResolveKey(specification, "F"));
                 if (name.empty()) name = GetStringBytes(key);
                 if (name.empty()) name = "attachment";
                 AddEmbeddedFile(doc, name, GetStringBytes(file.ResolveKey(specification, "Desc")), {});
                 EmbeddedFileRecord& record = doc.catalog.embeddedFiles.back();
                 record.relationship = file.NameKey(specification, "AFRelationship");
                 const int32_t number = RefObjNum(value);
                 record.importedSpec =
                     static_cast<int32_t>(number ? source.importer->MapObjectNumber(static_cast<uint32_t>(number))
                                                 : doc.objects.Append(source.importer->DeepCopyObject(specification)));
             });
}

// Pages, annotations and fields that the tree refers to are known by then, so that it leads to those of the document.
void ImportStructTree(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& catalog) {
    const IPtr<IPdfObj> root = catalog->Get("StructTreeRoot");
    if (!source.parser->ResolveDict(root)) return;
    const int32_t number = RefObjNum(root);
    doc.catalog.structTreeRoot =
        static_cast<int32_t>(number ? source.importer->MapObjectNumber(static_cast<uint32_t>(number))
                                    : doc.objects.Append(source.importer->DeepCopyObject(root)));
}

}  // namespace

bool ImportCatalog(TTavroPdfDoc& doc) {
    OpenedSource* source = PrimarySource(doc);
    const IPtr<IPdfDict> catalog = source ? source->parser->GetCatalog() : IPtr<IPdfDict>();
    if (!catalog || source->catalogImported) return false;
    source->catalogImported = true;
    ProcessPendingPages(doc);

    // The flags may have been set for pages of another file since.
    const uint32_t flags = doc.import.flags | source->importFlags;
    CatalogRecords& records = doc.catalog;
    if (flags & kImportEmbeddedFiles) ImportEmbeddedFiles(doc, *source);
    ImportView(doc, ObjectSource(source->parser.get()), catalog);
    ImportNamedDests(doc, *source, catalog);
    if (flags & kImportPageLabels && records.pageLabels.empty()) ImportPageLabels(doc, *source, catalog);
    if (flags & kImportScripts) ImportScripts(doc, *source->parser);
    if (flags & kImportThreads && records.threads.empty()) ImportThreads(doc, *source, catalog);
    if (flags & kImportStructure && !records.structTreeRoot) ImportStructTree(doc, *source, catalog);
    return true;
}

void ImportCatalogSettings(TTavroPdfDoc& doc, OpenedSource& source) {
    const IPtr<IPdfDict> catalog = source.parser->GetCatalog();
    // /Perms belongs to a signature that does not outlive the file.
    doc.catalog.catalog = CopyOtherEntries(
        *source.importer, catalog,
        {"Type", "Pages", "Version", "Outlines", "Threads", "AcroForm", "StructTreeRoot", "OCProperties", "Names",
         "Dests", "PageLabels", "PageLayout", "PageMode", "ViewerPreferences", "Perms"});
    doc.catalog.names = CopyOtherEntries(*source.importer, source.parser->ResolveKeyDict(catalog, "Names"),
                                         {"Dests", "JavaScript", "EmbeddedFiles"});
    doc.catalog.viewer.other =
        CopyOtherEntries(*source.importer, source.parser->ResolveKeyDict(catalog, "ViewerPreferences"),
                         {"HideToolbar", "HideMenubar", "HideWindowUI", "FitWindow", "CenterWindow", "DisplayDocTitle",
                          "Duplex", "NumCopies", "PickTrayByPDFSize", "PrintScaling", "PrintPageRange"});
}

}  // namespace tavro
