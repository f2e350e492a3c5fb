/*
 * Drives the watermark dialogs with scripted input and checks what ends up on the pages. Where the
 * choice and order of marks matter, the text of the pages is compared, so "A3xy" is page 3 with x
 * drawn before y. Where place, size or darkness matter, a picture of the page as opened is
 * compared with one of the page as saved, and what differs is the mark. Add fills in the dialog
 * for the simple cases without rotation; the other tests write their own scripts.
 */
#include "paging.h"

namespace rireriredor {
namespace {

class Watermarks : public Paging {
  protected:
    static void Add(const std::string& text, const std::string& range, bool isUpdate = false) {
        // The label of the range field holds the page count, so a document has to be open before
        // this runs. An empty range stands for all pages.
        Run({isUpdate ? "command f-watermark-update" : "command f-watermark-add", "set Text = " + text,
             "set Rotation (degrees) = 0", "set Pages (blank = all " + std::to_string(PageCount()) + ") = " + range,
             isUpdate ? "press Update" : "press Add"});
    }
};

TEST_F(Watermarks, StandUprightInTheMiddleOfThePageAsItIsShown) {
    const std::string original = Open(AwkwardPages());
    Add("HHHH", "");
    const std::string saved = Saved();
    for (int page = 1; page <= kAwkwardPages; ++page) {
        const Picture before = PictureOf(original, page);
        const tavro::Rect mark = Difference(before, PictureOf(saved, page));
        // The two edges add up to twice the middle, so a centred mark gives the page width. The
        // tolerance of 4 allows the middle to be 2 pixels off.
        EXPECT_NEAR(mark.x0 + mark.x1, before.width, 4) << page;
        EXPECT_NEAR(mark.y0 + mark.y1, before.height, 4) << page;
        EXPECT_NEAR(mark.Width(), 165, 6) << page;
    }
}

TEST_F(Watermarks, EachStepIsUndoneByItself) {
    Open(NumberedPdf("A", 3));
    Add("x", "1,3");
    Add("y", "2-3");
    Run({"command next-page"});
    // Page 2 carries only y, so that is the mark being changed. The range 2 keeps the change away
    // from the y on page 3.
    Add("z", "2", true);
    Run({"command f-pages-move", "set Move page = 1", "set To position (1-3) = 2", "press Move",
         "command f-watermark-remove-all", "press Yes"});
    const char* states[] = {"A1 A2 A3", "A1x A2 A3x", "A1x A2y A3xy", "A1x A2z A3xy", "A2z A1x A3xy", "A2 A1 A3"};
    // The states are compared from the last to the first, with an undo after each. The undo after
    // state 0 finds no step left and must not disturb the redos below, which start at state 1.
    for (size_t state = std::size(states); state-- > 0; Undo()) EXPECT_EQ(Pages(), states[state]);
    for (size_t state = 1; state < std::size(states); ++state) {
        Run({"command f-edit-redo"});
        EXPECT_EQ(Pages(), states[state]);
    }
    // The last redo has taken the marks away again, so there is a message here in place of the
    // question.
    Run({"command f-watermark-remove-all", "expect No watermark that this program has added", "press OK"});
}

TEST_F(Watermarks, AreKnownInTheFileThatWasSaved) {
    Open(NumberedPdf("A", 5));
    Add("x", "1-2");
    Add("y", "3-4");
    Run({"command f-file-save"});
    // Closing the tab before opening the file again means that text and range have to come out of
    // the file itself.
    CloseTab(0);
    OpenDocument(base::DecodeUtf8(Path("document.pdf")));
    Run({"command next-page", "command f-watermark-update", "expect x", "expect 1-2", "set Text = z", "press Update"});
    EXPECT_EQ(Pages(), "A1z A2z A3y A4y A5");
    // Page 5 is in the range but has no mark. "No" changes page 2 alone, and page 1 keeps its z
    // because it is outside the range.
    Run({"command f-watermark-update", "set Text = u", "set Pages (blank = all 5) = 2,5", "press Update",
         "expect Page 5 has no watermark", "press No"});
    EXPECT_EQ(Pages(), "A1z A2u A3y A4y A5");
    // The same question answered with "Yes" gives page 5 the mark. The text is not set, so it is
    // still the u of page 2, the current page.
    Run({"command f-watermark-update", "set Pages (blank = all 5) = 5", "press Update", "press Yes"});
    EXPECT_EQ(Pages(), "A1z A2u A3y A4y A5u");
    Run({"command f-watermark-remove-all", "press Yes"});
    EXPECT_EQ(Pages(), "A1 A2 A3 A4 A5");
}

// All exhibit numbers would go when DRAFT becomes FINAL.
TEST_F(Watermarks, AnUpdateChangesTheOneThatIsShownAndNoOther) {
    Open(NumberedPdf("A", 3));
    Add("x", "");
    Add("y", "2-3");
    Run({"command next-page", "command f-watermark-update", "expect y (pages 2-3)", "set Text = z", "press Update"});
    EXPECT_EQ(Pages(), "A1x A2xz A3xz");
    Run({"command f-watermark-update", "set Watermark to change = x (pages 1-3)", "set Text = u", "press Update"});
    // An updated mark moves behind the others of its page: x was before z, and as u it comes after
    // it.
    EXPECT_EQ(Pages(), "A1u A2zu A3zu");
    // The first page has only one, and the others keep theirs unless they are to get it as well.
    Run({"command first-page", "command f-watermark-update", "set Text = v", "press Update"});
    EXPECT_EQ(Pages(), "A1v A2zv A3zv");
    Run({"command last-page", "command f-watermark-update", "set Watermark to change = z (pages 2-3)",
         "set Pages (blank = all 3) =", "press Update", "expect Page 1 does not have the watermark", "press No"});
    // z keeps its text but is drawn anew, so zv becomes vz. After "No" page 1 does not get it,
    // although the blank range means all pages.
    EXPECT_EQ(Pages(), "A1v A2vz A3vz");
}

// Other programs give pages one list of what they may draw. The mark is one of an older version, without its settings.
TEST_F(Watermarks, PagesWithOneListOfResourcesLoseOnlyTheirOwnMark) {
    // Both pages are this same object text, so they share resources 5 and content 8. Changing
    // either in place for page 1 would change page 2 as well.
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Resources 5 0 R/Contents 8 0 R>>";
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>", page, page,
                   "<</Font<</F 9 0 R>>/XObject 6 0 R>>", "<</Tpl1 7 0 R>>",
                   PdfStreamText(Line(72, 300, "old"),
                                 "/Type/XObject/Subtype/Form/BBox[0 0 612 792]/Resources 5 0 R"
                                 "/TavroWatermark(abcdefghijklmnop)"),
                   PdfStreamText(Line(72, 700, "A") + "q 1 0 0 1 0 0 cm /Tpl1 Do Q"),
                   "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"}));
    Add("new", "1", true);
    EXPECT_EQ(Pages(), "Anew Aold");
}

