/*
 * Checks that comments survive the way through XFDF, the XML format for exchanging them. The first
 * tests call the writer and the reader directly, on specs and on short pieces of XML. The others
 * drive the whole reader: they open a small PDF, export its comments, open another or a changed
 * copy, import the file there, and compare records, messages, pixels or the text of a second
 * export. Many of them undo afterwards, because an import has to be a single step that leaves
 * nothing behind. Which comments count as known, which version wins and on which page a new one
 * lands are the main questions of the later half.
 */
#include <array>
#include <regex>
#include <set>
#include <sstream>

#include "app/comments/editing/comment_edits.h"
#include "app/comments/exchange/xfdf_reader.h"
#include "app/comments/exchange/xfdf_writer.h"
#include "app/comments/windows/markers.h"
#include "app/comments/windows/panel_rows.h"
#include "app/shell/dialogs/progress.h"
#include "platform/base/numbers.h"
#include "reviewing.h"
#include "stand_in_programs.h"

namespace rireriredor::comments {
namespace {

using namespace tavro;

// The least that the reader takes for a file of comments: no declaration, no namespace and no file
// name.
std::string Xfdf(const std::string& elements) {
    return "<xfdf><annots>" + elements + "</annots></xfdf>";
}

// Expects that there is no error even if nothing comes out. An element that cannot be used is
// passed over, and does not make the whole file unreadable.
std::vector<CommentSpec> Parsed(const std::string& elements) {
    std::u16string error;
    std::vector<CommentSpec> specs = ParseCommentsXfdf(Xfdf(elements), error);
    EXPECT_EQ(error, u"");
    return specs;
}

// Leaves the colour unset, which the writer has to tell apart from black. Pages count from 1 here
// and from 0 in the file, so page 1 is written as page="0".
CommentSpec Spec(TAnnotType type, int32_t id, const Rect& rect) {
    CommentSpec spec;
    spec.type = type;
    spec.id = id;
    spec.page = 1;
    spec.rect = rect;
    spec.flags = kAnnotPrint;
    return spec;
}

TEST(XfdfWriter, WritesTheTextThatOthersRelyOn) {
    // Numbers are written with at most four decimals: 1.23456 becomes 1.2346, and -0.00004 becomes
    // 0 and not -0. The line has no end points and the sound has no element in XFDF, so of the six
    // only four are written and two are reported.
    std::vector<CommentSpec> specs = {Spec(kTypeSquare, 7, {72, 600.5, 144, 700}),
                                      Spec(kTypeLine, 8, {}),
                                      Spec(kTypeText, 9, {-0.00004, 0, 1.23456, 2}),
                                      Spec(kTypeHighlight, 10, {10, 20, 30, 40}),
                                      Spec(kTypeSound, 11, {}),
                                      Spec(kTypeInk, 12, {0, 0, 9, 9})};
    // The lowest byte is red, so this is written as #FF0000, with the bytes in the opposite order.
    specs[0].color = 0x0000FF;
    specs[0].author = u"Ann";
    specs[0].modificationDate = "D:20240131";
    specs[2].name = u"n\"";
    // The control character may not stand in XML and is dropped. The lone half of a surrogate pair
    // has no UTF-8 form and becomes the replacement character.
    specs[2].contents = u"a<b\a\xD800";
    specs[5].strokes = {{1, 2, 3, 4}, {5, 6, 7, 8}};
    XfdfReport report;
    const std::string text = WriteCommentsXfdf(specs, u"a&b.pdf", report);
    // The highlight was given no quads, so its coords are made from the rectangle: the two upper
    // corners first, then the two lower ones, each from left to right. Where the colour is
    // missing, an attribute in a namespace of its own says so for the shapes, since other readers
    // may put in a default.
    EXPECT_EQ(text,
              "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
              "<xfdf xmlns=\"http://ns.adobe.com/xfdf/\" xml:space=\"preserve\">\n"
              "<f href=\"a&amp;b.pdf\"/>\n<annots>\n"
              "<square page=\"0\" rect=\"72,600.5,144,700\" color=\"#FF0000\" title=\"Ann\" date=\"D:20240131\" "
              "flags=\"print\" "
              "width=\"1\"></square>\n"
              "<text page=\"0\" rect=\"0,0,1.2346,2\" name=\"n&quot;\" flags=\"print\" icon=\"Comment\">"
              "<contents>a&lt;b\uFFFD</contents></text>\n"
              "<highlight page=\"0\" rect=\"10,20,30,40\" flags=\"print\" coords=\"10,40,30,40,10,20,30,20\" "
              "xmlns:own=\"urn:rireriredor:xfdf\" own:no-color=\"yes\"></highlight>\n"
              "<ink page=\"0\" rect=\"0,0,9,9\" flags=\"print\" width=\"1\" "
              "xmlns:own=\"urn:rireriredor:xfdf\" own:no-color=\"yes\"><inklist><gesture>1,2;3,4</gesture>"
              "<gesture>5,6;7,8</gesture></inklist></ink>\n"
              "</annots>\n</xfdf>\n");
    EXPECT_EQ(report.written, 4);
    EXPECT_EQ(report.messages,
              (std::vector<std::u16string>{u"Line on page 1: its corners could not be read",
                                           u"Sound on page 1: a file of comments (XFDF) cannot hold this kind"}));
}

TEST(XfdfWriter, TellsWhosePicturesAreTooMuchForOneFile) {
    std::vector<CommentSpec> specs = {Spec(kTypeSquare, 1, {0, 0, 9, 9}), Spec(kTypeSquare, 2, {0, 0, 9, 9}),
                                      Spec(kTypeStamp, 3, {0, 0, 9, 9})};
    // 9 MiB each, of which two fit into one file and three do not. The stamp comes last and still
    // keeps its picture, so the room is not simply given out in order. The second square goes
    // without, and is the one that the report counts as plain.
    for (CommentSpec& spec : specs) spec.appearance.assign(9 << 20, ' ');
    XfdfReport report;
    std::u16string error;
    const std::vector<CommentSpec> read = ParseCommentsXfdf(WriteCommentsXfdf(specs, u"", report), error);
    EXPECT_EQ(report.plain, 1);
    ASSERT_EQ(read.size(), 3u);
    EXPECT_FALSE(read[0].appearance.empty());
    EXPECT_TRUE(read[1].appearance.empty());
    EXPECT_FALSE(read[2].appearance.empty());  // a stamp is nothing without it
}

TEST(XfdfReader, SaysWhyADocumentCannotBeRead) {
    std::string deep, many;
    // Neither 70 levels nor 100,001 elements are allowed. The deep one never closes its elements,
    // so the depth has to be noticed on the way down, before the missing ends are.
    for (int i = 0; i < 70; ++i) deep += "<a>";
    for (int i = 0; i < 100'001; ++i) many += "<a/>";
    const std::pair<std::string, std::u16string> cases[] = {{"", u"not XML"},
                                                            {"%FDF-1.2", u"not XML"},
                                                            {"<fdf/>", u"it is no file of comments (XFDF)"},
                                                            {"<xfdf><fields/></xfdf>", u"the file holds no comments"},
                                                            {"<xfdf><annots>", u"unterminated element annots"},
                                                            {Xfdf(deep), u"XML nested too deep"},
                                                            {Xfdf(many), u"the file is too large"}};
    for (const auto& [text, phrase] : cases) {
        std::u16string error;
        EXPECT_TRUE(ParseCommentsXfdf(text, error).empty());
        EXPECT_EQ(error, phrase);
    }
}

TEST(XfdfReader, PassesOverWhatCannotBeMade) {
    const std::string place = " page='0' rect='0,0,9,9'";
    // Each of them lacks or garbles something that its kind needs: the page, the fourth number, a
    // finite or sensible size, the spelling in small letters, the picture of a stamp, the other
    // end of a line, a third corner, or the second half of a point.
    for (const std::string& element : std::vector<std::string>{
             "<square rect='0,0,9,9'/>", "<square page='0' rect='0,0,9'/>", "<square page='0' rect='0,0,9,nan'/>",
             "<square page='0' rect='0,0,9,1e30'/>", "<Square" + place + "/>", "<stamp" + place + "/>",
             "<line" + place + " start='1,2'/>", "<polygon" + place + " vertices='1,2;3,4'/>",
             "<polyline" + place + " vertices='1,2;3,4;5'/>",
             "<ink" + place + "><inklist><gesture>1,2</gesture><gesture>1,2;x</gesture></inklist></ink>"}) {
        EXPECT_TRUE(Parsed(element).empty()) << element;
    }
}

TEST(XfdfReader, TakesTheFormsOfOtherProducers) {
    // Prefixes are ignored, and numbers may be parted by spaces, commas or semicolons and be
    // followed by other text. So " 2nd" is page index 2, which is page 3, and the rectangle is 9,
    // 9, 1, 0.5, put in order as 1, 0.5, 9, 9. The empty contents give way to the paragraphs of
    // the rich text.
    const std::vector<CommentSpec> specs = Parsed(
        "<x:square page=' 2nd' rect=' 9 9;+1e0 .5 '/>"
        "<text page='x' rect='0,0,9,9' "
        "open='Yes'><contents/><contents-richtext><p>First</p><p>Second</p></contents-richtext></text>"
        "<highlight page='2147483647' rect='0,0,100,100' color='00ff80' coords='10,40,30,40,10,20,30,20'/>"
        "<polygon page='0' rect='0,0,9,9'><vertices>1,2;3,4;5,6 end</vertices></polygon>");
    ASSERT_EQ(specs.size(), 4u);
    EXPECT_EQ(specs[0].page, 3);
    EXPECT_EQ(specs[0].rect, (Rect{1, 0.5, 9, 9}));
    // A square that names no colour gets yellow, while a note without one stays without.
    EXPECT_EQ(specs[0].color, 0x00FFFF);
    EXPECT_EQ(specs[1].page, 1);
    EXPECT_FALSE(specs[1].HasColor() || specs[1].open);
    EXPECT_EQ(specs[1].contents, u"First\nSecond");
    // One more than the largest 32-bit number would overflow, so this index must come out as no
    // page at all instead of wrapping around.
    EXPECT_LT(specs[2].page, 1);
    // The quads count for more than the rectangle given beside them, which was 0, 0, 100, 100.
    EXPECT_EQ(specs[2].rect, (Rect{10, 20, 30, 40}));
    EXPECT_EQ(specs[2].color, 0x80FF00);
    EXPECT_EQ(specs[3].vertices.size(), 6u);
}

// Drives export and import through the commands and their file dialogs. The files lie in the
// folder of the test, and a second export under the same name replaces the first.
class Exchanging : public Reviewing {
  protected:
    // The answers deal with the messages after the file has been chosen. Tests that give none
    // count on an import that has nothing to report.
    void Import(const std::string& name, const std::vector<driver::Step>& answers = {}) {
        std::vector<driver::Step> steps = {"command f-comments-import", "file " + Path(name)};
        steps.insert(steps.end(), answers.begin(), answers.end());
        Run(steps);
    }
    std::string Exported(const std::string& name) {
        Run({"command f-comments-export 0", "file " + Path(name)});
        return Read(name);
    }
    // The same as a program writes it that says nothing of the pages.
    std::string ExportedByOthers(const std::string& name) {
        // Takes out what the writer says in its own namespace about the pages and their text. The
        // pattern stops at the next "<", so it holds only as long as that element has no others
        // inside. The stripped text goes back under the same name, where an import finds it.
        const std::string text =
            std::regex_replace(Exported(name), std::regex("<own:pages[^<]*</own:pages>| own:page-text=\"\\w*\""), "");
        Write(name, text);
        return text;
    }
    // Saved, and drawn by another program.
    std::string Picture(const std::string& name) {
        // Saving under another name also makes that file the open document. Another program then
        // draws the saved file, so the look is judged by what was stored and not by what is on the
        // screen. The pages come back one after the other in a single string.
        Run({"command save-as", "file " + Path(name + ".pdf")});
        EXPECT_TRUE(IsSoundPdf(Path(name + ".pdf")));
        Judge({"mutool", "draw", "-q", "-o", Path(name + "%d.ppm"), Path(name + ".pdf")});
        return Read(name + "1.ppm") + Read(name + "2.ppm");
    }
    // Counts the pixels whose three channels differ by more than 24 in sum: 8 in each is still the
    // same, 9 and 8 and 8 is not. This lets rounding at the edges pass. Callers that hand in the
    // bytes of a picture file get a count of bytes instead of pixels.
    static size_t Differences(const std::vector<COLORREF>& a, const std::vector<COLORREF>& b) {
        EXPECT_EQ(a.size(), b.size());
        size_t count = 0;
        // A difference in size has failed the test already; the smaller of the two only keeps the
        // loop within both.
        for (size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
            count += std::abs(GetRValue(a[i]) - GetRValue(b[i])) + std::abs(GetGValue(a[i]) - GetGValue(b[i])) +
                         std::abs(GetBValue(a[i]) - GetBValue(b[i])) >
                     24;
        }
        return count;
    }
};

TEST_F(Exchanging, EveryKindComesBackLookingTheSame) {
    // Fifteen comments, which become the objects 4 to 18. The order matters below, where the
    // replies name their objects and the caret is changed by its index.
    const std::vector<std::string> kinds = {
        "/Subtype/Text/Rect[200 270 220 290]/Name/Key/C[0 1 0]/T(Zo\\353)/Subj(s)/Contents<FEFF4F60597D>/F 20",
        "/Subtype/Highlight/Rect[40 225 160 275]/C[0 1 1]/QuadPoints[112 275 160 275 112 255 160 255 40 245 100 245 40 "
        "225 "
        "100 225]",
        "/Subtype/Underline/Rect[40 255 100 275]/C[0 0 1]/QuadPoints[40 275 100 275 40 255 100 255]",
        "/Subtype/Squiggly/Rect[112 225 160 245]/C[1 0 0]/QuadPoints[112 245 160 245 112 225 160 225]",
        "/Subtype/StrikeOut/Rect[112 225 160 245]/C[0 0 0]/QuadPoints[112 245 160 245 112 225 160 225]",
        "/Subtype/Caret/Rect[170 250 186 266]/C[0 0 1]",
        "/Subtype/Square/Rect[20 150 90 210]/C[0 0 0]/IC[1 0 0]/CA 0.5/BS<</W 4/S/D/D[6 3]>>",
        "/Subtype/Circle/Rect[100 150 190 215]/RD[9 9 9 9]/C[0 0.4 0]/BE<</S/C/I 2>>/BS<</W 2>>",
        "/Subtype/Line/Rect[200 150 300 220]/L[215 165 285 185]/LL 14/C[0 0 1]/IC[1 1 0]/LE[/Circle/ClosedArrow]/Cap "
        "true"
        "/Contents(5 m)/BS<</W 2>>",
        "/Subtype/Polygon/Rect[10 70 100 140]/Vertices[20 80 90 80 50 130]/C[0 0 0]/IC[0 1 0]",
        "/Subtype/PolyLine/Rect[100 70 200 140]/Vertices[110 80 140 130 180 90]/C[1 0 1]/LE[/None/OpenArrow]",
        "/Subtype/Ink/Rect[200 70 300 140]/InkList[[210 80 230 130][250 130 290 80]]/C[1 0 0]/BS<</W 5>>",
        "/Subtype/FreeText/Rect[20 10 150 60]/DA(1 0 0 RG /Helv 14 Tf 0 0 1 rg)/C[1 1 0.8]/Q 1/Contents(a\\rb)/BS<</W "
        "2>>",
        "/Subtype/FreeText/Rect[190 5 390 70]/RD[70 10 10 10]/IT/FreeTextCallout/CL[200 15 230 40 260 40]/LE/OpenArrow"
        "/DA(/Helv 10 Tf 0 g)/DS(font:bold 11pt Courier;color:#008000)/Contents(there)",
        "/Subtype/FreeText/Rect[320 150 360 280]/Rotate 90/DA(/Helv 12 Tf 0 g)/Contents(sideways)/BS<</W 0>>"
        "/RC(<body><p style='color:#FF0000'>side<span style='color:#0000FF'>ways</span></p></body>)"};
    std::vector<std::string> withReplies = kinds;
    withReplies.push_back("/Subtype/Text/Rect[200 270 220 290]/IRT 4 0 R/T(Bob)/Contents(agreed)");
    // Object 19 is the reply that was added just before, so this state hangs on a reply and not on
    // the note itself.
    withReplies.push_back("/Subtype/Text/Rect[200 270 220 290]/IRT 19 0 R/State(Accepted)/StateModel(Review)");
    std::vector<std::string> onTurnedPage = kinds;
    onTurnedPage[5] += "/Rotate 90";  // a new caret stands upright
    const std::string turned = "/Rotate 90/CropBox[5 2 398 297]";
    // The area lies inside the crop box of the turned page, so the same rectangle can be read on
    // both pages.
    const auto look = [](int32_t page) { return PixelsOf(page, {6, 3, 397, 296}).colours; };
    Open(ReviewedPdf({{withReplies}, {onTurnedPage, turned}}));
    Run({"size 1200 1000", [] { SetZoom(1); }});
    const std::vector<COLORREF> before[] = {look(1), look(2)};
    Run({"command f-comments-export 0", "file " + Path("all.xfdf")});

    Open(ReviewedPdf({{}, {{}, turned}}), "bare.pdf");
    Run({[] { SetZoom(1); }});
    const std::vector<COLORREF> bare = look(1);
    Import("all.xfdf");
    Run({"key Esc"});
    // Without this the comparison below would also pass if no comment were drawn before or after.
    EXPECT_GT(Differences(bare, before[0]), 5000u);
    for (const int32_t page : {1, 2}) EXPECT_LT(Differences(look(page), before[page - 1]), 20u) << page;
    const std::vector<AnnotInfo> made = OnPage(1);
    ASSERT_EQ(made.size(), withReplies.size());
    // The name holds an accented letter in the single-byte encoding of PDF strings, and the
    // contents are UTF-16. Both have to come out of the UTF-8 file unchanged.
    EXPECT_EQ(made[0].author + made[0].subject + made[0].contents, u"Zoës你好");
    EXPECT_EQ(made[15].inReplyTo, made[0].id);
    EXPECT_EQ(made[16].inReplyTo, made[15].id);
    EXPECT_EQ(made[16].reviewState, u"Accepted");

    Run({"key Ctrl+Z"});
    // One undo empties both pages and is the only one there is, so comments on several pages still
    // are one step.
    EXPECT_TRUE(OnPage(1).empty() && OnPage(2).empty() && !CanUndo());
    Run({"key Ctrl+Y"});
    EXPECT_EQ(OnPage(1).size(), made.size());
    EXPECT_LT(Differences(look(1), before[0]), 20u);
}

TEST_F(Exchanging, StampsAndMeasurementsOfOtherProgramsComeBackAsTheyWere) {
    const std::string stamp = "/Subtype/Stamp/F 4",
                      measure =
                          "/Measure<</Type/Measure/Subtype/RL/R(1)/X[<</U(m)/C 0.5>>]"
                          "/D[<</U(ft)/C 1>><</U(in)/C 12/F/R>>]/A[<</U(ha)/C 0.0001/D 100>>]>>";
    const auto page = [](const std::string& annotations) {
        // Objects 4 and 5 are the same green area, but 4 fades itself by half in its own drawing
        // and 5 does not.
        const std::string form = "/Subtype/Form/BBox[0 0 80 30]/Resources<</ExtGState<</G<</ca 0.5>>>>>>";
        return SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Annots[" + annotations + "]>>",
                         PdfStreamText("/G gs 0 0.4 0 rg 0 0 80 30 re f", form),
                         PdfStreamText("0 0.4 0 rg 0 0 80 30 re f", form)});
    };
    const auto look = [] { return PixelsOf(1, {0, 0, 400, 300}).colours; };
    // The first stamp has its opacity of 0.5 in the entry and in the drawing, the second only in
    // the entry. The third chooses its drawing by a state, and the fourth has none and goes by its
    // name. The last two are measurements whose labels must be kept, and not worked out anew from
    // the scale.
    Open(page("<<" + stamp + "/Rect[20 250 100 280]/CA 0.5/AP<</N 4 0 R>>>><<" + stamp +
              "/Rect[120 250 200 280]/CA 0.5/AP<</N 5 0 R>>>><<" + stamp +
              "/Rect[220 250 300 280]/AS/On/AP<</N<</On 5 0 R/Off 4 0 R>>>>>><<" + stamp +
              "/Rect[320 200 350 290]/Name/Approved/Rotate 90>>"
              "<</F 4/Subtype/Line/IT/LineDimension/Rect[20 150 180 200]/L[25 155 175 155]/LL 20/LLE 4/Cap true/CP/Top"
              "/C[1 0 0]/Contents(75 ft 0 in)" +
              measure +
              ">><</F 4/Subtype/Polygon/IT/PolygonDimension/Rect[200 100 300 180]/C[0 0 1]/TavroLabelSize 9"
              "/Vertices[205 105 295 105 295 175 205 175]/Contents(0.16 ha)" +
              measure + ">>"));
    const std::vector<COLORREF> before = look();
    const std::string first = Exported("stamps.xfdf");
    Open(page(""), "bare.pdf");
    const std::vector<COLORREF> bare = look();
    Import("stamps.xfdf");
    Run({"key Esc"});
    EXPECT_GT(Differences(bare, before), 5000u);
    EXPECT_LT(Differences(look(), before), 20u);
    ASSERT_EQ(OnPage(1).size(), 6u);
    EXPECT_EQ(OnPage(1)[4].contents, u"75 ft 0 in");
    EXPECT_EQ(OnPage(1)[5].contents, u"0.16 ha");
    // A stamp that is faded here is not faded twice.
    pdfSetAnnotOpacity(ActiveDocument(), First().id, 0.8);
    Run({"command f-comments-hide-all", "command f-comments-show-all"});
    // The green has no red in it, so on white paper an opacity of 0.8 leaves 255 * 0.2 = 51. If
    // the half in the drawing still counted, the opacity would be 0.4 and the value 153.
    EXPECT_NEAR(GetRValue(PixelAt(1, 60, 265)), 51, 4);
    pdfSetAnnotOpacity(ActiveDocument(), First().id, 1);
    Run({"command f-comments-hide-all", "command f-comments-show-all"});
    EXPECT_EQ(GetRValue(PixelAt(1, 60, 265)), 0);
    // One that has its opacity, but is drawn without it.
    pdfSetAnnotOpacity(ActiveDocument(), OnPage(1)[1].id, 0.25);
    Run({"command f-comments-hide-all", "command f-comments-show-all"});
    // 255 * 0.75 = 191: here the drawing has no opacity of its own, so the whole fading has to
    // come from the entry.
    EXPECT_NEAR(GetRValue(PixelAt(1, 160, 265)), 191, 4);
}

// Else eleven stamps of a photo would make a file that nobody can read.
TEST_F(Exchanging, ThePictureOfManyStampsTravelsOnce) {
    std::string noise(300 * 300 * 3, ' ');
    // Scrambled bytes that hardly shrink when they are packed. With an even picture the limit on
    // the size of the file below would say nothing.
    for (size_t i = 0; i < noise.size(); ++i) noise[i] = static_cast<char>(i * i * 31 >> 7);
    const std::string form = "/Type/XObject/Subtype/Form/BBox[0 0 9 9]/Resources<</XObject<</I 4 0 R>>>>";
    const auto stamp = [](int place, int object) {
        const std::string x = std::to_string(40 * place);
        // The 9 is joined on as a digit: the first stamp reaches from 40 to 409, and all three run
        // over the right edge of the page.
        return "<</Subtype/Stamp/F 4/Rect[" + x + " 10 " + x + "9 50]/AP<</N " + std::to_string(object) + " 0 R>>>>";
    };
    // The first and the third stamp share a drawing and the second has its own, but both drawings
    // show the one image in object 4. So it has to be found shared below the drawings as well.
    Open(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Annots[" + stamp(1, 5) + stamp(2, 6) + stamp(3, 5) + "]>>",
         PdfStreamText(noise,
                       "/Type/XObject/Subtype/Image/Width 300/Height 300/BitsPerComponent 8"
                       "/ColorSpace/DeviceRGB"),
         PdfStreamText("9 0 0 9 0 0 cm /I Do", form), PdfStreamText("5 0 0 5 0 0 cm /I Do", form)}));
    const std::string drawn = Picture("drawn");
    Run({"command f-comments-export 0", "file " + Path("stamps.xfdf"), "expect 2 of them may look plainer elsewhere",
         "press OK"});
    // The picture has 270,000 bytes. Three copies of it would come to 1,080,000 even in base64,
    // which is just the limit, so the file can only stay below it if the picture is not repeated
    // for each stamp.
    EXPECT_LT(Read("stamps.xfdf").size(), 4 * noise.size());
    Open(ReviewedPdf({{}}), "bare.pdf");
    Import("stamps.xfdf");
    ASSERT_EQ(OnPage(1).size(), 3u);
    // A page without any text, like the one the stamps came from, so that the two pictures can
    // differ only in the stamps.
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]>>"}),
         "white.pdf");
    Import("stamps.xfdf");
    const std::string imported = Picture("imported");
    EXPECT_LT(Differences({drawn.begin(), drawn.end()}, {imported.begin(), imported.end()}), 60u);
}

