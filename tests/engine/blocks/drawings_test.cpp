/*
 * Tests what becomes of the drawn parts of a page: lines, frames, boxes to tick, charts, photos
 * and stamps. The tests write PDF operators and placed words into strings, have the page arranged
 * in blocks, and compare a short text form of these or single fields. In that form bars part the
 * cells of a table, picture is a block of its own and * is a picture within a line. CellsOf goes
 * another way, through text items to rows of cells, and several tests check both. Heights count
 * from the bottom, and a color holds until the next is set.
 */
#include <algorithm>
#include <cmath>

#include "engine/api/page_tables.h"
#include "small_documents.h"

namespace tavro {

// Below a heading, between head, foot and text, and to sign on; an underlined word has its own.
TEST(Blocks, DrawnLinesStayWhereTheyAre) {
    // The line at 655 is just below the heading's baseline at 660, and the one at 52 is just above
    // the page number at 40. That is why the first is expected as lineBelow of the head and the
    // second as lineAbove of the foot.
    const std::string head =
        ShownLines({{72, 660, "Harbour plan", 8}, {72, 40, "1", 8}}) + Rule(72, 655, 360, 0.5) + Rule(72, 52, 360, 0.5);
    std::string text = ShownLines(
        {{72, 610, "Lamps", 14, "B"}, {72, 560, "Done at the harbour."}, {72, 500, "Ann"}, {252, 500, "Ben"}});
    // Drawn twice, in red and in pieces
    const std::string pieces = "1 0 0 rg " + Rule(72, 604, 200, 1) + Rule(272, 604, 170, 1);
    // The red pieces meet at 72 + 200 = 272 and are drawn twice, yet they have to end up as one
    // line below the heading. The two black ones at 512 are to sign on, above the names at 500.
    // The last, 12 points long, only underlines letters of the sentence at 560.
    text += pieces + pieces + "0 g " + Rule(72, 512, 120, 0.5) + Rule(252, 512, 120, 0.5) + Rule(96, 558, 12, 0.5);
    const DocumentBlocks document = BlocksOf({head + text});
    const SectionHeads& heads = document.sections.at(0).heads.value();
    EXPECT_TRUE(heads.usual.head.at(0).lineBelow);
    EXPECT_TRUE(heads.usual.foot.at(0).lineAbove);
    const std::vector<DocumentBlock>& blocks = document.sections[0].blocks;
    std::string described;
    for (const DocumentBlock& block : blocks) described += Describe(block);
    EXPECT_EQ(described, "H1 Lamps\nDone at the harbour.\n\t\t\t\nAnn\tBen\n");
    const DrawnLine below = std::get<ParagraphBlock>(blocks[0]).lineBelow.value();
    EXPECT_NEAR(below.thickness, 1, 0.1);
    // Colors keep red in the lowest byte, so the operands 1 0 0 are expected as 0x0000FF, and blue
    // is 0xFF0000 in the tests below.
    EXPECT_EQ(below.color, 0x0000FF);
    const std::vector<TabStop>& tabs = std::get<ParagraphBlock>(blocks.at(2)).tabs;
    // One stop for each stretch: a line from 72 to 192, bare paper up to 252, then a line up to
    // 372. The middle stop must have no line, or the two places to sign would run together.
    ASSERT_EQ(tabs.size(), 3u);
    EXPECT_TRUE(tabs[0].hasLine && !tabs[1].hasLine && tabs[2].hasLine);
}

// Far from all words, where a thin black one may be to write on
TEST(Blocks, ThickLinesStayThickAndKeepTheirColor) {
    const std::string above = ShownLines(TextFrom(640, 4)), below = ShownLines(TextFrom(400, 4));
    const DocumentBlocks document = BlocksOf({above + "0 1 0 rg " + Rule(72, 500, 360, 3) + "0 g " + below});
    const std::vector<DocumentBlock>& blocks = document.sections.at(0).blocks;
    // The line stands in a paragraph of its own between the two texts, as its lineBelow. Had it
    // been added to the text above or below, there would be two blocks and index 1 would be the
    // wrong one.
    ASSERT_EQ(blocks.size(), 3u);
    const DrawnLine line = std::get<ParagraphBlock>(blocks[1]).lineBelow.value();
    EXPECT_NEAR(line.thickness, 3, 0.1);
    EXPECT_EQ(line.color, 0x00FF00);
}

TEST(Blocks, ANarrowBarBehindSmallLettersIsNoLine) {
    // At 8 points high the bar could pass for a thick line, but it runs from 598 to 606 and so
    // lies around the baseline at 600. The letters are black after 0 g, so a blue paragraph color
    // can come from the bar alone.
    const std::string bar = "0 0 1 rg 72 598 360 8 re f 0 g\n";
    const DocumentBlocks document =
        BlocksOf({bar + ShownLines({{76, 600, "Terms of the harbour", 7}}) + ShownLines(TextFrom(580, 3))});
    EXPECT_EQ(std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0)).color, 0xFF0000);
}

// As menus and certificates have them.
TEST(Blocks, AFrameAroundAPageStaysThere) {
    const std::string frame = "0 0 1 RG 5 w 20 20 464 660 re S\n";
    const DocumentBlocks document =
        BlocksOf({frame + ShownLines({{200, 600, "Menu", 24}, {180, 560, "Fish and peas"}})});
    std::vector<BlockGround> grounds;
    // std::get throws if a block is no paragraph, so a frame that had become a picture fails here.
    // Both lines of the menu lie in the same frame, and still only one of them may carry it:
    // counted over all blocks, there is one ground.
    for (const DocumentBlock& block : document.sections.at(0).blocks)
        std::ranges::copy(std::get<ParagraphBlock>(block).grounds, std::back_inserter(grounds));
    ASSERT_EQ(grounds.size(), 1u);
    EXPECT_NEAR(grounds[0].frame.thickness, 5, 0.1);
    EXPECT_EQ(grounds[0].frame.color, 0xFF0000u);
    EXPECT_NEAR(grounds[0].width, 464, 1);
}

TEST(Blocks, SquaredPaperIsAPicture) {
    std::string squares;
    // Twenty-one lines each way, 12 points apart, make 20 by 20 squares. A grid like this would
    // also fit a table, of 400 empty cells, and the expected text rules that out: one picture
    // after the unchanged words.
    for (int i = 0; i <= 20; ++i) squares += Rule(72 + 12 * i, 400, 0.5, 240) + Rule(72, 400 + 12 * i, 240, 0.5);
    const std::string text = ShownLines(TextFrom(700, 3));
    EXPECT_EQ(Described({text + squares}), Described({text}) + "picture\n");
}

// The paths of some programs have points by themselves. These are no areas.
TEST(Blocks, AStandInForAPhotoIsAPicture) {
    const std::string box = "100 400 m 100 400 m 100 520 l 260 520 l 260 400 l h 260 520 m ";
    const std::string cross = "100 400 m 260 520 l 260 400 m 100 520 l 180 400 m 180 520 l 100 460 m 260 460 l S\n";
    // The big A has its baseline at 430, within the box from 400 to 520, and belongs to the
    // drawing. It must not turn up as a word, nor may the fill, the cross and the outline become
    // pictures of their own.
    const std::string text = ShownLines(TextFrom(700, 3)), letter = Line{155, 430, "A", 80}.Shown();
    EXPECT_EQ(Described({text + ".75 g " + box + "f .4 w .6 G " + cross + "0 g 0 G .8 w " + box + "S\n" + letter}),
              Described({text}) + "picture\n");
}

