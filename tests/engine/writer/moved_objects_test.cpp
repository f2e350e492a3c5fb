/*
 * Moves objects of a page to another page or place and checks that they keep their look and their
 * element in the structure. Most checks compare rendered pictures, so the content may be written
 * in whatever way gives the same image. `ObjectAt` loads page 1 into a context and finds the
 * object at a point, whose number then goes to `pdfPSRMoveObjectToPage`. Snapshots taken before a
 * move put the content of both pages back afterwards.
 */
#include <gtest/gtest.h>

#include <string>

#include "engine/api/page_objects.h"
#include "engine/api/page_output.h"
#include "engine/api/text.h"
#include "opened_pdf.h"
#include "saved_file.h"
#include "small_pdf.h"

namespace tavro {
namespace {

std::string PictureOf(Handle document, int32_t page) {
    std::string png;
    // The lambda captures nothing, so that it can be passed as a plain function pointer. The
    // target string comes back through `to`, and each piece is appended to it.
    const auto add = [](void* to, const void* data, uint64_t size) {
        static_cast<std::string*>(to)->append(static_cast<const char*>(data), size);
        return 1;
    };
    EXPECT_TRUE(pdfWritePagePng(document, page, 200, 200, add, &png));
    return png;
}

// Page 1 has the content, page 2 other resources under the same names and a state that it leaves open.
std::string TwoPages(const std::string& content) {
    // Page 2 is full of traps for an object that is moved carelessly. Its `/F` is Courier instead
    // of Times, its `/G` makes fills invisible, and it lacks the pattern, the color space and the
    // form. Its content draws nothing but ends in blue, three times as large, shifted by 50 and
    // with an open `q`.
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 100 100]>>",
         "<</Type/Page/Parent 2 0 R/Contents 5 0 R/Resources 7 0 R>>",
         "<</Type/Page/Parent 2 0 R/Contents 6 0 R/Resources<</Font<</F 9 0 R>>/ExtGState<</G<</ca 0>>>>>>>>",
         PdfStreamText(content), PdfStreamText("0 0 1 rg 3 0 0 3 50 50 cm q"),
         "<</Font<</F 8 0 R>>/ExtGState<</G<</ca .5>>>>/Pattern<</P 10 0 R>>/ColorSpace<</C[/Indexed/DeviceRGB "
         "1<FF000000FF00>]>>"
         "/XObject<</X 11 0 R>>>>",
         "<</Type/Font/Subtype/Type1/BaseFont/Times-Roman>>", "<</Type/Font/Subtype/Type1/BaseFont/Courier>>",
         "<</PatternType 2/Shading<</ShadingType 2/ColorSpace/DeviceRGB/Coords[10 0 60 0]"
         "/Function<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[0 0 1]>>/Extend[true true]>>>>",
         PdfStreamText("1 0 0 rg 0 0 1 1 re f", "/Subtype/Form/BBox[0 0 1 1]/Resources<<>>")});
}

// The object at a point of page 1; -1 when there is none.
int32_t ObjectAt(Handle document, Handle context, Point point) {
    // Stays -1 when the page cannot be loaded. The page is loaded anew on each call, since object
    // numbers from before a change may no longer fit.
    int32_t object = -1;
    PsrCommandList objects{};
    const bool isLoaded = pdfPSRLoadPage(document, context, 0, nullptr, 1, kPsrLoadMeasureText, 0, &objects) &&
                          pdfPSRObjectAt(context, &point, 2, PsrObjectKind::Any, &object);
    return isLoaded ? object : -1;
}

