/*
 * Sets small pages by hand and checks which raised signs and small lines at the foot become
 * footnotes, and which remain text. Lines go into a content stream, some with a thin rule above
 * the notes, BlocksOf reads the pages, and the tests look at the paragraphs and at the list of
 * notes, where ^1 in a described paragraph is a reference to the first note. Places follow from a
 * letter being 0.6 of its size wide: "The harbour" has 11 letters of size 10, so it ends at 72 +
 * 66 = 138, where its mark begins. Whoever changes a text has to move what stands behind it.
 */
#include "small_documents.h"

namespace tavro {

// Also behind a blank, and where the second note comes close below a short one
TEST(Blocks, FootnotesHangOnTheirMarks) {
    // The blank is added once more for each piece, so with 4 the pieces start at 142, 152 and 402
    // instead of 138, 144 and 390. The pitch is the distance between the two notes: 8.5 puts the
    // second mark at 91.5, just 5.5 below the first note's text at 97.
    const struct { double blank, pitch; } cases[] = {{0, 12}, {4, 12}, {0, 8.5}};
    for (const auto& [blank, pitch] : cases) {
        std::vector<Line> lines{{72, 600, "The harbour"},
                                {138 + blank, 604, "1", 6},
                                {144 + 2 * blank, 600, "is cold, and so are both of its libraries"},
                                {390 + 3 * blank, 604, "2", 6},
                                {72, 588, "everywhere."},
                                {72, 100, "1", 5},
                                {76, 97, "www.degrees.example", 8},
                                {72, 100 - pitch, "2", 5},
                                {76, 97 - pitch, "Nobody knows why.", 8}};
        const DocumentBlocks document = BlocksOf({ShownLines(lines) + Rule(72, 110, 100, 0.5)});
        std::string text = Describe(document.sections.at(0).blocks.at(0));
        // With a blank of 4 there may be spaces around the marks and without it none, so they are
        // taken out to have one expected text for the three cases.
        std::erase(text, ' ');
        EXPECT_EQ(text, "Theharbour^1iscold,andsoarebothofitslibraries^2everywhere.\n");
        ASSERT_EQ(document.footnotes.size(), 2u);
        EXPECT_EQ(TextOf(document.footnotes[0].text[0]) + TextOf(document.footnotes[1].text[0]),
                  "www.degrees.exampleNobody knows why.");
    }
}

// Makes a page for each mark, with a reference near the top and the same note at the same place at
// the foot, so that from page to page the notes differ in nothing but their number.
DocumentBlocks PagesWithNotes(const std::vector<std::string>& marks) {
    std::vector<std::string> pages;
    for (const std::string& mark : marks) {
        // Nine letters of size 10 are 54 wide, which puts the mark at 126. The letter changes with
        // the page, k, l, m and so on, so the first lines aren't alike.
        const std::string name(9, static_cast<char>('k' + pages.size()));
        pages.push_back(
            ShownLines({{72, 600, name}, {126, 604, mark, 6}, {72, 60, mark, 5}, {76, 57, "In winter.", 8}}) +
            ShownLines(TextFrom(580, 30)) + Rule(72, 70, 100, 0.5));
    }
    return BlocksOf(pages);
}

// A foot that counts on with the pages would look alike.
TEST(Blocks, ANoteMayComeAgainOnEachPage) {
    const DocumentBlocks document = PagesWithNotes({"1", "2", "3", "4", "5", "6"});
    EXPECT_EQ(document.footnotes.size(), 6u);
    EXPECT_EQ(HeadsOf(document), "_\n");
}

// Or a new note in the first chapter would change the third number of the second one.
TEST(Blocks, NotesThatCountAnewKeepTheirNumbers) {
    std::u16string marks;
    // An empty mark leaves the number to counting. That fits the first two notes, but the third is
    // a 1 where counting on would give 3, so from there on the notes have their own marks, the 3
    // among them.
    for (const NoteBlock& note : PagesWithNotes({"1", "2", "1", "2", "3", "1", "2"}).footnotes)
        marks += note.mark + u'/';
    EXPECT_EQ(marks, u"//1/2/3/1/2/");
}

// Its picture shows all of the page, and the text comes behind that.
TEST(Blocks, AScanHasNoFootnotes) {
    const std::vector<Line> lines{
        {72, 600, "The harbour is cold."}, {192, 604, "1", 6}, {72, 100, "1", 5}, {76, 97, "Five degrees.", 8}};
    // The inline picture has one pixel, stretched to 504 by 700. "3 Tr" makes the text that
    // follows invisible, as it is behind a scan whose letters have been recognized.
    const DocumentBlocks document = BlocksOf({"q 504 0 0 700 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /G ID x EI Q 3 Tr " +
                                              ShownLines(lines) + Rule(72, 110, 100, 0.5)});
    const auto* picture = std::get_if<PictureBlock>(&document.sections.at(0).blocks.at(0));
    EXPECT_TRUE(picture && picture->isWholePage && document.footnotes.empty());
}

// On the paper it would drive them from their page in some programs.
TEST(Blocks, ACommentOnAFootnoteHangsOnTheText) {
    const std::vector<Line> lines{
        {72, 600, "The harbour is cold."}, {168, 604, "1", 6}, {72, 62, "1", 5}, {76, 59, "Five degrees.", 8}};
    // The circle lies around the note's text, whose baseline is at 59, and far from the sentence
    // at 600.
    const DocumentBlocks document =
        BlocksOf({ShownLines(lines) + Rule(72, 72, 100, 0.5)}, {}, "<</Subtype/Circle/Rect[74 54 130 68]>>");
    ASSERT_EQ(document.footnotes.size(), 1u);
    const auto& text = std::get<ParagraphBlock>(document.sections.at(0).blocks.at(0));
    // The circle is still expected at the paragraph of the page, as its one ground and not on the
    // paper.
    EXPECT_TRUE(text.grounds.size() == 1 && !text.grounds[0].isOnPaper);
}

// An exponent that is the same number is no mark, and a page's star is none that is counted.
TEST(Blocks, EachFootnoteHasOneMark) {
    // Two raised ones compete for one note: the exponent behind "38 m" at 192 and the mark behind
    // "of water." at 254. The first has to stay a plain letter of the text, which gives "m1",
    // while the second becomes the reference.
    std::vector<Line> lines{{72, 600, "The harbour has 38 m"},
                            {192, 604, "1", 6},
                            {200, 600, "of water."},
                            {254, 604, "1", 6},
                            {72, 588, "It is cold."},
                            {138, 592, "*", 6},
                            {72, 100, "1", 5},
                            {76, 97, "Five degrees.", 8},
                            {72, 88, "*", 5},
                            {76, 85, "Nobody knows why.", 8}};
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + Rule(72, 110, 100, 0.5)});
    std::string text;
    for (const DocumentBlock& block : document.sections.at(0).blocks) text += Describe(block);
    // The star is described as ^2 because that is the place of its note in the list. What is shown
    // for it is in the note's mark, which is why the marks are compared as well.
    EXPECT_EQ(text, "The harbour has 38 m1 of water.^1\nIt is cold.^2\n");
    ASSERT_EQ(document.footnotes.size(), 2u);
    EXPECT_EQ(document.footnotes[0].mark, u"");
    EXPECT_EQ(document.footnotes[1].mark, u"*");
}

