/*
 * Checks what becomes of text, tables and comments where one page ends and the next begins, once
 * pages are turned into a flowing document. Most tests compose page content from lines and rules
 * at exact points, convert it through BlocksOf or Described, and then look at the order of the
 * blocks, the room before them, their page breaks and the grounds that annotations leave on them.
 * A few fill or change a Sheet by hand and pass it to ArrangeSheets directly. Page content counts
 * y upwards from the foot, while the words of a Sheet count it downwards. Blocks are variants, so
 * std::get on a block of another kind throws and fails the test.
 */
#include <algorithm>

#include "small_documents.h"

namespace tavro {

// The short text at the end stands far from the usual side, and the next page begins at the top
// with words that could follow it in a sentence. Both have to stay paragraphs of their own.
TEST(Blocks, WhatIsSetToTheEndDoesNotGoOnOnTheNextPage) {
    // Lines are 12 points apart, so thirty of them from 640 end at 292.
    std::vector<Line> lines = TextFrom(640, 30);
    // With 292 as the last line of the text, 268 leaves one line empty. The x is 72 + 52 * 6 =
    // 384, or 52 letters of 6 points behind the usual start.
    lines.push_back({72 + 52 * 6, 268, "Go back"});
    const std::string text = Described({ShownLines(lines), ShownLines({{72, 640, "Harbours of the north"}})});
    // The line break in front of "Go back" matters as much as the one behind it: it shows that the
    // words were not joined to the text above either. What TextFrom says plays no part, so only
    // the end is compared.
    EXPECT_TRUE(text.ends_with("\nGo back\nHarbours of the north\n")) << text;
}

// A list of contents, say, whose page numbers would else stand beyond the text's end.
TEST(Blocks, APageThatBeginsFurtherOutKeepsItsPlaces) {
    // This page begins at 36, half as far from the side as the 72 of the pages that follow.
    std::vector<std::string> pages{ShownLines({{36, 640, "Harbour ........ 4"}, {36, 616, "Library ........ 5"}})};
    for (int i = 0; i < 16; ++i) {
        std::vector<Line> lines = TextFrom(640, 26);
        // Page i loses its first i lines, so it begins 12 * i points lower but still ends at 340.
        // Sixteen pages therefore begin at sixteen heights, from 640 down to 460, while they share
        // their side and their last line.
        lines.erase(lines.begin(), lines.begin() + i);
        pages.push_back(ShownLines(lines));
    }
    const DocumentSection section = BlocksOf(pages).sections.at(0);
    const auto& line = std::get<ParagraphBlock>(section.blocks.at(0));
    EXPECT_EQ(TextOf(line), "Harbour\t4");
    // A paragraph's start counts from that of its section, and may be negative. If the section
    // begins at 72, the entry needs a start of -36 to stand at 36 on paper again.
    EXPECT_NEAR(section.start + line.start, 36, 1);
}

// Their paper is as wide as a screen.
TEST(Blocks, EachSlideBeginsAPage) {
    // The two texts would read on as one sentence, "What we have learned so far", and neither ends
    // with a full stop. Only the shape of the paper tells that they belong apart.
    const OpenedPdf opened(
        DocumentOf({ShownLines({{72, 600, "What we have"}}), ShownLines({{72, 600, "learned so far"}})}));
    std::vector<Sheet> sheets(2);
    // Pages count from 1 and the vector from 0, hence the subtraction in both uses below.
    for (int32_t page : {1, 2}) {
        EXPECT_EQ(pdfReadSheet(opened.document, page, &sheets[static_cast<size_t>(page) - 1]), -1);
        // The height is changed after reading, so that the words keep their places while the paper
        // becomes low and wide. Doing it before would be of no use, as reading fills the same
        // sheet.
        sheets[static_cast<size_t>(page) - 1].height = 378;
    }
    // The sheets are moved out here and must not be read again below.
    const DocumentBlocks document = ArrangeSheets(std::move(sheets), {});
    // This has to stop the test when it fails, because the next line indexes the second block
    // without a check of its own.
    ASSERT_EQ(document.sections.at(0).blocks.size(), 2u);
    EXPECT_TRUE(std::get<ParagraphBlock>(document.sections[0].blocks[1]).startsPage);
}

// A sentence that is open at the end of one page goes on below a figure at the top of the next.
// The figure and its caption have to come after the whole paragraph, or they would part the
// sentence.
TEST(Blocks, TextGoesOnBehindAFigure) {
    // A filled shape of one curve and one straight side. Its points lie between 560 and 680, so
    // that it stands above the caption at 550 and the text at 530.
    const char kDrawing[] = "100 600 m 150 680 200 560 250 650 c 300 590 l f\n";
    // The first page runs from 620 to 80 in 46 lines. The second has its text at 530, 518 and 506,
    // and "The end." at 482 is two lines below that, so it is a paragraph of its own.
    std::vector<Line> first = TextFrom(620, 46), next = TextFrom(530, 3);
    next.push_back({190, 550, "Figure 1: Lamps", 8});
    next.push_back({72, 482, "The end."});
    // The expected text is put together from the two halves, each converted alone. The line break
    // at the end of the first half becomes the blank at which the halves are joined.
    std::string text = Described({ShownLines(first)});
    text.back() = ' ';
    text += Described({ShownLines(TextFrom(530, 3))}) + "picture\nFigure 1: Lamps\nThe end.\n";
    EXPECT_EQ(Described({ShownLines(first), kDrawing + ShownLines(next)}), text);
    // What a comment marks on either page stays there.
    const DocumentBlocks marked =
        BlocksOf({ShownLines(first), kDrawing + ShownLines(next)}, {}, "<</Subtype/Circle/Rect[96 514 130 530]>>");
    // The rectangle from 514 to 530 meets a line of text on both pages, at 524 on the first and at
    // 518 on the second. The first block is to hold one mark, not those of both pages.
    EXPECT_EQ(std::get<ParagraphBlock>(marked.sections.at(0).blocks.at(0)).grounds.size(), 1u);

    // A sentence that ended is followed by the figure.
    first.back().text.back() = '.';
    // The last letter of the first page has become a full stop, so nothing is open there and the
    // figure may stand between the pages' texts.
    const std::string ended = Described({ShownLines(first), kDrawing + ShownLines(next)});
    // The last "abcd" belongs to the text of the second page. If there were no picture at all,
    // find would return npos, which is larger than any place, and the check would fail as it
    // should.
    EXPECT_LT(ended.find("picture"), ended.rfind("abcd")) << ended;
}

// What stood at the top of a page needs room above it once pages begin elsewhere.
TEST(Blocks, HeadingsKeepTheirRoomWhereverPagesEnd) {
    // The text ends at 620 - 14 * 12 = 452. The heading at 410 is 42 points below it and 20 above
    // the text that it belongs to.
    std::vector<Line> first = TextFrom(620, 15), next = TextFrom(600, 10);
    first.push_back({72, 410, "Harbours", 14, "B"});
    for (const Line& line : TextFrom(390, 28)) first.push_back(line);
    // This heading is also 20 points above its text, but it is the first thing on its page, so
    // that the page has no room above it that could be measured.
    next.push_back({72, 620, "Lakes", 14, "B"});
    const DocumentBlocks document = BlocksOf({ShownLines(first), ShownLines(next)});
    std::vector<double> rooms;
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        // No tables or pictures are on these pages. Were one found, std::get would throw here.
        const auto& text = std::get<ParagraphBlock>(block);
        if (text.kind != ParagraphBlock::Kind::Heading) continue;
        EXPECT_FALSE(text.startsPage);
        rooms.push_back(text.before);
    }
    ASSERT_EQ(rooms.size(), 2u);
    EXPECT_GT(rooms[0], 10);
    // The two are compared for equality and not for nearness: the heading at the top of a page
    // takes over the very room of the other one.
    EXPECT_EQ(rooms[1], rooms[0]);
}

