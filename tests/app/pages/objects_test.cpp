/*
 * Drives the editor with scripted steps and checks what editing objects and text leaves in a PDF.
 * A test usually builds a small page from raw content, opens it, switches an edit mode on, and
 * clicks, drags, presses keys or fills the dialog at places given in the page's own unturned
 * coordinates, from the lower left corner. The result is then saved and judged by its rendered
 * picture, extracted text, annotations or the output of outside tools. Pictures count their rows
 * from the top, so on a page 792 high a baseline at 700 is row 92. Often the expected result is a
 * second file, written as the edit should leave the page, so no stored images are needed. Undo is
 * checked in the same way: the picture equals the first one and CanUndo() turns false where the
 * step was the only one.
 */
#include "paging.h"

#include "app/chrome/command_names.h"
#include "engine/api/annotations.h"
#include "platform/base/system_fonts.h"

namespace rireriredor {
namespace {

using Objects = Paging;
constexpr COLORREF kBlue = RGB(0, 0, 255), kWhite = RGB(255, 255, 255);

// The layout and the turned view are set before the drags, so the same page coordinates go through
// each combination of page and view rotation. The object must leave 320, 320 white and arrive 60
// to the right and 30 up, at 380, 350, measured on the page and not on the screen.
TEST_F(Objects, ADraggedObjectFollowsThePointerHoweverPageAndViewAreTurned) {
    const std::string original = Open(AwkwardPages());
    SetPageLayout(LayoutMode::ContinuousFacing);
    RotateView(90);
    Run({"command f-edit-object 3"});
    for (int page = 1; page <= kAwkwardPages; ++page) {
        Run({"page " + std::to_string(page) + " drag 320 320 380 350"});
        EXPECT_EQ(PixelAt(page, 380, 350), kBlue) << page;
        EXPECT_EQ(PixelAt(page, 320, 320), kWhite) << page;
    }
    while (CanUndo()) Run({"command f-edit-undo"});
    // The loop above has undone step after step until none was left, so this file must look like
    // the opened one on each page, not just on the one that was dragged last.
    const std::string saved = Saved();
    for (int page = 1; page <= kAwkwardPages; ++page) EXPECT_EQ(PictureOf(saved, page), PictureOf(original, page));
}

// The font size is 1 and the matrix enlarges it by 24, so distances inside the text object are
// enlarged as well: the 3 before the second word means 72 points. A move that forgot the matrix
// would be off by that factor, or would take the second word along.
TEST_F(Objects, TextWhoseSizeIsInItsMatrixLandsWhereItIsDropped) {
    const auto edgesOfWords = [](const std::string& path) {
        const std::string words = Judge({"pdftotext", "-bbox", path, "-"});
        // Picks xMin, yMin, xMax and yMax of each word in the order in which pdftotext prints
        // them. A word thus gives four numbers, even places being x and odd ones y, and the two
        // words of this page give eight.
        const std::regex edge(R"re([xy]M(?:in|ax)="([\d.]+)")re");
        std::vector<double> edges;
        for (std::sregex_iterator at(words.begin(), words.end(), edge), end; at != end; ++at) {
            edges.push_back(std::stod(at->str(1)));
        }
        return edges;
    };
    std::vector<double> expected =
        edgesOfWords(Open(PagesPdf({{"BT /F 1 Tf 24 0 0 24 100 600 Tm (one) Tj 3 0 Td (two) Tj ET"}})));
    ASSERT_EQ(expected.size(), 8u);
    // Only the first four numbers change, which belong to "one". The drag from 110, 606 to 160,
    // 706 goes 50 right and 100 up; pdftotext counts y from the top, so up is minus 100. The edges
    // of "two" must stay as they were.
    for (const size_t edge : {0, 1, 2, 3}) expected[edge] += edge % 2 ? -100 : 50;
    Run({"command f-edit-text", "page 1 drag 110 606 160 706"});
    const std::vector<double> edges = edgesOfWords(Saved());
    ASSERT_EQ(edges.size(), expected.size());
    for (size_t i = 0; i < edges.size(); ++i) EXPECT_NEAR(edges[i], expected[i], 1) << i;
}

// The click is inside both the grey square of 300 points and the black one of 20, and the smaller
// one must be taken although both are under the pointer. The page is turned by 90 degrees, so the
// arrows have to follow what is seen and not the axes of the page.
TEST_F(Objects, KeysMoveTheSmallestObjectUnderThePointerAsItIsSeen) {
    const std::string original = Open(PagesPdf({{"0.5 g 100 100 300 300 re f 0 g 200 200 20 20 re f", "/Rotate 90"}}));
    Run({"command f-edit-object 0", "page 1 click 210 210", "key Shift+Right", "key Shift+Right", "key Shift+Right",
         "key Up"});
    // Seen on the turned page, the square covers 200 to 220 both ways. Three times Shift+Right is
    // 30 points, which gives 230 to 250 across, and one Up gives 199 to 219 down. The box holds
    // the old and the new place together: 200 to 250 and 199 to 220.
    EXPECT_EQ(Difference(PictureOf(original, 1), PictureOf(Saved(), 1)), (tavro::Rect{200, 199, 250, 220}));
    // Esc lets go of the object, so neither Delete nor Left may find something to work on. The
    // difference must therefore be exactly the same as before.
    Run({"key Esc", "key Delete", "key Left"});
    EXPECT_EQ(Difference(PictureOf(original, 1), PictureOf(Saved(), 1)), (tavro::Rect{200, 199, 250, 220}));
}

TEST_F(Objects, ArrowKeysInARowAreOneStepForUndo) {
    const std::string original = Open(PagesPdf({{"100 100 50 50 re f 300 300 50 50 re f"}}));
    // The drag comes first and the keys follow on the same object. Undo and redo right after them
    // must take back and restore the key run as one piece, which is why the picture is kept
    // before.
    Run({"command f-edit-object 0", "page 1 drag 310 310 320 310", "key Right", "key Right", "key Shift+Up"});
    const Picture moved = PictureOf(Saved(), 1);
    Run({"command f-edit-undo", "command f-edit-redo"});
    EXPECT_EQ(PictureOf(Saved(), 1), moved);
    // Choosing another object ends the first run of keys, so these two presses begin a step of
    // their own.
    Run({"page 1 click 110 110", "key Up", "key Up"});
    int steps = 0;
    for (; CanUndo(); ++steps) Undo();
    // One step for the drag, one for the three keys on the first object and one for the two keys
    // on the second. Six moves thus leave three steps.
    EXPECT_EQ(steps, 3);
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(original, 1));
}

// The three lines hold the same words, so the one to be replaced can be told only by its place.
// The quote operator goes to the next line by the leading of 12, which puts the baselines at 700,
// 688 and 676; the click at 690 is on the second.
TEST_F(Objects, TheTextThatWasPickedIsReplacedAndNoOther) {
    Open(PagesPdf({{"BT /F 12 Tf 12 TL 72 700 Td (Pay ten) Tj (Pay ten) ' (Pay ten) ' ET"}}));
    Run({"command f-edit-text", "page 1 click 90 690 double", "expect Text object", "set Text = Pay two",
         "press Apply"});
    EXPECT_EQ(Pages(), "PaytenPaytwoPayten");
    // The character is a private-use one for which no font is expected to have a shape, so the
    // replacement fails. A failure must not leave a step behind: the undo that follows has to
    // reach the earlier change to "Pay two", which the next check shows.
    Run({"page 1 click 90 690 double", "set Text = \U0010FFF0", "press Apply", "expect could not be replaced",
         "press OK", "command f-edit-undo"});
    EXPECT_EQ(Pages(), "PaytenPaytenPayten");
    // Applying the dialog with its text as it was is no edit and must not add an empty step.
    Run({"page 1 click 90 690 double", "press Apply"});
    EXPECT_FALSE(CanUndo());
}

// Screen readers read what the tags say, and whoever looks for it finds it there.
TEST_F(Objects, TheTagsDoNotKeepTheWordsAndPicturesThatWereTakenOut) {
    // The strings become objects 1, 2, 3 and so on, as the references show: 4 is the page content,
    // 6 the root of the tags and 7 to 9 its three elements. Each element belongs to one marked
    // piece of the page by its number, and the first repeats the salary twice more, as actual text
    // and as a description.
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/MarkInfo<</Marked true>>/StructTreeRoot 6 0 R>>",
                   "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/StructParents 0"
                   "/Resources<</Font<</F 5 0 R>>>>>>",
                   PdfStreamText("/P<</MCID 0>>BDC " + Line(72, 700, "Salary 90000") +
                                 "EMC /Figure<</MCID 1>>BDC 72 560 120 60 "
                                 "re f EMC /P<</MCID 2>>BDC " +
                                 Line(72, 400, "Town") + "EMC"),
                   "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
                   "<</Type/StructTreeRoot/K[7 0 R 8 0 R 9 0 R]/ParentTree<</Nums[0[7 0 R 8 0 R 9 0 R]]>>>>",
                   "<</Type/StructElem/S/P/P 6 0 R/Pg 3 0 R/K 0/ActualText(Salary 90000)/Alt(The salary is 90000)>>",
                   "<</Type/StructElem/S/Figure/P 6 0 R/Pg 3 0 R/K 1/Alt(Signature of the manager)>>",
                   "<</Type/StructElem/S/P/P 6 0 R/Pg 3 0 R/K 2/Alt(Where they met)>>"}));
    // Rewrites a fresh save with its streams and objects readable, so that a plain search sees
    // page content and tag strings alike. It saves anew on each call; a result that was kept from
    // before an edit would say nothing about it.
    const auto written = [this] { return Judge({"qpdf", "--qdf", "--object-streams=disable", Saved(), "-"}); };
    Run({"command f-edit-text", "page 1 click 130 703 double", "set Text = 100", "press Apply"});
    std::string file = written();
    // One search covers three places: the words on the page, the actual text and the description.
    // A single one that was left behind makes it fail.
    EXPECT_EQ(file.find("90000"), file.npos);
    EXPECT_NE(file.find("(Signature of the manager)"), file.npos) << "the picture is still there";
    // The filled rectangle that stands for the picture reaches from 72 to 192 and from 560 to 620,
    // so this click is on it. Its description has to go now, while that of the third element
    // stays.
    Run({"command f-edit-object 0", "page 1 click 100 590", "key Delete"});
    file = written();
    EXPECT_EQ(file.find("Signature"), file.npos);
    EXPECT_NE(file.find("(Where they met)"), file.npos);
}

// After a double click, "type" writes over the word that is selected in the dialog, while "set
// Text" fills the whole field. These cases use the first to show which letters count as one word.
TEST_F(Objects, ADoubleClickIsOnTheWordThatTypingReplaces) {
    Open(PagesPdf({{Line(72, 700, "\"We\" recieve 1,140.00 EUR") + Line(72, 650, "ab")}}));
    Run({"command f-edit-text", "page 1 click 115 703 double", "type receive", "press Apply"});
    // Pages() gives the text without its blanks, so the corrected word appears between its
    // neighbours without a gap.
    EXPECT_EQ(Pages(), "\"We\"receive1,140.00EURab");
    // A save does not end the mode.
    Run({"command f-file-save", "page 1 click 150 703 double", "type 9", "press Apply", "page 1 click 80 703 double",
         "type You", "press Apply", "page 1 click 84 653 double", "type c", "press Apply"});
    // The quotes stay, so they are not part of the word between them, while 1,140.00 goes as a
    // whole in spite of its comma and point. The last click reaches the second line, where "ab" is
    // the only word.
    EXPECT_EQ(Pages(), "\"You\"receive9EURc");
    // What is typed behind the word stands there, and not in front of the next column.
    Open(PagesPdf({{"BT /F 12 Tf 72 700 Td [(Oak )-8000(52 )] TJ ET"}}), "row.pdf");
    // The gap of 8000 thousandths at 12 points is 96 points wide, so "52" stands near 193. "Oak "
    // ends near 97 and "new" must follow there, up to about 119. The second click at 108 hits it
    // only if it was put behind its word and not before the number.
    Run({"command f-edit-text", "page 1 click 80 703 double", "type Oak new", "press Apply",
         "page 1 click 108 703 double", "type old", "press Apply"});
    EXPECT_EQ(Pages(), "Oakold52");
    // Without the last number the others are where they were.
    Open(PagesPdf({{"BT /F 12 Tf 72 700 Td [(1 )-5000(1 )-5000(1 )-5000(1 )] TJ ET"}}), "numbers.pdf");
    // Each "1 " takes about 10 points and each gap 60, so the numbers stand at 72, 142, 212 and
    // 282. Taking one away must drop the last and leave the others in place: the second click at
    // 144 still finds a number there, and it is the middle one that becomes 2.
    Run({"command f-edit-text", "page 1 click 144 703 double", "set Text = 1 1 1", "press Apply",
         "page 1 click 144 703 double", "type 2", "press Apply"});
    EXPECT_EQ(Pages(), "121");
}

