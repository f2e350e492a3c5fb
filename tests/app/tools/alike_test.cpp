/*
 * Uses the annotation tools and the format panel on annotations written out as PDF source and on
 * ones drawn by the tools, and compares the results. WithAppearance makes a page with one
 * annotation whose picture may say something else than its entries. Tests select it, change it
 * through Choose, and read the outcome from the engine's entries, from pixels or from the text of
 * the saved file. The tool in hand and its style outlast a document, so cases that share a test
 * put them back or undo their work. The calls of Undo rely on one history step for each gesture or
 * panel change.
 */
#include <regex>

// It makes no difference who made an annotation, and when; and what somebody drew stays as it was drawn.

#include "annotating.h"
#include "app/tools/editing/shape_edits.h"
#include "app/tools/format/format_commands.h"
#include "app/tools/format/panel_state.h"
#include "app/tools/settings/tool_settings.h"
#include "engine/api/annotations.h"
#include "platform/base/files.h"
#include "platform/base/system_fonts.h"
#include "platform/ui/input_method_testing.h"

namespace rireriredor::tools {
namespace {

// Adds steps that stand for the user's hand in the format panel. They can be mixed with written
// steps in one Run and act on whatever is selected when their turn comes.
class Alike : public Annotating {
  protected:
    // A change in the format panel.
    static driver::Step Choose(FormatChange change, const std::function<void(FormatPanelState&)>& set) {
        // Everything is captured by value, because the step runs later, when the arguments of
        // Choose are gone.
        return [=] {
            FormatPanelState state;
            // The state is first filled from the selection, so the one field that is set
            // afterwards is the difference that the command finds.
            FillFormatPanelState(state);
            set(state);
            OnFormatCommand(change, 0, state);
        };
    }
    static driver::Step Colour(int32_t colour) {
        return Choose(FormatChange::StrokeColor, [=](FormatPanelState& state) { state.lineColour = colour; });
    }
    static driver::Step Opacity(int32_t percent) {
        return Choose(FormatChange::Opacity, [=](FormatPanelState& state) { state.opacity = percent; });
    }
    // The order is that of Shapes(). Comparing two results by index therefore needs the same
    // shapes to exist at both times.
    static std::vector<PdfRect> Boxes() {
        std::vector<PdfRect> boxes;
        for (const Created& shape : Shapes()) boxes.push_back(ShapeBounds(shape));
        return boxes;
    }
    // What the page shows of an annotation, apart from where it stands.
    std::string TextAfterSaving() {
        // The text is read from the file on disk, so without saving it would be that of the last
        // save. The name is fixed, so the document must have been opened as document.pdf.
        Run({"command f-file-save"});
        return TextOfPdf(Path("document.pdf"));
    }
};

// Objects are numbered by their place in the list: 3 is the page, 4 the annotation and 5 its
// picture. If the bounds equal the annotation's Rect, the picture's coordinates are those of the
// page, and tests can look for its ink at the points where it is drawn. The picture can use /F for
// Helvetica and /B for its bold face.
std::string WithAppearance(const std::string& annotation, const std::string& drawing, const std::string& bounds) {
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                     "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Annots[4 0 R]>>",
                     "<</F 4" + annotation + "/AP<</N 5 0 R>>>>",
                     PdfStreamText(drawing, "/Subtype/Form/BBox" + bounds +
                                                "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"
                                                "/B<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>>>>>")});
}

// The sides are 200 and 100 points at 0.03535534 m to the point. Squared, that is 0.00125 sq m,
// and 20000 times this gives the 25.00 of the label.
const std::string kArea = WithAppearance(
    "/Subtype/Polygon/IT/PolygonDimension/Rect[95 95 305 205]/Vertices[100 100 300 100 300 200 100 200]/C[0 0 1]"
    "/BS<</W 2>>/Contents(25.00 sq m)/Measure<</Type/Measure/Subtype/RL/R(1)/X[<</U(m)/C 0.03535534>>]"
    "/D[<</U(m)/C 1>>]/A[<</U(sq m)/C 1/D 100>>]>>",
    "0 0 1 RG 2 w 100 100 m 300 100 l 300 200 l 100 200 l s BT /F 14 Tf 0 0 1 rg 170 145 Td (25.00 sq m) Tj ET",
    "[95 95 305 205]");
// The picture shows the last words in red. Neither the plain nor the rich text mentions that
// colour, so drawing from the entries would lose it.
const std::string kRichText = WithAppearance(
    "/Subtype/FreeText/Rect[100 100 300 160]/Contents(Please check not later)/DA(0 g /Helv 12 Tf)/C[1 1 0.8]"
    "/RC(<?xml version=\"1.0\"?><body><p><span>Please check </span><span style=\"font-weight:bold\">not later</span>"
    "</p></body>)",
    "1 1 0.8 rg 100 100 200 60 re f BT 0 g /F 12 Tf 105 140 Td (Please check ) Tj 1 0 0 rg /B 12 Tf (not later) Tj ET",
    "[100 100 300 160]");
// The stroke is a filled outline that changes in width, while the entries know a line of a
// constant 6 points.
const std::string kTablet = WithAppearance(
    "/Subtype/Ink/Rect[100 100 300 160]/C[0 0 1]/BS<</W 6>>/InkList[[100 120 150 145 200 110 250 115 300 135]]",
    "q 0 0 1 rg 100 120 m 150 160 200 80 300 140 c 300 130 l 200 70 150 140 100 116 c f Q", "[100 100 300 160]");
// The entries name yellow and the picture is a green tick.
const std::string kTick = WithAppearance("/Subtype/Text/Name/Check/Rect[150 150 170 170]/C[1 1 0]",
                                         "0 0.6 0 RG 3 w 152 160 m 158 153 l 168 168 l S", "[150 150 170 170]");

// There are no Contents, so the word exists in the picture alone.
const std::string kUnsaidWord = WithAppearance("/Subtype/FreeText/Rect[100 100 300 160]/DA(0 g /Helv 60 Tf)",
                                               "BT 0 g /F 60 Tf 105 110 Td (I) Tj ET", "[100 100 300 160]");
// The entries ask for red letters where the picture has black ones.
const std::string kOtherColour =
    WithAppearance("/Subtype/FreeText/Rect[100 100 300 160]/DA(1 0 0 rg /Helv 60 Tf)/Contents(I)",
                   "BT 0 g /F 60 Tf 105 110 Td (I) Tj ET", "[100 100 300 160]");

TEST_F(Alike, SelectedShapesMoveTogetherAndBackInOneStepWhoeverMadeThem) {
    Open(
        PagesToAnnotate("/Annots[<</Subtype/Square/Rect[50 50 100 100]/C[0 0 1]>>"
                        "<</Subtype/Line/Rect[150 50 200 100]/L[155 55 195 95]/C[0 0 1]>>]"));
    // Together with the two shapes from the file this makes four: an oval and a stamp are added,
    // and the drag with the selection tool goes around them all.
    Run({"command f-tool-oval", "page 1 drag 220 50 270 100", "command f-tool-stamp 5", "page 1 click 60 180",
         "command f-tool-select-annot", "page 1 drag 20 200 300 20"});
    const std::vector<PdfRect> before = Boxes();
    ASSERT_EQ(Controller().multiSelection.size(), 4u);
    // The drag starts on the top of the oval's outline, which is at (245, 100), and takes the
    // other three shapes along by (20, 60).
    Run({"page 1 drag 245 100 265 160"});
    const std::vector<PdfRect> after = Boxes();
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_TRUE(IsAbout(after[i], tavro::Matrix::Translate(20, 60).Apply(before[i]))) << i;
    Run({Colour(0x0000FF)});
    // A stamp is exempt, as its colour is not expected to follow the panel.
    for (const Created& shape : Shapes())
        EXPECT_EQ(InfoOf(shape).type == tavro::kTypeStamp || shape.Color() == 0x0000FF, true);
    // One step takes back the colour of all the shapes, the other their move.
    Undo();
    Undo();
    for (size_t i = 0; i < before.size(); ++i) EXPECT_TRUE(IsAbout(Boxes()[i], before[i], 0.01)) << i;
    Run({"key Ctrl+X"});
    EXPECT_TRUE(Shapes().empty());
    Undo();
    EXPECT_EQ(Shapes().size(), 4u);
}