// It had some room above it, and none was left for both on the page before.
TEST(Blocks, WhatWentOverToANewPageDoesSoAgain) {
    // Short lines, of which one has more room above it
    const auto linesOf = [](int count, int lowered, double room, const char* text) {
        std::vector<Line> lines;
        for (int i = 0; i < count; ++i)
            lines.push_back({72, 640 - 12 * i - (i < lowered ? 0 : room), i == lowered ? text : "Lake.", 10,
                             i == lowered && room > 6 ? "B" : "F"});
        return lines;
    };
    // With no line lowered the first one gets the text, but a room of 0 leaves it in the plain
    // font. The next statement makes it bold like the title on the first page.
    std::vector<Line> last = linesOf(3, 0, 0, "Purpose:");
    last[0].font = "B";
    const DocumentBlocks document = BlocksOf(
        {ShownLines(linesOf(46, 20, 12, "Purpose:")), ShownLines(linesOf(45, 20, 6, "Lake.")), ShownLines(last)});
    const DocumentSection& section = document.sections.at(0);
    // Each line of the last page is a short paragraph, so the third block from the end is the
    // title at its top.
    const auto& text = std::get<ParagraphBlock>(section.blocks.end()[-3]);
    ASSERT_EQ(TextOf(text), "Purpose:");
    // The title goes over to a new page without a fixed break: its room above and the line that it
    // keeps with it do not fit on the page before.
    EXPECT_FALSE(text.startsPage);
    EXPECT_TRUE(text.keepsNext);
    // The second page has 45 lines, of which the last is 44 pitches and the extra 6 points below
    // 640: 640 - 528 - 6 = 106. Its letters reach about 3 points below that.
    const double end = 640 - 12 * 44 - 6, descent = 3;
    // The right side is what is left between the last line of the second page and the bottom
    // margin. The title needs its room above, its own line and the next one, and this must be
    // more.
    EXPECT_GT(text.before + 2 * text.pitch, end - descent - section.bottom);
}

// Its address stands where other pages have their margin.
TEST(Blocks, ATitlePageStaysOnePage) {
    // The address is at 76, while the last line of the other pages is at 328 - 19 * 12 = 100. So
    // the cover reaches two lines further down than they do.
    const std::vector<std::string> title{ShownLines({{72, 640, "Harbours"}, {72, 400, "2026"}, {72, 76, "Quay 1"}})};
    std::vector<std::string> pages = title;
    // resize keeps the cover and adds twelve copies of a full page. The second part begins at 640
    // - 26 * 12 = 328, so that both parts make one column of 46 lines.
    pages.resize(13, ShownLines(TextFrom(640, 26)) + ShownLines(TextFrom(328, 20)));
    const DocumentBlocks document = BlocksOf(pages);
    const DocumentSection& section = document.sections.at(0);
    double height = 0;
    for (size_t i = 0; i < 3; ++i) {
        const auto& text = std::get<ParagraphBlock>(section.blocks.at(i));
        // The room above a paragraph and one pitch are what a paragraph of one line takes up.
        height += text.before + text.pitch;
    }
    // The margin must stay that of the other pages, even though the address stands in it.
    EXPECT_GT(section.bottom, 70);
    // The three lines have to fit between the margins, or the address would go over to a second
    // page. On paper they are 640 - 76 = 564 points apart, and the next check sees to it that most
    // of that is kept.
    EXPECT_LT(height, section.height - section.top - section.bottom);
    EXPECT_GT(height, 500);
    EXPECT_EQ(TextOf(std::get<ParagraphBlock>(section.blocks.at(2))), "Quay 1");
}

