/*
 * Plays scripted gestures with the annotation tools on small PDFs and checks the shapes that are
 * then read back from the page. A script is a list of steps given to Run, either strings or
 * callbacks, and a callback is evaluated only when its turn comes, so it sees the zoom and scroll
 * position that the earlier steps left. Places after "page N" are in user space with y going up,
 * while a plain "drag" takes window pixels. The tests work on the one controller, its tool styles
 * and the active document, so loops undo what they made and tests put back changed settings at
 * their end.
 */
#include <set>

#include "annotating.h"
#include "app/annotwriters/writers/annot_style.h"
#include "app/chrome/control_input.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/settings/settings.h"
#include "app/tools/format/format_commands.h"
#include "app/tools/format/panel_state.h"
#include "app/tools/gestures/text_shapes.h"
#include "platform/ui/window.h"

namespace rireriredor::tools {
namespace {

using namespace tavro;
using Steps = std::vector<driver::Step>;

// One row of the table below: a tool, the gesture that follows its command, and what must then be
// on page 1. The expected type is that of the single shape read back, also where that shape is
// made of two annotations.
struct ToolCase {
    const char* command;
    Steps gesture;
    TAnnotType type;
    // A point that the rectangle must contain once it is grown by 2 points, not the expected
    // rectangle itself.
    PdfPt within;  // its rectangle, in user space
    // Counts the handles of the one shape. Replaced text and the cross have two, and both must
    // still be read as a single shape.
    size_t annotations = 1;
};

// Takes the path of an existing file, since the row for attachments has to hand one to the file
// dialog.
std::vector<ToolCase> ToolCases(const std::string& file) {
    // The drag covers 150 to 250 by 100 to 180, so it contains the point (200, 150) that the click
    // hits, and one expected point serves both. The stroke on text runs just above the baseline
    // 260, from x = 50 to 130, with its middle at 90.
    const Steps click{"page 1 click 200 150"}, drag{"page 1 drag 150 100 250 180"},
        onText{"page 1 drag 50 265 130 267"};
    // The double click on the third corner ends the outline.
    const Steps corners{"page 1 click 150 100", "page 1 click 250 100", "page 1 click 200 180 double"};
    // Takes the steps by value, so that the shared gestures stay as they are for the other rows.
    // Ctrl+Enter finishes the text.
    const auto typing = [](Steps steps) {
        steps.insert(steps.end(), {"type Hello", "key Ctrl+Enter"});
        return steps;
    };
    // A callout is checked at (150, 100) instead, where its drag begins: its rectangle has to
    // reach from there to the text.
    const PdfPt middle{200, 150}, text{90, 264};
    return {{"f-tool-typewriter", typing(click), kTypeFreeText, middle},
            {"f-tool-textbox", typing(drag), kTypeFreeText, middle},
            {"f-tool-callout", typing(drag), kTypeFreeText, {150, 100}},
            {"f-tool-add-text", typing(click), kTypeFreeText, middle},
            {"f-tool-highlight", onText, kTypeHighlight, text},
            {"f-tool-underline", onText, kTypeUnderline, text},
            {"f-tool-strikeout", onText, kTypeStrikeOut, text},
            {"f-tool-squiggly", onText, kTypeSquiggly, text},
            {"f-tool-area-highlight", drag, kTypeHighlight, middle},
            {"f-tool-replace-text", typing(onText), kTypeStrikeOut, text, 2},
            {"f-tool-insert-text", typing(click), kTypeCaret, middle},
            {"f-tool-note", {click[0], "key Ctrl+Enter"}, kTypeText, middle},
            {"f-tool-file-attach", {click[0], "file " + file}, kTypeFileAttachment, middle},
            {"f-tool-rectangle", drag, kTypeSquare, middle},
            {"f-tool-oval", drag, kTypeCircle, middle},
            {"f-tool-polygon", corners, kTypePolygon, middle},
            {"f-tool-cloud", corners, kTypePolygon, middle},
            {"f-tool-cloud", drag, kTypePolygon, middle},
            {"f-tool-arrow", drag, kTypeLine, middle},
            {"f-tool-line", drag, kTypeLine, middle},
            {"f-tool-poly-line", corners, kTypePolyLine, middle},
            {"f-tool-arc", drag, kTypePolyLine, middle},
            {"f-tool-pencil", drag, kTypeInk, middle},
            {"f-tool-distance", drag, kTypeLine, middle},
            {"f-tool-perimeter", corners, kTypePolyLine, middle},
            {"f-tool-area-polygon", corners, kTypePolygon, middle},
            {"f-tool-area-circle", drag, kTypeCircle, middle},
            {"f-fs-text", typing(click), kTypeFreeText, middle},
            {"f-fs-check", click, kTypeInk, middle},
            {"f-fs-cross", click, kTypeInk, middle, 2},
            {"f-fs-dot", click, kTypeCircle, middle},
            {"f-fs-line", drag, kTypeLine, middle},
            {"f-fs-rect", drag, kTypeSquare, middle},
            {"f-fs-roundrect", drag, kTypeInk, middle},
            {"f-fs-sign-draw", drag, kTypeInk, middle},
            {"f-fs-sign-type", typing(click), kTypeFreeText, middle}};
}

// The parameter is a pair: entries added to the first page, and degrees by which the view is
// turned after opening.
class EveryTool : public Annotating, public testing::WithParamInterface<std::pair<const char*, int>> {};
// A plain page, a page that is itself turned and cropped, and a plain page in a turned view.
// Gestures and expected points are in user space, so the same table must hold for all three. The
// crop box still contains every place the gestures use.
INSTANTIATE_TEST_SUITE_P(Pages, EveryTool,
                         testing::Values(std::pair("", 0), std::pair("/Rotate 90/CropBox[20 30 390 290]", 0),
                                         std::pair("", 90)));

// All tools work on one document in turn. Each round has to leave the page empty and nothing to
// undo, or the next OnlyShape would find more than one shape.
TEST_P(EveryTool, MakesItsAnnotationWhereItIsUsedInOneUndoStep) {
    Open(PagesToAnnotate(GetParam().first));
    RotateView(GetParam().second);
    Write("attached.txt", "data");
    for (const ToolCase& tool : ToolCases(Path("attached.txt"))) {
        SCOPED_TRACE(tool.command);
        Steps steps = tool.gesture;
        steps.insert(steps.begin(), std::string("command ") + tool.command);
        ASSERT_TRUE(Run(steps));
        // Kept as handles, so that the comparison after undo and redo also demands the same
        // annotations in the same order, not just equal looks.
        const std::vector<int32_t> made = pdfGetPageAnnots(ActiveDocument(), 1);
        const TAnnotationInfo info = InfoOf(OnlyShape());
        EXPECT_EQ(OnlyShape().handles.size(), tool.annotations);
        EXPECT_EQ(info.type, tool.type);
        // The comparison with an empty rectangle is there only for its message, which prints the
        // numbers of the real one.
        EXPECT_TRUE(Grown(info.rect, 2).Contains(tool.within)) << IsAbout(info.rect, {}).message();
        Undo();
        Redo();
        EXPECT_EQ(pdfGetPageAnnots(ActiveDocument(), 1), made);
        while (!Shapes().empty()) ASSERT_TRUE(Undo());
        // Once the page is empty, no further step may remain, such as one for choosing the tool or
        // opening the editor.
        EXPECT_FALSE(CanUndo());
    }
}

// The tool has to stay active so that the user can try again. The cases are a click where a drag
// is needed, strokes over an empty part of the page, work given up with Esc, text that is empty or
// only a space and a line break, and a cancelled file dialog.
TEST_F(Annotating, AGestureThatMakesNothingKeepsTheToolAndTheDocumentClean) {
    Open(PagesToAnnotate());
    const std::pair<const char*, Steps> cases[] = {
        {"f-tool-rectangle", {"page 1 click 200 150"}},
        {"f-tool-eraser", {"page 1 drag 100 100 200 150"}},
        {"f-tool-highlight", {"page 1 drag 100 100 200 150"}},
        {"f-tool-polygon", {"page 1 click 100 100", "page 1 click 200 100", "page 1 click 200 150", "key Esc"}},
        {"f-tool-typewriter", {"page 1 click 200 150", "type given up", "key Esc"}},
        {"f-tool-add-text", {"page 1 click 200 150", "key Ctrl+Enter"}},
        {"f-tool-typewriter", {"page 1 click 200 150", "key Space", "key Enter", "key Ctrl+Enter"}},
        {"f-tool-file-attach", {"page 1 click 200 150", "press Cancel"}}};
    // The cases share one document, so a change left behind by one of them would also show as
    // dirty in those after it.
    for (const auto& [command, steps] : cases) {
        Run({std::string("command ") + command});
        Run(steps);
        EXPECT_TRUE(IsToolActive()) << command;
        EXPECT_FALSE(IsDocumentDirty()) << command;
    }
}

// Esc drops what was typed but leaves it as a step for redo, although there is nothing to undo.
TEST_F(Annotating, RedoHasTheWordsThatEscapeGaveUp) {
    Open(PagesToAnnotate());
    Run({"command f-tool-typewriter", "page 1 click 100 150", "type one", "key Esc"});
    EXPECT_TRUE(Shapes(1).empty() && !CanUndo());
    Run({"key Ctrl+Y"});
    EXPECT_EQ(OnlyShape().text, u"one");
    // The same for a text that exists already: Esc leaves "one" in place, and redo brings the
    // replacement "two".
    Run({"key Esc", "page 1 click 105 145 double", "key Ctrl+A", "type two", "key Esc"});
    EXPECT_EQ(OnlyShape().text, u"one");
    Run({"key Ctrl+Y"});
    EXPECT_EQ(OnlyShape().text, u"two");
    // An editor that is opened and left without a change must not add an empty step to redo.
    Run({"page 1 click 105 145 double", "key Esc"});
    EXPECT_FALSE(CanRedo());
}

// A Courier letter of 20 points is 12 wide, so the edges between letters lie at 40 + 12n. The
// stroke from x = 113 begins at the edge 112, after six letters, and the one ending at 98 goes to
// the nearest edge, 100, after five.
TEST_F(Annotating, AStrokeMarksTheTextBetweenItsEndsAlsoOnTheNextPage) {
    Open(PagesToAnnotate());
    // Gives the number of pieces and the rectangle around them all. A page without a shape makes
    // at() throw, which fails the test instead of reading past the end.
    const auto marked = [](int32_t page) {
        const std::vector<PdfRect> pieces = Shapes(page).at(0).rects;
        PdfRect all = pieces.at(0);
        for (const PdfRect& piece : pieces) all = all.United(piece);
        return std::pair(pieces.size(), all);
    };
    Run({"command f-tool-highlight", "page 1 drag 113 265 98 235"});
    // Two pieces, 112 to 160 on the upper line and 40 to 100 on the lower, together span the whole
    // width from 40 to 160. The second piece is therefore checked by itself as well.
    const auto [lines, covered] = marked(1);
    EXPECT_EQ(lines, 2u);
    EXPECT_TRUE(IsAbout(covered, {40, 225, 160, 275}, 4)) << "the end of one line and the beginning of the next";
    EXPECT_TRUE(IsAbout(Shapes().at(0).rects.at(1), {40, 225, 100, 245}, 4));
    Undo();
    ASSERT_TRUE(Shapes().empty());

    // The button goes down on the last line of page 1 and comes up on the first line of page 2, so
    // both must be in the window at once. The points are worked out inside the callbacks because
    // the size and zoom change in the steps before them.
    Run({"size 800 900", "command fit-page", "command f-tool-strikeout", [&] { Press(113, 235); },
         [&] {
             // The helpers MoveTo and Release convert points of page 1 only, so the end on page 2
             // is converted here.
             const POINT to = Reader::Point(2, 98, 265);
             ui_test::MoveMouse(Window(), to.x, to.y);
             ui_test::ReleaseMouse(Window(), to.x, to.y, ui_test::Button::Left, ui_test::kNone);
         }});
    ASSERT_EQ(Shapes(1).size(), 1u);
    ASSERT_EQ(Shapes(2).size(), 1u);
    EXPECT_TRUE(IsAbout(marked(1).second, {112, 225, 160, 245}, 4));
    EXPECT_TRUE(IsAbout(marked(2).second, {40, 255, 100, 275}, 4));
    // One undo takes the marks off both pages, since a single stroke made them.
    Undo();
    EXPECT_TRUE(Shapes(1).empty() && Shapes(2).empty());
}

// The click is 3 points from the right and the lower edge, closer than an icon is wide, so the
// icon has to be moved inwards. It is also tried on a turned page, where other sides of the screen
// are the near ones.
TEST_F(Annotating, ANoteAtTheEdgeStaysOnThePage) {
    for (const std::string turns : {"0", "90"}) {
        Open(PagesToAnnotate("/Rotate " + turns), turns + ".pdf");
        Run({"command f-tool-note", "page 1 click 397 3", "key Ctrl+Enter"});
        const PdfRect icon = InfoOf(OnlyShape()).rect;
        // A rectangle equals its intersection with the page only if no part of it sticks out.
        EXPECT_EQ(icon, icon.Intersected({0, 0, 400, 300})) << turns;
    }
}

// The message comes after the file is chosen, and neither an annotation nor a step may be left
// behind by the failed attempt.
TEST_F(Annotating, AFileThatCannotBeAttachedIsReported) {
    Open(PagesToAnnotate());
    Write("empty.txt", "");
    Run({"command f-tool-file-attach", "page 1 click 200 150", "file " + Path("empty.txt"),
         "expect empty.txt is empty, so that there is nothing to attach.", "press OK"});
    EXPECT_FALSE(IsDocumentDirty());
}

TEST_F(Annotating, AToolIsPutAwayAfterUseUnlessItIsToBeKept) {
    Open(PagesToAnnotate());
    Run({"command f-tool-oval", "page 1 drag 20 20 60 60"});
    EXPECT_FALSE(IsToolActive());
    Run({"command f-tool-keep-selected"});
    // The choice to keep the tool has to outlast a restart of the reader, so it is tested only
    // afterwards.
    Restart();
    Open(PagesToAnnotate());
    // One command and two drags: the second oval appears only if the tool is still active after
    // the first.
    Run({"command f-tool-oval", "page 1 drag 20 20 60 60", "page 1 drag 120 20 160 60"});
    EXPECT_EQ(Shapes().size(), 2u);
    // Choosing the active tool again is the way to put down one that is kept.
    Run({"command f-tool-oval"});
    EXPECT_FALSE(IsToolActive());
}

// The click at (250, 100) is on the lower side of the rectangle and must add a corner instead of
// selecting that rectangle. The click on page 2 adds none, so (50, 50), (250, 100) and (350, 50)
// remain.
TEST_F(Annotating, AVertexOnAnotherShapeIsAVertexAndOneOnAnotherPageIsNone) {
    Open(PagesToAnnotate());
    Run({"command f-tool-rectangle", "page 1 drag 200 100 300 200", "command f-tool-poly-line", "page 1 click 50 50",
         "page 1 click 250 100", "page 2 click 50 250", "page 1 click 350 50", "key Enter"});
    EXPECT_EQ(Shapes().at(1).points.size(), 3u);
}

// While an outline is under way, Ctrl+Z takes back its last corner. Here (350, 250) goes and (300,
// 200) takes its place, which is why the third point is expected at x = 300, and the finished
// distance stays.
TEST_F(Annotating, UndoTakesBackWhatIsBeingDrawnAndNotWhatIsThere) {
    Open(PagesToAnnotate());
    SetZoom(1.5f);  // no panel covers the page
    Run({"command f-tool-distance", "page 1 drag 50 50 150 50", "command f-tool-area-polygon", "page 1 click 200 100",
         "page 1 click 300 100", "page 1 click 350 250", "key Ctrl+Z", "page 1 click 300 200", "key Enter"});
    ASSERT_EQ(Shapes().size(), 2u);
    ASSERT_EQ(Shapes()[1].points.size(), 3u);
    EXPECT_NEAR(Shapes()[1].points[2].x, 300, 1);
    // Ctrl+Z with the button still down gives up the oval. The release that follows must not
    // create it after all, nor may the undo have reached the two finished shapes.
    Run({"command f-tool-oval", [this] { Press(50, 100); }, [this] { MoveTo(100, 150); }, "key Ctrl+Z",
         [this] { Release(100, 150); }});
    EXPECT_EQ(Shapes().size(), 2u);
    // With nothing under way, undo goes to the document again and removes the polygon.
    Run({"command f-edit-undo"});
    EXPECT_EQ(Shapes().size(), 1u);
}

// Both pages stand side by side, so the page has to be found by the horizontal position too. The
// box is checked in the coordinates of page 2, which would be off if those of page 1 had been
// used.
TEST_F(Annotating, OfFacingPagesTheRightOneIsDrawnOn) {
    Open(PagesToAnnotate());
    SetPageLayout(LayoutMode::ContinuousFacing);
    SetZoom(0.7f);
    Run({"command f-tool-oval", "page 2 drag 50 50 150 100"});
    EXPECT_TRUE(Shapes(1).empty());
    EXPECT_TRUE(IsAbout(Shapes(2).at(0).Box(), {50, 50, 150, 100}, 2));
}

// The page comes with an ink stroke and a square of its own. The eraser moves along y = 70 and
// crosses that stroke at x = 70 and the new pencil stroke near x = 267.
TEST_F(Annotating, ErasedInkComesBackWhoeverDrewIt) {
    Open(
        PagesToAnnotate("/Annots[<</Subtype/Ink/Rect[20 20 80 80]/InkList[[20 20 80 80]]/C[0 0 1]>>"
                        "<</Subtype/Square/Rect[20 20 80 80]>>]"));
    Run({"command f-tool-pencil", "page 1 drag 200 20 280 80", "command f-tool-eraser", "page 1 drag 30 70 280 70"});
    // The eraser also passes over the square, which stays because it is not ink.
    EXPECT_EQ(OnlyShape().type, kTypeSquare);
    // One undo brings back both strokes, as they were erased in a single drag.
    Run({"command f-edit-undo"});
    EXPECT_EQ(Shapes().size(), 3u);
}

// The large grey word is drawn first and slants at 45 degrees behind the other two lines. Its
// letters must neither be picked up by the strokes nor turn the marks into their direction.
TEST_F(Annotating, MarksLieOnTheirLinesInWhateverDirectionAndBeforeWhatever) {
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Contents 4 0 R"
                   "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>>>",
                   PdfStreamText("BT /F 60 Tf .7 .7 -.7 .7 80 30 Tm .8 g (DRAFT) Tj /F 20 Tf 0 g 1 0 0 1 40 100 Tm "
                                 "(before a draft) Tj 0 1 -1 0 350 100 Tm (going up) Tj ET")}));
    // At 12 points a letter, the 14 letters of the first line reach from 40 to 208, and the 8 of
    // the upright one from y = 100 to 196. The lower side is 5 points below the baseline: y = 95
    // for the first, and x = 355 for the other, as the underside of text that runs upwards is on
    // its right.
    const struct {
        const char* drag;
        PdfPt start, end;  // of the lower side
    } cases[] = {{"41 105 207 105", {40, 95}, {208, 95}}, {"345 101 345 195", {355, 100}, {355, 196}}};
    for (const auto& c : cases) {
        Run({"command f-tool-underline", std::string("page 1 drag ") + c.drag});
        // The corners come as upper left, upper right, lower left, lower right as the text is
        // read, so the last two are the lower side.
        const std::vector<PdfPt> corners = OnlyShape().points;
        ASSERT_EQ(corners.size(), 4u);
        // Two points are passed as if they were a rectangle. IsAbout only compares the four
        // numbers, so this also checks from which end to which the side runs.
        EXPECT_TRUE(IsAbout({corners[2].x, corners[2].y, corners[3].x, corners[3].y},
                            {c.start.x, c.start.y, c.end.x, c.end.y}, 3));
        Undo();
    }
}

