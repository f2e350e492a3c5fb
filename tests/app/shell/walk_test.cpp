/*
 * Plays one long use of the reader by keyboard, mouse and wheel, then starts a second session and
 * checks that the documents come back with the page, scroll position, rotation and zoom they were
 * left with. Four documents are written first; their order in paths is also the order of the tabs
 * and of the places noted down. The helpers for the long and the turned document work on the
 * active tab, so the test switches to the right one before it calls them. What input brings about
 * is waited for with EXPECT_SOON, since it takes turns of the message loop to arrive.
 */
#include "app/chrome/commands.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/tab_strip.h"
#include "user.h"

// One person's session with the reader. It runs without a display and under an X server.
namespace rireriredor {
namespace {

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
    // The last "xref\n0" is the start of the table itself, as the later startxref is followed by
    // an offset. Everything from there on is dropped.
    const std::string whole = PagesPdf({{Line(72, 700, "Rescued"), {}}, {Line(72, 700, "Second"), {}}});
    return whole.substr(0, whole.rfind("xref\n0"));
}

// Turned, and with a crop box that begins elsewhere.
std::string TurnedDocument() {
    return PagesPdf({{Line(172, 500, "First line of the turned page") + Line(172, 480, "Second line"),
                      "/Rotate 90/CropBox[100 100 500 700]"}});
}

struct Place {
    int32_t page, scroll, rotation;
    float zoom;
    // Zoom is compared as an exact float, so a restored view has to have the very value that was
    // left, not a rounded one.
    bool operator==(const Place&) const = default;
};

Place Here() {
    const TabRecord& document = App().document;
    return {App().CurrentPage(), document.scroll, document.rotation, document.zoom};
}

// The condition is evaluated again and again while messages are pumped, so it should have no side
// effects. Its text is printed on failure.
#define EXPECT_SOON(condition) EXPECT_TRUE(ui_test::PumpUntil([&] { return condition; })) << #condition

// Whether the window shows the colour somewhere in this part of a page.
bool Shows(int32_t page, const tavro::Rect& part, COLORREF colour) {
    RECT rect;
    if (!PageToClientRect(page, part, rect)) return false;
    // The rectangle counts from the corner of the document area, the screenshot from that of the
    // window. A part that is scrolled out of sight comes out of IntersectRect empty, so the loops
    // do not run and the answer is false.
    OffsetRect(&rect, App().window.documentArea.left, App().window.documentArea.top);
    IntersectRect(&rect, &rect, &App().window.documentArea);
    const ui_test::Pixels pixels = ui_test::Screenshot(App().window.main);
    for (int y = rect.top; y < rect.bottom; ++y) {
        for (int x = rect.left; x < rect.right; ++x) {
            if (pixels.At(x, y) == colour) return true;
        }
    }
    return false;
}

class Walk : public testing::Test {
  protected:
    void OpenAll(const Reader& reader) {
        ASSERT_TRUE(OpenDocument(paths[0]));
        // The answer has to be ready before paths[1], the encrypted document, is opened: its
        // dialog comes up while OpenDocument is still running.
        ui_test::InNextDialog([] { user::Enter("reader"); });
        for (size_t i = 1; i < paths.size(); ++i) ASSERT_TRUE(OpenDocument(paths[i]));
        reader.WaitForFocus();
    }