TEST_F(Exchanging, WhatOnlyAPictureSaysComesAlong) {
    const auto page = [](const std::string& annotations) {
        // The entries of the three comments tell less than their drawings: nothing in them says
        // that the stroke multiplies with what is below, that the line is dashed, or that the ink
        // is a smooth curve. If the comments were drawn anew from their entries, all this would be
        // lost.
        const std::string form = "/Subtype/Form/BBox[0 0 400 60]/Resources<</ExtGState<</M<</BM/Multiply>>>>>>";
        return SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Contents 4 0 R/Annots[" + annotations + "]>>",
                         PdfStreamText("100 200 20 60 re f", ""),
                         PdfStreamText("/M gs 1 1 0 RG 20 w 40 30 m 200 30 l S", form),
                         PdfStreamText("0 0 1 RG 4 w [20 10] 0 d 40 30 m 200 30 l S", form),
                         PdfStreamText("0 0 1 RG 4 w 40 10 m 40 60 200 60 200 10 c S", form)});
    };
    const auto look = [] { return PixelsOf(1, {0, 0, 400, 300}).colours; };
    Open(page(
        "<</F 4/Subtype/Ink/Rect[0 200 400 260]/InkList[[40 230 200 230]]/C[1 1 0]/BS<</W 20>>/AP<</N 5 0 R>>>>"
        "<</F 4/Subtype/Line/Rect[0 100 400 160]/L[40 130 200 130]/C[0 0 1]/BS<</W 4>>/AP<</N 6 0 R>>>>"
        "<</F 4/Subtype/Ink/Rect[0 0 400 60]/InkList[[40 10 120 47 200 10]]/C[0 0 1]/BS<</W 4>>/AP<</N 7 0 R>>>>"));
    const std::vector<COLORREF> before = look();
    const std::string drawn = Exported("drawn.xfdf");
    // Puts a later date in front of every page attribute. The comments are then newer versions of
    // those in the document and are taken over, which must not cost them their drawings.
    Write("newer.xfdf", std::regex_replace(drawn, std::regex(" page="), " date=\"D:20300101000000Z\" page="));
    Import("newer.xfdf", {"expect 3 were in the document already", "press OK"});
    EXPECT_LT(Differences(look(), before), 5u) << "a newer version that looks the same";
    Open(page(""), "bare.pdf");
    const std::vector<COLORREF> bare = look();
    Import("drawn.xfdf");
    Run({"key Esc"});
    EXPECT_GT(Differences(bare, before), 1000u);
    EXPECT_LT(Differences(look(), before), 5u);

    // The text below a highlighter's stroke can be read in any colour, also in a copy.
    {
        const EditScope scope(u"Colour", 1);
        const int32_t stroke = First().id;
        pdfSetAnnotColor(ActiveDocument(), stroke, kAnnotBorderColor, 0, 0x00FF00);
        const AnnotCopy copy = pdfCopyAnnot(ActiveDocument(), stroke);
        // Read before the comment is deleted, since the copy is pasted at this place.
        const Rect rect = First().rect;
        pdfDeleteAnnot(ActiveDocument(), stroke);
        pdfPasteAnnot(ActiveDocument(), copy, 1, rect.x0, rect.y0);
    }
    // The stroke runs over white paper at x = 60 and over the black bar at x = 110. Multiplied
    // with green, white turns green and black stays black; a stroke that merely covered would be
    // green in both places.
    EXPECT_EQ(PixelAt(1, 60, 230), RGB(0, 255, 0));
    EXPECT_EQ(PixelAt(1, 110, 230), RGB(0, 0, 0));
}