// The selection runs from the first line of page 1 to the first line of page 2. The right click
// has to be inside it, so that the menu offers to mark what is selected.
TEST_F(Annotating, SelectedTextIsMarkedOnEachOfItsPages) {
    Open(PagesToAnnotate());
    SetZoom(0.8f);
    Run({"command select-text-and-image",
         [&] {
             const POINT end = Reader::Point(2, 100, 265);
             Press(41, 265);
             ui_test::MoveMouse(Window(), end.x, end.y);
             ui_test::ReleaseMouse(Window(), end.x, end.y);
         },
         "page 1 click 60 265 right", "press Squiggly Underline"});
    EXPECT_EQ(OnlyShape().type, kTypeSquiggly);
    // Both lines of page 1 are in the selection, each with its own piece, while the part on page 2
    // becomes a shape of that page.
    EXPECT_EQ(OnlyShape().rects.size(), 2u);
    EXPECT_EQ(Shapes(2).size(), 1u);
}

TEST_F(Annotating, AMarkingToolMarksNoSelectionThatIsOutOfSight) {
    Open(PagesToAnnotate());
    // Selects from page 1 up to the given page while both are in view, then zooms in on page 2, so
    // that whatever was selected on page 1 is no longer visible.
    const auto select = [&](int32_t lastPage) {
        SetZoom(0.8f);
        Run({"command select-text-and-image", [&] {
                 const POINT end = Reader::Point(lastPage, 100, 265);
                 Press(41, 265);
                 ui_test::MoveMouse(Window(), end.x, end.y);
                 ui_test::ReleaseMouse(Window(), end.x, end.y);
             }});
        SetZoom(3);
        GoToPage(2);
    };
    // Nothing of this selection can be seen, so the command must leave it alone and wait for a
    // stroke. The drag on page 2 then makes the only mark.
    select(1);
    Run({"command f-tool-strikeout", "page 2 drag 41 265 100 265"});
    EXPECT_EQ(Shapes(1).size(), 0u);
    EXPECT_EQ(Shapes(2).size(), 1u);
    // This selection reaches into the visible page, so the command marks it at once and no drag
    // follows. Page 2 now has two shapes, as the earlier strikeout is still there.
    select(2);
    Run({"command f-tool-highlight"});
    EXPECT_EQ(Shapes(1).size(), 1u);  // the part that is out of sight, too
    EXPECT_EQ(Shapes(2).size(), 2u);
}

