#include "app/chrome/ribbon_tables.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/window/window_chrome.h"
#include "reader.h"

namespace rireriredor {
namespace {

class Chrome : public ReaderTest {
  protected:
    void SetUp() override {
        ReaderTest::SetUp();
        Open(ThreePages());
    }
    std::vector<COLORREF> PixelsFromRow(int top) const {
        const ui_test::Pixels all = ui_test::Screenshot(Window());
        return {all.colours.begin() + top * all.width, all.colours.end()};
    }
    // Whether a paint of everything would change what the window shows from that row down.
    bool IsStaleFromRow(int top) const {
        const std::vector<COLORREF> shown = PixelsFromRow(top);
        RedrawWindow(Window(), nullptr, nullptr, RDW_INVALIDATE | RDW_ALLCHILDREN);
        return shown != PixelsFromRow(top);
    }
};

TEST_F(Chrome, TheSplitterIsTakenWhereItsCursorShowsAndLetGoWithTheMouse) {
    const int edge = DocumentArea().left, y = DocumentArea().top + 100;
    ASSERT_TRUE(chrome::CursorAt(edge + 1, y));
    ui_test::PressMouse(Window(), edge + 1, y);
    ui_test::MoveMouse(Window(), edge + 60, y);
    EXPECT_NEAR(DocumentArea().left, edge + 60, 3);
    ReleaseCapture();  // as when a dialog comes up
    ui_test::MoveMouse(Window(), edge + 120, y);
    EXPECT_NEAR(DocumentArea().left, edge + 60, 3);
    ui_test::ReleaseMouse(Window(), edge + 120, y);
}

TEST_F(Chrome, TheRibbonTakesNoInputInFullScreen) {
    Run({"key F11"});
    for (int x = 0; x < DocumentArea().right; x += 10) {
        ui_test::MoveMouse(Window(), x, 21);
        ASSERT_FALSE(chrome::CursorAt(x, 21)) << "the document's name in the caption is still a link";
    }
    Run({"key F10", "key Down"});
    EXPECT_GT(ScrollY(), 0);
}

TEST_F(Chrome, TheKeyboardHidesTheButtonsAndBringsThemBack) {
    const int top = DocumentArea().top;
    Run({"key F10"});
    for (size_t tab = 0; tab < RibbonTabs().size(); ++tab) Run({"key Right"});
    Run({"key Enter"});
    EXPECT_EQ(DocumentArea().top, App().chrome.ribbon.TopHeight());
    Run({"key F10", "key Enter"});
    EXPECT_EQ(DocumentArea().top, top);
}

TEST_F(Chrome, TheStatusBarFollowsTheLayout) {
    Run({"command zoom-to 25"});  // no lower scroll bar comes or goes, which would repaint everything
    for (const char* command : {"command f-view-facing", "command continuous"}) {
        Run({command});
        EXPECT_FALSE(IsStaleFromRow(DocumentArea().bottom)) << command;
    }
}

TEST_F(Chrome, AStatusBarThatHidesItselfStaysWhileAPageIsTyped) {
    Run({"command f-view-status-bar-auto-hide", "move 400 300"});
    ASSERT_TRUE(ui_test::PumpUntil([] { return !chrome::IsStatusBarShown(); }, 20000));
    Run({"key Ctrl+G", features::OnTimer, "type 3", features::OnTimer});
    EXPECT_TRUE(chrome::IsStatusBarShown());
    Run({"key Enter"});
    EXPECT_EQ(CurrentPage(), 3);
}

TEST_F(Chrome, TheFileViewShowsThePropertiesOfTheDocumentThatIsActive) {
    Run({"command document-properties"});
    const std::vector<COLORREF> first = PixelsFromRow(App().chrome.ribbon.TopHeight());
    Open(PagesPdf({{}}), "second.pdf");
    Run({"command document-properties", "command close"});
    EXPECT_TRUE(PixelsFromRow(App().chrome.ribbon.TopHeight()) == first);
}

TEST_F(Chrome, NothingShowsThroughTheFileView) {
    Run({"click 30 58"});
    const int top = App().chrome.ribbon.TopHeight();
    const std::vector<COLORREF> alone = PixelsFromRow(top);
    for (const char* command : {"command f-view-split-v", "command f-view-loupe", "command f-view-reflow"}) {
        Run({"key Esc", command, "click 30 58"});
        EXPECT_TRUE(chrome::IsBackstageShown() && PixelsFromRow(top) == alone) << command;
    }
}

TEST_F(Chrome, ShortcutsWorkFromTheFileView) {
    Run({"command document-properties", "key Ctrl+O", "expect PDF documents", "press Cancel"});
    EXPECT_FALSE(chrome::IsBackstageShown());
}

TEST_F(Chrome, TextViewsHaveOneScrollBar) {
    POINT bar{DocumentArea().right + 2, DocumentArea().top + 50};
    ClientToScreen(Window(), &bar);
    ASSERT_EQ(WindowFromPoint(bar), App().window.verticalBar);
    for (const char* command : {"command f-view-reflow", "command f-view-text-viewer"}) {
        Run({command});
        EXPECT_NE(WindowFromPoint(bar), App().window.verticalBar) << command;
    }
}

}  // namespace
}  // namespace rireriredor
