#pragma once

#include <cstdint>
#include <numeric>
#include <span>
#include <vector>

namespace tavro {

// The pages of a document that go into a file, from 0.
class PageChoice {
  public:
    explicit PageChoice(int32_t pageCount) : order_(static_cast<size_t>(pageCount)), isChosen_(order_.size(), true) {
        std::iota(order_.begin(), order_.end(), 0);
    }
    // The pages have to exist. One that is named again keeps its first place.
    PageChoice(int32_t pageCount, std::span<const int32_t> pages)
        : isChosen_(static_cast<size_t>(pageCount)), isExcerpt_(true) {
        for (const int32_t page : pages) {
            if (!Has(page)) order_.push_back(page);
            isChosen_.at(static_cast<size_t>(page)) = true;
        }
    }

    bool Has(int32_t page) const {
        return static_cast<size_t>(page) < isChosen_.size() && isChosen_[static_cast<size_t>(page)];
    }
    const std::vector<int32_t>& Order() const { return order_; }
    // Pages that were picked go without what belongs to the document as a whole.
    bool IsExcerpt() const { return isExcerpt_; }

  private:
    std::vector<int32_t> order_;
    std::vector<bool> isChosen_;
    bool isExcerpt_ = false;
};

}  // namespace tavro
