/*
 * Tests the aids for viewing and reading a page, mostly as a user meets them: a small PDF made for
 * the case is opened, commands, keys and mouse messages go to the window, and pixels, the current
 * page or the clipboard are read back. What may be painted late is awaited with PumpUntil. View
 * history, auto scroll, ruler ticks and plain text are called directly and their results compared.
 * Page positions are in points from the lower left corner, mouse and screenshots use window
 * pixels, and Reader::Point leads from the first to the second.
 */
#include "app/chrome/command_names.h"
#include "app/reading_aids/magnifying/page_region.h"
#include "app/reading_aids/measuring/ruler_ticks.h"
#include "app/reading_aids/reading/reading_aids.h"
#include "app/reading_aids/text/plain_text.h"
#include "app/shell/package.h"
#include "opened_pdf.h"
#include "platform/ui/controls.h"
#include "platform/ui/window.h"
#include "reader/reader_test.h"
#include "small_pdf.h"

namespace rireriredor::reading_aids {
namespace {

constexpr COLORREF kBlue = RGB(0, 0, 255);

// Its helpers work in window pixels rather than page points, so they also reach what lies over or
// beside the pages, such as the loupe, guides and rulers.
class Viewing : public ReaderTest {
  protected:
    COLORREF PixelOfWindow(POINT at) const { return ui_test::Screenshot(Window()).At(at.x, at.y); }
    // The messages are handled before it returns, so the caller can read the outcome at once.
    void Drag(POINT from, POINT to) const {
        ui_test::PressMouse(Window(), from.x, from.y);
        ui_test::MoveMouse(Window(), to.x, to.y);
        ui_test::ReleaseMouse(Window(), to.x, to.y);
        ui_test::Pump();
    }
    static POINT Middle() {
        return {(DocumentArea().left + DocumentArea().right) / 2, (DocumentArea().top + DocumentArea().bottom) / 2};
    }
};

TEST_F(Viewing, TheLoupeShowsWhatIsUnderThePointerOnEveryKindOfPage) {
    Open(AwkwardPages());
    Run({"command 117"});
    for (int32_t page = 1; page <= kAwkwardPages; ++page) {
        RotateView(90);
        // One spot is blue and the other white, so a loupe that stands still or shows one colour
        // throughout fails.
        for (const auto& [x, colour] : {std::pair{"304", kBlue}, {"290", RGB(255, 255, 255)}}) {
            PixelAt(page, 300, 304);
            const POINT at = Reader::Point(page, std::stof(x), 304);
            SendMessageW(Window(), WM_MOUSEMOVE, 0, MAKELPARAM(at.x, at.y));  // also where the loupe covers it
            // The loupe's middle, which shows the spot under the pointer, lies 16 + 240 pixels
            // left of the area's right edge and 16 + 180 above its foot. The pixel read is two off
            // that middle each way.
            const POINT beside{DocumentArea().right - 16 - 240 + 2, DocumentArea().bottom - 16 - 180 + 2};
            EXPECT_TRUE(ui_test::PumpUntil([&, wanted = colour] { return PixelOfWindow(beside) == wanted; }, 20000))
                << page << " " << x;
        }
    }
}

TEST_F(Viewing, ASlowSwipeOverTheLoupeMagnifiesAsNotchesDo) {
    // The page is blue from x = 306 to its right edge. The pointer will rest at x = 282, 24 points
    // to the left of that edge.
    Open(PagesPdf({{"0 0 1 rg 306 0 306 792 re f", {}}}));
    Run({"command 117"});
    // Here loupe is the middle of the loupe, not its corner.
    const POINT at = Reader::Point(1, 282, 400), loupe{DocumentArea().right - 256, DocumentArea().bottom - 196};
    SendMessageW(Window(), WM_MOUSEMOVE, 0, MAKELPARAM(at.x, at.y));
    // Counts the pixels from the loupe's middle to the first blue one, 50 rows below the middle.
    // If there is no blue up to the loupe's side, the result is 240.
    const auto edgeFromMiddle = [&] {  // of the blue half, in the loupe
        const auto window = ui_test::Screenshot(Window());
        int x = 0;
        while (x < 240 && window.At(loupe.x + x, loupe.y + 50) != kBlue) ++x;
        return x;
    };
    const auto turn = [&](int delta, int times) {
        for (int i = 0; i < times; ++i) ui_test::Wheel(Window(), loupe.x, loupe.y, delta);
    };
    // The loupe may be repainted some time after the wheel turns, and rounding may shift the edge,
    // so it waits and allows three pixels either way.
    const auto comesTo = [&](int edge) {
        return ui_test::PumpUntil([&] { return std::abs(edgeFromMiddle() - edge) <= 3; }, 20000);
    };
    // This is the distance from pointer to edge on the screen without the loupe. Magnified three
    // times the edge stands at 3 * unit, and two notches bring it to 4 * unit.
    const double unit = 24 * ViewZoom();
    EXPECT_TRUE(comesTo(static_cast<int>(3 * unit))) << edgeFromMiddle();
    turn(WHEEL_DELTA, 2);
    EXPECT_TRUE(comesTo(static_cast<int>(4 * unit))) << edgeFromMiddle();
    // Twenty tenths of a notch make two notches, so the loupe must be back at three times. If each
    // small turn were rounded off by itself, nothing would move.
    turn(-WHEEL_DELTA / 10, 20);
    EXPECT_TRUE(comesTo(static_cast<int>(3 * unit))) << edgeFromMiddle();
}

TEST_F(Viewing, ASlowSwipeInReflowTurnsAsManyPagesAsNotches) {
    Open(PagesPdf(std::vector<TestPage>(9)));
    const auto pageAfter = [this](int parts) {
        GoToPage(1);
        Run({"command f-view-reflow"});
        // The sum is three notches whatever parts is: 3 turns of -120, or 30 of -12. A value of
        // parts that does not divide 120 would lose some of it. Three pages on from page 1 is page
        // 4.
        for (int i = 0; i < 3 * parts; ++i) ui_test::Wheel(Window(), Middle().x, Middle().y, -WHEEL_DELTA / parts);
        Run({"key Esc"});
        return CurrentPage();
    };
    EXPECT_EQ(pageAfter(1), 4);
    EXPECT_EQ(pageAfter(10), 4);
}

TEST_F(Viewing, AMarqueeAndFitVisibleBringTheirBoxIntoView) {
    Open(PagesPdf({{"0 0 1 rg 450 600 100 60 re f", {}}}));
    // The marquee is drawn exactly round the blue box, whose middle is (500, 630), so that point
    // must land in the middle of the view.
    Run({"command 116", "page 1 drag 450 660 550 600"});
    EXPECT_NEAR(Reader::Point(1, 500, 630).x, Middle().x, 12);
    EXPECT_NEAR(Reader::Point(1, 500, 630).y, Middle().y, 12);
    EXPECT_GT(ViewZoom(), 5);

    // The box spans x = 250 to 550 and y = 200 to 600, with wide margins around it. Its sides must
    // come close to the sides of the view and its top to the top; where its foot ends is left
    // open.
    Open(PagesPdf({{"0 0 1 rg 250 200 300 400 re f", {}}}), "margins.pdf");
    Run({"key Esc", "command 127"});
    EXPECT_NEAR(Reader::Point(1, 250, 600).x, DocumentArea().left + 9, 12);
    EXPECT_NEAR(Reader::Point(1, 550, 600).x, DocumentArea().right - 9, 12);
    EXPECT_NEAR(Reader::Point(1, 250, 600).y, DocumentArea().top + 8, 10);
}

TEST_F(Viewing, AGuideComesOutOfARulerStaysWithItsPageAndGoesBack) {
    constexpr COLORREF kGuide = RGB(0, 170, 220);
    Open(ThreePages());
    Run({"key Ctrl+R", "command 121"});
    // Five pixels above the document area lies the ruler, where a guide is picked up and where it
    // is dropped to be rid of it.
    const POINT ruler{Middle().x, DocumentArea().top - 5}, at = Middle();
    Drag(ruler, at);
    EXPECT_EQ(PixelOfWindow(at), kGuide);
    // Scrolling down by 30 lifts the page by 30 pixels, and the guide has to go up with it instead
    // of staying at its place in the window.
    ScrollToY(ScrollY() + 30);
    const POINT moved{at.x, at.y - 30};
    EXPECT_EQ(PixelOfWindow(moved), kGuide);
    Drag(moved, ruler);
    EXPECT_NE(PixelOfWindow(moved), kGuide);
}

// Three blank pages and one with a black square.
std::string PagesBeforeOneWithASquare() {
    // The black shape covers x = 100 to 300 and y = 500 to 600 on page 3, so its upper right
    // corner is at (300, 600).
    return PagesPdf({{"", {}}, {"", {}}, {"0 g 100 500 200 100 re f", {}}, {"", {}}});
}

TEST_F(Viewing, AGuideFollowsItsPageThroughDeletionsTurnsAndUndo) {
    constexpr COLORREF kGuide = RGB(0, 170, 220);
    Open(PagesBeforeOneWithASquare());
    Run({"command single-page", "command fit-page", "key Ctrl+R", "command f-view-guides", [] { GoToPage(3); }});
    const auto beside = [](int32_t page) {  // the guide lies along the square's upper edge
        // The step from x = 300 to 320 is taken once more, which ends near x = 340, on blank paper
        // beyond the square. As it is measured on the screen, it also holds when the view is
        // turned.
        const POINT at = Reader::Point(page, 300, 600), in = Reader::Point(page, 320, 600);
        return POINT{in.x + (in.x - at.x), in.y + (in.y - at.y)};
    };
    const POINT above = beside(3);
    Drag({above.x, DocumentArea().top - 5}, above);
    ASSERT_EQ(PixelOfWindow(beside(3)), kGuide);
    // With page 1 gone, the page with the square is page 2, and the guide must be found there.
    Run({"command f-pages-delete", "set Pages = 1", "press Delete", "press Yes", [] { GoToPage(2); }});
    EXPECT_EQ(PixelOfWindow(beside(2)), kGuide);
    // Now the guide's own page goes. The blank page that moves up to number 2 must not inherit the
    // guide.
    Run({"command f-pages-delete", "set Pages = 2", "press Delete", "press Yes", [] { GoToPage(2); }});
    EXPECT_NE(PixelOfWindow(beside(2)), kGuide);
    // One undo brings back the last deletion, so the square is on page 2 again with its guide,
    // which has to turn with the page.
    Run({"key Ctrl+Z", [] { GoToPage(2); }, "command rotate-view-right"});
    EXPECT_EQ(PixelOfWindow(beside(2)), kGuide);
}

TEST_F(Viewing, PreviousViewFindsItsPageAgainWhenOthersHaveGone) {
    Open(PagesBeforeOneWithASquare());
    // The waits let the view rest long enough on page 4 and then on page 1 for the history to keep
    // them. Deleting page 2 turns page 4 into page 3, where going back must lead.
    Run({"command single-page", [] { GoToPage(4); }, "wait 1000", [] { GoToPage(1); }, "wait 1000",
         "command f-pages-delete", "set Pages = 2", "press Delete", "press Yes", "command f-view-prev-view"});
    EXPECT_EQ(CurrentPage(), 3);
}

TEST_F(Viewing, PagesAreTintedByDayAndInvertedAtNight) {
    Open(ThreePages());
    Run({"command 125"});
    EXPECT_EQ(PixelAt(1, 300, 700), RGB(244, 232, 200));
    Run({"command night-mode"});
    EXPECT_EQ(PixelAt(1, 300, 700), RGB(0, 0, 0));
    // Picking a tint at night also ends the night: the paper takes the tint's own colour, not its
    // inverse.
    Run({"command 124"});
    EXPECT_EQ(PixelAt(1, 300, 700), RGB(205, 236, 210));
    // The choice has to outlast the reader, so the same colour is expected in a new one.
    Restart();
    Open(ThreePages());
    EXPECT_EQ(PixelAt(1, 300, 700), RGB(205, 236, 210));
}

TEST_F(Viewing, DefaultTakesEveryTintOff) {
    Open(ThreePages());
    const auto isLit = [](int32_t command) { return features::FindCommand(command)->checked(); };
    // Night mode is treated as a tint like the others: exactly one of it and the day mode is lit
    // after each command.
    for (const int32_t tint : {cmd::kViewEyeComfort, cmd::kViewSepia, cmd::kNightMode}) {
        RunCommand(tint);
        EXPECT_TRUE(isLit(tint) && !isLit(cmd::kDayMode)) << tint;
        RunCommand(cmd::kDayMode);
        EXPECT_TRUE(!isLit(tint) && isLit(cmd::kDayMode)) << tint;
        EXPECT_EQ(PixelAt(1, 300, 700), RGB(255, 255, 255)) << tint;
    }
}

TEST_F(Viewing, TheTextViewsTurnPagesAndCloseWithEscape) {
    Open(ThreePages());
    // Each key turns one page, from 1 to 3.
    Run({"command 113", "key PageDown", "key Right"});
    EXPECT_EQ(CurrentPage(), 3);
    Run({"command 114"});
    // The low word of EM_GETSEL's result is where the selection starts. It has to be read before
    // Ctrl+A moves that start to 0.
    const auto caret = static_cast<size_t>(LOWORD(SendMessageW(GetFocus(), EM_GETSEL, 0, 0)));
    Run({"key Ctrl+A", "key Ctrl+C"});
    // The text view opens at the current page, so the text from the caret on begins with the
    // heading of page 3.
    EXPECT_EQ(ClipboardText().substr(caret).find(u"---------------- Page 3 -"), 0u);
    EXPECT_NE(ClipboardText().find(u"Page 2 ----------------\r\ntwo"), std::u16string::npos);
    Run({"key Esc"});
    EXPECT_EQ(GetFocus(), Window());
    Run({"command 113", "key Esc", "command 119", "expect Words:  3", "press OK"});
    EXPECT_EQ(GetFocus(), Window());
}

TEST_F(Viewing, EscapeEndsAutoScrollAndThenReadMode) {
    Open(ThreePages());
    Run({"command 112", "command 115"});
    // The scrolling must be seen to run first, or the first Escape would have nothing to end but
    // the read mode.
    EXPECT_TRUE(ui_test::PumpUntil([] { return ScrollY() > 20; }, 20000));
    Run({"key Esc"});
    EXPECT_TRUE(IsFullScreen());
    Run({"key Esc"});
    EXPECT_FALSE(IsFullScreen());
}

TEST_F(Viewing, AutoScrollGoesOnOverTheFootOfAPage) {
    Open(ThreePages());
    SetPageLayout(LayoutMode::SinglePage);
    // At a tenth of its size a page fits into the view, so the steps have to turn the pages
    // without any scrolling.
    SetZoom(0.1f);
    AutoScroll scroll;
    for (int i = 0; i < 9; ++i) scroll.running = true, scroll.OnKey(kKeyUp);  // as fast as it goes
    int steps = 0;
    // A step may stay on its page or go on by one, but not skip a page or go back. The limit of
    // 10000 ends the loop if the scrolling does not stop by itself.
    for (int32_t page = 1; scroll.running && steps < 10000; ++steps) {
        scroll.Step();
        EXPECT_TRUE(CurrentPage() == page || CurrentPage() == page + 1);
        page = CurrentPage();
    }
    EXPECT_EQ(CurrentPage(), 3);
    EXPECT_GT(steps, 40);  // a page that needs no scrolling can still be read
    EXPECT_LT(steps, 10000);
}

TEST_F(Viewing, TheStartPageOpensARecentFile) {
    const std::string path = Open(ThreePages());
    Run({[] { CloseTab(0); }});
    // The click goes to a fixed spot, which has to lie on the recent file's entry. The area is
    // measured when the step runs, after the tab has closed.
    Run({[this] { ui_test::Click(Window(), DocumentArea().left + 400, DocumentArea().top + 120); }});
    EXPECT_EQ(base::EncodeUtf8(ActivePath()), path);
}

TEST_F(Viewing, HistoryKeepsPlacesWhereTheViewRested) {
    ViewHistory history;
    // One Watch stands for one tick of the view resting on a page.
    const auto stay = [&](int32_t page, int ticks) {
        while (ticks--) history.Watch({.page = page});
    };
    stay(1, 3);
    // Going on to the next page is plain reading, so it leaves nothing to go back to.
    stay(2, 3);
    EXPECT_FALSE(history.CanGoBack());
    // Two ticks on page 30 are too few to count as a rest, while three on page 9 are enough. Back
    // therefore leads from 9 to 2 and skips 30.
    stay(30, 2);
    stay(9, 3);
    EXPECT_EQ(history.Back({.page = 9}).page, 2);
    stay(2, 5);
    EXPECT_FALSE(history.CanGoBack());
    EXPECT_EQ(history.Forward().page, 9);
    // The view has not rested on page 50, so going back from there leads to page 9, the last place
    // kept.
    EXPECT_EQ(history.Back({.page = 50}).page, 9);
    // Leave keeps a place at once, without ticks. This lets two places on the same page stand
    // apart, 0.25 and 0 of the way into page 9.
    history.Leave({.page = 9, .intoPage = 0.25});
    stay(9, 5);
    EXPECT_FALSE(history.CanGoForward());
    EXPECT_EQ(history.Back({.page = 9}).intoPage, 0.25F);
    EXPECT_EQ(history.Forward().intoPage, 0);
}

TEST_F(Viewing, PreviousViewLeadsBackFromALinkOnTheSamePage) {
    // The link on page 3 leads to y = 200 of the same page, so the page number cannot show the
    // jump and intoPage has to.
    Open(PagesPdf({{Line(72, 700, "one"), {}},
                   {Line(72, 700, "two"), {}},
                   {Line(72, 700, "note 1"),
                    "/Annots[<</Type/Annot/Subtype/Link/Rect[72 690 120 712]/Dest[8 0 R/XYZ 72 200 0]>>]"}}));
    // In a window this low, a page as wide as the view is taller than it, which leaves room for
    // the jump.
    Run({"size 900 600", "command fit-width", [] { GoToPage(3); }});
    const DocumentPlace read = CurrentPlace();
    Run({"page 3 click 80 704"});
    ASSERT_NE(CurrentPlace(), read);
    Run({"command f-view-prev-view"});
    EXPECT_EQ(CurrentPlace().page, 3);
    EXPECT_NEAR(CurrentPlace().intoPage, read.intoPage, 0.01);
}

TEST(RulerTicks, KeepTheirLabelsApart) {
    // The ticks cover pixels 0 to 140 with labels at least 50 apart. At zoom 1, 10 millimetres are
    // only about 28 pixels, so the labels stand every 20, about 57 pixels. At zoom 4 an inch is
    // 288 pixels and a quarter of it 72, which is enough.
    const struct {
        RulerUnit unit;
        double zoom;
        std::string ticks;  // from 100 pixels before the page's edge
    } rows[] = {{RulerUnit::Points, 1, "-100....-50....0..."},
                {RulerUnit::Millimetres, 1, ".|.-20.|.0.|"},
                {RulerUnit::Inches, 4, "-0.25|0|"}};
    for (const auto& row : rows) {
        std::ostringstream ticks;
        for (const RulerTick& tick : RulerTicks(row.unit, row.zoom, 100, 0, 140, 50)) {
            // Adding 0.0 turns a negative zero into a plain one, which would otherwise be written
            // as -0.
            tick.kind == RulerTick::Major ? ticks << tick.value + 0.0
                                          : ticks << (tick.kind == RulerTick::Medium ? '|' : '.');
        }
        EXPECT_EQ(ticks.str(), row.ticks);
    }
}

// The objects are numbered by their place in the list, from 1, and refer to each other by these
// numbers, so their order must stay as it is.
std::string OnePagePdf(const std::string& content) {
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                     "<</Type/Page/Parent 2 0 R/MediaBox[0 0 540 760]/Contents 4 0 R"
                     "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>",
                     PdfStreamText(content)});
}