// A frame of a form, or a field that has one, is a picture beside what it is for. Frames around text are none.
TEST(Blocks, BoxesToWriteInStandBesideTheirLabels) {
    const std::string frame =
        Rule(200, 590, 150, 0.5) + Rule(200, 608, 150, 0.5) + Rule(200, 590, 0.5, 18) + Rule(350, 590, 0.5, 18);
    // The field has the same rectangle as the four lines above, 200 to 350 by 590 to 608, and a
    // black border. Drawn frame and field therefore have to give the same blocks, which the loop
    // below checks with one set of expectations.
    const char kField[] = "<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/MK<</BC[0]>>/Rect[200 590 350 608]>>";
    const std::string label = ShownLines({{72, 620, "Harbour"}, {72, 596, "Name"}, {72, 560, "The end."}});
    for (const DocumentBlocks& document : {BlocksOf({label + frame}), BlocksOf({label}, {}, kField)}) {
        const std::vector<DocumentBlock>& blocks = document.sections.at(0).blocks;
        ASSERT_EQ(blocks.size(), 4u);
        // The picture comes before the label it belongs to, although it stands to the right of it.
        // isBeside is what keeps the two at one height; without it the box would take a line of
        // its own above the word.
        EXPECT_EQ(Describe(blocks[1]) + Describe(blocks[2]), "picture\nName\n");
        EXPECT_TRUE(std::get<PictureBlock>(blocks[1]).isBeside);
    }
    // With Ann written inside, the same frame is no longer a place to write in. No picture is
    // left, and the answer follows its label after a tab.
    EXPECT_EQ(Described({label + ShownLines({{210, 596, "Ann"}}) + frame}), "Harbour\nName\tAnn\nThe end.\n");

    // An answer that fills its box keeps its line.
    const std::string narrow = "200 590 20 18 re S\n" + ShownLines({{201.7, 596, "614"}});
    const DocumentBlocks filled = BlocksOf({ShownLines(TextFrom(680, 4)) + narrow});
    const DocumentSection& section = filled.sections.at(0);
    const auto& answer = std::get<ParagraphBlock>(section.blocks.back());
    EXPECT_EQ(TextOf(answer), "614");
    // The answer is three letters of 6 points, 18 wide, in a box of 20. What is left of the page's
    // width after the margins of the section and the indents of the paragraph must be about that
    // much, or the number would break into two lines.
    EXPECT_GT(section.width - section.start - section.end - answer.start - answer.end, 17);
}

// The rows of a spreadsheet
static std::string CellsOf(const std::string& page, const std::string& annotation = {}) {
    const OpenedPdf opened(DocumentOf({page}, {}, annotation));
    PageTextItems items;
    EXPECT_TRUE(pdfReadTextItems(opened.document, 1, &items));
    std::string text;
    // The items are moved into the arrangement, so they can't be used afterwards. A bar follows
    // each cell, and the one after the last cell becomes the line end: cells a and b read as a|b
    // and a new line.
    for (const PageTextRow& row : ArrangeTextItems(std::move(items)).rows) {
        for (const PageTextCell& cell : row.cells) text += base::EncodeUtf8(cell.text) + '|';
        text.back() = '\n';
    }
    return text;
}

// What a field draws and what the page has below it makes no difference.
TEST(Blocks, FieldsThatAreOnAreTickedBoxes) {
    const struct {
        const char* what;
        std::string below;
        // The defaults fit a field of 10 by 10 points left of Tea, so a case names its own
        // rectangle or text only where it differs. What is expected is the same ticked box whether
        // the page has a square, a circle or a box from a font below the field. A real letter or a
        // circled digit there says something and stays behind the sign.
        const char* rect = "72 598 82 608";
        const char* text = "\u2612 Tea\n";
    } cases[] = {
        {"nothing", ""},
        {"a square", "72.5 598.5 9 9 re s\n"},
        {"a larger one", "70 596 14 14 re s\n", "74 600 80 606"},
        {"a smaller one", "74 600 7 7 re s\n", "70 596 85 611"},
        {"a circle", "72 603 m 72 610 82 610 82 603 c 82 596 72 596 72 603 c s\n"},
        {"a letter", "/Span<</ActualText<FEFF25A1>>>BDC " + Line{74, 600, "n"}.Shown() + "EMC\n"},
        {"a letter that says something", Line{74, 600, "A"}.Shown(), "72 598 82 608", "\u2612 A Tea\n"},
        {"a digit in a circle", "/Span<</ActualText<FEFF2461>>>BDC " + Line{74, 600, "n"}.Shown() + "EMC\n",
         "74 598 84 608", "\u2612 \u2461 Tea\n"},
    };
    for (const auto& c : cases) {
        const std::string page = c.below + Line{90, 600, "Tea"}.Shown();
        // The value and the state are both Yes, and the field brings no appearance of its own. The
        // tick thus has to come from the state alone.
        const std::string field = "<</Subtype/Widget/FT/Btn/T(a)/V/Yes/AS/Yes/Rect[" + std::string(c.rect) + "]>>";
        const DocumentBlocks document = BlocksOf({page}, {}, field);
        std::string text;
        for (const DocumentBlock& block : document.sections.at(0).blocks) text += Describe(block);
        EXPECT_EQ(text, c.text) << c.what;

        EXPECT_EQ(CellsOf(page, field), c.text) << c.what;
    }
    // The ticked field, 93 to 102, is 3 points from Yes, which ends at 90, and 3 from No!, which
    // begins at 105, so distance can't decide. The second field comes after the last word, which
    // shows that on this line boxes follow their words. Though it is off and leaves no sign, it
    // has to count for that.
    const std::string on = "<</Subtype/Widget/FT/Btn/T(a)/V/Yes/AS/Yes/Rect[93 599 102 608]>>";
    const std::string off = "<</Subtype/Widget/FT/Btn/T(b)/V/Off/AS/Off/Rect[126 599 135 608]>>";
    EXPECT_EQ(CellsOf(ShownLines({{72, 600, "Yes"}, {105, 600, "No!"}}), on + off), "Yes \u2612|No!\n")
        << "the one that is off ends the line";
}

TEST(Blocks, WordsOfAFieldThatIsOnStay) {
    // The objects refer to each other by their place in this list: the page is the third, the
    // field the fourth, and the fifth is what the field shows while it is on.
    const OpenedPdf opened(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 504 700]/Annots[4 0 R]>>",
                  "<</Subtype/Widget/FT/Btn/T(a)/V/Yes/AS/Yes/Rect[72 598 172 612]/AP<</N<</Yes 5 0 R>>>>>>",
                  PdfStreamText("BT /F 10 Tf 2 3 Td (Breakfast) Tj ET",
                                "/Subtype/Form/BBox[0 0 100 14]/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont"
                                "/Courier>>>>>>")}));
    PageTextItems items;
    ASSERT_TRUE(pdfReadTextItems(opened.document, 1, &items));
    // Exactly one word also means that no ticked box was added. Here the appearance of the field
    // says something itself, so a sign in its place would lose the answer.
    ASSERT_EQ(items.words.size(), 1u);
    EXPECT_EQ(items.words[0].text, u"Breakfast");
}

