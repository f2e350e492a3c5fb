/*
 * Drives a sidebar in a test window with simulated mouse input and direct calls, and checks which
 * panel is active, how wide the bar is and where clicks lead. Each test builds its own
 * ChromeWindow, so no state passes between tests. An open panel, a closed one that leaves its
 * icons, and a suppressed bar are three different states. Pages chosen in the bar are collected by
 * the window's fake document, whose list the last test reads.
 */
#include "app/chrome/sidebar.h"
#include "engine/api/documents.h"
#include "engine/api/outline.h"
#include "engine/api/pages.h"
#include "engine/api/render.h"

#include <gtest/gtest.h>

#include "fake_reader.h"

using namespace rireriredor;
using namespace desktop::testing;

TEST(Sidebar, PanelsOpenSwitchAndClose) {
    ChromeWindow reader;
    Sidebar& sidebar = reader.sidebar;
    const int open = sidebar.Width();
    // The list is created visible on purpose, because AddPanel has to hide it until its panel is
    // chosen.
    const HWND list = CreateWindowExW(0, u"SysListView32", u"", WS_CHILD | WS_VISIBLE, 0, 0, 10, 10, reader.window,
                                      nullptr, nullptr, nullptr);
    const int32_t layers = sidebar.AddPanel("layers", u"Layers", list);
    EXPECT_EQ(layers, kFirstAddedPanel);
    EXPECT_FALSE(IsWindowVisible(list));
    sidebar.TogglePanel(layers);
    EXPECT_TRUE(sidebar.IsPanelActive(layers));
    EXPECT_TRUE(IsWindowVisible(list));
    // Suppression takes the width and the window away but not the state: IsVisible stays true, so
    // lifting it can bring the same panel back.
    sidebar.SetSuppressed(true);
    EXPECT_EQ(sidebar.Width(), 0);
    EXPECT_FALSE(IsWindowVisible(list));
    EXPECT_TRUE(sidebar.IsVisible());
    sidebar.SetSuppressed(false);
    sidebar.TogglePanel(layers);
    EXPECT_FALSE(sidebar.IsVisible() || IsWindowVisible(list));
    EXPECT_TRUE(sidebar.Width() > 0 && sidebar.Width() < open / 2) << "the icons lead back";
    // An id that no panel has must leave the closed bar closed.
    sidebar.ShowPanel(99);
    EXPECT_FALSE(sidebar.IsVisible());
    sidebar.ShowPanel(kPagesPanel);
    EXPECT_EQ(sidebar.Width(), open);
}

TEST(Sidebar, ADoubleClickOpensWhatAClickOpens) {
    ChromeWindow reader;
    reader.sidebar.ClosePanel(kPagesPanel);
    // The second press of a double click must not count as another toggle, or the panel would open
    // and close at once. The single click afterwards does close it.
    DoubleClick(reader.window, 20, reader.sidebar.rect.top + 22);
    EXPECT_TRUE(reader.sidebar.IsPanelActive(kBookmarksPanel));
    Click(reader.window, 20, reader.sidebar.rect.top + 22);
    EXPECT_FALSE(reader.sidebar.IsVisible());
    DoubleClick(reader.window, 30, 58);
    EXPECT_TRUE(reader.backstage.IsVisible()) << "File";
}

TEST(Sidebar, TheSplitterChangesItsWidth) {
    ChromeWindow reader;
    const int edge = reader.sidebar.rect.right - 2, width = reader.sidebar.Width();
    ASSERT_TRUE(reader.sidebar.HitSplitter(edge, 400));
    PressMouse(reader.window, edge, 400);
    MoveMouse(reader.window, edge + 80, 400);
    ReleaseMouse(reader.window, edge + 80, 400);
    EXPECT_NEAR(reader.sidebar.Width(), width + 80, 2);
    EXPECT_EQ(reader.area.left, reader.sidebar.Width());
    // The button is up by now, so this move must not drag the splitter any further.
    MoveMouse(reader.window, edge + 200, 400);
    EXPECT_NEAR(reader.sidebar.Width(), width + 80, 2);
}

TEST(Sidebar, BookmarksAndPagesLeadIntoTheDocument) {
    const tavro::Handle document = tavro::pdfNewPDF();
    tavro::pdfCreateNewPDF(document, nullptr);
    for (int page = 1; page <= 40; ++page) {
        tavro::pdfAppendPage(document);
        tavro::pdfCloseOpenPage(document);
    }
    const int32_t chapter = tavro::pdfAddBookmark(document, u"Chapter", 0, 3, 0);
    tavro::pdfAddBookmark(document, u"Section", chapter, 4, 0);
    tavro::Handle cache = tavro::CreatePageCache(document, 2, 6, 24, 0x808080);
    {
        // The reader borrows the document and the cache, so this block ends its life before both
        // are deleted below.
        ChromeWindow reader;
        reader.document.document = document;
        reader.document.pageCache = cache;
        reader.document.pageCount = 40;
        reader.sidebar.OnDocumentChanged();
        const RECT& rect = reader.sidebar.rect;
        const auto pageIsWhite = [&] {
            return Screenshot(reader.window).At(rect.left + 130, rect.top + 120) == 0xFFFFFF;
        };
        EXPECT_TRUE(PumpUntil(pageIsWhite));
        reader.Picture("pages");
        Click(reader.window, rect.left + 130, rect.top + 120);
        // One notch of a wheel is 120, so this is 100 notches, enough to reach the end of 40
        // pages.
        Wheel(reader.window, rect.left + 130, rect.top + 120, -12000);
        Click(reader.window, rect.left + 130, rect.bottom - 80);
        EXPECT_EQ(reader.document.pages, (std::vector<int32_t>{1, 40}));

        reader.sidebar.ShowPanel(kBookmarksPanel);
        Pump();
        // The first row is the chapter, which leads to page 3. It becomes the third entry after
        // the two clicks on pages.
        Click(reader.window, rect.left + 120, rect.top + 42);
        ASSERT_EQ(reader.document.pages.size(), 3u);
        EXPECT_EQ(reader.document.pages.back(), 3);
        reader.Picture("bookmarks");
    }
    tavro::DeletePageCache(&cache);
    tavro::pdfDeleteDocument(document);
}