    static void ReadTheLongOne(const Reader& reader) {
        const ApplicationState& app = App();
        EXPECT_SOON(Shows(1, {72, 700, 150, 720}, RGB(0, 0, 0)));
        // Inside the link's rectangle on page 1, which spans 72 to 200 across and 650 to 680
        // upwards.
        user::Click(reader.Point(1, 100, 660));
        EXPECT_SOON(app.CurrentPage() == 7);

        user::Press("Ctrl+F");
        EXPECT_SOON(app.find.dialog && GetActiveWindow() == app.find.dialog);
        user::Enter("needle");
        // The search starts from page 7, so the hit on page 11 comes before the one on page 2. F3
        // then has to go round the end of the document.
        EXPECT_SOON(app.find.page == 11);
        user::Press("Esc");
        reader.WaitForFocus();
        user::Press("F3");
        EXPECT_SOON(app.find.page == 2);
        // Only the word itself may be marked: the colour is found further along the line, but not
        // at its beginning, "Here is".
        EXPECT_TRUE(Shows(2, {135, 600, 160, 608}, RGB(255, 230, 0)));
        EXPECT_FALSE(Shows(2, {72, 600, 120, 608}, RGB(255, 230, 0)));

        user::Enter("9");
        EXPECT_SOON(app.CurrentPage() == 9);
        const float zoom = app.document.zoom;
        user::Press("Ctrl++");
        user::Press("Ctrl+Shift+-");
        EXPECT_SOON(app.document.zoom > zoom && app.document.rotation == 270);
        const int32_t scroll = app.document.scroll;
        user::WheelDown({app.window.documentArea.right - 50, app.window.documentArea.top + 50}, 2);
        // Two notches of the wheel make six steps of Scaled(16), three for each notch.
        EXPECT_SOON(app.document.scroll == scroll + 6 * Scaled(16));
    }

    // A selection stays on its text when the view zooms and turns.
    static void CopyFromTheTurnedOne(const Reader& reader) {
        AppHost()->Execute(CommandFromId("select-text-and-image"), 0);
        // The points are in the page's own unturned coordinates, from before the first line
        // (baseline 500) to past the end of the second (baseline 480).
        user::Drag(reader.Point(1, 172, 505), reader.Point(1, 290, 485));
        EXPECT_SOON(App().selection.lines.size() == 2 && !App().selection.selecting);
        EXPECT_TRUE(Shows(1, {180, 501, 200, 506}, RGB(168, 205, 255)));
        user::Press("Ctrl++");
        user::Press("Ctrl+Shift+-");
        user::Press("Ctrl+C");
        EXPECT_SOON(ClipboardText() == u"First line of the turned page\r\nSecond line");
    }

    // Has to stay above paths, whose initializer writes through it; members are initialized in the
    // order of their declaration.
    const TestFiles files{};
    const std::vector<std::u16string> paths = {
        files.Write("long.pdf", LongDocument()),
        files.Write("encrypted.pdf", base::ReadWholeFile(TEST_DATA "/encrypted.pdf").value()),
        files.Write("damaged.pdf", DamagedDocument()), files.Write("turned.pdf", TurnedDocument())};
};

TEST_F(Walk, EveryDocumentComesBackWhereItWas) {
    std::vector<Place> places;
    {
        Reader reader;
        const ApplicationState& app = App();
        OpenAll(reader);
        user::Press("Ctrl+Tab");  // over the end to the first
        EXPECT_SOON(app.tabs.active == 0);
        ReadTheLongOne(reader);
        places.push_back(Here());

        user::Press("Ctrl+Tab");
        user::Press("End");
        EXPECT_SOON(app.tabs.active == 1 && app.document.scroll == app.view.ScrollMax());
        places.push_back(Here());

        RECT tab;
        ASSERT_TRUE(TabRect(2, tab));
        user::Click({tab.left + 20, tab.top + 10});
        user::Press("Ctrl+End");
        EXPECT_SOON(app.tabs.active == 2 && app.CurrentPage() == 2);
        places.push_back(Here());

        user::Press("Ctrl+Tab");
        EXPECT_SOON(app.tabs.active == 3);
        CopyFromTheTurnedOne(reader);
        places.push_back(Here());
        user::Press("Ctrl+W");
        // Closing tab 3 makes tab 2 active, and its view must be just as it was when it was noted.
        EXPECT_SOON(TabCount() == 3 && Here() == places[2]);
    }
    Reader reader;
    OpenAll(reader);
    // All four are open again, the one closed with Ctrl+W too, so each tab number has its entry in
    // places.
    for (int32_t tab = 0; tab < TabCount(); ++tab) {
        ActivateTab(tab);
        EXPECT_EQ(Here(), places[static_cast<size_t>(tab)]) << tab;
    }
}

}  // namespace
}  // namespace rireriredor
