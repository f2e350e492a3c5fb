/*
 * Deletes, restores, extracts and rewinds pages, and checks that a saved file holds nothing of a
 * page that is not in it. The sample file marks whatever belongs to its second page with the word
 * "secret", so one search through an uncompressed copy finds leftovers of any kind: fields,
 * bookmarks, labels, notes or resources. The pages share one resource dictionary, which therefore
 * has to be trimmed on saving. A page handle must be fetched before the page is deleted, because
 * restoring needs it.
 */
#include "complete_pdf.h"
#include "engine/api/annotations.h"
#include "engine/api/contents.h"
#include "engine/api/drawing.h"
#include "engine/api/fields.h"
#include "engine/api/outline.h"
#include "engine/api/templates.h"
#include "engine/document/document.h"
#include "engine/document/records/output_records.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// Both pages and a form share their resources. All that says "secret" belongs to the second page.
const std::string kFile = SmallPdf(
    {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[11 0 R]/XFA[(secret data)]>>/Outlines 13 0 R/Dests<</there[4 0 "
     "R/Fit]>>"
     "/PageLabels<</Nums[0<</S/r>>1<</P(secret label)>>]>>>>",
     "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/Resources 5 0 R/MediaBox[0 0 99 99]>>",
     "<</Type/Page/Parent 2 0 R/Contents 6 0 R/Annots[<</Subtype/Link/Rect[0 0 9 9]/Dest[4 0 R/Fit]>>"
     "<</Subtype/Link/Rect[0 0 9 9]/A<</S/ResetForm/Fields[11 0 R]>>>>]>>",
     "<</Type/Page/Parent 2 0 R/Contents 7 0 R/Annots[12 0 R<</Subtype/Text/Rect[0 0 9 9]/Contents(secret note)>>]>>",
     "<</XObject<</A#20B 8 0 R/Hidden 9 0 R/Inner 10 0 R/Plain 16 0 R>>>>", PdfStreamText("/A#20B Do/Plain Do"),
     PdfStreamText("/Hidden Do %secret content"), PdfStreamText("0 g", "/Subtype/Form/Resources 5 0 R"),
     PdfStreamText("%secret form", "/Subtype/Form"), PdfStreamText("%inner", "/Subtype/Form"),
     "<</FT/Tx/T(name)/V(secret value)/Kids[12 0 R]>>", "<</Subtype/Widget/Parent 11 0 R/Rect[0 0 9 9]>>",
     "<</First 14 0 R>>", "<</Title(two)/Dest/there/First 15 0 R>>", "<</Title(one)/Dest[3 0 R/Fit]>>",
     PdfStreamText("/Inner Do", "/Subtype/Form")});

// Uncompressed, and without the identifier, which is new each time.
std::string Plain(Handle document, const TSaveOptions& options = {}) {
    // Without compression the tests can search the bytes for plain text.
    DocFromHandle(document)->output->compression = 0;
    uint64_t length = 0;
    const auto* bytes = static_cast<const char*>(pdfSaveCopyToMemory(document, &length, &options));
    std::string file(bytes, length);
    // The identifier is two strings of 34 characters and a space between them, 69 in all. It is
    // blanked with as many spaces, so the byte offsets in the file stay right and it can still be
    // read.
    return file.replace(file.rfind("/ID [") + 5, 69, 69, ' ');
}

// Deletes the second page before the catalog is imported, so labels, form and destinations arrive
// when their page is already gone. Restoring must bring them back all the same.
TEST(PageUndo, ADeletedPageLeavesNothingInTheFileAndComesBackWhole) {
    const std::string untouched = Plain(CompletePdf(kFile).document);
    // The file is opened without importing everything, unlike the CompletePdf above, which leaves
    // the order of the imports to the test.
    OpenedPdf opened(kFile);
    const Handle document = opened.document, page = GetPageHandle(document, 2);
    pdfImportBookmarks(document);
    ASSERT_EQ(pdfDeletePage(document, 2), 1);
    pdfImportCatalog(document);
    CloseImportFile(document);
    EXPECT_EQ(pdfFieldCount(document), 0);
    // The bookmark itself remains but leads to no page.
    EXPECT_EQ(pdfBookmarkPage(document, 1), 0);
    const std::string without = Plain(document);
    EXPECT_EQ(without.find("secret"), std::string::npos);
    SavedFile file(without);
    EXPECT_EQ(file.Data("page 1/Resources/XObject/A B"), "0 g");
    // Page 1 never draws Inner itself: it draws Plain, which has no resources of its own and finds
    // Inner in the page's. Trimming by the page's own operators alone would break that picture.
    EXPECT_EQ(file.Data("page 1/Resources/XObject/Inner"), "%inner");
    ExpectEntries(file, {{"page 1/Annots/0/Dest", ""}, {"Dests", ""}});

    ASSERT_EQ(pdfRestorePage(document, page), 2);
    // The page is already back, so a second attempt does nothing and gives 0.
    EXPECT_EQ(pdfRestorePage(document, page), 0);
    EXPECT_EQ(pdfFieldCount(document), 1);
    EXPECT_EQ(pdfBookmarkPage(document, 1), 2);
    SavedFile back(Plain(document));
    EXPECT_TRUE(back.IsSame("page 1/Annots/0/Dest/0", "page 2"));
    EXPECT_TRUE(back.IsSame("Dests/there/0", "page 2"));
    EXPECT_TRUE(back.IsSame("AcroForm/Fields/0/Kids/0", "page 2/Annots/0"));
    EXPECT_EQ(back.Text("PageLabels"), SavedFile(untouched).Text("PageLabels"));
    EXPECT_EQ(Plain(document).size(), untouched.size());
}

// Some programs let a widget name its field, which does not list it.
TEST(PageUndo, AFieldThatDoesNotListItsWidgetsGoesWithThem) {
    std::string file = kFile;
    // Overwrites the 13 characters of the entry with spaces, so that the objects behind it keep
    // their offsets.
    file.replace(file.find("/Kids[12 0 R]"), 13, 13, ' ');
    const CompletePdf opened(file);
    const Handle page = GetPageHandle(opened.document, 2);
    ASSERT_EQ(pdfDeletePage(opened.document, 2), 1);
    EXPECT_EQ(Plain(opened.document).find("secret value"), std::string::npos);
    ASSERT_EQ(pdfRestorePage(opened.document, page), 2);
    SavedFile back(Plain(opened.document));
    // The restored field now lists its widget, although the original file had only the link from
    // widget to parent.
    ExpectEntries(back, {{"AcroForm/Fields/0/V", "(secret value)"}, {"AcroForm/Fields/0/Kids/0/Subtype", "/Widget"}});
}

// Neither the typed value nor the note is in the opened file, so they can come back only from what
// the document keeps for the deleted page. The copies must match byte for byte, which works
// because Plain blanks the identifier.
TEST(PageUndo, UnsavedCommentsAndValuesGoAndComeWithTheirPage) {
    const CompletePdf opened(kFile);
    const Handle document = opened.document, page = GetPageHandle(document, 2);
    ASSERT_EQ(pdfSetFieldValue(document, pdfFindField(document, u"name"), u"secret typing"), -1);
    EditPage(document, 2);
    ASSERT_GT(pdfTextAnnot(document, 9, 9, 20, 20, "me", "secret remark", 0, 0), 0);
    pdfCloseOpenPage(document);
    const std::string before = Plain(document);
    EXPECT_NE(before.find("secret typing"), std::string::npos);
    EXPECT_NE(before.find("secret remark"), std::string::npos);

    pdfDeletePage(document, 2);
    EXPECT_EQ(Plain(document).find("secret"), std::string::npos);
    pdfRestorePage(document, page);
    EXPECT_EQ(Plain(document), before);
}

TEST(PageUndo, ChosenPagesGoWithoutAnythingOfTheOthers) {
    const CompletePdf opened(kFile);
    // The second list turns the pages round and names page 2 twice.
    const int32_t first = 1, turned[] = {2, 1, 2};
    const std::string excerpt = Plain(opened.document, {&first, 1});
    EXPECT_EQ(excerpt.find("secret"), std::string::npos);
    SavedFile file(excerpt);
    // The hexadecimal title is "one" in UTF-16 with its byte order mark. That bookmark stood below
    // "two", which led to the omitted page, so it has moved up to the top level.
    ExpectEntries(file, {{"Outlines/Count", "1"}, {"Outlines/First/Title", "<FEFF006F006E0065>"}});

    SavedFile both(Plain(opened.document, {turned, 3}));
    // The repeated page is written once, giving two pages. Old page 2 is now the first, and the
    // link from old page 1 follows it there.
    ExpectEntries(both, {{"Pages/Count", "2"}, {"AcroForm/Fields/0/V", "(secret value)"}});
    EXPECT_TRUE(both.IsSame("page 2/Annots/0/Dest/0", "page 1"));
}

// A name in the old dictionary and one in the name tree are two, also when they read the same.
TEST(PageUndo, NamesOfBothListsAndThePagesToPrintFollowTheirPages) {
    const std::string page = "<</Type/Page/Parent 2 0 R>>";
    const CompletePdf opened(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/Dests<</both[3 0 R/Fit]>>/Names<</Dests<</Names[(both)[6 0 R/Fit]]>>>>"
                  "/ViewerPreferences<</PrintPageRange[1 3]>>>>",
                  "<</Type/Pages/Count 4/Kids[3 0 R 4 0 R 5 0 R 6 0 R]>>", page, page, page, page}));
    SavedFile whole(Plain(opened.document));
    EXPECT_TRUE(whole.IsSame("Dests/both/0", "page 1") && whole.IsSame("Names/Dests/Names/1/0", "page 4"));
    ExpectEntries(whole, {{"ViewerPreferences/PrintPageRange", "[1 3]"}});
    // The pages A B C D become A B D C and then B D C. The range covered A to C, so B and C are
    // still to be printed, now as pages 1 and 3: one range turns into two.
    pdfMovePage(opened.document, 3, 4);
    pdfDeletePage(opened.document, 1);
    SavedFile rest(Plain(opened.document));
    EXPECT_TRUE(rest.IsSame("Names/Dests/Names/1/0", "page 2"));
    // The old dictionary's only name led to the deleted page, so the dictionary goes as well,
    // while the equal name in the tree still leads to D on page 2.
    ExpectEntries(rest, {{"Dests", ""}, {"ViewerPreferences/PrintPageRange", "[1 1 3 3]"}});
}