TEST_F(Alike, AClickWithoutAToolSelectsWhatAnotherProgramMade) {
    Open(
        PagesToAnnotate("/Annots[<</Subtype/Highlight/Rect[40 255 160 275]/QuadPoints[40 275 160 275 40 255 160 255]"
                        "/C[1 1 0]>><</Subtype/Square/Rect[50 50 100 100]/C[0 0 1]>>]"));
    Run({"page 1 click 100 265", Colour(0x00FF00)});
    EXPECT_EQ(InfoOf(Shapes()[0]).color, 0x00FF00);
    Run({"page 1 click 50 75 right", "press Delete"});
    EXPECT_EQ(Shapes().size(), 1u);
}

TEST_F(Alike, ADrawingToolDrawsOnTheLineOfAnotherShape) {
    Open(PagesToAnnotate());
    // The distance starts at (150, 150), a corner of the polygon. With a drawing tool in hand this
    // has to begin a new line and must not drag the corner away, so the polygon's bounds are
    // checked as well.
    Run({"command f-tool-area-polygon", "page 1 click 50 50", "page 1 click 150 50", "page 1 click 150 150",
         "page 1 click 50 150 double", "command f-tool-distance", "page 1 drag 150 150 250 150"});
    ASSERT_EQ(Shapes().size(), 2u);
    EXPECT_TRUE(IsAbout(BoundsOf(Shapes()[0].points), {50, 50, 150, 150}));
    EXPECT_TRUE(IsAbout(BoundsOf(Shapes()[1].points), {150, 150, 250, 150}));
}

TEST_F(Alike, APictureThatSaysMoreThanItsEntriesFadesAndStretchesButIsNotDrawnAnew) {
    // The last field tells whether a new colour is refused. The area is the one case that is not,
    // and there no colour is tried, so the loop goes straight to the fading.
    const struct {
        const char* name;
        const std::string& pdf;
        const char* click;
        PdfPt inside;  // where the picture has colour
        bool isRefused;
    } cases[] = {{"area", kArea, "page 1 click 100 150", {100, 120}, false},
                 {"rich text", kRichText, "page 1 click 200 110", {200, 105}, true},
                 {"unsaid word", kUnsaidWord, "page 1 click 200 110", {113, 125}, true},
                 {"other colour", kOtherColour, "page 1 click 200 110", {113, 125}, true},
                 {"tablet", kTablet, "page 1 click 150 130", {110, 121}, true},
                 {"tick", kTick, "page 1 click 160 160", {158, 153.5}, true}};
    for (const auto& [name, pdf, click, inside, isRefused] : cases) {
        SCOPED_TRACE(name);
        Open(pdf, std::string(name) + ".pdf");
        const COLORREF before = PixelAt(1, static_cast<float>(inside.x), static_cast<float>(inside.y));
        // If the point were bare paper from the start, the comparisons below would say nothing.
        ASSERT_NE(before, kPaper);
        if (isRefused) {
            Run({"command f-tool-select-annot", click, Colour(0x00FF00), "expect cannot be restyled", "press OK"});
            EXPECT_EQ(PixelAt(1, static_cast<float>(inside.x), static_cast<float>(inside.y)), before);
            // A refusal must not leave an edit behind, even one without a visible effect.
            EXPECT_FALSE(IsDocumentDirty());
        } else {
            Run({"command f-tool-select-annot", click});
        }
        // Taken from the file before the fading. If the picture were written anew from the
        // entries, its words would change, as with the word that has no Contents, and the texts
        // would differ after saving.
        const std::string text = TextOfPdf(Path(std::string(name) + ".pdf"));
        Run({Opacity(50), "command f-file-save"});
        // At half opacity the pixel lies between its old colour and the paper, so it may equal
        // neither.
        EXPECT_NE(PixelAt(1, static_cast<float>(inside.x), static_cast<float>(inside.y)), before);
        EXPECT_NE(PixelAt(1, static_cast<float>(inside.x), static_cast<float>(inside.y)), kPaper);
        EXPECT_EQ(TextOfPdf(Path(std::string(name) + ".pdf")), text);
    }
}

TEST_F(Alike, WordsThatOnlyAPictureKnowsAreThereToBeChanged) {
    Open(WithAppearance("/Subtype/FreeText/Rect[100 100 300 160]/DA(0 g /Helv 12 Tf)",
                        "BT /F 12 Tf 102 138 Td (Ple) Tj (ase) Tj 45 0 Td (check) Tj -45 -14 Td (this) Tj ET",
                        "[100 100 300 160]"));
    // The pieces are joined by their positions. The first two follow each other without a move and
    // form one word; a move of 45 to the right on the same line makes a space; 14 down and back to
    // the left makes a new line.
    EXPECT_EQ(InfoOf(OnlyShape()).contents, u"Please check\nthis");
    Run({"page 1 click 150 142 double", "key Ctrl+End", "type !", "key Ctrl+Enter"});
    EXPECT_EQ(InfoOf(OnlyShape()).contents, u"Please check\nthis!");
}

TEST_F(Alike, ItIsSaidBeforeATextLosesALookThatOnlyItsPictureHas) {
    Open(kRichText);
    // The text has bold and red words, so opening it for typing brings up the question first. No
    // has to leave the document unchanged.
    Run({"page 1 click 200 140 double", "expect look alike", "press No"});
    EXPECT_FALSE(IsDocumentDirty());
}

