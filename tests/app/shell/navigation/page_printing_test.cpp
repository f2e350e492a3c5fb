/*
 * Prints a page of two colours into a memory bitmap with a clip box and samples single pixels, to
 * check where the page lands, which way it is turned and that nothing is painted outside.
 */
#include "app/shell/navigation/page_printing.h"

#include <gtest/gtest.h>

#include "engine/tavro.h"
#include "opened_pdf.h"
#include "small_pdf.h"

namespace rireriredor {
namespace {

// Half a letter, lying: its left half is red, its right one blue.
const std::string kFile = SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                                    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 396 612]/Rotate 270/Contents 4 0 R>>",
                                    PdfStreamText("0 0 1 rg 0 0 396 612 re f 1 0 0 rg 0 306 396 306 re f")});

TEST(PagePrinting, StaysWithinTheClipBox) {
    const OpenedPdf opened(kFile);
    const HDC dc = CreateCompatibleDC(nullptr);
    BITMAPINFO info;
    info.bmiHeader.biWidth = 200;
    // A negative height puts the top row first, so pixel (x, y) is at y * 200 + x.
    info.bmiHeader.biHeight = -100;
    void* bits = nullptr;
    const HBITMAP bitmap = CreateDIBSection(dc, &info, DIB_RGB_COLORS, &bits, nullptr, 0);
    ASSERT_NE(bits, nullptr);
    SelectObject(dc, bitmap);
    IntersectClipRect(dc, 60, 20, 160, 90);
    // The clip box is 100 by 70. Ten dots off each side leave a width of 80, the height follows as
    // 80 * 396 / 612 = 52, and centring puts the corner at (60 + 10, 20 + 9).
    EXPECT_TRUE(PrintPage(opened.document, 1, dc, {10, 0}));
    EXPECT_FALSE(PrintPage(opened.document, 2, dc));
    EXPECT_FALSE(PrintPage(opened.document, 1, nullptr));
    // 80 by 52 dots from (70, 29) on; the bitmap was black.
    constexpr struct {
        int x, y;
        uint32_t colour;
    } kPoints[] = {{68, 55, 0},         {72, 31, 0xFF0000},  {107, 78, 0xFF0000}, {113, 31, 0x0000FF},
                   {147, 78, 0x0000FF}, {151, 55, 0x000000}, {110, 27, 0x000000}, {110, 82, 0x000000}};
    for (const auto& point : kPoints) {
        const uint32_t pixel = static_cast<const uint32_t*>(bits)[point.y * 200 + point.x];
        EXPECT_EQ(pixel & 0xFFFFFF, point.colour) << point.x << " " << point.y;
    }
    // The bitmap is still selected into the context, and GDI does not delete a selected one, so
    // the context goes first.
    DeleteDC(dc);
    DeleteObject(bitmap);
}

}  // namespace
}  // namespace rireriredor
