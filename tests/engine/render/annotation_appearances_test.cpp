/*
 * Draws small pages with annotations and compares the colours of single pixels. The first tests
 * write the annotation into the page as PDF text, with or without an appearance of its own; those
 * on AnnotatedDocument open a file and mostly add annotations through the API. Spots are given
 * from the bottom left of the page, while bitmap rows count from the top, so y has to be turned
 * round.
 */
#include "engine/api/annotation_figures.h"
#include "engine/api/annotations.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/pages/pages.h"
#include "engine/generate/templates.h"
#include "engine/render/document_page.h"
#include "opened_pdf.h"
#include "small_pdf.h"
#include "test_page.h"

namespace tavro {
namespace {

// The annotation text follows /Subtype directly and so must begin with the type's name, such as
// /Stamp. What is given as page goes in among the page's own keys, for example /Rotate 90.
Case Annotated(const char* name, const std::string& annotation, std::vector<Spot> spots, const std::string& page = "") {
    // Form 10 is red all over, form 11 blue. The page has a black bar along its left edge.
    return {name,
            "0 0 4 40 re f",
            "",
            TestPage::Form(10, "", "1 0 0 rg 0 0 40 40 re f") + TestPage::Form(11, "", "0 0 1 rg 0 0 40 40 re f"),
            std::move(spots),
            page + "/Annots[<</Subtype" + annotation + ">>]"};
}

TEST(AnnotationAppearances, FillTheirRectangle) {
    // The matrix gives the 1 by 2 box a quarter turn, so its red lower half becomes the right
    // half. Fitted into x 10 to 30, that is red from 20 to 30. The hidden stamp would make x 35
    // red if it were drawn.
    const std::string appearance =
        TestPage::StreamObject(10, "/Subtype/Form/BBox[0 0 1 2]/Matrix[0 1 -1 0 0 0]", "1 0 0 rg 0 0 1 1 re f");
    TestPage page("", "", appearance,
                  "/Annots[<</Subtype/Stamp/Rect[30 10 10 0]/AP<</N 10 0 R>>>>"            // corners swapped, turned
                  "<</Subtype/Stamp/F 2/Rect[0 0 40 40]/AP<</N 10 0 R>>>>"                 // hidden
                  "<</Subtype/Square/Rect[0 20 20 40]/IC[0 0 1]/C[0 1 0]/BS<</W 4>>>>]");  // made by us
    const Bitmap bitmap = page.Render();
    const Spot spots[] = {{25, 5, kRed}, {15, 5, kWhite}, {35, 5, kWhite}, {2, 30, kGreen}, {10, 30, kBlue}};
    for (const Spot& spot : spots) EXPECT_EQ(Hex(*bitmap.At(spot.x, 39 - spot.y)), spot.color) << spot.x;
}

TEST(AnnotationAppearances, FollowTheirState) {
    const std::string box = "/Widget/FT/Btn/Rect[10 10 30 30]/MK<</BG[0 1 0]>>";
    // Without /AS the state is Off if that has an appearance; a lone Yes is shown unless /V names
    // another state. An Off without an appearance draws nothing, not even the green of /MK.
    Check({
        Annotated("on", box + "/AS/Yes/AP<</N<</Off 11 0 R/Yes 10 0 R>>>>", {{20, 20, kRed}}),
        Annotated("off for want of a state", box + "/AP<</N<</Yes 10 0 R/Off 11 0 R>>>>", {{20, 20, kBlue}}),
        Annotated("off, which has no appearance", box + "/AS/Off/AP<</N<</Yes 10 0 R>>>>", {{20, 20, kWhite}}),
        Annotated("the only one", box + "/AP<</N<</Yes 10 0 R>>>>", {{20, 20, kRed}}),
        Annotated("off, as the value is another one's", box + "/V/No/AP<</N<</Yes 10 0 R>>>>", {{20, 20, kWhite}}),
    });
}

TEST(AnnotationAppearances, CanStayUpright) {
    // On the turned page the rectangle's top left corner is shown at (20, 30).
    const std::string stamp = "/Stamp/Rect[10 15 25 20]/AP<</N 10 0 R>>";
    // Turned with the page, the 15 by 5 stamp covers x 15 to 20 and y 15 to 30. With flag 16 it
    // hangs upright from its corner at (20, 30) and covers x 20 to 35 and y 25 to 30.
    Check({Annotated("turns", stamp, {{17, 20, kRed}, {30, 27, kWhite}}, "/Rotate 90"),
           Annotated("stays", stamp + "/F 16", {{17, 20, kWhite}, {30, 27, kRed}}, "/Rotate 90")});
}

TEST(AnnotationAppearances, AreMadeForShapesAndMarks) {
    const std::string red = "/Rect[0 0 40 40]/C[1 0 0]/BS<</W 2>>";
    const std::string line = "/Rect[0 0 40 40]/C[1 0 0]/QuadPoints[0 32 40 32 0 0 40 0]";
    // Some spots need working out. Leader lines: the line at y 5 is raised by 5 + 15 to y 25 and
    // the leaders run from 10 to 30, so 7 and 32 are white. Dashes: 10 on and 10 off, red at 5 and
    // white at 15. Callout: the box starts at x 20, so x 12 shows the blue pointer. The odd fifth
    // number of the ink list is ignored, and a colour of two numbers draws nothing.
    Check({
        Annotated("circle", "/Circle/IC[0 0 1]" + red, {{20, 20, kBlue}, {38, 38, kWhite}}),
        Annotated("translucent", "/Square/Rect[10 10 30 30]/IC[0]/CA 0.5", {{20, 20, "7F7F7F"}}),
        Annotated("dashed", "/Line/L[0 20 40 20]/Rect[0 0 40 40]/C[1 0 0]/BS<</W 2/S/D/D[10]>>",
                  {{5, 20, kRed}, {15, 20, kWhite}}),
        Annotated("arrow", "/Line/L[5 20 35 20]/LE[/None/ClosedArrow]/IC[0 0 1]" + red,
                  {{28, 20, kBlue}, {15, 22, kWhite}}),
        Annotated("open end", "/Line/L[5 20 30 20]/LE[/None/Square]" + red, {{10, 20, kRed}, {30, 22, kWhite}}),
        Annotated("leader lines", "/Line/L[10 5 30 5]/LL 15/LLO 5/LLE 5" + red,
                  {{20, 25, kRed}, {20, 5, kWhite}, {10, 7, kWhite}, {10, 12, kRed}, {30, 28, kRed}, {30, 32, kWhite}}),
        Annotated("a caption breaks its line", "/Line/L[5 20 39 20]/Cap true/Contents(    )" + red,
                  {{10, 20, kRed}, {22, 20, kWhite}, {34, 20, kRed}}),
        Annotated("a cloud bulges out of a polygon that runs clockwise",
                  "/Polygon/IC[0 0 1]/BE<</S/C>>/Rect[12 12 27 27]/Vertices[12 12 12 27 27 27 27 12]",
                  {{19, 29, kBlue}, {29, 19, kBlue}, {19, 33, kWhite}}),
        Annotated(
            "a thick line has larger scallops",
            "/Polygon/IC[0 0 1]/C[1 0 0]/BE<</S/C>>/BS<</W 4>>/Rect[12 12 27 27]/Vertices[12 12 12 27 27 27 27 12]",
            {{12, 32, kBlue}, {12, 36, kRed}}),
        Annotated("callout", "/FreeText/RD[20 10 0 10]/CL[5 20 20 20]/DA(0 0 1 RG 0 g)" + red,
                  {{12, 20, kBlue}, {30, 20, kRed}, {30, 35, kWhite}}),
        Annotated("a caret points up on a turned page", "/Caret/Rotate 90" + red, {{10, 1, kRed}, {5, 20, kWhite}},
                  "/Rotate 90"),
        Annotated("ink", "/Ink/InkList[[5 20 35 20 1]]" + red, {{20, 20, kRed}, {5, 5, kWhite}}),
        Annotated("a dot of ink", "/Ink/InkList[[20 20]]/Rect[0 0 40 40]/C[1 0 0]/BS<</W 8>>",
                  {{20, 20, kRed}, {26, 20, kWhite}}),
        Annotated("polygon", "/Polygon/IC[0 0 1]/Vertices[10 10 30 10 30 30]" + red,
                  {{25, 15, kBlue}, {15, 25, kWhite}}),
        Annotated("no colour", "/Square/Rect[10 10 30 30]/C[1 0]", {{10, 20, kWhite}}),
        Annotated("highlight lets the text through", "/Highlight" + line,
                  {{2, 10, kBlack}, {20, 10, kRed}, {20, 36, kWhite}}),
        Annotated("corners in the standard's order",
                  "/Highlight/Rect[0 0 40 40]/C[1 0 0]/QuadPoints[0 0 40 0 40 32 0 32]",
                  {{20, 2, kRed}, {38, 16, kRed}}),
        Annotated("underline", "/Underline" + line, {{20, 4, kRed}, {20, 14, kWhite}}),
        Annotated("strike-out", "/StrikeOut" + line, {{20, 2, kWhite}, {20, 14, kRed}}),
        Annotated("a mark is where its text is, whatever its rectangle says",
                  "/Highlight/Rect[35 0 40 5]/C[1 0 0]/QuadPoints[10 30 20 30 10 20 20 20]",
                  {{15, 25, kRed}, {37, 2, kWhite}, {30, 10, kWhite}}),
        Annotated("a mark with an empty rectangle", "/StrikeOut/Rect[0 0 0 0]/C[1 0 0]/QuadPoints[0 40 40 40 0 0 40 0]",
                  {{20, 17, kRed}}),
        Annotated("a note with an empty rectangle", "/Text/Name/Insert/C[1 0 0]/Rect[0 40 0 40]", {{10, 28, kRed}}),
        Annotated("a note a hair wide", "/Text/Name/Insert/C[1 0 0]/Rect[0 28 0.05 40]", {{10, 28, kRed}}),
        Annotated("stamp", "/Stamp" + red, {{36, 20, kRed}, {39, 20, kWhite}}),
        Annotated("note", "/Text/Name/Insert" + red, {{10, 28, kRed}, {30, 10, kWhite}}),
        Annotated("a reply is not on the page", "/Text/IRT 1 0 R/Name/Insert" + red, {{10, 28, kWhite}}),
    });
}

TEST(AnnotationAppearances, ACloudHasNoMoreScallopsThanCanBeSeen) {
    std::vector<Point> corners(500'000);
    for (size_t i = 0; i < corners.size(); ++i)
        corners[i] = {300 + 200 * std::cos(1e-5 * static_cast<double>(i)), static_cast<double>(i % 700)};
    const size_t segments = CloudAround(corners, 2, 1).segments.size();
    EXPECT_GT(segments, 1000u);
    // The limit is below half of the 500000 corners, so a scallop for each corner would fail.
    EXPECT_LT(segments, 200'000u);
}

TEST(AnnotationAppearances, AreMadeForText) {
    // Returns the box around all pixels that are dark in channel 1, which red and black text both
    // darken. It is empty if nothing is drawn, and its y counts from the top.
    const auto inked = [](const std::string& annotation) {
        const Bitmap bitmap =
            TestPage("", "", "", "/Annots[<</Rect[0 0 40 40]/Border[0 0 0]/Subtype" + annotation + ">>]").Render();
        IntRect box;
        for (int y = 0; y < 40; ++y) {
            for (int x = 0; x < 40; ++x) {
                if (Channel(*bitmap.At(x, y), 1) < 200) box = box.United({x, y, x + 1, y + 1});
            }
        }
        return box;
    };
    // The parent's dictionary stays open for callers to add /V, /Q or /Ff, which the widget then
    // inherits.
    const std::string field = "/Widget/Parent<</FT/Tx/DA(/Helv 10 Tf 1 0 0 rg)";
    const IntRect left = inked(field + "/V(HH)>>");
    EXPECT_NEAR(left.x0, 2, 1);
    // An H of Helvetica is 0.722 of the font size wide: two at size 10 make 14.4, less the blank
    // at both ends, about 13.
    EXPECT_NEAR(left.Width(), 13, 2);
    EXPECT_NEAR(left.y0 + left.y1, 40, 2);
    EXPECT_NEAR(inked(field + "/V(HH)/Q 2>>").x1, 38, 1);
    EXPECT_EQ(inked(field + "/V<FEFF041D041D>>>"), left) << "the Cyrillic letter of the same shape";
    EXPECT_EQ(inked(field + "/V(HH)/Ff 8192>>"), inked(field + "/V(**)>>")) << "a password is not shown";
    EXPECT_EQ(inked("/Widget/FT/Ch/Ff 131072/DA(/Helv 10 Tf)/V(1)/Opt[[(0)(none)][(1)(HH)]]"), left);
    EXPECT_TRUE(inked(field + ">>").IsEmpty());
    const IntRect lines = inked("/FreeText/DA(/Helv 10 Tf)/Contents(HHH HHH\\rH)");
    // HHH HHH is too wide for 40 units and breaks at the space, and the carriage return starts
    // another line: three lines, none wider than HHH.
    EXPECT_NEAR(lines.Width(), 21, 2);
    EXPECT_NEAR(lines.Height(), 28, 2);
}

// Page 1 comes from a file, with a red square on it. Page 2 is added.
class AnnotatedDocument : public testing::Test {
  protected:
    AnnotatedDocument() {
        ProcessPendingPages(doc);
        AddPage(doc);
        CloseOpenPage(doc);
    }
    // At 72 dpi a pixel is one point. The row is counted from the bitmap's own upper bound, so
    // pages of other heights work too.
    std::string ColorAt(int x, int y, const AppearanceOptions& options = {}, int32_t pageIndex = 0) {
        Bitmap bitmap;
        const auto place = [](const PageGeometry& page) { return OptionsForDpi(page, 72); };
        EXPECT_TRUE(DrawDocumentPage(doc, pageIndex, {{}, options}, place, bitmap));
        return Hex(*bitmap.At(x, bitmap.box.y1 - 1 - y));
    }

    // Has to stand before doc, which is initialised from its handle; members are set up in the
    // order of their declaration.
    OpenedPdf opened{SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                               "<</Type/Page/Parent 2 0 R/MediaBox[0 0 40 40]/Annots[4 0 R]>>",
                               "<</Subtype/Square/Rect[0 0 10 10]/IC[1 0 0]>>"})};
    TTavroPdfDoc& doc = *DocFromHandle(opened.document);
    const AppearanceOptions onPaper{.printing = true}, withoutAuthored{.skipAuthoredAppearances = true};
};

TEST_F(AnnotatedDocument, ANewPageShowsNothingOfAnother) {
    ASSERT_TRUE(MovePage(doc, 2, 1));
    EXPECT_EQ(ColorAt(5, 5, {}, 0), kWhite);
    EXPECT_EQ(ColorAt(5, 5, {}, 1), kRed);
}

TEST_F(AnnotatedDocument, ShowsShapesThatWereMadeHere) {
    const float first[] = {20, 24, 40, 24}, second[] = {20, 34, 40, 34};
    EditPage(doc, 1);
    // Each stroke has two points, and the second goes to the annotation that the inner call
    // returns. 0xFF0000 is expected as blue, so red is in the low byte.
    SetInkList(opened.document, pdfInkAnnot(opened.document, first, 2, 4, 0xFF0000, 0, nullptr, nullptr, nullptr),
               second, 2);
    EXPECT_EQ(ColorAt(30, 24), kBlue);
    EXPECT_EQ(ColorAt(30, 34, onPaper), kBlue);
    EXPECT_EQ(ColorAt(30, 24, withoutAuthored), kWhite);
    // The file's square has no appearance stream either, but it was not made here and so is still
    // drawn.
    EXPECT_EQ(ColorAt(5, 5, withoutAuthored), kRed);
}

TEST_F(AnnotatedDocument, ShowsTemplatesByTheirAnnotationsFlags) {
    EditPage(doc, 1);
    const int32_t stamp = pdfStampAnnot(opened.document, kStampDraft, 20, 20, 20, 20, nullptr, nullptr, nullptr);
    // Creating the appearance opens a template, and what is written to the current page until
    // EndTemplate goes into it. The green fills the left 10 of 20 units, so x 25 is green and 35
    // white.
    ASSERT_GT(pdfCreateAnnotAP(opened.document, stamp), 0);
    ContentWriter(*CurrentPage(doc)).text += "0 1 0 rg 0 0 10 20 re f";
    ASSERT_TRUE(EndTemplate(doc));
    EXPECT_EQ(ColorAt(25, 30), kGreen);
    EXPECT_EQ(ColorAt(35, 30), kWhite);
    EXPECT_EQ(ColorAt(25, 30, withoutAuthored), kWhite);
    pdfSetAnnotFlags(opened.document, stamp, kAnnotNoView | kAnnotPrint);
    EXPECT_EQ(ColorAt(25, 30), kWhite);
    EXPECT_EQ(ColorAt(25, 30, onPaper), kGreen);
}

}  // namespace
}  // namespace tavro
