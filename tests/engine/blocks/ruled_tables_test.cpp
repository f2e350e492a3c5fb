/*
 * Draws small pages as PDF content, has them turned into document blocks and compares the tables
 * that come out with what is expected. A page is a string put together from Rule, Frame and
 * ShownLines; what comes later in it is painted later, and a colour holds until the next one is
 * set. Points are counted from the lower left, so a higher y is further up. Described gives the
 * result as text, with cells between bars and inner tables in braces, while RowsOf and
 * UnderlinedIn show lines, heights and looks that this text leaves out. Letters are 0.6 of their
 * size wide, which tells where a text ends.
 */
#include <numeric>

#include "small_documents.h"

namespace tavro {
namespace {

// The upper and lower lines end at x + width, where the right one starts. This one is therefore
// 0.5 higher than the left one; without that the upper right corner would have a notch.
std::string Frame(double x, double y, double width, double height) {
    return Rule(x, y, width, 0.5) + Rule(x, y + height, width, 0.5) + Rule(x, y, 0.5, height) +
           Rule(x + width, y, 0.5, height + 0.5);
}

// The height of each row, and for each of its cells the sides that have lines and where its text stands.
std::string RowsOf(const TableBlock& table) {
    // "20 ab<>m ab<>m" is a row 20 points high with two cells that are closed on all sides and
    // have their texts in the middle. Tables inside a cell are written by this same function, so
    // they may be nested.
    std::string found;
    for (const TableRowBlock& row : table.rows) {
        found += std::to_string(std::lround(row.height));
        for (const TableCellBlock& cell : row.cells) {
            const TableCellBlock::Lines& lines = cell.lines;
            found += ' ';
            if (lines.above) found += 'a';
            if (lines.below) found += 'b';
            if (lines.before) found += '<';
            if (lines.behind) found += '>';
            // The value of place is the index of its letter, so its enumerators have to keep the
            // order of these three.
            found += "tmb"[static_cast<size_t>(cell.place)];
            for (const InnerTable& inner : cell.tables) found += "{\n" + RowsOf(*inner.block) + '}';
        }
        found += '\n';
    }
    return found;
}
// The page must begin with its table: if the first block is something else, std::get throws and
// the test fails.
std::string RowsOf(const std::string& page) {
    const DocumentBlocks document = BlocksOf({page});
    return RowsOf(std::get<TableBlock>(document.sections.at(0).blocks.at(0)));
}

// The pieces are put together with nothing between them, and tables inside cells are not searched.
std::string UnderlinedIn(const TableBlock& table) {
    std::string found;
    for (const TableRowBlock& row : table.rows) {
        for (const TableCellBlock& cell : row.cells) {
            for (const ParagraphBlock& paragraph : cell.paragraphs) {
                for (const BlockPiece& piece : paragraph.pieces)
                    if (piece.look.isUnderlined) found += base::EncodeUtf8(piece.text);
            }
        }
    }
    return found;
}

}  // namespace

TEST(Blocks, LinesThatCrossOnATitlePageAreNoTable) {
    // The lines do cross, at x = 90 and y = 600, but both texts begin to the right of the upright
    // one, so it parts nothing and the page must stay two paragraphs.
    const std::string cross = Rule(72, 600, 360, 1) + Rule(90, 100, 1, 540);
    const Line title{100, 606, "Harbours"}, name{300, 200, "by a resident"};
    EXPECT_EQ(Described({ShownLines({title, name}) + cross}), "Harbours\nby a resident\n");
    // For and against
    const std::string arguments = ShownLines({{100, 606, "For"}, {300, 606, "Against"}, {100, 580, "It is near."}});
    // Here the upright line at 250 stands between two texts on one baseline, at 100 and at 300,
    // and the same kind of cross is a table.
    const std::string table = Described({arguments + Rule(72, 600, 360, 1) + Rule(250, 500, 1, 120)});
    EXPECT_TRUE(table.starts_with("|For|Against|\n")) << table;
}

// On many invoices only upright lines part the cells.
TEST(Blocks, RowsMayHaveNoLineBetweenThem) {
    std::vector<Line> lines;
    for (int i = 0; i < 4; ++i) {
        const double y = 640 - 14 * i;
        lines.insert(lines.end(), {{80, y, std::to_string(i + 1)}, {340, y, std::to_string(i + 3) + ".50"}});
        lines.push_back({140, y, "thing " + std::string(1, static_cast<char>('a' + i))});
    }
    // The level lines close the grid at 590 and 654, and nothing is drawn between them. The four
    // rows have to be told by the baselines 640, 626, 612 and 598, the columns by the uprights at
    // 130 and 330.
    std::string rules = Rule(72, 590, 320, 0.5) + Rule(72, 654, 320, 0.5);
    for (const double x : {72, 130, 330, 392}) rules += Rule(x, 590, 0.5, 64);
    EXPECT_EQ(Described({ShownLines(lines) + rules}),
              "|1|thing a|3.50|\n|2|thing b|4.50|\n|3|thing c|5.50|\n|4|thing d|6.50|\n");
    // Nor texts in all cells, as on payslips.
    lines = {{80, 640, "Pay"},    {140, 640, "160"},     {240, 640, "Tax"},    {340, 640, "412.30"},
             {80, 626, "Gifts"},  {240, 626, "Pension"}, {340, 626, "288.11"}, {240, 612, "Union"},
             {340, 612, "12.00"}, {80, 598, "All"},      {140, 598, "160"},    {340, 598, "712.41"}};
    // One more upright at 230 makes four columns. Missing texts must come out as empty cells: at
    // 612 there is none in the first two columns, hence the three bars before "Union".
    EXPECT_EQ(Described({ShownLines(lines) + rules + Rule(230, 590, 0.5, 64)}),
              "|Pay|160|Tax|412.30|\n|Gifts||Pension|288.11|\n|||Union|12.00|\n|All|160||712.41|\n");
    // Two rows are told by numbers that would have had room on one line, and not by one that had none. Nor are an
    // address, a day with its time and a number with another one in brackets rows.
    for (const auto& [width, name, below, number, expected] :
         {std::tuple{70, "Net", "pay", "500.5", "|Net|1250|\n|pay|500.5|\n"},
          {40, "Net", "pay", "500.5", "|Net pay|1250 500.5|\n"},
          {70, "3 Elm", "Bath", "500.5", "|3 Elm Bath|1250500.5|\n"},
          {70, "Net", "pay", "12:50", "|Net pay|125012:50|\n"},
          {70, "Net", "pay", "(500)", "|Net pay|1250(500)|\n"}}) {
        // The second column ends at 130 + width. "1250 500.5" would take 10 letters of 6 points,
        // from 134 to 194. That fits a column ending at 200, so the break between the numbers
        // means two rows; in one ending at 170 it does not fit, and the break may be a mere wrap.
        std::string two = Rule(72, 620, 58 + width, 0.5) + Rule(72, 654, 58 + width, 0.5);
        for (const int x : {72, 130, 130 + width}) two += Rule(x, 620, 0.5, 34);
        lines = {{80, 640, name}, {134, 640, "1250"}, {80, 626, below}, {134, 626, number}};
        // Paragraphs of a cell are described without a space between them. So "1250500.5" stands
        // for two paragraphs in one cell, and "1250 500.5" for one paragraph of two lines.
        EXPECT_EQ(Described({ShownLines(lines) + two}), expected);
    }
    // A text may have a second line, beside which its numbers may stand, and a group its name.
    for (const double lower : {0, 7}) {
        // With lower at 7, the number and the price of the lamp stand at 605, halfway between the
        // two lines of its text at 612 and 598, and must still join that row. The word at 626 is
        // the name of a group: it gets a row with empty cells and does not run into the text below
        // it.
        lines = {{80, 640, "No."},
                 {140, 640, "Thing"},
                 {340, 640, "Price"},
                 {140, 626, "Lamps"},
                 {80, 612 - lower, "1"},
                 {140, 612, "Lamp that stands in the wind"},
                 {140, 598, "and the water"},
                 {340, 612 - lower, "4.50"},
                 {80, 584, "2"},
                 {140, 584, "Rope"},
                 {340, 584, "9.25"},
                 {80, 570, "3"},
                 {140, 570, "Bell"},
                 {340, 570, "7.00"}};
        std::string high = Rule(72, 560, 320, 0.5) + Rule(72, 654, 320, 0.5);
        for (const double x : {72, 130, 330, 392}) high += Rule(x, 560, 0.5, 94);
        EXPECT_EQ(Described({ShownLines(lines) + high}),
                  "|No.|Thing|Price|\n||Lamps||\n|1|Lamp that stands in the wind and the water|4.50|\n|2|Rope|9.25|\n"
                  "|3|Bell|7.00|\n");
    }
}

TEST(Blocks, CellsHaveTheirHeightsAndLines) {
    const std::string words =
        ShownLines({{80, 646, "Name"}, {200, 646, "Harbour"}, {80, 611, "Place"}, {80, 523, "Low"}});
    // The second row is open at its end, and no line parts the third one.
    std::string rules = Rule(72, 660, 300, 0.5) + Rule(72, 640, 300, 0.5) + Rule(72, 590, 300, 0.5);
    rules += Rule(72, 520, 300, 0.5) + Rule(72, 520, 0.5, 140) + Rule(190, 590, 0.5, 70) + Rule(372, 640, 0.5, 20);
    // The heights are the distances of the level lines: 660 - 640 = 20, 640 - 590 = 50 and 590 -
    // 520 = 70. A cell without text counts as one with its text at the top, as the second cell of
    // the second row shows.
    EXPECT_EQ(RowsOf(words + rules), "20 ab<>m ab<>m\n50 ab<>m ab<t\n70 ab<b\n");
}

// Of the lines between the boxes of a chart each runs along a part of the room between these.
TEST(Blocks, LinesBetweenBoxesStayWhereTheyAre) {
    std::string chart = ShownLines({{190, 646, "Head"}, {80, 586, "Ships"}, {300, 586, "Money"}});
    // The boxes span 182 to 282 above, and 72 to 172 and 292 to 392 below. The lines between them
    // meet their sides at 232, 122 and 342, which adds column edges in the middle of the boxes;
    // these must stay single cells all the same.
    chart += Frame(182, 640, 100, 20) + Frame(72, 580, 100, 20) + Frame(292, 580, 100, 20);
    chart += Rule(232, 620, 0.5, 20) + Rule(122, 620, 220, 0.5) + Rule(122, 600, 0.5, 20) + Rule(342, 600, 0.5, 20);
    // In the second row, from 640 to 620, the cross line lies below the cells from 122 to 342 and
    // the short upright at 232 parts the middle two: bt, ab>t, ab<t, bt, with a cell without lines
    // at either end. A line made longer than it was drawn would add letters here.
    EXPECT_EQ(RowsOf(chart),
              "20 t >t ab<>t <t t\n20 t bt ab>t ab<t bt t\n20 b>t ab<t at ab>t b<t\n20 ab<>t <>t ab<>t\n");
}

// As where a frame in one cell touches them.
TEST(Blocks, LinesCloseToEachOtherPartTheSameRows) {
    // The second line lies 3.5 points above the first and ends at 172, so it covers the first
    // column alone. Taken as a border of its own, it would add a narrow row; the two have to count
    // as one.
    std::string rules = Rule(72, 620, 300, 0.5) + Rule(72, 623.5, 100, 0.5);
    for (const double y : {600, 660}) rules += Rule(72, y, 300, 0.5);
    for (const double x : {72, 172, 372}) rules += Rule(x, 600, 0.5, 60);
    EXPECT_EQ(
        Described({ShownLines({{80, 640, "Lamp"}, {180, 640, "new"}, {80, 606, "Quay"}, {180, 606, "old"}}) + rules}),
        "|Lamp|new|\n|Quay|old|\n");
}

// In every other row each cell has one.
TEST(Blocks, BackgroundsTellTheRowsOfATable) {
    const std::vector<Line> lines{{74, 640, "Lamps /"},  {160, 640, "The quay has nine of them, and the"},
                                  {74, 628, "lights"},   {160, 628, "bridge two."},
                                  {74, 616, "Benches"},  {160, 616, "They stand where the old trees were."},
                                  {74, 604, "Bins /"},   {160, 604, "Each of the streets has some of its"},
                                  {74, 592, "baskets"},  {160, 592, "own."},
                                  {74, 580, "Fountain"}, {160, 580, "It has been dry since the last summer."}};
    std::string grounds = "0.9 g\n";
    // The baselines are 12 points apart throughout, so their distance says nothing about rows. The
    // grounds do: they cover 625 to 649 and 589 to 613, two lines of text each, and the line
    // between them and the one below them are rows without a ground.
    for (const auto& [y, height] : {std::pair(625, 24), {589, 24}})
        grounds += Rule(72, y, 86, height) + Rule(158, y, 240, height);
    // The fill colour goes back to black before the text, or the letters would be grey as well.
    // The grounds have to come first, as they would cover letters painted before them.
    const DocumentBlocks document = BlocksOf({grounds + "0 g\n" + ShownLines(lines)});
    const DocumentBlock& table = document.sections.at(0).blocks.at(0);
    EXPECT_EQ(Describe(table),
              "|Lamps / lights|The quay has nine of them, and the bridge two.|\n"
              "|Benches|They stand where the old trees were.|\n"
              "|Bins / baskets|Each of the streets has some of its own.|\n"
              "|Fountain|It has been dry since the last summer.|\n");
    // 0.9 of 255 is 229.5, rounded to 230, which is E6 in each channel. A cell with nothing
    // painted behind it has -1.
    EXPECT_EQ(std::get<TableBlock>(table).rows.at(0).cells.at(1).color, 0xE6E6E6);
    EXPECT_EQ(std::get<TableBlock>(table).rows.at(1).cells.at(1).color, -1);
}

// One may reach up to the row before, which has none.
TEST(Blocks, ABackgroundOfOneRowLeavesTheOneAboveItAlone) {
    const std::vector<Line> lines{{74, 640, "Lamps"},  {200, 640, "12"},    {270, 640, "24.50"}, {74, 620, "Ropes"},
                                  {200, 620, "7"},     {270, 620, "31.00"}, {74, 600, "Bins"},   {200, 600, "3"},
                                  {270, 600, "99.20"}, {74, 580, "All"},    {200, 580, "22"},    {270, 580, "154.70"}};
    // The ground belongs to the row at 580 but reaches from 575 to 601, 1 point above the baseline
    // at 600. Going by overlap alone would draw that row into the coloured one.
    const std::string grounds = "0.9 g\n" + Rule(72, 575, 120, 26) + Rule(192, 575, 120, 26) + "0 g\n";
    EXPECT_EQ(Described({grounds + ShownLines(lines)}),
              "|Lamps|12|24.50|\n|Ropes|7|31.00|\n|Bins|3|99.20|\n|All|22|154.70|\n");
}

// Word processors have no frames side by side but these.
TEST(Blocks, FramesSideBySideAreCells) {
    const std::vector<Line> lines{{80, 640, "Bill to"},
                                  {80, 626, "Clara Wood"},
                                  {280, 640, "Send to"},
                                  {280, 626, "The inn"},
                                  {280, 612, "Rear door"}};
    const std::string frames = Frame(72, 600, 160, 60) + Frame(272, 600, 160, 60);
    const DocumentBlocks document = BlocksOf({frames + ShownLines(lines)});
    // The first frame ends at 232 and the second begins at 272. The 40 points between them become
    // an empty cell, seen here as two bars, which is why cell 1 has no lines above or below in the
    // checks that follow.
    EXPECT_EQ(Describe(document.sections.at(0).blocks.at(0)), "|Bill toClara Wood||Send toThe innRear door|\n");
    const auto& cells = std::get<TableBlock>(document.sections[0].blocks[0]).rows.at(0).cells;
    EXPECT_EQ(cells.at(0).paragraphs.size(), 2u);
    EXPECT_TRUE(cells[0].lines.behind && cells[0].lines.below);
    EXPECT_FALSE(cells.at(1).lines.above || cells[1].lines.below);

    // Keys stand in a sentence.
    const std::vector<Line> keys{{72, 640, "Press"},
                                 {120, 640, "Ctrl"},
                                 {156, 640, "and"},
                                 {188, 640, "Home"},
                                 {220, 640, "to go to the first line of the text."}};
    // These frames are 30 by 14 points and stand around single words on the baseline of a
    // sentence; "Ctrl" runs from 120 to 144 inside 117 to 147. A bar in the description would mean
    // that they had become cells.
    EXPECT_EQ(Described({Frame(117, 636, 30, 14) + Frame(185, 636, 30, 14) + ShownLines(keys)}).find('|'),
              std::string::npos);
}

// The last line stands at 30, near the lower edge of the page and 136 points below the line before
// it, as the foot of a page would. The frame from 20 to 200 takes in all three lines, so it
// belongs to the text. Nor does a single frame around plain lines make a table.
TEST(Blocks, TheLastLineInAFrameIsNoFoot) {
    const std::vector<Line> ticket{
        {80, 180, "Harbour museum"}, {80, 166, "Day ticket"}, {80, 30, "Keep it until you leave."}};
    EXPECT_EQ(Described({Frame(72, 20, 300, 180) + ShownLines(ticket)}),
              "Harbour museum\nDay ticket\nKeep it until you leave.\n");
}

// One that has no lines itself
TEST(Blocks, AFrameAroundATableIsItsOwn) {
    const std::vector<Line> lines{{280, 640, "Goods"},    {376, 640, "7,346.00"}, {280, 624, "Tax"},
                                  {376, 624, "1,395.74"}, {280, 608, "All"},      {376, 608, "8,741.74"}};
    const DocumentBlocks document = BlocksOf({Frame(270, 596, 170, 62) + ShownLines(lines)});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    ASSERT_EQ(table.rows.size(), 3u);
    // The columns have to fill the frame, 170 points, and not just the room of the texts. The sum
    // starts with 0.0 because std::accumulate adds in the type of this value, and 0 would cut off
    // fractions.
    EXPECT_NEAR(std::accumulate(table.widths.begin(), table.widths.end(), 0.0), 170, 1);
    const TableCellBlock &first = table.rows[0].cells.at(0), &last = table.rows[2].cells.at(1);
    // Two opposite corners are enough to see the four sides of the frame: the first cell has those
    // above and before it, the last one those below and behind it. Nothing is drawn inside, so
    // their inner sides must have no lines.
    EXPECT_TRUE(first.lines.above && first.lines.before && last.lines.below && last.lines.behind);
    EXPECT_FALSE(first.lines.below || last.lines.before);
}

// As on a leaflet that is folded between them
TEST(Blocks, TextsSideBySideKeepTheGapBetweenThem) {
    const char* const texts[][4] = {
        {"Garden", "The garden behind the", "station is open to all", "who like to dig."},
        {"Spring", "Learn how to prune the", "trees and how to keep", "bees in a town."},
        {"Join us", "A year costs as much as", "two books, and half of", "that for students."}};
    std::vector<Line> lines;
    // Headings stand at 640 and the texts begin at 640 - 12 - 12 = 616. This double step sets them
    // apart, so the texts are looked for in row 1.
    for (int i = 0; i < 3; ++i) {
        for (int k = 0; k < 4; ++k)
            lines.push_back({30.0 + 160 * i, 640.0 - 12 * k - (k > 0 ? 12 : 0), texts[i][k], 7});
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    const auto& row = std::get<TableBlock>(document.sections.at(0).blocks.at(0)).rows.at(1);
    EXPECT_EQ(TextOf(row.cells.at(0).paragraphs.at(0)),
              "The garden behind the station is open to all who like to dig.");
    // At size 7 a letter is 4.2 points wide, so the longest line, with 22 letters, takes 92.4 of
    // the 160 points from one column to the next. About 67 remain, and the paragraph has to keep
    // room at its end, or its lines would run on into the gap.
    EXPECT_GT(row.cells[0].paragraphs[0].end, 30);
}

// As that of a bill, whose headings are hardly wider than the prices below them.
TEST(Blocks, AGroundBehindAWholeRowIsThatOfItsCells) {
    // At size 10.5 the heading at 215 takes 5 * 6.3 = 31.5 points, and the prices at 216.5 take
    // 30. Both end at 246.5 while their beginnings differ by 1.5, so the column is one whose texts
    // end at one place.
    const std::vector<Line> lines{{74, 640, "Goods"}, {215, 640, "Prize", 10.5}, {300, 640, "All"},
                                  {74, 620, "Lamps"}, {216.5, 620, "12.50"},     {288, 620, "25.00"},
                                  {74, 600, "Ropes"}, {216.5, 600, "31.00"},     {288, 600, "31.00"},
                                  {74, 580, "Bins"},  {216.5, 580, "99.20"},     {288, 580, "99.20"}};
    // The ground is a single rectangle from 72 to 322 with no edge at the columns, and yet each of
    // the three cells has to get its colour.
    const DocumentBlocks document = BlocksOf({"0.9 g\n" + Rule(72, 634, 250, 18) + "0 g\n" + ShownLines(lines)});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    ASSERT_EQ(table.rows.size(), 4u);
    for (const TableCellBlock& cell : table.rows[0].cells) EXPECT_EQ(cell.color, 0xE6E6E6);
    for (const TableCellBlock& cell : table.rows[1].cells) EXPECT_EQ(cell.color, -1);
    for (const TableRowBlock& row : table.rows)
        EXPECT_EQ(row.cells.at(1).paragraphs.at(0).align, ParagraphBlock::Align::End);
}

// A bar in its middle is none, but some programs paint a cell in strips.
TEST(Blocks, AColourOfACellFillsMostOfIt) {
    std::vector<Line> lines;
    for (int i = 0; i < 7; ++i) lines.push_back({76, 640.0 - 14 * i, "lamps of the harbour"});
    const std::string frame = Frame(72, 550, 320, 102) + Rule(300, 550, 0.5, 102);
    lines.push_back({310, 640, "open"});
    for (const int strips : {1, 5}) {
        std::string drawn = "0.9 g\n";
        // The strips lie around the one at 594, with strips / 2 as whole division: one covers 594
        // to 608, five cover 566 to 636. Of a cell of 228 by 102 points that is about 12 and 60
        // percent, and the larger share alone may colour it.
        for (int i = 0; i < strips; ++i) drawn += Rule(74, 594 - 14 * (i - strips / 2), 200, 14);
        const DocumentBlocks document = BlocksOf({drawn + "0 g\n" + frame + ShownLines(lines)});
        const auto* table = std::get_if<TableBlock>(&document.sections.at(0).blocks.at(0));
        // get_if gives null for a block that is no table, and the assertion leaves the test before
        // the pointer is used.
        ASSERT_TRUE(table);
        EXPECT_EQ(table->rows.at(0).cells.at(0).color, strips > 1 ? 0xE6E6E6 : -1);
    }
}

// As browsers draw the first and the last cell of a row
TEST(Blocks, ACellWithRoundCornersIsOne) {
    const std::vector<Line> lines{{80, 640, "Goods"}, {215, 640, "Prize"}, {300, 640, "All"},
                                  {80, 620, "Lamps"}, {215, 620, "12.50"}, {288, 620, "25.00"},
                                  {80, 600, "Ropes"}, {215, 600, "31.00"}, {288, 600, "31.00"}};
    // The outer cells are paths with curves at their outer corners, from 72 to 200 and from 280 to
    // 330, and the middle one is a plain rectangle. They have the edges 634 and 652 in common and
    // so form the ground of one row.
    const DocumentBlocks document =
        BlocksOf({"0.9 g 200 634 m 200 652 l 76 652 l 74 652 72 650 72 648 c 72 638 l 72 636 74 634 76 634 c f\n" +
                  Rule(200, 634, 80, 18) +
                  "f 280 634 m 280 652 l 321 652 l 326 652 330 648 330 643 c 330 638 326 634 321 634 c f\n0 g " +
                  ShownLines(lines)});
    // A second block would mean that one of the curved shapes was kept as something beside the
    // table.
    ASSERT_EQ(document.sections.at(0).blocks.size(), 1u);
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    ASSERT_TRUE(table.rows.size() == 3 && table.rows[0].cells.size() == 3);
    for (const TableCellBlock& cell : table.rows[0].cells) EXPECT_EQ(cell.color, 0xE6E6E6);
}

TEST(Blocks, ACellMayHoldATable) {
    const std::vector<Line> lines{{80, 646, "Items"},    {200, 646, "As agreed:"}, {200, 622, "Rope"},
                                  {270, 622, "12.50"},   {200, 602, "Anchor"},     {270, 602, "99.00"},
                                  {200, 576, "Net sum"}, {80, 546, "Delivery"},    {200, 546, "In May"}};
    std::string rules;
    for (const double y : {540, 560, 660}) rules += Rule(72, y, 300, 0.5);
    for (const double x : {72, 190, 372}) rules += Rule(x, 540, 0.5, 120);
    // The inner grid stands in the cell from 190 to 372, 5 points off its side, and shares no line
    // with the outer one. It must become a table of its own, between the text above it and the
    // text below it.
    for (const double y : {596, 616, 636}) rules += Rule(195, y, 130, 0.5);
    for (const double x : {195, 265, 325}) rules += Rule(x, 596, 0.5, 40);
    EXPECT_EQ(Described({ShownLines(lines) + rules}),
              "|Items|As agreed:{\n|Rope|12.50|\n|Anchor|99.00|\n}Net sum|\n|Delivery|In May|\n");

    // Both go on, on the next page.
    const auto page = [](const std::vector<Line>& texts, const std::vector<double>& rows, double top, double bottom) {
        // The rows must be given from the lowest up, as the uprights begin at rows[0] and reach to
        // rows.back(). The distance from bottom to top has to be a multiple of 20, or the inner
        // grid would lack its upper line.
        std::string content = ShownLines(texts);
        for (const double y : rows) content += Rule(72, y, 300, 0.5);
        for (const double x : {72, 190, 372}) content += Rule(x, rows[0], 0.5, rows.back() - rows[0]);
        for (double y = bottom; y <= top; y += 20) content += Rule(195, y, 130, 0.5);
        for (const double x : {195, 265, 325}) content += Rule(x, bottom, 0.5, top - bottom);
        return content;
    };
    const std::string first =
        page({{80, 646, "Items"}, {200, 622, "Rope"}, {270, 622, "12.50"}, {200, 602, "Anchor"}, {270, 602, "99.00"}},
             {590, 660}, 636, 596);
    const std::string second =
        page({{200, 640, "Sail"}, {270, 640, "80.00"}, {200, 618, "Net sum"}, {80, 590, "Delivery"}, {200, 590, "May"}},
             {584, 604, 660}, 654, 634);
    // Both grids have their uprights at the same places on the two pages. On the second page the
    // upper row has nothing in its first column, so it goes on with the row of the page before,
    // and its inner row joins the inner table there.
    EXPECT_EQ(Described({Lowered(first, 500), second}),
              "|Items|{\n|Rope|12.50|\n|Anchor|99.00|\n|Sail|80.00|\n}Net sum|\n|Delivery|May|\n");
}

// On payslips it stands in a box as wide as those above it together.
TEST(Blocks, AListBelowSeveralBoxesHasItsOwnColumns) {
    const std::vector<Line> lines{{80, 640, "Ann Brown"}, {250, 640, "Tax class 1"}, {80, 610, "Type"},
                                  {200, 610, "Hours"},    {300, 610, "Amount"},      {80, 596, "Salary"},
                                  {300, 596, "3900.00"},  {80, 582, "Night work"},   {200, 582, "6.50"},
                                  {300, 582, "182.65"},   {80, 568, "Travel"},       {300, 568, "49.00"}};
    // Two boxes, parted at 237, stand on one that spans 72 to 402. The list in it begins its
    // columns at 80, 200 and 300, which does not fit the border above, so it has to be a table
    // inside a single cell.
    const std::string boxes = Frame(72, 630, 165, 25) + Frame(237, 630, 165, 25) + Frame(72, 560, 330, 70);
    EXPECT_EQ(Described({ShownLines(lines) + boxes}),
              "|Ann Brown|Tax class 1|\n|{\n|Type|Hours|Amount|\n|Salary||3900.00|\n|Night work|6.50|182.65|\n"
              "|Travel||49.00|\n}|\n");
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + boxes});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    const TableCellBlock& first = table.rows.at(1).cells.at(0).tables.at(0).block->rows.at(0).cells.at(0);
    EXPECT_FALSE(first.lines.above || first.lines.before) << "these are the lines of the box";
    // But on invoices the boxes above are the headings of its columns.
    std::string headed = boxes;
    // Now the texts begin at 80 and 250, on either side of 237 in the upper boxes and in the wide
    // one alike. The columns agree, and the four lines are rows of one table.
    for (const double y : {640, 610, 596, 582}) headed += ShownLines({{80, y, "Lamps"}, {250, y, "39.00"}});
    EXPECT_EQ(Described({headed}), "|Lamps|39.00|\n|Lamps|39.00|\n|Lamps|39.00|\n|Lamps|39.00|\n");
}

