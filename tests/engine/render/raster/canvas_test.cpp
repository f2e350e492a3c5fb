/*
 * Draws scenes on a Canvas and compares the resulting pixels, mostly with those of another way to
 * draw the same thing. A test sets an ink with Use, draws with Fill, FillArea, Stamp or Place, and
 * collects the strips that Finish hands out into one bitmap; LargestDifference then bounds how far
 * two bitmaps are apart. The picture test samples rows of a colour ramp whose right values can be
 * computed for each pixel. The last test holds the functions for whole rows against those for
 * single pixels.
 */
#include "engine/render/raster/canvas.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/render/content/render_scratch.h"
#include "engine/render/paints/image_source.h"

namespace tavro {
namespace {

// 1200 x 400 pixels that start at different offsets in x and y, so mixing up page coordinates and
// bitmap indexes shows.
constexpr IntRect kPage{-7, 11, 1193, 411};  // several strips
constexpr Pixel kWhite = 0xFFFFFFFF, kRed = OpaquePixel(255, 0, 0);

PolygonList Shape(std::vector<Point> points) {
    PolygonList shape;
    shape.points = std::move(points);
    shape.EndContour(true);
    return shape;
}

Ink PlainInk(Pixel color, TBlendMode mode = TBlendMode::Normal, uint8_t alpha = 255) {
    Ink ink{{kPage, nullptr}};
    ink.compositing.blendMode = mode;
    ink.compositing.alpha = alpha;
    ink.color = color;
    return ink;
}

// Each strip is copied as one run from its top left corner. That works because a strip is as wide
// as the canvas; a narrower one would spill into the wrong rows.
Bitmap InStrips(Canvas& canvas) {
    Bitmap whole(canvas.Box(), 0);
    canvas.Finish([&](const Bitmap& strip) { std::ranges::copy(strip.pixels, whole.At(strip.box.x0, strip.box.y0)); });
    return whole;
}

// Looks at the four channels, alpha included. The area is half open and must lie inside both
// bitmaps, which are addressed in page coordinates.
int LargestDifference(const Bitmap& a, const Bitmap& b, const IntRect& area) {
    int largest = 0;
    for (int y = area.y0; y < area.y1; ++y) {
        for (int x = area.x0; x < area.x1; ++x) {
            for (int c = 0; c < 4; ++c)
                largest = std::max(largest, std::abs(int(Channel(*a.At(x, y), c)) - int(Channel(*b.At(x, y), c))));
        }
    }
    return largest;
}

// Leaves no trace, but claims the memory of a large picture.
class HeavySource : public PaintSource {
  public:
    void Row(int, int, int count, Pixel* pixels) const override { std::fill_n(pixels, count, 0); }
    // 100 << 20 is 104,857,600 bytes. The source reports that size without taking the memory.
    size_t Bytes() const override { return 100 << 20; }
};

// The local ink dies on return, so the weak pointer stays alive just as long as the canvas keeps
// the source.
std::weak_ptr<const PaintSource> AddHeavyMark(Canvas& canvas) {
    Ink ink = PlainInk(0);
    ink.source = std::make_shared<HeavySource>();
    canvas.Use(ink);
    canvas.FillArea({0, 20, 1, 21});
    return ink.source;
}

// Groups in groups that blend with what is below them. At the step `heavyAt` the notes become too heavy to keep.
Bitmap DrawScene(const IntRect& box, int heavyAt) {
    RenderScratch scratch;
    // Steps count from 1, so a heavyAt of 0 adds no mark, and 1 to 6 pick one of the six triangles
    // below.
    int step = 0;
    const auto triangle = [&](Canvas& canvas, Pixel color, TBlendMode mode) {
        Ink ink = PlainInk(color, mode, 200);
        ink.clip.Intersect(Shape({{600, -300}, {1300, 200}, {600, 700}, {-100, 200}}), FillRule::NonZero,
                           scratch.rasterizer);
        canvas.Use(ink);
        const double x = 70.3 * ++step;
        canvas.Fill(Shape({{x, 30}, {x + 700, 90.5}, {x + 100, 400}}), FillRule::NonZero);
        if (step == heavyAt) AddHeavyMark(canvas);
    };
    Canvas page(box, kWhite, scratch);
    triangle(page, kRed, TBlendMode::Normal);
    // A group is built on the canvas it will go into, drawn on, and then moved into Place. The Use
    // right before Place sets the alpha of the whole group, so inner has to be placed before outer
    // is.
    auto outer = std::make_unique<Canvas>(page, kPage, Canvas::Group{});
    triangle(*outer, OpaquePixel(0, 200, 90), TBlendMode::Difference);
    auto inner = std::make_unique<Canvas>(*outer, kPage, Canvas::Group{.isKnockout = true});
    triangle(*inner, OpaquePixel(40, 80, 250), TBlendMode::Multiply);
    triangle(*inner, OpaquePixel(240, 180, 0), TBlendMode::Exclusion);
    outer->Use(PlainInk(0, TBlendMode::Normal, 230));
    outer->Place(std::move(inner));
    triangle(*outer, OpaquePixel(90, 0, 90), TBlendMode::Screen);
    page.Use(PlainInk(0, TBlendMode::Normal, 240));
    page.Place(std::move(outer));
    triangle(page, OpaquePixel(0, 0, 0), TBlendMode::Overlay);
    return InStrips(page);
}

TEST(Canvas, LooksTheSameWheneverItPaints) {
    const Bitmap noted = DrawScene(kPage, 0);
    // Guards against comparing blank scenes. At (450, 200) the first five triangles overlap, while
    // the sixth starts near x = 467.7 in that row; (150, 100) lies in the first one alone.
    EXPECT_NE(*noted.At(450, 200), *noted.At(150, 100));
    // An edge is rounded where a strip cuts it, and the blend modes enlarge that.
    for (int step = 1; step <= 6; ++step) EXPECT_LE(LargestDifference(noted, DrawScene(kPage, step), kPage), 8) << step;
    // Here the canvas is smaller than the groups and clips, which still span kPage. A tile has to
    // show the same pixels as that part of the whole page.
    const IntRect tile{333, 77, 801, 390};
    EXPECT_LE(LargestDifference(noted, DrawScene(tile, 0), tile), 8);
}

TEST(Canvas, LetsGoOfLargePictures) {
    RenderScratch scratch;
    Canvas page(kPage, kWhite, scratch);
    // The marks are added without a Finish, so the canvas has to release the first two sources
    // while it is still being drawn on. Whether it still holds the third is left open.
    const auto first = AddHeavyMark(page), second = AddHeavyMark(page);
    AddHeavyMark(page);
    EXPECT_TRUE(first.expired() && second.expired());
}

TEST(Canvas, StopsPaintingWhenCancelled) {
    RenderScratch scratch;
    std::atomic<bool> cancel = false;
    int strips = 0;
    // The flag is stored anew at each strip: false after the first, true after the second. The
    // count says something only as long as kPage makes more than two strips.
    Canvas(kPage, kWhite, scratch, &cancel).Finish([&](const Bitmap&) { cancel = ++strips == 2; });
    EXPECT_EQ(strips, 2);
}

TEST(Canvas, GlyphsKeepToTheClipAndTheRow) {
    GlyphBitmap glyph({0, 0, 3, 2});
    for (int i = 0; i < 6; ++i) *glyph.At(i % 3, i / 3) = 255;
    // From wholly left of the canvas to wholly right of it. The glyph's second row would fall on y
    // = 13, just below the canvas.
    for (int x = -3; x <= 20; ++x) {
        RenderScratch scratch;
        Canvas page({0, 11, 20, 13}, kWhite, scratch);
        Ink ink = PlainInk(kRed);
        ink.clip.box.x0 = 2;
        page.Use(ink);
        page.Stamp(glyph, x, 12, nullptr);
        const Bitmap drawn = InStrips(page);
        for (int i = 0; i < 20; ++i) {
            // The condition binds before the question mark. For x = 0 the glyph spans columns 0 to
            // 2 and the clip leaves column 2; for x = -1 nothing is left.
            EXPECT_EQ(*drawn.At(i, 12), i >= std::max(x, 2) && i < x + 3 ? kRed : kWhite) << x;
            EXPECT_EQ(*drawn.At(i, 11), kWhite);
        }
    }
}

TEST(Canvas, RectanglesLookLikeOtherShapes) {
    // The second and third are thinner than a pixel, the third also sticks out on both sides, and
    // the last spreads one pixel's area over four.
    const Rect cases[] = {
        {10.25, 20.5, 900.75, 300.125}, {5.2, 15, 5.7, 400.5}, {-50.5, 91.3, 2000, 91.9}, {3.5, 30.5, 4.5, 31.5}};
    for (const Rect& r : cases) {
        const auto draw = [](std::vector<Point> points) {
            RenderScratch scratch;
            Canvas page(kPage, kWhite, scratch);
            page.Use(PlainInk(kRed));
            page.Fill(Shape(std::move(points)), FillRule::NonZero);
            return InStrips(page);
        };
        const Point a{r.x0, r.y0}, b{r.x1, r.y0}, c{r.x1, r.y1}, d{r.x0, r.y1};
        // The doubled corner b adds an edge without length: the same area, but no longer a plain
        // four-point shape.
        EXPECT_LE(LargestDifference(draw({a, b, c, d}), draw({a, b, b, c, d}), kPage), 2) << r.x0;
    }
}

TEST(Canvas, EdgesToFarPointsKeepTheirSlope) {
    RenderScratch scratch;
    Canvas page(kPage, kWhite, scratch);
    page.Use(PlainInk(kRed));
    // The long edge follows y = x / 4, so it passes x = 800 at y = 200. Its far end exceeds 32-bit
    // integers; clamping x and y separately would bend the edge and miss one of the two pixels.
    page.Fill(Shape({{0, 0}, {4e9, 1e9}, {0, 1e9}}), FillRule::NonZero);
    const Bitmap drawn = InStrips(page);
    EXPECT_EQ(*drawn.At(800, 202), kRed);
    EXPECT_EQ(*drawn.At(800, 198), kWhite);
}

// ---- Pictures

// Red grows to the right, green downwards; blue is a fine check.
std::shared_ptr<const Picture> Ramps(uint32_t width, uint32_t height, int channels) {
    auto picture = std::make_shared<Picture>();
    picture->color.width = width;
    picture->color.height = height;
    picture->color.channels = channels;
    for (uint32_t i = 0; i < width * height; ++i) {
        const uint32_t x = i % width, y = i / width;
        // Taken at sample centres: with a width of 300 the first red is 0.425, stored as 0, and
        // the last 254.575, stored as 255. One channel keeps just the first ramp.
        const double samples[] = {(x + 0.5) * 255 / width, (y + 0.5) * 255 / height, (x + y) % 2 * 255.0};
        for (int c = 0; c < channels; ++c) picture->color.samples.push_back(static_cast<uint8_t>(samples[c] + 0.5));
    }
    return picture;
}

TEST(ImageSource, ShowsEveryPartInItsPlace) {
    const Matrix places[] = {
        {300, 0, 0, -200, 20, 220}, {-300, 0, 0, 200, 320, 20}, {0, 200, 300, 0, 20, 20}, {260, 40, 30, -160, 20, 190}};
    // One sample per pixel in some places, then enlarged, shrunk, and shrunk one way while
    // enlarged the other.
    const std::pair<uint32_t, uint32_t> sizes[] = {{300, 200}, {131, 97}, {60, 45}, {450, 300}, {1201, 803}, {700, 90}};
    const IntRect area{63, 70, 270, 185};  // within each of the places
    for (const Matrix& place : places) {
        for (const auto& [width, height] : sizes) {
            for (const int channels : {1, 3}) {
                const auto source = MakeImageSource(Ramps(width, height, channels), ImagePlacement(place), area);
                double worst = 0;
                for (int y = area.y0; y < area.y1; ++y) {
                    Pixel row[256];
                    // Start and length vary from row to row: y = 70 gives x0 = 68 and 202 pixels.
                    // At most 207 are asked for, which fits the 256 of the row.
                    const int x0 = area.x0 + y % 13, count = area.x1 - x0 - y % 7;
                    source->Row(x0, y, count, row);
                    for (int i = 0; i < count; ++i) {
                        const Point unit = place.Inverted().Apply(Point{x0 + i + 0.5, y + 0.5});
                        // A gray picture repeats its one ramp in green. Otherwise the first
                        // picture row lies at unit.y = 1, hence the flip.
                        const double green = channels == 1 ? unit.x : 1 - unit.y;
                        worst = std::max({worst, std::abs(Channel(row[i], 0) - 255 * unit.x),
                                          std::abs(Channel(row[i], 1) - 255 * green), 255.0 - Alpha(row[i])});
                        // Fine detail is averaged, not picked from.
                        if (width > 1000 && channels == 3)
                            worst = std::max(worst, std::abs(Channel(row[i], 2) - 127.5));
                    }
                }
                EXPECT_LE(worst, width == 60 ? 3.5 : 2.5) << place.a << " " << width << " " << channels;
            }
        }
    }
}

// ---- Rows

constexpr Pixel Premultiplied(uint32_t r, uint32_t g, uint32_t b, uint32_t alpha) {
    return MulShare(r, alpha) | MulShare(g, alpha) << 8 | MulShare(b, alpha) << 16 | alpha << 24;
}

TEST(PixelRows, AgreeWithSinglePixelsAtEveryLength) {
    std::mt19937 random(1);
    // About a third of the bytes are 0 or 255, the ends where rounding goes wrong most easily. The
    // fixed seed repeats the same run each time.
    const auto byte = [&] { return static_cast<uint8_t>(random() % 3 ? random() : random() % 2 * 255); };
    for (size_t size = 0; size <= 70; ++size) {
        const auto count = static_cast<int>(size);
        // The extra pixels keep source[0] valid at size 0 and give the last place a right-hand
        // neighbour.
        std::vector<Pixel> below(size), source(size + kBlockWidth), expected(size);
        std::vector<uint8_t> shares(size);
        std::vector<uint32_t> places(size);
        for (auto* row : {&below, &source})
            std::ranges::generate(*row, [&] { return Premultiplied(byte(), byte(), byte(), byte()); });
        std::ranges::generate(shares, byte);

        std::vector<Pixel> row = below;
        // The row is treated as blocks laid end to end, so pixel i meets share i. Pixels after the
        // last whole block must stay as they were.
        BlendBlock(row.data(), kBlockWidth, kBlockWidth, count / kBlockWidth, source[0], shares.data());
        for (size_t i = 0; i < size; ++i)
            expected[i] = i < size / kBlockWidth * kBlockWidth ? Over(Scale(source[0], shares[i]), below[i]) : below[i];
        EXPECT_EQ(row, expected);

        for (size_t i = 0; i < size; ++i) {
            // The upper bits are an index, the low eight a fraction. Size 70 runs backwards: its
            // first place is 69 * 186 = 12834, which mixes source[50] and source[51] by 34.
            places[i] = static_cast<uint32_t>((size % 2 ? i : size - 1 - i) * (256 - size));
            expected[i] = Mix(source[places[i] >> 8], source[(places[i] >> 8) + 1], places[i] & 255);
        }
        StretchRow(source.data(), places.data(), row.data(), count);
        EXPECT_EQ(row, expected);

        // The 16 bytes behind the row must still hold 7 afterwards, so writing too far is noticed.
        std::vector<uint8_t> packed(3 * size + 16, 7), bytes = packed;
        PackBgr(source.data(), packed.data(), count);
        for (size_t i = 0; i < 3 * size; ++i)
            bytes[i] = static_cast<uint8_t>(Channel(source[i / 3], 2 - static_cast<int>(i % 3)));
        EXPECT_EQ(packed, bytes);
    }
}

}  // namespace
}  // namespace tavro
