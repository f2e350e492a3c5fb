#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <unordered_set>
#include <vector>

#include "engine/cos/object.h"

namespace tavro {

class PdfParserContext;

// The pages of a file in their order. As long as the tree's counts agree with each other, pages are read only when they
// are asked for; else the whole tree is walked, and the pages that are really there count.
class PageTree {
  public:
    explicit PageTree(PdfParserContext& file) : file_(file) {}

    int32_t Count();
    IPtr<IPdfDict> Page(int32_t index);  // with the attributes that it inherits
    std::vector<int32_t> ObjectNumbers();
    // The file's objects were found anew. Any thread may say so, also while this one reads pages.
    void Forget() { ++revision_; }

  private:
    struct Leaf {
        IPtr<IPdfObj> node;
        IPtr<IPdfDict> inherited;
        IPtr<IPdfDict> page;  // made on first use
    };

    void Build();
    void Walk(const IPtr<IPdfObj>& node, const IPtr<IPdfDict>& inherited, int depth);
    bool HoldsOnlyPages(const IPtr<IPdfDict>& node, const IPdfArray& kids);
    bool IsPage(const IPtr<IPdfDict>& node);

    PdfParserContext& file_;
    std::mutex lock_;
    std::atomic<int> revision_{0};
    int builtRevision_ = -1;
    bool readEveryNode_ = false;
    std::vector<Leaf> leaves_;
    std::unordered_set<int32_t> walked_;
    int64_t visitsLeft_ = 0;
};

}  // namespace tavro