// Letters are 6 points wide.
TEST(Blocks, TextsInCellsKeepTheirPlaces) {
    const std::vector<Line> lines{{117, 646, "Thing"},    {225, 646, "Amount"}, {342, 646, "State"},     //
                                  {78, 626, "Lamp"},      {282, 626, "7"},      {351, 626, "ok"},        //
                                  {78, 606, "Harbour"},   {270, 606, "120"},    {348, 606, "new"},       //
                                  {98, 586, "in grey"},   {276, 586, "15"},     {333, 586, "not sure"},  //
                                  {78, 566, "All of it"}, {270, 566, "142"}};
    std::string rules;
    for (const double x : {72, 192, 294, 420}) rules += Rule(x, 560, 0.5, 100);
    for (const double y : {560, 580, 600, 620, 640, 660}) rules += Rule(72, y, 348, 0.5);
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + rules});
    std::string found;
    for (const TableRowBlock& row : std::get<TableBlock>(document.sections.at(0).blocks.at(0)).rows) {
        for (const TableCellBlock& cell : row.cells) {
            for (const ParagraphBlock& text : cell.paragraphs) {
                // The value of align is the index of its sign, so the order of the enumerators
                // matters: ">" stands for texts that end at one place and "|" for centred ones. An
                // indent at the start is added if it is above 0.
                found += "<>|="[static_cast<size_t>(text.align)];
                if (text.start > 0) found += std::to_string(std::lround(text.start));
            }
        }
        found += '\n';
    }
    // "Thing" runs from 117 to 147, and its middle, 132, is that of the cell from 72 to 192. The
    // numbers of the second column end at 288, 6 points before its side. "in grey" begins at 98
    // and its neighbours at 78, which makes the indent of 20. The last row has two texts and so
    // two signs.
    EXPECT_EQ(found, "|||\n<>|\n<>|\n<20>|\n<>\n");
}