// Draws each word twice, once as a correction of text on the page and once in a text box, and
// compares the ink. Both ways should shape the letters alike, with marks, joined forms and writing
// direction, which a search in the extracted text could not show.
TEST_F(Objects, ACorrectedWordOfAnyScriptLooksAsInATextBox) {
    // Four pixels for each point, as 288 is four times 72. The tolerance of 2 pixels below is
    // therefore half a point.
    constexpr int kDpi = 288;
    struct Ink {
        double width = 0, height = 0;
        std::string pixels;  // by rows
    };
    const auto inkOf = [](const Picture& page) {
        // The difference from an all-white picture of the same size is the box around the ink.
        // Cutting to this box removes the place on the page, so two words can be compared although
        // they do not begin at the same spot.
        const tavro::Rect box = Difference(page, {page.width, page.height, std::string(page.pixels.size(), '\xFF')});
        Ink ink{box.Width(), box.Height(), {}};
        // A pixel is one byte and the rows follow each other without padding, so row y begins at y
        // times the page width. Only the part between the box's left and right edge is kept, and
        // the rows of the result are as long as the box is wide.
        for (double y = box.y0; y < box.y1; ++y)
            ink.pixels +=
                page.pixels.substr(static_cast<size_t>(y * page.width + box.x0), static_cast<size_t>(box.Width()));
        return ink;
    };
    // Of the dark pixels of one, those that are white in the other; both begin at the same corner.
    const auto shareOff = [](const Ink& one, const Ink& other) {
        double dark = 0, off = 0;
        // Only the part that both boxes have is compared, since their sizes may differ by the
        // pixels that the checks on width and height allow.
        for (double y = 0; y < std::min(one.height, other.height); ++y) {
            for (double x = 0; x < std::min(one.width, other.width); ++x) {
                const auto at = [&](const Ink& ink) {
                    return static_cast<uint8_t>(ink.pixels[static_cast<size_t>(y * ink.width + x)]);
                };
                dark += at(one) < 64;
                // Below 64 is dark and above 192 is white. The greys between are edges that fall
                // differently on the pixel grid, and they do not count as a mismatch.
                off += at(one) < 64 && at(other) > 192;
            }
        }
        // Without dark pixels the share is 1, the worst value, so an empty drawing fails the check
        // instead of passing it with nothing compared.
        return dark > 0 ? off / dark : 1;
    };
    int checked = 0;
    for (const std::u16string_view word : {u"\u0E17\u0E35\u0E48\u0E19\u0E49\u0E33",             // Thai
                                           u"\u0915\u093F\u0924\u093E\u092C",                   // Hindi
                                           u"\u092A\u0902\u0926\u094D\u0930\u0939",             // Hindi
                                           u"\u0643\u062A\u0627\u0628", u"\u05E1\u05E4\u05E8",  // Arabic, Hebrew
                                           u"\u5951\u7D04\u66F8", u"\uACC4\uC57D\uC11C"}) {     // Japanese, Korean
        // Stops early where no installed font has the word's first character; the comparisons
        // after it would then be about missing shapes and not about the editor.
        ASSERT_FALSE(base::ListSystemFontsWith(word[0]).empty()) << "scripts/setup installs a font for each";
        ++checked;
        const std::string text = base::EncodeUtf8(word);
        Open(PagesPdf({{Line(72, 700, "word")}}), "edited" + std::to_string(checked) + ".pdf");
        Run({"command f-edit-text", "page 1 click 80 703 double", "set Text = " + text, "press Apply"});
        const std::string saved = Saved();
        EXPECT_NE(TextOfPdf(saved).find(text), std::string::npos) << text;
        const Ink edited = inkOf(PictureOf(saved, 1, kDpi));
        Open(PagesPdf({{""}}), "typed" + std::to_string(checked) + ".pdf");
        // The same word goes through the text box tool on an empty page, and Ctrl+Enter finishes
        // the box. This drawing is the measure for the edited one.
        Run({"command f-tool-typewriter", "page 1 click 72 700", "type " + text, "key Ctrl+Enter"});
        const Ink typed = inkOf(PictureOf(Saved(), 1, kDpi));
        EXPECT_NEAR(edited.width, typed.width, 2) << text;
        EXPECT_NEAR(edited.height, typed.height, 2) << text;
        // Asked in both directions, because one alone misses half of the errors: ink that is
        // lacking in the second drawing shows in this line, and ink that it has in excess shows in
        // the next.
        EXPECT_LT(shareOff(edited, typed), 0.1) << text;
        EXPECT_LT(shareOff(typed, edited), 0.1) << text;
    }
}

// The page's font is only named and not embedded, and its encoding has no Arabic letters, so the
// new word needs another font. The one of the same family is to be preferred to just any that has
// the letters.
TEST_F(Objects, AWordOfAnotherScriptComesInTheFontsOwnFamilyWhereThatHasIt) {
    Open(PagesPdf({{"BT /S 12 Tf 72 700 Td (word) Tj ET"}},
                  "/S<</Type/Font/Subtype/TrueType/BaseFont/DejaVuSansMono/Encoding/WinAnsiEncoding>>"));
    const std::string text = "\u0643\u062A\u0627\u0628";
    Run({"command f-edit-text", "page 1 click 80 703 double", "set Text = " + text, "press Apply"});
    EXPECT_NE(Pages().find(text), std::string::npos);
    const std::string fonts = Judge({"pdffonts", Saved()});
    // The plus sign stands behind the tag of an embedded subset. The page's own entry has no such
    // tag, so the name alone would be found even if the letters had come from elsewhere.
    EXPECT_NE(fonts.find("+DejaVuSansMono"), fonts.npos) << fonts;
}

// Each line is first put in through the dialog, because its characters may need a font that the
// page does not have. The word at x is then double clicked and typed over, and what is left of the
// line shows where the word began and ended.
TEST_F(Objects, ADoubleClickTakesOneWordAlsoWhereNoBlanksPartThem) {
    struct Case {
        const char *line, *word, *corrected;
        int x;
    };
    // In the first case the signs are 12 points wide, so 92 is in the second one, and both signs
    // of the word go. In the others 1 250,00 goes as one number, but 030 is parted from 123, and
    // 3.5 from 100, although three digits follow a fixed blank there as well.
    for (const auto& [line, word, corrected, x] :
         {Case{"\u5BB6\u8CC3\u3092\u652F\u6255\u3046", "\u6599\u91D1", "\u6599\u91D1\u3092\u652F\u6255\u3046", 92},
          // Fixed blanks part words, and the thousands of one number.
          Case{"Sum\u00A01\u00A0250,00", "99", "Sum99", 115}, Case{"Tel\u00A0030\u00A0123", "40", "Tel40123", 101},
          Case{"by\u00A03.5\u00A0100\u00A0g", "4", "by4100g", 94},
          // Friday ends with the sign that silences its last letter.
          Case{"\u0E27\u0E31\u0E19\u0E28\u0E38\u0E01\u0E23\u0E4C", "5", "\u0E27\u0E31\u0E195", 100}}) {
        Open(PagesPdf({{Line(72, 700, "word")}}), std::to_string(x) + ".pdf");
        // The first click is on the word that the page was made with, and the second on the line
        // that has taken its place. The x also names the file, which works because it differs from
        // case to case.
        Run({"command f-edit-text", "page 1 click 80 703 double", std::string("set Text = ") + line, "press Apply",
             "page 1 click " + std::to_string(x) + " 703 double", std::string("type ") + word, "press Apply"});
        EXPECT_EQ(Pages(), corrected);
    }
}

TEST_F(Objects, AHeadingItsDotsAndItsPageNumberAreThreeWords) {
    // In one string, and in three that touch
    Open(
        PagesPdf({{Line(72, 700, "Old days......12") + "BT /F 12 Tf 72 650 Td (New days) Tj (......) Tj (34) Tj ET"}}));
    // The first change makes its line shorter, from "Old" to "My", so the number at its end moves
    // a little to the left. The click at 146 must hit it at its new place; there it reaches from
    // about 137 to 150.
    Run({"command f-edit-text", "page 1 click 74 703 double", "type My", "press Apply",  // the page's first letter
         "page 1 click 110 653 double", "type nights", "press Apply", "page 1 click 146 703 double", "type 1",
         "press Apply"});
    // Runs of dots are reduced to one, so this checks that the dots are still between heading and
    // number but not how many there are.
    EXPECT_EQ(std::regex_replace(Pages(), std::regex("\\.+"), "."), "Mydays.1Newnights.34");
}

// A form is content that several pages draw by reference. Editing its text for one page must leave
// the other page as it is, and the font must still be the form's: F means Helvetica inside the
// form and Courier on the page itself.
TEST_F(Objects, TextOfAFormIsEditedOnThePageWhereItWasClicked) {
    // A letterhead that two pages show, and whose font has the name of another one of the page
    const auto letter = [](const std::string& entries) {
        const std::string page =
            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 5 0 R/Resources<</XObject<</X 6 0 R>>"
            "/Font<</F 8 0 R>>>>>>";
        return SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>", page, page,
                         PdfStreamText("q 1 0 0 1 0 100 cm /X Do Q BT /F 12 Tf 72 500 Td (own) Tj ET"),
                         PdfStreamText("q 0 g BT /F 12 Tf 72 600 Td (Letter head) Tj ET",
                                       "/Subtype/Form/BBox[0 0 612 792]/Resources<</Font<</F 7 0 R>>>>" + entries),
                         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
                         "<</Type/Font/Subtype/Type1/BaseFont/Courier>>"});
    };
    const std::string original = Open(letter("/Group<</S/Transparency/I true>>"));
    // Neither cancelling nor applying without a change may make a step, and the failed replacement
    // below may not either. All three are checked together by CanUndo() after them.
    Run({"command f-edit-text", "page 1 click 90 703 double", "press Cancel", "page 1 click 90 703 double",
         "press Apply"});
    Run({"page 1 click 90 703 double", "set Text = \U0010FFF0", "press Apply", "expect could not be replaced",
         "press OK"});
    EXPECT_FALSE(CanUndo());
    Run({"page 1 click 90 703 double", "type Better", "press Apply"});
    // The blank parts the two pages. Only the first has the new word, so the shared form was not
    // changed under the second.
    EXPECT_EQ(Pages(), "Betterheadown Letterheadown");
    const tavro::Rect changed = Difference(PictureOf(original, 1), PictureOf(Saved(), 1));
    // The baseline at 700 is row 92, so the change must stay within the height of this one line
    // and left of 150. The words of the page itself at 500, row 292, are thereby shown to be
    // untouched.
    EXPECT_TRUE(changed.y0 > 76 && changed.y1 < 97 && changed.x1 < 150);
    Run({"command f-edit-undo"});
    EXPECT_FALSE(CanUndo());
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(original, 1));
    // Its parts knock each other out, which they can't do on the page.
    Open(letter("/Group<</S/Transparency/K true>>"), "other.pdf");
    // The first double click is on the form's text and gets the message. The last one is on an
    // empty place that the form's box still covers, since that reaches from 100 upwards once it
    // has been moved.
    Run({"command f-edit-text", "page 1 click 90 703 double", "expect in one piece", "press OK",
         "page 1 click 90 403 double"});
}

