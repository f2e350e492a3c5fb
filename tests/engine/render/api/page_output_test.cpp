/*
 * Prints pages of small PDFs through a callback and writes them as pictures, then checks sizes,
 * places and colours. For printing, pdfPrintPage hands its strips to TakeStrip, which keeps them
 * in a Paper and reduces each row to one letter, so that a page reads as a string from top to
 * bottom. For pictures, the page is written to a file or to memory and loaded again with the
 * engine's own reader. The calls under test answer -1 for success and 0 for a refusal.
 */
#include "engine/api/page_output.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/api/documents.h"
#include "engine/image/files/image_file.h"
#include "opened_pdf.h"
#include "platform/base/files.h"
#include "platform/base/text.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// Shown, a page of 20 by 40: its crop box lies off the origin and /Rotate turns it. Red, with a black rule. On it, from
// the top: an annotation that is printed (green), one that isn't (blue), and layers for paper (white) and screen
// (black). Page 2 has the size of a letter and two rules.
const std::string kFile = SmallPdf(
    {"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[9 0 R 10 0 R]/D<</AS[<</Event/Print/Category[/Print]/OCGs"
     "[9 0 R 10 0 R]>><</Event/View/Category[/View]/OCGs[9 0 R 10 0 R]>>]>>>>>>",
     "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
     "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/CropBox[100 50 140 70]/Rotate 90/Contents 5 0 R"
     "/Resources<</Properties<</Paper 9 0 R/Screen 10 0 R>>>>/Annots[7 0 R 8 0 R]>>",
     "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 6 0 R>>",
     PdfStreamText("1 0 0 rg 0 0 200 200 re f /OC /Paper BDC 1 g 120 50 10 20 re f EMC "
                   "/OC /Screen BDC 0 g 130 50 10 20 re f EMC"),
     PdfStreamText("0 0 1 rg 0 0 612 396 re f 0 g 0 264 612 0.1 re f 0 528 612 0.1 re f"),
     "<</Type/Annot/Subtype/Square/Rect[100 50 110 70]/IC[0 1 0]/BS<</W 0>>/F 4>>",
     "<</Type/Annot/Subtype/Square/Rect[110 50 120 70]/IC[0 0 1]/BS<</W 0>>/F 0>>",
     "<</Type/OCG/Name(Paper)/Usage<</Print<</PrintState/ON>>/View<</ViewState/OFF>>>>>>",
     "<</Type/OCG/Name(Screen)/Usage<</Print<</PrintState/OFF>>/View<</ViewState/ON>>>>>>"});

// The comparisons form an index from 0 to 7: red alone gives 4 and so 'r', all three give 7 and
// 'w', none gives '-'. Two bright parts together give '?'. A part of 200 or less counts as dark,
// so a middle grey reads like black.
char ColourName(int red, int green, int blue) {
    const int bits = (red > 200) * 4 + (green > 200) * 2 + (blue > 200);
    return "-bg?r??w"[bits];
}

// Both vectors grow together in TakeStrip, so columns[i] belongs to strips[i]. The tests read just
// the numbers of a kept strip; its pixels are looked at during the callback.
struct Paper {
    std::vector<TPrintStrip> strips;
    std::vector<std::string> columns;  // the colours down the middle of each strip
};

// A pixel has four bytes that start with blue, green and red, and rows follow each other without a
// gap: in a strip of 20 columns the middle of row 2 starts at byte 4 * (2 * 20 + 10) = 200. The
// product is taken in 64 bits so that a large strip can't overflow it.
int32_t TakeStrip(void* userData, const TPrintStrip* strip) {
    Paper& paper = *static_cast<Paper*>(userData);
    paper.strips.push_back(*strip);
    std::string& colours = paper.columns.emplace_back();
    for (int32_t row = 0; row < strip->rows; ++row) {
        const auto* pixel =
            static_cast<const uint8_t*>(strip->pixels) + 4 * (int64_t{row} * strip->columns + strip->columns / 2);
        colours += ColourName(pixel[2], pixel[1], pixel[0]);
    }
    // Nonzero lets the printing go on; a callback that answers 0 makes pdfPrintPage fail, as the
    // refuse lambda below shows.
    return 1;
}