// The last click is one point from the first corner in both directions. That alone does not finish
// the outline, but leaving it in any of these ways must finish and keep it instead of dropping it.
TEST_F(Annotating, AnOutlineThatEndsOnItsFirstCornerIsKept) {
    const std::pair<const char*, Steps> cases[] = {{"f-tool-polygon", {"command f-tool-oval"}},
                                                   {"f-tool-cloud", {"command hand"}},
                                                   {"f-tool-perimeter", {"key Ctrl+S"}},
                                                   {"f-tool-area-polygon", {"key Ctrl+Tab", "key Ctrl+Tab"}}};
    // Opened first so that Ctrl+Tab has another tab to go to; pressing it twice comes back to the
    // drawing.
    Open(PagesToAnnotate(), "other.pdf");
    for (const auto& [tool, leaving] : cases) {
        SCOPED_TRACE(tool);
        Open(PagesToAnnotate());
        // Counted in each round, so that the checks do not depend on the page being empty when it
        // is opened.
        const size_t before = Shapes().size();
        Run({std::string("command ") + tool, "page 1 click 100 50", "page 1 click 200 50", "page 1 click 200 150",
             "page 1 click 101 51"});
        EXPECT_EQ(Shapes().size(), before);  // it may go on
        Run(leaving);
        EXPECT_EQ(Shapes().size(), before + 1);
        EXPECT_FALSE(Controller().gesture.IsUnderWay());
        // A finished outline makes the document dirty, except where saving was what finished it.
        // That the document is clean then shows that the outline went into the saved file.
        EXPECT_EQ(IsDocumentDirty(), leaving[0].line != "key Ctrl+S");
    }
}