// In text and in the cells of a table. The boxes of a row for letters touch each other.
TEST(Blocks, BoxesToTickAreSignsOfTheText) {
    const auto box = [](double x, double y) { return std::to_string(x) + ' ' + std::to_string(y) + " 9 9 re s\n"; };
    // The x at 130.5 lies within the box from 129 to 138 and has to tick it. Yes and No are on a
    // plain line, Lamp, one and two in a table, and Code stands before boxes for letters.
    const std::string lines = ShownLines({{84, 650, "Yes"},
                                          {144, 650, "No"},
                                          {130.5, 650.5, "x"},
                                          {72, 600, "Lamp"},
                                          {202, 600, "one"},
                                          {262, 600, "two"},
                                          {72, 540, "Code"}});
    // The last two boxes meet at 110 + 9 = 119, so they are places for letters and not to tick,
    // and the line of Code must show no sign. The others stand 3 points before the words they
    // belong to.
    std::string drawn = box(72, 649) + box(129, 649) + box(190, 599) + box(250, 599) + box(110, 539) + box(119, 539);
    for (const double y : {590, 615}) drawn += Rule(66, y, 300, 0.5);
    for (const double x : {66, 186, 366}) drawn += Rule(x, 590, 0.5, 25);
    const std::string text = Described({lines + drawn + "f "});
    EXPECT_EQ(text.substr(0, text.find("Code")), "☐ Yes\t☒ No\n|Lamp|one\t☐ two|\n");  // it is the mark of "one"
    EXPECT_EQ(CellsOf(lines + drawn + "f "), "☐ Yes|☒ No\nLamp|☐ one|☐ two\nCode\n");
    EXPECT_EQ(CellsOf(box(72, 599) + ShownLines({{84, 600, "12.50"}})), "☐ 12.50\n");
    // As near to the text in front as to the one behind: what ends the line tells.
    EXPECT_EQ(
        CellsOf(box(93, 599) + box(123, 599) + ShownLines({{72, 600, "Sex"}, {105, 600, "man"}, {135, 600, "woman"}})),
        "Sex|☐ man ☐ woman\n");
    // Here a box from 123 to 132 ends the line, so each one goes with the word in front of it. In
    // the case above a word came last, and the box at 93 went with the word behind, though it has
    // the same place between its neighbours.
    EXPECT_EQ(CellsOf(box(93, 599) + box(123, 599) + ShownLines({{72, 600, "Yes"}, {105, 600, "No!"}})),
              "Yes ☐|No! ☐\n");
    EXPECT_EQ(CellsOf(box(72, 599) + Rule(66, 598, 200, 0.5) + "f " + ShownLines({{84, 600, "Tea"}})), "☐ Tea\n")
        << "on the line of a table";
    const auto hebrew = [](double x, const char* letters) {
        return "/Span<</ActualText<FEFF" + std::string(letters) + ">>>BDC " + Line{x, 600, "nnn"}.Shown() + "EMC\n";
    };
    // This line is read from the right, beginning at 135. The box at 123 therefore belongs to the
    // word at 105, and the one at 93 to the word at 72, as the mirror image of the line with man
    // and woman. The cells are still listed from left to right.
    EXPECT_EQ(CellsOf(box(93, 599) + box(123, 599) + hebrew(72, "05D005D005D0") + hebrew(105, "05D105D105D1") +
                      hebrew(135, "05D205D205D2")),
              "\u2610 \u05D0\u05D0\u05D0|\u05D2\u05D2\u05D2 \u2610 \u05D1\u05D1\u05D1\n");
    // The box is a letter of a font here, known by its ActualText, and only the tick is drawn. The
    // two must be put together to become one ticked box.
    const std::string letter = "/Span<</ActualText<FEFF274F>>>BDC " + Line{72, 600, "n"}.Shown() + "EMC ";
    EXPECT_EQ(CellsOf(letter + "73 603 m 76 600 l 84 612 l S\n" + Line{84, 600, "Tea"}.Shown()), "☒ Tea\n");

    // Of a font, drawn white or with nothing but a line.
    const auto square = [](const std::string& look) {
        return "q " + look + " /Span<</ActualText<FEFF25A0>>>BDC " + Line{72, 600, "n"}.Shown() + "EMC Q " +
               Line{84, 600, "Tea"}.Shown();
    };
    // Mode 1 Tr strokes letters and 2 Tr fills and strokes them; g sets the color of the fill and
    // G that of the stroke. A full square looks empty if only its outline is dark, as with 1 Tr,
    // or with 1 g and 2 Tr. With 1 G as well nothing of it can be seen, and the sign stays as the
    // font has it.
    const std::pair<const char*, const char*> looks[] = {{"", "■ Tea\n"},
                                                         {"1 Tr", "☐ Tea\n"},
                                                         {"2 Tr", "■ Tea\n"},
                                                         {"1 g 2 Tr", "☐ Tea\n"},
                                                         {"1 g 1 G 2 Tr", "■ Tea\n"}};
    for (const auto& [look, shown] : looks) {
        EXPECT_EQ(Described({square(look)}), shown) << look;
        EXPECT_EQ(CellsOf(square(look)), shown) << look;
    }

    // Filled in with a pen; forms print a pale ground, or the sides as two squares with outlines.
    const std::string words =
        ShownLines({{84, 650, "Yes"}, {144, 650, "No"}, {204, 650, "Later"}, {274, 650, "Never"}});
    // Four boxes, only the second of them filled in: the first has a pale ground of .9, the second
    // a dark blue one. The third has an inner square drawn the other way round, from 200 back to
    // 193, which leaves a hole in the fill. The fourth is filled under the /Sheer state and counts
    // as empty too.
    const std::string filled = ".9 g 73 650 7 7 re f 0 0 .8 rg 133 650 7 7 re f " + box(72, 649) + box(132, 649) +
                               ".1 w 0 g 192 649 9 9 re 200 650 -7 7 re B q /Sheer gs 262 649 9 9 re B Q " + words;
    EXPECT_EQ(Described({filled}), "☐ Yes\t■ No\t☐ Later\t☐ Never\n");
    EXPECT_EQ(CellsOf(filled), "Yes|No|Later|Never\n") << "as the legend of a chart";
    // Squares in three different colors are the key of a chart, not three answers. Each is
    // expected as a small picture, which keeps its color, where the sign of a filled box would
    // lose it.
    const std::string keys = "1 0 0 rg 73 650 7 7 re f 0 0 .8 rg 133 650 7 7 re f 1 1 0 rg 193 650 7 7 re f 0 g ";
    EXPECT_EQ(Described({keys + box(72, 649) + box(132, 649) + box(192, 649) +
                         ShownLines({{84, 650, "Games"}, {144, 650, "Exams"}, {204, 650, "Holidays"}})}),
              "* Games\t* Exams\t* Holidays\n");
}

