/*
 * Drives the snapshot command through the reader's window and checks the picture that arrives on
 * the clipboard. The tests open generated PDFs, start the command and drag a band in scripted
 * steps, then either read the picture back through ClipboardPicture or ask the command whether it
 * is still checked. The clipboard is shared by the whole desktop, so a picture has to be read
 * after the step that made it and before the next copy.
 */
#include <cstring>

#include "app/chrome/command_names.h"
#include "app/shell/package.h"
#include "app/shell/services/split_view.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/gdi.h"
#include "platform/ui/window.h"
#include "reader/reader_test.h"

using namespace rireriredor;

namespace {

using Snapshot = ReaderTest;

bool IsChecked(int32_t command) {
    return features::FindCommand(command)->checked();
}

// Gives an empty picture if the clipboard holds no CF_DIB, so a failed copy shows up as a size of
// 0. The handle belongs to the clipboard, which is why the pixels are copied out before it is
// closed.
ui_test::Pixels ClipboardPicture() {
    ui_test::Pixels picture;
    OpenClipboard(nullptr);
    if (const HGLOBAL memory = GetClipboardData(CF_DIB)) {
        const auto* bytes = static_cast<const uint8_t*>(GlobalLock(memory));
        BITMAPINFOHEADER header;
        std::memcpy(&header, bytes, sizeof header);
        picture = {header.biWidth, std::abs(header.biHeight), {}};
        // Rows of a DIB are padded to a multiple of four bytes: 81 pixels of 3 bytes take 243
        // bytes and occupy 244.
        const int pixel = header.biBitCount / 8, stride = (picture.width * pixel + 3) / 4 * 4;
        for (int y = 0; y < picture.height; ++y) {
            // A positive height means that the lowest row is stored first: of 80 rows, the top one
            // is then row 79 in memory.
            const uint8_t* at = bytes + header.biSize + stride * (header.biHeight > 0 ? picture.height - 1 - y : y);
            for (int x = 0; x < picture.width; ++x, at += pixel) picture.colours.push_back(RGB(at[2], at[1], at[0]));
        }
    }
    CloseClipboard();
    return picture;
}

}  // namespace

TEST_F(Snapshot, ASnapshotCopiesWhatIsShownUnderTheBand) {
    Open(PagesPdf({{"1 0 0 rg 100 700 50 50 re f 0 0 1 rg 150 650 50 50 re f", ""}}));
    // The band is drawn from its lower right corner to its upper left one and measures 81 by 80
    // points. Its top left corner falls in the red square, its lower right one in the blue square,
    // and its top right one on bare paper.
    Run({"command f-home-snapshot", "page 1 drag 191 660 110 740", "expect has been copied", "press OK"});
    const ui_test::Pixels picture = ClipboardPicture();
    ASSERT_NEAR(picture.width, 81 * ViewZoom(), 2);
    ASSERT_NEAR(picture.height, 80 * ViewZoom(), 2);
    EXPECT_EQ(picture.At(0, 0), RGB(255, 0, 0));
    EXPECT_EQ(picture.At(picture.width - 1, 0), RGB(255, 255, 255));
    EXPECT_EQ(picture.At(picture.width - 1, picture.height - 1), RGB(0, 0, 255));
    EXPECT_FALSE(IsChecked(cmd::kSnapshot));

    const RECT area = DocumentArea();
    const auto drag = [&](int x, int y) {
        return "drag " + std::to_string(x) + " " + std::to_string(y) + " " + std::to_string(area.right + 9) + " " +
               std::to_string(area.bottom + 9);
    };
    // Both drags end 9 pixels outside the area, and the band counts as far as the area reaches.
    // The first leaves a single column and is refused; the second leaves 30 by 20 pixels.
    Run({"command f-home-snapshot", drag(area.right - 1, area.top), "expect could not be copied", "press OK",
         "command f-home-snapshot", drag(area.right - 30, area.bottom - 20), "press OK"});
    EXPECT_EQ(ClipboardPicture().colours.size(), 30u * 20);
}

TEST_F(Snapshot, ASnapshotOfASplitViewsOtherPaneShowsWhatStandsThere) {
    Open(PagesPdf({{"1 0 0 rg 0 0 612 792 re f", ""}, {"0 0 1 rg 0 0 612 792 re f", ""}}));
    Run({"command f-view-split-v"});
    GoToPage(2);
    const RECT all = DocumentAreaWithScrollBars();
    split_view::Pane* const pane = split_view::PaneAt({all.right - 40, (all.top + all.bottom) / 2});
    ASSERT_TRUE(pane && pane->PageRect(1));
    const RECT area = pane->PagesArea();
    RECT page = *pane->PageRect(1);
    // The pane may show a part of the page, so the drag starts from the corner of what is visible.
    IntersectRect(&page, &page, &area);
    const int x = page.left + 5, y = page.top + 5;
    const auto at = [](int left, int top) { return std::to_string(left) + " " + std::to_string(top) + " "; };
    Run({"command f-home-snapshot", "drag " + at(x, y) + at(x + 40, y + 30), "expect has been copied", "press OK"});
    const ui_test::Pixels picture = ClipboardPicture();
    EXPECT_EQ(std::pair(picture.width, picture.height), std::pair(40, 30));
    EXPECT_EQ(picture.At(20, 15), RGB(255, 0, 0));  // the main view alone has gone to the second page
    EXPECT_FALSE(IsChecked(cmd::kSnapshot));
}

TEST_F(Snapshot, ASnapshotIsGivenUpWithoutAWord) {
    Open(ThreePages());
    const auto loseTheMouse = [&] {
        const POINT point = Reader::Point(1, 200, 700);
        ui_test::PressMouse(Window(), point.x, point.y);
        ReleaseCapture();
        ui_test::ReleaseMouse(Window(), point.x + 50, point.y + 50);
    };
    // The third ending is a drag without width. The fourth gives the command a second time, which
    // switches it off.
    const driver::Step endings[] = {"key Esc",
                                    "page 1 click 200 700 right",
                                    "page 1 drag 200 700 200 650",
                                    "command f-home-snapshot",
                                    loseTheMouse,
                                    [&] { OpenDocument(Write("b.pdf", ThreePages())); }};
    for (const driver::Step& ending : endings) {
        // The middle step proves that the command was on, since otherwise an ending that does
        // nothing would pass.
        Run({"command f-home-snapshot", [] { EXPECT_TRUE(IsChecked(cmd::kSnapshot)); }, ending});
        EXPECT_FALSE(IsChecked(cmd::kSnapshot)) << ending.line;
    }
}