// Two more digits at the front push the rest of the first line to the right, and whatever is on
// that rest has to go along. The highlight covers parts of two lines, so only its first quad may
// move.
TEST_F(Objects, LinksAndMarksStayWithTheWordsBehindANewOne) {
    Open(PagesPdf({{"BT /F 10 Tf 72 700 Td (12 is here) Tj 0 -20 Td (and there) Tj ET",
                    "/Annots[<</Subtype/Link/Rect[95 698 115 709]/A<</S/URI/URI(http://a.example)>>>>"
                    "<</Subtype/Link/Rect[95 678 115 689]/A<</S/URI/URI(http://b.example)>>>>"
                    "<</Subtype/Highlight/Rect[72 678 115 709]/QuadPoints[86 709 115 709 86 698 115 698 "
                    "72 689 95 689 72 678 95 678]>>]"}}));
    std::pair<float, float> secondLine;
    // Collects one left edge for each annotation in the page's order: the rectangle's for a link,
    // and that of the first quad where there are quads. The second quad is kept aside in
    // secondLine. A quad has eight numbers, so its upper corners have their x at places 8 and 10.
    const auto places = [&] {
        std::vector<double> left;
        for (const int32_t annot : tavro::pdfGetPageAnnots(ActiveDocument(), 1)) {
            tavro::TAnnotationInfo info;
            EXPECT_TRUE(tavro::pdfGetAnnotInfo(ActiveDocument(), annot, &info));
            left.push_back(info.quadPoints.empty() ? info.rect.x0 : double{info.quadPoints[0]});
            if (!info.quadPoints.empty()) secondLine = {info.quadPoints[8], info.quadPoints[10]};
        }
        return left;
    };
    Run({"command f-edit-text", "page 1 click 75 703 double", "set Text = 1212 is here", "press Apply"});
    // A Helvetica digit is 0.556 of the font size wide, which at 10 points makes 5.56 for one and
    // 11.12 for two.
    constexpr double kTwoDigits = 11.12;
    const std::vector<double> moved = places();
    ASSERT_EQ(moved.size(), 3u);
    EXPECT_NEAR(moved[0], 95 + kTwoDigits, 0.01);
    // This link is at the same x as the first one but 20 points lower, on a line that did not
    // change.
    EXPECT_NEAR(moved[1], 95, 0.01);
    EXPECT_NEAR(moved[2], 86 + kTwoDigits, 0.01);
    EXPECT_EQ(secondLine, std::pair(72.0F, 95.0F));
    Run({"command f-edit-undo"});
    // The marks must come back with the text in the same single step; a separate step for them
    // would show in the next check.
    EXPECT_EQ(places(), (std::vector<double>{95, 95, 86}));
    EXPECT_FALSE(CanUndo());
}

TEST_F(Objects, WhatIsOnAWordIsGoneWithIt) {
    // "old" is from 92 to 105.4, and "new" begins at 108.1.
    const std::string original = PagesPdf({{"BT /F 10 Tf 72 700 Td (The old new end) Tj ET 92.01 698 13.34 .6 re f",
                                            "/Annots[<</Subtype/Highlight/F 2/Rect[91.5 697 106 709]"
                                            "/QuadPoints[91.5 709 106 709 91.5 697 106 697]>>"
                                            "<</Subtype/Link/Rect[91 696 107 711]/A<</S/URI/URI(http://a.b)>>>>]"}});
    Write("rest.pdf", PagesPdf({{Line(72, 700, "The new end", 10)}}));
    Open(original);
    const auto marks = [] { return tavro::pdfGetPageAnnots(ActiveDocument(), 1).size(); };
    // The rest of the line closes the gap, and "old" leaves nothing behind: its rule, the
    // highlight and the link go too. Leaving the rule would show in the picture, leaving the
    // others in the count.
    Run({"command f-edit-text", "page 1 click 75 703 double", "set Text = The new end", "press Apply"});
    EXPECT_EQ(marks(), 0u);
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("rest.pdf"), 1));
    // The counterpart: "odd" takes the place of "old", so the word is replaced and not removed.
    // Both marks then keep something to be on and must stay.
    Run({"command f-edit-undo", "page 1 click 75 703 double", "set Text = The odd new end", "press Apply"});
    EXPECT_EQ(marks(), 2u);
}

TEST_F(Objects, WhatIsOnAWordStaysThereWhenTheWordsAroundItAreCorrected) {
    // Makes a line with a rule 2 points below its baseline that begins at the given x. The page
    // before the edit and the expected one come from the same function, so the pictures can be
    // equal to the pixel.
    const auto page = [](const char* text, int x, int y, double rule) {
        const std::string start = std::to_string(rule) + " " + std::to_string(y - 2);
        return PagesPdf({{Line(x, y, text, 10) + start + " 13.34 .6 re f"}});  // as wide as "old"
    };
    struct Case {
        const char* text;
        int x;  // where the line begins
        const char* now;
        double rule;  // where "old" begins now
    };
    // The rule follows its word, or the word that replaces it. "The " is 20.01 wide at 10 points
    // and "A " 9.45, so the rule goes from 92.01 to 81.45. In the fourth case it stays at 92.01
    // under "dol", although another "old" follows. In the last one it is 490 + 20.01 + 25.57 =
    // 535.58.
    for (const auto& [text, x, now, rule] : {
             Case{"The old new end", 72, "A old big end", 81.45}, Case{"The old new end", 72, "A dol new end", 81.45},
             Case{"The old new end", 72, "old big end", 72}, Case{"The old old", 72, "The dol old", 92.01},
             Case{"The old but very long end", 490, "The other old end", 535.58},  // it would leave the page on the way
         }) {
        const std::string original = Open(page(text, x, 700, x + 20.01), std::string(now) + ".pdf");
        Write("now.pdf", page(now, x, 700, rule));
        const std::string at = "page 1 click " + std::to_string(x + 3) + " 703 double";
        Run({"command f-edit-text", at, std::string("set Text = ") + now, "press Apply"});
        EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("now.pdf"), 1)) << now;
        // Text and rule change in one step, so a single undo must restore both and leave no more
        // to undo. Redo is checked as well, because it has to move the rule again and not just the
        // letters.
        Undo();
        EXPECT_FALSE(CanUndo());
        EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(original, 1));
        Redo();
        EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("now.pdf"), 1)) << now;
        Undo();
        // A letter that no font has: only the line moves.
        Write("now.pdf", page(text, x, 720, x + 20.01));
        // Text and move are asked for at once, and only the text fails. The move by 20 must still
        // be done, with the rule, and it must be one step that the next undo takes back.
        Run({at, "set Text = A old \U0010FFF0", "set Move Y (pt) = 20", "press Apply", "expect could not be replaced",
             "press OK"});
        EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("now.pdf"), 1)) << now;
        Undo();
        EXPECT_FALSE(CanUndo());
    }
}

// The escape 256 is the sign that joins f and i, so the page reads "find" with three characters in
// its string. Taking the f away has to split the sign and write an i instead of keeping or
// dropping the whole.
TEST_F(Objects, APartOfALigatureIsALetterOfItsOwn) {
    const std::string path = Open(PagesPdf({{Line(72, 700, "\\256nd")}}));
    Run({"command f-edit-text", "page 1 click 80 703 double", "set Text = ind", "press Apply", "key Ctrl+S"});
    // Ctrl+S has written into the opened file itself, so that path is read and not a separate
    // save. The line break is part of the comparison and shows that nothing follows the three
    // letters.
    EXPECT_EQ(TextOfPdf(path).substr(0, 4), "ind\n");
}

// As office programs write a font that they do not embed: only the letters in use have a width.
std::string FewLettersPdf(const std::string& content) {
    // The widths belong to the codes 97 to 100, which are a, b, c and d. That of c is 0, so this
    // font counts as lacking it, and the tests below use a word with c to make the editor look for
    // another font.
    return PagesPdf({{content}},
                    "/S<</Type/Font/Subtype/TrueType/BaseFont/TimesNewRomanPS-BoldMT"
                    "/Encoding/WinAnsiEncoding/FirstChar 97/LastChar 100/Widths[500 556 0 556]>>");
}

// Of the new letters, b, a and d are in the page's font, while c and Ж have to come from one that
// looks like it. Undo must remove that font from the file again, not only its letters from the
// page.
TEST_F(Objects, LettersThatTheFontLacksComeInALikeOneAndUndoLeavesNothingOfIt) {
    const std::string original = Open(FewLettersPdf("BT /S 20 Tf 24 TL 72 700 Td (bad) Tj (dab) ' ET"));
    Run({"command f-edit-text", "page 1 click 80 705 double", "set Text = bacdЖ", "press Apply"});
    EXPECT_EQ(Pages(), "bacdЖdab");
    const std::string fonts = Judge({"pdffonts", Saved()});
    // The name must show a bold serif font like the one of the page, and the three columns after
    // it say that it is embedded, a subset and can be read back as text.
    EXPECT_TRUE(std::regex_search(fonts, std::regex(R"(\+\w*(Serif|Times)\w*-Bold.* yes yes yes)"))) << fonts;
    const tavro::Rect changed = Difference(PictureOf(original, 1), PictureOf(Saved(), 1));
    // The first two letters stay as they are: 0.556 and 0.5 of 20 points make 21.1, so the change
    // begins only behind them.
    EXPECT_NEAR(changed.x0, 72 + 21, 2);
    EXPECT_NEAR(changed.x1, 72 + 61, 2);
    // The line below is at 676, row 116. A lower edge at row 93 shows that it did not move when
    // the first line grew.
    EXPECT_LE(changed.y1, 792 - 699);
    Undo();
    EXPECT_EQ(Judge({"pdffonts", Saved()}).find("yes yes"), std::string::npos);
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(original, 1));
}

// The stems of its own letters are no wider than those of a plain font.
TEST_F(Objects, ALetterThatABoldTypewriterFontLacksIsBold) {
    // A width for each code from 32 to 126, as FirstChar and LastChar say. Equal widths of 600
    // make it a typewriter font.
    std::string widths;
    for (int code = 32; code < 127; ++code) widths += " 600";
    // Only its name calls this font bold. The embedded file is that of Liberation Mono, and the
    // flags, 1 for fixed width and 32 for ordinary letters, say nothing about weight. Judging by
    // the drawn stems alone would therefore choose a plain font.
    Open(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>",
         PdfStreamText(Line(72, 700, "word")),
         "<</Type/Font/Subtype/TrueType/BaseFont/Typist-Bold/Encoding/WinAnsiEncoding/FirstChar 32/LastChar "
         "126/Widths[" +
             widths + "]/FontDescriptor<</Type/FontDescriptor/FontName/Typist-Bold/Flags 33/FontFile2 6 0 R>>>>",
         PdfStreamText(
             base::ReadWholeFile(base::FindSystemFont("Liberation Mono", false, false, true).value().path).value())}));
    Run({"command f-edit-text", "page 1 click 80 703 double", "set Text = Ж", "press Apply"});
    const std::string fonts = Judge({"pdffonts", Saved()});
    EXPECT_TRUE(std::regex_search(fonts, std::regex(R"(\+\w*Mono\w*-Bold)"))) << fonts;
}

// Both letters c come from another font, so the line is drawn in several parts after the edit.
// Text and move are applied together, and a part that was left at 700 would make the box below far
// too high.
TEST_F(Objects, ATextThatIsDividedAmongFontsMovesAsOne) {
    const std::string content = "BT /S 20 Tf 72 700 Td (bad) Tj /F 20 Tf 200 0 Td (stays) Tj ET";
    Write("rest.pdf", FewLettersPdf("BT /F 20 Tf 272 700 Td (stays) Tj ET"));
    Open(FewLettersPdf(content));
    Run({"command f-edit-text", "page 1 click 80 705 double", "set Text = cbacd", "set Move Y (pt) = -200",
         "press Apply"});
    // The reference has only the word that does not move, so the difference is the moved line
    // alone. The three letters of the page's font fill 32 of the 50 points; the other two must
    // stand among them and not beside them.
    const tavro::Rect text = Difference(PictureOf(Path("rest.pdf"), 1), PictureOf(Saved(), 1));
    EXPECT_NEAR(text.y0, 792 - 514, 2);
    EXPECT_NEAR(text.y1, 792 - 500, 2);
    EXPECT_NEAR(text.Width(), 50, 2);
}

// A line without a given width is 1 point thick, so it covers 299.5 to 300.5, and the drag begins
// just above it at 300.7. The height of 101 is the way of 100 plus that one point.
TEST_F(Objects, ARuleIsPickedFromBesideIt) {
    const std::string original = Open(PagesPdf({{"100 300 m 300 300 l S"}}));
    Run({"command f-edit-object 3", "page 1 drag 200 300.7 200 400.7"});
    EXPECT_NEAR(Difference(PictureOf(original, 1), PictureOf(Saved(), 1)).Height(), 101, 2);
}