// Each way of leaving has to finish the open text first. Letters outside ASCII are used so that
// the way from the keyboard to the shape and into the file is covered too.
TEST_F(Annotating, TypedTextIsNeverLostOnTheWayToSomethingElse) {
    const Steps leaving[] = {{"page 1 click 300 50"},
                             {"command f-tool-typewriter"},
                             {"command f-tool-oval"},
                             {"command hand"},
                             {"command save-as", "file " + Path("saved.pdf")}};
    Open(PagesToAnnotate());
    for (const Steps& steps : leaving) {
        const size_t before = Shapes().size();
        // Starts by putting away whatever tool the round before has left, since choosing an active
        // tool again would drop it.
        Run({"command hand", "command f-tool-typewriter", "page 1 click 100 150",
             "type \u041F\u0440\u0438\u0432\u0435\u0442"});
        Run(steps);
        ASSERT_EQ(Shapes().size(), before + 1) << steps[0].line;
        EXPECT_EQ(Shapes().back().text, u"\u041F\u0440\u0438\u0432\u0435\u0442");
    }
    // The last round saves under a new name while the editor is open, so the file must be sound
    // and have the word in it.
    EXPECT_TRUE(IsSoundPdf(Path("saved.pdf")));
    EXPECT_NE(TextOfPdf(Path("saved.pdf")).find("\u041F\u0440\u0438\u0432\u0435\u0442"), std::string::npos);
}

// Saving with a new password makes the reader load the file again, which replaces the document
// under the open editor. Typing has to go on in the same text, so "two" follows the words written
// before the save.
TEST_F(Annotating, TextIsTypedOnAfterASaveThatOpensTheFileAnewOrFindsNoTextLeft) {
    Open(PagesToAnnotate());
    const uint64_t document = DocumentSerial();
    Run({"command f-tool-typewriter", "page 1 click 100 200", "type one", "key Ctrl+Enter", "key Ctrl+S",
         "command f-protect-password", "set #204 = on", "set #205 = pw", "set #206 = pw", "press Apply on Save",
         "press OK", "page 1 click 105 195 double", "key End", "key Enter", "type and then ", "key Ctrl+S",
         "type two"});
    // Proves that the document really was replaced; otherwise the rest would hold without testing
    // anything.
    EXPECT_NE(DocumentSerial(), document);
    EXPECT_TRUE(Controller().selected);
    Run({"key Ctrl+Enter"});
    EXPECT_EQ(OnlyShape().text, u"one\nand then two");

    // Now the save finds the text emptied. What is typed afterwards must still become a text, with
    // its upper left corner where the old one was.
    const PdfRect place = OnlyShape().Box();
    Run({"page 1 click 105 195 double", "key Ctrl+A", "key Delete", "key Ctrl+S", "type three", "key Ctrl+B",
         "key Ctrl+Enter"});
    EXPECT_EQ(OnlyShape().text, u"three");
    EXPECT_TRUE(std::abs(OnlyShape().Box().x0 - place.x0) < 1 && std::abs(OnlyShape().Box().y1 - place.y1) < 1);
}

TEST_F(Annotating, TheToolOfATextIsChosenAgainForTheNextOne) {
    Open(PagesToAnnotate());
    // Box tops at 200, 150 and 100, each box 30 high, so that no drag begins on an earlier box.
    for (const int top : {200, 150, 100}) {
        const std::string y = std::to_string(top), bottom = std::to_string(top - 30);
        Run({"command f-tool-textbox", "page 1 drag 100 " + y + " 200 " + bottom, "type Exhibit " + y});
    }
    // The second command puts the tool down again, so this drag draws no fourth box.
    Run({"command f-tool-textbox", "command f-tool-textbox", "page 1 drag 250 100 300 70"});  // chosen and dropped
    ASSERT_EQ(Shapes().size(), 3u);
    EXPECT_EQ(Shapes().back().text, u"Exhibit 100");
}

// As a pen does on the line of a form, which is seen below the letters.
TEST_F(Annotating, TypedTextStandsOnTheClick) {
    Open(PagesToAnnotate());
    // Looks for any dark pixel between two heights above the page's lower edge, across the 60
    // points to the right of the click.
    const auto hasInk = [](double low, double high) {
        const ui_test::Pixels pixels = PixelsOf(1, {100, low, 160, high});
        return std::ranges::any_of(pixels.colours, [](COLORREF colour) { return GetRValue(colour) < 128; });
    };
    // Two sizes, because an offset that does not grow with the letters could fit one of them by
    // chance. H has nothing below its baseline, so the strip under y = 100 must stay empty and the
    // one just above it must not.
    for (const int size : {12, 36}) {
        CurrentToolStyle().fontSize = size;
        Run({"command f-tool-typewriter", "page 1 click 100 100", "type HHHH", "key Ctrl+Enter", "key Esc"});
        EXPECT_FALSE(hasInk(90, 100)) << size;
        EXPECT_TRUE(hasInk(100, 103)) << size;
        Undo();
    }
    // The size was set in the tool style itself, and another test here counts on plain text of 12
    // points.
    CurrentToolStyle().fontSize = 12;
}

