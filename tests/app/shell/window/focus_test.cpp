#include "app/shell/window/window_chrome.h"
#include "platform/ui/window.h"
#include "reader.h"

namespace rireriredor {
namespace {

constexpr int kF6 = VK_F1 + 5;

std::string WithBookmarks() {
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R/Outlines 5 0 R>>",
                     "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 612 2000]>>", "<</Type/Page/Parent 2 0 R>>",
                     "<</Type/Page/Parent 2 0 R>>", "<</First 6 0 R/Last 6 0 R>>",
                     "<</Title(Open)/Parent 5 0 R/Dest[3 0 R/Fit]/Count 1/First 7 0 R/Last 7 0 R>>",
                     "<</Title(Inside)/Parent 6 0 R/Dest[4 0 R/Fit]>>"});
}

TEST(Focus, BookmarksAndBoxesAreReachedByKeyboardAlone) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", WithBookmarks())));
    chrome::TogglePanel(kBookmarksPanel);
    chrome::OnTimer();

    ui_test::Key(kF6);
    ui_test::Key(VK_END);  // the child of the open bookmark
    EXPECT_EQ(AppHost()->GetState().currentPage, 2);
    ui_test::Key(kF6);
    ui_test::Type(u"1");  // replaces what the page box held
    ui_test::Key(VK_RETURN);
    EXPECT_EQ(AppHost()->GetState().currentPage, 1);
    EXPECT_EQ(GetFocus(), reader.main);

    ui_test::Key(kF6, ui_test::kShift);
    EXPECT_EQ(GetFocus(), App().chrome.ribbon.searchBox);
    ui_test::Key(VK_ESCAPE);
    EXPECT_EQ(GetFocus(), reader.main);
}

TEST(Focus, UndoWorksFromTheBookmarks) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", WithBookmarks())));
    chrome::TogglePanel(kBookmarksPanel);
    chrome::OnTimer();
    bool isUndone = false;
    {
        const EditScope scope(u"Change", 1);
        PushUndo({u"Change", [&] { return isUndone = true; }, [] { return true; }, 1});
    }
    ui_test::Key(kF6);
    EXPECT_NE(GetFocus(), reader.main);
    ui_test::Key('Z', ui_test::kControl);
    EXPECT_TRUE(isUndone);
}

TEST(Focus, ThePageBoxTakesDigitsOfAnyScript) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    ui_test::Key('G', ui_test::kControl);
    ui_test::Type(u"\u06F3");
    ui_test::Key(VK_RETURN);
    EXPECT_EQ(App().CurrentPage(), 3);
    // Digits over the pages go with a click and with Esc.
    for (const auto& end : {std::function([] { ui_test::Key(VK_ESCAPE); }), std::function([&] {
                                ui_test::Click(reader.main, App().window.documentArea.left + 5,
                                               App().window.documentArea.bottom - 5);
                            })}) {
        ui_test::Type(u"8");
        EXPECT_EQ(AppHost()->GetState().typedPage, 8);
        end();
        EXPECT_EQ(AppHost()->GetState().typedPage, 0);
    }
}

TEST(Focus, ShortcutsWorkFromABoxButItsOwnKeysStayThere) {
    const TestFiles files;
    Reader reader;
    for (const char* name : {"a.pdf", "b.pdf"}) {
        ASSERT_TRUE(OpenDocument(files.Write(name, PagesPdf({{Line(72, 700, "page"), {}}}))));
    }
    SetFocus(App().chrome.ribbon.searchBox);
    ui_test::Type(u"typed");
    ui_test::Key('A', ui_test::kControl);
    ui_test::Key('C', ui_test::kControl);
    EXPECT_EQ(ClipboardText(), u"typed");
    ui_test::Key('W', ui_test::kControl);
    EXPECT_EQ(TabCount(), 1);
}

}  // namespace
}  // namespace rireriredor
