#pragma once

#include <cstdint>
#include <mutex>
#include <vector>

#include "engine/cos/object_source.h"

namespace tavro {

// The pages of a file in their order. As long as the tree's counts agree with each other, pages are read only when they
// are asked for; else the whole tree is walked, and its leaves count. A kid that cannot be read keeps its place where
// its parent counts it, as in other readers: whoever asks for it learns that a page is lost.
class PageTree {
  public:
    explicit PageTree(PdfParserContext& file) : file_(file), objects_(&file) {}

    int32_t Count();
    int32_t CountReadable();                    // without those that are known to be lost
    IPtr<IPdfDict> GetPageDict(int32_t index);  // with the attributes that it inherits; null for a lost one
    std::vector<int32_t> ObjectNumbers();
    // The file has another catalogue now.
    void Forget();

    // Makes a new root for a file that has lost that of its tree, over what is left of pages and nodes among the
    // objects, which are given in the order of the file. Null without any page.
    IPtr<IPdfDict> MakeRoot(const std::vector<int32_t>& objNums);

  private:
    struct Leaf {
        IPtr<IPdfObj> node;
        IPtr<IPdfDict> inherited;
        IPtr<IPdfDict> page;     // made on first use
        bool isCounted = false;  // by its parent
        bool isLost = false;
    };

    void Build();
    void ReadEveryNode();
    std::vector<Leaf> CollectPages(const IPtr<IPdfObj>& root);
    IPtr<IPdfArray> Kids(const IPtr<IPdfDict>& node);
    bool HoldsOnlyPages(const IPdfArray& kids);
    bool IsPage(const IPtr<IPdfDict>& node);
    IPtr<IPdfDict> MakeInheritedPageDict(const IPtr<IPdfDict>& page, const IPtr<IPdfDict>& inherited);

    PdfParserContext& file_;
    const ObjectSource objects_;
    std::mutex lock_;
    bool built_ = false;
    bool readEveryNode_ = false;
    std::vector<Leaf> leaves_;
};

}  // namespace tavro
