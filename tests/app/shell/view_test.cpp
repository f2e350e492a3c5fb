/*
 * Checks how the open document is shown and how changes to it are kept track of. The View tests
 * set a zoom, page or layout, then step, scroll or press keys and compare the resulting state. The
 * Editing tests change a page inside an EditScope, push the matching undo step, and follow it
 * through undo, redo, failure and the question asked on closing.
 */
#include "app/shell/edit_scope.h"
#include "app/shell/navigation.h"
#include "app/shell/preferences.h"
#include "app/shell/view_mapping.h"
#include "reader.h"

namespace rireriredor {
namespace {

// Each page holds a different word, so a search for "two" can end on page 2 only.
std::string ThreePages() {
    return PagesPdf({{Line(72, 700, "one"), {}}, {Line(72, 700, "two"), {}}, {Line(72, 700, "three"), {}}});
}

TEST(View, ZoomStepsNeverGoAgainstTheirDirection) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    struct Case {
        float from, in, out;
    };
    // Each case gives the starting zoom and the results of one step in and one step out. Between
    // steps the zoom goes to the next one in that direction: 1.1 becomes 1.25 or 1. Beyond the
    // ends it stays, since going from 5 to the last step, 4, would make "in" shrink the page.
    for (const Case& c : {Case{1.1f, 1.25f, 1},
                          {1.25f, 1.5f, 1},
                          {5, 5, 4},
                          {8, 8, 4},
                          {4, 4, 3},
                          {0.15f, 0.25f, 0.15f},
                          {0.25f, 0.33f, 0.25f}}) {
        SetZoom(c.from);
        StepZoom(1);
        EXPECT_FLOAT_EQ(App().document.zoom, c.in) << "in from " << c.from;
        // The step in has changed the zoom, so the step out needs the start set again.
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
    // Passing the point makes it the fixed spot of the zoom. Three steps would add up any drift,
    // and the tolerance of 2 leaves room for rounding to pixels.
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
    // At small zooms a page gone to need not reach the top of the view, so the current page cannot
    // simply be the topmost one. The order 2, 3, 1 covers moves both down and up.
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
    EXPECT_EQ(App().CurrentPage(), 2);
}

TEST(View, SinglePagesTurnAtTheirEnds) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    WritePreference("continuous", false);
    EXPECT_EQ(App().view.Mode(), LayoutMode::SinglePage);
    ui_test::Key(VK_END);
    // End has only reached the bottom of page 1; Page Down from there turns to the top of page 2.
    ui_test::Key(VK_NEXT);
    EXPECT_EQ(App().CurrentPage(), 2);
    EXPECT_EQ(App().document.scroll, 0);
    ui_test::Key(VK_PRIOR);
    EXPECT_EQ(App().CurrentPage(), 1);
    // Turning back lands at the end of page 1, so that reading upwards goes on without a gap.
    EXPECT_EQ(App().document.scroll, App().view.ScrollMax());
    WritePreference("continuous", true);
    EXPECT_EQ(App().view.Mode(), LayoutMode::Continuous);
}

TEST(View, SmoothScrollingArrives) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    WritePreference("smooth", true);
    ScrollBy(200);
    EXPECT_EQ(App().document.scroll, 0);
    // The second scroll comes while the first is still under way and must add to its target, 200 +
    // 100 = 300, not to the place reached so far.
    ScrollBy(100);
    EXPECT_TRUE(ui_test::PumpUntil([] { return App().document.scroll == 300; }));
    WritePreference("smooth", false);
}

// What a package does when it changes a document, and taking it back.
TEST(Editing, ChangesCanBeUndoneAndRedone) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    // The angle is absolute, not a further turn, so undoing passes 0 and not -90.
    const auto turn = [](int32_t angle) {
        return tavro::pdfSetPageRotation(tavro::GetPageHandle(App().document.working.document, 3), angle) != 0;
    };
    {
        EditScope scope(u"Rotate Pages", 3);
        ASSERT_TRUE(scope.IsOpen());
        ASSERT_TRUE(turn(90));
        // The first function undoes and the second redoes. They outlive this block, so they
        // capture by copy. The 3 is the page that undoing goes to.
        PushUndo({u"Rotate Pages", [=] { return turn(0); }, [=] { return turn(90); }, 3});
    }
    RECT rect;
    // The page is upright at first, so being wider than tall means that the turn has reached the
    // view.
    const auto isWide = [&] { return PageRectInView(3, rect) && rect.right - rect.left > rect.bottom - rect.top; };
    EXPECT_TRUE(App().document.dirty);
    EXPECT_TRUE(isWide());
    EXPECT_TRUE(Undo());
    EXPECT_FALSE(isWide());
    EXPECT_EQ(App().CurrentPage(), 3);
    EXPECT_FALSE(CanUndo());
    EXPECT_TRUE(Redo());
    EXPECT_TRUE(isWide());

    // A step that fails says so and can be tried again.
    PushUndo({u"Stubborn", [] { return false; }, {}, 0});
    EXPECT_FALSE(CanRedo());
    // Has to be set up before Undo, which shows its message and does not return until that is
    // closed.
    ui_test::InNextDialog([] { ui_test::Key(VK_RETURN); });
    EXPECT_FALSE(Undo());
    // The failed step stays on the list.
    EXPECT_TRUE(CanUndo());
    for (size_t i = 0; i < kUndoSteps + 5; ++i) PushUndo({u"step", {}, {}, 0});
    // The list is capped: after five steps too many it holds just kUndoSteps.
    EXPECT_EQ(App().document.undo.size(), kUndoSteps);
    App().document.dirty = false;  // nobody wants to be asked
}

TEST(Editing, ClosingAsksForUnsavedChanges) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    App().document.dirty = true;
    // Escape calls off the closing, so the tab and its changes stay.
    ui_test::InNextDialog([] { ui_test::Key(VK_ESCAPE); });
    CloseTab(0);
    EXPECT_EQ(TabCount(), 1);
    // The next dialog is answered by a key, so the focus has to be back first.
    reader.WaitForFocus();
    // Alt+N answers No, which closes the tab without saving.
    ui_test::InNextDialog([] { ui_test::Key('N', ui_test::kAlt); });
    CloseTab(0);
    EXPECT_EQ(TabCount(), 0);
}

}  // namespace
}  // namespace rireriredor
