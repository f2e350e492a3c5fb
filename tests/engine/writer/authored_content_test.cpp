/*
 * Draws into documents made from nothing and reads the saved bytes back, as operators, as
 * dictionary entries or as text with its place on the page. The first tests cover resources, such
 * as colour spaces, graphics states, patterns, images and fonts; the later ones cover rich text
 * and the stamps that are added on saving. A resource gets its name, like CS1 or GS2, in the order
 * in which the page first uses it, so the order of the calls decides the names that the tests look
 * for. TextsOf() is the way back from a file to its texts.
 */
#include "complete_pdf.h"
#include "engine/api/drawing.h"
#include "engine/authoring/page_stamps.h"
#include "engine/content/reading/page_text.h"
#include "engine/content/reading/text_interpreter.h"
#include "engine/document/layers.h"
#include "engine/document/pages/page_content.h"
#include "engine/document/records/drawing_state.h"
#include "engine/document/records/font_records.h"
#include "engine/generate/color_spaces.h"
#include "engine/generate/document_fonts.h"
#include "engine/generate/drawing.h"
#include "engine/generate/graphics_states.h"
#include "engine/generate/image_encoding.h"
#include "engine/generate/patterns.h"
#include "engine/generate/placed_images.h"
#include "engine/generate/rich_text.h"
#include "engine/generate/templates.h"
#include "engine/generate/text_writing.h"
#include "platform/base/jpeg.h"
#include "platform/base/text.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// A text of a saved page, where it begins on the page as that is shown.
struct SeenText {
    std::string text;
    Point at;
};

std::vector<SeenText> TextsOf(const std::string& bytes, int32_t pageIndex = 0) {
    // Goes through the same steps as reading a foreign file: page content, operators, text runs.
    // UserToShown() allows for rotation and origin, and in its result y grows downwards.
    SavedFile file(bytes);
    PageContent page;
    EXPECT_TRUE(ReadPageContent(file.Reader(), pageIndex, page));
    ObjectCache cache;
    const auto text = CollectTextRuns(page, ParseContentOps(page.content), cache, {});
    std::vector<SeenText> seen;
    for (const TextRun& run : text->runs) {
        seen.push_back({base::EncodeUtf8(run.text), page.geometry.UserToShown().Apply(Point{run.X(), run.Y()})});
    }
    return seen;
}

TEST(ColorSpaces, AreDefinedAndTakeTheirColoursFromBytes) {
    using Space = ColorSpaceDefinition;
    // For each space: the operands that the colour 0xFF turns into, a path below the space's entry
    // in the resources, and the text expected there.
    const struct {
        Space space;
        const char *operands, *path, *value;
    } cases[] = {
        {{.kind = Space::Indexed, .baseMode = 77, .hival = 1, .lookup = "abcdef"},
         "255",
         "",
         "[/Indexed /DeviceRGB 1 <616263646566>]"},
        {{.kind = Space::ICCBased, .components = 1, .profile = "p"}, "1", "/1/Alternate", "/DeviceGray"},
        {{.kind = Space::ICCBased, .components = 4}, "1 0 0 0", "", "/DeviceCMYK"},
        {{.kind = Space::CalGray, .whitePoint = {1, 1, 1}, .gamma = {2}},
         "1",
         "/1",
         "<< /WhitePoint [1 1 1] /Gamma 2 >>"},
        {{.kind = Space::CalRGB, .blackPoint = {{0, 0, 0}}}, "1 0 0", "/1/BlackPoint", "[0 0 0]"},
        {{.kind = Space::Lab}, "100 -100 -100", "/1/Range", "[-100 100 -100 100]"},
        {{.kind = Space::DeviceN, .baseMode = kColorCmyk, .names = {"a", "b"}, .tintProgram = "{0 0}"},
         "1 0",
         "/3/Range",
         "[0 1 0 1 0 1 0 1]"},
        {{.kind = Space::Separation, .spotName = "Red", .color = 0xFF},
         "1",
         "/3",
         "<< /FunctionType 2 /Domain [0 1] /C0 [1 1 1] /C1 [1 0 0] /N 1 >>"},
    };
    // The bytes of the colour number are the components, lowest first, so 0xFF is a full first
    // component followed by zeros. An index takes the byte as it is, 255, and most other spaces
    // divide it by 255. Lab spreads it over its ranges: 255 gives an L of 100, and 0 gives -100
    // for a and b. The lookup needs six bytes, two entries of three components, because hival is
    // the highest index.
    for (const auto& c : cases) {
        // A new document for each row, so that the space is called CS1 each time.
        AuthoredPdf doc;
        // The handle of a colour space is used like a colour mode, both for filling and for the
        // separation of the page. Just the space with a spot name yields a colorant there.
        doc.PageAt(0)->separation = doc.drawing->fillColorMode = AddColorSpace(doc, c.space);
        SetFillColor(doc, 0xFF);
        SavedFile file(doc.Bytes());
        EXPECT_EQ(file.Data("page 1/Contents"), "/CS1 cs\n" + std::string(c.operands) + " scn\n");
        EXPECT_EQ(file.Text("page 1/Resources/ColorSpace/CS1" + std::string(c.path)), c.value);
        EXPECT_EQ(file.Text("page 1/SeparationInfo/DeviceColorant"), c.space.spotName.empty() ? "" : "/Red");
    }
}