// However far down it goes.
TEST(Blocks, NothingFollowsOnTheSamePageAsACover) {
    // Each full page ends at 100.
    std::vector<std::string> pages(6, ShownLines(TextFrom(640, 26)) + ShownLines(TextFrom(328, 20)));
    // The cover's year is at 100 as well, exactly where the full pages end. So its last line alone
    // doesn't show that the page had room left.
    pages[0] = ShownLines({{72, 640, "Harbours"}, {72, 400, "Bristol"}, {72, 100, "2026"}});
    const DocumentBlocks document = BlocksOf(pages);
    // The cover makes blocks 0 to 2, and block 3 is the first text behind it.
    EXPECT_TRUE(std::get<ParagraphBlock>(document.sections.at(0).blocks.at(3)).startsPage);
}

// Whatever room the chapter before has left.
TEST(Blocks, ChaptersBeginPages) {
    const std::vector<std::string> titles{"Harbours", "Lakes", "Rivers", "Springs"};
    std::vector<std::string> pages;
    for (const std::string& title : titles) {
        // The text runs from 620 to 320 and on from 308 to 80, without a gap between the two
        // parts.
        std::vector<Line> text = TextFrom(620, 26);
        std::ranges::copy(TextFrom(308, 20), std::back_inserter(text));
        // This chapter ends one line earlier, at 92 instead of 80. The others are full to the last
        // line, so that the titles behind them have only their larger letters to show that they
        // begin a page.
        if (title == "Lakes") text.pop_back();
        // The title is put in front because it is the first line of its page, 24 points above the
        // text.
        text.insert(text.begin(), Line{72, 644, title, 14});
        pages.push_back(ShownLines(text));
    }
    const DocumentBlocks document = BlocksOf(pages);
    std::vector<std::string> found;
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        // Any paragraph with a break is collected, so a text that wrongly began a page would make
        // the comparison below fail, too.
        if (text.startsPage) found.push_back(TextOf(text));
    }
    // The first title is left out: it begins the document and needs no break.
    EXPECT_EQ(found, std::vector<std::string>(titles.begin() + 1, titles.end()));
}

TEST(Blocks, EmptyPagesAndLinesAtTheTopOfPagesStay) {
    // Writes one word for each block: "line" for a paragraph without pieces and "text" for one
    // with some, with "page" before it if it begins one.
    const auto textsOf = [](const std::vector<std::string>& pages) {
        std::string text;
        const DocumentBlocks document = BlocksOf(pages);
        for (const DocumentBlock& block : document.sections.at(0).blocks) {
            const auto& paragraph = std::get<ParagraphBlock>(block);
            text +=
                std::string(paragraph.startsPage ? "page, " : "") + (paragraph.pieces.empty() ? "line, " : "text, ");
        }
        return text;
    };
    const std::string full = ShownLines(TextFrom(640, 26)) + ShownLines(TextFrom(328, 20));
    // The full pages end at 100, so this is the next line at 88, and its full stop closes the
    // paragraph.
    const std::string first = full + Line{72, 88, "Harbours."}.Shown();
    // The empty page becomes an empty line with a break before it. The last page needs a break of
    // its own, or its text would go up to the empty one.
    EXPECT_EQ(textsOf({first, "", Line{72, 640, "Lakes."}.Shown()}), "text, page, line, page, text, ");
    // The second page begins at 616 instead of 640. The room of two lines at its top becomes an
    // empty line, and no break is needed because the page before is full.
    EXPECT_EQ(textsOf({first, ShownLines(TextFrom(616, 4))}), "text, line, text, ");
    EXPECT_EQ(textsOf({""}), "line, ");  // empty paper keeps its size
}

TEST(Blocks, ATableGoesOnOnTheNextPage) {
    // Rows from "from" up to but not including "to" stand below the headings, which each page has
    // again. For i = 1 a row reads 101, "thing b" and 1.50.
    const auto page = [](int from, int to, bool isRuled) {
        std::vector<Line> lines{{80, 660, "No", 10, "B"}, {140, 660, "Thing", 10, "B"}, {340, 660, "Price", 10, "B"}};
        std::string rules;
        for (int i = from; i < to; ++i) {
            const double y = 640 - 20 * (i - from);
            lines.push_back({80, y, std::to_string(100 + i)});
            lines.push_back({140, y, "thing " + std::string(1, static_cast<char>('a' + i))});
            lines.push_back({340, y, std::to_string(i) + ".50"});
        }
        // For three rows this is 594. The rules then run at 594, 614, 634, 654 and 674, around the
        // headings and each row, and the upright ones are 80 high.
        const double bottom = 654 - 20 * (to - from);
        for (double y = bottom; y < 680 && isRuled; y += 20) rules += Rule(72, y, 320, 0.5);
        // Without rules nothing but the places of the texts shows the columns.
        for (const double x : {72, 130, 330, 392}) rules += isRuled ? Rule(x, bottom, 0.5, 674 - bottom) : "";
        return ShownLines(lines) + rules;
    };
    for (const bool isRuled : {true, false}) {
        // The first table is moved to the foot of its page, where its lowest rule comes to 594 -
        // 510 = 84. The second one is at the top of the next page, and its headings have to vanish
        // when the rows are joined.
        EXPECT_EQ(Described({Lowered(page(1, 4, isRuled), 510), page(4, 6, isRuled)}),
                  "|No|Thing|Price|\n|101|thing b|1.50|\n|102|thing c|2.50|\n|103|thing d|3.50|\n|104|thing e|4.50|\n"
                  "|105|thing f|5.50|\n")
            << isRuled;
        // Above a foot as high as that of a letter, too: only the last page is short.
        EXPECT_EQ(Described({Lowered(page(1, 4, isRuled), 400), Lowered(page(4, 7, isRuled), 400),
                             Lowered(page(7, 8, isRuled), 400)}),
                  "|No|Thing|Price|\n|101|thing b|1.50|\n|102|thing c|2.50|\n|103|thing d|3.50|\n|104|thing e|4.50|\n"
                  "|105|thing f|5.50|\n|106|thing g|6.50|\n|107|thing h|7.50|\n")
            << isRuled;
    }
    // One grey pixel, stretched to 320 by 20 points at 72, 654. It fills just the row of the
    // headings, between the rules at 654 and 674.
    const std::string colours = "q 320 0 0 20 72 654 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n";
    EXPECT_EQ(Described({Lowered(colours + page(1, 3, true), 530), colours + page(3, 4, true)}),
              "|No|Thing|Price|\n|101|thing b|1.50|\n|102|thing c|2.50|\n|103|thing d|3.50|\n")
        << "nor does a picture behind its headings part it";
}

