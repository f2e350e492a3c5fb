/*
 * Checks how the view zooms, scrolls, turns pages and lays them out, mostly through the keys,
 * wheel and clicks a user would send to a real window. Each test opens small PDFs in a Reader of
 * its own, changes the view, and compares the current page, scroll position or page rectangle in
 * the shared application state. Where a screen has to be painted or an animation to run, the test
 * updates the window or pumps messages before it looks. Others cover the tab strip, the
 * preferences for opening and what each tab keeps for itself.
 */
#include "app/chrome/command_names.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/window/tab_strip.h"
#include "app/shell/window/wheel.h"
#include "platform/ui/window.h"
#include "reader.h"

namespace rireriredor {
namespace {

TEST(View, ZoomStepsNeverGoAgainstTheirDirection) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    struct Case {
        float from, in, out;
    };
    // From 1.1, between two steps, the next ones are 1.25 and 1. At the largest zoom of 8 stepping
    // in changes nothing. 0.15 lies below the smallest step of 0.25, so stepping out must leave it
    // alone and not raise it to 0.25.
    for (const Case& c : {Case{1.1f, 1.25f, 1},
                          {1.25f, 1.5f, 1},
                          {5, 6, 4},
                          {8, 8, 6},
                          {4, 6, 3},
                          {0.15f, 0.25f, 0.15f},
                          {0.25f, 0.33f, 0.25f}}) {
        SetZoom(c.from);
        StepZoom(1);
        EXPECT_FLOAT_EQ(App().document.zoom, c.in) << "in from " << c.from;
        // The step in has changed the zoom, so the start is set again for the step out.
        SetZoom(c.from);
        StepZoom(-1);
        EXPECT_FLOAT_EQ(App().document.zoom, c.out) << "out from " << c.from;
    }
}

TEST(View, ZoomingKeepsThePlaceUnderThePointer) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    SetZoom(2);
    GoToPage(2);
    const int x = App().ViewWidth() / 3, y = App().ViewHeight() / 4;
    PagePoint before, after;
    ASSERT_TRUE(ViewToPage(2, x, y, before));
    // The pointer's place is the fixed point of each step; the same view point must still show the
    // same page point to within 2 units after three of them.
    for (int i = 0; i < 3; ++i) StepZoom(1, {x, y});
    ASSERT_TRUE(ViewToPage(2, x, y, after));
    EXPECT_NEAR(before.x, after.x, 2);
    EXPECT_NEAR(before.y, after.y, 2);
}

TEST(View, APageGoneToIsTheCurrentOneWhereverItStands) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    EXPECT_EQ(App().view.ScrollXMax(), 0);  // fitted beside the sidebar, which came with it
    // At such zooms several pages can be in view at once, so the scroll position alone may not
    // tell which page was asked for.
    for (const float zoom : {0.2f, 0.6f}) {
        SetZoom(zoom);
        for (const int32_t page : {2, 3, 1}) {
            GoToPage(page);
            EXPECT_EQ(App().CurrentPage(), page) << "at " << zoom;
        }
    }
    ui_test::Key(VK_END);
    EXPECT_EQ(App().CurrentPage(), 3);
    AppHost()->FindText(u"two");
    reader.WaitForSearch();
    EXPECT_EQ(App().CurrentPage(), 2);
    SetZoom(1);
    GoToPage(2);
    ScrollBy(-5);  // nothing of the first page is to be seen yet
    EXPECT_EQ(App().CurrentPage(), 2);
}

TEST(View, TheCurrentPageTakesMostOfTheView) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    SetZoom(1);
    GoToPage(1);
    RECT page;
    for (const double seen : {0.6, 0.15}) {  // of the first one
        // The scroll of the round before moved the page, so its rectangle is taken anew.
        ASSERT_TRUE(PageRectInView(1, page));
        // Leaves the given share of the view to page 1: in a view 1000 high its bottom edge comes
        // to 600 and then to 150, and with 150 the second page has the larger part.
        ScrollBy(page.bottom - static_cast<int>(seen * App().ViewHeight()));
        EXPECT_EQ(App().CurrentPage(), seen > 0.5 ? 1 : 2) << seen;
    }
    ui_test::Key(VK_END);
    EXPECT_EQ(App().CurrentPage(), 3);
}