TEST(GraphicsStates, TakeMasksFunctionsAndHalftones) {
    AuthoredPdf doc;
    const int32_t layer = AddLayer(doc, "layer", true);
    // The transparency group belongs to the layer and has a matrix of its own. Of its flags, the
    // one that is set for knockout appears as K true.
    const int32_t group = BeginTemplate(doc, 9, 9, {Matrix::Scale(2, 2), true, false, true, kColorCmyk, layer});
    EndTemplate(doc);
    ExtGStateSettings settings;
    // The backdrop colour 0 is black, and as the group is in CMYK it is written as 0 0 0 1.
    settings.softMask = SoftMaskSettings{group, true, 0};
    settings.transfer.mode = DeviceFunction::Identity;
    // Three samples make a function of size 3.
    settings.blackGeneration.samples = "abc";
    // The name Default is allowed in UCR2 but not in UCR, hence the key that is looked up below.
    settings.undercolorRemoval.mode = DeviceFunction::Default;
    settings.halftone = HalftoneScreen{80, 45, 4};
    SetExtGState(doc, CreateExtGState(doc, settings));
    PlacePostScript(doc, "gsave");
    SavedFile file(doc.Bytes());
    const std::string state = "page 1/Resources/ExtGState/GS1/";
    for (const auto& [path, text] :
         {Entry{"TR", "/Identity"},
          {"BG2/Size", "[3]"},
          {"UCR2", "/Default"},
          {"HT/SpotFunction", "/Diamond"},
          {"SMask/BC", "[0 0 0 1]"},
          {"SMask/G/Matrix/0", "2"},
          {"SMask/G/Group", "<< /Type /Group /S /Transparency /K true /CS /DeviceCMYK >>"}}) {
        EXPECT_EQ(file.Text(state + path), text) << path;
    }
    // The group has to point to the layer object itself, since a copy of it could not be switched
    // on and off with the layer.
    EXPECT_TRUE(file.IsSame(state + "SMask/G/OC", "OCProperties/OCGs/0"));
    EXPECT_TRUE(file.IsSame("TavroPSXObjects/0", "page 1/Resources/XObject/TPS1"));
}

