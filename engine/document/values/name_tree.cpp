/*
 * Reads name and number trees from a file and builds new name trees for writing. WalkTree goes
 * through a tree with a stack of its own instead of recursion, so a deep tree cannot exhaust the
 * call stack. NameTree collects names in a sorted map and makes their values only in SetInto,
 * which puts a small tree into the root and splits a larger one into leaves.
 */
#include "engine/document/values/name_tree.h"

#include <unordered_set>
#include <vector>

#include "engine/document/values/pdf_text.h"

namespace tavro {
namespace {

// A reader that follows one link has to parse one leaf.
constexpr size_t kNamesInLeaf = 256;

// Takes the first and the last name from the pairs.
IPtr<IPdfDict> NewLeaf(const IPtr<IPdfArray>& pairs) {
    const IPtr<IPdfArray> limits = NewPdfArray();
    limits->Append(pairs->Get(0));
    // Pairs alternate name and value, so the last name stands second from the end; an empty array
    // must not come here.
    limits->Append(pairs->Get(static_cast<uint32_t>(pairs->Size()) - 2));
    const IPtr<IPdfDict> leaf = NewPdfDict();
    leaf->Set("Limits", limits);
    leaf->Set("Names", pairs);
    return leaf;
}

}  // namespace

void WalkTree(const ObjectSource& file, const IPtr<IPdfDict>& root, const char* pairsKey,
              const std::function<void(const IPtr<IPdfObj>&, const IPtr<IPdfObj>&)>& visit) {
    constexpr size_t kMaxNodes = 200000;  // of direct dictionaries, which no set of numbers stops
    std::unordered_set<int32_t> seen;
    const auto isNew = [&](const IPtr<IPdfObj>& value) {
        // Direct objects have no number and count as new; a numbered one passes once, which ends
        // cycles.
        return !RefObjNum(value) || seen.insert(RefObjNum(value)).second;
    };
    const auto newArray = [&](const IPtr<IPdfObj>& value) { return isNew(value) ? file.ResolveArray(value) : nullptr; };
    std::vector<IPtr<IPdfObj>> open{root};
    for (size_t nodes = 0; !open.empty() && nodes < kMaxNodes; ++nodes) {
        // Each node is seen once, so the file need not keep it.
        const int32_t number = file.File() ? RefObjNum(open.back()) : 0;
        const IPtr<IPdfDict> node = file.ResolveDict(number ? file.File()->GetObjectInPassing(number) : open.back());
        open.pop_back();
        if (!node) continue;
        const IPtr<IPdfArray> pairs = newArray(node->Get(pairsKey));
        // A last key without a value is left out.
        for (uint32_t i = 0; pairs && i + 1 < pairs->Size(); i += 2)
            visit(file.Resolve(pairs->Get(i)), pairs->Get(i + 1));
        const IPtr<IPdfArray> kids = newArray(node->Get("Kids"));
        // Pushed from last to first, so that the first kid is popped first and the pairs come in
        // order.
        for (uint32_t i = kids ? static_cast<uint32_t>(kids->Size()) : 0; i-- > 0;) {
            if (isNew(kids->Get(i))) open.push_back(kids->Get(i));
        }
    }
}

IPtr<IPdfDict> NameTreeRoot(const ObjectSource& file, const char* name) {
    return file.ResolveKeyDict(file.ResolveKeyDict(file.File()->GetCatalog(), "Names"), name);
}

void NameTree::AddUnderFreeName(const std::string& name, const IPtr<IPdfObj>& value) {
    std::string free = name;
    // Starts at the count of entries: with three names and "a" taken, "a_3" is tried, then "a_4".
    for (size_t n = pairs_.size(); pairs_.count(free); ++n) {
        // The suffix is joined as text, since appending bytes to a UTF-16 name would break it.
        free = EncodePdfText(PdfTextToWide(name) + BytesToWide("_" + std::to_string(n)));
    }
    Add(free, [value] { return value; });
}

void NameTree::SetInto(FileWriter& file, const IPtr<IPdfDict>& names, const char* key) const {
    const IPtr<IPdfDict> root = NewPdfDict();
    const IPtr<IPdfArray> kids = NewPdfArray();
    for (auto next = pairs_.begin(); next != pairs_.end();) {
        const IPtr<IPdfArray> pairs = NewPdfArray();
        for (size_t i = 0; i < kNamesInLeaf && next != pairs_.end(); ++i, ++next) {
            pairs->Append(NewPdfLitStr(next->first));
            pairs->Append(next->second());
        }
        // Up to 256 names fill one array in the root; 600 make leaves of 256, 256 and 88.
        if (pairs_.size() <= kNamesInLeaf) {
            root->Set("Names", pairs);
        } else {
            kids->Append(NewPdfRef(static_cast<int32_t>(file.Add(NewLeaf(pairs))), 0));
        }
    }
    if (kids->Size()) root->Set("Kids", kids);
    if (root->Count()) names->Set(key, root);
}

}  // namespace tavro
