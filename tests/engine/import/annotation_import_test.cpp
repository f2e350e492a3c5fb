#include "engine/document/annotations.h"
#include "engine/document/objects.h"
#include "opened_document.h"

namespace tavro {
namespace {

TEST(AnnotationImport, LinksAnnotationsWithEachOtherInAnyOrder) {
    OpenedDocument doc(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[4 0 R 5 0 R 6 0 R 6 0 R]>>",
                  "<</Subtype/Text/Contents(reply)/IRT 6 0 R/P 3 0 R>>", "<</Subtype/Popup/Parent 6 0 R/Open true>>",
                  "<</Subtype/Text/Contents(note)/Popup 5 0 R/Custom 4 0 R>>"}));
    ProcessPendingPages(doc);
    ASSERT_EQ(doc.annots.Count(), 3u);  // one is listed twice
    const AnnotRecord &reply = doc.annots[0], &popup = doc.annots[1], &note = doc.annots[2];
    EXPECT_TRUE(reply.hasInReplyTo);
    EXPECT_EQ(reply.inReplyToHandle, note.handle);
    EXPECT_EQ(popup.parentHandle, note.handle);
    EXPECT_EQ(note.popupHandle, popup.handle);
    // Other entries refer to the same annotations, and nothing was copied twice.
    EXPECT_EQ(RefObjNum(note.importedDict->Get("Custom")), reply.importedObject);
    EXPECT_EQ(PagePlaceholders(doc).size(), 1u);
    EXPECT_EQ(doc.objects.Count(), 4u);

    EXPECT_TRUE(DeleteAnnot(doc, note.handle));
    EXPECT_TRUE(popup.deleted);
    EXPECT_FALSE(DeleteAnnot(doc, note.handle));
}

TEST(AnnotationImport, FindsRepliesAcrossPagesAndPopupsThatAreNotNamed) {
    OpenedDocument doc(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/Annots[<</Subtype/Text/IRT 5 0 R>>]>>",
                  "<</Type/Page/Parent 2 0 R/Annots[<</Subtype/Popup/Parent 5 0 R>>5 0 R]>>", "<</Subtype/Text>>"}));
    AnnotRecord authored;
    authored.handle = 1;
    doc.annots.Append(authored);
    ProcessPendingPages(doc);
    EXPECT_EQ(doc.annots.Find(1)->kind, kAnnotLink);  // a handle that is taken is not given again
    EXPECT_EQ(doc.annots.Find(0)->inReplyToHandle, 3);
    EXPECT_TRUE(DeleteAnnot(doc, 3));
    EXPECT_TRUE(doc.annots.Find(2)->deleted);
}

TEST(AnnotationImport, ReadsProperties) {
    OpenedDocument doc(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots["
         "<</Subtype/Line/C[0 0 1]/IC[0 0 0 1]/CA .5/F 4/L[1 2 3 4]/LE[/None/Square]/BS<</W 3/S/D>>>>"
         "<</Subtype/Stamp/Name/Draft/Border[0 0 2]/C[]>><</Subtype/Text/Name/Mine>><</Subtype/Text/Name/Note>>"
         "<</Subtype/Link/A<</S/URI/URI(http://x)>>>><</Subtype/Link/A<</S/GoToR/F<</UF(b.pdf)>>/D[0/Fit]>>>>]>>"}));
    ProcessPendingPages(doc);
    const AnnotRecord &line = doc.annots[0], &stamp = doc.annots[1];
    EXPECT_EQ(line.color, 0xFF0000);
    EXPECT_EQ(line.interiorColor, 0);
    EXPECT_TRUE(line.hasInteriorColor);
    EXPECT_FLOAT_EQ(line.opacity, 0.5f);
    EXPECT_EQ(line.vertices, (std::vector<float>{1, 2, 3, 4}));
    EXPECT_EQ(line.lineEnds[1], 9);
    EXPECT_EQ(line.borderStyle, 4);
    EXPECT_FLOAT_EQ(line.shownBorderWidth, 3);
    EXPECT_EQ(stamp.iconIndex, 4);
    EXPECT_EQ(stamp.iconName, "Draft");
    EXPECT_FLOAT_EQ(stamp.shownBorderWidth, 2);
    EXPECT_FALSE(stamp.hasColor);
    EXPECT_EQ(doc.annots[2].iconName, "Mine");
    EXPECT_EQ(doc.annots[3].iconName, "");
    EXPECT_EQ(doc.annots[3].iconIndex, 5);
    EXPECT_EQ(GetAnnotType(doc, doc.annots[4].handle), kTypeWebLink);
    EXPECT_EQ(doc.annots[4].uri, "http://x");
    EXPECT_EQ(GetAnnotType(doc, doc.annots[5].handle), kTypeFileLink);
    EXPECT_EQ(doc.annots[5].fileName, "b.pdf");
    EXPECT_FALSE(doc.annots[5].importedDestPage);
}

}  // namespace
}  // namespace tavro
