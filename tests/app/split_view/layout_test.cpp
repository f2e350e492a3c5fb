/*
 * Checks where pages stand and how they scroll when they are shown as spreads or in two or four
 * panes. Numbered pages have a red of their own, so one pixel of a screenshot tells which page
 * stands at a point, and Shows waits until that pixel has the right colour. Points are given as
 * percentages of the document area through InArea. That area must be taken before a split, because
 * afterwards DocumentArea covers the main view alone.
 */
#include "app/rendering/document_view.h"
#include "app/shell/package.h"
#include "app/shell/services/split_view.h"
#include "app/split_view/spreads.h"
#include "platform/ui/window.h"
#include "reader/reader_test.h"

namespace rireriredor::split_view {
namespace {

// Page N is filled with a red of 20 N.
std::string NumberedPages(int count = 10) {
    std::vector<TestPage> pages;
    // Page 7 gets 140 / 255 and is seen as a red of 140. Page 12 is the last whose colour fits,
    // with 240.
    for (int i = 1; i <= count; ++i) pages.push_back({std::to_string(20 * i / 255.0) + " 0 0 rg 0 0 612 792 re f", {}});
    return PagesPdf(pages);
}

class Layouts : public ReaderTest {
  protected:
    testing::AssertionResult Shows(POINT at, int page) const {
        COLORREF seen = 0;
        const auto isThere = [&] {
            // The colour is kept at each try, so a failure reports the last one seen. It is
            // printed in hexadecimal, where page 10 reads c8.
            return (seen = ui_test::Screenshot(Window()).At(at.x, at.y)) == RGB(20 * page, 0, 0);
        };
        return ui_test::PumpUntil(isThere, 20000) ? testing::AssertionSuccess()
                                                  : testing::AssertionFailure() << std::hex << seen;
    }

