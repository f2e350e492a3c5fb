/*
 * Does the same work with and without interruptions, such as saves, changes of tab, reopening or a
 * newer file on disk, and demands the same result. Outcome replays a list of steps in a restarted
 * reader and sums up the saved file as one string, so that two runs can be compared; other tests
 * compare scroll positions, selections or what is being drawn. When a file is rewritten from
 * outside, a test must pump messages until the document's serial or page count changes, because
 * the reader picks up the new file by itself.
 */
#include "app/shell/documents/tabs/held_work.h"

#include <atomic>
#include <chrono>
#include <cmath>
#include <thread>

#include "app/rendering/document_view.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/navigation/find.h"
#include "app/shell/navigation/selection.h"
#include "app/shell/package.h"
#include "app/shell/services/tools.h"
#include "app/shell/state.h"
#include "reader/reader_test.h"

namespace rireriredor {
namespace {

using Steps = std::vector<driver::Step>;

// Three pages with text, two text fields, page labels and an attachment.
std::string Paper() {
    // The objects are numbered in the order of this list, from 1: font 3, pages 4 to 6, their
    // contents 7 to 9, fields 10 and 11, attachment 12 and its data 13. One put in between would
    // shift the references behind it.
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/PageLabels<</Nums[0<</S/r>>]>>/AcroForm<</Fields[10 0 R 11 0 R]"
         "/DA(/Helv 12 Tf 0 g)/DR<</Font<</Helv 3 0 R>>>>>>/Names<</EmbeddedFiles<</Names[(table.txt)12 0 R]>>>>>>",
         "<</Type/Pages/Count 3/Kids[4 0 R 5 0 R 6 0 R]>>", "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Resources<</Font<</F 3 0 R>>>>/Contents 7 0 R"
         "/Annots[10 0 R 11 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Resources<</Font<</F 3 0 R>>>>/Contents 8 0 R>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Resources<</Font<</F 3 0 R>>>>/Contents 9 0 R>>",
         PdfStreamText(Line(72, 700, "one")), PdfStreamText(Line(72, 700, "two")),
         PdfStreamText(Line(72, 700, "three")),
         "<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/F 4/P 4 0 R/Rect[72 500 272 522]>>",
         "<</Type/Annot/Subtype/Widget/FT/Tx/T(town)/F 4/P 4 0 R/Rect[72 460 272 482]>>",
         "<</Type/Filespec/F(table.txt)/UF(table.txt)/EF<</F 13 0 R>>>>",
         PdfStreamText("1 2 3", "/Type/EmbeddedFile")});
}

class HeldWorkTest : public ReaderTest {
  protected:
    // What the file says in the end, after `between` behind each step of the work but the last.
    std::string Outcome(const Steps& work, const Steps& between) {
        Restart();
        Write("other.pdf", ThreePages());
        const std::string path = Open(Paper());
        // The second tab gives Ctrl+Tab somewhere to go; the work itself is done in the first.
        EXPECT_TRUE(OpenDocument(base::DecodeUtf8(Path("other.pdf"))) && ActivateTab(0));
        // The window size is fixed so that runs can be compared, and the rectangle leaves an
        // unsaved change before the work begins.
        Steps steps = {"size 1360 900", "command f-tool-rectangle", "page 3 drag 450 760 500 740", "key Esc", "key Esc",
                       "command hand"};
        for (const driver::Step& step : work) {
            steps.push_back(step);
            // Compares addresses, not contents, so an equal step earlier in the list is not taken
            // for the last. With three steps, `between` runs twice.
            if (&step != &work.back()) steps.insert(steps.end(), between.begin(), between.end());
        }
        steps.push_back("key Ctrl+S");
        EXPECT_TRUE(Run(steps));
        EXPECT_FALSE(IsDocumentDirty());
        // The text alone would miss shapes and places, so a picture of the pages at 50 dpi and the
        // list of attachments go with it.
        return TextOfPdf(path) + Judge({"qpdf", "--list-attachments", path}) + Judge({"pdftoppm", "-r", "50", path});
    }
};

