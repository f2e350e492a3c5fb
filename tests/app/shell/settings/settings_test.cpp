/*
 * Checks the stored settings from plain values up to the lists and records built on them. Most
 * tests write a value and read it back, often writing the raw setting directly to see how the
 * reader of a higher-level value treats text or numbers that its own writer would not produce. The
 * last tests cover remembered places in documents and the list of recent files.
 */
#include "app/shell/settings/settings.h"

#include <gtest/gtest.h>

#include "app/shell/settings/remembered.h"

namespace rireriredor {
namespace {

using Strings = std::vector<std::u16string>;
using Pages = std::vector<int32_t>;

TEST(Settings, ValuesComeBackAndOthersAreTheDefault) {
    EXPECT_EQ(ReadSettingDword(u"missing", 7), 7);
    EXPECT_TRUE(ReadSettingBool(u"missing", true));
    EXPECT_EQ(ReadSettingString(u"missing", u"other"), u"other");
    EXPECT_EQ(ReadSettingStringList(u"missing"), Strings());

    WriteSettingDword(u"number", -5);
    // An empty string is a stored value and must not be taken for a missing one.
    WriteSettingString(u"text", u"");
    // The same name inside a group is a separate value, and a path with a space, a percent sign
    // and a non-ASCII letter has to survive as a value.
    WriteSettingString(u"Sub", u"text", u"/a/ü b%.pdf");
    WriteSettingStringList(u"list", {u"one", u"two"});
    EXPECT_EQ(ReadSettingDword(u"number", 7), -5);
    EXPECT_EQ(ReadSettingString(u"text", u"other"), u"");
    EXPECT_EQ(ReadSettingString(u"Sub", u"text", u"other"), u"/a/ü b%.pdf");
    EXPECT_EQ(ReadSettingStringList(u"list"), (Strings{u"one", u"two"}));
    // Another type is as good as missing.
    EXPECT_EQ(ReadSettingDword(u"text", 7), 7);
    EXPECT_EQ(ReadSettingString(u"number", u"other"), u"other");
}

TEST(Settings, QuickAccessItemsAreHiddenOneByOne) {
    // With nothing stored, item 5 is shown and item 6 hidden, so the default depends on the item.
    EXPECT_FALSE(ReadQatItemHidden(5));
    EXPECT_TRUE(ReadQatItemHidden(6));
    WriteQatItemHidden(0, true);
    WriteQatItemHidden(8, false);
    WriteQatItemHidden(9, true);
    EXPECT_TRUE(ReadQatItemHidden(0));
    EXPECT_TRUE(ReadQatItemHidden(7));
    EXPECT_FALSE(ReadQatItemHidden(8));
    // Item 9 still reads as shown although it was just written as hidden.
    EXPECT_FALSE(ReadQatItemHidden(9));
}

TEST(Settings, ThemesOutOfRangeAreTheFirst) {
    WriteThemeIndex(11);
    EXPECT_EQ(ReadThemeIndex(), 0);
    // Goes around WriteThemeIndex, so the range has to be checked on reading as well.
    WriteSettingDword(u"ThemeIndex", 12);
    EXPECT_EQ(ReadThemeIndex(), 0);
    WriteThemeCustomColor(0x7F123456);
    // The top byte is dropped, leaving the 24 bits of the colour.
    EXPECT_EQ(ReadThemeCustomRawColor(), 0x123456);
}

TEST(Settings, ReadingBookmarksStayInOrder) {
    const std::u16string path = u"/docs/A.pdf";
    // The result tells whether the page has a bookmark after the call.
    EXPECT_TRUE(ToggleReadingBookmark(path, 17));
    EXPECT_TRUE(ToggleReadingBookmark(path, 3));
    EXPECT_TRUE(HasReadingBookmark(path, 17));
    EXPECT_EQ(ReadReadingBookmarks(path), (Pages{3, 17}));
    EXPECT_FALSE(ToggleReadingBookmark(path, 17));
    EXPECT_FALSE(ToggleReadingBookmark(path, 3));
    // Removing the last bookmark removes the whole entry, so the default comes back.
    EXPECT_EQ(ReadSettingString(u"ReadingBookmarks", ReadingBookmarkKey(path), u"none"), u"none");
    WriteSettingString(u"ReadingBookmarks", ReadingBookmarkKey(path), u"5,abc,3,5,-2");
    // "abc" and -2 are dropped, the second 5 is merged with the first, and the rest is sorted.
    EXPECT_EQ(ReadReadingBookmarks(path), (Pages{3, 5}));
}

TEST(Remembered, PlacesOfDocuments) {
    struct Case {
        const char16_t* stored;
        bool found;
        int32_t rotation;
    };
    // The text holds page, zoom and rotation, then optional positions. A rotation of -90 becomes
    // 270, and 45, no quarter turn, becomes 0 without losing the place. Page 0, a zoom of 0.04 or
    // 12, or a missing rotation makes the whole entry void.
    const Case cases[] = {{u"3 1.5000 90 0.2500", true, 90},
                          {u"3 1.5000 -90", true, 270},
                          {u"3 1.5000 45", true, 0},
                          {u"3 0.0400 0", false, 0},
                          {u"3 12.0 0", false, 0},
                          {u"0 1.0 0", false, 0},
                          {u"3 1.5", false, 0},
                          {u"a b c", false, 0},
                          {u"", false, 0}};
    for (const Case& c : cases) {
        WriteSettingString(u"Docs", u"/x.pdf", c.stored);
        const auto place = LoadDocState(u"/x.pdf");
        ASSERT_EQ(place.has_value(), c.found) << testing::PrintToString(std::u16string(c.stored));
        if (place) {
            EXPECT_EQ(place->rotation, c.rotation);
        }
    }
    WriteDocState(u"/x.pdf", {12, 0.67f, 180, 0.5f, 0.75f});
    const auto place = LoadDocState(u"/x.pdf");
    ASSERT_TRUE(place);
    EXPECT_EQ(place->page, 12);
    EXPECT_FLOAT_EQ(place->zoom, 0.67f);
    EXPECT_FLOAT_EQ(place->intoPage, 0.5f);
    EXPECT_FLOAT_EQ(place->acrossPage.value_or(0), 0.75f);
    // Names count with their case: these are two files.
    EXPECT_FALSE(LoadDocState(u"/X.pdf"));
    // Pruning keeps only the files in the list it is given.
    PruneDocStates({u"/other.pdf"});
    EXPECT_FALSE(LoadDocState(u"/x.pdf"));
}

TEST(Remembered, TheTenLatestFiles) {
    WriteRecentFiles({});
    // a to k are eleven names, so "/a" drops out. Adding "/c" again then moves it to the front
    // without a second entry or the loss of another.
    for (char16_t name = u'a'; name <= u'k'; ++name) AddRecentFile(std::u16string(u"/") + name);
    AddRecentFile(u"/c");
    EXPECT_EQ(ReadRecentFiles(), (Strings{u"/c", u"/k", u"/j", u"/i", u"/h", u"/g", u"/f", u"/e", u"/d", u"/b"}));
    WriteRecentFiles({u"/z"});
    EXPECT_EQ(ReadRecentFiles(), Strings{u"/z"});

    RememberOpenedFile(u"/z");
    WriteDocState(u"/z", {});
    ForgetFiles();
    EXPECT_TRUE(ReadRecentFiles().empty() && !LoadDocState(u"/z"));
    // Only the new file is in the list, so nothing came back from before ForgetFiles.
    EXPECT_EQ(RememberOpenedFile(u"/y"), Strings{u"/y"});
}

}  // namespace
}  // namespace rireriredor