TEST(MovedObjects, LookOnTheOtherPageAsTheyDid) {
    // What lies around the object in the content must not come along, and must not be missed.
    const char* const kContents[] = {
        "BT /F 20 Tf 1 0 0 rg 5 TL 20 45 Td (A) Tj ET",
        "0 1 0 rg BT /F 20 Tf 20 TL 1 0 0 1 20 60 Tm 2 1 (AB) \" ET",
        "q 2 0 0 2 0 0 cm q 1 0 0 rg 0 0 1 1 re W* n Q /G gs .5 w 10 15 20 10 re B Q",
        "10 40 35 20 re W n /Pattern cs /P scn 10 30 50 30 re f",
        "q 40 0 0 30 20 30 cm /X Do Q",
        "q 40 0 0 30 20 30 cm BI /W 2 /H 1 /BPC 8 /CS /C /F /AHx ID 0100> EI Q",
    };
    // Every content covers the point (28, 48) used below. In the second, the `"` operator first
    // goes down one line, so the text stands at 60 - 20 = 40. In the third, the rectangle is
    // doubled and reaches from (20, 30) to (60, 50).
    for (const std::string content : kContents) {
        const OpenedPdf file(TwoPages(content));
        const std::string before = PictureOf(file.document, 1), empty = PictureOf(file.document, 2);
        Handle context = pdfCreatePSRContext(file.document, 0, 0);
        const int32_t object = ObjectAt(file.document, context, {28, 48});
        // The default matrix moves nothing, so the object has to appear on page 2 exactly where it
        // was on page 1.
        const Matrix way;
        // Both pages are changed by the move, so both need a snapshot, taken before it.
        const int32_t kept[] = {pdfSnapshotPageContent(file.document, 1), pdfSnapshotPageContent(file.document, 2)};
        ASSERT_TRUE(pdfPSRMoveObjectToPage(file.document, context, object, 2, &way)) << content;
        // The object was all that page 1 showed, so page 1 must now look like the blank page 2.
        // This also catches leftovers of the content around it.
        EXPECT_EQ(PictureOf(file.document, 1), empty) << content;
        EXPECT_EQ(PictureOf(file.document, 2), before) << content;
        for (const int32_t snapshot : kept) pdfRestorePageContent(file.document, snapshot);
        EXPECT_EQ(PictureOf(file.document, 1), before) << content;
        EXPECT_EQ(PictureOf(file.document, 2), empty) << content;
        pdfDeletePSRContext(&context);
    }
}

