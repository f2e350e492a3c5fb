// What leaves a page: pictures, attached files, annotations that are cut.

#include <filesystem>

#include "annotating.h"
#include "app/tools/attachments/document_trust.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/images/clipboard_image.h"
#include "app/tools/images/image_files.h"
#include "app/tools/images/image_locator.h"
#include "app/tools/images/page_images.h"
#include "engine/api/contents.h"
#include "engine/api/placed_pictures.h"
#include "platform/ui/clipboard.h"
#include "stand_in_programs.h"

namespace rireriredor::tools {
namespace {

using TakingOut = Annotating;

// A red picture from 50 50 to 250 150 with a word, a note and a link on it; a small one over its corner, a thin one,
// and a form.
std::string PageWithPictures(const std::string& entries = "") {
    // One blue pixel as the tail of an inline picture; BI is put before it where the contents draw
    // it. Its colour differs from that of the red picture beneath.
    const std::string image = "/W 1/H 1/BPC 8/CS/RGB/F/AHx ID 0000FF> EI";
    // Objects are numbered in the order of the list, so 4 0 R is the contents, 5 0 R the red
    // picture and 6 0 R the form. Each cm stretches the unit square in which a picture is drawn:
    // 40 0 0 40 230 130 covers 230 to 270 by 130 to 170, over the upper right corner of the red
    // one. The thin picture is 100 wide and 0.4 high, and the form fills 300 to 350 by 50 to 100.
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Contents 4 0 R/Resources<</XObject<</Im1 5 0 R/Fm 6 0 R>>"
         "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>/Annots[<</Subtype/Text/Rect[60 60 80 80]>>"
         "<</Subtype/Link/Border[0 0 0]/Rect[100 60 140 80]>>]" +
             entries + ">>",
         PdfStreamText(
             "q 1 0 0 1 50 50 cm 200 0 0 100 0 0 cm /Im1 Do Q q 40 0 0 40 230 130 cm BI" + image +
             " Q q 100 0 0 0.4 0 0 cm /Im1 Do Q q 50 0 0 50 300 50 cm /Fm Do Q BT /F 20 Tf 60 120 Td (word) Tj ET"),
         PdfStreamText("FF0000>",
                       "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB/Filter/ASCIIHexDecode"),
         PdfStreamText("0 0 1 1 re f", "/Subtype/Form/BBox[0 0 1 1]")});
}

// The page is turned and cropped, so a box or a click that skips the page's transforms would miss
// its mark.
TEST_F(TakingOut, AClickSelectsThePictureUnlessSomethingLiesOnIt) {
    Open(PageWithPictures("/Rotate 270/CropBox[20 30 390 290]"));
    const PageImages located = LocatePageImages(ActivePage(1));
    // Three pictures are drawn, but the one that is 0.4 high is not located, and the rectangle in
    // the form is no picture.
    ASSERT_EQ(located.images.size(), 2u);
    EXPECT_TRUE(IsAbout(ActivePage(1).toUser.Apply(located.images[0].box), {50, 50, 250, 150}, 0.01));
    // The point 240 140 lies in both pictures; index 1, the one drawn later and so on top, must
    // win.
    EXPECT_EQ(HitImageIndex(located.images, ActivePage(1).fromUser.Apply(PdfPt{240, 140})), 1);
    SetHandMode(false);
    // In turn: the bare picture, the link on it (which does not stand in the way), the word, the
    // form, empty paper and the note. The note's Rect starts at 60, but turned upright about its
    // corner at 60 80 it covers 40 to 60 across, so 55 70 hits it.
    for (const auto& [point, selects] : {std::pair{"200 100", true},
                                         {"120 70", true},
                                         {"80 125", false},
                                         {"320 70", false},
                                         {"300 250", false},
                                         {"55 70", false}}) {  // the note, which stays upright about its corner
        Run({std::string("page 1 click ") + point});
        // The return value tells whether a picture was selected, and clearing it keeps one round
        // from leaking into the next.
        EXPECT_EQ(ClearImageSelection(), selects) << point;
    }
    // The drag starts on the bare picture, right of the word that ends near 108, and runs back
    // over it. A drag must mark text there and leave the picture unselected.
    Run({"key Esc", "page 1 drag 150 125 62 125"});
    EXPECT_TRUE(HasTextSelection());
    EXPECT_FALSE(CopySelectedImage());
}

