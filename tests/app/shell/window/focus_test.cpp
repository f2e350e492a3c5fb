/*
 * Tests where the keyboard focus goes and what a screen reader is told on the way. Focus moves
 * between the pages, the panels, the page box and the search box with F6, and into the ribbon with
 * F10. The tests press those keys, then look at the focused window, the current page or the spoken
 * text. Work that normally waits for a timer is pushed on with chrome::OnTimer or TickByHand, so
 * it has to be called before the result is read.
 */
#include "app/chrome/command_names.h"
#include "app/shell/navigation/selection.h"
#include "app/shell/window/main_window.h"
#include "app/shell/window/window_chrome.h"
#include "platform/ui/window.h"
#include "reader.h"

namespace rireriredor {
namespace {

constexpr int kF6 = VK_F1 + 5;

std::string WithBookmarks() {
    // The strings become objects 1 to 7 in this order, and the references rely on it. Objects 3
    // and 4 are the pages; bookmark 6 leads to page 1 and its child 7 to page 2. The positive
    // Count in 6 makes it start out open.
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
    // Run by hand, so that the panel is ready before F6 looks for it.
    chrome::OnTimer();

    ui_test::Key(kF6);
    // End goes to the last visible row. That is the child only because its parent is open, and it
    // leads to page 2.
    ui_test::Key(VK_END);  // the child of the open bookmark
    EXPECT_EQ(AppHost()->GetState().currentPage, 2);
    ui_test::Key(kF6);
    ui_test::Type(u"1");  // replaces what the page box held
    ui_test::Key(VK_RETURN);
    EXPECT_EQ(AppHost()->GetState().currentPage, 1);
    EXPECT_EQ(GetFocus(), reader.main);

    // Backwards from the pages comes the search box, not the bookmarks where the first F6 went.
    ui_test::Key(kF6, ui_test::kShift);
    EXPECT_EQ(GetFocus(), App().chrome.ribbon.searchBox);
    ui_test::Key(VK_ESCAPE);
    EXPECT_EQ(GetFocus(), reader.main);
}

std::string WithNote() {
    // The note is object 5 and sits on page 2. Its middle is at 105, 600, which is where other
    // tests point and click.
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 612 792]>>",
                     "<</Type/Page/Parent 2 0 R>>", "<</Type/Page/Parent 2 0 R/Annots[5 0 R]>>",
                     "<</Type/Annot/Subtype/Text/Rect[95 590 115 610]/Contents(a note)/F 4>>"});
}

TEST(Focus, TheRibbonsKeysWorkFromThePanelsAndTheTextViews) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", WithNote())));
    for (const char* place : {"command f-comments-panel", "command pages-page-thumbnails", "command f-view-reflow",
                              "command f-view-text-viewer"}) {
        GoToPage(1);
        RunSteps({place});
        // Some of these commands may take the focus themselves; F6 is only for those that leave it
        // on the pages.
        if (GetFocus() == reader.main) ui_test::Key(kF6);
        ASSERT_NE(GetFocus(), reader.main) << place;
        ui_test::Key(VK_F1 + 9);
        ui_test::Pump();
        // F10 brings the focus back to the main window, so the keys that follow reach the ribbon
        // and not the panel.
        EXPECT_EQ(GetFocus(), reader.main) << place;
        for (const int key : {VK_RIGHT, VK_RETURN}) ui_test::Key(key);  // another tab
        // Had Right or Enter reached the panel or the text view, the page could have changed.
        EXPECT_EQ(App().CurrentPage(), 1) << place;
        ui_test::Key(VK_ESCAPE);
    }
}

TEST(Focus, ScreenReadersHearWhatTheRibbonsKeysFrame) {
    Reader reader;
    std::vector<std::u16string> heard;
    for (const int key : {VK_F1 + 9, VK_RIGHT, VK_DOWN, VK_ESCAPE}) {
        ui_test::Key(key);
        heard.push_back(ui_test::SpokenName(reader.main));
    }
    EXPECT_EQ(heard[0], u"Home");
    EXPECT_EQ(heard[1], u"Comment");
    EXPECT_TRUE(!heard[2].empty() && heard[2] != heard[1]);
    EXPECT_NE(heard[3], heard[2]);
}

