/*
 * Opens small PDFs written as text, lets ProcessPendingPages turn the Annots entries into records
 * and checks these through ReadAnnotInfo. The texts given to SmallPdf become objects 1, 2, 3 and
 * so on, which is what a reference such as 6 0 R counts. Links between annotations are compared by
 * handle, which is neither an object number nor a position in the list.
 */
#include "engine/annots/annotation_info.h"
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
    ASSERT_EQ(doc.annots->size(), 3u);  // one is listed twice
    const AnnotRecord &reply = (*doc.annots)[0], &popup = (*doc.annots)[1], &note = (*doc.annots)[2];
    // The reply names object 6 before the list reaches it, so the link has to hold for an
    // annotation that comes later.
    EXPECT_EQ(ReadAnnotInfo(doc, reply).inReplyTo, note.handle);
    EXPECT_EQ(ReadAnnotInfo(doc, popup).parent, note.handle);
    EXPECT_EQ(ReadAnnotInfo(doc, note).popup, popup.handle);
    // The note has no Open entry of its own; the state is that of its popup.
    EXPECT_TRUE(ReadAnnotInfo(doc, note).open);
    // Other entries refer to the same annotations, and nothing was copied twice.
    EXPECT_EQ(RefObjNum(note.dict->Get("Custom")), reply.object);
    EXPECT_EQ(PagePlaceholders(doc).size(), 1u);
    EXPECT_EQ(doc.objects.Count(), 4u);

    EXPECT_TRUE(DeleteAnnot(doc, note.handle));
    // Deleting marks the record and leaves it in the list, so the references taken above can still
    // be read.
    EXPECT_TRUE(popup.deleted);
    EXPECT_FALSE(DeleteAnnot(doc, note.handle));
}

TEST(AnnotationImport, FindsRepliesAcrossPagesAndPopupsThatAreNotNamed) {
    OpenedDocument doc(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/Annots[<</Subtype/Text/IRT 5 0 R>>]>>",
                  "<</Type/Page/Parent 2 0 R/Annots[<</Subtype/Popup/Parent 5 0 R>>5 0 R]>>", "<</Subtype/Text>>"}));
    ProcessPendingPages(doc);
    // Handles count from 1 in page order: the reply is 1, the popup 2 and the note 3, although the
    // note is object 5.
    EXPECT_EQ(ReadAnnotInfo(doc, (*doc.annots)[0]).inReplyTo, 3);
    EXPECT_TRUE(DeleteAnnot(doc, 3));
    EXPECT_TRUE(doc.annots->Find(1)->deleted);
    // The note has no Popup entry, so only the popup's own Parent ties the two together.
    EXPECT_TRUE(doc.annots->Find(2)->deleted);
}

TEST(AnnotationImport, ReadsProperties) {
    OpenedDocument doc(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots["
         "<</Subtype/Line/C[0 0 1]/IC[0 0 0 1]/CA .5/F 4/L[1 2 3 4]/LE[/None/Square]/BS<</W 3/S/D>>>>"
         "<</Subtype/Stamp/Name/Draft/Border[0 0 2]/C[]>><</Subtype/Text/Name/Mine>><</Subtype/Text/Name/Note>>"
         "<</Subtype/Link/A<</S/URI/URI(http://x)>>>><</Subtype/Link/A<</S/GoToR/F<</UF(b.pdf)>>/D[0/Fit]>>>>]>>"}));
    ProcessPendingPages(doc);
    const auto info = [&](size_t position) { return ReadAnnotInfo(doc, (*doc.annots)[position]); };
    const TAnnotationInfo line = info(0), stamp = info(1);
    // Red is the lowest byte, so pure blue is 0xFF0000. The four numbers of IC are CMYK, and full
    // black becomes 0.
    EXPECT_EQ(line.color, 0xFF0000);
    EXPECT_EQ(line.interiorColor, 0);
    EXPECT_FLOAT_EQ(line.opacity, 0.5f);
    EXPECT_EQ(line.vertices, (std::vector<float>{1, 2, 3, 4}));
    // LE names the start of the line first and its end second.
    EXPECT_EQ(line.endEnding, kEndingSquare);
    EXPECT_EQ(line.borderStyle, kBorderDashed);
    EXPECT_FLOAT_EQ(line.borderWidth, 3);
    EXPECT_EQ(stamp.icon, kStampDraft);
    EXPECT_EQ(stamp.iconName, "Draft");
    EXPECT_FLOAT_EQ(stamp.borderWidth, 2);
    // An empty array means no color at all, which must stay distinct from black, since that is 0.
    EXPECT_EQ(stamp.color, kNoColor);
    EXPECT_EQ(info(2).iconName, "Mine");
    // A name without an icon value of its own is still kept as text.
    EXPECT_EQ(info(2).icon, kNoteOtherIcon);
    EXPECT_EQ(info(3).icon, kNoteNote);
    EXPECT_EQ(info(4).type, kTypeWebLink);
    EXPECT_EQ(info(4).uri, "http://x");
    EXPECT_EQ(info(5).type, kTypeFileLink);
    EXPECT_EQ(info(5).fileName, u"b.pdf");
}

}  // namespace
}  // namespace tavro