TEST_F(Exchanging, NothingChangesOnTheWayThereAndBack) {
    // A zone other than UTC in one date and Z in the other: both have to be written as they were,
    // and not turned into one zone.
    const std::string dated = "/CreationDate(D:20201130101500+01'00')/M(D:20201201080000Z)";
    Open(ReviewedPdf(
        {{{"/Subtype/Text/Rect[200 270 220 290]/NM(a-1)/Name/Key/C[0 1 0]/T(Zo\\353)/Contents(one\\rtwo)/F 28" + dated,
           "/Subtype/Text/Rect[200 270 220 290]/NM(a-2)/IRT 4 0 R/T(Bob)/Contents(agreed)/F 30" + dated,
           "/Subtype/Square/Rect[20 150 90 210]/C[0 0 0]/IC[1 0 0]/CA 0.5/BS<</W 4/S/D/D[6 3]>>/F 6",
           "/Subtype/Highlight/Rect[40 255 100 275]/C[1 1 0]/QuadPoints[40 275 100 275 40 255 100 255]/F 196",
           "/Subtype/FreeText/Rect[20 10 150 60]/DA(/Helv 14 Tf 0 0 1 rg)/Contents(a)/F 4" + dated},
          "/Rotate 90"}}));
    const std::string first = Exported("first.xfdf");
    EXPECT_NE(first.find("creationdate=\"D:20201130101500+01&apos;00&apos;\" date=\"D:20201201080000Z\""), first.npos);
    // Closed first, and opened again under the same default name. The name of the document is
    // written into the file, so any other would make the two exports differ.
    Run({"command close"});
    Open(ReviewedPdf({{{}, "/Rotate 90"}}));
    Import("first.xfdf");
    // The square is hidden by its flags. It must arrive hidden, and not be left out because nobody
    // sees it.
    EXPECT_TRUE(OnPage(1).at(2).IsHidden());
    Run({"command f-file-save"});
    // The whole text is compared, after the comments have also been saved: names, dates, flags,
    // replies and order all have to be the same.
    EXPECT_EQ(Exported("second.xfdf"), first);
}