// And move with them. The first text of a page may go on from the page before. Headings that come again would be lost
// with what hangs on them, unless they begin a table.
TEST(Blocks, CommentsHangOnTheWordsBelowThem) {
    // The two pages differ in their first two lines. The third and the one at the foot are the
    // same on both, so the expected text names the third twice.
    const auto textsOf = [](int page) {
        return ShownLines({{72, 640, page ? "The doors are shut." : "The lamps are old."},
                           {72, 600, page ? "The boats are here." : "The boats are new."},
                           {72, 560, "The lakes are deep."},
                           {72, 30, "Harbour office"}});
    };
    // The 28 rows are 20 points high and reach from 660 down to 100. Numbers count on over both
    // pages: row 3 says 3 on the first and 28 + 3 = 31 on the second.
    const auto tableOf = [](int page) {
        std::string table = Rule(72, 100, 320, 0.5);
        for (int i = 0; i < 28; ++i) {
            // Two bold rows make the headings, and both say "Lamp". They come again on the second
            // page.
            const char* const font = i < 2 ? "B" : "F";
            table += Rule(72, 660 - 20 * i, 320, 0.5);
            table += Line{80, 646.0 - 20 * i, i < 2 ? "Lamp" : std::to_string(28 * page + i), 10, font}.Shown();
            table += Line{210, 646.0 - 20 * i, "Quay", 10, font}.Shown();
        }
        for (const double x : {72, 202, 392}) table += Rule(x, 100, 0.5, 560);
        return table;
    };
    // A place is left, bottom, right and top in points. Take 76 102 120 118: the row with its text
    // at 646 - 20 * 27 = 106 is number 27 on the first page and 55 on the second.
    const struct {
        // The last case has two tables: the mark at 622 to 638 is on the second row of headings,
        // at 626. Its repetition on the next page can't be dropped without losing the mark there,
        // so the tables stay apart.
        std::ptrdiff_t tables;
        const char *place, *expected;  // what holds it on both pages
    } cases[] = {
        {0, "90 556 130 572", "The lakes are deep., The lakes are deep., "},
        {0, "90 636 130 652", "The lamps are old., The boats are here., "},
        {0, "110 26 150 42", "The boats are new. on paper, The boats are here. on paper, "},
        {1, "76 102 120 118", "27, 55, "},
        {1, "206 582 240 598", "Quay, Quay, "},
        {1, "50 582 64 598", "3, 31, "},  // beside the table
        {2, "76 622 120 638", "Lamp, Lamp, "},
    };
    for (const auto& [expectedTables, place, expected] : cases) {
        // The number of tables also chooses the pages: any but 0 takes the ruled ones.
        const bool isTable = expectedTables > 0;
        const std::vector<std::string> pages{isTable ? tableOf(0) : textsOf(0), isTable ? tableOf(1) : textsOf(1)};
        const DocumentBlocks document = BlocksOf(pages, {}, "<</Subtype/Circle/Rect[" + std::string(place) + "]>>");
        std::string found;
        // Adds one entry for each ground, so that a mark that was lost, doubled or hung on another
        // text changes the result.
        const auto add = [&](const ParagraphBlock& text) {
            for (const BlockGround& ground : text.grounds)
                found += TextOf(text) + (ground.isOnPaper ? " on paper, " : ", ");
        };
        std::ptrdiff_t tables = 0;
        for (const DocumentBlock& block : document.sections.at(0).blocks) {
            if (const auto* text = std::get_if<ParagraphBlock>(&block)) add(*text);
            const auto* table = std::get_if<TableBlock>(&block);
            // The paragraphs in the cells are no blocks of the section, and are visited through
            // the table.
            if (table) ForEachParagraphOf(*table, add);
            tables += table != nullptr;
        }
        EXPECT_EQ(found, expected) << place;
        EXPECT_EQ(tables, expectedTables) << place;
    }
}

