/*
 * Builds PDFs from lines, rules and images at given places and checks what becomes a running head
 * or foot, what hangs in the margin, and what stays text or a table. Most tests fill a vector of
 * lines for each page, turn it into page content with ShownLines, pass the pages to BlocksOf and
 * compare what HeadsOf or Describe tells, or read fields of the sections. Heights count from the
 * bottom of a page that is mostly 504 wide and 700 high. A letter is 6 wide at size 10 and 4.8 at
 * size 8, and many numbers here rest on that.
 */
#include <algorithm>

#include "small_documents.h"

namespace tavro {

// A number in a margin is the page's only if it counts with all of them, and what differs in another way is no head.
TEST(Blocks, EachPageKeepsWhatItsMarginsSay) {
    // In the expected strings _ is the text of the pages, / parts lines, # is the number of the
    // page and ## how many pages there are. A number before a colon is where counting starts, what
    // comes before "then" is for the first page alone, and a new line begins another section. So
    // 0: _ then _/# is a first page without a foot that counts as 0, and the next one shows 1.
    const struct {
        const char* what;
        std::vector<std::string> feet;  // of the pages
        const char* heads;
    } cases[] = {
        {"a version", {"Version 1.0", "Version 1.0", "Version 1.0"}, "_/Version 1.0\n"},
        {"a number that is the first page's", {"Sheet 1 of March", "Sheet 1 of March"}, "_/Sheet 1 of March\n"},
        {"how many pages there are", {"Page 1 of 3", "Page 2 of 3", "Page 3 of 3"}, "_/Page # of ##\n"},
        {"pages of a longer paper", {"Page 8 of 30", "Page 9 of 30", "Page 10 of 30"}, "8: _/Page # of 30\n"},
        {"small Roman numbers", {"i", "ii", "iii"}, "_/i#\n"},
        {"a title page without its number", {"", "1", "2"}, "0: _ then _/#\n"},
        {"a letter's second page",
         {"", "To J. Baker, 14 March 2025, page 2"},
         "_ then _/To J. Baker, 14 March 2025, page #\n"},
        {"numbers that begin anew", {"Page 1", "Page 2", "Page 1", "Page 2"}, "_/Page #\n1: _/Page #\n"},
        {"sums", {"Paid 1,457.13", "Paid 1,803.04", "Paid 697.32"}, "_\n"},
        {"days", {"3 March 2026", "4 March 2026", "5 March 2026"}, "_\n"},
        {"certificates", {"No. 2100", "No. 2101", "No. 2102"}, "_\n"},
    };
    // Running along with the pages is not enough: the days go 3, 4, 5 and the certificates 2100,
    // 2101, 2102, and both stay text. The 30 in Page 8 of 30 is kept as it is, since the file has
    // three pages and not 30.
    for (const auto& [what, feet, heads] : cases) {
        std::vector<std::string> pages;
        for (size_t i = 0; i < feet.size(); ++i) {
            // Some of the pages are full.
            std::vector<Line> lines = TextFrom(640 - 3 * static_cast<double>(i), i % 2 ? 6 : 40);
            // An empty foot adds no line at all, so such a page ends with its text.
            if (!feet[i].empty()) lines.push_back({200, 40, feet[i], 8});
            pages.push_back(ShownLines(lines));
        }
        const DocumentBlocks document = BlocksOf(pages);
        EXPECT_EQ(HeadsOf(document), heads) << what;
        std::string all = HeadsOf(document);
        for (const DocumentSection& section : document.sections) {
            for (const DocumentBlock& block : section.blocks) all += Describe(block);
        }
        // What is no foot must not get lost: where the heads are only _, each foot has to come up
        // again in the text of some block.
        for (const std::string& foot : feet) {
            const bool isText = std::string(heads) == "_\n";
            EXPECT_TRUE(!isText || all.find(foot) != all.npos) << what;
        }
    }
}

// Their letters may be a little wider there.
TEST(Blocks, TheLongestLineHasRoomInWordProcessors) {
    // The first line has 52 letters and ends at 72 + 312 = 384, the table below already at 366.5,
    // so the line decides how wide the text is. More than 384.4 has to be free, for without room
    // to spare the last word could fall to a new line.
    std::string page = ShownLines(
        {{72, 640, "Please bring the sheet to the office before the end."}, {72, 628, "Whoever has paid may go."}});
    for (const double y : {520, 540, 560, 580, 600}) page += Rule(66, y, 300, 0.5) + ShownLines({{72, y + 5, "Name"}});
    for (const double x : {66, 160, 366}) page += Rule(x, 520, 0.5, 80.5);
    const DocumentSection section = BlocksOf({page}).sections.at(0);
    EXPECT_GT(section.width - section.end, 72 + 52 * 6 + 0.4);
}

// By chance it has the number of the page.
TEST(Blocks, TheLastItemOfAPageIsNoFoot) {
    std::vector<Line> items, rest = TextFrom(640, 6);
    // The items go from 640 down to 60 in steps of 20, so 1. at 40 is just the next step of the
    // same list, with its words beside it.
    for (int i = 0; i < 30; ++i)
        items.push_back({72, 640.0 - 20 * i, std::string(30, static_cast<char>('A' + i % 26))});
    items.push_back({72, 40, "1."});
    items.push_back({100, 40, "Delivery of the boats"});
    EXPECT_EQ(HeadsOf(BlocksOf({ShownLines(items), ShownLines(rest)})), "_\n");
}

// On narrow margins it stands as low as the foot of a letter.
TEST(Blocks, TheLastParagraphOfAPageIsNoFoot) {
    std::vector<Line> lines, rest = TextFrom(640, 6);
    // The page is built from the bottom up: 38 and 50, a gap of 20, then 70, 82, 94, 106 and so
    // on. It therefore ends with a paragraph of two lines, where a short foot could stand as well.
    double y = 38;
    for (int i = 0; i < 36; ++i, y += i % 4 == 1 ? 20 : 12)
        lines.push_back({72, y, std::string(i % 4 == 1 ? 30 : 55, static_cast<char>('A' + i % 26))});
    EXPECT_EQ(HeadsOf(BlocksOf({ShownLines(lines), ShownLines(rest)})), "_\n");
    // Without its five lowest lines the text ends at 106, and the small line at 38 is 68 below it.
    // At the same height as before there is now a foot, and it is the first page's alone, as the
    // second page has none.
    lines.erase(lines.begin(), lines.begin() + 5);
    lines.push_back({72, 38, "Harbour Street 4", 8});
    EXPECT_EQ(HeadsOf(BlocksOf({ShownLines(lines), ShownLines(rest)})), "_/Harbour Street 4 then _\n");
}

// What a company says of itself may have cents, too, and so may the date of a form.
TEST(Blocks, TheTotalAboveAFootIsNoneOfIt) {
    const struct {
        const char *total, *below, *heads;
    } cases[] = {{"201.00", "", "_/Harbour Street 4\t12.05/Capital 8.000,00 EUR\n"},
                 {"1 201,00 EUR", "", "_/Harbour Street 4\t12.05/Capital 8.000,00 EUR\n"},
                 {"$ 201.00", "Please pay in May", "_/Harbour Street 4\t12.05/Capital 8.000,00 EUR\n"},
                 {"01.23.45.67.89", "", "_/Phone\t01.23.45.67.89/Harbour Street 4\t12.05/Capital 8.000,00 EUR\n"}};
    for (const auto& [total, below, heads] : cases) {
        std::vector<Line> lines = TextFrom(640, 9);
        // Total and Phone stand at the same height, 26 above the foot, so only what they say can
        // part them: the phone number belongs to the foot, a sum does not. The words at 56 bring
        // the text as near as 14 to the foot and must change nothing in it.
        lines.insert(lines.end(), {{300, 68, total[0] == '0' ? "Phone" : "Total"}, {380, 68, total}, {300, 56, below}});
        lines.insert(lines.end(),
                     {{72, 42, "Harbour Street 4", 8}, {200, 42, "12.05", 8}, {72, 32, "Capital 8.000,00 EUR", 8}});
        EXPECT_EQ(HeadsOf(BlocksOf({ShownLines(lines)})), heads) << total;
    }
}

// Its zeros come again on the next page, as a foot does.
TEST(Blocks, TheTotalsOfEachPageAreARow) {
    std::vector<std::string> pages;
    for (const int page : {3, 4, 5}) {
        std::vector<Line> lines;
        // The last ward is at 180 and Totals at 80, far below it and down where feet stand. On
        // page 3 the row reads 0, 3001, 3002, 3003, 0 and on page 5 it reads 0, 5001, 5002, 5003,
        // 0. Its name and zeros are the same on each page, and still it has to stay a row of the
        // table.
        const auto add = [&](double y, const std::string& name, int number) {
            lines.push_back({72, y, name});
            for (int i = 0; i < 5; ++i)
                lines.push_back({150.0 + 60 * i, y, i % 4 ? std::to_string(page * number + i) : "0"});
        };
        for (int row = 0; row < 8; ++row) add(600 - 60 * row, "Ward " + std::to_string(row + 1), 100 + 17 * row);
        add(80, "Totals", 1000);
        pages.push_back(ShownLines(lines));
    }
    const std::string text = Described(pages);
    for (const char* totals : {"Totals|0|3001|3002|3003|0|", "Totals|0|5001|5002|5003|0|"})
        EXPECT_NE(text.find(totals), std::string::npos) << text;
}

// From page 10 on the number moves what stands beside it, and a plan that is shown again is no head of two pages.
TEST(Blocks, SlidesHaveOneFoot) {
    std::vector<std::string> pages;
    // A number of two digits is one letter longer, which is 4.8 at size 8, and from page 10 on
    // both parts of the foot begin that much further left. They must still count as the same foot.
    for (int i = 1; i <= 12; ++i) {
        std::vector<Line> lines{{300.0 - (i > 9 ? 4.8 : 0), 40, "Harbour talk", 8},
                                {400.0 - (i > 9 ? 4.8 : 0), 40, std::to_string(i) + " / 20", 8}};
        const bool isPlan = i == 5 || i == 6;
        // Pages 5 and 6 get the nine lines aaa to iii with nothing behind them. The others add x
        // or y and as many z as there are pages before them, so only the plan comes twice at the
        // same places.
        for (int k = 0; k < 9; ++k)
            lines.push_back({72, 660.0 - 60 * k,
                             std::string(3, static_cast<char>('a' + k)) +
                                 (isPlan             ? ""
                                  : pages.size() % 2 ? "x"
                                                     : "y") +
                                 std::string(isPlan ? 0 : pages.size(), 'z'),
                             k ? 10.0 : 14.0});
        pages.push_back(ShownLines(lines));
    }
    EXPECT_EQ(HeadsOf(BlocksOf(pages)), "_/Harbour talk\t# / 20\n");
}

TEST(Blocks, TextMayGoDownToTheNumberOfItsPage) {
    std::vector<std::string> pages;
    for (int i = 1; i <= 4; ++i) {
        // 50 lines from 640 on end at 52, so the foot at 40 is one more step of 12 and its
        // distance tells nothing. The last letter of each line becomes the digit of the page, so
        // that the text differs from that at the same place on the other pages.
        std::vector<Line> lines = TextFrom(640, 50);
        for (Line& line : lines) line.text.back() = static_cast<char>('0' + i);
        lines.push_back({72, 40, std::to_string(i) + " - As of today"});
        pages.push_back(ShownLines(lines));
    }
    EXPECT_EQ(HeadsOf(BlocksOf(pages)), "_/# - As of today\n");
}

// Each chapter begins on a page of its own.
// As many companies have it: a form with its fields.
// As the notices of a conference do on the first page of a paper.
TEST(Blocks, NothingBelowTheNumberOfAPageIsText) {
    std::vector<std::string> pages;
    for (int i = 0; i < 4; ++i) {
        // Two calls make one text without a gap: 26 lines from 640 end at 340, and the next 21 go
        // from 328 down to 88.
        std::vector<Line> lines = TextFrom(640, 26);
        std::ranges::copy(TextFrom(328, 21), std::back_inserter(lines));
        // The number is at 60. On the first page one notice stands beside it at the same height
        // and another at 51, below it; both go into the foot with the number, as 1530-2075/19, a
        // tab and #, and then DOI 10.1109.
        lines.push_back({240, 60, std::to_string(974 + i), 8});
        if (i == 0) lines.insert(lines.end(), {{72, 60, "1530-2075/19", 8}, {72, 51, "DOI 10.1109", 8}});
        lines.push_back({100, 600, "*", 6});
        pages.push_back(ShownLines(lines));
    }
    EXPECT_EQ(HeadsOf(BlocksOf(pages)), "974: _/1530-2075/19\t#/DOI 10.1109 then _/#\n");
}

// The six rows from 680 to 620 come on each page and are the head. The line at 590 is the same on
// the third and fourth page only, so it stays text although two neighbours share it. The last page
// ends with that line, and its head has to be found all the same.
TEST(Blocks, HeadsMayHaveManyRows) {
    std::vector<std::string> pages;
    for (int i = 0; i < 6; ++i) {
        std::vector<Line> lines;
        for (int row = 0; row < 6; ++row)
            lines.push_back({72, 680.0 - 12 * row, "Field " + std::string(1, "ABCDEF"[row])});
        // Two texts begin with the same words, and the last page is nearly empty.
        lines.push_back({72, 590, i == 2 || i == 3 ? "Purpose" : std::string(5, static_cast<char>('t' + i))});
        if (i < 5) {
            for (const Line& line : TextFrom(560 - i, 30)) lines.push_back(line);
        }
        pages.push_back(ShownLines(lines));
    }
    EXPECT_EQ(HeadsOf(BlocksOf(pages)), "Field A/Field B/Field C/Field D/Field E/Field F/_\n");
}

// A manual says the same of two buildings, and each time a page ends at the same word.
TEST(Blocks, ASentenceThatComesTwiceIsNoHead) {
    std::vector<std::string> pages;
    for (int i = 0; i < 5; ++i) {
        std::vector<Line> lines = TextFrom(632, i % 2 == 0 ? 46 : 20);
        // The two lines and the text below them are 24 apart: 680, 656, 632. They come on two of
        // five pages, and as a head they would be missing from the text of both.
        if (i == 2 || i == 3)
            lines.insert(lines.end(), {{72, 680, "be far less worth than the ports that were built in the North."},
                                       {72, 656, "They need several of these."}});
        pages.push_back(ShownLines(lines));
    }
    EXPECT_EQ(HeadsOf(BlocksOf(pages)), "_\n");
}

// The first text goes from 72 to 72 + 41 * 6 = 318, the second begins at 150 and is one point
// higher, so they lie over each other. Sorted by place alone their letters would mix; each has to
// stay whole, with a blank between them.
TEST(Blocks, OfTwoTextsOverEachOtherOneFollowsTheOther) {
    std::vector<Line> lines = TextFrom(640, 9);
    lines.insert(lines.end(), {{72, 40, "Harbour Street 4, Port of the North, Bank"}, {150, 41, "www.boats.example"}});
    EXPECT_EQ(HeadsOf(BlocksOf({ShownLines(lines)})),
              "_/Harbour Street 4, Port of the North, Bank www.boats.example\n");
}

// The dots of a form are written before what else stands on their line.
TEST(Blocks, AnswersOnDotsStayWhereTheyWereTyped) {
    for (const std::string dots : {".............", "_____________"}) {
        // Both rows of dots come first in the content and the words after them, so only the places
        // give the right order: 72, 114, 198, 282, 366. The fields lie on the dots at 114 and 282.
        const std::string page = ShownLines(
            {{114, 600, dots}, {282, 600, dots}, {72, 600, "I earn"}, {198, 600, "EUR and pay"}, {366, 600, "EUR."}});
        std::string fields;
        for (const char* field : {"/T(a)/V(915)/Rect[114 596 180 612]", "/T(b)/V(640)/Rect[282 596 350 612]"})
            fields += "<</Subtype/Widget/FT/Tx/DA(/Helv 10 Tf)" + std::string(field) + ">>";
        const DocumentBlocks document = BlocksOf({page}, {}, fields);
        const std::string text = Describe(document.sections.at(0).blocks.at(0));
        EXPECT_LT(text.find("915"), text.find("EUR and pay")) << text;
        EXPECT_LT(text.find("EUR and pay"), text.find("640")) << text;
        // With its full stop EUR. is found only at the end of the line, as the first EUR has a
        // blank behind it.
        EXPECT_LT(text.find("640"), text.find("EUR.")) << text;
    }
}

// Joined, both feet end in Phone 384 599, but one breaks after Phone and the other after 384, so
// no line of the first page equals one of the second. Both have to be found as feet, and each
// keeps its own breaks, which is why they are told as the first page's and then the other's.
TEST(Blocks, FeetAreTheSameWhereverTheirLinesBreak) {
    std::vector<Line> one = TextFrom(640, 9), two = TextFrom(610, 12);
    one.insert(one.end(), {{72, 52, "Harbour Street 4, Port of the North, Phone"}, {150, 40, "384 599"}});
    two.insert(two.end(), {{60, 42, "Harbour Street 4, Port of the North, Phone 384"}, {160, 30, "599"}});
    EXPECT_EQ(HeadsOf(BlocksOf({ShownLines(one), ShownLines(two)})),
              "_/Harbour Street 4, Port of the North, Phone/384 599 then "
              "_/Harbour Street 4, Port of the North, Phone 384/599\n");
}

// A page that is full to its foot has that foot, too.
TEST(Blocks, TextMayGoDownToAFootThatOtherPagesHave) {
    std::vector<std::string> pages, pagesWithTwo;
    // After the 20 lines of text one more stands at 80, but on the fourth page at 52, only 12
    // above the foot at 40. There its distance would make it part of the foot; the five other
    // pages show that the foot begins below it. The second edition at 28 makes the foot longer
    // downwards and changes nothing above.
    for (int i = 0; i < 6; ++i) {
        pages.push_back(ShownLines(TextFrom(640 - i, 20)) +
                        Line{72, i == 3 ? 52.0 : 80.0, std::string(9, static_cast<char>('k' + i))}.Shown() +
                        Line{72, 40, "Harbours of the North"}.Shown());
        pagesWithTwo.push_back(pages.back() + Line{72, 28, "Second edition"}.Shown());
    }
    EXPECT_EQ(HeadsOf(BlocksOf(pages)), "_/Harbours of the North\n");
    EXPECT_EQ(HeadsOf(BlocksOf(pagesWithTwo)), "_/Harbours of the North/Second edition\n");
}

// Two chapters of three pages, each with a short last page. The first counts i, ii, iii and the
// second 1, 2, 3, so the new section has to begin where the head and the way of counting change,
// and it starts again at 1. For the Roman numbers "iii" is cut to i + 1 letters.
TEST(Blocks, HeadsMayChangeWithTheChapter) {
    std::vector<std::string> pages;
    for (int i = 0; i < 6; ++i) {
        std::vector<Line> lines = TextFrom(620, i % 3 == 2 ? 5 : 40);
        lines.push_back({72, 670, i < 3 ? "Harbours" : "Libraries", 8});
        lines.push_back(
            {240, 40,
             "Water " + (i < 3 ? std::string("iii").substr(0, static_cast<size_t>(i) + 1) : std::to_string(i - 2)), 8});
        pages.push_back(ShownLines(lines));
    }
    const DocumentBlocks document = BlocksOf(pages);
    EXPECT_EQ(document.sections.size(), 2u);
    EXPECT_EQ(HeadsOf(document), "Harbours/_/Water i#\n1: Libraries/_/Water #\n");
}

// Even pages name the book and have their numbers at the left, odd ones the chapter.
TEST(Blocks, FacingPagesHaveHeadsOfTheirOwn) {
    std::vector<std::string> pages;
    for (int i = 0; i < 12; ++i) {
        std::vector<Line> lines = TextFrom(620, i % 6 == 5 ? 5 : 40);
        const std::string number = std::to_string(i + 7);
        // The numbers begin with 7, so i = 1 is page 8: the odd values of i are the even pages.
        const bool isEven = i % 2 == 1;
        // The first page of each chapter has a number but no head, so it is told by itself before
        // "then", and what follows "or" is for even pages. The second section names no number to
        // start from, as it goes on from 12 to 13.
        if (i % 6) lines.push_back({isEven ? 72.0 : 360.0, 670, isEven ? "On water" : i < 6 ? "Harbours" : "Lakes", 8});
        lines.push_back({isEven ? 72.0 : 420.0, 40, number, 8});
        pages.push_back(ShownLines(lines));
    }
    EXPECT_EQ(HeadsOf(BlocksOf(pages)),
              "7: _/# then Harbours/_/# or On water/_/#\n_/# then Lakes/_/# or On water/_/#\n");
}

// As in a bound book: word processors then change the sides themselves, and text may go on on any page.
TEST(Blocks, FacingPagesChangeTheirMargins) {
    // With 60 the even pages begin at 60 and the odd ones at 90; with 90 they are alike, and
    // nothing faces. An odd page's number ends at 438 + 6 = 444, which leaves 60 to the right
    // edge. The section tells the margins of odd pages, 90 and 60, and even pages swap them, so
    // their paragraphs and their number have to begin at 0 and not at -30.
    for (const double outer : {60.0, 90.0}) {
        std::vector<std::string> pages;
        for (int i = 0; i < 6; ++i) {
            const bool isEven = i % 2 == 1;
            std::vector<Line> lines = TextFrom(620, 40, isEven ? outer : 90);
            lines.push_back({isEven ? outer : 438, 40, std::to_string(i + 1)});
            pages.push_back(ShownLines(lines));
        }
        const DocumentBlocks document = BlocksOf(pages);
        EXPECT_EQ(document.areMarginsFacing, outer == 60);
        ASSERT_EQ(document.sections.size(), 1u);
        EXPECT_NEAR(document.sections[0].start, 90, 1);
        EXPECT_NEAR(document.sections[0].end, 60, 2);
        for (const DocumentBlock& block : document.sections[0].blocks)
            EXPECT_NEAR(std::get<ParagraphBlock>(block).start, 0, 1);
        EXPECT_NEAR(document.sections[0].heads->onEven.foot.at(0).start, 0, 1);
    }
}

// Or else all pages would begin as high as the logo of the first one.
TEST(Blocks, ALogoBesideTheHeadIsNoText) {
    std::vector<std::string> pages;
    for (int i = 0; i < 5; ++i) {
        std::vector<Line> lines = TextFrom(600, 26);
        lines.push_back({72, 660, i ? "Lakes and harbours" : "Journal of water", 8});
        pages.push_back(ShownLines(lines));
    }
    // The picture is 30 wide and 40 high and reaches up to 680, 20 below the edge of the paper.
    // The text begins at about 700 - 600 - 9 = 91, and there the top of the section has to stay.
    pages[0] += "q 30 0 0 40 396 640 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n";
    const DocumentBlocks document = BlocksOf(pages);
    EXPECT_NEAR(document.sections.at(0).top, 90, 5);
}

// As the back of a letter that has nothing but the marks where it is folded.
TEST(Blocks, ASignAtTheEdgeMayBeAllThatAPageHas) {
    const std::string text = ShownLines(TextFrom(600, 26));
    for (const std::string sign : {"-", "|", "*"}) {
        // Each sign is tried as the second page after a full one, whose margins it lies far
        // outside of, and as the whole document, which has no other text to measure it by.
        EXPECT_TRUE(Described({text, Line{4, 400, sign}.Shown()}).ends_with(sign + "\n")) << sign;
        EXPECT_EQ(Described({Line{4, 400, sign}.Shown()}), sign + "\n");
    }
}

TEST(Blocks, TextBesideItsMarginStaysThere) {
    // Sixteen pages begin at 72 and one has three lines at 40. These few must neither move the
    // margin of the section nor begin a new section; they get a start of 40 - 72 = -32.
    std::vector<std::string> pages(16, ShownLines(TextFrom(620, 26)));
    std::vector<Line> lines = TextFrom(500, 4);
    for (int i = 0; i < 3; ++i) lines.push_back({40, 620 - 30.0 * i, "Far out"});
    pages.push_back(ShownLines(lines));
    const DocumentBlocks document = BlocksOf(pages);
    ASSERT_EQ(document.sections.size(), 1u);
    EXPECT_NEAR(document.sections[0].start, 72, 1);
    for (const DocumentBlock& block : document.sections[0].blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        EXPECT_NEAR(text.start, TextOf(text).starts_with("Far") ? -32 : 0, 1) << TextOf(text);
    }
}

TEST(Blocks, HeadsOfADictionaryKeepTheirNumbers) {
    std::vector<std::string> pages;
    for (int i = 0; i < 18; ++i) {
        std::vector<Line> lines = TextFrom(620, 46);
        // The first four pages say lamp, and each of the other 14 has a word of its own, lampe to
        // lampr. Only the number, which runs from 7 to 24, becomes a head. Even the four equal
        // words stay with their pages, or the list below would begin with fewer than four.
        lines.push_back({72, 670, i < 4 ? "lamp" : "lamp" + std::string(1, static_cast<char>('a' + i)), 8});
        lines.push_back({420, 670, std::to_string(i + 7), 8});
        pages.push_back(ShownLines(lines));
    }
    const DocumentBlocks document = BlocksOf(pages);
    ASSERT_EQ(document.sections.size(), 1u);
    EXPECT_EQ(HeadsOf(document), "7: #/_\n");
    // What only one page says hangs there.
    std::string beside;
    for (const DocumentBlock& block : document.sections[0].blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        if (text.margin) beside += TextOf(text) + ' ';
    }
    EXPECT_EQ(beside,
              "lamp lamp lamp lamp lampe lampf lampg lamph lampi lampj lampk lampl lampm lampn lampo lampp lampq "
              "lampr ");
}

// The middle page has short texts alone: its margins are those of the others, and so are its heads, in other places.
TEST(Blocks, APageOnItsSideHasTheSameHeadsAndMargins) {
    // Harbour plan has 12 letters and is 72 wide, so 36 left of the middle centres it: at 216 on a
    // page of 504 and at 314 on one of 700.
    const auto page = [](double right, double top, std::vector<Line> lines) {
        lines.push_back({right / 2 - 36, top, "Harbour plan"});
        return ShownLines(lines);
    };
    const OpenedPdf opened(DocumentOf({page(504, 660, TextFrom(620, 30)), page(700, 670, {{90, 600, "The plan"}}),
                                       page(504, 660, TextFrom(620, 30))}));
    std::vector<Sheet> sheets(3);
    for (int32_t i = 0; i < 3; ++i)
        EXPECT_EQ(pdfReadSheet(opened.document, i + 1, &sheets[static_cast<size_t>(i)]), -1);
    // This makes the middle sheet wider than high, so it needs a section of its own. Its texts
    // have been read already and keep their places, as only the size changes.
    std::swap(sheets[1].width, sheets[1].height);
    const DocumentBlocks document = ArrangeSheets(std::move(sheets));
    ASSERT_EQ(document.sections.size(), 3u);
    EXPECT_NEAR(document.sections[1].start, document.sections[0].start, 1);
    EXPECT_NEAR(document.sections[1].end, document.sections[0].end, 1);
    EXPECT_EQ(HeadsOf(document), "Harbour plan/_ then Harbour plan/_\nHarbour plan/_\n");
}

TEST(Blocks, NumbersOfLinesAreNoText) {
    const auto page = [](int first, bool isCounted) {
        std::vector<Line> lines = TextFrom(620, 20);
        // From i = 4 on each fifth line gets a number: with first = 1 these are 5, 10, 15 and 20.
        // The second page either says the same again or goes on with 25, and that alone decides
        // areLinesCountedByPage.
        for (int i = 4; i < 20 && isCounted; i += 5)
            lines.push_back({450, 620.0 - 12 * i, std::to_string(first + i), 8});
        return ShownLines(lines);
    };
    // The same pages without numbers are the measure: when the numbers are taken out, nothing of
    // them may be left in the text, and no paragraph may break because of them.
    const std::string plain = Described({page(0, false), page(0, false)});
    for (const bool isAnew : {true, false}) {
        const std::vector<std::string> pages{page(1, true), page(isAnew ? 1 : 21, true)};
        EXPECT_EQ(Described(pages), plain);
        const DocumentBlocks document = BlocksOf(pages);
        EXPECT_EQ(document.lineNumberStep, 5);
        EXPECT_EQ(document.areLinesCountedByPage, isAnew);
    }
}

// Word processors would count other lines, or from another number on.
TEST(Blocks, NumbersBesideAnythingButRunningTextStayText) {
    const auto page = [](int first, int step, const char* text) {
        std::vector<Line> lines;
        for (int i = 0; i < 20; ++i) {
            // One long line and then three short ones, 14 apart: they end where they like and do
            // not fill the width as running text does.
            lines.push_back({100, 640.0 - 14 * i, std::string(i % 4 ? "Lamps" : "Lamps and ropes and sails") + text});
            if ((i + 1) % step == 0) lines.push_back({60, 640.0 - 14 * i, std::to_string(first + i)});
        }
        return ShownLines(lines);
    };
    // Years from 1931 on, a count from 1, and a number at each fifth line. The braced pairs take
    // their type from the first one, which therefore has to name it.
    for (const auto& [first, step] : {std::pair(1931, 1), {1, 1}, {1, 5}}) {
        const std::vector<std::string> pages{page(first, step, " of the old harbours"),
                                             page(first + 20, step, " of the old harbours")};
        EXPECT_EQ(BlocksOf(pages).lineNumberStep, 0);
        const std::string text = Described(pages);
        // The second page goes on at first + 20, so i runs through both pages. With a step of 5 it
        // goes from 4 to 39, and the numbers 5 to 40 are looked for.
        for (int i = step - 1; i < 40; i += step)
            EXPECT_NE(text.find(std::to_string(first + i)), text.npos) << first + i << '\n' << text;
    }
    const auto counted = [](int first) {
        std::vector<Line> lines = TextFrom(620, 20);
        for (int i = 0; i < 20; ++i) lines.push_back({50, 620.0 - 12 * i, std::to_string(first + i), 8});
        return ShownLines(lines);
    };
    // Beside running text 1 to 40 are numbers of lines. The same text with 41 to 80 has to give a
    // step of 0, for a count that begins at 1 would show other numbers.
    EXPECT_EQ(BlocksOf({counted(1), counted(21)}).lineNumberStep, 1);
    EXPECT_EQ(BlocksOf({counted(41), counted(61)}).lineNumberStep, 0);
}

TEST(Blocks, LinesAreCountedAsTheyWere) {
    const auto page = [](int first) {
        // This cuts 13 lines out of a longer text: for first = 14 it asks for 26 lines from 776 on
        // and drops 13, so that the page begins at 620 again. Then the seventh is taken out, but
        // all 13 numbers are still written, and The end. closes the paragraphs before the gap and
        // at the foot.
        std::vector<Line> lines = TextFrom(608 + 12 * first, first + 12);
        lines.erase(lines.begin(), lines.begin() + first - 1);
        lines.erase(lines.begin() + 6);
        lines[5].text = lines.back().text = "The end.";
        for (int i = 0; i < 13; ++i) lines.push_back({50, 620.0 - 12 * i, std::to_string(first + i), 7});
        lines.push_back({72, 660, first == 1 ? "Minutes" : "Harbours", 16});
        return ShownLines(lines);
    };
    // The seventh line is empty, and the title was left out.
    const DocumentBlocks document = BlocksOf({page(1), page(14)});
    EXPECT_EQ(document.lineNumberStep, 1);
    std::string counted;
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        counted += text.isNotCounted ? "- " : text.pieces.empty() ? "empty " : "text ";
    }
    // On each page these are the title without a number, the text above the gap, an empty
    // paragraph and the text below. The empty one carries the seventh number; without it the lines
    // behind it would count one too few.
    EXPECT_EQ(counted, "- text empty text - text empty text ");
}

