/*
 * Takes annotations away, changes them or copies them, and checks that undoing brings back the
 * same file. The tests rest on Objects(), which saves the document and joins its objects into one
 * string: equal strings before and after mean that nothing was left behind. Deleting and restoring
 * work on a handle that stays valid, a snapshot belongs to its document, and a copy holds what it
 * needs by itself.
 */
#include "annotated_pdf.h"
#include "engine/api/contents.h"
#include "engine/api/free_text.h"

namespace tavro {
namespace {

using Handles = std::vector<int32_t>;

struct AnnotationUndo : AnnotatedPdf {
    // Every object of the saved file, but for those that differ from save to save.
    std::string Objects() const {
        SavedFile file(Saved(document));
        const IPtr<IPdfStream> out = NewMemoryPdfStream();
        // Object 0 is the head of the free list and no real object, so the count starts at 1. The
        // objects are joined in the order of their numbers; renumbering them would therefore show
        // as a difference.
        for (int32_t i = 1; i < GetIntOr(file.At("trailer/Size"), 0); ++i) {
            const IPtr<IPdfDict> object = AsDict(file.Reader().GetObject(i));
            const std::string type = object ? GetNameStr(object->Get("Type")) : "";
            if (!object || type == "XRef" || type == "ObjStm" || type == "Metadata" || object->Has("Producer"))
                continue;
            SerializeObject(*object, out);
        }
        return {reinterpret_cast<const char*>(MemoryStreamBytes(out)), static_cast<size_t>(out->Size())};
    }
    Handles Order() const { return pdfGetPageAnnots(document, 1); }
};

TEST_F(AnnotationUndo, DeletingTakesPopupAndRepliesAndRestoringBringsJustThose) {
    const std::string before = Objects();
    // This reply is deleted by itself before the square is. Restoring the square must not bring it
    // back, because it did not go with the square.
    ASSERT_TRUE(pdfDeleteAnnot(document, kSecondReply));
    ASSERT_TRUE(pdfDeleteAnnot(document, kSquare));
    EXPECT_EQ(Order(), (Handles{kStamp, kInk, kFreeText}));
    EXPECT_NE(before.find("(first)"), std::string::npos);
    EXPECT_EQ(Objects().find("(first)"), std::string::npos);
    // A deleted annotation can still be asked for its info, whereas its type is -1 and changes are
    // refused.
    EXPECT_TRUE(Info(kReply).deleted);
    EXPECT_EQ(pdfGetAnnotType(document, kSquare), -1);
    EXPECT_FALSE(pdfSetAnnotOpacity(document, kSquare, 0.5));

    ASSERT_TRUE(pdfRestoreAnnot(document, kSquare));
    // The second call finds nothing deleted any more and says so.
    EXPECT_FALSE(pdfRestoreAnnot(document, kSquare));
    EXPECT_EQ(Order(), (Handles{kSquare, kPopup, kReply, kStamp, kInk, kFreeText}));
    ASSERT_TRUE(pdfRestoreAnnot(document, kSecondReply));
    // Holds just when the popup and the replies have returned to their old places with their old
    // entries.
    EXPECT_EQ(Objects(), before);
}

TEST_F(AnnotationUndo, NewRepliesGoWithWhatTheyAnswer) {
    const int32_t reply = pdfAddAnnotReply(document, kStamp, u"me", u"why?");
    const int32_t review = pdfAddAnnotReviewState(document, reply, u"you", u"Accepted");
    // The review answers the reply, and the reply answers the stamp. Tying the stamp to the review
    // would close that chain.
    EXPECT_FALSE(pdfGroupAnnot(document, kStamp, review)) << "a circle";
    // This moves the square's second reply into the chain of the stamp, so below it goes with the
    // stamp although the square stays.
    EXPECT_TRUE(pdfGroupAnnot(document, kSecondReply, reply));
    SavedFile file(Saved(document));
    // The page had entries 0 to 6, so the reply is 7 and the review 8. Two steps along IRT lead
    // from the review to the stamp, entry 4.
    EXPECT_TRUE(file.IsSame("page 1/Annots/8/IRT/IRT", "page 1/Annots/4"));
    EXPECT_EQ(file.Text("page 1/Annots/8/State"), "(Accepted)");
    pdfDeleteAnnot(document, kStamp);
    EXPECT_EQ(Order(), (Handles{kSquare, kPopup, kReply, kInk, kFreeText}));
}

TEST_F(AnnotationUndo, ASnapshotBringsBackTheVeryFile) {
    const std::string before = Objects();
    const float dashes[] = {3, 2};
    const TFreeTextStyle style{.font = {}, .bold = true, .dashes = {}, .rotation = 30};
    // Not each change applies to each of these kinds, so the results of the calls are left aside
    // and just the saved objects are compared.
    for (const int32_t annotation : {kSquare, kStamp, kInk, kFreeText}) {
        const AnnotSnapshot old = pdfSnapshotAnnot(document, annotation);
        pdfSetAnnotRect(document, annotation, 5, 5, 80, 30);
        pdfSetAnnotColor(document, annotation, kAnnotInteriorColor, 0, 0xFF);
        pdfSetAnnotDashPattern(document, annotation, dashes, 2);
        pdfSetAnnotOpacity(document, annotation, 0.5);
        pdfSetAnnotString(document, annotation, kAnnotContents, u"new");
        pdfSetFreeTextStyle(document, annotation, &style);
        pdfSetAnnotOpen(document, annotation, -1);
        EXPECT_TRUE(Info(annotation).open);
        const AnnotSnapshot changed = pdfSnapshotAnnot(document, annotation);
        const std::string after = Objects();
        // Two rounds, because a snapshot must not be used up or altered when it is restored: undo
        // and redo go back and forth between the same two.
        for (int round = 0; round < 2; ++round) {
            ASSERT_TRUE(pdfRestoreAnnotSnapshot(document, changed));
            EXPECT_EQ(Objects(), after) << annotation;
            ASSERT_TRUE(pdfRestoreAnnotSnapshot(document, old));
            EXPECT_EQ(Objects(), before) << annotation;
        }
        // A second document made of the same bytes still refuses the snapshot, since that belongs
        // to the document it was taken from.
        const OpenedPdf other(Bytes());
        pdfAnnotCount(other.document);
        EXPECT_FALSE(pdfRestoreAnnotSnapshot(other.document, changed));
    }
}

TEST_F(AnnotationUndo, ACopyOutlivesItsDocumentWithAllThatItHolds) {
    AnnotCopy square, ink;
    {
        // This document is closed at the end of the block, before anything is pasted.
        const OpenedPdf other(Bytes());
        pdfDeleteAnnot(other.document, kSquare);  // as when it is cut
        square = pdfCopyAnnot(other.document, kSquare);
        ink = pdfCopyAnnot(other.document, kInk);
    }
    // The corner goes to 200 210 and the size of 50 x 50 stays. The pasted square gets a name of
    // its own, as two annotations of a page must not share one.
    const int32_t pasted = pdfPasteAnnot(document, square, 1, 200, 210);
    pdfPasteAnnot(document, square, 1, 0, 0);
    EXPECT_EQ(Info(pasted).rect, (Rect{200, 210, 250, 260}));
    EXPECT_TRUE(Info(pasted).name != Info(kSquare).name);
    // Each paste adds four entries: square, popup, reply and second reply. The first takes 7 to 10
    // and the second 11 to 14, so there is no entry 15, and the references must stay within their
    // own four.
    SavedFile file(Saved(document));
    EXPECT_EQ(file.Text("page 1/Annots/7/Own"), "(kept)");
    EXPECT_EQ(file.Data("page 1/Annots/7/AP/N/Resources/XObject/X"), "picture");
    EXPECT_TRUE(file.IsSame("page 1/Annots/7/Popup/Parent", "page 1/Annots/7"));
    EXPECT_TRUE(file.IsSame("page 1/Annots/10/IRT/IRT", "page 1/Annots/7"));
    EXPECT_TRUE(file.IsSame("page 1/Annots/14/IRT/IRT", "page 1/Annots/11"));
    EXPECT_EQ(file.Text("page 1/Annots/15"), "");

    // On the turned page it looks as it did: its second stroke runs to the right there, too.
    EXPECT_EQ(Info(pdfPasteAnnot(document, ink, 2, 200, 200)).strokes.at(1), (std::vector<float>{250, 250, 250, 260}));
}

}  // namespace
}  // namespace tavro
