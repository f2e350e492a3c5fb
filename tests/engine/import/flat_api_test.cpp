/*
 * Calls the flat, handle-based functions as a client would, with PDFs built in memory, and checks
 * return values, filled structures and the last message. Return values follow no single rule:
 * OpenImportFile and OpenImportBuffer give 0 for success and -1 for failure, whereas
 * pdfAppendPage, EditPage, GetPageBox and GetLayerInfo give -1 for success and 0 for refusal.
 * Pages, layers and bookmarks are counted from 1. A test usually opens a file into a Document,
 * imports it and then asks the document or a page handle.
 */
#include <gtest/gtest.h>

#include <string>

#include "engine/api/annotations.h"
#include "engine/api/contents.h"
#include "engine/api/documents.h"
#include "engine/api/imports.h"
#include "engine/api/outline.h"
#include "engine/api/pages.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// Owns one document for the length of a test. The handle is made by its member initializer, which
// runs before the constructor's body, so pdfCreateNewPDF already gets a finished handle.
struct Document {
    Document() { pdfCreateNewPDF(handle, nullptr); }
    ~Document() { pdfDeleteDocument(handle); }
    const Handle handle = pdfNewPDF();
};

TEST(FlatApi, EveryCallSurvivesAWrongHandle) {
    Document document;
    pdfAppendPage(document.handle);
    int local = 0;
    // Three kinds of wrong handle: null, the address of something foreign, and a real handle of
    // the wrong kind. The page has to be appended first so that the third one exists.
    for (const Handle wrong : {Handle{}, Handle{&local}, GetPageHandle(document.handle, 1)}) {
        EXPECT_EQ(pdfDeleteDocument(wrong), 0);
        EXPECT_EQ(pdfPageCount(wrong), 0);
        EXPECT_EQ(pdfPageWidth(wrong), 0);
        EXPECT_EQ(pdfLastMessage(wrong), nullptr);
        EXPECT_EQ(pdfGetAnnotType(wrong, 0), -1);
        EXPECT_EQ(OpenImportFile(wrong, u"x", 0, nullptr), -1);
        EXPECT_EQ(pdfImportPageCount(wrong), 0);
        EXPECT_EQ(pdfProcessPendingPages(wrong, 0), 0);
    }
    // Here a document stands where a page is expected. The two calls after it have the right kind
    // of handle, but no import file is open.
    EXPECT_EQ(pdfPageHandleRotation(document.handle), 0);
    EXPECT_EQ(pdfImportPageCount(document.handle), kNoImportFile);
    EXPECT_EQ(pdfImportIsEncrypted(document.handle), 0);
}

TEST(FlatApi, LinksTellThePlaceThatTheyLeadTo) {
    // Each link starts with this text, whose Rect has its corners in the wrong order. The test
    // expects x1 < x2 all the same.
    const std::string link = "<</Subtype/Link/Rect[9 9 0 0]/Dest[3 0 R";
    const std::string file = SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                                       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[" + link +
                                           "/XYZ 10 20 0]>>" + link + "/FitH 30]>>" + link + "/FitR 1 2 3 40]>>" +
                                           link + "/Fit]>>" + "<</Subtype/Link/Rect[0 0 9 9]>>]>>"});
    Document document;
    pdfSetImportFlags(document.handle, static_cast<int32_t>(0x81BF2430));
    ASSERT_EQ(OpenImportBuffer(document.handle, file.data(), static_cast<uint32_t>(file.size())), 0);
    EXPECT_EQ(pdfImportLinkCount(document.handle, 1), 5);  // before any page came
    pdfImportPage(document.handle, 1);
    TPageLink links[9];
    ASSERT_EQ(pdfGetImportLinks(document.handle, 1, links, 9), 5);
    // The top is the second number of XYZ, the only one of FitH and the last of FitR. Fit has
    // none, and the fifth link has no destination, so its page is 0 too.
    const double tops[] = {20, 30, 40, 0, 0};
    for (int i = 0; i < 5; ++i) {
        EXPECT_EQ(links[i].destinationTop, tops[i]) << i;
        EXPECT_EQ(links[i].destinationPage, i < 4 ? 1 : 0) << i;
        EXPECT_LT(links[i].x1, links[i].x2) << i;
    }
    // The result is the number of links written, limited by the room in the array: 5 with room for
    // 9, but 2 with room for 2.
    EXPECT_EQ(pdfGetImportLinks(document.handle, 1, links, 2), 2);
}

