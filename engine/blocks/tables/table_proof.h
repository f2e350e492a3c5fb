#pragma once

#include <array>
#include <functional>
#include <vector>

#include "engine/api/page_tables.h"
#include "engine/blocks/paragraphs/paragraphs.h"

namespace tavro {

// Lines of text that may be rows of a table, from the top.
using TableLines = std::vector<const PageTextRow*>;

// Where lines stand that belong to no table: in those of a list of contents dots lead to a number, those of titles are
// much larger than others, and programs have their own blanks. Running text may only look like one.
struct OtherLines {
    std::vector<double> apart, running;
};
OtherLines FindOtherLines(const PageSheet& sheet, const WordIndices& words, const Span& column);

// Whether texts of two columns go on in the next line, side by side: no paragraph does that, whatever tabs it has.
bool AreTextsBeside(const PageSheet& sheet, const TableLines& rows, const std::vector<Span>& columns);

// The background of the cell in which a word stands: it has another one of the same height beside it. Null without one.
const SheetArea* GroundOfCell(const PageSheet& sheet, uint32_t word);

// What tells whether rows are a table. One sign against it is enough, and then it takes one proof.
struct TableSign {
    const char* name;
    bool isThere;
};
struct TableSigns {
    std::array<TableSign, 5> against;
    std::array<TableSign, 4> proofs;

    bool AreOfTable() const;
};

// Whether rows of one column of the page are a table. Lists, outlines with numbers and texts beside a heading are none.
// What are columns of text themselves has been told before (`pages/page_columns.h`). `sides` are those of the text
// around. `runsOn` tells that the rows are lines of running text.
bool IsTable(const PageSheet& sheet, const TableLines& rows, const std::vector<Span>& columns, const Span& sides,
             bool runsOn = false);

struct WeighedTable {
    const PageSheet& sheet;
    const TableLines& rows;
    TableSigns signs;
};
// Shows a watcher all rows that IsTable weighs from then on. For tools, which have one thread.
void WatchWeighedTables(std::function<void(const WeighedTable&)> watcher);

}  // namespace tavro