    static POINT InArea(const RECT& area, int xPercent, int yPercent) {
        return {area.left + (area.right - area.left) * xPercent / 100,
                area.top + (area.bottom - area.top) * yPercent / 100};
    }
};

TEST_F(Layouts, FacingPagesTakeTheCoverAndTheOrderAsAsked) {
    Open(NumberedPages());
    const auto isLeftOf = [](int32_t left, int32_t right) {
        const auto a = PageRectInClient(left), b = PageRectInClient(right);
        return a && b && std::abs(a->top - b->top) <= 1 && a->right <= b->left;
    };
    // The first command pairs 1 with 2. The next lets page 1 stand alone, so 2 is paired with 3.
    // Given again below, it takes the cover away, and 3 and 4 are a pair whose order the last
    // command turns round.
    Run({"command 106"});
    EXPECT_TRUE(isLeftOf(1, 2));
    Run({"command 107"});
    EXPECT_TRUE(isLeftOf(2, 3));
    GoToPage(4);
    Run({"command 107", "command 108"});
    EXPECT_TRUE(isLeftOf(4, 3));
    EXPECT_TRUE(CurrentPage() == 3 || CurrentPage() == 4);
}

TEST_F(Layouts, ASpreadIsScrolledToItsEdgeBeforeItTurns) {
    Open(NumberedPages());
    Run({"command 105"});
    SetZoom(2);
    ScrollToY(0);
    LayoutRow first, second;
    ASSERT_TRUE(View().GetRow(0, &first) && View().GetRow(1, &second));
    // The position at which the lower end of the first row meets the lower end of the frame. With
    // a row of 1000 and a frame of 600 it is 400, and a step of 100 from 395 stops there instead
    // of at 495.
    const int32_t edge = first.extent - View().FrameHeight();
    EXPECT_EQ(StepScroll(View(), edge - 5, 100), edge);
    // One unit back from the second row leads to the end of the first row, not to its beginning.
    EXPECT_EQ(StepScroll(View(), second.scrollTop, -1), edge);
    EXPECT_EQ(StepScroll(View(), 0, -100), 0);
    ScrollToY(edge);
    Run({"key Down"});
    EXPECT_EQ(ScrollY(), second.scrollTop);
}

TEST_F(Layouts, APaneScrollsByItselfAndOutlivesEditsAndTabs) {
    Open(NumberedPages());
    const RECT whole = DocumentArea();
    const POINT upper = InArea(whole, 50, 25), lower = InArea(whole, 50, 75);
    Run({"command 110"});
    EXPECT_LT(DocumentArea().bottom, lower.y);
    // Keys go to the pane under the mouse, so the mouse has to be moved before End is pressed.
    ui_test::MoveMouse(Window(), lower.x, lower.y);
    Run({"key End"});
    EXPECT_TRUE(Shows(lower, 10));
    EXPECT_TRUE(Shows(upper, 1));

    Run({[] {
        const EditScope scope(u"Delete Pages");
        tavro::pdfDeletePage(ActiveDocument(), 10);
    }});
    // The pane stood on the page that was deleted and moves to the one that is now last.
    EXPECT_TRUE(Shows(lower, 9));
    Open(NumberedPages(2), "other.pdf");
    EXPECT_TRUE(Shows(lower, 1));
    Run({"key Ctrl+Tab"});
    EXPECT_TRUE(Shows(lower, 9) && Shows(upper, 1)) << "both places are there again";
    Run({"command 110"});
    EXPECT_EQ(DocumentArea().bottom, whole.bottom);
}

TEST_F(Layouts, ASlowSwipeOverAPaneGoesAsFarAsNotches) {
    Open(NumberedPages());
    const POINT lower = InArea(DocumentArea(), 50, 75);
    Run({"command 110"});
    const auto topAfter = [&](int parts) {
        ui_test::MoveMouse(Window(), lower.x, lower.y);
        Run({"key Home"});
        const LONG before = PaneAt(lower)->PageRect(1)->top;
        // However many parts there are, the turns add up to two notches: 2 turns of 120, or 120
        // turns of 2. The number of parts must divide 120, or the rounding would shorten the way.
        for (int i = 0; i < 2 * parts; ++i) ui_test::Wheel(Window(), lower.x, lower.y, -WHEEL_DELTA / parts);
        return PaneAt(lower)->PageRect(1)->top - before;
    };
    const LONG way = topAfter(1);
    // Without this, two scrolls that both go nowhere would count as equal.
    EXPECT_LT(way, -20);
    EXPECT_NEAR(topAfter(60), way, 1);
}

TEST_F(Layouts, APaneStaysAtItsPlaceWhateverTheZoom) {
    Open(NumberedPages());
    const RECT whole = DocumentArea();
    const auto showsInPane = [&](int page) { return Shows(InArea(whole, 62, 20), page); };
    Run({"command 105"});
    GoToPage(7);
    Run({"command 109"});  // fits the pages anew
    EXPECT_TRUE(showsInPane(7));
    // The main view leaves page 7, so what is seen at the point afterwards comes from the pane's
    // own position.
    GoToPage(1);
    SetZoom(0.4f);
    EXPECT_TRUE(showsInPane(7));
    SetZoom(2);
    EXPECT_TRUE(showsInPane(7));
}

TEST_F(Layouts, EachPaneScrollsSidewaysAndTheAidsWorkInIt) {
    Open(PagesPdf({{"0 0 1 rg 500 0 112 792 re f", {}}}));
    const RECT whole = DocumentArea();
    Run({"command 109"});
    SetZoom(2);
    ScrollToX(0);
    const POINT right = InArea(whole, 75, 50);
    Pane* pane = PaneAt(right);
    ASSERT_TRUE(pane);
    const auto pageLeft = [&] { return pane->PageRect(1)->left; };
    const int before = pageLeft(), main = PageRectInClient(1)->left;
    // With Shift the wheel moves sideways. Thirty notches are enough to bring the blue strip at
    // the right end of the page into view.
    ui_test::Wheel(Window(), right.x, right.y, -30 * WHEEL_DELTA, ui_test::kShift);
    EXPECT_LT(pageLeft(), before);
    EXPECT_EQ(PageRectInClient(1)->left, main);
    EXPECT_TRUE(ui_test::PumpUntil(
        [&] { return ui_test::Screenshot(Window()).At(right.x + 100, right.y) == RGB(0, 0, 255); }, 20000));

    Run({"command f-view-marquee"});
    const RECT area = pane->PagesArea();
    const POINT from{area.right - 60, area.top + 40}, to{area.right - 20, area.top + 80};
    // The middle of the band as a fraction of the page's width. A fraction outlasts the zoom, so
    // it can be compared with the page's new rectangle afterwards.
    const double place = (from.x + 20.0 - pageLeft()) / (pane->PageRect(1)->right - pageLeft());
    ui_test::PressMouse(Window(), from.x, from.y);
    ui_test::MoveMouse(Window(), to.x, to.y);
    ui_test::ReleaseMouse(Window(), to.x, to.y);
    EXPECT_GT(ViewZoom(), 4);
    const RECT page = *pane->PageRect(1);
    EXPECT_NEAR(page.left + place * (page.right - page.left), (area.left + area.right) / 2.0, 60);

    Run({"command f-view-reflow"});
    POINT at = right;
    ClientToScreen(Window(), &at);
    const HWND reflow = WindowFromPoint(at);
    at = InArea(whole, 25, 50);
    ClientToScreen(Window(), &at);
    // One window lies under points in both halves, so the reflowed text takes the place of both
    // panes.
    EXPECT_EQ(reflow, WindowFromPoint(at));
}

TEST_F(Layouts, QuadrantsScrollByRowsAndTheirDividersMove) {
    Open(NumberedPages());
    const RECT whole = DocumentArea();
    Run({"command 111"});
    GoToPage(5);
    // The main view is at the upper left, and the pane beside it follows it to the same row.
    // Below, End in the lower left pane takes the lower right one along.
    EXPECT_TRUE(Shows(InArea(whole, 75, 25), 5));
    const POINT lowerLeft = InArea(whole, 25, 75);
    ui_test::MoveMouse(Window(), lowerLeft.x, lowerLeft.y);
    Run({"key End"});
    EXPECT_TRUE(Shows(InArea(whole, 75, 75), 10));

    // The divider begins behind the main view's vertical scroll bar, and 2 pixels more reach into
    // it.
    const POINT divider{DocumentArea().right + GetSystemMetrics(SM_CXVSCROLL) + 2, whole.top + 50};
    ui_test::PressMouse(Window(), divider.x, divider.y);
    ui_test::MoveMouse(Window(), whole.left - 20, divider.y);
    ui_test::ReleaseMouse(Window(), whole.left - 20, divider.y);
    // The mouse went beyond the left edge, yet the divider stops at about a tenth of the width.
    EXPECT_NEAR(DocumentArea().right, InArea(whole, 10, 0).x, 25);
    Run({"command 106"});
    // Choosing facing pages ends the split and gives the main view its full width back.
    EXPECT_EQ(DocumentArea().right, whole.right);
}

}  // namespace
}  // namespace rireriredor::split_view