TEST_F(HeldWorkTest, NeitherASaveNorAnotherTabNorAFailedSaveIsFelt) {
    const Steps work = {
        // A form, its second field entered by Tab
        "page 1 click 100 511", "type An", "type n", "key Tab", "type Wien", "key Home", "type In ", "key Enter",
        // From a field into a note, and a text box
        "page 1 click 100 511", "command f-tool-note", "page 2 click 400 600", "type Please", "type  ask",
        "key Ctrl+Enter", "command f-tool-textbox", "page 2 drag 300 500 500 420", "type Which", "type  one?",
        "key Ctrl+Enter",
        // The text box again, while a signature is to be placed
        "command f-sign-place", "page 2 click 310 495 double", "key End", "type Then", "type  go on.", "key Ctrl+Enter",
        "command f-sign-place",
        // Corners, strokes of the pen, and a shape that is deleted while it is selected
        "command f-tool-polygon", "page 2 click 100 300", "page 2 click 200 400", "page 2 click 200 200 double",
        "command f-tool-pencil", "page 3 drag 100 500 300 500", "page 3 drag 100 450 300 450", "key Esc",
        "command f-tool-oval", "page 3 drag 100 300 200 250", "page 3 click 150 300", "key Delete",
        "command select-text-and-image", "page 2 drag 70 704 100 704", "command f-tool-highlight"};
    // The folder does not exist, so this save fails with a message that has to be closed.
    const Steps fail = {[&] { SaveDocumentAs(base::DecodeUtf8(Path("no/folder.pdf"))); }, "press OK"};
    const std::string plain = Outcome(work, {});
    // Makes sure that the work left its traces at all; otherwise two results that both lack it
    // would pass as equal.
    for (const char* told : {"Ann", "In Wien", "Which", "go on.", "table.txt"})
        EXPECT_NE(plain.find(told), plain.npos) << told;
    // Compared inside EXPECT_TRUE, because EXPECT_EQ would print whole pictures when it fails.
    EXPECT_TRUE(Outcome(work, {"key Ctrl+S"}) == plain);
    EXPECT_TRUE(Outcome(work, {"key Ctrl+Tab", "key Ctrl+Shift+Tab"}) == plain);
    EXPECT_TRUE(Outcome(work, fail) == plain);
}

// It has a window of its own.
TEST_F(HeldWorkTest, WhoTypesGoesOnAfterASaveThatTakesLong) {
    const Steps work = {
        "page 1 click 100 511", "type An",     "type n",     "key Tab",        "command f-tool-typewriter",
        "page 2 click 100 600", "type Which",  "type  one?", "key Ctrl+Enter", "command f-tool-note",
        "page 2 click 400 600", "type Please", "type  ask",  "key Ctrl+Enter"};
    const std::string plain = Outcome(work, {});
    // The exchange makes only the first call after each setting wait, so a save is held up once by
    // 600 milliseconds. The flag is atomic, as the probe may be called from another thread.
    std::atomic<bool> isSlow = false;
    SetWorkProbe([&] {
        if (isSlow.exchange(false)) std::this_thread::sleep_for(std::chrono::milliseconds(600));
    });
    EXPECT_TRUE(Outcome(work, {[&] { isSlow = true; }, "key Ctrl+S"}) == plain);
    // The probe refers to the local flag and must be gone before that is.
    SetWorkProbe({});
    for (const char* told : {"Ann", "Which", "one?"}) EXPECT_NE(plain.find(told), plain.npos) << told;
}

TEST_F(HeldWorkTest, ABarTurnsToNoOtherPageInAFileThatWasOpenedAnew) {
    const auto pages = [this](bool opensAnew) {
        std::vector<int32_t> current;
        Open(Paper());
        // Takes 17 places, from 200 to 1160. At each the bar comes, the page is noted and the bar
        // goes, so a wrong turn at one place would also show in those after it.
        for (int scroll = 200; scroll < 1200; scroll += 60) {
            ScrollToY(scroll);
            if (opensAnew) ReopenActive(ActivePath());
            ReserveBand("bar", Side::Bottom, 150);
            current.push_back(CurrentPage());
            ReserveBand("bar", Side::Bottom, 0);
        }
        return current;
    };
    EXPECT_EQ(pages(true), pages(false));
}