TEST_F(Alike, FadingAndStretchingKeepWhatAnotherProgramDrew) {
    // The second point of each case would get colour if the entries were drawn. Dashes of 40 with
    // gaps of 20 from x = 100 leave 140 to 160 empty, which includes 150. The red area begins at
    // 110, so (102, 125) is bare although it lies within the Rect. The ink is an arc, whereas
    // (125, 125) is the middle of the straight line between its first two points.
    const struct {
        std::string annotation, drawing;
        PdfPt ink, gap;  // as it was drawn, and nowhere else
    } cases[] = {{"/Subtype/Line/Rect[90 90 310 160]/L[100 105 300 105]/C[0 0 1]/BS<</W 4>>",
                  "0 0 1 RG 4 w [40 20] 0 d 100 105 m 300 105 l S",
                  {120, 105},
                  {150, 105}},
                 {"/Subtype/Square/Rect[90 90 310 160]/C[0 0 0]/IC[1 0 0]/BS<</W 4>>",
                  "1 0 0 rg 110 110 80 30 re f",
                  {115, 115},
                  {102, 125}},
                 {"/Subtype/Ink/Rect[90 90 310 160]/InkList[[100 100 150 150 200 100]]/C[0 0 1]/BS<</W 3>>",
                  "0 0 1 RG 3 w 100 100 m 100 140 120 150 150 150 c 180 150 200 140 200 100 c S",
                  {113.75, 140},
                  {125, 125}}};
    for (const auto& [annotation, drawing, ink, gap] : cases) {
        SCOPED_TRACE(annotation);
        const auto at = [](PdfPt point) {
            return PixelAt(1, static_cast<float>(point.x), static_cast<float>(point.y));
        };
        Open(WithAppearance(annotation, drawing, "[90 90 310 160]"),
             std::to_string(&annotation - &cases[0].annotation) + ".pdf");
        const COLORREF before = at(ink);
        ASSERT_NE(before, kPaper);
        Run({[] { SelectShapes(Shapes()); }, Opacity(50)});
        EXPECT_NE(at(ink), before);
        EXPECT_NE(at(ink), kPaper);
        EXPECT_EQ(at(gap), kPaper);
        Run({Opacity(100)});
        // The former pixel comes back exactly, so fading does not alter the drawing for good.
        EXPECT_EQ(at(ink), before);
        // Half as large again, from the lower left corner on.
        const tavro::AnnotSnapshot old = tavro::pdfSnapshotAnnot(ActiveDocument(), OnlyShape().Handle());
        {
            const EditScope scope(u"Resize", 1);
            // The last two numbers are width and height: the Rect of 220 by 70 becomes 330 by 105.
            tavro::pdfSetAnnotRect(ActiveDocument(), OnlyShape().Handle(), 60, 60, 330, 105);
        }
        // Does the same to a point: (120, 105) is 30 and 15 from the old corner and goes to (105,
        // 82.5).
        const auto stretched = [](PdfPt point) { return PdfPt{60 + 1.5 * (point.x - 90), 60 + 1.5 * (point.y - 90)}; };
        EXPECT_EQ(at(stretched(ink)), before);
        EXPECT_EQ(at(stretched(gap)), kPaper);
        const EditScope scope(u"Resize", 1);
        // Puts the old size back. The steps after the loop work on the last case and count on its
        // original coordinates.
        tavro::pdfRestoreAnnotSnapshot(ActiveDocument(), old);
    }
    // From the corner on, which stands where the stroke ends, half as large again.
    Run({"command f-tool-select-annot", "page 1 click 125 125", "page 1 drag 200 150 250 175", "key Esc"});
    // The arc went through (113.75, 140), which is 13.75 and 40 from the corner (100, 100). That
    // corner stays, and 1.5 times these distances lead to (120.625, 160).
    EXPECT_NE(PixelAt(1, 100 + 1.5f * 13.75f, 100 + 1.5f * 40), kPaper);
}

// Between the few points of a stroke other programs draw curves.
TEST_F(Alike, HandwritingIsTakenWhereItIsSeen) {
    // The listed points lie on a straight line at y = 100, while the curve rises to (200, 175) at
    // its middle. A click there must hit, and one at (200, 150), between the two, must not.
    const std::string ink =
        WithAppearance("/Subtype/Ink/Rect[90 90 310 310]/InkList[[100 100 200 100 300 100]]/C[0 0 1]/BS<</W 2>>",
                       "0 0 1 RG 2 w 100 100 m 100 200 300 200 300 100 c S", "[90 90 310 310]");
    for (const std::string turn : {"0", "90"}) {
        // Puts the page's rotation in front of its MediaBox. The clicks stay in page coordinates,
        // so the same points must work on a turned page.
        Open(std::regex_replace(ink, std::regex("/MediaBox"), "/Rotate " + turn + "/MediaBox"), turn + ".pdf");
        Run({"page 1 click 200 150"});
        EXPECT_FALSE(Controller().selected) << "nothing is seen there";
        Run({"page 1 click 200 175"});
        ASSERT_TRUE(Controller().selected);
        Run({"key Delete"});
        EXPECT_TRUE(Shapes().empty());
    }
}

TEST_F(Alike, AMeasurementOfAnotherProgramKeepsItsUnitsItsPlaceAndItsLabel) {
    // One point counts 0.5. The line of 200 points gives 100 ft and no inches over, and the area
    // of 200 by 100 points gives 20000 x 0.25 x 0.0001 = 0.50 ha.
    const std::string measure =
        "/Measure<</Type/Measure/Subtype/RL/R(1)/X[<</U(m)/C 0.5>>]/D[<</U(ft)/C 1>><</U(in)/C 12/F/R>>]"
        "/A[<</U(ha)/C 0.0001/D 100>>]>>";
    const auto showLabel = [](bool shown) {
        return Choose(FormatChange::ShowMeasureLabel, [=](FormatPanelState& state) { state.showMeasureLabel = shown; });
    };
    Open(WithAppearance("/Subtype/Line/IT/LineDimension/Rect[95 95 305 145]/L[100 100 300 100]/LL 30/LLE 5/Cap true"
                        "/CP/Top/C[1 0 0]/Contents(100 ft 0 in)" +
                            measure,
                        "1 0 0 RG 100 130 m 300 130 l S 100 100 m 100 135 l S 300 100 m 300 135 l S "
                        "BT /F 9 Tf 180 132 Td (100 ft 0 in) Tj ET",
                        "[95 95 305 145]"),
         "line.pdf");
    const auto select = [] { SelectShapes(Shapes()); };
    // The points of the line are at y = 100, but with /LL 30 it is drawn at 130, and that is where
    // the click goes.
    Run({"command f-tool-select-annot", "page 1 click 130 130"});
    EXPECT_TRUE(Controller().selected) << "it is taken by its line";
    EXPECT_TRUE(OnlyShape().style.showMeasureLabel);
    // Hiding the label and showing it again both redraw the line. Its distance from the points and
    // the text in feet and inches have to outlast each of the two.
    for (const bool shown : {false, true}) {
        Run({showLabel(shown)});
        EXPECT_EQ(OnlyShape().style.showMeasureLabel, shown);
        EXPECT_EQ(InfoOf(OnlyShape()).contents, u"100 ft 0 in");
        EXPECT_NE(PixelAt(1, 130, 130), kPaper) << "the line stays away from what it measures";
        EXPECT_EQ(PixelAt(1, 130, 100), kPaper);
    }
    Open(WithAppearance("/Subtype/Polygon/IT/PolygonDimension/Rect[95 95 305 205]/C[0 0 1]/BS<</W 2>>"
                        "/Vertices[100 100 300 100 300 200 100 200]/Contents(0.50 ha)" +
                            measure,
                        "0 0 1 RG 2 w 100 100 m 300 100 l 300 200 l 100 200 l s BT /F 14 Tf 170 145 Td (0.50 ha) Tj ET",
                        "[95 95 305 205]"),
         "area.pdf");
    // The area uses the same units. Hiding its label must not make the program calculate its text
    // again in another form.
    Run({select, showLabel(false)});
    EXPECT_FALSE(OnlyShape().style.showMeasureLabel);
    EXPECT_EQ(InfoOf(OnlyShape()).contents, u"0.50 ha");
}