TEST(View, SinglePagesTurnAtTheirEnds) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    WritePreference("continuous", false);
    EXPECT_EQ(App().view.Mode(), LayoutMode::SinglePage);
    // In this layout End stops at the foot of the page, and only the next Page Down turns to the
    // top of page 2. Page Up from there leads back to the foot of page 1, not to its top, so
    // reading backward skips nothing.
    ui_test::Key(VK_END);
    ui_test::Key(VK_NEXT);
    EXPECT_EQ(App().CurrentPage(), 2);
    EXPECT_EQ(App().document.scroll, 0);
    ui_test::Key(VK_PRIOR);
    EXPECT_EQ(App().CurrentPage(), 1);
    EXPECT_EQ(App().document.scroll, App().view.ScrollMax());
    WritePreference("continuous", true);
    EXPECT_EQ(App().view.Mode(), LayoutMode::Continuous);
}

TEST(View, PartsOfAWheelNotchAddUp) {
    for (const int notch : {48, 0, 600}) {  // a user can set the wheel to no lines at all
        for (const int part : {1, 2, 10, 15}) {
            Wheel wheel;
            int pixels = 0;
            // Each part divides 240, two full notches, without remainder. With 48 pixels a notch a
            // part of 1 is worth 0.4 pixels; if the fractions were dropped each time, the sum
            // would stay 0 instead of 96.
            for (int i = 0; i < 240; i += part) pixels += wheel.Pixels(-part, notch);
            EXPECT_EQ(pixels, 2 * notch) << part;
        }
    }
}

TEST(View, AWheelInPartsTurnsAsManyPagesAsInNotches) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", PagesPdf(std::vector<TestPage>(20)))));
    for (const LayoutMode mode : {LayoutMode::SinglePage, LayoutMode::Facing}) {
        SetPageLayout(mode);
        for (const Fit fit : {Fit::Page, Fit::Width}) {
            ZoomToFit(fit);
            const auto turn = [&](int parts) {
                GoToPage(1);
                ScrollToY(0);
                const RECT area = DocumentArea();
                // Six notches in every case: 5 parts send 30 messages of 24, 24 parts send 144
                // messages of 5. Both divide 120 evenly, so nothing is lost in the test itself.
                for (int i = 0; i < 6 * parts; ++i)
                    ui_test::Wheel(reader.main, area.left + 50, area.top + 50, -WHEEL_DELTA / parts);
                return App().CurrentPage();
            };
            // Whole notches set the page that the finer turns must reach as well.
            const int32_t page = turn(1);
            EXPECT_GT(page, 1);
            for (const int parts : {5, 24}) EXPECT_EQ(turn(parts), page) << static_cast<int>(mode) << " " << parts;
        }
    }
}

TEST(View, SmoothScrollingArrives) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    WritePreference("smooth", true);
    ScrollBy(200);
    // The way is covered while messages are pumped, so nothing has moved yet. The second call adds
    // to the goal of the first, not to the present position, which makes 300.
    EXPECT_EQ(App().document.scroll, 0);
    ScrollBy(100);
    EXPECT_TRUE(ui_test::PumpUntil([] { return App().document.scroll == 300; }));

    ScrollBy(300);
    ASSERT_TRUE(ui_test::PumpUntil([] { return App().document.scroll > 300; }));
    // Without the hand a press begins a selection instead of dragging the page.
    App().pointer.handMode = false;
    const POINT at{(DocumentArea().left + DocumentArea().right) / 2, DocumentArea().top + 50};
    ui_test::PressMouse(reader.main, at.x, at.y);
    const int32_t seen = App().document.scroll;
    // Waits the whole 100 ms for a movement that must not come, as the press has to stop the
    // scrolling that is under way.
    EXPECT_FALSE(ui_test::PumpUntil([=] { return App().document.scroll != seen; }, 100)) << "it slides below the hand";
    ui_test::MoveMouse(reader.main, at.x + 40, at.y + 90);
    const PagePoint start = App().selection.start, pressed = *PagePointAt(at.x, at.y);
    // The selection must start at the page point under the press, even after the pointer has moved
    // on. Had the page slid further, another point would be there now.
    EXPECT_TRUE(start.page == pressed.page && start.x == pressed.x && start.y == pressed.y);
    ui_test::ReleaseMouse(reader.main, at.x + 40, at.y + 90);
    WritePreference("smooth", false);
}