TEST_F(Annotating, TypedTextReadsAcrossTheScreenFromTheClick) {
    constexpr double kBaseline = 12.6;  // from the top of its box
    Open(PagesToAnnotate("/Rotate 90"));
    SetZoom(1);  // all of it is in view beside the format panel, however it is turned
    // The page has a turn of its own and the view adds 0, 90, 180 and 270 degrees. In each case
    // the text must run from left to right on the screen.
    for (int turns = 0; turns < 4; ++turns, RotateView(90)) {
        Run({"command f-tool-typewriter", "page 1 click 200 150", "type a longer line", "key Ctrl+Enter"});
        // Mapped to the view, so that left and top are meant as seen, however the rectangle lies
        // on the page. At zoom 1 the baseline offset in points can be added to pixels directly.
        const RECT seen = ClientMapping(1)->ToView(InfoOf(OnlyShape()).rect);
        const POINT click = Reader::Point(1, 200, 150);
        EXPECT_NEAR(seen.left, click.x, 4);
        EXPECT_NEAR(seen.top + kBaseline, click.y, 2);
        // A line that ran up or down the screen would be higher than wide.
        EXPECT_GT(seen.right - seen.left, 2 * (seen.bottom - seen.top));
        Undo();
    }
}

TEST_F(Annotating, AtNightTheEditorIsAsDarkAsThePage) {
    Open(PagesToAnnotate());
    // The pixel is in the lower right part of the box, away from the words at its upper left. Both
    // colours are read while the editor is open, so it also has to follow a change back to day.
    Run({"command night-mode", "command f-tool-textbox", "page 1 drag 100 100 300 200", "type words",
         [] { EXPECT_EQ(PixelAt(1, 250, 120), RGB(0, 0, 0)); }, "command day",
         [] { EXPECT_EQ(PixelAt(1, 250, 120), RGB(255, 255, 255)); }, "key Esc"});
}

// Nobody has to choose the right side for Arabic and Hebrew; what was chosen holds for any text.
TEST_F(Annotating, TextStandsAtItsSideWhileItIsTypedAndAfterwards) {
    Open(PagesToAnnotate());
    // Looks for ink in a strip 60 points wide. The strips used below begin at 104, 170 and 236 and
    // so stay 4 points inside the box of 100 to 300, clear of its border.
    const auto dark = [](double left) {
        const std::vector<COLORREF> colours = PixelsOf(1, {left, 140, left + 60, 196}).colours;
        return std::ranges::any_of(colours, [](COLORREF colour) { return GetRValue(colour) < 100; });
    };
    // Names every strip with ink, so text that spreads over two of them gives a longer string and
    // matches no case.
    const auto side = [&] {
        return std::string(dark(104) ? "left " : "") + (dark(170) ? "middle " : "") + (dark(236) ? "right " : "");
    };
    // Without a choice, the first letter that has a direction decides: digits have none, so "12"
    // before Hebrew still goes right, while "Re" before it goes left. The last two rows choose a
    // side that the letters would not have given.
    const struct {
        const char* text;
        std::optional<int32_t> chosen;
        const char* side;
    } cases[] = {{"words", {}, "left "},
                 {"12 שלום", {}, "right "},
                 {"سلام", {}, "right "},
                 {"Re שלום", {}, "left "},
                 {"words", tavro::kFreeTextCenter, "middle "},
                 {"שלום", tavro::kFreeTextLeft, "left "}};
    for (const auto& c : cases) {
        Run({"command f-tool-textbox"});
        if (c.chosen) {
            // Set before the box is drawn, so it applies to the tool and through it to the next
            // text.
            FormatPanelState state;
            state.alignment = *c.chosen;
            OnFormatCommand(FormatChange::Align, 0, state);
        }
        Run({"page 1 drag 100 100 300 200", std::string("type ") + c.text});
        EXPECT_EQ(side(), c.side) << c.text << " in the editor";
        // The click on an empty place takes the selection away before the page is read, as its
        // frame is no part of the text.
        Run({"key Ctrl+Enter", "page 1 click 20 20"});
        EXPECT_EQ(side(), c.side) << c.text << " on the page";
        Undo();
    }
}

// The end where reading begins stays at x = 200: the left side of the box for Latin letters, the
// right side for Hebrew and Arabic. The text then grows away from the click, and must still do so
// when it is edited later.
TEST_F(Annotating, TextBeginsWhereWasClickedWhicheverWayItRuns) {
    Open(PagesToAnnotate());
    for (const std::string text : {"some words", "שלום לכולם", "سلام"}) {
        Run({"command f-tool-typewriter", "page 1 click 200 100", "type " + text, "key Ctrl+Enter"});
        const PdfRect box = OnlyShape().Box();
        EXPECT_NEAR(text.starts_with("some") ? box.x0 : box.x1, 200, 1.5) << text;
        const bool runsRight = text.starts_with("some");
        // Clicks 5 points into the text from its beginning, which lies on the opposite side for
        // text that runs left.
        Run({runsRight ? "page 1 click 205 95 double" : "page 1 click 195 95 double", "key End", "type " + text,
             "key Ctrl+Enter"});
        const PdfRect longer = OnlyShape().Box();
        EXPECT_GT(longer.Width(), box.Width());
        EXPECT_NEAR(text.starts_with("some") ? longer.x0 : longer.x1, 200, 1.5) << text;
        // One undo for the added words and one for the text itself.
        Run({Undo, Undo});
    }
}

// The pages would move under the hand.
TEST_F(Annotating, AnotherTabBringsNoPanelBackForAToolWithout) {
    Open(PagesToAnnotate());
    Open(PagesToAnnotate(), "other.pdf");
    // Switching tabs as steps keeps it in sequence with the commands around it. The second
    // document is the active one at the start.
    const driver::Step first = [] { ActivateTab(0); }, second = [] { ActivateTab(1); };
    // The second tab is left while the pencil shows its panel. On return the eraser is the tool,
    // and the panel must not come back with the tab.
    Run({"command f-tool-pencil", first, "command f-tool-eraser", second});
    EXPECT_EQ(Controller().toolKind, ToolKind::Eraser);
    EXPECT_FALSE(Controller().panelShown);
    // With the pencil chosen, the same change of tabs must keep the panel.
    Run({"command f-tool-pencil", first, second});
    EXPECT_TRUE(Controller().panelShown);
}

TEST_F(Annotating, HandlesHaveTheirColourAtNightToo) {
    Open(PagesToAnnotate());
    Run({"command f-tool-rectangle", "page 1 drag 100 100 200 200"});
    // Read at a corner of the selected rectangle, where a handle lies over the page. The page
    // changes its colours at night, the handle must not.
    const COLORREF byDay = PixelAt(1, 100, 100);
    Run({"command night-mode"});
    EXPECT_EQ(PixelAt(1, 100, 100), byDay);
    Run({"command day"});
}

TEST_F(Annotating, ATextBoxGrowsOnlyForLinesThatWouldBeCutOff) {
    Open(PagesToAnnotate());
    Run({"command f-tool-textbox", "page 1 drag 100 170 200 200", "type short", "key Ctrl+Enter"});
    // Text that fits leaves the box exactly as it was drawn, without shrinking it to the words.
    EXPECT_TRUE(IsAbout(OnlyShape().Box(), {100, 170, 200, 200}));
    Undo();
    Run({"command f-tool-textbox", "page 1 drag 100 170 200 200",
         "type this text needs more lines than its box has room for", "key Ctrl+Enter"});
    // The box gets longer at its lower side only; the top stays at 200, so the first line does not
    // move.
    EXPECT_LT(OnlyShape().Box().y0, 160);
    EXPECT_NEAR(OnlyShape().Box().y1, 200, 1);
}

