/*
 * Checks how the engine tells tables from other text when lines are only words at places on a
 * page. Each test puts words at chosen coordinates, often with thin filled rules, turns them into
 * page content and has that read back as blocks. Most compare a plain description, in which a row
 * reads "|cell|cell|" and tabs part texts that are in no table; the others look into the blocks
 * themselves for widths, alignment, spans and tabs. Larger y is higher on the page, 12 is the
 * usual step between lines, and right-aligned places and needed widths are counted at 6 per
 * character. No test depends on another.
 */
#include <algorithm>
#include <numeric>

#include "small_documents.h"

namespace tavro {

// As rows of lists do. But days in front of sums are no numbers of items.
TEST(Blocks, RowsMayBeginWithDays) {
    std::vector<Line> lines{{80, 640, "Day"}, {140, 640, "What for"}, {300, 640, "Debit"}, {370, 640, "Credit"}};
    for (int i = 0; i < 4; ++i) {
        const double y = 628 - 24 * i;
        lines.insert(lines.end(), {{80, y, "0" + std::to_string(i + 1) + ".03."}, {140, y, "Card payment"}});
        // The amounts take turns between the columns at 300 and 370, so one of the two cells is
        // empty in each row. The description must keep that empty cell, or a credit would read as
        // a debit.
        lines.insert(lines.end(), {{i % 2 == 0 ? 300.0 : 370.0, y, "1,010.50"}, {140, y - 12, "harbour"}});
    }
    EXPECT_EQ(Described({ShownLines(lines)}),
              "|Day|What for|Debit|Credit|\n|01.03.|Card payment harbour|1,010.50||\n"
              "|02.03.|Card payment harbour||1,010.50|\n|03.03.|Card payment harbour|1,010.50||\n"
              "|04.03.|Card payment harbour||1,010.50|\n");
}

// Long texts behind short ones may be paragraphs with tabs, unless the short ones go on beside them. These may be set
// smaller.
TEST(Blocks, TextsThatGoOnBesideEachOtherAreCells) {
    // The rows begin at 646 and 606, with 28 between the last line of one and the first of the
    // next. In the second row the short text steps by 11.5 and the long one by 12, so their lines
    // drift apart by 0.5 and then by 1. They must still count as standing beside each other.
    const std::vector<Line> lines{{72, 646, "Built by"},  {160, 646, "The office keeps the plans of all ships that"},
                                  {72, 634, "others"},    {160, 634, "have been repaired on the old quay."},
                                  {72, 606, "Sources"},   {160, 606, "Whoever wants to see them may ask for copies,"},
                                  {72, 594.5, "of this"}, {160, 594, "which are sent within a week. Large ones are"},
                                  {72, 583, "plan"},      {160, 582, "to be paid for."}};
    EXPECT_EQ(Described({ShownLines(lines)}),
              "|Built by others|The office keeps the plans of all ships that have been repaired on the old quay.|\n"
              "|Sources of this plan|Whoever wants to see them may ask for copies, which are sent within a week. Large "
              "ones are to be paid for.|\n");
}

// Without lines around them, too. These may have a colour, and the only full line of a text isn't stretched.
TEST(Blocks, NumbersEndWhereTheyDidInTablesWithoutUprightLines) {
    std::vector<Line> lines{{78, 634, "with a foot"}};
    // The first row has two lines, at 646 and 634, so the others move down by 12 more: they stand
    // at 622, 610 and 598. All lines are again 12 apart.
    for (int i = 0; i < 4; ++i) {
        const double y = 646 - 12 * i - (i > 0 ? 12 : 0);
        lines.insert(lines.end(), {{78, y, i == 0 ? "A lamp for the harbour" : "Benches"}, {360, y, "new"}});
        // Both forms end at 270: "10.50" begins at 240 and takes 30, "8.25" begins at 246 and
        // takes 24. Their common end is what shows that the column is aligned there.
        lines.push_back({i % 2 == 0 ? 240.0 : 246.0, y, i % 2 == 0 ? "10.50" : "8.25"});
    }
    // This sets the fill colour of the rules only, as they follow the text in the content. The
    // parts are 51, 102 and 204 of 255, or 0x33, 0x66 and 0xCC. The expected 0xCC6633 thus holds
    // blue in its highest byte and red in its lowest.
    std::string rules = "0.2 0.4 0.8 rg ";
    // Between 656 and 630 lie both lines of the first row, and between each further pair lies one
    // row, as 622 between 630 and 618.
    for (const double y : {594, 606, 618, 630, 656}) rules += Rule(74, y, 320, 0.5);
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + rules});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    EXPECT_EQ(table.lineColor, 0xCC6633);
    for (const TableRowBlock& row : table.rows) {
        const ParagraphBlock& number = row.cells.at(1).paragraphs.at(0);
        EXPECT_EQ(number.align, ParagraphBlock::Align::End);
        // The right edge of the second column, counted from the start of the section. Taking off
        // the padding and the number's own end indent must lead back to 270 on the page, whatever
        // widths the engine chose.
        const double edge = table.start + table.widths[0] + table.widths[1];
        EXPECT_NEAR(document.sections[0].start + edge - table.sidePadding - number.end, 270, 2);
    }
    EXPECT_EQ(TextOf(table.rows.at(0).cells.at(0).paragraphs.at(0)), "A lamp for the harbour with a foot");
    // The first line fills its cell and the second is short, which could pass for justified text.
    // One full line is too little to tell, so the paragraph has to stay aligned at its start.
    EXPECT_EQ(table.rows[0].cells[0].paragraphs[0].align, ParagraphBlock::Align::Start);
}

