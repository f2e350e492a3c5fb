#pragma once

#include <vector>

#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

// What of a page is read before anything else of it: its words, and its boxes. These keep their places, and those of
// the other parts are empty.
struct PagePart {
    WordIndices words;
    std::vector<Rect> boxes;
};

// A coloured strip along one side, or one behind a line, as many a CV has: nothing in it goes on beside it. Where it
// ends, or 0.
double FindSidebar(const PageSheet& sheet, const WordIndices& words);
std::vector<PagePart> PartsAt(const PageSheet& sheet, double x, const WordIndices& words,
                              const std::vector<Rect>& boxes);
// Two pages on one sheet are read one after the other.
std::vector<PagePart> HalvesOf(const PageSheet& sheet, const WordIndices& words, const std::vector<Rect>& boxes);

// A column of text on a page, with the tables and pictures that stand in it.
struct ColumnPart {
    Span sides;
    WordIndices words;
    std::vector<size_t> obstacles;
};
// Columns that stand side by side. A page has bands from the top: a heading over its whole width, then columns.
struct PageBand {
    std::vector<ColumnPart> columns;
    double gap = 0;
    bool isList = false;      // such as an index: the lines don't tell how wide its columns are
    bool isCentered = false;  // so are the lines of each column, and no text goes on from one to the next
};
// `obstacles` are the boxes of what is no text. Where columns begin that other pages have been shown to have
// (`known`), short lines make them, too. `gaps` lie between tables that stand side by side: they part columns, whatever
// text there is.
std::vector<PageBand> FindBands(const PageSheet& sheet, const WordIndices& words, const std::vector<Rect>& obstacles,
                                const std::vector<double>& known, const std::vector<Rect>& gaps = {});
// Where the columns begin that several pages have alike.
std::vector<double> FindCommonColumns(const std::vector<PageSheet>& sheets);

}  // namespace tavro
