#pragma once

#include <map>
#include <span>
#include <vector>

#include "engine/content/editing/display_list.h"
#include "engine/content/reading/text_layout.h"

namespace tavro {

// What people take for one text, however many operations a producer has made of it: pieces of one line that touch and
// look alike.
struct ShownText {
    TextStretch stretch;  // of the page's text, without blanks at its ends
    std::vector<int32_t>
        ops;              // of the page's own content, as they are read; behind them what crosses it out or repeats it
    int32_t object = -1;  // the entry of the first one among the page's objects
};

// All of a page. `textOfOp` is their index by operation, -1 for those that show nothing that can be read.
struct ShownTexts {
    std::vector<ShownText> texts;
    std::vector<int32_t> textOfOp;
    std::map<int32_t, int32_t> crossings;  // operations that cross words out, and a run of these
};
// `known` says of operations, by their index, which of them are one text, whatever they touch by now; -1 and what is
// not in it: unknown.
ShownTexts FindShownTexts(const PsrContent& content, const PageText& page, const TextFlow& flow,
                          const DisplayList& objects, std::span<const int32_t> known = {});

}  // namespace tavro
