/*
 * Saves documents that were opened or drawn on and checks that edits arrive while untouched
 * content survives. The tests go through the public calls, then write the document and walk the
 * saved objects by path. Between them they cover annotations and the links among them, template
 * names on an existing page, text in an embedded font, and the sharing of equal streams. In the
 * drawing calls checked here, -1 is the success value.
 */
#include "engine/api/annotations.h"
#include "engine/api/drawing.h"
#include "engine/api/fonts.h"
#include "engine/api/templates.h"
#include "engine/document/document.h"
#include "engine/document/pages/pages.h"
#include "engine/import/opened_source.h"
#include "opened_pdf.h"
#include "saved_file.h"
#include "small_pdf.h"

namespace tavro {
namespace {

TEST(Save, WritesWhatChangedInAnAnnotation) {
    OpenedPdf opened(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                               "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R 6 0 R]>>",
                               "<</Type/Annot/Subtype/Square/Rect[1 2 3 4]/BS<</W 3/S/D>>/C[0 0 1]/Popup 5 0 R>>",
                               "<</Type/Annot/Subtype/Popup/Rect[1 2 3 4]/Parent 4 0 R>>",
                               "<</Type/Annot/Subtype/Text/Rect[1 2 3 4]/IRT 4 0 R/Own(kept)>>"}));
    // Handles count from 1 in the order of the page's Annots array.
    enum { kSquare = 1, kPopup, kReply };
    // The color keeps red in its lowest byte: 0x0000FF has to be saved as [1 0 0].
    pdfSetAnnotColor(opened.document, kSquare, kAnnotBorderColor, 0, 0x0000FF);
    pdfSetAnnotBorderStyle(opened.document, kSquare, kBorderSolid);
    pdfSetAnnotBorderWidth(opened.document, kSquare, 5);
    pdfSetAnnotString(opened.document, kSquare, kAnnotContents, "new");
    // The reply has no popup in the file, so opening it creates one, saved as the fourth
    // annotation. Its rectangle starts at the lower right corner of the note, (3, 2), and measures
    // 180 by 100, which gives [3 2 183 102].
    pdfSetAnnotOpen(opened.document, kReply, -1);
    {
        SavedFile file(SavedFile::Save(opened.document));
        EXPECT_EQ(file.Text("page 1/Annots/0/C"), "[1 0 0]");
        EXPECT_EQ(file.Text("page 1/Annots/0/BS"), "<< /W 5 /S /S >>");
        EXPECT_EQ(file.Text("page 1/Annots/0/Contents"), "(new)");
        EXPECT_TRUE(file.IsSame("page 1/Annots/0/Popup", "page 1/Annots/1"));
        EXPECT_TRUE(file.IsSame("page 1/Annots/2/IRT", "page 1/Annots/0"));
        EXPECT_EQ(file.Text("page 1/Annots/2/Own"), "(kept)");
        EXPECT_TRUE(file.IsSame("page 1/Annots/2/Popup", "page 1/Annots/3"));
        EXPECT_EQ(file.Text("page 1/Annots/3/Rect"), "[3 2 183 102]");
    }
    // Deleting the popup must also remove the square's reference to it, or the saved file would
    // point to a missing object.
    pdfDeleteAnnot(opened.document, kPopup);
    EXPECT_EQ(SavedFile(SavedFile::Save(opened.document)).Text("page 1/Annots/0/Popup"), "");
    // The reply and its popup depend on the square and go with it, so nothing remains and the
    // whole Annots entry is dropped.
    pdfDeleteAnnot(opened.document, kSquare);
    EXPECT_EQ(SavedFile(SavedFile::Save(opened.document)).Text("page 1/Annots"), "");
}

