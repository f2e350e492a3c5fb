/*
 * Builds PDF files of one page from raw page operators, reads the page back as a Sheet, and checks
 * what becomes of the drawings, photos and comments beside its words. Text writes one piece of
 * text, Opened puts the content into a whole file, and SheetOf reads it. Tests look at that sheet,
 * or hand it to ArrangeSheets and look at the blocks. Content counts from the bottom of a page of
 * 500 by 700, but the boxes of a sheet count from its top. Colours have red in the lowest byte:
 * 0xFF is red, 0xFF0000 blue, and a negative one means none.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "engine/api/loose_annotations.h"
#include "engine/api/page_blocks.h"
#include "opened_pdf.h"
#include "platform/base/text.h"
#include "small_pdf.h"

// What a page draws beside its text, and what becomes of it in a document to work in.
namespace tavro {
namespace {

// The text goes into a PDF string as it is, so round brackets in it must be balanced and a
// backslash begins an escape. BT starts with a fresh text matrix, so a text doesn't depend on
// where the last one ended. Colour, rendering mode (Tr) and stretch (Tz) do outlast ET: callers
// set them in front, and reset them where later texts must not have them. F is Courier, whose
// letters are 0.6 of the size wide. At size 10, "Price" from 72 takes 5 * 6 = 30 and ends at 102.
std::string Text(double x, double y, const std::string& text, int size = 10) {
    return "BT /F " + std::to_string(size) + " Tf " + std::to_string(x) + ' ' + std::to_string(y) + " Td (" + text +
           ") Tj ET\n";
}

// The checks are EXPECT because ASSERT can't be used in a function that returns a value. So a
// sheet comes back even where reading failed, and tests have to guard their indexes themselves.
// With isTextAlone the words of a framed comment or of a fraction are expected in the text, and no
// picture of them.
Sheet SheetOf(const OpenedPdf& opened, bool isTextAlone = false) {
    Sheet sheet;
    EXPECT_EQ(pdfReadSheet(opened.document, 1, &sheet, isTextAlone), -1);
    EXPECT_EQ(sheet.lostLetters, 0u);
    return sheet;
}

// `look` may be that of a comment: 6 0 R.
OpenedPdf Opened(const std::string& content, const std::string& entries = {}, const std::string& look = {}) {
    // Objects are numbered by their place in this list: 1 is the catalog, 3 the page, 4 the font
    // F, 5 the content, 6 `look`, 7 Group and 8 Scan. The references between them rely on that, so
    // a new object belongs at the end. `entries` lands inside the dictionary of the page, where it
    // can add /Annots, /CropBox or /Rotate. The font has two signs in unusual places: code 1 is a
    // slash that negates another sign, and code 35, which is '#', is a root.
    return OpenedPdf(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                               "<</Type/Page/Parent 2 0 R/MediaBox[0 0 500 700]/Contents 5 0 R/Resources<</ExtGState<<"
                               "/Veil<</ca .3>>/Marker<</BM/Multiply>>"
                               "/Sheer<</ca .5>>/Thick<</LW 12>>>>/XObject<</Group 7 0 R/Scan 8 0 R>>/Font<</F 4 0 R>>"
                               "/Pattern<</Pale<</PatternType 2/Shading<</ShadingType 2/ColorSpace/DeviceRGB"
                               "/Coords[0 0 0 700]/Domain[0 9]/Function<</FunctionType 2/Domain[0 9]/N 1/C0[1 1 1]"
                               "/C1[.99 .99 1]>>>>>>/Dusk<</PatternType 2/Shading<</ShadingType 2"
                               "/ColorSpace/DeviceRGB/Coords[0 0 0 700]/Function<</FunctionType 2/Domain[0 1]/N 1"
                               "/C0[1 1 1]/C1[1 .5 .5]>>>>>>>>>>" +
                                   entries + ">>",
                               "<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding<</Differences[1/negationslash "
                               "35/radical]>>>>",
                               PdfStreamText(content),
                               PdfStreamText(look, "/Subtype/Form/BBox[0 0 80 40]/Resources<</Font<</F 4 0 R>>>>"),
                               PdfStreamText("/Full gs 72 590 200 20 re f",
                                             "/Subtype/Form/BBox[0 0 500 700]/Group<</S/Transparency>>"
                                             "/Resources<</ExtGState<</Full<</ca 1/BM/Normal>>>>>>"),
                               PdfStreamText("x",
                                             "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8"
                                             "/ColorSpace/DeviceGray")}));
}

// Takes the words by their offsets in sheet.text and puts one blank between them, so that tests
// depend neither on line ends nor on the width of gaps. Words that the sheet keeps in drawnWords
// or in a picture are missing here, which is how tests see that they left the text.
std::u16string WordsOf(const Sheet& sheet) {
    std::u16string text;
    for (const SheetWord& word : sheet.words)
        text += (text.empty() ? u"" : u" ") + sheet.text.substr(word.start, word.end - word.start);
    return text;
}

}  // namespace

TEST(DrawnBlocks, CommentsMayReachAnywhere) {
    // Each box is too large for some type: 2e10 for an int of 32 bits, 1e300 for a float, and 9e18
    // is just below the end of 64 bits (about 9.22e18), where adding a margin or scaling can
    // overflow.
    for (const char* box : {"100 100 20000000000 200", "-1e300 -1e300 1e300 1e300", "9e18 9e18 9.1e18 9.1e18"}) {
        const OpenedPdf opened =
            Opened(Text(72, 600, "Words"), "/Annots[<</Subtype/Square/C[1 0 0]/Rect[" + std::string(box) + "]>>]");
        // The sheet is a temporary, but it lives as long as the loop, since the range is a member
        // of it. A function called on it in between would end that. A comment that gives no
        // picture at all passes too: what matters is that none reaches over the sides of the page,
        // 0 and 500.
        for (const SheetPicture& picture : SheetOf(opened).pictures) {
            EXPECT_GE(picture.box.x0, 0) << box;
            EXPECT_LE(picture.box.x1, 500) << box;
        }
    }
}

TEST(DrawnBlocks, HiddenCommentsStayHidden) {
    // The first comment has no border, so its words count as typed on the page. The second is a
    // drawing with a remark. That is why the sheet has the word PRIVATE in its text and yet one
    // comment.
    const OpenedPdf opened = Opened(Text(72, 600, "Words"),
                                    "/Annots[<</Subtype/FreeText/DA(/Helv 12 Tf 0 g)/Contents(PRIVATE)/Rect[72 300 200 "
                                    "330]>><</Subtype/Square/C[1 0 0]/Contents(a remark)/Rect[72 100 200 130]>>]");
    EXPECT_EQ(WordsOf(SheetOf(opened)), u"Words PRIVATE");
    EXPECT_EQ(SheetOf(opened).comments.size(), 1u);
    // Changes the opened document itself. The two reads above have to come first, and the one
    // below has to use the same document.
    ASSERT_EQ(pdfHideComments(opened.document, 1), -1);
    const Sheet sheet = SheetOf(opened);
    EXPECT_EQ(WordsOf(sheet), u"Words");
    EXPECT_TRUE(sheet.comments.empty() && sheet.pictures.empty());

    // AllOff shows a comment only while the groups that it names are off. Nothing turns 4 0 R off,
    // so the comment is hidden. That 4 0 R is really the font doesn't matter here.
    const Sheet other = SheetOf(Opened(Text(72, 600, "Words"),
                                       "/Annots[<</Subtype/Square/C[1 0 0]/Contents(a remark)/Rect[72 100 200 130]"
                                       "/OC<</Type/OCMD/OCGs 4 0 R/P/AllOff>>>>]"));
    EXPECT_TRUE(other.comments.empty() && other.grounds.empty()) << "on a layer that is off";
}

// Unlike what was typed on the page. Where there are no pictures, both are text.
TEST(DrawnBlocks, CalloutsAndTextsWithAFrameAreDrawingsWithARemark) {
    // A border of 0 is as good as none, and one of 1 makes the text a remark. Whether its ground
    // lies in front depends on what the white fill covers. "Price" goes from 72 to 102, so a white
    // box from 70 to 130 covers it. In a callout, RD takes its first number off the left side of
    // the box: 70 + 130 = 200, so the fill begins behind "Price" and needn't be in front. Without
    // RD the last one covers it again.
    const struct {
        const char *look, *box;
        bool isRemark, isInFront = false;
    } cases[] = {{"", "200 590 300 620", false},
                 {"/BS<</W 0>>", "200 590 300 620", false},
                 {"/BS<</W 1>>", "200 590 300 620", true},
                 {"/BS<</W 1>>/C[1 1 1]", "200 590 300 620", true},
                 {"/BS<</W 1>>/C[1 1 1]", "70 596 130 612", true, true},  // the words below it are still there
                 {"/IT/FreeTextCallout/CL[110 605 220 605]/RD[20 0 0 0]", "200 590 300 620", true},
                 {"/IT/FreeTextCallout/CL[72 605 200 605]/RD[130 0 0 0]/C[1 1 1]", "70 596 300 612", true},
                 {"/IT/FreeTextCallout/CL[72 605 90 605]/C[1 1 1]", "70 596 130 612", true, true}};
    for (const auto& [look, box, isRemark, isInFront] : cases) {
        const OpenedPdf opened =
            Opened(Text(72, 600, "Price"), "/Annots[<</Subtype/FreeText/DA(/Helv 12 Tf 0 g)/Contents(costly)/Rect[" +
                                               std::string(box) + "]" + look + ">>]");
        // As text alone no case may lose a word, with or without a frame.
        EXPECT_EQ(WordsOf(SheetOf(opened, true)), u"Price costly") << look;
        const Sheet sheet = SheetOf(opened);
        EXPECT_EQ(WordsOf(sheet), isRemark ? u"Price" : u"Price costly") << look;
        EXPECT_EQ(sheet.comments.size(), isRemark ? 1u : 0u) << look;
        // Either list will do for the drawing, but it has to be in one of them, and once. Typed
        // text must leave nothing drawn at all.
        ASSERT_EQ(sheet.pictures.size() + sheet.grounds.size(), isRemark ? 1u : 0u) << look;
        EXPECT_EQ(std::ranges::any_of(sheet.grounds, &SheetGround::isInFront), isInFront) << look;
    }
}

// A scan, a letterhead: what is typed on it stays text, and the picture is behind that.
TEST(DrawnBlocks, APictureOfThePageStaysBehindItsWords) {
    // An inline image of one grey pixel, whose single byte of data is the x after ID. An image
    // fills the unit square, so the matrix gives its size and place: 500 wide, 700 high, at the
    // lower left corner. The q and Q keep that matrix from the texts after it.
    const std::string picture = "q 500 0 0 700 0 0 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n";
    const OpenedPdf typed = Opened(picture + Text(72, 600, "Typed"));
    // A vector, as ArrangeSheets takes the sheets over below. What is checked on the sheet itself,
    // and the picture of its ground, have to come before that.
    std::vector<Sheet> sheets{SheetOf(typed)};
    ASSERT_EQ(sheets[0].grounds.size(), 1u);
    EXPECT_TRUE(sheets[0].grounds[0].isPage && sheets[0].pictures.empty());
    std::string file;
    EXPECT_EQ(pdfWriteSheetGround(typed.document, sheets[0], sheets[0].grounds[0], {}, &file), -1);
    EXPECT_FALSE(file.empty());
    const DocumentBlocks blocks = ArrangeSheets(std::move(sheets));
    const auto& text = std::get<ParagraphBlock>(blocks.sections.at(0).blocks.at(0));
    EXPECT_EQ(text.pieces.at(0).text, u"Typed");
    // On paper means that the ground keeps its place on the page, and doesn't move with the
    // paragraph that it hangs on.
    EXPECT_TRUE(text.grounds.size() == 1 && text.grounds[0].isOnPaper);

    // So do those of a slide, unless they stand on what is drawn there.
    const std::string slide = "/CropBox[0 300 500 700]", box = "0 0 1 rg 60 580 90 40 re f 0 g\n";
    // The crop leaves 500 by 400, a page that is wider than high, and that makes it a slide. The
    // blue box goes from 60 to 150 and from 580 to 620. "Typed" begins at 72, 600 and stands on
    // it, so the second slide can't be taken apart into text and a picture behind.
    EXPECT_EQ(SheetOf(Opened(picture + Text(72, 600, "Typed"), slide)).look, Sheet::Look::Text);
    EXPECT_EQ(SheetOf(Opened(picture + box + Text(72, 600, "Typed"), slide)).look, Sheet::Look::Tangled);

    // On a page of the usual shape it is the white of the words that changes the result: the same
    // picture with black words is Text above.
    const Sheet menu = SheetOf(Opened(picture + "1 g\n" + Text(72, 600, "Soup")));
    EXPECT_EQ(menu.look, Sheet::Look::Tangled);
    EXPECT_TRUE(menu.pictures.at(0).isPhoto) << "as a drawing it takes many times as much room";

    // A stamp is a picture itself.
    const OpenedPdf stamped = Opened(picture, "/Annots[<</Subtype/Stamp/Name/Draft/Rect[72 100 200 130]>>]");
    EXPECT_EQ(SheetOf(stamped).look, Sheet::Look::Scan);

    // No text holds it where all that is typed stands on a stamp or in the foot.
    const std::string stamp = "<</Subtype/Stamp/Name/Draft/Rect[72 400 200 430]>>";
    // Ends in /Rect, and each case below brings the four numbers and the closing brackets.
    const std::string word = "<</Subtype/FreeText/DA(/Helv 10 Tf 0 g)/Contents(now)/Rect";
    // The first word lies within the stamp, which goes from 72 to 200 and from 400 to 430. The
    // second has no stamp, and stands 20 to 36 above the lower edge, in the foot.
    for (const std::string& comments : {stamp + word + "[100 405 160 425]>>", word + "[200 20 260 36]>>"}) {
        const DocumentBlocks scan = ArrangeSheets({SheetOf(Opened(picture, "/Annots[" + comments + "]"))});
        // The last block may be of another kind, and then this is null, which the check below
        // tests before it looks at the grounds.
        const auto* last = std::get_if<ParagraphBlock>(&scan.sections.at(0).blocks.back());
        EXPECT_TRUE(last && std::ranges::any_of(last->grounds, &BlockGround::isOnPaper)) << comments;
    }
}

// As the band above a title, and a screenshot that is wider than the text.
TEST(DrawnBlocks, PicturesStandWhereTheyDoBesideTheText) {
    // `box` is the whole matrix and not four sides: width, 0, 0, height, and then the lower left
    // corner.
    const auto picture = [](const std::string& box) {
        return "q " + box + " cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n";
    };
    std::string lines;
    // Nine lines from 500 down to 388. Each has 53 letters, so the text goes from 72 to 72 + 318 =
    // 390. The band above goes from 0 to 500, and the screenshot from 40 to 460, so that it is
    // wider than the text on both sides.
    for (int i = 0; i < 9; ++i)
        lines += Text(72, 500 - 14 * i, "some words of a line that goes on and on, as texts do");
    const OpenedPdf opened =
        Opened(picture("500 0 0 80 0 620") + Text(72, 560, "Title", 24) + lines + picture("420 0 0 90 40 200"));
    // Three more pages whose text begins at 72, so that the side of the text doesn't hang on the
    // first page alone. That one is put in front of them, and so its pictures come first.
    std::vector<Sheet> sheets(3, SheetOf(Opened(Text(72, 640, "Next") + lines)));
    sheets.insert(sheets.begin(), SheetOf(opened));
    const DocumentBlocks blocks = ArrangeSheets(std::move(sheets));
    std::vector<PictureBlock> pictures;
    for (const DocumentBlock& block : blocks.sections.at(0).blocks) {
        if (const auto* one = std::get_if<PictureBlock>(&block)) pictures.push_back(*one);
    }
    ASSERT_EQ(pictures.size(), 2u);
    EXPECT_TRUE(pictures[0].isOnPaper);
    // Measured from the edge of the paper, as the band is on paper. The screenshot is measured
    // from the side of the text instead: it begins at 40 and the text at 72, which gives -32. A
    // negative end is likewise beyond the other side.
    EXPECT_NEAR(pictures[0].start, 0, 0.1);
    EXPECT_NEAR(pictures[1].start, 40 - 72, 0.1);
    EXPECT_LT(pictures[1].end, 0);
}

TEST(DrawnBlocks, AWatermarkIsInNoSentence) {
    std::string lines;
    for (int i = 0; i < 12; ++i) lines += Text(72, 600 - 14 * i, "some words of a line that goes on");
    // The matrix turns the word by 36.9 degrees to the left, since 0.8 and 0.6 are the cosine and
    // sine of that. From 120, 400 its 180 points go 144 to the right and 108 up, to 264, 508. So
    // it crosses the last five lines, and its letters would get among theirs if it were read as
    // text.
    const std::string mark = "BT /F 60 Tf 0.8 0.6 -0.6 0.8 120 400 Tm (DRAFT) Tj ET\n";
    // The second round marks the word as a watermark in the file. The first has nothing but its
    // look to go by, and both have to give the same.
    for (const bool isTagged : {false, true}) {
        const OpenedPdf opened =
            Opened(lines + (isTagged ? "/Artifact <</Subtype/Watermark>> BDC " + mark + " EMC" : mark));
        const Sheet sheet = SheetOf(opened);
        EXPECT_EQ(WordsOf(sheet).find(u"DRAFT"), std::u16string::npos);
        ASSERT_EQ(sheet.grounds.size(), 1u);
        EXPECT_EQ(sheet.grounds[0].watermark.text, u"DRAFT");
        // Angles count clockwise, so a word that rises is negative. The width is that of the word
        // before it was turned: 5 letters of 0.6 * 60 = 36.
        EXPECT_NEAR(sheet.grounds[0].watermark.angle, -36.9, 0.1);
        EXPECT_NEAR(sheet.grounds[0].box.Width(), 5 * 36, 1);
    }
}

// As word processors print it: its letters are shapes that one can see through.
TEST(DrawnBlocks, TextStaysTextOnADrawnWatermark) {
    std::string lines, letters;
    for (int i = 0; i < 24; ++i) lines += Text(72, 600 - 20 * i, "some words of a line that goes on");
    // Five triangles that stand for letters, each 50 further right and up than the last. Each is
    // 80 wide, so neighbours overlap, and together they go from 110, 210 to 390, 480, across most
    // of the 24 lines. There is one f for the whole path. The Q after it gives the text its black
    // back, without the transparency.
    for (int i = 0; i < 5; ++i) {
        const int x = 110 + 50 * i, y = 210 + 50 * i;
        letters += std::to_string(x) + ' ' + std::to_string(y) + " m " + std::to_string(x + 20) + ' ' +
                   std::to_string(y + 70) + " l " + std::to_string(x + 80) + ' ' + std::to_string(y + 40) + " l h\n";
    }
    const OpenedPdf opened = Opened("q .7 g /Sheer gs " + letters + "f Q\n" + lines);
    const Sheet sheet = SheetOf(opened);
    EXPECT_TRUE(sheet.pictures.empty());
    // Eight words in each line. A word that went into the watermark or into a picture would be
    // missing here.
    EXPECT_EQ(sheet.words.size(), 24u * 8);
    ASSERT_EQ(sheet.grounds.size(), 1u);
    EXPECT_TRUE(sheet.grounds[0].isDrawnMark);
}

TEST(DrawnBlocks, InkThatNobodySeesIsNone) {
    const std::string text = Text(72, 600, "Words");
    const struct {
        const char *what, *content;
        size_t rules;
    } cases[] = {{"white on paper", "1 g 72 590 200 0.5 re f", 0},
                 {"a white stroke", "1 G 72 590 m 272 590 l S", 0},
                 {"white on blue", "0 0 1 rg 50 500 300 200 re f 1 g 72 590 200 0.5 re f", 1},
                 {"blue on blue", "0 0 1 rg 50 500 300 200 re f 72 590 200 0.5 re f", 0},
                 {"black", "72 590 200 0.5 re f", 1},
                 {"one that ends in points",
                  "72 590 m 72.5 590.5 l 271.5 590.5 l 272 590 l 271.5 589.5 l 72.5 589.5 l 72 590 l h f", 1}};
    for (const auto& c : cases) {
        // Back to black, or the word would have the colour of the case and be hidden itself.
        const OpenedPdf opened = Opened(c.content + std::string(" 0 g\n") + text);
        EXPECT_EQ(SheetOf(opened).rules.size(), c.rules) << c.what;
    }
}

// White texts may be for machines alone. Others can only be read on the colour that they stand on.
TEST(DrawnBlocks, WhatIsWhiteOnWhiteStaysSo) {
    // The white stays where the words would be white in any case, on paper or on a colour that
    // becomes their highlight. Where they stand on a line or on other letters there is no
    // highlight to keep, and they are expected black, so that they can be read without it. With
    // outlines the colour is that of the stroke: black if none is set, and 0xFF where RG makes it
    // red.
    const struct {
        const char *what, *content;
        uint32_t color;
        int64_t highlight;
    } cases[] = {{"on paper", "", 0xFFFFFF, -1},
                 {"on blue", "0 0 1 rg 50 500 300 200 re f", 0xFFFFFF, 0xFF0000},
                 {"on a thick line", "8 w 60 603 m 360 603 l S", 0, -1},
                 {"on the letters of a sign", "BT /F 40 Tf 60 590 Td (OOO) Tj ET", 0, -1},
                 {"hollow, as a box to tick", "2 Tr", 0, -1},
                 {"outlines alone", "1 Tr 1 0 0 RG", 0xFF, -1}};
    for (const auto& c : cases) {
        // The white is set after the content of the case, so the fill is white in each of them,
        // also where the outline has a colour.
        const Sheet sheet = SheetOf(Opened(c.content + std::string(" 1 g\n") + Text(72, 600, "ARCHIVE")));
        // The last look, since the case of the sign has letters of its own that come first.
        const BlockLook& look = sheet.looks.at(sheet.lookStarts.back().look);
        EXPECT_EQ(look.color, c.color) << c.what;
        EXPECT_EQ(look.highlight, c.highlight) << c.what;
    }
}

// Stripes and hairlines of web pages are black that one can see through.
TEST(DrawnBlocks, ColoursAreWhatOneSeesOfThem) {
    // The stripe goes from 72 to 272 and from 590 to 610. The hole is a clip by the even-odd rule:
    // the outer box counts without the inner one, which goes from 60 to 360 and from 580 to 620.
    // So the stripe lies wholly in the hole and nothing of it can be seen.
    const std::string stripe = "72 590 200 20 re f ", hole = "50 500 400 200 re 60 580 300 40 re W* n ";
    // Half black on white is 255 / 2, which gives 0x80, and a second stripe halves that again to
    // 0x40. On blue only the blue is left to halve: 0x800000. /Sheer sets the opacity of fills
    // alone, so the white line that is stroked with it stays white. The shadow around the hole
    // sticks out by 1 on each side, which leaves four red lines. The underline is seen from 50 to
    // 60 and from 360 to 370, and still is one line.
    const struct {
        const char* what;
        std::string content;
        std::vector<uint32_t> areas, rules;
    } cases[] = {
        {"on paper", "/Sheer gs " + stripe, {0x808080}, {}},
        {"on blue", "0 0 1 rg 60 580 300 40 re f 0 g /Sheer gs " + stripe, {0xFF0000, 0x800000}, {}},
        {"on another", "/Sheer gs " + stripe + stripe, {0x808080, 0x404040}, {}},
        {"a white line on a band, both below a white veil",
         "0 0 1 rg 0 600 500 100 re f 1 g 1 G /Sheer gs 0 0 500 700 re f 72 650 m 300 650 l S",
         {0xFF0000, 0xFFFFFF},
         {0xFFFFFF}},
        {"a veil over a photo, below light words",
         "q 500 0 0 700 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /G ID @ EI Q q /Veil gs " + stripe + "Q 1 g " +
             Text(74, 605, "Light"),
         {0xFFFFFF},
         {}},
        {"a hairline", "/Sheer gs 72 590 200 0.5 re f", {}, {0x808080}},
        {"in a group", "/Sheer gs /Group Do", {0x808080}, {}},
        {"a shadow below its box", hole + stripe, {}, {}},
        {"a shadow around it", hole + "1 0 0 rg 59 579 302 42 re f", {}, {0xFF, 0xFF, 0xFF, 0xFF}},
        {"an underline that spares a tail", hole + "1 0 0 rg 50 590 320 0.5 re f", {}, {0xFF}},
    };
    const auto colorsOf = [](const std::vector<SheetArea>& areas) {
        std::vector<uint32_t> colors;
        for (const SheetArea& area : areas) colors.push_back(area.color);
        return colors;
    };
    for (const auto& [what, content, areas, rules] : cases) {
        // The q and Q keep the clip and the opacity of a case from the word after it.
        const OpenedPdf opened = Opened("q " + content + " Q 0 g\n" + Text(74, 597, "Words"));
        const Sheet sheet = SheetOf(opened);
        EXPECT_EQ(colorsOf(sheet.areas), areas) << what;
        EXPECT_EQ(colorsOf(sheet.coloredRules), rules) << what;
    }
}

// A rectangle as LibreOffice draws it: back at its first corner, and closed once more.
static std::string Polygon(int x, int y, int width, int height) {
    // The path isn't painted here. Callers add S for a frame or f* for a ground.
    const auto point = [](int a, int b) { return std::to_string(a) + ' ' + std::to_string(b); };
    return point(x, y) + " m " + point(x + width, y) + " l " + point(x + width, y + height) + " l " +
           point(x, y + height) + " l " + point(x, y) + " l h ";
}

// Gives the paragraphs that stand in the sections themselves. Those in cells of a table and those
// on a picture are left out, so the number of paragraphs that a test expects also says that
// nothing became a table or a drawing.
static std::vector<ParagraphBlock> TextsOf(const std::string& content) {
    std::vector<ParagraphBlock> texts;
    for (const DocumentSection& section : ArrangeSheets({SheetOf(Opened(content))}).sections) {
        for (const DocumentBlock& block : section.blocks) {
            if (const auto* text = std::get_if<ParagraphBlock>(&block)) texts.push_back(*text);
        }
    }
    return texts;
}

// The lines of a program on a grey ground, each with its own.
TEST(DrawnBlocks, TextOnAColourStaysTextAndKeepsIt) {
    std::string content = "0.8 g\n";
    // Four strips of 14, whose lower sides are at 596, 582, 568 and 554, so that they touch. The
    // third has no words, and the texts around it still have to keep the grey, 0.8 of 255, which
    // is 0xCC.
    for (int i = 0; i < 4; ++i) content += Polygon(60, 596 - 14 * i, 400, 14) + "f*\n";
    content += "0 g\n" + Text(72, 600, "first") + Text(96, 586, "second") + Text(72, 558, "last");
    const std::vector<ParagraphBlock> texts = TextsOf(content);
    ASSERT_EQ(texts.size(), 3u);
    for (const ParagraphBlock& text : texts) {
        EXPECT_EQ(text.color, 0xCCCCCC);
        EXPECT_NEAR(text.start, texts[0].start, 0.1);  // or its ground would begin further in
    }
    // The second line begins at 96 and the others at 72. The 24 between them are an indent, and
    // not another start of the paragraph with its ground.
    EXPECT_NEAR(texts[1].indent, 24, 0.1);
}

// Of a banner, say. Its words have no colour behind them then, but that picture.
TEST(DrawnBlocks, AGradientBehindWordsIsAPicture) {
    // `box` ends in a rectangle that the test fills, but may begin with operators of its own, such
    // as another pattern. /Pale runs over a domain of 0 to 9, and its function loses 0.01 of red
    // and green for each 1, so it ends at 0.91 and not at .99. /Dusk ends at 0.5. The heading goes
    // from 72 to 192, so the short box from 68 to 196 is just around it.
    const struct {
        const char *what, *box;
        size_t grounds, areas;
        Sheet::Look look = Sheet::Look::Text;
        const char* entries = "";
    } cases[] = {
        {"behind a heading", "60 590 300 30", 1, 0},
        {"a short one right above a text", "68 592 128 20", 1, 0},
        {"on another colour", "0 g 60 590 300 30 re f /Pattern cs /P scn 60 590 300 30", 1, 1},
        {"a bar below it", "60 585 100 5", 1, 1},
        {"the ground of the page", "0 0 500 400", 0, 1, Sheet::Look::Tangled},
        {"a pale one of the page", "/Pale scn 0 0 500 700", 0, 1},
        {"one that is no longer pale at its end", "/Dusk scn 0 0 500 700", 0, 1, Sheet::Look::Tangled},
        {"a pale one of a slide", "/Pale scn 0 0 500 700", 0, 1, Sheet::Look::Tangled, "/CropBox[0 300 500 700]"}};
    for (const auto& [what, box, grounds, areas, look, entries] : cases) {
        const std::string texts = Text(72, 600, "Lamps of the harbour") + Text(72, 580, "They are lit at night");
        Sheet sheet = SheetOf(Opened("/Pattern cs /P scn " + std::string(box) + " re f 0 g\n" + texts, entries));
        // On a page that isn't Text the words are in drawnWords. They change places here so that
        // WordsOf can compare both kinds in the same way.
        if (look != Sheet::Look::Text) std::swap(sheet.words, sheet.drawnWords);
        EXPECT_EQ(sheet.grounds.size(), grounds) << what;
        EXPECT_EQ(sheet.areas.size(), areas) << what;
        EXPECT_EQ(sheet.look, look) << what;
        EXPECT_EQ(WordsOf(sheet), u"Lamps of the harbour They are lit at night") << what;
    }
    // The highlight would give white letters a yellow ground, and the gradient behind them is a
    // picture that no longer helps.
    const Sheet marked = SheetOf(Opened("/Pattern cs /P scn 60 590 300 30 re f 1 g\n" + Text(72, 600, "Lamps"),
                                        "/Annots[<</Subtype/Highlight/C[1 1 0]/Rect[70 590 120 620]>>]"));
    EXPECT_EQ(marked.looks.at(marked.lookStarts.at(0).look).highlight, -1) << "white letters can't be read on yellow";
}

TEST(DrawnBlocks, AFrameIsTheBorderOfItsText) {
    // Starts in the middle of the lower side, at 260, so that one side comes in two parts.
    const std::string fromMiddle = "260 540 m 60 540 l 60 620 l 460 620 l 460 540 l 260 540 l h ";
    // Filled together, these two leave a ring 1 wide, in either order, as f* counts by the
    // even-odd rule.
    const std::string outer = "60 540 400 80 re ", inner = "61 541 398 78 re ";
    const std::string cutCorners =  // of a printer driver
        "61 619.3 m 60.7 619 l 459.3 619 l 459 619.3 l 459 540.7 l 459.3 541 l 60.7 541 l 61 540.7 l 61 619.3 l h ";
    // With cutCorners the fill is f, which counts directions. The outer rectangle runs against the
    // clock and the inner path with it, so they cancel out and the middle stays empty. An inner
    // path in the other direction would fill the whole box.
    for (const std::string& frame : {Polygon(60, 540, 400, 80) + "S", outer + "S", fromMiddle + "S",
                                     outer + inner + "f*", inner + outer + "f*", outer + cutCorners + "f"}) {
        const std::vector<ParagraphBlock> texts =
            TextsOf(Text(72, 660, "above") + frame + "\n" + Text(72, 600, "inside") + Text(72, 560, "last"));
        ASSERT_EQ(texts.size(), 3u) << frame;
        EXPECT_EQ(texts[0].frame, 0) << frame;
        // Both texts have the same number, so they share one border, and 0 is for a text without
        // one.
        EXPECT_TRUE(texts[1].frame == 1 && texts[2].frame == 1) << frame;
        // The rings are filled shapes as large as the box, but must not be taken for a ground of
        // its text.
        EXPECT_LT(texts[1].color, 0) << frame;
    }
}

// As far before its side as others begin behind the other one it would have no room.
TEST(DrawnBlocks, ASumAtTheEndOfItsFrameStaysThere) {
    // The sum has 10 letters and is 60 wide, so it ends at 460 - padding, and the right side of
    // the frame is at 460. So padding is the room behind it. With 3 or 10 it is aligned to the end
    // and has no indent; with 100 it is a text that begins further in.
    for (const int padding : {3, 10, 100}) {
        const std::vector<ParagraphBlock> texts = TextsOf(Text(72, 660, "above") + Polygon(60, 580, 400, 40) + "S\n" +
                                                          Text(400 - padding, 596, "Total 9.50"));
        ASSERT_EQ(texts.size(), 2u);
        EXPECT_EQ(texts[1].align == ParagraphBlock::Align::End, padding < 100);
        EXPECT_EQ(texts[1].indent == 0, padding < 100);
        EXPECT_GT(texts[1].frame, 0);
    }
}

// Word processors draw a frame around each text that has other sides than the one before.
TEST(DrawnBlocks, AFrameAroundItemsIsACell) {
    const OpenedPdf opened(Opened(Text(72, 660, "above") + Polygon(60, 500, 400, 120) + "S\n" + Text(72, 600, "aims") +
                                  Text(90, 580, "1.") + Text(110, 580, "lamps") + Text(90, 566, "2.") +
                                  Text(110, 566, "trains") + Text(72, 540, "last")));
    std::vector<Sheet> sheets(1);
    // The vector already has its one sheet, which is filled in place.
    ASSERT_EQ(pdfReadSheet(opened.document, 1, &sheets[0]), -1);
    const DocumentBlocks document = ArrangeSheets(std::move(sheets));
    const std::vector<DocumentBlock>& blocks = document.sections.at(0).blocks;
    ASSERT_EQ(blocks.size(), 2u);
    const TableCellBlock& cell = std::get<TableBlock>(blocks[1]).rows.at(0).cells.at(0);
    // The four are "aims", the two items with their numbers, and "last". A number that stood by
    // itself would make more of them.
    EXPECT_EQ(cell.paragraphs.size(), 4u);
    EXPECT_TRUE(cell.lines.above && cell.lines.below && cell.lines.before && cell.lines.behind);
}

TEST(DrawnBlocks, WordsThatAreMarkedWithAColourKeepIt) {
    // The colour goes from 132 to 156, just as "mark" does with its four letters of 6.
    const Sheet sheet =
        SheetOf(Opened("1 1 0 rg 132 597 24 12 re f 0 g\n" + Text(72, 600, "some word") + Text(132, 600, "mark")));
    size_t marked = 0;
    // Counts the places where a look begins and not the words: the yellow has to begin once, and
    // must not spread to the words before it.
    for (const SheetLook& look : sheet.lookStarts) marked += sheet.looks[look.look].highlight == 0x00FFFF;
    EXPECT_EQ(marked, 1u);

    // Up to the next words, which have another look, and whose line was stretched
    const ParagraphBlock stretched = TextsOf("1 1 0 rg 72 597 70 12 re f 142 597 24 12 re f 0 g\n" +
                                             Text(72, 600, "some word") + Text(142, 600, "mark"))
                                         .at(0);
    for (const BlockPiece& piece : stretched.pieces) EXPECT_EQ(piece.look.highlight, 0x00FFFF);

    // With the blanks in front of them: the colour says nothing about the sides of their text.
    const std::vector<ParagraphBlock> texts =
        TextsOf("1 1 0 rg 72 585 84 12 re f 0 g\n" + Text(72, 600, "a text that is longer than the marked one") +
                Text(108, 588, "all of a") + Text(72, 576, "program"));
    ASSERT_EQ(texts.size(), 3u);
    EXPECT_EQ(texts[1].pieces.at(0).look.highlight, 0x00FFFF);
    EXPECT_TRUE(texts[1].color < 0 && texts[1].end == 0);
}

TEST(DrawnBlocks, ATableWithAnArrowInItIsNoDiagram) {
    // A grid of three rows and two columns: lines at 500, 540, 580 and 620, and uprights at 72,
    // 252 and 432. The arrow lies in the lower left cell, from 100 to 138.
    std::string content;
    for (int y = 500; y <= 620; y += 40)
        content += "72 " + std::to_string(y) + " m 432 " + std::to_string(y) + " l S\n";
    for (int x = 72; x <= 432; x += 180) content += std::to_string(x) + " 500 m " + std::to_string(x) + " 620 l S\n";
    content += "100 520 m 130 520 l S 130 516 m 138 520 l 130 524 l f\n";
    for (int i = 0; i < 3; ++i) content += Text(260, 596 - 40 * i, "cell") + Text(80, 606 - 40 * i, "word");
    const Sheet sheet = SheetOf(Opened(content));
    // Six words are typed. The arrow may become a small picture in its line and then counts as a
    // word, so the check adds the pictures. A picture that took words with it would break the sum.
    EXPECT_EQ(sheet.words.size(), sheet.pictures.size() + 6);
}

// Each of its lines may be drawn by itself.
TEST(DrawnBlocks, ASignalIsAPicture) {
    // The line goes from 150 to 200, down by 20, and on to 300, each part with an S of its own.
    // `end` makes the difference: it goes back up to 520 and gives a signal 250 wide, or goes
    // further down and gives steps, as the borders of cells may.
    const auto pictures = [](const std::string& end) {
        return SheetOf(Opened(Text(72, 505, "clock") +
                              "150 520 m 200 520 l S 200 520 m 200 500 l S 200 500 m 300 500 l S " + end))
            .pictures;
    };
    const std::vector<SheetPicture> signal = pictures("300 500 m 300 520 l S 300 520 m 400 520 l S\n");
    ASSERT_EQ(signal.size(), 1u);
    EXPECT_NEAR(signal[0].box.Width(), 250, 2);
    // Cells may be drawn like that.
    EXPECT_TRUE(pictures("300 500 m 300 480 l S 300 480 m 400 480 l S\n").empty());
}

TEST(DrawnBlocks, ATreeOfWordsIsOnePicture) {
    // No line touches a word. They end 4 to 10 points from the letters, so it takes the words as
    // ends of the lines to make one tree of them. The texts 60 above and below are too far away
    // for that.
    const Sheet sheet =
        SheetOf(Opened(Text(72, 660, "Words above the tree") + Text(200, 600, "sentence") +
                       "222 596 m 172 572 l S 226 596 m 276 572 l S " + Text(155, 562, "noun") +
                       Text(265, 562, "verb") + "275 558 m 245 532 l S 279 558 m 309 532 l S " +
                       Text(230, 522, "goes") + Text(300, 522, "home") + Text(72, 460, "Words below it")));
    EXPECT_EQ(WordsOf(sheet), u"Words above the tree Words below it");
    ASSERT_EQ(sheet.pictures.size(), 1u);
    EXPECT_TRUE(sheet.pictures[0].hasTexts);
}

TEST(DrawnBlocks, LettersAtTheCornersOfATriangleBelongToIt) {
    // The letters stand outside the triangle: "A" ends at 198, before the corner at 200, "B" is 3
    // above the top, and "C" begins 2 behind the last corner.
    const Sheet sheet = SheetOf(Opened(Text(72, 660, "Words above it") + "200 500 m 240 540 l 280 500 l 200 500 l S\n" +
                                       Text(192, 492, "A") + Text(237, 543, "B") + Text(282, 492, "C")));
    EXPECT_EQ(WordsOf(sheet), u"Words above it");
    EXPECT_EQ(sheet.pictures.size(), 1u);
}

// What stands in a drawing can still be found and read aloud.
TEST(DrawnBlocks, APictureSaysItsWords) {
    // The word is taken out of the text, or it would be there twice: once as letters and once in
    // the picture.
    const Sheet sheet = SheetOf(Opened("100 500 m 150 560 220 440 300 600 c S\n" + Text(180, 520, "peak")));
    ASSERT_EQ(sheet.pictures.size(), 1u);
    EXPECT_EQ(sheet.pictures[0].words, u"peak");
    EXPECT_TRUE(sheet.words.empty());
}

TEST(DrawnBlocks, PhotosTakeNoWordsOutOfTheTextBesideThem) {
    const auto photo = [](const std::string& place) {
        return "q " + place + " cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n";
    };
    // 40 letters from 72 end at 312, and the photo begins at 290. So the last 22 points lie on it,
    // and the line still has to stay whole.
    const std::string line = "The end of this line runs over a picture";
    const Sheet beside = SheetOf(Opened(photo("100 0 0 100 290 550") + Text(72, 600, line)));
    EXPECT_EQ(WordsOf(beside), std::u16string(line.begin(), line.end()));
    EXPECT_EQ(beside.pictures.size(), 1u);

    // Two of them touch, and a text stands in the corner between them.
    const Sheet between =
        SheetOf(Opened(photo("100 0 0 100 100 500") + photo("200 0 0 100 100 400") + Text(210, 550, "Between")));
    EXPECT_EQ(WordsOf(between), u"Between");
    EXPECT_EQ(between.pictures.size(), 2u);
}

TEST(DrawnBlocks, PicturesShowWordsUnlessTheseStayInTheirLines) {
    // Gives the bytes of the picture file, so that equal files mean equal pictures. The line that
    // runs over the photo stays text, and so must not be painted into its picture. On the dark
    // page it is the other way round.
    const auto shown = [](const std::string& content) {
        const OpenedPdf opened = Opened(content);
        const Sheet sheet = SheetOf(opened);
        std::string file;
        EXPECT_EQ(pdfWriteSheetPicture(opened.document, sheet, sheet.pictures.at(0).box, {}, &file), -1);
        return file;
    };
    const std::string photo = "q 100 0 0 100 290 550 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n";
    EXPECT_EQ(shown(photo + Text(72, 600, "The end of this line runs over a picture")), shown(photo));
    const std::string slide = "0 0 0.4 rg 0 0 500 700 re f 1 g\n";
    EXPECT_NE(shown(slide + Text(72, 600, "Words")), shown(slide)) << "a dark page, which is one picture";
}

// The boxes of a diagram keep their texts, each for itself, also where a straight line joins them.
TEST(DrawnBlocks, TheTextsOfADiagramCanBeChanged) {
    // A closed curve 100 wide and 60 high, from x, y. Curves reach three quarters of the way to
    // their handles: 30 + 0.75 * 40 = 60 above, and 0 below. So the first touches the line at 200
    // and the second at 300.
    const auto circle = [](int x, int y) {
        return "q 1 0 0 1 " + std::to_string(x) + ' ' + std::to_string(y) +
               " cm 0 30 m 0 70 100 70 100 30 c 100 -10 0 -10 0 30 c S Q\n";
    };
    std::string diagram = Text(72, 660, "above") + circle(100, 500) + "200 530 m 300 530 l S\n" + circle(300, 500) +
                          Text(130, 533, "open") + Text(130, 521, "door") + Text(330, 527, "way");
    std::vector<Sheet> sheets{SheetOf(Opened(diagram))};
    ASSERT_EQ(sheets[0].pictures.size(), 1u);
    EXPECT_EQ(sheets[0].pictures[0].words, u"open door way");
    EXPECT_EQ(WordsOf(sheets[0]), u"above");
    // A copy, since the sheets are given away in the next line.
    const Rect picture = sheets[0].pictures[0].box;
    const DocumentBlocks blocks = ArrangeSheets(std::move(sheets));
    ASSERT_EQ(blocks.drawnTexts.size(), 2u);
    // The lines at 533 and 521 stand in one shape and become one text, while "way" has a shape and
    // a text of its own.
    EXPECT_EQ(blocks.drawnTexts[0].paragraphs.at(0).pieces.at(0).text, u"open door");
    EXPECT_EQ(blocks.drawnTexts[1].paragraphs.at(0).pieces.at(0).text, u"way");
    const Rect& way = blocks.drawnTexts[1].box;
    // Boxes of drawn texts count from the corner of their picture. Three letters from 330 are 18
    // wide, so the middle of the word is at 339 on the page.
    EXPECT_NEAR(picture.x0 + (way.x0 + way.x1) / 2, 330 + 9, 0.5);

    // The numbers of a chart say nothing without it.
    std::string chart = "100 400 m 150 560 220 440 300 600 c S\n";
    // Eight numbers above each other, from 410 to 550 in steps of 20, like those of an axis.
    for (int i = 0; i < 8; ++i) chart += Text(110, 410 + 20 * i, std::to_string(10 * i));
    EXPECT_FALSE(SheetOf(Opened(chart)).pictures.at(0).hasTexts);

    // A shape hides what was drawn before, and only its picture shows that.
    const std::string covered = Text(128, 533, "door") + "1 g " + Polygon(110, 515, 60, 30) + "f 0 g\n";
    EXPECT_FALSE(SheetOf(Opened(covered + diagram)).pictures.at(0).hasTexts);

    // So do those of a ticket whose frame is an image, where its number has a dark ground. A banner stays behind its
    // title.
    const std::string card = "q 400 0 0 50 50 600 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n",
                      number = "200 624 m 200 642 l 203 645 l 290 645 l 290 624 l f 1 g\n" + Text(210, 630, "No 12828");
    // The texts stand on the image, from 50 to 450, and the number in white on a dark shape within
    // it. In the next case the image has a curve and a title of size 20, and becomes a ground
    // instead.
    const std::string ticket = card + Text(60, 630, "A night in Paris") + Text(60, 615, "12 March") + number;
    EXPECT_TRUE(SheetOf(Opened(ticket)).pictures.at(0).hasTexts);
    EXPECT_TRUE(SheetOf(Opened(card + "50 603 m 150 612 300 594 450 603 c S\n" + Text(60, 622, "A night in Paris", 20)))
                    .pictures.empty());

    // And so does a badge behind a programme, unlike a map behind as many names.
    std::string programme = "q 400 0 0 200 50 500 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n", names = programme;
    // Both have seven texts on the same image. Those of the programme all begin at 100, as lines
    // do. The names begin at 100, 130, 160 and 190 in turn, as on a map.
    for (int i = 0; i < 7; ++i) {
        programme += Text(100, 660 - 20 * i, "Round of the day " + std::to_string(i));
        names += Text(100 + 30 * (i % 4), 660 - 20 * i, "Lake of the north");
    }
    EXPECT_TRUE(SheetOf(Opened(programme)).pictures.empty());
    EXPECT_EQ(SheetOf(Opened(names)).pictures.size(), 1u);
}

// Within a card with a shadow, which is a picture. Joined in one text, the last line has no room. Amounts are written
// to the right side, also where all are as wide.
TEST(DrawnBlocks, AnAddressAtTheRightSideOfAPictureKeepsItsLines) {
    // The address is 96, 54 and 114 wide and begins at 204, 246 and 186, so that each line ends at
    // 300. The amounts both go from 280 to 304. So no side tells them apart, and still they have
    // to be aligned to the end.
    const std::string card = "50 500 m 50 697 l 53 700 l 347 700 l 350 697 l 350 500 l f 1 g\n" +
                             Text(60, 680, "Lime Tree School") + Text(204, 600, "Harbour Road 112") +
                             Text(246, 588, "BA1 1AA B") + Text(186, 576, "Phone 0117 496 0100") +
                             Text(280, 530, "7,00") + Text(280, 518, "3,80");
    const DocumentBlocks blocks = ArrangeSheets({SheetOf(Opened(card))});
    // The name of the school, the address, and the amounts. The order is from top to bottom.
    ASSERT_EQ(blocks.drawnTexts.size(), 3u);
    for (const ParagraphBlock& line : blocks.drawnTexts[2].paragraphs)
        EXPECT_EQ(line.align, ParagraphBlock::Align::End);
    const DrawnText& address = blocks.drawnTexts[1];
    ASSERT_EQ(address.paragraphs.size(), 3u);
    for (const ParagraphBlock& line : address.paragraphs) EXPECT_EQ(line.align, ParagraphBlock::Align::End);
    // The card begins at 50, and the box counts from there.
    EXPECT_NEAR(address.box.x1, 300 - 50, 1);
}

// As the boxes of an organisation chart do, where these have round corners.
TEST(DrawnBlocks, LinesThatMeetJoinTheShapesThatTheyReach) {
    // 80 wide and 30 high with corners of 4, so it is a curved path and no rectangle. The name
    // begins 10 from its left side.
    const auto box = [](int x, int y, const std::string& name) {
        return "q 1 0 0 1 " + std::to_string(x) + ' ' + std::to_string(y) +
               " cm 0 4 m 0 26 l 0 28 2 30 4 30 c 76 30 l 80 30 80 28 80 26 c 80 4 l 80 0 78 0 76 0 c 4 0 l "
               "0 0 0 2 0 4 c S Q\n" +
               Text(x + 10, y + 12, name);
    };
    // No line touches two boxes. One goes down from "Ann" to 480, where it meets the middle of a
    // level line, and from the ends of that, at 140 and 360, two go down to the tops of the others
    // at 460. The boxes are joined through lines that meet lines.
    const std::string chart =
        box(210, 500, "Ann") + box(100, 430, "Ben") + box(320, 430, "Eve") +
        "250 500 m 250 480 l S 140 480 m 360 480 l S 140 480 m 140 460 l S 360 480 m 360 460 l S\n";
    const Sheet sheet = SheetOf(Opened(chart));
    ASSERT_EQ(sheet.pictures.size(), 1u);
    EXPECT_EQ(sheet.pictures[0].words, u"Ann Ben Eve");
    EXPECT_TRUE(sheet.pictures[0].hasTexts);
    // These words lie across the level line, from 200 to 308, and have to part the chart again.
    EXPECT_GT(SheetOf(Opened(chart + Text(200, 485, "words between them"))).pictures.size(), 1u);
}

// None of its boxes is joined with the others by an arrow that touches both.
TEST(DrawnBlocks, AFrameHoldsItsDrawingTogether) {
    // The second arrow goes from 260 to 290 between boxes that end at 250 and begin at 300, so it
    // misses both by 10. The frame from 72 to 432 is what makes one picture of them, and so the
    // picture is 360 wide.
    const std::string arrows = "150 540 m 170 530 l S 260 500 m 290 495 l S 380 480 m 410 470 l S\n";
    const std::string boxes = "0.6 0.8 1 rg 170 480 80 50 re f 300 480 70 40 re f 0 g\n";
    const OpenedPdf opened = Opened("72 440 360 120 re S\n" + boxes + arrows + Text(90, 540, "Input") +
                                    Text(180, 500, "Filter") + Text(310, 495, "Mixer") + Text(380, 450, "Output") +
                                    Text(72, 400, "The text goes on below the drawing."));
    const Sheet sheet = SheetOf(opened);
    ASSERT_EQ(sheet.pictures.size(), 1u);
    EXPECT_NEAR(sheet.pictures[0].box.Width(), 360, 2);
    EXPECT_TRUE(sheet.pictures[0].hasTexts);
    EXPECT_EQ(WordsOf(sheet), u"The text goes on below the drawing.");
}

// A paper with a drawing on it, unlike the drawing above.
TEST(DrawnBlocks, ATableBelowADiagramInTheSameFrameStaysText) {
    // The frame is 320 high and is the paper itself. The steps in it are 20 high. The limit of 30
    // for the picture below says that it has the steps and not the frame.
    std::string content =
        "72 300 360 320 re S 150 580 m 200 580 l S 200 580 m 200 560 l S 200 560 m 300 560 l S 300 560 m 300 580 l S "
        "300 580 m 400 580 l S\n";
    std::u16string words;
    for (int i = 0; i < 8; ++i) {
        content += Text(100, 500 - 20 * i, "loss") + Text(250, 500 - 20 * i, "3R" + std::to_string(i));
        // The digit is made from i, which works only up to 9.
        words += (i ? u" loss 3R" : u"loss 3R") + std::u16string(1, static_cast<char16_t>(u'0' + i));
    }
    const Sheet sheet = SheetOf(Opened(content + Text(220, 565, "R1")));
    // Looks at the end alone, so the label "R1" may be in the text or in the picture. The rows
    // have to be there in full and in their order.
    EXPECT_TRUE(WordsOf(sheet).ends_with(words));
    ASSERT_EQ(sheet.pictures.size(), 1u);
    EXPECT_LT(sheet.pictures[0].box.Height(), 30);
}

// So do the numbers of tickets and of steps, which have a shape each. Those of an axis have none.
TEST(DrawnBlocks, NumbersInShapesOfTheirOwnAreNoAxis) {
    for (const bool haveShapes : {true, false}) {
        // The card itself has curved sides, so it is a picture in both rounds, with the same words
        // and numbers. Only the shapes around the numbers differ.
        std::string card = "60 400 m 60 560 l 440 560 l 460 540 460 420 440 400 c s " + Text(100, 530, "Loyalty Card") +
                           Text(100, 500, "The tenth coffee is free");
        // Five numbers from 260 to 420, which are 1 to 5. A shape goes from -9 to 15 around a
        // digit that is 6 wide, so its middle is that of the digit, at 3.
        for (int x = 260; x <= 420; x += 40) {
            if (haveShapes)
                card += "q 1 0 0 1 " + std::to_string(x) + " 430 cm -9 3 m -9 15 15 15 15 3 c 15 -9 -9 -9 -9 3 c S Q\n";
            card += Text(x, 430, std::to_string((x - 220) / 40));
        }
        const Sheet sheet = SheetOf(Opened(card));
        ASSERT_EQ(sheet.pictures.size(), 1u);
        EXPECT_EQ(sheet.pictures[0].hasTexts, haveShapes);
    }
}

// What was recognised on a picture can't be seen on it, but is more than its labels.
TEST(DrawnBlocks, WhatWasRecognisedOnAPictureComesBelowIt) {
    const auto image = [](const std::string& place) {
        return "q " + place + " cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n";
    };
    // Mode 3 paints no letters, as programs for scans write what they recognised. The six lines
    // from 480 to 410 lie within the image, which goes from 80 to 380 and from 350 to 500. The
    // mode outlasts ET, so it has to be set back to 0 for the text below.
    std::string recognised = "3 Tr ";
    for (int i = 0; i < 6; ++i) recognised += Text(100, 480 - 14 * i, "The harbour was frozen until March");
    recognised += "0 Tr ";
    const std::string above = Text(72, 600, "From the newspaper:"), below = Text(72, 300, "Nobody can read that.");
    const OpenedPdf clipping = Opened(above + image("300 0 0 150 80 350") + recognised + below);
    std::vector<Sheet> sheets{SheetOf(clipping)};
    ASSERT_EQ(sheets[0].pictures.size(), 1u);
    EXPECT_TRUE(sheets[0].pictures[0].hasTextsBelow && sheets[0].grounds.empty());
    const DocumentBlocks blocks = ArrangeSheets(std::move(sheets));
    EXPECT_TRUE(blocks.flawedPages.empty() && blocks.drawnTexts.empty());
    const std::vector<DocumentBlock>& own = blocks.sections.at(0).blocks;
    // The text above, the picture, what was recognised, and the text below. The three checks after
    // it depend on that order.
    ASSERT_GT(own.size(), 3u);
    EXPECT_TRUE(std::holds_alternative<PictureBlock>(own[1]));
    EXPECT_TRUE(std::get<ParagraphBlock>(own[2]).pieces.at(0).text.starts_with(u"The harbour was frozen"));
    EXPECT_EQ(std::get<ParagraphBlock>(own.back()).pieces.at(0).text, u"Nobody can read that.");

    // A scan may be in strips.
    std::string strips;
    // The strips are 170 high and begin at 10, 180, 350 and 520, so they meet without a gap and
    // leave 10 free around them.
    for (int i = 0; i < 4; ++i) strips += image("480 0 0 170 10 " + std::to_string(10 + 170 * i));
    EXPECT_EQ(SheetOf(Opened(strips + recognised)).look, Sheet::Look::Scan);

    // Or lie over its words.
    const std::string upper = "q 500 0 0 350 0 350 cm /Scan Do Q ", lower = "q 500 0 0 350 0 0 cm /Scan Do Q ";
    EXPECT_EQ(SheetOf(Opened(above + upper + lower)).look, Sheet::Look::Scan);
    EXPECT_EQ(SheetOf(Opened(upper + above + lower)).look, Sheet::Look::Text) << "typed on it";
    // /Marker multiplies colours, so dark words show through the image that is painted over them.
    // It is set outside the q of each half, and so holds for both.
    EXPECT_EQ(SheetOf(Opened(above + "/Marker gs " + upper + lower)).look, Sheet::Look::Text)
        << "paper that lets them through";
    // Mode 7 makes a clip of the letters, so the image shows only in their shapes and covers
    // nothing.
    EXPECT_NE(SheetOf(Opened("7 Tr " + above + upper + lower)).look, Sheet::Look::Scan) << "painted through them";
    // The clip is the page without a box from 60 to 440 and 60 to 640, where the words stand.
    EXPECT_EQ(SheetOf(Opened(above + "0 0 500 700 re 60 60 380 580 re W* n " + upper + lower)).look, Sheet::Look::Text)
        << "a photo around them";
    const Sheet leftover = SheetOf(Opened(above + "q 400 0 0 300 60 350 cm /Scan Do Q " + Text(72, 300, "Harbour")));
    EXPECT_TRUE(leftover.pictures.empty()) << "a photo hides them";

    // Design tools draw their letters, and lay such a text over them.
    std::string drawn;
    // Six filled curves, each on the height of one recognised line. Without them the same words
    // are a plain text, as the next check has it.
    for (int i = 0; i < 6; ++i) drawn += "100 " + std::to_string(480 - 14 * i) + " m 140 500 200 500 300 480 c f\n";
    EXPECT_EQ(SheetOf(Opened(drawn + recognised)).look, Sheet::Look::Scan);
    EXPECT_EQ(SheetOf(Opened(recognised)).look, Sheet::Look::Text) << "it would be an empty picture";
    const std::string frame = "70 340 m 400 300 500 400 400 510 c 200 540 70 500 70 340 c S\n";
    EXPECT_EQ(SheetOf(Opened(above + image("300 0 0 150 80 350") + recognised + frame)).look, Sheet::Look::Text)
        << "a clipping in a frame";
}

// Their bars are straight lines, as those between narrow columns are. Thick ones are areas, as cells are.
TEST(DrawnBlocks, ABarcodeIsAPicture) {
    // Every third bar has the width `thick`, beginning with the first. `frame` is any content in
    // front of the bars, and the last case uses it for a colour. Cells of 7 in steps of 7 touch
    // each other, and in steps of 14 they have gaps as wide as themselves, and neither is a code.
    const struct {
        const char* what;
        double thin, thick, step;
        int longest;  // of the bars; every sixth one
        size_t pictures;
        std::u16string words;
        std::string frame = {};
    } cases[] = {{"thin bars", 1, 2, 4, 40, 1, u"Seat 11 77120"},
                 {"with a frame", 1, 2, 4, 40, 1, u"Seat 11 77120", "90 495 120 50 re S\n"},
                 {"thick ones among them", 2, 4, 6, 40, 1, u"Seat 11 77120"},
                 {"longer ones, with digits between", 1, 2, 4, 48, 1, u"Seat 11"},
                 {"lines of columns", 0.5, 0.5, 4, 40, 0, u"Seat 11 77120"},
                 {"cells", 7, 7, 7, 40, 0, u"Seat 11 77120"},
                 {"every other column", 7, 7, 14, 40, 0, u"Seat 11 77120"},
                 {"cells among lines", 0.5, 7, 8, 40, 0, u"Seat 11 77120"},
                 {"coloured shifts", 4, 6, 8, 40, 0, u"Seat 11 77120", ".3 .6 .3 rg\n"}};
    for (const auto& c : cases) {
        std::string content = Text(72, 600, "Seat 11") + c.frame;
        for (int i = 0; i < 24; ++i) {
            const int height = i % 6 ? 40 : c.longest;
            // The tops are all at 540, so a longer bar reaches further down: 540 - 48 = 492. The
            // digits stand at 490, so they are between such bars and go into the picture, while
            // bars of 40 end at 500 above them.
            content += std::to_string(100 + c.step * i) + ' ' + std::to_string(540 - height) + ' ' +
                       std::to_string(i % 3 ? c.thin : c.thick) + ' ' + std::to_string(height) + " re f\n";
        }
        const Sheet sheet = SheetOf(Opened(content + Text(110, 490, "77120")));
        EXPECT_EQ(sheet.pictures.size(), c.pictures) << c.what;
        // Both ways: a code leaves no bar behind as a line or an area, and where there is no
        // picture the bars must still be there.
        EXPECT_EQ(sheet.rules.empty() && sheet.areas.empty(), c.pictures > 0) << c.what;
        EXPECT_EQ(WordsOf(sheet), c.words) << c.what;
        // The frame is 120 wide, and a wider picture has it within. Cases without a picture or a
        // frame pass at once, before the index is used.
        EXPECT_TRUE(c.pictures == 0 || c.frame.empty() || sheet.pictures.at(0).box.Width() > 120) << c.what;
        // The ticket goes from 60 to 260 and from 470 to 620, so "Seat 11" and the code are both
        // in its frame, and only the code may become a picture.
        const std::u16string ticket = WordsOf(SheetOf(Opened("60 470 200 150 re S\n" + content)));
        EXPECT_TRUE(ticket.starts_with(u"Seat 11")) << c.what << " on a ticket with a frame";
    }
}

// As papers in two columns have it: the text goes on from page to page, and the figure keeps its place on the paper.
TEST(DrawnBlocks, AFigureOverTwoColumnsPartsNoText) {
    std::string text;
    // Paragraphs of eight lines, the same in both columns, from 640 down to 364. At size 8 a
    // letter is 4.8 wide, so the longest line of the left column ends at 204 and the right one
    // begins at 260.
    for (int i = 0; i < 24; ++i) {
        const char* const line = i % 8 == 0   ? "A paragraph has several lines"
                                 : i % 8 == 7 ? "and ends."
                                              : "of words that go on as they do";
        text += Text(60, 640 - 12 * i, line, 8) + Text(260, 640 - 12 * i, line, 8);
    }
    const OpenedPdf opened = Opened(text + "q 350 0 0 200 60 130 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n");
    // The second page has the text alone. One section for both says that the figure broke the text
    // nowhere.
    const DocumentBlocks blocks = ArrangeSheets({SheetOf(opened), SheetOf(Opened(text))});
    ASSERT_EQ(blocks.sections.size(), 1u);
    EXPECT_EQ(blocks.sections[0].columns, 2);
    const auto isFigure = [](const DocumentBlock& block) {
        const auto* picture = std::get_if<PictureBlock>(&block);
        // 60 is its place on the page, and the figure goes on to 410, over both columns.
        return picture && picture->isAcross && std::abs(picture->start - 60) < 1;
    };
    EXPECT_EQ(std::ranges::count_if(blocks.sections[0].blocks, isFigure), 1);
}

// It overlaps the title's line by its height, but stands under its words.
TEST(DrawnBlocks, ASmallLineCloseBelowATitleIsNoIndex) {
    // At size 20 the title goes from 100 to 280, and the small line from 150 to 228 stands below
    // the middle of it, only 12 lower. Read as an index it would be a second piece of the title.
    // Its brackets are balanced, so the PDF string can have them as they are.
    const OpenedPdf opened = Opened(Text(100, 600, "Field Reference", 20) + Text(150, 588, "(Version 3.6)"));
    const DocumentBlocks blocks = ArrangeSheets({SheetOf(opened)});
    const auto& title = std::get<ParagraphBlock>(blocks.sections.at(0).blocks.at(0));
    ASSERT_EQ(title.pieces.size(), 1u);
    EXPECT_EQ(title.pieces[0].text, u"Field Reference");
}

TEST(DrawnBlocks, TextsStayOnAPictureThatGivesWay) {
    const auto circle = [](int x, int y) {
        return "q 1 0 0 1 " + std::to_string(x) + ' ' + std::to_string(y) +
               " cm 0 30 m 0 70 100 70 100 30 c 100 -10 0 -10 0 30 c S Q\n";
    };
    // The circles are near the four corners, from 100 to 400 and from 20 to 680, and lines join
    // them, so the picture is about 660 high on a page of 700. Such a picture leaves too little
    // room and gives way.
    const std::string diagram = circle(100, 20) + circle(300, 20) + circle(100, 620) + circle(300, 620) +
                                "200 50 m 300 50 l 200 650 m 300 650 l 150 60 m 150 640 l S\n" + Text(130, 47, "door") +
                                Text(330, 47, "way") + Text(130, 647, "gate") + Text(330, 647, "street");
    std::vector<Sheet> sheets{SheetOf(Opened(diagram))};
    ASSERT_EQ(sheets[0].pictures.size(), 1u);
    const double height = sheets[0].pictures[0].box.Height();
    DocumentBlocks blocks = ArrangeSheets(std::move(sheets));
    // Makes the picture smaller. Its texts are kept apart from it, with places of their own, so
    // these have to shrink by the same factor, or the words would slide off their shapes.
    AdaptToWordProcessors(blocks);
    const auto& picture = std::get<PictureBlock>(blocks.sections.at(0).blocks.at(0));
    const double scale = picture.height / height;
    EXPECT_LT(scale, 0.99);
    ASSERT_EQ(blocks.drawnTexts.size(), 4u);
    EXPECT_NEAR(blocks.drawnTexts[0].box.y0, scale * 635, 1);
}

// It stays in the picture below them.
TEST(DrawnBlocks, ALabelThatRunsAslantLeavesTheOthersTheirTexts) {
    const std::string circle = "100 530 m 100 570 200 570 200 530 c 200 490 100 490 100 530 c S\n";
    // Writes the place of the circle with what is drawn there, and gives the bytes. The box counts
    // from the top: 130 to 210 there is 570 down to 490 in the content, around a shape from 500 to
    // 560.
    const auto ground = [&](const std::string& texts) {
        const OpenedPdf opened = Opened(circle + texts);
        const Sheet sheet = SheetOf(opened);
        EXPECT_TRUE(sheet.pictures.size() == 1 && sheet.pictures[0].hasTexts == (texts.size() > 0));
        std::string file;
        EXPECT_EQ(pdfWriteSheetGround(opened.document, sheet, {{100, 130, 200, 210}}, {}, &file), -1);
        return file;
    };
    const std::string level = Text(130, 527, "way"), empty = ground("");
    // A level word is given as text, so the picture must look as if it had never been there. The
    // labels of the loop below run aslant or upright, and have to be painted into the picture.
    EXPECT_EQ(ground(level), empty);
    for (const char* matrix : {"0.8 0.6 -0.6 0.8 150 540", "0 1 -1 0 190 515"}) {
        const std::string label = "BT /F 8 Tf " + std::string(matrix) + " Tm (back) Tj ET\n";
        EXPECT_NE(ground(level + label), empty) << matrix;
    }
    // Mode 7 makes a clip of the word, and the blue that is painted through it gives its letters.
    // They are text like any other, so the picture has to leave that blue out.
    const std::string photo = "BT /F 8 Tf 7 Tr 130 527 Td (way) Tj ET 0 0 1 rg 120 520 60 20 re f\n";
    EXPECT_EQ(ground("q " + photo + "Q\n"), empty) << "is painted through its letters";
}

// What of its words is light and has no ground of its own stands on that of the slide.
TEST(DrawnBlocks, ASlideIsDarkWhateverShapeItsGroundHas) {
    // The curve goes from -200 to 700, and up to 350 + 0.75 * 750 = 912, so no edge of it is on
    // the slide. The card is made of curves too, but their handles lie on its sides: it is a
    // rectangle from 40 to 460 and from 320 to 680. The crop makes a slide of 500 by 400.
    const std::string ground = "0 0 .4 rg -200 350 m -200 1100 700 1100 700 350 c 700 -400 -200 -400 -200 350 c f ",
                      card = "1 g 40 320 m 200 320 400 320 460 320 c 460 500 460 500 460 680 c 40 680 l f ",
                      text = Text(72, 600, "Harbour"), slide = "/CropBox[0 300 500 700]";
    std::string minutes;
    // 18 lines from 670 down to 330. That many make it a text to go on with, whatever its ground
    // is.
    for (int y = 670; y > 310; y -= 20) minutes += Text(30, y, "The club met at six and ate cake with tea");
    const struct {
        const char* what;
        // The white words have a red ground of their own in the third case, so they don't need the
        // dark one. /Rotate makes the page wider than high, and the matrix in front of its text
        // turns the words the same way, to 100, 72. The last case has the ground and the words of
        // the first, on a page that is higher than wide.
        std::string content;
        bool isDark;
        std::string entries;
    } cases[] = {
        {"an ellipse beyond its edges", ground + "1 g\n" + text, true, slide},
        {"a paper on it", ground + card + "0 g\n" + text, false, slide},
        {"words on grounds of their own", ground + card + "1 0 0 rg 60 590 90 30 re f 1 g\n" + text, false, slide},
        {"minutes, which people go on writing in", ground + "1 g\n" + minutes, false, slide},
        {"a gradient on one that is turned", "/Pattern cs /Pale scn 0 0 500 700 re f 0 g 0 1 -1 0 700 0 cm\n" + text,
         true, "/Rotate 90"},
        {"a page that is no slide", ground + "1 g\n" + text, false, ""}};
    for (const auto& [what, content, isDark, entries] : cases) {
        const Sheet sheet = SheetOf(Opened(content, entries));
        EXPECT_EQ(sheet.look, isDark ? Sheet::Look::Tangled : Sheet::Look::Text) << what;
    }
}

TEST(DrawnBlocks, SeveralSlidesOnAPageStayWhereTheyAre) {
    // The boxes are 160 wide and 150 apart, and hold lines from 90 above their lower side
    // downwards, 15 apart. `more` comes first, so a "3 Tr " in it makes the texts of the whole
    // page invisible. `inside` is drawn once in each box and counts from its corner.
    const auto page = [](int slides, int height, const std::string& more = {}, const std::string& inside = {},
                         int lines = 5) {
        std::string content = more;
        for (int i = 0; i < slides; ++i) {
            const int y = 560 - 150 * i;
            content += "60 " + std::to_string(y) + " 160 " + std::to_string(height) + " re S\n";
            for (int line = 0; line < lines; ++line) content += Text(72, y + 90 - 15 * line, "Lamps of the");
            content += "q 1 0 0 1 60 " + std::to_string(y) + " cm " + inside + " Q\n";
        }
        return SheetOf(Opened(content)).look;
    };
    // 160 by 120 is four to three, as slides are. With a height of 110 the same three boxes with
    // the same words are no slides.
    EXPECT_EQ(page(3, 120), Sheet::Look::Tangled);
    EXPECT_EQ(page(2, 120), Sheet::Look::Text) << "two drawings, say";
    EXPECT_EQ(page(3, 110), Sheet::Look::Text) << "cards";
    EXPECT_EQ(page(3, 120, {}, {}, 2), Sheet::Look::Text) << "cards with names";
    EXPECT_EQ(page(3, 120, Text(240, 600, "a b c d e f g") + Text(240, 580, "a b c d e f g")), Sheet::Look::Text)
        << "beside a text";
    // One line across at 50 leaves a title above it. With the upright one in the middle there are
    // four cells.
    const std::string level = "0 50 m 160 50 l S ", upright = "80 0 m 80 120 l S";
    EXPECT_EQ(page(3, 120, {}, level), Sheet::Look::Tangled) << "below a title";
    EXPECT_EQ(page(3, 120, {}, level + upright), Sheet::Look::Text) << "tables";
    EXPECT_EQ(page(3, 120, "3 Tr "), Sheet::Look::Text) << "photos with recognised words";
    // One box on the left and one that is moved by 180 beside it. Its line is in `more`, within a
    // q and Q of its own, or the boxes after it would move too.
    EXPECT_EQ(page(1, 120, "q 1 0 0 1 180 0 cm 60 560 160 120 re S " + Text(72, 650, "Lamps") + "Q\n", {}, 10),
              Sheet::Look::Tangled)
        << "the last page";
    std::string numbers;
    // Ten numbers in a row and eleven rows, 5 apart in size 4, in each box.
    for (int i = 0; i < 110; ++i) numbers += Text(8 + 15 * (i % 10), 4 + 5 * (i / 10), "17", 4);
    EXPECT_EQ(page(3, 120, {}, numbers), Sheet::Look::Text) << "the months of a year";
}

TEST(DrawnBlocks, TheTextsOfADarkPageStandOnItsPicture) {
    const std::string dark = "0 0 .4 rg 0 0 500 700 re f 1 g\n";
    // Gives the file of the dark picture. onIt gets the texts that stand on it, with a bar after
    // each paragraph and "(red) " in front of one with a red mark. behind gets the words that come
    // after the picture. onIt is added to and not emptied first, so each case needs a new one. The
    // file is written before the sheet is given away.
    const auto ground = [&](const std::string& texts, std::u16string& onIt, std::u16string& behind) {
        const OpenedPdf opened = Opened(dark + texts);
        Sheet sheet = SheetOf(opened);
        EXPECT_EQ(sheet.look, Sheet::Look::Tangled);
        behind = WordsOf(sheet);
        std::string file;
        EXPECT_EQ(pdfWriteSheetGround(opened.document, sheet, {sheet.pictures.at(0).box}, {}, &file), -1);
        for (const DrawnText& text : ArrangeSheets({std::move(sheet)}).drawnTexts) {
            for (const ParagraphBlock& paragraph : text.paragraphs) {
                if (paragraph.markColor == 0xFF) onIt += u"(red) ";
                for (const BlockPiece& piece : paragraph.pieces) onIt += piece.text;
                onIt += u'|';
            }
        }
        return file;
    };
    const std::string aslant = "BT /F 20 Tf .98 .17 -.17 .98 72 400 Tm (Specials) Tj ET\n";
    // The second word is 2 to the right of the first and 1 above it, so neither can be read and
    // both go behind.
    const std::string over = Text(72, 300, "Winter") + Text(74, 301, "Summer");
    // Three curves that are 200 wide and begin at 0, 150 and 300, so that together they are as
    // wide as the page.
    const std::string veils =
        "q /Veil gs 1 0 0 rg 0 0 m 0 900 200 900 200 0 c f 150 0 m 150 900 350 900 350 0 c f "
        "300 0 m 300 900 500 900 500 0 c f Q\n";
    const std::string photo = "q 90 0 0 20 60 290 cm BI /W 1 /H 1 /BPC 8 /CS /G ID x EI Q\n";
    // The text that is given for this letter is U+FFFD, the sign for an unknown one, so there is
    // nothing to type in its place.
    const std::string unknown = "/Span <</ActualText <FEFFFFFD>>> BDC\n" + Text(300, 600, "x") + "EMC\n";
    // `texts` have to come out as onIt and leave no trace in the picture. `drawn` has to change
    // the picture, even where its words are also kept behind. An example of a word painted over:
    // "Winter tea" goes from 72 to 132 and the black box from 60 to 108, which is just behind
    // "Winter". The line is not cut in two, and all of it goes behind. Where the box covers a
    // whole line, as at 588, that line is gone.
    const struct {
        const char* what;
        std::string texts, drawn;
        std::u16string onIt, behind;
    } cases[] = {
        {"each in its place", Text(72, 600, "Soup") + Text(300, 600, "6,50"), "", u"Soup|6,50|", u""},
        {"dishes that are nearly as long as each other keep their prices",
         Text(72, 600, "Tea with mint") + Text(72, 588, "Black coffee") + Text(300, 600, "6,50") +
             Text(300, 588, "13,50"),
         "", u"Tea with mint|Black coffee|6,50|13,50|", u""},
        {"entries of a legend stay apart",
         Text(72, 600, "Quiet garden") + Text(72, 588, "Climbing way") + Text(72, 576, "Apple stands"), "",
         u"Quiet garden|Climbing way|Apple stands|", u""},
        {"so do dishes that end with their prices",
         Text(72, 600, "Soup of leek 6,-") + Text(72, 588, "Stew of lamb 7,-"), "",
         u"Soup of leek 6,-|Stew of lamb 7,-|", u""},
        {"a number begins a line of its own",
         Text(72, 600, "1. Trout with almonds") + Text(72, 588, "2. Beans with bacon"), "",
         u"1. Trout with almonds|2. Beans with bacon|", u""},
        {"the lines of a program stay apart", Text(72, 600, "Open(door);") + Text(72, 588, "Sit(chair);"), "",
         u"Open(door);|Sit(chair);|", u""},
        {"a text in the font of a program runs on", Text(72, 600, "Trout with") + Text(72, 588, "white beans"), "",
         u"Trout with white beans|", u""},
        {"a ball that is text keeps its colour",
         "1 0 0 rg\n" + Text(60, 600, "\\267") + "1 g\n" + Text(72, 600, "Tea with mint"), "", u"(red) Tea with mint|",
         u""},
        {"a ball in front of an item stays drawn", Text(72, 600, "Tea with mint"),
         "q 1 0 0 1 60 602 cm 0 0 m 0 4 4 4 4 0 c f Q\n", u"Tea with mint|", u""},
        {"what runs aslant stays drawn", Text(72, 600, "Tea with mint"), aslant, u"Tea with mint|", u""},
        {"what only its font can show stays drawn", Text(72, 600, "Tea with mint"), unknown, u"Tea with mint|", u""},
        {"veils as large as the page stay drawn", Text(72, 600, "Tea with mint"), veils, u"Tea with mint|", u""},
        {"words over each other come behind, and no others", Text(72, 600, "Tea"), over, u"Tea|", u"Winter Summer"},
        {"a line that was painted over is gone, and those around it stay", Text(72, 600, "Tea") + Text(72, 576, "Milk"),
         Text(72, 588, "Winter") + "0 g 60 586 90 10 re f\n", u"Tea|Milk|", u""},
        {"a word that was painted over stays so, with its text", Text(72, 600, "Tea"),
         Text(72, 300, "Winter tea") + "0 g 60 298 48 10 re f\n", u"Tea|", u"Winter tea"},
        {"a word below a photo is gone", Text(72, 600, "Tea"), Text(72, 300, "Winter") + photo, u"Tea|", u""},
        {"the text of a scan isn't", Text(72, 600, "Tea"), Text(72, 300, "A B C D E F G H I J K", 5) + photo, u"Tea|",
         u"A B C D E F G H I J K"},
        {"a line through a word doesn't hide it", Text(72, 600, "Tea"), "1 0 0 rg 70 601.9 20 1.2 re f\n", u"Tea|",
         u""},
        {"a marker hides nothing", Text(72, 600, "Tea with mint"), "q 1 1 0 rg /Marker gs /Group Do Q\n",
         u"Tea with mint|", u""},
    };
    for (const auto& c : cases) {
        std::u16string onIt, behind, ignored;
        const std::string file = ground(c.texts + c.drawn, onIt, behind);
        EXPECT_EQ(onIt, c.onIt) << c.what;
        EXPECT_EQ(behind, c.behind) << c.what;
        // Other words in another place have to give the same file, so nothing of the case's texts
        // is painted in it. The next check compares with a page without words: only what is in
        // `drawn` may make a difference.
        EXPECT_TRUE(file == ground(Text(72, 650, "Coffee with milk") + c.drawn, ignored, ignored)) << c.what;
        EXPECT_EQ(file == ground("", ignored, ignored), c.drawn.empty()) << c.what;
    }
    // The distance is 18 or 60, and the box of the upper text ends where that of the lower one
    // begins. So each can get longer without lying over the next.
    for (const int below : {18, 60}) {
        const std::string texts = Text(72, 600, "More can be written") + Text(72, 600 - below, "until here");
        const DocumentBlocks blocks = ArrangeSheets({SheetOf(Opened(dark + texts))});
        ASSERT_EQ(blocks.drawnTexts.size(), 2u);
        EXPECT_NEAR(blocks.drawnTexts[0].box.y1, blocks.drawnTexts[1].box.y0, 2) << below;
    }

    // They stay so when one gets longer.
    const DocumentBlocks centered = ArrangeSheets({SheetOf(
        Opened(dark + Text(70, 600, "Saturday evening") + Text(94, 588, "At seven") + Text(91, 576, "Town Hall")))});
    ASSERT_EQ(centered.drawnTexts.size(), 1u);
    for (const ParagraphBlock& line : centered.drawnTexts[0].paragraphs)
        EXPECT_TRUE(line.align == ParagraphBlock::Align::Center && line.start == 0);

    // Lines that are close to each other don't come lower than their prices.
    const DocumentBlocks tight = ArrangeSheets({SheetOf(
        Opened(dark + Text(72, 600, "Quiet garden") + Text(72, 591, "Climbing way") + Text(72, 582, "Apples")))});
    ASSERT_EQ(tight.drawnTexts.size(), 1u);
    ASSERT_EQ(tight.drawnTexts[0].paragraphs.size(), 3u);
    EXPECT_TRUE(tight.drawnTexts[0].paragraphs[2].isPitchExact);
    EXPECT_NEAR(tight.drawnTexts[0].paragraphs[2].pitch, 9, 0.5);

    // Programs measure letters roughly, and prices get more digits.
    const std::string line(100, 'x'), price = "6,50";
    const DocumentBlocks blocks = ArrangeSheets(
        {SheetOf(Opened(dark + Text(72, 600, line, 5) + Text(377, 600, price, 5) + Text(300, 500, price)))});
    ASSERT_EQ(blocks.drawnTexts.size(), 3u);
    const DrawnText& text = blocks.drawnTexts[0];
    EXPECT_LT(300 * text.paragraphs.at(0).pieces.at(0).look.stretch, 0.97 * text.box.Width());
    EXPECT_GT(blocks.drawnTexts[2].box.Width(), 60);

    // A dish has the room up to its price, and a text in a panel none beyond that.
    const auto widthOfFirst = [&](const std::string& beside) {
        return ArrangeSheets({SheetOf(Opened(dark + Text(72, 600, "Soup of leek") + Text(350, 600, beside) +
                                             Text(72, 500, "Tea")))})
            .drawnTexts.at(0)
            .box.Width();
    };
    EXPECT_GT(widthOfFirst("6,50"), 270);
    EXPECT_LT(widthOfFirst("Stew"), 150);
}

// No paper is as long as some pages of the web.
TEST(DrawnBlocks, WhatStandsBelowTheLongestPaperComesBehindADarkPage) {
    // A unit is 3 points here, so the page is 600 by 2100 points. "Mill" is 300 below the top and
    // has its place on the picture. "Bridge" is 1800 below, which is 25 inches, and goes behind.
    const Sheet sheet =
        SheetOf(Opened("0 0 .4 rg 0 0 500 700 re f 1 g\n" + Text(40, 600, "Mill") + Text(40, 100, "Bridge"),
                       "/CropBox[0 0 200 700]/UserUnit 3"));
    ASSERT_EQ(sheet.drawnWords.size(), 1u);
    EXPECT_EQ(WordsOf(sheet), u"Bridge");
}

// Its numbers, the titles of its axes and its legend; not the text below.
TEST(DrawnBlocks, AChartWithoutAFrameKeepsWhatStandsAroundIt) {
    const std::string text = "A text of the page that says what all of this is about";
    const std::u16string words(text.begin(), text.end());
    for (const std::string plot : {"100 400 m 150 560 220 440 300 600 c S\n", "0 0 1 rg 120 400 20 90 re f 0 g\n"}) {
        // The short line at 370 belongs to the legend: "ships" stands behind it at 174. It is 30
        // below the drawing itself, and the text of the page goes on only 17 below that word. So
        // distance alone doesn't part the two.
        std::string chart = plot + "150 370 m 170 370 l S\n";
        for (int i = 0; i < 5; ++i) {
            const std::string y = std::to_string(400 + 50 * i);
            // A line of the grid for each number on the left, and the numbers below are as far
            // apart as these lines are, 50.
            chart += "100 " + y + " m 300 " + y + " l S\n" + Text(84, 397 + 50 * i, std::to_string(10 + i), 7) +
                     Text(96 + 50 * i, 388, std::to_string(1 + i), 7);
        }
        chart += Text(182, 378, "years", 7) + Text(174, 367, "ships", 7);
        const Sheet sheet = SheetOf(Opened(chart + Text(72, 350, text) + Text(72, 338, text)));
        ASSERT_EQ(sheet.pictures.size(), 1u) << plot;
        // The text twice and nothing else: a number or a name of the chart that was left behind
        // would be in between.
        EXPECT_EQ(WordsOf(sheet), words + u" " + words) << plot;
        EXPECT_FALSE(sheet.pictures[0].hasTexts) << plot;
    }
}

TEST(DrawnBlocks, TheEntriesOfALegendStayBesideTheirColours) {
    // The disc goes from 60 to 220 and the entries begin at 312, so it is a picture at the side of
    // them.
    std::string page =
        Text(60, 650, "Members by town") + "0 0 1 rg 60 500 m 60 620 220 620 220 500 c 220 380 60 380 60 500 c f\n";
    int y = 540;
    for (const char* entry : {"upper town", "harbours", "mill area", "orchards"}) {
        page += "1 0 0 rg 300 " + std::to_string(y) + " 7 7 re f 0 g\n" + Text(312, y, entry);
        y -= 14;
    }
    const std::vector<ParagraphBlock> texts = TextsOf(page);
    ASSERT_EQ(texts.size(), 5u);
    // Measured from the text, which begins at 60 with the heading: 312 - 60 = 252. At the side of
    // the page they would have lost their colours.
    for (size_t i = 1; i < texts.size(); ++i) EXPECT_NEAR(texts[i].start, 252, 1);
}

// Between two shapes, beside the last one, and in a box that the drawing reaches into
TEST(DrawnBlocks, WordsAroundTheShapesOfADiagramBelongToIt) {
    const std::string arrow = "160 520 m 190 520 l S 190 516 m 198 520 l 190 524 l f\n";
    // The circles go from 100 to 160 and from 250 to 310. "middle" stands between the tip of the
    // arrow at 198 and the second one, and "side" begins 5 behind that. Neither has a shape around
    // it.
    const std::string circles =
        "q 1 0 0 1 100 500 cm 0 20 m 0 48 60 48 60 20 c 60 -8 0 -8 0 20 c S Q\n"
        "q 1 0 0 1 250 500 cm 0 20 m 0 48 60 48 60 20 c 60 -8 0 -8 0 20 c S Q\n";
    const Sheet sheet = SheetOf(Opened(circles + arrow + Text(206, 517, "middle") + Text(315, 517, "side") +
                                       Text(72, 400, "a text of its own that is much longer than labels")));
    ASSERT_EQ(sheet.pictures.size(), 1u);
    EXPECT_EQ(sheet.pictures[0].words, u"middle side");
    EXPECT_TRUE(sheet.pictures[0].hasTexts);
}

// As the files below the program that writes them
TEST(DrawnBlocks, TheEndsOfADiagramAreSomeOfIt) {
    const auto ellipse = [](int x, int y, int width, int height) {
        // Takes shares of the box, so 0.5, 1 is the middle of its upper side. The handles are at
        // the corners, and so the curve reaches only seven eighths of the height.
        const auto at = [&](double right, double up) {
            return std::to_string(x + width * right) + ' ' + std::to_string(y + height * up) + ' ';
        };
        return at(0, .5) + "m " + at(0, 1) + at(1, 1) + at(1, .5) + "c " + at(1, 0) + at(0, 0) + at(0, .5) + "c s ";
    };
    std::string drawn = ellipse(100, 540, 80, 60) + ellipse(260, 540, 80, 60);
    drawn += "180 570 m 250 570 l S 250 565 m 260 570 l 250 575 l f ";  // an arrow
    // Three small ones, 2 apart, in a row below the large ones. Nothing joins them to these: they
    // end at 526 at most, and the large ones begin above 540. Their names have to go with them
    // into the one picture.
    for (const int x : {130, 172, 214}) drawn += ellipse(x, 512, 40, 14);
    const Sheet sheet = SheetOf(Opened(Text(72, 650, "Words above the diagram") + drawn + Text(140, 516, "File", 7) +
                                       Text(182, 516, "Sound", 7) + Text(224, 516, "Net", 7)));
    EXPECT_EQ(WordsOf(sheet), u"Words above the diagram");
    EXPECT_EQ(sheet.pictures.size(), 1u);
}

// One of them looks like a table.
TEST(DrawnBlocks, BoxesThatASlantedArrowJoinsAreADiagram) {
    // The first two boxes share the side at 540 and look like a table of two rows. The arrow
    // begins at the right side of the lower one, at 160, 520, and its tip is on the left side of
    // the third, at 250, 460.
    const std::string boxes =
        Polygon(100, 500, 60, 40) + "S\n" + Polygon(100, 540, 60, 20) + "S\n" + Polygon(250, 440, 60, 40) + "S\n";
    const Sheet sheet = SheetOf(Opened(boxes + "160 520 m 240 467 l S 236 464 m 250 460 l 242 472 l f\n" +
                                       Text(110, 547, "first") + Text(110, 517, "second") + Text(260, 457, "last")));
    ASSERT_EQ(sheet.pictures.size(), 1u);
    EXPECT_EQ(sheet.pictures[0].words, u"first second last");
    EXPECT_TRUE(sheet.pictures[0].hasTexts);
}

// Two round corners are those of a row of cells only where there is one.
TEST(DrawnBlocks, ABoxThatIsRoundAtOneEndIsOfItsDiagram) {
    // 60 by 24, with straight corners on the left and round ones on the right. The second is the
    // same, 100 further right, and the arrow goes from the round end of the first to the straight
    // side of the other.
    const std::string box =
        "100 500 m 100 524 l 154 524 l 157 524 160 521 160 518 c 160 506 l 160 503 157 500 154 500 c f ";
    const Sheet sheet =
        SheetOf(Opened("0.8 g " + box + "q 1 0 0 1 100 0 cm " + box + "Q 0 g 160 512 m 190 512 l S " +
                       "190 508 m 200 512 l 190 516 l f\n" + Text(110, 509, "Ask") + Text(210, 509, "Go")));
    ASSERT_EQ(sheet.pictures.size(), 1u);
    EXPECT_EQ(sheet.pictures[0].words, u"Ask Go");
}

// As the names of keys have in manuals
TEST(DrawnBlocks, WordsWithRoundGroundsStayInTheirText) {
    // Straight above and below, with a curve at each end that begins 2 within the width. So it is
    // a path with curves, as shapes of a diagram are, but no higher than its line.
    const auto ground = [](int x, int width) {
        const auto at = [&](int dx, int y) { return std::to_string(x + dx) + ' ' + std::to_string(y) + ' '; };
        return "0.8 g " + at(2, 597) + "m " + at(width - 2, 597) + "l " + at(width, 597) + at(width, 609) +
               at(width - 2, 609) + "c " + at(2, 609) + "l " + at(0, 609) + at(0, 597) + at(2, 597) + "c f 0 g\n";
    };
    const std::vector<ParagraphBlock> texts = TextsOf(
        ground(130, 28) + ground(288, 28) + Text(72, 600, "Pressing Ctrl and then another key like Home does it."));
    ASSERT_EQ(texts.size(), 1u);
    // One piece without a ground: the shapes neither became pictures nor cut the sentence.
    EXPECT_TRUE(texts[0].grounds.empty());
    EXPECT_EQ(texts[0].pieces.at(0).text, u"Pressing Ctrl and then another key like Home does it.");
}

TEST(DrawnBlocks, ASignatureStaysOnItsLine) {
    // The line begins behind 11 letters, at 72 + 66 = 138. The stroke from 150 is on it, and the
    // one from 80 also lies over the label, which must not lose its word for that.
    const std::string line = "Signature: ______________________";
    const struct {
        std::string text, place;
        size_t grounds;
    } cases[] = {
        {line, "150 596 230 614", 1},
        {line, "80 596 240 614", 1},  // begun on the label
        {"Signature: .....................", "150 596 230 614", 1},
        {"The lamps of the harbour are old", "150 596 230 614", 1},
    };
    for (const auto& [text, place, grounds] : cases) {
        const Sheet sheet = SheetOf(Opened(Text(72, 600, text), "/Annots[<</Subtype/Ink/Rect[" + place + "]>>]"));
        // The strokes come as a ground and take no word with them, be it a line, dots, or a
        // sentence.
        EXPECT_EQ(WordsOf(sheet), base::DecodeUtf8(text));
        EXPECT_TRUE(sheet.pictures.empty()) << text << place;
        EXPECT_EQ(sheet.grounds.size(), grounds) << text << place;
    }
}

TEST(DrawnBlocks, WordsBelowACommentStayWhereTheyAre) {
    // Seven words and three, which are the 10 that `words` has where a case types no more.
    const std::string lamps = Text(72, 600, "The lamps of the harbour are old") + Text(72, 580, "Boats are new");
    const struct {
        const char *what, *content, *comments;
        std::ptrdiff_t grounds;
        size_t words = 10;
        bool isInFront = false;
    } cases[] = {
        {"an arrow over several lines", "", "<</Subtype/Line/C[1 0 0]/L[90 500 150 610]/Rect[90 500 150 610]>>", 1},
        {"a pencil line below a word", "", "<</Subtype/Ink/C[1 0 0]/Rect[100 594 140 597]>>", 1},
        {"around the only words of a line", "", "<</Subtype/Circle/C[1 0 0]/Rect[70 576 152 592]>>", 1},
        {"on a colour, behind which it would lie", "1 1 0 rg 60 572 220 42 re f 0 g\n",
         "<</Subtype/Circle/C[1 0 0]/Rect[100 590 140 614]>>", 1, 10, true},
        {"two that touch each other", "BT /F 10 Tf 200 400 Td (Door) Tj ET\n",
         "<</Subtype/Square/C[1 0 0]/Rect[180 380 260 420]>><</Subtype/Square/C[1 0 0]/Rect[190 410 250 450]>>", 2, 11},
        {"in a frame with two others", "80 300 200 100 re S BT /F 10 Tf 200 350 Td (Door) Tj ET\n",
         "<</Subtype/Circle/C[1 0 0]/Rect[100 310 160 390]>><</Subtype/Ink/C[1 0 0]/Rect[90 330 150 380]>>"
         "<</Subtype/Ink/C[1 0 0]/Rect[120 320 270 370]>>",
         3, 11},
        {"filled, and hiding what is below", "", "<</Subtype/Square/IC[1 1 1]/Rect[60 570 280 614]>>", 1},
        {"over what was typed on the page", "",
         "<</Subtype/FreeText/DA(/Helv 10 Tf 0 g)/Contents(now)/Rect[160 576 190 592]>>"
         "<</Subtype/Circle/C[1 0 0]/Rect[155 572 195 594]>>",
         1, 11},
        {"a frame around words over which others were typed", "",
         "<</Subtype/Square/C[1 0 0]/Rect[70 576 98 592]>>"
         "<</Subtype/FreeText/DA(/Helv 10 Tf 0 g)/Contents(Ships)/Rect[70 576 105 592]>>",
         1, 11},
        {"over words in whose place others were typed", "",
         "<</Subtype/Square/IC[1 1 1]/Rect[70 576 98 592]>>"
         "<</Subtype/FreeText/DA(/Helv 10 Tf 0 g)/Contents(Ships)/Rect[70 576 105 592]>>",
         1},
    };
    for (const auto& [what, content, comments, grounds, words, isInFront] : cases) {
        const Sheet sheet = SheetOf(Opened(content + lamps, "/Annots[" + std::string(comments) + "]"));
        EXPECT_EQ(sheet.words.size(), words) << what;
        EXPECT_EQ(std::ranges::count_if(sheet.grounds, &SheetGround::isComment), grounds) << what;
        EXPECT_EQ(std::ranges::any_of(sheet.grounds, &SheetGround::isInFront), isInFront) << what;
    }
}

// Some programs make a comment of each stroke.
TEST(DrawnBlocks, HandwritingIsOnePicture) {
    // Each stroke has the look 6 0 R, which fills all of its 80 by 40, and a look is scaled to its
    // /Rect. So a stroke is a black box, just as large as the rectangle given here.
    const auto strokes = [](std::initializer_list<const char*> boxes) {
        std::string annotations;
        for (const std::string box : boxes) annotations += "<</Subtype/Ink/AP<</N 6 0 R>>/Rect[" + box + "]>>";
        return Opened(Text(72, 600, "The lamps of the harbour are old"), "/Annots[" + annotations + "]",
                      "0 0 80 40 re f");
    };
    // The file shows whether all strokes are in the picture: in the check below only the middle
    // one is lower, 641 for 646, and that has to change it.
    const auto shown = [](const OpenedPdf& opened) {
        const Sheet sheet = SheetOf(opened);
        std::string file;
        EXPECT_EQ(sheet.grounds.size(), 1u);
        EXPECT_EQ(pdfWriteSheetGround(opened.document, sheet, sheet.grounds.at(0), {}, &file), -1);
        return file;
    };
    EXPECT_NE(shown(strokes({"300 640 310 652", "312 640 318 646", "323 636 333 646"})),
              shown(strokes({"300 640 310 652", "312 640 318 641", "323 636 333 646"})));
    // The two overlap by 2 in height, from 640 to 642, and still are two. In the last check the
    // strokes stand on both sides of "lamps", which goes from 96 to 126, so a picture of both
    // would lie over that word.
    EXPECT_EQ(SheetOf(strokes({"300 640 310 652", "300 628 310 642"})).grounds.size(), 2u) << "ticks of two rows";
    EXPECT_EQ(SheetOf(strokes({"300 500 304 620", "306 600 314 610", "306 580 314 590"})).grounds.size(), 3u)
        << "beside a bar";
    EXPECT_EQ(SheetOf(strokes({"86 596 94 612", "128 596 134 612"})).grounds.size(), 2u) << "around a word";
}

// Some programs name a colour for a text box, and don't paint it.
TEST(DrawnBlocks, OnlyWhatIsPaintedHidesWords) {
    // The box is as large as its look, so 4, 8 in it is 104, 604 on the page, over the "442.00"
    // that goes from 102 to 138. /C names white in both calls. The amount below may be dropped
    // only where the look itself paints a white ground.
    const auto words = [](const std::string& ground) {
        return WordsOf(SheetOf(Opened(Text(72, 600, "Sum: 442.00"),
                                      "/Annots[<</Subtype/FreeText/C[1 1 1]/Rect[100 596 180 636]/AP<</N 6 0 R>>>>]",
                                      ground + Text(4, 8, "399.00"))));
    };
    EXPECT_EQ(words("1 g 0 0 80 40 re f 0 g\n").find(u"442"), std::u16string::npos);
    EXPECT_NE(words("").find(u"442"), std::u16string::npos);
}

// What was typed on it stays text, and isn't there twice.
TEST(DrawnBlocks, AStampOverWordsKeepsItsOwn) {
    // `says` is part of the look of the stamp and belongs to its picture, where it is kept as
    // words too. `typed` is a comment of its own over the stamp. It is text, the sixteenth word,
    // and the picture has to be the same with and without it.
    const auto shown = [](const std::string& says, const std::string& typed) {
        const OpenedPdf opened = Opened(
            Text(72, 600, "The lamps of the harbour are old") + Text(72, 588, "and the boats of the harbour are new"),
            "/Annots[<</Subtype/Stamp/Rect[100 575 180 615]/AP<</N 6 0 R>>>>" + typed + "]",
            "0 0 80 40 re S\n" + Text(4, 24, says));
        const Sheet sheet = SheetOf(opened);
        EXPECT_EQ(sheet.words.size(), typed.empty() ? 15u : 16u);
        std::string file;
        EXPECT_EQ(sheet.grounds.size(), 1u);
        EXPECT_EQ(sheet.grounds.at(0).words, base::DecodeUtf8(says));
        EXPECT_EQ(pdfWriteSheetGround(opened.document, sheet, sheet.grounds.at(0), {}, &file), -1);
        return file;
    };
    const std::string stamp = shown("PAID", "");
    EXPECT_NE(stamp, shown("", ""));
    // The border of 0 matters: with a frame the typed word would be a drawing itself, and there
    // would be two grounds.
    EXPECT_EQ(stamp, shown("PAID",
                           "<</Subtype/FreeText/DA(/Helv 10 Tf 0 g)/BS<</W 0>>/Contents(now)"
                           "/Rect[110 576 140 590]>>"));
}

// Or a table would have its lines twice there, and highlights would. On a picture there would be a white patch.
TEST(DrawnBlocks, ACommentBringsNothingOfThePage) {
    // The circle is the last comment in the list, and the last ground is taken for it, so `others`
    // have to be in front of it. Without any ground the index wraps round, and at() throws rather
    // than read beyond the end.
    const auto shown = [](const std::string& below, const std::string& others = {}) {
        const OpenedPdf opened = Opened(below + Text(72, 600, "The lamps of the harbour are old"),
                                        "/Annots[" + others + "<</Subtype/Circle/C[1 0 0]/Rect[100 590 140 614]>>]");
        const Sheet sheet = SheetOf(opened);
        std::string file;
        EXPECT_EQ(pdfWriteSheetGround(opened.document, sheet, sheet.grounds.at(sheet.grounds.size() - 1), {}, &file),
                  -1);
        return file;
    };
    const std::string alone = shown("");
    constexpr size_t kColours = 25;  // in the file
    EXPECT_EQ(alone.at(kColours), 6) << "one can't see other comments through it";
    // The line at 612 goes through the box of the circle, which is from 590 to 614. If the picture
    // were cut out of the page, the line would be in it and the files would differ.
    EXPECT_EQ(shown("60 612 300 0.5 re f\n"), alone);
    EXPECT_EQ(shown("",
                    "<</Subtype/Highlight/Rect[100 590 140 614]>><</Subtype/Line/C[0 0 1]/L[90 570 130 610]"
                    "/Rect[90 570 130 610]>>"),
              alone);
    EXPECT_EQ(shown("q 500 0 0 700 0 0 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n"), alone);
    EXPECT_NE(shown("", "<</Subtype/FreeText/DA(/Helv 8 Tf 0 g)/C[1 1 0]/Contents(now)/Rect[106 596 134 608]>>"), alone)
        << "a frame and a ground belong to what was typed there";
}

TEST(DrawnBlocks, WordsKeepTheirHeightWidthAndShadowWithinTheirLine) {
    // "this is before" ends at 108, and the middle word begins at 114, one blank later. At 6 for a
    // letter it ends at 150, and stretched by 1.1 at 153.6, still in front of 158.
    const std::string before = Text(24, 600, "this is before"), behind = Text(158, 600, "behind");
    const struct {
        const char *what, *content;
        double shift, stretch;
        bool isShadowed;
    } cases[] = {
        {"lowered", "BT /F 10 Tf 114 596 Td (middle) Tj ET\n", -4, 1, false},
        {"stretched", "BT /F 10 Tf 110 Tz 114 600 Td (middle) Tj ET\n", 0, 1.1, false},
        {"stretched by its matrix", "BT /F 1 Tf 11 0 0 10 114 600 Tm (middle) Tj ET\n", 0, 1.1, false},
        {"with a shadow", "0.5 g BT /F 10 Tf 114.5 599.5 Td (middle) Tj 0 g -0.5 0.5 Td (middle) Tj ET\n", 0, 1, true}};
    for (const auto& c : cases) {
        // Tz outlasts ET, so it is set back to 100 for the last word.
        const std::vector<ParagraphBlock> texts = TextsOf(before + c.content + "100 Tz " + behind);
        ASSERT_EQ(texts.size(), 1u) << c.what;
        std::u16string text;
        for (const BlockPiece& piece : texts[0].pieces) text += piece.text;
        // Here the shadow would show as a second "middle" if it were read as text.
        EXPECT_EQ(text, u"this is before middle behind") << c.what;
        ASSERT_EQ(texts[0].pieces.size(), 3u) << c.what;
        const BlockLook& look = texts[0].pieces[1].look;
        EXPECT_NEAR(look.shift, c.shift, 0.01) << c.what;
        EXPECT_NEAR(look.stretch, c.stretch, 0.01) << c.what;
        EXPECT_EQ(look.isShadowed, c.isShadowed) << c.what;
    }
}

// Whatever its parts look like: a corner is like a box to tick, a long one like a line, and a logo may lie on them.
TEST(DrawnBlocks, ACodeIsOnePicture) {
    // Counts in squares of 2 points from the lower left corner of the code, at 100, 400. The code
    // is 21 of them wide, so it goes to 142 and 442.
    const auto part = [](int x, int y, int width, int height) {
        return std::to_string(100 + 2 * x) + ' ' + std::to_string(400 + 2 * y) + ' ' + std::to_string(2 * width) + ' ' +
               std::to_string(2 * height) + " re f\n";
    };
    std::string code;
    // The two upper corners: a ring of 7 by 7 made of four bars, with a block of 3 by 3 in it.
    // These have the shapes of lines and of boxes to tick.
    for (const int x : {0, 14}) {
        code +=
            part(x, 14, 7, 1) + part(x, 20, 7, 1) + part(x, 15, 1, 5) + part(x + 6, 15, 1, 5) + part(x + 2, 16, 3, 3);
    }
    // Fills the 13 rows below with a pattern that is the same in each run. Some of its squares
    // touch and others stand alone.
    for (int i = 0; i < 13 * 21; ++i) {
        if (i * i % 11 < 4) code += part(i % 21, i / 21, 1, 1);
    }
    // 8 by 8 with its middle at 121, 421, which is the middle of the code.
    const std::string logo = "q 8 0 0 8 117 417 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q\n";
    const Sheet sheet = SheetOf(Opened(code + logo + Text(150, 432, "Payable by") + Text(150, 418, "Ann")));
    EXPECT_TRUE(sheet.pictures.empty());
    ASSERT_EQ(sheet.grounds.size(), 1u);
    const Rect& box = sheet.grounds[0].box;
    // Counted from the top, the code lies from 700 - 442 = 258 to 700 - 400 = 300.
    EXPECT_TRUE(std::abs(box.x0 - 100) < 1 && std::abs(box.y0 - 258) < 1 && std::abs(box.x1 - 142) < 3 &&
                std::abs(box.y1 - 300) < 1);
    EXPECT_EQ(WordsOf(sheet), u"Payable by Ann");
}

// The bars of a plan, the bands of a letterhead
TEST(DrawnBlocks, ColouredAreasWithoutWordsLieBehindTheText) {
    const std::string lamps = Text(72, 600, "The lamps of the harbour are old") + Text(72, 580, "Boats are new");
    const std::string red = "1 0 0 rg ", end = " re f 0 g\n";
    // A bar from 575 to 587 is from 113 to 125 when counted from the top. Lines count with their
    // width: 12 around 581 give the same bar, and a frame of 8 reaches 4 beyond its path, from 296
    // to 394. The two bands around the words stay two, since one box for both would have the words
    // in it. Where they touch below the words, they are joined.
    const struct {
        const char* what;
        std::string content;
        std::vector<Rect> areas;  // from the top left corner
    } cases[] = {
        {"two bars", red + "300 575 90 12 re 300 540 40 12" + end, {{300, 113, 390, 125}, {300, 148, 340, 160}}},
        {"a thick line", "1 0 0 RG 12 w 300 581 m 390 581 l S\n", {{300, 113, 390, 125}}},
        {"one as browsers draw it", "/Thick gs 1 0 0 RG 300 581 m 390 581 l S\n", {{300, 113, 390, 125}}},
        {"an upright line, drawn as a stroke across it", "1 0 0 RG 80 w 300 500 m 300.5 500 l S\n", {}},
        {"the bar of a day in a plan", "1 0 0 RG 12 w 300 581 m 302 581 l S\n", {{300, 113, 302, 125}}},
        {"a thick frame", "1 0 0 RG 8 w 300 500 90 80 re S\n", {{296, 116, 394, 204}}},
        {"that of a cell", "1 0 0 RG 5 w 300 500 90 80 re S\n", {}},
        {"one below words", "1 0 0 RG 45 w 60 592 m 300 592 l S\n", {}},
        {"a bar with a name", red + "300 575 90 12" + end + Text(320, 578, "Ann"), {{300, 113, 390, 125}}},
        {"a bar on its track", ".9 g 300 575 90 12 re f " + red + "300 575 40 12" + end, {{300, 113, 390, 125}}},
        {"what touches, though words are beside it",
         red + "60 300 9 200 re 60 290 300 10" + end,
         {{60, 200, 360, 410}}},
        {"bands around the words", red + "60 500 9 130 re 60 620 300 10" + end, {{60, 70, 69, 200}, {60, 70, 360, 80}}},
        {"a round bar in a row with words",
         red + "300 581 m 300 587 390 587 390 581 c 390 575 300 575 300 581 c f 0 g\n",
         {{300, 113, 390, 125}}},
        {"a drawing, which is a picture",
         red + "300 541 m 300 587 390 587 390 541 c 390 495 300 495 300 541 c f 0 g\n",
         {}},
        {"the band of a letterhead with its name", red + "0 590 500 110" + end, {{0, 0, 500, 110}}},
        {"a bar within a frame of bands",
         red + "40 90 420 9 re 40 90 9 540 re 451 90 9 540 re 300 300 90 12" + end,
         {{40, 70, 49, 610}, {451, 70, 460, 610}, {300, 388, 390, 400}, {40, 601, 460, 610}}},
        {"the ground of the words", red + "60 570 300 45" + end, {}},
        {"empty cells beside it", red + "60 570 300 45 re 360 570 50 45 re 410 570 50 45" + end, {}},
        {"bars above and below it, as wide as one of its cells",
         red + "60 595 70 15 re 130 595 70 15 re 200 595 70 15 re 200 575 70 20 re 60 610 70 20" + end,
         {{60, 70, 130, 90}, {200, 105, 270, 125}}},
        {"another colour beside it", ".9 g 60 570 300 45 re f " + red + "360 570 50 45" + end, {{360, 85, 410, 130}}},
        {"white", "1 g 300 575 90 12" + end, {}},
        {"the colour of the page", ".9 g 0 0 500 700" + end, {}},
        {"a row of dots", "[2 2] 0 d 2 w 72 400 m 400 400 l S\n", {}},
    };
    for (const auto& [what, content, areas] : cases) {
        std::vector<Rect> found;
        const Sheet sheet = SheetOf(Opened(content + lamps));
        for (const SheetGround& ground : sheet.grounds) {
            // Other grounds are passed over, such as those of a drawing.
            if (ground.isArea) found.push_back(ground.box);
        }
        // The order is by the upper side and then by the right one, so the expected areas of a
        // case have to be listed in that order too.
        std::ranges::sort(found, {}, [](const Rect& box) { return std::pair(box.y0, box.x1); });
        ASSERT_EQ(found.size(), areas.size()) << what;
        for (size_t i = 0; i < areas.size(); ++i) {
            EXPECT_NEAR(found[i].x0, areas[i].x0, 0.1) << what;
            EXPECT_NEAR(found[i].y0, areas[i].y0, 0.1) << what;
            EXPECT_NEAR(found[i].x1, areas[i].x1, 0.1) << what;
            EXPECT_NEAR(found[i].y1, areas[i].y1, 0.1) << what;
        }
    }
}

// What lies on it is in Word by itself, and may stand elsewhere there.
TEST(DrawnBlocks, ThePictureOfAnAreaShowsNothingElse) {
    // Adds what lies over a blue band, either drawn by the page or as a comment. The page's own
    // red changes the picture of the band. The comment must not, as it is a ground by itself and
    // would be there twice.
    const auto shown = [](const std::string& above, const std::string& comments = {}) {
        const OpenedPdf opened =
            Opened("0 0 1 rg 0 620 500 80 re f 0 g\n" + above + Text(72, 500, "Words"), "/Annots[" + comments + "]");
        const Sheet sheet = SheetOf(opened);
        std::string file;
        EXPECT_TRUE(sheet.grounds.at(0).isArea);
        EXPECT_EQ(pdfWriteSheetGround(opened.document, sheet, sheet.grounds.at(0), {}, &file), -1);
        return file;
    };
    const std::string band = shown("");
    EXPECT_NE(shown("1 0 0 rg 100 650 30 20 re f\n"), band);
    EXPECT_EQ(shown("", "<</Subtype/Circle/C[1 0 0]/Rect[100 640 140 660]>>"), band) << "a comment";
}

// Its picture shows the logo, which a colour behind the words would hide. On a flyer both go with the text, and the
// photo of a CV can be moved.
TEST(DrawnBlocks, TheBandOfALetterheadHasItsLogo) {
    // 60 by 60 at 20, 630, so it is within a band that begins at 600. Moved down by 60 it reaches
    // from 570 to 630, out of the band, and is a picture of its own.
    const std::string logo = "q 60 0 0 60 20 630 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q 1 g\n";
    const std::string dot = "1 .5 0 rg 160 610 m 160 616 170 616 170 610 c 170 604 160 604 160 610 c f 1 g\n";
    const std::string boxes =
        "1 G 120 624 60 74 re 180 624 310 74 re S\n" + Text(135, 680, "Phone") + Text(195, 680, "555 12");
    // `color` is that of the paragraph with the title. It is -1 where the picture of the area has
    // to be seen behind the words, and blue where the area is plain or the logo goes with the
    // text.
    const struct {
        const char *what, *area;
        size_t pictures;
        int64_t color;
        std::string drawn;
    } cases[] = {{"a letterhead", "0 600 500 100", 0, -1, logo},
                 {"one that it reaches out of", "0 600 500 100", 1, -1, "q 1 0 0 1 300 -60 cm " + logo + "Q 1 g\n"},
                 {"one with a table", "0 600 500 100", 0, -1, logo + boxes},
                 {"the head of a report", "0 600 500 100", 0, 0xFF0000, "1 g\n"},
                 {"a flyer", "0 400 500 300", 1, 0xFF0000, logo},
                 {"a side column", "0 0 190 700", 1, -1, logo},
                 {"one with a dot", "0 0 190 700", 0, -1, dot}};
    for (const auto& c : cases) {
        const DocumentBlocks blocks = ArrangeSheets({SheetOf(
            Opened("0 0 1 rg " + std::string(c.area) + " re f\n" + c.drawn + Text(20, 606, "Harbour Lamps", 14) +
                   "0 g " + Text(210, 300, "The lamps of the harbour")))});
        size_t pictures = 0, onPaper = 0, onWords = 0;
        std::vector<int64_t> colors;
        for (const DocumentBlock& block : blocks.sections.at(0).blocks) {
            pictures += std::holds_alternative<PictureBlock>(block);
            // Any kind of block can have grounds, so all of them are asked.
            for (const BlockGround& ground : std::visit([](const auto& one) { return one.grounds; }, block))
                ++(ground.isOnPaper ? onPaper : onWords);
            if (const auto* text = std::get_if<ParagraphBlock>(&block)) colors.push_back(text->color);
        }
        EXPECT_EQ(pictures, c.pictures) << c.what;
        EXPECT_TRUE(onPaper > 0 && onWords == 0) << c.what;
        // Two paragraphs: the title and the text below it, which stands outside the area and has
        // no colour in any case.
        EXPECT_EQ(colors, (std::vector<int64_t>{c.color, -1})) << c.what;
    }
}

TEST(DrawnBlocks, AreasGoWithTheTextBesideThem) {
    const std::string red = "1 0 0 rg ", end = " re f 0 g\n";
    std::string table;
    // Rows of 20 from 360 up, with cells of 78, 170 and 80 that meet at 150 and 320. The width is
    // chosen by the first digit of x. Rows are drawn from below, so the first one drawn is rows[3]
    // of the table.
    for (int row = 0; row < 4; ++row) {
        const std::string y = std::to_string(360 + 20 * row);
        table += Text(80, 366 + 20 * row, "Lamps") + Text(330, 366 + 20 * row, "old");
        for (const char* x : {"72", "150", "320"})
            table += std::string(x) + ' ' + y + (x[0] == '7' ? " 78" : x[0] == '1' ? " 170" : " 80") + " 20 re S\n";
    }
    // The sides of a cell, its line, and the room below that, as some programs paint them
    const std::string pieces = "72 360 5 20 re 145 360 5 20 re 77 364 68 16 re 77 360 68 4 re ";
    const OpenedPdf opened =
        Opened(Text(72, 600, "The lamps of the harbour") + Text(72, 560, "Boats are new") + red + pieces +
               "0 680 500 20 re 300 557 90 12 re 150 360 170 20 re 150 385 100 10" + end + ".9 g 72 400 328 20 re f " +
               red + "150 406 60 8" + end + red + "150 422 60 6 re 210 428 60 6 re 270 434 45 5" + end + table);
    const DocumentBlocks blocks = ArrangeSheets({SheetOf(opened)});
    const std::vector<DocumentBlock>& all = blocks.sections.at(0).blocks;
    std::vector<std::string> found;
    for (const DocumentBlock& block : all) {
        if (const auto* text = std::get_if<ParagraphBlock>(&block)) {
            for (const BlockGround& ground : text->grounds)
                found.push_back(ground.isOnPaper ? "paper" : base::EncodeUtf8(text->pieces.at(0).text));
        }
    }
    EXPECT_EQ(found, (std::vector<std::string>{"paper", "Boats are new"}));
    const auto& cells = std::get<TableBlock>(all.back());
    ASSERT_EQ(cells.rows.size(), 4u);
    EXPECT_EQ(cells.rows[0].cells.at(1).color, -1) << "several bars lie in it";
    EXPECT_EQ(cells.rows[2].cells.at(1).color, -1) << "a bar lies in it";
    EXPECT_EQ(cells.rows[3].cells.at(1).color, 0xFF);
    std::vector<size_t> hung;
    for (const TableRowBlock& row : cells.rows) {
        hung.push_back(0);
        for (const TableCellBlock& cell : row.cells) {
            for (const ParagraphBlock& text : cell.paragraphs) hung.back() += text.grounds.size();
        }
    }
    // The three bars of the first row touch at their corners and count as one ground. The lowest
    // row has none, as its paint became the colour of its cells.
    EXPECT_EQ(hung, (std::vector<size_t>{1, 1, 1, 0})) << "the second lies in front of a coloured row";
}

TEST(DrawnBlocks, AColourAroundATableIsMoreThanThatOfItsCells) {
    // The yellow goes from 50 to 250 and from 480 to 660, but the two cells only from 90 to 230
    // and from 560 to 580. As a colour of the cells it would lose what is around them.
    std::string page = "1 1 0 rg 50 480 200 180 re f 0 g 90 560 70 20 re S 160 560 70 20 re S\n" +
                       Text(96, 566, "Lamps") + Text(166, 566, "12");
    for (int i = 0; i < 14; ++i) page += Text(280, 650 - 12 * i, "The lamps of the harbour");
    size_t grounds = 0;
    const DocumentBlocks blocks = ArrangeSheets({SheetOf(Opened(page))});
    // The sum is over every block, so the yellow may hang on the table or on a text, but only
    // once.
    for (const DocumentBlock& block : blocks.sections.at(0).blocks)
        grounds += std::visit([](const auto& one) { return one.grounds.size(); }, block);
    EXPECT_EQ(grounds, 1u);
}

// A plan has few words beside it.
TEST(DrawnBlocks, ASlantedWatermarkDoesNotTurnThePage) {
    // The watermark has more letters than the page, and rises by 53 degrees, nearer to upright
    // than to level. Counted as text it would turn the page.
    const Sheet sheet =
        SheetOf(Opened(Text(72, 600, "Plan") + "BT /F 60 Tf 0.6 0.8 -0.8 0.6 120 100 Tm (NOT FOR SALE) Tj ET\n"));
    EXPECT_EQ(sheet.quarterTurn, 0);
    EXPECT_EQ(WordsOf(sheet), u"Plan");
    ASSERT_EQ(sheet.grounds.size(), 1u);
    EXPECT_EQ(sheet.grounds[0].watermark.text, u"NOT FOR SALE");
}

// But those of a table do that lies on its side, below a head that doesn't.
TEST(DrawnBlocks, NumbersThatRunUpAnAxisDoNotTurnThePage) {
    std::string content = Text(72, 700, "Votes by list") + Text(200, 180, "A") + Text(260, 180, "B");
    // Each round adds a column of eight upright numbers and reads the page again. One or two such
    // columns are axes. With the third they are the rows of a table that lies on its side, and the
    // page turns, although its heading and two letters are level.
    for (int row = 0; row < 3; ++row) {
        for (int i = 0; i < 8; ++i)
            content += "BT /F 10 Tf 0 1 -1 0 " + std::to_string(100 + 30 * row) + ' ' + std::to_string(200 + 50 * i) +
                       " Tm (" + std::to_string(10 * i) + ") Tj ET\n";
        EXPECT_EQ(SheetOf(Opened(content)).quarterTurn == 0, row < 2) << row;
    }
}

TEST(DrawnBlocks, APageWhoseLettersAreDrawnIsOnePicture) {
    std::string content;
    // Forty small curves, ten in a row, and no text at all. None of them means anything alone, so
    // there must not be forty pictures.
    for (int i = 0; i < 40; ++i)
        content += "q 1 0 0 1 " + std::to_string(60 + 40 * (i % 10)) + ' ' + std::to_string(300 + 40 * (i / 10)) +
                   " cm 0 0 m 4 9 8 2 12 12 c S Q\n";
    const Sheet sheet = SheetOf(Opened(content));
    EXPECT_EQ(sheet.look, Sheet::Look::Tangled);
    EXPECT_EQ(sheet.pictures.size(), 1u);
}

// "Di" and "El", as opening hours have them: an "i" and an "l" are bars, and an "E" has but straight sides.
TEST(DrawnBlocks, SmallWordsWhoseLettersAreDrawnAreAPicture) {
    const std::string words =
        "400 600 m 400 606 l 402 606 l 405 606 405 600 402 600 c f 406 600 .7 4.4 re f\n"
        "450 600 m 452.8 600 l 452.8 600.7 l 450.7 600.7 l 450.7 602.6 l 452.5 602.6 l 452.5 603.3 l 450.7 603.3 l "
        "450.7 605.3 l 452.8 605.3 l 452.8 606 l 450 606 l h f 455 600 .7 6 re f\n";
    const Sheet sheet = SheetOf(Opened(words + Text(72, 600, "word")));
    ASSERT_EQ(sheet.pictures.size(), 1u);
    // From the first letter at 400 to the bar at 455 that ends at 455.7: both words are in it,
    // although 40 points are between them. The bars must not be left over as lines either.
    EXPECT_LT(sheet.pictures[0].box.x0, 400.1);
    EXPECT_GT(sheet.pictures[0].box.x1, 455.6);
    EXPECT_TRUE(sheet.rules.empty());
    const std::string raised = "q 1 0 0 1 102 604 cm 0 0 m 0 5 5 5 5 0 c f Q\n";
    // The matrix in the middle moves the second sign by 40 and is not taken back, so the signs
    // have to be the last of the page. They stand at the end of "boat" and of "walk", raised like
    // a small letter.
    const std::string signs = raised + "1 0 0 1 40 0 cm\n" + raised;
    EXPECT_TRUE(SheetOf(Opened(Text(80, 600, "boat") + Text(120, 600, "walk") + signs)).pictures.empty());
}

// Boxes to tick, and the balls in front of the items of slides
TEST(DrawnBlocks, SignsThatAreDrawnInFrontOfWordsAreSigns) {
    // 4 wide and 3 high, and 8 in front of the word that begins at 72.
    const std::string bullet = "q 1 0 0 1 60 602 cm 0 0 m 0 4 4 4 4 0 c f Q\n";
    const struct {
        const char* what;
        std::string content;
        std::u16string words;
    } cases[] = {{"empty", "57 599 9 9 re S\n", u"\u2610 word"},
                 {"crossed", "57 599 9 9 re S 57 599 m 66 608 l S 57 608 m 66 599 l S\n", u"\u2612 word"},
                 {"a ball", bullet, u"\u2022 word"}};
    for (const auto& c : cases) {
        const Sheet sheet = SheetOf(Opened(c.content + Text(72, 600, "word") + "1 0 0 rg " + Text(72, 560, "red")));
        EXPECT_EQ(WordsOf(sheet), c.words + u" red") << c.what;
        // The second look is that of the red word. So the sign has no look of its own, but shares
        // that of the word behind it.
        EXPECT_EQ(sheet.looks[sheet.lookStarts.at(1).look].color, 0xFFu) << c.what;
        EXPECT_TRUE(sheet.pictures.empty() && sheet.rules.empty()) << c.what;
    }
    // Only 3 wide, and it ends where the digits begin. So low and small it is a full stop and no
    // ball.
    const std::string stop = "69 600 m 72 600 l 72 601 72 603 70.5 603 c 69 603 69 601 69 600 c f\n";
    EXPECT_EQ(WordsOf(SheetOf(Opened(stop + Text(72, 600, "00")))), u". 00");
    // Behind the word this time, which ends at 108, so the sign comes after it.
    const std::string farBox = "128 599 9 9 re S\n";
    EXPECT_EQ(WordsOf(SheetOf(Opened(farBox + Text(72, 600, "Garden")))), u"Garden \u2610");
    const std::string line = "50 598.8 m 100 598.8 l S\n";  // below both
    EXPECT_EQ(WordsOf(SheetOf(Opened(bullet + line + Text(72, 600, "word")))), u"\u2022 word");
}

TEST(DrawnBlocks, AFractionStaysInItsLine) {
    // From 129 to 137, with a digit from 130 to 136 above and below. The words before end at 126
    // and go on at 142, so the fraction stands in the gap of its line.
    const std::string bar = "129 602.5 m 137 602.5 l S\n";
    const struct {
        const char* what;
        std::string above, below;
        std::u16string words;
    } cases[] = {{"plain", "1", "2", u"where x = 1/2 holds"}, {"of signs", "+", "2", u"where x = +/2 holds"}};
    for (const auto& c : cases) {
        const OpenedPdf opened(Opened(Text(72, 600, "where x =") + Text(130, 604, c.above) + bar +
                                      Text(130, 594, c.below) + Text(142, 600, "holds")));
        const Sheet sheet = SheetOf(opened);
        // In the text it is written with a slash. The same sheet also has it as a picture with a
        // formula of one part.
        EXPECT_EQ(WordsOf(sheet), c.words) << c.what;
        ASSERT_EQ(sheet.pictures.size(), 1u) << c.what;
        const auto formula = sheet.pictures[0].formula;
        ASSERT_TRUE(formula && formula->size() == 1) << c.what;
        EXPECT_EQ((*formula)[0].kind, FormulaPart::Kind::Fraction) << c.what;
        const Sheet text = SheetOf(opened, true);
        EXPECT_EQ(WordsOf(text), c.words) << c.what;
        EXPECT_TRUE(text.pictures.empty()) << c.what;
    }
    // A title with a line below it, and another text in the middle below that
    const Sheet title = SheetOf(Opened(Text(72, 600, "Title") + "72 598.8 m 102 598.8 l S\n" + Text(81, 588, "by")));
    EXPECT_EQ(WordsOf(title), u"Title by");
}

TEST(DrawnBlocks, LinesAndSignsOfATextAreNoFormula) {
    const struct {
        const char* what;
        std::string content;
        std::u16string words;
    } cases[] = {
        {"an address over two lines",
         Text(72, 600, "<web.org/a_long_one/20") + Text(72, 588, "10.pdf>") + "72 598.9 132 0.5 re f\n",
         u"<web.org/a_long_one/20 10.pdf>"},
        {"digits with a line below them", Text(72, 600, ">10 20") + "72 598.9 36 0.5 re f\n" + Text(72, 588, "30 40"),
         u">10 20 30 40"},
        {"ticks", Text(72, 600, "A") + Text(102, 600, "#") + Text(72, 585, "B") + Text(102, 585, "="), u"A \u221A B ="},
        {"a struck sign", Text(72, 600, "x") + "1 Tz " + Text(83.5, 600, "\\001") + "100 Tz " + Text(84, 600, "="),
         u"x =\u0338"}};
    for (const auto& c : cases) {
        const Sheet sheet = SheetOf(Opened(c.content));
        EXPECT_EQ(WordsOf(sheet), c.words) << c.what;
        EXPECT_TRUE(sheet.pictures.empty()) << c.what;
    }
}

// TeX has fonts of bitmaps whose signs have no names.
TEST(DrawnBlocks, BulletsOfBitmapsAreBullets) {
    const std::string content = "BT /T 10 Tf 80 600 Td (\\210) Tj ET\n" + Text(100, 600, "word");
    // Built by hand, as Opened has no font T. The numbers again follow the order in this list: 6
    // is the font and 7 its one sign. The code \210 is octal for 136, which the font calls a136, a
    // name that says nothing. What is left is the shape: half the size of the font each way, so 5
    // by 5 at size 10, in front of a word.
    const OpenedPdf opened(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 500 700]/Contents 5 0 R/Resources<</Font<</F 4 0 R/T 6 0 R>>>>>>",
         "<</Type/Font/Subtype/Type1/BaseFont/Courier>>", PdfStreamText(content),
         "<</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]/FontMatrix[1 0 0 1 0 0]/FirstChar 136/LastChar 136/Widths[0.5]"
         "/Encoding<</Differences[136/a136]>>/CharProcs<</a136 7 0 R>>>>",
         PdfStreamText("0.5 0 0 0 0.5 0.5 d1 0 0 0.5 0.5 re f")}));
    EXPECT_EQ(WordsOf(SheetOf(opened)), u"\u2022 word");
}

}  // namespace tavro