// The Format panel goes and comes again with what is selected, just after a press further down.
TEST_F(HeldWorkTest, PagesStandStillBesideAPanel) {
    Open(Paper());
    // With two tabs, Ctrl+Tab twice leads back to the same one.
    Open(Paper(), "other.pdf");
    Run({"size 1100 800"});
    // The right edge of the document area is part of the place, since a panel that went and did
    // not come back would change it.
    const auto place = [] { return std::vector{ScrollY(), View().ScrollX(), CurrentPage(), DocumentArea().right}; };
    const auto expectStill = [&](const char* what, const Steps& steps) {
        Run({"command f-tool-rectangle", "page 1 drag 450 60 590 700"});
        // Scrolled only after the drag, so that a view which returns to the place of the last
        // press is found out.
        ScrollToY(30);
        ScrollToX(40);
        const auto before = place();
        Run(steps);
        EXPECT_EQ(place(), before) << what;
        Run({"key Esc", "key Esc"});
    };
    const RECT wide = DocumentArea();
    expectStill("a save", {"key Ctrl+S"});
    expectStill("another tab", {"key Ctrl+Tab", "key Ctrl+Tab"});
    expectStill("a file that is opened anew", {"key Ctrl+S", [] { ReopenActive(ActivePath()); }});
    // Once nothing is selected, the area must be as wide as before the first rectangle.
    EXPECT_EQ(DocumentArea().right, wide.right);
}

// They stay where they were laid out when the panel has gone.
TEST_F(HeldWorkTest, PagesThatWereLaidOutBesideAPanelStandStillWithRulers) {
    Open(Paper(), "other.pdf");
    Open(Paper());
    Run({"size 1100 800", "command f-view-rulers", "command zoom-to 40"});
    const auto left = [&](const Steps& between) {
        // Half a turn keeps the page's width and height, so its left edge can be compared from one
        // call to the next.
        Run({"command f-tool-rectangle", [] { RotateView(180); }});
        Run(between);
        Run({"command f-tool-rectangle"});
        return PageRectInClient(1).value_or(RECT()).left;
    };
    const LONG expected = left({});
    EXPECT_EQ(left({[] { ReopenActive(ActivePath()); }}), expected);
    EXPECT_EQ(left({"key Ctrl+Tab", "key Ctrl+Tab"}), expected);
}

// However quickly the command follows.
TEST_F(HeldWorkTest, ABandOfACommandDoesNotLeadBackToTheLastPress) {
    Open(Paper());
    for (const int scroll : {90, 900}) {
        Run({"command zoom-to 100", "key Home", "page 1 click 300 730"});
        // The view leaves the place of the click before the rulers take their room. Both a short
        // and a long way are tried, and neither may be undone.
        ScrollToY(scroll);
        Run({"command f-view-rulers"});
        EXPECT_EQ(ScrollY(), scroll);
    }
}

TEST_F(HeldWorkTest, AShapeStaysInTheHandThatMovesIt) {
    Open(ThreePages());
    Run({"command f-tool-rectangle", "page 1 drag 100 600 200 500", "key Esc", "key Ctrl+S"});
    const POINT from = Reader::Point(1, 100, 550), onTheWay = Reader::Point(1, 150, 550),
                to = Reader::Point(1, 300, 550);
    // The mouse is moved by hand here, because the button has to stay down while the save runs in
    // the middle of the drag.
    ui_test::PressMouse(MainWindow(), from.x, from.y);
    ui_test::MoveMouse(MainWindow(), onTheWay.x, onTheWay.y);
    Run({"key Ctrl+S"});
    EXPECT_FALSE(IsDocumentDirty());
    ui_test::MoveMouse(MainWindow(), to.x, to.y);
    ui_test::ReleaseMouse(MainWindow(), to.x, to.y);
    EXPECT_TRUE(IsDocumentDirty());
    Run({"key Ctrl+S"});
    const std::string saved = Judge({"mutool", "show", Path("document.pdf"), "grep"});
    // The left edge started at 100 and the mouse went from 100 to 300, so it should end near 300.
    // Had the save dropped the shape, it would have stayed near 150. The 6 skips "/Rect[" to reach
    // the first number.
    EXPECT_NEAR(std::stod(saved.substr(saved.find("/Rect[") + 6)), 299, 3);
}