// Lines that stand on each page belong to the heads, also far from their words. They may reach out of the text.
TEST(Blocks, LinesOfHeadsMayBeFarFromThem) {
    std::vector<std::string> pages;
    for (int i = 1; i <= 4; ++i) {
        std::vector<Line> lines = TextFrom(620, i + 2);
        // The head is 28 above its rule (680 and 652) and the foot 34 below its own (40 and 74),
        // more than two lines of text. Words and rules begin at 50, left of the text at 72, which
        // makes the start of the head 50 - 72 = -22.
        lines.insert(lines.end(), {{50, 680, "Harbour plan", 8}, {50, 40, "Page " + std::to_string(i), 8}});
        pages.push_back(ShownLines(lines) + Rule(50, 652, 400, 0.5) + Rule(50, 74, 400, 0.5));
    }
    const DocumentBlocks document = BlocksOf(pages);
    const SectionHeads& heads = document.sections.at(0).heads.value();
    EXPECT_TRUE(heads.usual.head.at(0).lineBelow);
    EXPECT_TRUE(heads.usual.foot.at(0).lineAbove);
    EXPECT_NEAR(heads.usual.head[0].start, -22, 1);
    for (const DocumentBlock& block : document.sections[0].blocks)
        EXPECT_EQ(Describe(block).find('\t'), std::string::npos);
}

