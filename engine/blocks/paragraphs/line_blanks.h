#pragma once

#include <vector>

#include "engine/blocks/paragraphs/paragraph_ends.h"
#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

// What the ends of a column's lines show in a document that has blanks where lines were wrapped. Lines that are
// centred, or end at the side, never have these blanks; whoever asks knows them.
class LineBlanks {
  public:
    LineBlanks(const PageSheet& sheet, const std::vector<SheetLine>& lines, const std::vector<LineStart>& starts);
    bool IsWrapped(size_t line) const { return lines_[line].isWrapped; }
    // Whether a line was ended by its writer: it has no blank, though lines around it have room for one further out, or
    // its column is known to have.
    bool IsEnded(size_t line, double room, bool isColumnSure) const;

  private:
    struct Line {
        bool hasBlank = false, isWrapped = false;
        bool hasNone = false;     // where it would have one if it was wrapped
        bool isShorter = false;   // than another one around, even with a blank
        bool isDoubtful = false;  // others around were wrapped without
        double blank = 0;
    };
    std::vector<Line> lines_;
};

}  // namespace tavro
