#include "engine/cos/page_tree.h"

#include "engine/cos/parser_context.h"

namespace tavro {
namespace {

constexpr int kMaxDepth = 64;
constexpr size_t kMaxPages = 200'000;
constexpr int64_t kMaxVisits = 2'000'000;  // nodes can share one long list of kids
constexpr const char* kInheritable[] = {"MediaBox", "Resources", "CropBox", "Rotate"};

IPtr<IPdfDict> WithInherited(const IPdfDict& own, const IPtr<IPdfDict>& inherited) {
    const IPtr<IPdfDict> result = NewPdfDict();
    for (uint32_t i = 0; i < own.Count(); ++i) result->Set(own.KeyAt(i), own.ValueAt(i));
    for (const char* key : kInheritable) {
        if (inherited && !result->Has(key) && inherited->Has(key)) result->Set(key, inherited->Get(key));
    }
    return result;
}

IPtr<IPdfDict> InheritableOf(const IPdfDict& node, const IPtr<IPdfDict>& inherited) {
    const IPtr<IPdfDict> result = NewPdfDict();
    for (const char* key : kInheritable) {
        const IPtr<IPdfObj> value = node.Has(key) ? node.Get(key) : inherited ? inherited->Get(key) : IPtr<IPdfObj>();
        if (value) result->Set(key, value);
    }
    return result;
}

}  // namespace

int32_t PageTree::Count() {
    const std::lock_guard guard(lock_);
    Build();
    return static_cast<int32_t>(leaves_.size());
}

std::vector<int32_t> PageTree::ObjectNumbers() {
    const std::lock_guard guard(lock_);
    Build();
    std::vector<int32_t> result;
    result.reserve(leaves_.size());
    for (const Leaf& leaf : leaves_) result.push_back(RefObjNum(leaf.node));
    return result;
}

IPtr<IPdfDict> PageTree::Page(int32_t index) {
    const std::lock_guard guard(lock_);
    while (true) {
        Build();
        if (index < 0 || static_cast<size_t>(index) >= leaves_.size()) return {};
        Leaf& leaf = leaves_[static_cast<size_t>(index)];
        if (leaf.page) return leaf.page;
        const IPtr<IPdfDict> own = file_.ResolveDict(leaf.node);
        if (!readEveryNode_ && !IsPage(own)) {
            readEveryNode_ = true;
            Forget();
        }
        if (builtRevision_ != revision_) continue;
        if (own) leaf.page = WithInherited(*own, leaf.inherited);
        return leaf.page;
    }
}

// Reading the tree can itself lead to a repair of the file, after which it has to be read again.
void PageTree::Build() {
    while (builtRevision_ != revision_) {
        builtRevision_ = revision_;
        leaves_.clear();
        walked_.clear();
        visitsLeft_ = kMaxVisits;
        if (const IPtr<IPdfDict> catalog = file_.GetCatalog()) Walk(catalog->Get("Pages"), {}, 0);
    }
}

void PageTree::Walk(const IPtr<IPdfObj>& node, const IPtr<IPdfDict>& inherited, int depth) {
    if (depth > kMaxDepth || leaves_.size() >= kMaxPages || --visitsLeft_ < 0) return;
    const IPtr<IPdfDict> dict = file_.ResolveDict(node);
    if (!dict) return;
    if (IsPage(dict)) {
        leaves_.push_back({node, inherited, {}});
        return;
    }
    const IPtr<IPdfArray> kids = file_.ResolveArray(dict->Get("Kids"));
    // A page may stand in the tree twice, a node that does would repeat itself without end.
    const int32_t objNum = RefObjNum(node);
    if (!kids || (objNum != 0 && !walked_.insert(objNum).second)) return;

    const IPtr<IPdfDict> passedOn = InheritableOf(*dict, inherited);
    const bool trusted = !readEveryNode_ && HoldsOnlyPages(dict, *kids);
    for (uint32_t i = 0; i < kids->Size() && leaves_.size() < kMaxPages && visitsLeft_ >= 0; ++i) {
        if (trusted) {
            leaves_.push_back({kids->Get(i), passedOn, {}});
        } else {
            Walk(kids->Get(i), passedOn, depth + 1);
        }
    }
}

// As many pages as kids, and the outermost are pages: the others are taken for pages until one is read that is not.
bool PageTree::HoldsOnlyPages(const IPtr<IPdfDict>& node, const IPdfArray& kids) {
    const auto count = static_cast<uint32_t>(kids.Size());
    if (count == 0 || GetIntOr(file_.ResolveKey(node, "Count"), 0) != count) return false;
    visitsLeft_ -= count;
    for (uint32_t i = 0; i < count; ++i) {
        if (!file_.HasObject(RefObjNum(kids.Get(i)))) return false;
    }
    return IsPage(file_.ResolveDict(kids.Get(0))) && IsPage(file_.ResolveDict(kids.Get(count - 1)));
}

// Some producers leave /Type out, or write something else there.
bool PageTree::IsPage(const IPtr<IPdfDict>& node) {
    if (!node) return false;
    const std::string type = GetNameStr(file_.ResolveKey(node, "Type"));
    if (type == "Page") return true;
    return type != "Pages" && !node->Has("Kids") && (node->Has("Contents") || node->Has("MediaBox"));
}

}  // namespace tavro
