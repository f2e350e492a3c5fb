/*
 * Measures what the rasterizer, the flattener, the stroker and the painter produce against areas
 * and colours worked out by hand. Outlines become a PolygonList, either directly through Shape or
 * through Flatten and StrokePath, and Coverage rasterizes that into a mask whose sum is the area
 * in pixels. Single pixels are checked where an area alone could hide a shift. The last tests
 * leave geometry behind and paint through clips and blend modes.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "engine/render/content/render_scratch.h"
#include "engine/render/raster/canvas.h"
#include "engine/render/raster/stroker.h"

namespace tavro {
namespace {

constexpr IntRect kArea{0, 0, 40, 40};

// The share of the covered area in pixels, and the coverage of single ones.
struct Coverage {
    // One rasterizer runs the shape twice and the mask is cleared in between, so what is measured
    // is the second run; anything left over from the first would spoil it. Spans are half open and
    // written without a bounds check, so they must stay inside the area.
    explicit Coverage(const PolygonList& shape, FillRule rule = FillRule::NonZero, const IntRect& area = kArea)
        : mask(area) {
        Rasterizer rasterizer;
        for (int pass = 0; pass < 2; ++pass) {  // the second one finds clean memory
            std::fill(mask.shares.begin(), mask.shares.end(), uint8_t{0});
            FillPolygons(rasterizer, shape, rule, area, [&](int y, int x0, int x1, uint32_t c) {
                for (int x = x0; x < x1; ++x) *mask.At(x, y) = static_cast<uint8_t>(c);
            });
        }
    }
    // A fully covered pixel is stored as 255 and counts as 1, so a 10 x 10 square on whole pixels
    // gives exactly 100.
    double Area() const {
        double sum = 0;
        for (uint8_t share : mask.shares) sum += share;
        return sum / 255;
    }
    int At(int x, int y) const { return *mask.At(x, y); }
    Mask mask;
};

// Each inner list becomes a closed contour of its own. Their directions are kept, which decides
// what NonZero makes of nested ones.
PolygonList Shape(std::initializer_list<std::vector<Point>> contours) {
    PolygonList shape;
    for (const auto& points : contours) {
        shape.points.insert(shape.points.end(), points.begin(), points.end());
        shape.EndContour(true);
    }
    return shape;
}

TEST(Rasterizer, CoversExactAreas) {
    EXPECT_DOUBLE_EQ(Coverage(Shape({{{5, 5}, {15, 5}, {15, 15}, {5, 15}}})).Area(), 100);
    const Coverage part(Shape({{{5.25, 5.5}, {8.5, 5.5}, {8.5, 9}, {5.25, 9}}}));
    // 0.375 x 255 is 95.6, rounded to 96. Pixel (8, 8) is covered in its left half, 127.5, which
    // becomes 128.
    EXPECT_EQ(part.At(5, 5), 96);  // 0.75 x 0.5
    EXPECT_EQ(part.At(6, 7), 255);
    EXPECT_EQ(part.At(8, 8), 128);
    EXPECT_EQ(part.At(9, 8), 0);
    // Half the cross product of the two sides that leave (3, 3), about 385.35. The tolerance takes
    // up the rounding of the edge pixels to 255 steps.
    EXPECT_NEAR(Coverage(Shape({{{3, 3}, {33.3, 11.7}, {8.1, 29.9}}})).Area(), std::abs(30.3 * 26.9 - 5.1 * 8.7) / 2,
                0.5);
}

TEST(Rasterizer, WindingRules) {
    // Both contours turn the same way, so the inner square has winding number 2: filled by
    // NonZero, but left out by EvenOdd, 400 - 100.
    const PolygonList nested = Shape({{{0, 0}, {20, 0}, {20, 20}, {0, 20}}, {{5, 5}, {15, 5}, {15, 15}, {5, 15}}});
    EXPECT_DOUBLE_EQ(Coverage(nested, FillRule::NonZero).Area(), 400);
    EXPECT_DOUBLE_EQ(Coverage(nested, FillRule::EvenOdd).Area(), 300);
    // The inner contour turns the other way and brings the winding number back to 0, a hole under
    // NonZero too.
    const PolygonList hole = Shape({{{0, 0}, {20, 0}, {20, 20}, {0, 20}}, {{5, 5}, {5, 15}, {15, 15}, {15, 5}}});
    EXPECT_DOUBLE_EQ(Coverage(hole, FillRule::NonZero).Area(), 300);
}

// What lies outside the area must neither be missed nor cost time.
TEST(Rasterizer, CutsShapesAtItsArea) {
    const double far = 1e7;
    EXPECT_DOUBLE_EQ(Coverage(Shape({{{-far, -far}, {far, -far}, {far, far}, {-far, far}}})).Area(), 1600);
    EXPECT_DOUBLE_EQ(Coverage(Shape({{{-50, 10}, {90, 10}, {90, 12}, {-50, 12}}})).Area(), 80);
    // A diamond around the area's centre, larger than the area.
    const Coverage diamond(Shape({{{20, -10}, {50, 20}, {20, 50}, {-10, 20}}}));
    // The diamond is |x - 20| + |y - 20| <= 30. It cuts a triangle with legs of 10, an area of 50,
    // off each corner of the area.
    EXPECT_NEAR(diamond.Area(), 1600 - 4 * 50, 1);
    EXPECT_DOUBLE_EQ(Coverage(Shape({{{50, 0}, {60, 0}, {60, 40}, {50, 40}}})).Area(), 0);
    // The product is 0 for whatever finite area comes out. The line asks that a NaN coordinate is
    // survived, not what it covers.
    EXPECT_DOUBLE_EQ(Coverage(Shape({{{NAN, 0}, {60, 0}, {60, 40}}})).Area() * 0, 0);
}

// A circle of which the area sees an edge, the inside or nothing: only what is seen gets its points.
TEST(Flatten, CurvesAreStraightWhereNobodySeesThem) {
    constexpr double kRadius = 10'000, kBend = 0.5523 * kRadius;
    // In order: the top edge through the area, the left edge through it, the edge just at its
    // corner, the area deep inside, and the circle ending 50 pixels above or to the left of it.
    for (const Point centre : {Point{20, kRadius + 20},
                               {kRadius + 20, 20},
                               {-0.7071 * kRadius, -0.7071 * kRadius},
                               {20, 20},
                               {20, -kRadius - 50},
                               {-kRadius - 50, 20}}) {
        const auto at = [&](double x, double y) { return Point{centre.x + x, centre.y + y}; };
        Path circle;
        circle.MoveTo(at(kRadius, 0));
        circle.CurveTo(at(kRadius, kBend), at(kBend, kRadius), at(0, kRadius));
        circle.CurveTo(at(-kBend, kRadius), at(-kRadius, kBend), at(-kRadius, 0));
        circle.CurveTo(at(-kRadius, -kBend), at(-kBend, -kRadius), at(0, -kRadius));
        circle.CurveTo(at(kBend, -kRadius), at(kRadius, -kBend), at(kRadius, 0));
        circle.Close();
        PolygonList all, seen, stroke;
        Flatten(circle, {}, kAnywhere, all);
        Flatten(circle, {}, kArea.ToRect(), seen);
        EXPECT_NEAR(Coverage(seen).Area(), Coverage(all).Area(), 4);
        // Equal coverage alone would also hold if nothing were saved, so the number of points is
        // bounded as well: less than a fifth.
        EXPECT_LT(seen.points.size(), all.points.size() / 5);

        PolygonList wholeStroke;
        StrokePath(circle, {.width = 10}, {}, kArea, stroke, LineFit::Exact);
        // This box holds the whole circle for each of the centres, as none of them reaches farther
        // than about 20,050 from the origin.
        StrokePath(circle, {.width = 10}, {}, {-50'000, -50'000, 50'000, 50'000}, wholeStroke, LineFit::Exact);
        EXPECT_NEAR(Coverage(stroke).Area(), Coverage(wholeStroke).Area(), 4);
        EXPECT_LT(stroke.points.size(), wholeStroke.points.size() / 5);
    }
}

// The stroker gets a larger box than the 40 x 40 pixels that Coverage looks at, so parts beyond 40
// are outlined but not counted.
Coverage Stroke(const Path& path, const StrokeStyle& style, const Matrix& m = {}) {
    PolygonList outline;
    StrokePath(path, style, m, {0, 0, 100, 100}, outline, LineFit::Exact);
    return Coverage(outline);
}

Path Lines(std::initializer_list<Point> points, bool close = false) {
    Path path;
    for (const Point& p : points) path.IsEmpty() ? path.MoveTo(p) : path.LineTo(p);
    if (close) path.Close();
    return path;
}

TEST(Stroker, JoinsAndCaps) {
    // Two legs of 20 x 4 give 160. They overlap in a 2 x 2 square inside the corner and leave one
    // of the same size open outside. A miter fills that, a bevel half of it, and a round join a
    // quarter circle. Square caps add 2 x 4 at each end, round caps two half circles.
    const Path corner = Lines({{10, 30}, {10, 10}, {30, 10}});
    const double quarter = std::numbers::pi / 4 * 4;  // of a circle with the radius 2
    const struct {
        LineCap cap;
        LineJoin join;
        double area;
    } cases[] = {
        {LineCap::Butt, LineJoin::Miter, 160 + 0},
        {LineCap::Butt, LineJoin::Bevel, 160 - 2},
        {LineCap::Butt, LineJoin::Round, 160 - 4 + quarter},
        {LineCap::Square, LineJoin::Miter, 160 + 16},
        {LineCap::Round, LineJoin::Miter, 160 + 4 * quarter},
    };
    for (const auto& c : cases) {
        EXPECT_NEAR(Stroke(corner, {.width = 4, .cap = c.cap, .join = c.join}).Area(), c.area, 0.5)
            << static_cast<int>(c.cap) << static_cast<int>(c.join);
    }
    // Past the limit a miter becomes a bevel.
    EXPECT_NEAR(Stroke(corner, {.width = 4, .miterLimit = 1.4}).Area(), 158, 0.5);
    // At a right angle the miter is the square root of 2, about 1.414, times the line width. A
    // limit of 1.42 lets it pass, 1.4 does not.
    EXPECT_NEAR(Stroke(corner, {.width = 4, .miterLimit = 1.42}).Area(), 160, 0.5);
    // The way back and forth stays one line.
    EXPECT_NEAR(Stroke(Lines({{5, 20}, {30, 20}, {5, 20}}), {.width = 4}).Area(), 100, 0.5);
}

TEST(Stroker, ClosedCurvesWideAndNarrow) {
    Path circle;
    const double r = 10, k = 0.5522847498 * r;
    circle.MoveTo({20 + r, 20});
    circle.CurveTo({20 + r, 20 + k}, {20 + k, 20 + r}, {20, 20 + r});
    circle.CurveTo({20 - k, 20 + r}, {20 - r, 20 + k}, {20 - r, 20});
    circle.CurveTo({20 - r, 20 - k}, {20 - k, 20 - r}, {20, 20 - r});
    circle.CurveTo({20 + k, 20 - r}, {20 + r, 20 - k}, {20 + r, 20});
    circle.Close();
    const double pi = std::numbers::pi;
    EXPECT_NEAR(Stroke(circle, {.width = 2}).Area(), 2 * pi * r * 2, 2);
    // The outer radius is 10 + 9 = 19 and the inner one 1, so a disc of area pi is missing from
    // the middle.
    EXPECT_NEAR(Stroke(circle, {.width = 18}).Area(), pi * 19 * 19 - pi, 6);
    const Coverage disc = Stroke(circle, {.width = 19.9});
    EXPECT_EQ(disc.At(20, 11), 255);
    Path small;
    // The radius shrinks to 4 around the same centre (20, 20). Half the line is 6, so the inner
    // edge would pass the centre and come out on the other side; it must not cut a hole there. The
    // outer radius is 10.
    small.Append(circle, Matrix{0.4, 0, 0, 0.4, 12, 12});  // narrower than half its line: no hole
    EXPECT_NEAR(Stroke(small, {.width = 12}).Area(), pi * 100, 3);
    EXPECT_EQ(Stroke(small, {.width = 12}).At(20, 20), 255);
}

TEST(Stroker, Dashes) {
    const Path line = Lines({{0, 20}, {40, 20}});
    // The phase starts the line one unit into its first dash: on up to 3, off up to 5, on again up
    // to 9.
    const Coverage dashed = Stroke(line, {.width = 2, .dashes = {4, 2}, .dashPhase = 1});
    EXPECT_EQ(dashed.At(2, 20), 255);
    EXPECT_EQ(dashed.At(3, 20), 0);
    EXPECT_EQ(dashed.At(5, 20), 255);
    EXPECT_EQ(Stroke(line, {.width = 2, .dashes = {3}}).At(4, 20), 0);  // 3 on, 3 off
    // Dots: ten round caps without a line between them.
    EXPECT_NEAR(Stroke(line, {.width = 2, .cap = LineCap::Round, .dashes = {0, 4}, .dashPhase = 2}).Area(),
                10 * std::numbers::pi, 1);
    // A closed line begins in the middle of a dash, which has no seam there.
    const Path box = Lines({{10, 10}, {30, 10}, {30, 30}, {10, 30}}, true);
    // The box is 80 long and the pattern repeats every 20, so the line starts and ends within one
    // dash. Pixel (8, 8) lies outside the corner, where two separate butt ends would leave it
    // empty.
    EXPECT_EQ(Stroke(box, {.width = 4, .dashes = {10}, .dashPhase = 5}).At(8, 8), 255);
}

TEST(Stroker, PenFollowsTheMatrix) {
    const Path line = Lines({{0, 20}, {40, 20}});
    // The line keeps its place at y = 20, so the matrix shapes the pen alone: 40 long and 8 high.
    // The next one turns the pen and makes it 5 wide.
    EXPECT_NEAR(Stroke(line, {.width = 1}, Matrix::Scale(1, 8)).Area(), 320, 1);
    EXPECT_NEAR(Stroke(line, {.width = 1}, Matrix{0, 5, -5, 0, 0, 0}).Area(), 200, 1);
    EXPECT_NEAR(Stroke(line, {.width = 0}).Area(), 40, 0.5);  // a hairline is one pixel wide
}

TEST(Painter, ClipsWithShapesAndBoxes) {
    RenderScratch scratch;
    Rasterizer& rasterizer = scratch.rasterizer;
    Canvas canvas(kArea, 0xFFFFFFFF, scratch);
    ClipRegion clip{kArea, nullptr};
    clip.Intersect(Lines({{10, 10}, {30, 10}, {30, 30}, {10, 30}}, true), FillRule::NonZero, rasterizer);
    // A rectangle on whole pixels narrows the box and needs no mask. The triangle after it can't
    // be told by a box.
    EXPECT_FALSE(clip.mask);
    clip.Intersect(Lines({{10, 10}, {30, 10}, {10, 30}}, true), FillRule::NonZero, rasterizer);
    ASSERT_TRUE(clip.mask);
    canvas.Use({clip, {}, OpaquePixel(255, 0, 0)});
    canvas.FillArea(kArea);
    Bitmap bitmap;
    canvas.Finish(bitmap);
    // The slanted edge is x + y = 40. (12, 12) lies inside it, (28, 28) in the box but beyond the
    // edge, (9, 12) outside the box, and the edge halves pixel (20, 19).
    EXPECT_EQ(*bitmap.At(12, 12), OpaquePixel(255, 0, 0));
    EXPECT_EQ(*bitmap.At(28, 28), 0xFFFFFFFF);
    EXPECT_EQ(*bitmap.At(9, 12), 0xFFFFFFFF);
    EXPECT_NEAR(Channel(*bitmap.At(20, 19), 1), 128, 1);
}

// A single pixel without a mask, so what comes back is the blend itself, free of coverage and
// position.
Pixel PaintOnce(Pixel below, Pixel color, const Compositing& compositing) {
    const ClipRegion clip{{0, 0, 1, 1}, nullptr};
    Surface surface;
    surface.bitmap = Bitmap(clip.box, below);
    Painter(surface, {clip, compositing, color}).Area(clip.box);
    return surface.bitmap.pixels[0];
}

TEST(Painter, BlendModes) {
    const Pixel below = OpaquePixel(200, 100, 50), color = OpaquePixel(100, 200, 50);
    // Worked in 0 to 255: Multiply gives 200 x 100 / 255 = 78 in red, Screen 200 + 100 - 78 = 222,
    // and ColorDodge 200 x 255 / 155, cut at 255. A name that is not known has to act like Normal.
    const struct {
        const char* name;
        int r, g, b;
    } cases[] = {
        {"Normal", 100, 200, 50},     {"Multiply", 78, 78, 10},    {"Screen", 222, 222, 90},
        {"Overlay", 188, 157, 20},    {"Darken", 100, 100, 50},    {"Lighten", 200, 200, 50},
        {"ColorDodge", 255, 255, 62}, {"ColorBurn", 115, 57, 0},   {"HardLight", 157, 188, 20},
        {"SoftLight", 191, 134, 26},  {"Difference", 100, 100, 0}, {"Exclusion", 143, 143, 80},
        {"NoSuchMode", 100, 200, 50},
    };
    for (const auto& c : cases) {
        Compositing compositing;
        compositing.blendMode = BlendModeFromName(c.name);
        const Pixel result = PaintOnce(below, color, compositing);
        EXPECT_NEAR(Channel(result, 0), c.r, 1) << c.name;
        EXPECT_NEAR(Channel(result, 1), c.g, 1) << c.name;
        EXPECT_NEAR(Channel(result, 2), c.b, 1) << c.name;
    }
    // Luminosity takes the brightness of the colour and the hue of what is below. Pure green
    // weighs 0.59, so the gray becomes 0.59 x 255, about 150.
    const Pixel gray =
        PaintOnce(OpaquePixel(90, 90, 90), OpaquePixel(0, 255, 0), {.blendMode = TBlendMode::Luminosity});
    EXPECT_EQ(gray, OpaquePixel(150, 150, 150));
    // Over nothing, every mode paints the plain colour.
    EXPECT_EQ(PaintOnce(0, color, {.blendMode = TBlendMode::Multiply}), color);
}

}  // namespace
}  // namespace tavro
