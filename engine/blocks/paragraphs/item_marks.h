#pragma once

#include <vector>

#include "engine/blocks/paragraphs/paragraph_ends.h"
#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

// The sign or number with which a line begins an item of a list.
struct ItemMark {
    bool isThere = false;
    bool isSure = false;  // by its gap, its sign, its tags or the lines below
    bool isTagged = false;
    ListMark mark = {};
    double textLeft = 0;  // where the text of the item begins
};

// The marks of all lines. A centred one may begin with a number without being an item.
struct ColumnLines;
std::vector<ItemMark> FindItemMarks(const ColumnLines& column);

}  // namespace tavro