TEST(GraphicsStates, TakeTheSoftMaskOfAnother) {
    AuthoredPdf doc;
    const int32_t group = BeginTemplate(doc, 9, 9, {.isGroup = true});
    EndTemplate(doc);
    const int32_t masked = CreateExtGState(doc, {.softMask = SoftMaskSettings{group, false}});
    SetExtGState(doc, masked);
    TExtGStateParams params;
    pdfInitExtGState(&params);
    // A state with a mask, one without and an unknown handle. The plain state is created but not
    // set on the page, so it takes no name, and the three new ones are GS2 to GS4.
    for (const int32_t other : {masked, CreateExtGState(doc, {}), 77}) {
        params.softMaskState = other;
        pdfSetExtGState(&doc, pdfCreateExtGState(&doc, &params));
    }
    SavedFile file(doc.Bytes());
    const std::string states = "page 1/Resources/ExtGState/";
    // The mask is taken over by reference: both states lead to the same group object.
    EXPECT_TRUE(file.IsSame(states + "GS2/SMask/G", states + "GS1/SMask/G"));
    EXPECT_EQ(file.Text(states + "GS2/SMask/S"), "/Alpha");
    // Without a mask to take over, None is written out, which ends a mask set earlier; leaving the
    // entry away would let that mask go on.
    EXPECT_EQ(file.Text(states + "GS3/SMask") + file.Text(states + "GS4/SMask"), "/None/None");
}

TEST(Patterns, AnUncolouredOneTakesTheColourThatItIsUsedWith) {
    AuthoredPdf doc;
    const int32_t cell = BeginTemplate(doc, 10, 20);
    EXPECT_EQ(AddTilingPattern(doc, cell), 0) << "still open";
    // Set while the template is open, so GS1 belongs to the resources of the pattern and not to
    // those of the page.
    SetExtGState(doc, CreateExtGState(doc, {}));
    DrawRectangle(doc, 0, 0, 5, 5, 0);
    EndTemplate(doc);
    // A handle beyond the last pattern is refused by the call after this one and writes nothing.
    const int32_t stencil = AddTilingPattern(doc, cell, {Tiling::Uncolored, Tiling::Fast});
    EXPECT_FALSE(SetPattern(doc, stencil + 1, true));
    // An uncoloured pattern gets its colour from outside, so its colour space is Pattern together
    // with the space of that colour. Fill and stroke in RGB share CS1.
    SetPattern(doc, stencil, true, 0x0000FF);
    SetPattern(doc, stencil, false, 0xFF0000);
    // The same pattern in CMYK needs a second space, CS2. The middle byte of 0x00FF00 is then the
    // second component: 0 1 0 0.
    doc.drawing->fillColorMode = kColorCmyk;
    SetPattern(doc, stencil, true, 0x00FF00);
    // A hatch brings its colours along, so the colour given here is not written and plain Pattern
    // will do.
    SetPattern(doc, AddPattern(doc, NewHatchPattern({})), true, 0xFF);
    SavedFile file(doc.Bytes());
    EXPECT_EQ(file.Data("page 1/Contents"),
              "/CS1 cs\n1 0 0 /Pt1 scn\n/CS1 CS\n0 0 1 /Pt1 SCN\n/CS2 cs\n0 1 0 0 /Pt1 scn\n/Pattern cs\n/Pt2 scn\n");
    // No colour operator may stand in the cell of an uncoloured pattern.
    EXPECT_EQ(file.Data("page 1/Resources/Pattern/Pt1"), "/GS1 gs\n0 0 5 5 re\nf\n");
    ExpectEntries(file, {{"page 1/Resources/ColorSpace/CS1", "[/Pattern /DeviceRGB]"},
                         {"page 1/Resources/ColorSpace/CS2", "[/Pattern /DeviceCMYK]"},
                         {"page 1/Resources/Pattern/Pt1/PaintType", "2"},
                         {"page 1/Resources/Pattern/Pt1/TilingType", "3"},
                         {"page 1/Resources/Pattern/Pt1/YStep", "20"},
                         {"page 1/Resources/Pattern/Pt1/Resources/ExtGState/GS1/Type", "/ExtGState"}});
}

