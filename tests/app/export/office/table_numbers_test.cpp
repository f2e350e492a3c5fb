/*
 * Checks which cells of a PDF page are read as numbers and in which columns they end up. Small
 * helpers write page content as strings, with texts set by their left or right edge, clips and
 * drawn lines. Sheets makes a PDF of such strings, collects the layout of its pages, lets the
 * pages share columns and codes, and prints what it read as one string. The tests are lists of
 * cases that compare this string with an expected one, so a wrong column, a lost text and a
 * misread number all show in the same place.
 */
#include <array>

#include "app/export/office/cell_numbers.h"
#include "samples.h"

using namespace rireriredor::exports;

namespace {

// Cells in rows from y = 700 down; "" leaves one out. Their columns end at these places but for the first, which
// begins.
std::string Table(const std::vector<int>& places, const std::vector<std::vector<std::string>>& rows) {
    std::string content;
    int y = 700;
    for (const std::vector<std::string>& row : rows) {
        for (size_t i = 0; i < row.size(); ++i) {
            // Labels are set by their left edge and amounts by their right one. A row may be
            // shorter than places but not longer, as places[i] is read without a check. An empty
            // text draws nothing, so its column can be known only from the other cells on the page
            // or on its neighbours.
            if (!row[i].empty()) content += i == 0 ? TextAt(places[0], y, row[0]) : TextUpTo(places[i], y, row[i]);
        }
        // Goes down for a row without texts, too. That is how a case gets white between two
        // tables: four empty rows in front of "Taken off" move it to 700 - 4 * 15 = 640, 30 points
        // below the last row above it at 670.
        y -= 15;
    }
    return content;
}

// As a spreadsheet gets it: "|" before each next column, "=" before a number, ";" behind a row and "/" behind a page.
std::string Sheets(const std::vector<std::string>& pages) {
    std::vector<rireriredor::TestPage> all;
    for (const std::string& content : pages) all.push_back({content});
    const OpenedPdf pdf(SamplePdf(all));
    std::vector<PageTextLayout> layouts;
    for (size_t i = 0; i < pages.size(); ++i) {
        layouts.push_back(CollectPageTextItems(pdf.document, static_cast<int32_t>(i) + 1));
    }
    // Pointers are taken after the last push_back. A vector that grows moves its elements, and
    // earlier pointers would dangle.
    std::vector<PageTextLayout*> pointers;
    for (PageTextLayout& layout : layouts) pointers.push_back(&layout);
    // Has to come before the readers and the printing, which both use the layouts. In "a table
    // that goes on without credits" no amount of the second page ends at 360, and its rows still
    // have to come out as Rent|=7703.11||=47600.43, with the empty column known from the first
    // page. Another table on the next page must keep its own columns, as the one behind the
    // timetable does with Cash|=-3807.39|=-3791.97.
    tavro::ShareColumns(pointers);
    std::string result;
    // Stands before the readers, since they are given its address: locals are destroyed in reverse
    // order, so it outlives them.
    const DocumentNumbers document(pdf.document);
    std::vector<NumberReader> readers;
    for (const PageTextLayout& layout : layouts) readers.emplace_back(layout, &document);
    // Needs the readers of all pages, so it stands between the loop that makes them and the first
    // Read. Codes 0998 and 0999 on one page have to keep 1000 and 1001 on the next as texts, while
    // the column beside them still gives =1060. Where the next page has other headings, 1230 at
    // the same place is a number again.
    NumberReader::ShareCodes(readers);
    for (size_t i = 0; i < layouts.size(); ++i) {
        const PageTextLayout& layout = layouts[i];
        const NumberReader& numbers = readers[i];
        for (const PageTextRow& row : layout.rows) {
            int32_t column = 0;
            for (const PageTextCell& cell : row.cells) {
                // Writes a bar for each column passed, also for those without a cell, so cells in
                // the columns 0, 2 and 3 give "Job||Share|Number". A row whose first cell is in
                // column 1 begins with a bar. This counts on cells from left to right: one whose
                // column isn't higher than that of the cell before gets no bar and runs into its
                // text.
                for (; column < cell.column; ++column) result += '|';
                const std::optional<CellNumber> number = numbers.Read(row, cell);
                result += number ? '=' + number->value : base::EncodeUtf8(cell.text);
            }
            result += ';';
        }
        result += '/';
    }
    return result;
}

// Cells that stand no further apart than words, with blanks in them but none between them.
std::string NarrowTable() {
    std::string content;
    int y = 700;
    for (const auto& [name, count, amount, state] : {std::array{"Papier", "11 Stk.", "95.972,00 EUR", "bezahlt"},
                                                     std::array{"Lampe", "56 Stk.", "50.043,67 EUR", "offen"},
                                                     std::array{"Stuhl", "23 Stk.", "85.535,28 EUR", "bezahlt"}}) {
        // The amount ends at 243.9 and the state begins at 248, so 4.1 points of white have to
        // part two cells, while the blanks within "11 Stk." and "95.972,00 EUR" must not.
        content += TextAt(72, y, name) + TextUpTo(179, y, count) + TextUpTo(243.9, y, amount) + TextAt(248, y, state);
        y -= 20;
    }
    return content;
}

// A text that the next cell cuts off.
std::string CutAt(int right, int x, int y, const std::string& text) {
    // The clip goes from x to right and from y - 5 to y + 10: CutAt(130, 72, 700, ...) writes "72
    // 695 58 15 re W n". The text stays whole in the content, and the cases expect all of it in
    // its cell, also where it runs past the clip. q and Q keep the clip away from the texts that
    // follow.
    return "q " + std::to_string(x) + " " + std::to_string(y - 5) + " " + std::to_string(right - x) + " 15 re W n " +
           TextAt(x, y, text) + "Q\n";
}

// As much of a text as is seen between two heights.
std::string InBand(int bottom, int top, int x, int y, const std::string& text) {
    // At 600 points the clip is wide enough that only its height cuts. Letters on the baseline 685
    // reach from the band between 670 and 686 into the one between 686 and 700. So the case draws
    // "Chair" once in each band and expects it a single time, as Chair|=7.
    return "q 0 " + std::to_string(bottom) + " 600 " + std::to_string(top - bottom) + " re W n " + TextAt(x, y, text) +
           "Q\n";
}

// Cells between lines, 15 points high.
std::string Lines(const std::vector<int>& places, int top, int bottom) {
    std::string content;
    // Heights grow upwards in a PDF, so top is the greater number. Only upright lines are drawn; a
    // test that needs closed cells adds the level ones itself.
    for (const int x : places)
        content += std::to_string(x) + " " + std::to_string(top) + " m " + std::to_string(x) + " " +
                   std::to_string(bottom) + " l S\n";
    return content;
}

}  // namespace

