/*
 * Draws pages from lines of text at given places and checks what is read as columns, what as a
 * table, and in which order. Most tests collect Line objects, turn them into page content with
 * ShownLines, add rules where needed, and compare the text from Described, where "2 columns:"
 * opens a section and "|" parts cells. Others look at the sections that BlocksOf gives, and one
 * calls FindBands itself. Lines are written in the order in which they were pushed, and several
 * results hang on that order.
 */
#include <algorithm>
#include <numeric>

#include "engine/blocks/pages/page_columns.h"
#include "small_documents.h"

namespace tavro {

TEST(Blocks, ColumnsAreReadOneAfterTheOther) {
    std::vector<Line> lines{{72, 660, "A heading that runs over both of the columns below", 14, "B"}};
    // The lines are written left and right in turns and have to be read down each column all the
    // same. At six units a letter the left one ends at 40 + 29 * 6 = 214, 46 before the right one.
    for (int i = 0; i < 12; ++i) {
        lines.push_back({40, 620.0 - 12 * i, "left column of thirty letters"});
        lines.push_back({260, 620.0 - 12 * i, "the right one has thirty, too"});
    }
    std::string left, right;
    for (int i = 0; i < 12; ++i) {
        left += "left column of thirty letters ";
        right += "the right one has thirty, too ";
    }
    // The paragraph runs on from the left column into the right one, so a space stands between
    // them and the line ends behind the right one.
    right.pop_back();
    EXPECT_EQ(Described({ShownLines(lines)}),
              "H1 A heading that runs over both of the columns below\n2 columns:\n" + left + right + "\n");

    // The title of a figure stands close to both.
    lines[0] = {150, 632, "Harbours of the northern coast", 8};
    EXPECT_EQ(Described({ShownLines(lines)}), "Harbours of the northern coast\n2 columns:\n" + left + right + "\n");

    // They may stand close to each other, when each is drawn by itself.
    std::vector<Line> close(lines.begin() + 1, lines.end());
    // Sorting by x writes the whole left column before the right one. The sort has to be stable,
    // or the lines could lose their order from top to bottom.
    std::ranges::stable_sort(close, {}, &Line::x);
    // Moves the right column from 260 to 220, one letter behind the end of the left one at 214.
    for (Line& line : close) line.x = std::min(line.x, 40 + 29 * 6 + 6.0);
    EXPECT_EQ(Described({ShownLines(close)}), "2 columns:\n" + left + right + "\n");

    // A column that the tags name later stands beside the text.
    lines.erase(lines.begin());
    std::string first, second;
    // The marks number the lines, in which left and right take turns: first names the even numbers
    // of the left column, second the odd ones of the right. The order of the elements then decides
    // which column is read first.
    for (int i = 0; i < 24; i += 2) first += std::to_string(i) + ' ', second += std::to_string(i + 1) + ' ';
    left.pop_back();
    EXPECT_EQ(Described({Marked(lines)}, {Element("P", second), Element("P", first)}),
              "2 columns:\n" + right + "\n" + left + "\n");
    EXPECT_EQ(Described({Marked(lines)}, {Element("P", first), Element("P", second)}),
              "2 columns:\n" + left + "\n" + right + "\n");
}

// Programs that print a part of a web page write all of it. Whoever asks for text alone gets that.
// A word processor leaves none unless it is told to.
TEST(Blocks, ColumnsMayHaveNoRoomBetweenThem) {
    const std::string left[] = {"The lamps by the harbour are ", "lit by old Hugo, who counts ",
                                "them before the night comes."};
    const std::string right[] = {"Nobody knows how many there", "are in winter, as the ships",
                                 "are gone and he sleeps."};
    std::vector<Line> lines;
    for (size_t i = 0; i < 3; ++i) lines.push_back({72, 600 - 12.0 * static_cast<double>(i), left[i]});
    // Without its last space the first line on the left has 28 letters and ends at 72 + 6 * 28 =
    // 240, so 0.4 is all the room between the columns.
    for (size_t i = 0; i < 3; ++i) lines.push_back({72 + 6 * 28 + 0.4, 600 - 12.0 * static_cast<double>(i), right[i]});
    EXPECT_EQ(Described({ShownLines(lines)}),
              "2 columns:\nThe lamps by the harbour are lit by old Hugo, who counts them before the night comes. "
              "Nobody knows how many there are in winter, as the ships are gone and he sleeps.\n");
}

// Papers have no lines between the rows, and cells of several lines.
TEST(Blocks, SmallPrintAtTheEndOfAColumnDoesNotPartItsText) {
    std::vector<Line> lines;
    std::string left, right;
    for (int i = 0; i < 12; ++i) {
        const double y = 620.0 - 12 * i;
        if (i < 9) lines.push_back({40, y, "left column of thirty letters"}), left += "left column of thirty letters ";
        lines.push_back({260, y, "the right one has thirty, too"});
        right += i < 11 ? "the right one has thirty, too " : "the right one has thirty, too\n";
    }
    // The left column ends after nine lines, at 524. This line stands at 488, level with the last
    // one on the right, and has to come after the text instead of between its halves.
    lines.push_back({40, 488, "Write to the harbour at any time.", 8});
    EXPECT_EQ(Described({ShownLines(lines)}), "2 columns:\n" + left + right + "Write to the harbour at any time.\n");
}

TEST(Blocks, ColumnsOfOtherPagesTellThatShortLinesAreColumnsToo) {
    std::vector<Line> text, list;
    for (int i = 0; i < 12; ++i) {
        const double y = 620.0 - 12 * i;
        text.insert(text.end(), {{40, y, "left column of thirty letters"}, {260, y, "the right one has thirty, too"}});
    }
    for (int i = 0; i < 6; ++i) {
        const double y = 620.0 - 12 * i;
        const std::string name = std::string(1, static_cast<char>('F' - i)) + "olk";
        list.insert(list.end(), {{40, y, name + " at a harbour"}, {260, y, name + " by train"}});
    }
    const std::string page = ShownLines(text);
    // Gives an empty text when the end fits and the whole description when it doesn't, so a
    // failure shows what was found.
    const auto endsWith = [](const std::vector<std::string>& pages, std::string_view end) {
        const std::string described = Described(pages);
        return described.ends_with(end) ? std::string() : described;
    };
    EXPECT_EQ(endsWith({ShownLines(list)}, "|Aolk at a harbour|Aolk by train|\n"), "");
    // Alone the list was a table. After two pages with columns at the same 40 and 260 it is read
    // down the left side and then down the right.
    EXPECT_EQ(endsWith({page, page, ShownLines(list)},
                       "Bolk at a harbour\nAolk at a harbour\nFolk by train\n"
                       "Eolk by train\nDolk by train\nColk by train\n"
                       "Bolk by train\nAolk by train\n"),
              "");
    // Formulas stand anywhere in their column.
    std::vector<Line> formulas;
    for (const Line& line : text) {
        if (line.x == 40) formulas.push_back(line);
    }
    formulas.back().text = "of letters.";
    // i * 5 % 9 takes each value from 0 to 8 once, in the order 0, 5, 1, 6 and so on. So the
    // formulas begin at nine places between 270 and 406 and share no left edge.
    for (int i = 0; i < 9; ++i)
        formulas.push_back({270.0 + 17 * (i * 5 % 9), 620.0 - 15 * i, i % 2 ? "a = 1" : "b + c"});
    EXPECT_EQ(endsWith({page, page, ShownLines(formulas)},
                       "of letters.\nb + c\na = 1\nb + c\na = 1\nb + c\na = 1\nb + c\na = 1\nb + c\n"),
              "");
    // Rows of a table are written one after the other.
    std::vector<Line> stock;
    for (int i = 0; i < 9; ++i) {
        const double y = 620.0 - 30 * i;
        // Left cell, right cell, then the second line of the left cell, row after row. Written so,
        // it stays a table, although the pages before have columns at the same places.
        stock.insert(stock.end(), {{40, y, "Lamp for any harbour that has"}, {260, y, "sold out"}});
        stock.push_back({40, y - 12, "a tower of its own"});
    }
    EXPECT_EQ(
        endsWith({page, page, ShownLines(stock)}, "|Lamp for any harbour that has a tower of its own|sold out|\n"), "");
    // The last lines of a text share their page between the columns.
    EXPECT_EQ(endsWith({page, page,
                        ShownLines({{40, 620, "and those of an old harbour,"}, {260, 620, "which are lit at night."}})},
                       "the right one has thirty, too and those of an old harbour, which are lit at night.\n"),
              "");
}

// Of three columns the first two hold text, and the last one small tables.
TEST(Blocks, ColumnsAreEquallyWideWhateverStandsInThem) {
    std::vector<Line> lines;
    for (int i = 0; i < 16; ++i) {
        const double y = 640.0 - 12 * i;
        lines.insert(lines.end(), {{30, y, "some text of a column", 8}, {180, y, "or of the next to it", 8}});
        // Every fourth line is a title, the others are a name with a number at 400. That second
        // edge within the last column must not count as a fourth column.
        lines.push_back({330, y, i % 4 ? "lamp" + std::to_string(i) : "Lamps", 8});
        if (i % 4) lines.push_back({400, y, std::to_string(7 * i), 8});
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    ASSERT_EQ(document.sections.size(), 1u);
    EXPECT_EQ(document.sections[0].columns, 3);
}

// An address at the right side has its room in front of it, and no column reaches over its paper.
TEST(Blocks, ColumnsStayOnTheirPaper) {
    for (const bool isAtRight : {false, true}) {
        PageSheet sheet;
        sheet.width = 500;
        sheet.height = 700;
        const auto add = [&](double left, double right, int line) {
            sheet.words.push_back({.left = static_cast<float>(left),
                                   .right = static_cast<float>(right),
                                   .y = static_cast<float>(60 + 11 * line),
                                   .size = 10,
                                   .start = static_cast<uint32_t>(sheet.text.size()),
                                   .end = static_cast<uint32_t>(sheet.text.size()) + 4});
            // Has to come after the word is added, whose start and end are taken from the length
            // so far.
            sheet.text += u"Lamp";
        };
        // Ten indices for the ten words that the two loops below add. A change to one needs the
        // other.
        WordIndices words(10);
        std::iota(words.begin(), words.end(), 0);
        for (int i = 0; i < 5; ++i) add(40, 150 - 5 * i, i);
        // Set to the right, the block begins between 360 and 400 and ends at 460. Otherwise it
        // begins at 360, and its ends go back from 460 to 420.
        for (int i = 0; i < 5; ++i) add(isAtRight ? 360 + 10 * i : 360, isAtRight ? 460 : 460 - 10 * i, i);
        const std::vector<PageBand> bands = FindBands(sheet, words, {}, {}, {{160, 70, 350, 90}});
        ASSERT_EQ(bands.at(0).columns.size(), 2u);
        const Span& last = bands[0].columns[1].sides;
        // Text that is flush at the right ends its column at 460 and gets the room in front of it
        // up to the middle, (150 + 360) / 2 = 255. Otherwise the column begins with its text at
        // 360 and reaches to the edge of the sheet, 500, and no further.
        EXPECT_EQ(last.right, isAtRight ? 460 : 500);
        EXPECT_EQ(last.left, isAtRight ? 255 : 360);
    }
}

// Whoever folds it reads one third after the other. That with the title has nothing at its side.
TEST(Blocks, ALeafletHasThreeColumns) {
    std::vector<Line> lines;
    std::string text;
    for (int column = 0; column < 2; ++column) {
        for (int i = 0; i < 9; ++i) {
            const std::string line = "lamps of the harbour " + std::to_string(10 * column + i);
            lines.push_back({30.0 + 160 * column, 600.0 - 14 * i, line});
        }
    }
    const char* const titles[] = {"The Harbour Lamps", "open all days", "from nine to noon", "and for children"};
    // Centres each title at 420 by stepping back three units a letter, half its width: 17 letters
    // begin at 369. Without a common edge these four lines still have to make up the third column.
    for (int i = 0; i < 4; ++i)
        lines.push_back({420 - 3.0 * static_cast<double>(std::string(titles[i]).size()), 590.0 - 24 * i, titles[i]});
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    EXPECT_EQ(document.sections.at(0).columns, 3);
    for (const DocumentBlock& block : document.sections[0].blocks) text += Describe(block);
    // harbour 18 is the last line of the second column, so the title has to follow both.
    EXPECT_LT(text.find("harbour 18"), text.find("The Harbour Lamps")) << text;
}

TEST(Blocks, ATitleOverSomeColumnsStandsAboveAllOfThem) {
    std::vector<Line> lines{{40, 640, "Harbour letter of spring", 18, "B"}, {400, 640, "March"}};
    // The first letter tells the column: all, bll and cll.
    for (int column = 0; column < 3; ++column) {
        for (int i = 0; i < 30; ++i)
            lines.push_back({40.0 + 150 * column, 610.0 - 12 * i,
                             std::string(1, static_cast<char>('a' + column)) + "ll lamps are lit now", 10});
    }
    const std::string text = Described({ShownLines(lines)});
    // Beside March the title isn't marked H1. Both stand in one line, parted by a tab, before the
    // columns begin.
    EXPECT_TRUE(text.starts_with("Harbour letter of spring\tMarch\n3 columns:\nall lamps are lit now all")) << text;
}

TEST(Blocks, ATextThatRunsBesideATitleStaysWhole) {
    std::vector<Line> lines{{190, 640, "Harbour letter of spring", 18, "B"}};
    for (int column = 0; column < 3; ++column) {
        // The first column begins three lines higher, at 646, beside the title at 640. The title
        // starts at 190 like the second column and so belongs in front of that one.
        for (int i = column == 0 ? -3 : 0; i < 30; ++i)
            lines.push_back({40.0 + 150 * column, 610.0 - 12 * i,
                             std::string(1, static_cast<char>('a' + column)) + "ll lamps are lit now", 10});
    }
    const std::string text = Described({ShownLines(lines)});
    EXPECT_TRUE(text.starts_with("3 columns:\nall lamps are lit now all")) << text;
    EXPECT_NE(text.find("lit now\nH1 Harbour letter of spring\nbll lamps"), std::string::npos) << text;
}

TEST(Blocks, TablesMayReachOverColumns) {
    std::vector<Line> lines{{44, 660, "Method"}, {150, 660, "Idea"}, {330, 660, "Drawback"}};
    // Rows follow each other by 24 and the lines of a cell by 12, so the distances don't tell
    // where a row of two lines ends. It is a name at 44 that begins a new one.
    const auto row = [&](double y, const char* name, std::vector<const char*> idea, std::vector<const char*> drawback) {
        lines.push_back({44, y, name});
        for (size_t i = 0; i < idea.size(); ++i) lines.push_back({150, y - 12 * static_cast<double>(i), idea[i]});
        for (size_t i = 0; i < drawback.size(); ++i)
            lines.push_back({330, y - 12 * static_cast<double>(i), drawback[i]});
    };
    row(640, "Wait", {"Nobody does a thing", "until it is too late"}, {"It is mostly late", "by then"});
    row(616, "Hurry", {"All do what they can", "at the same time"}, {"It is loud"});
    row(592, "Ask", {"Somebody may know it", "already"}, {"He may not say it", "to all"});
    std::string left, right;
    for (int i = 0; i < 14; ++i) {
        lines.push_back({40, 540.0 - 12 * i, "left column of thirty letters"});
        lines.push_back({260, 540.0 - 12 * i, "the right one has thirty, too"});
        left += "left column of thirty letters ";
        right += "the right one has thirty, too ";
    }
    right.pop_back();
    // Rules above the head, below it and below the last row. They are 400 wide and reach over both
    // columns of the text.
    const std::string rules = Rule(40, 672, 400, 1) + Rule(40, 654, 400, 0.5) + Rule(40, 574, 400, 1);
    const std::string table =
        "|Method|Idea|Drawback|\n"
        "|Wait|Nobody does a thing until it is too late|It is mostly late by then|\n"
        "|Hurry|All do what they can at the same time|It is loud|\n"
        "|Ask|Somebody may know it already|He may not say it to all|\n";
    const std::string text = "2 columns:\n" + left + right + "\n";
    EXPECT_EQ(Described({ShownLines(lines) + rules}), table + text);
    // Lines as long may stand below its notes, too.
    lines.push_back({44, 562, "Nobody of these is anybody.", 8});
    EXPECT_EQ(Described({ShownLines(lines) + rules + Rule(40, 556, 400, 0.5)}),
              table + "Nobody of these is anybody.\n" + text);
}

TEST(Blocks, ThreeColumnsAndThoseOfAnIndexAreNoTables) {
    std::vector<Line> lines;
    std::string columns[3];
    for (int i = 0; i < 36; ++i) {
        const std::string word(1, static_cast<char>('a' + i % 12));
        // i / 12 is the column and i % 12 the row. Each column hangs one unit lower than the one
        // before, beginning at 620, 619 and 618, so the lines look almost like rows of a table.
        lines.push_back(
            {40.0 + 150 * (i / 12), 620.0 - 12 * (i % 12) - i / 12, word + "nd so it all goes on here,", 8});
        columns[i / 12] += lines.back().text + ' ';
    }
    std::string text = columns[0] + columns[1] + columns[2];
    text.back() = '\n';
    EXPECT_EQ(Described({ShownLines(lines)}), "3 columns:\n" + text);

    // The lines of the middle one may stand between those of the others.
    lines.clear();
    for (int i = 0; i < 36; ++i) {
        const std::string word(1, static_cast<char>('a' + i % 12));
        lines.push_back({40.0 + 150 * (i / 12), 620.0 - 12 * (i % 12) - (i / 12 == 1 ? 6 : 0),
                         word + "nd so it all goes on here,", 8});
    }
    EXPECT_EQ(Described({ShownLines(lines)}), "3 columns:\n" + text);

    lines.clear();
    text = "2 columns:\n";
    for (int i = 0; i < 16; ++i) {
        // Each entry ends with its own number, from 90 down to 75, and stays a line of its own
        // instead of joining a paragraph.
        const std::string entry = std::string(1, static_cast<char>('a' + i)) + "nchor " + std::to_string(90 - i);
        lines.push_back({i < 8 ? 72.0 : 260.0, 620.0 - 12 * (i % 8), entry});
        text += entry + '\n';
    }
    EXPECT_EQ(Described({ShownLines(lines)}), text);

    // The pages of an entry may stand below it.
    lines.clear();
    text = "2 columns:\n";
    for (int i = 0; i < 32; ++i) {
        const std::string name = std::string(1, static_cast<char>('a' + i / 2)) + "nchor";
        // Names and their pages take turns, so anchor is followed by port::Quay, 89, which stands
        // 20 further in. Sixteen lines fill a column, so no entry is torn apart.
        const std::string entry = i % 2 ? "port::Quay, " + std::to_string(90 - i) : name;
        lines.push_back({(i < 16 ? 72.0 : 260.0) + i % 2 * 20, 620.0 - 12 * (i % 16), entry});
        text += entry + '\n';
    }
    EXPECT_EQ(Described({ShownLines(lines)}), text);
}

TEST(Blocks, SentencesInTheCellsOfATableAreNoColumns) {
    std::vector<Line> lines;
    for (int row = 0; row < 6; ++row) {
        const double y = 630 - 30 * row;
        lines.insert(lines.end(), {{30, y, "Lamps of the harbour are lit", 8},
                                   {178, y, "--lamps=" + std::to_string(row), 8},
                                   {232, y, "The number tells how many of them he", 8},
                                   {232, y - 10, "counts before the night comes, and it", 8},
                                   {232, y - 20, "may well be that there are none.", 8}});
        if (row % 3 == 2) lines.push_back({30, y - 10, "by old Hugo every evening.", 8});
    }
    const std::string text = Described({ShownLines(lines)});
    EXPECT_TRUE(text.starts_with("|Lamps of the harbour are lit|--lamps=0|")) << text;
}

// Each half of its rows ends with a number, as the entries of an index do. But those are written one column after the
// other.
TEST(Blocks, AListOfPeopleInGroupsIsATable) {
    std::vector<Line> lines{{72, 640, "Name"}, {180, 640, "Born"}, {270, 640, "Street"}, {360, 640, "Phone"}};
    std::string rows = "|Name|Born|Street|Phone|\n";
    double y = 640;
    for (const auto& [group, names] :
         {std::pair("Quay", std::vector{"Ada", "Hugo", "Lena"}), std::pair("Hill", std::vector{"Max", "Eva"}),
          std::pair("Town", std::vector{"Tom", "Ida", "Jan"})}) {
        lines.push_back({72, y -= 14, group});
        rows += '|' + std::string(group) + "||||\n";
        for (const std::string name : names) {
            // Both numbers come from the height before the step down: 626 gives the year 1986, as
            // 626 % 90 is 86, and the phone 626.
            const std::string year = std::to_string(1900 + std::lround(y) % 90), phone = std::to_string(std::lround(y));
            y -= 14;
            lines.insert(lines.end(), {{72, y, name}, {180, y, "May " + year}});
            lines.insert(lines.end(), {{270, y, "Lane " + phone}, {360, y, "0171 " + phone}});
            rows += '|' + name + "|May " + year + "|Lane " + phone + "|0171 " + phone + "|\n";
        }
    }
    EXPECT_EQ(Described({ShownLines(lines)}), rows);
}

// Lists with a line between them are columns, but for one that parts the cells of each row.
TEST(Blocks, AFreeLinePartsColumns) {
    std::vector<Line> lists, rows;
    std::string columns[2];
    for (int i = 0; i < 40; ++i) {
        const std::string entry =
            (i % 3 ? "anchor " : "an old lamp ") + std::string(1, static_cast<char>('a' + i % 20));
        const double x = i < 20 ? 72 : 260, y = 640 - 17 * (i % 20);
        // In lists the right side hangs 6 lower than the left, in rows both share their heights.
        // The drawn line is the same, so this alone decides between columns and a table.
        lists.push_back({x, i < 20 ? y : y - 6, entry});
        rows.push_back({x, y, entry});
        columns[i / 20] += entry + '\n';
    }
    const std::string line = Rule(250, 300, 0.5, 360);
    EXPECT_EQ(Described({ShownLines(lists) + line}), "2 columns:\n" + columns[0] + columns[1]);
    const DocumentBlocks document = BlocksOf({ShownLines(lists) + line});
    // Each entry is a paragraph, and number 19 is the last of the twenty on the left, where the
    // column ends.
    EXPECT_TRUE(std::get<ParagraphBlock>(document.sections.at(0).blocks.at(19)).endsPage);
    EXPECT_FALSE(Described({ShownLines(rows) + line}).starts_with("2 columns"));
}

// A small table and formulas among the lines of one of them don't join the columns.
// Two columns of the page would be read one after the other. In a table the short cells stand beside the first lines of
// long ones.
TEST(Blocks, LongTextsBesideShortCellsAreATable) {
    std::vector<Line> lines;
    std::string rows;
    double y = 660;
    for (int i = 0; i < 6; ++i) {
        const std::string name = "Harbour_lamps_" + std::to_string(i);
        lines.insert(lines.end(), {{40, y, name}, {150, y, "Harbour/kind"}});
        rows += '|' + name + "|Harbour/kind|";
        // y goes down within the cell, by two lines or three, and the next row follows at the same
        // distance of 12. The short cells stand at the height of the first line of each text.
        for (int k = 0; k < 2 + i % 2; ++k, y -= 12) {
            const std::string text =
                "The benches of quarter " + std::string(1, static_cast<char>('a' + k)) + " and more";
            lines.push_back({244, y, text});
            rows += (k ? " " : "") + text;
        }
        rows += "|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines)}), rows);
}

// A line as high as the page parts two texts that have nothing to do with each other.
TEST(Blocks, WhatALinePartsIsReadOneAfterTheOther) {
    std::vector<Line> lines;
    std::string left, right;
    for (int i = 0; i < 6; ++i) {
        const std::string letter(1, static_cast<char>('a' + i));
        lines.push_back({40, 650.0 - 60 * i, "My skill " + letter});
        // Left entries are 60 apart and right ones 45, so few of them share a height.
        lines.push_back({200, 650.0 - 45 * i, "A year as a sailor of harbour " + letter});
        left += "My skill " + letter + '\n';
        right += "A year as a sailor of harbour " + letter + '\n';
    }
    // The stroke runs from 170, 20 to 171, 680, past all the lines, and leans by one unit.
    EXPECT_EQ(Described({ShownLines(lines) + "0.5 w 170 20 m 171 680 l S "}), "2 columns:\n" + left + right);
}

// Unless names stand before it, and behind it what was filled in for each of them.
TEST(Blocks, NamesAndTheirTextsBesideALineAreRows) {
    std::vector<Line> lines;
    std::string rows;
    for (const char* name : {"Surname", "Address", "Telephone", "Electronic mail", "Nationality", "Date of birth"}) {
        // Two lines are added for each row, so size() / 2 counts the rows so far. Names and texts
        // share their heights, which makes them a table in spite of the same stroke as above.
        const double y = 650.0 - 14 * static_cast<double>(lines.size() / 2);
        const std::string text = std::string("Filled in: ") + name;
        lines.push_back({40, y, name});
        lines.push_back({200, y, text});
        rows += "|" + std::string(name) + "|" + text + "|\n";
    }
    EXPECT_EQ(Described({ShownLines(lines) + "0.5 w 170 20 m 171 680 l S "}), rows);
}

// Columns are written one after the other.
TEST(Blocks, NamesWithExplanationsAreRowsWhenTheyAreWrittenSo) {
    std::vector<Line> rows, columns;
    for (int i = 0; i < 5; ++i) {
        const std::string letter(1, static_cast<char>('a' + i));
        rows.push_back({72, 600.0 - 18 * i, "set_the_harbour_" + letter});
        rows.push_back({240, 600.0 - 18 * i, "- tells how " + letter + " is set"});
    }
    // Takes the same lines at the same places, first the even ones, which are the names, then the
    // explanations. The two pages differ in nothing but the order of writing, so that decides.
    for (const size_t side : {0u, 1u}) {
        for (size_t i = side; i < rows.size(); i += 2) columns.push_back(rows[i]);
    }
    const std::string text = Described({ShownLines(rows)});
    EXPECT_EQ(text.substr(0, text.find('\n')), "|set_the_harbour_a|- tells how a is set|");
    EXPECT_EQ(BlocksOf({ShownLines(rows)}).sections.size(), 1u);
    EXPECT_EQ(BlocksOf({ShownLines(columns)}).sections.at(0).columns, 2);
}

TEST(Blocks, RowsOfSeveralLinesAreWrittenOneAfterTheOther) {
    std::vector<Line> rows, columns;
    double y = 600;
    for (const char letter : {'a', 'b', 'c', 'd'}) {
        const std::string name(1, letter);
        rows.push_back({72, y, "--harbour-" + name + " <name>"});
        rows.push_back({72, y - 14, "(--long-name-" + name + "=<name>)"});
        rows.push_back({260, y, "(optional) Where the ships of " + name + " are to"});
        rows.push_back({260, y - 14, "go when the harbour has no room left, or"});
        rows.push_back({260, y - 28, "when the night falls."});
        y -= 48;
    }
    for (const double x : {72.0, 260.0})
        std::ranges::copy_if(rows, std::back_inserter(columns), [&](const Line& line) { return line.x == x; });
    // Again the places are the same and the order of writing decides, though each side of a row
    // has several lines.
    EXPECT_EQ(BlocksOf({ShownLines(rows)}).sections.at(0).columns, 1);
    EXPECT_EQ(BlocksOf({ShownLines(columns)}).sections.at(0).columns, 2);
}

// As of remarks beside a text
TEST(Blocks, ColumnsKeepTheirWidthsAndTheHeightsAtWhichTheyBegin) {
    std::vector<Line> lines = TextFrom(505, 24, 40);
    for (int i = 0; i < 12; ++i) {
        lines[2 * static_cast<size_t>(i)].text.resize(50);
        // The cut to 50 letters keeps the text clear of the remarks at 380, and the very last line
        // is shorter still.
        lines[2 * static_cast<size_t>(i) + 1].text.resize(i == 11 ? 20 : 50);
        lines.push_back({380, 620 - 14.0 * i, "remarks on letter " + std::to_string(i)});
    }
    const DocumentBlocks blocks = BlocksOf({Line{40, 660, "A letter"}.Shown() + ShownLines(lines)});
    const DocumentSection& section = blocks.sections.back();
    ASSERT_EQ(section.widths.size(), 2u);
    EXPECT_GT(section.widths[0], 290);
    EXPECT_LT(section.widths[1], 150);
    // The remarks begin at 620, well above the text beside them. The room in front of the first
    // paragraph has to keep that distance, 120 give or take 6.
    EXPECT_NEAR(std::get<ParagraphBlock>(section.blocks.at(0)).before, 120, 6);
}

// As those of a quick reference: no word processor sets tables side by side, but in columns.
TEST(Blocks, ColumnsMayHoldNothingButTables) {
    const auto table = [](double x, double top, double height, const std::vector<std::string>& names) {
        std::string content;
        double y = top;
        for (const std::string& name : names) {
            content += Rule(x, y, 180, 0.5) + Line{x + 4, y - 11, name}.Shown() + Line{x + 84, y - 11, "key"}.Shown();
            y -= height;
        }
        content += Rule(x, y, 180, 0.5);
        // y is now the lower edge of the table, so the upright rules have to be drawn after the
        // rows.
        for (const double side : {0, 80, 180}) content += Rule(x + side, y, 0.5, top - y);
        return content;
    };
    // Rows of 16 and of 22 that begin at 640 and 644 don't line up, and each table has to stay
    // below its own title.
    EXPECT_EQ(Described({ShownLines({{60, 650, "Lamps", 14}, {270, 650, "Benches", 14}}) +
                         table(60, 640, 16, {"on", "off", "dim"}) + table(270, 644, 22, {"in", "out"})}),
              "2 columns:\nLamps\n|on|key|\n|off|key|\n|dim|key|\nBenches\n|in|key|\n|out|key|\n");
}

TEST(Blocks, ColumnsMayHoldSmallTables) {
    std::vector<Line> lines;
    std::string left, right;
    for (int i = 0; i < 20; ++i) {
        lines.push_back({40, 620.0 - 12 * i, "left column of thirty letters"});
        left += "left column of thirty letters ";
    }
    for (int i = 0; i < 20; ++i) {
        const double y = 620 - 12 * i;
        // The right column begins with eight rows of three numbers, 60 apart, and goes on as text.
        // The paragraphs on both sides have to come out whole.
        if (i < 8) {
            for (int k = 0; k < 3; ++k)
                lines.push_back({260.0 + 60 * k, y, std::to_string(10 + i) + "," + std::to_string(k)});
        } else {
            lines.push_back({260, y, "The right one has thirty, too"});
            right += "The right one has thirty, too ";
        }
    }
    const std::string text = Described({ShownLines(lines)});
    EXPECT_NE(text.find(left.substr(0, left.size() - 1) + '\n'), text.npos) << text;
    EXPECT_NE(text.find(right.substr(0, right.size() - 1) + '\n'), text.npos) << text;
}

}  // namespace tavro
