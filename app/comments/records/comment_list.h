#pragma once

#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

#include "app/comments/records/annot_info.h"
#include "engine/api/handles.h"

namespace rireriredor::comments {

// The comments of one document, as far as its pages have been read: page by page, and on each from the bottom to the
// top. What it hands out holds until the next page is read.
class CommentList {
  public:
    const std::vector<AnnotInfo>& Records() const { return records_; }
    std::span<const AnnotInfo> OnPage(int32_t page) const;
    const AnnotInfo* FindCommentById(int32_t id) const;
    // Changes whenever the records change; no two lists with records have the same version.
    uint64_t Version() const { return version_; }

    void ReadPage(tavro::Handle document, int32_t page);  // also when it was read before
    // Reads the comments after a change that may concern any page. A list that was not complete reads only where it had
    // some.
    void ReadAgain(tavro::Handle document);
    // Goes on with the pages that were not read yet, for about so long. Whether all are read now.
    bool ReadOn(tavro::Handle document, uint64_t milliseconds = UINT64_MAX);
    bool IsComplete() const { return complete_; }
    bool HasRead(int32_t page) const { return page <= pagesRead_ || !OnPage(page).empty(); }

  private:
    std::vector<AnnotInfo> records_;
    int32_t pagesRead_ = 0;  // from the first on; single ones behind them may be read too
    bool complete_ = false;
    uint64_t version_ = 0;
    mutable std::unordered_map<int32_t, size_t> indexOfId_;  // made when it is needed
};

struct ThreadedComment {
    const AnnotInfo* record;
    int depth;  // 0 for what answers nothing
};
// The comments in the same order, but each reply behind what it answers and the earlier replies to that.
std::vector<ThreadedComment> InThreads(std::span<const AnnotInfo> records);

}  // namespace rireriredor::comments
