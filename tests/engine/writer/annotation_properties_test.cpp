/*
 * Changes single properties of annotations through the C functions, saves the document and
 * compares entries of the saved file as text. One small page with eight annotations serves as the
 * start for each test. Its entries are chosen so that a careless change shows: a border style
 * shared by two annotations, an unknown key that has to survive, rich text beside plain text and
 * an existing appearance.
 */
#include "complete_pdf.h"
#include "engine/api/annotations.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// In the order of /Annots, counted from 1; ExpectSaved() relies on this when it subtracts 1 to get
// the index in the array.
enum : int32_t { kSquare = 1, kPopup, kTwin, kNote, kFreeText, kLink, kHighlight, kAttachment };

// The square and the circle, kTwin, point to the same border style, object 6. The square also has
// an appearance with the content "old" and a pop-up.
struct AnnotationProperties : testing::Test {
    const OpenedPdf opened{
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R<</Subtype/Circle/BS 6 0 R>>"
                  "<</Subtype/Text/Contents(old)/RC(<p>old</p>)>><</Subtype/FreeText/DA(0 g /F2 31 Tf)>>"
                  "<</Subtype/Link/Rect[0 0 99 99]/Border[4 4 0]>><</Subtype/Highlight/Rect[0 0 5 "
                  "5]>><</Subtype/FileAttachment>>]>>",
                  "<</Subtype/Square/Rect[0 0 50 50]/C[0 0 1]/BS 6 0 R/BE<</S/C>>/Popup 5 0 R/AP<</N 7 0 R>>>>",
                  "<</Subtype/Popup/Parent 4 0 R>>", "<</W 3/S/D/D[1]/Own 1>>", PdfStreamText("old")})};
    const Handle document = opened.document;

    // Saves anew at each call, so it can be used between changes. An entry that is absent reads as
    // "", which is how the tests ask for its removal.
    void ExpectSaved(int32_t annotation, std::initializer_list<Entry> entries) {
        SavedFile file(SavedFile::Save(document));
        for (const auto& [key, text] : entries) {
            EXPECT_EQ(file.Text("page 1/Annots/" + std::to_string(annotation - 1) + "/" + key), text) << key;
        }
    }
};

TEST_F(AnnotationProperties, BordersChangeOnlyWhatWasSet) {
    // The 0.1f is not exactly 0.1, but the file must say 0.1 without a tail of digits.
    const float dashes[] = {0.1f, 2};
    EXPECT_EQ(pdfSetAnnotDashPattern(document, kSquare, dashes, 2), -1);
    EXPECT_EQ(pdfSetAnnotBorderWidth(document, kSquare, 7), -1);
    EXPECT_EQ(pdfSetAnnotBorderEffect(document, kSquare, 2), -1);
    ExpectSaved(kSquare, {{"BS/W", "7"}, {"BS/D", "[0.1 2]"}, {"BS/S", "/D"}, {"BS/Own", "1"}, {"BE/I", "2"}});
    ExpectSaved(kTwin, {{"BS/W", "3"}});  // they had one border style between them

    // After an unknown style and an empty dash pattern the border is solid, but keeps its width.
    // Effect 0 takes the whole BE entry away.
    pdfSetAnnotBorderStyle(document, kSquare, 77);
    pdfSetAnnotDashPattern(document, kSquare, nullptr, 0);
    pdfSetAnnotBorderEffect(document, kSquare, 0);
    ExpectSaved(kSquare, {{"BS/W", "7"}, {"BS/D", ""}, {"BS/S", "/S"}, {"BE", ""}});
}

TEST_F(AnnotationProperties, AnUnseenLinkGetsNoBorderByItsStyle) {
    // The link's Border has width 0. A BS entry takes precedence over Border, and its width is 1
    // if none is given, so the 0 has to be written along with the style or a line would appear.
    pdfSetAnnotBorderStyle(document, kLink, 3);
    ExpectSaved(kLink, {{"BS/S", "/U"}, {"BS/W", "0"}});
    pdfSetAnnotBorderWidth(document, kLink, 2);
    // The width goes into both entries, and the corner radii 4 4 stay.
    ExpectSaved(kLink, {{"Border", "[4 4 2]"}, {"BS/W", "2"}});
}

