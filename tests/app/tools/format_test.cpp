/*
 * Drives the format panel of the annotation tools by mouse, wheel and keyboard, and checks what
 * becomes of the shapes, the style for the next shape and the stored settings. A test opens a
 * made-up page, runs a list of textual or callable steps, then reads the result back through the
 * shapes, the pixels of the page or the saved file. Panel controls have no fixed place: they are
 * looked up in the hit list of the panel's current view and scrolled to before a click. The tool
 * style is shared state that outlives a shape and its undoing, so cases in one test build on those
 * before them.
 */
#include "annotating.h"
#include "app/annotwriters/writers/annot_style.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/settings.h"
#include "app/tools/format/format_commands.h"
#include "app/tools/format/panel/format_panel.h"
#include "app/tools/format/panel_window.h"
#include "app/tools/settings/tool_settings.h"
#include "platform/ui/window.h"

namespace rireriredor::tools {
namespace {

using enum PanelControl;
using Steps = std::vector<driver::Step>;

// The colour is a COLORREF, with red in the lowest byte: 0x2A9E1E is red 0x1E, green 0x9E, blue
// 0x2A. The swatch number and the colour belong together and must change together.
constexpr int32_t kGreenSwatch = 5, kGreen = 0x2A9E1E;

class Formatting : public Annotating {
  protected:
    static const FormatPanel& Panel() { return *FormatPanelWindow(); }

