/*
 * Adapts the structure tree of an opened file to the pages that are kept and to marked content
 * that was edited or moved. MoveMark notes each move in the catalog's records and picks the new
 * number. PruneStructure gathers the object numbers of the pages and annotations that are left
 * out, and StructurePruner uses them to thin the tree. The results go into `changes`, by object
 * number, while the document's own table stays as it is.
 */
#include "engine/document/structure.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "engine/document/records/authoring_records.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/name_tree.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

struct Element {
    IPtr<IPdfDict> dict;
    int32_t object;  // 0 for one that stands inside its parent
    int32_t page;    // the one that it names, or else that its parent names
    bool isPageGone;
};

// The sets and maps fill up during Prune, kids before parents, and are keyed by the addresses of
// the original dictionaries, not of the copies. One object serves for one run.
class StructurePruner {
  public:
    StructurePruner(const TTavroPdfDoc& doc, std::unordered_set<int32_t> gone, const ChangedMarks& marks)
        : table_(&doc.objects), gone_(std::move(gone)), marks_(marks) {}

    void Prune(const IPtr<IPdfDict>& root, int32_t rootObject, ObjectChanges& changes) {
        // Parents stand before their kids in the list, so that the way back sees the kids first.
        std::vector<Element> elements{{root, 0, 0, false}};
        // A dictionary that is reached twice counts only under its first parent, which also ends
        // cycles.
        std::unordered_set<const IPdfDict*> seen{root.get()};
        // By index, since the list grows while it is read and may move in memory.
        for (size_t i = 0; i < elements.size(); ++i) {
            for (const IPtr<IPdfObj>& kid : KidsOf(elements[i].dict)) {
                const IPtr<IPdfDict> dict = table_.ResolveDict(kid);
                if (!dict || !dict->Has("S") || !seen.insert(dict.get()).second) continue;
                elements.push_back(
                    {dict, RefObjNum(kid), PageOf(dict, elements[i].page), IsPageGone(dict, elements[i].isPageGone)});
            }
        }
        // PruneElement asks emptied_, pruned_ and stale_ about the kids, so those must have been
        // decided before.
        for (size_t i = elements.size(); i-- > 0;) PruneElement(elements[i]);
        for (const Element& element : elements) {
            // Elements without a number are written as part of their parent. The root has 0 here
            // too and is written below, even when nothing is left under it.
            if (!element.object) continue;
            if (emptied_.count(element.dict.get())) {
                changes[element.object] = nullptr;
            } else if (const auto copy = pruned_.find(element.dict.get()); copy != pruned_.end()) {
                changes[element.object] = copy->second;
            }
        }
        const IPtr<IPdfDict> newRoot = CopyOfDict(AsDict(Pruned(root)));
        PruneIndex(newRoot, "ParentTree", "Nums");
        PruneIndex(newRoot, "IDTree", "Names");
        changes[rootObject] = newRoot;
    }

  private:
    // An element that stands inside its parent changes with it.
    IPtr<IPdfObj> Pruned(const IPtr<IPdfObj>& kid) const {
        const auto copy = pruned_.find(AsDict(kid).get());
        return copy == pruned_.end() ? kid : IPtr<IPdfObj>(copy->second);
    }

    std::vector<IPtr<IPdfObj>> KidsOf(const IPtr<IPdfDict>& element) const {
        std::vector<IPtr<IPdfObj>> kids;
        // /K may be an array or a single kid; without /K the list is empty.
        const IPtr<IPdfArray> array = table_.ResolveKeyArray(element, "K");
        if (!array && element->Has("K")) kids.push_back(element->Get("K"));
        for (uint32_t i = 0; array && i < array->Size(); ++i) kids.push_back(array->Get(i));
        return kids;
    }

    static int32_t PageOf(const IPtr<IPdfDict>& dict, int32_t inherited) {
        return dict->Has("Pg") ? RefObjNum(dict->Get("Pg")) : inherited;
    }