TEST(Patterns, AHatchCrossesItsCell) {
    // The background, 0xFF0000, is blue and is filled first; the lines, 0xFF, are red. They run
    // from corner to corner of the 4 x 4 cell, so the lines of neighbouring cells meet.
    EXPECT_EQ(DecodeStreamFilters(NewHatchPattern({Hatch::DiagonalCross, 4, 0.5, 0xFF, 0xFF0000}), {}),
              "0 0 1 rg\n0 0 4 4 re\nf\n0.5 w\n1 0 0 RG\n0 0 m\n4 4 l\nS\n0 4 m\n4 0 l\nS\n");
}

TEST(Patterns, AShadingHasTheComponentsOfItsColorMode) {
    // The pattern is built without a document, so there are no references to follow and an empty
    // table is enough.
    const ObjectTable noObjects;
    const ObjectSource source(&noObjects);
    // Pure red, converted to the mode asked for. For grey just its share in the brightness is
    // left, 0.299.
    for (const auto& [mode, red] : {std::pair<int32_t, std::vector<double>>(kColorRgb, {1, 0, 0}),
                                    {kColorCmyk, {0, 1, 1, 0}},
                                    {kColorGray, {0.299}}}) {
        const IPtr<IPdfDict> shading =
            AsDict(NewShadingPattern({false, {0, 0, 9, 0}, {1, 0, 0}}, {}, mode)->Get("Shading"));
        EXPECT_EQ(source.NameKey(shading, "ColorSpace"), DeviceSpaceName(mode));
        EXPECT_EQ(source.Numbers(AsDict(shading->Get("Function"))->Get("C0")), red);
    }
}

TEST(Images, AreStoredAsWasChosenWhereThatSuitsThem) {
    // The picture has 6 x 2 pixels of middle grey, 0x80, hence 12, 36 or 48 bytes. For one bit per
    // pixel each row fills a byte of its own: six white pixels and two bits of padding make 0xFC.
    // Dithering turns the grey into a chequerboard, 101010 and 010101, or 0xA8 and 0x54. JPEG is
    // not used for four components, which go to Flate instead.
    const struct {
        int32_t choice, components;
        const char* filter;
        std::string data;
    } cases[] = {{kImageFlate, 1, "FlateDecode", std::string(12, '\x80')},
                 {kImageLzw, 4, "LZWDecode", std::string(48, '\x80')},
                 {kImageUncompressed, 3, "", std::string(36, '\x80')},
                 {kImageAsJpeg, 3, "DCTDecode", ""},
                 {kImageAsJpeg, 4, "FlateDecode", std::string(48, '\x80')},
                 {kImageBilevelLzw, 3, "LZWDecode", "\xFC\xFC"},
                 {kImageBilevelFlate | kImageDithered, 1, "FlateDecode", "\xA8\x54"}};
    for (const auto& c : cases) {
        ImageData image;
        image.width = 6;
        image.height = 2;
        image.components = c.components;
        image.bitsPerComponent = 8;
        image.pixels.assign(12 * static_cast<size_t>(c.components), 0x80);
        const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
        EncodeImageStreamData(image, c.choice, 1, 70, stream);
        EXPECT_EQ(GetNameStr(stream->Get("Filter")), c.filter);
        // JPEG does not keep the exact bytes, so there is nothing to compare.
        if (c.data.empty()) continue;
        EXPECT_EQ(DecodeStreamFilters(stream, {}), c.data) << c.choice;
        // The rows with two bytes are the bilevel ones, and they are the ones where the encoder
        // itself notes the depth.
        EXPECT_EQ(stream->Has("BitsPerComponent"), c.data.size() == 2);
    }
}

