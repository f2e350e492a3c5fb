/*
 * Builds small pages out of texts at chosen places and compares what the engine reads from them
 * with the rows, columns or running text they should give. Many cases gather the expected
 * description in the loop that places the texts, pass the lines through ShownLines as page
 * content, and compare it with Described, where rows read |a|b| and columns follow a line like "2
 * columns:". Others look into the blocks from BlocksOf for widths, breaks or frames, and two fill
 * a PageSheet by hand for FindTablesOfLines. Heights grow upwards, and a letter counts as 6 wide
 * at the usual size. The order of the lines matters too, as it is the order in which the page is
 * written.
 */
#include <gtest/gtest.h>

#include <array>
#include <sstream>

#include "engine/blocks/tables/line_tables.h"
#include "small_documents.h"

// What stands together on the page stays together, whatever it was taken for.
namespace tavro {
namespace {

// Gives 1000, 1037, 1074 and so on, different for each i and four digits long up to i = 243
// (9991). Equal lengths keep the numbers flush on both sides, and a row in the wrong place shows
// at once.
std::string NumberOf(int i) {
    return std::to_string(1000 + 37 * i);
}

TEST(KeptPlaces, ListsSideBySideAreOneTable) {
    std::vector<Line> lines;
    std::string rows;
    for (int i = 0; i < 12; ++i) {
        const double y = 640 - 13 * i;
        const std::string name = "Ida Roth" + std::string(1, static_cast<char>('a' + i)), number = "555 " + NumberOf(i);
        // Four texts at one height make one row. Row 0 has to read |Ida Rotha|555 1000|Hugo
        // Berg|1000|, so a reading that takes the two lists for columns would put 555 1000 at the
        // end of a row and fail.
        lines.insert(lines.end(), {{72, y, name}, {190, y, number}, {290, y, "Hugo Berg"}, {400, y, NumberOf(i)}});
        rows += '|' + name + '|' + number + "|Hugo Berg|" + NumberOf(i) + "|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), rows);
}

// As on a board with prices, where a heading moves what is below it.
TEST(KeptPlaces, ListsWithTheirOwnHeightsStayInColumns) {
    std::vector<Line> lines;
    std::string lists[2];
    for (const size_t side : {0, 1}) {
        const double x = side == 0 ? 40 : 260;
        for (int i = 0; i < 12; ++i) {
            // From the fifth entry on the right list stands 3.5 lower: entry 4 is at 588 on the
            // left and at 584.5 on the right. The first four are level, so the page looks like one
            // table at its top and like two lists below.
            const double y = 640 - 13 * i - (side == 1 && i > 3 ? 3.5 : 0);
            const std::string name = (i % 2 ? "Lamp" : "Lamp and oil") + std::string(1, static_cast<char>('a' + i)),
                              price = NumberOf(i) + ".50";
            lines.insert(lines.end(), {{x, y, name}, {x + 150, y, price}});
            lists[side] += '|' + name + '|' + price + "|\n";
        }
        // These are all equally long, as the lines of running text.
        for (int i = 0; i < 4; ++i) {
            // The .0 makes the height a double. An int that is no constant would be a narrowing
            // conversion in these braces and wouldn't compile.
            lines.insert(lines.end(), {{x, 440.0 - 13 * i, "The old tent"}, {x + 120, 440.0 - 13 * i, "Ida Eva Berg"}});
            lists[side] += "|The old tent|Ida Eva Berg|\n";
        }
    }
    // The whole left list comes before the right one, with its pairs of equal length as rows of
    // two cells at its end.
    EXPECT_EQ(Described({ShownLines(lines)}), "2 columns:\n" + lists[0] + lists[1]);
}

// The prices have a column of their own, and come back to their names.
TEST(KeptPlaces, RunningTextBesideAListOfPricesStaysInItsColumn) {
    // Some lines end with numbers, one below the other, as those of a list do.
    const std::string text[] = {"the lamps of the old harbour burn 12", "the lamps of the old harbour burn 12",
                                "of the days when nobody needs them."};
    std::vector<Line> lines;
    std::string column;
    for (int i = 0; i < 24; ++i) {
        const double y = 640 - 12 * i;
        // The longest of these texts has 36 letters. In the left column it reaches from 40 to 256,
        // so just 4 are left before the right one at 260, less than a letter.
        lines.push_back({260, y, text[i % 3]});
        // Entry 17 takes the text that ends with a full stop, as 17 % 3 is 2, so the paragraph is
        // complete where the prices begin. Rows 18 to 23 follow in the same column at the same
        // distance of 12.
        if (i < 18) {
            lines.push_back({40, y, text[i % 3]});
            column += (i > 0 ? " " : "") + text[i % 3];
        } else {
            lines.insert(lines.end(), {{40, y, "Tea"}, {190, y, std::to_string(i) + ".50"}});
        }
    }
    const std::string described = Described({ShownLines(lines)});
    // Just the beginning is compared: the left text as one paragraph and the first two rows. That
    // is enough to see that the prices at 190 came back to their names and took no line of the
    // right column with them.
    EXPECT_TRUE(described.starts_with("2 columns:\n" + column + "\n|Tea|18.50|\n|Tea|19.50|\n")) << described;
}

// Its labels have no place in any order. What stands below them are short paragraphs with formulas.
TEST(KeptPlaces, ADiagramInAColumnLeavesTheOtherOneItsText) {
    const std::string text[] = {"the lamps of the old harbour are", "lit at night when boats come home",
                                "and nobody needs them in daytime."};
    const char* const labels[] = {"Harbour", "Old bridge", "12", "Basin", "North gate 7", "Tower", "40 m", "Depot"};
    std::vector<Line> lines;
    std::string column;
    // The labels go down by 7 from 640 to 591 and change sides between 40 and 150, so no two share
    // a height, and each is nearer to its neighbours than the lines of a text are.
    for (size_t i = 0; i < 8; ++i) lines.push_back({i % 2 ? 150.0 : 40.0, 640 - 7 * static_cast<double>(i), labels[i]});
    for (int i = 0; i < 30; ++i) {
        const double y = 580 - 12 * i;
        // Of each five steps three are text, one is a formula half a line lower, and one stays
        // empty. For i = 3 the line would be at 544, and the formula stands at 538.
        if (i % 5 < 3) lines.push_back({40, y, text[i % 5]});
        if (i % 5 == 3) lines.insert(lines.end(), {{100, y - 6, "v = " + std::to_string(i)}, {220, y - 6, "\\(1\\)"}});
    }
    for (int i = 0; i < 30; ++i) {
        lines.push_back({270, 640.0 - 12 * i, text[i % 3]});
        column += (i > 0 ? " " : "") + text[i % 3];
    }
    const std::string described = Described({ShownLines(lines)});
    // The first label has to open the left column and the right text has to end the page in one
    // piece. How the other labels and the formulas are read is left open, so a change there
    // doesn't fail this.
    EXPECT_TRUE(described.starts_with("2 columns:\nHarbour\n") && described.ends_with('\n' + column + '\n'))
        << described;
}

// Its amounts stand a little lower than their texts, and its conditions in two columns.
TEST(KeptPlaces, AmountsOfAnInvoiceStayWithTheirTexts) {
    // Insurance at 601 lies between two amounts, 631.18 at 605 and 728.34 at 598. It is 3 above
    // its own and 4 below the other, so a reading by height has little to go by.
    std::vector<Line> lines{{125, 585, "109.18", 9}, {325, 605, "631.18", 7},     {250, 601, "Insurance", 9},
                            {325, 598, "728.34", 9}, {250, 588, "Net amount", 8}, {325, 586, "756.84", 8}};
    for (int i = 0; i < 10; ++i) {
        const std::string text =
            i % 2 ? "who buys a lamp has to tell us of each fault" : "it is ours until all of it is paid for by you";
        // The left conditions go from 470 down to 430 and the right ones from 400 to 360, so no
        // line of one column has one of the other beside it.
        lines.push_back({i < 5 ? 50.0 : 260.0, i < 5 ? 470.0 - 10 * i : 450.0 - 10 * i, text, 7});
    }
    const std::string described = Described({ShownLines(lines)});
    EXPECT_NE(described.find("Insurance|728.34"), described.npos) << described;
}

// Nothing but the order in which they are written tells them from rows.
TEST(KeptPlaces, VersesStayInTheirColumn) {
    const std::string verse[] = {"The lamps are lit", "It is winter now", "The boats are home",
                                 "And all sleep in the old harbour."};
    std::vector<Line> lines;
    std::string columns;
    for (const size_t side : {0, 1}) {
        for (size_t i = 0; i < 11; ++i) {
            lines.push_back({side == 0 ? 72.0 : 290.0, 640.0 - 12 * static_cast<double>(i + i / 4), verse[i % 4]});
            columns += lines.back().text + '\n';
        }
    }
    // All of the left column is pushed before the right one, and each line of a verse has to stay
    // a line of its own rather than join a paragraph.
    EXPECT_EQ(Described({ShownLines(lines)}), "2 columns:\n" + columns);
}

// Two words of a song, or a dish and its price, stand in the middle of their column, and none beside one of the other.
TEST(KeptPlaces, CentredLinesStayInTheirColumn) {
    const char* const texts[] = {"Lamps", "Winter lamps", "4.50", "Boats of the harbour"};
    // None of these is a multiple of the line distance 13, so no line of one side is level with
    // one of the other. The nearest ones are 5, 3 and 4 apart: 16 is one line and 3, and 30 is two
    // lines and 4.
    for (const double lower : {5.0, 16.0, -30.0}) {
        std::vector<Line> lines;
        std::string columns;
        for (const size_t side : {0, 1}) {
            for (size_t i = 0; i < 16; ++i) {
                // Adding the side shifts the texts by one, so lines of the same number differ in
                // text and width between the columns.
                const std::string text = texts[(i + side) % 4];
                const double y = 600 - 13 * static_cast<double>(i + i / 4) - (side == 0 ? 0 : lower);
                // Half of a text is 3 for each letter, which puts its middle on 140 or 360. Winter
                // lamps with 12 letters starts at 104 and ends at 176.
                lines.push_back({(side == 0 ? 140 : 360) - 3 * static_cast<double>(text.size()), y, text});
                columns += text + '\n';
            }
        }
        EXPECT_EQ(Described({ShownLines(lines)}), "2 columns:\n" + columns) << lower;
    }
}

// The last line of a text above them is no part of the first column, and its other lines end where they did.
TEST(KeptPlaces, ATextAboveCentredColumnsStaysAsWide) {
    std::vector<Line> lines;
    for (int i = 0; i < 4; ++i)
        lines.push_back({72, 700.0 - 12 * i, "the lamps of the old harbour are lit at night when the boats"});
    // It goes on at the distance of 12 from the line at 664, but it is short and at the left
    // margin, just above the first column. Taken for a part of that column, it would be missing
    // from the paragraph above.
    lines.push_back({72, 652, "come home."});
    for (const size_t side : {0, 1}) {
        for (size_t i = 0; i < 16; ++i) {
            // A braced list can't take an index, so it becomes a std::array first. The string
            // copies the letters, and nothing refers to that array after this statement.
            const std::string text =
                std::array{"Lamps", "Winter lamps", "Ida Berg", "Boats of the harbour"}[(i + side) % 4];
            const double y = 600 - 13 * static_cast<double>(i + i / 4) - (side == 0 ? 0 : 5);
            lines.push_back({(side == 0 ? 140 : 370) - 3 * static_cast<double>(text.size()), y, text});
        }
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    // The size checks stop the test here, as the lines below read the first section and its first
    // block by index.
    ASSERT_EQ(document.sections.size(), 2);
    ASSERT_EQ(document.sections[0].blocks.size(), 1);
    const auto& text = std::get<ParagraphBlock>(document.sections[0].blocks[0]);
    EXPECT_TRUE(TextOf(text).ends_with("come home.")) << TextOf(text);
    EXPECT_NEAR(document.sections[0].start + text.start, 72, 1);
    // The right edge is reckoned from what the section and the paragraph leave free at the end. A
    // line of 60 letters starts at 72 and is 360 wide, so it has to come out near 432. A paragraph
    // measured by its last line alone would end far before that.
    EXPECT_NEAR(document.sections[0].width - document.sections[0].end - text.end, 72 + 6 * 60, 3);
}

// Some programs write a table column by column. Its cells have one to three lines, around the middle of their row.
TEST(KeptPlaces, CentredCellsOfSeveralLinesStayInTheirRow) {
    const char* const texts[] = {"Lamps", "Winter lamps", "Ida Berg", "Boats of the harbour"};
    std::vector<Line> lines;
    for (const size_t side : {0, 1}) {
        const double size = side == 0 ? 10 : 7;
        for (size_t row = 0; row < 12; ++row) {
            // The two sides have unlike numbers of lines: row 0 has one on the left and two on the
            // right, row 3 one and three, and row 4 two and one. So few rows have lines at equal
            // heights in both cells.
            const size_t count = 1 + (side == 0 ? row : row / 2 + 1) % 3;
            for (size_t i = 0; i < count; ++i) {
                const std::string text = texts[(row + i + side) % 4];
                // The lines are spread evenly around the middle. Three lines of size 10 stand 11.5
                // above it, on it and 11.5 below. Both numbers become doubles before they are
                // subtracted, as an unsigned difference would wrap for the lower lines.
                const double middle = 640 - 42 * static_cast<double>(row),
                             above = (static_cast<double>(count - 1) / 2 - static_cast<double>(i)) * 1.15 * size;
                // The last term lowers each line by 0.3 of its size, since the height given is
                // that of the foot of its letters and not of their middle.
                lines.push_back({(side == 0 ? 140 : 360) - 0.3 * size * static_cast<double>(text.size()),
                                 middle + above - 0.3 * size, text, size});
            }
        }
    }
    const std::string text = Described({ShownLines(lines)});
    // One table is wanted, whatever its cells look like. The description uses the word columns
    // just in the line that opens them, and no text here has it.
    EXPECT_EQ(text.find("columns"), text.npos) << text;
}

// A long text in the middle of its column has room for its lines beside a narrow one.
TEST(KeptPlaces, CentredColumnsMayBeOfUnlikeWidths) {
    std::vector<Line> lines;
    for (int i = 0; i < 20; ++i) {
        const std::string wide = i % 2 ? "the lamps of the old harbour are lit again" : "all boats are home",
                          narrow = i % 2 ? "it is winter" : "lamps";
        // The wide texts have 42 or 18 letters, so they start at 64 or 136 and end at 316 or 244.
        // The narrow ones start at 364 or 385. As the lines are 14 and 13 apart, the heights of
        // the two sides drift against each other.
        lines.push_back({190 - 3.0 * static_cast<double>(wide.size()), 640.0 - 14 * i, wide});
        lines.push_back({400 - 3.0 * static_cast<double>(narrow.size()), 633.0 - 13 * i, narrow});
    }
    // The loop adds the sides in turns, and this puts the left lines before the right ones, as
    // false sorts before true. The sort is stable, so each side keeps its lines from top to
    // bottom. The bound 320 lies between 316, where the left ones end, and 364.
    std::ranges::stable_sort(lines, {}, [](const Line& line) { return line.x > 320; });
    const DocumentSection section = BlocksOf({ShownLines(lines)}).sections.at(0);
    EXPECT_EQ(section.columns, 2);
    EXPECT_LE(section.start, 64);  // where its longest lines begin
}

// So are these, but nothing parts them into verses.
TEST(KeptPlaces, AnswersWrittenBehindAllQuestionsStayBesideThem) {
    std::vector<Line> lines;
    std::string rows;
    for (int i = 0; i < 10; ++i)
        lines.push_back({72, 640.0 - 14 * i, i % 2 ? "Name of the doctor" : "Name of the child"});
    for (int i = 0; i < 10; ++i) {
        // Each answer has the height of its question, though it comes ten lines later in the
        // content. The columns must be found as rows here, unlike the verses with the same order
        // of writing.
        lines.push_back({290, 640.0 - 14 * i, i % 4 ? "Eva Ida Berg" : "Doctor Konrad Bergmann senior"});
        // The first ten lines are the questions, so line i is the one beside the answer just
        // added.
        rows += '|' + lines[static_cast<size_t>(i)].text + '|' + lines.back().text + "|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), rows);
}

// As word processors set it: the text in its cells stands below that of the column.
TEST(KeptPlaces, ATableWithLinesStaysInItsColumn) {
    std::vector<Line> lines;
    std::string left, right, drawn, rows;
    for (int i = 0; i < 20; ++i) {
        lines.push_back({60, 640.0 - 12 * i, i < 19 ? "the lamps of the old harbour are" : "lit."});
        left += (i > 0 ? " " : "") + lines.back().text;
        if (i >= 12) continue;
        // This text starts at 520, well below the last row at 586, and has the same left edge of
        // 270 as the cells. Its twelve lines end at 388, and the twenty of the left column at 412.
        lines.push_back({270, 520.0 - 12 * i, i < 11 ? "the lamps of the old harbour are" : "lit."});
        right += (i > 0 ? " " : "") + lines.back().text;
    }
    for (int i = 0; i < 4; ++i) {
        const double y = 640 - 18 * i;
        lines.insert(lines.end(), {{270, y, NumberOf(i)}, {370, y, "Lamp"}});
        rows += '|' + NumberOf(i) + "|Lamp|\n";
    }
    // Five rules from 652 down to 580 close four rows of 18, so the text at 640 stands between 652
    // and 634. The upright ones start at 580 and are 72 high. The left border is at 264.6, a
    // little outside the edge of the column at 270.
    for (int i = 0; i < 5; ++i) drawn += Rule(264.6, 652 - 18 * i, 200, 0.5);
    for (const double x : {264.6, 364.6, 464.6}) drawn += Rule(x, 580, 0.5, 72);
    // The table has to come between the two texts, at the top of the second column, and not above
    // both columns.
    EXPECT_EQ(Described({drawn + ShownLines(lines)}), "2 columns:\n" + left + '\n' + rows + right + '\n');
}

// Three words fill such a line, and the gaps between them say nothing.
TEST(KeptPlaces, NarrowJustifiedColumnsStayRunningText) {
    const std::string text[] = {"and the lamps of the harbour", "harbour which shone", "fishermen which see"};
    std::string content, column;
    for (const double x : {60.0, 270.0}) {
        for (int i = 0; i < 16; ++i) {
            const std::string& line = text[i % 3];
            const double blanks = static_cast<double>(std::ranges::count(line, ' '));
            // The room that a line lacks is shared among its blanks. The first text has 28 letters
            // and the others 19 with two blanks, so each blank grows by 6 * 9 / 2 = 27, to 33 in
            // all. No text is longer than the first, so the difference can't wrap.
            const double room = 6 * static_cast<double>(text[0].size() - line.size()) / blanks;
            // Tw sets the space that is added to each blank and stays in force until it is set
            // again. So each line gets its own, and the full ones get zero.
            content += std::to_string(room) + " Tw " + Line{x, 640.0 - 12 * i, line}.Shown();
            // A blank joins the two columns as well: the text of the first one goes on in the
            // second, and the whole is one paragraph.
            column += (column.empty() ? "" : " ") + line;
        }
    }
    EXPECT_EQ(Described({content}), "2 columns:\n" + column + '\n');
}

// Its lines stand anywhere beside those of the text. As in a leaflet, or in a recipe.
TEST(KeptPlaces, AListBesideRunningTextIsAColumn) {
    std::vector<Line> lines;
    std::string rows, text;
    for (int i = 0; i < 9; ++i) {
        const double y = 640 - 16 * i;
        const std::string day = std::to_string(i + 1) + " May";
        lines.insert(lines.end(), {{50, y, day}, {110, y, i % 2 ? "Lamps" : "Boats at night"}});
        rows += '|' + day + '|' + lines.back().text + "|\n";
    }
    for (int i = 0; i < 12; ++i) {
        // These lines are 13 apart and the entries of the list 16. Just the first ones are level,
        // as the next common height would be 208 lower, below the end of both.
        lines.push_back({250, 640.0 - 13 * i, i < 11 ? "the lamps of the old harbour are" : "lit."});
        text += (i > 0 ? " " : "") + lines.back().text;
    }
    EXPECT_EQ(Described({ShownLines(lines)}), "2 columns:\n" + rows + text + '\n');
}

TEST(KeptPlaces, ATextBelowTwoOfThreeColumnsStandsBelowAll) {
    const std::string text = "the lamps of the old";
    std::vector<Line> lines;
    std::string columns;
    for (const double x : {50.0, 190.0, 330.0}) {
        // The first column ends at 544 with nine lines, the other two at 508 with twelve, so the
        // room under the first is open.
        const int last = x == 50 ? 8 : 11;
        for (int i = 0; i <= last; ++i) {
            lines.push_back({x, 640.0 - 12 * i, i < last ? text : "harbour."});
            columns += lines.back().text + (i < last ? " " : "\n");
        }
    }
    // 41 letters from 50 reach to 296. That goes past the start of the second column at 190 but
    // not to the third at 330. It must not be read as the end of the first column, so it is
    // expected behind the third.
    lines.push_back({50, 490, "Whoever wants to see them comes at night."});
    EXPECT_EQ(Described({ShownLines(lines)}), "3 columns:\n" + columns + lines.back().text + '\n');
}

TEST(KeptPlaces, ATableCloseAboveColumnsKeepsItsRows) {
    std::vector<Line> lines;
    std::string rows;
    for (int i = 0; i < 3; ++i) {
        const double y = 640 - 18 * i;
        // The last row is at 604 and the columns start at 590. These 14 are less than the 18
        // between the rows, so distance alone would take the first lines of the columns into the
        // table.
        lines.insert(lines.end(), {{76, y, "Day " + NumberOf(i)}, {180, y, "Concert"}, {360, y, "Church"}});
        rows += "|Day " + NumberOf(i) + "|Concert|Church|\n";
    }
    for (const double x : {72.0, 300.0}) {
        for (int i = 0; i < 8; ++i) lines.push_back({x, 590.0 - 12 * i, "the lamps of the old harbour are"});
    }
    const std::string text = Described({ShownLines(lines)});
    EXPECT_TRUE(text.starts_with(rows + "2 columns:\n")) << text;
}

TEST(KeptPlaces, RunningTextThatEndsLinesWithDatesIsNoList) {
    std::vector<Line> lines;
    std::string text;
    for (int i = 0; i < 5; ++i) {
        // The dates stand exactly below each other, since the lines are equally long, just as a
        // column of amounts would. A single blank is in front of them, and all five lines have to
        // become one paragraph.
        lines.push_back(
            {72, 640.0 - 12 * i, "the lamps of the old harbour are lit until 31.12.201" + std::to_string(i)});
        text += (i > 0 ? " " : "") + lines.back().text;
    }
    EXPECT_EQ(Described({ShownLines(lines)}), text + "\n");
}

// The data of a bill go on below the address beside them. Their labels would have had room beside each other.
TEST(KeptPlaces, RowsWithNothingInTheirFirstCellStayRows) {
    const std::string rows[][3] = {
        {"12 Mill Lane", "Bill no.", "2024-117"}, {"Bristol", "Date", "4 May 2024"}, {"", "Customer", "3381"}};
    std::vector<Line> lines;
    std::string described;
    for (const auto& row : rows) {
        // The height follows from the number of texts so far: 0, 3 and 6 give 640, 628 and 616.
        // This works as both rows before the last one are full.
        const double y = 640.0 - 4 * static_cast<double>(lines.size());
        for (size_t i = 0; i < 3; ++i) {
            // An empty text places nothing on the page, but its cell is still expected, so the
            // last row reads ||Customer|3381|.
            if (!row[i].empty()) lines.push_back({std::array{72.0, 330.0, 420.0}[i], y, row[i]});
            described += '|' + row[i];
        }
        described += "|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), described);
}

// Half a line lower than what stands beside them, they are no rows with a distance of their own.
TEST(KeptPlaces, HoursInTheMiddleOfTheirRowsStayInTheirColumn) {
    std::vector<Line> lines{{72, 657, "Time"}, {160, 657, "Monday"}, {260, 657, "Tuesday"}, {360, 657, "Friday"}};
    std::string rows = "|Time|Monday|Tuesday|Friday|\n";
    for (int i = 0; i < 5; ++i) {
        const double y = 640 - 29 * i;
        const std::string hour = std::to_string(i + 8) + ".00", room = "Room " + std::to_string(i);
        // The hour is 5.8 below the first line of its row and 5.8 above the second, which is 11.6
        // lower: 634.2 between 640 and 628.4 for the first one.
        lines.push_back({72, y - 5.8, hour});
        for (const double x : {160.0, 260.0, 360.0}) lines.insert(lines.end(), {{x, y, "Art"}, {x, y - 11.6, room}});
        // Each height gives a row of its own. The hour stands alone in the middle one, in the
        // first column, and the cells above and below it are empty.
        rows += "||Art|Art|Art|\n|" + hour + "||||\n||" + room + '|' + room + '|' + room + "|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), rows);
}

// Long names leave no more than a blank in front of their numbers.
TEST(KeptPlaces, EntriesWithNarrowGapsKeepTheirLines) {
    std::vector<Line> lines{{40, 670, "Members", 14}};
    const std::string names[] = {"Ida Roth", "Konrad Bergman", "Konrad Bergmann"};
    const size_t order[] = {0, 1, 2, 2, 1, 2};
    for (const double x : {40.0, 195.0}) {
        for (int i = 0; i < 12; ++i) {
            const double y = 640 - 12 * i;
            // Konrad Bergman ends 6 before its date and Konrad Bergmann right where the date
            // starts. The dates of the left list end at 190, 5 before the right list begins, so
            // the gaps between the lists are no wider than those within them.
            lines.insert(lines.end(), {{x, y, names[order[i % 6]]}, {x + 90, y, std::to_string(10 + i) + ".11.2025"}});
        }
    }
    std::istringstream text(Described({ShownLines(lines)}));
    for (std::string line; std::getline(text, line);) {
        const size_t first = line.find(".11."), last = line.rfind(".11.");
        // Whether the lists come out as columns or as one table is left open. But if a line has
        // two dates, their days must be equal, as entry i of both lists has the same one. The days
        // run from 10 to 21, so two digits are before each match. A line without a date passes, as
        // both searches find nothing.
        EXPECT_TRUE(first == last || line.substr(first - 2, 2) == line.substr(last - 2, 2)) << line;
    }
}

// One that leaves its number no room at all has it in the next line.
TEST(KeptPlaces, ALongNameDoesNotJoinTheEntryAbove) {
    std::vector<Line> lines;
    double y = 640;
    for (int i = 0; i < 12; ++i, y -= 14) {
        const bool isLong = i == 1 || i == 5 || i == 9;
        // The long name has 21 letters and ends at 166, past the dates at 133. The entry right
        // before each long one is Konrad Bergmann, which ends at 130 and so leaves 3 before its
        // date.
        lines.push_back({40, y, isLong ? "Konradine Bergmannova" : i % 4 == 0 ? "Konrad Bergmann" : "Ida Roth"});
        // The date goes one line down, and so does all that follows: entry 1 has its name at 626
        // and its date at 612, and entry 2 stands at 598.
        if (isLong) y -= 14;
        lines.push_back({133, y, std::to_string(10 + i) + ".11.2025"});
    }
    const std::string text = Described({ShownLines(lines)});
    EXPECT_EQ(text.find("2025 Konradine"), text.npos) << text;
}

// Nor are its halves numbers in rows that no line parts.
TEST(KeptPlaces, ADateOfTwoLinesStaysInItsRow) {
    std::vector<Line> lines;
    std::string drawn, rows;
    // The grid reaches from 72 to 340 and from 550 to 640, with a rule every 30. The first row
    // lies between 610 and 640 and holds its two lines at 628 and 616.
    for (const double x : {72.0, 140.0, 240.0, 340.0}) drawn += Rule(x, 550, 0.5, 90);
    for (int i = 0; i < 4; ++i) drawn += Rule(72, 550 + 30 * i, 268, 0.5);
    for (int i = 0; i < 3; ++i) {
        const double y = 628 - 30 * i;
        const std::string day = std::to_string(10 + i) + ".09.202";
        lines.insert(lines.end(), {{74, y, day},
                                   {74, y - 12, "5"},
                                   {143, y, "Konrad"},
                                   {143, y - 12, "Bergmanova"},
                                   {243, y, "lamps of"},
                                   {243, y - 12, "fishermen"}});
        // The halves of the date join without a blank, as 10.09.202 and 5 make 10.09.2025, while
        // the words in the other cells get one between their lines.
        rows += '|' + day + "5|Konrad Bergmanova|lamps of fishermen|\n";
    }
    EXPECT_EQ(Described({drawn + ShownLines(lines)}), rows);
}

// Years that begin lines do so in lists alone.
TEST(KeptPlaces, ANumberOfTwoLinesIsOneText) {
    std::vector<Line> lines;
    std::string drawn = Rule(72, 650, 200, 0.5), rows;
    for (const double x : {72.0, 82.0, 272.0}) drawn += Rule(x, 560, 0.5, 90);
    for (int i = 0; i < 3; ++i) {
        const double y = 640 - 30 * i;
        const std::string digit = std::to_string(i + 1);
        lines.insert(lines.end(), {{74, y, "0"}, {74, y - 12, digit}, {90, y, "Lamp"}});
        drawn += Rule(72, y - 20, 200, 0.5);
        // Here a blank stays between the two digits, unlike in a date that was broken, and both
        // belong to one cell of one row.
        rows += "|0 " + digit + "|Lamp|\n";
    }
    EXPECT_EQ(Described({drawn + "f " + ShownLines(lines)}), rows);
}

// A text close above them doesn't go on in them.
TEST(KeptPlaces, NamesBesideATableBelongToItsRows) {
    std::vector<Line> lines{{72, 657, "The lamps of the old harbour are lit in winter"}};
    std::string drawn = Rule(200, 654, 160, 0.5) + Rule(200, 546, 0.5, 108) + Rule(280, 546, 0.5, 108) +
                        Rule(360, 546, 0.5, 108),
                rows = lines[0].text + '\n';
    for (int i = 0; i < 6; ++i) {
        const double y = 640 - 18 * i;
        const std::string name = "Ida Roth" + std::string(1, static_cast<char>('a' + i));
        // The rules start at 200, so the name at 72 is outside of them and still has to be the
        // first cell. The line above at 657 is 17 higher than the first name, about the distance
        // between rows, and has to stay a text of its own.
        lines.insert(lines.end(), {{72, y, name}, {254, y, NumberOf(i)}, {283, y, "Lamp"}});
        drawn += Rule(200, y - 4, 160, 0.5);
        rows += '|' + name + '|' + NumberOf(i) + "|Lamp|\n";
    }
    EXPECT_EQ(Described({drawn + "f " + ShownLines(lines)}), rows);
}

// The gaps in their first lines are as wide, and the second ones begin with small letters, as those of running text do.
TEST(KeptPlaces, RowsOfLongTextsKeepTheirCells) {
    std::vector<Line> lines;
    std::string rows;
    double y = 640;
    for (int i = 0; i < 6; ++i, y -= 13) {
        const std::string day = std::to_string(10 + i) + ".11.2025";
        lines.insert(lines.end(),
                     {{72, y, day}, {152, y, "the lamps of the old harbour are"}, {364, y, "Konrad Bergmann"}});
        rows += '|' + day + "|the lamps of the old harbour are";
        if (i % 2) {
            // The second line is 12 below the first and the next row 13 below that, so the
            // distances hardly tell them apart. Row 1 is at 627 with its second line at 615, and
            // row 2 at 602.
            y -= 12;
            lines.push_back({152, y, "lit in the winter"});
            rows += " lit in the winter";
        }
        rows += "|Konrad Bergmann|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), rows);
}

// The number of the invoice stands half a line lower than the address, which sets the whole page apart line by line.
TEST(KeptPlaces, HeadingsBelowALetterheadStayAboveTheirColumns) {
    std::vector<Line> lines = {{60, 660, "Harbour Ltd"},
                               {60, 646, "Quay 1"},
                               {340, 640, "INVOICE", 30},
                               {60, 634, "Bristol"},
                               {418, 628, "No. 3"}};
    const std::pair<double, const char*> headings[] = {{60, "Pos"},         {104, "Description"}, {226, "Qty"},
                                                       {268, "Unit price"}, {352, "Discount"},    {424, "Amount"}};
    for (const auto& [x, heading] : headings) lines.push_back({x, 580, heading});
    for (int i = 0; i < 3; ++i) {
        const double y = 560 - 20 * i;
        // The numbers end where their headings do: 8 and Qty at 244, 9.90 and Unit price at 328,
        // and below 79.20 and Amount at 460. Their left edges differ, so cells found by these
        // alone would miss their headings.
        lines.insert(lines.end(), {{60, y, std::to_string(i + 1)}, {104, y, "Toner"}, {238, y, "8"}, {304, y, "9.90"}});
        lines.push_back({430, y, "79.20"});
    }
    const std::string text = Described({ShownLines(lines)});
    // Nothing stands under Discount, so its cell has to be there and empty. One missing column
    // would shift the amount to the wrong heading.
    EXPECT_NE(text.find("|Pos|Description|Qty|Unit price|Discount|Amount|\n|1|Toner|8|9.90||79.20|\n"), text.npos)
        << text;
}

// The words of an English name stand in its order between Hebrew ones, which run to the left.
TEST(KeptPlaces, NamesThatRunTheOtherWayThanTheirLineStayInTheirCells) {
    PageSheet sheet;
    sheet.isMirrored = true;
    sheet.looks = {{.font = u"Arial", .size = 10}};
    sheet.lookStarts = {{0, 0}};
    // The words are in reading order, and places grow in the direction of the line. Harbour is
    // read first but stands at 113, behind Lights at 83. Taken in this order, 80 to 113 looks like
    // a gap of 33, but by place the gaps among the first four are 3 each.
    const struct {
        std::u16string text;
        float left, right;
    } words[] = {{u"\u05E9\u05DD", 50, 80},
                 {u"Harbour", 113, 150},
                 {u"Lights", 83, 110},
                 {u"\u05D2\u05E8", 153, 180},
                 {u"\u05D0\u05D1", 300, 320}};
    for (const auto& [text, left, right] : words) {
        SheetWord& word = sheet.words.emplace_back();
        word.left = left;
        word.right = right;
        word.y = 100;
        word.size = 10;
        word.followsBlank = true;
        // A word keeps the range of its letters in the text of the sheet, so its start is taken
        // before they are added and its end after. Harbour follows a word of two letters and gets
        // 2 to 9.
        word.start = static_cast<uint32_t>(sheet.text.size());
        sheet.text += text;
        word.end = static_cast<uint32_t>(sheet.text.size());
    }
    const std::vector<PlacedTable> tables = FindTablesOfLines(sheet, {0, 1, 2, 3, 4});
    ASSERT_EQ(tables.size(), 1);
    // The single wide gap is from 180 to 300, so the name and the words around it make one cell
    // and the last word the other.
    EXPECT_EQ(tables[0].block.widths.size(), 2);
}

// The numbers of a scale may be tiny beside the text of their line.
TEST(KeptPlaces, TextsBesideSmallNumbersStayInTheirCells) {
    PageSheet sheet;
    sheet.looks = {{.font = u"Arial", .size = 10}};
    sheet.lookStarts = {{0, 0}};
    for (const std::u16string text : {u"Golden", u"ratio", u"0,2", u"1,2", u"2,2", u"3,2"}) {
        const auto place = static_cast<float>(sheet.words.size());
        SheetWord& word = sheet.words.emplace_back();
        // The two words stand at 50 to 80 and 83 to 113, and the numbers from 160 on at every 30,
        // each 2 wide.
        word.left = place < 2 ? 50 + 33 * place : 100 + 30 * place;
        word.right = word.left + (place < 2 ? 30 : 2);
        word.y = 100;
        // The gap of 3 between the words is a blank beside letters of size 10, yet three times the
        // size of the numbers. Measured by these it would part Golden from ratio and give six
        // columns instead of five.
        word.size = place < 2 ? 10 : 1;
        word.followsBlank = true;
        word.start = static_cast<uint32_t>(sheet.text.size());
        sheet.text += text;
        word.end = static_cast<uint32_t>(sheet.text.size());
    }
    const std::vector<PlacedTable> tables = FindTablesOfLines(sheet, {0, 1, 2, 3, 4, 5});
    ASSERT_EQ(tables.size(), 1);
    EXPECT_EQ(tables[0].block.widths.size(), 5);
}

// No row has both. What stands below them makes the page go out line by line.
TEST(KeptPlaces, DebitAndCreditStayApart) {
    std::vector<Line> lines;
    std::string rows;
    for (int i = 0; i < 6; ++i) {
        const std::string amount = NumberOf(i) + ".50";
        lines.insert(lines.end(),
                     {{72, 640.0 - 14 * i, "Lamp " + NumberOf(i)}, {i % 2 ? 340.0 : 260.0, 640.0 - 14 * i, amount}});
        // The empty cell changes sides: row 0 ends with 1000.50 and an empty cell, row 1 has the
        // empty one before 1037.50. Amounts pushed together into one column would lose what tells
        // debit from credit.
        rows += "|Lamp " + NumberOf(i) + (i % 2 ? "||" : "|") + amount + (i % 2 ? "|\n" : "||\n");
    }
    // This text ends at 270, past the start of the first amounts at 260. Its row is therefore
    // expected with two cells and not three, and the line below it as a text.
    lines.insert(lines.end(), {{72, 500, "the lamps of the old harbour cost"},
                               {340, 500, "20.50"},
                               {72, 488, "in the winter, when it is dark and nobody"}});
    rows += "|the lamps of the old harbour cost|20.50|\nin the winter, when it is dark and nobody\n";
    EXPECT_EQ(Described({ShownLines(lines)}), rows);
}

// A line of signs parts them, and their blanks keep their columns.
TEST(KeptPlaces, TypedListsStayAsTheyAre) {
    const char* const typed[] = {"Date    Account  Text             Debit      Credit",
                                 "====================================================",
                                 "02.09.  4400     Flour, Hobbs  1,204.00",
                                 "02.09.  1600     Flour, Hobbs              1,204.00",
                                 "03.09.  1000     Takings         842.15",
                                 "03.09.  8300     Takings                     842.15"};
    std::vector<Line> lines;
    std::string list;
    for (const char* const line : typed) {
        // The height is reckoned from the lines there before this one is added, so the first is at
        // 640 and each further one 12 lower.
        lines.push_back({40, 640 - 12 * static_cast<double>(lines.size()), line, 8});
        list += line + std::string("\n");
    }
    // Nothing but the number of blanks in a line tells a debit from a credit here, so each line
    // has to come back letter by letter, with no cells and no blanks taken away.
    EXPECT_EQ(Described({ShownLines(lines)}), list);
}

// Their numbers look like those of items.
TEST(KeptPlaces, PointsOfAnAgendaKeepWhoLooksAfterThem) {
    // The line at 614 has neither a number nor a name. It is 12 below the line at 626, while items
    // are 14 apart, and so it goes on in the second cell of item 2.
    const std::vector<Line> lines{{72, 640, "1."},
                                  {100, 640, "Welcome"},
                                  {350, 640, "Ida"},
                                  {72, 626, "2."},
                                  {100, 626, "The lamps of the old harbour, and what"},
                                  {350, 626, "Konrad"},
                                  {100, 614, "they cost in winter"},
                                  {72, 600, "3."},
                                  {100, 600, "Dates"},
                                  {350, 600, "all"},
                                  {72, 586, "4."},
                                  {100, 586, "Other business"},
                                  {350, 586, "all"}};
    EXPECT_EQ(Described({ShownLines(lines)}),
              "|1.|Welcome|Ida|\n"
              "|2.|The lamps of the old harbour, and what they cost in winter|Konrad|\n"
              "|3.|Dates|all|\n|4.|Other business|all|\n");
}

// The names reach over the next columns, where no lines are drawn.
TEST(KeptPlaces, ALongCellHasNoLinesAroundIt) {
    std::vector<Line> lines{{50, 640, "Date:"},
                            {100, 640, "Tuesday"},
                            {50, 624, "Present:"},
                            {100, 624, "Ida Roth, Konrad Bergmann, Hugo Berg, Eva Roth, Anna Hill"}};
    for (int i = 0; i < 5; ++i) {
        const double y = 608 - 16 * i;
        lines.insert(lines.end(), {{50, y, NumberOf(i)}, {100, y, "Lamp"}, {330, y, "Ida"}, {420, y, "May"}});
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        // The long cell runs from 100 to 442, over the starts of the columns at 330 and 420.
        // std::get throws for a block that is no table, so the test also fails if the first lines
        // come out as a text.
        for (const TableRowBlock& row : std::get<TableBlock>(block).rows) {
            for (const TableCellBlock& cell : row.cells)
                EXPECT_FALSE(cell.lines.above || cell.lines.below || cell.lines.before || cell.lines.behind);
        }
    }
}

// Between two texts that reach close to them they look like a text that runs beside another one.
TEST(KeptPlaces, NamesInTheMiddleOfTheirRowsStayThere) {
    std::vector<Line> lines;
    std::string rows;
    double y = 640;
    // Rows 7 and 12 have the longer text, which ends at 288, 2 before the name at 290. The other
    // first lines end at 264. So the rows of two lines, 8 to 11, lie between the two that nearly
    // touch their names.
    for (int i = 0; i < 13; ++i, y -= 12.5) {
        const std::string text =
            i == 7 || i == 12 ? "the lamps of the old harbour are lit" : "the lamps of the old harbour are";
        const std::string day = std::to_string(10 + i) + ".11.2025";
        lines.push_back({72, y, text});
        rows += '|' + text;
        double middle = y;
        if (i > 7 && i < 12) {
            // The step to the second line comes first, and the middle is then 5.5 above it. Row 8
            // has its lines at 540 and 529 and the name at 534.5.
            y -= 11;
            middle = y + 5.5;
            lines.push_back({72, y, "brightly in winter"});
            rows += " brightly in winter";
        }
        lines.insert(lines.end(), {{290, middle, "Ida Roth"}, {420, middle, day}});
        rows += "|Ida Roth|" + day + "|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), rows);
}

// As on a page with the rest of a table.
TEST(KeptPlaces, NamesAndDatesBesideLongTextsAreNoNotes) {
    std::vector<Line> lines;
    std::string rows;
    double y = 640;
    for (int i = 0; i < 7; ++i, y -= 13) {
        const std::string day = std::to_string(10 + i) + ".11.2025";
        double middle = y;
        lines.push_back({40, y, "the lamps of the old harbour are as lit"});
        rows += '|' + lines.back().text;
        if (i > 0) {
            // The middle has to be taken before the next line lowers y by 11. Row 1 starts at 627,
            // goes on at 616 and has its name and date at 621.5, level with neither. Just the
            // first row has all its cells at one height.
            middle -= 5.5;
            lines.push_back({40, y -= 11, "as in the winter when it is dark"});
            rows += ' ' + lines.back().text;
        }
        lines.insert(lines.end(), {{300, middle, "Ida Roth"}, {420, middle, day}});
        rows += "|Ida Roth|" + day + "|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), rows);
}

// As in a contract in two languages.
TEST(KeptPlaces, TheFirstTextOfTheLastRowGoesOnBelowIt) {
    // The second point begins at 613 on the left but at 624 on the right, so the two first lines
    // aren't level. What is level with the left one is the second line on the right. All of it
    // still belongs to one row, and the heading at 664 to none.
    const std::vector<Line> lines{{72, 664, "The hall"},
                                  {72, 640, "1. The lamps of the harbour are"},
                                  {72, 629, "lit."},
                                  {72, 613, "2. Whoever wants to see the old"},
                                  {72, 602, "lamps comes at night, or in the"},
                                  {72, 591, "winter."},
                                  {290, 640, "1. Die Lampen am Hafen brennen."},
                                  {290, 624, "2. Wer die alten Lampen sehen"},
                                  {290, 613, "will, kommt bei Nacht."}};
    EXPECT_EQ(Described({ShownLines(lines)}),
              "The hall\n"
              "|1. The lamps of the harbour are lit.|1. Die Lampen am Hafen brennen.|\n"
              "|2. Whoever wants to see the old lamps comes at night, or in the winter.|"
              "2. Wer die alten Lampen sehen will, kommt bei Nacht.|\n");
}

// Their numbers look like amounts below each other.
TEST(KeptPlaces, NumberedHeadingsOfSeveralLinesStayTexts) {
    std::vector<Line> lines;
    std::string texts;
    for (int i = 0; i < 3; ++i) {
        const std::string number = "3.1" + std::to_string(i + 1);
        const double y = 640 - 60 * i;
        // The first line is indented, with its number at 90 and its text at 130, and the others
        // start at 72, before the number. A table would cut them at 130.
        lines.insert(lines.end(), {{90, y, number},
                                   {130, y, "How long the lamps of the old harbour are lit in the"},
                                   {72, y - 12, "winter, and who pays for the oil that the keeper takes there"},
                                   {72, y - 24, "from the store."}});
        // The number is kept before its text with a tab between them, and the three lines make one
        // paragraph.
        texts += number +
                 "\tHow long the lamps of the old harbour are lit in the winter, and who pays for the oil that "
                 "the keeper takes there from the store.\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), texts);
}

// As in the articles of an encyclopedia.
TEST(KeptPlaces, HeadingsMayStandBesideATableThatTextRunsAround) {
    std::vector<Line> lines;
    std::string drawn = Rule(320, 652, 200, 0.5) + Rule(320, 493, 0.5, 159) + Rule(520, 493, 0.5, 159) +
                        Rule(410, 493, 0.5, 159),
                rows;
    for (int i = 0; i < 8; ++i) {
        const double y = 640 - 20 * i;
        // The rules close eight rows of 20 between 652 and 493. The cells at 326 use font B, like
        // the heading in the text beside them, so the font alone can't tell which of the two a
        // line belongs to.
        lines.insert(lines.end(), {{326, y, "Part " + NumberOf(i), 10, "B"}, {420, y, "Lamp"}});
        drawn += Rule(320, y - 7, 200, 0.5);
        rows += "|Part " + NumberOf(i) + "|Lamp|\n";
    }
    const std::string text = "the lamps of the old harbour are lit in";
    // A line of 39 letters ends at 306, 14 before the table at 320. From the sixth line under the
    // heading on, at 480, the lines have 90 letters and run below the table, whose last rule is at
    // 493.
    for (int i = 0; i < 5; ++i) lines.push_back({72, 640.0 - 12 * i, text});
    lines.push_back({72, 560, "Behavior", 14, "B"});
    // This one goes on below the table.
    for (int i = 0; i < 8; ++i)
        lines.push_back(
            {72, 540.0 - 12 * i, i < 5 ? text : text + " winter, and nobody pays for the oil that they need"});
    const std::string described = Described({drawn + "f " + ShownLines(lines)});
    EXPECT_NE(described.find(rows), described.npos) << described;
    EXPECT_NE(described.find("Behavior\n"), described.npos) << described;
}

// It looks like a foot of this page alone.
TEST(KeptPlaces, TheLastRowOfAPageIsNoFoot) {
    std::vector<std::string> pages;
    std::string rows;
    for (int page = 0; page < 2; ++page) {
        std::vector<Line> lines;
        for (int i = 0; i < 35; ++i) {
            const std::string number = NumberOf(100 * page + i);
            // Row 34 is at 38, near the lower edge, where the foot of a page would stand. If it
            // were taken for one, the number 2258 would be missing from the table.
            const double y = 650 - 18 * i;
            lines.insert(lines.end(), {{72, y, number}, {160, y, "Lamp"}, {300, y, number + ".50"}});
            rows += '|' + number + "|Lamp|" + number + ".50|\n";
        }
        pages.push_back(ShownLines(lines));
    }
    EXPECT_EQ(Described(pages), rows);
}

// Its price ends a little behind those below it. In the first rows of the other pages one cell comes again.
TEST(KeptPlaces, TheFirstRowOfAPageIsNoHead) {
    std::vector<std::string> pages;
    std::string rows = "|No.|Item|Price|\n";
    for (int page = 0; page < 3; ++page) {
        std::vector<Line> lines;
        // Price ends at 343.9 and the amounts below at 342. The headings take the place of row 0
        // on this page, so its items start with 1.
        if (page == 0) lines = {{72, 650, "No."}, {160, 650, "Item"}, {313.9, 650, "Price"}};
        for (int i = page == 0 ? 1 : 0; i < 24; ++i) {
            const std::string number = NumberOf(100 * page + i).substr(0, 4);
            const double y = 650 - 25 * i;
            lines.insert(lines.end(), {{72, y, number}, {160, y, "Lamp"}, {300, y, number + ".50"}});
            // All three pages are expected as one table with the headings once. The first rows of
            // the other pages share just the cell Lamp, which must not make them a heading that
            // comes again.
            rows += '|' + number + "|Lamp|" + number + ".50|\n";
        }
        pages.push_back(ShownLines(lines));
    }
    EXPECT_EQ(Described(pages), rows);
}

// The longest line of the first page is the last one there.
TEST(KeptPlaces, AYearAtTheTopOfAPageBeginsAText) {
    std::vector<std::string> pages;
    std::string texts;
    for (int page = 0; page < 2; ++page) {
        std::vector<Line> lines;
        for (int i = 0; i < 40; ++i) {
            // The years run on from 1939 to 1940 between the pages. The long line at the end of
            // the first page looks full, as if its sentence went on, but the next page must begin
            // a paragraph of its own.
            const std::string year = std::to_string(1900 + 40 * page + i);
            lines.push_back(
                {72, 650.0 - 15 * i, year + (i < 39 ? " The lamps are lit" : " The lamps of the old harbour are lit")});
            texts += lines.back().text + '\n';
        }
        pages.push_back(ShownLines(lines));
    }
    EXPECT_EQ(Described(pages), texts);
}

// Only headings do, which look unlike other rows.
TEST(KeptPlaces, RowsThatComeAgainOnTheNextPageStay) {
    const auto page = [](int first, const char* font) {
        // Just this row is the same on both pages. The members count from 0 and from 40 with 34
        // each, so no name comes twice and the word Anonymous alone can be counted.
        std::vector<Line> lines{{72, 650, "Anonymous", 10, font}, {300, 650, "20.00", 10, font}};
        for (int i = 0; i < 34; ++i) {
            const double y = 632 - 18 * i;
            lines.insert(lines.end(), {{72, y, "Member " + NumberOf(first + i)}, {300, y, "30.00"}});
        }
        return ShownLines(lines);
    };
    const auto count = [&](const char* font) {
        const std::string text = Described({page(0, font), page(40, font)});
        size_t found = 0;
        for (size_t at = text.find("Anonymous"); at != text.npos; at = text.find("Anonymous", at + 1)) ++found;
        return found;
    };
    // In font F the row stays on both pages. In font B it is taken for a heading, and its second
    // copy is dropped.
    EXPECT_EQ(count("F"), 2u);
    EXPECT_EQ(count("B"), 1u);
}

// Otherwise word processors would fill the first one with the text of both.
TEST(KeptPlaces, AColumnThatEndedEarlyDoesSoAgain) {
    std::vector<Line> lines;
    for (const double x : {72.0, 300.0}) {
        for (int i = 0; i < 10; ++i) lines.push_back({x, 640.0 - 12 * i, "the lamps of the old harbour are"});
    }
    // The lines are captured by reference, so the second call below sees the small print that is
    // added in between.
    const auto countBreaks = [&] {
        const DocumentBlocks document = BlocksOf({ShownLines(lines)});
        const auto& text = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0));
        size_t breaks = 0;
        // A break within a paragraph is a vertical tab in its text, so the paragraph runs on
        // through both columns and is still one block.
        for (const BlockPiece& piece : text.pieces) breaks += std::ranges::count(piece.text, u'\v');
        return breaks;
    };
    EXPECT_EQ(countBreaks(), 1u);
    // Where that was, each part of a text tells by the letters before it.
    const DocumentBlocks pages = BlocksOf({ShownLines(lines), ShownLines(lines)});
    std::vector<size_t> letters;
    for (const BlockPart& part : std::get<ParagraphBlock>(pages.sections.at(0).blocks.at(0)).parts)
        letters.push_back(part.letters);
    // Blanks don't count: a line has 26 letters without them, and ten lines make 260. The two
    // columns on each of the two pages give four parts, each starting 260 after the one before.
    EXPECT_EQ(letters, (std::vector<size_t>{0, 260, 520, 780}));
    // Small print comes behind the text, which takes its room.
    for (int i = 0; i < 3; ++i) lines.push_back({72, 490.0 - 8 * i, "Permission to make copies of this is granted", 7});
    EXPECT_EQ(countBreaks(), 0u);
}

// In another font the text before it may need more lines, and would push the break into the next column.
TEST(KeptPlaces, AColumnBreakHasRoomForTheTextToGrow) {
    const auto page = [](int missing) {
        std::vector<Line> lines;
        for (const double x : {72.0, 300.0}) {
            // The left column ends early by the number of missing lines, and the right one has all
            // 45, with the last at 112.
            for (int i = 0; i < (x > 72 ? 45 : 45 - missing); ++i)
                lines.push_back({x, 640.0 - 12 * i, "the lamps of the old harbour are"});
        }
        return ShownLines(lines);
    };
    // What counts is the room beside the length of the text before the break. On one page 41 lines
    // have room for 4 more. After a full page it is 131 lines with the same 4, which is too
    // little, and 120 lines with 15 are enough again.
    const struct {
        std::vector<std::string> pages;
        ptrdiff_t breaks;
    } cases[] = {{{page(4)}, 1}, {{page(0), page(4)}, 0}, {{page(0), page(15)}, 1}};
    for (const auto& [pages, breaks] : cases) {
        ptrdiff_t found = 0;
        const DocumentBlocks document = BlocksOf(pages);
        for (const BlockPiece& piece : std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0)).pieces)
            found += std::ranges::count(piece.text, u'\v');
        EXPECT_EQ(found, breaks) << pages.size();
    }
}

// Word processors fill the others by themselves, and a break would leave one empty where the text before it has grown.
TEST(KeptPlaces, OnlyColumnsAboveAWideTextNeedABreak) {
    const auto page = [](int count, const std::string& left, const std::string& right) {
        std::vector<Line> lines{{72, 640, left, 14}, {300, 640, right, 14}};
        for (const double x : {72.0, 300.0}) {
            for (int i = 1; i < count; ++i) lines.push_back({x, 640.0 - 12 * i, "the lamps of the old harbour are"});
        }
        return lines;
    };
    std::vector<Line> last = page(20, "South", "West");
    for (int i = 0; i < 3; ++i)
        last.push_back({72, 380.0 - 12 * i, "All of these lamps are lit at night when the boats of the harbour come,"});
    // The first page has two full columns down to 112. On the second they end at 412, and three
    // lines of 71 letters below reach from 72 to 498, across both.
    const DocumentBlocks document = BlocksOf({ShownLines(page(45, "North", "East")), ShownLines(last)});
    std::u16string broken;
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        // East and South begin a column too, but they get there when the one before is full. Just
        // West stands in a column whose neighbour ends early above the wide text, so its name
        // alone may be gathered.
        if (BaseOf(block).startsColumn) broken += std::get<ParagraphBlock>(block).pieces.at(0).text;
    }
    EXPECT_EQ(broken, u"West");
}

// A column of a menu that fills its page gives room between its parts, as its last line would push on those beside it.
TEST(KeptPlaces, AFullCentredColumnHasRoomForItsLastLine) {
    std::vector<Line> lines;
    for (const size_t side : {0, 1}) {
        for (size_t i = 0; i < (side == 0 ? 45 : 24); ++i) {
            const std::string text =
                std::array{"Lamps", "Winter lamps", "Ida Berg", "Boats of the harbour"}[(i + side) % 4];
            const double y = 680 - 13 * static_cast<double>(i) - 9 * static_cast<double>(i / 4) - (side == 0 ? 0 : 5);
            lines.push_back({(side == 0 ? 140 : 370) - 3 * static_cast<double>(text.size()), y, text});
        }
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    double widest[] = {0, 0};
    size_t column = 0;
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        // The flag counts as 0 or 1, so the index moves on with the block that opens the second
        // column, and that block's own distance already belongs there.
        column += BaseOf(block).startsColumn;
        widest[column] = std::max(widest[column], BaseOf(block).before);
    }
    EXPECT_EQ(column, 1);
    // Both columns have the same distances on the page, so a smaller one in the first shows that
    // it gave up room. The half keeps a mere difference of rounding from passing.
    EXPECT_LT(widest[0] + 0.5, widest[1]);
}

// As browsers draw borders: with black inside, the text on it couldn't be read.
TEST(KeptPlaces, AFilledRingIsAFrame) {
    const std::string text = ShownLines({{84, 640, "Reply slip"}, {84, 620, "Name of the child"}});
    // Both paths leave the inside empty, each by its own rule. With f* a point within two
    // rectangles isn't filled. With f the directions count: the outer path runs against the clock
    // and the inner one with it, so they cancel out. The ring is 1 wide either way.
    for (const char* const ring :
         {"72 600 300 60 re 73 601 298 58 re f*\n",
          "72 600 m 372 600 l 372 660 l 72 660 l h 73 601 m 73 659 l 371 659 l 371 601 l h f\n"}) {
        const DocumentBlocks document = BlocksOf({ring + text});
        for (const DocumentBlock& block : document.sections.at(0).blocks) {
            const auto& one = std::get<ParagraphBlock>(block);
            // The texts at 640 and 620 lie inside the ring, which spans 600 to 660. They have to
            // get a frame and no colour behind them, and each block must be a paragraph, as
            // std::get throws otherwise.
            EXPECT_EQ(one.color, -1) << ring;
            EXPECT_GT(one.frame, 0) << ring;
        }
    }
}

}  // namespace
}  // namespace tavro