TEST(Blocks, OnlyATickTicksABox) {
    // The box spans 72 to 81 by 649 to 658, and its middle is at 76.5, 653.5. The cases below are
    // measured against it: the cross that goes beyond all sides runs from 67 to 86 and has the
    // same middle, while the next one lies 3 points to the left and 2 lower and still has to
    // count.
    const std::string box = "72 649 9 9 re s\n", cross = "74 651 m 79 656 l S 74 656 m 79 651 l S\n";
    // One closed outline along the lower and the right side, 1 point wide. It is filled and
    // touches the box, but must not be taken for a tick.
    const std::string shadow = "73 649 m 73 648 l 82 648 l 82 657 l 81 657 l 81 649 l f\n";
    const struct {
        const char* what;
        std::string drawn;
        const char* sign;
    } cases[] = {
        {"a shadow", shadow + box, "☐"},
        {"a shadow and a tick", shadow + box + cross, "☒"},
        {"a second frame", box + "73 650 7 7 re s\n", "☐"},
        {"one below the line of a row", box + "73 650 7 7 re s\n" + Rule(30, 658, 300, 0.5) + "f\n", "☐"},
        {"a light square on a dark one", "72 649 9 9 re f 1 g 73 650 7 7 re f 0 g\n", "☐"},
        {"the stroke of a pen", box + "73 653 m 76 650 l 84 662 l S\n", "☒"},
        {"one that begins upright", box + "74 655 m 74 651 l 80 657 l S\n", "☒"},
        {"a cross beyond all its sides", box + "67 644 m 86 663 l S 67 663 m 86 644 l S\n", "☒"},
        {"one that is beside its middle", box + "64 642 m 83 661 l S 64 661 m 83 642 l S\n", "☒"},
        {"one through the text", box + "74 652 m 92 655 94 655 98 656 c S\n", "☐"},
        {"such a stroke from the box below", box + "73 633 m 76 630 l 84 652 l S\n", "☐"},
        {"one whose box is close below", box + "72 637 9 9 re s 73 641 m 76 638 l 84 654 l S\n", "☐"},
        {"a flat box", "70 649 14 8 re s\n", "☐"},
        {"an icon", "70 649 14 8 re s 72 651 m 77 655 l 82 651 l h f\n", "*"},
    };
    // Only the beginning is compared, since the sign has to come before the word whatever stands
    // between them. Strokes that lead into the text or belong to a box below must leave this one
    // empty, though they reach its height.
    for (const auto& c : cases)
        EXPECT_TRUE(Described({c.drawn + ShownLines({{90, 650, "Tea"}})}).starts_with(c.sign)) << c.what;

    // A frame around the first letters of a word is none.
    EXPECT_EQ(Described({"71 648 13 11 re s\n" + ShownLines({{72, 650, "TIP:You can"}})}).find("☐"), std::string::npos);

    // The face of a solid is none, either.
    const std::string face = "100 649 9 9 re s ", faces = face + face + "109 649 20 9 re s 100 658 9 20 re s\n";
    // The square from 100 to 109 is drawn twice, and the two longer shapes share its right side at
    // 109 and its upper one at 658. A box whose sides are also those of its neighbours is part of
    // a drawing.
    EXPECT_EQ(Described({faces + ShownLines({{72, 650, "Tea"}})}).find("☐"), std::string::npos);

    // Round ones are pictures, with what is in them.
    const std::string ring = "1 8 m 1 14 11 14 11 8 c 11 2 1 2 1 8 c s\n",
                      dot = "5 8 m 5 10 8 10 8 8 c 8 6 5 6 5 8 c f\n";
    // The ring has its middle at 6, 8, so cm puts one at 78, 654 beside Tea and the other at 78,
    // 624 beside Milk. Only the first has a dot. Ring and dot together have to be one picture, so
    // both lines read alike.
    const std::string round = "q 1 0 0 1 72 646 cm " + ring + dot + "Q q 1 0 0 1 72 616 cm " + ring + "Q\n";
    EXPECT_EQ(Described({round + ShownLines({{90, 650, "Tea"}, {90, 620, "Milk"}})}), "* Tea\n* Milk\n");
}

// Beside their shadows, their sides look like letters.
TEST(Blocks, BoxesToTickMayBeAllThatAColumnHas) {
    std::string table;
    for (const double x : {66, 186, 246}) table += Rule(x, 560, 0.5, 60);
    for (const double y : {560, 600, 620}) table += Rule(66, y, 180, 0.5);
    // No line parts the two boxes, as the table has lines at 560, 600 and 620 only. Ann and Ben
    // share one cell and the boxes another. Each box is two filled shapes for the shadow, then the
    // outline of 7 by 7.
    for (const double y : {586, 568})
        table += "q 1 0 0 1 210 " + std::to_string(y) +
                 " cm .35 .2 m 6.3 .3 l 6.6 .6 l 6.7 6.9 l 7 6.8 l 7 0 l .4 0 l f "
                 "7.1 7 m 7 -.1 l -.2 -.2 l .5 -.6 l 7.6 -.6 l 7.6 6.5 l f .33 w 0 0 7 7 re S Q\n";
    EXPECT_EQ(
        Described({ShownLines({{72, 606, "Name"}, {190, 606, "Yes"}, {72, 587, "Ann"}, {72, 569, "Ben"}}) + table}),
        "|Name|Yes|\n|AnnBen|☐☐|\n");
    // Far from what they are for, each ends its line.
    EXPECT_EQ(
        Described({"300 599 9 9 re s 300 586 9 9 re s\n" + ShownLines({{72, 600, "One child"}, {72, 587, "More"}})}),
        "One child\t☐\nMore\t☐\n");
    // Those of a drawing beside a text are none.
    std::string knots;
    // Twelve squares in three rows of four, 30 points apart, stand left of a text that begins at
    // 260. They have the size of boxes to tick, but no word stands between them that they could
    // belong to.
    for (int i = 0; i < 12; ++i)
        knots += std::to_string(72 + 30 * (i % 4)) + ' ' + std::to_string(600 - 30 * (i / 4)) + " 9 9 re s ";
    const std::string beside = Described({knots + ShownLines(TextFrom(620, 8, 260))});
    EXPECT_EQ(beside.find("☐"), beside.npos) << beside;
}

TEST(Blocks, ALineToSignOnStaysBesideATypedOne) {
    const DocumentBlocks document =
        BlocksOf({ShownLines({{72, 600, "Signature:"}, {300, 600, "Date:__________"}}) + Rule(140, 598, 130, 0.5)});
    const auto& text = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0));
    // The drawn line from 140 to 270 and the typed underscores both become stops with a line. The
    // stop between them has none: it only leads from the end of the drawn line to Date at 300.
    EXPECT_EQ(TextOf(text), "Signature:\t\tDate:\t");
    ASSERT_EQ(text.tabs.size(), 3u);
    EXPECT_TRUE(text.tabs[0].hasLine && !text.tabs[1].hasLine && text.tabs[2].hasLine);
}

