#pragma once

#include <vector>

#include "engine/api/page_blocks.h"

namespace tavro {

// Tells the words of the sheets what the tags say of them, unless these don't fit: some programs tag each line as a
// paragraph, or but a part of the text.
// The tags have to outlive the sheets.
void ApplyTags(std::vector<PageSheet>& sheets, const std::vector<ContentTag>& tags);

int32_t BlockOf(const SheetWord& word);  // by its tag, or 0

const ContentTag* FindTag(const std::vector<ContentTag>& tags, int32_t page, int32_t mark);

}  // namespace tavro