// Later words in a text object depend on what earlier ones leave behind: position, spacing, scale
// and font. Taking one word out must keep all that for the words after it, so "after", "next" and
// "last" are there to show a shift.
TEST_F(Objects, MovedTextLeavesTheRestOfItsBlockInPlace) {
    const auto pdf = [](const std::string& mode) {
        // Page 1 draws the word after a change of font, scale and a gap. Page 2 uses the operator
        // that also goes to the next line and sets the letter spacing to 1, which remains in force
        // for the words behind. The matrix doubles everything, so units in the stream are half as
        // large as those of the drag.
        const std::string start = "2 0 0 2 0 0 cm BT /F 6 Tf 10 TL 36 350 Td ";
        const std::string end = " 0 Tr 1 0 0 rg (after) Tj (next) ' 20 -10 Td (last) Tj ET";
        return PagesPdf({{start + "200 Tz [(one) -1000 (t)] TJ /F 8 Tf 100 Tz " + mode + " [-400 (moved)] TJ" + end},
                         {start + "(first) Tj " + mode + " 0 1 (moved) \"" + end}});
    };
    // In mode 3 letters are not painted but still take their room. This file therefore has the
    // rest of the block exactly where it belongs, without the word.
    Write("without.pdf", pdf("3 Tr"));
    const std::string original = Open(pdf("0 Tr"));
    Run({"command f-edit-text", "page 1 drag 170 704 170 504", "page 2 drag 90 683 90 483"});
    const std::string saved = Saved();
    for (const int page : {1, 2}) {
        const Picture rest = PictureOf(Path("without.pdf"), page);
        // Against that reference, the difference is the word alone, before and after the move. If
        // the rest had shifted, it would enlarge the second box and the edges below would not fit.
        // Dragging down by 200 adds 200 to the rows.
        const tavro::Rect was = Difference(rest, PictureOf(original, page)),
                          is = Difference(rest, PictureOf(saved, page));
        EXPECT_NEAR(is.x0, was.x0, 1) << page;
        EXPECT_NEAR(is.x1, was.x1, 1) << page;
        EXPECT_NEAR(is.y0, was.y0 + 200, 2) << page;
        EXPECT_NEAR(is.y1, was.y1 + 200, 2) << page;
    }
}

TEST_F(Objects, TheDialogScalesAndTurnsAboutTheMiddle) {
    const std::string blank = base::EncodeUtf8(Write("blank.pdf", PagesPdf({{}})));
    Open(PagesPdf({{"200 200 40 20 re f"}}));
    Run({"command f-edit-object 0", "page 1 click 220 210 double",
         "expect Path object, 40.0 x 20.0 pt at (200.0, 200.0)", "set Move X (pt) = 10", "set Scale (%) = 200",
         "set Rotate (deg, CCW) = 90", "press Apply"});
    // The middle is at 220, 210 and goes to 230, 210. Doubled, the shape is 80 by 40, and the
    // quarter turn makes that 40 by 80: 210 to 250 across and 170 to 250 upwards. Turning about a
    // corner would give another box.
    const tavro::Rect shape = Difference(PictureOf(blank, 1), PictureOf(Saved(), 1));
    EXPECT_NEAR(shape.x0, 210, 1);
    EXPECT_NEAR(shape.x1, 250, 1);
    EXPECT_NEAR(shape.y0, 792 - 250, 1);
    EXPECT_NEAR(shape.y1, 792 - 170, 1);
}

TEST_F(Objects, ADeletedObjectIsGoneFromTheFileUntilUndoBringsItBack) {
    const std::string original = Open(PagesPdf({{Line(72, 700, "stays") + Line(72, 600, "secret")}}));
    Run({"command f-edit-text", "page 1 click 80 603", "key Right", "key Delete"});
    EXPECT_EQ(Pages(), "stays");
    // Looks through the whole uncompressed file and not only at the page, so that the word is not
    // left in an object that is no longer in use.
    EXPECT_PRED_FORMAT2(testing::IsNotSubstring, "secret", Judge({"qpdf", "--qdf", Saved(), "-"}));
    Undo();
    Undo();  // the earlier step is still there
    EXPECT_FALSE(CanUndo());
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(original, 1));
}

// One line in pieces that follow each other without a gap, as office programs write it: regular, bold, blue, and a word
// in two pieces.
std::string PiecesPdf() {
    // After the first word no position is given until the next line, so each piece begins where
    // the one before it ends. A change in width therefore has to move the pieces that follow.
    return PagesPdf({{"BT /F 12 Tf 72 700 Td (Some ) Tj /B 12 Tf (bold words) Tj /F 12 Tf ( and ) Tj 0 0 1 rg (a link) "
                      "Tj 0 g (. Mo) Tj (zilla ends) Tj 0 -14 Td (below) Tj ET"}},
                    "/B<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>");
}

// A change of font or colour parts one text from the next, but a new string alone does not. The
// last two cases click on different strings of the same sentence end and must both replace it as a
// whole, including the word that is split between them.
TEST_F(Objects, ATextIsWhatPeopleTakeForOne) {
    const struct {
        const char *at, *text, *expected;
    } cases[] = {
        {"110 704", "bold text", "Someboldtextandalink.Mozillaendsbelow"},
        {"200 704", "sites", "Someboldwordsandsites.Mozillaendsbelow"},
        {"235 704", ". No more", "Someboldwordsandalink.Nomorebelow"},
        {"262 704", ".", "Someboldwordsandalink.below"},
    };
    const std::string original = Open(PiecesPdf());
    Run({"command f-edit-text"});
    for (const auto& c : cases) {
        // Enter confirms the dialog here in place of the button. The undo after it brings the page
        // back, so the next case finds the original positions that its click relies on.
        Run({std::string("page 1 click ") + c.at + " double", std::string("set Text = ") + c.text, "key Enter"});
        EXPECT_EQ(Pages(), c.expected);
        Undo();
        EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(original, 1));
    }
}

TEST_F(Objects, TextPlaceAndSizeAreOneStepForUndo) {
    const std::string original = Open(PiecesPdf());
    Run({"command f-edit-text", "page 1 click 110 704 double", "set Text = new", "set Move Y (pt) = 20",
         "press Apply"});
    Undo();
    EXPECT_FALSE(CanUndo());
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(original, 1));
}

// The first line also gets longer but stays on the page, so the steps go straight on to the next
// click. The second begins at 500 on a page 612 wide and runs out of it, which must be said.
TEST_F(Objects, ALineThatLeavesThePageIsNotPassedOver) {
    Open(PagesPdf({{Line(500, 700, "short") + Line(72, 600, "short")}}));
    Run({"command f-edit-text", "page 1 click 80 603 double", "set Text = not so short", "press Apply",
         "page 1 click 510 703 double", "set Text = much too long for this place", "press Apply",
         "expect its end cannot be seen", "press OK"});
}

// An object stays chosen while its page is scrolled away, and then the keys must not change it
// unseen.
TEST_F(Objects, KeysChangeNothingThatIsOutOfSight) {
    const std::string original = Open(ThreePages());
    SetPageLayout(LayoutMode::Continuous);
    Run({"command f-edit-text", "page 1 click 76 704", "type 3"});
    EXPECT_EQ(TypedPage(), 0) << "the digit is meant for the text";
    GoToPage(3);
    // With page 3 in view the arrows have to scroll. The position gets smaller, and no step shows
    // that the text on page 1 was not moved instead.
    const int32_t scrolled = ScrollY();
    Run({"key Up", "key Up"});
    EXPECT_LT(ScrollY(), scrolled);
    EXPECT_FALSE(CanUndo());
    // The first Delete only goes back to the page with the chosen text and takes nothing away. The
    // second, pressed with the text in sight, deletes it.
    Run({[] { GoToPage(3); }, "key Delete"});
    EXPECT_EQ(CurrentPage(), 1);
    EXPECT_FALSE(CanUndo());
    Run({"key Delete"});
    EXPECT_TRUE(CanUndo());
}

TEST_F(Objects, WhatOtherProgramsKeepOfAPageGoesWithItsOldText) {
    // The private data repeats the old words, and the thumbnail would show them. The thumbnail
    // entry points to just some object, since the test asks only whether the key is there.
    const std::string entries =
        "/PieceInfo<</Draw<</LastModified(D:2020)/Private(Pay ten)>>>>/LastModified(D:2020)"
        "/Thumb 3 0 R";
    const auto kept = [&] {
        const std::string file = Judge({"qpdf", "--qdf", Saved(), "-"});
        return file.find("/PieceInfo") != file.npos && file.find("/Thumb") != file.npos;
    };
    Open(PagesPdf({{Line(72, 700, "Pay ten"), entries}}));
    EXPECT_TRUE(kept());
    Run({"command f-edit-text", "page 1 click 80 703 double", "set Text = Pay two", "press Apply"});
    const std::string file = Judge({"qpdf", "--qdf", Saved(), "-"});
    // "Pay ten" stood both on the page and in the private data, so its absence covers both places.
    // The keys themselves must be gone too, and undo has to bring them back.
    for (const char* old : {"Pay ten", "/Thumb", "/PieceInfo", "/LastModified"})
        EXPECT_EQ(file.find(old), file.npos) << old;
    Undo();
    EXPECT_TRUE(kept());
}

TEST_F(Objects, ADoubleClickTakesTheWordUnderIt) {
    // In the first case the signs of one string stand between the words of the other: "=" is at
    // 86, and "log" reaches from about 99 to 115, so the click at 106 takes "log" alone. In the
    // third, a white box hides an equal line, and only the upper number may change while the
    // hidden 100 stays.
    const struct {
        std::string content;
        const char *at, *text, *expected;
    } cases[] = {
        // An equation editor's letters in one string, its signs in another one
        {"BT /F 12 Tf 72 700 Td [(D) -1500 (log) -1500 (p)] TJ ET BT /F 12 Tf 86 700 Td [(=) -2900 (+)] TJ ET",
         "106 703", "sin", "Dsinp=+"},
        {Line(72, 700, "Introduction to it"), "73 704", "Foreword", "Forewordtoit"},
        {Line(72, 700, "costs 100") + "1 g 60 690 200 30 re f 0 g " + Line(72, 700, "costs 250 net"), "112 704", "300",
         "costs100costs300net"},
        // A number in brackets behind its name
        {Line(72, 700, "Fax(030)4"), "105 703", "040", "Fax(040)4"},
    };
    for (const auto& c : cases) {
        Open(PagesPdf({{c.content}}), std::string(c.text) + ".pdf");
        Run({"command f-edit-text", std::string("page 1 click ") + c.at + " double", std::string("type ") + c.text,
             "press Apply"});
        EXPECT_EQ(Pages(), c.expected);
    }
}

// The same words lie on one another, in another font, mode or colour. Changing just the one on top
// would leave the old word to be found, or to be seen as a shadow.
TEST_F(Objects, TextThatIsDrawnTwiceIsChangedAndDeletedInBothPlaces) {
    const std::string words = "72 700 Td (Annual report) Tj ET ",
                      pieces = "72 700 Td [(Ann) 10 (ual) 10 ( report)] TJ ET ";
    // The copies differ in more than place: Times is widened to 108 percent to match, a shadow is
    // 1 point off, and one copy is cut into strings or words. Equal strings or equal positions are
    // thus not enough to find the pair.
    const std::string copies[] = {
        "BT 3 Tr /T 24 Tf 108 Tz " + words + "BT 0 Tr 100 Tz /F 24 Tf " + words,  // to be found, below
        "BT /F 24 Tf " + words + "BT 3 Tr /T 24 Tf " + words,                     // or above
        "BT .8 g /T 24 Tf " + words + "BT 0 g /F 24 Tf " + words,                 // a glow
        "BT .8 g /F 24 Tf 1 -1 Td " + words + "BT 0 g /F 24 Tf " + pieces,        // a shadow in one string
        // Words to be found, each for itself
        "3 Tr BT /T 24 Tf 72 700 Td (Annual) Tj 78 0 Td (report) Tj ET 0 Tr BT /F 24 Tf " + words,
    };
    int number = 0;
    for (const std::string& copy : copies) {
        Open(PagesPdf({{copy + Line(72, 600, "report")}}, "/T<</Type/Font/Subtype/Type1/BaseFont/Times-Roman>>"),
             std::to_string(++number) + ".pdf");
        Run({"command f-edit-text", "page 1 click 170 706 double", "type plan", "press Apply"});
        const std::string text = Pages();
        // First and last place are the same, so no second "report" is left. The separate line at
        // 600 holds that word as well, and it must not be taken for a copy.
        EXPECT_EQ(text.find("report"), text.rfind("report")) << copy << text;  // the other line
        EXPECT_NE(text.find("Annualplan"), text.npos) << copy << text;
        // The undo brings both copies back, and a single click with Delete then has to remove
        // both. What remains is the line at 600.
        Run({"command f-edit-undo", "page 1 click 100 706", "key Delete"});
        EXPECT_EQ(Pages(), "report") << copy;
    }
}