TEST(Blocks, UnderlinedWordsDontColorTheLinesOfATable) {
    std::string page = "0 g\n", underlines = "0 0.3 0.7 rg\n";
    for (const double y : {560, 600, 640}) page += Rule(72, y, 240, 0.5);
    for (const double x : {72, 192, 312}) page += Rule(x, 560, 0.5, 80);
    for (const double x : {76, 196}) {
        for (const double y : {628, 616, 604, 588, 576, 564}) {
            page += Line{x, y, "lamps in the harbour"}.Shown();
            underlines += Rule(x, y - 1.5, 96, 0.5);
        }
    }
    // Twelve underlines of 96 points make 1152 points of blue, more than the 3 * 240 + 3 * 80 =
    // 960 points of black in the grid. Going by the colour of the greater length would make the
    // grid blue; for black lines -1 is expected.
    const DocumentBlocks document = BlocksOf({page + underlines});
    EXPECT_EQ(std::get<TableBlock>(document.sections.at(0).blocks.at(0)).lineColor, -1);
}

// Printed smaller, words stand close to the lines below them, and fill some of their rows.
TEST(Blocks, LinesOfATableUnderlineNoWords) {
    const std::vector<Line> rows{{74, 648, "The lamp on quay 1"}, {194, 648, "Harbour master"},
                                 {298, 648, "1,048.50 EUR"},      {74, 636, "The lamp on quay 2"},
                                 {194, 636, "Harbour master"},    {74, 624, "The rope on quay 3"},
                                 {194, 624, "Harbour master"},    {298, 624, "2,048.50 EUR"}};
    // This one is an underline: its 42 points are the 7 letters of the word above it, and it lies
    // 1.2 points below the baseline. The lines of the table are nearly as close, at 2 points, but
    // run on from 72 to 372.
    std::string rules = Rule(194, 622.8, 42, 0.5);
    for (const double y : {658, 646, 634, 622}) rules += Rule(72, y, 300, 0.5);
    for (const double x : {72, 192, 292, 372}) rules += Rule(x, 622, 0.5, 36);
    const DocumentBlocks list = BlocksOf({ShownLines(rows) + rules});
    EXPECT_EQ(Describe(list.sections.at(0).blocks.at(0)),
              "|The lamp on quay 1|Harbour master|1,048.50 EUR|\n|The lamp on quay 2|Harbour master||\n"
              "|The rope on quay 3|Harbour master|2,048.50 EUR|\n");
    EXPECT_EQ(UnderlinedIn(std::get<TableBlock>(list.sections.at(0).blocks.at(0))), "Harbour");

    const std::vector<Line> bill{{72, 648, "Item"}, {342, 648, "Price"}, {72, 630, "Lamps"}, {342, 630, "41.50"},
                                 {72, 618, "Rope"}, {342, 618, "12.25"}, {72, 606, "Bell"},  {342, 606, "17.25"}};
    // The line lies 1.5 points below the headings and runs from the start of the first, 72, to the
    // end of the second, 342 + 30 = 372. As it also crosses the empty room between them, it is the
    // lower border of both cells and no underline.
    const DocumentBlocks heads = BlocksOf({ShownLines(bill) + Rule(72, 646.5, 300, 0.5)});
    const auto& table = std::get<TableBlock>(heads.sections.at(0).blocks.at(0));
    EXPECT_EQ(UnderlinedIn(table), "");
    EXPECT_TRUE(table.rows.at(0).cells.at(0).lines.below && table.rows.at(0).cells.at(1).lines.below);
}

