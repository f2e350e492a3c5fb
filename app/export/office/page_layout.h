#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// The text of a page in rows and columns. Positions are in points, y up, on the page turned so that most of its text
// reads from left to right.
namespace rireriredor::exports {

constexpr int32_t kMostColumns = 16384;  // of a spreadsheet

struct PageTextItem {
    double left, right, y, height;
    std::u16string text;
    bool followsBlank = false;  // however narrow that is
    bool opensCell = false;
    int32_t order = 0;  // in which the page is read
};

struct PageTextCell {
    std::u16string text;  // never empty; in the first column with blanks in front where it is indented
    double left = 0, right = 0;
    double edge = 0;  // tells its column: the left one, or what all amounts of a column have in common
    int32_t column = 0;
};

struct PageTextRow {
    double y = 0, height = 0;
    std::vector<PageTextCell> cells;  // at least one, in rising columns
};

struct PageTextLayout {
    std::vector<PageTextRow> rows;  // from the top
    int32_t columnCount = 0;
};

struct CellSpacing {
    double gapFactor = 1.2;        // a gap of more text heights begins a new cell
    double columnTolerance = 6.0;  // edges that are no further apart stand in one column
};

// Items come in the order of reading. The dots of leaders are left out.
PageTextLayout ArrangeTextItems(std::vector<PageTextItem> items, CellSpacing spacing = {});

// What the page shows, annotations and fields included. Empty for a page without text or one that cannot be read. Any
// number of threads may ask at once. `hasGraphics` tells whether there is more to see than text and rules.
PageTextLayout CollectPageTextItems(tavro::Handle document, int32_t page, bool* hasGraphics = nullptr);
// Only the words that are accepted by the middle of their baseline, in the page's user space.
PageTextLayout CollectWordsAt(tavro::Handle document, int32_t page, const std::function<bool(tavro::Point)>& accept);

}  // namespace rireriredor::exports
