#include "small_documents.h"

namespace tavro {

// Size 16 gives H1 and 13 gives H2. The second "H2" comes after a list, which must not shift the
// levels.
TEST(Blocks, HeadingsAndListsHaveTheirLevels) {
    std::vector<Line> lines{{72, 660, "Minutes", 16, "B"}};
    const auto add = [&](std::vector<Line> more) { lines.insert(lines.end(), more.begin(), more.end()); };
    add(TextFrom(630, 2));
    // The numbers stand at 80 and their texts at 100, so the line at 558 goes on with the first
    // item. The bullet at 110 is further in than these texts and makes a deeper item; "3." then
    // goes on with the outer list. "\\225" reaches the page as an octal escape for the bullet.
    add({{72, 590, "Present", 13, "B"},
         {80, 570, "1."},
         {100, 570, "The chairman of the committee and all of the residents who"},
         {100, 558, "live at the harbour."},
         {80, 540, "2."},
         {100, 540, "Guests"},
         {110, 522, "\\225"},
         {125, 522, "from Bristol"},
         {80, 504, "3."},
         {100, 504, "Nobody else"},
         {72, 480, "Agenda", 13, "B"}});
    add(TextFrom(460, 2));
    const std::string text =
        "abcd abcd abcd abcd abcd abcd abcd abcd abcd abcd abcd abcd bbcd bbcd bbcd bbcd bbcd bbcd bbcd bbcd "
        "bbcd bbcd bbcd bbcd\n";
    EXPECT_EQ(Described({ShownLines(lines)}),
              "H1 Minutes\n" + text +
                  "H2 Present\n1. The chairman of the committee and all of the residents who live at the harbour.\n"
                  "2. Guests\n>\u2022 from Bristol\n3. Nobody else\nH2 Agenda\n" +
                  text);
}

// A list of contents has three levels, mostly.
TEST(Blocks, TheLinesOfATitlePageLeaveChaptersTheirLevels) {
    // The title page has six sizes, from 32 down to 22, all larger than the 18 and 14 of the
    // chapters. Were each of them given a level, none would be left for "Lamps" and "Oil".
    std::vector<Line> title, text;
    for (int i = 0; i < 6; ++i) title.push_back({72, 640.0 - 80 * i, "Harbours", 32.0 - 2 * i});
    for (const double y : {640, 400}) {
        text.insert(text.end(), {{72, y, "Lamps", 18}, {72, y - 100, "Oil", 14}});
        for (const double top : {y - 30, y - 130}) {
            for (const Line& line : TextFrom(top, 3)) text.push_back(line);
        }
    }
    const std::string found = Described({ShownLines(title), ShownLines(text)});
    EXPECT_NE(found.find("H1 Lamps\n"), found.npos) << found;
    EXPECT_NE(found.find("H2 Oil\n"), found.npos) << found;
}

// Here the many sizes, 26 down to 14, do count: each heading has text below it, and both pages
// have the same ones. There are seven sizes for six levels, so the test asks only that H2 to H6
// occur.
TEST(Blocks, HeadingsOfAlikeChaptersKeepTheirLevels) {
    std::vector<Line> chapter;
    for (int i = 0; i < 7; ++i) {
        chapter.push_back({72, 660.0 - 90 * i, "Lamps", 26.0 - 2 * i});
        for (const Line& line : TextFrom(640 - 90 * i, 3)) chapter.push_back(line);
    }
    const std::string found = Described({ShownLines(chapter), ShownLines(chapter)});
    for (const char* level : {"H2", "H3", "H4", "H5", "H6"}) EXPECT_NE(found.find(level), found.npos) << found;
}

// Some programs count the signs of a font as they use them: the first one is then an exclamation mark.
TEST(Blocks, ASignInFrontOfItemsIsTheirMark) {
    EXPECT_EQ(Described({ShownLines(
                  {{72, 600, "!", 10, "S"}, {90, 600, "Harbours"}, {72, 580, "!", 10, "S"}, {90, 580, "Lamps"}})}),
              "\u2022 Harbours\n\u2022 Lamps\n");
}

// Each of them can be ticked.
TEST(Blocks, BoxesInFrontOfTextsAreNoBullets) {
    // The letter drawn is an n in both cases. What it stands for is told by the ActualText, in
    // UTF-16 behind the byte order mark FEFF: 274F is a box, 2022 a bullet.
    for (const auto& [sign, isList] : {std::pair("274F", false), std::pair("2022", true)}) {
        std::string text;
        for (const double y : {600, 588, 576})
            text += std::string("/Span<</ActualText<FEFF") + sign + ">>>BDC " + Line{72, y, "n"}.Shown() + "EMC " +
                    Line{90, y, "Tea"}.Shown();
        const DocumentBlocks document = BlocksOf({text});
        EXPECT_EQ(std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0)).list > 0, isList) << sign;
    }
}

