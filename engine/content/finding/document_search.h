#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "engine/content/finding/text_search.h"
#include "engine/content/operators/optional_content.h"
#include "engine/document/document.h"
#include "engine/document/pages/page_content.h"

namespace tavro {

// What lies above a page's content; called by several threads at once.
using FormsAbove = std::function<std::vector<ExtraForm>(int32_t pageIndex, const OptionalContent& layers)>;

// The nearest page with a match, from `first` on to the end or the beginning of the document; -1 for none. Pages count
// from 0. The document has to be locked for reading. The text of pages is kept in its cache.
int32_t FindPageWithText(const TTavroPdfDoc& doc, const SearchPattern& pattern, int32_t first, bool backward,
                         const FormsAbove& above, int32_t mostPages = 0);

}  // namespace tavro