// As authors and their addresses do.
TEST(Blocks, MarksMayStandTogether) {
    const std::vector<Line> lines{{72, 600, "Ann Baker"}, {126, 604, "1", 6},          {150, 600, "Ben Miller"},
                                  {210, 604, "2,3", 6},   {72, 100, "1", 5},           {76, 97, "Harbour Office", 8},
                                  {72, 88, "2", 5},       {76, 85, "Town Library", 8}, {72, 76, "3", 5},
                                  {76, 73, "School", 8}};
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + Rule(72, 110, 100, 0.5)});
    // "2,3" is one piece of raised text but refers to two notes, and its comma stays between them.
    // The gap between the names, from about 130 to 150, becomes a tab.
    EXPECT_EQ(Describe(document.sections.at(0).blocks.at(0)), "Ann Baker^1\tBen Miller^2,^3\n");
    EXPECT_EQ(document.footnotes.size(), 3u);
}

// Above the columns of an article
TEST(Blocks, AddressesOfAuthorsAreNoFootnotes) {
    // The numbers pair up just as those of notes do, but the addresses stand near the top without
    // a rule, and 40 lines of text come below them.
    std::vector<Line> lines{{72, 640, "Ann Baker"}, {126, 644, "1", 6},          {150, 640, "Ben Miller"},
                            {210, 644, "2", 6},     {72, 620, "1", 5},           {76, 617, "Harbour Office", 8},
                            {72, 608, "2", 5},      {76, 605, "Town Library", 8}};
    for (const double x : {72.0, 270.0}) {
        // A line has 28 letters and is 168 wide, so the left column ends at 240 and leaves a gap
        // of 30 before the right one.
        for (int i = 0; i < 20; ++i) lines.push_back({x, 570.0 - 12 * i, "the lamps of the harbour are"});
    }
    const DocumentBlocks document = BlocksOf({ShownLines(lines)});
    EXPECT_TRUE(document.footnotes.empty());
    // Three blocks are as many as the line of names and the two addresses make.
    EXPECT_EQ(document.sections.at(0).blocks.size(), 3u);
}

