#pragma once

#include "engine/blocks/paragraphs/column_lines.h"

namespace tavro {

// Forms have lines to write on between words and behind them. Where one ends that is drawn below the room between these
// places; 0 without one. The lower side of a cell is none.
double LineToWriteOn(const ColumnLines& column, const SheetLine& line, double from, double to);

}  // namespace tavro