// Boxes of another program, as wide as their one letter.
TEST_F(Annotating, ABoxGrowsWithItsTextAtEveryAngle) {
    // The box is 14 points square and has to become as wide as "King of time" in the direction of
    // the text, which differs from the page's directions for most of these angles.
    for (const std::string angle : {"0", "45", "90", "180", "270"}) {
        Open(PagesToAnnotate("/Annots[<</Subtype/FreeText/Rect[190 140 204 154]/Rotate " + angle +
                             "/DA(/Helv 12 Tf 0 g)/Contents(K)>>]"),
             angle + ".pdf");
        Run({"page 1 click 197 147 double", "key End", "type ing of time", "key Ctrl+Enter"});
        const Created shape = OnlyShape();
        EXPECT_EQ(shape.text, u"King of time");
        const tavro::TFreeTextStyle style = FreeTextStyleOf(shape.kind, shape.style);
        tavro::TFreeTextLayout layout;
        // Lays the text out once more in the size the shape now has. A single line shows that the
        // box grew enough; a second one would mean that the words were wrapped.
        tavro::pdfLayoutFreeText(ActiveDocument(), shape.text, &style, shape.Box().Width(), shape.Box().Height(),
                                 &layout);
        EXPECT_EQ(layout.lines.size(), 1u) << angle;
    }
}

// One word of it is bold and red. What is typed in goes with the letter before it.
TEST_F(Annotating, WordsKeepTheirLookWhenOthersAreCorrected) {
    const std::string richText =
        "<body><p>Pay <span style='font-weight:bold;color:#FF0000'>1000 EUR</span> until Monday</p></body>";
    Open(
        PagesToAnnotate("/Annots[<</Subtype/FreeText/Rect[50 140 250 170]/DA(/Helv 12 Tf 0 g)"
                        "/Contents(Pay 1000 EUR until Monday)/RC(" +
                        richText + ")>>]"));
    // Adds a letter after the last word, which is plain, so the coloured word before it must keep
    // its look.
    Run({"page 1 click 100 160 double", "key End", "type s", "key Ctrl+Enter"});
    EXPECT_EQ(OnlyShape().text, u"Pay 1000 EUR until Mondays");
    // Black, grey and white have equal parts of red and green, so only the coloured word is
    // counted.
    const auto countRed = [] {
        const std::vector<COLORREF> pixels = PixelsOf(1, {50, 140, 250, 170}).colours;
        return std::ranges::count_if(pixels, [](COLORREF c) { return GetRValue(c) > GetGValue(c) + 60; });
    };
    Run({"key Esc"});
    EXPECT_GT(countRed(), 30);
    const tavro::TFreeTextStyle style = FreeTextStyleOf(OnlyShape().kind, OnlyShape().style);
    // The style of the whole text is not bold, although one word in it is.
    EXPECT_FALSE(style.bold);
    // Typing at the very beginning shifts the coloured word along, and its colour has to move with
    // it.
    Run({"page 1 click 100 160 double", "key Home", "type To ", "key Ctrl+Enter", "key Esc"});
    EXPECT_GT(countRed(), 30);
}

// The drag is 30 wide and 150 high on the page. In a view turned by 90 degrees its width is what
// is seen as height, so the panel must show 30. The click at (115, 125) hits the middle of the
// stroke to select it.
TEST_F(Annotating, TheSizeOfASignatureIsTheHeightThatIsSeenInATurnedView) {
    Open(PagesToAnnotate());
    RotateView(90);
    Run({"command f-fs-sign-draw", "page 1 drag 100 50 130 200", "key Esc", "page 1 click 115 125"});
    tools::FormatPanelState state;
    FillFormatPanelState(state);
    EXPECT_NEAR(state.markSize, 30, 4);
    // Doubling the seen height makes the box 60 wide on the page. The other side grows along, as
    // 150 to 30 is a ratio of 5.
    state.markSize = 60;
    OnFormatCommand(FormatChange::MarkSize, 0, state);
    const PdfRect box = OnlyShape().Box();
    EXPECT_NEAR(box.Width(), 60, 2);
    EXPECT_NEAR(box.Height() / box.Width(), 5, 0.7);
}

TEST_F(Annotating, ATypedSignatureHasItsOwnColourAndSize) {
    Open(PagesToAnnotate());
    Run({"command f-fs-sign-type"});
    tools::FormatPanelState state;
    FillFormatPanelState(state);
    state.lineColour = 0xFF0000;
    state.markSize = 36;
    // Each command carries the whole state but applies only the value it names, so colour and size
    // need one call each. Reading the state again shows what the tool has really taken over.
    OnFormatCommand(FormatChange::StrokeColor, 0, state);
    OnFormatCommand(FormatChange::MarkSize, 0, state);
    FillFormatPanelState(state);
    EXPECT_EQ(state.lineColour, 0xFF0000);
    EXPECT_EQ(state.markSize, 36);
    // Ctrl+A makes the name replace whatever stands in the editor. The plain text afterwards has
    // to be black and of 12 points, so what was set for signatures must not reach the other text
    // tool.
    Run({"page 1 click 100 200", "key Ctrl+A", "type Ann", "key Ctrl+Enter", "key Esc", "command f-tool-typewriter",
         "page 1 click 100 80", "type plain", "key Ctrl+Enter"});
    const std::vector<Created> made = Shapes();
    ASSERT_EQ(made.size(), 2u);
    EXPECT_EQ(made[0].style.textColor, 0xFF0000);
    EXPECT_EQ(made[0].style.fontSize, 36);
    EXPECT_EQ(made[1].style.textColor, 0);
    EXPECT_EQ(made[1].style.fontSize, 12);
}

TEST_F(Annotating, AClickBesideTheLettersOfATextOpensTheNext) {
    // The click at (51, 205) is on the first letter, so "Eva-" goes in front of "Ann". Those at
    // (50, 180) and (200, 180) are beside the letters and begin new texts. The last two are
    // followed by no typing and must leave no shape, which makes three in all.
    const std::vector<std::string> lines = {"command f-tool-typewriter",
                                            "page 1 click 50 200",
                                            "type Ann",
                                            "key Ctrl+B",
                                            "page 1 click 51 205",
                                            "type Eva-",
                                            "page 1 click 50 180",
                                            "type 3.4.",
                                            "page 1 click 200 180",
                                            "type Graz",
                                            "page 1 click 50 100",
                                            "page 1 click 200 100"};
    for (const bool isKept : {false, true}) {
        Open(PagesToAnnotate(), isKept ? "kept.pdf" : "once.pdf");
        Controller().keepToolSelected = isKept;
        Run({lines.begin(), lines.end()});
        const std::vector<Created> made = Shapes();
        ASSERT_EQ(made.size(), 3u) << isKept;
        const std::tuple<std::u16string, double, double> meant[] = {
            {u"Eva-Ann", 50, 200}, {u"3.4.", 50, 180}, {u"Graz", 200, 180}};
        for (size_t i = 0; i < made.size(); ++i) {
            const auto& [text, x, y] = meant[i];
            EXPECT_EQ(made[i].text, text);
            // The click gives the baseline and the top of the box is 12.6 above it, so that much
            // is taken off before comparing.
            EXPECT_TRUE(std::abs(made[i].Box().x0 - x) < 2 && std::abs(made[i].Box().y1 - 12.6 - y) < 2) << i;
        }
        EXPECT_TRUE(made[0].style.bold);
        // With the tool put away after use, the bold of the first text goes over to the next one;
        // with the tool kept, it stays with the first.
        EXPECT_EQ(made[1].style.bold, !isKept) << "the next text looks like the last";
        Run({"command hand"});
    }
    Controller().keepToolSelected = false;
}

