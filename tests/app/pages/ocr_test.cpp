/*
 * Drives the recognition of scanned pages through the application's own commands and dialogs, and
 * tests the picture functions beneath it directly. The Ocr tests build PDFs from page content, run
 * steps against the open document and compare its text, or that of the saved file, with a string.
 * Where a test needs a fixed answer, a shell script named tesseract takes the recogniser's place
 * and must be added before the document is worked on. The OcrPictures tests need no document: they
 * paint grey pixels by hand and look at what the functions make of boxes and words.
 */
#include "app/pages/ocr/ocr_run.h"
#include "app/pages/ocr/page_picture.h"
#include "app/pages/ocr/read_numbers.h"
#include "app/pages/ocr/unread_text.h"
#include "app/shell/navigation/find.h"
#include "app/shell/services/pages.h"
#include "app/shell/settings/settings.h"
#include "app/shell/state.h"
#include "paging.h"
#include "stand_in_programs.h"

namespace rireriredor {
namespace {

// The recogniser's table has one row for each word: level 5, five counters, then left, top, width,
// height, confidence and text. This word fills 200 to 500 across and 200 to 240 down. "$2" is the
// name of the output without its ending, so the script adds ".tsv" itself.
constexpr char kOneWord[] = R"(printf 'head\n5\t1\t1\t1\t1\t1\t200\t200\t300\t40\t90\tword\n' > "$2.tsv")";

// Has the same box and confidence as kOneWord, so after a second run only the text tells which
// reading is on the page.
constexpr char kAnotherWord[] = R"(printf 'head\n5\t1\t1\t1\t1\t1\t200\t200\t300\t40\t90\tother\n' > "$2.tsv")";

// Has to stand before the rest of a script: exec ends the shell after the list, so a question for
// the languages does not count as a run on a page. With other arguments the test fails and the
// shell goes on to the next line.
constexpr char kLanguages[] =
    "[ \"$1\" = --list-langs ] && exec printf 'List of 4 languages:\\neng\\nosd\\ndeu\\nscript/Latin\\n'\n";

class Ocr : public Paging {
  protected:
    // A picture of a line of text on pages of 300 by 100 points as they are shown.
    std::string Scan() const {
        Write("text.pdf", PagesPdf({{Line(20, 50, "Quiet harbour lights", 24), "/MediaBox[0 0 300 100]"}}));
        // At 144 dots an inch a point is two pixels, so 300 by 100 points give the 600 by 200
        // bytes that the inline image declares, one grey byte for each pixel.
        const Picture picture = PictureOf(Path("text.pdf"), 1, 144);
        const std::string image = " cm BI /W 600/H 200/BPC 8/CS/G ID " + picture.pixels + "\nEI";
        // The second matrix lays the picture on its side over x 50 to 150 and y 70 to 370, which
        // is just the crop box. /Rotate 90 then turns it upright, so both pages look the same
        // although their coordinates differ.
        return PagesPdf({{"300 0 0 100 0 0" + image, "/MediaBox[0 0 300 100]"},
                         {"0 300 -100 0 150 70" + image, "/MediaBox[20 40 400 500]/CropBox[50 70 150 370]/Rotate 90"}});
    }

    // The script is in place before Restart, and the document is opened after it, as pages A1 to
    // A3. A script that later replaces one of the same name works without another Restart.
    void StartWith(const std::string& script) {
        programs.Add("tesseract", kLanguages + script);
        Restart();
        Open(NumberedPdf("A", 3));
    }

    // What a recogniser says that finds one word on a page and has no French.
    static constexpr char kNoFrench[] = R"(case "$*" in *fra*)
        echo "Failed loading language 'fra'" >&2; exit 1;; esac
        )";