// Size, weight or slant alone make no heading. The cases below are short texts that look alike,
// and the expected text says which of them are one.
TEST(Blocks, HeadingsAreToldFromOtherBoldAndLargeTexts) {
    // Above a long text
    const auto titlesOf = [](std::vector<Line> lines) {
        const std::vector<Line> text = TextFrom(300, 12);
        lines.insert(lines.end(), text.begin(), text.end());
        const std::string found = Described({ShownLines(lines)});
        return found.substr(0, found.find("abcd abcd"));
    };
    // Those without text between them, whose levels their numbers tell, and one with another number behind it
    EXPECT_EQ(titlesOf({{72, 660, "1. Harbours", 10, "B"},
                        {72, 640, "1.1 Old harbours", 10, "B"},
                        {72, 620, "Boats lie there."},
                        {72, 600, "1.2 New ones", 10, "B"},
                        {72 + 6 * 13, 600, "[4]"},
                        {72, 580, "Ships lie there."}}),
              "H1 1.\tHarbours\nH2 1.1 Old harbours\nBoats lie there.\nH2 1.2 New ones [4]\nShips lie there.\n");
    // Some are in italics alone, as what stands above a page may be
    EXPECT_EQ(
        titlesOf({{72, 660, "1.1 Old harbours", 10, "I"},
                  {72, 640, "Boats lie there."},
                  {72, 620, "1.5 m of water", 10, "I"},
                  {72, 600, "Ships lie there."},
                  {72, 580, "1.1 OLD HARBOURS", 10, "I"},
                  {72, 560, "Lamps are lit."}}),
        "H1 1.1 Old harbours\nBoats lie there.\n1.5 m of water\nShips lie there.\n1.1 OLD HARBOURS\nLamps are lit.\n");
    // Texts that are a little larger, one below the other
    EXPECT_EQ(titlesOf({{72, 660, "Boats lie there.", 11},
                        {72, 640, "Ships as well.", 11},
                        {72, 620, "Lamps are lit.", 11},
                        {72, 600, "Nobody comes.", 11},
                        {72, 580, "It rains.", 11}}),
              "Boats lie there.\nShips as well.\nLamps are lit.\nNobody comes.\nIt rains.\n");
    // Formulas
    EXPECT_EQ(titlesOf({{200, 600, "f \\(x\\) = 2x + sin 3y", 14}, {72, 560, "Lamps = light", 14}}),
              "f (x) = 2x + sin 3y\nH1 Lamps = light\n");
}

TEST(Blocks, CommentsHangOnWhatTheyStandBeside) {
    // The note's middle is at 580, the baseline of "The lamps by the harbour.", though it stands
    // far to the right of it. The second one has flag 2, which hides an annotation, so it must not
    // be counted.
    const char kNote[] =
        "<</Type/Annot/Subtype/Text/Rect[450 570 470 590]/T(Ann)/Contents(Which lamps?)/M(D:20260312093000+01'00')>>"
        "<</Type/Annot/Subtype/Text/Rect[450 570 470 590]/F 2/Contents(Hidden)>>";
    std::vector<Line> lines = TextFrom(660, 3);
    lines.push_back({72, 580, "The lamps by the harbour."});
    lines.push_back({72, 540, "The end."});
    const DocumentBlocks document = BlocksOf({ShownLines(lines)}, {}, kNote);
    ASSERT_EQ(document.comments.size(), 1u);
    EXPECT_EQ(base::EncodeUtf8(document.comments[0].author + u": " + document.comments[0].text), "Ann: Which lamps?");
    // The time is kept as it was written; its zone, +01'00', is left out.
    EXPECT_EQ(document.comments[0].date, "2026-03-12T09:30:00");
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto& text = std::get<ParagraphBlock>(block);
        // Paragraphs other than the one beside the note must have no comment, so it can't have
        // been hung on two of them.
        EXPECT_EQ(text.comments.size(), TextOf(text) == "The lamps by the harbour." ? 1u : 0u) << TextOf(text);
    }
    // A page without text has no paragraph to hang it on, but the comment isn't lost.
    EXPECT_EQ(BlocksOf({""}, {}, kNote).comments.size(), 1u);
}