TEST(PagePrinting, FitsThePageIntoTheMiddleOfTheArea) {
    const OpenedPdf opened(kFile);
    const struct {
        // In order: left and top of the area, its width and height, the two margins, and the
        // resolution, where 0 leads to 150 dpi.
        TPrintPlace place;
        // In the first case the margins leave 4760 by 6816. The width is the tighter side, so the
        // height is 4760 * 792 / 612 = 6160, and half of the spare 656 goes above: 100 + 328 =
        // 428. Columns and rows come from the resolution instead: 612 / 72 * 150 = 1275.
        int32_t left, top, width, height, columns, rows;
    } cases[] = {
        // Page 2 at 150 dpi on a large sheet.
        {{0, 0, 4960, 7016, 100, 100, 0}, 100, 428, 4760, 6160, 1275, 1650},
        {{10, 20, 4960, 7016, 0, 0, 0}, 10, 318, 4960, 6419, 1275, 1650},
        // A margin without room counts neither for the size nor for the place.
        {{10, 20, 1000, 2000, 500, 100, 0}, 10, 373, 1000, 1294, 1000, 1294},
        // Never more pixels than dots, and no area at all.
        {{0, 0, 612, 792, 0, 0, 300}, 0, 0, 612, 792, 612, 792},
        {{0, 0, 0, 0, 0, 0, 72}, 0, 0, 612, 792, 612, 792},
    };
    for (const auto& c : cases) {
        Paper paper;
        ASSERT_EQ(pdfPrintPage(opened.document, 2, &c.place, TakeStrip, &paper), -1);
        ASSERT_EQ(paper.strips.size(), 1u);
        const TPrintStrip& strip = paper.strips[0];
        EXPECT_EQ((std::vector{strip.left, strip.top, strip.width, strip.height, strip.columns, strip.rows}),
                  (std::vector{c.left, c.top, c.width, c.height, c.columns, c.rows}))
            << c.place.width << " " << c.place.marginX << " " << c.place.dpi;
    }
    const TPrintPlace place{0, 0, 100, 100, 0, 0, 0};
    Paper paper;
    // The document has two pages, so page 3 fails. Page 0 means the page that is open, which works
    // only after EditPage below.
    EXPECT_EQ(pdfPrintPage(opened.document, 3, &place, TakeStrip, &paper), 0);
    EXPECT_EQ(pdfPrintPage(opened.document, 0, &place, TakeStrip, &paper), 0) << "no page is open";
    const auto refuse = [](void*, const TPrintStrip*) { return int32_t{0}; };
    EXPECT_EQ(pdfPrintPage(opened.document, 2, &place, refuse, nullptr), 0);
    EditPage(opened.document, 2);
    EXPECT_EQ(pdfPrintPage(opened.document, 0, &place, TakeStrip, &paper), -1);
    // The one strip is from the last call; the failed ones left nothing in paper.
    EXPECT_EQ(paper.strips.size(), 1u);
}

// The quarter turn puts the left side of the crop box on top, so x from 100 to 140 runs down the
// 40 rows. The blue annotation and the screen layer are left out and show the red ground; the test
// of the screen's view below gets "gbr-" from the same page.
TEST(PagePrinting, ShowsWhatIsMeantForPaper) {
    const OpenedPdf opened(kFile);
    const TPrintPlace place{0, 0, 20, 40, 0, 0, 0};
    Paper paper;
    ASSERT_EQ(pdfPrintPage(opened.document, 1, &place, TakeStrip, &paper), -1);
    EXPECT_EQ(paper.columns[0],
              std::string(10, 'g') + std::string(10, 'r') + std::string(10, 'w') + std::string(10, 'r'));
}

// A large page comes in strips that join to what one picture shows, rules at their edges included.
TEST(PagePrinting, StripsJoin) {
    const OpenedPdf opened(kFile);
    // At 600 dpi a letter page has 5100 by 6600 pixels, just the size of the area, so a row of
    // pixels is a row of dots.
    const TPrintPlace place{7, 9, 5100, 6600, 0, 0, 600};
    Paper paper;
    ASSERT_EQ(pdfPrintPage(opened.document, 2, &place, TakeStrip, &paper), -1);
    ASSERT_GT(paper.strips.size(), 1u);
    // A '?' that is left at the end is a row no strip covered, or one with a mixed colour.
    std::string whole(6600, '?');
    for (size_t i = 0; i < paper.strips.size(); ++i) {
        const TPrintStrip& strip = paper.strips[i];
        EXPECT_EQ(strip.height, strip.rows);
        // Neighbouring strips must overlap, not merely touch. The later one overwrites the shared
        // rows in whole, at its top less the 9 of the area.
        EXPECT_TRUE(i == 0 || strip.top < paper.strips[i - 1].top + paper.strips[i - 1].height);
        whole.replace(static_cast<size_t>(strip.top - 9), paper.columns[i].size(), paper.columns[i]);
    }
    const auto rows = [](double points) { return static_cast<size_t>(points * 600 / 72); };
    EXPECT_EQ(whole.size(), 6600u);
    // A rule of 0.1 points is 0.83 pixels high and must fill one row. One that is lost or doubled
    // where strips meet changes the count.
    EXPECT_EQ(std::count(whole.begin(), whole.end(), '-'), 2);
    EXPECT_EQ(whole.find('b'), rows(396));
    EXPECT_EQ(whole.find('?'), std::string::npos);
}

// With neither side given the resolution decides, and 0 leads to 150 dpi. One side sets the other
// by the page's shape, as 800 * 792 / 612 = 1035 does; two sides are taken as they are.
struct ImageCase {
    int32_t dpi, width, height;
    int32_t gotWidth, gotHeight;  // 0: refused
};