TEST(View, AZoomIsAsLargeOnAFinerScreen) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("other.pdf", ThreePages())));
    AppHost()->SetZoomPercent(50);
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    AppHost()->SetZoomPercent(100);
    GoToPage(2);
    const auto width = [] {
        int32_t pixels = 0;
        App().view.PageSizePx(1, &pixels, nullptr);
        return pixels;
    };
    for (const int dpi : {144, 192, 120, 96}) {
        ui_test::SetDpi(dpi);
        EXPECT_EQ(App().CurrentPage(), 2) << dpi;
        // 612 points at 100 percent become 918 pixels at 144 dpi and 765 at 120, while the zoom
        // that is reported stays 1.
        EXPECT_EQ(width(), 612 * dpi / 96) << dpi;
        EXPECT_FLOAT_EQ(AppHost()->GetState().zoom, 1) << dpi;
        // This tab was in the background when the resolution changed, so its page must have the
        // new size once it is shown.
        ActivateTab(0);
        EXPECT_NEAR(width(), 306 * dpi / 96, 6) << dpi;
        // 25 is the smallest step, so the third step out stays there.
        for (const int32_t percent : {33, 25, 25}) {
            StepZoom(-1);
            EXPECT_EQ(ShownZoomPercent(), percent) << dpi;
        }
        AppHost()->SetZoomPercent(5000);
        EXPECT_EQ(ShownZoomPercent(), 800) << dpi;
        // Back to 50 percent, which the next resolution starts from.
        AppHost()->SetZoomPercent(50);
        ActivateTab(1);
    }
}

TEST(View, FitPageShowsAllOfThePage) {
    const TestFiles files;
    Reader reader;
    // The first page is far wider than the others. A fit that measured the widest page, and not
    // the current one, would show page 2 much too small.
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", PagesPdf({{"", "/MediaBox[0 0 3000 500]"}, {}, {}}))));
    SetZoom(3);
    GoToPage(2);
    // Leaves the view scrolled both ways, so that the fit has to bring the page back into sight.
    ScrollBy(700);
    ScrollToX(900);
    ZoomToFit(Fit::Page);
    RECT page;
    ASSERT_TRUE(PageRectInView(2, page));
    EXPECT_TRUE(page.left >= 0 && page.top >= 0 && page.right <= App().ViewWidth() &&
                page.bottom <= App().ViewHeight());
    // Being in view is not enough, a tiny page would be too; it has to fill more than nine tenths
    // of the height.
    EXPECT_GT(page.bottom - page.top, App().ViewHeight() * 9 / 10);
    EXPECT_EQ(App().CurrentPage(), 2);
}

TEST(View, APageNumberThatWasNotEnteredGoesWhenAKeyTurnsThePage) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    for (const int key : {VK_NEXT, VK_PRIOR, VK_END, VK_HOME}) {
        // The digit is typed but not confirmed, so it stays pending until the key for turning
        // clears it; 0 stands for nothing typed.
        ui_test::Key('2');
        EXPECT_EQ(TypedPage(), 2);
        ui_test::Key(key);
        EXPECT_EQ(TypedPage(), 0) << key;
    }
}