TEST(FlatApi, SaysWhyAFileDoesNotOpen) {
    Document document;
    EXPECT_EQ(OpenImportFile(document.handle, u"/nowhere/\u0416.pdf", 0, nullptr), -1);
    // The path goes in as UTF-16 and comes back in the message as a narrow string.
    EXPECT_STREQ(pdfLastMessage(document.handle), "Import file not found: /nowhere/\u0416.pdf");
    // This path can be opened but yields no bytes, so the message is about the content and not
    // about the file. The directory further down gives a third message.
    EXPECT_EQ(OpenImportFile(document.handle, u"/dev/null", 0, nullptr), -1);
    EXPECT_STREQ(pdfLastMessage(document.handle), "Import file is not a valid PDF: /dev/null");
    TPdfMessage message{};
    // The structure carries its own size, which has to be set before the call.
    message.structSize = sizeof message;
    EXPECT_EQ(pdfGetMessage(document.handle, 0, &message), -1);
    EXPECT_EQ(message.flags, 0x20u);
    EXPECT_EQ(OpenImportFile(document.handle, u"/", 0, nullptr), -1);
    EXPECT_STREQ(pdfLastMessage(document.handle), "Cannot open import file: /");
    EXPECT_EQ(OpenImportBuffer(document.handle, "text", 4), -1);
    EXPECT_EQ(pdfMessageCount(document.handle), 3);
}

TEST(FlatApi, FactsOfAFile) {
    // Each row adds entries to the catalog, asks one question and names the answer. Often the mere
    // presence of an entry decides: Marked counts even when it is false, and Perms, XFA and
    // Collection count when empty. Of SigFlags only the lowest bit matters, so 3 means signed and
    // 2 does not.
    const struct {
        const char* catalog;
        int32_t (*question)(Handle);
        int32_t answer;
    } kCases[] = {{"/MarkInfo<</Marked false>>", pdfImportIsTagged, 1},
                  {"/MarkInfo<<>>", pdfImportIsTagged, 0},
                  {"/AcroForm<</SigFlags 3>>", pdfImportIsSigned, 1},
                  {"/AcroForm<</SigFlags 2>>", pdfImportIsSigned, 0},
                  {"/Perms<<>>", pdfImportIsSigned, 1},
                  {"/AcroForm<</XFA[]>>", pdfImportHasXfa, 1},
                  {"/Collection<<>>", pdfImportIsPortfolio, 1},
                  {"", pdfImportIsPortfolio, 0},
                  {"", pdfImportPdfVersion, 7},
                  {"", pdfImportObjectCount, 3},
                  {"", pdfGetRepairMode, 0}};
    Document document;
    for (const auto& [catalog, question, answer] : kCases) {
        const std::string file = SmallPdf({"<</Type/Catalog/Pages 2 0 R" + std::string(catalog) + ">>",
                                           "<</Type/Pages/Count 0/Kids[]>>", "<</Title(\xE9)/Company(x)>>"},
                                          "/Info 3 0 R");
        // Each round opens its file into the same document without closing the one before.
        ASSERT_EQ(OpenImportBuffer(document.handle, file.data(), static_cast<uint32_t>(file.size())), 0);
        EXPECT_EQ(question(document.handle), answer) << catalog;
    }
    const char16_t* text = nullptr;
    // The file of the last round is still open, and its title is the single byte E9.
    ASSERT_EQ(pdfGetImportInfo(document.handle, 5, &text), 1);
    EXPECT_EQ(text[0], 0xE9);
    EXPECT_EQ(pdfGetImportInfo(document.handle, 6, &text), 0);
    // Where there is no entry the pointer is set to null, so the text of the call before does not
    // linger.
    EXPECT_EQ(text, nullptr);
}