TEST(PageImages, HaveTheSizeThatIsAskedFor) {
    const OpenedPdf opened(kFile);
    const base::TemporaryFolder folder;
    const std::string path = folder.Path() + "/page.png";
    for (const ImageCase& c : {ImageCase{0, 0, 0, 1275, 1650},
                               {72, 0, 0, 612, 792},
                               {72, 800, 0, 800, 1035},
                               {72, 0, 396, 306, 396},
                               {72, 30, 20, 30, 20},
                               {2000, 0, 0, 0, 0},
                               {-1, 0, 0, 0, 0}}) {
        const int32_t result = RenderPageToImage(opened.document, 2, base::DecodeUtf8(path).c_str(), c.dpi, c.width,
                                                 c.height, 0, 2, 0, kImagePng);
        EXPECT_EQ(result, c.gotWidth ? -1 : 0) << c.dpi;
        ImageData image;
        if (!c.gotWidth || !LoadImageFile(path, image)) continue;
        EXPECT_EQ(image.width, c.gotWidth);
        EXPECT_EQ(image.height, c.gotHeight);
        // The stored resolution follows the real size on a page 8.5 inches wide, not the dpi
        // passed in: 800 pixels give about 94. The tolerance allows for rounding to a whole
        // number.
        EXPECT_NEAR(image.dpiX, c.gotWidth / 8.5, 0.51);
    }
}

// A page of paper is mostly black on white; its colour may come in the last row.
TEST(PageImages, AreGreyWhereThePageIs) {
    // The second colour differs from grey in its blue part alone and fills just the bottom row, so
    // the choice between one and three components can't be made from the rows above it.
    for (const std::string last : {"0.5 g", "0.5 0.5 0.4 rg"}) {
        const OpenedPdf opened(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                                         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 4 0 R>>",
                                         PdfStreamText("0.2 g 0 4 9 5 re f " + last + " 0 0 9 1 re f")}));
        std::string file;
        const auto append = [](void* target, const void* data, uint64_t size) {
            static_cast<std::string*>(target)->append(static_cast<const char*>(data), size);
            return 1;
        };
        ASSERT_EQ(pdfWritePagePng(opened.document, 1, 9, 9, append, &file), -1);
        ImageData image;
        ASSERT_TRUE(LoadImageMemory(file, image));
        ASSERT_EQ(image.components, last == "0.5 g" ? 1 : 3);
        // Gives the first component of a row's first pixel. Rows 0 to 4 are 0.2 * 255 = 51, row 6
        // is bare paper and row 8 has the last colour.
        const auto at = [&](size_t row) { return int{image.pixels[row * 9 * static_cast<size_t>(image.components)]}; };
        EXPECT_EQ(at(0), 51);
        EXPECT_EQ(at(6), 255);
        EXPECT_NEAR(at(8), 128, 1);
    }
}

TEST(PageImages, ShowThePageAsTheScreenDoes) {
    const OpenedPdf opened(kFile);
    const base::TemporaryFolder folder;
    const std::u16string path = base::DecodeUtf8(folder.Path() + "/page");
    constexpr struct {
        int32_t type;
        const char* start;
    } kTypes[] = {{0, "II*"}, {1, "\xFF\xD8"}, {2, "\x89PNG"}, {3, "BM"}, {4, "BM"}, {6, "II*"}};
    // One path serves all types, so the format comes from the type number and not from an ending,
    // and each file replaces the one before.
    for (const auto& type : kTypes) {
        ASSERT_EQ(RenderPageToImage(opened.document, 1, path.c_str(), 72, 0, 0, 0, 0, 0, type.type), -1);
        const std::string file = *base::ReadWholeFile(folder.Path() + "/page");
        EXPECT_TRUE(file.starts_with(type.start)) << type.type;
        ImageData image;
        ASSERT_TRUE(LoadImageMemory(file, image));
        EXPECT_EQ(image.width, 20);
        EXPECT_EQ(image.height, 40);
        if (image.kind != 0) continue;
        std::string colours;
        // Rows 5, 15, 25 and 35 are the middles of the four bands. Here red comes first, unlike in
        // a printed strip.
        for (size_t y = 5; y < 40; y += 10) {
            const uint8_t* pixel = &image.pixels[(y * 20 + 10) * 3];
            colours += ColourName(pixel[0], pixel[1], pixel[2]);
        }
        EXPECT_EQ(colours, "gbr-") << type.type;
    }
}

TEST(PageImages, AreRefusedWhileAPageIsOpen) {
    const OpenedPdf opened(kFile);
    const base::TemporaryFolder folder;
    const std::u16string path = base::DecodeUtf8(folder.Path() + "/page.png");
    EXPECT_EQ(RenderPageToImage(opened.document, 0, path.c_str(), 72, 0, 0, 0, 0, 0, 2), 0);
    EXPECT_EQ(RenderPageToImage(opened.document, 1, nullptr, 72, 0, 0, 0, 0, 0, 2), 0);
    // Once the page is open, the call that would otherwise succeed is refused and leaves its
    // reason in the last message. None of the three calls may create the file.
    EditPage(opened.document, 1);
    EXPECT_EQ(RenderPageToImage(opened.document, 1, path.c_str(), 72, 0, 0, 0, 0, 0, 2), 0);
    EXPECT_FALSE(base::FileExists(folder.Path() + "/page.png"));
    EXPECT_STREQ(pdfLastMessage(opened.document), "RenderPageToImage: Open page detected!");
}

}  // namespace
}  // namespace tavro
