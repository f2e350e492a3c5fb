/*
 * Checks the geometry of annotation shapes and what their painters leave in a bitmap. The geometry
 * tests compare computed labels, outlines and point lists with values worked out by hand, and the
 * painting tests draw on a grey bitmap from a shared fixture and look at single pixels.
 */
#include <gtest/gtest.h>

#include "app/annotwriters/geometry/measuring.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_outline.h"
#include "app/annotwriters/painting/icon_painter.h"
#include "app/annotwriters/painting/outline_painter.h"
#include "platform/ui/gdi.h"

namespace rireriredor::tools {
namespace {

TEST(Measuring, LabelsAreInTheChosenUnitAndScale) {
    // At 72 points to the inch the line is 2 inches, or 50.80 mm. A ratio of 0 means true size;
    // with 2.5 each inch counts as 2.5 m, which gives 5.00 m, and with 3 the square inch becomes 3
    // x 3 = 9 m². An unknown unit keeps its name and the number of inches. The perimeter is not
    // closed, so the four points of the square have three sides.
    const std::vector<PdfPt> twoInches{{0, 0}, {144, 0}}, square{{0, 0}, {72, 0}, {72, 72}, {0, 72}};
    const struct {
        ToolKind kind;
        std::vector<PdfPt> points;
        const char16_t* unit;
        double ratio;
        const char16_t* label;
    } cases[] = {{ToolKind::Distance, twoInches, u"inch", 0, u"2.00 inch"},
                 {ToolKind::Distance, twoInches, u"mm", 0, u"50.80 mm"},
                 {ToolKind::Distance, twoInches, u"league", 0, u"2.00 league"},
                 {ToolKind::Distance, twoInches, u"m", 2.5, u"5.00 m"},
                 {ToolKind::Perimeter, square, u"inch", 0, u"3.00 inch"},
                 {ToolKind::AreaPolygon, square, u"m", 3, u"9.00 m\u00B2"},
                 {ToolKind::AreaPolygon, twoInches, u"inch", 0, u"0.00 inch\u00B2"},
                 {ToolKind::AreaCircle, {}, u"inch", 0, u"0.79 inch\u00B2"}};
    for (const auto& each : cases) {
        ToolStyle style;
        SetMeasureUnit(style, each.unit, each.ratio);
        // The box matters for the circle, which has no points: a diameter of one inch gives
        // 3.14159 / 4, or 0.79.
        EXPECT_EQ(MeasureLabelOf(each.kind, each.points, {0, 0, 72, 72}, style), each.label);
    }
}

TEST(Outlines, ADistanceReadsUprightWhicheverWayItIsDrawn) {
    // A line drawn to the left reads at 0 and not at 180 degrees, so the label is never upside
    // down. At 90.57 degrees it still counts as upright and is not flipped to -89.43, so a small
    // tremble does not turn the label round. The leader stands 14 points square to the line, above
    // a level one and to the right of an upright one.
    const struct {
        PdfPt to;
        double angle;
        PdfPt leader;
    } cases[] = {{{100, 0}, 0, {0, 14}},
                 {{-100, 0}, 0, {0, 14}},
                 {{0, 100}, 90, {14, 0}},
                 {{0, -100}, 90, {14, 0}},
                 // A hand is never quite steady.
                 {{1, 100}, 89.43, {14, -0.14}},
                 {{-1, 100}, 90.57, {14, 0.14}},
                 {{20, -100}, -78.69, {13.73, 2.75}}};
    for (const auto& each : cases) {
        const ShapeOutline outline = DistanceOutline({}, each.to, 1, {}, u"0123456789", 10, 14);
        EXPECT_NEAR(outline.labelAngle, each.angle, 0.01);
        EXPECT_LT(PointDistance(outline.handles.at(2), each.leader), 0.01);
        EXPECT_NEAR(std::max(outline.labelBox.Width(), outline.labelBox.Height()), 61, 2);
    }
}

TEST(Outlines, AnArrowHasAHeadWhereALineHasNone) {
    const std::vector<PdfPt> ends{{0, 0}, {100, 0}};
    EXPECT_EQ(OutlineForKind(ToolKind::Line, ends, {}, {}).parts.size(), 1u);
    const ShapeOutline arrow = OutlineForKind(ToolKind::Arrow, ends, {}, NewShape(ToolKind::Arrow, 1, {}).style);
    ASSERT_EQ(arrow.parts.size(), 2u);
    // The head reaches 9 points back from the tip at x = 100 and 4.5 to either side.
    EXPECT_EQ(BoundsOf(arrow.parts[1].points), (PdfRect{91, -4.5, 100, 4.5}));
}

TEST(Outlines, DistanceIsToTheLineNotToWhatItEncloses) {
    // A point inside is measured to the nearest edge: (50, 35) is 5 below the top of the ellipse,
    // and its centre is 20 from top and bottom. The rectangle has its corners swapped and must
    // still work. Past the end of a line the distance is to the end point, here a triangle of 3, 4
    // and 5.
    EXPECT_DOUBLE_EQ(OutlineDistance(EllipseOutline({0, 0, 100, 40}, 1), {50, 35}), 5);
    EXPECT_DOUBLE_EQ(OutlineDistance(EllipseOutline({0, 0, 100, 40}, 1), {50, 20}), 20);
    EXPECT_DOUBLE_EQ(OutlineDistance(RectOutline({100, 40, 0, 0}, 1), {3, 20}), 3);
    EXPECT_DOUBLE_EQ(OutlineDistance(LineOutline({0, 0}, {10, 0}, 1, {}), {13, 4}), 5);
}

TEST(Figures, HaveAsManyPointsAsTheirSizeNeeds) {
    // The number of steps grows with the size between a floor of 24 and a ceiling of 360, and the
    // closing point adds one. At a width of 400 there are 314 steps, which is 3.14159 x 400 / 4.
    EXPECT_EQ(ArcPoints({0, 0, 10, 4}).size(), 25u);
    EXPECT_EQ(ArcPoints({0, 0, 400, 4}).size(), 315u);
    EXPECT_EQ(ArcPoints({0, 0, 1000, 4}).size(), 361u);
    // A radius of 6 does not fit twice into a width of 8 and is cut to 4. Both ends become half
    // circles, so the outline starts at the middle of the top and its straight sides are 30 - 8 =
    // 22 long.
    const std::vector<PdfPt> narrow = RoundedRectPoints({0, 0, 8, 30}, 6);
    ASSERT_EQ(narrow.size(), 29u);
    EXPECT_LT(PointDistance(narrow.front(), {4, 30}), 1e-9);
    EXPECT_NEAR(PolylineLength(narrow, false), 2 * 22 + 2 * 3.14159 * 4, 0.1);
}

TEST(Figures, TheResizeCursorTurnsWithTheShape) {
    // Opposite directions share a cursor, so four indices in steps of 45 degrees cover half a
    // turn. The direction (-1, 0.1) is at about 174 degrees, rounds to 180 and is 0 again; (1, 1)
    // turned by -90 lies at -45, the same axis as 135, which is 3.
    EXPECT_EQ(ResizeCursorIndex(1, 0, 90), 2);
    EXPECT_EQ(ResizeCursorIndex(1, 1, 0), 1);
    EXPECT_EQ(ResizeCursorIndex(1, -1, 0), 3);
    EXPECT_EQ(ResizeCursorIndex(-1, 0.1, 0), 0);
    EXPECT_EQ(ResizeCursorIndex(1, 1, -90), 3);
}

class Painting : public testing::Test {
  protected:
    static constexpr int kSide = 100;
    Painting() {
        BITMAPINFO format;
        format.bmiHeader.biWidth = kSide;
        // A negative height stores the top row first, so RgbAt can use y as the row without
        // turning it round.
        format.bmiHeader.biHeight = -kSide;
        bitmap_ = CreateDIBSection(nullptr, &format, DIB_RGB_COLORS, &pixels_, nullptr, 0);
        std::fill_n(static_cast<uint32_t*>(pixels_), kSide * kSide, 0xFF808080);
        SelectObject(dc, bitmap_);
    }
    ~Painting() override {
        // GDI does not delete a bitmap that is still selected into a device context, so the
        // context goes first.
        DeleteDC(dc);
        DeleteObject(bitmap_);
    }
    // A pixel reads as 0xRRGGBB, while a GDI colour is 0xBBGGRR: red passed as 0x0000FF is found
    // here as 0xFF0000.
    uint32_t RgbAt(int x, int y) const { return static_cast<uint32_t*>(pixels_)[y * kSide + x] & 0xFFFFFF; }

