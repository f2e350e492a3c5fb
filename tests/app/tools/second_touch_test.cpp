// What is there keeps its meaning when it, or something beside it, is touched again.

#include "annotating.h"
#include "app/tools/editing/text_boxes.h"
#include "app/tools/format/format_commands.h"
#include "app/tools/format/panel_state.h"
#include "app/tools/gestures/text_shapes.h"
#include "app/tools/settings/tool_settings.h"

namespace rireriredor::tools {
namespace {

using Steps = std::vector<driver::Step>;
using Change = FormatChange;

// Every test drives the editor through Run with a list that mixes written steps and callables,
// then reads the shapes back from the document. The helpers that return a step only build it.
// Nothing happens to the document until Run reaches it, so a step may depend on what the steps
// before it drew or selected.
class SecondTouch : public Annotating {
  protected:
    // A choice in the format panel.
    static driver::Step Choose(Change change, const std::function<void(FormatPanelState&)>& set, int32_t value = 0) {
        // The captures are copies, because the step runs after Choose has returned and its
        // reference parameters may be gone by then.
        return [=] {
            FormatPanelState state;
            // The state is filled when the step runs, so it describes the selection of that
            // moment. Only then does set alter one field, and change tells the command which field
            // was chosen. All other fields hold what the panel would show anyway.
            FillFormatPanelState(state);
            set(state);
            OnFormatCommand(change, value, state);
        };
    }
    static driver::Step Size(double points) {
        return Choose(Change::FontSize, [=](FormatPanelState& state) { state.fontSize = points; });
    }
    static driver::Step Scale(double unitsPerInch) {
        return Choose(Change::ScaleRatio, [=](FormatPanelState& state) { state.unitsPerInch = unitsPerInch; });
    }
    // Only the pointer is captured, so the text must live until the step has run. String literals
    // do.
    static driver::Step Unit(const char16_t* unit) {
        return Choose(Change::MeasureUnit, [=](FormatPanelState& state) { state.unitName = unit; });
    }
    // This takes the last shape on the page for the newest one. The page must have at least one
    // shape, since back() on an empty list is undefined.
    static double LatestScale(int32_t page) { return Shapes(page).back().style.scaleRatio; }
    // All lines of the text, with what hangs from them, on its page.
    static testing::AssertionResult IsSeenWhole(const Created& shape) {
        // The text is laid out anew at the present width of the box. With this margin and 0.1 for
        // rounding, a box 20 high passes while its text needs up to 22.1.
        constexpr double kMarginBelow = 2;
        const double needed = LayoutOf(shape, shape.Box().Width()).neededHeight;
        if (needed > shape.Box().Height() + kMarginBelow + 0.1)
            return testing::AssertionFailure() << "its box has " << shape.Box().Height() << " of " << needed;
        // The comparison with an empty rectangle serves only to get a message that names the
        // bounds.
        if (!LiesOnPage(shape)) return testing::AssertionFailure() << IsAbout(SeenBounds(shape), {}).message();
        return testing::AssertionSuccess();
    }
};

// Page 1 gets 100 and page 2, which has no measure yet, takes that over. Then page 2 is set to 20,
// and drawing on the pages by turns must bring back 100 and 20, each from its own page.
TEST_F(SecondTouch, EachPageIsMeasuredAsItWas) {
    Open(PagesToAnnotate());
    const std::string measure = "command f-tool-distance", drag = " drag 100 100 244 100";
    Run({measure, "page 1" + drag, Scale(100), "page 2 click 300 200", measure, "page 2" + drag});
    EXPECT_EQ(LatestScale(2), 100) << "that was used last, where a page has none";
    Run({Scale(20), "command f-tool-keep-selected", measure, "page 1" + drag, "page 2" + drag, "page 1" + drag});
    EXPECT_EQ(LatestScale(1), 100);
    EXPECT_EQ(LatestScale(2), 20);
    // A choice for the tool counts once, wherever the next measure is.
    Run({"key Esc", Scale(50), "page 2" + drag, "page 1" + drag});
    EXPECT_EQ(LatestScale(2), 50);
    EXPECT_EQ(LatestScale(1), 100);
    // The two undos take away the last two measures, the one with 50 on page 2 and the one on page
    // 1. The file is therefore saved with 20 as the latest scale of page 2, and the reopened
    // document has to find it there.
    Run({"command f-tool-keep-selected", "key Ctrl+Z", "key Ctrl+Z", "command f-file-save"});
    Open(Read("document.pdf"), "again.pdf");
    Run({measure, "page 2" + drag});
    EXPECT_NEAR(LatestScale(2), 20, 1e-6);
}

// The second measure takes 50 from the first. Then the first, older one is selected and corrected
// to 100, and the third must follow that correction although the second still says 50.
TEST_F(SecondTouch, AScaleThatIsPutRightCountsForTheNextMeasure) {
    Open(PagesToAnnotate());
    const std::string measure = "command f-tool-distance";
    Run({measure, "page 1 drag 100 100 244 100", Scale(50), measure, "page 1 drag 100 50 244 50", "key Esc",
         "page 1 click 150 100", Scale(100), measure, "page 1 drag 100 20 244 20"});
    EXPECT_EQ(LatestScale(1), 100);
    // The first undo removes the third measure and the second one the correction, so 50 is again
    // the only scale on the page.
    Run({"key Ctrl+Z", "key Ctrl+Z", measure, "page 1 drag 100 20 244 20"});
    EXPECT_EQ(LatestScale(1), 50);
}

// A change of unit converts the ratio, so that 2.54 m to the inch becomes 254 cm to the inch. That
// is why each measure gets its unit before its number: in the other order the number just given
// would be converted.
TEST_F(SecondTouch, AnotherUnitSaysTheSameLengthInOtherWords) {
    Open(PagesToAnnotate());
    // Two inches at 1:100, and a wall of another plan beside it.
    Run({"command f-tool-distance", "page 1 drag 100 100 244 100", Unit(u"m"), Scale(2.54), "key Esc",
         "command f-tool-distance", "page 1 drag 100 50 244 50", Unit(u"ft"), Scale(10)});
    // 144 points are two inches, and at 2.54 m to the inch that makes 5.08 m. The check leaves the
    // number of decimals open.
    const std::u16string before = InfoOf(Shapes()[0]).contents;
    ASSERT_TRUE(before.starts_with(u"5.0") && before.ends_with(u" m")) << base::EncodeUtf8(before);
    // This drag spans both lines, at heights 100 and 50, so each unit below is chosen for two
    // measures with different scales.
    Run({"key Esc", "command f-tool-select-annot", "page 1 drag 20 160 380 20"});
    // Each round converts from the unit of the round before. 10 ft to the inch is 304.8 cm, then
    // 10 ft again, then 0.003048 km and 3.048 m. The list ends with m so that the words of the
    // first measure can be compared with those from the start.
    for (const auto& [unit, first, second] :
         {std::tuple{u"cm", 254.0, 304.8}, {u"ft", 8.3333, 10.0}, {u"km", 0.00254, 0.003048}, {u"m", 2.54, 3.048}}) {
        Run({Unit(unit)});
        // The tolerance is relative, because the ratios run from 0.00254 to 304.8 and one fixed
        // tolerance could not suit both.
        EXPECT_NEAR(Shapes()[0].style.scaleRatio, first, 1e-4 * first) << base::EncodeUtf8(unit);
        EXPECT_NEAR(Shapes()[1].style.scaleRatio, second, 1e-4 * second) << base::EncodeUtf8(unit);
    }
    EXPECT_EQ(InfoOf(Shapes()[0]).contents, before);
}

// The mark covers 40 to 160 across and 255 to 275 up. In the first case the double click at 166
// lies just beside it, on the typed text. In the second it lies on the mark and on the box above
// it. Both times the text must open, not the comment of the mark.
TEST_F(SecondTouch, ADoubleClickOpensWhatLiesOnTopAndNotWhatLiesNear) {
    const std::string marked =
        "/Annots[<</Subtype/Highlight/T(Ann)/Contents(Is this right?)/C[1 1 0]/Rect[40 255 160 275]"
        "/QuadPoints[40 275 160 275 40 255 160 255]>>]";
    const Steps cases[] = {{"command f-tool-typewriter", "page 1 click 162 272", "type No", "key Ctrl+Enter",
                            "page 1 click 166 264 double"},
                           {"command f-tool-textbox", "page 1 drag 60 272 130 240", "type No", "key Ctrl+Enter",
                            "page 1 click 70 264 double"}};
    for (const Steps& steps : cases) {
        // The place in the array gives each document its own name. This needs steps to be a
        // reference into cases; a copy would have an address elsewhere.
        Open(PagesToAnnotate(marked), std::to_string(&steps - cases) + ".pdf");
        Run(steps);
        Run({"key Ctrl+End", "type !", "key Ctrl+Enter", "page 1 click 300 100"});
        ASSERT_EQ(Shapes().size(), 2u);
        EXPECT_EQ(InfoOf(Shapes()[0]).contents, u"Is this right?");
        EXPECT_EQ(Shapes()[1].text, u"No!");
    }
    // This goes on in the document of the last case. The box there ends at 130, so 150 260 meets
    // the mark alone and the typed words go to its comment.
    Run({"page 1 click 150 260 double", "key Ctrl+End", "type Yes", "page 1 click 300 100"});
    EXPECT_EQ(InfoOf(Shapes()[0]).contents, u"Is this right?Yes") << "where nothing lies on the mark";
}

// The panel hands over a full state even when one field was chosen. If all of it were applied to a
// selection of several, the other fields would make the shapes alike, so each part gives the
// shapes different values first and checks that they survive.
TEST_F(SecondTouch, OneChoiceForSeveralChangesThatOneThing) {
    Open(PagesToAnnotate());
    for (const char* const box : {"page 1 drag 50 200 200 180", "page 1 drag 50 150 200 130"})
        Run({"command f-tool-textbox", box, "type Text", "key Ctrl+Enter", "key Esc"});
    const auto select = [] { Run({"key Esc", "page 1 click 100 190", "page 1 click 100 140 Ctrl+"}); };
    // Each row names an attribute that only the second box gets, and one that is then chosen for
    // both. The member pointers let the same steps run for either pair, once in the style and once
    // in the panel state.
    const struct {
        Change first, both;
        bool ToolStyle::*ofOne;
        bool ToolStyle::*ofBoth;
        bool FormatPanelState::*one;
        bool FormatPanelState::*two;
    } cases[] = {{Change::Italic, Change::Bold, &ToolStyle::italic, &ToolStyle::bold, &FormatPanelState::italic,
                  &FormatPanelState::bold},
                 {Change::Strikeout, Change::Underline, &ToolStyle::strikeout, &ToolStyle::underline,
                  &FormatPanelState::strikeout, &FormatPanelState::underline}};
    for (const auto& each : cases) {
        Run({"key Esc", "page 1 click 100 140",
             Choose(each.first, [&](FormatPanelState& state) { state.*each.one = true; })});
        select();
        Run({Choose(each.both, [&](FormatPanelState& state) { state.*each.two = true; })});
        const std::vector<Created> shapes = Shapes();
        EXPECT_TRUE(shapes[0].style.*each.ofBoth && shapes[1].style.*each.ofBoth);
        EXPECT_TRUE(!(shapes[0].style.*each.ofOne) && shapes[1].style.*each.ofOne);
    }
    // An indent is a step for each.
    Run({"key Esc", "page 1 click 100 140", Choose(Change::Indent, [](FormatPanelState& state) { state.indent = 2; })});
    select();
    // What counts is the difference from the number the panel showed, not the number itself: 0
    // becomes 1 and 2 becomes 3.
    Run({Choose(Change::Indent, [](FormatPanelState& state) { ++state.indent; })});
    EXPECT_EQ(Shapes()[0].style.indent, 1);
    EXPECT_EQ(Shapes()[1].style.indent, 3);
    Open(PagesToAnnotate(), "lines.pdf");
    Run({"command f-tool-line", "page 1 drag 50 200 200 200", "command f-tool-arrow", "page 1 drag 50 100 200 100",
         "key Esc", "page 1 click 100 200", "page 1 click 100 100 Ctrl+",
         Choose(Change::StartEnding, [](FormatPanelState& state) { state.startEnding = tavro::kEndingCircle; })});
    // The line had no ending and the arrow had an open head at its end. Choosing a start for both
    // must not carry the end of one over to the other.
    EXPECT_EQ(InfoOf(Shapes()[0]).endEnding, tavro::kEndingNone);
    EXPECT_EQ(InfoOf(Shapes()[1]).endEnding, tavro::kEndingOpenArrow);
    EXPECT_EQ(InfoOf(Shapes()[1]).startEnding, tavro::kEndingCircle);
    Run({"key Esc", "command f-tool-arrow", "page 1 drag 50 50 200 50"});
    EXPECT_EQ(InfoOf(Shapes().back()).endEnding, tavro::kEndingOpenArrow) << "a new arrow, after a line got a dot";
    // The counterpart: an arrow does lose its head when that very ending is chosen.
    Run({Choose(Change::EndEnding, [](FormatPanelState& state) { state.endEnding = tavro::kEndingNone; })});
    EXPECT_EQ(InfoOf(Shapes().back()).endEnding, tavro::kEndingNone);
}

// goesOn marks the one case where the width came from the text alone. There the box grows with
// more words. Where a drag or the file set the width, it stays and the longer text has to find
// room in height.
TEST_F(SecondTouch, ABoxKeepsTheWidthThatSomebodyGaveIt) {
    const std::string ofAnother =
        "/Annots[<</Subtype/FreeText/Rect[50 150 150 200]/Contents(Please ask Anna and Ben)/DA(0 g /Helv 12 Tf)"
        "/BS<</W 1>>>>]";
    const struct {
        const char* what;
        std::string entries;
        Steps making;
        bool goesOn = false;
    } cases[] = {
        {"text box",
         "",
         {"command f-tool-textbox", "page 1 drag 50 200 150 150", "type Please ask Anna and Ben", "key Ctrl+Enter"}},
        {"callout",
         "",
         {"command f-tool-callout", "page 1 drag 20 20 50 200", "type Please ask Anna and Ben, and Cem",
          "key Ctrl+Enter"}},
        {"made narrower",
         "",
         {"command f-tool-typewriter", "page 1 click 50 200", "type Please ask Anna and Ben", "key Ctrl+Enter",
          "page 1 click 60 192", "page 1 drag 198 192 120 192"}},
        {"of another program", ofAnother, {}},
        {"typed",
         "",
         {"command f-tool-typewriter", "page 1 click 50 200", "type Please ask Anna", "key Ctrl+Enter"},
         true}};
    for (const auto& [what, entries, making, goesOn] : cases) {
        SCOPED_TRACE(what);
        Open(PagesToAnnotate(entries), std::string(what) + ".pdf");
        Run(making);
        const PdfRect before = OnlyShape().Box();
        // The click is worked out from the box, as the cases put it in different places: 10 in
        // from the left edge and 8 below the top, since y grows upwards.
        Run({"key Esc",
             "page 1 click " + std::to_string(before.x0 + 10) + " " + std::to_string(before.y1 - 8) + " double",
             "key Ctrl+End", "type , and also Dora", "key Ctrl+Enter"});
        const PdfRect after = OnlyShape().Box();
        EXPECT_EQ(after.Width() > before.Width() + 30, goesOn) << after.Width();
        // The 400 is only a loose bound for the growing box, whose real test is the line above.
        // For the others, 3 points are allowed for rounding.
        EXPECT_NEAR(after.Width(), before.Width(), goesOn ? 400 : 3);
        EXPECT_TRUE(IsSeenWhole(OnlyShape()));
    }
}

TEST_F(SecondTouch, WhatIsWrittenIsSeenWholeWhateverIsDoneToIt) {
    // The shape is looked up inside a step, because it does not exist yet when the list of cases
    // is built. It is then held, so that the steps in more apply to it.
    const auto typed = [](const std::string& at, Steps more) {
        Steps steps{"command f-tool-typewriter",
                    "page 1 click " + at,
                    "type Typography again, gypsy",
                    "key Ctrl+Enter",
                    "key Esc",
                    [] { HoldShapesOf(Shapes().front().handles); }};
        steps.insert(steps.end(), more.begin(), more.end());
        return steps;
    };
    const auto align = [](int32_t side) {
        return Choose(Change::Align, [=](FormatPanelState& state) { state.alignment = side; });
    };
    const auto turn = [](double degrees) {
        return Choose(Change::Rotation, [=](FormatPanelState& state) { state.rotation = degrees; });
    };
    const std::string box = "page 1 drag 50 200 250 160",
                      words = "type Please ask Anna whether the second sum is right";
    const std::pair<const char*, Steps> cases[] = {
        {"larger", typed("50 200", {Size(24)})},
        {"near the right edge", typed("300 200", {Size(30)})},
        {"broken at the right edge, and larger", typed("350 200", {Size(40)})},
        {"right-aligned near the left edge", typed("20 200", {align(tavro::kFreeTextRight), Size(18)})},
        {"centred near the left edge", typed("20 200", {align(tavro::kFreeTextCenter), Size(24)})},
        {"near the lower edge", typed("50 20", {Size(40)})},
        {"turned near the upper edge", typed("20 290", {turn(90)})},
        {"turned and larger", typed("20 290", {turn(270), Size(24)})},
        {"a box that is made narrower",
         {"command f-tool-textbox", box, words, "key Ctrl+Enter", "page 1 click 60 190",
          "page 1 drag 250 180 130 180"}},
        {"a box that is made lower",
         {"command f-tool-textbox", box, words, "key Ctrl+Enter", "page 1 click 60 190",
          "page 1 drag 150 160 150 190"}},
        {"a box whose text is made larger",
         {"command f-tool-textbox", "page 1 drag 50 60 250 30", words, "key Ctrl+Enter", "page 1 click 60 50",
          Size(24)}},
        {"a signature near the right edge",
         {"command f-fs-sign-type", "page 1 click 350 100", "type Margarete Hollenstein", "key Ctrl+Enter"}},
    };
    for (const char* const entries : {"", "/Rotate 90"}) {
        for (const auto& [what, steps] : cases) {
            // The first letters of a name are thus a switch: the boxes and the signature run on
            // the unturned page only. Renaming a case can change where it runs.
            if (*entries && std::string_view(what).starts_with("a ")) continue;  // their places are others there
            SCOPED_TRACE(std::string(what) + entries);
            // The number is the code of the first character, 0 for the empty string and 47 for the
            // slash, which keeps the two documents of a case apart.
            Open(PagesToAnnotate(entries), std::string(what) + std::to_string(*entries) + ".pdf");
            Run(steps);
            EXPECT_TRUE(IsSeenWhole(OnlyShape()));
            const bool isSignature = OnlyShape().kind == ToolKind::FsSignType;
            // A text folded into a very narrow column could also be seen whole. The limit on lines
            // and the check for broken words rule that out.
            EXPECT_LE(LayoutOf(OnlyShape(), OnlyShape().Box().Width()).lines.size(), isSignature ? 1u : 9u);
            EXPECT_FALSE(BreaksTypedWords(OnlyShape()));
        }
    }
}

// The editor, which measures in pixels, may find that there is no room.
TEST_F(SecondTouch, ASignatureStaysInOneLineWhereItJustFits) {
    Open(PagesToAnnotate("/Rotate 270"));
    // Each signature starts 30 further along and 2 lower than the last, so the room left and the
    // rounding to pixels differ from place to place. Ctrl+A lets the typed name replace any text
    // the editor opens with.
    for (int place = 0; place < 12; ++place) {
        Run({"command f-fs-sign-type",
             "page 1 click " + std::to_string(30 + 30 * place) + " " + std::to_string(274 - 2 * place), "key Ctrl+A",
             "type Margarete Hollenstein", "key Ctrl+Enter", "key Esc"});
        const Created last = Shapes().back();
        EXPECT_EQ(LayoutOf(last, last.Box().Width()).lines.size(), 1u) << place;
    }
}

TEST_F(SecondTouch, InASmallViewTextLandsWhereItWasClicked) {
    Open(PagesToAnnotate());
    SetZoom(0.3F);
    Run({"command f-tool-typewriter", "page 1 click 100 150", "type Paid on 3 March", "key Ctrl+Enter"});
    // The box must hold the clicked height of 150, reach above 160 and stay under 20 high, which
    // leaves room for little more than one line.
    const PdfRect box = OnlyShape().Box();
    EXPECT_LT(box.y0, 150);
    EXPECT_GT(box.y1, 160);
    EXPECT_LT(box.Height(), 20);
}

TEST_F(SecondTouch, InATurnedViewMarksStandUprightAndAreArrangedAsTheyAreSeen) {
    for (const bool toRight : {true, false}) {
        SCOPED_TRACE(toRight);
        Open(PagesToAnnotate(), toRight ? "right.pdf" : "left.pdf");
        Run({toRight ? "command rotate-view-right" : "command rotate-view-left", "command f-fs-check",
             "page 1 click 200 150"});
        // The knee of a tick is its lowest point, here at the right edge of the page or at the left one.
        const std::vector<float> tick = InfoOf(OnlyShape()).strokes[0];
        // A stroke is a flat list of x and y, so index 2 is the x of the second point, the knee.
        // Turned to the right, the right edge of the page is at the bottom of the view, so the
        // knee has the greatest x; turned to the left, the smallest.
        EXPECT_EQ(tick[2] > std::max(tick[0], tick[4]), toRight);
        EXPECT_EQ(tick[2] < std::min(tick[0], tick[4]), !toRight);
        const PdfRect box = OnlyShape().Box();
        EXPECT_NEAR(CentreOf(box).x, 200, 1.5);
        EXPECT_NEAR(CentreOf(box).y, 150, 1.5);
        Run({Choose(Change::MarkSize, [](FormatPanelState& state) { state.markSize = 40; })});
        EXPECT_TRUE(IsAbout(OnlyShape().Box(), {180, 130, 220, 170}));
        EXPECT_EQ(InfoOf(OnlyShape()).strokes[0][2] > 200, toRight);
        // One undo for the size and one for the tick leave an empty page, so the rectangles below
        // are shapes 0 and 1.
        Undo();
        Undo();
        Run({"command f-tool-rectangle", "page 1 drag 100 100 120 120", "command f-tool-rectangle",
             "page 1 drag 200 200 220 220", "key Esc", "page 1 click 100 110", "page 1 click 200 210 Ctrl+",
             Choose(
                 Change::Arrange, [](FormatPanelState&) {}, kAlignLeft)});
        const std::vector<Created> shapes = Shapes();
        // The left side of the view is the lower edge of the page in one turn and its upper edge
        // in the other. Both rectangles are 20 high, so y0 agrees in either case, while the
        // distance of 100 along x stays.
        EXPECT_NEAR(shapes[0].Box().y0, shapes[1].Box().y0, 1.5) << "one below the other";
        EXPECT_NEAR(shapes[1].Box().x0 - shapes[0].Box().x0, 100, 1.5);
    }
}

TEST_F(SecondTouch, ACalloutPointsAtItsPlaceWhileItsBoxIsMovedAndAtAnotherWhenItsTipIsDragged) {
    Open(PagesToAnnotate());
    Run({"command f-tool-callout", "page 1 drag 60 60 160 120", "type Here", "key Ctrl+Enter", "key Esc"});
    const PdfRect box = OnlyShape().Box();
    const PdfPt centre = CentreOf(box);
    // The steps take whole numbers here, so a drag can be off by up to half a point at each end.
    // The tolerance of 2 below covers that.
    const auto text = [](double x, double y) {
        return std::to_string(std::lround(x)) + " " + std::to_string(std::lround(y));
    };
    Run({"page 1 drag " + text(centre.x, centre.y) + " " + text(centre.x + 40, centre.y + 60)});
    EXPECT_TRUE(IsAbout(OnlyShape().Box(), tavro::Matrix::Translate(40, 60).Apply(box), 2));
    // The first point is the tip. It stays at 60 60 while the box moves by 40 and 60; the next
    // drag takes the tip alone and leaves the box.
    EXPECT_LT(PointDistance(OnlyShape().points[0], {60, 60}), 2);
    Run({"page 1 drag 60 60 100 40"});
    EXPECT_TRUE(IsAbout(OnlyShape().Box(), tavro::Matrix::Translate(40, 60).Apply(box), 2));
    EXPECT_LT(PointDistance(OnlyShape().points[0], {100, 40}), 2);
    Run({"key Ctrl+Z", "key Ctrl+Z"});
    EXPECT_LT(PointDistance(OnlyShape().points[0], {60, 60}), 2);
    EXPECT_TRUE(IsAbout(OnlyShape().Box(), box));
}

TEST_F(SecondTouch, ATextBoxStandsAsItsPictureShowsItWhenItIsTouched) {
    // The annotation has no entry for a turn. Only the matrix of its picture turns the text, by 90
    // degrees, which the /Rotate of the page undoes for the reader. Hence rotation 0 and a width
    // of 150, though the Rect is 30 wide.
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 400]/Rotate 90/Annots[4 0 R]>>",
                   "<</F 4/Subtype/FreeText/Rect[100 100 130 250]/Contents(A text box)/DA(0 g /Helv 12 Tf)"
                   "/BS<</W 0>>/AP<</N 5 0 R>>>>",
                   PdfStreamText("BT /F 12 Tf 3 15 Td (A text box) Tj ET",
                                 "/Subtype/Form/BBox[0 0 150 30]/Matrix[0 1 -1 0 0 0]"
                                 "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>")}));
    Run({[] { HoldShapesOf(Shapes().front().handles); },
         Choose(Change::Bold, [](FormatPanelState& state) { state.bold = true; })});
    EXPECT_EQ(OnlyShape().style.rotation, 0);
    EXPECT_NEAR(OnlyShape().Box().Width(), 150, 2);
    EXPECT_EQ(LayoutOf(OnlyShape(), OnlyShape().Box().Width()).lines.size(), 1u);
    // Each change is undone before the next, so that every one of them starts from the picture in
    // the file.
    Undo();
    Run({Choose(Change::Opacity, [](FormatPanelState& state) { state.opacity = 50; })});
    EXPECT_EQ(OnlyShape().style.rotation, 0) << "a faded picture stands in another one";
    Undo();
    ASSERT_TRUE(ChangeText(OnlyShape().Handle(), u"Another text"));
    EXPECT_EQ(OnlyShape().style.rotation, 0);
    Run({"command f-file-save"});
    Open(Read("document.pdf"), "again.pdf");
    EXPECT_EQ(OnlyShape().style.rotation, 0);
}

