/*
 * Writes annotation shapes into small PDFs built in memory, reads them back and compares the two.
 * Samples supplies the shapes, the EveryKind tests put them through pages with different turns,
 * crops and units, and ExpectAlike decides what has to agree and how closely. The remaining tests
 * check that a shape that cannot be made leaves no trace, and that a change of style keeps the
 * rest of the annotation.
 */
#include <gtest/gtest.h>

#include "app/annotwriters/document/read_shape.h"
#include "app/annotwriters/geometry/measuring.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/annotwriters/writers/annot_style.h"
#include "app/annotwriters/writers/write_shape.h"
#include "engine/api/save.h"
#include "opened_pdf.h"
#include "platform/base/files.h"
#include "platform/base/text.h"
#include "small_pdf.h"

namespace rireriredor::tools {
namespace {

using enum ToolKind;

// The entries go as they are into the page dictionary, so a test can turn or crop the page or give
// it annotations. The order of the list sets the object numbers that the references use: catalog
// 1, page tree 2, page 3, content 4.
std::string OnePage(const std::string& entries, const std::string& content = "") {
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                     "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R"
                     "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>" +
                         entries + ">>",
                     PdfStreamText(content)});
}

std::string Saved(tavro::Handle document) {
    uint64_t length = 0;
    const void* bytes = tavro::pdfSaveCopyToMemory(document, &length);
    // Copied by length, as a PDF can hold zero bytes that would end a plain C string.
    return {static_cast<const char*>(bytes), length};
}

// One of every kind that the writers know, in a style that differs from the usual one in all that counts.
std::vector<Created> Samples() {
    ToolStyle style;
    style.opacity = 0.5;
    style.fillColor = style.boxFillColor = 0x00FF00;
    style.lineWidth = style.inkWidth = style.fsLineWidth = style.boxLineWidth = 3;
    style.lineStyle = style.boxLineStyle = 4;
    style.lineStartEnding = style.measureEndEnding = tavro::kEndingDiamond;
    // The three channels differ, so a swap of red and blue would be noticed.
    style.boxBorderColor = 0x112233;
    style.noteIcon = tavro::kNoteKey;
    style.attachIcon = tavro::kAttachPaperclip;
    style.bold = true;
    style.rotation = 30;
    SetMeasureUnit(style, u"m", 2);
    const PdfRect box{100, 200, 220, 260};
    std::vector<Created> shapes;
    // Kinds are walked by number, so a new one placed before SelectAnnot is tested without being
    // listed here. Those without a shape, and stamps, are passed over.
    for (int32_t number = 1; number < static_cast<int32_t>(SelectAnnot); ++number) {
        Created shape = NewShape(static_cast<ToolKind>(number), 1, style);
        if (shape.shape == ShapeType::None || IsStampKind(shape.kind)) continue;
        // This is the general case. The lines below replace it for kinds that need other geometry,
        // so they have to come after it.
        shape.rects = {box};
        // The letters beyond ASCII show whether the text survives its encoding in the file.
        if (shape.type == tavro::kTypeFreeText || shape.kind == Note || shape.kind == ReplaceText)
            shape.text = u"Gr\u00FC\u00DFe";
        if (shape.kind == Callout) shape.points = {{40, 100}};
        // The box of an icon is computed from its place, here and for the attachment below, in
        // place of the general one.
        if (shape.kind == Note) shape.rects = {NoteBox({100, 260})};
        if (shape.kind == FileAttachment) shape.rects = {AttachmentBox({100, 260}, style.attachIcon)};
        if (shape.shape == ShapeType::MarkupShape) SetMarkupLines(shape, std::array<TextQuad, 1>{QuadOfBox(box)});
        if (GestureOf(shape.kind) == Gesture::Vertices || shape.type == tavro::kTypeLine || shape.kind == Pencil) {
            shape.points = {{100, 200}, {220, 260}, {150, 210}};
            // A line has two ends, so it loses the third point; the other kinds keep all three.
            shape.points.resize(shape.type == tavro::kTypeLine ? 2 : 3);
            shape.rects.clear();
        }
        // The block above has just cleared the box of the pencil, which needs the bounds of its
        // points.
        if (shape.kind == Pencil) shape.rects = {BoundsOf(shape.points)};
        if (shape.kind == FsSignDraw || shape.kind == FsSignSaved) shape.points = {{100, 200}, {220, 260}};
        shape.attachmentName = u"notes.txt";
        shape.attachment = std::make_shared<const std::string>("attached");
        RebuildFsMark(shape);
        shapes.push_back(shape);
    }
    return shapes;
}