// Signs such as minus are also shortcuts for zooming. After a click that begins a text they must
// be written, and the zoom must not change.
TEST_F(Annotating, SignsBeginTheNextTextAndZoomWhereNoneWasWritten) {
    Open(PagesToAnnotate());
    const int32_t zoom = ShownZoomPercent();
    for (const char* sign : {"-", "+", "(", "\u20AC", "\""}) {
        Run({"command f-tool-typewriter", "page 1 click 50 200", "type Ann", "page 1 click 50 100",
             std::string("type ") + sign + "5", "page 1 click 300 20"});
        ASSERT_EQ(Shapes().size(), 2u) << sign;
        // The sign is compared as UTF-8, in which the euro takes three bytes, so the literals need
        // a UTF-8 execution character set.
        EXPECT_EQ(base::EncodeUtf8(Shapes().back().text), std::string(sign) + "5");
        EXPECT_EQ(ShownZoomPercent(), zoom) << sign;
        // Esc leaves the place that the last click began, and the two undos remove "Ann" and the
        // text with the sign.
        Run({"key Esc", "command f-edit-undo", "command f-edit-undo"});
        ASSERT_TRUE(Shapes().empty());
    }
    // With no text begun, the same key zooms out, which shows that the shortcut itself still
    // works.
    Run({"type -"});
    EXPECT_LT(ShownZoomPercent(), zoom);
}

// With no text begun, a digit and Enter go to the page of that number. Arriving on page 2
// therefore proves that no place for a text took the "2".
TEST_F(Annotating, APlaceForTheNextTextIsOnlyThereInItsDocumentAndAfterAClick) {
    const std::vector<driver::Step> begun = {"command f-tool-typewriter", "page 1 click 50 200", "type Ann"};
    Open(PagesToAnnotate(), "first.pdf");
    Run(begun);
    Run({"page 1 click 50 100"});
    Open(PagesToAnnotate(), "of-another-program.pdf");
    Run({"type 2", "key Enter"});
    EXPECT_EQ(CurrentPage(), 2);
    EXPECT_TRUE(Shapes().empty());

    Run({"page 1 click 300 20"});
    Run(begun);
    // The drag begins below the text being typed and finishes it, but begins no other, so one
    // shape is left and the digit goes to the page number again.
    Run({"page 1 drag 51 184 200 100", "type 2", "key Enter"});
    EXPECT_EQ(CurrentPage(), 2) << "a drag is no click";
    EXPECT_EQ(Shapes().size(), 1u);
}

// An empty text that a click has begun is given up by a key that writes nothing, and the digit
// that follows is a page number again.
TEST_F(Annotating, ATextWithoutLettersGoesWithAKeyThatWritesNone) {
    Open(PagesToAnnotate());
    for (const bool isKept : {false, true}) {
        Controller().keepToolSelected = isKept;
        for (const char* between : {"key Down", "key Esc", "key Enter", "key PageUp", "key Ctrl+G"}) {
            // Back to page 1 in each round, as arriving on page 2 would otherwise prove nothing.
            GoToPage(1);
            Run({"command f-tool-typewriter", "page 1 click 50 200", "type one", "page 1 click 50 100"});
            // Makes sure that an empty text was really open; without it, the digit would go to the
            // page number in any case.
            EXPECT_TRUE(IsEditorOpen());
            Run({between, "type 2", "key Enter"});
            EXPECT_EQ(CurrentPage(), 2) << between;
            EXPECT_EQ(Shapes().size(), 1u) << between;
            Undo();
            DeselectAll();
        }
    }
    Controller().keepToolSelected = false;
}

TEST_F(Annotating, ATextWithoutLettersWaitsWhileItsCaretIsOutOfView) {
    for (const char* layout : {"command single-page", "command continuous"}) {
        // Cuts off "command ", which is 8 characters, so that each layout gets a file of its own,
        // such as single-page.pdf.
        Open(PagesToAnnotate(), std::string(layout).substr(8) + ".pdf");
        SetZoom(3);
        // The wheel moves the caret out of view. A digit typed then must not go into a text that
        // nobody sees, and selects page 2 instead.
        Run({layout, "command f-tool-typewriter", "page 1 click 50 200", "wheel 300 300 -3600", "type 2", "key Enter"});
        EXPECT_EQ(CurrentPage(), 2) << layout;
        // The empty text was not given up meanwhile: once its place is in view again, it takes the
        // same digit.
        GoToPage(1);
        Run({"type 2", "key Ctrl+Enter"});
        EXPECT_EQ(OnlyShape().text, u"2") << layout;
    }
}

// Scrolls one notch further in each round and compares what can be seen of the editor with whether
// it takes a letter. The two must change at the same notch.
TEST_F(Annotating, ACaretIsSeenOnlyWhereItTakesLetters) {
    Open(PagesToAnnotate());
    SetZoom(3);
    std::set<bool> known;
    for (int notches = 0; notches < 12; ++notches) {
        GoToPage(1);
        Run({"command f-tool-typewriter", "page 1 click 50 200"});
        for (int i = 0; i < notches; ++i) Run({"wheel 300 300 -120"});
        RECT frame;
        // The window around the one with the keyboard is cut to what is in view, so its client
        // area is empty once the caret has been scrolled away.
        GetClientRect(GetParent(KeyboardHolder()), &frame);
        const bool isSeen = !IsRectEmpty(&frame);
        Run({"type a", "key Ctrl+Enter"});
        EXPECT_EQ(Shapes().size(), isSeen ? 1u : 0u) << notches;
        if (isSeen) Undo();
        DeselectAll();
        known.insert(isSeen);
    }
    // Both outcomes must have occurred; otherwise the rounds would have tested only one side of
    // the rule.
    EXPECT_EQ(known.size(), 2u);
}

TEST_F(Annotating, CtrlBMakesTheTextBoldThatIsTyped) {
    Open(PagesToAnnotate());
    // Ctrl+B comes in the middle of typing, with nothing selected, and still makes the whole text
    // bold, including "one".
    Run({"command f-tool-typewriter", "page 1 click 50 200", "type one", "key Ctrl+B", "type two", "key Ctrl+Enter"});
    EXPECT_EQ(OnlyShape().text, u"onetwo");
    EXPECT_TRUE(OnlyShape().style.bold);
    const PdfPt middle = CentreOf(OnlyShape().Box());
    Run({"page 1 click " + std::to_string(middle.x) + " " + std::to_string(middle.y) + " double", "key Ctrl+B",
         "key Ctrl+Enter"});
    EXPECT_FALSE(OnlyShape().style.bold);
    // Ctrl+B must not also have reached the reader outside the editor, where it would have set a
    // bookmark.
    EXPECT_FALSE(HasReadingBookmark(ActivePath(), 1));
}

TEST_F(Annotating, AMegabyteThatIsPastedIsCutWithAMessage) {
    Open(PagesToAnnotate());
    // 1 << 20 is 1048576 letters, of which 30000 are kept. Two messages follow in this order: that
    // the text is longer than its page, and that the rest was left out.
    CopyText(std::u16string(1 << 20, u'x'));
    Run({"command f-tool-textbox", "page 1 drag 50 100 350 200", "key Ctrl+V", "key Ctrl+Enter",
         "expect longer than its page", "press OK", "expect The rest was left out.", "press OK"});
    EXPECT_EQ(OnlyShape().text.size(), 30000u);
    // However long the text is, its box ends at the lower edge of the page, give or take a point.
    EXPECT_GE(OnlyShape().Box().y0, -1);
}

