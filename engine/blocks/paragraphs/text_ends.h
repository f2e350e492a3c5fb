#pragma once

#include <vector>

#include "engine/blocks/paragraphs/first_indent.h"
#include "engine/blocks/paragraphs/paragraph_ends.h"
#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

// The side up to which a text runs. It is told by its own lines: a quotation, a narrow box and text beside a picture
// end before their column does. Tables and pictures around it say nothing.
struct TextEnd {
    double right = 0;       // where its lines have to end
    double farthest = 0;    // where the longest one of those around does
    bool isEven = false;    // the lines around end there, as those of justified text do
    bool areShort = false;  // most of them have room for the next word
};

class TextEnds {
  public:
    TextEnds(const std::vector<SheetLine>& lines, const std::vector<LineStart>& starts, double columnRight,
             const FirstIndent& firstIndent);
    const TextEnd& Of(size_t line) const { return ends_[line]; }

  private:
    std::vector<TextEnd> ends_;
};

}  // namespace tavro