TEST(Focus, ScreenReadersHearOfTabsAndOfTheRowsThatTheKeysReach) {
    const TestFiles files;
    Reader reader;
    const auto tabs = [&] {
        ui_test::Screenshot(reader.main);
        return ui_test::SpokenTabs(reader.main);
    };
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", WithNote())));
    // A single document has no row of tabs to speak of. With two, the brackets stand around the
    // active one.
    EXPECT_TRUE(tabs().empty());
    ASSERT_TRUE(OpenDocument(files.Write("b.pdf", WithBookmarks())));
    EXPECT_EQ(tabs(), (std::vector<std::u16string>{u"a.pdf", u"[b.pdf]"}));
    ActivateTab(0);
    EXPECT_EQ(tabs(), (std::vector<std::u16string>{u"[a.pdf]", u"b.pdf"}));

    const auto heard = [&] {
        ui_test::Pump();
        ui_test::Screenshot(reader.main);
        return ui_test::SpokenName(GetFocus());
    };
    RunSteps({"command f-comments-panel"});
    ui_test::Key(kF6);
    EXPECT_EQ(heard(), u"1 comment");
    ui_test::Key(VK_DOWN);
    // The note is read with its kind, its text and its page. Deleting it leaves only the line that
    // says there are none.
    EXPECT_EQ(heard(), u"Note, a note, p. 2");
    ui_test::Key(VK_DELETE);
    EXPECT_EQ(heard(), u"no comments");
    RunSteps({"command pages-page-thumbnails"});
    GoToPage(1);
    ui_test::Key(kF6);
    EXPECT_EQ(heard(), u"Page 1");
    ui_test::Key(VK_DOWN);
    EXPECT_EQ(heard(), u"Page 2");

    ActivateTab(1);
    chrome::TogglePanel(kBookmarksPanel);
    chrome::OnTimer();
    ui_test::Key(kF6);
    EXPECT_EQ(ui_test::SpokenRow(GetFocus()), u"Open; expanded");
    ui_test::Key(VK_DOWN);
    EXPECT_EQ(ui_test::SpokenRow(GetFocus()), u"Inside; level 2");
}

TEST(Focus, ScreenReadersReadThePageAndHearOfEachOther) {
    const TestFiles files;
    Reader reader;
    // Ticks on every turn, since the name changes only after some work of the timer.
    const auto says = [&](const std::u16string& name) {
        return ui_test::PumpUntil([&] {
            TickByHand();
            return ui_test::SpokenName(reader.main) == name;
        });
    };
    const auto lines = [&] {
        TickByHand();
        return ui_test::SpokenLines(reader.main);
    };
    using Lines = std::vector<std::u16string>;
    ASSERT_TRUE(OpenDocument(
        files.Write("a.pdf", PagesPdf({{Line(72, 700, "A heading", 20) + Line(72, 650, "The words of an exam-") +
                                            Line(72, 636, "ple that goes on") + Line(72, 622, "and ends. Then"),
                                        {}},
                                       {"", {}}}))));
    // Text is not prepared until a screen reader runs, so the list is empty although the page has
    // four lines.
    EXPECT_EQ(lines(), Lines()) << "nobody listens";

    ui_test::RunScreenReader(true);
    EXPECT_TRUE(says(u"a.pdf, page 1 of 2"));
    // The pieces join up to running text: the hyphen of "exam-" is dropped and no space added,
    // which gives "example", while a line that goes on ends with a space. The heading ends with a
    // line break and so stays apart.
    EXPECT_EQ(lines(), (Lines{u"A heading \n", u"The words of an exam", u"ple that goes on ", u"and ends. Then"}));
    GoToPage(2);
    EXPECT_TRUE(says(u"Page 2 of 2, no text"));
    EXPECT_TRUE(RunSteps({"command f-tool-typewriter", "page 2 click 100 500", "type Hello", "key Ctrl+Enter"}));
    // The typed comment counts as text of the page, so "no text" must also be gone from the name
    // further down.
    EXPECT_TRUE(ui_test::PumpUntil([&] { return lines() == Lines{u"Hello"}; }));
    ui_test::Key(VK_F1 + 9);
    EXPECT_EQ(ui_test::SpokenName(reader.main), u"Home");
    ui_test::Key(VK_ESCAPE);
    EXPECT_TRUE(says(u"Page 2 of 2"));
    // Switched off again, as other tests count on nobody listening when they begin.
    ui_test::RunScreenReader(false);
}

TEST(Focus, ScreenReadersHearWhatIsSelectedAndReadOnOverThePagesEnd) {
    const TestFiles files;
    Reader reader;
    const auto becomes = [&](const auto& value, const auto& wanted) {
        return ui_test::PumpUntil([&] {
            TickByHand();
            return value() == wanted;
        });
    };
    const auto selection = [&] { return ui_test::SpokenSelection(reader.main); };
    ASSERT_TRUE(OpenDocument(
        files.Write("a.pdf", PagesPdf({{Line(72, 700, "the first of the lines") + Line(72, 650, "and the last"), {}},
                                       {Line(72, 700, "a second page"), {}}}))));
    ui_test::RunScreenReader(true);
    // Two lines of page 1 and one of page 2: the text runs on into the next page, so that reading
    // does not stop at the end of this one.
    EXPECT_TRUE(becomes([&] { return ui_test::SpokenLines(reader.main).size(); }, 3u));
    ui_test::ReadAloud(reader.main, 1);
    ui_test::Pump();
    EXPECT_EQ(App().CurrentPage(), 1);
    // Lines count from 0, so 1 is still on page 1 and 2 is the first on page 2. Reading it turns
    // the page, but the three lines must stay the same.
    ui_test::ReadAloud(reader.main, 2);
    EXPECT_TRUE(becomes([&] { return App().CurrentPage(); }, 2));
    TickByHand();
    EXPECT_EQ(ui_test::SpokenLines(reader.main).size(), 3u) << "another text would end the reading";

    GoToPage(1);
    SetSearchText(u"THE");
    for (int i = 0; i < 2; ++i) FindNext(true);
    // The selection is spoken as it stands on the page, in small letters, not as it was typed in
    // the search.
    EXPECT_TRUE(becomes(selection, u"the"));
    EXPECT_TRUE(RunSteps({"key Esc", "command select-text-and-image", "page 1 drag 73 655 300 655"}));
    EXPECT_TRUE(becomes(selection, u"and the last"));
    ui_test::Key(VK_ESCAPE);
    EXPECT_TRUE(becomes(selection, u""));
    ui_test::RunScreenReader(false);
}

