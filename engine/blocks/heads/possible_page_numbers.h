#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/api/page_blocks.h"

namespace tavro {

// A number in the margin of a page that may be the page's own.
struct PageNumber {
    size_t start = 0, length = 0;  // in its text
    int64_t value = 0;
    NumberFormat format = NumberFormat::Digits;
    bool isPlain = false;   // nothing else is said, or a word for pages stands before it
    bool mayCount = false;  // with the pages
};
// The numbers in a text that may be those of pages, without those of dates, sums, versions and sections.
std::vector<PageNumber> PageNumbersIn(std::u16string_view text);

}  // namespace tavro