TEST(PlainText, HasTheParagraphsOfAPageWithWhatDrawingsSay) {
    std::string content = "BT /F 16 Tf 72 700 Td (Lamps) Tj ET BT /F 10 Tf 12 TL 72 660 Td ";
    // The first line ends in a divided word, which has to come out whole as curtains, and the
    // three lines as one paragraph.
    for (const char* line :
         {"The lamps of the old house were lit at six in the evening, the cur-",
          "tains were drawn, and whoever came home late had to knock at the", "door, below more curtains."})
        content += "(" + std::string(line) + ") Tj T* ";
    // A drawing with a word in it, and one beside it that is written upwards
    content +=
        "ET 1 0 0 RG 2 w 200 400 m 300 520 400 280 380 400 c S 200 420 m 260 300 340 520 380 380 c S "
        "BT /F 8 Tf 280 400 Td (Wick) Tj ET BT /F 8 Tf 0 1 -1 0 60 380 Tm (Height of the flame) Tj ET";
    const OpenedPdf opened(OnePagePdf(content));
    EXPECT_EQ(ParagraphsOf(opened.document, 1),
              (std::vector<std::u16string>{u"Lamps",
                                           u"The lamps of the old house were lit at six in the evening, the curtains "
                                           u"were drawn, and whoever came home late had to knock at the door, below "
                                           u"more curtains.",
                                           u"Wick", u"Height of the flame"}));
}

