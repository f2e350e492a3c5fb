/*
 * Checks painting and drawing calls by the pixels they leave behind. The painting tests work on a
 * TestWindow and look at the messages it got, the rectangles it was asked to paint or a
 * screenshot. The others draw into a Canvas, a bitmap in memory, and read it back pixel by pixel
 * or count what is no longer white. Expected positions rest on the rule that the right and bottom
 * edges of a rectangle lie outside it.
 */
#include <gtest/gtest.h>

#include "platform/base/vector_path.h"
#include "test_window.h"

using namespace desktop::testing;

namespace {

constexpr COLORREF kWhite = RGB(255, 255, 255), kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255);

// A memory bitmap to draw on, white at first.
class Canvas {
  public:
    Canvas(int width, int height) : dc(CreateCompatibleDC(nullptr)) {
        BITMAPINFO info;
        info.bmiHeader.biWidth = width;
        // A negative height puts the top row first in memory, so At can find a pixel at y * width
        // + x.
        info.bmiHeader.biHeight = -height;
        bitmap = CreateDIBSection(dc, &info, DIB_RGB_COLORS, reinterpret_cast<void**>(&bits), nullptr, 0);
        // The bitmap that was selected before is kept, because ours has to be out of the device
        // context again before it is deleted.
        before = SelectObject(dc, bitmap);
        const RECT all{0, 0, width, height};
        FillRect(dc, &all, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
        width_ = width;
    }
    ~Canvas() {
        SelectObject(dc, before);
        DeleteDC(dc);
        DeleteObject(bitmap);
    }
    // The bitmap holds red in bits 16 to 23 and blue in the lowest byte, while a COLORREF has them
    // the other way round: 0xFF0000 in memory becomes RGB(255, 0, 0). The position is not checked,
    // so it has to lie within the bitmap.
    COLORREF At(int x, int y) const {
        const uint32_t value = bits[y * width_ + x];
        return RGB(static_cast<int>(value >> 16 & 0xFF), static_cast<int>(value >> 8 & 0xFF),
                   static_cast<int>(value & 0xFF));
    }
    // How many pixels differ from white within the rectangle.
    int Drawn(RECT rect) const {
        int count = 0;
        for (int y = rect.top; y < rect.bottom; ++y) {
            for (int x = rect.left; x < rect.right; ++x) count += At(x, y) != kWhite;
        }
        return count;
    }
    HDC dc;
    HBITMAP bitmap;
    // Points into the bitmap's own memory and is valid only as long as the bitmap.
    uint32_t* bits = nullptr;

  private:
    HGDIOBJ before;
    int width_;
};

}  // namespace

TEST(Painting, InvalidPartsAreUnitedAndClipped) {
    TestWindow window;
    HBRUSH red = CreateSolidBrush(kRed);
    std::vector<RECT> updates;
    window.on[WM_PAINT] = [&](WPARAM, LPARAM) {
        PAINTSTRUCT paint;
        HDC dc = BeginPaint(window.window, &paint);
        updates.push_back(paint.rcPaint);
        // The whole window is filled on purpose: only the two invalid rectangles may change on the
        // screen, whatever the handler draws.
        const RECT all{0, 0, 400, 300};
        FillRect(dc, &all, red);  // more than was asked for
        EndPaint(window.window, &paint);
        return 0;
    };
    const RECT first{10, 10, 20, 20}, second{50, 60, 70, 80};
    InvalidateRect(window.window, &first, FALSE);
    InvalidateRect(window.window, &second, FALSE);
    Pump();
    ASSERT_EQ(updates.size(), 1u);
    EXPECT_EQ(updates[0].left, 10);
    // rcPaint is the box around both rectangles, from 10 to 70 across. The point (30, 30) checked
    // below lies in that box but in neither rectangle, so clipping to the box alone would turn it
    // red.
    EXPECT_EQ(updates[0].right, 70);
    const Pixels pixels = Screenshot(window.window);
    EXPECT_EQ(pixels.At(15, 15), kRed);
    EXPECT_EQ(pixels.At(60, 70), kRed);
    EXPECT_NE(pixels.At(30, 30), kRed) << "between the two nothing was invalid";
    EXPECT_EQ(updates.size(), 1u) << "showing it again paints nothing";

    InvalidateRect(window.window, &first, FALSE);
    // Paints before it returns, without waiting for messages. The Pump that follows must find
    // nothing left to paint.
    UpdateWindow(window.window);
    EXPECT_EQ(updates.size(), 2u) << "at once";
    Pump();
    EXPECT_EQ(updates.size(), 2u);
    DeleteObject(red);
}

TEST(Painting, ErasesOnlyWhenAsked) {
    TestWindow window;
    window.on[WM_ERASEBKGND] = [](WPARAM, LPARAM) { return 1; };
    // Drops the messages from showing the window, which may include an erasing of its own.
    window.seen.clear();
    InvalidateRect(window.window, nullptr, FALSE);
    Pump();
    EXPECT_EQ(window.Count(WM_ERASEBKGND), 0u);
    InvalidateRect(window.window, nullptr, TRUE);
    Pump();
    EXPECT_EQ(window.Count(WM_ERASEBKGND), 1u);
}