    StandInPrograms programs;
};

// FindNext raises the question about the missing text, and the two steps behind the lambda answer
// it while the lambda is still running. It ends only when the word was found on page 1 and the
// dialog is active again.
TEST_F(Ocr, TheFindDialogThatAskedHasTheKeyboardAgain) {
    Open(Scan());
    SetSearchText(u"harbour");
    // One step, because the driver gives the keyboard to the main window between steps.
    const auto search = [] {
        const auto findIsActive = [] { return GetActiveWindow() == App().find.dialog; };
        OpenFindDialog();
        ASSERT_TRUE(ui_test::PumpUntil(findIsActive, 20000));
        FindNext(true);
        ASSERT_TRUE(ui_test::PumpUntil([] { return App().find.page == 1; }, 60000));
        // Messages that are still waiting could activate another window, so they are handled
        // before the active window is looked at.
        ui_test::Pump();
        EXPECT_TRUE(ui_test::PumpUntil(findIsActive, 20000));
        SendMessageW(App().find.dialog, WM_CLOSE, 0, 0);
    };
    Run({search, "expect no searchable text", "press Yes"});
}

TEST_F(Ocr, FindOffersItAndEachWordLiesWhereItIsSeen) {
    const std::string scan = Open(Scan());
    SetSearchText(u"harbour lights");
    Run({"command find-next", "expect no searchable text", "press Yes"});
    EXPECT_TRUE(IsDocumentDirty() && !pages::HasUnreadPages());
    const std::string saved = Saved();
    for (const int page : {1, 2}) {
        // The words that were added must not be visible: each saved page has to look exactly like
        // the scan it came from.
        EXPECT_EQ(PictureOf(saved, page), PictureOf(scan, page));
        const std::vector<TextPiece> found = PageText(ActiveDocument(), page).FindAll(u"harbour", true);
        ASSERT_EQ(found.size(), 1u);
        tavro::PageGeometry geometry;
        tavro::GetPageGeometry(ActiveDocument(), page, &geometry);
        // The box of a found word is in the page's own coordinates. Taken through the crop box and
        // rotation it can be compared with the same numbers on both pages; shown coordinates count
        // down from the top, so the baseline stays at 50 and the tail of the "g" adds about 5.
        const tavro::Rect shown = geometry.UserToShown().Apply(found[0].lines.at(0).Box());
        EXPECT_NEAR(shown.x0, 87, 2);
        EXPECT_NEAR(shown.x1, 167, 1);
        EXPECT_NEAR(shown.y1, 55, 2);  // where the "g" of its line ends
    }
    // The size is that of the crop box before its turn: 150 - 50 by 370 - 70 gives 100x300, not
    // the 380 by 460 of the media box.
    EXPECT_EQ(PagesOf(saved), "Quietharbourlights[300x100] Quietharbourlights[100x300]@90");
}

// One page is empty and the other has a single stroked line. Neither counts as a scan, so the
// search ends with the plain answer and no offer.
TEST_F(Ocr, IsNotOfferedWhereThereAreNoPictures) {
    Open(PagesPdf({{}, {"0 0 m 600 700 l S"}}));
    SetSearchText(u"harbour");
    Run({"command find-next", "expect Not found: harbour", "press OK"});
}

// The same stroke is made twice on the scan: first it only brings the message, and after the
// recognition it marks the words. In the last document, which has text, a stroke that hits nothing
// has no step to answer a message, so none is expected.
TEST_F(Ocr, AStrokeOfTheHighlighterOverAScanSaysWhatMarksIt) {
    Open(Scan());
    Run({"command f-tool-highlight", "page 1 drag 20 55 200 55", "expect This page is a picture", "press OK",
         "page 1 click 20 55", "command f-ocr-recognize", "press Recognise", "press OK", "page 1 drag 20 55 200 55"});
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "/Highlight", Judge({"mutool", "show", Saved(), "pages/1/Annots/1"}));
    Open(PagesPdf({{Line(20, 50, "Quiet")}}));
    Run({"command f-tool-highlight", "page 1 drag 20 400 200 400"});  // beside the text
}