TEST_F(Objects, WhatWasChosenStaysChosenOrNothing) {
    // In the first case redo deletes the chosen text again, so the last Delete has nothing to work
    // on. In the second, undo brings "one" back but "three" is still the chosen one and goes. In
    // the third, the text is still chosen after its move was undone.
    const struct {
        std::vector<driver::Step> steps;
        const char* expected;
    } cases[] = {
        {{"page 1 click 75 653", "key Delete", "key Ctrl+Z", "page 1 click 75 653", "key Ctrl+Y", "key Delete"},
         "onethree"},
        {{"page 1 click 75 703", "key Delete", "page 1 click 75 603", "key Ctrl+Z", "key Delete"}, "onetwo"},
        {{"page 1 click 75 703", "key Up", "key Ctrl+Z", "key Delete"}, "twothree"},
    };
    int number = 0;
    for (const auto& c : cases) {
        Open(PagesPdf({{Line(72, 700, "one") + Line(72, 650, "two") + Line(72, 600, "three")}}),
             std::to_string(++number) + ".pdf");
        Run({"command f-edit-text"});
        Run(c.steps);
        EXPECT_EQ(Pages(), c.expected);
    }
}

TEST_F(Objects, ATextThatWasMovedBesideAnotherStaysApartFromIt) {
    const std::string original = Open(PagesPdf({{Line(72, 700, "alpha") + Line(130, 700, "beta")}}));
    // The click on an empty place comes between, so the moved word has to be found anew by the
    // next click. If it were now taken as one text with its neighbour, Up and Delete would change
    // that one too, and the file with "beta" alone would not match.
    Run({"command f-edit-text", "page 1 drag 85 704 116 704", "key Right", "key Shift+Right", "page 1 click 76 650",
         "page 1 click 110 703", "key Up", "key Delete"});
    Write("beta.pdf", PagesPdf({{Line(130, 700, "beta")}}));
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("beta.pdf"), 1));
}

TEST_F(Objects, ALineWithALetterOfAnotherFontIsStillOne) {
    Open(PagesPdf({{Line(72, 700, "from here on")}}));
    // The page's font has no arrow, so the line becomes pieces in different fonts. The dialog must
    // still offer it as one text the next time.
    Run({"command f-edit-text", "page 1 click 75 703 double", "set Text = from → here", "press Apply"});
    // Also in a file that is opened anew
    Saved();
    Open(Read("saved.pdf"), "again.pdf");
    // The file was read anew and has another name, so the pieces must be joined by what is on the
    // page and not by what the editor remembers. One click and Delete has to take all of them.
    Run({"command f-edit-text", "page 1 click 75 703 double", "expect from → here", "set Text = there → here",
         "press Apply", "page 1 click 75 703", "key Delete"});
    EXPECT_EQ(Pages(), "");
}

TEST_F(Objects, AMarkGoesWithTheTextThatItIsOn) {
    // Two quads of one highlight, the upper on "moved" and the lower on "stays". Only the upper
    // may go with its text, so the mark has to be divided by quads and not treated as a whole.
    const std::string quads = "/QuadPoints[72 712 96 712 72 697 96 697 72 692 96 692 72 677 96 677]";
    Open(PagesPdf({{Line(72, 700, "moved") + Line(72, 680, "stays") + Line(72, 640, "other"),
                    "/Annots[<</Subtype/Highlight/Rect[72 677 96 712]" + quads +
                        ">><</Subtype/Highlight/Rect[72 637 96 652]/QuadPoints[72 652 96 652 72 637 96 637]>>]"}}));
    // The upper edge of each quad, in the order of the annotations. A quad has eight numbers and
    // the second is the y of its first corner.
    const auto tops = [] {
        std::vector<float> found;
        for (const int32_t annot : tavro::pdfGetPageAnnots(ActiveDocument(), 1)) {
            tavro::TAnnotationInfo info;
            EXPECT_TRUE(tavro::pdfGetAnnotInfo(ActiveDocument(), annot, &info));
            for (size_t i = 1; i < info.quadPoints.size(); i += 8) found.push_back(info.quadPoints[i]);
        }
        return found;
    };
    // It passes over another mark, which stays.
    Run({"command f-edit-text", "page 1 click 80 703"});
    for (int i = 0; i < 7; ++i) Run({"key Shift+Down"});
    EXPECT_TRUE(CommitTyping());  // a slow machine waits until the keys rest
    // Seven presses are 70 points: 712 becomes 642. The text ends up below the mark at 652 after
    // passing it, and that one has not moved. The single undo below takes back all seven.
    EXPECT_EQ(tops(), (std::vector<float>{642, 692, 652}));
    Run({"command f-edit-undo"});
    EXPECT_EQ(tops(), (std::vector<float>{712, 692, 652}));
    EXPECT_FALSE(CanUndo());
}

TEST_F(Objects, WhatIsOnATextIsGoneWithIt) {
    const std::string rest = Line(72, 660, "other") + Line(72, 640, "stays");
    // The deleted word has an underline, a line through it, a link of its own and the upper half
    // of a highlight. The marks that stay carry the hidden flag, F 2, so they do not show when the
    // picture is compared with a page that has none.
    const std::string original =
        PagesPdf({{Line(72, 700, "goes") + "72 698 20 .6 re f 72 703 m 92 703 l S " + rest,
                   "/Annots[<</Subtype/Highlight/F 2/Rect[72 657 96 712]"
                   "/QuadPoints[72 712 96 712 72 697 96 697 72 672 96 672 72 657 96 657]>>"
                   "<</Subtype/Link/Rect[70 695 100 712]/A<</S/URI/URI(http://a.b)>>>>"
                   "<</Subtype/Underline/F 2/Rect[72 637 96 652]/QuadPoints[72 652 96 652 72 637 96 637]>>]"}});
    Write("rest.pdf", PagesPdf({{rest}}));
    const auto tops = [] {
        std::vector<float> found;
        for (const int32_t annot : tavro::pdfGetPageAnnots(ActiveDocument(), 1)) {
            tavro::TAnnotationInfo info;
            EXPECT_TRUE(tavro::pdfGetAnnotInfo(ActiveDocument(), annot, &info));
            // A link has no quads and is entered as 0. In the list, 712 and 672 are the highlight,
            // 0 is the link and 652 the underline.
            if (info.quadPoints.empty()) found.push_back(0);
            for (size_t i = 1; i < info.quadPoints.size(); i += 8) found.push_back(info.quadPoints[i]);
        }
        return found;
    };
    int number = 0;
    // Two ways to take the text away, the key and an empty text in the dialog. Both must clear up
    // alike and need just one undo.
    for (const std::vector<driver::Step>& steps : {std::vector<driver::Step>{"page 1 click 80 703", "key Delete"},
                                                   {"page 1 click 80 703 double", "set Text = ", "press Apply"}}) {
        Open(original, std::to_string(++number) + ".pdf");
        Run({"command f-edit-text"});
        Run(steps);
        EXPECT_EQ(tops(), (std::vector<float>{672, 652})) << number;
        EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("rest.pdf"), 1)) << number;
        Run({"command f-edit-undo"});
        EXPECT_EQ(tops(), (std::vector<float>{712, 672, 0, 652})) << number;
        EXPECT_FALSE(CanUndo());
        Run({"command f-edit-redo"});
        EXPECT_EQ(tops(), (std::vector<float>{672, 652})) << number;
    }
}

// Each on "Pets" and on "strictly", whose text goes as a whole, or without that word.
TEST_F(Objects, WhatSomebodyHasWrittenOnATextStaysWithoutIt) {
    // Places a highlight over the line at 700 between two x values; the entries decide whether it
    // carries something of a reader's own.
    const auto mark = [](const std::string& entries, int from, int to) {
        const std::string x0 = std::to_string(from) + " ", x1 = std::to_string(to) + " ";
        return "<</Subtype/Highlight/F 4/Rect[" + x0 + "697 " + x1 + "710]/QuadPoints[" + x0 + "710 " + x1 + "710 " +
               x0 + "697 " + x1 + "697]" + entries + ">>";
    };
    const std::string words = "72 700 Td (Pets are strictly forbidden) Tj ET ";
    // A mark with a comment stays, and so does a locked one, as 132 is 128 for locked plus 4 for
    // print. A bare name is nothing that somebody wrote, so that mark goes with the text.
    const struct {
        std::string entries;
        size_t left;
    } cases[] = {{"/Contents(Why?)", 1}, {"/F 132", 1}, {"/NM(bare)", 0}};
    const auto marks = [] {
        std::vector<tavro::Rect> found;
        for (const int32_t annot : tavro::pdfGetPageAnnots(ActiveDocument(), 1)) {
            tavro::TAnnotationInfo info;
            EXPECT_TRUE(tavro::pdfGetAnnotInfo(ActiveDocument(), annot, &info));
            found.push_back(info.rect);
        }
        return found;
    };
    int number = 0;
    for (const auto& [entries, left] : cases) {
        Open(PagesPdf({{"BT /F 10 Tf " + words, "/Annots[" + mark(entries, 112, 140) + "]"}}),
             std::to_string(++number) + ".pdf");
        const tavro::Rect whole = marks().at(0);
        Run({"command f-edit-text", "page 1 click 80 703", "key Delete"});
        // A vector of left copies: one rectangle, unchanged, or none. The mark that outlives its
        // text must not shrink or move.
        EXPECT_EQ(marks(), std::vector(left, whole)) << entries;
        Run({"key Ctrl+Z", "page 1 click 80 703 double", "set Text = Pets are forbidden", "press Apply"});
        ASSERT_EQ(marks().size(), left) << entries;
        if (left) {
            // "Pets are " is 40 points wide, so the word that was taken out began at 112. The
            // mark, 28 points wide before, has nothing left to cover and is drawn together at that
            // place, between 107 and 113.
            EXPECT_GT(marks()[0].x0, 107) << entries;
            EXPECT_LT(marks()[0].x1, 113) << entries;
        }
        Run({"key Ctrl+Z"});
        EXPECT_EQ(marks(), std::vector{whole}) << entries;
    }
}

TEST_F(Objects, ABoxThatCoversAnOldTextStaysWithoutTheNewOne) {
    // The old amount is still in the page, under a white box, and the new one is drawn on it. If
    // the box went along with the new amount, the old one would come to light again.
    const std::string cover = Line(72, 700, "800.00") + "1 g 71 697 50 12 re f 0 g ", text = Line(72, 700, "950.00");
    Write("bare.pdf", PagesPdf({{""}}));
    Write("moved.pdf", PagesPdf({{Line(72, 600, "950.00")}}));
    Write("short.pdf", PagesPdf({{Line(72, 700, "9")}}));
    const std::string original = PagesPdf({{cover + text}});
    const std::pair<std::vector<driver::Step>, const char*> cases[] = {
        {{"command f-edit-object 1", "page 1 click 80 703", "key Delete"}, "bare.pdf"},
        {{"command f-edit-object 1", "page 1 drag 80 703 80 603"}, "moved.pdf"},
        {{"command f-edit-text", "page 1 click 80 703 double", "set Text = 9", "press Apply"}, "short.pdf"}};
    // In each case the expected page has never had the old amount or the box. Equal pictures mean
    // that the amount stays hidden after deleting, moving or shortening the new one.
    for (const auto& [steps, expected] : cases) {
        Open(original, std::string("from-") + expected);
        Run(steps);
        EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path(expected), 1)) << expected;
    }
}

