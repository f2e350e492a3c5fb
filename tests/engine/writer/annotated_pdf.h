/*
 * Builds a two-page PDF in memory whose annotations refer to one another, and opens it afresh for
 * each test. Tests change the document through its handle, then look at it with Info() or save it
 * with Saved() and read the bytes again.
 */
#pragma once

#include <gtest/gtest.h>

#include "engine/api/annotations.h"
#include "opened_pdf.h"
#include "saved_file.h"
#include "small_pdf.h"

namespace tavro {

// Page 1 has a square with a pop-up, a reply and a reply to that, then a stamp with a picture, ink, and a free text of
// another program. Page 2 is empty, turned, cropped and off the origin.
struct AnnotatedPdf : testing::Test {
    // The numbers follow the order of /Annots on page 1, counted from 1: the stamp is the fifth
    // entry there and has handle 5. Whoever changes that array has to change this list too.
    enum : int32_t { kSquare = 1, kPopup, kReply, kSecondReply, kStamp, kInk, kFreeText };

    static std::string Bytes() {
        return SmallPdf(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/VP[<</Name(theirs)/BBox[0 0 9 9]>>]"
             "/Annots[5 0 R 6 0 R 7 0 R 8 0 R 9 0 R 12 0 R 13 0 R]>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[100 100 400 500]/CropBox[110 110 390 490]/Rotate 90>>",
             "<</Subtype/Square/Rect[10 10 60 60]/C[0 0 1]/Popup 6 0 R/AP<</N 10 0 R>>/Own(kept)/NM(one)/P 3 0 R>>",
             "<</Subtype/Popup/Rect[60 10 160 60]/Parent 5 0 R>>",
             "<</Subtype/Text/Rect[10 10 60 60]/IRT 5 0 R/Contents(first)>>",
             "<</Subtype/Text/Rect[10 10 60 60]/IRT 7 0 R/Contents(second)>>",
             "<</Subtype/Stamp/Rect[100 100 200 140]/Name/Theirs/AP<</N 10 0 R>>>>",
             PdfStreamText("/X Do", "/Subtype/Form/BBox[0 0 1 1]/Resources<</XObject<</X 11 0 R>>>>"),
             PdfStreamText("picture", "/Subtype/Form/BBox[0 0 1 1]"),
             "<</Subtype/Ink/Rect[0 0 100 100]/C[1 0 0]/InkList[[10 10 90 90][50 50 60 50]]/QuadPoints[1 (x)]/AP<</N "
             "10 0 R>>>>",
             "<</Subtype/FreeText/Rect[10 200 110 240]/Contents(old)/RC(<body><p "
             "style='color:#0000FF'>old</p></body>)/DA(1 0 0 rg /Helv 9 Tf)"
             "/DS(font: italic 'Times New Roman',serif 14.0pt; text-align:center; color:#00FF00)/AP<</N 10 0 R>>>>"});
    }
    // Copies the bytes into a string of its own, so the result does not depend on how long the
    // document keeps its buffer.
    static std::string Saved(Handle of) {
        uint64_t length = 0;
        const void* bytes = pdfSaveCopyToMemory(of, &length);
        EXPECT_NE(bytes, nullptr) << pdfLastMessage(of);
        return {static_cast<const char*>(bytes), length};
    }
    static TAnnotationInfo Info(Handle of, int32_t annotation) {
        TAnnotationInfo info;
        EXPECT_EQ(pdfGetAnnotInfo(of, annotation, &info), -1);
        return info;
    }
    TAnnotationInfo Info(int32_t annotation) const { return Info(document, annotation); }

    // The body runs once both members below are ready, since members are initialised first.
    AnnotatedPdf() { pdfGetPageAnnots(document, 1); }
    // Has to stand before document, which is read from it: members are initialised in the order of
    // their declaration.
    const OpenedPdf opened{Bytes()};
    const Handle document = opened.document;
};

}  // namespace tavro