TEST(TableNumbers, StandWhereThePageShowsThem) {
    // Some pages write a whole row in one TJ, where a number between two texts moves the next one
    // by thousandths of the font size, to the right if it is negative. At size 10, -4000 adds 40
    // points and -6311 adds 63.11. Such a row is one drawing step, and the cells have to be found
    // by these gaps.
    const struct {
        const char* what;
        // Several pages turn on what a dash means. By itself in a column it stands for nothing and
        // stays a text, but in front of an amount it is a minus. So a "-" that ends at 200, beside
        // "- $ 532.34" from 204 on, gives -|=-532.34, while a "-" at 230 and a 9.50 that ends at
        // 330 give -|=9.50.
        std::string page;
        // Columns count for the whole page, so a row can show empty ones that come from other
        // rows. The note "(1)" has its text at 90, which makes a column 1, and the table above it
        // reads Job||Share|Number. Totals 65 points below an invoice still fall into its columns,
        // as ||Net|=335.50, which is 240.00 + 35.50 + 60.00. The index and the formulas 80 points
        // below their tables don't: their labels go to column 0, with blanks in front for the
        // indent.
        const char* expected;
    } cases[] = {
        {"texts that the next cell cuts off",
         CutAt(130, 72, 700, "Northern Paper Mill") + CutAt(180, 130, 700, "Accounts department") +
             TextAt(180, 700, "N-100") + CutAt(130, 72, 685, "Harbour Lights Hotel") +
             CutAt(180, 130, 685, "Reception desk") + TextAt(180, 685, "H-200"),
         "Northern Paper Mill|Accounts department|N-100;Harbour Lights Hotel|Reception desk|H-200;/"},
        {"a text of which only the letter that is cut off has a clip, in rows that are drawn at once",
         TextAt(72, 700, "Harbour Roo") + "q 72 695 61 15 re W n " + TextAt(129, 700, "m") +
             "Q BT /F 10 Tf 137 700 Td [(12 Quay)-4000(Ulm)] TJ ET\n"
             "BT /F 10 Tf 72 685 Td [(Hotel)-4200(7 Lane)-4690(Bonn)] TJ ET\n",
         "Harbour Room|12 Quay|Ulm;Hotel|7 Lane|Bonn;/"},
        {"currencies behind numbers that are drawn at once",
         TextAt(72, 700, "Tea") + "BT /F 10 Tf 150 700 Td [(49.00 $)-6311(0.00 $)-5755(49.00 $)] TJ ET\n" +
             TextAt(72, 685, "Pen") + "BT /F 10 Tf 150 685 Td [(18.50 $)-6311(3.70 $)-5755(14.80 $)] TJ ET\n",
         "Tea|=49.00|=0.00|=49.00;Pen|=18.50|=3.70|=14.80;/"},
        {"the mark of a footnote behind a currency",
         TextAt(72, 700, "Tea") + "BT /F 10 Tf 150 700 Td (241.23 $) Tj /F 6 Tf 4 Ts (2) Tj ET\n" +
             TextAt(72, 685, "Pen") + TextAt(150, 685, "18.50 $"),
         "Tea|241.23 $\u00B2;Pen|=18.50;/"},
        {"a quantity in front of such a price",
         TextAt(72, 700, "Tea") + "BT /F 10 Tf 150 700 Td [(12)-3000(CHF 4.90)] TJ ET\n" + TextAt(72, 685, "Pen") +
             "BT /F 10 Tf 150 685 Td [(10)-3000(CHF 7.30)] TJ ET\n",
         "Tea|=12|=4.90;Pen|=10|=7.30;/"},
        {"a row that a printer drew in two bands, each of which cuts it off",
         TextAt(72, 700, "Lamp") + TextUpTo(200, 700, "4") + InBand(686, 700, 72, 685, "Chair") +
             InBand(686, 700, 190, 685, "7") + InBand(670, 686, 72, 685, "Chair") + InBand(670, 686, 190, 685, "7") +
             TextAt(72, 670, "Table") + TextUpTo(200, 670, "5"),
         "Lamp|=4;Chair|=7;Table|=5;/"},
        {"a number right in front of the next cell",
         TextUpTo(100, 700, "1") + TextAt(103, 700, "04002300") + TextAt(200, 700, "dark red") +
             TextUpTo(100, 685, "2") + TextAt(103, 685, "04002301") + TextAt(200, 685, "light blue"),
         "=1|04002300|dark red;=2|04002301|light blue;/"},
        {"currencies at the left edge of their cells",
         TextAt(72, 715, "Item") + TextUpTo(200, 715, "Jan") + TextUpTo(280, 715, "Feb") + TextAt(72, 700, "Lamps") +
             TextAt(150, 700, "$         7.50") + TextAt(230, 700, "$         9.50") + TextAt(72, 685, "Chairs") +
             TextAt(150, 685, "$         8.50") + TextAt(230, 685, "$         1.50"),
         "Item|Jan|Feb;Lamps|=7.50|=9.50;Chairs|=8.50|=1.50;/"},
        {"nothing in a row that is drawn at once, some blanks in front of a price",
         "BT /F 10 Tf 72 700 Td (Rent                    -    $ 532.34) Tj ET\n"
         "BT /F 10 Tf 72 685 Td (Fuel              12.00    $  41.10) Tj ET\n",
         "Rent|-|=532.34;Fuel|=12.00|=41.10;/"},
        {"nothing, near to a currency that is drawn by itself",
         TextAt(72, 700, "Rent") + TextUpTo(200, 700, "-") + TextAt(203, 700, "$") + TextUpTo(250, 700, "532.34") +
             TextAt(72, 685, "Fuel") + TextUpTo(200, 685, "12.00") + TextAt(203, 685, "$") +
             TextUpTo(250, 685, "541.10"),
         "Rent|-|$|=532.34;Fuel|=12.00|$|=541.10;/"},
        {"a minus near to a column of nothing",
         TextAt(72, 700, "Rent") + TextUpTo(200, 700, "-") + TextAt(204, 700, "- $ 532.34") + TextAt(72, 685, "Fuel") +
             TextUpTo(200, 685, "$ 12.00") + TextAt(204, 685, "- $ 541.10"),
         "Rent|-|=-532.34;Fuel|=12.00|=-541.10;/"},
        {"a minus there, beside a column of nothing",
         TextAt(72, 700, "Lamps") + TextAt(150, 700, "-         7.50") + TextAt(230, 700, "-") +
             TextUpTo(330, 700, "9.50") + TextAt(72, 685, "Chairs") + TextAt(150, 685, "          8.50") +
             TextAt(230, 685, "-") + TextUpTo(330, 685, "1.50"),
         "Lamps|=-7.50|-|=9.50;Chairs|=8.50|-|=1.50;/"},
        {"a minus there, right behind the number before it",
         TextAt(72, 700, "Lamps") + TextUpTo(200, 700, "54.09 ") + TextAt(201, 700, "-         7.50") +
             TextAt(72, 685, "Chairs") + TextUpTo(200, 685, "18.10 ") + TextAt(201, 685, "          8.50"),
         "Lamps|=54.09|=-7.50;Chairs|=18.10|=8.50;/"},
        {"two numbers that nearly touch, beside a long label",
         TextAt(72, 715, "Licence of a year") + TextUpTo(200, 715, "48") + TextUpTo(248, 715, "60.53") +
             TextAt(72, 700, "Cable and the") + TextAt(72, 688, "repair of the") + TextAt(72, 676, "old one") +
             TextUpTo(200, 676, "9") + TextAt(201, 676, "3,514.67") + TextAt(72, 661, "Paper for") +
             TextAt(72, 649, "the print") + TextAt(72, 637, "of it") + TextUpTo(200, 637, "23") +
             TextUpTo(248, 637, "8.90"),
         "Licence of a year|=48|=60.53;Cable and the;repair of the;old one|=9|=3514.67;Paper for;the print;of "
         "it|=23|=8.90;/"},
        {"headings beside their numbers, above a text",
         TextAt(72, 715, "Product") + TextAt(150, 715, "Sold") + TextAt(72, 700, "Apples") + TextUpTo(220, 700, "5") +
             TextAt(72, 685, "Pears") + TextUpTo(220, 685, "4") + TextAt(72, 670, "Plums") + TextUpTo(220, 670, "15") +
             TextAt(72, 655, "Checked") + TextAt(150, 655, "by Anna"),
         "Product|Sold;Apples|=5;Pears|=4;Plums|=15;Checked|by Anna;/"},
        {"the same between lines, in two tables",
         Lines({70, 148, 222, 300}, 726, 651) + TextAt(72, 715, "House 1") + TextAt(150, 715, "Plan") +
             TextAt(224, 715, "Open") + TextAt(72, 700, "Doors") + TextUpTo(220, 700, "5") + TextUpTo(298, 700, "1") +
             TextAt(72, 685, "House 2") + TextAt(150, 685, "Plan") + TextAt(224, 685, "Open") +
             TextAt(72, 670, "Doors") + TextUpTo(220, 670, "4") + TextUpTo(298, 670, "0"),
         "House 1|Plan|Open;Doors|=5|=1;House 2|Plan|Open;Doors|=4|=0;/"},
        {"headings that stand upright",
         TextAt(72, 700, "Month") + "q 0 1 -1 0 120 700 cm " + TextAt(0, 0, "Documentation") +
             "Q q 0 1 -1 0 150 700 cm " + TextAt(0, 0, "Improvement") + "Q " + TextAt(72, 685, "Jan") +
             TextUpTo(122, 685, "7") + TextUpTo(152, 685, "10") + TextAt(72, 670, "Feb") + TextUpTo(122, 670, "5") +
             TextUpTo(152, 670, "8"),
         "Month|Documentation|Improvement;Jan|=7|=10;Feb|=5|=8;/"},
        {"a watermark across them",
         TextAt(72, 700, "North") + TextUpTo(220, 700, "5") +
             "/Artifact<</Subtype/Watermark/Type/Pagination>>BDC q 0.7 0.7 -0.7 0.7 100 690 cm BT/F 60 Tf(SECRET)Tj ET "
             "Q EMC " +
             TextAt(72, 685, "South") + TextUpTo(220, 685, "4"),
         "North|=5;South|=4;/"},
        {"a total below some white, above a note",
         Table({72, 300, 400}, {{"Job", "Share", "Number"}, {"Office", "48%", "61"}, {"Shop", "52%", "66"}}) +
             TextAt(72, 643, "Total") + TextUpTo(303, 643, "100%") + TextUpTo(403, 643, "127") +
             TextAt(72, 628, "(1)") + TextAt(90, 628, "Eleven students had two jobs in this year, and one had three"),
         "Job||Share|Number;Office||=0.48|=61;Shop||=0.52|=66;Total||=1|=127;(1)|Eleven students had two jobs in this "
         "year, and one had three;/"},
        {"a label of several lines beside its numbers",
         TextAt(72, 700, "Item") + TextAt(247, 700, "5") + TextAt(330, 700, "10") + TextAt(72, 685, "Tea") +
             TextAt(240, 685, "-") + TextUpTo(338, 685, "2.90") + TextAt(72, 670, "Milk") + TextAt(240, 670, "-") +
             TextUpTo(338, 670, "2.70") + TextAt(72, 655, "Juice") + TextAt(72, 640, "of") + TextAt(72, 625, "apples") +
             TextAt(72, 610, "or") + TextUpTo(250, 610, "1,251.47") + TextUpTo(338, 610, "39.07") +
             TextAt(72, 595, "pears") + TextAt(72, 580, "Water") + TextUpTo(250, 580, "2,510.17") +
             TextUpTo(338, 580, "954.94"),
         "Item|=5|=10;Tea|-|=2.90;Milk|-|=2.70;Juice;of;apples;or|=1251.47|=39.07;pears;Water|=2510.17|=954.94;/"},
        {"headings in between, above fewer columns",
         Table({72, 255, 318}, {{"Drinks", "Small", "Large"}, {"Tea", "2.10", "2.90"}, {"Juice", "3.10", "4.20"}}) +
             TextAt(72, 643, "Food") + TextUpTo(325, 643, "Portions") + TextAt(72, 628, "Soup") +
             TextUpTo(321, 628, "5.90"),
         "Drinks|Small|Large;Tea|=2.10|=2.90;Juice|=3.10|=4.20;Food||Portions;Soup||=5.90;/"},
        {"headings of another table below some white",
         Table({72, 207, 261, 315}, {{"Item", "Income", "South", "Costs"},
                                     {"Post", "14", "16.232,50", "58,00"},
                                     {"Food", "3.343,00", "14.269,00", "94,00"}}) +
             TextAt(72, 643, "Day") + TextUpTo(227, 643, "Income") + TextUpTo(280, 643, "Costs") +
             TextUpTo(320, 643, "Rest") + TextAt(72, 628, "Monday") + TextUpTo(227, 628, "40,00") +
             TextUpTo(280, 628, "12,00") + TextUpTo(320, 628, "28,00"),
         "Item|Income|South|Costs;Post|=14|=16232.50|=58.00;Food|=3343.00|=14269.00|=94.00;Day|Income|Costs|Rest;"
         "Monday|=40.00|=12.00|=28.00;/"},
        {"headings of such a table, one of which begins where a column above does",
         Table({72, 180, 220, 300}, {{"Payments", "Hours", "Rate", "Amount"},
                                     {"Nights", "4.00", "27.02", "108.08"},
                                     {"Sundays", "160.00", "25.19", "4,030.40"}}) +
             Table({72, 205, 300}, {{},
                                    {},
                                    {},
                                    {},
                                    {"Taken off", "This month", "This year"},
                                    {"Income tax", "854.01", "7,686.10"},
                                    {"Union", "61.00", "610.01"}}),
         "Payments|Hours|Rate|Amount;Nights|=4.00|=27.02|=108.08;Sundays|=160.00|=25.19|=4030.40;Taken off|This "
         "month|This year;Income tax|=854.01|=7686.10;Union|=61.00|=610.01;/"},
        {"totals far below an invoice",
         Table({72, 250, 330, 420}, {{"Item", "Qty", "Price", "Amount"},
                                     {"Bench", "2", "120.00", "240.00"},
                                     {"Lamp", "1", "35.50", "35.50"},
                                     {"Desk", "1", "60.00", "60.00"}}) +
             TextAt(290, 590, "Net") + TextUpTo(420, 590, "335.50") + TextAt(290, 575, "VAT 10%") +
             TextUpTo(418, 575, "33.55") + TextAt(72, 540, "Thank you"),
         "Item|Qty|Price|Amount;Bench|=2|=120.00|=240.00;Lamp|=1|=35.50|=35.50;Desk|=1|=60.00|=60.00;||Net|=335.50;"
         "||VAT 10%|=33.55;Thank you;/"},
        {"the pages of an index far below a table",
         Table({72, 250, 330, 420},
               {{"Item", "Qty", "Price", "Amount"}, {"Bench", "2", "120", "240"}, {"Lamp", "1", "35", "35"}}) +
             TextAt(290, 590, "Bench") + TextUpTo(420, 590, "5") + TextAt(290, 575, "Lamp") + TextUpTo(420, 575, "12") +
             TextAt(72, 540, "The end"),
         "Item|Qty|Price|Amount;Bench|=2|=120|=240;Lamp|=1|=35|=35;                                        Bench|=5;   "
         "                                     Lamp|=12;The end;/"},
        {"the numbers of formulas far below others",
         Table({72, 250, 330, 420},
               {{"Sum", "Sign", "Of", "Number"}, {"All", "s", "r", "(3.11)"}, {"Rest", "r", "s", "(3.12)"}}) +
             TextAt(290, 590, "r or s") + TextUpTo(420, 590, "(3.13)") + TextAt(72, 540, "The end"),
         "Sum|Sign||Of|Number;All||s|r|(3.11);Rest||r|s|(3.12);                                        r or "
         "s|(3.13);The end;/"},
    };
    // EXPECT_EQ goes on after a failure, so one run names all the cases that break. The braces
    // make a list of one page.
    for (const auto& [what, page, expected] : cases) EXPECT_EQ(Sheets({page}), expected) << what;
}