TEST_F(SecondTouch, WhatOthersDrewIsChangedInWhatWasChosen) {
    Open(
        PagesToAnnotate("/Annots[<</Subtype/Square/Rect[50 50 100 100]/C[0 0 1]/IC[1 1 0]/BS<</W 0>>>>"
                        "<</Subtype/Line/Rect[45 145 205 155]/L[50 150 200 150]/C[0 0 1]/IC[0 0 1]/BS<</W 2>>"
                        "/LE[/None/ClosedArrow]>>]"));
    // The index is fixed when the list is built, but the shape is looked up when the step runs.
    const auto select = [](size_t index) { return [=] { HoldShapesOf(Shapes()[index].handles); }; };
    Run({select(0), Choose(Change::LineWidth, [](FormatPanelState& state) { state.lineWidth = 3; })});
    EXPECT_EQ(PixelAt(1, 50, 75), RGB(0, 0, 255)) << "a box without a line gets one";
    Run({select(1), Choose(Change::StrokeColor, [](FormatPanelState& state) { state.lineColour = 0x00FF00; })});
    // Line and interior were both blue in the file, so the interior follows the new colour of the
    // line.
    EXPECT_EQ(InfoOf(Shapes()[1]).interiorColor, 0x00FF00) << "the head of an arrow has its colour";
}