TEST(Blocks, PicturesMayBePartOfATextOrACell) {
    // The icon fills the gap between Press, which ends at 102, and the next word at 130, and is 14
    // points high. The other picture is 60 high: set into the line of its words it would push the
    // lines apart, so it becomes a block before them.
    const std::string lines = ShownLines({{72, 600, "Press"}, {130, 600, "to begin."}, {72, 500, "A logo"}});
    EXPECT_EQ(Described({lines + Image(108, 597, 14, 14) + Image(115, 475, 60, 60)}),
              "Press * to begin.\npicture\nA logo\n")
        << "an icon stands in its line, a high picture beside one doesn't";
    // The formula is 32 points high, but its number, with a baseline at 598, lies within its
    // height from 586 to 618. Both stay on one line, with a tab between them.
    const std::string formula = Image(110, 586, 200, 32);
    const std::string around = ShownLines({{72, 640, "It is this:"}, {72, 540, "All lamps are lit."}});
    EXPECT_EQ(Described({around + Line{400, 598, "(1)"}.Shown() + formula}),
              "It is this:\n*\t(1)\nAll lamps are lit.\n");
    // Those in neighbouring lines may touch.
    const std::string signs =
        ShownLines({{72, 600, "Here"}, {115, 600, "is one"}, {72, 587, "Here"}, {115, 587, "is two"}});
    // The upper picture begins at 597 and the lower one ends at 584 + 13 = 597. Joined because
    // they touch, they would be one picture and at least one line would lose its sign.
    EXPECT_EQ(Described({signs + Image(99, 597, 11, 13) + Image(99, 584, 11, 13)}), "Here * is one\nHere * is two\n");

    std::string table = ShownLines({{80, 585, "Lamp"}, {80, 525, "Chair"}, {280, 585, "20.00"}, {280, 525, "30.00"}});
    for (const double x : {72, 152, 272, 352}) table += Rule(x, 480, 1, 120);
    for (const double y : {480, 540, 600}) table += Rule(72, y, 281, 1);
    // The middle column has no words at all, only pictures. It must still be counted as a column,
    // or the prices would move up beside the names.
    EXPECT_EQ(Described({table + Image(160, 545, 50, 50) + Image(160, 485, 50, 50)}),
              "|Lamp|*|20.00|\n|Chair|*|30.00|\n");

    // Without upright lines between the cells, pictures are the first column. Its heading is wider than they are.
    std::string list = ShownLines({{80, 605, "BUTTON"}, {130, 605, "KEY"}, {220, 605, "WHAT IT DOES"}});
    std::string rows = "|BUTTON|KEY|WHAT IT DOES|\n";
    for (const double y : {560, 520, 480}) {
        // Entries and headings don't begin at the same place: U is at 138 below KEY at 130, and
        // the explanations begin at 200 below a heading at 220. Columns can be told only by what
        // overlaps from row to row, and the pictures have to count there like words.
        list += Image(90, y + 2, 30, 34) + ShownLines({{138, y + 15, "U"}, {200, y + 15, "Lights one more lamp"}});
        rows += "|*|U|Lights one more lamp|\n";
    }
    for (const double y : {480, 520, 560, 600, 620}) list += Rule(72, y, 281, 0.5);
    EXPECT_EQ(Described({list + Rule(72, 480, 0.5, 140) + Rule(352.5, 480, 0.5, 140)}), rows);
}

// And not above it: a page that is full would become two.
// As the buttons of a program do in its manual.
TEST(Blocks, AnIconStandsOnTheLineThatExplainsIt) {
    std::string page = ShownLines(TextFrom(640, 3));
    for (const double y : {580, 560, 540}) page += Image(72, y - 2, 12, 12) + Line{110, y, "Save the plan"}.Shown();
    const std::string found = Described({page});
    // Lines with a tab and a table of three rows are equally good, so either may come out. What
    // counts is that each icon stands directly before its own words, with nothing after the last.
    EXPECT_TRUE(found.ends_with("*\tSave the plan\n*\tSave the plan\n*\tSave the plan\n") ||
                found.ends_with("|*|Save the plan|\n|*|Save the plan|\n|*|Save the plan|\n"))
        << found;
}

TEST(Blocks, ALogoStandsBesideATitle) {
    const std::string text = Line{140, 620, "Harbour of Lakes", 14}.Shown() + ShownLines(TextFrom(580, 26));
    const std::vector<DocumentBlock> blocks = BlocksOf({text + Image(72, 600, 50, 50)}).sections.at(0).blocks;
    EXPECT_TRUE(std::get<PictureBlock>(blocks.at(0)).isBeside);
    const auto& title = std::get<ParagraphBlock>(blocks.at(1));
    // The logo reaches up to 650 and the title's baseline is at 620. Space and pitch together have
    // to span these 30 points and about a fifth of the letter size, 2.8, below the baseline. Less
    // would lift the title from its place beside the logo.
    EXPECT_NEAR(title.before + title.pitch, 650 - 620 + 0.2 * 14, 2);

    // Where it reaches into the margin, the title stays where it is.
    const std::string high = Line{140, 660, "Harbour of Lakes", 14}.Shown() + ShownLines(TextFrom(620, 26));
    const std::vector<DocumentBlock> raised = BlocksOf({high + Image(72, 642, 50, 50)}).sections.at(0).blocks;
    // The logo's upper edge is now at 692, far above the title at 660. It is moved up by a
    // negative offset, and the title needs hardly any space before it. Otherwise the logo would
    // push the title and all that follows down the page.
    EXPECT_LT(std::get<PictureBlock>(raised.at(0)).offset, -10);
    EXPECT_LT(std::get<ParagraphBlock>(raised.at(1)).before, 2);
}

// As the letters of a watermark are that some programs draw.
TEST(Blocks, ADrawingBehindTheEndsOfLinesTakesNoWords) {
    std::string letters = "0.9 g ";
    // Four pale triangles, each 30 points further to the right and higher than the last, cover
    // heights from 400 to 540 behind the text. They are not to become pictures that take words
    // along, so the page has to read as it does without them.
    for (const int at : {0, 30, 60, 90}) {
        const auto point = [&](int x, int y) { return std::to_string(x + at) + ' ' + std::to_string(y + at) + ' '; };
        letters += point(200, 400) + "m " + point(250, 450) + "l " + point(260, 420) + "l h f ";
    }
    const std::string text = ShownLines(TextFrom(640, 22));
    EXPECT_EQ(Described({letters + "0 g " + text}), Described({text}));
}

// They are drawn by lines, or as shapes with a ground.
TEST(Blocks, BoxesForLettersStandInOneLine) {
    std::string frames, shapes, places = Rule(150, 597, 90, 0.5) + Rule(240, 597, 0.5, 6);
    std::string date;
    // Three pairs of places with 10 points between the pairs, as for day, month and year: the
    // first ends at 150 and the next begins at 160. The gaps must not split them into three
    // pictures.
    for (const int part : {120, 160, 200}) {
        date += Rule(part, 597, 30, 0.5);
        for (const int place : {0, 15, 30}) date += Rule(part + place, 597, 0.5, 6);
    }
    // The outlined boxes are 18 wide and 27 apart, so 9 points stay free between them. Those in
    // places share their sides, which rise only 6 points from a common line. All four kinds must
    // read as one picture behind the label.
    for (int i = 0; i < 6; ++i) {
        const std::string box = std::to_string(110 + 27 * i) + " 597 18 15.6 re ";
        frames += box + "S\n";
        shapes += "1 g " + box + "f 0 g " + box + "S\n";
        places += Rule(150 + 15 * i, 597, 0.5, 6);
    }
    for (const std::string& boxes : {frames, shapes, places, date}) {
        const std::string text = Described({ShownLines({{72, 600, "Code:"}, {72, 560, "The end."}}) + boxes});
        EXPECT_EQ(text, "Code: *\nThe end.\n");
    }
}