// At 600 dpi, and a point for each dot.
TEST_F(Watermarks, AScanWithoutItsResolutionIsMarkedLikeASheet) {
    const std::string original = Open(PagesPdf({{"", "/MediaBox[0 0 4961 7016]"}}));
    Add("HHHH", "");
    const tavro::Rect mark = Difference(PictureOf(original, 1, 9), PictureOf(Saved(), 1, 9));
    // Measured as a share of the width: 165 of 595 is 0.277, which on this page is about 1376 of
    // its 4961 points.
    EXPECT_NEAR(mark.Width() / PictureOf(original, 1, 9).width, 165.0 / 595, 0.02);
}

TEST_F(Watermarks, ADecimalCommaIsOne) {
    Open(NumberedPdf("A", 1));
    Picture marked[2];
    for (const int i : {0, 1}) {
        // The refused number must leave the dialog open, as the script goes on to correct it
        // there.
        Run({"command f-watermark-add", "set Text = HHHH", "set Rotation (degrees) = steep", "press Add",
             "expect Enter a number from -360 to 360.", "press OK",
             std::string("set Rotation (degrees) = 33") + (i ? ",5" : ".5"), "press Add"});
        marked[i] = PictureOf(Saved(), 1);
        Run({"command f-edit-undo"});
    }
    EXPECT_EQ(marked[0], marked[1]);
    // The angle entered last is offered again, written with a point although it was typed as
    // "33,5".
    Run({"command f-watermark-add", "expect 33.5", "press Cancel"});
}