// The pen of one paper is that of the next; a tool for one use waits where it was chosen.
TEST_F(HeldWorkTest, APenGoesAlongIntoOtherTabs) {
    Open(ThreePages());
    Open(ThreePages(), "other.pdf");
    // The pen is chosen in other.pdf and used in the first document, which has to become dirty by
    // it.
    Run({"command f-tool-pencil", "key Ctrl+Tab", "page 1 drag 100 500 300 500"});
    EXPECT_TRUE(IsDocumentDirty());
    // The rectangle is chosen in the first document, so the drag in other.pdf draws nothing. Back
    // in the first, the tool still waits and draws.
    Run({"key Ctrl+S", "command f-tool-rectangle", "key Ctrl+Tab", "page 1 drag 100 500 300 400"});
    EXPECT_FALSE(IsDocumentDirty());
    Run({"key Ctrl+Tab", "page 1 drag 100 500 300 400"});
    EXPECT_TRUE(IsDocumentDirty());
}

// A file that another program has written is opened anew, and is not the same document.
TEST_F(HeldWorkTest, CornersAndThePlaceInAFormOutliveANewerFile) {
    Open(Paper());
    Run({"page 1 click 100 511", "command f-tool-polygon", "page 2 click 100 300", "page 2 click 200 400"});
    const uint64_t document = DocumentSerial();
    // The extra line end makes the file differ without changing what it shows. The two corners set
    // so far must join the two that follow.
    Write("document.pdf", Paper() + "\n");
    ASSERT_TRUE(ui_test::PumpUntil([&] { return DocumentSerial() != document; }));
    Run({"page 2 click 300 300", "page 2 click 200 200 double", "key Ctrl+S"});
    EXPECT_NE(Judge({"mutool", "show", Path("document.pdf"), "grep"}).find("/Polygon"), std::string::npos);
}

// As when LaTeX writes the open file anew.
TEST_F(HeldWorkTest, ANewerFileIsSearchedAgainAndShownWhereOneWas) {
    Open(Paper());
    const auto write = [&](std::string_view word, std::string_view other) {
        std::string newer = Paper();
        // Each replacement is as long as what it replaces, so the byte offsets in the file stay
        // right. It starts from a fresh Paper, so changes do not add up.
        newer.replace(newer.find(word), word.size(), other);
        const uint64_t document = DocumentSerial();
        Write("document.pdf", newer);
        ASSERT_TRUE(ui_test::PumpUntil([&] { return DocumentSerial() != document; }));
    };
    const auto top = [] {
        const FindState& find = App().find;
        // The height of the first match in hundreds of points: 7 for text at 700, 5 at 500, and 0
        // if nothing was found.
        return find.matches.empty() ? 0 : std::lround(find.matches[0].lines[0].Box().y0 / 100);
    };
    SetSearchText(u"three");
    FindNext(true);
    Reader::WaitForSearch();
    SelectAll();
    ASSERT_EQ(ExtractSelection(), u"three");
    EXPECT_EQ(top(), 7);
    write("700 Td (three)", "500 Td (three)");
    // The match must come from the new file, where the word lies lower, and the selection must
    // still give the same word.
    EXPECT_EQ(top(), 5);
    EXPECT_EQ(ExtractSelection(), u"three");
    write("(three)", "(seven)");
    EXPECT_EQ(top(), 0) << "the word is gone";
    EXPECT_FALSE(HasTextSelection());

    Run({"command f-view-split-v", "key End"});
    ASSERT_EQ(CurrentPage(), 3);
    // Page 3 was shown and the new file has only two pages, so the view has to fall back.
    Write("document.pdf", PagesPdf(std::vector<TestPage>(2)));
    ASSERT_TRUE(ui_test::PumpUntil([&] { return PageCount() == 2; }));
    EXPECT_EQ(CurrentPage(), 2) << "the last one";
}

