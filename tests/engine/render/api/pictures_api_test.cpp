/*
 * Draws small SVG texts with RenderSvgPicture into arrays of 32 bit pixels and compares single
 * values. A pixel holds alpha in its top byte, then red, green and blue, already multiplied by
 * alpha. Most tests go through Draw, which also expects the call to succeed.
 */
#include "engine/api/pictures.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <vector>

namespace tavro {
namespace {

// The odd start value shows up wherever the renderer fails to clear a pixel.
std::vector<uint32_t> Draw(const std::string& svg, int width, int height, uint32_t color = 0) {
    std::vector<uint32_t> pixels(static_cast<size_t>(width * height), 0x12345678);
    EXPECT_EQ(RenderSvgPicture(svg.data(), svg.size(), color, width, height, pixels.data()), -1) << svg;
    return pixels;
}

// The 4 x 4 drawing is scaled by 2 to fit the height of 8 and so starts at x = 4. At an opacity of
// .2 alpha is 51, or 33 in hex, and red F0 becomes 30.
TEST(RenderSvgPicture, PaintsOnNothingInTheGivenColour) {
    const std::string icon =
        "<svg viewBox='0 0 4 4' fill='currentColor'><rect width='2' height='2' opacity='.2'/><path d='M2 2h2v2H2z'/>"
        "<rect x='2' width='2' height='2' fill='#fff'/></svg>";
    const std::vector<uint32_t> pixels = Draw(icon, 16, 8, 0x2060F0);  // blue 20, green 60, red F0
    const auto at = [&](size_t x, size_t y) { return pixels[y * 16 + x]; };
    EXPECT_EQ(at(1, 4), 0u);           // beside the drawing, which is centred
    EXPECT_EQ(at(5, 1), 0x33301306u);  // a fifth of it, colours too
    EXPECT_EQ(at(9, 1), 0xFFFFFFFFu);
    EXPECT_EQ(at(9, 6), 0xFFF06020u);
    EXPECT_EQ(at(5, 6), 0u);
}

// 0.6 * 255 is 153, or 99 in hex. Shapes faded one by one would reach 0.84 where they overlap.
TEST(RenderSvgPicture, BlendsAGroupAsAWhole) {
    const std::string overlapping = "<rect width='3' height='4'/><rect x='1' width='3' height='4'/>";
    const std::vector<uint32_t> pixels =
        Draw("<svg viewBox='0 0 4 4'><g opacity='.6'>" + overlapping + "</g></svg>", 4, 4);
    for (const uint32_t pixel : pixels) EXPECT_EQ(pixel, 0x99000000u);
}

TEST(RenderSvgPicture, KeepsEdgesWhereTheyAre) {
    // Half a pixel on each side: nothing is moved to make it sharp.
    const std::vector<uint32_t> pixels = Draw("<svg viewBox='0 0 4 4'><path d='M.5 0h1v4h-1z'/></svg>", 4, 4);
    EXPECT_NEAR(pixels[0] >> 24, 128, 2);
    EXPECT_NEAR(pixels[1] >> 24, 128, 2);
}

// The target has room for one pixel, so the huge size must be refused before anything is written.
TEST(RenderSvgPicture, RefusesWhatIsNoDrawing) {
    uint32_t pixel = 7;
    EXPECT_EQ(RenderSvgPicture("<svg", 4, 0, 1, 1, &pixel), 0);
    EXPECT_EQ(RenderSvgPicture(nullptr, 4, 0, 1, 1, &pixel), 0);
    EXPECT_EQ(RenderSvgPicture("<svg/>", 6, 0, 0, 1, &pixel), 0);
    EXPECT_EQ(RenderSvgPicture("<svg/>", 6, 0, 1 << 20, 1 << 20, &pixel), 0);
    EXPECT_EQ(pixel, 7u);
}

// The picture made on one thread is the measure for those made side by side.
TEST(RenderSvgPicture, SeveralThreadsAtOnce) {
    const std::string icon = "<svg viewBox='0 0 9 9'><g opacity='.5'><circle cx='4' cy='4' r='4'/></g></svg>";
    const std::vector<uint32_t> expected = Draw(icon, 32, 32);
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            for (int n = 0; n < 50; ++n) EXPECT_EQ(Draw(icon, 32, 32), expected);
        });
    }
    for (std::thread& thread : threads) thread.join();
}

}  // namespace
}  // namespace tavro
