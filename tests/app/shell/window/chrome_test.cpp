/*
 * Tests the parts of the main window around the pages: ribbon, sidebar, splitter, status bar,
 * menus and the file view. The fixture opens a document of three pages before each test, and the
 * tests then drive the window with Run steps or with single mouse and key events. Results are read
 * from the layout, from the state of the app or from screenshots. Several tests compare pixels
 * before and after a forced repaint, which shows whether a change had repainted all that it
 * should.
 */
#include "app/chrome/ribbon_tables.h"
#include "app/chrome/sidebar.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/window/window_chrome.h"
#include "platform/ui/menu.h"
#include "platform/ui/window.h"
#include "reader.h"

namespace rireriredor {
namespace {

class Chrome : public ReaderTest {
  protected:
    void SetUp() override {
        ReaderTest::SetUp();
        Open(ThreePages());
    }
    std::vector<COLORREF> PixelsOfRows(int top, int bottom) const {
        const ui_test::Pixels all = ui_test::Screenshot(Window());
        // Pixels lie row after row and bottom is not included: in a window 900 wide, rows 10 to 12
        // are the elements 9000 to 10799.
        return {all.colours.begin() + top * all.width, all.colours.begin() + bottom * all.width};
    }
    // Whether a paint of everything would change what the window shows in these rows. Those of the pages are left out:
    // pictures of pages arrive in their own time.
    bool IsStaleBetween(int top, int bottom) const {
        // This shot must come before the invalidation, which would put right whatever is out of
        // date.
        const std::vector<COLORREF> shown = PixelsOfRows(top, bottom);
        RedrawWindow(Window(), nullptr, nullptr, RDW_INVALIDATE | RDW_ALLCHILDREN);
        return shown != PixelsOfRows(top, bottom);
    }
};

TEST_F(Chrome, TheSplitterIsTakenWhereItsCursorShowsAndLetGoWithTheMouse) {
    const int edge = DocumentArea().left, y = DocumentArea().top + 100;
    ASSERT_TRUE(chrome::CursorAt(edge + 1, y));
    ui_test::PressMouse(Window(), edge + 1, y);
    ui_test::MoveMouse(Window(), edge + 60, y);
    EXPECT_NEAR(DocumentArea().left, edge + 60, 3);
    ReleaseCapture();  // as when a dialog comes up
    // Without the capture the drag is over, so the edge stays at about 60 although the button was
    // never released.
    ui_test::MoveMouse(Window(), edge + 120, y);
    EXPECT_NEAR(DocumentArea().left, edge + 60, 3);
    ui_test::ReleaseMouse(Window(), edge + 120, y);
}

TEST_F(Chrome, TheRibbonTakesNoInputInFullScreen) {
    Run({"key F11"});
    // Row 21 is where the document's name stands in the caption when the ribbon is shown.
    for (int x = 0; x < DocumentArea().right; x += 10) {
        ui_test::MoveMouse(Window(), x, 21);
        ASSERT_FALSE(chrome::CursorAt(x, 21)) << "the document's name in the caption is still a link";
    }
    Run({"key F10", "key Down"});
    // Down has scrolled the page, so F10 did not hand the keys to the hidden ribbon.
    EXPECT_GT(ScrollY(), 0);
}

TEST_F(Chrome, TheKeyboardHidesTheButtonsAndBringsThemBack) {
    const int top = DocumentArea().top;
    Run({"key F10"});
    for (size_t tab = 0; tab < RibbonTabs().size(); ++tab) Run({"key Right"});
    Run({"key Enter"});
    // With the buttons hidden, the pages begin right under the part of the ribbon that TopHeight
    // measures. The same keys then bring back the old top.
    EXPECT_EQ(DocumentArea().top, App().chrome.ribbon.TopHeight());
    Run({"key F10", "key Enter"});
    EXPECT_EQ(DocumentArea().top, top);
}

TEST_F(Chrome, TheRibbonShowsWhatIsChosenAlsoUnderThePointer) {
    SetWindowPos(Window(), nullptr, 0, 0, 1920, 700, SWP_NOMOVE | SWP_NOZORDER);  // all groups have room
    ui_test::Pump();
    RECT rect;
    // Clicks its way along the row of tabs until one is open that has the "facing" button.
    for (int x = 60; x < 500 && !chrome::FindButtonRect("facing", rect); x += 30) ui_test::Click(Window(), x, 58);
    ASSERT_TRUE(chrome::FindButtonRect("facing", rect));
    Run({"command zoom-to 25"});  // no lower scroll bar comes or goes, which would repaint everything
    const auto click = [&](const char* icon) {
        EXPECT_TRUE(chrome::FindButtonRect(icon, rect)) << icon;
        ui_test::Click(Window(), rect.left + 10, rect.top + 6);
        ui_test::Pump();
        // The pointer still rests on the button, so this is the colour it has while pointed at.
        return ui_test::Screenshot(Window()).At(rect.left + 6, rect.bottom - 6);
    };
    for (const char* layout : {"facing", "continuous-facing", "single-page", "continuous"}) {
        click(layout);
        EXPECT_FALSE(IsStaleBetween(0, DocumentArea().top)) << layout;
    }
    Run({"command zoom-to 400", "command last-page"});
    // Once one has rested there
    EXPECT_TRUE(ui_test::PumpUntil([this] { return IsEnabled("f-view-prev-view"); }));
    ui_test::Pump();
    // The button for the previous view was enabled by the passing of time, not by a click, and the
    // ribbon must have repainted for that too.
    EXPECT_FALSE(IsStaleBetween(0, DocumentArea().top));
    // Two clicks switch the toggle over and back, so the two colours must differ whichever state
    // it began in.
    for (const char* toggle : {"rulers", "line-weights"}) EXPECT_NE(click(toggle), click(toggle)) << toggle;
}

TEST_F(Chrome, TheDocumentsNameMovesTheWindowAndAClickOpensTheProperties) {
    const auto hit = [&](int x) { return App().chrome.ribbon.NcHitTest(x, 21); };
    int x = 0;
    while (x < WindowArea().right && !App().chrome.ribbon.IsDocumentName(x, 21)) x += 5;
    ASSERT_EQ(hit(x + 5), HTCAPTION);
    ui_test::DoubleClick(Window(), x + 5, 21);
    EXPECT_TRUE(ui_test::PumpUntil([this] { return IsZoomed(Window()); }));
    // Waits out the whole 700, as the condition never holds. A double click must not open the
    // properties late, by way of its first click.
    ui_test::PumpUntil([] { return false; }, 700);
    EXPECT_FALSE(chrome::IsBackstageShown());
    while (!App().chrome.ribbon.IsDocumentName(x, 21)) x += 5;
    // The window is maximized now, so the name was looked for again from the old x onwards.
    ui_test::Click(Window(), x + 5, 21);
    EXPECT_TRUE(ui_test::PumpUntil(chrome::IsBackstageShown));
}

TEST_F(Chrome, EveryPanelCanBeReachedInALowWindow) {
    SetWindowPos(Window(), nullptr, 0, 0, 900, 430, SWP_NOMOVE | SWP_NOZORDER);
    ui_test::Pump();
    const int x = AppSidebar().rect.left + 20, lowest = AppSidebar().rect.bottom;
    // Steps down the sidebar's buttons, 37 apart, to the last one that fits whole. With a top of
    // 100 and a lowest of 300 it stops at 268, as 305 is too far and 285 still fits. With a lowest
    // of 280 it also gets to 268, but 285 sticks out, so it goes back to 231.
    int more = AppSidebar().rect.top + 20;
    while (more + 37 < lowest) more += 37;
    if (more + 17 > lowest) more -= 37;
    // Set before the click, because the menu of the remaining panels takes over the message loop
    // until something is chosen.
    ui_test::InNextDialog([] {
        ui_test::Key(VK_UP);  // from below: the last panel
        ui_test::Key(VK_RETURN);
    });
    ui_test::Click(Window(), x, more);
    EXPECT_GT(AppSidebar().ActivePanel(), kFirstAddedPanel);
    EXPECT_EQ(DocumentArea().left, AppSidebar().Width());
}

TEST_F(Chrome, TheKeyboardReachesThumbnailsAndMenus) {
    Run({"key F6", "key Down", "key Down"});
    EXPECT_EQ(CurrentPage(), 3);
    Run({"key Esc"});
    EXPECT_EQ(GetFocus(), Window());
    for (const auto& [key, modifiers] : {std::pair<int, unsigned>{VK_APPS, 0}, {VK_F1 + 9, ui_test::kShift}}) {
        ui_test::InNextDialog([] {
            ui_test::Key(VK_DOWN);  // Rulers
            ui_test::Key(VK_RETURN);
        });
        // Taken anew in each round: the first choice of Rulers moves the top of the pages one way,
        // the second moves it back.
        const int top = DocumentArea().top;
        ui_test::Key(key, modifiers);
        EXPECT_NE(DocumentArea().top, top) << key;
    }
    // A digit from the number pad counts as a typed page number as well; Enter then goes from page
    // 3 to page 2.
    SendMessageW(Window(), WM_KEYDOWN, VK_NUMPAD0 + 2, 0);
    Run({"key Enter"});
    EXPECT_EQ(CurrentPage(), 2);
}

TEST_F(Chrome, CtrlAndPlusZoomInWhereverPlusNeedsShift) {
    Run({"command zoom-to 100"});
    // The same key code comes with Shift on some keyboards and without it on others. Shift must
    // not turn this into a rotation, as it does with minus below.
    for (const unsigned shift : {0u, unsigned{ui_test::kShift}}) {
        const int32_t before = ShownZoomPercent();
        ui_test::Key(VK_OEM_PLUS, ui_test::kControl | shift);
        EXPECT_GT(ShownZoomPercent(), before) << shift;
    }
    EXPECT_EQ(ViewRotation(), 0);
    ui_test::Key(VK_OEM_MINUS, ui_test::kControl | ui_test::kShift);
    EXPECT_EQ(ViewRotation(), 270);
}

TEST_F(Chrome, AWindowOfALargerMonitorIsFittedIntoThisOne) {
    MONITORINFO monitor;
    GetMonitorInfoW(MonitorFromWindow(Window(), MONITOR_DEFAULTTONEAREST), &monitor);
    const RECT& work = monitor.rcWork;
    // The first place is 1000 wide and hangs 900 over the right edge; the second is larger than
    // the work area on every side.
    const RECT places[] = {{work.right - 100, work.top + 200, work.right + 900, work.top + 700},
                           {work.left - 500, work.top - 300, work.right + 900, work.bottom + 700}};
    for (const RECT& place : places) {
        WINDOWPLACEMENT placement;
        placement.rcNormalPosition = place;
        placement.showCmd = SW_SHOWNORMAL;
        SaveWindowPlacement(placement.rcNormalPosition, placement.showCmd == SW_SHOWMAXIMIZED);
        ASSERT_TRUE(RestoreWindowPlacement(Window()));
        ui_test::Pump();
        RECT now, seen;
        GetWindowRect(Window(), &now);
        EXPECT_TRUE(IntersectRect(&seen, &now, &work) && EqualRect(&seen, &now)) << place.left;
        // A window keeps its width if that fits and is otherwise cut to the work area: the first
        // stays 1000 wide on a monitor with that much room, the second gets the full width.
        EXPECT_EQ(now.right - now.left, std::min(place.right - place.left, work.right - work.left));
    }
}

TEST_F(Chrome, AMenuIsAboutTheDocumentThatItWasOpenedFor) {
    const std::u16string other = Write("other.pdf", ThreePages());
    bool ran = false;
    // Runs while the menu is open. The active document changes under it, so choosing "Delete"
    // afterwards must not run the action.
    ui_test::InNextDialog([&] {
        EXPECT_TRUE(IsMenuOpen());
        OpenDocument(other);
        ui_test::Key(VK_DOWN);
        ui_test::Key(VK_RETURN);
    });
    PopupMenu().Add(u"Delete", [&] { ran = true; }).Show(Window(), {300, 300});
    EXPECT_FALSE(ran);
}

TEST_F(Chrome, TheSecondPressOnARecentFileDoesNothing) {
    Open(PagesPdf(std::vector<TestPage>(30)), "long.pdf");
    GoToPage(20);
    Run({"command close", "command close"});
    const POINT first{DocumentArea().left + 400, DocumentArea().top + 120};  // the latest, in the left column
    ui_test::DoubleClick(Window(), first.x, first.y);
    EXPECT_EQ(TabCount(), 1);
    // The row may belong to either closed file. The long one has to open on page 20, where it was
    // left, the short one on page 1.
    EXPECT_EQ(CurrentPage(), PageCount() == 30 ? 20 : 1);
}

TEST_F(Chrome, TheStatusBarFollowsTheLayout) {
    Run({"command zoom-to 25"});  // no lower scroll bar comes or goes, which would repaint everything
    for (const char* command : {"command f-view-facing", "command continuous"}) {
        Run({command});
        EXPECT_FALSE(IsStaleBetween(DocumentArea().bottom, WindowArea().bottom)) << command;
    }
}

TEST_F(Chrome, AStatusBarThatHidesItselfStaysWhileAPageIsTyped) {
    Run({"command f-view-status-bar-auto-hide", "move 400 300"});
    ASSERT_TRUE(ui_test::PumpUntil([] { return !chrome::IsStatusBarShown(); }, 20000));
    // The timer is run by hand, once with the page box open and once after typing, to give the bar
    // its chances to hide.
    Run({"key Ctrl+G", features::OnTimer, "type 3", features::OnTimer});
    EXPECT_TRUE(chrome::IsStatusBarShown());
    Run({"key Enter"});
    EXPECT_EQ(CurrentPage(), 3);
}

TEST_F(Chrome, TheFileViewShowsThePropertiesOfTheDocumentThatIsActive) {
    Run({"command document-properties"});
    const std::vector<COLORREF> first = PixelsOfRows(App().chrome.ribbon.TopHeight(), WindowArea().bottom);
    Open(PagesPdf({{}}), "second.pdf");
    Run({"command document-properties", "command close"});
    // Closing the second document makes the first active again, and the view must follow without
    // being asked for anew.
    EXPECT_TRUE(PixelsOfRows(App().chrome.ribbon.TopHeight(), WindowArea().bottom) == first);
}

TEST_F(Chrome, NothingShowsThroughTheFileView) {
    Run({"click 30 58"});
    const int top = App().chrome.ribbon.TopHeight();
    // The file view over plain pages is the pattern. The splits and other views opened later must
    // leave no trace in it.
    const std::vector<COLORREF> alone = PixelsOfRows(top, WindowArea().bottom);
    for (const char* command : {"command f-view-split-v", "command f-view-loupe", "command f-view-reflow"}) {
        Run({"key Esc", command, "click 30 58"});
        EXPECT_TRUE(chrome::IsBackstageShown() && PixelsOfRows(top, WindowArea().bottom) == alone) << command;
    }
}

TEST_F(Chrome, ShortcutsWorkFromTheFileView) {
    Run({"command document-properties", "key Ctrl+O", "expect PDF documents", "press Cancel"});
    EXPECT_FALSE(chrome::IsBackstageShown());
}

TEST_F(Chrome, TextViewsHaveOneScrollBar) {
    POINT bar{DocumentArea().right + 2, DocumentArea().top + 50};
    // WindowFromPoint expects screen coordinates, while the areas are in those of the window.
    ClientToScreen(Window(), &bar);
    ASSERT_EQ(WindowFromPoint(bar), App().window.verticalBar);
    for (const char* command : {"command f-view-reflow", "command f-view-text-viewer"}) {
        Run({command});
        EXPECT_NE(WindowFromPoint(bar), App().window.verticalBar) << command;
    }
}

}  // namespace
}  // namespace rireriredor