TEST(Drawing, ShapesCoverTheirPixels) {
    Canvas canvas(40, 40);
    HPEN pen = CreatePen(PS_SOLID, 1, kRed);
    SelectObject(canvas.dc, pen);
    DeleteObject(pen);  // still selected, so it still draws
    // Without a brush the rectangle is only an outline, so (8, 8) inside it stays white.
    SelectObject(canvas.dc, GetStockObject(NULL_BRUSH));
    // Covers the columns 5 to 14 and the rows 5 to 11.
    Rectangle(canvas.dc, 5, 5, 15, 12);
    EXPECT_EQ(canvas.At(5, 5), kRed);
    EXPECT_EQ(canvas.At(14, 11), kRed);
    EXPECT_EQ(canvas.At(15, 12), kWhite) << "right and bottom lie outside";
    EXPECT_EQ(canvas.At(8, 8), kWhite);

    MoveToEx(canvas.dc, 20, 20, nullptr);
    LineTo(canvas.dc, 25, 20);
    EXPECT_EQ(canvas.At(24, 20), kRed);
    EXPECT_EQ(canvas.At(25, 20), kWhite) << "the end point is left out";
    // The first line left out its end point but moved the position there. The second one starts at
    // (25, 20), so this pixel turns red now.
    LineTo(canvas.dc, 25, 15);
    EXPECT_EQ(canvas.At(25, 20), kRed);
    EXPECT_EQ(canvas.At(25, 15), kWhite);

    const RECT part{30, 30, 33, 33};
    InvertRect(canvas.dc, &part);
    EXPECT_EQ(canvas.At(31, 31), 0u);
}

TEST(Drawing, OriginAndClippingAreRestored) {
    Canvas canvas(40, 40);
    HBRUSH red = CreateSolidBrush(kRed);
    // Shifts the origin so that 110 in drawing coordinates is pixel 10. The clip from 110 to 120
    // then leaves 10 by 10 pixels, the 100 counted below; after RestoreDC all 40 by 40 are filled.
    SetViewportOrgEx(canvas.dc, -100, -100, nullptr);  // draws in the coordinates of a window
    const int saved = SaveDC(canvas.dc);
    IntersectClipRect(canvas.dc, 110, 110, 120, 120);
    const RECT all{0, 0, 1000, 1000};
    FillRect(canvas.dc, &all, red);
    EXPECT_EQ(canvas.Drawn({0, 0, 40, 40}), 100);
    EXPECT_EQ(canvas.At(10, 10), kRed);
    EXPECT_TRUE(RestoreDC(canvas.dc, saved));
    FillRect(canvas.dc, &all, red);
    EXPECT_EQ(canvas.Drawn({0, 0, 40, 40}), 1600);
    DeleteObject(red);
}

TEST(Drawing, PicturesOfEveryKindLandTheRightWayUp) {
    // Two rows of two pixels: red blue / white black. Rows of 24 bits end at 4 bytes.
    static constexpr uint8_t kTopDown24[] = {0, 0, 255, 255, 0, 0, 9, 9, 255, 255, 255, 0, 0, 0, 9, 9};
    // The bytes of a pixel are in the order blue, green, red, so 0, 0, 255 is red. With a positive
    // height the lower row comes first: white and black, then red and blue. The 24-bit rows have 6
    // bytes of pixels and two 9s as filling, which would show as wrong colours if they were read
    // as pixels.
    static constexpr uint8_t kBottomUp32[] = {255, 255, 255, 0, 0, 0, 0, 0, 0, 0, 255, 0, 255, 0, 0, 0};
    struct Case {
        WORD bits;
        LONG height;
        const uint8_t* data;
    };
    for (const Case& one : {Case{24, -2, kTopDown24}, Case{32, 2, kBottomUp32}}) {
        SCOPED_TRACE(one.bits);
        Canvas canvas(10, 10);
        BITMAPINFO info;
        info.bmiHeader.biWidth = 2;
        info.bmiHeader.biHeight = one.height;
        info.bmiHeader.biBitCount = one.bits;
        EXPECT_EQ(SetDIBitsToDevice(canvas.dc, 4, 4, 2, 2, 0, 0, 0, 2, one.data, &info, DIB_RGB_COLORS), 2);
        EXPECT_EQ(canvas.At(4, 4), kRed);
        EXPECT_EQ(canvas.At(5, 4), kBlue);
        EXPECT_EQ(canvas.At(4, 5), kWhite);
        EXPECT_EQ(canvas.At(5, 5), 0u);
        // Four pixels are drawn, but the white one cannot be told from the background.
        EXPECT_EQ(canvas.Drawn({0, 0, 10, 10}), 3);
        // Off the edge only what fits is read and written.
        SetDIBitsToDevice(canvas.dc, -1, 9, 2, 2, 0, 0, 0, 2, one.data, &info, DIB_RGB_COLORS);
        // The picture starts at (-1, 9), so only its upper right pixel falls on the canvas.
        EXPECT_EQ(canvas.At(0, 9), kBlue);
    }
}