    bool IsEdited(const IPtr<IPdfObj>& kid, const Element& parent) const {
        const IPtr<IPdfDict> dict = table_.ResolveDict(kid);
        // An edit further down counts for the ancestors as well, because stale_ already has the
        // kid.
        if (dict && dict->Has("S")) return stale_.count(dict.get()) != 0;
        const auto [page, mark] = MarkOf(kid, parent);
        const auto marks = marks_.edited.find(page);
        return marks != marks_.edited.end() && marks->second.count(mark) != 0;
    }

    // The page and the number of marked content that a kid stands for.
    std::pair<int32_t, int32_t> MarkOf(const IPtr<IPdfObj>& kid, const Element& parent) const {
        const IPtr<IPdfDict> dict = table_.ResolveDict(kid);
        // In an element on page object 12, the plain number 5 gives {12, 5}; a dictionary with
        // /MCID 5 and /Pg 14 gives {14, 5}.
        const int64_t mark = dict ? table_.IntKey(dict, "MCID", -1) : GetIntOr(table_.Resolve(kid), -1);
        return {dict ? PageOf(dict, parent.page) : parent.page, static_cast<int32_t>(mark)};
    }

    // What was moved to other pages stays in its element.
    void AddMoved(const IPtr<IPdfObj>& kid, const Element& parent, const IPtr<IPdfArray>& kids) {
        const IPtr<IPdfDict> dict = table_.ResolveDict(kid);
        // The lookup by page needs a reference back to the element, so one without an object
        // number gets nothing.
        if (!parent.object || (dict && (dict->Has("S") || dict->Has("Stm")))) return;
        const auto places = marks_.moved.find(MarkOf(kid, parent));
        if (places == marks_.moved.end()) return;
        for (const auto& [page, mark, structParents] : places->second) {
            const IPtr<IPdfDict> reference = NewPdfDict();
            reference->Set("Type", NewPdfName("MCR"));
            reference->Set("Pg", NewPdfRef(page, 0));
            reference->Set("MCID", NewPdfInt(mark));
            kids->Append(reference);
            // WithNewParents later puts this into the target page's entry of /ParentTree.
            newParents_[structParents][mark] = parent.object;
        }
    }

    bool IsPageGone(const IPtr<IPdfDict>& dict, bool inherited) const {
        return dict->Has("Pg") ? gone_.count(RefObjNum(dict->Get("Pg"))) != 0 : inherited;
    }

    bool IsGone(const IPtr<IPdfObj>& kid, const Element& parent) const {
        const IPtr<IPdfDict> dict = table_.ResolveDict(kid);
        if (!dict) return parent.isPageGone;  // marked content, by its number
        if (dict->Has("S")) return emptied_.count(dict.get()) != 0;
        if (!dict->Has("Obj")) return IsPageGone(dict, parent.isPageGone);
        const IPtr<IPdfDict> object = table_.ResolveKeyDict(dict, "Obj");
        return !object || gone_.count(RefObjNum(dict->Get("Obj"))) || IsPageGone(dict, parent.isPageGone);
    }