TEST_F(Watermarks, ALongTextIsMadeSmallerUntilItFits) {
    const std::string original = Open(PagesPdf({{}, {"", "/MediaBox[0 0 792 300]"}}));
    for (const char* angle : {"0", "45", "90"}) {
        Run({"command f-watermark-add", "set Text = HHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHHH",
             std::string("set Rotation (degrees) = ") + angle, "press Add"});
        for (int page = 1; page <= 2; ++page) {
            const Picture before = PictureOf(original, page);
            const tavro::Rect mark = Difference(before, PictureOf(Saved(), page));
            EXPECT_TRUE(mark.x0 > 0 && mark.y0 > 0 && mark.x1 < before.width && mark.y1 < before.height) << angle;
            // Filling more than nine tenths in one direction shows that the text was made no
            // smaller than it had to be.
            EXPECT_TRUE(mark.Width() > 0.9 * before.width || mark.Height() > 0.9 * before.height) << angle;
        }
        Run({"command f-edit-undo"});
    }
}

TEST_F(Watermarks, JoinedLettersAreNoDarkerWhereTheyMeet) {
    Open(NumberedPdf("A", 1));
    Run({"command f-watermark-add", "set Text = \u0645\u0633\u0648\u062F\u0629", "set Rotation (degrees) = 0",
         "set Opacity (%) = 30", "press Add"});
    const Picture marked = PictureOf(Saved(), 1);
    // There is one byte for each pixel, so this skips 300 rows, and the view below takes the next
    // 150, which hold the middle of the page.
    const size_t above = static_cast<size_t>(marked.width) * 300;  // with the page's own text
    const std::string_view middle = std::string_view(marked.pixels).substr(above, above / 2);
    // Where char is signed, white would be -1 and count as darker than black, which is 0. Hence
    // the comparison as uint8_t.
    const char darkest = std::ranges::min(middle, {}, [](char pixel) { return static_cast<uint8_t>(pixel); });
    // Red at 30 % over white is 255, 178.5, 178.5, which is a grey of about 201. Where two letters
    // overlapped and were painted twice it would be about 164.
    EXPECT_NEAR(static_cast<uint8_t>(darkest), 201, 2);  // red at 30 %
}

TEST_F(Watermarks, AnImageIsScaledAndOneThatCannotBeReadLeavesTheOldMark) {
    const std::string original = Open(NumberedPdf("A", 1));
    Write("black.pdf", PagesPdf({{"0 0 400 200 re f", "/MediaBox[0 0 400 200]"}}));
    Judge({"pdftoppm", "-png", "-r", "72", "-singlefile", Path("black.pdf"), Path("black")});
    Run({"command f-watermark-add", "set Type = Image", "set Image file = " + Path("black.png"),
         "set Rotation (degrees) = 90", "set Opacity (%) = 50", "press Add"});
    // A PDF is no picture, so the update fails. What is measured below must still be the mark that
    // was added before.
    Run({"command f-watermark-update", "set Image file = " + Path("black.pdf"), "press Update",
         "expect This picture could not be read", "press OK", "press Cancel"});
    const Picture marked = PictureOf(Saved(), 1);
    const tavro::Rect mark = Difference(PictureOf(original, 1), marked);
    // The side of 400 becomes 306, half of the page width of 612, and the side of 200 becomes 153.
    // Turned by 90 degrees, the longer one stands upright.
    EXPECT_NEAR(mark.Width(), 153, 2);
    EXPECT_NEAR(mark.Height(), 306, 2);
    // Row 396, column 306 is the middle of the page, where black at 50 % over white gives 128.
    EXPECT_NEAR(static_cast<uint8_t>(marked.pixels[396 * 612 + 306]), 128, 2);
    Run({"command f-watermark-remove-all", "press Yes"});
    EXPECT_EQ(PictureOf(Saved(), 1), PictureOf(original, 1));
}

}  // namespace
}  // namespace rireriredor