    // It is scrolled into view first.
    static RECT Find(PanelControl control, int32_t value = 0) {
        // The list is read anew after each notch, since scrolling moves the rectangles and a
        // pending paint has to be done first. The limit of 30 ends the search for a control that
        // can't come wholly into view.
        for (int notch = 0; notch < 30; ++notch) {
            UpdateWindow(Panel().Window());
            const auto& hits = Panel().View().hits;
            const auto hit =
                std::ranges::find_if(hits, [&](const PanelHit& h) { return h.control == control && h.value == value; });
            if (hit == hits.end()) break;
            if (hit->rect.top >= 0 && hit->rect.bottom <= Panel().ClientRect().bottom) return hit->rect;
            // A control above the view needs the wheel turned forward, one below it backward.
            ui_test::Wheel(Panel().Window(), 5, 5, hit->rect.top < 0 ? WHEEL_DELTA : -WHEEL_DELTA);
        }
        // An empty rectangle stands for a control that is absent or stayed out of reach. Callers
        // test right > 0 for that.
        return {};
    }
    static bool Has(PanelControl control, int32_t value = 0) { return Find(control, value).right > 0; }
    // The search happens when the step runs, not when the list of steps is built, because earlier
    // steps of the same list may open the panel or change its contents.
    static driver::Step Use(PanelControl control, int32_t value = 0) {
        return [=] {
            const RECT rect = Find(control, value);
            // This leaves just the lambda, so no click is sent to 0, 0 when the control is
            // missing.
            ASSERT_GT(rect.right, 0) << "no control " << static_cast<int>(control);
            ui_test::Click(Panel().Window(), (rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2);
        };
    }
    static void Draw(const std::string& tool, const std::string& drag) {
        Run({"command f-tool-" + tool, "page 1 drag " + drag});
    }
};

TEST_F(Formatting, ThePanelTakesItsRoomFromThePagesAndStaysClosedUntilItIsWantedAgain) {
    Open(PagesToAnnotate());
    const int right = DocumentArea().right;
    Draw("rectangle", "50 50 150 100");
    EXPECT_EQ(DocumentArea().right, right - FormatPanel::kWidth);
    EXPECT_EQ(Panel().View().opacityTrack.left, 94);
    // After the closing, selecting the shape again must not bring the panel back. It takes the
    // Properties command below to do that.
    Run({Use(CloseButton), "key Esc", "page 1 click 100 50"});
    EXPECT_TRUE(Controller().selected);
    EXPECT_FALSE(Panel().IsShown());
    EXPECT_EQ(DocumentArea().right, right);
    Run({"page 1 click 100 50 right", "press Properties"});
    EXPECT_TRUE(Panel().IsShown());
    // A click on the header folds its section, and the controls in it drop out of the hit list.
    Run({Use(SectionHeader, StyleSection)});
    EXPECT_FALSE(Has(OpacitySlider));
}

TEST_F(Formatting, EachKindShowsItsOwnControls) {
    Open(PagesToAnnotate());
    // The controls that tell the kinds apart. Those shown are gathered in this order, so the lists
    // below must keep it too, and a control not named here is not checked.
    const PanelControl telling[] = {FillColourButton, StartEndingSwatch, UnitButton,    IconSwatch,
                                    ThicknessButton,  SizeButton,        FontNameButton};
    const std::pair<const char*, std::vector<PanelControl>> cases[] = {
        {"f-tool-oval", {FillColourButton}},
        {"f-tool-arrow", {FillColourButton, StartEndingSwatch}},
        {"f-tool-distance", {FillColourButton, StartEndingSwatch, UnitButton}},
        {"f-tool-area-circle", {FillColourButton, UnitButton}},
        {"f-tool-note", {IconSwatch}},
        {"f-tool-pencil", {ThicknessButton}},
        {"f-fs-line", {ThicknessButton}},
        {"f-fs-check", {SizeButton}},
        {"f-tool-callout", {FillColourButton, FontNameButton}}};
    for (const auto& [command, expected] : cases) {
        Run({std::string("command ") + command});
        std::vector<PanelControl> shown;
        std::ranges::copy_if(telling, std::back_inserter(shown), [](PanelControl control) { return Has(control); });
        EXPECT_EQ(shown, expected) << command;
    }
}

// The style chosen in one case is still set in the next, so the order of the cases matters: a case
// must ask for something that its predecessors have not already set.
TEST_F(Formatting, AChoiceChangesTheSelectedShapeInOneUndoStepAndHoldsForTheNext) {
    Open(PagesToAnnotate());
    // The drag of this list, line[1], is used again for the oval and the pencil.
    const Steps line{"command f-tool-line", "page 1 drag 100 100 200 150"};
    const Steps text{"command f-tool-textbox", "page 1 drag 100 100 250 180", "type Hello", "key Ctrl+Enter",
                     "page 1 click 150 150"};
    // 144 points long, which is 2 inches or 5.08 cm.
    const Steps distance{"command f-tool-distance", "page 1 drag 100 100 244 100"};
    const struct {
        Steps drawing, choice;
        // A plain function pointer, so the lambdas below can't capture anything and may use just
        // constants and their argument.
        bool (*holds)(const Created&);
    } cases[] = {
        {line, {Use(LineColourSwatch, kGreenSwatch)}, [](const Created& s) { return s.Color() == kGreen; }},
        {line,
         {Use(LineColourSwatch, kCustomColour), "set Colour = #102030", "press OK"},
         [](const Created& s) { return s.Color() == 0x302010; }},
        {line, {Use(LineStyleButton), "press Dash-dot"}, [](const Created& s) { return s.style.lineStyle == 4; }},
        {line, {Use(LineWidthButton), "press 6.00"}, [](const Created& s) { return s.style.lineWidth == 6; }},
        {line,
         {Use(EndEndingSwatch, tavro::kEndingDiamond)},
         [](const Created& s) { return InfoOf(s).endEnding == tavro::kEndingDiamond; }},
        {{"command f-tool-oval", line[1]},
         {Use(FillColourButton), "press Green"},
         [](const Created& s) { return InfoOf(s).interiorColor == kGreen; }},
        {distance,
         {Use(UnitButton), "press cm"},
         [](const Created& s) { return s.text.starts_with(u"5.") && s.text.ends_with(u" cm"); }},
        {distance,
         {Use(ScaleButton), "expect 1 cm on the page", "type 50", "press OK"},
         [](const Created& s) { return std::abs(s.style.scaleRatio - 127) < 0.01; }},
        {distance,
         {Use(ScaleButton), "type 1:33,3", "press OK"},
         [](const Created& s) { return std::abs(s.style.scaleRatio - 2.54 * 33.3) < 0.01; }},
        {distance,
         {Use(ScaleButton), "type 1,000", "press OK"},
         [](const Created& s) { return std::abs(s.style.scaleRatio - 2540) < 0.01; }},
        {distance,
         {Use(ScaleButton), "type 1,250", "press OK", "expect Enter a number above 0, such as 1250 or 1.25", "press OK",
          "set #101 = 1250", "press OK"},
         [](const Created& s) { return std::abs(s.style.scaleRatio - 3175) < 0.01; }},
        {{"command f-fs-check", "page 1 click 200 150"},
         {Use(SizePresetButton, 2)},
         [](const Created& s) {
             // The mark is 28 wide and high and keeps its middle at the click: 200 - 14 = 186 and
             // 150 - 14 = 136.
             return static_cast<bool>(IsAbout(s.Box(), {186, 136, 214, 164}));
         }},
        {{"command f-tool-pencil", line[1], "key Esc", "page 1 click 150 125"},
         {Use(ThicknessButton, 3)},
         [](const Created& s) { return InfoOf(s).borderWidth == 5; }},
        {text, {Use(FontStyleToggle, 0)}, [](const Created& s) { return s.style.bold; }},
        {text,
         {Use(FontSizeButton), "press Custom", "type 10.5", "press OK"},
         [](const Created& s) { return s.style.fontSize == 10.5; }},
        {text,
         {Use(FontSizeButton), "expect Custom", "type 13.5", "wait 300",
          "press OK"},  // while the menu of sizes is open
         [](const Created& s) { return s.style.fontSize == 13.5; }},
        {text, {Use(LineColourSwatch, kNoBorder)}, [](const Created& s) { return s.Color() == kNoColor; }},
        {text, {Use(TextPropertyField, 4), "type -1", "press OK"}, [](const Created& s) {
             return s.style.charSpacing == -1;
         }}};
    int number = 0;
    for (const auto& [drawing, choice, holds] : cases) {
        SCOPED_TRACE(number++);
        ASSERT_TRUE(Run(drawing));
        // Proves that the case can fail: if the drawing already had the style, the check after the
        // choice would say nothing.
        ASSERT_FALSE(holds(OnlyShape()));
        ASSERT_TRUE(Run(choice));
        EXPECT_TRUE(holds(OnlyShape())) << base::EncodeUtf8(OnlyShape().text);
        // One undo must take back the whole choice and leave the shape; the second removes the
        // drawing itself.
        Undo();
        EXPECT_FALSE(holds(OnlyShape()));
        Undo();
        ASSERT_TRUE(Shapes().empty());
        // The same drawing now starts with the chosen style, since undoing changes the shapes but
        // not the style of the tool.
        Run(drawing);
        EXPECT_TRUE(holds(OnlyShape()));
        Undo();
    }
}

TEST_F(Formatting, WhatIsGivenUpOrOutOfRangeChangesNothing) {
    Open(PagesToAnnotate());
    Run({"command f-tool-textbox"});
    const ToolStyle before = CurrentToolStyle();
    // Covers a menu left with Esc, a colour dialog cancelled, and a step outwards from the indent
    // the style starts with.
    Run({Use(FillColourButton), "key Esc", Use(TextColourButton), "press Cancel", Use(IndentButton, -1)});
    const std::pair<Steps, std::string> refused[] = {
        {{Use(LineSpacingButton), "press Custom", "type 10"}, "from 0.1 to 9.9."},
        {{Use(LineWidthButton), "press Custom", "type 12,01"}, "to 12."},
        {{Use(TextPropertyField, 2), "type words"}, "Enter a number from 1 to 1000."}};
    // Each pair is copied, so that the common ending can be appended to its steps. The second OK
    // closes the message and Cancel the dialog, which leaves nothing open for the next case.
    for (auto [steps, answer] : refused) {
        steps.insert(steps.end(), {"press OK", "expect " + answer, "press OK", "press Cancel"});
        Run(steps);
    }
    EXPECT_EQ(CurrentToolStyle(), before);
}

TEST_F(Formatting, TheSliderShowsTheOpacityAtOnceAndWritesItWhenItIsLetGo) {
    Open(PagesToAnnotate());
    Draw("rectangle", "100 100 200 150");
    Run({Use(FillColourButton), "press Black"});
    const RECT track = Panel().View().opacityTrack;
    // The press at the right end is full opacity, which the shape already has. The move to the
    // middle is the first real change, and the button stays down.
    Run({[&] { ui_test::PressMouse(Panel().Window(), track.right, track.top + 5); },
         [&] { ui_test::MoveMouse(Panel().Window(), (track.left + track.right) / 2, track.top + 5); }});
    // Black at half opacity over the white page gives about 255 / 2, so 128. The page shows this
    // while the shape itself still says 1.
    EXPECT_NEAR(GetRValue(PixelAt(1, 150, 125)), 128, 4);
    EXPECT_EQ(InfoOf(OnlyShape()).opacity, 1);
    Run({[&] { ui_test::ReleaseMouse(Panel().Window(), (track.left + track.right) / 2, track.top + 5); }});
    EXPECT_NEAR(GetRValue(PixelAt(1, 150, 125)), 128, 4);
    EXPECT_EQ(InfoOf(OnlyShape()).opacity, 0.5);
    // The whole drag of the slider is one undo step, back to solid black.
    Run({"key Ctrl+Z"});
    EXPECT_EQ(PixelAt(1, 150, 125), 0u);
}

TEST_F(Formatting, AShapeThatIsLetGoWhileTheSliderIsHeldLooksAsItIsSaved) {
    Open(PagesToAnnotate());
    Draw("rectangle", "100 100 200 150");
    Run({Use(FillColourButton), "press Black"});
    const RECT track = Panel().View().opacityTrack;
    // Esc drops the selection while the button is down, so the later release has no shape to write
    // to. The preview must go with it, or the page would look paler than what is saved.
    Run({[&] { ui_test::PressMouse(Panel().Window(), track.left + 20, track.top + 5); }, "key Esc",
         [&] { ui_test::ReleaseMouse(Panel().Window(), track.left + 20, track.top + 5); }});
    EXPECT_EQ(InfoOf(OnlyShape()).opacity, 1);
    EXPECT_EQ(PixelAt(1, 150, 125), 0u);
}

TEST_F(Formatting, AWiderBorderCutsOffNoText) {
    Open(PagesToAnnotate());
    // The border is widened while the text is still being typed, and the box has to make room for
    // it.
    Run({"command f-tool-typewriter", "page 1 click 50 200", "type Two words", Use(LineColourSwatch, kGreenSwatch),
         Use(LineWidthButton), "press 9.00", "key Ctrl+Enter"});
    const Created shape = OnlyShape();
    const tavro::TFreeTextStyle style = FreeTextStyleOf(shape.kind, shape.style);
    tavro::TFreeTextLayout layout;
    // Lays the text out again in the box the shape ended up with. A box too narrow would break it
    // at the space into two lines, and a baseline under 9 would put the letters into the border.
    tavro::pdfLayoutFreeText(ActiveDocument(), shape.text, &style, shape.Box().Width(), shape.Box().Height(), &layout);
    ASSERT_EQ(layout.lines.size(), 1u);
    EXPECT_GE(layout.lines[0].baseline, 9);
}

TEST_F(Formatting, AChangeWhileTypingGoesToThatTextWhoseBoxGrowsWithIt) {
    Open(PagesToAnnotate());
    // The size is picked in the middle of typing. That "words" joins "Two" without a new shape
    // shows that the keyboard went back to the same text.
    Run({"command f-tool-typewriter", "page 1 click 50 200", "type Two", Use(FontSizeButton), "press 36", "type words",
         "key Ctrl+Enter", "page 1 click 60 190"});
    EXPECT_EQ(OnlyShape().text, u"Twowords");
    EXPECT_EQ(OnlyShape().style.fontSize, 36);
    EXPECT_GT(OnlyShape().Box().Width(), 160);
    EXPECT_GT(OnlyShape().Box().Height(), 36);
    Run({Use(RotationButton, kTypedAngle), "type -30", "press OK"});
    // Angles are kept from 0 up to 360, so -30 is stored as 330.
    EXPECT_NEAR(OnlyShape().style.rotation, 330, 0.01);
    // Unlike the other choices, a turn belongs to the one shape and is not handed on to the next.
    EXPECT_EQ(CurrentToolStyle().rotation, 0);
}

TEST_F(Formatting, ATextThatWasJustBegunWaitsForTheDialogsOfItsPanel) {
    Open(PagesToAnnotate());
    // Both dialogs take the keyboard before a letter is typed. The box must not be given up as
    // empty meanwhile, and "Graz" must land in it with both choices.
    Run({"command f-tool-textbox", "page 1 drag 50 200 250 150", Use(TextColourButton), "set Colour = #102030",
         "press OK", Use(FontSizeButton), "press Custom...", "type 20", "press OK", "type Graz", "key Ctrl+Enter"});
    EXPECT_EQ(OnlyShape().text, u"Graz");
    EXPECT_EQ(OnlyShape().style.textColor, 0x302010);
    EXPECT_EQ(OnlyShape().style.fontSize, 20);
}

TEST_F(Formatting, AStampIsDrawnAnewAlsoAfterItsFileWasOpenedAgain) {
    Open(PagesToAnnotate("/Rotate 90"));
    // The colour and the italic toggle are applied after the save, to a stamp that is selected by
    // a click and not fresh from its tool.
    Run({"command f-tool-stamp 6", "page 1 click 100 50", "command f-file-save", "command f-tool-select-annot",
         "page 1 click 120 100", Use(LineColourSwatch, kGreenSwatch), Use(FontStyleToggle, 1)});
    EXPECT_EQ(PixelAt(1, 122, 200), COLORREF{kGreen});
    EXPECT_EQ(OnlyShape().stamp.text, u"VOID");
    EXPECT_TRUE(OnlyShape().stamp.italic);
    // Two choices were made, so two undos are needed to get back to the first look.
    Undo();
    Undo();
    EXPECT_EQ(PixelAt(1, 122, 200), 0x2D43C9u);
}

TEST_F(Formatting, WhatAnotherProgramMadeIsRestyledInPlaceOrLeftWithAReason) {
    // The private key /Own in the square is there to show that restyling edits the dictionary and
    // doesn't replace it.
    Open(PagesToAnnotate(
        "/Annots[<</Subtype/Square/Rect[20 20 80 60]/C[0 0 1]/Own(kept)>><</Subtype/Text/Rect[100 20 120 40]>>"
        "<</Subtype/Stamp/Name/Draft/Rect[200 20 300 60]>><</Subtype/Caret/Rect[320 20 330 40]>>]"));
    Run({"command f-tool-select-annot", "page 1 click 50 40", Use(LineColourSwatch, kGreenSwatch),
         "page 1 click 110 30", Use(IconSwatch, tavro::kNoteKey), "page 1 click 250 40",
         [] { EXPECT_FALSE(Has(LineColourSwatch, kGreenSwatch)) << "a picture takes no colour"; },
         "page 1 click 325 30"});
    EXPECT_FALSE(Has(ArrangeButton, kAlignLeft)) << "a caret stands in its text";
    Run({"command f-file-save"});
    EXPECT_EQ(InfoOf(Shapes()[0]).color, kGreen);
    EXPECT_EQ(InfoOf(Shapes()[1]).icon, tavro::kNoteKey);
    // mutool counts from 1, so this is the square, Shapes()[0].
    EXPECT_NE(Judge({"mutool", "show", Path("document.pdf"), "pages/1/Annots/1"}).find("kept"), std::string::npos);
}

TEST_F(Formatting, AShapeIsAlignedWithThePageAsThatIsSeen) {
    Open(PagesToAnnotate("/Rotate 90/CropBox[20 30 390 290]"));  // 260 wide and 370 high
    Draw("rectangle", "100 100 158 138");                        // with its stroke 40 and 60
    // In the page as seen, y grows upwards and the outline is 40 by 60. Centred: 260 / 2 = 130, so
    // 110 to 150, and 370 / 2 = 185, so 155 to 215. Each case starts where the one before ended,
    // and an alignment changes one axis: kAlignTop keeps x at 0 to 40 from kAlignLeft.
    const std::pair<Arrangement, PdfRect> cases[] = {
        {kCenterOnPage, {110, 155, 150, 215}}, {kAlignLeft, {0, 155, 40, 215}},      {kAlignTop, {0, 310, 40, 370}},
        {kAlignRight, {220, 310, 260, 370}},   {kAlignMiddle, {220, 155, 260, 215}}, {kAlignBottom, {220, 0, 260, 60}}};
    for (const auto& [arrangement, expected] : cases) {
        Run({Use(ArrangeButton, arrangement)});
        EXPECT_TRUE(IsAbout(ShapeOutlineOf(OnlyShape()).bounds, expected)) << arrangement;
    }
}

TEST_F(Formatting, InANarrowWindowThePanelWaitsUntilItIsAskedForAndMovesNothing) {
    Open(PagesToAnnotate());
    // With the zoom fitted to the width, a panel that took room from the pages would show up in
    // the zoom as well as in the area.
    Run({"size 683 720", "command fit-width"});
    const RECT pages = DocumentArea();
    const float zoom = ViewZoom();
    Draw("rectangle", "50 50 150 100");
    EXPECT_TRUE(Controller().selected);
    EXPECT_FALSE(Panel().IsShown());
    Run({"page 1 click 100 50 right", "press Properties", Use(LineColourSwatch, kGreenSwatch)});
    EXPECT_EQ(InfoOf(OnlyShape()).color, kGreen);
    EXPECT_EQ(DocumentArea().right, pages.right);
    EXPECT_EQ(ViewZoom(), zoom);
    Run({"key Esc"});
    EXPECT_FALSE(Panel().IsShown());
    Run({"page 1 click 100 50"});
    EXPECT_FALSE(Panel().IsShown());
    // The shape is still selected, so once there is width enough the panel comes up without being
    // asked for.
    Run({"size 1280 800"});
    EXPECT_TRUE(Panel().IsShown());
}

TEST_F(Formatting, TheScaleIsAskedWhereNobodyKnowsHowLongAUnitIs) {
    // The line is 144 points long and labelled 8 rods, as 144 * 0.0555 is about 8. The file gives
    // no length for a rod, so a change to metres can't be computed and has to be asked.
    Open(
        PagesToAnnotate("/Annots[<</Subtype/Line/IT/LineDimension/Rect[95 95 250 105]/L[100 100 244 100]/C[1 0 0]"
                        "/BS<</W 2>>/Contents(8 rods)/Measure<</Type/Measure/Subtype/RL/R(1)/X[<</U(rods)/C 0.0555>>]"
                        "/D[<</U(rods)/C 1>>]/A[<</U(a)/C 1>>]>>>>]"));
    Run({"command f-tool-select-annot", "page 1 click 120 100", Use(UnitButton), "press m",
         "expect 1 cm on the page equals how many m?", "press Cancel"});
    // Cancelling the question gives up the change of unit too.
    EXPECT_EQ(Shapes()[0].style.measureUnit, u"rods");
    Run({Use(UnitButton), "press m", "type 10", "press OK"});
    EXPECT_EQ(Shapes()[0].style.measureUnit, u"m");
    // 10 m for 1 cm on the page is 25.4 m for an inch.
    EXPECT_NEAR(Shapes()[0].style.scaleRatio, 25.4, 1e-4);
}

TEST_F(Formatting, SeveralAreAlignedToEachOtherAndCentredAsTheyStand) {
    // The flags 132 are 4 for print and 128 for locked, so this square can be selected but not
    // moved.
    Open(PagesToAnnotate("/Annots[<</Subtype/Square/F 132/Rect[200 150 260 200]>>]"));
    Draw("rectangle", "51 101 99 129");  // with its stroke from 50 to 100
    Draw("rectangle", "121 41 159 79");
    const auto align = [](Arrangement arrangement) {
        // The drag frames the two drawn shapes where they first stand, and ends short of the
        // locked square at 200.
        Run({"page 1 drag 10 140 180 20", Use(ArrangeButton, arrangement)});
    };
    Run({"command f-tool-select-annot"});
    align(kAlignBottom);
    // Outlines are aligned, not boxes: the lower one starts at 40, and with a stroke reaching 1
    // beyond the box both boxes start at 41.
    EXPECT_TRUE(IsAbout(Shapes()[1].Box(), {51, 41, 99, 69}));
    EXPECT_TRUE(IsAbout(Shapes()[2].Box(), {121, 41, 159, 79}));
    align(kCenterHorizontally);
    // The two move as a group and keep their distance. Together they reach from 50 to 160, with
    // the middle at 105; the page's is at 200, so both shift by 95: 51 becomes 146 and 121 becomes
    // 216.
    EXPECT_TRUE(IsAbout(Shapes()[1].Box(), {146, 41, 194, 69}));
    EXPECT_TRUE(IsAbout(Shapes()[2].Box(), {216, 41, 254, 79}));
    Undo();
    EXPECT_TRUE(IsAbout(Shapes()[2].Box(), {121, 41, 159, 79}));
    // This larger frame takes in the locked square. It stays and is reported, yet its right edge
    // at 260 is the one the others go to, so the first box ends at 259.
    Run({"page 1 drag 10 220 380 20", Use(ArrangeButton, kAlignRight), "expect have stayed", "press OK"});
    EXPECT_TRUE(IsAbout(Shapes()[0].Box(), {200, 150, 260, 200}));
    EXPECT_TRUE(IsAbout(Shapes()[1].Box(), {211, 41, 259, 69}));
}

TEST_F(Formatting, SeveralAreDistributedAndGivenTheSizeOfTheFirst) {
    Open(PagesToAnnotate("/Annots[<</Subtype/Text/Rect[340 100 360 120]>>]"));
    Draw("rectangle", "20 100 120 150");
    Draw("oval", "130 60 150 140");
    Run({"command f-tool-select-annot", "page 1 drag 10 190 380 30", Use(ArrangeButton, kDistributeHorizontally)});
    // The middles are spread evenly, not the gaps. The outer ones stand at 70 and 350, so the
    // oval's goes to 210 and its box, 20 wide, to 200 to 220.
    EXPECT_TRUE(IsAbout(Shapes()[2].Box(), {200, 60, 220, 140}));
    // The note comes first in the list but can't change its size, so the width of 100 is the
    // rectangle's. The oval grows to the right from its left edge at 200.
    Run({Use(ArrangeButton, kMatchWidth), "expect have a fixed size", "press OK"});
    EXPECT_TRUE(IsAbout(Shapes()[1].Box(), {20, 100, 120, 150}));
    EXPECT_TRUE(IsAbout(Shapes()[2].Box(), {200, 60, 300, 140}));
}

TEST_F(Formatting, ArrangingSeveralIsOneUndoStep) {
    Open(PagesToAnnotate());
    for (const char* drag : {"20 100 60 150", "70 100 80 150", "90 100 110 150", "300 100 330 150"})
        Draw("rectangle", drag);
    const auto widths = [] {
        // Rounded, so that small errors of the stored coordinates don't matter in the comparison.
        std::vector<int> all;
        for (const Created& shape : Shapes()) all.push_back(static_cast<int>(std::lround(shape.Box().Width())));
        return all;
    };
    const std::vector<int> drawn = widths();
    Run({"command f-tool-select-annot", "page 1 drag 10 190 380 30", Use(ArrangeButton, kDistributeHorizontally)});
    const double second = Shapes()[1].Box().x0;
    // The outer middles are 40 and 315, a third of the way is 131.7, and half the width of 10 less
    // makes about 126.7.
    EXPECT_GT(second, 100);
    Run({Use(ArrangeButton, kMatchWidth)});
    EXPECT_EQ(widths(), std::vector<int>(4, drawn[0]));
    // Takes back the widths of the whole group at once but not the distribution, which was a step
    // of its own.
    Undo();
    EXPECT_EQ(widths(), drawn);
    EXPECT_NEAR(Shapes()[1].Box().x0, second, 0.01);
    Undo();
    EXPECT_NEAR(Shapes()[1].Box().x0, 70, 1.5);
    EXPECT_NEAR(Shapes()[2].Box().x0, 90, 1.5);
}

TEST_F(Formatting, TheStyleOutlivesTheProgram) {
    ToolStyle& style = CurrentToolStyle();
    style.strokeColor = style.fsColor = style.noteColor = style.attachColor = style.fillColor = style.textColor =
        style.boxFillColor = 0x123456;
    // 4.25, like 0.5 and 2.5 below, is exact in binary, so the style can be compared for equality
    // after its way through the settings.
    style.fsSize = style.fsLineWidth = style.lineWidth = style.fontSize = style.lineSpacing = style.spaceBefore =
        style.spaceAfter = style.charSpacing = style.wordSpacing = style.horizontalScale = style.rise =
            style.boxLineWidth = 4.25;
    style.noteIcon = style.attachIcon = style.lineStyle = style.measureStartEnding = style.measureEndEnding =
        style.lineStartEnding = style.lineEndEnding = style.script = style.align = style.indent = style.listType =
            style.boxLineStyle = 1;
    style.bold = style.italic = style.underline = style.strikeout = true;
    style.showMeasureLabel = false;
    style.opacity = 0.5;
    style.fontName = u"Georgia";
    FormatPanelState panel;
    panel.unitName = u"m";
    panel.unitsPerInch = 2.5;
    // Unit and ratio go through the command, which takes them from the panel's state and not from
    // the value argument.
    OnFormatCommand(FormatChange::MeasureUnit, 0, panel);
    OnFormatCommand(FormatChange::ScaleRatio, 0, panel);
    // A copy, since style refers to the live tool style, which the restart reads anew.
    const ToolStyle chosen = style;
    EXPECT_EQ(ReadSettingString(u"TextBorderColor", {}), u"4294967281");
    Restart();
    EXPECT_EQ(CurrentToolStyle(), chosen);
}

TEST_F(Formatting, SettingsThatCannotBeAreLimitedOrLeftOut) {
    // Values that are out of range, not a number or followed by stray characters give way to the
    // defaults. "FsSize" is the exception: the space, the plus sign and the word after the number
    // are tolerated, and 30 is taken.
    for (const auto& [name, text] : {std::pair{u"TextSize", u"0.5"},
                                     {u"TextLineSpacing", u"10"},
                                     {u"TextRise", u"nan"},
                                     {u"MeasureScaleRatio", u"-2"},
                                     {u"TextBorderColor", u"255x"},
                                     {u"FsSize", u" +30 points"},
                                     {u"ToolNoteIcon", u"3"}})
        WriteSettingString(name, text);
    // These two are limited and not dropped: -5 becomes 0, which needs the stored number to be
    // read as signed, and 9 becomes the last dashed style.
    WriteSettingDword(u"ToolOpacityPct", -5);
    WriteSettingDword(u"ToolLineStyle", 9);
    Restart();
    // Starts from the defaults, so a setting above that has no line here is expected to be left
    // out.
    ToolStyle expected;
    expected.author = AuthorName();
    expected.fsSize = 30;
    expected.opacity = 0;
    expected.lineStyle = kLastDashedStyle;
    EXPECT_EQ(CurrentToolStyle(), expected);
}

}  // namespace
}  // namespace rireriredor::tools