// Allows 0.05 points for positions, since numbers are rounded when they are written to the file.
// The kind goes into the trace because the samples are compared in a loop, where a bare failure
// would not tell which one it was.
void ExpectAlike(const Created& read, const Created& wanted) {
    SCOPED_TRACE(base::EncodeUtf8(ToolKindTag(wanted.kind)));
    EXPECT_EQ(read.kind, wanted.kind);
    EXPECT_EQ(read.shape, wanted.shape);
    // Must end the comparison when the counts differ, as the loop below indexes both lists.
    ASSERT_EQ(read.points.size(), wanted.points.size());
    for (size_t i = 0; i < read.points.size(); ++i) EXPECT_LT(PointDistance(read.points[i], wanted.points[i]), 0.05);
    for (size_t i = 0; i < 4; ++i)
        EXPECT_LT(PointDistance(CornersOf(read.Box())[i], CornersOf(wanted.Box())[i]), 0.05) << "corner " << i;
    EXPECT_NEAR(read.style.opacity, wanted.style.opacity, 1e-3);
    if (wanted.type == tavro::kTypeFreeText) {
        EXPECT_EQ(read.text, wanted.text);
        EXPECT_NEAR(read.style.rotation, wanted.style.rotation, 0.01);
        EXPECT_EQ(read.style.bold, wanted.style.bold);
        // Other free text is done here: neither its box style nor the look compared below is
        // checked.
        if (!IsTextKind(wanted.kind)) return;
        EXPECT_EQ(read.style.boxLineStyle, wanted.style.boxLineStyle);
        EXPECT_EQ(read.style.boxFillColor, wanted.style.boxFillColor);
    }
    // Compares the look that results for the kind and not the whole ToolStyle, which also has
    // fields that this kind does not use and that cannot come back from the file.
    const AnnotStyle look = AnnotStyleOf(read), wantedLook = AnnotStyleOf(wanted);
    EXPECT_EQ(look.color, wantedLook.color);
    EXPECT_EQ(look.fillColor, wantedLook.fillColor);
    EXPECT_EQ(look.lineStyle, wantedLook.lineStyle);
    EXPECT_EQ(look.endings, wantedLook.endings);
    EXPECT_EQ(look.icon, wantedLook.icon);
    if (!IsMarkupKind(wanted.kind) && wanted.shape != ShapeType::IconShape) {
        EXPECT_NEAR(look.width, wantedLook.width, 0.01);
    }
    if (IsMeasureKind(wanted.kind)) {
        // The label is worked out anew and not taken from the wanted shape, whose text is stale
        // after an edit has moved its points or changed its unit. This way the test shows that the
        // written label follows the change.
        EXPECT_EQ(read.text, MeasureLabelOf(wanted.kind, wanted.points, wanted.Box(), read.style));
        EXPECT_NEAR(read.style.scaleRatio, wanted.style.scaleRatio, 1e-3);
    }
}

class EveryKind : public testing::TestWithParam<const char*> {
  protected:
    // Declared before the page, which is built from its document, as members are initialised in
    // this order.
    const OpenedPdf pdf{OnePage(GetParam())};
    const AnnotPage page{pdf.document, 1};
};
// Each entry changes how page coordinates relate to what is seen: a quarter turn with a crop box
// that does not start at 0, a half turn, and three quarters with units of 2/72 inch. The plain
// page comes first for comparison.
INSTANTIATE_TEST_SUITE_P(Pages, EveryKind,
                         testing::Values("", "/Rotate 90/CropBox[50 70 550 750]", "/Rotate 180",
                                         "/Rotate 270/UserUnit 2"));

TEST_P(EveryKind, IsTheSameShapeWhenTheFileIsOpenedAgain) {
    const std::vector<Created> samples = Samples();
    // The expected number depends on the kind, yet reading has to give back one shape for each
    // sample, in the order of writing.
    for (const Created& shape : samples) EXPECT_EQ(WriteShape(page, shape).size(), AnnotCountOfKind(shape.kind));
    // Opened from the saved bytes, so nothing that the first document holds in memory can stand in
    // for what was written.
    const OpenedPdf again(Saved(pdf.document));
    const std::vector<Created> read = ReadPageShapes({again.document, 1});
    ASSERT_EQ(read.size(), samples.size());
    for (size_t i = 0; i < read.size(); ++i) ExpectAlike(read[i], samples[i]);
}