TEST_F(Alike, ABackgroundOrFrameThatWasNotSeenIsNotBroughtOut) {
    // The entries name black as the background, but the picture has none. Drawing from the entries
    // would bring out a black box behind the text.
    const std::string black =
        WithAppearance("/Subtype/FreeText/Rect[100 100 300 160]/C[0 0 0]/Contents(Black)/DA(0 g /Helv 12 Tf)",
                       "BT /F 12 Tf 102 138 Td (Black) Tj ET", "[100 100 300 160]");
    // The two ways lead through different code: a change in the panel, and typing in the text
    // itself.
    for (const std::vector<driver::Step>& change :
         {std::vector<driver::Step>{
              [] { SelectShapes(Shapes()); },
              Choose(FormatChange::TextColor, [](FormatPanelState& state) { state.textColour = 0x00FF00; }), "key Esc"},
          std::vector<driver::Step>{"page 1 click 110 142 double", "key Ctrl+End", "type !", "key Ctrl+Enter"}}) {
        Open(black, std::to_string(change.size()) + ".pdf");
        Run(change);
        EXPECT_TRUE(IsDocumentDirty());
        // This point lies in the box but away from the word, so a background would show here. The
        // point below is half a point inside the left edge, where a frame would be.
        EXPECT_EQ(PixelAt(1, 250, 115), kPaper);
        const PdfRect box = OnlyShape().Box();
        EXPECT_EQ(PixelAt(1, static_cast<float>(box.x0 + 0.5), static_cast<float>(box.y0 + 5)), kPaper);
    }
}

TEST_F(Alike, PlainDrawingsOfOtherProgramsAreRestyled) {
    // The counterpart to the refused pictures. These drawings show what their entries say, with
    // the usual freedom in how curves and arrowheads are written, so they must be recognised as
    // plain and take a new colour.
    const std::pair<std::string, std::string> cases[] = {
        {"/Subtype/Square/Rect[100 100 200 150]/C[0 0 1]/BS<</W 2>>", "0 0 1 RG 2 w 101 101 98 48 re S"},
        {"/Subtype/Circle/Rect[100 100 200 150]/C[0 0 1]/BS<</W 2>>",
         "0 0 1 RG 2 w 101 125 m 101 138 123 149 150 149 c 177 149 199 138 199 125 c 199 112 177 101 150 101 c "
         "123 101 101 112 101 125 c s"},
        {"/Subtype/Line/Rect[95 95 205 155]/L[100 100 200 150]/LE[/None/OpenArrow]/C[0 0 1]/BS<</W 2>>",
         "0 0 1 RG 2 w 100 100 m 200 150 l S 190 150 m 200 150 l 195 140 l S"},
        {"/Subtype/Ink/Rect[95 95 205 155]/InkList[[100 100 150 150 200 100]]/C[0 0 1]/BS<</W 2>>",
         "0 0 1 RG 2 w 100 100 m 120 130 140 150 150 150 c 160 150 180 130 200 100 c S"},
        {"/Subtype/FreeText/Rect[100 100 200 150]/Contents(Plain)/DA(0 0 1 rg /Helv 12 Tf)",
         "BT 0 0 1 rg /F 12 Tf 102 138 Td (Plain) Tj ET"}};
    for (const auto& [annotation, drawing] : cases) {
        SCOPED_TRACE(annotation);
        Open(WithAppearance(annotation, drawing, "[90 90 210 160]"),
             std::to_string(&drawing - &cases[0].second) + ".pdf");
        // This is what decides: a shape held to be a picture would be refused the colour in the
        // next step.
        EXPECT_FALSE(OnlyShape().isPicture);
        Run({[] { SelectShapes(Shapes()); }, Colour(0x00FF00)});
        EXPECT_EQ(OnlyShape().Color(), 0x00FF00);
    }
}

// A text box in a font that only its file has: Liberation Mono under another name.
std::string TextBoxInAFontOfItsOwn() {
    // The font must be installed where the test runs, as value() below throws without it. It is
    // put into the PDF whole, as the last object, to which FontFile2 refers.
    const std::optional<base::FontFile> file = base::FindSystemFont("Liberation Mono", false, false, true);
    std::string widths;
    // Codes 32 to 126 are 95 characters, all with a width of 600 as the font has a fixed pitch.
    for (int code = 32; code < 127; ++code) widths += " 600";
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Annots[4 0 R]>>",
         "<</F 4/Subtype/FreeText/Rect[100 100 300 160]/Contents(iiiiiiiiii)/DA(0 g /Nobodys 24 Tf)/AP<</N 5 0 R>>>>",
         PdfStreamText("BT /F 24 Tf 102 138 Td (iiiiiiiiii) Tj ET",
                       "/Subtype/Form/BBox[100 100 300 160]/Resources<</Font<</F 6 0 R>>>>"),
         "<</Type/Font/Subtype/TrueType/BaseFont/ABCDEF+Nobodys/Encoding/WinAnsiEncoding/FirstChar 32/LastChar 126"
         "/Widths[" +
             widths + "]/FontDescriptor<</Type/FontDescriptor/FontName/ABCDEF+Nobodys/Flags 32/FontFile2 7 0 R>>>>",
         PdfStreamText(base::ReadWholeFile(file.value().path).value())});
}

TEST_F(Alike, ATextBoxIsRestyledInTheFontThatItsFileBrings) {
    Open(TextBoxInAFontOfItsOwn());
    const auto lastLetterIsShown = [] {
        bool hasInk = false;
        // At 24 points a letter takes 14.4, so the tenth stands between 231.6 and 246. In a
        // proportional font the narrow letters would end far to the left of this, and no ink would
        // be found here.
        for (float x = 232; x < 245; x += 0.5f) hasInk |= GetGValue(PixelAt(1, x, 142)) < 128;
        return hasInk;
    };
    ASSERT_TRUE(lastLetterIsShown());
    Run({"command f-tool-select-annot", "page 1 click 150 145"});
    // The panel first sets the weight that the text already has and then bold. The font from the
    // file has to be kept in both cases.
    for (const bool bold : {false, true}) {
        Run({Choose(FormatChange::Bold, [=](FormatPanelState& state) { state.bold = bold; }), Colour(0x00FF00)});
        EXPECT_EQ(OnlyShape().Color(), 0x00FF00);
        EXPECT_TRUE(lastLetterIsShown()) << bold;
    }
}

TEST_F(Alike, ErasingAStrokeLeavesTheOthersAsTheyWereDrawn) {
    // Both strokes are filled outlines: one lies along y = 200 and is thickest in the middle, the
    // other runs upwards near x = 150 and crosses it.
    const std::string swelling = "100 200 m 150 212 250 212 300 200 c 250 188 150 188 100 200 c";
    const std::string crossing = "150 100 m 162 150 162 250 150 280 c 138 250 138 150 150 100 c";
    // In the second drawing one fill paints both outlines, so a stroke can be removed only by
    // taking the path apart.
    for (const std::string& drawing : {"0 0 1 rg " + swelling + " f " + crossing + " f",  // each by itself
                                       "0 0 1 rg " + swelling + " " + crossing + " f"}) {
        SCOPED_TRACE(drawing);
        Open(WithAppearance("/Subtype/Ink/Rect[90 90 310 290]/C[0 0 1]/BS<</W 2>>"
                            "/InkList[[100 200 300 200][150 100 150 280]]",
                            drawing, "[90 90 310 290]"),
             std::to_string(drawing.size()) + ".pdf");
        Run({"command f-tool-eraser", "page 1 drag 150 120 150 121"});
        EXPECT_EQ(PixelAt(1, 150, 150), kPaper);
        // Between its ends the remaining stroke reaches 9 points above its middle line. Drawn anew
        // at the width of 2 from the entries, it would leave this point bare.
        EXPECT_EQ(PixelAt(1, 200, 206), RGB(0, 0, 255));
        // The expected box goes around the control points of the remaining outline, which are at
        // 188 and 212.
        EXPECT_TRUE(IsAbout(InfoOf(OnlyShape()).rect, {100, 188, 300, 212}, 2));
        Undo();
        EXPECT_EQ(PixelAt(1, 150, 150), RGB(0, 0, 255));
        Run({"command f-tool-eraser"});  // which would stay in hand for the next document
    }
}