TEST_F(Ocr, AScanThatIsTurnedOrLiesAskewIsReadAsWell) {
    constexpr int kLines = 5;  // with less text the recogniser does not dare to tell
    std::string lines;
    // The baselines lie at 120, 96, 72, 48 and 24, each with the same eight words.
    for (int i = 0; i < kLines; ++i)
        lines += Line(20, 120 - 24 * i, "Quiet harbour lights shine over a narrow street", 12);
    Write("text.pdf", PagesPdf({{lines, "/MediaBox[0 0 300 150]"}}));
    // 216 dots an inch are three pixels a point, hence 900 by 450 for a page of 300 by 150.
    const Picture picture = PictureOf(Path("text.pdf"), 1, 216);
    const std::string image = " cm BI /W 900/H 450/BPC 8/CS/G ID " + picture.pixels + "\nEI";
    // The first matrix turns the picture by half a turn, the second by a quarter. The third leans
    // it clockwise by 5 degrees: 300 times cosine and sine give 298.9 and 26.15, 150 times sine
    // and cosine give 13.07 and 149.4.
    Open(PagesPdf({{"-300 0 0 -150 300 150" + image, "/MediaBox[0 0 300 150]"},
                   {"0 300 -150 0 150 0" + image, "/MediaBox[0 0 150 300]"},
                   {"298.9 -26.15 13.07 149.4 10 40" + image, "/MediaBox[0 0 330 220]"}}));  // 5 degrees
    // Eight words on five lines of three pages make the 120 words, so a single lost or split word
    // shows in the message.
    Run({"command f-ocr-recognize", "set Recognise = All pages", "set Resolution = 300 dpi (accurate)",
         "press Recognise", "expect Recognised 3 page(s), 120 words", "press OK"});
    const std::vector<TextPiece> found = PageText(ActiveDocument(), 1).FindAll(u"lights", true);
    ASSERT_EQ(found.size(), static_cast<size_t>(kLines));
    const tavro::Rect box = found[0].lines.at(0).Box();  // upright it would begin at 98, on the baseline 120
    // Half a turn takes x to 300 - x and y to 150 - y. The left edge 98 of the word becomes its
    // right edge 202, and its lower edge 117, three below the baseline, becomes the upper edge 33.
    EXPECT_NEAR(box.x1, 300 - 98, 3);
    EXPECT_NEAR(box.y1, 150 - 117, 3);
    EXPECT_EQ(PageText(ActiveDocument(), 2).FindAll(u"narrow street", true).size(), static_cast<size_t>(kLines));
    const std::vector<TextPiece> askew = PageText(ActiveDocument(), 3).FindAll(u"street", true);
    ASSERT_EQ(askew.size(), static_cast<size_t>(kLines));
    const tavro::Rect street = askew[0].lines.at(0).Box();
    // The middle of the upright word as a share of the picture, 0.84 across and 0.82 up, is put
    // through the matrix of page 3. That gives x = 10 + 251.1 + 10.7 = 271.8 and y = 40 - 22.0 +
    // 122.5 = 140.5.
    const double middle = (street.x0 + street.x1) / 2, right = 252 / 300.0,
                 up = 123 / 150.0;  // upright it is at 252 123
    EXPECT_NEAR(middle, 10 + 298.9 * right + 13.07 * up, 3);
    EXPECT_NEAR((street.y0 + street.y1) / 2, 40 - 26.15 * right + 149.4 * up, 3);
    // The words of all three pages went in as one step, so a single undo leaves nothing more to
    // undo and the pages count as unread again.
    Undo();
    EXPECT_TRUE(!CanUndo() && pages::HasUnreadPages());
}

// Some programs draw each letter as a shape. To whoever searches that is a scan, and a drawing is none.
TEST_F(Ocr, LettersThatAreDrawnAsShapesAreAPageWithoutText) {
    std::string letters, grid;
    // Two rows of twenty shapes, 12 points apart, at y 600 and 580. Each is 9 high and between 4
    // and 8 wide, because i % 5 moves the right edge.
    for (int i = 0; i < 40; ++i) {
        const std::string x = std::to_string(40 + 12 * (i % 20)), y = std::to_string(600 - 20 * (i / 20));
        const std::string right = std::to_string(44 + 12 * (i % 20) + i % 5), top = std::to_string(609 - 20 * (i / 20));
        letters += x + " " + y + " m " + x + " " + top + " " + right + " " + top + " " + right + " " + y + " c f\n";
        // As wide as the step from shape to shape and as high as the step between rows, so these
        // boxes touch and form a grid.
        grid += x + " " + y + " 12 20 re S\n";
    }
    Open(PagesPdf({{letters}}));
    EXPECT_TRUE(pages::HasUnreadPages() && pages::IsPageUnread(1));
    Open(PagesPdf({{grid}}), "grid.pdf");
    EXPECT_FALSE(pages::HasUnreadPages());
    // The shapes are the same as in the first document; one line of real text is enough for the
    // page not to count as unread.
    Open(PagesPdf({{letters + Line(72, 100, "And some words to read")}}), "both.pdf");
    EXPECT_FALSE(pages::HasUnreadPages());
}

