/*
 * Turns the recorded structure elements into the objects of a PDF structure tree, with a parent
 * tree that leads back from pages and annotations to their elements. Numbers and arrays of kids
 * come first, then the keys, and the elements themselves last, since annotations still add kids
 * until then. The list of what is written runs parallel to the records, so one index serves both.
 */
#include "engine/authoring/structure_tree.h"

#include <map>

#include "engine/document/records/annotation_records.h"
#include "engine/document/records/authoring_records.h"
#include "engine/document/values/name_tree.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

class StructureWriter {
  public:
    // The root takes its number before any element does, because elements at the top name it as
    // their parent.
    explicit StructureWriter(const NewFile& file)
        : new_(file), records_(file.doc.authoring->structure), root_(file.file.Allocate()) {}

    uint32_t Write() {
        NumberElements();
        const IPtr<IPdfDict> root = NewPdfDict(), parents = NewPdfDict();
        root->Set("Type", NewPdfName("StructTreeRoot"));
        root->Set("K", top_);
        KeyPages();
        KeyAnnotations();
        parents->Set("Nums", parentTree_);
        root->Set("ParentTree", parents);
        // Read after pages and annotations have got their keys, so it lies one above the last key
        // in use: keys 0 to 2 fill six entries, which gives 3.
        root->Set("ParentTreeNextKey", NewPdfInt(NextKey()));
        SetMaps(root);
        SetIdTree(root);
        new_.file.Write(root_, root);
        for (size_t i = 0; i < written_.size(); ++i) {
            if (written_[i].kids) WriteElement(records_.elements[i], written_[i]);
        }
        return root_;
    }

  private:
    // A structure element on a page that is left out is not written: its kids go to its parent, whose number it has.
    struct Written {
        uint32_t number, parent;
        // Null marks an element that is left out; an empty array still belongs to one that is
        // written.
        IPtr<IPdfArray> kids;
    };

    void NumberElements() {
        std::unordered_map<uint32_t, IPtr<IPdfArray>> kidsOf{{root_, top_}};
        for (const StructElemRecord& element : records_.elements) {
            // A parent of -1 becomes a huge index here. Like a parent that is listed after its
            // child, it fails the check below, and the element goes to the root.
            const auto position = static_cast<size_t>(element.parent);
            const uint32_t parent = position < written_.size() ? written_[position].number : root_;
            // An element for which the document has no page is kept, unless its page number is
            // below -1. One that is left out passes its parent's number on: if that is 10, its own
            // kids get 10 as their parent.
            if (element.page < -1 || (new_.doc.PageAt(element.page) && !new_.choice.Has(element.page))) {
                written_.push_back({parent, parent, nullptr});
                continue;
            }
            const Written& added = written_.emplace_back(Written{new_.file.Allocate(), parent, NewPdfArray()});
            // Its own content goes in ahead of child elements and annotations, so that
            // WriteElement finds it at index 0.
            if (element.mcid >= 0) added.kids->Append(NewPdfInt(element.mcid));
            kidsOf[parent]->Append(Reference(added.number));
            kidsOf[added.number] = added.kids;
        }
    }

    // The parent tree holds keys and values in turn, so half its size is the next key. Keys thus
    // rise without gaps, in the order a number tree needs.
    int64_t NextKey() const { return static_cast<int64_t>(parentTree_->Size() / 2); }
    // The owner's entry has to be set before the tree grows, as both take their key from its size.
    void AddKey(uint32_t owner, const char* entry, const IPtr<IPdfObj>& value) {
        new_.file.ExtraEntries(owner)->Set(entry, NewPdfInt(NextKey()));
        parentTree_->Append(NewPdfInt(NextKey()));
        parentTree_->Append(value);
    }

    // Marked content finds its structure element by its MCID, an index, so an unused MCID keeps its place in the array.
    void KeyPages() {
        std::map<int32_t, std::map<int32_t, uint32_t>> pages;
        for (size_t i = 0; i < written_.size(); ++i) {
            const StructElemRecord& element = records_.elements[i];
            // If two elements of a page claim the same MCID, the first one keeps it.
            if (new_.choice.Has(element.page)) pages[element.page].try_emplace(element.mcid, written_[i].number);
        }
        for (const auto& [page, elements] : pages) {
            const IPtr<IPdfArray> byMcid = NewPdfArray();
            // MCIDs 0 and 2 give a reference, a null and a reference. An element without content
            // has a negative MCID, which this loop never reaches; a page with no others gets an
            // empty array.
            for (int32_t mcid = 0; mcid <= elements.rbegin()->first; ++mcid) {
                byMcid->Append(elements.contains(mcid) ? Reference(elements.at(mcid)) : NewPdfNull());
            }
            AddKey(new_.pages[static_cast<size_t>(page)], "StructParents", byMcid);
        }
    }