// Its colour parts it from the text, however close that is, and may be wider.
TEST(Blocks, AHeadOnAColourKeepsIt) {
    std::vector<std::string> pages;
    for (int i = 1; i <= 3; ++i) {
        std::vector<Line> lines{{216, 650, "Harbour plan", 10}};
        for (int k = 0; k < 45; ++k)
            lines.push_back({72, 638.0 - 12 * k, "Lamp " + std::to_string(100 * i + k) + " of the harbour is lit."});
        // The bar goes from 647 to 659 and holds the head at 650. The text begins at 638, only 12
        // below the head, just as its own lines are 12 apart, so the distance does not part them.
        pages.push_back("0.1 0.2 0.5 rg " + Rule(72, 647, 360, 12) + "0 g " + ShownLines(lines));
    }
    const DocumentBlocks document = BlocksOf(pages);
    EXPECT_EQ(HeadsOf(document), "Harbour plan/_\n");
    const DocumentSection& section = document.sections.at(0);
    const ParagraphBlock& head = section.heads->usual.head.at(0);
    // Blue is the highest byte and red the lowest: 0.1, 0.2 and 0.5 of 255 are 1A, 33 and 80 in
    // hexadecimal.
    EXPECT_EQ(head.color, 0x80331A);
    EXPECT_EQ(head.align, ParagraphBlock::Align::Center);
    // The bar reaches from 72 to 432, which leaves 72 on both sides. The lines of text have 31
    // letters and end at 258 already, so the end of the head cannot be taken from them.
    EXPECT_NEAR(section.start + head.start, 72, 2);
    EXPECT_NEAR(section.end + head.end, 72, 3) << "also where the text is narrower";
}