// The recogniser takes the columns for text, drops those of single digits and joins rules with their neighbours.
TEST_F(Ocr, ATableOfSingleDigitsIsReadRowByRow) {
    const std::vector<std::string> rows[] = {
        {"Pos", "Item", "Qty", "Box", "Price", "Amount"},   {"1", "Whiteboard", "7", "9", "17.63", "123.41"},
        {"2", "Whiteboard", "8", "8", "67.34", "538.72"},   {"3", "Monitor", "6", "4", "96.58", "579.48"},
        {"4", "Ring binder", "3", "9", "47.17", "141.51"},  {"5", "Stapler", "5", "5", "88.25", "441.25"},
        {"6", "Office chair", "5", "6", "17.18", "185.90"}, {"7", "Office chair", "8", "2", "92.71", "741.68"}};
    std::string content = Line(57, 372, "Thank you for your order of 3 March.", 10) + "0.5 w ";
    int y = 340;
    for (const std::vector<std::string>& row : rows) {
        const bool isHeading = y == 340;
        // The heading has x positions of its own, since its words are wider than the digits below.
        // A row may have no more than the six cells that there are positions for.
        const int columns[] = {isHeading ? 74 : 86, 97, isHeading ? 265 : 275, isHeading ? 312 : 324, 376, 450};
        for (size_t i = 0; i < row.size(); ++i) content += Line(columns[i], y, row[i], 10);
        content += "57 " + std::to_string(y - 5) + " m 490 " + std::to_string(y - 5) + " l S ";
        y -= 17;
    }
    Write("text.pdf", PagesPdf({{content, "/MediaBox[0 0 600 400]"}}));
    const Picture picture = PictureOf(Path("text.pdf"), 1, 144);
    Open(PagesPdf(
        {{"600 0 0 400 0 0 cm BI /W 1200/H 800/BPC 8/CS/G ID " + picture.pixels + "\nEI", "/MediaBox[0 0 600 400]"}}));
    Run({"command f-ocr-recognize", "press Recognise", "expect Recognised 1 page(s)", "press OK"});
    // The picture was drawn from text.pdf, so that file is also the expected answer: a digit that
    // is lost or put into another row makes the two differ.
    EXPECT_EQ(Pages(), PagesOf(Path("text.pdf")));
}

// Far from all other text, the amounts were taken for nothing.
TEST_F(Ocr, AReceiptKeepsItsAmounts) {
    const std::pair<const char*, const char*> rows[] = {{"Whole milk", "1.15"},    {"Rye bread", "3.40"},
                                                        {"Butter", "2.69"},        {"Apples", "3.59"},
                                                        {"Coffee beans", "12.99"}, {"TOTAL", "23.82"}};
    std::string content = Line(20, 180, "SEASIDE MARKET", 10);
    int y = 150;
    for (const auto& [item, amount] : rows) {
        // The amounts end at about 205, with 5 points for each character: "1.15" starts at 185 and
        // "12.99" at 180. This leaves the wide gap between item and amount.
        content += Line(20, y, item, 10) + Line(205 - 5 * static_cast<int>(std::string(amount).size()), y, amount, 10);
        y -= 13;
    }
    Write("text.pdf", PagesPdf({{content, "/MediaBox[0 0 220 210]"}}));
    const Picture picture = PictureOf(Path("text.pdf"), 1, 144);
    Open(PagesPdf(
        {{"220 0 0 210 0 0 cm BI /W 440/H 420/BPC 8/CS/G ID " + picture.pixels + "\nEI", "/MediaBox[0 0 220 210]"}}));
    // Two words of the heading, nine of the items and six amounts make 17.
    Run({"command f-ocr-recognize", "press Recognise", "expect Recognised 1 page(s), 17 words", "press OK"});
    EXPECT_EQ(Pages(), PagesOf(Path("text.pdf")));
}

