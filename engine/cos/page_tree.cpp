#include "engine/cos/page_tree.h"

#include <algorithm>
#include <unordered_set>

namespace tavro {
namespace {

constexpr size_t kMaxPages = 200'000;
constexpr int64_t kMaxVisits = 2'000'000;  // nodes can share one long list of kids
constexpr int kMaxParents = 64;
constexpr const char* kInheritable[] = {"MediaBox", "Resources", "CropBox", "Rotate"};

// An entry whose value is null counts as absent.
IPtr<IPdfObj> Attribute(const IPtr<IPdfDict>& node, const char* key) {
    const IPtr<IPdfObj> value = node ? node->Get(key) : nullptr;
    return value && value->Type() != kPdfNull ? value : nullptr;
}

IPtr<IPdfDict> InheritableOf(const IPtr<IPdfDict>& node, const IPtr<IPdfDict>& inherited) {
    if (std::ranges::none_of(kInheritable, [&](const char* key) { return node->Has(key); })) return inherited;
    const IPtr<IPdfDict> result = NewPdfDict();
    for (const char* key : kInheritable) {
        const IPtr<IPdfObj> own = Attribute(node, key);
        if (const IPtr<IPdfObj> value = own ? own : Attribute(inherited, key)) result->Set(key, value);
    }
    return result;
}

}  // namespace

int32_t PageTree::Count() {
    const std::lock_guard guard(lock_);
    Build();
    return static_cast<int32_t>(leaves_.size());
}

int32_t PageTree::CountReadable() {
    const std::lock_guard guard(lock_);
    Build();
    return static_cast<int32_t>(std::ranges::count(leaves_, false, &Leaf::isLost));
}

std::vector<int32_t> PageTree::ObjectNumbers() {
    const std::lock_guard guard(lock_);
    ReadEveryNode();
    Build();
    std::vector<int32_t> result;
    result.reserve(leaves_.size());
    for (const Leaf& leaf : leaves_) result.push_back(leaf.isLost ? 0 : RefObjNum(leaf.node));
    return result;
}

IPtr<IPdfDict> PageTree::GetPageDict(int32_t index) {
    const std::lock_guard guard(lock_);
    while (true) {
        Build();
        if (index < 0 || static_cast<size_t>(index) >= leaves_.size()) return {};
        Leaf& leaf = leaves_[static_cast<size_t>(index)];
        if (leaf.page) return leaf.page;
        const IPtr<IPdfDict> own = objects_.ResolveDict(leaf.node);
        if (IsPage(own)) return leaf.page = MakeInheritedPageDict(own, leaf.inherited);
        if (readEveryNode_) return {};
        ReadEveryNode();
    }
}

void PageTree::Forget() {
    const std::lock_guard guard(lock_);
    built_ = false;
}

void PageTree::ReadEveryNode() {
    if (std::exchange(readEveryNode_, true)) return;
    const auto isPage = [&](const Leaf& leaf) { return leaf.page || IsPage(objects_.ResolveDict(leaf.node)); };
    built_ = built_ && std::ranges::all_of(leaves_, isPage);
}

void PageTree::Build() {
    if (built_) return;
    const IPtr<IPdfDict> catalog = file_.GetCatalog();
    leaves_ = CollectPages(catalog ? catalog->Get("Pages") : nullptr);
    built_ = true;
}

// Collects the pages with a stack of its own: a program that appends by wrapping the old tree in a new node makes one
// level for each page.
std::vector<PageTree::Leaf> PageTree::CollectPages(const IPtr<IPdfObj>& root) {
    std::vector<Leaf> leaves, waiting{{root, {}, {}}};
    std::unordered_set<const IPdfDict*> walked;
    int64_t visits = 0;
    while (!waiting.empty() && leaves.size() < kMaxPages) {
        Leaf next = std::move(waiting.back());
        waiting.pop_back();
        const IPtr<IPdfDict> node = objects_.ResolveDict(next.node);
        const IPtr<IPdfArray> kids = Kids(node);
        const bool isPage = IsPage(node);
        if (isPage || (!kids && next.isCounted && objects_.NameKey(node, "Type") != "Pages")) {
            next.isLost = !isPage;
            leaves.push_back(std::move(next));
            continue;
        }
        // A page may stand in the tree twice, a node that does would repeat itself without end.
        if (!kids || !walked.insert(node.get()).second) continue;
        const auto count = static_cast<uint32_t>(kids->Size());
        if ((visits += count) > kMaxVisits) continue;
        const IPtr<IPdfDict> passedOn = InheritableOf(node, next.inherited);
        const int64_t claimed = GetIntOr(objects_.ResolveKey(node, "Count"), 0);
        if (!readEveryNode_ && claimed == count && HoldsOnlyPages(*kids)) {
            for (uint32_t i = 0; i < count; ++i) leaves.push_back({kids->Get(i), passedOn, {}});
        } else {
            for (uint32_t i = count; i-- > 0;) waiting.push_back({kids->Get(i), passedOn, {}, claimed >= count});
        }
    }
    leaves.resize(std::min(leaves.size(), kMaxPages));
    return leaves;
}

// A single kid is sometimes written without an array around it.
IPtr<IPdfArray> PageTree::Kids(const IPtr<IPdfDict>& node) {
    const IPtr<IPdfObj> kids = objects_.ResolveKey(node, "Kids");
    if (!AsDict(kids)) return AsArray(kids);
    const IPtr<IPdfArray> one = NewPdfArray();
    one->Append(node->Get("Kids"));
    return one;
}

// Whether a node that counts as many pages as it has kids has nothing but pages. When the first is a page, the others
// are taken for pages until one is read that is not.
bool PageTree::HoldsOnlyPages(const IPdfArray& kids) {
    for (uint32_t i = 0; i < kids.Size(); ++i) {
        if (!file_.HasObject(RefObjNum(kids.Get(i)))) return false;
    }
    return IsPage(objects_.ResolveDict(kids.Get(0)));
}

// Some producers leave /Type out, or write the wrong one.
bool PageTree::IsPage(const IPtr<IPdfDict>& node) {
    if (!node) return false;
    const std::string type = objects_.NameKey(node, "Type");
    if (node->Has("Contents") && (type == "Page" || !node->Has("Kids"))) return true;
    if (const IPtr<IPdfArray> kids = Kids(node)) return type == "Page" && kids->Size() == 0;
    return type == "Page" || (type != "Pages" && (node->Has("MediaBox") || node->Has("Parent")));
}

IPtr<IPdfDict> PageTree::MakeInheritedPageDict(const IPtr<IPdfDict>& page, const IPtr<IPdfDict>& inherited) {
    const IPtr<IPdfDict> result = NewPdfDict();
    for (uint32_t i = 0; i < page->Count(); ++i) result->Set(page->KeyAt(i), page->ValueAt(i));
    const auto inherit = [&](const IPtr<IPdfDict>& from) {
        for (const char* key : kInheritable) {
            const IPtr<IPdfObj> value = Attribute(from, key);
            if (value && !Attribute(result, key)) result->Set(key, value);
        }
    };
    inherit(inherited);
    // In a damaged tree the way up from a page is another than the way down to it.
    IPtr<IPdfDict> parent = page;
    for (int i = 0; i < kMaxParents && parent && !(result->Has("MediaBox") && result->Has("Resources")); ++i) {
        parent = objects_.ResolveKeyDict(parent, "Parent");
        inherit(parent);
    }
    return result;
}

IPtr<IPdfDict> PageTree::MakeRoot(const std::vector<int32_t>& objNums) {
    const std::lock_guard guard(lock_);
    readEveryNode_ = true;
    const IPtr<IPdfArray> topNodes = NewPdfArray(), pages = NewPdfArray();
    bool isInPieces = false;
    for (const int32_t objNum : objNums) {
        const IPtr<IPdfDict> node = AsDict(file_.GetObject(objNum));
        const std::string type = objects_.NameKey(node, "Type");
        if (type == "Page") pages->Append(NewPdfRef(objNum, 0));
        if (type != "Pages" || objects_.ResolveKeyDict(node, "Parent")) continue;
        isInPieces |= node->Has("Parent") || topNodes->Size() > 0;
        topNodes->Append(NewPdfRef(objNum, 0));
    }
    const IPtr<IPdfDict> root = NewPdfDict();
    root->Set("Type", NewPdfName("Pages"));
    // Nodes know the order of their pages. A whole tree also knows which ones were deleted; pieces of one may lack
    // some.
    root->Set("Kids", topNodes);
    const auto reached = static_cast<size_t>(std::ranges::count(CollectPages(root), false, &Leaf::isLost));
    if (reached == 0 || (isInPieces && reached < pages->Size())) root->Set("Kids", pages);
    return reached > 0 || pages->Size() > 0 ? root : nullptr;
}

}  // namespace tavro