TEST(Focus, EscAfterAClickOnACommentLeavesThePagesWhereTheyWere) {
    const TestFiles files;
    Reader reader;
    ASSERT_TRUE(OpenDocument(files.Write("a.pdf", WithNote())));
    RunSteps({"size 1200 700"});  // for the format panel
    // 0 stands for fit to width, where a narrower document area can change the zoom too; 150 is a
    // fixed zoom.
    for (const int32_t percent : {0, 150}) {
        percent ? AppHost()->SetZoomPercent(percent) : ZoomToFit(Fit::Width);
        RunSteps({"page 2 move 105 600"});
        const auto place = [] { return std::tuple(ScrollY(), App().view.ScrollX(), App().document.zoom); };
        // Taken after the pointer has moved to the note, so that whatever this step does to the
        // view is not counted against Esc.
        const auto before = place();
        const LONG right = DocumentArea().right;
        RunSteps({"page 2 click 105 600"});
        EXPECT_TRUE(ui_test::PumpUntil([&] { return DocumentArea().right < right; })) << "no panel has come";
        RunSteps({"key Esc"});
        EXPECT_TRUE(ui_test::PumpUntil([&] { return DocumentArea().right == right; }));
        EXPECT_EQ(place(), before) << percent;
    }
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
        // The assignment is meant: it records the call and also returns true for success.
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
    // The Extended Arabic-Indic digit three.
    ui_test::Type(u"\u06F3");
    ui_test::Key(VK_RETURN);
    EXPECT_EQ(App().CurrentPage(), 3);
    // Digits over the pages go with a click and with Esc.
    for (const auto& end : {std::function([] { ui_test::Key(VK_ESCAPE); }), std::function([&] {
                                ui_test::Click(reader.main, App().window.documentArea.left + 5,
                                               App().window.documentArea.bottom - 5);
                            })}) {
        ui_test::Type(u"8");
        // The number is kept as typed, although the document has only three pages. Both ways out
        // must set it back to 0.
        EXPECT_EQ(AppHost()->GetState().typedPage, 8);
        end();
        EXPECT_EQ(AppHost()->GetState().typedPage, 0);
    }
}

TEST(Focus, AHeldKeyClosesOneTabAndAnswersNoQuestion) {
    const TestFiles files;
    Reader reader;
    for (const char* name : {"a.pdf", "b.pdf", "c.pdf"}) ASSERT_TRUE(OpenDocument(files.Write(name, ThreePages())));
    const auto hold = [](int key, unsigned modifiers) {
        // Repeats of a key that is already down, as when a finger stays on it.
        for (int i = 0; i < 20; ++i) ui_test::RepeatKey(key, modifiers);
    };
    ui_test::Key('W', ui_test::kControl);
    // The first press has closed c.pdf. If repeats counted, the other two tabs would go as well.
    hold('W', ui_test::kControl);
    EXPECT_EQ(TabCount(), 2);

    {
        const EditScope scope(u"Change", 1);
        // An entry to undo makes b.pdf count as changed, so that closing it asks a question.
        PushUndo({u"Change", [] { return true; }, [] { return true; }, 1});
    }
    const std::string before = files.Read("b.pdf");
    ui_test::InNextDialog([&] {
        hold(VK_RETURN, ui_test::kNone);
        EXPECT_EQ(TabCount(), 2);
        ui_test::Key(VK_ESCAPE);
    });
    // Enter goes down before the question appears, so the repeats inside it belong to an old press
    // and must not choose an answer. Esc then cancels, which leaves the tab and the file on disk
    // as they were.
    ui_test::Key(VK_RETURN);
    RunCommand(cmd::kClose);
    EXPECT_EQ(TabCount(), 2);
    EXPECT_EQ(files.Read("b.pdf"), before);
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
    // If the two keys had gone past the box to the pages, the clipboard would hold "page" instead.
    EXPECT_EQ(ClipboardText(), u"typed");
    ui_test::Key('W', ui_test::kControl);
    EXPECT_EQ(TabCount(), 1);
}

}  // namespace
}  // namespace rireriredor
