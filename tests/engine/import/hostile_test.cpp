/*
 * Opens PDFs whose structure misleads a simple reader and expects import to end with a sensible
 * result. There are trees that contain themselves, lists shared by hundreds of owners, counts that
 * are far too high or too low, and very deep nesting.
 */
#include "engine/document/records/catalog_records.h"
#include "engine/document/records/outline_records.h"
#include "opened_document.h"
#include "opened_pdf.h"

namespace tavro {
namespace {

TEST(HostileFiles, TreesThatLeadBackAreWalkedOnce) {
    OpenedDocument doc(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/Names<</EmbeddedFiles 4 0 R/Dests 4 0 R/JavaScript 4 0 R>>/PageLabels 4 0 R>>",
         "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/Annots[<</Subtype/Link/Dest(none)/A 7 0 R>>]>>",
         "<</Kids[5 0 R 5 0 R 4 0 R 4 0 R]>>", "<</Kids[4 0 R 5 0 R]/Names[(a)<</EF<</F 6 0 R>>>>]>>",
         PdfStreamText("x"), "<</S/GoTo/D[3 0 R/Fit]/Next[7 0 R 7 0 R 7 0 R]>>"}));
    ImportCatalog(doc);
    // Nodes 4 and 5 hold each other and themselves, several times over, yet the one file in node 5
    // is counted once.
    EXPECT_EQ(doc.catalog->embeddedFiles.size(), 1u);
}

TEST(HostileFiles, SharedListsDoNotMultiply) {
    constexpr int kCount = 400;
    std::string pages, annotations, nodes;
    for (int i = 0; i < kCount; ++i) {
        pages += "<</Type/Page/Annots 3 0 R>>";
        annotations += "<</Subtype/Text>>";
        nodes += "<</Names 4 0 R>>";
    }
    OpenedDocument doc(SmallPdf({"<</Type/Catalog/Pages 2 0 R/Names<</EmbeddedFiles<</Kids[" + nodes + "]>>>>>>",
                                 "<</Type/Pages/Count " + std::to_string(kCount) + "/Kids[" + pages + "]>>",
                                 "[" + annotations + "]", "[(a)<</EF<</F 5 0 R>>>>]", PdfStreamText("x")}));
    ImportCatalog(doc);
    // All 400 nodes share one list of names, so its file counts once.
    EXPECT_EQ(doc.catalog->embeddedFiles.size(), 1u);
    ProcessPendingPages(doc);
    EXPECT_GT(doc.annots->size(), size_t{kCount});
    // Page by page, 400 shared notes would make 400 * 400 = 160000 records; the bounds ask for
    // more than one page's worth and less than that.
    EXPECT_LT(doc.annots->size(), size_t{kCount * kCount});
}

TEST(HostileFiles, CountsAreNotBelieved) {
    std::string file = SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2147483647/Kids[3 0 R]>>",
                                 "<</Type/Page/Parent 2 0 R>>"});
    // Three objects and entry 0 make the /Size 4 that is replaced here.
    file.replace(file.find("/Size 4"), 7, "/Size 4000000000");
    TTavroPdfDoc doc;
    ASSERT_TRUE(OpenImportBuffer(doc, file));
    EXPECT_EQ(ImportPDFFile(doc), 1);
}

// The root counts as many pages as it has kids, and the first kid is one.
TEST(HostileFiles, PagesBeyondAPlausibleCountAreImported) {
    const OpenedPdf opened(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>", "<</Type/Page>>",
                  "<</Type/Pages/Count 2/Kids[5 0 R 6 0 R]>>", "<</Type/Page>>", "<</Type/Page>>"}));
    // The pages are objects 3, 5 and 6: the root says 2, which matches its kids, but its second
    // kid is a node with two pages.
    EXPECT_EQ(pdfPageCount(opened.document), 3);
}

TEST(HostileFiles, BookmarksBelowAllReasonComeUp) {
    constexpr int kItems = 70;
    std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R/Outlines<</First 3 0 R>>>>",
                                     "<</Type/Pages/Count 0/Kids[]>>"};
    for (int i = 0; i < kItems; ++i) objects.push_back("<</First " + std::to_string(i + 4) + " 0 R>>");
    const OpenedDocument doc(SmallPdf(objects));
    ASSERT_EQ(doc.outline->entries.size(), size_t{kItems});
    // In an unlimited chain each item would hang below the one before it. The last is attached to
    // 64 instead, further up, and none of the 70 is lost.
    EXPECT_EQ(doc.outline->entries.back().parent, 64);
}

}  // namespace
}  // namespace tavro
