#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "app/comments/records/annot_info.h"
#include "engine/api/annotation_codes.h"

namespace rireriredor::comments {

enum class CommentSortMode { Page, Author, Type };

struct CommentsPanelRow {
    int32_t id = kNoComment;  // none for the header of a group
    std::u16string title{}, text{}, rightLabel{};
    std::u16string type{};  // behind the title, which gives way to it
    const char* iconName = nullptr;
    int32_t color = tavro::kNoColor;
    bool isBareMark = false;  // the words that it marks take the place of `text`
    int depth = 0;            // of a reply, below what it answers

    bool IsHeader() const { return id == kNoComment; }
};

std::u16string FlattenRowText(std::u16string_view text);  // in one line, and no longer than a row

// The records come in the order of their pages, which they keep within a group. By page, replies follow what they
// answer.
std::vector<CommentsPanelRow> BuildPanelRows(std::span<const AnnotInfo> records, CommentSortMode mode);

}  // namespace rireriredor::comments