// Some are drawn by hand, and reach beyond their text.
TEST_F(Objects, ABoxCoversAnOldTextAlsoWhenItsLineGetsLonger) {
    // The boxes differ in size and in how far they reach to the left of the number, and the last
    // is narrower than the others. The click is on the word before the number or on the number
    // itself, so the line grows at either end.
    const struct {
        int x;
        std::string box;
        int click;
        std::string text;
    } cases[] = {{110, "109 697 50 12", 80, "Rent per month"},
                 {110, "108 694 60 18", 80, "Rent per month"},
                 {101, "99 694 60 18", 80, "Rent per month"},
                 {110, "109 697 34 12", 115, "about 950.00"}};
    for (const auto& [x, box, click, text] : cases) {
        const std::string cover = Line(x, 700, "837.61") + "1 g " + box + " re f 0 g ";
        std::vector<Picture> pictures;
        // The page is edited twice in the same way, first with the old number and its box and then
        // without both. Equal pictures show that the old number does not come out and that the box
        // hides none of the new letters.
        for (const std::string& below : {cover, std::string()}) {
            Open(PagesPdf({{Line(72, 700, "Rent") + below + Line(x, 700, "950.00")}}),
                 text + box + (below.empty() ? "a.pdf" : "b.pdf"));
            Run({"command f-edit-text", "page 1 click " + std::to_string(click) + " 703 double", "set Text = " + text,
                 "press Apply"});
            pictures.push_back(PictureOf(Saved(), 1));
        }
        EXPECT_EQ(pictures[0], pictures[1]) << box << text;
    }
}

// It looks as if the old text were white.
TEST_F(Objects, ABoxCoversAnOldTextThatIsLongerThanTheNewOne) {
    const struct {
        int left;
        std::string box;  // its width and height
        int rows, click;
        std::string text;
    } cases[] = {{109, "46 12", 1, 80, "Rent per month"}, {109, "46 12", 1, 115, "about 9.50"},
                 {109, "60 14", 1, 80, "Rent per month"}, {109, "60 14", 1, 115, "9.50 more"},
                 {109, "46 12", 2, 115, "9.50 more"},     {109, "46 12", 2, 80, "Rent per month"},
                 {104, "60 14", 1, 115, "9.50 more"}};
    int number = 0;
    for (const auto& [left, box, rows, click, text] : cases) {
        std::vector<Picture> pictures;
        // The old number is drawn once in black and once in white. If it stays covered, its colour
        // cannot be seen and both pictures are equal; a black remainder would show as a
        // difference.
        for (const char* colour : {"0 g ", "1 g "}) {
            std::string content;
            for (int y = 700; y > 700 - 20 * rows; y -= 20) {
                content += Line(72, y, "Rent") + colour + Line(110, y, "1,837.61") + "1 g " + std::to_string(left) +
                           " " + std::to_string(y - 3) + " " + box + " re f 0 g " + Line(110, y, "9.50");
            }
            Open(PagesPdf({{content}}), std::to_string(++number) + ".pdf");
            Run({"command f-edit-text", "page 1 click " + std::to_string(click) + " 703 double", "set Text = " + text,
                 "press Apply"});
            pictures.push_back(PictureOf(Saved(), 1));
        }
        EXPECT_EQ(pictures[0], pictures[1]) << box << " " << rows << " " << text;
    }
}

// The rule at 711 belongs to the words at 712, but it lies just above the line at 700 that gets
// longer. It must not be taken for a line of the lower text and pushed aside with it.
TEST_F(Objects, AnUnderlineStaysWhenTheLineBelowGetsLonger) {
    const std::string above = Line(72, 712, "handed over in June") + "110 711 30 .6 re f ";
    Write("longer.pdf", PagesPdf({{above + Line(72, 700, "The many new keys are with her")}}));
    Open(PagesPdf({{above + Line(72, 700, "The keys are with her")}}));
    Run({"command f-edit-text", "page 1 click 80 703 double", "set Text = The many new keys are with her",
         "press Apply"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("longer.pdf"), 1));
}

TEST_F(Objects, ACaretStaysBesideItsWord) {
    Open(PagesPdf({{Line(72, 700, "in June"), "/Annots[<</Subtype/Caret/Rect[105 695 117 709]/Contents(July)>>]"}}));
    const auto left = [] {
        tavro::TAnnotationInfo info;
        EXPECT_TRUE(
            tavro::pdfGetAnnotInfo(ActiveDocument(), tavro::pdfGetPageAnnots(ActiveDocument(), 1).at(0), &info));
        EXPECT_NEAR(info.rect.Width(), 12, 0.01);
        return info.rect.x0;
    };
    Run({"command f-edit-text", "page 1 click 80 703 double", "set Text = late in June", "press Apply"});
    // "late " is 1.89 times the font size of 12, or 22.7 points, and 105 becomes 127.7. The caret
    // marks a place between words, so it moves with the word before it and keeps its width of 12.
    EXPECT_NEAR(left(), 127.7, 0.1);
    Run({"page 1 click 80 703", "key Shift+Right"});
    EXPECT_TRUE(CommitTyping());
    EXPECT_NEAR(left(), 137.7, 0.1);
    // Two undos, one for the move and one for the new text, bring the caret back over the same two
    // stations.
    Run({"key Ctrl+Z", "key Ctrl+Z"});
    EXPECT_NEAR(left(), 105, 0.01);
}

// The carets are as Insert Text makes them: 14 points high, and standing on the place of the click.
TEST_F(Objects, ACaretGoesWithTheLineOnWhichItStands) {
    // The two lines are only 14 points apart, so a caret of that height touches both. Each place
    // is tried with an edit of the upper and of the lower line where that is in question, and only
    // the line on which it stands may take it along.
    const struct {
        std::string caret;
        int line;
        bool goes;
    } cases[] = {
        // On the second line, in the lower and in the upper half of its letters
        {"130 702 142 716", 714, false},
        {"130 702 142 716", 700, true},
        {"130 708 142 722", 714, false},
        {"130 708 142 722", 700, true},
        // A little behind its end
        {"156 702 168 716", 700, true},
        {"200 702 212 716", 700, false},
        // Another program's, which hangs from the line
        {"133 694 139 701", 700, true},
    };
    int number = 0;
    for (const auto& [caret, line, goes] : cases) {
        Open(PagesPdf({{Line(72, 714, "It met in the hall") + Line(72, 700, "It met in the hall"),
                        "/Annots[<</Subtype/Caret/Rect[" + caret + "]/Contents(old)>>]"}}),
             std::to_string(++number) + ".pdf");
        const auto left = [] {
            tavro::TAnnotationInfo info;
            tavro::pdfGetAnnotInfo(ActiveDocument(), tavro::pdfGetPageAnnots(ActiveDocument(), 1).at(0), &info);
            return info.rect.x0;
        };
        const double before = left();
        Run({"command f-edit-text", "page 1 click 80 " + std::to_string(line + 3) + " double",
             "set Text = Last year it met in the hall", "press Apply"});
        // The new beginning of the line is far more than 10 points wider than the old one, so this
        // limit parts a caret that went along from one that stayed.
        EXPECT_EQ(left() > before + 10, goes) << caret << " " << line;
        Run({"key Ctrl+Z"});
        EXPECT_NEAR(left(), before, 0.01);
    }
}

TEST_F(Objects, ACaretStaysWithTheWordThatIsToBeReplaced) {
    Open(PagesPdf({{Line(72, 712, "It met in the hall") + Line(72, 700, "It met in the hall"), {}}}));
    Run({"command f-tool-replace-text", "page 1 drag 82 714 103 714", "type sat", "key Ctrl+Enter", "key Escape"});
    const auto lefts = [] {
        std::vector<double> found;
        for (const int32_t annot : tavro::pdfGetPageAnnots(ActiveDocument(), 1)) {
            tavro::TAnnotationInfo info;
            if (tavro::pdfGetAnnotInfo(ActiveDocument(), annot, &info)) found.push_back(info.rect.x0);
        }
        return found;
    };
    const std::vector<double> before = lefts();
    // Without at least two marks the comparison at the end would prove little, since two empty
    // lists are equal as well.
    EXPECT_GE(before.size(), 2u);
    Run({"command f-edit-text", "page 1 click 80 703 double", "set Text = Last year it met in the hall",
         "press Apply"});
    EXPECT_EQ(lefts(), before);
}

TEST_F(Objects, ALinkGoesWithItsPicture) {
    // The first link fits its rectangle to within a point and therefore belongs to it. The second
    // covers only a small part of a much larger one.
    Open(PagesPdf({{"100 500 50 40 re f 300 500 150 150 re f",
                    "/Annots[<</Subtype/Link/Rect[99 500 150 541]/A<</S/URI/URI(http://a.b)>>>>"
                    "<</Subtype/Link/Rect[310 510 360 530]/A<</S/URI/URI(http://c.d)>>>>]"}}));
    const auto lefts = [] {
        std::vector<int64_t> found;
        for (const int32_t annot : tavro::pdfGetPageAnnots(ActiveDocument(), 1)) {
            tavro::TAnnotationInfo info;
            EXPECT_TRUE(tavro::pdfGetAnnotInfo(ActiveDocument(), annot, &info));
            found.push_back(std::lround(info.rect.x0));
        }
        return found;
    };
    Run({"command f-edit-object", "page 1 click 120 520 double", "set Move X (pt) = 40", "press Apply"});
    // The link moves by the 40 points of the dialog, from 99 to 139, while the one on the other
    // shape stays at 310. The values are rounded, so small errors of the calculation do not
    // matter.
    EXPECT_EQ(lefts(), (std::vector<int64_t>{139, 310}));
    Run({"page 1 click 160 520", "key Delete"});
    EXPECT_EQ(lefts(), (std::vector<int64_t>{310}));
    Run({"page 1 click 400 600", "key Delete"});  // a link that is on a part of it leads there for other reasons
    EXPECT_EQ(lefts(), (std::vector<int64_t>{310}));
    // One undo for each of the move and the two deletions. The link that went with its picture
    // must be back at its first place.
    Run({"command f-edit-undo", "command f-edit-undo", "command f-edit-undo"});
    EXPECT_EQ(lefts(), (std::vector<int64_t>{99, 310}));
}

TEST_F(Objects, ALinkStaysWhereItIsForMoreThanTheObject) {
    const std::string frame = ".5 w 70 695 60 16 re S ";
    // The first link is as large as the frame, but the words inside need it too. The second covers
    // the whole page, and its middle, 306, 396, happens to lie on the word "middle"; being centred
    // there does not make it that word's link.
    Open(PagesPdf({{frame + Line(72, 700, "framed") + Line(306, 393, "middle"),
                    "/Annots[<</Subtype/Link/Rect[70 695 130 711]/A<</S/URI/URI(http://a.b)>>>>"
                    "<</Subtype/Link/Rect[0 0 612 792]/A<</S/URI/URI(http://c.d)>>>>]"}}));
    Run({"command f-edit-object", "page 1 drag 70 703 70 503", "page 1 drag 310 396 310 296", "key Delete"});
    std::vector<int64_t> bottoms;
    for (const int32_t annot : tavro::pdfGetPageAnnots(ActiveDocument(), 1)) {
        tavro::TAnnotationInfo info;
        EXPECT_TRUE(tavro::pdfGetAnnotInfo(ActiveDocument(), annot, &info));
        bottoms.push_back(std::lround(info.rect.y0));
    }
    EXPECT_EQ(bottoms, (std::vector<int64_t>{695, 0}));
    EXPECT_EQ(Pages(), "framed");
}

TEST_F(Objects, ADrawnButtonKeepsItsLinkWithoutItsWords) {
    // The link is as large as the grey ground, and two words stand on it. Deleting one and
    // dragging the other away leaves the button, so the link stays; it goes only with the ground.
    Open(PagesPdf({{".8 g 60 690 80 28 re f 0 g " + Line(80, 705, "Order") + Line(80, 694, "now"),
                    "/Annots[<</Subtype/Link/Rect[60 690 140 718]/A<</S/URI/URI(http://a.b)>>>>]"}}));
    const auto link = [] {
        const std::vector<int32_t> annots = tavro::pdfGetPageAnnots(ActiveDocument(), 1);
        tavro::TAnnotationInfo info;
        // Without an annotation info remains as it was made, and the test takes the resulting pair
        // of zeros for "no link".
        if (!annots.empty()) tavro::pdfGetAnnotInfo(ActiveDocument(), annots[0], &info);
        return std::pair(std::lround(info.rect.x0), std::lround(info.rect.Height()));
    };
    const std::pair<long, long> whole(60, 28), none(0, 0);
    Run({"command f-edit-object", "page 1 click 90 708", "key Delete"});
    EXPECT_EQ(link(), whole);
    Run({"page 1 drag 85 697 285 697"});
    EXPECT_EQ(link(), whole);
    Run({"page 1 click 130 700", "key Delete"});
    EXPECT_EQ(link(), none);
    Run({"key Ctrl+Z"});
    EXPECT_EQ(link(), whole);
}