// A short line above text of the usual size is no footnote's, and "1.3" no mark.
TEST(Blocks, TextBelowALineStaysText) {
    std::vector<Line> lines{
        {72, 600, "The harbour"}, {138, 604, "1", 6}, {144, 600, "is cold."}, {72, 400, "1.3 Lakes", 10, "B"}};
    for (const Line& line : TextFrom(380, 4)) lines.push_back(line);
    lines.insert(lines.end(), {{72, 100, "1", 5}, {76, 97, "Five degrees.", 8}});
    // The first rule belongs to the note. The second is 10 wide and stands at 500, above the bold
    // "1.3 Lakes" and four lines of text; were it taken for the start of the notes, these would be
    // lost from the page.
    const DocumentBlocks document = BlocksOf({ShownLines(lines) + Rule(72, 110, 100, 0.5) + Rule(70, 500, 10, 0.5)});
    ASSERT_EQ(document.footnotes.size(), 1u);
    EXPECT_EQ(TextOf(document.footnotes[0].text[0]), "Five degrees.");
}

// Small lines at the end of a page that begin with a number which is also raised somewhere.
TEST(Blocks, WhatNoMarkRefersToStaysText) {
    const std::vector<Line> above = TextFrom(620, 12);
    // Puts the lines below twelve lines of text and gives back what is described after the first
    // line break. The text above is one paragraph and thus one line, so the lines under test
    // remain.
    const auto endOf = [&](const std::vector<Line>& lines) {
        const std::string text = Described({ShownLines(above) + ShownLines(lines)});
        return text.substr(text.find('\n') + 1);
    };
    // The raised 2 stands among the small lines themselves, in "Bond sp2", and so can't refer to
    // the line above it that begins with a 2.
    EXPECT_EQ(endOf({{72, 400, "2 Layers .......... 8", 8},
                     {72, 390, "Bond sp", 8},
                     {105.6, 393, "2", 5},
                     {113, 390, "of it .... 9", 8}}),
              "2 Layers\t8\nBond sp2 of it\t9\n");
    // Here the 2 is raised in the text, as an exponent, and a small line does begin with it. The
    // next one begins with a 3 that is raised nowhere.
    EXPECT_EQ(endOf({{72, 420, "It has 38 m"},
                     {138, 424, "2", 6},
                     {72, 400, "2 Layers .......... 8", 8},
                     {72, 390, "3 Bonds ........... 9", 8}}),
              "It has 38 m2\n2 Layers\t8\n3 Bonds\t9\n");
    // The small lines count from 1, but the text has just a raised 2.
    EXPECT_EQ(endOf({{72, 420, "Gain |S|"},
                     {110, 424, "2", 6},
                     {72, 400, "1. It is a typical value.", 8},
                     {72, 390, "2. It was measured twice.", 8}}),
              "Gain |S|2\n1. It is a typical value.\n2. It was measured twice.\n");
}

// Papers of several makers may be put together.
TEST(Blocks, TheEndOfAPageInSmallLettersIsNoFootnote) {
    // Beside the letter, the second page looks small throughout: its size is 8 where the letter
    // has 10. It also has a raised 2 and a line that begins with one, but no text of the usual
    // size above that line.
    const std::vector<Line> letter = TextFrom(620, 20), quotation{{72, 600, "New frames for 38 m", 8},
                                                                  {164, 603, "2", 5},
                                                                  {72, 580, "2 doors, cut to height", 8},
                                                                  {72, 560, "Payment is due in May.", 8}};
    const DocumentBlocks document = BlocksOf({ShownLines(letter), ShownLines(quotation)});
    EXPECT_TRUE(document.footnotes.empty());
}

// A page that is full of text and notes is followed by the next one. One that has room was ended on purpose.
TEST(Blocks, NotesTakeRoomFromThePage) {
    // Sets a page whose text ends at the given height above eight lines of notes, and tells
    // whether the paragraph on the page behind it has to start a page.
    const auto startsPage = [](double lastLine) {
        // Lines are 12 apart, so ten of them that begin 108 higher end at lastLine. The sentence
        // with the mark follows one line below.
        std::vector<Line> lines = TextFrom(lastLine + 12 * 9, 10);
        lines.push_back({72, lastLine - 12, "Cold harbour."});
        lines.push_back({150, lastLine - 8, "1", 6});
        for (int i = 0; i < 8; ++i) lines.push_back({76, 125.0 - 10 * i, "Five degrees and some more.", 8});
        lines.push_back({72, 128, "1", 5});
        std::vector<Line> next = TextFrom(620, 20);
        const DocumentBlocks document = BlocksOf({ShownLines(lines) + Rule(72, 138, 100, 0.5), ShownLines(next)});
        EXPECT_EQ(document.footnotes.size(), 1u);
        return std::get<ParagraphBlock>(document.sections.at(0).blocks.back()).startsPage;
    };
    // The text ends at 148, 10 above the rule at 138, so the notes have filled the page. With 400
    // it ends at 388 and leaves 250 free, which only a wanted break explains.
    EXPECT_FALSE(startsPage(160));
    EXPECT_TRUE(startsPage(400));
}

}  // namespace tavro