// There are no words to go by: two rules come at 652 and 40 on four pages, while the text grows
// from 4 to 16 lines. Each becomes a paragraph of the head or foot that has a line above it, and
// the head begins at 700 - 652 = 48.
TEST(Blocks, AHeadMayBeALineAlone) {
    std::vector<std::string> pages;
    for (int i = 1; i <= 4; ++i)
        pages.push_back(ShownLines(TextFrom(620, 4 * i)) + Rule(72, 652, 360, 0.5) + Rule(72, 40, 360, 0.5));
    const DocumentBlocks document = BlocksOf(pages);
    const RunningText& running = document.sections.at(0).heads.value().usual;
    ASSERT_EQ(running.head.size() + running.foot.size(), 2u);
    EXPECT_TRUE(running.head[0].lineAbove && running.foot[0].lineAbove);
    EXPECT_NEAR(running.headTop, 48, 2);
    for (const DocumentSection& section : document.sections) {
        for (const DocumentBlock& block : section.blocks) EXPECT_EQ(Describe(block).find('\t'), std::string::npos);
    }
}

// The first page has neither head nor number and begins its text at 660, the others at 600. The
// section has one top, that of the first page, so the head of the others has to make up for the
// 60: where it begins, the room before it, its one line and the room below it add up to top + 60.
// The first page has no head to keep away from, so its belowHead is 0.
TEST(Blocks, HeadsKeepTheTextAsFarAwayAsTheyDid) {
    std::vector<std::string> pages{ShownLines(TextFrom(660, 26))};
    for (int i = 2; i < 6; ++i) {
        const std::string head = Line{72, 670, "Yearbook of the Harbour"}.Shown();
        pages.push_back(head + ShownLines(TextFrom(600, 26)) + Line{250, 30, std::to_string(i)}.Shown());
    }
    const DocumentBlocks document = BlocksOf(pages);
    const DocumentSection& section = document.sections.at(0);
    ASSERT_TRUE(section.heads && section.heads->isFirstOther);
    // Where the text of the first page begins, and how much lower that of the others does
    EXPECT_NEAR(section.top, 700 - 660 - 9, 1.5);
    const RunningText& usual = section.heads->usual;
    EXPECT_NEAR(section.heads->headTop + usual.head.at(0).before + usual.head[0].pitch + usual.belowHead,
                section.top + 60, 0.1);
    EXPECT_EQ(section.heads->onFirst.belowHead, 0);
}