// The program has 16 lines of 15 letters, 240 in all, against 75 in the two sentences. By letters
// alone 8 would be the usual size, and the sentences of size 11 would look like headings.
TEST(Blocks, LongProgramsLeaveTheTextItsSize) {
    std::vector<Line> lines{{72, 650, "This text tells what the program below does, and where it ends.", 11, "H"},
                            {72, 620, "It is short.", 11, "H"}};
    for (int i = 0; i < 16; ++i) lines.push_back({72, 590.0 - 10 * i, "call(one, two);", 8});
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    EXPECT_EQ(document.body.size, 11);
    EXPECT_EQ(Describe(document.sections.at(0).blocks.at(1)), "It is short.\n");
}

// Text between the items doesn't end the count: 2 follows 1 across a paragraph. 4 doesn't follow
// 2, so that line isn't an item.
TEST(Blocks, NumbersThatCountOnAreThoseOfAList) {
    const DocumentBlocks document = BlocksOf({ShownLines({{72, 600, "1. Open the lid."},
                                                          {72, 570, "There is a lamp in it, which is on."},
                                                          {72, 540, "2. Close the lid."},
                                                          {72, 510, "4. Is not the next one."},
                                                          {72, 480, "It may have been torn out of another text."}})});
    std::string found;
    for (const DocumentBlock& block : document.sections.at(0).blocks) found += Describe(block);
    EXPECT_EQ(found,
              "1. Open the lid.\nThere is a lamp in it, which is on.\n2. Close the lid.\n4. Is not the next one.\n"
              "It may have been torn out of another text.\n");
    // The description is the same whether a number is a mark or part of the text, so the marks are
    // looked at themselves.
    EXPECT_EQ(std::get<ParagraphBlock>(document.sections[0].blocks[2]).mark, u"2.");
    EXPECT_EQ(std::get<ParagraphBlock>(document.sections[0].blocks[3]).mark, u"");
}

TEST(Blocks, TagsTellParagraphsAndHeadings) {
    const std::vector<Line> lines = TextFrom(660, 8);
    std::string content;
    for (size_t i = 0; i < lines.size(); ++i) {
        if (i == 0 || i == 1 || i == 4)
            content += (i ? "EMC " : "") + ("/X <</MCID " + std::to_string(i == 4 ? 2 : i)) + ">> BDC\n";
        content += lines[i].Shown();
    }
    // Closes the last piece of text. The shape that follows is just a filled path, and its tag
    // makes it a picture.
    content += "EMC /Figure <</MCID 3>> BDC 100 100 m 150 220 200 50 250 150 c 300 90 l f EMC\n";
    // Joins the lines from first up to, but without, end by blanks, as a paragraph is described.
    const auto text = [&](size_t first, size_t end) {
        std::string joined;
        for (size_t i = first; i < end; ++i) joined += lines[i].text + (i + 1 < end ? " " : "\n");
        return joined;
    };
    // A role's index is the number of the marked piece it belongs to.
    const std::vector<std::string> roles{"Chapter", "P", "P", "Figure"};
    EXPECT_EQ(Described({content}, roles), "H2 " + text(0, 1) + text(1, 4) + text(4, 8) + "picture\n");
    EXPECT_EQ(std::get<PictureBlock>(BlocksOf({content}, roles).sections.at(0).blocks.back()).alternate, u"Lamps");

    // Tags that make a paragraph of each line say nothing.
    std::string torn;
    // Eight tags for eight lines of one paragraph: the places of the lines win, and they are
    // joined again.
    for (size_t i = 0; i < lines.size(); ++i)
        torn += "/P <</MCID " + std::to_string(i) + ">> BDC\n" + lines[i].Shown() + "EMC\n";
    EXPECT_EQ(Described({torn}, std::vector<std::string>(8, "P")), text(0, 8));
}