// What a drawing says may stand in several of its boxes. No word of it is lost or said twice, and the columns above it
// stay apart.
TEST(PlainText, HasColumnsAboveADrawingOfBoxes) {
    std::string columns;
    // Both columns start at the same height, so their lines lie side by side and could be mistaken
    // for single lines with a gap.
    for (const char* place : {"72 700", "300 700"}) {
        columns += "BT /F 10 Tf 12 TL " + std::string(place) + " Td ";
        for (int line = 0; line < 8; ++line) columns += "(the lamps of the old house were lit at six) Tj T* ";
        columns += "ET ";
    }
    const struct {
        const char *what, *drawing, *said;
    } rows[] = {
        {"boxes that overlap",
         "100 500 140 -30 re S 170 500 m 170 470 l S 100 470 70 -30 re S 180 464 120 -30 re S 250 464 m 250 434 l S "
         "BT /F 10 Tf 110 480 Td (Wick) Tj 75 -30 Td (Oil) Tj 70 0 Td (Glass) Tj ET",
         "Glass Oil Wick"},
        {"a box with a title and texts beside it",
         "180 495 80 -40 re S 220 495 m 220 455 l S BT /F 10 Tf 190 500 Td (Flame) Tj 0 -30 Td (Wick) Tj 40 0 Td (Oil) "
         "Tj ET "
         "BT /F 10 Tf 80 505 Td (what is it) Tj 0 -35 Td (Glass) Tj ET",
         "Flame Glass Oil Wick is it what"}};
    for (const auto& row : rows) {
        const OpenedPdf opened(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 540 760]/Contents 4 0 R"
                                         "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>",
                                         PdfStreamText(columns + row.drawing)}));
        // The order in which the boxes are read is left open, so the words are sorted. A multiset
        // keeps a word that is said twice, which a set would hide.
        std::multiset<std::string> words;
        for (const std::u16string& paragraph : ParagraphsOf(opened.document, 1)) {
            if (paragraph.starts_with(u"the lamps")) {
                // A tab would mean that lines of the two columns had been joined into one.
                EXPECT_EQ(paragraph.find(u'\t'), paragraph.npos) << row.what;
                continue;
            }
            std::istringstream text(base::EncodeUtf8(paragraph));
            words.insert(std::istream_iterator<std::string>(text), {});
        }
        std::string said;
        for (const std::string& word : words) said += (said.empty() ? "" : " ") + word;
        EXPECT_EQ(said, row.said) << row.what;
    }
}