TEST_F(AnnotationProperties, ColourDependsOnTheKind) {
    // Red is the lowest byte, so 0x0000FF is red. The same kind of colour, 0, ends up as the
    // interior of a square, as the one colour of a note and within the DA string of a free text,
    // where font and size stay.
    for (const int32_t annotation : {kSquare, kNote, kFreeText}) pdfSetAnnotColor(document, annotation, 0, 0, 0x0000FF);
    pdfSetAnnotColor(document, kTwin, 1, 0, 0x00FF00);
    pdfSetAnnotOpacity(document, kTwin, 0.25);
    ExpectSaved(kSquare, {{"IC", "[1 0 0]"}, {"C", "[0 0 1]"}});
    ExpectSaved(kTwin, {{"IC", ""}, {"C", "[0 1 0]"}, {"CA", "0.25"}});
    ExpectSaved(kNote, {{"IC", ""}, {"C", "[1 0 0]"}});
    ExpectSaved(kFreeText, {{"DA", "(/F2 31 Tf 1 0 0 rg)"}, {"C", ""}});
}

TEST_F(AnnotationProperties, ARestyledShapeIsSavedWithANewAppearance) {
    // Flags do not affect the look, so the old appearance is kept; the new colour replaces it.
    pdfSetAnnotFlags(document, kSquare, 4);
    EXPECT_EQ(SavedFile(SavedFile::Save(document)).Data("page 1/Annots/0/AP/N"), "old");
    pdfSetAnnotColor(document, kSquare, 1, 0, 0x00FF00);
    EXPECT_NE(SavedFile(SavedFile::Save(document)).Data("page 1/Annots/0/AP/N").find("0 1 0 RG"), std::string::npos);
}

TEST_F(AnnotationProperties, TextsIconsAndStates) {
    // Narrow text is stored byte by byte. Wide text becomes UTF-16 with a byte order mark, even a
    // plain "a". Setting the contents also drops the rich text, which would otherwise still say
    // "old".
    pdfSetAnnotString(document, kNote, 0, "Caf\xE9");
    pdfSetAnnotString(document, kNote, 9, u"\u0416");
    pdfSetAnnotSubject(document, kNote, u"a");
    pdfSetAnnotIcon(document, kNote, 3);
    pdfSetAnnotFlags(document, kNote, 6);
    pdfSetAnnotIcon(document, kAttachment, 1);
    // The square itself has no open state here: the change shows in its pop-up.
    pdfSetAnnotOpen(document, kSquare, -1);
    ExpectSaved(kNote, {{"RC", ""}, {"Name", "/Key"}, {"F", "6"}});
    ExpectSaved(kAttachment, {{"Name", "/Paperclip"}});
    ExpectSaved(kPopup, {{"Open", "true"}});
    SavedFile file(SavedFile::Save(document));
    EXPECT_EQ(GetStringBytes(file.At("page 1/Annots/3/T")), "Caf\xE9");
    EXPECT_EQ(GetStringBytes(file.At("page 1/Annots/3/Contents")), "\xFE\xFF\x04\x16");
    // The length is given because the text has a zero byte in it, at which a plain literal would
    // end.
    EXPECT_EQ(GetStringBytes(file.At("page 1/Annots/3/Subj")), std::string("\xFE\xFF\0a", 4));
}

TEST_F(AnnotationProperties, QuadPointsMoveTheRectangle) {
    // Four points of x and y. No points, a null pointer and an unknown annotation are refused with
    // 0. The new rectangle spans the points: x 2 to 8 and y 1 to 9.
    const float points[] = {2, 9, 8, 9, 2, 1, 8, 1};
    EXPECT_EQ(pdfSetAnnotQuadPoints(document, kLink, points, 0), 0);
    EXPECT_EQ(pdfSetAnnotQuadPoints(document, kLink, nullptr, 4), 0);
    EXPECT_EQ(pdfSetAnnotQuadPoints(document, 99, points, 4), 0);
    for (const int32_t annotation : {kLink, kHighlight}) pdfSetAnnotQuadPoints(document, annotation, points, 4);
    ExpectSaved(kLink, {{"Rect", "[2 1 8 9]"}, {"QuadPoints/7", "1"}});
    ExpectSaved(kHighlight, {{"Rect", "[2 1 8 9]"}});
}

}  // namespace
}  // namespace tavro