TEST(Blocks, TagsTellTablesWithoutLines) {
    // Makes a row whose cells have the given role. Each string lists the numbers of the marked
    // pieces in a cell, so "3 4" is a cell of two lines and an empty one has no content. The page
    // is the number of its object, 5 for the first and 7 for the second.
    const auto row = [](const std::string& role, const std::vector<std::string>& cells, int page) {
        std::string kids;
        for (const std::string& cell : cells) kids += Element(role, Element("P", cell, page), page);
        return Element("TR", kids, page);
    };
    const std::string first = Marked({{72, 660, "Name"},
                                      {150, 660, "What it is"},
                                      {72, 640, "Lamp"},
                                      {150, 640, "A thing that gives light when the sun is away and"},
                                      {150, 628, "nobody has taken it to the other"},
                                      {72, 616, "Chair"},
                                      {150, 616, "To sit on"}});
    // The heading row is shown again on the second page, but without tags, and must not appear
    // twice in the table. The numbers start at 0 again there, so the text below the table has 3 to
    // 5.
    const std::string second =
        ShownLines({{72, 660, "Name"}, {150, 660, "What it is"}}) +
        Marked({{150, 640, "while it is dry."}, {72, 620, "Both may be lent for a day"}, {72, 600, "Bed"}}) +
        Marked(TextFrom(560, 3), 3);
    // One cell across both columns, described as a row with a single cell.
    const std::string wide = Element("TR", Element("TD", "1", 7, "/A[<</O/Table/ColSpan 2>>]"), 7);
    // The fourth row begins on the first page and ends on the second: its last cell holds piece 6
    // of its own page and, through a reference that names the other page, piece 0 of that one.
    // This gives "To sit on while it is dry."
    const std::string table =
        Element("Table",
                row("TH", {"0", "1"}, 5) + row("TD", {"2", "3 4"}, 5) +
                    Element("TR", Element("TD", "5") + Element("TD", Element("P", "6 <</Type/MCR/Pg 7 0 R/MCID 0>>"))) +
                    wide + row("TD", {"2", ""}, 7));
    const std::string text = Element("P", "3 4 5", 7);
    const std::string lines =
        TextFrom(560, 3)[0].text + " " + TextFrom(560, 3)[1].text + " " + TextFrom(560, 3)[2].text;
    EXPECT_EQ(Described({first, second}, {table, text}),
              "|Name|What it is|\n"
              "|Lamp|A thing that gives light when the sun is away and nobody has taken it to the other|\n"
              "|Chair|To sit on while it is dry.|\n"
              "|Both may be lent for a day|\n"
              "|Bed||\n" +
                  lines + "\n");
    const DocumentBlocks document = BlocksOf({first, second}, {table, text});
    EXPECT_EQ(std::get<TableBlock>(document.sections.at(0).blocks.at(0)).headingRows, 1);

    // Cells that stand in another order than the tags say
    const std::string turned =
        Element("Table", row("TD", {"1", "0"}, 5) + row("TD", {"3 4", "2"}, 5) + row("TD", {"6", "5"}, 5));
    EXPECT_EQ(Described({first}, {turned}), Described({first}));
}

TEST(Blocks, TagsTellItemsOfLists) {
    const std::string page = Marked({{72, 660, "o"},
                                     {90, 660, "Lamps"},
                                     {72, 648, "-"},
                                     {90, 648, "with a shade"},
                                     {72, 636, "o"},
                                     {90, 636, "Chairs"},
                                     {72, 612, "o my lamp"}});
    // An item's label has the given number and its body the next one. More goes inside the body,
    // so a list given there is a level deeper.
    const auto item = [](int mark, const std::string& more = {}) {
        return Element("LI", Element("Lbl", std::to_string(mark)) + Element("LBody", std::to_string(mark + 1) + more));
    };
    // Pieces 0 and 1 are the first item, 2 and 3 the one within it, 4 and 5 the last. Piece 6
    // begins with an "o" as well, but is tagged as a paragraph.
    const std::string list = Element("L", item(0, Element("L", item(2))) + item(4));
    EXPECT_EQ(Described({page}, {list, Element("P", "6")}), "o Lamps\n>- with a shade\no Chairs\no my lamp\n");
}

TEST(Blocks, AnAnswerThatFillsItsLineIsNoHeading) {
    std::vector<Line> lines = TextFrom(600, 8);
    // A letter of size 12 is 7.2 wide, so the underscores begin at 72 + 6 * 7.2 = 115.2 and the
    // answer, at 116 and one unit higher, lies over them. It takes their place in the text, and
    // though the line is bold and larger than the text below, no level is put before it.
    lines.insert(lines.end(), {{72, 640, "Town: _____", 12, "B"}, {116, 641, "Riga and Basel", 12, "B"}});
    const std::string text = Described({ShownLines(lines)});
    EXPECT_EQ(text.substr(0, text.find('\n')), "Town: Riga and Basel");
}

}  // namespace tavro
