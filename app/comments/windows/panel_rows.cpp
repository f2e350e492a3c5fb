/*
 * Makes the rows of the comments list from the records in three passes. Every comment that is not
 * a part of another becomes an entry with a heading and a key, and the entries of each key are
 * counted on the way. The entries are then sorted by key, unless they stay by page, and last a
 * heading row goes in wherever the key changes. Nothing is kept between two calls.
 */
#include "app/comments/windows/panel_rows.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "app/annotwriters/document/annot_page.h"
#include "app/comments/records/comment_list.h"
#include "app/comments/records/comment_texts.h"
#include "app/comments/records/marked_words.h"
#include "platform/base/foreign_text.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::comments {
namespace {

struct Entry {
    const AnnotInfo* record;
    std::u16string group, order;  // its heading, and what all entries below that have in common
    int depth = 0;
};

Entry EntryOf(const ThreadedComment& comment, CommentSortMode mode) {
    const AnnotInfo& record = *comment.record;
    switch (mode) {
        case CommentSortMode::Author:
            // The key is the folded name, so spellings that fold alike share one group. Its
            // heading shows the spelling of the first entry.
            return {&record, AuthorText(record.author), base::Folded(record.author)};
        case CommentSortMode::Type:
            return {&record, AnnotTypeName(record.type), AnnotTypeName(record.type)};
        default:
            // Only here is the depth passed on. In the other groups a reply may stand far from
            // what it answers, so it is not indented.
            return {&record, u"Page " + base::IntToWide(record.page), base::IntToWide(record.page), comment.depth};
    }
}

}  // namespace

std::u16string FlattenRowText(std::u16string_view text) {
    constexpr size_t kLongest = 200;
    // The text is cut once before the breaks are replaced, so a very long comment costs little. Of
    // 402 units at least 201 are left even if every two become one, which is still more than 200
    // and gets the ellipsis.
    return Shortened(WithLineBreaks(text.substr(0, 2 * kLongest + 2), u" "), kLongest, u"\u2026");
}

namespace {

std::u16string TypeOf(const AnnotInfo& record) {
    const std::u16string type = record.IsReply() ? u"Reply" : AnnotTypeName(record.type);
    const bool isHidden = tools::IsHiddenInItsFile(record) || record.hiding == tavro::kHiddenByLayer;
    return isHidden ? type + u" (hidden)" : type;
}

CommentsPanelRow RowOf(const Entry& entry) {
    const AnnotInfo& record = *entry.record;
    return {.id = record.id,
            .title = base::OneLine(record.author),
            .text = FlattenRowText(record.contents.empty() ? record.subject : record.contents),
            .rightLabel = u"p. " + base::IntToWide(record.page),
            .type = TypeOf(record),
            .iconName = CommentIconName(record.type),
            .color = record.color,
            .isBareMark = IsBareMark(record),
            .depth = entry.depth};
}

}  // namespace

std::vector<CommentsPanelRow> BuildPanelRows(std::span<const AnnotInfo> records, CommentSortMode mode) {
    std::vector<Entry> entries;
    std::unordered_map<std::u16string, int64_t> sizes;
    entries.reserve(records.size());
    for (const ThreadedComment& comment : InThreads(records)) {
        if (comment.record->IsPart()) continue;
        ++sizes[entries.emplace_back(EntryOf(comment, mode)).order];
    }
    // Sorting must be stable to keep the page order within a group. By page nothing is sorted: the
    // keys are text, and "10" would come before "2".
    if (mode != CommentSortMode::Page) std::ranges::stable_sort(entries, {}, &Entry::order);

    std::vector<CommentsPanelRow> rows;
    rows.reserve(entries.size() + sizes.size());
    for (size_t i = 0; i < entries.size(); ++i) {
        const auto& [record, group, order, depth] = entries[i];
        // Keys "1", "1", "2" give a heading before the first entry with a count of 2, and one
        // before the third with 1.
        if (i == 0 || order != entries[i - 1].order)
            rows.push_back({.title = group, .rightLabel = base::IntToWide(sizes[order])});
        rows.push_back(RowOf(entries[i]));
    }
    return rows;
}

}  // namespace rireriredor::comments