TEST(Blocks, PicturesMakeTheirPageNoHigher) {
    // The blocks are returned by value, as the document they are taken from ends with this call.
    const auto blocksOf = [](const std::string& content) { return BlocksOf({content}).sections.at(0).blocks; };
    // One that sticks out of its cell is made to fit.
    std::string table = ShownLines({{80, 585, "Lamp"}, {80, 525, "Chair"}, {280, 585, "20.00"}, {280, 525, "30.00"}});
    for (const double x : {72, 152, 272, 352}) table += Rule(x, 480, 1, 120);
    for (const double y : {480, 540, 600}) table += Rule(72, y, 281, 1);
    // The picture is 140 wide and runs from 160 to 300, past the side of its cell at 272. From 160
    // on there is room for 112, which is 0.8 of its width, so its height has to shrink from 50 to
    // 40 as well.
    const std::vector<DocumentBlock> cells = blocksOf(table + Image(160, 545, 140, 50));
    ASSERT_EQ(cells.size(), 1u);
    const ParagraphBlock& cell = std::get<TableBlock>(cells[0]).rows.at(0).cells.at(1).paragraphs.at(0);
    const BlockPiece& inCell = cell.pieces.at(0);
    EXPECT_NEAR(inCell.picture.width, 112, 1.5);
    EXPECT_NEAR(inCell.picture.height, 40, 1);
    EXPECT_NEAR(cell.widestWord, inCell.picture.width, 0.1) << "it takes no room from the texts beside it";
    // Below a text there is only the room between them.
    const std::vector<DocumentBlock> below = blocksOf(table + Image(80, 545, 50, 30));
    const ParagraphBlock& belowText = std::get<TableBlock>(below.at(0)).rows.at(0).cells.at(0).paragraphs.at(1);
    // The picture's upper edge is at 575 and the baseline of Lamp at 585. More than these 10
    // points of space before it would make the row, and with it the page, higher.
    EXPECT_LT(belowText.before, 585 - 575);
    // One at the edge of the paper stays there, though nothing but the table could hold it.
    const std::vector<DocumentBlock> banner = blocksOf(table + Image(0, 630, 504, 70));
    const auto* const onPaper = std::get_if<PictureBlock>(&banner.at(0));
    EXPECT_TRUE(onPaper && onPaper->isOnPaper);
    // Those beside each other are one line, though one of them has a title.
    std::string wide = ShownLines({{80, 585, "Lamp"}, {80, 525, "Chair"}, {160, 525, "To sit on"}, {320, 587, "Lit"}});
    for (const double x : {72, 152, 432}) wide += Rule(x, 480, 1, 120);
    for (const double y : {480, 540, 600}) wide += Rule(72, y, 361, 1);
    // The pictures stand side by side in the cell from 152 to 432, and the second has Lit above it
    // at 587. Its title must not put it on a line below the first, as that would add the height of
    // a second line to the row.
    const std::vector<DocumentBlock> pair = blocksOf(wide + Image(160, 545, 40, 50) + Image(320, 560, 50, 20));
    const ParagraphBlock& both = std::get<TableBlock>(pair.at(0)).rows.at(0).cells.at(1).paragraphs.back();
    EXPECT_EQ(both.tabs.size(), 1u);

    // Two beside each other stay so.
    const std::string text = ShownLines(TextFrom(640, 3)) + ShownLines(TextFrom(400, 3));
    const std::vector<DocumentBlock> beside = blocksOf(text + Image(72, 450, 50, 100) + Image(370, 430, 50, 120));
    ASSERT_EQ(beside.size(), 3u);
    const auto& pictures = std::get<ParagraphBlock>(beside[1]);
    EXPECT_EQ(TextOf(pictures), "*\t*");
    // The stop is measured from the left edge of the text at 72, not from the edge of the paper.
    // The tab is piece 1, so the pictures are pieces 0 and 2; the second reaches down to 430,
    // which is 20 lower than 450.
    EXPECT_NEAR(pictures.tabs.at(0).position, 370 - 72, 1);
    EXPECT_NEAR(pictures.pieces[2].picture.below - pictures.pieces[0].picture.below, 20, 0.1);

    // Nor does one move down that has something written above its lower edge.
    const std::vector<Line> labels{{72, 440, "Harbour"}, {72, 428, "today"}, {370, 380, "Lake"}};
    const std::vector<DocumentBlock> apart = blocksOf(ShownLines(TextFrom(640, 3)) + ShownLines(labels) +
                                                      Image(72, 450, 50, 100) + Image(370, 395, 50, 155));
    const auto& hanging = std::get<PictureBlock>(apart.at(1));
    EXPECT_TRUE(hanging.isBeside);
    // Both pictures reach up to 550, and the last line of the text above is at 616. Of the 66
    // points between them, 3 are allowed for what hangs below the letters. On a common lower edge
    // at 395, the first picture would sink onto its own label at 440.
    EXPECT_NEAR(hanging.offset, 616 - 550 - 3, 1);
    EXPECT_FALSE(std::get<PictureBlock>(apart.at(2)).isBeside);

    // Or beside lines of text in a frame
    const std::vector<Line> notes{{80, 540, "Sketch"}, {250, 540, "Ships"}, {250, 520, "come and"}, {250, 500, "go."}};
    std::string frame = Rule(72, 430, 300, 0.5) + Rule(72, 560, 300, 0.5);
    for (const double x : {72.0, 372.0}) frame += Rule(x, 430, 0.5, 130);
    const std::vector<DocumentBlock> framed = blocksOf(ShownLines(notes) + frame + Image(140, 440, 100, 110));
    // Any place among the blocks will do, as only the picture's standing beside the lines matters
    // here. Set above them, it would add its 110 points to the height of the frame.
    EXPECT_TRUE(std::ranges::any_of(framed, [](const DocumentBlock& block) {
        const auto* picture = std::get_if<PictureBlock>(&block);
        return picture && picture->isBeside;
    }));

    // The line of one is higher than the others, and not they as well.
    std::vector<Line> lines = TextFrom(640, 3);
    // The full stop closes the text above, so that the lines at 560 and 540 make a second
    // paragraph, which is the one looked at below.
    lines.back().text.back() = '.';
    lines.push_back({72, 560, "Whoever wants to know more about this lamp may as well just"});
    lines.push_back({72, 540, "press"});
    const std::vector<DocumentBlock> inLine = blocksOf(ShownLines(lines) + Image(108, 538, 16, 16));
    ASSERT_EQ(inLine.size(), 2u);
    // The lines are 20 apart because the picture in the second is 16 high. The pitch must remain
    // near 12 all the same, since it holds for each line of the paragraph, and a 20 there would
    // spread them all.
    EXPECT_NEAR(std::get<ParagraphBlock>(inLine[1]).pitch, 12, 0.5);
}

// Its numbers say nothing without the lines.
TEST(Blocks, AChartIsAPictureWithItsAxes) {
    std::vector<Line> lines{{72, 640, "The harbour became warmer from year to year."}, {150, 560, "Degrees"}};
    std::string chart = "72 400 360 180 re S\n";
    // The numbers 0 to 40 climb the left side and the years 2020 to 2024 run along the bottom, all
    // of them inside the frame. Each has to go into the picture with the three curves, so that
    // only the sentence above is left as text.
    for (int i = 0; i < 5; ++i) {
        const std::string height = std::to_string(430 + 20 * i);
        lines.push_back({80, 430.0 + 20 * i, std::to_string(10 * i)});
        lines.push_back({120.0 + 60 * i, 410, std::to_string(2020 + i)});
        if (i < 3) chart += "110 " + height + " m 170 460 l 230 500 l 290 480 l 350 520 l 410 530 l S\n";
    }
    EXPECT_EQ(Described({ShownLines(lines) + chart}), "The harbour became warmer from year to year.\npicture\n");
}

