/*
 * Searches and selects text in small PDFs that are written for each test, and reads the outcome
 * from the application's shared state. A search is set up in App().find, started, and waited for
 * before its page and match are looked at; pages count from 1 there, matches on a page from 0. The
 * search tests cover order, wrapping, edits between two steps, the dialog and cancelling. The
 * selection tests check the extracted text and its rectangles across pages and after an edit.
 */
#include "app/rendering/page_objects.h"
#include "app/shell/documents/editing/edit_scope.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/selection.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/window.h"
#include "reader.h"

namespace rireriredor {
namespace {

// The text and the case flag have to be in place before FindNext reads them. The wait makes the
// result final, so callers can look at it on the next line. Case is ignored again on each call
// that does not ask for it.
void Find(const std::u16string& text, bool forward = true, bool matchCase = false) {
    App().find.text = text;
    App().find.matchCase = matchCase;
    FindNext(forward);
    Reader::WaitForSearch();
}

TEST(Find, VisitsEveryMatchOverTheEndAndRound) {
    const TestFiles files;
    std::vector<TestPage> pages(40);
    // The vector counts from 0, so the matches are on pages 2 and 31.
    pages[1].content = Line(72, 700, "A needle") + Line(400, 100, "and a Needle");
    pages[30].content = Line(72, 400, "The last needle");
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", PagesPdf(pages))));
    const ApplicationState& app = App();
    const auto visit = [&](const std::u16string& text, bool forward, bool matchCase) {
        // Starting between the two pages with matches makes the order tell: forward comes page 31
        // first and then, over the end, page 2; backward it is the second match of page 2 first.
        GoToPage(5);
        std::string visited;
        for (int i = 0; i < 4; ++i) {
            Find(text, forward, matchCase);
            visited += std::to_string(app.find.page) + "." + std::to_string(app.find.current) + " ";
            RECT match;
            EXPECT_TRUE(PageToClientRect(
                app.find.page, app.find.matches.at(static_cast<size_t>(app.find.current)).lines.at(0).Box(), match));
            // At a zoom of 3 the page is larger than the view, so a match at x 400 is in sight
            // only if the search scrolled sideways as well as down.
            EXPECT_TRUE(match.left >= 0 && match.top >= 0 && match.right <= app.ViewWidth() &&
                        match.bottom <= app.ViewHeight())
                << visited;
        }
        return visited;
    };
    SetZoom(3);
    for (const LayoutMode mode : {LayoutMode::SinglePage, LayoutMode::Continuous}) {
        SetPageLayout(mode);
        EXPECT_EQ(visit(u"NEEDLE", true, false), "31.0 2.0 2.1 31.0 ");
        EXPECT_EQ(visit(u"needle", false, false), "2.1 2.0 31.0 2.1 ");
        // With case only one match is left in the document, so every step comes round to it, and
        // it is number 0 because the other spelling is not in the list.
        EXPECT_EQ(visit(u"Needle", true, true), "2.0 2.0 2.0 2.0 ");
        // The second layout is thus searched in a view that is turned by a quarter.
        RotateView(90);
    }
    // No page has the word in capitals, so a message opens and holds up Find until the next step
    // presses OK.
    RunSteps({[] { Find(u"NEEDLE", true, true); }, "press OK"});
}

TEST(Find, AMatchAtTheFootOfAPairStaysInSight) {
    const TestFiles files;
    std::vector<TestPage> pages(6);
    // Both lines lie within 60 points of the foot of page 3, the left page of the pair 3 and 4,
    // where little scrolling too short already hides them.
    pages[2].content = Line(72, 60, "needle") + Line(72, 30, "needle");
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", PagesPdf(pages))));
    SetPageLayout(LayoutMode::Facing);
    SetZoom(0.87f);
    for (const int current : {0, 1}) {
        Find(u"needle");
        RECT match;
        // The match has to be the expected one before the index is used below, since operator[]
        // does not check it.
        ASSERT_EQ(App().find.current, current);
        ASSERT_TRUE(PageToClientRect(3, App().find.matches[static_cast<size_t>(current)].lines[0].Box(), match));
        EXPECT_TRUE(std::ranges::count(VisiblePages(), 3)) << current;
        EXPECT_TRUE(match.top >= 0 && match.bottom <= App().ViewHeight()) << current;
    }
}

TEST(Find, MatchCaseAloneBeginsANewSearch) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", PagesPdf({{Line(72, 700, "rain Rain rain Rain")}}))));
    Find(u"Rain");
    EXPECT_EQ(App().find.matches.size(), 4u);
    // Only the flag differs from the search before. If the text alone decided whether to search
    // anew, the four old matches would stay.
    Find(u"Rain", true, true);
    EXPECT_EQ(App().find.matches.size(), 2u);
}

TEST(Find, GoesOnFromItsMatchWhenThePageWasEdited) {
    constexpr int kTop = 700, kStep = 20;
    const TestFiles files;
    Reader reader;
    std::string lines;
    for (int line = 0; line < 5; ++line) lines += Line(72, kTop - kStep * line, "needle");
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", PagesPdf({{lines}, {Line(72, kTop, "needle")}}))));
    const auto lineFound = [](bool forward) {
        Find(u"needle", forward);
        const FindState& find = App().find;
        const float low = find.matches.at(static_cast<size_t>(find.current)).lines.at(0).minY;
        return find.page == 1 ? static_cast<int>(std::lround((kTop - low) / kStep)) : -1;
    };
    const auto deleteLine = [](int line) {
        RunSteps({"command f-edit-object", "page 1 click 80 " + std::to_string(kTop + 3 - kStep * line), "key Delete",
                  "command f-edit-object"});
    };
    EXPECT_EQ(lineFound(true), 0);
    EXPECT_EQ(lineFound(true), 1);
    { const EditScope scope(u"Comment", 1); }
    EXPECT_EQ(lineFound(true), 2);
    deleteLine(2);
    EXPECT_EQ(lineFound(true), 3);
    deleteLine(3);
    EXPECT_EQ(lineFound(false), 1);
    deleteLine(0);
    EXPECT_EQ(lineFound(true), 4);
    { const EditScope scope(u"Comment", 1); }
    EXPECT_EQ(lineFound(true), -1);
}

TEST(Find, TheDialogLooksForWhatIsTypedIntoIt) {
    const TestFiles files;
    std::vector<TestPage> pages(4);
    pages[0].content = Line(72, 700, "Needle");
    // As many letters as a search may have, in a size of 1 so that they fit on the line.
    pages[1].content = Line(20, 700, std::string(kLongestSearchText, 'a'), 1);
    pages[2].content = pages[3].content = Line(72, 700, "needle");
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", PagesPdf(pages))));
    const FindState& find = App().find;
    const auto comeBack = [&] {
        OpenFindDialog();
        return ui_test::PumpUntil([&] { return GetActiveWindow() == find.dialog; });
    };
    ASSERT_TRUE(comeBack());
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(find.dialog, IDOK)));
    // Nine letters too many are typed. The page has no run that long, so it is found only if the
    // field stops at the limit.
    ui_test::Type(std::u16string(kLongestSearchText + 9, u'a'));
    ui_test::Key(VK_RETURN);
    Reader::WaitForSearch();
    EXPECT_EQ(find.page, 2);

    SetForegroundWindow(App().window.main);
    ASSERT_TRUE(ui_test::PumpUntil([&] { return GetActiveWindow() == App().window.main; }) && comeBack());
    // Typing after the return must replace the old text; added to the letters before it, the word
    // would be found nowhere.
    ui_test::Type(u"needle");
    RunSteps({"set Match case = on", "set Up = on", "press Find Next"});
    // Upward from page 2 the capital on page 1 does not match, so the search goes over the
    // beginning to page 4. Without the case flag it would stop on page 1, without Up on page 3.
    EXPECT_EQ(find.page, 4);
    ASSERT_TRUE(comeBack());
    ui_test::Key(VK_F1 + 2);  // the reader's own key, over the end
    Reader::WaitForSearch();
    EXPECT_EQ(find.page, 3);
    RunSteps({"press Close"});
    EXPECT_FALSE(find.dialog);
}