TEST_F(Exchanging, WhatOtherProgramsDrewKeepsItsRectangleAndItsColours) {
    // Rectangles that this reader might work out otherwise. The first is just the line with half
    // its width of 20 on each side: 114 - 10 = 104 and 91.5 + 10 = 101.5. Others cut into the
    // stroke, have no quads or name no colour. None of them may be rounded, widened or filled in
    // with a default.
    std::vector<std::string> comments = {
        // Just around the line; around its square ends; around the curve through its points.
        "/Subtype/Ink/Rect[104 21.5 169.75 101.5]/InkList[[114 91.5 159.75 31.5]]/C[0 1 0]/BS<</W 20>>",
        "/Subtype/Ink/Rect[230.69 175.15 248.93 188.15]/InkList[[231.02 181.95 241.21 181.95 248.4 181.35]]/BS<</W "
        "12>>",
        "/Subtype/Ink/Rect[40 40 57 92]/InkList[[46 46 52 60 52 70 46 86]]/C[1 0 0]/BS<</W 12>>/CA 0.5",
        "/Subtype/Polygon/Rect[67.6 142.3 194.5 251.1]/Vertices[72.3 213.1 103.3 247.3 190.8 175.7 158.1 146]/C[0 0 1]"
        "/BS<</W 5>>",
        "/Subtype/PolyLine/Rect[196 96 304 204]/Vertices[200 100 250 200 300 150]/BS<</W 3>>",
        "/Subtype/Highlight/Rect[4 14.9 112 38.7]/QuadPoints[10 38 106 38 10 15.6 106 15.6]/C[1 1 0]/CA 0.4",
        "/Subtype/Highlight/Rect[200 200 300 236]",
        "/Subtype/Underline/Rect[134 43.3 177 54.3]/QuadPoints[134 54.1 177.2 54.1 134 43 177.2 43]",
        "/Subtype/Square/Rect[49.8 63.6 128.3 74.9]/RD[0.5 0.5 0.5 0.5]/C[1 0 0]/IC[0 0 0]",
        "/Subtype/Circle/Rect[49.8 63.6 128.3 74.9]/IC[0 0 1]",
        "/Subtype/Caret/Rect[170 250 186 266]",
        "/Subtype/Text/Rect[200 270 220 290]/Name/Note",
        "/Subtype/Text/Rect[200 270 220 290]/Name/Note/IRT 4 0 R/RT/Group",
        "/Subtype/FreeText/Rect[28.8 165.3 29.8 175.4]/DA(/Helv 9 Tf)",
        "/Subtype/FreeText/Rect[324 215 338 227]/DA(/Cour 14 Tf)/DS(font: Arial 14.0pt; text-align:left)/BS<</W 0>>"};
    for (std::string& comment : comments) comment += "/F 4/CreationDate(D:20201130101500Z)/M(D:20201201080000Z)";
    Open(ReviewedPdf({{comments}}));
    std::istringstream first(Exported("first.xfdf"));
    Run({"command close"});
    Open(ReviewedPdf({{}}));
    Import("first.xfdf");
    std::istringstream second(Exported("second.xfdf"));
    size_t lines = 0;
    // Compared line by line, so that a failure shows the one comment that differs. The count
    // afterwards makes sure that there was something to compare.
    for (std::string before, after; std::getline(first, before); ++lines) {
        std::getline(second, after);
        EXPECT_EQ(after, before);
    }
    EXPECT_GT(lines, comments.size());

    // A rectangle that would hide most of its line is none to keep.
    Write("flat.xfdf", Xfdf("<line page='0' rect='100,20,300,20' start='100,20' end='300,20' width='6'/>"));
    Import("flat.xfdf", {"expect 1 comment(s) imported.", "press OK"});
    EXPECT_GE(OnPage(1).back().rect.Height(), 6);
}

TEST_F(Exchanging, CommentsThatTheDocumentHasComeInOnce) {
    const std::string named = "/Subtype/Text/Rect[40 160 60 180]/NM(n-1)/Contents(old)/M(D:20240101000000Z)";
    // The red box is there twice, alike in everything. The file holds it twice as well, and each
    // has to be matched with one of its own, or the count of 4 would not come out.
    Open(ReviewedPdf({{{named, kRedBox, kRedBox, kNote}}}));
    Run({"command f-comments-export 0", "file " + Path("own.xfdf")});
    Import("own.xfdf", {"expect 0 comment(s) imported, 4 were in the document already.", "press OK"});
    EXPECT_EQ(OnPage(1).size(), 4u);
    EXPECT_FALSE(IsDocumentDirty());

    // A version of the comment n-1 with the given date and text, and a reply n-2 that the document
    // does not have yet.
    const auto element = [](const std::string& date, const std::string& text) {
        return Xfdf("<text page='0' rect='40,160,60,180' name='n-1' date='" + date + "'><contents>" + text +
                    "</contents></text><text page='0' rect='9,9,29,29' name='n-2' inreplyto='n-1'/>");
    };
    Write("older.xfdf", element("D:20231231235959Z", "older"));
    // The digits are those of the date in the document, but at an hour behind UTC they mean
    // 01:00Z, which is later. Compared as text the two dates would not tell this.
    Write("newer.xfdf", element("D:20240101000000-01&apos;00&apos;", "newer"));
    // Only the reply is new. The three that the file lacks are the two boxes and the plain note;
    // they are reported and not deleted.
    Import("older.xfdf",
           {"expect 1 comment(s) imported, 1 were",
            "expect 1 comment(s) say something else in the file, but in no newer version.",
            "expect 3 comment(s) of this document are not in the file: deleted there, or never sent.", "press OK"});
    ASSERT_EQ(OnPage(1).size(), 5u);
    EXPECT_EQ(First().contents, u"old");
    EXPECT_EQ(OnPage(1).at(4).inReplyTo, First().id) << "a reply joins the thread of a comment that is not in its file";
    Import("newer.xfdf",
           {"expect 1 of them taken over in a newer version",
            "expect 1 comment(s) say something else now. Before, they said:\n  Note on page 1: old", "press OK"});
    EXPECT_EQ(First().contents, u"newer");
    EXPECT_EQ(First().modificationDate, "D:20240101000000-01'00'");
    // Each import is a step of its own: the first undo brings back the old text, and the second
    // takes away the reply.
    Run({"key Ctrl+Z"});
    EXPECT_EQ(First().contents, u"old");
    Run({"key Ctrl+Z"});
    EXPECT_EQ(OnPage(1).size(), 4u);
    EXPECT_FALSE(CanUndo());
}

// LaTeX packages and many libraries write neither names nor dates.
TEST_F(Exchanging, WhatNobodyHasChangedReplacesNoNewerText) {
    const std::vector<std::string> undated = {
        "/Subtype/Text/Rect[40 160 60 180]/Contents(Old note)/NM(a)",
        "/Subtype/Text/Rect[80 160 100 180]/Contents(Old)",
        "/Subtype/FreeText/Rect[20 10 150 60]/DA(/Helv 14 Tf 0 g)/Contents(Old box)", kRedBox, kRedBox};
    Open(ReviewedPdf({{undated}}));
    Exported("old.xfdf");
    // The first three get new texts, and the second of the two equal boxes is moved. It then is no
    // longer where the old file has it, and must still be known as one of the two.
    Run({[] { EditNote(OnPage(1).at(0).id, u"My note"); }, [] { EditNote(OnPage(1).at(1).id, u"My own"); },
         [] { EditNote(OnPage(1).at(2).id, u"My box, with more words"); },
         [] {
             const EditScope scope(u"Move", 1);
             pdfSetAnnotRect(ActiveDocument(), OnPage(1).at(4).id, 250, 200, 100, 70);
         },
         "command f-file-save"});
    const std::string mine = Exported("mine.xfdf");
    // All five are recognised, and the old texts do not come back over the new ones. The export
    // afterwards has to be the same to the letter, which also covers the box that was moved.
    Import("old.xfdf", {"expect 0 comment(s) imported, 5 were in the document already.",
                        "expect 3 comment(s) say something else in the file", "press OK"});
    EXPECT_EQ(Exported("mine.xfdf"), mine);
    EXPECT_FALSE(IsDocumentDirty());

    // The other way, what somebody has changed is taken over.
    Open(ReviewedPdf({{undated}}), "other.pdf");
    // Four, for the three texts and the moved box. The box that nobody touched is not counted, and
    // no comment comes in twice.
    Import("mine.xfdf", {"expect 4 of them taken over in a newer version", "press OK"});
    EXPECT_EQ(OnPage(1).size(), 5u);
    EXPECT_EQ(OnPage(1).at(2).contents, u"My box, with more words");
    EXPECT_EQ(OnPage(1).at(4).rect.x0, 250);
}

TEST_F(Exchanging, WhatComesTwiceWithoutNamesIsKnown) {
    // Two equal squares without names in one file are two comments. The first import has to make
    // both of them, and the second must not add any.
    const std::string box = "<square page='0' rect='150,200,250,260'><contents>A box</contents></square>";
    Write("new.xfdf", Xfdf(box + box + "<text page='0' rect='50,240,70,260'/>"));
    Open(ReviewedPdf({{}}));
    Import("new.xfdf");
    Import("new.xfdf", {"expect 0 comment(s) imported, 3 were in the document already.", "press OK"});
    Run({[] {
        const EditScope scope(u"Move", 1);
        // The note is moved away from where the file has it, so its place is not enough to know it
        // by.
        pdfSetAnnotRect(ActiveDocument(), OnPage(1).at(2).id, 9, 9, 20, 20);
    }});
    Import("new.xfdf", {"expect 0 comment(s) imported, 3 were in the document already.", "press OK"});
    EXPECT_EQ(OnPage(1).size(), 3u);
}

