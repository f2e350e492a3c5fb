#include "app/shell/selection.h"
#include "app/shell/view_mapping.h"
#include "reader.h"

namespace rireriredor {

POINT Reader::Point(int32_t page, float x, float y) const {
    RECT rect;
    EXPECT_TRUE(PageToClientRect({page, x, y, x, y}, rect));
    return {rect.left + App().window.documentArea.left, rect.top + App().window.documentArea.top};
}

namespace {

using ui_test::kControl;
using ui_test::kShift;

// Twelve pages; the word "needle" is on pages 2 and 11, and page 1 has a link to page 7.
std::string LongDocument() {
    std::vector<TestPage> pages;
    for (int page = 1; page <= 12; ++page) {
        std::string content = Line(72, 700, "Page " + std::to_string(page), 24);
        if (page == 2 || page == 11) content += Line(72, 600, "Here is the needle in the hay.");
        pages.push_back({content, {}});
    }
    // Page 7 is object 4 + 2 * 6.
    pages[0].entries = "/Annots[<</Type/Annot/Subtype/Link/Rect[72 650 200 680]/Dest[16 0 R/Fit]>>]";
    return PagesPdf(pages);
}

// The table of objects is gone and the end is cut off.
std::string DamagedDocument() {
    const std::string whole = PagesPdf({{Line(72, 700, "Rescued"), {}}, {Line(72, 700, "Second"), {}}});
    return whole.substr(0, whole.rfind("xref\n0"));
}

// Turned, and with a crop box that begins elsewhere.
std::string TurnedDocument() {
    return PagesPdf({{Line(172, 500, "First line of the turned page") + Line(172, 480, "Second line"),
                      "/Rotate 90/CropBox[100 100 500 700]"}});
}

void TypePassword(const std::u16string& password) {
    ui_test::InNextDialog([=] {
        ui_test::Type(password);
        ui_test::Key(VK_RETURN);
    });
}

TEST(Walk, EveryDocumentComesBackWhereItWas) {
    const TestFiles files;
    const std::u16string longOne = files.Write("long.pdf", LongDocument());
    const std::u16string damaged = files.Write("damaged.pdf", DamagedDocument());
    const std::u16string turned = files.Write("turned.pdf", TurnedDocument());
    const std::u16string encrypted = base::DecodeUtf8(TEST_DATA "/encrypted.pdf");
    struct Place {
        int32_t page, scroll, rotation;
        float zoom;
        bool operator==(const Place&) const = default;
    };
    std::vector<Place> places;
    const auto place = [] {
        const TabRecord& document = App().document;
        return Place{App().CurrentPage(), document.scroll, document.rotation, document.zoom};
    };
    {
        Reader reader;
        const ApplicationState& app = App();
        ASSERT_TRUE(OpenDocument(longOne));
        TypePassword(u"reader");
        ASSERT_TRUE(OpenDocument(encrypted));
        ASSERT_TRUE(OpenDocument(damaged));
        ASSERT_TRUE(OpenDocument(turned));
        reader.WaitForFocus();
        EXPECT_EQ(TabCount(), 4);
        EXPECT_EQ(app.document.working.pageCount, 1);
        ASSERT_TRUE(OpenDocument(damaged));  // which is open already
        EXPECT_EQ(app.tabs.active, 2);
        EXPECT_EQ(app.document.working.pageCount, 2);

        ui_test::Key(VK_TAB, kControl);  // turned
        ui_test::Key(VK_TAB, kControl);  // over the end to the long one
        EXPECT_EQ(app.document.path, longOne);
        ui_test::Key('9');
        ui_test::Key(VK_RETURN);
        EXPECT_EQ(app.CurrentPage(), 9);
        ui_test::Key(VK_OEM_PLUS, kControl);
        ui_test::Wheel(reader.main, 300, 300, -240);
        ui_test::Key(VK_OEM_PLUS, kControl | kShift);
        EXPECT_EQ(app.document.rotation, 90);
        places.push_back(place());

        ui_test::Key(VK_TAB, kControl);
        EXPECT_EQ(app.document.path, encrypted);
        ui_test::Key(VK_END);
        places.push_back(place());
        ui_test::Key(VK_TAB, kControl | kShift);
        EXPECT_EQ(place(), places[0]);
    }
    Reader reader;
    ASSERT_TRUE(OpenDocument(longOne));
    EXPECT_EQ(place(), places[0]);
    TypePassword(u"reader");
    ASSERT_TRUE(OpenDocument(encrypted));
    EXPECT_EQ(place(), places[1]);
}

TEST(Walk, FindsOverTheEndAndRound) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("long.pdf", LongDocument())));
    const ApplicationState& app = App();
    AppHost()->GoToPage(5);
    AppHost()->FindTextDirected(u"NEEDLE", true);
    EXPECT_EQ(app.find.page, 11);
    ui_test::Key(VK_F1 + 2);
    EXPECT_EQ(app.find.page, 2);
    RECT match;
    ASSERT_TRUE(PageToClientRect(app.find.matches[0][0], match));
    EXPECT_GE(match.top, 0);
    EXPECT_LE(match.bottom, app.ViewHeight());
    ui_test::Key(VK_F1 + 2, kShift);
    EXPECT_EQ(app.find.page, 11);
    bool told = false;
    ui_test::InNextDialog([&] {
        told = true;
        ui_test::Key(VK_RETURN);
    });
    AppHost()->FindText(u"no such text");
    EXPECT_TRUE(told);
}

TEST(Walk, FollowsALinkAndSelectsText) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("long.pdf", LongDocument())));
    const POINT link = reader.Point(1, 100, 660);
    ui_test::Click(reader.main, link.x, link.y);
    EXPECT_EQ(App().CurrentPage(), 7);

    // A selection stays on its text when the view moves, zooms and turns.
    ASSERT_TRUE(OpenDocument(files.Write("turned.pdf", TurnedDocument())));
    AppHost()->Execute(9, 0);
    const POINT from = reader.Point(1, 172, 505), to = reader.Point(1, 290, 485);
    ui_test::PressMouse(reader.main, from.x, from.y);
    ui_test::MoveMouse(reader.main, to.x, to.y);
    ui_test::ReleaseMouse(reader.main, to.x, to.y);
    ui_test::Key(VK_OEM_PLUS, kControl);
    ui_test::Key(VK_OEM_PLUS, kControl | kShift);
    ui_test::Key('C', kControl);
    EXPECT_EQ(ClipboardText(), u"First line of the turned page\r\nSecond line");
}

}  // namespace
}  // namespace rireriredor