TEST_F(Objects, AFrameAndTheGroundOfACellStayWholeWithoutTheirText) {
    // The frame is four separate strokes close around the word, and two of them run along its
    // whole width like an underline. The other word has a grey ground that fits it closely.
    // Neither may be cleared away as a decoration of the text.
    const std::string frame = ".5 w 70 696 m 98 696 l S 70 711 m 98 711 l S 70 696 m 70 711 l S 98 696 m 98 711 l S ",
                      cells = ".9 g 200 696 28 14 re f 200 676 28 14 re f 0 g " + Line(202, 680, "cell");
    Open(PagesPdf({{frame + cells + Line(72, 700, "goes") + Line(202, 700, "goes")}}));
    Write("rest.pdf", PagesPdf({{frame + cells}}));
    Run({"command f-edit-text", "page 1 click 80 703", "key Delete", "page 1 click 210 703", "key Delete"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("rest.pdf"), 1));
}

TEST_F(Objects, OnATurnedPageTheRestOfALineStaysMarked) {
    const std::string rest = "1 0 0 rg BT /F 10 Tf 0 1 -1 0 100 150 Tm (stays) Tj ET 102 150 .6 22 re f ";
    // The text runs along the y axis of the page, from 50 to about 130 for the part that goes and
    // from 150 for the part that stays. Rule and highlight have to be judged along that direction
    // and not along x.
    Open(PagesPdf({{rest + "0 g BT /F 10 Tf 0 1 -1 0 100 50 Tm (This text goes now) Tj ET 102 50 .6 80 re f",
                    "/Rotate 90/Annots[<</Subtype/Highlight/F 2/Rect[90 50 103 175]"
                    "/QuadPoints[90 50 90 175 103 50 103 175]>>]"}}));
    Write("rest.pdf", PagesPdf({{rest, "/Rotate 90"}}));
    Run({"command f-edit-text", "page 1 click 96 80", "key Delete"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("rest.pdf"), 1));
    const std::vector<int32_t> marks = tavro::pdfGetPageAnnots(ActiveDocument(), 1);
    ASSERT_EQ(marks.size(), 1u);
    tavro::TAnnotationInfo info;
    EXPECT_TRUE(tavro::pdfGetAnnotInfo(ActiveDocument(), marks[0], &info));
    // Because of the direction it is the y values that are cut: "stays" begins at 150 and is 23.34
    // long at 10 points, which gives 173.34. The highlight shrinks to that part and is not
    // removed.
    EXPECT_NEAR(info.quadPoints[1], 150, 0.1);
    EXPECT_NEAR(info.quadPoints[3], 173.34, 0.1);
    // The other text isn't under the middle of the mark.
    Run({"command f-edit-undo", "page 1 click 96 160", "key Delete"});
    EXPECT_TRUE(tavro::pdfGetAnnotInfo(ActiveDocument(), marks[0], &info));
    EXPECT_NEAR(info.quadPoints[1], 50, 0.1);
    // Now the later words are taken out instead, and the mark must end before 150, where they
    // began, while its beginning at 50 stays.
    EXPECT_LT(info.quadPoints[3], 149);
}

TEST_F(Objects, AMarkOnAScanStaysWithoutItsRecognisedText) {
    // Mode 3 paints nothing, as with the words that are laid over a scanned page. What the reader
    // has marked is the picture beneath, so the mark must outlive the invisible word.
    Open(PagesPdf({{"3 Tr " + Line(72, 700, "word"),
                    "/Annots[<</Subtype/Highlight/Rect[72 697 96 712]/QuadPoints[72 712 96 712 72 697 96 697]>>]"}}));
    Run({"command f-edit-text", "page 1 click 80 703", "key Delete"});
    EXPECT_EQ(Pages(), "");
    EXPECT_EQ(tavro::pdfGetPageAnnots(ActiveDocument(), 1).size(), 1u);
}

TEST_F(Objects, WhatUnderlinesATextOrStrikesItOutGoesWithIt) {
    // A word with a thin rectangle 2 points below its baseline and a stroke 4 points above it.
    // Both kinds of line have to be recognised as belonging to the word.
    const auto heading = [](int x, int y) {
        const std::string at = std::to_string(x) + " ";
        return Line(x, y, "moved") + at + std::to_string(y - 2) + " 24 .6 re f " + at + std::to_string(y + 4) + " m " +
               std::to_string(x + 20) + " " + std::to_string(y + 4) + " l S ";
    };
    const std::string rest =
        Line(72, 680, "other") + "72 678 24 .6 re f 72 695 400 .6 re f ";  // and the rule of a table
    Write("moved.pdf", PagesPdf({{heading(72, 640) + rest}}));
    Write("rest.pdf", PagesPdf({{rest}}));
    const std::string original = Open(PagesPdf({{heading(72, 700) + rest}, {Line(72, 100, "last")}}));
    Run({"command f-edit-text", "page 1 click 80 703"});
    // Six presses are 60 points, from 700 to 640. The text passes the other underlined word and
    // the long rule at 695, and must gather neither of them on its way.
    for (int i = 0; i < 6; ++i) Run({"key Shift+Down"});
    EXPECT_TRUE(CommitTyping());
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("moved.pdf"), 1));
    Run({"command f-edit-undo"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(original, 1));
    // Zoomed out, both pages are in the window, and a y of -300 on the first page is a place on
    // the second. Word, underline and stroke must all leave page 1.
    Run({"size 900 900", "command zoom-to 30", "page 1 drag 80 703 200 -300"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("rest.pdf"), 1));
    const tavro::Rect dropped = Difference(PictureOf(Saved(), 2), PictureOf(original, 2));
    // The letters and the rule beneath them together are about 11 points high, so the decoration
    // has arrived with the word.
    EXPECT_NEAR(dropped.Height(), 11, 2);
}

// As office programs do it: letters over a word, in a clip as wide as that.
TEST_F(Objects, LettersThatCrossAWordOutGoWithIt) {
    // "secret" is 32.7 points wide at 12 points and four X are 32, drawn in a clip of 33. The clip
    // has to move with the letters, or they would vanish when they leave it.
    const auto crossedOut = [](int y) {
        const std::string at = std::to_string(y - 3);
        return Line(72, y, "secret") + "q 72 " + at + " 33 13 re W n " + Line(72, y, "XXXX") + "Q ";
    };
    // The first word begins right behind the crossed one and is no part of it. The dashes in the
    // other line stand behind their word and not on it, so they are ordinary text.
    const std::string rest = Line(106, 700, "behind") + Line(72, 600, "Tel. ------");
    Write("moved.pdf", PagesPdf({{crossedOut(640) + rest}}));
    Write("rest.pdf", PagesPdf({{rest}}));
    const std::string original = Open(PagesPdf({{crossedOut(700) + rest}}));
    Run({"command f-edit-object", "page 1 click 80 703"});
    for (int i = 0; i < 6; ++i) Run({"key Shift+Down"});
    EXPECT_TRUE(CommitTyping());
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("moved.pdf"), 1));
    Run({"key Delete"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("rest.pdf"), 1));
    Run({"key Ctrl+Z", "key Ctrl+Z"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(original, 1));
}

TEST_F(Objects, WhatCrossesAWordOutGoesWhenTheWordIsEditedAway) {
    const std::string secret = Line(99, 700, "secret") + Line(99, 700, "XXXX");
    Write("rest.pdf", PagesPdf({{Line(72, 700, "The ")}}));
    const std::string original = Open(PagesPdf({{Line(72, 700, "The ") + secret}}));
    // As long as the crossed word remains in some form, the X stay on it. Only when the text ends
    // before it do they lose what they cross out and go as well.
    Run({"command f-edit-text", "page 1 click 80 703 double", "set Text = The secrets", "press Apply"});
    EXPECT_NE(Pages().find("XXXX"), std::string::npos);
    Run({"page 1 click 80 703 double", "set Text = The", "press Apply"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("rest.pdf"), 1));
    Run({"key Ctrl+Z", "key Ctrl+Z"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(original, 1));
}

TEST_F(Objects, SignsOnAFormsLineOrAWatermarkCrossNothingOut) {
    // Dashes on the dots of a form and two X on a very large word also lie on other text. They are
    // entries and not a crossing out, so deleting them must leave what is beneath.
    const std::string rest = Line(72, 700, "Phone: ............") + Line(72, 500, "DRAFT", 90);
    Write("rest.pdf", PagesPdf({{rest}}));
    Open(PagesPdf({{rest + Line(120, 700, "-----") + Line(85, 500, "XX")}}));
    Run({"command f-edit-object", "page 1 click 130 703", "key Delete", "page 1 click 92 503", "key Delete"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("rest.pdf"), 1));
}

TEST_F(Objects, AnUnderlineGoesWithItsTextAlsoAfterAnUndo) {
    const auto heading = [](int y) { return Line(72, y, "moved") + "72 " + std::to_string(y - 2) + " 24 .6 re f "; };
    Write("moved.pdf", PagesPdf({{heading(710)}}));
    Open(PagesPdf({{heading(700)}}));
    // Undo lies between the two moves. The second must again find the underline at its restored
    // place; with what was remembered from the first move, the word would go up to 710 without it.
    Run({"command f-edit-text", "page 1 click 80 703", "key Shift+Down", "key Ctrl+Z", "key Shift+Up"});
    EXPECT_TRUE(CommitTyping());
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("moved.pdf"), 1));
}

TEST_F(Objects, TheDialogMovesAndTurnsAsThePageIsSeen) {
    Open(PagesPdf({{"100 100 40 20 re f", "/Rotate 90"}}));
    // The page is turned by 90 degrees, so the shape of 40 by 20 is shown as 20 by 40. Right on
    // the screen is up on the page, and up on the screen is left: 30 and 10 take it from 100, 100
    // to 90, 130.
    Run({"command f-edit-object", "page 1 click 110 110 double", "expect 20.0 x 40.0 pt", "set Move X (pt) = 30",
         "set Move Y (pt) = 10", "press Apply"});
    Write("moved.pdf", PagesPdf({{"90 130 40 20 re f", "/Rotate 90"}}));
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("moved.pdf"), 1));
    Open(PagesPdf({{Line(100, 100, "word"), "/Rotate 90"}}), "text.pdf");
    // The word is written along the page's own x axis and so appears turned. An angle of 0 means
    // level as seen, and afterwards its box must be wider than high.
    Run({"command f-edit-text", "page 1 click 110 103 double", "set Rotate (deg, CCW) = 0", "press Apply"});
    const std::string box = Judge({"pdftotext", "-bbox", Saved(), "-"});
    std::smatch edges;
    ASSERT_TRUE(std::regex_search(
        box, edges, std::regex(R"re(xMin="([\d.]+)" yMin="([\d.]+)" xMax="([\d.]+)" yMax="([\d.]+)")re")));
    EXPECT_GT(std::stod(edges[3]) - std::stod(edges[1]), std::stod(edges[4]) - std::stod(edges[2]));
}

TEST_F(Objects, AGradientIsOneOfThePagesObjects) {
    // The text goes into the font dictionary of the page's resources, so it first closes that one
    // and then opens one for shadings, whose last bracket is left to the surrounding text.
    const std::string shading =
        ">>/Shading<</S<</ShadingType 2/ColorSpace/DeviceGray/Coords[100 0 200 0]"
        "/Function<</FunctionType 2/Domain[0 1]/N 1/C0[0]/C1[.5]>>>>";
    const std::string painted = "q 100 100 50 50 re W n /S sh Q ", square = "300 100 50 50 re f ";
    Write("square.pdf", PagesPdf({{square}}));
    int number = 0;
    for (const char* kind : {"0", "4"}) {
        Open(PagesPdf({{painted + square}}, shading), std::to_string(++number) + ".pdf");
        Run({std::string("command f-edit-object ") + kind, "page 1 click 120 120", "key Delete"});
        EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("square.pdf"), 1)) << kind;
        EXPECT_TRUE(CanUndo());
    }
    // The mode of the last round is still on, and it takes gradients but not paths. The click on
    // the square must find nothing, so the picture does not change.
    Run({"page 1 click 320 120", "key Delete"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("square.pdf"), 1));
}