// The numbers of notes and headings are there once, as on the page.
TEST(PlainText, KeepsTheNumbersOfNotesAndHeadings) {
    // The small raised 7 marks a note, and the 7 at the foot of the page begins it. The number of
    // the note is expected once and without its full stop, and the heading's number is set off by
    // a tab.
    std::string content =
        "BT /F 14 Tf 72 700 Td (A.) Tj 20 0 Td (Lamps of the house) Tj ET BT /F 10 Tf 12 TL 72 660 Td "
        "(The lamps of the old house were lit at six in the evening, and the whole) Tj T* "
        "(street could see who was at home) Tj /F 6 Tf 4 Ts (7) Tj 0 Ts /F 10 Tf (, as the neighbours have told us.) "
        "Tj "
        "T* (Whoever came home late had to knock at the door, below the old curtains.) Tj ET "
        "BT /F 8 Tf 72 90 Td (7. See the letters of that year, which are kept in the library.) Tj ET";
    const OpenedPdf opened(OnePagePdf(content));
    const std::vector<std::u16string> paragraphs = ParagraphsOf(opened.document, 1);
    // This has to stop the test, since front and back may not be called on an empty vector.
    ASSERT_GE(paragraphs.size(), 3U);
    EXPECT_EQ(paragraphs.front(), u"A.\tLamps of the house");
    EXPECT_EQ(paragraphs.back(), u"7 See the letters of that year, which are kept in the library.");
}

