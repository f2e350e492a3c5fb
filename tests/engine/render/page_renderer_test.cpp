#include "engine/render/page_renderer.h"

#include <gtest/gtest.h>

#include <thread>

#include "engine/render/annotation_appearances.h"
#include "engine/render/pixel_ops.h"

namespace tavro {
namespace {

// A file whose only page is 40 x 40 points, one pixel each. Further objects start with number 10. Without a
// cross-reference table the reader finds the objects by itself.
class TestPage {
  public:
    TestPage(const std::string& content, const std::string& resources, const std::string& objects = "",
             const std::string& entries = "")
        : file_(Stream("%PDF-1.7\n1 0 obj <</Type/Catalog/Pages 2 0 R/OCProperties <</D<</OFF[19 0 R]>>>>>> endobj\n"
                       "2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj\n"
                       "3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 40 40]/Contents 4 0 R/Resources<<" +
                       resources + ">>" + entries + ">> endobj\n" + StreamObject(4, "", content) + objects +
                       "trailer <</Root 1 0 R>>\n"),
                "", 0) {
        EXPECT_TRUE(ReadPageContent(file_, 0, page_));
    }

    static std::string StreamObject(int number, const std::string& entries, const std::string& data) {
        return std::to_string(number) + " 0 obj <<" + entries + "/Length " + std::to_string(data.size()) +
               ">> stream\n" + data + "\nendstream endobj\n";
    }
    static std::string Form(int number, const std::string& entries, const std::string& data) {
        return StreamObject(number, "/Subtype/Form/BBox[0 0 40 40]" + entries, data);
    }

    Bitmap Render(double dpi = 72, RenderCache* cache = nullptr) {
        const ObjectSource source(&file_);
        const OptionalContent layers(source, source.ResolveKeyDict(file_.GetCatalog(), "OCProperties"));
        RenderOptions options = OptionsForDpi(page_.geometry, dpi);
        options.layers = &layers;
        options.above = PrepareAnnotAppearances(page_, &layers);
        RenderCache own;
        Bitmap bitmap;
        EXPECT_TRUE(RenderContentToRgb(page_, options, cache ? *cache : own, bitmap));
        return bitmap;
    }
    PageContent& Page() { return page_; }