TEST(Blocks, ASignatureOnTheLastLineOfAFullPageGoesWithIt) {
    // The text ends at 640 - 47 * 12 = 76, and the line for the signature is 30 points below it,
    // where a foot could be.
    std::vector<Line> lines = TextFrom(640, 48);
    lines.push_back({72, 46, "Signature: ________________"});
    // The ink reaches from 140 to 220. "Signature: " takes eleven letters, so the line to sign on
    // begins at 72 + 66 = 138 and the ink lies on it.
    const DocumentBlocks document = BlocksOf({ShownLines(lines)}, {}, "<</Subtype/Ink/Rect[140 42 220 62]>>");
    const auto& last = std::get<ParagraphBlock>(document.sections.at(0).blocks.back());
    EXPECT_TRUE(TextOf(last).starts_with("Signature")) << TextOf(last);
    ASSERT_EQ(last.grounds.size(), 1u);
    // Such a ground moves with its line, instead of staying at a place on the paper.
    EXPECT_FALSE(last.grounds[0].isOnPaper);
}

// A remark beside a picture comes below it in a word processor, and its arrow still has to point into the picture.
TEST(Blocks, AnArrowStaysOnItsPicture) {
    // The picture covers 72 to 312 from the left and 480 to 620 from the foot. The remark begins
    // at 330, to the right of it.
    const std::string page = ShownLines({{72, 640, "The lamps are old."}, {330, 560, "A crack"}}) +
                             Image(72, 480, 240, 140) + ShownLines({{72, 440, "The boats are new."}});
    // A mark from 200 to 328 lies for the most part on the picture and goes with the text above
    // it. One from 308 to 380 has only 4 points on the picture and goes with the remark. The last
    // reaches down to 410, and so to the line at 440.
    const struct {
        const char *place, *holder;
    } cases[] = {{"200 530 328 564", "The lamps are old."},
                 {"290 530 328 564", "The lamps are old."},
                 {"290 510 380 552", "The lamps are old."},  // from below the remark
                 {"200 530 380 574", "The lamps are old."},  // and from around it
                 {"308 550 380 574", "A crack"},
                 {"200 410 328 490", "The boats are new."}};
    for (const auto& [place, holder] : cases) {
        const DocumentBlocks document = BlocksOf({page}, {}, "<</Subtype/Line/Rect[" + std::string(place) + "]>>");
        std::string found;
        for (const DocumentBlock& block : document.sections.at(0).blocks) {
            const auto* text = std::get_if<ParagraphBlock>(&block);
            // The texts are added without anything between them, so that a second holder would
            // show in the comparison.
            if (text && !text->grounds.empty()) found += TextOf(*text);
        }
        EXPECT_EQ(found, holder);
    }
}

// Some programs would set the text at the top, and leave the comment.
TEST(Blocks, ATextInTheMiddleOfItsCellStaysBelowItsComment) {
    // The first row has its texts at two heights. In the second, both are at 562 in a cell from
    // 535 to 595, which is nearly its middle.
    std::string page = ShownLines({{80, 642, "Lamp"}, {210, 622, "Quay"}, {80, 562, "Boat"}, {210, 562, "Lake"}});
    for (const double y : {535.0, 595.0, 655.0}) page += Rule(72, y, 320, 0.5);
    for (const double x : {72, 202, 392}) page += Rule(x, 535, 0.5, 120);
    // The circle surrounds "Boat", from 558 to 574. "Lake", in the same row, has no mark.
    const DocumentBlocks document = BlocksOf({page}, {}, "<</Subtype/Circle/Rect[76 558 110 574]>>");
    const auto& table = std::get<TableBlock>(document.sections.at(0).blocks.at(0));
    const TableCellBlock &marked = table.rows.at(1).cells.at(0), &other = table.rows[1].cells.at(1);
    // The cell without a mark shows what the other one would be.
    EXPECT_EQ(other.place, TableCellBlock::Place::Middle);
    EXPECT_EQ(marked.place, TableCellBlock::Place::Top);
    const ParagraphBlock& text = marked.paragraphs.at(0);
    ASSERT_EQ(text.grounds.size(), 1u);
    // From the upper edge of the cell to that of the circle it is 595 - 574 = 21 points on paper.
    // The padding, the room before the text and the offset of the ground have to add up to it.
    EXPECT_NEAR(table.padding + text.before + text.grounds[0].offset, 595 - 574, 2);
}

// A text that runs to the left would turn their places around.
TEST(Blocks, ALineHoldsTheCommentsOfAPageThatRunsToTheLeft) {
    // Both letters are used by each of the three words below, which point to the same two places
    // in the text.
    Sheet sheet{.page = 1, .width = 500, .height = 700, .isMirrored = true, .text = u"\u05E9\u05DD"};
    sheet.looks = {{.font = u"Arial", .size = 10}};
    sheet.lookStarts = {{0, 0}};
    for (const float y : {100.f, 200.f, 300.f})
        sheet.words.push_back({.left = 50, .right = 100, .y = y, .size = 10, .start = 0, .end = 2});
    // The first and the last word have a comment around them, and the one between has none.
    sheet.grounds = {{.box = {40, 85, 110, 110}, .isComment = true}, {.box = {40, 285, 110, 310}, .isComment = true}};
    const DocumentBlocks document = ArrangeSheets({sheet});
    // Three words and one more block, an empty line that holds both comments.
    ASSERT_EQ(document.sections.at(0).blocks.size(), 4u);
    const auto& line = std::get<ParagraphBlock>(document.sections[0].blocks[1]);
    EXPECT_TRUE(line.pieces.empty() && !line.readsLeft);
    ASSERT_EQ(line.grounds.size(), 2u);
    EXPECT_TRUE(line.grounds[0].isOnPaper);
    // The sheet counts from the right edge here, so the box's right side at 110 is its left one on
    // paper, 390 points from the left edge.
    EXPECT_NEAR(line.grounds[0].start, 500 - 110, 0.1);

    // So would one on a page that runs to the right.
    sheet.isMirrored = false;
    std::ptrdiff_t onPaper = 0;
    const DocumentBlocks other = ArrangeSheets({sheet});
    for (const DocumentBlock& block : other.sections.at(0).blocks)
        onPaper += std::ranges::count(std::get<ParagraphBlock>(block).grounds, true, &BlockGround::isOnPaper);
    // Which paragraph holds them doesn't matter here, only that both stay on the paper.
    EXPECT_EQ(onPaper, 2);
}