// Three pixels by two: red, green and blue above black ones.
std::string PageWithSixPixels(const std::string& place, bool isInline, const std::string& entries) {
    // Three bytes for each pixel, 18 in all: FF0000, 00FF00 and 0000FF make the top row, and the
    // twelve zeros before them and after have no padding between rows.
    const std::string pixels = "FF000000FF000000FF000000000000000000>",
                      draw = isInline ? "BI/W 3/H 2/BPC 8/CS/RGB/F/AHx ID " + pixels + " EI" : "/Im Do";
    // After the picture the contents paint the whole page white. Whoever reads the picture from
    // the rendered page would get white, so the colours have to come from the image data itself.
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Contents 4 0 R/Resources<</XObject<</Im 5 0 R>>>>" + entries +
             ">>",
         PdfStreamText("q " + place + " cm " + draw + " Q 1 g 0 0 400 300 re f"),
         PdfStreamText(pixels,
                       "/Subtype/Image/Width 3/Height 2/BitsPerComponent 8/ColorSpace/DeviceRGB"
                       "/Filter/ASCIIHexDecode")});
}

TEST_F(TakingOut, APictureComesWholeAndTheWayUpInWhichItsPageShowsIt) {
    constexpr char kUpright[] = "200 0 0 100 350 50";  // half of it beside the page
    int number = 0;
    // Rows are listed from the top, one letter for a pixel and a blank after each row. Turning the
    // page by 90 puts the left column on top, read from its lower end: k then r, hence "kr kg kb
    // ". A negative width mirrors the picture. The last matrix leans by about 6 degrees, and the
    // pixels still come as if it stood straight.
    for (const auto& [place, isInline, entries, rows] : {std::tuple{kUpright, false, "", "rgb kkk "},
                                                         {kUpright, true, "", "rgb kkk "},
                                                         {kUpright, false, "/Rotate 90", "kr kg kb "},
                                                         {kUpright, false, "/Rotate 180", "kkk bgr "},
                                                         {"-200 0 0 100 250 50", false, "", "bgr kkk "},
                                                         {"0 100 -200 0 250 50", false, "", "bk gk rk "},
                                                         {"190 20 -10 95 50 50", false, "", "rgb kkk "}}) {
        // Every round gets a file name of its own, and the same number marks the round in a
        // failure message.
        Open(PageWithSixPixels(place, isInline, entries), std::to_string(++number) + ".pdf");
        // Goes straight to the engine without a click; at(0) throws if no picture was found on the
        // page.
        const tavro::TPicture picture =
            tavro::pdfReadPlacedImage(ActiveDocument(), 1, tavro::pdfGetPageImages(ActiveDocument(), 1).images.at(0));
        std::string seen;
        // Takes the pixels as packed triples; the bound i + 2 stops before a triple that is not
        // complete.
        for (size_t i = 0; i + 2 < picture.pixels.size(); i += 3) {
            // The first channel that is not zero names the pixel, which is enough because each
            // pixel here has one channel at most.
            seen += picture.pixels[i] ? 'r' : picture.pixels[i + 1] ? 'g' : picture.pixels[i + 2] ? 'b' : 'k';
            // With a width of 3 the pixels 2 and 5 end a row, as 3 and 6 are divisible by 3.
            if ((i / 3 + 1) % static_cast<size_t>(picture.width) == 0) seen += ' ';
        }
        EXPECT_EQ(seen, rows) << number;
    }
}