TEST_F(Alike, DashesOfAnotherProgramGrowWithTheLine) {
    Open(PagesToAnnotate("/Annots[<</Subtype/Square/Rect[50 50 150 100]/C[0 0 1]/BS<</W 1/S/D/D[12 3 2 3]>>>>]"));
    Run({"command f-tool-select-annot", "page 1 click 50 75",
         Choose(FormatChange::LineWidth, [](FormatPanelState& state) { state.lineWidth = 3; })});
    // The lengths are multiplied by the factor of the width: from 1 to 3, the dashes 12 3 2 3
    // become 36 9 6 9.
    EXPECT_EQ(InfoOf(OnlyShape()).dashes, (std::vector<float>{36, 9, 6, 9}));
}

TEST_F(Alike, TheEraserTakesTheStrokesThatItTouchesInOneStep) {
    Open(
        PagesToAnnotate("/Annots[<</Subtype/Ink/Rect[40 30 360 220]/C[0 0 1]/BS<</W 2>>"
                        "/InkList[[50 200 350 200][50 150 350 150][50 100 350 100]]>>]"));
    // The last drag passes between the lines at 100 and 150 and touches neither, so the next
    // checks find everything in place.
    Run({"command f-tool-pencil", "page 1 drag 100 40 100 60", "page 1 drag 150 40 150 60", "command f-tool-eraser",
         "page 1 drag 200 120 210 130"});
    EXPECT_EQ(Shapes().size(), 3u);
    EXPECT_EQ(InfoOf(Shapes()[0]).strokes.size(), 3u);
    // One drag with a bend crosses both pencil strokes and then the line at y = 100. Two shapes
    // vanish and the third loses a stroke, yet a single Undo must bring all of it back.
    Run({"page 1 drag 90 50 160 50 200 90 200 110"});
    EXPECT_EQ(Shapes().size(), 1u);
    EXPECT_EQ(InfoOf(OnlyShape()).strokes.size(), 2u);
    Undo();
    EXPECT_EQ(Shapes().size(), 3u);
    EXPECT_EQ(InfoOf(Shapes()[0]).strokes.size(), 3u);
    Redo();
    EXPECT_EQ(InfoOf(OnlyShape()).strokes.size(), 2u);
}

TEST_F(Alike, TheResultOfAMeasurementIsCalculatedAndItsCommentIsTheUsers) {
    Open(PagesToAnnotate());
    // 144 points at 72 to the inch are 2 inches. Pulling the end to 316 makes 216 points, or 3
    // inches, with some tolerance as the mouse moves in whole pixels.
    Run({"command f-tool-distance", "page 1 drag 100 100 244 100"});
    EXPECT_EQ(InfoOf(OnlyShape()).contents, u"2.00 inch");
    Run({"page 1 drag 244 100 316 100"});
    EXPECT_NEAR(std::stod(base::EncodeUtf8(InfoOf(OnlyShape()).contents)), 3, 0.03);
    {
        // The braces end the edit before the next drag, so that it becomes a step of its own.
        EditScope scope(u"Edit note", 1);
        tavro::pdfSetAnnotString(ActiveDocument(), OnlyShape().Handle(), tavro::kAnnotContents, u"Check this");
    }
    Run({"page 1 drag 316 100 172 100"});
    // Once the text is not the calculated one, stretching leaves it alone. The drawn label goes on
    // showing the length, which is why the page's text has inches in it and not the comment.
    EXPECT_EQ(InfoOf(OnlyShape()).contents, u"Check this");
    const std::string text = TextAfterSaving();
    EXPECT_NE(text.find(" inch"), std::string::npos) << text;
    EXPECT_EQ(text.find("Check this"), std::string::npos) << text;
}

TEST_F(Alike, AMeasurementOfAnotherProgramIsCalculatedAnewWhenItIsStretched) {
    Open(kArea);
    Run({"command f-tool-select-annot", "page 1 click 100 150"});
    // The foreign polygon is taken for the same kind that the area tool makes, so its corners can
    // be dragged.
    EXPECT_EQ(OnlyShape().kind, ToolKind::AreaPolygon);
    Run({"page 1 drag 300 100 300 50", "page 1 drag 100 100 100 50"});
    // Both lower corners go down by 50, which makes 200 by 150 points. 30000 x 0.00125 is 37.5 sq
    // m, and the digits after the point are left open for the rounding of the mouse.
    EXPECT_TRUE(InfoOf(OnlyShape()).contents.starts_with(u"37.")) << base::EncodeUtf8(InfoOf(OnlyShape()).contents);
    EXPECT_NE(TextAfterSaving().find("37."), std::string::npos);
}

TEST_F(Alike, AReplacedTextIsOneComment) {
    Open(PagesToAnnotate());
    Run({"command f-tool-replace-text", "page 1 drag 50 265 130 267", "type good bye", "key Ctrl+Enter"});
    // One shape stands for two annotations. The first strikes the old words out and is grouped
    // with the second, which carries the new ones.
    ASSERT_EQ(OnlyShape().handles.size(), 2u);
    tavro::TAnnotationInfo strikeout = InfoOf(OnlyShape());
    EXPECT_TRUE(strikeout.isGrouped);
    EXPECT_EQ(strikeout.inReplyTo, OnlyShape().handles[1]);
    EXPECT_EQ(strikeout.contents, u"");
    EXPECT_EQ(OnlyShape().text, u"good bye");
    // Deleting the one that the other replies to takes both away. A strikeout left alone would no
    // longer say what replaces the text.
    tavro::pdfDeleteAnnot(ActiveDocument(), OnlyShape().handles[1]);
    EXPECT_TRUE(tavro::pdfGetPageAnnots(ActiveDocument(), 1).empty());
}

TEST_F(Alike, TheLabelOfAShortDistanceLeavesItsLineToBeSeen) {
    Open(PagesToAnnotate());
    SetZoom(2);
    // The line is 24 points long and leaves little room for a label. It is drawn in both
    // directions, since the place of the label could depend on where the line starts.
    for (const char* drag : {"page 1 drag 100 100 124 100", "page 1 drag 100 124 100 100"}) {
        Run({"command f-tool-distance", drag, "key Esc", "key Esc"});
        const PdfPt middle = CentreOf(BoundsOf(OnlyShape().points));
        EXPECT_EQ(PixelAt(1, static_cast<float>(middle.x), static_cast<float>(middle.y)), kStroke) << drag;
        Undo();
    }
}