// By 20 to the right and 30 up. What shapes an object goes with it, and shapes what else is in it as it did.
TEST(MovedObjects, TakeTheirLookAlongOnTheirPage) {
    // Builds a page with a shading, a soft mask and two patterns. `/Moved` is `/P` with a matrix
    // that shifts it by (20, 30). The expected contents need it because a pattern is placed
    // relative to the page, and a `cm` in the content would not carry it along.
    const auto page = [](const std::string& content) {
        const std::string shading =
            "<</ShadingType 2/ColorSpace/DeviceRGB/Coords[10 0 40 0]"
            "/Function<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[0 0 1]>>>>";
        return SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 100 100]>>",
                         "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F<</Type/Font/Subtype/Type1"
                         "/BaseFont/Times-Roman>>>>/Shading<</S " +
                             shading + ">>/Pattern<</P<</PatternType 2/Shading " + shading +
                             ">>/Moved<</PatternType 2/Matrix[1 0 0 1 20 30]/Shading " + shading +
                             ">>>>/ExtGState<</M<</SMask<</S/Luminosity/G 5 0 R>>>>>>>>>>",
                         PdfStreamText(content),
                         PdfStreamText("1 g 10 10 15 20 re f",
                                       "/Subtype/Form/BBox[0 0 100 100]/Group<</S/Transparency/CS/DeviceGray>>")});
    };
    // Clips to a round shape from 10 to 40 across and from 5 to 35 up. The curves reach only y =
    // 35, though their control points lie at 40.
    const std::string circle = " 10 20 m 10 40 40 40 40 20 c 40 0 10 0 10 20 c W n ";
    // Three nested shapes, each filling the hole that the one before left by `f*`. The point (16,
    // 16) hits the middle one, and all three have to move as one object.
    const std::string rings =
        "1 0 0 rg 5 5 50 30 re 15 15 20 10 re f* 0 0 1 rg 15 15 20 10 re 18 18 9 5 re f* 0 g 18 18 9 5 re f";
    // `before` is the content in which the object is moved, and `due` is content written by hand
    // that must give the same picture.
    const struct {
        std::string before, due;
    } cases[] = {
        // A gradient that is drawn as rings
        {"0 1 0 rg 2 2 60 40 re f " + rings + " 1 0 1 rg 60 5 9 9 re f",
         "0 1 0 rg 2 2 60 40 re f q 1 0 0 1 20 30 cm " + rings + " Q 1 0 1 rg 60 5 9 9 re f"},
        {"q 10 10 30 20 re W n " + rings + " Q", "q 1 0 0 1 20 30 cm 10 10 30 20 re W n " + rings + " Q"},
        // There for the object alone
        {"q" + circle + "1 0 0 rg 10 10 30 20 re f Q", "q 1 0 0 1 20 30 cm" + circle + "1 0 0 rg 10 10 30 20 re f Q"},
        {"q 10 10 20 20 re W n /S sh Q", "q 1 0 0 1 20 30 cm 10 10 20 20 re W n /S sh Q"},
        {"q /M gs 1 0 0 rg 10 10 30 20 re f Q", "q 1 0 0 1 20 30 cm /M gs 1 0 0 rg 10 10 30 20 re f Q"},
        {"/Pattern cs /P scn 10 10 30 20 re f", "/Pattern cs /Moved scn 30 40 30 20 re f"},
        {"/Pattern cs /P scn BT /F 30 Tf 10 10 Td (AB) Tj ET",
         "/Pattern cs /Moved scn BT /F 30 Tf 30 40 Td (AB) Tj ET"},
        // What else is in it stays as it was, and below or above it
        {"q" + circle + "0 1 0 rg 5 5 9 9 re f 1 0 0 rg 10 10 30 20 re f 0 0 1 rg 30 5 9 30 re f Q",
         "q" + circle + "0 1 0 rg 5 5 9 9 re f Q q 1 0 0 1 20 30 cm" + circle + "1 0 0 rg 10 10 30 20 re f Q q" +
             circle + "0 0 1 rg 30 5 9 30 re f Q"},
        {circle + "1 0 0 rg 10 10 30 20 re f 0 0 1 rg 30 5 9 30 re f",
         "q 1 0 0 1 20 30 cm" + circle + "1 0 0 rg 10 10 30 20 re f Q" + circle + "0 0 1 rg 30 5 9 30 re f"},
        // And a `Q` too many still does nothing
        {"Q" + circle + "1 0 0 rg 10 10 30 20 re f Q 0 0 1 rg 30 5 9 30 re f",
         "q 1 0 0 1 20 30 cm" + circle + "1 0 0 rg 10 10 30 20 re f Q" + circle + "0 0 1 rg 30 5 9 30 re f"},
        {"/Pattern cs /P scn 10 10 20 20 re f 32 10 9 20 re f",
         "/Pattern cs /Moved scn 30 40 20 20 re f /P scn 32 10 9 20 re f"},
        {"q 10 10 60 12 re W n BT /F 20 Tf 12 12 Td (A) Tj 30 0 Td (B) Tj ET Q",
         "q 30 40 60 12 re W n BT /F 20 Tf 32 42 Td (A) Tj ET Q q 10 10 60 12 re W n BT /F 20 Tf 42 12 Td (B) Tj ET Q"},
        {"q 0 0 50 50 re W n 1 0 0 rg 10 10 30 20 re f 0 0 1 rg 45 45 30 20 re f Q",
         "1 0 0 rg 30 40 30 20 re f q 0 0 50 50 re W n 0 0 1 rg 45 45 30 20 re f Q"},
    };
    const Matrix way = Matrix::Translate(20, 30);
    for (const auto& [before, due] : cases) {
        const OpenedPdf file(page(before)), other(page(due));
        Handle context = pdfCreatePSRContext(file.document, 0, 0);
        // The expected picture comes from the same renderer and the same resources, so a
        // difference can only come from the content.
        const std::string wanted = PictureOf(other.document, 1);
        // In each case the point (16, 16) lies on the object to be moved, with nothing drawn over
        // it.
        ASSERT_TRUE(pdfPSRMoveObjectToPage(file.document, context, ObjectAt(file.document, context, {16, 16}), 1, &way))
            << before;
        EXPECT_EQ(PictureOf(file.document, 1), wanted) << before;
        // And once more, back to where it was
        const Matrix back = way.Inverted();
        // (36, 46) is the first point moved along by (20, 30). Going back shows that an object
        // whose clip or state was split off can still be found and moved as a whole.
        ASSERT_TRUE(
            pdfPSRMoveObjectToPage(file.document, context, ObjectAt(file.document, context, {36, 46}), 1, &back));
        EXPECT_EQ(PictureOf(file.document, 1), PictureOf(OpenedPdf(page(before)).document, 1)) << before;
        pdfDeletePSRContext(&context);
    }
}