// Settings and programs stand in columns, too, but in a font of their own.
TEST(Blocks, CodeIsNoTable) {
    std::vector<Line> lines;
    // These six lines of running text come first in each page, so the settings alone can later be
    // taken from index 6 on.
    for (int i = 0; i < 6; ++i)
        lines.push_back({72, 680.0 - 12 * i, "The harbour will still need all of these lamps.", 10, "H"});
    const char* const settings[][2] = {
        {"lamp", "first"}, {"kind_of_light", "12"}, {"colour", "yellow"}, {"fitted", "4"}};
    // The same words at the same places are tried in both fonts. Only the font differs, so it
    // alone decides between code and a table.
    for (const char* font : {"F", "H"}) {
        std::vector<Line> page = lines;
        for (int i = 0; i < 4; ++i) {
            page.push_back({90, 590.0 - 12 * i, settings[i][0], 10, font});
            page.push_back({220, 590.0 - 12 * i, settings[i][1], 10, font});
        }
        // Both sides are truth values: no '|' in the description has to go with font F, and at
        // least one with font H. So the test also fails if the settings in H are no longer found
        // to be a table.
        EXPECT_EQ(Described({ShownLines(page)}).find('|') == std::string::npos, *font == 'F') << font;
        // On a page of its own, too
        const std::vector<Line> alone(page.begin() + 6, page.end());
        // The running text moves to a second page, so for F the document still has another font to
        // compare with, though the first page has none.
        EXPECT_EQ(Described({ShownLines(alone), ShownLines(lines)}).find('|') == std::string::npos, *font == 'F');
    }
}

// A label without sums must not part the table in two. It stays a row whose other cells are empty.
TEST(Blocks, LabelsStayBetweenTheRowsOfTheirTable) {
    std::vector<Line> lines = TextFrom(660, 2);
    const auto row = [&](double y, const char* label, const char* sum, const char* last) {
        lines.push_back({80, y, label});
        // A null sum stands for a line with a label only. Then the last text is null as well and
        // must not be used, so one check covers both.
        if (sum) lines.insert(lines.end(), {{300, y, sum}, {380, y, last}});
    };
    row(620, "Net profit", "233", "201");
    row(600, "Other income:", nullptr, nullptr);
    row(580, "Changes in value", "318", "644");
    row(560, "Other changes", "235", "845");
    const std::string text = Described({ShownLines(lines)});
    // The description begins with the two lines of text above, whose words don't matter here.
    // Comparing from the first '|' to the end also proves that nothing follows the last row.
    EXPECT_EQ(text.substr(text.find('|')),
              "|Net profit|233|201|\n|Other income:|||\n|Changes in value|318|644|\n|Other changes|235|845|\n");
}

// A list of contents has lines with dots and others without, and a bill has addresses above its sums.
TEST(Blocks, TextBetweenRowsPartsTables) {
    std::vector<Line> contents, bill;
    // Odd lines have dots and no number in front, even ones a number and no dots. The number of
    // columns thus changes from line to line, and the result must be tabs without any '|'. The
    // dots themselves are dropped: the second line reads "Section\t20".
    for (int i = 0; i < 6; ++i) {
        const double y = 640 - 14 * i;
        const std::string number = std::to_string(i + 1);
        if (i % 2 == 0) contents.push_back({72, y, number});
        contents.push_back({100, y, i % 2 ? "Section .........." : "Chapter"});
        contents.push_back({400, y, number + "0"});
    }
    EXPECT_EQ(Described({ShownLines(contents)}),
              "1\tChapter\t10\nSection\t20\n3\tChapter\t30\nSection\t40\n5\tChapter\t50\nSection\t60\n");
    // Only the first entry names its type. The list takes its element type from that one, and the
    // others are converted to it.
    for (const auto& [y, left, right] : {std::tuple{640, "From", "To"},
                                         {628, "A. Smith", "B. Jones"},
                                         {616, "Harbour 1", "Station Road 2"},
                                         {604, "Bristol", "Leeds"}}) {
        // The heights are whole numbers in the tuple, and braces allow no silent change from an
        // int variable to double, so the cast is needed.
        bill.push_back({72, static_cast<double>(y), left});
        bill.push_back({300, static_cast<double>(y), right});
    }
    // The two rows at 540 and 528 have four columns, and none of these begins where an address
    // does. The gap above them is 64, against 12 within the addresses.
    for (int i = 0; i < 2; ++i) {
        const double y = 540 - 12 * i;
        bill.insert(bill.end(),
                    {{90, y, i ? "Lamps" : "Two visits"}, {200, y, "2,00"}, {260, y, "37,50"}, {340, y, "75,00"}});
    }
    const std::string text = Described({ShownLines(bill)});
    // How the addresses are described is left open. What counts is that both rows stand whole and
    // directly one below the other.
    EXPECT_NE(text.find("|Two visits|2,00|37,50|75,00|\n|Lamps|2,00|37,50|75,00|\n"), text.npos) << text;
}