// As they come from scanners that call their pixels points.
TEST_F(Alike, WhatIsSetOnAHugePageCanBeReadOnIt) {
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 4961 7016]>>"}));
    // The last field is the height in points that the result has to exceed. On a page 7016 points
    // high, things of the ordinary size would be too small to read.
    const std::tuple<const char*, std::vector<driver::Step>, double> cases[] = {
        {"f-tool-typewriter", {"page 1 click 1000 5000", "type words", "key Ctrl+Enter"}, 80},
        {"f-tool-textbox", {"page 1 drag 1000 5000 3000 4800", "type words", "key Ctrl+Enter"}, 80},
        {"f-tool-note", {"page 1 click 1000 5000", "key Ctrl+Enter"}, 150},
        {"f-tool-file-attach", {"page 1 click 1000 5000", "file " + Path("document.pdf")}, 100},
        {"f-fs-check", {"page 1 click 1000 5000", "key Esc"}, 100},
        {"f-tool-stamp 3", {"page 1 click 1000 5000"}, 200}};
    for (const auto& [command, steps, height] : cases) {
        Run({std::string("command ") + command});
        Run(steps);
        EXPECT_GT(OnlyShape().Box().Height(), height) << command;
        // Taking the shape back keeps OnlyShape() meaningful in the next round, as it expects a
        // single one.
        Undo();
    }
    CurrentToolStyle().fontSize = 14;  // is as large as on paper
    Run({"command f-tool-typewriter", "page 1 click 1000 5000", "type words", "key Ctrl+Enter"});
    // An A4 page is 842 points high, about 8.3 times less than this one. A size of 14 enlarged in
    // the same way is about 117, which is above the limit.
    EXPECT_GT(OnlyShape().Box().Height(), 100);
    Undo();
    for (const char* tool : {"f-tool-arrow", "f-tool-rectangle", "f-tool-pencil"}) {
        Run({std::string("command ") + tool, "page 1 drag 1000 5000 3000 4800"});
        EXPECT_GT(InfoOf(OnlyShape()).borderWidth, 10) << tool;
        Undo();
    }
}

TEST_F(Alike, ACalloutsLineLeavesTheSideNearestToItsTip) {
    Open(PagesToAnnotate());
    // The drag starts at the tip and ends where the text goes. The second value is the expected
    // end of the line as a fraction of the box: {0, 0.5} is the middle of the left side, {0.5, 0}
    // the middle of the lower one.
    const std::pair<const char*, PdfPt> cases[] = {{"page 1 drag 20 100 150 150", {0, 0.5}},
                                                   {"page 1 drag 350 100 100 150", {1, 0.5}},
                                                   {"page 1 drag 150 20 100 150", {0.5, 0}}};
    for (const auto& [drag, side] : cases) {
        SCOPED_TRACE(drag);
        Run({"command f-tool-callout", drag, "type see here", "key Ctrl+Enter"});
        const PdfRect box = OnlyShape().Box();
        const std::vector<float> line = InfoOf(OnlyShape()).vertices;
        // Six numbers are three points: the tip, the bend and the end at the box.
        ASSERT_EQ(line.size(), 6u);
        EXPECT_NEAR(line[4], box.x0 + side.x * box.Width(), 0.1);
        EXPECT_NEAR(line[5], box.y0 + side.y * box.Height(), 0.1);
        Undo();
    }
}

TEST_F(Alike, ACalloutThatIsTurnedHasItsLineBesideItsText) {
    for (const int page : {0, 90, 270}) {
        Open(PagesToAnnotate("/Rotate " + std::to_string(page)), std::to_string(page) + ".pdf");
        Run({"command f-tool-callout", "page 1 drag 60 60 200 150", "type see here", "key Ctrl+Enter"});
        for (const double angle : {90, 180, 270, 45}) {
            SCOPED_TRACE(std::to_string(page) + " " + std::to_string(angle));
            // The shape is selected anew for each angle and turned from the angle before, so
            // errors that add up would be noticed too.
            Run({[] { SelectShapes(Shapes()); },
                 Choose(FormatChange::Rotation, [=](FormatPanelState& state) { state.rotation = angle; })});
            const tavro::TAnnotationInfo info = InfoOf(OnlyShape());
            ASSERT_EQ(info.vertices.size(), 6u);
            const PdfPt tip{info.vertices[0], info.vertices[1]}, end{info.vertices[4], info.vertices[5]};
            // Turning concerns the text, and the tip has to go on pointing at the same spot.
            EXPECT_TRUE(IsAbout({tip.x, tip.y, tip.x, tip.y}, {60, 60, 60, 60}));
            // If the line ran into the text, its end would be about as far from the tip as the
            // middle of the box, or farther.
            EXPECT_LT(PointDistance(tip, end), PointDistance(tip, CentreOf(info.box)));
        }
    }
}

TEST_F(Alike, AnotherProgramsCalloutKeepsItsLineWhenItsTextChanges) {
    Open(
        PagesToAnnotate("/Annots[<</Subtype/FreeText/IT/FreeTextCallout/Rect[50 100 350 260]/RD[0 100 150 0]"
                        "/CL[350 100 230 230 200 230]/LE/None/Contents(See)/DA(0 g /Helv 12 Tf)/C[1 1 0.8]>>]"));
    Run({"page 1 click 100 230 double", "key End", "type !", "key Ctrl+Enter"});
    const tavro::TAnnotationInfo info = InfoOf(OnlyShape());
    EXPECT_EQ(info.contents, u"See!");
    EXPECT_EQ(info.startEnding, tavro::kEndingNone);
    // Numbers 2 and 3 are the bend, which the file puts at x = 230. Laying the line anew could
    // move it, but it has to stay to the right of the box.
    EXPECT_GT(info.vertices.at(2), OnlyShape().Box().x1);
}

TEST_F(Alike, BoxesStayOnThePage) {
    // Half a point is allowed on each side for rounding.
    const PdfRect page{-0.5, -0.5, 400.5, 300.5};
    const std::pair<const char*, std::vector<driver::Step>> cases[] = {
        {"f-tool-callout", {"page 1 drag 250 200 340 150", "type near the edge", "key Ctrl+Enter"}},
        {"f-tool-typewriter", {"page 1 click 50 15", "type one", "key Enter", "type two", "key Ctrl+Enter"}},
        {"f-tool-stamp 3", {"page 1 click 380 20"}},
        {"f-tool-stamp 0", {"page 1 click 380 290"}}};
    Open(PagesToAnnotate());
    for (const auto& [command, steps] : cases) {
        SCOPED_TRACE(command);
        Run({std::string("command ") + command});
        Run(steps);
        const PdfRect box = ShapeBounds(OnlyShape());
        // The union with the page equals the page exactly if the box does not stick out. The
        // IsAbout comparison is there for its message, which prints the box.
        EXPECT_EQ(page.United(box), page) << IsAbout(box, {}).message();
        Undo();
    }
}

TEST_F(Alike, ALabelInATightBoxStaysOneLine) {
    for (const FormatChange change : {FormatChange::Bold, FormatChange::Align, FormatChange::Underline}) {
        Open(PagesToAnnotate("/Annots[<</Subtype/FreeText/Rect[50 100 142 114]/Contents(Education Level:)"
                             "/DA(0 g /Helv 12 Tf)/BS<</W 0>>>>]"),
             std::to_string(static_cast<int>(change)) + ".pdf");
        // The state has three settings changed at once, while the command names one of them in
        // each round.
        Run({"command f-tool-select-annot", "page 1 click 90 107", Choose(change, [](FormatPanelState& state) {
                 state.bold = state.underline = true;
                 state.alignment = tavro::kFreeTextCenter;
             })});
        // The box is 14 points high for text of 12. Bold letters are wider, and if they were
        // wrapped a second line would push the height above 20, so the box has to keep or increase
        // its width instead.
        EXPECT_LT(OnlyShape().Box().Height(), 20) << static_cast<int>(change);
        EXPECT_GE(OnlyShape().Box().Width(), 92);
    }
}