// On photographs.
TEST(OcrPictures, PaleInkIsLookedForAsWell) {
    pages::GreyPicture picture{200, 40};
    picture.pixels.assign(picture.Row(picture.height), 0xFF);
    // Two groups of three letters with a wide gap between them. Only the left one, from 10 to 48,
    // is handed over as read, so the right one has to come back as a single unread text of three
    // letters.
    for (const size_t left : {10, 24, 38, 120, 134, 148}) {
        for (size_t i = 0; i < 20; ++i) {  // "L"
            for (size_t k = 0; k < (i < 17 ? 3 : 10); ++k) picture.pixels[(10 + i) * 200 + left + k] = 150;
        }
    }
    const std::vector<pages::ReadLine> read{{{.box = {10, 10, 48, 30}, .text = u"LLL", .confidence = 95}}};
    pages::BlackenInk(picture, read);
    const std::vector<pages::UnreadText> unread = pages::FindUnreadText(picture, 2, read);
    ASSERT_EQ(unread.size(), 1u);
    EXPECT_EQ(unread[0].letters, 3);
}

// The recogniser drops the point of one number in thirty, and is sure of it.
TEST(OcrPictures, ANumberHasThePointsAndCommasOfThePicture) {
    using Dots = std::vector<tavro::Rect>;
    // Between first and second the gap is 12, as wide as a digit; near leaves only 6, where a
    // speck is no sign of a lost point.
    const tavro::Rect first{10, 10, 22, 30}, second{34, 10, 46, 30}, near{28, 10, 40, 30};
    // The point and the comma both start three rows above the digits' lower edge at 30; the comma
    // differs only by reaching down to 34.
    const tavro::Rect point{26, 27, 29, 30}, comma{26, 27, 29, 34}, above{26, 16, 29, 19}, dash{24, 19, 31, 21};
    const tavro::Rect upper{34, 10, 46, 18}, lower{34, 20, 46, 30};  // of a broken digit
    const struct {
        const char* what;
        Dots ink;
        const char16_t *read, *text;
        // What TakeSeparators has to return. In each case below where it is false the text also
        // stays as it was read: a doubt is reported and not settled by a guess.
        bool isSure = true;
    } cases[] = {
        {"a lost point", {first, point, second}, u"75", u"7.5"},
        {"a lost comma", {first, comma, second}, u"75", u"7,5"},
        {"a point that became a colon", {first, point, second}, u"7:5", u"7.5"},
        {"a colon", {first, point, above, second}, u"7:5", u"7:5"},
        {"a dash", {first, dash, second}, u"7-5", u"7-5"},
        {"dust between digits", {first, {24, 27, 27, 30}, near}, u"75", u"75"},
        {"a comma that touches its digit", {first, second}, u"7,5", u"7,5"},
        {"a comma for a point", {first, point, second}, u"7,5", u"7,5", false},
        {"digits that are far apart, as each 1 is in many types", {first, second}, u"11", u"11"},
        {"a small letter of the next word", {first, {34, 15, 46, 30}}, u"85", u"85", false},
        {"two points", {first, {24, 27, 27, 30}, {29, 27, 32, 30}, second}, u"1..5", u"1..5"},
        {"a line below", {first, {24, 32, 33, 34}, second}, u"7_5", u"7_5"},
        {"a letter for a digit", {first, point, second}, u"L5", u"L5", false},
        {"a unit", {first, second}, u"7m", u"7m"},
        {"a lost point beside a broken digit",
         {first, point, second, {50, 10, 54, 30}, {56, 10, 60, 30}},
         u"750",
         u"750",
         false},
        {"a broken digit", {first, upper, lower}, u"75", u"75"},
    };
    // Pale ink has to lead to the same answers as black ink.
    for (const int grey : {0, 150}) {
        for (const auto& c : cases) {
            pages::GreyPicture picture{80, 50};
            picture.pixels.assign(picture.Row(picture.height), 0xFF);
            for (const tavro::Rect& box : c.ink) {
                for (double y = box.y0; y < box.y1; ++y)
                    std::fill_n(picture.pixels.begin() + static_cast<ptrdiff_t>(y * 80 + box.x0),
                                static_cast<size_t>(box.Width()), static_cast<uint8_t>(grey));
            }
            // One box serves all cases and reaches to 62, so that it also holds the broken digit
            // that ends at 60. TakeSeparators changes the text of this word in place.
            pages::ReadWord word{{10, 10, 62, 30}, c.read, 95};
            EXPECT_EQ(pages::TakeSeparators(picture, word), c.isSure) << c.what;
            EXPECT_EQ(base::EncodeUtf8(word.text), base::EncodeUtf8(c.text)) << c.what;
        }
    }
}