// Their blanks are wide, and some last words begin at the same place by chance.
TEST(Blocks, TheLastWordsOfJustifiedLinesAreNoNotes) {
    std::vector<Line> lines;
    for (int row = 0; row < 12; ++row) {
        const double y = 640 - 12 * row;
        const std::string letter(1, static_cast<char>('a' + row));
        if (row == 5 || row == 9) {
            // Ten words 39 apart make a justified line: five letters take 30 and leave blanks of
            // 9. In both of these rows the last word begins at 72 + 9 * 39 = 423, beyond 384,
            // where the other rows end, so the two look like notes beside the text.
            for (int i = 0; i < 10; ++i) lines.push_back({72.0 + 39 * i, y, i < 9 ? letter + "even" : "an"});
        } else {
            std::string text;
            while (text.size() < 52) text += letter + "bcd ";
            lines.push_back({72, y, text.substr(0, 52)});
        }
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    for (const DocumentBlock& block : document.sections.at(0).blocks)
        EXPECT_FALSE(std::get<ParagraphBlock>(block).margin) << Describe(block);
}

// A number in it, or a dash, runs along.
TEST(Blocks, WordsInTheMarginThatRunUpAreNoText) {
    const auto up = [](double y, const char* text) {
        // This matrix turns the text a quarter to the left, so that it runs up the page from y,
        // with its base at x 40.
        return "BT /F 10 Tf 0 1 -1 0 40 " + std::to_string(y) + " Tm (" + text + ") Tj ET\n";
    };
    // Harbour goes from 500 to 542, the 2 stands one blank later at 548, and Lamps one more blank
    // later at 560. These are three pieces of one line that runs up, and the short one must not be
    // taken for text by itself.
    const std::string margin = up(500, "Harbour") + up(548, "2") + up(560, "Lamps");
    const DocumentBlocks document = BlocksOf({ShownLines(TextFrom(600, 12)) + margin});
    for (const DocumentBlock& block : document.sections.at(0).blocks)
        EXPECT_EQ(Describe(block).find('2'), std::string::npos) << Describe(block);
}

// The text of other pages reaches a little further, but on this one nothing has to run around them.
TEST(Blocks, WordsThatRunUpInTheMarginTakeNoRoomFromTheText) {
    std::vector<Line> shifted = TextFrom(600, 12);
    for (Line& line : shifted) line.x += 14;
    // The lines of the second page end 14 further right than those of the first, and the word's
    // base is 5 beyond that. On its own page it is thus 19 from the ends of the lines.
    const double right = shifted[0].x + 6 * static_cast<double>(shifted[0].text.size());
    const std::string margin = "BT /F 10 Tf 0 1 -1 0 " + std::to_string(right + 5) + " 500 Tm (Harbour) Tj ET\n";
    const DocumentBlocks document = BlocksOf({ShownLines(TextFrom(600, 12)) + margin, ShownLines(shifted)});
    size_t pictures = 0;
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto* picture = std::get_if<PictureBlock>(&block);
        if (!picture) continue;
        ++pictures;
        EXPECT_TRUE(picture->isOnPaper);
    }
    EXPECT_EQ(pictures, 1u);
}

