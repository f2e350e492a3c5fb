#include "engine/content/reading/table_cells.h"

#include "text_page.h"

using namespace tavro;

namespace {

// "table/column from-to text" for each cell, by where its column begins and ends.
std::string Cells(const TextPage& page) {
    std::string result;
    const TextFlow flow = JoinTextRuns(*page.text, ReadableRuns(*page.text));
    for (const TextCell& cell : TableCellsOf(*page.text, flow)) {
        char place[100];
        std::snprintf(place, sizeof place, "%d/%d %g-%g ", cell.table, cell.column, cell.columnStart.x,
                      cell.columnEnd.x);
        result += place;
        for (const auto& [start, end] : cell.words) result += base::EncodeUtf8(flow.text.substr(start, end - start));
        result += "; ";
    }
    return result;
}

}  // namespace

TEST(TableCells, AreToldForThePlacesOfAPagesText) {
    // Each row in one string, filled up with blanks, as a printer of old sets it
    EXPECT_EQ(Cells(TextPage("BT /F1 10 Tf 10 700 Td (Oak chair     1 250.00) Tj 0 -12 Td (Tin             9.50) Tj "
                             "0 -40 Td (No table at all) Tj ET")),
              "0/0 10-55 Oak chair; 0/1 80-120 1 250.00; 0/0 10-55 Tin; 0/1 80-120 9.50; -1/0 10-85 No table at all; ");
    // Each cell in a string of its own, some in two
    EXPECT_EQ(Cells(TextPage("BT /F1 10 Tf 10 700 Td (Oak ) Tj (chair) Tj 100 0 Td (1) Tj -100 -12 Td (Tin) Tj 95 0 Td "
                             "(12) Tj ET")),
              "0/0 10-55 Oak chair; 0/1 105-115 1; 0/0 10-55 Tin; 0/1 105-115 12; ");
}