// Whatever leaves only some pixels to scroll: then a press of the key would seem to do nothing.
TEST(View, WherePagesFitEachPressAndEachTurnOfTheWheelShowsTheNext) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", PagesPdf(std::vector<TestPage>(9)))));
    struct Case {
        LayoutMode mode;
        std::vector<int32_t> pages;
    };
    // The first page of each pair is expected: pairs from page 1 on give 1, 3, 5, 7; with a cover
    // page 1 stands alone and the pairs begin with 2, 4, 6.
    for (const Case& c : {Case{LayoutMode::SinglePage, {1, 2, 3, 4}}, Case{LayoutMode::Facing, {1, 3, 5, 7}},
                          Case{LayoutMode::FacingCover, {1, 2, 4, 6}}}) {
        // Different heights give different rounding of the fitted page, and so different leftovers
        // of a few pixels.
        for (const int height : {560, 701, 900}) {
            SCOPED_TRACE(testing::Message() << static_cast<int>(c.mode) << " " << height);
            SetWindowPos(reader.main, nullptr, 0, 0, 1300, height, SWP_NOMOVE | SWP_NOZORDER);
            SetPageLayout(c.mode);
            GoToPage(1);
            ZoomToFit(Fit::Page);
            const RECT area = DocumentArea();
            const auto wheel = [&](int delta) {
                ui_test::Wheel(reader.main, (area.left + area.right) / 2, (area.top + area.bottom) / 2, delta);
            };
            // The way back begins where the way forward should have ended, so its list starts with
            // the last page expected and is compared in reverse: 4, 3, 2, 1 for single pages.
            std::vector<int32_t> byKey{App().CurrentPage()}, byWheel{App().CurrentPage()}, back{c.pages.back()};
            for (int i = 0; i < 3; ++i) ui_test::Key(VK_NEXT), byKey.push_back(App().CurrentPage());
            for (int i = 0; i < 3; ++i) ui_test::Key(VK_PRIOR), back.push_back(App().CurrentPage());
            // The keys before it have led back to page 1, where the wheel starts.
            for (int i = 0; i < 3; ++i) wheel(-WHEEL_DELTA), byWheel.push_back(App().CurrentPage());
            EXPECT_EQ(byKey, c.pages);
            EXPECT_EQ(byWheel, c.pages);
            EXPECT_EQ(std::vector(back.rbegin(), back.rend()), c.pages);
        }
    }
}

TEST(View, AFittedZoomStaysWhileOtherPagesAreRead) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", PagesPdf({{}, {"", "/MediaBox[0 0 200 300]"}, {}}))));
    ZoomToFit(Fit::Width);
    const float zoom = App().document.zoom;
    // Page 2 is much narrower. Fitting the zoom to it merely because it is being read would
    // enlarge it, also after a dialog or a change of tabs.
    GoToPage(2);
    RunSteps({"command document-properties", "key Esc"});
    EXPECT_EQ(App().document.zoom, zoom);
    ASSERT_TRUE(OpenDocument(files.Write("b.pdf", ThreePages())));
    ActivateTab(0);
    EXPECT_NEAR(App().document.zoom, zoom, 0.02);
    EXPECT_EQ(App().CurrentPage(), 2);
    ZoomToFit(Fit::Width);  // now this one is meant
    EXPECT_GT(App().document.zoom, 2 * zoom);
}

TEST(View, TheWayToTheFirstAndTheLastPageEndsAtTheirEdges) {
    const TestFiles files;
    Reader reader;
    // A single page is the first and the last at once, so at a zoom of 2 only its edges are left
    // to go to.
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", PagesPdf({{}}))));
    for (const LayoutMode mode : {LayoutMode::Continuous, LayoutMode::SinglePage, LayoutMode::Facing}) {
        SCOPED_TRACE(static_cast<int>(mode));
        SetPageLayout(mode);
        SetZoom(2);
        ScrollToY(100);
        RECT page;
        ui_test::Key(VK_END, ui_test::kControl);
        EXPECT_TRUE(PageRectInView(1, page) && page.bottom <= App().ViewHeight());
        // The command goes off once the foot is in view, since nothing is left in that direction;
        // the same holds for the top below.
        EXPECT_FALSE(AppHost()->IsEnabled(cmd::kLastPage));
        ui_test::Key(VK_HOME, ui_test::kControl);
        EXPECT_TRUE(PageRectInView(1, page) && page.top >= 0);
        EXPECT_FALSE(AppHost()->IsEnabled(cmd::kFirstPage));
    }
}

