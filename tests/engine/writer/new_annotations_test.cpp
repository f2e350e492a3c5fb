/*
 * Makes, changes and links annotations, then checks that the document in memory and the file saved
 * from it agree. The tests start from the fixture's document, whose first page already carries
 * annotations under handles such as kInk, kStamp and kFreeText, while its second page has none. A
 * saved file is read in two ways: OpenedPdf opens it again through the engine, and SavedFile looks
 * up single entries by a path such as "page 1/Annots/5/AP/N". In such paths pages count from 1 and
 * array entries from 0, so a test depends on the order in which annotations were made.
 */
#include "annotated_pdf.h"
#include "engine/api/contents.h"
#include "engine/api/free_text.h"
#include "engine/authoring/annotations.h"
#include "engine/authoring/multimedia.h"
#include "engine/import/page_links.h"

namespace tavro {
namespace {

using NewAnnotations = AnnotatedPdf;
using Floats = std::vector<float>;

// Red sits in the lowest byte and green in the second, the reverse of the usual web notation.
constexpr int32_t kRed = 0x0000FF, kGreen = 0x00FF00;
// Three points as x, y pairs. Calls take the number of points and not of floats, so kPoints + 2
// with a count of 2 means the last two points.
constexpr float kPoints[] = {150, 150, 200.5f, 220, 250, 160};
// The author would still fit into a single-byte Latin encoding, but the Greek and Cyrillic text
// would not, so both kinds of string have to survive saving.
constexpr char16_t kAuthor[] = u"Zo\u00EB", kText[] = u"\u0393\u03B5\u03B9\u03AC \u041C\u0438\u0440";

// Gathers what must be equal before and after saving into one comparable value. Of the rectangle
// only two edges are taken, narrowed to float so that differences finer than a float do not count.
auto Properties(const TAnnotationInfo& i) {
    return std::tuple(i.type, i.page, i.flags, i.color, i.interiorColor, i.opacity, i.borderWidth, i.dashes, i.author,
                      i.contents, i.name, i.subject, i.creationDate, i.icon, i.open, i.startEnding, i.endEnding,
                      i.vertices, i.quadPoints, i.strokes, i.fileName, float(i.rect.x0), float(i.rect.y1));
}

// Makes one annotation of each listed kind on the empty second page, saves, and compares what the
// reopened file reports with what the open document still reports.
TEST_F(NewAnnotations, OfEveryKindAreSavedWithAnAppearanceAndReadBack) {
    ASSERT_TRUE(EditPage(document, 2));
    const Handle d = document;
    // The position in this list is also the index in the page's Annots array. The checks after the
    // loop refer to 6 (line), 9 (stamp), 10 (note) and 11 (attachment), so new entries belong at
    // the end.
    const std::pair<int32_t, TAnnotType> made[] = {
        {pdfCaretAnnot(d, 150, 150, 12, 14, kRed, 0, kAuthor, u"s", kText), kTypeCaret},
        {pdfSquareAnnot(d, 150, 150, 40, 30, 2, kGreen, kRed, 0, kAuthor, u"s", kText), kTypeSquare},
        {pdfCircleAnnot(d, 150, 150, 40, 30, 2, kNoColor, kRed, 0, kAuthor, u"s", kText), kTypeCircle},
        {pdfFreeTextAnnot(d, 150, 150, 40, 90, kAuthor, kText, kFreeTextRight), kTypeFreeText},
        {HighlightAnnot(d, kTypeSquiggly, 150, 150, 12, 90, kRed, kAuthor, u"s", kText), kTypeSquiggly},
        {pdfInkAnnot(d, kPoints, 3, 2, kRed, 0, kAuthor, u"s", kText), kTypeInk},
        {pdfLineAnnot(d, 150, 150, 200, 200, 2, kEndingDiamond, 12, kGreen, kRed, 0, kAuthor, u"s", kText), kTypeLine},
        {pdfPolygonAnnot(d, kPoints, 3, 2, kGreen, kRed, 0, kAuthor, u"s", kText), kTypePolygon},
        {pdfPolyLineAnnot(d, kPoints, 3, 2, kEndingButt, kEndingSlash, kGreen, kRed, 0, kAuthor, u"s", kText),
         kTypePolyLine},
        {pdfStampAnnot(d, kStampSold, 150, 150, 10, 100, kAuthor, u"s", kText), kTypeStamp},
        {pdfTextAnnot(d, 150, 150, 20, 20, kAuthor, kText, kNoteKey, -1), kTypeText},
        {pdfFileAttachAnnot(d, 150, 150, kAttachTag, u"/home/me/\u0416.txt", kAuthor, kText, "a\0b", 3),
         kTypeFileAttachment}};
    // Half opacity makes each appearance a wrapper that draws the real picture, named Faded,
    // through a graphics state with /ca 0.5. The loop below looks for both.
    for (const auto& [annotation, type] : made) pdfSetAnnotOpacity(d, annotation, 0.5);

    const std::string bytes = Saved(d);
    const OpenedPdf again(bytes);
    SavedFile file(bytes);
    const std::vector<int32_t> read = pdfGetPageAnnots(again.document, 2);
    ASSERT_EQ(read.size(), std::size(made));
    // Info with a handle alone asks the fixture's document, Info with a document asks the reopened
    // one.
    for (size_t i = 0; i < read.size(); ++i) {
        const TAnnotationInfo info = Info(again.document, read[i]);
        EXPECT_EQ(info.type, made[i].second);
        // The & binds tighter than &&, so this tests the print flag by itself.
        EXPECT_TRUE(info.author == kAuthor && info.contents == kText && info.flags & kAnnotPrint) << i;
        EXPECT_TRUE(Properties(info) == Properties(Info(made[i].first))) << i;
        const std::string appearance = "page 2/Annots/" + std::to_string(i) + "/AP/N";
        EXPECT_NE(file.Text(appearance + "/Resources/ExtGState").find("/ca 0.5"), std::string::npos) << i;
        // A length above 20 bytes shows that something was really drawn, without fixing the exact
        // operators.
        EXPECT_GT(file.Data(appearance + "/Resources/XObject/Faded").size(), 20u) << i;
    }
    // The second ending was passed as the bare number 12, and the file has /None in its place.
    EXPECT_EQ(file.Text("page 2/Annots/6/LE"), "[/Diamond /None]");
    // Asked for 10 by 100, the stamp keeps its 100 in y and becomes 27 wide: 177 - 150.
    EXPECT_EQ(Info(made[9].first).rect, (Rect{150, 150, 177, 250})) << "high enough as the page is shown";
    EXPECT_EQ(Info(made[10].first).rect, (Rect{150, 150, 170, 170}));
    // The data holds a zero byte in its middle, so the length has to be given here as well; a
    // plain literal would end after "a".
    std::string attached;
    EXPECT_TRUE(pdfGetAnnotFile(again.document, read[11], &attached));
    EXPECT_EQ(attached, std::string("a\0b", 3));
    // Only the last part of the path is kept, so the folder on the user's disk does not get into
    // the file.
    EXPECT_TRUE(Info(again.document, read[11]).fileName == u"\u0416.txt");
}

// Calls that cannot succeed give 0 or -1 depending on the case, so a caller has to test for a
// handle above 0. The empty list at the end proves that no half-made annotation stays on the page.
TEST_F(NewAnnotations, AreRefusedWithoutATrace) {
    EXPECT_EQ(pdfCaretAnnot(document, 1, 1, 9, 9, kRed, 0, nullptr, nullptr, nullptr), 0) << "no page is open";
    EditPage(document, 2);
    // A width of 3 is too small for a free text.
    EXPECT_EQ(pdfFreeTextAnnot(document, 0, 0, 3, 9, nullptr, nullptr, 0), -1);
    // One point makes no stroke.
    EXPECT_EQ(pdfInkAnnot(document, kPoints, 1, 1, kRed, 0, nullptr, nullptr, nullptr), 0);
    EXPECT_EQ(pdfSquareAnnot(document, NAN, 0, 9, 9, 1, kRed, kRed, 0, nullptr, nullptr, nullptr), -1);
    EXPECT_EQ(pdfFileAttachAnnot(document, 0, 0, kAttachTag, "a", nullptr, nullptr, "", 0), -1);
    // The type is an existing one, but ink is no kind of highlight. The message names the function
    // that refused.
    EXPECT_EQ(HighlightAnnot(document, kTypeInk, 0, 0, 9, 9, kRed, nullptr, nullptr, nullptr), -1);
    EXPECT_STREQ(pdfLastMessage(document), "HighlightAnnot: Enum constant is not defined!");
    EXPECT_EQ(pdfCreateAnnotAP(document, 99), -1);
    EXPECT_STREQ(pdfLastMessage(document), "CreateAnnotAP: Invalid handle!");
    EXPECT_TRUE(pdfGetPageAnnots(document, 2).empty());
}

// Editing page 1 has to load its waiting annotations first, so that they get handles 1 to 7 and
// the new caret comes after them, which in a PDF means on top.
TEST_F(NewAnnotations, LieAboveThoseThatStillWaitAndLeaveOtherPagesWaiting) {
    const OpenedPdf lazy(Bytes());
    EditPage(lazy.document, 1);
    // With this origin y counts down from the top edge. The expected rectangle fits a page 300
    // high: 300 - 20 = 280 for its top and 280 - 50 = 230 for its bottom.
    pdfSetOrigin(lazy.document, 1);
    const int32_t caret = pdfCaretAnnot(lazy.document, 10, 20, 100, 50, kRed, 0, nullptr, nullptr, nullptr);
    EXPECT_EQ(pdfGetPageAnnots(lazy.document, 1), (std::vector{1, 2, 3, 4, 5, 6, 7, caret}));
    EXPECT_EQ(Info(lazy.document, caret).rect, (Rect{10, 230, 110, 280}));
    // PageAt counts from 0, unlike the pdf calls, so this is the second page, which nobody has
    // asked about yet.
    EXPECT_TRUE(DocFromHandle(lazy.document)->PageAt(1)->annotationsPending);
}

// Width and height stay at 100 in the first call, so the points only shift by 5 and the foreign
// appearance "/X Do" remains usable. The second call changes the width, and the ink has to be
// drawn again.
TEST_F(NewAnnotations, MovingKeepsTheAppearanceAndResizingDrawsItAnew) {
    ASSERT_TRUE(pdfSetAnnotRect(document, kInk, 5, 0, 100, 100));
    EXPECT_EQ(Info(kInk).strokes, (std::vector<Floats>{{15, 10, 95, 90}, {55, 50, 65, 50}}));
    EXPECT_EQ(SavedFile(Saved(document)).Data("page 1/Annots/5/AP/N"), "/X Do");

    // The width doubles, so a point 90 from the left edge goes to 180 while its y stays 90. That
    // is the "180 90 l" looked for below.
    pdfSetAnnotRect(document, kInk, 0, 0, 200, 100);
    pdfSetAnnotRect(document, kStamp, 0, 0, 200, 100);
    pdfSetAnnotColor(document, kStamp, kAnnotBorderColor, 0, kRed);
    SavedFile file(Saved(document));
    EXPECT_EQ(Info(kInk).rect, (Rect{0, 0, 200, 100}));
    EXPECT_NE(file.Data("page 1/Annots/5/AP/N").find("180 90 l"), std::string::npos);
    // This entry means nothing to an ink annotation and is not even well formed, yet redrawing
    // leaves it as it was.
    EXPECT_EQ(file.Text("page 1/Annots/5/QuadPoints"), "[1 (x)]");
    EXPECT_EQ(file.Data("page 1/Annots/4/AP/N"), "/X Do") << "a stamp's picture is more than its entries";
}

// The ink begins with two strokes and SetInkList appends a third. Setting stroke 0 to nothing
// removes it, and the next call replaces the new stroke 0, so two remain and index 2 is out of
// range.
TEST_F(NewAnnotations, StrokesChangeOneByOne) {
    EXPECT_TRUE(SetInkList(document, kInk, kPoints, 3));
    EXPECT_TRUE(pdfSetInkStroke(document, kInk, 0, nullptr, 0));
    EXPECT_TRUE(pdfSetInkStroke(document, kInk, 0, kPoints + 2, 2));
    EXPECT_FALSE(pdfSetInkStroke(document, kInk, 2, kPoints, 2));
    EXPECT_FALSE(SetInkList(document, kSquare, kPoints, 2));
    EXPECT_EQ(Info(kInk).strokes, (std::vector<Floats>{{200.5, 220, 250, 160}, {150, 150, 200.5, 220, 250, 160}}));
    // The rectangle follows the points with a margin of 1.5 on each side: 150 - 1.5 = 148.5 and
    // 250 + 1.5 = 251.5.
    EXPECT_EQ(Info(kInk).rect, (Rect{148.5, 148.5, 251.5, 221.5}));
    // The strokes are handed out one after the other in a single array, 4 + 6 = 10 floats. A
    // buffer of 5 receives the first five, which cuts into the second stroke.
    Floats some(5);
    int32_t count = 5;
    EXPECT_TRUE(GetInkList(document, kInk, some.data(), &count));
    EXPECT_EQ(some, (Floats{200.5, 220, 250, 160, 150}));
    // Without a buffer the call only reports the size that is needed.
    GetInkList(document, kInk, nullptr, &count);
    EXPECT_EQ(count, 10);
}

// The second opacity replaces the first, giving 0.25 and not 0.8 * 0.25 = 0.2. There is one
// wrapper, and directly inside it the original picture is kept as Unfaded.
TEST_F(NewAnnotations, APictureFadesOnceHoweverOftenItIsAskedTo) {
    for (const double opacity : {0.8, 0.25}) pdfSetAnnotOpacity(document, kStamp, opacity);
    const OpenedPdf again(Saved(document));
    SavedFile faded(Saved(document));
    EXPECT_EQ(faded.Text("page 1/Annots/4/AP/N/Resources/ExtGState/GSa/ca"), "0.25");
    EXPECT_EQ(faded.Data("page 1/Annots/4/AP/N/Resources/XObject/Faded/Resources/XObject/Unfaded"), "/X Do");
    // The reopened document knows nothing but the file, so getting back to full opacity depends on
    // Unfaded having been saved.
    pdfSetAnnotOpacity(again.document, kStamp, 1);
    EXPECT_EQ(SavedFile(Saved(again.document)).Data("page 1/Annots/4/AP/N"), "/X Do");
}

TEST_F(NewAnnotations, AMeasurementHasOneViewportThatFollowsIt) {
    // Joins name, left edge and scale of the first three viewports. A missing entry adds nothing,
    // so the string also shows how many viewports there are and whether one was left behind.
    const auto viewports = [](Handle of) {
        SavedFile file(Saved(of));
        std::string found;
        for (const char* place : {"0", "1", "2"}) {
            for (const char* key : {"/Name", "/BBox/0", "/Measure/R"})
                found += file.Text("page 1/VP/" + (place + std::string(key)));
        }
        return found;
    };
    EditPage(document, 1);
    const int32_t circle = pdfCircleAnnot(document, 20, 20, 200, 200, 1, kNoColor, kRed, 0, nullptr, nullptr, "2 m");
    const TAnnotMeasurement scale{u"ours", 0.5, u"m", u"m\u00B2", 8};
    ASSERT_TRUE(pdfSetAnnotMeasurement(document, circle, &scale));
    // The viewport starts 2 to the left of the circle's x of 20. After the move to 50 it starts at
    // 48, still as a single viewport.
    EXPECT_EQ(viewports(document), "(theirs)0(ours)18(1 = 0.5 m)");

    const OpenedPdf again(Saved(document));
    TAnnotMeasurement read;
    ASSERT_TRUE(pdfGetAnnotMeasurement(again.document, circle, &read));
    EXPECT_TRUE(read.factor == 0.5 && read.areaUnit == scale.areaUnit && read.labelSize == 8);
    pdfSetAnnotRect(again.document, circle, 50, 20, 200, 200);
    EXPECT_EQ(viewports(again.document), "(theirs)0(ours)48(1 = 0.5 m)");
    // Deleting the annotation must take its viewport along; otherwise "(ours)" would still appear
    // in the last string.
    pdfDeleteAnnot(again.document, circle);
    EditPage(again.document, 1);
    EXPECT_EQ(
        pdfSetAnnotMeasure(again.document, pdfAddViewport(again.document, "own", 7, 7, 9, 9), 2, "in", "in", "sq"), 1);
    EXPECT_EQ(viewports(again.document), "(theirs)0(own)7(1 = 2 in)");
}

TEST_F(NewAnnotations, AMeasurementIsRightBesideARemarkToo) {
    EditPage(document, 1);
    // Lines of 100 and 200 points, so that the measured results differ.
    const float shorter[] = {20, 20, 120, 20}, longer[] = {20, 20, 220, 20};
    const int32_t line = pdfPolyLineAnnot(document, shorter, 2, 1, 0, 0, kNoColor, kRed, 0, nullptr, nullptr, nullptr);
    const TAnnotMeasurement scale{u"ours", 0.5, u"m", u"m\u00B2", 8};
    ASSERT_TRUE(pdfSetAnnotMeasurement(document, line, &scale));
    const std::u16string result = Info(line).contents;
    EXPECT_TRUE(pdfSetAnnotVertices(document, line, longer, 2));
    const std::u16string twice = Info(line).contents;
    EXPECT_NE(twice, result);
    // A remark after a comma can be told apart from the result, so only the result in front of it
    // is renewed. "2 steps" runs straight on from the result, which can then no longer be
    // recognised, and the whole text stays as the user wrote it.
    for (const std::u16string remark : {u", as built", u"2 steps"}) {
        pdfSetAnnotString(document, line, kAnnotContents, (twice + remark).c_str());
        EXPECT_TRUE(pdfSetAnnotVertices(document, line, shorter, 2));
        EXPECT_EQ(Info(line).contents, (remark[0] == u',' ? result : twice) + remark);
        // Goes back to the longer line, because the next round writes contents that begin with
        // that line's result.
        EXPECT_TRUE(pdfSetAnnotVertices(document, line, longer, 2));
    }
}

TEST_F(NewAnnotations, TheStyleOfAFreeTextReadsBackAtAnyAngle) {
    // The values are given by position, so they must stay in the order in which TFreeTextStyle
    // declares its fields.
    TFreeTextStyle style{u"Carlito", 15.5,         kGreen, true,   true, true, true, kSubscript, kFreeTextJustified,
                         2,          kListNumbers, 1.5,    3,      4,    0.5,  2,    -1,         80,
                         0xEEEEEE,   kRed,         2,      {6, 4}, 2};
    const Rect box{150, 150, 210, 350};
    EditPage(document, 2);
    // The text is made at 9 by 9 and gets its real box together with the style. The rectangle then
    // grows to take in the callout's anchor, so the box has to be recovered separately when it is
    // read back.
    for (const double rotation : {0, 45, -90, 180}) {
        style.rotation = rotation;
        const int32_t text = pdfFreeTextAnnot(document, 150, 150, 9, 9, nullptr, kText, 0);
        pdfSetFreeTextStyle(document, text, &style, &box);
        pdfSetFreeTextCallout(document, text, 380, 480, 20, kEndingOpenArrow);
        EXPECT_TRUE(Info(text).rect.Contains({380, 480}));
        const OpenedPdf again(Saved(document));
        TFreeTextStyle read;
        Rect readBox;
        ASSERT_TRUE(pdfGetFreeTextStyle(again.document, text, &read, &readBox));
        EXPECT_TRUE(read == style) << rotation;
        // Turning the box and writing it as decimal numbers costs a little precision, hence the
        // tolerance.
        EXPECT_NEAR(readBox.x0, box.x0, 1e-4);
        EXPECT_NEAR(readBox.y1, box.y1, 1e-4);
    }
    // The line leaves the side that is nearest to its anchor, and follows the box but for that.
    const int32_t callout = kFreeText + 1;
    // Anchor, knee, then the point on the box: x = 210 is its right side, y = 250 the middle of
    // 150 and 350, and the knee stands 20 further out at 230.
    EXPECT_EQ(Info(callout).vertices, (Floats{380, 480, 230, 250, 210, 250}));
    style.rotation = 0;
    const Rect moved{200, 160, 280, 260};
    pdfSetFreeTextStyle(document, callout, &style, &moved);
    // The same rule for the moved box: 280 + 20 = 300, and y is the middle of 160 and 260.
    EXPECT_EQ(Info(callout).vertices, (Floats{380, 480, 300, 210, 280, 210}));
}

TEST_F(NewAnnotations, AFreeTextOfAnotherProgramShowsItsNewTextInItsOldStyle) {
    // Fading and unfading must give back the other program's own picture. Only the new text below
    // is a reason to draw it again.
    pdfSetAnnotOpacity(document, kFreeText, 0.5);
    pdfSetAnnotOpacity(document, kFreeText, 1);
    EXPECT_EQ(SavedFile(Saved(document)).Data("page 1/Annots/6/AP/N"), "/X Do");
    pdfSetAnnotString(document, kFreeText, kAnnotContents, "Z");
    SavedFile file(Saved(document));
    const std::string shown = file.Data("page 1/Annots/6/AP/N");
    // The border colour, text colour and size were the annotation's own before; 5A is the
    // character code of "Z".
    for (const char* part : {"1 0 0 RG", "0 0 1 rg", " 14 Tf", "<5A>"})
        EXPECT_NE(shown.find(part), std::string::npos) << part;
    EXPECT_NE(file.Text("page 1/Annots/6/AP/N/Resources/Font").find("Times-Italic"), std::string::npos);
    // The rich text still held the old wording and would contradict the new contents, so it is
    // gone.
    EXPECT_EQ(file.Text("page 1/Annots/6/RC"), "");
}

TEST_F(NewAnnotations, AWordThatJustMissesItsLineIsStillShown) {
    pdfSetAnnotString(document, kFreeText, kAnnotContents, "ZZZ ZZZ");  // 50 points wide
    pdfSetAnnotRect(document, kFreeText, 0, 0, 51, 17);
    // 5A205A is "Z Z", so the space and the second word follow in the same string and the line was
    // not broken.
    EXPECT_NE(SavedFile(Saved(document)).Data("page 1/Annots/6/AP/N").find("5A205A"), std::string::npos);
}

// Lays text out without making an annotation and checks positions, line breaks and list numbers.
// Courier letters are 6 wide at size 10; with 4 of spacing and half the width that makes 5.
TEST_F(NewAnnotations, FreeTextIsLaidOutAsItsStyleSays) {
    TFreeTextStyle style{.font = u"Courier",
                         .size = 10,
                         .alignment = kFreeTextRight,
                         .indent = 1,
                         .list = kListNumbers,
                         .lineSpacing = 2,
                         .spaceBefore = 3,
                         .spaceAfter = 4,
                         .charSpacing = 4,
                         .horizontalScale = 50,
                         .dashes = {}};
    // Each letter is 5 wide; 2 + 18 + 13 stand before the text, with the number's own gap of 3, and 2 behind it, which
    // leaves room for six.
    TFreeTextLayout layout;
    // The final line break opens a third, empty paragraph, which still gets its number.
    ASSERT_TRUE(pdfLayoutFreeText(document, u"ab cdefghij\r\nk\n", &style, 66, 100, &layout));
    std::string lines;
    for (const TFreeTextLine& line : layout.lines) {
        const std::u16string text = line.marker + line.text;
        // Copying char by char is enough here since the text and the numbers are plain ASCII.
        lines += std::string(text.begin(), text.end()) + "@" + std::to_string(std::lround(line.x)) + "," +
                 std::to_string(std::lround(line.baseline)) + " ";
    }
    // Right-aligned lines end at 66 - 2 = 64, so "ab" starts at 54 and six letters at 34. Lines
    // are 10 * 2 = 20 apart, and a new paragraph adds 4 + 3, which gives 50 - 27 = 23. The last
    // baseline, -4, is below the box, so lines that do not fit are still returned.
    EXPECT_EQ(lines, "1.ab@54,90 cdefgh@34,70 ij@54,50 2.k@59,23 3.@64,-4 ");
    EXPECT_NEAR(layout.neededHeight, 108, 0.1);
    // 33 in front, 30 for the six letters and 2 behind.
    EXPECT_NEAR(layout.neededWidth, 65, 0.1);
    TFreeTextLayout other;
    // A carriage return with a line feed is one break. Counted as two, the six paragraphs would
    // become eleven, and the number "10." would need more room.
    pdfLayoutFreeText(document, u"a\r\nb\r\nc\r\nd\r\ne\r\nf", &style, 500, 100, &layout);
    pdfLayoutFreeText(document, u"a\nb\nc\nd\ne\nf", &style, 500, 100, &other);
    EXPECT_EQ(layout.neededWidth, other.neededWidth);
}

TEST_F(NewAnnotations, WebLinksTakeTheDocumentsHighlightMode) {
    TTavroPdfDoc& doc = *DocFromHandle(document);
    // Inverting is what a PDF viewer does without the entry, so no /H is written for it. The first
    // pair is spelled out because the type of the list is deduced from it.
    for (const auto& [mode, name] :
         {std::pair(kLinkUnchanged, "N"), {kLinkInverted, ""}, {kLinkOutlined, "O"}, {kLinkPushed, "P"}}) {
        doc.annotDefaults->linkHighlightMode = mode;
        const int32_t link = AddWebLink(doc, *doc.PageAt(0), {1, 2, 3, 4}, "http://x");
        EXPECT_EQ(GetNameStr(doc.annots->Find(link)->dict->Get("H")), name);
    }
}

TEST_F(NewAnnotations, AStampKeepsTheLanguageInWhichItWasMade) {
    TTavroPdfDoc& doc = *DocFromHandle(document);
    EditPage(document, 2);
    doc.annotDefaults->stampLanguage = "de";
    const int32_t stamp = pdfStampAnnot(document, 4, 10, 10, 150, 50, u"", u"", u"");
    // The default changes before the resize, which draws the stamp again. The hexadecimal text
    // spells "ENTWURF", so the redrawing used the stamp's own language and not the current
    // default.
    doc.annotDefaults->stampLanguage = "FR";
    pdfSetAnnotRect(document, stamp, 20, 20, 200, 60);
    pdfCloseOpenPage(document);
    const std::string entwurf = "<454E5457555246>";
    EXPECT_NE(SavedFile(Saved(document)).Data("page 2/Annots/0/AP/N").find(entwurf), std::string::npos);
}

// Puts four kinds of link on the second page and then moves and deletes pages. A link to a page
// holds on to the page itself and not to its number.
TEST_F(NewAnnotations, LinksLeadToTheirPageWhereverThatGoes) {
    TTavroPdfDoc& doc = *DocFromHandle(document);
    pdfAppendPage(document);
    pdfCloseOpenPage(document);
    const Rect rect{1, 2, 3, 4};
    TTavroPdfPage& page = *doc.PageAt(1);
    AddPageLink(doc, page, rect, *doc.PageAt(2));
    AddNamedLink(doc, page, rect, "there");
    EXPECT_EQ(pdfGetAnnotType(document, AddWebLink(doc, page, rect, "http://x")), kTypeWebLink);
    AddFileLink(doc, page, rect, "b.pdf");
    // The last page becomes the first, which pushes the page with the links from 2 to 3.
    pdfMovePage(document, 3, 1);
    EXPECT_EQ(PageLinks(doc, 3).at(0).page, 1);
    SavedFile file(Saved(document));
    EXPECT_TRUE(file.IsSame("page 3/Annots/0/Dest/0", "page 1"));
    EXPECT_EQ(file.Text("page 3/Annots/1/Dest"), "(there)");
    // A page of another file cannot be referred to as an object, so it is given as an index that
    // counts from 0.
    EXPECT_EQ(file.Text("page 3/Annots/3/A/D"), "[0 /Fit]");
    pdfDeletePage(document, 1);
    // The target page is gone, and its link, now on page 2, has lost its destination instead of
    // keeping the deleted page in the file.
    EXPECT_EQ(SavedFile(Saved(document)).Text("page 2/Annots/0/Dest"), "");
}

TEST_F(NewAnnotations, ArtworkAndMediaBringTheirData) {
    TTavroPdfDoc& doc = *DocFromHandle(document);
    Artwork3D artwork;
    artwork.model = "model";
    artwork.instantiateScript = "script";
    artwork.views.resize(2);
    artwork.views[1].renderMode = 14;
    artwork.views[1].lighting = 12;
    artwork.views[1].projection = {true, 2, 0, 30};
    artwork.defaultView = 1;
    artwork.activation.emplace();
    Add3DAnnot(doc, *doc.PageAt(1), {0, 0, 9, 9}, artwork);
    // The assets are handed over out of order. A name tree has to be sorted, so "a" comes first
    // and the file at index 1, right after its name, is the one with "first".
    AddRichMediaAnnot(doc, *doc.PageAt(1), {0, 0, 9, 9}, {{"b", "second"}, {"a", "first"}});
    // The watermark belongs to the second page and is shown on the first too. Both pages refer to
    // one object: it is the eighth entry there and the third here.
    ASSERT_TRUE(ShowAnnotOnPage(doc, AddWatermarkAnnot(doc, *doc.PageAt(1), {0, 0, 9, 9}), *doc.PageAt(0)));
    SavedFile file(Saved(document));
    EXPECT_TRUE(file.IsSame("page 1/Annots/7", "page 2/Annots/2"));
    EXPECT_EQ(file.Data("page 2/Annots/0/3DD"), "model");
    EXPECT_EQ(file.Data("page 2/Annots/0/3DD/OnInstantiate"), "script");
    EXPECT_EQ(file.Text("page 2/Annots/0/3DV"), "1");
    EXPECT_EQ(file.Text("page 2/Annots/0/3DD/VA/1/RM/Subtype"), "/Wireframe");
    // This lighting value leads to no entry in the file.
    EXPECT_EQ(file.Text("page 2/Annots/0/3DD/VA/1/LS"), "");
    EXPECT_EQ(file.Text("page 2/Annots/0/3DD/VA/1/P"), "<< /Type /3DProjection /Subtype /P /CS /Min /FOV 30 >>");
    EXPECT_EQ(file.Text("page 2/Annots/0/3DA"),
              "<< /Type /3DActivation /A /PO /AIS /I /D /PC /DIS /U /TB false /NP false >>");
    EXPECT_EQ(file.Data("page 2/Annots/1/RichMediaContent/Assets/Names/1/EF/F"), "first");
}

}  // namespace
}  // namespace tavro