// So do amounts when as many texts begin at one place, as a heading and all but one of them do.
TEST(Blocks, AmountsEndAtOnePlace) {
    std::vector<Line> lines{{240, 646, "Debit"}};
    std::string rules = Rule(74, 656, 320, 0.5);
    // Amounts of six letters run from 240 to 276, and the shorter one from 246 to 276. With the
    // heading, six texts begin at 240 and six end at 276; in this tie the end has to win.
    for (int i = 0; i < 6; ++i) {
        const double y = 634 - 12 * i;
        lines.insert(lines.end(), {{78, y, "Lamps"}, {i == 3 ? 246.0 : 240.0, y, i == 3 ? "58.17" : "358.17"}});
        rules += Rule(74, y - 4, 320, 0.5);
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + rules});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    for (size_t row = 1; row < table.rows.size(); ++row)
        EXPECT_EQ(table.rows[row].cells.at(1).paragraphs.at(0).align, ParagraphBlock::Align::End);
}

// They stand off the side of their cell.
TEST(Blocks, EachLabelOfTotalsHasItsLine) {
    std::string drawn;
    for (const double x : {72, 272, 372}) drawn += Rule(x, 540, 0.5, 80);
    for (const double y : {540, 600, 620}) drawn += Rule(72, y, 300, 0.5);
    const DocumentBlocks document = BlocksOf({drawn + ShownLines({{80, 606, "Paint"},
                                                                  {326, 606, "835.00"},
                                                                  {220, 586, "Net sum"},
                                                                  {232, 574, "VAT 2"},
                                                                  {226, 562, "To pay"}})});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    // The labels end at one place, for 220 + 42, 232 + 30 and 226 + 36 are all 262, 10 points
    // before the side of the cell. They are 12 points apart like the lines of one text, yet must
    // not flow together.
    EXPECT_EQ(table.rows.at(1).cells.at(0).paragraphs.size(), 3u);
}