TEST(View, EachTabKeepsItsPageInEveryLayout) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    GoToPage(2);
    ASSERT_TRUE(OpenDocument(files.Write("b.pdf", ThreePages())));
    SetPageLayout(LayoutMode::SinglePage);
    GoToPage(3);
    ASSERT_TRUE(OpenDocument(files.Write("c.pdf", PagesPdf({{}}))));
    // Tab 2 is already active and comes again at the end, after the switches to 0 and 1. Each tab
    // has another page, so a position carried over from its neighbour would show.
    for (const auto& [tab, page] : {std::pair(2, 1), {0, 2}, {1, 3}, {2, 1}}) {
        ActivateTab(tab);
        // Paints now, so that the frame counted below belongs to this tab.
        UpdateWindow(reader.main);
        EXPECT_EQ(App().CurrentPage(), page) << tab;
        EXPECT_EQ(App().diagnostics.lastFrame.pagesDrawn, 1) << tab;
    }
}

TEST(View, ATabStaysUnderThePointerAndTheOthersCanBeReached) {
    const TestFiles files;
    Reader reader;
    for (int i = 0; i < 16; ++i) ASSERT_TRUE(OpenDocument(files.Write(std::to_string(i) + ".pdf", PagesPdf({{}}))));
    RECT last, tab, client;
    GetClientRect(reader.main, &client);
    ASSERT_TRUE(TabRect(15, last));
    EXPECT_LE(last.right, client.right);
    // Three tab widths left of the last tab and 20 pixels in, which is tab 12 of 0 to 15.
    const POINT third{last.left - 3 * (last.right - last.left) + 20, last.top + 10};
    ui_test::Click(reader.main, third.x, third.y);
    ASSERT_EQ(App().tabs.active, 12);
    EXPECT_TRUE(TabRect(12, tab) && PtInRect(&tab, third));
    // Activating a tab must not scroll the strip while the tab is in sight, or a second click
    // would hit another one.
    EXPECT_TRUE(TabRect(15, tab) && EqualRect(&tab, &last));

    // Turning the wheel over the strip scrolls it to its beginning, after which tab 12 is out of
    // sight and has no rectangle.
    for (int i = 0; i < 16; ++i) ui_test::Wheel(reader.main, third.x, third.y, WHEEL_DELTA);
    EXPECT_TRUE(TabRect(0, tab) && tab.left == 0);
    EXPECT_FALSE(TabRect(12, tab));
    // Has to be set up before the click, because the click opens the list and does not return
    // until something is chosen.
    ui_test::InNextDialog([] {
        ui_test::Key(VK_UP);  // from below
        ui_test::Key(VK_RETURN);
    });
    ui_test::Click(reader.main, client.right - 10, third.y);
    EXPECT_EQ(App().tabs.active, 15);
    EXPECT_TRUE(TabRect(15, tab));
}

TEST(View, FittedPagesFitWhateverBecomesOfTheWindow) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    // The width left over beside the given number of pages, or -1 when page 1 is not in view.
    const auto room = [](int32_t pages) {
        RECT page;
        return PageRectInView(1, page) ? App().ViewWidth() - pages * (page.right - page.left) : -1;
    };
    ZoomToFit(Fit::Width);
    const int beside = room(1);
    EXPECT_TRUE(beside > 0 && beside < 60);
    // Each command changes the width the document gets, full-screen once on and once off again.
    // The margin must stay about the same, so the page was fitted anew each time.
    for (const char* command : {"f-panel-security", "show-hide-navigation-panels", "full-screen", "full-screen"}) {
        RunSteps({std::string("command ") + command});
        EXPECT_NEAR(room(1), beside, 8) << command;
    }
    SetPageLayout(LayoutMode::ContinuousFacing);
    EXPECT_TRUE(room(2) > 0 && room(2) < 80);
    SetPageLayout(LayoutMode::Continuous);

    // A zoom that was set by hand is not a fit and must stay exactly as it is when the panels come
    // or go.
    SetZoom(0.5);
    RunSteps({"command show-hide-navigation-panels"});
    EXPECT_EQ(App().document.zoom, 0.5f);
}