    void PruneElement(const Element& element) {
        const std::vector<IPtr<IPdfObj>> kids = KidsOf(element.dict);
        const IPtr<IPdfArray> kept = NewPdfArray();
        bool isChanged = false;
        for (const IPtr<IPdfObj>& kid : kids) {
            const IPtr<IPdfObj> left = IsGone(kid, element) ? nullptr : Pruned(kid);
            if (left) kept->Append(left);
            // Counted before AddMoved, so that an added reference alone also marks the element as
            // changed.
            const uint64_t count = kept->Size();
            AddMoved(kid, element, kept);
            isChanged |= !(left == kid) || kept->Size() > count;
        }
        IPtr<IPdfDict> copy = isChanged ? CopyOfDict(element.dict) : nullptr;
        if (copy) copy->Set("K", kept);
        // These texts speak for everything beneath the element, so one edited mark removes them
        // here and, by way of stale_, in its ancestors.
        if (std::ranges::any_of(kids, [&](const IPtr<IPdfObj>& kid) { return IsEdited(kid, element); })) {
            stale_.insert(element.dict.get());
            for (const char* words : {"ActualText", "Alt", "E"}) {
                if (!element.dict->Has(words)) continue;
                if (!copy) copy = CopyOfDict(element.dict);
                copy->Remove(words);
            }
        }
        if (copy) pruned_[element.dict.get()] = copy;
        // An empty cell of a table has no kids and yet belongs to its page.
        const bool isEmptied = kids.empty() ? element.isPageGone : kept->Size() == 0;
        // With kids 3 and 4 on a page that is gone, and 4 moved to a page elsewhere, `kept` has
        // one reference and the element stays.
        if (isEmptied) emptied_.insert(element.dict.get());
    }

    bool IsElementLeft(const IPtr<IPdfObj>& value) const {
        const IPtr<IPdfDict> element = table_.ResolveDict(value);
        return element && !emptied_.count(element.get());
    }

    bool LeadsToElement(const IPtr<IPdfObj>& value) const {
        const IPtr<IPdfArray> elements = table_.ResolveArray(value);
        // One remaining element is enough to keep an array whole: its positions are the numbers of
        // marked content, so nothing may be taken out.
        for (uint32_t i = 0; elements && i < elements->Size(); ++i) {
            if (IsElementLeft(elements->Get(i))) return true;
        }
        return IsElementLeft(value);
    }

    // The elements of a page's marked content, by their numbers.
    IPtr<IPdfObj> WithNewParents(const IPtr<IPdfObj>& key, const IPtr<IPdfObj>& value) const {
        const auto added = newParents_.find(static_cast<int32_t>(GetIntOr(key, -1)));
        const IPtr<IPdfArray> known = table_.ResolveArray(value);
        if (added == newParents_.end() || !known) return value;
        const IPtr<IPdfArray> parents = NewPdfArray();
        for (uint32_t i = 0; i < known->Size(); ++i) parents->Append(known->Get(i));
        // The marks come in ascending order and must lie at or beyond the known length, as
        // MoveMark chooses them. With 5 known entries and a new mark 7, positions 5 and 6 become
        // null and 7 refers to the element.
        for (const auto& [mark, element] : added->second) {
            while (parents->Size() < static_cast<uint64_t>(mark)) parents->Append(NewPdfNull());
            parents->Append(NewPdfRef(element, 0));
        }
        return parents;
    }

    // Leaves in one of the trees by which elements are looked up only those that are still there.
    void PruneIndex(const IPtr<IPdfDict>& root, const char* key, const char* pairsKey) {
        // The tree becomes one flat node with the pairs in the order of the walk; a root without
        // this tree gets none.
        const IPtr<IPdfDict> old = table_.ResolveKeyDict(root, key), index = NewPdfDict();
        if (!old) return;
        const IPtr<IPdfArray> pairs = NewPdfArray();
        WalkTree(table_, old, pairsKey, [&](const IPtr<IPdfObj>& name, const IPtr<IPdfObj>& value) {
            if (!LeadsToElement(value)) return;
            pairs->Append(name);
            pairs->Append(WithNewParents(name, value));
        });
        index->Set(pairsKey, pairs);
        root->Set(key, index);
    }

    const ObjectSource table_;
    const std::unordered_set<int32_t> gone_;
    // Held by reference, so it must outlive the pruner.
    const ChangedMarks& marks_;
    std::map<int32_t, std::map<int32_t, int32_t>> newParents_;  // elements, by the key of the page and the number
    std::unordered_set<const IPdfDict*> emptied_;
    std::unordered_set<const IPdfDict*> stale_;  // something in them has been edited
    std::unordered_map<const IPdfDict*, IPtr<IPdfDict>> pruned_;
};

}  // namespace