// What drawn lines hold together is one number, two numbers or a text.
TEST(TableNumbers, AreWholeInTheirCells) {
    const struct {
        // Only what follows "Lamp|" is given here, and ";|" in it begins a new row without a
        // label. "1.250," lacks its decimals and takes the "00" below it, while 12,50 and 14,50
        // are complete and stay two numbers. 12 above 345 could be two numbers or 12345 with a
        // blank between thousands, so it becomes one text, and so does 65 above 585,00. A dash
        // above 5,90 could be a minus or stand for nothing, which gives a text as well.
        const char *first, *second, *expected;
    } cases[] = {
        {"1.250,", "00", "=1250.00"}, {"12,50", "14,50", "=12.50;|=14.50"}, {"12", "14", "=12;|=14"},
        {"12", "345", "12 345"},      {"65", "585,00", "65 585,00"},        {"12,", "14", "12, 14"},
        {"-", "5,90", "- 5,90"},      {"19.08.202", "4", "19.08.202 4"},    {"Net", "585,00", "Net;|=585.00"},
    };
    const auto shown = [](int label, const char* first, const char* second) {
        std::string page = Lines({70, 200, 304}, 726, 640);
        // Level lines close the cells. The one between 708 and 676 is 32 points high and holds two
        // lines of text, at 695 and 683, which is how the page shows that both belong to the Lamp.
        // The other cells are 18 points high with one line each. Tea and Pen below have plain
        // amounts, to show that an unclear cell leaves its neighbours alone.
        for (const int y : {726, 708, 676, 658, 640})
            page += "70 " + std::to_string(y) + " m 304 " + std::to_string(y) + " l S\n";
        page += TextAt(72, 713, "Item") + TextUpTo(300, 713, "Price") + TextAt(72, label, "Lamp") +
                TextUpTo(300, 695, first) + TextUpTo(300, 683, second) + TextAt(72, 663, "Tea") +
                TextUpTo(300, 663, "12,50") + TextAt(72, 645, "Pen") + TextUpTo(300, 645, "7,25");
        return Sheets({page});
    };
    for (const auto& [first, second, expected] : cases)
        EXPECT_EQ(shown(695, first, second), std::string("Item|Price;Lamp|") + expected + ";Tea|=12.50;Pen|=7.25;/")
            << first;
    // The label may also stand beside the second line, at 683, or halfway between the two, at 689.
    // The result has to be the same as with the label at 695.
    for (const int label : {683, 689})
        EXPECT_EQ(shown(label, "65", "585,00"), "Item|Price;Lamp|65 585,00;Tea|=12.50;Pen|=7.25;/") << label;
}