// Of the cells to write in nothing is drawn but their lower sides.
TEST(Blocks, LinesBesideTheLabelsOfAFormAreThoseOfItsCells) {
    // The lines lie 11 points below the baselines of the labels, which stand at 640, 616 and 592.
    const auto linesAt = [](const std::vector<double>& xs) {
        std::string lines;
        for (const double y : {629, 605, 581}) {
            for (const double x : xs) lines += Rule(x, y, 100, 0.5);
        }
        return lines;
    };
    const std::vector<Line> labels{{72, 640, "Name"}, {72, 616, "Street"}, {72, 592, "Town"}};
    const auto with = [&](const std::vector<Line>& others) { return ShownLines(labels) + ShownLines(others); };
    // The name is printed with a failed check, so that the loop below tells which page it was.
    struct Case {
        const char* name;
        std::string page;
        const char* expected;
    };
    // An empty cell shows as nothing between two bars, and a line that stays in the text as a row
    // of tabs. In "captions", the one at 620 lies between the lines at 629 and 605 and goes to the
    // row of the lower line; the one at 572 has no line below it and ends up after the table.
    // Lines drawn again 1.4 points higher add no rows. A heading between the labels splits the
    // form into two tables, and a frame around it makes it a table in a cell.
    const std::vector<Case> cases{
        {"empty", with({}) + linesAt({150}), "|Name||\n|Street||\n|Town||\n"},
        {"filled in", with({{152, 616, "Oak Lane"}}) + linesAt({150}), "|Name||\n|Street|Oak Lane|\n|Town||\n"},
        {"two a row", with({{270, 640, "Age"}, {270, 616, "Class"}, {270, 592, "Born"}}) + linesAt({150, 310}),
         "|Name||Age||\n|Street||Class||\n|Town||Born||\n"},
        {"with what is counted", with({{255, 640, "days"}, {255, 592, "hours a day"}}) + linesAt({150}),
         "|Name||days|\n|Street|||\n|Town||hours a day|\n"},
        {"captions", with({{150, 620, "Date", 6}, {150, 596, "Place", 6}, {150, 572, "Sign", 6}}) + linesAt({150}),
         "|Name||\n|Street|Date|\n|Town|Place|\nSign\n"},
        {"captions above the next labels",
         ShownLines({{72, 634, "Name"},
                     {150, 623, "given", 5},
                     {72, 610, "Street"},
                     {150, 599, "number", 5},
                     {72, 586, "Town"},
                     {150, 575, "code", 5}}) +
             linesAt({150}),
         "|Name||\n||given|\n|Street||\n||number|\n|Town||\ncode\n"},
        {"below a text", with({{72, 652, "Please"}}) + linesAt({150}), "Please\n|Name||\n|Street||\n|Town||\n"},
        {"a label of two lines",
         ShownLines(
             {{72, 665, "Please"}, {72, 651, "Who"}, {72, 640, "are you"}, {72, 616, "Street"}, {72, 592, "Town"}}) +
             linesAt({150}),
         "Please\n|Whoare you||\n|Street||\n|Town||\n"},
        {"a heading between",
         with({{72, 574, "Parents"}, {72, 544, "Mother"}}) + linesAt({150}) + Rule(150, 533, 100, 0.5),
         "|Name||\n|Street||\n|Town||\nParents\n|Mother||\n"},
        {"a sentence between",
         with({{72, 574, "Whom we call"}, {152, 574, "at night"}, {72, 544, "Mother"}}) + linesAt({150}) +
             Rule(150, 533, 100, 0.5),
         "|Name||\n|Street||\n|Town||\nWhom we call at night\n|Mother||\n"},
        {"parts of a text", with({{152, 616, "Oak Lane"}, {152, 592, "Wickham"}}) + linesAt({150}),
         "Name\n\t\t\nStreet\tOak Lane\n\t\t\nTown\tWickham\n\t\t\n"},
        {"notes",
         ShownLines({{72, 640, "The heron is"}, {72, 616, "in the water"}, {72, 592, "for its fish."}}) +
             linesAt({150}),
         "The heron is\n\t\t\nin the water\n\t\t\nfor its fish.\n\t\t\n"},
        {"texts below the lines",
         ShownLines({{72, 640, "School"},
                     {150, 620, "Lund"},
                     {72, 604, "Work"},
                     {150, 584, "Ferry"},
                     {72, 568, "More"},
                     {150, 548, "Songs"}}) +
             Rule(150, 632, 100, 0.5) + Rule(150, 596, 100, 0.5) + Rule(150, 560, 100, 0.5),
         "School\nLund\nWork\nFerry\nMore\nSongs\n"},
        {"below a table",
         with({{152, 658, "May"}, {204, 658, "June"}}) + linesAt({150}) + Frame(150, 653, 100, 17) +
             Rule(200, 653, 0.5, 17),
         "|May|June|\n|Name||\n|Street||\n|Town||\n"},
        {"a mark at the lines of music",
         ShownLines({{72, 640, "4"}}) + Rule(150, 629, 100, 0.5) + Rule(150, 617, 100, 0.5), "4\n\t\t\n\t\t\n"},
        {"lines drawn twice", with({}) + linesAt({150}) + Rule(150, 630.4, 100, 0.5) + Rule(150, 606.4, 100, 0.5),
         "|Name||\n|Street||\n|Town||\n"},
        {"in a frame", with({}) + linesAt({150}) + Frame(60, 570, 240, 90), "|{\n|Name||\n|Street||\n|Town||\n}|\n"},
        {"in two frames",
         with({{270, 640, "Age"}, {270, 616, "Class"}, {270, 592, "Born"}}) + linesAt({150, 310}) +
             Frame(60, 570, 200, 90) + Frame(262, 570, 200, 90),
         "|NameStreetTown|AgeClassBorn|\n"},
    };
    for (const Case& c : cases) EXPECT_EQ(Described({c.page}), c.expected) << c.name;
    // Nor do they tell how far the text above them may go.
    const std::vector<Line> text{{72, 680, std::string(54, 'a')}, {72, 668, std::string(52, 'b')}};
    // The longer line of text takes 54 * 6 = 324 points and ends at 396, the drawn ones end at 290
    // + 100 = 390. The two margins must come out equal to within a point all the same.
    const DocumentSection section = BlocksOf({with(text) + linesAt({180, 290})}).sections[0];
    EXPECT_NEAR(section.end, section.start, 1);
    // The empty form has to stay the first case, as its page is taken by index. Its lower rows are
    // 24 high like the distance of the lines; the first one has no line above it and gets 18. The
    // labels have no lines, and the cells to write in have their place at the bottom.
    EXPECT_EQ(RowsOf(cases[0].page), "18 t bb\n24 t abb\n24 t abb\n");
}