TEST(PlainText, KeepsLinesToWriteOn) {
    const std::string content =
        "BT /F 10 Tf 12 TL 72 660 Td (The lamps of the old house were lit at six in the evening, by whom?) Tj "
        "0 -40 Td (Name: _______________________ First name: _____________________) Tj ET";
    const OpenedPdf opened(OnePagePdf(content));
    // Each long run of underscores is cut to ten.
    EXPECT_EQ(ParagraphsOf(opened.document, 1).back(), u"Name: __________ First name: __________");

    // So it does with dots, once some have an answer.
    const OpenedPdf answered(
        OnePagePdf("BT /F 10 Tf 72 660 Td (Name: ..............................) Tj "
                   "200 0 Td (Town: ..............................) Tj 40 1 Td (Riga) Tj ET"));
    EXPECT_EQ(ParagraphsOf(answered.document, 1).back(), u"Name: __________\tTown: Riga__________");
}

TEST(PlainText, ALineThatIsWrittenOnIsNoneToWriteOn) {
    // The first two bars meet at x = 155 and form one line from 104 to 250 under Joan Baker, so it
    // is taken as written on. The third, from 300 to 450 after Town, is bare and becomes ten
    // underscores.
    const std::string content =
        "BT /F 10 Tf 12 TL 72 660 Td (The lamps of the old house were lit at six in the evening, by whom?) Tj "
        "0 -40 Td (Name: Joan Baker) Tj 200 0 Td (Town:) Tj ET 104 618 51 0.6 re f 155 618 95 0.6 re f 300 618 150 0.6 "
        "re f";
    const OpenedPdf opened(OnePagePdf(content));
    EXPECT_EQ(ParagraphsOf(opened.document, 1).back(), u"Name: Joan Baker\tTown:__________");
}

TEST(PlainText, IsCountedAndReflowed) {
    TextCounts counts;
    counts.Add(u"Hello  world\r\nsecond line\r\n\r\n");
    // The words have 5 + 5 + 6 + 4 = 20 letters, and the three spaces, two of them in a row, make
    // 23. Line breaks are not counted, nor is the empty line.
    EXPECT_EQ(std::vector({counts.words, counts.withoutSpaces, counts.withSpaces, counts.lines}),
              (std::vector<int64_t>{4, 20, 23, 2}));

    // Every character is one wide here and a line holds ten. The word of 13 letters is cut after
    // the tenth, and its rest shares a line with the next word. The flag marks the last line of
    // each paragraph.
    const auto lines = BuildReflowLines({u"Title:", u"one long line that ends. ab ", u"abcdefghijklm no"}, 10,
                                        [](const std::u16string& text) { return static_cast<int>(text.size()); });
    EXPECT_EQ(lines, (std::vector<ReflowLine>{{u"Title:", true},
                                              {u"one long"},
                                              {u"line that"},
                                              {u"ends. ab", true},
                                              {u"abcdefghij"},
                                              {u"klm no", true}}));
}

}  // namespace
}  // namespace rireriredor::reading_aids
