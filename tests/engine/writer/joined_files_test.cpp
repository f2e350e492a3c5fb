/*
 * Joins files whose names, layers, fonts and fields collide, and checks that each reference in the
 * saved result still reaches what it meant in its own file. Chapter builds the files, which differ
 * just in a font and a label, and OpenSource makes one the source of an import. Pages come in as
 * real pages of an opened file or as templates in a new document. Most checks compare objects by
 * path with IsSame, because equal text would not prove that a link leads to the right page.
 */
#include "complete_pdf.h"
#include "engine/api/contents.h"
#include "engine/api/fields.h"
#include "engine/api/templates.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// Two files of this kind use the same names for different things.
std::string Chapter(const std::string& font) {
    // Objects count from 1 in this order: pages 3 and 4, the annotations 5 to 8, the layer 9, the
    // action 10 and the content 11. The action names itself as its Next, so copying has to cope
    // with a loop. Text note 7 and its popup 8 refer to each other. The MediaBox does not start at
    // 0, which shows whether positions are shifted correctly.
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/Names<</Dests<</Names[(end)[4 0 R/Fit]]>>>>/StructTreeRoot<</K[]>>"
         "/PageLabels<</Nums[0<</S/r>>]>>/OCProperties<</OCGs[9 0 R]/D<</Order[[(" +
             font +
             ")9 0 R]]/RBGroups[[9 0 R]]>>>>"
             "/AcroForm<</Fields[6 0 R]/DA(/F 9 Tf)/Q 2/DR<</Font<</F<</BaseFont/" +
             font + ">>>>>>>>>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[10 20 110 220]>>",
         "<</Type/Page/Parent 2 0 R/Rotate 90/CropBox[20 30 90 90]/Group<</S/Transparency>>/StructParents 0/Contents "
         "11 0 R"
         "/Annots[5 0 R 6 0 R 7 0 R 8 0 R]>>",
         "<</Type/Page/Parent 2 0 R>>", "<</Subtype/Link/Rect[10 20 30 40]/A 10 0 R/StructParent 1>>",
         "<</Subtype/Widget/Rect[10 20 30 40]/FT/Tx/T(name)/AA<</U 10 0 R>>>>",
         "<</Subtype/Text/Rect[10 20 30 40]/Popup 8 0 R>>", "<</Subtype/Popup/Parent 7 0 R>>",
         "<</Type/OCG/Name(layer)>>", "<</S/GoTo/D(end)/Next 10 0 R>>", PdfStreamText("10 20 9 9 re f")});
}

// A failed assertion leaves just this function, not the test that called it.
void OpenSource(Handle document, const std::string& file) {
    ASSERT_EQ(OpenImportBuffer(document, file.data(), static_cast<uint32_t>(file.size())), 0);
}

TEST(JoinedFiles, InsertedPagesKeepWhatTheirNamesMeant) {
    const OpenedPdf opened(Chapter("Courier"));
    OpenSource(opened.document, Chapter("Symbol"));
    ASSERT_EQ(ImportPDFFile(opened.document), 2);
    CloseImportFile(opened.document);
    // The catalog of the opened file is imported after the pages of the other one, so its names
    // and form have to be merged with what is there already.
    pdfImportCatalog(opened.document);

    SavedFile file(SavedFile::Save(opened.document));
    EXPECT_TRUE(file.IsSame("page 1/Annots/0/A/D/0", "page 2"));
    // Both files call their target "end". The link on page 3 has to reach page 4, while the name
    // itself still leads to page 2.
    EXPECT_TRUE(file.IsSame("page 3/Annots/0/A/D/0", "page 4"));
    EXPECT_TRUE(file.IsSame("page 3/Annots/1/AA/U/Next/D/0", "page 4"));
    EXPECT_TRUE(file.IsSame("Names/Dests/Names/1/0", "page 2"));
    EXPECT_TRUE(file.IsSame("OCProperties/D/RBGroups/1/0", "OCProperties/OCGs/1"));
    // The inserted field gets a new parent, Form2, to keep its name apart. Its font becomes F_1,
    // because F is Courier here, and the defaults of its old form, DA and Q, are written into the
    // field. The field of the first file needs no such entry.
    ExpectEntries(file, {{"page 1/StructParents", "0"},
                         {"page 1/Annots/0/StructParent", "1"},
                         {"page 3/StructParents", ""},  // it would name the elements of page 1
                         {"page 3/Annots/0/StructParent", ""},
                         {"AcroForm/Fields/0/DA", ""},
                         {"AcroForm/Fields/1/T", "(Form2)"},
                         {"AcroForm/Fields/1/Kids/0/T", "(name)"},
                         {"AcroForm/Fields/1/Kids/0/DA", "(/F_1 9 Tf)"},
                         {"AcroForm/Fields/1/Kids/0/Q", "2"},
                         {"AcroForm/DR/Font/F/BaseFont", "/Courier"},
                         {"AcroForm/DR/Font/F_1/BaseFont", "/Symbol"},
                         {"OCProperties/D/Order/0/0", "(Courier)"},
                         {"OCProperties/D/Order/1/0", "(Symbol)"}});
}