// The picture is shown 200 by 100 points large but holds 3 by 2 pixels, and the copy and the saved
// files must have the latter size.
TEST_F(TakingOut, APictureIsCopiedAndSavedAtItsOwnResolution) {
    Open(PageWithSixPixels("200 0 0 100 50 50", false, ""));
    SetHandMode(false);
    // Text goes to the clipboard first, so that a picture found there afterwards can only stem
    // from Ctrl+C.
    CopyText(u"words");
    Run({"page 1 click 200 100", "key Ctrl+C"});
    // Without a picture the path is empty and no size comes back, and the ASSERT ends the test
    // before copied is read.
    const std::optional<SIZE> copied = GetImageFileSize(ClipboardImageToFile().value_or(u""));
    ASSERT_TRUE(copied);
    EXPECT_EQ(copied->cx, 3);
    const auto save = [&](const std::string& name) {
        return Run({"page 1 click 200 100 right", "press Save Image As", "file " + Path(name)});
    };
    // Each name is paired with the first bytes of its format, which shows that the ending chooses
    // the encoder and not just the name. The ending counts in capitals too.
    for (const auto& [name, start] : {std::pair{"a.png", "\x89PNG"},
                                      {"a.JPG", "\xFF\xD8"},
                                      {"a.bmp", "BM"},
                                      {"a.gif", "GIF"},
                                      {"a.tiff", "II*"},
                                      {"a.webp.png", "\x89PNG"}}) {
        save(name == std::string("a.webp.png") ? "a.webp" : name);  // an ending that the dialog does not know is none
        EXPECT_TRUE(Read(name).starts_with(start)) << name;
        // A file that cannot be read counts as 0 rows and so fails against the 2 of the copied
        // picture.
        EXPECT_EQ(GetImageFileSize(base::DecodeUtf8(Path(name))).value_or(SIZE{}).cy, copied->cy) << name;
    }
}

// The name goes unescaped into a PDF string, so callers must double a backslash. The second
// argument can drop /EF, which leaves a file reference with nothing embedded.
std::string WithAttachment(const std::string& name, const std::string& file = "/EF<</F 4 0 R>>") {
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Annots[<</Subtype/FileAttachment/Rect[100 100 120 120]"
         "/FS<</F(" +
             name + ")" + file + ">>>>]>>",
         PdfStreamText("the attached bytes")});
}
// The middle of the annotation's Rect, 100 to 120 both ways.
constexpr char kOpenAttachment[] = "page 1 click 110 110 double";

// The question is first answered with Enter, then with Esc, then left to the probe, and none of
// these may start a program. Trust is given after that.
TEST_F(TakingOut, AnAttachmentIsOpenedOnlyWhenItsDocumentIsTrusted) {
    const StandInPrograms programs;
    programs.AddRecorder("xdg-open");
    // The bar in the name is there for the checks below: neither "a" nor "b.pdf" may pass for a
    // trusted document because the name was split at it.
    const std::string path = Open(WithAttachment("notes.txt"), "a|b.pdf");
    Run({kOpenAttachment, "key Enter", kOpenAttachment, "key Esc"});
    {
        const ScopedVariable probe("TR_TRUST_PROBE", Path("probe.bmp"));
        // Keeps the event loop running until the probe file has content, since the picture is not
        // there at once.
        Run({kOpenAttachment, [&] { ui_test::PumpUntil([&] { return !Read("probe.bmp").empty(); }, 30000); }});
    }
    EXPECT_FALSE(programs.Arguments("xdg-open"));
    // The second double click has no answer prepared, as a document that is always trusted must
    // not ask again.
    Run({kOpenAttachment, "set Trust this document always = on", "press Trust", kOpenAttachment});
    // The recorder runs as a program of its own, so its arguments may arrive some time after the
    // click.
    EXPECT_TRUE(ui_test::PumpUntil([&] { return programs.Arguments("xdg-open").has_value(); }));
    EXPECT_TRUE(IsTrustedDocument(base::DecodeUtf8(path)));
    // Half of the path, other capitals, the bare name and an empty path must each be refused.
    for (const std::string& other : {Path("a"), Path("A|B.pdf"), std::string("b.pdf"), std::string()})
        EXPECT_FALSE(IsTrustedDocument(base::DecodeUtf8(other))) << other;

    // Names repeat where documents from others arrive.
    Run({"command close"});
    // The same path now holds other content. The question must come back, so trust cannot hang on
    // the path alone.
    Open(WithAttachment("other.txt"), "a|b.pdf");
    Run({kOpenAttachment, "expect Only enable these features", "key Esc"});
    EXPECT_FALSE(IsTrustedDocument(base::DecodeUtf8(path)));
}