TEST_F(SecondTouch, EndsOfLinesAreFilledOrOpenAsTheyWereDrawn) {
    // The second one is as this program wrote them for long: its picture alone says that the end is filled.
    const std::string line = "/C[0 0 1]/BS<</W 3>>/LE[/Circle/None]";
    // Both lines have the same entries and no /IC. The picture of the second paints its dot with
    // the operator b, which fills as well as strokes, so only that one may get an interior in the
    // new colour.
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 400]/Annots[4 0 R 5 0 R]>>",
                   "<</F 4/Subtype/Line/Rect[40 90 210 110]/L[50 100 200 100]" + line + ">>",
                   "<</F 4/Subtype/Line/Rect[40 140 210 160]/L[50 150 200 150]" + line + "/AP<</N 6 0 R>>>>",
                   PdfStreamText("0 0 1 RG 0 0 1 rg 3 w 50 150 m 200 150 l S 45 145 10 10 re b",
                                 "/Subtype/Form/BBox[40 140 210 160]/TavroGenerated true")}));
    const auto select = [](size_t index) { return [=] { HoldShapesOf(Shapes()[index].handles); }; };
    const auto green = Choose(Change::StrokeColor, [](FormatPanelState& state) { state.lineColour = 0x00FF00; });
    const auto dot = Choose(Change::StartEnding, [](FormatPanelState& s) { s.startEnding = tavro::kEndingCircle; });
    Run({select(0), green, select(1), green});
    EXPECT_EQ(InfoOf(Shapes()[0]).interiorColor, kNoColor);
    EXPECT_EQ(InfoOf(Shapes()[1]).interiorColor, 0x00FF00);
    Run({"command f-tool-line", "page 1 drag 50 200 200 200", dot});
    EXPECT_EQ(InfoOf(Shapes()[2]).interiorColor, Shapes()[2].Color()) << "as the panel shows it";
}