TEST(JoinedFiles, APageThatComesTwiceHasAnnotationsOfItsOwn) {
    const CompletePdf opened(Chapter("Courier"));
    // The result is the number of the new page, which follows the two that are there.
    ASSERT_EQ(pdfImportPage(opened.document, 1), 3);
    SavedFile file(SavedFile::Save(opened.document));
    // The note and its popup refer to each other, so both have to be copied and the copies have to
    // point to one another.
    EXPECT_FALSE(file.IsSame("page 1/Annots/2", "page 3/Annots/2"));
    EXPECT_TRUE(file.IsSame("page 3/Annots/2/Popup", "page 3/Annots/3"));
    EXPECT_TRUE(file.IsSame("page 3/Annots/3/Parent", "page 3/Annots/2"));
    EXPECT_EQ(file.Text("page 3/StructParents"), "");
}

// With the flags that a document has from the start, and without having been started.
TEST(JoinedFiles, AWholeFileComesAsTemplatesAndLooksTheSame) {
    const Handle document = pdfNewPDF();
    OpenSource(document, Chapter("Courier"));
    ASSERT_EQ(ImportPDFFile(document), 2);
    EXPECT_EQ(pdfTemplateCount(document), 2);
    EXPECT_EQ(pdfHasOpenPage(document), 0);
    EXPECT_EQ(pdfFieldCount(document), 1);

    SavedFile file(SavedFile::Save(document));
    // The page now draws its old content through a template. The boxes, the rotation and the group
    // have to be set on the page itself to look the same.
    EXPECT_EQ(file.Data("page 1/Resources/XObject/Tpl1"), "10 20 9 9 re f");
    EXPECT_TRUE(file.IsSame("page 1/Annots/0/A/D/0", "page 2"));
    ExpectEntries(file, {{"page 1/MediaBox", "[10 20 110 220]"},
                         {"page 1/CropBox", "[20 30 90 90]"},
                         {"page 1/Rotate", "90"},
                         {"page 1/Group/S", "/Transparency"},
                         {"page 1/Annots/0/Rect", "[10 20 30 40]"},
                         {"PageLabels/Nums/1/S", "/r"},
                         {"StructTreeRoot", ""},
                         {"trailer/Info/Producer", "(RirerIredor)"}});
    pdfDeleteDocument(document);
}

TEST(JoinedFiles, APlacedTemplateTakesItsAnnotationsAlong) {
    const Handle document = pdfNewPDF();
    pdfCreateNewPDF(document, nullptr);
    pdfSetImportFlags(document, 0x9F0000);  // annotations, but no fields
    OpenSource(document, Chapter("Courier"));
    for (int32_t page = 1; page <= 2; ++page) {
        // Here the result is the number of the template, which equals that of the page because
        // both are imported in order.
        ASSERT_EQ(pdfImportPage(document, page), page);
        pdfAppendPage(document);
        // The link on page 1 leads to a page that is placed in the next round, so its target can't
        // be settled yet.
        ASSERT_EQ(pdfPlaceTemplate(document, page, 100, 50, 200, 400), -1);
        pdfCloseOpenPage(document);
    }
    // The link has to follow its page when the order changes, so it may not be stored as a page
    // number.
    pdfMovePage(document, 2, 1);
    SavedFile file(SavedFile::Save(document));
    EXPECT_TRUE(file.IsSame("page 2/Annots/0/A/D/0", "page 1"));
    // The page is 100 by 200 and placed at 200 by 400, so all is doubled. Its corner 10, 20 moves
    // to 100, 50, and the link of 20 by 20 there becomes 40 by 40, which gives 140 and 90. The
    // note comes second because the field between them was left out.
    ExpectEntries(
        file, {{"page 2/Annots/0/Rect", "[100 50 140 90]"}, {"page 2/Annots/1/Subtype", "/Text"}, {"AcroForm", ""}});
    pdfDeleteDocument(document);
}

}  // namespace
}  // namespace tavro