// Two copies of a file with comments of three programs go back and forth. What one of them deletes comes back from the
// other, and both are told.
TEST_F(Exchanging, TwoPeopleEndWithTheSameComments) {
    // The three kinds of authors: with names and dates, without either, and with a name only. The
    // two rings are alike in everything, so only their order can tell them apart.
    const std::vector<std::string> comments = {
        "/Subtype/Text/Rect[40 160 60 180]/NM(a-1)/T(Zoe)/Contents(dated)/M(D:20240101000000Z)",
        "/Subtype/Text/Rect[40 160 60 180]/NM(a-2)/T(Ann)/IRT 4 0 R/Contents(answer)/M(D:20240101000000Z)",
        "/Subtype/Square/Rect[20 50 90 110]/NM(a-3)/C[1 0 0]/Contents(dated box)/M(D:20240101000000Z)",
        "/Subtype/Text/Rect[80 160 100 180]/Contents(bare)",
        "/Subtype/Highlight/Rect[40 255 100 275]/C[1 1 0]/QuadPoints[40 275 100 275 40 255 100 255]/Contents(mark)",
        "/Subtype/FreeText/Rect[200 10 330 60]/DA(/Helv 14 Tf 0 g)/Contents(words)",
        "/Subtype/Circle/Rect[300 150 360 210]/C[0 0 1]/Contents(ring)",
        "/Subtype/Caret/Rect[170 250 186 266]/NM(c-1)",
        "/Subtype/Circle/Rect[300 150 360 210]/C[0 0 1]/Contents(ring)"};
    const std::string pdf = ReviewedPdf({{comments}, {comments, "/Rotate 90"}});
    Open(pdf, "ann.pdf");
    Open(pdf, "bob.pdf");
    const auto goTo = [](int32_t tab) { Run({[tab] { ActivateTab(tab); }}); };
    // The lists as they were in the beginning, read from bob.pdf and used for both tabs, which is
    // possible as both were opened from the same bytes. An index means the same comment in all
    // rounds, whatever has been deleted, added or sorted since.
    const std::vector<AnnotInfo> asMade[] = {{}, OnPage(1), OnPage(2)};
    const auto idOf = [&](int32_t page, size_t index) {
        const std::vector<AnnotInfo> now = OnPage(page);
        const int32_t id = std::ranges::find(now, asMade[page][index].name, &AnnotInfo::name)->id;
        ReadPageOfComment(id);  // as whoever looks at the page or the panel has it
        return id;
    };
    // Changes that follow within a second have the same date.
    auto change = [&, minute = 10](int32_t page, size_t index, const std::function<void(int32_t)>& edit) mutable {
        const int32_t id = idOf(page, index);
        Run({[&] { edit(id); },
             [&] {
                 const EditScope scope(u"Date", page);
                 const std::string date = "D:2025010112" + std::to_string(minute++) + "00Z";
                 pdfSetAnnotString(ActiveDocument(), id, kAnnotModificationDate, date.c_str());
             }});
    };
    const auto write = [](const std::u16string& text) { return [text](int32_t id) { EditNote(id, text); }; };
    // Shifts by 10 points from wherever the comment is now, so that every round makes a new change
    // to send.
    const auto move = [](int32_t id) {
        const EditScope scope(u"Move", 0);
        const Rect r = FindComment(id)->rect;
        pdfSetAnnotRect(ActiveDocument(), id, r.x0 + 10, r.y0, 40, 40);
    };
    const auto answer = [&](int32_t page, size_t index, const char16_t* author) {
        Run({[&] {
            const EditScope scope(u"Reply", page);
            pdfAddAnnotReply(ActiveDocument(), idOf(page, index), author, u"I see");
        }});
    };
    const auto remove = [&](int32_t page, size_t index) { Run({[&] { DeleteCommentWithUndo(idOf(page, index)); }}); };
    // What has to agree between the two copies, whatever the order of the comments and their ids.
    // An answered comment is given by its name, since ids belong to one document. Coordinates are
    // written as the file writes them, so that its rounding makes no difference. Equal entries are
    // counted and not merged.
    const auto state = [] {
        std::multiset<std::string> all;
        for (const int32_t page : {1, 2}) {
            const std::vector<AnnotInfo> records = OnPage(page);
            for (const AnnotInfo& record : records) {
                const auto answered = std::ranges::find(records, record.inReplyTo, &AnnotInfo::id);
                const Rect& r = record.rect;
                all.insert(base::EncodeUtf8(record.name + u" " + record.author + u" " + record.contents + u" " +
                                            (answered == records.end() ? u"" : answered->name)) +
                           " " + std::to_string(record.type) + " " + std::to_string(page) + " " +
                           std::to_string(record.color) + " " + FormatXfdfNumber(r.x0) + " " + FormatXfdfNumber(r.y1));
            }
        }
        return all;
    };
    const auto send = [&](int32_t from, int32_t to, const std::string& told) {
        goTo(from);
        Exported("sent.xfdf");
        goTo(to);
        Import("sent.xfdf", {"expect " + told, "press OK"});
    };
    size_t count = comments.size() * 2;
    for (int round = 0; round < 3; ++round) {
        // Makes the texts of each round differ from those of the last, else nothing would have to
        // be taken over.
        const std::u16string mark = base::IntToWide(round);
        goTo(0);
        change(1, 0, write(u"Ann " + mark));
        change(2, 5, write(u"Ann's words " + mark));
        change(2, 3, move);
        answer(1, 3, u"Ann");
        remove(1, 2);
        goTo(1);
        change(1, 5, write(u"Bob's words " + mark));
        change(1, 6, move);
        change(1, 0, write(u"Bob " + mark));  // the later one wins
        answer(1, 0, u"Bob");
        remove(2, 4);
        // Two each way: the reply that the sender has added, and the comment that the receiver has
        // deleted. Ann's file brings the highlight back to Bob, and his brings the square back to
        // her.
        send(0, 1, "2 comment(s) imported");
        send(1, 0, "2 comment(s) imported");
        const std::multiset<std::string> anns = state();
        goTo(1);
        EXPECT_EQ(state(), anns) << round;
        // The 18 comments of the beginning and two replies more in each round, so nothing is lost
        // or doubled on the way.
        EXPECT_EQ(anns.size(), count += 2);
    }
    EXPECT_EQ(OnPage(1).at(0).contents, u"Bob 2");
}

TEST_F(Exchanging, WhatBelongsTogetherGoesOutTogether) {
    Open(ReviewedPdf({{{kNote, "/Subtype/Text/Rect[40 160 60 180]/IRT 4 0 R/T(Bob)/Contents(agreed)"}}}));
    // The tool makes two comments, a caret with the new words and a strikeout over the old ones.
    // They follow the note and its reply as the indices 2 and 3.
    Run({"command f-tool-replace-text", "page 1 drag 42 262 90 262", "type new", "key Ctrl+Enter", "key Esc",
         "key Esc"});
    ASSERT_EQ(OnPage(1).size(), 4u);
    // Writes the same file each time, so the last call decides what it holds for the import
    // further down.
    const auto exported = [&](size_t index) {
        Run({[=] { ChooseComment(OnPage(1).at(index).id); }, "command f-comments-export 1",
             "file " + Path("one.xfdf")});
        std::u16string error;
        return ParseCommentsXfdf(Read("one.xfdf"), error);
    };
    EXPECT_EQ(exported(3).size(), 2u) << "the words, and the strikeout that says what they replace";
    const std::vector<CommentSpec> reply = exported(1);
    // The note that is answered does not go out with its reply, but its name does. In the other
    // document this is enough to put the reply below the note there, which has no name of its own
    // in the PDF.
    ASSERT_EQ(reply.size(), 1u);
    EXPECT_EQ(reply[0].answeredName, First().name);
    Open(ReviewedPdf({{{kNote}}}), "other.pdf");
    Import("one.xfdf");
    EXPECT_EQ(OnPage(1).at(1).inReplyTo, First().id);
}

// The caret says what is new, and the strikeout belongs to it: for whoever goes through the list that is one
// correction.
TEST_F(Exchanging, AReplacedTextIsOneCommentInEveryListAndFile) {
    Open(ReviewedPdf({{}}));
    Run({"command f-tool-replace-text", "page 1 drag 42 262 90 262", "type new", "key Ctrl+Enter", "key Esc",
         "key Esc"});
    const auto expectOne = [&](const char* where) {
        SCOPED_TRACE(where);
        // The caret and the strikeout are two records in the document, but only one of them may
        // have a row.
        const std::vector<CommentsPanelRow> rows = BuildPanelRows(AllComments(), CommentSortMode::Page);
        ASSERT_EQ(rows.size(), 2u);  // with the heading of the page
        EXPECT_EQ(rows[1].text, u"new");
        const std::string xfdf = Exported("one.xfdf");
        EXPECT_NE(xfdf.find("replyType=\"group\""), xfdf.npos);
        // The first and the last place are the same, so exactly one of the two elements says that
        // it belongs to the other.
        EXPECT_EQ(xfdf.find("replyType=\"group\""), xfdf.rfind("replyType=\"group\""));
    };
    expectOne("as it was made");
    Run({[] { ShowCommentInPanel(First().id); }});
    // Whichever of the two comes first on the page, the one that is chosen in the panel is the
    // caret, as the strikeout has no row there.
    EXPECT_EQ(FindComment(SelectedComment())->type, kTypeCaret);
    Run({"command f-file-save", "command f-comments-summarize"});
    const std::string summary = TextOfPdf(base::EncodeUtf8(ActivePath()));
    // The drag goes from 42 to 90. The letters are 12 points wide from x = 40, so the fifth begins
    // at 88 and is hardly touched: four letters are replaced.
    for (const char* part : {"1 comment\n", "new\n", "In place of: firs"})
        EXPECT_PRED_FORMAT2(testing::IsSubstring, part, summary);
    // Opened anew from the file, so the pair has to be recognised by what was saved and not by
    // what the reader still remembers.
    CloseTab(0);
    OpenDocument(base::DecodeUtf8(Path("document.pdf")));
    expectOne("in the saved file");
    Open(ReviewedPdf({{}}), "other.pdf");
    Import("one.xfdf");
    expectOne("after an import");
    Import("one.xfdf", {"expect 0 comment(s) imported, 1 were in the document already.", "press OK"});
}

// The file knows pages by their numbers. The comments that both sides have show where these pages stand now.
TEST_F(Exchanging, NewCommentsFollowPagesThatHaveMovedSince) {
    const std::string first = "/Subtype/Text/Rect[40 160 60 180]/Contents(a)/NM(",
                      last = "/Subtype/Text/Rect[9 9 29 29]";
    // Seven pages, with the known comments on 2 and 7. The second has no name, and has to be known
    // by its kind, place and contents.
    Open(ReviewedPdf({{}, {{first + "n-1)"}}, {}, {}, {}, {}, {{last}}}));
    const std::string sent = ExportedByOthers("sent.xfdf");
    const auto mark = [](int page) {
        return "<square page='" + std::to_string(page - 1) + "' rect='200,9,250,59' name='new-" + std::to_string(page) +
               "'/>";
    };
    // New squares on the pages of the two known comments and on two pages between them.
    Write("back.xfdf", std::string(sent).insert(sent.find("</annots>"), mark(2) + mark(3) + mark(6) + mark(7)));
    const auto pagesOfMarks = [] {
        std::vector<int32_t> pages;
        for (const AnnotInfo& comment : AllComments())
            if (comment.type == kTypeSquare) pages.push_back(comment.page);
        return pages;
    };
    Run({"command f-pages-insert-blank", "set Location = First page", "press Insert"});
    Import("back.xfdf", {"expect 4 comment(s) imported, 2 were in the document already.", "press OK"});
    // The blank page in front has moved both known comments on by one. What lies between them
    // moves by the same number, so nothing is in doubt.
    EXPECT_EQ(pagesOfMarks(), (std::vector<int32_t>{3, 4, 7, 8}));
    // Another page came somewhere between the third and the last: nobody knows on which side of the new marks.
    Run({"key Ctrl+Z", "command f-pages-insert-blank", "set Location = After page", "set Page = 6", "press Insert"});
    Import("back.xfdf", {"expect 2 new comment(s) may belong on another page", "press OK"});
    EXPECT_EQ(pagesOfMarks(), (std::vector<int32_t>{3, 4, 7, 9}));
}