// As a table of its frame and ticks it would show other values. Bars may have but one axis, and numbers run up.
TEST(Blocks, AChartKeepsItsPointsBetweenTicksThatReachOutOfIt) {
    const std::string text = ShownLines({{72, 640, "The harbour became warmer from year to year."}});
    const std::string frame = "120 400 250 180 re S\n", axis = "120 400 m 120 580 l S\n";
    std::string below, beside, shortTicks, points, bars = "0 0 1 rg\n", white, negative;
    // Each round adds one step of every part: a tick below the frame and one to its left, a number
    // turned by a quarter so that it runs up, a point and a bar. In bars the product is taken
    // modulo 90 first, so the heights are 30, 70, 110 and 60. The last bar in white has only an
    // outline.
    for (int i = 0; i < 4; ++i) {
        const std::string x = std::to_string(150 + 60 * i), y = std::to_string(420 + 45 * i);
        below += x + " 400 m " + x + " 394 l S\n";
        shortTicks += x + " 400 m " + x + " 396.5 l B\n";
        beside += "120 " + y + " m 114 " + y + " l S BT /F 10 Tf 0 1 -1 0 110 " + std::to_string(411 + 45 * i) +
                  " Tm (" + std::to_string(100 + 20 * i) + ") Tj ET\n";
        points += "q 1 0 0 1 " + x + ' ' + y + " cm 0 0 m 0 4 6 4 6 0 c f Q\n";
        bars += std::to_string(130 + 60 * i) + " 400 40 " + std::to_string(30 + 40 * i % 90) + " re f\n";
        white +=
            std::to_string(130 + 60 * i) + " 400 40 " + std::to_string(30 + 20 * i) + (i < 3 ? " re b\n" : " re s\n");
        // The minus signs are drawn as small lines, from 143 to 149 before a number at 150. They
        // belong to the labels and so have to end up in the picture, with no trace in the text.
        negative += Rule(143 + 60 * i, 384, 6, 0.8) + ShownLines({{150.0 + 60 * i, 380, std::to_string(8 - 2 * i)}});
    }
    const std::string names = ShownLines({{144, 380, "Ab"}, {204, 380, "Cd"}, {264, 380, "Ef"}, {324, 380, "Gh"}});
    for (const std::string& chart :
         {frame + below + points, frame + shortTicks + points, axis + bars + "0 g\n", axis + white})
        EXPECT_EQ(Described({text + chart + beside + names}), Described({text}) + "picture\n") << chart;
    EXPECT_EQ(Described({text + frame + below + points + beside + negative}), Described({text}) + "picture\n");
    // The legend stands to the right of the frame, which ends at 370, and has one word beside a
    // short red line. It has to join the chart, while the note below, also a box with a line in
    // it, holds a whole sentence and must stay readable.
    const std::string legend =
        "380 550 80 20 re S\n1 0 0 RG 385 560 m 400 560 l S 0 G\n" + ShownLines({{405, 557, "Boats"}});
    EXPECT_EQ(Described({text + frame + below + points + beside + names + legend}), Described({text}) + "picture\n");
    const std::string note = "90 345 300 24 re S\n95 357 m 106 357 l S\n" +
                             ShownLines({{110, 353, "All boats of the harbour are counted."}});
    EXPECT_NE(Described({text + frame + below + points + beside + names + note}).find("are counted"),
              std::string::npos);
    std::string close;  // names with hardly a gap between them
    // Nine letters make 54 points and the names are 60 apart, so just 6 are left between them, as
    // between two words. They could be taken for a sentence, but are still labels of the axis.
    for (const double x : {150, 210, 270, 330}) close += ShownLines({{x - 26, 380, "Wednesday"}});
    EXPECT_EQ(Described({text + axis + bars + "0 g\n" + beside + close}), Described({text}) + "picture\n");
}

// Their bars begin on one line.
TEST(Blocks, TwoChartsHaveTheirCaptionsBetweenThem) {
    const auto chart = [](double bottom) {
        std::string drawn = "120 " + std::to_string(bottom) + " m 300 " + std::to_string(bottom) + " l S\n";
        for (int i = 0; i < 4; ++i) {
            const double y = bottom + 8 + 30 * i, x = 120 + 60 * i;
            // The labels begin at 90 and the bars at 120, in both charts alike, with widths of 40,
            // 90, 140 and 70. The ticks and their numbers hang below the line at bottom.
            drawn += "0 0 1 rg " + Rule(120, y, 40 + 50 * i % 120, 24) + "0 g " + Rule(x, bottom - 6, 0.5, 6) +
                     ShownLines({{90, y + 9, "Boat"}, {x - 6, bottom - 18, std::to_string(10 + i)}});
        }
        return drawn;
    };
    // The upper chart ends with its numbers at 490 - 18 = 472, and the highest bar of the lower
    // one reaches 290 + 98 + 24 = 412. The first caption, at 450, lies between them and has to
    // part them, though the bars line up.
    const std::string captions = ShownLines({{120, 450, "Figure 1: Lamps"}, {120, 250, "Figure 2: Ropes"}});
    EXPECT_EQ(Described({chart(490) + chart(290) + captions}), "picture\nFigure 1: Lamps\npicture\nFigure 2: Ropes\n");
}

// Bars of a plan begin anywhere, and cells have words in them. As a picture nobody could change these.
TEST(Blocks, PlansAndTimetablesWithAScaleStayText) {
    std::string plan = "120 400 m 120 560 l S 120 400 m 400 400 l S\n", hours = "120 400 m 120 560 l S\n",
                counts = hours;
    for (int i = 0; i < 4; ++i) {
        const double x = 120 + 70 * i, y = 410 + 40 * i;
        plan += Rule(x, 394, 0.5, 6) + ShownLines({{x - 3, 382, std::to_string(i)}, {96, y + 7, "Roof"}}) +
                "0 0 1 rg " + Rule(i % 2 == 0 ? 120 : x, y, 70, 20) + "0 g\n";
        // Both tables are drawn alike and differ only in their cells, words in one and numbers in
        // the other. Their colored columns have the look of bars, so what is written in them has
        // to decide, even if it is a number.
        for (const auto& [table, cell] : {std::pair(&hours, "Art"), {&counts, "12"}}) {
            *table += Rule(114, 400 + 40 * i, 6, 0.5) +
                      ShownLines({{92, 397.0 + 40 * i, std::to_string(18 - i) + "h"}}) + "0 1 1 rg " +
                      Rule(x + 2, 440, 66, 100) + "0 g\n" + ShownLines({{x + 28, 490, cell}, {x + 28, 420, cell}});
        }
    }
    // No exact text is asked for, only that nothing became a picture, since the words could no
    // longer be edited there.
    for (const std::string& drawn : {plan, hours, counts}) {
        const std::string text = Described({drawn});
        EXPECT_EQ(text.find("picture"), std::string::npos) << text;
    }
}