// Pages that take a while to read, the last one with the word "end".
std::string SlowDocument() {
    std::string content;
    // A hundred rows of twenty words: word 45 is in column 5 of row 2, at x 20 + 5 * 28 = 160 and
    // y 20 + 2 * 7 = 34.
    for (int i = 0; i < 2000; ++i) content += Line(20 + i % 20 * 28, 20 + i / 20 * 7, "word", 6);
    std::string kids;
    // Object numbers are vector indices plus one. The page tree, object 2, stays empty until all
    // pages have their numbers; object 3 is shared by all pages but the last, which keeps the file
    // small while each page still has to be read.
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", "", PdfStreamText(content),
                                        PdfStreamText(Line(72, 700, "end"))};
    constexpr int kPages = 1500;
    for (int page = 1; page <= kPages; ++page) {
        objects.push_back(std::string("<</Type/Page/Parent 2 0 R/Contents ") + (page < kPages ? "3" : "4") + " 0 R>>");
        kids += std::to_string(objects.size()) + " 0 R ";
    }
    objects[1] =
        "<</Type/Pages/MediaBox[0 0 612 "
        "792]/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>/Count " +
        std::to_string(kPages) + "/Kids[" + kids + "]>>";
    return SmallPdf(objects);
}

TEST(Find, ALongSearchLeavesTheWindowToItsUser) {
    const TestFiles files;
    Reader reader;
    const ApplicationState& app = App();
    ASSERT_TRUE(OpenDocument(files.Write("slow.pdf", SlowDocument())));
    AppHost()->FindText(u"end");
    // Nothing was waited for, so this holds only while the document is slow enough to search.
    ASSERT_TRUE(IsSearching());
    ui_test::Key(VK_DOWN);
    EXPECT_GT(app.document.scroll, 0);
    ui_test::Key(VK_ESCAPE);
    EXPECT_FALSE(IsSearching());

    // Another document never gets the matches of the one before it.
    AppHost()->FindText(u"end");
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    // Gives results that are still on their way the chance to arrive before the list is checked.
    ui_test::Pump();
    EXPECT_TRUE(!IsSearching() && app.find.matches.empty());
    ActivateTab(0);
    AppHost()->FindText(u"end");
    CloseTab(0);
    EXPECT_FALSE(IsSearching());
}