TEST_F(TakingOut, WhateverItsNameAnAttachmentStaysInItsFolder) {
    // The cache folder is moved into the test's own directory, so the loop below meets just the
    // folders made here.
    const ScopedVariable probe("TR_ATTACH_PROBE", "1"), cache("XDG_CACHE_HOME", Path("cache"));
    int number = 0;
    const auto open = [&](const std::string& pdf) { Open(pdf, std::to_string(number++) + ".pdf"); };
    // Folders before the name are dropped, whether slashes or backslashes part them, and a
    // question mark becomes an underscore. In the second name four backslashes in C++ are two in
    // the file and one in the PDF string. Names of which nothing is left get a fallback.
    for (const auto& [name, written] : {std::pair{"../../x.txt", "x.txt"},
                                        {"c:\\\\d?.txt", "d_.txt"},
                                        {"..", "attachment"},
                                        {"", "attachment.bin"}}) {
        open(WithAttachment(name));
        Run({kOpenAttachment});
        std::string bytes;  // each document has a folder of its own
        // The folder's name is not known here, so all are searched and what they hold is joined.
        // The sum equals the content just once if exactly one folder has the file under the
        // expected name.
        for (const auto& folder : std::filesystem::directory_iterator(base::CacheFolder() + "/attachments"))
            bytes += base::ReadWholeFile(folder.path() / written).value_or("");
        EXPECT_EQ(bytes, "the attached bytes") << name;
    }
    open(WithAttachment("run.desktop"));
    Run({kOpenAttachment, "expect will not extract", "press OK"});
    // With /EF left out there is nothing to write, and the user is told so.
    open(WithAttachment("", ""));
    Run({kOpenAttachment, "expect has no embedded file", "press OK"});
}

// The ink lies inside the square and above it. Its first stroke runs from 50 50 to 100 100, so a
// click on 75 75 meets it; its two strokes, its opacity and its type let later tests recognise a
// copy.
const std::string kAnnotations =
    "/Annots[<</Subtype/Square/Rect[20 20 220 200]>><</Subtype/Ink/Rect[50 50 150 100]/CA 0.5/NM(mine)"
    "/InkList[[50 50 100 100][100 50 150 100]]>><</Subtype/Line/Rect[300 20 350 60]/L[300 20 350 60]>>]";

TEST_F(TakingOut, CutTakesWhatIsMarkedAndUndoPutsThatVeryOneBack) {
    Open(PagesToAnnotate(kAnnotations));
    // The handles stand in the order of /Annots: square, ink, line.
    const std::vector<int32_t> all = tavro::pdfGetPageAnnots(ActiveDocument(), 1);
    EXPECT_FALSE(IsEnabled("f-edit-paste"));
    // 310 56 is inside the line's Rect but far from the line, which is at height 28 there. Both
    // clicks must drop the selection of the ink.
    for (const char* miss : {"page 1 click 310 56", "page 1 click 300 200"}) {
        Run({"page 1 click 75 75", miss});
        EXPECT_FALSE(IsEnabled("f-edit-cut")) << miss;
    }
    // The second Ctrl+X finds nothing selected and must not take a neighbour.
    Run({"page 1 click 75 75", "key Ctrl+X", "key Ctrl+X"});
    EXPECT_EQ(tavro::pdfGetPageAnnots(ActiveDocument(), 1), (std::vector{all[0], all[2]}));
    Undo();
    // Handles are compared, so a new annotation that merely looks the same would fail.
    EXPECT_EQ(tavro::pdfGetPageAnnots(ActiveDocument(), 1), all);
    // Marked words are not the comment that lies on them.
    Run({"command f-tool-highlight", "page 1 drag 45 265 99 265", "command select-text-and-image",
         "page 1 drag 45 265 80 265"});
    EXPECT_FALSE(IsEnabled("f-edit-cut"));
}