// As the recogniser often gives it to an "a": from the gap before the letter on, and down into the next line.
TEST(OcrPictures, ALetterWhoseBoxIsWrongIsNotReadAgain) {
    pages::GreyPicture picture{200, 80};
    picture.pixels.assign(picture.Row(picture.height), 0xFF);
    const auto draw = [&](size_t left, size_t top, size_t bottom) {  // an "L", its lines apart
        for (size_t y = top; y < bottom; ++y) {
            for (size_t x = left; x < left + (y + 4 < bottom ? 3 : 10); ++x) picture.pixels[y * 200 + x] = 0;
        }
        // Clears the row above the foot, so each letter consists of two pieces of ink that do not
        // touch. With a bottom of 30 the stem ends at row 24 and the foot begins at row 26.
        std::fill_n(picture.pixels.begin() + static_cast<ptrdiff_t>((bottom - 5) * 200 + left), 10, uint8_t{0xFF});
    };
    for (const size_t left : {10, 24, 38, 120, 134, 148}) draw(left, 10, 30);
    draw(80, 16, 30);
    for (const size_t left : {60, 74, 88}) draw(left, 45, 65);
    // The box given to the "a" holds only the first column of its ink, which starts at 80, and
    // reaches down to 50, into the line that begins at 45. The fitted box must take in the whole
    // letter and nothing of that line.
    std::vector<pages::ReadLine> lines{
        {{{10, 10, 48, 30}, u"LLL", 95}, {{68, 10, 81, 50}, u"a", 95}, {{120, 10, 158, 30}, u"LLL", 95}},
        {{{60, 45, 98, 65}, u"LLL", 95}}};
    pages::FitWordsToInk(picture, lines);
    EXPECT_EQ(lines[0][1].box, (tavro::Rect{80, 16, 90, 30}));
    EXPECT_TRUE(lines[0][1].IsSure());
    EXPECT_TRUE(pages::FindUnreadText(picture, 2, lines).empty());
    // The third letter starts at 38 and now lies outside the box. A single letter beside a word
    // that was read is not reported as unread text.
    lines[0][0].box.x1 = 36;  // without the last letter
    EXPECT_TRUE(pages::FindUnreadText(picture, 2, lines).empty());
    // One that was read out of two lines
    lines[0].pop_back();
    // This takes the place of the "a", which is the last word left in the line. Its box spans both
    // lines of letters, 10 to 30 and 45 to 65, so the word must become unsure in spite of its
    // confidence of 95.
    lines[0][1] = {{120, 10, 158, 65}, u"LLL", 95};
    for (const size_t left : {120, 134, 148}) draw(left, 45, 65);
    pages::FitWordsToInk(picture, lines);
    EXPECT_FALSE(lines[0][1].IsSure());
}

// The grain of the paper may hide all words from the recogniser.
TEST_F(Ocr, APictureOfTextThatGivesNoWordIsReadOnceMore) {
    // The first way of reading gives a table without words, any other way gives one word. The
    // space behind the 1 keeps modes such as 11 from matching.
    StartWith(std::string("case \"$*\" in *'--psm 1 '*) exec echo head > \"$2.tsv\";; esac\n") + kOneWord);
    Open(Scan(), "scan.pdf");
    Run({"command f-ocr-recognize", "press Recognise", "expect Recognised 1 page(s)", "press OK"});
}

TEST_F(Ocr, ReadsThePageAloneWhateverItsColour) {
    // Blue paper with one black bar, a second one below a comment.
    Open(PagesPdf({{"0.4 0.6 0.9 rg 0 0 300 200 re f 0 g 100 100 80 8 re f 100 50 80 8 re f",
                    "/MediaBox[0 0 300 200]/Annots[<</Subtype/Square/Rect[90 40 190 70]/IC[1 0 0]/C[1 0 0]>>]"}}));
    const std::atomic<bool> cancel = false;
    // With a scale of 2, each point becomes two pixels, which is why the lambda below doubles its
    // coordinates.
    const pages::GreyPicture picture = pages::PictureForOcr(ActiveDocument(), 1, 2, cancel);
    const auto at = [&](int32_t x, int32_t y) {
        return picture.pixels.at(picture.Row(2 * y) + static_cast<size_t>(2 * x));
    };
    // Rows count from the top of a page 200 high: the bars at 100 to 108 and 50 to 58 have their
    // middles near 96 and 146. Ten rows higher there is only paper, which must come out nearly
    // white; the second of these places also lies under the red comment.
    for (const int32_t y : {96, 146}) {
        EXPECT_EQ(at(140, y), 0);
        EXPECT_GT(at(140, y - 10), 250);
    }
}