TEST(Blocks, TablesInCellsStandWhereTheyAre) {
    const std::string form = ShownLines({{72, 640, "Name"}, {72, 616, "Street"}, {72, 592, "Town"}}) +
                             Rule(150, 629, 100, 0.5) + Rule(150, 605, 100, 0.5) + Rule(150, 581, 100, 0.5);
    // In a frame the first row takes up the room above it as well: the upper side is at 570 + 120
    // = 690 and the first line at 629, so it is 61 high.
    EXPECT_EQ(RowsOf(form + Frame(60, 570, 240, 120)), "120 ab<>t{\n61 t bb\n24 t abb\n24 t abb\n}\n");
    // An upright line would reach into the room above.
    std::string open = ShownLines({{80, 646, "Prices"}});
    for (int i = 0; i < 4; ++i) {
        const double y = 606 - 22 * i;
        open += ShownLines({{314, y, "Lamp"}, {424, y, std::to_string(i + 3)}});
        if (i < 3) open += Rule(310, y - 6, 170, 0.5);
    }
    // The upright ends at 534 + 86 = 620, but the frame at 660. The inner table has to begin at
    // 620, with a first row of 20 points down to the line at 600; a row of 60 would draw the
    // upright too long.
    open += Rule(400, 534, 0.5, 86) + Frame(72, 510, 220, 150) + Frame(292, 510, 200, 150);
    EXPECT_EQ(RowsOf(open), "150 ab<>t ab<>t{\n20 b>t b<t\n22 ab>t ab<t\n22 ab>t ab<t\n22 a>t a<t\n}\n");
}

// The level lines make rows of 20, 32 and 28 points, and no upright stands inside. The first row
// has one text and stays one cell; in the others the texts at 80 and 180 tell two columns.
// "shine." at 614 is in the same row as the line above it and goes on with it.
TEST(Blocks, ColumnsOfAFrameMayHaveNoLinesBetweenThem) {
    const std::vector<Line> lines{{80, 646, "Lamps of all the streets"},
                                  {80, 626, "Harbour"},
                                  {180, 626, "There are twelve of them which"},
                                  {180, 614, "shine."},
                                  {80, 594, "Hill"},
                                  {180, 594, "None"}};
    std::string rules = Rule(72, 580, 0.5, 80) + Rule(372, 580, 0.5, 80);
    for (const double y : {580, 608, 640, 660}) rules += Rule(72, y, 300, 0.5);
    EXPECT_EQ(Described({ShownLines(lines) + rules}),
              "|Lamps of all the streets|\n|Harbour|There are twelve of them which shine.|\n|Hill|None|\n");
}

// Lines part the first two headings, and all cells below.
TEST(Blocks, HeadingsMayHaveNoLineBetweenThem) {
    std::string rules;
    for (const double y : {600, 620, 640, 660}) rules += Rule(72, y, 360, 0.5);
    for (const double x : {72, 162, 432}) rules += Rule(x, 600, 0.5, 60);
    // These two end at 640, so the first row is drawn with two cells above four columns. Whether
    // the second of them is split depends on the headings: those at 170, 260 and 350 stand 8
    // points behind an upright each and get cells of their own.
    for (const double x : {252, 342}) rules += Rule(x, 600, 0.5, 40);
    const std::vector<Line> below{{80, 626, "0"}, {170, 626, "-10"}, {80, 606, "10"}, {170, 606, "-20"}};
    const auto withHeadings = [&](std::vector<Line> lines) {
        lines.insert(lines.end(), below.begin(), below.end());
        return Described({ShownLines(lines) + rules});
    };
    EXPECT_EQ(withHeadings({{80, 646, "Angle"}, {170, 646, "Balance"}, {260, 646, "Force"}, {350, 646, "Mass"}}),
              "|Angle|Balance|Force|Mass|\n|0|-10|||\n|10|-20|||\n");
    // This heading takes 28 * 6 = 168 points and runs from 170 to 338, across the upright at 252.
    // It belongs to no single column and keeps the wide cell.
    EXPECT_EQ(withHeadings({{80, 646, "Angle"}, {170, 646, "Balances of all the harbours"}}),
              "|Angle|Balances of all the harbours|\n|0|-10|||\n|10|-20|||\n");
}

// The lines of a text have no room for the word that stands below.
TEST(Blocks, LabelsBesideTheLinesOfATableStandInItsRows) {
    const std::vector<Line> numbers{{170, 646, "1"}, {260, 646, "2"}, {170, 626, "3"},
                                    {260, 626, "4"}, {170, 606, "5"}, {260, 606, "6"}};
    // The inner level lines begin at 162, so the first column is drawn as one cell beside three
    // rows of numbers, and the labels decide whether it is split. A foot at 585 makes the last row
    // 35 points high and not 20.
    const auto with = [&](std::vector<Line> lines, double foot = 600) {
        std::string rules = Rule(72, foot, 270, 0.5) + Rule(72, 660, 270, 0.5);
        for (const double y : {620, 640}) rules += Rule(162, y, 180, 0.5);
        for (const double x : {72, 162, 252, 342}) rules += Rule(x, foot, 0.5, 660 - foot);
        lines.insert(lines.end(), numbers.begin(), numbers.end());
        return Described({ShownLines(lines) + rules});
    };
    for (const double foot : {600, 585}) {
        // The labels stand on the baselines of the numbers, and their breaks are no wraps: "Rent"
        // ends at 104, and the next word would have ended at 146, before the side at 162. So the
        // cell is split.
        EXPECT_EQ(with({{80, 646, "Rent"}, {80, 626, "Travel"}, {80, 606, "Total costs"}}, foot),
                  "|Rent|1|2|\n|Travel|3|4|\n|Total costs|5|6|\n");
    }
    // "What we pay" ends at 146, and the next word would have reached 170, beyond the side at 162.
    // These breaks are wraps, and the three lines are one text in one high cell.
    EXPECT_EQ(with({{80, 646, "What we pay"}, {80, 626, "for all the"}, {80, 606, "harbours"}}),
              "|What we pay for all the harbours|1|2|\n|3|4|\n|5|6|\n");
    // These stand at 644, 630 and 616, off the baselines of the numbers, so they name no rows,
    // although there was room beside them.
    EXPECT_EQ(with({{80, 644, "Berg"}, {80, 630, "Quay 7"}, {80, 616, "Ulm"}}), "|BergQuay 7Ulm|1|2|\n|3|4|\n|5|6|\n");
}

// Accounts have lines at their totals alone, which may stand in a column of their own.
TEST(Blocks, EachAmountStandsBesideItsLabel) {
    std::string rules = Rule(72, 569, 270, 0.5) + Rule(72, 660, 270, 0.5);
    // These lines cover the last column alone and enclose the total at 586. The other rows have to
    // be told by the texts.
    for (const double y : {582, 595}) rules += Rule(252, y, 90, 0.5);
    for (const double x : {72, 162, 252, 342}) rules += Rule(x, 569, 0.5, 91);
    // The label at 613 has no amount beside it but goes on at 602, where the amount stands, and
    // the two lines are one row. The first label has no amount either, but is a heading and gets a
    // row of its own.
    const std::vector<Line> lines{{80, 650, "Equipment"},     {80, 637, "Boats"}, {220, 637, "12"},
                                  {80, 624, "Trailers, old"}, {220, 624, "13"},   {80, 613, "Ropes, paint"},
                                  {80, 602, "and oil"},       {220, 602, "7"},    {80, 586, "Total"},
                                  {300, 586, "32"},           {80, 573, "Debts"}, {220, 573, "5"}};
    EXPECT_EQ(Described({rules + ShownLines(lines)}),
              "|Equipment|||\n|Boats|12||\n|Trailers, old|13||\n|Ropes, paint and oil|7||\n|Total||32|\n|Debts|5||\n");
    // On the next page there may be totals alone, with a free row between them.
    rules = Rule(72, 621, 270, 0.5) + Rule(72, 660, 270, 0.5) + Rule(162, 647, 180, 0.5) + Rule(162, 634, 180, 0.5);
    // The inner lines begin at 162 and make rows of 13 points. The middle one has no text at all
    // and must still be kept.
    for (const double x : {72, 162, 342}) rules += Rule(x, 621, 0.5, 39);
    EXPECT_EQ(
        Described({rules + ShownLines({{80, 650, "Debts"}, {300, 650, "5"}, {80, 624, "All"}, {300, 624, "27"}})}),
        "|Debts|5|\n|||\n|All|27|\n");
}