TEST_F(SecondTouch, FeetAndInchesAreRoundedTogether) {
    // 192 points at 0.083333 ft each give 15.999936 ft. Rounding feet and inches separately would
    // make 15 ft and 11.9992 in, written as 15 ft 12 in. The change of colour must leave the words
    // as they were.
    Open(
        PagesToAnnotate("/Annots[<</Subtype/Line/Rect[90 90 310 110]/L[100 100 292 100]/C[0 0 1]/BS<</W 1>>"
                        "/IT/LineDimension/Contents(16 ft 0 in)/Measure<</Type/Measure/Subtype/RL/R(1 in = 6 ft)"
                        "/X[<</U(ft)/C 0.083333>>]/D[<</U(ft)/C 1/F/R/D 1>><</U(in)/C 12/F/D/D 1>>]"
                        "/A[<</U(sq ft)/C 1>>]>>>>]"));
    Run({[] { HoldShapesOf(Shapes().front().handles); },
         Choose(Change::StrokeColor, [](FormatPanelState& state) { state.lineColour = 0x00FF00; })});
    EXPECT_EQ(InfoOf(OnlyShape()).color, 0x00FF00);
    EXPECT_EQ(InfoOf(OnlyShape()).contents, u"16 ft 0 in");
}

// The annotation is given as bare entries, starting with a slash. Its Rect should equal the BBox
// here, 90 90 310 210, so that the picture is not scaled and the drawing can use the coordinates
// of the page.
std::string PageWith(const std::string& annotation, const std::string& drawing, const std::string& font = "Helvetica") {
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                     "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Annots[4 0 R]>>",
                     "<</F 4" + annotation + "/AP<</N 5 0 R>>>>",
                     PdfStreamText(drawing,
                                   "/Subtype/Form/BBox[90 90 310 210]/Resources<</Font<</F<</Type/Font"
                                   "/Subtype/TrueType/Encoding/WinAnsiEncoding/BaseFont/" +
                                       font + ">>>>>>")});
}