// The two characters "A2" are too few to make page 2 a page with text, so it is read, while the
// typed line keeps page 1 out. Without a choice of pages only the current one, page 1, is tried.
TEST_F(Ocr, PagesThatHaveTextAreLeftOut) {
    programs.Add("tesseract", std::string(kLanguages) + kOneWord);
    Restart();
    Open(PagesPdf({{Line(72, 700, "A page that was typed")}, {Line(72, 700, "A2")}}));
    Run({"command f-ocr-recognize", "press Recognise", "expect The page has text already", "press OK",
         "command f-ocr-recognize", "set Recognise = All pages", "press Recognise",
         "expect Recognised 1 page(s), 1 words", "expect they have text already: 1 page.", "press OK"});
    EXPECT_EQ(Pages(), "Apagethatwastyped A2word");
    // Once more: the word takes its own place, and one step brings the old one back.
    programs.Add("tesseract", std::string(kLanguages) + kAnotherWord);
    Run({"command f-ocr-recognize", "set Recognise = All pages", "press Recognise",
         "expect What had been recognised before was replaced: 1 page.", "press OK"});
    EXPECT_EQ(Pages(), "Apagethatwastyped A2other");
    Undo();
    EXPECT_EQ(Pages(), "Apagethatwastyped A2word");
    // It also stays where nothing is found.
    programs.Add("tesseract", std::string(kLanguages) + "echo head > \"$2.tsv\"");
    Run({"command f-ocr-recognize", "set Recognise = All pages", "press Recognise", "expect Nothing was changed",
         "press OK"});
    EXPECT_EQ(Pages(), "Apagethatwastyped A2word");
}

// A table whose numbers are missing or wrong must not pass for a whole one, nor be added up. However sure the
// recogniser is, "1Z,50" is not there when it is read by itself.
TEST_F(Ocr, TellsHowManyWordsWereTooUnclear) {
    // "A1" stands on the page as text, and a rule of the table is no word.
    StartWith(R"(word() { printf "5\t1\t1\t1\t$1\t1\t$2\t$3\t40\t40\t$4\t$5\n"; }
        { word 1 400 400 95 Rent; word 1 500 400 95 1Z,50; word 1 600 400 50 EUR; word 1 700 400 50 '|'
          word 2 400 500 95 Tax; word 3 800 500 50 7; word 5 500 500 50 8; word 4 196 1902 50 Al; } > "$2.tsv")");
    // On each of the two pages five words remain: Rent, 1Z,50, EUR, Tax and 8. Three of them are
    // unclear, two of these with digits, and the 7 is left out, which gives the sums 10, 6, 4 and
    // 2.
    Run({"command f-ocr-recognize", "set Recognise = Page range (below)", "set Pages (e.g. 1-3,7) = 1,3",
         "press Recognise", "expect Recognised 2 page(s), 10 words",
         "expect Unclear, and perhaps wrong: 6 words, 4 with digits, on pages 1, 3. Those with digits have \"?\" "
         "behind them.",
         "expect Left out, because they were too unclear: 2 words, 2 with digits, on pages 1, 3.", "press OK"});
    EXPECT_EQ(Pages(), "A1Rent1Z,50?EURTax8? A2 A3Rent1Z,50?EURTax8?");
}

TEST_F(Ocr, ALanguageThatIsNotInstalledIsNamedAndNotRemembered) {
    // French is missing from the list of languages, and the script would fail for it too. The
    // dialog stays open behind the message, so the second try only changes the language.
    StartWith(std::string(kNoFrench) + kOneWord);
    Run({"command f-ocr-recognize", "set Language (tesseract code) = fra", "press Recognise",
         "expect The language \"fra\" is not installed. The package tesseract-ocr-fra brings it.", "press OK",
         "set Language (tesseract code) = eng", "press Recognise", "expect 1 words", "press OK"});
    EXPECT_EQ(pages::RecognitionLanguage(), u"English");
}