TEST(Images, APhotographIsReducedInTheFileToTheSizeInWhichItIsDrawn) {
    std::string photo;
    std::vector<uint8_t> row(3 * 600);
    // The product overflows the byte on purpose and gives a restless row; the same row serves for
    // all 600 lines.
    for (size_t i = 0; i < row.size(); ++i) row[i] = static_cast<uint8_t>(i * i);
    base::EncodeJpeg(
        {600, 600}, [&](uint32_t) { return row.data(); },
        [&](const void* data, size_t size) {
            photo.append(static_cast<const char*>(data), size);
            return true;
        });
    AuthoredPdf doc;
    // Saves again at each call, so it sees what the drawings made up to then demand.
    const auto savedWidth = [&] { return SavedFile(doc.Bytes()).Text("page 1/Resources/XObject/Im1/Width"); };
    const int32_t image = AddImage(doc, photo);
    PlaceImage(doc, image, 0, 0, 72, 72);
    // 72 units are one inch, for which 150 of the 600 pixels are kept.
    EXPECT_EQ(savedWidth(), "150");
    ScaleCoords(doc, 2, 2);
    // Twice the scale makes two inches. The larger of the two uses decides, because both share one
    // picture.
    PlaceImage(doc, image, 0, 0, 72, 72);
    EXPECT_EQ(savedWidth(), "300");
    BeginTemplate(doc, 9, 9);
    PlaceImage(doc, image, 0, 0, 9, 9);
    EndTemplate(doc);
    // Once a template draws the photograph as well, its bytes go into the file unchanged.
    EXPECT_EQ(SavedFile(doc.Bytes()).StoredData("page 1/Resources/XObject/Im1"), photo);
}

TEST(Fonts, WithCMapsOrOtherGlyphNamesOrWritingDownwardsCanBeReadBack) {
    AuthoredPdf doc;
    // No such font is installed. It can be written all the same, because the CMap names a known
    // character collection and the reader has to supply the glyphs; the file gets the name with
    // the CMap appended.
    ASSERT_GT(SetCMapFont(doc, "No Such Mincho", "90ms-RKSJ-H", 10, false), 0);
    WriteText(doc, 0, 0, u"a\u65E5");
    ASSERT_GT(SetCMapFont(doc, "Arial", "UniGB-UCS2-H", 10, true), 0);
    WriteText(doc, 0, 20, u"W\u0416");
    // W is 0.944 em wide, which agrees with the 944 in the widths of F2 below.
    EXPECT_NEAR(TextWidth(doc, u"W"), 9.44, 0.01);
    // Written downwards, each glyph has an advance of -1000 and starts from an origin above its
    // middle: 278 is half the width of the u, 556.
    ASSERT_GT(SetVerticalFont(doc, "Arial", 0, 10), 0);
    WriteText(doc, 0, 40, u"up");
    // Handles count from 1, the vector from 0.
    FontRecord& renamed = doc.fonts->fonts.at(static_cast<size_t>(SetFont(doc, "Courier", 0, 10, false)) - 1);
    // Gives two free codes glyph names, which makes letters writable that the normal encoding of
    // the font lacks. The codes follow each other, so Differences names the first one once.
    renamed.glyphNames = {{200, "Lslash"}, {201, "lslash"}};
    renamed.widthOverrides = {{'a', 100}};
    WriteText(doc, 0, 60, u"\u0141a");
    // The a was narrowed to 100 thousandths and b keeps its 600, which makes 1 + 6 at size 10.
    EXPECT_NEAR(TextWidth(doc, u"ab"), 7, 1e-6);

    const std::string bytes = doc.Bytes();
    std::string all;
    for (const SeenText& seen : TextsOf(bytes)) all += seen.text;
    // The texts come back in the order of writing, whatever encoding each font uses.
    EXPECT_EQ(base::DecodeUtf8(all), u"a\u65E5W\u0416up\u0141a");
    SavedFile file(bytes);
    // The codes are those of the CMap: one byte for the letter a, two for the Japanese character.
    EXPECT_NE(file.Data("page 1/Resources/Font/F1/ToUnicode").find("2 beginbfchar\n<61> <0061>\n<93FA> <65E5>\n"),
              bytes.npos);
    ExpectEntries(file, {{"page 1/Resources/Font/F1/BaseFont", "/NoSuchMincho-90ms-RKSJ-H"},
                         {"page 1/Resources/Font/F1/DescendantFonts/0/CIDSystemInfo/Ordering", "(Japan1)"},
                         {"page 1/Resources/Font/F2/DescendantFonts/0/W/1", "[944]"},
                         {"page 1/Resources/Font/F3/Encoding", "/Identity-V"},
                         {"page 1/Resources/Font/F3/DescendantFonts/0/W2/1", "[-1000 278 905]"},
                         {"page 1/Resources/Font/F4/Encoding/Differences", "[200 /Lslash /lslash]"}});
    EXPECT_TRUE(file.At("page 1/Resources/Font/F2/DescendantFonts/0/FontDescriptor/FontFile2"));
}

