/*
 * Checks how comments on a page are hit, moved, resized, turned and deleted with the mouse. The
 * first tests call HitHandle, HitBody and DragShapeTo directly on shapes built in memory, so they
 * work with plain page coordinates. The others drive a reader window: Open loads a small PDF, Run
 * plays its steps in order, and the outcome is read back from the shapes, the annotation data or
 * the pixels on the screen. Steps written as lambdas can leave the mouse button down, so a drag
 * can be looked at or broken off halfway. Later steps build on the selection, tool and zoom that
 * earlier ones left.
 */
#include "annotating.h"
#include "app/tools/selecting/drag_shape.h"
#include "app/tools/selecting/hit_test.h"
#include "platform/ui/gdi.h"

namespace rireriredor::tools {
namespace {

Created InBox(ToolKind kind, const PdfRect& box, double rotation = 0) {
    Created shape = NewShape(kind, 1, {});
    shape.rects = {box};
    shape.style.rotation = rotation;
    return shape;
}

TEST(Handles, OfATextBoxTurnWithIt) {
    // The knob sits 22 above the top edge, so at (50, 62) on this 100 by 40 box. Turning by 90
    // goes counterclockwise about the centre (50, 20), which takes the knob's offset (0, 42) to
    // (-42, 0), hence (8, 20). Likewise (70, -30) turns back to (0, 0), corner 0. The point (-7,
    // -7) is too far out for that corner but still counts as the bottom edge.
    const struct {
        double rotation;
        PdfPt point;
        int handle;
    } cases[] = {{0, {50, 62}, RotateHandle}, {0, {103, 43}, 2},        {0, {-7, -7}, BottomEdge},
                 {0, {-5, 20}, LeftEdge},     {0, {50, 20}, NoHandle},  {90, {8, 20}, RotateHandle},
                 {90, {70, -30}, 0},          {90, {50, 70}, RightEdge}};
    for (const auto& each : cases)
        EXPECT_EQ(HitHandle(InBox(ToolKind::Textbox, {0, 0, 100, 40}, each.rotation), each.point, 1), each.handle);
}

TEST(Handles, LeaveTheMiddleOfASmallMarkToMoveItBy) {
    const Created mark = InBox(ToolKind::Rectangle, {0, 0, 6, 6});
    // The middle is only 3 away from each edge, within reach of a handle on a larger box: (-5, 20)
    // above is 5 away from its edge and still hits it.
    EXPECT_EQ(HitHandle(mark, {3, 3}, 1), NoHandle);
    EXPECT_NE(HitHandle(mark, {0, 0}, 1), NoHandle);
}

TEST(Bodies, ALineBehindAFrameGoesBeforeTheFramesInside) {
    Created line = NewShape(ToolKind::Line, 1, {}), foreign = InBox(ToolKind::Oval, {0, 0, 300, 300});
    line.points = {{20, 20}, {80, 80}};
    foreign.shape = ShapeType::PictureShape;
    // The array runs from back to front. The point (52, 48) is about 2.8 from the diagonal line,
    // which wins although two frames lie over it. At (70, 30) the line is far off, and the
    // rectangle wins over the larger picture shape that comes later in the array.
    const Created shapes[] = {line, InBox(ToolKind::Rectangle, {0, 0, 100, 100}), foreign};
    EXPECT_EQ(HitBody(shapes, {52, 48}, 1), &shapes[0]);
    EXPECT_EQ(HitBody(shapes, {70, 30}, 1), &shapes[1]);
    EXPECT_EQ(HitBody(shapes, {200, 30}, 1), &shapes[2]);
    EXPECT_EQ(HitBody(shapes, {400, 30}, 1), nullptr);
}

TEST(Bodies, ACloudIsTakenByTheLineThatIsSeen) {
    Created cloud = NewShape(ToolKind::Cloud, 1, {});
    cloud.points = {{0, 0}, {100, 0}, {100, 100}, {0, 100}};
    const Created shapes[] = {cloud, InBox(ToolKind::Rectangle, {-50, -50, 150, 150})};
    // With a tolerance of 4, a point 9 above the top edge of the outline still hits, so the bulges
    // of the cloud must count and not just the straight lines between its points. At 12 above, the
    // hit goes to the rectangle around it.
    EXPECT_EQ(HitBody(shapes, {50, 109}, 4), &shapes[0]);
    EXPECT_EQ(HitBody(shapes, {50, 112}, 4), &shapes[1]);
}

TEST(Dragging, KeepsWhatHasToStay) {
    const Created text = InBox(ToolKind::Textbox, {0, 0, 100, 40}),
                  turned = InBox(ToolKind::Textbox, {0, 0, 100, 40}, 30);
    // A width of 7.9 is refused with an empty result, so a caller has to check the result before
    // using it.
    EXPECT_FALSE(DragShapeTo(text, RightEdge, {}, {7.9, 20}, false));
    const Created wider = DragShapeTo(turned, 2, {}, {150, 120}, false).value();
    // Dragging a corner of a turned box also shifts the centre it is turned about. The opposite
    // corner stays put only if the unturned rectangle is worked out again from both corners, which
    // these two distances check.
    EXPECT_LT(PointDistance(TextBoxCorners(wider)[0], TextBoxCorners(turned)[0]), 1e-6);
    EXPECT_LT(PointDistance(TextBoxCorners(wider)[2], {150, 120}), 1e-6);
    // A stamp keeps its proportions. The pointer asks for 10 by 80, the height is the larger
    // demand, and 80 high means 200 wide at 100 to 40. Corner 2 at (100, 40) stays, so the left
    // side lands at -100.
    EXPECT_EQ(DragShapeTo(InBox(ToolKind::Stamp, {0, 0, 100, 40}), 0, {}, {90, -40}, false)->Box(),
              (PdfRect{-100, -40, 100, 40}));
    // With the last argument true, angles snap to multiples of 15 and are brought into the range
    // from 0: -7.4 is nearer to 0, while -7.6 goes to -15, which is stored as 345.
    for (const auto& [angle, snapped] : {std::pair(-7.4, 0.0), {-7.6, 345.0}, {100.0, 105.0}}) {
        const PdfPt to = RotatePoint({50, 120}, {50, 20}, angle);
        EXPECT_EQ(DragShapeTo(text, RotateHandle, {}, to, true)->style.rotation, snapped);
    }
}

using Selecting = Annotating;

TEST_F(Selecting, AShapeIsMovedResizedAndDeletedAndAllOfItUndone) {
    Open(PagesToAnnotate());
    // The second drag begins inside the new rectangle, so it moves it by (100, 20) instead of
    // drawing another one, even though the rectangle tool was chosen.
    Run({"command f-tool-rectangle", "page 1 drag 50 50 150 100", "page 1 drag 100 75 200 95"});
    EXPECT_TRUE(IsAbout(OnlyShape().Box(), {150, 70, 250, 120}));
    Run({"page 1 drag 250 120 300 200"});
    EXPECT_TRUE(IsAbout(OnlyShape().Box(), {150, 70, 300, 200}));
    Run({"page 1 click 200 100 right", "press Delete"});
    EXPECT_TRUE(Shapes().empty());
    // The three undos take back the deletion, the resizing and the move in that order, which
    // leaves the rectangle as it was drawn.
    Run({"key Ctrl+Z", "key Ctrl+Z", "key Ctrl+Z"});
    EXPECT_TRUE(IsAbout(OnlyShape().Box(), {50, 50, 150, 100}));
    EXPECT_EQ(PixelAt(1, 100, 50), kStroke);
}

TEST_F(Selecting, TheBoxOfAnotherToolMayBeginOnAComment) {
    const std::string text = "<</Subtype/FreeText/Rect[50 100 150 130]/DA(/Helv 12 Tf 0 g)/Contents(Chair)>>",
                      note = "<</Subtype/Text/F 4/Rect[200 100 220 120]/Contents(Why?)>>";
    Open(PagesToAnnotate("/Annots[" + text + note + "]"));
    // The two starting points lie inside the text box and the note. Had one of these drags moved a
    // comment, the document would be dirty at the end of the loop.
    for (const std::string start : {"100 115", "210 110"}) {
        Run({"command f-home-snapshot", "page 1 drag " + start + " 300 50", "expect has been copied", "press OK",
             "command f-sign-place", "page 1 drag " + start + " 300 50", "expect Appearance", "press Cancel"});
        const float zoom = ViewZoom();
        Run({"command f-view-marquee", "page 1 drag " + start + " 300 50"});
        EXPECT_GT(ViewZoom(), zoom) << start;
        // The marquee leaves the view enlarged, so the page is fitted again before the next start.
        Run({"command fit-page"});
    }
    EXPECT_FALSE(IsDocumentDirty());
    // What was typed last is not selected then.
    Run({"command f-sign-place", "page 1 click 100 115 double", "key End", "type !", "page 1 drag 100 115 300 50",
         "expect Appearance", "press Cancel", "key Delete"});
    ASSERT_EQ(Shapes().size(), 2u);
    EXPECT_EQ(Shapes()[0].text, u"Chair!");
}

TEST_F(Selecting, WhatIsDroppedLiesOnAPage) {
    Open(PagesToAnnotate());
    SetZoom(1);
    Run({"command f-tool-rectangle", "page 1 drag 100 100 200 150", [this] { Press(150, 125); },
         [this] {
             // The point is worked out inside the step because it depends on where the page lies
             // in the window at that moment. The pointer moves by -230, which would put the box at
             // -130 to -30, so it is stopped at the page's left edge with its width of 100 kept.
             const POINT far = Reader::Point(1, -80, 125);
             ui_test::MoveMouse(Window(), far.x, far.y);
             ui_test::ReleaseMouse(Window(), far.x, far.y);
         }});
    EXPECT_TRUE(IsAbout(OnlyShape().Box(), {0, 100, 100, 150}));
    Run({[this] { Press(50, 125); },
         [this] {
             // The box was taken at its centre, so its centre lands at (300, 200) on page 2.
             // Leaving one page and joining the other has to be a single step for Undo and Redo.
             const POINT below = Reader::Point(2, 300, 200);
             ui_test::MoveMouse(Window(), below.x, below.y);
             ui_test::ReleaseMouse(Window(), below.x, below.y);
         }});
    ASSERT_TRUE(Shapes(1).empty() && Shapes(2).size() == 1);
    EXPECT_TRUE(IsAbout(Shapes(2)[0].Box(), {250, 175, 350, 225}));
    Undo();
    EXPECT_TRUE(Shapes(2).empty() && IsAbout(OnlyShape().Box(), {0, 100, 100, 150}));
    Redo();
    EXPECT_TRUE(Shapes(1).empty() && Shapes(2).size() == 1);
}

TEST_F(Selecting, APanelThatComesLeavesThePagesWhereTheyAre) {
    Open(PagesToAnnotate());
    for (const Fit fit : {Fit::Width, Fit::Page}) {
        ZoomToFit(fit);
        const RECT page = *PageRectInClient(1);
        const LONG right = DocumentArea().right;
        const POINT rest = Reader::Point(1, 380, 150);  // of the hand, below the panel
        ui_test::MoveMouse(Window(), rest.x, rest.y);
        // The condition is never true, so messages are handled until the limit of 150 runs out.
        ui_test::PumpUntil([] { return false; }, 150);
        ui_test::MoveMouse(Window(), DocumentArea().left + 200, 20);
        for (const char* tool : {"command f-tool-note", "command f-tool-pencil", "key Esc"}) {
            Run({tool});
            const RECT now = *PageRectInClient(1);
            EXPECT_TRUE(now.left == page.left && now.right == page.right && std::abs(now.top - page.top) < 9) << tool;
            // The first letter tells the two tool commands from "key Esc": after a command the
            // document area must be narrower than before, after Esc it must not be.
            EXPECT_EQ(DocumentArea().right < right, *tool == 'c') << "the panel";
        }
    }
}

TEST_F(Selecting, WhatIsDraggedAcrossThePageIsInViewWhenThePanelComes) {
    Open(PagesToAnnotate());
    Run({"command f-tool-rectangle", "page 1 drag 340 150 380 100"});
    for (const char* drag : {"page 1 drag 340 125 20 125", "page 1 drag 20 125 340 125"}) {
        // Deselecting and fitting the width first makes the drag itself bring the panel, at a
        // moment when the page fills the whole area that the panel then takes part of.
        DeselectAll();
        ZoomToFit(Fit::Width);
        Run({drag});
        ASSERT_TRUE(Controller().selected && Controller().panelShown);
        const PdfRect box = OnlyShape().Box();
        EXPECT_GE(Reader::Point(1, static_cast<float>(box.x0), 125).x, DocumentArea().left) << drag;
        EXPECT_LE(Reader::Point(1, static_cast<float>(box.x1), 125).x, DocumentArea().right) << drag;
    }
}

TEST_F(Selecting, ATextBoxIsTurnedByItsKnob) {
    Open(PagesToAnnotate());
    Run({"command f-tool-textbox", "page 1 drag 150 130 250 170", "type turn", "key Ctrl+Enter",
         "page 1 click 200 150"});
    // The knob's distance of 22 is in pixels, so it is divided by the zoom: at a zoom of 2 the
    // drag begins at 170 + 11 = 181. It ends straight to the left of the centre (200, 150), a
    // quarter turn that makes the 100 by 40 box 40 wide and 100 high.
    Run({"page 1 drag 200 " + std::to_string(170 + std::lround(22 / ViewZoom())) + " 100 150"});
    EXPECT_NEAR(OnlyShape().style.rotation, 90, 1);
    EXPECT_TRUE(IsAbout(InfoOf(OnlyShape()).rect, {180, 100, 220, 200}, 3));
}

TEST_F(Selecting, ANewMarkLooksTheSameBeforeAndAfterItsPageIsDrawnAnew) {
    Open(PagesToAnnotate());
    SetZoom(2);  // no panel covers the page
    Run({"command f-tool-rectangle"});
    CurrentToolStyle().fillColor = 0;
    CurrentToolStyle().opacity = 0.5;
    const POINT middle = Reader::Point(1, 200, 100);
    const auto seen = [&] { return GetRValue(ui_test::Screenshot(Window()).At(middle.x, middle.y)); };
    Run({[&] {
        Press(150, 50);
        MoveTo(250, 150);
        Release(250, 150);
        // The colour is looked at once before asking whether the page picture is current, so the
        // moment right after the release is covered too. Half black on white gives about 128; a
        // mark shown both on top and in the page picture would give about 64.
        do {
            EXPECT_NEAR(seen(), 128, 2);
            ui_test::Pump();
        } while (!IsPictureCurrent(1));
    }});
    EXPECT_NEAR(seen(), 128, 2);
}

TEST_F(Selecting, WhatIsDraggedIsSeenOnceAndEscapePutsItBack) {
    Open(
        PagesToAnnotate("/Annots[<</Subtype/Highlight/Rect[30 225 200 250]/QuadPoints[30 250 200 250 30 225 200 225]"
                        "/C[1 1 0]/CA .5>> <</Subtype/Square/Rect[250 50 300 100]/C[0 0 1]/BS<</W 6>>>>]"));
    // The highlight is half transparent, so its colour on the page is read before the drag and not
    // written down as a constant.
    const COLORREF marked = PixelAt(1, 180, 237), blue = RGB(0, 0, 255);
    Run({"command f-tool-select-annot", "page 1 click 100 237", [&] { Press(100, 237); }, [&] { MoveTo(100, 137); }});
    EXPECT_EQ(PixelAt(1, 180, 237), kPaper);
    EXPECT_EQ(PixelAt(1, 180, 137), marked);
    Run({"key Esc", [&] { Release(100, 137); }});
    EXPECT_EQ(PixelAt(1, 180, 237), marked);
    EXPECT_EQ(PixelAt(1, 180, 137), kPaper);

    // The press is 3 inside the corner (300, 100) and that offset is kept, so moving to (377, 197)
    // puts the corner at (380, 200). The border of 6 then covers 374 to 380. A picture merely
    // stretched from 50 to 130 wide would have a border of almost 16, reaching 371.
    Run({"page 1 click 275 75", [&] { Press(297, 97); }, [&] { MoveTo(377, 197); }});
    EXPECT_EQ(PixelAt(1, 297, 75), kPaper);
    EXPECT_EQ(PixelAt(1, 377, 75), blue);
    EXPECT_EQ(PixelAt(1, 371, 75), kPaper) << "the border is not stretched";
    EXPECT_FALSE(IsDocumentDirty());
    Run({[&] { Release(377, 197); }});
    EXPECT_EQ(PixelAt(1, 377, 75), blue);
    EXPECT_TRUE(IsAbout(InfoOf(Shapes().at(1)).rect, {250, 50, 380, 200}));
}

// The format panel goes with the selection, and its room back to the pages.
TEST_F(Selecting, AClickMeansThePlaceThatWasSeenUnderTheMouse) {
    Open(PagesPdf({{"", "/Annots[<</Subtype/Link/Rect[250 340 370 460]/Dest[1/Fit]>>]"}, {"", {}}}));
    Run({"size 1300 900", "command fit-width", "command f-tool-rectangle", "page 1 drag 400 700 450 650", "wait 300"});
    ASSERT_TRUE(Controller().panelShown);
    // The click is to the right of the link but closes the panel, after which the pages may lie
    // elsewhere. If the target were looked up only then, the link could be under the mouse and
    // lead to the other page.
    Run({"page 1 click 500 400"});
    EXPECT_FALSE(Controller().panelShown);
    EXPECT_EQ(CurrentPage(), 1);
}

TEST_F(Selecting, AMarqueeCatchesWhatIsToBeSeenAndNoLinks) {
    Open(
        PagesToAnnotate("/Annots[<</Subtype/Square/Rect[50 50 100 100]>> <</Subtype/Link/Rect[110 50 140 100]>>"
                        "<</Subtype/Line/Rect[150 50 200 100]/L[155 55 195 95]>> <</Subtype/Caret/Rect[210 50 230 70]>>"
                        "<</Subtype/Circle/Rect[250 50 280 100]/F 2>>]"));
    Run({"command f-tool-select-annot", "page 1 drag 20 20 300 120"});
    // The link and the circle with the hidden flag are left out, so square, line and caret remain.
    // One drag then moves all three up by 100.
    EXPECT_EQ(Controller().multiSelection.size(), 3u);
    Run({"page 1 drag 75 75 75 175"});
    EXPECT_TRUE(IsAbout(ShapeBounds(Shapes().at(0)), {50, 150, 100, 200}));
    EXPECT_NEAR(InfoOf(Shapes().at(1)).vertices.at(1), 155, 1.5);
    EXPECT_TRUE(IsAbout(Shapes().at(2).Box(), {210, 150, 230, 170}));
    // The Shift click takes the caret out of the selection, and the right click on the line keeps
    // the other two. Deleting leaves the caret and the hidden circle, and one undo brings both
    // deleted shapes back.
    Run({"page 1 click 220 160 Shift+", "page 1 click 175 175 right", "press Delete selected objects"});
    EXPECT_EQ(Shapes().size(), 2u);
    Undo();
    EXPECT_EQ(Shapes().size(), 4u);
}

TEST_F(Selecting, MarkedTextIsSelectedByAClickAndStaysTextForADrag) {
    Open(PagesToAnnotate());
    Run({"command f-tool-highlight", "page 1 drag 42 265 150 267", "command select-text-and-image",
         "page 1 drag 45 265 99 265"});
    EXPECT_EQ(ExtractSelection(), u"first");
    Run({"page 1 click 100 265", "key Delete"});
    EXPECT_TRUE(Shapes().empty());
}

TEST_F(Selecting, TextBetweenThePartsOfACommentCanBeSelected) {
    const char* comments[] = {
        "/Subtype/Highlight/Rect[40 20 300 275]/QuadPoints[40 275 100 275 40 255 100 255 200 40 300 40 200 20 300 20]",
        "/Subtype/FreeText/IT/FreeTextCallout/Rect[20 20 380 290]/RD[200 0 0 200]/CL[22 22 150 50 220 50]"
        "/DA(0 g /Helv 12 Tf)/Contents(why)",
        "/Subtype/Ink/Rect[20 20 380 290]/InkList[[22 22 380 22 380 290]]"};
    for (size_t i = 0; i < std::size(comments); ++i) {
        Open(PagesToAnnotate(std::string("/Annots[<<") + comments[i] + "/F 4/C[1 0 0]>>]"), std::to_string(i) + ".pdf");
        // The word lies inside the rectangle of each of these comments but on nothing they draw:
        // between the two marked areas, left of the callout's box, which begins at 20 + 200 = 220,
        // or away from the ink lines. A hit test by rectangle alone would take the drag.
        Run({"command select-text-and-image", "page 1 drag 41 235 99 235"});
        EXPECT_EQ(ExtractSelection(), u"other") << comments[i];
    }
}

TEST_F(Selecting, TheHandPansFromMarkedTextToo) {
    Open(PagesToAnnotate());
    Run({"size 1280 500", "command f-tool-highlight", "page 1 drag 42 235 150 237", "command hand"});
    // This point is fixed before the pan. Worked out again while the page moves, it would shift
    // with the page, and the distance of 40 would be wrong.
    const POINT from = Reader::Point(1, 100, 235);
    Run({[&] { Press(100, 235); }, [&] { ui_test::MoveMouse(Window(), from.x, from.y - 40); },
         [&] { ui_test::ReleaseMouse(Window(), from.x, from.y - 40); }});
    EXPECT_EQ(Reader::Point(1, 100, 235).y, from.y - 40);
    EXPECT_FALSE(Controller().selected);
}

TEST_F(Selecting, APencilStrokeIsResizedLikeAnyShape) {
    Open(PagesToAnnotate(
        "/Annots[<</Subtype/Ink/NM(Pencil-00000000-1)/Rect[49 49 101 101]/InkList[[50 50 75 100 100 50]]/C[0 0 1]>>]"));
    // The corner that is dragged belongs to the points, which reach 100, while the file's
    // rectangle reaches 101. The points themselves have to be scaled, not just the rectangle.
    Run({"command f-tool-select-annot", "page 1 click 75 100", "page 1 drag 100 100 150 200"});
    EXPECT_TRUE(IsAbout(BoundsOf(OnlyShape().points), {50, 50, 150, 200}));
}

TEST_F(Selecting, InATurnedViewTheNextTextGetsTheAngleThatWasSeen) {
    Open(PagesToAnnotate());
    Run({"command f-tool-textbox", "page 1 drag 150 130 250 170", "type turn", "key Ctrl+Enter",
         "command rotate-view-right", "page 1 click 200 150"});
    Run({"page 1 drag 200 " + std::to_string(170 + std::lround(22 / ViewZoom())) + " 100 150"});
    const double upright = OnlyShape().style.rotation;
    Run({"command f-tool-typewriter", "page 1 click 50 50", "type next", "key Ctrl+Enter"});
    // The tolerance is far tighter than the one degree allowed for the same drag above, so the new
    // text has to share the first one's angle and not just come near it.
    EXPECT_NEAR(Shapes().at(1).style.rotation, upright, 0.01);
}

TEST_F(Selecting, BothStrokesOfACrossStayTogetherAfterSaving) {
    Open(PagesToAnnotate());
    Run({"command f-fs-cross", "page 1 click 100 100", "key Ctrl+S", "command f-tool-select-annot",
         "page 1 drag 100 100 200 150"});
    // The annotations are read from the document itself, after a save. The drag by (100, 50) took
    // hold at the crossing, so the centre of each stroke has to arrive at (200, 150).
    for (const int32_t handle : tavro::pdfGetPageAnnots(ActiveDocument(), 1)) {
        tavro::TAnnotationInfo info;
        tavro::pdfGetAnnotInfo(ActiveDocument(), handle, &info);
        EXPECT_LT(PointDistance(CentreOf(info.rect), {200, 150}), 2);
    }
    Run({"key Delete"});
    EXPECT_TRUE(tavro::pdfGetPageAnnots(ActiveDocument(), 1).empty());
}

TEST_F(Selecting, NothingOfOneDocumentReachesTheNext) {
    const std::string pdf = PagesToAnnotate("/Annots[<</Subtype/Square/Rect[50 50 100 100]/IC[0 0 1]>>]");
    Open(pdf, "first.pdf");
    // The button is still down when the second document opens. That has the same square in the
    // same place, so a drag or selection carried over would show as a change there.
    Run({"command f-tool-select-annot", "page 1 click 75 75", [&] { Press(75, 75); }, [&] { MoveTo(175, 75); }});
    Open(pdf, "second.pdf");
    Run({[&] { Release(175, 75); }, "key Delete"});
    EXPECT_FALSE(IsDocumentDirty());
    Run({"key Ctrl+Tab"});
    EXPECT_EQ(PixelAt(1, 75, 75), RGB(0, 0, 255));
    EXPECT_FALSE(IsDocumentDirty());
}

}  // namespace
}  // namespace rireriredor::tools