TEST(Blocks, ATitleKeepsItsRoomBehindWhatStandsInTheMargin) {
    const std::string margin = "BT /F 10 Tf 0 1 -1 0 40 560 Tm (Harbour) Tj ET\n";
    // The other pages begin their text at 620 and the title has its base at 500, which is 120
    // lower. Its letters of size 18 reach higher than those of the text, so about 114 is left
    // before it. Another block comes ahead of the title, and the room has to be the title's even
    // so.
    const std::string title = Line{180, 500, "The Harbour Lamps", 18}.Shown(), text = ShownLines(TextFrom(620, 40));
    const DocumentBlocks document = BlocksOf({title + margin, text, text});
    const std::vector<DocumentBlock>& blocks = document.sections.at(0).blocks;
    const auto found = std::ranges::find_if(
        blocks, [](const DocumentBlock& block) { return Describe(block).ends_with("The Harbour Lamps\n"); });
    ASSERT_TRUE(found != blocks.end() && found != blocks.begin());
    EXPECT_NEAR(BaseOf(*found).before, 114, 4);
}

// As those of plans to choose from: they are no text beside another one.
TEST(Blocks, CellsInTheMiddleOfTheirRowsAreNoSender) {
    std::vector<Line> lines;
    std::string rules, rows;
    const std::vector<std::vector<std::string>> cells{{"Number of users", "1", "5"},
                                                      {"As many boxes for letters as/you like to have", "-", "all"},
                                                      {"Storage", "5 GB", "1 TB"},
                                                      {"Help by phone each day in the/morning", "-", "yes"},
                                                      {"Price", "free", "9 euros"}};
    double y = 640;
    for (const std::vector<std::string>& row : cells) {
        // A slash marks where the first cell breaks into two lines. The other cells then stand
        // halfway between these: in the second row the lines are at 622 and 610 and the other
        // cells at 616. They share a height with neither and still have to come into the same row.
        const size_t part = row[0].find('/');
        const double height = part == std::string::npos ? 0 : 12;
        lines.push_back({72, y, row[0].substr(0, part)});
        if (height > 0) lines.push_back({72, y - height, row[0].substr(part + 1)});
        lines.insert(lines.end(), {{260, y - height / 2, row[1]}, {340, y - height / 2, row[2]}});
        std::string text = row[0];
        std::ranges::replace(text, '/', ' ');
        rows += '|' + text + '|' + row[1] + '|' + row[2] + "|\n";
        y -= height + 18;
        // y is already that of the next row here, so the rule lies 11 above its first line, and
        // the last rule closes the table below.
        rules += Rule(68, y + 11, 340, 0.5);
    }
    EXPECT_EQ(Described({ShownLines(lines) + rules}), rows);
}