TEST_F(TakingOut, PasteGoesToThePageThatIsSeenAndNeverCoversItsLastCopy) {
    Open(PagesToAnnotate(kAnnotations));
    // Each paste moves 12 to the right and 12 down from the one before: left edges 50, 62, 74 and
    // lower edges 50, 38, 26.
    Run({"page 1 click 75 75", "key Ctrl+C", "key Ctrl+V", "key Ctrl+V"});
    ASSERT_EQ(Shapes().size(), 5u);
    EXPECT_TRUE(IsAbout(Shapes()[3].Box(), {62, 38, 162, 88}));
    EXPECT_TRUE(IsAbout(Shapes()[4].Box(), {74, 26, 174, 76}));
    // The newest copy is the selected one, ready to be moved or cut.
    EXPECT_EQ(Controller().selected->Handle(), Shapes()[4].Handle());
    // The last click was on page 1, but the view has moved to page 2 since, and the view decides.
    Run({"key Esc", "page 1 click 200 150", [] { GoToPage(2); }, "key Ctrl+V"});
    EXPECT_EQ(Shapes().size(), 5u);
    EXPECT_EQ(Shapes(2).size(), 1u);
}

// A name at the head of each page.
TEST_F(TakingOut, ACopyStandsOnEachFurtherPageWhereTheFirstOneDoes) {
    Open(PagesPdf(std::vector<TestPage>(4, TestPage{"", "/MediaBox[0 0 400 300]"})));
    // The rectangle is picked by its left edge, at x 300.
    Run({"command f-tool-rectangle", "page 1 drag 300 250 380 280", "key Esc", "key Esc", "page 1 click 300 265",
         "key Ctrl+C"});
    // A page that has no copy yet gets one without the shift, even though copies were already
    // pasted elsewhere.
    for (int32_t page = 2; page <= 4; ++page) {
        Run({[=] { GoToPage(page); }, "key Ctrl+V"});
        EXPECT_TRUE(IsAbout(Shapes(page).at(0).Box(), Shapes(1).at(0).Box())) << page;
    }
    Run({"key Ctrl+V"});
    EXPECT_FALSE(IsAbout(Shapes(4).at(1).Box(), Shapes(4).at(0).Box())) << "a second one does not cover the first";
}

TEST_F(TakingOut, WhatWasCopiedLastIsPasted) {
    Open(PagesToAnnotate(kAnnotations));
    // An annotation is copied, then words. The paste must bring the words as a typewriter text,
    // which makes four shapes with the three already there.
    Run({"page 1 click 75 75", "key Ctrl+C", "key Esc", "command select-text-and-image", "page 1 drag 45 265 99 265",
         "key Ctrl+C", "page 1 click 200 250", "key Ctrl+V"});
    ASSERT_EQ(Shapes().size(), 4u);
    EXPECT_EQ(Shapes()[3].kind, ToolKind::Typewriter);
    EXPECT_FALSE(Shapes()[3].text.empty());
    // The other way round: copying the ink again displaces the words.
    Run({"key Esc", "page 1 click 75 75", "key Ctrl+C", "key Ctrl+V"});
    EXPECT_EQ(Shapes().at(4).type, tavro::kTypeInk);
}

TEST_F(TakingOut, AReplacedTextStaysOneCommentInItsCopy) {
    // Lists for each caret and strikeout of a page the annotation with which it is grouped, or 0
    // if it leads its group.
    const auto marks = [](int32_t page) {
        std::vector<int32_t> groupedWith;
        for (const int32_t handle : tavro::pdfGetPageAnnots(ActiveDocument(), page)) {
            tavro::TAnnotationInfo info;
            tavro::pdfGetAnnotInfo(ActiveDocument(), handle, &info);
            if (info.type == tavro::kTypeCaret || info.type == tavro::kTypeStrikeOut)
                groupedWith.push_back(info.isGrouped ? info.inReplyTo : 0);
        }
        // Sorting puts the leader's 0 first, so the checks hold whichever of the two leads.
        std::ranges::sort(groupedWith);
        return groupedWith;
    };
    Open(PagesToAnnotate());
    // The second drag draws a frame around the replaced words, so both parts are caught together.
    Run({"command f-tool-replace-text", "page 1 drag 45 265 99 265", "type new", "key Ctrl+Enter", "key Esc",
         "command f-tool-select-annot", "page 1 drag 20 290 200 240", "key Ctrl+C", "key Esc", "page 2 click 200 150",
         "key Ctrl+V"});
    ASSERT_EQ(marks(2).size(), 2u);
    EXPECT_EQ(marks(2)[0], 0);
    // A copy that lost its grouping would give two zeros here and two shapes below.
    EXPECT_GT(marks(2)[1], 0);
    ASSERT_EQ(Shapes(2).size(), 1u);
    EXPECT_EQ(Shapes(2)[0].kind, ToolKind::ReplaceText);
    EXPECT_EQ(Shapes(2)[0].text, u"new");
}