// A page has come between two known ones, and is the only one without the words.
TEST_F(Exchanging, MarkedWordsTellOnWhichPageTheyStandNow) {
    Open(ReviewedPdf({{{kNote + "/NM(first)"}}, {}, {}, {{kNote + "/NM(last)"}}}));
    Run({"command f-tool-highlight", "page 2 drag 42 262 90 262"});
    ExportedByOthers("known.xfdf");
    // The highlight is undone once it is in its file. Each of the two files then holds the two
    // known notes and just one mark of its own.
    Run({"key Ctrl+Z", "command f-tool-replace-text", "page 3 drag 42 262 90 262", "type new", "key Ctrl+Enter"});
    ExportedByOthers("unsure.xfdf");
    Run({"key Ctrl+Z", "command f-pages-insert-blank", "set Location = After page", "set Page = 1", "press Insert"});
    ASSERT_EQ(AllComments().size(), 2u);
    // The mark was made on page 2, which may now be page 2 or 3. Page 2 is the blank one and has
    // no such words, so it is page 3, and no doubt has to be reported.
    Import("known.xfdf", {"expect 1 comment(s) imported, 2 were in the document already.", "press OK"});
    EXPECT_EQ(OnPage(3).size(), 1u);
    Run({"key Ctrl+Z"});
    // This mark was made on page 3 and may belong on 3 or 4, which both have the words. So it
    // stays on 3. Its caret and strikeout are two records there, but one comment in the message.
    Import("unsure.xfdf", {"expect 1 new comment(s) may belong on another page", "press OK"});
    EXPECT_EQ(OnPage(3).size(), 2u) << "its number";
}

// Pages that each say something else.
std::string NumberedSheets(int32_t count) {
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", "",
                                        "<</Type/Font/Subtype/Type1/BaseFont/Courier>>"};
    std::string kids;
    for (int32_t sheet = 1; sheet <= count; ++sheet) {
        const std::string number = std::to_string(sheet);
        objects.push_back(PdfStreamText("BT /F 12 Tf 40 260 Td (Sheet " + number +
                                        " says the same as the others,) Tj " +
                                        "0 -20 Td (but for its number, which is " + number + ".) Tj ET"));
        // The count is taken before the page itself is added, so it still is the number of the
        // content: 4 for the first sheet.
        objects.push_back("<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Resources<</Font<</F 3 0 R>>>>/Contents " +
                          std::to_string(objects.size()) + " 0 R>>");
        kids += std::to_string(objects.size()) + " 0 R ";
    }
    objects[1] = "<</Type/Pages/Count " + std::to_string(count) + "/Kids[" + kids + "]>>";
    return SmallPdf(objects);
}

std::vector<int32_t> PagesOfComments() {
    std::vector<int32_t> pages;
    for (const AnnotInfo& comment : AllComments()) pages.push_back(comment.page);
    return pages;
}

TEST_F(Exchanging, CommentsFindTheirPagesByWhatTheseSay) {
    Open(NumberedSheets(8));
    for (const char* page : {"3", "5", "8"})
        Run({"command f-tool-note", std::string("page ") + page + " click 200 100", "type new", "key Ctrl+Enter"});
    Exported("back.xfdf");
    // This copy has no comments at all, so only the words on the pages can show where the notes
    // from 3, 5 and 8 belong.
    Open(NumberedSheets(8), "own.pdf");
    const auto move = [](const std::string& from, const std::string& to) {
        return std::vector<driver::Step>{"command f-pages-move", "set Move page = " + from,
                                         "set To position (1-8) = " + to, "press Move"};
    };
    // When page 4 goes to the front, only the pages before it move: 3 becomes 4, while 5 and 8
    // stay. When page 3 goes to the end, its note does too, and 5 and 8 become 4 and 7.
    const std::pair<std::vector<driver::Step>, std::vector<int32_t>> cases[] = {
        {{"command f-pages-insert-blank", "set Location = First page", "press Insert"}, {4, 6, 9}},
        {move("4", "1"), {4, 5, 8}},
        {move("3", "8"), {4, 7, 8}},
        {{"command f-pages-delete", "set Pages (e.g. 1-3,7) = 2", "press Delete", "press Yes"}, {2, 4, 7}}};
    for (const auto& [change, pages] : cases) {
        Run(change);
        Import("back.xfdf");  // nothing to say
        EXPECT_EQ(PagesOfComments(), pages);
        // The first undo takes back the import and the second the change of the pages, so each
        // case starts from the same document.
        Run({"key Ctrl+Z", "key Ctrl+Z"});
        EXPECT_FALSE(CanUndo());
    }
}

// The comments, of which the document has one on page 4, with a reply to it and a new one on page 5.
std::string WithTwoMore(std::string sent, const std::u16string& name) {
    return sent.insert(sent.find("</annots>"), "<text page='3' rect='9,9,29,29' name='reply' inreplyto='" +
                                                   base::EncodeUtf8(name) +
                                                   "'/><text page='4' rect='9,9,29,29' name='new'/>");
}

TEST_F(Exchanging, WhereNothingTellsItsPageACommentStaysOnItsNumberButBehindACover) {
    Open(NumberedSheets(8));
    Run({"command f-tool-note", "page 4 click 200 100", "type known", "key Ctrl+Enter", "key Esc"});
    // The name has to be read from the note that was just made, as the reply in the file refers to
    // it.
    Write("back.xfdf", WithTwoMore(ExportedByOthers("sent.xfdf"), First(4).name));
    const auto move = [](const std::string& to) {
        return std::vector<driver::Step>{"command f-pages-move", "set Move page = 4", "set To position (1-8) = " + to,
                                         "press Move"};
    };
    // The reply goes wherever the note on page 4 has gone. The other new one stays on page 5,
    // except when a page was put in front: then the known note has moved on by one without being
    // moved itself, and the new one goes to 6.
    const std::pair<std::vector<driver::Step>, std::vector<int32_t>> cases[] = {
        {move("1"), {1, 1, 5}},
        {move("8"), {5, 8, 8}},
        {{"command f-pages-insert-blank", "set Location = First page", "press Insert"}, {5, 5, 6}}};
    for (const auto& [change, pages] : cases) {
        Run(change);
        Import("back.xfdf", {"expect 1 new comment(s) may belong on another page", "press OK"});
        EXPECT_EQ(PagesOfComments(), pages);
        Run({"key Ctrl+Z", "key Ctrl+Z"});
    }
}

// Pages that have their text in common, as the sheets of a plan have their title block. Each has a drawing of its own,
// or a picture, as scans do; the recognised text of a scan is not seen.
struct Sheet {
    // Zero stands for none. The number of a drawing sets the slope of its line, and that of a
    // picture the grey of its single pixel, so two sheets look alike just if these numbers are
    // equal.
    int drawing = 0, picture = 0;
    std::string text = "House at the lake";
    bool isRecognised = false;
};
std::string Sheets(const std::vector<Sheet>& sheets) {
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", "",
                                        "<</Type/Font/Subtype/Type1/BaseFont/Courier>>"};
    const auto add = [&](const std::string& object) {
        objects.push_back(object);
        return std::to_string(objects.size()) + " 0 R ";
    };
    std::string kids;
    for (const Sheet& sheet : sheets) {
        const std::string drawn = std::to_string(sheet.drawing);
        // A picture without recognised text leaves the page without any words. With it, the words
        // are there in a mode that draws nothing, as programs for text recognition write them.
        std::string content = sheet.isRecognised || !sheet.picture
                                  ? "BT /F 12 Tf " + std::string(sheet.isRecognised ? "3 Tr " : "") + "40 260 Td (" +
                                        sheet.text + ") Tj ET "
                                  : "";
        if (sheet.drawing) content += drawn + "0 10 m 200 " + drawn + "0 l S ";
        if (sheet.picture) content += "q 400 0 0 300 0 0 cm /I Do Q ";
        // Added for every sheet, even for one that never draws it, so that the page can always
        // refer to it.
        const std::string image = add(PdfStreamText(std::string(1, static_cast<char>('0' + sheet.picture)),
                                                    "/Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8"
                                                    "/ColorSpace/DeviceGray"));
        const std::string contents = add(PdfStreamText(content));
        kids += add("<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Resources<</Font<</F 3 0 R>>/XObject<</I " +
                    image + ">>>>/Contents " + contents + ">>");
    }
    objects[1] = "<</Type/Pages/Count " + std::to_string(sheets.size()) + "/Kids[" + kids + "]>>";
    return SmallPdf(objects);
}

// Notes on pages 3 and 6 of his document come into mine.
TEST_F(Exchanging, CommentsFindTheirPagesByWhatTheseDraw) {
    std::vector<Sheet> plans, scans;
    for (int i = 1; i <= 6; ++i) {
        plans.push_back({.drawing = i});
        scans.push_back({.picture = i});
    }
    // Takes the sheets by value: the plain lists stay as they are and can serve for the other
    // cases, and changes can be put one inside the other.
    const auto with = [](std::vector<Sheet> sheets, const auto& change) {
        change(sheets);
        return sheets;
    };
    const auto withoutSecond = [](auto& sheets) { sheets.erase(sheets.begin() + 1); };
    const auto withCover = [](auto& sheets) { sheets.insert(sheets.begin(), Sheet{.text = "Cover"}); };
    // The third page is one that carries a note. Its words are no longer the same, so only its
    // drawing can tell which page it is.
    const auto withRevision = [](auto& sheets) { sheets[2].text += ", revised in May"; };
    const auto withRecognisedText = [](auto& sheets) { sheets[2].isRecognised = true; };
    const std::vector<Sheet> alike(6);
    const struct {
        std::vector<Sheet> his, mine;
        std::vector<int32_t> pages;
        std::string told;
    } cases[] = {
        {plans, with(plans, withRevision), {3, 6}, ""},
        {plans, with(with(plans, withRevision), withCover), {4, 7}, ""},
        {plans, with(plans, withoutSecond), {2, 5}, ""},
        {plans, with(plans, withCover), {4, 7}, ""},
        {scans, with(scans, withoutSecond), {2, 5}, ""},
        {scans, with(scans, withCover), {4, 7}, ""},
        {with(scans, withRecognisedText), scans, {3, 6}, ""},
        {with(scans, withRecognisedText), with(scans, withoutSecond), {2, 5}, ""},
        {alike, with(alike, withCover), {4, 7}, ""},
        // Nothing tells which one has gone, but the last one is still the last.
        {alike, with(alike, withoutSecond), {3, 5}, "expect 1 new comment(s) may belong on another page"},
        // His third one is not here any more.
        {plans,
         with(plans, [](auto& sheets) { sheets.erase(sheets.begin() + 2); }),
         {3, 5},
         "expect 1 new comment(s) may belong on another page"},
    };
    for (const auto& [his, mine, pages, told] : cases) {
        SCOPED_TRACE(testing::PrintToString(pages) + told);
        // Starts afresh for each case, so that no open document or known comment of the last one
        // helps to find the pages.
        Restart();
        Open(Sheets(his), "his.pdf");
        for (const char* page : {"3", "6"})
            Run({"command f-tool-note", std::string("page ") + page + " click 200 100", "type new", "key Ctrl+Enter"});
        Exported("his.xfdf");
        Open(Sheets(mine), "mine.pdf");
        Import("his.xfdf", told.empty() ? std::vector<driver::Step>() : std::vector<driver::Step>{told, "press OK"});
        EXPECT_EQ(PagesOfComments(), pages);
    }
}