// Three pages of three lines have to give a single block. A head or a number left among the text
// would part it, and so would the end of a page if it were taken for the end of a paragraph.
TEST(Blocks, RunningHeadsAreToldOnceAndTextGoesOnBehindThem) {
    std::vector<std::string> pages;
    for (int i = 0; i < 3; ++i) {
        std::vector<Line> lines = TextFrom(620, 3);
        lines.push_back({72, 670, "Annual report", 8});
        lines.push_back({240, 40, std::to_string(i + 7), 8});
        pages.push_back(ShownLines(lines));
    }
    const DocumentBlocks document = BlocksOf(pages);
    ASSERT_EQ(document.sections.size(), 1u);
    EXPECT_EQ(document.sections[0].blocks.size(), 1u) << Described(pages);
    EXPECT_EQ(HeadsOf(document), "7: Annual report/_/#\n");
}

// The note begins at 604, 36 below the first line of its paragraph at 640, and that is its offset.
// It is told before the paragraph that it hangs beside, whose twelve lines have to join as if
// there were no note.
TEST(Blocks, MarginNotesStandBesideTheText) {
    const std::vector<Line> text = TextFrom(640, 12, 40);
    std::string joined;
    for (const Line& line : text) joined += line.text + ' ';
    joined.back() = '\n';
    std::vector<Line> lines = text;
    lines.push_back({412, 604, "A remark for", 8});
    lines.push_back({412, 594, "patient ones", 8});
    EXPECT_EQ(Described({ShownLines(lines)}), "A remark for patient ones\n" + joined);
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    const auto& note = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0));
    ASSERT_TRUE(note.margin);
    EXPECT_NEAR(note.margin->start, 412, 1);
    EXPECT_NEAR(note.margin->offset, 36, 3);

    // The room between paragraphs is theirs.
    std::vector<Line> parted = TextFrom(640, 6, 40);
    parted.back().text = "It ends here.";
    for (const Line& line : TextFrom(540, 6, 40)) parted.push_back(line);
    // A capital letter after a closed sentence and a gap begins the second paragraph. The gap is
    // 580 - 540 = 40, which is 28 more than a step of 12. The note is 20 below the line at 540,
    // but its offset is 20 + 28 = 48, for it counts from where the room before the paragraph
    // begins.
    parted[6].text[0] = 'A';
    parted.insert(parted.end(), {{412, 520, "A remark for", 8}, {412, 510, "patient ones", 8}});
    const DocumentBlocks spaced = BlocksOf({ShownLines(parted)});
    const std::vector<DocumentBlock>& blocks = spaced.sections.at(0).blocks;
    ASSERT_EQ(blocks.size(), 3u);
    EXPECT_NEAR(std::get<ParagraphBlock>(blocks[1]).margin.value().offset, 48, 4);
    EXPECT_NEAR(std::get<ParagraphBlock>(blocks[2]).before, 28, 2);

    // Each has a place of its own, and a long one reaches over the edge of the others.
    lines = TextFrom(640, 12, 120);
    // The remarks end at 110, and the long one at 116, close to the text at 120. With 4.8 for a
    // letter its 13 letters begin at 116 - 62.4 = 53.6. The left edges all differ, so it is the
    // right one that tells Align::End.
    for (const auto& [y, remark] : {std::pair(628.0, "lamps,benches"), {604.0, "a harbour"}, {568.0, "trains"}})
        lines.push_back({(y > 620 ? 116 : 110) - 4.8 * static_cast<double>(std::string(remark).size()), y, remark, 8});
    const DocumentBlocks remarks = BlocksOf({ShownLines(lines)});
    size_t notes = 0;
    for (const DocumentBlock& block : remarks.sections.at(0).blocks) {
        const auto& paragraph = std::get<ParagraphBlock>(block);
        notes += paragraph.margin && paragraph.align == ParagraphBlock::Align::End;
    }
    EXPECT_EQ(notes, 3u);

    // The numbers of endnotes belong to these.
    lines = TextFrom(640, 12, 40);
    for (const char* number : {"i", "ii", "iii", "iv"}) {
        // The last line is one of the text or the words of the note before, so each note goes 12
        // further down. Its number is at 40, where the text above begins, too, and its words are
        // at 60.
        const double y = lines.back().y - 12;
        lines.push_back({40, y, number, 6});
        lines.push_back({60, y, "A remark for patient ones, and for those who read on."});
    }
    const DocumentBlocks endnotes = BlocksOf({ShownLines(lines)});
    for (const DocumentBlock& block : endnotes.sections.at(0).blocks)
        EXPECT_FALSE(std::get<ParagraphBlock>(block).margin) << Describe(block);

    // The numbers of rows stay in their table.
    lines = TextFrom(640, 12, 120);
    std::string rules;
    // Six rows of 24 hold two lines of text each, with a name at 84, left of the text at 120,
    // where a note could hang. The upright rule at 116 makes a cell of it, so it has to stay in
    // its row.
    for (int i = 0; i < 6; ++i) {
        lines.push_back({84, 640.0 - 24 * i, std::string(1, static_cast<char>('p' + i)) + "ow"});
        rules += Rule(80, 650 - 24 * i, 412, 0.5);
    }
    for (const double x : {80, 116, 492}) rules += Rule(x, 506, 0.5, 144.5);
    rules += Rule(80, 506, 412, 0.5);
    const std::string table = Described({ShownLines(lines) + rules});
    EXPECT_TRUE(table.starts_with("|pow|") && table.find("|uow|") != table.npos) << table;

    // Prices stand beside the things that they are for.
    lines.clear();
    // The prices are at 412, just where the first remark was, but there is one beside each of ten
    // lines, and so they are cells.
    for (int i = 0; i < 10; ++i) {
        lines.push_back({40, 640.0 - 12 * i, "Lamp with a shade and number " + std::to_string(10 + i)});
        lines.push_back({412, 640.0 - 12 * i, std::to_string(10 + i) + " pounds"});
    }
    for (const Line& line : TextFrom(500, 12, 40)) lines.push_back(line);
    EXPECT_NE(Described({ShownLines(lines)}).find("|Lamp with a shade and number 10|10 pounds|"), std::string::npos);
}

// Each has its heights for itself, so that they are read one after the other.
TEST(Blocks, AnAddressBelowAndBehindTheSenderIsNoColumn) {
    // The address goes from 620 to 578, between the sender's last line at 656 and the invoice at
    // 540. No height is shared, so reading from top to bottom keeps each part whole.
    std::vector<Line> lines{
        {72, 680, "The Joinery Lark"}, {72, 668, "14 Tanner Street"},  {72, 656, "Hilltown LX 697"},
        {300, 620, "Mrs Clara Wood"},  {300, 606, "The Lime Trees"},   {300, 592, "25 Station Road"},
        {300, 578, "Hilltown LX 691"}, {72, 540, "Invoice number 31"}, {72, 520, "Dear Mrs Wood,"}};
    for (const Line& line : TextFrom(500, 3)) lines.push_back(line);
    const std::string text = Described({ShownLines(lines)});
    EXPECT_EQ(text.find("columns"), text.npos) << text;
    EXPECT_NE(text.find("Hilltown LX 697\nMrs Clara Wood\n"), text.npos) << text;
    EXPECT_NE(text.find("Hilltown LX 691\nInvoice number 31\n"), text.npos) << text;
}