// Rows are broken, too. Nobody can tell whether the next page begins with the rest of a number.
TEST(TableNumbers, StayTextWhereTheyMayGoOnOnTheNextPage) {
    const struct {
        // 133,7 and 1 could be 133,71 broken in two, and a dash could be the sign behind 133,71,
        // just as "600,00-" is a number elsewhere, so both halves stay texts. 133,71 before
        // 1.250,00 is complete, and 133 before 14 makes two numbers, like 12 above 14 between
        // drawn lines. Only the two cells at the break are in doubt: Tea, Tax and Sum are numbers
        // in all four cases.
        const char *last, *first, *expected;
    } cases[] = {
        {"133,7", "1", "Tea|=12.50;Pen|133,7;/|1;Tax|=7.25;Sum|=3.10;/"},
        {"133,71", "-", "Tea|=12.50;Pen|133,71;/|-;Tax|=7.25;Sum|=3.10;/"},
        {"133", "14", "Tea|=12.50;Pen|=133;/|=14;Tax|=7.25;Sum|=3.10;/"},
        {"133,71", "1.250,00", "Tea|=12.50;Pen|=133.71;/|=1250.00;Tax|=7.25;Sum|=3.10;/"},
    };
    for (const auto& [last, first, expected] : cases) {
        // The empty label leaves the cell at the top of the second page alone in its row, at the
        // same right edge as the last one before the break, as the rest of a broken row would
        // stand.
        EXPECT_EQ(Sheets({Table({72, 300}, {{"Tea", "12,50"}, {"Pen", last}}),
                          Table({72, 300}, {{"", first}, {"Tax", "7,25"}, {"Sum", "3,10"}})}),
                  expected)
            << last << first;
    }
}

