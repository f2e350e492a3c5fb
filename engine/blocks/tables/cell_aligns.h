#pragma once

#include <vector>

#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

// The lines of a cell's paragraph, between the sides up to which text may run there.
struct CellParagraph {
    std::vector<Span> lines;
    Span sides;
    double lineHeight = 0;  // that its letters ask for
};

// Texts of one column are mostly set alike, but for headings above them: each keeps the place that it has on the page.
struct ColumnText {
    ParagraphBlock& block;
    const CellParagraph& placed;
};
void AlignTexts(const std::vector<ColumnText>& column);

}  // namespace tavro