// A pencil stroke and a note that are seen, and a stroke and a note on a layer that is off.
std::string PageWithLayer() {
    // Object 4 is the layer, off by default. The stroke at height 151 and the note belong to it
    // through /OC; the stroke at 101 does not.
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[4 0 R]/D<</OFF[4 0 R]>>>>>>",
                     "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                     "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Annots["
                     "<</Subtype/Ink/Rect[50 100 150 102]/InkList[[50 101 150 101]]>>"
                     "<</Subtype/Ink/Rect[50 150 150 152]/InkList[[50 151 150 151]]/OC 4 0 R>>"
                     "<</Subtype/Text/Rect[200 150 220 170]/Contents(inner)/OC 4 0 R>>]>>",
                     "<</Type/OCG/Name(Inner)>>"});
}

TEST_F(TakingOut, NothingGoesThatCannotBeSeen) {
    Open(PageWithLayer());
    const auto count = [] {
        return std::ranges::count_if(tavro::pdfGetPageAnnots(ActiveDocument(), 1), [](int32_t handle) {
            return tavro::pdfGetAnnotType(ActiveDocument(), handle) >= 0;
        });
    };
    // First with all comments hidden, the eraser crosses both strokes and a frame takes in the
    // whole page. Then, with comments shown, the note on the hidden layer is clicked. None of this
    // may delete anything or mark the document as changed.
    Run({"command f-comments-hide-all", "command f-tool-eraser", "page 1 drag 100 80 100 180",
         "command f-tool-select-annot", "page 1 drag 20 280 380 20", "key Delete", "command f-comments-show-all",
         "key Esc", "page 1 click 210 160", "key Delete"});
    EXPECT_EQ(count(), 3);
    EXPECT_FALSE(IsDocumentDirty());
    Run({"command f-tool-select-annot", "page 1 drag 20 280 380 20", "key Ctrl+C", "key Ctrl+V"});
    // The frame caught just the stroke that shows, so 3 become 4.
    EXPECT_EQ(count(), 4);
    Undo();
    Run({"key Esc", "command f-tool-eraser", "page 1 drag 100 80 100 180"});
    // The eraser crosses the heights 101 and 151 and takes only the visible stroke, leaving 2 of
    // 3.
    EXPECT_EQ(count(), 2);
    Undo();
    // What is copied from a layer that shows stays on it.
    tavro::pdfShowLayer(ActiveDocument(), 1, true);
    Run({"key Esc", "command f-comments-hide-all", "command f-comments-show-all", "page 1 click 210 160", "key Ctrl+C",
         "page 1 click 300 200", "key Ctrl+V"});
    EXPECT_EQ(Shapes().size(), 4u);
    tavro::pdfShowLayer(ActiveDocument(), 1, false);
    // Turning the layer off again hides the copy too, which proves that it kept its layer.
    EXPECT_EQ(InfoOf(Shapes()[3]).hiding, tavro::kHiddenByLayer);
}

TEST_F(TakingOut, PasteCentresACopyOnTheClickWithinAnyPage) {
    Open(PagesToAnnotate(kAnnotations));
    Run({"page 1 click 75 75", "key Ctrl+X"});
    Open(PagesToAnnotate("/Rotate 90/CropBox[20 30 390 290]"), "other.pdf");
    // Without a click the first paste keeps the old place. On page 2 the ink, 100 by 50, is
    // centred on 200 150 and so spans 150 to 250 by 125 to 175.
    Run({"key Ctrl+V", "page 1 click 200 280", "key Ctrl+V", "page 2 click 200 150", "key Ctrl+V"});
    ASSERT_EQ(Shapes().size(), 2u);
    EXPECT_TRUE(IsAbout(Shapes()[0].Box(), {50, 50, 150, 100})) << "where it stood on its own page";
    EXPECT_TRUE(IsAbout(Shapes()[1].Box(), {160, 165, 260, 215}));
    EXPECT_TRUE(IsAbout(Shapes(2).at(0).Box(), {150, 125, 250, 175}));
    EXPECT_EQ(InfoOf(Shapes(2)[0]).strokes.size(), 2u);
    EXPECT_EQ(InfoOf(Shapes(2)[0]).opacity, 0.5);
    Undo();
    EXPECT_TRUE(Shapes(2).empty());
}

