/*
 * Renders small pages made of content streams and compares single pixels, or whole bitmaps, with
 * what the drawing rules demand. In most tests Check takes a table of cases: a name, the page
 * content, its resources, further objects, and spots with the colour expected there, counted from
 * the lower left. Tests that need another resolution, a part of the page or a RenderCache build a
 * TestPage and call Render themselves. The later ones cover limits on work, what may stay in a
 * cache, and rendering from several threads at once.
 */
#include "engine/render/page_renderer.h"

#include <gtest/gtest.h>

#include <thread>

#include "test_page.h"

namespace tavro {
namespace {

// Each case is a page of its own, so no graphics state carries over from one to the next. The
// translucent line runs back over itself and must still be a single 7F7F7F, since one stroke
// paints a pixel once however often its path passes.
TEST(PageRenderer, PathsAndState) {
    // The lines cross, so the middle is wound around twice and each tip once. The nonzero rule
    // therefore fills (20, 20) and the even-odd rule leaves it open, while (20, 33) in the upper
    // tip is filled by both.
    const std::string star = "20 38 m 31 4 l 2 25 l 38 25 l 9 4 l h ";
    Check({
        {"nonzero star", star + "f", "", "", {{20, 20, kBlack}, {20, 33, kBlack}}},
        {"even-odd star", star + "f*", "", "", {{20, 20, kWhite}, {20, 33, kBlack}}},
        {"clip", star + "W* n 1 0 0 rg 0 0 40 40 re f", "", "", {{20, 20, kWhite}, {20, 33, kRed}, {1, 1, kWhite}}},
        {"empty clip hides all", "5 5 m W n 0 0 40 40 re f", "", "", {{20, 20, kWhite}}},
        {"q and Q",
         "q 1 0 0 rg 2 0 0 2 0 0 cm 0 0 5 5 re f Q 20 20 5 5 re f",
         "",
         "",
         {{9, 9, kRed}, {22, 22, kBlack}}},
        {"thin rule keeps its ink",
         "10 10.3 20 0.2 re f",
         "",
         "",
         {{20, 10, kBlack}, {20, 11, kWhite}, {20, 9, kWhite}}},
        {"hairline", "0 w 5 20.2 m 35 20.2 l S", "", "", {{20, 20, kBlack}, {20, 21, kWhite}}},
        {"translucent stroke is even",
         "/G gs 8 w 5 20 m 30 20 l 5 20 l S",
         "/ExtGState<</G<</CA 0.5>>>>",
         "",
         {{10, 20, "7F7F7F"}, {25, 20, "7F7F7F"}}},
        {"gs changes only what it names",
         "/G gs /H gs 0 0 40 40 re f",
         "/ExtGState<</G<</ca 0.5>>/H<</LW 3>>>>",
         "",
         {{10, 20, "7F7F7F"}}},
    });
}

// Paths that are degenerate, extreme or unusual but still have a defined result. Several pairs
// look alike and differ in outcome: a clip without a path hides nothing while a clip without area
// hides everything, and a filled box without height still leaves a visible rule.
TEST(PageRenderer, OddPaths) {
    // A speck of 0.5 by 0.5 covers a quarter of its pixel, so white drops from 255 to 191, which
    // is BF; the frame 0.25 wide gives the same tone. The box of width -20 runs the other way
    // round, so between 10 and 20 the windings cancel. The pen is stretched to 10 across, from 15
    // to 25. Dashes repeat every 8 points and 800000 is a multiple of 8, so one starts exactly at
    // 0 and another at 32.
    Check({
        {"a clip without a path is none", "W n 0 0 40 40 re f", "", "", {{20, 20, kBlack}}},
        {"a clip without area hides all", "0 20.5 40 0 re W n 0 0 40 40 re f", "", "", {{20, 20, kWhite}}},
        {"after closing, a curve starts where the figure did",
         "4 w 5 5 m 35 5 l h 5 35 5 35 v S",
         "",
         "",
         {{5, 15, kBlack}, {15, 18, kWhite}}},
        {"a box without height is a rule", "5 20.5 30 0 re f", "", "", {{20, 20, kBlack}}},
        {"a thin frame of two boxes stays",
         "10 10 20 20 re 10.25 10.25 19.5 19.5 re f*",
         "",
         "",
         {{20, 10, "BFBFBF"}, {20, 20, kWhite}}},
        {"specks are a tone", "10 10 0.5 0.5 re f", "", "", {{10, 10, "BFBFBF"}}},
        {"boxes keep their direction",
         "0 0 20 40 re 30 0 -20 40 re f",
         "",
         "",
         {{5, 5, kBlack}, {15, 5, kWhite}, {25, 5, kBlack}}},
        {"only round caps show a line without length",
         "20 w 2 J 10 20 m h S 1 J 30 20 m 30 20 l S",
         "",
         "",
         {{10, 20, kWhite}, {30, 20, kBlack}}},
        {"a stretched pen",
         "10 0 0 0.01 0 0 cm 2 0 m 2 4000 l S",
         "",
         "",
         {{15, 20, kBlack}, {24, 20, kBlack}, {25, 20, kWhite}}},
        {"dashes from far away",
         "2 w [4 4] 0 d -800000 20 m 800000 20 l S",
         "",
         "",
         {{1, 20, kBlack}, {5, 20, kWhite}, {33, 20, kBlack}, {37, 20, kWhite}}},
        {"thousands of saves that are never restored",
         Repeated("q ", 9000) + "q 1 0 0 rg Q 0 0 9 9 re f",
         "",
         "",
         {{5, 5, kBlack}}},
        {"the pattern space starts without a colour", "/Pattern cs 0 0 40 40 re f", "", "", {{5, 5, kWhite}}},
    });
}

// Names are looked up in the resources of the stream that uses them, and in those of the page only
// if the form lacks them. State is confined in the same way: the surplus Q operators of form 12
// must not undo the red that its caller has set.
TEST(PageRenderer, ResourcesBelongToTheirStream) {
    // C and X also exist on the page with other meanings. Here C is green and X is the blue box;
    // on the page C is red and X is this form.
    const std::string form =
        TestPage::Form(10, "/Resources<</ColorSpace<</C[/Indexed/DeviceRGB 0<00FF00>]>>/XObject<</X 11 0 R>>>>",
                       "/C cs 0 sc 0 0 20 40 re f /X Do") +
        TestPage::Form(11, "", "0 0 1 rg 20 0 10 10 re f");
    // With the names kept apart, the page is red at (35, 35), the form paints its left strip
    // green, and the inner form adds blue at (25, 5). The form that shows itself must stop by
    // itself and leave the rest of the page to be drawn.
    Check({
        {"namesakes",
         "/C cs 0 sc 0 0 40 40 re f /X Do",
         "/ColorSpace<</C[/Indexed/DeviceRGB 0<FF0000>]>>/XObject<</X 10 0 R>>",
         form,
         {{5, 5, kGreen}, {25, 5, kBlue}, {35, 35, kRed}}},
        {"what a form lacks comes from the page",
         "/X Do",
         "/XObject<</X 10 0 R/Y 11 0 R>>",
         TestPage::Form(10, "/Resources<<>>", "/Y Do") + TestPage::StreamObject(11, "/Subtype/Form", "0 0 9 9 re f"),
         {{5, 5, kBlack}}},
        {"what a form leaves open stays in it",
         "1 0 0 rg /X Do 30 30 5 5 re f",
         "/XObject<</X 12 0 R>>",
         TestPage::Form(12, "", "q 0 g 0 0 5 5 re W Q Q Q"),
         {{32, 32, kRed}}},
        {"a form inside itself ends",
         "/X Do 30 30 5 5 re f",
         "/XObject<</X 13 0 R>>",
         TestPage::Form(13, "/Resources<</XObject<</X 13 0 R>>>>", "0 0 5 5 re f /X Do /X Do"),
         {{2, 2, kBlack}, {32, 32, kBlack}}},
    });
}

// Deep nesting is legitimate as long as it ends, so a guard against endless recursion must not cut
// off 200 levels. Only the innermost form paints, which means that red appears only if the whole
// chain was followed.
TEST(PageRenderer, FormsShowEachOtherInHundredsOfLevels) {
    constexpr int kLevels = 200;
    std::string forms;
    for (int i = 0; i < kLevels; ++i) {
        // Form 20 shows 21 and so on, up to form 219, which shows the painting form 220 added
        // after the loop.
        const std::string next = std::to_string(21 + i);
        forms += TestPage::Form(20 + i, "/Resources<</XObject<</X " + next + " 0 R>>>>", "q 1 0 0 1 0 0 cm /X Do Q");
    }
    forms += TestPage::Form(20 + kLevels, "", "1 0 0 rg 0 0 40 40 re f");
    Check({{"nested forms", "/X Do", "/XObject<</X 20 0 R>>", forms, {{20, 20, kRed}}}});
}

// A transparency group is composed first and then laid on the page as one object. The cases differ
// in what the objects inside see: nothing of the page if isolated, the page if not, and in a
// knockout group only what lay there before the group began.
TEST(PageRenderer, GroupsAndMasks) {
    // At x = 20 the blue covers the red inside the group, so halving the result gives 7F7FFF.
    // Halving each box separately would let red shine through and give 7F3FBF or so.
    const std::string overlap = "1 0 0 rg 0 0 30 40 re f 0 0 1 rg 10 0 30 40 re f";
    const std::string group = "/Group<</S/Transparency/I true>>", knockout = "/Group<</S/Transparency/K true>>";
    const std::string half = "/ExtGState<</G<</ca 0.5>>>>", multiply = "/ExtGState<</M<</BM/Multiply>>>>";
    // Cyan multiplied with yellow is green, so 00FFFF shows that the isolated group ignored the
    // yellow page. Without isolation the result is green, and a further multiplication by half
    // makes 008000. In the luminosity mask, white keeps the paint, grey 0.5 halves it and places
    // that the mask leaves bare hide it, until /None lifts the mask for the box at x = 20.
    Check({
        {"a group is painted as a whole",
         "/G gs /X Do",
         half + "/XObject<</X 10 0 R>>",
         TestPage::Form(10, group, overlap),
         {{5, 5, "FF7F7F"}, {20, 5, "7F7FFF"}, {35, 5, "7F7FFF"}}},
        {"an isolated group does not see the page",
         "1 1 0 rg 0 0 40 40 re f /X Do",
         "/XObject<</X 10 0 R>>",
         TestPage::Form(10, group + "/Resources<<" + multiply + ">>", "/M gs 0 1 1 rg 0 0 20 40 re f"),
         {{5, 5, "00FFFF"}, {30, 5, "FFFF00"}}},
        {"any other group does, once",
         "1 1 0 rg 0 0 40 40 re f /X Do",
         "/XObject<</X 10 0 R>>",
         TestPage::Form(10, "/Group<</S/Transparency>>/Resources<<" + multiply + ">>",
                        "/M gs 0 1 1 rg 0 0 20 40 re f 0.5 g 0 0 10 40 re f"),
         {{5, 5, "008000"}, {15, 5, kGreen}}},
        {"knockout",
         "/X Do",
         "/XObject<</X 10 0 R>>",
         TestPage::Form(10, knockout + "/Resources<<" + half + ">>",
                        "1 0 0 rg 0 0 40 40 re f /G gs 0 0 1 rg 0 0 20 40 re f"),
         {{5, 5, "7F7FFF"}, {30, 5, kRed}}},
        {"luminosity mask, removed again",
         "/M gs 0 0 20 40 re f /N gs 20 0 10 40 re f",
         "/ExtGState<</M<</SMask<</S/Luminosity/G 10 0 R>>>>/N<</SMask/None>>>>",
         TestPage::Form(10, "/Group<</S/Transparency/CS/DeviceGray>>", "1 g 0 0 40 20 re f 0.5 g 0 30 40 10 re f"),
         {{5, 5, kBlack}, {5, 25, kWhite}, {5, 35, "7F7F7F"}, {25, 25, kBlack}}},
        {"alpha mask",
         "/M gs 0 0 40 40 re f",
         "/ExtGState<</M<</SMask<</S/Alpha/G 10 0 R>>>>>>",
         TestPage::Form(10, group, "0 0 40 20 re f"),
         {{5, 5, kBlack}, {5, 25, kWhite}}},
    });
}

// Blending depends on the backdrop, and the cases pin down which one each object gets. Blank paper
// does not count as white paint: Difference against white would turn yellow into blue, but the
// expected colour is plain yellow.
TEST(PageRenderer, WhatObjectsBlendWith) {
    // D lists two blend modes. The first name is no known mode, so the next one, Difference, has
    // to be used.
    const std::string states =
        "/ExtGState<</H<</ca 0.5/CA 0.5>>/S<</CA 0.5>>/M<</BM/Multiply>>/D<</BM[/New/Difference]>>/A<</AIS true>>>>";
    const std::string forms = states + "/XObject<</X 10 0 R/Y 11 0 R>>", yellow = "1 1 0 rg 0 0 40 40 re f ";
    const std::string group = "/Group<</S/Transparency>>", knockout = "/Group<</S/Transparency/K true>>";
    // Difference of yellow and red is green. The inner group of the knockout case multiplies cyan
    // with the yellow below both groups and gives green; with the red beside it in the outer group
    // it would be black. Where alpha counts as shape, half-opaque blue replaces just half of the
    // red, hence 7F0080. For B, no red may show through the inner half of the stroke at (12, 20).
    Check({
        {"the paper is no backdrop",
         "1 0 0 rg 0 0 20 40 re f /D gs 1 1 0 rg 0 0 40 40 re f",
         states,
         "",
         {{5, 5, kGreen}, {30, 5, "FFFF00"}}},
        {"nor for a form", "/X Do", forms, TestPage::Form(10, "", "/D gs " + yellow), {{5, 5, "FFFF00"}}},
        {"isolated, with the page's resources",
         yellow + "/X Do",
         forms,
         TestPage::Form(10, "/Group<</S/Transparency/I true>>", "/M gs 0 1 1 rg 0 0 40 40 re f"),
         {{5, 5, "00FFFF"}}},
        {"a group starts opaque",
         "/S gs /X Do",
         forms,
         TestPage::Form(10, group, "8 w 0 20 m 40 20 l S"),
         {{5, 20, kBlack}}},
        {"a group in a knockout group sees what lies below both",
         yellow + "/X Do",
         forms,
         TestPage::Form(10, knockout, "1 0 0 rg 0 0 40 40 re f /Y Do") +
             TestPage::Form(11, group, "/M gs 0 1 1 rg 0 0 20 40 re f"),
         {{5, 5, kGreen}, {30, 5, kRed}}},
        {"alpha as shape knocks out its share",
         "/X Do",
         forms,
         TestPage::Form(10, knockout, "1 0 0 rg 0 0 40 40 re f /H gs /A gs 0 0 1 rg 0 0 40 40 re f"),
         {{5, 5, "7F0080"}}},
        {"fill and stroke are one object",
         "/H gs 1 0 0 rg 0 0 1 RG 8 w 10 10 20 20 re B",
         states,
         "",
         {{8, 20, "7F7FFF"}, {12, 20, "7F7FFF"}, {20, 20, "FF7F7F"}}},
    });
}

// A soft mask also has a value outside its form's box, and it is fixed in place by the matrix in
// force when gs sets it, not by later changes.
TEST(PageRenderer, SoftMaskDetails) {
    const auto mask = [](const std::string& entries) { return "/ExtGState<</M<</SMask<<" + entries + ">>>>>>"; };
    // This function maps a mask value v to 1 - v, so 1 hides and 0 shows.
    const std::string inverse = "/TR<</FunctionType 2/Domain[0 1]/C0[1]/C1[0]/N 1>>", all = "/M gs 0 0 40 40 re f";
    // White covers only the left half of the box, which leaves three kinds of place to probe:
    // painted, inside the box but bare, and outside the box.
    const std::string lowerHalf = TestPage::StreamObject(
        10, "/Subtype/Form/BBox[0 0 40 20]/Group<</S/Transparency/CS/DeviceGray>>", "1 g 0 0 20 20 re f");
    const std::string dot = "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray";
    // Inverted, the painted square hides while (30, 5) and (5, 30) show; with a backdrop of 0.5
    // these two become 7F7F7F. In the case with two places, the second gs runs after a shift by
    // 20, so the mask now opens from (20, 20): (25, 25) is painted and (5, 25) is not. The image
    // has an opaque mask of its own that replaces the page's, so it reaches (30, 30); the red box
    // after it is masked again.
    Check({
        {"transfer, outside the box too",
         all,
         mask("/S/Luminosity/G 10 0 R" + inverse),
         lowerHalf,
         {{5, 5, kWhite}, {30, 5, kBlack}, {5, 30, kBlack}}},
        {"backdrop",
         all,
         mask("/S/Luminosity/G 10 0 R/BC[0.5]"),
         lowerHalf,
         {{5, 5, kBlack}, {30, 5, "7F7F7F"}, {5, 30, "7F7F7F"}}},
        {"without a group there is none", all, mask("/S/Luminosity"), "", {{5, 5, kBlack}}},
        {"used in two places, and again elsewhere",
         "/M gs 0 0 4 4 re f 10 10 20 4 re f 1 0 0 1 20 20 cm /M gs -20 0 40 9 re f",
         mask("/S/Alpha/G 10 0 R"),
         lowerHalf,
         {{2, 2, kBlack}, {12, 12, kBlack}, {25, 12, kWhite}, {5, 25, kWhite}, {25, 25, kBlack}}},
        {"an image's own comes first, and only for the image",
         "/M gs 40 0 0 40 0 0 cm /I Do 1 0 0 rg 0 0 1 1 re f",
         mask("/S/Alpha/G 10 0 R") + "/XObject<</I 11 0 R>>",
         lowerHalf + TestPage::StreamObject(11, dot + "/SMask 12 0 R", std::string(1, 0)) +
             TestPage::StreamObject(12, dot, "\xFF"),
         {{5, 5, kRed}, {30, 30, kBlack}}},
    });
}

// Tiles that are much smaller or larger than usual, and the space they are anchored in. A
// pattern's matrix relates to the stream that uses it, so a cm within that stream must not shift
// the tiles.
TEST(PageRenderer, Tilings) {
    const auto tile = [](const std::string& entries, const std::string& content) {
        return TestPage::StreamObject(10, "/PatternType 1/Resources<</ExtGState<</H<</ca 0.5>>>>>>" + entries, content);
    };
    // The pattern fills the same square in the first two cases, and only the tile differs.
    const std::string all = "/Pattern cs /P scn 0 0 40 40 re f", pattern = "/Pattern<</P 10 0 R>>";
    const std::string stripes = "/BBox[0 0 10 10]/XStep 10/YStep 10";
    // The tiny cell is inked over a quarter of its area, which must average to BFBFBF. The large
    // tiles meet at x = 20.4, inside pixel 20; painting their shares of 0.4 and 0.6 one after the
    // other at half opacity would leave that pixel lighter than 7F7F7F. In the last case the
    // page's stripes stay at 10 to 15 despite the shift, while those of the form, shown after the
    // shift by 5, lie at 15 to 20.
    Check({
        {"finer than pixels",
         all,
         pattern,
         tile("/BBox[0 0 0.5 0.5]/XStep 0.5/YStep 0.5", "0 0 0.25 0.25 re f"),
         {{5, 5, "BFBFBF"}, {22, 31, "BFBFBF"}}},
        {"large ones meet without a seam",
         all,
         pattern,
         tile("/BBox[0 0 200 200]/XStep 200/YStep 200/Matrix[1 0 0 1 20.4 0]", "/H gs -5 -5 210 210 re f"),
         {{19, 5, "7F7F7F"}, {20, 5, "7F7F7F"}, {21, 5, "7F7F7F"}}},
        {"one pattern in two colours",
         "/C cs 1 0 0 /P scn 0 0 20 40 re f 0 0 1 /P scn 20 0 20 40 re f",
         pattern + "/ColorSpace<</C[/Pattern/DeviceRGB]>>",
         tile(stripes + "/PaintType 2", "0 0 5 10 re f"),
         {{2, 2, kRed}, {22, 2, kBlue}}},
        {"it moves with a form, not with the matrix",
         "/Pattern cs /P scn 1 0 0 1 5 0 cm -5 0 40 20 re f /X Do",
         pattern + "/XObject<</X 11 0 R>>",
         tile(stripes, "0 0 5 10 re f") + TestPage::Form(11, "", "/Pattern cs /P scn 0 20 40 20 re f"),
         {{12, 5, kBlack}, {17, 5, kWhite}, {12, 25, kWhite}, {17, 25, kBlack}}},
    });
}

// The four mesh types describe the same square from 0 to 30 with the same ramp, so one list of
// spots serves them all.
TEST(PageRenderer, MeshesAndFunctions) {
    // Coordinates of one byte are points; each colour is one byte of grey.
    const auto mesh = [](int type, const std::string& hex) {
        // VerticesPerRow matters only for the lattice, type 5, and BitsPerFlag for the others;
        // both are given to keep one dictionary for all types.
        return TestPage::StreamObject(10,
                                      "/ShadingType " + std::to_string(type) +
                                          "/ColorSpace/DeviceGray/BitsPerCoordinate 8/BitsPerComponent 8/BitsPerFlag "
                                          "8/VerticesPerRow 2/Decode[0 255 0 255 0 1]/Filter/ASCIIHexDecode",
                                      hex + ">");
    };
    const std::string shading = "/Shading<</S 10 0 R>>";
    // Flag 00 starts a new patch. The twelve points then run up the left side, along the top, down
    // the right side and back along the bottom, with 1E being 30.
    const std::string border = "00 0000 000A 0014 001E 0A1E 141E 1E1E 1E14 1E0A 1E00 1400 0A00 ";
    // Colour is taken at the middle of a pixel: 0.5 / 30 of 255 is 4, and 29.5 / 30 of 255 is 251,
    // or FB. At x = 35 the mesh has ended.
    const std::vector<Spot> leftToRight = {{0, 5, "040404"}, {29, 25, "FBFBFB"}, {35, 5, kWhite}};
    // The corner colours 00 00 FF FF follow the order of the border, so both left corners are
    // black and both right ones white. The tensor patch adds four inner points before its colours.
    // The function gives 1 where x is less than y, hence white at (5, 20) and black at (20, 5). In
    // the tiny space the matrix turns a radius of .00001 into 10 points, so rounding small numbers
    // to zero would lose the circle.
    Check({
        {"triangles that share a side", "/S sh", shading, mesh(4, "00 0000 00  00 1E00 FF  00 001E 00  01 1E1E FF"),
         leftToRight},
        {"lattice", "/S sh", shading, mesh(5, "0000 00  1E00 FF  001E 00  1E1E FF"), leftToRight},
        {"patch", "/S sh", shading, mesh(6, border + "00 00 FF FF"), leftToRight},
        {"tensor patch", "/S sh", shading, mesh(7, border + "0A0A 0A14 1414 140A 00 00 FF FF"), leftToRight},
        {"function of the place, within its box",
         "/S sh",
         "/Shading<</S<</ShadingType 1/ColorSpace/DeviceGray/Matrix[40 0 0 40 0 0]/BBox[0 0 30 40]/Function 10 0 R>>>>",
         TestPage::StreamObject(10, "/FunctionType 4/Domain[0 1 0 1]/Range[0 1]", "{lt {1} {0} ifelse}"),
         {{20, 5, kBlack}, {5, 20, kWhite}, {35, 5, kWhite}}},
        {"circles in a tiny space",
         "1000000 0 0 1000000 0 0 cm /S sh",
         "/Shading<</S<</ShadingType 3/ColorSpace/DeviceGray/Coords[.00002 .00002 0 .00002 .00002 "
         ".00001]/Function<</FunctionType 2/Domain[0 1]/C1[0]/N 1>>>>>>",
         "",
         {{20, 25, kBlack}, {20, 35, kWhite}}},
    });
}

// The curve between the patches is a side of a small one and of one that is far larger than the page.
TEST(PageRenderer, PatchesMeetAlongTheirCurves) {
    // Both patches are black and contain the curve from (5, 20) to (35, 20) with the control
    // points (15, 32) and (25, 8). The first lies below it, the second reaches up to C8, which is
    // 200. If the two approximate the curve with a different number of steps, white gaps open
    // between them.
    TestPage page("/S sh", "/Shading<</S 10 0 R>>",
                  TestPage::StreamObject(10,
                                         "/ShadingType 6/ColorSpace/DeviceGray/BitsPerCoordinate 8/BitsPerComponent 8"
                                         "/BitsPerFlag 8/Decode[0 255 0 255 0 1]/Filter/ASCIIHexDecode",
                                         "00 0500 0507 050E 0514 0F20 1908 2314 230E 2307 2300 1900 0F00 00000000"
                                         "00 0514 0F20 1908 2314 2350 238C 23C8 19C8 0FC8 05C8 058C 0550 00000000>"));
    // Several resolutions, because a gap may show at one and fall between pixels at another.
    for (const int scale : {1, 2, 3, 5}) {
        const Bitmap bitmap = page.Render(72 * scale);
        int white = 0;
        // The loops stay one point inside the outer edges at x = 5 and 35, where partly covered
        // pixels would be no sign of a gap.
        for (int y = scale; y < 39 * scale; ++y) {
            for (int x = 6 * scale; x < 34 * scale; ++x) white += Hex(*bitmap.At(x, y)) == kWhite;
        }
        EXPECT_EQ(white, 0) << scale;
    }
}

// Covers where a shading ends, what extends it, and how the two kinds of tiling get their colour.
TEST(PageRenderer, ShadingsAndPatterns) {
    // Red at 0 and blue at 1. The middle of pixel 20 lies at 20.5, which on an axis from 10 to 30
    // is 0.525: red is 0.475 of 255, or 79, and blue is 86.
    const std::string ramp = "/Function<</FunctionType 2/Domain[0 1]/C0[1 0 0]/C1[0 0 1]/N 1>>/ColorSpace/DeviceRGB";
    const std::string cell = "/PatternType 1/TilingType 1/XStep 10/YStep 10/Resources<<>>";
    // /Background shows only where the pattern is painted, so (5, 5) is green and (35, 5), outside
    // the filled box, stays white. The coloured cell starts at (5, 5) and repeats every 10, which
    // puts red at (17, 27) too. An uncoloured cell must ignore its own rg and take the green given
    // with scn. Among the small tiles, x = 37 falls into the inked half of the cell that starts at
    // 36.
    Check({
        {"axial without extension",
         "/S sh",
         "/Shading<</S<</ShadingType 2/Coords[10 0 30 0]" + ramp + ">>>>",
         "",
         {{5, 5, kWhite}, {35, 5, kWhite}, {20, 5, "790086"}}},
        {"extended on one side",
         "/S sh",
         "/Shading<</S<</ShadingType 2/Coords[10 0 30 0]/Extend[false true]" + ramp + ">>>>",
         "",
         {{5, 5, kWhite}, {35, 5, kBlue}}},
        {"radial",
         "/S sh",
         "/Shading<</S<</ShadingType 3/Coords[20 20 5 20 20 15]/Extend[true false]" + ramp + ">>>>",
         "",
         {{20, 20, kRed}, {1, 1, kWhite}}},
        {"background only as a pattern",
         "/Pattern cs /P scn 0 0 20 40 re f",
         "/Pattern<</P<</PatternType 2/Shading<</ShadingType 2/Coords[10 0 30 0]/Background[0 1 0]" + ramp + ">>>>>>",
         "",
         {{5, 5, kGreen}, {35, 5, kWhite}}},
        {"coloured tiles start at their box",
         "/Pattern cs /P scn 0 0 40 40 re f",
         "/Pattern<</P 10 0 R>>",
         TestPage::StreamObject(10, cell + "/PaintType 1/BBox[5 5 15 15]", "1 0 0 rg 5 5 5 5 re f"),
         {{7, 7, kRed}, {17, 27, kRed}, {2, 2, kWhite}, {12, 7, kWhite}}},
        {"uncoloured tiles take the colour",
         "/CS cs 0 1 0 /P scn 0 0 40 40 re f",
         "/ColorSpace<</CS[/Pattern/DeviceRGB]>>/Pattern<</P 10 0 R>>",
         TestPage::StreamObject(10, cell + "/PaintType 2/BBox[0 0 10 10]", "1 0 0 rg 0 0 5 10 re f"),
         {{2, 2, kGreen}, {7, 2, kWhite}, {32, 2, kGreen}}},
        {"many small tiles",
         "/Pattern cs /P scn 0 0 40 40 re f",
         "/Pattern<</P 10 0 R>>",
         TestPage::StreamObject(
             10, "/PatternType 1/TilingType 1/XStep 4/YStep 4/Resources<<>>/PaintType 1/BBox[0 0 4 4]", "0 0 2 4 re f"),
         {{0, 0, kBlack}, {2, 0, kWhite}, {37, 39, kBlack}, {39, 39, kWhite}}},
    });
}

// An image fills the unit square, so the matrix alone decides its size and direction.
TEST(PageRenderer, Images) {
    // Two samples side by side show which way an image has been turned. The sample strings state
    // their length, since a zero byte would otherwise end them.
    const std::string two = "/Subtype/Image/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray";
    // The turned matrix sends the image's left-to-right direction upwards, so the black sample
    // fills the lower half and the white one the upper. In the stencil, 40 has the bits 0 and 1 in
    // front: 0 paints and 1 leaves the page as it is. A mask value of 80 over a black sample gives
    // 7F7F7F.
    Check({
        {"upright",
         "40 0 0 40 0 0 cm /I Do",
         "/XObject<</I 10 0 R>>",
         TestPage::StreamObject(10, two, std::string("\0\xFF", 2)),
         {{5, 5, kBlack}, {35, 35, kWhite}}},
        {"turned",
         "0 40 -40 0 40 0 cm /I Do",
         "/XObject<</I 10 0 R>>",
         TestPage::StreamObject(10, two, std::string("\0\xFF", 2)),
         {{5, 5, kBlack}, {35, 5, kBlack}, {5, 35, kWhite}}},
        {"stencil",
         "1 0 0 rg 40 0 0 40 0 0 cm BI /W 2 /H 1 /IM true ID \x40 EI",
         "",
         "",
         {{5, 5, kRed}, {35, 5, kWhite}}},
        {"soft mask",
         "40 0 0 40 0 0 cm /I Do",
         "/XObject<</I 10 0 R>>",
         TestPage::StreamObject(10, two + "/SMask 11 0 R", std::string(2, '\0')) +
             TestPage::StreamObject(11, two, std::string("\x80\0", 2)),
         {{5, 5, "7F7F7F"}, {35, 5, kWhite}}},
    });
}

// With glyphs that are plain squares, each text parameter can be read off as a position or size.
// The two glyph procedures differ in their first operator: after d1 the colour comes from the text
// and the green inside is ignored, after d0 the glyph sets its own.
TEST(PageRenderer, TextStateAndGlyphProcedures) {
    // The letter a is a square of one em; b is coloured by itself.
    const std::string font = "/Font<</F 10 0 R>>";
    const std::string objects =
        "10 0 obj <</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]/FontMatrix[1 0 0 1 0 0]/FirstChar 97/LastChar 98"
        "/Widths[1 1]/Encoding<</Differences[97/a/b]>>/CharProcs<</a 11 0 R/b 12 0 R>>/Resources<<>>>> endobj\n" +
        TestPage::StreamObject(11, "", "1 0 0 0 1 1 d1 0 1 0 rg 0 0 1 1 re f") +
        TestPage::StreamObject(12, "", "1 0 d0 0 0 1 rg 0 0 1 1 re f");
    // Spacing: (10 + 5) * 2 is an advance of 30, and each square is 20 wide, which leaves a gap
    // from 20 to 30. Shift: -1000 moves by 10 points, halved by the scaling of 50, so the square
    // spans 5 to 10. Rise: the line drops from 20 to 10 and the rise of 5 lifts the square to 15
    // to 25. Invisible text still advances, so the second square starts at 10. A box stated too
    // small in d1 must not cut the glyph.
    Check({
        {"colours", "BT 1 0 0 rg /F 10 Tf (ab) Tj ET", font, objects, {{5, 5, kRed}, {15, 5, kBlue}, {25, 5, kWhite}}},
        {"spacing",
         "BT /F 10 Tf 5 Tc 200 Tz (aa) Tj ET",
         font,
         objects,
         {{15, 5, kBlack}, {25, 5, kWhite}, {35, 5, kBlack}}},
        {"shift",
         "BT /F 10 Tf 50 Tz [-1000 (a)] TJ ET",
         font,
         objects,
         {{2, 5, kWhite}, {7, 5, kBlack}, {12, 5, kWhite}}},
        {"rise and lines",
         "BT /F 10 Tf 10 TL 0 20 Td 5 Ts (a) ' ET",
         font,
         objects,
         {{5, 12, kWhite}, {5, 17, kBlack}, {5, 24, kBlack}}},
        {"clipping mode", "BT /F 10 Tf 7 Tr (a) Tj ET", font, objects, {{5, 5, kWhite}}},
        {"a box that is stated too small",
         "BT /F 30 Tf (a) Tj ET",
         font,
         objects + TestPage::StreamObject(11, "", "1 0 0 0 0.2 0.2 d1 0 0 1 1 re f"),
         {{25, 25, kBlack}}},
        {"restored font", "BT /F 10 Tf q /F 30 Tf Q (a) Tj ET", font, objects, {{5, 5, kBlack}, {5, 15, kWhite}}},
        {"invisible", "BT /F 10 Tf 3 Tr (a) Tj 0 Tr (a) Tj ET", font, objects, {{5, 5, kWhite}, {15, 5, kBlack}}},
    });
}

// Modes 0 to 3 fill, stroke, do both or do neither; 4 to 7 do the same and also add the letter to
// the clip. The clip takes effect at ET, so the green bar painted afterwards reveals it.
TEST(PageRenderer, TextRenderModes) {
    // The stem of the letter covers the page from x = 11 to 29, and its whole height.
    const std::string font = "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>>>";
    // The pen is 6 wide and reaches 3 beyond the stem, from 11 out to 8.
    const auto show = [](int mode) {
        return "1 0 0 rg 0 0 1 RG 6 w BT /F 130 Tf " + std::to_string(mode) +
               " Tr 2 -20 Td (I) Tj ET 0 1 0 rg 0 30 40 10 re f";
    };
    // The edge spot at x = 9 is therefore outside the fill but within the stroke. The spot beside
    // the letter at (2, 35) is green only if no clip was set.
    const auto spots = [](const char* inside, const char* edge, const char* beside) {
        return std::vector<Spot>{{20, 10, inside}, {9, 10, edge}, {20, 35, kGreen}, {2, 35, beside}};
    };
    Check({{"0", show(0), font, "", spots(kRed, kWhite, kGreen)},
           {"1", show(1), font, "", spots(kWhite, kBlue, kGreen)},
           {"2", show(2), font, "", spots(kRed, kBlue, kGreen)},
           {"3", show(3), font, "", spots(kWhite, kWhite, kGreen)},
           {"4", show(4), font, "", spots(kRed, kWhite, kWhite)},
           {"5", show(5), font, "", spots(kWhite, kBlue, kWhite)},
           {"6", show(6), font, "", spots(kRed, kBlue, kWhite)},
           {"7", show(7), font, "", spots(kWhite, kWhite, kWhite)}});
}

// Marked content tied to a hidden layer is skipped, up to the EMC that belongs to it. The EMC of
// the nested /Span must not end the hiding early, or the box at x = 15 would appear.
TEST(PageRenderer, Layers) {
    const std::string layer = "19 0 obj <</Type/OCG/Name(off)>> endobj\n";
    // With the single layer off, AllOff holds and shows its content, whether the layer stands
    // alone or in an array. Or of the layer and its negation is true, And of the two is false. The
    // expression that contains itself nine times has no value of its own; evaluation has to end,
    // and the content is shown.
    Check({
        {"hidden layer",
         "/OC /L BDC 0 0 10 10 re f /Span BMC EMC 10 0 10 10 re f EMC 20 0 10 10 re f",
         "/Properties<</L 19 0 R>>",
         layer,
         {{5, 5, kWhite}, {15, 5, kWhite}, {25, 5, kBlack}}},
        {"one member without an array",
         "/OC/L BDC 0 0 10 10 re f EMC",
         "/Properties<</L<</Type/OCMD/OCGs 19 0 R/P/AllOff>>>>",
         layer,
         {{5, 5, kBlack}}},
        {"expressions",
         "/OC/A BDC 0 0 10 10 re f EMC /OC/B BDC 10 0 10 10 re f EMC",
         "/Properties<</A<</Type/OCMD/VE[/Or 19 0 R[/Not 19 0 R]]>>/B<</Type/OCMD/VE[/And 19 0 R[/Not 19 0 R]]>>>>",
         layer,
         {{5, 5, kBlack}, {15, 5, kWhite}}},
        {"an expression inside itself",
         "/OC/A BDC 0 0 10 10 re f EMC",
         "/Properties<</A<</Type/OCMD/VE 10 0 R>>>>",
         "10 0 obj [/And" + Repeated(" 10 0 R", 9) + "] endobj\n",
         {{5, 5, kBlack}}},
        {"none of its members",
         "/OC /L BDC 0 0 10 10 re f EMC",
         "/Properties<</L<</Type/OCMD/OCGs[19 0 R]/P/AllOff>>>>",
         layer,
         {{5, 5, kBlack}}},
    });
}

// The crop box is 20 by 10 points, so the turned bitmap is 10 wide and 20 high. Turning clockwise
// brings the lower left corner to the upper left, where bitmap lines start.
TEST(PageRenderer, ShowsTheCropBoxAsTurned) {
    TestPage page("1 0 0 rg 10 10 5 5 re f", "", "", "/CropBox[10 10 30 20]/Rotate 90");
    const Bitmap bitmap = page.Render();
    EXPECT_EQ(bitmap.box, (IntRect{0, 0, 10, 20}));
    // This pixel shows the page near (12, 12), inside the red box; the next one shows the place
    // near (12, 17), above it.
    EXPECT_EQ(Hex(*bitmap.At(2, 2)), kRed);
    EXPECT_EQ(Hex(*bitmap.At(7, 2)), kWhite);
}

// Each form shows the next one ten times: without a budget for the page this would never end.
TEST(PageRenderer, HostileNestingEnds) {
    // The chain has 18 forms, so the last would be shown 10 to the power of 17 times. The marks
    // vary what each level does besides: nothing, a fill, a fill with a pattern whose tile shows
    // the chain again, or text without a font.
    for (const char* marks : {"", "0 0 40 40 re f ", "/Pattern cs /P scn 0 0 40 40 re f ", "BT (text) Tj ET "}) {
        std::string objects = TestPage::StreamObject(9, "/PatternType 1/BBox[0 0 9 9]/XStep 9/YStep 9", "/X Do");
        for (int i = 10; i < 28; ++i) {
            objects += TestPage::Form(i, "/Resources<</XObject<</X " + std::to_string(i + 1) + " 0 R>>>>",
                                      marks + Repeated("/X Do ", 10));
        }
        // What follows is not lost with it.
        Check({{marks,
                "/X Do /Y Do",
                "/XObject<</X 10 0 R/Y 30 0 R>>/Pattern<</P 9 0 R>>",
                objects + TestPage::Form(30, "", "1 0 0 rg 0 0 5 5 re f"),
                {{2, 2, kRed}}}});
    }
}

// A render that is cancelled, or has used up its budget as here, draws the letters of bitmap fonts roughly.
TEST(PageRenderer, UnfinishedGlyphsAreNotKept) {
    // The glyph is a plain square in a font of its own, shown by a procedure that could be kept
    // between renders.
    std::string objects =
        "8 0 obj <</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]/FontMatrix[1 0 0 1 0 0]/FirstChar 97/LastChar 97"
        "/Widths[1]/Encoding<</Differences[97/a]>>/CharProcs<</a 9 0 R>>/Resources<<>>>> endobj\n" +
        TestPage::StreamObject(9, "", "1 0 0 0 1 1 d1 0 0 1 1 re f");
    // The forms are translucent groups, each with ten more inside, so that they use up the budget
    // before the text is reached.
    for (int i = 10; i < 28; ++i) {
        objects += TestPage::Form(i,
                                  "/Group<</S/Transparency>>/Resources<</ExtGState<</G<</ca 0.5>>>>/XObject<</X " +
                                      std::to_string(i + 1) + " 0 R>>>>",
                                  "/G gs 0 0 40 40 re f " + Repeated("/X Do ", 10));
    }
    // At 2000 dpi the letter is 0.1 * 2000 / 72 = 2.8 pixels wide and starts between two pixels,
    // so a rough drawing differs from an exact one.
    const std::string text = "BT /F 0.1 Tf 5.01 5.01 Td (a) Tj ET";
    const std::string resources = "/Font<</F 8 0 R>>/XObject<</X 10 0 R>>";
    constexpr double kDpi = 2'000;  // whole pages of many pixels cost the most
    // The reference has neither the costly forms nor a shared cache.
    const Bitmap expected = TestPage(text, resources, objects).Render(kDpi);
    TestPage page("/X Do " + text, resources, objects);
    RenderCache cache;
    // This picture is of no interest; the call is there to fill the cache while the budget runs
    // out.
    page.Render(kDpi, &cache);
    // The page object and its font stay the same, so a glyph kept from the first render would be
    // found again and spoil the comparison.
    page.Page().content = text;
    EXPECT_TRUE(page.Render(kDpi, &cache).pixels == expected.pixels);
}

// The counterpart to the nesting test: 10,000 uses of a symbol with 100 boxes make a million
// boxes, which is still honest work. The limit must not drop the last one, drawn alone at (30,
// 30).
TEST(PageRenderer, ASymbolIsShownAsOftenAsAMapWants) {
    const std::string symbol = TestPage::Form(10, "", Repeated("0 0 1 1 re f ", 100));
    Check({{"the last one",
            Repeated("q 1 0 0 1 5 5 cm /X Do Q ", 10'000) + "1 0 0 1 30 30 cm /X Do",
            "/XObject<</X 10 0 R>>",
            symbol,
            {{30, 30, kBlack}}}});
}

// A page may be drawn in pieces, so a piece must match the same area of the whole. The content
// holds what depends on a distant origin: tiles that overlap, as their box of 20 exceeds the step
// of 11, a dashed line that starts far outside the page, and a soft mask over that line.
TEST(PageRenderer, PartsFitTogether) {
    TestPage page(
        "/Pattern cs /P scn 0 0 40 40 re f /M gs 1 0 0 RG [1 2] 0 d -900 -800 m 40 38 l S",
        "/Pattern<</P 10 0 R>>/ExtGState<</M<</SMask<</S/Alpha/G 11 0 R>>>>>>",
        TestPage::StreamObject(10, "/PatternType 1/BBox[0 0 20 20]/XStep 11/YStep 11", "0 0 m 15 0 l 0 9 l f") +
            TestPage::Form(11, "", "0 0 m 40 0 l 30 40 l f"));
    const Bitmap whole = page.Render(500);
    RenderOptions options = OptionsForDpi(page.Page().geometry, 500);
    // An area away from the edges, so the dash phase and the tile positions cannot be counted from
    // its own corner.
    options.area = {100, 120, 170, 190};
    RenderCache cache;
    Bitmap part;
    ASSERT_TRUE(RenderContentToRgb(page.Page(), options, cache, part));
    int largest = 0;
    for (int y = part.box.y0; y < part.box.y1; ++y) {
        for (int x = part.box.x0; x < part.box.x1; ++x) {
            // Both bitmaps are addressed with the same page-wide pixel positions, so the part
            // needs no offset. Small differences of rounding are allowed, up to 3 of 255.
            largest = std::max(largest, std::abs(int(Channel(*part.At(x, y), 1)) - int(Channel(*whole.At(x, y), 1))));
        }
    }
    EXPECT_LE(largest, 3);
}

// Text, a group and an image put different kinds of work on one cache. Four threads render the
// same page 20 times each, and every result must equal the one made before without that cache.
TEST(PageRenderer, ThreadsShareACache) {
    const std::string objects =
        TestPage::Form(10, "/Group<</S/Transparency/I true>>/Resources<</ExtGState<</G<</ca 0.5>>>>>>",
                       "/G gs 0 0 1 rg 0 0 20 20 re f") +
        TestPage::StreamObject(11, "/Subtype/Image/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray",
                               std::string("\0\xFF", 2));
    TestPage page("BT /F 12 Tf 2 25 Td (Text) Tj ET /X Do q 20 0 0 20 20 0 cm /I Do Q",
                  "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>/XObject<</X 10 0 R/I 11 0 R>>", objects);
    const Bitmap expected = page.Render(100);
    RenderCache cache(20'000);  // so small that threads take each other's entries away
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t) {
        // The threads hold references to the page, the cache and the expected bitmap, so these
        // have to outlive them.
        threads.emplace_back([&] {
            for (int i = 0; i < 20; ++i) EXPECT_EQ(page.Render(100, &cache).pixels, expected.pixels);
        });
    }
    // Joining must come before the locals go; destroying a thread that is still joinable would end
    // the program.
    for (std::thread& thread : threads) thread.join();
}

}  // namespace
}  // namespace tavro
