/*
 * Keeps a document's comments in one vector sorted by page, so that a page's comments are a range
 * found by binary search. ReadPage puts a page's new records in place of its old ones; ReadOn
 * calls it for page after page, ReadAgain for what a change may concern. The index by id points
 * into that vector, so reading a page drops it and the next lookup makes it again. InThreads
 * orders records for display without changing them.
 */
#include "app/comments/records/comment_list.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <utility>

#include "engine/api/pages.h"
#include "platform/base/system.h"

namespace rireriredor::comments {

std::span<const AnnotInfo> CommentList::OnPage(int32_t page) const {
    return {std::ranges::lower_bound(records_, page, {}, &AnnotInfo::page),
            std::ranges::upper_bound(records_, page, {}, &AnnotInfo::page)};
}

// An annotation listed by several pages has a record on each; emplace keeps the first, so the
// lowest page is found.
const AnnotInfo* CommentList::FindCommentById(int32_t id) const {
    if (id == kNoComment) return nullptr;
    if (indexOfId_.empty()) {
        for (size_t i = 0; i < records_.size(); ++i) indexOfId_.emplace(records_[i].id, i);
    }
    const auto found = indexOfId_.find(id);
    return found == indexOfId_.end() ? nullptr : &records_[found->second];
}

void CommentList::ReadPage(tavro::Handle document, int32_t page) {
    // Shared by all lists, so that a version is not given out twice.
    static uint64_t lastVersion = 0;
    std::vector<AnnotInfo> now = ReadPageComments(document, page);
    const auto first = std::ranges::lower_bound(records_, page, {}, &AnnotInfo::page);
    const auto end = std::ranges::upper_bound(records_, page, {}, &AnnotInfo::page);
    if (now.empty() && first == end) return;
    // As many as before: they are overwritten in place, and the pages behind need not move.
    if (std::ssize(now) == end - first) {
        std::ranges::move(now, first);
    } else {
        records_.insert(records_.erase(first, end), std::make_move_iterator(now.begin()),
                        std::make_move_iterator(now.end()));
    }
    if (!indexOfId_.empty()) indexOfId_.clear();
    version_ = ++lastVersion;
}

void CommentList::ReadAgain(tavro::Handle document) {
    const CommentList before = std::exchange(*this, {});
    if (before.complete_) {
        ReadOn(document);
        return;
    }
    // The old records still have the old page numbers, so each handle is asked for its page.
    std::set<int32_t> pages;  // as they are numbered now
    for (const AnnotInfo& record : before.records_) {
        if (AnnotInfo now; ReadAnnotation(document, record.id, now)) pages.insert(now.page);
    }
    for (const int32_t page : pages) ReadPage(document, page);
}

bool CommentList::ReadOn(tavro::Handle document, uint64_t milliseconds) {
    if (complete_) return true;
    const uint64_t begin = base::MonotonicMilliseconds();
    for (const int32_t count = tavro::pdfPageCount(document); pagesRead_ < count;) {
        // Checked between pages, so one slow page can exceed the time. The next call goes on
        // behind pagesRead_.
        if (base::MonotonicMilliseconds() - begin > milliseconds) return false;
        ReadPage(document, ++pagesRead_);
    }
    return complete_ = true;
}

std::vector<ThreadedComment> InThreads(std::span<const AnnotInfo> records) {
    // Only what stands before a reply counts as answered: so no circle can hide a comment.
    std::unordered_map<int32_t, size_t> indexOfId;
    std::vector<std::vector<size_t>> replies(records.size());
    std::vector<size_t> starts;
    for (size_t i = 0; i < records.size(); ++i) {
        const auto answered = records[i].IsReply() ? indexOfId.find(records[i].inReplyTo) : indexOfId.end();
        const bool isAnswer = answered != indexOfId.end() && records[answered->second].page == records[i].page;
        (isAnswer ? replies[answered->second] : starts).push_back(i);
        indexOfId.emplace(records[i].id, i);
    }
    std::vector<ThreadedComment> threads;
    threads.reserve(records.size());
    std::vector<std::pair<size_t, int>> next;
    for (const size_t start : starts) {
        for (next.emplace_back(start, 0); !next.empty();) {
            const auto [i, depth] = next.back();
            next.pop_back();
            threads.push_back({&records[i], depth});
            // Pushed in reverse, so that the earliest reply is popped first, with its own replies
            // before the next one.
            for (auto reply = replies[i].rbegin(); reply != replies[i].rend(); ++reply)
                next.emplace_back(*reply, depth + 1);
        }
    }
    return threads;
}

}  // namespace rireriredor::comments
