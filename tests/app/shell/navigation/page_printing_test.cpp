#include "app/shell/navigation/page_printing.h"

#include <gtest/gtest.h>

#include "engine/tavro.h"
#include "opened_pdf.h"
#include "platform/base/files.h"
#include "platform/base/text.h"
#include "platform/ui/printing.h"
#include "reader/reader_test.h"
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
    info.bmiHeader.biHeight = -100;
    void* bits = nullptr;
    const HBITMAP bitmap = CreateDIBSection(dc, &info, DIB_RGB_COLORS, &bits, nullptr, 0);
    ASSERT_NE(bits, nullptr);
    SelectObject(dc, bitmap);
    IntersectClipRect(dc, 60, 20, 160, 90);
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
    DeleteDC(dc);
    DeleteObject(bitmap);
}

TEST(PagePrinting, TurnsEachWidePageOnUprightPaper) {
    const OpenedPdf opened(kFile);
    const base::TemporaryFolder folder;
    const Reader reader;
    PRINTDLGW dialog;
    dialog.Flags = PD_RETURNDC | PD_NOSELECTION;
    ASSERT_TRUE(RunSteps({[&] { EXPECT_TRUE(PrintDlgW(&dialog)); }, "file " + folder.Path() + "/printed.pdf"}));
    const DOCINFOW job;
    ASSERT_GT(StartDocW(dialog.hDC, &job), 0);
    for (int sheet = 1; sheet <= 3; ++sheet) {
        ASSERT_TRUE(StartSheet(opened.document, 1, dialog.hDC));
        EXPECT_GT(GetDeviceCaps(dialog.hDC, HORZRES), GetDeviceCaps(dialog.hDC, VERTRES)) << sheet;
        EXPECT_GT(EndPage(dialog.hDC), 0);
    }
    EXPECT_GT(EndDoc(dialog.hDC), 0);
    DeleteDC(dialog.hDC);
}

// Into a file and back.
TEST(PagePrinting, FillsThePaperOfAPrinter) {
    const OpenedPdf opened(kFile);
    const base::TemporaryFolder folder;
    const std::u16string path = base::DecodeUtf8(folder.Path() + "/printed.pdf");
    const Reader reader;
    PRINTDLGW dialog;
    dialog.Flags = PD_RETURNDC | PD_NOSELECTION;
    ASSERT_TRUE(RunSteps({[&] { EXPECT_TRUE(PrintDlgW(&dialog)); }, "file " + base::EncodeUtf8(path)}));
    const DOCINFOW job;
    ASSERT_GT(StartDocW(dialog.hDC, &job), 0);
    ASSERT_GT(StartPage(dialog.hDC), 0);
    EXPECT_TRUE(PrintPage(opened.document, 1, dialog.hDC));
    EXPECT_GT(EndPage(dialog.hDC), 0);
    EXPECT_GT(EndDoc(dialog.hDC), 0);
    DeleteDC(dialog.hDC);

    const OpenedPdf printed(path);
    ASSERT_EQ(tavro::pdfPageCount(printed.document), 1);
    constexpr int kSide = 100;  // the upright paper stretched to a square
    std::vector<uint32_t> pixels(kSide * kSide);
    tavro::Handle rasterizer =
        tavro::CreateRasterizer(printed.document, nullptr, pixels.data(), kSide, kSide, kSide * 4, tavro::kPixelsBgra);
    tavro::DeleteRasterizer(&rasterizer);
    const auto at = [&](int x, int y) { return pixels[static_cast<size_t>(y * kSide + x)] & 0xF0F0F0; };
    EXPECT_EQ(at(10, 50), 0xF00000u);
    EXPECT_EQ(at(48, 35), 0xF00000u);
    EXPECT_EQ(at(52, 65), 0x0000F0u);
    EXPECT_EQ(at(90, 50), 0x0000F0u);
    EXPECT_EQ(at(50, 15), 0xF0F0F0u);
    EXPECT_EQ(at(50, 85), 0xF0F0F0u);
}

// Otherwise no scale on a plan holds.
TEST(PagePrinting, KeepsTheSizeOfAPageThatIsAsLargeAsThePaper) {
    const OpenedPdf opened(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                                     "<</Type/Page/Parent 2 0 R/MediaBox[0 0 842 595]/Contents 4 0 R>>",
                                     PdfStreamText("1 0 0 rg 100 50 642 445 re f")}));
    const base::TemporaryFolder folder;
    const std::string path = folder.Path() + "/printed.pdf";
    const Reader reader;
    PRINTDLGW dialog;
    dialog.Flags = PD_RETURNDC | PD_NOSELECTION;
    dialog.nFromPage = dialog.nMinPage = 1;
    dialog.nToPage = dialog.nMaxPage = 65535;  // the dialog knows no more
    ASSERT_TRUE(RunSteps({[&] { EXPECT_TRUE(PrintDlgW(&dialog)); }, "press Properties", "set Page size = A4",
                          "press OK", "file " + path}));
    EXPECT_EQ(dialog.chosenPages(70000).size(), 70000u);
    const DOCINFOW job;
    ASSERT_GT(StartDocW(dialog.hDC, &job), 0);
    ASSERT_TRUE(StartSheet(opened.document, 1, dialog.hDC));
    EXPECT_TRUE(PrintPage(opened.document, 1, dialog.hDC, {}, 300));
    EXPECT_GT(EndPage(dialog.hDC), 0);
    EXPECT_GT(EndDoc(dialog.hDC), 0);
    DeleteDC(dialog.hDC);

    const OpenedPdf printed(base::DecodeUtf8(path));
    constexpr int kWidth = 595, kHeight = 842;  // a dot for each point; the page lies on its side, its left end below
    std::vector<uint32_t> pixels(kWidth * kHeight);
    tavro::Handle rasterizer = tavro::CreateRasterizer(printed.document, nullptr, pixels.data(), kWidth, kHeight,
                                                       kWidth * 4, tavro::kPixelsBgra);
    tavro::DeleteRasterizer(&rasterizer);
    const auto isRed = [&](int x, int y) {
        return (pixels[static_cast<size_t>(y * kWidth + x)] & 0xF0F0F0) == 0xF00000;
    };
    for (const auto& [inside, outside] : std::initializer_list<std::pair<POINT, POINT>>{
             {{300, 102}, {300, 97}}, {{300, 739}, {300, 744}}, {{102, 400}, {97, 400}}, {{542, 400}, {547, 400}}}) {
        EXPECT_TRUE(isRed(inside.x, inside.y)) << inside.x << " " << inside.y;
        EXPECT_FALSE(isRed(outside.x, outside.y)) << outside.x << " " << outside.y;
    }
}

}  // namespace
}  // namespace rireriredor