// Its lines stand at heights of their own: read across, they would part those of the letter.
TEST(Blocks, TheSenderBesideALetterIsOneText) {
    std::vector<Line> lines{{40, 640, "Mrs Clara Wood"}, {40, 626, "25 Station Road"}, {40, 612, "Hilltown LX 691"}};
    for (const Line& line : TextFrom(560, 20, 40)) lines.push_back(line);
    std::string sender;
    double y = 660;
    for (const char* line : {"Harbour and lamps", "Willi Wichtig", "Harbour Street 1", "12345 Harbour",
                             "Phone 0234512345", "willi@a.example", "All days until noon", "Saturdays too"}) {
        // The sender's lines go from 645 down to 540 in steps of 15, past the address at 640, 626
        // and 612 and into the text that begins at 560. All have the same offset although their
        // heights differ.
        lines.push_back({412, y -= 15, line, 8});
        sender += line + std::string("\n");
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    ASSERT_EQ(document.sections.size(), 1u);
    std::string beside, letter;
    for (const DocumentBlock& block : document.sections[0].blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        (text.margin ? beside : letter) += Describe(block);
        if (!text.margin) continue;
        EXPECT_TRUE(text.margin->isOnPaper);
        EXPECT_NEAR(text.margin->start, 412, 1);
        EXPECT_NEAR(text.margin->offset, 42, 4) << "all lines stand in one frame";
    }
    EXPECT_EQ(beside, sender);
    EXPECT_TRUE(letter.starts_with("Mrs Clara Wood\n25 Station Road\nHilltown LX 691\nabcd ")) << letter;

    // Below it the text has more room than beside it.
    std::vector<Line> notice = TextFrom(560, 6, 40);
    notice.insert(notice.end(), {{40, 640, "all the lamps of the harbour are lit"}, {40, 628, "when a boat comes in"}});
    // The first line ends at 40 + 36 * 6 = 256, short of the keepers at 284, so it breaks because
    // of them and not because a paragraph ends. Both lines have to join, and an end of more than
    // 100 keeps the paragraph as narrow as it was.
    for (int i = 0; i < 6; ++i) notice.push_back({284, 645.0 - 10 * i, "Keeper " + std::to_string(i), 8});
    size_t narrow = 0;
    const DocumentBlocks narrower = BlocksOf({ShownLines(notice)});
    for (const DocumentBlock& block : narrower.sections.at(0).blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        narrow += TextOf(text).ends_with("are lit when a boat comes in") && text.end > 100;
    }
    EXPECT_EQ(narrow, 1u);

    // A poster has columns, also for those who only read its text.
    const OpenedPdf poster(DocumentOf({"0 0 0.4 rg 0 0 612 792 re f 1 g " + ShownLines(lines)}, {}, {}));
    // The same lines are now white on a page filled with a dark colour, and none of them may hang
    // in the margin.
    std::vector<Sheet> sheets(1);
    ASSERT_EQ(pdfReadSheet(poster.document, 1, &sheets[0], true), -1);
    const DocumentBlocks text = ArrangeSheets(std::move(sheets));
    for (const DocumentBlock& block : text.sections.at(0).blocks) {
        EXPECT_FALSE(std::get<ParagraphBlock>(block).margin);
    }

    // A table of the same height stays one.
    lines.resize(3);
    for (int i = 0; i < 3; ++i) lines.push_back({300, 640.0 - 14 * i, "Room " + std::to_string(i)});
    for (const DocumentSection& section : BlocksOf({ShownLines(lines)}).sections) {
        for (const DocumentBlock& block : section.blocks) EXPECT_TRUE(std::holds_alternative<TableBlock>(block));
    }
}

// Its lines may begin with small letters, and it may be high or not. Where it goes on to the edge of the paper, or its
// margins, the strip lies there as a picture, and has the bars of the skills.
TEST(Blocks, TextOnAColouredStripStandsBesideTheOther) {
    const std::vector<Line> own = {{64, 640, "Skills", 12, "B"}, {64, 622, "spreadsheets"}, {64, 610, "books"},
                                   {64, 598, "taxes"},           {64, 580, "Hobbies"},      {64, 562, "choir"}};
    std::vector<Line> main{{200, 634, "Anna Weber", 20, "B"}};
    for (int i = 0; i < 30; ++i) main.push_back({200, 600 - 15.0 * i, "Accountant, Town of Liestal."});
    const std::string text = ShownLines(own) + ShownLines(main);
    // The strip goes from 58 to 188 and hangs from 660. With 110 it ends at 550, just below choir,
    // with 500 at 160, with 640 at 20, and with 660 at the edge of the paper. For the last two the
    // paragraphs have no colour of their own, which is -1, or it would be laid over the picture
    // again.
    for (const double height : {110.0, 500.0, 640.0, 660.0}) {
        SCOPED_TRACE(height);
        const DocumentBlocks document =
            BlocksOf({"0.8 0.9 1 rg " + Rule(58, 660 - height, 130, height) + "0 g " + text});
        std::string beside;
        for (const DocumentBlock& block : document.sections.at(0).blocks) {
            const auto* one = std::get_if<ParagraphBlock>(&block);
            // Only paragraphs may come here: no table, which two texts side by side could become,
            // and no picture of the strip among the blocks.
            ASSERT_TRUE(one);
            if (!one->margin) continue;
            beside += TextOf(*one) + '/';
            EXPECT_EQ(one->color, height < 640 ? 0xFFE6CC : -1);
            EXPECT_NEAR(one->margin->width, 130, 0.1);
        }
        EXPECT_EQ(beside, "Skills/spreadsheets/books/taxes/Hobbies/choir/");
    }

    // Dates are those of the jobs beside them.
    std::string jobs = "0.8 0.9 1 rg " + Rule(58, 400, 100, 260) + "0 g ";
    for (int i = 0; i < 6; ++i) {
        const double y = 640 - 40 * i;
        // Each year has the height of a job: 640, 600 and so on down to 440. That makes rows of
        // them, although the years lie on a strip as the skills did.
        jobs += ShownLines({{64, y, std::to_string(2020 - i)}, {200, y, "Accountant"}, {200, y - 12, "Liestal"}});
    }
    EXPECT_TRUE(Described({jobs}).starts_with("|2020|Accountant"));
}

TEST(Blocks, AnAddressBesideALogoStaysAtTheSide) {
    std::vector<Line> lines = TextFrom(560, 10);
    double y = 670;
    // With 6 for each letter all four lines end at 432 and begin at different places. They stand
    // from 659 to 626, beside the logo that reaches from 620 to 670, and each has to become a
    // paragraph in the margin with Align::End.
    for (const std::string line : {"Harbour and lamps", "Harbour Street 1", "Phone 0234512345", "willi@a.example"})
        lines.push_back({432 - 6.0 * static_cast<double>(line.size()), y -= 11, line});
    int beside = 0;
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + Image(72, 620, 60, 50)});
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto* text = std::get_if<ParagraphBlock>(&block);
        beside += text && text->margin && text->align == ParagraphBlock::Align::End;
    }
    EXPECT_EQ(beside, 4);
}

}  // namespace tavro