TEST_F(SecondTouch, HandwritingStaysSmoothInAnotherColourAndWidth) {
    Open(PageWith("/Subtype/Ink/Rect[90 90 310 210]/C[0 0 1]/BS<</W 2>>/InkList[[100 100 200 175 300 100]]",
                  "0 0 1 RG 2 w 100 100 m 100 200 300 200 300 100 c S"));
    // This point is on the curve at a quarter of its way. The straight line between the first two
    // points of the InkList passes x 131.25 at about 123, so the pixel is coloured only if the
    // curve is kept.
    ASSERT_EQ(PixelAt(1, 131.25F, 156.25F), RGB(0, 0, 255));
    Run({[] { HoldShapesOf(Shapes().front().handles); },
         Choose(Change::StrokeColor, [](FormatPanelState& state) { state.lineColour = 0x00FF00; }),
         Choose(Change::LineWidth, [](FormatPanelState& state) { state.lineWidth = 6; })});
    EXPECT_EQ(InfoOf(OnlyShape()).color, 0x00FF00);
    EXPECT_EQ(InfoOf(OnlyShape()).borderWidth, 6);
    EXPECT_EQ(PixelAt(1, 131.25F, 156.25F), RGB(0, 255, 0));
    EXPECT_EQ(PixelAt(1, 200, 177), RGB(0, 255, 0)) << "wider";
}