    // An annotation's key leads straight to one element, not to an array as a page's does. The
    // element in turn gets the annotation as a kid, so this has to run before the elements are
    // written.
    void KeyAnnotations() {
        for (const StructObjRef& object : records_.objects) {
            const auto position = static_cast<size_t>(object.element);
            const auto annot = new_.annotNumbers.find(object.annotation);
            if (position >= written_.size() || !written_[position].kids || annot == new_.annotNumbers.end()) continue;
            AddKey(annot->second, "StructParent", Reference(written_[position].number));
            const IPtr<IPdfDict> kid = NewPdfDict();
            kid->Set("Type", NewPdfName("OBJR"));
            kid->Set("Obj", Reference(annot->second));
            kid->Set("Pg", new_.PageReference(new_.doc.annots->Find(object.annotation)->PageIndex()));
            written_[position].kids->Append(kid);
        }
    }

    void SetMaps(const IPtr<IPdfDict>& root) const {
        const IPtr<IPdfDict> roles = NewPdfDict(), classes = NewPdfDict();
        for (const RoleMapEntry& role : records_.roles) roles->Set(role.customType, NewPdfName(role.standardType));
        for (const ClassMapEntry& entry : records_.classes) {
            const IPtr<IPdfDict> attributes = NewPdfDict();
            if (!entry.owner.empty()) attributes->Set("O", NewPdfName(entry.owner));
            if (!entry.key.empty()) attributes->Set(entry.key, NewPdfName(entry.value));
            classes->Set(entry.name, attributes);
        }
        if (roles->Count()) root->Set("RoleMap", roles);
        if (classes->Count()) root->Set("ClassMap", classes);
    }

    void SetIdTree(const IPtr<IPdfDict>& root) const {
        NameTree ids;
        for (size_t i = 0; i < written_.size(); ++i) {
            const std::string& id = records_.elements[i].id;
            // An element that is left out has its parent's number, so its ID would lead to the
            // wrong element.
            if (written_[i].kids && !id.empty()) ids.Add(id, [this, i] { return Reference(written_[i].number); });
        }
        ids.SetInto(new_.file, root, "IDTree");
    }

    void WriteElement(const StructElemRecord& element, const Written& written) {
        const IPtr<IPdfDict> dict = NewPdfDict();
        dict->Set("Type", NewPdfName("StructElem"));
        dict->Set("S", NewPdfName(element.type));
        dict->Set("P", Reference(written.parent));
        SetIfGiven(dict, "Alt", element.alt);
        SetIfGiven(dict, "Lang", element.lang);
        SetIfGiven(dict, "E", element.expansion);
        SetIfGiven(dict, "ActualText", element.actualText);
        SetIfGiven(dict, "ID", element.id);
        SetIfGiven(dict, "T", element.title);
        if (element.layoutBox) {
            const IPtr<IPdfDict> layout = NewPdfDict();
            layout->Set("O", NewPdfName("Layout"));
            layout->Set("BBox", MakeRectArray(*element.layoutBox));
            dict->Set("A", layout);
        }
        if (const IPtr<IPdfObj> page = new_.PageReference(element.page)) dict->Set("Pg", page);
        // A single MCID is written without an array around it. A single child element keeps the
        // array, as its MCID is negative.
        const bool isOnlyContent = written.kids->Size() == 1 && element.mcid >= 0;
        if (written.kids->Size()) dict->Set("K", isOnlyContent ? written.kids->Get(0) : IPtr<IPdfObj>(written.kids));
        new_.file.Write(written.number, dict);
    }

    const NewFile& new_;
    const StructureRecords& records_;
    const uint32_t root_;
    const IPtr<IPdfArray> top_ = NewPdfArray(), parentTree_ = NewPdfArray();
    std::vector<Written> written_;  // by element
};

}  // namespace

uint32_t WriteStructureTree(const NewFile& file) {
    // Without elements it returns before a number is allocated for the root.
    return file.doc.authoring->structure.elements.empty() ? 0 : StructureWriter(file).Write();
}

}  // namespace tavro