// Or else other words would be marked, or copied.
TEST_F(HeldWorkTest, WhatIsSelectedOrHalfDrawnGoesWithItsPage) {
    const std::string original = Open(Paper());
    // Page 2 holds the selection and the corners. It is once moved, by deleting page 1, and once
    // deleted itself, and both have to clear them.
    for (const char* gone : {"1", "2"}) {
        Open(Read("document.pdf"), std::string(gone) + ".pdf");
        const Steps deletePage = {"command f-pages-delete", std::string("set Pages (e.g. 1-3,7) = ") + gone,
                                  "press Delete", "press Yes"};
        Run({"page 2 click 300 300"});
        SelectAll();
        ASSERT_TRUE(HasTextSelection());
        Run(deletePage);
        EXPECT_FALSE(HasTextSelection()) << gone;
        // Undo brings back the deleted page, so the second deletion starts from three pages again
        // and ends with two.
        Run({"key Ctrl+Z", "command f-tool-poly-line", "page 2 click 100 100", "page 2 click 200 100"});
        Run(deletePage);
        EXPECT_FALSE(tools::IsDrawing()) << gone;
        EXPECT_EQ(PageCount(), 2) << gone;
    }
    Open(Read("document.pdf"), "turned.pdf");
    Run({"command f-tool-poly-line", "page 2 click 100 100", "page 2 click 200 100", "command f-pages-rotate",
         "set Pages (e.g. 1-3,7) = 2", "press Rotate"});
    EXPECT_FALSE(tools::IsDrawing()) << "its corners would lie elsewhere on the page";
}

TEST_F(HeldWorkTest, WhatIsTypedGoesOnWhereItsPageIsNow) {
    Open(Paper());
    // The text is begun on page 3, which becomes page 2 when page 1 is deleted in the middle of
    // typing. Both parts must end up in one annotation there.
    Run({"command f-tool-typewriter", "page 3 click 100 100", "type Hello", "command f-pages-delete",
         "set Pages (e.g. 1-3,7) = 1", "press Delete", "press Yes", "type There", "key Ctrl+Enter"});
    tavro::TAnnotationInfo info;
    const std::vector<int32_t> made = tavro::pdfGetPageAnnots(ActiveDocument(), 2);
    ASSERT_TRUE(!made.empty() && tavro::pdfGetAnnotInfo(ActiveDocument(), made.back(), &info));
    EXPECT_EQ(info.contents, u"HelloThere");
}

// Each save is written from the file that the document was once opened from, and must not differ for that.
TEST_F(HeldWorkTest, ADocumentThatLivesOnIsSavedLikeOneThatIsOpenedAnew) {
    const std::vector<Steps> edits = {
        {"page 1 click 100 511", "type Ann", "key Enter", "command f-tool-rectangle", "page 2 drag 100 500 200 450"},
        {"command f-pages-delete", "press Delete", "press Yes"},
        {"command f-tool-rectangle", "page 1 drag 100 400 200 350", "command f-pages-rotate", "press Rotate"}};
    const auto outcome = [&](bool opensAnew) {
        Restart();
        const std::string path = Open(Paper());
        const uint64_t document = DocumentSerial();
        // A save follows each round of edits, so the later ones start from a document that has
        // already been saved while open.
        for (const Steps& edit : edits) {
            Run(edit);
            Run({"key Ctrl+S"});
            EXPECT_FALSE(IsDocumentDirty() || CanUndo());
            EXPECT_TRUE(!opensAnew || ReopenActive(ActivePath()));
        }
        // Shows that the two runs really differ: the serial stays the same only if the document
        // was never reopened.
        EXPECT_EQ(DocumentSerial() == document, !opensAnew);
        EXPECT_TRUE(IsSoundPdf(path));
        return std::pair(Judge({"pdftoppm", "-r", "50", path}) + TextOfPdf(path), Read("document.pdf").size());
    };
    const auto [livesOn, size] = outcome(false);
    const auto [openedAnew, otherSize] = outcome(true);
    EXPECT_TRUE(livesOn == openedAnew);
    // The files need not be equal byte for byte, but repeated saves of one open document may not
    // make its file grow by more than 200 bytes over the other.
    EXPECT_NEAR(static_cast<double>(size), static_cast<double>(otherSize), 200);
}

}  // namespace
}  // namespace rireriredor