// Its first click opens the format panel, which pushes the page aside or comes to lie under the pointer.
TEST_F(Annotating, ADoubleClickReachesAShapeThatIsNotSelected) {
    Open(PagesToAnnotate());
    for (const std::string x : {"100", "370"}) {
        Run({"command f-tool-note", "page 1 click " + x + " 100", "type a", "key Ctrl+Enter", "key Esc"});
        // The panel has to be closed beforehand, or the first click would not open it and the case
        // would not arise.
        ASSERT_FALSE(Controller().panelShown);
        const PdfPt middle = CentreOf(Shapes().back().Box());
        Run({"page 1 click " + std::to_string(middle.x) + " " + std::to_string(middle.y) + " double", "key End",
             "type b", "key Ctrl+Enter", "key Esc"});
        EXPECT_EQ(Shapes().back().text, u"ab") << x;
    }
}

TEST_F(Annotating, ADoubleClickEditsTextAndNoTextDeletesIt) {
    Open(PagesToAnnotate(
        "/Annots[<</Subtype/FreeText/Rect[100 150 200 180]/DA(/Helv 12 Tf 0 g)/Contents(one\\rtwo)>>]"));
    // Opening and finishing without a change must not make the document dirty, although the
    // carriage return in the file is read as a line feed.
    Run({"page 1 click 150 165 double", "key Ctrl+Enter"});
    EXPECT_FALSE(IsDocumentDirty());
    Run({"page 1 click 150 165 double", "type !", "key Ctrl+Enter"});
    EXPECT_EQ(OnlyShape().text, u"one\ntwo!");
    // A text that is finished with no letters left is removed, not kept as an empty box.
    Run({"page 1 click 150 165 double", "key Ctrl+A", "key Delete", "key Ctrl+Enter"});
    EXPECT_TRUE(Shapes().empty());
}

TEST_F(Annotating, ATextThatIsLongerThanItsPageIsTold) {
    Open(PagesToAnnotate());
    std::u16string lines;
    for (int i = 0; i < 40; ++i) lines += u"line\n";
    CopyText(lines);
    // Finishing 40 lines brings a message about how many of them are shown, but the shape keeps
    // them all.
    Run({"command f-tool-typewriter", "page 1 click 50 200", "key Ctrl+V", "key Ctrl+Enter",
         "expect shows and prints the first 2", "press OK"});
    EXPECT_EQ(OnlyShape().text, lines);
    // Here the message is expected right after the paste, with no Ctrl+Enter before it.
    Run({"key Ctrl+Z", "key Esc", "key Esc", "page 1 click 50 200", "key Ctrl+V", "expect shows and prints the first 2",
         "press OK"});
}

TEST_F(Annotating, ALineBreakIsOneOfThe30000Letters) {
    Open(PagesToAnnotate());
    // Each line has 5 letters with its break, so 5800 lines give 29000, just under the limit.
    // Counting a break as two would give 34800, and the text would be cut.
    std::u16string lines;
    while (lines.size() < 29'000) lines += u"1234\n";
    CopyText(lines);
    Run({"command f-tool-typewriter", "page 1 click 50 200", "key Ctrl+V", "key Ctrl+Enter",
         "expect longer than its page", "press OK"});
    EXPECT_EQ(OnlyShape().text.size(), lines.size());
    Run({"key Ctrl+Z"});
    // Twice as much is 58000, which is over the limit, so a second message about the rest is
    // expected. Shift+Insert has to paste just as Ctrl+V does.
    CopyText(lines + lines);
    Run({"command f-tool-typewriter", "page 1 click 50 200", "key Shift+Insert", "key Ctrl+Enter",
         "expect longer than its page", "press OK", "expect The rest was left out.", "press OK"});
    EXPECT_EQ(OnlyShape().text.size(), 30000u);
}

TEST_F(Annotating, WhatGoesOnOnTheNextPageIsStruckOutThereToo) {
    Open(PagesToAnnotate());
    Run({"command zoom-to 60"});
    // Converted only after the zoom has changed, as the steps below take window pixels that hold
    // for this zoom alone.
    const POINT start = Reader::Point(1, 100, 235), end = Reader::Point(2, 100, 265);
    Run({"command f-tool-replace-text",
         "drag " + std::to_string(start.x) + " " + std::to_string(start.y) + " " + std::to_string(end.x) + " " +
             std::to_string(end.y),
         "type new", "key Ctrl+Enter"});
    ASSERT_EQ(Shapes(1).size(), 1u);
    // The new words go with the end of the stroke on page 2, and page 1 gets a plain strikeout.
    // One undo must remove both.
    EXPECT_EQ(Shapes(1)[0].kind, ToolKind::Strikeout);
    ASSERT_EQ(Shapes(2).size(), 1u);
    EXPECT_EQ(Shapes(2)[0].text, u"new");
    Run({"key Ctrl+Z"});
    EXPECT_TRUE(Shapes(1).empty() && Shapes(2).empty());
}

TEST_F(Annotating, HeadsOfPagesAreNotStruckOutWithASentence) {
    const std::string page =
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Contents 5 0 R"
        "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>>>";
    // The head is at y = 280 and the lines begin 40 below it at 240, then follow every 14 points.
    // The sixteenth is at 240 - 15 * 14 = 30, so y = 33 is on the last line of a page and y = 243
    // on its first.
    std::string text = "BT /F 12 Tf 40 280 Td (A head) Tj 14 TL 0 -40 Td ";
    for (int i = 0; i < 16; ++i) text += "(line of the text) Tj T* ";
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>", page, page,
                   PdfStreamText(text + "ET")}));
    Run({"command zoom-to 60"});
    const POINT start = Reader::Point(1, 100, 33), end = Reader::Point(2, 100, 243);
    Run({"command f-tool-replace-text",
         "drag " + std::to_string(start.x) + " " + std::to_string(start.y) + " " + std::to_string(end.x) + " " +
             std::to_string(end.y),
         "type new", "key Ctrl+Enter"});
    ASSERT_EQ(Shapes(2).size(), 1u);
    // The head of page 2 lies between the two ends of the stroke but is no part of the sentence. A
    // top below 270 shows that it was left out.
    EXPECT_LT(Shapes(2)[0].Box().y1, 270);
    EXPECT_EQ(Shapes(1).size(), 1u);
}

TEST_F(Annotating, TheNextMeasureBeginsWhereTheLastOneEnds) {
    Open(PagesToAnnotate());
    // The second drag begins exactly on an end of the first measure. With the tool active it must
    // draw a new one and not move that end, so the first still reaches to (250, 200).
    Run({"command f-tool-keep-selected", "command f-tool-distance", "page 1 drag 50 200 250 200",
         "page 1 drag 50 200 50 80"});
    ASSERT_EQ(Shapes().size(), 2u);
    EXPECT_LT(PointDistance(Shapes()[0].points[1], {250, 200}), 2);
    Run({"command f-tool-distance", "page 1 drag 250 200 250 150"});  // with the tool off, its ends can be dragged
    EXPECT_EQ(Shapes().size(), 2u);
}

}  // namespace
}  // namespace rireriredor::tools