// As those of a form have.
TEST(Blocks, RowsOfOneTableMayHaveTheirCellsInOtherPlaces) {
    // The first row is divided at 232, the second at 292, and the row on the next page at 292
    // again.
    const std::string first =
                          ShownLines({{80, 120, "Name"}, {240, 120, "Anna"}, {80, 100, "Town"}, {300, 100, "Basel"}}) +
                          Rule(72, 132, 360, 0.5) + Rule(72, 112, 360, 0.5) + Rule(72, 92, 360, 0.5) +
                          Rule(72, 92, 0.5, 40) + Rule(432, 92, 0.5, 40) + Rule(232, 112, 0.5, 20) +
                          Rule(292, 92, 0.5, 20),
                      next = ShownLines({{80, 650, "Country"}, {300, 650, "Switzerland"}}) + Rule(72, 662, 360, 0.5) +
                             Rule(72, 642, 360, 0.5) + Rule(72, 642, 0.5, 20) + Rule(292, 642, 0.5, 20) +
                             Rule(432, 642, 0.5, 20);
    const DocumentBlocks document = BlocksOf({first, next});
    ASSERT_EQ(document.sections.at(0).blocks.size(), 1u);
    const auto& table = std::get<TableBlock>(document.sections[0].blocks[0]);
    // The divisions at 232 and 292 together make three columns, 160, 60 and 140 points wide.
    ASSERT_EQ(table.widths.size(), 3u);
    ASSERT_EQ(table.rows.size(), 3u);
    // The cell of "Country" reaches from 72 to 292 and so covers the first two of the columns.
    EXPECT_EQ(table.rows[2].cells.at(0).columns, 2);
    EXPECT_EQ(Describe(document.sections[0].blocks[0]), "|Name|Anna|\n|Town|Basel|\n|Country|Switzerland|\n");
}

// A note over all columns ends one table, and a title begins the other.
TEST(Blocks, ATitleInATableBeginsAnother) {
    // One row, 20 points high, with an upright rule at each of the given places. Two sides make a
    // single cell.
    const auto row = [](double top, const std::vector<double>& sides) {
        std::string lines = Rule(72, top, 360, 0.5) + Rule(72, top - 20, 360, 0.5);
        for (const double x : sides) lines += Rule(x, top - 20, 0.5, 20);
        return lines;
    };
    // "No tax" has a cell over the full width at the end of the first page, and "Members" has one
    // at the top of the next. Between them there would be nothing to show a new table but those
    // two rows.
    const std::string first =
                          ShownLines({{80, 120, "Lamps"}, {210, 120, "12"}, {330, 120, "90"}, {80, 100, "No tax"}}) +
                          row(132, {72, 202, 322, 432}) + row(112, {72, 432}),
                      next = ShownLines({{80, 650, "Members"}, {80, 630, "Anna"}, {300, 630, "Chair"}}) +
                             row(662, {72, 432}) + row(642, {72, 292, 432});
    EXPECT_EQ(BlocksOf({first, next}).sections.at(0).blocks.size(), 2u);
}

// Payslips, answers and lists for each class say much the same, and may fill their pages.
TEST(Blocks, ATableOnEachPageIsAnother) {
    // For four rows y ends at 570, so the rules run from 584 to 664 and the upright ones are 80
    // high.
    const auto page = [](const std::vector<std::pair<std::string, std::string>>& rows) {
        std::vector<Line> lines;
        double y = 650;
        for (const auto& [name, text] : rows) {
            lines.insert(lines.end(), {{80, y, name}, {240, y, text}});
            y -= 20;
        }
        std::string rules;
        for (double at = y + 14; at < 670; at += 20) rules += Rule(72, at, 320, 0.5);
        for (const double x : {72, 232, 392}) rules += Rule(x, y + 14, 0.5, 650 - y);
        return ShownLines(lines) + rules;
    };
    // The first two rows say the same on each payslip. They would be lost if they were taken for
    // headings that come again.
    const auto payslip = [&](const std::string& month, const std::string& pay) {
        return page({{"Basic salary", "2,500.00"}, {"Pension", "-232.50"}, {"Net pay", pay}, {"Paid in", month}});
    };
    const std::string january = "|Basic salary|2,500.00|\n|Pension|-232.50|\n|Net pay|2,267.50|\n|Paid in|January|\n",
                      may = "|Basic salary|2,500.00|\n|Pension|-232.50|\n|Net pay|2,300.00|\n|Paid in|May|\n";
    const std::string first = payslip("January", "2,267.50"), second = payslip("May", "2,300.00");
    EXPECT_EQ(Described({first, second}), january + may);
    // The same once more with the first table at the foot of its page, where one that goes on
    // would stand, too.
    EXPECT_EQ(Described({Lowered(first, 490), second}), january + may);
    // One table over both pages, and no headings in it
    const std::string tickets = page({{"Adult", "12.00"}, {"Adult", "12.00"}, {"Adult", "12.00"}}),
                      row = "|Adult|12.00|\n";
    EXPECT_EQ(Described({Lowered(tickets, 510), tickets}), row + row + row + row + row + row);
}

