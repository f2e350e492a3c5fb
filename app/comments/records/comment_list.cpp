#include "app/comments/records/comment_list.h"

#include <algorithm>
#include <iterator>

#include "platform/base/system.h"

namespace rireriredor::comments {

std::span<const AnnotInfo> CommentList::OnPage(int32_t page) const {
    const auto found = std::ranges::equal_range(records_, page, {}, &AnnotInfo::page);
    return {found.begin(), found.end()};
}

const AnnotInfo* CommentList::FindCommentById(int32_t id) const {
    if (id == kNoComment) return nullptr;
    if (indexOfId_.empty()) {
        for (size_t i = 0; i < records_.size(); ++i) indexOfId_.emplace(records_[i].id, i);
    }
    const auto found = indexOfId_.find(id);
    return found == indexOfId_.end() ? nullptr : &records_[found->second];
}

void CommentList::ReadPage(tavro::Handle document, int32_t page) {
    static uint64_t lastVersion = 0;
    std::vector<AnnotInfo> now = ReadPageComments(document, page);
    const auto before = std::ranges::equal_range(records_, page, {}, &AnnotInfo::page);
    if (now.empty() && before.empty()) return;
    if (now.size() == before.size()) {
        std::ranges::move(now, before.begin());
    } else {
        records_.insert(records_.erase(before.begin(), before.end()), std::make_move_iterator(now.begin()),
                        std::make_move_iterator(now.end()));
    }
    if (!indexOfId_.empty()) indexOfId_.clear();
    version_ = ++lastVersion;
}

bool CommentList::ReadOn(tavro::Handle document, uint64_t milliseconds) {
    if (complete_) return true;
    const uint64_t begin = base::MonotonicMilliseconds();
    for (const int32_t count = tavro::pdfPageCount(document); pagesRead_ < count;) {
        if (base::MonotonicMilliseconds() - begin > milliseconds) return false;
        ReadPage(document, ++pagesRead_);
    }
    return complete_ = true;
}

}  // namespace rireriredor::comments
