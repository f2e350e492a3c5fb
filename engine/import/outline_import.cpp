#include "engine/import/outline_import.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "engine/api/documents.h"
#include "engine/document/objects.h"
#include "engine/document/records/outline_records.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "engine/import/opened_source.h"
#include "engine/import/page_links.h"
#include "engine/import/targets.h"

namespace tavro {
namespace {

// Whoever shows the tree may go down it by recursion. Items that lie deeper stand beside their parents.
constexpr int kMaxDepth = 64;

void AddItem(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& item, int32_t parent) {
    const ObjectSource file = source.Objects();
    OutlineEntry entry;
    entry.handle = static_cast<int32_t>(doc.outline->entries.size()) + 1;
    entry.parent = parent;
    entry.imported = true;
    entry.title = PdfTextToWide(GetStringBytes(file.ResolveKey(item, "Title")));
    entry.open = file.IntKey(item, "Count", 0) >= 0;
    entry.style = static_cast<int32_t>(file.IntKey(item, "F", 0));
    entry.color = PackedColor(source.Objects().Numbers(item->Get("C"))).value_or(entry.color);
    if (const IPtr<IPdfObj> target = TargetOf(file, item)) {
        entry.pendingDest = target;
        entry.pendingSource = doc.import->current;
    } else if (item->Has("A")) {
        entry.action = CopyAction(source, item->Get("A"));
    }
    source.unfinishedBookmarks.emplace_back(entry.handle, item);
    doc.outline->entries.push_back(std::move(entry));
}

void WalkOutlineItems(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfObj>& first) {
    struct Pending {
        IPtr<IPdfObj> item;
        int32_t parent;
        int depth;
    };
    std::unordered_set<int32_t> seen;
    std::vector<Pending> open{{first, 0, 0}};
    while (!open.empty()) {
        const Pending next = std::move(open.back());
        open.pop_back();
        const int32_t number = RefObjNum(next.item);
        const IPtr<IPdfDict> item = source.Objects().ResolveDict(next.item);
        if (!item || (number && !seen.insert(number).second)) continue;
        AddItem(doc, source, item, next.parent);
        // What is below an item comes before what is behind it.
        open.push_back({item->Get("Next"), next.parent, next.depth});
        const int32_t parent = next.depth < kMaxDepth ? doc.outline->entries.back().handle : next.parent;
        open.push_back({item->Get("First"), parent, std::min(next.depth + 1, kMaxDepth)});
    }
}

// Where an entry leads, as long as that is a page of the document; else it stays pending, since the page may yet come.
void LookUpTarget(TTavroPdfDoc& doc, OutlineEntry& entry) {
    auto& source = static_cast<OpenedSource&>(*entry.pendingSource);
    const Destination destination = source.destinations.Read(entry.pendingDest);
    entry.page = doc.PageNumberOfSource({source.id, destination.page - 1});
    entry.destFit = destination.fit;
    std::copy(std::begin(destination.values), std::end(destination.values), entry.destValues);
    entry.destTail = source.destinations.Tail(destination);
    if (destination.page && !entry.page && doc.import->current == entry.pendingSource) return;
    entry.pendingDest = {};
    entry.pendingSource.reset();
}

}  // namespace

int32_t ImportBookmarks(TTavroPdfDoc& doc) {
    OpenedSource* source = CurrentSource(doc);
    if (!source || source->outlineImported) return 0;
    source->outlineImported = true;
    const IPtr<IPdfDict> root = source->Objects().ResolveKeyDict(source->parser->GetCatalog(), "Outlines");
    if (!root) return 0;

    const size_t before = doc.outline->entries.size();
    WalkOutlineItems(doc, *source, root->Get("First"));
    if (source->catalogImported) FinishBookmarks(doc, *source);
    if (!(doc.flags & kDocLazyContent)) ResolveAllBookmarks(doc);
    return static_cast<int32_t>(doc.outline->entries.size() - before);
}

void FinishBookmarks(TTavroPdfDoc& doc, OpenedSource& source) {
    for (const auto& [handle, item] : std::exchange(source.unfinishedBookmarks, {})) {
        OutlineEntry& entry = doc.outline->entries[static_cast<size_t>(handle) - 1];
        entry.other = CopyOtherEntries(
            *source.importer, item,
            {"Type", "Title", "Parent", "Prev", "Next", "First", "Last", "Count", "Dest", "A", "C", "F"});
        const IPtr<IPdfDict> action = source.Objects().ResolveKeyDict(item, "A");
        const bool doesMore = action && !item->Has("Dest") && (action->Has("Next") || action->Has("SD"));
        if (doesMore && !entry.action) entry.action = CopyAction(source, action);
    }
}

int32_t ResolveBookmarkPage(TTavroPdfDoc& doc, int32_t entryNumber) {
    if (entryNumber < 1 || static_cast<size_t>(entryNumber) > doc.outline->entries.size()) return 0;
    OutlineEntry& entry = doc.outline->entries[static_cast<size_t>(entryNumber) - 1];
    if (entry.pendingDest) LookUpTarget(doc, entry);
    return std::max(entry.page, 0);
}

void ResolveAllBookmarks(TTavroPdfDoc& doc) {
    for (const OutlineEntry& entry : doc.outline->entries) ResolveBookmarkPage(doc, entry.handle);
}

}  // namespace tavro
