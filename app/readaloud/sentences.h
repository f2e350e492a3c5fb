#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "app/rendering/page_text.h"

namespace rireriredor::readaloud {

// The sentences of a text, each with single blanks between its words. One without stops is cut every 400 characters or
// so.
std::vector<std::u16string> SplitSentences(std::u16string_view text);

// Where the opening words of one of the page's sentences stand: a box for each line.
std::vector<SelectionRect> LocateSentence(const PageText& page, std::span<const std::u16string> sentences,
                                          size_t index);

}  // namespace rireriredor::readaloud