TEST_F(Alike, AllStrokesOfASignatureAreOneEachWhereItWasDrawn) {
    Open(PagesToAnnotate());
    Run({"command f-fs-sign-draw", "page 1 drag 50 50 80 90", "page 1 drag 60 60 120 60", "page 1 drag 200 50 220 90",
         "key Enter"});
    EXPECT_FALSE(IsToolActive());
    const std::vector<std::vector<float>> strokes = InfoOf(OnlyShape()).strokes;
    // A list of numbers for each stroke, in the order of drawing, with the first x in front.
    ASSERT_EQ(strokes.size(), 3u);
    EXPECT_NEAR(strokes[1].at(0), 60, 1);
    EXPECT_NEAR(strokes[2].at(0), 200, 1);
    // The drag starts on the middle of the third stroke and moves the whole signature 20 to the
    // right, so its first x goes from 200 to 220.
    Run({"page 1 drag 210 70 230 80"});
    EXPECT_NEAR(InfoOf(OnlyShape()).strokes[2].at(0), 220, 1.5);
    Undo();
    // The move was taken back above. From here each Undo removes one stroke, and the one after the
    // loop removes the signature itself, after which the document counts as unchanged.
    for (const size_t left : {2, 1}) {
        Undo();
        EXPECT_EQ(InfoOf(OnlyShape()).strokes.size(), left);
    }
    Undo();
    EXPECT_TRUE(Shapes().empty() && !IsDocumentDirty());
    // The saved signature is kept apart from the document, so undoing the drawing did not remove
    // it.
    Run({"command f-fs-sign-saved", "press Drawn signature", "page 1 click 100 50"});
    EXPECT_EQ(InfoOf(OnlyShape()).strokes.size(), 3u);
}

TEST_F(Alike, APauseEndsTheSignatureAndNotItsTool) {
    Open(PagesToAnnotate());
    // Saved signatures outlast a document, so the list is emptied for the count at the end.
    SaveFsSignatures({});
    Run({"command f-fs-sign-draw", "page 1 drag 50 50 80 90", "wait 2700"});
    const LONG page = PageRectInClient(1)->left;
    // After the pause the first stroke begins a second signature. It is undone at once, and the
    // two that follow make up the signature that is counted below.
    Run({"page 1 drag 60 60 120 60", "key Ctrl+Z", "page 1 drag 150 60 170 90", "page 1 drag 180 60 190 90"});
    // The page must not have shifted when the signature ended, or the next stroke would land
    // elsewhere.
    EXPECT_TRUE(IsToolActive() && PageRectInClient(1)->left == page);
    ASSERT_EQ(Shapes().size(), 2u);
    EXPECT_EQ(InfoOf(Shapes()[1]).strokes.size(), 2u);
    Run({"key Esc", "key Esc"});
    EXPECT_EQ(LoadFsSignatures().size(), 2u) << "the attempt that was undone is not kept";
}

TEST_F(Alike, AStrokeBetweenTwoLinesAndSelectedTextAreMarked) {
    Open(PagesToAnnotate());
    // The heights are chosen to lie on and around lines of text. Each drag has to produce one mark
    // even when it does not run through the letters.
    for (const char* y : {"250", "253", "256", "279"}) {
        Run({"command f-tool-highlight", std::string("page 1 drag 50 ") + y + " 130 " + y});
        EXPECT_EQ(Shapes().size(), 1u) << y;
        Undo();
        Run({"key Esc"});
    }
    Run({"command select-text-and-image", "page 1 drag 45 265 99 265", "command f-tool-underline"});
    // With text selected, the command marks it at once and clears the selection, so no tool stays
    // in hand.
    EXPECT_EQ(OnlyShape().type, tavro::kTypeUnderline);
    EXPECT_FALSE(IsToolActive() || HasTextSelection());
    Undo();
    // A drag over an empty place selects nothing, and then the tool is meant.
    Run({"page 1 drag 300 200 380 215", "command f-tool-underline"});
    EXPECT_TRUE(Shapes().empty() && IsToolActive());
}

TEST_F(Alike, ALockedAnnotationIsSelectedAndLeftAsItIs) {
    Open(
        PagesToAnnotate("/Annots[<</Subtype/Square/F 132/Rect[50 50 150 100]/C[0 0 1]>>"
                        "<</Subtype/FreeText/F 132/Rect[200 50 300 100]/Contents(Text)/DA(0 g /Helv 12 Tf)>>"
                        "<</Subtype/Ink/F 132/Rect[50 150 150 200]/InkList[[50 175 150 175]]>>"
                        "<</Subtype/FreeText/F 516/Rect[200 150 300 200]/Contents(Text)/DA(0 g /Helv 12 Tf)>>]"));
    Run({"command f-tool-select-annot", "page 1 click 50 75"});
    EXPECT_TRUE(Controller().selected);
    // Dragging is passed over silently, while a new colour, Delete and a double click bring up a
    // message to be dismissed. The fourth shape has the flag for locked contents, which has to
    // keep its text closed as well.
    Run({"page 1 drag 50 75 90 75", Colour(0x00FF00), "expect is locked", "press OK", "page 1 click 50 75",
         "key Delete", "expect is locked", "press OK", "page 1 click 250 75 double", "expect is locked", "press OK",
         "page 1 click 250 175 double", "expect is locked", "press OK", "command f-tool-eraser",
         "page 1 drag 100 150 100 200"});
    EXPECT_EQ(Shapes().size(), 4u);
    EXPECT_FALSE(IsDocumentDirty());
}

TEST_F(Alike, LengthsCountInThePagesUnitAndTheScaleBelongsToTheDocument) {
    Open(PagesToAnnotate("/UserUnit 2"), "large.pdf");
    Run({"command f-tool-distance", "page 1 drag 100 100 244 100"});
    // A unit is two points here, so 144 units are 288 points, or 4 inches. The mouse may fall a
    // little short of that, hence 3.9.
    EXPECT_TRUE(InfoOf(OnlyShape()).contents.starts_with(u"4.0") || InfoOf(OnlyShape()).contents.starts_with(u"3.9"))
        << base::EncodeUtf8(InfoOf(OnlyShape()).contents);
    // The scale is set while the first document is open. The second must start with 1, and after
    // the return a new distance in the first has to take up 200 again.
    Run({Choose(FormatChange::ScaleRatio, [](FormatPanelState& state) { state.unitsPerInch = 200; })});
    Open(PagesToAnnotate(), "other.pdf");
    Run({"command f-tool-distance", "page 1 drag 100 100 244 100"});
    EXPECT_EQ(OnlyShape().style.scaleRatio, 1);
    Run({"key Ctrl+Tab", "command f-tool-distance", "page 1 drag 100 50 244 50"});
    EXPECT_EQ(Shapes().back().style.scaleRatio, 200);
}