// As office programs write them. The rows of a table have grounds that touch, too.
TEST_F(Objects, AGradientInStepsIsOneObject) {
    // Forty strips of 3 points, blue to red, each a path of its own. They touch and change colour
    // in small steps, by which they can be known as one gradient 120 points wide.
    const auto gradient = [](int y) {
        std::string steps;
        for (int i = 0; i < 40; ++i) {
            const std::string share = std::to_string(i / 40.0);
            steps += share + " 0 " + std::to_string(1 - i / 40.0) + " rg " + std::to_string(100 + 3 * i) + " " +
                     std::to_string(y) + " 3 60 re f ";
        }
        return steps;
    };
    std::string rows, rowsLeft;
    // Fourteen rows that touch as well, but in two greys that alternate. Row 3 is from 240 to 260,
    // and the click at 250 may delete that row alone.
    for (int i = 0; i < 14; ++i) {
        const std::string row = (i % 2 ? ".9 g 100 " : ".95 g 100 ") + std::to_string(300 - 20 * i) + " 200 20 re f ";
        rows += row;
        if (i != 3) rowsLeft += row;
    }
    const std::string text = Line(100, 700, "as before") + "0 g ";
    Write("moved.pdf", PagesPdf({{gradient(400) + text + rows}}));
    // The words behind the gradient set no colour and take that of its last strip: 39 / 40 = .975
    // red and .025 blue. When the strips are deleted, the colour has to remain, or the words would
    // turn black.
    Write("rest.pdf", PagesPdf({{".975 0 .025 rg " + text + rowsLeft}}));
    const std::string original = Open(PagesPdf({{gradient(500) + text + rows}}));
    Run({"command f-edit-object", "page 1 drag 150 530 150 430"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("moved.pdf"), 1));
    Run({"page 1 click 200 430", "key Delete", "page 1 click 200 250", "key Delete"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("rest.pdf"), 1));
    Run({"key Ctrl+Z", "key Ctrl+Z", "key Ctrl+Z"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(original, 1));
}

// Its bars may touch, in colours that change as those of a gradient do.
TEST_F(Objects, TheBarsOfAChartAreObjectsOfTheirOwn) {
    std::string bars, barsLeft;
    // Each bar is 15 wide and touches the next, and the heights, 60 plus 10 times 5i modulo 14,
    // jump up and down. Bar 3 covers 145 to 160 and is 70 high, so the click at 152, 120 is on it.
    // Uneven heights are what tells bars from the strips of a gradient.
    for (int i = 0; i < 14; ++i) {
        const std::string bar = std::to_string(i / 20.0) + " 0 1 rg " + std::to_string(100 + 15 * i) + " 100 15 " +
                                std::to_string(60 + 10 * (5 * i % 14)) + " re f ";
        bars += bar;
        if (i != 3) barsLeft += bar;
    }
    Write("rest.pdf", PagesPdf({{barsLeft}}));
    Open(PagesPdf({{bars}}));
    Run({"command f-edit-object", "page 1 click 152 120", "key Delete"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("rest.pdf"), 1));
}

TEST_F(Objects, WhatIsDroppedOnAnotherPageLiesThereAndStaysChosen) {
    Open(PagesPdf({{Line(72, 100, "goes"),
                    "/Annots[<</Subtype/Highlight/Rect[72 97 96 112]/QuadPoints[72 112 96 112 72 97 96 97]>>]"},
                   {Line(72, 700, "waits"), "/Rotate 180"}}));
    const std::string before = Pages();
    const auto marks = [](int32_t page) { return tavro::pdfGetPageAnnots(ActiveDocument(), page).size(); };
    // Both pages are in the window, and a y of -100 on the first is on the second. That one is
    // turned upside down, so the drop has to be converted into its coordinates.
    Run({"size 900 900", "command zoom-to 40", "command f-edit-text", "page 1 drag 80 103 200 -100"});
    EXPECT_EQ(Pages(), "waitsgoes@180");
    EXPECT_EQ(marks(1), 0u);
    EXPECT_EQ(marks(2), 1u);
    // Pressed without another click: the dropped text is still chosen, on its new page. Two undos
    // then bring back first the text and then the move with its highlight.
    Run({"key Delete"});
    EXPECT_EQ(Pages(), "waits@180");
    Run({"command f-edit-undo", "command f-edit-undo"});
    EXPECT_FALSE(CanUndo());
    EXPECT_EQ(Pages(), before);
    EXPECT_EQ(marks(1), 1u);
    EXPECT_EQ(marks(2), 0u);
}

TEST_F(Objects, AMovedObjectIsNotLeftBehindByItsClip) {
    Write("rest.pdf", PagesPdf({{"0 0 9 9 re f"}}));
    int number = 0;
    // A clip as a path, one in doubled coordinates that cuts a larger square, and letters that
    // serve as a clip, set apart in a group or not. If the clip stayed in place, the moved shape
    // would be cut off or not be seen at all.
    for (const char* content : {
             "q 100 500 50 50 re W n 100 500 50 50 re f Q 0 0 9 9 re f",
             "q 2 0 0 2 0 0 cm 50 250 25 25 re W n 40 240 99 99 re f Q 0 0 9 9 re f",  // a part that the clip cuts out
             "0 0 9 9 re f q BT 7 Tr /F 60 Tf 100 500 Td (HH) Tj ET 90 490 99 99 re f Q",  // letters, of this alone
             "0 0 9 9 re f BT 7 Tr /F 60 Tf 100 500 Td (HH) Tj /F 9 Tf ET 90 490 99 99 re f",
         }) {
        const std::string original = Open(PagesPdf({{content}}), std::to_string(++number) + ".pdf");
        const tavro::Rect before = Difference(PictureOf(original, 1), PictureOf(Path("rest.pdf"), 1));
        Run({"command f-edit-object", "page 1 drag 120 520 320 320"});
        // The small square in the corner is in both files and cancels out, so the box is that of
        // the moved shape. It must be as large as before and lie 200 further right and down.
        const tavro::Rect seen = Difference(PictureOf(Saved(), 1), PictureOf(Path("rest.pdf"), 1));
        EXPECT_NEAR(seen.x0, before.x0 + 200, 1) << content;
        EXPECT_NEAR(seen.x1, before.x1 + 200, 1) << content;
        EXPECT_NEAR(seen.y0, before.y0 + 200, 1) << content;
        EXPECT_NEAR(seen.y1, before.y1 + 200, 1) << content;
    }
    // The letters take along what they shape, also where they are painted themselves or stand in a clip.
    for (const auto& [clip, mode] : {std::pair("", "7"), {"", "5"}, {"95 490 99 60 re W n ", "7"}}) {
        // Here the letters are what is dragged, and the red square is seen only through them. Mode
        // 7 just clips, while 5 also draws the outline. The doubled matrix puts letters written at
        // 50, 250 at 100, 500, where the drag begins.
        const std::string letters = "0 0 9 9 re f q " + std::string(clip) + "2 0 0 2 0 0 cm .1 w BT " + mode +
                                    " Tr /F 30 Tf 50 250 Td (HH) Tj ET 1 0 0 rg 45 245 99 99 re f Q";
        const std::string original = Open(PagesPdf({{letters}}), std::to_string(++number) + ".pdf");
        const tavro::Rect before = Difference(PictureOf(original, 1), PictureOf(Path("rest.pdf"), 1));
        Run({"command f-edit-text", "page 1 drag 120 520 320 320"});
        const tavro::Rect seen = Difference(PictureOf(Saved(), 1), PictureOf(Path("rest.pdf"), 1));
        EXPECT_NEAR(seen.x0, before.x0 + 200, 1);
        EXPECT_NEAR(seen.y1, before.y1 + 200, 1);
        // With its letters gone, the square they shaped must not appear unclipped as a full red
        // area; only the small square in the corner may remain.
        Run({"key Delete"});
        EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("rest.pdf"), 1));
    }
}

TEST_F(Objects, APictureStaysInTheLettersThatAreLeftOfSeveral) {
    // One square is seen through two lines of letters that form a single clip. Taking out one line
    // must leave it visible in the other, and taking out both must leave an empty page, like the
    // second one, and not an uncovered square.
    const auto content = [](const std::string& second) {
        return "q BT 7 Tr /F 60 Tf 100 500 Td (HH) Tj 0 -90 Td (" + second + ") Tj ET 90 390 199 199 re f Q";
    };
    Open(PagesPdf({{content("II")}, {""}}));
    Write("rest.pdf", PagesPdf({{content("")}}));
    Run({"command f-edit-text", "page 1 click 108 420", "key Delete"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Path("rest.pdf"), 1));
    Run({"page 1 click 120 520", "key Delete"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(Saved(), 2));
}

TEST_F(Objects, ACommentAroundATextIsNotInTheWay) {
    Open(PagesPdf({{Line(72, 700, "word") + Line(72, 600, "stays"),
                    "/Annots[<</Subtype/Square/Rect[50 680 150 730]/C[1 0 0]/Contents(note)>>]"}}));
    // The click is inside the rectangle of the comment but on the word, and the word must be
    // chosen. The comment is larger than the word and also outlives it.
    Run({"command f-edit-object", "page 1 click 80 703", "key Delete"});
    EXPECT_EQ(Pages(), "stays");
    EXPECT_EQ(tavro::pdfGetPageAnnots(ActiveDocument(), 1).size(), 1u);
}

TEST_F(Objects, ADoubleClickSaysWhyTextCannotBeEdited) {
    Open(PagesPdf(
        {{"", "/Annots[<</Subtype/FreeText/F 4/Rect[100 100 300 130]/DA(/Helv 12 Tf 0 g)/Contents(mmmmm)>>]"}}));
    Run({"command f-edit-text"});
    // The clicks are 3 points apart, closer than the letter m is wide, so the answer may not
    // depend on hitting a stem or the gap between two.
    for (const char* x : {"104", "107", "110", "113", "116"})
        Run({std::string("page 1 click ") + x + " 121 double", "expect cannot be edited here", "press OK"});
    // The middle of the page is tried with the watermark level, upright and slanted. The undo
    // removes each one before the next is added, so a click meets only one.
    for (const char* angle : {"0", "90", "45"}) {
        Run({"command f-watermark-add", std::string("set Rotation (degrees) = ") + angle, "press Add",
             "page 1 click 306 396 double", "expect cannot be edited here", "press OK", "command f-edit-undo"});
    }
}

TEST_F(Objects, OnlyALineThatLeavesThePageIsToldAsTooLong) {
    // The line stands close under the upper edge of the page, 14 points below 792. Letters from
    // different fonts alternate in the new text, and a font with a tall box must not make it count
    // as leaving the page, since its end is well in sight.
    Open(PagesPdf({{Line(72, 778, "heading", 20)}}));
    Run({"command f-edit-text", "page 1 click 80 782 double", "set Text = aЖbЖcЖ", "press Apply"});
    EXPECT_TRUE(CanUndo());
}

TEST_F(Objects, TheModeEndsWithAnotherTabAToolOrItsOwnCommand) {
    // Asks the command for objects, although the loop below switches the mode on with the one for
    // text. Both therefore have to show the same state.
    const auto isOn = [] { return features::FindCommand(cmd::kEditObject)->checked(); };
    Open(ThreePages(), "other.pdf");
    Open(ThreePages());
    // The same command with another kind changes what can be chosen and must not switch the mode
    // off.
    Run({"command f-edit-object 2", "command f-edit-object 3"});
    EXPECT_TRUE(isOn());
    // The first entry is the very command that has just switched the mode on, so a second call
    // ends it. For Ctrl+Tab a second file was opened above.
    for (const char* leave : {"command f-edit-text", "command f-tool-rectangle", "key Ctrl+Tab"}) {
        Run({"command f-edit-text"});
        EXPECT_TRUE(isOn());
        Run({leave});
        EXPECT_FALSE(isOn()) << leave;
    }
}

}  // namespace
}  // namespace rireriredor