// It may have several paragraphs on both pages.
TEST(Blocks, ARowGoesOnOnTheNextPage) {
    // The headings are between 660 and 680, and a single row fills the rest of the page down to
    // 72.
    const auto page = [](const std::vector<Line>& lines) {
        std::string rules;
        for (const double y : {72, 660, 680}) rules += Rule(72, y, 320, 0.5);
        for (const double x : {72, 130, 392}) rules += Rule(x, 72, 0.5, 608);
        return ShownLines(lines) + rules;
    };
    const std::vector<Line> first{{80, 668, "No", 10, "B"},
                                  {140, 668, "Thing", 10, "B"},
                                  {80, 640, "1"},
                                  {140, 640, "A lamp that is the oldest of them all and"},
                                  {140, 628, "shines on all the ships and boats in the"}};
    // The first column has no number here. "harbour." ends the sentence from the page before, and
    // the text at 600 is a paragraph of its own in the same cell.
    const std::vector<Line> next{
        {80, 668, "No", 10, "B"}, {140, 668, "Thing", 10, "B"}, {140, 640, "harbour."}, {140, 600, "It is new."}};
    // Paragraphs of a cell are written without anything between them, hence "harbour.It". The
    // blank before "harbour." shows that this part was joined to its sentence.
    EXPECT_EQ(Described({page(first), page(next)}),
              "|No|Thing|\n|1|A lamp that is the oldest of them all and shines on all the ships and boats in the "
              "harbour.It is new.|\n");
    // What a comment marks on either page stays there.
    const DocumentBlocks marked = BlocksOf({page(first), page(next)}, {}, "<</Subtype/Circle/Rect[136 636 190 652]>>");
    size_t drawings = 0;
    ForEachParagraphOf(std::get<TableBlock>(marked.sections.at(0).blocks.at(0)),
                       [&](const ParagraphBlock& text) { drawings += text.grounds.size(); });
    // The place at 640 in the second column has text on both pages, and the row that was joined
    // has to keep both marks.
    EXPECT_EQ(drawings, 2u);
    // What has a text in its first column there is another row, even where a sentence seems to go on.
    const std::vector<Line> open{{80, 640, "Lamps on"},
                                 {140, 640, "A lamp that is the oldest of them all and"},
                                 {80, 628, "the hill"},
                                 {140, 628, "that shines on all of the ships and boats"}};
    EXPECT_EQ(Described({page(open), page({{80, 640, "by day"}, {140, 640, "in the harbour."}})}),
              "|||\n|Lamps on the hill|A lamp that is the oldest of them all and that shines on all of the ships and "
              "boats|\n|by day|in the harbour.|\n");
    // The first cell is empty on the second page, but the texts are complete lines, so the row
    // stays a row.
    EXPECT_EQ(Described({page({{80, 640, "Hills"}, {140, 640, "One lamp"}}), page({{140, 640, "Two lamps"}})}),
              "|||\n|Hills|One lamp|\n||Two lamps|\n");
    // Two rows of one line each are two, even if both begin with small letters.
    EXPECT_EQ(Described({page({{80, 640, "lampsOnHi"}, {140, 640, "They all shine."}}),
                         page({{80, 640, "lampsOnLa"}, {140, 640, "They all shine, too."}})}),
              "|||\n|lampsOnHi|They all shine.|\n|lampsOnLa|They all shine, too.|\n");
}

// Whatever its texts say: all others have one in the first column.
TEST(Blocks, RowsWithoutTheirFirstTextGoOn) {
    // Rows are 40 points high, and the rules are drawn from 672 downwards.
    const auto page = [](std::vector<Line> lines, int rows) {
        std::string rules;
        for (int i = 0; i <= rows; ++i) rules += Rule(72, 672 - 40 * i, 320, 0.5);
        for (const double x : {72, 130, 230, 392}) rules += Rule(x, 672 - 40 * rows, 0.5, 40 * rows);
        return ShownLines(lines) + rules;
    };
    std::vector<Line> lines;
    std::string rows;
    for (int i = 0; i < 5; ++i) {
        const std::string number = std::to_string(i + 1);
        const double y = 660 - 40 * i;
        lines.insert(lines.end(), {{80, y, "L" + number}, {140, y, "A lamp."}, {240, y, "It is new."}});
        rows += "|L" + number + "|A lamp.|It is new.|\n";
    }
    // Cutting off the last two letters, the cell's side and the line break, leaves the last cell
    // open, so that the new text is expected in it.
    EXPECT_EQ(Described({Lowered(page(lines, 5), 390), page({{240, 660, "Nobody has it."}}, 1)}),
              rows.substr(0, rows.size() - 2) + "Nobody has it.|\n");
    // With "L6" in the first column the same text belongs to a row of its own, whose second cell
    // is empty.
    EXPECT_EQ(Described({Lowered(page(lines, 5), 390), page({{80, 660, "L6"}, {240, 660, "Nobody has it."}}, 1)}),
              rows + "|L6||Nobody has it.|\n");
    // However low they are
    std::string low = ShownLines(lines);
    // The last row ends at 497 instead of 472. It is only 15 points high, less than half of the
    // others.
    for (int i = 0; i <= 5; ++i) low += Rule(72, i < 5 ? 672 - 40 * i : 497, 320, 0.5);
    for (const double x : {72, 130, 230, 392}) low += Rule(x, 497, 0.5, 175);
    EXPECT_EQ(Described({Lowered(low, 410), page({{240, 660, "Nobody has it."}}, 1)}),
              rows.substr(0, rows.size() - 2) + "Nobody has it.|\n");
}