// Its lines may be level with the numbers of the hours, as a spreadsheet prints them, or with the first of these alone.
TEST(Blocks, ALessonBesideTwoHoursIsOneCell) {
    const auto with = [](double height, const std::vector<Line>& lines) {
        std::string rules;
        for (const double x : {72, 132, 222, 312}) rules += Rule(x, 660 - 3 * height, 0.5, 3 * height);
        for (const double y : {0, 2, 3}) rules += Rule(72, 660 - y * height, 240, 0.5);
        // The line below the first hour leaves out 132 to 222, so the lesson has a cell two rows
        // high. It is described with the first row, and the second row shows just two cells.
        rules += Rule(72, 660 - height, 60, 0.5) + Rule(222, 660 - height, 90, 0.5);
        return Described({rules + ShownLines(lines)});
    };
    // With rows of 15 points the lines of the lesson lie at 649 and 634, on the baselines of the
    // two hours. This looks like one text for each row, but no line is drawn between them, so the
    // cell must not be split.
    EXPECT_EQ(with(15, {{80, 649, "1"},
                        {140, 649, "Maths"},
                        {230, 649, "Art"},
                        {80, 634, "2"},
                        {140, 634, "Ms Berg"},
                        {230, 634, "Music"},
                        {80, 619, "3"},
                        {140, 619, "English"},
                        {230, 619, "Choir"}}),
              "|1|MathsMs Berg|Art|\n|2|Music|\n|3|English|Choir|\n");
    // With rows of 40 points the three lines of the lesson are level with those of the first hour,
    // and nothing stands beside the second hour at 609. The cell must reach down to 580 all the
    // same.
    EXPECT_EQ(with(40, {{80, 649, "1"},
                        {80, 637, "8:00"},
                        {80, 625, "8:45"},
                        {140, 649, "Maths"},
                        {140, 637, "Ms Berg"},
                        {140, 625, "Room 12"},
                        {230, 649, "Art"},
                        {80, 609, "2"},
                        {80, 597, "8:50"},
                        {80, 585, "9:35"},
                        {230, 609, "Music"},
                        {80, 569, "3"},
                        {140, 569, "English"},
                        {230, 569, "Choir"}}),
              "|18:00 8:45|MathsMs BergRoom 12|Art|\n|28:50 9:35|Music|\n|3|English|Choir|\n");
}

// The upright at 222 ends at 640, where no level line is drawn. The title runs from 150 to 150 +
// 19 * 6 = 264, across the place of the upright, so the room above 640 has to be a row with a
// single cell.
TEST(Blocks, ATitleAboveTheLineBetweenTwoCellsIsARowOfItsOwn) {
    const std::vector<Line> lines{{150, 648, "What our words mean"}, {80, 628, "Lamp"}, {230, 628, "Harbour"}};
    std::string rules = Rule(72, 600, 300, 0.5) + Rule(72, 660, 300, 0.5) + Rule(72, 600, 0.5, 60);
    rules += Rule(372, 600, 0.5, 60) + Rule(222, 600, 0.5, 40);
    EXPECT_EQ(Described({ShownLines(lines) + rules}), "|What our words mean|\n|Lamp|Harbour|\n");
}

// As the headings of narrow columns do. Elsewhere it belongs to a drawing.
TEST(Blocks, TextMayRunUpOrDownInItsCell) {
    // The matrix 0 1 -1 0 turns a text to run upwards from its point, and 0 -1 1 0 to run
    // downwards. Tm takes x and y after these four numbers.
    const auto turned = [](const char* matrix, double x, double y, const char* text) {
        return "BT /F 10 Tf " + std::string(matrix) + ' ' + std::to_string(x) + ' ' + std::to_string(y) + " Tm (" +
               text + ") Tj ET\n";
    };
    std::string content = ShownLines({{80, 640, "Name", 12}});
    // Below a line that runs upwards is the room to its right, so the text at x = 154 goes on with
    // the one at 144.
    content += turned("0 1 -1 0", 144, 584, "Reads") + turned("0 1 -1 0", 154, 584, "a book");
    // From 653 down this text takes 12 * 6 = 72 of the 74 points of its row. The word at x = 400
    // lies outside the grid, which ends at 180; since it may give a block before the table, the
    // table is taken from the back.
    content += turned("0 -1 1 0", 166, 653, "Runs all day") + turned("0 1 -1 0", 400, 584, "Axis");
    content += ShownLines({{80, 568, "Ada"}, {138, 568, "2"}, {160, 568, "3"}});
    for (const double x : {72, 132, 158, 180}) content += Rule(x, 560, 0.5, 94);
    for (const double y : {560, 580, 654}) content += Rule(72, y, 108, 0.5);
    const DocumentBlocks document = BlocksOf({content});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.back());
    EXPECT_EQ(Describe(table), "|Name|Reads a book|Runs all day|\n|Ada|2|3|\n");
    EXPECT_EQ(table.rows[0].cells[0].turn, TextTurn::None);
    EXPECT_EQ(table.rows[0].cells[1].turn, TextTurn::Up);
    EXPECT_EQ(table.rows[0].cells[2].turn, TextTurn::Down);
    const ParagraphBlock& down = table.rows[0].cells[2].paragraphs[0];
    EXPECT_LT(down.end, -3);  // it fills its cell, and stays one line in a wider font
    EXPECT_EQ(down.pieces[0].look.size, 10);
}

// Their size is 3.5 in a document.
TEST(Blocks, TinyLettersStayOneLineInTheirCells) {
    // Five letters of 3.3 take 9.9 points, and from 77.05 they stand in the middle of the cell
    // from 72 to 92.
    std::string content = ShownLines({{77.05, 603, "CODE1", 3.3}, {97.05, 603, "CODE2", 3.3}});
    for (const double x : {72, 92, 112}) content += Rule(x, 600, 0.5, 10);
    for (const double y : {600, 610}) content += Rule(72, y, 40, 0.5);
    const DocumentBlocks document = BlocksOf({content});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.back());
    const ParagraphBlock& code = table.rows[0].cells[0].paragraphs[0];
    // What the padding and the paragraph's own indents leave of the column must be more than 5 *
    // 0.6 * 3.5 = 10.5 points, or the word would break. Indents taken over from the drawn width
    // would be reckoned with 9.9.
    EXPECT_GT(table.widths[0] - 2 * table.sidePadding - code.start - code.end, 5 * 0.6 * 3.5);
}

// Fonts ask for more, and rows would grow.
TEST(Blocks, LinesAreNoHigherThanTheirRow) {
    std::vector<Line> lines;
    std::string rules = Rule(72, 600, 0.5, 42) + Rule(172, 600, 0.5, 42) + Rule(272, 600, 0.5, 42);
    for (int i = 0; i < 4; ++i)
        lines.insert(lines.end(), {{80, 602.5 + 10.5 * i, "Lamp"}, {180, 602.5 + 10.5 * i, "on"}});
    for (int i = 0; i < 5; ++i) rules += Rule(72, 600 + 10.5 * i, 200, 0.5);
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + rules});
    for (const TableRowBlock& row : std::get<TableBlock>(document.sections.at(0).blocks.at(0)).rows) {
        const ParagraphBlock& text = row.cells.at(0).paragraphs.at(0);
        // An exact pitch holds the line to its height even if the font asks for more. The rows are
        // 10.5 high, and 10.6 leaves a little for rounding.
        EXPECT_TRUE(text.isPitchExact);
        EXPECT_LT(text.pitch, 10.6);
    }

    // The distance of the rows is none of lines.
    lines.clear();
    rules = Rule(72, 600, 0.5, 80) + Rule(172, 600, 0.5, 80) + Rule(272, 600, 0.5, 80);
    // The baselines are 20 points apart now, but each cell has a single line. There is no second
    // one to measure a pitch by, and the distance to the next row must not be taken for it.
    for (int i = 0; i < 4; ++i) lines.insert(lines.end(), {{80, 613.0 + 20 * i, "Lamp"}, {180, 613.0 + 20 * i, "on"}});
    for (int i = 0; i < 5; ++i) rules += Rule(72, 600 + 20 * i, 200, 0.5);
    const DocumentBlocks wide = BlocksOf({ShownLines(lines) + rules});
    for (const TableRowBlock& row : std::get<TableBlock>(wide.sections.at(0).blocks.at(0)).rows)
        EXPECT_LT(row.cells.at(0).paragraphs.at(0).pitch, 12);
}