    const HDC dc = CreateCompatibleDC(nullptr);
    const Painter painter{dc, 96};

  private:
    HBITMAP bitmap_;
    void* pixels_ = nullptr;
};

TEST_F(Painting, AnIconStandsUprightInItsColour) {
    DrawIconProgram(painter, {0, 0, kSide, kSide}, NoteIconProgram(tavro::kNoteInsert), 0x0000FF);
    EXPECT_EQ(RgbAt(25, 78), 0xFF0000u);
    EXPECT_EQ(RgbAt(25, 22), 0x808080u);
    EXPECT_EQ(RgbAt(50, 85), 0x404040u);
    EXPECT_FALSE(DrawIconStream(painter, {}, "0 0 m 9 9 l n", 0));
}

TEST_F(Painting, TheLabelOfAnUprightLineIsTurnedWithIt) {
    PaintShapeOutline(painter, DistanceOutline({50, 0}, {50, 100}, 1, {}, u"HHHHHHHH", 10, 0), {}, {});
    int inkAlong = 0, inkAcross = 0;
    // Both bands start 15 pixels from the middle. Down the line a pixel counts unless it is white,
    // to the right of it unless it is still the grey of the fixture, so a label that stayed level
    // would show up in inkAcross.
    for (int far = 15; far < 25; ++far) {
        for (int near = -3; near <= 3; ++near) {
            inkAlong += RgbAt(50 + near, 50 + far) != 0xFFFFFF;
            inkAcross += RgbAt(50 + far, 50 + near) != 0x808080;
        }
    }
    EXPECT_GT(inkAlong, 10);
    EXPECT_EQ(inkAcross, 0);
}

}  // namespace
}  // namespace rireriredor::tools
