#pragma once

#include <vector>

#include "engine/blocks/margins/page_margins.h"
#include "engine/blocks/pages/flow_blocks.h"

namespace tavro {

// Pictures that stand beside each other, without text between them, are one line of a text.
void JoinPicturesBeside(const PageSheet& sheet, const DocumentMeasures& measures, std::vector<FlowBlock>& blocks,
                        const std::vector<SheetLine>& lines, const Span& sides);

// Whether a picture stands beside a table, or in it, where text has become a cell.
bool IsBesideTable(const FlowBlock& picture, const std::vector<FlowBlock>& blocks);
// Whether a picture stands outside of the text, as the logo above a letter's sender, who stands beside the text, and
// bands along the paper's edges. Without a text to hold them they are one.
bool IsOutside(const PageSheet& sheet, const DocumentMeasures& measures, const FlowBlock& picture, bool hasText,
               const Span& sides);
// Whether a picture stands in the margin, as words that run up there: text that went around it would lose room.
bool IsInMargin(const FlowBlock& picture, const std::vector<SheetLine>& lines, const Span& sides);
// Adds what is to be read below pictures: words that stand in them and are more than labels.
void AddTextsBelowPictures(const PageSheet& sheet, const DocumentMeasures& measures, std::vector<FlowBand>& bands);
// Gives a picture its place on the paper: no word processor lets a table run beside one that hangs on a text.
void PutOnPaper(const PageSheet& sheet, PictureBlock& picture);

}  // namespace tavro