TEST(RichText, ChangesStyleWithinALineAndLeavesAllAsItWas) {
    AuthoredPdf doc;
    const int32_t font = SetFont(doc, "Courier", 0, 10, false);
    // A doubled bracket stands for a single one, while an unknown tag and a closing tag without
    // its opening stay in the text. The colour is 255, red, and may have blanks around it.
    ASSERT_EQ(
        DrawRichText(doc, 0, 842, 120, 0, TextAlignment::Right, u"[x] [[b][b][color= 255 ]red[/color][/b]!\n[/i]"), 2);
    // current counts from 0, the handle from 1.
    EXPECT_EQ(doc.fonts->current + 1, font);
    const std::string bytes = doc.Bytes();
    const std::vector<SeenText> seen = TextsOf(bytes);
    ASSERT_EQ(seen.size(), 4u);
    EXPECT_EQ(seen[0].text + "|" + seen[1].text + "|" + seen[2].text + "|" + seen[3].text, "[x] [b]|red|!|[/i]");
    // Right aligned: "red!" is four letters of 6 units, so "red" begins at 120 - 24 = 96.
    EXPECT_NEAR(seen[1].at.x, 96, 0.01);
    EXPECT_NEAR(seen[3].at.y, 24, 0.01);
    SavedFile file(bytes);
    EXPECT_NE(file.Text("page 1/Resources/Font/F2/BaseFont").find("Mono-Bold"), bytes.npos);
    // The colour must go back to black behind the red word, or the rest of the line would be red
    // too.
    EXPECT_LT(file.Data("page 1/Contents").find("1 0 0 rg"), file.Data("page 1/Contents").find("0 0 0 rg"));
}

TEST(RichText, FromRightToLeftBeginsAtTheRightEdge) {
    AuthoredPdf doc;
    SetFont(doc, "Courier", 0, 10, false);
    // Left alignment means the side where a line begins, which is the right one here.
    DrawRichText(doc, 0, 842, 120, 0, TextAlignment::Left, u"[rtl]one[u]two[/u]!");
    const std::vector<SeenText> seen = TextsOf(doc.Bytes());
    std::string fromLeft;
    for (const SeenText& text : seen) fromLeft += text.text + "|";
    // Latin words keep their own order, and just the final mark changes sides. "two" is 18 units
    // wide and ends at the right edge: 120 - 18 = 102.
    EXPECT_EQ(fromLeft, "\u200F!|one|two|");  // with the mark of its side
    EXPECT_NEAR(seen.back().at.x, 102, 0.01);
}