  private:
    static IPtr<IPdfStream> Stream(const std::string& text) {
        return NewMemoryPdfStreamFromBytes(text.data(), text.size());
    }
    PdfParserContext file_;
    PageContent page_;
};

std::string Hex(Pixel p) {
    char text[8];
    std::snprintf(text, sizeof text, "%02X%02X%02X", Channel(p, 0), Channel(p, 1), Channel(p, 2));
    return text;
}

struct Spot {
    int x, y;  // in points, y up
    const char* color;
};

struct Case {
    const char* name;
    std::string content, resources, objects;
    std::vector<Spot> spots;
};

void Check(const std::vector<Case>& cases) {
    for (const Case& c : cases) {
        const Bitmap bitmap = TestPage(c.content, c.resources, c.objects).Render();
        for (const Spot& spot : c.spots) {
            EXPECT_EQ(Hex(*bitmap.At(spot.x, 39 - spot.y)), spot.color) << c.name << " at " << spot.x << ", " << spot.y;
        }
    }
}

constexpr const char *kWhite = "FFFFFF", *kBlack = "000000", *kRed = "FF0000", *kGreen = "00FF00", *kBlue = "0000FF";

TEST(PageRenderer, PathsAndState) {
    const std::string star = "20 38 m 31 4 l 2 25 l 38 25 l 9 4 l h ";
    Check({
        {"nonzero star", star + "f", "", "", {{20, 20, kBlack}, {20, 33, kBlack}}},
        {"even-odd star", star + "f*", "", "", {{20, 20, kWhite}, {20, 33, kBlack}}},
        {"clip", star + "W* n 1 0 0 rg 0 0 40 40 re f", "", "", {{20, 20, kWhite}, {20, 33, kRed}, {1, 1, kWhite}}},
        {"empty clip hides all", "W n 0 0 40 40 re f", "", "", {{20, 20, kWhite}}},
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

TEST(PageRenderer, ResourcesBelongToTheirStream) {
    const std::string form =
        TestPage::Form(10, "/Resources<</ColorSpace<</C[/Indexed/DeviceRGB 0<00FF00>]>>/XObject<</X 11 0 R>>>>",
                       "/C cs 0 sc 0 0 20 40 re f /X Do") +
        TestPage::Form(11, "", "0 0 1 rg 20 0 10 10 re f");
    Check({
        {"namesakes",
         "/C cs 0 sc 0 0 40 40 re f /X Do",
         "/ColorSpace<</C[/Indexed/DeviceRGB 0<FF0000>]>>/XObject<</X 10 0 R>>",
         form,
         {{5, 5, kGreen}, {25, 5, kBlue}, {35, 35, kRed}}},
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

TEST(PageRenderer, GroupsAndMasks) {
    const std::string overlap = "1 0 0 rg 0 0 30 40 re f 0 0 1 rg 10 0 30 40 re f";
    const std::string group = "/Group<</S/Transparency/I true>>", knockout = "/Group<</S/Transparency/K true>>";
    const std::string half = "/ExtGState<</G<</ca 0.5>>>>", multiply = "/ExtGState<</M<</BM/Multiply>>>>";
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

TEST(PageRenderer, ShadingsAndPatterns) {
    const std::string ramp = "/Function<</FunctionType 2/Domain[0 1]/C0[1 0 0]/C1[0 0 1]/N 1>>/ColorSpace/DeviceRGB";
    const std::string cell = "/PatternType 1/TilingType 1/XStep 10/YStep 10/Resources<<>>";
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

TEST(PageRenderer, Images) {
    const std::string two = "/Subtype/Image/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray";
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

TEST(PageRenderer, TextStateAndGlyphProcedures) {
    // The letter a is a square of one em; b is coloured by itself.
    const std::string font = "/Font<</F 10 0 R>>";
    const std::string objects =
        "10 0 obj <</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]/FontMatrix[1 0 0 1 0 0]/FirstChar 97/LastChar 98"
        "/Widths[1 1]/Encoding<</Differences[97/a/b]>>/CharProcs<</a 11 0 R/b 12 0 R>>/Resources<<>>>> endobj\n" +
        TestPage::StreamObject(11, "", "1 0 0 0 1 1 d1 0 1 0 rg 0 0 1 1 re f") +
        TestPage::StreamObject(12, "", "1 0 d0 0 0 1 rg 0 0 1 1 re f");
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
        {"restored font", "BT /F 10 Tf q /F 30 Tf Q (a) Tj ET", font, objects, {{5, 5, kBlack}, {5, 15, kWhite}}},
        {"invisible", "BT /F 10 Tf 3 Tr (a) Tj 0 Tr (a) Tj ET", font, objects, {{5, 5, kWhite}, {15, 5, kBlack}}},
    });
}

TEST(PageRenderer, LayersAndAnnotations) {
    const std::string layer = "19 0 obj <</Type/OCG/Name(off)>> endobj\n";
    Check({
        {"hidden layer",
         "/OC /L BDC 0 0 10 10 re f /Span BMC EMC 10 0 10 10 re f EMC 20 0 10 10 re f",
         "/Properties<</L 19 0 R>>",
         layer,
         {{5, 5, kWhite}, {15, 5, kWhite}, {25, 5, kBlack}}},
        {"none of its members",
         "/OC /L BDC 0 0 10 10 re f EMC",
         "/Properties<</L<</Type/OCMD/OCGs[19 0 R]/P/AllOff>>>>",
         layer,
         {{5, 5, kBlack}}},
    });
    const std::string appearance =
        TestPage::StreamObject(10, "/Subtype/Form/BBox[0 0 1 2]/Matrix[0 1 -1 0 0 0]", "1 0 0 rg 0 0 1 1 re f");
    TestPage page("", "", appearance,
                  "/Annots[<</Subtype/Stamp/Rect[30 10 10 0]/AP<</N 10 0 R>>>>"            // corners swapped, turned
                  "<</Subtype/Stamp/F 2/Rect[0 0 40 40]/AP<</N 10 0 R>>>>"                 // hidden
                  "<</Subtype/Square/Rect[0 20 20 40]/IC[0 0 1]/C[0 1 0]/BS<</W 4>>>>]");  // made by us
    const Bitmap bitmap = page.Render();
    const Spot spots[] = {{25, 5, kRed}, {15, 5, kWhite}, {35, 5, kWhite}, {2, 30, kGreen}, {10, 30, kBlue}};
    for (const Spot& spot : spots) EXPECT_EQ(Hex(*bitmap.At(spot.x, 39 - spot.y)), spot.color) << spot.x;
}

TEST(PageRenderer, ShowsTheCropBoxAsTurned) {
    TestPage page("1 0 0 rg 10 10 5 5 re f", "", "", "/CropBox[10 10 30 20]/Rotate 90");
    const Bitmap bitmap = page.Render();
    EXPECT_EQ(bitmap.box, (IntRect{0, 0, 10, 20}));
    EXPECT_EQ(Hex(*bitmap.At(2, 2)), kRed);
    EXPECT_EQ(Hex(*bitmap.At(7, 2)), kWhite);
}

// Each form shows the next one ten times: without a budget for the page this would never end.
TEST(PageRenderer, HostileNestingEnds) {
    std::string objects, ten;
    for (int i = 0; i < 10; ++i) ten += "/X Do ";
    for (int i = 10; i < 28; ++i) {
        objects += TestPage::Form(i, "/Resources<</XObject<</X " + std::to_string(i + 1) + " 0 R>>>>", ten);
    }
    const Bitmap bitmap = TestPage("0 0 5 5 re f /X Do", "/XObject<</X 10 0 R>>", objects).Render();
    EXPECT_EQ(Hex(*bitmap.At(2, 37)), kBlack);
}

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
        threads.emplace_back([&] {
            for (int i = 0; i < 20; ++i) EXPECT_EQ(page.Render(100, &cache).pixels, expected.pixels);
        });
    }
    for (std::thread& thread : threads) thread.join();
}

}  // namespace
}  // namespace tavro
