#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/api/page_tables.h"

// The words of a page in lines, and what lies between the words of each.
namespace tavro {

using ItemLine = std::span<const PageTextItem>;

enum class Joint {
    Touching,
    Word,
    Unclear,  // a wide blank, or the next column
    Cell,
};

struct JoinedLine {
    ItemLine items;             // from left to right
    std::vector<Joint> joints;  // of each with what stands before it
    std::vector<double> edges;  // upright lines beside its words, from left to right
};

// The lines of a page, from the top. The words are sorted for that, and rows of dots that lead the eye to a number are
// taken out.
std::vector<JoinedLine> JoinIntoLines(std::vector<PageTextItem>& items, std::vector<UprightRule> rules);

// Whether a line may be read in another order than from left to right.
bool HasRightToLeft(ItemLine line);

// Items that stand beside each other in a line, as one reads them.
std::u16string TextOf(ItemLine items, std::span<const Joint> joints);

}  // namespace tavro