TEST_F(Exchanging, OfACommentThatItsSenderMovedToAnotherPageOnlyTheWordsCome) {
    const std::string note = "/Subtype/Text/Rect[40 160 60 180]/NM(a)/Contents(Here)/M(D:20200101000000Z)",
                      reply = "/Subtype/Text/Rect[40 160 60 180]/NM(b)/IRT 4 0 R/Contents(Why?)/M(D:20200101000000Z)";
    const std::string pdf = ReviewedPdf({{{note, reply}}, {}});
    Open(pdf);
    // The zoom makes room for both pages in the window. A negative height is below the lower edge
    // of page 1, so the drag ends on page 2, and the reply goes there with its note.
    Run({"size 1000 1000", "command zoom-to 60", "command f-tool-select-annot", "page 1 drag 50 170 90 -150"});
    ASSERT_EQ(PagesOfComments(), (std::vector<int32_t>{2, 2}));
    Run({[] {
        const EditScope scope(u"Change");
        pdfSetAnnotString(ActiveDocument(), First(2).id, kAnnotContents, u"There");
    }});
    Exported("moved.xfdf");
    Open(pdf, "own.pdf");
    // Taken from the untouched copy. The new words have to arrive without the place changing, and
    // the move is only told.
    const Rect place = First(1).rect;
    Import("moved.xfdf", {"expect 1 comment(s) have been moved in the file", "press OK"});
    ASSERT_EQ(PagesOfComments(), (std::vector<int32_t>{1, 1}));
    EXPECT_EQ(First(1).contents, u"There");
    EXPECT_EQ(First(1).rect, place);
    EXPECT_EQ(OnPage(1).at(1).inReplyTo, First(1).id);
    // The file still has the comments on another page than the document. This must not make them
    // new ones.
    Import("moved.xfdf", {"expect 0 comment(s) imported, 2 were in the document already.", "press OK"});
    Run({"key Ctrl+Z"});
    EXPECT_EQ(First(1).contents, u"Here");
    EXPECT_FALSE(CanUndo());
}

// It takes no page along, and is the same comment there.
TEST_F(Exchanging, ACommentThatWasDraggedToAnotherPageKeepsItsThread) {
    Open(NumberedSheets(8));
    Run({"command f-tool-note", "page 4 click 200 100", "type known", "key Ctrl+Enter", "key Esc"});
    Write("back.xfdf", WithTwoMore(ExportedByOthers("sent.xfdf"), First(4).name));
    // The note is dragged down to page 5 by hand, while the pages themselves stay where they are.
    Run({"size 1000 1000", "command zoom-to 60", "command f-tool-select-annot", "page 4 drag 205 95 205 -150"});
    ASSERT_EQ(PagesOfComments(), std::vector<int32_t>{5});
    Import("back.xfdf", {"expect 2 comment(s) imported, 1 were in the document already.", "press OK"});
    // The reply was sent for page 4 and joins its note on 5. The other new one was sent for 5 and
    // stays there; if the drag counted as a move of the pages, it would land on 6.
    EXPECT_EQ(PagesOfComments(), (std::vector<int32_t>{5, 5, 5}));
    EXPECT_EQ(std::ranges::count(OnPage(5), OnPage(5).at(0).id, &AnnotInfo::inReplyTo), 1);
}

// Those of older files, which don't say so, were filled.
TEST_F(Exchanging, AnArrowHeadWithoutFillArrivesSo) {
    // An empty list of colours says that the arrow head has no fill, which is not the same as
    // saying nothing. This has to get through the file as it is.
    Open(
        ReviewedPdf({{{"/Subtype/Line/Rect[200 150 300 220]/L[215 165 285 185]/C[0 0 1]/IC[]/LE[/None/ClosedArrow]"
                       "/NM(Arrow-949781b7-1)"}}}));
    Run({"command f-comments-export 0", "file " + Path("open.xfdf")});
    Open(ReviewedPdf({{}}), "bare.pdf");
    Import("open.xfdf");
    ASSERT_EQ(OnPage(1).size(), 1u);
    EXPECT_EQ(OnPage(1).at(0).interiorColor, kNoColor);
}

TEST_F(Exchanging, WhatACoAuthorChangedInACommentIsTakenOver) {
    const std::vector<std::string> kinds = {
        "/Subtype/Text/Rect[200 250 220 270]/Name/Key/C[0 1 0]/Contents(note)",
        "/Subtype/Highlight/Rect[40 255 100 275]/C[1 1 0]/QuadPoints[40 275 100 275 40 255 100 255]",
        "/Subtype/Square/Rect[20 150 90 210]/C[0 0 0]/IC[1 0 0]/BS<</W 4>>",
        "/Subtype/Line/Rect[200 150 300 220]/L[215 165 285 185]/C[0 0 1]/LE[/None/ClosedArrow]/BS<</W 2>>",
        "/Subtype/Ink/Rect[200 70 300 140]/InkList[[210 80 230 130][250 130 290 80]]/C[1 0 0]/BS<</W 5>>",
        "/Subtype/Stamp/Rect[100 150 190 180]/Name/Approved",
        "/Subtype/FreeText/Rect[20 10 150 60]/DA(/Helv 14 Tf 0 0 1 rg)/C[1 1 0.8]/Contents(a)/BS<</W 2>>"};
    // The names run from n0 to n6 and are the same on both pages, so the name alone does not tell
    // which of the two comments is meant.
    std::vector<std::string> dated;
    for (const std::string& kind : kinds)
        dated.push_back(kind + "/F 4/NM(n" + std::to_string(dated.size()) + ")/M(D:20200101000000Z)");
    const std::string pdf = ReviewedPdf({{dated}, {dated, "/Rotate 90"}});
    Open(pdf);
    Run({"command f-comments-export 0", "file " + Path("unchanged.xfdf"), [] {
             const EditScope scope(u"Change");
             // Changes as much as possible in every comment, whether it means anything for its
             // kind or not. Lines get a measurement where the others get a cloudy border, and only
             // notes have an icon to change. All of it is one scope and so one step.
             for (const int32_t page : {1, 2}) {
                 for (const AnnotInfo& comment : OnPage(page)) {
                     const Rect& r = comment.rect;
                     pdfSetAnnotRect(ActiveDocument(), comment.id, r.x0 + 9, r.y0 + 5, r.Width(), r.Height());
                     pdfSetAnnotColor(ActiveDocument(), comment.id, kAnnotBorderColor, 0, 0x804020);
                     pdfSetAnnotOpacity(ActiveDocument(), comment.id, 0.5);
                     pdfSetAnnotDashPattern(ActiveDocument(), comment.id, std::array{9.f, 5.f}.data(), 2);
                     pdfSetAnnotBorderStyle(ActiveDocument(), comment.id, kBorderDashed);
                     const TAnnotMeasurement scale{u"", 2, u"cm", u"cm²"};
                     comment.type == kTypeLine ? pdfSetAnnotMeasurement(ActiveDocument(), comment.id, &scale)
                                               : pdfSetAnnotBorderEffect(ActiveDocument(), comment.id, 2);
                     pdfSetAnnotLineEndings(ActiveDocument(), comment.id, kEndingSquare, kEndingCircle);
                     if (comment.type == kTypeText) pdfSetAnnotIconName(ActiveDocument(), comment.id, "Help");
                 }
             }
         }});
    Run({"command f-comments-export 0", "file " + Path("changed.xfdf")});
    const std::string changed = Picture("changed");
    Open(pdf, "own.pdf");
    // Both copies still are the same here. This import must neither change the document nor leave
    // a step to undo, which the check at the end relies on.
    Import("unchanged.xfdf", {"expect 0 comment(s) imported, 14 were in the document already.", "press OK"});
    EXPECT_FALSE(IsDocumentDirty());
    Import("changed.xfdf", {"expect 14 of them taken over in a newer version", "press OK"});
    // After the newer versions have been taken over, the same file has nothing more to say.
    // Otherwise each import would change the comments again.
    Import("changed.xfdf", {"expect 0 comment(s) imported, 14 were in the document already.", "press OK"});
    EXPECT_EQ(OnPage(1).size() + OnPage(2).size(), 14u);
    Run({"key Ctrl+Z"});
    EXPECT_EQ(First().rect, (Rect{200, 250, 220, 270}));
    EXPECT_FALSE(CanUndo());
    Run({"key Ctrl+Y"});
    // Drawn after undo and redo, so the redone state is what has to match the sender's document.
    const std::string imported = Picture("imported");
    EXPECT_LT(Differences({changed.begin(), changed.end()}, {imported.begin(), imported.end()}), 60u);
}

TEST_F(Exchanging, AnImportSaysWhatItLeftOut) {
    const std::string place = " rect='9,9,29,29'";
    Open(ReviewedPdf({{}}));
    // Of the five elements two come in and two are counted as left out, so one is passed over
    // without a word. Index 4 would be the fifth page, but there is only one.
    Write("mixed.xfdf", Xfdf("<text page='0'" + place + "/><text page='4'" + place + "/><stamp page='0'" + place +
                             "/><link page='0'" + place + "/><fileattachment page='0'" + place + "/>"));
    Import("mixed.xfdf", {"expect 2 comment(s) imported.\n\n2 left out:\n  <stamp> on page 1: ",
                          "expect 2 new comment(s) may belong on another page", "press OK"});
    EXPECT_EQ(OnPage(1).size(), 2u) << "what stands behind the end comes onto the last page";
}