TEST(Drawing, CopiesWithinOneBitmapAndBlends) {
    Canvas canvas(20, 20);
    HBRUSH blue = CreateSolidBrush(kBlue);
    const RECT mark{2, 2, 4, 4};
    FillRect(canvas.dc, &mark, blue);
    DeleteObject(blue);
    // The blue square moves from 2..3 to 3..4. If pixels already overwritten were read again, blue
    // would trail on to (5, 5), which has to stay white.
    BitBlt(canvas.dc, 1, 1, 10, 10, canvas.dc, 0, 0, SRCCOPY);  // overlapping, downwards
    EXPECT_EQ(canvas.At(3, 3), kBlue);
    EXPECT_EQ(canvas.At(4, 4), kBlue);
    EXPECT_EQ(canvas.At(5, 5), kWhite);

    Canvas dot(1, 1);
    *dot.bits = 0x80800000;  // half red, premultiplied
    BLENDFUNCTION blend;
    blend.AlphaFormat = AC_SRC_ALPHA;
    AlphaBlend(canvas.dc, 10, 10, 5, 5, dot.dc, 0, 0, 1, 1, blend);
    // Alpha 0x80 is 128, so 127/255 of the white remains. Red is 128 + 127 = 255, green and blue
    // are 127. The single pixel is stretched over 10 to 14, which leaves (15, 15) white.
    EXPECT_EQ(canvas.At(14, 14), RGB(255, 127, 127));
    EXPECT_EQ(canvas.At(15, 15), kWhite);
}

TEST(Text, MeasuresWhatItDraws) {
    Canvas canvas(300, 60);
    HFONT font =
        CreateFontW(-20, 0, 0, 0, FW_NORMAL, 0, 0, 0, DEFAULT_CHARSET, 0, 0, CLEARTYPE_QUALITY, 0, u"Segoe UI");
    SelectObject(canvas.dc, font);
    SetBkMode(canvas.dc, TRANSPARENT);
    SIZE size;
    GetTextExtentPoint32W(canvas.dc, u"Rainfall", 8, &size);
    TextOutW(canvas.dc, 10, 10, u"Rainfall", 8);
    EXPECT_GT(canvas.Drawn({10, 10, 10 + size.cx, 10 + size.cy}), 100);
    // Two pixels are allowed for smoothed edges that reach beyond the measured width.
    EXPECT_EQ(canvas.Drawn({10 + size.cx + 2, 0, 300, 60}), 0);
    EXPECT_EQ(canvas.Drawn({0, 0, 300, 10}), 0);
    DeleteObject(font);
}

TEST(Text, ShortensToFit) {
    Canvas canvas(200, 40);
    const UINT plain = DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX;
    RECT wide{0, 0, 200, 40};
    // DT_CALCRECT draws nothing and writes the size into the rectangle, so each measurement gets a
    // copy.
    RECT measured = wide;
    DrawTextW(canvas.dc, u"A & B.pdf", -1, &measured, plain | DT_CALCRECT);
    RECT marked = wide;
    DrawTextW(canvas.dc, u"A & B.pdf", -1, &marked, DT_SINGLELINE | DT_CALCRECT);
    EXPECT_GT(measured.right, marked.right) << "only DT_NOPREFIX shows the \"&\"";

    RECT narrow{20, 0, 100, 40};
    DrawTextW(canvas.dc, u"/home/user/a rather long folder/and a long name.pdf", -1, &narrow,
              plain | DT_PATH_ELLIPSIS | DT_END_ELLIPSIS);
    EXPECT_GT(canvas.Drawn(narrow), 50);
    EXPECT_EQ(canvas.Drawn({102, 0, 200, 40}), 0);

    RECT block{0, 0, 60, 0};
    const int height = DrawTextW(canvas.dc, u"several words on several lines", -1, &block, DT_WORDBREAK | DT_CALCRECT);
    // measured.bottom is the height of one line, so the text must have been broken into more than
    // two, none wider than the 60 given.
    EXPECT_GT(height, 2 * measured.bottom);
    EXPECT_LE(block.right, 60);
}

TEST(Shapes, SmoothPathsKeepToTheirPixels) {
    Canvas canvas(40, 40);
    base::VectorPath square, disc;
    square.AddRectangle(5, 5, 10, 10);
    FillPath(canvas.dc, square, kRed);
    // Edges on whole pixels must not be smoothed: 10 by 10 gives exactly 100, while a blurred rim
    // would add to the count.
    EXPECT_EQ(canvas.Drawn({0, 0, 40, 40}), 100) << "whole pixels stay sharp";

    // A square of 18 with corners rounded by 4. The middles of its top and left edges are full
    // red, and 20 + 18 = 38 is the first column outside.
    disc.AddRectangle(20, 20, 18, 18, 4);
    FillPath(canvas.dc, disc, kRed);
    EXPECT_EQ(canvas.At(29, 20), kRed);
    EXPECT_EQ(canvas.At(20, 29), kRed);
    EXPECT_EQ(canvas.At(20, 20), kWhite) << "the corner is round";
    EXPECT_EQ(canvas.At(38, 29), kWhite);
}