// Takes one snapshot before and one after a watermark is placed, and returns to each of them. A
// snapshot belongs to its page, not to a page number, and can be restored until it is deleted.
TEST(PageUndo, ASnapshotGivesAPageItsContentBack) {
    const CompletePdf opened(kFile);
    const Handle document = opened.document;
    const std::string before = Plain(document);
    const int32_t untouched = pdfSnapshotPageContent(document, 1);
    const int32_t mark = pdfBeginTemplate(document, 9, 9);
    pdfRectangle(document, 1, 1, 7, 7, 0);
    pdfEndTemplate(document);
    pdfMarkWatermarkTemplate(document, mark);
    EditPage(document, 1);
    pdfPlaceTemplate(document, mark, 0, 0, 0, 0);
    pdfCloseOpenPage(document);
    const std::string marked = Plain(document);
    const int32_t withMark = pdfSnapshotPageContent(document, 1);

    // Another snapshot of unchanged content takes no extra room, and deleting it must not release
    // what the first one still needs.
    const uint64_t bytes = pdfSnapshotBytes(document);
    EXPECT_GT(bytes, 0u);
    pdfDeleteSnapshot(document, pdfSnapshotPageContent(document, 1));
    const int32_t same = pdfSnapshotPageContent(document, 1);
    EXPECT_EQ(pdfSnapshotBytes(document), bytes);
    pdfDeleteSnapshot(document, same);

    ASSERT_EQ(pdfRemoveWatermark(document, -1, 0), 1);
    // The page is restored while it stands at 2, then moved back so that the copy can be compared
    // with the earlier one.
    pdfMovePage(document, 1, 2);
    ASSERT_EQ(pdfRestorePageContent(document, withMark), -1);
    pdfMovePage(document, 2, 1);
    EXPECT_EQ(Plain(document), marked);
    // The restored watermark is still known as one; otherwise it could not be removed a second
    // time.
    EXPECT_EQ(pdfRemoveWatermark(document, -1, 0), 1);

    ASSERT_EQ(pdfRestorePageContent(document, untouched), -1);
    SavedFile file(Plain(document));
    // The content is back as it was stored at first, and the template's entry in the resources has
    // gone too.
    EXPECT_EQ(file.StoredData("page 1/Contents"), "/A#20B Do/Plain Do");
    EXPECT_EQ(file.Text("page 1/Resources/XObject/Tpl1"), "");
    EXPECT_EQ(Plain(document).size(), before.size());
    EXPECT_EQ(pdfDeleteSnapshot(document, untouched), -1);
    // Deleting succeeds with -1, and from then on the handle restores nothing.
    EXPECT_EQ(pdfRestorePageContent(document, untouched), 0);
}

}  // namespace
}  // namespace tavro