// Structure that was made here takes the place of the file's. Should a source page stand in the
// document twice, only the one that PageOfSource finds belongs to the structure.
bool IsInStructure(const TTavroPdfDoc& doc, const TTavroPdfPage& page) {
    return doc.authoring->structure.elements.empty() && doc.catalog->structTreeRoot &&
           page.sourcePage.source == doc.catalog->structureSource && doc.PageOfSource(page.sourcePage) == page.Index();
}

// Returns the number that the mark gets on the new page, or -1 when either page does not count as
// one of the primary file's, the target has no key for /ParentTree, or the file has no structure
// tree. `taken` adds numbers that must not be given out.
int32_t MoveMark(TTavroPdfDoc& doc, const TTavroPdfPage& from, int32_t mark, const TTavroPdfPage& to,
                 std::unordered_set<int32_t> taken) {
    const std::shared_ptr<ImportSource>& file = doc.import->primary;
    const auto isOfFile = [&](const TTavroPdfPage& page) {
        return file && page.sourcePage.source == file->id && doc.PageOfSource(page.sourcePage) == page.Index();
    };
    if (!isOfFile(from) || !isOfFile(to) || to.structParents < 0) return -1;
    const ObjectSource objects(file->parser.get());
    const IPtr<IPdfDict> root = objects.ResolveKeyDict(file->parser->GetCatalog(), "StructTreeRoot");
    if (!root) return -1;
    int32_t free = 0;
    WalkTree(objects, objects.ResolveKeyDict(root, "ParentTree"), "Nums", [&](const auto& key, const auto& value) {
        const IPtr<IPdfArray> parents = GetIntOr(key, -1) == to.structParents ? objects.ResolveArray(value) : nullptr;
        // Numbers start behind the page's known parents, so that WithNewParents only has to
        // append.
        if (parents) free = std::max(free, static_cast<int32_t>(parents->Size()));
    });
    std::vector<MovedMark>& all = doc.catalog->movedMarks;
    MovedMark moved{from.sourcePage, mark, to.sourcePage, 0};
    for (const MovedMark& earlier : all) {
        if (earlier.newPage == moved.newPage) taken.insert(earlier.newMark);
        // If the mark itself came from an earlier move, its first place is recorded, because the
        // file's structure knows only that one: 3 on page A, moved to B as 7 and then on to C, is
        // noted as 3 on A.
        if (earlier.newPage != from.sourcePage || earlier.newMark != mark) continue;
        moved.page = earlier.page;
        moved.mark = earlier.mark;
    }
    while (taken.contains(free)) ++free;
    moved.newMark = free;
    all.push_back(moved);
    return free;
}

void PruneStructure(const TTavroPdfDoc& doc, const PageChoice& pages, const ChangedMarks& marks,
                    ObjectChanges& changes) {
    const IPtr<IPdfDict> root = AsDict(doc.objects.Get(static_cast<uint32_t>(doc.catalog->structTreeRoot)));
    if (!root) return;
    std::unordered_set<int32_t> gone;
    for (const PagePlaceholder& placeholder : PagePlaceholders(doc)) {
        // Elements name their pages by placeholder objects, so the pages that are left out are
        // gathered by those numbers.
        if (!pages.Has(doc.PageOfSource(placeholder.page))) gone.insert(static_cast<int32_t>(placeholder.objectNumber));
    }
    for (const AnnotRecord& annot : *doc.annots) {
        if (!pages.Has(annot.PageIndex())) gone.insert(annot.object);
    }
    // With nothing left out, edited or moved, `changes` gets no entries and the structure stays as
    // it stands.
    if (gone.empty() && marks.edited.empty() && marks.moved.empty()) return;
    StructurePruner(doc, std::move(gone), marks).Prune(root, doc.catalog->structTreeRoot, changes);
}

}  // namespace tavro