// One that reaches further has no more room than the others.
TEST(Blocks, FullPagesEndAtOnePlace) {
    // A page with 23 lines in its second part ends at 352 - 22 * 12 = 88. The third one has 25 and
    // ends at 64, so that the others seem to leave two lines free. No break may come of that.
    std::vector<std::string> pages;
    for (int i = 0; i < 5; ++i)
        pages.push_back(ShownLines(TextFrom(640, 24)) + ShownLines(TextFrom(352, i == 2 ? 25 : 23)));
    const DocumentBlocks document = BlocksOf(pages);
    for (const DocumentSection& section : document.sections) {
        for (const DocumentBlock& block : section.blocks) EXPECT_FALSE(std::get<ParagraphBlock>(block).startsPage);
    }
}

TEST(Blocks, PagesWithoutAFootTellNothingOfTheOthers) {
    // These two pages run down to 352 - 25 * 12 = 52, lower than the number at the foot of the
    // other pages.
    const std::string footless = ShownLines(TextFrom(640, 24)) + ShownLines(TextFrom(352, 26));
    std::vector<std::string> pages{footless, footless};
    // The text of these six pages ends at 148, above their numbers at 80. Measured by the first
    // two pages, each of them would seem to have much room left. Only page 3 begins with larger
    // letters.
    for (int i = 3; i < 9; ++i)
        pages.push_back(Line{72, 640, "Lakes", i == 3 ? 16.0 : 10.0}.Shown() + ShownLines(TextFrom(616, 22)) +
                        ShownLines(TextFrom(352, 17)) + Line{72, 148, "To the end."}.Shown() +
                        Line{250, 80, "Page " + std::to_string(i)}.Shown());
    const DocumentBlocks document = BlocksOf(pages);
    size_t breaks = 0;
    for (const DocumentSection& section : document.sections) {
        // A flag counts as 0 or 1 here.
        for (const DocumentBlock& block : section.blocks) breaks += std::get<ParagraphBlock>(block).startsPage;
    }
    EXPECT_EQ(breaks, 1u) << "before the title alone: other text runs from one page to the next";
}

TEST(Blocks, ATextThatHadRoomOnItsPageEndsThere) {
    const std::vector<Line> text = TextFrom(640, 2);
    // A full page ends at 352 - 23 * 12 = 76, while the one behind it has only two lines, the last
    // at 628.
    const std::string full = ShownLines(TextFrom(640, 24)) + ShownLines(TextFrom(352, 24));
    EXPECT_EQ(Described({full, ShownLines(text), Line{72, 640, "Article seventeen"}.Shown()}),
              Described({full, ShownLines(text)}) + "Article seventeen\n");
}

// An empty line would stay on the page before.
TEST(Blocks, ATitleKeepsTheRoomAboveItAtTheTopOfItsPage) {
    // Both full pages begin at 640 and end at 64, so nothing shorter than them comes before the
    // title.
    const std::string full = ShownLines(TextFrom(640, 24)) + ShownLines(TextFrom(352, 25));
    const DocumentBlocks document =
        BlocksOf({full, full, Line{72, 620, "Lakes", 12, "B"}.Shown() + ShownLines(TextFrom(600, 26))});
    const std::vector<DocumentBlock>& blocks = document.sections.at(0).blocks;
    const auto& title = std::get<ParagraphBlock>(blocks.end()[-2]);
    ASSERT_EQ(TextOf(title), "Lakes");
    // The title is at 620, and the other pages begin at 640: these 20 points have to be the room
    // above it.
    EXPECT_NEAR(title.before, 20, 3);
    // The block before the title is real text. An empty paragraph there would be the wrong way to
    // make the room.
    EXPECT_FALSE(std::get<ParagraphBlock>(blocks.end()[-3]).pieces.empty());
}

// Or a page with a line or two would come between.
TEST(Blocks, APageHasRoomLeftBeforeOneThatBeginsAnew) {
    // The text ends at 412, the heading is 42 points below it, and the rest goes down to 94.
    const std::string page =
        ShownLines(TextFrom(640, 20)) + Line{72, 370, "Lamps", 10, "B"}.Shown() + ShownLines(TextFrom(358, 23));
    const auto roomWith = [&](double y) {
        const DocumentBlocks document = BlocksOf({page, Line{72, y, "Lakes"}.Shown()});
        // Block 1 is the bold heading in the middle of the first page, the place where room can be
        // taken away.
        return std::get<ParagraphBlock>(document.sections.at(0).blocks.at(1)).before;
    };
    // A page that begins at 560 begins anew, and the page before it has to end early enough. So
    // the room above the heading becomes smaller than before a page that begins at 640.
    EXPECT_GT(roomWith(640), roomWith(560));
}

// Its text may take a line or more than on paper.
TEST(Blocks, ASinglePageHasRoomBelowItsText) {
    // The first 26 lines go from 628 to 328, and further ones on from 316. min and max keep either
    // count from leaving its range, so that 20 lines give 20 and 0.
    const auto bottomWith = [](int lines, const std::string& foot) {
        const DocumentBlocks document = BlocksOf({ShownLines(TextFrom(628, std::min(lines, 26))) +
                                                  ShownLines(TextFrom(316, std::max(lines - 26, 0))) + foot});
        return document.sections.at(0).bottom;
    };
    // Twenty lines end at 400, far above the margin, which then has its usual size.
    EXPECT_NEAR(bottomWith(20, ""), 63, 3) << "the usual margin";
    // With 46 lines the text ends at 88. The margin has to shrink to let it grow a little.
    EXPECT_LT(bottomWith(46, ""), 30) << "a full page";
    // The number at 50 keeps the margin from shrinking as far as on the full page without one.
    EXPECT_GT(bottomWith(44, Line{250, 50, "1"}.Shown()), 50) << "but not over the foot";
}

}  // namespace tavro