TEST(Selection, GoesOnOverPagesInBothDirections) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", PagesPdf({{Line(72, 700, "one") + Line(72, 680, "two"), {}},
                                                            {},
                                                            {Line(72, 700, "three") + Line(72, 680, "four"), {}}}))));
    SetZoom(0.5f);
    for (const bool backward : {false, true}) {
        // Each end is in view when the pointer is there.
        GoToPage(backward ? 3 : 1);
        // A window point depends on the scroll position, so each one is taken after going to its
        // page. One lies left of "two", the other right of "three"; either order must give the
        // same text.
        const POINT from = backward ? reader.Point(3, 200, 704) : reader.Point(1, 60, 684);
        BeginSelection(from.x, from.y);
        GoToPage(backward ? 1 : 3);
        const POINT to = backward ? reader.Point(1, 60, 684) : reader.Point(3, 200, 704);
        MoveSelection(to.x, to.y);
        EXPECT_EQ(ExtractSelection(), u"two\r\nthree") << backward;
    }
    GoToPage(3);
    SelectAll();
    // Everything means the page that was current at that time; leaving it must not change the
    // selection.
    GoToPage(1);
    EXPECT_EQ(ExtractSelection(), u"three\r\nfour");
    GoToPage(2);
    SelectAll();
    EXPECT_EQ(SelectionTextRects().size(), 1u);  // the page itself
    EXPECT_EQ(ExtractSelection(), u"");
}

// What was read of a page must not outlive an edit.
TEST(Selection, FollowsTextThatWasMoved) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", ThreePages())));
    // Reads the text once before the edit, so that anything kept from this reading would show up
    // as the old place below.
    SelectAll();
    EXPECT_NEAR(SelectionTextRects().at(0).minX, 72, 1);
    {
        const EditScope scope(u"Move object", 1);
        PageObjectList list;
        const tavro::Handle document = App().document.working.document;
        ASSERT_TRUE(LoadPageObjects(document, list, 1, 0) &&
                    TransformPageObject(document, list, list.objects[0], tavro::Matrix::Translate(100, 0)));
    }
    App().document.dirty = false;
    SelectAll();
    EXPECT_NEAR(SelectionTextRects().at(0).minX, 172, 1);
}

}  // namespace
}  // namespace rireriredor
