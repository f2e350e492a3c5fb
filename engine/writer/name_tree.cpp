/*
 * Turns the collected names into a PDF name tree with at most one level of leaves. The map keeps
 * the names sorted and unique, and SetInto walks it once, calling the maker of each value on the
 * way. Whatever a maker refers to must therefore live until then.
 */
#include "engine/writer/name_tree.h"

#include "engine/document/values/pdf_text.h"

namespace tavro {
namespace {

// A reader that follows one link has to parse one leaf.
constexpr size_t kNamesInLeaf = 256;

// Takes the first and the last name from the pairs.
IPtr<IPdfDict> NewLeaf(const IPtr<IPdfArray>& pairs) {
    const IPtr<IPdfArray> limits = NewPdfArray();
    limits->Append(pairs->Get(0));
    // Names and values alternate, so the last name is the last element but one: element 4 of 6.
    limits->Append(pairs->Get(static_cast<uint32_t>(pairs->Size()) - 2));
    const IPtr<IPdfDict> leaf = NewPdfDict();
    leaf->Set("Limits", limits);
    leaf->Set("Names", pairs);
    return leaf;
}

}  // namespace

void NameTree::AddUnderFreeName(const std::string& name, const IPtr<IPdfObj>& value) {
    std::string free = name;
    // Counting starts at the size of the tree. With three names in it, a taken "a" is tried as
    // "a_3", then as "a_4".
    for (size_t n = pairs_.size(); pairs_.count(free); ++n) {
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
        // Up to 256 names fit into the root itself, and the outer loop runs just once. With 257
        // there are two leaves, of 256 names and of 1.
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