TEST(View, ALayoutBeginsWhereTheReaderIsAndBelongsToItsTab) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", PagesPdf(std::vector<TestPage>(20)))));
    App().view.SetReverse(true);
    // The view was changed directly, so the positions have to be worked out again.
    Relayout();
    // Page 20 is the second of the pair 19 and 20; it must stay the current page and not become 19
    // when pairs are laid out.
    for (const int32_t page : {1, 7, 20}) {
        for (const LayoutMode mode : {LayoutMode::ContinuousFacing, LayoutMode::Facing, LayoutMode::Continuous}) {
            GoToPage(page);
            SetPageLayout(mode);
            EXPECT_EQ(App().CurrentPage(), page) << static_cast<int>(mode);
        }
    }
    SetPageLayout(LayoutMode::Facing);
    ASSERT_TRUE(OpenDocument(files.Write("b.pdf", PagesPdf({{}}))));
    // A new document starts with the default layout and takes nothing over from the tab that was
    // active.
    EXPECT_TRUE(App().view.Mode() == LayoutMode::Continuous && !App().view.Reverse());
    ActivateTab(0);
    EXPECT_TRUE(App().view.Mode() == LayoutMode::Facing && App().view.Reverse());
}

TEST(View, APlaceIsFoundAgainSidewaysToo) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    SetZoom(4);
    GoToPage(2);
    ScrollToX(700);
    const DocumentPlace place = CurrentPlace();
    // Once the whole page fits, the offset of 700 is lost, so the place has to bring back the zoom
    // as well as the position.
    ZoomToFit(Fit::Page);
    ShowPlace(place);
    EXPECT_NEAR(App().view.ScrollX(), 700, 1);
    ActivateTab(0);
    EXPECT_EQ(App().CurrentPage(), 2);
}

TEST(Preferences, DecideHowADocumentOpens) {
    const TestFiles files;
    const std::u16string path = files.Write("a.pdf", ThreePages());
    Reader reader;
    const auto reopen = [&] {
        CloseTab(0);
        EXPECT_TRUE(OpenDocument(path));
        RECT page;
        PageRectInView(1, page);
        // With a view 1032 wide and a page 990 wide this gives 100 * 990 / 1000 = 99.
        return 100 * (page.right - page.left) / (App().ViewWidth() - 32);  // percent of the room
    };
    EXPECT_NEAR(reopen(), 99, 1);
    GoToPage(2);
    reopen();
    EXPECT_EQ(App().CurrentPage(), 2);
    WritePreference("restoreView", false);
    WritePreference("fitWidth", false);
    // With both preferences off, neither the place that was left nor the width counts: the
    // document opens at its top at 100 percent.
    reopen();
    EXPECT_EQ(ShownZoomPercent(), 100);
    EXPECT_EQ(App().document.scroll, 0);
    WritePreference("fitWidth", true);
    EXPECT_NEAR(reopen(), 99, 1);
    WritePreference("restoreView", true);
}

TEST(View, InATalkArrowsTurnPagesAndBlanksScroll) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    // In the ordinary window the arrow leaves the page as it is; the same key turns it in full
    // screen.
    RunSteps({"key Right"});
    EXPECT_EQ(CurrentPage(), 1);
    RunSteps({"command full-screen", "key Right"});
    EXPECT_EQ(CurrentPage(), 2);
    RunSteps({"key Left"});
    EXPECT_EQ(CurrentPage(), 1);
    RunSteps({"key Space"});
    const int32_t scrolled = ScrollY();
    EXPECT_GT(scrolled, 0);
    RunSteps({"key Shift+Space"});
    EXPECT_LT(ScrollY(), scrolled);
}

// Whoever turns a page in the file first sees it as it is there.
TEST(View, IsStraightBeforePagesAreTurned) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    // The view is turned first, so a rotation of 0 shows that the command itself straightened it,
    // and that Cancel does not turn it back.
    RunSteps({"command rotate-view-right", "command f-pages-rotate", "press Cancel"});
    EXPECT_EQ(ViewRotation(), 0);
}

}  // namespace
}  // namespace rireriredor