TEST_F(Exchanging, WhatTheToolsDrewComesBackToo) {
    Open(ReviewedPdf({{}, {{}, "/Rotate 270"}}));
    for (const std::string page : {"page 1 ", "page 2 "}) {
        // The keys between the commands end the tool before, and the typing is committed before a
        // stamp is chosen, so the text box is finished first. The second page is turned, so
        // everything has to be upright there for its reader.
        Run({"command f-tool-distance", page + "drag 40 40 180 70", "key Esc", "key Esc", "command f-tool-textbox",
             page + "drag 220 100 360 200", "type some words"});
        Run({CommitTyping, "command f-tool-stamp 0", page + "click 40 290", "command f-tool-stamp 6",
             page + "click 20 200"});
        Run({CommitTyping, "key Esc", "key Esc"});
    }
    TFreeTextStyle style;
    // The second comment on the page is the text box. Its slant and its angle of 30 degrees are
    // neither plain upright nor a quarter turn, so they have to be carried as such.
    ASSERT_TRUE(pdfGetFreeTextStyle(ActiveDocument(), OnPage(2).at(1).id, &style));
    style.rotation = 30;
    style.italic = true;
    Run({[&] {
        const EditScope scope(u"Turn", 2);
        pdfSetFreeTextStyle(ActiveDocument(), OnPage(2).at(1).id, &style);
    }});
    Run({"command f-comments-export 0", "file " + Path("all.xfdf")});
    const std::string drawn = Picture("drawn");
    Open(ReviewedPdf({{}, {{}, "/Rotate 270"}}), "bare.pdf");
    Import("all.xfdf");
    const std::string imported = Picture("imported");
    EXPECT_LT(Differences({drawn.begin(), drawn.end()}, {imported.begin(), imported.end()}), 60u);
}

TEST_F(Exchanging, AFileThatGivesNothingLeavesTheDocumentAlone) {
    Open(ReviewedPdf({{}}));
    // The square before the break is complete and could be read. Still nothing is taken from a
    // file that ends in the middle of an element.
    Write("cut.xfdf", "<xfdf><annots><square page='0' rect='0,0,9,9'/><squ");
    // The ending says FDF but the text is XFDF, and the message shows that it was read by what it
    // contains.
    Write("form.FDF", Xfdf(""));
    Import("cut.xfdf", {"expect Could not import comments:", "press OK"});
    Import("form.FDF", {"expect holds no comments this reader can create", "press OK"});
    Write("cut.FDF", "%FDF-1.2\n1 0 obj<</FDF<</Fi");
    Import("cut.FDF", {"expect The FDF file could not be read.", "press OK"});
    // A proper form file, but the document has no field of that name. The next one holds only
    // comments in FDF, which are not read, and the message names the format to use instead.
    Write("notes.fdf", "%FDF-1.2\n1 0 obj<</FDF<</Fields[<</T(a)/V(b)>>]>>>>endobj\ntrailer<</Root 1 0 R>>\n%%EOF");
    Import("notes.fdf", {"expect No value was imported", "press OK"});
    Write("notes.fdf", "%FDF-1.2\n1 0 obj<</FDF<</Annots[<</Subtype/Text/Page 0>>]>>>>endobj\ntrailer<</Root 1 0 R>>");
    Import("notes.fdf", {"expect The file holds no form data.", "expect Use XFDF for comments.", "press OK"});
    EXPECT_FALSE(IsDocumentDirty() || CanUndo());
}

TEST_F(Exchanging, TheFirstImportedCommentIsShownThoughItsPageWasNotReadYet) {
    Open(ReviewedPdf(std::vector<ReviewPage>(2000, {{kNote}})));
    // Page 1990 of 2000, far behind what has been looked at when the import begins. The new square
    // comes after the note that is already there, which makes it the second on its page.
    Write("late.xfdf", Xfdf("<square page='1989' rect='0,0,9,9'/>"));
    Import("late.xfdf", {"expect 2000 comment(s) of this document are not in the file", "press OK"});
    EXPECT_EQ(SelectedComment(), OnPage(1990).at(1).id);
}

TEST_F(Exchanging, HostileCommentsNeitherHangNorSpoilTheFile) {
    const std::string huge = " page='0' rect='-99999,-99999,99999,99999' ";
    std::string strokes;
    for (int i = 0; i < 5000; ++i) strokes += "<gesture>1,1;2,2</gesture>";
    // Values far outside of what any page holds, an unknown entity, 5000 strokes in one comment,
    // and two notes that answer each other. The default appearance holds the marks that end a
    // string and a stream in a PDF, so copied as they are they would cut the file there.
    Write("bad.xfdf", "\xEF\xBB\xBF<!DOCTYPE x SYSTEM 'file:///etc/passwd'>" +
                          Xfdf("<circle" + huge + "style='cloudy' width='0.0001'/>" + "<square" + huge +
                               "style='dash' dashes='0.0001,-1' opacity='-4' width='-1'/>" +
                               "<squiggly page='0' rect='-99999,0,99999,0.001'/><ink" + huge + "><inklist>" + strokes +
                               "</inklist></ink><freetext" + huge +
                               "rotation='1e5'><contents>&x;</contents><defaultappearance>) Q Q /A 1e9 Tf endstream ("
                               "</defaultappearance></freetext>"
                               "<text page='0' rect='0,0,9,9' name='a' inreplyto='b' icon='/a b&#0;'/>"
                               "<text page='0' rect='0,0,9,9' name='b' inreplyto='a'/>"));
    Open(ReviewedPdf({{}}));
    Import("bad.xfdf");
    // All seven are made with their values brought into range, instead of being dropped. The same
    // number is checked after undo, redo and saving.
    EXPECT_EQ(OnPage(1).size(), 7u);
    Run({"key Ctrl+Z", "key Ctrl+Y", "command save-as", "file " + Path("out.pdf")});
    EXPECT_TRUE(IsSoundPdf(Path("out.pdf")));
    EXPECT_EQ(OnPage(1).size(), 7u);
}

TEST_F(Exchanging, AMarkThatLandsOnOtherWordsOfANewerTextIsTold) {
    Open(ReviewedPdf(
        {{{"/Subtype/Highlight/Rect[40 255 100 275]/QuadPoints[40 275 100 275 40 255 100 255]/C[1 1 0]"}}}));
    Exported("sent.xfdf");
    Open(ReviewedPdf({{}}), "same.pdf");
    Import("sent.xfdf");  // nothing to say
    EXPECT_EQ(OnPage(1).size(), 1u);
    // The other word has the same number of letters, so the lengths and offsets written in the PDF
    // stay right, and the same rectangle covers the whole word.
    Open(std::regex_replace(ReviewedPdf({{}}), std::regex("first"), "third"), "newer.pdf");
    Import("sent.xfdf", {"expect 1 new mark(s) lie on other words than those that were marked", "press OK"});
    EXPECT_EQ(OnPage(1).size(), 1u);
}

TEST_F(Exchanging, ExportsAllThatIsSelectedOnThePage) {
    Open(ReviewedPdf({{{kNote, kRedBox, "/Subtype/Square/Rect[200 30 300 100]"}}}));
    // The drag is around the note and the red box. The other square begins at x = 200, just
    // outside of it.
    Run({"command f-tool-select-annot", "page 1 drag 10 10 190 200", "command f-comments-export 1",
         "file " + Path("two.xfdf")});
    std::u16string error;
    EXPECT_EQ(ParseCommentsXfdf(Read("two.xfdf"), error).size(), 2u);
}

TEST_F(Exchanging, ExportsTheSelectedCommentAndSaysWhatWasLeftOut) {
    Open(ReviewedPdf({{{kNote, kRedBox, "/Subtype/Sound/Rect[300 0 320 20]"}}}));
    // The first attempt has nothing selected and ends with a message before a file is asked for.
    // The click then selects the red box, which is the only comment by bob. The sound cannot be
    // written and is counted in the message for the whole document.
    Run({"command f-comments-export 1", "expect No comment is selected.", "press OK", "page 1 click 80 60",
         "command f-comments-export 1", "file " + Path("one.xfdf"), "command f-comments-export 0",
         "file " + Path("all.xfdf"), "expect 2 comment(s) exported, 1 not exportable:", "press OK"});
    std::u16string error;
    const std::vector<CommentSpec> one = ParseCommentsXfdf(Read("one.xfdf"), error);
    ASSERT_EQ(one.size(), 1u);
    EXPECT_EQ(one[0].author, u"bob");
    // No file can be made in this folder, whoever runs the test.
    Run({"command f-comments-export 0", "file /sys/version.xfdf", "expect The file could not be written.", "press OK"});
}

TEST_F(Exchanging, AnExportLeavesWhatAnotherProgramHasWrittenThereMeanwhile) {
    Open(ReviewedPdf({{{kNote}}}));
    Write("sent.xfdf", "old");
    // Runs while the export is at work, after the file has been chosen, and so plays the other
    // program that writes to it in between.
    SetWorkProbe([&] { Write("sent.xfdf", "another program's"); });
    Run({"command f-comments-export 0", "file " + Path("sent.xfdf"),
         "expect sent.xfdf has been changed by another program meanwhile", "press OK"});
    // Taken away before the next export, or it would write into that one as well.
    SetWorkProbe({});
    EXPECT_EQ(Read("sent.xfdf"), "another program's");
    EXPECT_NE(Exported("sent.xfdf").find("</contents>"), std::string::npos) << "asked again, it is replaced";
}

TEST_F(Exchanging, MailCarriesWhatIsStillBeingTyped) {
    const StandInPrograms programs;
    programs.AddRecorder("xdg-email");
    Open(ReviewedPdf({{{kNote, "/Subtype/Sound/Rect[300 0 320 20]"}}}), "report.final.pdf");
    // The double click opens the note for typing, and nothing ends the typing before the command
    // is given. So the command itself has to take over the words first.
    Run({"page 1 click 50 170 double", "type  three", "command f-comments-fdf-email",
         "expect 1 comment(s) exported, 1 not exportable:", "press OK"});
    // The mail program is a process of its own, and what it was called with is known only some
    // time after the command has returned.
    ASSERT_TRUE(ui_test::PumpUntil([&] { return programs.Arguments("xdg-email").has_value(); }, 60000));
    const std::string arguments = *programs.Arguments("xdg-email");
    EXPECT_NE(arguments.find("Comments exported from report.final.pdf (XFDF, 1 comment(s))."), arguments.npos);
    std::smatch path;
    // Only the last ending of the name is cut off, so the attached file keeps "report.final".
    ASSERT_TRUE(std::regex_search(arguments, path, std::regex("/.*report.final - comments.xfdf"))) << arguments;
    EXPECT_NE(base::ReadWholeFile(path.str()).value_or("").find("three</contents>"), std::string::npos);
}

}  // namespace
}  // namespace rireriredor::comments