TEST(RichText, AFullBoxAsksForMoreRoomButNotForEver) {
    AuthoredPdf doc;
    SetFont(doc, "Courier", 0, 10, false);
    // A box of height 15 holds one line at this size, so the 3000 breaks ask for new room again
    // and again.
    const std::u16string lines(3000, u'\n');
    // With no callback, pages are added for the overflow, but no more than 2000 of them.
    EXPECT_EQ(DrawRichText(doc, 0, 99, 50, 15, TextAlignment::Left, lines), 2001);
    EXPECT_EQ(doc.PageCount(), 2001);
    int32_t boxesLeft = 2;
    doc.drawing->pageBreakData = &boxesLeft;
    // Gives back 1 and then 0, and the 0 ends the text. The room comes from the callback, so the
    // number of pages stays as it was.
    doc.drawing->onPageBreak = [](void* left, double, double, int32_t) { return --*static_cast<int32_t*>(left); };
    EXPECT_EQ(DrawRichText(doc, 0, 99, 50, 15, TextAlignment::Left, lines), 3);
    EXPECT_EQ(doc.PageCount(), 2001);
}

TEST(PageStamps, HavePlaceholders) {
    // Upper and lower case are alike, d has no leading zero while mm has one, and what is no
    // complete placeholder stays as it is written.
    EXPECT_EQ(FillPlaceholders(u"[PAGE] of [Pages], [d.mm.yy] [yyyy] [yyy] [ym1] [] [note]", {0, 0, 3, 10},
                               {2025, 3, 7, 0, 0, 0, 0}),
              u"3 of 10, 7.03.25 2025 [yyy] [ym1] [] [note]");
}

TEST(PageStamps, StandUprightInEachSavedFileAndNeverInTheDocument) {
    // The box is 400 x 300 and off the origin; turned by 90 degrees, the page is shown 300 wide
    // and 400 high.
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[50 60 450 360]/Rotate 90/Contents 5 0 R>>";
    // The content scales by 3 without restoring it. The stamps must not inherit that scale.
    const CompletePdf opened(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
                                       page, page, PdfStreamText("3 0 0 3 0 0 cm")}));
    TTavroPdfDoc& doc = *DocFromHandle(opened.document);
    // The header begins on page 2, which is why the first page below has two texts and the second
    // has three.
    doc.authoring->header = {true, 2, 10, 0, u"head [page]/[pages]", u"", u""};
    PageStampSettings& stamp = doc.authoring->pageStamp;
    stamp.numbered = stamp.hasShadow = true;
    stamp.prefix = u"AB";
    // The first page is number 41, so the second gets 42, filled up to six digits behind the
    // prefix.
    stamp.firstNumber = 41;
    stamp.fontName = u"Courier";
    stamp.fontSize = 10;
    stamp.shape = 2;
    stamp.opacity = 0.5;
    // The result is dropped on purpose: if saving left its stamps in the document, the next save
    // would hold them twice.
    SavedFile::Save(opened.document);
    const std::string bytes = SavedFile::Save(opened.document);
    EXPECT_EQ(TextsOf(bytes).size(), 2u);
    const std::vector<SeenText> seen = TextsOf(bytes, 1);
    ASSERT_EQ(seen.size(), 3u);
    EXPECT_EQ(seen[1].text, "AB000042");
    // The stamp is centred on the width of 300. Its eight letters of 6 units take 48, so it begins
    // 24 to the left of the middle.
    EXPECT_NEAR(seen[1].at.x, 150 - 24, 0.01);
    EXPECT_NEAR(seen[1].at.y, 203.5, 0.01);
    // The shadow is drawn first, so that the text lies over it, and sits a little lower on the
    // page.
    EXPECT_NEAR(seen[0].at.y - seen[1].at.y, 1.414, 0.01);
    EXPECT_EQ(seen[2].text, "head 2/2");
    EXPECT_NEAR(seen[2].at.x, 36, 0.01);
    EXPECT_NEAR(seen[2].at.y, 22, 0.01);
    EXPECT_EQ(SavedFile(bytes).Text("page 1/Resources/ExtGState/GS1/ca"), "0.5");
    EXPECT_TRUE(doc.PageAt(0)->contentPending);
}

}  // namespace
}  // namespace tavro