// Both kinds stand in two rows, and what a hand does with them comes to the same.
TEST_F(Alike, FortyOfAnotherProgramAndFortyOfOursBehaveAlike) {
    constexpr int kEach = 40;
    std::string others;
    for (int i = 0; i < kEach; ++i) {
        // The columns are 6 points wide and 9 apart. The last goes from 361 to 367 and still fits
        // on the page.
        const std::string left = std::to_string(10 + 9 * i), right = std::to_string(16 + 9 * i);
        others += i % 2 ? "<</Subtype/Square/Rect[" + left + " 200 " + right + " 210]/C[0 0 1]>>"
                        : "<</Subtype/Ink/Rect[" + left + " 200 " + right + " 210]/InkList[[" + left + " 201 " + right +
                              " 209]]/C[0 0 1]>>";
    }
    Open(PagesToAnnotate("/Annots[" + others + "]"));
    for (int i = 0; i < kEach; ++i) {
        // Lines and rectangles alternate as in the row from the file, 100 points below it.
        Created shape = NewShape(i % 2 ? ToolKind::Rectangle : ToolKind::Pencil, 1, CurrentToolStyle());
        const PdfRect box{10.0 + 9 * i, 100, 16.0 + 9 * i, 110};
        if (i % 2) {
            shape.rects = {box};
        } else {
            shape.points = {{box.x0, box.y0}, {box.x1, box.y1}};
        }
        CreateShape(u"Drawing", shape);
    }
    Run({"command f-tool-select-annot", "page 1 drag 5 230 390 90"});
    ASSERT_EQ(Controller().multiSelection.size(), 2u * kEach);
    const std::vector<PdfRect> before = Boxes();
    // The drag starts at x = 19, the left edge of the first rectangle in the lower row, and moves
    // all 80 by (10, 40).
    Run({"page 1 drag 19 105 29 145", Colour(0x00FF00),
         Choose(FormatChange::LineWidth, [](FormatPanelState& state) { state.lineWidth = 3; }), Opacity(50)});
    const std::vector<PdfRect> after = Boxes();
    for (size_t i = 0; i < after.size(); ++i) {
        SCOPED_TRACE(i);
        const tavro::TAnnotationInfo info = InfoOf(Shapes()[i]);
        // The lines also become wider, which enlarges the boxes, so more tolerance is given than
        // in the comparison after undoing.
        EXPECT_TRUE(IsAbout(after[i], tavro::Matrix::Translate(10, 40).Apply(before[i]), 2.5));
        EXPECT_EQ(info.color, 0x00FF00);
        EXPECT_EQ(info.borderWidth, 3);
        EXPECT_EQ(info.opacity, 0.5);
    }
    Run({"key Delete"});
    EXPECT_TRUE(Shapes().empty());
    // Five steps for 80 shapes: the move, the colour, the width, the opacity and the deletion.
    for (int steps = 0; steps < 5; ++steps) Undo();
    for (size_t i = 0; i < before.size(); ++i) EXPECT_TRUE(IsAbout(Boxes().at(i), before[i], 0.01)) << i;
}

// In large letters accents stand higher than the box in which the text is typed.
TEST_F(Alike, AccentsOfTheFirstLineAreSeenWhileTypedAndAfterwards) {
    Open(PagesToAnnotate());
    CurrentToolStyle().fontSize = 72;
    // Counts dark pixels in a strip above the place where the text begins. It takes a new
    // screenshot at each call, so it serves for the text while it is typed and for the finished
    // annotation.
    const auto countAbove = [this] {
        const PdfRect accent{130, 201, 146, 204};  // over the top of the box
        const RECT part = ClientMapping(1)->ToView(accent);
        const ui_test::Pixels pixels = ui_test::Screenshot(Window());
        int ink = 0;
        for (int y = part.top; y < part.bottom; ++y) {
            for (int x = part.left; x < part.right; ++x) ink += GetGValue(pixels.At(x, y)) < 60;
        }
        return ink;
    };
    Run({"command f-tool-typewriter", "page 1 click 100 200", "type \u1EA4"});
    EXPECT_GT(countAbove(), 10);
    Run({"key Ctrl+Enter"});
    EXPECT_GT(countAbove(), 10);
}

TEST_F(Alike, WhatIsBeingComposedIsSeen) {
    Open(PagesToAnnotate());
    const auto inkAt = [this](const PdfRect& area) {
        const RECT part = ClientMapping(1)->ToView(area);
        const ui_test::Pixels pixels = ui_test::Screenshot(Window());
        int ink = 0;
        for (int y = part.top; y < part.bottom; ++y) {
            for (int x = part.left; x < part.right; ++x) ink += GetGValue(pixels.At(x, y)) < 60;
        }
        return ink;
    };
    // Two areas on the same line, at the first letters and at the last ones of ten.
    const PdfRect start{102, 186, 130, 198}, end{170, 186, 190, 198};
    Run({"command f-tool-typewriter", "page 1 click 100 200"});
    ui_test::Compose(u"WWWWWWWWWW");
    EXPECT_GT(inkAt(start), 20);
    EXPECT_GT(inkAt(end), 20);
    // Half of the letters are now fixed and the other half is composed behind them. The line is as
    // long as before, so ink is needed at both ends again; were the composed part drawn at the
    // start, the end would be empty.
    ui_test::Commit(u"WWWWW");
    ui_test::Compose(u"WWWWW");
    EXPECT_GT(inkAt(start), 20);
    EXPECT_GT(inkAt(end), 20);
    Run({"key Ctrl+Enter"});
}

TEST_F(Alike, TextStandsOnThePageWhereItWasTyped) {
    Open(PagesToAnnotate());
    Controller().keepToolSelected = true;  // the format panel stays, and so does the page
    Run({"command zoom-to 167"});          // one that no panel changes, which would scroll the page
    for (const int size : {10, 18, 30}) {
        // The lowest bit stands for bold and the next for italic, so 3 is both.
        for (const int style : {0, 1, 2, 3}) {
            SCOPED_TRACE(std::to_string(size) + " " + std::to_string(style));
            CurrentToolStyle().fontSize = size;
            CurrentToolStyle().bold = style & 1;
            CurrentToolStyle().italic = style & 2;
            // Latin, Cyrillic and Greek stand on lines of their own, so differences in the line
            // spacing or between fonts show up too.
            Run({"command f-tool-typewriter", "page 1 click 150 200", "type Hamburg", "key Enter",
                 "type \u041F\u0440\u0438\u0432\u0435\u0442", "key Enter", "type \u0395\u03BB\u03BB"});
            const auto typed = ui_test::Screenshot(Window());
            Run({"key Ctrl+Enter"});
            const auto shown = ui_test::Screenshot(Window());
            const RECT box = ClientMapping(1)->ToView(InfoOf(OnlyShape()).rect);
            const auto isInk = [](COLORREF colour) { return GetGValue(colour) < 110; };
            int ink = 0, missed = 0;
            for (int y = box.top; y < box.bottom; ++y) {
                for (int x = box.left; x < box.right; ++x) {
                    // The comparison goes from the finished text to the typed one. Things that are
                    // visible only while typing, such as a caret, therefore do not count as
                    // errors.
                    if (!isInk(shown.At(x, y))) continue;
                    ++ink;
                    bool isNear = false;
                    for (int dy = -1; dy <= 1; ++dy) {
                        // Edges are smoothed differently, so ink within two pixels sideways or one
                        // up or down is accepted.
                        for (int dx = -2; dx <= 2; ++dx) isNear |= isInk(typed.At(x + dx, y + dy));
                    }
                    missed += !isNear;
                }
            }
            EXPECT_GT(ink, 100);
            // One pixel in fifty may lack a partner: of 500 dark ones, 10.
            EXPECT_LE(missed, ink / 50);
            Undo();
            // The tool stays in hand here, and giving its command again lays it down. The next
            // round can then take it up with the new size and style.
            Run({"command f-tool-typewriter"});
        }
    }
}

}  // namespace
}  // namespace rireriredor::tools