// Signs come in many forms and end up as a minus in front: "600,00-", "- 6'759.46", "600,00 S",
// "CHF -5.00" and "(97,268.14" with its bracket on the next line. "4,078.72 OD" stays a text,
// because OD can be read in two ways. So do the headings (1) and (2), which would otherwise turn
// into -1 and -2.
TEST(TableNumbers, AddUp) {
    // Pages with the same places can be taken for one table. The list in the first case has its
    // labels at 300 and its amounts up to 440, and the next page is drawn at {300, 440}, so it
    // goes on from that list and not from the four columns above it.
    const std::vector<int> two{72, 300}, three{72, 300, 440}, four{72, 300, 360, 440};
    // The amounts of the footnote case really add up: 12345 - 4500 - 1450 - 320 - 1200 = 4875.
    // With the raised 1 taken for a digit, the first would be 123451, so the mark has to go, like
    // the star of "1,450*". A raised 6 behind 10 is a power instead, and that cell stays a text,
    // since neither 10 nor 106 would be its value.
    const struct {
        const char* what;
        // What else stands in a column decides about a cell. In one with 00123 and 00007, 512 is a
        // code and no number, and 1.9 stays a text between 1.10.2 and 2.0.1. A heading such as 001
        // doesn't count for this: 120 and 7350 below it are numbers, on both pages.
        std::vector<std::string> pages;
        // Two lines become one number where the upper one can't be one by itself: "1,123,65" ends
        // with a group of two digits, and with the "9.79" below it gives =1123659.79. A "-" 12
        // points above 89,766.43 is complete, so the amount must not turn into -89766.43. An
        // amount without a label, such as 345,50 below 12, is a number of its own.
        const char* expected;
    } cases[] = {
        {"a list far below another table, which goes on on the next page",
         {Table(four,
                {{"Item", "Qty", "Price", "Sum"}, {"Bench", "2", "12.00", "24.00"}, {"Lamp", "1", "3.50", "3.50"}}) +
              TextAt(300, 590, "Rent") + TextUpTo(440, 590, "600.10") + TextAt(300, 575, "Post") +
              TextUpTo(440, 575, "44.20"),
          Table({300, 440}, {{"Wages", "50.30"}, {"Tax", "7.25"}, {"Tea", "3.10"}})},
         "Item|Qty|Price|Sum;Bench|=2|=12.00|=24.00;Lamp|=1|=3.50|=3.50;"
         "                                        Rent|=600.10;                                        Post|=44.20;/"
         "Wages|=50.30;Tax|=7.25;Tea|=3.10;/"},
        {"blanks between thousands",
         {Table(two, {{"Papier", "4 835,50"}, {"Lampe", "10 930,16"}, {"Chaise", "9 022,86"}})},
         "Papier|=4835.50;Lampe|=10930.16;Chaise|=9022.86;/"},
        {"per cent behind a blank",
         {Table(two, {{"Milk", "7 %"}, {"Tea", "7.4 %"}, {"Pen", "19 %"}})},
         "Milk|=0.07;Tea|=0.074;Pen|=0.19;/"},
        {"a sign behind",
         {Table(two, {{"Rent", "600,00-"}, {"Wages", "1.250,00+"}, {"Post", "44,00-"}})},
         "Rent|=-600.00;Wages|=1250.00;Post|=-44.00;/"},
        {"a sign apart",
         {Table(three, {{"Rent", "- 6'759.46", "17.25"}, {"Post", "- 99.48", "6.10"}, {"Wages", "1'235.32", "9.99"}})},
         "Rent|=-6759.46|=17.25;Post|=-99.48|=6.10;Wages|=1235.32|=9.99;/"},
        {"debit and credit in letters",
         {Table(two, {{"Rent", "600,00 S"}, {"Wages", "1.250,00 H"}})},
         "Rent|=-600.00;Wages|=1250.00;/"},
        {"an overdrawn balance, or the outer diameter of a pipe",
         {Table(two, {{"Monday", "4,078.72 OD"}, {"Friday", "95.10"}})},
         "Monday|4,078.72 OD;Friday|=95.10;/"},
        {"a currency in letters",
         {Table(two, {{"Lamp", "CHF 12.50"}, {"Desk", "CHF 1'600.00"}, {"Back", "CHF -5.00"}})},
         "Lamp|=12.50;Desk|=1600.00;Back|=-5.00;/"},
        {"groups of the Indian way",
         {Table(two, {{"Car", "2,40,000.00"}, {"Bike", "85,000.00"}})},
         "Car|=240000.00;Bike|=85000.00;/"},
        {"the mark of a footnote, raised or not",
         {TextAt(72, 700, "Revenue") + TextUpTo(330, 700, "12,345") + TextUpTo(333, 703.5, "1", 6) +
          TextAt(72, 685, "Costs") + TextUpTo(330, 685, "4,500") + TextAt(72, 670, "Tax") +
          TextUpTo(334, 670, "1,450*") + TextAt(72, 655, "Interest") + TextUpTo(330, 655, "320") +
          TextAt(72, 640, "Rent") + TextUpTo(330, 640, "1,200") + TextAt(72, 625, "Profit") +
          TextUpTo(330, 625, "4,875")},
         "Revenue|=12345;Costs|=4500;Tax|=1450;Interest|=320;Rent|=1200;Profit|=4875;/"},
        {"a power of ten",
         {TextAt(72, 700, "Cells") + TextUpTo(330, 700, "10") + TextUpTo(333, 703.5, "6", 6)},
         "Cells|10\u2076;/"},
        {"two credits without a heading",
         {Table(four, {{"Invoice", "4,882.73", "", "22,225.30"},
                       {"Salary", "2,802.30", "", "29,573.20"},
                       {"Transfer", "", "66.44", "39,897.32"},
                       {"Rent", "7,703.11", "", "47,600.43"},
                       {"Cash", "", "506.59", "54,902.48"}})},
         "Invoice|=4882.73||=22225.30;Salary|=2802.30||=29573.20;Transfer||=66.44|=39897.32;Rent|=7703.11||=47600.43;"
         "Cash||=506.59|=54902.48;/"},
        {"equal texts that end with a number",
         {Table(two, {{"Telefon 0049 30 1234567", "5,00"},
                      {"Telefon 0049 30 1234567", "6,00"},
                      {"Telefon 0049 30 1234567", "7,00"},
                      {"Post", "8,00"}})},
         "Telefon 0049 30 1234567|=5.00;Telefon 0049 30 1234567|=6.00;Telefon 0049 30 1234567|=7.00;Post|=8.00;/"},
        {"a table that goes on without credits",
         {Table(four, {{"Invoice", "4,882.73", "", "22,225.30"}, {"Transfer", "", "66.44", "39,897.32"}}),
          Table(four, {{"Rent", "7,703.11", "", "47,600.43"}, {"Post", "3.11", "", "47,597.32"}})},
         "Invoice|=4882.73||=22225.30;Transfer||=66.44|=39897.32;/Rent|=7703.11||=47600.43;Post|=3.11||=47597.32;/"},
        {"codes that begin with a zero on the first page alone",
         {Table(three, {{"Adler", "0998", "60"}, {"Berg", "0999", "1230"}}),
          Table(three, {{"Cole", "1000", "45"}, {"Drews", "1001", "1060"}})},
         "Adler|0998|=60;Berg|0999|=1230;/Cole|1000|=45;Drews|1001|=1060;/"},
        {"another table on the next page, whose columns are as wide as those of a list with codes",
         {Table(three, {{"Name", "Code", "Age"}, {"Adler", "0998", "60"}, {"Berg", "0999", "35"}}),
          Table(three, {{"Item", "Sold", "Price"}, {"Tea", "1230", "45"}, {"Lamp", "1060", "60"}})},
         "Name|Code|Age;Adler|0998|=60;Berg|0999|=35;/Item|Sold|Price;Tea|=1230|=45;Lamp|=1060|=60;/"},
        {"amounts below a heading that looks like one",
         {Table(three, {{"Field", "001", "002"}, {"Rent", "120", "884210"}, {"Tax", "7350", "912"}}),
          Table(three, {{"Field", "001", "002"}, {"Post", "450", "8"}, {"Food", "230", "1060"}})},
         "Field|001|002;Rent|=120|=884210;Tax|=7350|=912;/Field|001|002;Post|=450|=8;Food|=230|=1060;/"},
        {"headings on each page, beside their numbers",
         {TextAt(72, 715, "Item") + TextUpTo(290, 715, "Qty") + TextUpTo(440, 715, "Amount") +
              Table(three, {{"Paper", "5", "7,354.50"}, {"Toner", "2", "939.75"}, {"Lamp", "1", "432.90"}}),
          TextAt(72, 715, "Article") + TextUpTo(290, 715, "No.") + TextUpTo(440, 715, "Sum") +
              Table(three, {{"Post", "7", "1,354.50"}, {"Cable", "3", "139.75"}, {"Total", "", "1,494.25"}})},
         "Item|Qty|Amount;Paper|=5|=7354.50;Toner|=2|=939.75;Lamp|=1|=432.90;/"
         "Article|No.|Sum;Post|=7|=1354.50;Cable|=3|=139.75;Total||=1494.25;/"},
        {"columns as near as words",
         {NarrowTable()},
         "Papier|11 Stk.|=95972.00|bezahlt;Lampe|56 Stk.|=50043.67|offen;Stuhl|23 Stk.|=85535.28|bezahlt;/"},
        {"a minus alone, which stands for nothing",
         {TextAt(72, 700, "Delivery of a") + TextUpTo(200, 700, "-") + TextAt(72, 688, "desk lamp") +
          TextUpTo(200, 688, "89,766.43") + TextAt(72, 670, "Chair") + TextUpTo(200, 670, "85,140.05")},
         "Delivery of a|-;desk lamp|=89766.43;Chair|=85140.05;/"},
        {"a number that can't be one by itself, above the rest of it",
         {Table(two, {{"Lamps", "1,080.76"}, {"Benches", "351.65"}}) + TextAt(72, 655, "Boats") +
          TextUpTo(300, 655, "1,123,65") + TextUpTo(300, 643, "9.79") + TextAt(72, 625, "Rent") +
          TextUpTo(300, 625, "(97,268.14") + TextUpTo(300, 613, ")")},
         "Lamps|=1080.76;Benches|=351.65;Boats|=1123659.79;Rent|=-97268.14;/"},
        {"sums of rows that have no label",
         {Table(two, {{"Lamps", "12"}, {"", "345,50"}, {"Boats", "1.345,50"}, {"", "7,25"}})},
         "Lamps|=12;|=345.50;Boats|=1345.50;|=7.25;/"},
        {"dashes that stand for nothing",
         {Table(two, {{"Rent", "-"},
                      {"Food", "85,140.05"},
                      {"Post", "-"},
                      {"Wages", "64,408.22"},
                      {"Tax", "-"},
                      {"", "7.00"}})},
         "Rent|-;Food|=85140.05;Post|-;Wages|=64408.22;Tax|-;|=7.00;/"},
        {"another table on the next page, some of whose columns end where these do",
         {Table({72, 150, 190, 230, 270, 310, 350, 390, 430},
                {{"Airport", "05:00", "05:49", "06:36", "07:22", "08:08", "08:57", "09:43", "10:29"},
                 {"Museum", "05:09", "05:56", "06:42", "07:29", "08:18", "09:04", "09:51", "10:37"},
                 {"Opera", "05:24", "06:09", "06:57", "07:42", "08:32", "09:17", "10:05", "10:50"}}),
          Table({72, 347, 404}, {{"Balance", "", "15.42"},
                                 {"Cash", "-3,807.39", "-3,791.97"},
                                 {"Rent", "-874.59", "-4,666.56"},
                                 {"Card", "-64.55", "-4,731.11"}})},
         "Airport|05:00|05:49|06:36|07:22|08:08|08:57|09:43|10:29;Museum|05:09|05:56|06:42|07:29|08:18|09:04|09:51|10:"
         "37;"
         "Opera|05:24|06:09|06:57|07:42|08:32|09:17|10:05|10:50;/"
         "Balance||=15.42;Cash|=-3807.39|=-3791.97;Rent|=-874.59|=-4666.56;Card|=-64.55|=-4731.11;/"},
        {"days and counted columns as headings",
         {Table(three, {{"Day", "05", "12"}, {"Hours", "7", "8"}}),
          Table(three, {{"Line", "(1)", "(2)"}, {"Rent", "7.50", "3"}, {"Post", "9.50", "4"}})},
         "Day|05|=12;Hours|=7|=8;/Line|(1)|(2);Rent|=7.50|=3;Post|=9.50|=4;/"},
        {"days below months",
         {Table({72, 200, 250, 300, 350},
                {{"Month", "May", "", "Jun", ""}, {"Day", "05", "12", "02", "09"}, {"Hours", "7", "", "", "8"}})},
         "Month|May||Jun;Day|05|=12|02|09;Hours|=7|||=8;/"},
        {"a mean beside a sum, no further apart than words",
         {Table({72, 200, 235}, {{"Sum", "3400", "3966.6"}, {"All", "3400", "3966.6"}})},
         "Sum|=3400|=3966.6;All|=3400|=3966.6;/"},
        {"what only looks like a number",
         {Table(three,
                {{"00123", "1.10.2", "030 1234567"}, {"00007", "1.9", "555 123456"}, {"512", "2.0.1", "0171 99"}})},
         "00123|1.10.2|030 1234567;00007|1.9|555 123456;512|2.0.1|0171 99;/"},
    };
    for (const auto& [what, pages, expected] : cases) EXPECT_EQ(Sheets(pages), expected) << what;
}