// Other programs leave their drawing to the reader.
TEST_F(TakingOut, IconsStandUprightOnThePageToWhichTheyAreMoved) {
    // The dictionary is left open so that each page can add its own entries. The icon starts on
    // page 1; the others are turned by 90, 180 and 270.
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 400]";
    for (const char* icon : {"/FileAttachment/Name/PushPin", "/Sound", "/Text/Name/Comment", "/Text/Name/Comment/F 20",
                             "/Stamp/Name/Draft", "/Caret", "/FreeText/DA(/Helv 9 Tf 0 g)/Contents(ab)"}) {
        SCOPED_TRACE(icon);
        Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R 6 0 R]/Count 4>>",
                       page + "/Annots[<</F 4/Rect[100 100 130 120]/C[1 0 0]/Subtype" + icon + ">>]>>",
                       page + "/Rotate 90>>", page + "/Rotate 180>>", page + "/Rotate 270>>"}),
             "icon" + std::to_string(std::string(icon).size()) + ".pdf");
        SetZoom(1);
        // Reads the place from the annotation itself, since a pasted one may have another Rect
        // than its source.
        const auto look = [](int32_t number) {
            const int32_t annot = tavro::pdfGetPageAnnots(ActiveDocument(), number).at(0);
            tavro::TAnnotationInfo info;
            tavro::pdfGetAnnotInfo(ActiveDocument(), annot, &info);
            return PixelsOf(number, info.rect).colours;
        };
        const std::vector<COLORREF> upright = look(1);
        const tavro::AnnotCopy copy =
            tavro::pdfCopyAnnot(ActiveDocument(), tavro::pdfGetPageAnnots(ActiveDocument(), 1).at(0));
        for (const int32_t number : {2, 3, 4}) {
            {
                // The scope ends before the page is looked at, so the edit is complete by then.
                const EditScope scope(u"Paste", number);
                tavro::pdfPasteAnnot(ActiveDocument(), copy, number, 100, 100);
            }
            const std::vector<COLORREF> now = look(number);
            // Must stop the round on a mismatch, because upright is read with the index of now.
            ASSERT_EQ(now.size(), upright.size());
            size_t others = 0;  // but for the edges
            // Green alone is compared: it tells red and black from white. The bytes widen to int
            // first, so the difference may be negative.
            for (size_t i = 0; i < now.size(); ++i) others += std::abs(GetGValue(now[i]) - GetGValue(upright[i])) > 100;
            EXPECT_LT(others, 3u) << number;
        }
    }
}

TEST_F(TakingOut, TheSelectedCrossIsCutAndPastedAsOne) {
    Open(PagesToAnnotate());
    Run({"command f-fs-cross", "page 1 click 100 100", "key Ctrl+X", "page 1 click 200 150", "key Ctrl+V"});
    EXPECT_EQ(OnlyShape().kind, ToolKind::FsCross);
    // The cross is 18 wide and centred on the click: 200 less 9 is 191. Being the only shape, it
    // also shows that the second click drew no new one.
    EXPECT_TRUE(IsAbout(OnlyShape().Box(), {191, 141, 209, 159}));
}

TEST_F(TakingOut, CopyTakesWhatIsSelectedAndNotWhatWasCutBefore) {
    Open(PagesToAnnotate(kAnnotations));
    // The line is cut first, at its midpoint 325 40; the later copy of the ink must replace it on
    // the clipboard.
    Run({"page 1 click 325 40", "key Ctrl+X", "page 1 click 75 75", "key Ctrl+C", "page 2 click 200 150",
         "key Ctrl+V"});
    EXPECT_EQ(Shapes().size(), 2u);
    ASSERT_EQ(Shapes(2).size(), 1u);
    EXPECT_EQ(InfoOf(Shapes(2)[0]).type, tavro::kTypeInk);
}

}  // namespace
}  // namespace rireriredor::tools
