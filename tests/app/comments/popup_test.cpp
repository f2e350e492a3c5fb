/*
 * Types into the pop-up notes of comments and checks when the text reaches the comment, when it is
 * dropped and where the window stays. The fixture opens six pages with a note and a box on page 1
 * and another note on page 6, and most tests start by typing an exclamation mark into the first
 * note. What is typed lives in the pop-up's edit field until something commits it, such as
 * Ctrl+Enter, a save or another tab. The tests therefore compare two places: the comment's
 * contents, and the text of the window that has the focus.
 */
#include "app/comments/windows/open_notes.h"
#include "app/shell/dialogs/dialog.h"
#include "platform/ui/window.h"
#include "reviewing.h"

namespace rireriredor::comments {
namespace {

class Popups : public Reviewing {
  protected:
    void SetUp() override {
        Reviewing::SetUp();
        path = Open(ReviewedPdf({{{kNote, kRedBox}}, {}, {}, {}, {}, {{kNote}}}));
    }
    // The caret stands at the end of the text when the pop-up opens, so one\rtwo becomes
    // one\r\ntwo! once it is committed.
    static void OpenAndType() { Run({"page 1 click 50 170 double", "type !"}); }
    std::string ClickPopup(int fromRight, int fromTop) const {
        return Click(PlaceOf(Popup()).right - fromRight, PlaceOf(Popup()).top + fromTop);
    }
    std::string path;
};

TEST_F(Popups, EveryWayOutKeepsTheTextButEscape) {
    // Each way is a function because the place of the pop-up is known only once it is open. The
    // third one clicks the upper right corner.
    const std::function<driver::Step()> ways[] = {[] { return "key Ctrl+Enter"; }, [] { return "page 1 click 20 280"; },
                                                  [this] { return ClickPopup(10, 10); }, [] { return LeaveTyping; }};
    for (const auto& way : ways) {
        OpenAndType();
        ASSERT_TRUE(Popup());
        Run({way()});
        EXPECT_FALSE(IsNotePopupOpen(First().id));
        EXPECT_EQ(First().contents, u"one\r\ntwo!");
        Run({"key Ctrl+Z"});
        EXPECT_EQ(First().contents, u"one\rtwo");
    }
    OpenAndType();
    Run({"key Esc"});
    EXPECT_FALSE(IsNotePopupOpen(First().id));
    // Nothing has changed in the end, so the comment must keep its plain \r and no undo step may
    // appear, although the field handles line breaks differently.
    Run({"key Enter", "type x", "key Backspace", "key Ctrl+Enter"});
    EXPECT_EQ(First().contents, u"one\rtwo");
    EXPECT_FALSE(CanUndo());
}

TEST_F(Popups, EscapeTakesBackTheNoteThatWasMadeForThem) {
    const driver::Step make[] = {"command f-tool-note", "page 2 click 200 100"};
    const auto onPage = [] { return OnPage(2).size(); };
    Run({make[0], make[1], "key Esc"});
    // An empty note that is cancelled leaves no trace, not even a step to redo.
    EXPECT_TRUE(onPage() == 0 && !CanUndo() && !CanRedo() && !IsDocumentDirty());
    Run({make[0], make[1], "type words", "key Esc"});
    EXPECT_TRUE(onPage() == 0 && !CanUndo() && !IsDocumentDirty());
    // With words typed, redo is the way back, which is why CanRedo is not checked above.
    Run({"key Ctrl+Y"});
    EXPECT_EQ(First(2).contents, u"words") << "the note comes with its words";
    Run({"page 2 click 205 95 double", "key End", "type !", "key Esc"});
    EXPECT_EQ(First(2).contents, u"words") << "only the new words go";
    Run({Undo, make[0], make[1], "key Ctrl+S", "key Esc"});
    EXPECT_EQ(onPage(), 0u) << "a save is not felt";
    Run({make[0], make[1], "page 2 click 20 280"});
    EXPECT_EQ(onPage(), 1u) << "a mark without words";
}

TEST_F(Popups, WhatIsBeingTypedSurvivesASaveAndAnotherTab) {
    OpenAndType();
    // The save commits the text first, otherwise the file would lack it and the document would be
    // changed again afterwards.
    Run({"key Ctrl+S"});
    EXPECT_FALSE(IsDocumentDirty());
    EXPECT_EQ(First().contents, u"one\r\ntwo!");
    OpenAndType();
    Open(ReviewedPdf({{{kNote}}}), "other.pdf");
    EXPECT_EQ(First().contents, u"one\rtwo");
    EXPECT_FALSE(Popup());
    Run({[] { ActivateTab(0); }});
    EXPECT_EQ(First().contents, u"one\r\ntwo!!");
    // The pop-up has come back with the focus and the caret, so typing goes on after the second
    // exclamation mark.
    Run({"type ?"});
    EXPECT_EQ(WindowText(GetFocus()), u"one\ntwo!!?");
}

TEST_F(Popups, ANoteIsTypedOnWhileItsPageIsOutOfView) {
    const std::vector<std::vector<driver::Step>> ways = {{[] { GoToPage(6); }},
                                                         {"key Ctrl+F", [] { GoToPage(6); }, "key Esc"},
                                                         {[] { GoToPage(6); }, [] { GoToPage(1); }}};
    for (const std::vector<driver::Step>& away : ways) {
        OpenAndType();
        // Each step is a run of its own, so that the reader settles between them and the pop-up
        // really goes out of view.
        for (const driver::Step& step : away) Run({step});
        Run({"type 2?", "key Enter", "type x"});
        EXPECT_EQ(CurrentPage(), 1) << &away - ways.data();
        EXPECT_EQ(WindowText(GetFocus()), u"one\ntwo!2?\nx") << &away - ways.data();
        Run({"key Ctrl+Enter", Undo});
        // Leaving the page may have committed the first part as a step of its own, so a second
        // undo can be needed before the next round.
        if (First().contents != u"one\rtwo") Run({Undo});
    }
    OpenAndType();
    // After a click on page 6 the keys no longer belong to the note. The 2 and Enter are taken as
    // a page number and lead to page 2.
    Run({[] { GoToPage(6); }, "page 6 click 20 20", "type 2", "key Enter"});
    EXPECT_EQ(CurrentPage(), 2) << "he has begun something else";
    EXPECT_EQ(First().contents, u"one\r\ntwo!");
}

TEST_F(Popups, ADialogLeavesItOpen) {
    OpenAndType();
    Run({[] { Inform(u"Meanwhile"); }, "press OK", "command f-search-highlight", "press Cancel", "type ?"});
    // The dialogs have committed what was typed before them. The question mark is in the field
    // only, where typing has gone on.
    EXPECT_EQ(First().contents, u"one\r\ntwo!");
    EXPECT_EQ(WindowText(GetFocus()), u"one\ntwo!?");
}

TEST_F(Popups, ATipShowsTheNoteUnderThePointer) {
    // The area lies just below the note, which covers 160 to 180, and is searched for the colour
    // of the tip.
    const auto showsTip = [] { return std::ranges::count(PixelsOf(1, {40, 120, 100, 158}).colours, 0xE1FFFFu) > 0; };
    Run({"page 1 click 20 280"});
    EXPECT_FALSE(showsTip());
    // The pointer is moved without a step, as a click would select the note or open it.
    ui_test::MoveMouse(Window(), Reader::Point(1, 50, 170).x, Reader::Point(1, 50, 170).y);
    EXPECT_TRUE(showsTip());
}

TEST_F(Popups, UndoShowsInAnOpenOne) {
    OpenAndType();
    Run({Undo});
    EXPECT_EQ(WindowText(GetFocus()), u"one\ntwo");
    EXPECT_FALSE(IsTyping());
}

TEST_F(Popups, DeletingFromItsMenuDropsTheText) {
    OpenAndType();
    // LeaveTyping stands for that loss of focus, which would otherwise commit the text. Delete has
    // to drop it all the same, so a single undo brings back the original words.
    Run({ClickPopup(30, 35), LeaveTyping, "press Delete"});  // a desktop's menu takes the focus
    EXPECT_EQ(OnPage(1).size(), 1u);
    Run({"key Ctrl+Z"});
    EXPECT_EQ(First().contents, u"one\rtwo");
    EXPECT_FALSE(CanUndo());
}

TEST_F(Popups, StayWhereTheyWereDraggedBesideTheirComment) {
    Run({"size 1200 900", [] { SetZoom(2); }, [] { ScrollToY(0); }});
    OpenAndType();
    const HWND popup = Popup();
    const RECT opened = PlaceOf(popup);
    ui_test::PressMouse(Window(), opened.left + 100, opened.top + 10);
    ui_test::MoveMouse(Window(), opened.left + 150, opened.top + 40);
    ui_test::ReleaseMouse(Window(), opened.left + 150, opened.top + 40);
    Run({[] { ScrollToY(60); }});
    EXPECT_EQ(PlaceOf(popup).left, opened.left + 50);
    // The pop-up was dragged down by 30 and then moves up by 60 with the page, since it keeps its
    // distance to the comment.
    EXPECT_EQ(PlaceOf(popup).top, opened.top + 30 - 60);
    Run({[] { GoToPage(6); }});
    EXPECT_FALSE(IsWindowVisible(popup));
    // Going out of view commits the text even though the window is merely hidden.
    EXPECT_EQ(First().contents, u"one\r\ntwo!");
    Run({[] { ScrollToY(0); }});
    EXPECT_TRUE(IsWindowVisible(popup));
    EXPECT_EQ(PlaceOf(popup).top, opened.top + 30);
    // Also closed, and in a file that is opened anew, as for a signature.
    Run({"key Ctrl+Enter", "key Ctrl+S", [] { ReopenActive(ActivePath()); }, [] { OpenNotePopup(First().id); }});
    EXPECT_EQ(PlaceOf(Popup()).left, opened.left + 50);
    EXPECT_EQ(PlaceOf(Popup()).top, opened.top + 30);
}

TEST_F(Popups, AllOfThemStayOpenInAFileThatIsOpenedAnew) {
    Run({"command f-comments-open-all-popups", [] { ReopenActive(ActivePath()); }});
    EXPECT_TRUE(IsNotePopupOpen(First().id));
    // The note on page 6 was not in view when the file was opened anew, so the wish to see all of
    // them must outlast that too.
    Run({[] { GoToPage(6); }});
    EXPECT_TRUE(IsNotePopupOpen(First(6).id));
}

TEST_F(Popups, AllOfThemStayOpenAndComeIntoViewWithTheirPages) {
    Run({"command f-comments-open-all-popups"});
    // Opening them all is a matter of the view: neither the document nor the comment's own open
    // flag changes.
    EXPECT_FALSE(IsDocumentDirty() || First().open);
    OpenAndType();
    // A click on the page normally closes a pop-up. While all are open it only commits the text.
    Run({"page 1 click 20 280"});
    EXPECT_TRUE(IsNotePopupOpen(First().id));
    EXPECT_EQ(First().contents, u"one\r\ntwo!");
    Run({[] { GoToPage(6); }});
    EXPECT_TRUE(IsNotePopupOpen(First(6).id));
    Run({[] { OpenNotePopup(First(6).id); }, "type ?", "command f-comments-close-all-popups"});
    EXPECT_FALSE(IsNotePopupOpen(First(6).id));
    EXPECT_EQ(First(6).contents, u"one\r\ntwo?");
    while (CanUndo()) Run({"key Ctrl+Z"});
    EXPECT_EQ(tavro::pdfGetPageAnnots(ActiveDocument(), 1).size(), 2u);  // the file's own pop-ups are gone again
}

TEST_F(Popups, NothingOfThemStaysOnThePagesWhenTheyAreClosed) {
    const auto shown = [] { return PixelsOf(1, {0, 0, 400, 300}).colours; };
    const std::vector<COLORREF> before = shown();
    Run({"command f-comments-open-all-popups"});
    // Without this check the comparison below would also hold if no pop-up had ever been drawn.
    ASSERT_TRUE(shown() != before);
    Run({"command f-comments-close-all-popups"});
    EXPECT_TRUE(shown() == before);
}

TEST_F(Popups, OnlyLockedContentsTakeNoTyping) {
    const std::string note = "/Subtype/Text/Rect[40 160 60 180]/Contents(read)/F ";
    // 132 is 128 + 4, locked and print, which protects the comment but not its words. 516 is 512 +
    // 4, where 512 locks the contents.
    for (const auto& [flags, text] : {std::pair("132", u"read!"), std::pair("516", u"read")}) {
        Open(ReviewedPdf({{{note + flags}}}), std::string(flags) + ".pdf");
        Run({"page 1 click 50 170 double", "key End", "type !", "key Ctrl+Enter"});
        EXPECT_EQ(First().contents, text) << flags;
    }
}

TEST_F(Popups, ANewNoteIsTypedAtOnce) {
    Run({"command f-tool-note", "page 2 click 100 150", "type Привет", "key Enter", "type b"});
    POINT beside{DocumentArea().right + 60, DocumentArea().top + 10};
    ClientToScreen(Window(), &beside);
    Run({[&] { SetFocus(WindowFromPoint(beside)); }});  // the format panel, where the note gets its colour
    EXPECT_TRUE(IsNotePopupOpen(First(2).id));
    // Moving the focus into the panel commits the text, but the pop-up must stay open.
    EXPECT_EQ(First(2).contents, u"Привет\r\nb");
}

TEST_F(Popups, AChangedTextLeavesNothingOfTheOldOne) {
    const std::string formatted = "<body><p>old</p></body>";
    path = Open(ReviewedPdf({{{"/Subtype/Text/Rect[40 160 60 180]/Contents(old)/RC(" + formatted + ")"}}}), "rich.pdf");
    Run({"page 1 click 50 170 double", "key Ctrl+A", "type new", "key Ctrl+Enter", "key Ctrl+S"});
    EXPECT_EQ(First().contents, u"new");
    // The old word stood in the plain and in the formatted text. It may be left in neither, nor
    // elsewhere in the objects that are listed.
    EXPECT_EQ(Judge({"mutool", "show", path, "grep"}).find("old"), std::string::npos);
}

TEST_F(Popups, TheTextOfAnotherProgramsTextBoxChangesOnThePage) {
    path =
        Open(ReviewedPdf({{{"/Subtype/FreeText/Rect[40 40 240 100]/DA(/Helv 14 Tf 0 g)/Contents(cat)"}}}), "box.pdf");
    // F2 puts the caret behind the existing text, so typing fish gives catfish. The text is read
    // from the saved page, not from the comment.
    Run({"page 1 click 200 50", "key F2", "type fish", "key Ctrl+S"});
    EXPECT_NE(TextOfPdf(path).find("catfish"), std::string::npos);
    // Only lines that the box has room for are on the page.
    std::string words;
    // 440 characters at size 14 are far too many for a box 200 wide and 60 high, so the box has to
    // grow for the last words to be drawn.
    for (int i = 0; i < 40; ++i) words += "more words ";
    Run({"page 1 click 200 50", "key F2", "type " + words + "and the end", "key Ctrl+S"});
    EXPECT_NE(TextOfPdf(path).find("the end"), std::string::npos);
}

TEST_F(Popups, AllOfThemAreOneForEachComment) {
    Run({"command f-tool-replace-text", "page 1 drag 42 262 90 262", "type new", "key Ctrl+Enter", "key Esc",
         "command f-comments-open-all-popups"});
    // Replacing text makes several annotations that form one comment. The grouped ones get no
    // pop-up, or the same words would show more than once.
    for (const AnnotInfo& comment : OnPage(1)) EXPECT_EQ(IsNotePopupOpen(comment.id), !comment.isGrouped);
}

}  // namespace
}  // namespace rireriredor::comments
