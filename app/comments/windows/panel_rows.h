#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "app/comments/records/annot_info.h"
#include "engine/api/annotation_codes.h"

namespace rireriredor::comments {

enum class CommentSortMode { Page, Author, Type };

struct CommentsPanelRow {
    int32_t id = kNoComment;  // none for the header of a group
    std::u16string title, text, rightLabel;
    const char* iconName = nullptr;
    int32_t color = tavro::kNoColor;

    bool IsHeader() const { return id == kNoComment; }
};

// The records come in the order of their pages, which they keep within a group.
std::vector<CommentsPanelRow> BuildPanelRows(std::span<const AnnotInfo> records, CommentSortMode mode);

}  // namespace rireriredor::comments
