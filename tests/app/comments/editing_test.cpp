/*
 * Opens small generated PDFs in the running reader, edits their comments by scripted clicks, keys
 * and commands, and compares the comment list, the undo state and the pixels of the pages. Run
 * carries out its steps in order, and a step is either a line of text or a function. Direct
 * changes to a document are wrapped in an EditScope, whose end makes the edit take effect for the
 * list and for undo, so the checks come after its block. Long documents are read in the
 * background, which is why some tests do everything within one step.
 */
#include "app/comments/editing/comment_edits.h"
#include "app/comments/windows/open_notes.h"
#include "app/comments/windows/panel_rows.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/host.h"
#include "app/shell/navigation/find.h"
#include "platform/base/text.h"
#include "reviewing.h"

namespace rireriredor::comments {
namespace {

using namespace tavro;

class Editing : public Reviewing {
  protected:
    // Fills in the search dialog and confirms it. The answers belong to the same run, as the
    // messages they reply to appear while the command is still at work.
    static void Highlight(const std::string& text, const std::vector<driver::Step>& answers = {}) {
        std::vector<driver::Step> steps = {"command f-search-highlight", "set #101 = " + text, "press OK"};
        steps.insert(steps.end(), answers.begin(), answers.end());
        Run(steps);
    }
};

TEST_F(Editing, AClickSelectsTheSmallestCommentThatIsSeenOnAnyPage) {
    // The first square is the one to be found at 75 65. The last three are smaller and lie under
    // the same point, but one is hidden by flag 2, one is a reply and one is a link.
    const std::vector<std::string> annotations = {
        "/Subtype/Square/Rect[60 50 90 80]/T(small)", kRedBox, "/Subtype/Square/Rect[70 60 80 70]/F 2",
        "/Subtype/Text/Rect[70 60 80 70]/IRT 4 0 R", "/Subtype/Link/Rect[70 60 80 70]"};
    // The second page has its own rotation and crop box, and the view is turned on top of that, so
    // the click must be mapped back through all of them.
    Open(ReviewedPdf({{annotations}, {annotations, "/Rotate 90/CropBox[20 10 380 290]"}}));
    Run({"command rotate-view-right"});
    for (const int32_t page : {1, 2}) {
        const std::string click = "page " + std::to_string(page) + " click ";
        Run({click + "75 65"});
        EXPECT_EQ(SelectedComment(), OnPage(page).at(0).id);
        // A click at 131 still takes the box while one at 140 misses it, so there is a small
        // tolerance at the edge.
        Run({click + "131 40"});
        EXPECT_EQ(SelectedComment(), OnPage(page).at(1).id);
        Run({click + "140 40"});
        EXPECT_EQ(SelectedComment(), kNoComment);
    }
}

TEST_F(Editing, NoKeyTakesACommentThatIsOutOfSight) {
    Open(ReviewedPdf({{{"/Subtype/Square/Rect[30 30 130 100]/IC[1 0 0]/F 4"}}, {}, {}, {}, {}, {}}));
    const driver::Step goOn = [] { GoToPage(6); };
    // The comment stays selected while page 6 is shown. Delete then leads back to page 1 instead
    // of removing what the user can't see.
    Run({"page 1 click 75 65", goOn, "key Delete"});
    EXPECT_EQ(CurrentPage(), 1);
    EXPECT_FALSE(CanUndo());
    Run({goOn, [] { AppDocHost()->ChoosePage(2); }, "key Delete"});
    EXPECT_FALSE(CanUndo());
    // One that is made here belongs to another package.
    for (const char* select : {"page 1 click 75 65", "page 1 click 230 80"}) {
        Run({"command f-tool-rectangle", "page 1 drag 200 50 260 110"});
        const size_t count = OnPage(1).size();
        // The first Delete brings the comment back into view and the second removes it. The count
        // is taken after the rectangle is drawn, so each round loses exactly one.
        Run({select, goOn, "key Delete"});
        EXPECT_EQ(OnPage(1).size(), count) << select;
        Run({"key Delete"});
        EXPECT_EQ(OnPage(1).size(), count - 1) << select;
    }
}

TEST_F(Editing, TextsAreReadInEachEncodingThatProducersUse) {
    // The bytes alone must tell the encoding. A lone E9 is not valid UTF-8, and neither is F8,
    // which makes the whole string PDFDocEncoding although it begins with a valid C3 A9. DF 83
    // would pass as UTF-8 and is still expected as two characters, and 18 is a breve rather than a
    // control code.
    const std::pair<std::string, std::u16string> kTexts[] = {
        {"<636166C3A9>", u"caf\u00E9"},  // UTF-8 without its mark
        {"<EFBBBF636166C3A9>", u"caf\u00E9"}, {"<636166E9>", u"caf\u00E9"},
        {"<FEFF00C300A9>", u"\u00C3\u00A9"},  {"<C3A9F88880A0>", u"\u00C3\u00A9\u00F8\u2039\u2022\u20AC"},
        {"<67726FDF83>", u"gro\u00DF\u2026"}, {"<6118>", u"a\u02D8"}};
    ReviewPage page;
    for (const auto& [bytes, text] : kTexts) page.annotations.push_back("/Subtype/Text/Rect[0 0 9 9]/Contents" + bytes);
    Open(ReviewedPdf({page}));
    for (size_t i = 0; i < std::size(kTexts); ++i) EXPECT_EQ(AllComments().at(i).contents, kTexts[i].second) << i;
}

// The document is opened and changed in one go, so that nothing is read in the background meanwhile.
TEST_F(Editing, AnEditOfManyPagesReadsOnlyTheCommentsThatWereKnown) {
    constexpr int32_t kPages = 200;
    Write("long.pdf", ReviewedPdf(std::vector<ReviewPage>(kPages, {{kNote}})));
    Run({[&] {
        OpenDocument(base::DecodeUtf8(Path("long.pdf")));
        ReadCommentsOfPage(3);
        const int32_t id = First(3).id;
        OpenNotePopup(id);
        {
            // The scope covers all 200 pages, yet its end may refresh only page 3, whose comments
            // have been read.
            EditScope scope(u"Rotate", 1);
            for (int32_t page = 2; page <= kPages; ++page) scope.AddPage(page);
        }
        {
            const EditScope scope(u"Move");
            // Moving page 1 to place 5 shifts page 3 to 2. The known comment must follow without
            // being read anew, and its pop-up stays open.
            pdfMovePage(ActiveDocument(), 1, 5);
        }
        EXPECT_TRUE(HasPendingPages(ActiveDocument()));
        ASSERT_EQ(KnownComments().size(), 1u);
        EXPECT_EQ(KnownComments()[0].page, 2);
        EXPECT_TRUE(IsNotePopupOpen(id));
        // This comes last because asking for all comments reads the pages that are still pending.
        EXPECT_EQ(std::ssize(AllComments()), kPages);
    }});
}

TEST_F(Editing, CommandsAreThereForTheCommentsThatAreSeenInALongDocument) {
    Write("long.pdf", ReviewedPdf(std::vector<ReviewPage>(200, {{kNote}})));
    Run({[&] {
        OpenDocument(base::DecodeUtf8(Path("long.pdf")));
        // Commands must not wait for the whole document: some pages are still unread here.
        EXPECT_TRUE(IsEnabled("f-comments-export"));
        EXPECT_TRUE(HasPendingPages(ActiveDocument()));
    }});
}

TEST_F(Editing, UndoPutsBackTheVeryCommentWithItsReplies) {
    Open(ReviewedPdf({{{kRedBox, "/Subtype/Text/Rect[30 30 50 50]/IRT 4 0 R", kNote}}}));
    const AnnotInfo before = First();
    // The reply goes with the box it answers, so only the note is left of three.
    Run({"page 1 click 80 60 right", "press Delete"});
    EXPECT_EQ(AllComments().size(), 1u);
    EXPECT_EQ(SelectedComment(), kNoComment);
    EXPECT_EQ(PixelAt(1, 80, 60), kPaper);
    Run({"key Ctrl+Z", "key Ctrl+Y", "key Ctrl+Z"});
    EXPECT_EQ(AllComments().size(), 3u);
    // The id has to survive undo and redo, since whatever refers to the comment does so by its id.
    EXPECT_EQ(First().id, before.id);
    EXPECT_EQ(PixelAt(1, 80, 60), kRed);
}

TEST_F(Editing, HidingAllIsAWayOfLookingAtATab) {
    const std::string hidden = "/Subtype/Square/Rect[200 30 300 100]/IC[1 0 0]/F 2";
    Open(ReviewedPdf({{{kRedBox, hidden}}}), "other.pdf");
    Open(ReviewedPdf({{{kRedBox, hidden}}}));
    const int32_t flags = First().flags;
    Run({"command f-comments-hide-all", "page 1 click 80 60"});
    EXPECT_EQ(PixelAt(1, 80, 60), kPaper);
    EXPECT_EQ(SelectedComment(), kNoComment);
    EXPECT_FALSE(IsDocumentDirty() || CanUndo());

    // An edit that changes nothing and a save both refresh the page. Neither may end the hiding or
    // write it into the flags of the comments.
    Run({[] { const EditScope other(u"Edit", 1); }, "command f-file-save"});
    EXPECT_EQ(PixelAt(1, 80, 60), kPaper);
    EXPECT_EQ(First().flags, flags);
    Run({"key Ctrl+Tab"});
    EXPECT_EQ(PixelAt(1, 80, 60), kRed);
    Run({"key Ctrl+Tab", "command f-comments-show-all"});
    EXPECT_EQ(PixelAt(1, 80, 60), kRed);
    EXPECT_EQ(PixelAt(1, 250, 60), kPaper) << "its author has hidden it";

    Run({"command f-comments-hide-all", "command f-tool-note", "page 1 click 300 200", "type new", "key Ctrl+Enter"});
    EXPECT_EQ(PixelAt(1, 80, 60), kRed) << "who adds a comment wants to see it";
    // What is typed is added while the tab is left.
    Run({"command f-comments-hide-all", "command f-tool-typewriter", "page 1 click 300 150", "type new", "key Ctrl+Tab",
         "key Ctrl+Tab"});
    EXPECT_EQ(PixelAt(1, 80, 60), kRed);
    Open(ReviewedPdf({{{"/Subtype/Link/Rect[0 0 9 9]"}}}), "bare.pdf");
    EXPECT_FALSE(IsEnabled("f-comments-hide-all"));
    EXPECT_TRUE(IsEnabled("f-comments-import"));
}

TEST_F(Editing, WhatItsFileHidesIsShownBeforeItIsDeleted) {
    // 38 is 2 + 4 + 32: hidden, print and no view. The reply's 30 is 2 + 4 + 8 + 16, so it is
    // hidden as well, but its row says just Reply.
    const std::string hidden = "/Subtype/Square/Rect[200 30 300 100]/IC[1 0 0]/F 38";
    // Many programs hide replies, which have no icon.
    Open(ReviewedPdf({{{kRedBox, hidden, "/Subtype/Text/Rect[30 30 50 50]/IRT 4 0 R/F 30"}}}));
    const std::vector<CommentsPanelRow> rows = BuildPanelRows(AllComments(), CommentSortMode::Type);
    EXPECT_TRUE(std::ranges::count(rows, u"Rectangle (hidden)", &CommentsPanelRow::type));
    EXPECT_TRUE(std::ranges::count(rows, u"Reply", &CommentsPanelRow::type));
    // The comment is looked up when the step runs, not when the list of steps is built, so the
    // index fits what earlier steps have left.
    const auto remove = [](size_t comment) { return [=] { DeleteCommentWithUndo(AllComments().at(comment).id); }; };
    Run({remove(2)});
    EXPECT_EQ(AllComments().size(), 2u);
    // The first attempt only explains how to show the comment, and the count stays at 2. Show All
    // then changes the file's own flags, which is why Ctrl+Z hides the box again.
    Run({remove(1), "expect Choose Comment, Show / Hide, Show All", "press OK", "command f-comments-show-all"});
    EXPECT_EQ(AllComments().size(), 2u);
    EXPECT_EQ(PixelAt(1, 250, 60), kRed);
    Run({"key Ctrl+Z"});
    EXPECT_EQ(PixelAt(1, 250, 60), kPaper);
    Run({"key Ctrl+Y", remove(1)});
    EXPECT_EQ(AllComments().size(), 1u);
}

TEST_F(Editing, SearchHighlightsEveryOccurrenceInOneStep) {
    std::vector<ReviewPage> pages(70);  // enough for the search to run behind its progress window
    pages[1].entries = "/Rotate 90";
    Open(ReviewedPdf(pages));
    // The space at the end is dropped from the search text, and case does not matter.
    Highlight("LINE other ");
    EXPECT_EQ(SearchText(), u"LINE other");
    ASSERT_EQ(AllComments().size(), 70u);
    EXPECT_EQ(First(70).contents + First(70).subject, u"LINE otherSearch & Highlight");
    for (const int32_t page : {1, 2}) {
        // The match runs over two lines: 148 is marked on the upper one and 41 on the lower one.
        // At 148 on the lower line the paper shows, so the highlight is not one rectangle around
        // both.
        EXPECT_EQ(PixelAt(page, 148, 272), RGB(255, 255, 0));
        EXPECT_EQ(PixelAt(page, 41, 242), RGB(255, 255, 0));
        EXPECT_EQ(PixelAt(page, 148, 242), kPaper);
    }
    Highlight("line other", {"expect is highlighted already", "press OK"});
    EXPECT_EQ(AllComments().size(), 70u);
    Run({"key Ctrl+Z"});
    EXPECT_TRUE(AllComments().empty() && !CanUndo());
    Run({"key Ctrl+Y"});
    EXPECT_EQ(AllComments().size(), 70u);
}

TEST_F(Editing, SearchThatFindsNoPageTextChangesNothing) {
    Open(ReviewedPdf({{}, {{kNote, kRedBox + "/Subj(Two)", kNote + "/F 2"}}}));
    Highlight("absent", {"expect No occurrences of \"absent\" to highlight.", "press OK"});
    // The text is in the note and in the subject of the box. The second note has it too but is
    // hidden, so it is not counted.
    Highlight("TWO", {"expect \"TWO\" was found in 2 comments (no page text).", "press OK"});
    EXPECT_EQ(SelectedComment(), First(2).id);
    EXPECT_TRUE(IsNotePopupOpen(First(2).id));
    Run({"key Esc"});
    // With a single comment found there is no message to answer, and its note opens directly.
    Highlight("one");
    EXPECT_TRUE(Popup());
    EXPECT_FALSE(IsDocumentDirty());
}

TEST_F(Editing, AMatchInTwoTextBoxesIsHighlightedOnce) {
    const std::string look = "/DA(/Helv 14 Tf 0 g)/Contents(wwwwww zebra)";
    Open(ReviewedPdf(
        {{{"/Subtype/FreeText/Rect[40 40 340 100]" + look, "/Subtype/FreeText/Rect[60 40 360 100]" + look}}}));
    Highlight("zebra");
    const size_t highlighted = OnPage(1).size();
    // An empty edit still makes the page be looked at again. That must neither add highlights nor
    // leave an undo step, so the next Ctrl+Z takes back the search.
    Run({[] { const EditScope touched(u"Move", 1); }});
    EXPECT_EQ(OnPage(1).size(), highlighted);
    Run({"key Ctrl+Z"});
    EXPECT_EQ(OnPage(1).size(), 2u);
}

TEST_F(Editing, HighlightsOverATextBoxFollowIt) {
    const std::string box = "/Subtype/FreeText/Rect[40 40 240 100]/DA(/Helv 14 Tf 0 g)/Contents(a cat)";
    Open(ReviewedPdf({{{box, kNote}}}), "other.pdf");
    Open(ReviewedPdf({{{box}}}));
    Highlight("cat");
    ASSERT_EQ(OnPage(1).size(), 2u);
    const Rect first = OnPage(1)[1].rect;
    EXPECT_LT(first.Width(), 30);
    const int32_t id = First().id;
    Run({[&] {
        const EditScope scope(u"Move", 1);
        // The numbers are left, bottom, width and height. The box goes from 40 40 to 140 60 at the
        // same size, so the highlight has to move by 100 and 20.
        pdfSetAnnotRect(ActiveDocument(), id, 140, 60, 200, 60);
    }});
    EXPECT_NEAR(OnPage(1).at(1).rect.x0, first.x0 + 100, 0.1);
    EXPECT_NEAR(OnPage(1).at(1).rect.y0, first.y0 + 20, 0.1);
    // The new text has the word twice, so the box now carries two highlights and the page holds
    // three comments.
    Run({[&] { EditNote(id, u"cat and cat"); }});
    EXPECT_EQ(AllComments().size(), 3u);
    Run({[&] { DeleteCommentWithUndo(id); }});
    EXPECT_TRUE(OnPage(1).empty());
    Run({"key Ctrl+Z"});
    EXPECT_EQ(OnPage(1).size(), 3u);
    Run({"key Ctrl+Z", "key Ctrl+Z"});
    EXPECT_EQ(OnPage(1).size(), 1u);

    // There the same handles name other comments.
    Run({"key Ctrl+Y", [] { ActivateTab(0); }, [&] { DeleteCommentWithUndo(AllComments().at(0).id); }});
    EXPECT_EQ(First().rect, (Rect{40, 160, 60, 180}));
}

}  // namespace
}  // namespace rireriredor::comments
