/*
 * Checks that pictures can be drawn from their names, that the cache hands out the same bitmap for
 * the same request, and that files in a folder add names without replacing those built in. As a
 * handle says nothing about its looks, OnWhite paints the icon on a white bitmap and returns the
 * pixels, and Has searches them for a colour. The cursor test at the end compares handles alone.
 */
#include "app/chrome/icon_cache.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <vector>

#include "app/chrome/cursors.h"
#include "app/chrome/painter.h"
#include "app/chrome/pictures.h"
#include "app/chrome/theme.h"
#include "platform/base/text.h"
#include "platform/ui/gdi.h"
#include "platform/ui/window.h"

using namespace rireriredor;

namespace {

constexpr int kSize = 24;

// What the icon looks like on white.
std::vector<COLORREF> OnWhite(HBITMAP icon) {
    // Painting onto opaque white makes transparent parts come out as 0xFFFFFFFF, so any other
    // value is a trace of the icon. The icon must have been made at kSize.
    BITMAPINFO info;
    info.bmiHeader.biWidth = kSize;
    info.bmiHeader.biHeight = -kSize;
    void* bits = nullptr;
    const HBITMAP paper = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, &bits, nullptr, 0);
    const auto* pixels = static_cast<const COLORREF*>(bits);
    std::fill_n(static_cast<COLORREF*>(bits), kSize * kSize, 0xFFFFFFFF);
    const HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, paper);
    Painter(dc, 96).Icon(icon, {0, 0, kSize, kSize}, kSize);
    // Copied before the clean-up, as the pixels belong to the bitmap that is deleted below.
    std::vector<COLORREF> result(pixels, pixels + kSize * kSize);
    DeleteDC(dc);
    DeleteObject(paper);
    return result;
}

bool Has(const std::vector<COLORREF>& pixels, COLORREF rgb) {
    // Pixels in the bitmap read 0xRRGGBB with opacity on top, the reverse of what RGB() makes. Red
    // is 0xFF0000 here, while RGB(255, 0, 0) is 0x0000FF.
    return std::ranges::count(pixels, rgb | 0xFF000000) > 0;
}

}  // namespace

TEST(IconCache, DrawsEveryPictureOfTheTable) {
    const std::filesystem::path file = TEST_DATA "/../../../../resources/icons.tsv";
    std::ifstream table(file.lexically_normal());
    IconCache icons;
    int rows = 0;
    for (std::string line; std::getline(table, line);) {
        if (line.starts_with('#')) continue;
        const std::string name = line.substr(0, line.find('\t'));
        const HBITMAP icon = icons.GetIcon(name.c_str(), kSize);
        ASSERT_TRUE(icon) << name;
        const std::vector<COLORREF> pixels = OnWhite(icon);
        // A handle alone could belong to an empty picture, so more than 10 of the 576 pixels must
        // differ from the paper.
        EXPECT_GT(std::ranges::count_if(pixels, [](COLORREF pixel) { return pixel != 0xFFFFFFFF; }), 10) << name;
        ++rows;
    }
    // A table that could not be opened gives no rows and would pass the loop unnoticed; this makes
    // it fail.
    EXPECT_GT(rows, 200);
    // One size and one colour were asked for, so there must be exactly one bitmap for each row.
    EXPECT_EQ(icons.BitmapCount(), rows);
}

TEST(IconCache, KeepsEachSizeAndColourUntilCleared) {
    IconCache icons;
    const HBITMAP plain = icons.GetIcon("minus", kSize);
    EXPECT_EQ(icons.GetIcon("minus", kSize), plain);
    EXPECT_NE(icons.GetIcon("minus", 2 * kSize), plain);
    const HBITMAP red = icons.GetIcon("minus", kSize, RGB(255, 0, 0));
    EXPECT_NE(red, plain);
    EXPECT_TRUE(Has(OnWhite(red), 0xFF0000));
    // Plain, double size and red make three; the repeated request added none.
    EXPECT_EQ(icons.BitmapCount(), 3);

    for (const char* none : {"", "no-such-picture", "licence"}) EXPECT_FALSE(icons.GetIcon(none, kSize)) << none;
    EXPECT_FALSE(icons.GetIcon("minus", 0));
    // Requests that yield no picture must not leave an entry behind either.
    EXPECT_EQ(icons.BitmapCount(), 3);
    icons.Clear();
    EXPECT_EQ(icons.BitmapCount(), 0);
}

TEST(IconCache, LooseFilesServeNamesThatAreNotBuiltIn) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "loose-icons";
    std::filesystem::create_directories(folder);
    for (const char* name : {"minus.svg", "extra.svg"}) {
        // The square fills its whole view box, so a loose file shows up as pure green. The stream
        // is a temporary, closed at the end of the statement, so the file is complete before Init
        // sees the folder.
        std::ofstream(folder / name) << "<svg viewBox='0 0 1 1'><path fill='#0f0' d='M0 0h1v1H0z'/></svg>";
    }
    IconCache icons;
    icons.Init(base::DecodeUtf8(folder.string()));
    EXPECT_TRUE(Has(OnWhite(icons.GetIcon("extra", kSize)), 0x00FF00));
    // The built-in minus wins over the file of the same name.
    EXPECT_FALSE(Has(OnWhite(icons.GetIcon("minus", kSize)), 0x00FF00));
    EXPECT_TRUE(icons.GetIcon("plus", kSize));
    std::filesystem::remove_all(folder);
}

TEST(AppCursors, AreOwnDrawings) {
    constexpr int kSystemCursors[] = {IDC_ARROW,   IDC_CROSS,  IDC_WAIT,   IDC_IBEAM,    IDC_HAND,
                                      IDC_SIZEALL, IDC_SIZEWE, IDC_SIZENS, IDC_SIZENESW, IDC_SIZENWSE};
    // Relies on the drawn cursors standing side by side in the enumeration, from Hand to
    // SizeNorthWest. Arrow is left out, as it is the system's own.
    for (auto i = static_cast<int>(Cursor::Hand); i <= static_cast<int>(Cursor::SizeNorthWest); ++i) {
        const auto cursor = static_cast<Cursor>(i);
        for (const int system : kSystemCursors) EXPECT_NE(CursorPicture(cursor), LoadCursorW(nullptr, system)) << i;
        // Asking twice must give the same handle, not a new cursor each time.
        EXPECT_EQ(CursorPicture(cursor), CursorPicture(cursor));
    }
    EXPECT_EQ(CursorPicture(Cursor::Arrow), LoadCursorW(nullptr, IDC_ARROW));
}