TEST_P(EveryKind, IsChangedInPlace) {
    // The edits run one after another on the same annotation, so the stretch works on the moved
    // shape and the new style on the stretched one.
    const std::function<void(Created&)> edits[] = {[](Created& shape) { OffsetShape(shape, 30, -20); },
                                                   [](Created& shape) {
                                                       if (IsResizableShape(shape))
                                                           StretchShape(shape, ShapeBounds(shape), {60, 90, 90, 110});
                                                   },
                                                   [](Created& shape) {
                                                       // The member pointers pick the colour and width
                                                       // fields that the kind uses, so one edit serves all
                                                       // kinds.
                                                       shape.style.*ColorFieldOf(shape.kind) = 0xFF00FF;
                                                       shape.style.*WidthFieldOf(shape.kind) = 6;
                                                       shape.style.fillColor = shape.style.boxFillColor = kNoColor;
                                                       shape.style.lineStyle = shape.style.boxLineStyle = kLineSolid;
                                                       shape.style.rotation = 90;
                                                       SetMeasureUnit(shape.style, u"ft", 10);
                                                   }};
    for (const Created& sample : Samples()) {
        const int32_t handle = WriteShape(page, sample).at(0);
        for (const auto& edit : edits) {
            // Read from the document and not taken from the sample, so each change starts from the
            // state that the last one left there.
            const Created before = ReadShape(pdf.document, handle).value();
            Created after = before;
            edit(after);
            EXPECT_TRUE(ChangeShape(page, before, after));
            // Reads through the handle from before the change, which fails if the annotation was
            // replaced by a new one.
            ExpectAlike(ReadShape(pdf.document, handle).value(), after);
        }
    }
}

TEST(Writing, WhatCannotBeMadeLeavesNothing) {
    const OpenedPdf pdf(OnePage(""));
    // Each case lacks something its kind needs: a rectangle only half a point wide, a polygon of
    // two corners, a perimeter and a pencil line of one point, a highlight with an empty box and
    // an attachment without a file. The eraser makes no annotation at all.
    const struct {
        ToolKind kind;
        std::vector<PdfPt> points;
        PdfRect box;
    } cases[] = {{ToolKind::Rectangle, {}, {0, 0, 0.5, 50}},
                 {ToolKind::Polygon, {{0, 0}, {9, 9}}, {}},
                 {Perimeter, {{0, 0}}, {}},
                 {Pencil, {{0, 0}}, {}},
                 {Highlight, {}, {}},
                 {FileAttachment, {}, {0, 0, 14, 20}},
                 {Eraser, {}, {0, 0, 9, 9}}};
    for (const auto& each : cases) {
        Created shape = NewShape(each.kind, 1, {});
        shape.points = each.points;
        shape.rects = {each.box};
        EXPECT_TRUE(WriteShape({pdf.document, 1}, shape).empty());
    }
    EXPECT_TRUE(tavro::pdfGetPageAnnots(pdf.document, 1).empty());
    // A write that gives up must also close the page it may have opened.
    EXPECT_FALSE(tavro::pdfHasOpenPage(pdf.document));
}

TEST(Restyling, LeavesAloneWhatItWasNotAskedFor) {
    // Opacity, note text and an uncommon dash pattern are there to be kept. The link must be
    // passed over by ReadPageShapes, which is why a single shape is expected.
    const OpenedPdf pdf(
        OnePage("/Annots[<</Subtype/Square/Rect[10 10 90 60]/C[1 0 0]/IC[0 1 0]/CA .4/Contents(why)"
                "/BS<</W 2/S/D/D[7 1]>>>> <</Subtype/Link/Rect[0 0 9 9]>>]"));
    const AnnotPage page(pdf.document, 1);
    const std::vector<Created> shapes = ReadPageShapes(page);
    ASSERT_EQ(shapes.size(), 1u);
    Created restyled = shapes[0];
    restyled.style.strokeColor = 0xFF0000;
    restyled.style.fillColor = kNoColor;
    ASSERT_TRUE(ChangeShape(page, shapes[0], restyled));
    tavro::TAnnotationInfo info;
    tavro::pdfGetAnnotInfo(pdf.document, restyled.Handle(), &info);
    EXPECT_EQ(info.color, 0xFF0000);
    EXPECT_EQ(info.interiorColor, kNoColor);
    EXPECT_FLOAT_EQ(info.opacity, 0.4f);
    // The dashes must come back as 7 and 1, not as the pattern of some line style.
    EXPECT_EQ(info.dashes, (std::vector<float>{7, 1}));
    EXPECT_EQ(info.contents, u"why");
    EXPECT_EQ(info.rect, (PdfRect{10, 10, 90, 60}));
}

}  // namespace
}  // namespace rireriredor::tools