TEST(Save, KeepsWhatWasDrawnOnAPage) {
    OpenedPdf opened(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources 6 0 R/Group<</S/Own>>>>",
                  PdfStreamText("/Tpl1 Do"), PdfStreamText("old", "/Subtype/Form"), "<</XObject<</Tpl1 5 0 R>>>>"}));
    const Handle document = opened.document;
    // The page already uses the name Tpl1 for a form of its own. The new template must get another
    // name, otherwise the old content would draw the wrong form; hence two XObjects below, with
    // Tpl1 still holding "old".
    const int32_t form = pdfBeginTemplate(document, 50, 50);
    ASSERT_GT(form, 0);
    ASSERT_EQ(pdfEndTemplate(document), -1);
    ASSERT_EQ(EditPage(document, 1), -1);
    ASSERT_EQ(pdfPlaceTemplate(document, form, 0, 0, 0, 0), -1);
    pdfCloseOpenPage(document);

    SavedFile file(SavedFile::Save(document));
    EXPECT_NE(file.Data("page 1/Contents").find("/Tpl1 Do"), std::string::npos);
    EXPECT_EQ(file.Data("page 1/Resources/XObject/Tpl1"), "old");
    EXPECT_EQ(AsDict(file.At("page 1/Resources/XObject"))->Count(), 2u);
    EXPECT_EQ(file.Text("page 1/Group/S"), "/Own");
}

TEST(Save, DrawnTextCanBeFoundInTheFile) {
    const Handle document = pdfNewPDF();
    pdfCreateNewPDF(document, nullptr);
    ASSERT_EQ(pdfAppendPage(document), -1);
    ASSERT_GT(SetFont(document, u"Carlito", 0, 12, 1), 0);
    ASSERT_EQ(pdfWriteText(document, 50, 50, u"\u0416"), -1);
    pdfCloseOpenPage(document);
    const std::string bytes = SavedFile::Save(document);
    EXPECT_LT(bytes.size(), 40000u);  // not the whole font
    SavedFile file(bytes);
    // The writer picks the resource name of the font, so the test takes the first key instead of
    // assuming one.
    const IPtr<IPdfDict> fonts = AsDict(file.At("page 1/Resources/Font"));
    ASSERT_TRUE(fonts);
    // Searching and copying text rely on the ToUnicode map, which must lead from the glyph back to
    // U+0416.
    EXPECT_NE(file.Data("page 1/Resources/Font/" + fonts->KeyAt(0) + "/ToUnicode").find("<0416>"), std::string::npos);
    // The handle came straight from pdfNewPDF with no wrapper object around it, so the test
    // deletes the document itself.
    pdfDeleteDocument(document);
}

// The same file inserted twice costs its pages once more, not its pictures.
TEST(Save, WritesEqualStreamsOnce) {
    const std::string picture(5000, 'p');
    // A, B and C have the same 5000 bytes but different dictionaries: B uses A as its soft mask
    // and C has a width. They may not be merged with one another, only with their counterparts
    // from the second copy.
    const std::string source =
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/Resources<</XObject<</A 4 0 R/B 5 0 R/C 6 0 R>>>>/Contents 7 0 R>>",
                  PdfStreamText(picture), PdfStreamText(picture, "/SMask 4 0 R"), PdfStreamText(picture, "/Width 2"),
                  PdfStreamText("/A Do/B Do/C Do")});
    OpenedPdf opened(source);
    ASSERT_EQ(OpenImportBuffer(opened.document, source.data(), static_cast<uint32_t>(source.size())), 0);
    ASSERT_EQ(pdfImportPage(opened.document, 1), 2);
    pdfCloseOpenPage(opened.document);
    const std::string bytes = SavedFile::Save(opened.document);
    // Three pictures take 15000 bytes and six would take 30000, so the limit of 20000 tells
    // whether the second page shares them.
    EXPECT_LT(bytes.size(), 4 * picture.size());
    SavedFile file(bytes);
    for (const char* name : {"A", "B", "C"}) {
        const std::string path = std::string("/Resources/XObject/") + name;
        EXPECT_TRUE(file.IsSame("page 1" + path, "page 2" + path)) << name;
    }
    EXPECT_TRUE(file.IsSame("page 1/Resources/XObject/B/SMask", "page 1/Resources/XObject/A"));
    EXPECT_EQ(file.Text("page 1/Resources/XObject/C/Width"), "2");
}

}  // namespace
}  // namespace tavro