TEST(FlatApi, LayersHaveTheirNamesInUtf8) {
    // Only the page knows the second one.
    const std::string file =
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[4 0 R]>>>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/Resources<</Properties<</M<</Type/OCMD/OCGs[4 0 R 5 0 R]>>>>>>>>",
                  "<</Type/OCG/Name<FEFF00610416>>>", "<</Type/OCG>>"});
    Document document;
    ASSERT_EQ(OpenImportBuffer(document.handle, file.data(), static_cast<uint32_t>(file.size())), 0);
    ImportPDFFile(document.handle);
    // The catalog lists object 4 alone. Object 5 turns up in the membership dictionary among the
    // page's resources, so it is counted once the page is imported.
    EXPECT_EQ(pdfLayerCount(document.handle), 2);
    TLayerInfo layer{};
    ASSERT_EQ(GetLayerInfo(document.handle, 1, &layer), -1);
    EXPECT_STREQ(layer.name, "a\u0416");
    EXPECT_EQ(GetLayerInfo(document.handle, 3, &layer), 0);
}

TEST(FlatApi, DrawingIsRefusedWhileAPageIsOpen) {
    Document document;
    EXPECT_EQ(pdfAppendPage(document.handle), -1);
    // Appending leaves the page open, so a second page is refused until pdfCloseOpenPage has been
    // called. The same holds for EditPage, which works at the end.
    EXPECT_EQ(pdfAppendPage(document.handle), 0);
    EXPECT_EQ(EditPage(document.handle, 1), 0);
    EXPECT_STREQ(pdfLastMessage(document.handle), "EditPage: Open page detected!");
    EXPECT_EQ(pdfCloseOpenPage(document.handle), -1);
    EXPECT_EQ(EditPage(document.handle, 1), -1);
}

TEST(FlatApi, BoxesAndBookmarksOfAnOpenedFile) {
    const std::string file =
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/Outlines<</First 4 0 R>>>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[110 220 10 20]/CropBox[20 30 40 50]/Rotate -90>>",
                  "<</Title(Part)/A<</S/URI/URI(x)>>/C[1 0 0]/F 2/Next 5 0 R/First 5 0 R/Count -1>>",
                  "<</Title<FEFF0416>/Dest[3 0 R/FitR 1 2 3 4]/Next 4 0 R>>"});
    Document document;
    EXPECT_EQ(OpenImportBuffer(document.handle, file.data(), static_cast<uint32_t>(file.size())), 0);
    EXPECT_EQ(ImportPDFFile(document.handle), 1);
    // The first item names the second both as Next and as First, and the second leads back to the
    // first. Each is taken once, and the parent checked below shows that the child link wins.
    EXPECT_EQ(pdfBookmarkCount(document.handle), 2);    // a ring of items ends
    EXPECT_EQ(pdfImportBookmarks(document.handle), 0);  // they are there already

    const Handle page = GetPageHandle(document.handle, 1);
    TPageBox box{};
    EXPECT_EQ(GetPageBox(page, 2, &box), -1);
    EXPECT_EQ(box.x2, 40);
    // A refused box leaves the call at 0, while the CropBox before it was found with its right
    // edge at 40.
    EXPECT_EQ(GetPageBox(page, 0, &box), 0);
    EXPECT_EQ(GetPageBox(page, 7, &box), -1);
    EXPECT_EQ(box.x2, 100);
    // Rotate is brought into the range from 0 to 270, so -90 becomes 270.
    EXPECT_EQ(pdfPageHandleRotation(page), 270);

    TBookmarkInfo part{}, inner{};
    // The first bookmark has a URI action and therefore no page, which is told as 0.
    EXPECT_EQ(pdfBookmarkPage(document.handle, 1), 0);
    EXPECT_EQ(pdfBookmarkPage(document.handle, 2), 1);
    ASSERT_EQ(pdfGetBookmark(document.handle, 1, &part), -1);
    // Red is the lowest byte, so C[1 0 0] becomes 0xFF. The negative Count below means that the
    // item starts closed.
    EXPECT_EQ(part.color, 0xFF);
    EXPECT_EQ(part.style, 2);
    EXPECT_EQ(part.open, 0);
    ASSERT_EQ(pdfGetBookmark(document.handle, 2, &inner), -1);
    EXPECT_EQ(std::u16string(inner.title), u"\u0416");
    EXPECT_EQ(inner.parent, 1);
    EXPECT_EQ(inner.destType, 4);
    // The values keep the order of the FitR array, so the last of 1 2 3 4 is at index 3.
    EXPECT_EQ(inner.destValues[3], 4);
    EXPECT_EQ(pdfGetBookmark(document.handle, 3, &inner), 0);
}

}  // namespace
}  // namespace tavro
