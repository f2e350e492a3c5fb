/*
 * Checks the ribbon at three levels: its tables against each other, the layout worked out from
 * them, and the finished ribbon in a ChromeWindow. The table and layout tests need no window. The
 * others find a button by the name of its picture, click or type as a user would, and read from
 * the fake host which commands, zooms or searches arrived. Keys for a menu are handed to
 * InNextDialog before the menu is opened.
 */
#include "app/chrome/ribbon.h"

#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "app/chrome/commands.h"
#include "app/chrome/ribbon_layout.h"
#include "fake_reader.h"

using namespace rireriredor;
using namespace desktop::testing;

namespace {

POINT Middle(const RECT& rect) {
    return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

void ClickButton(ChromeWindow& reader, const char* icon) {
    RECT rect;
    // A failed ASSERT leaves only this helper, not the test that called it, so the checks on the
    // host's list still run.
    ASSERT_TRUE(reader.ribbon.FindButtonRect(icon, &rect)) << icon;
    // Near the top edge, because on a split button the upper part runs the command and the label
    // below opens the menu.
    Click(reader.window, Middle(rect).x, rect.top + 10);
}

// Tabs stand beside each other from the File button on; a click in the caption row's lower half finds them by trying.
bool ClickTab(ChromeWindow& reader, const char* icon) {
    for (int x = 60; x < 800; x += 40) {
        Click(reader.window, x, 58);
        RECT rect;
        // A button can be found only while its tab is shown, so success also means that the wanted
        // tab is now open.
        if (reader.ribbon.FindButtonRect(icon, &rect)) return true;
    }
    return false;
}

}  // namespace

TEST(RibbonTables, NameOnlyKnownCommandsMenusAndPictures) {
    std::set<std::string> pictures, menus;
    const std::filesystem::path file = TEST_DATA "/../../../../resources/icons.tsv";
    std::ifstream list(file.lexically_normal());
    for (std::string line; std::getline(list, line);) pictures.insert(line.substr(0, line.find('\t')));
    // Goes first, as it collects the menu names that the buttons are checked against below.
    for (const RibbonMenuItem& item : RibbonMenuItems()) {
        menus.insert(item.menuId);
        EXPECT_TRUE(!item.command || CommandByNumber(item.command)) << LabelOf(item);
        EXPECT_TRUE(item.IsSeparator() || *LabelOf(item)) << item.menuId;
        EXPECT_TRUE(!*item.icon || pictures.contains(item.icon)) << item.icon;
    }
    for (const RibbonButton& button : RibbonButtons()) {
        // A button without a command is allowed if it opens a menu; one with neither would do
        // nothing.
        EXPECT_TRUE(button.command ? CommandByNumber(button.command) != nullptr : *button.menuId) << button.icon;
        EXPECT_TRUE(*LabelOf(button)) << button.icon;
        EXPECT_TRUE(!*button.menuId || menus.contains(button.menuId)) << button.menuId;
        EXPECT_TRUE(pictures.contains(button.icon)) << button.icon;
    }
}

TEST(RibbonLayout, MovesWholeGroupsIntoTheOverflowAndNeverOverlaps) {
    for (const char* tab : RibbonTabs()) {
        const auto inTab = [&](const RibbonButton& b) { return !std::strcmp(b.tab, tab); };
        const auto all = static_cast<size_t>(std::ranges::count_if(RibbonButtons(), inTab));
        for (const int dpi : {96, 144, 192}) {
            // The bounds grow with the resolution, the step does not: at 192 dpi the widths run
            // from 1000 up to 5200 pixels.
            for (int width = 500 * dpi / 96; width <= 2600 * dpi / 96; width += 300) {
                SCOPED_TRACE(std::string(tab) + " " + std::to_string(dpi) + " " + std::to_string(width));
                const RibbonLayout layout = LayOutTab(tab, width, 74, dpi);
                // No button may get lost or appear twice on the way into the overflow. An ASSERT,
                // since the checks below mean little if the count is wrong.
                ASSERT_EQ(layout.buttons.size() + layout.overflow.size(), all);
                // The More button has a place exactly when something was moved into it.
                EXPECT_EQ(layout.overflow.empty(), IsRectEmpty(&layout.more) != FALSE);
                EXPECT_LE(layout.more.right, width);
                for (size_t i = 0; i < layout.buttons.size(); ++i) {
                    const auto& [button, rect] = layout.buttons[i];
                    EXPECT_LE(rect.right, width);
                    for (size_t j = 0; j < i; ++j) {
                        RECT both;
                        // Rectangles that merely share an edge do not intersect, so neighbours may
                        // touch.
                        EXPECT_FALSE(IntersectRect(&both, &rect, &layout.buttons[j].rect)) << button->icon;
                    }
                    // Strictly less, so no group is split between ribbon and menu, and the groups
                    // that go are those with the highest numbers.
                    for (const RibbonButton* hidden : layout.overflow) EXPECT_LT(button->group, hidden->group);
                }
            }
        }
    }
}

TEST(Ribbon, RunsACommandWhenThePressIsReleasedOverItsButton) {
    ChromeWindow reader;
    ClickButton(reader, "hand");
    EXPECT_EQ(reader.host.executed, (std::vector<std::pair<int32_t, int32_t>>{{8, 0}}));

    RECT rect;
    ASSERT_TRUE(reader.ribbon.FindButtonRect("copy", &rect));
    PressMouse(reader.window, Middle(rect).x, Middle(rect).y);
    ReleaseMouse(reader.window, 600, 500);  // changed one's mind
    // The list keeps its single entry from the first click: the press released elsewhere adds
    // nothing, and neither does a click on a button whose command is disabled.
    reader.host.disabled.insert(10);
    ClickButton(reader, "copy");
    EXPECT_EQ(reader.host.executed.size(), 1u);
}

TEST(Ribbon, DropDownsRunTheirRows) {
    ChromeWindow reader;
    InNextDialog([] {
        // The first Down lands on the first row, so three of them reach the third, which sets 50
        // percent.
        Key(VK_DOWN);
        Key(VK_DOWN);
        Key(VK_DOWN);  // behind Zoom In and Zoom Out
        Key(VK_RETURN);
    });
    ClickButton(reader, "zoom-to");
    EXPECT_EQ(reader.host.zooms, std::vector<int32_t>{50});

    // The picture of a split button is its command, the label below opens the rows.
    ClickButton(reader, "edit-object");
    RECT rect;
    reader.ribbon.FindButtonRect("edit-object", &rect);
    InNextDialog([] {
        Key(VK_DOWN);
        Key(VK_DOWN);
        Key(VK_RETURN);
    });
    Click(reader.window, Middle(rect).x, rect.bottom - 8);
    // The picture gives 168 with argument 0. The second row gives the same command with argument
    // 1.
    EXPECT_EQ(reader.host.executed, (std::vector<std::pair<int32_t, int32_t>>{{168, 0}, {168, 1}}));
}

TEST(Ribbon, WhatDoesNotFitIsInTheMoreMenu) {
    ChromeWindow reader(720, 600);
    RECT more, highlight;
    ASSERT_TRUE(reader.ribbon.FindButtonRect("note", &more));
    ASSERT_TRUE(reader.ribbon.FindButtonRect("highlight", &highlight));
    // For a button that was moved into the overflow, FindButtonRect answers with the place of the
    // More button, so two such buttons share one rectangle.
    EXPECT_TRUE(EqualRect(&more, &highlight));
    InNextDialog([] {
        Key(VK_UP);  // from below: Last Page
        Key(VK_RETURN);
    });
    reader.ribbon.ShowMoreMenu();
    EXPECT_EQ(reader.host.executed, (std::vector<std::pair<int32_t, int32_t>>{{37, 0}}));
}

TEST(Ribbon, ADoubleClickOnATabHidesTheButtons) {
    ChromeWindow reader;
    const int full = reader.ribbon.Height();
    ASSERT_TRUE(ClickTab(reader, "underline"));
    EXPECT_EQ(reader.ribbon.Height(), full);
    RECT rect;
    // Raised before the double click, so after the loop x still lies on the tab that hid the
    // buttons, and the steps below can use it again.
    int x = 60;
    while (x < 800 && !reader.ribbon.collapsed) {
        x += 60;
        DoubleClick(reader.window, x, 58);
    }
    EXPECT_EQ(reader.ribbon.Height(), reader.ribbon.TopHeight());
    EXPECT_FALSE(reader.ribbon.FindButtonRect("underline", &rect));
    DoubleClick(reader.window, x, 58);
    EXPECT_EQ(reader.ribbon.Height(), full) << "the same brings them back";
    // Two separate clicks on the open tab must not count as a double click, so the height stays.
    for (int i = 0; i < 2; ++i) Click(reader.window, x, 58);
    EXPECT_EQ(reader.ribbon.Height(), full) << "two slow clicks are none, however soon they arrive after a save";
}

TEST(Ribbon, TheKeyboardReachesTabsAndButtons) {
    ChromeWindow reader;
    SetFocus(reader.window);
    // This is F10, which moves the keyboard from the document to the tabs.
    Key(VK_F1 + 9);
    Key(VK_RIGHT);
    Key(VK_RETURN);  // the next tab: Comment
    RECT rect;
    EXPECT_TRUE(reader.ribbon.FindButtonRect("underline", &rect));
    // From the tab that Return opened, Down moves to its buttons and Return runs the one it lands
    // on.
    Key(VK_DOWN);
    Key(VK_RETURN);
    ASSERT_EQ(reader.host.executed.size(), 1u);
    const CommandDef* command = CommandByNumber(reader.host.executed[0].first);
    ASSERT_TRUE(command);
    EXPECT_EQ(std::string(command->id).substr(0, 6), "f-tool");
    // Running a command ends the keyboard's stay in the ribbon. A false answer lets the window
    // pass the key on.
    EXPECT_FALSE(reader.ribbon.OnKey(VK_RIGHT));  // the keys are the document's again

    // No Return this time: Right merely frames the next tab, and Down alone has to open it.
    for (const int key : {VK_F1 + 9, VK_RIGHT, VK_DOWN}) Key(key);
    EXPECT_TRUE(reader.ribbon.FindButtonRect("facing", &rect))
        << "Down goes into the framed tab, and not the shown one";
}

TEST(Ribbon, SearchesInBothDirections) {
    ChromeWindow reader;
    SetFocus(reader.ribbon.searchBox);
    Type(u"rain");
    Key(VK_RETURN);
    Key(VK_RETURN, kShift);
    // The flag is the direction: Return searches forward, Shift+Return backward, with the same
    // text.
    EXPECT_EQ(reader.host.searches, (std::vector<std::pair<std::u16string, bool>>{{u"rain", true}, {u"rain", false}}));
    Key(VK_ESCAPE);
    EXPECT_EQ(GetFocus(), reader.window);
}

TEST(Ribbon, TheCaptionMovesTheWindowWhereNothingCanBeClicked) {
    ChromeWindow reader;
    RECT client;
    GetClientRect(reader.window, &client);
    Ribbon& ribbon = reader.ribbon;
    // The distances count from the right edge, where the three window buttons stand: 10, 60 and
    // 110 pixels in.
    EXPECT_EQ(ribbon.NcHitTest(client.right - 10, 10), HTCLOSE);
    EXPECT_EQ(ribbon.NcHitTest(client.right - 60, 10), HTMAXBUTTON);
    EXPECT_EQ(ribbon.NcHitTest(client.right - 110, 10), HTMINBUTTON);
    EXPECT_EQ(ribbon.NcHitTest(20, 20), HTCLIENT);                  // Open
    EXPECT_EQ(ribbon.NcHitTest(client.right - 300, 20), HTCLIENT);  // the search box
    // Between the quick access items and the search box the caption is free, so the window can be
    // dragged there. At the same x, the tabs further down and the document belong to the client
    // area.
    EXPECT_EQ(ribbon.NcHitTest(330, 20), HTCAPTION);
    EXPECT_EQ(ribbon.NcHitTest(330, 60), HTCLIENT);
    EXPECT_EQ(ribbon.NcHitTest(330, 300), HTCLIENT);
}

TEST(Ribbon, HiddenQuickAccessItemsLeaveTheirPlace) {
    ChromeWindow reader;
    Click(reader.window, 20, 20);
    reader.ribbon.SetQatItemHidden("open", true);
    // The same spot is clicked again. With "open" hidden the next item has moved up into its
    // place, so command 41 follows command 1.
    Click(reader.window, 20, 20);
    EXPECT_EQ(reader.host.executed, (std::vector<std::pair<int32_t, int32_t>>{{1, 0}, {41, 0}}));
}