// What stands around tables may look like the rows of another one that reaches over them.
TEST(Blocks, TheLastLabelOfATableHasItsSecondLine) {
    std::vector<Line> lines;
    std::string described;
    for (int i = 0; i < 4; ++i) {
        const std::string label = std::string(1, static_cast<char>('A' + i)) + "olk:";
        lines.insert(lines.end(), {{72, 640.0 - 36 * i, label, 10, "B"}, {260, 640.0 - 36 * i, "Harbour"}});
        lines.push_back({72, 628.0 - 36 * i, "in grey"});
        described += '|' + label + " in grey|Harbour|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), described);
}

// Below them rows may be as close as lines.
TEST(Blocks, ALabelMayHaveASecondLine) {
    const std::vector<std::vector<std::string>> rows{{"Number:", "A-2041", "Day:", "May 4"},
                                                     {"Shipping", "June 11", "User:", "Lena"},
                                                     {"Status:"},
                                                     {"Name:", "Hugo Berg"},
                                                     {"Telephone:", "555 0123"},
                                                     {"Address:", "Quay 7"},
                                                     {"Post:", "No"}};
    // Each entry is the distance to the row above, so the first is 0 and there must be one for
    // each row. The rows come to stand at 640, 618, 606, 584, 572, 560 and 548.
    const int distances[] = {0, 22, 12, 22, 12, 12, 12};
    std::vector<Line> lines;
    double y = 640;
    for (size_t row = 0; row < rows.size(); ++row) {
        y -= distances[row];
        // Cells fill the columns from the left, so a row with one or two texts leaves the right
        // ones empty. No row may have more than the four places given here.
        for (size_t i = 0; i < rows[row].size(); ++i)
            lines.push_back({std::vector<double>{72, 180, 280, 360}[i], y, rows[row][i]});
    }
    const std::string text = Described({ShownLines(lines)});
    // "Status:" is only 12 below "Shipping", as a second line would be, but must be a row of its
    // own with three empty cells. The search begins in the middle of the row above, so its first
    // cell isn't checked here.
    EXPECT_NE(text.find("|June 11|User:|Lena|\n|Status:||||\n|Name:|"), text.npos) << text;
}

// Four short rows lie far apart, at 297, 284, 270 and 112, between other words and above a line of
// text whose words stand singly. If two tables both took the same row, its words would appear
// twice.
TEST(Blocks, EachTableIsThereOnce) {
    // The places tell where each word begins and ends, as its width can't be had from its length
    // here.
    const struct {
        double left, y, right;
        std::string text;
    } words[] = {
        {30, 415, 50, "5.1."},    {56, 415, 91, "Tables"},    {151, 395, 179, "table"},  {399, 395, 462, "floats"},
        {201, 297, 230, "Data2"}, {255, 297, 291, "0.67890"}, {201, 284, 230, "Data3"},  {255, 284, 291, "0.54321"},
        {201, 270, 230, "Data4"}, {255, 270, 291, "0.09876"}, {201, 112, 230, "Data5"},  {255, 112, 291, "0.11111"},
        {30, 56, 35, "a"},        {40, 56, 53, "bit"},        {58, 56, 102, "cramped."}, {110, 56, 129, "You"},
        {134, 56, 150, "can"},    {155, 56, 172, "add"},      {177, 56, 202, "extra"},   {206, 56, 232, "space"},
        {237, 56, 264, "above"},  {269, 56, 278, "or"},       {283, 56, 310, "below"},   {315, 56, 320, "a"},
        {325, 56, 342, "row"},    {347, 56, 372, "using"},    {444, 56, 462, "and"},     {388, 17, 392, "4"}};
    std::string content;
    for (const auto& [left, y, right, text] : words) {
        // Tz sets the horizontal scale in percent, which squeezes or stretches a word to its given
        // width. "5.1." would take 24 but has only 20, from 30 to 50, so it is shown at about 83.
        // The scale lasts until it is set again, so each word brings its own.
        const double width = 6.0 * static_cast<double>(text.size());
        content += std::to_string(100 * (right - left) / width) + " Tz " + Line{left, y, text}.Shown();
    }
    const std::string text = Described({content});
    // The first and the last place where the word is found are the same only if it doesn't occur
    // twice.
    EXPECT_EQ(text.find("Data4"), text.rfind("Data4")) << text;
}

// The line below their heads is none of a fraction.
TEST(Blocks, NumbersInColumnsAreNoFormula) {
    std::vector<Line> lines;
    for (int row = 0; row < 4; ++row) {
        // The numbers stand at 584, 572 and 560, and the 4 more below the head make room for the
        // rule at 594. Text right above and right below a level line is also what a fraction looks
        // like.
        const double y = 600 - 12 * row - (row > 0 ? 4 : 0);
        const std::string number = std::to_string(row);
        lines.push_back({100, y, row == 0 ? "x" : number + ".5"});
        lines.push_back({140, y, row == 0 ? "y" : "<" + number});
        lines.push_back({180, y, row == 0 ? "z" : number + "0"});
    }
    // The rule reaches from 98 to 194, across all three columns. The result has tabs, so this is
    // neither a formula nor a table with cells.
    EXPECT_EQ(Described({ShownLines(lines) + Rule(98, 594, 96, 0.5)}),
              "x\ty\tz\n1.5\t<1\t10\n2.5\t<2\t20\n3.5\t<3\t30\n");
}

// No gap between them is wider than the others. Typed output has its own blanks.
TEST(Blocks, NumbersOfNarrowColumnsHaveTheirPlaces) {
    // In H the even steps of 25 have to become tabs, though no gap stands out. In F the steps are
    // 29.5, and single blanks are expected instead.
    for (const auto& [font, step, described] :
         {std::tuple{"H", 25.0, "57.6\t47.4\t46.4\t29.1\n"}, std::tuple{"F", 29.5, "57.6 47.4 46.4 29.1\n"}}) {
        std::vector<Line> lines;
        // The place follows from how many numbers are there already: 100, 125, 150 and 175 for a
        // step of 25. The list must therefore start empty for each font.
        for (const char* const number : {"57.6", "47.4", "46.4", "29.1"})
            lines.push_back({100 + step * static_cast<double>(lines.size()), 640, number, 10, font});
        EXPECT_EQ(Described({ShownLines(lines)}), described);
    }
    // The same font and the same steps of 25, but with words at both ends. Even gaps then mean a
    // line that was stretched, so blanks have to part its words and not tabs.
    std::vector<Line> lines;
    for (const char* const word : {"from", "54.1", "10.5", "53.5", "upto"})
        lines.push_back({100 + 25 * static_cast<double>(lines.size()), 640, word, 10, "H"});
    EXPECT_EQ(Described({ShownLines(lines)}), "from 54.1 10.5 53.5 upto\n") << "a justified line";
}

// The head is 18 above the first row, and the five rows follow at 622 down to 574 in steps of 12.
// Each has all three cells, so none of them may be joined to the one above as its second line.
TEST(Blocks, RowsMayBeAsCloseAsLines) {
    std::vector<Line> lines = TextFrom(680, 2);
    lines.insert(lines.end(), {{80, 640, "Group"}, {240, 640, "Hour"}, {340, 640, "Minutes"}});
    const char* const groups[] = {"The Harbour Band", "Lamps", "Benches", "Two Lamps", "Nobody"};
    std::string rows = "|Group|Hour|Minutes|\n";
    for (int i = 0; i < 5; ++i) {
        const std::string hour = std::to_string(i + 11) + ":15", minutes = std::to_string(i + 40);
        lines.insert(lines.end(), {{80, 622.0 - 12 * i, groups[i]}, {240, 622.0 - 12 * i, hour}});
        lines.push_back({340, 622.0 - 12 * i, minutes});
        rows += '|' + std::string(groups[i]) + '|' + hour + '|' + minutes + "|\n";
    }
    const std::string text = Described({ShownLines(lines)});
    EXPECT_EQ(text.substr(text.find('|')), rows);
}

// As those of tasks and of bills, which have no upright lines. Their rows are no further apart than lines.
TEST(Blocks, LevelLinesTellWhereRowsBegin) {
    std::vector<Line> tasks = TextFrom(680, 2);
    // The lines at 640, 628, 616 and 604 are evenly spaced, and "prices" at 628 is the second line
    // of the first task.
    tasks.insert(tasks.end(), {{80, 640, "Ask three firms for their"}, {260, 640, "Ann"}, {340, 640, "March"}});
    tasks.insert(tasks.end(), {{80, 628, "prices"}, {80, 616, "Paint"}, {260, 616, "Ben"}, {340, 616, "April"}});
    tasks.insert(tasks.end(), {{80, 604, "Sweep"}, {260, 604, "Ann"}, {340, 604, "May"}});
    std::string rules;
    // The rules at 649 and 624 enclose the lines at 640 and 628, which makes them one row. Those
    // at 612 and 600 close the rows at 616 and 604.
    for (const double y : {600, 612, 624, 649}) rules += Rule(74, y, 320, 0.5);
    std::string text = Described({ShownLines(tasks) + rules});
    EXPECT_EQ(text.substr(text.find('|')),
              "|Ask three firms for their prices|Ann|March|\n|Paint|Ben|April|\n|Sweep|Ann|May|\n");

    std::vector<Line> bill = TextFrom(680, 2);
    // The height goes down by 12 before its first use, so the first entry stands at 640. Entries
    // then begin at 616 and 592.
    double y = 652;
    std::string rows;
    for (int i = 0; i < 3; ++i) {
        const std::string number = std::to_string(i + 1);
        y -= 12;
        bill.insert(bill.end(), {{80, y, number}, {110, y, "A lamp for the harbour"}, {280, y, number}});
        // Entries in braces are evaluated from left to right. So the price still has the height of
        // its row, and only the foot goes 12 lower. Changing their order would move the price into
        // the second line.
        bill.insert(bill.end(), {{340, y, number + "0.50"}, {110, y -= 12, "with a foot"}});
        rows += "|" + number + "|A lamp for the harbour with a foot|" + number + "|" + number + "0.50|\n";
    }
    // The sums continue at 568 and 556 without any gap. A name at 280 falls into the third column,
    // so two empty cells come before it, and neither line may be joined to the last entry.
    for (const char* const name : {"Net", "Tax"}) bill.insert(bill.end(), {{280, y -= 12, name}, {340, y, "40.25"}});
    text = Described({ShownLines(bill)});
    EXPECT_EQ(text.substr(text.find('|')), rows + "|||Net|40.25|\n|||Tax|40.25|\n");
}

// Neither the list above the headings of minutes nor the title of a table is a part of it, whatever gaps they have.
TEST(Blocks, ATableBeginsAboveItsFirstLine) {
    std::vector<Line> lines{{72, 640, "Here:"}, {140, 640, "Ann Baker, Ben Meyer and the people of the harbour"}};
    // The list at 640 and 626 and the heading at 600 share the column at 140, so gaps alone would
    // let the table begin too early.
    lines.insert(lines.end(), {{72, 626, "Chair:"}, {140, 626, "Ann"}, {140, 600, "Item"}, {360, 600, "Who"}});
    std::string rules;
    for (int i = 0; i < 3; ++i) {
        const double y = 580 - 30 * i;
        lines.insert(lines.end(), {{72, y, std::to_string(i + 1)}, {140, y, "The lamps at the harbour have to be"}});
        lines.insert(lines.end(), {{140, y - 12, "mended before winter."}, {360, y, "Ben"}});
        rules += Rule(68, y + 12, 340, 0.5);
    }
    std::string text = Described({ShownLines(lines) + rules});
    const std::string entry = "|The lamps at the harbour have to be mended before winter.|Ben|\n";
    // The line break in front of the heading's row shows that no cell of the list was put before
    // it. Its first cell is empty, as nothing stands above the numbers.
    EXPECT_NE(text.find("\n||Item|Who|\n|1" + entry + "|2" + entry + "|3" + entry), text.npos) << text;

    std::vector<Line> table = TextFrom(680, 2);
    // The title is itself in two parts with a gap between, at 72 and 124, only 16 above the head
    // of the table.
    table.insert(table.end(), {{72, 636, "Table 1", 10, "B"}, {124, 636, "Hedges", 10, "B"}});
    std::string rows;
    const char* const cells[][4] = {{"Last cut", "wide", "high", "all"},
                                    {"2023", "6", "5", "11"},
                                    {"2024", "9", "1", "10"},
                                    {"2025", "7", "5", "12"}};
    for (int row = 0; row < 4; ++row) {
        rows += '|';
        for (int column = 0; column < 4; ++column) {
            // The first column is at 72, the others at 242, 312 and 382. None of these is where
            // the second part of the title begins.
            table.push_back({72.0 + (column ? 100 + 70 * column : 0), 620.0 - 12 * row, cells[row][column]});
            rows += std::string(cells[row][column]) + '|';
        }
        rows += '\n';
    }
    // The order matters: the line added in the second round stays in the list. It stands at 628,
    // halfway between the title at 636 and the head at 620.
    for (const bool hasSecondLine : {false, true}) {
        if (hasSecondLine) table.push_back({124, 628, "of the harbour", 10, "B"});
        text = Described({ShownLines(table)});
        // Without any '|' the search gives npos, for which substr would throw. Taking the smaller
        // value compares an empty text instead, so that the test goes on and tells which round
        // failed.
        EXPECT_EQ(text.substr(std::min(text.find('|'), text.size())), rows) << hasSecondLine;
    }
}

// Its large letters reach up beside that.
TEST(Blocks, ATitleBesideAnAddressLeavesTheNameAboveThat) {
    // The title's baseline at 667 is next to the street's at 668, but at size 22 it reaches up to
    // the name at 680. The name has to stay a line by itself, and the table begins with the
    // street.
    const std::string text = Described({ShownLines({{72, 680, "Sammy Maystone", 10, "B"},
                                                    {72, 668, "12 Harbour Street"},
                                                    {72, 656, "Bristol BS1 4QA"},
                                                    {72, 644, "sammy@boats.example"},
                                                    {300, 667, "INVOICE", 22},
                                                    {352, 638, "# 1024"}})});
    EXPECT_EQ(text.find("Sammy Maystone\n|12 Harbour Street"), 0u) << text;
}

// The sums of a bill stand closer to each other than its entries do.
TEST(Blocks, EachAmountOfATableHasItsRow) {
    std::vector<Line> lines;
    // Prices end at 300 and amounts at 400. "62.50" takes 30 and so begins at 270. An empty name
    // adds nothing, so no empty text gets onto the page.
    const auto addRow = [&](double y, const std::string& name, const std::string& price, const std::string& amount) {
        if (!name.empty()) lines.push_back({72, y, name});
        lines.push_back({300 - 6.0 * static_cast<double>(price.size()), y, price});
        lines.push_back({400 - 6.0 * static_cast<double>(amount.size()), y, amount});
    };
    addRow(600, "Paint for the doors", "62.50", "1,875.00");
    addRow(580, "Paint for the windows", "28.00", "392.00");
    addRow(560, "Brushes", "4.00", "48.00");
    // From here the rows are 13 apart, and 20 above. "Tax of 19 percent" takes 102 and begins at
    // 198, just where the longest name ends, yet it belongs to the column of prices.
    addRow(540, "", "Subtotal", "2,315.00");
    addRow(527, "", "Tax of 19 percent", "439.85");
    addRow(514, "", "Total", "2,754.85");
    EXPECT_EQ(Described({ShownLines(lines)}),
              "|Paint for the doors|62.50|1,875.00|\n"
              "|Paint for the windows|28.00|392.00|\n"
              "|Brushes|4.00|48.00|\n"
              "||Subtotal|2,315.00|\n"
              "||Tax of 19 percent|439.85|\n"
              "||Total|2,754.85|\n");
}

// The lines of one cell are no closer to each other, but there a sentence seldom ends where a line does.
TEST(Blocks, RowsBelowAHeadMayBeAsCloseAsLines) {
    std::vector<Line> lines = TextFrom(700, 3);
    lines.insert(lines.end(), {{72, 640, "Value"}, {190, 640, "Meaning"}});
    std::string described = "|Value|Meaning|\n";
    // The first row goes down to 616 before it is used, 24 below the head. The others follow at
    // 604, 592 and 580.
    double y = 628;
    for (const auto& [value, meaning] : {std::pair{"MESSY", "They may not be sorted."},
                                         {"SORTED", "They may still overlap."},
                                         {"NOT_OVERLAPPING", "They are not sorted."},
                                         {"TIDY", "They are all of that."}}) {
        // The value lowers the height and its meaning, evaluated after it, uses the new one. Each
        // meaning ends with a full stop, which marks the lines as separate rows.
        lines.insert(lines.end(), {{72, y -= 12, value}, {190, y, meaning}});
        described += std::string("|") + value + '|' + meaning + "|\n";
    }
    const std::string text = Described({ShownLines(lines)});
    EXPECT_EQ(text.substr(text.find('|')), described);
}

// A list of contents has no more than a label, a title and a page's number.
TEST(Blocks, RowsMayBeginWithADayOrANumber) {
    std::vector<Line> lines;
    std::string described;
    double y = 640;
    // Four texts in a line are more than a list of contents would have, so days in front must not
    // turn these lines into one.
    for (const auto& [day, home, guests, result] : {std::tuple{"03.09.", "Altdorf", "Neustadt", "2:1"},
                                                    {"10.09.", "Neustadt", "Seehausen", "0:0"},
                                                    {"11.09.", "Seehausen", "Altdorf", "3:5"}}) {
        lines.insert(lines.end(), {{72, y -= 14, day}, {120, y, home}, {200, y, guests}, {290, y, result}});
        described += std::string("|") + day + '|' + home + '|' + guests + '|' + result + "|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), described);
}

// The longest line of one is no longer than it had to be: there is room up to the other one.
TEST(Blocks, AddressesSideBySideKeepTheirLines) {
    const char* const bill[] = {"BILL TO", "Mrs Clara Wood", "The Oak Street Inn", "77 Oak Street",
                                "Columbus, OH 43206"};
    const char* const ship[] = {"SHIP TO", "The Oak Street Inn", "Rear entrance", "79 Oak Street",
                                "Columbus, OH 43206"};
    std::vector<Line> lines = TextFrom(680, 4);
    std::string rows;
    for (int i = 0; i < 5; ++i) {
        const double y = 620 - 12 * i - (i > 0 ? 2 : 0);
        lines.insert(lines.end(), {{72, y, bill[i]}, {300, y, ship[i]}});
        rows += '|' + std::string(bill[i]) + '|' + ship[i] + "|\n";
    }
    const std::string text = Described({ShownLines(lines)});
    EXPECT_EQ(text.substr(text.find('|')), rows);
}

// No text has room for the one below it, as that of a cell with several lines.
TEST(Blocks, PeopleOfAGroupHaveTheirRows) {
    // Each case gives the sizes of the groups, the places of the columns and the text of the
    // second label. "vice chair" begins with a small letter, as the rest of a broken line would,
    // and must still be a row.
    const struct {
        std::vector<int> groups;
        std::vector<double> columns;
        const char* deputy;
    } cases[] = {
        {{3, 2, 3}, {72, 140}, "Deputy"},          {{3, 3, 3}, {72, 140}, "Deputy"},
        {{3, 3, 3}, {72, 172}, "vice chair"},      {{3, 3, 3}, {72, 192, 312}, "Deputy"},  // as equally wide as labels
        {{3, 3, 3}, {72, 192, 312}, "vice chair"},
    };
    for (const auto& [groups, columns, deputy] : cases) {
        const char* const people[][3] = {
            {"Chair", "Anna Smith", "Basel"}, {deputy, "Bernd Jones", "Riga"}, {"Treasurer", "Clara Miller", "Kiel"}};
        std::vector<Line> lines;
        std::string rows;
        double y = 640;
        for (const int group : groups) {
            // A group of two leaves out the last person, and two columns leave out the town. The
            // height is lowered after each person, the last one included.
            for (int i = 0; i < group; ++i, y -= 12) {
                for (size_t column = 0; column < columns.size(); ++column) {
                    lines.push_back({columns[column], y, people[i][column]});
                    rows += '|' + std::string(people[i][column]);
                }
                rows += "|\n";
            }
            // Together with the step after the last person this makes 24 between groups, against
            // 12 within them. Such gaps look like those between rows of several lines, which these
            // groups are not.
            y -= 12;
        }
        EXPECT_EQ(Described({ShownLines(lines)}), rows);
    }
}

// Each of their lines has something in all columns, too.
TEST(Blocks, CellsOfNarrowColumnsAreNoGroups) {
    const char* const cells[][6] = {
        {"Electric works", "Hartmann", "Lamps in the", "corridor", "until end of", "March"},
        {"Painters Weber", "and sons", "Walls of the", "staircase", "until end of", "April"},
        {"Water company", "Bergmann", "Pipes of the", "basement", "from the end", "of June"},
    };
    std::vector<Line> lines;
    std::string rows;
    for (int row = 0; row < 3; ++row) {
        for (int i = 0; i < 6; ++i) {
            // Halving the index gives the column and its remainder the line. Index 3 is the second
            // line of the middle column, at 182 and 628 in the first row. Rows are 30 apart, so 18
            // lie between the last line of one and the next.
            lines.push_back({72.0 + 110 * (i / 2), 640.0 - 30 * row - 12 * (i % 2), cells[row][i]});
            // The second line of a cell follows after a blank, so three rows are expected and not
            // six.
            rows += (i % 2 ? " " : "|") + std::string(cells[row][i]);
        }
        rows += "|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), rows);
}

// Their widths don't tell it: behind "runs" there was room.
TEST(Blocks, TextsSideBySideAreNoGroups) {
    const char* const texts[][6] = {
        {"The lamp is dark", "all evening", "Please ask the", "committee", "Anna", "and Ida"},
        {"Water runs", "out of it", "Please close the", "valve", "Clara", "at home"},
        {"The door is open", "at night", "Please look for", "Mrs Weber", "Bernd", "Jones"},
    };
    std::vector<Line> lines;
    double y = 640;
    // Each entry is an array of six, which is taken apart by position: a first and a second line
    // for each of the three columns.
    for (const auto& [text, more, what, whatMore, who, whoMore] : texts) {
        lines.insert(lines.end(), {{72, y, text}, {200, y, what}, {300, y, who}});
        lines.insert(lines.end(), {{72, y - 12, more}, {200, y - 12, whatMore}, {300, y - 12, whoMore}});
        y -= 30;
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    // "Water runs" takes 60 of the 128 up to the next column, so "out" would have fitted behind
    // it. The lines must be joined in spite of that: six lines make three rows.
    EXPECT_EQ(std::get<TableBlock>(document.sections.at(0).blocks.at(0)).rows.size(), std::size(texts));
}

TEST(Blocks, TheLastColumnOfLabelsIsAsWideAsTheOthers) {
    std::vector<Line> lines;
    std::string labels;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 3; ++column) {
            const double x = 50 + 140 * column, y = 640 - 46 * row;
            // Street numbers run from 40 to 51 without repeating, so an address in the wrong cell
            // would show.
            const std::string street = std::to_string(40 + 3 * row + column) + " Main Street";
            lines.insert(lines.end(), {{x, y, "Ida Roth"}, {x, y - 12, street}, {x, y - 24, "1234 Oldtown"}});
            labels += "|Ida Roth/" + street + "/1234 Oldtown";
        }
        labels += "|\n";
    }
    std::string text;
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    for (const TableRowBlock& row : std::get<TableBlock>(document.sections.at(0).blocks.at(0)).rows) {
        for (const TableCellBlock& cell : row.cells) {
            // The first paragraph of a cell is known by its address in memory and gets the '|',
            // further ones a '/'. A line joined to the one above would have a blank there instead
            // and fail the comparison.
            for (const ParagraphBlock& one : cell.paragraphs)
                text += (&one == cell.paragraphs.data() ? "|" : "/") + TextOf(one);
        }
        text += "|\n";
    }
    EXPECT_EQ(text, labels);
}

// What is beside two lines stands between them.
TEST(Blocks, CellsMayStandInTheMiddleOfTheirRows) {
    std::vector<Line> lines = TextFrom(680, 2);
    lines.insert(lines.end(), {{72, 640, "lamps"}, {180, 640, "How many there are"}});
    // "keeper" at 620 is in the middle between the two lines beside it, at 626 and 614, and shares
    // its height with neither.
    lines.insert(lines.end(), {{180, 626, "Who looks after them"}, {72, 620, "keeper"}, {180, 614, "in the evening"}});
    // Here it is the other way round: the left cell has two lines, at 600 and 588, and the right
    // one stands between them at 594.
    lines.insert(lines.end(), {{72, 600, "in the"}, {180, 594, "Not at night"}, {72, 588, "harbour"}});
    lines.insert(lines.end(), {{72, 574, "price"}, {180, 574, "Of one lamp"}});
    const std::string text = Described({ShownLines(lines)});
    EXPECT_EQ(text.substr(text.find('|')),
              "|lamps|How many there are|\n|keeper|Who looks after them in the evening|\n"
              "|in the harbour|Not at night|\n|price|Of one lamp|\n");
}

// As in statements. In a list of contents dots lead to one number.
TEST(Blocks, RowsWithDotsBelongToTheirTable) {
    std::vector<Line> lines;
    std::string described;
    for (const char* const label : {"Net income .......", "Shares issued ....", "Total ............"}) {
        // Each row adds four texts, so the height falls by 16 from row to row: 640, 624 and 608.
        const double y = 640 - 4 * static_cast<double>(lines.size());
        // Three numbers follow the dots. All labels have 18 characters and so end at 180, well
        // before the first number, and the dots are expected to stay in the cell.
        lines.insert(lines.end(), {{72, y, label}, {220, y, "1"}, {270, y, "42"}, {320, y, "43"}});
        described += std::string("|") + label + "|1|42|43|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), described);
}

// What dots lead to its price is no row of such a table.
TEST(Blocks, ADishMayHaveNoDots) {
    // The dish without dots becomes a table of one row, while its neighbours keep their tabs and
    // lose their dots. It must not draw them in as further rows.
    EXPECT_EQ(Described({ShownLines({{100, 640, "Soup .............................. 4.50"},
                                     {72, 626, "2."},
                                     {100, 626, "Fish"},
                                     {400, 626, "12.50"},
                                     {100, 612, "Salad ............................. 3.50"}})}),
              "Soup\t4.50\n|2.|Fish|12.50|\nSalad\t3.50\n");
}

// A heading over an amount also covers the column of its currency sign, so its cell has to span
// both.
TEST(Blocks, HeadingsOfATableReachOverItsColumns) {
    std::vector<Line> lines = TextFrom(660, 2);
    lines.insert(lines.end(), {{176, 612, "Group equity"}, {316, 612, "Total value"}});
    for (int i = 0; i < 4; ++i) {
        const double y = 590 - 20 * i;
        const std::string sum = std::to_string(i + 3);
        lines.insert(lines.end(), {{80, y, "Balance " + sum}, {180, y, "$"}, {240, y, "7" + sum + "1"}});
        lines.insert(lines.end(), {{320, y, "$"}, {360, y, "8" + sum + "1"}});
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    // The text above the table is the first block, so the table is the second.
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(1));
    std::string cells;
    for (const TableCellBlock& cell : table.rows[0].cells) {
        cells += std::to_string(cell.columns) + ' ';
        if (!cell.paragraphs.empty()) cells += TextOf(cell.paragraphs[0]) + ' ';
    }
    // The numbers are how many columns each cell spans: one empty cell above the names, then two
    // headings over two columns each, five columns in all.
    EXPECT_EQ(cells, "1 2 Group equity 2 Total value ");
}

// Else numbers break, or stand below the heading of another year.
TEST(Blocks, HeadingsOverColumnsOfNumbersMakeNoneWider) {
    // Both headings take 120, from 150 to 270 and from 280 to 400, so neither fits above one
    // column of 65.
    std::vector<Line> lines{{150, 640, "Aluminium oxide, all"}, {280, 640, "Silicon carbide, raw"}};
    for (int i = 0; i < 5; ++i) {
        const double y = 626 - 14 * i;
        lines.push_back({72, y, i == 0 ? "Country" : "Land " + std::to_string(i)});
        for (int column = 0; column < 4; ++column) {
            const std::string number = i == 0 ? "2009" : std::to_string(i + column) + ",087,948";
            // The numbers end at 210, 275, 340 and 405. The sum in front has one digit at most, so
            // each long number takes 54 and leaves 11 before the next column.
            lines.push_back({210.0 + 65 * column - 6.0 * static_cast<double>(number.size()), y, number});
        }
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    ASSERT_EQ(table.widths.size(), 5);
    // These two columns have numbers on both sides, so the distance between the ends tells their
    // width. Had a heading been pressed into one of them, it would be far wider than 65.
    for (const size_t column : {2, 3}) EXPECT_NEAR(table.widths[column], 65, 6);
    ASSERT_EQ(table.rows[0].cells.size(), 3);
    EXPECT_EQ(table.rows[0].cells[1].columns, 2);
    EXPECT_EQ(table.rows[0].cells[2].columns, 2);
}

// Numbers may be much shorter than their headings, and begin below them.
TEST(Blocks, HeadingsOfShortNumbersHaveTheirRoom) {
    std::vector<Line> lines;
    for (int i = 0; i < 5; ++i) {
        const double y = 640 - 14 * i;
        lines.push_back({72, y, i == 0 ? "Article" : "Harbour light"});
        // "Withheld" takes 48 of the 60 for a column, while the numbers below have one digit. A
        // width taken from the numbers alone would break the heading.
        for (int column = 0; column < 3; ++column)
            lines.push_back({170.0 + 60 * column, y, i == 0 ? "Withheld" : std::to_string(i + column)});
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    ASSERT_EQ(table.widths.size(), 4);
    for (const TableCellBlock& cell : table.rows[0].cells) {
        const ParagraphBlock& text = cell.paragraphs.at(0);
        // What is left of the column without the padding on both sides. The indents of the
        // paragraph are taken off below, so this holds for any alignment.
        const double room = table.widths[static_cast<size_t>(cell.column)] - 2 * table.sidePadding;
        EXPECT_GE(room - text.start - text.end, 6 * static_cast<double>(TextOf(text).size()));
    }
}

// The sign of a currency stands at the side of its column.
TEST(Blocks, AmountsKeepTheirDistanceFromTheirCurrency) {
    std::vector<Line> lines;
    for (int i = 0; i < 4; ++i) {
        const double y = 640 - 14 * i;
        lines.push_back({72, y, "Lamp"});
        for (const double x : {200, 290}) {
            if (i % 3 == 0) lines.push_back({x, y, "$"});
            // Both forms end 65 behind the place of the sign: 29 and 36 for "959.00", 17 and 48
            // for "6,959.00". Only the first and the last row have a sign.
            lines.push_back({i % 3 == 0 ? x + 29 : x + 17, y, i % 3 == 0 ? "959.00" : "6,959.00"});
        }
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    ASSERT_EQ(table.rows[0].cells.size(), 3);
    const ParagraphBlock& text = table.rows[0].cells[1].paragraphs.at(0);
    ASSERT_EQ(text.tabs.size(), 1);
    // The sign and its amount share a cell and a tab stands between them. Its distance from the
    // start of the text must be the 29 from the page, not the 17 of the longer amounts.
    EXPECT_NEAR(text.tabs[0].position - text.start, 29, 1);
}

// Another font may be a little wider, and then "4.053,67" would be two lines.
TEST(Blocks, LinesReachOverThePaddingOfTheirCellsBeforeTheyBreak) {
    constexpr double kWider = 1.1;
    std::vector<Line> lines;
    double y = 640;
    for (const std::string amount : {"9.50", "4.053,67", "1.007,25", "7.25"}) {
        lines.insert(lines.end(), {{72, y, "Anchor"}, {116, y, "a piece"}});
        // Amounts end at 216, so "4.053,67" begins at 168, only 10 behind the end of "a piece".
        // The columns are thus narrow for any wider font.
        lines.push_back({216 - 6.0 * static_cast<double>(amount.size()), y, amount});
        y -= 20;
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    for (const TableRowBlock& row : table.rows) {
        for (const TableCellBlock& cell : row.cells) {
            const ParagraphBlock& text = cell.paragraphs.at(0);
            const double room = table.widths[static_cast<size_t>(cell.column)] - 2 * table.sidePadding;
            // For "4.053,67" a tenth more means 52.8 instead of 48. Where padding leaves too
            // little, a negative indent adds to the room. The 0.01 allows for rounding.
            EXPECT_GE(room - text.start - text.end, kWider * 6 * static_cast<double>(TextOf(text).size()) - 0.01);
        }
    }
}

// Some colours lie behind every other row, and no line says how wide the table is.
TEST(Blocks, ATableIsAsWideAsTheColoursBehindItsRows) {
    std::vector<Line> lines;
    std::string grounds = "0.9 g\n";
    for (int i = 0; i < 6; ++i) {
        const double y = 640 - 20 * i;
        const std::string number = std::to_string(i + 1);
        lines.insert(lines.end(), {{80, y, "Lamp " + number}, {200, y, number + "1.50"}, {300, y, number + "2"}});
        // Every second row gets a ground from 6 below its baseline to 14 above, exactly the 20
        // between rows. It reaches from 72 to 342, far beyond the last numbers, which begin at
        // 300.
        if (i % 2) grounds += Rule(72, y - 6, 270, 20);
    }
    // The grounds have to come first, as later content is painted over earlier. The colour then
    // goes back to black, or the text would be as grey as they are.
    const DocumentBlocks document = BlocksOf({grounds + "0 g\n" + ShownLines(lines)});
    const std::vector<double>& widths = std::get<TableBlock>(document.sections.at(0).blocks.at(0)).widths;
    EXPECT_NEAR(std::accumulate(widths.begin(), widths.end(), 0.0), 270, 0.5);
}

}  // namespace tavro
