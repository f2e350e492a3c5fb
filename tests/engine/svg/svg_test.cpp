/*
 * Feeds small SVG texts to ConvertSvgToContent and compares the PDF operators that come back as
 * text. Draw() cuts off the frame around a drawing and PathOf() the paint as well, so that the
 * tables show just the part under test. Where a drawing needs something from the PDF around it, an
 * SvgHost with lambdas takes that part: they note what they are asked for and return a name or
 * content that has to turn up in the result. Other tests build drawings whose references multiply
 * or run in circles, and bound the size of what is written.
 */
#include "engine/svg/svg.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/svg/svg_resources.h"

namespace tavro {
namespace {

// What a drawing of 100 x 100 units writes into a box of the same size: y counts from the bottom. Numbers lose their
// empty decimals; what frames every drawing is left out.
std::string Draw(const std::string& elements, const std::string& root = "", const SvgHost& host = {}) {
    std::string content;
    // root lands in the start tag behind the viewBox, which lets a test put attributes on the
    // outermost element. A conversion that fails gives a text that matches none of the expected
    // drawings, not an empty one, since "" stands for a drawing that succeeds but paints nothing.
    if (!ConvertSvgToContent("<svg viewBox='0 0 100 100' " + root + ">" + elements + "</svg>", 0, 0, 100, 100, host,
                             content)) {
        return "no drawing";
    }
    const std::string begin = "q\n0 j 0 J\n4 M\nq\n", end = "Q\nQ\n";
    EXPECT_TRUE(content.starts_with(begin) && content.ends_with(end)) << content;
    content = content.substr(begin.size(), content.size() - begin.size() - end.size());
    // Just the three zeros go: 10.000 becomes 10, while -5.500 keeps its decimals. Line ends
    // become spaces afterwards, so that an expected drawing fits into one string.
    for (size_t at; (at = content.find(".000")) != std::string::npos;) content.erase(at, 4);
    for (char& c : content) c = c == '\n' ? ' ' : c;
    return content;
}

// The path that a "d" attribute gives, y down as in the attribute.
std::string PathOf(const std::string& data) {
    // The matrix on the root maps y to 100 - y and the page turns it over once more, so the two
    // cancel out: a y of 10 becomes 90 and then 10 again.
    std::string drawn = Draw("<path d='" + data + "'/>", "transform='matrix(1 0 0 -1 0 100)'");
    const std::string begin = "q 0 0 0 rg ", end = "f Q ";
    // A path that paints nothing comes back from Draw() as "", which has no paint to cut off and
    // is handed on as it is. That is what the rows with an empty path compare with.
    if (!drawn.starts_with(begin)) return drawn;
    return drawn.substr(begin.size(), drawn.size() - begin.size() - end.size());
}

// Besides the plain commands, the rows cover what is easily lost: pairs after the first one of an
// M are lines, z takes the current point back to the start of its subpath (after "M5 5h5z" an l1 1
// ends at 6 6), and an unknown command ends the path but keeps what came before it. Data that does
// not begin with a move gives nothing.
TEST(SvgPath, FollowsItsCommands) {
    // Quadratic curves are written as cubic ones, with control points two thirds of the way to the
    // quadratic one: for Q15 15 30 0 from the origin these are 10 10 and 20 10. T mirrors the last
    // control point, here to 45 -15, which gives 40 -10 and 50 -10. Without a curve before it, S
    // or T takes the current point instead. Half a circle becomes two quarters with handles of
    // 0.5523 times the radius, and an arc whose radius is zero or too large to reckon with becomes
    // a line.
    const struct {
        const char *data, *path;
    } rows[] = {
        {"M10 10 20 20 30 10", "10 10 m 20 20 l 30 10 l "},
        {"m10 10 20 20h5v-5z", "10 10 m 30 30 l 35 30 l 35 25 l h "},
        {"M10-5.5e0,3", "10 -5.500 m 3 0 l "},
        {"m.5.5l-1-1", "0.500 0.500 m -0.500 -0.500 l "},
        {"M5 5h5zl1 1", "5 5 m 10 5 l h 6 6 l "},
        {"M0 0C0 10 10 10 10 0S20-10 20 0", "0 0 m 0 10 10 10 10 0 c 10 -10 20 -10 20 0 c "},
        {"M10 10s5-5 10 0", "10 10 m 10 10 15 5 20 10 c "},
        {"M0 0Q15 15 30 0T60 0", "0 0 m 10 10 20 10 30 0 c 40 -10 50 -10 60 0 c "},
        {"M0 0T30 30", "0 0 m 0 0 10 10 30 30 c "},
        // Flags need nothing between them and the next number.
        {"M0 0a10 10 0 0120 0", "0 0 m 0 -5.523 4.477 -10 10 -10 c 15.523 -10 20 -5.523 20 0 c "},
        {"M0 0a5 5 0 0 0 20 0", "0 0 m 0 5.523 4.477 10 10 10 c 15.523 10 20 5.523 20 0 c "},  // too small: grows
        {"M0 0H5za10 10 0 0120 0", "0 0 m 5 0 l h 0 -5.523 4.477 -10 10 -10 c 15.523 -10 20 -5.523 20 0 c "},
        {"M0 0A0 9 0 0 0 20 0", "0 0 m 20 0 l "},
        {"M0 0A1e200 1e200 0 0 0 20 0", "0 0 m 20 0 l "},
        {"M0 0L10 0 B 20 20", "0 0 m 10 0 l "},
        {"10 10 L 20 20", ""},
        {"", ""},
    };
    for (const auto& row : rows) EXPECT_EQ(PathOf(row.data), row.path) << row.data;
}

// A style wins over the attribute of the same name, and what an element does not set comes from
// its parents. A reference that leads nowhere falls back to the colour behind it, or to no paint
// if there is none, whereas an unknown colour name is ignored and leaves the fill black.
TEST(SvgPaint, ComesFromAttributesStylesAndParents) {
    // M0 10H9 as it comes out on the page: y 10 from the top is 90 from the bottom. The rows with
    // other elements are chosen to give the same line.
    const std::string path = "0 90 m 9 90 l ";
    // Transforms are worked into the numbers and not written as a matrix: under scale(2) the end
    // 4.5 becomes 9, the stroke width 1 becomes 2 and the dashes 3,1.25 become 6 2.5. A stroke
    // width of 10% is 10 units in this view box. The odd last number of the polyline has no
    // partner and is dropped.
    const struct {
        const char* element;
        std::string drawn;
    } rows[] = {
        {"<path d='M0 10H9'/>", "q 0 0 0 rg " + path + "f Q "},
        {"<path d='M0 10H9' fill='none'/>", ""},
        {"<path d='M0 10H9' stroke='#00f'/>", "q 0 0 0 rg 0 0 1 RG 1 w " + path + "B Q "},
        {"<path d='M0 10H9' fill='red' style='fill: lime; fill-rule: evenodd'/>", "q 0 1 0 rg " + path + "f* Q "},
        {"<g fill='red' stroke='#fff'><path d='M0 10H9' fill='none' stroke-width='10%'/></g>",
         "q q 1 1 1 RG 10 w " + path + "S Q Q "},
        {"<g transform='scale(2)'><path d='M0 5H4.5' fill='none' stroke='red' stroke-linecap='round' "
         "stroke-linejoin='bevel' stroke-dasharray='3,1.25'/></g>",
         "q q 1 0 0 RG 2 w 1 J 2 j [6 2.5] 0 d " + path + "S Q Q "},
        {"<path d='M0 10H9' fill='url(#nothing) red'/>", "q 1 0 0 rg " + path + "f Q "},
        {"<path d='M0 10H9' fill='url(#nothing)'/>", ""},
        {"<path d='M0 10H9' fill='no such colour'/>", "q 0 0 0 rg " + path + "f Q "},
        {"<line y1='10' x2='9' y2='10'/>", "q 0 0 0 RG 1 w " + path + "S Q "},
        {"<polyline points='0 10 9 10 7' fill='none' stroke='red'/>", "q 1 0 0 RG 1 w " + path + "S Q "},
    };
    for (const auto& row : rows) EXPECT_EQ(Draw(row.element), row.drawn) << row.element;
    // Paint on the root is inherited like that of a group but needs no q and Q of its own. No
    // color is set here, so currentColor is black.
    EXPECT_EQ(Draw("<path d='M0 10H9'/>", "fill='none' stroke='currentColor' stroke-width='2'"),
              "q 0 0 0 RG 2 w " + path + "S Q ");
}

TEST(SvgShapes, AreClosedPaths) {
    // The rectangle spans y 20 to 60 from the top, so it lies between 80 and 40 on the page, and h
    // closes it before it is filled.
    EXPECT_EQ(Draw("<rect x='10' y='20' width='30' height='40'/>"),
              "q 0 0 0 rg 10 80 m 40 80 l 40 40 l 10 40 l h f Q ");
    EXPECT_EQ(Draw("<polygon points='0,0 10,0 10,10'/>"), "q 0 0 0 rg 0 100 m 10 100 l 10 90 l h f Q ");
    EXPECT_EQ(Draw("<rect width='10px' height='4'/><circle r='0'/><polygon points='5 5'/><text>a</text>"), "");
    // One radius stands for both, and none is more than half a side.
    EXPECT_EQ(Draw("<rect width='20' height='20' rx='50'/>"), Draw("<rect width='20' height='20' rx='10' ry='10'/>"));
}

// Each row has to draw exactly what the bare square does. Markup within comments and CDATA
// sections must not be taken for elements, nor a > within a quoted value for the end of a tag.
// Prefixes, line breaks around the = and attributes without a value or quotes are accepted.
// Children of an unknown element are drawn, but its transform has no effect on them.
TEST(SvgElements, SurviveWhatSurroundsThem) {
    const std::string square = "<rect width='10' height='10'/>", drawn = Draw(square);
    const std::string rows[] = {
        "<!-- a > b <rect width='5' height='5'/> -->" + square,
        "<style><![CDATA[ a > b { } <rect width='5' height='5'/> ]]></style>" + square,
        "<metadata a='1 > 0'><rdf:RDF/></metadata>" + square,
        "<svg:rect width = \"10\" height\n=\n'10' disabled data-x=3 />",
        "<defs>" + square + "</defs><title>x</title><unknown transform='scale(2)'>" + square + "</unknown>",
    };
    for (const std::string& row : rows) EXPECT_EQ(Draw(row), drawn) << row;

    std::string content;
    // The <svg/> within the comment must not be taken for the root. The root has no view box and
    // no end tag, yet its upper left corner comes to lie at the top of the box of 9 units.
    EXPECT_TRUE(ConvertSvgToContent("<?xml version='1.0'?><!-- <svg/> --><svg width='9' height='9'>" + square, 0, 0, 9,
                                    9, {}, content));
    EXPECT_NE(content.find("0.000 9.000 m"), std::string::npos) << content;
    // When the loop starts, content still holds the drawing from above, so the first round also
    // shows that a failure empties the string.
    for (const char* none : {"", "text", "<svg", "<svg viewBox='0 0 0 10'/>", "<g></g>"}) {
        EXPECT_FALSE(ConvertSvgToContent(none, 0, 0, 9, 9, {}, content)) << none;
        EXPECT_EQ(content, "");
    }
}

TEST(SvgUse, DrawsWhatItNamesAndEnds) {
    const std::string box = "<rect id='a' width='10' height='10'/>";
    // The x of a use acts like a translation around the element it names.
    EXPECT_EQ(Draw("<defs>" + box + "</defs><use href='#a' x='5'/>"),
              Draw("<g transform='translate(5)'><rect width='10' height='10'/></g>"));
    // The view box of 10 units has to fill a width and height of 50, which comes to a scale of 5.
    EXPECT_EQ(Draw("<symbol id='a' viewBox='0 0 10 10'><path d='M1 1H2'/></symbol><use xlink:href='#a' width='50' "
                   "height='50'/>"),
              Draw("<g transform='scale(5)'><path d='M1 1H2'/></g>"));
    // The group refers to itself. The circle is cut after three nested levels, and each q still
    // has its Q.
    EXPECT_EQ(Draw("<g id='a'><use href='#a'/></g>"), "q q q Q Q Q ");

    // Ten times ten times ten ...: the drawing ends all the same.
    std::string bomb = "<defs><path id='p0' d='M0 0H1'/>";
    // Level i refers ten times to level i - 1, so drawing p11 in full would paint p0 10^11 times.
    for (int i = 1; i < 12; ++i) {
        bomb += "<g id='p" + std::to_string(i) + "'>";
        for (int n = 0; n < 10; ++n) bomb += "<use href='#p" + std::to_string(i - 1) + "'/>";
        bomb += "</g>";
    }
    std::string content;
    // Running into the limit is no failure: the call still returns true, and the content stays
    // below 50 MiB.
    EXPECT_TRUE(ConvertSvgToContent("<svg>" + bomb + "</defs><use href='#p11'/></svg>", 0, 0, 9, 9, {}, content));
    EXPECT_LT(content.size(), size_t{50} << 20);

    std::string deep;
    // The groups are left open, 100'000 deep. With one q and Q for each level the result would
    // have some 400'000 characters.
    for (int i = 0; i < 100'000; ++i) deep += "<g>";
    EXPECT_LT(Draw(deep + box).size(), 2000u);
}

// The counterpart of the test above: limits that stop runaway references must not cut short a plot
// that merely has many points.
TEST(SvgUse, DrawsEveryPointOfALargePlot) {
    constexpr size_t kPoints = 20'000;
    std::string outline = "M0 0";
    // The curves are there for their length alone; all eight end at the same point.
    for (int i = 0; i < 8; ++i) outline += " C 0.795609 3 1.55874 2.683901 2.12132 2.12132";
    std::string plot = "<svg><defs><path id='dot' d='" + outline + "'/></defs>";
    for (size_t i = 0; i < kPoints; ++i) plot += "<use href='#dot' x='73.832727' y='295.488'/>";
    std::string content;
    ASSERT_TRUE(ConvertSvgToContent(plot, 0, 0, 100, 100, {}, content));
    // Each dot is one fill. Counting the letter works as long as no other operator in this content
    // contains an f.
    EXPECT_EQ(static_cast<size_t>(std::ranges::count(content, 'f')), kPoints);
}

TEST(SvgGroup, TakesItsOpacityAsAWhole) {
    SvgHost host;
    std::string states;
    // The opacities are cut to four characters, so 0.125 is noted as 0.12.
    host.MakeExtGState = [&](double fill, double stroke, int32_t blend) {
        states += std::to_string(fill).substr(0, 4) + " " + std::to_string(stroke).substr(0, 4) + " " +
                  std::to_string(blend) + ";";
        return std::string("GS");
    };
    const std::string shape = "<path d='M10 10H30V20z' fill-opacity='.5' opacity='.5' stroke='red' stroke-width='4'/>";
    // With no MakeGroup, the opacity of the group is multiplied into its shapes: 0.5 * 0.5 * 0.5 =
    // 0.125 for the fill and 0.5 * 0.5 = 0.25 for the stroke, which has no opacity of its own.
    EXPECT_NE(Draw("<g opacity='.5'>" + shape + "</g>", "", host).find("/GS gs"), std::string::npos);
    EXPECT_EQ(states, "0.12 0.25 0;");  // nothing makes groups: each shape has its part

    Rect box;
    // Now opacity and blend mode go to the group as a whole, and the shape inside keeps just its
    // own 0.25 and 0.5. The returned operators take the place of the content that was handed over.
    host.MakeGroup = [&](const std::string& content, const Rect& extent, double opacity, int32_t blend) {
        EXPECT_NE(content.find("B\n"), std::string::npos);
        EXPECT_EQ(opacity, 0.5);
        EXPECT_EQ(blend, 12);
        box = extent;
        return std::string("/Group Do\n");
    };
    states.clear();
    EXPECT_EQ(Draw("<g style='opacity: .5; mix-blend-mode: multiply'>" + shape + "</g>", "", host), "q /Group Do Q ");
    EXPECT_EQ(states, "0.25 0.50 0;");
    // The path covers x 10 to 30 and y 80 to 90. Half the stroke width times the mitre limit, 2 *
    // 4 = 8, is added on each side.
    EXPECT_EQ(box, (Rect{2, 72, 38, 98}));  // with room for mitred corners
}

TEST(SvgContent, HoldsNothingThatIsNoContent) {
    // The rows below must come out like this one path, without a trace of what was dropped.
    const std::string plain = Draw("<path d='M0 0H9' stroke='red'/>");
    // A negative dash length voids the whole pattern and leaves a solid line. The product of 1e308
    // and 1e300 is infinite, which PDF has no number for, so that path goes as a whole.
    const std::string rows[] = {
        "<path d='M0 0H9' stroke='red' stroke-dasharray='3 -1'/>",
        "<path d='M0 0H9' stroke='red'/><path d='M0 0H1e308' transform='scale(1e300)'/><path d='L5 5'/>",
        "<g display='none'><circle r='1'/></g><circle r='1' style='visibility: hidden'/>"
        "<path d='M0 0H9' stroke='red'/>",
    };
    for (const std::string& row : rows) EXPECT_EQ(Draw(row), plain) << row;
    EXPECT_EQ(Draw("<clipPath id='c'/><path d='M0 0H9' stroke='red' clip-path='url(#c)'/>"), "q " + plain + "Q ");
}

TEST(SvgText, IsOneLineOfLatin1AndCountsInItsGroup) {
    SvgHost host;
    host.DefaultFontName = [] { return "F1"; };
    EXPECT_EQ(
        Draw("<text x='10' y='20' font-size='12' fill='red'> f(\u00e9)&amp;\u20ac\\ </text><text> </text>", "", host),
        "q 1 0 0 rg BT /F1 1 Tf 12 0 0 12 10 80 Tm (f\\(\xE9\\)&?\\\\) Tj ET Q ");
    Rect box;
    // An inner group has to be finished before the outer one can contain it, so box ends up with
    // the extent of the outer group.
    host.MakeGroup = [&](const std::string&, const Rect& extent, double, int32_t) {
        box = extent;
        return "/Group Do\n";
    };
    Draw("<g opacity='.5'><g opacity='.5'><text y='50' font-size='10'>MM</text></g></g>", "", host);
    // Two letters of 0.833 em at size 10 make 16.66. A text that did not count would leave the box
    // without this width.
    EXPECT_NEAR(box.x1, 16.66, 0.01);
}

TEST(SvgImage, IsDecodedOnceAndStandsUpright) {
    SvgHost host;
    std::string files;
    // Appends the bytes of each file it is given, so a picture decoded twice would show up as
    // "foofoo".
    host.MakeImage = [&](std::string_view file) {
        files += file;
        return "Im1";
    };
    // The base64 data has a line break in its middle and still decodes to "foo". An href that
    // holds no data but a path reaches neither the host nor the drawing.
    const std::string drawn = Draw(
        "<image id='i' x='5' y='5' width='10' height='20' xlink:href='data:image/png;base64,Zm\n9v'/>"
        "<use href='#i'/><image width='5' height='5' href='/etc/passwd'/>",
        "", host);
    // The picture fills the unit square, so the matrix gives its size and its lower left corner:
    // 100 - 5 - 20 = 75.
    EXPECT_EQ(drawn, "q 10 0 0 20 5 75 cm /Im1 Do Q q q 10 0 0 20 5 75 cm /Im1 Do Q Q ");
    EXPECT_EQ(files, "foo");
}

// Each level holds ten shapes that refer to the level below, and the lowest refers to the highest again.
// A tenth of the object's own box beyond it on every side, wherever the object was moved.
TEST(SvgReferences, AMaskWithoutUnitsMeasuresByItsObject) {
    Rect region;
    SvgHost host;
    // The comma expression notes the region and returns the name of the mask.
    host.MakeSoftMask = [&](const std::string&, const Rect& box) { return region = box, "Mask"; };
    host.MakeGroup = [](const std::string& content, const Rect&, double, int32_t) { return content; };
    Draw(
        "<mask id='m'><rect x='-50' y='-50' width='100' height='100' fill='white'/></mask>"
        "<g transform='translate(50 50)'><circle r='20' mask='url(#m)'/></g>",
        "", host);
    // The circle covers 30 to 70 in both directions once it is moved, and a tenth more makes 26 to
    // 74. A region measured before the translation would end near 24 and fail here.
    EXPECT_TRUE(region.x0 <= 30 && region.y0 <= 30 && region.x1 >= 70 && region.y1 >= 70) << region.x0 << region.y1;
}

TEST(SvgReferences, EndHoweverTheyMultiply) {
    // element is pasted into the start tag with its attributes; reference is the attribute through
    // which a shape names the next level.
    const struct {
        std::string element, reference;
    } rows[] = {{"mask", "mask"}, {"marker", "marker"}, {"pattern width='1' height='1'", "fill"}, {"clipPath", "href"}};
    constexpr int kLevels = 20;
    for (const auto& [element, reference] : rows) {
        std::string drawing;
        for (int level = 0; level < kLevels; ++level) {
            const std::string below = std::to_string((level + 1) % kLevels);
            // For clip paths the levels are groups joined by use elements, and the one real
            // clipPath, c, leads into them.
            const bool isClip = reference == "href";
            drawing += "<" + (isClip ? "g" : element) + " id='n" + std::to_string(level) + "'>";
            for (int i = 0; i < 10; ++i) {
                drawing += isClip ? "<use href='#n" + below + "'/>"
                                  : "<path d='M0 0H9V9z' " + reference + "='url(#n" + below + ")'/>";
            }
            drawing += "</x>";
        }
        drawing = "<svg><defs>" + drawing + "<clipPath id='c'><use href='#n0'/></clipPath></defs>" +
                  "<path d='M0 0H9V9z' clip-path='url(#c)' " + reference + "='url(#n0)'/></svg>";
        // Here the content is made with the host of SvgResources rather than with lambdas, so
        // masks, markers and patterns go through it as well.
        SvgResources resources({});
        std::string content;
        EXPECT_TRUE(ConvertSvgToContent(drawing, 0, 0, 100, 100, resources.Host(), content)) << element;
        EXPECT_LT(content.size(), size_t{20} << 20) << element;
    }
}

// The view box of 20 x 10 fits the box of 40 x 40 at scale 2 and is 20 high. Centred, its lower
// edge lies at 10; moved to the top, at 20. Without a kept ratio it is stretched down to 0. With
// slice the larger scale, 4, counts, and the right edge lies at 80, outside the box.
TEST(SvgViewport, FitsTheViewBox) {
    const struct {
        const char *root, *corner;  // where the lower right corner of the view box, 20 x 10, comes to lie
    } rows[] = {
        {"", "40.000 10.000"},
        {"preserveAspectRatio='xMidYMin'", "40.000 20.000"},
        {"preserveAspectRatio='none'", "40.000 0.000"},
        {"preserveAspectRatio='defer xMinYMax slice'", "80.000 0.000"},
    };
    for (const auto& row : rows) {
        std::string content;
        EXPECT_TRUE(
            ConvertSvgToContent("<svg viewBox='5 5 20 10' " + std::string(row.root) + "><path d='M25 15'/></svg>", 0, 0,
                                40, 40, {}, content));
        // A lone move paints nothing but is still written, and that is all it takes to read off
        // the corner.
        EXPECT_NE(content.find(std::string(row.corner) + " m"), std::string::npos) << row.root << "\n" << content;
    }
}

TEST(SvgInfo, GivesTheSizeOfADrawing) {
    const struct {
        const char* root;
        double width, height;
    } rows[] = {
        {"width='24' height='16'", 72, 48},
        {"width='1in' height='72pt'", 96, 96},
        {"width='100%' viewBox='0 0 200 100'", 200, 100},
        {"", 100, 100},
    };
    for (const auto& row : rows) {
        double width = 0, height = 0;
        // An inch and 72 points both come to 96 units. A percentage has nothing to refer to, so
        // the view box gives the size, and with neither of them it is 100 x 100.
        EXPECT_TRUE(GetSvgInfo("<svg " + std::string(row.root) + "/>", width, height));
        EXPECT_DOUBLE_EQ(width, row.width) << row.root;
        EXPECT_DOUBLE_EQ(height, row.height) << row.root;
    }
}

}  // namespace
}  // namespace tavro
