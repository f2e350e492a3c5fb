#pragma once

#include "app/export/targets/word_pages.h"

namespace rireriredor::exports {

// LibreOffice cuts a line into boxes at every wide blank, and takes the order of glyphs for that of right-to-left
// letters. This gives each line of a page one box, with the words that the page itself tells. `shapes` are those of the
// page. `isOutOfOrder` becomes true when right-to-left letters are left that are none of its words.
std::vector<std::string> JoinLines(const std::vector<std::string_view>& shapes, const SourcePage& page,
                                   bool& isOutOfOrder);

extern const char kLineStyles[];  // that such boxes refer to
bool ReadsLeft(std::string_view shape);

}  // namespace rireriredor::exports