TEST_F(Ocr, OffersTheInstalledLanguagesByNameAndKeepsTheirCodes) {
    StartWith(kOneWord);
    const auto language = [] { return ReadSettingString(u"ocrLang", u""); };
    Run({"command f-ocr-recognize", "expect English (eng)",
         "set Language (tesseract code) = German and English (deu+eng)", "press Recognise", "press OK"});
    EXPECT_EQ(language(), u"deu+eng");
    Run({"command f-prefs-dialog", "expect German and English (deu+eng)", "set OCR language = German (deu)",
         "press OK"});
    EXPECT_EQ(language(), u"deu");
    // The codes are kept in the order in which they were typed. This order has no entry with a
    // name, so the dialog shows the codes themselves.
    Run({"command f-prefs-dialog", "set OCR language = eng+deu", "press OK", "command f-prefs-dialog", "expect eng+deu",
         "press OK"});
    EXPECT_EQ(language(), u"eng+deu");
}

TEST_F(Ocr, APageThatFailsDoesNotStopTheOthersAndOneUndoTakesTheWords) {
    // The first run leaves a file behind and fails, so page 1 fails and the later runs give a
    // word. The watermark comes first as a step of its own, to show that one undo takes back the
    // words and nothing else.
    StartWith(std::string("[ -e \"$HERE/ran\" ] || { touch \"$HERE/ran\"; exit 3; }\n") + kOneWord);
    Run({"command f-watermark-add", "set Text = x", "set Rotation (degrees) = 0", "press Add",
         "command f-ocr-recognize", "set Recognise = All pages", "press Recognise",
         "expect Recognised 2 page(s), 2 words", "expect Some pages failed: tesseract exit code 3", "press OK"});
    EXPECT_EQ(Pages(), "A1x A2xword A3xword");
    Undo();
    EXPECT_EQ(Pages(), "A1x A2x A3x");
    Undo();
    EXPECT_EQ(Pages(), "A1 A2 A3");
}

TEST_F(Ocr, CancelKeepsThePagesThatWereDone) {
    // Page 1 gets its word from the first run, and the next run hangs until Cancel is pressed.
    // Further readings of a page fail at once, so that they neither use up the first run nor hang.
    StartWith(std::string("case \"$*\" in *--psm\\ 1*) ;; *) exit 1; esac\n"  // a page's further readings
                          "[ -e \"$HERE/ran\" ] && exec sleep 600\ntouch \"$HERE/ran\"\n") +
              kOneWord);
    Run({"command f-ocr-recognize", "set Recognise = All pages", "press Recognise",
         "expect Recognising page 2  (2 of 3)...", "press Cancel", "expect Cancelled -- the remaining", "press OK"});
    EXPECT_EQ(Pages(), "A1word A2 A3");
}

TEST_F(Ocr, ARecogniserThatHangsOrIsGoneChangesNothing) {
    StartWith("exec sleep 600");
    // The short limit replaces the usual wait, while the wording of the message stays the same. A
    // program that cannot be started is reported as exit code -1.
    const pages::OcrOptions hanging{.recogniser = programs.Path("tesseract"),
                                    .timeLimit = std::chrono::milliseconds(50)};
    EXPECT_EQ(pages::RunOcr({1}, hanging).firstError, u"tesseract did not finish within 5 minutes and was stopped");
    EXPECT_EQ(pages::RunOcr({1}, {.recogniser = Path("gone")}).firstError, u"tesseract exit code -1");
    // The whole entry is taken as the name of a language, so options typed behind it are refused
    // and do not reach the command line.
    Run({"command f-ocr-recognize", "set Language (tesseract code) = eng -c x=1", "press Recognise",
         "expect The language \"eng -c x=1\" is not installed", "press OK", "press Cancel"});
    EXPECT_FALSE(IsDocumentDirty());

    // The search path has to be changed before Restart, so that the application starts where no
    // recogniser can be found. The command is then disabled, which is why MakeSearchable is called
    // directly.
    const ScopedVariable nothingInstalled("PATH", Path(""));
    Restart();
    Open(NumberedPdf("A", 1));
    EXPECT_FALSE(IsEnabled("f-ocr-recognize"));
    Run({[] { EXPECT_FALSE(pages::MakeSearchable()); }, "expect is not installed", "press OK"});
}

}  // namespace
}  // namespace rireriredor
