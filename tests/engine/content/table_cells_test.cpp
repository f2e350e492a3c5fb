#include "engine/content/reading/table_cells.h"

#include <set>

#include "engine/content/reading/text_objects.h"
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

// Cells are drawn one by one, and so is a word in another font. That one goes on behind a blank.
TEST(TextObjects, AWordInAnotherFontIsNoCell) {
    std::string content = "BT /F1 10 Tf 14 TL 50 700 Td ";
    for (int i = 0; i < 8; ++i) content += "(A line of a text that says little.) Tj T* ";
    content += "ET BT /F1 10 Tf 50 500 Td (Click on ) Tj ET BT /F1 10 Tf 96 500 Td (Export) Tj ET";
    const TextPage page(content);
    const TextFlow flow = JoinTextRuns(*page.text, ReadableRuns(*page.text));
    const TextObjects objects(*page.text, flow);
    const auto last = static_cast<int32_t>(page.text->runs.size()) - 1;
    EXPECT_NE(objects.CellOf(0), 0);
    EXPECT_EQ(objects.CellOf(last), objects.CellOf(last - 1));
}

// The lines of a dictionary: each word that is explained has another font, and its place in the line.
TEST(TextObjects, EntriesOfADictionaryAreNoCells) {
    std::string content = "BT /F1 10 Tf 14 TL 50 400 Td ";
    for (int i = 0; i < 25; ++i) content += "(A line that explains the last one) Tj T* ";
    content += "ET ";
    for (int i = 0; i < 20; ++i) {
        const std::string y = " " + std::to_string(750 - 14 * i) + " Td ",
                          entry(static_cast<size_t>(3 + 5 * i % 7), 'a');
        content += "BT /F1 10 Tf 50" + y + "(" + entry + ") Tj ET BT /F1 10 Tf " +
                   std::to_string(55 + 5 * entry.size()) + y + "(that tells little) Tj ET BT /F1 10 Tf 300" + y +
                   "(A line of the other column) Tj ET ";
    }
    const TextPage page(content);
    const TextFlow flow = JoinTextRuns(*page.text, ReadableRuns(*page.text));
    EXPECT_EQ(TextObjects(*page.text, flow).CellOf(0), 0);
}

// A text of many lines on another page may have made the rows high.
TEST(TextObjects, AreCellsAlsoInHighRows) {
    std::string content;
    for (int y = 700; y > 400; y -= 55) {
        const std::string row = " " + std::to_string(y) + " Td ";
        content +=
            "BT /F1 10 Tf 50" + row + "(" + std::to_string(9 * y) + ") Tj ET BT /F1 10 Tf 72" + row + "(x) Tj ET ";
    }
    const TextPage page(content);
    const TextFlow flow = JoinTextRuns(*page.text, ReadableRuns(*page.text));
    EXPECT_NE(TextObjects(*page.text, flow).CellOf(0), 0);
}

// Office programs draw a sign by itself, and cut it off elsewhere than its number.
TEST(TextObjects, SignsAreInTheCellOfTheirNumber) {
    for (const std::string sign : {"-", "\\226"}) {
        std::string content;
        for (int y = 700; y > 640; y -= 14) {
            const std::string row = " " + std::to_string(y) + " Td ";
            content += "BT /F1 10 Tf 50" + row + "(2.50) Tj ET q 0 0 300 800 re W n BT /F1 10 Tf 95" + row + "(" +
                       sign + ") Tj ET Q q 90 0 60 800 re W n BT /F1 10 Tf 100" + row + "(0.83) Tj ET Q ";
        }
        const TextPage page(content);
        const TextFlow flow = JoinTextRuns(*page.text, ReadableRuns(*page.text));
        const TextObjects objects(*page.text, flow);
        EXPECT_NE(objects.CellOf(0), 0);
        EXPECT_NE(objects.CellOf(1), objects.CellOf(0));
        EXPECT_EQ(objects.CellOf(2), objects.CellOf(1)) << sign;
    }
}

// Whether all that a page shows behind "above" is in one cell.
TEST(TextObjects, WhatIsDrawnInPartsIsOneCell) {
    const struct {
        const char *what, *content;
        bool isOne;
    } cases[] = {
        {"a sign that the font lacks, drawn last", "BT /F1 10 Tf 50 600 Td (-) Tj 10 0 Td (5) Tj -5 0 Td (\\200) Tj ET",
         true},
        {"the last letter of a text that fills its cell",
         "BT /F1 10 Tf 50 600 Td (1485) Tj ET q 48 590 30 20 re W n BT /F1 10 Tf 70 600 Td (5) Tj ET Q", true},
        {"a text behind the cell that is full",
         "q 48 590 22 20 re W n BT /F1 10 Tf 50 600 Td (1485) Tj ET Q q 48 590 60 20 re W n BT /F1 10 Tf 70 600 Td "
         "(5) Tj ET Q",
         false},
    };
    for (const auto& [what, content, isOne] : cases) {
        std::string above = "BT /F1 10 Tf 14 TL 50 700 Td ";
        for (int i = 0; i < 4; ++i) above += "(Some words above) Tj T* ";
        const TextPage page(above + "ET " + content);
        const TextObjects objects(*page.text, JoinTextRuns(*page.text, ReadableRuns(*page.text)));
        std::set<int32_t> found;
        for (size_t i = 4; i < page.text->runs.size(); ++i) found.insert(objects.CellOf(static_cast<int32_t>(i)));
        EXPECT_FALSE(found.contains(0)) << what;
        EXPECT_EQ(found.size() == 1, isOne) << what;
    }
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
