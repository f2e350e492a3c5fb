#pragma once

#include <cstdint>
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
    tavro::Point origin = {};  // in the page's user space
};

struct PageTextCell {
    std::u16string text;  // never empty; with blanks in front where it is indented within its column
    double left = 0, right = 0;
    int32_t column = 0;
    tavro::Rect origins = {};  // of its items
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
    double columnTolerance = 6.0;  // left edges that are no further apart stand in one column
};

PageTextLayout ArrangeTextItems(std::vector<PageTextItem> items, CellSpacing spacing = {});

// Empty for a page without text or one that cannot be read. It opens the page: one call at a time for a document.
PageTextLayout CollectPageTextItems(tavro::Handle document, int32_t page, CellSpacing spacing = {});

}  // namespace rireriredor::exports