TEST(MovedObjects, StayInTheirElementOfTheStructure) {
    // Both pages use the marked content number 0, each for an element of its own. The text `(one)`
    // moves to page 2, where its old number would make it part of the second element.
    const std::string file =
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/StructTreeRoot 7 0 R/MarkInfo<</Marked true>>>>",
                  "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 100 100]/Resources<</Font<</F 10 0 R>>>>>>",
                  "<</Type/Page/Parent 2 0 R/Contents 5 0 R/StructParents 0>>",
                  "<</Type/Page/Parent 2 0 R/Contents 6 0 R/StructParents 1>>",
                  PdfStreamText("/P<</MCID 0>>BDC BT /F 20 Tf 20 45 Td (one) Tj ET EMC"),
                  PdfStreamText("/P<</MCID 0>>BDC BT /F 20 Tf 20 5 Td (two) Tj ET EMC"),
                  "<</Type/StructTreeRoot/K[8 0 R 9 0 R]/ParentTree<</Nums[0[8 0 R]1[9 0 R]]>>>>",
                  "<</S/P/P 7 0 R/Pg 3 0 R/K 0/Alt(first)>>", "<</S/P/P 7 0 R/Pg 4 0 R/K 0/Alt(second)>>",
                  "<</Type/Font/Subtype/Type1/BaseFont/Times-Roman>>"});
    const OpenedPdf pdf(file);
    Handle context = pdfCreatePSRContext(pdf.document, 0, 0);
    const Matrix way;
    const int32_t kept[] = {pdfSnapshotPageContent(pdf.document, 1), pdfSnapshotPageContent(pdf.document, 2)};
    ASSERT_TRUE(pdfPSRMoveObjectToPage(pdf.document, context, ObjectAt(pdf.document, context, {28, 48}), 2, &way));
    pdfDeletePSRContext(&context);
    const auto save = [&] {
        // The structure is brought in from the opened file before each save, after the content has
        // been moved or restored, so it has to be fitted to the content as it is then.
        pdfImportCatalog(pdf.document);
        uint64_t length = 0;
        const void* bytes = pdfSaveCopyToMemory(pdf.document, &length);
        return std::string(static_cast<const char*>(bytes), length);
    };
    SavedFile moved(save());
    // The element still has page 1 as its `/Pg`, so the moved text needs an entry that names page
    // 2 itself. Number 0 is taken there, so it gets 1.
    EXPECT_TRUE(moved.IsSame("StructTreeRoot/K/0/K/1/Pg", "page 2"));
    EXPECT_EQ(moved.Text("StructTreeRoot/K/0/K/1/MCID"), "1");
    EXPECT_EQ(moved.Text("StructTreeRoot/K/0/Alt"), "(first)");
    // Index 3 is the array for key 1, which is page 2, and the place in that array is the marked
    // content number. Place 1 has to lead back to the first element, or the text could not be
    // traced to it.
    EXPECT_TRUE(moved.IsSame("StructTreeRoot/ParentTree/Nums/3/1", "StructTreeRoot/K/0"));
    EXPECT_NE(moved.Data("page 2/Contents").find("/MCID 1>>"), std::string::npos);
    for (const int32_t snapshot : kept) pdfRestorePageContent(pdf.document, snapshot);
    SavedFile putBack(save());
    // Restoring the content must also undo the change to the structure: the element has its single
    // number again, and the extra place in the number tree is gone.
    EXPECT_EQ(putBack.Text("StructTreeRoot/K/0/K"), "0");
    EXPECT_EQ(putBack.Text("StructTreeRoot/ParentTree/Nums/3/1"), "");
}

}  // namespace
}  // namespace tavro