TEST_F(SecondTouch, ATextBoxStaysOneWhateverNameItsFontHasInTheFile) {
    // The first name is the family as /DS gives it, the second the BaseFont of the picture, with a
    // subset tag or a style added in places. They must count as the same font, or the box would be
    // taken for a mere picture.
    const std::pair<const char*, const char*> names[] = {{"Arial", "ArialMT"},
                                                         {"Arial", "ABCDEF+Arial-BoldMT"},
                                                         {"Times New Roman", "TimesNewRomanPSMT"},
                                                         {"Courier New", "CourierNewPSMT"}};
    for (const auto& [family, inFile] : names) {
        Open(PageWith("/Subtype/FreeText/Rect[90 90 310 210]/Contents(Who has the key?)/DA(0 g /T 12 Tf)/DS(font: '" +
                          std::string(family) + "' 12pt)",
                      "BT 0 g /F 12 Tf 95 190 Td (Who has the key?) Tj ET", inFile),
             std::string(inFile) + ".pdf");
        EXPECT_FALSE(OnlyShape().isPicture) << inFile;
        EXPECT_TRUE(tavro::pdfKeepsTextLook(ActiveDocument(), OnlyShape().Handle())) << inFile;
    }
}

TEST_F(SecondTouch, AClickWithAPenLeavesADot) {
    Open(PagesToAnnotate());
    Run({"command f-fs-sign-draw", "page 1 click 200 100"});
    EXPECT_TRUE(Shapes().empty()) << "no signature begins with one";
    // Once a stroke is there, a click adds a dot to the same signature, so Enter leaves one shape
    // with two strokes.
    Run({"page 1 drag 100 100 110 80 120 100", "page 1 click 110 130", "key Enter"});
    EXPECT_EQ(InfoOf(OnlyShape()).strokes.size(), 2u);
    EXPECT_NE(PixelAt(1, 110, 130), kPaper);
    Run({"command f-fs-sign-draw", "page 1 drag 200 100 210 80 220 100", "wait 2700", "page 1 click 210 70",
         "page 1 click 300 130"});
    // The three are the first signature, the second one and the dot set close to it after the
    // wait. The click at 300 130 is too far off and adds nothing.
    EXPECT_EQ(Shapes().size(), 3u) << "a late dot on its i, and none elsewhere";
}

TEST_F(SecondTouch, InitialsMakeRoomForEachOtherBeforeASignatureGoes) {
    // The list is emptied first, as the counts below depend on what is already kept.
    SaveFsSignatures({});
    AddFsSignature(SignatureKind::Typed, u"Margarete", {});
    for (int i = 0; i < 12; ++i) AddFsSignature(SignatureKind::Drawn, {}, {{0, 0}, {10.0 + i, 10}});
    const std::vector<FsSignature> kept = LoadFsSignatures();
    // Thirteen were added and ten remain. The typed one is the oldest, yet three drawn ones had to
    // go instead. The newest comes first, and the last drawn one ends at 10 + 11 = 21.
    EXPECT_EQ(kept.size(), 10u);
    EXPECT_EQ(kept.back().text, u"Margarete");
    EXPECT_EQ(kept.front().points.back().x, 21) << "the newest";
}

}  // namespace
}  // namespace rireriredor::tools
