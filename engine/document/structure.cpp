#include "engine/document/structure.h"

#include <unordered_set>

#include "engine/document/records/authoring_records.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/values/name_tree.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

struct Element {
    IPtr<IPdfDict> dict;
    int32_t object;   // 0 for one that stands inside its parent
    bool isPageGone;  // the one that it names, or else that its parent names
};

class StructurePruner {
  public:
    StructurePruner(const TTavroPdfDoc& doc, std::unordered_set<int32_t> gone)
        : table_(&doc.objects), gone_(std::move(gone)) {}

    void Prune(const IPtr<IPdfDict>& root, int32_t rootObject, ObjectChanges& changes) {
        // Parents stand before their kids in the list, so that the way back sees the kids first.
        std::vector<Element> elements{{root, 0, false}};
        std::unordered_set<const IPdfDict*> seen{root.get()};
        for (size_t i = 0; i < elements.size(); ++i) {
            for (const IPtr<IPdfObj>& kid : KidsOf(elements[i].dict)) {
                const IPtr<IPdfDict> dict = table_.ResolveDict(kid);
                if (!dict || !dict->Has("S") || !seen.insert(dict.get()).second) continue;
                elements.push_back({dict, RefObjNum(kid), IsPageGone(dict, elements[i].isPageGone)});
            }
        }
        for (size_t i = elements.size(); i-- > 0;) PruneElement(elements[i]);
        for (const Element& element : elements) {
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
        const IPtr<IPdfArray> array = table_.ResolveKeyArray(element, "K");
        if (!array && element->Has("K")) kids.push_back(element->Get("K"));
        for (uint32_t i = 0; array && i < array->Size(); ++i) kids.push_back(array->Get(i));
        return kids;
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
            isChanged |= !(left == kid);
        }
        if (isChanged) (pruned_[element.dict.get()] = CopyOfDict(element.dict))->Set("K", kept);
        // An empty cell of a table has no kids and yet belongs to its page.
        const bool isEmptied = kids.empty() ? element.isPageGone : kept->Size() == 0;
        if (isEmptied) emptied_.insert(element.dict.get());
    }

    bool IsElementLeft(const IPtr<IPdfObj>& value) const {
        const IPtr<IPdfDict> element = table_.ResolveDict(value);
        return element && !emptied_.count(element.get());
    }

    bool LeadsToElement(const IPtr<IPdfObj>& value) const {
        const IPtr<IPdfArray> elements = table_.ResolveArray(value);
        for (uint32_t i = 0; elements && i < elements->Size(); ++i) {
            if (IsElementLeft(elements->Get(i))) return true;
        }
        return IsElementLeft(value);
    }

    // One of the trees by which elements are looked up.
    void PruneIndex(const IPtr<IPdfDict>& root, const char* key, const char* pairsKey) {
        const IPtr<IPdfDict> old = table_.ResolveKeyDict(root, key), index = NewPdfDict();
        if (!old) return;
        const IPtr<IPdfArray> pairs = NewPdfArray();
        WalkTree(table_, old, pairsKey, [&](const IPtr<IPdfObj>& name, const IPtr<IPdfObj>& value) {
            if (!LeadsToElement(value)) return;
            pairs->Append(name);
            pairs->Append(value);
        });
        index->Set(pairsKey, pairs);
        root->Set(key, index);
    }

    const ObjectSource table_;
    const std::unordered_set<int32_t> gone_;
    std::unordered_set<const IPdfDict*> emptied_;
    std::unordered_map<const IPdfDict*, IPtr<IPdfDict>> pruned_;
};

}  // namespace

bool IsInStructure(const TTavroPdfDoc& doc, const TTavroPdfPage& page) {
    return doc.authoring->structure.elements.empty() && doc.catalog->structTreeRoot &&
           page.sourcePage.source == doc.catalog->structureSource && doc.PageOfSource(page.sourcePage) == page.Index();
}

void PruneStructure(const TTavroPdfDoc& doc, const PageChoice& pages, ObjectChanges& changes) {
    const IPtr<IPdfDict> root = AsDict(doc.objects.Get(static_cast<uint32_t>(doc.catalog->structTreeRoot)));
    if (!root) return;
    std::unordered_set<int32_t> gone;
    for (const PagePlaceholder& placeholder : PagePlaceholders(doc)) {
        if (!pages.Has(doc.PageOfSource(placeholder.page))) gone.insert(static_cast<int32_t>(placeholder.objectNumber));
    }
    for (const AnnotRecord& annot : *doc.annots) {
        if (!pages.Has(annot.PageIndex())) gone.insert(annot.object);
    }
    if (!gone.empty()) StructurePruner(doc, std::move(gone)).Prune(root, doc.catalog->structTreeRoot, changes);
}

}  // namespace tavro