// As the address does beside the number of a bill.
TEST(Blocks, TextBesideATableIsACellOfIt) {
    const auto grid = [](double x, double y) {
        return Rule(x, y, 160, 0.5) + Rule(x, y + 20, 160, 0.5) + Rule(x, y + 40, 160, 0.5) + Rule(x, y, 0.5, 40) +
               Rule(x + 80, y, 0.5, 40) + Rule(x + 160, y, 0.5, 40);
    };
    const std::vector<Line> bill{{290, 648, "No"}, {370, 648, "12"}, {290, 628, "Date"}, {370, 628, "1 May"}};
    const auto with = [&](std::vector<Line> lines) {
        lines.insert(lines.end(), bill.begin(), bill.end());
        return ShownLines(lines) + grid(280, 620);
    };
    // The three lines at 650, 638 and 626 lie within the height of the grid, 620 to 660, and
    // become one cell two rows high, so the second row shows the cells of the grid alone. The line
    // at 560 is below it and stays a paragraph.
    EXPECT_EQ(
        Described({with({{72, 650, "Ada Miller"}, {72, 638, "1 Hill Road"}, {72, 626, "Folkham"}, {72, 560, "Hi"}})}),
        "|Ada Miller1 Hill RoadFolkham|No|12|\n|Date|1 May|\nHi\n");
    // What goes on below runs around it.
    std::vector<Line> text = TextFrom(650, 6);
    // With 30 letters these lines are 180 points wide and leave room for the grid. The later ones
    // keep their length, which shows that the text goes on below the table and is no cell of it.
    for (size_t i = 0; i < 3; ++i) text[i].text.resize(30);
    EXPECT_EQ(Described({with(text)}).substr(0, 24), "|No|12|\n|Date|1 May|\nabc");
    // Two tables
    const std::vector<Line> other{{80, 648, "Sum"}, {160, 648, "9.50"}, {80, 628, "Tax"}, {160, 628, "1.50"}};
    // The other grid ends at 232 and this one begins at 280, both at the same height. They become
    // one table, with an empty cell in each row for the 48 points between them.
    EXPECT_EQ(Described({with(other) + grid(72, 620)}), "|Sum|9.50||No|12|\n|Tax|1.50||Date|1 May|\n");
}

// A frame, every other row in a colour, and no line between the columns
TEST(Blocks, BackgroundsTellCells) {
    std::vector<Line> lines;
    std::string drawn = "0.8 g\n", rows;
    for (int i = 0; i < 4; ++i) {
        const double y = 640 - 14 * i;
        const std::string letter(1, static_cast<char>('a' + i));
        // The edges of these rectangles, at 172 and 252, are all that is drawn of the columns. The
        // rows without a colour have to take them over from their neighbours.
        if (i % 2 == 0) drawn += Rule(72, y - 4, 100, 14) + Rule(172, y - 4, 80, 14) + Rule(252, y - 4, 120, 14);
        if (i % 2 == 0) lines.push_back({76, y, "Lamps of kind " + letter});
        lines.insert(lines.end(), {{176, y, "harbour " + letter}, {256, y, letter + " b c"}});
        // Odd rows have no text in the first column, so they begin with two bars, one from here
        // and one before the second cell.
        rows += (i % 2 ? "|" : "|Lamps of kind " + letter) + "|harbour " + letter + '|' + letter + " b c|\n";
    }
    drawn +=
        "f 0 g " + Rule(72, 594, 300, 0.5) + Rule(72, 650, 300, 0.5) + Rule(72, 594, 0.5, 56) + Rule(372, 594, 0.5, 56);
    EXPECT_EQ(Described({drawn + "f " + ShownLines(lines)}), rows);
}

// Where lines part but some of the columns, as in many spreadsheets, the places of the numbers tell the others.
TEST(Blocks, NumbersSideBySideAreInCellsOfTheirOwn) {
    // Below 634 the nine numbers stand in one drawn cell from 150 to 392. That they begin at 160,
    // 250 and 340 in each row has to give the columns.
    const std::string rules = Frame(72, 580, 320, 72) + Rule(150, 580, 0.5, 72) + Rule(72, 634, 320, 0.5);
    std::vector<Line> lines{{76, 640, "Site"}, {160, 640, "2022"}, {250, 640, "2023"}, {340, 640, "2024"}};
    std::string described = "|Site|2022|2023|2024|\n";
    double y = 640;
    for (const auto& [site, one, other, last] : {std::tuple{"Harbour", "107.30", "98.10", "112.75"},
                                                 {"Station", "80.25", "81.00", "79.90"},
                                                 {"Airport", "230.00", "251.40", "199.95"}}) {
        // Braced lists are evaluated from left to right, so y is lowered before the other three
        // texts read it. With that element moved, the row would stand on two baselines.
        lines.insert(lines.end(), {{76, y -= 16, site}, {160, y, one}, {250, y, other}, {340, y, last}});
        described += std::string("|") + site + '|' + one + '|' + other + '|' + last + "|\n";
    }
    EXPECT_EQ(Described({rules + ShownLines(lines)}), described);
}

// All gaps but one stand between numbers, so none is wider than usual. Each line is drawn at once, as TeX does it.
TEST(Blocks, WholeNumbersInAFrameKeepTheirRowsAndColumns) {
    // Numbers in TJ arrays are taken off the position in thousandths of the font size, so at size
    // 10 -1300 opens a gap of 13 points and -800 one of 8. The result is no table here: the rows
    // stay lines, with a tab for each gap.
    EXPECT_EQ(Described({Frame(58, 590, 250, 62) +
                         "BT /H 10 Tf 64 637 Td [(Guests asked) -1300(2228) -800(2337) -800(2252) -800(2030)] TJ "
                         "0 -15 Td [(Guests came) -1300(1841) -800(1946) -800(1822) -800(1603)] TJ "
                         "0 -15 Td [(Guests ill) -1300(1207) -800(1120) -800(1022) -800(1017)] TJ ET\n"}),
              "Guests asked\t2228\t2337\t2252\t2030\nGuests came\t1841\t1946\t1822\t1603\n"
              "Guests ill\t1207\t1120\t1022\t1017\n");
}

// The headings are words of one text by their gaps, so that the first row has no columns.
TEST(Blocks, HeadingsInAFrameStandAboveTheirNumbers) {
    std::vector<Line> lines;
    std::string described;
    double y = 652;
    for (const auto& [label, cells] : {std::pair{"Name", std::vector{"Jan", "Feb", "Jun", "Aug", "Sep", "Dec"}},
                                       {"Anna Berg", {"0", "4", "3", "5", "2", "20"}},
                                       {"Tom Lund", {"5", "6", "1", "7", "4", "36"}},
                                       {"Eva Holm", {"3", "3", "8", "0", "1", "28"}}}) {
        lines.push_back({64, y -= 13, label, 10, "H"});
        described += std::string("|") + label;
        for (size_t i = 0; i < cells.size(); ++i) {
            // The texts are placed by their ends, 140, 165 and so on: "Jan" begins at 140 - 18 =
            // 122 and the "0" below it at 134. This leaves 25 - 18 = 7 points between the
            // headings, hardly more than a space, but 19 between single digits.
            const double width = 6 * static_cast<double>(std::string_view(cells[i]).size());
            lines.push_back({140 + 25 * static_cast<double>(i) - width, y, cells[i], 10, "H"});
            described += std::string("|") + cells[i];
        }
        described += "|\n";
    }
    EXPECT_EQ(Described({Frame(62, 590, 208, 62) + ShownLines(lines)}), described);
}

// As on a page of an encyclopedia: the table parts no paragraph beside it, and has its title.
TEST(Blocks, ATableBesideTextKeepsItsTitle) {
    std::vector<Line> lines;
    for (int i = 0; i < 12; ++i) {
        // The sixth line begins with a capital and stands 8 points lower than the step of 12 would
        // put it, which makes two paragraphs. The lines are 26 letters or 156 points wide and end
        // at 228, clear of the grid at 270.
        const std::string start = i == 0 || i == 5 ? "The " : "the ";
        lines.push_back({72, 680.0 - 12 * i - (i > 4 ? 8 : 0),
                         start + "lamps of the harbour " + std::string(1, static_cast<char>('a' + i))});
    }
    lines.insert(lines.end(), {{310, 674, "Harbour"}, {276, 646, "Lamps"}, {372, 646, "12"}});
    lines.insert(lines.end(), {{276, 626, "Keeper"}, {372, 626, "Ann"}, {276, 606, "Boats"}, {372, 606, "Two"}});
    std::string grid;
    for (const int y : {600, 620, 640, 660}) grid += Rule(270, y, 180, 0.5);
    for (const int x : {270, 366, 450}) grid += Rule(x, 600, 0.5, 60);
    const std::string text = Described({ShownLines(lines) + grid});
    // The title at 674 lies above the grid, which ends at 660, and still becomes its first row
    // with a single cell. Where the table stands among the paragraphs is left open, so the
    // description is searched and not compared as a whole.
    EXPECT_NE(text.find("|Harbour|\n|Lamps|12|\n|Keeper|Ann|\n|Boats|Two|\n"), text.npos) << text;
    // A table put between these lines would break the paragraph, and they would not be found
    // joined by spaces.
    EXPECT_NE(text.find("harbour a the lamps of the harbour b the lamps"), text.npos) << text;
}

}  // namespace tavro
