#pragma once

#include <vector>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Gives the words of the sheets their tags, unless these don't fit: some programs tag each line as a paragraph, or but
// a part of the text. The tags have to outlive the sheets.
void ApplyTags(std::vector<PageSheet>& sheets, const std::vector<ContentTag>& tags);

const ContentTag* FindTag(const std::vector<ContentTag>& tags, int32_t page, int32_t mark);

}  // namespace tavro