// Unlike a chart: its amounts stand along no axis.
TEST(Blocks, AFramedPaperWithALogoStaysText) {
    const std::string paper = "60 300 384 360 re S\n340 560 m 340 640 420 640 420 560 c 420 480 340 480 340 560 c f\n";
    std::vector<Line> lines{{80, 630, "Invoice 17", 14}};
    for (int i = 0; i < 5; ++i) {
        const double y = 460 - 24 * i;
        // The amounts are 12.50, 43.50, 74.50, 105.50 and 136.50, and the rows are numbered on the
        // left. That is much like the labels of a chart, within a frame that also has a filled
        // shape in it.
        const std::string amount = std::to_string(12 + 31 * i) + ".50";
        lines.insert(lines.end(), {{80, y, std::to_string(i + 1)}, {110, y, "Lamps"}, {380, y, amount}});
    }
    const std::string found = Described({paper + ShownLines(lines)});
    for (const Line& line : lines) EXPECT_NE(found.find(line.text), std::string::npos) << found;
}

TEST(Blocks, AStampAcrossATextStaysOnIt) {
    // 0.966 and 0.259 are the cosine and sine of 15 degrees, so the stamp rises gently across the
    // lines. Its words must not be mixed into those it crosses.
    const std::string text = ShownLines(TextFrom(640, 22)),
                      stamp = "BT /F 16 Tf 0.966 0.259 -0.259 0.966 160 500 Tm (PAID 12 May) Tj ET\n";
    EXPECT_EQ(Described({text + stamp}), Described({text}));
    const DocumentBlocks document = BlocksOf({text + stamp});
    std::u16string marks;
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        for (const BlockGround& ground : std::get<ParagraphBlock>(block).grounds) marks += ground.watermark.text;
    }
    // The texts of all grounds are joined, so this also fails if the stamp was kept twice or cut
    // into parts. It has to remain a watermark of the paragraphs, as the comparison above shows
    // that it is no text.
    EXPECT_EQ(marks, u"PAID 12 May");
}

TEST(Blocks, PicturesMayStandBesideATable) {
    std::string drawn = "0.5 0 0 rg 300 500 m 380 560 340 580 330 600 c 250 590 l f 0 g ";
    for (const double y : {520, 560, 600}) drawn += Rule(72, y, 160, 0.5);
    for (const double x : {72, 152, 232}) drawn += Rule(x, 520, 0.5, 80);
    std::vector<Line> lines = TextFrom(680, 2);
    lines.insert(lines.end(), {{80, 575, "Height"}, {160, 575, "12 m"}, {80, 535, "Weight"}, {160, 535, "9 kg"}});
    lines.push_back({72, 440, "Below."});
    size_t pictures = 0;
    const DocumentBlocks document = BlocksOf({drawn + "f " + ShownLines(lines)});
    for (const DocumentBlock& block : document.sections.at(0).blocks) {
        const auto* picture = std::get_if<PictureBlock>(&block);
        // The shape is highest at 600, and an offset near 100 fits that if it is measured down
        // from the top of the paper. Each block that meets all the conditions adds one, so the sum
        // of 1 below also rules out a second copy.
        pictures += picture && picture->isBeside && picture->isOnPaper && std::abs(picture->offset - 100) < 3;
    }
    EXPECT_EQ(pictures, 1u);
}

// As in a catalogue. They would hide the texts if these stood beside them in any other way.
TEST(Blocks, PhotosAndTheTextsBesideThemAreATable) {
    std::string photos;
    std::vector<Line> lines = TextFrom(680, 2);
    for (int i = 0; i < 4; ++i) {
        // Two columns at 72 and 260, two rows at 590 and 520. A photo is 60 wide and its text
        // begins 10 points further, with three lines that all lie within the photo's height of 50.
        const double x = i % 2 ? 260 : 72, y = i < 2 ? 590 : 520;
        photos += Image(x, y, 60, 50);
        lines.insert(lines.end(), {{x + 70, y + 41, std::string(1, static_cast<char>('A' + i)) + " lamp", 10, "B"},
                                   {x + 70, y + 27, "It lights the quay."},
                                   {x + 70, y + 13, "12.50"}});
    }
    lines.push_back({72, 480, "Below."});
    const std::string text = Described({photos + ShownLines(lines)});
    // The paragraphs of a cell follow each other without a sign between them in this form, which
    // is why the words run together.
    const std::string about = " lampIt lights the quay.12.50|";
    EXPECT_EQ(text.substr(text.find('|')),
              "|*|A" + about + "*|B" + about + "\n|*|C" + about + "*|D" + about + "\nBelow.\n");

    // Text that goes on below a photo runs around it.
    std::vector<Line> around = TextFrom(680, 2);
    for (const double y : {600, 520}) {
        // Four lines stand beside the photo at 140. The fifth, at y - 7, lies below it and goes
        // back to 72. That return to the margin shows a text that flows around the photo, so no
        // cells may come out.
        for (int i = 0; i < 5; ++i)
            around.push_back({i < 4 ? 140.0 : 72.0, y + 41 - 12 * i, "The lamps light the quay"});
    }
    EXPECT_EQ(Described({Image(72, 600, 60, 50) + Image(72, 520, 60, 50) + ShownLines(around)}).find('|'),
              std::string::npos);

    // So does text beside the words of an archive's stamp, which run up the margin.
    const std::string stamp = "BT /F 16 Tf 0 1 -1 0 40 400 Tm (archive:2101.04321 [physics] January) Tj ET\n";
    // The stamp runs up the paper at 40, left of the text and along nearly all of its height. That
    // looks like a narrow first column, but must not make a table of the page.
    EXPECT_EQ(Described({stamp + ShownLines(TextFrom(680, 24))}).find('|'), std::string::npos);
}

TEST(Blocks, SlidesKeepTheirLookAndTheirLightTextCanBeRead) {
    // A white ground, then a picture of a single pixel that cm stretches over the whole slide. The
    // picture is what can be seen behind the white letters.
    const std::string ground = "1 g 0 0 700 500 re f q 700 0 0 500 0 0 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n";
    const OpenedPdf opened(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 700 500]/Resources<</Font<</F 4 0 R>>>>/Contents 5 0 R>>",
                  "<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding<</Differences[173/sfthyphen]>>>>",
                  PdfStreamText(ground + "4 Tc 0 0 1 rg 300 9 9 9 re f 1 g " + ShownLines({{72, 400, "White", 30}}))}));
    std::vector<Sheet> sheets(1);
    ASSERT_EQ(pdfReadSheet(opened.document, 1, &sheets[0]), -1);
    const DocumentBlocks blocks = ArrangeSheets(std::move(sheets));
    ASSERT_EQ(blocks.sections.size(), 1u);
    // One block for everything that is drawn: the ground, the stretched pixel and the little blue
    // square. The words are kept apart in drawnTexts, so that they can still be changed on top of
    // the picture.
    ASSERT_EQ(blocks.sections[0].blocks.size(), 1u);
    const auto& picture = std::get<PictureBlock>(blocks.sections[0].blocks[0]);
    EXPECT_TRUE(picture.isWholePage && picture.width == 700 && picture.height == 500);
    ASSERT_EQ(blocks.drawnTexts.size(), 1u);
    const BlockLook& look = blocks.drawnTexts[0].paragraphs.at(0).pieces.at(0).look;
    EXPECT_EQ(look.color, 0xFFFFFFu);
    // The white ground lies below the letters too, but must not become their highlight: white on
    // white, they could not be read. Size and spacing come from the font size of 30 and from 4 Tc.
    EXPECT_EQ(look.highlight, -1);
    EXPECT_EQ(look.size, 30);
    EXPECT_EQ(look.spacing, 4);
}

}  // namespace tavro
